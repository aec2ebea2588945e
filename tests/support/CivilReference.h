#pragma once

#include <cmath>
#include <memory>

#include "VekCivilCurveType.h"
#include "VekMathPoint2D.h"
#include "VekTolerance.h"
#include "pelmora/civil/VekCivilCurveEvaluatorImp.h"
#include "pelmora/civil/VekCivilHorizParam.h"

// Transitions as textbooks give them: the curvature passes from one value to another after a law of the length. Points
// come from integrating it finely in extended precision.
struct CivilReference {
  struct Place {
    long double x = 0, y = 0, angle = 0;
  };
  static constexpr VekCivilCurveType kSpirals[] = {VekCivilCurve_Clothoide, VekCivilCurve_Bloss,
                                                   VekCivilCurve_Cosinusoidal, VekCivilCurve_Sinusoidal,
                                                   VekCivilCurve_Helmert};

  VekCivilCurveType type;
  long double length, start, end;  // curvatures, positive to the left

  // What part of the change is done after that part of the length.
  long double GetPart(long double u) const {
    const long double pi = 3.14159265358979323846264338327950288L;
    switch (type) {
      case VekCivilCurve_Bloss:
        return u * u * (3 - 2 * u);
      case VekCivilCurve_Cosinusoidal:
        return (1 - std::cos(pi * u)) / 2;
      case VekCivilCurve_Sinusoidal:
        return u - std::sin(2 * pi * u) / (2 * pi);
      case VekCivilCurve_Helmert:
        return u < 0.5L ? 2 * u * u : 1 - 2 * (1 - u) * (1 - u);
      default:
        return u;
    }
  }
  long double GetCurvature(long double s) const { return start + (end - start) * GetPart(s / length); }

  // From the origin along x.
  Place At(long double s) const {
    Place place;
    const long double half = std::min(s, length / 2);
    Walk(place, 0, half);
    if (s > half) Walk(place, half, s);
    return place;
  }

 private:
  void Walk(Place& place, long double from, long double to) const {
    static constexpr long double kNodes[5] = {0.04691007703066800360118656085L, 0.23076534494715845448184278965L, 0.5L,
                                              0.76923465505284154551815721035L, 0.95308992296933199639881343915L};
    static constexpr long double kWeights[5] = {0.11846344252809454375713202035L, 0.23931433524968323402064575742L,
                                                0.28444444444444444444444444444L, 0.23931433524968323402064575742L,
                                                0.11846344252809454375713202035L};
    constexpr int kSteps = 100;
    const long double h = (to - from) / kSteps;
    const auto turn = [&](long double a, long double b) {
      long double sum = 0;
      for (int i = 0; i < 5; ++i) sum += kWeights[i] * GetCurvature(a + (b - a) * kNodes[i]);
      return sum * (b - a);
    };
    for (int k = 0; k < kSteps; ++k) {
      const long double a = from + k * h;
      for (int i = 0; i < 5; ++i) {
        const long double angle = place.angle + turn(a, a + h * kNodes[i]);
        place.x += h * kWeights[i] * std::cos(angle);
        place.y += h * kWeights[i] * std::sin(angle);
      }
      place.angle += turn(a, a + h);
    }
  }
};

// An element under test, and what its curve is at a length.
struct CivilElement {
  struct Look {
    VekMathPoint2D point;
    VekMathVector2D tangent;
    double curvature;  // positive to the left
    double change;     // of the curvature, over the length
  };
  std::unique_ptr<VekCivilCurveEvaluatorImp> imp;
  double start = 0, end = 0;

  explicit CivilElement(VekCivilCurveEvaluator* made) : imp(VekCivilCurveEvaluatorImp::GetImpl(made)) {
    if (imp) imp->GetEvaluatorImp()->GetCurDomain(start, end);
  }
  Look At(double s) const {
    const VekBasis2DCurveEvaluator& curve = *imp->GetEvaluatorImp();
    Look look{};
    double d1[2], d2[2], d3[2];
    curve.EvalPoint(s, look.point);
    curve.EvalFirstDeriv(s, d1);
    curve.EvalSecondDeriv(s, d2);
    curve.EvalThirdDeriv(s, d3);
    look.tangent.SetCoord(d1);
    const double speed = std::hypot(d1[0], d1[1]);
    look.curvature = (d1[0] * d2[1] - d1[1] * d2[0]) / (speed * speed * speed);
    look.change = d1[0] * d3[1] - d1[1] * d3[0];  // of a curve by its length
    return look;
  }
  Look Start() const { return At(start); }
  Look End() const { return At(end); }
  double Get(VekCivilCurveDef::ParamType type) const;  // a value of its data; not a number without it
};
