// A star, drawn on a flat sheet, is printed on a bottle.
// Writes star_on_a_bottle.svg (a picture) and star_on_a_bottle.obj (for any 3-D viewer).
// Prints: 10 curves on the bottle

#include <VekGeoFactory.h>
#include <VekLine.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekMathDirection.h>
#include <VekMathSetOfPointsND.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCurve.h>
#include <VekRevolutionSurface.h>
#include <VekSoftwareConfiguration.h>
#include <VekSplineCurve.h>
#include <pelmora/factories/ProjectionFactories.h>
#include <pelmora/projection/VekProjectionCrvSur.h>

#include <cmath>
#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekListPtrVekGeometry picture;

  VekMathSetOfPointsND outline(3);
  for (const auto& [radius, height] : {std::pair(34., 0.), {37., 30.}, {36., 70.}, {14., 110.}, {13., 135.}}) {
    const double xyz[] = {radius, 0, height};
    outline.AddPoint(xyz);
  }
  VekSplineCurve* profile = model->CreateSpline(outline);
  VekRevolutionSurface* bottle =
      model->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI);
  picture.Append(bottle);

  // The sheet stands before the bottle. Every side of the star is projected along the sheet's normal, which meets the
  // bottle in front and behind: the nearest image counts.
  const VekMathVector across = VekMathVector(1.6, 1, 0) / VekMathVector(1.6, 1, 0).Norm();
  const VekMathDirection ahead(-across.GetY(), across.GetX(), 0);
  const auto corner = [&](int i) {
    const double angle = VekPI / 2 + i * VekPI / 5, size = i % 2 ? 10 : 26;
    return VekMathPoint(0, 0, 42) + across * (size * std::cos(angle)) + VekMathVector(0, 0, size * std::sin(angle)) -
           VekMathVector(ahead) * 80;
  };
  int count = 0;
  for (int i = 0; i < 10; ++i) {
    VekLine* side = model->CreateLine(corner(i), corner(i + 1));
    const std::unique_ptr<VekProjectionCrvSur> print(
        VekCreateProjection(model, rules, side, nullptr, bottle, nullptr, &ahead, VekSkillUnrun));
    print->SetClosestProjection();
    print->Run();
    for (; print->NextCurve(); ++count) picture.Append(print->GetPCurve());
  }
  std::printf("%d curves on the bottle\n", count);

  VekOzmWriteDisplay(model, "star_on_a_bottle", &picture);
  std::puts("see star_on_a_bottle.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
