#pragma once

#include <memory>

#include "VekMathSetOfPointsND.h"

class VekCrvLimits;
class VekCurve;
class VekMathBox;
class VekSoftwareConfiguration;
class VekSurface;
class VekSurLimits;
class VekTolerance;

// Describes a surface as a tube: all its points have the same distance from a spine, as on a blend of constant radius.
struct PELMORA_EXPORT VekPipeData {
  int IsPipe = 0;
  double Radius = 0;
  double Deviation = 0;  // the largest distance between the true spine and the polyline
  int Side = 1;          // 1: the normal of the surface points to the spine, -1 away from it

  VekMathSetOfPointsND* GetSpinePoints();  // empty at first; belongs to this object
  const VekMathSetOfPointsND* FindSpinePoints() const { return spine_.get(); }  // null when there is none
  void Clear() { spine_.reset(); }

 private:
  std::unique_ptr<VekMathSetOfPointsND> spine_;
};

// Describes a part of a surface; IsPipe: 0 when it is no tube. `basic`: from VekSurface::GetBasicSurface.
PELMORA_EXPORT void GetPipeData(const VekSurface* surface, const VekSurface* basic, const VekSurLimits* limits,
                                VekPipeData* pipe, double tolerance);

// These return 0 when both certainly do not meet, else 1.
PELMORA_EXPORT int IsPipePipeIntersecting(VekSoftwareConfiguration* configuration, const VekPipeData& first,
                                          const VekPipeData& second, double distance, const VekTolerance& tolerance);
PELMORA_EXPORT int IsPipeCurveIntersecting(VekSoftwareConfiguration* configuration, const VekPipeData& pipe,
                                           const VekCurve* curve, const VekCrvLimits& limits, double distance,
                                           const VekTolerance& tolerance);
PELMORA_EXPORT int IsPipeBoxIntersecting(VekSoftwareConfiguration* configuration, const VekPipeData& pipe,
                                         const VekMathBox& box, double distance, const VekTolerance& tolerance);
// For two surfaces of which at least one is a tube. An empty box stands for the bounding box of the limited surface.
PELMORA_EXPORT int IsPipeSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* const basics[2],
                                             const VekSurLimits limits[2], const VekMathBox boxes[2],
                                             const VekPipeData pipes[2], double distance);
