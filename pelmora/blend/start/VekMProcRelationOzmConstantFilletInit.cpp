#include "VekMProcRelationOzmConstantFilletInit.h"

#include <algorithm>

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

void VekMProcRelationOzmConstantFilletInit::SetLoopLines(int lines, int plane) {
  lines_ = std::max(lines, 1), plane_ = plane;
  found_.clear();
  found_.resize(static_cast<size_t>(lines_) * (plane ? 2 : 4));
}

VekMProcTaskContainerOzm* VekMProcRelationOzmConstantFilletInit::GetNextTask() {
  using Task = VekMProcRelationOzmConstantFilletInitTask;
  const auto isInVain = [this](int i) {
    return lines_ == 0 && mayHoldStart_ && !mayHoldStart_(i > 3 ? 0 : 1, i % 4 == 0 || i % 4 == 3 ? 0 : 1, i % 2 == 1);
  };
  for (; next_ < static_cast<int>(found_.size()) && isInVain(next_); ++next_)
    found_[static_cast<size_t>(next_)] = std::make_unique<VekMathSetOfPointsND>(4);
  const int i = next_;
  if (i >= static_cast<int>(found_.size())) return nullptr;
  Task::Input input = input_;
  input.lineKind = i % 4 == 0 || i % 4 == 3 ? Task::IsoU : Task::IsoV;
  if (lines_ == 0) {
    input.free = i > 3;
    input.lineValue = i % 2;
  } else {
    input.free = plane_ ? plane_ == 2 : i % 4 > 1;
    input.lineValue = (i / (plane_ ? 2 : 4) + 1.) / (lines_ + 1);
  }
  if (useOwnLimits_) input.limits[input.free] = input.surfaces[input.free]->GetLimits();
  auto task = std::make_unique<Task>(input, i);
  task->SetSoftwareConfiguration(GetSoftwareConfiguration());
  ++next_;
  return task.release();
}

int VekMProcRelationOzmConstantFilletInit::EndTask(VekMProcTaskContainerOzm* task) {
  if (!task) return E_FAIL;
  const auto& ended = static_cast<const VekMProcRelationOzmConstantFilletInitTask&>(*task);
  if (ended.GetPoints())
    found_[static_cast<size_t>(ended.GetIndex())] = std::make_unique<VekMathSetOfPointsND>(*ended.GetPoints());
  task->Release();
  return S_OK;
}

bool VekMProcRelationOzmConstantFilletInit::GetResults(VekMathSetOfPointsND& starts) const {
  if (std::find(found_.begin(), found_.end(), nullptr) != found_.end()) return false;
  for (const auto& points : found_) starts.AddSet(*points, 0);
  return true;
}
