#pragma once

#include "VekBasicTypes.h"
#include "VekOzmVirtual.h"

class VekMathSystemXY;
class VekMathTransformation1D;
class VekMathTransformation2D;
class VekPCurve;
class VekSurLimits;

// Copies a stretch of a p-curve to another surface. The new p-curve has the same parameters (u, v) there, or their
// image under a map.
//
// The operator makes an exact copy of the same kind if possible, else a curve with mapped control points, else an
// approximation within the tolerance. The result belongs to the factory. Created by CreateCloneAndMovePCurve
// (pelmora/factories/CurveToolsFactories.h).
class PELMORA_EXPORT VekCloneAndMovePCurve : public VekOzmVirtual {
 public:
  virtual void SetMappingSystem(VekMathSystemXY* mapping) = 0;  // (u', v') = (F, G)(u, v); borrowed
  // Maps the parameters of the curve's surface to those of the target. Only the first one set has an effect.
  virtual void SetTransformation2D(const VekMathTransformation2D& transformation) = 0;
  virtual void SetTolerance3D() = 0;    // measures the tolerance of an approximation in space
  virtual void SetSimulation() = 0;     // only finds out whether an exact copy exists, and creates nothing
  virtual void SetExactBoxCheck() = 0;  // compares the curve's own box with the target, even if its surface fits there
  virtual void AllowReparameterisation() = 0;                    // lets an exact copy have other curve parameters
  virtual void SetTargetLimits(const VekSurLimits& limits) = 0;  // the part of the target that may be used

  // Call it once. Returns 1 without a factory or surface, else the result of the approximation, if any, or 0.
  virtual int Run() = 0;
  virtual uchar IsExactImage() const = 0;
  virtual VekPCurve* GetResult() const = 0;  // null when there is none
  // Gives the map from the parameters of the curve to those of an exact copy; false when they are the same.
  virtual bool GetParameterTransformation(VekMathTransformation1D& change) const = 0;
};
