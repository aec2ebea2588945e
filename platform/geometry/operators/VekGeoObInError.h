#pragma once

#include "VekInputError.h"

// Wrong data, with its text in the catalogue "VekGeometricObjects". Built from a number, a key, or both; a key decides
// the text, a number alone finds its own.
class PELMORA_EXPORT VekGeoObInError : public VekErrorClass<VekGeoObInError, VekInputError> {
 public:
  explicit VekGeoObInError(int number, const char* key = "", const char* catalogue = "VekGeometricObjects")
      : VekErrorClass(static_cast<unsigned>(number), key, catalogue) {}
  VekGeoObInError(const char* key, const char* catalogue) : VekErrorClass(0u, key, catalogue) {}
  static const char* ClassName() { return "VekGeoObInError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
