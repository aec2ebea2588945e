#pragma once

#include "VekConnectComputer.h"
#include "VekSurLimits.h"

class VekBallSearch;
class VekConnectInit;

// Base of what marches a ball of fixed size along two surfaces: (u1, v1, u2, v2).
class VekFilletComputer : public VekConnectComputer {
 public:
  // `radius1`, `radius2`: of the ball on each surface.
  VekFilletComputer(const VekBlendLayout& layout, const VekBlendInput& input, double radius1, double radius2);
  ~VekFilletComputer() override;

  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;
  void PrepareStreamInput(VekListPtrVekGeometry& objects, VekOzmStream& stream) const override;
  void WriteOutput(VekOzmStream& stream) const override;
  void UpdateOutput(VekOzmStream& stream) override;

 protected:
  // A finder of starts whose contact on the other support than `free` lies on a line to be set.
  virtual std::unique_ptr<VekConnectInit> CreateBorderInit(int free, const VekSurLimits& limits) const = 0;
  // All starts inside the limits, when the kind finds them without a search; else returns false.
  virtual bool ComputeDirectInit(const VekSurLimits*, VekMathSetOfPointsND&) const { return false; }
  // A border of a support: its low or its high end of u (0) or v (1).
  using BorderTest = std::function<bool(int support, int k, bool isHigh)>;
  // All places with a contact on a border, for kinds whose search can be done by other processes. `mayHoldStart`: false
  // where no search is needed. False: search here.
  virtual bool ComputeInitInTasks(const VekSurLimits*, const BorderTest& /*mayHoldStart*/,
                                  VekMathSetOfPointsND&) const {
    return false;
  }
  virtual bool MayBlockBall() const { return false; }  // both supports bend like the ball, somewhere
  // Whether the ball hardly leaves x. Then it needs no better start.
  virtual bool IsAlmostBlocked(const double*) const { return false; }

  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;
  bool IsGoodStart(const double* x) const override;
  void MarchAll(VekMathSetOfPointsND& starts) override;
  bool FindBlockedStart(const std::vector<VekCrvParam>& places, double* x) const override;

  VekSurface* const surfaces_[2];
  const double radii_[2];
  const bool areMeetingPlanes_;

 private:
  VekBallSearch& GetBalls(const VekMathIntervalND& domain) const;
  // Its measurements are reused for all searches in one domain.
  mutable std::unique_ptr<VekBallSearch> balls_;
  bool IsOnCommonEdge(const double* x) const;
};
