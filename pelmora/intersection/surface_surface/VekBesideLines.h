#pragma once

#include <memory>
#include <vector>

class VekMathImplicitSystem;
class VekMathIntervalND;
class VekMathSetOfPointsNDWithVectors;
class VekSurSurPair;

// Where a curve crosses a line at which second derivatives of a surface jump, it bends evenly in space, but not in the
// parameters. An arc that led over the line would bend wrongly beside it, however short it is.
//
// Returns the track with a place close to either side of each such line, or null where it crosses none. Arcs between
// these places bend as their own side does; only the tiny ones over the lines don't. `nodes`: the places added, at
// which arcs must end. `system`: that of the track, in the part of the domain where it lies.
std::unique_ptr<VekMathSetOfPointsNDWithVectors> VekAddPlacesBesideLines(const VekSurSurPair& pair,
                                                                         VekMathImplicitSystem& system,
                                                                         const VekMathIntervalND& part,
                                                                         const VekMathSetOfPointsNDWithVectors& track,
                                                                         std::vector<int>& nodes);
