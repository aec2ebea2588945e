// Pipes, rings, balls and cones as other programs write them: rational, with few decimals. They meet as what they are.

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <vector>

#include "ImportedShapes.h"
#include "MakeKnots.h"
#include "RoundedCopy.h"
#include "TestModel.h"
#include "VekCircle.h"
#include "VekCutterMap.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathNurbsBipar.h"
#include "VekMathPlane.h"
#include "VekMathTransformation.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsShape.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/mass/VekMassProperties1D.h"

namespace {

struct Meeting {
  double length = 0;
  long loose = 0;  // ends that meet no other one
};

double GetLength(VekEdgeCurve* edge) {
  return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(edge))->GetLength();
}

Meeting Intersect(const TestModel& m, VekSurface* first, VekSurface* second) {
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, first, second, VekSkillRunNow));
  Meeting meeting;
  std::map<int, int> ends;
  while (op->NextCurve()) {
    meeting.length += GetLength(op->GetEdgeCurve());
    int start, end;
    op->GetStartingPointsIndex(start, end);
    ++ends[start], ++ends[end];
  }
  meeting.loose = std::ranges::count(ends, 1, &std::pair<const int, int>::second);
  return meeting;
}

VekSurface* Offset(const TestModel& m, VekSurface* surface, double distance) {
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(m.factory)->CreateOffsetSurface(distance, surface,
                                                                                              surface->GetLimits());
}

TEST(ImportedShapes, TouchInOneCircle) {
  const struct {
    const char* name;
    ImportedProfile first, second;
    double radius;
  } cases[] = {
      {"ring around a shell", MakePipe(50, -80, 90), MakeRing(60, 10), 50},
      {"ball in a pipe", MakePipe(50, -80, 90), MakeBall(0, 50), 50},
      {"ball in a funnel", MakeCone(10, 90, 10 - 50 / std::sqrt(0.5), 90 - 50 / std::sqrt(0.5)), MakeBall(0, 50),
       50 * std::sqrt(0.5)},
      {"ball in a ring", MakeRing(40, 10), MakeBall(40, 10), 10},
  };
  const TestModel m;
  for (const auto& [name, first, second, radius] : cases)
    for (int turn = 0; turn < 16; ++turn) {
      SCOPED_TRACE(testing::Message() << name << ", turn " << turn);
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      const double unit = turn < 8 ? 1e-4 : 1e-3;
      VekSurface* const surfaces[] = {Import(m.factory, place, first, unit, turn & 1),
                                      Import(m.factory, place, second, unit, turn & 2)};
      EXPECT_NEAR(Intersect(m, surfaces[turn % 2], surfaces[1 - turn % 2]).length, Vek2PI * radius, 0.01);
    }
}

// Their edges are not measured again: they are told how far both surfaces are apart.
TEST(ImportedShapes, KnowTheGapOfTheirEdges) {
  const struct {
    const char* name;
    ImportedProfile first, second;
    double length;
  } cases[] = {
      {"dome on a pipe", MakePipe(10, 0, 90), MakeBall(0, 50), Vek2PI * 10},
      {"ring around a pipe", MakePipe(10, -50, 50), MakeRing(15, 5), Vek2PI * 10},
      {"balls side by side", MakeBall(0, 13, 5), MakeBall(0, 13, -5), Vek2PI * 12},
  };
  const TestModel m;
  for (const auto& [name, first, second, length] : cases)
    for (const double unit : {1e-4, 1e-3}) {
      SCOPED_TRACE(testing::Message() << name << " in units of " << unit);
      const VekMathTransformation place(1, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3))),
          turned(0.5, VekMathLine(VekMathPoint(), VekMathVector(0, 0, 1)));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, Import(m.factory, place, first, unit),
                                Import(m.factory, place * turned, second, unit), VekSkillRunNow));
      double sum = 0;
      while (op->NextCurve()) {
        VekEdgeCurve* const edge = op->GetEdgeCurve();
        const double told = edge->GetMaxGap();
        EXPECT_NEAR(told, edge->ComputeMaxGap(), 0.05 * m.factory->GetResolution());
        sum += GetLength(edge);
      }
      EXPECT_NEAR(sum, length, 0.01);
    }
}

// Blends and parallels follow their edges, and fail where these bend too sharply.
TEST(ImportedShapes, MeetInEdgesThatBendEvenly) {
  const struct {
    const char* name;
    ImportedProfile first, second;
    double radius;
  } cases[] = {
      {"chamfer on a shaft", MakePipe(17, -40, 40), MakeCone(12, 24, -5, 7), 17},
      {"race of a bearing", MakePipe(22, -15, 15), MakeRing(25, 6), 22},
      {"dome on a pipe", MakePipe(10, 0, 90), MakeBall(0, 50), 10},
  };
  const TestModel m;
  for (const auto& [name, first, second, radius] : cases)
    for (int turn = 0; turn < 8; ++turn) {
      SCOPED_TRACE(testing::Message() << name << ", turn " << turn);
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, Import(m.factory, place, first), Import(m.factory, place, second), VekSkillRunNow));
      while (op->NextCurve()) {
        const VekEdgeCurve* const edge = op->GetEdgeCurve();
        const std::unique_ptr<VekMaxCurveCurvature> bend(
            VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
        bend->Run();
        EXPECT_NEAR(bend->GetMaxCurvature() * radius, 1, 0.01);
        EXPECT_LT(edge->GetNumberOfArcs(), 50);
      }
    }
}

// A dent in a single patch that typing doesn't explain is enough, also where it only leads the parameters astray.
TEST(ImportedShapes, AreKnownUntilOnePatchLeavesThem) {
  ImportedProfile fromTop = MakeRing(40, 10);  // half of its section leads down along the axis, the other half up
  std::rotate(fromTop.points.begin(), fromTop.points.begin() + 2, fromTop.points.end() - 1);
  fromTop.points.back() = fromTop.points.front();
  const struct {
    VekNurbsShape::Kind kind;
    ImportedProfile profile;
  } cases[] = {{VekNurbsShape::Cylinder, MakePipe(50, -80, 90)},
               {VekNurbsShape::Cone, MakeCone(0, 90, 0, 70)},
               {VekNurbsShape::Ball, MakeBall(0, 50)},
               {VekNurbsShape::Ring, MakeRing(40, 10)},
               {VekNurbsShape::Ring, fromTop}};
  const TestModel m;
  const VekMathTransformation place(2, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
  for (const auto& [kind, profile] : cases)
    for (const bool turnsAlongV : {false, true})
      for (const auto& [unit, dent] : {std::pair(1e-3, 5e-3), std::pair(1e-4, 2e-3)}) {
        SCOPED_TRACE(testing::Message() << "kind " << kind << ", turned along " << (turnsAlongV ? "v" : "u")
                                        << ", in units of " << unit);
        VekNurbsSurface* const surface = Import(m.factory, place, profile, unit, turnsAlongV);
        const VekNurbsBiparData typed = surface->GetDefinition();
        const auto shape = VekNurbsShape::FindMeant(*surface);
        ASSERT_TRUE(shape);
        EXPECT_EQ(shape->kind, kind);
        EXPECT_EQ(VekNurbsShape::Find(*surface, m.factory->GetResolution()) != nullptr, unit < 1e-3);
        for (size_t i = 0; i < typed.points.size(); ++i) {
          VekNurbsBiparData dented = typed;
          dented.points[i] += dent;
          surface->SetDefinition(dented);
          EXPECT_FALSE(VekNurbsShape::Find(*surface, m.factory->GetResolution())) << "coordinate " << i;
          EXPECT_FALSE(VekNurbsShape::FindMeant(*surface)) << "coordinate " << i;
        }
      }
}

// Polynomials with many digits that other programs have only brought near to a circle are no free forms.
TEST(ImportedShapes, ApproximatedBallsTouchTheirPipe) {
  constexpr double kRadius = 30, kUnit = 1e-6;
  const TestModel m, coarse(3);
  for (int turn = 0; turn < 4; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0);
    const VekMathAxis axis(place * VekMathPoint(0, 0, 0), x, y, x ^ y);
    const auto approximate = [&](VekSurface* exact) {
      VekNurbsSurface* const copy = Import(m.factory, place, MakePipe(kRadius, 0, 1));
      copy->SetDefinition(static_cast<VekNurbsSurface*>(MakeRoundedCopy(exact, kUnit))->GetDefinition());
      return copy;
    };
    const Meeting meeting =
        Intersect(m, approximate(coarse.factory->CreateSphere(axis, kRadius, 0, Vek2PI, -VekPIBY2, VekPIBY2)),
                  approximate(coarse.factory->CreateCylinder(axis, kRadius, -50, 60, 0, Vek2PI)));
    EXPECT_NEAR(meeting.length, Vek2PI * kRadius, 0.01) << turn;
    EXPECT_EQ(meeting.loose, 0) << turn;
  }
}

// Inwards and outwards, also those of offsets: the shape has their size, and tells the parameters of their places.
TEST(ImportedShapes, AreKnownByTheirOffsets) {
  const TestModel m;
  const VekMathTransformation place(2, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
  std::vector<VekSurface*> surfaces;
  for (const ImportedProfile& profile :
       {MakePipe(50, -80, 90), MakeCone(20, 90, 0, 70), MakeBall(0, 50), MakeRing(40, 10)})
    surfaces.push_back(Import(m.factory, place, profile));
  VekMathGridOfPoints corners(2, 2);
  for (const int i : {0, 1})
    for (const int j : {0, 1}) corners(i, j) = place * VekMathPoint(40 * i + 7 * j, 30 * j, 0);
  surfaces.push_back(m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, 1}), 0, corners, nullptr));
  const double resolution = m.factory->GetResolution();
  for (VekSurface* const surface : surfaces)
    for (const double distance : {-4., 4.}) {
      SCOPED_TRACE(testing::Message() << "surface " << surfaces.size() << " by " << distance);
      VekSurface* const half = Offset(m, surface, distance / 2);
      const VekSurface* const offset = Offset(m, half, distance / 2);
      const auto shape = VekNurbsShape::Find(*offset->GetBasicSurface(), resolution);
      ASSERT_TRUE(shape);
      const VekCutterMap map(*offset, shape.get());
      for (const double u : {0.1, 0.8})
        for (const double v : {0.1, 0.8}) {
          const VekMathPoint at = offset->EvalPoint(offset->CreateParam(u, v));
          const auto [ownU, ownV] = map.GetParams(at);
          EXPECT_LT(offset->EvalPoint(offset->CreateParam(ownU, ownV)).DistanceTo(at), resolution);
          EXPECT_LT(std::abs(shape->GetDistance(at)), 0.2 * resolution);
        }
    }
}

// The inner skins of two equal tubes cross in two ellipses. Rounding would let the lines turn where these cross.
TEST(ImportedShapes, SkinsOfEqualTubesMeetInEllipses) {
  constexpr double kQuarter = 43.93228;  // of an ellipse with half axes of 23 and 23 √2
  const TestModel m;
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathLine axis(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3));
    const VekMathTransformation place(turn, axis),
        lying = place * VekMathTransformation(VekPIBY2, VekMathLine(VekMathPoint(), VekMathVector(0, 1, 0)));
    VekSurface* skins[2];
    for (const int i : {0, 1}) {
      VekSurface* const tube = Import(m.factory, i == 0 ? place : lying, MakePipe(25, -60, 60));
      skins[i] = Offset(m, tube, -2);
    }
    const Meeting meeting = Intersect(m, skins[0], skins[1]);
    EXPECT_NEAR(meeting.length, 8 * kQuarter, 0.01) << turn;
    EXPECT_EQ(meeting.loose, 0) << turn;
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, skins[0], skins[1], VekSkillRunNow));
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const std::unique_ptr<VekMaxCurveCurvature> bend(
          VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
      bend->Run();
      EXPECT_LT(bend->GetMaxCurvature(), 1.1 * std::sqrt(2) / 23) << turn;
    }
  }
}

// In one place, as exact ones are, though rounding lets the line dip into them. On a seam this place is told twice.
TEST(ImportedShapes, AreTouchedByLines) {
  const struct {
    const char* name;
    ImportedProfile profile;
    VekMathPoint at;
    VekMathVector way;
  } cases[] = {{"pipe",
                MakePipe(26, -20, 20),
                {26 * std::cos(0.4), 26 * std::sin(0.4), 0},
                {-26 * std::sin(0.4), 26 * std::cos(0.4), 9}},
               {"seam of a pipe", MakePipe(26, -20, 20), {26, 0, 0}, {0, 1, 0}},
               {"ball", MakeBall(0, 30), {18, 0, 24}, {24, 15, -18}},
               {"tip of a cone", MakeCone(0, 18, 0, 18), {0, 0, 0}, {1, 1, 1}},
               {"tip in the plane of the seam", MakeCone(0, 18, 0, 18), {0, 0, 0}, {2, 0, 1}}};
  const TestModel m;
  for (const auto& [name, profile, at, way] : cases)
    for (int turn = 0; turn < 8; ++turn)
      for (const double unit : {1e-3, 1e-4, 1e-6}) {
        const VekMathTransformation place(turn * VekPI / 12,
                                          VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(0, 0, 1)));
        VekCurve* const line = m.factory->CreateLine(place * (at - way * 2), place * (at + way * 2));
        const std::unique_ptr<VekIntersectionCrvSur> op(
            VekCreateIntersection(m.factory, m.newest, line, Import(m.factory, place, profile, unit), VekSkillRunNow));
        std::vector<double> found;
        while (op->NextPoint())
          if (const double w = op->GetCurveParam().GetParam(); found.empty() || w - found.back() > 2e-3)
            found.push_back(w);
        EXPECT_EQ(found.size(), 1) << name << ", turn " << turn << ", " << unit;
        EXPECT_EQ(op->GetNumberOfCurves(), 0) << name << ", turn " << turn << ", " << unit;
      }
}

// A line along the axis just misses both poles by rounding. Beside a pole a search may take the place for one of the
// other side of the seam, and that for known.
TEST(ImportedShapes, ArePiercedThroughBothPoles) {
  const TestModel m;
  const std::pair<double, int> cases[] = {{1e-3, 263}, {1e-3, 724}, {1e-4, 1320}, {1e-4, 4831}, {1e-5, 788}};
  for (const auto& [unit, turn] : cases) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekMathPoint ends[] = {place * VekMathPoint(0, 0, -70), place * VekMathPoint(0, 0, 70)};
    for (VekMathPoint& end : ends)
      for (int k = 0; k < 3; ++k) end[k] = std::round(end[k] / unit) * unit;
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, m.factory->CreateLine(ends[0], ends[1]),
                              Import(m.factory, place, MakeBall(0, 20), unit), VekSkillRunNow));
    bool isPierced[2] = {false, false};
    while (op->NextPoint()) isPierced[op->GetCurveParam().GetParam() > 70] = true;
    EXPECT_TRUE(isPierced[0] && isPierced[1]) << unit << ", turn " << turn;
  }
}

// A circle on half a pipe lies on it in one stretch, though rounding lets it dip and leave again and again.
TEST(ImportedShapes, HoldStretchesOfCircles) {
  const TestModel m;
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekSurface* const pipe = Import(m.factory, place, MakePipe(6, -20, 20), 1e-3);
    VekCurve* const circle = m.factory->CreateCircle(
        6, VekMathPlane(place * VekMathPoint(), place * VekMathVector(1, 0, 0), place * VekMathVector(0, 1, 0)));
    const std::unique_ptr<VekIntersectionCrvSur> op(
        VekCreateIntersection(m.factory, m.newest, circle, pipe, VekSkillUnrun));
    op->SetSurfaceLimits(VekSurLimits(0.5, 0, 2.5, 1, pipe->GetParamReference()));
    op->Run();
    double length = 0;
    while (op->NextCurve()) length += GetLength(op->GetEdgeCurve());
    EXPECT_NEAR(length, 6 * VekPI, 0.1) << turn;
  }
}

// Three decimals leave kinks between the arcs of a small pin. They are no creases, at which edges end.
TEST(ImportedShapes, KinksOfRoundingCutNoEdge) {
  const TestModel m;
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekSurface* const pin = Import(m.factory, place, MakePipe(1.5, -5, 5), 1e-3);
    VekSurface* const face = m.factory->CreatePlane(place * VekMathPoint(0, 0, 1), place * VekMathPoint(1, 0, 1.2),
                                                    place * VekMathPoint(0, 1, 1));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, face, pin, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 1) << turn;
  }
}

// Nor do the knots that others insert in the flat walls of a beam.
TEST(ImportedShapes, SuperfluousKnotsCutNoEdge) {
  const TestModel m;
  constexpr double kPlaces[][2] = {
      {0, 0}, {20, 0}, {40, 0}, {40, 20}, {40, 40}};  // of a folded sheet, seen from its end
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const auto write = [](double x) { return std::round(1e5 * x) / 1e5; };
    VekMathGridOfPoints corners(5, 3);
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 3; ++j) {
        const VekMathPoint at = place * VekMathPoint(kPlaces[i][0], 50 * j, kPlaces[i][1]);
        corners(i, j) = VekMathPoint(write(at.GetX()), write(at.GetY()), write(at.GetZ()));
      }
    VekSurface* const beam =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 1, 2, 3, 4}), MakeKnots(1, {0, 1, 2}), 0, corners, nullptr);
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0);
    VekSurface* const tube =
        m.factory->CreateCylinder(VekMathAxis(place * VekMathPoint(22, 53, 0), x, y, x ^ y), 10, -20, 20, 0, Vek2PI);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, beam, tube, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 1) << turn;
  }
}

// A branch as thick as its run begins on the axis of that: there two lines cross on its border. Rounding makes them
// miss each other. A leg as thick as its elbow touches that in one circle, though for a long way it hardly leaves it.
TEST(ImportedShapes, MeetOthersOfTheirSize) {
  const TestModel m;
  constexpr double kRadius = 45, kLength = 300;
  for (int turn = 0; turn < 16; ++turn) {
    const VekMathTransformation place(0.4 * turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathPoint centre = place * VekMathPoint(0, 0, 0);
    VekSurface* const run =
        m.factory->CreateCylinder(VekMathAxis(centre, y, z, x), kRadius, -kLength, kLength, 0, Vek2PI);
    VekSurface* const branch = m.factory->CreateCylinder(VekMathAxis(centre, x, y, z), kRadius, 0, kLength, 0, Vek2PI);
    VekSurface* const elbow = m.factory->CreateTorus(VekMathAxis(centre - 1.5 * kRadius * x, x, z, -y), 1.5 * kRadius,
                                                     0, VekPIBY2, kRadius, 0, Vek2PI);
    VekSurface* const imported = Import(m.factory, place, MakePipe(kRadius, 0, kLength));
    const double length = Intersect(m, run, branch).length;
    const Meeting tee = Intersect(m, run, imported);
    EXPECT_NEAR(tee.length, length, 0.01) << turn;
    EXPECT_EQ(tee.loose, 0) << turn;
    for (const double unit : {1e-3, 1e-4}) {
      const Meeting joint = Intersect(m, elbow, Import(m.factory, place, MakePipe(kRadius, -kLength, 0), unit));
      EXPECT_NEAR(joint.length, Vek2PI * kRadius, 0.01) << unit << ", turn " << turn;
      EXPECT_EQ(joint.loose, 0) << unit << ", turn " << turn;
    }
  }
}

// A pipe leans on a ball, and their circle crosses lines between patches of both at an angle. Only the tiny arcs over
// these lines may bend otherwise, where parameters do.
TEST(ImportedShapes, MeetInEdgesThatBendEvenlyBesideLinesBetweenPatches) {
  constexpr double kRadius = 10, kBall = 12, kOverLine = 0.02;
  constexpr int kSamples = 50;
  const TestModel m;
  const VekMathTransformation place(0.7, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
  for (const double lean : {0.5, 0.9, 1.3}) {
    const VekMathTransformation askew(lean, VekMathLine(VekMathPoint(), VekMathVector(1, 0.5, 0)));
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, Import(m.factory, place * askew, MakeBall(0, kBall)),
                              Import(m.factory, place, MakePipe(kRadius, 0, 90)), VekSkillRunNow));
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      EXPECT_LT(edge->GetNumberOfArcs(), 50);
      for (int arc = 1; arc <= edge->GetNumberOfArcs(); ++arc) {
        const VekCrvLimits part = edge->GetArcLimits(arc);
        if (edge->EvalPoint(part.GetLow()).DistanceTo(edge->EvalPoint(part.GetHigh())) < kOverLine) continue;
        for (int i = 0; i <= kSamples; ++i) {
          VekMathVector way, bend;
          edge->Eval(edge->CreateParam(std::lerp(part.GetLow().GetLocalParam(), part.GetHigh().GetLocalParam(),
                                                 static_cast<double>(i) / kSamples),
                                       arc),
                     VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr, &way, &bend);
          ASSERT_NEAR((way ^ bend).Norm() / std::pow(way.Norm(), 3) * kRadius, 1, 0.01) << lean << " arc " << arc;
        }
      }
    }
  }
}

// A hole whose wall passes a pole of the ball: rounding would lead its edge just past the pole.
TEST(ImportedShapes, BendEvenlyWhereTheirEdgeMeetsAPole) {
  constexpr double kRadius = 4;
  const TestModel m;
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    ImportedProfile hole = MakePipe(kRadius, 0, 60);
    hole.x = kRadius;
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, Import(m.factory, place, MakeBall(0, 45), 1e-5),
                              Import(m.factory, place, hole, 1e-5), VekSkillRunNow));
    EXPECT_GT(op->GetNumberOfCurves(), 0);
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const std::unique_ptr<VekMaxCurveCurvature> bend(
          VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
      bend->Run();
      EXPECT_LT(bend->GetMaxCurvature() * kRadius, 2) << turn;
    }
  }
}

// Three decimals leave slight kinks between the patches of a pipe. An arc over one bends the less the longer it is.
TEST(ImportedShapes, MeetInEdgesThatHardlyBendOverKinks) {
  constexpr double kRadius = 10;
  const TestModel m;
  for (int turn = 0; turn < 16; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekSurface* const plane = m.factory->CreatePlane(place * VekMathPoint(0, 0, 0), place * VekMathPoint(1, 0, 0),
                                                     place * VekMathPoint(0, 1, 0));
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, plane, Import(m.factory, place, MakePipe(kRadius, -5, 5), 1e-3), VekSkillRunNow));
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const std::unique_ptr<VekMaxCurveCurvature> bend(
          VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
      bend->Run();
      EXPECT_NEAR(bend->GetMaxCurvature() * kRadius, 1, 0.05) << turn;
    }
  }
}

// Where the parameters of a shaft go on at another speed, the edge of a bore is cut. Each part ends with the speed of
// its own side.
TEST(ImportedShapes, MeetInEdgesThatEndEvenlyWhereSpeedsLeap) {
  constexpr double kRadius = 20, kBore = 9;
  const TestModel m;
  VekNurbsSurface* const shaft = Import(m.factory, VekMathTransformation(), MakePipe(kRadius, -30, 30));
  VekNurbsBiparData data = shaft->GetDefinition();
  data.u = MakeKnots(2, {0, 1, 2.5, 3.5, 4.5}, {2, 2, 2});
  shaft->SetDefinition(data);
  VekSurface* const exact = m.factory->CreateCylinder(VekMathAxis(), kRadius, -30, 30, 0, Vek2PI);
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathVector across(std::sin(turn), -std::cos(turn), 0);
    VekSurface* const bore =
        Import(m.factory, VekMathTransformation(VekPIBY2, VekMathLine(VekMathPoint(), across)), MakePipe(kBore, 5, 40));
    double bends[2] = {};
    for (const int i : {0, 1}) {
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, i == 0 ? shaft : exact, bore, VekSkillRunNow));
      while (op->NextCurve()) {
        const VekEdgeCurve* const edge = op->GetEdgeCurve();
        const std::unique_ptr<VekMaxCurveCurvature> bend(
            VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
        bend->Run(), bends[i] = std::max(bends[i], bend->GetMaxCurvature());
      }
    }
    EXPECT_NEAR(bends[0], bends[1], 0.05 * bends[1]) << turn;
  }
}

// Moulds part where the seam is. Rounding leads the line there from one of its sides to the other.
TEST(ImportedShapes, PartAlongTheirSeamInOneLine) {
  const TestModel m;
  for (const ImportedProfile& profile : {MakePipe(20, -5, 50), MakeCone(20, 18, 0, 40), MakeRing(40, 10)})
    for (int turn = 0; turn < 8; ++turn) {
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      VekSurface* const part = Import(m.factory, place, profile, 1e-3);
      VekSurface* const face = m.factory->CreatePlane(place * VekMathPoint(0, 0, 0), place * VekMathPoint(1, 0, 0),
                                                      place * VekMathPoint(0, 0, 1));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, face, part, VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfCurves(), 2) << turn;
    }
}

// The centre of a round notch lies on the wall of a bore, so their edges pass the poles of the ball, there perhaps
// along its seam. Rounding leads them past the poles, and to the other side of the seam.
TEST(ImportedShapes, MeetInTheirPoles) {
  constexpr double kRadius = 20, kNotch = 3;
  const TestModel m;
  const VekMathPoint centre(kRadius, 0, 0);
  const double length =
      Intersect(
          m, m.factory->CreateCylinder(VekMathAxis(), kRadius, -20, 20, 0, Vek2PI),
          m.factory->CreateSphere(
              VekMathAxis(centre, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), kNotch))
          .length;
  for (int turn = 0; turn < 16; ++turn) {
    SCOPED_TRACE(turn);
    const double unit = turn < 8 ? 1e-4 : 1e-6;
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3))),
        seam(turn % 4 * VekPIBY2, VekMathLine(centre, VekMathVector(0, 0, 1)));
    VekSurface* const bore = Import(m.factory, place, MakePipe(kRadius, -20, 20), unit);
    VekSurface* const notch = Import(m.factory, place * seam, MakeBall(kRadius, kNotch), unit);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, bore, notch, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 2);
    EXPECT_NEAR(Intersect(m, bore, notch).length, length, 5e-4);
  }
}

// The rim of a drill's tip is as high as the bore that it opens, and touches that in two places.
TEST(ImportedShapes, MeetInOneLoopThatTouchesTheirRim) {
  constexpr double kBore = 16, kTip = 6;
  const TestModel m;
  const VekMathTransformation across(VekPIBY2, VekMathLine(VekMathPoint(0, 0, 0), VekMathVector(0, 1, 0)));
  for (int turn = 0; turn < 8; ++turn) {
    SCOPED_TRACE(turn);
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3))),
        seam(turn < 4 ? 0.5 : 0, VekMathLine(VekMathPoint(0, 0, 0), VekMathVector(0, 0, 1)));  // 0: where arcs join
    VekSurface* const bore = Import(m.factory, place * across, MakePipe(kBore, -20, 20), turn % 2 ? 1e-4 : 1e-6);
    VekSurface* const tip = Import(m.factory, place * seam, MakeCone(0, kTip, kBore - 4, kBore), 1e-5);
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, bore, tip, VekSkillRunNow));
    EXPECT_EQ(op->GetNumberOfCurves(), 1);
    EXPECT_EQ(Intersect(m, bore, tip).loose, 0);
  }
}

// The end of a pipe is a disc, on a flat surface that is just as large. Rounding takes their edge across its borders,
// also when the pipe goes on behind it.
TEST(ImportedShapes, EndOnFacesThatAreJustAsLarge) {
  constexpr double kRadius = 12, kEnds[] = {-kRadius, kRadius};
  const TestModel m;
  const VekKnotVector knots = MakeKnots(1, {0, 1});
  for (int turn = 0; turn < 16; ++turn) {
    SCOPED_TRACE(turn);
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const double unit = turn < 8 ? 1e-4 : 1e-3;
    VekMathGridOfPoints corners(2, 2);
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < 2; ++j) {
        double at[3];
        (place * VekMathPoint(kEnds[i], kEnds[j], 20)).GetCoord(at);
        for (double& x : at) x = std::round(x / unit) * unit;
        corners(i, j) = VekMathPoint(at);
      }
    VekSurface* const disc = m.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr);
    for (const double end : {20., 30.}) {
      const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
          m.factory, m.newest, disc, Import(m.factory, place, MakePipe(kRadius, 0, end), unit), VekSkillRunNow));
      ASSERT_TRUE(op->NextCurve());
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const std::unique_ptr<VekMaxCurveCurvature> bend(
          VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
      bend->Run();
      EXPECT_NEAR(bend->GetMaxCurvature() * kRadius, 1, turn < 8 ? 0.05 : 0.1);
      if (end == 20 || turn < 8) {  // else it may leave the face by a little more
        EXPECT_FALSE(op->NextCurve());
      }
    }
  }
}

// A pipe as wide as its duct touches two walls of that, up to the edges of the lid that it goes through.
TEST(ImportedShapes, PipesTouchTheWallsOfDucts) {
  const TestModel m;
  constexpr double kRadius = 45, kHeight = 100;
  constexpr double kCorners[][2] = {{-1, -1}, {1, -1}, {1, 1}, {-1, 1}, {-1, -1}};
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const auto write = [](double x) { return std::round(1e5 * x) / 1e5; };
    VekMathGridOfPoints corners(5, 2);
    for (int i = 0; i < 5; ++i)
      for (const int j : {0, 1}) {
        const VekMathPoint at =
            place * VekMathPoint(600 * j - 300, kRadius * kCorners[i][0], 0.5 * kHeight * kCorners[i][1]);
        corners(i, j) = VekMathPoint(write(at.GetX()), write(at.GetY()), write(at.GetZ()));
      }
    VekSurface* const duct = m.factory->CreateNurbsSurface(MakeKnots(1, {0, 90, 190, 280, 380}), MakeKnots(1, {0, 600}),
                                                           0, corners, nullptr);
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0);
    VekSurface* const exact =
        m.factory->CreateCylinder(VekMathAxis(place * VekMathPoint(0, 0, 0), x, y, x ^ y), kRadius, 0, 300, 0, Vek2PI);
    for (VekSurface* const pipe :
         {exact, static_cast<VekSurface*>(Import(m.factory, place, MakePipe(kRadius, 0, 300)))}) {
      const Meeting meeting = Intersect(m, duct, pipe);
      EXPECT_NEAR(meeting.length, Vek2PI * kRadius + kHeight, 0.01) << turn;
      EXPECT_EQ(meeting.loose, 2) << turn;
    }
  }
}

// A sheet of a flat wall and a warped one, of which only the first is asked about. Up to the ends of the pipe, its
// lines go on over the other one.
TEST(ImportedShapes, LinesOnAFlatWallReachAWarpedOne) {
  constexpr double kRadius = 10, kEnd = 50;
  const TestModel m;
  VekMathGridOfPoints corners(3, 2);
  for (int i = 0; i < 3; ++i)
    for (const int j : {0, 1}) corners(i, j) = VekMathPoint(100 * i - 100, 100 * j - 50, i == 2 && j == 1 ? 20 : 0);
  VekSurface* const sheet =
      m.factory->CreateNurbsSurface(MakeKnots(1, {0, 100, 200}), MakeKnots(1, {0, 100}), 0, corners, nullptr);
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const pipe =
      m.factory->CreateCylinder(VekMathAxis(VekMathPoint(), y, z, x), kRadius, -kEnd, kEnd, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> op(
      VekCreateIntersection(m.factory, m.newest, sheet, pipe, VekSkillUnrun));
  VekSurLimits flat(0, 0, 100, 100, sheet->GetParamReference());
  op->HoldDomain(&flat, nullptr);
  op->ReachBoundaryOf(pipe);
  op->Run();
  double length = 0;
  while (op->NextCurve()) length += GetLength(op->GetEdgeCurve());
  EXPECT_NEAR(length, 4 * kEnd, 1);
}

// Floors and walls whose corners were typed: their common side may be more than the resolution apart in places.
TEST(ImportedShapes, WallsHaveAnEdgeWithTheirFloor) {
  const TestModel m;
  const VekKnotVector knots = MakeKnots(1, {0, 1});
  const auto make = [&](const VekMathPoint& a, const VekMathPoint& b, const VekMathPoint& c, const VekMathPoint& d) {
    VekMathGridOfPoints corners(2, 2);
    corners(0, 0) = a, corners(0, 1) = b, corners(1, 0) = c, corners(1, 1) = d;
    return m.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr);
  };
  const double typed[][8] = {{5, -2, 4, -1, -4, 4, -4, -4},  // y and z of both corners of the floor, then of the wall
                             {-5, 5, -4, -5, 0, 1, 1, 5},
                             {-5, -4, -2, 2, 5, -2, 3, -1},
                             {-2, 5, 4, 3, -2, -3, -2, -5}};
  for (const auto& t : typed) {
    const auto at = [&](double x, int k) { return VekMathPoint(x, 10 + 1e-4 * t[k], 1e-4 * t[k + 2]); };
    VekSurface* const floor = make({0, 0, 0}, at(0, 0), {40, 0, 0}, at(40, 1));
    VekSurface* const wall = make(at(5, 4), {5, 10, 20}, at(35, 5), {35, 10, 20});
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, floor, wall, VekSkillRunNow));
    ASSERT_TRUE(op->NextCurve());
    EXPECT_NE(op->GetEdgeCurve(), nullptr);
  }
}

// Rounding gives both cones other openings, by which they would cross in one circle.
TEST(ImportedShapes, ConesOnEachOtherShareAnArea) {
  const TestModel m;
  for (const double unit : {1e-3, 1e-4})
    for (int turn = 0; turn < 8; ++turn) {
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      const std::unique_ptr<VekIntersectionSurSur> op(
          VekCreateIntersection(m.factory, m.newest, Import(m.factory, place, MakeCone(20, 60, 0, 80), unit),
                                Import(m.factory, place, MakeCone(30, 80, 20, 120), unit), VekSkillRunNow));
      EXPECT_EQ(op->GetNumberOfSurfaces(), 1) << unit << ", turn " << turn;
      EXPECT_EQ(op->GetNumberOfCurves(), 0) << unit << ", turn " << turn;
    }
}

// With three decimals, a wall lies up to a resolution beside the line, the pole or the tip in which it was meant to
// meet a shape. That would lift contacts in places, and lead lines past the poles.
TEST(ImportedShapes, MeetTypedWallsWhereExactOnesDo) {
  constexpr double kReach = 200;  // of the walls, along x
  const struct {
    const char* name;
    ImportedProfile profile;
    std::vector<std::array<double, 2>> wall;  // y and z of its folds
    double length;
    long loose;
  } cases[] = {{"pipe beside a wall", MakePipe(45, 0, 150), {{45, -80}, {45, 180}}, 150, 2},
               {"ring on a floor", MakeRing(60, 10), {{-90, -10}, {90, -10}}, 60 * Vek2PI, 0},
               {"wall through the poles of a ball", MakeBall(0, 50), {{0, -80}, {0, 90}}, 50 * Vek2PI, 0},
               {"wall in a funnel", MakeCone(0, 60, 0, 80), {{0, -30}, {0, 90}}, 200, 2},
               {"fold under a funnel", MakeCone(0, 60, 0, 80), {{-90, 20}, {0, 0}, {0, 90}}, 200, 2}};
  const TestModel m;
  for (const auto& [name, profile, folds, length, loose] : cases)
    for (int turn = 0; turn < 16; ++turn) {
      SCOPED_TRACE(testing::Message() << name << ", turn " << turn);
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
      VekMathGridOfPoints corners(static_cast<int>(folds.size()), 2);
      std::vector<double> knots;
      for (size_t i = 0; i < folds.size(); ++i)
        for (const int j : {0, 1}) {
          VekMathPoint at = place * VekMathPoint(kReach * (2 * j - 1), folds[i][0], folds[i][1]);
          for (int k = 0; k < 3; ++k) at[k] = std::round(at[k] * 1e3) * 1e-3;
          corners(static_cast<int>(i), j) = at;
          if (j == 0) knots.push_back(100. * static_cast<double>(i));
        }
      VekSurface* const wall =
          m.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 2 * kReach}), 0, corners, nullptr);
      const Meeting meeting = Intersect(m, Import(m.factory, place, profile, 1e-3), wall);
      EXPECT_NEAR(meeting.length, length, 0.02);
      EXPECT_EQ(meeting.loose, loose);
    }
}

// Two ellipses that cross each other twice. Rounding would let the pipes miss these places by a hair.
TEST(ImportedShapes, EqualPipesCrossInWholeEllipses) {
  constexpr double kRadius = 20, kLean = VekPI / 8;
  const TestModel m;
  for (const double unit : {1e-3, 1e-4})
    for (int turn = 0; turn < 8; ++turn) {
      const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3))),
          lean(kLean, VekMathLine(VekMathPoint(), VekMathVector(0, 1, 0)));
      const Meeting exact = Intersect(m, Import(m.factory, VekMathTransformation(), MakePipe(kRadius, -160, 160), 0),
                                      Import(m.factory, lean, MakePipe(kRadius, -160, 160), 0)),
                    typed = Intersect(m, Import(m.factory, place, MakePipe(kRadius, -160, 160), unit),
                                      Import(m.factory, place * lean, MakePipe(kRadius, -160, 160), unit));
      EXPECT_NEAR(typed.length, exact.length, 0.02) << unit << ", turn " << turn;
      EXPECT_EQ(typed.loose, 0) << unit << ", turn " << turn;
    }
}

// Polynomials with three decimals. The circle leads through the poles of the ball, beside which it would have any
// angle.
TEST(ImportedShapes, ABallTouchesItsRingUpToItsPoles) {
  constexpr double kRadius = 25;
  const TestModel m;
  const auto type = [&](VekSurface* exact) {
    const VekSurLimits limits = exact->GetLimits();
    VekNurbsSurface* const copy =
        VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
    VekNurbsBiparData data = copy->GetDefinition();
    for (double& x : data.points) x = std::round(x * 1e3) * 1e-3;
    copy->SetDefinition(data);
    return copy;
  };
  for (int turn = 0; turn < 16; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathPoint centre = place * VekMathPoint(0, 0, 0);
    VekSurface* const ball =
        type(m.factory->CreateSphere(VekMathAxis(centre, x, y, z), kRadius, 0, Vek2PI, -VekPIBY2, VekPIBY2));
    VekSurface* const ring = type(m.factory->CreateTorus(VekMathAxis(centre - x * (4 * kRadius), x, y, z), 4 * kRadius,
                                                         0, Vek2PI, kRadius, 0, Vek2PI));
    EXPECT_NEAR(Intersect(m, ball, ring).length, Vek2PI * kRadius, 0.01) << turn;
  }
}

// The fillet round a boss touches the floor in its border, though rounding moves the contact far aside.
TEST(ImportedShapes, AFilletTouchesItsFloorInItsBorder) {
  constexpr double kRadius = 11, kSize = 2.5, kUnit = 1e-4;
  const TestModel m;
  for (int turn = 0; turn < 16; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathPoint centre = place * VekMathPoint(0, 0, 0);
    const VekSurface* const exact =
        m.factory->CreateTorus(VekMathAxis(centre + z * kSize, x, y, z), kRadius, 0, Vek2PI, kSize, -VekPI, -VekPIBY2);
    const VekSurLimits limits = exact->GetLimits();
    VekNurbsSurface* const fillet =
        VekMathNurbsBipar(exact, &limits, exact->GetToleranceObject()).ConvertToNurbsSurface(m.factory);
    VekNurbsBiparData data = fillet->GetDefinition();
    for (double& number : data.points) number = std::round(number / kUnit) * kUnit;
    fillet->SetDefinition(data);
    EXPECT_NEAR(Intersect(m, fillet, m.factory->CreatePlane(VekMathPlane(centre, x, y))).length, Vek2PI * kRadius, 0.01)
        << turn;
  }
}

// The parameters of a ball change their speed between its arcs. An edge that crosses such a line askew would turn
// there.
TEST(ImportedShapes, ABallOfUnevenArcsHasEdgesThatBendEvenly) {
  constexpr double kRadius = 20;
  const TestModel m;
  const VekNurbsSurface* const even = Import(m.factory, VekMathTransformation(), MakeBall(0, kRadius), 1e-5);
  VekMathGridOfPoints poles(9, 5);
  std::vector<double> weights;
  for (int j = 0; j < 5; ++j)
    for (int i = 0; i < 9; ++i) {
      even->GetOneControlPoint(i + 1, j + 1, poles(i, j));
      weights.push_back(std::pow(0.5, 0.5 * (i % 2 + j % 2)));
    }
  VekSurface* const ball = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 3, 4, 7}, {2, 2, 2}),
                                                         MakeKnots(2, {0, 1, 2}, {2}), 1, poles, weights.data());
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
      m.factory, m.newest, ball,
      m.factory->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(3, 1, 1), VekMathPoint(0, 1, 2)), VekSkillRunNow));
  EXPECT_GT(op->GetNumberOfCurves(), 0);
  while (op->NextCurve()) {
    const VekEdgeCurve* const edge = op->GetEdgeCurve();
    const std::unique_ptr<VekMaxCurveCurvature> bend(
        VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
    bend->Run();
    EXPECT_NEAR(bend->GetMaxCurvature() * kRadius, 1, 0.2);
  }
}

// Where the speed of parameters leaps, edges end. Short ones have no place between their ends, which lie in the next
// arc of a pipe as well as in their own.
TEST(ImportedShapes, PipesOfUnevenArcsHaveEdgesThatBendEvenly) {
  constexpr double kRadii[] = {13, 9}, kLength = 40;
  const TestModel m;
  for (int turn = 0; turn < 24; ++turn) {
    VekSurface* pipes[2];
    for (const int i : {0, 1}) {
      const VekMathTransformation place(i == 0 ? 0 : 0.3 + 0.1 * turn,
                                        VekMathLine(VekMathPoint(0, 0, 0), VekMathVector(1, 0.2, 0))),
          spin(0.7 * turn * (i + 1), VekMathLine(VekMathPoint(0, 0, 0), VekMathVector(0, 0, 1)));
      VekMathGridOfPoints poles(9, 2);
      std::vector<double> weights;
      for (int k = 0; k < 18; ++k) {
        const auto& [x, y] = kImportedCorners[k % 9];
        poles(k % 9, k / 9) = place * spin * VekMathPoint(kRadii[i] * x, kRadii[i] * y, k < 9 ? -kLength : kLength);
        weights.push_back(std::pow(0.5, 0.5 * (k % 9 % 2)));
      }
      pipes[i] = m.factory->CreateNurbsSurface(MakeKnots(2, {0, 1, 3, 4, 7}, {2, 2, 2}), MakeKnots(1, {0, 2 * kLength}),
                                               1, poles, weights.data());
    }
    const std::unique_ptr<VekIntersectionSurSur> op(
        VekCreateIntersection(m.factory, m.newest, pipes[0], pipes[1], VekSkillRunNow));
    EXPECT_GT(op->GetNumberOfCurves(), 0);
    while (op->NextCurve()) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      const std::unique_ptr<VekMaxCurveCurvature> bend(
          VekCreateMaxCurveCurvature(m.factory, m.newest, edge, edge->GetLimits()));
      bend->Run();
      EXPECT_LT(bend->GetMaxCurvature(), 1) << turn;
    }
  }
}

// With three decimals, borders that were meant to be one may be more than the resolution apart.
TEST(ImportedShapes, TypedBeadsMeetTheirPipeInWholeCircles) {
  constexpr double kRadius = 15, kSize = 4, kUnit = 1e-3;
  const ImportedProfile bead{
      0,
      2,
      {{kRadius, -kSize}, {kRadius + kSize, -kSize}, {kRadius + kSize, 0}, {kRadius + kSize, kSize}, {kRadius, kSize}}};
  const TestModel m;
  for (const int turn : {110, 303}) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    const Meeting meeting = Intersect(m, Import(m.factory, place, bead, kUnit),
                                      Import(m.factory, place, MakePipe(kRadius, -30, 30), kUnit));
    EXPECT_NEAR(meeting.length, 2 * Vek2PI * kRadius, 0.01) << turn;
    EXPECT_EQ(meeting.loose, 0) << turn;
  }
}

// The same holds for their seams: a curve that begins on one and ends on the other is closed.
TEST(ImportedShapes, CirclesCloseWhereSeamsWereMeantToBeOne) {
  constexpr double kRadius = 15, kUnit = 1e-3;
  const TestModel m;
  const VekMathTransformation place(418, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
  const VekMathVector x = place * VekMathVector(1, 0, 0), y = place * VekMathVector(0, 1, 0);
  const VekMathAxis axis(place * VekMathPoint(0, 0, 0), x, y, x ^ y);
  const Meeting meeting = Intersect(
      m, MakeRoundedCopy(m.factory->CreateTorus(axis, kRadius, 0, Vek2PI, 0.25 * kRadius, -VekPIBY2, VekPIBY2), kUnit),
      MakeRoundedCopy(m.factory->CreateCylinder(axis, kRadius, -30, 30, 0, Vek2PI), kUnit));
  EXPECT_NEAR(meeting.length, 2 * Vek2PI * kRadius, 0.01);
  EXPECT_EQ(meeting.loose, 0);
}

// A wall that waves by a hair passes the poles of a large ball by as much. Around them, an edge would turn on the spot.
TEST(ImportedShapes, WavyWallsLeadThroughThePolesOfTypedBalls) {
  constexpr double kRadius = 2500;
  const TestModel m;
  for (int turn = 0; turn < 8; ++turn) {
    const VekMathTransformation place(turn, VekMathLine(VekMathPoint(50, -30, 20), VekMathVector(1, 2, 3)));
    VekMathGridOfPoints corners(2, 9);
    for (int j = 0; j < 9; ++j)
      for (const int i : {0, 1})
        corners(i, j) = place * VekMathPoint(1e4 * (2 * i - 1), 0.002 * (j % 3 - 1), 0.625 * kRadius * (j - 4));
    VekSurface* const wall =
        m.factory->CreateNurbsSurface(MakeKnots(1, {0, 8}), MakeKnots(3, {0, 1, 2, 3, 4, 5, 6}), 0, corners, nullptr);
    const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
        m.factory, m.newest, wall, Import(m.factory, place, MakeBall(0, kRadius), 1e-3), VekSkillRunNow));
    double length = 0;
    while (op->NextCurve()) {
      VekEdgeCurve* const edge = op->GetEdgeCurve();
      const double own = GetLength(edge);
      const auto at = [&](double share) {
        const VekCrvLimits limits = edge->GetLimits();
        return edge->EvalPoint(edge->CreateParam(std::lerp(limits.GetLowParam(), limits.GetHighParam(), share)));
      };
      for (const double share : {0., 0.95}) EXPECT_GT(at(share).DistanceTo(at(share + 0.05)), 0.02 * own) << turn;
      length += own;
    }
    EXPECT_NEAR(length, Vek2PI * kRadius, 0.01) << turn;
  }
}

}  // namespace
