#pragma once

#include <vector>

#include "VekOzmVirtual.h"

class VekGeoOpTimer;
class VekOzmOutput;

// The timers of the operator classes that were run while timing was on, in the order of their first runs. The timers
// belong to their classes.
class PELMORA_EXPORT VekGeoOpAllTimers : public VekOzmVirtual {
 public:
  void AddTimer(VekGeoOpTimer* timer) { timers_.push_back(timer); }
  void ResetAllTimers();
  void WriteAllTimers(VekOzmOutput& out);  // one line a timer

 private:
  std::vector<VekGeoOpTimer*> timers_;
};
