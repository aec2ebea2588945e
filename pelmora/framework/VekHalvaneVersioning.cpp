#include "pelmora/framework/VekHalvaneVersioning.h"

#include <string>

#include "VekMathDebug.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmOutput.h"
#include "pelmora/framework/VekSwitchInteger.h"

namespace {
enum State { kUnknown = 0, kActive = 1, kInactive = 2 };
std::string Text(const VekUnicodeString& text) { return text.ConvertToChar(); }
}  // namespace

VekHalvaneVersioning::VekHalvaneVersioning(const VekUnicodeString& set, const Halvane_FlagData* flags, int count)
    : set_(set), flags_(flags), count_(count) {}

VekHalvaneVersioning::VekHalvaneVersioning(const VekHalvaneVersioning& other)
    : VekOzmVirtual(),
      set_(other.set_),
      currentWeek_(other.GetCurrentWeek()),
      flags_(other.flags_),
      count_(other.count_) {}

VekBoolean VekHalvaneVersioning::IsFlagActive(int index) const {
  const Halvane_FlagData& flag = flags_[index];
  if (const int known = flag.State.load(std::memory_order_relaxed); known != kUnknown) return known == kActive;
  const bool active = GetFlagState(flag);
  flag.State.store(active ? kActive : kInactive, std::memory_order_relaxed);
  return active;
}

void VekHalvaneVersioning::Reset() {
  currentWeek_ = -1;
  for (int i = 0; i < count_; ++i) flags_[i].State = kUnknown;
}

bool VekHalvaneVersioning::GetFlagState(const Halvane_FlagData& flag) const {
  UpdateCurrentWeek();
  const std::string variable = Text(set_) + "_" + Text(flag.Name);
  const std::string subject = "#########  " + Text(set_) + "-variable \"" + Text(flag.Name) + "\"";
  const bool on = VekSwitchInteger(variable.c_str()) != 0;
  if (VekSwitchInteger((variable + "_OFF").c_str()) != 0) {
    std::string report = subject + " has been manually deactivated\n";
    if (on) report += subject + " has been both activated and deactivated  ==> is to be taken to be inactive \n";
    VekOzmOutput::GetOut() << report;
    return false;
  }
  if (on) {
    VekOzmOutput::GetOut() << subject + " has been manually activated\n";
    return true;
  }
  const int week = GetCurrentWeek();
  return flag.ActivationWeek != 0 && week != 0 && flag.ActivationWeek <= week;
}

std::string VekHalvaneVersioning::DescribeWeek(int week) const {
  return Text(set_) + "::_CurrentWeek is set to " + Text(GetWeekLabel(week)) + " (value " + std::to_string(week) +
         ")\n\n";
}

// The week is stored once, when it is certain: other threads must not read a provisional one.
void VekHalvaneVersioning::DoUpdateCurrentWeek(int count) const {
  if (GetCurrentWeek() != -1) return;
  int week = count - 1;
  std::string report;
  if (!DoCheckRollBack(set_, week) && !DoCheckRollBack("HV", week)) {
    const std::string variable = Text(set_) + "_CurrentWeek";
    const char* const wanted = VekOzmDebugAvailable() ? VekMathDebug::_stringGetEnv(variable.c_str()) : nullptr;
    int found = wanted ? 0 : week;
    while (wanted && found < count && Text(GetWeekLabel(found)) != wanted) ++found;
    if (found < count) {
      week = found;
      report = "\n" + DescribeWeek(week);
    } else {
      report = "\n" + Text(set_) + "::_CurrentWeek is set to \"" + wanted + "\"\t--> invalid activation week\n";
    }
  }
  currentWeek_.store(week, std::memory_order_release);
  VekOzmOutput::GetOut() << report;
}

bool VekHalvaneVersioning::DoCheckRollBack(const VekUnicodeString& prefix, int& week) const {
  if (VekSwitchInteger((Text(prefix) + "_PreviousWeek").c_str()) != 1) return false;
  --week;
  VekOzmOutput::GetOut() << "\n#########  Force " + Text(set_) + "_CurrentWeek to value of previous week\n" +
                                DescribeWeek(week);
  return true;
}

void VekHalvaneVersioning::DoForceCurrentWeek(int week) {
  currentWeek_ = week;
  VekOzmOutput::GetOut() << "\n#########  Force " + Text(set_) + "::CurrentWeek to pre-set value (closed config)\n" +
                                DescribeWeek(week);
}
