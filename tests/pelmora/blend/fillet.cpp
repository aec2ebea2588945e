// Fillets of constant radius between two surfaces.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekArcInterpol.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekConnectComputer.h"
#include "VekConnectCutter.h"
#include "VekConnectSurSurCx2.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGenericFillet.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekIntCurve.h"
#include "VekKnotVector.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfVectors.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekPLine.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekSplineCurve.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/framework/VekRaiseIntern.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

const VekMathAxis kUpright(VekMathPoint(50, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                           VekMathVector(0, 0, 1));

struct FilletModel : BlendModel {
  using BlendModel::BlendModel;
  VekSurface* const floor =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -50 * s, -100 * s, 150 * s, 100 * s);
  VekSurface* const wall =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1), 0, -50 * s, 100 * s, 50 * s);
  // A smooth hill without any symmetry.
  VekNurbsSurface* Hill() {
    return MakeSplineSurface(
        factory,
        [this](double u, double v) {
          const double x = 100 * u, y = 120 * v - 60;
          return VekMathPoint(x * s, y * s, (0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y) + 0.004 * y * y) * s);
        },
        100 * s, 120 * s);
  }
};

// A ring about the y axis, or a ball with `far` 0, of quarters whose parameters run from 0 to `range`. Its profile is a
// part of a circle: so many eighths of it, from an angle on.
VekSurface* MakeImported(VekGeoFactory* factory, double far, double radius, double from, int eighths, double height = 0,
                         double range = 1000) {
  const int round = 9, count = eighths + 1;
  VekMathGridOfPoints poles(round, count);
  std::vector<double> weights(size_t(round * count));
  for (int i = 0; i < round; ++i)
    for (int j = 0; j < count; ++j) {
      const double turn = i * VekPI / 4, angle = from + j * VekPI / 4, parts[] = {1, std::sqrt(0.5)};
      const double out = (far + radius * std::cos(angle) / parts[j % 2]) / parts[i % 2];
      poles(i, j) =
          VekMathPoint(out * std::sin(turn), height + radius * std::sin(angle) / parts[j % 2], out * std::cos(turn));
      weights[size_t(j * round + i)] = parts[i % 2] * parts[j % 2];
    }
  const auto makeKnots = [range](int quarters) {
    std::vector<double> values;
    for (int k = 0; k <= quarters; ++k) values.push_back(range * k / quarters);
    return MakeKnots(2, values, std::vector<int>(size_t(quarters) - 1, 2));
  };
  return factory->CreateNurbsSurface(makeKnots(4), makeKnots(eighths / 2), 1, poles, weights.data());
}

}  // namespace

// Turned to each of the four sides, and with the supports exchanged.
TEST(ConstantFillet, RecognisesItsShape) {
  FilletModel model;
  constexpr double kRound = 6.28318530717958648;
  const struct {
    VekSurface* surface;
    unsigned type;
  } cases[] = {
      {model.wall, VekCylinder::kType},
      {model.factory->CreateCylinder(kUpright, 20, -30, 30, 0, kRound), VekTorus::kType},
      {model.factory->CreateSphere(kUpright, 30), VekTorus::kType},
      {model.factory->CreateCone(kUpright, 30, 1, 0, kRound, -30, 30), VekTorus::kType},
  };
  VekConstantFilletTool tool(model.newest, 4);
  for (const auto& c : cases)
    for (const int side1 : {1, -1})
      for (const int side2 : {1, -1}) {
        SCOPED_TRACE(std::string(c.surface->IsA()) + " " + std::to_string(side1) + " " + std::to_string(side2));
        const BlendSupport floor{model.floor, side1}, other{c.surface, side2};
        const std::vector<BlendPiece> blend = model.Blend(floor, other, tool),
                                      swapped = model.Blend(other, floor, tool);
        ASSERT_EQ(blend.size(), 1u);
        ASSERT_EQ(swapped.size(), 1u);
        EXPECT_TRUE(blend[0].surface->GetBasicSurface()->IsATypeOf(c.type));
        if (const auto* const ring = dynamic_cast<const VekTorus*>(blend[0].surface->GetBasicSurface())) {
          double from, to;
          ring->GetAngles(from, to);
          EXPECT_NEAR(to - from, kRound, 1e-6);  // all the way round
        }
        ExpectRollingBall(blend[0], floor, other, 4);
        ExpectRollingBall(swapped[0], other, floor, 4);
        ExpectCovered(blend[0], swapped);
        ExpectCovered(swapped[0], blend);
      }
}

// Three quarters of a log against a wall that stands on the ground.
TEST(ConstantFillet, GoesRoundAPartOfACylinder) {
  for (const int side1 : {1, -1})
    for (const int side2 : {1, -1}) {
      FilletModel model;
      VekSurface* const log =
          model.factory->CreateCylinder(VekMathAxis(VekMathPoint(50, -40, -10), VekMathVector(1, 0, 0),
                                                    VekMathVector(0, 0, 1), VekMathVector(0, 1, 0)),
                                        30, 0, 80, 0, 1.5 * VekPI);
      VekSurface* const wall =
          model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1), 0, 0, 100, 30);
      VekConstantFilletTool tool(model.newest, 5);
      EXPECT_EQ(model.Blend({log, side1}, {wall, side2}, tool).size(), 1u) << side1 << " " << side2;
    }
}

// Round a sphere whose poles lie beside the fillet: just once, in one piece unless the sphere's seam is crossed.
TEST(ConstantFillet, GoesRoundALyingSphere) {
  FilletModel model;
  const VekMathAxis lying(VekMathPoint(50, 0, 0), VekMathVector(0, 0, -1), VekMathVector(0, 1, 0),
                          VekMathVector(1, 0, 0));
  VekSurface* const sphere = model.factory->CreateSphere(lying, 30);
  VekConstantFilletTool tool(model.newest, 4);
  for (const int side : {1, -1}) {
    const std::vector<BlendPiece> blend = model.Blend({model.floor, side}, {sphere, 1}, tool);
    EXPECT_EQ(blend.size(), side > 0 ? 1u : 2u);
    double turn = 0;
    for (const BlendPiece& piece : blend) {
      const auto* const ring = dynamic_cast<const VekTorus*>(piece.surface->GetBasicSurface());
      ASSERT_NE(ring, nullptr);
      double from, to;
      ring->GetAngles(from, to);
      turn += to - from;
    }
    EXPECT_NEAR(turn, 6.28318530717958648, 1e-6);
  }
}

// The contact on an imported pipe just touches its seam. What lies behind that, by less than the resolution, is no
// piece of its own.
TEST(ConstantFillet, TouchesTheSeamOfAPipe) {
  FilletModel model;
  const BlendSupport pipe{MakeSplineSurface(
                              model.factory,
                              [](double u, double v) {
                                const double turn = u < 1 ? Vek2PI * u : 0;
                                return VekMathPoint(120 * v - 60, -20 * std::sin(turn), 20 * std::cos(turn));
                              },
                              20 * Vek2PI, 120, 40, 4),
                          1},
      branch{model.factory->CreateCylinder(VekMathAxis({10, 15, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}), 9, -50, 50, 0,
                                           Vek2PI),
             1};
  VekConstantFilletTool tool(model.newest, 6);
  EXPECT_EQ(RunAndMeasure(*model.Create(pipe, branch, tool), 2)[0], 2);
}

// Round a boss on a pipe whose seam it passes by less than the resolution: what lies behind that may be long.
TEST(ConstantFillet, HasNoGapWhereItHardlyPassesASeam) {
  constexpr double kPipe = 20, kBoss = 3, kRadius = 3;
  const double farthest = std::asin((kBoss + kRadius) / (kPipe + kRadius));  // angle of a contact
  const auto measure = [&](double seam) {
    FilletModel model;
    const VekMathVector first(std::cos(seam), std::sin(seam), 0), up(0, 0, 1);
    const BlendSupport pipe{
        model.factory->CreateCylinder(VekMathAxis({0, 0, 0}, first, up ^ first, up), kPipe, -40, 40, 0, Vek2PI), 1},
        boss{model.factory->CreateCylinder(VekMathAxis({10, 0, 0}, {0, 0, 1}, {0, -1, 0}, {1, 0, 0}), kBoss, 0, 50, 0,
                                           Vek2PI),
             1};
    VekConstantFilletTool tool(model.newest, kRadius);
    return RunAndMeasure(*model.Create(pipe, boss, tool), 2)[1];
  };
  const double whole = measure(VekPI);
  for (const double behind : {1e-4, 5e-4, 2e-3}) EXPECT_NEAR(measure(farthest - behind / kPipe), whole, 0.03) << behind;
}

// A pipe leans on the floor and has a chamfer below. Where the fillet beside that passes the seams of both, it lies
// between them for a moment.
TEST(ConstantFillet, GoesRoundBesideAChamfer) {
  FilletModel model;
  const VekMathVector up(0.3, 0.2, 1), across = up ^ VekMathVector(0, 1, 0);
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(VekMathPoint(50, 0, 0), across, up ^ across, up),
                                                         10, -20, 40, 0, 6.28318530717958648);
  VekChamferTool edgeTool(model.newest, 3, 2, VekChamferD1D2ToolType);
  const std::vector<BlendPiece> chamfer = model.Blend({model.floor, 1}, {pipe, 1}, edgeTool);
  ASSERT_EQ(chamfer.size(), 1u);
  const BlendSupport supports[2] = {{chamfer[0].surface, chamfer[0].orientation}, {pipe, 1}};
  VekCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
          ->CreateMergedCurve(dynamic_cast<VekCurve*>(chamfer[0].borders[1]), chamfer[0].piece->GetGuide(1));
  ASSERT_TRUE(edge && edge->IsClosed());
  VekConstantFilletTool tool(model.newest, 2);
  const std::vector<double> wanted = RunAndMeasure(*model.Create(supports[0], supports[1], tool), 2);
  const std::unique_ptr<VekConnect> beside = model.Create(supports[0], supports[1], tool);
  beside->SetCommonCurve(edge, nullptr, nullptr);
  const std::vector<double> made = RunAndMeasure(*beside, 2);
  for (const size_t support : {1, 2}) EXPECT_NEAR(made[support], wanted[support], 1e-3);
}

// Whoever trims a support with its fillet asks for the curve on which they touch. The search knows the curve from a few
// large parts instead of going down to small ones all along.
TEST(ConstantFillet, MeetsItsSupportsQuicklyInOneCurve) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekSurface* const supports[] = {
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, y, z), 15, -5, 40, 0, Vek2PI),
      model.factory->CreateCone(VekMathAxis(VekMathPoint(0, 35, 0), x, y, z), 10, VekPI / 12, 0, Vek2PI, -10, 30)};
  VekConstantFilletTool tool(model.newest, 4);
  const std::vector<BlendPiece> blends = model.Blend({supports[0], 1}, {supports[1], 1}, tool);
  ASSERT_FALSE(blends.empty());
  for (VekSurface* const support : supports) {
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, support, blends[0].surface, VekSkillUnrun));
    static int calls;
    calls = 0;
    meeting->EnableInterrupt([](int, int) -> unsigned char { return ++calls > 600; });  // a question for each part
    meeting->Run();
    EXPECT_EQ(meeting->GetNumberOfCurves(), 1);
    EXPECT_EQ(meeting->GetNumberOfPoints(), 0);
  }
}

// Two pipes of one radius meet in two ellipses that cross. There the fillets run into a point, which all of them reach,
// and none goes on beyond the edge that it belongs to.
TEST(ConstantFillet, RunsIntoThePointsWhereEqualPipesCross) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const auto pipe = [&](const VekMathVector& along, const VekMathVector& from) {
    return model.factory->CreateCylinder(VekMathAxis(VekMathPoint() - along * 20, from, along ^ from, along), 5, 0, 40,
                                         0, Vek2PI);
  };
  for (const int side : {1, -1}) {
    const BlendSupport first{pipe(x, z), side}, second{pipe(z, x), side};
    VekConstantFilletTool tool(model.newest, 1);
    std::vector<BlendPiece> beside;
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, first.surface, second.surface, VekSkillRunNow));
    while (meeting->NextCurve())
      for (const BlendPiece& blend : model.Blend(first, second, tool, meeting->GetEdgeCurve())) beside.push_back(blend);
    for (const std::vector<BlendPiece>& blends : {model.Blend(first, second, tool), beside}) {
      EXPECT_EQ(blends.size(), 7u) << side;  // four halves of ellipses, which three seams cut
      int points = 0;
      for (const BlendPiece& blend : blends) {
        const auto& border = dynamic_cast<const VekCurve&>(*blend.borders[0]);
        for (const VekCrvParam& end : {border.GetLimits().GetLow(), border.GetLimits().GetHigh()})
          points += std::min(border.EvalPoint(end).DistanceTo({0, 5, 0}),
                             border.EvalPoint(end).DistanceTo({0, -5, 0})) < 1e-3;
      }
      EXPECT_EQ(points, 8) << side;
    }
  }
}

// On NURBS pipes, these points also lie on lines between patches.
TEST(ConstantFillet, EndsWhereEqualPipesCrossBetweenPatches) {
  const struct {
    double radius, angle, start;  // where the second pipe begins
    int side;
  } cases[] = {{0.6, 60, -40, -1}, {0.6, 60, -40, 1}, {1.6, 60, -40, 1}, {1, 60, 0, -1}, {4, 60, 0, 1}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.radius << " " << c.angle << " " << c.side);
    BlendModel model;
    const double angle = c.angle * VekPI / 180;
    const VekMathVector y(0, 1, 0), along[2] = {{0, 0, 1}, {std::sin(angle), 0, std::cos(angle)}};
    const VekMathVector from[2] = {{1, 0, 0}, y};
    BlendSupport exact[2], copies[2];
    for (int i = 0; i < 2; ++i) {
      const double start = i == 0 ? -40 : c.start;
      const VekMathAxis axis(VekMathPoint() + along[i] * start, from[i], along[i] ^ from[i], along[i]);
      exact[i] = {model.factory->CreateCylinder(axis, 10, 0, 40 - start, 0, Vek2PI), c.side};
      copies[i] = {MakePipe(model.factory, axis, 10, 40 - start), c.side};
    }
    VekConstantFilletTool tool(model.newest, c.radius);
    const std::vector<double> wanted = RunAndMeasure(*model.Create(exact[0], exact[1], tool), 2),
                              made = RunAndMeasure(*model.Create(copies[0], copies[1], tool), 2);
    for (const size_t i : {0, 1, 2}) EXPECT_NEAR(made[i], wanted[i], 1e-2) << i;
  }
}

// Copies are round within a tolerance: there a ring starts beside its seam, by less than the resolution.
TEST(ConstantFillet, HasItsBordersRoundCopiesOfBosses) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 2);
  VekSurface* const boss = model.factory->CreateCone(kUpright, 12, 1.5, 0, 6.28318530717958648, -10, 20);
  const std::unique_ptr<VekFrFApproxSurface> copy(
      VekCreateFrFApproxSurface(model.factory, model.newest, boss, boss->GetLimits(), 1e-3, VekSkillRunNow));
  const BlendSupport floor{model.floor, 1};
  for (const int side : {1, -1}) {
    const BlendSupport round{copy->GetResult(), side};
    for (const std::vector<BlendPiece>& blend : {model.Blend(floor, round, tool), model.Blend(round, floor, tool)}) {
      ASSERT_EQ(blend.size(), 1u);
      for (const int i : {0, 1}) EXPECT_NE(dynamic_cast<const VekPCurve*>(blend[0].borders[size_t(i)]), nullptr);
    }
  }
}

// The borders of a ring close in the plane of its parameters, too, in whichever order its ends are given.
TEST(ConstantFillet, EndsOnTheOtherSideOfItsSeam) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 2);
  VekSurface* const boss = model.factory->CreateCylinder(kUpright, 12, 0, 20, 0, Vek2PI);
  BlendPiece blend = model.Blend({model.floor, 1}, {boss, 1}, tool).at(0);
  const auto& border = dynamic_cast<const VekPCurve&>(*blend.borders[0]);
  VekSurParam corners[2], place;
  border.GetSurParam(border.GetLimits().GetLow(), corners[0]),
      border.GetSurParam(border.GetLimits().GetHigh(), corners[1]);
  VekCrvParam ends[2];
  int sense;
  blend.piece->GetSupportCurveLimits(ends[0], ends[1], sense, 0);
  for (const int first : {0, 1}) {
    blend.piece->CreateSurface(blend.surface, blend.orientation, ends[first], ends[1 - first], 0, 12,
                               blend.borders.data());
    for (const int k : {0, 1}) {
      const auto& section = dynamic_cast<const VekPCurve&>(*blend.borders[size_t(2 + k)]);
      section.GetSurParam(section.GetLimits().GetLow(), place);
      EXPECT_NEAR(place.GetParamU(), corners[k == 0 ? first : 1 - first].GetParamU(), 1e-9) << first << k;
    }
  }
}

// A ball that rolls on a plane and a free-form surface, found without the blend: at each station across the surface the
// place whose centre stands at the radius above the plane.
TEST(ConstantFillet, FollowsARollingBall) {
  for (const double scale : {1., 1e-3, 1e3}) {
    SCOPED_TRACE(scale);
    FilletModel model(scale);
    VekNurbsSurface* const hill = model.Hill();
    const double radius = 6 * scale;
    const BlendSupport floor{model.floor, 1}, slope{hill, 1};
    VekConstantFilletTool tool(model.newest, radius);
    const std::vector<BlendPiece> blend = model.Blend(floor, slope, tool);
    ASSERT_EQ(blend.size(), 1u);
    EXPECT_TRUE(blend[0].surface->GetBasicSurface()->IsATypeOf(VekGenericFillet::kType));
    ExpectRollingBall(blend[0], floor, slope, radius);

    double u0, v0, u1, v1;
    hill->GetLimits().GetExtremities(u0, v0, u1, v1);
    const auto contact = [&](double u, double v, VekMathPoint& foot) {
      VekMathVector normal;
      hill->EvalNormal(hill->CreateParam(u, v), normal);
      foot = hill->EvalPoint(hill->CreateParam(u, v));
      return foot + normal * radius;
    };
    constexpr int kStations = 20;
    for (int k = 0; k <= kStations; ++k) {
      const double u = u0 + (u1 - u0) * k / kStations;
      double low = v0, high = v1;  // the hill rises with v
      VekMathPoint foot, centre;
      for (int step = 0; step < 60; ++step) {
        const double v = 0.5 * (low + high);
        centre = contact(u, v, foot);
        (centre[2] < radius ? low : high) = v;
      }
      VekSurParam onBlend;
      EXPECT_TRUE(blend[0].surface->InvertPoint(foot, onBlend)) << k;
      EXPECT_TRUE(blend[0].surface->InvertPoint(VekMathPoint(centre[0], centre[1], 0), onBlend)) << k;
    }
  }
}

// Where the curvature of a support jumps, the contact on it turns a corner: the blend goes on in another piece.
TEST(ConstantFillet, CutsWhereTheCurvatureJumps) {
  for (const double range : {90., .1}) {  // of the support's parameter
    FilletModel model;
    VekMathGridOfPoints poles(4, 2);
    for (int i = 0; i < 4; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(30 * i, i == 3 ? 25 : i == 0 ? 12 : 0, 40 * j);
    const VekKnotVector along = MakeKnots(2, {0, range / 2, range}), up = MakeKnots(1, {0, 40});
    VekSurface* const bent = model.factory->CreateNurbsSurface(along, up, 0, poles, nullptr);
    const BlendSupport floor{model.floor, 1}, wall{bent, 1};
    VekConstantFilletTool tool(model.newest, 5);
    const std::vector<BlendPiece> blend = model.Blend(floor, wall, tool);
    ASSERT_EQ(blend.size(), 2u) << range;
    for (const BlendPiece& piece : blend) ExpectRollingBall(piece, floor, wall, 5);
    unsigned ends[2][2];
    for (int i = 0; i < 2; ++i) blend[size_t(i)].piece->GetExtremityNumbers(ends[i][0], ends[i][1]);
    EXPECT_EQ(ends[0][1], ends[1][0]) << range;
    EXPECT_NE(ends[0][0], ends[1][1]) << range;
  }
}

// A ring crosses two such lines. It is cut there alone, not where its march began.
TEST(ConstantFillet, IsCutOnlyWhereTheCurvatureJumps) {
  FilletModel model;
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j)
      poles(i, j) = VekMathPoint(i == 0 ? -60 : i == 3 ? 60 : 40 * i - 60, 120 * j - 60, i == 3 ? 15 : 0);
  VekSurface* const floor =
      model.factory->CreateNurbsSurface(MakeKnots(2, {0, 60, 120}), MakeKnots(1, {0, 120}), 0, poles, nullptr);
  VekSurface* const dome = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 60 * u - 30, y = 60 * v - 30;
        return VekMathPoint(x, y, 12 - (x * x + y * y) / 25);
      },
      60, 60);
  VekConstantFilletTool tool(model.newest, 4);
  for (const bool isSwapped : {false, true}) {
    const BlendSupport a{floor, 1}, b{dome, 1};
    EXPECT_EQ(RunAndMeasure(*(isSwapped ? model.Create(b, a, tool) : model.Create(a, b, tool)), 2)[0], 2);
  }
}

// The patches of an imported sheet, a metre long, meet at an angle of 0.0001. That moves the ball by far less than the
// resolution.
TEST(ConstantFillet, IsWholeOverJointsOfImportedPatches) {
  FilletModel model;
  VekMathGridOfPoints poles(7, 2);
  for (int i = 0; i < 7; ++i)
    for (int j = 0; j < 2; ++j)
      poles(i, j) = VekMathPoint(500. / 3 * i, 100 * j - 50, i > 3 ? 1e-4 * 500 / 3 * (i - 3) : 0);
  const BlendSupport sheet{
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 0.5, 1}, {3}), MakeKnots(1, {0, 1}), 0, poles, nullptr), 1},
      wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 1000, 50), 1};
  VekConstantFilletTool tool(model.newest, 2);
  const std::vector<double> blend = RunAndMeasure(*model.Create(sheet, wall, tool), 2);
  EXPECT_EQ(blend[0], 1);
  EXPECT_NEAR(blend[1], 1000, 1e-3);
}

// Where a contact reaches a place at which the curvature jumps, it may turn back. Such surfaces were found by chance.
TEST(ConstantFillet, TurnsBackWhereTheCurvatureJumps) {
  constexpr double kRadius = 10;
  const struct {
    unsigned seed;
    bool isMarked;
  } cases[] = {{466, false}, {986, false}, {94, true}, {871, true}};
  for (const auto& [seed, isMarked] : cases) {
    SCOPED_TRACE(seed);
    FilletModel model;
    RandomSurfaces random(model.factory, seed, 100);
    VekSurface* supports[2];
    for (VekSurface*& support : supports) support = random.MakeAny();
    VekConstantFilletTool tool(model.newest, kRadius);
    const std::unique_ptr<VekConnect> blend = model.Create({supports[0], 1}, {supports[1], 1}, tool);
    for (int i = 0; i < 2 && isMarked; ++i) blend->MarkSupport(i);
    blend->Run();
    EXPECT_GT(blend->GetNumberOfResults(), 0);
    for (blend->Beginning(); blend->Next();) {
      double worst = 0;
      for (int k = 0; k <= 1000; ++k) {
        VekMathPoint centres[2];
        VekCrvParam at;
        at.SetParam(k / 1000., blend->GetPiece()->GetGuide(0)->GetLimits());
        for (int i = 0; i < 2; ++i) {
          if (i == 1) blend->GetPiece()->Report(0, VekCrvParam(at), 1, at);
          VekSurParam place;
          VekMathVector normal;
          static_cast<const VekPCurve*>(blend->GetPiece()->GetGuide(i))->GetSurParam(at, place);
          supports[i]->EvalNormal(place, normal);
          centres[i] = supports[i]->EvalPoint(place) + normal * kRadius;
        }
        worst = std::max(worst, centres[0].DistanceTo(centres[1]));
      }
      EXPECT_LT(worst, 1e-3);
    }
  }
}

// Where a support begins to bend more than the ball, the contact on it goes on while that on the floor turns back. Both
// pieces begin there with their own tangents, also when the march has a point beside that place.
TEST(ConstantFillet, TurnsBackWhereASupportBendsTooMuch) {
  FilletModel model;
  VekMathGridOfPoints poles(4, 2);
  const double profile[4][2] = {{0, 0}, {30, 0}, {33, 0}, {36, 9}};
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(profile[i][0], profile[i][1], 40 * j);
  const VekKnotVector along = MakeKnots(2, {0, 40, 44}), up = MakeKnots(1, {0, 40});
  VekSurface* const bent = model.factory->CreateNurbsSurface(along, up, 0, poles, nullptr);
  const BlendSupport floor{model.floor, 1}, wall{bent, -1};
  VekConstantFilletTool tool(model.newest, 12);
  const std::vector<BlendPiece> blend = model.Blend(floor, wall, tool);
  ASSERT_EQ(blend.size(), 2u);
  for (const BlendPiece& piece : blend)
    for (const double ratio : {0., 1e-6, 0.3, 1 - 1e-6, 1.})
      for (int i = 0; i < 2; ++i) {
        const auto* const border = dynamic_cast<const VekPCurve*>(piece.borders[size_t(i)]);
        ASSERT_NE(border, nullptr);
        VekCrvParam at;
        VekSurParam onBlend, foot;
        at.SetParam(ratio, border->GetLimits());
        border->GetSurParam(at, onBlend);
        const VekSurface& support = *(i == 0 ? floor : wall).surface;
        ASSERT_NE(support.InvertPoint(piece.surface->EvalPoint(onBlend), foot), 0);
        VekMathVector normal, own;
        ASSERT_TRUE(support.EvalNormal(foot, normal) && piece.surface->EvalNormal(onBlend, own));
        EXPECT_LT((normal ^ own).Norm(), 1.7e-4) << ratio << " on " << i;
      }
}

// Round a post the contact on the floor leaves this for a moment over a ridge, behind which the floor falls away. There
// is no fillet, however short that is. A chamfer goes on behind the ridge, where its contact stands on the slope.
TEST(ConstantFillet, EndsWhereItsContactLeavesOverARidge) {
  constexpr double kSize = 5;
  const struct {
    double post, beyond, seam;
  } cases[] = {{20, 0.004, 0.1}, {20, 0.01, 3}, {60, 0.002, 0.1}, {60, 0.1, 0.1}, {60, 0.1, 0.8}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.post << " " << c.beyond);
    BlendModel model;
    const double far = c.post + kSize, ridge = far - c.beyond, width = 2 * far;
    VekMathGridOfPoints poles(3, 2);
    for (int j = 0; j < 2; ++j) {
      const double y = (2 * j - 1) * width;
      poles(0, j) = {-width, y, 0}, poles(1, j) = {ridge, y, 0}, poles(2, j) = {width, y, -10};
    }
    const VekMathVector x(std::cos(c.seam), std::sin(c.seam), 0), up(0, 0, 1);
    const BlendSupport floor{model.factory->CreateNurbsSurface(MakeKnots(1, {0, width + ridge, 2 * width}),
                                                               MakeKnots(1, {0, 2 * width}), 0, poles, nullptr),
                             1},
        post{model.factory->CreateCylinder(VekMathAxis({0, 0, 0}, x, up ^ x, up), c.post, -20, 40, 0, Vek2PI), 1};
    VekConstantFilletTool ball(model.newest, kSize);
    const double gap = std::acos(ridge / far);
    EXPECT_NEAR(RunAndMeasure(*model.Create(floor, post, ball), 2)[1], 2 * far * (VekPI - gap), 0.3);
    VekChamferTool chamfer(model.newest, kSize, 3, VekChamferD1D2ToolType);
    EXPECT_EQ(RunAndMeasure(*model.Create(floor, post, chamfer), 2)[0], c.beyond == 0.1 ? 3 : 2);
  }
}

// The fillet round half a post is as wide as the floor of a tray: its contact touches the feet of both walls. A typed
// angle that is a hair too large lets it go on behind that place, and not turn back there.
TEST(ConstantFillet, JustTouchesTheFootOfAWall) {
  constexpr double kRadius = 10, kTyped = 3.1416;
  BlendModel model;
  VekMathGridOfPoints poles(4, 2);
  const double profile[4][2] = {{-20, 20}, {-20, 0}, {20, 0}, {20, 20}};
  for (int i = 0; i < 4; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(profile[i][0], 100 * j - 50, profile[i][1]);
  const BlendSupport post{model.factory->CreateCylinder(VekMathAxis(), kRadius, -20, 20, 0, kTyped), 1},
      tray{model.factory->CreateNurbsSurface(MakeKnots(1, {0, 20, 60, 80}), MakeKnots(1, {0, 100}), 0, poles, nullptr),
           -1};
  VekConstantFilletTool ball(model.newest, kRadius);
  const std::unique_ptr<VekConnect> blend = model.Create(post, tray, ball);
  EXPECT_NEAR(RunAndMeasure(*blend, 2)[2], 2 * kRadius * kTyped, 0.03);
  for (blend->Beginning(); blend->Next();)
    for (int k = 0; k <= 1000; ++k) {
      VekCrvParam at;
      at.SetParam(k / 1000., blend->GetPiece()->GetGuide(1)->GetLimits());
      EXPECT_GT(blend->GetPiece()->GetGuide(1)->EvalPoint(at).GetY(), -0.01) << k;
    }
}

// Between a ring and a post that just fits into it, a ball as wide as both stands where they touch: no fillet.
TEST(ConstantFillet, IsNoneWhereABlockedBallStandsOnTheLineInWhichItsSupportsTouch) {
  BlendModel model;
  const BlendSupport post{model.factory->CreateCylinder(VekMathAxis(), 10, 0, 40, 0, Vek2PI), -1},
      ring{model.factory->CreateTorus(VekMathAxis(), 20, 0, Vek2PI, 10, 0, Vek2PI), 1};
  VekConstantFilletTool ball(model.newest, 10);
  EXPECT_EQ(RunAndMeasure(*model.Create(post, ring, ball), 2)[0], 0);
}

// The ball rolls round a spire below a slanting ceiling until it rests on the tip. Near that the fillet crosses the
// seam of the spire: what is left there is short, and stands closer to the seam than the resolution.
TEST(ConstantFillet, RunsOnFromASeamToATip) {
  constexpr double kRadius = 5, kSlant = VekPI / 6;
  const VekMathVector across(std::sin(kSlant), 0, std::cos(kSlant)), along(std::cos(kSlant), 0, -std::sin(kSlant)),
      y(0, 1, 0), down(0, 0, -1);
  for (const double seam : {-57., 30., 57.})  // degrees; the contact comes to the tip at 60
    for (const bool isSwapped : {false, true}) {
      BlendModel model;
      const double angle = seam * VekPI / 180;
      const VekMathVector x(std::cos(angle), std::sin(angle), 0);
      const VekMathPoint top = VekMathPoint() + across * (1.7892 * kRadius);
      const BlendSupport spire{
          model.factory->CreateCone(VekMathAxis({0, 0, 0}, x, down ^ x, down), 0, VekPI / 4, 0, Vek2PI, 0, 20), 1},
          ceiling{model.Plane(top, top + along, top + y, -40, -40, 40, 40), -1};
      VekConstantFilletTool ball(model.newest, kRadius);
      const std::unique_ptr<VekConnect> fillet =
          isSwapped ? model.Create(ceiling, spire, ball) : model.Create(spire, ceiling, ball);
      EXPECT_NEAR(RunAndMeasure(*fillet, 2)[isSwapped ? 2 : 1], 7.890, 0.01) << seam;
    }
}

// Where the wall hardly slants, the contact on it comes back next to where it went.
TEST(ConstantFillet, TurnsBackSharplyWhereASupportBendsTooMuch) {
  constexpr double kRadius = 8;
  const struct {
    double slant, turn;  // of the wall, and where the ball comes to the line
  } cases[] = {{0.001, 21.9}, {0.002, -21.9}, {0.007, 21.9}, {0.01, 7.3}};
  for (const auto& [slant, turn] : cases) {
    BlendModel model;
    VekMathGridOfPoints poles(4, 2);
    const double profile[4][2] = {{-10, 2.5}, {-5, 0}, {2.5, 0}, {5, 2.5}};  // parabolas of radius 20 and 5
    for (int i = 0; i < 4; ++i)
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(profile[i][0], 100 * j - 50, profile[i][1]);
    VekSurface* const trough =
        model.factory->CreateNurbsSurface(MakeKnots(2, {0, 10, 15}), MakeKnots(1, {0, 100}), 0, poles, nullptr);
    const double far = kRadius * std::sqrt(1 + slant * slant) + slant * turn;
    VekSurface* const wall = model.Plane({far, 0, 0}, {far - slant, 1, 0}, {far, 0, 1}, -60, -10, 60, 30);
    VekConstantFilletTool tool(model.newest, kRadius);
    EXPECT_EQ(RunAndMeasure(*model.Create({trough, 1}, {wall, -1}, tool), 2)[0], 2) << slant;
  }
}

// Where a section is a half turn but for a few degrees, what it is made from tells little about its middle. The
// surfaces were found by chance.
TEST(ConstantFillet, IsRoundNearHalfTurns) {
  BlendModel model;
  RandomSurfaces random(model.factory, 30775, 100);
  const std::string kinds[] = {"plane", "cylinder", "cone", "sphere", "torus"};
  BlendSupport supports[2];
  for (BlendSupport& support : supports) support.surface = random.Make(kinds[random.Integer(0, 4)]);
  for (BlendSupport& support : supports) support.side = random.Integer(0, 1) ? 1 : -1;
  const double radius = random.Number(1, 15);
  VekConstantFilletTool tool(model.newest, radius);
  const std::vector<BlendPiece> blend = model.Blend(supports[0], supports[1], tool);
  ASSERT_EQ(blend.size(), 2u);
  for (const BlendPiece& piece : blend) ExpectRollingBall(piece, supports[0], supports[1], radius);
}

// Under a roof that is hardly bent the ball goes round the highest place. It fits nearly as well far aside of its way.
TEST(ConstantFillet, GoesRoundUnderAFlatRoof) {
  constexpr double kRadius = 6, kAway = 20, kBend = 5000;
  BlendModel model;
  VekConstantFilletTool tool(model.newest, kRadius);
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -10, -10, 110, 110), 1};
  for (const double x : {40, 50})
    for (const double y : {40, 50}) {
      const auto roof = [&](double u, double v) {
        const double away = std::hypot(100 * u - x, 100 * v - y);
        return VekMathPoint(100 * u, 100 * v, 2 * kRadius + (kAway * kAway - away * away) / (2 * kBend));
      };
      const BlendSupport top{MakeSplineSurface(model.factory, roof, 100, 100, 4, 4), -1};
      EXPECT_NEAR(RunAndMeasure(*model.Create(floor, top, tool), 1)[1], Vek2PI * kAway, 0.2) << x << " " << y;
    }
}

// Beyond a sharp bend of a support the blend goes on as on another face, however small the bend is and whatever the
// parameters stand for.
TEST(ConstantFillet, EndsAtSharpBends) {
  FilletModel model;
  for (const double width : {90., 1.})
    for (const double bend : {20., 2., -1., 0.2, -0.02}) {
      SCOPED_TRACE(std::to_string(bend) + " in a width of " + std::to_string(width));
      VekMathGridOfPoints poles(5, 2);
      for (int i = 0; i < 5; ++i)
        for (int j = 0; j < 2; ++j)
          poles(i, j) = VekMathPoint(22.5 * i, (i % 2 == 0 ? 0 : -3) + (i > 2 ? (i - 2) * (bend + 6) : 0), 40 * j);
      const VekKnotVector along = MakeKnots(2, {0, width / 2, width}, {2}), up = MakeKnots(1, {0, 40});
      VekSurface* const bent = model.factory->CreateNurbsSurface(along, up, 0, poles, nullptr);
      const BlendSupport floor{model.floor, 1}, wall{bent, -1};
      for (const double radius : {5., 20.}) {
        VekConstantFilletTool tool(model.newest, radius);
        const std::vector<BlendPiece> blend = model.Blend(floor, wall, tool);
        EXPECT_EQ(blend.size(), 2u);
        for (const BlendPiece& piece : blend) ExpectRollingBall(piece, floor, wall, radius);
      }
    }
}

// A contact may go over a sharp bend and back within a step of the march: what lies beyond the bend belongs to the
// blend, too, whichever support comes first. Such surfaces were found by chance.
TEST(ConstantFillet, MissesNothingBeyondSharpBends) {
  FilletModel model;
  RandomSurfaces random(model.factory, 61314, 100);
  BlendSupport supports[2];
  for (BlendSupport& support : supports) {
    support.surface = random.MakeAny();
    support.side = random.Integer(0, 1) ? 1 : -1;
  }
  VekConstantFilletTool tool(model.newest, 0.0348);
  const std::vector<BlendPiece> blend = model.Blend(supports[0], supports[1], tool),
                                swapped = model.Blend(supports[1], supports[0], tool);
  EXPECT_EQ(blend.size(), 9u);
  EXPECT_EQ(swapped.size(), 9u);
  for (const BlendPiece& piece : swapped) ExpectRollingBall(piece, supports[1], supports[0], 0.0348);
}

// One march may end at a sharp bend that another one gets over. Such surfaces were found by chance.
TEST(ConstantFillet, IsMadeOnceBesideSharpBends) {
  FilletModel model;
  RandomSurfaces random(model.factory, 242, 100);
  BlendSupport supports[2];
  for (BlendSupport& support : supports) support = {random.MakeAny(), 1};
  VekConstantFilletTool tool(model.newest, 10);
  const std::vector<BlendPiece> blend = model.Blend(supports[0], supports[1], tool);
  EXPECT_GT(blend.size(), 5u);
  for (const BlendPiece& piece : blend)
    for (const BlendPiece& other : blend) {
      if (&piece == &other) continue;
      double ends[2][2][14], square = 0;
      piece.piece->GetEndPoints(ends[0][0], ends[0][1]), other.piece->GetEndPoints(ends[1][0], ends[1][1]);
      for (int k = 0; k < 4; ++k) square += std::pow(ends[0][0][k] - ends[1][0][k], 2);
      EXPECT_GT(square, 1e-4);
    }
}

// Where a ball leans on the tip of a support its contact rests there for a while: short pieces begin and end in the
// tip, or at a crease close by. Such surfaces were found by chance.
TEST(ConstantFillet, IsFoundBesideTips) {
  constexpr struct {
    unsigned seed;
    size_t pieces;
  } kCases[] = {{442, 1}, {5495, 2}, {5309, 4}};
  for (const auto& [seed, pieces] : kCases) {
    SCOPED_TRACE(seed);
    FilletModel model;
    RandomSurfaces random(model.factory, seed, 100);
    VekSurface* const first = random.Make("pointed NURBS");
    VekConstantFilletTool tool(model.newest, 15);
    EXPECT_EQ(model.Blend({first, 1}, {random.Make("pointed NURBS"), 1}, tool).size(), pieces);
  }
}

// A bump that is nothing beside the ball bends smoothly all the same: the ball leans on it all round its top.
TEST(ConstantFillet, RollsOnBumpsThatAreSmallBesideTheBall) {
  FilletModel model;
  VekSurface* const bump = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 20 * u - 10, y = 20 * v - 10;
        return VekMathPoint(x + 50, y, std::exp(-(x * x + 1.2 * y * y) / 8) - 0.5);
      },
      20, 20);
  const BlendSupport floor{model.floor, 1}, top{bump, 1};
  VekConstantFilletTool tool(model.newest, 3000);
  const std::vector<BlendPiece> blend = model.Blend(floor, top, tool);
  ASSERT_EQ(blend.size(), 1u);
  ExpectRollingBall(blend[0], floor, top, 3000);
}

// The march doesn't feel ripples as low as these, and steps over many of them.
TEST(ConstantFillet, FollowsAnyNumberOfRipples) {
  constexpr int kRipples = 11000;
  constexpr double kLength = 10. * kRipples;
  BlendModel model;
  VekCurve* const ripples = model.factory->CreateHelix(
      VekMathAxis({}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)),
      VekMathPoint(0, 0.0011, 0), 10, 0, kRipples * Vek2PI);
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -5, -20, kLength + 5, 20), 1},
      wall{model.factory->CreateTabulatedCylinder(ripples, ripples->GetLimits(), VekMathVector(0, 0, 1), -20, 20), 1};
  VekConstantFilletTool tool(model.newest, 2);
  const std::vector<double> found = RunAndMeasure(*model.Create(floor, wall, tool), 2);
  EXPECT_EQ(found[0], 1);
  EXPECT_NEAR(found[1], kLength, 0.1);
}

// A track that no arcs follow is not left out without a word.
TEST(ConstantFillet, TellsWhereNoArcsFollowIt) {
  struct Interpol : VekArcInterpol {
    using VekArcInterpol::Quality;
    using VekArcInterpol::VekArcInterpol;
    double Quality(const double*) override { return 1; }
    void AllowFewArcs() { mostArcs_ = 0; }
  };
  struct Cutter : VekConnectCutter {
    using VekConnectCutter::VekConnectCutter;
    std::unique_ptr<VekConnectInterpol> CreateInterpolator() const override {
      const VekTolerance& tolerance = factory_->GetToleranceObject();
      auto interpol = std::make_unique<Interpol>(configuration_, computer_.GetLayout(), computer_.GetSides(), 5,
                                                 computer_.GetImplicitSystem(), computer_.GetDomain(),
                                                 tolerance.Resolution(), 1e-5, tolerance);
      interpol->AllowFewArcs();
      return interpol;
    }
  };
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 5);
  const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.Hill(), 1}, tool);
  VekConnectComputer& computer = *blend->CreateComputer();
  computer.Run();
  computer.Beginning();
  ASSERT_TRUE(computer.Next());
  Cutter cutter(model.factory, model.newest, computer);
  EXPECT_THROW(cutter.Run(), VekGeoOpeInternError::ThrowSmartPtr);
}

// One error among tracks that make no blend is told, whichever of them raises it.
TEST(ConstantFillet, TellsWhichErrorLeftNoBlend) {
  struct Driver : VekConnectSurSurCx2 {
    using VekConnectSurSurCx2::VekConnectSurSurCx2;
    bool CompleteCutter(VekConnectCutter&) const override {
      if (++tracks == 1) VekRaiseIntern(VekGeoOpeInternError::MarchingStop, "VekMathMaxIteration");
      return false;
    }
    mutable int tracks = 0;
  };
  FilletModel model;
  VekSurface* const log = model.factory->CreateCylinder(
      VekMathAxis({}, VekMathVector(0, 1, 0), VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)), 30, 0, 80, 0, Vek2PI);
  VekConstantFilletTool tool(model.newest, 5);
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  Driver blend(model.factory, model.newest, model.floor, 1, log, 1, itf);
  itf->Release();
  EXPECT_THROW(blend.Run(), VekGeoOpeInternError::ThrowSmartPtr);
  EXPECT_EQ(blend.tracks, 2);
}

// What is nothing for a length is a large angle on a small ball: how far a wall turns, and by how much it is bent.
TEST(ConstantFillet, IsTangentWhenSmall) {
  FilletModel model;
  VekMathGridOfPoints poles(3, 2);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(5 * i, (i == 2 ? 0.05 : 0) + 0.01 * i * j, 2 * j);
  VekSurface* const wall =
      model.factory->CreateNurbsSurface(MakeKnots(1, {0, 5, 10}, {1}), MakeKnots(1, {0, 2}), 0, poles, nullptr);
  const BlendSupport supports[2] = {{model.floor, 1}, {wall, -1}};
  for (const double radius : {0.002, 0.02, 0.3}) {
    SCOPED_TRACE(radius);
    VekConstantFilletTool tool(model.newest, radius);
    const std::vector<BlendPiece> blend = model.Blend(supports[0], supports[1], tool);
    EXPECT_EQ(blend.size(), 2u);
    for (const BlendPiece& piece : blend) ExpectRollingBall(piece, supports[0], supports[1], radius);
  }
}

// A ball between a log and a wider pipe across it: where it stands right above the axis of the log, both contacts are
// opposite to each other.
TEST(ConstantFillet, HasSectionsThatAreHalfTurns) {
  FilletModel model;
  constexpr double kBall = 5, kLog = 10;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const BlendSupport log{model.factory->CreateCylinder(VekMathAxis({}, z, -y, x), kLog, -50, 50, -1, 1), 1},
      pipe{model.factory->CreateCylinder(VekMathAxis({}, z, x, y), kLog + 2 * kBall, -50, 50, -1, 1), -1};
  VekConstantFilletTool tool(model.newest, kBall);
  int halfTurns = 0;
  for (const BlendPiece& blend : model.Blend(log, pipe, tool)) {
    VekCrvParam ends[2];
    int sense;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], sense, 0);
    for (const VekCrvParam& end : ends) {
      VekCurve* section;
      VekCrvLimits limits;
      blend.piece->CreateCurve(section, limits, end, 0);
      ASSERT_NE(section, nullptr);
      const VekMathPoint from = section->EvalPoint(limits.GetLow()), to = section->EvalPoint(limits.GetHigh());
      if (from.DistanceTo(to) < 2 * kBall - 1e-6) continue;
      ++halfTurns;
      VekCrvParam middle, there;
      middle.SetParam(0.5, limits);
      VekSurParam onBlend;
      EXPECT_NE(blend.surface->InvertPoint(section->EvalPoint(middle), onBlend), 0);
    }
  }
  EXPECT_GT(halfTurns, 0);
}

// Under a vault or a dome over its axis: a ball of half the height touches opposite places and has no section. One that
// is smaller by more than the resolution tells rolls on either side.
TEST(ConstantFillet, HasNoBallThatJustFits) {
  for (const double turn : {0., 0.3, 1.2, VekPI / 2, 2.})
    for (const bool isDome : {false, true}) {
      SCOPED_TRACE(testing::Message() << turn << isDome);
      BlendModel model;
      const VekMathAxis axis({0, 0, 0}, {0, std::cos(turn), std::sin(turn)}, {0, -std::sin(turn), std::cos(turn)},
                             {1, 0, 0});
      const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50), 1},
          roof{isDome ? static_cast<VekSurface*>(model.factory->CreateSphere(axis, 2))
                      : model.factory->CreateCylinder(axis, 2, -40, 40, 0, Vek2PI),
               -1};
      VekSurParam ends[2][2];
      for (const int k : {0, 1}) {
        const VekMathPoint foot(80 * k - 40, -2, 0);
        floor.surface->InvertPoint(foot, ends[0][k]), roof.surface->InvertPoint(foot, ends[1][k]);
      }
      VekCurve* const foot =
          isDome ? nullptr
                 : VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                       ->CreateIntCurve(model.factory->CreatePLine(ends[0][0], ends[0][1], floor.surface),
                                        model.factory->CreatePLine(ends[1][0], ends[1][1], roof.surface));
      for (const double radius : {1 - 1e-9, 1., 1 + 1e-9}) {
        VekConstantFilletTool tool(model.newest, radius);
        EXPECT_TRUE(model.Blend(floor, roof, tool).empty()) << radius;
        EXPECT_TRUE(model.Blend(floor, roof, tool, foot).empty()) << radius << " beside the edge";
      }
      VekConstantFilletTool tool(model.newest, 0.999);
      const std::vector<BlendPiece> blends = model.Blend(floor, roof, tool);
      EXPECT_FALSE(blends.empty());
      for (const BlendPiece& blend : blends) ExpectRollingBall(blend, floor, roof, 0.999);
    }
}

// A fillet round a post would touch the border of the floor from outside, or reach over it by a tenth of the
// resolution: wherever both stand, that makes no blend.
TEST(ConstantFillet, IsNoneWhereItJustTouchesABorder) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 5);
  for (int k = 0; k < 40; ++k) {
    const double a = 0.7 + 0.1 * k, b = 1.1 + 0.1 * k;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0);
    const VekMathAxis frame(VekMathPoint(1000 * k, 777 * k, -333 * k), x, y, x ^ y);
    VekSurface* const post = model.factory->CreateCylinder(frame, 10, 0, 30, 0, Vek2PI);
    VekSurface* const floor =
        model.Plane(frame.GetOrigin(), frame.GetOrigin() + x, frame.GetOrigin() + y, 15 - k % 2 * 1e-4, -50, 50, 50);
    for (const bool isPostFirst : {false, true}) {
      const std::unique_ptr<VekConnect> blend = isPostFirst ? model.Create({post, 1}, {floor, 1}, tool, true)
                                                            : model.Create({floor, 1}, {post, 1}, tool, true);
      blend->Run();
      EXPECT_EQ(blend->GetNumberOfResults(), 0) << k;
    }
  }
}

// Round a ball above a flat sheet with a dimple, whose borders it touches in four places: a march may end at any.
TEST(ConstantFillet, IsMadeOnceWhereItTouchesBorders) {
  FilletModel model;
  const VekKnotVector knots = MakeKnots(3, {0, 20, 40});
  VekMathGridOfPoints poles(5, 5);
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 5; ++j)
      poles(i, j) = VekMathPoint(knots.ParameterAssociatedToVertexRank(i + 1) - 20,
                                 knots.ParameterAssociatedToVertexRank(j + 1) - 20, i == 2 && j == 2 ? 20 : 0);
  const BlendSupport sheet{model.factory->CreateNurbsSurface(knots, knots, 0, poles, nullptr), -1},
      ball{model.factory->CreateSphere(VekMathAxis(), 10), 1};
  VekConstantFilletTool tool(model.newest, 15);
  EXPECT_NEAR(RunAndMeasure(*model.Create(ball, sheet, tool), 2)[1], 50.36, 0.01);
  EXPECT_NEAR(RunAndMeasure(*model.Create(sheet, ball, tool), 2)[2], 50.36, 0.01);
}

// The ball is just as high as the line at which two patches of the post meet.
TEST(ConstantFillet, RunsAlongALineBetweenPatches) {
  FilletModel model;
  constexpr double kRadius = 10, kBall = 5;
  VekMathGridOfPoints poles(9, 3);
  double weights[27];
  for (int i = 0; i < 9; ++i)
    for (int j = 0; j < 3; ++j) {
      const double angle = i * VekPI / 4, weight = i % 2 ? std::cos(VekPI / 4) : 1;
      poles(i, j) = VekMathPoint(kRadius * std::cos(angle) / weight, kRadius * std::sin(angle) / weight, j * kBall);
      weights[9 * j + i] = weight;
    }
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), 1},
      post{model.factory->CreateNurbsSurface(MakeKnots(2, {0, 15, 30, 45, 60}, {2, 2, 2}),
                                             MakeKnots(1, {0, kBall, 2 * kBall}), 1, poles, weights),
           1};
  VekConstantFilletTool tool(model.newest, kBall);
  const std::vector<double> ring = RunAndMeasure(*model.Create(floor, post, tool), 2);
  EXPECT_EQ(ring[0], 1);
  EXPECT_NEAR(ring[1], Vek2PI * (kRadius + kBall), 0.1);
  EXPECT_NEAR(ring[2], Vek2PI * kRadius, 0.1);
}

// Then each place of the border is one where a march could begin. A few are enough.
TEST(ConstantFillet, MayBeAsHighAsItsWall) {
  FilletModel model;
  constexpr double kBall = 5;
  VekMathGridOfPoints corners(2, 2);
  for (int i = 0; i < 4; ++i) corners(i / 2, i % 2) = VekMathPoint(i / 2 * 80 - 40, i % 2 * 80 - 40, 0);
  const VekKnotVector knots = MakeKnots(1, {0, 80});
  const BlendSupport floor{model.factory->CreateNurbsSurface(knots, knots, 0, corners, nullptr), 1},
      wall{MakePipe(model.factory, VekMathAxis(), 10, kBall), 1};
  VekConstantFilletTool tool(model.newest, kBall);
  const std::unique_ptr<VekConnect> blend = model.Create(floor, wall, tool);
  EXPECT_NEAR(RunAndMeasure(*blend, 2)[1], Vek2PI * 15, 0.1);
  EXPECT_LT(blend->GetNumberOfInits(), 100);
}

// A strip along a wavy wall is as wide as the ball, but for what rounding and importers do: the contact runs along its
// border. Only where the strip really becomes narrower than the ball, the fillet ends.
TEST(ConstantFillet, MayBeAsWideAsItsFloor) {
  FilletModel model;
  constexpr double kBall = 8;
  const auto wave = [](double u) { return VekMathPoint(100 * u, 6 * std::sin(6 * u), 0); };
  const BlendSupport wall{
      MakeSplineSurface(
          model.factory, [&](double u, double v) { return wave(u) + VekMathVector(0, 0, 40 * v); }, 100, 40, 60, 4),
      -1};
  VekConstantFilletTool tool(model.newest, kBall);
  struct Strip {
    double wider[2];  // than the ball, at its ends
    bool isEdgeNamed;
    double part;  // of the wall that has a fillet
  };
  for (const Strip& strip : {Strip{{0, 0}, false, 1},
                             {{0, 0}, true, 1},
                             {{1e-4, -1e-4}, false, 1},
                             {{-1e-4, -1e-4}, true, 1},
                             {{-5e-4, -5e-4}, false, 1},
                             {{0.02, -0.02}, false, 0.5}}) {
    SCOPED_TRACE(testing::Message() << strip.wider[0] << " " << strip.wider[1] << " " << strip.isEdgeNamed);
    const BlendSupport floor{MakeSplineSurface(
                                 model.factory,
                                 [&](double u, double v) {
                                   const VekMathVector across(-0.36 * std::cos(6 * u), 1, 0);
                                   const double width = kBall + std::lerp(strip.wider[0], strip.wider[1], u);
                                   return wave(u) + across * (v * width / across.Norm());
                                 },
                                 100, kBall, 60, 4),
                             1};
    const std::unique_ptr<VekConnect> blend = model.Create(wall, floor, tool);
    if (strip.isEdgeNamed) {
      const auto drawEdge = [&](VekSurface* on) {
        return model.factory->CreatePLine(on->CreateParam(0, 0), on->CreateParam(100, 0), on);
      };
      blend->SetCommonCurve(VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                ->CreateIntCurve(drawEdge(wall.surface), drawEdge(floor.surface)),
                            nullptr, nullptr);
    }
    const std::vector<double> found = RunAndMeasure(*blend, 2);
    EXPECT_EQ(found[0], 1);
    EXPECT_NEAR(found[1], 103 * strip.part, 1);
  }
}

// Of a lying pipe that comes from elsewhere, the ball touches the seam: there its surface has a slight kink. The blend
// on the other side of the pipe is as long.
TEST(ConstantFillet, RunsAlongTheSeamOfAnImportedPipe) {
  constexpr double kLength = 40;
  for (const double accuracy : {1e-5, 1e-3}) {
    FilletModel model;
    const double radius = 4;
    const VekSurface* const pipe = model.factory->CreateCylinder(
        VekMathAxis(VekMathPoint(20, 0, radius), {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 10, 0, kLength, 0, Vek2PI);
    const std::unique_ptr<VekFrFApproxSurface> imported(
        VekCreateFrFApproxSurface(model.factory, model.newest, pipe, pipe->GetLimits(), accuracy, VekSkillRunNow));
    VekConstantFilletTool ball(model.newest, radius);
    VekChamferTool chamfer(model.newest, radius, radius, VekChamferApproxD1D2ToolType);
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&ball, &chamfer}) {
      const auto blend = model.Create({model.floor, 1}, {imported->GetResult(), 1}, *tool, true);
      const std::vector<double> lengths = RunAndMeasure(*blend, 2);
      EXPECT_EQ(lengths[0], 2) << accuracy;
      for (const size_t i : {1, 2}) EXPECT_NEAR(lengths[i], 2 * kLength, 1e-3) << accuracy;
    }
  }
}

// Great circles of balls from elsewhere lead through both poles, and between them along the lines where patches meet.
// Beside a pole, the parameter across such a line is known roughly only.
TEST(ConstantFillet, RunsThroughThePolesOfAnImportedBall) {
  FilletModel model;
  for (const double radius : {2, 3, 5}) {
    VekSurface* const ball = MakeImported(model.factory, 0, radius, -VekPIBY2, 4);
    for (const double size : {0.5, 1.}) {
      const BlendSupport floor{model.Plane({0, 0, -size}, {1, 0, -size}, {0, 1, -size}, -30, -30, 30, 30), 1};
      VekConstantFilletTool fillet(model.newest, size);
      VekChamferTool chamfer(model.newest, size, size, VekChamferApproxD1D2ToolType);
      for (const int side : {-1, 1})
        for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&fillet, &chamfer}) {
          const std::vector<double> lengths = RunAndMeasure(*model.Create(floor, {ball, side}, *tool), 2);
          EXPECT_EQ(lengths[0], 2) << radius << " " << size << " " << side;
          EXPECT_NEAR(lengths[2], Vek2PI * radius, 0.01) << radius << " " << size << " " << side;
        }
    }
  }
}

// The ball touches one ring all along its seam, and the other one from above.
TEST(ConstantFillet, IsMadeOnceAlongTheSeamOfAnImportedRing) {
  FilletModel model;
  const BlendSupport ring{MakeImported(model.factory, 3, 1, 0, 8), 1},
      below{MakeImported(model.factory, 5, 1, 0, 8, -2), 1};
  VekConstantFilletTool ball(model.newest, 1);
  const std::vector<double> lengths = RunAndMeasure(*model.Create(ring, below, ball), 2);
  EXPECT_EQ(lengths[0], 2);
  EXPECT_NEAR(lengths[1], Vek2PI * (4 + 3), 0.1);
}

// A sheet cuts a ring into two outer and two inner edges, each pair of which meets at the seam round the ring. The ball
// touches the ring from inside, all along its other seam: each edge has its own blend, and not that of the next one.
TEST(ConstantFillet, IsThatOfItsEdgeAlongASeam) {
  FilletModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), up(0, 0, 1);
  const BlendSupport ring{model.factory->CreateTorus(VekMathAxis({0, 0, 0}, x, y, up), 5, 0, Vek2PI, 2, 0, Vek2PI), -1},
      sheet{model.Plane({0, 0, -1}, {1, 0, -1}, {0, 1, -1}, -1, -3, 7, 5), 1};
  VekConstantFilletTool ball(model.newest, 1);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, ring.surface, sheet.surface, VekSkillRunNow));
  int edges = 0;
  for (; meeting->NextCurve(); ++edges) {
    const std::unique_ptr<VekConnect> blend = model.Create(sheet, ring, ball, true);
    blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
    EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 1) << edges;
  }
  EXPECT_EQ(edges, 4);
}

// The seam of a funnel cuts its edge on a ring in two. The ball that just fits into the ring stands beside both parts,
// and touches the ring all round: each part has its half of that.
TEST(ConstantFillet, IsSharedByTheEdgesBesideABallThatJustFits) {
  FilletModel model;
  const VekMathAxis axis({0, 0, 4}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  const BlendSupport funnel{model.factory->CreateCone(axis, 5, VekPI / 3, 0, Vek2PI, -5, 5), -1};
  for (const double range : {1., 1000.}) {
    const BlendSupport ring{MakeImported(model.factory, 10, 3, 0, 8, 0, range), -1};
    VekConstantFilletTool ball(model.newest, 3);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, funnel.surface, ring.surface, VekSkillRunNow));
    std::vector<double> lengths;
    while (meeting->NextCurve()) {
      const std::unique_ptr<VekConnect> blend = model.Create(funnel, ring, ball, true);
      blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
      lengths.push_back(RunAndMeasure(*blend, 2)[2]);
    }
    std::sort(lengths.begin(), lengths.end());
    ASSERT_EQ(lengths.size(), 3u);
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(lengths[size_t(k)], 3 * (k < 2 ? VekPI : Vek2PI), 0.01) << range;
  }
}

// The control points at a corner of a drawing coincide: there the wall stands still, and goes on after an arc.
TEST(ConstantFillet, RunsEvenlyPastACornerWhereAWallStandsStill) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  for (const double radius : {2., 4., 10.})
    for (const double turn : {0., 0.3, 1., 2.}) {
      const double length = 3 * radius;
      const VekMathPoint drawn[] = {
          {radius, 0, 0}, {radius, radius, 0}, {0, radius, 0}, {0, radius, 0}, {-length, radius, 0}};
      VekMathGridOfPoints poles(5, 2);
      std::vector<double> weights;
      for (int j = 0; j < 2; ++j)
        for (int i = 0; i < 5; ++i) {
          const double x = drawn[i].GetX(), y = drawn[i].GetY();
          poles(i, j) = VekMathPoint(x * std::cos(turn) - y * std::sin(turn), x * std::sin(turn) + y * std::cos(turn),
                                     j ? 20 : -5);
          weights.push_back(i == 1 ? std::sqrt(0.5) : 1);
        }
      VekSurface* const wall =
          model.factory->CreateNurbsSurface(MakeKnots(2, {0, VekPIBY2 * radius, VekPIBY2 * radius + length}, {2}),
                                            MakeKnots(1, {0, 25}), 1, poles, weights.data());
      VekConstantFilletTool tool(model.newest, 1);
      const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {wall, 1}, tool, true);
      EXPECT_NEAR(RunAndMeasure(*blend, 1)[1], VekPIBY2 * (radius + 1) + length, 0.01) << radius << " " << turn;
      int arcs = 0;
      for (blend->Beginning(); blend->Next();) arcs += blend->GetPiece()->GetGuide(0)->GetNumberOfArcs();
      EXPECT_LE(arcs, 4) << radius << " " << turn;
    }
}

// The pipe was imported in many arcs, with few decimals: between them it turns slightly, and its foot is cut into
// edges. Together they get the whole fillet.
TEST(ConstantFillet, IsSharedByTheEdgesOfARoundedPipe) {
  constexpr int kArcs = 16;
  constexpr double kRounding = 0.005;
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -50, 50, 50);
  const double half = VekPI / kArcs;
  std::vector<double> knots;
  for (int i = 0; i <= kArcs; ++i) knots.push_back(i);
  int parted = 0;
  for (int number = 0; number < 12; ++number) {
    const double radius = 2 + number % 6, turn = 0.3 * number;
    VekMathGridOfPoints poles(2 * kArcs + 1, 2);
    std::vector<double> weights;
    for (int j = 0; j < 2; ++j)
      for (int i = 0; i <= 2 * kArcs; ++i) {
        const double weight = i % 2 ? std::cos(half) : 1, angle = turn + half * (i % (2 * kArcs));
        const auto round = [&](double x) { return std::round(x / kRounding) * kRounding; };
        poles(i, j) = VekMathPoint(round(radius / weight * std::cos(angle)), round(radius / weight * std::sin(angle)),
                                   j ? 20 : -5);
        weights.push_back(weight);
      }
    VekSurface* const pipe = model.factory->CreateNurbsSurface(MakeKnots(2, knots, std::vector<int>(kArcs - 1, 2)),
                                                               MakeKnots(1, {0, 25}), 1, poles, weights.data());
    const std::unique_ptr<VekIntersectionSurSur> foot(
        VekCreateIntersection(model.factory, model.newest, floor, pipe, VekSkillRunNow));
    parted += foot->GetNumberOfCurves() > 2;
    VekConstantFilletTool tool(model.newest, 1);
    double length = 0;
    while (foot->NextCurve()) {
      const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {pipe, 1}, tool, true);
      blend->SetCommonCurve(foot->GetEdgeCurve(), nullptr, nullptr);
      length += RunAndMeasure(*blend, 1)[1];
    }
    EXPECT_NEAR(length, Vek2PI * (radius + 1), 0.15) << number;
  }
  EXPECT_GT(parted, 3);
}

// The seams of a pipe and of a strut that leans on it cut their edge in three. In the sharp corner above the strut the
// blend runs far from the edge, and its seams lie elsewhere: each edge still gets its own piece.
TEST(ConstantFillet, GoesRoundALeaningStrutEdgeByEdge) {
  const struct { double pipe, seam, start, radius; } cases[] = {{15, 0.1, 2.4, 2}, {20, 0.2, 1.6, 3}};
  for (const auto& c : cases) {
    FilletModel model;
    constexpr double kLean = 10 * VekDegreeToRadian;
    const VekMathVector up(0, 0, 1), y(0, 1, 0), along(std::sin(kLean), 0, std::cos(kLean)),
        x = (y ^ along) * std::cos(c.start) + y * std::sin(c.start), seam(std::cos(c.seam), std::sin(c.seam), 0);
    const BlendSupport strut{
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint(), x, along ^ x, along), 5, 0, 250, 0, Vek2PI), 1},
        pipe{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, -300), seam, up ^ seam, up), c.pipe, 0, 600,
                                           0, Vek2PI),
             1};
    VekConstantFilletTool ball(model.newest, c.radius);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, strut.surface, pipe.surface, VekSkillRunNow));
    EXPECT_EQ(meeting->GetNumberOfCurves(), 3);
    double sum = 0;
    while (meeting->NextCurve()) {
      const std::unique_ptr<VekConnect> blend = model.Create(strut, pipe, ball);
      blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
      const std::vector<double> part = RunAndMeasure(*blend, 2);
      EXPECT_EQ(part[0], 1) << c.pipe;
      sum += part[1];
    }
    EXPECT_NEAR(sum, RunAndMeasure(*model.Create(strut, pipe, ball), 2)[1], 0.1) << c.pipe;
  }
}

// Two roundings touch each other in a point of their upper borders, and there a ball below them has no room left.
TEST(ConstantFillet, ReachesThePointWhereSupportsAndBordersTouch) {
  FilletModel model;
  const double a = 0.7, b = 1.1;
  const VekMathVector turned[3] = {{std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)},
                                   {-std::sin(a), std::cos(a), 0},
                                   {std::cos(a) * std::sin(b), std::sin(a) * std::sin(b), std::cos(b)}};
  const VekMathVector drawn[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  for (const VekMathVector* const frame : {drawn, turned}) {
    const auto round = [&](double centre, double radius) {
      return BlendSupport{
          model.factory->CreateTorus(VekMathAxis(VekMathPoint() + frame[0] * centre, frame[0], frame[1], frame[2]),
                                     radius, 0, Vek2PI, 1, 0, VekPIBY2),
          1};
    };
    VekConstantFilletTool tool(model.newest, 3);
    const std::vector<double> both = RunAndMeasure(*model.Create(round(0, 9), round(12, 3), tool), 2);
    EXPECT_EQ(both[0], 2);
    EXPECT_NEAR(both[1], 2 * 5.737, 0.02);
    EXPECT_NEAR(both[2], 2 * 5.229, 0.02);
  }
}

// Whoever asks again gets the borders that the contacts know, and new ones for other stretches.
TEST(ConstantFillet, KeepsItsBorders) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::vector<BlendPiece> blend = model.Blend({model.floor, 1}, {model.Hill(), 1}, tool);
  ASSERT_EQ(blend.size(), 1u);
  VekCrvParam start, end, middle;
  int sense;
  blend[0].piece->GetSupportCurveLimits(start, end, sense, 0);
  middle.SetParam(0.5 * (start.GetParam() + end.GetParam()), nullptr);
  for (const bool isWhole : {true, false}) {
    BlendPiece again{blend[0].piece, nullptr, 0, {}};
    again.piece->CreateSurface(again.surface, again.orientation, start, isWhole ? end : middle, 0, 15,
                               again.borders.data());
    EXPECT_EQ(again.surface, blend[0].surface);
    for (size_t i = 0; i < 2; ++i) EXPECT_EQ(again.borders[i] == blend[0].borders[i], isWhole);
  }
}

// Whatever stretch is asked for, the surface and its borders on the supports hold the places told before; the sections
// stand where they were asked for. A surface that is there does not grow.
TEST(ConstantFillet, HoldsAnExtendedRange) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6), conic(model.newest, 6);
  conic.SetConicalSection(0.4);
  const struct {
    VekSurface* other;
    VekConnectTool* tool;
  } cases[] = {{model.wall, &tool}, {model.Hill(), &tool}, {model.Hill(), &conic}};
  for (const auto& c : cases) {
    const std::unique_ptr<VekConnect> driver = model.Create({model.floor, 1}, {c.other, 1}, *c.tool);
    driver->Run();
    driver->Beginning();
    ASSERT_TRUE(driver->Next());
    VekConnectPieceCx2& piece = *driver->GetPiece();
    VekCrvParam start, end;
    int sense;
    piece.GetSupportCurveLimits(start, end, sense, 0);
    const auto at = [&](double ratio) {
      return piece.GetGuide(0)->CreateParam(start.GetParam() + ratio * (end.GetParam() - start.GetParam()));
    };
    piece.ExtendTrackRange(at(0.8), at(0.7), 0);
    piece.ExtendTrackRange(at(0.2), at(0.3), 0);
    for (const bool isFirst : {true, false}) {
      BlendPiece made{&piece, nullptr, 0, {}};
      piece.CreateSurface(made.surface, made.orientation, at(0.4), at(0.5), 0, 15, made.borders.data());
      const struct {
        size_t border;
        double low, high;  // where it ends on the floor
      } borders[] = {{0, 0.2, 0.8}, {2, 0.4, 0.4}, {3, 0.5, 0.5}};
      for (const auto& b : borders) {
        SCOPED_TRACE(std::string(made.surface->IsA()) + " " + std::to_string(b.border) + (isFirst ? "" : " again"));
        const auto* const border = dynamic_cast<const VekCurve*>(made.borders[b.border]);
        ASSERT_NE(border, nullptr);
        const VekMathPoint low = border->EvalPoint(border->GetLimits().GetLow()),
                           high = border->EvalPoint(border->GetLimits().GetHigh());
        EXPECT_LT(low.DistanceTo(piece.GetGuide(0)->EvalPoint(at(b.low))), 1e-3);
        if (b.border == 0) {
          EXPECT_LT(high.DistanceTo(piece.GetGuide(0)->EvalPoint(at(b.high))), 1e-3);
        }
      }
      piece.ExtendTrackRange(start, end, 0);
    }
  }
}

// A closed fillet starts from a place that was found by a search, and is tangent there, too. These surfaces were found
// by chance.
TEST(ConstantFillet, ClosesExactlyWhenSmall) {
  FilletModel model;
  RandomSurfaces random(model.factory, 361, 100);
  const BlendSupport first{random.Make("turned NURBS"), 1}, second{random.Make("turned NURBS"), 1};
  VekConstantFilletTool tool(model.newest, 0.002);
  const std::vector<BlendPiece> blend = model.Blend(first, second, tool);
  ASSERT_EQ(blend.size(), 1u);
  ExpectRollingBall(blend[0], first, second, 0.002);
}

// Supports are left at their limits, but for those that are marked.
TEST(ConstantFillet, KeepsToLimits) {
  FilletModel model;
  VekNurbsSurface* const hill = model.Hill();
  VekConstantFilletTool tool(model.newest, 6);
  const VekSurLimits parts[2] = {{20, -100, 60, 100, model.floor->GetParamReference()},
                                 {40, 0, 80, 120, hill->GetParamReference()}};
  for (const int marks : {0, 1, 2, 3}) {
    SCOPED_TRACE(marks);
    const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {hill, 1}, tool);
    blend->SetSurfaceLimits(&parts[0], &parts[1]);
    for (int i = 0; i < 2; ++i)
      if (marks & 1 << i) blend->MarkSupport(i);
    blend->Run();
    ASSERT_EQ(blend->GetNumberOfResults(), 1);
    blend->Beginning(), blend->Next();
    double start[14], end[14];
    blend->GetPiece()->GetEndPoints(start, end);
    // Along the floor and along the hill: one of both ends on its limit.
    EXPECT_NEAR(marks & 2 ? start[0] : start[2], marks & 2 ? 20 : 40, 1e-6);
    EXPECT_NEAR(marks & 1 ? end[2] : end[0], marks & 1 ? 80 : 60, 1e-6);
  }
}

// Of the two fillets beside a log that lies on the floor, the one along the given edge is made.
TEST(ConstantFillet, BeginsAtTheCommonEdge) {
  FilletModel model;
  constexpr double kRadius = 20, kSunk = 0.9;  // the angle from the bottom to where the floor cuts the log
  VekSurface* const log =
      model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, kRadius * std::cos(kSunk)), VekMathVector(0, 0, -1),
                                                VekMathVector(0, 1, 0), VekMathVector(1, 0, 0)),
                                    kRadius, 0, 100, -3, 3);
  const BlendSupport floor{model.floor, 1}, round{log, 1};
  VekConstantFilletTool tool(model.newest, 7);
  EXPECT_EQ(model.Blend(floor, round, tool).size(), 2u);
  for (const int side : {1, -1}) {
    const double y = side * kRadius * std::sin(kSunk);
    VekSurParam ends[2][2];
    for (int k = 0; k < 2; ++k) {
      ASSERT_TRUE(model.floor->InvertPoint(VekMathPoint(100 * k, y, 0), ends[0][k]));
      ASSERT_TRUE(log->InvertPoint(VekMathPoint(100 * k, y, 0), ends[1][k]));
    }
    VekIntCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                  ->CreateIntCurve(model.factory->CreatePLine(ends[0][0], ends[0][1], model.floor),
                                                   model.factory->CreatePLine(ends[1][0], ends[1][1], log));
    const std::vector<BlendPiece> blend = model.Blend(floor, round, tool, edge);
    ASSERT_EQ(blend.size(), 1u);
    ExpectRollingBall(blend[0], floor, round, 7);
    EXPECT_GT(side * blend[0].surface->EvalPoint(blend[0].surface->GetLimits().GetLow())[1], std::fabs(y) - 7);
  }
}

// The edge is the seam of a pipe that a wall divides: on one side of it the pipe begins, on the other one it ends.
TEST(ConstantFillet, BeginsOnEitherSideOfASeam) {
  FilletModel model;
  const BlendSupport pipe{model.factory->CreateCylinder(VekMathAxis(), 10, 0, 30, 0, Vek2PI), -1};
  VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, -20, 0, 20, 30);
  VekIntCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
          ->CreateIntCurve(model.factory->CreatePLine(wall->CreateParam(10, 0), wall->CreateParam(10, 30), wall),
                           model.factory->CreatePLine(pipe.surface->CreateParam(0, 0), pipe.surface->CreateParam(0, 30),
                                                      pipe.surface));
  VekConstantFilletTool tool(model.newest, 2);
  for (const int side : {1, -1}) {
    const std::vector<BlendPiece> blend = model.Blend({wall, side}, pipe, tool, edge);
    ASSERT_EQ(blend.size(), 1u) << side;
    EXPECT_GT(blend[0].surface->EvalPoint(blend[0].surface->GetLimits().GetLow())[0], 0) << side;
  }
}

// Two pipes of one width cross: the fillets along both seams end where the pipes touch, and have no width there. Where
// the pipes themselves are closed makes no difference.
TEST(ConstantFillet, EndsWhereTheSupportsTouch) {
  FilletModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekConstantFilletTool tool(model.newest, 5);
  for (const double seam : {0.3, 1.2, 2.5, 4.4}) {
    SCOPED_TRACE(seam);
    const double end = seam + 6.28318530717958648;
    const BlendSupport pipes[2] = {
        {model.factory->CreateCylinder(VekMathAxis({}, y, z, x), 20, -80, 80, seam, end), 1},
        {model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 20, -80, 80, seam, end), 1}};
    int closed = 0;
    for (const BlendPiece& piece : model.Blend(pipes[0], pipes[1], tool)) {
      ExpectRollingBall(piece, pipes[0], pipes[1], 5);
      double ends[2][14];
      piece.piece->GetEndPoints(ends[0], ends[1]);
      for (const double* row : ends)
        if (row[13] < 1e-6) {
          ++closed;
          EXPECT_NEAR(std::fabs(row[11]), 25, 1e-6);  // the centre above the place
        }
    }
    EXPECT_EQ(closed, 8);
  }
}

// Places are carried across the blend and back, and the contacts know their image on the surface.
TEST(ConstantFillet, ReportsAcross) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const BlendPiece blend = model.Blend({model.floor, 1}, {model.Hill(), 1}, tool).at(0);
  for (int from = 0; from < 2; ++from) {
    VekGeometry* contact;
    int side;
    blend.piece->GetSupportContact(from, contact, side);
    const auto* const curve = static_cast<const VekCurve*>(contact);
    EXPECT_NE(curve->GetPCurve(blend.surface), nullptr);
    for (int k = 0; k <= 10; ++k) {
      VekCrvParam there, back, at;
      at.SetParam(0.1 * k, curve->GetLimits());
      blend.piece->Report(from, at, 1 - from, there);
      blend.piece->Report(1 - from, there, from, back);
      EXPECT_NEAR(back.GetParam(), at.GetParam(), 1e-6);

      VekCurve* section;
      VekCrvLimits limits;
      blend.piece->CreateCurve(section, limits, at, from, from, 1 - from);
      ASSERT_NE(section, nullptr);
      EXPECT_LT(section->EvalPoint(limits.GetLow()).DistanceTo(curve->EvalPoint(at)), 1e-3);
      for (const double across : {0., 0.3, 1.}) {
        VekCrvParam on;
        VekSurParam onBlend;
        on.SetParam(across, limits);
        EXPECT_TRUE(blend.surface->InvertPoint(section->EvalPoint(on), onBlend));
      }
    }
  }
}

// A place on the surface leads to that on the contact which its section has.
TEST(ConstantFillet, ReportsFromItsSurface) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 5);
  const BlendSupport floor{model.floor, 1};
  for (VekSurface* const other :
       {model.wall, static_cast<VekSurface*>(model.Hill()),
        static_cast<VekSurface*>(model.factory->CreateCylinder(kUpright, 20, -50, 50, 0, 3))}) {
    const std::vector<BlendPiece> blend = model.Blend(floor, {other, 1}, tool);
    ASSERT_FALSE(blend.empty());
    for (int i = 0; i < 2; ++i) {
      VekCrvParam start, end, at, back;
      int side;
      blend[0].piece->GetSupportCurveLimits(start, end, side, i);
      at.SetParam(0.3 * start.GetParam() + 0.7 * end.GetParam(), nullptr);
      VekSurParam place, across;
      ASSERT_TRUE(blend[0].surface->InvertPoint(blend[0].piece->GetGuide(i)->EvalPoint(at), place));
      blend[0].piece->ReportFromConnectSurface(place, 1 - i, back);
      blend[0].piece->Report(1 - i, back, i, back);
      EXPECT_NEAR(back.GetParam(), at.GetParam(), 1e-3);
    }
  }
  // Places on a surface are known to the resolution, so they may lie a hair beyond its end.
  const BlendPiece blend = model.Blend(floor, {model.wall, 1}, tool)[0];
  const VekSurParam end = blend.surface->GetLimits().GetHigh();
  VekCrvParam last, hairBeyond;
  blend.piece->ReportFromConnectSurface(end, 0, last);
  blend.piece->ReportFromConnectSurface(blend.surface->CreateParam(end.GetParamU(), end.GetParamV() + 5e-4), 0,
                                        hairBeyond);
  EXPECT_EQ(hairBeyond.GetParam(), last.GetParam());
}

// Between upright planes: a gap counts as it is, and a wrong direction by the radius.
TEST(ConstantFillet, EstimatesGaps) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 5);
  std::unique_ptr<VekConnect> driver = model.Create({model.floor, 1}, {model.wall, 1}, tool);
  driver->SetUseMaxLimits(true);  // nothing to these blends, as the spine
  EXPECT_TRUE(driver->SetSpineLimits(VekCrvParam(), 1));
  const std::vector<BlendPiece> blend = model.Blend(std::move(driver));
  ASSERT_EQ(blend.size(), 1u);
  const double none[3] = {}, up[3] = {0, 0, 0.01}, along[3] = {2, 0, 0}, turn[3] = {0, 0.02, 0};
  const struct {
    const double *deviation, *change;
    double gap;
  } cases[] = {{none, none, 0}, {up, none, 0.01}, {none, turn, 0.05 * (1 + std::log10(2.5))}};
  for (const auto& c : cases) {
    VekCrvParam start, end;
    int side;
    double gap;
    blend[0].piece->GetSupportCurveLimits(start, end, side, 0);
    EXPECT_TRUE(blend[0].piece->ComputeMaxGap(0, start, c.deviation, c.change, along, gap));
    EXPECT_NEAR(gap, c.gap, 1e-9);
  }

  // Of two places the worst of each.
  VekCrvParam ends[2];
  int side;
  blend[0].piece->GetSupportCurveLimits(ends[0], ends[1], side, 0);
  VekMathSetOfLongs supports;
  VekListPtrVekCrvParam places;
  for (VekCrvParam& end : ends) supports.AddElement(0), places.Append(&end);
  VekMathSetOfVectors deviations(2), changes(2), tangents(2);
  deviations[1] = VekMathVector(up), changes[0] = VekMathVector(turn), tangents[0] = tangents[1] = VekMathVector(along);
  VekRawColldouble gaps;
  EXPECT_FALSE(blend[0].piece->ComputeMaxGapAtWorstPoint(supports, {}, deviations, changes, tangents, gaps));
  ASSERT_TRUE(blend[0].piece->ComputeMaxGapAtWorstPoint(supports, places, deviations, changes, tangents, gaps));
  ASSERT_EQ(gaps.Size(), 4);
  double both;
  EXPECT_TRUE(blend[0].piece->ComputeMaxGap(0, ends[1], up, turn, along, both));
  EXPECT_EQ(gaps[4], both);
}

// A ball as wide as the hole rests on the bottom: half a sphere, which touches it in a point.
TEST(ConstantFillet, RestsOnTheBottomOfAHole) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 20);
  const BlendSupport bottom{model.floor, 1},
      hole{model.factory->CreateCylinder(kUpright, 20, -30, 30, 0, 6.28318530717958648), -1};
  for (const int resting : {0, 1}) {
    const std::vector<BlendPiece> blend =
        resting == 0 ? model.Blend(bottom, hole, tool) : model.Blend(hole, bottom, tool);
    ASSERT_EQ(blend.size(), 1u);
    EXPECT_TRUE(blend[0].surface->GetBasicSurface()->IsATypeOf(VekSphere::kType));
    VekGeometry* contact;
    int side;
    blend[0].piece->GetSupportContact(resting, contact, side);
    const auto* const point = dynamic_cast<const VekPoint*>(contact);
    ASSERT_NE(point, nullptr);
    EXPECT_LT(point->GetMathPoint().DistanceTo(VekMathPoint(50, 0, 0)), 1e-3);
    EXPECT_EQ(side, -blend[0].piece->GetContactOrientation(1 - resting));
  }
}

// A ball as wide as both supports is blocked: the blend is what lies between the circles on which it touches them. On
// the conical bottom of a hole, with or without its apex, this is a ring; in a bend of two pipes, a wedge.
TEST(ConstantFillet, RestsBetweenSupports) {
  FilletModel model;
  constexpr double kRound = 6.28318530717958648, kSlope = 0.6;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekConstantFilletTool tool(model.newest, 20);
  // The cone's apex lies below: the ball touches it where the normals point to its centre.
  VekSurface* const hole = model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 20, -30, 30, 0, kRound);
  const auto makeBottom = [&](double from) {
    return model.factory->CreateCone(VekMathAxis(VekMathPoint(0, 0, -20 / std::sin(kSlope)), x, y, z), 0, kSlope, 1,
                                     1 + kRound, from, 60);
  };
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis({}, y, z, x), 20, -50, 50, 0.3, 0.3 + kRound);
  for (VekSurface* other : std::initializer_list<VekSurface*>{makeBottom(1), makeBottom(0), pipe}) {
    SCOPED_TRACE(other->IsA());
    double length = 0;
    for (const BlendPiece& piece : model.Blend({hole, -1}, {other, -1}, tool)) {
      ExpectRollingBall(piece, {hole, -1}, {other, -1}, 20);
      double ends[2][14];
      piece.piece->GetEndPoints(ends[0], ends[1]);
      length += std::fabs(ends[1][0] - ends[0][0]);
    }
    EXPECT_NEAR(length, (other == pipe ? 0.5 : 1) * kRound * 20, 1e-6);
  }
}

// A tube touches a ball from inside, and another one crosses a tube of its own radius. Where they touch, the fillets
// have no width, but normals, which are those beside.
TEST(ConstantFillet, HasNormalsWhereItsSupportsTouch) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 1), larger(model.newest, 2);
  for (int turn = 0; turn < 6; ++turn) {
    const double a = 0.7 * turn, b = 1.1 * turn;
    const VekMathVector x(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), -std::sin(b)),
        y(-std::sin(a), std::cos(a), 0), z = x ^ y;
    const VekMathPoint middle(3.7, -8.3, 5.9), centre = middle + 5 * z;
    VekSurface *const ball = model.factory->CreateSphere(VekMathAxis(centre, x, y, z), 4),
                      *const tube = model.factory->CreateCylinder(VekMathAxis(centre + 3 * x, x, y, z), 1, -15, 15, 0,
                                                                  6.28318530717958648);
    VekSurface *const pipe = model.factory->CreateCylinder(VekMathAxis(middle - 40 * x, z, x ^ z, x), 20, 0, 80, 0,
                                                           Vek2PI),
                      *const branch = model.factory->CreateCylinder(VekMathAxis(middle, x, y, z), 20, 0, 50, 0, Vek2PI);
    std::vector<BlendPiece> blends = model.Blend({tube, 1}, {ball, 1}, tool);
    EXPECT_EQ(blends.size(), 4u) << turn;
    for (const int side : {1, -1})
      for (const BlendPiece& blend : model.Blend({pipe, side}, {branch, side}, larger)) blends.push_back(blend);
    for (const BlendPiece& blend : blends)
      for (const double end : {0., 1.}) {
        VekMathVector normals[2];
        for (const int i : {0, 1}) {
          VekSurParam at;
          at.SetParam(i ? std::fabs(end - 1e-3) : end, 0.5, blend.surface->GetLimits());
          ASSERT_TRUE(blend.surface->EvalNormal(at, normals[i]));
        }
        EXPECT_GT(normals[0] * normals[1], 0.9) << turn;
      }
  }
}

// The ball turns about a point: around it where the surface is wide enough, else from border to border.
TEST(ConstantFillet, TurnsAboutAPoint) {
  FilletModel model;
  const VekMathPoint above(20, 10, 5), overHill(40, -10, 3), atBorder(149, 10, 5);
  VekSurface* const hill = model.Hill();
  const struct {
    const char* name;
    VekMathPoint point;
    VekSurface* surface;
    size_t pieces;
  } cases[] = {{"plane", above, model.floor, 1}, {"hill", overHill, hill, 1}, {"border", atBorder, model.floor, 1}};
  constexpr double kRadius = 4;
  VekConstantFilletTool round(model.newest, kRadius), conic(model.newest, kRadius);
  conic.SetConicalSection(0.6);
  for (const auto& c : cases)
    for (VekConstantFilletTool* const tool : {&round, &conic}) {
      SCOPED_TRACE(testing::Message() << c.name << " " << tool->GetSectionType());
      const std::vector<BlendPiece> blend =
          model.Blend({nullptr, 0, model.factory->CreateCartesianPoint(c.point)}, {c.surface, 1}, *tool);
      ASSERT_EQ(blend.size(), c.pieces);
      for (int i = 0; i <= 40; ++i) {
        const auto* const border = dynamic_cast<const VekPCurve*>(blend[0].borders[1]);
        ASSERT_NE(border, nullptr);
        VekCrvParam at;
        at.SetParam(i / 40., border->GetLimits());
        VekSurParam onBlend, foot;
        border->GetSurParam(at, onBlend);
        const VekMathPoint contact = blend[0].surface->EvalPoint(onBlend);
        ASSERT_NE(c.surface->InvertPoint(contact, foot), 0) << i;
        VekMathVector normal, own;
        ASSERT_TRUE(c.surface->EvalNormal(foot, normal) && blend[0].surface->EvalNormal(onBlend, own));
        EXPECT_LT((normal ^ own).Norm(), 2e-4);
        const VekMathPoint centre = contact + normal * kRadius;
        EXPECT_NEAR(centre.DistanceTo(c.point), kRadius, 1e-3);
        EXPECT_TRUE(blend[0].surface->InvertPoint(c.point, foot));
      }
    }
}

// What a blend works with is gone when it is deleted, and what it cannot make leaves nothing.
TEST(ConstantFillet, LeavesNothingBehind) {
  FilletModel model;
  VekNurbsSurface* const hill = model.Hill();
  const int before = model.factory->GetNumberOfObjects();
  const auto run = [&](const BlendSupport& other, double radius, int pieces) {
    VekConstantFilletTool tool(model.newest, radius);
    const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, other, tool);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), pieces);
  };
  run({hill, 1}, 6, 1);
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
  VekSurface* surface = nullptr;
  {
    VekConstantFilletTool tool(model.newest, 6);
    const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {hill, 1}, tool);
    blend->Run(), blend->Beginning(), blend->Next();
    VekCrvParam start, end;
    int side, status = 0;
    blend->GetPiece()->GetSupportCurveLimits(start, end, side, 0);
    blend->GetPiece()->CreateSurface(surface, status, start, end, 0, 0, nullptr);
  }
  model.factory->Remove(surface, 1);
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
  run({hill, 1}, 1000, 0);       // no room for the ball
  run({model.floor, -1}, 6, 0);  // a surface with itself
  // Between the floor and a rounding that is tangent to it a ball touches both in one place, whatever its radius; one
  // of the rounding's own has no way of its own.
  VekSurface* const rounding =
      model.factory->CreateCylinder(VekMathAxis({0, 0, 6}, {0, 1, 0}, {0, 0, 1}, {1, 0, 0}), 6, -20, 100, 0, 6.2);
  for (const double radius : {6., 6.0001, 6.01, 5.9}) run({rounding, -1}, radius, 0);
  model.factory->Remove(rounding);
  EXPECT_THROW(run({hill, 1}, 0, 0), VekError::ThrowSmartPtr);
  EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
}

// Wherever it is stopped, a blend leaves nothing and can be run again.
TEST(ConstantFillet, CanBeInterrupted) {
  static int asked, last;
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.Hill(), 1}, tool);
  const int before = model.factory->GetNumberOfObjects();
  blend->EnableInterrupt([](int, int) -> unsigned char { return ++asked > last; });
  for (last = 0;; last += 1 + last / 2) {
    SCOPED_TRACE(last);
    asked = 0;
    try {
      blend->Run();
      break;
    } catch (const VekError::ThrowSmartPtr& caught) {
      EXPECT_STREQ(caught->GetMsgId(), "Interrupted");
      EXPECT_EQ(blend->GetNumberOfResults(), 0);
      EXPECT_EQ(model.factory->GetNumberOfObjects(), before);
    }
  }
  EXPECT_GT(last, 10);
  EXPECT_EQ(blend->GetNumberOfResults(), 1);
}

// Else there would be no blend, and nobody to say why.
TEST(ConstantFillet, RefusesWhatMakesNoSense) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.Hill(), 1}, tool);
  EXPECT_THROW(blend->SetSupportLimits(0, VekSurLimits(std::nan(""), 0, 50, 80, model.floor->GetParamReference())),
               VekGeoOpeInputError::ThrowSmartPtr);
  const double tooFew[3] = {30, 6, 30};
  VekMathSetOfPointsND starts(3);
  starts.AddPoint(tooFew);
  blend->SetStartingPoints(&starts, VekIntersectionSignUnknown, false);
  EXPECT_THROW(blend->Run(), VekGeoOpeInputError::ThrowSmartPtr);
  blend->SetStartingPoints(nullptr, VekIntersectionSignUnknown, false);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 1);
}

// A part of a support is the same from whichever corner it is given.
TEST(ConstantFillet, TakesLimitsFromAnyCorner) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6);
  std::vector<int> points[2];
  for (const bool isFirstHigh : {false, true}) {
    std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.wall, 1}, tool);
    const double u[2] = {10, 50};
    blend->SetSupportLimits(0, VekSurLimits(u[isFirstHigh], -80, u[!isFirstHigh], 0, model.floor->GetParamReference()));
    for (const BlendPiece& piece : model.Blend(std::move(blend)))
      points[isFirstHigh].push_back(piece.piece->GetNumberOfPoints());
  }
  EXPECT_FALSE(points[0].empty());
  EXPECT_EQ(points[0], points[1]);
}

TEST(ConstantFillet, RefusesRadiiThatNoBallHas) {
  FilletModel model;
  VekPoint* const point = model.factory->CreateCartesianPoint(VekMathPoint(20, 10, 5));
  VekSurface* const hill = model.Hill();
  for (const double radius : {0., -6., std::nan(""), std::numeric_limits<double>::infinity()})
    for (const BlendSupport& other : {BlendSupport{hill, 1}, {model.wall, 1}, {nullptr, 0, point}}) {
      SCOPED_TRACE(testing::Message() << radius << " " << (other.surface ? other.surface->IsA() : "point"));
      VekConstantFilletTool tool(model.newest, radius);
      try {
        model.Create(other, {model.floor, 1}, tool)->Run();
        ADD_FAILURE();
      } catch (const VekError::ThrowSmartPtr& caught) {
        EXPECT_STREQ(caught->GetMsgId(), "GeoOpInSweepInvalidRadius_ERR_3007");
      }
    }
}

// Who joins blends asks whether there are ends at all, and whether twists are worth a search.
TEST(ConstantFillet, TellsWhatItsSectionsAreLike) {
  FilletModel model;
  VekSurface* const pipe = model.factory->CreateCylinder(kUpright, 20, -30, 30, 0, 6.28318530717958648);
  VekPoint* const point = model.factory->CreateCartesianPoint(VekMathPoint(20, 10, 5));
  const struct {
    const char* name;
    BlendSupport other;
    bool isClosed, canConicsTwist;
  } cases[] = {{"wall", {model.wall, 1}, false, false},
               {"pipe", {pipe, 1}, true, false},
               {"about a point", {nullptr, 0, point}, false, true}};
  VekConstantFilletTool round(model.newest, 4), conic(model.newest, 4), smooth(model.newest, 4);
  conic.SetConicalSection(0.6);
  smooth.SetG2Section();
  for (const auto& c : cases)
    for (VekConstantFilletTool* const tool : {&round, &conic, &smooth}) {
      SCOPED_TRACE(testing::Message() << c.name << " " << tool->GetSectionType());
      const std::vector<BlendPiece> blend = model.Blend(c.other, {model.floor, 1}, *tool);
      ASSERT_EQ(blend.size(), 1u);
      EXPECT_EQ(blend[0].piece->HasCoincidentPoints(), c.isClosed);
      EXPECT_EQ(blend[0].piece->IsTwistDetectionPertinent(), tool != &conic || c.canConicsTwist);
      EXPECT_EQ(blend[0].piece->GetG2Piece() != nullptr, tool == &smooth && c.other.surface);
      EXPECT_THROW(blend[0].piece->GetCaracteristicInformation(1, nullptr), VekError::ThrowSmartPtr);
    }
}

// Who wants the surface alone gives no place for borders.
// The arc of the dome goes on beyond its top, and passes every place of the dome again from below.
TEST(ConstantFillet, TellsItsSideBesideADome) {
  BlendModel model;
  constexpr double kDome = 40, kPipe = 25, kRadius = 3;
  VekCurve* const arc = model.factory->CreateCircle(
      kDome, VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)), VekPI / 2, VekPI);
  VekSurface* const dome =
      model.factory->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, Vek2PI);  // its normal points out
  VekSurface* const pipe = model.factory->CreateCylinder(VekMathAxis(), kPipe, 0, 80, 0, Vek2PI);
  for (const int onDome : {1, -1})
    for (const int onPipe : {1, -1}) {
      VekConstantFilletTool tool(model.newest, kRadius);
      const std::vector<BlendPiece> blends = model.Blend({dome, onDome}, {pipe, onPipe}, tool);
      EXPECT_FALSE(blends.empty());
      for (const BlendPiece& blend : blends) {
        VekSurParam middle;
        middle.SetParam(0.5, 0.5, blend.surface->GetLimits());
        VekMathVector normal;
        blend.surface->EvalNormal(middle, normal);
        const VekMathPoint centre = blend.surface->EvalPoint(middle) + normal * (blend.orientation * kRadius);
        EXPECT_NEAR(std::hypot(centre[0], centre[1]), kPipe + onPipe * kRadius, 1e-6) << onDome;
        EXPECT_NEAR(centre.DistanceTo(VekMathPoint()), kDome + onDome * kRadius, 1e-6) << onPipe;
      }
    }
}

TEST(ConstantFillet, MakesASurfaceWithoutBorders) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.Hill(), 1}, tool);
  blend->Run();
  blend->Beginning();
  ASSERT_TRUE(blend->Next());
  VekCrvParam start, end;
  int orientation = 0;
  VekSurface* surface = nullptr;
  blend->GetPiece()->GetSupportCurveLimits(start, end, orientation, 0);
  blend->GetPiece()->CreateSurface(surface, orientation, start, end, 0, 0, nullptr);
  EXPECT_NE(surface, nullptr);
}

// A kerb beside a road of thousands of bends.
TEST(ConstantFillet, IsWholeAlongThousandsOfArcs) {
  constexpr int kBends = 8000, kStep = 10;
  BlendModel model;
  VekMathSetOfPointsND road(3);
  for (int i = 0; i <= kBends; ++i) {
    const double place[] = {double(kStep * i), 3 * std::sin(0.7 * i), 0};
    road.AddPoint(place);
  }
  VekCurve* const line = model.factory->CreateSpline(road);
  VekSurface* const kerb =
      model.factory->CreateTabulatedCylinder(line, line->GetLimits(), VekMathDirection(0, 0, 1), 0, 20);
  VekSurface* const ground =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -5, -50, kStep * kBends + 5, 50);
  VekConstantFilletTool tool(model.newest, 2);
  const std::unique_ptr<VekConnect> blend = model.Create({ground, 1}, {kerb, 1}, tool);
  blend->Run();
  blend->Beginning();
  ASSERT_TRUE(blend->Next());
  const VekCurve* const contact = blend->GetPiece()->GetGuide(1);
  const VekMathVector way = contact->EvalPoint(contact->GetEndLimit()) - contact->EvalPoint(contact->GetStartLimit());
  EXPECT_NEAR(std::fabs(way[0]), kStep * kBends, 1e-3);
}

// A wall of many arcs, with a notch that is narrower than a step where nothing turns. There the contacts would lie
// above its edge.
TEST(ConstantFillet, StopsAtNarrowNotches) {
  constexpr double kLength = 500, kRadius = 2;
  constexpr int kArcs = 150;
  std::vector<double> breaks, places(1, 0.);
  for (int k = 0; k <= kArcs; ++k) breaks.push_back(kLength * k / kArcs);
  for (int k = 0; k < kArcs; ++k) places.push_back((breaks[k] + breaks[k + 1]) / 2);
  places.push_back(kLength);
  for (const int notch : {31, 62, 93}) {
    BlendModel model;
    VekMathGridOfPoints points(kArcs + 2, 2);
    for (int k = 0; k < kArcs + 2; ++k)
      for (int row = 0; row < 2; ++row)
        points(k, row) = VekMathPoint(places[k], 0, row * kRadius * (k == notch ? 0.3 : 1.4));
    const BlendSupport wall = {
        model.factory->CreateNurbsSurface(MakeKnots(2, breaks), MakeKnots(1, {0, 3 * kRadius}), 0, points, nullptr),
        -1};
    const BlendSupport floor = {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, kLength, 20), 1};
    VekConstantFilletTool ball(model.newest, kRadius);
    VekChamferTool chamfer(model.newest, kRadius, kRadius, VekChamferD1D2ToolType);
    for (VekConnectTool* const tool : {static_cast<VekConnectTool*>(&ball), static_cast<VekConnectTool*>(&chamfer)}) {
      const std::vector<double> found = RunAndMeasure(*model.Create(wall, floor, *tool), 2);
      EXPECT_EQ(found[0], 2) << notch;
      EXPECT_NEAR(found[1], kLength - 2 * kLength / kArcs, kLength / kArcs) << notch;
    }
  }
}

// Control points coincide at the corners of drawings. There both walls stand still, and rounding tells how they bend:
// it is another one in each direction.
TEST(ConstantFillet, IsWholeBetweenWallsThatStandStillAtTheirEnds) {
  for (int turn = 0; turn < 40; ++turn) {
    BlendModel model;
    const double a = turn, b = 0.7 * turn;
    const VekMathVector along(std::cos(a) * std::cos(b), std::sin(a) * std::cos(b), std::sin(b)),
        out(-std::sin(a), std::cos(a), 0), sides[2] = {out, along ^ out};
    VekSurface* walls[2];
    for (const int i : {0, 1}) {
      VekMathGridOfPoints poles(4, 2);
      for (int j = 0; j < 8; ++j)
        poles(j / 2, j % 2) = VekMathPoint(13, -7, 5) + along * (j < 4 ? 0 : 80) + sides[i] * (j % 2 ? 60 : 0);
      walls[i] = model.factory->CreateNurbsSurface(MakeKnots(3, {0, 80}), MakeKnots(1, {0, 60}), 0, poles, nullptr);
    }
    VekConstantFilletTool tool(model.newest, 3);
    const std::vector<double> found = RunAndMeasure(*model.Create({walls[0], 1}, {walls[1], -1}, tool), 2);
    EXPECT_EQ(found[0], 1) << turn;
    EXPECT_NEAR(found[1], 80, 1e-3) << turn;
  }
}

TEST(ConstantFillet, TellsWhatItIs) {
  FilletModel model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {model.wall, 1}, tool);
  blend->SetRelaxDomainForInits(true);
  VekOzmOutput out(VekOzmOutput::Memory);
  blend->Dump(out);
  std::string text;
  out.Get(text);
  EXPECT_NE(text.find("-\nConstant Fillet Connect (SurSur).\n"), std::string::npos) << text;
  EXPECT_NE(text.find("\n - Relaxed domain for inits is ON \n"), std::string::npos) << text;
}

TEST(ConstantFillet, IsReplayed) {
  FilletModel model;
  VekNurbsSurface* const hill = model.Hill();
  VekPoint* const point = model.factory->CreateCartesianPoint(VekMathPoint(40, -10, 3));
  CheckReplay("VekConnectPtSur", [&](bool isFirst) {
    VekConstantFilletTool tool(model.newest, isFirst ? 6 : 7);
    model.Create({nullptr, 0, point}, {hill, 1}, tool)->Run();
  });
  CheckReplay("VekConnectSurSur", [&](bool isFirst) {
    VekConstantFilletTool tool(model.newest, isFirst ? 6 : 7);
    const std::unique_ptr<VekConnect> blend = model.Create({model.floor, 1}, {hill, 1}, tool);
    const VekSurLimits part(-50, -100, 60, 100, model.floor->GetParamReference());
    blend->SetSurfaceLimits(&part, nullptr);
    blend->Run();
  });
}
