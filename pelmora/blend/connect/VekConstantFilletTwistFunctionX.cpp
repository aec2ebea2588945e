#include "VekConstantFilletTwistFunctionX.h"

#include <algorithm>

#include "VekBlendLayout.h"
#include "VekMathBernstein.h"
#include "VekMathInterval.h"
#include "VekTolerance.h"

constexpr int kCentrePoint = 2;

VekConstantFilletTwistFunctionX::VekConstantFilletTwistFunctionX(const VekBlendArc& arc, const VekBlendLayout& layout,
                                                                 int interval, const VekTolerance& tolerance)
    : VekMathBasisFunctionX(tolerance) {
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
    for (int k = 0; k < 3; ++k) points_[point][k].Eval(x, 3, &p[point][k], &d[point][k], nullptr);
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
  return VekEvalSectionSpeeds(s.arms, s.turns, s.centre, _TolObject->AngleEpsilon(), speeds);
}
