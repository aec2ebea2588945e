#pragma once

#include "VekHoldCurveComputer.h"

// Straight sections from a curve on a face to a surface, at a given angle with the face, or which arrive at a given
// distance from the line where the tangent planes meet.
class VekHoldCurveChamferComputer : public VekHoldCurveComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekHoldCurveChamferComputer(const VekBlendInput& input) : VekHoldCurveComputer(kLayout, input) {}

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  std::unique_ptr<VekConnectEquation> CreateSearchEquation() const override { return CreateEquation(1); }
  VekBoundConditions BoundSearchConditions() const override;
  VekBoundConditions BoundSections() const override;
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
};
