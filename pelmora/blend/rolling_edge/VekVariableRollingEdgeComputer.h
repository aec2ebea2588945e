#pragma once

#include <optional>

#include "VekConnectComputer.h"

class VekVariableFilletTool;

// Marches the balls that roll on a surface and along an edge, and whose radius varies along a spine.
class VekVariableRollingEdgeComputer : public VekConnectComputer {
 public:
  // Where the blend shall be smooth, balls of other sizes touch the edge beside each other: a section is a circle of
  // one ball, but does not leave the edge at a right angle.
  static const VekBlendLayout kLayout, kSmoothLayout;
  explicit VekVariableRollingEdgeComputer(const VekBlendInput& input);
  double GetReach() const override { return reach_; }

  // Where the edge is its own spine, and on that runs at a constant speed: the unknown of the spine at that of the
  // edge.
  struct OwnPlaces {
    double start, speed;
    template <class Real>
    Real Find(const Real& t) const {
      return t * Real(speed) + Real(start);
    }
  };

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  bool RollsAlongEdges() const override { return true; }
  void FindOnSpines(double* x) const override;  // the place that the section's plane holds
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  // At places of the edge: a blend that neither begins on a border nor passes one of these is too short.
  void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  void CutAtTurns() override;  // also where the place on a spine of its own turns back

 private:
  std::optional<OwnPlaces> FindOwnPlaces() const;
  void CutOffAlongEdge();
  bool NarrowSearch(VekMathIntervalND& domain) const;
  std::vector<VekMathIntervalND> FindNear(const VekMathIntervalND& domain) const;  // the parts left by it
  std::unique_ptr<VekConnectEquation> CreateSearchEquation() const;
  VekMathIntervalND GetSearchDomain(const VekMathIntervalND& domain) const;
  void AddPlaces(const VekMathSetOfPointsND& found, VekMathSetOfPointsND& places) const;
  bool IsOnSharpEdge() const;
  bool IsOnOwnFace() const;
  // False where the radius is that of another place of the spine: in a section that holds the spine, it may be any.
  bool IsAcrossSpine(const double* x) const;
  void RemoveAlongSpine(VekMathSetOfPointsND& places) const;

  const VekConnectEdge* const edge_;
  const VekVariableFilletTool& fillet_;
  double reach_ = 0;
  std::optional<OwnPlaces> own_;
  bool isAcross_ = false;
};
