// Whoever runs an operator can stop it, wherever it is: in an operator of another family, or in another thread.

#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <ctime>
#include <functional>
#include <memory>
#include <thread>

#include "FreeForms.h"
#include "VekIPGMConnectTool.h"
#include "VekMathDirection.h"
#include "VekMathInterruption.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmInputError.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/construction/VekTangentLinePCrvPCrv.h"
#include "pelmora/curve_tools/VekCombiViewPCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"
#include "pelmora/intersection/VekIntersectionTriSur.h"
#include "pelmora/projection/VekLayDownCrvSur.h"

namespace {

// Inputs for the operators of the first test, all from one factory, so that a single count of its
// objects covers whatever a stopped operator leaves behind. The base is built before the members,
// so its factory is there when their initializers run.
struct Model : FreeForms {
  // The points stay within 3 of the given height: for 0 between -3 and 3, for 20 between 17 and
  // 23, so the two sets are at least 14 apart. The height also shifts the phase, so the curves are
  // no parallel copies.
  VekPCurve* Drawn(VekPlane* on, double height) {
    VekMathSetOfPointsND points(2);
    for (int i = 0; i <= 90; ++i) {
      const double uv[] = {double(i), height + 3 * std::sin(0.5 * i + height)};
      points.AddPoint(uv);
    }
    return factory->CreatePSpline(points, 0, 1, on);
  }
  VekPlane* const plane = factory->CreatePlane(VekMathPlane());
  VekPlane* const front =
      factory->CreatePlane(VekMathPlane(VekMathPoint(0, -80, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  VekPlane* const side =
      factory->CreatePlane(VekMathPlane(VekMathPoint(200, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)));
  VekSurface *const hill = Hill(0, 0), *const slope = Hill(0, 0.9), *const wall = Hill(3, -0.4);
  VekCurve *const wave = Wave(0), *const twin = Wave(0), *const above = Wave(9);
};

// Runs another operator, as families run each other.
class Caller : public VekOzmOperator {
 public:
  // Only a reference is kept, so the inner operator has to outlive its caller; both places that
  // use this class declare the inner one first.
  explicit Caller(VekOzmOperator& inner) : VekOzmOperator(inner.GetFactory()), inner_(inner) {}

 protected:
  // The interrupt function is given to the caller alone. A question that comes up during this call
  // shows that the inner operator found the function of whoever runs it.
  int RunOperator() override { return inner_.Run(); }

 private:
  VekOzmOperator& inner_;
};

int asked, stopsAt;
std::clock_t stopped;
// With stopsAt at 2, the first call counts to 1 and returns 0, the second counts to 2, notes the
// time and returns 1. A further call would also say stop, and the count would then give it away.
unsigned char Ask(int, int) {
  if (++asked < stopsAt) return 0;
  stopped = std::clock();
  return 1;
}

TEST(Interruption, ReachesWhatOperatorsRun) {
  Model m;
  VekGeoFactory* const f = m.factory;
  VekSoftwareConfiguration* const c = m.newest;
  const VekSurLimits limits = m.hill->GetLimits();
  const VekPCurve *const low = m.Drawn(m.plane, 0), *const high = m.Drawn(m.plane, 20), *const up = m.Drawn(m.front, 0);
  VekConstantFilletTool ball(c, 4);
  // Each call makes a new operator from the same inputs, since the test needs the same work once
  // in full and three more times to be stopped at different places.
  const std::function<VekOzmOperator*()> makers[] = {
      [&] { return VekCreateDistanceMin(f, c, m.wave, m.above, VekSkillUnrun); },
      [&] { return VekCreateTryConfusionCrvCrv(f, c, m.wave, m.wave->GetLimits(), m.twin, m.twin->GetLimits(), 1e-3); },
      [&] { return VekCreateIntersectionTriSur(f, c, m.hill, m.slope, m.wall, VekSkillUnrun); },
      [&] { return VekCreateLayDownCrvSur(f, c, m.wave, m.wave->GetLimits(), m.hill, limits, VekSkillUnrun); },
      [&] { return VekCreateFrFApproxSurface(f, c, m.hill, limits, 1e-3, VekSkillUnrun); },
      [&] {
        VekOffsetOperator* const offset = VekCreateOffsetOperator(f, c, m.hill, 0.1, &limits);
        offset->SetApproximation(1e-3, 0);
        return offset;
      },
      [&] { return VekCreateReflectCurve(f, c, m.hill, VekMathDirection(1, 0.2, 0.1), 1.5, VekSkillUnrun); },
      [&] { return VekCreateTangentLinePCrvPCrv(f, c, low, high, VekSkillUnrun, 1); },
      [&] {
        // The tool lives on the stack for the whole test, so the interface asked of it here is
        // given back as soon as the blend has been created.
        auto* const tool = static_cast<VekIPGMConnectTool*>(
            VekOzmItfProtectedServices::QueryInterface(&ball, IID_VekIPGMConnectTool, VekOzmItfKeep));
        VekConnect* const blend = CreateConnect(f, c, m.hill, 1, m.slope, 1, tool, VekSkillUnrun);
        tool->Release();
        return blend;
      },
      [&] { return VekCreateCombiViewPCrv(f, c, up, low, m.front, m.plane, m.side, VekSkillUnrun); }};
  for (const auto& make : makers) {
    const std::unique_ptr<VekOzmOperator> whole(make());
    ASSERT_TRUE(whole);
    SCOPED_TRACE(whole->GetOperatorId()->ConvertToChar());
    // The limit is out of reach, so this run goes to its end and only counts the questions.
    asked = 0, stopsAt = 1 << 30;
    Caller caller(*whole);
    caller.EnableInterrupt(&Ask);
    caller.Run();
    const int all = asked;
    EXPECT_GE(all, 2);  // the first one comes before the inner run
    // Counted while the completed operator still exists. It lives until the end of the loop below,
    // so its own results are part of both counts.
    const int before = f->GetNumberOfObjects();
    // Stops at the second question, halfway and at the last one: with 9 questions at 2, 5 and 9,
    // with only 2 each time at 2. The first is left out because it would end the run before the
    // inner operator begins.
    for (const int at : {2, (all + 2) / 2, all}) {
      {
        // Both operators end with this block, the caller before the one it refers to, so the count
        // after it finds only what was left in the factory.
        const std::unique_ptr<VekOzmOperator> inner(make());
        Caller other(*inner);
        other.EnableInterrupt(&Ask);
        asked = 0, stopsAt = at;
        try {
          other.Run();
          ADD_FAILURE() << "went on after question " << at << " of " << all;
        } catch (const VekOzmInputError::ThrowSmartPtr& error) {
          EXPECT_STREQ(error->GetMsgId(), "Interrupted");
        }
        // Equality also rules out that anything asked again once the answer was to stop.
        EXPECT_EQ(asked, at);
        // Processor time since the answer, so a machine busy with other programs does not spoil
        // the measure.
        EXPECT_LT(std::clock() - stopped, CLOCKS_PER_SEC);
      }
      EXPECT_EQ(f->GetNumberOfObjects(), before) << "after question " << at << " of " << all;
    }
  }
}

// Searches without end.
class Endless : public VekGeoMT_TaskWrapper {
 public:
  Endless(std::atomic<int>& held, bool hasOwnFunction) : held_(held), hasOwnFunction_(hasOwnFunction) {}

 protected:
  VekBoolean CollectGeometry() override { return 1; }
  VekBoolean DoWork() override {
    // This function never asks to stop. A task that has set it must still end when the function of
    // the calling thread says so.
    const VekInterruptFunction own = [](int, int) -> unsigned char { return 0; };
    const VekMathInterruption interruptible(hasOwnFunction_ ? own : nullptr);
    // The only way out is an exception from the check, which also ends the interruption object
    // above.
    for (;;) VekMathInterruption::Check();
  }
  // Counts up here and down in DoFree, from several threads, hence the atomic. A task that never
  // got as far as this adds nothing.
  VekBoolean DoAllocate() override { return ++held_, 1; }
  VekBoolean DoTransfer() override { return 1; }
  VekBoolean DoFree() override { return --held_, 1; }

 private:
  std::atomic<int>& held_;
  const bool hasOwnFunction_;
};

// Only the caller's thread asks: its function need not expect others.
TEST(Interruption, EndsTasksOfOtherThreads) {
  // Static, so that the lambda below can use it without a capture. It is assigned separately,
  // because an initializer would run only once if the test is repeated in one process.
  static std::thread::id caller;
  caller = std::this_thread::get_id();
  std::atomic<int> held{0};
  VekGeoMT_MultiThreadWrapper runner(VekGeoMT_MultiThreadUsage::General, 3);
  // Five endless tasks for three threads, so some are still waiting when the stop comes. Tasks 1
  // and 3 set a function of their own, 0, 2 and 4 do not.
  for (int i = 0; i < 5; ++i) runner.AddTask(new Endless(held, i % 2));
  asked = 0;
  const VekMathInterruption interruptible([](int done, int total) -> unsigned char {
    EXPECT_EQ(std::this_thread::get_id(), caller);
    EXPECT_LE(done, 3);  // on a busy machine threads begin late
    EXPECT_EQ(total, 5);
    return ++asked == 3;
  });
  try {
    runner.Run();
    ADD_FAILURE();
  } catch (const VekOzmInputError::ThrowSmartPtr& error) {
    EXPECT_STREQ(error->GetMsgId(), "Interrupted");
  }
  EXPECT_EQ(asked, 3);
  // Read without any waiting: by the time Run has thrown, each task that allocated must have been
  // freed.
  EXPECT_EQ(held, 0);
}

}  // namespace
