/*
 * Builds test surfaces and the data that define them, without a factory. A frame places the simple
 * kinds, knot vectors carry a wavy grid of control points, and the finished data goes through one
 * helper that leaves the surface to its caller. The results depend on the arguments alone.
 */
#pragma once

#include <cmath>
#include <functional>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "VekCone.h"
#include "VekCylinder.h"
#include "VekKnotVector.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"

// Surfaces outside any container, one of each kind and situation, that the tests of surfaces share.
namespace surfaces {

template <class T, class... Data>
std::unique_ptr<T> Make(Data&&... data) {
  VekGeoFactory* const none = nullptr;
  return std::unique_ptr<T>(new (none) T(none, std::forward<Data>(data)...));
}

// A frame in general position; left-handed on request.
inline VekMathAxis Frame(double scale = 1, bool isLeftHanded = false) {
  // (1, 2, 3) * (3, 0, -1) = 3 - 3 = 0, so x is square to z before y is made from both.
  const VekMathVector z = VekMathDirection(1, 2, 3), x = VekMathDirection(VekMathVector(3, 0, -1)), y = z ^ x;
  return VekMathAxis(VekMathPoint(10 * scale, -7 * scale, 4 * scale), x, isLeftHanded ? -y : y, z);
}

inline VekKnotVector Knots(int degree, std::vector<double> values, std::vector<int> inner = {}) {
  std::vector<int> multiplicities(values.size(), 1);
  multiplicities.front() = multiplicities.back() = degree + 1;
  // The list starts at the second value and must stop before the last, whose multiplicity of
  // degree + 1 clamps the end. Inner values without an entry stay simple.
  for (size_t k = 0; k < inner.size(); ++k) multiplicities[k + 1] = inner[k];
  VekKnotVector knots(degree);
  knots.SetNonUniformKnotVector(degree, int(values.size()), values.data(), multiplicities.data());
  return knots;
}

// A wavy grid of control points over the Greville abscissae.
inline VekNurbsBiparData Waves(const VekKnotVector& u, const VekKnotVector& v, bool isRational, double scale = 1) {
  VekNurbsBiparData data;
  data.u = u, data.v = v;
  for (int i = 1; i <= u.GetNumberOfControlPoints(); ++i)
    for (int j = 1; j <= v.GetNumberOfControlPoints(); ++j) {
      // The waves are computed at scale 1 and enlarged below, so their shape is the same at every
      // scale, provided the knots are scaled too.
      const double x = u.ParameterAssociatedToVertexRank(i) / scale, y = v.ParameterAssociatedToVertexRank(j) / scale;
      for (const double c : {x + 0.1 * std::sin(3 * y), y + 0.2 * std::cos(2 * x), std::sin(x) * std::cos(1.3 * y) + 0.3 * x})
        data.points.push_back(c * scale);
      if (isRational) data.weights.push_back(1 + 0.4 * std::sin(2 * x + y));
    }
  return data;
}

}  // namespace surfaces
