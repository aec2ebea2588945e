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
  // Returns whether, in this thread, operators that run inside a recorded one are not recorded.
  static bool GetDisableMultiple();
  static void SetDisableMultiple(bool disable);

  // Sets what the environment sets at the start: the folder (null switches the recorder off) and the identifier to
  // keep. Not while operators run.
  static void Arm(const char* folder, const char* keepName);
  // Returns false in a normal process, at the cost of one load. Until the environment has been read it returns true.
  static bool IsArmed() { return armed_.load(std::memory_order_relaxed); }

 private:
  friend class VekOzmOperator;
  static std::atomic<bool> armed_;
  static int Run(VekOzmOperator& op);  // the run with a record around it
};
