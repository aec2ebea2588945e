#pragma once

#include "VekMathSystemXY.h"
#include "VekMathVector.h"

class VekMathFunctionX;
class VekMathFunctionXY;

// Where the projection of a curve C(t) on a surface meets a curve P(s) = (u(s), v(s)) of its parameters: C(t) lies on
// the normal of the surface at P(s). The unknowns are (t, s). The functions are borrowed.
class VekSystemProjCrvPCrv : public VekMathSystemXY {
 public:
  VekSystemProjCrvPCrv(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const surface[3],
                       const VekMathFunctionX* const curve[3], const VekMathFunctionX* const image[2],
                       const VekTolerance& tolerance);

  const char* IsA() const override { return "VekSystemProjCrvPCrv"; }
  bool IsOption(int option) const override { return (option & 0x33) == option; }
  double EvalF(double t, double s) const override { return Get(t, s, 0, 0); }
  double EvalG(double t, double s) const override { return Get(t, s, 1, 0); }
  double EvalFirstDerivFX(double t, double s) const override { return Get(t, s, 0, 1); }
  double EvalFirstDerivFY(double t, double s) const override { return Get(t, s, 0, 2); }
  double EvalFirstDerivGX(double t, double s) const override { return Get(t, s, 1, 1); }
  double EvalFirstDerivGY(double t, double s) const override { return Get(t, s, 1, 2); }

 protected:
  struct Place {
    VekMathVector gap, tangent;  // from the curve to the surface; of the curve
    VekMathVector s[5];          // derivatives by u, v, uu, uv, vv
    double along[2];             // of the image, in u and v
  };
  Place EvalPlace(double t, double s) const;
  // Equation 0 or 1 with its derivatives by t and s.
  virtual void Compute(const Place& at, int equation, double out[3]) const;

 private:
  double Get(double t, double s, int equation, int index) const {
    double out[3];
    Compute(EvalPlace(t, s), equation, out);
    return out[index];
  }

  const VekMathFunctionXY* surface_[3];
  const VekMathFunctionX* curve_[3];
  const VekMathFunctionX* image_[2];
};

// The same along a direction: both points lie on one line that runs along it.
class VekSystemProjDirCrvPCrv : public VekSystemProjCrvPCrv {
 public:
  VekSystemProjDirCrvPCrv(VekSoftwareConfiguration* configuration, const VekMathFunctionXY* const surface[3],
                          const VekMathFunctionX* const curve[3], const VekMathFunctionX* const image[2],
                          const VekMathVector& direction, const VekTolerance& tolerance);
  const char* IsA() const override { return "VekSystemProjDirCrvPCrv"; }

 protected:
  void Compute(const Place& at, int equation, double out[3]) const override;

 private:
  VekMathVector across_[2];
};

// Two unit vectors orthogonal to a direction and to each other.
void VekBuildDirectionFrame(const VekMathVector& direction, VekMathVector across[2]);
