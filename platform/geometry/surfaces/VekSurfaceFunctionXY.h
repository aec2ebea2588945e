#pragma once

#include <cstdint>

#include "VekMathAnalyticFunctionXY.h"
#include "VekSurface.h"

// One coordinate of a surface, evaluated from its definition. Solvers ask for x, y and z one after the other at the
// same place or grid, so each thread remembers the last few jets and the last grid: the second and third coordinate
// cost a look-up.
class VekSurfaceFunctionXY : public VekMathAnalyticFunctionXY {
 public:
  // On one patch, in local values less a start.
  VekSurfaceFunctionXY(const VekSurface& surface, int i, int j, int coordinate, double startU = 0, double startV = 0);
  // On the whole surface, in global values.
  VekSurfaceFunctionXY(const VekSurface& surface, int coordinate);

  const char* IsA() const override { return "VekSurfaceFunctionXY"; }
  bool IsAKindOf(const char* name) const override {
    return SameName(name, "VekSurfaceFunctionXY") || VekMathFunctionXY::IsAKindOf(name);
  }
  void EvalJet(double x, double y, int order, double* jet) const override;
  void EvalJet(const VekMathInterval& x, const VekMathInterval& y, int order, VekMathInterval* jet) const override;
  bool EvalTogether(const VekMathFunctionXY* const xyz[3], double x, double y, int order, double* jet) const override;
  void EvalAllCoordinates(double x, double y, int order, double* jet) const;  // laid out in the same way
  using VekMathFunctionXY::EvalGrid;
  void EvalGrid(int nx, const double* x, int ny, const double* y, int options, double* f, double* fx, double* fy,
                double* fxx, double* fxy, double* fyy) const override;
  VekMathFunctionXY* Duplicate() const override { return new VekSurfaceFunctionXY(*this); }
  const VekTolerance& GetTolerance() const override { return surface_.GetToleranceObject(); }

 private:
  const double* GetCoefficients(double x, double y, int order) const;  // of Taylor; until the next evaluation

  const VekSurface& surface_;
  int i_, j_, coordinate_;
  bool isWhole_;
  double lowU_, lowV_;  // of the patch
};
