#pragma once

#include "VekConnectComputer.h"

struct VekSideSamples;

// Marches fillets that touch three surfaces. Their radius is the last unknown.
class VekTriTangentComputer : public VekConnectComputer {
 public:
  static constexpr int kRadius = 6;  // its column
  using VekConnectComputer::VekConnectComputer;
  double GetReach() const override;

 protected:
  void SetupDomain() override;
  double MeasureFromSection(const double* x, const VekMathVector& place) const override;
  void CompleteUnknowns(double* x) const override;
  // Where a ball that grows on a line of one support meets both others at once.
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}
  // Returns false where the ball stands still: there it is as round as a support, which it touches along a whole curve.
  bool CheckLength(const VekMathSetOfPointsND& track) const override;

 private:
  VekMathIntervalND FindSurroundings(const VekMathIntervalND& domain) const;
  bool IsClear(const std::vector<VekSideSamples>& samples, const double* x) const;
};
