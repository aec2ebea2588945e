// How large is a turned part, and what is its inertia?
// Prints: volume 4105.01, surface 1452.48
// Prints: centre at a height of 8.3673
// Prints: inertia 200558.2 across, 144865.1 about the axis
#include <VekGeoFactory.h>
#include <VekLine.h>
#include <VekMathAxis.h>
#include <VekMathBox.h>
#include <VekMathConstants.h>
#include <VekPLine.h>
#include <VekRevolutionSurface.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/mass/VekMassProperties3D.h>
#include <pelmora/mass/VekMassProperties3DInfo.h>

#include <cstdio>
#include <vector>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // The outline of a cone without its tip runs downwards, from the axis to the axis: so the normals point outwards.
  const VekMathPoint outline[] = {{0, 0, 20}, {6, 0, 20}, {10, 0, 0}, {0, 0, 0}};
  std::vector<VekRevolutionSurface*> faces;
  VekMathBox box;
  for (int i = 0; i < 3; ++i) {
    VekLine* line = model->CreateLine(outline[i], outline[i + 1]);
    faces.push_back(model->CreateRevolutionSurface(line, line->GetLimits(), VekMathAxis(), 0, Vek2PI));
    VekMathBox part;
    faces.back()->GetBoundingBox(part);
    box.AddInside(part);
  }

  // All faces are measured to one accuracy and about one point, then added up.
  int order[6];
  double errors[11], relativeErrors[11], boxVolume;
  VekMathPoint mean;
  VekMassProperties3D::CalculateErrorMax(3, 3, 1e-6, 1, box, boxVolume, mean, order, errors, relativeErrors);
  VekMassProperties3DInfo sum;
  for (VekRevolutionSurface* face : faces) {
    VekMassProperties3D measure(rules, 0, mean, order, errors, relativeErrors, face, nullptr);
    double u0, v0, u1, v1;
    face->GetLimits().GetExtremities(u0, v0, u1, v1);
    const double corners[][2] = {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}, {u0, v0}};
    for (int i = 0; i < 4; ++i) {  // the border, with the face on its left
      const VekSurParam from(corners[i][0], corners[i][1], face->GetParamReference());
      const VekSurParam to(corners[i + 1][0], corners[i + 1][1], face->GetParamReference());
      VekPLine* side = model->CreatePLine(from, to, face);
      measure.CalculateOnCurrentPCurve(i == 0, 1, side, side->GetLimits().GetLow(), side->GetLimits().GetHigh());
    }
    VekMassProperties3DInfo part;
    measure.GetResult(part);
    sum += part;
  }
  sum.UpdateToOriginAndNormalize(mean, 0, nullptr);
  sum.SwapCoordinates(order);

  double volume, area, inertia[6];
  VekMathPoint centre;
  sum.GetMassPropertiesInfo(&volume, &area, &centre, inertia, nullptr, nullptr, nullptr);
  std::printf("volume %.2f, surface %.2f\n", volume, area);
  std::printf("centre at a height of %.4f\n", centre.GetZ());
  std::printf("inertia %.1f across, %.1f about the axis\n", inertia[0], inertia[2]);
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
