#pragma once

#include <memory>
#include <vector>

#include "VekCrvLimits.h"
#include "VekMathBox.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoFactory;
class VekMathCurve;
class VekMathFunctionX;
class VekMathInterval;
class VekMathPoint;
class VekMathVector;
class VekTolerance;

// A place of a curve: an arc, and the value counted from its start. Without a curve the arc is 1 and the value global.
struct VekVirtualCurveParam {
  int Arc;
  double Local;
};

// A curve between limits, seen by its arcs, with the line or circle that it is, its box, and ranges that a search
// leaves out. Borrows the curve and the factory, which may be null.
class VekVirtualCurve : public VekOzmVirtual {
 public:
  VekVirtualCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve);
  ~VekVirtualCurve() override;

  void SetCurve(VekCurve* curve);  // takes its limits; the excluded ranges go
  VekCurve* GetCurve() const { return curve_; }
  void SetLimits(const VekCrvLimits& limits);
  void GetLimits(VekCrvLimits& limits) const;
  void GetLimitPairs(VekVirtualCurveParam& low, VekVirtualCurveParam& high) const { low = low_, high = high_; }
  void GetParamRange(double& low, double& high) const;  // global
  void GetCurveMaxLimits(VekCrvLimits& limits) const;
  void GetParam(double global, VekVirtualCurveParam& param) const;
  double GetGlobalParam(const VekVirtualCurveParam& param) const;
  void GetLimitsFromGlobal(double from, double to, VekCrvLimits& limits) const;

  void EvalPoint(const VekVirtualCurveParam& param, VekMathPoint& point) const;
  void EvalFirstDerivative(const VekVirtualCurveParam& param, VekMathVector& derivative) const;
  void EvalLimitPoints(VekMathPoint& low, VekMathPoint& high) const;
  bool IsSameParam(const VekVirtualCurveParam& a, const VekVirtualCurveParam& b, double tolerance) const;
  bool IsLine() const;
  bool IsCircle() const;

  // The part of an arc that lies within the limits; shrunk to a value where there is none.
  void GetArcLocalRange(int arc, double& from, double& to) const;
  void GetArcCoordinateFunctions(int arc, const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                                 const VekMathFunctionX*& z) const;
  void GetArcBox(int arc, VekMathBox& box) const;
  bool GetBoundingBox(VekMathBox& box);  // false when the limits go beyond the curve's own
  // 0 not found, 1 found, 2 found in two places. A circle may be asked over all of its definition.
  int ProjectPoint(const VekMathPoint& point, VekVirtualCurveParam& param, bool useMaxLimits) const;

  void AddExcludedRange(const VekVirtualCurveParam& a, const VekVirtualCurveParam& b);
  void RemoveExcludedRanges() { excluded_.clear(); }
  // What the excluded ranges leave of a stretch of an arc. -1: all of it, and no intervals; 0: nothing.
  int SplitByExcludedRanges(int arc, double from, double to, std::vector<VekMathInterval>& free) const;

 private:
  const VekTolerance& GetTolerance() const;
  VekCrvParam GetCrvParam(const VekVirtualCurveParam& param) const;

  VekCurve* curve_ = nullptr;
  VekGeoFactory* factory_;
  VekConfigurationRef configuration_;
  std::unique_ptr<VekMathCurve> form_;
  VekVirtualCurveParam low_{1, 0}, high_{1, 0};
  VekMathBox box_;
  bool hasBox_ = false;
  std::vector<VekCrvLimits> excluded_;
};
