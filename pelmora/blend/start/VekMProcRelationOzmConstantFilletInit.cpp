/*
 * Hands out searches along lines of two surfaces and gathers their starts. The number of a task
 * fixes its line, its support and its slot in found_: GetNextTask goes through the numbers,
 * EndTask fills the slots, and GetResults joins them in order. A null slot means failure, so a
 * line that is skipped gets an empty set instead.
 */
#include "VekMProcRelationOzmConstantFilletInit.h"

#include <algorithm>
#include <cmath>

#include "VekBasicTypes.h"
#include "VekSurface.h"

VekMProcRelationOzmConstantFilletInit::VekMProcRelationOzmConstantFilletInit(
    const char* name, const char* library, VekGeoFactory* factory, VekSurface* surface1, const VekSurLimits& limits1,
    int orientation1, VekSurface* surface2, const VekSurLimits& limits2, int orientation2, double radius)
    : VekMProcTaskManagerOzm(name, library, factory),
      input_{{surface1, surface2},
             {limits1, limits2},
             {static_cast<short>(orientation1), static_cast<short>(orientation2)},
             radius},
      found_(8) {}

// Call this before the first GetNextTask: it drops the answers so far and leaves next_ where it
// is. Three lines make 12 tasks, or 6 when one support is a plane.
void VekMProcRelationOzmConstantFilletInit::SetLoopLines(int lines, int plane) {
  lines_ = std::max(lines, 1), plane_ = plane;
  found_.clear();
  found_.resize(static_cast<size_t>(lines_) * (plane ? 2 : 4));
}

// Of a task on a border: the parameter that is constant there, and the support.
static int GetConstant(int task) { return task % 4 == 0 || task % 4 == 3 ? 0 : 1; }
// Holds for borders only, where tasks 0 to 3 lie on the second support and 4 to 7 on the first;
// inner lines follow from `free` in GetNextTask.
static int GetLineSupport(int task) { return task > 3 ? 0 : 1; }

// The task that has searched the same line, when this one is on the other side of a seam; -1 for others.
int VekMProcRelationOzmConstantFilletInit::GetOtherSide(int task) const {
  if (lines_ > 0 || task % 4 < 2) return -1;
  const int support = GetLineSupport(task), k = GetConstant(task);
  const VekSurface& surface = *input_.surfaces[support];
  double low[2], high[2];
  input_.limits[support].GetExtremities(low[0], low[1], high[0], high[1]);
  const double period = k == 0 ? surface.GetPeriodU() : surface.GetPeriodV();
  constexpr double kRounding = 1e-14;
  const bool isSeam = period > 0 && std::fabs(high[k] - low[k] - period) <= kRounding * period;
  // Pairs 3 with 0, 2 with 1, 7 with 4 and 6 with 5, so the one that is searched has the lower
  // number.
  return isSeam ? task - task % 4 + 3 - task % 4 : -1;
}

VekMProcTaskContainerOzm* VekMProcRelationOzmConstantFilletInit::GetNextTask() {
  using Task = VekMProcRelationOzmConstantFilletInitTask;
  const auto isInVain = [this](int i) {
    return GetOtherSide(i) >= 0 ||
           (lines_ == 0 && mayHoldStart_ && !mayHoldStart_(GetLineSupport(i), GetConstant(i), i % 2 == 1));
  };
  for (; next_ < static_cast<int>(found_.size()) && isInVain(next_); ++next_)
    found_[static_cast<size_t>(next_)] = std::make_unique<VekMathSetOfPointsND>(4);
  const int i = next_;
  if (i >= static_cast<int>(found_.size())) return nullptr;
  Task::Input input = input_;
  input.lineKind = GetConstant(i) == 0 ? Task::IsoU : Task::IsoV;
  if (lines_ == 0) {
    input.free = i > 3;
    input.lineValue = i % 2;
  } else {
    input.free = plane_ ? plane_ == 2 : i % 4 > 1;
    // With three lines, tasks 0 to 3 get 0.25, 4 to 7 get 0.5 and the last four 0.75; beside a
    // plane the value changes after two tasks.
    input.lineValue = (i / (plane_ ? 2 : 4) + 1.) / (lines_ + 1);
  }
  auto task = std::make_unique<Task>(input, i);
  task->SetSoftwareConfiguration(GetSoftwareConfiguration());
  ++next_;
  return task.release();
}

int VekMProcRelationOzmConstantFilletInit::EndTask(VekMProcTaskContainerOzm* task) {
  if (!task) return E_FAIL;
  const auto& ended = static_cast<const VekMProcRelationOzmConstantFilletInitTask&>(*task);
  // Without points the slot stays null, which GetResults reports as a failure. The set is copied
  // because the task is released below.
  if (ended.GetPoints())
    found_[static_cast<size_t>(ended.GetIndex())] = std::make_unique<VekMathSetOfPointsND>(*ended.GetPoints());
  task->Release();
  return S_OK;
}

bool VekMProcRelationOzmConstantFilletInit::GetResults(VekMathSetOfPointsND& starts) const {
  if (std::find(found_.begin(), found_.end(), nullptr) != found_.end()) return false;
  for (int i = 0; i < static_cast<int>(found_.size()); ++i) {
    const int known = GetOtherSide(i);
    if (known < 0) {
      starts.AddSet(*found_[static_cast<size_t>(i)], 0);
      continue;
    }
    const int support = GetLineSupport(i), k = GetConstant(i);
    double low[2], high[2], x[4];
    input_.limits[support].GetExtremities(low[0], low[1], high[0], high[1]);
    const VekMathSetOfPointsND& points = *found_[static_cast<size_t>(known)];
    for (int point = 0; point < points.GetNumberOfPoints(); ++point) {
      points.GetPoint(point, x);
      // Only the constant parameter differs across the seam: a start found at the low u is
      // repeated at the high u.
      x[2 * support + k] = i % 2 == 1 ? high[k] : low[k];
      starts.AddPoint(x);
    }
  }
  return true;
}
