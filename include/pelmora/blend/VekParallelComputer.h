#pragma once

#include <memory>

#include "VekMathQuickDiscretizeFunctionX.h"

class VekCrvLimits;
class VekCurve;
class VekGeoFactory;
class VekMathSetOfPointsND;
class VekParallelConnectTool;
class VekSurLimits;
class VekSurface;

// Where a distance tool puts a parallel. The blend does all the rest: it marches the places, finds where they leave the
// surface, and makes the pieces.
class PELMORA_EXPORT VekParallelComputer : public VekOzmVirtual {
 public:
  // The place on the surface for each parameter of the curve; of its operations blends call
  // EvalExplicitPointAndTangent alone. It lives as long as this. Null: the places lie straight across the curve, and
  // blends find them themselves.
  virtual VekMathQuickDiscretizeFunctionX* GetExplicitSystem() const { return nullptr; }
};

// The usual one, for places at a distance that is measured along the surface. It takes the function over; what else it
// is told are the arguments that the distance tool got, which the function may depend on.
class PELMORA_EXPORT VekGeodesicParallelComputer : public VekParallelComputer {
 public:
  VekGeodesicParallelComputer(VekSoftwareConfiguration*, VekGeoFactory*, VekCurve*, VekCrvLimits&, int, unsigned char,
                              VekSurface*, VekSurLimits&, int, unsigned char, VekParallelConnectTool*,
                              VekMathSetOfPointsND*, VekMathQuickDiscretizeFunctionX* function, unsigned char)
      : function_(function) {}
  VekMathQuickDiscretizeFunctionX* GetExplicitSystem() const override { return function_.get(); }

 private:
  const std::unique_ptr<VekMathQuickDiscretizeFunctionX> function_;
};
