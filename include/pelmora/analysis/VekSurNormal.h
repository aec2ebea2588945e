#pragma once

#include "VekOzmOperator.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekSurface;

// Computes the unit normal of a surface and its derivatives, even where the usual formula fails: at poles, and on and
// near borders that have shrunk to a point. There it gives the limit from inside the surface.
//
// Vectors are three doubles. The optional arguments are derivatives of the surface that the caller already knows; they
// can only save time. An evaluation returns false, with null vectors, where the surface has no normal, and
// raises VekMathInputError at a singular place in the very middle of the limits, which has no inside. One thread at a
// time. Created by VekCreateVekSurNormal (pelmora/factories/AnalysisFactories.h).
class PELMORA_EXPORT VekSurNormal : public VekOzmOperator {
 public:
  VekSurNormal(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface);

  void SetSurface(const VekSurface* surface);
  void SetTolerance(double) {}                // no effect
  int Run() override { return lastResult_; }  // whether the last evaluation found a normal

  bool EvalNormal(double normal[3], double u, double v, const double* Su = nullptr, const double* Sv = nullptr);
  bool EvalUpToFirstDeriv(double normal[3], double normalU[3], double normalV[3], double u, double v,
                          const double* Su = nullptr, const double* Sv = nullptr, const double* Suu = nullptr,
                          const double* Suv = nullptr, const double* Svv = nullptr);
  bool EvalUpToSecondDeriv(double normal[3], double normalU[3], double normalV[3], double normalUU[3],
                           double normalUV[3], double normalVV[3], double u, double v, const double* Su = nullptr,
                           const double* Sv = nullptr, const double* Suu = nullptr, const double* Suv = nullptr,
                           const double* Svv = nullptr, const double* Suuu = nullptr, const double* Suuv = nullptr,
                           const double* Suvv = nullptr, const double* Svvv = nullptr);

 private:
  // `rows` has room for the normal and its derivatives up to the order: 1, 3 or 6 vectors, which are set to null first.
  bool Evaluate(double u, double v, int order, double* const rows[]);

  const VekSurface* surface_ = nullptr;
  int lastResult_ = 0;
  VekConfigurationRef configuration_;
};
