// A rib is riveted to the upper skin of a wing. Where do the rivets go, at equal lengths, and how are they drilled?
// Writes rivets_on_a_wing.svg (a picture) and rivets_on_a_wing.obj (for any 3-D viewer).
// Prints: 35 rivets, 25.13 apart along the skin

#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekLine.h>
#include <VekMathGridOfPoints.h>
#include <VekMathPlane.h>
#include <VekNurbsSurface.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCurve.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/mass/VekCrvLengths.h>

#include <cmath>
#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // The skin leads from the section at the root straight to that at the tip, which is half as large.
  const double ends[] = {0, 1}, x[] = {0, 0, 350, 1000}, z[] = {0, 90, 130, 0};
  const int around[] = {4, 4}, along[] = {2, 2};
  VekKnotVector u(3), v(1);
  u.SetNonUniformKnotVector(3, 2, ends, around);
  v.SetNonUniformKnotVector(1, 2, ends, along);
  VekMathGridOfPoints poles(4, 2);
  for (int i = 0; i < 4; ++i) {
    poles(i, 0) = VekMathPoint(x[i], 0, z[i]);
    poles(i, 1) = VekMathPoint(400 + x[i] / 2, 2000, z[i] / 2);
  }
  VekNurbsSurface* skin = model->CreateNurbsSurface(u, v, 0, poles, nullptr);
  VekPlane* rib =
      model->CreatePlane(VekMathPlane(VekMathPoint(0, 600, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, 1)));
  const std::unique_ptr<VekIntersectionSurSur> cut(VekCreateIntersection(model, rules, skin, rib, VekSkillRunNow));
  if (!cut->NextCurve()) return 1;
  VekPCurve* seam = cut->GetPCurve(skin);  // it knows its places on the skin

  VekListPtrVekGeometry picture;
  picture.Append(skin);
  picture.Append(seam);
  const std::unique_ptr<VekCrvLengths> lengths(VekCreateVekCrvLengths(rules, seam, VekSkillRunNow));
  const double whole = lengths->GetCurveLength();
  const int count = static_cast<int>(std::round(whole / 25));
  for (int i = 0; i < count; ++i) {
    const double length = (i + 0.5) * whole / count;
    VekSurParam place;
    seam->GetSurParam(seam->CreateParam(lengths->GetCurveParamFromLength(length, 0)), place);
    VekMathVector normal;
    if (!skin->EvalNormal(place, normal)) continue;
    const VekMathPoint rivet = skin->EvalPoint(place);
    picture.Append(model->CreateLine(rivet - normal * 20, rivet + normal * 20));
  }
  std::printf("%d rivets, %.2f apart along the skin\n", count, whole / count);

  VekOzmWriteDisplay(model, "rivets_on_a_wing", &picture);
  std::puts("see rivets_on_a_wing.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
