/*
 * Declares the piece that answers for the radius of a fillet between two surfaces and creates its
 * surface from marched rows.
 */
#pragma once

#include "VekConnectPieceSurSurCx2.h"

class VekConstantFilletTool;

// A piece of a fillet of constant radius between two surfaces.
class VekConstantFilletPieceSurSurCx2 : public VekConnectPieceSurSurCx2 {
 public:
  VekConstantFilletPieceSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                                  const VekConnectSupport* supports, const VekConstantFilletTool& tool,
                                  int configuration, VekBlendArc arc);
  void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const override;

 protected:
  VekSurface* CreateBlendSurface(const VekBlendArc& rows, int& orientation) override;

 private:
  // Copied from the tool at construction and fixed from then on, so query and surface agree.
  const double radius_;
};
