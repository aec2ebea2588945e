#pragma once

#include <memory>
#include <vector>

#include "pelmora/framework/VekGeoMT_TaskWrapper.h"

// The tasks of one run in the order in which they were added, with a cursor to read them back.
class PELMORA_EXPORT VekGeoMT_TaskList {
 public:
  explicit VekGeoMT_TaskList(int capacity = 1);  // starts the numbering of tasks anew
  VekGeoMT_TaskList(const VekGeoMT_TaskList&) = delete;
  VekGeoMT_TaskList& operator=(const VekGeoMT_TaskList&) = delete;

  void AddTask(VekGeoMT_TaskWrapper* task);  // takes it over; null keeps its place and is never run
  int GetNumberOfTasks() const { return static_cast<int>(tasks_.size()); }
  VekGeoMT_TaskWrapper* GetTask(int index) const { return tasks_[index].get(); }  // from 0, inside the list

  void Beginning() { cursor_ = -1; }
  bool Next();                            // false at the end
  VekGeoMT_TaskWrapper* GetTask() const;  // null before the first Next
  int GetTaskIndex() const { return cursor_; }

 private:
  std::vector<std::unique_ptr<VekGeoMT_TaskWrapper>> tasks_;
  int cursor_ = 0;
};
