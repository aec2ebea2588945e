/*
 * Finds pairs of parameters at which two curves come within a distance of each other. The first
 * function minimises the square distance of two sets of coordinate functions over a rectangle of
 * parameters, the second runs an intersection operator, and the third improves one given pair by
 * Newton's method. The first two refill the set of pairs and leave out places where the curves run
 * in nearly the same direction, by AreTangent. The third has no such test.
 */
#include "pelmora/intersection/FastIntersectionCrvCrv.h"

#include <memory>

#include "MinimizeFunctionXY.h"
#include "VekCircle.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekLine.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathVector.h"
#include "VekMeetingAttributes.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"

namespace {

// The square of the cross product holds the square of the sine, so the limit is a sine of 0.01, a
// little over half a degree. Opposite directions count as tangent too. A vector of length 0 does
// not, since 0 is not less than 0. Directions (1, 0, 0) and (1, 0.005, 0) give 0.000025 and are
// tangent.
bool AreTangent(const VekMathVector& a, const VekMathVector& b) {
  constexpr double kSquareSine = 1e-4;
  return (a ^ b).SquareNorm() < kSquareSine * a.SquareNorm() * b.SquareNorm();
}

VekMathVector EvalTangent(const VekMathFunctionX* const xyz[3], double t) {
  return VekMathVector(xyz[0]->EvalFirstDeriv(t), xyz[1]->EvalFirstDeriv(t), xyz[2]->EvalFirstDeriv(t));
}

}  // namespace

int FastIntersectionCrvCrv(VekSoftwareConfiguration* configuration, const VekMathFunctionX* const first[3],
                           const VekMathFunctionX* const second[3], const double onFirst[2], const double onSecond[2],
                           int, int, double distance, const VekTolerance& tolerance, VekMathSetOfPointsND& pairs, int) {
  // The set is emptied before the inputs are tested, so a caller never finds old pairs in it after
  // a return of 0.
  pairs.Reset();
  if (VekReportMissingItems(3, first, second) || VekReportMissingItems(2, onFirst, onSecond)) return 0;
  const VekMathSquareDistXYs square(3, first, second, configuration);
  const VekMeetingAttributes attributes(distance, tolerance);
  VekMathSetOfPointsND meetings(2);
  square.Minimize(VekMathInterval2D(VekMathInterval(onFirst[0], onFirst[1]), VekMathInterval(onSecond[0], onSecond[1])),
                  meetings, &attributes.list, configuration);
  // Each meeting is a pair with the parameter of the first curve before that of the second.
  for (int i = 0; i < meetings.GetNumberOfPoints(); ++i)
    if (!AreTangent(EvalTangent(first, meetings[i][0]), EvalTangent(second, meetings[i][1])))
      pairs.AddPoint(meetings[i]);
  return pairs.GetNumberOfPoints() > 0;
}

void FastIntersectionCrvCrvTol(VekSoftwareConfiguration* configuration, VekCurve* first, const VekCrvLimits& onFirst,
                               VekCurve* second, const VekCrvLimits& onSecond, double distance, const VekTolerance&,
                               VekMathSetOfPointsND& pairs) {
  pairs.Reset();
  if (!first || !second) return VekOzmnull();
  // The operator is made without being run, because the tolerance and the limits have to be set
  // before Run.
  const std::unique_ptr<VekIntersectionCrvCrv> op(
      VekCreateIntersection(first->GetFactory(), configuration, first, second, VekSkillUnrun));
  op->SetTolerance(distance);
  op->UseLimits(&onFirst, &onSecond);
  op->Run();
  const auto isOne = [&](unsigned a, unsigned b) { return first->IsATypeOf(a) && second->IsATypeOf(b); };
  // Between a line and a circle the test for tangents is left out, so a place where the line
  // touches the circle is kept.
  const bool isSure = isOne(VekLine::kType, VekCircle::kType) || isOne(VekCircle::kType, VekLine::kType);
  while (op->NextPoint()) {
    const VekCrvParam at[2] = {op->GetCurveParam(first, 1), op->GetCurveParam(second, 2)};
    if (!isSure && AreTangent(first->EvalFirstDeriv(at[0]), second->EvalFirstDeriv(at[1]))) continue;
    const double pair[2] = {at[0].GetParam(), at[1].GetParam()};
    pairs.AddPoint(pair);
  }
}

bool VekMinimizeCurveCurveDistance(VekSoftwareConfiguration* configuration, const VekCurve* first,
                                   const VekCurve* second, const VekMathInterval& onFirst,
                                   const VekMathInterval& onSecond, double distance, const VekTolerance& tolerance,
                                   double& t, double& s) {
  if (VekReportIf(!first || !second)) return false;
  const VekMathFunctionX *f[3], *g[3];
  first->GetEquation(f[0], f[1], f[2]), second->GetEquation(g[0], g[1], g[2]);
  const VekMathSquareDistXYs square(3, f, g, configuration);
  const VekMathAttrScaleOption scale(2, 1);
  // The search works on copies. t and s give the start and change only on success, so after a
  // return of false the caller still has its own values.
  double x = t, y = s;
  // The result must lie strictly below the distance, compared in squares: a distance of 0.01 asks
  // for a square below 0.0001. The negated comparison also refuses a value that is not a number.
  if (!MinimizeNewtonFunctionXY(square, x, y, onFirst.GetMin(), onFirst.GetMax(), onSecond.GetMin(), onSecond.GetMax(),
                                tolerance, tolerance.IsScaleNeeded() ? &scale : nullptr, configuration) ||
      !(square.Eval(x, y) < distance * distance))
    return false;
  t = x, s = y;
  return true;
}
