// Surfaces that an imported line or circle leaves behind as it turns or moves are shapes, too.

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekGeoFactory.h"
#include "VekLastDigit.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathTransformation1D.h"
#include "VekNurbsCurve.h"
#include "VekNurbsShape.h"
#include "VekNurbsSurface.h"
#include "VekRevolutionSurface.h"
#include "VekTabulatedCylinder.h"
#include "VekTemporary.h"
#include "VekTolerance.h"

namespace {

// A NURBS surface whose parameter u is that of the profile. `move(at, j)`: its control point j along v.
template <class Move>
VekTemporary<VekNurbsSurface> Sweep(const VekNurbsCurve& profile, const VekKnotVector& along,
                                    const std::vector<double>& weights, const Move& move) {
  const VekNurbsData& data = profile.GetData();
  const int n = data.GetNumberOfControlPoints(), rows = static_cast<int>(weights.size());
  // One row of control points belongs to each weight, so `weights` must hold as many as the knots
  // along v call for: three for a single arc of degree 2, two for one of degree 1.
  VekMathGridOfPoints poles(n, rows);
  std::vector<double> all;
  for (int j = 0; j < rows; ++j)
    for (int i = 0; i < n; ++i) {
      poles(i, j) = move(VekMathPoint(data.GetPole(i + 1)), j);
      // The net is a tensor product, so a weight is that of the profile times that of the row.
      // They are listed with u running fastest, in step with the loops: with these swapped,
      // control points would get the weights of others.
      all.push_back(data.GetWeight(i + 1) * weights[static_cast<size_t>(j)]);
    }
  return VekTemporary<VekNurbsSurface>(
      profile.GetFactory()->GetImplicitFactory()->CreateNurbsSurface(data.GetKnots(), along, 1, poles, all.data()));
}

VekKnotVector MakeKnots(int degree, double high) {
  VekKnotVector knots(degree);
  const double ends[] = {0, high};
  // Ends that count degree + 1 times make a single arc that begins and ends in its outer control
  // points: degree 2 up to 1 gives 0, 0, 0, 1, 1, 1.
  const int times[] = {degree + 1, degree + 1};
  knots.SetNonUniformKnotVector(degree, 2, ends, times);
  return knots;
}

}  // namespace

// Sweeps the profile over a short stretch as a NURBS surface, lets Find recognize that, and then
// fits a copy of the result to the real surface. Null if the profile is no NURBS curve, or the net
// cannot be made or is no fitting shape.
std::shared_ptr<const VekNurbsShape> VekNurbsShape::FindSwept(const VekMovedProfileSurface& surface,
                                                              double resolution) {
  if (!surface.GetProfile()->IsATypeOf(VekNurbsCurve::kType)) return nullptr;
  const auto& profile = static_cast<const VekNurbsCurve&>(*surface.GetProfile());
  const VekNurbsData& data = profile.GetData();
  double low[2], high[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const bool isTurned = surface.IsATypeOf(VekRevolutionSurface::kType);
  VekTemporary<VekNurbsSurface> net;
  if (isTurned) {
    const VekMathAxis& axis = static_cast<const VekRevolutionSurface&>(surface).GetAxis();
    const VekMathVector z = axis.GetThirdDirection();
    constexpr double kHalf = VekPI / 3;  // of the arc
    net = Sweep(profile, MakeKnots(2, 1), {1, std::cos(kHalf), 1}, [&](const VekMathPoint& at, int j) {
      const VekMathVector way = at - axis.GetOrigin(), out = way - z * (way * z);
      // With 60 degrees to either side the weights are 1, 0.5, 1. Rows 0 and 2 are the profile
      // turned by -60 and +60 degrees, and row 1 lies twice as far from the axis, where the end
      // tangents meet. The profile itself is thus the middle of the arc.
      const VekMathVector turned =
          j == 1 ? out * (1 / std::cos(kHalf)) : out * std::cos(kHalf) + (z ^ out) * ((j - 1) * std::sin(kHalf));
      return at + (turned - out);
    });
  } else {
    VekMathVector way;
    // Whatever is not a surface of revolution is cast unchecked, so only these two kinds may be
    // passed in.
    static_cast<const VekTabulatedCylinder&>(surface).GetDirection(way);
    double size = 0;  // of the profile: the surface may be endless
    for (int i = 2; i <= data.GetNumberOfControlPoints(); ++i)
      size = std::max(size, VekMathPoint(data.GetPole(1)).DistanceTo(VekMathPoint(data.GetPole(i))));
    net = Sweep(profile, MakeKnots(1, size), {1, 1},
                [&](const VekMathPoint& at, int j) { return at + way * (j * size); });
  }
  const std::shared_ptr<const VekNurbsShape> found = net ? Find(*net, resolution) : nullptr;
  // The shape must lead round along v if the profile turns, and along u if it moves straight on.
  // Planes are refused in both cases.
  if (!found || found->kind == Flat || found->around != (isTurned ? 1 : 0)) return nullptr;
  auto shape = std::make_shared<VekNurbsShape>(*found);
  const std::span<const double> numbers(data.GetPoles(), static_cast<size_t>(3 * data.GetNumberOfControlPoints()));
  // The digit comes from the profile's own numbers: those of the net are computed, and would no
  // longer show where typed ones end.
  shape->digit = VekFindLastDigit(numbers, surface.GetToleranceObject().Resolution());
  shape->rounding = std::max(shape->rounding, shape->digit);
  if (!isTurned) return shape;
  // The angle grows evenly.
  VekMathVector out;
  // At a pole the distance from the axis is 0 and has no angle, so the place farther from the axis
  // is taken to measure where v begins.
  for (const double share : {0.03, 0.47}) {  // one of them is no pole
    const VekMathVector way =
        surface.EvalPoint(surface.CreateParam(std::lerp(low[0], high[0], share), low[1])) - shape->origin;
    const VekMathVector across = way - shape->directions[2] * (way * shape->directions[2]);
    if (across.Norm() > out.Norm()) out = across;
  }
  VekMathTransformation1D u, v;
  double slope, shift;
  // The slope turns a length of v into an angle. The shift is not needed, as the start is measured
  // on the surface.
  surface.GetTransformation1D(u, v), v.GetCoef(slope, shift);
  const VekMathVector z = static_cast<const VekRevolutionSurface&>(surface).GetAxis().GetThirdDirection();
  // The shape's axis may point against that of the surface, and then the angle falls as v grows:
  // with slope 1 and v from 0 to 2 the law leads from start to start - 2. It replaces the law
  // found for the net, whose v does not run evenly with the angle.
  const double start = std::atan2(out * shape->directions[1], out * shape->directions[0]),
               turn = (high[1] - low[1]) * (z * shape->directions[2] < 0 ? -slope : slope);
  shape->laws[1].SetEvenTurn(start, start + turn, low[1], high[1]);
  return shape;
}
