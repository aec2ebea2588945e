#pragma once

#include "VekGeodesicPath.h"

class VekSphere;

// A geodesic of a sphere: exact, also near the poles. One that meets a pole ends there.
class VekGreatCirclePath : public VekGeodesicPath {
 public:
  static std::unique_ptr<VekGeodesicPath> Make(const VekGeodesicChart& chart, const VekSphere& sphere,
                                               const VekSurParam& start, const VekMathVector& direction, double length,
                                               const Neighbour* neighbour, const VekTolerance& tolerance,
                                               VekSoftwareConfiguration* configuration);
  void GetNodes(VekMathSetOfPointsND& lengths) const override;
  using VekGeodesicPath::Eval;
  void Eval(const double& s, double* f, double* df, double* d2f) const override;
  void Eval(const double& s, double* f) const override { Eval(s, f, nullptr, nullptr); }

 private:
  using VekGeodesicPath::VekGeodesicPath;
  struct Angles {
    double longitude, latitude;  // the longitude goes on over the seam
  };
  Angles At(double angle) const;
  double FindExit(double angle) const;  // the angle at which the limits end it, or that one
  void ToChart(const Angles& angles, double xy[2]) const;

  const VekSphere* sphere_ = nullptr;
  double radius_ = 0;
  // The start and the direction by the axes of the sphere; the latitude of the start may be a pole, the way a meridian.
  VekMathVector from_, along_;
  double startLongitude_ = 0;
  bool isMeridian_ = false;
};
