/*
 * Passes lists of objects to VekWriteBlock and VekReadBlock, with a state that lasts from call to
 * call and has a part for each direction. Blocks must be read in the order of writing, as a later
 * one leaves out what earlier ones hold.
 */
#include "VekGeometryRecord.h"

#include "VekContainerFormat.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryContainer.h"

struct VekGeometryRecord::State {
  VekWrittenObjects written;
  VekReadObjects read;
};

VekGeometryRecord::VekGeometryRecord(VekGeoFactory* into) : state_(std::make_unique<State>()) {
  if (!into) return;
  state_->read.container = VekGeometryContainer::Of(into);
  state_->read.keepTags = false;
}
VekGeometryRecord::~VekGeometryRecord() = default;

std::vector<uint8_t> VekGeometryRecord::Write(VekGeometry* const* objects, int count) {
  const std::vector<const VekGeometry*> roots(objects, objects + (count > 0 ? count : 0));
  // Found through the first entry that leads to a container; null when none does.
  VekGeometryContainer* container = nullptr;
  for (const VekGeometry* const root : roots)
    if (root && !container) container = VekGeometryContainer::Holding(root);
  return VekWriteBlock(roots, container, state_->written, true);
}

void VekGeometryRecord::Read(const void* block, size_t length, VekGeometry** objects, int count) {
  const std::vector<VekGeometry*> list = VekReadBlock(static_cast<const uint8_t*>(block), length, state_->read);
  // Tested before the caller's array is touched, as it has room for count entries.
  if (static_cast<int>(list.size()) != count)
    VekGeometricObjectsInputError::Raise("Another number of objects was recorded than is read");
  for (int i = 0; i < count; ++i) objects[i] = list[static_cast<size_t>(i)];
}

VekGeoFactory* VekGeometryRecord::GetFactory() const {
  return state_->read.container ? state_->read.container->GetFace(VekOzmExplicit) : nullptr;
}
