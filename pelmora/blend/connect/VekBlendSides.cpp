#include "VekBlendSides.h"

#include "VekConnectSupport.h"

VekBlendSides::VekBlendSides(const VekConnectSupport* supports, int count) {
  for (int i = 0; i < count; ++i) Add(VekBlendSide(supports[i]));
}

VekBlendSides::VekBlendSides(const VekBlendSide& first, const VekBlendSide& second) { Add(first), Add(second); }

void VekBlendSides::Add(const VekBlendSide& side) {
  sides_[count_] = side;
  params_[count_ + 1] = params_[count_] + side.GetNumberOfParams();
  ++count_;
}

void VekBlendSides::UseLengths() {
  for (int i = 0; i < count_; ++i)
    if (sides_[i].GetCurve()) sides_[i] = sides_[i].WithLengths();
}

void VekBlendSides::ToSides(double* x) const {
  for (int i = 0; i < count_; ++i)
    if (sides_[i].GetCurve()) x[params_[i]] *= sides_[i].GetParamScale();
}

void VekBlendSides::ToSupports(double* x) const {
  for (int i = 0; i < count_; ++i)
    if (sides_[i].GetCurve()) x[params_[i]] /= sides_[i].GetParamScale();
}
