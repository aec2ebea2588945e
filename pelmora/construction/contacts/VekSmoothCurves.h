#pragma once

#include <map>

#include "VekLocked.h"
#include "VekTakeKinksOut.h"

// Constructions search smooth curves: those that were given or, where the arcs of an imported one join at slight kinks
// of rounding, copies without these. So a contact at such a joint is one contact, and real corners stay.
class VekSmoothCurves {
 public:
  // The same one each time.
  const VekPCurve* Get(const VekPCurve* given) {
    const auto [found, isNew] = copies_.try_emplace(given);
    Copy& copy = found->second;
    if (isNew) copy.curve = VekTakeKinksOut(*given), copy.locked = copy.curve.get();
    return copy.curve ? copy.curve.get() : given;
  }
  void Clear() { copies_.clear(); }
  // The place on the given curve.
  static VekCrvParam GetPlaceOn(const VekPCurve* given, const VekCrvParam& place) {
    return given->CreateParam(place.GetLocalParam(), place.GetArc());
  }

 private:
  struct Copy {
    VekTemporary<VekPNurbs> curve;  // null: the given one is smooth
    VekLocked<const VekPCurve> locked;
  };
  std::map<const VekPCurve*, Copy> copies_;
};
