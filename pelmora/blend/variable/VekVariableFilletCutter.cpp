/*
 * Supplies the two decisions that depend on the radius law when the rows of a fillet are cut: how
 * a pointed end may be handled, and whether and with what data the tracks are deformed at smooth
 * boundaries. Both draw on the layout and results held by computer_. The deformation works with
 * converted copies of the domain and the crossings, while arcs_ itself is passed to the run.
 */
#include "VekVariableFilletCutter.h"

#include "G1DeformationBlendData.h"
#include "G1DeformationVariableFilletHooks.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionX.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekVariableFilletTool.h"

VekConnectCutter::PointingWays VekVariableFilletCutter::FindPointingWays(const double* nearestRow) const {
  const int level = GetOzmLevel(configuration_, "VekConstantFilletCutterSurSur::RunPointingDeformation");
  const double radius = GetTool<VekVariableFilletTool>().GetRadiusFunction()->Eval(
      pointing_.objective[size_t(computer_.GetLayout().spine)]);
  // Insertion needs all three conditions: an older level, a nearly closed row and a radius
  // strictly above Epsg, so a radius equal to Epsg rules it out. The stable way depends on the
  // level alone.
  return {.isStable = level >= VekOzmVersionLevel_Fillet_PointingDeformationPowerFill,
          .byInsertion = level < VekOzmVersionLevel_Fillet_StablePointingDeformationOnly &&
                         IsNearlyClosed(nearestRow) && radius > factory_->GetToleranceObject().Epsg()};
}

void VekVariableFilletCutter::DeformTracks(const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks) {
  const auto& tool = GetTool<VekVariableFilletTool>();
  // Other section types and blends with a rest leave arcs_ as they are.
  if (tool.GetSectionType() != 0 || computer_.GetRest() != VekBlendRegular) return;
  const VekBlendSides& sides = computer_.GetSides();
  const int spine = computer_.GetLayout().spine;
  // Rows have the spine's own parameter.
  const double scale = sides[2].GetParamScale();
  VekMathIntervalND needed = computer_.GetExactDomain();
  // Only the spine interval is rescaled: with a scale of 2, [4, 10] becomes [2, 5].
  needed.SetInterval(spine, VekMathInterval(needed.GetMin(spine) / scale, needed.GetMax(spine) / scale));
  // Taken as a copy because ToSupports rewrites each point in place.
  std::vector<VekBlendCrossing> crossings = computer_.GetResult().crossings;
  for (VekBlendCrossing& crossing : crossings) sides.ToSupports(crossing.point.data());
  const G1DeformationVariableFilletHooks hooks(configuration_, tool.GetSpine(), *tool.GetRadiusFunction(),
                                               factory_->GetToleranceObject());
  G1DeformationBlendData(factory_, configuration_, hooks, computer_.GetLayout(), sides.begin(), needed, boundaries,
                         callBacks)
      .Run(arcs_, crossings);
}
