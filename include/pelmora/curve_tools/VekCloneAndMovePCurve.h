#pragma once

#include "VekBasicTypes.h"
#include "VekOzmVirtual.h"

class VekMathSystemXY;
class VekMathTransformation1D;
class VekMathTransformation2D;
class VekPCurve;
class VekSurLimits;

// Moves a stretch of a p-curve to another surface, by its parameters: a new p-curve there whose (u, v) are those of the
// given one, or their image under a map.
//
// An exact copy of the same kind comes first, then the same control points, then an approximation within the tolerance.
// The result belongs to the factory.
class PELMORA_EXPORT VekCloneAndMovePCurve : public VekOzmVirtual {
 public:
  virtual void SetMappingSystem(VekMathSystemXY* mapping) = 0;  // (u', v') = (F, G)(u, v); borrowed
  // From the parameters of the curve's surface to those of the target. The first one given counts.
  virtual void SetTransformation2D(const VekMathTransformation2D& transformation) = 0;
  virtual void SetTolerance3D() = 0;    // the tolerance of an approximation counts in space
  virtual void SetSimulation() = 0;     // reports whether there is an exact copy, and makes none
  virtual void SetExactBoxCheck() = 0;  // looks at the curve's own box, even where the surface lies inside the target
  virtual void AllowReparameterisation() = 0;                    // of an exact copy
  virtual void SetTargetLimits(const VekSurLimits& limits) = 0;  // the part of the target that may be used

  // Once. 1 without factory or surface, else the code of the approximation, or 0 when none was needed.
  virtual int Run() = 0;
  virtual uchar IsExactImage() const = 0;
  virtual VekPCurve* GetResult() const = 0;  // null when there is none
  // How the parameters of an exact copy follow from those of the curve; false when they are the same.
  virtual bool GetParameterTransformation(VekMathTransformation1D& change) const = 0;
};
