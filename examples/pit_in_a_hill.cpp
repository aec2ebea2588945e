// A pit is dug into a hill: its round floor has a radius of 25, and its wall slopes by 60 degrees. Where is its rim,
// and how much forest must go? A wall over an outline is a draft surface. Writes pit_in_a_hill.svg (a picture) and
// pit_in_a_hill.obj (for any 3-D viewer).
// Prints: a rim of 244.26 around 4736.5 square metres

#include <VekCircle.h>
#include <VekEdgeCurve.h>
#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekMathBox.h>
#include <VekMathConstants.h>
#include <VekMathDirection.h>
#include <VekMathGridOfPoints.h>
#include <VekMathPlane.h>
#include <VekNurbsSurface.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCurve.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/blend/VekDraftSurfaceComputer.h>
#include <pelmora/factories/BlendFactories.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/mass/VekMassProperties1D.h>
#include <pelmora/mass/VekMassProperties3D.h>

#include <cmath>
#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer(1e-6);  // in metres
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // The hill is drawn by heights on a grid of poles.
  constexpr int kPoles = 7;
  const double knots[] = {0, 50, 100, 150, 200};
  const int multiplicities[] = {4, 1, 1, 1, 4};
  VekKnotVector along(3);
  along.SetNonUniformKnotVector(3, 5, knots, multiplicities);
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j)
      poles(i, j) = VekMathPoint(200. * i / (kPoles - 1), 200. * j / (kPoles - 1), 40 * std::sin(0.5 * i) + 3 * j);
  VekNurbsSurface* hill = model->CreateNurbsSurface(along, along, 0, poles, nullptr);

  // The wall leans outwards by 30 degrees: to the right of its outline, as the angle is negative. Lengths count against
  // the direction, so that of a wall that rises is negative.
  VekCircle* floor =
      model->CreateCircle(25, VekMathPlane(VekMathPoint(110, 90, 20), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const std::unique_ptr<VekDraftSurfaceComputer> slope(CreateDraftSurfaceComputer(
      model, floor, 1, VekMathDirection(0, 0, 1), -30, -50, 0, nullptr, nullptr, VekSkillUnrun, rules));
  VekMathSetOfPointsND* mapping = nullptr;  // not needed here
  VekSurface* wall = slope->CreateDraftSurface(mapping);

  const std::unique_ptr<VekIntersectionSurSur> meeting(VekCreateIntersection(model, rules, hill, wall, VekSkillRunNow));
  if (!meeting->NextCurve()) return 1;
  VekEdgeCurve* rim = meeting->GetEdgeCurve();
  VekPCurve* onHill = meeting->GetPCurve(0);

  VekMathBox box;
  hill->GetBoundingBox(box);
  double area;
  VekMassProperties3D forest(rules, 1, 1e-6, 1, box, hill, nullptr);
  forest.CalculateOnCurrentPCurve(1, 1, onHill, onHill->GetStartLimit(), onHill->GetEndLimit());
  forest.GetResult(nullptr, &area, nullptr, nullptr, nullptr, nullptr, nullptr);
  std::printf("a rim of %.2f around %.1f square metres\n",
              std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(rim))->GetLength(), std::fabs(area));

  VekListPtrVekGeometry picture;
  picture.Append(hill);
  picture.Append(wall);
  picture.Append(rim);
  VekOzmWriteDisplay(model, "pit_in_a_hill", &picture);
  std::puts("see pit_in_a_hill.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
