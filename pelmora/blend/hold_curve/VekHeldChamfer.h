#pragma once

#include <algorithm>
#include <cmath>

#include "VekHeldEquation.h"
#include "VekPlaceMemory.h"

// The formula of a chamfer that a curve on a face holds, in (t, u, v): the section lies across the line where the
// tangent planes meet, and its size is right.
struct VekHeldChamfer {
  enum class Size {
    kAngle,     // with the face, in radians
    kDistance,  // of the other end from that line
    kOffset     // of the other end from the curve's foot below it, over the sine of the angle between the planes
  };
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2];
  Size kind;
  double value;
  VekPlaceMemory<kUnknowns> memory = {};

  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real>& held = memory.Get(sides[0], x[0]);
    const VekPlace<Real> other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<Real> section = other.P - held.P, line = held.N ^ other.N, along = line.Unit();
    if (kind == Size::kAngle)
      f[0] = section * (held.N * Real(std::cos(value)) - (held.N ^ along) * Real(std::sin(value)));
    else
      f[0] = section * (kind == Size::kDistance ? held.N : other.N ^ along) - line.Norm() * Real(value);
    f[1] = section * along;
  }
  // How high the curve stands above the surface; and an angle gives a direction, not a line.
  double GetRoom(const double* x) const {
    const VekPlace<double> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1);
    const VekTriple<double> section = other.P - held.P;
    const double height = -(section * other.N);
    if (kind != Size::kAngle) return height;
    const VekTriple<double> inFace = held.N ^ (held.N ^ other.N).Unit();
    return std::min(height, section * (held.N * std::sin(value) + inFace * std::cos(value)));
  }
};
