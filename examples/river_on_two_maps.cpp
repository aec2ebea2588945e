// Two maps show parts of one river, measured by two surveyors. Which stretch is on both?
// Writes river_on_two_maps.svg (a picture) and river_on_two_maps.obj (for any 3-D viewer).
// Prints: from (45.0, 11.5) to (70.0, 23.1)

#include <VekCartesianPoint.h>
#include <VekGeoFactory.h>
#include <VekMathSetOfPointsND.h>
#include <VekOzmDebugDisplay.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <VekSplineCurve.h>
#include <pelmora/comparison/VekTryConfusionCrvCrv.h>
#include <pelmora/factories/ComparisonFactories.h>

#include <cmath>
#include <cstdio>
#include <memory>

// Samples one formula over two overlapping ranges of x, lays a spline through each set of points
// and compares the two for stretches they share. The survey lambda builds each map and adds it to
// the picture, which then also receives the ends of every shared stretch.
int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekListPtrVekGeometry picture;

  const auto survey = [&](double from, double to, int places) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i < places; ++i) {
      // Dividing by places - 1 puts the last point exactly on the far end, so places must be at
      // least 2. The spacing differs: 70 / 59, about 1.19, in the west and 75 / 49, about 1.53, in
      // the east, so the splines agree only nearly.
      const double x = from + (to - from) * i / (places - 1);
      const double xyz[] = {x, 25 + 12 * std::sin(0.09 * x) + 4 * std::cos(0.21 * x), 0};
      points.AddPoint(xyz);
    }
    // One sheet lies on the other.
    const double height = from > 0 ? -2 : -1;
    VekPlane* map =
        model->CreatePlane(VekMathPoint(0, 0, height), VekMathPoint(1, 0, height), VekMathPoint(0, 1, height));
    map->SetLimits(VekSurLimits(from, 0, to, 50, map->GetParamReference()));
    VekSplineCurve* river = model->CreateSpline(points);
    picture.Append(map);
    picture.Append(river);
    return river;
  };
  VekSplineCurve* west = survey(0, 70, 60);
  VekSplineCurve* east = survey(45, 120, 50);

  const std::unique_ptr<VekTryConfusionCrvCrv> comparison(
      VekCreateTryConfusionCrvCrv(model, rules, west, west->GetLimits(), east, east->GetLimits(), 0.05));
  comparison->Run();
  while (comparison->NextConfusion()) {
    VekCrvLimits shared;
    comparison->GetConfusionLimits(west, shared);
    // The limits were asked for on west, so they are parameters of west and must be evaluated
    // there. The ranges 0 to 70 and 45 to 120 overlap from 45 to 70.
    const VekMathPoint start = west->EvalPoint(shared.GetLow()), end = west->EvalPoint(shared.GetHigh());
    std::printf("from (%.1f, %.1f) to (%.1f, %.1f)\n", start.GetX(), start.GetY(), end.GetX(), end.GetY());
    picture.Append(model->CreateCartesianPoint(start));
    picture.Append(model->CreateCartesianPoint(end));
  }

  VekOzmWriteDisplay(model, "river_on_two_maps", &picture);
  std::puts("see river_on_two_maps.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
