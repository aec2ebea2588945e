#pragma once

#include "PelmoraExport.h"
#include "VekString.h"

// Debugging of one operation, identified by name. A check point writes what is visible and never blocks.
class PELMORA_EXPORT VekOzmActivateDebug {
 public:
  explicit VekOzmActivateDebug(const char* name);
  static void SetDebugMode(int mode);  // 0 silences all check points
  void CheckPoint(const char* name, void* command);
  void SetDelActivateDebug(bool deleteItself);  // true: the next check point deletes the object

 private:
  VekString name_;
  bool deleteItself_ = false;
};
