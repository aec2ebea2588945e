/*
 * Evaluates single places or a grid of them, for NURBS surfaces straight from the definition
 * through a net and a station in each direction, and for others through EvalPoint.
 */
#include "VekEvalOnce.h"

#include "VekNurbsNet.h"
#include "VekNurbsSurface.h"

VekMathPoint VekEvalOnce(const VekSurface& surface, double u, double v) {
  if (!surface.IsATypeOf(VekNurbsSurface::kType)) return surface.EvalPoint(surface.CreateParam(u, v));
  const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  return VekNurbsNet(data, 0).Eval(VekNurbsStation(data.u, u), VekNurbsStation(data.v, v));
}

std::vector<VekMathPoint> VekEvalOnce(const VekSurface& surface, std::span<const double> u, std::span<const double> v) {
  std::vector<VekMathPoint> places;
  places.reserve(u.size() * v.size());
  if (!surface.IsATypeOf(VekNurbsSurface::kType)) {
    // The places run fastest in v, here and below: with three values of v, u[1] and v[2] give
    // place 1 * 3 + 2 = 5.
    for (const double x : u)
      for (const double y : v) places.push_back(surface.EvalPoint(surface.CreateParam(x, y)));
    return places;
  }
  const VekNurbsBiparData& data = static_cast<const VekNurbsSurface&>(surface).GetDefinition();
  const VekNurbsNet net(data, 0);
  std::vector<VekNurbsStation> across;
  across.reserve(v.size());
  // The stations in v are made once and serve each u.
  for (const double y : v) across.emplace_back(data.v, y);
  for (const double x : u) {
    const VekNurbsStation along(data.u, x);
    for (const VekNurbsStation& other : across) places.push_back(net.Eval(along, other));
  }
  return places;
}
