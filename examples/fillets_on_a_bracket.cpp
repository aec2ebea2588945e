// A bracket: a plate, a wall and a boss that leans. Balls roll along the two inner edges and round them off.
// Writes fillets_on_a_bracket.svg (a picture) and fillets_on_a_bracket.obj (for any 3-D viewer).
// Prints: a fillet of radius 10 is a VekCylinder

#include <VekCylinder.h>
#include <VekGeoFactory.h>
#include <VekIPGMConnectTool.h>
#include <VekMathAxis.h>
#include <VekMathConstants.h>
#include <VekOzmDebugDisplay.h>
#include <VekOzmItfProtectedServices.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekConstantFilletTool.h>
#include <pelmora/factories/BlendFactories.h>

#include <cmath>
#include <cstdio>
#include <memory>

namespace {

// Builds fillets between pairs of surfaces and collects them for one picture. The struct holds the
// model, the rules and the picture list that its rounding method shares with main. Main creates
// the supports, appends them, and asks for one fillet between two planes and one between a plane
// and a leaning cylinder. The struct has no destructor, so main releases the rules and closes the
// model after the picture is written.
struct Bracket {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekListPtrVekGeometry picture;

  // Rounds off the edge between two surfaces, on the sides to which their normals point.
  void Round(VekSurface* first, VekSurface* second, double radius) {
    VekConstantFilletTool tool(rules, radius);
    auto* itf = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    // The two 1s choose the side of the normals. The tool is declared before the blend, so it is
    // destroyed after it.
    const std::unique_ptr<VekConnect> blend(CreateConnect(model, rules, first, 1, second, 1, itf, VekSkillRunNow));
    itf->Release();

    for (blend->Beginning(); blend->Next();) {
      VekConnectPieceCx2* piece = blend->GetPiece();
      VekCrvParam start, end;
      int side, orientation = 0;
      piece->GetSupportCurveLimits(start, end, side, 0);
      VekSurface* fillet = nullptr;
      // Nothing is set here yet. The two flags below ask for the borders on the supports, and just
      // those two entries are read afterwards.
      VekGeometry* borders[4];
      piece->CreateSurface(fillet, orientation, start, end, 0,
                           VekConnectPieceCx2::kOnSupport0 | VekConnectPieceCx2::kOnSupport1, borders);
      std::printf("a fillet of radius %g is a %s\n", radius, fillet->GetBasicSurface()->IsA());
      picture.Append(fillet);
      for (VekGeometry* border : {borders[0], borders[1]}) picture.Append(border);
    }
  }
};

}  // namespace

int main() {
  Bracket part;
  VekPlane* plate = part.model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  plate->SetLimits(VekSurLimits(0, 0, 120, 80, plate->GetParamReference()));
  VekPlane* wall = part.model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(0, 1, 0), VekMathPoint(0, 0, 1));
  // The first parameter runs along y and the second along z, so the wall is 80 long, like the
  // plate, and 60 high. Its normal points to +x and that of the plate to +z, which puts the fillet
  // in the inner corner.
  wall->SetLimits(VekSurLimits(0, 0, 80, 60, wall->GetParamReference()));
  const double lean = 0.45;
  // The boss starts at -12 so that its tilted end lies wholly below the plate: the highest point
  // of the end rim is at -12 cos 0.45 + 16 sin 0.45, about -3.8. The plate thus cuts it in a
  // closed curve.
  VekCylinder* boss =
      part.model->CreateCylinder(VekMathAxis(VekMathPoint(70, 40, 0), VekMathVector(std::cos(lean), 0, -std::sin(lean)),
                                             VekMathVector(0, 1, 0), VekMathVector(std::sin(lean), 0, std::cos(lean))),
                                 16, -12, 55, 0, Vek2PI);
  for (VekSurface* surface :
       {static_cast<VekSurface*>(plate), static_cast<VekSurface*>(wall), static_cast<VekSurface*>(boss)})
    part.picture.Append(surface);

  part.Round(plate, wall, 10);
  // The centre of this ball keeps 6 above the plate and 16 + 6 = 22 from the leaning axis, so it
  // travels on an ellipse, not a circle.
  part.Round(plate, boss, 6);

  VekOzmWriteDisplay(part.model, "fillets_on_a_bracket", &part.picture);
  std::puts("see fillets_on_a_bracket.svg");
  VekSoftwareConfigurationRelease(part.rules, nullptr);
  VekCloseOzmContainer(part.model);
}
