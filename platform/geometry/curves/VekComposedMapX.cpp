/*
 * Chains two mappings that meet on a middle curve. Ends cuts the ranges of both to what they share
 * there and carries this back to the start curve and on to the end curve. Map then runs first_
 * before second_, and MapBack undoes them in the opposite order.
 */
#include "VekComposedMapX.h"

#include <algorithm>

#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"

namespace {
// The part of the first mapping's start that the second one's limits reach, and its image.
struct Ends {
  VekCrvLimits start, end;
  Ends(const VekMapX& first, const VekMapX& second) {
    VekCrvLimits middle, other;
    first.GetLimits(first.GetCurve(), middle);
    second.GetLimits(second.GetRefCurve(), other);
    middle.SetToIntersection(other);
    VekCrvParam a, b;
    first.GetEquivalentParam(first.GetCurve(), middle.GetLow(), a);
    first.GetEquivalentParam(first.GetCurve(), middle.GetHigh(), b);
    start = VekCrvLimits(a, b, 1);
    second.GetEquivalentParam(second.GetRefCurve(), middle.GetLow(), a);
    second.GetEquivalentParam(second.GetRefCurve(), middle.GetHigh(), b);
    end = VekCrvLimits(a, b, 1);
  }
};
}  // namespace

// The base is initialized before the members, so everything it needs is read from the arguments
// before they are moved from. Gaps add up, and two reversed orientations cancel.
VekComposedMapX::VekComposedMapX(std::unique_ptr<VekMapX> first, std::unique_ptr<VekMapX> second)
    : VekMapX(first->GetRefCurve(), Ends(*first, *second).start, second->GetCurve(), Ends(*first, *second).end,
              first->GetMaxGap() + second->GetMaxGap(), first->GetOrientation() * second->GetOrientation()),
      first_(std::move(first)),
      second_(std::move(second)),
      levels_(1) {
  // Counts nesting depth, not mappings: a part of 3 levels with a plain one, or with one of 2
  // levels, gives 4.
  for (const VekMapX* const part : {first_.get(), second_.get()})
    if (const auto* const composed = dynamic_cast<const VekComposedMapX*>(part))
      levels_ = std::max(levels_, composed->levels_ + 1);
  if (levels_ > kMostLevels) VekGeometricObjectsInputError::Raise("Too many mappings are composed");
}

VekComposedMapX::VekComposedMapX(const VekComposedMapX& other)
    : VekMapX(other), first_(other.first_->Duplicate()), second_(other.second_->Duplicate()), levels_(other.levels_) {}

VekMapX* VekComposedMapX::Duplicate() const { return new VekComposedMapX(*this); }

bool VekComposedMapX::IsBetween(const VekCurve* a, const VekCurve* b) const {
  return VekMapX::IsBetween(a, b) && first_->IsBetween(a, b) && second_->IsBetween(a, b);
}

VekMapX::Value VekComposedMapX::Map(double t, int order) const {
  if (order == 0) return {second_->Eval(first_->Eval(t)), 0, 0};
  Value a{}, b{};
  const int options = order == 2 ? 7 : 3;
  first_->Eval(t, options, &a.w, &a.dw, &a.d2w);
  second_->Eval(a.w, options, &b.w, &b.dw, &b.d2w);
  // The chain rule. With a.dw = 2, a.d2w = 1, b.dw = 3 and b.d2w = 5, the derivatives are 6 and 5
  // * 2 * 2 + 3 * 1 = 23.
  return {b.w, b.dw * a.dw, b.d2w * a.dw * a.dw + b.dw * a.d2w};
}

double VekComposedMapX::MapBack(double w) const { return first_->EvalInverse(second_->EvalInverse(w)); }
