#pragma once

#include <vector>

struct VekStretchPair;
class VekCurve;
class VekReturningCurves;

struct VekSharedArcs {
  double from[2], to[2];  // global values on both curves; the first ones rise
};

// What two curves share where their arcs run side by side, at a distance within the tolerance. Such arcs are nearest to
// each other anywhere: their nearest places do not show where the shared stretch begins and ends.
class VekArcsSideBySide {
 public:
  using Stretch = VekSharedArcs;
  static constexpr double kMeets = 1e-3;  // tolerances: curves so near each other count as meeting exactly

  VekArcsSideBySide(const VekCurve* const curves[2], double tolerance)
      : curve_{curves[0], curves[1]}, tolerance_(tolerance) {}

  // Adds two arcs that may be near each other; their boxes are not asked. Returns what they share. When they were seen
  // to run along each other, these are several stretches if one of the arcs turns back: no solution tells where.
  std::vector<Stretch> Add(const VekStretchPair& pair, bool areAlong);
  bool IsEmpty() const { return parts_.empty(); }  // no arcs share anything
  // Rows of what arcs share, each going on from the one before over corners within the tolerance. None if all of them
  // lie on each other: then the ends are among the places where the curves meet.
  std::vector<std::vector<Stretch>> Join(const VekReturningCurves& ways) const;

 private:
  struct Part : Stretch {
    int arc[2];
    bool reaches[2][2];  // at its start and end, by curves: the end of that arc
  };
  bool AddPart(const VekStretchPair& pair);
  double GetGap(const double w[2]) const;
  bool AreNear(const Part& part) const;
  bool GoesOn(const Part& part, const Part& next) const;

  const VekCurve* const curve_[2];
  const double tolerance_;
  bool areApart_ = false;
  std::vector<Part> parts_;
};
