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

// A place of a curve: an arc, and the parameter from its start; without a curve, arc 1 and the global parameter.
struct VekVirtualCurveParam {
  int Arc;
  double Local;
};

// A limited curve for searches that go from arc to arc. It also has its kind (line, circle) and box, and a list of
// ranges that are excluded from the search. Borrows both arguments.
class VekVirtualCurve : public VekOzmVirtual {
 public:
  VekVirtualCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve);
  ~VekVirtualCurve() override;

  void SetCurve(VekCurve* curve);  // takes the limits of the curve; removes the excluded ranges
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

  // Gives the part of an arc that lies within the limits; an empty part has equal ends.
  void GetArcLocalRange(int arc, double& from, double& to) const;
  void GetArcCoordinateFunctions(int arc, const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                                 const VekMathFunctionX*& z) const;
  void GetArcBox(int arc, VekMathBox& box) const;
  bool GetBoundingBox(VekMathBox& box);  // false when the limits exceed those of the curve
  // Returns 0 not found, 1 found, 2 found at two places. `useMaxLimits`: searches a circle within its maximal limits.
  int ProjectPoint(const VekMathPoint& point, VekVirtualCurveParam& param, bool useMaxLimits) const;

  void AddExcludedRange(const VekVirtualCurveParam& a, const VekVirtualCurveParam& b);
  void RemoveExcludedRanges() { excluded_.clear(); }
  // Gives the parts of an arc's stretch that are not excluded. Returns -1, without any, for all of it, 0 for none.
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
