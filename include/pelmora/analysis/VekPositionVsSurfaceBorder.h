#pragma once

#include "PelmoraExport.h"
#include "VekIsoParameter.h"

class VekEdgeCurve;
class VekPCurve;
class VekPointOnEdgeCurve;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekSurParam;

// Finds which borders and seams of a surface places and curves lie on. Borders are numbered low u, high u, low v, high
// v. Pointers may be null for what is not wanted, limits to use those of the surface.
struct PELMORA_EXPORT VekPositionVsSurfaceBorder {
  // Whether a surface counts as closed along u (0) or v (1), and over which range: for callers that know better.
  using Closure = short (*)(const VekSurface* surface, short direction, void* data, double& low, double& high);

  // Returns on how many borders a place lies; `flags`, of four, reports which. Tolerance 0: the resolution.
  static short IsBorder(const VekSurParam& param, short* flags, const VekSurface* surface, const VekSurLimits* limits,
                        double tolerance = 0);
  static short IsBorder(const VekPointOnEdgeCurve* point, const VekPCurve* curve, short* flags,
                        const VekSurface* surface, const VekSurLimits* limits);
  // Returns 1 for a curve that runs along a border: its flag is 1 when the other parameter grows along the curve, else
  // -1. `sense`: 1 when the surface lies to its right, else -1. `tolerance`: how straight it must be; its ends lie on
  // the border within the resolution. Older levels refuse NURBS, and trimmed lines that are not straight as a whole.
  static short IsBorder(const VekPCurve* curve, const VekSurface* surface, short* flags, short* sense,
                        const VekSurLimits* limits, VekSoftwareConfiguration* configuration, double tolerance = 0);
  // Finds the curve of an edge that runs along each border, or null; returns how many there are.
  static short IsBorder(const VekEdgeCurve* edge, const VekSurface* surface, VekPCurve** curves,
                        const VekSurLimits* limits, VekSoftwareConfiguration* configuration, double tolerance = 0);

  // Returns 1 for a straight curve along which a parameter is constant. `sign`: 1 when the other one grows, else -1.
  static short IsIsoParametric(const VekPCurve* curve, VekIsoParameter& kind, double& value, short* sign);
  // Returns how many such values the curves of an edge on the surface have: two on a seam.
  static short IsIsoParametric(const VekEdgeCurve* edge, const VekSurface* surface, VekIsoParameter& kind,
                               double values[2], short* sign);

  // Returns 1 or 2 for a curve along the seam of a surface closed along u or v.
  static short GetClosureNumber(const VekPCurve* curve, short* orientation, short* side, Closure closure, void* data,
                                VekSoftwareConfiguration* configuration, double tolerance = 0);
  // Returns on which side of a seam the curves of an edge pass through a point of it: -1, 1, or 0 for none.
  // `direction`: 1 for the seam of u, 2 for that of v.
  static short GetPosVsClosure(const VekPointOnEdgeCurve* point, const VekSurface* surface, short direction,
                               Closure closure, void* data);
  // Returns the next curve through the point, after `previous`, that lies on a seam.
  static VekPCurve* NextClosure(const VekPointOnEdgeCurve* point, const VekPCurve* previous, short* position,
                                short* direction, Closure closure, void* data);

 private:
  static void GetClosedSurfInfo(const VekSurface& surface, bool closed[2], Closure closure, void* data,
                                VekSurLimits& limits);
};
