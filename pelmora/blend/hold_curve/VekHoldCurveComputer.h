#pragma once

#include "VekConnectComputer.h"
#include "VekPlaceSearch.h"
#include "VekTolerance.h"
#include "VekUnknownRadius.h"

// Marches a blend that a curve on a face holds. The radius of arcs follows: it is the last unknown.
class VekHoldCurveComputer : public VekConnectComputer {
 public:
  VekHoldCurveComputer(const VekBlendLayout& layout, const VekBlendInput& input);
  ~VekHoldCurveComputer() override;
  double GetReach() const override { return radius_.size; }
  // Where circles stand across a spine, `param` is the place on a curve that counts, whatever x holds there.
  bool ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x, double& param,
                  bool& isUnmoved) override;

 protected:
  void SetupDomain() override;
  void FindOnSpines(double* x) const override;
  void CompleteUnknowns(double* x) const override;
  // The reach is that of the largest blend, and most are far smaller.
  double GetCornerRoom() const override { return 10 * tolerance_.Resolution(); }
  // Also at places of the curve between its ends: a blend that is closed inside and passes none of these is too short.
  void FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) override;
  void FindInnerStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const override;
  // Where a place of the curve has sections all around, these are no blend that it holds.
  bool CheckLength(const VekMathSetOfPointsND& track) const override;
  // Where several stand at one place of the curve, the narrowest is wanted.
  void FinishTracks() override;

  // The conditions on all other unknowns when any radius is allowed. Starts are searched with it. Null for kinds
  // without a radius.
  virtual std::unique_ptr<VekConnectEquation> CreateSearchEquation() const;
  // Bounds these conditions, so that all starts are found quickly. Null for kinds that do without.
  virtual VekBoundConditions BoundSearchConditions() const { return nullptr; }
  // The same with the limits of the sections, so that blends are found which exist only for a short stretch.
  virtual VekBoundConditions BoundSections() const { return nullptr; }
  // Appends all places in the domain where an unknown has one of these values. Returns false, and appends nothing,
  // where they are not isolated, and for kinds that do without such a search.
  virtual bool FindAtOnce(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                          VekMathSetOfPointsND& places) const;
  // Appends places on solutions in the domain. Returns false where some may have none: where there are whole areas of
  // solutions, and for kinds that do without such a search, or can't rely on it.
  virtual bool FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const;

  const VekUnknownRadius radius_;

 private:
  bool IsTurningRound(const VekMathSetOfPointsND& track) const;
  bool HasRadius() const { return dimension_ > sides_.GetNumberOfParams(); }
  bool MoveInside(const VekMathIntervalND& domain, double* x) const;
  void FindAlong(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const;
  void AddSolutions(const VekMathSetOfPointsND& found, const VekMathIntervalND& domain,
                    VekMathSetOfPointsND& places) const;
  VekMathIntervalND GetSearchDomain(const VekMathIntervalND& domain, int unknown) const;
  std::vector<double> SpreadOverShortParts(const VekMathIntervalND& domain, const std::vector<int>& samples) const;
  // Appends the places in the domain where an unknown has one of these values; several only along the curve.
  void FindPlaces(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                  VekMathSetOfPointsND& places) const;
  // The same with samples of the conditions. Where places are not isolated it finds some.
  void FindBySamples(VekConnectEquation& equation, int unknown, double value, const VekMathIntervalND& domain,
                     VekMathSetOfPointsND& places) const;
  std::vector<VekMathInterval> FindOnSpine(VekConnectEquation& equation, double t,
                                           const VekMathIntervalND& domain) const;

  std::unique_ptr<VekConnectEquation> search_;
  std::unique_ptr<VekPlaceSearch> cells_;  // null for kinds without bounds
  VekBoundConditions sections_;            // the same
};
