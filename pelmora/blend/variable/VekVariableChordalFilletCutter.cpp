/*
 * Decides what happens to the rows of a chordal fillet when they should end in a given point. A
 * configuration level splits the decisions in two. From the stable level on, rows whose ends
 * coincide are refused and the others get the stable way. Below it, the point may only be inserted
 * in place of a nearly closed section, and FinishPointing then reports the result as undeformed.
 */
#include "VekVariableChordalFilletCutter.h"

#include "VekBlendLayout.h"
#include "VekBlendTrace.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionX.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"

bool VekVariableChordalFilletCutter::IsStable() const {
  return GetOzmLevel(configuration_, "VekVariableChordalFilletCutterSurSur::Run") >=
         VekOzmVersionLevel_VariableChordalFillet_StablePointingDeformation;
}

// Compares the contacts of the first row with those of the last one. One pair further apart than
// the resolution is enough to call the blend open. At least one arc with a row must exist, because
// both ends are read without a test.
bool VekVariableChordalFilletCutter::CanPoint() const {
  if (!IsStable()) return true;
  const VekBlendArc& last = arcs_.back();
  const double *const start = arcs_.front().points[0], *const end = last.points[last.GetNumberOfRows() - 1];
  for (const VekBlendLayout::Contact& contact : {computer_.GetLayout().contacts[0], computer_.GetLayout().contacts[1]})
    if ((VekMathVector(start + contact.point) - VekMathVector(end + contact.point)).Norm() > factory_->GetResolution())
      return true;
  return false;
}

// By the older rule only sections that are nearly closed are replaced by the point.
VekConnectCutter::PointingWays VekVariableChordalFilletCutter::FindPointingWays(const double* nearestRow) const {
  if (IsStable()) return {.isStable = true};
  const VekBlendLayout& layout = computer_.GetLayout();
  const double radius =
      (VekMathVector(nearestRow + layout.contacts[1].point) - VekMathVector(nearestRow + layout.centre)).Norm();
  // Both conditions are needed: the section is tiny, and yet the law asks for a chord above the
  // tolerance at the place of the given point.
  const bool isInserted = radius < kNearlyClosed * factory_->GetResolution() &&
                          GetTool<VekVariableChordalFilletTool>().GetChordFunction()->Eval(
                              pointing_.objective[size_t(layout.spine)]) > factory_->GetToleranceObject().Epsg();
  VekGetBlendTrace() << " VekVariableChordalFilletCutterSurSur::RunPointingDeformation, on y passe...\n";
  if (isInserted) VekGetBlendTrace() << "WBQ> VariableChordalFillet pointing deformation : version initiale\n";
  return {.byInsertion = isInserted};
}

// Must follow the pointing itself, as it rewrites only the status that an insertion has left.
// Below the level for thin ends both bent marks are cleared as well.
void VekVariableChordalFilletCutter::FinishPointing(VekPointingRecord& record) const {
  if (record.status != VekPointingByInsertion) return;
  record.status = VekPointingUndeformed;
  if (GetOzmLevel(configuration_, "VekConstantFilletCutterSurSur::RunPointingDeformation") <
      VekOzmVersionLevel_ConnectStablePointingDeformation_AllowThinEndForZeroRad)
    record.isBent[0] = record.isBent[1] = false;
}
