#pragma once

#include <array>
#include <functional>
#include <vector>

#include "VekDraftBothSidesEquation.h"
#include "VekSideSamples.h"

// Finds places on all solutions of two drafts that meet on a surface.
//
// One place determines nearly a whole section: from a support the draft leads to the surface, from the surface drafts
// lead back to both supports. Only the condition that ties both angles is open. It is evaluated on a grid over each
// side, and closer together along the borders of the surface: where it changes its sign between neighbours, a solution
// passes. The grid over the surface finds those in short stretches of the supports: beyond a stretch drafts pass by the
// surface, and there is nothing to compare. A solution that fits between the lines of all grids and meets no border is
// missed.
template <int Params>
class VekDraftSectionSearch {
 public:
  using Formula = VekDraftBothSidesFormula<Params>;
  // `steps`: how many samples each unknown takes. All borrowed.
  VekDraftSectionSearch(const Formula& formula, const VekMathIntervalND& domain, const std::vector<int>& steps);

  // Told of a place x near a solution, on which the unknown `held` has the value that x has there.
  using Report = std::function<void(int held, const double* x)>;
  void Run(const Report& report) const;

 private:
  static constexpr int kPlace = Formula::kPlace, kAngles = Formula::kAngles, kUnknowns = Formula::kUnknowns;
  // Angles are counted from the direction, negative on the right of a curve.
  struct Section {
    double x[kUnknowns];
    VekMathVector points[3];
    double rests[4];  // of the open condition, for drafts that lean to one side or the other
  };
  using Sections = std::vector<Section>;
  using Place = std::array<double, 2>;

  Sections FindFromSupport(int support, const double* place, const VekMathVector& way) const;
  void AddThrough(const double* onSurface, int known, const double* place, Sections& sections) const;
  std::vector<Place> FindPartners(int support, const VekMathVector& point) const;
  void Complete(Section& section) const;
  static double GetSide(int lean, int draft) { return Params == 2 || (lean >> draft & 1) == 0 ? 1 : -1; }
  void Compare(const Sections& before, const Sections& now, int held, const Report& report) const;
  static const Section& FindNearest(const Sections& sections, const Section& to);
  Sections FindHalfway(const Section& a, const Section& b) const;  // between their places on the surface
  static bool Halve(const Sections& middle, int lean, const Section** pair);

  // The values that an unknown has on a grid.
  struct Line {
    int unknown;
    std::vector<double> values;
  };
  Line GetGridLine(int support, int k) const;
  // Compares all neighbours on a grid. `findSections` gets a value of each line, and returns the sections there.
  template <class FindSections>
  void SearchGrid(const Line& first, const Line& second, const FindSections& findSections, const Report& report) const;
  void SearchSupport(int support, const Report& report) const;
  void SearchSurface(const Report& report) const;
  void SearchBorders(const Report& report) const;
  double GetLargest(int draft) const;  // angle that the domain allows
  std::vector<double> GetAngles(int draft) const;
  VekMathVector GetWay(int support, const double* place, double angle) const;
  // The values of a parameter of a support that lines of the grid have: `steps` steps, and some in short patches.
  std::vector<double> GetLines(int support, int k, int steps) const;
  void AddLinesAtBends(int support, int most, std::vector<double>* lines) const;  // along u and v
  VekSideSamples Sample(int support) const;

  const Formula& formula_;
  const VekMathIntervalND& domain_;
  const std::vector<int> steps_;
  const VekSideSamples samples_[3];
};
