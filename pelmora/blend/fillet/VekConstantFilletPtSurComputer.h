#pragma once

#include "VekConnectComputer.h"
#include "VekSurLimits.h"

class VekConstantFilletPtSurEquation;
struct VekCrease;

// Marches the fillet of constant radius between a point and a surface: the ball rolls on the surface and always touches
// the point. Its starts lie on the borders and creases of the surface, where the contact turns back, or behind folds.
class VekConstantFilletPtSurComputer : public VekConnectComputer {
 public:
  explicit VekConstantFilletPtSurComputer(const VekBlendInput& input);

  int Run() override;
  double GetReach() const override { return radius_; }
  int GetInitIndex() const override;  // the middle

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;

 private:
  bool IsDoubleRoot(VekConstantFilletPtSurEquation& equation, const double* x) const;
  void MarchPart(VekConstantFilletPtSurEquation& equation);  // the current domain, which has no creases inside
  void FollowOverFolds(VekConstantFilletPtSurEquation& equation, const double* x, const double* direction,
                       VekMathSetOfPointsND& starts) const;
  void FindStartsOnLine(const VekSurParam& from, const VekSurParam& to, VekMathSetOfPointsND& starts);
  std::vector<VekMathIntervalND> CutAtCreases(const VekMathIntervalND& whole) const;
  void FindStartsOnBorders(VekMathSetOfPointsND& starts);  // both in the current domain
  void FindStartsInside(VekMathSetOfPointsND& starts);
  void FindTurnsOnCrease(const VekCrease& crease, const VekMathIntervalND& part, VekMathSetOfPointsND& starts);
  void FindStartsBesidePoles(VekMathSetOfPointsND& starts);

  const double radius_;
};
