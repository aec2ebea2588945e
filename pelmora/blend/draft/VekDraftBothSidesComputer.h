#pragma once

#include "VekConnectComputer.h"
#include "VekDraftBothSidesEquation.h"

class VekDraftBothSidesTool;

// Marches two drafts that leave their supports and meet on a surface. Every section is two straight lines, each under
// its own angle to its pulling direction. The unknowns: the places on both supports and on the surface, both angles.
//
// Params: those of a place on a support. 1: drafts leave curves, as those over one profile do; 2: they touch surfaces.
template <int Params>
class VekDraftBothSidesComputer : public VekConnectComputer {
 public:
  static const VekBlendLayout kLayout;
  explicit VekDraftBothSidesComputer(const VekBlendInput& input);
  // Directions may lead from a curve to the surface, too. Such drafts count only where there are no others.
  int Run() override;
  double GetReach() const override { return reach_; }
  // On a curve the start moves to the parameter given.
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;

 protected:
  std::unique_ptr<VekConnectEquation> CreateEquation(double part) const override;
  void SetupDomain() override;
  void CompleteUnknowns(double* x) const override;
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND&, VekMathSetOfPointsND&) const override {}
  bool IsGoodStart(const double* x) const override;
  // Refuses the caller's starts on the far side of the faces. When none is left, it searches.
  bool MarchBlocked(VekMathSetOfPointsND& starts, bool mayMove) override;
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  void RemoveBetweenSides();  // of surfaces
  void CutAtTurns() override;
  void FinishTracks() override;

 private:
  bool IsFirstGiven() const;  // the first angle is the least one; else both share what is needed
  static constexpr int kAngles = 2 * Params + 2, kUnknowns = kAngles + 2;
  VekDraftBothSidesFormula<Params> MakeFormula() const;
  void CheckSlopes() const;                    // of surfaces
  bool LeadsToSurface(const double* x) const;  // a direction does, from its curve
  bool LeansToBothSides(const double* x, const double* way) const;
  double EvalTurn(int support, const double* x, const double* way) const;
  void EndUpright(VekBlendTrack& track, bool atEnd) const;
  void RemoveFarEnds();
  void KeepLeastAngles();
  void RemoveRepeated();
  int ExplainEnd(const VekBlendTrack& track, bool atEnd) const;

  const VekDraftBothSidesTool& drafts_;
  const VekConnectEdge* const edges_;
  VekMathVector directions_[2];
  double reach_;
  bool onlyFromSurface_ = false, isAnyToSurface_ = false;  // as directions lead
  bool areStartsRefused_ = false;
};

template <>
const VekBlendLayout VekDraftBothSidesComputer<1>::kLayout;
template <>
const VekBlendLayout VekDraftBothSidesComputer<2>::kLayout;

using VekDraftBothSidesCrvCrvComputer = VekDraftBothSidesComputer<1>;
using VekDraftBothSidesSurSurComputer = VekDraftBothSidesComputer<2>;
