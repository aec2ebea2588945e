/*
 * Builds two test shapes with the factory of the test model: a hilly surface from a height
 * formula, and a wavy curve laid through 81 computed points.
 */
#pragma once

#include <cmath>

#include "SplineSurface.h"
#include "TestModel.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekSplineCurve.h"

// Smooth free forms about 100 long, without any symmetry.
struct FreeForms : TestModel {
  VekSurface* Hill(double height, double tilt) {
    return MakeSplineSurface(
        factory,
        [=](double u, double v) {
          const double x = 100 * u, y = 100 * v;
          return VekMathPoint(x, y, height + tilt * (x - 40) + 6 * std::sin(0.07 * x + 0.02 * y) * std::cos(0.05 * y));
        },
        100, 100);
  }
  VekCurve* Wave(double height) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i <= 80; ++i) {
      // x runs from 10 to 90 and y stays between 30 and 70, which is inside the hill's 100 by 100.
      const double p[] = {10. + i, 50 + 20 * std::sin(0.2 * i), height + std::cos(0.3 * i)};
      points.AddPoint(p);
    }
    return factory->CreateSpline(points);
  }
};
