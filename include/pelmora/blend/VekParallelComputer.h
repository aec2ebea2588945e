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

// Computes the position of a parallel for a distance tool. The blend does the rest: it marches along these positions,
// finds where they leave the surface, and creates the pieces.
class PELMORA_EXPORT VekParallelComputer : public VekOzmVirtual {
 public:
  // Returns the function from the curve's parameter to a place on the surface; blends call only its
  // EvalExplicitPointAndTangent. Borrowed. Null: the blend computes places straight across the curve.
  virtual VekMathQuickDiscretizeFunctionX* GetExplicitSystem() const { return nullptr; }
};

// For distances that are measured along the surface. Takes the function over. The other arguments are those of
// VekDistanceTool::GetParallelComputer, and have no effect.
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
