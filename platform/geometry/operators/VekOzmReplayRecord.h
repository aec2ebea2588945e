#pragma once

#include <atomic>

#include "PelmoraExport.h"

class VekOzmOperator;

// The recorder of the process. It is on when the environment sets "VekOzmDebug" to 1 and names a folder
// ("OzmReplayDir"). A record is written there when the operator's id equals "OzmReplayKeep", that is "all", or
// ForceKeepWritingRecord was called while the record was open; every other one is dropped in memory. With an id to keep
// and no other switch that forces records, operators of other ids are not recorded at all.
class PELMORA_EXPORT VekOzmReplayRecord {
 public:
  static bool IsRecording();                       // a record is open in this thread
  static void SetPrefixeName(const char* prefix);  // of the file of the record that this thread opens next; "" clears
  static void ForceKeepWritingRecord(int depth);   // keeps the record `depth` levels above the innermost open one
  static const char* GetKeepName();                // the operator id to keep; null for none
  // Whether operators run inside a recorded one stay unrecorded, in this thread.
  static bool GetDisableMultiple();
  static void SetDisableMultiple(bool disable);

  // Sets what the environment gives at start: the folder, null to switch the recorder off, and the id to keep. Not
  // while operators run.
  static void Arm(const char* folder, const char* keepName);
  // False in a normal process, for the price of one load. Before the first question it is not known yet, and true.
  static bool IsArmed() { return armed_.load(std::memory_order_relaxed); }

 private:
  friend class VekOzmOperator;
  static std::atomic<bool> armed_;
  static int Run(VekOzmOperator& op);  // the run with a record around it
};
