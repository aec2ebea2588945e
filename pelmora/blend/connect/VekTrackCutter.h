#pragma once

#include <functional>
#include <vector>

#include "VekBlendLengths.h"
#include "VekBlendTrack.h"

class VekMathIntervalND;
class VekTolerance;

// Cuts marched tracks between their points, at places that lie on the blend itself. Borrows all that it is made of;
// `domain` is where solutions count.
class VekTrackCutter {
 public:
  using Function = std::function<double(const double*)>;
  VekTrackCutter(VekConnectEquation& equation, const VekBlendSides& sides, const VekMathIntervalND& domain,
                 const VekTolerance& tolerance);

  // The solution between two points of a track that lie close together, with its tangent. False when there is none.
  bool EvalBetween(const double* from, const double* to, double part, double* x, double* tangent) const;
  // Where a function of the unknowns changes its sign between two points of a track, in parts of the step. It comes no
  // nearer to 0 than its tangents do where they meet: two places that lie close together are found, too.
  std::vector<double> FindSignChanges(const VekMathSetOfPointsNDWithVectors& track, int first,
                                      const Function& function) const;
  // The pieces of a track between such places. The function must be smooth along it.
  std::vector<VekBlendTrack> CutWhere(const Function& function, VekBlendTrack track) const;
  // The pieces between the places where an unknown, which rises along the track, has one of these values. They rise,
  // too.
  std::vector<VekBlendTrack> CutAt(int unknown, const std::vector<double>& values, VekBlendTrack track) const;
  // The pieces between the places where the contact on one of the supports, which are curves, turns back.
  std::vector<VekBlendTrack> CutAtTurns(const std::vector<int>& curves, const VekBlendTrack& track) const;

 private:
  struct Senses;
  using Pieces = std::vector<VekBlendTrack>;
  template <class CutOneStep>
  std::vector<VekBlendTrack> Cut(VekBlendTrack track, const CutOneStep& cutStep) const;
  void CutStep(const VekMathSetOfPointsNDWithVectors& track, int first, const Function& function, Pieces& pieces) const;
  std::vector<double> FindTurnsBefore(int point, const std::vector<int>& curves, const VekBlendTrack& track,
                                      Senses& senses) const;
  double FindTurn(const double* from, const double* to, int unknown, double sense) const;
  void OrientCut(const VekMathSetOfPointsNDWithVectors& track, int beside, int way, const double* cut,
                 double* tangent) const;

  VekConnectEquation& equation_;
  const VekBlendSides& sides_;
  const VekMathIntervalND& domain_;
  const VekTolerance& tolerance_;
  const int dimension_;  // number of unknowns
  const VekBlendLengths lengths_;
};
