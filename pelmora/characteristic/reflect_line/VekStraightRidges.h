#pragma once

#include <functional>
#include <vector>

#include "VekReflectPlane.h"

// Where the normal points along the light, or against it, the equation has no slope: lines are found only where they
// run along an iso line, as on surfaces that were turned or extruded, and on parts of others. `patches`: where to look.
std::vector<VekReflectTrack> VekFindReflectRidges(const VekReflectPlane& plane,
                                                  const std::vector<VekSmoothCell>& patches);

// What a ridge is in one patch.
enum class VekPartOfRidge { kNone, kKnown, kWanted };

// Cuts ridges where they are none, and keeps what has a wanted part: all of it, also where marches find the line.
void VekKeepPartsOfRidges(const VekReflectPlane& plane, std::vector<VekReflectTrack>& ridges,
                          const std::function<VekPartOfRidge(const VekMathSetOfPointsNDWithVectors&)>& judge);
