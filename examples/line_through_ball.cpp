// Where does a line pass through a ball?
#include <VekGeoFactory.h>
#include <VekLine.h>
#include <VekMathAxis.h>
#include <VekSoftwareConfiguration.h>
#include <VekSphere.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionCrvSur.h>

#include <cstdio>
#include <memory>

// Intersects a line with a sphere and prints each crossing, turning the parameter that the
// operator reports back into a point on the line.
int main() {
  VekGeoFactory* model = VekCreateOzmContainer();                      // owns all geometry
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();  // the newest ones
  VekSphere* ball = model->CreateSphere(VekMathAxis(), 5);
  // At height 3 the ball of radius 5 reaches sqrt(25 - 9) = 4 to either side, and both ends lie
  // beyond that, so the line crosses it twice.
  VekLine* line = model->CreateLine(VekMathPoint(0, -9, 3), VekMathPoint(0, 9, 3));

  const std::unique_ptr<VekIntersectionCrvSur> meeting(VekCreateIntersection(model, rules, line, ball, VekSkillRunNow));
  for (meeting->BeginningPoint(); meeting->NextPoint();) {
    const VekMathPoint place = line->EvalPoint(meeting->GetCurveParam());
    std::printf("(%g, %g, %g)\n", place.GetX(), place.GetY(), place.GetZ());  // (0, -4, 3), (0, 4, 3)
  }
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
