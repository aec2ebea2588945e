#pragma once

#include "VekLists.h"
#include "pelmora/characteristic/VekReflectCurve.h"

// Finds the reflect lines of a face, within its bounds, and the parts that have the given angle everywhere.
class PELMORA_EXPORT VekReflectCurveProtected : public VekReflectCurve {
 public:
  using VekReflectCurve::VekReflectCurve;

  // Set the curves that bound a face on the surface, which are borrowed, and then a polyline for each curve. Its points
  // hold (u, v) and the parameter on the curve; they say how much of the curve bounds the face. Lists of different
  // lengths are ignored.
  virtual void SetBoundaryPCurves(const VekListPtrVekPCurve& curves) = 0;
  virtual void SetBoundaryPolylines(const VekListPtrVekMathSetOfPointsND& polylines) = 0;
  virtual void SetClosedUVBoundary(const VekMathSetOfPointsND*) {}  // accepted without effect
  // Searches for parts that have the given angle everywhere. When there are any, a run makes no lines. By the oldest
  // rules this has no effect: the outlines of the parts are lines then.
  virtual void EnableSurfaceSolutions() = 0;
  virtual uchar IsSurfaceSolution() const = 0;
  // Returns whether the current line, and all lines that continue it, run along the boundary. Always false unless the
  // light is parallel and EnableBorderSolutionFilter was called.
  virtual uchar IsBorderSolution() const = 0;
  // Call this after a run that found such parts. It makes the lines outside them, and then the outlines of the parts.
  // An outline has its part on the left in the parameter plane, and the end numbers 1 and 2.
  virtual void ComputeSurfaceSolutionBoundaries() = 0;
};
