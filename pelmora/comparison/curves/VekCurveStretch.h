#pragma once

#include <cstddef>
#include <vector>

class VekCrvParam;
class VekCurve;
class VekMathPoint;
class VekMathVector;

// A part of a curve as it is walked from one end to the other. Places are counted in parameter from the start on, so
// they grow whatever the sense of the curve.
//
// The part consists of smooth pieces: the arcs of the curve and, on a surface, what it runs through of each patch.
class VekCurveStretch {
 public:
  VekCurveStretch(const VekCurve& curve, const VekCrvParam& start, const VekCrvParam& end);

  double GetLength() const { return length_; }
  int GetNumberOfPieces() const { return static_cast<int>(pieces_.size()); }
  double GetPieceStart(int piece) const { return piece > 0 ? pieces_[static_cast<size_t>(piece) - 1].end : 0; }
  double GetPieceEnd(int piece) const { return pieces_[static_cast<size_t>(piece)].end; }
  double GetParam(double place) const;  // the global value; exact at both ends

  // Derivatives by the place, those of the piece given: one-sided where it ends. Null: not wanted.
  void Eval(int piece, double place, VekMathPoint& point, VekMathVector* d1 = nullptr,
            VekMathVector* d2 = nullptr) const;

 private:
  struct Piece {
    double end;     // place
    double origin;  // global value where the arc's own values start
    int arc;
  };
  const VekCurve& curve_;
  double start_, end_, length_, sense_;
  std::vector<Piece> pieces_;  // never empty
};
