/*
 * Approximates the image of a curve under a map by a spline and converts that to a NURBS curve.
 * Follow samples point and two derivatives, maps them, and halves each span until the quintic
 * between its ends is close enough to samples inside. The parameters are those of the curve
 * throughout, which is why its limits can be set on the result unchanged.
 */
#include "VekStretchedCurve.h"

#include <cmath>
#include <utility>
#include <vector>

#include "VekCurve.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekHoldsBetween.h"
#include "VekKnotVector.h"
#include "VekMathQuinticX.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekSplineCurve.h"
#include "VekTemporary.h"

namespace {

// A sample at parameter t, with point and derivatives already mapped.
struct Node {
  double t;
  VekMathPoint point;
  VekMathVector d1, d2;
};

// Distance between a mapped sample and the quintic through a and b at the same parameter. The
// quintic runs from 0 to b.t - a.t, hence the subtractions.
double MeasureBetween(const Node& a, const Node& b, const Node& inside) {
  VekMathVector apart;
  for (int c = 0; c < 3; ++c)
    apart[c] =
        VekMathQuinticX(a.point[c], a.d1[c], a.d2[c], b.point[c], b.d1[c], b.d2[c], b.t - a.t).Eval(inside.t - a.t) -
        inside.point[c];
  return apart.Norm();
}

VekSplineData Follow(const VekCurve* curve, const VekMathTransformation& map, double tolerance, double limit) {
  const auto sample = [&](double t) {
    Node node{t, {}, {}, {}};
    curve->Eval(curve->CreateParam(t), VekCrvEvalCommand::EvalUpToSecondDerivative, &node.point, &node.d1, &node.d2);
    node.point = map * node.point, node.d1 = map * node.d1, node.d2 = map * node.d2;
    return node;
  };
  constexpr int kDepth = 16;
  const VekCrvLimits all = curve->GetMaxLimits();
  std::vector<std::pair<Node, int>> ahead{{sample(all.GetHighParam()), kDepth}};  // nearest last, with halvings left
  // Inner knots become ends of arcs, as a curve may be less smooth there than a quintic. They are
  // pushed from the highest down, so the lowest is taken first.
  if (const VekKnotVector* const knots = curve->GetKnotVector())
    for (int i = knots->GetNumberOfKnots(); i-- > 0;)
      if (const double knot = knots->GetKnots()[i]; knot > all.GetLowParam() && knot < all.GetHighParam())
        ahead.emplace_back(sample(knot), kDepth);
  VekSplineData data;
  const auto put = [&data](const Node& node) {
    data.params.push_back(node.t);
    for (int c = 0; c < 3; ++c) {
      data.points.push_back(node.point[c]);
      data.d1.push_back(node.d1[c]);
      data.d2.push_back(node.d2[c]);
    }
  };
  Node a = sample(all.GetLowParam());
  put(a);
  while (!ahead.empty()) {
    // A copy, because emplace_back may move the storage and pop_back ends the entry.
    const auto [b, left] = ahead.back();
    double error = 0;
    for (const double share : kVekShares)
      error = std::fmax(error, MeasureBetween(a, b, sample(std::lerp(a.t, b.t, share))));
    // Between 0 and 8, a failure puts 4 before 8 and leaves both with 15 halvings. The start
    // stays, so 0 to 4 is tried next. After 16 halvings an arc is 1/65536 of its first span.
    if (error > tolerance && left > 0) {
      ahead.back().second = left - 1;
      ahead.emplace_back(sample(0.5 * (a.t + b.t)), left - 1);
      continue;
    }
    // With the halvings used up, the wider limit decides. At a resolution of 0.001 the aim is
    // 0.000001, but an error of 0.0005 still passes here.
    if (!(error <= limit)) VekGeometricObjectsInputError::Raise("A curve bends too sharply to be stretched");
    put(b);
    a = b;
    ahead.pop_back();
  }
  return data;
}

}  // namespace

VekNurbsCurve* VekCreateStretchedCurve(VekGeoFactory* factory, const VekCurve* curve,
                                       const VekMathTransformation& map) {
  const double resolution = factory->GetResolution();
  const VekTemporary<VekSplineCurve> spline(VekMakeGeometry<VekSplineCurve>(
      factory->GetImplicitFactory(), Follow(curve, map, 1e-3 * resolution, resolution)));
  VekTemporary<VekNurbsCurve> image(
      VekFrFNurbsMultiForm(spline.get(), nullptr, factory->GetToleranceObject()).ConvertToNurbsCurve(factory));
  // The spline covers the curve's maximal limits, so the image is cut back to the current ones.
  image->SetLimits(
      VekCrvLimits(curve->GetLimits().GetLowParam(), curve->GetLimits().GetHighParam(), image->GetParamReference()));
  return image.release();
}
