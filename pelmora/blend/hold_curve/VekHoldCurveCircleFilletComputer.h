#pragma once

#include "VekHoldCurveComputer.h"

// Circles across a spine that touch a surface, and a face at a given curve there.
class VekHoldCurveCircleFilletComputer : public VekHoldCurveComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekHoldCurveCircleFilletComputer(const VekBlendInput& input);
  ~VekHoldCurveCircleFilletComputer() override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  std::unique_ptr<VekConnectEquation> CreateSearchEquation() const override;
  bool FindAtOnce(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                  VekMathSetOfPointsND& places) const override;
  bool FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;

 private:
  class Search;
  std::unique_ptr<Search> pairs_;
};
