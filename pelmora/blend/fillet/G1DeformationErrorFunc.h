#pragma once

#include "VekBlendSide.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathQuinticX.h"

struct VekBlendArc;
struct VekBlendLayout;

// How far the sections between two rows of an arc are from those of a true fillet, on one support that is a surface. A
// function of the arc's parameter between these rows.
class G1DeformationErrorFunc : public VekMathBasisFunctionX {
 public:
  double Eval(const double& t) const override;
  using VekMathBasisFunctionX::Eval;
  double EvalFirstDeriv(const double& t) const override;
  using VekMathBasisFunctionX::EvalFirstDeriv;

 protected:
  // `column`: the first of the point, in the row, that is compared with the support.
  G1DeformationErrorFunc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout, const VekBlendSide* sides,
                         int support, int column, int valuePower, const VekTolerance& tolerance);
  // From the support's place and unit normal, seen from the compared point, with their derivatives.
  virtual void Measure(const VekBlendMotion& way, const VekBlendMotion& normal, double& value,
                       double* derivative) const = 0;

 private:
  void Measure(double t, double& value, double* derivative) const;

  const VekBlendSide support_;
  VekMathQuinticX uv_[2], point_[3];

 protected:
  const double start_;  // of the interval
};

// The cosine of the angle between the support's normal and the arm of the section, whatever their senses.
class G1DeformationErrorAngleFunc : public G1DeformationErrorFunc {
 public:
  G1DeformationErrorAngleFunc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                              const VekBlendSide* sides, int support, const VekTolerance& tolerance);
  const char* IsA() const override { return "G1DeformationErrorAngleFunc"; }
  VekMathFunctionX* Duplicate() const override { return new G1DeformationErrorAngleFunc(*this); }

 protected:
  void Measure(const VekBlendMotion& way, const VekBlendMotion& normal, double& value,
               double* derivative) const override;
};

// The squared distance between the contact and the support.
class G1DeformationErrorGapFunc : public G1DeformationErrorFunc {
 public:
  G1DeformationErrorGapFunc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                            const VekBlendSide* sides, int support, const VekTolerance& tolerance);
  const char* IsA() const override { return "G1DeformationErrorGapFunc"; }
  VekMathFunctionX* Duplicate() const override { return new G1DeformationErrorGapFunc(*this); }

 protected:
  void Measure(const VekBlendMotion& way, const VekBlendMotion& normal, double& value,
               double* derivative) const override;
};

// By how much the support is farther from the centre than the radius. `law`: that of a radius that varies along a
// spine, else null.
class G1DeformationErrorRadiusFunc : public G1DeformationErrorFunc {
 public:
  G1DeformationErrorRadiusFunc(const VekBlendArc& arc, int interval, const VekBlendLayout& layout,
                               const VekBlendSide* sides, int support, double radius, const VekTolerance& tolerance,
                               const VekMathFunctionX* law = nullptr);
  double Eval(const double& t) const override;
  using VekMathBasisFunctionX::Eval;
  double EvalFirstDeriv(const double& t) const override;
  using VekMathBasisFunctionX::EvalFirstDeriv;
  const char* IsA() const override { return "G1DeformationErrorRadiusFunc"; }
  VekMathFunctionX* Duplicate() const override { return new G1DeformationErrorRadiusFunc(*this); }

 protected:
  void Measure(const VekBlendMotion& way, const VekBlendMotion& normal, double& value,
               double* derivative) const override;

 private:
  const double radius_;
  const VekMathFunctionX* const law_;
  VekMathQuinticX spine_;
};
