#pragma once

#include "VekMathBasisFunctionXY.h"

enum VekCurvatureType { VekCurvatureGaussian, VekCurvatureMean, VekCurvatureMax, VekCurvatureMin };

// A curvature of a surface as a function of its parameters. Implemented beside the surfaces.
class PELMORA_EXPORT VekPGMSurfaceCurvatureFunction : public VekMathBasisFunctionXY {
 public:
  using VekMathBasisFunctionXY::VekMathBasisFunctionXY;
  virtual void SetType(VekCurvatureType) = 0;
  virtual VekCurvatureType GetType() const = 0;
};
