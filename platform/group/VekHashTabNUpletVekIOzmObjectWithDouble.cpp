#include "VekHashTabNUpletVekIOzmObjectWithDouble.h"

VekNUpletOfVekIOzmObject::VekNUpletOfVekIOzmObject(const VekListPtrVekIOzmObject& objects)
    : objects_(objects.begin(), objects.end()) {}

size_t VekNUpletOfVekIOzmObject::Hash() const noexcept {
  size_t hash = objects_.size();
  for (const VekIOzmObject* object : objects_)
    hash = (hash ^ reinterpret_cast<size_t>(object) >> 4) * 0x9E3779B97F4A7C15ull;
  return hash ^ hash >> 32;
}

double* VekHashTabNUpletVekIOzmObjectWithDouble::Find(const VekNUpletOfVekIOzmObject& key) const {
  const auto found = values_.find(key);
  return found == values_.end() ? nullptr : found->second.get();
}

void VekHashTabNUpletVekIOzmObjectWithDouble::Insert(const VekNUpletOfVekIOzmObject& key, double* owned) {
  std::unique_ptr<double> value(owned);
  values_[key] = std::move(value);
}
