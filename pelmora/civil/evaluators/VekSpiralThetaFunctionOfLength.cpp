/*
 * Gives the angle of the tangent along a transition, and its derivatives, from the curvatures at
 * both ends and a law for the passage between them. Each law is written for u = s / length and a
 * change from 0 to 1; the methods scale it by the length and by the signed change from GetChange.
 * ExpandCurvature gives the same curvature as a power series, from which a path can be integrated.
 * A transition no longer than the tolerance yields zero throughout. The type must be one that Find
 * knows, as the methods use its result unchecked; the creating functions see to that.
 */
#include "VekSpiralThetaFunctionOfLength.h"

#include <cmath>

#include "VekMathConstants.h"
#include "VekTolerance.h"

namespace {

// How the curvature passes from 0 to 1 while u does: the law, its integral from 0 and two derivatives. All laws are the
// same read from either end.
struct Law {
  // Each member is the derivative of the one before it. The integral at u = 1 is 1/2 for all five
  // laws, so the total turn does not depend on the law.
  double integral, value, slope, bend;
};

Law Clothoid(double u) { return {u * u / 2, u, 1, 0}; }
Law Bloss(double u) { return {u * u * u * (1 - u / 2), u * u * (3 - 2 * u), 6 * u * (1 - u), 6 - 12 * u}; }
// Squared sines of half the angle replace 1 - cos here and in the next law, which keeps small
// values exact near u = 0.
Law Cosine(double u) {
  const double s = std::sin(VekPI * u), half = std::sin(VekPI * u / 2);
  return {u / 2 - s / Vek2PI, half * half, VekPI / 2 * s, VekPI * VekPI / 2 * std::cos(VekPI * u)};
}
Law Sine(double u) {
  const double s = std::sin(Vek2PI * u), half = std::sin(VekPI * u);
  return {u * u / 2 - half * half / (2 * VekPI * VekPI), u - s / Vek2PI, 2 * half * half, Vek2PI * s};
}
Law Helmert(double u) {
  // Two parabolas that meet at u = 0.5 with integral 1/12, value 1/2 and slope 2 from both sides;
  // only the bend jumps, from 4 to -4. A series is therefore good only on the half in which it was
  // made.
  const double v = 1 - u;
  return u <= 0.5 ? Law{2 * u * u * u / 3, 2 * u * u, 4 * u, 4}
                  : Law{u - 0.5 + 2 * v * v * v / 3, 1 - 2 * v * v, 4 * v, -4};
}

struct Kind {
  VekCivilCurveType type;
  const char* name;
  Law (*law)(double u);
  double frequency;  // of the waves in the law; 0 for a polynomial of degree 3 at most
};
// A new law needs a row here, and its own third derivative in ExpandCurvature if it is a cubic or
// has waves.
constexpr Kind kKinds[] = {{VekCivilCurve_Clothoide, "VekClothoidThetaFunctionOfLength", Clothoid, 0},
                           {VekCivilCurve_Bloss, "VekBlossThetaFunction", Bloss, 0},
                           {VekCivilCurve_Cosinusoidal, "VekCosinusoidalThetaFunction", Cosine, VekPI},
                           {VekCivilCurve_Sinusoidal, "VekSinusoidalThetaFunction", Sine, Vek2PI},
                           {VekCivilCurve_Helmert, "VekHelmertThetaFunction", Helmert, 0}};

const Kind* Find(VekCivilCurveType type) {
  for (const Kind& kind : kKinds)
    if (kind.type == type) return &kind;
  return nullptr;
}

}  // namespace

VekSpiralThetaFunctionOfLength::VekSpiralThetaFunctionOfLength(const VekTolerance& tolerance, VekCivilCurveType type,
                                                               double length, double startCurvature,
                                                               double endCurvature, bool reverse)
    : VekMathBasisFunctionX(tolerance, 0, 1),
      type_(type),
      length_(length),
      start_(startCurvature),
      end_(endCurvature),
      reverse_(reverse) {}

bool VekSpiralThetaFunctionOfLength::IsKnown(VekCivilCurveType type) { return Find(type) != nullptr; }

const char* VekSpiralThetaFunctionOfLength::IsA() const { return Find(type_)->name; }

bool VekSpiralThetaFunctionOfLength::IsAKindOf(const char* name) const {
  return SameName(name, "VekSpiralThetaFunctionOfLength") || SameName(name, IsA()) ||
         VekMathBasisFunctionX::IsAKindOf(name);
}

// Written as a negation so that a length that is not a number counts as none too.
bool VekSpiralThetaFunctionOfLength::IsNone() const { return !(length_ > GetTolerance().Epsg()); }

// Reversal flips the end curvature alone; a decreasing transition then flips the start and the
// change together. From 0 to 0.002 reversed, the change is -0.002, or 0.002 if it is decreasing as
// well.
VekSpiralThetaFunctionOfLength::Change VekSpiralThetaFunctionOfLength::GetChange() const {
  const double end = reverse_ ? -end_ : end_, sign = IsDecreasing() ? -1 : 1;
  return {sign * start_, sign * (end - start_)};
}

double VekSpiralThetaFunctionOfLength::Eval(const double& s) const {
  if (IsNone()) return 0;
  const Change k = GetChange();
  // For a clothoid of length 100 from 0 to 0.002, the angle at s = 50 is 0.002 * 100 * 0.125 =
  // 0.025, and at the end 0.1. The law is not clamped, so s outside the transition continues the
  // formula.
  return k.from * s + k.by * length_ * Find(type_)->law(s / length_).integral;
}

double VekSpiralThetaFunctionOfLength::EvalFirstDeriv(const double& s) const {
  if (IsNone()) return 0;
  const Change k = GetChange();
  return k.from + k.by * Find(type_)->law(s / length_).value;
}

double VekSpiralThetaFunctionOfLength::EvalSecondDeriv(const double& s) const {
  // Each derivative by s instead of u brings one more division by the length.
  return IsNone() ? 0 : GetChange().by / length_ * Find(type_)->law(s / length_).slope;
}

double VekSpiralThetaFunctionOfLength::EvalThirdDeriv(const double& s) const {
  return IsNone() ? 0 : GetChange().by / (length_ * length_) * Find(type_)->law(s / length_).bend;
}

// Fills in the coefficients of t^k for the curvature at s + t * unit. They are cleared first, so
// those beyond the degree of a polynomial law stay zero.
void VekSpiralThetaFunctionOfLength::ExpandCurvature(double s, double unit, int count, double* coefficients) const {
  for (int k = 0; k < count; ++k) coefficients[k] = 0;
  if (IsNone()) return;
  const Kind& kind = *Find(type_);
  const Change change = GetChange();
  const double u = s / length_, step = unit / length_;
  const Law law = kind.law(u);
  // Derivatives times step^k / k!. For the clothoid above with s = 50 and unit 10, step is 0.1 and
  // the coefficients are 0.001 and 0.0002, so t = 1 gives 0.0012, the curvature at 60.
  double series[4] = {law.value, law.slope * step, law.bend * step * step / 2, 0};
  // The third derivative of the Bloss law is -12 everywhere, and -12 / 3! is -2.
  if (kind.type == VekCivilCurve_Bloss) series[3] = -2 * step * step * step;
  for (int k = 0; k < count && k < 4; ++k) coefficients[k] = change.by * series[k];
  // The start curvature is constant and enters the first term only.
  coefficients[0] += change.from;
  if (kind.frequency == 0) return;
  // Each derivative of a wave is that two orders before, times -frequency^2.
  const double turn = kind.frequency * step;
  // Written out because the recurrence cannot supply it: the slope of the sine law holds a
  // constant besides its wave, and that must not be carried on.
  const double third = kind.type == VekCivilCurve_Cosinusoidal ? -VekPI * VekPI * VekPI / 2 * std::sin(VekPI * u)
                                                               : Vek2PI * Vek2PI * std::cos(Vek2PI * u);
  if (count > 3) coefficients[3] = change.by * third * step * step * step / 6;
  // Starts at 4, where the terms two orders back, 2 and 3, are pure wave. The divisor k (k - 1)
  // carries the factorial from k - 2 to k.
  for (int k = 4; k < count; ++k) coefficients[k] = -coefficients[k - 2] * turn * turn / (k * (k - 1));
}

std::unique_ptr<VekSpiralThetaFunctionOfLength> VekCreateThetaFunctionOfLength(const VekTolerance& tolerance,
                                                                               VekCivilCurveType type, double length,
                                                                               double startCurvature,
                                                                               double endCurvature, bool reverse) {
  // An unknown type gives null instead of an object whose methods would find no law.
  if (!VekSpiralThetaFunctionOfLength::IsKnown(type)) return nullptr;
  return std::make_unique<VekSpiralThetaFunctionOfLength>(tolerance, type, length, startCurvature, endCurvature,
                                                          reverse);
}

// The common case of a transition that leaves a straight line: start curvature 0, not reversed.
std::unique_ptr<VekSpiralThetaFunctionOfLength> VekCreateThetaFunctionOfLength(const VekTolerance& tolerance,
                                                                               VekCivilCurveType type, double length,
                                                                               double endCurvature) {
  return VekCreateThetaFunctionOfLength(tolerance, type, length, 0, endCurvature, false);
}
