#pragma once

#include <array>
#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

#include "VekCommonPart.h"

class VekSurSurPair;
class VekSurSurResultCurve;

// The areas over which two surfaces lie on each other, also where they part inside both.
//
// Smooth surfaces that are one over a part of a cell are one over all of it, so such areas consist of whole cells of
// both surfaces, as far as these lie over each other. They are explored from cell to cell. Sides of cells beyond which
// the surfaces part are the border. From its corners, lines may go on along which the surfaces only touch.
class VekSharedArea {
 public:
  explicit VekSharedArea(const std::shared_ptr<VekSurSurPair>& pair);

  // Explores the area around a place where the surfaces touch, and the lines of contact there.
  void Explore(const double* place);
  // Explores every area, from all pairs of cells that lie near each other.
  void ExploreAll();
  bool HasBorders() const { return !borders_.empty(); }
  // The whole border of all that was explored, in as few pieces as it has corners.
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeBorders() const { return MakeCurves(borders_, false); }
  // The lines on which the surfaces touch, and part on both sides.
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeContacts() const { return MakeCurves(contacts_, true); }
  // A place on each side of a cell along which the surfaces cross. A curve that runs so may turn nowhere.
  const std::vector<std::array<double, 4>>& GetCrossings() const { return crossings_; }

 private:
  using Place = VekCommonPart::Place;
  using Cells = std::array<std::ptrdiff_t, 4>;  // one of either surface, by the numbers of the lines before them
  struct Piece {                                // of the line on which unknown k has the value number `line`
    int k;
    size_t line;
    Place start, middle, end;
    int inside;  // on which side of a border the area lies: 1 towards higher values of k, or -1
  };
  void AddCells(const Place& place);
  const VekCommonPart& Compare(const Cells& cells, const Place& given);
  Cells GetWhole(Cells cells) const;
  bool GoBeyond(const VekCommonPart::Side& side, Cells& cells) const;  // false where a surface ends there
  bool AreOne(const Cells& cells, const VekCommonPart& part) const;
  bool IsExplored(const Cells& cells) const { return explored_.contains(cells) || exploredNow_.contains(cells); }
  void LeaveContactOut(const Cells& start, std::set<Cells>& judged);  // if the area around is none
  void PassSide(const Cells& cells, const VekCommonPart& part, const VekCommonPart::Side& side);
  bool PartClearly(Cells cells, const VekCommonPart::Side& side);
  void AddBorder(const Cells& cells, Piece piece);
  void AddFold(const Piece& piece);
  bool EndsAtLines(const Piece& piece) const;
  std::vector<std::unique_ptr<VekSurSurResultCurve>> MakeCurves(std::vector<Piece> pieces, bool areContacts) const;

  const std::shared_ptr<VekSurSurPair> pair_;
  std::vector<double> lines_[4];  // increasing, with the bounds of the domain
  bool isDivided_[4] = {};        // into parts of one cell
  std::map<Cells, VekCommonPart> parts_;
  std::set<Cells> explored_, exploredNow_;     // before the present area, and for it
  std::set<Cells> parted_;                     // whole ones that are not one, though some of their parts are
  std::vector<std::pair<Cells, Place>> open_;  // not explored yet; with a place that both have
  std::vector<Piece> borders_, contacts_;
  std::vector<Place> crossings_;
  int parting_ = 0;  // across how many more borders the surfaces hardly part than clearly
};
