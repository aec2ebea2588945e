#pragma once

#include <atomic>

#include "VekBasicTypes.h"
#include "VekOzmVirtual.h"
#include "VekUnicodeString.h"

// One feature flag of a set, with the week from which the feature is on; 0: never.
struct Halvane_FlagData {
  VekUnicodeString Name;
  int ActivationWeek;
  mutable std::atomic<int> State{0};  // 0 not known yet, 1 active, 2 inactive
};

// A set of features that are switched on by the week in which they were finished, instead of by the level of the
// configuration. A flag is active when its week is not after the current week of the set, which is the newest one
// unless a developer goes back: the variables <set>_CurrentWeek, <set>_PreviousWeek and HV_PreviousWeek choose the
// week, <set>_<flag> and <set>_<flag>_OFF force a single flag. They have an effect while debugging is available; a
// process reads them once.
//
// There is one object of each set in a process. Several threads may query it. The derived class supplies the table of
// flags and the labels of the weeks: 0 stands for "not activated", the weeks count from 1.
class PELMORA_EXPORT VekHalvaneVersioning : public VekOzmVirtual {
 public:
  VekHalvaneVersioning(const VekHalvaneVersioning& other);
  VekHalvaneVersioning& operator=(const VekHalvaneVersioning&) = delete;

  VekBoolean IsFlagActive(int index) const;                                            // `index` must lie in the table
  int GetCurrentWeek() const { return currentWeek_.load(std::memory_order_acquire); }  // -1 before the first query
  void Reset();  // forgets the week and every flag; not during queries

  // Supplied by each set: DoForceCurrentWeek(week); DoUpdateCurrentWeek(one past the newest week); the label.
  virtual void ForceCurrentWeek(int week) = 0;
  virtual void UpdateCurrentWeek() const = 0;
  virtual VekUnicodeString GetWeekLabel(int index) const = 0;

 protected:
  VekHalvaneVersioning(const VekUnicodeString& set, const Halvane_FlagData* flags, int count);
  void DoForceCurrentWeek(int week);          // of a recorded run; flags found out before keep their state until Reset
  void DoUpdateCurrentWeek(int count) const;  // chooses the week unless there is one
  bool GetFlagState(const Halvane_FlagData& flag) const;

 private:
  bool DoCheckRollBack(const VekUnicodeString& prefix, int& week) const;
  std::string DescribeWeek(int week) const;

  VekUnicodeString set_;
  mutable std::atomic<int> currentWeek_{-1};
  const Halvane_FlagData* flags_;  // not owned
  int count_;
};
