#pragma once

#include <map>

#include "VekTakeKinksOut.h"

// Constructions search smooth curves: those that were given or, where the arcs of an imported one join at slight kinks
// of rounding, copies without these. So a contact at such a joint is one contact, and real corners stay.
class VekSmoothCurves {
 public:
  // The same one each time.
  const VekPCurve* Get(const VekPCurve* given) {
    const auto [copy, isNew] = copies_.try_emplace(given);
    if (isNew) copy->second = VekTakeKinksOut(*given);
    return copy->second ? copy->second.get() : given;
  }
  void Clear() { copies_.clear(); }
  // The place on the given curve.
  static VekCrvParam GetPlaceOn(const VekPCurve* given, const VekCrvParam& place) {
    return given->CreateParam(place.GetLocalParam(), place.GetArc());
  }

 private:
  std::map<const VekPCurve*, VekTemporary<VekPNurbs>> copies_;  // null: the given one is smooth
};
