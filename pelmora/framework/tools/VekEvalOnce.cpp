#include "VekEvalOnce.h"

#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"

VekMathPoint VekEvalOnce(const VekSurface& surface, double u, double v) {
  if (!surface.IsATypeOf(VekNurbsSurface::kType)) return surface.EvalPoint(surface.CreateParam(u, v));
  const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  return VekNurbsNet(data, 0).Eval(VekNurbsStation(data.u, u), VekNurbsStation(data.v, v));
}
