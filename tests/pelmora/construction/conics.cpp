// Conics by five conditions, built from conics that are known.
#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekError.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPHyperbola.h"
#include "VekPParabola.h"
#include "VekPlane.h"
#include "pelmora/construction/VekPConicsComputation.h"
#include "pelmora/factories/ConstructionFactories.h"

namespace {

using Op = VekPConicsComputation;

// The plane has its origin and axes along the model's X and Y, so surface parameters (u, v) are
// the space point (u, v, 0). ExpectArc relies on that when it compares the two. The base is
// constructed before this member, so factory can already be used here.
struct Model : TestModel {
  using TestModel::TestModel;
  VekSurface* const plane =
      factory->CreatePlane(VekMathPlane({0, 0, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  std::unique_ptr<Op> Make() { return std::unique_ptr<Op>(CreatePConicsComputation(factory, plane)); }
};

// (a cos t, b sin t), (t^2 / 2a, t) or (a cosh t, b sinh t), turned and moved.
struct Known {
  unsigned type;
  // a and b are sizes before scaling and turn is in radians. s multiplies everything, the shift in
  // At included, so an error divided by s means the same at every scale. A parabola reads only a.
  double a, b, turn, s;
  VekMathPoint2D At(double t) const { return Place(Local(t)) + VekMathVector2D(7 * s, -3 * s); }
  // A unit tangent from a central difference. It points towards growing t, whichever way an arc is
  // walked. The shift that At adds is left out because it would cancel in the difference.
  VekMathVector2D Along(double t) const {
    constexpr double h = 1e-6;
    const VekMathVector2D d = Place(Local(t + h)) - Place(Local(t - h));
    return d * (1 / d.Norm());
  }
  VekMathVector2D Local(double t) const {
    if (type == VekPParabola::kType) return {t * t / (2 * a), t};
    if (type == VekPHyperbola::kType) return {a * std::cosh(t), b * std::sinh(t)};
    return {a * std::cos(t), b * std::sin(t)};
  }
  VekMathPoint2D Place(const VekMathVector2D& p) const {
    const double c = std::cos(turn), d = std::sin(turn);
    return {(c * p[0] - d * p[1]) * s, (d * p[0] + c * p[1]) * s};
  }
};

// Every place between the ends must lie on what was found.
void ExpectArc(const Known& known, double from, double to, Op& op) {
  const VekPCurve* const conic = op.GetPConic();
  ASSERT_TRUE(conic);
  EXPECT_EQ(conic, op.GetPConic());
  EXPECT_TRUE(conic->IsATypeOf(known.type)) << conic->IsA();
  // With a negative orientation the arc runs against the conic's own parameters, so its start is
  // expected at the high limit and its end at the low one.
  const bool isBack = op.GetOrientation() < 0;
  const VekCrvLimits limits = conic->GetLimits();
  const VekMathPoint first = conic->EvalPoint(isBack ? limits.GetHigh() : limits.GetLow()),
                     last = conic->EvalPoint(isBack ? limits.GetLow() : limits.GetHigh());
  const VekMathPoint2D start = known.At(from), end = known.At(to);
  EXPECT_NEAR(first.DistanceTo({start[0], start[1], 0}) / known.s, 0, 1e-6);
  EXPECT_NEAR(last.DistanceTo({end[0], end[1], 0}) / known.s, 0, 1e-6);
  for (int i = 0; i <= 10; ++i) {
    // from may be the greater of the two; the eleven places are then walked downwards.
    const VekMathPoint2D on = known.At(from + (to - from) * i / 10);
    VekCrvParam t;
    ASSERT_NE(conic->InvertSurParam(conic->GetSurface()->CreateParam(on[0], on[1]), t), 0);
    EXPECT_NEAR(conic->EvalPoint(t).DistanceTo({on[0], on[1], 0}) / known.s, 0, 1e-6);
    // Lying on the conic is not enough. The rest of a closed ellipse has the same two ends, and
    // only the limits tell it from the arc that was asked for.
    EXPECT_TRUE(limits.IsContaining(t, 1e-6 * known.s));
  }
  VekOzmOutput out(VekOzmOutput::Standard);
  EXPECT_EQ(op.CheckOutput(out), VekOzmOperator::VekCheckOK);
}

}  // namespace

TEST(PConics, EveryDefinitionFindsTheConicAgain) {
  // The last one is small in its model, as on a surface with parameters from 0 to 1.
  for (const auto& [model, scale] : {std::pair{1., 1.}, {1e-3, 1e-3}, {100., 100.}, {1., 0.01}}) {
    // The model's scale and the drawing's scale are separate: in the last pair the model keeps 1
    // while the conic shrinks to a hundredth, so the circle of radius 9 has radius 0.09.
    Model m(model);
    for (double turn = 0; turn < 6; turn += 0.7)
      for (const Known& known :
           {Known{VekPEllipse::kType, 20, 7, turn, scale}, Known{VekPCircle::kType, 9, 9, turn, scale},
            Known{VekPParabola::kType, 3, 0, turn, scale}, Known{VekPHyperbola::kType, 5, 4, turn, scale}})
        for (const bool isBack : {false, true}) {
          // Walking back swaps the ends, so t(0.4) is -0.2 forwards and 0.3 backwards. The ends
          // are 2.5 apart, less than half a turn, so the end tangents of an ellipse or circle are
          // not parallel and the triangle of form 2 has an apex.
          const double from = isBack ? 1.3 : -1.2, to = isBack ? -1.2 : 1.3;
          const auto t = [&](double part) { return from + part * (to - from); };
          const VekMathPoint2D start = known.At(from), end = known.At(to), between = known.At(t(0.4));
          const VekMathVector2D d0 = known.Along(from), d1 = known.Along(to);
          for (int form = 0; form < 4; ++form) {
            SCOPED_TRACE(testing::Message() << "type " << std::hex << known.type << " turned by " << turn << ", form "
                                            << form << ", back " << isBack << ", scale " << scale);
            const auto op = m.Make();
            op->SetRelimitation(1), op->SetCheckRelimitation(1);
            if (form == 0) {
              const VekMathPoint2D points[] = {start, known.At(t(0.2)), between, known.At(t(0.7)), end};
              op->SetPConicsDefinition(points);
            } else if (form == 1) {
              const VekMathPoint2D points[] = {start, between, known.At(t(0.8)), end};
              // The last argument is the index of the point that has the tangent: 1 is between,
              // which lies at t(0.4) too.
              op->SetPConicsDefinition(points, known.Along(t(0.4)), 1);
            } else if (form == 2) {
              // The apex is where the end tangents cross. From start + k * d0 = end + m * d1, the
              // cross product with d1 removes m and gives k = ((end - start) ^ d1) / (d0 ^ d1).
              // Reversing d0 or d1 leaves the apex in place.
              const VekMathPoint2D triangle[] = {start, start + d0 * (((end - start) ^ d1) / (d0 ^ d1)), end};
              op->SetPConicsDefinition(triangle, between);
            } else {
              const VekMathPoint2D ends[] = {start, end};
              // Both tangents follow growing t, so when isBack is set they point against the way
              // from start to end. The same arc is expected nevertheless.
              const VekMathDirection2D tangents[] = {d0, d1};
              op->SetPConicsDefinition(ends, tangents, between);
            }
            op->Run();
            ExpectArc(known, from, to, *op);
          }
        }
  }
}

// Its parameters would run from the other end when the drawing is moved or scaled.
TEST(PConics, ALevelEllipseBeginsAtItsRightEnd) {
  for (const double s : {1., 10., 1000.})
    for (int a = 10; a < 20; ++a) {
      Model model(s);
      const double x = a * s, y = (a - 5) * s;
      // All five lie on the ellipse with radii x and y, since 0.8² + 0.6² = 1. For a = 10 and s =
      // 1 they are (10, 0), (8, 3), (0, 5), (-8, 3) and (-10, 0), and the tangent at index 0 is
      // vertical, as it must be at (10, 0).
      const VekMathPoint2D points[] = {{x, 0}, {0.8 * x, 0.6 * y}, {0, y}, {-0.8 * x, 0.6 * y}, {-x, 0}};
      const std::unique_ptr<Op> op = model.Make();
      op->SetPConicsDefinition(points, VekMathVector2D(0, 1), 0);
      op->Run();
      const VekPCurve* const conic = op->GetPConic();
      ASSERT_TRUE(conic);
      EXPECT_NEAR(conic->EvalPoint(conic->CreateParam(0)).GetX(), x, 1e-6 * s) << s << " " << a;
    }
}

TEST(PConics, RatioChoosesTheKind) {
  Model m;
  const VekMathPoint2D triangle[] = {{0, 0}, {10, 12}, {20, 0}};
  for (const uchar parabolaFirst : {0, 1})
    for (const auto& [ratio, type] :
         {std::pair{0.3, VekPEllipse::kType}, {0.5, VekPParabola::kType}, {0.7, VekPHyperbola::kType}}) {
      const auto op = m.Make();
      op->SetParabolaFirst(parabolaFirst);
      op->SetPConicsDefinition(triangle, ratio);
      op->Run();
      ASSERT_TRUE(op->GetPConic());
      EXPECT_TRUE(op->GetPConic()->IsATypeOf(type)) << ratio;
      EXPECT_EQ(op->GetOrientation(), 1);
    }

  // A parabola may pass the point within the resolution, or as far off as the caller allows.
  for (const auto& [allowed, off] : {std::pair{0., 5e-4}, {0., 2e-3}, {0.02, 0.01}, {0.005, 0.01}}) {
    const auto op = m.Make();
    // An allowance of 0 means that SetTolerance is not called, and 1e-3 is then expected to
    // decide. So 5e-4 still gives a parabola and 2e-3 does not, while 0.01 passes with 0.02
    // allowed but not with 0.005.
    if (allowed > 0) op->SetTolerance(allowed);
    op->SetPConicsDefinition(triangle, VekMathPoint2D(10, 6 + off));
    op->Run();
    ASSERT_TRUE(op->GetPConic());
    EXPECT_EQ(op->GetPConic()->IsATypeOf(VekPParabola::kType), off < std::max(allowed, 1e-3)) << off;
  }

  // Parallel tangents: half an ellipse.
  const auto op = m.Make();
  // Such tangents never meet, so no triangle could describe this. The centre is halfway between
  // the ends, at the origin, and the point (0, 3) gives the second radius.
  const VekMathPoint2D ends[] = {{-5, 0}, {5, 0}};
  const VekMathDirection2D upwards[] = {{0, 1}, {0, -1}};
  op->SetPConicsDefinition(ends, upwards, {0, 3});
  op->Run();
  double a, b;
  ASSERT_TRUE(op->GetPConic() && op->GetPConic()->IsATypeOf(VekPEllipse::kType));
  static_cast<const VekPEllipse*>(op->GetPConic())->GetRadii(a, b);
  EXPECT_NEAR(a, 5, 1e-9);
  EXPECT_NEAR(b, 3, 1e-9);
}

TEST(PConics, ImpossibleConditions) {
  Model m;
  const auto op = m.Make();
  const VekMathPoint2D triangle[] = {{0, 0}, {10, 12}, {20, 0}}, flat[] = {{0, 0}, {10, 0}, {20, 0}};
  // The point has to be strictly inside the triangle. These are below the chord, beyond the apex,
  // and exactly on the side from (0, 0) to (10, 12). The setter itself throws, before any Run.
  for (const VekMathPoint2D& point : {VekMathPoint2D(10, -1), VekMathPoint2D(10, 13), VekMathPoint2D(5, 6)})
    EXPECT_THROW(op->SetPConicsDefinition(triangle, point), VekError::ThrowSmartPtr);
  EXPECT_THROW(op->SetPConicsDefinition(flat, VekMathPoint2D(10, 1)), VekError::ThrowSmartPtr);
  const VekMathPoint2D ends[] = {{0, 0}, {20, 0}};
  // Both tangents lie along the chord, so no proper conic can leave it and come back.
  const VekMathDirection2D same[] = {{1, 0}, {-1, 0}};
  EXPECT_THROW(op->SetPConicsDefinition(ends, same, {10, 1}), VekError::ThrowSmartPtr);

  // Unlike the conditions above, these are accepted by the setter, and it is Run that ends without
  // a conic. The first set lies on x²/4 - y² = 1 but on both its branches. In the third, four
  // points are on one line, and any line through (2, 5) would complete the pair.
  const struct {
    const char* name;
    VekMathPoint2D points[5];
  } cases[] = {
      {"both branches",
       {{2, 0},
        {std::cosh(1) * 2, std::sinh(1)},
        {std::cosh(2) * 2, std::sinh(2)},
        {-2, 0},
        {-std::cosh(1) * 2, std::sinh(1)}}},
      {"two lines", {{0, 0}, {1, 0}, {3, 0}, {1, 1}, {2, 5}}},
      {"a choice", {{0, 0}, {1, 0}, {3, 0}, {5, 0}, {2, 5}}},
      {"one point", {{1, 1}, {1, 1}, {1, 1}, {1, 1}, {1, 1}}},
  };
  for (const auto& c : cases) {
    op->SetPConicsDefinition(c.points);
    op->Run();
    EXPECT_EQ(op->GetPConic(), nullptr) << c.name;
  }

  op->SetRelimitation(1);
  const Known circle{VekPCircle::kType, 9, 9, 0, 1};
  // All five are on the circle, but the second and third have changed places, so the walk goes 0,
  // 2, 1, 2.5, 3. Only the check of the relimitation minds the order: without it the circle is
  // found, with it there is no result.
  const VekMathPoint2D swapped[] = {circle.At(0), circle.At(2), circle.At(1), circle.At(2.5), circle.At(3)};
  op->SetPConicsDefinition(swapped);
  for (const uchar checks : {0, 1}) {
    op->SetCheckRelimitation(checks);
    op->Run();
    EXPECT_EQ(op->GetPConic() == nullptr, checks);
  }
}

TEST(PConics, Replay) {
  CheckReplay("VekPConicsComputation", [](bool other) {
    Model m;
    const VekMathPoint2D triangle[] = {{0, 0}, {10, 12}, {20, 0}};
    const auto op = m.Make();
    op->SetRelimitation(1);
    // The two ratios lead to different kinds of conic, an ellipse and a hyperbola, so the two
    // recordings differ in their result too.
    op->SetPConicsDefinition(triangle, other ? 0.3 : 0.7);
    op->Run();
  });
}
