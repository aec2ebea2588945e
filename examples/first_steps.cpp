// Two curves cross above a ring. Where do they meet, and which places of the ring are nearest to the crossings?
// Writes first_steps.svg (a picture), first_steps.obj (for any 3-D viewer) and first_steps.model (to load again).

#include <VekCartesianPoint.h>
#include <VekCircle.h>
#include <VekGeoFactory.h>
#include <VekLine.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekMathPlane.h>
#include <VekMathSetOfPointsND.h>
#include <VekOzmDebugDisplay.h>
#include <VekPointOnSurface.h>
#include <VekSaveContainer.h>
#include <VekSoftwareConfiguration.h>
#include <VekSplineCurve.h>
#include <VekTorus.h>
#include <pelmora/distance/VekDistanceMinPtSur.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionCrvCrv.h>

#include <cstdio>
#include <memory>

int main() {
  // A container owns all geometry; a configuration chooses the rules of the operators, the newest here.
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  VekTorus* ring = model->CreateTorus(VekMathAxis(), 60, 0, Vek2PI, 20, 0, Vek2PI);
  const VekMathPlane above(VekMathPoint(0, 0, 45), VekMathVector(0, 0, 1));
  VekCircle* circle = model->CreateCircle(55, above);
  VekMathSetOfPointsND wavePoints(3);
  for (const auto& point : {VekMathPoint(-90, -20, 45), VekMathPoint(-45, 30, 45), VekMathPoint(0, -75, 45),
                            VekMathPoint(45, 30, 45), VekMathPoint(90, -20, 45)}) {
    const double xyz[] = {point.GetX(), point.GetY(), point.GetZ()};
    wavePoints.AddPoint(xyz);
  }
  VekSplineCurve* wave = model->CreateSpline(wavePoints);

  VekListPtrVekGeometry picture;
  picture.Append(ring);
  picture.Append(circle);
  picture.Append(wave);

  // An operator is made for its inputs, run, and asked for its results. The caller owns it.
  const std::unique_ptr<VekIntersectionCrvCrv> meeting(
      VekCreateIntersection(model, rules, circle, wave, VekSkillRunNow));
  for (meeting->BeginningPoint(); meeting->NextPoint();) {
    const VekMathPoint crossing = circle->EvalPoint(meeting->GetCurveParam(circle));
    const std::unique_ptr<VekDistanceMinPtSur> nearest(
        VekCreateDistanceMin(model, rules, crossing, ring, 0, VekSkillRunNow));
    const VekMathPoint foot = ring->EvalPoint(nearest->GetSurParam());
    std::printf("meet at (%.3f, %.3f, %.3f), %.3f above the ring\n", crossing.GetX(), crossing.GetY(), crossing.GetZ(),
                nearest->GetDistance());
    picture.Append(model->CreateCartesianPoint(crossing));
    picture.Append(model->CreateLine(crossing, foot));
  }

  VekOzmWriteDisplay(model, "first_steps", &picture);
  VekSaveContainer(model, "first_steps.model");
  std::puts("see first_steps.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
