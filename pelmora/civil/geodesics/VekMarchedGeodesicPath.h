#pragma once

#include <cmath>
#include <vector>

#include "VekGeodesicDifferentialSystem.h"
#include "VekGeodesicPath.h"
#include "VekMathDifferentialSampler.h"

// A geodesic of any surface, by integration from patch to patch.
class VekMarchedGeodesicPath : public VekGeodesicPath {
 public:
  static std::unique_ptr<VekGeodesicPath> Make(const VekGeodesicChart& chart, const VekSurParam& start,
                                               const VekMathVector& direction, double length,
                                               const Neighbour* neighbour, const Options& options,
                                               const VekTolerance& tolerance, VekSoftwareConfiguration* configuration);
  void GetNodes(VekMathSetOfPointsND& lengths) const override;
  using VekGeodesicPath::Eval;
  void Eval(const double& s, double* f, double* df, double* d2f) const override;
  void Eval(const double& s, double* f) const override { Eval(s, f, nullptr, nullptr); }

 private:
  using System = VekGeodesicDifferentialSystem;
  struct Stretch {  // within one patch
    VekGeodesicChart::Patch patch;
    VekMathDifferentialSampler sampler;
    double end;
  };

  VekMarchedGeodesicPath(const VekGeodesicChart& chart, int dimension, const Options& options,
                         const VekTolerance& tolerance, VekSoftwareConfiguration* configuration);
  // Starts beside a pole, so that the path comes straight out of it. A neighbour stands in the state before.
  bool LeavePole(const VekMathVector& direction, double xy[2], double* Y);
  // `direction`: of a path alone, in space.
  bool March(double* Y, const VekMathVector& direction, double length);
  Neighbour GetNeighbour(const double* Y) const;
  // Whether the state stands on the limits and leads out of them.
  bool IsLeaving(const double* Y, const VekGeodesicChart::Jet& jet) const;
  // Lets a march that ended beside a pole go on into it; false when it passes it.
  bool ReachPole(const double* Y, const VekGeodesicChart::Jet& jet, double s, double length);

  mutable System system_;  // keeps its last evaluation
  std::vector<std::unique_ptr<Stretch>> stretches_;
  double straightUntil_ = 0;        // the length up to which it runs straight out of a pole
  double straightFrom_ = HUGE_VAL;  // the length from which on it runs straight into a pole
};
