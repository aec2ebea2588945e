// A hilly country is flooded: which shores does it get, and how long are they?
// Writes flooded_hills.svg (a picture) and flooded_hills.obj (for any 3-D viewer).
// Prints: a closed shore of 59.395

#include <VekEdgeCurve.h>
#include <VekGeoFactory.h>
#include <VekKnotVector.h>
#include <VekMathGridOfPoints.h>
#include <VekMathPlane.h>
#include <VekNurbsSurface.h>
#include <VekOzmDebugDisplay.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/mass/VekMassProperties1D.h>

#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

namespace {

// Cuts a smooth height surface with a level plane and measures the curves in which they meet. The
// surface is a cubic B-spline whose poles form a regular grid with wavy heights. The intersection
// yields its curves one by one; each is measured, sorted into closed or open by the gap between
// its ends, and added to the picture.
constexpr double kSize = 100;

// A smooth surface over a square, drawn by heights on a grid of poles.
VekNurbsSurface* MakeHills(VekGeoFactory* model) {
  constexpr int kPoles = 16, kDegree = 3;
  std::vector<double> knots;
  std::vector<int> multiplicities;
  // With 16 poles of degree 3 there are 14 knots, 100 / 13 apart. The end knots count 4 times and
  // the 12 inner ones once: 8 + 12 = 20, which is poles + degree + 1, as a B-spline needs. The
  // fourfold ends make the surface reach its border poles.
  for (int i = 0; i <= kPoles - kDegree; ++i) {
    knots.push_back(kSize * i / (kPoles - kDegree));
    multiplicities.push_back(i == 0 || i == kPoles - kDegree ? kDegree + 1 : 1);
  }
  VekKnotVector along(kDegree);
  along.SetNonUniformKnotVector(kDegree, static_cast<int>(knots.size()), knots.data(), multiplicities.data());
  VekMathGridOfPoints poles(kPoles, kPoles);
  // The heights stay within 11 + 4 = 15 of zero, and so does the surface, as it cannot leave the
  // hull of its poles. It generally passes below a high pole, not through it.
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j)
      poles(i, j) = VekMathPoint(kSize * i / (kPoles - 1), kSize * j / (kPoles - 1),
                                 11 * std::sin(0.9 * i) * std::cos(0.75 * j) + 4 * std::sin(0.4 * i + 0.7 * j));
  return model->CreateNurbsSurface(along, along, 0, poles, nullptr);
}

}  // namespace

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();

  VekNurbsSurface* hills = MakeHills(model);
  VekPlane* water =
      model->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 2), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)));
  // The water reaches 5 beyond the hills on each side, so an open shore ends at the border of the
  // hills and not at that of the plane.
  water->SetLimits(VekSurLimits(-5, -5, kSize + 5, kSize + 5, water->GetParamReference()));

  VekListPtrVekGeometry picture;
  picture.Append(hills);
  const std::unique_ptr<VekIntersectionSurSur> flood(VekCreateIntersection(model, rules, hills, water, VekSkillRunNow));
  while (flood->NextCurve()) {
    VekEdgeCurve* shore = flood->GetEdgeCurve();  // lies on both surfaces
    const std::unique_ptr<VekMassProperties1D> measure(CreateMassProperties1DVORNE(shore));
    const VekCrvLimits ends = shore->GetLimits();
    // Compares places, not parameters, because the two ends of a closed curve have different
    // parameters. The shore of a lake would count as closed too.
    const bool isIsland = shore->EvalPoint(ends.GetLow()).DistanceTo(shore->EvalPoint(ends.GetHigh())) < 1e-3;
    std::printf("%s of %.3f\n", isIsland ? "a closed shore" : "a shore from border to border", measure->GetLength());
    picture.Append(shore);
  }

  VekOzmWriteDisplay(model, "flooded_hills", &picture);
  std::puts("see flooded_hills.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
