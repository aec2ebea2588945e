#pragma once

#include <cstdint>
#include <string>

#include "PelmoraExport.h"
#include "VekBaseUnknown.h"

class VekOzmOutput;
class VekUnicodeString;

// How a stored text and the parameters are put together. Walked in order: a byte with the high bit set copies the next
// (byte & 0x7F) characters of the text, '1' to '9' inserts that parameter, any other byte the first parameter.
struct VekErrSegments {
  uint32_t count;
  unsigned char codes[36];
};

// One entry of an error class's table of texts.
struct VekErrDsc {
  uint32_t code;
  const char* key;
  const char* shortText;
  VekErrSegments shortSeg;
  const char* longText;
  VekErrSegments longSeg;
};

// The error of a failed operation. Made with a code, completed with SetParameters, thrown with the source position of
// the code that raises it. It travels inside X::ThrowSmartPtr exceptions whose classes mirror the error classes, so a
// handler for a base class catches every derived one. Raising is cheap: no text is formatted before it is asked for.
class PELMORA_EXPORT VekError : public VekBaseUnknown {
 public:
  // The exception class. It is no std::exception. Holds one reference to the error; copies share the object.
  class PELMORA_EXPORT ThrowSmartPtr {
   public:
    explicit ThrowSmartPtr(VekError* error) noexcept : error_(error) {}  // takes the reference
    ThrowSmartPtr(const ThrowSmartPtr& other) noexcept;
    ThrowSmartPtr& operator=(const ThrowSmartPtr&) = delete;
    virtual ~ThrowSmartPtr();
    VekError* operator->() const noexcept { return error_; }
    VekError* Get() const noexcept { return error_; }  // borrowed
    VekError* Detach() noexcept;                       // hands the reference over; null afterwards

   private:
    VekError* error_;
  };

  explicit VekError(unsigned int code);
  VekError(unsigned int code, const char* messageId, const char* catalogue);
  VekError(const VekError& other);
  ~VekError() override;

  // `count` parameters, counted from 1 in the texts; null and missing ones insert nothing.
  void SetParameters(int count, const char* p1, const char* p2 = nullptr, const char* p3 = nullptr,
                     const char* p4 = nullptr, const char* p5 = nullptr, const char* p6 = nullptr,
                     const char* p7 = nullptr, const char* p8 = nullptr, const char* p9 = nullptr);
  void SetParameters(int count, int value);
  void SetParameters(int count, double value);
  void SetParameters(int count, int a, int b);
  void SetParameters(int count, double a, double b);

  [[noreturn]] void Throw(const char* file, int line);  // Setup, OnBeforeThrow, raise
  VekError* Setup(const char* file, int line);          // keeps the position; returns this

  unsigned int GetId() const { return code_; }
  const char* GetMsgId() const;  // the key; when none was given, that of the code in the class's table
  const char* GetMsgCatalog() const { return catalogue_.c_str(); }
  const char* GetSourceFile() const { return file_; }
  int GetSourceLine() const { return line_; }
  const char* GetParameter(int rank) const;  // from 1; "" when not given
  VekUnicodeString GetMessageText() const;   // the long text with its parameters
  void Display(VekOzmOutput& out) const;

  virtual VekError* CloneSelf() const;
  [[noreturn]] virtual void raise();      // throws X::ThrowSmartPtr with this object's reference
  [[noreturn]] virtual void raise_ptr();  // throws X*
  virtual void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const;
  virtual void OnBeforeThrow(const char* file, int line);

  VekMetaClass* GetMetaObject() const override;
  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;
  static VekMetaClass* MetaObject();
  static const char* ClassId() { return ClassName(); }
  static const char* ClassName() { return "VekError"; }

 private:
  const VekErrDsc* FindText() const;  // null when the class's table has none

  unsigned int code_;
  int line_ = 0;
  int parameterCount_ = 0;
  const char* file_ = "";  // a literal of the raising code
  std::string messageId_, catalogue_;
  std::string parameters_[9];
};

// Releases the error and sets the pointer to null; null is allowed.
PELMORA_EXPORT void Flush(VekError*& error) noexcept;
// Discards a caught error.
PELMORA_EXPORT void Flush(VekError::ThrowSmartPtr& caught) noexcept;
// Whether the error is a VekOzmNoMoreMemoryError.
PELMORA_EXPORT bool VekIsNoMoreMemory(const VekError* error);
// Whether code that catches the error must pass it on: memory has run out, or the caller has interrupted the run. Any
// other error may mean that one attempt has failed, and that the next one is worth a try.
PELMORA_EXPORT bool VekEndsTheRun(const VekError* error);

// Base of the concrete error classes: gives X its exception class, derived from that of its base B, and the operations
// that depend on the exact class. X needs a static function ClassName().
template <class X, class B>
class PELMORA_EXPORT VekErrorClass : public B {
 public:
  class PELMORA_EXPORT ThrowSmartPtr : public B::ThrowSmartPtr {
   public:
    using B::ThrowSmartPtr::ThrowSmartPtr;
  };
  using B::B;
  VekError* CloneSelf() const override { return new X(static_cast<const X&>(*this)); }
  [[noreturn]] void raise() override { throw ThrowSmartPtr(this); }
  [[noreturn]] void raise_ptr() override { throw static_cast<X*>(this); }
  static VekMetaClass* MetaObject() {
    static VekMetaClass* const meta =
        kfr::internal::fct_RetrieveMetaObject(X::ClassName(), 1, B::MetaObject(), "VekNull", "Pelmora", sizeof(X));
    return meta;
  }
  static const char* ClassId() { return X::ClassName(); }
  VekMetaClass* GetMetaObject() const override { return X::MetaObject(); }
  const char* IsA() const override { return X::ClassName(); }
  int IsAKindOf(const char* name) const override {
    return std::strcmp(name, X::ClassName()) == 0 || B::IsAKindOf(name);
  }
};
