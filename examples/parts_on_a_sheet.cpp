// Two parts shall be cut from one sheet of metal. Do they overlap, and how far must one be moved?
// Writes parts_on_a_sheet.svg (a picture) and parts_on_a_sheet.obj (for any 3-D viewer).
// Prints: they overlap: move the first part by 3.00 along (0.00, -1.00)

#include <VekBody.h>
#include <VekDomain.h>
#include <VekGeoFactory.h>
#include <VekLine.h>
#include <VekMathDirection2D.h>
#include <VekOzmDebugDisplay.h>
#include <VekPCircle.h>
#include <VekPLine.h>
#include <VekPlane.h>
#include <VekSoftwareConfiguration.h>
#include <pelmora/clash/VekClash2D.h>
#include <pelmora/clash/VekClash2DClashRegion.h>
#include <pelmora/factories/ClashFactories.h>

#include <cstdio>
#include <memory>
#include <vector>

int main() {
  VekGeoFactory* model = VekCreateOzmContainer();
  VekSoftwareConfiguration* rules = VekCreateSoftwareConfiguration();
  VekPlane* sheet = model->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0));
  sheet->SetLimits(VekSurLimits(0, 0, 100, 60, sheet->GetParamReference()));
  VekListPtrVekGeometry picture;
  picture.Append(sheet);

  // A part is a closed chain of curves on the sheet: an angle of six sides, and a disc.
  std::vector<VekPCurve*> parts[2];
  const double corners[][2] = {{10, 10}, {60, 10}, {60, 22}, {22, 22}, {22, 50}, {10, 50}, {10, 10}};
  for (int i = 0; i < 6; ++i)
    parts[0].push_back(model->CreatePLine(sheet->CreateParam(corners[i][0], corners[i][1]),
                                          sheet->CreateParam(corners[i + 1][0], corners[i + 1][1]), sheet));
  parts[1].push_back(model->CreatePCircle(16, sheet->CreateParam(45, 35), sheet));

  const std::unique_ptr<VekClash2D> clash(CreateVekClash2D(model, rules, 0.01));
  for (int i = 0; i < 2; ++i) {
    VekBody* body = model->CreateBody();
    VekDomain* outline = body->AddDomain(1);
    for (VekPCurve* side : parts[i]) {
      outline->AddEdge(side, side->GetStartLimit(), side->GetEndLimit(), 1);
      picture.Append(side);
    }
    clash->AddBody(body, i, nullptr, 1, true);
  }
  clash->Run();
  if (clash->GetNumberOfRegions() == 0) std::puts("their outlines do not meet");
  for (clash->BeginningRegion(); clash->NextRegion();) {
    VekClash2DClashRegion* taken = nullptr;
    clash->GetRegion(taken);
    const std::unique_ptr<VekClash2DClashRegion> overlap(taken);
    VekEdge* edge = nullptr;
    VekCrvParam param;
    VekMathPoint2D place;
    VekMathDirection2D out;
    double depth = 0;
    for (overlap->BeginningPenetration(); overlap->NextPenetration();) {
      overlap->GetCurrentPenetration(edge, param, place, out, depth);
      std::printf("they overlap: move the first part by %.2f along (%.2f, %.2f)\n", depth, out[0], out[1]);
      picture.Append(model->CreateLine(VekMathPoint(place[0], place[1], 0),
                                       VekMathPoint(place[0] + depth * out[0], place[1] + depth * out[1], 0)));
    }
  }

  VekOzmWriteDisplay(model, "parts_on_a_sheet", &picture);
  std::puts("see parts_on_a_sheet.svg");
  VekSoftwareConfigurationRelease(rules, nullptr);
  VekCloseOzmContainer(model);
}
