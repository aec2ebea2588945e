#pragma once

#include "VekConnectComputer.h"

class VekDraftBothSidesTool;

// Marches two drafts that leave two curves and meet on a surface: (t1, t2, u, v, alpha, beta). Every section is two
// straight lines, each under its own angle to its pulling direction.
class VekDraftBothSidesCrvCrvComputer : public VekConnectComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekDraftBothSidesCrvCrvComputer(const VekBlendInput& input);
  double GetReach() const override { return reach_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void SetupDomain() override;
  void CompleteUnknowns(double* x) const override;
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}

 private:
  struct Section;
  std::vector<Section> FindSections(int fixed, double t, double angle, const VekMathIntervalND& domain) const;
  void FindStartsAt(int fixed, double t, const VekMathIntervalND& domain, VekMathSetOfPointsND& starts);

  const VekDraftBothSidesTool& drafts_;
  const VekConnectEdge* const edges_;
  VekMathVector directions_[2];
  double reach_;
};
