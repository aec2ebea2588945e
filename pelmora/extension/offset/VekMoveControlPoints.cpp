#include "VekMoveControlPoints.h"

#include <algorithm>
#include <cmath>

#include "VekNurbsLines.h"
#include "VekNurbsNet.h"
#include "VekNurbsShape.h"
#include "VekNurbsSurface.h"
#include "VekSurLimits.h"
#include "VekTolerance.h"

// The shape that a surface was meant to be. None where another one keeps as near to the surface, and has other normals:
// a short cone is nearly a pipe, and free forms may be nearly flat.
static std::shared_ptr<const VekNurbsShape> FindMeant(const VekNurbsSurface& surface, double offset) {
  const double resolution = surface.GetToleranceObject().Resolution();
  // With no more digits than are told apart, control points lie farther off.
  const bool isRough = std::ranges::all_of(surface.GetDefinition().points, [&](double x) {
    constexpr double kSame = 1e-3;
    return std::abs(std::remainder(x, resolution)) <= kSame * resolution;
  });
  constexpr double kRough = 10, kMoved = 4;  // in resolutions; the latter for what borders may move by
  std::shared_ptr<const VekNurbsShape> shape = VekNurbsShape::Find(surface, resolution);
  if (!shape && isRough) shape = VekNurbsShape::Find(surface, kRough * resolution);
  if (!shape) return nullptr;
  const auto eval = [&](double u, double v) {
    VekSurParam at;
    at.SetParam(u, v, surface.GetMaxLimits());
    return surface.EvalPoint(at);
  };
  constexpr double kArch = 4;  // times as much as it rises over its length, an arch leans at its ends
  const double length = std::min(eval(0, 0.5).DistanceTo(eval(1, 0.5)), eval(0.5, 0).DistanceTo(eval(0.5, 1))),
               lean = kArch * shape->off / length;
  return lean * std::abs(offset) <= (isRough ? kMoved : 1) * resolution ? shape : nullptr;
}

std::optional<VekNurbsBiparData> VekMoveControlPoints(const VekNurbsSurface& surface, double offset) {
  const double resolution = surface.GetToleranceObject().Resolution();
  const std::shared_ptr<const VekNurbsShape> shape = FindMeant(surface, offset);
  if (!shape) return std::nullopt;
  VekSurParam middle;
  middle.SetParam(0.45, 0.55, surface.GetMaxLimits());
  VekMathVector normal;
  if (!surface.EvalNormal(middle, normal)) return std::nullopt;
  const VekMathPoint at = surface.EvalPoint(middle);
  normal = normal * resolution;
  const double distance = shape->GetDistance(at + normal) > shape->GetDistance(at - normal) ? offset : -offset;
  VekSimpleShape moved = *shape;
  const bool hasRadius = shape->kind != VekSimpleShape::Flat && shape->kind != VekSimpleShape::Cone;
  if (!moved.Grow(distance) || (hasRadius && !(moved.radius > resolution))) return std::nullopt;

  VekNurbsBiparData data = surface.GetDefinition();
  const auto& [x, y, z] = shape->directions;
  const auto move = [&](size_t rank, const VekMathVector& way) {
    for (size_t c = 0; c < 3; ++c) data.points[3 * rank + c] += way[static_cast<int>(c)];
  };
  if (shape->kind == VekSimpleShape::Flat) {
    for (size_t rank = 0; 3 * rank < data.points.size(); ++rank) move(rank, z * distance);
    return data;
  }
  // The profile beside the axis moves as a whole, or grows around its centre.
  const VekNurbsLines lines(surface.GetDefinition(), *shape);
  const std::vector<double>&around = lines.around.poles, &beside = lines.beside.poles;
  const size_t n = around.size() / 3, m = beside.size() / 3,
               steps[2] = {shape->around == 0 ? m : 1, shape->around == 0 ? 1 : n};
  for (size_t j = 0; j < m; ++j) {
    const double away = beside[3 * j] / beside[3 * j + 2], height = beside[3 * j + 1] / beside[3 * j + 2];
    double ways[2] = {distance, 0};
    if (shape->kind == VekSimpleShape::Cone) {
      ways[0] *= shape->cosine, ways[1] = -distance * shape->sine;
      if (away + ways[0] < 0) return std::nullopt;
    } else if (shape->kind != VekSimpleShape::Cylinder) {
      ways[0] *= (away - shape->majorRadius) / shape->radius, ways[1] = distance * height / shape->radius;
    }
    for (size_t i = 0; i < n; ++i) {
      const double u = around[3 * i] / around[3 * i + 2], v = around[3 * i + 1] / around[3 * i + 2];
      move(i * steps[0] + j * steps[1], x * (u * ways[0]) + y * (v * ways[0]) + z * ways[1]);
    }
  }
  return data;
}
