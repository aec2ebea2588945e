#pragma once

#include "VekConnectComputer.h"

// Marches the fillet of constant radius between two curves: balls that touch both. Its starts touch one curve at an end
// or in the middle, lie beside a kink, or where a contact turns back on its curve.
class VekConstantFilletCrvCrvComputer : public VekConnectComputer {
 public:
  explicit VekConstantFilletCrvCrvComputer(const VekBlendInput& input);
  double GetReach() const override { return radius_; }
  // The ball keeps its contact on the other curve; with another support than 0 and 1 the nearer one of both such balls
  // is taken. The curve onto which the start is moved does not matter.
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  bool RollsAlongEdges() const override { return true; }
  void SetupDomain() override;
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;

 private:
  // The balls that touch one curve at a given place, and the other one anywhere.
  VekMathSetOfPointsND FindBallsAt(int fixed, double t) const;
  bool NarrowToReach(VekMathIntervalND& part) const;

  const VekConnectEdge* const edges_;
  const double radius_;
};
