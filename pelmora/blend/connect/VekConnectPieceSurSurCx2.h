/*
 * Builds a blend piece on two surfaces: its constructor creates the guide curves first, then
 * orients both contacts from one row of the given arc.
 */
#pragma once

#include "VekBlendSide.h"
#include "pelmora/blend/VekConnectPieceCx2.h"

// A piece of a blend between two surfaces.
class VekConnectPieceSurSurCx2 : public VekConnectPieceCx2 {
 protected:
  VekConnectPieceSurSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration,
                           const VekBlendLayout& layout, const VekConnectSupport* supports, const VekConnectTool* tool,
                           int configuration, VekBlendArc arc);

 private:
  void OrientContacts();
};
