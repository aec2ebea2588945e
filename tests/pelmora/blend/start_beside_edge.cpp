// Where a fillet begins beside an edge.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekMathAxis.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPointOnSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectStartHomotopy.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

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
