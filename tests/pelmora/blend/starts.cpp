// No fillet between two surfaces is missed, wherever it lies.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "BlendModel.h"
#include "DenseIntersection.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SolveFromRandomPlaces.h"
#include "SplineSurface.h"
#include "VekBallAlongSpine.h"
#include "VekBlendSides.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekConnectComputer.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekFormulaEquation.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlaceSearch.h"
#include "VekSectionCells.h"
#include "VekSectionSearch.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

namespace {

// (t, u, v): a ball stands on a floor at a curve there, and touches a surface.
struct BallOnFloor {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> up = VekMakeTriple<Real>({0, 0, 1}), way = other.P - held.P;
    f[0] = way * (up + other.N), f[1] = way * (up ^ other.N);
  }
};

// (t, u, v): the place of a floor below that of a line. A gap and an end limit the line's x.
struct FootOnFloor {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> way = VekPlaceOnSurface(sides[1], x + 1).P - VekPlaceOnCurve(sides[0], x[0]).P;
    f[0] = way.x[0], f[1] = way.x[1];
  }
  template <class Real>
  void EvalRooms(const Real* x, Real* g) const {
    const Real at = VekPlaceOnCurve(sides[0], x[0]).P.x[0], fromGap = at - Real(12);
    g[0] = fromGap * fromGap - Real(1), g[1] = at - Real(10.5);
    g[2] = g[3] = Real(1);
  }
};

// Where the blends touch one support, a line a piece.
using Lines = std::vector<std::vector<VekMathPoint>>;

Lines GetContacts(VekConnect& blend, int support) {
  constexpr int kSteps = 1000;
  Lines lines;
  for (blend.Beginning(); blend.Next();) {
    lines.emplace_back();
    const VekCurve* const guide = blend.GetPiece()->GetGuide(support);
    for (int k = 0; guide && k <= kSteps; ++k) {
      VekCrvParam at;
      at.SetParam(double(k) / kSteps, guide->GetLimits());
      lines.back().push_back(guide->EvalPoint(at));
    }
  }
  return lines;
}

bool IsOn(const VekMathPoint& point, const std::vector<VekMathPoint>& line) {
  constexpr double kReach = 0.01;
  if (line.empty()) return true;  // it rests
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    const VekMathVector away = point - line[i], chord = line[i + 1] - line[i];
    const double square = chord.SquareNorm(), t = square > 0 ? std::clamp(away * chord / square, 0., 1.) : 0;
    if ((away - chord * t).Norm() < kReach + 0.1 * std::sqrt(square)) return true;
  }
  return false;
}

// The centres of balls on a surface form its offset: where two offsets meet, a ball touches both surfaces. These places
// are found without any solver. Returns their number.
int ExpectAllFillets(unsigned seed, const std::vector<std::string>& kinds) {
  BlendModel model;
  RandomSurfaces random(model.factory, seed, 100);
  VekSurface *surfaces[2], *offsets[2];
  int sides[2];
  for (VekSurface*& surface : surfaces) surface = random.Make(kinds[size_t(random.Integer(0, int(kinds.size()) - 1))]);
  for (int& side : sides) side = random.Integer(0, 1) ? 1 : -1;
  const double radius = random.Number(1, 15);
  SCOPED_TRACE(std::to_string(seed) + ": " + surfaces[0]->IsA() + ", " + surfaces[1]->IsA());
  VekSurLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    limits[i] = surfaces[i]->GetLimits();
    offsets[i] = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                     ->CreateOffsetSurface(sides[i] * radius, surfaces[i], limits[i]);
  }
  VekConstantFilletTool tool(model.newest, radius);
  const std::unique_ptr<VekConnect> blend = model.Create({surfaces[0], sides[0]}, {surfaces[1], sides[1]}, tool);
  blend->Run();
  const Lines lines[2] = {GetContacts(*blend, 0), GetContacts(*blend, 1)};
  int missed = 0, places = 0;
  for (const DenseMeet& meet : FindIntersectionDensely(offsets, limits, 40)) {
    constexpr double kLeastSine = 0.02;  // a fillet has no width where the supports are parallel
    if (meet.sine < kLeastSine) continue;
    ++places;
    VekMathPoint contacts[2];
    for (int i = 0; i < 2; ++i)
      contacts[i] = surfaces[i]->EvalPoint(surfaces[i]->CreateParam(meet.x[2 * i], meet.x[2 * i + 1]));
    bool isKnown = false;
    for (size_t j = 0; j < lines[0].size() && !isKnown; ++j)
      isKnown = IsOn(contacts[0], lines[0][j]) && IsOn(contacts[1], lines[1][j]);
    missed += !isKnown;
  }
  EXPECT_EQ(missed, 0);
  return places;
}

}  // namespace

// Of 50 pairs that have a fillet, four have one that meets no border of a support.
TEST(BlendStarts, MissNoFillet) {
  int places = 0;
  for (unsigned k = 0; k < 250; ++k)
    places += ExpectAllFillets(k, {"plane", "cylinder", "cone", "torus", "sphere", "NURBS"});
  EXPECT_GT(places, 10000);
}

// A ball that rolls across the corner of a patch, from crease to crease, touches no border.
TEST(BlendStarts, MissNoStretchBetweenCreases) {
  int places = 0;
  for (unsigned k = 0; k < 50; ++k) places += ExpectAllFillets(k, {"creased NURBS", "sphere"});
  EXPECT_GT(places, 10000);
}

// Around a hill on a flat roof, far from all borders. The roof goes round its axis in one piece.
TEST(BlendStarts, MissNoRingOnARoof) {
  constexpr double kSlope = 0.02, kReach = 30, kHalf = 12;
  for (const double angle : {0.4, VekPIBY2, 4.}) {
    BlendModel model;
    const double x = kReach * std::cos(angle), y = kReach * std::sin(angle);
    const BlendSupport roof{model.factory->CreateCone(VekMathAxis(), kReach, kSlope, 0, Vek2PI, -25, 30), 1},
        hill{MakeSplineSurface(
                 model.factory,
                 [=](double u, double v) {
                   const double a = kHalf * (2 * u - 1), b = kHalf * (2 * v - 1);
                   return VekMathPoint(x + a, y + b, 14 * std::exp(-(a * a + b * b) / 40) - 5);
                 },
                 2 * kHalf, 2 * kHalf),
             1};
    VekConstantFilletTool tool(model.newest, 1);
    EXPECT_EQ(model.Blend(roof, hill, tool).size(), 1u) << angle;
  }
}

// Where a ball stands on a floor along a line and touches a surface, any place that is found from random ones is among
// those of its value: between waves, round a whole turn, and where an offset folds.
TEST(BlendStarts, AreAllPlacesOfOneValue) {
  BlendModel model;
  VekSurface* const waves = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        return VekMathPoint(100 * u - 50, 100 * v - 50, 3 * std::sin(25 * u) * std::cos(20 * v));
      },
      100, 100);
  const VekMathAxis inclined({0, 0, 0}, {1, 0, 0}, {0, 0.8, 0.6}, {0, -0.6, 0.8});
  VekSurface* const ring = model.factory->CreateTorus(inclined, 30, 0, Vek2PI, 8, 0, Vek2PI);
  VekSurface* const folded = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                 ->CreateOffsetSurface(4, waves, waves->GetLimits());
  const VekBlendSide line(model.factory->CreateLine(VekMathPoint(-40, -30, -15), VekMathPoint(40, 20, -15)));
  for (const VekSurface* const surface : {waves, ring, folded}) {
    const VekBlendSides sides(line, VekBlendSide(surface, -1));
    const BallOnFloor formula{{sides[0], sides[1]}};
    VekFormulaEquation<BallOnFloor> equation(model.newest, surface->GetToleranceObject(), formula);
    VekPlaceSearch search(model.newest, equation, sides, VekMakeBounds(sides, formula), surface->GetToleranceObject());
    double low[3], high[3];
    line.GetCurve()->GetLimits().GetExtremities(low[0], high[0]);
    surface->GetLimits().GetExtremities(low[1], low[2], high[1], high[2]);
    VekMathIntervalND domain(3);
    for (int k = 0; k < 3; ++k) domain.SetInterval(k, {low[k], high[k]});
    const std::vector<std::vector<double>> places =
        SolveFromRandomPlaces({{low[0], high[0]}, {low[1], high[1]}, {low[2], high[2]}}, 150,
                              [&](const double* x, double* f) { return formula(x, f), true; });
    EXPECT_GT(places.size(), 10u);
    for (const std::vector<double>& x : places) {
      // Where the surface faces the floor any place of the line meets the conditions.
      if (std::fabs(sides[1].EvalNormal(&x[1]).GetZ()) > 1 - 1e-6) continue;
      for (const int unknown : {0, 1}) {
        VekMathSetOfPointsND found(3);
        EXPECT_TRUE(search.Find(unknown, {x[size_t(unknown)]}, domain, found));
        EXPECT_TRUE(found.IsContaining(x.data(), 1e-4))
            << surface->IsA() << ": " << x[0] << ", " << x[1] << ", " << x[2];
      }
    }
  }
}

// Of two short stretches of one solution both are found, also where a single cell holds them and the gap between them.
TEST(BlendStarts, AreOnBothSidesOfAGap) {
  BlendModel model;
  const VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  const VekBlendSides sides(VekBlendSide(model.factory->CreateLine(VekMathPoint(-40, 3, 5), VekMathPoint(40, 3, 5))),
                            VekBlendSide(floor, 1));
  const FootOnFloor formula{{sides[0], sides[1]}};
  VekFormulaEquation<FootOnFloor> equation(model.newest, floor->GetToleranceObject(), formula);
  const VekBoundConditions bound = VekMakeBounds(sides, formula);
  VekPlaceSearch search(model.newest, equation, sides, bound, floor->GetToleranceObject());
  VekMathIntervalND domain(3);
  domain.SetInterval(0, {0, 80}), domain.SetInterval(1, {-50, 50}), domain.SetInterval(2, {-50, 50});
  VekMathSetOfPointsND found(3);
  ASSERT_TRUE(search.FindAll(bound, domain, found));
  int before = 0, behind = 0;
  for (int k = 0; k < found.GetNumberOfPoints(); ++k)
    before += found[k][1] > 10.5 && found[k][1]<11, behind += found[k][1]> 13;
  EXPECT_GT(before, 0);
  EXPECT_GT(behind, 0);
}

// Where one rule fades into another one, stairs would send the places of a rolling ball to and fro.
TEST(SectionShares, RiseEvenlyBetweenEvenValues) {
  const VekSectionShares shares{{1, 0, 0, 0.25, 0.5, 0.75, 1, 1}, -2, 0.5};
  for (double k = 3; k <= 5; k += 0.125) EXPECT_NEAR(shares.Eval(-2 + 0.5 * k), 0.25 * (k - 2), 1e-12) << k;
  for (double k = -1; k <= 8; k += 0.125) {
    const VekMathInterval range = shares.GetRange(-2 + 0.5 * k, -2 + 0.5 * k);
    EXPECT_GE(shares.Eval(-2 + 0.5 * k), range.GetMin()) << k;
    EXPECT_LE(shares.Eval(-2 + 0.5 * k), range.GetMax()) << k;
  }
}

// The same between two surfaces, for balls whose size and place depend on a spine: also where it bends away from them,
// and where both surfaces fold.
TEST(BlendStarts, AreAllPlacesOfVaryingBallsOfOneValue) {
  BlendModel model;
  const auto makeFolded = [&](double slope) {
    VekSurface* const waves = MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          return VekMathPoint(30 * u - 15, 30 * v - 15, slope * (30 * v - 15) + 3 * std::sin(11 * u) * std::cos(9 * v));
        },
        30, 30);
    return VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
        ->CreateOffsetSurface(4, waves, waves->GetLimits());
  };
  VekSurface* const surfaces[] = {makeFolded(0), makeFolded(1.5)};
  const VekBlendSide spine(model.factory->CreateCircle(
      200, VekMathPlane(VekMathPoint(0, 200, 0), VekMathVector(0, -1, 0), VekMathVector(1, 0, 0)), -0.075, 0.075));
  const double radius[] = {4, 0.02, 0.002};
  const VekMathPolynomX size(2, radius);
  VekBlendSides sides({surfaces[0], 1}, {surfaces[1], -1});
  sides.Add(spine);
  const VekTolerance& tolerance = surfaces[0]->GetToleranceObject();
  VekMathIntervalND domain(5);
  for (int k = 0; k < 4; ++k) domain.SetInterval(k, {0, 30});
  domain.SetInterval(4, {-15, 15});
  const struct {
    bool isInNormalPlane;
    VekSectionShares shares;
  } cases[] = {{false, {}}, {false, {{1, 1, 0.5, 0, 0, 0.7, 1}, -15, 5}}, {true, {}}};
  int searches = 0, left = 0;  // `left`: to another search, where places are hardly isolated
  for (const auto& c : cases) {
    const VekBallAlongSpine ball{{sides[0], sides[1]}, sides[2], &size, 1, false, c.isInNormalPlane, c.shares};
    VekFormulaEquation<VekBallAlongSpine> equation(model.newest, tolerance, ball);
    VekPlaceSearch search(model.newest, equation, sides, VekMakeBounds(sides, ball), tolerance);
    const std::vector<std::vector<double>> places =
        SolveFromRandomPlaces({{0, 30}, {0, 30}, {0, 30}, {0, 30}, {-15, 15}}, 80,
                              [&](const double* x, double* f) { return ball(x, f), true; });
    for (const std::vector<double>& x : places)
      for (const int unknown : {0, 4}) {
        VekMathSetOfPointsND found(5);
        ++searches;
        if (!search.Find(unknown, {x[size_t(unknown)]}, domain, found))
          ++left;
        else
          EXPECT_TRUE(found.IsContaining(x.data(), 1e-4))
              << c.isInNormalPlane << ", " << c.shares.values.size() << ": " << x[0] << ", " << x[1] << ", " << x[4];
      }
  }
  EXPECT_GT(searches, 50);
  EXPECT_LT(left, 0.05 * searches);
}

// A contact that leaves a face nearly along its border may come back there.
TEST(BlendStarts, AreFoundWhereContactsComeBack) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  VekSurface* const hill = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u, y = 120 * v - 60;
        return VekMathPoint(x, y, 0.9 * y + 6 * std::sin(0.05 * x + 0.02 * y) + 0.002 * y * y);
      },
      100, 120);
  VekChordalFilletTool chord(model.newest, 5);
  VekChamferTool distances(model.newest, 5, 4.5, VekChamferD1D2ToolType),
      angle(model.newest, 5, 0.35, VekChamferD1A1ToolType);
  const struct {
    VekConnectTool* tool;
    double limits[4];  // of the hill
  } cases[] = {
      {&chord, {23, 51.58, 72.5, 54.64}}, {&distances, {24.4, 49.91, 51.6, 53.61}}, {&angle, {0, 49.66, 48.6, 52.9}}};
  for (const auto& c : cases) {
    const std::unique_ptr<VekConnect> blend = model.Create({floor, -1}, {hill, -1}, *c.tool);
    blend->SetSupportLimits(
        1, VekSurLimits(c.limits[0], c.limits[1], c.limits[2], c.limits[3], hill->GetParamReference()));
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 2) << c.tool->GetType();
  }
}

// Behind the border of the floor the ring soon ends.
TEST(BlendStarts, AreFoundOnBothSidesOfAPlaceBeyondABorder) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 42, 100);
  VekSurface* const ring = model.factory->CreateTorus(VekMathAxis(), 30, -1.5, 0.08, 10, 0, Vek2PI);
  VekChordalFilletTool chord(model.newest, 3);
  const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {ring, 1}, chord);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 3);  // one inside the ring, two outside
}

// A start moves to where the ball touches a curve on a support, and the blend begins there.
TEST(BlendStarts, MoveOntoCurves) {
  BlendModel model;
  VekSurface* const surfaces[2] = {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -100, 150, 100),
                                   MakeSplineSurface(
                                       model.factory,
                                       [](double u, double v) {
                                         const double x = 100 * u, y = 120 * v - 60;
                                         return VekMathPoint(x, y, 0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y));
                                       },
                                       100, 120)};
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekConnect> blend = model.Create({surfaces[0], 1}, {surfaces[1], 1}, tool);
  const VekMathSetOfPointsND none(4);
  blend->SetStartingPoints(&none, VekIntersectionSignUnknown, false);
  blend->Run();
  ASSERT_EQ(blend->GetNumberOfResults(), 1);
  blend->Beginning(), blend->Next();
  double start[14], end[14];
  blend->GetPiece()->GetEndPoints(start, end);
  const Lines lines[2] = {GetContacts(*blend, 0), GetContacts(*blend, 1)};
  for (const int support : {0, 1}) {
    SCOPED_TRACE(support);
    const VekSurface& surface = *surfaces[support];
    const bool alongU = support == 1;
    const VekMathPoint& inside = lines[support][0][400];
    VekSurParam at, ends[2];
    ASSERT_TRUE(surface.InvertPoint(inside, at));
    for (int k = 0; k < 2; ++k)  // slantwise across the contact
      ends[k] =
          surface.CreateParam(at.GetParamU() + (2 * k - 1) * 5, at.GetParamV() + (2 * k - 1) * (alongU ? 20 : 30));
    VekPLine* const line = model.factory->CreatePLine(ends[0], ends[1], surfaces[support]);
    const auto report = [&](double* x, double& param, bool isShort = false, bool deforms = false) {
      unsigned char unmoved = 0;
      VekCrvLimits limits = line->GetLimits();
      if (isShort) limits = VekCrvLimits(limits.GetLowParam(), limits.GetLowParam() + 1, limits.GetReference());
      const std::unique_ptr<VekConnect> other = model.Create({surfaces[0], 1}, {surfaces[1], 1}, tool);
      other->SetG1TrackDeformation(deforms);
      const bool isFound = other->ReportInit(line, support, x, param, unmoved, &limits);
      other->Run();
      EXPECT_EQ(other->GetNumberOfResults(), 1);
      return isFound ? 1 + unmoved : 0;
    };
    double x[4], param = line->GetLimits().GetLowParam();
    for (int k = 0; k < 4; ++k) x[k] = 0.5 * (start[k] + end[k]);
    EXPECT_EQ(report(x, param, true), 0);
    // Where contacts shall run on in those of the next blends, the caller knows better where this one crosses the line.
    double shared[4];
    std::copy_n(x, 4, shared);
    const double begin = param;
    ASSERT_EQ(report(shared, param, false, true), 1);
    param = begin;
    const double own[2] = {x[2 * support], x[2 * support + 1]};
    ASSERT_EQ(report(x, param), 1);
    for (int k = 0; k < 4; ++k) EXPECT_EQ(shared[k], k / 2 == support ? own[k % 2] : x[k]);
    const VekMathPoint contacts[2] = {surfaces[0]->EvalPoint(surfaces[0]->CreateParam(x[0], x[1])),
                                      surfaces[1]->EvalPoint(surfaces[1]->CreateParam(x[2], x[3]))};
    EXPECT_LT(contacts[support].DistanceTo(inside), 1e-3);
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(IsOn(contacts[i], lines[i][0]));
    EXPECT_EQ(report(x, param), 2);
    CheckReplay("VekConnectReportInitSurSur", [&](bool isFirst) {
      double from[4], place = param + (isFirst ? 1 : 0);
      std::copy_n(x, 4, from);
      from[2 * support] += isFirst ? 0 : 2;
      report(from, place, !isFirst);
    });
  }
}

// The ball rolls round a boss. It is moved onto a ray on the floor, also behind the seam of the boss.
TEST(BlendStarts, MoveOverSeams) {
  constexpr double kRadius = 2, kBoss = 10, kFar = kBoss + kRadius;
  BlendModel model;
  VekSurface *const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50),
                    *const boss = model.factory->CreateCylinder(VekMathAxis(), kBoss, -20, 20, 0, Vek2PI);
  VekConstantFilletTool tool(model.newest, kRadius);
  for (const auto& [from, to] : {std::pair{0.1, -0.05}, {-0.1, 0.05}, {0.2, 0.1}}) {
    const auto getPlace = [](double angle, double far, double height = 0) {
      return VekMathPoint(far * std::cos(angle), far * std::sin(angle), height);
    };
    VekSurParam ends[2], contacts[2];
    ASSERT_TRUE(floor->InvertPoint(getPlace(to, kBoss), ends[0]) && floor->InvertPoint(getPlace(to, 30), ends[1]));
    ASSERT_TRUE(floor->InvertPoint(getPlace(from, kFar), contacts[0]) &&
                boss->InvertPoint(getPlace(from, kBoss, kRadius), contacts[1]));
    VekCurve* const ray = model.factory->CreatePLine(ends[0], ends[1], floor);
    double x[4], place = ray->GetLimits().GetLowParam();
    for (int i = 0; i < 2; ++i) contacts[i].GetParams(x[2 * i], x[2 * i + 1]);
    unsigned char unmoved;
    const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {boss, 1}, tool);
    blend->SetG1TrackDeformation(false);
    ASSERT_TRUE(blend->ReportInit(ray, 0, x, place, unmoved, nullptr)) << to;
    EXPECT_LT(floor->EvalPoint(floor->CreateParam(x[0], x[1])).DistanceTo(getPlace(to, kFar)), 1e-3);
    EXPECT_LT(boss->EvalPoint(boss->CreateParam(x[2], x[3])).DistanceTo(getPlace(to, kBoss, kRadius)), 1e-3);
  }
}

// The contact runs along a straight line, which a circle touches but for a hair.
TEST(BlendStarts, MayGrazeACurve) {
  constexpr double kRadius = 5;
  BlendModel model;
  VekSurface *const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -100, 150, 100),
                    *const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50);
  VekConstantFilletTool tool(model.newest, kRadius);
  for (const double miss : {-1e-6, 0., 1e-6, 0.01}) {
    SCOPED_TRACE(miss);
    VekCurve* const circle =
        model.factory->CreatePCircle(10, floor->CreateParam(50, kRadius + 10 + miss), -3, 0, floor);
    VekCrvParam start;
    start.SetParam(0.5, circle->GetLimits());
    double x[4] = {50, kRadius, 50, kRadius}, place = start.GetParam();
    unsigned char unmoved;
    const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {wall, -1}, tool);
    EXPECT_EQ(blend->ReportInit(circle, 0, x, place, unmoved, nullptr), miss < 0.001);
  }
}

// The given place is the pole of a sphere that lies on its side, where no march can begin. Another ball fits below.
TEST(BlendStarts, MayStandOnAPole) {
  constexpr double kRadius = 4, kSphere = 30;
  BlendModel model;
  VekSurface* const floor =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -100, -100, 100, 100);
  const double reach = std::sqrt(kSphere * kSphere + 2 * kSphere * kRadius);  // of the ball, along the floor
  const VekMathVector toContact(reach / (kSphere + kRadius), 0, kRadius / (kSphere + kRadius)), across(0, 1, 0);
  VekSurface* const sphere =
      model.factory->CreateSphere(VekMathAxis(VekMathPoint(), across, toContact ^ across, toContact), kSphere);
  VekSurParam contacts[2];
  ASSERT_TRUE(floor->InvertPoint(VekMathPoint(reach, 0, 0), contacts[0]));
  ASSERT_TRUE(sphere->InvertPoint(VekMathPoint() + toContact * kSphere, contacts[1]));
  double x[4];
  for (int i = 0; i < 2; ++i) contacts[i].GetParams(x[2 * i], x[2 * i + 1]);
  VekMathSetOfPointsND start(4);
  start.AddPoint(x);
  VekConstantFilletTool tool(model.newest, kRadius);
  const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {sphere, 1}, tool);
  blend->SetStartingPoints(&start, VekIntersectionSignUnset, false);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 1);
}

// In a bend of two pipes hardly wider than itself the ball has no way to go: its start stands for any place.
TEST(BlendStarts, StayWhereTheBallIsBlocked) {
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  constexpr double kRound = 6.28318530717958648;
  for (const double width : {20.05, 24.}) {
    SCOPED_TRACE(width);
    BlendModel model;
    VekSurface* const pipes[2] = {model.factory->CreateCylinder(VekMathAxis({}, x, y, z), width, -50, 50, 0, kRound),
                                  model.factory->CreateCylinder(VekMathAxis({}, y, z, x), width, -50, 50, 0, kRound)};
    VekConstantFilletTool tool(model.newest, 20);
    const std::unique_ptr<VekConnect> blend = model.Create({pipes[0], -1}, {pipes[1], -1}, tool);
    VekConnectComputer* const computer = blend->CreateComputer();
    computer->Run();
    ASSERT_GT(computer->GetNumberOfResults(), 0);
    computer->Beginning(), computer->Next();
    double start[4], param = 0;
    computer->GetResult().points->GetPoint(0, start);
    VekPLine* const farAway =
        model.factory->CreatePLine(pipes[0]->CreateParam(1, 45), pipes[0]->CreateParam(9, 45), pipes[0]);
    unsigned char unmoved = 0;
    EXPECT_EQ(blend->ReportInit(farAway, 0, start, param, unmoved, nullptr), width < 21);
  }
}

// The borders of both supports are searched one after the other, or side by side when the level asks for it.
TEST(BlendStarts, AreTheSameInThreads) {
  VekSoftwareConfiguration* const threaded = VekCreateSoftwareConfiguration();
  VekSetOzmLevel(threaded, 32000);
  int found = 0;
  for (unsigned k = 0; k < 40; ++k) {
    SCOPED_TRACE(k);
    BlendModel model;
    RandomSurfaces random(model.factory, k, 100);
    VekSurface* const surfaces[2] = {random.Make("NURBS"), random.Make("NURBS")};
    std::vector<double> rows[2];
    for (const bool inThreads : {false, true}) {
      VekConstantFilletTool tool(model.newest, 5);
      const std::unique_ptr<VekConnect> blend = model.Create({surfaces[0], 1}, {surfaces[1], 1}, tool);
      if (inThreads) blend->SetSoftwareConfiguration(threaded);
      blend->Run();
      found += blend->GetNumberOfInits();
      for (blend->Beginning(); blend->Next();) {
        double ends[2][14];
        blend->GetPiece()->GetEndPoints(ends[0], ends[1]);
        for (const auto& end : ends) rows[inThreads].insert(rows[inThreads].end(), std::begin(end), std::end(end));
      }
    }
    EXPECT_EQ(rows[0], rows[1]);
  }
  EXPECT_GT(found, 40);
  VekSoftwareConfigurationRelease(threaded, nullptr);
}

// Each of many hills reaches through a level plane: none is left for another search, and where a solver finds nothing
// at first, there is time to insist.
TEST(BlendStarts, AreLookedForOnEachOfManyPatches) {
  BlendModel model;
  constexpr int kHills = 40, kSteps = 8 * kHills;
  constexpr double kSize = 10 * kHills;
  const auto hills = [](double u, double v) {
    const auto wave = [](double t) { return 1 - std::cos(Vek2PI * kHills * t); };
    return VekMathPoint(kSize * u, kSize * v, wave(u) * wave(v) - 2);
  };
  const VekBlendSide sides[2] = {VekBlendSide(MakeSplineSurface(model.factory, hills, kSize, kSize, kSteps, kSteps), 1),
                                 VekBlendSide(model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, kSize, kSize), 1)};
  VekMathIntervalND domain(4);
  for (int k = 0; k < 4; ++k) domain.SetInterval(k, {0, kSize});
  constexpr int kPatience = 1 << 30;
  int places[2] = {0, 0};
  for (const bool insists : {false, true}) {
    VekSectionSearch search(
        sides, {domain}, 1, [](const VekSectionCells& cells) { return cells.CanMeetOnChord(1, 1); }, kPatience);
    for (double x[4]; search.Next(x);)
      if (++places[insists] == 1 && insists) search.CutFurther();
    EXPECT_FALSE(search.IsExhausted());
  }
  EXPECT_GE(places[0], kHills * kHills);
  EXPECT_GT(places[1], places[0]);
}
