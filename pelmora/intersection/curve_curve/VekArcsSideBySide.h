#pragma once

#include <vector>

struct VekStretchPair;
class VekCurve;
class VekReturningCurves;

// What two curves share where their arcs run side by side, at a distance within the tolerance. Such arcs are nearest to
// each other anywhere: their nearest places do not show where the shared stretch begins and ends.
class VekArcsSideBySide {
 public:
  struct Stretch {
    double from[2], to[2];  // global values on both curves; the first ones rise
  };

  VekArcsSideBySide(const VekCurve* const curves[2], double tolerance)
      : curve_{curves[0], curves[1]}, tolerance_(tolerance) {}

  // Adds two arcs that may be near each other; their boxes are not asked. A shared stretch ends where one of them turns
  // back, and no solution tells where: when the arcs were seen to run along each other, returns what they share on
  // either side of such places.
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
