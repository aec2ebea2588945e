#pragma once

#include <array>
#include <functional>
#include <optional>
#include <vector>

#include "VekBoxTree.h"
#include "VekDraftBothSidesEquation.h"
#include "VekSideSamples.h"
#include "VekSurfaceParts.h"

// Finds places on all solutions of two drafts that meet on a surface.
//
// One place determines nearly a whole section: from a support the draft leads to the surface, from the surface drafts
// lead back to both supports. Only the condition that ties both angles is open. It is evaluated on a grid over each
// side, and closer together along the borders of the surface: where it changes its sign between neighbours, a solution
// passes. Where a side bends within a cell of its grid, the cell has a closer grid of its own, so that the work grows
// with the patches that bend. The grid over the surface finds those in short stretches of the supports: beyond a
// stretch drafts pass by the surface, and there is nothing to compare. A solution that fits between the lines of all
// grids and meets no border is missed.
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
  // Finds the section whose contacts are nearest to those of another one. Borrows the sections.
  class Neighbours {
   public:
    explicit Neighbours(const Sections& sections);
    const Section& Find(const Section& to) const;
    bool HasOtherSign(const Section& than, int lean) const { return hasSign_[lean][!(than.rests[lean] < 0)]; }

   private:
    const Sections& sections_;
    bool hasSign_[4][2] = {};         // of the open condition: positive, negative
    std::optional<VekBoxTree> tree_;  // of many: the places of one contact
    int sorted_ = 0;                  // that contact
    VekMathBox boxes_[3];             // around all places of each
  };
  Sections FindHalfway(const Section& a, const Section& b) const;  // between their places on the surface
  static bool Halve(const Neighbours& middle, int lean, const Section** pair);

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
  // The same, and once more in the cells of that grid in which the side bends.
  template <class FindSections>
  void SearchWithBends(int side, const Line& first, const Line& second, const FindSections& findSections,
                       const Report& report) const;
  // Compares sections beside the places where lines over a support pass its least angle, which one of the drafts often
  // nearly has: the stretch in which they reach the other support, too, may be shorter than a cell.
  template <class FindSections>
  void SearchLeastAngle(int support, const Line& first, const Line& second, const FindSections& findSections,
                        const Report& report) const;
  // The values of a parameter of a support that lines of the grid have: `steps` steps, and some in short patches.
  std::vector<double> GetLines(int support, int k, int steps) const;
  VekSideSamples SampleCurve(int support) const;
  VekSurfaceParts CutSurface(int side) const;
  const VekSurfaceParts& GetParts(int side) const { return surfaces_[side - (Params == 1 ? 2 : 0)]; }
  const VekSurfaceCutter::Slopes* GetSlopes(int side) const {
    return Params == 2 && side < 2 ? &slopes_[side] : nullptr;
  }
  bool MayLeaveFrom(int support, const double* place) const;  // under an angle that is allowed

  const Formula& formula_;
  const VekMathIntervalND& domain_;
  const std::vector<int> steps_;
  VekSurfaceCutter::Slopes slopes_[2];
  std::vector<VekSideSamples> curves_;
  std::vector<VekSurfaceParts> surfaces_;
};
