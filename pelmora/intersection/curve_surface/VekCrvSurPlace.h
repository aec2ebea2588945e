#pragma once

#include "VekMathVector.h"
#include "pelmora/intersection/VekCrvSurImplicitSystem.h"

struct VekCrvSurImplicitSystem::Place {
  VekMathVector gap;          // from the surface to the curve
  VekMathVector along, bend;  // of the curve
  VekMathVector su, sv, suu, suv, svv;
};
