// Whether stretches of two curves are the same, and which parameters correspond.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numeric>

#include "MakeKnots.h"
#include "Notched.h"
#include "RandomCurves.h"
#include "ReplayChecks.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekHelix.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPCurveEquation.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOpeInputError.h"

namespace {

// A stretch of a curve, in the curve's own parameters. Start may exceed end, which means that the
// stretch is followed backwards. It merely points to the curve.
struct Part {
  const VekCurve* curve;
  double start, end;
};

// Curves around a tilted frame. All lengths are given in units of the model's scale.
struct Model {
  // Members are initialized in the order of their declaration, so s has to stay ahead of origin
  // and factory, which use it. The container's tolerance grows with the scale, and `away` moves
  // the frame by that many units along all three coordinates.
  explicit Model(double scale = 1, double away = 0)
      : s(scale),
        origin(VekMathPoint(30 * s, -20 * s, 50 * s) + VekMathVector(away, away, away) * s),
        factory(VekCreateOzmContainer(1e-3 * scale)) {}
  // The model gives back its container and configuration itself. Hand it on by reference, since a
  // copy would close the same container a second time.
  ~Model() {
    VekCloseOzmContainer(factory);
    VekSoftwareConfigurationRelease(newest, nullptr);
  }
  const double s;
  const VekMathPoint origin;
  // Unit vectors at right angles, with z = x cross y. None of the three lies along a coordinate
  // axis of the model, so the shapes fill mixed coordinates.
  const VekMathVector x{0.6, 0.48, 0.64}, y{-0.8, 0.36, 0.48}, z{0, -0.8, 0.6};
  VekGeoFactory* factory;
  VekSoftwareConfiguration* newest = VekCreateSoftwareConfiguration();

  // Takes units and returns a scaled place, so its result must not be multiplied by s again.
  VekMathPoint At(double a, double b, double c = 0) const { return origin + x * (a * s) + y * (b * s) + z * (c * s); }
  VekMathPlane Plane() const { return VekMathPlane(origin, x, y); }
  Part Whole(const VekCurve* curve) const {
    return {curve, curve->GetLimits().GetLowParam(), curve->GetLimits().GetHighParam()};
  }
  Part Line(VekMathPoint a, VekMathPoint b) const { return Whole(factory->CreateLine(a, b)); }
  VekCurve* Circle(double radius) const { return factory->CreateCircle(radius * s, Plane(), 0, Vek2PI); }
  // A polygon through points of the plane, of one arc a side.
  Part Polygon(const std::vector<std::pair<double, double>>& corners) const {
    // Side i covers the parameters from i * s to (i + 1) * s whatever its length, so the speed
    // changes from side to side. Tests use this to give one shape different parameters.
    std::vector<double> knots;
    VekMathSetOfPoints poles(static_cast<int>(corners.size()));
    for (size_t i = 0; i < corners.size(); ++i) {
      poles[static_cast<int>(i)] = At(corners[i].first, corners[i].second);
      knots.push_back(static_cast<double>(i) * s);
    }
    std::vector<int> multiplicities(knots.size(), 1);
    // Degree 1 needs its end knots twice: n corners then give n + 2 knots for n poles. At least
    // two corners are required.
    multiplicities.front() = multiplicities.back() = 2;
    VekKnotVector vector(1);
    vector.SetNonUniformKnotVector(1, static_cast<int>(knots.size()), knots.data(), multiplicities.data());
    return Whole(factory->CreateNurbsCurve(vector, 0, poles, nullptr));
  }
  // Through points on a circle at uneven angles.
  Part RoundSpline(double radius, double turn) const {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= 100; ++i) {
      // The factor i (i + 50) / 15000 runs from 0 to exactly 1 at i = 100. The first step is 51 /
      // 15000 of the turn and the last 249 / 15000, nearly five times as much.
      const double angle = turn * i * (i + 50) / 15000;
      const VekMathPoint p = At(radius * std::cos(angle), radius * std::sin(angle));
      const double row[] = {p[0], p[1], p[2]};
      points.AddPoint(row);
    }
    return Whole(factory->CreateSpline(points));
  }
};

struct Question : VekConfusionCrvCrvCx2 {
  // The tolerance is given in units and scaled here. Without isNewest the configuration is null,
  // which selects the oldest behaviour. The two null pointers at the end are the places for edge
  // curves.
  Question(const Model& m, const Part& a, const Part& b, double tolerance = 1e-3, bool isNewest = true)
      : VekConfusionCrvCrvCx2(m.factory, isNewest ? m.newest : nullptr, a.curve, b.curve, tolerance * m.s,
                              a.curve->CreateParam(a.start), a.curve->CreateParam(a.end), b.curve->CreateParam(b.start),
                              b.curve->CreateParam(b.end), nullptr, nullptr) {}
};

// Takes a pair as the operator writes it: the parameter on the first curve, then that on the
// second.
double DistanceAt(const Part& a, const Part& b, const double* pair) {
  return a.curve->EvalPoint(a.curve->CreateParam(pair[0]))
      .DistanceTo(b.curve->EvalPoint(b.curve->CreateParam(pair[1])));
}

// The answer is the same at the newest and the oldest level, for either curve first and for either sense; the pairs
// lead from end to end.
void Check(const Model& m, const Part& a, const Part& b, bool isConfused, double tolerance = 1e-3) {
  // The bits of i choose the round: 1 swaps the curves, 2 reverses both stretches, 4 takes the
  // newest configuration. Round 5, for example, puts b first, runs forwards and is at the newest
  // level.
  for (int i = 0; i < 8; ++i) {
    Part first = i & 1 ? b : a, second = i & 1 ? a : b;
    if (i & 2) std::swap(first.start, first.end), std::swap(second.start, second.end);
    Question question(m, first, second, tolerance, i & 4);
    VekMathSetOfPointsND pairs(2);
    // The set must be handed over before Run, which fills it, and has to live until then.
    question.FillParamMapping(pairs);
    question.Run();
    // A failed ASSERT leaves this helper, not the test that called it, so the remaining rounds are
    // skipped but the next case still runs.
    ASSERT_EQ(question.GetConfusion(), isConfused) << "round " << i << ", gap " << question.GetMaxGap();
    if (!isConfused) continue;
    const int n = pairs.GetNumberOfPoints();
    ASSERT_GE(n, 2);
    // The ends are compared exactly: the pairs have to carry the given limits, not values computed
    // near them.
    EXPECT_EQ(pairs[0][0], first.start);
    EXPECT_EQ(pairs[0][1], second.start);
    EXPECT_EQ(pairs[n - 1][0], first.end);
    EXPECT_EQ(pairs[n - 1][1], second.end);
    for (int k = 0; k < n; ++k) {
      EXPECT_LE(DistanceAt(first, second, pairs[k]), question.GetMaxGap() + 1e-6 * m.s) << k;
      if (k == 0) continue;
      // Parameters must advance strictly towards the end of each stretch. For a reversed one both
      // factors are negative, so the product is positive again.
      EXPECT_GT((pairs[k][0] - pairs[k - 1][0]) * (first.end - first.start), 0) << k;
      EXPECT_GT((pairs[k][1] - pairs[k - 1][1]) * (second.end - second.start), 0) << k;
    }
  }
}

}  // namespace

TEST(CurveConfusion, TellsTheSameCurvesFromOthers) {
  const struct {
    const char* name;
    std::function<std::pair<Part, Part>(const Model&)> make;
    bool isConfused;
  } cases[] = {
      {"lines that run against each other",
       [](const Model& m) {
         // The second line starts at (9, 2) but is followed from parameter hypot(9, 2), its
         // length, down to 0. Both stretches thus start at (0, 0).
         return std::pair(m.Line(m.At(0, 0), m.At(9, 2)),
                          Part{m.Line(m.At(9, 2), m.At(0, 0)).curve, std::hypot(9, 2) * m.s, 0});
       },
       true},
      {"lines 0.9 tolerances apart",
       [](const Model& m) {
         return std::pair(m.Line(m.At(0, 0), m.At(9, 0)), m.Line(m.At(0, 0, 9e-4), m.At(9, 0, 9e-4)));
       },
       true},
      {"lines 1.1 tolerances apart",
       [](const Model& m) {
         return std::pair(m.Line(m.At(0, 0), m.At(9, 0)), m.Line(m.At(0, 0, 1.1e-3), m.At(9, 0, 1.1e-3)));
       },
       false},
      {"one line longer",
       [](const Model& m) { return std::pair(m.Line(m.At(0, 0), m.At(9, 0)), m.Line(m.At(0, 0), m.At(9.01, 0))); },
       false},
      {"a line in a plane",
       [](const Model& m) {
         VekSurface* plane = m.factory->CreatePlane(m.Plane());
         return std::pair(m.Line(m.At(1, 2), m.At(7, 5)),
                          m.Whole(m.factory->CreatePLine(plane->CreateParam(m.s, 2 * m.s),
                                                         plane->CreateParam(7 * m.s, 5 * m.s), plane)));
       },
       true},
      {"a circle and one in a plane",
       [](const Model& m) {
         VekSurface* plane = m.factory->CreatePlane(m.Plane());
         return std::pair(m.Whole(m.Circle(10)),
                          m.Whole(m.factory->CreatePCircle(10 * m.s, plane->CreateParam(0, 0), 0, Vek2PI, plane)));
       },
       true},
      {"a circle 0.9 tolerances larger",
       [](const Model& m) { return std::pair(m.Whole(m.Circle(10)), m.Whole(m.Circle(10.0009))); }, true},
      {"a circle 1.1 tolerances larger",
       [](const Model& m) { return std::pair(m.Whole(m.Circle(10)), m.Whole(m.Circle(10.0011))); }, false},
      {"an arc over the seam of the other circle",
       [](const Model& m) {
         // This circle starts at m.y, a quarter turn later, so three quarters of its length lead
         // to the first circle's zero. The stretch from -5 to 8 crosses the first circle's seam,
         // while here it is about 42.1 to 55.1 of 62.8, clear of the seam.
         const VekCurve* turned = m.factory->CreateCircle(10 * m.s, VekMathPlane(m.origin, m.y, -m.x), 0, Vek2PI);
         const double quarter = VekPIBY2 * 10 * m.s;
         return std::pair(Part{m.Circle(10), -5 * m.s, 8 * m.s},
                          Part{turned, 3 * quarter - 5 * m.s, 3 * quarter + 8 * m.s});
       },
       true},
      {"the two halves of a circle",
       [](const Model& m) {
         // Parameters 0 to half run over the upper half and 2 * half down to half over the lower
         // one. The ends agree, so only the way between tells them apart.
         const double half = VekPI * 10 * m.s;
         return std::pair(Part{m.Circle(10), 0, half}, Part{m.Circle(10), 2 * half, half});
       },
       false},
      {"a circle and a line that touches it",
       [](const Model& m) {
         // They touch in the middle, but half a unit along the line they are 0.5 * 0.5 / 20 =
         // 0.0125 apart, over twelve tolerances.
         return std::pair(Part{m.Circle(10), -0.5 * m.s, 0.5 * m.s}, m.Line(m.At(10, -0.5), m.At(10, 0.5)));
       },
       false},
      {"a circle and a closed spline of uneven speed",
       [](const Model& m) { return std::pair(m.Whole(m.Circle(10)), m.RoundSpline(10, Vek2PI)); }, true},
      {"a helix and a line on a cylinder",
       [](const Model& m) {
         // The helix climbs 4 in one turn. On the cylinder the same way is a straight line in the
         // parameters, whose first one is a length: 3 * 2 pi around, and 4 up.
         const VekMathAxis axis(m.origin, m.x, m.y, m.z);
         VekSurface* cylinder = m.factory->CreateCylinder(axis, 3 * m.s, 0, 20 * m.s, 0, Vek2PI);
         const VekCurve* helix = m.factory->CreateHelix(axis, m.At(3, 0), 4 * m.s, 0, Vek2PI, 0);
         return std::pair(m.Whole(helix),
                          m.Whole(m.factory->CreatePLine(cylinder->CreateParam(0, 0),
                                                         cylinder->CreateParam(3 * Vek2PI * m.s, 4 * m.s), cylinder)));
       },
       true},
      {"polygons with the same corners and other knots",
       [](const Model& m) {
         // The extra corners of the second polygon lie on the sides of the first, such as (3, 0.5)
         // midway between (5, 0) and (1, 1). The shape is the same, but six sides of parameters
         // face three.
         return std::pair(m.Polygon({{0, 0}, {5, 0}, {1, 1}, {6, 4}}),
                          m.Polygon({{0, 0}, {1, 0}, {5, 0}, {3, 0.5}, {1, 1}, {3.5, 2.5}, {6, 4}}));
       },
       true},
      {"polygons with one corner beside",
       [](const Model& m) {
         return std::pair(m.Polygon({{0, 0}, {5, 0}, {1, 1}, {6, 4}}), m.Polygon({{0, 0}, {5, 0}, {1, 1.002}, {6, 4}}));
       },
       false},
  };
  // Pairs of scale and distance from the origin. The last keeps the scale at 1 and moves the frame
  // by 1e5, where coordinates have fewer digits left for the tolerance.
  const std::pair<double, double> places[] = {{1, 0}, {1e-3, 0}, {1e3, 0}, {1, 1e5}};
  for (const auto& [scale, away] : places)
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << " at scale " << scale << ", " << away << " away");
      // Curves belong to a container, so they are made afresh for each model. That is why the
      // table holds functions rather than curves.
      const Model m(scale, away);
      const auto [a, b] = c.make(m);
      Check(m, a, b, c.isConfused);
    }
}

// An exact copy of each curve at uneven speed: a curve on the surface that the original sweeps. Moved a little along
// the surface at one place, it is another curve.
TEST(CurveConfusion, KnowsEveryKindAgainAtAnotherSpeed) {
  Model m;
  RandomCurves random(m.factory, 11, 100);
  std::vector<std::pair<std::string, VekCurve*>> curves;
  for (const std::string& kind : RandomCurves::Kinds()) curves.emplace_back(kind, random.Make(kind));
  for (const double off : {0., 0.3, 2.}) {
    // Nearly stops at a tip and turns back.
    VekMathSetOfPoints poles(4);
    // At the middle the derivative is three quarters of (-off, 0) over the whole range. It
    // vanishes for off = 0, a true cusp, and stays small for 0.3 and 2.
    poles[0] = m.At(0, 0), poles[1] = m.At(50 + off, 50), poles[2] = m.At(0, 50), poles[3] = m.At(50, 0);
    VekKnotVector knots(3);
    const double ends[] = {0, 100};
    const int multiplicities[] = {4, 4};
    knots.SetNonUniformKnotVector(3, 2, ends, multiplicities);
    curves.emplace_back("tip", m.factory->CreateNurbsCurve(knots, 0, poles, nullptr));
  }
  for (const auto& [kind, curve] : curves) {
    SCOPED_TRACE(kind);
    const Part whole = m.Whole(curve);
    const double l = whole.end - whole.start;
    // The sweep reaches 50 to both sides of the curve, so v = 0 is the curve itself and leaves
    // room for the bump.
    VekSurface* swept =
        m.factory->CreateTabulatedCylinder(curve, curve->GetLimits(), VekMathDirection(random.Direction()), -50, 50);
    ASSERT_NE(swept, nullptr);
    for (const double bump : {0., 0.5}) {
      // u = start + l (0.4 x + 0.6 x^2), v = 16 bump x^2 (1 - x)^2, x = t / l
      const double u[] = {whole.start, 0.4, 0.6 / l},
                   v[] = {0, 0, 16 * bump / (l * l), -32 * bump / (l * l * l), 16 * bump / (l * l * l * l)};
      const VekMathPolynomX fu(2, u), fv(4, v);
      Check(m, whole, m.Whole(m.factory->CreatePCurveEquation(&fu, &fv, 0, l, 0, l, swept)), bump == 0);
    }
  }
}

// Many arcs, of which one control point more or less moves four.
TEST(CurveConfusion, SeesADifferenceInOneOfManyArcs) {
  Model m;
  std::vector<std::pair<double, double>> corners;
  for (int i = 0; i <= 200; ++i) corners.push_back({0.5 * i, std::sin(0.1 * i)});
  const Part wave = m.Polygon(corners);
  Check(m, wave, m.Polygon(corners), true);
  for (const int moved : {47, 100, 133}) {
    std::vector<std::pair<double, double>> others = corners;
    // The corner moves by two tolerances. With straight sides only the two that meet there change,
    // so 198 of 200 still agree.
    others[static_cast<size_t>(moved)].second += 2e-3;
    Check(m, wave, m.Polygon(others), false);
  }
}

// A walk round them takes over a million steps.
TEST(CurveConfusion, FollowsThousandsOfTurns) {
  Model m;
  constexpr double kTurns = 100000;
  const VekMathAxis axis(m.origin, m.x, m.y, m.z);
  // The radii differ by 5e-4, half the tolerance, so the springs count as the same along about 3.1
  // million units of length.
  const Part springs[2] = {m.Whole(m.factory->CreateHelix(axis, m.At(5, 0), 1, 0, kTurns * Vek2PI)),
                           m.Whole(m.factory->CreateHelix(axis, m.At(5.0005, 0), 1, 0, kTurns * Vek2PI))};
  Question question(m, springs[0], springs[1]);
  // Has the curves marched along, as FollowsItsOptions does too. Options have to be set before
  // Run.
  question.UnsetOnlyPropagation();
  question.Run();
  EXPECT_TRUE(question.GetConfusion());
}

// Also between the pairs, where both curves become forty times faster at a corner.
TEST(CurveConfusion, PairsLeadFromCornerToCorner) {
  Model m;
  // The copy lies 5e-4 aside in x. On the first side, of length 1, nearest places differ by 5e-4
  // in parameter; on the second, of length 41, the same difference would be a gap of 0.02. The
  // offset between the parameters must therefore change right at the corner.
  const Part a = m.Polygon({{0, 0}, {1, 0}, {-9, 40}}), b = m.Polygon({{5e-4, 0}, {1.0005, 0}, {-8.9995, 40}});
  for (const auto& [first, second] : {std::pair(a, b), std::pair(b, a)}) {
    Question question(m, first, second);
    question.UnsetOnlyPropagation();
    VekMathSetOfPointsND pairs(2);
    question.FillParamMapping(pairs);
    question.Run();
    ASSERT_TRUE(question.GetConfusion());
    for (int i = 0; i + 1 < pairs.GetNumberOfPoints(); ++i) {
      // Reads the mapping as its user would between two pairs, by a straight line from one to the
      // next.
      const double middle[] = {std::midpoint(pairs[i][0], pairs[i + 1][0]),
                               std::midpoint(pairs[i][1], pairs[i + 1][1])};
      EXPECT_LT(DistanceAt(first, second, middle), 2e-3) << i;
    }
  }
}

// Drawings stand still at their corners, so places that differ by a parameter may be one point. Far from the origin a
// walk may stop a rounding before such a corner.
TEST(CurveConfusion, DrawingsLieOnTheirCopiesWhereverTheyAre) {
  constexpr double kCorners[][2] = {{45, 40}, {40, 10}, {20, 10}, {20, 40}, {45, 40}};
  const Model m;
  for (int i = 0; i < 3; ++i) {
    Part drawings[2];
    for (const int copy : {0, 1}) {
      VekMathSetOfPoints poles(13);
      std::vector<double> knots = {0};
      for (int side = 0; side < 4; ++side) {
        const double *const from = kCorners[side], *const to = kCorners[side + 1];
        // Each side is a cubic with both inner poles on its ends, so its speed drops to zero at
        // the corners. Neighbouring sides write their common pole twice, with the same value: 4 *
        // 3 + 1 = 13 poles.
        for (int k = 0; k < 4; ++k) {
          const double* const corner = k < 2 ? from : to;
          poles[3 * side + k] = VekMathPoint(120000 + 100 * i + corner[0] + 5e-4 * copy, corner[1] - 50000, 0);
        }
        knots.push_back(knots.back() + 10 * std::hypot(to[0] - from[0], to[1] - from[1]));
      }
      drawings[copy] = m.Whole(m.factory->CreateNurbsCurve(MakeKnots(3, knots, {3, 3, 3}), 0, poles, nullptr));
    }
    // The last side is 25 long over 250 parameters. Next to its end, 0.64 is a fraction of
    // 0.00256, which moves the point by about 25 * 3 * 0.00256^2 = 4.9e-4. Half a tolerance thus
    // hides behind a clear difference in parameter.
    drawings[1].end -= 0.64;
    Question question(m, drawings[1], drawings[0]);
    question.Run();
    EXPECT_TRUE(question.GetConfusion()) << i;
  }
}

TEST(CurveConfusion, WalksAsFarAsTheCurvesStayTogether) {
  Model m;
  const Part circle{m.Circle(10), 0, 20};
  struct {
    const char* name;
    Part a, b;
    // 0 if the curves part before an end, 1 if one stretch ends first, 2 if both end together. t1
    // and t2 are the parameters reached; when the starts already differ, they stay at the starts.
    int outcome;
    double t1, t2;
  } cases[] = {
      // The circle leaves its tangent by the tolerance after sqrt(2 r tolerance).
      {"a tangent", circle, m.Line(m.At(10, 0), m.At(10, 5)), 0, std::sqrt(0.02), std::sqrt(0.02)},
      {"the tangent first", m.Line(m.At(10, 0), m.At(10, 5)), circle, 0, std::sqrt(0.02), std::sqrt(0.02)},
      {"a shorter arc", circle, {m.Circle(10), 0, 7}, 1, 7, 7},
      {"the same arc", circle, {m.Circle(10), 0, 20}, 2, 20, 20},
      {"a start elsewhere", circle, {m.Circle(10), 1, 20}, 0, 0, 1},
  };
  for (auto& c : cases) {
    Question question(m, c.a, c.b);
    double t1, t2;
    // Propagate works without Run and writes its two parameters by reference.
    EXPECT_EQ(question.Propagate(t1, t2, false), c.outcome) << c.name;
    EXPECT_NEAR(t1, c.t1, 1e-3) << c.name;
    EXPECT_NEAR(t2, c.t2, 1e-3) << c.name;
  }
}

TEST(CurveConfusion, FollowsItsOptions) {
  Model m;
  const VekCurve* circle = m.Circle(10);
  // `point` is 4e-4 long, less than the tolerance of 1e-3, so it counts as degenerate. The stretch
  // from 3 to 3.0012 in the table does not.
  const Part arc{circle, 0, 10}, point{circle, 3, 3.0004}, shifted{circle, 0.5, 10};
  // The fold goes back by 0.05, which stays within the tolerance of 0.1 used for it. It is the
  // same as the straight way by distance, and is turned down only on request.
  const Part way = m.Line(m.At(0, 0), m.At(10, 0)), fold = m.Polygon({{0, 0}, {5, 0}, {4.95, 0}, {10, 0}});
  using Set = void (*)(Question&);
  const Set none = [](Question&) {};
  const struct {
    const char* name;
    Part a, b;
    double tolerance;
    Set set;
    // wasConfused is the finding before the check for degenerate stretches, isConfused the one
    // after it. With two points the check turns true into false; UnsetVerificationTest leaves it
    // out.
    bool isConfused, wasConfused;
    // 1 if the first stretch is shorter than the tolerance, 3 if both are, and 0 without that
    // check.
    int degenerate;
  } cases[] = {
      {"arcs", arc, arc, 1e-3, none, true, true, 0},
      {"arcs, marched along", arc, arc, 1e-3, [](Question& q) { q.UnsetOnlyPropagation(); }, true, true, 0},
      {"two points", point, point, 1e-3, none, false, true, 3},
      {"a point and an arc", point, {circle, 3, 3.0012}, 1e-3, none, false, true, 1},
      {"two points, allowed", point, point, 1e-3, [](Question& q) { q.UnsetVerificationTest(); }, true, true, 0},
      {"a start beside", arc, shifted, 1e-3, none, false, false, 0},
      {"a start beside, allowed", arc, shifted, 1e-3, [](Question& q) { q.SetNonExtremityTest(); }, true, true, 0},
      {"a fold", way, fold, 0.1, none, true, true, 0},
      {"a fold, refused", way, fold, 0.1, [](Question& q) { q.SetDetectInvalidMergedCurve(); }, false, false, 0},
  };
  for (const auto& c : cases) {
    Question question(m, c.a, c.b, c.tolerance);
    c.set(question);
    question.Run();
    EXPECT_EQ(question.GetConfusion(), c.isConfused) << c.name;
    EXPECT_EQ(question.GetUnverifiedConfusion(), c.wasConfused) << c.name;
    EXPECT_EQ(question.GetDegenerateDiagnostic(), c.degenerate) << c.name;
  }

  // Another tolerance forgets the set of pairs.
  Question question(m, arc, {m.Circle(10.005), 0, 10.005});
  VekMathSetOfPointsND pairs(2);
  question.FillParamMapping(pairs);
  question.Run();
  EXPECT_FALSE(question.GetConfusion());
  // The radii 10 and 10.005 are 0.005 apart, beyond 1e-3 but within 0.01. To get pairs from the
  // second run, FillParamMapping would have to be called again after this line.
  question.SetTolerance(0.01);
  question.Run();
  EXPECT_TRUE(question.GetConfusion());
  EXPECT_NEAR(question.GetMaxGap(), 0.005, 1e-6);
  EXPECT_EQ(pairs.GetNumberOfPoints(), 0);
  VekMathSetOfPointsND triples(3);  // can't hold pairs
  question.FillParamMapping(triples);
  question.Run();
  EXPECT_EQ(triples.GetNumberOfPoints(), 0);
}

TEST(CurveConfusion, ComesFromPointsAndSpeaksOfEdgeCurves) {
  Model m;
  // The spline turns through an angle of 3, which is 30 along the circle of radius 10, so both
  // stretches have the same ends.
  VekCurve *circle = m.Circle(10), *spline = const_cast<VekCurve*>(m.RoundSpline(10, 3).curve);
  const VekCrvLimits onSpline = spline->GetLimits(), onCircle(0, 30, circle->GetParamReference());
  const auto pointOn = [&](VekCurve* curve, double t) {
    return m.factory->CreatePointOnCurve(curve->CreateParam(t), curve);
  };
  const VekPointOnCurve *a = pointOn(circle, 0), *b = pointOn(circle, 30), *c = pointOn(spline, onSpline.GetLowParam()),
                        *d = pointOn(spline, onSpline.GetHighParam());
  const std::unique_ptr<VekConfusionCrvCrv> op(
      VekCreateConfusion(m.factory, m.newest, a, b, c, d, 1e-3, VekSkillRunNow));
  EXPECT_TRUE(op->GetConfusion());
  // The points come as start and end of one curve, then of the other. Here a and c lie on
  // different curves, which throws; a missing point, as below, gives null instead.
  EXPECT_THROW(VekCreateConfusion(m.factory, m.newest, a, c, b, d, 1e-3, VekSkillUnrun),
               VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_EQ(VekCreateConfusion(m.factory, m.newest, a, b, nullptr, d, 1e-3, VekSkillUnrun), nullptr);
  // Only the older makers do without a factory.
  EXPECT_EQ(VekCreateConfusion(nullptr, nullptr, a, b, c, d, 1e-3, VekSkillUnrun), nullptr);
  EXPECT_TRUE(
      std::unique_ptr<VekConfusionCrvCrv>(CreateConfusion(nullptr, a, b, c, d, 1e-3, VekSkillRunNow))->GetConfusion());

  // On an edge curve that both belong to, the two parameters of a place are one.
  const VekEdgeCurve* edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateMergedCurve(
      circle, onCircle, spline, onSpline);
  // No run mode is given, so the set can still be handed over before Run. The edge curve stands
  // once for each side.
  const std::unique_ptr<VekConfusionCrvCrv> onEdge(
      VekCreateConfusion(m.factory, m.newest, circle, spline, 1e-3, onCircle.GetLow(), onCircle.GetHigh(),
                         onSpline.GetLow(), onSpline.GetHigh(), edge, edge));
  VekMathSetOfPointsND pairs(2);
  onEdge->FillParamMapping(pairs);
  onEdge->Run();
  ASSERT_TRUE(onEdge->GetConfusion());
  for (int i = 0; i < pairs.GetNumberOfPoints(); ++i) EXPECT_NEAR(pairs[i][0], pairs[i][1], 1e-3);
}

TEST(CurveConfusion, ShowsWhereTheCurvesPart) {
  Model m;
  Question question(m, m.Polygon({{0, 0}, {5, 0}, {1, 1}, {6, 4}, {8, 0}}),
                    m.Polygon({{0, 0}, {5, 0}, {1, 1}, {6, 4.1}, {8, 0}}));
  // Has to precede Run, so that the places with a large gap are still there for DumpOutput.
  question.KeepSeparation();
  question.Run();
  VekOzmOutput out(VekOzmOutput::Memory), checked(VekOzmOutput::Memory);
  question.DumpOutput(out);
  std::string text;
  out.Get(text);
  EXPECT_NE(text.find("Confusion = FALSE"), std::string::npos) << text;
  // The side from corner 2 to corner 3 ends 0.1 apart. Its gap grows evenly from zero and passes
  // the tolerance of 1e-3 after about a hundredth of the side, near parameter 2.01.
  EXPECT_NE(text.find("Parameters with a large gap:\n  (  2.0"), std::string::npos)
      << text;  // on the way to the corner
  EXPECT_EQ(question.CheckOutput(checked), VekOzmOperator::VekCheckOK);
}

TEST(CurveConfusion, IsRecordedAndCompared) {
  CheckReplay("VekConfusionCrvCrv", [](bool first) {
    Model m;
    // The spline has radius 10: the first run compares equal curves, the other ones that are 0.01,
    // or ten tolerances, apart.
    Question question(m, {m.Circle(first ? 10 : 10.01), 0, 30}, m.RoundSpline(10, 3));
    VekMathSetOfPointsND pairs(2);
    question.FillParamMapping(pairs);
    question.Run();
  });
}

// Hairpins and a copy that lies aside by a little more than the tolerance: in each bend they are too far apart.
TEST(CurveConfusion, SeesAGapInTightBends) {
  const Model m;
  constexpr double kAside = 1.1e-3, kStart = 5.3, kEnd = 16;  // behind a bend, and behind the next one
  // Half a turn of directions is enough, since a shift and its opposite lie along the same line.
  for (int degrees = 0; degrees < 180; degrees += 3) {
    const double aside = degrees * VekPI / 180;
    const VekCurve* hairpins[2];
    for (const int k : {0, 1}) {
      VekMathSetOfPoints poles(4);
      for (int i = 0; i < 4; ++i) {
        // Successive poles lie almost opposite each other on a circle of radius 100, 177.5 degrees
        // apart, so the curve turns back nearly on itself in each bend.
        const double angle = i * VekPI * 70 / 71;
        poles.Set(i, m.At(100 * std::cos(angle) + k * kAside * std::cos(aside),
                          100 * std::sin(angle) + k * kAside * std::sin(aside)));
      }
      hairpins[k] = m.factory->CreateNurbsCurve(MakeKnots(2, {0, 10, 20}), 0, poles, nullptr);
    }
    // The second stretch starts and ends at the places nearest to the ends of the first. The ends
    // then match as well as they can, and the bend has to give the difference away: somewhere in
    // it the curve runs square to the shift, and there the full 1.1e-3 shows.
    double feet[2];
    for (const int k : {0, 1})
      feet[k] = std::unique_ptr<VekDistanceMinPtCrv>(
                    VekCreateDistanceMin(m.factory, m.newest,
                                         hairpins[0]->EvalPoint(hairpins[0]->CreateParam(k ? kEnd : kStart)),
                                         hairpins[1], VekSkillRunNow))
                    ->GetParam()
                    .GetParam();
    Question question(m, {hairpins[0], kStart, kEnd}, {hairpins[1], feet[0], feet[1]});
    question.Run();
    EXPECT_FALSE(question.GetConfusion()) << degrees;
  }
}

TEST(CurveConfusion, SeesANotchInAShortArc) {
  Model m;
  const VekCurve* const line = m.factory->CreateLine(VekMathPoint(), VekMathPoint(100, 0, 0));
  // Depth 0 is the control, a plain copy that must be found the same. The others are 10 and 300
  // times the tolerance of 0.001.
  for (const double depth : {0., 0.01, 0.3}) {
    const VekCurve* const other = Notched{.depth = depth}.MakeLine(m.factory);
    // With a null configuration the older behaviour is tested, and Run has to be called by hand.
    const std::unique_ptr<VekConfusionCrvCrv> op(VekCreateConfusion(m.factory, nullptr, line, other, 0.001,
                                                                    line->GetStartLimit(), line->GetEndLimit(),
                                                                    other->GetStartLimit(), other->GetEndLimit()));
    op->Run();
    EXPECT_EQ(op->GetConfusion(), depth == 0) << depth;
  }
}
