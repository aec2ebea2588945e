#pragma once

#include <vector>

#include "VekClash2DCrossing.h"
#include "VekGroups.h"

class VekClashBody;

// The outlines of two bodies, cut where they meet, and what of them bounds the common area.
//
// Meetings closer than the merge distance are one node. Between nodes an outline lies inside the other body, outside
// it, or on the other outline; one place in the middle decides. So at every node as many pieces of the border arrive as
// leave, however many edges meet there and whichever of the meetings were found twice.
class VekClash2DOverlay {
 public:
  enum State { Outside, Inside, Same, Opposite };  // the last two: on the other outline, matter on the same side or not
  struct Place {
    int edge;
    double t;
  };
  struct Piece {
    int side;
    Place from, to;  // in the sense of the loop
    int start, end;  // nodes
    State state;
    bool isThin;  // inside or outside, but never farther from the other outline than the reach
  };
  // Pieces with the matter on the left, one behind the other.
  using Loop = std::vector<const Piece*>;

  // Sets the codes of the crossings.
  VekClash2DOverlay(const VekClashBody& first, const VekClashBody& second, std::vector<VekClash2DCrossing>& crossings);

  const std::vector<Piece>& GetPieces() const { return pieces_; }
  // The body that lies in the other one as a whole: 0 or 1, -1 for none.
  int GetContained() const;
  // Leaves out areas that are thinner than the reach all along: there the outlines only touch. False when a border
  // could not be closed.
  bool FindBorders(std::vector<Loop>& borders) const;
  int GetNode(size_t crossing, bool atEnd = false) const { return GetRoot(static_cast<int>(2 * crossing + atEnd)); }
  // Crossings that are no stretches, by a node, and stretches by an edge of one body: both in their order.
  const std::vector<size_t>& GetCrossingsAt(int node) const { return atNodes_[static_cast<size_t>(node)]; }
  const std::vector<size_t>& GetStretches(int side, int edge) const {
    return stretches_[side][static_cast<size_t>(edge)];
  }
  bool RunsWithLoop(int side) const;  // whether borders pass pieces of a body in the sense of its loop

 private:
  double GetAbscissa(int side, const Place& place) const;
  VekMathPoint2D EvalAt(int side, double abscissa) const;
  Place GetPlace(int side, double abscissa) const;
  int GetRoot(int event) const { return static_cast<int>(nodes_.Find(static_cast<size_t>(event))); }
  void CutOutline(int side);
  State Judge(int side, const Place& place) const;
  bool IsOnBorder(const Piece& piece) const { return piece.state == Inside || (piece.state == Same && !piece.side); }
  std::vector<bool> FindBorderPieces() const;
  bool IsThin(int side, double from, double length) const;
  // Never farther from the other outline than the reach.
  static bool IsThin(const Piece& piece) { return piece.isThin || piece.state == Same || piece.state == Opposite; }
  bool IsThin(const Loop& border) const;
  double GetAngle(const Piece& piece, bool atEnd, double distance) const;

  const VekClashBody* bodies_[2];
  std::vector<VekClash2DCrossing>& crossings_;
  std::vector<double> starts_[2];     // of the edges, as lengths along the loop; its whole length last
  VekGroups nodes_;                   // of events: 2i and 2i + 1 are the ends of crossing i
  std::vector<Piece> pieces_;
  std::vector<std::vector<size_t>> stretches_[2], atNodes_;
};
