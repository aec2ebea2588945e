/*
 * Replaces two surfaces by their tangent planes at a place and lets the blend's own computer find
 * a start there. Each plane has the common edge as its line v = 0 and gets a piece of it as
 * border, from whose middle the search begins. The parameters found are turned back into points of
 * the planes.
 */
#include "VekFlatSection.h"

#include <memory>

#include "VekBlendKind.h"
#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekMathPlane.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekTemporary.h"
#include "VekTolerance.h"

bool VekFindFlatSection(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekConnectTool& tool,
                        const VekMathPoint& place, const VekMathVector* normals, const VekCrvLimits& spineLimits,
                        VekMathPoint* contacts) {
  const VekBlendKind* const kind = VekBlendKind::FindOrNull(VekBlendSupports::SurfaceSurface, tool);
  const VekMathVector along = normals[0] ^ normals[1];
  // For unit normals the square of this product is the squared sine of their angle, so planes that
  // share no single edge are refused.
  if (!kind || along.SquareNorm() <= factory->GetToleranceObject().SquareAngleEpsilon()) return false;
  const double step = factory->GetToleranceObject().Scale();
  VekTemporary<VekPlane> planes[2];
  VekTemporary<VekPLine> edges[2];
  VekConnectSupport supports[2];
  const VekPCurve* edge[2];
  VekCrvParam middle[2];
  for (int i = 0; i < 2; ++i) {
    planes[i].reset(factory->CreatePlane(VekMathPlane(place, along, normals[i] ^ along)));
    edges[i].reset(
        factory->CreatePLine(planes[i]->CreateParam(-step, 0), planes[i]->CreateParam(step, 0), planes[i].get()));
    supports[i].SetSurface(planes[i].get(), 1);
    // Halfway from -step to step is u = 0, which is the place itself.
    edge[i] = edges[i].get(), middle[i].SetParam(0.5, edges[i]->GetLimits());
  }
  VekBlendInput input = {factory, configuration, supports, &tool};
  input.spineLimits = spineLimits;
  const std::unique_ptr<VekConnectComputer> computer = kind->createComputer(input);
  double x[kVekUnknowns];
  if (!computer->FindStartBesideEdge(edge, middle, nullptr, x)) return false;
  for (int i = 0; i < 2; ++i) contacts[i] = planes[i]->EvalPoint(planes[i]->CreateParam(x[2 * i], x[2 * i + 1]));
  return true;
}
