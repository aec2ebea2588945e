// Quintic tracks: made through points, cut, drawn and smoothed.

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <memory>
#include <random>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekCreateCloneAndMovePCurve.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoOpInError.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekPlane.h"
#include "VekSplineCurve.h"
#include "VekTolerance.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/intersection/VekCurveSmoother.h"
#include "pelmora/intersection/VekQuinticInterpolation.h"
#include "pelmora/intersection/VekTrackTools.h"

namespace {

using Rows = VekMathSetOfPointsND;
using Owned = std::unique_ptr<VekQuinticInterpolation>;

// Empty params are handed on as null, which leaves the choice of the parameters to the operator.
// The sets first and second go in and come out: values that the flags impose are kept, the others
// are overwritten.
Owned Interpolate(const Rows& points, const std::vector<double>& params, Rows* first = nullptr, Rows* second = nullptr,
                  const int* flags = nullptr) {
  return Owned(VekPrivCreateCrvQuinticInterpolation(nullptr, nullptr, &points, params.empty() ? nullptr : params.data(),
                                                    first, second, flags, 1));
}

// A polynomial in the coordinates 0 and 1 and its derivatives, in rows.
struct Polynomial {
  // The lowest power comes first: {1, -2, 3} is 1 - 2t + 3t².
  std::vector<double> c;
  double Eval(double t, int order) const {
    double value = 0;
    // Horner's scheme from the highest power down to the order, each coefficient multiplied by k
    // (k - 1) ... as differentiation asks. The first derivative of {1, -2, 3} at t = 2 takes 6,
    // then 6 * 2 - 2 = 10. An order beyond the degree leaves the loop unentered and gives 0.
    for (size_t k = c.size(); k-- > static_cast<size_t>(order);) {
      double factor = c[k];
      for (int i = 0; i < order; ++i) factor *= static_cast<double>(k) - i;
      value = value * t + factor;
    }
    return value;
  }
  Rows Fill(const std::vector<double>& params, int order) const {
    Rows rows(2);
    for (const double t : params) {
      // The second coordinate is -2 times the first, so that mixed up coordinates are noticed.
      const double row[] = {Eval(t, order), -2 * Eval(t, order)};
      rows.AddPoint(row);
    }
    return rows;
  }
};

struct Track {  // of a wave, as four sets
  Rows points{3}, first{3}, second{3}, params{1};
  // The first four entries point at the members of this very object, so a Track must not be
  // copied. The last four stay null until a cut stores the second piece there.
  std::vector<Rows*> sets{&points, &first, &second, &params, nullptr, nullptr, nullptr, nullptr};
  explicit Track(int n = 11) {
    for (int i = 0; i < n; ++i) {
      // Points and derivatives belong to (t, sin t, 1) and are exact, so a cut can be checked
      // against the sine and the cosine.
      const double t = i, p[] = {t, std::sin(t), 1}, d[] = {1, std::cos(t), 0}, s[] = {0, -std::sin(t), 0};
      points.AddPoint(p), first.AddPoint(d), second.AddPoint(s), params.AddPoint(&t);
    }
  }
  ~Track() {
    // The sets of the second piece are made on the heap by the cut and belong to the track.
    // Deleting those that are still null does nothing.
    for (size_t i = 4; i < 8; ++i) delete sets[i];
  }
};

}  // namespace

// Quadratic data come back exactly with nothing imposed, quintic data with all; spans may differ a million times.
TEST(QuinticInterpolation, ReproducesPolynomials) {
  const Polynomial quadratic{{1, -2, 3}}, quintic{{1, -2, 3, 0.5, -0.25, 0.125}};
  // The second list has a span of 1e-6 beside spans of about 1, which is the ratio of a million.
  for (const std::vector<double>& params : {std::vector<double>{0, 1, 1.5, 4}, {0, 1, 1.000001, 2, 3}}) {
    const Rows points = quadratic.Fill(params, 0), slopes = quadratic.Fill(params, 1),
               bends = quadratic.Fill(params, 2);
    const Owned op = Interpolate(points, params);
    for (size_t i = 0; i < params.size(); ++i) {
      const int row = static_cast<int>(i);
      // Slopes are checked in coordinate 0 and bends in coordinate 1, so both columns are covered.
      // The second derivative gets more room, as rounding is divided by a span once more.
      EXPECT_NEAR((*op->GetFirstDerivatives())[row][0], slopes[row][0], 1e-7);
      EXPECT_NEAR((*op->GetSecondDerivatives())[row][1], bends[row][1], 1e-5);
    }
    Rows first = quintic.Fill(params, 1), second = quintic.Fill(params, 2);
    // A copy is needed because the operator writes into first.
    const Rows before = first;
    // A flag of 3 imposes both: 1 stands for the slope and 2 for the second derivative.
    const std::vector<int> all(params.size(), 3);
    Interpolate(quintic.Fill(params, 0), params, &first, &second, all.data());
    for (int i = 0; i < first.GetNumberOfPoints(); ++i) EXPECT_EQ(first[i][0], before[i][0]);
  }
}

// The third and the fourth derivative do not jump where nothing is imposed; an imposed slope stays to the last bit.
TEST(QuinticInterpolation, IsSmoothWhereItMayBe) {
  std::mt19937 random(3);
  std::uniform_real_distribution<double> number(-10, 10);
  std::vector<double> params = {0};
  Rows points(1), first(1), second(1);
  for (int i = 0; i < 9; ++i) {
    const double value = number(random);
    // The derivatives only get the right number of rows here. Of these values just the slope of
    // row 3 and the second derivative of row 6 count; the others are replaced by the operator.
    points.AddPoint(&value), first.AddPoint(&value), second.AddPoint(&value);
    // Spans lie between 0.3 and 10.3, so the parameters rise strictly.
    if (i) params.push_back(params.back() + 0.3 + std::fabs(number(random)));
  }
  const int flags[9] = {0, 0, 0, 1, 0, 0, 2, 0, 0};
  const double slope = first[3][0], bend = second[6][0];
  const Owned op = Interpolate(points, params, &first, &second, flags);
  EXPECT_EQ(first[3][0], slope);
  EXPECT_EQ(second[6][0], bend);
  const std::unique_ptr<VekFrFNurbsMultiForm> form(op->GetMultiForm(1, 1));
  ASSERT_TRUE(form);
  // Value, slope and second derivative at each of the 9 rows are 27 conditions, which determine 27
  // control points.
  EXPECT_EQ(form->GetKnotVector()->GetNumberOfControlPoints(), 27);

  // Of the quintic between two rows, at one of its ends.
  const auto high = [&](int arc, bool atEnd, int order) {
    const size_t k = static_cast<size_t>(arc);
    const double h = params[k + 1] - params[k];
    // What is left of the change in place, slope and second derivative after the start row's own
    // values have been carried over the span h. The three highest coefficients have to make up for
    // exactly these rests.
    const double way = points[arc + 1][0] - points[arc][0] - h * first[arc][0] - h * h / 2 * second[arc][0];
    const double slopes = first[arc + 1][0] - first[arc][0] - h * second[arc][0];
    const double bends = second[arc + 1][0] - second[arc][0];
    // The solution of the three end conditions. For t³ on a span of 1 the rests are 1, 3 and 6, so
    // c3 = 10 - 12 + 3 = 1, c4 = -15 + 21 - 6 = 0 and c5 = 6 - 9 + 3 = 0.
    const double c3 = (10 * way - 4 * h * slopes + h * h / 2 * bends) / std::pow(h, 3),
                 c4 = (-15 * way + 7 * h * slopes - h * h * bends) / std::pow(h, 4),
                 c5 = (6 * way - 3 * h * slopes + h * h / 2 * bends) / std::pow(h, 5), t = atEnd ? h : 0;
    return order == 3 ? 6 * c3 + 24 * c4 * t + 60 * c5 * t * t : 24 * c4 + 120 * c5 * t;
  };
  // Only inner rows have an arc on both sides. An imposed second derivative, at row 6, lets the
  // third derivative jump, and an imposed slope, at row 3, the fourth; hence the two exceptions.
  for (int i = 1; i < 8; ++i) {
    if (i != 6) {
      EXPECT_NEAR(high(i - 1, true, 3), high(i, false, 3), 1e-8) << i;
    }
    if (i != 3) {
      EXPECT_NEAR(high(i - 1, true, 4), high(i, false, 4), 1e-8) << i;
    }
  }
}

TEST(QuinticInterpolation, TakesWhatIsDegenerate) {
  const auto make = [](const std::vector<std::array<double, 3>>& places) {
    Rows rows(3);
    for (const auto& place : places) rows.AddPoint(place.data());
    return rows;
  };
  TestModel m;
  const Owned line = Interpolate(make({{0, 0, 0}, {3, 4, 0}}), {});
  // The parameter is the chord length when none is given: the line from (0, 0, 0) to (3, 4, 0) has
  // length 5, and 2.5 is its middle.
  VekCurve* const curve = line->GetCurve(m.factory);
  ASSERT_TRUE(curve);
  EXPECT_LT(curve->EvalPoint(curve->CreateParam(2.5)).DistanceTo(VekMathPoint(1.5, 2, 0)), 1e-12);
  const Owned constant = Interpolate(make({{1, 2, 3}, {1, 2, 3}, {1, 2, 3}}), {});
  // Equal points have chords of length zero. The derivatives must come out as exact zeros and not
  // as the result of a division by them.
  for (int i = 0; i < 3; ++i) EXPECT_EQ((*constant->GetFirstDerivatives())[i][1], 0);
  const Rows few = make({{0, 0, 0}}), two = make({{0, 0, 0}, {1, 0, 0}});
  // One row of derivatives against two points is the mismatch tested below.
  Rows wrong = few;
  EXPECT_THROW(Interpolate(few, {}), VekGeoOpInError::ThrowSmartPtr);
  EXPECT_THROW(Interpolate(two, {1, 1}), VekGeoOpInError::ThrowSmartPtr);
  EXPECT_THROW(Interpolate(two, {}, &wrong), VekGeoOpInError::ThrowSmartPtr);
  // The platform offers the same one.
  const Owned same(
      VekCreateCrvQuinticInterpolation(nullptr, nullptr, &two, nullptr, nullptr, nullptr, nullptr, VekSkillRunNow));
  EXPECT_TRUE(same);
}

TEST(QuinticInterpolation, IsReplayed) {
  CheckReplay("VekCrvQuinticInterpolation", [](bool isFirst) {
    // The two inputs differ in the number of rows; flags is long enough for the larger one.
    Track track(isFirst ? 5 : 4);
    const int flags[5] = {1, 0, 0, 2, 0};
    Interpolate(track.points, {}, &track.first, nullptr, flags)->Run();
  });
}

TEST(TrackCutting, EndsBothPiecesInTheTarget) {
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  const struct {
    double target[3];
    int result, rows[2];
  } cases[] = {{{4.5, -0.97, 1}, 2, {6, 7}},  // between two rows
               {{4, -0.7568, 1}, 2, {5, 7}},  // on one, nearly
               {{-1, -1, 1}, 1, {11, 0}}};    // at the end
  for (const auto& c : cases) {
    Track track;
    ASSERT_EQ(VekInterpolatePointSetsWithScaling(nullptr, track.sets.data(), c.target, 0, -1, tolerance, nullptr),
              c.result);
    EXPECT_EQ(track.points.GetNumberOfPoints(), c.rows[0]);
    // The row that carries the target: the first one when the track was only adjusted at its
    // start, otherwise the last row of the first piece. A target between rows 4 and 5 gives rows 0
    // to 4 and itself, 6 in all, and itself with rows 5 to 10, 7 in all.
    const int end = c.result == 1 ? 0 : c.rows[0] - 1;
    for (int k = 0; k < 3; ++k) EXPECT_EQ(track.points[end][k], c.target[k]);
    // With result 1 there is no second piece, so the sets from 4 on must not be read.
    if (c.result == 1) continue;
    EXPECT_EQ(track.sets[4]->GetNumberOfPoints(), c.rows[1]);
    // Both pieces hold the cut row, in all four sets and equal to the last bit, so no gap opens
    // between them.
    for (int i = 0; i < 4; ++i) EXPECT_EQ((*track.sets[size_t(i)])[end][0], (*track.sets[size_t(i) + 4])[0][0]);
    EXPECT_NEAR(track.first[end][1], std::cos(track.params[end][0]), 1e-3);  // the slope there is kept
  }
  Track track;
  // The target is row 6 itself, which is also named in the call. It becomes the last of the 7 rows
  // from 0 to 6, with no row doubled.
  const double target[] = {6, std::sin(6.), 1};
  EXPECT_EQ(VekInterpolatePointSetsWithScaling(nullptr, track.sets.data(), target, 0, 6, tolerance, nullptr), 2);
  EXPECT_EQ(track.points.GetNumberOfPoints(), 7);
}

TEST(TrackCutting, DrawsTheTrackToAPoint) {
  Track track;
  // The point is about 0.2 above the wave, as sin 1.5 is 0.997. It becomes a new row between rows
  // 1 and 2, hence 12 rows and index 2.
  const double point[] = {1.5, 1.2, 1};
  ASSERT_EQ(VekAdjustInterpolatedSetsAtPoint(nullptr, track.sets.data(), point, 0, 1), 1);
  ASSERT_EQ(track.points.GetNumberOfPoints(), 12);
  for (int k = 0; k < 3; ++k) EXPECT_NEAR(track.points[2][k], point[k], 1e-12);
}

// A wave with noise comes out with less bending, and no farther off than allowed.
TEST(CurveSmoother, TakesOutTheNoise) {
  TestModel m;
  VekSurface* const plane = m.factory->CreatePlane(VekMathPlane());
  const double bounds[] = {0, 30, 0, 30, -2, 2};
  const auto bending = [](const Track& track) {
    double sum = 0;
    for (int i = 0; i < track.second.GetNumberOfPoints(); ++i) sum += std::fabs(track.second[i][2]);
    return sum;
  };
  const auto make = [](Track& track) {
    // The fixed seed gives both tracks the same noise, so before is a true copy of the data ahead
    // of smoothing.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> noise(-0.01, 0.01);
    for (int i = 0; i < 30; ++i) {
      // The noise in z is at most 0.01, and in the second derivative at most 0.2, against a true
      // bend of at most 0.01.
      const double t = i, p[] = {t, t, std::sin(0.1 * t) + noise(random)}, d[] = {1, 1, 0.1 * std::cos(0.1 * t)},
                   s[] = {0, 0, 20 * noise(random)};
      track.points.AddPoint(p), track.first.AddPoint(d), track.second.AddPoint(s), track.params.AddPoint(&t);
    }
  };
  // The first tolerance is ten times the noise and can be met, the second is far below it and
  // cannot. After a failure the points must still be those handed in.
  for (const double tolerance : {0.1, 1e-9}) {
    Track track(0), before(0);
    make(track), make(before);
    // The smoother works on the sets of the track itself, so the result is read from there.
    const std::unique_ptr<VekCurveSmoother> op(
        VekCreateCurveSmoother(m.factory, m.newest, plane, track.params, track.points, track.first, track.second,
                               VekMathIntervalND(3, bounds), tolerance, 1, 2, 2));
    const bool isDone = op->Run() == 0;
    EXPECT_EQ(isDone, tolerance == 0.1);
    if (isDone) {
      EXPECT_LT(bending(track), 0.3 * bending(before));
    }
    for (int i = 0; i < 30; ++i) {
      // A failed run gets a margin of 0, which asks for equality.
      EXPECT_NEAR(track.points[i][2], before.points[i][2], isDone ? 0.1 : 0);
      EXPECT_EQ(track.points[i][0], before.points[i][0]);
    }
    // The second derivative of the last row is left alone, whether the smoothing succeeds or not.
    EXPECT_EQ(track.second[29][2], before.second[29][2]);
  }
}

TEST(SetInside, SnapsOrClamps) {
  const double bounds[] = {0, 1}, e = 1e-7;
  const struct {
    double value, clamped, snapped;
  } cases[] = {{0.5, 0.5, 0.5}, {0, 0, 0}, {-e, 0, 0}, {1 + e, 1, 1}, {1 - e, 1 - e, 1}, {-2, 0, -2}, {3, 1, 3}};
  for (const auto& c : cases) {
    // A last argument of 0 clamps to the bounds. A positive one pulls values within that distance
    // onto the bound, from either side, and leaves those farther off as they are: 1 - 1e-7 becomes
    // 1, but -2 stays -2.
    double clamped = c.value, snapped = c.value;
    SetInside(1, bounds, &clamped, VekGetDefaultTolerance(), 0);
    SetInside(1, bounds, &snapped, VekGetDefaultTolerance(), 1e-6);
    EXPECT_EQ(clamped, c.clamped) << c.value;
    EXPECT_EQ(snapped, c.snapped) << c.value;
  }
}

// On a circle of radius 2 with speed 3 the vector leads to the centre; a straight line has none.
TEST(CurvatureVector, LeadsToTheCentre) {
  // Only the part of b across a counts: 18 in the direction of -x, while the 5 along a must drop
  // out. The radius is 6² / 18 = 2, so the vector is (-2, 0, 0).
  const double a[] = {0, 6, 0}, b[] = {-18, 5, 0}, along[] = {0, 1, 0};
  double result[3];
  VekRadiusOfCurvatureVector(a, b, result, VekGetDefaultTolerance());
  EXPECT_NEAR(result[0], -2, 1e-12);
  EXPECT_NEAR(result[1], 0, 1e-12);
  // Here b runs along a and nothing is left across it. The answer is zero rather than an infinite
  // radius.
  VekRadiusOfCurvatureVector(a, along, result, VekGetDefaultTolerance());
  EXPECT_EQ(result[0], 0);
}
