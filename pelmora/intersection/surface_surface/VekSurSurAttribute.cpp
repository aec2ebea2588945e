/*
 * Keeps four curves with a surface as an attribute and registers its class while the program
 * loads. The curves are held by shared pointers whose deleter hands them to the factory, so that
 * replacing the set removes just those that are no longer in it.
 */
#include "pelmora/intersection/VekSurSurAttribute.h"

#include <algorithm>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"

namespace {

struct Registration {
  // Declared before id, since members are initialised in this order and Register is given it.
  VekOzmAttributeDef* definition = nullptr;
  const int parent = VekOzmAttribute::GetId();
  const int id = VekOzmAttribute::Register(
      "VekSurSurAttribute", "NoAppDef", parent, []() -> VekOzmAttribute* { return new VekSurSurAttribute; },
      definition);
};

const Registration& GetRegistration() {
  // A local static registers once, at whichever call comes first.
  static const Registration registration;
  return registration;
}

// Registered at load time, so that stored attributes find their class.
[[maybe_unused]] const int kLoaded = VekSurSurAttribute::VekOzmAttrIdSecureInit();

}  // namespace

VekSurSurAttribute::VekSurSurAttribute(VekGeoFactory* factory, VekSurface*, const VekSurLimits&) : factory_(factory) {}

void VekSurSurAttribute::GetIsopars(VekCurve* curves[4]) const {
  for (int i = 0; i < 4; ++i) curves[i] = isopars_[i].get();
}

void VekSurSurAttribute::SetIsopars(VekCurve* const curves[4]) {
  if (VekReportMissingItems(4, curves)) return;
  // Collected apart, as the old curves must stay findable until the end. With A, B, C, D held,
  // setting A, A, E and null keeps A, wraps E and empties the last place.
  std::shared_ptr<VekCurve> held[4];
  for (int i = 0; i < 4; ++i) {
    if (!curves[i]) continue;
    // A curve that is already held, or given twice, is removed only once.
    const auto isSame = [&](const std::shared_ptr<VekCurve>& other) { return other.get() == curves[i]; };
    if (const auto* old = std::find_if(isopars_, isopars_ + 4, isSame); old != isopars_ + 4)
      held[i] = *old;
    else if (const auto* twin = std::find_if(held, held + i, isSame); twin != held + i)
      held[i] = *twin;
    else
      held[i] = std::shared_ptr<VekCurve>(curves[i], [factory = factory_](VekCurve* curve) {
        if (factory) factory->Remove(curve, 0);
      });
  }
  // Old curves that were not taken over lose this hold here.
  std::move(held, held + 4, isopars_);
}

int VekSurSurAttribute::VekOzmAttrIdSecureInit() { return GetRegistration().parent; }
int VekSurSurAttribute::GetId() { return GetRegistration().id; }
int VekSurSurAttribute::GetOzmAttrId() const { return GetId(); }
const VekOzmAttributeDef* VekSurSurAttribute::GetAttributeDef() const { return GetRegistration().definition; }
