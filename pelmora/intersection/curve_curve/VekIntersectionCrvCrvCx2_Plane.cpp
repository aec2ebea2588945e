// The plane method: two arcs of one plane are intersected as plane curves.

#include <memory>

#include "CreateCombination.h"
#include "MinimizeFunctionXY.h"
#include "VekArcStretches.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekMath3x3Matrix.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval2D.h"
#include "VekMathNxNFullSymMatrix.h"
#include "VekMathSquareDistXYs.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"
#include "pelmora/intersection/VekSystemPCrvPCrv.h"

// The plane in which both arcs lie, from samples. False when there is none, or when they lie on a line or at one place.
bool VekIntersectionCrvCrvCx2::ComputeMeanPlane(const VekStretchPair& pair, VekMathPoint& origin, VekMathVector& u,
                                                VekMathVector& v) const {
  // Chebyshev points of the unit interval.
  constexpr double kSamples[] = {0.006155, 0.054496, 0.14644, 0.273004, 0.421782,
                                 0.57821,  0.72699,  0.85355, 0.9455,   0.993844};
  VekMathPoint points[20];
  VekMathVector sum;
  for (int i = 0; i < 20; ++i) {
    const VekArcStretch& arc = pair.on[i / 10];
    const VekCurve* curve = curve_[i / 10];
    points[i] = curve->EvalPoint(curve->CreateParam(arc.low + (arc.high - arc.low) * kSamples[i % 10], arc.arc));
    sum += points[i] - points[0];
  }
  origin = points[0] + sum / 20;
  double scatter[3][3] = {};
  for (const VekMathPoint& point : points) {
    const VekMathVector d = point - origin;
    for (int i = 0; i < 3; ++i)
      for (int k = 0; k < 3; ++k) scatter[i][k] += d[i] * d[k];
  }
  VekMathNxNFullSymMatrix matrix(3);
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k <= i; ++k) matrix.SetCoef(i, k, scatter[i][k]);
  VekMathNxNMatrix vectors(3);
  double values[3];
  if (matrix.EvalEigenVal(vectors, values, 0, 1) != VekMathOK) return false;
  // The arcs must be wide in two directions and, compared with the tolerance, flat across. Else images may come near
  // where the arcs do not.
  constexpr double kFlat = 0.1;
  if (!(values[1] > GetModelTolerance().SquareEpsg() && values[0] <= kFlat * kFlat * tolerance_ * tolerance_))
    return false;
  const auto direction = [&](int k) {
    return VekMathVector(vectors.GetCoef(0, k), vectors.GetCoef(1, k), vectors.GetCoef(2, k));
  };
  u = direction(2), v = direction(1);
  return true;
}

// Returns true when every meeting of the images was confirmed in space. Then these are all meetings of the two arcs.
bool VekIntersectionCrvCrvCx2::RunPlaneMethod(const VekStretchPair& pair, const Range& range) {
  const VekArcStretch &on1 = pair.on[0], &on2 = pair.on[1];
  VekMathPoint origin;
  VekMathVector axes[2];
  if (!ComputeMeanPlane(pair, origin, axes[0], axes[1])) return false;
  const VekMathFunctionX* xyz[2][3];
  std::unique_ptr<VekMathFunctionX> image[2][2];
  for (int i = 0; i < 2; ++i) {
    curve_[i]->GetArcEquation(i ? on2.arc : on1.arc, xyz[i][0], xyz[i][1], xyz[i][2]);
    for (int k = 0; k < 2; ++k) {
      const double along[] = {axes[k][0], axes[k][1], axes[k][2]};
      image[i][k].reset(CreateCombination(3, xyz[i], along, -(axes[k] * (origin - VekMathPoint()))));
    }
  }
  VekSystemPCrvPCrv system(configuration_.Get(), image[0][0].get(), image[0][1].get(), image[1][0].get(),
                           image[1][1].get(), tolerance_, GetModelTolerance());
  VekMathSetOfPointsND places(2);
  const VekMathInterval2D box({on1.low, on1.high}, {on2.low, on2.high});
  if (system.Solve(box, places) != VekMathOK) return false;
  places.AddSet(system.GetUndecidedPoints(), 0);
  const VekMathSquareDistXYs distance(3, xyz[0], xyz[1], configuration_.Get());
  const VekMathAttrScaleOption scale(2, 1);
  for (int i = 0; i < places.GetNumberOfPoints(); ++i) {
    double x = places[i][0], y = places[i][1];
    if (!MinimizeNewtonFunctionXY(distance, x, y, on1.low, on1.high, on2.low, on2.high, GetModelTolerance(), &scale,
                                  configuration_.Get()) ||
        distance.Eval(x, y) > tolerance_ * tolerance_)
      return false;
    AddMeeting(curve_[0]->CreateParam(x, on1.arc), curve_[1]->CreateParam(y, on2.arc), range);
  }
  return places.GetNumberOfPoints() > 0;
}
