#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathVector.h"
#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekEdgeCurve;
class VekMathDirection;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSurface;

// Finds the points where an edge of a face crosses the reflect lines of its surface, in parallel light. Points are
// reported between two given points of the edge, in the order from the first to the second; none along a line.
class PELMORA_EXPORT VekReflectCurveInit : public VekOzmOperator {
 public:
  // The angle between normal and light, in radians.
  VekReflectCurveInit(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekEdgeCurve* edgeCurve,
                      VekPointOnEdgeCurve* firstPoint, VekPointOnEdgeCurve* lastPoint, VekSurface* surface,
                      const VekMathDirection& direction, double angle);

  int Run() override;  // 0, also when the edge curve has no curve on the surface: there are no points then
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  int GetNumberOfPoints() const { return static_cast<int>(params_.size()); }
  void BeginningPoint() { current_ = -1; }
  uchar NextPoint();
  // Returns the same point of the factory at each call; null without a current one.
  VekPointOnEdgeCurve* GetPointOnEdgeCurve();

 private:
  const VekConfigurationRef configuration_;
  VekEdgeCurve* const edgeCurve_;
  VekPointOnEdgeCurve* const ends_[2];
  VekSurface* const surface_;
  const VekMathVector direction_;
  const double angle_;
  VekPCurve* curve_ = nullptr;
  std::vector<VekCrvParam> params_;  // on the curve
  std::vector<VekPointOnEdgeCurve*> points_;
  int current_ = -1;
};
