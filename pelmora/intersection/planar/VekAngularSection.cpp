/*
 * Evaluates quotients of waves by quotient rule and finds the angles where they meet a bound, turn
 * back or have a pole.
 */
#include "VekAngularSection.h"

#include <cmath>

#include "VekMathConstants.h"

void VekAngularSection::Eval(double angle, double* values, double* slopes) const {
  const double cosine = std::cos(angle), sine = std::sin(angle), d = denominator_.Eval(cosine, sine);
  for (int k = 0; k < 3; ++k) values[k] = GetNumerator(k).Eval(cosine, sine) / d;
  if (!slopes) return;
  const double slope = denominator_.b * cosine - denominator_.a * sine;
  for (int k = 0; k < 3; ++k) {
    const Wave& n = GetNumerator(k);
    slopes[k] = (n.b * cosine - n.a * sine - values[k] * slope) / d;
  }
}

// Written as height cos(angle - crest) + c, a wave vanishes at equal distances from its crest. For
// 2 cos - 1 these are 60 degrees, so that [0, 360] gets 300 and 60. A wave that just touches zero
// yields its angle twice, a constant one nothing.
void VekAngularSection::Solve(const Wave& wave, double low, double high, std::vector<double>& angles) {
  const double height = std::hypot(wave.a, wave.b);
  if (!(std::fabs(wave.c) <= height) || height == 0) return;
  const double crest = std::atan2(wave.b, wave.a), half = std::acos(-wave.c / height);
  for (const double root : {crest - half, crest + half})
    for (double angle = root + Vek2PI * std::ceil((low - root) / Vek2PI); angle <= high; angle += Vek2PI)
      angles.push_back(angle);
}

void VekAngularSection::FindCuts(double low, double high, const Bounds& bounds, std::vector<double>& cuts) const {
  Solve(denominator_, low, high, cuts);
  for (int k = 0; k < 3; ++k) {
    const Wave& n = GetNumerator(k);
    const Wave& d = denominator_;
    // A quotient n / d equals the bound where n - d * bound vanishes, which is a wave again.
    for (const double bound : {bounds.low[k], bounds.high[k]}) Solve(n - d * bound, low, high, cuts);
    // The extremes, where the section may touch a bound.
    Solve({n.b * d.c - n.c * d.b, n.c * d.a - n.a * d.c, n.b * d.a - n.a * d.b}, low, high, cuts);
  }
}
