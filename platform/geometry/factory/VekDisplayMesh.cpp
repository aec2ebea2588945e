/*
 * Turns an object into points, polylines and facets for drawing. VekCreateDisplayMeshes chooses a
 * drawing routine by type and calls itself for the faces and edges of a body. Parameter ranges
 * nearly as long as the model are first cut to a stretch near the view box; curves are then
 * sampled by halving and surfaces on an even grid. A mesh reaches the caller's list only when its
 * points are finite.
 */
#include "VekDisplayMesh.h"

#include <algorithm>
#include <cmath>

#include "VekBody.h"
#include "VekCurve.h"
#include "VekDomain.h"
#include "VekEdge.h"
#include "VekFace.h"
#include "VekMathBox.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

constexpr double kEndless = 0.9;  // of the model size: in metres, a quarry takes a third of it

// An empty box counts as 0, so DrawCurve and DrawPoint put a lower bound taken from the resolution
// under the sizes they derive from it.
double GetDiagonal(const VekMathBox& box) {
  VekMathPoint low, high;
  if (box.IsEmpty()) return 0;
  box.GetLow(low), box.GetHigh(high);
  return low.DistanceTo(high);
}

// Cuts an endless range of a straight direction to the part near the view: the place nearest to its centre, and its
// size on both sides.
template <class Evaluate>
void CutRange(const VekTolerance& tolerance, const VekMathBox& view, double& low, double& high, Evaluate&& evaluate) {
  // The range is judged in units of the parameter, not as a length. Shorter ranges stay whole,
  // even where they leave the view.
  if (high - low <= kEndless * tolerance.ModelSize()) return;
  const double size = view.IsEmpty() ? 100 * tolerance.Scale() : GetDiagonal(view);
  // The parameter nearest to 0 inside the range: 5 for a range from 5 to 1e6.
  const double middle = std::clamp(0.0, low, high);
  VekMathPoint point;
  VekMathVector along;
  evaluate(middle, point, along);
  const VekMathPoint centre = view.IsEmpty() ? VekMathPoint() : view.GetBoxCenter();
  const double square = along.SquareNorm();
  // Drops the centre onto the tangent at `middle`. With a derivative of length 2 and the centre 10
  // ahead, the parameter grows by 10 * 2 / 4 = 5. A zero derivative gives no direction to divide
  // by, so `middle` stays.
  const double nearest = square > 0 ? middle + (centre - point) * along / square : middle;
  // Dividing by the length of the derivative turns a distance into a parameter step: size 100 and
  // derivative length 2 give 30 to each side.
  const double reach = square > 0 ? 0.6 * size / std::sqrt(square) : size;
  // The cut never leaves the given range. `high` is bounded by the new `low`, so the two keep
  // their order.
  low = std::clamp(nearest - reach, low, high);
  high = std::clamp(nearest + reach, low, high);
}

// Points close enough together that the polyline looks like the curve.
void Follow(const VekCurve* curve, double a, const VekMathPoint& pa, double b, const VekMathPoint& pb, double sag,
            int depth, std::vector<VekMathPoint>& points) {
  const double t = 0.5 * (a + b);
  const VekMathPoint middle = curve->EvalPoint(curve->CreateParam(t));
  // Compares the curve at the middle parameter with the middle of the chord. A straight piece with
  // uneven parameter speed is therefore divided too.
  const double apart = middle.DistanceTo(pa + (pb - pa) * 0.5);
  if (depth > 0 && apart > sag) {
    // The first half has to be finished before the second, because the points are appended in the
    // order of the line. Depth 6 allows at most 64 pieces.
    Follow(curve, a, pa, t, middle, sag, depth - 1, points);
    Follow(curve, t, middle, b, pb, sag, depth - 1, points);
  } else {
    // Only the end is appended. The start is already there, from the caller or the stretch before,
    // so no joint is doubled.
    points.push_back(pb);
  }
}

// Expects a mesh without points, as the polyline at the end joins every point in it.
void DrawCurve(const VekCurve* curve, VekCrvLimits limits, const VekMathBox& view, VekDisplayMesh& mesh) {
  double low = limits.GetLowParam(), high = limits.GetHighParam();
  CutRange(curve->GetToleranceObject(), view, low, high, [&](double t, VekMathPoint& point, VekMathVector& along) {
    point = curve->EvalPoint(curve->CreateParam(t)), along = curve->EvalFirstDeriv(curve->CreateParam(t));
  });
  constexpr int kStretches = 8;  // halving alone could miss a wave
  // A thousandth of the view's diagonal. The resolution keeps it above 0 for an empty view, where
  // rounding alone would otherwise force every halving.
  const double sag = 1e-3 * std::max(GetDiagonal(view), curve->GetToleranceObject().Resolution());
  VekMathPoint from = curve->EvalPoint(curve->CreateParam(low));
  mesh.points.push_back(from);
  // Eight stretches for each arc, so three arcs give 24; a count of 0 is treated as one arc.
  const int stretches = kStretches * std::max(curve->GetNumberOfArcs(), 1);
  for (int i = 0; i < stretches; ++i) {
    // The last stretch takes `high` itself, since the rounded formula might pass the limit.
    const double a = low + (high - low) * i / stretches,
                 b = i + 1 == stretches ? high : low + (high - low) * (i + 1) / stretches;
    const VekMathPoint to = curve->EvalPoint(curve->CreateParam(b));
    Follow(curve, a, from, b, to, sag, 6, mesh.points);
    from = to;
  }
  std::vector<int> line(mesh.points.size());
  for (size_t i = 0; i < line.size(); ++i) line[i] = static_cast<int>(i);
  mesh.lines.push_back(std::move(line));
}

void DrawSurface(const VekSurface* surface, const VekSurLimits& limits, const VekMathBox& view, VekDisplayMesh& mesh) {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const VekTolerance& tolerance = surface->GetToleranceObject();
  // Each direction is cut along the line where the other parameter is nearest to 0. Both values
  // are taken before the first cut changes `u0` and `u1`.
  const double uMiddle = std::clamp(0.0, u0, u1), vMiddle = std::clamp(0.0, v0, v1);
  CutRange(tolerance, view, u0, u1, [&](double u, VekMathPoint& point, VekMathVector& along) {
    VekMathVector across;
    const VekSurParam param = surface->CreateParam(u, vMiddle);
    point = surface->EvalPoint(param), surface->EvalFirstDeriv(param, along, across);
  });
  CutRange(tolerance, view, v0, v1, [&](double v, VekMathPoint& point, VekMathVector& along) {
    VekMathVector across;
    const VekSurParam param = surface->CreateParam(uMiddle, v);
    point = surface->EvalPoint(param), surface->EvalFirstDeriv(param, across, along);
  });
  int nU, nV;
  surface->GetNumberOfPatches(nU, nV);
  // Four steps for each patch within bounds: 2 patches give 24, 10 give 40 and 30 give 96.
  const int rows = std::clamp(4 * nU, 24, 96), columns = std::clamp(4 * nV, 24, 96);
  for (int i = 0; i <= rows; ++i)
    for (int j = 0; j <= columns; ++j)
      mesh.points.push_back(
          surface->EvalPoint(surface->CreateParam(u0 + (u1 - u0) * i / rows, v0 + (v1 - v0) * j / columns)));
  for (int i = 0; i < rows; ++i)
    for (int j = 0; j < columns; ++j) {
      // Points lie row by row, `columns + 1` to a row. With 24 columns, i = 1 and j = 2 give
      // corner 27 and the quadrangle 27, 52, 53, 28.
      const int corner = i * (columns + 1) + j;
      mesh.facets.push_back({corner, corner + columns + 1, corner + columns + 2, corner + 1});
    }
  // Each loop leaves out the corner with which the next begins. The last one runs down to 0 and so
  // closes the line at its first point.
  std::vector<int> border;  // once around
  for (int i = 0; i < rows; ++i) border.push_back(i * (columns + 1));
  for (int j = 0; j < columns; ++j) border.push_back(rows * (columns + 1) + j);
  for (int i = rows; i > 0; --i) border.push_back(i * (columns + 1) + columns);
  for (int j = columns; j >= 0; --j) border.push_back(j);
  mesh.lines.push_back(std::move(border));
}

void DrawPoint(const VekMathPoint& place, const VekMathBox& view, double resolution, VekDisplayMesh& mesh) {
  // The mark grows with the view so that it stays visible, and is at least ten resolutions when
  // the view is empty or tiny.
  const double size = std::max(0.008 * GetDiagonal(view), 10 * resolution);
  mesh.isPoint = true;
  // The order matters below: points 0 and 1 lie on the first axis, 2 and 3 on the second, 4 and 5
  // on the third.
  for (int axis = 0; axis < 3; ++axis)
    for (const double side : {-size, size}) {
      VekMathVector arm;
      arm[axis] = side;
      mesh.points.push_back(place + arm);
    }
  // One tip from each axis makes a triangle, and the eight choices close an octahedron.
  for (const int x : {0, 1})
    for (const int y : {2, 3})
      for (const int z : {4, 5}) mesh.facets.push_back({x, y, z});
}

VekDisplayMesh Name(const VekGeometry* object, int r, int g, int b) {
  VekDisplayMesh mesh;
  mesh.name = std::string(object->IsA()) + "_" + std::to_string(object->GetPersistentTag());
  mesh.rgb[0] = r, mesh.rgb[1] = g, mesh.rgb[2] = b;
  return mesh;
}

}  // namespace

// Goes by the bounding box, while CutRange goes by the parameter range, so an object can be cut
// without being endless, or the reverse. An empty box is not endless.
bool VekIsEndless(const VekGeometry* object) {
  VekMathBox box;
  object->GetBoundingBox(box);
  return GetDiagonal(box) > kEndless * object->GetToleranceObject().ModelSize();
}

void VekCreateDisplayMeshes(const VekGeometry* object, const VekMathBox& view, std::vector<VekDisplayMesh>& meshes) {
  if (object->IsATypeOf(VekBody::kType)) {
    const VekBody* const body = static_cast<const VekBody*>(object);
    // Ranks of domains and cells start at 1. Within each domain the faces are gathered before the
    // edges.
    VekListPtrVekCell cells;
    for (int i = 1; i <= body->GetNumberOfDomains(); ++i)
      for (const int dimension : {2, 1}) body->GetDomain(i)->GetAllCells(dimension, cells);
    for (int i = 1; i <= cells.Size(); ++i) VekCreateDisplayMeshes(cells[i], view, meshes);
    return;
  }
  VekDisplayMesh mesh;
  if (object->IsATypeOf(VekPoint::kType)) {
    mesh = Name(object, 12, 1, 1);
    DrawPoint(static_cast<const VekPoint*>(object)->GetMathPoint(), view, object->GetToleranceObject().Resolution(),
              mesh);
  } else if (object->IsATypeOf(VekCurve::kType)) {
    mesh = Name(object, 1, 2, 9);
    DrawCurve(static_cast<const VekCurve*>(object), static_cast<const VekCurve*>(object)->GetLimits(), view, mesh);
  } else if (object->IsATypeOf(VekSurface::kType)) {
    constexpr int kPastels[][3] = {{9, 11, 13}, {13, 11, 9}, {10, 13, 10}, {13, 10, 12}, {13, 13, 9}, {10, 12, 12}};
    // The tag picks the colour, so an object keeps it from one drawing to the next: tag 13 takes
    // entry 1.
    const int* const rgb = kPastels[object->GetPersistentTag() % 6];
    mesh = Name(object, rgb[0], rgb[1], rgb[2]);
    DrawSurface(static_cast<const VekSurface*>(object), static_cast<const VekSurface*>(object)->GetLimits(), view,
                mesh);
  } else if (object->IsATypeOf(VekEdge::kType)) {
    mesh = Name(object, 1, 1, 1);
    VekCrvParam start, end;
    const VekEdge* const edge = static_cast<const VekEdge*>(object);
    edge->GetParams(start, end);
    // An edge may run against its curve, with start above end, but the limits need the lower
    // parameter first.
    DrawCurve(edge->GetCurve(), VekCrvLimits(std::min(start, end), std::max(start, end)), view, mesh);
  } else if (object->IsATypeOf(VekFace::kType) && !static_cast<const VekFace*>(object)->IsExcludedFromSampling()) {
    // The whole rectangle of the limits is sampled; the loops of the face do not trim it.
    mesh = Name(object, 11, 12, 9);
    const VekFace* const face = static_cast<const VekFace*>(object);
    DrawSurface(face->GetSurface(), face->GetLimits(), view, mesh);
  } else {
    // Other types, and faces excluded from sampling, add nothing to the list.
    return;
  }
  mesh.isEndless = VekIsEndless(object);
  // One infinite coordinate or NaN spoils the sum, so a single test covers all three. One such
  // point drops the whole mesh.
  for (const VekMathPoint& point : mesh.points)
    if (!std::isfinite(point[0] + point[1] + point[2])) return;
  meshes.push_back(std::move(mesh));
}
