#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "VekHeightPatches.h"

// The section of a surface with a plane, read from the signs of the distance between them.
//
// Patches are halved into cells until each one lies clearly off the plane, or the distance grows steadily through it,
// so that one line at most passes between two of its sides. What is left are cells in which the distance stands still:
// tiny ones in which lines cross, and others along which the surface comes near the plane and leaves it again. From
// these contacts are followed, by the distance to either hand alone: slopes mean nothing on flat ground.
//
// Neighbouring cells share their sides and the places on them, so lines go on from cell to cell. They end at borders,
// shared ground and each other only, and none is lost or found twice.
class VekSectionBySigns {
 public:
  using Place = VekHeightPatches::Place;
  // Touch: one place. Border: a stretch of the surface's own border that lies in the plane, or of a side of a
  // patch that rests on it. RegionBorder: goes around ground that lies in the plane, which is on its left; around a
  // hole, it is, too.
  enum Kind { Crossing, Contact, Touch, RegionBorder, Border };
  struct Line {
    Kind kind;
    bool isClosed;              // then it has its first place again at its end
    std::vector<Place> places;  // in pieces
  };

  VekSectionBySigns(const VekNurbsSurface& surface, const VekSurLimits& limits, const VekMathPlane& plane,
                    double resolution, bool cutsBorders = true);
  const std::vector<Line>& GetLines() const { return lines_; }
  // Whether the surface touches the plane along a free line, and is level nowhere. Then the other lines are not told.
  bool TouchesAlongCrest() const { return touchesAlongCrest_; }
  const VekHeightPatches& GetHeights() const { return heights_; }

 private:
  using Grid = std::int64_t;  // numbers of pieces and their halves
  static constexpr int kLevels = 30;
  static constexpr Grid kPiece = Grid(1) << kLevels;
  // Passed: the distance grows steadily. Valley: it may have a least value there. Knot: lines cross there. Ground: a
  // patch that lies in the plane.
  enum CellKind : char { Passed, Valley, Knot, Ground };
  struct Cell {
    Grid low[2], high[2];
    CellKind kind;
    bool isSteady[2];            // along u, along v
    std::optional<Place> still;  // of a knot: where the lines cross, if that is known
  };
  struct Corner {  // of a cell, on a line of constant u or v
    Grid line, at;
    auto operator<=>(const Corner&) const = default;
  };
  struct Root {
    Place x;  // in pieces
    int chords[2] = {-1, -1};
  };
  struct Chord {
    int ends[2], cell;
    bool isDone = false;
  };
  // Corners on lines in one direction, in their order. What lies between two neighbours is the same for the cells on
  // both sides.
  struct Sides {
    std::vector<Corner> corners;
    std::vector<signed char> signs;          // 0: not asked yet
    std::vector<int> roots;                  // between a corner and the next one
    std::vector<std::array<int, 2>> owners;  // cells on both sides in which the distance stands still
  };
  struct Chain {  // in pieces
    std::vector<Place> places;
    bool isClosed;
  };
  struct Stretch {  // of a border or side of a patch that is a line of its own
    int fixed;
    double line, low, high;
  };
  struct Shape;  // of the distance in a cell

  // --- Cells
  void Halve(Cell cell, int depth);
  Shape MeasureShape(const Cell& cell, const double* b) const;
  bool IsGround(const double* b, int depth) const;
  bool IsFlatter(const int patch[2], double height) const;
  std::optional<Place> FindCrossing(const Shape& shape, const double* b) const;
  const Place& GetSizes(int i, int j);

  // --- Lines between cells
  int GetSign(int fixed, size_t corner);
  int FindRoot(int fixed, size_t corner);
  void Link();
  void Connect(int cell, const std::vector<int>& roots, const std::vector<int>& signs);
  void EndAtKnots();
  Place GetStill(const Cell& cell) const;
  void FollowChains();
  // `p`, `q`: the ends in space.
  void Bend(const Chord& chord, const Place& from, const VekMathPoint& p, const Place& to, const VekMathPoint& q,
            int depth, std::vector<Place>& places);
  bool HasBothSides(const Chain& chain) const;

  // --- Ground in the plane, and borders
  bool IsGroundPatch(int i, int j) const {
    return isGround_[static_cast<size_t>(i) * static_cast<size_t>(end_[1]) + static_cast<size_t>(j)] != 0;
  }
  bool IsOnGround(const Place& x) const;  // or on its border
  void FollowGround();
  void FindBorders();
  void FindOnBorder(int fixed, double line);
  std::vector<Place> FindNearPlane(int fixed, double line) const;  // from low to high
  std::optional<Stretch> FindStretch(int fixed, double line, double low, double high, Place& nearest) const;
  void AddStretch(const Stretch& stretch);
  void FindLevelLines(int fixed, int line);
  bool IsOnStretch(const Place& x) const;  // of a border that lies in the plane
  bool OnlyTouches(const Place& x) const;

  double Eval(const Place& x) const { return heights_.Eval(x); }
  // --- Contacts
  void FindContacts();
  double GetWayToGround(const Place& x, Place* foot = nullptr, Place* corner = nullptr) const;
  double GetSize() const {  // of the whole surface
    return std::max(heights_.GetLength({0, 0.5 * end_[1]}, {end_[0], 0.5 * end_[1]}),
                    heights_.GetLength({0.5 * end_[0], 0}, {0.5 * end_[0], end_[1]}));
  }
  bool IsNothingBetween(const Place& x, const Place& other) const;
  bool FindEnd(const Place& x, Place& end) const;
  void EndOnOthers();
  void PassEnds(std::vector<Place>& places) const;
  void CutBorders();

  const VekHeightPatches heights_;
  const double resolution_, noise_;
  const bool cutsBorders_;  // where other lines end on them
  Place end_;               // of both parameters, in pieces
  std::vector<std::vector<double>> halves_;
  std::vector<Place> sizes_;  // of the patches, in space
  std::vector<Cell> cells_;
  std::vector<char> isGround_;  // by patch
  Sides sides_[2];              // lines of constant u, constant v
  std::vector<Root> roots_;
  std::vector<Chord> chords_;
  std::vector<Chain> chains_;
  std::vector<Stretch> stretches_;
  std::vector<Place> corners_;  // of cells, at which lines turn
  std::vector<Place> ends_;     // at which others are cut: of contacts, and where lines meet
  std::vector<Line> lines_;
  bool touchesAlongCrest_ = false;
};
