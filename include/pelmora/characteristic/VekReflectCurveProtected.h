#pragma once

#include "VekLists.h"
#include "pelmora/characteristic/VekReflectCurve.h"

// Reflect lines for faces: what bounds the face on the surface, and parts of it that have the given angle everywhere.
class PELMORA_EXPORT VekReflectCurveProtected : public VekReflectCurve {
 public:
  using VekReflectCurve::VekReflectCurve;

  // The curves that bound a face on the surface, borrowed, then a polyline for each: points whose third coordinate is
  // the parameter on the curve. The polyline shows how much of the curve is boundary. Lists of different lengths bound
  // nothing.
  virtual void SetBoundaryPCurves(const VekListPtrVekPCurve& curves) = 0;
  virtual void SetBoundaryPolylines(const VekListPtrVekMathSetOfPointsND& polylines) = 0;
  virtual void SetClosedUVBoundary(const VekMathSetOfPointsND*) {}  // accepted without effect
  // Searches for parts of the surface that have the given angle everywhere. When there are some, no lines are made.
  virtual void EnableSurfaceSolutions() = 0;
  virtual uchar IsSurfaceSolution() const = 0;
  // Whether the current line runs along the boundary, and all lines that go on from its ends do so, too. False unless
  // the light is parallel and the filter of border solutions is enabled.
  virtual uchar IsBorderSolution() const = 0;
  // After a run that found such parts: makes the lines outside them, then the sides of their outlines, which have the
  // part to their left in the parameter plane and the end points 1 and 2. Else, and a second time, nothing changes.
  virtual void ComputeSurfaceSolutionBoundaries() = 0;
};
