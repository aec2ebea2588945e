/*
 * Evaluates a hanging cable, y = a cosh(x / a) with its lowest point at x = 0, and finds the
 * coefficient a from two ends and a length. The configuration's level selects the parameter: the
 * length from the lowest point, or Scale * exp(x / a). Points, derivatives, lengths and the domain
 * all depend on that choice and have to change together. A taut cable has coefficient 0 and
 * becomes a line evaluator instead.
 */
#include "Vek2DCatenaryEvaluator.h"

#include <cmath>
#include <cstring>

#include "Vek2DCatenaryLineEvaluator.h"
#include "VekCivilComparison.h"
#include "VekLinearTransformed2DCurveEvaluator.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"

// Takes the configuration rather than an object, because the domain must be computed before there
// is an evaluator.
static bool IsByLengthFor(const VekSoftwareConfiguration* configuration) {
  return GetOzmLevel(configuration, "Vek2DCatenaryEvaluator::Eval") >=
         VekOzmVersionLevel_Civil_Catenary_CartesianParametrization;
}

Vek2DCatenaryEvaluator::Vek2DCatenaryEvaluator(const Data& data, const VekMathPoint2D& start, const VekMathPoint2D& end,
                                               double length, double coefficient)
    : VekBasis2DCurveEvaluator(data), startPoint_(start), endPoint_(end), length_(length), coefficient_(coefficient) {}

Vek2DCatenaryEvaluator::Vek2DCatenaryEvaluator(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                               const VekMathPoint2D& start, const VekMathPoint2D& end, double length,
                                               double coefficient, double from, double to)
    : VekBasis2DCurveEvaluator(configuration, tolerance),
      startPoint_(start),
      endPoint_(end),
      length_(length),
      coefficient_(coefficient) {
  SetDomain(from, to, true);
}

int Vek2DCatenaryEvaluator::IsAKindOf(const char* name) const {
  return (name && std::strcmp(name, "Vek2DCatenaryEvaluator") == 0) || VekBasis2DCurveEvaluator::IsAKindOf(name);
}

bool Vek2DCatenaryEvaluator::IsByLength() const { return IsByLengthFor(GetSoftwareConfiguration()); }

// The formulas divide by the coefficient, so one near zero gives 1 and the evaluation functions
// stop there.
long Vek2DCatenaryEvaluator::GetExtractStatus() const {
  return std::fabs(coefficient_) > GetTolerance().MinLength() ? S_OK : 1;
}

long Vek2DCatenaryEvaluator::Eval(double t, double xy[2]) const {
  if (const long status = GetExtractStatus(); status != S_OK) return status;
  const double a = coefficient_, r = t / GetTolerance().Scale();
  // Both forms reach the same points. With a = 3, the length t = 4 gives x = 3 ln 3 and y = 5, and
  // so does t = 3 * Scale, where r = 3.
  if (IsByLength())
    xy[0] = a * std::asinh(t / a), xy[1] = std::hypot(t, a);
  else
    xy[0] = a * std::log(r), xy[1] = a / 2 * (r + 1 / r);
  return S_OK;
}

long Vek2DCatenaryEvaluator::EvalFirstDerivInt(double t, double xy[2]) const {
  if (const long status = GetExtractStatus(); status != S_OK) return status;
  // By length the tangent has size 1: a = 3 and t = 4 give u = 4/3, w = 5/3 and the tangent (0.6,
  // 0.8).
  const double a = coefficient_, u = t / a, w = std::sqrt(1 + u * u), scale = GetTolerance().Scale();
  if (IsByLength())
    xy[0] = 1 / w, xy[1] = u / w;
  else
    xy[0] = a / t, xy[1] = a / 2 * (1 / scale - scale / (t * t));
  return S_OK;
}

long Vek2DCatenaryEvaluator::EvalSecondDerivInt(double t, double xy[2]) const {
  if (const long status = GetExtractStatus(); status != S_OK) return status;
  // By length the size of this vector is the curvature, which is greatest at the lowest point,
  // where it is 1 / a.
  const double a = coefficient_, u = t / a, square = 1 + u * u, cube = square * std::sqrt(square);
  if (IsByLength())
    xy[0] = -u / (a * cube), xy[1] = 1 / (a * cube);
  else
    xy[0] = -a / (t * t), xy[1] = a * GetTolerance().Scale() / (t * t * t);
  return S_OK;
}

long Vek2DCatenaryEvaluator::EvalThirdDerivInt(double t, double xy[2]) const {
  if (const long status = GetExtractStatus(); status != S_OK) return status;
  // The fifth power of w comes from differentiating its cube once more. At the lowest point the
  // result by length is (-1 / a^2, 0).
  const double a = coefficient_, u = t / a, square = 1 + u * u, fifth = square * square * std::sqrt(square);
  if (IsByLength())
    xy[0] = (2 * u * u - 1) / (a * a * fifth), xy[1] = -3 * u / (a * a * fifth);
  else
    xy[0] = 2 * a / (t * t * t), xy[1] = -3 * a * GetTolerance().Scale() / (t * t * t * t);
  return S_OK;
}

// The length from the lowest point, negative to its left, for the exponential parameter. With a =
// 3, r = 3 gives 4. When the parameter is itself the length, ComputeLength returns without coming
// here.
long Vek2DCatenaryEvaluator::ParamToLength(double t, double& length) const {
  const double r = t / GetTolerance().Scale();
  length = coefficient_ / 2 * (r - 1 / r);
  return S_OK;
}

long Vek2DCatenaryEvaluator::ComputeLength(double from, double to, double& length) const {
  if (IsByLength()) {
    length = to - from;
    return S_OK;
  }
  double start, end;
  // Set first so that a failure below leaves a defined value.
  length = 0;
  if (const long status = ParamToLength(from, start); status != S_OK) return status;
  if (const long status = ParamToLength(to, end); status != S_OK) return status;
  length = end - start;
  return S_OK;
}

long Vek2DCatenaryEvaluator::EvalCurLength(double& length) const {
  double start = 0, end = 0;
  GetDomain(start, end);
  return ComputeLength(start, end, length);
}

namespace {

// (sinh x / x)^2 - 1 as a function of z = x^2, with its slope.
void EvalExcess(double z, double& value, double& slope) {
  // Close to zero the closed form subtracts nearly equal numbers and divides by z, so a series
  // takes over. At z = 0.01 the sum is about 0.003338.
  if (z < 1) {  // the sum of 2 (4z)^k / (2k + 2)!
    value = slope = 0;
    double term = 1.0 / 3;
    // The terms fall so fast that below z = 1 the last one is far smaller than the rounding error.
    for (int k = 1; k < 14; ++k) {
      // The term lacks one factor z, so it serves both: times z for the value, times k for the
      // slope.
      value += term * z, slope += k * term;
      term *= 4 * z / ((2 * k + 3) * (2 * k + 4));
    }
    return;
  }
  const double x = std::sqrt(z), s = std::sinh(x);
  value = s * s / z - 1;
  slope = (s * std::cosh(x) / x - s * s / z) / z;
}

}  // namespace

// The cable's length and the height between its ends give the width of the chord in units of the coefficient: with x
// half of that, (sinh x / x)^2 = (length^2 - height^2) / width^2. One equation for all cables, and only one solution.
int Vek2DCatenaryEvaluator::ComputeCatenaryCoef(const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                                                const VekMathPoint2D& start, const VekMathPoint2D& end, double length,
                                                double& coefficient, double& from, double& to) {
  const VekMathVector2D d = end - start;
  // The width keeps its sign, so the end must lie to the right of the start.
  const double chord = d.Norm(), width = d[0], point = tolerance.Resolution();
  // Refuses ends that coincide and a length that cannot span them, with the resolution as
  // allowance. The negations catch NaN too.
  if (!(chord >= point) || !(chord <= length + point)) return 1;
  // A cable sags by sqrt(3/8 chord (length - chord)) at first.
  if (3 * chord * (length - chord) <= 8 * point * point) {
    // Treated as straight once the sag is within the resolution. The sag and not the surplus
    // length decides: a chord of 10 with a surplus of 0.0001 already sags by about 0.019. The
    // coefficient 0 marks this case for the callers.
    coefficient = from = 0;
    to = length;
    return 0;
  }
  // A slack cable between ends above each other has no catenary. A taut one has already returned,
  // so this test must stay below.
  if (!(width >= point)) return 1;
  // This is (length^2 - height^2) / width^2 - 1, factored to keep its digits when the cable is
  // almost taut. Level ends 4 apart with a length of 5 give 0.5625.
  const double excess = (length - chord) * (length + chord) / (width * width);
  // The start is too large, and the function bends upwards, so Newton's steps come down to the solution.
  const double most = 2 * std::log(4 * std::sqrt(1 + excess)) + 2;
  // The function is at least z / 3, so three times the excess is an upper bound, but a useless one
  // for long cables: an excess of 1e6 would need sinh(1732), which overflows. The logarithmic
  // bound gives about 18.6 there.
  double z = std::min(3 * excess, most * most);
  for (int i = 0; i < 100; ++i) {
    double value, slope;
    EvalExcess(z, value, slope);
    const double step = (value - excess) / slope;
    z -= step;
    // Stops at a relative step near the rounding error. The limit on the loop ends it should
    // rounding keep the steps from shrinking further.
    if (std::fabs(step) <= 1e-15 * z) break;
  }
  // In the example half is about 1.183 and the coefficient about 1.69.
  const double half = std::sqrt(z), a = width / (2 * half);
  // The abscissa midway between the ends, counted from the lowest point. It follows from height =
  // 2a sinh(middle / a) sinh(half) and is 0 for ends of equal height.
  const double middle = a * std::asinh(d[1] / (2 * a * std::sinh(half)));
  coefficient = a;
  from = middle - width / 2, to = middle + width / 2;
  // Turns abscissas into lengths from the lowest point: -2 and 2 become -2.5 and 2.5 in the
  // example, which adds up to the cable's 5. Otherwise they go back as abscissas, and the caller
  // must still convert them.
  if (IsByLengthFor(configuration)) from = a * std::sinh(from / a), to = a * std::sinh(to / a);
  return 0;
}

long Vek2DCatenaryEvaluator::CreateCatenaryEvaluator(const VekTolerance& tolerance,
                                                     VekSoftwareConfiguration* configuration,
                                                     const VekMathPoint2D& start, const VekMathPoint2D& end,
                                                     double length, VekBasis2DCurveEvaluator*& evaluator) {
  evaluator = nullptr;
  double a, from, to;
  if (ComputeCatenaryCoef(tolerance, configuration, start, end, length, a, from, to) != 0) return 1;
  // An exact comparison will do, since the solver assigns the zero itself.
  if (a == 0) {
    evaluator = new Vek2DCatenaryLineEvaluator(tolerance, configuration, start, end, length, from, to);
    return S_OK;
  }
  // Completes the conversion for the exponential parameter, whose values are positive even left of
  // the lowest point.
  if (!IsByLengthFor(configuration)) {
    from = tolerance.Scale() * std::exp(from / a);
    to = tolerance.Scale() * std::exp(to / a);
  }
  auto* const cable = new Vek2DCatenaryEvaluator(tolerance, configuration, start, end, length, a, from, to);
  double first[2];
  // The cable's own coordinates have the lowest point at (0, a). Its first point is therefore
  // evaluated and subtracted, so that the result starts at the origin.
  cable->Eval(from, first);
  const VekMathTransformation2D toOrigin({1, 0, 0, 1}, {-first[0], -first[1]});
  evaluator = new VekLinearTransformed2DCurveEvaluator(tolerance, configuration, toOrigin, cable);
  return S_OK;
}

bool Vek2DCatenaryEvaluator::CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D*,
                                         const VekMathTransformation2D*, VekOzmOutput* out) const {
  // The cast requires that the caller has already matched the kinds. The two transformations play
  // no part here.
  const auto& recorded = static_cast<const Vek2DCatenaryEvaluator&>(other);
  const VekCivilComparison compare{GetTolerance(), "Catenary", out};
  const long status = GetExtractStatus(), recordedStatus = recorded.GetExtractStatus();
  // When either cable cannot be evaluated, the statuses are compared in place of the data.
  if (status != S_OK || recordedStatus != S_OK)
    return compare.Tell("extract status", "status", VekGeoOpDebug::StringFromStatus(static_cast<int>(status)),
                        VekGeoOpDebug::StringFromStatus(static_cast<int>(recordedStatus)));
  // Stops at the first difference, so at most one is told.
  return compare.Place("start", startPoint_, recorded.startPoint_) &&
         compare.Place("end", endPoint_, recorded.endPoint_) && compare.Length("length", length_, recorded.length_) &&
         compare.Length("coef", coefficient_, recorded.coefficient_);
}

void Vek2DCatenaryEvaluator::DumpData(VekOzmOutput& out) const {
  out << "  from: " << VekGeoOpDebug::StringFromMathPoint2D(startPoint_)
      << "\n  to  : " << VekGeoOpDebug::StringFromMathPoint2D(endPoint_)
      << "\n     with length: " << VekGeoOpDebug::StringFromDouble(length_)
      << "\n     and    coef: " << VekGeoOpDebug::StringFromDouble(coefficient_) << "\n";
}

// Read takes the values back in this same order, so the two must change together. The domain is
// not among them.
void Vek2DCatenaryEvaluator::StreamData(VekOzmStream& stream) const {
  stream.WriteVector2D({startPoint_[0], startPoint_[1]});
  stream.WriteVector2D({endPoint_[0], endPoint_[1]});
  stream.WriteDouble(length_);
  stream.WriteDouble(coefficient_);
}

VekBasis2DCurveEvaluator* Vek2DCatenaryEvaluator::Read(VekOzmStream& stream, int, const Data& data) {
  const VekMathPoint2D start = VekGeoQBRScaleManager::ReadPoint2D(data.scaleManager, stream);
  const VekMathPoint2D end = VekGeoQBRScaleManager::ReadPoint2D(data.scaleManager, stream);
  const double length = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, 1);
  const double coefficient = VekGeoQBRScaleManager::ReadDouble(data.scaleManager, stream, 1);
  // The zero stored for a taut cable brings back the line evaluator, as on creation.
  if (coefficient == 0) return new Vek2DCatenaryLineEvaluator(data, start, end, length);
  return new Vek2DCatenaryEvaluator(data, start, end, length, coefficient);
}
