#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "VekMathAxis.h"
#include "VekSurLimits.h"

class VekSurface;
class VekTolerance;

constexpr double kProfileStrip = 1e-6;  // of a turn: what stands for a profile

// A shape that turns about an axis.
struct VekTurningShape {
  VekMathAxis axis;
  std::function<VekMathPoint(double turn, double profile)> place;  // at shares of the turn and of the profile
  bool isWholeBall = false;                                        // it turns about any axis through its centre
  std::vector<double> judged = {};  // shares by which the profile is judged; empty: evenly spread ones
};

// Strips of two shapes, by shares of their turns.
struct VekFacingStrips {
  double shares[2][2] = {{0, 1}, {0, 1}};
  // Whether a pair of places is a result of these strips, or only the best that they hold.
  bool Holds(const VekMathPoint& onFirst, const VekMathPoint& onSecond, double resolution) const;
  enum class OnAxis { kAny, kNone, kBoth } onAxis = OnAxis::kAny;  // how many of a pair may lie there
  VekMathAxis axis;
  int turning = -1;        // the shape that turns all round, where only the other one is a strip
  bool isAcross = false;   // only pairs across the axis are results, and none of the strips is known to hold the best
  bool isHalf = false;     // two pairs that hold all places only together: a result of one may lead on in the other
  bool isLevel = false;    // the strips run across straight lines, not along a profile: shares of their parameter
  int lines[2] = {1, 1};   // that parameter
  bool isRounded = false;  // the lines were written with few decimals
};

// Between shapes that turn about one axis, distances are best where both places lie in one half plane, or at ends of
// the turns that face each other; the greatest ones across the axis. These strips hold all such places, the first one
// the best. None where there is no common axis; where a profile crosses the axis, or lies in no half plane, only the
// greatest distances are searched so: between whole turns, or from a whole turn.
std::vector<VekFacingStrips> VekFindFacingStrips(const VekTurningShape shapes[2], bool wantsFarthest,
                                                 const VekTolerance& tolerance);

// Cylinders and extruded surfaces that run along one direction are nearest on lines. Strips at one level of both hold a
// place of each line. So do folded sheets as other programs write them, and their offsets: there rounding alone would
// tell one place of a line from the others. None for other surfaces.
std::optional<VekFacingStrips> VekFindFacingLevels(const VekSurface* const surfaces[2], const VekSurLimits limits[2],
                                                   const VekTolerance& tolerance);

// A part of a basic surface as a shape that turns, if it is one. Borrows both.
std::optional<VekTurningShape> VekFindTurn(const VekSurface& surface, const VekSurLimits& limits);
int VekGetAround(const VekSurface& surface);  // which of its parameters runs round: 0 or 1
// 1 for a shape that turns all round its axis, -1 for one that does so backwards, 0 for others.
int VekGetWholeTurn(const VekTurningShape& shape, const VekTolerance& tolerance);
VekSurLimits VekGetStrip(const VekSurface& surface, const VekSurLimits& limits, const VekFacingStrips& strips,
                         int side);
