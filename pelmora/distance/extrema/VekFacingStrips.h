#pragma once

#include <functional>
#include <vector>

class VekMathAxis;
class VekMathPoint;

// A shape that turns about an axis: its place at a share of the turn and one of the profile.
using VekPlaceOfTurn = std::function<VekMathPoint(double turn, double profile)>;

// Strips of two shapes, by shares of their turns.
struct VekFacingStrips {
  double shares[2][2];
  bool isMinor;  // of places on the axis it says nothing: others have them
};

// Between shapes that turn about one axis, distances are best where both places lie in one half plane, or at ends of
// the turns that face each other; the greatest ones across the axis. These strips hold all such places, the first one
// the best. None where a profile lies in no half plane.
std::vector<VekFacingStrips> VekFindFacingStrips(const VekMathAxis& axis, const VekPlaceOfTurn places[2],
                                                 bool wantsFarthest, double resolution);
