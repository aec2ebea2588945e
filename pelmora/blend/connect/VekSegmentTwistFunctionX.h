#pragma once

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekTwistFunctionX.h"

// Serves straight sections between two surfaces, or from a curve on a face to a surface, which stand across the line
// where the tangent planes meet. Where the contacts run against each other, the one whose support bends less
// towards the blend leads as a centre does. Borrows the arc.
class VekSegmentTwistFunctionX : public VekTwistFunctionX {
 public:
  VekSegmentTwistFunctionX(const VekBlendArc& arc, const VekBlendLayout& layout, const VekBlendSides& sides,
                           int interval, const VekTolerance& tolerance)
      : VekTwistFunctionX(tolerance), arc_(arc), layout_(layout), sides_(sides), start_(arc.GetParam(interval)) {}
  const char* IsA() const override { return "VekSegmentTwistFunctionX"; }
  VekMathFunctionX* Duplicate() const override { return new VekSegmentTwistFunctionX(*this); }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& x) const override;
  bool HasCentre() const override { return false; }
  bool EvalSpeeds(double x, VekSectionSpeeds& speeds) const override;

 protected:
  struct Section {
    VekMathVector axis, ways[2];  // the line's direction, and how the contacts move
    double bends[2];              // of the supports along their contacts
  };
  Section EvalSection(double x) const;

 private:
  const VekBlendArc& arc_;
  const VekBlendLayout& layout_;
  const VekBlendSides sides_;
  const double start_;
};

// How far a contact is from running as askew as a chamfer of a bad shape: negative where it is worse, at more than 14
// degrees from the line across which the sections stand.
class VekSkewFunctionX : public VekSegmentTwistFunctionX {
 public:
  using VekSegmentTwistFunctionX::VekSegmentTwistFunctionX;
  const char* IsA() const override { return "VekSkewFunctionX"; }
  VekMathFunctionX* Duplicate() const override { return new VekSkewFunctionX(*this); }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& x) const override;
  int FindSharperSupport(double x) const;  // the one that bends more towards the blend, along its contact
};
