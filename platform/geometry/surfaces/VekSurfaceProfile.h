#pragma once

#include <memory>
#include <vector>

#include "VekGeometryUse.h"
#include "VekMathInterval.h"
#include "VekSurParamReference.h"

class VekCurve;
class VekCrvLimits;

// A curve that a surface is swept from, as the surface needs it: its arcs are the patches in one direction, with the
// same numbers and values, and it is expanded in Taylor coefficients.
class VekSurfaceProfile {
 public:
  static constexpr int kMaxOrder = 5;

  explicit VekSurfaceProfile(VekCurve* curve);  // a null curve raises the input error

  VekCurve* GetCurve() const { return curve_; }
  const VekSurPatchAxis* GetAxis() const { return arcs_->axis.get(); }
  void GetMaxRange(double& low, double& high) const { low = arcs_->low, high = arcs_->high; }
  double GetPeriod() const;  // the whole length of a closed definition, else 0
  // Takes the curve's arcs as they are now. Returns the former ones, because evaluations may still be reading them.
  std::shared_ptr<const void> Refresh();
  // Extends the profile to the range with which the surface was made, also when an edge curve has become shorter.
  void Cover(double low, double high);

  // x, y, z of coefficient k at out[k]; orders 0 to 5.
  void Expand(int arc, double t, int order, double (*out)[3]) const;
  void Expand(int arc, const VekMathInterval& t, int order, VekMathInterval (*out)[3]) const;  // enclosures
  // The places inside arcs where a derivative up to an order from 1 to 3 may jump, increasing.
  const std::vector<double>& GetKinks(int order) const { return arcs_->kinks[order - 1]; }
  int GetContinuity(int arc) const;  // derivatives up to this order are continuous inside the arc; at most 3

 private:
  struct Arcs {
    std::unique_ptr<const VekSurPatchAxis> axis;
    std::vector<double> starts;  // global value of local 0, by arc
    double low, high;
    std::vector<double> kinks[3];  // by order
  };
  static std::shared_ptr<const Arcs> ReadArcs(const VekCurve* curve, VekCrvLimits all);
  double StartOf(int arc) const { return arcs_->starts[size_t(arcs_->axis->Clamp(arc) - arcs_->axis->first)]; }

  VekGeometryUse<VekCurve> curve_;
  std::shared_ptr<const Arcs> arcs_;
};
