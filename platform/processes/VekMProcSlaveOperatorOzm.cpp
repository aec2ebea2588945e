/*
 * Gives a slave operator its geometry handling: reading and writing object handles, and owning the
 * container that the current job's objects live in. A new factory seen while reading marks a new
 * job and closes the former container, which ends the life of the objects read from it.
 */
#include "VekMProcSlaveOperatorOzm.h"

#include <vector>

#include "VekBasicTypes.h"
#include "VekGeoFactory.h"
#include "VekGeometry.h"
#include "VekGuard.h"
#include "VekIOzmObject.h"
#include "VekOzmStream.h"
#include "VekSoftwareConfiguration.h"

VekMProcSlaveOperatorOzm::VekMProcSlaveOperatorOzm() { SetOperator(this); }

VekMProcSlaveOperatorOzm::~VekMProcSlaveOperatorOzm() {
  VekMProcSlaveOperatorOzm::ClearStreamOptimizationData();
  VekSoftwareConfigurationRelease(configuration_, this);
}

void VekMProcSlaveOperatorOzm::ClearStreamOptimizationData() {
  if (factory_) VekCloseOzmContainer(factory_);
  // The reset makes repeated calls harmless: ProcessDataBuffer, ReadGeometry and the destructor
  // can each get here for the same job.
  factory_ = nullptr;
}

int VekMProcSlaveOperatorOzm::ReadGeometry(VekOzmStream& stream, VekListPtrVekIOzmObject& objects) {
  std::vector<VekGeometry*> read;
  VekError* error = VekGuard([&] {
    read.resize(static_cast<size_t>(stream.ReadCount()));
    stream.ReadGeometryZ9(read.data(), static_cast<int>(read.size()));
  });
  // Comes before the error check, so the container of a failed reading is also recorded and closed
  // later. Further readings from the same stream find the same factory and keep the earlier
  // objects.
  if (VekGeoFactory* factory = stream.GetFactory(); factory && factory != factory_) {  // the first of a new job
    ClearStreamOptimizationData();
    factory_ = factory;
  }
  if (error) {
    Flush(error);
    return E_FAIL;
  }
  // Reached only after the whole block was read, so a failure appends nothing to the caller's
  // list.
  for (VekGeometry* geometry : read) objects.Append(VekGetObjectHandle(geometry));
  return S_OK;
}

void VekMProcSlaveOperatorOzm::WriteGeometry(VekOzmStream& stream, const VekListPtrVekIOzmObject& objects) {
  std::vector<VekGeometry*> written;
  for (VekIOzmObject* handle : objects) written.push_back(VekGetGeometry(handle));
  stream.WriteLong(objects.Size());
  stream.WriteGeometryZ9(written.data(), objects.Size());
}

VekGeoFactory* VekMProcSlaveOperatorOzm::GetFactory() { return factory_; }

VekSoftwareConfiguration* VekMProcSlaveOperatorOzm::GetConfig() {
  if (!configuration_) configuration_ = VekCreateSoftwareConfiguration();
  return configuration_;
}
