#include "VekEvalOnce.h"

#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"

VekMathPoint VekEvalOnce(const VekSurface& surface, double u, double v) {
  if (!surface.IsATypeOf(VekNurbsSurface::kType)) return surface.EvalPoint(surface.CreateParam(u, v));
  const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  return VekNurbsNet(data, 0).Eval(VekNurbsStation(data.u, u), VekNurbsStation(data.v, v));
}

VekSpot VekEvalSpotOnce(const VekSurface& surface, double u, double v) {
  if (!surface.IsATypeOf(VekNurbsSurface::kType)) {
    VekSurEvalLocal here;
    surface.Eval(surface.CreateParam(u, v), VekSurEvalCommand::EvalFirstDeriv, here);
    return {VekMathPoint(here.values), {VekMathVector(here.values + 3), VekMathVector(here.values + 6)}};
  }
  const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  return VekNurbsNet(data, 0).EvalSpot(VekNurbsStation(data.u, u), VekNurbsStation(data.v, v));
}
