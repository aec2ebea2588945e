// The search for starts of a fillet, cut into tasks that other processes may work on.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "BlendModel.h"
#include "RandomSurfaces.h"
#include "SplineSurface.h"
#include "VekBallSearch.h"
#include "VekBasicTypes.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekMProcRelationOzmConstantFilletInit.h"
#include "VekMathAxis.h"
#include "VekNurbsSurface.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "pelmora/blend/GeoOpDebugDummy.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"

extern "C" VekMProcTaskContainerOzm* VekMProcRelationOzmConstantFilletInitOperatorFactoryBpo();

namespace {

constexpr double kRadius = 6;

struct StartModel : BlendModel {
  VekSurface* const floor = Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -50, -100, 150, 100);
  VekSurface* const hill = MakeSplineSurface(
      factory,
      [](double u, double v) {
        const double x = 100 * u, y = 120 * v - 60;
        return VekMathPoint(x, y, 0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y));
      },
      100, 120);
  VekSurface* const pipe = factory->CreateCylinder(
      VekMathAxis({50, 0, 0}, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 20, -60, 60, 0,
      6.2);
  VekSurface* const pairs[3][2] = {{floor, hill}, {floor, pipe}, {pipe, hill}};

  VekMProcRelationOzmConstantFilletInit MakeTasks(VekSurface* const* pair) {
    return {"", "", factory, pair[0], pair[0]->GetLimits(), 1, pair[1], pair[1]->GetLimits(), 1, kRadius};
  }
};

// What another process does: it knows nothing but the bytes of the job.
void WorkApart(VekMProcTaskContainerOzm& task) {
  const auto send = [](VekOzmStream& from) {
    size_t length = from.GetLength();
    std::vector<char> bytes(length);
    from.GetMemoryCopy(bytes.data(), length);
    return bytes;
  };
  VekOzmStream job, answer;
  ASSERT_EQ(task.WriteInput(job), S_OK);
  std::vector<char> bytes = send(job);
  VekOzmStream received(bytes.data(), bytes.size());
  VekMProcTaskContainerOzm* const worker = VekMProcRelationOzmConstantFilletInitOperatorFactoryBpo();
  worker->SetSoftwareConfiguration(task.GetSoftwareConfiguration());
  EXPECT_EQ(worker->ReadInput(received), S_OK);
  EXPECT_EQ(worker->Run(), S_OK);
  EXPECT_EQ(worker->WriteOutput(answer), S_OK);
  VekGeoFactory* const copies = worker->GetFactory();
  worker->Release();
  VekCloseOzmContainer(copies);
  bytes = send(answer);
  VekOzmStream returned(bytes.data(), bytes.size());
  EXPECT_EQ(task.ReadOutput(returned), S_OK);
}

}  // namespace

TEST(BlendStartTasks, FindTheSameHereAndInAWorker) {
  StartModel model;
  for (const auto& pair : model.pairs) {
    VekMathSetOfPointsND here(4), apart(4);
    auto tasks = model.MakeTasks(pair), sent = model.MakeTasks(pair);
    tasks.SetSoftwareConfiguration(model.newest), sent.SetSoftwareConfiguration(model.newest);
    EXPECT_EQ(tasks.Run(), S_OK);
    ASSERT_TRUE(tasks.GetResults(here));
    std::vector<VekMProcTaskContainerOzm*> open;
    while (VekMProcTaskContainerOzm* const task = sent.GetNextTask()) open.push_back(task);
    for (; !open.empty(); open.pop_back()) {  // the last one is ready first
      WorkApart(*open.back());
      EXPECT_EQ(sent.EndTask(open.back()), S_OK);
    }
    ASSERT_TRUE(sent.GetResults(apart));
    ASSERT_GT(here.GetNumberOfPoints(), 0);
    ASSERT_EQ(apart.GetNumberOfPoints(), here.GetNumberOfPoints());
    for (int i = 0; i < here.GetNumberOfPoints(); ++i)
      for (int k = 0; k < 4; ++k) EXPECT_NEAR(apart[i][k], here[i][k], 1e-9);
  }
}

// A quick look at boxes and normals spares the search on most borders. What it leaves out must hold no start.
TEST(BlendStartTasks, PassOverBordersWithoutStarts) {
  constexpr int kPairs = 100;
  const std::vector<std::string> kinds = {"plane", "cylinder", "cone", "torus", "sphere", "NURBS", "closed NURBS"};
  int starts = 0, passedOver = 0;
  for (unsigned seed = 0; seed < kPairs; ++seed) {
    StartModel model;
    RandomSurfaces random(model.factory, seed);
    VekSurface* pair[2];
    for (VekSurface*& surface : pair) surface = random.Make(kinds[size_t(random.Integer(0, int(kinds.size()) - 1))]);
    const VekSurLimits limits[2] = {pair[0]->GetLimits(), pair[1]->GetLimits()};
    VekMathIntervalND domain(4);
    for (int k = 0; k < 4; ++k) {
      double low[2], high[2];
      limits[k / 2].GetExtremities(low[0], low[1], high[0], high[1]);
      domain.SetInterval(k, {low[k % 2], high[k % 2]});
    }
    VekBallSearch balls(VekBlendSide(pair[0], 1), VekBlendSide(pair[1], 1), kRadius, kRadius, domain);
    VekMathSetOfPointsND all(4), some(4);
    auto everywhere = model.MakeTasks(pair), selected = model.MakeTasks(pair);
    selected.SetBorderTest([&](int support, int k, bool isHigh) {
      const bool mayHoldStart = balls.MayStandOnBorder(support, k, isHigh);
      passedOver += !mayHoldStart;
      return mayHoldStart;
    });
    EXPECT_EQ(everywhere.Run() + selected.Run(), S_OK);
    EXPECT_TRUE(everywhere.GetResults(all) && selected.GetResults(some));
    EXPECT_EQ(all.GetNumberOfPoints(), some.GetNumberOfPoints()) << seed;
    starts += all.GetNumberOfPoints();
  }
  EXPECT_GT(starts, kPairs / 2);
  EXPECT_GT(passedOver, 4 * kPairs);  // of eight each
}

TEST(BlendStartTasks, LeaveTheSearchToTheCallerWhenAWorkerDies) {
  StartModel model;
  auto tasks = model.MakeTasks(model.pairs[0]);
  tasks.SetSoftwareConfiguration(model.newest);
  VekMProcTaskContainerOzm* const lost = tasks.GetNextTask();
  VekOzmStream nothing;
  EXPECT_EQ(lost->ReadOutput(nothing), E_FAIL);
  EXPECT_EQ(tasks.EndTask(lost), S_OK);
  tasks.Run();  // the others
  VekMathSetOfPointsND starts(4);
  EXPECT_FALSE(tasks.GetResults(starts));
  EXPECT_EQ(starts.GetNumberOfPoints(), 0);
}

TEST(BlendStartTasks, SearchOnInnerLines) {
  StartModel model;
  VekSurface* const* const pair = model.pairs[2];
  auto tasks = model.MakeTasks(pair);
  tasks.SetSoftwareConfiguration(model.newest);
  tasks.SetLoopLines(2, 0);
  tasks.Run();
  VekMathSetOfPointsND starts(4);
  ASSERT_TRUE(tasks.GetResults(starts));
  ASSERT_GT(starts.GetNumberOfPoints(), 0);
  for (int i = 0; i < starts.GetNumberOfPoints(); ++i) {
    double nearest = 1;
    for (int k = 0; k < 4; ++k) {
      double low[2], high[2];
      pair[k / 2]->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      const double part = (starts[i][k] - low[k % 2]) / (high[k % 2] - low[k % 2]);
      nearest = std::min({nearest, std::fabs(part - 1. / 3), std::fabs(part - 2. / 3)});
    }
    EXPECT_LT(nearest, 1e-9);
  }
}

// In sequence, in tasks and in threads, as the levels have it.
TEST(BlendStartTasks, FilletsBeginAtTheSamePlacesHoweverTheyAreSearched) {
  StartModel model;
  VekConstantFilletTool tool(model.newest, kRadius);
  for (const auto& pair : model.pairs) {
    std::vector<std::vector<double>> found;
    for (const short level : {short(2529), VekOzmGetBuildLevel(), short(32000)}) {
      VekSetOzmLevel(model.newest, level);
      const std::unique_ptr<VekConnect> blend = model.Create({pair[0], 1}, {pair[1], 1}, tool);
      blend->Run();
      found.push_back({double(blend->GetNumberOfInits(2))});
      for (blend->Beginning(); blend->Next();) {
        double ends[2][14];
        blend->GetPiece()->GetEndPoints(ends[0], ends[1]);
        for (const auto& end : ends) found.back().insert(found.back().end(), end, end + 4);
      }
    }
    EXPECT_GT(found[0][0], 0);
    for (const auto& other : found) {
      ASSERT_EQ(other.size(), found[0].size());
      for (size_t k = 0; k < other.size(); ++k) EXPECT_NEAR(other[k], found[0][k], 1e-6) << k;
    }
  }
}

TEST(BlendStartTasks, ShowTheirStartsToDevelopers) {
  StartModel model;
  VekConstantFilletTool tool(model.newest, kRadius);
  const VekSurLimits whole = model.hill->GetLimits();
  VekSurParam from, to;
  from.SetParam(0, 0, whole), to.SetParam(0, 1, whole);
  VekPLine* const border = model.factory->CreatePLine(from, to, model.hill);
  const auto count = [&] { return model.factory->GetNumberOfObjects(VekPoint::kType); };
  const int before = count();
  GeoOpDebugDummy::SolveConstantFilletInit(model.floor, model.floor->GetLimits(), 1, model.hill, border,
                                           border->GetLimits(), 1, &tool, model.newest);
  EXPECT_EQ(count(), before + 2);
}
