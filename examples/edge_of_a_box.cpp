// The edge between a floor and a wall gets a fillet whose radius grows from 4 to 8, or a chamfer.
// Prints: 8 and 4 wide at the ends
// Prints: 4 and 4 wide at the ends
#include <VekGeoFactory.h>
#include <VekIPGMConnectTool.h>
#include <VekLaw.h>
#include <VekLine.h>
#include <VekOzmItfProtectedServices.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/blend/VekChamferTool.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekVariableFilletTool.h>
#include <pelmora/factories/BlendFactories.h>

#include <cstdio>
#include <memory>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekPlane* floor = model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  floor->SetLimits(VekSurLimits(0, 0, 50, 100, floor->GetParamReference()));
  VekPlane* wall = model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1));
  wall->SetLimits(VekSurLimits(0, 0, 100, 50, wall->GetParamReference()));

  // The radius is a law of its own parameter. Another law maps the parameter of the edge to it: here they are the same.
  VekLine* edge = model->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 100, 0));
  VekVariableFilletTool fillet(rules, edge, model->CreateLinearLaw(0, 4, 100, 8),
                               model->CreateLinearLaw(0, 0, 100, 100));
  VekChamferTool chamfer(rules, 4, 3, VekChamferD1D2ToolType);

  for (VekConnectTool* tool : {static_cast<VekConnectTool*>(&fillet), static_cast<VekConnectTool*>(&chamfer)}) {
    auto* itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    const std::unique_ptr<VekConnect> blend(CreateConnect(model, rules, floor, 1, wall, 1, itf, VekSkillRunNow));
    itf->Release();
    for (blend->Beginning(); blend->Next();) {
      VekConnectPieceCx2* piece = blend->GetPiece();
      VekCrvParam start, end;
      int side, orientation = 0;
      piece->GetSupportCurveLimits(start, end, side, 0);
      VekSurface* surface = nullptr;
      VekGeometry* borders[4];
      piece->CreateSurface(surface, orientation, start, end, 0, VekConnectPieceCx2::kOnSupport0, borders);
      const auto* onFloor = static_cast<VekCurve*>(borders[0]);
      std::printf("%g and %g wide at the ends\n", onFloor->EvalPoint(onFloor->GetLimits().GetLow()).GetX(),
                  onFloor->EvalPoint(onFloor->GetLimits().GetHigh()).GetX());
    }
  }
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
