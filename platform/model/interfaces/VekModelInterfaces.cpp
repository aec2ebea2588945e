// The few bodies that the model's interfaces have of their own.
#include "VekConnectPiece.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekPGMBreakPCurveImport.h"
#include "VekRecognizerParams.h"

VekConnectPiece::VekConnectPiece() = default;
VekPGMBreakPCurveImport::~VekPGMBreakPCurveImport() = default;

// A null factory is accepted: both tolerances, and the model size below, then come from
// VekGetDefaultTolerance(). The configuration argument is not used.
VekRecognizerParams::VekRecognizerParams(VekSoftwareConfiguration*, VekGeoFactory* factory)
    : LinearTolerance(factory ? factory->GetResolution() : VekGetDefaultTolerance().Resolution()),
      AngularTolerance(factory ? factory->GetResolution(1) : VekGetDefaultTolerance().AngularTolerance()) {
  const double size = factory ? factory->GetModelSize() : VekGetDefaultTolerance().ModelSize();
  // Index 0 holds the lower bound and 1 the upper one; Chamfer has a second pair, 2 and 3, for the
  // angle, from 0 to a right angle.
  FilletRadius[0] = SweepRadius[0] = Chamfer[0] = Chamfer[2] = Draft[0] = 0;
  FilletRadius[1] = SweepRadius[1] = Chamfer[1] = size;
  Chamfer[3] = Draft[1] = VekPIBY2;
  FilletApproxQuality = LinearTolerance;
}
