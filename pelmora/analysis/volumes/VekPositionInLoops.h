#pragma once

class VekCrvParam;
class VekPCurve;

// How a place in the parameter plane lies to closed loops of p-curves: fed with all of them, in any order and sense, it
// counts how often the line from the place towards growing u crosses them.
class VekPositionInLoops {
 public:
  VekPositionInLoops(double u, double v, double tolerance) : u_(u), v_(v), tolerance_(tolerance) {}
  void Add(const VekPCurve& curve, const VekCrvParam& start, const VekCrvParam& end);
  int Get() const { return isOnBorder_ ? 0 : isInside_ ? 1 : -1; }  // 1 inside, 0 on a loop, -1 outside

 private:
  void AddPiece(const VekPCurve& curve, double low, double high, double vLow, double vHigh, int depth);
  const double u_, v_, tolerance_;
  bool isInside_ = false, isOnBorder_ = false;
};
