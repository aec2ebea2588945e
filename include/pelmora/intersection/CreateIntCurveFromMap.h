#pragma once

#include "PelmoraExport.h"

class VekGeoFactory;
class VekIntCurve;
class VekPCurve;
class VekSoftwareConfiguration;
class VekTolerance;

// Makes the edge curve of two p-curves on two surfaces that are the same in space. Nothing is done, and true returned,
// when `curve` is one already; false, and no curve, when they are not the same.
//
// Known to run evenly together, they are joined as they are; `usesMap` with a mapping between their ends that keeps to
// `mapTolerance`. With `verifiesMapping`, and a straight one among them, their parameters are compared first: they may
// run in opposite senses. A straight one that runs against a circle is turned round itself, unless `noReversal`;
// `reversed`, which may be null, receives its rank, 1 or 2, else 0. `deviation` receives their distance then.
PELMORA_EXPORT bool CreateIntCurveFromMap(bool verifiesMapping, bool usesMap, bool isFirstReference,
                                          bool choosesReference, const VekTolerance& tolerance, double mapTolerance,
                                          VekPCurve* first, VekPCurve* second, VekSoftwareConfiguration* configuration,
                                          VekGeoFactory* factory, double& deviation, VekIntCurve*& curve, int* reversed,
                                          bool noReversal);
