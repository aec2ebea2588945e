#pragma once

#include "VekMathAnalyticFunctionXY.h"
#include "VekMathParts.h"

// A grid of pieces, each a function of its local variables x - knotsX[i], y - knotsY[j]; piece (i, j) lies at
// i * ny + j. Copies the arrays and borrows the pieces.
class PELMORA_EXPORT VekMathPiecewiseXY : public VekMathAnalyticFunctionXY {
 public:
  VekMathPiecewiseXY(int nx, int ny, const double* knotsX, const double* knotsY,
                     const VekMathFunctionXY* const* pieces);
  const char* IsA() const override { return "VekMathPiecewiseXY"; }
  bool IsAKindOf(const char* name) const override;
  int IsATypeOf(int kind) const override { return kind == VekMathKindPiecewise; }
  int GetDirectComponents(int n, const VekMathFunctionGeneral** components) const override;
  void Stream(VekMathStream&, const char* label = "") const override;
  int GetNumberOfPiecesX() const { return knotsX_.Size() - 1; }
  int GetNumberOfPiecesY() const { return knotsY_.Size() - 1; }
  const double* GetKnotsX() const { return knotsX_.Data(); }
  const double* GetKnotsY() const { return knotsY_.Data(); }
  const VekMathFunctionXY* GetPiece(int i, int j) const;  // from 0; null outside
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  VekMathFunctionXY* Duplicate() const override;
  VekMathFunctionXY* DeepDuplicateWithTol(const VekTolerance*) const override;
  bool GetBernstein(const VekMathInterval2D&, VekMathBernsteinXY& out) const override;  // inside one piece only
  const VekTolerance& GetTolerance() const override;

 protected:
  // For grids that make their pieces when these are first asked for.
  VekMathPiecewiseXY(int nx, int ny, const double* knotsX, const double* knotsY);
  virtual const VekMathFunctionXY& ProvidePiece(int i, int j) const { return parts_[i * GetNumberOfPiecesY() + j]; }

 private:
  VekMathParts<VekMathFunctionXY> parts_;
  VekMathSmallArray<double, 8> knotsX_, knotsY_;
};
