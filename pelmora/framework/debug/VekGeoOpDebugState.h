#pragma once

#include <memory>

#include "VekCompactCallStackManager.h"
#include "VekDebugSwitches.h"
#include "VekGeoOpTimer.h"
#include "VekOzmActivateDebug.h"
#include "VekOzmOutput.h"
#include "VekTrace.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOpDebugOutput.h"

struct VekGeoOpDebug::State {
  explicit State(const VekDebugSwitches::Reader& read);

  VekDebugSwitches switches;
  bool isHidden = false;
  bool tracesOperators = true;  // false while single runs are selected and none of them is going on
  int counts[kChannels] = {};
  std::unique_ptr<VekGeoOpTimer> timers[kTimers];  // null: not timed

  VekGeoOpDebugOutput output;
  std::unique_ptr<VekOzmOutput> traceFile;  // null without one
  VekCompactCallStackManager callStack;
  const VekTolerance* tolerance = nullptr;
  int shifts[kChannels] = {};
  struct Line {
    int channel = -1, level = -1;
  } current, previous;
  int headerLengths[3] = {};  // of the last header of each kind

  std::unique_ptr<VekTrace> visualTrace;
  std::unique_ptr<VekOzmActivateDebug> visual;

  void OpenTraceFile();
  bool IsReplayRun(int channel) const;  // the run counted last is one that was selected
};
