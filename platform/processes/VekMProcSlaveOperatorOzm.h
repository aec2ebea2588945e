#pragma once

#include "VekLists.h"
#include "VekMProcSlaveOperator.h"

class VekGeoFactory;
class VekSoftwareConfiguration;

// A slave operator that works on geometry: it holds the geometry of the present job and the configuration. Its
// constructor makes it the current one of the process.
class PELMORA_EXPORT VekMProcSlaveOperatorOzm : public VekMProcSlaveOperator {
 public:
  VekMProcSlaveOperatorOzm();
  ~VekMProcSlaveOperatorOzm() override;
  void ClearStreamOptimizationData() override;  // closes the container of the last job

  // Reads a count and that many objects, and appends their handles in stream order. The first reading of a new stream
  // closes the container of the job before. 0, or E_FAIL for a damaged stream.
  int ReadGeometry(VekOzmStream& stream, VekListPtrVekIOzmObject& objects);
  // Writes what ReadGeometry reads.
  static void WriteGeometry(VekOzmStream& stream, const VekListPtrVekIOzmObject& objects);
  VekGeoFactory* GetFactory();            // holds the geometry of the last job; null before the first
  VekSoftwareConfiguration* GetConfig();  // made on the first request, newest level

 private:
  VekGeoFactory* factory_ = nullptr;
  VekSoftwareConfiguration* configuration_ = nullptr;
};
