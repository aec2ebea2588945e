// A frame of spectacles was traced. How large is the lens that fits into it, and what does it weigh?
// Writes lens_in_a_frame.svg (a picture) and lens_in_a_frame.obj (for any 3-D viewer).
// Prints: a box of 52.00 x 36.01, a circumference of 154.95
// Prints: 5.5 g
#include <VekGeoFactory.h>
#include <VekMathAxis.h>
#include <VekMathBox.h>
#include <VekMathConstants.h>
#include <VekMathDirection.h>
#include <VekMathSetOfPointsNDTwoTangents.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCurve.h>
#include <VekSoftwareConfiguration.h>
#include <VekSphere.h>
#include <VekSplineCurve.h>
#include <VekTabulatedCylinder.h>
#include <pelmora/distance/VekExtremumCoordCrv.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/mass/VekMassProperties1D.h>
#include <pelmora/mass/VekMassProperties3D.h>
#include <pelmora/mass/VekMassProperties3DInfo.h>

#include <cmath>
#include <cstdio>
#include <memory>

// What the tracer sends: 400 radii, rounded to 0.01 mm.
static double GetRadius(int i) {
  const double angle = i * Vek2PI / 400, x = std::cos(angle) / 26, y = std::sin(angle) / 18;
  return std::round(100 / std::pow(std::pow(x, 4) + std::pow(y, 4), 0.25)) / 100;
}

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // A curve through all places would follow their rounding: every eighth will do. With one tangent at both ends, it
  // closes without a kink.
  VekMathSetOfPointsNDTwoTangents places(3);
  for (int i = 0; i <= 400; i += 8) {
    const double angle = i * Vek2PI / 400, r = GetRadius(i % 400),
                 xyz[] = {r * std::cos(angle), r * std::sin(angle), 0};
    places.AddPoint(xyz);
  }
  const double up[] = {0, 1, 0};
  places.SetFirstTangent(up), places.SetLastTangent(up);
  VekSplineCurve* outline = model->CreateSpline(places);
  const VekCrvLimits whole = outline->GetLimits();
  const VekCurve* const curves[] = {outline};
  const auto measure = [&](VekExtremumCoordCrv::Direction direction) {
    VekExtremumCoordCrv low(model, rules, curves, 1, &whole, direction, VekExtremumCoordCrv::Minimum),
        high(model, rules, curves, 1, &whole, direction, VekExtremumCoordCrv::Maximum);
    low.Run(), high.Run();
    return high.GetCoordinate() - low.GetCoordinate();
  };
  const std::unique_ptr<VekMassProperties1D> rim(CreateMassProperties1DVORNE(outline));
  std::printf("a box of %.2f x %.2f, a circumference of %.2f\n", measure(VekExtremumCoordCrv::X),
              measure(VekExtremumCoordCrv::Y), rim->GetLength());

  // The lens lies between two balls, of 6 and 8 dioptres, and is 1.8 thick in the middle.
  constexpr double kFront = 530. / 6, kBack = 530. / 8, kThickness = 1.8, kDensity = 1.32e-3;
  const auto makeBall = [&](double top, double radius) {
    return model->CreateSphere(VekMathAxis(VekMathPoint(0, 0, top - radius), VekMathVector(1, 0, 0),
                                           VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
                               radius, 0, Vek2PI, 0, VekPI / 2);
  };
  VekSurface* const balls[] = {makeBall(0, kFront), makeBall(-kThickness, kBack)};
  VekSurface* const edge = model->CreateTabulatedCylinder(outline, whole, VekMathDirection(0, 0, 1), -20, 5);

  VekMathBox box;
  box.AddInside(VekMathPoint(-26, -18, -12)), box.AddInside(VekMathPoint(26, 18, 0));
  int order[6];
  double errors[11], relativeErrors[11], boxVolume, volume;
  VekMathPoint mean;
  VekMassProperties3D::CalculateErrorMax(3, 3, 1e-6, 1, box, boxVolume, mean, order, errors, relativeErrors);
  VekMassProperties3DInfo sum, part;
  VekMassProperties3D onEdge(rules, 0, mean, order, errors, relativeErrors, edge, nullptr);
  VekListPtrVekGeometry picture;
  for (int i = 0; i < 2; ++i) {
    const std::unique_ptr<VekIntersectionSurSur> cut(
        VekCreateIntersection(model, rules, balls[i], edge, VekSkillRunNow));
    // One curve, as the outline and the balls start on the same side. Faces lie on the left of their borders. A curve
    // along the product of the normals, which point out of the balls and the edge, runs anticlockwise: so it has the
    // lens on its left, and on the edge what lies above.
    if (!cut->NextCurve()) return 1;
    const short isAnticlockwise = cut->GetSignatureOn(balls[i]) == VekIntersectionSignPositive;
    VekPCurve *border = cut->GetPCurve(0), *below = cut->GetPCurve(1);
    VekMassProperties3D onBall(rules, 0, mean, order, errors, relativeErrors, balls[i], nullptr);
    onBall.CalculateOnCurrentPCurve(1, isAnticlockwise, border, border->GetStartLimit(), border->GetEndLimit());
    onBall.GetResult(part);
    part.ApplyFaceOrientation(i == 0 ? -1 : 1);  // the normal of the back points into the lens
    sum += part;
    onEdge.CalculateOnCurrentPCurve(1, i == 0 ? !isAnticlockwise : isAnticlockwise, below, below->GetStartLimit(),
                                    below->GetEndLimit());
    picture.Append(border);
  }
  onEdge.GetResult(part);
  part.ApplyFaceOrientation(-1);
  sum += part;
  sum.GetMassPropertiesInfo(&volume, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
  std::printf("%.1f g\n", volume * kDensity);

  picture.Append(outline);
  VekOzmWriteDisplay(model, "lens_in_a_frame", &picture);
  std::puts("see lens_in_a_frame.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
