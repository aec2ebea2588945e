// Boxes of surfaces: of patches, remembered, and of any limits.

#include <algorithm>
#include <cmath>

#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathOBB.h"
#include "VekPatchBlock.h"
#include "VekSurface.h"
#include "VekSurfaceCache.h"
#include "VekSurfaceJet.h"

namespace {

VekMathInterval Hull(const VekMathInterval& a, const VekMathInterval& b) {
  return {std::min(a.GetMin(), b.GetMin()), std::max(a.GetMax(), b.GetMax())};
}

// Where a x + b x^2 is largest for |x| <= r.
double GetTopOfParabola(double a, double b, double r) {
  // The vertex a / (-2 b) counts only where the parabola opens downward and the vertex is inside;
  // otherwise the end on the side of a's sign is at least as high. With a = 1, b = -1, r = 2 the
  // result is 0.5; with a = 5 it is 2.
  return b < 0 && std::fabs(a) < -2 * b * r ? a / (-2 * b) : std::copysign(r, a);
}

constexpr int kMaxDirections = 3;

// Two ends without a constructor: the search has room for hundreds of cells and mostly uses one.
struct Range {
  double low, high;
  double Length() const { return high - low; }
};
Range RangeOf(const VekMathInterval& a) { return {a.GetMin(), a.GetMax()}; }
void AddInside(Range& range, double x) { range.low = std::min(range.low, x), range.high = std::max(range.high, x); }

// A part of the area with bounds of the surface over it.
struct Cell {
  double u0, v0, u1, v1;
  // What the surface cannot leave over this cell. The image and the second coefficients may be
  // those of a larger cell that holds this one: they are then valid but wider than need be.
  Range bounds[kMaxDirections];
  Range image[kMaxDirections];                                       // of the surface
  Range uu[kMaxDirections], uv[kMaxDirections], vv[kMaxDirections];  // second Taylor coefficients, enclosed
};

// The extents of one patch's part, found by halving what may still stick out.
class ExtentSearch {
 public:
  // With a continuity of 0 the first derivatives jump somewhere inside, so that only they bound the surface; with -1
  // the surface itself does.
  ExtentSearch(const VekSurface& surface, const VekSurPatchArea& area, int n, const VekMathVector* directions,
               int continuity)
      : surface_(surface), area_(area), n_(n), directions_(directions), continuity_(continuity) {}
  // Gives for each direction an interval that holds the whole part of the surface. The true extent
  // lies between inner_, which the surface reaches, and the union of the cells' bounds; cells are
  // split until the two nearly agree or the room is used up.
  void Run(VekMathInterval* extents);

 private:
  // Half of the allowed excess, so that the difference between the samples and the true extremes has its place.
  static constexpr double kExcess = 0.005;
  // A split adds three cells, so 99 splits lead to 298 and no more fit. Running out of room leaves
  // the bounds wider, but they still enclose the surface.
  static constexpr int kMaxCells = 300;

  template <class T>
  T Along(int k, const T* x) const {
    // x points to three coordinates, numbers or intervals. In a jet the offsets are 3 and 6 for
    // the slopes along u and v, and 9, 12 and 15 for uu, uv and vv.
    return directions_[k][0] * x[0] + directions_[k][1] * x[1] + directions_[k][2] * x[2];
  }
  double Allowed(int k) const {
    double size = 0;
    // The largest extent sets the measure for all directions, so that a flat one is not refined
    // for its own sake: extents of 100, 10 and 0 allow 0.5 in each. The second term covers
    // rounding far from the origin.
    for (int l = 0; l < n_; ++l) size = std::max(size, inner_[l].Length());
    return kExcess * size + 1e-13 * (std::fabs(inner_[k].low) + std::fabs(inner_[k].high));
  }
  bool Exceeds(const Cell& cell) const {
    for (int k = 0; k < n_; ++k)
      if (cell.bounds[k].high > inner_[k].high + Allowed(k) || cell.bounds[k].low < inner_[k].low - Allowed(k))
        return true;
    return false;
  }
  void Enclose(Cell& cell) const;
  void Bound(Cell& cell, bool isEnclosed);
  void BoundCreased(Cell& cell);

  const VekSurface& surface_;
  const VekSurPatchArea& area_;
  const int n_;
  const VekMathVector* const directions_;
  const int continuity_;
  // Set from the corners in Run and only widened after that. It may hold nothing that the surface
  // does not surely reach, since cells are left unsplit by comparison with it.
  Range inner_[kMaxDirections];  // of points of the surface
  // Each has 34 doubles, so a search takes some 80 kB of stack.
  Cell cells_[kMaxCells];
};

void ExtentSearch::Enclose(Cell& cell) const {
  // Six coefficients of three coordinates. The jet has uu and vv already divided by 2, so Bound
  // multiplies them by the plain squares of the steps.
  VekMathInterval over[3 * VekJetSize(2)];
  surface_.EvalJet(area_.i, area_.j, VekMathInterval(cell.u0, cell.u1), VekMathInterval(cell.v0, cell.v1), 2, over);
  for (int k = 0; k < n_; ++k) {
    cell.image[k] = RangeOf(Along(k, over));
    cell.uu[k] = RangeOf(Along(k, over + 9));
    cell.uv[k] = RangeOf(Along(k, over + 12));
    cell.vv[k] = RangeOf(Along(k, over + 15));
  }
}

void ExtentSearch::BoundCreased(Cell& cell) {
  const double u = 0.5 * (cell.u0 + cell.u1), v = 0.5 * (cell.v0 + cell.v1);
  double middle[3];
  VekMathInterval over[3 * VekJetSize(1)];
  surface_.EvalJet(area_.i, area_.j, u, v, 0, middle);
  surface_.EvalJet(area_.i, area_.j, VekMathInterval(cell.u0, cell.u1), VekMathInterval(cell.v0, cell.v1), 1, over);
  const auto reach = [](const VekMathInterval& slope) {
    return std::max(std::fabs(slope.GetMin()), std::fabs(slope.GetMax()));
  };
  for (int k = 0; k < n_; ++k) {
    const double value = Along(k, middle);
    // Even with jumping slopes the surface moves no faster than its largest slope, so it strays
    // from the middle by at most half the width times that: a slope up to 2 over a width of 0.1
    // gives 0.1. The factor just above 1 covers the rounding of the product.
    const double spread =
        0.5 * (1 + 1e-14) *
        (reach(Along(k, over + 3)) * (cell.u1 - cell.u0) + reach(Along(k, over + 6)) * (cell.v1 - cell.v0));
    const double noise = 4e-15 * (std::fabs(middle[0]) + std::fabs(middle[1]) + std::fabs(middle[2]));
    AddInside(inner_[k], value);
    const Range image = RangeOf(Along(k, over));
    // Slopes say nothing about a leap inside the cell, so only the enclosure of the points holds.
    if (continuity_ < 0)
      cell.bounds[k] = image;
    else
      cell.bounds[k] = {std::max(value - spread - noise, image.low), std::min(value + spread + noise, image.high)};
  }
}

// Bounds by the expansion about the middle, with the second derivatives enclosed over the cell or one that holds it.
// Where these enclosures make the bounds too wide, closer ones are made. The same expansion gives an extent that the
// surface surely reaches.
void ExtentSearch::Bound(Cell& cell, bool isEnclosed) {
  if (continuity_ < 1) {
    BoundCreased(cell);
    return;
  }
  const double u = 0.5 * (cell.u0 + cell.u1), v = 0.5 * (cell.v0 + cell.v1);
  const double ru = std::max(cell.u1 - u, u - cell.u0), rv = std::max(cell.v1 - v, v - cell.v0);
  double middle[9];
  surface_.EvalJet(area_.i, area_.j, u, v, 1, middle);
  const double size = std::fabs(middle[0]) + std::fabs(middle[1]) + std::fabs(middle[2]);
  // All directions come first because Allowed compares their sizes.
  for (int k = 0; k < n_; ++k) AddInside(inner_[k], Along(k, middle));
  // Runs twice at most: the second round has closer values from Enclose and returns whatever it
  // finds.
  for (;; isEnclosed = true) {
    double vague = 0;
    for (int k = 0; k < n_; ++k) {
      const double value = Along(k, middle), a = Along(k, middle + 3), b = Along(k, middle + 6);
      const Range &uu = cell.uu[k], &uv = cell.uv[k], &vv = cell.vv[k];
      // The term in uv ties the two variables together. Taken at its largest size over the cell,
      // it leaves one parabola in u and one in v, which can be treated apart.
      const double twist = std::max(std::fabs(uv.low), std::fabs(uv.high));
      const double noise = 4e-15 * (size + std::fabs(a) * ru + std::fabs(b) * rv);
      // How far the surface rises over the middle along the direction (or against it) at most, and at least somewhere.
      const auto rise = [&](double way, double uuMost, double vvMost, double uuLeast, double vvLeast, double& least) {
        // For the most: the top with the largest second coefficients. With slope 1 along u, uu
        // from -1 to -0.5, ru = 2 and nothing along v, it is at x = 1, and the rise is at most
        // 0.5.
        const double x = GetTopOfParabola(way * a, uuMost, ru), y = GetTopOfParabola(way * b, vvMost, rv);
        // For the least: a point chosen with the smallest coefficients, where the surface must
        // rise at least this much. In the same example s = 0.5, and the rise there is 0.5 - 0.25 =
        // 0.25 or more.
        const double s = GetTopOfParabola(way * a, uuLeast, ru), t = GetTopOfParabola(way * b, vvLeast, rv);
        least = way * (a * s + b * t) + uuLeast * s * s + vvLeast * t * t - twist * std::fabs(s * t) - noise;
        return way * (a * x + b * y) + uuMost * x * x + vvMost * y * y + twist * ru * rv + noise;
      };
      double leastHigh, leastLow;
      const double high = rise(1, uu.high, vv.high, uu.low, vv.low, leastHigh);
      // The fall is the rise of the negated surface, whose second coefficients run from -uu.high
      // to -uu.low; hence the changed signs and the exchanged ends.
      const double low = rise(-1, -uu.low, -vv.low, -uu.high, -vv.high, leastLow);
      cell.bounds[k] = {std::max(value - low, cell.image[k].low), std::min(value + high, cell.image[k].high)};
      inner_[k] = {std::min(inner_[k].low, value - leastLow), std::max(inner_[k].high, value + leastHigh)};
      // How much of the width of the bounds comes from knowing the second coefficients only within
      // ranges, in units of the allowed excess. The tiny addend keeps a zero allowance from
      // dividing by zero.
      vague = std::max(vague,
                       (uu.Length() * ru * ru + uv.Length() * ru * rv + vv.Length() * rv * rv) / (Allowed(k) + 1e-300));
    }
    // New enclosures cost another evaluation over intervals. They are made only where inherited
    // ones blur the bounds by a quarter of the allowance or more and the cell does stick out.
    if (isEnclosed || vague < 0.25 || !Exceeds(cell)) return;
    Enclose(cell);
  }
}

void ExtentSearch::Run(VekMathInterval* extents) {
  for (int corner = 0; corner < 4; ++corner) {
    double point[3];
    surface_.EvalJet(area_.i, area_.j, corner & 1 ? area_.u1 : area_.u0, corner & 2 ? area_.v1 : area_.v0, 0, point);
    for (int k = 0; k < n_; ++k) {
      const double value = Along(k, point);
      if (corner == 0) inner_[k] = {value, value};
      AddInside(inner_[k], value);
    }
  }
  cells_[0].u0 = area_.u0, cells_[0].v0 = area_.v0, cells_[0].u1 = area_.u1, cells_[0].v1 = area_.v1;
  // Second coefficients stay unset for a creased patch, because BoundCreased does not read them.
  if (continuity_ >= 1) Enclose(cells_[0]);
  Bound(cells_[0], true);
  int count = 1;
  for (bool isSplitting = true; isSplitting;) {
    isSplitting = false;
    // A round visits only the cells that were there at its start. Their quarters wait for the next
    // one, by which time inner_ may have grown enough for them to fit.
    for (int cell = 0, end = count; cell < end && count + 3 <= kMaxCells; ++cell) {
      if (!Exceeds(cells_[cell])) continue;
      isSplitting = true;
      VekMathInterruption::Check();  // searches ask for many boxes
      Cell& whole = cells_[cell];
      const double u = 0.5 * (whole.u0 + whole.u1), v = 0.5 * (whole.v0 + whole.v1);
      // The copies take over the image and the second coefficients, which hold for any part of the
      // cell. They must be made before whole is cut down to its own quarter.
      for (int part = 1; part < 4; ++part) cells_[count + part - 1] = whole;
      cells_[count].u0 = u, cells_[count].v1 = v;
      cells_[count + 1].u1 = u, cells_[count + 1].v0 = v;
      cells_[count + 2].u0 = u, cells_[count + 2].v0 = v;
      whole.u1 = u, whole.v1 = v;
      Bound(whole, false);
      for (int part = 0; part < 3; ++part) Bound(cells_[count++], false);
    }
  }
  // The union of the bounds, not inner_, so that the result holds the surface also where the
  // splitting stopped early.
  for (int k = 0; k < n_; ++k) {
    Range all = cells_[0].bounds[k];
    for (int cell = 1; cell < count; ++cell)
      AddInside(all, cells_[cell].bounds[k].low), AddInside(all, cells_[cell].bounds[k].high);
    extents[k] = VekMathInterval(all.low, all.high);
  }
}

}  // namespace

void VekSurface::ComputeExtents(const VekSurPatchArea& area, int n, const VekMathVector* directions,
                                VekMathInterval* extents) const {
  // With 5 directions the last two are searched alone and the first three together. A lone
  // direction is measured against its own extent only.
  for (; n > kMaxDirections; --n) ComputeExtents(area, 1, directions + n - 1, extents + n - 1);
  // Between lines at which it bends sharply the surface is smooth.
  const std::span<const double> lines = GetInnerLines(1);
  const int continuity = lines.empty() ? GetContinuityInPatch(area.i, area.j) : 1;
  VekSurPatchArea part = area;
  // A line exactly at u0 or u1 cuts nothing off. An area from 0 to 10 with lines at 0, 3 and 7 is
  // searched as 0 to 3, 3 to 7 and 7 to 10; the lines must be increasing.
  for (auto line = std::upper_bound(lines.begin(), lines.end(), area.u0);; ++line) {
    const bool isLast = line == lines.end() || *line >= area.u1;
    part.u1 = isLast ? area.u1 : *line;
    VekMathInterval found[kMaxDirections];
    ExtentSearch(*this, part, n, directions, continuity).Run(found);
    for (int k = 0; k < n; ++k) extents[k] = part.u0 == area.u0 ? found[k] : Hull(extents[k], found[k]);
    if (isLast) return;
    part.u0 = part.u1;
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

// The extents over limits along three directions: of those patches that reach farthest out, then of the others, unless
// the hulls of them or of whole blocks show that they cannot add anything.
void UniteExtents(const VekSurface& surface, const VekSurLimits& limits, const VekMathVector* directions,
                  VekMathInterval* extents) {
  const VekSurParamReference* const reference = surface.GetParamReference();
  const VekSurPatchAxis* const axes[2] = {reference->GetAxisU(), reference->GetAxisV()};
  double low[2], high[2], lowest[2], highest[2], unused[4];
  int first[2], last[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  surface.GetMaxLimits().GetExtremities(lowest[0], lowest[1], highest[0], highest[1]);
  // Made anew with the surface's own reference, so that the patch numbers are those of its axes.
  VekSurLimits(low[0], low[1], high[0], high[1], reference)
      .GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first[0], first[1], last[0], last[1]);
  const auto isWanted = [&](const VekPatchBlock& block) {
    for (int k = 0; k < 2; ++k)
      if (block.GetLast(k) < first[k] || block.GetFirst(k) > last[k]) return false;
    return true;
  };
  // The part of a block within the limits; border patches go on outside.
  const auto getFrom = [&](const VekPatchBlock& block, int k) {
    return block.GetFirst(k) <= first[k] ? low[k] : axes[k]->GetLow(block.GetFirst(k));
  };
  const auto getTo = [&](const VekPatchBlock& block, int k) {
    return block.GetLast(k) >= last[k] ? high[k] : axes[k]->GetLow(block.GetLast(k) + 1);
  };
  bool isEmpty = true;
  // True only when the block provably adds nothing: some extent is known, the part ends within the
  // definition, and its hull is inside the extents along all three directions.
  const auto isInside = [&](const VekPatchBlock& block) {
    if (isEmpty) return false;
    for (int k = 0; k < 2; ++k)  // hulls end with the definition
      if (getFrom(block, k) < lowest[k] || getTo(block, k) > highest[k]) return false;
    VekMathInterval hull[3];
    if (block.IsSinglePatch())
      surface.GetHullExtents(block.GetFirst(0), block.GetFirst(1), block.GetFirst(0), block.GetFirst(1), 3, directions,
                             hull);
    else
      for (int k = 0; k < 3; ++k) hull[k] = block.GetExtent(directions[k]);
    for (int k = 0; k < 3; ++k)
      if (hull[k].GetMin() < extents[k].GetMin() || hull[k].GetMax() > extents[k].GetMax()) return false;
    return true;
  };
  const auto add = [&](const VekPatchBlock& patch) {
    if (isInside(patch)) return;
    VekMathInterval part[3];
    surface.ComputeExtents(VekSurPatchArea{patch.GetFirst(0), patch.GetFirst(1), getFrom(patch, 0), getFrom(patch, 1),
                                           getTo(patch, 0), getTo(patch, 1)},
                           3, directions, part);
    for (int k = 0; k < 3; ++k) extents[k] = isEmpty ? part[k] : Hull(extents[k], part[k]);
    isEmpty = false;
  };
  constexpr int kEnds = 6;
  const VekPatchBlock* outer[kEnds] = {};
  const auto isOuter = [&](const VekPatchBlock* patch) {
    return std::find(outer, outer + kEnds, patch) != outer + kEnds;
  };
  const VekPatchBlock& all = surface.GetBasicSurface()->GetPatchBlock();
  for (int end = 0; end < kEnds; ++end) {
    const auto getReach = [&](const VekPatchBlock& block) {
      // Ends 0 and 1 are the low and high end along the first direction, 2 and 3 along the second,
      // and so on. The minimum is negated so that a larger value reaches farther at both.
      const VekMathInterval extent = block.GetExtent(directions[end / 2]);
      return end % 2 ? extent.GetMax() : -extent.GetMin();
    };
    const VekPatchBlock* block = &all;
    // Follows the farther extent at each level. This may miss the patch that really reaches
    // farthest, which costs time but not correctness, since the others are examined below.
    while (!block->IsSinglePatch()) {
      const VekPatchBlock &a = block->GetHalf(0), &b = block->GetHalf(1);
      block = !isWanted(a) || (isWanted(b) && getReach(b) > getReach(a)) ? &b : &a;
    }
    if (!isOuter(block)) add(*block);
    outer[end] = block;
  }
  const VekPatchBlock* waiting[80] = {&all};  // a half of each block on the way to a patch
  for (int count = 1; count > 0;) {
    const VekPatchBlock& block = *waiting[--count];
    if (block.IsSinglePatch()) {
      if (!isOuter(&block)) add(block);
    } else if (!isInside(block)) {
      for (const int half : {1, 0})
        if (isWanted(block.GetHalf(half))) waiting[count++] = &block.GetHalf(half);
    }
  }
}

// The box over limits of a surface without a history. Results for a block of patches are kept with it, so that a call
// for other limits has to refine only at their borders.
class BoxSearch {
 public:
  BoxSearch(const VekSurface& surface, const VekSurLimits& limits);
  VekMathBox Run();

 private:
  using Measured = VekPatchBlock::Measured;
  bool IsBeside(const VekPatchBlock& block) const;
  bool IsCut(const VekPatchBlock& block) const;
  const VekPatchBlock& FindOuterPatch(int direction, bool isHigh) const;
  Measured Add(const VekPatchBlock& block);
  void AddCutPatch(const VekPatchBlock& patch);

  const VekSurface& surface_;
  const VekPatchBlock& all_;
  double low_[2], high_[2];
  int first_[2], last_[2];                        // patches
  bool isCut_[2][2];                              // the limits cut the first or last ones along u, v
  bool goesOut_[2][2];                            // or go on outside the surface
  std::vector<const VekPatchBlock*> cutPatches_;  // that were looked at before the others
  VekMathBox box_;
};

BoxSearch::BoxSearch(const VekSurface& surface, const VekSurLimits& limits)
    : surface_(surface), all_(surface.GetPatchBlock()) {
  const VekSurParamReference* const reference = surface.GetParamReference();
  const VekSurPatchAxis* const axes[2] = {reference->GetAxisU(), reference->GetAxisV()};
  double lowest[2], highest[2], unused[4];
  limits.GetExtremities(low_[0], low_[1], high_[0], high_[1]);
  surface.GetMaxLimits().GetExtremities(lowest[0], lowest[1], highest[0], highest[1]);
  VekSurLimits(low_[0], low_[1], high_[0], high_[1], reference)
      .GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first_[0], first_[1], last_[0], last_[1]);
  for (int k = 0; k < 2; ++k) {
    const auto getStart = [&](int i) {
      return !axes[k] || i == axes[k]->first ? lowest[k] : std::max(lowest[k], axes[k]->GetLow(i));
    };
    const auto getEnd = [&](int i) {
      return !axes[k] || i == axes[k]->GetLast() ? highest[k] : std::min(highest[k], axes[k]->GetLow(i + 1));
    };
    // Only limits that meet a patch border exactly leave the patch whole. With patches 0 to 1 and
    // 1 to 2, limits 0.5 to 2 cut the first and not the last. The second test catches limits that
    // begin at or past the far end of the patch.
    isCut_[k][0] = low_[k] != getStart(first_[k]) || !(low_[k] < getEnd(first_[k]));
    isCut_[k][1] = high_[k] != getEnd(last_[k]) || !(getStart(last_[k]) < high_[k]);
    goesOut_[k][0] = low_[k]<lowest[k], goesOut_[k][1] = high_[k]> highest[k];
  }
}

VekMathBox BoxSearch::Run() {
  // Once the outermost patches are known, most others cannot add anything.
  for (int k = 0; k < 3 && !all_.IsSinglePatch(); ++k)
    for (const bool isHigh : {false, true}) {
      const VekPatchBlock& patch = FindOuterPatch(k, isHigh);
      Add(patch);
      // The walk below meets these patches again, and their boxes are not kept; AddCutPatch passes
      // over those listed here.
      if (IsCut(patch)) cutPatches_.push_back(&patch);
    }
  Add(all_);
  return box_;
}

const VekPatchBlock& BoxSearch::FindOuterPatch(int direction, bool isHigh) const {
  const auto getReach = [&](const VekPatchBlock& block) {
    double ends[6];
    block.GetHull().GetLimits(ends);
    return isHigh ? ends[2 * direction + 1] : -ends[2 * direction];
  };
  const VekPatchBlock* block = &all_;
  while (!block->IsSinglePatch()) {
    const VekPatchBlock &a = block->GetHalf(0), &b = block->GetHalf(1);
    block = IsBeside(a) || (!IsBeside(b) && getReach(b) > getReach(a)) ? &b : &a;
  }
  return *block;
}

bool BoxSearch::IsBeside(const VekPatchBlock& block) const {
  for (int k = 0; k < 2; ++k)
    if (block.GetLast(k) < first_[k] || block.GetFirst(k) > last_[k]) return true;
  return false;
}

bool BoxSearch::IsCut(const VekPatchBlock& block) const {
  // A block that sticks out of the limits is cut, and so is one that has a cut border patch. Any
  // block holding a cut one is therefore cut as well, which Add relies on.
  for (int k = 0; k < 2; ++k)
    if (block.GetFirst(k) < first_[k] || block.GetLast(k) > last_[k] ||
        (isCut_[k][0] && block.GetFirst(k) == first_[k]) || (isCut_[k][1] && block.GetLast(k) == last_[k]))
      return true;
  return false;
}

// Grows box_ by the block and returns what was found: the box of the parts that were measured, and
// in others the hull of those left out because box_ already held them. Patches cut by the limits
// go into box_ but not into the result.
VekPatchBlock::Measured BoxSearch::Add(const VekPatchBlock& block) {
  if (IsBeside(block)) return {};
  const bool isCut = IsCut(block);
  if (isCut && block.IsSinglePatch()) {
    AddCutPatch(block);
    return {};
  }
  if (!isCut) {
    if (const Measured* const known = block.measured.Peek()) {
      box_.AddInside(known->box);
      // The kept box lacks the parts left out in an earlier search, which had a different box_. It
      // is enough if there are none or this box_ holds them too; otherwise the search goes on
      // below.
      if (known->others.IsEmpty() || box_.IsContaining(known->others)) return *known;
    }
    // Left out, with its hull handed up so that a later search can repeat the test against its own
    // box.
    if (!box_.IsEmpty() && !block.GetHull().IsEmpty() && box_.IsContaining(block.GetHull()))
      return {{}, block.GetHull()};
  }
  Measured sum;
  if (block.IsSinglePatch()) {
    surface_.GetPatchBox(block.GetFirst(0), block.GetFirst(1), sum.box);
    box_.AddInside(sum.box);
    return sum;
  }
  for (const int half : {0, 1}) {
    const Measured part = Add(block.GetHalf(half));
    sum.box.AddInside(part.box), sum.others.AddInside(part.others);
  }
  // Only sums of uncut blocks are kept. Those of cut ones lack the cut patches and depend on these
  // limits.
  if (!isCut) block.measured.Get([&] { return std::make_unique<Measured>(sum); });
  return sum;
}

void BoxSearch::AddCutPatch(const VekPatchBlock& patch) {
  if (std::find(cutPatches_.begin(), cutPatches_.end(), &patch) != cutPatches_.end()) return;
  const VekSurPatchAxis* const axes[2] = {surface_.GetParamReference()->GetAxisU(),
                                          surface_.GetParamReference()->GetAxisV()};
  const int at[2] = {patch.GetFirst(0), patch.GetFirst(1)};
  double from[2], to[2];
  bool goesOut = false;
  for (int k = 0; k < 2; ++k) {
    from[k] = at[k] == first_[k] ? low_[k] : axes[k]->GetLow(at[k]);
    to[k] = at[k] == last_[k] ? high_[k] : axes[k]->GetLow(at[k] + 1);
    // A patch whose part goes on beyond the surface must be searched, even if its hull is already
    // inside.
    goesOut = goesOut || (at[k] == first_[k] && goesOut_[k][0]) || (at[k] == last_[k] && goesOut_[k][1]);
  }
  // Hulls end with the surface.
  if (!goesOut && !box_.IsEmpty() && !patch.GetHull().IsEmpty() && box_.IsContaining(patch.GetHull())) return;
  box_.AddInside(ComputeBox(surface_, VekSurPatchArea{at[0], at[1], from[0], from[1], to[0], to[1]}));
}

}  // namespace

void VekSurface::GetBoundingBox(VekMathBox& box) const { GetBoundingBox(GetLimits(), box); }

VekMathBox VekSurface::GetBoundingBox(const VekSurLimits& limits) const {
  VekMathBox box;
  GetBoundingBox(limits, box);
  return box;
}

void VekSurface::GetBoundingBox(const VekSurLimits& limits, VekMathBox& box) const {
  if (limits.IsEmpty()) return box.SetEmpty();
  const auto compute = [&] { return BoxSearch(*GetBasicSurface(), limits).Run(); };
  // Only the current and the largest limits are remembered. A slot may be taken by other limits,
  // hence the comparison; if no slot matches, the box is computed and not kept.
  if (limits == GetLimits() || limits == GetMaxLimits())
    for (const auto& kept : GetCache().limitedBoxes) {
      const VekSurfaceCache::LimitedBox& known =
          kept.Get([&] { return std::make_unique<VekSurfaceCache::LimitedBox>(limits, compute()); });
      if (known.limits == limits) {
        box = known.box;
        return;
      }
    }
  box = compute();
}

void VekSurface::GetPatchBox(int i, int j, VekMathBox& box) const {
  const VekSurfaceCache& cache = GetCache();
  int a = i, b = j;
  const VekPublished<VekMathBox>& kept = cache.boxes[cache.Rank(a, b)];
  // Where Rank changes the indices, the slot is that of another patch and must not be read for
  // this one.
  if (const VekMathBox* const known = a == i && b == j ? kept.Peek() : nullptr) {
    box = *known;
    return;
  }
  const VekSurLimits limits = GetPatchLimits(i, j);
  if (limits.IsEmpty()) {
    box.SetEmpty();
    return;
  }
  box = kept.Get([&] {
    VekSurPatchArea area{i, j, 0, 0, 0, 0};
    limits.GetExtremities(area.u0, area.v0, area.u1, area.v1);
    return std::make_unique<VekMathBox>(ComputeBox(*this, area));
  });
}

void VekSurface::GetRoughBox(const VekSurLimits& limits, VekMathBox& box) const {
  constexpr int kFew = 4, kParts = 8;  // patches, and parts of the limits, along a side
  double low[2], high[2], lowest[2], highest[2], unused[4];
  int first[2], last[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  GetMaxLimits().GetExtremities(lowest[0], lowest[1], highest[0], highest[1]);
  VekSurLimits(low[0], low[1], high[0], high[1], GetParamReference())
      .GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first[0], first[1], last[0], last[1]);
  const int counts[2] = {last[0] - first[0] + 1, last[1] - first[1] + 1};
  bool isInside = true;  // hulls end with the definition
  for (int k = 0; k < 2; ++k) isInside = isInside && low[k] >= lowest[k] && high[k] <= highest[k];
  // Empty limits, limits that go beyond the definition and those over 16 patches or fewer take the
  // searched box instead of hulls.
  if (limits.IsEmpty() || !isInside || counts[0] * counts[1] <= kFew * kFew) return GetBoundingBox(limits, box);
  box.SetEmpty();
  const VekPatchBlock* waiting[80] = {&GetBasicSurface()->GetPatchBlock()};  // a half of each block on the way down
  for (int count = 1; count > 0;) {
    const VekPatchBlock& block = *waiting[--count];
    bool isBeside = false, isTaken = true;
    for (int k = 0; k < 2; ++k) {
      isBeside = isBeside || block.GetLast(k) < first[k] || block.GetFirst(k) > last[k];
      // A block is taken whole if, along both u and v, it lies within the limits or is short
      // against them. Over 40 patches that means 5 at most, which may stick out and widen the box;
      // under 8 patches the division gives 0, and the block must lie within.
      isTaken = isTaken && ((block.GetFirst(k) >= first[k] && block.GetLast(k) <= last[k]) ||
                            block.GetLast(k) - block.GetFirst(k) < counts[k] / kParts);
    }
    if (isBeside) continue;
    if (isTaken || block.IsSinglePatch())
      box.AddInside(block.GetHull());
    else
      waiting[count++] = &block.GetHalf(0), waiting[count++] = &block.GetHalf(1);
  }
}

const VekPatchBlock& VekSurface::GetPatchBlock() const {
  const VekSurfaceCache& cache = GetCache();
  return cache.all.Get([&] {
    const int first[2] = {cache.firstU, cache.firstV};
    const int last[2] = {cache.firstU + cache.nU - 1, cache.firstV + cache.nV - 1};
    return std::make_unique<VekPatchBlock>(*this, first, last);
  });
}

void VekSurface::GetInternalPatchBox(int i, int j, VekMathBox& box) const {
  VekSurLimits whole, clipped;
  GetInternalPatchLimits(i, j, whole);
  GetPatchLimits(i, j, clipped);
  // The kept box covers the clipped patch only, so a patch that was clipped is searched over its
  // whole range at each call.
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

void VekSurface::GetHullExtents(int i0, int j0, int i1, int j1, int n, const VekMathVector* directions,
                                VekMathInterval* extents) const {
  // Inverted, so that the first patch replaces both ends.
  for (int k = 0; k < n; ++k) extents[k] = VekMathInterval(HUGE_VAL, -HUGE_VAL);
  for (int i = i0; i <= i1; ++i)
    for (int j = j0; j <= j1; ++j) {
      const VekSurLimits limits = GetPatchLimits(i, j);
      if (limits.IsEmpty()) continue;
      double u0, v0, u1, v1, middle[3];
      limits.GetExtremities(u0, v0, u1, v1);
      VekMathInterval over[9];
      EvalJet(i, j, VekMathInterval(u0, u1), VekMathInterval(v0, v1), 1, over);
      EvalJet(i, j, 0.5 * (u0 + u1), 0.5 * (v0 + v1), 0, middle);
      // Steps from the middle to both ends: the slopes times these, added to the middle point,
      // hold the patch by the mean value theorem.
      const VekMathInterval du(-0.5 * (u1 - u0), 0.5 * (u1 - u0)), dv(-0.5 * (v1 - v0), 0.5 * (v1 - v0));
      const bool leaps = GetContinuityInPatch(i, j) < 0;
      for (int k = 0; k < n; ++k) {
        // By the images of the points, and by those of the slopes: the closer one of each end.
        const auto along = [&](const VekMathInterval* x) {
          return directions[k][0] * x[0] + directions[k][1] * x[1] + directions[k][2] * x[2];
        };
        const VekMathInterval points = along(over), slopes = along(over + 3) * du + along(over + 6) * dv;
        if (leaps) {
          extents[k] = Hull(extents[k], points);
          continue;
        }
        const double size = std::fabs(middle[0]) + std::fabs(middle[1]) + std::fabs(middle[2]);
        const VekMathInterval part =
            slopes + (directions[k] * VekMathVector(middle)) + VekMathInterval(-4e-15 * size, 4e-15 * size);
        // Points from 0 to 5 and a part from -1 to 4 give 0 to 4 for this patch.
        extents[k] =
            Hull(extents[k], {std::max(points.GetMin(), part.GetMin()), std::min(points.GetMax(), part.GetMax())});
      }
    }
}

int VekSurface::GetOrientedBox(const VekSurLimits& limits, VekMathOBB& box) const {
  // A result of 0 means that there is no box, and the argument is left as it was. The same happens
  // below when no two independent directions are found.
  if (limits.IsEmpty()) return 0;
  // Along the chords between opposite borders, or along the tangents where these chords vanish.
  VekSurParam ends[4], middle;
  ends[0].SetParam(0, 0.5, limits), ends[1].SetParam(1, 0.5, limits);
  ends[2].SetParam(0.5, 0, limits), ends[3].SetParam(0.5, 1, limits);
  middle.SetParam(0.5, 0.5, limits);
  for (VekSurParam* const param : {ends, ends + 1, ends + 2, ends + 3, &middle})
    CreateParam(param->GetParamU(), param->GetParamV(), *param);
  VekMathVector along = EvalPoint(ends[1]) - EvalPoint(ends[0]), across = EvalPoint(ends[3]) - EvalPoint(ends[2]);
  // On a closed surface, for instance, opposite borders can coincide, and the chord between them
  // is then zero.
  if (along.IsParallel(across, 0.01)) EvalFirstDeriv(middle, along, across);
  if (along.IsParallel(across, 0.01)) return 0;
  // The longer direction is kept as the first axis; the second follows from the cross products and
  // is in general only near the shorter one.
  if (across.SquareNorm() > along.SquareNorm()) std::swap(along, across);
  VekMathVector axes[3] = {along, {}, along ^ across};
  axes[0].Normalize();
  axes[2].Normalize();
  axes[1] = axes[2] ^ axes[0];
  VekMathInterval extents[3];
  UniteExtents(*this, limits, axes, extents);
  VekMathPoint center;
  double half[3];
  for (int k = 0; k < 3; ++k) {
    // Extents are dot products with the axes, so middles of 1, 2 and 3 put the centre at 1, 2 and
    // 3 along them.
    center += axes[k] * extents[k].Middle();
    // The axes are orthonormal to rounding only, and the centre is rounded too.
    half[k] = 0.5 * extents[k].Length() + 4e-15 * (std::fabs(extents[k].GetMin()) + std::fabs(extents[k].GetMax()));
  }
  box = VekMathOBB(center, axes, half);
  return 1;
}
