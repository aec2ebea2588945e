#pragma once

#include <array>
#include <deque>
#include <functional>
#include <vector>

#include "VekBlendSides.h"
#include "VekMathInterval.h"
#include "VekPlacesInSpace.h"
#include "VekTriTangentCell.h"

class VekMathIntervalND;

// Leads to all sections that touch three surfaces: cuts the supports and the range of radii until each triple of cells
// either surely holds no section, or holds one stretch of them that is nearly straight.
//
// Each section lies on a ball that touches the outer supports. So its centre stands above all three contacts, and where
// cells are nearly flat that is linear in the seven unknowns, up to remainders: the solution is a line, and where that
// misses the cells by more there is none. Planes are exact whatever their size, and so are cylinders along their axis:
// only what bends is cut.
//
// Where supports lie in each other, or a ball may go anywhere, triples stay unclear however small they are. So after a
// while the search cuts them only until no surface turns by much there, and leads to a place in each of these. Where
// these are very many, and of no use, it leaves the rest.
class VekTriTangentSearch {
 public:
  // The unit vector from the middle contact to the centre, by the unit normals at the contacts and the way from one
  // outer contact to the other, of any length. None: it is the middle normal.
  using Arm = std::function<VekMathVector(const VekMathVector* normals, const VekMathVector& chord)>;
  // A fillet whose sections all turn by less is none that anybody would miss. Nor is one whose middle contact lies
  // beside an outer one all along, as where these supports continue each other. In radians.
  static constexpr double kLeastTurn = 0.03, kLeastPart = 0.015;
  // `obstacles`: for each support, places that a ball which touches it must be clear of.
  VekTriTangentSearch(const VekBlendSides& sides, const VekMathIntervalND& domain, Arm findArm,
                      const std::vector<VekMathVector>* obstacles);
  // Positive where the middle contact of an arc lies beside it: so it touches only two supports.
  static double MeasureBesideArc(const VekMathVector* normals);
  // The parameters of a place near the next stretch, or of one that may be near one. False: there is none left.
  bool Next(double* x);
  // The parameters around the last place, if there may be no section: who gets beyond them is led to another one.
  const VekMathInterval* GetSurroundings() const { return isGuess_ ? surroundings_ : nullptr; }
  // Reports a section that was found.
  void Confirm(const double* x);

 private:
  struct Triple {
    int cells[3];
    VekMathInterval radii;  // of the balls
  };
  struct Model;

  const VekTriTangentCell& GetCell(const Triple& triple, int i) const { return trees_[i][size_t(triple.cells[i])]; }
  void AddCell(int side, const double* low, const double* high, int sheet) {
    trees_[side].emplace_back(sides_[side], low, high, sheet, obstacles_[side]);
  }
  bool NarrowRadii(Triple& triple) const;
  bool IsBesideArc(const Triple& triple) const;
  void StandUpright(const Triple& triple, Model& model) const;
  bool LeanMiddle(const Triple& triple, Model& model) const;
  bool FindMeetings(const Triple& triple, Model& model, VekMathInterval& radii) const;
  bool MayVanish(const Triple& triple) const;
  bool Cut(const Triple& triple);
  int FindSmallest(const Triple& triple) const;
  bool IsKnown(const Triple& triple);
  bool IsHopeless(const Triple& triple);
  void GuessContacts(const Triple& triple, double* at) const;

  const VekBlendSides& sides_;
  const Arm findArm_;
  const std::vector<VekMathVector>* const obstacles_;
  const double least_;        // shorter ways count as none
  const double leastRadius_;  // of the search
  std::deque<VekTriTangentCell> trees_[3];
  std::deque<Triple> triples_;
  int count_ = 0;
  bool isGuess_ = false;
  int last_[3] = {};  // the cells of the last place
  VekMathInterval surroundings_[6];
  std::vector<std::array<double, 6>> finds_;
  VekPlacesInSpace places_[3];  // their contacts
};
