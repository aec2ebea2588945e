#pragma once

#include <functional>
#include <vector>

#include "VekCreasedDescent.h"
#include "VekMathPoint.h"

// A pair of places of two shapes at which their distance is better than beside them.
struct VekBestPlaces {
  std::vector<double> x;  // the parameters of both
  double distance;        // its opposite where the farthest ones are looked for
  VekMathPoint on[2];
};

// Which parameters move to where the distance is best near by.
enum class VekMoves { kNone, kSecondShape, kAll };
// Moves parameters, and fills in the rest.
using VekMovePlaces = std::function<void(VekBestPlaces&, VekMoves)>;

// Where shapes run alongside or lie on each other, such pairs fill lines and areas. Of each of these one pair is kept,
// the best; pairs that stand alone all stay. With an empty function, only pairs that coincide within the resolution are
// merged.
std::vector<VekBestPlaces> VekKeepOneOfEach(std::vector<VekBestPlaces> found,
                                            const std::vector<VekCreasedDescent::Variable>& variables,
                                            double resolution, const VekMovePlaces& move);
