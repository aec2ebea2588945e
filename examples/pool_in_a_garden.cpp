// A garden has three sides. How large can a round pool be?
// Writes pool_in_a_garden.svg (a picture) and pool_in_a_garden.obj (for any 3-D viewer).
// Prints: a radius of 10

#include <VekGeoFactory.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCircle.h>
#include <VekPLine.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/construction/VekTriTangentPCrv.h>
#include <pelmora/factories/ConstructionFactories.h>

#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  VekPlane* ground = model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  ground->SetLimits(VekSurLimits(-5, -5, 45, 35, ground->GetParamReference()));
  const VekSurParam corners[] = {ground->CreateParam(0, 0), ground->CreateParam(40, 0), ground->CreateParam(0, 30)};
  VekPLine* sides[3];
  VekListPtrVekGeometry picture;
  picture.Append(ground);
  for (int i = 0; i < 3; ++i) {
    sides[i] = model->CreatePLine(corners[i], corners[(i + 1) % 3], ground);
    picture.Append(sides[i]);
  }

  // The sides run round the garden with the garden on their left: there the centre must lie.
  const std::unique_ptr<VekTriTangentPCrv> largest(
      VekCreateTriTangentPCrv(model, rules, sides[0], 1, sides[1], 1, sides[2], 1, VekSkillRunNow));
  while (largest->NextPCircle()) {
    auto* pool = static_cast<VekPCircle*>(largest->GetPCircle());
    std::printf("a radius of %g\n", pool->GetRadius());
    picture.Append(pool);
  }

  VekOzmWriteDisplay(model, "pool_in_a_garden", &picture);
  std::puts("see pool_in_a_garden.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
