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

// Computes where a parallel lies, for a distance tool. The blend does all the rest: it marches the places, finds where
// they leave the surface, and makes the pieces.
class PELMORA_EXPORT VekParallelComputer : public VekOzmVirtual {
 public:
  // The place on the surface for each parameter of the curve; blends call only its EvalExplicitPointAndTangent. This
  // object owns it. Null: the places lie straight across the curve, and blends find them themselves.
  virtual VekMathQuickDiscretizeFunctionX* GetExplicitSystem() const { return nullptr; }
};

// For distances that are measured along the surface. It takes the function over. The other arguments, those of
// VekDistanceTool::GetParallelComputer, have no effect.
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
