// Boxes of surfaces: of patches, remembered, and of any limits.

#include <algorithm>
#include <cmath>

#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathOBB.h"
#include "VekSurface.h"
#include "VekSurfaceCache.h"
#include "VekSurfaceJet.h"

namespace {

VekMathInterval Hull(const VekMathInterval& a, const VekMathInterval& b) {
  return {std::min(a.GetMin(), b.GetMin()), std::max(a.GetMax(), b.GetMax())};
}

// The largest value of a x + b x^2 for |x| <= r.
double LargestOnParabola(double a, double b, double r) {
  a = std::fabs(a);
  return b < 0 && a < -2 * b * r ? a * a / (-4 * b) : (a + b * r) * r;
}

// A part of the area with what is known of the surface over it.
constexpr int kMaxDirections = 3;
struct Cell {
  double u0, v0, u1, v1;
  VekMathInterval bounds[kMaxDirections];
};

// Bounds by the expansion about the middle, whose second derivatives are enclosed over the cell: their excess shrinks
// with the cube of the cell. Widens `inner` by the values in the middle.
void Bound(const VekSurface& surface, int i, int j, int n, const VekMathVector* directions, Cell& cell,
           VekMathInterval* inner) {
  const double u = 0.5 * (cell.u0 + cell.u1), v = 0.5 * (cell.v0 + cell.v1);
  const double ru = std::max(cell.u1 - u, u - cell.u0), rv = std::max(cell.v1 - v, v - cell.v0);
  double middle[9];
  surface.EvalJet(i, j, u, v, 1, middle);
  VekMathInterval over[3 * VekJetSize(2)];
  surface.EvalJet(i, j, VekMathInterval(cell.u0, cell.u1), VekMathInterval(cell.v0, cell.v1), 2, over);
  const double size = std::fabs(middle[0]) + std::fabs(middle[1]) + std::fabs(middle[2]);
  for (int k = 0; k < n; ++k) {
    const VekMathVector& d = directions[k];
    const auto dot = [&d](const auto* x) { return d[0] * x[0] + d[1] * x[1] + d[2] * x[2]; };
    const double value = dot(middle), a = dot(middle + 3), b = dot(middle + 6);
    const VekMathInterval uu = dot(over + 9), uv = dot(over + 12), vv = dot(over + 15);
    const double twist = std::max(std::fabs(uv.GetMin()), std::fabs(uv.GetMax())) * ru * rv;
    const double high = LargestOnParabola(a, uu.GetMax(), ru) + LargestOnParabola(b, vv.GetMax(), rv) + twist;
    const double low = LargestOnParabola(a, -uu.GetMin(), ru) + LargestOnParabola(b, -vv.GetMin(), rv) + twist;
    const double noise = 4e-15 * (size + std::fabs(a) * ru + std::fabs(b) * rv);
    const VekMathInterval direct = dot(over);  // never worse than the plain image
    cell.bounds[k] = VekMathInterval(std::max(value - low - noise, direct.GetMin()),
                                     std::min(value + high + noise, direct.GetMax()));
    inner[k] = Hull(inner[k], VekMathInterval(value, value));
  }
}

}  // namespace

void VekSurface::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                VekMathInterval* extents) const {
  for (; n > kMaxDirections; --n) ComputeExtents(area, 1, directions + n - 1, extents + n - 1);
  // Half of the allowed excess, so that the difference between the samples and the true extremes has its place.
  constexpr double kExcess = 0.005;
  constexpr int kMaxCells = 300;
  Cell cells[kMaxCells];
  int count = 1;
  VekMathInterval inner[kMaxDirections];
  for (int corner = 0; corner < 4; ++corner) {
    double point[3];
    EvalJet(area.i, area.j, corner & 1 ? area.u1 : area.u0, corner & 2 ? area.v1 : area.v0, 0, point);
    for (int k = 0; k < n; ++k) {
      const double value = directions[k] * VekMathVector(point);
      inner[k] = corner ? Hull(inner[k], VekMathInterval(value, value)) : VekMathInterval(value, value);
    }
  }
  cells[0] = {area.u0, area.v0, area.u1, area.v1, {}};
  Bound(*this, area.i, area.j, n, directions, cells[0], inner);
  bool isSplitting = true;
  while (isSplitting) {
    isSplitting = false;
    double size = 0;
    for (int k = 0; k < n; ++k) size = std::max(size, inner[k].Length());
    for (int cell = 0, end = count; cell < end && count + 3 <= kMaxCells; ++cell) {
      Cell& whole = cells[cell];
      bool exceeds = false;
      for (int k = 0; k < n; ++k) {
        const double noise = 1e-13 * (std::fabs(inner[k].GetMin()) + std::fabs(inner[k].GetMax()));
        exceeds = exceeds || whole.bounds[k].GetMax() > inner[k].GetMax() + kExcess * size + noise ||
                  whole.bounds[k].GetMin() < inner[k].GetMin() - kExcess * size - noise;
      }
      if (!exceeds) continue;
      isSplitting = true;
      const double u = 0.5 * (whole.u0 + whole.u1), v = 0.5 * (whole.v0 + whole.v1);
      cells[count++] = {u, whole.v0, whole.u1, v, {}};
      cells[count++] = {whole.u0, v, u, whole.v1, {}};
      cells[count++] = {u, v, whole.u1, whole.v1, {}};
      whole.u1 = u, whole.v1 = v;
      Bound(*this, area.i, area.j, n, directions, whole, inner);
      for (int part = count - 3; part < count; ++part) Bound(*this, area.i, area.j, n, directions, cells[part], inner);
    }
  }
  for (int k = 0; k < n; ++k) {
    extents[k] = cells[0].bounds[k];
    for (int cell = 1; cell < count; ++cell) extents[k] = Hull(extents[k], cells[cell].bounds[k]);
  }
}

namespace {

const VekMathVector kAxes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

VekMathBox ComputeBox(const VekSurface& surface, const VekSurPatchArea& area) {
  VekMathInterval extents[3];
  surface.ComputeExtents(area, 3, kAxes, extents);
  VekMathBox box;
  box.SetExtremities(extents[0].GetMin(), extents[0].GetMax(), extents[1].GetMin(), extents[1].GetMax(),
                     extents[2].GetMin(), extents[2].GetMax());
  return box;
}

// Calls f with the part of each patch that the limits touch. Border patches go on outside.
template <class F>
void ForEachPatch(const VekSurface& surface, const VekSurLimits& limits, F&& f) {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const VekSurParamReference* const reference = surface.GetParamReference();
  const VekSurLimits own(u0, v0, u1, v1, reference);
  int i0, j0, i1, j1;
  double unused[4];
  own.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], i0, j0, i1, j1);
  const VekSurPatchAxis *const axisU = reference->GetAxisU(), *const axisV = reference->GetAxisV();
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j)
      f(VekSurPatchArea{i, j, i == i0 ? u0 : axisU->GetLow(i), j == j0 ? v0 : axisV->GetLow(j),
                        i == i1 ? u1 : axisU->GetLow(i + 1), j == j1 ? v1 : axisV->GetLow(j + 1)});
}

}  // namespace

void VekSurface::GetBoundingBox(VekMathBox& box) const { GetBoundingBox(GetLimits(), box); }

void VekSurface::GetBoundingBox(const VekSurLimits& limits, VekMathBox& box) const {
  VekMathBox result;
  if (!limits.IsEmpty()) {
    const VekSurLimits all = GetMaxLimits();
    const auto unite = [this](const VekSurLimits& over) {
      VekMathBox sum;
      ForEachPatch(*this, over, [&](const VekSurPatchArea& area) {
        double u0, v0, u1, v1;
        VekSurLimits patch;
        GetPatchLimits(area.i, area.j, patch);
        patch.GetExtremities(u0, v0, u1, v1);
        VekMathBox part;
        if (!patch.IsEmpty() && area.u0 == u0 && area.v0 == v0 && area.u1 == u1 && area.v1 == v1)
          GetPatchBox(area.i, area.j, part);
        else
          part = ComputeBox(*this, area);
        sum.AddInside(part);
      });
      return sum;
    };
    result =
        limits == all ? GetCache().maxBox.Get([&] { return std::make_unique<VekMathBox>(unite(all)); }) : unite(limits);
  }
  box = result;
}

void VekSurface::GetPatchBox(int i, int j, VekMathBox& box) const {
  VekSurLimits limits;
  GetPatchLimits(i, j, limits);
  if (limits.IsEmpty()) {
    box.SetEmpty();
    return;
  }
  const VekSurfaceCache& cache = GetCache();
  box = cache.boxes[cache.Rank(i, j)].Get([&] {
    VekSurPatchArea area{i, j, 0, 0, 0, 0};
    limits.GetExtremities(area.u0, area.v0, area.u1, area.v1);
    return std::make_unique<VekMathBox>(ComputeBox(*this, area));
  });
}

void VekSurface::GetInternalPatchBox(int i, int j, VekMathBox& box) const {
  VekSurLimits whole, clipped;
  GetInternalPatchLimits(i, j, whole);
  GetPatchLimits(i, j, clipped);
  if (whole == clipped) {
    GetPatchBox(i, j, box);
    return;
  }
  box.SetEmpty();
  if (whole.IsEmpty()) return;
  VekSurPatchArea area{i, j, 0, 0, 0, 0};
  whole.GetExtremities(area.u0, area.v0, area.u1, area.v1);
  box = ComputeBox(*this, area);
}

int VekSurface::GetOrientedBox(const VekSurLimits& limits, VekMathOBB& box) const {
  if (limits.IsEmpty()) return 0;
  // Along the chords between opposite borders, or along the tangents where these chords vanish.
  VekSurParam ends[4], middle;
  ends[0].SetParam(0, 0.5, limits), ends[1].SetParam(1, 0.5, limits);
  ends[2].SetParam(0.5, 0, limits), ends[3].SetParam(0.5, 1, limits);
  middle.SetParam(0.5, 0.5, limits);
  for (VekSurParam* const param : {ends, ends + 1, ends + 2, ends + 3, &middle})
    CreateParam(param->GetParamU(), param->GetParamV(), *param);
  VekMathVector along = EvalPoint(ends[1]) - EvalPoint(ends[0]), across = EvalPoint(ends[3]) - EvalPoint(ends[2]);
  if (along.IsParallel(across, 0.01)) EvalFirstDeriv(middle, along, across);
  if (along.IsParallel(across, 0.01)) return 0;
  if (across.SquareNorm() > along.SquareNorm()) std::swap(along, across);
  VekMathVector axes[3] = {along, {}, along ^ across};
  axes[0].Normalize();
  axes[2].Normalize();
  axes[1] = axes[2] ^ axes[0];
  VekMathInterval extents[3];
  bool isFirst = true;
  ForEachPatch(*this, limits, [&](const VekSurPatchArea& area) {
    VekMathInterval part[3];
    ComputeExtents(area, 3, axes, part);
    for (int k = 0; k < 3; ++k) extents[k] = isFirst ? part[k] : Hull(extents[k], part[k]);
    isFirst = false;
  });
  VekMathPoint center;
  double half[3];
  for (int k = 0; k < 3; ++k) {
    center += axes[k] * extents[k].Middle();
    // The axes are orthonormal to rounding only, and the centre is rounded too.
    half[k] = 0.5 * extents[k].Length() + 4e-15 * (std::fabs(extents[k].GetMin()) + std::fabs(extents[k].GetMax()));
  }
  box = VekMathOBB(center, axes, half);
  return 1;
}
