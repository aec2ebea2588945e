#pragma once

#include <memory>

#include "VekLocked.h"
#include "VekOzmVirtual.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekPCurve;
class VekSurface;
class VekTolerance;

// The base class for smoothing the end of a blend where it meets the boundaries of its two supports. It only holds the
// data; a separate library does the smoothing.
class PELMORA_EXPORT VekConnectSmooth : public VekOzmVirtual {
 public:
  VekConnectSmooth(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);  // null factory: scale 1
  ~VekConnectSmooth() override;
  VekConnectSmooth(const VekConnectSmooth& other);  // for Clone: has functions and points of its own
  VekConnectSmooth& operator=(const VekConnectSmooth&) = delete;

  virtual int Run() = 0;  // 0 when the end was smoothed; GetPlaneDirEquations then has a result
  // Sets the supports, with the sides on which the blend lies, a boundary curve on each, two functions for the
  // smoothing, and its points. The points are copied; all else is borrowed. Further calls have no effect.
  virtual void SetData(VekSurface* surface1, const int& side1, VekSurface* surface2, const int& side2,
                       const VekMathFunctionX* function1, VekPCurve* curve1, VekPCurve* curve2,
                       const VekMathFunctionX* function2, const VekMathSetOfPointsND* points);
  virtual void SetTolerance(double first, double second) { tolerances_[0] = first, tolerances_[1] = second; }
  // Gives the direction of the plane at the end, as functions that this object owns; null before a run.
  virtual void GetPlaneDirEquations(const VekMathFunctionX*& x, const VekMathFunctionX*& y, const VekMathFunctionX*& z);
  virtual VekConnectSmooth* Clone() { return nullptr; }

 protected:
  VekGeoFactory* const factory_;
  VekConfigurationRef configuration_;
  const VekTolerance& tolerance_;
  double tolerances_[2];
  bool hasData_ = false;
  VekSurface* surfaces_[2] = {nullptr, nullptr};
  int sides_[2] = {0, 0};
  VekLocked<VekPCurve> curves_[2];
  const VekMathFunctionX* curveFunctions_[2][2] = {};  // u and v of each curve
  const VekMathFunctionX* functions_[2] = {nullptr, nullptr};
  std::unique_ptr<VekMathSetOfPointsND> points_;
  int lastPoint_ = -1;
  std::unique_ptr<const VekMathFunctionX> planeDirection_[3];
};
