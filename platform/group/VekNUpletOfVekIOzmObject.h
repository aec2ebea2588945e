#pragma once

#include <vector>

#include "PelmoraExport.h"
#include "VekLists.h"

// Several object handles as one key: equal when the same handles stand in the same order.
class PELMORA_EXPORT VekNUpletOfVekIOzmObject {
 public:
  explicit VekNUpletOfVekIOzmObject(const VekListPtrVekIOzmObject& objects);
  bool operator==(const VekNUpletOfVekIOzmObject&) const = default;
  size_t Hash() const noexcept;

 private:
  std::vector<VekIOzmObject*> objects_;
};
