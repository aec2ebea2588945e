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

// A surface as a tube: all places whose distance from a spine is the radius, as blends of constant radius are.
struct PELMORA_EXPORT VekPipeData {
  int IsPipe = 0;
  double Radius = 0;
  double Deviation = 0;  // how far the true spine leaves the polyline
  int Side = 1;          // 1: the normal of the surface points to the spine, -1 away from it

  VekMathSetOfPointsND* GetSpinePoints();  // an empty polyline at first; the record's
  const VekMathSetOfPointsND* FindSpinePoints() const { return spine_.get(); }  // null when there is none
  void Clear() { spine_.reset(); }

 private:
  std::unique_ptr<VekMathSetOfPointsND> spine_;
};

// Fills the record for a part of a surface; IsPipe is 0 when it is none. `basic` is the surface's basic surface.
PELMORA_EXPORT void GetPipeData(const VekSurface* surface, const VekSurface* basic, const VekSurLimits* limits,
                                VekPipeData* pipe, double tolerance);

// Whether a pipe may meet something. 0: surely not.
PELMORA_EXPORT int IsPipePipeIntersecting(VekSoftwareConfiguration* configuration, const VekPipeData& first,
                                          const VekPipeData& second, double distance, const VekTolerance& tolerance);
PELMORA_EXPORT int IsPipeCurveIntersecting(VekSoftwareConfiguration* configuration, const VekPipeData& pipe,
                                           const VekCurve* curve, const VekCrvLimits& limits, double distance,
                                           const VekTolerance& tolerance);
PELMORA_EXPORT int IsPipeBoxIntersecting(VekSoftwareConfiguration* configuration, const VekPipeData& pipe,
                                         const VekMathBox& box, double distance, const VekTolerance& tolerance);
// For two surfaces of which at least one is a pipe. An empty box stands for the one of the surface over its limits.
PELMORA_EXPORT int IsPipeSurfaceIntersecting(VekSoftwareConfiguration* configuration, const VekSurface* const basics[2],
                                             const VekSurLimits limits[2], const VekMathBox boxes[2],
                                             const VekPipeData pipes[2], double distance);
