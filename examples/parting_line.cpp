// A ring is cast in a mould of two halves that open upwards and downwards. Along which lines must they part?
// Writes parting_line.svg (a picture) and parting_line.obj (for any 3-D viewer).
// Prints: the halves part along 4 curves

#include <VekGeoFactory.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekMathDirection.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCurve.h>
#include <VekSoftwareConfiguration.h>
#include <VekTorus.h>
#include <pelmora/characteristic/VekReflectCurve.h>
#include <pelmora/factories/CharacteristicFactories.h>

#include <cmath>
#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // The ring lies askew.
  const double tilt = 0.5;
  VekTorus* ring =
      model->CreateTorus(VekMathAxis(VekMathPoint(), VekMathVector(std::cos(tilt), 0, -std::sin(tilt)),
                                     VekMathVector(0, 1, 0), VekMathVector(std::sin(tilt), 0, std::cos(tilt))),
                         40, 0, Vek2PI, 14, 0, Vek2PI);
  VekListPtrVekGeometry picture;
  picture.Append(ring);

  // The halves part where the surface is upright: its normal is at a right angle to the way in which they open.
  const std::unique_ptr<VekReflectCurve> parting(
      VekCreateReflectCurve(model, rules, ring, VekMathDirection(0, 0, 1), VekPI / 2, VekSkillRunNow));
  // Closed lines are cut at the seams of the surface.
  std::printf("the halves part along %d curves\n", parting->GetNumberOfPCurves());
  while (parting->NextCurve()) picture.Append(parting->GetPCurve());

  VekOzmWriteDisplay(model, "parting_line", &picture);
  std::puts("see parting_line.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
