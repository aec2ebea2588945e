#pragma once

#include <string>

#include "PelmoraExport.h"

class VekGeoFactory;
class VekMProcTaskContainerOzm;
class VekSoftwareConfiguration;

// Hands out the tasks of a search and gathers their results. All of them are run in the calling process, one after the
// other and in their order, on the manager's own factory: no geometry is copied.
class PELMORA_EXPORT VekMProcTaskManagerOzm {
 public:
  // The names say who works on such tasks elsewhere; both are copied.
  VekMProcTaskManagerOzm(const char* name, const char* library, VekGeoFactory* factory);
  VekMProcTaskManagerOzm(const VekMProcTaskManagerOzm&) = delete;
  VekMProcTaskManagerOzm& operator=(const VekMProcTaskManagerOzm&) = delete;
  virtual ~VekMProcTaskManagerOzm();
  virtual VekMProcTaskContainerOzm* GetNextTask() = 0;      // null: no more
  virtual int EndTask(VekMProcTaskContainerOzm* task) = 0;  // takes the results and releases the task; 0 or E_FAIL
  virtual bool IsNextTaskSequential();                      // false
  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration);  // counted; handed to tasks without their own

  // Runs every task. One that raises an error found nothing; only a failed allocation and an interruption end the run,
  // with that error.
  // Returns 0, or E_FAIL when a task could not be ended.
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
