// A nozzle leans on a vessel. How long are the cut in its shell, the rim of the pad around it, and the weld?
// Writes nozzle_on_a_vessel.svg (a picture) and nozzle_on_a_vessel.obj (for any 3-D viewer).
// Prints: a cut of 1726.5, a pad with a rim of 2354.9, a weld of 1849.4

#include <VekCylinder.h>
#include <VekEdgeCurve.h>
#include <VekGeoFactory.h>
#include <VekIPGMConnectTool.h>
#include <VekLaw.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekOzmDebugDisplay.h>
#include <VekOzmItfProtectedServices.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekConstantFilletTool.h>
#include <pelmora/blend/VekParallelConnectTool.h>
#include <pelmora/factories/BlendFactories.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/factories/MassFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/mass/VekMassProperties1D.h>

#include <cmath>
#include <cstdio>
#include <memory>

static double GetLength(const VekCurve* curve) {
  return std::unique_ptr<VekMassProperties1D>(CreateMassProperties1DVORNE(curve))->GetLength();
}

static VekIPGMConnectTool* GetInterface(VekConnectTool& tool) {
  return static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
}

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  const double lean = 30 * VekDegreeToRadian, sine = std::sin(lean), cosine = std::cos(lean);
  VekCylinder* shell = model->CreateCylinder(VekMathAxis(), 1200, -1000, 1500, 0, Vek2PI);
  VekCylinder* nozzle = model->CreateCylinder(VekMathAxis(VekMathPoint(), VekMathVector(-sine, 0, cosine),
                                                          VekMathVector(0, -1, 0), VekMathVector(cosine, 0, sine)),
                                              254, 1000, 2000, 0, Vek2PI);
  VekListPtrVekGeometry picture;
  picture.Append(shell);
  picture.Append(nozzle);

  // The cut has two pieces: each ends at the seam of the nozzle.
  double cut = 0, rim = 0, weld = 0;
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model, rules, shell, nozzle, VekSkillRunNow));
  while (meeting->NextCurve()) {
    VekEdgeCurve* edge = meeting->GetEdgeCurve();
    cut += GetLength(edge);
    // The edge runs along the product of both normals, or against it: so the nozzle lies on its left, or on its right.
    const int outside = meeting->GetSignatureOn(shell) == VekIntersectionSignPositive ? -1 : 1;
    VekParallelConnectTool pad(rules, outside, model->CreateConstantLaw(0, 1, 100), nullptr, 1, 0);
    VekIPGMConnectTool* tool = GetInterface(pad);
    const std::unique_ptr<VekConnect> parallels(CreateConnect(model, rules, edge, 1, shell, 1, tool, VekSkillRunNow));
    tool->Release();
    for (parallels->Beginning(); parallels->Next();) {
      VekGeometry* side = nullptr;
      int orientation;
      parallels->GetPiece()->GetSupportContact(1, side, orientation);  // 0 is the edge
      rim += GetLength(static_cast<VekCurve*>(side));
      picture.Append(side);
    }
  }

  // The weld is a fillet on the outer sides of both.
  VekConstantFilletTool fillet(rules, 20);
  VekIPGMConnectTool* tool = GetInterface(fillet);
  const std::unique_ptr<VekConnect> blend(CreateConnect(model, rules, shell, 1, nozzle, 1, tool, VekSkillRunNow));
  tool->Release();
  for (blend->Beginning(); blend->Next();) {
    VekCrvParam start, end;
    int side, status = 0;
    VekSurface* surface = nullptr;
    blend->GetPiece()->GetSupportCurveLimits(start, end, side, 0);
    blend->GetPiece()->CreateSurface(surface, status, start, end, 0, 0, nullptr);
    weld += GetLength(blend->GetPiece()->GetGuide(0));
    picture.Append(surface);
  }
  std::printf("a cut of %.1f, a pad with a rim of %.1f, a weld of %.1f\n", cut, rim, weld);

  VekOzmWriteDisplay(model, "nozzle_on_a_vessel", &picture);
  std::puts("see nozzle_on_a_vessel.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
