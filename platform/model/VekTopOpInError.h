#pragma once

#include "VekInputError.h"

// Wrong data given to an operator on topology, with its text in the catalogue "VekTopologicalOperators". Built like
// VekGeoOpInError.
class PELMORA_EXPORT VekTopOpInError : public VekErrorClass<VekTopOpInError, VekInputError> {
 public:
  explicit VekTopOpInError(int number, const char* key = "", const char* catalogue = "VekTopologicalOperators")
      : VekErrorClass(static_cast<unsigned>(number), key, catalogue) {}
  VekTopOpInError(const char* key, const char* catalogue) : VekErrorClass(0u, key, catalogue) {}
  static const char* ClassName() { return "VekTopOpInError"; }
  void GetErrorTable(unsigned int& count, const VekErrDsc*& table) const override;
};
