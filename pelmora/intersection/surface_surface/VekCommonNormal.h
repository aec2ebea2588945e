#pragma once

#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"

class VekSurSurPair;
struct VekCrease;

// Moves a place to where both surfaces have one normal and lie over each other along it, inside the domain. Steps of
// least length keep it near where there is a whole curve of such places. With `fixed`, that unknown gets the given
// value.
//
// Beside a straight contact even such steps lead along it, to where the surfaces bend alike in all directions. With
// `staysBeside` the first ones only go across the direction in which they bend most alike.
void VekMoveToCommonNormal(const VekSurSurPair& pair, double* x, int fixed = -1, double value = 0,
                           bool staysBeside = false);

// A blend touches its support only as exactly as it was made. It may dive under by less than can be seen, and come up
// again so far off, in resolutions: that is one contact.
constexpr double kBesideContact = 30;
// Beyond the border of a region in which they coincide, surfaces part slowly: so far from it they may still touch.
constexpr double kBesideRegion = 500;
// Whether surfaces that lie close together at a place run straight towards a crossing so far off. Those that only touch
// there are parallel, and come to the crossing because they bend.
bool VekHeadForCrossing(const VekSurSurPair& pair, const double* x, double distance);
// Whether surfaces that meet at a place cross there: then they part as fast as their angle says, up to another place so
// far off. Those that only touch part because they bend.
bool VekCrossAt(const VekSurSurPair& pair, const double* x, const double* other, double distance);
// Whether the surfaces cross no farther off than that, on both sides of a curve on which they nearly coincide.
bool VekIsOneContact(const VekSurSurPair& pair, const double* x);
// The same at a place on such a curve. From there the nearest common normal may lie far along it.
bool VekIsOneContactHere(const VekSurSurPair& pair, const double* x);
// The same, but only where they do cross beside the place.
bool VekIsThinCrossing(const VekSurSurPair& pair, const double* x);

// Decides whether the surfaces cross, touch or are apart around the common normal beside a place, also at poles.
VekFunctionIntersectionSurSur::VekSurSurMeeting VekJudgeMeeting(const VekSurSurPair& pair, const double* x);

// Whether a crease is a curve of its own at a place where it lies on the other surface: to both sides one surface
// leaves the other. They cross there, or touch.
bool VekMeetOnCrease(const VekSurSurPair& pair, const VekCrease& crease, const double* x);
