#pragma once

#include <atomic>
#include <string>

#include "PelmoraExport.h"

// A named channel for trace texts, silent until it is activated. While debugging is available, an environment variable
// with the channel's name and a number other than 0 activates it from the start. The first text is preceded by the
// title.
class PELMORA_EXPORT VekTrace {
 public:
  // `output` is "STDOUT" or "STDERR". Mode and buffer size are accepted without effect.
  VekTrace(const char* name, const char* title, int mode, const char* output, int bufferSize);
  void SetActive(bool active) { active_ = active; }
  bool IsActive() const { return active_; }
  void Write(const char* text);  // as it stands; the caller ends its lines

 private:
  std::string name_, title_;
  bool toError_;
  std::atomic<bool> active_{false}, titled_{false};
};
