/*
 * Runs tasks one after another: GetNextTask supplies a task, missing settings are filled in from
 * the manager, the task runs under a guard, and EndTask collects and releases it. The manager
 * holds a counted reference to its configuration.
 */
#include "VekMProcTaskManagerOzm.h"

#include "VekBasicTypes.h"
#include "VekGuard.h"
#include "VekMProcTaskContainerOzm.h"
#include "VekSoftwareConfiguration.h"

VekMProcTaskManagerOzm::VekMProcTaskManagerOzm(const char* name, const char* library, VekGeoFactory* factory)
    : name_(name ? name : ""), library_(library ? library : ""), factory_(factory) {}

VekMProcTaskManagerOzm::~VekMProcTaskManagerOzm() { VekSoftwareConfigurationRelease(configuration_, this); }

bool VekMProcTaskManagerOzm::IsNextTaskSequential() { return false; }

void VekMProcTaskManagerOzm::SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) {
  VekSoftwareConfiguration* former = configuration_;
  configuration_ = configuration;
  VekSoftwareConfigurationAddRef(&configuration_, this);
  VekSoftwareConfigurationRelease(former, this);
}

int VekMProcTaskManagerOzm::Run() {
  int status = S_OK;
  while (VekMProcTaskContainerOzm* task = GetNextTask()) {
    if (!task->factory_) task->factory_ = factory_;
    if (!task->configuration_) task->SetSoftwareConfiguration(configuration_);
    VekError* error = nullptr;
    try {
      error = VekGuard([&] { task->Run(); });
    } catch (...) {
      // An exception that passes the guard would skip the normal ending, so the task is released
      // here before it travels on.
      EndTask(task);
      throw;
    }
    const bool isOver = VekEndsTheRun(error);
    if (error && !isOver) Flush(error);
    // The failure sticks: if the second of three tasks cannot be ended, the third still runs and
    // the result is E_FAIL.
    if (EndTask(task) != S_OK) status = E_FAIL;  // a task that failed is ended too: it found nothing
    // Raised last, because it leaves the loop and the task must have been ended by then.
    if (isOver) error->raise();
  }
  return status;
}
