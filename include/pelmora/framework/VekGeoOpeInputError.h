#pragma once

#include "VekOzmInputError.h"

// Wrong data given to an operator, or an operation called out of order. Raise it with VekRaiseInput.
class PELMORA_EXPORT VekGeoOpeInputError : public VekErrorClass<VekGeoOpeInputError, VekOzmInputError> {
 public:
  // In brackets: the parameters of the text.
  enum Code : unsigned {
    FailingCreation = 0x20001,  // (operator)
    IncompatibleArgument,       // (arguments, support)
    InvalidArgument,            // (argument, method, operator)
    InvalidDomain,              // (surface)
    InvalidGetUse,              // (method to be called first, method called)
    InvalidImplementation,      // (object, operator)
    InvalidIndicationPoint,     // (point)
    InvalidObject,              // (kind accepted, method, operator)
    InvalidSupport,             // (argument, support, operator)
    NonPositiveInputValue,      // (value)
    NULLPointer,                // (operator, missing input)
    SameArgument,               // (action, kind of object)
    UnavailableMethod           // (method, operator, state)
  };
  using VekErrorClass::VekErrorClass;
  static const char* ClassName() { return "VekGeoOpeInputError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
