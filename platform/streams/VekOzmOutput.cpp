/*
 * Turns values into text and sends it to standard output, standard error, a file or a string in
 * memory. The insertion operators format their value and end, directly or through one another, in
 * Write, which picks the destination: a silent output drops the text, an open file receives it,
 * and otherwise it is appended to the memory text under the lock. Precision is atomic, so it can
 * be changed while other threads insert numbers.
 */
#include "VekOzmOutput.h"

#include <algorithm>
#include <cstring>

#include "VekLasting.h"
#include "VekMathBox.h"
#include "VekMathDebug.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekString.h"
#include "VekUnicodeString.h"

namespace {
// A separate type for each process output, because VekLasting is given nothing but a type and the
// mode must therefore come from the default constructor.
struct StandardOutput : VekOzmOutput {
  StandardOutput() : VekOzmOutput(Standard) {}
};
struct ErrorOutput : VekOzmOutput {
  ErrorOutput() : VekOzmOutput(Error) {}
};
}  // namespace

VekOzmOutput::VekOzmOutput() noexcept = default;

VekOzmOutput::VekOzmOutput(Mode mode, const char* path) : mode_(mode), silent_(false) {
  if (mode == Standard) file_ = stdout;
  if (mode == Error) file_ = stderr;
  if (mode != File) return;
  file_ = path ? std::fopen(path, "w") : nullptr;
  // An output without its file stays usable but drops what it is given; without this flag, Write
  // would collect the text in memory. The report can not recurse, as the error output has left
  // this constructor before it.
  silent_ = !file_;
  if (silent_) GetErr() << (std::string("The trace file can not be opened: ") + (path ? path : "") + "\n");
}

VekOzmOutput::~VekOzmOutput() {
  // stdout and stderr belong to the process and stay open.
  if (mode_ == File && file_) std::fclose(file_);
}

VekOzmOutput& VekOzmOutput::GetOut() { return VekLasting<StandardOutput>(); }
VekOzmOutput& VekOzmOutput::GetErr() { return VekLasting<ErrorOutput>(); }

VekOzmOutput& VekOzmOutput::Write(const char* text, size_t length) {
  // Also takes the null text, which arrives here with length 0.
  if (silent_ || length == 0) return *this;
  if (file_) {
    std::fwrite(text, 1, length, file_);
  } else {
    const std::lock_guard guard(lock_);
    memory_.append(text, length);
  }
  return *this;
}

VekOzmOutput& VekOzmOutput::operator<<(const char* text) { return Write(text, text ? std::strlen(text) : 0); }
VekOzmOutput& VekOzmOutput::operator<<(const std::string& text) { return Write(text.data(), text.size()); }
VekOzmOutput& VekOzmOutput::operator<<(const VekString& text) { return *this << text.ConvertToChar(); }
VekOzmOutput& VekOzmOutput::operator<<(const VekUnicodeString& text) { return *this << text.ConvertToChar(); }
VekOzmOutput& VekOzmOutput::operator<<(char value) { return Write(&value, 1); }
VekOzmOutput& VekOzmOutput::operator<<(bool value) { return Write(value ? "1" : "0", 1); }
VekOzmOutput& VekOzmOutput::operator<<(long long value) { return *this << std::to_string(value); }
VekOzmOutput& VekOzmOutput::operator<<(unsigned long long value) { return *this << std::to_string(value); }

VekOzmOutput& VekOzmOutput::operator<<(double value) {
  char text[128];
  const int length = std::snprintf(text, sizeof text, "%.*g", precision_.load(std::memory_order_relaxed), value);
  return Write(text, static_cast<size_t>(length));
}

VekOzmOutput& VekOzmOutput::operator<<(const void* value) {
  char text[32];
  return Write(text, static_cast<size_t>(std::snprintf(text, sizeof text, "%p", value)));
}

VekOzmOutput& VekOzmOutput::operator<<(const VekMathPoint& value) {
  return *this << VekMathVector(value[0], value[1], value[2]);
}

VekOzmOutput& VekOzmOutput::operator<<(const VekMathVector& value) {
  char text[512];
  const int digits = precision_.load(std::memory_order_relaxed);
  const int length =
      std::snprintf(text, sizeof text, "(%.*g, %.*g, %.*g)", digits, value[0], digits, value[1], digits, value[2]);
  return Write(text, static_cast<size_t>(length));
}

VekOzmOutput& VekOzmOutput::operator<<(const VekMathBox& value) {
  // An empty box has no limits to print, so it is answered before they are asked for.
  if (value.IsEmpty()) return *this << "[]";
  double six[6];
  value.GetLimits(six);
  char text[1024];
  const int digits = precision_.load(std::memory_order_relaxed);
  const int length = std::snprintf(text, sizeof text, "[%.*g, %.*g] x [%.*g, %.*g] x [%.*g, %.*g]", digits, six[0],
                                   digits, six[1], digits, six[2], digits, six[3], digits, six[4], digits, six[5]);
  return Write(text, static_cast<size_t>(length));
}

// The bounds keep the fixed buffers sufficient: with 60 digits a double takes at most 67
// characters, so a vector needs up to 207 of 512 and a box up to 420 of 1024. A request for 0
// gives 1, one for 100 gives 60.
int VekOzmOutput::SetPrecision(int digits) { return precision_.exchange(std::clamp(digits, 1, 60)); }

void VekOzmOutput::Get(std::string& text) const {
  const std::lock_guard guard(lock_);
  text = memory_;
}

void VekOzmOutput::Flush() {
  if (file_) {
    std::fflush(file_);
    return;
  }
  const std::lock_guard guard(lock_);
  // Drops the collected text, so fetch it with Get first.
  memory_.clear();
}

// A null output means STDOUT, and a name other than the two exact ones is taken as a path, whose
// file is emptied on opening. The caller gets a new object even when the file can not be opened;
// it is then silent.
VekOzmOutput* VekMathDebug::CreateChannel(const char*, const char* title, int, const char* output, int) {
  const std::string target = output ? output : "STDOUT";
  auto* channel = target == "STDOUT"   ? new VekOzmOutput(VekOzmOutput::Standard)
                  : target == "STDERR" ? new VekOzmOutput(VekOzmOutput::Error)
                                       : new VekOzmOutput(VekOzmOutput::File, target.c_str());
  if (title && *title) *channel << (std::string(title) + "\n");
  return channel;
}
