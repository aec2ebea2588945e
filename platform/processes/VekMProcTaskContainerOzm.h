#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekGeometry;
class VekOzmStream;
class VekSoftwareConfiguration;

// One task of a search that is cut into independent pieces. Its input and output can travel through streams, for a task
// that is worked on elsewhere; run in the calling process it uses the geometry as it is.
class PELMORA_EXPORT VekMProcTaskContainerOzm {
 public:
  VekMProcTaskContainerOzm() = default;
  VekMProcTaskContainerOzm(const VekMProcTaskContainerOzm&) = delete;
  VekMProcTaskContainerOzm& operator=(const VekMProcTaskContainerOzm&) = delete;
  virtual ~VekMProcTaskContainerOzm();
  virtual int Run() = 0;  // 0 or E_FAIL
  virtual int WriteInput(VekOzmStream& stream) = 0;
  virtual int ReadInput(VekOzmStream& stream) = 0;
  virtual int WriteOutput(VekOzmStream& stream) = 0;
  virtual int ReadOutput(VekOzmStream& stream) = 0;
  virtual void Release();  // deletes the task

  void WriteGeometry(VekGeometry* geometry, VekOzmStream& stream);
  VekGeometry* ReadGeometry(VekOzmStream& stream);  // its container becomes that of a task without one
  VekGeoFactory* GetFactory() const { return factory_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_; }
  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration);  // counted

 private:
  friend class VekMProcTaskManagerOzm;
  VekGeoFactory* factory_ = nullptr;
  VekSoftwareConfiguration* configuration_ = nullptr;
};
