#include "VekSurfaceCells.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <utility>

#include "VekFindTips.h"
#include "VekMathInterval.h"
#include "VekPatchBlock.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

constexpr double kEndless = 1e6;  // a bound that is so many times wider than what it bounds says nothing

struct Axes {
  VekMathVector axis[3];
  double steadiness = 0;  // of the first one, up to 1
};

// The hulls of blocks of patches along other axes than those of the model. Each is made at first use.
class TurnedHulls {
 public:
  TurnedHulls(const VekSurface* surface, const Axes& axes) : surface_(surface), axes_(axes) {}
  const VekMathBox& Get(const VekPatchBlock& block) {
    const auto known = hulls_.find(&block);
    if (known != hulls_.end()) return known->second;
    VekMathBox hull;
    if (block.IsSinglePatch() || surface_->IsATypeOf(VekNurbsSurfaceType)) {
      VekMathInterval x[3];
      surface_->GetHullExtents(block.GetFirst(0), block.GetFirst(1), block.GetLast(0), block.GetLast(1), 3, axes_.axis,
                               x);
      if (std::all_of(x, x + 3, [](const VekMathInterval& extent) { return extent.GetMin() <= extent.GetMax(); }))
        hull.SetExtremities(x[0].GetMin(), x[0].GetMax(), x[1].GetMin(), x[1].GetMax(), x[2].GetMin(), x[2].GetMax());
    } else {
      hull = Get(block.GetHalf(0));
      hull.AddInside(Get(block.GetHalf(1)));
    }
    return hulls_[&block] = hull;
  }

 private:
  const VekSurface* const surface_;
  const Axes& axes_;
  std::unordered_map<const VekPatchBlock*, VekMathBox> hulls_;
};

// The first axis runs along that parameter of the surface whose lines turn less: an extruded one is thin across it.
Axes GetOwnAxes(const VekSurface& surface, const int* first, const int* last) {
  constexpr int kSamples = 6;  // in each direction
  VekMathVector sums[2];
  int count = 0;
  for (int m = 0; m < kSamples * kSamples; ++m) {
    const int i = first[0] + (last[0] - first[0]) * (m / kSamples) / (kSamples - 1),
              j = first[1] + (last[1] - first[1]) * (m % kSamples) / (kSamples - 1);
    const VekSurLimits limits = surface.GetPatchLimits(i, j);
    if (limits.GetState()) continue;
    double low[2], high[2], jet[9];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    surface.EvalJet(i, j, 0.5 * (low[0] + high[0]), 0.5 * (low[1] + high[1]), 1, jet);
    ++count;
    for (int d = 0; d < 2; ++d) {
      const VekMathVector along(jet + 3 + 3 * d);
      if (along.Norm() > 0) sums[d] += along * (1 / along.Norm());
    }
  }
  const int steady = sums[1].Norm() > sums[0].Norm();
  const double length = sums[steady].Norm();
  Axes axes;
  if (!(length > 0)) return axes;
  axes.steadiness = length / count;
  axes.axis[0] = sums[steady] * (1 / length);
  VekMathVector across = axes.axis[0] ^ sums[1 - steady];
  constexpr double kLeast = 1e-3;
  for (int k = 0; k < 3 && !(across.Norm() > kLeast); ++k)  // a closed surface may run in all directions alike
    across = axes.axis[0] ^ VekMathVector(k == 0, k == 1, k == 2);
  axes.axis[2] = across * (1 / across.Norm());
  axes.axis[1] = axes.axis[2] ^ axes.axis[0];
  return axes;
}

}  // namespace

VekSurfaceCells::VekSurfaceCells(const VekSurface* surface, const VekSurLimits& limits, int fixed, double value)
    : surface_(surface), resolution_(surface->GetToleranceObject().Resolution()), fixed_(fixed) {
  double first[2], last[2], inner[4];
  limits.GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  surface->GetMaxLimits().GetExtremities(first[0], first[1], last[0], last[1]);
  for (int d = 0; d < 2; ++d) {
    inner[d] = std::clamp(low_[d], first[d], last[d]), inner[d + 2] = std::clamp(high_[d], first[d], last[d]);
    reachesOut_[d][0] = low_[d]<first[d], reachesOut_[d][1] = high_[d]> last[d];
  }
  double unused[4];
  VekSurLimits(inner[0], inner[1], inner[2], inner[3], surface->GetParamReference())
      .GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], firstPatch_[0], firstPatch_[1], lastPatch_[0],
                           lastPatch_[1]);
  if (fixed >= 0) {
    low_[fixed] = high_[fixed] = value;
    const VekSurParam at = surface->CreateParam(low_[0], low_[1]);
    firstPatch_[fixed] = lastPatch_[fixed] =
        std::clamp(fixed ? at.GetPatchV() : at.GetPatchU(), firstPatch_[fixed], lastPatch_[fixed]);
  }
  for (int d = 0; d < 2; ++d)
    if (d != fixed) leaps_[d] = VekFindLeaps(*surface, d);
  DropEmptyRows();
  known_.assign(static_cast<size_t>(std::max(lastPatch_[0] - firstPatch_[0] + 1, 0)) *
                    static_cast<size_t>(std::max(lastPatch_[1] - firstPatch_[1] + 1, 0)),
                -1);
}

// The limits may leave only a border of the first or last patches.
void VekSurfaceCells::DropEmptyRows() {
  Patch ends[2] = {{firstPatch_[0], firstPatch_[1], {}, {}}, {lastPatch_[0], lastPatch_[1], {}, {}}};
  if (Clip(ends[0]) && Clip(ends[1])) return;
  for (int d = 0; d < 2; ++d) {
    const auto isEmpty = [&](int row) {
      const int from = firstPatch_[1 - d], to = lastPatch_[1 - d];
      for (const int k : {from, from + (to - from) / 2, to}) {
        Patch patch{d ? k : row, d ? row : k, {}, {}};
        if (Clip(patch)) return false;
      }
      return true;
    };
    while (firstPatch_[d] <= lastPatch_[d] && isEmpty(firstPatch_[d])) ++firstPatch_[d];
    while (firstPatch_[d] <= lastPatch_[d] && isEmpty(lastPatch_[d])) --lastPatch_[d];
  }
}

VekSurfaceCells::Patch VekSurfaceCells::GetPatch(int i) const {
  const int n = lastPatch_[1] - firstPatch_[1] + 1;
  return {firstPatch_[0] + i / n, firstPatch_[1] + i % n, {}, {}};
}

VekMathBox VekSurfaceCells::GetBox(int i) {
  VekMathBox box;
  if (fixed_ >= 0) {  // the box of the patch may be much larger: a plane is one patch
    const VekSurfaceCell& cell = Get(i);
    box.SetExtremities(cell.low[0], cell.high[0], cell.low[1], cell.high[1], cell.low[2], cell.high[2]);
    return box;
  }
  Patch patch = GetPatch(i);
  bool isOutside = reachesOut_[0][0] || reachesOut_[0][1] || reachesOut_[1][0] || reachesOut_[1][1];
  if (isOutside) Clip(patch, &isOutside);
  if (!isOutside) {
    surface_->GetPatchBox(patch.i, patch.j, box);  // the surface keeps it
    return box;
  }
  VekSurLimits area = surface_->GetPatchLimits(patch.i, patch.j);
  area.AddInside(VekSurLimits(patch.c[0] - patch.h[0], patch.c[1] - patch.h[1], patch.c[0] + patch.h[0],
                              patch.c[1] + patch.h[1], surface_->GetParamReference()));
  surface_->GetBoundingBox(area, box);
  return box;
}

bool VekSurfaceCells::IsBeside(const VekPatchBlock& block) const {
  for (int d = 0; d < 2; ++d)
    if (block.GetLast(d) < firstPatch_[d] || block.GetFirst(d) > lastPatch_[d]) return true;
  return false;
}

// Hulls end with the surface.
bool VekSurfaceCells::HasHull(const VekPatchBlock& block) const {
  for (int d = 0; d < 2; ++d)
    if ((reachesOut_[d][0] && block.GetFirst(d) <= firstPatch_[d]) ||
        (reachesOut_[d][1] && block.GetLast(d) >= lastPatch_[d]))
      return false;
  return true;
}

std::vector<VekBoxTree::Pair> VekSurfaceCells::FindNear(VekSurfaceCells& a, VekSurfaceCells& b, double distance) {
  VekSurfaceCells* const sheets[2] = {&a, &b};
  struct Both {
    const VekPatchBlock* blocks[2];
  };
  std::vector<VekBoxTree::Pair> found;
  if (a.known_.empty() || b.known_.empty()) return found;
  const int few = a.GetSize() > b.GetSize();
  std::vector<Both> open = {{{&a.surface_->GetBasicSurface()->GetPatchBlock(),  //
                              &b.surface_->GetBasicSurface()->GetPatchBlock()}}};
  // Boxes along the axes of the model hold a long slanting surface badly. When too many of them meet, those along its
  // own axes are worth their making.
  constexpr size_t kManyForEach = 8;
  const size_t many = kManyForEach * (a.known_.size() + b.known_.size());
  size_t visited = 0;
  Axes axes;
  std::optional<TurnedHulls> turned[2];
  while (!open.empty()) {
    if (++visited == many) {
      for (const VekSurfaceCells* sheet : sheets) {
        const Axes own = GetOwnAxes(*sheet->surface_->GetBasicSurface(), sheet->firstPatch_, sheet->lastPatch_);
        if (own.steadiness > axes.steadiness) axes = own;
      }
      for (int k = 0; k < 2 && axes.steadiness > 0; ++k)
        turned[k].emplace(sheets[k]->surface_->GetBasicSurface(), axes);
    }
    const Both both = open.back();
    open.pop_back();
    if (a.IsBeside(*both.blocks[0]) || b.IsBeside(*both.blocks[1])) continue;
    int ranks[2], counts[2];
    bool haveHulls = true;
    for (int k = 0; k < 2; ++k) {
      const VekPatchBlock& block = *both.blocks[k];
      const VekSurfaceCells& sheet = *sheets[k];
      counts[k] = (block.GetLast(0) - block.GetFirst(0) + 1) * (block.GetLast(1) - block.GetFirst(1) + 1);
      ranks[k] = (block.GetFirst(0) - sheet.firstPatch_[0]) * (sheet.lastPatch_[1] - sheet.firstPatch_[1] + 1) +
                 block.GetFirst(1) - sheet.firstPatch_[1];
      haveHulls = haveHulls && sheet.HasHull(block);
    }
    const bool areSingle = counts[0] == 1 && counts[1] == 1;
    if (haveHulls && !areSingle && !both.blocks[0]->GetHull().IsIntersecting(both.blocks[1]->GetHull(), distance))
      continue;
    if (haveHulls && turned[0] &&
        !turned[0]->Get(*both.blocks[0]).IsIntersecting(turned[1]->Get(*both.blocks[1]), distance))
      continue;
    // A patch of the smaller surface is refined at once: a plane whose box meets many patches crosses few of them.
    if (haveHulls && !areSingle && counts[few] == 1 &&
        AreApart((*sheets[few])[ranks[few]], both.blocks[1 - few]->GetHull(), distance))
      continue;
    // A line needs no close look where its whole patch, whose box the surface keeps, lies elsewhere.
    if (areSingle && haveHulls && sheets[1 - few]->fixed_ >= 0) {
      VekMathBox box;
      sheets[1 - few]->surface_->GetPatchBox(both.blocks[1 - few]->GetFirst(0), both.blocks[1 - few]->GetFirst(1), box);
      if (AreApart((*sheets[few])[ranks[few]], box, distance)) continue;
    }
    if (areSingle) {
      const VekMathBox boxes[2] = {a.GetBox(ranks[0]), b.GetBox(ranks[1])};
      if (boxes[0].IsIntersecting(boxes[1], distance) &&
          !AreApart((*sheets[few])[ranks[few]], boxes[1 - few], distance))
        found.push_back({ranks[0], ranks[1]});
      continue;
    }
    const int k = counts[1] > counts[0];
    for (const int half : {1, 0}) {
      Both part = both;
      part.blocks[k] = &both.blocks[k]->GetHalf(half);
      open.push_back(part);
    }
  }
  std::ranges::sort(found, [](const VekBoxTree::Pair& p, const VekBoxTree::Pair& q) {
    return p.first != q.first ? p.first < q.first : p.second < q.second;
  });
  return found;
}

bool VekSurfaceCells::Clip(Patch& patch, bool* isOutside) const {
  const VekSurLimits limits = surface_->GetPatchLimits(patch.i, patch.j);
  if (limits.GetState()) return false;
  double a[2], b[2];
  limits.GetExtremities(a[0], a[1], b[0], b[1]);
  bool isEmpty = false;
  if (isOutside) *isOutside = false;
  for (int d = 0; d < 2; ++d) {
    // Border patches go on outside, as far as the limits do.
    const int rank = d ? patch.j : patch.i;
    const bool isFirst = rank == firstPatch_[d], isLast = rank == lastPatch_[d];
    if (isOutside) *isOutside |= (isFirst && low_[d] < a[d]) || (isLast && high_[d] > b[d]);
    a[d] = isFirst ? low_[d] : a[d], b[d] = isLast ? high_[d] : b[d];
    isEmpty |= d != fixed_ && !(a[d] < b[d]);
    patch.c[d] = 0.5 * (a[d] + b[d]), patch.h[d] = std::max(0.5 * (b[d] - a[d]), 0.);
  }
  return !isEmpty;
}

size_t VekSurfaceCells::Find(int i) {
  const size_t k = static_cast<size_t>(i);
  if (k >= known_.size()) return k - known_.size();
  if (known_[k] < 0) {
    known_[k] = static_cast<int>(parts_.size());
    Part& part = parts_.Add();
    static_cast<Patch&>(part) = GetPatch(i);
    part.isPatch = true;
    Clip(part);
  }
  return static_cast<size_t>(known_[k]);
}

VekSurfaceCell& VekSurfaceCells::Enclose(size_t place) {
  Part& part = parts_[place];
  const bool hasSpare = !spareCells_.empty();
  part.cell = hasSpare ? spareCells_.back() : static_cast<int>(cells_.size());
  if (hasSpare) spareCells_.pop_back();
  VekSurfaceCell& cell = hasSpare ? cells_[static_cast<size_t>(part.cell)] = {} : cells_.Add();
  cell.i = part.i, cell.j = part.j, cell.part = static_cast<int>(place);
  std::copy_n(part.c, 2, cell.c), std::copy_n(part.h, 2, cell.h);
  Fill(cell);
  return cell;
}

void VekSurfaceCells::KeepOnly(const std::vector<int>& needed) {
  std::vector<bool> isNeeded(cells_.size());
  for (const int i : needed)
    if (const int cell = parts_[Find(i)].cell; cell >= 0) isNeeded[static_cast<size_t>(cell)] = true;
  for (size_t i = 0; i < cells_.size(); ++i) {
    VekSurfaceCell& cell = cells_[i];
    if (isNeeded[i] || cell.part < 0 || parts_[static_cast<size_t>(cell.part)].isPatch) continue;
    parts_[static_cast<size_t>(std::exchange(cell.part, -1))].cell = -1;
    spareCells_.push_back(static_cast<int>(i));
    if (cell.exact >= 0) spareBends_.push_back(cell.exact);
  }
  many_ = std::max(kMany, 2 * (cells_.size() - spareCells_.size()));
}

// Bounds may tell no more than that a part needs halves both ways, as they do in a patch between two knots that are
// nearly equal. It gets them in turn.
int VekSurfaceCells::FindLessHalved(const VekSurfaceCell& cell) {
  const int columns = lastPatch_[1] - firstPatch_[1] + 1;
  const Part& patch = parts_[Find((cell.i - firstPatch_[0]) * columns + cell.j - firstPatch_[1])];
  const double parts[2] = {cell.h[0] * patch.h[1], cell.h[1] * patch.h[0]};
  return parts[1] == parts[0] ? cell.h[1] > cell.h[0] : parts[1] > parts[0];
}

int VekSurfaceCells::GetChildren(int i) {
  const size_t own = Find(i);
  if (parts_[own].child < 0) {
    const VekSurfaceCell& parent = Get(i);
    const double* const measure = halvesBends_ ? parent.need : parent.size;
    int d = measure[1] == measure[0] ? FindLessHalved(parent) : measure[1] > measure[0];
    double cut = 0;  // from the centre, in half widths
    // Across a leap no bound gets better, however small the parts are.
    constexpr double kAtBorder = 1 - 1e-9;
    for (const int k : {0, 1})
      for (const double leap : leaps_[k])
        if (const double place = (leap - parent.c[k]) / parent.h[k]; std::fabs(place) < kAtBorder) d = k, cut = place;
    parts_[own].child = static_cast<int>(known_.size() + parts_.size());
    double c[2], h[2];
    std::copy_n(parent.c, 2, c), std::copy_n(parent.h, 2, h);
    for (const double side : {-1., 1.}) {
      h[d] = 0.5 * parent.h[d] * (1 + side * -cut);
      c[d] = parent.c[d] + side * (parent.h[d] - h[d]);
      static_cast<Patch&>(parts_.Add()) = {parent.i, parent.j, {c[0], c[1]}, {h[0], h[1]}};
    }
  }
  return parts_[own].child;
}

const VekSurfaceBend& VekSurfaceCells::GetBend(int i) {
  VekSurfaceCell& cell = Get(i);
  if (cell.exact < 0) {
    const bool hasSpare = !spareBends_.empty();
    cell.exact = hasSpare ? spareBends_.back() : static_cast<int>(bends_.size());
    if (hasSpare) spareBends_.pop_back();
    VekSurfaceBend& bend = hasSpare ? bends_[static_cast<size_t>(cell.exact)] = {} : bends_.Add();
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
        bend.isFlat = bend.isFlat && image.GetMin() == 0 && image.GetMax() == 0;
      }
      for (int n = 0; n < 3; ++n) bend.isFlat = bend.isFlat && bend.second[n][k] == 0;
    }
  }
  return bends_[static_cast<size_t>(cell.exact)];
}

bool VekSurfaceCells::Reaches(int i, const double low[2], const double high[2]) {
  const Part& cell = parts_[Find(i)];
  for (int d = 0; d < 2; ++d)
    if (cell.c[d] + cell.h[d] < low[d] || cell.c[d] - cell.h[d] > high[d]) return false;
  return true;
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
  // Bounds on derivatives may be far too wide; the box is rarely so.
  const double extent =
      0.5 * std::hypot(cell.high[0] - cell.low[0], cell.high[1] - cell.low[1], cell.high[2] - cell.low[2]);
  double bends[2] = {};
  bool isEndless = true;
  for (int d = 0; d < 2; ++d) {
    const VekRange* D = cell.first[d].c;
    isEndless = isEndless && (d == fixed_ || std::hypot(D[0].r, D[1].r, D[2].r) >
                                                 kEndless * (std::sqrt(lengths[0]) + std::sqrt(lengths[1])));
    cell.size[d] = std::min(extent, (std::sqrt(lengths[d]) + std::hypot(D[0].r, D[1].r, D[2].r)) * h[d]);
    for (int k = 0; k < 3; ++k) {
      const VekRange &own = cell.second[2 * d].c[k], &mixed = cell.second[1].c[k];
      bends[d] += (std::fabs(own.m) + own.r) * h[d] * h[d] + (std::fabs(mixed.m) + mixed.r) * h[0] * h[1];
    }
  }
  cell.isTube = false;
  for (int d = 0; d < 2; ++d) {
    // Long parts that hardly bend are halved in the end, too.
    constexpr double kFloor = 0.01, kTube = 1e4;
    const double width = cell.size[1 - d];
    // A patch between two knots that are nearly equal is no tube, however much it bends across.
    const bool isLong = width > resolution_ && cell.size[d] > kTube * width && bends[1 - d] > kFloor * width;
    cell.need[d] = std::min(bends[d], cell.size[d]) + (isLong ? 0 : kFloor * cell.size[d]);
    cell.isTube |= isLong;
  }
  if (isEndless && extent > 0) MeasureRift(cell);
}

// Where nothing is known of the derivatives, the surface may be torn along a line. Halves across that line make the
// rift narrower; others would only make more of them, without end. But beside it there are bounds only where the normal
// hardly turns.
void VekSurfaceCells::MeasureRift(VekSurfaceCell& cell) const {
  double moves[2] = {};
  for (int d = 0; d < 2; ++d) {
    if (d == fixed_) continue;
    VekMathPoint last;
    for (const int side : {-1, 0, 1}) {  // both ends of a whole turn are one place
      double x[2] = {cell.c[0], cell.c[1]}, place[3];
      x[d] += side * cell.h[d];
      surface_->EvalJet(cell.i, cell.j, x[0], x[1], 0, place);
      if (side >= 0) moves[d] += last.DistanceTo(VekMathPoint(place));
      last = VekMathPoint(place);
    }
  }
  // A part that goes far round a pole has no bounds either, and is whole: it moves no farther than its tangents tell.
  constexpr double kWhole = 2;
  const auto isWhole = [&](int d) {
    const VekRange* const D = cell.first[d].c;
    return moves[d] <= kWhole * 2 * cell.h[d] * std::hypot(D[0].m, D[1].m, D[2].m);
  };
  constexpr double kFar = 1. / 128;  // of the surface; beside a tip, narrower parts would only become more and more
  const int along = moves[1] > moves[0] ? 0 : 1;
  if (cell.h[along] > kFar * (high_[along] - low_[along]) && isWhole(0) && isWhole(1)) return;
  const int across = fixed_ >= 0 ? 1 - fixed_ : moves[1] > moves[0];
  constexpr double kNarrowest = 1e-15, kTurning = 0.125;
  cell.isRift = cell.h[across] <= kNarrowest * (std::fabs(cell.c[across]) + high_[across] - low_[across]);
  for (double* const measure : {cell.size, cell.need}) {
    if (cell.isRift)
      measure[0] = measure[1] = 0;
    else if (moves[1 - across] > kTurning * moves[across])
      measure[across] = std::min(measure[across], 0.5 * measure[1 - across]);
    else
      measure[1 - across] = std::min(measure[1 - across], 0.5 * measure[across]);
  }
}

bool AreApart(const VekSurfaceCell& a, const VekMathBox& box, double margin) {
  if (box.IsEmpty()) return true;
  VekSurfaceCell solid{};
  double ends[6];
  box.GetLimits(ends);
  for (int k = 0; k < 3; ++k) {
    solid.low[k] = ends[2 * k], solid.high[k] = ends[2 * k + 1];
    solid.P[k] = 0.5 * (ends[2 * k] + ends[2 * k + 1]), solid.bend[k] = 0.5 * (ends[2 * k + 1] - ends[2 * k]);
  }
  return AreApart(a, solid, margin);
}

// By how much a part leaves its tangent plane along a direction. Seen along the axes of the model, a part that bends
// strongly in one direction seems to do so in all others, too: beside a cusp that hides how its sides part.
static double GetBendAlong(const VekSurfaceCell& cell, const double* n) {
  double most = 0, own = 0;
  for (int k = 0; k < 3; ++k) most += std::fabs(n[k]) * cell.bend[k];
  // Where an offset passes the tip of its cone, it jumps: its derivatives have no bounds, only its box has.
  double inBox = 0;
  for (int k = 0; k < 3; ++k) inBox += std::fabs(n[k]) * std::max(cell.high[k] - cell.P[k], cell.P[k] - cell.low[k]);
  if (most > kEndless * inBox) return inBox;
  if (cell.continuity < 1) return most;
  const double factors[3] = {0.5 * cell.h[0] * cell.h[0], cell.h[0] * cell.h[1], 0.5 * cell.h[1] * cell.h[1]};
  for (int i = 0; i < 3; ++i) {
    double middle = 0, radius = 0;
    for (int k = 0; k < 3; ++k)
      middle += n[k] * cell.second[i].c[k].m, radius += std::fabs(n[k]) * cell.second[i].c[k].r;
    own += factors[i] * (std::fabs(middle) + radius);
  }
  return std::min(most, own);
}

double GetLeastDistance(const VekSurfaceCell& a, const VekSurfaceCell& b, double enough) {
  double least = 0;
  for (int k = 0; k < 3; ++k) least = std::max({least, a.low[k] - b.high[k], b.low[k] - a.high[k]});
  if (least > enough) return least;
  // Along either normal flat parts are thin.
  for (const VekSurfaceCell* cell : {&a, &b}) {
    const VekSurfaceCell& other = cell == &a ? b : a;
    const VekRange *u = cell->first[0].c, *v = cell->first[1].c;
    const double n[3] = {u[1].m * v[2].m - u[2].m * v[1].m, u[2].m * v[0].m - u[0].m * v[2].m,
                         u[0].m * v[1].m - u[1].m * v[0].m};
    double distance = 0, reach = 0, square = 0;
    for (int k = 0; k < 3; ++k) {
      distance += n[k] * (a.P[k] - b.P[k]), square += n[k] * n[k];
    }
    reach += GetBendAlong(a, n) + GetBendAlong(b, n);
    for (int d = 0; d < 2; ++d) {  // its own tangents lie across the normal
      const VekRange* const along = other.first[d].c;
      reach += std::fabs(n[0] * along[0].m + n[1] * along[1].m + n[2] * along[2].m) * other.h[d];
    }
    const double gap = std::fabs(distance) - reach;
    if (gap > 0) least = std::max(least, gap / std::sqrt(square));
    if (least > enough) return least;
  }
  return least;
}
