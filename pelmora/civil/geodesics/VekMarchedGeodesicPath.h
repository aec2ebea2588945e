#pragma once

#include "VekGeodesicDifferentialSystem.h"
#include "VekGeodesicPath.h"
#include "VekMathDifferentialSampler.h"

// A geodesic of any surface, by integration.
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
  VekMarchedGeodesicPath(const VekGeodesicChart& chart, int dimension, const Options& options,
                         const VekTolerance& tolerance, VekSoftwareConfiguration* configuration);
  bool March(const double* start, double length);

  mutable VekGeodesicDifferentialSystem system_;  // keeps its last evaluation
  VekMathDifferentialSampler sampler_;
};
