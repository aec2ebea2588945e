/*
 * Measures how much a surface is stretched against a reference surface at the same parameter
 * values. SetParam keeps the parameter and derives the matching one on the reference, so a new
 * reference has to go through it again. GetDeformation then compares tangent lengths at both
 * places; 1 stands for no change and is also the answer when either surface is missing.
 */
#include "pelmora/analysis/VekLocalComparison2D.h"

#include "VekFactoryTools.h"
#include "VekMathVector.h"
#include "VekSurface.h"
#include "pelmora/factories/AnalysisFactories.h"

VEK_CLASS_RECORD(VekLocalComparison2D, VekOzmVirtual)

VekLocalComparison2D::VekLocalComparison2D(VekSoftwareConfiguration* configuration, const VekSurface* reference,
                                           const VekSurface* surface, const VekSurParam& param)
    : surface_(surface), reference_(reference), configuration_(configuration) {
  SetParam(param);
}

void VekLocalComparison2D::SetParam(const VekSurParam& param) {
  param_ = param;
  if (reference_) reference_->CreateParam(param.GetParamU(), param.GetParamV(), onReference_);
}

void VekLocalComparison2D::SetReferenceSurface(VekSurface* reference) {
  reference_ = VekGivenOrNull(reference);
  SetParam(VekSurParam(param_));
}

double VekLocalComparison2D::GetDeformation() const {
  if (VekIsMissing(surface_, reference_)) return 1;
  VekMathVector au, av, bu, bv;
  surface_->EvalFirstDeriv(param_, au, av);
  reference_->EvalFirstDeriv(onReference_, bu, bv);
  // The lengths are taken along u, along v and along both diagonals. Doubling u on a unit square
  // gives the ratios 2, 1, 1.58 and 1.58, so the mean is about 1.54. A direction whose length on
  // the reference is zero is left out of the mean.
  const double lengths[4][2] = {{au.Norm(), bu.Norm()},
                                {av.Norm(), bv.Norm()},
                                {(au + av).Norm(), (bu + bv).Norm()},
                                {(au - av).Norm(), (bu - bv).Norm()}};
  double sum = 0;
  int count = 0;
  for (const auto& [length, reference] : lengths)
    if (reference > 0) sum += length / reference, ++count;
  return count > 0 ? sum / count : 1;
}

VekLocalComparison2D* VekCreateLocalComparison2D(VekSoftwareConfiguration* configuration, const VekSurface* reference,
                                                 const VekSurface* surface, const VekSurParam& param) {
  return new VekLocalComparison2D(configuration, VekGivenOrNull(reference), VekGivenOrNull(surface), param);
}
