// Two free forms that touch, or meet in a pole, and those of their curves that options choose.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <memory>
#include <vector>

#include "FreeForms.h"
#include "MakeKnots.h"
#include "VekEdgeCurve.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

struct Model : FreeForms {
  // Bent about the z axis, and with a wave along it.
  VekSurface* Tube(double radius, double x, double bend, double wave = 0, double seam = 0) {
    return MakeSplineSurface(
        factory,
        [=](double u, double v) {
          const double angle = Vek2PI * u + seam, y = -40 + 80 * v, r = radius + wave * std::sin(0.2 * y);
          return VekMathPoint(x + r * std::cos(angle) + bend * y * y, y, r * std::sin(angle));
        },
        radius * Vek2PI, 80, 40, 40);
  }
  VekSurface* Dome(double radius) {
    return MakeSplineSurface(
        factory,
        [=](double u, double v) {
          const double a = Vek2PI * u, t = VekPIBY2 * v, r = radius * std::sin(t);
          return VekMathPoint(r * std::cos(a), r * std::sin(a), radius * std::cos(t));
        },
        radius * Vek2PI, radius * VekPIBY2, 40, 30);
  }
};

struct Answer {
  int points;
  std::vector<double> lengths;
};

using Options = std::function<void(VekIntersectionSurSur& op, bool isExchanged)>;

Answer Meet(const Model& m, VekSurface* first, VekSurface* second, const Options& set, bool isExchanged) {
  if (isExchanged) std::swap(first, second);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, first, second, VekSkillUnrun));
  if (set) set(*op, isExchanged);
  op->Run();
  Answer answer{op->GetNumberOfPoints(), {}};
  while (op->NextCurve())
    answer.lengths.push_back(
        std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength());
  std::ranges::sort(answer.lengths);
  return answer;
}

}  // namespace

// Along the line that they share, marches from many places would repeat it, or the crossings beside it.
TEST(TwoFreeForms, TubesTouchAlongOneLine) {
  struct Case {
    double radius, bend, wave;
    bool isInside;
  };
  for (const Case& c : {Case{2.13, 2e-4, 2e-5, true}, Case{3, 1e-3, 1e-4, false}, Case{2.65, 1e-3, 1e-4, false}})
    for (const bool isExchanged : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.radius << (isExchanged ? ", exchanged" : ""));
      Model m;
      const double x = c.isInside ? 5 - c.radius + 1e-5 : 5 + c.radius;
      const Answer answer = Meet(m, m.Tube(5, 0, c.bend), m.Tube(c.radius, x, c.bend, c.wave), {}, isExchanged);
      EXPECT_EQ(answer.points, 0);
      ASSERT_EQ(answer.lengths.size(), 1U);
      EXPECT_NEAR(answer.lengths[0], 80 + 2 * c.bend * c.bend * 2 * std::pow(40, 3) / 3, 0.01);
    }
}

// Waves part them at one end, where they cross in two lines. The contact goes on from there to the other end.
TEST(TwoFreeForms, TubesTouchUpToWhereTheyCross) {
  constexpr double kRadius = 2.31438, kBend = 1e-3, kWave = 5e-4, kSeam = 0.3;
  for (const bool isExchanged : {false, true}) {
    Model m;
    const Answer answer = Meet(m, m.Tube(5, 0, kBend, 0, kSeam),
                               m.Tube(kRadius, 5 + kRadius - 5e-5, kBend, kWave, kSeam), {}, isExchanged);
    ASSERT_EQ(answer.lengths.size(), 3U);
    EXPECT_NEAR(answer.lengths[0] + answer.lengths[2], 80 + 2 * kBend * kBend * 2 * std::pow(40, 3) / 3, 0.01);
  }
}

// So slowly that there are places of contact all around.
TEST(TwoFreeForms, PartSlowlyFromACommonPole) {
  for (const bool isExchanged : {false, true}) {
    Model m;
    VekSurface* const cap = MakeSplineSurface(
        m.factory,
        [](double u, double v) {
          const double r = 8 * v;
          return VekMathPoint(r * std::cos(Vek2PI * u), r * std::sin(Vek2PI * u), -r * r / 20);
        },
        60, 8, 40, 30);
    VekSurface* const sheet = MakeSplineSurface(
        m.factory,
        [](double u, double v) {
          const double x = -7 + 14 * u, y = -6 + 13 * v, square = x * x + y * y;
          return VekMathPoint(x, y, -square / 20 - 1e-4 * square * square);
        },
        14, 13);
    const Answer answer = Meet(m, cap, sheet, {}, isExchanged);
    EXPECT_EQ(answer.points, 1);
    EXPECT_TRUE(answer.lengths.empty());
  }
}

// Half of a dome is cut through its pole. What lies behind the pole belongs to the curve, too.
TEST(TwoFreeForms, CurvesGoOnBehindAPole) {
  for (const bool isExchanged : {false, true}) {
    Model m;
    VekSurface* const dome = m.Dome(10);
    VekSurface* const blade = MakeSplineSurface(
        m.factory,
        [](double u, double v) {
          const double y = -20 + 40 * u, z = -5 + 20 * v;
          return VekMathPoint(0.02 * y * y + 0.1 * (z - 10), y, z);
        },
        40, 20);
    const Answer whole = Meet(m, dome, blade, {}, isExchanged);
    const Answer reaching = Meet(
        m, dome, blade,
        [&](VekIntersectionSurSur& op, bool isSecond) {
          VekSurLimits all = blade->GetLimits(), half(0, 0, 5 * Vek2PI, 10 * VekPIBY2, dome->GetParamReference());
          isSecond ? op.SetLimits(&all, &half) : op.SetLimits(&half, &all);
          op.ReachBoundaryOf(isSecond ? 0 : 1);
        },
        isExchanged);
    ASSERT_EQ(whole.lengths.size(), 2U);
    ASSERT_EQ(reaching.lengths.size(), 2U);
    for (const size_t i : {0, 1}) EXPECT_NEAR(reaching.lengths[i], whole.lengths[i], 2e-3);
  }
}

// A march there goes half way round the pole, and on.
TEST(TwoFreeForms, ACurveThatMissesAPoleByAHairEndsInIt) {
  for (const bool isExchanged : {false, true}) {
    Model m;
    VekSurface* const blade = MakeSplineSurface(
        m.factory,
        [](double u, double v) {
          const double y = -20 + 40 * u, z = -5 + 20 * v, x = 2e-4 + 1.25e-3 * y * y + 0.11 * (z - 10);
          return VekMathPoint(-0.15 * x + 0.99 * y, -0.99 * x - 0.15 * y, z);
        },
        40, 20);
    EXPECT_EQ(Meet(m, m.Dome(10), blade, {}, isExchanged).lengths.size(), 2U);
  }
}

// Curves that come into the search box are told as a whole, and no others.
TEST(TwoFreeForms, OnlyCurvesInTheSearchBoxAreTold) {
  Model m;
  VekSurface* const hill = m.Hill(0, 0);
  VekSurface* const wall = MakeSplineSurface(
      m.factory, [](double u, double v) { return VekMathPoint(30 + 40 * v * v, 100 * u, -40 + 80 * v); }, 100, 80);
  const Answer whole = Meet(m, hill, wall, {}, false);
  ASSERT_EQ(whole.lengths.size(), 1U);
  for (const double x : {35., 80.}) {
    const VekMathBox box(VekMathPoint(x, 20, -10), VekMathPoint(x + 15, 40, 10));
    const Answer inBox = Meet(
        m, hill, wall, [&](VekIntersectionSurSur& op, bool) { op.SearchInBox(box); }, false);
    ASSERT_EQ(inBox.lengths.size(), x < 50 ? 1U : 0U);
    for (const double length : inBox.lengths) EXPECT_NEAR(length, whole.lengths[0], 2e-3);
  }
}

// Level ground has a pit, and a sheet lies on it. Curves around the pit lead along lines between patches, of which only
// parts bound what both share.
TEST(TwoFreeForms, GroundAroundAPitIsShared) {
  constexpr int kPoles = 8, kPieces = 6;
  constexpr double kStep = 10, kDepth = 10;
  for (const auto& [i, j] : {std::pair(1, 1), {2, 3}, {4, 5}})
    for (const bool isExchanged : {false, true}) {
      SCOPED_TRACE(testing::Message() << i << ", " << j << (isExchanged ? ", exchanged" : ""));
      const Model m;
      VekMathGridOfPoints poles(kPoles, kPoles), corners(2, 2);
      for (int a = 0; a < kPoles; ++a)
        for (int b = 0; b < kPoles; ++b) {
          const bool isInPit = (a == i || a == i + 1) && (b == j || b == j + 1);
          poles(a, b) = VekMathPoint(kStep * a, kStep * b, isInPit ? -kDepth : 0);
        }
      for (const int a : {0, 1})
        for (const int b : {0, 1}) corners(a, b) = VekMathPoint(1000 * a - 500, 1000 * b - 500, 0);
      std::vector<double> values;
      for (int k = 0; k <= kPieces; ++k) values.push_back(k);
      const VekKnotVector knots = MakeKnots(2, values), line = MakeKnots(1, {0, 1});
      VekSurface* const ground = m.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
      VekSurface* const sheet = m.factory->CreateNurbsSurface(line, line, 0, corners, nullptr);
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, isExchanged ? sheet : ground, isExchanged ? ground : sheet, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfPoints(), 0);
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1);
    }
}

// Heights over a lattice, in as many patches as its degree allows.
static VekSurface* MakeSheet(const Model& m, int poles, int degree, const std::function<double(int, int)>& height,
                             const VekMathPoint& corner = VekMathPoint()) {
  constexpr double kStep = 10;
  VekMathGridOfPoints grid(poles, poles);
  for (int i = 0; i < poles; ++i)
    for (int j = 0; j < poles; ++j) grid(i, j) = corner + VekMathVector(kStep * i, kStep * j, height(i, j));
  std::vector<double> values;
  for (int k = 0; k <= poles - degree; ++k) values.push_back(kStep * k);
  const VekKnotVector knots = MakeKnots(degree, values);
  return m.factory->CreateNurbsSurface(knots, knots, 0, grid, nullptr);
}

// Where hills touch hollows, the line splits into two at which they cross. Between these nothing is told.
TEST(TwoFreeForms, ContactsEndWhereTheySplit) {
  for (const bool isExchanged : {false, true}) {
    const Model m;
    const auto hill = [](int i, int j) { return i % 2 && j % 2 ? 2. : 0.; };
    const Answer answer = Meet(m, MakeSheet(m, 6, 2, hill),
                               MakeSheet(
                                   m, 6, 2, [&](int i, int j) { return -hill(i, j); }, VekMathPoint(10, 0, 1.5)),
                               nullptr, isExchanged);
    ASSERT_EQ(answer.lengths.size(), 5U);
    EXPECT_GT(answer.lengths[0], 8);  // no scraps
  }
}

// Two places of a saddle were raised. The copy keeps its sides, and rests on the line between both swellings, from
// which it rises very slowly.
TEST(TwoFreeForms, CopiesTouchBetweenSwellings) {
  for (const bool isExchanged : {false, true}) {
    const Model m;
    const auto saddle = [](int i, int j) { return (i - 3.) * (j - 3.); };
    const Answer answer =
        Meet(m, MakeSheet(m, 7, 3, saddle),
             MakeSheet(m, 7, 3, [&](int i, int j) { return saddle(i, j) + (i == 3 && (j == 1 || j == 5) ? 3 : 0); }),
             nullptr, isExchanged);
    double length = 0;
    for (const double part : answer.lengths) length += part;
    const double side = std::hypot(60, 18);  // straight
    EXPECT_NEAR(length, 4 * side + 60, 1e-2);
  }
}

// Swellings reach up to the sides, which the copy keeps: it shares areas, and stretches of the sides between them.
TEST(TwoFreeForms, CopiesWithSwellingsShareTheirSides) {
  for (const bool isExchanged : {false, true}) {
    const Model m;
    const auto saddle = [](int i, int j) { return (i - 5.5) * (j - 5.5); };
    const std::vector<std::pair<int, int>> swollen = {{2, 9}, {5, 3}, {7, 6}, {10, 5}};
    VekSurface *first = MakeSheet(m, 12, 3, saddle), *second = MakeSheet(m, 12, 3, [&](int i, int j) {
      return saddle(i, j) + (std::ranges::count(swollen, std::pair(i, j)) ? 2 : 0);
    });
    if (isExchanged) std::swap(first, second);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfSurfaces(), 2);
    std::vector<double> lengths;
    while (op->NextCurve())
      lengths.push_back(
          std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(op->GetEdgeCurve()))->GetLength());
    ASSERT_EQ(lengths.size(), 4U);
    for (const double length : lengths) EXPECT_NEAR(length, 40 * std::hypot(1, 0.55), 1e-3);
  }
}

// A pipe lies along a crease. On one side the sheet is level, on the other one it rises in the middle and crosses the
// pipe.
TEST(TwoFreeForms, TouchAlongACrease) {
  constexpr double kPatch = 10, kLength = 4 * kPatch;
  for (const bool isExchanged : {false, true}) {
    const Model m;
    VekMathGridOfPoints corners(5, 6), poles(9, 2);
    for (int i = 0; i < 6; ++i)
      for (int j = 0; j < 5; ++j)
        corners(j, 5 - i) = VekMathPoint((i - 1) * kPatch, j * kPatch,
                                         j != 2   ? 0
                                         : i == 3 ? kPatch
                                         : i == 4 ? -kPatch
                                                  : 0);
    std::vector<double> weights;
    const double around[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}};
    for (const int j : {0, 1})
      for (int i = 0; i < 9; ++i) {
        poles(i, j) = VekMathPoint(kPatch * (1 + around[i][0]), (2 * j - 0.5) * kLength, kPatch * (1 + around[i][1]));
        weights.push_back(i % 2 ? std::sqrt(0.5) : 1);
      }
    const Answer answer = Meet(m,
                               m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 2, 3, 4}),
                                                             MakeKnots(1, {0, 1, 2, 3, 4, 5}), 0, corners, nullptr),
                               m.factory->CreateNurbsSurface(MakeKnots(2, {0, 15, 30, 45, 60}, {2, 2, 2}),
                                                             MakeKnots(1, {0, 80}), 1, poles, weights.data()),
                               nullptr, isExchanged);
    double contact = 0;  // from patch to patch, or farther
    for (const double length : answer.lengths)
      if (std::abs(std::remainder(length, kPatch)) < 1e-3) contact += length;
    EXPECT_NEAR(contact, kLength, 1e-3);
  }
}
