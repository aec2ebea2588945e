// A boat lies 1 m deep in the water. What does it weigh, and how much of its skin is wet?
// Prints: it weighs as much as 9.4248 cubic metres of water
// Prints: their centre is 0.6667 above the keel
// Prints: 23.2486 square metres are wet
#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekMathBox.h>
#include <VekMathGridOfPoints.h>
#include <VekMathPlane.h>
#include <VekNurbsSurface.h>
#include <VekPCurve.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/mass/VekMassProperties3D.h>
#include <pelmora/mass/VekMassProperties3DInfo.h>

#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer(1e-6);  // in metres
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // The hull is a bowl: z = 2 (x / 6)^2 + 2 (y / 2)^2, with the keel at the origin.
  const double ends[] = {0, 1}, bend[] = {1, -1, 1};
  const int multiplicities[] = {3, 3};
  VekKnotVector knots(2);
  knots.SetNonUniformKnotVector(2, 2, ends, multiplicities);
  VekMathGridOfPoints poles(3, 3);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j) poles(i, j) = VekMathPoint(6 * (i - 1), 2 * (j - 1), 2 * (bend[i] + bend[j]));
  VekNurbsSurface* hull = model->CreateNurbsSurface(knots, knots, 0, poles, nullptr);
  VekPlane* water =
      model->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 1), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  const std::unique_ptr<VekIntersectionSurSur> waterline(
      VekCreateIntersection(model, rules, hull, water, VekSkillRunNow));
  if (!waterline->NextCurve()) return 1;

  // The waterline cuts a part out of either surface. Together these parts enclose the displaced water.
  VekMathBox box;
  hull->GetBoundingBox(box);
  int order[6];
  double errors[11], relativeErrors[11], boxVolume, volume, skin;
  VekMathPoint mean, centre;
  VekMassProperties3D::CalculateErrorMax(3, 2, 1e-6, 1, box, boxVolume, mean, order, errors, relativeErrors);
  const auto measureInside = [&](VekSurface* surface, VekPCurve* border) {
    VekMassProperties3D measure(rules, 0, mean, order, errors, relativeErrors, surface, nullptr);
    // A border of several curves is passed one by one, each in the sense of the loop: 1 along the curve, 0 against it.
    measure.CalculateOnCurrentPCurve(1, 1, border, border->GetLimits().GetLow(), border->GetLimits().GetHigh());
    VekMassProperties3DInfo part, reverse;
    measure.GetResult(part);
    double area;
    part.GetMassPropertiesInfo(nullptr, &area, nullptr, nullptr, nullptr, nullptr, nullptr);
    reverse -= part;
    return area > 0 ? part : reverse;  // negative: the loop has the part on its right
  };
  VekMassProperties3DInfo wet = measureInside(hull, waterline->GetPCurve(0)),
                          level = measureInside(water, waterline->GetPCurve(1));
  wet.GetMassPropertiesInfo(nullptr, &skin, nullptr, nullptr, nullptr, nullptr, nullptr);
  wet.ApplyFaceOrientation(1);     // the normals of the hull point into the water that it displaces,
  level.ApplyFaceOrientation(-1);  // that of the plane points out of it
  VekMassProperties3DInfo sum = wet;
  sum += level;
  sum.UpdateToOriginAndNormalize(mean, 0, nullptr);
  sum.SwapCoordinates(order);
  sum.GetMassPropertiesInfo(&volume, nullptr, &centre, nullptr, nullptr, nullptr, nullptr);
  std::printf("it weighs as much as %.4f cubic metres of water\n", volume);
  std::printf("their centre is %.4f above the keel\n", centre.GetZ());
  std::printf("%.4f square metres are wet\n", skin);
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
