#include "VekGeometryKind.h"

#include <atomic>

namespace {

// The rows register during static initialisation, in any order: nothing here has an initialiser of its own.
constinit std::atomic<const VekGeometryKind*> lastRow{nullptr};

}  // namespace

VekGeometryKind::VekGeometryKind(unsigned typeId, const char* kindName, ReadFunction readFunction,
                                 int dataVersion) noexcept
    : type(typeId), name(kindName), read(readFunction), version(dataVersion), next_(lastRow.load()) {
  lastRow.store(this);
}

const VekGeometryKind* VekGeometryKind::Next(const VekGeometryKind* former) noexcept {
  return former ? former->next_ : lastRow.load(std::memory_order_acquire);
}

const VekGeometryKind* VekGeometryKind::Find(unsigned type) noexcept {
  for (const VekGeometryKind* row = nullptr; (row = Next(row));)
    if (row->type == type) return row;
  return nullptr;
}
