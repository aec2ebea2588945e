#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekIntCurve;
class VekPCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// Makes the edge curve of two p-curves, on two surfaces, that coincide in space. Returns true at once when `curve` is
// set already; false, without a curve, when they do not coincide.
//
// By default they must run evenly together and are joined as they are, with `usesMap` by a mapping within
// `mapTolerance`. With `verifiesMapping`, if one is straight, their parameters are compared first, and `deviation`
// receives their distance: they may run in opposite senses. A straight one that runs against a circle is reversed
// itself, unless `noReversal`; `reversed`, which may be null, receives its rank, 1 or 2, else 0.
PELMORA_EXPORT bool CreateIntCurveFromMap(bool verifiesMapping, bool usesMap, bool isFirstReference,
                                          bool choosesReference, const VekTolerance& tolerance, double mapTolerance,
                                          VekPCurve* first, VekPCurve* second, VekSoftwareConfiguration* configuration,
                                          VekGeoFactory* factory, double& deviation, VekIntCurve*& curve, int* reversed,
                                          bool noReversal);
