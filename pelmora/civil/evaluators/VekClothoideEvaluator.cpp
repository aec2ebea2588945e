/*
 * Evaluates a clothoid by its arc length: points through Fresnel integrals, derivatives in closed
 * form from the tangent angle s^2 / (2 A^2). A_ = 0 stands for the straight line along x, and the
 * formulas have to hold for it too. The curve itself starts at the origin;
 * VekCreateClothoideEvaluator wraps it in a transformation that places it.
 */
#include "VekClothoideEvaluator.h"

#include <cmath>

#include "VekCivilComparison.h"
#include "VekCivilHorizCurveDataImp.h"
#include "VekFresnel.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekMathConstants.h"
#include "VekOzmStream.h"
#include "VekThetaSpiralEvaluator.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// An A that is too small, infinite or NaN makes the line. A_ has to be initialised before
// curvaturePerLength_, which is computed from it: A = 100 gives 0.0001, so at s = 50 the curvature
// is 0.005 and the radius 200.
VekClothoideEvaluator::VekClothoideEvaluator(const Data& data, double A)
    : VekBasis2DCurveEvaluator(data),
      A_(A > data.tolerance->Epsg() && A < VekMathInfinite ? A : 0),
      curvaturePerLength_(A_ > 0 ? 1 / (A_ * A_) : 0) {}

VekClothoideEvaluator::VekClothoideEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                             double A, double start, double end)
    : VekClothoideEvaluator({configuration, &tolerance}, A) {
  SetDomain(start, end, false);
}

long VekClothoideEvaluator::Eval(double s, double xy[2]) const {
  if (!(A_ > 0)) {
    xy[0] = s, xy[1] = 0;
    return S_OK;
  }
  // With u = s / (sqrt(2) A) the tangent angle becomes u^2, so the integrals needed are those of
  // cos u^2 and sin u^2, without a factor of pi/2.
  const double unit = VekSQRT2 * A_;
  const VekFresnel f = VekFresnel::At(s / unit);
  xy[0] = unit * f.c, xy[1] = unit * f.s;
  return S_OK;
}

long VekClothoideEvaluator::ComputeLength(double from, double to, double& length) const {
  if (!(from <= to)) return E_FAIL;
  // The parameter is the arc length, so no integration is needed.
  length = to - from;
  return S_OK;
}

long VekClothoideEvaluator::EvalFirstDerivInt(double s, double xy[2]) const {
  // For A = 100 and s = 100 the angle is 0.5. For the line it is 0 and the tangent (1, 0).
  const double theta = 0.5 * s * s * curvaturePerLength_;
  xy[0] = std::cos(theta), xy[1] = std::sin(theta);
  return S_OK;
}

long VekClothoideEvaluator::EvalSecondDerivInt(double s, double xy[2]) const {
  const double k = s * curvaturePerLength_, theta = 0.5 * s * k;
  xy[0] = -k * std::sin(theta), xy[1] = k * std::cos(theta);
  return S_OK;
}

long VekClothoideEvaluator::EvalThirdDerivInt(double s, double xy[2]) const {
  const double dk = curvaturePerLength_, k = s * dk, theta = 0.5 * s * k;
  // Product rule on k times the normal: the change of curvature acts along the normal, and -k^2
  // along the tangent.
  xy[0] = -std::sin(theta) * dk - std::cos(theta) * k * k;
  xy[1] = std::cos(theta) * dk - std::sin(theta) * k * k;
  return S_OK;
}

long VekClothoideEvaluator::ComputeAngle(double from, double to, double& angle) const {
  // The angle is folded into [0, 2 pi), so from the inflection whole turns drop out beyond about s
  // = 3.54 A.
  return ComputeAngleDefault(from, to, angle);
}

bool VekClothoideEvaluator::CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D*,
                                        const VekMathTransformation2D*, VekOzmOutput* out) const {
  const VekCivilComparison compare{GetTolerance(), "Clothoide", out};
  return compare.Length("LENGTH", A_, static_cast<const VekClothoideEvaluator&>(other).A_);
}

void VekClothoideEvaluator::DumpData(VekOzmOutput& out) const {
  out << " with parameter: " << VekGeoOpDebug::StringFromDouble(A_) << "\n";
}

void VekClothoideEvaluator::StreamData(VekOzmStream& stream) const { stream.WriteDouble(A_); }

VekBasis2DCurveEvaluator* VekClothoideEvaluator::Read(VekOzmStream& stream, int, const Data& data) {
  const double A = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, 1);
  // The sign is dropped, since the constructor would turn a negative A into a line.
  return new VekClothoideEvaluator(data, std::fabs(A));
}

long VekCreateClothoideEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                 const VekMathTransformation2D& placement, double a2, double start, double end,
                                 VekBasis2DCurveEvaluator*& evaluator) {
  // The general spiral takes the curvature at its end in place of a2: end = 50 and a2 = 10000 give
  // 0.005.
  if (VekCivilHorizCurveDataImp::IsThetaSpiralType(configuration, VekCivilCurve_Clothoide, false))
    return VekCreateThetaSpiralEvaluator(tolerance, configuration, VekCivilCurve_Clothoide, placement, end, 0, end / a2,
                                         false, evaluator);
  evaluator = nullptr;
  // Refuses NaN as well as negative values, with evaluator already null. 0 passes and gives a
  // straight line.
  if (!(a2 >= 0)) return E_FAIL;
  evaluator = new VekLinearTransformed2DCurveEvaluator(
      tolerance, configuration, placement,
      new VekClothoideEvaluator(tolerance, configuration, std::sqrt(a2), start, end));
  return S_OK;
}
