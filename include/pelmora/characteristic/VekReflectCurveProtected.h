#pragma once

#include "VekLists.h"
#include "pelmora/characteristic/VekReflectCurve.h"

// Reflect lines for faces: what bounds the face on the surface, and parts of it that have the asked angle everywhere.
class PELMORA_EXPORT VekReflectCurveProtected : public VekReflectCurve {
 public:
  using VekReflectCurve::VekReflectCurve;

  // The curves that bound a face on the surface, borrowed, then a polyline for each: points whose third coordinate is
  // the parameter on the curve. They tell how much of it is boundary. Lists of different lengths bound nothing.
  virtual void SetBoundaryPCurves(const VekListPtrVekPCurve& curves) = 0;
  virtual void SetBoundaryPolylines(const VekListPtrVekMathSetOfPointsND& polylines) = 0;
  virtual void SetClosedUVBoundary(const VekMathSetOfPointsND*) {}  // accepted without effect
  // Looks for parts of the surface that have the asked angle everywhere. When there are some, no lines are made.
  virtual void EnableSurfaceSolutions() = 0;
  virtual uchar IsSurfaceSolution() const = 0;
  // Whether the current line runs along the boundary, and all lines that go on from its ends do so, too. Asked in
  // parallel light, with the filter of border solutions enabled; else no.
  virtual uchar IsBorderSolution() const = 0;
  // After a run that found such parts: makes the lines outside them, then the sides of their outlines, which have the
  // part to their left in the parameter plane and the end points 1 and 2. Else, and a second time, nothing changes.
  virtual void ComputeSurfaceSolutionBoundaries() = 0;
};
