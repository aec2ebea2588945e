#pragma once

#include <functional>

#include "MakeKnots.h"
#include "VekGeoFactory.h"
#include "VekMathGridOfPoints.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPNurbs.h"

// Shapes that are simple but for a notch in a short arc, as a small groove in a long profile. Places that are spread
// evenly over the whole range miss it.
struct Notched {
  double place = 43.1, width = 0.9, depth = 0.3;  // x runs from 0 to 100, and so does u
  bool isSmooth = false;                          // without corners at the ends of the notch

  // The places f(x, notch) as three arcs; `notch` reaches the depth in the middle of the second one.
  VekNurbsCurve* MakeCurve(VekGeoFactory* factory, const std::function<VekMathPoint(double, double)>& f) const {
    VekMathSetOfPoints poles(kPoles);
    for (int i = 0; i < kPoles; ++i) poles[i] = f(GetX(i), GetNotch(i));
    return factory->CreateNurbsCurve(GetKnots(), 0, poles, nullptr);
  }
  VekNurbsCurve* MakeLine(VekGeoFactory* factory) const {
    return MakeCurve(factory, [](double x, double notch) { return VekMathPoint(x, notch, 0); });
  }
  // The same with rows of poles f(x, notch, row) of one arc along v, from 0 to 1.
  VekNurbsSurface* MakeSurface(VekGeoFactory* factory, int rows,
                               const std::function<VekMathPoint(double, double, int)>& f) const {
    VekMathGridOfPoints poles(kPoles, rows);
    for (int i = 0; i < kPoles; ++i)
      for (int j = 0; j < rows; ++j) poles(i, j) = f(GetX(i), GetNotch(i), j);
    return factory->CreateNurbsSurface(GetKnots(), MakeKnots(rows - 1, {0, 1}), 0, poles, nullptr);
  }
  VekNurbsSurface* MakeSheet(VekGeoFactory* factory) const {
    return MakeSurface(factory, 2, [](double x, double notch, int row) { return VekMathPoint(x, notch, 40 * row); });
  }
  // In the parameters of a surface: u runs along, v into the notch.
  VekPNurbs* MakePCurve(VekGeoFactory* factory, VekSurface* surface) const {
    double poles[2 * kPoles];
    for (int i = 0; i < kPoles; ++i) poles[2 * i] = GetX(i), poles[2 * i + 1] = GetNotch(i);
    return factory->CreatePNurbs(GetKnots(), 0, poles, nullptr, surface);
  }

 private:
  static constexpr int kPoles = 7;
  VekKnotVector GetKnots() const {
    if (isSmooth) return MakeKnots(2, {0, place, place + width / 3, place + 2 * width / 3, place + width, 100});
    return MakeKnots(2, {0, place, place + width, 100}, {2, 2});
  }
  double GetX(int i) const {
    if (isSmooth) {  // the mean of two knots
      const double knots[] = {0, 0, place, place + width / 3, place + 2 * width / 3, place + width, 100, 100};
      return 0.5 * (knots[i] + knots[i + 1]);
    }
    const double x[] = {0, place / 2, place, place + width / 2, place + width, (place + width + 100) / 2, 100};
    return x[i];
  }
  double GetNotch(int i) const { return i == kPoles / 2 ? depth / (isSmooth ? 0.75 : 0.5) : 0; }
};
