#pragma once

#include <array>
#include <functional>
#include <vector>

#include "VekMathPoint.h"
#include "VekSurface.h"

class VekPCurve;
class VekSoftwareConfiguration;

// The contribution of a line in the parameter plane of a surface to the integrals over the regions that it bounds.
//
// By Green's theorem an integral over a region is one along its border, of the integrals across the region from a line
// of the surface that stays fixed, the reference. These inner integrals run along u when `isAlongV` is false, and start
// at u = reference. A region that the border runs round anticlockwise counts positively.
//
// Eleven integrals in one pass: the weight, its first moments x, y, z, its second moments xx, yy, zz, yz, xz, xy, and
// the area. The weight is the area or, for the volume, the flux of (0, 0, z) with the moments of the body below.
// Coordinates are relative to the mean point, in the order given: coordinate i of the model comes in place order[i].
class VekMassPropertiesIntegrator {
 public:
  static constexpr int kSize = 11;

  VekMassPropertiesIntegrator(VekSoftwareConfiguration* configuration, const VekSurface& surface, const int* order,
                              const VekMathPoint& mean, bool isSurfacic, bool isAlongV, double reference);

  // To absolute accuracies. The errors are estimates.
  void IntegrateCurve(const VekPCurve& curve, double from, double to, const double* targets, double* results,
                      double* errors) const;
  void IntegrateSegment(const VekSurParam& from, const VekSurParam& to, const double* targets, double* results,
                        double* errors) const;

 private:
  class Across;
  class Along;
  // The place and the speed of a line in the parameter plane.
  using Line = std::function<void(double t, double place[2], double speed[2])>;
  void Integrate(const Line& line, const std::vector<double>& cuts, const double* targets, double* results,
                 double* errors) const;
  void EvalIntegrands(double u, double v, double* values) const;
  double GetDistanceFromMean(const double place[2]) const;
  void GetNoise(double reach, double* noise) const;

  VekSoftwareConfiguration* configuration_;
  const VekSurface& surface_;
  const std::array<int, 3> order_;
  const VekMathPoint mean_;  // in integration order
  const bool isSurfacic_, isAlongV_;
  const double reference_;
  bool isStraight_ = false;  // the inner integrals run along straight lines at constant speed
  bool mayFold_ = false;     // over itself, as offsets do
  std::vector<VekSurLine> lines_;
  // Those that the inner integrals cross: at the same place everywhere, in order, and the others.
  std::vector<double> cuts_;
  std::vector<VekSurLine> slanted_;
};
