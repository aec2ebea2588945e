#pragma once

#include <optional>

#include "VekCrvLimits.h"
#include "VekMathPlane.h"
#include "VekMathPoint.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoFactory;

// One piece of a chain of bends: a straight segment or an arc. Its curve is made when it is first asked for, and
// belongs to the factory: it outlives this record.
class PELMORA_EXPORT VekBendResult : public VekOzmVirtual {
 public:
  VekBendResult(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);

  void SetLineData(const VekMathPoint& start, const VekMathPoint& end);
  // The plane's origin is the centre; angles count from its first direction towards its second.
  void SetCircleData(double radius, double startAngle, double endAngle, const VekMathPlane& plane);

  bool IsArc() const { return kind_ == Kind::Arc; }
  VekCurve* GetCurve();  // the same one at every call; null while there is no piece
  // The limits of the curve as it was made; empty before GetCurve.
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
