// Questions about small free forms on whole numbers, cut by planes through their heights, their patches and their
// control points. There the surfaces touch, rest on and run along each other in all ways. The program `sections` judges
// larger ones by the distance to the plane alone.

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <cmath>
#include <cstdlib>

#include "MakeKnots.h"
#include "Questions.h"
#include "SectionScenes.h"
#include "VekEdgeCurve.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"

// Draws one small NURBS surface per round, cuts it with six planes and tells the status of each
// intersection, the numbers of points, curves and surfaces, and the total length of the curves.
// The round number alone fixes the scene: the surface takes its numbers first and the planes take
// the next ones from the same sequence. A number drawn more or less, or in another place,
// therefore changes what follows it.
static VekSurface* DrawSurface(VekGeoFactory* factory, SceneNumbers& numbers) {
  const int degree[2] = {numbers.Integer(2, 3), numbers.Integer(1, 3)};
  // Eight heights are enough: at most 4 patches and degree 3 make 7 poles. All eight are drawn in
  // any case, so how many numbers are used up does not depend on the patches.
  int count[2], heights[2][8];
  std::vector<double> knots[2];
  for (const int d : {0, 1}) {
    const int patches = numbers.Integer(1, 4);
    count[d] = patches + degree[d];
    // Three patches give the knots 0, 10, 20, 30.
    for (int i = 0; i <= patches; ++i) knots[d].push_back(10 * i);
    for (int& height : heights[d]) height = numbers.Integer(-2, 2);
  }
  const int rule = numbers.Integer(0, 4);
  const auto getHeight = [&](int i, int j) -> double {
    switch (rule) {
      case 0:
        return heights[0][i];
      case 1:
        return heights[0][i] + heights[1][j];
      case 2:
        return heights[0][i] * heights[1][j];
      case 3:
        return (i * i - j * j) / 2.;
      default:
        // Five poles give the heights 4, 2, 0, 2, 4.
        return std::abs(2 * i - count[0] + 1);  // a groove
    }
  };
  VekMathGridOfPoints poles(count[0], count[1]);
  for (int i = 0; i < count[0]; ++i)
    for (int j = 0; j < count[1]; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, getHeight(i, j));
  return factory->CreateNurbsSurface(MakeKnots(degree[0], knots[0]), MakeKnots(degree[1], knots[1]), 0, poles, nullptr);
}

static void AskSections(const Round& round) {
  SceneNumbers numbers(static_cast<unsigned>(round.number));
  VekSurface* const surface = round.Describe(DrawSurface(round.sketches, numbers));
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // Steps of 5 put the upright planes both on the rows of poles, which are 10 apart, and halfway
  // between them.
  const VekMathPoint side(5 * numbers.Integer(0, 10), 5 * numbers.Integer(0, 10), 0),
      corner(10 * numbers.Integer(0, 5), 0, 0);
  const VekMathPlane cuts[] = {VekMathPlane(VekMathPoint(), x, y),
                               VekMathPlane(VekMathPoint(0, 0, numbers.Integer(-2, 2)), x, y),
                               VekMathPlane(VekMathPoint(0, 0, numbers.Integer(-4, 4) / 2.), x, y),
                               VekMathPlane(side, y, z),
                               VekMathPlane(side, z, x),
                               VekMathPlane(corner, x + y, z)};
  VekPlane* planes[std::size(cuts)];
  for (size_t i = 0; i < std::size(cuts); ++i) {
    planes[i] = round.sketches->CreatePlane(cuts[i]);
    // The limits are set on the sketch, before Describe. At 200 each way they reach well past the
    // poles, which end at 60.
    planes[i]->SetLimits(VekSurLimits(-200, -200, 200, 200, planes[i]->GetParamReference()));
    planes[i] = round.Describe(planes[i]);
  }
  round.Put("Sections", std::size(cuts), [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder<VekSurface*>(surface, planes[question.option]);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    answer << meeting->Run() << meeting->GetNumberOfPoints() << meeting->GetNumberOfCurves()
           << meeting->GetNumberOfSurfaces();
    double length = 0;
    // Curves without an edge curve add no length, though they are in the number above.
    while (meeting->NextCurve())
      if (const VekEdgeCurve* const edge = meeting->GetEdgeCurve()) length += MeasureLength(*edge);
    answer.AddAbout(length, 1e-4);
  });
}

int main(int count, char** arguments) { return AskAll(count, arguments, {AskSections}); }
