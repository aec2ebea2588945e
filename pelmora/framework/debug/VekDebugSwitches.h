#pragma once

#include <functional>
#include <string>
#include <vector>

#include "VekDebugNames.h"

// The switches of the debug facility, read once from the environment.
//
// Lists hold items "NAME" or "NAME=value", separated by commas and never trimmed. A value of the wrong form is ignored,
// an unknown name matches nothing, and a list above 1024 characters is ignored as a whole.
struct VekDebugSwitches {
  using Reader = std::function<const char*(const char* name)>;  // null for a variable that is not set

  static constexpr int kOff = -1, kWarnings = 2, kVerbose = 4;  // levels of trace channels
  static constexpr short kNoLevel = 32000;

  explicit VekDebugSwitches(const Reader& read);

  enum Kind { Trace = 0, Function, Visual, Version, Timer };
  enum Found { NotListed = -1, Listed, ListedWithValue };
  // Looks for a whole name in a list. `value` is meant for ListedWithValue only: -1 to 5 for trace channels, any number
  // for the version, else 0 or 1.
  static Found Search(Kind kind, const char* name, const char* list, int& value);

  int channels[VekDebugNames::kChannels];
  int functions[VekDebugNames::kFunctions] = {};
  int visuals[VekDebugNames::kVisuals] = {};
  bool timers[VekDebugNames::kTimers] = {};
  bool forcesLevel = false;
  short forcedLevel = kNoLevel;
  struct Tuning {
    bool isSet = false;
    int integer = 0;
    double real = 0;
  } tunings[VekDebugNames::kTunings];

  int replayChannel = -1;      // whose runs are selected by number
  std::vector<int> replayIds;  // those to be traced; empty: all
  bool capturesReplays = false;
  std::vector<int> replayTags;
  std::vector<std::string> replayTypes;

  std::string traceFile;
  int tracePrecision = 0;  // 0: automatic
  bool counts = true, tags = true, addresses = true, comparesScales = false;

 private:
  void ReadChannels(const Reader& read);
  void ReadFlags(const Reader& read);
  void ReadTimers(const char* list);
  void ReadTunings(const Reader& read);
  void ReadReplayIds(const char* text);
  void ReadCaptures(const Reader& read);
};
