#include "pelmora/framework/VekGeoOperator.h"

#include "VekExtGeoOperator.h"
#include "VekGeoOpTimer.h"
#include "VekOzmVirtualMetaClass.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

VekGeoOperator::VekGeoOperator(VekGeoFactory* factory) : VekOzmOperator(factory) {
  RequireExtensible()->SetIsAGeoOperator();
}

VekGeoOperator::~VekGeoOperator() {
  const VekExtGeoOperator* const extension = GetExtensible();
  if (extension->GetQBRScaleManager() || extension->GetReplay()) [[unlikely]]  // a replay also reports a lack
    VekGeoQBRScaleManager::DeleteScaleManager(this);
}

VEK_CLASS_RECORD(VekGeoOperator, VekOzmOperator)

VekTopOperator* VekGeoOperator::IsTopological() { return nullptr; }
VekGeoOpTimer* VekGeoOperator::GetTimer() { return nullptr; }

int VekGeoOperator::Run() {
  if (!VekGeoOpDebug::GetAllTimers()) [[likely]]
    return VekOzmOperator::Run();
  VekGeoOpTimer* const timer = GetTimer();
  if (!timer) return VekOzmOperator::Run();
  if (!timer->IsUsed()) VekGeoOpDebug::AddTimer(timer);
  timer->StartTimer();
  const int result = VekOzmOperator::Run();
  timer->StopTimer();  // a run that raised an error is not counted
  return result;
}
