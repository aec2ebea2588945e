/*
 * Gives the fundamental forms, curvatures, principal directions and projections of a surface at
 * one parameter. The work is done by the operator in work_; the methods here choose a bit, or hand
 * over a direction or vector, and copy the fields they need from the returned values. Those values
 * belong to the operator and a later request may overwrite them, so no reference to them is passed
 * on.
 */
#include "pelmora/analysis/VekLocalAnalysis2D.h"

#include "VekFactoryTools.h"
#include "pelmora/factories/AnalysisFactories.h"

VEK_CLASS_RECORD(VekLocalAnalysis2D, VekOzmVirtual)

VekLocalAnalysis2D::VekLocalAnalysis2D(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                       const VekSurParam& param)
    : work_(configuration, surface, param) {}
VekLocalAnalysis2D::VekLocalAnalysis2D(const VekLocalAnalysis2D& other)
    : VekLocalAnalysis2D(other.work_.GetSoftwareConfiguration(), other.work_.GetSurface(), other.work_.GetParam()) {}
VekLocalAnalysis2D::~VekLocalAnalysis2D() = default;

void VekLocalAnalysis2D::GetFirstFundamentalForm(double& E, double& F, double& G) {
  const double* const form = work_.Get(VekLocalAnalysis2DImpl::kFirstForm).firstForm;
  E = form[0], F = form[1], G = form[2];
}

void VekLocalAnalysis2D::GetSecondFundamentalForm(double& L, double& M, double& N) {
  const double* const form = work_.Get(VekLocalAnalysis2DImpl::kSecondForm).secondForm;
  L = form[0], M = form[1], N = form[2];
}

double VekLocalAnalysis2D::GetGaussianCurvature() { return work_.Get(VekLocalAnalysis2DImpl::kGaussian).gaussian; }
double VekLocalAnalysis2D::GetMeanCurvature() { return work_.Get(VekLocalAnalysis2DImpl::kMean).mean; }

void VekLocalAnalysis2D::GetMinMaxCurvature(double& kmin, double& kmax) {
  const double* const curvatures = work_.Get(VekLocalAnalysis2DImpl::kMinMax).minMax;
  kmin = curvatures[0], kmax = curvatures[1];
}

void VekLocalAnalysis2D::GetMinMaxCurvaturesAndDirections(double& kmin, double& kmax, VekMathVector2D& min2D,
                                                          VekMathVector2D& max2D, VekMathVector& min3D,
                                                          VekMathVector& max3D) {
  // Asking for the directions alone is enough: the operator fills minMax in the same step.
  const VekLocalAnalysis2DImpl::Values& values = work_.Get(VekLocalAnalysis2DImpl::kDirections);
  kmin = values.minMax[0], kmax = values.minMax[1];
  min2D.SetCoord(values.directions2D[0][0], values.directions2D[0][1]);
  max2D.SetCoord(values.directions2D[1][0], values.directions2D[1][1]);
  min3D.SetCoord(values.directions3D[0]);
  max3D.SetCoord(values.directions3D[1]);
}

double VekLocalAnalysis2D::GetCurvatureAlongDirection(const double& du, const double& dv) {
  // The direction is not part of the parameter, so this value is worked out at each call, even for
  // the same du and dv.
  return work_.GetAlongDirection(du, dv).alongDirection;
}

int VekLocalAnalysis2D::ProjectVector(const VekMathVector& vector, double& a, double& b) {
  // At a singular place a and b come back as 0 and so does the result. Otherwise the vector equals
  // a * Su + b * Sv plus a part along the normal.
  const VekLocalAnalysis2DImpl::Values& values = work_.GetProjection(vector);
  a = values.projected[0], b = values.projected[1];
  return values.isRegular != 0;
}

// Regularity needs first derivatives alone and sets no request bit, so it adds nothing to later
// runs.
int VekLocalAnalysis2D::IsARegularParam() { return work_.IsARegularParam(); }
void VekLocalAnalysis2D::SetParam(const VekSurParam& param) { work_.SetParam(param); }

VekLocalAnalysis2D* VekCreateLocalAnalysis(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                           const VekSurParam& param) {
  return VekReportMissing(surface) ? nullptr : new VekLocalAnalysis2D(configuration, surface, param);
}

VekLocalAnalysis2D* VekCreateLocalAnalysis(const VekLocalAnalysis2D* other) {
  if (other) return new VekLocalAnalysis2D(*other);
  VekOzmnull();
  return nullptr;
}
