/*
 * Holds the process-wide timer list, whose timers are reset or written together in one pass that
 * skips null entries; adding a timer also marks it as used.
 */
#include "pelmora/framework/VekGeoOpAllTimers.h"

#include "VekGeoOpTimer.h"
#include "pelmora/framework/VekGeoOpDebug.h"

bool VekGeoOpDebug::_AllTimersOn = false;
VekGeoOpAllTimers VekGeoOpDebug::_TheGeoOpTimers;

void VekGeoOpAllTimers::ResetAllTimers() {
  for (VekGeoOpTimer* timer : timers_)
    if (timer) timer->ResetTimer();
}

void VekGeoOpAllTimers::WriteAllTimers(VekOzmOutput& out) {
  for (const VekGeoOpTimer* timer : timers_)
    if (timer) timer->WriteTimer(out);
}

void VekGeoOpDebug::AddTimer(VekGeoOpTimer* timer) {
  _TheGeoOpTimers.AddTimer(timer);
  if (timer) timer->SetUsed(true);
}
