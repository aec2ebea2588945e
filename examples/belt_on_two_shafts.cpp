// A belt runs around two shafts: how long is it where it touches neither? Straight sections are swept along the shafts.
// Writes belt_on_two_shafts.svg (a picture) and belt_on_two_shafts.obj (for any 3-D viewer).
// Prints: 24 from shaft to shaft

#include <VekCylinder.h>
#include <VekGeoFactory.h>
#include <VekIPGMConnectTool.h>
#include <VekLine.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekOzmDebugDisplay.h>
#include <VekOzmItfProtectedServices.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekSweepSegmentTool.h>
#include <pelmora/factories/BlendFactories.h>

#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekCylinder* thick = model->CreateCylinder(VekMathAxis(), 12, 0, 30, 0, Vek2PI);
  VekCylinder* thin = model->CreateCylinder(
      VekMathAxis(VekMathPoint(25, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 5, 0,
      30, 0, Vek2PI);
  VekLine* width = model->CreateLine(VekMathPoint(0, 0, 10), VekMathPoint(0, 0, 20));  // sections lie across it

  VekSweepSegmentTool tool;
  auto* itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
  const std::unique_ptr<VekConnect> belts(CreateConnect(model, rules, thick, 1, thin, 1, width, itf, VekSkillRunNow));
  itf->Release();

  VekListPtrVekGeometry picture;
  picture.Append(thick);
  picture.Append(thin);
  for (belts->Beginning(); belts->Next();) {
    VekConnectPieceCx2* piece = belts->GetPiece();
    int areOnOneSide;  // -1: a crossed belt, which leaves one shaft on its left and the other one on its right
    piece->GetCaracteristicInformation(19, &areOnOneSide);
    if (areOnOneSide == -1) continue;
    VekCrvParam start, end;
    int side, orientation = 0;
    piece->GetSupportCurveLimits(start, end, side, 0);
    VekSurface* belt = nullptr;
    VekGeometry* borders[4];
    piece->CreateSurface(belt, orientation, start, end, 0,
                         VekConnectPieceCx2::kOnSupport0 | VekConnectPieceCx2::kOnSupport1, borders);
    const auto *from = static_cast<VekCurve*>(borders[0]), *to = static_cast<VekCurve*>(borders[1]);
    std::printf("%.6g from shaft to shaft\n",
                from->EvalPoint(from->GetLimits().GetLow()).DistanceTo(to->EvalPoint(to->GetLimits().GetLow())));
    picture.Append(belt);
  }

  VekOzmWriteDisplay(model, "belt_on_two_shafts", &picture);
  std::puts("see belt_on_two_shafts.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
