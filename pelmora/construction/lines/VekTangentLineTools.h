#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekCrvLimits.h"

class VekGeoFactory;
class VekLine;
class VekMathVector2D;
class VekOzmOperator;
class VekPCurve;
class VekPLine;
class VekSurParam;
class VekSurface;

// Where tangents of a curve pass through a place of its parameter plane, each line once, along the curve. False when
// the whole curve is such a line, or the search could not be completed. Runs on behalf of an operator with a factory.
bool VekFindTangentsThrough(const VekOzmOperator& op, const VekSurParam& place, const VekPCurve* curve,
                            const VekCrvLimits& limits, std::vector<VekCrvParam>& contacts);

// The contacts of the lines that touch two circles, in closed form. Circles that touch each other within the resolution
// have one line there. None when one of the curves is no circle, or both are the same.
std::optional<std::vector<std::array<VekCrvParam, 2>>> VekFindTangentsOfCircles(const VekPCurve* const curves[2],
                                                                                const VekCrvLimits limits[2]);

// Where two curves touch each other, or come as near to it as the resolution. One line touches both there, and one
// circle of each size; seen exactly, there are none or two, whose contacts lie a little beside the place.
struct VekTouch {
  std::array<VekCrvParam, 2> place;
  double gap = 0;                         // 0 also where the curves have one curvature
  std::array<double, 2> curvature{0, 0};  // seen to the left of the first curve

  // How far from the place contacts may lie on a curve: those of lines, or of circles with a curvature, seen likewise.
  double GetReach(int curve, double ofCircle = 0) const;
};
// Finds the one beside a pair of places where the curves are close to each other and run nearly along each other.
std::optional<VekTouch> VekFindTouchBeside(const VekPCurve* const curves[2], const VekCrvLimits limits[2],
                                           const std::array<VekCrvParam, 2>& start);

// All of them; false when the curves share a stretch.
bool VekFindTouches(VekGeoFactory* factory, const VekPCurve* const curves[2], const VekCrvLimits limits[2],
                    std::vector<VekTouch>& touches);

// The parts of both curves without the pairs of places around a touch. There chords are too short to have a direction,
// and no other line or circle is to be found.
std::vector<std::array<VekCrvLimits, 2>> VekCutAtTouches(const VekPCurve* const curves[2], const VekCrvLimits limits[2],
                                                         const std::vector<VekTouch>& touches);

// The parts of a curve that these leave out around places of touches, in their order. What is shorter than they are
// belongs to them: a search that cuts all curves alike would cut the others to its size. Then the parameters of such a
// place: a closed curve may have it at both ends.
std::vector<VekCrvLimits> VekGetPartsAround(const VekPCurve* curve, const VekCrvLimits& limits,
                                            const std::vector<double>& places);
std::vector<double> VekGetParametersOf(const VekPCurve* curve, const VekCrvLimits& limits, const VekCrvParam& place);

// The resolution of the model in the parameters of a surface, which may be much shorter or longer than it is; of a
// curve: in the middle of it.
double VekGetResolutionUV(const VekSurface* surface, const VekSurParam& place);
double VekGetResolutionUV(const VekPCurve* curve);

// How far beyond an end (0 or 1) of an open curve a contact still counts as that end, in its parameter. The end of an
// arc may miss the contact by a part of the resolution, because its angle was rounded.
double VekGetSlack(const VekPCurve* curve, const VekCrvLimits& limits, int end);

// Whether two places of a curve are closer to each other than a length, in the parameter plane.
bool VekIsNear(const VekPCurve* curve, const VekCrvParam& a, const VekCrvParam& b, double length);
// Whether a place of the surface is the contact within the resolution, in space.
bool VekIsAtContact(const VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                    const VekSurParam& place);
// The segment between both, or, when they are one, along the tangent to both sides of the contact.
VekPLine* VekCreateTangentPLine(VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                                const VekSurParam& place, bool startsAtContact);
// The line in space between the images of the ends.
VekLine* VekCreateLineBetweenEnds(VekGeoFactory* factory, const VekPLine* line);
VekMathVector2D VekGetTangentUV(const VekPCurve* curve, const VekCrvParam& param);
