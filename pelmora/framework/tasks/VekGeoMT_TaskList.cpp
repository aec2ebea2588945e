/*
 * Owns tasks in the order they were added; Next moves a cursor over them, which GetTask reads.
 */
#include "pelmora/framework/VekGeoMT_TaskList.h"

#include <algorithm>

VekGeoMT_TaskList::VekGeoMT_TaskList(int capacity) {
  tasks_.reserve(std::max(capacity, 1));
  VekGeoMT_TaskWrapper::ResetCounters();
}

void VekGeoMT_TaskList::AddTask(VekGeoMT_TaskWrapper* task) {
  // Owned before the vector grows, so a failing push_back still deletes the task.
  std::unique_ptr<VekGeoMT_TaskWrapper> owned(task);
  tasks_.push_back(std::move(owned));
}

bool VekGeoMT_TaskList::Next() {
  if (cursor_ >= GetNumberOfTasks() - 1) return false;
  ++cursor_;
  return true;
}

VekGeoMT_TaskWrapper* VekGeoMT_TaskList::GetTask() const {
  return cursor_ >= 0 && cursor_ < GetNumberOfTasks() ? tasks_[cursor_].get() : nullptr;
}
