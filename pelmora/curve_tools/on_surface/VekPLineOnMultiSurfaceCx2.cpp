/*
 * Draws a straight line between two parameter points across a grid of surfaces. The grid does the
 * work: RunOperator has it fill results_ with pcurves, and GetPCurves hands them on afterwards.
 */
#include "VekPLineOnMultiSurfaceCx2.h"

#include "VekExtGeoOperator.h"
#include "VekMultiSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "pelmora/factories/CurveToolsFactories.h"

VekPLineOnMultiSurface* VekCreatePLineOnMultiSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     VekMultiSurface* multiSurface, const VekMathPoint2D& start,
                                                     const VekMathPoint2D& end) {
  return new VekPLineOnMultiSurfaceCx2(factory, configuration, multiSurface, start, end);
}

VEK_CLASS_RECORD(VekPLineOnMultiSurface, VekGeoOperator)

VekPLineOnMultiSurfaceCx2::VekPLineOnMultiSurfaceCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                     VekMultiSurface* multiSurface, const VekMathPoint2D& start,
                                                     const VekMathPoint2D& end)
    : VekPLineOnMultiSurface(factory), configuration_(configuration), multiSurface_(multiSurface), ends_{start, end} {
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
  if (!multiSurface_) VekOzmnull();
}

void VekPLineOnMultiSurfaceCx2::SetEndPoints3D(const VekMathPoint& start, const VekMathPoint& end) {
  ends3D_[0] = start;
  ends3D_[1] = end;
  // Tells WriteInput that the two points are set and have to be recorded.
  hasEnds3D_ = 1;
}

int VekPLineOnMultiSurfaceCx2::RunOperator() {
  results_.RemoveAll();  // a second run gives its own curves only
  // Without a grid the list stays empty, and the return value is 0 all the same. The number of
  // curves is what tells success, as CheckOutput does.
  if (multiSurface_) multiSurface_->CreatePLine(ends_[0], ends_[1], results_, 0, nullptr, nullptr);
  return 0;
}

void VekPLineOnMultiSurfaceCx2::GetPCurves(VekListPtrVekPCurve* pcurves) {
  if (!pcurves) return VekOzmnull();
  // Adds to whatever the caller's list already holds.
  pcurves->Append(results_);
}
