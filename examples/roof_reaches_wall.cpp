// A curved roof ends before the wall. It is lengthened straight on, and cut off where it meets the wall.
// Writes roof_reaches_wall.svg (a picture) and roof_reaches_wall.obj (for any 3-D viewer).
// Prints: the roof meets the wall at a height of 36.60

#include <VekEdgeCurve.h>
#include <VekGeoFactory.h>
#include <VekLine.h>
#include <VekMathDirection.h>
#include <VekMathSetOfPointsND.h>
#include <VekOzmDebugDisplay.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <VekSplineCurve.h>
#include <VekTabulatedCylinder.h>
#include <pelmora/extension/VekExtrapolSurface.h>
#include <pelmora/factories/ExtensionFactories.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <cstdio>
#include <memory>

// Builds the roof as a profile swept along y, lengthens it in place past the wall, intersects the
// two, and moves the roof's upper u limit back to the seam. The order matters, because the
// intersection must see the roof already lengthened.
int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  VekMathSetOfPointsND arch(3);
  // The points run towards the wall at x = 0, so the end to be lengthened, at x = 20, is the one
  // with the high u.
  for (const auto& [x, z] : {std::pair(80., 30.), {60., 40.}, {40., 44.}, {20., 42.}}) {
    const double xyz[] = {x, 0, z};
    arch.AddPoint(xyz);
  }
  VekSplineCurve* profile = model->CreateSpline(arch);
  VekTabulatedCylinder* roof =
      model->CreateTabulatedCylinder(profile, profile->GetLimits(), VekMathDirection(0, 1, 0), 0, 50);
  VekPlane* wall = model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1));
  // In y the wall goes from -10 to 60, beyond the roof's 0 to 50, so the seam spans the roof's
  // whole width.
  wall->SetLimits(VekSurLimits(-10, 0, 60, 60, wall->GetParamReference()));

  VekListPtrVekGeometry picture;
  picture.Append(model->CreateLine(VekMathPoint(20, 0, 42), VekMathPoint(20, 50, 42)));  // where the roof ended

  const VekSurParam end = roof->GetLimits().GetHigh();
  // The gap is 20 in x and the roof falls from 42 to 36.60 across it, about 20.7 along the slope,
  // so 25 reaches past the wall.
  const std::unique_ptr<VekExtrapolSurface> growth(CreateExtrapolation(
      model, roof, &end, VekExtrapolSurface::HighU, VekMathVector2D(25, 0), 0, VekSkillRunNow, rules));
  const std::unique_ptr<VekIntersectionSurSur> meeting(VekCreateIntersection(model, rules, roof, wall, VekSkillRunNow));
  while (meeting->NextCurve()) {
    VekEdgeCurve* seam = meeting->GetEdgeCurve();
    // The roof is swept along y, so the seam has one height and its start is enough.
    std::printf("the roof meets the wall at a height of %.2f\n", seam->EvalPoint(seam->GetStartLimit()).GetZ());
    picture.Append(seam);
    VekSurParam corner;
    roof->InvertPoint(seam->EvalPoint(seam->GetStartLimit()), roof->GetLimits(), corner);
    const VekSurParam low = roof->GetLimits().GetLow(), high = roof->GetLimits().GetHigh();
    // Only the high u changes; the low corner and the high v keep the far end and the width.
    roof->SetLimits(VekSurLimits(low, roof->CreateParam(corner.GetParamU(), high.GetParamV())));
  }

  picture.Append(roof);
  picture.Append(wall);
  VekOzmWriteDisplay(model, "roof_reaches_wall", &picture);
  std::puts("see roof_reaches_wall.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
