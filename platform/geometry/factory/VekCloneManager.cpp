/*
 * Forwards to a VekCloneWork made for the target; the type and configuration are ignored.
 * ReadImage may call Run each time, since repeated runs do nothing.
 */
#include "VekCloneManager.h"

#include "VekCloneWork.h"

VekCloneManager::VekCloneManager(VekGeoFactory* target, VekCloneManagerType, VekSoftwareConfiguration*)
    : work_(std::make_unique<VekCloneWork>(target)) {}
VekCloneManager::~VekCloneManager() = default;

void VekCloneManager::Add(const VekGeometry* object, VekGeometry* image) { work_->Add(object, image); }
void VekCloneManager::Run() { work_->Run(); }
VekGeometry* VekCloneManager::ReadImage(const VekGeometry* object) const {
  work_->Run();
  return work_->Find(object);
}
