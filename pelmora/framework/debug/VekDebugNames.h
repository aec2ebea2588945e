#pragma once

// The names by which developers address the debug facility, in the order of the indices that trace sites use.
struct VekDebugNames {
  static constexpr int kChannels = 85, kFunctions = 29, kVisuals = 28, kTimers = 7, kTunings = 41;

  // Channels and flags that the facility itself reads.
  enum Channel {
    TIMER = 1,
    SSWI = 23,
    SSGEN = 24,
    SSINT = 25,
    PPINT = 27,
    ASINT = 30,
    ASINT_INT = 32,
    ASINT_PROC = 34
  };
  enum Function { TRACE_WARN_MakeAssert = 0, SSINT_SurfSwap = 2, SSGEN_SurfSwap = 6, SSWI_SurfSwap = 8 };

  static const char* const channels[kChannels];
  static const char* const functions[kFunctions];
  static const char* const visuals[kVisuals];
  static const char* const timers[kTimers];
  struct Tuning {
    const char* name;
    bool isInteger;
  };
  static const Tuning tunings[kTunings];
};
