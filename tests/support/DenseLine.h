/*
 * Turns curves into one row of sample points and measures how far other points lie from the
 * segments between neighbours. Add appends to the row, so curves added one after the other are
 * joined by a segment from the end of one to the start of the next.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekMathPoint.h"

// A row of points, and the distance of others to the line through them.
class DenseLine {
 public:
  void Add(const VekCurve* curve, const VekCrvLimits& limits, int samples = 2000) {
    for (int i = 0; i <= samples; ++i) {
      VekCrvParam at;
      at.SetParam(i / double(samples), limits.GetLow(), limits.GetHigh());
      points_.push_back(curve->EvalPoint(at));
    }
  }
  double GetDistance(const VekMathPoint& p) const {
    double least = HUGE_VAL;
    for (size_t i = 1; i < points_.size(); ++i) {
      const VekMathVector chord = points_[i] - points_[i - 1], gap = p - points_[i - 1];
      // The clamp keeps the foot on the segment: a chord (2,0,0) with a gap (3,1,0) has the share
      // 6/4, cut to 1, and the squared distance 2.
      const double square = chord * chord, share = square > 0 ? std::clamp(gap * chord / square, 0., 1.) : 0;
      least = std::min(least, (gap - share * chord).SquareNorm());
    }
    return std::sqrt(least);
  }
  double GetGreatestDistance(const DenseLine& other, int every) const {  // of these points from the other line
    double most = 0;
    for (size_t i = 0; i < points_.size(); i += static_cast<size_t>(every))
      most = std::max(most, other.GetDistance(points_[i]));
    return most;
  }
  bool IsEmpty() const { return points_.empty(); }
  const VekMathPoint& First() const { return points_.front(); }
  const VekMathPoint& Last() const { return points_.back(); }

 private:
  std::vector<VekMathPoint> points_;
};
