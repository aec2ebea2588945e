#pragma once

#include "PelmoraExport.h"

class VekDraftSurfaceTool;
class VekSurface;

// What every draft surface needs: its ruled shape, its kind and the tool from which it can be continued. Nothing is
// owned. kind: 0 one side, 1 both sides between surfaces, 3 both sides between curves.
struct PELMORA_EXPORT VekDraftSurfaceCreationData {
  VekSurface* ruled = nullptr;
  int kind = 0;
  VekDraftSurfaceTool* tool = nullptr;

  virtual ~VekDraftSurfaceCreationData();
  VekDraftSurfaceTool* GetTool() const { return tool; }
};
