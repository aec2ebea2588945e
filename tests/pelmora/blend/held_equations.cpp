// The equations of held blends, marched as a host does that needs no pieces.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekHoldCurveChamferA1Equation.h"
#include "pelmora/blend/VekHoldCurveChamferApproxD2Equation.h"
#include "pelmora/blend/VekHoldCurveChamferD2Equation.h"
#include "pelmora/blend/VekHoldCurveFilletEquation.h"

// A wall leans over the floor, which it meets along the y axis. The curve is `a` away from there, and all sections have
// known ends, `q` away from there on the wall.
TEST(HeldEquations, LeadAlongTheBlend) {
  constexpr double kLean = VekPI / 3, kValue = 7, kAngle = 0.4;
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -100, -100, 100, 100);
  // v runs up the wall from the y axis, so that the unknown at index 2 is q itself.
  VekSurface* const wall = model.Plane({0, 0, 0}, {0, 1, 0}, {std::cos(kLean), 0, std::sin(kLean)}, -100, 0, 100, 100);
  const VekPLine* const held =
      model.factory->CreatePLine(floor->CreateParam(20, -50), floor->CreateParam(5, 50), floor);
  VekHoldCurveFilletEquation balls(model.newest, held, 1, wall, 1);
  VekHoldCurveChamferA1Equation angle(model.newest, held, 1, wall, 1, kAngle);
  VekHoldCurveChamferD2Equation distance(model.newest, held, 1, wall, 1, kValue);
  VekHoldCurveChamferApproxD2Equation offset(model.newest, held, 1, wall, 1, kValue);
  const auto expect = [&](VekMathImplicitSystem& equation, double (*findEnd)(double a)) {
    const int n = equation.GetNumberOfUnknowns();
    VekMathIntervalND domain(n);
    const VekCrvLimits on = held->GetLimits();
    const auto distanceAt = [&](double w) { return held->EvalPoint(held->CreateParam(w)).GetX(); };
    domain.SetInterval(0, {on.GetLowParam(), on.GetHighParam()});
    domain.SetInterval(1, {-100, 100}), domain.SetInterval(2, {0, 100});
    // A fourth unknown is the radius. It starts from a * tan(kLean / 2), since the centre lies on
    // the line that halves the angle of 60 degrees: in the middle a is 12.5 and the radius 7.22.
    if (n == 4) domain.SetInterval(3, {0, 100});
    const double middle = 0.5 * (on.GetLowParam() + on.GetHighParam()), a = distanceAt(middle);
    const double start[4] = {middle, 0, findEnd(a), a * std::tan(kLean / 2)};
    VekMathSetOfPointsND starts(n);
    starts.AddPoint(start);
    int tracks = 1;
    // The solver fills the array with a track that the caller has to delete. The unique_ptr below
    // takes the track, and the array is deleted on its own.
    auto** found = new VekMathSetOfPointsNDWithVectors*[1]();
    ASSERT_EQ(equation.SolveMultipleSolutions(domain, tracks, 1, starts, found), VekMathOK);
    ASSERT_EQ(tracks, 1);
    const std::unique_ptr<VekMathSetOfPointsNDWithVectors> track(found[0]);
    delete[] found;
    const int last = track->GetNumberOfPoints() - 1;
    // The march may run in either sense, but one track has to cover the whole curve.
    EXPECT_NEAR(std::fabs((*track)[last][0] - (*track)[0][0]), on.GetHighParam() - on.GetLowParam(), 1e-9);
    for (int k = 0; k <= last; ++k) EXPECT_NEAR((*track)[k][2], findEnd(distanceAt((*track)[k][0])), 1e-9);
  };
  expect(balls, [](double a) { return a; });
  // The law of sines in the triangle of corner, curve and end, whose angle at the end is pi -
  // kAngle - kLean. At a = 12.5 it gives about 4.9.
  expect(angle, [](double a) { return a * std::sin(kAngle) / std::sin(kAngle + kLean); });
  expect(distance, [](double) { return kValue; });
  // The plumb foot of the curve on the wall is at a * cos(kLean), and the end lies kValue *
  // sin(kLean) beyond it: 6.25 + 6.06 = 12.31 at a = 12.5.
  expect(offset, [](double a) { return a * std::cos(kLean) + kValue * std::sin(kLean); });
}
