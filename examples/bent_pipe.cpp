// A pipe leads from a pump over a wall into a tank. The bender makes bends of one radius: what must it do?
// Writes bent_pipe.svg (a picture) and bent_pipe.obj (for any 3-D viewer).
// Prints: bend by 51.6 degrees

#include <VekCircle.h>
#include <VekCylinder.h>
#include <VekGeoFactory.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekMathPlane.h>
#include <VekMathSetOfPointsNDWithVectors.h>
#include <VekOzmDebugDisplay.h>
#include <VekSoftwareConfiguration.h>
#include <VekTorus.h>
#include <pelmora/curve_tools/VekBendOperator.h>
#include <pelmora/factories/CurveToolsFactories.h>

#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  // Places that the pipe passes, each with its direction there.
  constexpr double kRadius = 12, kThickness = 4;
  const double places[][2][3] = {{{0, 0, 0}, {0, 0, 1}}, {{50, 0, 60}, {1, 0, 0}}, {{100, 60, 20}, {0, 1, 0}}};
  VekMathSetOfPointsNDWithVectors way(3);
  for (const auto& [place, direction] : places) way.AddPointWithVector(place, direction);

  const std::unique_ptr<VekBendOperator> bender(VekCreateBendOperator(model, rules, &way, kRadius));
  bender->Run();
  VekListPtrVekGeometry picture;
  while (bender->NextCurve()) {
    const VekCurve* piece = bender->GetCurve();
    const double length = piece->GetEndLimit() - piece->GetStartLimit();
    VekMathVector first, second;
    if (piece->IsATypeOf(VekCircle::kType)) {
      std::printf("bend by %.1f degrees\n", length / kRadius * 180 / VekPI);
      VekMathPlane plane;
      static_cast<const VekCircle*>(piece)->GetPlane(plane);
      plane.GetDirections(first, second);
      picture.Append(model->CreateTorus(VekMathAxis(plane.GetOrigin(), first, second, first ^ second), kRadius,
                                        piece->GetStartLimit().GetParam() / kRadius,
                                        piece->GetEndLimit().GetParam() / kRadius, kThickness, 0, Vek2PI));
    } else {
      std::printf("push %.1f\n", length);
      const VekMathVector along = piece->EvalFirstDeriv(piece->GetStartLimit());
      VekMathFrameOf(along, first, second);
      picture.Append(model->CreateCylinder(VekMathAxis(piece->EvalPoint(piece->GetStartLimit()), first, second, along),
                                           kThickness, 0, length, 0, Vek2PI));
    }
  }

  VekOzmWriteDisplay(model, "bent_pipe", &picture);
  std::puts("see bent_pipe.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
