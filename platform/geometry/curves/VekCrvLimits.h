#pragma once

#include "VekCrvParam.h"
#include "VekIsoParameter.h"

class VekSurLimits;

// Two parameters of one curve, low and high, and a state: 0 = valid, anything else = empty.
class PELMORA_EXPORT VekCrvLimits : public VekPooled {
 public:
  VekCrvLimits() = default;  // empty
  // With verification 1, the ends are put in increasing order, and ends of different references raise VekGeoObInError.
  // With 0 they are stored as given, even when the first arc lies behind the last.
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
  // Sets these limits to the common part of two: of themselves and another, or of two others. Touching intervals have
  // one common point, which is a valid result without length; separate ones give empty limits. Returns the state.
  int SetToIntersection(const VekCrvLimits& other);
  int SetToIntersection(const VekCrvLimits& a, const VekCrvLimits& b);
  // Widens the limits to contain a parameter or other limits. Empty limits become equal to the argument.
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
