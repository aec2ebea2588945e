/*
 * Keeps the one debug object of the process and answers its queries about levels, tuning values,
 * timers, counters and settings. Require makes the object on first use and fills its State from
 * the environment; afterwards the setters change that State directly, without the lock that guards
 * the making. Where runs are selected by number, an operator must raise its count before
 * ActivateOperatorTrace, and the count must be the same again at DeactivateOperatorTrace, since
 * both compare the current count with the selected ones.
 */
#include "pelmora/framework/VekGeoOpDebug.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "VekCGAMEM_BeforeExit.h"
#include "VekGeoFactory.h"
#include "VekGeoOpDebugState.h"
#include "VekMathDebug.h"
#include "VekMathInterval.h"
#include "VekSoftwareConfiguration.h"

int VekGeoOpDebug::_TraceDecPt = 0;

namespace {

std::atomic<VekGeoOpDebug*> theObject{nullptr};
std::mutex making;

// Without debugging each variable reads as not set, so the object exists but keeps its defaults.
const char* ReadSwitch(const char* name) {
  return VekOzmDebugAvailable() ? VekMathDebug::_stringGetEnv(name) : nullptr;
}

bool IsIndex(int index, int count) { return index >= 0 && index < count; }

}  // namespace

// State sizes its own arrays by these counts and the switches size theirs by those of
// VekDebugNames. One index is used for both, so they have to agree.
static_assert(VekGeoOpDebug::kChannels == VekDebugNames::kChannels &&
              VekGeoOpDebug::kFunctions == VekDebugNames::kFunctions &&
              VekGeoOpDebug::kVisuals == VekDebugNames::kVisuals && VekGeoOpDebug::kTimers == VekDebugNames::kTimers &&
              VekGeoOpDebug::kTunings == VekDebugNames::kTunings);

// The switches are declared first in State and are therefore ready when tracesOperators looks at
// them. With selected runs tracing starts off and waits for ActivateOperatorTrace.
VekGeoOpDebug::State::State(const VekDebugSwitches::Reader& read)
    : switches(read), tracesOperators(switches.replayIds.empty()) {
  for (int i = 0; i < kTimers; ++i)
    if (switches.timers[i]) timers[i] = std::make_unique<VekGeoOpTimer>(VekDebugNames::timers[i]);
  callStack.SetDepth(8);
  OpenTraceFile();
}

void VekGeoOpDebug::State::OpenTraceFile() {
  traceFile.reset();
  if (!switches.traceFile.empty())
    traceFile = std::make_unique<VekOzmOutput>(VekOzmOutput::File, switches.traceFile.c_str());
}

bool VekGeoOpDebug::State::IsReplayRun(int channel) const {
  const std::vector<int>& ids = switches.replayIds;
  // The range test has to come first: with no channel selected replayChannel is -1, and a channel
  // of -1 would pass the comparison and read counts[-1].
  return IsIndex(channel, kChannels) && channel == switches.replayChannel &&
         std::find(ids.begin(), ids.end(), counts[channel]) != ids.end();
}

VekGeoOpDebug::VekGeoOpDebug() : state_(std::make_unique<State>(&ReadSwitch)) {
  if (state_->switches.tracePrecision > 0) _TraceDecPt = state_->switches.tracePrecision;
}

VekGeoOpDebug::~VekGeoOpDebug() = default;

VekGeoOpDebug* VekGeoOpDebug::Require() {
  // The acquire pairs with the release below, so a thread that sees the pointer also sees the
  // finished object. The second load needs no ordering because the mutex gives it.
  VekGeoOpDebug* object = theObject.load(std::memory_order_acquire);
  if (object) return object;
  const std::lock_guard guard(making);
  object = theObject.load(std::memory_order_relaxed);
  if (!object) {
    object = new VekGeoOpDebug;
    theObject.store(object, std::memory_order_release);
    // Registered once for each object made. After a cleaning the next Require makes and registers
    // a new one.
    VekCGAMEM_BeforeExit(&CleanGeoOpDebug);
  }
  return object;
}

VekGeoOpDebug* VekGeoOpDebug::GetGeoOpDebug() {
  VekGeoOpDebug* const object = Require();
  // Null while hidden, so callers must test the result. HideObject and ExposeObject go through
  // Require instead, otherwise a hidden object could not be exposed again.
  return object->state_->isHidden ? nullptr : object;
}

int VekGeoOpDebug::CleanGeoOpDebug() {
  // The pointer is cleared as it is taken, so a second call deletes null and does nothing.
  // Pointers handed out earlier are no longer valid after this.
  delete theObject.exchange(nullptr);
  return 0;
}

void VekGeoOpDebug::HideObject() { Require()->state_->isHidden = true; }
void VekGeoOpDebug::ExposeObject() { Require()->state_->isHidden = false; }

bool VekGeoOpDebug::DebugActive(int type, int index, int level) const {
  // Between selected runs a query above level 0 fails for each type, function and visual flags
  // included; level 0 and below still go by the switches.
  if (!state_->tracesOperators && level > 0) return false;
  return GetCurrentDebugLevel(type, index) >= level;
}

int VekGeoOpDebug::GetCurrentDebugLevel(int type, int index) const {
  const VekDebugSwitches& switches = state_->switches;
  switch (type) {
    case TYPE::TRACE:
      return IsIndex(index, kChannels) ? switches.channels[index] : VekDebugSwitches::kOff;
    case TYPE::FUNCTION:
      return IsIndex(index, kFunctions) ? switches.functions[index] : 0;
    case TYPE::VISUAL:
      return IsIndex(index, kVisuals) ? switches.visuals[index] : 0;
    case TYPE::VERSION:
      return index == 0 && switches.forcesLevel;
    default:
      return -1;
  }
}

void VekGeoOpDebug::SetCurrentDebugLevel(int type, int index, int level) {
  VekDebugSwitches& switches = state_->switches;
  const bool isFlag = level == 0 || level == 1;
  // A type, index or level out of range changes nothing.
  if (type == TYPE::TRACE && IsIndex(index, kChannels) && level >= -1 && level <= 5) switches.channels[index] = level;
  if (type == TYPE::FUNCTION && IsIndex(index, kFunctions) && isFlag) switches.functions[index] = level;
  if (type == TYPE::VISUAL && IsIndex(index, kVisuals) && isFlag) switches.visuals[index] = level;
  if (type == TYPE::VERSION && index == 0 && isFlag) {
    switches.forcesLevel = level == 1;
    // Switching on takes the level of the build, even if the environment had forced another one.
    switches.forcedLevel = level == 1 ? VekOzmGetBuildLevel() : VekDebugSwitches::kNoLevel;
  }
}

short VekGeoOpDebug::GetVersioningLevelFromFlag(int index) const {
  return index == 0 && state_->switches.forcesLevel ? state_->switches.forcedLevel : VekDebugSwitches::kNoLevel;
}

void VekGeoOpDebug::ActivateOperatorTrace(int channel) {
  if (state_->IsReplayRun(channel)) state_->tracesOperators = true;
}

void VekGeoOpDebug::DeactivateOperatorTrace(int channel) {
  if (state_->IsReplayRun(channel)) state_->tracesOperators = false;
}

// --- Tuning parameters

void VekGeoOpDebug::SetValueFromEnvVar(int index, VekBoolean& value, const VekBoolean*) const {
  // A tuning that is not set leaves the caller's default in place; otherwise each integer but 0
  // means true.
  if (IsIndex(index, kTunings) && state_->switches.tunings[index].isSet)
    value = state_->switches.tunings[index].integer != 0;
}

void VekGeoOpDebug::SetValueFromEnvVar(int index, int& value, const VekMathInterval& bounds) const {
  // The casts cut off fractions: an upper bound of 9.9 becomes 9.
  const int min = static_cast<int>(bounds.GetMin()), max = static_cast<int>(bounds.GetMax());
  SetValueFromEnvVar(index, value, &min, &max);
}

void VekGeoOpDebug::SetValueFromEnvVar(int index, int& value, const int* min, const int* max) const {
  if (!IsIndex(index, kTunings) || !state_->switches.tunings[index].isSet) return;
  const int given = state_->switches.tunings[index].integer;
  // A null bound is open. A value out of bounds is ignored, not clamped: with bounds 1 and 10, 12
  // leaves the default.
  if ((!min || given >= *min) && (!max || given <= *max)) value = given;
}

void VekGeoOpDebug::SetValueFromEnvVar(int index, double& value, const VekMathInterval& bounds) const {
  const double min = bounds.GetMin(), max = bounds.GetMax();
  SetValueFromEnvVar(index, value, &min, &max);
}

void VekGeoOpDebug::SetValueFromEnvVar(int index, double& value, const double* min, const double* max) const {
  if (!IsIndex(index, kTunings) || !state_->switches.tunings[index].isSet) return;
  const double given = state_->switches.tunings[index].real;
  // A NaN fails the comparison with a bound and is then ignored as well.
  if ((!min || given >= *min) && (!max || given <= *max)) value = given;
}

// --- Timers and counters

bool VekGeoOpDebug::StartTimer(int category) {
  VekGeoOpTimer* const timer = IsIndex(category, kTimers) ? state_->timers[category].get() : nullptr;
  // A timer in use belongs to an outer call. The false returned here must reach StopTimer, so that
  // the inner call does not end the outer measurement.
  if (!timer || timer->IsUsed()) return false;
  timer->StartTimer();
  timer->SetUsed(true);
  return true;
}

bool VekGeoOpDebug::StopTimer(int category, bool started) {
  VekGeoOpTimer* const timer = started && IsIndex(category, kTimers) ? state_->timers[category].get() : nullptr;
  if (!timer) return false;
  timer->StopTimer();
  timer->SetUsed(false);
  return true;
}

void VekGeoOpDebug::ResetTimer(int category) {
  VekGeoOpTimer* const timer = IsIndex(category, kTimers) ? state_->timers[category].get() : nullptr;
  if (!timer) return;
  timer->ResetTimer();
  // Clearing the mark lets the next StartTimer take the timer, even if it was still running.
  timer->SetUsed(false);
}

void VekGeoOpDebug::ResetTimers() {
  for (int i = 0; i < kTimers; ++i) ResetTimer(i);
}

void VekGeoOpDebug::IncrementOperatorCount(int channel) {
  // Runs are counted even when the counts are not to be shown, because the selection of runs
  // depends on them.
  if (IsIndex(channel, kChannels)) ++state_->counts[channel];
}

int VekGeoOpDebug::GetOperatorCount(int channel) const {
  // -1 says that counts are switched off, -2 that the channel does not exist.
  if (!state_->switches.counts) return -1;
  return IsIndex(channel, kChannels) ? state_->counts[channel] : -2;
}

void VekGeoOpDebug::ResetCounters() { std::fill_n(state_->counts, kChannels, 0); }

// --- Settings

void VekGeoOpDebug::SetTraceOutputPath(const Str& path) {
  // Setting the same path again keeps the output that is open.
  if (path == Str(state_->switches.traceFile)) return;
  state_->switches.traceFile = path.ConvertToChar();
  state_->OpenTraceFile();
}

VekGeoOpDebug::Str VekGeoOpDebug::GetTraceOutputPath() const {
  return state_->traceFile ? Str(state_->switches.traceFile) : Str();
}

void VekGeoOpDebug::SetTraceNoAddr(bool off) { state_->switches.addresses = !off; }
void VekGeoOpDebug::SetTraceNoTags(bool off) { state_->switches.tags = !off; }
void VekGeoOpDebug::SetTraceXScale(bool on) { state_->switches.comparesScales = on; }

// Only the pointer is kept, so the tolerance, or the factory that owns it, must live as long as it
// is in use here.
void VekGeoOpDebug::SetToleranceObject(const VekTolerance* tolerance) { state_->tolerance = tolerance; }

void VekGeoOpDebug::SetToleranceObject(VekGeoFactory* factory) {
  if (factory) state_->tolerance = &factory->GetToleranceObject();
}

const VekTolerance* VekGeoOpDebug::GetToleranceObject() const { return state_->tolerance; }
