#include "VekConnectGuideContact.h"

#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMergedCurve.h"
#include "VekPCurve.h"

void VekConnectGuideContact::Set(VekPCurve* guide, std::vector<double> params) {
  Clear();
  guide_ = guide;
  contact_ = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateMergedCurve(guide);
  params_ = std::move(params);
  isHandedOut_ = false;
}

void VekConnectGuideContact::Clear() {
  VekMergedCurve* const contact = contact_;
  VekPCurve* const guide = guide_;
  contact_ = nullptr, guide_ = nullptr;
  if (isHandedOut_) return;
  factory_->Remove(contact);
  factory_->Remove(guide);
}
