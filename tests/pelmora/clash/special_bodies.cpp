// Matter outside a loop, planes with frames of their own under old configurations, and what is told of a run.
#include <gtest/gtest.h>

#include <string>

#include "CurvedBodies.h"
#include "RegionArea.h"
#include "VekError.h"
#include "VekIPGMClash2D.h"
#include "VekMathInterval.h"
#include "VekMathPolynomX.h"
#include "VekMathTransformation2D.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekSignedDistancePLinePCrv.h"
#include "pelmora/clash/VekClashRegionPenetrationOption.h"
#include "pelmora/clash/VekClashRegionSegmentationOption.h"

namespace {

// Counterclockwise as long as x0 < x1 and y0 < y1. Callers that pass an orientation depend on
// this.
Polygon MakeBox(double x0, double y0, double x1, double y1) { return {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}}; }

// Collects in memory what a dump writes, so that it can be searched as text.
std::string Tell(const std::function<void(VekOzmOutput&)>& dump) {
  VekOzmOutput out(VekOzmOutput::Memory);
  dump(out);
  std::string text;
  out.Get(text);
  return text;
}

}  // namespace

// A sheet with a hole, and parts in the hole: one stands over its edge, one touches it, one lies free.
TEST(PlanarClash, PartsInAFrame) {
  ClashBodies model;
  auto clash = model.Make();
  // With -1 on a counterclockwise loop the matter lies outside, so this box is the hole.
  clash->AddBody(model.MakeBody(MakeBox(-10, -10, 10, 10)), 0, nullptr, -1, true);
  clash->AddBody(model.MakeBody(MakeBox(3, -5, 13, 5)), 1, nullptr, 1, true);
  // Its lower side lies on y = -10, the edge of the hole: contact without area.
  clash->AddBody(model.MakeBody(MakeBox(-9, -10, -6, -7)), 2, nullptr, 1, true);
  clash->AddBody(model.MakeBody(MakeBox(-9, 0, -6, 3)), 3, nullptr, 1, true);
  clash->Run();
  EXPECT_EQ(clash->GetPairClassification(0, 1), VekClash2D::Clash);
  EXPECT_EQ(clash->GetPairClassification(0, 2), VekClash2D::ClashAbutting);
  EXPECT_EQ(clash->GetPairClassification(0, 3), VekClash2D::Unknown);
  int areas;
  // Only the second body reaches into the sheet, from x = 10 to 13 over a height of 10.
  EXPECT_NEAR(GetRegionArea(*clash, areas), 30, 1e-9);
}

// A corner of each touches the other: where it is told depends on the configuration.
TEST(PlanarClash, AnswersParametersUnderOldConfigurations) {
  ClashBodies model;
  // The plane has its origin at (100, 0, 0), its first axis along y and its second against x.
  // Parameters (1, 2) are therefore the point (100 - 2, 1) = (98, 1), and the two ways of telling
  // a place can't be confused.
  VekPlane* const plane = model.factory->CreatePlane(
      VekMathPlane(VekMathPoint(100, 0, 0), VekMathVector(0, 1, 0), VekMathVector(-1, 0, 0)));
  // The sign of `side` chooses the direction from the common corner (1, 2), so the two triangles
  // meet only there.
  const auto makeTriangle = [&](double side) {
    const VekMathPoint2D corners[] = {{1, 2}, {1 + side, 3}, {1 + side, 1}};
    std::vector<VekPCurve*> loop;
    for (int i = 0; i < 3; ++i) {
      const VekMathPoint2D &from = corners[i], &to = corners[(i + 1) % 3];
      loop.push_back(
          model.factory->CreatePLine(plane->CreateParam(from[0], from[1]), plane->CreateParam(to[0], to[1]), plane));
    }
    return model.MakeBody(loop);
  };
  // Without a configuration the point comes in parameters of the plane, with the newest one in
  // coordinates of the model.
  const std::pair<VekSoftwareConfiguration*, VekMathPoint2D> cases[] = {{nullptr, {1, 2}}, {model.newest, {98, 1}}};
  for (const auto& [configuration, expected] : cases) {
    const std::unique_ptr<VekClash2D> clash(CreateVekClash2D(model.factory, configuration, 1e-3));
    // The two outlines run in opposite directions. Orientation 0 still puts the matter inside
    // both; otherwise they would overlap.
    ASSERT_TRUE(clash->AddBody(makeTriangle(5), 1, nullptr, 0, true));
    ASSERT_TRUE(clash->AddBody(makeTriangle(-5), 2, nullptr, 0, true));
    clash->Run();
    EXPECT_EQ(clash->GetClassification(), VekClash2D::ClashAbutting);
    VekMathPoint2D point;
    clash->BeginningClashPoint();
    ASSERT_TRUE(clash->NextClashPoint() && clash->GetClashPoint(point));
    EXPECT_NEAR(point.DistanceTo(expected), 0, 1e-9);
  }
}

TEST(PlanarClash, TellsWhatItFound) {
  ClashBodies model;
  auto clash = model.Make();
  clash->AddBody(model.MakeBody(MakeBox(0, 0, 10, 10)), 7, nullptr, 1, true);
  // The common part is 8 to 10 by 5 to 10, so the shortest way out is 2, along x. This is the
  // depth in the output.
  clash->AddBody(model.MakeBody(MakeBox(8, 5, 20, 20)), 8, nullptr, 1, true);
  clash->Run();
  const std::string input = Tell([&](VekOzmOutput& out) { clash->Dump(out); });
  const std::string output = Tell([&](VekOzmOutput& out) { clash->DumpOutput(out); });
  // No option was set before, so the first text also shows that penetration is the default.
  for (const char* text : {"|-  Penetration Option is activated\n", "NumEdges = 4, Positive orientation, Active { L",
                           "All pairs are considered."})
    EXPECT_NE(input.find(text), std::string::npos) << text << "\n" << input;
  // The two lists of crossings are opposite: where one outline enters the other body, the other
  // outline leaves.
  for (const char* text : {"|-- Computed Clash classification = Clash, not abutting", "Depth = 2\n",
                           "Crossing types: OutIn___1, InOut__-1", "Crossing types: InOut__-1, OutIn___1"})
    EXPECT_NE(output.find(text), std::string::npos) << text << "\n" << output;
}

TEST(ClashOptions, ExcludeEachOther) {
  ClashBodies model;
  auto clash = model.Make();
  VekClashRegionOption* active = nullptr;
  // Asks anew each time and leaves the answer in `active`, which is used again below.
  const auto getActive = [&] { return clash->GetOption(active), active ? active->GetType() : "none"; };
  EXPECT_STREQ(getActive(), "VekClashRegionPenetrationOption");
  const VekClashRegionSegmentationOption segmentation(0.1);
  EXPECT_TRUE(clash->SetOption(&segmentation));
  EXPECT_STREQ(getActive(), "VekClashRegionSegmentationOption");
  // `active` is now the pointer that the operator itself gave out. Setting it again must leave
  // that option in force.
  EXPECT_TRUE(clash->SetOption(active)) << "its own";
  EXPECT_STREQ(getActive(), "VekClashRegionSegmentationOption");
  // Setting a depth is enough to bring penetration back in place of segmentation.
  EXPECT_TRUE(clash->SetMaxPenetrationDepth(3));
  EXPECT_STREQ(getActive(), "VekClashRegionPenetrationOption");
  EXPECT_EQ(clash->GetMaxPenetrationDepth(), 3);
  EXPECT_FALSE(clash->SetMaxPenetrationDepth(0));
  EXPECT_FALSE(clash->SetOption(nullptr));
}

TEST(PlanarClash, CanBeInterruptedAndRunByHosts) {
  ClashBodies model;
  auto clash = model.Make();
  // Boxes of width 10 every 8: neighbours overlap by 2, while the first and the last are 6 apart.
  // This gives the two regions at the end.
  for (int i = 0; i < 3; ++i) clash->AddBody(model.MakeBody(MakeBox(8 * i, 0, 8 * i + 10, 10)), i, nullptr, 1, true);
  // Any value but zero stops the run, here once half of the work is done.
  clash->EnableInterrupt([](int done, int total) -> unsigned char { return 2 * done >= total; });
  EXPECT_THROW(clash->Run(), VekError::ThrowSmartPtr);
  // A run that was stopped leaves no partial results, neither for the whole nor for a pair.
  EXPECT_EQ(clash->GetClassification(), VekClash2D::Unknown);
  EXPECT_EQ(clash->GetPairClassification(0, 1), VekClash2D::Unknown);

  // The bodies are still there after the interruption, so the same operator can run again without
  // a callback.
  clash->EnableInterrupt(nullptr);
  auto* const itf = static_cast<VekIPGMClash2D*>(static_cast<VekOzmVirtualItf*>(
      VekOzmItfProtectedServices::QueryInterface(clash.get(), IID_VekIPGMClash2D, VekOzmItfKeep)));
  ASSERT_NE(itf, nullptr);
  itf->Run();
  EXPECT_EQ(itf->GetNumberOfRegions(), 2);
  // Gives back the reference that QueryInterface took; the operator itself belongs to `clash`.
  itf->Release();
}

// The line y = 0 and the curve (t, t - 1): they meet at 1.
TEST(SignedDistance, FindsWhereALineMeetsACurve) {
  // Coefficients start with the constant one: u = t and v = t - 1.
  const double x[] = {0, 1}, y[] = {-1, 1}, origin[] = {0, 0}, along[] = {1, 0};
  const VekMathPolynomX u(1, x), v(1, y);
  VekSignedDistancePLinePCrv distance(nullptr, VekGetDefaultTolerance());
  distance.SetLine(origin, along), distance.SetCurve(&u, &v);
  // At 0.25 the curve is at v = -0.75, so the distance is positive to the right of the line's
  // direction. Both numbers are exact in binary, which allows the plain comparison.
  EXPECT_EQ(distance.Eval(0.25), 0.75);
  bool isFound = false;
  // The sevens show whether a search without a result writes to the root.
  VekSignedDistancePLinePCrv::Root root{7, 7};
  // The root has t = 1 and abscissa 1 and must lie in both intervals. {2, 9} leaves it out, yet
  // the call still returns VekMathOK: only `isFound` tells that there is none.
  EXPECT_EQ(distance.FindClosestRoot({0, 2}, {2, 9}, isFound, root), VekMathOK);
  EXPECT_FALSE(isFound);
  EXPECT_EQ(root.t, 7);
  EXPECT_EQ(distance.FindClosestRoot({0, 2}, {0, 9}, isFound, root), VekMathOK);
  EXPECT_TRUE(isFound);
  EXPECT_NEAR(root.t, 1, 1e-9);
  EXPECT_NEAR(root.abscissa, 1, 1e-9);
}
