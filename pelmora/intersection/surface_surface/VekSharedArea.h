#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "VekCommonPart.h"
#include "VekOverlapFollower.h"

class VekSurSurPair;
class VekSurSurResultCurve;

// The areas over which two surfaces lie on each other, also where they part inside both.
//
// Surfaces that are one over a part of a patch are one over all of it, so such areas consist of whole cells: patches of
// both surfaces, as far as these lie over each other. They are explored from cell to cell. Sides of cells beyond which
// the surfaces part are the border. From its corners, lines may go on along which the surfaces only touch.
class VekSharedArea {
 public:
  explicit VekSharedArea(const std::shared_ptr<VekSurSurPair>& pair);

  bool IsCheap() const;  // to explore: there are few lines
  // Explores the area around a place where the surfaces touch; nothing when they touch along a curve or in a point.
  void Explore(const double* place);
  // Whether surfaces that lie on each other are not the same there, but approximations.
  bool HasApproximations() const { return hasApproximations_; }
  // The whole border of all that was explored, in as few pieces as it has corners.
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeBorders() const { return MakeCurves(found_.borders, false); }
  // The lines on which the surfaces touch, and part on both sides.
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeContacts() const { return MakeCurves(found_.contacts, true); }

 private:
  using Place = VekCommonPart::Place;
  using Cells = std::array<std::ptrdiff_t, 4>;  // two cells, by the numbers of the lines before them
  struct Start {                                // cells, and a place that both have
    Cells cells;
    Place place;
  };
  struct Piece {  // of the line on which unknown k has the value number `line`
    int k;
    size_t line;
    Place start, middle, end;
    int inside;  // on which side of a border the area lies: 1 towards higher values of k, or -1
  };
  void SetNear(double near);
  bool ExploreApproximations(const double* place);
  void ExploreAround(const Place& place);
  void AddCells(const Place& place);
  const VekCommonPart& Compare(const Cells& cells, const Place& given);
  void AddFold(const Piece& piece);
  bool EndsAtLines(const Piece& piece) const;
  bool IsOnOuterBorder(const Piece& piece) const;
  bool AreApart(std::vector<double> gaps) const;
  bool PartClearly(const Piece& border) const;
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeCurves(std::vector<Piece> pieces, bool areContacts) const;

  const std::shared_ptr<VekSurSurPair> pair_;
  std::vector<double> lines_[4];  // increasing, with the bounds of the domain
  double near_;                   // how far apart the surfaces may be where they coincide, in resolutions
  std::optional<VekOverlapFollower> follower_;
  std::map<Cells, VekCommonPart> parts_;
  std::vector<Start> open_;                     // cells that were not explored yet
  struct Found {
    std::set<Cells> explored;
    std::vector<Piece> borders, contacts;
    std::vector<double> gaps;  // between the surfaces, on lines inside areas
  } found_;
  bool hasApproximations_ = false, areOne_ = false;  // the surfaces, where they coincide
};
