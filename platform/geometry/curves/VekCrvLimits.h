#pragma once

#include "VekCrvParam.h"
#include "VekIsoParameter.h"

class VekSurLimits;

// Two parameters of one curve, low and high, and a state: 0 = valid, anything else = empty.
class PELMORA_EXPORT VekCrvLimits : public VekPooled {
 public:
  VekCrvLimits() = default;  // empty
  // Verification 1 puts the ends in increasing order and refuses ends of different references (VekGeoObInError); 0
  // stores them as given, and limits whose first arc lies after the last are allowed.
  VekCrvLimits(const VekCrvParam& low, const VekCrvParam& high, int verification = 0);
  VekCrvLimits(double low, double high, const VekCrvParamReference* reference);  // global values

  int GetState() const { return state_; }
  bool IsEmpty() const { return state_ != 0; }
  void SetEmpty() { state_ = 1; }

  void GetExtremities(VekCrvParam& low, VekCrvParam& high) const { low = low_, high = high_; }
  void GetExtremities(double& low, double& high) const { low = low_.GetParam(), high = high_.GetParam(); }
  // The ends as local values on their arcs, the high end on the arc that ends there: a walk over the arcs from lowArc
  // to highArc meets no arc of no length.
  void GetLocalExtremities(double& lowLocal, double& highLocal, int& lowArc, int& highArc) const;
  const VekCrvParam& GetLow() const { return low_; }
  const VekCrvParam& GetHigh() const { return high_; }
  const VekCrvParam& GetStartParam() const { return low_; }
  const VekCrvParam& GetEndParam() const { return high_; }
  double GetLowParam() const { return low_.GetParam(); }
  double GetHighParam() const { return high_.GetParam(); }

  // Each makes the limits valid; SetLow and SetHigh on empty limits set both ends.
  void SetLow(const VekCrvParam& low);
  void SetHigh(const VekCrvParam& high);
  void SetExtremities(const VekCrvParam& low, const VekCrvParam& high);
  void SetExtremities(double low, double high, const VekCrvParamReference* reference);

  // Tolerances are absolute, in parameter units, closed. Empty limits contain and meet nothing.
  bool IsContaining(const VekCrvParam& param, double tolerance = 0.) const;
  bool IsContaining(const VekCrvLimits& other, double tolerance = 0.) const;
  bool IsIntersecting(const VekCrvLimits& other, double tolerance = 0.) const;
  // The common part, of this with another or of two others; touching intervals meet in one point, a valid result of no
  // length. Empty when apart. Returns the state.
  int SetToIntersection(const VekCrvLimits& other);
  int SetToIntersection(const VekCrvLimits& a, const VekCrvLimits& b);
  // The hull with a further parameter or interval; empty limits become it.
  void AddInside(const VekCrvParam& param);
  void AddInside(const VekCrvLimits& other);
  double DistanceTo(const VekCrvParam& param) const;  // 0 inside, else to the nearer end

  // `this` limits an iso-parameter curve that runs over `reference` along its running direction (v for VekIsoU, u for
  // VekIsoV). Gives the limits over the range of `target` by the affine map between the two, not clipped.
  void GetEquivalentLimits(const VekSurLimits& reference, const VekSurLimits& target, VekIsoParameter kind,
                           VekCrvLimits& out) const;

  const VekCrvParamReference* GetReference() const { return low_.GetReference(); }
  bool operator==(const VekCrvLimits& other) const;  // same values, or both empty
  bool operator!=(const VekCrvLimits& other) const { return !(*this == other); }

 private:
  VekCrvParam low_, high_;
  int state_ = 1;
};
