/*
 * Supplies VekFilletComputer with the equation, starts and checks for a ball of one radius, on
 * points that hold (u, v) of the first support before (u, v) of the second.
 */
#pragma once

#include "VekFilletComputer.h"

// Marches the fillet of constant radius between two surfaces.
class VekConstantFillet : public VekFilletComputer {
 public:
  explicit VekConstantFillet(const VekBlendInput& input);
  double GetReach() const override { return radius_; }
  void PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const override;

 protected:
  // `part` scales the radius: 0.5 of radius 4 gives a ball of radius 2.
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  std::unique_ptr<VekConnectInit> CreateBorderInit(int free, const VekSurLimits& limits) const override;
  bool ComputeDirectInit(const VekSurLimits* limits, VekMathSetOfPointsND& starts) const override;
  bool ComputeInitInTasks(const VekSurLimits* limits, const BorderTest& mayHoldStart,
                          VekMathSetOfPointsND& places) const override;
  bool MayBlockBall() const override;
  // Null when no blocked march can begin at x; `starts` is then left alone.
  std::unique_ptr<VekConnectEquation> CreateBlockedEquation(const double* x, VekMathSetOfPointsND& starts,
                                                            bool mayMove) const override;
  bool IsAlmostBlocked(const double* x) const override;
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  bool IsSearchAllowed() const override;  // not when one is a fillet on the other, and the ball fills it

 private:
  bool IsArcOnSupport(const double* x, int support) const;
  // The base receives it twice, once for each support.
  const double radius_;
};
