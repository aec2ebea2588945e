#pragma once

#include "VekTangentCircles.h"

class VekTolerance;

// The circles that touch three things when all curves are lines and circles, in closed form: the centre and the signed
// radius fulfil two linear equations and a quadratic one. False when there is another curve: nothing is done then.
bool VekFindCanonicalCircles(const std::vector<VekCircleContact>& contacts, const VekTolerance& tolerance,
                             VekTangentCircles& found);
