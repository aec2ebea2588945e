// A host that was built without the classes of the operators asks by name for a builder, and sees interfaces only.
// It learns the same as in line_through_ball.
#include <VekGeoFactory.h>
#include <VekIOzmIntersectionCrvSur.h>
#include <VekIPGMGeometricOpeItfBldr1.h>
#include <VekLine.h>
#include <VekMathAxis.h>
#include <VekObjectModel.h>
#include <VekSoftwareConfiguration.h>
#include <VekSphere.h>
// Prints: (0, 4, 3)

#include <cstdio>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekSphere* ball = model->CreateSphere(VekMathAxis(), 5);
  VekLine* line = model->CreateLine(VekMathPoint(0, -9, 3), VekMathPoint(0, 9, 3));

  auto* builder = static_cast<VekIPGMGeometricOpeItfBldr1*>(
      VekCreateInstance("VekOzmObjectBuilder", "VekIPGMGeometricOpeItfBldr1"));
  VekIOzmIntersectionCrvSur* meeting = builder->CreatePublicIntersection(model, rules, line, ball, VekSkillRunNow);
  for (meeting->BeginningPoint(); meeting->NextPoint();) {
    const VekMathPoint place = line->EvalPoint(meeting->GetCurveParam());
    std::printf("(%g, %g, %g)\n", place.GetX(), place.GetY(), place.GetZ());
  }
  meeting->Release();  // and with it the operator
  builder->Release();
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
