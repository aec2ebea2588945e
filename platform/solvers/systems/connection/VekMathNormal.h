#pragma once

#include "PelmoraExport.h"

class VekMathFunctionXY;
class VekMathVector;
class VekSoftwareConfiguration;
class VekTolerance;

// Unit normal Su x Sv / |Su x Sv| of a parametric surface, with exact derivatives.
//
// The normal always has this orientation; callers multiply it by the side that they need. Where the cross product
// vanishes (the pole of a sphere, the apex of a cone, a collapsed edge) the result is the limit along the straight line
// towards the centre of the domain, with the sign that the normal has just inside, so that it is continuous with its
// neighbours. When no limit exists the operations return false and write null vectors.
//
// A copyable value that borrows the three coordinate functions. Evaluations change no state and allocate nothing.
class PELMORA_EXPORT VekMathNormal {
 public:
  VekMathNormal();
  explicit VekMathNormal(const VekTolerance&, VekSoftwareConfiguration* = nullptr);
  VekMathNormal(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, const VekTolerance&,
                VekSoftwareConfiguration* = nullptr);
  VekMathNormal(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z, double uc,
                double vc, const VekTolerance* = nullptr, VekSoftwareConfiguration* = nullptr);

  void SetEquations(const VekMathFunctionXY* X, const VekMathFunctionXY* Y, const VekMathFunctionXY* Z);
  void SetEquations(const VekMathFunctionXY* const* xyz);
  void SetDomainCenter(double uc, double vc);  // without one, limits are taken towards the parameters (0, 0)
  void SetTolerance(const VekTolerance&);
  void SetSoftwareConfiguration(VekSoftwareConfiguration*);

  // Uses the given derivatives, and evaluates missing ones. Suv and the flag have no effect.
  bool EvalNormal(double* N, double u, double v, const double* Su = nullptr, const double* Sv = nullptr,
                  const double* Suv = nullptr, bool flag = false) const;
  bool EvalNormalAndDeriv(double* N, double* Nu, double* Nv, double u, double v, const double* Su = nullptr,
                          const double* Sv = nullptr, const double* Suu = nullptr, const double* Suv = nullptr,
                          const double* Svv = nullptr) const;
  bool EvalNormalDerivAndSecondDeriv(double* N, double* Nu, double* Nv, double* Nuu, double* Nuv, double* Nvv, double u,
                                     double v) const;

  bool EvalNormal(VekMathVector& N, double u, double v, const VekMathVector* Su = nullptr,
                  const VekMathVector* Sv = nullptr, const VekMathVector* Suv = nullptr, bool flag = false) const;
  bool EvalNormalAndDeriv(VekMathVector& N, VekMathVector& Nu, VekMathVector& Nv, double u, double v,
                          const VekMathVector* Su = nullptr, const VekMathVector* Sv = nullptr,
                          const VekMathVector* Suu = nullptr, const VekMathVector* Suv = nullptr,
                          const VekMathVector* Svv = nullptr) const;
  bool EvalNormalDerivAndSecondDeriv(VekMathVector& N, VekMathVector& Nu, VekMathVector& Nv, VekMathVector& Nuu,
                                     VekMathVector& Nuv, VekMathVector& Nvv, double u, double v) const;

 private:
  bool Limit(double* N, double u, double v) const;
  bool DifferencesInside(const double* N, double u, double v, double* Nu, double* Nv) const;
  bool HasEquations() const;

  const VekMathFunctionXY* xyz_[3] = {nullptr, nullptr, nullptr};
  double centre_[2] = {0, 0};
};
