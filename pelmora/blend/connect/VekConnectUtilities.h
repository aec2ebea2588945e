#pragma once

#include "VekLists.h"

class VekConnectTool;
class VekCrvLimits;
class VekCurve;
class VekGeoFactory;
class VekMathInterval;
class VekMathIntervalND;
class VekMathPoint;
class VekMathSetOfPointsNDTwoTangents;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekTolerance;

// Functions that blends of several kinds need. All arguments are borrowed.
class VekConnectUtilities {
 public:
  VekConnectUtilities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : factory_(factory), configuration_(configuration) {}

  // Whether the track runs straight on in the given `n` of its coordinates, from its first tangent to its last one.
  // Returns false for tracks that are too short to decide, or whose end tangents are unknown.
  static bool CleverIsLinear(const VekMathSetOfPointsNDTwoTangents& track, int n, const int* columns,
                             const VekTolerance& tolerance);

  // Where two supports touch, a march leaves the spine's parameter undetermined: it becomes that of the section through
  // the place, the one nearest to what it was. `point`: the parameters on both supports and on the spine, of which the
  // last is corrected; `tangent`: how the first four move there. Where the blend has no direction the nearest place of
  // the spine counts, when `mayProject` allows it and the spine goes through the point.
  void ComputeSpineParamAtPointingPoint(const VekConnectTool* tool, const VekSurface* first, const VekSurface* second,
                                        const double* tangent, bool mayProject, double* point) const;

  // A blend that shall end in a point needs its spine up to there, and no more. When the spine passes the point, both
  // ranges end beside it. `start`: the spine's parameter where the blend begins.
  void InitializeSpineLimits(const VekCurve* spine, const VekMathPoint& end, double start, VekMathInterval& limits,
                             VekMathInterval& maxLimits) const;

  // Adds where the curve crosses the surface, and both ends of each stretch that lies on it; then the list is sorted
  // and holds each value once. `confused`: 0 when there is no such stretch, 1 when one covers the limits, else 2. When
  // the search fails, the former contents of the list do not change.
  void ComputeCurveSurfaceCrossings(const VekCrvLimits& limits, const VekCurve* curve, const VekSurface* surface,
                                    VekRawColldouble& params, short& confused) const;

  // The box of the parameters (u1, v1, u2, v2) of two supports.
  static VekMathIntervalND MakeDomain(const VekSurLimits& first, const VekSurLimits& second);
  // Whether one of the first `n` values is `w`, up to `tolerance` and rounding.
  static bool IsParamInList(double w, const VekRawColldouble& params, int n, double tolerance);

 private:
  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
};
