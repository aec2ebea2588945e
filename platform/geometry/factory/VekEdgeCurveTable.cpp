/*
 * Keeps, for the tag of each object that an edge curve refers to, the tags of those edge curves.
 * FindNewest first catches up with new objects, then tries the candidates. NoteBasis and
 * NoteInserted report changes among objects already passed. These three take the lock; Add and
 * Update rely on it being held.
 */
#include "VekEdgeCurveTable.h"

#include <algorithm>
#include <iterator>

#include "VekEdgeCurve.h"
#include "VekGeometryContainer.h"
#include "VekReferenceVisitor.h"

void VekEdgeCurveTable::Add(const VekGeometry* curve, const VekGeometry* edge) {
  owners_[curve->GetPersistentTag()].push_back(edge->GetPersistentTag());
  ++entries_;
}

void VekEdgeCurveTable::Update(VekGeometryContainer& container) {
  struct Members final : VekReferenceVisitor {
    void Part(const VekGeometry* object) override {
      if (object) table->Add(object, edge);
    }
    void Basis(const VekGeometry* object) override { Part(object); }
    VekEdgeCurveTable* table;
    const VekGeometry* edge;
  } members;
  members.table = this;
  // `seen_` moves past every object, edge curve or not, so the next question starts behind it.
  while (const VekGeometry* const object = container.GetIndex().After(seen_)) {
    members.edge = object;
    if (object->IsATypeOf(VekEdgeCurve::kType)) object->VisitReferences(members);
    seen_ = object->GetPersistentTag();
  }
  // Cleaning walks the whole table, so it waits for growth: 500 entries left set the next limit to
  // 2000.
  if (entries_ <= most_) return;
  entries_ = 0;
  for (auto entry = owners_.begin(); entry != owners_.end();) {
    std::erase_if(entry->second, [&](uint32_t tag) { return !container.Find(tag); });
    entries_ += entry->second.size();
    entry = entry->second.empty() ? owners_.erase(entry) : std::next(entry);
  }
  most_ = 2 * entries_ + 1000;
}

VekEdgeCurve* VekEdgeCurveTable::FindNewest(VekGeometryContainer& container, const VekCurve* curve,
                                            const std::function<bool(const VekEdgeCurve*)>& test) {
  const std::lock_guard guard(busy_);
  Update(container);
  uint32_t newest = 0;
  VekEdgeCurve* found = nullptr;
  const auto consider = [&](uint32_t tag) {
    // Lower tags cannot win and skip the test. Lists are tried from the back, where later
    // additions stand.
    VekGeometry* const object = tag > newest ? container.Find(tag) : nullptr;
    if (!object || !object->IsATypeOf(VekEdgeCurve::kType) || !test(static_cast<VekEdgeCurve*>(object))) return;
    found = static_cast<VekEdgeCurve*>(object);
    newest = tag;
  };
  consider(curve->GetPersistentTag());
  if (const auto owners = owners_.find(curve->GetPersistentTag()); owners != owners_.end())
    std::for_each(owners->second.rbegin(), owners->second.rend(), consider);
  return found;
}

void VekEdgeCurveTable::NoteBasis(const VekGeometry* object, const VekGeometry* basis) {
  const std::lock_guard guard(busy_);
  // Objects beyond `seen_` are left to Update, which would otherwise enter them twice.
  if (object->GetPersistentTag() <= seen_ && object->IsATypeOf(VekEdgeCurve::kType)) Add(basis, object);
}

void VekEdgeCurveTable::NoteInserted(uint32_t tag) {
  const std::lock_guard guard(busy_);
  // Update would never return to a tag at or below `seen_`, so the table is emptied and the next
  // question rebuilds it.
  if (tag > seen_) return;
  owners_.clear();
  seen_ = 0;
  entries_ = most_ = 0;
}
