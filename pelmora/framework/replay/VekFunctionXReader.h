#pragma once

#include "PelmoraExport.h"
#include "VekMathFunctionDomainType.h"

// Makes the equations of the operators readable from a stream of functions. A family declares a static object for each
// of its functions, beside the function's reader:
//
//   static const VekFunctionXReader reader(15, &VekEquationProjectionPtCrv::Read);
//
// The id is what the function's GetStreamDomainType returns: 15 to 19 are taken by points and curves, 16 is free.
struct VekFunctionXReader {
  VekFunctionXReader(short typeId, VekFunctionXUnStream read);
};

// Called by the solvers when they meet such a function. Returns its reader, or null for an unknown id.
extern "C" PELMORA_EXPORT VekFunctionXUnStream VekGetFunctionXUnStreamGeo(short typeId);
