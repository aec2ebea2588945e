/*
 * Manages a guide curve and the merged curve built on it as the contact. The guide is taken over,
 * is the caller's support, or is borrowed from another pair, and that decides what Clear removes
 * from the factory. HandOut ends the removal for the pair and for its lenders.
 */
#include "VekConnectGuideContact.h"

#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMergedCurve.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"

void VekConnectGuideContact::Set(VekPCurve* guide, std::vector<double> params) {
  // The old pair must go before isHandedOut_ is reset, since Clear reads that flag to decide
  // whether the old curves stay.
  Clear();
  guide_ = guide;
  contact_ = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateMergedCurve(guide);
  params_ = std::move(params);
  isHandedOut_ = false;
}

void VekConnectGuideContact::SetSupport(VekCurve* support, int sense, std::vector<double> params) {
  Clear();
  guide_ = support, isSupport_ = true, sense_ = sense;
  contact_ = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateMergedCurve(support);
  params_ = std::move(params);
  isHandedOut_ = false;
}

void VekConnectGuideContact::Share(VekConnectGuideContact& lender) {
  Clear();
  if (!lender.guide_) return;
  contact_ = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateMergedCurve(lender.guide_);
  guide_ = lender.guide_, lender_ = &lender, isSupport_ = lender.isSupport_;
  sense_ = lender.sense_, params_ = lender.params_;
  isHandedOut_ = false;
}

void VekConnectGuideContact::HandOut() {
  isHandedOut_ = true;
  // The call climbs the whole chain: if C borrows from B and B from A, handing out C keeps the
  // guide that A owns.
  if (lender_) lender_->HandOut();  // the contact is built on its guide
}

void VekConnectGuideContact::Clear() {
  VekMergedCurve* const contact = contact_;
  // Only a guide taken over by Set is removed here; a support belongs to the caller and a shared
  // guide to its lender.
  VekCurve* const guide = isSupport_ || lender_ ? nullptr : guide_.Get();
  contact_ = nullptr, guide_ = nullptr, lender_ = nullptr, isSupport_ = false, sense_ = 1;
  if (isHandedOut_) return;
  // The contact goes first, as it is built on the guide.
  factory_->Remove(contact);
  if (guide) factory_->Remove(guide);
}

void VekConnectGuideContact::Dump(VekOzmOutput& out) const {
  if (!guide_) {
    out << "\tNi guide, ni contact\n";
    return;
  }
  out << "\tGuide : " << guide_->IsA() << "_" << guide_->GetPersistentTag() << "\n\tContact : " << contact_->IsA()
      << "_" << contact_->GetPersistentTag() << "\n";
}
