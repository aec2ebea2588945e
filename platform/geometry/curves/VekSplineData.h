#pragma once

#include <vector>

#include "PelmoraExport.h"

class VekMathSetOfPointsND;
class VekTolerance;

// The nodes of an interpolating spline: at each a parameter, a point, a first and a second derivative; one quintic
// between neighbours. Three coordinates in space, two in a parameter plane.
struct PELMORA_EXPORT VekSplineData {
  int coordinates = 3;
  std::vector<double> params;          // increasing
  std::vector<double> points, d1, d2;  // `coordinates` numbers a node

  int GetNumberOfNodes() const { return static_cast<int>(params.size()); }
  // Raises VekGeometricObjectsInputError for numbers that are not finite, parameters that do not increase, one node.
  void Check() const;

  // From marched rows: one parameter a row, coordinates in the given columns of the three other sets. Sets of different
  // counts, or a column that a set does not have, raise the input error.
  static VekSplineData FromSets(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                                const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, const int* columns,
                                int coordinates);
  // Through points alone: the C2 cubic through them gives the derivatives, so that the result is smooth and exact at
  // every point. Vectors or end tangents of the set are imposed as directions. Without parameters chord lengths are
  // taken; points closer than the resolution to the one before are left out.
  static VekSplineData Interpolate(const VekMathSetOfPointsND& points, const int* columns, int coordinates,
                                   const double* params, const VekTolerance& tolerance);
};
