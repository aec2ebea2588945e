#pragma once

#include "VekConnectComputer.h"

// Marches the balls of one radius that roll on a surface and along an edge.
class VekRollingEdgeComputer : public VekConnectComputer {
 public:
  explicit VekRollingEdgeComputer(const VekBlendInput& input);
  double GetReach() const override { return radius_; }

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  bool RollsAlongEdges() const override { return true; }
  bool IsSearchAllowed() const override;  // not where no ball can roll
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;
  // Where the edge lies on the surface, balls touch both in one place: no march need find out that this is no blend.
  bool IsGoodStart(const double* x) const override;
  // Nor is it one where the ball touches a face at the edge all along: that belongs to the blend of the face.
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  // An edge on the surface has no blend with it, though balls touch both there.
  void FinishTracks() override;

 private:
  // The parts of a domain where a ball may touch both supports.
  std::vector<VekMathIntervalND> FindNear(const VekMathIntervalND& domain) const;

  const VekConnectEdge* const edge_;
  const double radius_;
};
