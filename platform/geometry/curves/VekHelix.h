#pragma once

#include "VekCurve.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekMathAxis;
class VekMathLine;

// A helix about the third direction of an axis system, through a start point at angle 0. The parameter is R0 times the
// angle, R0 the radius at the start point; the axial position is linear in it. With a taper, an angle in radians, the
// radius grows by its tangent per unit of axial advance: a conical helix. With pitch 0 callers treat it as an ordinary
// curve.
class PELMORA_EXPORT VekHelix : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3b00003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekHelix"; }
  VekHelix(VekGeoFactory* holder, const VekMathAxis& axis, const VekMathPoint& start, double pitch, double startAngle,
           double endAngle, double taper = 0);

  // From its own frame, taken as it is: foot of the start point on the axis, directions to the start point, a quarter
  // turn on and along the axis.
  VekHelix(VekGeoFactory* holder, const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second,
           const VekMathVector& axis, double radius, double pitch, double taper, double startAngle, double endAngle);

  void GetAxis(VekMathLine& axis) const;  // its origin is level with the start point
  double GetPitch() const { return pitch_; }
  double GetTaper() const { return taper_; }
  double GetAngle(const VekCrvParam& param) const;   // radians, from the start point
  void GetAngles(double& start, double& end) const;  // of the current limits
  // The parameter whose point lies level with a parameter of the axis line. Pitch 0: the low limit.
  void GetParamOnAxis(double axisParam, VekCrvParam& param) const;

  using VekCurve::GetMaxLimits;
  void GetMaxLimits(VekCrvLimits& limits) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;

 private:
  void Define(const VekMathPoint& origin, const VekMathVector& first, const VekMathVector& second,
              const VekMathVector& axis, double radius, double pitch, double taper, double startAngle, double endAngle);
  VekMathPoint origin_;                 // foot of the start point on the axis
  VekMathVector first_, second_, dir_;  // first: towards the start point
  double radius_, pitch_, taper_, startAngle_, endAngle_;
};
