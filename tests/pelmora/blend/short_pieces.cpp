// Blends along a fence that is high enough for them on short stretches only.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "BlendModel.h"
#include "GrowsWithin.h"
#include "MakeKnots.h"
#include "VekGeoFactoryProtected.h"
#include "VekIPGMConnectTool.h"
#include "VekKnotVector.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPLine.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// 2 high, but for posts that are 9 high and 1 wide. Its foot is the x axis, on which a floor begins.
struct Fence : BlendModel {
  static constexpr double kLength = 500;
  VekNurbsSurface* surface;
  VekSurface* const floor =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, 0, kLength, 12);

  // Builds the surface so that u equals x: cubic along x, linear in v from the foot at 0 to the
  // top at 20. Only the top poles differ in height, so the foot stays straight wherever posts
  // stand.
  explicit Fence(std::vector<double> posts, const VekMathVector& up = {0, 0, 1}) {
    constexpr int kDegree = 3;
    constexpr double kHalf = 0.5;
    std::vector<double> breaks = {0, kLength}, full;
    // Seven knots, 0.25 apart, keep a post local: beyond 0.75 from its middle the fence is 2 high
    // again.
    for (const double post : posts)
      for (int i = -3; i <= 3; ++i) breaks.push_back(post + 0.5 * kHalf * i);
    std::sort(breaks.begin(), breaks.end());
    // A clamped cubic has each end four times among its knots; breaks has it once, so three more
    // are added on either side.
    full.assign(kDegree, 0), full.insert(full.end(), breaks.begin(), breaks.end());
    full.insert(full.end(), kDegree, kLength);
    const int count = static_cast<int>(breaks.size()) + kDegree - 1;
    VekMathGridOfPoints poles(count, 2);
    for (int i = 0; i < count; ++i) {
      // With its poles at the means of three successive knots, a cubic has x equal to its
      // parameter. The curves on the surface rely on this when they give 0 and kLength as u.
      const double x = (full[size_t(i) + 1] + full[size_t(i) + 2] + full[size_t(i) + 3]) / kDegree;
      // Around a post at 60 the poles lie at 59.5, 59.75, 60, 60.25 and 60.5, and the strict
      // comparison takes the inner three. These alone count at the knot 60, so the fence is fully
      // 9 high there.
      const bool isPost =
          std::any_of(posts.begin(), posts.end(), [=](double post) { return std::fabs(x - post) < kHalf; });
      for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(x, 0, 0) + up * (j * (isPost ? 9. : 2.));
    }
    surface = factory->CreateNurbsSurface(MakeKnots(kDegree, breaks), MakeKnots(1, {0, 20}), 0, poles, nullptr);
  }
  VekEdgeCurve* MakeEdge(double y, double z) {
    return Protected()->CreateMergedCurve(factory->CreateLine(VekMathPoint(0, y, z), VekMathPoint(kLength, y, z)));
  }
  VekPCurve* MakeFoot() {
    return factory->CreatePLine(surface->CreateParam(0, 0), surface->CreateParam(kLength, 0), surface);
  }
  VekEdgeCurve* MakeCommonEdge() {
    VekPCurve* const on[] = {MakeFoot(),
                             factory->CreatePLine(floor->CreateParam(0, 0), floor->CreateParam(kLength, 0), floor)};
    VekMathSetOfPointsND ends(2);
    // Each pair names the parameters at which the two curves are at the same place. Both follow x
    // at the same rate, so the pairs are (0, 0) and (500, 500).
    for (const double at : {0., kLength}) ends.AddPoint(std::array{at, at}.data());
    return Protected()->CreateMergedCurve(on[0], on[0]->GetLimits(), on[1], on[1]->GetLimits(), ends, 0.01);
  }
  VekGeoFactoryProtected* Protected() { return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory); }
};

VekIPGMConnectTool* GetInterface(VekConnectTool& tool) {
  // The caller has to release the interface it gets here.
  return static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
}

}  // namespace

TEST(ShortPieces, AreFoundAtEachPost) {
  // In the second fence a post stands where the search beside an edge begins first.
  for (const std::vector<double>& posts : {std::vector<double>{60, 163, 331}, {60, 163, 250, 256}, {320.5}}) {
    SCOPED_TRACE(posts.size());
    // Takes ownership of the blend and releases the interface. The blend is an argument and so
    // exists before the release, and each GetInterface is matched by one call of this.
    const auto count = [](VekConnect* created, VekIPGMConnectTool* tool) {
      const std::unique_ptr<VekConnect> blend(created);
      tool->Release();
      EXPECT_EQ(blend->Run(), 0);
      return static_cast<size_t>(blend->GetNumberOfResults());
    };
    // The lying fence stretches along y in the plane z = 0, where drafts can reach it from above
    // and below.
    Fence fence(posts), lying(posts, {0, 1, 0});
    VekGeoFactory* const factory = fence.factory;
    VekSoftwareConfiguration* const newest = fence.newest;
    // A fillet of radius 5 touches the upright fence at height 5, and the chamfer has distances of
    // 5 and 4. Both need more than the 2 between posts and less than the 9 of a post.
    VekConstantFilletTool fillet(newest, 5);
    VekChamferTool chamfer(newest, 5, 4, VekChamferD1D2ToolType);
    for (VekConnectTool* const tool : {static_cast<VekConnectTool*>(&fillet), static_cast<VekConnectTool*>(&chamfer)}) {
      // With u along x and v upwards the fence's normal points to -y, away from the floor; -1
      // turns it round.
      std::unique_ptr<VekConnect> blend = fence.Create({fence.surface, -1}, {fence.floor, 1}, *tool);
      blend->SetCommonCurve(fence.MakeCommonEdge(), nullptr, nullptr);
      blend->Run();
      EXPECT_EQ(size_t(blend->GetNumberOfResults()), posts.size()) << tool->GetType();
    }
    // A circle that touches the fence has its centre 5 in front of it. To pass through the edge at
    // y = 3 the centre must be √(5² - 2²), about 4.58, high, and so is the contact: above 2, below
    // 9.
    VekSweepCircleTool circle(5);
    VekIPGMConnectTool* tool = GetInterface(circle);
    EXPECT_EQ(count(CreateConnect(factory, newest, fence.surface, -1, fence.MakeEdge(3, 0), fence.MakeEdge(0, 0), tool,
                                  VekSkillUnrun),
                    tool),
              posts.size());
    // The parallel keeps a distance of 5 from the foot, which again only the posts reach.
    VekParallelConnectTool parallel(newest, 1, factory->CreateConstantLaw(0, 1, 5), nullptr, 1, 0);
    tool = GetInterface(parallel);
    EXPECT_EQ(count(CreateConnect(factory, newest, fence.MakeFoot(), 1, fence.surface, 1, tool, VekSkillUnrun), tool),
              posts.size());
    // They come from above and below, leaning to either side, and meet where only the posts reach.
    VekDraftBothSidesTool drafts(newest, VekMathVector(0, 0, 1), VekMathVector(0, 0, -1), 0.14, 0.05,
                                 VekDraftBothSidesTool::MasterSlave0, 0);
    tool = GetInterface(drafts);
    // A lean of 0.14 shifts the upper wall by at most 13 · tan 0.14, about 1.83, and the lower one
    // by 1.69. They land between y = 3.17 and 6.99, beyond the 2 of the fence but within a post,
    // once for each side they lean to.
    EXPECT_EQ(count(CreateConnect(lying.factory, newest, lying.MakeEdge(5, 13), nullptr, 1, 0, nullptr, 0, 0, 1,
                                  lying.MakeEdge(5.3, -12), nullptr, 1, 0, nullptr, 0, 0, 1, lying.surface, tool,
                                  VekSkillUnrun),
                    tool),
              2 * posts.size());
  }
}

// Each piece is compared with the part of the edge beside it only, and so is each place where one may begin.
TEST(ShortPieces, TakeTimeAsTheirNumberGrows) {
  for (const bool isVarying : {false, true}) {
    const auto measure = [isVarying](int pales) {
      const int patches = 4 * pales;
      const double length = 10 * patches;
      BlendModel model;
      const auto make = [&](const VekMathVector& up, double gap) {
        std::vector<double> knots;
        VekMathGridOfPoints poles(patches + 1, 2);
        for (int i = 0; i <= patches; ++i) {
          knots.push_back(10 * i);
          // The fence is 5, 5, 1 and 1 high in turn, so four successive patches stay high, fall,
          // stay low and rise. A radius of 2 fits along the first, along 7.5 of the 10 of the
          // falling and rising ones, and nowhere on the low one. The floor, whose gap is 5, is
          // equally wide throughout.
          for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(10 * i, 0, 0) + up * (j * (i % 4 < 2 ? 5 : gap));
        }
        return model.factory->CreateNurbsSurface(MakeKnots(1, knots), MakeKnots(1, {0, 6}), 0, poles, nullptr);
      };
      VekSurface *const fence = make({0, 0, 1}, 1), *const floor = make({0, 1, 0}, 5);
      VekPCurve* on[2];
      for (const size_t i : {0, 1}) {
        VekSurface* const surface = i ? floor : fence;
        on[i] = model.factory->CreatePLine(surface->CreateParam(0, 0), surface->CreateParam(length, 0), surface);
      }
      VekMathSetOfPointsND ends(2);
      for (const double at : {0., length}) ends.AddPoint(std::array{at, at}.data());
      VekEdgeCurve* const edge =
          VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
              ->CreateMergedCurve(on[0], on[0]->GetLimits(), on[1], on[1]->GetLimits(), ends, 0.01);
      VekConstantFilletTool fillet(model.newest, 2);
      // Growing only from 2 to 2.1, the radius still fits the same three patches of four, so both
      // tools give the same count.
      VekVariableFilletTool varying(model.newest, edge, model.factory->CreateLinearLaw(0, 2, length, 2.1),
                                    model.factory->CreateLinearLaw(0, 0, length, length));
      // The cast gives both branches the type of the base, without which the two tools have no
      // common type.
      const std::unique_ptr<VekConnect> blend =
          model.Create({fence, -1}, {floor, 1}, isVarying ? static_cast<VekConnectTool&>(varying) : fillet);
      blend->SetCommonCurve(edge, nullptr, nullptr);
      const double time = TimeOf([&] { blend->Run(); });
      EXPECT_EQ(blend->GetNumberOfResults(), 3 * pales);  // one for each patch that is high enough somewhere
      return time;
    };
    // From 50 to 400 pales the work grows 8 times if pieces look only beside themselves, but 64
    // times if each is compared with the whole edge. The bound of 20 lies between.
    EXPECT_TRUE(GrowsWithin(20, measure, 50, 400)) << isVarying;
  }
}
