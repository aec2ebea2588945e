#include "VekConstantFilletTwistFunctionX.h"

#include <algorithm>
#include <cmath>

#include "VekBlendLayout.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekTolerance.h"

constexpr int kCentrePoint = 2;

VekConstantFilletTwistFunctionX::VekConstantFilletTwistFunctionX(const VekBlendArc& arc, const VekBlendLayout& layout,
                                                                 int interval, const VekTolerance& tolerance,
                                                                 std::optional<double> conicWeight)
    : VekTwistFunctionX(tolerance), weight_(conicWeight) {
  const double length = arc.GetParam(interval + 1) - arc.GetParam(interval);
  const int columns[3] = {layout.contacts[0].point, layout.contacts[1].point, layout.centre};
  for (int point = 0; point < 3; ++point)
    for (int k = 0; k < 3; ++k) {
      const int c = columns[point] + k;
      points_[point][k] =
          VekMathQuinticX(arc.points[interval][c], arc.d1[interval][c], arc.d2[interval][c],
                          arc.points[interval + 1][c], arc.d1[interval + 1][c], arc.d2[interval + 1][c], length);
    }
  const double* const row = arc.points[interval];
  radius_ = std::max((VekMathVector(row + columns[0]) - VekMathVector(row + columns[2])).Norm(), tolerance.MinLength());
}

VekConstantFilletTwistFunctionX::Section VekConstantFilletTwistFunctionX::EvalSection(double x) const {
  double p[3][3], d[3][3];
  for (int point = 0; point < 3; ++point)
    for (int k = 0; k < 3; ++k) points_[point][k].Eval(x, VekEvalUpToFirst, &p[point][k], &d[point][k], nullptr);
  Section section;
  section.centre = VekMathVector(d[kCentrePoint]);
  for (int i = 0; i < 2; ++i) {
    section.arms[i] = (VekMathVector(p[i]) - VekMathVector(p[kCentrePoint])) / radius_;
    section.turns[i] = (VekMathVector(d[i]) - section.centre) / radius_;
  }
  return section;
}

double VekConstantFilletTwistFunctionX::Eval(const double& x) const {
  const Section s = EvalSection(x);
  const VekMathVector normal = s.arms[0] ^ s.arms[1];
  const double centre = normal * s.centre;
  if (mode_ == kCentre) return centre;
  if (mode_ != kSlowest) return centre + radius_ * (normal * s.turns[mode_]);
  if (weight_) {
    // Speeds are mixed as points are: by the weights of contact, pole and contact. Between contacts that move forward,
    // the slowest place stands still when the pole moves backwards with the geometric mean of their speeds. Times 1 +
    // cosine, for the pole's.
    const double cosine = s.arms[0] * s.arms[1] / s.arms[0].SquareNorm();
    const double first = centre + radius_ * (normal * s.turns[0]), second = centre + radius_ * (normal * s.turns[1]);
    const double pole = *weight_ * (first + second - (1 - cosine) * centre);
    return (centre < 0 ? -pole : pole) + (1 + cosine) * std::sqrt(std::max(first * second, 0.0));
  }
  const VekMathVector turn = (s.turns[0] ^ s.arms[1]) + (s.arms[0] ^ s.turns[1]);
  const double square = radius_ * radius_ * s.arms[0].SquareNorm();  // of the section's own radius, which may vary
  return centre * centre * normal.SquareNorm() - square * (normal ^ turn).SquareNorm();
}

bool VekConstantFilletTwistFunctionX::GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const {
  if (mode_ == kSlowest) return false;
  // The volume spanned by both arms and the velocity of the place.
  const VekMathQuinticX* const moving = points_[mode_ == kCentre ? kCentrePoint : mode_];
  VekMathBernstein arms[2][3], velocity[3];
  for (int k = 0; k < 3; ++k) {
    VekMathBernstein centre;
    if (!points_[kCentrePoint][k].GetBernstein(interval, centre) || !moving[k].GetBernstein(interval, velocity[k]) ||
        !velocity[k].Differentiate(interval.Length()))
      return false;
    for (int i = 0; i < 2; ++i) {
      if (!points_[i][k].GetBernstein(interval, arms[i][k]) || !arms[i][k].Add(centre, -1)) return false;
      arms[i][k].Scale(1 / radius_);
    }
  }
  out.SetConstant(0);
  for (int k = 0; k < 3; ++k)
    for (const int sense : {1, -1}) {
      VekMathBernstein product = arms[0][(k + (sense > 0 ? 1 : 2)) % 3];
      if (!product.Multiply(arms[1][(k + (sense > 0 ? 2 : 1)) % 3]) || !product.Multiply(velocity[k]) ||
          !out.Add(product, sense))
        return false;
    }
  return true;
}

bool VekConstantFilletTwistFunctionX::EvalSpeeds(double x, VekSectionSpeeds& speeds) const {
  Section s = EvalSection(x);
  for (int i = 0; i < 2; ++i) s.arms[i] = s.arms[i] * radius_, s.turns[i] = s.turns[i] * radius_;
  if (!VekEvalSectionSpeeds(s.arms, s.turns, s.centre, _TolObject->AngleEpsilon(), speeds)) return false;
  if (weight_) JudgeConic(s, speeds);
  return true;
}

// The speed at v is (a (1-v)^2 + 2 b v (1-v) + c v^2) / ((1-v)^2 + 2 w v (1-v) + v^2), where b is that of the pole
// times its weight w. Between contacts that go forward it has an extreme value below 0 when b < 0 and a c < b^2.
void VekConstantFilletTwistFunctionX::JudgeConic(const Section& s, VekSectionSpeeds& speeds) const {
  const double sense = speeds.centre < 0 ? -1 : 1, w = *weight_;
  const double cosine = s.arms[0] * s.arms[1] / s.arms[0].SquareNorm();
  const double a = sense * speeds.contacts[0], c = sense * speeds.contacts[1];
  const double b = w * (a + c - (1 - cosine) * sense * speeds.centre) / (1 + cosine);
  const double product = a * c - b * b, sum = a + c - 2 * w * b;
  speeds.isInside = a >= 0 && c >= 0 && b < 0 && product < 0;
  speeds.slowest =
      speeds.isInside ? 2 * product / (sum + std::sqrt(sum * sum - 4 * (1 - w * w) * product)) : std::min(a, c);
}
