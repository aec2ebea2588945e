// Arcs of conics as NURBS.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "TestModel.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekMathConstants.h"
#include "VekMathVector2D.h"
#include "VekNurbsCurve.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/recognition/VekConicsAsNurbsComputation.h"

namespace {
using P = VekMathPoint2D;
using V = VekMathVector2D;

// On the ellipse (x / 7)^2 + (y / 4)^2 = 1, turned and moved.
P At(double t) {
  // The turn has cosine 0.8 and sine 0.6, and the centre is (3, -5).
  return P(3 + 0.8 * 7 * std::cos(t) - 0.6 * 4 * std::sin(t), -5 + 0.6 * 7 * std::cos(t) + 0.8 * 4 * std::sin(t));
}
// The derivative of At, so it points the way t grows.
V TangentAt(double t) {
  return V(-0.8 * 7 * std::sin(t) - 0.6 * 4 * std::cos(t), -0.6 * 7 * std::sin(t) + 0.8 * 4 * std::cos(t));
}
// Undoes the move and the turn, then scales both axes to 1. The result is relative to the size of
// the ellipse, not a distance.
double Miss(const VekMathPoint& p) {
  const double x = p[0] - 3, y = p[1] + 5, a = 0.8 * x + 0.6 * y, b = 0.8 * y - 0.6 * x;
  return std::fabs(std::hypot(a / 7, b / 4) - 1);
}
// Where the tangents at both ends meet: s solves At(from) + s * a on the line through At(to) along
// b. The tangents must not be parallel, so a span of exactly pi has no apex.
P Apex(double from, double to) {
  const V a = TangentAt(from), b = TangentAt(to), chord(At(from), At(to));
  const double s = (chord ^ b) / (a ^ b);
  return P(At(from)[0] + s * a[0], At(from)[1] + s * a[1]);
}

}  // namespace

TEST(ConicsAsNurbs, EveryDefinitionGivesTheEllipse) {
  TestModel model;
  // Spans of 0.5, 2.2 and 3.6: a short arc, a longer one, and one beyond half a turn.
  for (const double to : {0.8, 2.5, 3.9}) {
    const double from = 0.3, inner = from + 0.4 * (to - from);
    const P ends[] = {At(from), At(to)}, triangle[] = {At(from), Apex(from, to), At(to)};
    const V tangents[] = {TangentAt(from), TangentAt(to)};
    const P five[] = {At(from), At(from + 0.2 * (to - from)), At(inner), At(from + 0.7 * (to - from)), At(to)};
    // Leaves out five[3], so the tangent at inner belongs to index 2, counted from 0.
    const P four[] = {five[0], five[1], five[2], five[4]};
    const std::function<void(VekConicsAsNurbsComputation&)> definitions[] = {
        [&](auto& op) { op.SetPConicsDefinition(ends, tangents, At(inner), nullptr, nullptr, nullptr); },
        [&](auto& op) { op.SetPConicsDefinition(triangle, At(inner), nullptr, nullptr); },
        [&](auto& op) { op.SetPConicsDefinition(four, TangentAt(inner), 2, nullptr, nullptr); },
        [&](auto& op) { op.SetPConicsDefinition(five, nullptr); }};
    int index = 0;
    for (const auto& define : definitions)
      for (const short degree : {4, 5}) {
        const std::unique_ptr<VekConicsAsNurbsComputation> op(
            VekCreateConicsAsNurbsComputation(model.factory, model.newest, VekMathPlane()));
        op->SetDegree(degree);
        define(*op);
        // Each definition takes two places of index, one for each degree, so 2 and 3 are the
        // triangle. For the span of 3.6 its apex would describe another arc, so it is left out.
        if (index++ / 2 == 1 && to - from > VekPI) continue;  // the apex lies on the other side
        ASSERT_EQ(op->Run(), 0) << index << " " << to;
        const std::unique_ptr<VekFrFNurbsMultiForm> form(op->GetMultiForm());
        const VekCurve* curve = form->ConvertToNurbsCurve(model.factory);
        const VekCrvLimits limits = curve->GetLimits();
        EXPECT_LT(curve->EvalPoint(limits.GetLow()).DistanceTo(VekMathPoint(ends[0][0], ends[0][1], 0)), 1e-9);
        EXPECT_LT(curve->EvalPoint(limits.GetHigh()).DistanceTo(VekMathPoint(ends[1][0], ends[1][1], 0)), 1e-9);
        double length = 0, truth = 0;
        // The step at i = 400 has no length, as b is held at 1, but it lets the last point be
        // measured by Miss too.
        for (int i = 0; i <= 400; ++i) {
          const double a = i / 400., b = (i + 1) / 400.;
          VekCrvParam p, q;
          p.SetParam(a, limits), q.SetParam(std::min(1., b), limits);
          EXPECT_LT(Miss(curve->EvalPoint(p)), 1e-9);
          length += curve->EvalPoint(p).DistanceTo(curve->EvalPoint(q));
          if (i < 400) truth += V(At(from + a * (to - from)), At(from + b * (to - from))).Norm();
        }
        // Miss is also zero on the rest of the same ellipse, so only the length tells the arcs
        // apart: a span of 0.5 against one of 5.78. The two sums divide the arc differently, hence
        // the wide margin.
        EXPECT_NEAR(length, truth, 1e-3 * truth);  // the right one of two arcs
      }
  }
}

TEST(ConicsAsNurbs, RatiosAndDerivatives) {
  TestModel model;
  const VekMathPlane plane(VekMathPoint(1, 2, 3), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1));
  const auto run = [&](double t, bool withDerivatives, double* coords, double* derivatives) {
    // The slopes are the derivatives of the three corners by t: 5 + t * t gives 2 * t, and 1 - t
    // gives -1.
    const P triangle[] = {P(0, t), P(5 + t * t, 8), P(9, 1 - t)}, slopes[] = {P(0, 1), P(2 * t, 0), P(0, -1)};
    // 0.43, 0.5 and 0.6 for the three values of t. Below 0.5 the arc is an ellipse, at 0.5 a
    // parabola, above it a hyperbola.
    const double rho = 0.4 + 0.1 * t, dRho = 0.1;
    VekConicsAsNurbsComputation op(model.factory, model.newest, plane);
    op.SetPConicsDefinition(triangle, rho, withDerivatives ? slopes : nullptr, withDerivatives ? &dRho : nullptr);
    EXPECT_EQ(op.Run(), 0);
    op.GetCoord(coords);
    if (withDerivatives) op.GetFirstDeriv(derivatives);
    EXPECT_EQ(op.CheckFirstDeriv(), 0);
  };
  for (const double t : {0.3, 1.0, 2.0}) {  // ellipse, parabola, hyperbola
    // Six poles of four numbers, the last of each being its weight.
    double at[24], before[24], behind[24], derivatives[24];
    constexpr double h = 1e-5;
    run(t, true, at, derivatives);
    run(t - h, false, before, nullptr);
    run(t + h, false, behind, nullptr);
    // Central differences err by the order of h * h, about 1e-10, so 1e-7 leaves room for that and
    // for rounding.
    for (int i = 0; i < 24; ++i) EXPECT_NEAR(derivatives[i], (behind[i] - before[i]) / (2 * h), 1e-7) << t << " " << i;
    if (t != 1) continue;
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(at[4 * i + 3], 1, 1e-12);  // a parabola is polynomial
  }
}

TEST(ConicsAsNurbs, RefusesWhatIsNoArc) {
  TestModel model;
  // Returns the status of Run and checks that a refused definition leaves no form behind.
  const auto status = [&](const std::function<void(VekConicsAsNurbsComputation&)>& define) {
    VekConicsAsNurbsComputation op(model.factory, model.newest, VekMathPlane());
    define(op);
    const int answer = op.Run();
    EXPECT_EQ(op.GetMultiForm(), nullptr);
    return answer;
  };
  const P triangle[] = {P(0, 0), P(5, 5), P(10, 0)}, flat[] = {P(0, 0), P(0, 0), P(10, 0)};
  const P twice[] = {P(0, 0), P(1, 3), P(1, 3), P(5, 4), P(9, 0)},
          zigzag[] = {P(0, 0), P(2, 3), P(5, -3), P(7, 2), P(9, 0)};
  const P four[] = {P(0, 0), P(2, 3), P(6, 3), P(9, 0)};
  // The second and third points are the same.
  EXPECT_EQ(status([&](auto& op) { op.SetPConicsDefinition(twice, nullptr); }), 1);
  // The apex falls on the first corner, so there is no tangent there.
  EXPECT_EQ(status([&](auto& op) { op.SetPConicsDefinition(flat, P(5, 2), nullptr, nullptr); }), 2);
  // A tangent without length gives no direction.
  EXPECT_EQ(status([&](auto& op) { op.SetPConicsDefinition(four, V(0, 0), 0, nullptr, nullptr); }), 3);
  // The tangent at (2, 3) runs along y = 3 and hits the next point (6, 3), but a tangent of a
  // conic meets it nowhere else.
  EXPECT_EQ(status([&](auto& op) { op.SetPConicsDefinition(four, V(1, 0), 1, nullptr, nullptr); }), 4);
  // The points change sides of the chord, which one arc cannot do.
  EXPECT_EQ(status([&](auto& op) { op.SetPConicsDefinition(zigzag, nullptr); }), 5);
  // With a ratio of 0 the arc collapses onto its chord.
  EXPECT_EQ(status([&](auto& op) { op.SetPConicsDefinition(triangle, 0., nullptr, nullptr); }), 6);
}
