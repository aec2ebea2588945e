#pragma once

#include <source_location>

#include "VekMathPoint2D.h"
#include "pelmora/construction/VekCornerResult.h"

class VekCrvLimits;
class VekCurve;
class VekGeoFactory;
class VekPCurve;
class VekPointOnCurve;
class VekSoftwareConfiguration;
class VekSurface;

// The corners that an operator found, and the current one.
class VekCorners {
 public:
  VekCorners() = default;
  VekCorners(const VekCorners&) = delete;
  VekCorners& operator=(const VekCorners&) = delete;
  ~VekCorners() { Clear(); }

  void Clear();
  void Add(const VekCrvParam& first, const VekCrvParam& second);
  int GetCount() const { return count_; }
  const VekCornerResult* GetFirst() const { return head_; }
  void Begin() { current_ = nullptr; }
  bool Next() { return (current_ = current_ ? current_->GetNext() : head_) != nullptr; }
  VekCornerResult* GetCurrent() const { return current_; }
  // Raises InvalidGetUse without a current corner.
  VekCornerResult& Require(const char* getter, std::source_location position = std::source_location::current()) const;

 private:
  VekCornerResult *head_ = nullptr, *last_ = nullptr, *current_ = nullptr;
  int count_ = 0;
};

// A place of a curve in the parameter plane.
struct VekCornerContact {
  VekCornerContact(const VekPCurve* curve, const VekCrvParam& param);
  VekMathPoint2D GetCentre(double radius, int side) const;

  VekMathPoint2D point;
  VekMathVector2D tangent;
};

// The arc of a corner between its two ends, counter-clockwise.
struct VekCornerArc {
  // The shorter way round. Of two equal halves, the one on the side of the hint: a place, or without one a direction.
  VekCornerArc(const VekMathPoint2D& centre, double radius, const VekMathPoint2D& first, const VekMathPoint2D& second,
               const VekMathPoint2D* hint, const VekMathVector2D& direction, double resolution);
  double GetLength() const { return radius * (end - start); }
  VekPCurve* Create(VekGeoFactory* factory, VekSurface* surface) const;

  VekMathPoint2D centre;
  double radius, start, end;  // angles
  bool isHalfCircle = false;
};

// On which side of a curve a place lies, seen from the point of the curve that is nearest to it.
int VekFindCornerSide(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPCurve* curve,
                      const VekCrvLimits& limits, const VekMathPoint2D& place);
// An arc in space, without its support where its kind is exact. A null arc is a null fault and gives null.
VekCurve* VekConvertCornerCircle(VekGeoFactory* factory, VekPCurve* circle);
