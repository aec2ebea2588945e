#include "VekSurfaceCells.h"

#include <algorithm>

#include "VekMathInterval.h"
#include "VekSurface.h"

VekSurfaceCells::VekSurfaceCells(const VekSurface* surface, const VekSurLimits& limits, int fixed, double value)
    : surface_(surface) {
  double low[2], high[2], first[2], last[2], inner[4];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface->GetMaxLimits().GetExtremities(first[0], first[1], last[0], last[1]);
  for (int d = 0; d < 2; ++d)
    inner[d] = std::clamp(low[d], first[d], last[d]), inner[d + 2] = std::clamp(high[d], first[d], last[d]);
  double unused[4];
  int i0, j0, i1, j1;
  VekSurLimits(inner[0], inner[1], inner[2], inner[3], surface->GetParamReference())
      .GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], i0, j0, i1, j1);
  if (fixed >= 0) {
    low[fixed] = high[fixed] = value;
    const VekSurParam at = surface->CreateParam(low[0], low[1]);
    fixed ? j0 = j1 = std::clamp(at.GetPatchV(), j0, j1) : i0 = i1 = std::clamp(at.GetPatchU(), i0, i1);
  }
  std::vector<VekMathBox> boxes;
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j) {
      VekSurLimits patch;
      surface->GetPatchLimits(i, j, patch);
      if (patch.GetState()) continue;
      double a[2], b[2];
      patch.GetExtremities(a[0], a[1], b[0], b[1]);
      Patch cell{i, j, {}, {}};
      bool isEmpty = false, isOutside = false;
      for (int d = 0; d < 2; ++d) {
        // Border patches go on outside, as far as the limits do.
        const bool isFirst = d ? j == j0 : i == i0, isLast = d ? j == j1 : i == i1;
        isOutside |= (isFirst && low[d] < a[d]) || (isLast && high[d] > b[d]);
        a[d] = isFirst ? low[d] : a[d], b[d] = isLast ? high[d] : b[d];
        isEmpty |= d != fixed && !(a[d] < b[d]);
        cell.c[d] = 0.5 * (a[d] + b[d]), cell.h[d] = 0.5 * (b[d] - a[d]);
      }
      if (isEmpty) continue;
      patches_.push_back(cell);
      VekMathBox box;
      if (isOutside) {
        patch.AddInside(VekSurLimits(a[0], a[1], b[0], b[1], surface->GetParamReference()));
        surface->GetBoundingBox(patch, box);
      } else {
        surface->GetPatchBox(i, j, box);  // the surface keeps it
      }
      boxes.push_back(box);
    }
  tree_ = std::make_unique<VekBoxTree>(boxes);
}

VekSurfaceCell& VekSurfaceCells::Get(int i) {
  const size_t k = static_cast<size_t>(i);
  if (k >= patches_.size()) return cells_[k - patches_.size()];
  Patch& patch = patches_[k];
  if (patch.cell < 0) {
    patch.cell = static_cast<int>(cells_.size());
    Add(patch.i, patch.j, patch.c, patch.h);
  }
  return cells_[static_cast<size_t>(patch.cell)];
}

VekSurfaceCell& VekSurfaceCells::Add(int i, int j, const double* c, const double* h) {
  VekSurfaceCell& cell = cells_.Add();
  cell.i = i, cell.j = j;
  std::copy_n(c, 2, cell.c), std::copy_n(h, 2, cell.h);
  Fill(cell);
  return cell;
}

int VekSurfaceCells::GetChildren(int i) {
  VekSurfaceCell& parent = Get(i);
  if (parent.child < 0) {
    const double* const measure = halvesBends_ ? parent.need : parent.size;
    const int d = measure[1] == measure[0] ? parent.h[1] > parent.h[0] : measure[1] > measure[0];
    parent.child = static_cast<int>(patches_.size() + cells_.size());
    double c[2], h[2];
    std::copy_n(parent.c, 2, c), std::copy_n(parent.h, 2, h);
    h[d] *= 0.5;
    for (const double side : {-1., 1.}) {
      c[d] = parent.c[d] + side * h[d];
      Add(parent.i, parent.j, c, h);
    }
  }
  return parent.child;
}

const VekSurfaceBend& VekSurfaceCells::GetBend(int i) {
  VekSurfaceCell& cell = Get(i);
  if (cell.exact < 0) {
    cell.exact = static_cast<int>(bends_.size());
    VekSurfaceBend& bend = bends_.Add();
    double jet[18];
    VekMathInterval images[30];
    surface_->EvalJet(cell.i, cell.j, cell.c[0], cell.c[1], 2, jet);
    surface_->EvalJet(cell.i, cell.j, VekMathInterval(cell.c[0] - cell.h[0], cell.c[0] + cell.h[0]),
                      VekMathInterval(cell.c[1] - cell.h[1], cell.c[1] + cell.h[1]), 3, images);
    for (int k = 0; k < 3; ++k) {
      for (int n = 0; n < 3; ++n) bend.second[n][k] = (n == 1 ? 1 : 2) * jet[9 + 3 * n + k];
      for (int n = 0; n < 4; ++n) {
        const double factor = n % 3 == 0 ? 6 : 2;
        const VekMathInterval& image = images[18 + 3 * n + k];
        bend.third[n].c[k] = {factor * image.Middle(), 0.5 * factor * image.Length()};
      }
    }
  }
  return bends_[static_cast<size_t>(cell.exact)];
}

void VekSurfaceCells::Fill(VekSurfaceCell& cell) const {
  double jet[9];
  VekMathInterval images[18];
  surface_->EvalJet(cell.i, cell.j, cell.c[0], cell.c[1], 1, jet);
  surface_->EvalJet(cell.i, cell.j, VekMathInterval(cell.c[0] - cell.h[0], cell.c[0] + cell.h[0]),
                    VekMathInterval(cell.c[1] - cell.h[1], cell.c[1] + cell.h[1]), 2, images);
  cell.continuity = surface_->GetContinuityInPatch(cell.i, cell.j);
  const bool isSmooth = cell.continuity >= 1;
  const double* h = cell.h;
  double lengths[2] = {};
  for (int k = 0; k < 3; ++k) {
    cell.P[k] = jet[k];
    double bounds[3];
    for (int n = 0; n < 3; ++n) {
      const VekMathInterval& image = images[3 * (3 + n) + k];
      const double factor = n == 1 ? 1 : 2;
      cell.second[n].c[k] = {factor * image.Middle(), 0.5 * factor * image.Length()};
      bounds[n] = std::fabs(cell.second[n].c[k].m) + cell.second[n].c[k].r;
    }
    for (int d = 0; d < 2; ++d) {
      const VekMathInterval& image = images[3 * (1 + d) + k];
      const double D = jet[3 * (1 + d) + k];
      double radius = std::max({image.GetMax() - D, D - image.GetMin(), 0.});
      if (isSmooth) radius = std::min(radius, bounds[d] * h[0] + bounds[d + 1] * h[1]);
      cell.first[d].c[k] = {D, radius};
      lengths[d] += D * D;
    }
    cell.bend[k] = cell.first[0].c[k].r * h[0] + cell.first[1].c[k].r * h[1];
    if (isSmooth)
      cell.bend[k] = std::min(cell.bend[k],
                              0.5 * (bounds[0] * h[0] * h[0] + 2 * bounds[1] * h[0] * h[1] + bounds[2] * h[1] * h[1]));
    const double reach = std::fabs(cell.first[0].c[k].m) * h[0] + std::fabs(cell.first[1].c[k].m) * h[1] + cell.bend[k];
    cell.low[k] = std::max(cell.P[k] - reach, images[k].GetMin());
    cell.high[k] = std::min(cell.P[k] + reach, images[k].GetMax());
  }
  // Bounds on derivatives may be far too wide, the box hardly is.
  const double extent =
      0.5 * std::hypot(cell.high[0] - cell.low[0], cell.high[1] - cell.low[1], cell.high[2] - cell.low[2]);
  for (int d = 0; d < 2; ++d) {
    const VekRange* D = cell.first[d].c;
    cell.size[d] = std::min(extent, (std::sqrt(lengths[d]) + std::hypot(D[0].r, D[1].r, D[2].r)) * h[d]);
    // Long parts that hardly bend are halved in the end, too.
    constexpr double kFloor = 0.01;
    double bend = 0;
    for (int k = 0; k < 3; ++k) {
      const VekRange &own = cell.second[2 * d].c[k], &mixed = cell.second[1].c[k];
      bend += (std::fabs(own.m) + own.r) * h[d] * h[d] + (std::fabs(mixed.m) + mixed.r) * h[0] * h[1];
    }
    cell.need[d] = std::min(bend, cell.size[d]) + kFloor * cell.size[d];
  }
}

bool AreApart(const VekSurfaceCell& a, const VekSurfaceCell& b, double margin) {
  for (int k = 0; k < 3; ++k)
    if (a.low[k] > b.high[k] + margin || b.low[k] > a.high[k] + margin) return true;
  // Along either normal flat parts are thin.
  for (const VekSurfaceCell* cell : {&a, &b}) {
    double n[3];
    const VekRange* u = cell->first[0].c;
    const VekRange* v = cell->first[1].c;
    n[0] = u[1].m * v[2].m - u[2].m * v[1].m, n[1] = u[2].m * v[0].m - u[0].m * v[2].m;
    n[2] = u[0].m * v[1].m - u[1].m * v[0].m;
    double distance = 0, reach = 0, square = 0;
    for (int k = 0; k < 3; ++k) {
      distance += n[k] * (a.P[k] - b.P[k]), square += n[k] * n[k];
      reach += std::fabs(n[k]) * (a.bend[k] + b.bend[k]);
    }
    for (const VekSurfaceCell* other : {&a, &b})
      for (int d = 0; d < 2; ++d) {
        double slope = 0;
        for (int k = 0; k < 3; ++k) slope += n[k] * other->first[d].c[k].m;
        reach += std::fabs(slope) * other->h[d];
      }
    if (std::fabs(distance) > reach + margin * std::sqrt(square)) return true;
  }
  return false;
}
