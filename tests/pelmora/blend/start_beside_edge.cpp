// Where a fillet begins beside an edge.
#include <gtest/gtest.h>

#include <cmath>
#include <ctime>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "RandomSurfaces.h"
#include "SplineSurface.h"
#include "VekBlendSides.h"
#include "VekCircle.h"
#include "VekCone.h"
#include "VekConstantFilletEquation.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEdgeArcs.h"
#include "VekEdgeCurve.h"
#include "VekEdgeStart.h"
#include "VekGeoFactoryProtected.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathIntervalND.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfPointsNDTwoTangents.h"
#include "VekMathTransformation.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekSphere.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "VekTransfoManager.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectStartHomotopy.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekHoldCurveFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// A log lies on the floor, sunk into it: beside the edge the ball touches both.
struct LogModel : BlendModel {
  static constexpr double kRadius = 20, kSunk = 0.9;  // the angle from the bottom to where the floor cuts the log
  VekSurface* const floor = Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -100, 150, 100);
  VekSurface* const log = factory->CreateCylinder(
      VekMathAxis({0, 0, kRadius* std::cos(kSunk)}, {0, 0, -1}, {0, 1, 0}, {1, 0, 0}), kRadius, 0, 100, -3, 3);
  std::unique_ptr<VekConnectStartHomotopy> Start(const VekConnectTool& tool, int sideOfLog, const double* directions) {
    VekPCurve* edges[2];
    VekCrvParam middle[2];
    VekSurface* const surfaces[2] = {floor, log};
    for (int i = 0; i < 2; ++i) {
      VekSurParam ends[2];
      for (int k = 0; k < 2; ++k)
        EXPECT_TRUE(surfaces[i]->InvertPoint({100. * k, kRadius * std::sin(kSunk), 0}, ends[k]));
      edges[i] = factory->CreatePLine(ends[0], ends[1], surfaces[i]);
      middle[i].SetParam(0.4, edges[i]->GetLimits());
    }
    return std::unique_ptr<VekConnectStartHomotopy>(
        CreateConnectStart(factory, newest, edges[0], middle[0], 1, floor->GetLimits(), edges[1], middle[1], sideOfLog,
                           log->GetLimits(), &tool, VekSkillRunNow, directions));
  }
};

}  // namespace

// Between a floor and a wall each contact is as far from the edge as the ball is high. There is none beyond the limits.
TEST(StartBesideEdge, GrowsToTheSizeOfItsEquation) {
  constexpr double kLimit = 100;
  BlendModel model;
  VekBlendSides sides;
  for (const VekMathPoint& up : {VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1)})
    sides.Add(VekBlendSide(model.Plane({0, 0, 0}, {1, 0, 0}, up, -kLimit, -kLimit, kLimit, kLimit), 1));
  VekMathIntervalND domain(4);
  for (int k = 0; k < 4; ++k) domain.SetInterval(k, {-kLimit, kLimit});
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  for (const double radius : {5., 80., 120.}) {
    const auto createEquation = [&](double part) {
      return std::make_unique<VekConstantFilletEquation>(model.newest, &sides[0], part * radius, tolerance);
    };
    const VekEdgeStart start({radius, createEquation, [](double*) {}}, sides, domain, tolerance);
    const double place[4] = {30, 0, 30, 0}, expected[4] = {30, -radius, 30, radius};
    double x[4];
    ASSERT_EQ(start.GrowFromPlace(place, nullptr, nullptr, x), radius < kLimit) << radius;
    for (int k = 0; k < 4 && radius < kLimit; ++k) EXPECT_NEAR(x[k], expected[k], tolerance.Resolution()) << k;
  }
}

// The edge runs at 45 degrees to the parameters of both sheets. One is a length, the other counts from 0 to 1.
TEST(StartBesideEdge, StandsAcrossTheEdgeInWhateverUnitsParametersCount) {
  constexpr double kRadius = 5;
  const double width = 100 * std::sqrt(2);
  const VekMathPoint middle(30, 0, 0);
  BlendModel model;
  VekBlendSides sides;
  const auto addSheet = [&](const VekMathVector& up, double sense) {
    const VekMathVector x(1, 0, 0), first = x + up * sense, second = up - x * sense;
    VekMathGridOfPoints corners(2, 2);
    for (const int i : {0, 1})
      for (const int j : {0, 1}) corners(i, j) = middle + first * (100 * i - 50) + second * (100 * j - 50);
    sides.Add(VekBlendSide(
        model.factory->CreateNurbsSurface(MakeKnots(1, {0, 1}), MakeKnots(1, {0, width}), 0, corners, nullptr), 1));
  };
  addSheet({0, 1, 0}, 1), addSheet({0, 0, 1}, -1);
  VekMathIntervalND domain(4);
  for (int k = 0; k < 4; ++k) domain.SetInterval(k, {0, k % 2 ? width : 1});
  const VekTolerance& tolerance = model.factory->GetToleranceObject();
  const auto createEquation = [&](double part) {
    return std::make_unique<VekConstantFilletEquation>(model.newest, &sides[0], part * kRadius, tolerance);
  };
  const VekEdgeStart start({kRadius, createEquation, [](double*) {}}, sides, domain, tolerance);
  const double place[4] = {0.5, width / 2, 0.5, width / 2};
  double x[4];
  ASSERT_TRUE(start.GrowFromPlace(place, nullptr, nullptr, x));
  EXPECT_LT((sides.EvalPoint(0, x) - VekMathVector(middle[0], -kRadius, 0)).Norm(), 1e-6);
  EXPECT_LT((sides.EvalPoint(1, x) - VekMathVector(middle[0], 0, kRadius)).Norm(), 1e-6);
}

TEST(StartBesideEdge, LiesInTheSectionThroughThePlace) {
  LogModel model;
  constexpr double kBall = 7;
  const VekConstantFilletTool tool(model.newest, kBall);
  const std::unique_ptr<VekConnectStartHomotopy> start = model.Start(tool, 1, nullptr);
  ASSERT_EQ(start->GetDiagnostic(), VekConnectStartHomotopy::kFound);
  // Both centres are as far apart as both radii together.
  const double height = model.kRadius * std::cos(model.kSunk) - kBall, reach = model.kRadius + kBall;
  const VekMathPoint centre(40, std::sqrt(reach * reach - height * height), kBall);
  VekMathPoint edge, contacts[2];
  double distance;
  start->GetParamCircleSurface(edge, contacts[0], contacts[1], distance);
  EXPECT_LT(contacts[0].DistanceTo({40, centre[1], 0}), 1e-6);
  EXPECT_NEAR(contacts[1].DistanceTo(centre), kBall, 1e-6);
  EXPECT_NEAR(distance, std::max(edge.DistanceTo(contacts[0]), edge.DistanceTo(contacts[1])), 1e-9);
  EXPECT_EQ(start->GetPointOnSurface(model.log)->GetMathPoint().DistanceTo(contacts[1]), 0);

  const VekCurve* const section = start->GetCurve();
  ASSERT_NE(section, nullptr);
  EXPECT_LT(section->EvalPoint(section->GetLimits().GetLow()).DistanceTo(contacts[0]), 1e-6);
  EXPECT_LT(section->EvalPoint(section->GetLimits().GetHigh()).DistanceTo(contacts[1]), 1e-6);
  VekCrvParam middle;
  middle.SetParam(0.5, section->GetLimits());
  EXPECT_NEAR(section->EvalPoint(middle).DistanceTo(centre), kBall, 1e-6);

  VekConstantFilletTool conic(model.newest, kBall);
  conic.SetConicalSection(0.6);
  const VekCurve* const flat = model.Start(conic, 1, nullptr)->GetCurve();
  ASSERT_NE(flat, nullptr);
  middle.SetParam(0.5, flat->GetLimits());
  const double chord = centre.DistanceTo(contacts[0] + (contacts[1] - contacts[0]) * 0.5), pole = kBall * kBall / chord;
  EXPECT_NEAR(flat->EvalPoint(middle).DistanceTo(centre), 0.4 * chord + 0.6 * pole, 1e-6);
}

TEST(StartBesideEdge, TellsWhyThereIsNone) {
  LogModel model;
  const VekConstantFilletTool good(model.newest, 7), wide(model.newest, 200);
  const double away[4] = {0, 1, 0, 1}, back[4] = {0, -1, 0, 0};
  const struct {
    const char* name;
    const VekConnectTool& tool;
    const double* directions;
    int diagnostic;
  } cases[] = {{"away from the log", good, away, VekConnectStartHomotopy::kFound},
               {"under the log", good, back, VekConnectStartHomotopy::kOnlyNear},
               {"no room", wide, nullptr, VekConnectStartHomotopy::kOnlyNear}};
  for (const auto& c : cases) EXPECT_EQ(model.Start(c.tool, 1, c.directions)->GetDiagnostic(), c.diagnostic) << c.name;
}

// Between a floor and a wall that meet at a right angle every start is known.
// `s`: the scale of the model, and of all lengths in it.
static void ExpectEveryKind(const double s) {
  SCOPED_TRACE(testing::Message() << "scale " << s);
  BlendModel model(s);
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -s, -100 * s, 100 * s, 100 * s);
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -100 * s, -s, 100 * s, 100 * s);
  constexpr double kAngle = 0.5;
  const double place = 20 * s;
  VekSurface* const surfaces[2] = {floor, wall};
  const auto draw = [&](int i, double x) {  // along the edge on both supports
    VekSurParam ends[2];
    for (int k = 0; k < 2; ++k) EXPECT_TRUE(surfaces[i]->InvertPoint({x, 100 * s * k, 0}, ends[k]));
    return model.factory->CreatePLine(ends[0], ends[1], surfaces[i]);
  };
  VekPCurve *const edges[2] = {draw(0, 0), draw(1, 0)}, *const hold = draw(0, 6 * s);
  VekCrvParam places[2];
  for (int i = 0; i < 2; ++i) ASSERT_EQ(edges[i]->InvertPoint({0, place, 0}, places[i]), 1);

  VekLine* const spine = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 100 * s, 0));
  VekLaw* const radius = model.factory->CreateLinearLaw(0, 2 * s, 100 * s, 12 * s);
  VekLaw* const mapping = model.factory->CreateLinearLaw(0, 0, 100 * s, 100 * s);
  VekVariableFilletTool variable(model.newest, spine, radius, mapping), smooth(model.newest, spine, radius, mapping);
  smooth.SetContinuityMode(VekVariableFilletTool::G1);
  const VekConstantFilletTool ball(model.newest, 4 * s);
  const VekChordalFilletTool chord(model.newest, 4 * s * std::sqrt(2));
  const auto chamfer = [&](double first, double second, int type) {
    return VekChamferTool(model.newest, first, second, type);
  };
  const VekChamferTool distances = chamfer(3 * s, 5 * s, VekChamferD1D2ToolType),
                       angle = chamfer(3 * s, kAngle, VekChamferD1A1ToolType),
                       width = chamfer(3 * s, kAngle, VekChamferDA1ToolType),
                       held = chamfer(kAngle, 0, VekHoldCurveChamferA1ToolType);
  const struct {
    const char* name;
    const VekConnectTool& tool;
    double x, z;               // of the contacts, at scale 1
    std::vector<double> more;  // unknowns behind those of the supports
  } cases[] = {{"ball", ball, 4, 4, {}},
               {"chord", chord, 4, 4, {}},
               {"variable", variable, 4, 4, {place}},
               {"smooth variable", smooth, 4, 4, {place, 4 * s, place, 4 * s}},
               {"distances", distances, 3, 5, {}},
               {"distance and angle", angle, 3, 3 * std::tan(kAngle), {}},
               {"width and angle", width, 3 * std::cos(kAngle), 3 * std::sin(kAngle), {}},
               {"held", held, 6, 6 * std::tan(kAngle), {}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    for (const bool isSwapped : {false, true}) {
      const int a = isSwapped, b = !isSwapped;
      // A held chamfer is told on which support its curve lies; the others know by their order.
      if (isSwapped && (&c.tool == &angle || &c.tool == &width || &c.tool == &distances)) continue;
      VekConnectStartHomotopy start(model.factory, model.newest, edges[a], places[a], 1, edges[b], places[b], 1,
                                    &c.tool);
      EXPECT_TRUE(&c.tool != &held || start.SetHoldCurve(hold, hold->GetLimits()));
      start.Run();
      ASSERT_EQ(start.GetDiagnostic(), VekConnectStartHomotopy::kFound);
      EXPECT_LT(floor->EvalPoint(start.GetSurfaceParam(floor)).DistanceTo({c.x * s, place, 0}), 1e-3 * s);
      EXPECT_LT(wall->EvalPoint(start.GetSurfaceParam(wall)).DistanceTo({0, place, c.z * s}), 1e-3 * s);
      double unknowns[8];
      start.GetStartPoint(unknowns);
      for (size_t k = 0; k < c.more.size(); ++k) EXPECT_NEAR(unknowns[4 + k], c.more[k], 1e-3 * s) << k;
      EXPECT_TRUE(c.more.empty() || std::fabs(start.GetCrvParam(spine).GetParam() - place) < 1e-3 * s);
    }
  }

  // A curve on neither support holds nothing, and a tool that blends no surfaces has no start.
  VekSurface* const roof = model.Plane({0, 0, 50 * s}, {1, 0, 50 * s}, {0, 1, 50 * s}, 0, 0, 100 * s, 100 * s);
  VekSurParam corners[2] = {roof->CreateParam(s, s), roof->CreateParam(9 * s, 9 * s)};
  VekPCurve* const elsewhere = model.factory->CreatePLine(corners[0], corners[1], roof);
  VekConnectStartHomotopy start(model.factory, model.newest, edges[0], places[0], 1, edges[1], places[1], 1, &held);
  EXPECT_FALSE(start.SetHoldCurve(elsewhere, elsewhere->GetLimits()));
  const VekHoldCurveFilletTool other(model.newest);
  VekConnectStartHomotopy none(model.factory, model.newest, edges[0], places[0], 1, edges[1], places[1], 1, &other);
  none.Run();
  EXPECT_EQ(none.GetDiagnostic(), VekConnectStartHomotopy::kNothing);
}

TEST(StartBesideEdge, KnowsEveryKindBetweenSurfaces) {
  for (const double scale : {0.01, 1., 1000.}) ExpectEveryKind(scale);
}

// Where a branch leaves a bent pipe, the seams of both cut the joint into edges, and its blend at other places. One
// edge after the other, all of the blend is made once, also for a caller's own edges, which are not on both supports.
TEST(StartBesideEdge, SharesOutARingAmongItsEdges) {
  const struct {
    double pipe, branch;  // where the seams are
  } seams[] = {{-0.451, 5.341}, {-0.1914, 3.707}, {-0.4136, 4.147}, {-0.3872, 5.152}, {0.87, 5.341}};
  for (const auto& seam : seams) {
    SCOPED_TRACE(seam.pipe);
    BlendModel model;
    const double c = std::cos(0.3), s = std::sin(0.3), turned = std::cos(seam.branch), aside = std::sin(seam.branch);
    const VekMathVector x(c, 0, -s), y(0, 1, 0), z(s, 0, c);
    const BlendSupport pipe{model.factory->CreateTorus(VekMathAxis({0, 0, -100}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}), 100,
                                                       0, Vek2PI, 20, seam.pipe, seam.pipe + Vek2PI),
                            1},
        branch{model.factory->CreateCylinder(VekMathAxis({0, 3, 0}, x * turned + y * aside, y * turned - x * aside, z),
                                             11, 2, 70, 0, Vek2PI),
               1};
    const std::unique_ptr<VekIntersectionSurSur> joint(
        VekCreateIntersection(model.factory, model.newest, pipe.surface, branch.surface, VekSkillRunNow));
    VekConstantFilletTool ball(model.newest, 2);
    VekChamferTool cut(model.newest, 2, 1.5, VekChamferD1D2ToolType);
    // The last one is a fillet along each edge, whose radius might vary.
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&ball, &cut, nullptr})
      for (const bool isOwn : {false, true}) {
        const std::vector<double> whole = RunAndMeasure(*model.Create(pipe, branch, tool ? *tool : ball), 2);
        std::vector<double> sum(whole.size());
        for (joint->BeginningCurve(); joint->NextCurve();) {
          VekEdgeCurve* edge = joint->GetEdgeCurve();
          if (isOwn)
            edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                       ->CreateMergedCurve(edge->GetRefCurve());
          const VekCrvLimits on = edge->GetLimits();
          VekCrvParam middle;
          middle.SetParam(0.5, on);
          VekVariableFilletTool along(model.newest, edge, model.factory->CreateLinearLaw(0, 2, 1, 2),
                                      model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
          const std::unique_ptr<VekConnect> blend = model.Create(pipe, branch, tool ? *tool : along);
          blend->SetCommonCurve(edge, &middle, nullptr);
          const std::vector<double> part = RunAndMeasure(*blend, 2);
          EXPECT_GT(part[0], 0);
          for (size_t i = 0; i < sum.size(); ++i) sum[i] += part[i];
        }
        // The last one's pieces end with their edges, too: only their lengths count.
        for (size_t i = tool ? 0 : 1; i < sum.size(); ++i) EXPECT_NEAR(sum[i], whole[i], 1e-2) << i << ", " << isOwn;
      }
  }
}

// A fillet may run round beside several edges without an end. Each gets the part beside it, also where pipes of equal
// radius cross: there the fillet leaves one edge for the next one. A fillet that ends there is shared out in whole
// pieces.
TEST(StartBesideEdge, SharesOutAFilletBesideSeveralEdges) {
  const struct {
    double radius, angle, seam, start;  // where the branch begins
    int sides[2];
  } cases[] = {{10, VekPI / 2, 0, -40, {1, -1}},
               {10, VekPI / 3, 0.7, -40, {-1, 1}},
               {8, VekPI / 2, 0.7, -4, {1, -1}},
               {10, VekPI / 3, 0.7, 0, {1, 1}},
               // The fillet does not reach some of the edges.
               {10, VekPI / 3, VekPI / 4, 0, {-1, 1}},
               {10, VekPI / 4, 0, 0, {-1, 1}},
               // The fillet runs on from the edge where the pipe enters to that where it leaves.
               {12, VekPI / 2, 0.7, -4, {1, -1}},
               // Two branches of the fillet cross: both belong to the only edge.
               {7, VekPI / 3, 0, 0, {-1, 1}},
               // The ball fits the branch: it stays in one place of the pipe.
               {1.5, VekPI / 2, 0, 1, {1, -1}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.radius << " " << c.angle);
    BlendModel model;
    const auto addPipe = [&](double radius, double angle, double from) {
      const VekMathVector z(std::sin(angle), 0, std::cos(angle)), y(0, 1, 0), x = y ^ z;
      return model.factory->CreateCylinder(
          VekMathAxis(VekMathPoint() + z * from, x * std::cos(c.seam) + y * std::sin(c.seam),
                      y * std::cos(c.seam) - x * std::sin(c.seam), z),
          radius, 0, 40 - from, 0, Vek2PI);
    };
    const BlendSupport pipe{addPipe(10, 0, -40), c.sides[0]}, branch{addPipe(c.radius, c.angle, c.start), c.sides[1]};
    VekConstantFilletTool ball(model.newest, 1.5);
    const std::vector<double> whole = RunAndMeasure(*model.Create(pipe, branch, ball), 2);
    std::vector<double> sum(whole.size());
    const std::unique_ptr<VekIntersectionSurSur> joint(
        VekCreateIntersection(model.factory, model.newest, pipe.surface, branch.surface, VekSkillRunNow));
    for (joint->BeginningCurve(); joint->NextCurve();) {
      const std::unique_ptr<VekConnect> blend = model.Create(pipe, branch, ball);
      blend->SetCommonCurve(joint->GetEdgeCurve(), nullptr, nullptr);
      const std::vector<double> part = RunAndMeasure(*blend, 2);
      for (size_t i = 0; i < sum.size(); ++i) sum[i] += part[i];
    }
    for (const size_t i : {1, 2}) EXPECT_NEAR(sum[i], whole[i], 0.1) << i;
    if (c.start == 0) {
      EXPECT_EQ(sum[0], whole[0]);
    }
  }
}

// Half the equator of a ball, through few points. Between edges it is shared out by distances: these are those of the
// edge, not of chords, which may lie anywhere.
TEST(StartBesideEdge, IsMeasuredFromTheEdge) {
  constexpr double kRadius = 10, kBehind = 0.1;
  constexpr int kArcs = 7;
  BlendModel model;
  const VekBlendSides sides(VekBlendSide(model.factory->CreateSphere(VekMathAxis(), kRadius), 1),
                            VekBlendSide(model.factory->CreatePlane(VekMathPlane()), 1));
  VekMathSetOfPointsND edge(4);
  for (int k = 0; k <= kArcs; ++k) {
    const double angle = k * VekPI / kArcs,
                 on[] = {kRadius * angle, 0, kRadius * std::cos(angle), kRadius * std::sin(angle)};
    edge.AddPoint(on);
  }
  const VekEdgeArcs arcs(sides, edge);
  for (const double far : {5., 12.})
    for (double angle = 0.1; angle < 3; angle += 0.2)
      EXPECT_NEAR(std::sqrt(arcs.MeasureSquare({far * std::cos(angle), far * std::sin(angle), 0}, kBehind)),
                  std::fabs(far - kRadius), 0.005)
          << angle;
  EXPECT_NEAR(arcs.MeasureSquare({kRadius, -3, 0}, kBehind), 3 * 3 + 3 * kBehind, 1e-3);
  // The edges of a post in a ring begin where both touch.
  const VekMathAxis upright({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}),
      aside({10, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, 0, 1});
  VekSurface *const post = model.factory->CreateCylinder(aside, 30, -30, 40, 0, Vek2PI), *const ring =
                                                                                             model.factory->CreateTorus(
                                                                                                 upright, 30, 0, Vek2PI,
                                                                                                 10, 0, Vek2PI);
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, post, ring, VekSkillRunNow));
  for (joint->BeginningCurve(); joint->NextCurve();) {
    VekMathSetOfPointsNDTwoTangents track(4);
    joint->GetDefinitionPoints(track);
    const VekEdgeArcs arcs({VekBlendSide(post, 1), VekBlendSide(ring, 1)}, track);
    std::vector<VekMathPoint> dense;
    VekCrvParam at;
    for (int k = 0; k <= 20000; ++k) {
      at.SetParam(k / 20000., joint->GetEdgeCurve()->GetLimits());
      dense.push_back(joint->GetEdgeCurve()->EvalPoint(at));
    }
    for (size_t k = 0; k < dense.size(); k += 500) {
      const VekMathPoint place = dense[k] + VekMathVector(1, 2, 3);
      double least = HUGE_VAL;
      for (const VekMathPoint& one : dense) least = std::min(least, one.DistanceTo(place));
      EXPECT_NEAR(arcs.Measure(place - VekMathPoint()), least, 0.002) << k;
    }
  }
}

// Seams cut the circle in which a ball meets a plane. The fillet, which is wider, runs round in one go. A caller's own
// edge that goes on behind a seam gets all of it.
TEST(StartBesideEdge, SharesOutARingBesideItsHalves) {
  BlendModel model;
  const VekMathVector x(2. / 3, 1. / 3, -2. / 3), y(-1. / 3, -2. / 3, -2. / 3);
  const BlendSupport ball{model.factory->CreateSphere(VekMathAxis({0, 0, 0}, x, y, x ^ y), 10), 1},
      plane{model.factory->CreatePlane(VekMathPlane({0, 0, 0}, x, x ^ y)), 1};
  VekConstantFilletTool tool(model.newest, 2);
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, ball.surface, plane.surface, VekSkillRunNow));
  ASSERT_EQ(joint->GetNumberOfCurves(), 2);
  const double radius = std::sqrt(12 * 12 - 2 * 2);  // that of the contact on the plane
  while (joint->NextCurve()) {
    const std::unique_ptr<VekConnect> blend = model.Create(ball, plane, tool);
    blend->SetCommonCurve(joint->GetEdgeCurve(), nullptr, nullptr);
    EXPECT_NEAR(RunAndMeasure(*blend, 2)[2], VekPI * radius, 1e-2);
  }
  const std::unique_ptr<VekConnect> blend = model.Create(ball, plane, tool);
  blend->SetCommonCurve(
      VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
          ->CreateMergedCurve(model.factory->CreateCircle(10, VekMathPlane({0, 0, 0}, x, x ^ y), 1, 5)),
      nullptr, nullptr);
  EXPECT_NEAR(RunAndMeasure(*blend, 2)[2], Vek2PI * radius, 5e-2);
}

// A wall through the tip of a cone meets it in two lines. The fillet runs past the tip, and each line gets half of it.
TEST(StartBesideEdge, SharesOutAFilletBesideATip) {
  BlendModel model;
  constexpr double kRadius = 5, kSlope = 5 * VekPI / 12;
  const VekMathAxis upright({0, 0, kRadius * std::tan(kSlope)}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
  const BlendSupport cone{
      model.factory->CreateCone(upright, kRadius, kSlope, 0, Vek2PI, -kRadius / std::cos(kSlope), 40), -1},
      wall{model.Plane({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, -50, -50, 50, 50), -1};
  VekConstantFilletTool tool(model.newest, 6);
  const double whole = RunAndMeasure(*model.Create(cone, wall, tool), 2)[2];
  ASSERT_GT(whole, 10);
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, cone.surface, wall.surface, VekSkillRunNow));
  ASSERT_EQ(joint->GetNumberOfCurves(), 2);
  while (joint->NextCurve()) {
    const std::unique_ptr<VekConnect> blend = model.Create(cone, wall, tool);
    blend->SetCommonCurve(joint->GetEdgeCurve(), nullptr, nullptr);
    EXPECT_NEAR(RunAndMeasure(*blend, 2)[2], whole / 2, 1e-2);
  }
}

// In two places the floor is too narrow for the ball. The fillet of a named place ends there, also when the edge is the
// caller's own. From the middle all three parts are found.
TEST(StartBesideEdge, BeginsAtTheNamedPlaceOfACallersOwnEdge) {
  BlendModel model;
  const BlendSupport wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, -10, 0, 110, 30), -1},
      floor{MakeSplineSurface(
                model.factory,
                [](double u, double v) { return VekMathPoint(100 * u, v * (8 + 4 * std::cos(4 * VekPI * u)), 0); }, 100,
                12, 40, 4),
            1};
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                 ->CreateMergedCurve(model.factory->CreateLine({0, 0, 0}, {100, 0, 0}));
  VekConstantFilletTool tool(model.newest, 8);
  for (const auto& [place, length] : {std::pair{0.05, 12.5}, {0.45, 25.}, {0.5, 50.}}) {
    VekCrvParam named;
    named.SetParam(place, edge->GetLimits());
    const std::unique_ptr<VekConnect> blend = model.Create(wall, floor, tool);
    blend->SetCommonCurve(edge, &named, nullptr);
    EXPECT_NEAR(RunAndMeasure(*blend, 2)[1], length, 1e-2) << place;
  }
  // A surface does not meet itself.
  const std::unique_ptr<VekConnect> blend = model.Create(floor, floor, tool);
  blend->SetCommonCurve(edge, nullptr, nullptr);
  EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 0);
}

// A ball in a pipe leaves the edge of a leaning branch and comes back, where seams make several edges of it. From the
// middle of one both of its parts are found; a place beside them names one.
TEST(StartBesideEdge, NamesOnePartOfASharedFillet) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), leaning = x * 0.8 + z * 0.6, across = x * 0.6 - z * 0.8;
  const BlendSupport pipe{model.factory->CreateCylinder(VekMathAxis({0, 0, 0}, x, y, z), 6, -40, 40, 0, Vek2PI), -1},
      branch{model.factory->CreateCylinder(VekMathAxis({0, 1, 0}, across, y, leaning), 5, -40, 40, 0, Vek2PI), 1};
  VekConstantFilletTool tool(model.newest, 2);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, pipe.surface, branch.surface, VekSkillRunNow));
  int edgesWithParts = 0;
  while (meeting->NextCurve()) {
    const auto measure = [&](double place) {
      VekCrvParam named;
      named.SetParam(place, meeting->GetEdgeCurve()->GetLimits());
      const std::unique_ptr<VekConnect> blend = model.Create(pipe, branch, tool, true);
      blend->SetCommonCurve(meeting->GetEdgeCurve(), &named, nullptr);
      return RunAndMeasure(*blend, 2);
    };
    const std::vector<double> both = measure(0.5), first = measure(0.1), last = measure(0.9);
    if (both[0] != 2 || first[0] != 1 || last[0] != 1) continue;
    ++edgesWithParts;
    EXPECT_NEAR(first[1] + last[1], both[1], 0.01);
  }
  EXPECT_EQ(edgesWithParts, 1);
}

// A pipe ends at another one of its own width. Its edges end on the seams of both, where the pipes touch, and others
// begin there. An edge gets the same fillet when it is named there, or very close to that.
TEST(StartBesideEdge, BeginsAtAnyPlaceOfAnEdge) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const BlendSupport pipes[] = {
      {model.factory->CreateCylinder(VekMathAxis({}, z, x ^ z, x), 10, -60, 60, 0, Vek2PI), -1},
      {model.factory->CreateCylinder(VekMathAxis({}, z, y ^ z, y), 10, -60, 60, 0, Vek2PI), 1}};
  VekConstantFilletTool tool(model.newest, 1);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, pipes[0].surface, pipes[1].surface, VekSkillRunNow));
  EXPECT_EQ(meeting->GetNumberOfCurves(), 4);
  while (meeting->NextCurve()) {
    VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    const auto measure = [&](double place) {
      VekCrvParam named;
      named.SetParam(place, edge->GetLimits());
      const std::unique_ptr<VekConnect> blend = model.Create(pipes[0], pipes[1], tool);
      blend->SetCommonCurve(edge, &named, nullptr);
      const double somewhere[4] = {};  // where the blend shall end
      blend->SetPointingPoint(somewhere);
      const std::vector<double> lengths = RunAndMeasure(*blend, 2);
      blend->Beginning(), blend->Next();
      EXPECT_TRUE(blend->GetPiece()->GetPointingDeformationInfo().isRequested) << place;
      return lengths;
    };
    const std::vector<double> whole = measure(0.5);
    EXPECT_GT(whole[1], 25);
    for (const double place : {0., 0.001, 0.999, 1.}) {
      const std::vector<double> same = measure(place);
      for (size_t k = 0; k < 3; ++k) EXPECT_NEAR(same[k], whole[k], 1e-2) << place;
    }
  }
}

// A seam makes two edges of a line in which two round shapes meet, but does not cut its chamfer. Each edge gets its
// part of that, up to the plane through the place between them. Such shapes were found by chance.
TEST(StartBesideEdge, IsPartedWhereASeamPartsTheEdge) {
  BlendModel model;
  RandomSurfaces random(model.factory, 41, 50);
  VekSurface* surfaces[2];
  for (VekSurface*& surface : surfaces) surface = random.MakeAny();
  VekMathPoint middles[2];
  for (const int i : {0, 1}) {
    VekSurParam middle;
    middle.SetParam(0.5, 0.5, surfaces[i]->GetLimits());
    middles[i] = surfaces[i]->EvalPoint(middle);
  }
  VekTransfoManager move(VekMathTransformation(VekMath3x3Matrix(), middles[0] - middles[1]), model.factory,
                         VekTransfoManager::kCopy, nullptr);
  move.Add(surfaces[1]);
  move.Run();
  const BlendSupport first{surfaces[0], 1}, second{static_cast<VekSurface*>(move.ReadImage(surfaces[1])), 1};
  VekChamferTool tool(model.newest, 5, 3, VekChamferD1D2ToolType);
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, first.surface, second.surface, VekSkillRunNow));
  int parted = 0;
  while (meeting->NextCurve()) {
    const VekEdgeCurve* const edge = meeting->GetEdgeCurve();
    for (const BlendPiece& blend : model.Blend(first, second, tool, meeting->GetEdgeCurve()))
      for (const bool atEnd : {false, true}) {
        VekMathPoint contacts[2];
        for (const int i : {0, 1}) {
          VekCrvParam ends[2];
          int sense;
          blend.piece->GetSupportCurveLimits(ends[0], ends[1], sense, i);
          contacts[i] = blend.piece->GetGuide(i)->EvalPoint(ends[atEnd]);
        }
        double least = HUGE_VAL;
        for (const VekCrvParam& end : {edge->GetLimits().GetLow(), edge->GetLimits().GetHigh()}) {
          const VekMathVector along = edge->EvalFirstDeriv(end), way = contacts[0] - edge->EvalPoint(end),
                              other = contacts[1] - edge->EvalPoint(end);
          least = std::min(least, std::fabs((way + other) * along) / (2 * along.Norm()));
        }
        parted += least < 1e-6;
      }
  }
  EXPECT_EQ(parted, 4);
}

// The fillet of each edge begins and ends on the seams of such pipes, whatever their size: no hair of it lies beyond.
TEST(StartBesideEdge, LeavesNoHairsBesideSeams) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const double radius : {20., 45., 100., 500.}) {
    const auto addPipe = [&](const VekMathVector& axis) {
      return model.factory->CreateCylinder(VekMathAxis({}, z, axis ^ z, axis), radius, -6 * radius, 6 * radius, 0,
                                           Vek2PI);
    };
    const BlendSupport pipe{addPipe(x), -1}, branch{addPipe(y), 1};
    VekConstantFilletTool tool(model.newest, 0.1 * radius);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, pipe.surface, branch.surface, VekSkillRunNow));
    EXPECT_EQ(meeting->GetNumberOfCurves(), 4) << radius;
    while (meeting->NextCurve()) {
      const std::unique_ptr<VekConnect> blend = model.Create(pipe, branch, tool);
      blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
      EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 1) << radius;
    }
  }
}

// The ball is too large to pass between the pipes: it rolls from one edge to the other, on both sides of the branch. On
// the ring it rolls along the seam, where each place has two parameters.
TEST(StartBesideEdge, FindsEachFilletOnce) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const auto addPipe = [&](const VekMathAxis& axis, double radius, double from = -40) {
    return model.factory->CreateCylinder(axis, radius, from, 40, 0, Vek2PI);
  };
  const auto addCone = [&](const VekMathAxis& axis, double radius, double slope) {
    return model.factory->CreateCone(axis, radius, slope, 0, Vek2PI, -0.9 * radius / std::cos(slope), 40);
  };
  const auto addRing = [&](const VekMathAxis& axis, double far, double radius, double seam = 0) {
    return model.factory->CreateTorus(axis, far, 0, Vek2PI, radius, seam, seam + Vek2PI);
  };
  const VekMathVector leaning = y * 0.8 + z * 0.6, across = z * 0.8 - y * 0.6, aside = (x - y) * std::sqrt(0.5);
  const struct {
    BlendSupport supports[2];
    double ball;
    int pieces;
  } cases[] = {
      {{{addPipe(VekMathAxis({0, 0, 0}, x * 0.8 + y * 0.6, y * 0.8 - x * 0.6, z), 10), -1},
        {addPipe(VekMathAxis({0, 0, 0}, y * 0.8 + z * 0.6, z * 0.8 - y * 0.6, x), 5), 1}},
       5,
       2},
      // The branch begins on the axis. Both fillets end there, on the seam of the pipe.
      {{{addPipe(VekMathAxis({0, 0, 0}, y, -x, z), 10), -1}, {addPipe(VekMathAxis({0, 0, 0}, z, -y, x), 5, 0), 1}},
       5,
       3},
      {{{model.factory->CreateTorus(VekMathAxis({0, 0, 0}, x, y, z), 20, 0, Vek2PI, 5, VekPI / 2, VekPI / 2 + Vek2PI),
         -1},
        {addPipe(VekMathAxis({0, 0, 0}, x, y, z), 18), 1}},
       2,
       2},
      // A square around the pipe has room in its corners only.
      {{{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -18, -18, 18, 18), 1},
        {addPipe(VekMathAxis({0, 0, 0}, x, y, z), 18), 1}},
       2,
       4},
      // On one side there is more room. In the other corners a hundredth of the edge is left for each piece.
      {{{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -18, -18, 18, 60), 1},
        {addPipe(VekMathAxis({0, 0, 0}, x, y, z), 18), 1}},
       6.7,
       3},
      // Here it is half as much.
      {{{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -18, -18, 18, 60), 1},
        {addPipe(VekMathAxis({0, 0, 0}, x, y, z), 18), 1}},
       7,
       3},
      // Seams cut the border of a countersink in two.
      {{{addPipe(VekMathAxis({0, 0, 0}, x, y, z), 3), 1},
        {model.factory->CreateCone(VekMathAxis({0, 0, 0}, y, -x, z), 3, VekPI / 4, 0, Vek2PI, 0, 9), -1}},
       1,
       2},
      // The fillet of an open edge leaves the plate and comes back.
      {{{model.Plane({0, 3, 2}, {0, 4, 2}, {0, 3, 3}, -6, -4, 6, 4), 1},
        {model.factory->CreateTorus(VekMathAxis({0, 0, 0}, y, z, x), 5, 0, Vek2PI, 2, 0, Vek2PI), -1}},
       0.25,
       5},
      // That of a leaning branch ends with it, and has another part behind the gap. Seen from one, the edge seems to
      // lie beside it whole.
      {{{addPipe(VekMathAxis({0, 0, 0}, x, y, z), 8), -1},
        {addPipe(VekMathAxis({0, 0, 0}, x * 0.6 - z * 0.8, y, x * 0.8 + z * 0.6), 5, 0), 1}},
       2,
       4},
      // A ball that just fits between two pipes may leave one edge for the next one. No edge has a piece twice.
      {{{addPipe(VekMathAxis({0, 0, 0}, x, y, z), 8), -1},
        {addPipe(VekMathAxis({0, 0, 0}, x * 0.96 - z * 0.28, y, x * 0.28 + z * 0.96), 6), 1}},
       1,
       7},
      // Seams part three edges. A place may be nearer to the third one, and yet ahead of the end of another.
      {{{addPipe(VekMathAxis({0, 0, 0}, aside, z ^ aside, z), 11, 0), 1},
        {addCone(VekMathAxis({0, 6, 0}, aside, z ^ aside, z), 10, VekPI / 4), -1}},
       11,
       2},
      // The fillet of an edge runs on along others, of which each begins its own march elsewhere.
      {{{addRing(VekMathAxis({0, 0, 0}, x, y, z), 5, 2), 1},
        {addCone(VekMathAxis({0, 0, 0}, across, x, leaning), 4, VekPI / 3), -1}},
       0.5,
       6},
      {{{addRing(VekMathAxis({0, 0, 0}, -y, x, z), 8, 7), 1},
        {addCone(VekMathAxis({0, -6, 0}, across, x, leaning), 8, VekPI / 4), -1}},
       0.5,
       4},
      // The ball just fits into a ring.
      {{{addRing(VekMathAxis({0, 0, 0}, x, y, z), 5, 4, VekPI), -1},
        {addRing(
             VekMathAxis({-3, 1, 3}, y * std::cos(4.5) + z * std::sin(4.5), z * std::cos(4.5) - y * std::sin(4.5), x),
             6, 2),
         -1}},
       4,
       4},
      // One edge has a blend behind a gap only. The other one has none, and does not get that, too.
      {{{model.factory->CreateSphere(VekMathAxis(), 9), 1},
        {model.factory->CreateCylinder(VekMathAxis({7, 1, -1}, -x, -y, z), 7, -9, 9, 0, VekPIBY2), 1}},
       6,
       2},
      // Both fillets lie beside an edge that has none of its own.
      {{{model.Plane({0, 4, 0}, {0, 5, 0}, {1, 4, 0}, -10, -10, 10, 10), -1},
        {addCone(VekMathAxis({0, -2, 0}, z, -y, x), 11, VekPI / 4), -1}},
       5,
       2},
      // The edge of two gutters leaves both and comes back, and the ball goes round outside all the way.
      {{{model.factory->CreateCylinder(VekMathAxis({0, 0, 1}, z, z ^ aside, -aside), 4, -40, 40, -VekPIBY2, VekPIBY2),
         -1},
        {model.factory->CreateCylinder(VekMathAxis({-1, 0, 4}, -aside, z, (x + y) * std::sqrt(0.5)), 4, -40, 40, VekPI,
                                       Vek2PI),
         1}},
       6,
       2}};
  for (const auto& [supports, radius, pieces] : cases) {
    VekConstantFilletTool ball(model.newest, radius);
    const std::vector<double> whole = RunAndMeasure(*model.Create(supports[0], supports[1], ball, true), 2);
    EXPECT_EQ(whole[0], pieces);
    double sum = 0;
    const std::unique_ptr<VekIntersectionSurSur> joint(
        VekCreateIntersection(model.factory, model.newest, supports[0].surface, supports[1].surface, VekSkillRunNow));
    while (joint->NextCurve()) {
      const std::unique_ptr<VekConnect> blend = model.Create(supports[0], supports[1], ball, true);
      blend->SetCommonCurve(joint->GetEdgeCurve(), nullptr, nullptr);
      sum += RunAndMeasure(*blend, 2)[1];
    }
    EXPECT_NEAR(sum, whole[1], 0.1);
  }
}

// A seam parts two edges that share a fillet. The place beside the middle of the shorter one is asked for several
// times.
TEST(StartBesideEdge, CutsASharedFilletInTwo) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const BlendSupport ball{model.factory->CreateSphere(VekMathAxis(), 12), -1},
      cone{model.factory->CreateCone(VekMathAxis({5, 1, -3}, -y, x, z), 3, VekPI / 4, 0, 1.5 * VekPI,
                                     -2.7 * std::sqrt(2), 10),
           -1};
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, ball.surface, cone.surface, VekSkillRunNow));
  ASSERT_EQ(joint->GetNumberOfCurves(), 2);
  while (joint->NextCurve()) {
    const std::unique_ptr<VekConnect> blend = model.Create(ball, cone, tool, true);
    blend->SetCommonCurve(joint->GetEdgeCurve(), nullptr, nullptr);
    EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 1);
  }
}

// The twisted wall ends too low for a part of the blend. Another edge of both faces begins nearby, and has none.
TEST(StartBesideEdge, KeepsAllPartsBesideTheirEdge) {
  BlendModel model;
  const double heights[] = {1, -7, -1, -1, -4};
  VekMathGridOfPoints poles(5, 2);
  for (int i = 0; i < 5; ++i)
    for (const int side : {-1, 1}) poles(i, side > 0) = VekMathPoint(25 * i, 20 * side, side * heights[i]);
  const BlendSupport wall{
      model.factory->CreateNurbsSurface(MakeKnots(3, {0, 50, 100}), MakeKnots(1, {0, 40}), 0, poles, nullptr), 1},
      floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -25, 100, 25), -1};
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, wall.surface, floor.surface, VekSkillRunNow));
  const auto isLong = [&] {  // three more edges begin at its end
    const VekEdgeCurve* const edge = joint->GetEdgeCurve();
    return edge->EvalPoint(edge->GetStartLimit()).DistanceTo(edge->EvalPoint(edge->GetEndLimit())) > 50;
  };
  do ASSERT_TRUE(joint->NextCurve());
  while (!isLong());
  VekChordalFilletTool chord(model.newest, 2);
  const std::unique_ptr<VekConnect> blend = model.Create(wall, floor, chord, true);
  blend->SetCommonCurve(joint->GetEdgeCurve(), nullptr, nullptr);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), 2);
}

// A folded wall has a blend beside each fold, however short that is. Beside a kink the ball may grow into another one.
TEST(StartBesideEdge, FindsAPieceBesideEachFold) {
  const std::vector<double> folds = {0, 1.6, 1.7, 2.8, 3.4, 6.5, 7.7, 8.5, 8.9, 10.8, 10.9, 12.8, 20};
  BlendModel model;
  const int count = static_cast<int>(folds.size());
  VekMathGridOfPoints poles(count, 2);
  for (int i = 0; i < count; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(folds[size_t(i)], i % 2 ? 0.2 : 0, 20 * j);
  const BlendSupport wall{
      model.factory->CreateNurbsSurface(MakeKnots(1, folds), MakeKnots(1, {0, 20}), 0, poles, nullptr), -1},
      floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -5, -30, 30, 30), 1};
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, wall.surface, floor.surface, VekSkillRunNow));
  ASSERT_TRUE(joint->NextCurve());
  VekConstantFilletTool ball(model.newest, 5);
  const std::unique_ptr<VekConnect> blend = model.Create(wall, floor, ball, true);
  blend->SetCommonCurve(joint->GetEdgeCurve(), nullptr, nullptr);
  blend->Run();
  EXPECT_EQ(blend->GetNumberOfResults(), count - 1);
}

// A ball rolls round in the narrow place where the tips of two cones cross, and another one round the rest of the edge.
// Both belong to it, whichever place is named.
TEST(StartBesideEdge, FindsTheRestBesideANarrowPlace) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const auto make = [&](const VekMathAxis& axis, double radius, double height) {
    return model.factory->CreateCone(axis, 0, std::atan2(height, radius), 0, Vek2PI, 0, std::hypot(radius, height));
  };
  const BlendSupport upright{make({{0, 0, -40}, x, y, z}, 40, 70), 1},
      lying{make({{-20, 0, -35}, y, z, x}, 10, 30), -1};
  VekConstantFilletTool tool(model.newest, 4);
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, upright.surface, lying.surface, VekSkillRunNow));
  ASSERT_EQ(joint->GetNumberOfCurves(), 1);
  VekEdgeCurve* const edge = (joint->NextCurve(), joint->GetEdgeCurve());
  for (const double place : {0.2, 0.5}) {
    VekCrvParam named;
    named.SetParam(place, edge->GetLimits());
    const std::unique_ptr<VekConnect> blend = model.Create(upright, lying, tool, true);
    blend->SetCommonCurve(edge, &named, nullptr);
    EXPECT_NEAR(RunAndMeasure(*blend, 2)[2], 79.72, 0.01) << place;
  }
}

// Round a short part of each edge the ball fits between a pipe and a ball of its width. A place elsewhere stands for
// the whole edge.
TEST(StartBesideEdge, IsFoundFromPlacesWithoutABlend) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const BlendSupport ball{model.factory->CreateSphere(VekMathAxis(), 6), -1},
      pipe{model.factory->CreateCylinder(VekMathAxis({8, 1, -1}, x, y, z), 6, -7, 9, 0, Vek2PI), 1};
  VekConstantFilletTool tool(model.newest, 4);
  const std::unique_ptr<VekIntersectionSurSur> joint(
      VekCreateIntersection(model.factory, model.newest, ball.surface, pipe.surface, VekSkillRunNow));
  EXPECT_EQ(joint->GetNumberOfCurves(), 2);
  while (joint->NextCurve()) {
    std::vector<double> lengths;
    for (const double place : {0.5, 0., 0.3}) {
      VekCrvParam named;
      named.SetParam(place, joint->GetEdgeCurve()->GetLimits());
      const std::unique_ptr<VekConnect> blend = model.Create(ball, pipe, tool, true);
      blend->SetCommonCurve(joint->GetEdgeCurve(), &named, nullptr);
      lengths.push_back(RunAndMeasure(*blend, 2)[1]);
    }
    EXPECT_GT(lengths[0], 4);
    for (const double length : lengths) EXPECT_NEAR(length, lengths[0], 0.01);
  }
}

// Both faces end at their edge: only on one side of each is there a blend.
TEST(StartBesideEdge, TellsSoonThatThereIsNone) {
  BlendModel model;
  const auto leaveEdge = [&](double y, double z) {
    return MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          return VekMathPoint(100 * u, 6 * std::sin(3 * u) + v * y,
                              5 * std::sin(5 * u) + v * z + 3 * v * v * std::sin(4 * u));
        },
        100, 50);
  };
  VekSurface* const faces[2] = {leaveEdge(50, 8), leaveEdge(6, 50)};
  VekPLine* lines[2];
  for (int i = 0; i < 2; ++i) {
    double low[2], high[2];
    faces[i]->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    lines[i] = model.factory->CreatePLine(faces[i]->CreateParam(low[0], low[1]), faces[i]->CreateParam(high[0], low[1]),
                                          faces[i]);
  }
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                 ->CreateMergedCurve(lines[0], lines[0]->GetLimits(), lines[1], lines[1]->GetLimits());
  const VekCrvLimits on = edge->GetLimits();
  VekVariableFilletTool ball(model.newest, edge, model.factory->CreateLinearLaw(0, 2, 1, 4),
                             model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
  VekChamferTool cut(model.newest, 2, 3, VekChamferD1D2ToolType);
  [[maybe_unused]] const std::clock_t start = std::clock();
  for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&ball, &cut})
    for (const int first : {1, -1})
      for (const int second : {1, -1})
        EXPECT_EQ(model.Blend({faces[0], first}, {faces[1], second}, *tool, edge).size(), first > second ? 1u : 0u);
#ifndef PELMORA_SANITIZED  // sanitizers take most of the time
  EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 0.3);
#endif
}
