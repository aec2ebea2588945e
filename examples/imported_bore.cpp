// An imported part consists of NURBS surfaces alone. Is this one the wall of a bore, and which drill makes it?
#include <VekCylinder.h>
#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekMathGridOfPoints.h>
#include <VekNurbsSurface.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/factories/RecognitionFactories.h>
#include <pelmora/recognition/VekSurfaceToCanonic.h>
// Prints: a bore for a drill of 8

#include <cmath>
#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // What the file says: half a turn, in two arcs of degree 2, extruded.
  const double ends[] = {0, 1}, halves[] = {0, 1, 2}, w = std::sqrt(0.5);
  const int two[] = {2, 2}, middle[] = {3, 2, 3};
  VekKnotVector around(2), along(1);
  around.SetNonUniformKnotVector(2, 3, halves, middle);
  along.SetNonUniformKnotVector(1, 2, ends, two);
  VekMathGridOfPoints poles(5, 2);
  const double x[] = {4, 4, 0, -4, -4}, y[] = {0, 4, 4, 4, 0};
  for (int i = 0; i < 5; ++i)
    for (int j = 0; j < 2; ++j) poles(i, j) = VekMathPoint(30 + x[i], 20 + y[i], 25 * j);
  const double weights[] = {1, w, 1, w, 1, 1, w, 1, w, 1};
  VekNurbsSurface* imported = model->CreateNurbsSurface(around, along, 1, poles, weights);

  const std::unique_ptr<VekSurfaceToCanonic> recognition(
      VekCreateSurfaceToCanonic(model, rules, imported, 0.001, VekSkillUnrun));
  recognition->SearchCylinder();
  recognition->Run();
  VekSurLimits limits;
  const VekSurface* found = recognition->GetSurface(limits);
  if (found && found->IsATypeOf(VekCylinder::kType)) {
    const auto* bore = static_cast<const VekCylinder*>(found);
    std::printf("a bore for a drill of %g\n", 2 * bore->GetRadius());
  }
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
