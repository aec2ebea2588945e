#pragma once

#include "VekSectionCurves.h"

// Of all curves of a section, those that lead on from given ones, beyond the limits in which these were found: such as
// hold them, and what follows behind a seam, a pole or a crease, or straight on where curves cross. `plane`: which one
// of the surfaces.
VekSectionCurves::Curves VekReachBorder(VekSectionCurves::Curves all, const VekSectionCurves::Curves& given, int plane);
