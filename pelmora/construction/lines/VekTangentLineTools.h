#pragma once

#include <vector>

#include "VekCrvParam.h"

class VekCrvLimits;
class VekGeoFactory;
class VekLine;
class VekMathVector2D;
class VekOzmOperator;
class VekPCurve;
class VekPLine;
class VekSurParam;

// Where tangents of a curve pass through a place of its parameter plane, each line once, along the curve. False when
// the whole curve is such a line, or the search could not be completed. Runs on behalf of an operator with a factory.
bool VekFindTangentsThrough(const VekOzmOperator& op, const VekSurParam& place, const VekPCurve* curve,
                            const VekCrvLimits& limits, std::vector<VekCrvParam>& contacts);

// How far beyond an end (0 or 1) of an open curve a contact still counts as that end, in its parameter. The end of an
// arc may miss the contact by a part of the resolution, because its angle was rounded.
double VekGetSlack(const VekPCurve* curve, const VekCrvLimits& limits, int end);

// Whether a place of the surface is the contact within the resolution, in space.
bool VekIsAtContact(const VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                    const VekSurParam& place);
// The segment between both, or, when they are one, along the tangent to both sides of the contact.
VekPLine* VekCreateTangentPLine(VekGeoFactory* factory, const VekPCurve* curve, const VekCrvParam& contact,
                                const VekSurParam& place, bool startsAtContact);
// The line in space between the images of the ends.
VekLine* VekCreateLineBetweenEnds(VekGeoFactory* factory, const VekPLine* line);
VekMathVector2D VekGetTangentUV(const VekPCurve* curve, const VekCrvParam& param);
