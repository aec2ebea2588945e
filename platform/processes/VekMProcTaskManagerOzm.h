#pragma once

#include <string>

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMProcTaskContainerOzm;
class VekSoftwareConfiguration;

// Distributes the tasks of a search and collects their results. All tasks run in the calling process, one after the
// other and in their order, on the manager's own factory: no geometry is copied.
class PELMORA_EXPORT VekMProcTaskManagerOzm {
 public:
  // The names identify the program that would run such tasks in another process. Both are copied.
  VekMProcTaskManagerOzm(const char* name, const char* library, VekGeoFactory* factory);
  VekMProcTaskManagerOzm(const VekMProcTaskManagerOzm&) = delete;
  VekMProcTaskManagerOzm& operator=(const VekMProcTaskManagerOzm&) = delete;
  virtual ~VekMProcTaskManagerOzm();
  virtual VekMProcTaskContainerOzm* GetNextTask() = 0;      // null: no more
  virtual int EndTask(VekMProcTaskContainerOzm* task) = 0;  // takes the results and releases the task; 0 or E_FAIL
  virtual bool IsNextTaskSequential();                      // false
  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration);  // counted; handed to tasks without their own

  // Runs every task. A task that raises an error has no result; only a failed allocation and an
  // interruption end the run, with that error. Returns 0, or E_FAIL when a task could not be
  // ended.
  int Run();

  const char* GetName() const { return name_.c_str(); }
  const char* GetLibrary() const { return library_.c_str(); }
  VekGeoFactory* GetFactory() const { return factory_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_; }

 private:
  std::string name_, library_;
  VekGeoFactory* factory_;
  VekSoftwareConfiguration* configuration_ = nullptr;
};
