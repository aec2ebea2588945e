#pragma once

#include <vector>

class VekBlendSides;
class VekConnectEquation;
class VekMathIntervalND;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// Appends the balls that touch an edge at some places of it, or a surface on some of its lines: what lies between two
// of these places is short. So blends are found that end where edge and surface touch, and no march begins. The
// equation begins with the unknowns of both sides; `distance`: between contacts, at most; `samples`: for each unknown.
void VekFindAcross(VekSoftwareConfiguration* configuration, VekConnectEquation& equation, const VekBlendSides& sides,
                   double distance, const VekMathIntervalND& domain, const std::vector<int>& samples,
                   const VekTolerance& tolerance, VekMathSetOfPointsND& places);
