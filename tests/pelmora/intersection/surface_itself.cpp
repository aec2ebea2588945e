// Where a surface meets itself.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <ctime>
#include <functional>
#include <memory>
#include <random>

#include "DenseIntersection.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TestModel.h"
#include "VekCrvLimits.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/VekIntersectionAutoSurImp.h"

namespace {

using Shape = std::function<VekMathPoint(double, double)>;

// Holds an edge curve as straight chords between evenly spaced parameters, which is enough to sum
// up its length and to ask whether a point lies on it.
struct Polyline {
  std::vector<VekMathPoint> points;
  explicit Polyline(const VekEdgeCurve& edge) {
    // A curve of one arc gets 120 chords and one of ten arcs 300, so that short curves are sampled
    // finely too. Both ends are included, as i runs from 0 to n.
    const int n = 20 * edge.GetNumberOfArcs() + 100;
    for (int i = 0; i <= n; ++i) {
      VekCrvParam at;
      at.SetParam(static_cast<double>(i) / n, edge.GetLimits());
      points.push_back(edge.EvalPoint(at));
    }
  }
  // A chord is never longer than its arc, so the sum can only fall short of the sampled curve. The
  // tolerances of the tests have to leave room for that.
  double GetLength() const {
    double length = 0;
    for (size_t i = 0; i + 1 < points.size(); ++i) length += points[i].DistanceTo(points[i + 1]);
    return length;
  }
  // Measures the distance to each chord, not to its endless line: t is clamped to 0..1, so beyond
  // an end the end itself counts. Two equal samples have no direction, and t = 0 then avoids a
  // division by zero.
  bool IsNear(const VekMathPoint& p) const {
    for (size_t i = 0; i + 1 < points.size(); ++i) {
      const VekMathVector away = p - points[i], chord = points[i + 1] - points[i];
      const double square = chord.SquareNorm(), t = square > 0 ? std::clamp(away * chord / square, 0., 1.) : 0;
      // The permitted distance grows with the chord, because a bent curve bulges away from a long
      // chord more than from a short one. For a chord of length 1 it is 0.03.
      if ((away - chord * t).Norm() < 0.01 + 0.02 * std::sqrt(square)) return true;
    }
    return false;
  }
};

// Steps the operator through its curves to the last one, so it has to run before. A null edge is
// reported and left out, which makes the list shorter than the number the operator gives.
std::vector<Polyline> ReadCurves(VekIntersectionAutoSur& op) {
  std::vector<Polyline> curves;
  while (op.NextCurve()) {
    VekEdgeCurve* const edge = op.GetEdgeCurve();
    EXPECT_NE(edge, nullptr);
    if (!edge) continue;
    EXPECT_LE(edge->ComputeMaxGap(), 1e-3);
    curves.emplace_back(*edge);
  }
  return curves;
}

VekSurface* MakeOffset(VekGeoFactory* factory, VekSurface* base, double offset) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateOffsetSurface(offset, base,
                                                                                            base->GetLimits());
}

// A cylinder over a curve of the plane.
Shape Extrude(const std::function<VekMathPoint(double)>& profile) {
  // The capture by value gives the returned function its own copy of the profile. A reference
  // would dangle, since callers pass temporaries.
  return [=](double u, double v) { return profile(u) + VekMathVector(0, 0, 50 * v); };
}
// Passes the origin where cos t = 0, at u = 0.139 and 0.639. The shift by 0.7 keeps the seam at u
// = 0 and 1 away from that crossing.
VekMathPoint Eight(double u) {
  const double t = Vek2PI * u + 0.7;
  return VekMathPoint(30 * std::cos(t), 30 * std::sin(t) * std::cos(t), 0);
}
// The second derivative of x * x / 20 is 1/10, so the radius of curvature is 10 at the bottom and
// larger elsewhere. Offsets of 9 and 12 towards the inner side therefore lie on either side of the
// first fold.
VekMathPoint Parabola(double u, double v) {
  const double x = 60 * (u - 0.5);
  return VekMathPoint(x, 50 * v, x * x / 20);
}

// The longest time for which the run does not ask whether to go on, as a part of the whole.
double RunAndFindSilence(VekOzmOperator& op) {
  // The callback captures nothing, so what it shares with this function has to be static. Both
  // values are set again before each run.
  static std::clock_t asked, longest;
  const auto ask = [](int, int) -> unsigned char {
    const std::clock_t now = std::clock();
    longest = std::max(longest, now - asked), asked = now;
    return 0;
  };
  const std::clock_t start = asked = std::clock();
  longest = 0;
  op.EnableInterrupt(ask);
  op.Run();
  // Counts the stretch from the last question to the end. Without it, a run that never asks would
  // seem to have no silence at all, whereas now it gives 1.
  ask(0, 0);
  // A run shorter than a tick of the clock would divide by zero, hence the least divisor of 1. If
  // questions come at 20 and 50 of 100 ticks, the result is 0.5.
  return double(longest) / double(std::max<std::clock_t>(asked - start, 1));
}

}  // namespace

TEST(SurfaceItself, KnownAnswers) {
  TestModel m;
  const Shape bowl = [](double u, double v) {
    // In the middle the radii of curvature are 20 along x and 10 along y, so an offset of 12 folds
    // across y only. Along y = 0 the smaller radius grows with the slope and reaches 12 near x =
    // 13.3 and -13.3, where the crossing ends in its tips.
    const double x = 60 * (u - 0.5), y = 60 * (v - 0.5);
    return VekMathPoint(x, y, (x * x + 2 * y * y) / 40);
  };
  // An offset of 0 leaves the surface as it is. Regions stand for parts that lie on each other:
  // the band turns by 7 radians, more than a full turn of 6.28, so its last 0.72 radians cover its
  // beginning. Such a case also gets a finer grid along u.
  const struct {
    const char* name;
    Shape shape;
    double offset;
    int curves;
    double length;  // 0: not known
    int regions;
  } cases[] = {
      {"a sheet with a loop", Extrude([](double u) {
         // Here t runs from -1.5 to 1.7, so both passes through the origin lie well inside the
         // sheet, at u = 0.16 and 0.78. Extruded, they share one upright line of length 50.
         const double t = 3.2 * u - 1.5;  // passes the origin at t = -1 and 1
         return VekMathPoint(30 * (t * t - 1), 30 * t * (t * t - 1), 0);
       }),
       0, 1, 50, 0},
      {"a tube with the section of an eight", Extrude(Eight), 0, 1, 50, 0},
      {"the same, closed to a ring",
       [](double u, double v) {
         const VekMathPoint p = Eight(u);
         // The middle of the eight has p[0] = 0 and so runs round at radius 80, which gives the
         // expected length. The shift by 0.2 turns the second seam away from the x axis.
         const double s = Vek2PI * v + 0.2, r = 80 + p[0];
         return VekMathPoint(r * std::cos(s), r * std::sin(s), p[1]);
       },
       0, 1, Vek2PI * 80, 0},
      {"a torus, closed along two seams",
       [](double u, double v) {
         // The radius stays between 20 and 40, so the sheet touches itself only at its seams, and
         // these must not count as crossings.
         const double t = Vek2PI * u, s = Vek2PI * v, r = 30 + 10 * std::cos(s);
         return VekMathPoint(r * std::cos(t), r * std::sin(t), 10 * std::sin(s));
       },
       0, 0, 0, 0},
      {"a sphere with two poles",
       [](double u, double v) {
         // At v = 0 and 1 the radius vanishes and a whole border shrinks to one point. Neither
         // these poles nor the seam may be reported.
         const double t = Vek2PI * u, s = VekPI * (v - 0.5), r = 30 * std::cos(s);
         return VekMathPoint(r * std::cos(t), r * std::sin(t), 30 * std::sin(s));
       },
       0, 0, 0, 0},
      {"a band wound more than once",
       Extrude([](double u) { return VekMathPoint(30 * std::cos(7 * u), 30 * std::sin(7 * u), 0); }), 0, 0, 0, 1},
      {"an offset within the radius of curvature", Parabola, 9, 0, 0, 0},
      {"an offset beyond it", Parabola, 12, 1, 50, 0},
      {"the same between two tips", bowl, 12, 1, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    VekSurface* surface = MakeSplineSurface(m.factory, c.shape, 100, 50, c.regions ? 200 : 30, c.regions ? 5 : 30);
    if (c.offset != 0) surface = MakeOffset(m.factory, surface, c.offset);
    VekIntersectionAutoSurImp op(m.factory, m.newest, surface);
    const double silence = RunAndFindSilence(op);
    // A short run may last only a few ticks of the clock, and a single tick would then be a large
    // part of it. The share is therefore judged only where there is enough to measure.
    if (c.regions) {  // a long run
      EXPECT_LT(silence, 0.3);
    }
    EXPECT_EQ(op.GetNumberOfPoints(), 0);
    EXPECT_EQ(op.GetNumberOfCurves(), c.curves);
    EXPECT_EQ(op.GetNumberOfSurfaces(), c.regions);
    double length = 0;
    for (const Polyline& curve : ReadCurves(op)) length += curve.GetLength();
    if (c.length > 0) {
      EXPECT_NEAR(length, c.length, 1e-3 * c.length);
    }
    while (op.NextSurface()) {
      short *senses, onFirst, onSecond;
      int *starts, *ends;
      const VekListPtrVekEdgeCurve edges = op.GetSurfaceBoundaries(senses, onFirst, onSecond, starts, ends);
      // The arrays are handed over to the caller, and these owners free them. They come from
      // new[], so the array form is needed.
      const std::unique_ptr<short[]> ownSenses(senses);
      const std::unique_ptr<int[]> ownStarts(starts), ownEnds(ends);
      // The doubled part of the band is bounded by two arcs and two upright lines. Both layers are
      // wound in the same direction, so they have the same orientation.
      EXPECT_EQ(edges.Size(), 4);
      EXPECT_EQ(onFirst, onSecond);
    }
  }
}

// A bowl or a saddle that is offset beyond the radii of its middle crosses itself in the planes of its symmetry. The
// lengths are those of the closed form.
TEST(SurfaceItself, BowlsOffsetBeyondAllTheirBends) {
  const TestModel m;
  const struct {
    const char* name;
    // The radii are those of curvature in the middle, along x and y, and a negative one bends the
    // other way. The offset is to be compared with them: 13 exceeds both 12 and 5, while 8 just
    // equals the second radius of its bowl. The bowl reaches from -half to half in both
    // directions.
    double radii[2], offset, half;
    double strip;  // of the bowl, from one of its borders
    double length;
  } cases[] = {
      {"nearly still in the middle", {12, 5}, 13, 8, 16, 5.9980},
      {"a saddle", {10, -5}, 11, 6, 12, 14.2148},
      {"in the centre of a bend", {6, 8}, 8, 10, 20, 3.9425},
      {"through a border", {20, 10}, 30, 30, 5, 4.2518},
      {"only the ridges of its folds", {8, 4}, 16, 6, 12, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto bowl = [&](double u, double v) {
      const double x = c.half * (2 * u - 1), y = c.half * (2 * v - 1);
      return VekMathPoint(x, y, 0.5 * (x * x / c.radii[0] + y * y / c.radii[1]));
    };
    VekSurface* const sheet =
        MakeOffset(m.factory, MakeSplineSurface(m.factory, bowl, 2 * c.half, 2 * c.half, 6, 6), c.offset);
    // Parameters run as fast as x and y, from 0 to 2 * half. A strip of 5 on a bowl with half = 30
    // thus keeps x from -30 to -25, while a strip of 2 * half keeps everything.
    sheet->SetLimits(VekSurLimits(0, 0, c.strip, 2 * c.half, sheet->GetParamReference()));
    VekIntersectionAutoSurImp op(m.factory, m.newest, sheet);
    op.Run();
    double length = 0;
    for (const Polyline& curve : ReadCurves(op)) length += curve.GetLength();
    EXPECT_NEAR(length, c.length, 2e-3);
  }
}

// An extruded rose: any two of its petals cross along the middle line, which it comes back to at even distances.
TEST(SurfaceItself, AllFoldsMayMeetInOneLine) {
  const TestModel m;
  // With an odd number of petals, half a turn draws the whole rose, because a negative radius puts
  // the point on the opposite side. It begins and ends at (20, 0), the tip of a petal, so the
  // closing point is far from the crossings.
  constexpr int kPetals = 7, kPoints = 40 * kPetals;
  VekMathSetOfPointsND places(3);
  for (int i = 0; i <= kPoints; ++i) {
    const double angle = VekPI * i / kPoints, radius = 20 * std::cos(kPetals * angle),
                 place[3] = {radius * std::cos(angle), radius * std::sin(angle), 0};
    places.AddPoint(place);
  }
  VekCurve* const rose = m.factory->CreateSpline(places);
  VekIntersectionAutoSurImp op(
      m.factory, m.newest,
      m.factory->CreateTabulatedCylinder(rose, rose->GetLimits(), VekMathDirection(0, 0, 1), 0, 50));
  op.Run();
  // The rose passes the middle seven times, and each pair of passes counts as a curve of its own
  // although all of them coincide: 7 * 6 / 2 = 21.
  EXPECT_EQ(ReadCurves(op).size(), kPetals * (kPetals - 1) / 2);
}

// The profile turns back in a cusp. To compare it with its own surface took minutes.
TEST(SurfaceItself, ATurnedCuspDoesNotMeetItself) {
  const TestModel m;
  // The control polygon crosses itself so that the derivative vanishes at the middle parameter.
  // The cusp lies at x = 40, z = 15, inside the only arc, where no knot announces it.
  const VekMathPoint poles[] = {{30, 0, 0}, {50, 0, 20}, {30, 0, 20}, {50, 0, 0}};
  VekCurve* const profile =
      m.factory->CreateNurbsCurve(MakeKnots(3, {0, 60}), 0, VekMathSetOfPoints(poles, 4), nullptr);
  VekSurface* const rim = m.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, 0.1);
  VekIntersectionAutoSurImp op(m.factory, m.newest, rim);
  EXPECT_LT(TimeOf([&] { op.Run(); }), 10);
  EXPECT_EQ(op.GetNumberOfCurves(), 0);
}

// A square tube, three metres long and closed at one of its edges. Parameters may run faster on one of its sides.
TEST(SurfaceItself, LongSharpEdgesDoNotMeetThemselves) {
  // Each side is 50 long. With last = 2 the closing side is passed in 2 units of the parameter, 25
  // times as fast as the others, and that must not change the answer.
  for (const double last : {50, 2}) {
    TestModel m;
    const VekMathPoint corners[] = {VekMathPoint(), VekMathPoint(50, 0, 0), VekMathPoint(50, 50, 0),
                                    VekMathPoint(0, 50, 0), VekMathPoint()};
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(1, {0, 50, 100, 150, 150 + last}), 0,
                                                          VekMathSetOfPoints(corners, 5), nullptr);
    VekIntersectionAutoSurImp op(m.factory, m.newest,
                                 m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(),
                                                                    VekMathDirection(VekMathVector(0, 0, 1)), 0, 3000));
    op.Run();
    EXPECT_EQ(op.GetNumberOfCurves(), 0) << last;
  }
}

// Free shapes cross themselves anywhere, and their curves end in pinch points.
// Walls that cover themselves for a while: one turns round on the spot, the other comes back to where it began.
TEST(SurfaceItself, AFoldIsOneRegionAndNothingElse) {
  const TestModel m;
  const struct {
    int degree;
    std::vector<double> knots;
    // The first arc of the cubic depends on the first four poles only. They all lie on y = 0, and
    // the curve turns back on that line before the knot 10. The last side of the polygon repeats
    // the first one from x = 10 to 60.
    double poles[6][2];
  } walls[] = {{3, {0, 10, 20, 30}, {{-20, 0}, {40, 0}, {50, 0}, {30, 0}, {30, 30}, {0, 40}}},
               {1, {0, 10, 20, 30, 40, 50}, {{10, 0}, {90, 0}, {90, 40}, {10, 40}, {10, 0}, {60, 0}}}};
  for (const auto& wall : walls) {
    VekMathSetOfPoints poles(6);
    for (int i = 0; i < 6; ++i) poles.Set(i, VekMathPoint(wall.poles[i][0], wall.poles[i][1], 0));
    VekCurve* const profile = m.factory->CreateNurbsCurve(MakeKnots(wall.degree, wall.knots), 0, poles, nullptr);
    VekIntersectionAutoSurImp op(
        m.factory, m.newest,
        m.factory->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 0, 1), 0, 20));
    op.Run();
    EXPECT_EQ(op.GetNumberOfSurfaces(), 1) << wall.degree;
    EXPECT_EQ(op.GetNumberOfCurves() + op.GetNumberOfPoints(), 0) << wall.degree;
  }
}

TEST(SurfaceItself, NothingIsMissed) {
  const char* const asked = std::getenv("SURFACE_ITSELF_CASES");
  // A variable that is set but holds no number gives 0 cases. The check after the loop then fails,
  // so an empty run cannot pass.
  const unsigned cases = asked ? static_cast<unsigned>(std::atoi(asked)) : 10;
  int places = 0;
  for (unsigned seed = 20; seed < 20 + cases; ++seed) {
    SCOPED_TRACE(seed);
    TestModel m;
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> number(-1, 1);
    double waves[3][3][3][2];
    // Walks through all 3 * 3 * 3 * 2 = 54 numbers as one row; the count has to follow the
    // dimensions. The last index separates the height of a wave from its phase.
    for (double* wave = &waves[0][0][0][0]; wave != &waves[0][0][0][0] + 54; ++wave) *wave = number(random);
    // Starts from a flat sheet of 100 by 100 and adds nine waves to each coordinate, every one up
    // to 40 high. That is enough to fold the sheet over itself. The wave with i = j = 0 is
    // constant and only shifts it.
    const Shape shape = [&](double u, double v) {
      double p[3] = {100 * u, 100 * v, 0};
      for (int k = 0; k < 3; ++k)
        for (int i = 0; i < 3; ++i)
          for (int j = 0; j < 3; ++j)
            p[k] += 40 * waves[k][i][j][0] * std::sin(3 * i * u + 2 * j * v + 5 * waves[k][i][j][1]);
      return VekMathPoint(p[0], p[1], p[2]);
    };
    // Odd seeds use parameters up to 100 and even ones up to 1, so that tolerances tied to the
    // speed of the parameters would show.
    const double width = seed % 2 ? 100 : 1;
    VekSurface* const surface = MakeSplineSurface(m.factory, shape, width, width, 12, 12);
    VekIntersectionAutoSurImp op(m.factory, m.newest, surface);
    op.Run();
    const std::vector<Polyline> curves = ReadCurves(op);

    // Any two parts that are not neighbours are compared as two surfaces.
    constexpr int kParts = 5;
    // Counts the parts row by row. With a width of 100, part 7 is in column 2 and row 1 and covers
    // u from 40 to 60 and v from 20 to 40.
    const auto getPart = [&](int part) {
      const double u = width * (part % kParts) / kParts, v = width * (part / kParts) / kParts, w = width / kParts;
      return VekSurLimits(u, v, u + w, v + w, surface->GetParamReference());
    };
    int missed = 0;
    for (int a = 0; a < kParts * kParts; ++a)
      for (int b = 0; b < a; ++b) {
        // Neighbours share a border or a corner, which the comparison would find as an
        // intersection. As b < a, the difference of the rows is never negative and needs no abs.
        // Part 7 skips part 1 but is compared with part 0, two columns away.
        if (std::abs(a % kParts - b % kParts) < 2 && a / kParts - b / kParts < 2) continue;
        const VekSurface* const surfaces[2] = {surface, surface};
        const VekSurLimits limits[2] = {getPart(a), getPart(b)};
        for (const DenseMeet& meet : FindIntersectionDensely(surfaces, limits, 12)) {
          ++places;
          missed +=
              std::none_of(curves.begin(), curves.end(), [&](const auto& curve) { return curve.IsNear(meet.point); });
        }
      }
    EXPECT_EQ(missed, 0);
  }
  // Without any crossing found by the dense search, the loop would compare nothing and still
  // succeed.
  EXPECT_GT(places, 0);
}

// Loops (t^3 - a t, t^2) that grow from nothing along v, as a = c v^2 - least does: they cross themselves at t^2 = a.
TEST(SurfaceItself, CurvesEndWhereTheirLoopsVanish) {
  // Bezier coefficients of t^3, t and t^2 for t from -1 to 1. With them the surface is exactly the
  // polynomial one, so its crossings are known in closed form.
  constexpr double kCube[] = {-1, 1, -1, 1}, kLine[] = {-1, -1. / 3, 1. / 3, 1}, kSquare[] = {1, -1. / 3, -1. / 3, 1};
  for (int i = 0; i < 6; ++i)
    for (const double least : {0., 0.05}) {
      SCOPED_TRACE(testing::Message() << i << ", " << least);
      const TestModel m;
      const double c = 0.3 + 0.1 * i, size = 10 + i, turn = 0.1 * i;
      // The three vectors are perpendicular and of unit length, so turning the shape keeps its
      // lengths and only size scales them.
      const VekMathVector x(std::cos(turn), 0.6 * std::sin(turn), 0.8 * std::sin(turn)), y(0, 0.8, -0.6), z = x ^ y;
      VekMathGridOfPoints poles(4, 3);
      for (int k = 0; k < 4; ++k)
        for (const int j : {0, 1, 2}) {
          // The coefficients of v^2 for v from -1 to 1 are 1, -1, 1, which makes a the quadratic c
          // v^2 - least. It stays at or below 0.8, so the crossings at t^2 = a lie inside the
          // surface.
          const double a = c * (j == 1 ? -1 : 1) - least;
          poles(k, j) =
              VekMathPoint() + size * ((kCube[k] - a * kLine[k]) * x + kSquare[k] * y + static_cast<double>(j - 1) * z);
        }
      VekIntersectionAutoSurImp op(
          m.factory, m.newest,
          m.factory->CreateNurbsSurface(MakeKnots(3, {0, 2 * size}), MakeKnots(2, {0, 2 * size}), 0, poles, nullptr));
      op.Run();
      EXPECT_EQ(op.GetNumberOfPoints(), 0);
      const std::vector<Polyline> curves = ReadCurves(op);
      // Loops exist only where c v^2 exceeds least, on both sides of v = 0. For least = 0 the two
      // curves touch at v = 0 and still count as two.
      EXPECT_EQ(curves.size(), 2u);
      const auto integrate = [c](double v) {  // of the length of a parabola
        return 0.5 * v * std::sqrt(1 + 4 * c * c * v * v) + std::asinh(2 * c * v) / (4 * c);
      };
      // The crossing follows the parabola y = c v^2 - least from the vanishing loop to the border
      // at v = 1. For c = 0.3 and least = 0.05 it begins at v = 0.41.
      for (const Polyline& curve : curves)
        EXPECT_NEAR(curve.GetLength(), size * (integrate(1) - integrate(std::sqrt(least / c))), 1e-3 * size);
    }
}

TEST(SurfaceItself, WrongUseIsRefused) {
  TestModel m;
  // Two surfaces of equal shape but separate identity: limits that refer to the parameters of one
  // are refused for the other.
  VekSurface *const surface = MakeSplineSurface(m.factory, Extrude(Eight), 100, 50), *const other = MakeSplineSurface(
                                                                                         m.factory, Extrude(Eight), 100,
                                                                                         50);
  VekIntersectionAutoSurImp op(m.factory, m.newest, surface);
  EXPECT_THROW(op.SetSurLimits(other->GetLimits()), VekGeoOpeInputError::ThrowSmartPtr);
  op.Run();
  // Running does not yet select a curve; NextCurve has to be called before the first one can be
  // read.
  EXPECT_THROW(op.GetEdgeCurve(), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_TRUE(op.NextCurve());
  op.SetSurface(surface, 0);
  EXPECT_EQ(op.GetNumberOfCurves(), 1) << "the same surface keeps the answer";
  // The eight passes its middle at u = 13.9 and 63.9. Up to 30 only the first pass remains, and
  // nothing is left for it to cross.
  op.SetSurLimits(VekSurLimits(0, 0, 30, 50, surface->GetParamReference()));
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 0) << "that part passes the middle once";
  VekSurface* const offset = MakeOffset(m.factory, MakeSplineSurface(m.factory, Parabola, 100, 50), 12);
  op.SetSurface(offset, 0);
  op.SetSurLimits(VekSurLimits(0, 0, 100, 50, offset->GetBasicSurface()->GetParamReference()));
  op.Run();
  EXPECT_EQ(op.GetNumberOfCurves(), 1) << "limits may be those of what the surface stands for";
}

TEST(SurfaceItself, IsRecorded) {
  // The flag changes the input: the tube stands upright or leans by 3 along y over its height of
  // 50. It crosses itself in one line either way.
  CheckReplay("VekIntersectionAutoSurImp", [](bool first) {
    TestModel m;
    VekIntersectionAutoSurImp op(
        m.factory, m.newest,
        MakeSplineSurface(
            m.factory, [=](double u, double v) { return Eight(u) + VekMathVector(0, first ? 0 : 3 * v, 50 * v); }, 100,
            50));
    op.Run();
  });
}
