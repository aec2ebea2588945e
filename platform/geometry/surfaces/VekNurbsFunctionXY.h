#pragma once

#include "VekMathPiecewiseXY.h"
#include "VekSurfaceFunctionXY.h"

class VekNurbsSurface;

// One coordinate of a whole NURBS surface of several patches. It is evaluated from the surface itself. Its pieces are
// the functions of the patches, each made when it is first asked for: of a large surface most never are.
class VekNurbsFunctionXY : public VekMathPiecewiseXY {
 public:
  VekNurbsFunctionXY(const VekNurbsSurface& surface, int coordinate);
  void EvalJet(double x, double y, int order, double* jet) const override { whole_.EvalJet(x, y, order, jet); }
  using VekMathPiecewiseXY::EvalJet;
  bool EvalTogether(const VekMathFunctionXY* const xyz[3], double x, double y, int order, double* jet) const override;
  VekMathFunctionXY* Duplicate() const override { return new VekNurbsFunctionXY(*this); }

 protected:
  const VekMathFunctionXY& ProvidePiece(int i, int j) const override;

 private:
  const VekNurbsSurface& surface_;
  const int first_[2];  // patches; later ones may be added before them
  const int coordinate_;
  const VekSurfaceFunctionXY whole_;
};
