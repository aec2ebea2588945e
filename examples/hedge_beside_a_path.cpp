// A path crosses a hilly garden. Where does a hedge run that keeps 4 away from it, on its left?
// Writes hedge_beside_a_path.svg (a picture) and hedge_beside_a_path.obj (for any 3-D viewer).
// Prints: a hedge of 98.6, from 4.000 to 4.000 away from the path

#include <VekGeoFactory.h>
#include <VekIPGMConnectTool.h>
#include <VekKnotVector.h>
#include <VekLaw.h>
#include <VekMathGridOfPoints.h>
#include <VekNurbsSurface.h>
#include <VekOzmDebugDisplay.h>
#include <VekOzmItfProtectedServices.h>
#include <VekPLine.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekParallelConnectTool.h>
#include <pelmora/distance/VekDistanceMinPtCrv.h>
#include <pelmora/factories/BlendFactories.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/mass/VekMassProperties1D.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <memory>

// A smooth surface over a square of 100, drawn by heights on a grid of poles.
static VekNurbsSurface* MakeGarden(VekGeoFactory* model) {
  constexpr int kPoles = 7, kDegree = 3;
  const double knots[] = {0, 25, 50, 75, 100};
  const int multiplicities[] = {kDegree + 1, 1, 1, 1, kDegree + 1};
  VekKnotVector along(kDegree);
  along.SetNonUniformKnotVector(kDegree, 5, knots, multiplicities);
  VekMathGridOfPoints poles(kPoles, kPoles);
  for (int i = 0; i < kPoles; ++i)
    for (int j = 0; j < kPoles; ++j)
      poles(i, j) =
          VekMathPoint(100. * i / (kPoles - 1), 100. * j / (kPoles - 1), 10 * std::sin(1.3 * i) * std::cos(j));
  return model->CreateNurbsSurface(along, along, 0, poles, nullptr);
}

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekNurbsSurface* garden = MakeGarden(model);
  VekCurve* path = model->CreatePLine(garden->CreateParam(5, 10), garden->CreateParam(95, 70), garden);

  // The distance is a law. In place of the null, a second law may turn parameters of the path into those of the first:
  // only then does the distance vary along the path. Side 1 lies on the left.
  VekParallelConnectTool tool(rules, 1, model->CreateConstantLaw(0, 1, 4), nullptr, 1, 0);
  auto* itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const std::unique_ptr<VekConnect> parallels(CreateConnect(model, rules, path, 1, garden, 1, itf, VekSkillRunNow));
  itf->Release();

  VekListPtrVekGeometry picture;
  picture.Append(garden);
  picture.Append(path);
  for (parallels->Beginning(); parallels->Next();) {
    // 0 is the path. This hedge goes together with `parallels`; one from GetSupportContact stays in the model.
    VekCurve* hedge = parallels->GetPiece()->GetGuide(1);
    const VekCrvLimits ends = hedge->GetLimits();
    double least = HUGE_VAL, most = 0;
    for (int i = 0; i <= 100; ++i) {
      const VekMathPoint place =
          hedge->EvalPoint(hedge->CreateParam(std::lerp(ends.GetLowParam(), ends.GetHighParam(), i / 100.)));
      const std::unique_ptr<VekDistanceMinPtCrv> nearest(
          VekCreateDistanceMin(model, rules, place, path, VekSkillRunNow));
      least = std::min(least, nearest->GetDistance()), most = std::max(most, nearest->GetDistance());
    }
    const std::unique_ptr<VekMassProperties1D> measure(CreateMassProperties1DVORNE(hedge));
    std::printf("a hedge of %.1f, from %.3f to %.3f away from the path\n", measure->GetLength(), least, most);
    picture.Append(hedge);
  }

  VekOzmWriteDisplay(model, "hedge_beside_a_path", &picture);
  std::puts("see hedge_beside_a_path.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
