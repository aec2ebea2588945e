/*
 * Lays the parameters of a blend's sides end to end in one row of unknowns. Add fixes where each
 * side begins, and the other methods use these offsets to convert, measure or evaluate the part of
 * a row that belongs to a side.
 */
#include "VekBlendSides.h"

#include <algorithm>

#include "VekConnectSupport.h"

VekBlendSides::VekBlendSides(const VekConnectSupport* supports, int count) {
  for (int i = 0; i < count; ++i) Add(VekBlendSide(supports[i]));
}

VekBlendSides::VekBlendSides(const VekBlendSide& first, const VekBlendSide& second) { Add(first), Add(second); }

void VekBlendSides::Add(const VekBlendSide& side) {
  sides_[count_] = side;
  // The offsets are running sums: a surface, a curve and a point give 0, 2, 3, 3. The entry behind
  // the last side is thus the total.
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

void VekBlendSides::FindLengths(int unknowns, double* lengths) const {
  // Points, curves and unknowns behind the sides keep this 1.
  std::fill_n(lengths, unknowns, 1.0);
  for (int i = 0; i < count_; ++i)
    if (sides_[i].GetSurface()) sides_[i].FindLengths(lengths + params_[i]);
}

void VekBlendSides::FindSpeeds(const double* x, int unknowns, double* speeds) const {
  std::fill_n(speeds, unknowns, 1.0);
  for (int i = 0; i < count_; ++i) {
    const int param = params_[i];
    VekMathVector tangents[2];
    if (sides_[i].GetSurface()) {
      const VekBlendContact contact = sides_[i].Eval(x + param, false);
      tangents[0] = contact.Pu, tangents[1] = contact.Pv;
    } else if (sides_[i].GetCurve()) {
      VekMathVector curve[2];
      sides_[i].EvalCurve(x[param], curve, 1);
      tangents[0] = curve[1];
    }
    // A tangent of length zero fails the test, so its unknown keeps the 1 from above. Points have
    // no turn of this loop.
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k)
      if (const double speed = tangents[k].Norm(); speed > 0) speeds[param + k] = speed;
  }
}
