#include "VekError.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <exception>
#include <utility>

#include "VekErrorText.h"
#include "VekInputError.h"
#include "VekInternalError.h"
#include "VekResourceError.h"
#include "VekUnicodeString.h"

namespace {

std::string Compose(const char* text, const VekErrSegments& segments, const std::string* parameters) {
  std::string result;
  const char* const end = text + std::strlen(text);
  const uint32_t count = std::min<uint32_t>(segments.count, sizeof segments.codes);
  for (uint32_t i = 0; i < count; ++i) {
    const unsigned char code = segments.codes[i];
    if (code & 0x80) {
      const size_t run = std::min<size_t>(code & 0x7F, static_cast<size_t>(end - text));
      result.append(text, run);
      text += run;
    } else {
      result += parameters[code >= '1' && code <= '9' ? code - '1' : 0];
    }
  }
  return result;
}

}  // namespace

VekError::ThrowSmartPtr::ThrowSmartPtr(const ThrowSmartPtr& other) noexcept : error_(other.error_) {
  if (error_) error_->AddRef();
}
VekError::ThrowSmartPtr::~ThrowSmartPtr() {
  if (error_) error_->Release();
}
VekError* VekError::ThrowSmartPtr::Detach() noexcept { return std::exchange(error_, nullptr); }

VekError::VekError(unsigned int code) : code_(code) {}
VekError::VekError(unsigned int code, const char* messageId, const char* catalogue)
    : code_(code), messageId_(messageId ? messageId : ""), catalogue_(catalogue ? catalogue : "") {}
VekError::VekError(const VekError& other) = default;
VekError::~VekError() = default;

void VekError::SetParameters(int count, const char* p1, const char* p2, const char* p3, const char* p4, const char* p5,
                             const char* p6, const char* p7, const char* p8, const char* p9) {
  const char* const given[] = {p1, p2, p3, p4, p5, p6, p7, p8, p9};
  parameterCount_ = std::clamp(count, 0, 9);
  for (int i = 0; i < 9; ++i) parameters_[i] = i < parameterCount_ && given[i] ? given[i] : "";
}
void VekError::SetParameters(int count, int value) { SetParameters(count, std::to_string(value).c_str()); }
void VekError::SetParameters(int count, int a, int b) {
  SetParameters(count, std::to_string(a).c_str(), std::to_string(b).c_str());
}
void VekError::SetParameters(int count, double value) {
  char text[32];
  std::snprintf(text, sizeof text, "%g", value);
  SetParameters(count, text);
}
void VekError::SetParameters(int count, double a, double b) {
  char first[32], second[32];
  std::snprintf(first, sizeof first, "%g", a);
  std::snprintf(second, sizeof second, "%g", b);
  SetParameters(count, first, second);
}

VekError* VekError::Setup(const char* file, int line) {
  file_ = file ? file : "";
  line_ = line;
  return this;
}

void VekError::Throw(const char* file, int line) {
  Setup(file, line);
  OnBeforeThrow(file, line);
  raise();
  std::terminate();  // an error class whose raise returns
}

const char* VekError::GetParameter(int rank) const {
  return rank >= 1 && rank <= parameterCount_ ? parameters_[rank - 1].c_str() : "";
}

const VekErrDsc* VekError::FindText() const {
  unsigned int count = 0;
  const VekErrDsc* table = nullptr;
  GetErrorTable(count, table);
  for (unsigned int i = 0; i < count; ++i)
    if (messageId_.empty() ? table[i].code == code_ : messageId_ == table[i].key) return &table[i];
  return nullptr;
}

const char* VekError::GetMsgId() const {
  if (!messageId_.empty()) return messageId_.c_str();
  const VekErrDsc* text = FindText();
  return text ? text->key : "";
}

VekUnicodeString VekError::GetMessageText() const {
  if (const VekErrDsc* text = FindText()) return Compose(text->longText, text->longSeg, parameters_);
  // There is no text for this error, so at least its class is named.
  std::string result = IsA();
  if (!messageId_.empty()) result += " " + messageId_;
  char code[16];
  std::snprintf(code, sizeof code, " 0x%x", code_);
  result += code;
  for (int i = 0; i < parameterCount_; ++i) result += (i == 0 ? ": " : ", ") + parameters_[i];
  return result;
}

VekError* VekError::CloneSelf() const { return new VekError(*this); }
void VekError::raise() { throw ThrowSmartPtr(this); }
void VekError::raise_ptr() { throw this; }
void VekError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  count = 0;
  table = nullptr;
}
void VekError::OnBeforeThrow(const char*, int) {}

VekMetaClass* VekError::MetaObject() {
  static VekMetaClass* const meta = kfr::internal::fct_RetrieveMetaObject(ClassName(), 1, VekBaseUnknown::MetaObject(),
                                                                          "VekNull", "Pelmora", sizeof(VekError));
  return meta;
}
VekMetaClass* VekError::GetMetaObject() const { return MetaObject(); }
const char* VekError::IsA() const { return ClassName(); }
int VekError::IsAKindOf(const char* name) const {
  return std::strcmp(name, ClassName()) == 0 || std::strcmp(name, VekBaseUnknown::ClassName()) == 0;
}

void Flush(VekError*& error) noexcept {
  if (error) error->Release();
  error = nullptr;
}
void Flush(VekError::ThrowSmartPtr& caught) noexcept {
  VekError* error = caught.Detach();
  Flush(error);
}
bool VekIsNoMoreMemory(const VekError* error) { return error && error->IsAKindOf("VekOzmNoMoreMemoryError"); }
bool VekEndsTheRun(const VekError* error) {
  return VekIsNoMoreMemory(error) || (error && std::strcmp(error->GetMsgId(), "Interrupted") == 0);
}

void VekInternalError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  static constexpr VekErrDsc kTexts[] = {
      VekErrorText<"Null pointer.", "A null pointer was met where an object is needed.">(1, "NullPointer"),
      VekErrorText<"Broken invariant.", "%1">(2, "FatalError"),
  };
  VekGetErrorTexts(kTexts, count, table);
}

void VekResourceError::GetErrorTable(unsigned int& count, const VekErrDsc*& table) const {
  static constexpr VekErrDsc kTexts[] = {
      VekErrorText<"Out of memory.", "No memory left: %1 bytes can not be allocated.">(0x20001, "NoMoreMemory"),
  };
  VekGetErrorTexts(kTexts, count, table);
}
