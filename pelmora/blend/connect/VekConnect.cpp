#include "pelmora/blend/VekConnect.h"

#include "pelmora/framework/VekGeoQBRScaleManager.h"

VekConnect::VekConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : VekOzmOperator(factory), configuration_(configuration) {}

VekConnect::~VekConnect() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

const VekOzmVirtualMetaClass& VekConnect::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekConnect", &VekOzmOperator::StaticMetaClass());
  return record;
}

const VekOzmVirtualMetaClass& VekConnect::GetMetaClass() const { return StaticMetaClass(); }

void VekConnect::SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) {
  configuration_ = VekConfigurationRef(configuration);
}
