/*
 * Answers questions about a curve at one parameter, such as curvature, torsion and normals, by
 * passing each on to the operator in work_. A getter names the quantity it wants by a bit and
 * takes the matching field from the values that come back. SetParam moves the same object to
 * another place, and what was found at the former one is dropped there.
 */
#include "pelmora/analysis/VekLocalAnalysis1D.h"

#include "VekFactoryTools.h"
#include "pelmora/factories/AnalysisFactories.h"

VEK_CLASS_RECORD(VekLocalAnalysis1D, VekOzmVirtual)

VekLocalAnalysis1D::VekLocalAnalysis1D(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                       const VekCrvParam& param)
    : work_(configuration, curve, param) {}
// The copy starts from the configuration, curve and parameter alone, so it works out its results
// anew.
VekLocalAnalysis1D::VekLocalAnalysis1D(const VekLocalAnalysis1D& other)
    : VekLocalAnalysis1D(other.work_.GetSoftwareConfiguration(), other.work_.GetCurve(), other.work_.GetParam()) {}
VekLocalAnalysis1D::~VekLocalAnalysis1D() = default;

double VekLocalAnalysis1D::GetCurvature() { return work_.Get(VekLocalAnalysis1DImpl::kCurvature).curvature; }
double VekLocalAnalysis1D::GetTorsion() { return work_.Get(VekLocalAnalysis1DImpl::kTorsion).torsion; }
int VekLocalAnalysis1D::IsARegularParam() { return work_.Get(VekLocalAnalysis1DImpl::kRegular).isRegular != 0; }
VekMathVector VekLocalAnalysis1D::GetMainNormal() {
  return VekMathVector(work_.Get(VekLocalAnalysis1DImpl::kMainNormal).mainNormal);
}
VekMathVector VekLocalAnalysis1D::GetBiNormal() {
  return VekMathVector(work_.Get(VekLocalAnalysis1DImpl::kBiNormal).biNormal);
}
void VekLocalAnalysis1D::SetParam(const VekCrvParam& param) { work_.SetParam(param); }

VekLocalAnalysis1D* VekCreateLocalAnalysis(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                           const VekCrvParam& param) {
  return VekReportMissing(curve) ? nullptr : new VekLocalAnalysis1D(configuration, curve, param);
}

VekLocalAnalysis1D* VekCreateLocalAnalysis(const VekLocalAnalysis1D* other) {
  if (other) return new VekLocalAnalysis1D(*other);
  VekOzmnull();
  return nullptr;
}
