#pragma once

#include "VekMathVector2D.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekEdgeCurveTransientExtrapolManager;
class VekSurface;
class VekTolerance;

// Lengthens a surface beyond a side or a corner of its limits.
//
// The surface grows in place: its maximal limits become larger, what existed keeps its points and parameters. How far
// it goes is counted from the start parameter. Surfaces that answer everywhere, as planes do, stay as they are.
class PELMORA_EXPORT VekExtrapolSurface : public VekGeoOperator {
 public:
  enum VekSurfaceSide {
    LowU = 1,
    HighU,
    LowV,
    HighV,
    LowULowV,
    HighULowV,
    LowUHighV,
    HighUHighV,
    BothU,
    BothV,
    AllSides
  };
  // What the two numbers of the extension are: lengths in space along u and v, or differences of parameters.
  enum VekExtrapolVectForm { LengthForm = 0, ParameterForm = 1, InnerLengthForm = 2 };
};
