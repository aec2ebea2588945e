#pragma once

#include <optional>
#include <vector>

class VekBlendSides;
class VekSoftwareConfiguration;
class VekTolerance;
struct VekBlendArc;
struct VekBlendLayout;

// Which support is too narrow for the ball.
enum VekBlendTwist {
  VekBlendNoTwist = 0,
  VekBlendFirstTwists = 1,
  VekBlendSecondTwists = 2,
  VekBlendTwistsInside = 3,  // neither: the middle of the sections folds
  VekBlendBothTwist = 4,
  VekBlendTwistsSomehow = 5  // the ball rests: not known
};

struct VekBlendTwistZone {
  double start, end;  // of the arc's parameter
  int kind;           // VekBlendTwist
};

// Where a blend folds back over itself: some part of a section moves against its centre, as a contact does on a support
// that bends more than the ball, or whole sections run back against the start. In the order of the arc; folds of no
// more than the resolution are none. Sections are arcs, or conics when the weight of their poles is given, or straight
// when the layout has no centre; for those both sides must have normals.
std::vector<VekBlendTwistZone> VekFindTwists(const VekBlendArc& arc, const VekBlendLayout& layout,
                                             const VekBlendSides& sides, const VekTolerance& tolerance,
                                             VekSoftwareConfiguration* configuration,
                                             std::optional<double> conicWeight = std::nullopt);
// Whether a contact runs against the centres all along the arc, as that of a ball in a hole narrower than itself. Then
// no part of the blend can be used.
bool VekIsFoldedAllAlong(const VekBlendArc& arc, const VekBlendLayout& layout, const VekBlendSides& sides,
                         const VekTolerance& tolerance, VekSoftwareConfiguration* configuration);
// Where a chamfer has a bad shape: a contact runs askew of the sections, by more than 14 degrees. That is due to the
// support which bends more towards the blend.
std::vector<VekBlendTwistZone> VekFindBadShapes(const VekBlendArc& arc, const VekBlendLayout& layout,
                                                const VekBlendSides& sides, const VekTolerance& tolerance,
                                                VekSoftwareConfiguration* configuration);
// Where a blend shows which way it runs: at its start, else in its middle, unless it is twisted there.
double VekFindSoundPlace(const VekBlendArc& arc, const VekBlendLayout& layout, const VekBlendSides& sides,
                         const VekTolerance& tolerance, VekSoftwareConfiguration* configuration,
                         std::optional<double> conicWeight = std::nullopt);
