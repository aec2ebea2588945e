#pragma once

#include "VekBasicTypes.h"
#include "VekLists.h"
#include "VekPooled.h"

class VekCurve;
class VekGeometry;
class VekPCurve;
class VekSurface;

// One of the independent tasks that a VekGeoMT_MultiThreadWrapper runs, perhaps in another thread.
//
// First, in the caller's thread, all tasks allocate memory and list the geometry that they read: what is created at
// first use then exists before several threads need it. Then the tasks work. Finally, in the caller's thread, their
// results are taken over and their memory is freed, in the order in which the tasks were added.
class PELMORA_EXPORT VekGeoMT_TaskWrapper : public VekPooled {
 public:
  VekGeoMT_TaskWrapper();
  virtual ~VekGeoMT_TaskWrapper();
  VekGeoMT_TaskWrapper(const VekGeoMT_TaskWrapper&) = delete;
  VekGeoMT_TaskWrapper& operator=(const VekGeoMT_TaskWrapper&) = delete;

  virtual VekBoolean ProtectGeometry();
  virtual VekBoolean Run();  // DoWork, under the lock for whole tasks
  virtual VekBoolean AllocateHeapMemory();
  virtual VekBoolean TransferHeapMemory();
  virtual VekBoolean FreeHeapMemory();

  int GetSequenceNumber() const { return sequence_; }  // counts the tasks of the process since ResetCounters
  static void ResetCounters();

 protected:
  virtual VekBoolean CollectGeometry() = 0;  // AddGeometry for all that DoWork reads
  virtual VekBoolean DoWork() = 0;           // an error ends the run
  virtual VekBoolean DoAllocate() = 0;
  virtual VekBoolean DoTransfer() = 0;
  virtual VekBoolean DoFree() = 0;
  virtual void AddGeometry(VekGeometry* geometry);  // null is ignored; a surface brings its basic surface along

 private:
  virtual void ProtectSurface(const VekSurface* surface);
  virtual void ProtectCurve(const VekCurve* curve);
  virtual void ProtectPCurve(const VekPCurve* curve);

  VekListPtrVekGeometry geometries_;
  int sequence_;
};
