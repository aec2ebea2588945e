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

// Finds the borders and seams of a surface on which places and curves lie. Flags come in the order low u, high u, low
// v, high v. Pass null for results that are not wanted, and null limits for those of the surface.
struct PELMORA_EXPORT VekPositionVsSurfaceBorder {
  // Lets a caller decide whether a surface is closed along u (0) or v (1), and over which range.
  using Closure = short (*)(const VekSurface* surface, short direction, void* data, double& low, double& high);

  // Returns the number of borders on which a place lies, and sets their flags. Tolerance 0 stands for the resolution.
  static short IsBorder(const VekSurParam& param, short* flags, const VekSurface* surface, const VekSurLimits* limits,
                        double tolerance = 0);
  static short IsBorder(const VekPointOnEdgeCurve* point, const VekPCurve* curve, short* flags,
                        const VekSurface* surface, const VekSurLimits* limits);
  // Returns 1 when a curve runs along a border. The flag of that border is then 1 when the other parameter grows along
  // the curve, else -1. `sense`: 1 when the surface lies on the right of the curve, else -1. `tolerance`: how far the
  // curve may leave the border between its ends. Older levels refuse NURBS curves.
  static short IsBorder(const VekPCurve* curve, const VekSurface* surface, short* flags, short* sense,
                        const VekSurLimits* limits, VekSoftwareConfiguration* configuration, double tolerance = 0);
  // Finds the curve of an edge that runs along each border, or null; returns how many there are.
  static short IsBorder(const VekEdgeCurve* edge, const VekSurface* surface, VekPCurve** curves,
                        const VekSurLimits* limits, VekSoftwareConfiguration* configuration, double tolerance = 0);

  // Returns 1 for a straight curve along which a parameter is constant. `sign`: 1 when the other one grows, else -1.
  static short IsIsoParametric(const VekPCurve* curve, VekIsoParameter& kind, double& value, short* sign);
  // Returns the number of constant values that the curves of an edge have on the surface: two on a seam.
  static short IsIsoParametric(const VekEdgeCurve* edge, const VekSurface* surface, VekIsoParameter& kind,
                               double values[2], short* sign);

  // Returns 1 or 2 for a curve along the seam of a surface closed along u or v.
  static short GetClosureNumber(const VekPCurve* curve, short* orientation, short* side, Closure closure, void* data,
                                VekSoftwareConfiguration* configuration, double tolerance = 0);
  // Returns the side of a seam on which the curves of an edge pass through one of its points: -1 or 1, or 0 when it is
  // not on a seam. `direction`: 1 for the seam of u, 2 for that of v.
  static short GetPosVsClosure(const VekPointOnEdgeCurve* point, const VekSurface* surface, short direction,
                               Closure closure, void* data);
  // Returns the next curve through the point, after `previous`, that lies on a seam.
  static VekPCurve* NextClosure(const VekPointOnEdgeCurve* point, const VekPCurve* previous, short* position,
                                short* direction, Closure closure, void* data);

 private:
  static void GetClosedSurfInfo(const VekSurface& surface, bool closed[2], Closure closure, void* data,
                                VekSurLimits& limits);
};
