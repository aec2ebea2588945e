/*
 * Makes one intersection curve out of two p-curves, on demand after checking that they run
 * together in space. Without that check, or with no line among them, the curve is made at once.
 * Otherwise equal ratios of both are compared first, then a confusion operator looks for a
 * mapping, if need be again in the opposite sense. The attempts share the ends and the point
 * pairs, so the ends must fit the curves whenever an attempt runs.
 */
#include "pelmora/intersection/CreateIntCurveFromMap.h"

#include <memory>
#include <utility>

#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekSetOfPointsMapX.h"
#include "VekSoftwareConfiguration.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoTools.h"

namespace {

bool RunTogether(const VekPCurve& first, const VekPCurve& second, double within) {
  constexpr int kSteps = 10;
  for (const VekPCurve* const curve : {&first, &second}) {
    const double low = curve->GetLimits().GetLowParam(), high = curve->GetLimits().GetHighParam();
    for (const double t : VekSpreadOverArcs(curve, low, high, kSteps)) {
      VekCrvParam on[2];
      on[0].SetParam((t - low) / (high - low), first.GetLimits());
      on[1].SetParam((t - low) / (high - low), second.GetLimits());
      if (first.EvalPoint(on[0]).DistanceTo(second.EvalPoint(on[1])) > within) return false;
    }
  }
  return true;
}

// The line keeps its place and runs the other way. A second call undoes the first, which the
// failure path below relies on.
void Turn(VekPLine& line) {
  const VekCrvLimits limits = line.GetLimits();
  VekSurParam start, end;
  line.GetSurParam(limits.GetLow(), start), line.GetSurParam(limits.GetHigh(), end);
  line.Set(end, start, line.GetSurface());
}

}  // namespace

bool CreateIntCurveFromMap(bool verifiesMapping, bool usesMap, bool isFirstReference, bool choosesReference,
                           const VekTolerance& tolerance, double mapTolerance, VekPCurve* first, VekPCurve* second,
                           VekSoftwareConfiguration* configuration, VekGeoFactory* factory, double& deviation,
                           VekIntCurve*& curve, int* reversed, bool noReversal) {
  if (reversed) *reversed = 0;
  if (curve) return true;
  VekGeoFactoryProtected* const maker = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory);
  if (!first || !second || !maker) {
    VekOzmnull();
    return false;
  }
  VekPCurve* const curves[2] = {first, second};
  VekPLine* lines[2];
  bool isCircle[2];
  for (int i = 0; i < 2; ++i) {
    lines[i] = dynamic_cast<VekPLine*>(curves[i]);
    isCircle[i] = curves[i]->IsATypeOf(VekPCircle::kType);
  }
  if (!verifiesMapping || (!lines[0] && !lines[1])) {
    // The flag serves as an index: true makes curves[0], the first one, the reference and
    // curves[1] the other.
    VekPCurve *const reference = curves[!isFirstReference], *const other = curves[isFirstReference];
    if (usesMap) {
      const VekSetOfPointsMapX map(reference, reference->GetLimits(), other, other->GetLimits(), mapTolerance, nullptr);
      const VekMapX* maps[] = {&map};
      curve = maker->CreateIntCurve(1, maps, mapTolerance);
    } else {
      curve = choosesReference ? maker->CreateIntCurve(reference, other) : maker->CreateIntCurve(first, second);
    }
    return curve != nullptr;
  }
  const double resolution = tolerance.Resolution();
  // On this path deviation keeps the value that the caller gave it.
  if (!isCircle[0] && !isCircle[1] && RunTogether(*first, *second, 0.5 * resolution)) {
    curve = maker->CreateIntCurve(curves[!isFirstReference], curves[isFirstReference]);
    return curve != nullptr;
  }

  VekCrvParam ends[2][2];
  const auto readEnds = [&](int i) {
    ends[i][0] = curves[i]->GetLimits().GetLow(), ends[i][1] = curves[i]->GetLimits().GetHigh();
  };
  readEnds(0), readEnds(1);
  const bool isClosed =
      VekGeoTools::VekGetConfusion(factory, configuration, ends[0][0], ends[0][1], first, 2 * resolution, 0);
  const double within = tolerance.Epsg() + (isClosed ? 1 : 2) * resolution;
  VekMathSetOfPointsND pairs(2);
  // Reads the ends at the time of the call, so changes to them between attempts take effect. The
  // deviation is written on success alone.
  const auto areSame = [&](double distance) {
    const std::unique_ptr<VekConfusionCrvCrv> op(VekCreateConfusion(factory, configuration, first, second, distance,
                                                                    ends[0][0], ends[0][1], ends[1][0], ends[1][1]));
    op->UnsetVerificationTest();
    op->FillParamMapping(pairs);
    op->Run();
    if (op->GetConfusion()) deviation = op->GetMaxGap();
    return op->GetConfusion();
  };
  bool isFound = areSame(within);
  int turned = 0;
  if (!isFound) {
    for (const int i : {0, 1})
      if (!turned && lines[i] && isCircle[1 - i] && !noReversal) turned = i + 1;
    if (turned) {
      Turn(*lines[turned - 1]);
      // The ends read before belong to the line as it ran until its turn.
      readEnds(turned - 1);
    } else {
      // Here both curves stay as they are; the mapping runs backwards over the second one instead,
      // and reversed stays 0.
      std::swap(ends[1][0], ends[1][1]);
    }
    constexpr double kWider = 10;
    isFound = areSame(within) || (GetOzmLevel(configuration, "CreateIntCurveFromMap") >=
                                      VekOzmVersionLevel_IntersectionSurSur_PLinePCircle_GEN &&
                                  areSame(kWider * within));
  }
  if (isFound) {
    VekSetOfPointsMapX map(first, ends[0][0], ends[0][1], second, ends[1][0], ends[1][1], deviation, &pairs);
    if (isCircle[0]) map.Invert();
    const VekMapX* maps[] = {&map};
    curve = maker->CreateIntCurve(1, maps, deviation);
  }
  // The line is the caller's object, so it is turned back when no curve came of it. On success it
  // stays turned, and reversed tells which one it is: 1 or 2.
  if (!curve && turned) Turn(*lines[turned - 1]);
  if (curve && reversed) *reversed = turned;
  return curve != nullptr;
}
