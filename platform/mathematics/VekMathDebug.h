#pragma once

#include <mutex>
#include <unordered_set>

#include "PelmoraExport.h"

class VekOzmOutput;

// Readers of debug switches from the environment, and the record of objects that were never deleted. All readers work
// during static initialisation.
class PELMORA_EXPORT VekMathDebug {
 public:
  // 0 when unset. Decimal text is read as far as it goes and clamped to the range of int.
  static int _integerGetEnv(const char* name);
  static int _longGetEnv(const char* name);
  static int integerGetEnv(const char* name);
  static double _doubleGetEnv(const char* name);       // 0 when unset
  static const char* _stringGetEnv(const char* name);  // null when unset; the pointer stays valid

  static int _Once;
  static VekMathDebug* _Debug;  // null unless a debugging host sets its own
  static VekMathDebug* GetDebugOnly() { return _Debug; }

  void _RecordCreation(const void* object);
  void _RecordDeletion(const void* object);
  int GetNumberOfLiveObjects() const;
  // Creates a trace output to "STDOUT", "STDERR" or a file; the caller deletes it. `title` becomes its first line.
  VekOzmOutput* CreateChannel(const char* name, const char* title, int traceMode, const char* output, int size);

 private:
  mutable std::mutex lock_;
  std::unordered_set<const void*> live_;
};
