#pragma once

#include <atomic>

#include "pelmora/framework/VekGeoMT_MultiThreadUsage.h"
#include "pelmora/framework/VekGeoMT_TaskList.h"

// Runs independent tasks in threads of its own, or one after the other.
//
//   VekGeoMT_MultiThreadWrapper runner(VekGeoMT_MultiThreadUsage::ConstantFilletInit, 8);
//   for (...) runner.AddTask(new SearchOnBorder(...));
//   runner.Run();
//   for (runner.BeginningTask(); runner.NextTask();) Read(runner.GetTask());
//
// Each thread takes the next task of the list as soon as it is free, so long and short tasks may be mixed; put the long
// ones first. Only one run of the process has threads at a time: a run inside a task, or beside another run, uses its
// caller's thread. The results are the same either way.
//
// When a task raises an error no further task is started, those under way are finished, and the caller gets the error
// of the first task in the list that failed, as from a run in sequence. Results are then not taken over.
//
// An interruption ends the run and its tasks; only the caller's thread calls the interrupt function.
class PELMORA_EXPORT VekGeoMT_MultiThreadWrapper {
 public:
  VekGeoMT_MultiThreadWrapper(VekGeoMT_MultiThreadUsage::VekGeoMT_UsageType usage, short threads, int capacity = 1);

  void AddTask(VekGeoMT_TaskWrapper* task) { tasks_.AddTask(task); }  // takes it over
  void Run();

  void BeginningTask() { tasks_.Beginning(); }
  VekBoolean NextTask() { return tasks_.Next(); }
  VekGeoMT_TaskWrapper* GetTask() const { return tasks_.GetTask(); }
  int GetTaskIndex() const { return tasks_.GetTaskIndex(); }

  static std::atomic<bool> _DEBUG_BlockMT;  // every run in sequence

 private:
  void RunTasks();
  void Run_ST();
  void Run_MT();

  VekGeoMT_TaskList tasks_;
  VekGeoMT_MultiThreadUsage::VekGeoMT_UsageType usage_;
  int threads_;
};
