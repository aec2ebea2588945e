#pragma once

#include <vector>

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
  void ClearStreamOptimizationData() override;  // closes the containers of the jobs so far

  // Reads a count and that many objects, and appends their handles in stream order. 0, or E_FAIL for a damaged stream.
  int ReadGeometry(VekOzmStream& stream, VekListPtrVekIOzmObject& objects);
  // Writes what ReadGeometry reads.
  static void WriteGeometry(VekOzmStream& stream, const VekListPtrVekIOzmObject& objects);
  VekGeoFactory* GetFactory();            // holds the geometry of the last job; null before the first
  VekSoftwareConfiguration* GetConfig();  // made on the first request, newest level

 private:
  std::vector<VekGeoFactory*> factories_;
  VekSoftwareConfiguration* configuration_ = nullptr;
};
