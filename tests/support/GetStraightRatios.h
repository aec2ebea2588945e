#pragma once

#include <vector>

#include "VekKnotVector.h"

// Where on a line its control points lie, from 0 to 1, if a NURBS with these knots runs along it at constant speed.
inline std::vector<double> GetStraightRatios(const VekKnotVector& knots) {
  const std::vector<double> flat = knots.GetFlatKnots();
  const int degree = knots.GetDegree();
  std::vector<double> ratios;
  for (int i = 0; i < knots.GetNumberOfControlPoints(); ++i) {
    double sum = 0;
    for (int k = 1; k <= degree; ++k) sum += flat[i + k] - flat.front();
    ratios.push_back(sum / degree / (flat.back() - flat.front()));
  }
  return ratios;
}
