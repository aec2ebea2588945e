#pragma once

#include "VekInternalError.h"

// A geometry that turned out to be unusable, with its text in the catalogue "VekGeometricObjects". Built like
// VekGeoObInError.
class PELMORA_EXPORT VekGeoObIntError : public VekErrorClass<VekGeoObIntError, VekInternalError> {
 public:
  explicit VekGeoObIntError(int number, const char* key = "", const char* catalogue = "VekGeometricObjects")
      : VekErrorClass(static_cast<unsigned>(number), key, catalogue) {}
  VekGeoObIntError(const char* key, const char* catalogue) : VekErrorClass(0u, key, catalogue) {}
  static const char* ClassName() { return "VekGeoObIntError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
