#include "pelmora/framework/VekGeoMT_MultiThreadWrapper.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>
#include <vector>

#include "VekMathInterruption.h"
#include "VekMathMutexList.h"
#include "VekMathThreadMap.h"

std::atomic<bool> VekGeoMT_MultiThreadWrapper::_DEBUG_BlockMT{false};

namespace {

constinit std::atomic<bool> isUsingMT{false};  // whether a run of the process has threads now

// The right to run in threads, with the platform prepared for them.
class ThreadedStretch {
 public:
  explicit ThreadedStretch(bool wanted) : granted_(wanted && !isUsingMT.exchange(true)) {
    if (!granted_) return;
    VekMathMutexList::ActivateLockingMutex();
    VekMathThreadMap::Reset();
  }
  ~ThreadedStretch() {
    if (!granted_) return;
    VekMathMutexList::DeactivateLockingMutex();
    isUsingMT = false;
  }
  ThreadedStretch(const ThreadedStretch&) = delete;
  ThreadedStretch& operator=(const ThreadedStretch&) = delete;
  bool IsGranted() const { return granted_; }

 private:
  bool granted_;
};

// What the threads of one run share: the position in the list, and the error that ends the run.
class Progress {
 public:
  explicit Progress(const VekGeoMT_TaskList& tasks) : tasks_(tasks), failed_(tasks.GetNumberOfTasks()) {}

  void Begin() { ++working_; }  // before a thread is started
  void Work() noexcept {
    {
      const VekMathInterruption interruptible(isInterrupted_);
      RunTasks();
    }
    const std::lock_guard guard(lock_);
    --working_;
    ended_.notify_all();
  }
  // Until all tasks have ended, the caller's thread asks for them whether they shall go on, because an interrupt
  // function may not be safe in other threads.
  void WaitAndAsk() {
    constexpr std::chrono::milliseconds kBetweenQuestions(10);
    if (!VekMathInterruption::IsPossible()) return;
    const int total = tasks_.GetNumberOfTasks();
    std::unique_lock guard(lock_);
    while (!ended_.wait_for(guard, kBetweenQuestions, [this] { return working_ == 0; })) {
      guard.unlock();
      VekMathInterruption::Ask(std::min(next_.load(), total), total);
      guard.lock();
    }
  }
  void Interrupt() { isInterrupted_ = stop_ = true; }
  void PassOnError() const {  // after the threads have ended
    if (error_) std::rethrow_exception(error_);
  }

 private:
  void RunTasks() noexcept {
    while (!stop_.load(std::memory_order_relaxed)) {
      const int index = next_++;
      if (index >= tasks_.GetNumberOfTasks()) return;
      VekGeoMT_TaskWrapper* const task = tasks_.GetTask(index);
      if (!task) continue;
      try {
        task->Run();
      } catch (...) {
        Fail(index, std::current_exception());
      }
    }
  }
  // Tasks are started in order and finished when started, so the first failing one is always among those reported.
  void Fail(int index, std::exception_ptr error) noexcept {
    stop_ = true;
    const std::lock_guard guard(lock_);
    if (index >= failed_) return;
    failed_ = index;
    error_ = std::move(error);
  }

  const VekGeoMT_TaskList& tasks_;
  std::atomic<int> next_{0};
  std::atomic<bool> stop_{false}, isInterrupted_{false};
  std::mutex lock_;
  std::condition_variable ended_;
  std::atomic<int> working_{0};
  int failed_;
  std::exception_ptr error_;
};

// Frees the memory that tasks were given, also when the run ends with an error.
class TaskMemory {
 public:
  explicit TaskMemory(const VekGeoMT_TaskList& tasks) : tasks_(tasks) {}
  ~TaskMemory() {
    try {
      Free();
    } catch (...) {  // the error that ended the run counts
    }
  }
  TaskMemory(const TaskMemory&) = delete;
  TaskMemory& operator=(const TaskMemory&) = delete;
  void Allocate() {
    while (allocated_ < tasks_.GetNumberOfTasks())
      if (VekGeoMT_TaskWrapper* task = tasks_.GetTask(allocated_++)) task->AllocateHeapMemory();
  }
  void Free() {
    while (freed_ < allocated_)
      if (VekGeoMT_TaskWrapper* task = tasks_.GetTask(freed_++)) task->FreeHeapMemory();
  }

 private:
  const VekGeoMT_TaskList& tasks_;
  int allocated_ = 0, freed_ = 0;
};

}  // namespace

VekGeoMT_MultiThreadWrapper::VekGeoMT_MultiThreadWrapper(VekGeoMT_MultiThreadUsage::VekGeoMT_UsageType usage,
                                                         short threads, int capacity)
    : tasks_(capacity), usage_(usage), threads_(std::max<int>(threads, 1)) {}

void VekGeoMT_MultiThreadWrapper::Run() {
  TaskMemory memory(tasks_);
  memory.Allocate();
  RunTasks();
  for (int i = 0; i < tasks_.GetNumberOfTasks(); ++i)
    if (VekGeoMT_TaskWrapper* task = tasks_.GetTask(i)) task->TransferHeapMemory();
  memory.Free();
}

void VekGeoMT_MultiThreadWrapper::RunTasks() {
  const bool wanted = VekGeoMT_MultiThreadUsage::IsActive(usage_) && !_DEBUG_BlockMT && tasks_.GetNumberOfTasks() > 0;
  const ThreadedStretch stretch(wanted);
  stretch.IsGranted() ? Run_MT() : Run_ST();
}

void VekGeoMT_MultiThreadWrapper::Run_ST() {
  for (int i = 0; i < tasks_.GetNumberOfTasks(); ++i)
    if (VekGeoMT_TaskWrapper* task = tasks_.GetTask(i)) task->Run();
}

void VekGeoMT_MultiThreadWrapper::Run_MT() {
  for (int i = 0; i < tasks_.GetNumberOfTasks(); ++i)
    if (VekGeoMT_TaskWrapper* task = tasks_.GetTask(i)) task->ProtectGeometry();

  Progress progress(tasks_);
  {
    std::vector<std::jthread> threads;  // joined at the end of the block, also when one can not be started
    try {
      for (int i = std::min(threads_, tasks_.GetNumberOfTasks()); i > 0; --i)
        progress.Begin(), threads.emplace_back([&progress] { progress.Work(); });
      progress.WaitAndAsk();
    } catch (...) {
      progress.Interrupt();
      throw;
    }
  }
  progress.PassOnError();
}
