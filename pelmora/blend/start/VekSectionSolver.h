#pragma once

#include <functional>
#include <vector>

#include "VekSectionCells.h"

class VekBlendSides;
class VekConnectEquation;
class VekMathInterval;
class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekSectionSearch;
class VekSoftwareConfiguration;
class VekTolerance;

// The description of a kind's sections between two surfaces.
struct VekSectionKind {
  VekSectionTest mayHold;
  double reach;                            // from the supports, about
  int patience;                            // how many places to look at that may be such a section
  std::function<void(double*)> complete;   // finds all unknowns near a place that is known by both contacts
  std::function<bool(double*)> turnRound;  // moves from a solution that is no section to where one may be, if anywhere
};

// Finds the sections between two surfaces: solves the blend's equation from each place to which `VekSectionSearch`
// leads. Borrows all that it is made of.
class VekSectionSolver {
 public:
  VekSectionSolver(VekSoftwareConfiguration* configuration, VekConnectEquation& equation, const VekBlendSides& sides,
                   const VekSectionKind& kind, const VekTolerance& tolerance);

  // Gets each solution inside the domain, or beyond it by less than the resolution. Returns whether that is a section.
  using Use = std::function<bool(const double*, VekSectionSearch&)>;
  // False when another search is needed: this one gave up before it had looked everywhere.
  bool Visit(const VekMathIntervalND& domain, const Use& use) const;
  // Moves onto the nearest solution, which may lie beyond the domain. False: there is none, or the way to it leaves the
  // surroundings, if given: an interval for each parameter. `held`: an unknown that keeps its value, or -1.
  bool Converge(const VekMathIntervalND& domain, double* x, const VekMathInterval* surroundings = nullptr,
                int held = -1) const;
  // From a solution beyond a border, to where its blend enters there. False: x stays as it is.
  bool MoveInside(const VekMathIntervalND& domain, double* x) const;

 private:
  std::vector<VekMathIntervalND> CutAtCreases(const VekMathIntervalND& domain) const;
  int FindFarthest(const VekMathIntervalND& domain, const double* x) const;
  VekMathIntervalND GetSurroundings(const VekMathIntervalND& domain) const;
  bool TurnBack(const VekMathIntervalND& domain, double* x) const;
  bool MoveOntoBorder(const VekMathIntervalND& domain, int unknown, double* x) const;
  void AddOtherEntry(const VekMathIntervalND& domain, const double* beyond, const double* inside,
                     VekMathSetOfPointsND& entries) const;
  bool KeepOnSpine(const VekSectionSearch& search, double* x) const;
  void StandOnSpine(const VekSectionSearch& search, const VekMathIntervalND& domain, double* x) const;
  bool IsAtTouch(const double* x) const;
  bool LeadsToTouch(const VekMathIntervalND& domain, double* x) const;
  bool IsBesideSpine(const double* x) const;
  bool IsBeside(const VekMathIntervalND& domain, const double* x) const;

  VekSoftwareConfiguration* const configuration_;
  VekConnectEquation& equation_;
  const VekBlendSides& sides_;  // the surfaces, and behind them the spine, if there is one
  const VekSectionKind& kind_;
  const VekTolerance& tolerance_;
  const int dimension_;  // number of unknowns
};
