/*
 * Keeps the configuration that a blend operator works with, and has the scale manager that belongs
 * to the operator deleted together with it.
 */
#include "pelmora/blend/VekConnect.h"

#include "pelmora/framework/VekGeoQBRScaleManager.h"

VekConnect::VekConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : VekOzmOperator(factory), configuration_(configuration) {}

VekConnect::~VekConnect() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

VEK_CLASS_RECORD(VekConnect, VekOzmOperator)

void VekConnect::SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) {
  configuration_ = VekConfigurationRef(configuration);
}
