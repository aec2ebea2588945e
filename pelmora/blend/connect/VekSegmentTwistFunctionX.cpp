/*
 * Evaluates an arc at an offset from its interval's start and tells how the two contacts of a
 * straight section move against the line in which the tangent planes meet. The evaluators of both
 * classes start from EvalSection, which turns one evaluation of the arc into axis, ways and bends.
 * From these come a twist, contact speeds, a measure of skew or the choice of a support.
 */
#include "VekSegmentTwistFunctionX.h"

#include <cmath>

#include "VekMathConstants.h"
#include "VekTolerance.h"

VekSegmentTwistFunctionX::Section VekSegmentTwistFunctionX::EvalSection(double x) const {
  std::vector<double> row(static_cast<size_t>(layout_.size)), d(row.size());
  arc_.Eval(start_ + x, row.data(), d.data());
  Section section;
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i) {
    const size_t uv = static_cast<size_t>(layout_.contacts[i].param);
    VekBlendMotion point, normal;
    sides_[i].EvalAlong(&row[uv], &d[uv], point, normal);
    normals[i] = normal.value * sides_[i].GetSide();
    section.ways[i] = point.first;
    const double square = point.first.SquareNorm();
    // On a ball of radius 5 with the blend outside this gives -0.2, with the blend inside 0.2. A
    // contact that stands still counts as flat.
    section.bends[i] = square > 0 ? -sides_[i].GetSide() * (normal.first * point.first) / square : 0;
  }
  section.axis = normals[0] ^ normals[1];
  return section;
}

double VekSegmentTwistFunctionX::Eval(const double& x) const {
  const Section section = EvalSection(x);
  return section.axis * section.ways[mode_];
}

bool VekSegmentTwistFunctionX::EvalSpeeds(double x, VekSectionSpeeds& speeds) const {
  const Section section = EvalSection(x);
  const double sine = section.axis.Norm();
  if (!(sine > _TolObject->AngleEpsilon())) return false;
  for (int i = 0; i < 2; ++i) speeds.contacts[i] = section.axis * section.ways[i] / sine;
  // The comparison serves as an index; a tie lets contact 0 lead.
  speeds.centre = speeds.contacts[section.bends[0] > section.bends[1]];
  speeds.slowest = 0, speeds.isInside = false;
  return true;
}

double VekSkewFunctionX::Eval(const double& x) const {
  static const double kLeastCosine = std::cos(14 * VekPI / 180);
  const Section section = EvalSection(x);
  const VekMathVector& way = section.ways[mode_];
  return std::fabs(section.axis * way) - kLeastCosine * section.axis.Norm() * way.Norm();
}

int VekSkewFunctionX::FindSharperSupport(double x) const {
  const Section section = EvalSection(x);
  return section.bends[0] > section.bends[1] ? 0 : 1;
}
