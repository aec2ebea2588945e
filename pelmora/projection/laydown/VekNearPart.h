#pragma once

#include <deque>
#include <map>
#include <optional>
#include <tuple>
#include <utility>
#include <vector>

#include "VekBoxTree.h"
#include "VekMathPoint.h"

class VekCrvLimits;
class VekCurve;
class VekMultiSurface;
class VekPatchBlock;
class VekSurface;

// The part of a grid of surfaces that is nearer to a curve than a distance. It may consist of islands, as where deep
// valleys lie between ridges: no way leads from one island to another without going that far off.
//
// The surfaces are halved only where that helps to tell near from far, and only as far as one gets from the places that
// are asked about. So the answer costs as much as the islands on which these lie, whatever their form.
class VekNearPart {
 public:
  // What is nearer by less than the margin may be taken for near or far. The grid may be closed in u and v. `boxes`: of
  // its cells, v running fastest.
  VekNearPart(const VekMultiSurface& surfaces, const VekBoxTree& boxes, const bool isClosed[2], const VekCurve& curve,
              const VekCrvLimits& onCurve, double distance, double margin);

  // Whether a place as near to one point may lie on the same island as a place as near to the other one. Also true when
  // that takes too long to tell, and when an island ends at a cell that does not meet the next one.
  bool MayJoin(const VekMathPoint& from, const VekMathPoint& to);

 private:
  enum class Kind : unsigned char { kUnknown, kFar, kNear, kMixed };
  struct Cell {
    int index = 0;
    const VekSurface* surface = nullptr;
    double low[2] = {0, 0}, high[2] = {0, 0};
    int first[2] = {0, 0}, last[2] = {0, 0};  // patches
    bool isWithinMost = true;                 // of the limits of the surface
    bool isPoint[4] = {};                     // sides: low u, low v, high u, high v

    double GetLow(int k, int patch) const;
  };
  struct Piece {
    const Cell* cell = nullptr;
    double low[2] = {0, 0}, high[2] = {0, 0};
    int patch[2] = {0, 0};
    int part = -1;  // the first of its two parts
    Kind kind = Kind::kUnknown;
    bool splitsU = false;
    unsigned char reached = 0;  // from which of the two points, as bits
    VekMathPoint middle = {};
  };
  // Of a piece, seen from a point or a chord of the curve.
  struct Bounds {
    double least, most;
    double change[2];  // of the distance along each parameter, to either side of the middle
  };
  struct Jet;
  struct Chord {
    VekMathPoint from, to;
  };
  void AddChords(const VekCurve& curve, double from, const VekMathPoint& start, double to, const VekMathPoint& end);
  static Bounds GetBounds(const Jet& jet, const VekMathPoint& seenFrom);
  Jet Expand(const Piece& piece) const;
  void Judge(Piece& piece) const;
  const Cell& GetCell(int index);
  int GetRoot(const Cell& cell, const int patch[2]);
  void Halve(int piece);
  void ReachAround(const VekMathPoint& point, const Cell& cell, const VekPatchBlock& block, int end);
  void ReachAround(const VekMathPoint& point, int piece, int end);
  void ReachBeside(int piece, int end);
  void ReachNextCell(const Piece& piece, int side, int end);
  void ReachAlong(int piece, int k, bool isHigh, double value, double low, double high, int end);
  void Reach(int piece, int end);

  const VekMultiSurface& surfaces_;
  const VekBoxTree& cellBoxes_;
  const int count_[2];  // of cells
  const bool isClosed_[2];
  const double distance_, margin_;
  std::map<int, Cell> cells_;  // those that were looked at
  size_t patches_ = 0;         // of these
  std::vector<Chord> chords_;
  std::optional<VekBoxTree> boxes_;  // of the chords
  std::deque<Piece> pieces_;
  std::map<std::tuple<const Cell*, int, int>, int> roots_;  // of patches
  VekMathPoint ends_[2];
  std::vector<std::pair<double, int>> waiting_[2];  // a heap: those nearest to the other end first
  bool isJoined_ = false;
};
