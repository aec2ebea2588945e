/*
 * Measures a curve between two parameters: its length, the place at a given length, and its
 * moments about an origin. A recorded query stores its arguments in query_, starts a run in which
 * RunOperator computes the answer into result_, and copies it out before another query replaces
 * it. Curves with a mathematical form get their length from speed times span, while others go to
 * an integrator that is built on first need and given the current settings. Lengths are negative
 * when the second parameter is the smaller one. The rough length and the test against a given
 * length work without a run.
 */
#include "pelmora/mass/VekMassProperties1D.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>

#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekLeavesStart.h"
#include "VekMassPropertiesIntegratorOnCurve.h"
#include "VekMathCurve.h"
#include "VekOzmContainer.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRequireFinite.h"

namespace {

constexpr int kManyArcs = 16;  // curves of more arcs are integrated in mode 2 from the start

// The environment is read on the first call alone, so a later change of the variable has no effect
// in the running process.
bool IsPrecisionFixed() {
  static const bool isFixed = std::getenv("MASS_PROP_FIXED") != nullptr;
  return isFixed;
}

// Without debug support the variable is not even looked at. The answer of the first call is kept
// here too.
bool IsMathIntegrationForced() {
  static const bool isForced = VekOzmDebugAvailable() && std::getenv("VekOzmUseVekMathIntegration") != nullptr;
  return isForced;
}

}  // namespace

// Without a given curve there is no factory to ask for a resolution, so Init leaves the precision
// at its initial value. Init also takes the reference on the configuration that the destructor
// releases.
VekMassProperties1D::VekMassProperties1D(VekSoftwareConfiguration* configuration, const VekCurve* curve)
    : VekDynMassProperties1D(VekIsGiven(curve) ? curve->GetFactory() : nullptr),
      curve_(VekGivenOrNull(curve)),
      configuration_(configuration) {
  Init();
}

// The copy takes a reference of its own, because each destructor releases one. The integrator, the
// query and the result are not taken over: GetIntegrator builds a new integrator when the copy
// first needs it.
VekMassProperties1D::VekMassProperties1D(const VekMassProperties1D& other)
    : VekDynMassProperties1D(other.GetFactory()), curve_(other.curve_), configuration_(other.configuration_) {
  CopySettings(other);
  if (configuration_) VekSoftwareConfigurationAddRef(&configuration_, this);
}

VekMassProperties1D& VekMassProperties1D::operator=(const VekMassProperties1D& other) {
  if (this == &other) return *this;
  // The integrator is built on the old curve and configuration, so it has to go before they are
  // replaced.
  integrator_.reset();
  curve_ = other.curve_;
  VekSoftwareConfiguration* configuration = other.configuration_;
  // The new reference is taken before the old one is given back, so the count does not dip in
  // between when both operators share one configuration.
  if (configuration) VekSoftwareConfigurationAddRef(&configuration, this);
  if (configuration_) VekSoftwareConfigurationRelease(configuration_, this);
  configuration_ = configuration;
  DefineFactory(other.GetFactory());
  CopySettings(other);
  return *this;
}

// Derived values are copied as they stand and not worked out again, so an integration precision
// tightened by SetEstimateInit survives the copy.
void VekMassProperties1D::CopySettings(const VekMassProperties1D& other) {
  std::copy_n(other.origin_, 3, origin_);
  estimateInit_ = other.estimateInit_;
  precision_ = other.precision_, integrationPrecision_ = other.integrationPrecision_;
  relativePrecision_ = other.relativePrecision_;
  integrationRelativePrecision_ = other.integrationRelativePrecision_;
  integrationMode_ = other.integrationMode_;
  usesMathIntegration_ = other.usesMathIntegration_, isC1Modeler_ = other.isC1Modeler_;
}

void VekMassProperties1D::Init() {
  if (configuration_) VekSoftwareConfigurationAddRef(&configuration_, this);
  if (curve_) {
    // A curve of 16 arcs keeps the initial mode, one of 17 starts in mode 2.
    if (curve_->GetNumberOfArcs() > kManyArcs) integrationMode_ = 2;
    if (const VekGeoFactory* factory = GetFactory()) {
      precision_ = factory->GetResolution();
      isC1Modeler_ = VekOzmC1ModelerIsActive(factory) != 0;
    } else {
      VekOzmnull();
    }
  }
  // This has to follow the reading of the resolution: a resolution of 0.001 gives the integration
  // 0.0005.
  integrationPrecision_ = 0.5 * precision_;
  usesMathIntegration_ = IsMathIntegrationForced() || GetOzmLevel(configuration_, "VekMassProperties1D::Init") >=
                                                          VekOzmVersionLevel_MathIntegrationInMassProperties1D;
  estimateInit_ = usesMathIntegration_;
}

VEK_CLASS_RECORD(VekMassProperties1D, VekDynMassProperties1D)

// --- Settings

void VekMassProperties1D::SetPrecision(double precision) {
  // With the environment switch on, -1 is a request for mode 2 and not a precision, so both
  // precisions keep their values.
  if (precision == -1 && IsPrecisionFixed()) {
    integrationMode_ = 2;
    return;
  }
  precision_ = precision;
  integrationPrecision_ = 0.5 * precision;
}

void VekMassProperties1D::SetRelativePrecision(double precision) {
  relativePrecision_ = precision;
  integrationRelativePrecision_ = 0.5 * precision;
}

// A set flag makes the integration ten times finer: a precision of 0.001 gives 0.00005 instead of
// 0.0005. SetPrecision applies the factor 0.5 whatever the flag is, so the later of the two calls
// decides.
void VekMassProperties1D::SetEstimateInit(const unsigned char& flag) {
  estimateInit_ = flag;
  integrationPrecision_ = (flag ? 0.05 : 0.5) * precision_;
}

void VekMassProperties1D::SetOrigin(const VekMathPoint& origin) { origin.GetCoord(origin_); }

void VekMassProperties1D::SetQuery(Queries query, const VekCrvParam* first, const VekCrvParam* second,
                                   const double* length, const int* mask) {
  // A null argument leaves its field as it was, so values of an earlier query may remain in fields
  // that the new kind does not use.
  query_.kind = query;
  if (first) query_.first = *first;
  if (second) query_.second = *second;
  if (length) query_.length = *length;
  if (mask) query_.mask = *mask;
}

// --- Queries. Each is a run of its own, so that it can be recorded

void VekMassProperties1D::RunQuery(Queries kind, const VekCrvParam* first, const VekCrvParam* second,
                                   const double* length, int mask) const {
  // The measures are const for their callers, yet a run has to store its query and its result in
  // the object. Two runs on one object at the same time would therefore mix up their values.
  VekMassProperties1D& self = const_cast<VekMassProperties1D&>(*this);
  self.SetQuery(kind, first, second, length, &mask);
  self.Run();
}

// The sign of the length gives the direction: a negative one leads from the start towards lower
// parameters.
VekCrvParam VekMassProperties1D::GetParamFromLength(const VekCrvParam& start, const double& length) {
  RunQuery(QueryParamFromLength, &start, nullptr, &length, 0);
  return result_.param;
}

double VekMassProperties1D::GetLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const {
  RunQuery(QueryLengthFromParams, &first, &second, nullptr, 0);
  return result_.length;
}

double VekMassProperties1D::GetLength() const {
  RunQuery(QueryLength, nullptr, nullptr, nullptr, 0);
  return result_.length;
}

// The pointers that are not null make up the mask: 1 for the length, 2 for the first moments, 4
// for the second ones. First moments ask for 3, which includes the length. So first and second
// moments without a length pointer give 3 | 4 = 7.
unsigned char VekMassProperties1D::GetMassPropertiesNotNormalized(const VekCrvParam& first, const VekCrvParam& second,
                                                                  double* length, double firstMoments[4],
                                                                  double secondMoments[6]) const {
  RunQuery(QueryMassProperties, &first, &second, nullptr,
           (firstMoments ? 3
            : length     ? 1
                         : 0) |
               (secondMoments ? 4 : 0));
  if (length) *length = result_.length;
  if (firstMoments) std::copy_n(result_.firstMoments, 4, firstMoments);
  if (secondMoments) std::copy_n(result_.secondMoments, 6, secondMoments);
  return 1;
}

// The centre is made of the first three moments divided by the fourth, the integral of 1 along the
// curve, which is the length. The matrix holds plain integrals of products of two coordinates, so
// its diagonal has squares of one coordinate and not the sums of two squares of an inertia tensor.
unsigned char VekMassProperties1D::GetMassProperties(const VekCrvParam& first, const VekCrvParam& second,
                                                     double* length, VekMathPoint* centre,
                                                     VekMath3x3Matrix* inertia) const {
  double m[4], s[6];
  GetMassPropertiesNotNormalized(first, second, length, centre ? m : nullptr, inertia ? s : nullptr);
  if (centre && m[3] > 0) centre->SetCoord(m[0] / m[3], m[1] / m[3], m[2] / m[3]);
  if (inertia) {
    // The six values come in the order xx, yy, zz, yz, xz, xy. The matrix is symmetric, so each
    // mixed one is used twice: s[5], the xy value, fills rows[1] and rows[3].
    const double rows[9] = {s[0], s[5], s[4], s[5], s[1], s[3], s[4], s[3], s[2]};
    *inertia = VekMath3x3Matrix(rows);
  }
  return 1;
}

VekMathPoint VekMassProperties1D::GetCenterOfGravity(const VekCrvParam& first, const VekCrvParam& second) {
  VekMathPoint centre;
  GetMassProperties(first, second, nullptr, &centre, nullptr);
  return centre;
}

VekMath3x3Matrix VekMassProperties1D::GetInertiaMatrix(const VekCrvParam& first, const VekCrvParam& second) {
  VekMath3x3Matrix inertia;
  GetMassProperties(first, second, nullptr, nullptr, &inertia);
  return inertia;
}

// Parameters are checked for being finite first, because a NaN would count as different in
// AreIdentical and go on into the integration. The answer is 0 for a known query and 1 for an
// unknown one, which leaves result_ unchanged.
int VekMassProperties1D::RunOperator() {
  switch (query_.kind) {
    case QueryParamFromLength:
      VekRequireFinite(*this, "VekCrvParam", query_.first, query_.length);
      ComputeParamFromLength(query_.first, query_.length, result_.param);
      return 0;
    case QueryLengthFromParams:
      VekRequireFinite(*this, "VekCrvParam", query_.first, query_.second);
      result_.length = ComputeLengthFromParams(query_.first, query_.second);
      return 0;
    case QueryLength:
      if (!curve_) VekOzmnull();
      // Without a curve the length is 0 and the run still ends with 0.
      result_.length = curve_ ? ComputeLengthFromParams(curve_->GetStartLimit(), curve_->GetEndLimit()) : 0;
      return 0;
    case QueryMassProperties:
      VekRequireFinite(*this, "VekCrvParam", query_.first, query_.second);
      ComputeMassProperties();
      return 0;
    default:
      VekOzmOutput::GetOut() << "ERROR: unknown query (" << static_cast<int>(query_.kind)
                             << "). ::Run() should not be called explicitly on this operator. Use methods defined in "
                                "VekDynMassProperties1D instead.\n";
      return 1;
  }
}

// --- Lengths

VekMassPropertiesIntegratorOnCurve* VekMassProperties1D::GetIntegrator() const {
  if (VekReportIf(!curve_)) return nullptr;
  if (!integrator_)
    integrator_ = std::make_unique<VekMassPropertiesIntegratorOnCurve>(configuration_, curve_, precision_);
  // The settings are handed over on each call, so setters used after the integrator was built
  // still take effect. This also puts back the absolute precision that IntegrateLength changed for
  // a single measure.
  integrator_->SetAbsolutePrecision(integrationPrecision_);
  integrator_->SetRelativePrecision(integrationRelativePrecision_);
  integrator_->SetOrigin(origin_);
  integrator_->SetC1Modeler(isC1Modeler_);
  integrator_->SetIntegrationMode(integrationMode_);
  return integrator_.get();
}

double VekMassProperties1D::GetSpeed(double t) const { return curve_->EvalFirstDeriv(curve_->CreateParam(t)).Norm(); }

// The gap allowed grows with the parameters, as their rounding errors do. The scale keeps it from
// vanishing when both are near 0.
bool VekMassProperties1D::AreIdentical(double t1, double t2) const {
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  return std::fabs(t1 - t2) <
         (std::max(std::fabs(t1), std::fabs(t2)) + tolerance.Scale()) * tolerance.RelativeEpsilon();
}

// Returns 0 and leaves the length unset when the curve has to be integrated, so callers must test
// the answer before they use it. A speed of 2 from parameter 5 to 3 gives -4.
unsigned char VekMassProperties1D::GetLengthFromParamsCanonical(const VekCrvParam& first, const VekCrvParam& second,
                                                                double& length) const {
  if (VekReportIf(!curve_)) return 0;
  if (!curve_->HasMathCurve()) return 0;  // lines and circles alone have one, and run at constant speed
  length = curve_->EvalFirstDeriv(first).Norm() * (second - first);
  return 1;
}

double VekMassProperties1D::ComputeLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const {
  if (VekReportIf(!curve_)) return 0;
  const double t1 = first.GetParam(), t2 = second.GetParam();
  if (AreIdentical(t1, t2)) return 0;
  double length;
  if (GetLengthFromParamsCanonical(first, second, length)) return length;
  length = IntegrateLength(t1, t2, integrationPrecision_);
  // A result below ten times the tolerance has a large relative error, so it is asked for again at
  // a tenth of it. With a tolerance of 0.0005, a length of 0.003 is below 0.005 and is measured
  // again with 0.00005.
  if (usesMathIntegration_ && std::fabs(length) < 10 * integrationPrecision_)
    length = IntegrateLength(t1, t2, 0.1 * integrationPrecision_);
  return length;
}

// The precision has to be set after GetIntegrator, which puts back the usual one each time. In the
// other order the caller's value would be lost.
double VekMassProperties1D::IntegrateLength(double from, double to, double precision) const {
  VekMassPropertiesIntegratorOnCurve* integrator = GetIntegrator();
  if (!integrator) return 0;
  integrator->SetAbsolutePrecision(precision);
  return integrator->ComputeLength(from, to);
}

void VekMassProperties1D::ComputeMassProperties() const {
  VekMassPropertiesIntegratorOnCurve* integrator = GetIntegrator();
  if (!integrator) return;
  const double t1 = query_.first.GetParam(), t2 = query_.second.GetParam();
  // The integrals run upwards and get their sign afterwards: from 5 to 2 becomes 2 to 5 with sign
  // -1. The length and the moments thus ask for the same interval, and the integrator can use its
  // length again.
  const double low = std::min(t1, t2), high = std::max(t1, t2), sign = t1 > t2 ? -1 : 1;
  if (query_.mask & 1) result_.length = sign * integrator->ComputeLength(low, high);
  // Parts outside the mask keep their former values in result_, so callers may read just what they
  // asked for.
  if (!(query_.mask & 6)) return;
  const double* moments = integrator->ComputeMoments(low, high);
  for (int i = 0; i < 4 && query_.mask & 2; ++i) result_.firstMoments[i] = sign * moments[i];
  for (int i = 0; i < 6 && query_.mask & 4; ++i) result_.secondMoments[i] = sign * moments[4 + i];
}

// Measures polygons through 3, 5, 9, 17 and at most 33 points of the curve. Chords cut off the
// bends, so the result tends to be a little short.
double VekMassProperties1D::GetRoughLengthFromParams(const VekCrvParam& first, const VekCrvParam& second) const {
  if (VekReportIf(!curve_)) return 0;
  double length;
  if (GetLengthFromParamsCanonical(first, second, length)) return length;
  const double span = second - first, sign = span < 0 ? -1 : 1;
  constexpr int n = 32;
  VekMathPoint points[n + 1];
  VekMathVector atFirst, atSecond;
  const auto evaluate = [&](int k) {
    VekCrvParam param;
    param.SetParam(static_cast<double>(k) / n, first, second);
    points[k] = curve_->EvalPoint(param);
  };
  curve_->Eval(first, VekCrvEvalCommand::EvalUpToFirstDerivative, &points[0], &atFirst);
  curve_->Eval(second, VekCrvEvalCommand::EvalUpToFirstDerivative, &points[n], &atSecond);
  evaluate(n / 2);
  const double chord = points[0].DistanceTo(points[n]);
  double sum = points[0].DistanceTo(points[n / 2]) + points[n / 2].DistanceTo(points[n]);
  // Straight, and at the same speed at both ends: nothing to refine.
  if (std::fabs(chord - sum) <= 0.02 * chord && std::fabs(sum - atFirst.Norm() * std::fabs(span)) <= 0.01 * chord &&
      std::fabs(sum - atSecond.Norm() * std::fabs(span)) <= 0.01 * chord)
    return sign * sum;
  // Each pass adds the points halfway between the known ones: step 8 adds 8 and 24, step 4 adds 4,
  // 12, 20 and 28. The earlier points are used again.
  for (int step = n / 4; step >= 1; step /= 2) {
    double finer = 0;
    for (int k = step; k < n; k += 2 * step) {
      evaluate(k);
      finer += points[k].DistanceTo(points[k + step]) + points[k - step].DistanceTo(points[k]);
    }
    const bool isSettled = std::fabs(finer - sum) <= 0.02 * finer;
    sum = finer;
    if (isSettled) break;
  }
  return sign * sum;
}

// Tells whether the stretch between the parameters is no longer than the given length. The cheap
// tests come first, and the integral is left for cases they cannot decide.
int VekMassProperties1D::IdenticalParams(const VekCrvParam& first, const VekCrvParam& second, double length) const {
  if (VekReportIf(!curve_)) return 0;
  const double t1 = first.GetParam(), t2 = second.GetParam();
  if (AreIdentical(t1, t2)) return 1;
  double measured;
  if (GetLengthFromParamsCanonical(first, second, measured)) return length >= std::fabs(measured);
  // The rough length is tried in this range alone: for a precision of 0.001, from 1e-10 to 0.1.
  if (length >= precision_ * 1e-7 && length <= precision_ * 100) {
    const double rough = std::fabs(GetRoughLengthFromParams(first, second));
    const bool isClose = rough > length / 15 && rough < 15 * length;
    // A rough length within a factor of 15 goes straight to the integral if the curve has a
    // cutting. For a length of 0.01 that means between about 0.00067 and 0.15. Otherwise the rough
    // length may decide, unless it lies within 5 percent of the given one.
    if (!isClose || GetIntegrator()->GetCutting(t1, t2).params.empty()) {
      if (rough <= 0.95 * length)
        return !VekLeavesStart(length, [&](double share) {  // a curve that comes back may seem short
          VekCrvParam between;
          between.SetParam(share, first, second);
          return curve_->EvalPoint(between);
        });
      if (rough >= 1.05 * length) return 0;
    }
  }
  // The finer tolerance matters because a small error could tip the comparison.
  return length >= std::fabs(IntegrateLength(t1, t2, 0.1 * integrationPrecision_));
}
