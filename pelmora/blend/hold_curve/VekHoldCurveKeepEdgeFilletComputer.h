#pragma once

#include "VekHoldCurveComputer.h"

class VekSectionsToEdge;

// Circles across a spine that touch a face at a given curve there, and end on an edge.
class VekHoldCurveKeepEdgeFilletComputer : public VekHoldCurveComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekHoldCurveKeepEdgeFilletComputer(const VekBlendInput& input);
  ~VekHoldCurveKeepEdgeFilletComputer() override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  std::unique_ptr<VekConnectEquation> CreateSearchEquation() const override;
  bool FindAtOnce(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                  VekMathSetOfPointsND& places) const override;
  bool FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;

 private:
  const VekConnectEdge& edge_;
  std::unique_ptr<VekSectionsToEdge> sections_;
};
