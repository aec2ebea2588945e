#pragma once

class VekCrvParam;
class VekPCurve;

// How a place in the parameter plane lies to closed loops of p-curves: fed with all of them, in any order and sense, it
// counts how often the line from the place towards growing u crosses them.
class VekPositionInLoops {
 public:
  // `gap`: how far the ends of curves that follow each other may be apart. `endsInside`: whether that line ends inside
  // the loops, at the seam of the surface.
  VekPositionInLoops(double u, double v, double tolerance, double gap, bool endsInside)
      : u_(u), v_(v), tolerance_(tolerance), gap_(gap), isInside_(endsInside) {}
  void Add(const VekPCurve& curve, const VekCrvParam& start, const VekCrvParam& end);
  int Get() const { return isOnBorder_ ? 0 : isInside_ ? 1 : -1; }  // 1 inside, 0 on a loop, -1 outside

 private:
  void AddPiece(const VekPCurve& curve, double low, double high, double vLow, double vHigh, int depth);
  double GetEnd(const VekPCurve& curve, double t) const;
  const double u_, v_, tolerance_, gap_;
  bool isInside_, isOnBorder_ = false;
};
