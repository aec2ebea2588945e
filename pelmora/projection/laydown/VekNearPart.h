#pragma once

#include <deque>
#include <map>
#include <optional>
#include <utility>
#include <vector>

#include "VekBoxTree.h"
#include "VekMathPoint.h"

class VekCrvLimits;
class VekCurve;
class VekMathInterval;
class VekPatchBlock;
class VekSurface;
class VekSurLimits;

// The part of a surface that is nearer to a curve than a distance. It may consist of islands, as where deep valleys lie
// between ridges: no way leads from one island to another without going that far off.
//
// The surface is halved only where that helps to tell near from far, and only as far as one gets from the places that
// are asked about. So the answer costs as much as the islands on which these lie, whatever their form.
class VekNearPart {
 public:
  // What is nearer by less than the margin may be taken for near or far. The surface may be closed in u and v.
  VekNearPart(const VekSurface& surface, const VekSurLimits& limits, const bool isClosed[2], const VekCurve& curve,
              const VekCrvLimits& onCurve, double distance, double margin);

  // Whether a place as near to one point may lie on the same island as a place as near to the other one. Also true when
  // that takes too long to tell.
  bool MayJoin(const VekMathPoint& from, const VekMathPoint& to);

 private:
  enum class Kind : unsigned char { kUnknown, kFar, kNear, kMixed };
  struct Piece {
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
  int GetRoot(const int patch[2]);
  void Halve(int piece);
  void ReachAround(const VekMathPoint& point, const VekPatchBlock& block, int end);
  void ReachAround(const VekMathPoint& point, int piece, int end);
  void ReachBeside(int piece, int end);
  void ReachAlong(int piece, int k, bool isHigh, double value, double low, double high, int end);
  void Reach(int piece, int end);
  double GetLow(int k, int patch) const;

  const VekSurface& surface_;
  const double distance_, margin_;
  bool isWithinMost_ = true;       // of the limits of the surface
  bool isClosed_[2], isPoint_[4];  // sides: low u, low v, high u, high v
  double low_[2], high_[2];
  int first_[2], last_[2];  // patches
  std::vector<Chord> chords_;
  std::optional<VekBoxTree> boxes_;  // of the chords
  std::deque<Piece> pieces_;
  std::map<std::pair<int, int>, int> roots_;  // of patches
  VekMathPoint ends_[2];
  std::vector<std::pair<double, int>> waiting_[2];  // a heap: those nearest to the other end first
  bool isJoined_ = false;
};
