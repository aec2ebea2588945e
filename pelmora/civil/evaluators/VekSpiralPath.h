#pragma once

#include <array>
#include <vector>

class VekSpiralThetaFunctionOfLength;

// The curve that follows from the angle of its tangent: the integral of (cos theta, sin theta) from 0, to rounding.
//
// The transition is cut into pieces over which it turns little, and the curve is a power series on each, so that a
// point costs about as much as a sine and a cosine. The pieces are made for a transition by its first point.
class VekSpiralPath {
 public:
  void Reset() { pieces_.clear(); }  // after a change of the function
  void Eval(const VekSpiralThetaFunctionOfLength& theta, double s, double xy[2]) const;

 private:
  static constexpr int kTerms = 16;
  // The point at `middle` + t * `half` is the sum of terms[k] t^k, for t from -1 to 1.
  struct Piece {
    double middle, half;
    std::array<std::array<double, 2>, kTerms> terms;
    void Eval(double s, double xy[2]) const;
  };
  static Piece MakePiece(const VekSpiralThetaFunctionOfLength& theta, double from, double to, const double start[2]);
  void Build(const VekSpiralThetaFunctionOfLength& theta) const;
  void Continue(const VekSpiralThetaFunctionOfLength& theta, double s, double xy[2]) const;

  mutable std::vector<Piece> pieces_;  // of one length, from 0 on; as many before as behind the middle
  mutable double perLength_ = 0;       // pieces a length
};
