#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"

class VekCurve;

// How far two limited curves lie apart, by their points alone: a record is compared without the operators that it may
// have recorded. Both curves are sampled within every arc, and each sample is projected on the other curve, so the
// answer is exact at the samples and never too large.
class VekCurveDeviation {
 public:
  VekCurveDeviation(const VekCurve* curve, const VekCrvLimits& limits);
  // The largest distance from a sample of either curve to the other one.
  double GetDistanceTo(const VekCurveDeviation& other) const;

 private:
  // A stretch of one arc with its ends and its middle.
  struct Segment {
    int arc;
    double low, high;  // local values
    VekMathPoint ends[2];
    VekMathVector tangents[2];
    VekMathPoint middle;
    double sag;  // of the middle over the chord; the curve leaves the two halves by less
  };
  struct Block {  // neighbouring segments
    size_t first, last;
    VekMathBox box;  // contains them
  };
  void AddArc(int arc, double low, double high, int segments);
  double GetLargestDistance(const VekCurveDeviation& from) const;           // of the samples of `from` to this curve
  double GetSquareDistance(const VekMathPoint& point, size_t& near) const;  // `near`: a guess, then the segment found
  double Project(const VekMathPoint& point, const Segment& segment) const;  // the squared distance

  const VekCurve* curve_;
  std::vector<Segment> segments_;
  std::vector<Block> blocks_;
};
