/*
 * Keeps the border curves of surfaces in a linked chain whose first entry deletes the others.
 * Initialize ties an entry to a surface, and Set stores curves with the surface's change counter.
 * Get answers only while that counter still matches, whereas Locate ignores it and so also finds
 * an outdated entry.
 */
#include "VekOzmAttrIsopar.h"

#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmContainer.h"
#include "VekSurface.h"

int VekOzmAttrIsopar::_UAID = VekGiveUniqueAttributeKey();

VekOzmAttrIsopar::VekOzmAttrIsopar(VekOzmAttrIsopar* chain) : next_(chain ? chain->next_ : nullptr) {
  // The new entry goes second, so the pointer to the first stays good: A, B becomes A, new, B.
  if (chain) chain->next_ = this;
}

VekOzmAttrIsopar::~VekOzmAttrIsopar() {
  Release();
  while (next_) {  // without recursion: chains may be long
    VekOzmAttrIsopar* const second = next_->next_;
    // Cut off first, or the deletion would take the rest of the chain with it.
    next_->next_ = nullptr;
    delete next_;
    next_ = second;
  }
}

void VekOzmAttrIsopar::Release() {
  for (VekCurve*& curve : curves_) {
    if (curve) curve->ReleaseReference();
    curve = nullptr;
  }
}

void VekOzmAttrIsopar::Initialize(VekGeoFactory*, VekSurface* surface) {
  Release();
  surface_ = surface;
  limits_ = VekSurLimits();
}

void VekOzmAttrIsopar::Set(const VekSurLimits& limits, VekCurve* const four[4]) {
  for (int k = 0; k < 4; ++k)
    if (four[k]) four[k]->AddReference();  // before the release: it may be the same curve
  Release();
  for (int k = 0; k < 4; ++k) curves_[k] = four[k];
  limits_ = limits;
  changeCounter_ = surface_ ? surface_->GetChangeCounter() : 0;
}

int VekOzmAttrIsopar::Get(const VekSurface* surface, const VekSurLimits& limits, VekCurve* four[4]) const {
  for (const VekOzmAttrIsopar* entry = this; entry; entry = entry->next_) {
    if (!surface || entry->surface_ != surface || entry->limits_ != limits || entry->limits_.IsEmpty()) continue;
    if (entry->changeCounter_ != surface->GetChangeCounter()) continue;
    // No reference is added for the caller.
    for (int k = 0; k < 4; ++k) four[k] = entry->curves_[k];
    return 1;
  }
  return 0;
}

VekOzmAttrIsopar* VekOzmAttrIsopar::Locate(const VekSurface* surface, const VekSurLimits& limits) {
  for (VekOzmAttrIsopar* entry = this; entry; entry = entry->next_)
    if (entry->surface_ == surface && entry->limits_ == limits) return entry;
  return nullptr;
}
