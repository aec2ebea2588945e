#include "VekTangentLineTools.h"

#include <algorithm>

#include "SolveFunctionX.h"
#include "VekArcStretches.h"
#include "VekGeoFactory.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOperator.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekSearchAttributes.h"
#include "VekSurface.h"
#include "VekTangentLinePtPCrvEquation.h"
#include "VekToleranceOf.h"

// Tangents at one place by more than this sine apart belong to two branches of the curve.
static constexpr double kOtherBranch = 0.1;

VekMathVector2D VekGetTangentUV(const VekPCurve* curve, const VekCrvParam& param) {
  VekSurParam unused;
  VekMathVector2D tangent;
  curve->EvalUV(param, VekCrvEvalCommand::EvalUpToFirstDerivative, &unused, &tangent);
  return tangent;
}

double VekGetSlack(const VekPCurve* curve, const VekCrvLimits& limits, int end) {
  constexpr double kLargest = 1e-3;  // of the curve
  const double resolution = curve->GetToleranceObject().Resolution();
  const VekCrvParam ends[] = {limits.GetLow(), limits.GetHigh()};
  const double speed = curve->EvalFirstDeriv(ends[end]).Norm();
  if (!(speed > 0) || curve->EvalPoint(ends[0]).DistanceTo(curve->EvalPoint(ends[1])) <= 2 * resolution) return 0;
  return std::min(resolution / speed, kLargest * (ends[1].GetParam() - ends[0].GetParam()));
}

bool VekFindTangentsThrough(const VekOzmOperator& op, const VekSurParam& place, const VekPCurve* curve,
                            const VekCrvLimits& limits, std::vector<VekCrvParam>& contacts) {
  const VekTolerance& tolerance = VekToleranceOf(op.GetFactory());
  const VekSearchAttributes attributes(tolerance, 1);
  struct Root {
    VekMathPoint point;
    VekMathVector2D tangent;
  };
  std::vector<Root> roots;
  std::vector<VekCrvParam> found;
  const auto add = [&](const VekCrvParam& param) {
    const Root root{curve->EvalPoint(param), VekGetTangentUV(curve, param)};
    const bool isKnown = std::any_of(roots.begin(), roots.end(), [&](const Root& other) {
      return other.point.DistanceTo(root.point) <= tolerance.Resolution() &&
             other.tangent.IsParallel(root.tangent, kOtherBranch);
    });
    roots.push_back(root);
    if (!isKnown) found.push_back(param);
  };
  const std::vector<VekArcStretch> stretches = VekGetArcStretchesUV(curve, limits);
  const double slack[] = {VekGetSlack(curve, limits, 0), VekGetSlack(curve, limits, 1)};
  size_t lines = 0;  // stretches that are straight and pass through the place: their ends count
  for (const VekArcStretch& stretch : stretches) {
    VekMathInterruption::Check();
    const VekMathFunctionX *x = nullptr, *y = nullptr;
    curve->GetArcEquationUV(stretch.arc, x, y);
    const VekTangentLinePtPCrvEquation equation(tolerance, x, y, {place.GetParamU(), place.GetParamV()});
    VekMathSetOfPointsND set(1, 10);
    const VekMathInterval reach(stretch.low - (&stretch == &stretches.front() ? slack[0] : 0),
                                stretch.high + (&stretch == &stretches.back() ? slack[1] : 0));
    const VekMathDiagnostic result =
        SolveFunctionX(equation, reach, set, &attributes.list, 1, op.GetSoftwareConfiguration());
    if (result == VekMathNullFunction) {
      ++lines;
      for (const double end : {stretch.low, stretch.high}) add(curve->CreateParam(end, stretch.arc));
    } else if (result != VekMathOK) {
      return false;
    }
    for (int i = 0; result == VekMathOK && i < set.GetNumberOfPoints(); ++i)
      add(curve->CreateParam(std::clamp(set[i][0], stretch.low, stretch.high), stretch.arc));
  }
  if (lines > 0 && lines == stretches.size()) return false;
  contacts = std::move(found);
  return true;
}

bool VekIsAtContact(const VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                    const VekSurParam& place) {
  return curve->GetSurface()->EvalPoint(place).DistanceTo(curve->EvalPoint(contact)) <
         VekToleranceOf(factory).Resolution();
}

VekPLine* VekCreateTangentPLine(VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                                const VekSurParam& place, bool startsAtContact) {
  VekSurface* const surface = curve->GetSurface();
  VekSurParam at;
  curve->GetSurParam(contact, at);
  if (VekIsAtContact(factory, curve, contact, place)) {
    const VekMathVector2D t = VekToleranceOf(factory).Scale() * VekGetTangentUV(curve, contact);
    const double u = at.GetParamU(), v = at.GetParamV();
    return factory->CreatePLine(surface->CreateParam(u - t[0], v - t[1]), surface->CreateParam(u + t[0], v + t[1]),
                                surface);
  }
  return startsAtContact ? factory->CreatePLine(at, place, surface) : factory->CreatePLine(place, at, surface);
}

VekLine* VekCreateLineBetweenEnds(VekGeoFactory* factory, const VekPLine* line) {
  if (!line) {
    VekOzmnull();
    return nullptr;
  }
  VekSurParam start, end;
  line->GetStartPoint(start), line->GetEndPoint(end);
  return factory->CreateLine(line->GetSurface()->EvalPoint(start), line->GetSurface()->EvalPoint(end));
}
