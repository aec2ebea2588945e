#pragma once

#include <functional>
#include <vector>

#include "VekReflectRidges.h"

// Where the angle is reached without a slope, lines can't be marched. Finds those that run along an iso line, as on
// surfaces that were turned or extruded, and on parts of others. They lie on borders of patches, or where the angle was
// seen to be touched. The touches on them are taken out of the list.
std::vector<VekReflectTrack> VekFindReflectRidges(const VekReflectPlane& plane,
                                                  const std::vector<VekSmoothCell>& patches,
                                                  std::vector<VekReflectTouch>& touches);

// What a ridge is in one patch.
enum class VekPartOfRidge { kNone, kKnown, kWanted };

// Cuts ridges where they are none, and keeps what has a wanted part: all of it, also where marches find the line.
void VekKeepPartsOfRidges(const VekReflectPlane& plane, std::vector<VekReflectTrack>& ridges,
                          const std::function<VekPartOfRidge(const VekMathSetOfPointsNDWithVectors&)>& judge);
