#pragma once

#include "PelmoraExport.h"
#include "VekMath2x2Matrix.h"
#include "VekMathVector.h"

class VekSurface;
class VekSurParam;

// The tangent plane of a surface at one point, with an orthonormal frame (e1, e2); e1 points along u.
//
// It converts vectors in space to directions (u', v') in the parameter plane and back. Where the surface is degenerate
// (a derivative vanishes, or both are parallel) the frame is not defined and the results are not finite.
class PELMORA_EXPORT VekSurfaceTangentFrame {
 public:
  VekSurfaceTangentFrame(const VekSurface* surface, const VekSurParam& param);
  // By the derivatives of a surface at the point.
  VekSurfaceTangentFrame(const VekMathVector& su, const VekMathVector& sv);
  void SetParam(const VekSurParam& param);  // moves the frame to another point

  void GetDotProducts(const VekMathVector& v, double ab[2]) const;     // (v * e1, v * e2)
  void GetParamDirection(const VekMathVector& v, double uv[2]) const;  // (u', v') of the tangential part of v
  void ApplyInverseMetric(const double ab[2], double uv[2]) const;     // frame components to (u', v'); in place allowed
  void ApplyMetric(const double uv[2], double ab[2]) const;            // (u', v') to frame components; in place allowed
  void GetTangentVector(const double ab[2], VekMathVector& v) const;   // a e1 + b e2

 private:
  void SetTangents();

  const VekSurface* surface_ = nullptr;
  VekMathVector su_, sv_, e1_, e2_;
  VekMath2x2Matrix toParams_, toFrame_;  // inverse to each other
};
