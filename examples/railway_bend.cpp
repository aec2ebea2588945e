// A railway leaves a straight for a bend of radius 200. The transition between them takes 80, so that nobody is thrown
// aside.
// Writes railway_bend.svg (a picture) and railway_bend.obj (for any 3-D viewer).
// Prints: the bend begins at (79.68, 5.32), turned by 11.46 degrees

#include <Vek2DCurveEvaluator.h>
#include <VekCartesianPoint.h>
#include <VekCircle.h>
#include <VekCivilCurveEvaluator.h>
#include <VekGeoFactory.h>
#include <VekLine.h>
#include <VekMathConstants.h>
#include <VekMathPlane.h>
#include <VekOzmDebugDisplay.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/civil/VekApproxCivilCurve.h>
#include <pelmora/factories/CivilFactories.h>

#include <cmath>
#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekPlane* ground = model->CreatePlane(VekMathPlane());
  constexpr double kRadius = 200, kLength = 80;

  // The straight ends at the origin; the bend lies on the left of it.
  VekCivilCurveEvaluator* made = nullptr;
  VekCreateCivilCurveEvaluator(model->GetToleranceObject(), rules, VekMathPoint2D(0, 0), VekMathVector2D(1, 0),
                               VekMathVector2D(0, 1), kLength, kRadius, VekCivilCurve_Clothoide, made);
  const std::unique_ptr<VekCivilCurveEvaluator> transition(made);
  const std::unique_ptr<VekApproxCivilCurve> drawing(VekCreateApproxCivilCurve(model, rules, transition.get(), ground));
  drawing->Run();
  VekCurve* track = nullptr;
  drawing->GetCurve(track);

  // The bend goes on where the transition ends.
  const VekMathPoint end = track->EvalPoint(track->GetEndLimit());
  const VekMathVector ahead = track->EvalFirstDeriv(track->GetEndLimit());
  const double turn = std::atan2(ahead.GetY(), ahead.GetX());
  std::printf("the bend begins at (%.2f, %.2f), turned by %.2f degrees\n", end.GetX(), end.GetY(), turn * 180 / VekPI);
  const VekMathPoint centre = end + VekMathVector(-std::sin(turn), std::cos(turn), 0) * kRadius;

  ground->SetLimits(VekSurLimits(-80, -20, 220, 110, ground->GetParamReference()));
  VekListPtrVekGeometry picture;
  picture.Append(ground);
  picture.Append(model->CreateCartesianPoint(0, 0, 0));
  picture.Append(model->CreateCartesianPoint(end));
  picture.Append(model->CreateLine(VekMathPoint(-80, 0, 0), VekMathPoint(0, 0, 0)));
  picture.Append(track);
  picture.Append(model->CreateCircle(kRadius, VekMathPlane(centre, VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)),
                                     turn - VekPI / 2, turn - VekPI / 4));
  VekOzmWriteDisplay(model, "railway_bend", &picture);
  std::puts("see railway_bend.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
