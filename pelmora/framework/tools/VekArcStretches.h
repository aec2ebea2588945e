#pragma once

#include <vector>

#include "VekCrvParam.h"
#include "VekMathBox.h"

class VekCrvLimits;
class VekCurve;
class VekMathVector;
class VekPCurve;

// The part of one arc of a curve that lies inside a search, by local values, with a box around it.
struct VekArcStretch {
  int arc;
  double low, high;
  VekMathBox box;
};

// An arc that winds, as a spring does, may come near to another one in many of its turns. A search gets one stretch
// that holds all of them, or one for each: then it skips what lies between, but meets the same two arcs several times.
enum class VekWindingArcs { kInOnePiece, kTurnByTurn };

// The stretches of two curves within their limits, which may go beyond the curves, that may come within a distance of
// each other, in pairs. Ends of arcs too short to matter are left out. Each stretch is smooth: an arc that crosses a
// crease of its surface has several.
struct VekStretchPair {
  VekArcStretch on[2];
};
std::vector<VekStretchPair> VekFindNearStretches(const VekCurve* const curves[2], const VekCrvLimits limits[2],
                                                 double distance, VekWindingArcs winding = VekWindingArcs::kInOnePiece);

// The two halves of a pair, cut in the middle of its longer stretch, as far as their boxes come within the distance:
// for searches that a solver gives up. None where nothing can be cut any more.
std::vector<VekStretchPair> VekHalveStretches(const VekCurve* const curves[2], const VekStretchPair& pair,
                                              double distance);

// The pairs of parts between the cusps of both arcs, for arcs that run together: what they share ends where one of them
// turns back. None when neither has a cusp.
std::vector<VekStretchPair> VekCutAtCusps(const VekCurve* const curves[2], const VekStretchPair& pair);

// The arcs of a p-curve within limits, in their order, with boxes of the parameter plane, flat in z.
std::vector<VekArcStretch> VekGetArcStretchesUV(const VekPCurve* curve, const VekCrvLimits& limits);

// For a place where a stretch comes nearest to something: whether its neighbour, over the end on which the place
// stands, comes nearer still. `between` runs from there to the curve. The ends of the limits have no neighbour.
bool VekGetsNearerNextDoor(const VekCurve* curve, const VekCrvParam& place, const VekMathVector& between,
                           const VekCrvLimits& limits);
