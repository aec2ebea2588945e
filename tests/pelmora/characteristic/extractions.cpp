// Points and stretches of curves where a tangent or a normal stands in a relation to a direction: closed forms, and
// random curves against dense samples. PELMORA_LONG_RUN=100 tries that many of each kind.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>

#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "RandomCurves.h"
#include "RunLength.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "pelmora/characteristic/VekExtractNormalAcrossRevolDir.h"
#include "pelmora/characteristic/VekExtractNormalAlongDir.h"
#include "pelmora/characteristic/VekExtractTangentAcrossRevolDir.h"
#include "pelmora/characteristic/VekExtractTangentAlongDir.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// Builds curves whose tangents or normals meet a direction at known places, runs an extraction
// operator on each and compares the parameters it tells. Extractions makes the operators over
// whole curves; Points and Stretches then walk the results into plain lists of numbers. The first
// tests compare those lists with closed forms, the middle ones count results on rounded, distant
// or slightly tilted shapes, and one checks limits and error codes. The last hands random curves
// to Compare, which finds the places anew from dense samples and sums up the differences in a
// Tally.
const VekMathDirection X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Each test has a model of its own, and the caller owns the operators made here. Their results are
// read without a call of Run, unless a setting was changed after creation.
struct Extractions : TestModel {
  using TestModel::TestModel;

  std::unique_ptr<VekExtractTangentAlongDir> TangentAlong(VekCurve* curve, const VekMathDirection& direction) {
    // The tangent operators take their limits as points on the curve, the normal ones below as
    // bare parameters.
    return std::unique_ptr<VekExtractTangentAlongDir>(VekCreateTangentAlongDir(
        factory, newest, curve, direction, At(curve, curve->GetStartLimit()), At(curve, curve->GetEndLimit()), {}));
  }
  std::unique_ptr<VekExtractTangentAcrossRevolDir> TangentAcross(VekCurve* curve, const VekMathPoint& origin) {
    // The axis is Z through the origin given. For a flat curve the places are those where its
    // distance from the axis is greatest or least.
    return std::unique_ptr<VekExtractTangentAcrossRevolDir>(VekCreateTangentAcrossRevolDir(
        factory, newest, curve, origin, Z, At(curve, curve->GetStartLimit()), At(curve, curve->GetEndLimit()), {}));
  }
  std::unique_ptr<VekExtractNormalAlongDir> NormalAlong(VekPCurve* curve, const VekMathDirection& direction) {
    // The relation is that the normal stands square to the direction, so a surface facing Z fits X
    // and Y but not Z.
    return std::unique_ptr<VekExtractNormalAlongDir>(
        VekCreateNormalAlongDir(factory, newest, curve, direction, curve->GetStartLimit(), curve->GetEndLimit(), {}));
  }
  std::unique_ptr<VekExtractNormalAcrossRevolDir> NormalAcross(VekPCurve* curve, const VekMathPoint& origin) {
    return std::unique_ptr<VekExtractNormalAcrossRevolDir>(VekCreateNormalAcrossRevolDir(
        factory, newest, curve, origin, Z, curve->GetStartLimit(), curve->GetEndLimit(), {}));
  }
  VekPointOnCurve* At(VekCurve* curve, const VekCrvParam& param) { return factory->CreatePointOnCurve(param, curve); }
  VekPCurve* PLine(VekSurface* surface, double u0, double v0, double u1, double v1) {
    return factory->CreatePLine(surface->CreateParam(u0, v0), surface->CreateParam(u1, v1), surface);
  }
  // Each knot is listed once, whatever the degree, and the number of poles must be the degree plus
  // the number of knots less one: degree 2 with knots 0, 10, 20, 30 takes 5 poles.
  VekNurbsCurve* Nurbs(int degree, const std::vector<double>& knots, const std::vector<VekMathPoint>& poles) {
    return factory->CreateNurbsCurve(MakeKnots(degree, knots), 0,
                                     VekMathSetOfPoints(poles.data(), static_cast<int>(poles.size())), nullptr);
  }
};

// Gives the parameters in the order in which the operator tells them, unsorted, and checks the
// walk against its own count.
template <class Operator>
std::vector<double> Points(Operator& op) {
  std::vector<double> params;
  for (op.BeginningPoint(); op.NextPoint();) {
    VekCrvParam param;
    op.GetPointOnCurve()->GetParam(param);
    params.push_back(param.GetParam());
  }
  EXPECT_EQ(params.size(), static_cast<size_t>(op.GetNumberOfPoints()));
  return params;
}

// Each stretch adds two numbers, low then high, so a list of size 2 is one stretch.
template <class Operator>
std::vector<double> Stretches(Operator& op) {
  std::vector<double> ends;
  for (op.BeginningCurve(); op.NextCurve();) {
    VekCrvLimits limits;
    op.GetPartOfCurves(limits);
    ends.push_back(limits.GetLowParam()), ends.push_back(limits.GetHighParam());
  }
  return ends;
}

void ExpectNear(const std::vector<double>& found, const std::vector<double>& expected) {
  // Leaves this helper before the loop could read past the shorter list; the calling test goes on.
  // The order of the places counts too.
  ASSERT_EQ(found.size(), expected.size());
  for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 1e-6);
}

TEST(Extractions, ClosedForms) {
  Extractions model;
  const VekMathPoint O;
  const VekMathPlane ground(O, X, Y);
  // From 0.1 to 6 radians about the origin, the radius 10: tangent to Y at pi, to X at 1/2 and 3/2 pi.
  VekCurve* circle = model.factory->CreateCircle(10, ground, 0.1, 6);
  // The parameter is the length along the circle, radius times angle: 3/2 pi gives 15 pi and 1/2
  // pi gives 5 pi. The farther one is told first.
  ExpectNear(Points(*model.TangentAlong(circle, X)), {15 * VekPI, 5 * VekPI});
  // Angle 0 would be tangent to Y as well, but the arc begins at 0.1 and ends at 6, short of a
  // full turn.
  ExpectNear(Points(*model.TangentAlong(circle, Y)), {10 * VekPI});
  EXPECT_TRUE(Points(*model.TangentAlong(circle, Z)).empty());
  // x = 100 (t^3 / 3 - e t), y = 100 t runs along Y at t = -sqrt(e) and sqrt(e); at e = 0 it only touches Y.
  for (const double e : {0., 0.003}) {
    // The poles of that cubic between t = -1 and 1: `end` is x at t = 1 and `bow` the third pole,
    // where t^3 contributes -1 and t contributes 1/3. At e = 0 they are 33.3 and -33.3.
    const double end = 100 * (1. / 3 - e), bow = 100 * (-1. / 3 - e / 3);
    VekCurve* inflected =
        model.Nurbs(3, {-1, 1}, {{-end, -100, 0}, {-bow, -100. / 3, 0}, {bow, 100. / 3, 0}, {end, 100, 0}});
    const std::vector<double> places = Points(*model.TangentAlong(inflected, Y));
    // At e = 0.003 the places are t = -0.055 and 0.055. Between them the tangent leans by at most
    // 0.003 radians, less than the default half degree of 0.0087, and still both must be told
    // apart.
    ASSERT_EQ(places.size(), e > 0 ? 2u : 1u);
    EXPECT_NEAR(std::fabs(places[0]), std::sqrt(e), 1e-3);
  }
  // About a point beside the middle the circle is nearest and farthest on the line through both; about its own axis it
  // runs along all the time.
  ExpectNear(Points(*model.TangentAcross(circle, VekMathPoint(0, 3, 5))), {15 * VekPI, 5 * VekPI});
  // Everything fits here, and Points holds a single place, the start: 0.1 radians at radius 10 is
  // 1.
  ExpectNear(Points(*model.TangentAcross(circle, O)), {1});
  // A line does so where it passes the axis, wherever it begins.
  for (int i = 1; i < 100; ++i) {
    SCOPED_TRACE(i);
    // The two vectors are square to each other, so the line is nearest to the axis at 30 * aside.
    // It begins i before that point and is 100 long: for i = 30 the place is at 30, with 70 left.
    const VekMathVector aside(std::cos(i), std::sin(i), 0), along(-std::sin(i), std::cos(i), 0);
    VekCurve* line = model.factory->CreateLine(O + aside * 30 - along * i, O + aside * 30 + along * (100 - i));
    ExpectNear(Points(*model.TangentAcross(line, O)), {1. * i});
  }

  VekSurface* sphere = model.factory->CreateSphere(VekMathAxis(O, X, Y, Z), 10);
  VekPCurve* equator = model.PLine(sphere, 1, 0, 60, 0);
  // The curve begins at u = 1 on the sphere, so this is the curve parameter that would belong to u
  // = 0. Added to a length along the equator, it gives the expected parameter wherever the curve's
  // own limits begin.
  const double start = equator->GetStartLimit().GetParam() - 1;
  ExpectNear(Points(*model.NormalAlong(equator, X)), {start + 15 * VekPI, start + 5 * VekPI});
  // Normals along the equator are level, hence square to Z all the way, and the whole curve is one
  // stretch.
  ExpectNear(Stretches(*model.NormalAlong(equator, Z)), {start + 1, start + 60});
  ExpectNear(Stretches(*model.NormalAcross(equator, O)), {start + 1, start + 60});
  ExpectNear(Points(*model.NormalAcross(equator, VekMathPoint(0, 3, 0))), {start + 15 * VekPI, start + 5 * VekPI});
}

TEST(Extractions, StretchesAndCornersCountOnce) {
  Extractions model;
  // A line along X that bends away, run through both ways; and a curve that comes back to X where two arcs meet.
  std::vector<VekMathPoint> bent = {{0, 0, 0}, {5, 0, 0}, {15, 0, 0}, {25, 10, 0}, {30, 20, 0}};
  // The first three poles lie on the X axis, so the first span, 0 to 10, is straight. The reversal
  // at the end of the pass makes it the last span, 20 to 30.
  for (const double start : {0, 20}) {
    const auto line = model.TangentAlong(model.Nurbs(2, {0, 10, 20, 30}, bent), X);
    ExpectNear(Stretches(*line), {start, start + 10});
    // The ends of a stretch are not told again as points.
    EXPECT_EQ(line->GetNumberOfPoints(), 0);
    std::reverse(bent.begin(), bent.end());
  }
  // At the knot 0.4 the curve touches the level leg between its second and third poles. Both arcs
  // run along X there, and the place must come out once.
  VekCurve* wave = model.Nurbs(2, {0, 0.4, 1}, {{0, 0, 0}, {100, 100, 0}, {200, 100, 0}, {300, 0, 0}});
  const auto top = model.TangentAlong(wave, X);
  ExpectNear(Points(*top), {0.4});
  // With a margin wide enough to be felt on both sides of the knot, yet off it.
  const VekMathVector slope = wave->EvalFirstDeriv(wave->CreateParam(0.401));
  top->SetDirection(slope);
  // From 0.4 to 0.401 the tangent turns by about 0.003 radians, so the knot lies within this
  // margin as well. The expected answer is still the place of the best fit, 0.401.
  top->SetTolerance(0.02);
  top->Run();
  ExpectNear(Points(*top), {0.401});
  // Curves across a terrace that is level between two creases.
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, i == 1 || i == 2);
  VekSurface* terrace =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 10, 20, 30}), MakeKnots(1, {0, 10}), 0, poles, nullptr);
  for (int i = 1; i < 30; ++i) {
    // The curve crosses the creases at u = 10 and u = 20, and the second place moves with i to
    // vary how it crosses them. Only the level part has a normal square to X; the slopes tilt it
    // by about 0.1 radians.
    const double places[][2] = {{1, 1}, {8, 3 + 0.1 * i}, {23, 1}, {29, 5}};
    VekMathSetOfPointsND points(2);
    for (const auto& place : places) points.AddPoint(place);
    EXPECT_EQ(Stretches(*model.NormalAlong(model.factory->CreatePSpline(points, 0, 1, terrace), X)).size(), 2u) << i;
  }
}

// Shapes as other programs write them. Rounding leaves slight kinks where their arcs and patches join, which are no
// corners. Where a curve closes, a place may be told at both ends.
TEST(Extractions, TypedArcsHaveTheirPlacesWhereTheyJoin) {
  for (const double unit : {1e-3, 1e-4})
    for (int turn = 0; turn < 30; ++turn) {
      SCOPED_TRACE(testing::Message() << "unit " << unit << ", turn " << turn);
      Extractions model;
      // Each turn sets the shape askew in another way, so that rounding falls differently on its
      // numbers. The directions below are turned along with it.
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      VekCurve* const circle = ImportCircle(model.factory, place, 10, unit);
      VekPCurve* const around = model.PLine(Import(model.factory, place, MakePipe(10, -20, 20), unit), 0, 0.5, 4, 0.5);
      const auto count = [](VekCurve* curve, const std::vector<double>& params) {
        std::vector<VekMathPoint> places;
        for (const double param : params) {
          const VekMathPoint at = curve->EvalPoint(curve->CreateParam(param));
          // Compares points in space, not parameters, because the two ends of a closed curve have
          // different parameters but one place. The 2e-3 is wider than the coarsest unit of 1e-3.
          if (std::ranges::none_of(places, [&](const VekMathPoint& known) { return known.DistanceTo(at) < 2e-3; }))
            places.push_back(at);
        }
        return places.size();
      };
      for (const VekMathVector& direction : {place * VekMathVector(1, 0, 0), place * VekMathVector(0, 1, 0)}) {
        EXPECT_EQ(count(circle, Points(*model.TangentAlong(circle, direction))), 2u);
        EXPECT_EQ(count(around, Points(*model.TangentAlong(around, direction))), 2u);
        EXPECT_EQ(count(around, Points(*model.NormalAlong(around, direction))), 2u);
      }
    }
}

// A tangent may be off by half a degree. An arc that turns by no more than that runs along nothing.
TEST(Extractions, ShortArcsOfACircleAreNoStretches) {
  Extractions model;
  // With 360 arcs each turns by 1 degree, so one centred on the direction stays within half a
  // degree of it from end to end. With 1000 arcs of 0.36 degrees two neighbours can do so.
  for (const int arcs : {360, 364, 720, 1000}) {
    VekCurve* const circle = ImportCircle(model.factory, VekMathTransformation(), 10, 1e-9, arcs, 0.1);
    for (const VekMathDirection& direction : {X, Y, VekMathDirection(1, 2, 0)}) {
      const auto op = model.TangentAlong(circle, direction);
      EXPECT_EQ(op->GetNumberOfPoints(), 2) << arcs;
      EXPECT_EQ(op->GetNumberOfCurves(), 0) << arcs;
    }
  }
  // Typed lines of several arcs run along their direction, though rounding turns each of them a little.
  for (int turn = 0; turn < 50; ++turn) {
    const VekMathVector along(std::cos(turn), std::sin(turn), 0.3);
    std::vector<VekMathPoint> poles;
    for (int i = 0; i <= 12; ++i) {
      VekMathPoint at = VekMathPoint() + along * (5. * i);
      // Rounding to four decimals against a spacing of about 5.2 turns a leg by a few 1e-5 radians
      // at most, far below the tolerance.
      for (int k = 0; k < 3; ++k) at[k] = std::round(at[k] * 1e4) / 1e4;
      poles.push_back(at);
    }
    const auto op = model.TangentAlong(model.Nurbs(3, {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10}, poles), along);
    EXPECT_EQ(op->GetNumberOfPoints(), 0) << turn;
    // The ten arcs between the knots join into one stretch.
    EXPECT_EQ(op->GetNumberOfCurves(), 1) << turn;
  }
}

// Far from the origin rounding is larger than what the ends of a circle are off.
TEST(Extractions, EndsOfCurvesCountEverywhere) {
  Extractions model;
  const VekMathVector x(0.36, 0.48, 0.8), y(0.8, -0.6, 0);
  for (int i = 0; i < 20; ++i) {
    // At 5e5 neighbouring doubles are about 6e-11 apart, so computed points on the circle cannot
    // be exact to the last digits of its radius.
    const VekMathPoint middle(5e5 + i / 3., -3e5, 2e5);
    VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(middle, x, y, x ^ y), 20, 0, 50, 0, Vek2PI);
    VekPCurve* const circle = model.PLine(pipe, 0, 10, 40 * VekPI, 10);
    const std::unique_ptr<VekExtractNormalAcrossRevolDir> op(
        VekCreateNormalAcrossRevolDir(model.factory, model.newest, circle, middle + 7 * x, x ^ y,
                                      circle->GetStartLimit(), circle->GetEndLimit(), VekSkillRunNow));
    // The axis is moved by 7 along x, so normals point to or from it at angles 0, pi and 2 pi. The
    // first and last are one point in space, but each end of the curve counts.
    EXPECT_EQ(op->GetNumberOfPoints(), 3) << i;
  }
}

// What is off by less than the tolerance, half a degree by default, counts.
TEST(Extractions, ToleranceOfTheAngle) {
  Extractions model;
  // In radians, and below the default of about 0.0087. Both curves lean by this much from X at
  // their best, so they count at first and no longer do at 0.9 * kOff.
  constexpr double kOff = 0.005;
  const VekMathVector almostX(std::cos(kOff), 0, std::sin(kOff));
  const auto line = model.TangentAlong(model.factory->CreateLine(VekMathPoint(), VekMathPoint() + 10 * almostX), X);
  ExpectNear(Stretches(*line), {0, 10});
  const auto circle =
      model.TangentAlong(model.factory->CreateCircle(10, VekMathPlane(VekMathPoint(), almostX, Y), 0.1, 6), X);
  ExpectNear(Points(*circle), {15 * VekPI, 5 * VekPI});
  for (VekExtractTangentAlongDir* op : {line.get(), circle.get()}) {
    op->SetTolerance(0.9 * kOff);
    // A second Run on the same operator replaces the results of the first.
    op->Run();
    EXPECT_EQ(op->GetNumberOfPoints() + op->GetNumberOfCurves(), 0);
  }
}

TEST(Extractions, LimitsAndErrors) {
  Extractions model;
  VekCurve* circle = model.factory->CreateCircle(10, VekMathPlane(VekMathPoint(), X, Y), 0, VekPI);
  VekCurve* other = model.factory->CreateCircle(10, VekMathPlane(VekMathPoint(), X, Y), 0, VekPI);
  // The half circle runs from 0 to 10 pi, and 5 pi is the one place where it is tangent to X. The
  // start limit is therefore itself the result.
  VekPointOnCurve *start = model.At(circle, circle->CreateParam(5 * VekPI)),
                  *end = model.At(circle, circle->GetEndLimit());
  const std::unique_ptr<VekExtractTangentAlongDir> op(
      VekCreateTangentAlongDir(model.factory, model.newest, circle, X, start, end, VekSkillRunNow));
  // Stands before the first point, so there is nothing to get until NextPoint has returned true.
  op->BeginningPoint();
  EXPECT_THROW(op->GetPointOnCurve(), VekGeoOpeInputError::ThrowSmartPtr);
  ASSERT_TRUE(op->NextPoint());
  // Compares pointers: the point handed in as a limit comes back, not a new one at the same place.
  EXPECT_EQ(op->GetPointOnCurve(), start);
  EXPECT_FALSE(op->NextPoint());
  VekCrvLimits limits;
  EXPECT_THROW(op->GetPartOfCurves(limits), VekGeoOpeInputError::ThrowSmartPtr);

  // Returns 0 when nothing is thrown; exceptions of other types pass through and end the test.
  const auto codeOf = [](const std::function<void()>& call) {
    try {
      call();
    } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
      return error->GetId();
    }
    return 0u;
  };
  EXPECT_EQ(codeOf([&] { op->SetLimits(end, start), op->Run(); }), VekGeoOpeInputError::InvalidArgument);
  // The failed run leaves none of the earlier points behind.
  EXPECT_EQ(op->GetNumberOfPoints(), 0);
  // The same shape is not enough: `other` is another object, while both limits are points on
  // `circle`.
  EXPECT_EQ(codeOf([&] { op->SetCurve(other), op->Run(); }), VekGeoOpeInputError::IncompatibleArgument);
  EXPECT_EQ(codeOf([&] { CreateTangentAlongDir(model.factory, circle, X, start, nullptr, VekSkillRunNow); }),
            VekGeoOpeInputError::NULLPointer);
}

// Every change of sign of `side` between dense samples has its point, and at every point the relation holds.
struct Tally {
  // `missed` is a part of `crossings` and `wrong` a part of `points`. One Tally gathers over all
  // seeds and shapes of its kind.
  int crossings = 0, missed = 0, points = 0, wrong = 0;
};

// `side` must be zero where the relation holds and change sign across it. Only points are
// compared, not stretches.
template <class Operator>
void Compare(Operator& op, VekCurve* curve, const std::function<double(const VekCrvParam&)>& side, Tally& tally) {
  constexpr int kSamples = 3000;
  const std::vector<double> found = Points(op);
  const VekCrvLimits limits = curve->GetLimits();
  const double low = limits.GetLowParam(), step = (limits.GetHighParam() - low) / kSamples;
  // Zero keeps the first sample from counting as a change of sign.
  double before = 0;
  for (int i = 0; i <= kSamples; ++i) {
    const double t = low + i * step, now = side(curve->CreateParam(t));
    if (before * now < 0) {
      double from = t - step, to = t, value = 1;
      // Halves the step until it is about 1e-11 wide, keeping the sign of `before` at `from`. At a
      // true crossing the last value is near zero; at a jump it stays large.
      while (to - from > 1e-11 * (1 + std::fabs(to))) {
        const double middle = 0.5 * (from + to);
        value = side(curve->CreateParam(middle));
        (before * value > 0 ? from : to) = middle;
      }
      if (std::fabs(value) < 1e-6) {  // else a corner, which jumps over the relation
        ++tally.crossings;
        // This 1e-3 is a distance in the parameter, not in space.
        tally.missed += std::none_of(found.begin(), found.end(), [&](double at) { return std::fabs(at - to) < 1e-3; });
      }
    }
    before = now;
  }
  for (const double at : found) {
    ++tally.points;
    // One-sided at a corner.
    const double nearby = 1e-12 * (limits.GetHighParam() - low);
    // At a corner the two sides differ and the relation may hold on just one of them, so the
    // smaller of the values at the place and a hair before it decides.
    const double off =
        std::min(std::fabs(side(curve->CreateParam(at))), std::fabs(side(curve->CreateParam(at - nearby))));
    tally.wrong += off > 1e-5;
  }
}

TEST(Extractions, RandomCurvesAgainstDenseSamples) {
  Tally tangents, turns, normals, revolved;
  for (int seed = 0; seed < RunLength(10); ++seed) {
    Extractions model;
    RandomCurves flat(model.factory, seed), random(model.factory, seed);
    // In space a tangent meets a direction only if two conditions hold at once, which no single
    // sign can show. In the XY plane the Z component of the cross product is enough, so the
    // direction is flattened below as well.
    flat.Flatten();
    for (const char* kind : {"ellipse", "NURBS", "rational NURBS", "long NURBS", "closed NURBS", "spline"}) {
      VekCurve* curve = flat.Make(kind);
      const VekMathPoint origin = flat.Point();
      VekMathVector way = flat.Direction();
      way[2] = 0;
      const VekMathDirection direction(way);
      const auto along = model.TangentAlong(curve, direction);
      // Set tight so that nearly straight parts do not count as running along the direction, since
      // Compare reads points alone.
      along->SetTolerance(1e-6);
      along->Run();
      Compare(
          *along, curve,
          [&](const VekCrvParam& t) { return (direction ^ VekMathDirection(curve->EvalFirstDeriv(t)))[2]; }, tangents);
      Compare(
          *model.TangentAcross(curve, origin), curve,
          [&](const VekCrvParam& t) {
            return VekMathDirection(curve->EvalPoint(t) - origin) * VekMathDirection(curve->EvalFirstDeriv(t));
          },
          turns);
    }
    const std::vector<std::string>& kinds = RandomCurves::OnSurfaceKinds();
    for (const std::string& on : RandomCurves::SurfaceKinds()) {
      VekSurface* surface = random.MakeSurface(on);
      // The seed picks the kind of curve in turn, while each seed goes through the whole list of
      // surfaces.
      auto* curve = static_cast<VekPCurve*>(random.MakeOn(kinds[seed % kinds.size()], surface));
      const VekMathDirection direction(random.Direction());
      const VekMathPoint origin = random.Point();
      const auto side = [&](const VekCrvParam& t, bool turns) {
        VekSurParam place;
        curve->GetSurParam(t, place);
        VekMathVector normal;
        // Without a normal there is no sign: zero starts no crossing, and a point told there
        // passes as fitting.
        if (!surface->EvalNormal(place, normal)) return 0.;
        // The revolving direction at a place is Z crossed with the way to it from the origin, so
        // it changes along the curve, while the plain direction is fixed.
        return normal * (turns ? VekMathDirection(Z ^ (surface->EvalPoint(place) - origin)) : direction);
      };
      Compare(
          *model.NormalAlong(curve, direction), curve, [&](const VekCrvParam& t) { return side(t, false); }, normals);
      Compare(
          *model.NormalAcross(curve, origin), curve, [&](const VekCrvParam& t) { return side(t, true); }, revolved);
    }
  }
  for (const Tally& tally : {tangents, turns, normals, revolved}) {
    // Without enough crossings the two checks below would pass on nothing.
    EXPECT_GT(tally.crossings, 20);
    EXPECT_EQ(tally.missed, 0) << "of " << tally.crossings;
    EXPECT_EQ(tally.wrong, 0) << "of " << tally.points;
  }
}

}  // namespace
