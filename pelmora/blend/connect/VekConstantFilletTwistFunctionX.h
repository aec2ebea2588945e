#pragma once

#include <optional>

#include "VekBlendArc.h"
#include "VekMathQuinticX.h"
#include "VekTwistFunctionX.h"

struct VekBlendLayout;

// Serves every blend whose sections are circles, and with the weight of the poles those whose sections are conics with
// contacts equally far from the centre. All values are speeds times the sine of the section's angle, without poles
// where a section closes; the last one is the product of the two extreme speeds on the section's whole circle, or
// changes its sign with the slowest one on a conic.
class VekConstantFilletTwistFunctionX : public VekTwistFunctionX {
 public:
  VekConstantFilletTwistFunctionX(const VekBlendArc& arc, const VekBlendLayout& layout, int interval,
                                  const VekTolerance& tolerance, std::optional<double> conicWeight = std::nullopt);
  const char* IsA() const override { return "VekConstantFilletTwistFunctionX"; }
  VekMathFunctionX* Duplicate() const override { return new VekConstantFilletTwistFunctionX(*this); }

  using VekMathBasisFunctionX::Eval;
  double Eval(const double& x) const override;
  bool GetBernstein(const VekMathInterval& interval, VekMathBernstein& out) const override;

  bool EvalSpeeds(double x, VekSectionSpeeds& speeds) const override;

 private:
  struct Section {
    VekMathVector arms[2], turns[2];  // from the centre to the contacts, over radius_; their derivatives
    VekMathVector centre;             // its derivative
  };
  Section EvalSection(double x) const;
  void JudgeConic(const Section& section, VekSectionSpeeds& speeds) const;

  VekMathQuinticX points_[3][3];  // contacts and centre, by coordinate
  double radius_;                 // of the first section
  std::optional<double> weight_;  // of the poles; none: the sections are arcs
};
