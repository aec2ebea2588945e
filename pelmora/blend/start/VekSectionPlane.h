#pragma once

#include "VekBlendSide.h"

// The plane in which a ball touches two surfaces: through the middle of both contacts, along both normals. Where the
// normals are parallel there is none, and every place counts as in it.
struct VekSectionPlane {
  VekSectionPlane(const VekBlendContact& first, const VekBlendContact& second)
      : contacts{first, second}, middle((first.P + second.P) / 2), normal(first.N ^ second.N) {}

  // The distance of a place from the plane times the sine between the normals. Its derivative by the place is `normal`.
  double Measure(const VekMathVector& place) const { return (place - middle) * normal; }
  // By u1, v1, u2 and v2.
  void Derive(const VekMathVector& place, double derivatives[4]) const {
    const VekMathVector offset = place - middle;
    const VekBlendContact &a = contacts[0], &b = contacts[1];
    derivatives[0] = offset * (a.Nu ^ b.N) - (a.Pu * normal) / 2;
    derivatives[1] = offset * (a.Nv ^ b.N) - (a.Pv * normal) / 2;
    derivatives[2] = offset * (a.N ^ b.Nu) - (b.Pu * normal) / 2;
    derivatives[3] = offset * (a.N ^ b.Nv) - (b.Pv * normal) / 2;
  }

  const VekBlendContact contacts[2];
  const VekMathVector middle, normal;
};
