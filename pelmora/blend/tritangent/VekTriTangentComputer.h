#pragma once

#include <array>
#include <vector>

#include "VekConnectComputer.h"
#include "VekSideSamples.h"
#include "VekTriTangentSearch.h"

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
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}
  // Also behind seams, where a fillet may hold no section that is wanted for itself.
  void MarchAll(VekMathSetOfPointsND& starts) override;
  void FinishTracks() override;
  // Returns false where the ball stands still: there it is as round as a support, which it touches along a whole curve.
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  // Where the centre of the ball stands above the middle contact. By default along its normal.
  virtual VekTriTangentSearch::Arm TellArm() const { return {}; }

 private:
  VekMathIntervalND FindSurroundings(const VekMathIntervalND& domain) const;
  void LeaveRoundPlace(const VekMathIntervalND& domain, double* x) const;
  std::array<std::vector<VekMathVector>, 3> FindObstacles() const;
  struct Ball {
    VekMathVector centre;
    double radius;
  };
  Ball FindBall(const double* x) const;  // that touches the outer supports, and on which the section lies
  double MeasureBesideArc(const double* x) const;
  // Whether a ball that touches one support must be clear of the other, or the same.
  bool IsObstacle(size_t touched, size_t other) const {
    return touched == other || !TellArm() || (touched != 1 && other != 1);
  }
  void LeaveEndsBesideArc(VekBlendTrack& track) const;
  void RemoveTwins();
  bool IsWanted(const double* x) const;
  bool IsWantedSomewhere(const VekMathSetOfPointsND& track) const;

  std::vector<VekSideSamples> samples_;  // of the supports, once starts were searched
};
