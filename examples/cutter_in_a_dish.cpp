// A ball-shaped cutter mills a dish. Where the dish is hollow more sharply than the ball, the ball leaves material.
// Writes cutter_in_a_dish.svg (a picture) and cutter_in_a_dish.obj (for any 3-D viewer).
// Prints: the sharpest hollow has a radius of 8.75

#include <VekCartesianPoint.h>
#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekMathGridOfPoints.h>
#include <VekNurbsSurface.h>
#include <VekOzmDebugDisplay.h>
#include <pelmora/analysis/VekLocalAnalysis2D.h>

#include <algorithm>
#include <cstdio>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  constexpr double kBall = 10;

  // The dish is drawn by 12 x 12 poles: those of the floor lie lower than those of the rim.
  constexpr int kPoles = 12, kDegree = 3;
  const auto isInside = [](int i) { return i > 2 && i < kPoles - 3; };
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, isInside(i) && isInside(j) ? -15 : 0);
  const double knots[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
  const int multiplicities[] = {4, 1, 1, 1, 1, 1, 1, 1, 1, 4};
  VekKnotVector along(kDegree);
  along.SetNonUniformKnotVector(kDegree, 10, knots, multiplicities);
  VekNurbsSurface* dish = model->CreateNurbsSurface(along, along, 0, poles, nullptr);

  VekListPtrVekGeometry picture;
  picture.Append(dish);
  double sharpest = 0;
  for (double u = 0.1; u < 9; u += 0.2)
    for (double v = 0.1; v < 9; v += 0.2) {
      const VekSurParam place(u, v, dish->GetParamReference());
      double least = 0, most = 0;  // positive where the dish is hollow, seen from above
      VekLocalAnalysis2D(dish, place).GetMinMaxCurvature(least, most);
      sharpest = std::max(sharpest, most);
      if (most > 1 / kBall) picture.Append(model->CreateCartesianPoint(dish->EvalPoint(place)));
    }
  std::printf("the sharpest hollow has a radius of %.2f\n", 1 / sharpest);

  VekOzmWriteDisplay(model, "cutter_in_a_dish", &picture);
  std::puts("see cutter_in_a_dish.svg");
  VekCloseOzmContainer(model);
}
