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

const VekGeometryKind* VekGeometryKind::Find(unsigned type) noexcept {
  for (const VekGeometryKind* row = lastRow.load(std::memory_order_acquire); row; row = row->next_)
    if (row->type == type) return row;
  return nullptr;
}
