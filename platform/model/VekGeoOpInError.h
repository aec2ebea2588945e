#pragma once

#include "VekInputError.h"

// Wrong data given to an operator, with its text in the catalogue "VekPelmora". Built from a number, a key, or both; a
// key decides the text, a number alone finds its own.
class PELMORA_EXPORT VekGeoOpInError : public VekErrorClass<VekGeoOpInError, VekInputError> {
 public:
  explicit VekGeoOpInError(int number, const char* key = "", const char* catalogue = "VekPelmora")
      : VekErrorClass(static_cast<unsigned>(number), key, catalogue) {}
  VekGeoOpInError(const char* key, const char* catalogue) : VekErrorClass(0u, key, catalogue) {}
  static const char* ClassName() { return "VekGeoOpInError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
