#include "VekFlatSection.h"

#include <memory>

#include "VekBlendKind.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekTolerance.h"

bool VekFindFlatSection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectTool& tool,
                        const VekMathPoint& place, const VekMathVector* normals, const VekCrvLimits& spineLimits,
                        VekMathPoint* contacts) {
  const VekBlendKind* const kind = VekBlendKind::FindIfBuilt(VekBlendSupports::SurfaceSurface, tool);
  const VekMathVector along = normals[0] ^ normals[1];
  if (!kind || along.SquareNorm() <= factory->GetToleranceObject().SquareAngleEpsilon()) return false;
  const auto remove = [=](VekGeometry* geometry) { factory->Remove(geometry); };
  using Plane = std::unique_ptr<VekPlane, decltype(remove)>;
  using Line = std::unique_ptr<VekPLine, decltype(remove)>;
  const auto makePlane = [&](int i) {
    return Plane(factory->CreatePlane(VekMathPlane(place, along, normals[i] ^ along)), remove);
  };
  const Plane planes[2] = {makePlane(0), makePlane(1)};
  const double step = factory->GetToleranceObject().Scale();
  const auto makeLine = [&](int i) {
    return Line(
        factory->CreatePLine(planes[i]->CreateParam(-step, 0), planes[i]->CreateParam(step, 0), planes[i].get()),
        remove);
  };
  const Line lines[2] = {makeLine(0), makeLine(1)};
  VekConnectSupport supports[2];
  const VekPCurve* edges[2];
  VekCrvParam middle[2];
  for (int i = 0; i < 2; ++i) {
    supports[i].SetSurface(planes[i].get(), 1);
    edges[i] = lines[i].get(), middle[i].SetParam(0.5, lines[i]->GetLimits());
  }
  VekBlendInput input = {factory, configuration, supports, &tool};
  input.spineLimits = spineLimits;
  const std::unique_ptr<VekConnectComputer> computer = kind->createComputer(input);
  double x[VekMathImplicitSystem::kMaxUnknowns];
  if (!computer->FindStartBesideEdge(edges, middle, nullptr, x)) return false;
  for (int i = 0; i < 2; ++i) contacts[i] = planes[i]->EvalPoint(planes[i]->CreateParam(x[2 * i], x[2 * i + 1]));
  return true;
}
