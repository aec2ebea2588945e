// Another program reads NURBS curves only, and gets a spring. How many control points must it have?
// Writes spring_as_nurbs.svg (a picture) and spring_as_nurbs.obj (for any 3-D viewer).

#include <VekCartesianPoint.h>
#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekNurbsCurve.h>
#include <VekOzmDebugDisplay.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/approximation/VekFrFApproxCurve.h>
#include <pelmora/factories/ApproximationFactories.h>

#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // Three turns of radius 20, each 15 higher.
  const VekCurve* spring = model->CreateHelix(VekMathAxis(), VekMathPoint(20, 0, 0), 15, 0, 3 * Vek2PI);
  const std::unique_ptr<VekFrFApproxCurve> approximation(
      VekCreateFrFApproxCurve(model, rules, spring, spring->GetLimits(), 0.01, 1, VekSkillRunNow));
  auto* nurbs = static_cast<VekNurbsCurve*>(approximation->GetCurve());
  const int count = nurbs->GetNumberOfControlPoints();
  std::printf("%d control points, degree %d, %.4f off the spring at most\n", count, nurbs->GetKnotVector()->GetDegree(),
              approximation->GetDeviation());

  VekListPtrVekGeometry picture;
  picture.Append(nurbs);
  for (int i = 1; i <= count; ++i) {
    VekMathPoint control;
    nurbs->GetOneControlPoint(i, control);
    picture.Append(model->CreateCartesianPoint(control));
  }
  VekOzmWriteDisplay(model, "spring_as_nurbs", &picture);
  std::puts("see spring_as_nurbs.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
