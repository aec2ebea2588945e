#pragma once

#include "VekOzmInternalError.h"

// Reports that an operator could not complete a computation. Raise it with VekRaiseIntern. Operators may use further
// codes from 0x20009 on: such an error has no key, and its text is made of its code and its parameters.
class PELMORA_EXPORT VekGeoOpeInternError : public VekErrorClass<VekGeoOpeInternError, VekOzmInternalError> {
 public:
  // In brackets: the parameters of the text.
  enum Code : unsigned {
    ImpossibleParameter = 0x20001,  // (object)
    ImpossiblePCurve,               // (surface)
    MarchingStop,                   // (diagnostic)
    SignatureError,                 // (kind of object, its name)
    UnavalaibleImplementation,      // (method and case)
    UnavailableIndex,
    MaxDeviation,  // (p-curves)
    ShortLength
  };
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekGeoOpeInternError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
