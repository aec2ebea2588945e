#pragma once

#include <memory>

class VekMathImplicitSystem;
class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekMathSetOfPointsNDWithVectors;
class VekSurSurPair;

// Arcs follow the true curve much closer than the resolution, because blends are built on them. In resolutions.
constexpr double kArcTolerance = 0.01;

using VekArcSets = std::unique_ptr<VekMathSetOfPointsND>[4];  // parameters, places, first and second derivatives

// Makes arcs that follow the track of an intersection curve on both surfaces. False when there are none. `contact`: the
// system of a track along which the surfaces touch, null where they cross. `smoothPart`: null for the whole domain.
bool VekFollowTrack(const VekSurSurPair& pair, const VekMathSetOfPointsNDWithVectors& track,
                    VekMathImplicitSystem* contact, const VekMathIntervalND* smoothPart, bool takesFewArcs,
                    bool checksArcs, VekArcSets& sets);
