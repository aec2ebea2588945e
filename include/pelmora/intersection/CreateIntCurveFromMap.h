#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekIntCurve;
class VekPCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// Creates the edge curve of two p-curves on two surfaces that coincide in space. Returns true at once when `curve` is
// already set. Returns false, without a curve, when they do not coincide.
//
// By default, their parameters must correspond linearly. With `usesMap`, they are related by a mapping that is exact
// within `mapTolerance`. With `verifiesMapping`, if one of them is straight, the correspondence is tested first;
// `deviation` receives the distance found, and the curves may run in opposite directions. A straight curve that runs
// against a circle is reversed, unless `noReversal` is set; `reversed`: which one, 1 or 2, else 0.
PELMORA_EXPORT bool CreateIntCurveFromMap(bool verifiesMapping, bool usesMap, bool isFirstReference,
                                          bool choosesReference, const VekTolerance& tolerance, double mapTolerance,
                                          VekPCurve* first, VekPCurve* second, VekSoftwareConfiguration* configuration,
                                          VekGeoFactory* factory, double& deviation, VekIntCurve*& curve, int* reversed,
                                          bool noReversal);
