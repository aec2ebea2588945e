/*
 * Runs the start search for a ball of constant radius between a surface and a curve on another
 * surface, and draws the result. The finder must have its line before it runs, and its starts are
 * read afterwards. Each start becomes two coloured points, one on either surface, joined by a line
 * if they are apart.
 */
#include "pelmora/blend/GeoOpDebugDummy.h"

#include "VekConstantFilletInit.h"
#include "VekGeoFactory.h"
#include "VekGeometryUse.h"
#include "VekLine.h"
#include "VekOzmDebug.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConstantFilletTool.h"

void GeoOpDebugDummy::SolveConstantFilletInit(VekSurface* surface, const VekSurLimits& limits, int side,
                                              VekSurface* curveSurface, VekPCurve* curve,
                                              const VekCrvLimits& curveLimits, int curveSide, VekConnectTool* tool,
                                              VekSoftwareConfiguration* configuration) {
  constexpr int kColor = 15;
  // The radius comes from the tool, so for a tool of another kind the cast gives null and nothing
  // is drawn.
  const auto* const ball = dynamic_cast<const VekConstantFilletTool*>(tool);
  if (!surface || !curveSurface || !curve || !ball) return;
  const VekGeometryUse<VekSurface> heldSurface(surface);
  const VekGeometryUse<VekPCurve> heldCurve(curve);
  VekGeoFactory* const factory = surface->GetFactory();
  VekConstantFilletInit finder(configuration, VekBlendSide(surface, side), limits,
                               VekBlendSide(curveSurface, curveSide), ball->GetRadius(), ball->GetRadius());
  const VekMathFunctionX *u, *v;
  curve->GetEquationUV(u, v);
  finder.SetLine({u, v, curveLimits.GetLow().GetParam(), curveLimits.GetHigh().GetParam()});
  finder.Run();
  for (int k = 0; k < finder.GetInits().GetNumberOfPoints(); ++k) {
    const double* const found = finder.GetInits()[k];
    // A start holds the surface's u and v first and the curve's own parameter third.
    const VekSurParam onCurve = curve->GetSurParam(curve->CreateParam(found[2]));
    const VekSurParam beside = surface->CreateParam(found[0], found[1]);
    VekOzmDebug::PutColor(factory->CreatePointOnSurface(onCurve, curveSurface), kColor, 0);
    VekOzmDebug::PutColor(factory->CreatePointOnSurface(beside, surface), kColor, 0);
    const VekMathPoint from = curveSurface->EvalPoint(onCurve), to = surface->EvalPoint(beside);
    // Points within the resolution count as one, which leaves no line to draw.
    if (from.DistanceTo(to) > factory->GetResolution()) VekOzmDebug::PutColor(factory->CreateLine(from, to), kColor, 0);
  }
}
