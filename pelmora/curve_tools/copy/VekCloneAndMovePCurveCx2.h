/*
 * Declares the operator that moves a parameter curve onto another surface, with its options and
 * its outcome. The setters only store what Run later reads, so a call after Run does not alter the
 * result. Run fills the result, the change of parameters and the exactness flag, which the getters
 * hand out.
 */
#pragma once

#include <optional>
#include <vector>

#include "VekCrvLimits.h"
#include "VekLocked.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekSurLimits.h"
#include "pelmora/curve_tools/VekCloneAndMovePCurve.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekGeoFactory;
class VekKnotVector;
class VekSurface;

class VekCloneAndMovePCurveCx2 : public VekCloneAndMovePCurve {
 public:
  // Without a factory the result goes to that of the target.
  VekCloneAndMovePCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* curve,
                           const VekCrvLimits& limits, VekSurface* target, double tolerance);

  void SetMappingSystem(VekMathSystemXY* mapping) override { mapping_ = mapping; }
  // Only the first transformation counts; later calls are ignored.
  void SetTransformation2D(const VekMathTransformation2D& transformation) override {
    if (!transformation_) transformation_ = transformation;
  }
  void SetTolerance3D() override { isToleranceInSpace_ = true; }
  void SetSimulation() override { isSimulation_ = true; }
  void SetExactBoxCheck() override { checksBox_ = true; }
  void AllowReparameterisation() override { mayReparametrise_ = true; }
  void SetTargetLimits(const VekSurLimits& limits) override { targetLimits_ = limits; }
  int Run() override;
  uchar IsExactImage() const override { return isExact_; }
  VekPCurve* GetResult() const override { return result_; }
  bool GetParameterTransformation(VekMathTransformation1D& change) const override;

 private:
  bool Clone();
  bool IsInTarget() const;
  bool HasDegenerateArc(const VekKnotVector* knots) const;
  bool Rebuild();
  int Approximate();

  VekConfigurationRef configuration_;
  VekLocked<VekPCurve> curve_;
  VekCrvLimits limits_;
  VekSurface* target_;
  VekGeoFactory* factory_;
  double tolerance_;
  // Borrowed, so it has to live until Run is done. When set, only the approximation is tried.
  VekMathSystemXY* mapping_ = nullptr;
  std::optional<VekMathTransformation2D> transformation_;
  // Without them the target's own limits apply, except that a plane then counts as unbounded.
  std::optional<VekSurLimits> targetLimits_;
  bool isSimulation_ = false, checksBox_ = false, mayReparametrise_ = false, isToleranceInSpace_ = false;

  VekPCurve* result_ = nullptr;
  std::optional<VekMathTransformation1D> change_;  // of an exact copy's parameters
  // True after a successful simulation too, where result_ is null; false for rebuilt or
  // approximated curves.
  bool isExact_ = false;
};
