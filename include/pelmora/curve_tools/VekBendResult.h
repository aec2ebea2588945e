#pragma once

#include <optional>

#include "VekCrvLimits.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoFactory;

// One piece of a chain of bends: a straight segment or an arc. GetCurve creates its curve at the first call. The curve
// belongs to the factory and outlives this object.
class PELMORA_EXPORT VekBendResult : public VekOzmVirtual {
 public:
  VekBendResult(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);

  void SetLineData(const VekMathPoint& start, const VekMathPoint& end);
  // The origin of the plane is the centre. Angles, in radians, run from its first direction towards its second.
  void SetCircleData(double radius, double startAngle, double endAngle, const VekMathPlane& plane);

  bool IsArc() const { return kind_ == Kind::Arc; }
  VekCurve* GetCurve();  // the same curve at every call; null before the data are set
  // The limits of the curve when it was created; empty before GetCurve.
  void GetCurveLimits(VekCrvLimits& limits) const { limits = limits_; }

 private:
  enum class Kind { Empty, Segment, Arc };
  Kind kind_ = Kind::Empty;
  VekMathPoint start_, end_;
  double radius_ = 0, startAngle_ = 0, endAngle_ = 0;
  std::optional<VekMathPlane> plane_;
  VekCrvLimits limits_;
  VekCurve* curve_ = nullptr;
  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
};
