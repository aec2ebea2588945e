#pragma once

class VekProjectionPair;

// How far the places of the curve are at most from their nearest feet on the surface; negative when it does not pay to
// know that, or when the nearest place of the surface may be no foot, as on a border or a crease.
double VekBoundNearestFeet(const VekProjectionPair& pair);
