#pragma once

#include "PelmoraExport.h"
#include "VekBasicTypes.h"

class VekCrvParam;
class VekCurve;
class VekGeoFactory;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Compares places on geometry within a tolerance, and estimates numerical errors. A missing geometry is reported
// (VekOzmnull), and the result is 0.
class PELMORA_EXPORT VekGeoTools {
 public:
  // Whether two parameters are the same place of the curve: neither their distance nor the stretch between them exceeds
  // `length`. `check`: 1 raises IncompatibleArgument for parameters of another curve, 0 trusts the caller.
  static VekBoolean VekGetConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekCrvParam& p1, const VekCrvParam& p2, const VekCurve* curve, double length,
                                    int check);
  static VekBoolean VekGetConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekSurParam& p1, const VekSurParam& p2, const VekSurface* surface,
                                    double length);
  // Compares the points' parameters on the curve. A point is the same place as itself on any curve.
  static VekBoolean VekGetConfusion(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                    const VekPointOnEdgeCurve* point1, const VekPointOnEdgeCurve* point2,
                                    const VekCurve* curve, double length);

  // Return the largest number that occurs in computations on the curve between two global parameters, or on the
  // surface; at least the model scale. Multiply it by a relative epsilon to estimate the error.
  static double ComputeNumericalErrorScale(VekSoftwareConfiguration* configuration, const VekCurve* curve, double w1,
                                           double w2);
  static double ComputeNumericalErrorScale(VekSoftwareConfiguration* configuration, const VekSurface* surface,
                                           const VekSurLimits& limits);

  // Returns whether two stretches coincide within the length when their parameters correspond linearly, from the starts
  // to the ends. `level` is that of the caller's configuration.
  static VekBoolean TryLinearConfusion(VekGeoFactory* factory, const VekCurve* c1, const VekCurve* c2,
                                       const VekCrvParam& start1, const VekCrvParam& end1, const VekCrvParam& start2,
                                       const VekCrvParam& end2, double length, short level);

  // Returns whether the curve, or the reference curve of an edge curve, is wound like a helix. Samples at regular steps
  // can then miss its shape.
  static VekBoolean IsComplexCurve(const VekCurve* curve);
};
