#pragma once

#include <memory>
#include <unordered_map>

#include "PelmoraExport.h"
#include "VekNUpletOfVekIOzmObject.h"

// Finds a number by several object handles.
class PELMORA_EXPORT VekHashTabNUpletVekIOzmObjectWithDouble {
 public:
  double* Find(const VekNUpletOfVekIOzmObject& key) const;          // borrowed; null when absent
  void Insert(const VekNUpletOfVekIOzmObject& key, double* owned);  // takes the number; replaces an earlier one

 private:
  struct KeyHash {
    size_t operator()(const VekNUpletOfVekIOzmObject& key) const noexcept { return key.Hash(); }
  };
  std::unordered_map<VekNUpletOfVekIOzmObject, std::unique_ptr<double>, KeyHash> values_;
};
