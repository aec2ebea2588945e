#pragma once

#include "VekMathSystemXY.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// The equations for the places where a curve, projected on a surface along its normals, meets a line of constant u or
// v. The unknowns are the other parameter of the surface and the parameter of the curve. The functions are borrowed.
class PELMORA_EXPORT VekSystemProjCrvIsopar : public VekMathSystemXY {
 public:
  bool IsOption(int option) const override { return (option & 0x33) == option; }
  double EvalF(double x, double t) const override { return Get(x, t, 0, 0); }
  double EvalG(double x, double t) const override { return Get(x, t, 1, 0); }
  double EvalFirstDerivFX(double x, double t) const override { return Get(x, t, 0, 1); }
  double EvalFirstDerivFY(double x, double t) const override { return Get(x, t, 0, 2); }
  double EvalFirstDerivGX(double x, double t) const override { return Get(x, t, 1, 1); }
  double EvalFirstDerivGY(double x, double t) const override { return Get(x, t, 1, 2); }

 protected:
  VekSystemProjCrvIsopar(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const surface[3],
                         const VekMathFunctionX* const curve[3], int fixed, double value,
                         const VekTolerance& tolerance);

 private:
  double Get(double x, double t, int equation, int index) const;

  const VekMathFunctionXY* surface_[3];
  const VekMathFunctionX* curve_[3];
  const int fixed_;  // 0: u, 1: v
  const double value_;
};

class PELMORA_EXPORT VekSystemProjCrvIsoparU : public VekSystemProjCrvIsopar {
 public:
  VekSystemProjCrvIsoparU(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const surface[3],
                          const VekMathFunctionX* const curve[3], double u, const VekTolerance& tolerance)
      : VekSystemProjCrvIsopar(configuration, surface, curve, 0, u, tolerance) {}
  const char* IsA() const override { return "VekSystemProjCrvIsoparU"; }
};

class PELMORA_EXPORT VekSystemProjCrvIsoparV : public VekSystemProjCrvIsopar {
 public:
  VekSystemProjCrvIsoparV(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const surface[3],
                          const VekMathFunctionX* const curve[3], double v, const VekTolerance& tolerance)
      : VekSystemProjCrvIsopar(configuration, surface, curve, 1, v, tolerance) {}
  const char* IsA() const override { return "VekSystemProjCrvIsoparV"; }
};
