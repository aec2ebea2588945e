#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "VekGeoFactory.h"
#include "factory_Scene.h"
#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

using Usage = VekGeoMT_MultiThreadUsage;

// Says in the log of its run what was asked of it in the caller's thread, and works with what it was given.
class Task : public VekGeoMT_TaskWrapper {
 public:
  Task(std::string& log, std::function<void()> work) : log_(log), work_(std::move(work)) {}
  VekGeometry* geometry = nullptr;
  bool HasWorked() const { return worked_; }
  std::thread::id GetThread() const { return thread_; }

 protected:
  VekBoolean CollectGeometry() override { return AddGeometry(geometry), 1; }
  VekBoolean DoWork() override {
    thread_ = std::this_thread::get_id();
    work_();
    return worked_ = true;
  }
  VekBoolean DoAllocate() override { return log_ += 'a', 1; }
  VekBoolean DoTransfer() override { return log_ += 't', 1; }
  VekBoolean DoFree() override { return log_ += 'f', 1; }

 private:
  std::string& log_;
  std::function<void()> work_;
  std::atomic<bool> worked_{false};
  std::thread::id thread_;
};

}  // namespace

// Every task waits for the others of its round: they end only when as many run side by side as there are threads.
TEST(FrameworkTasks, RunSideBySideAndAreReadBackInOrder) {
  constexpr int kThreads = 4;
  std::string log;
  std::atomic<int> arrived{0};
  VekGeoMT_MultiThreadWrapper runner(Usage::ConstantFilletInit, kThreads);
  for (int i = 0; i < 3 * kThreads; ++i)
    runner.AddTask(new Task(log, [&arrived, round = i / kThreads] {
      ++arrived;
      while (arrived < (round + 1) * kThreads) std::this_thread::yield();
    }));
  runner.AddTask(nullptr);
  runner.Run();
  EXPECT_EQ(log, std::string(12, 'a') + std::string(12, 't') + std::string(12, 'f'));
  runner.BeginningTask();
  EXPECT_EQ(runner.GetTask(), nullptr);
  for (int i = 0; i < 12; ++i) {
    ASSERT_TRUE(runner.NextTask());
    EXPECT_TRUE(static_cast<Task*>(runner.GetTask())->HasWorked());
    EXPECT_EQ(runner.GetTaskIndex(), i);
    EXPECT_EQ(runner.GetTask()->GetSequenceNumber(), i);
  }
  EXPECT_TRUE(runner.NextTask() && !runner.GetTask() && !runner.NextTask());
}

TEST(FrameworkTasks, ReadGeometryOfEveryKind) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const FactoryScene scene(factory);
  std::string log;
  std::vector<std::vector<double>> samples(scene.entries.size());
  VekGeoMT_MultiThreadWrapper runner(Usage::General, 4);
  for (size_t i = 0; i < samples.size(); ++i) {
    VekGeometry* const object = scene.entries[i].object;
    auto* const task = new Task(log, [&samples, i, object] { samples[i] = Sample(object); });
    task->geometry = object;
    runner.AddTask(task);
  }
  runner.Run();
  for (size_t i = 0; i < samples.size(); ++i) EXPECT_EQ(samples[i], Sample(scene.entries[i].object));
  VekCloseOzmContainer(factory);
}

// Without threads of their own: unknown usage, threads switched off, and a run inside a task of another run.
TEST(FrameworkTasks, StayInTheCallersThreadWhereTheyMust) {
  std::string log;
  const auto runsHere = [&log](Usage::VekGeoMT_UsageType usage) {
    VekGeoMT_MultiThreadWrapper inner(usage, 2);
    inner.AddTask(new Task(log, [] {}));
    inner.Run();
    inner.BeginningTask(), inner.NextTask();
    return static_cast<Task*>(inner.GetTask())->GetThread() == std::this_thread::get_id();
  };
  EXPECT_FALSE(runsHere(Usage::General));
  EXPECT_TRUE(runsHere(static_cast<Usage::VekGeoMT_UsageType>(2)));
  VekGeoMT_MultiThreadWrapper::_DEBUG_BlockMT = true;
  EXPECT_TRUE(runsHere(Usage::General));
  VekGeoMT_MultiThreadWrapper::_DEBUG_BlockMT = false;
  bool nested = false;
  VekGeoMT_MultiThreadWrapper outer(Usage::General, 1);
  outer.AddTask(new Task(log, [&] { nested = runsHere(Usage::General); }));
  outer.Run();
  EXPECT_TRUE(nested);
}

// The third task fails late, the fourth early: whatever comes first, the caller gets the error of the third.
TEST(FrameworkTasks, EndWithTheErrorOfTheFirstTaskThatFails) {
  for (const short threads : {1, 2, 8}) {
    std::string log;
    std::atomic<bool> fourthFailed{false};
    VekGeoMT_MultiThreadWrapper runner(Usage::General, threads);
    const auto fail = [](const char* name) { VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, name); };
    runner.AddTask(new Task(log, [] {}));
    runner.AddTask(new Task(log, [] {}));
    runner.AddTask(new Task(log, [&] {
      while (threads > 1 && !fourthFailed) std::this_thread::yield();
      fail("third");
    }));
    runner.AddTask(new Task(log, [&] { fourthFailed = true, fail("fourth"); }));
    for (int i = 0; i < 1000; ++i)
      runner.AddTask(new Task(log, [] { std::this_thread::sleep_for(std::chrono::milliseconds(20)); }));
    try {
      runner.Run();
      ADD_FAILURE() << "the error was lost";
    } catch (VekGeoOpeInternError::ThrowSmartPtr& caught) {
      EXPECT_STREQ(caught->GetParameter(1), "third");
    }
    EXPECT_EQ(log, std::string(1004, 'a') + std::string(1004, 'f'));
    int worked = 0;
    for (runner.BeginningTask(); runner.NextTask();) worked += static_cast<Task*>(runner.GetTask())->HasWorked();
    EXPECT_LT(worked, 100);  // the rest was never started
  }
}
