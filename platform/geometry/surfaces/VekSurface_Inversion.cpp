// From points of space back to parameters.

#include <algorithm>
#include <cmath>

#include "VekMathBox.h"
#include "VekSurface.h"
#include "VekSurfaceCache.h"
#include "VekSurfaceInversion.h"
#include "VekTolerance.h"

namespace {

struct Candidate {
  double squareDistance, u, v;
  int i, j;
};

struct Range {
  double low[2], high[2];
};

// The best parameter in the rectangle from a start: Gauss-Newton steps with the bounds as an active set. For points
// near the surface it converges quadratically.
void Descend(const VekSurface& surface, const VekMathPoint& point, const Range& range, Candidate& best) {
  double x[2] = {best.u, best.v};
  double damping = 0;
  for (int step = 0; step < 40; ++step) {
    double jet[9];
    surface.EvalJet(best.i, best.j, x[0], x[1], 1, jet);
    const VekMathVector gap = VekMathPoint(jet) - point, Su(jet + 3), Sv(jet + 6);
    const double square = gap.SquareNorm();
    if (step == 0 || square <= best.squareDistance) {
      best.squareDistance = square, best.u = x[0], best.v = x[1];
      damping = damping < 1e-9 ? 0 : damping / 16;
    } else {  // too far: back to the best place with shorter steps
      x[0] = best.u, x[1] = best.v;
      damping = std::max(1e-3, damping * 8);
      if (damping > 1e9) return;
      surface.EvalJet(best.i, best.j, x[0], x[1], 1, jet);
    }
    const VekMathVector offset = VekMathPoint(jet) - point, tu(jet + 3), tv(jet + 6);
    const double gradient[2] = {tu * offset, tv * offset};
    double a = tu * tu, b = tu * tv, c = tv * tv;
    const double trace = a + c;
    a += damping * a + 1e-30 * trace, c += damping * c + 1e-30 * trace;
    // A variable at a bound that the descent would cross is held there.
    const auto isHeld = [&](int k) {
      return (x[k] <= range.low[k] && gradient[k] > 0) || (x[k] >= range.high[k] && gradient[k] < 0);
    };
    double move[2] = {0, 0};
    const bool held[2] = {isHeld(0), isHeld(1)};
    if (held[0] && held[1]) return;
    const double determinant = a * c - b * b;
    if (held[0] || held[1] || determinant <= 1e-24 * a * c) {
      if (!held[0] && a > 0 && (held[1] || a >= c))
        move[0] = -gradient[0] / a;
      else if (!held[1] && c > 0)
        move[1] = -gradient[1] / c;
    } else {
      move[0] = (b * gradient[1] - c * gradient[0]) / determinant;
      move[1] = (b * gradient[0] - a * gradient[1]) / determinant;
    }
    bool isMoving = false;
    for (int k = 0; k < 2; ++k) {
      const double next = std::clamp(x[k] + move[k], range.low[k], range.high[k]);
      isMoving = isMoving || std::fabs(next - x[k]) > 2e-16 * (std::fabs(x[k]) + range.high[k] - range.low[k]);
      x[k] = next;
    }
    if (!isMoving) return;
  }
}

}  // namespace

int VekFinishInversion(const VekSurface& surface, const VekSurLimits& limits, VekSurParam& param) {
  double low[2], high[2], x[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  param.GetParams(x[0], x[1]);
  const double epsilon = surface.GetToleranceObject().Epsg();
  const double square = surface.GetToleranceObject().SquareResolution();
  const double squarePole = surface.GetToleranceObject().SquareEpsg();
  const auto at = [&](double u, double v) { return surface.EvalPoint(surface.CreateParam(u, v)); };
  int answer = 1;
  for (int across = 1; across >= 0; --across) {  // the direction in which the value may stand on a border
    const int along = 1 - across;
    const bool isLow = std::fabs(x[across] - low[across]) <= epsilon;
    if (!isLow && std::fabs(x[across] - high[across]) > epsilon) continue;
    const auto onBorder = [&](double border, double t) { return across == 1 ? at(t, border) : at(border, t); };
    const double border = isLow ? low[across] : high[across];
    // A border that is one point: a pole or an apex.
    const VekMathPoint start = onBorder(border, low[along]);
    if (high[along] > low[along] && start.SquareDistanceTo(onBorder(border, high[along])) <= squarePole &&
        start.SquareDistanceTo(onBorder(border, 0.5 * (low[along] + high[along]))) <= squarePole &&
        start.SquareDistanceTo(onBorder(border, low[along] + 0.3 * (high[along] - low[along]))) <= squarePole) {
      x[across] = border, x[along] = low[along];
      answer = 2;
      break;
    }
    // Two borders that coincide there: a seam, if the surface leaves it in between.
    const VekMathPoint one = onBorder(low[across], x[along]);
    if (high[across] > low[across] + epsilon && one.SquareDistanceTo(onBorder(high[across], x[along])) <= square &&
        one.SquareDistanceTo(onBorder(0.5 * (low[across] + high[across]), x[along])) > square) {
      x[across] = low[across];
      answer = 2;
    }
  }
  surface.CreateParam(x[0], x[1], param);
  return answer;
}

int VekSurface::InvertPoint(const VekMathPoint& point, VekSurParam& param) const {
  return InvertPoint(point, GetMaxLimits(), param);
}

int VekSurface::InvertPoint(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const {
  if (limits.IsEmpty()) return 0;
  return InvertGeneral(point, limits, param);
}

namespace {

// The search for a point through the patches: those whose box cannot hold it are passed over, whole blocks at a time.
class PatchSearch {
 public:
  PatchSearch(const VekSurface& surface, const VekSurfaceCache& cache, const VekMathPoint& point,
              const VekSurLimits& limits)
      : surface_(surface), cache_(cache), point_(point), resolution_(surface.GetToleranceObject().Resolution()) {
    limits.GetExtremities(all_.low[0], all_.low[1], all_.high[0], all_.high[1]);
    surface.GetMaxLimits().GetExtremities(max_.low[0], max_.low[1], max_.high[0], max_.high[1]);
    surface.GetLimits().GetExtremities(current_.low[0], current_.low[1], current_.high[0], current_.high[1]);
    double unused[4];
    limits.GetLocalExtremities(unused[0], unused[1], unused[2], unused[3], first_[0], first_[1], last_[0], last_[1]);
    best.squareDistance = resolution_ * resolution_;
  }

  // With so many starts along each side of a patch.
  void Run(int density) {
    constexpr int kBlock = VekSurfaceCache::kBlock;
    int end[2];
    for (int i = first_[0]; i <= last_[0]; i = end[0] + 1) {
      end[0] = std::min(last_[0], cache_.firstU + (i - cache_.firstU) / kBlock * kBlock + kBlock - 1);
      for (int j = first_[1]; j <= last_[1]; j = end[1] + 1) {
        end[1] = std::min(last_[1], cache_.firstV + (j - cache_.firstV) / kBlock * kBlock + kBlock - 1);
        if (!GoesOutside(GetRange(i, j, end[0], end[1])) && !GetBlockBox(i, j).IsContaining(point_, resolution_))
          continue;
        for (int a = i; a <= end[0]; ++a)
          for (int b = j; b <= end[1]; ++b) {
            const Range range = GetRange(a, b, a, b);
            if (!GoesOutside(range)) {
              VekMathBox box;
              surface_.GetPatchBox(a, b, box);
              if (!box.IsContaining(point_, resolution_)) continue;
            }
            SearchPatch(a, b, range, density);
          }
      }
    }
  }

  bool isFound = false;
  Candidate best{};

 private:
  // Of patches within the limits: those at the border go on up to the limits.
  Range GetRange(int i0, int j0, int i1, int j1) const {
    // Null where the only patch has no ends of its own.
    const VekSurPatchAxis* const u = surface_.GetParamReference()->GetAxisU();
    const VekSurPatchAxis* const v = surface_.GetParamReference()->GetAxisV();
    return {{i0 == first_[0] ? all_.low[0] : u->GetLow(i0), j0 == first_[1] ? all_.low[1] : v->GetLow(j0)},
            {i1 == last_[0] ? all_.high[0] : u->GetLow(i1 + 1), j1 == last_[1] ? all_.high[1] : v->GetLow(j1 + 1)}};
  }
  // Outside the definition the boxes say nothing.
  bool GoesOutside(const Range& range) const {
    return range.low[0] < max_.low[0] || range.low[1] < max_.low[1] || range.high[0] > max_.high[0] ||
           range.high[1] > max_.high[1];
  }
  const VekMathBox& GetBlockBox(int i, int j) const;
  void SearchPatch(int i, int j, const Range& range, int density);

  const VekSurface& surface_;
  const VekSurfaceCache& cache_;
  const VekMathPoint& point_;
  const double resolution_;
  Range all_, max_, current_;
  int first_[2], last_[2];
};

const VekMathBox& PatchSearch::GetBlockBox(int i, int j) const {
  constexpr int kBlock = VekSurfaceCache::kBlock;
  const int a = (i - cache_.firstU) / kBlock, b = (j - cache_.firstV) / kBlock;
  return cache_.blockBoxes[size_t(a * cache_.GetBlocksV() + b)].Get([&] {
    auto all = std::make_unique<VekMathBox>();
    for (int k = a * kBlock; k < std::min((a + 1) * kBlock, cache_.nU); ++k)
      for (int l = b * kBlock; l < std::min((b + 1) * kBlock, cache_.nV); ++l) {
        VekMathBox box;
        surface_.GetPatchBox(cache_.firstU + k, cache_.firstV + l, box);
        all->AddInside(box);
      }
    return all;
  });
}

void PatchSearch::SearchPatch(int i, int j, const Range& range, int density) {
  // Starts lie inside the current limits where these are but a small part of a patch without natural bounds.
  Range seeds = range;
  for (int k = 0; k < 2; ++k)
    if (range.high[k] - range.low[k] > 100 * (current_.high[k] - current_.low[k]) && current_.low[k] < range.high[k] &&
        current_.high[k] > range.low[k])
      seeds.low[k] = std::max(range.low[k], current_.low[k]), seeds.high[k] = std::min(range.high[k], current_.high[k]);
  constexpr int kStarts = 4;
  Candidate starts[kStarts + 1];
  int count = 0;
  for (int a = 0; a < density; ++a)
    for (int b = 0; b < density; ++b) {
      Candidate start{0, seeds.low[0] + (a + 0.5) / density * (seeds.high[0] - seeds.low[0]),
                      seeds.low[1] + (b + 0.5) / density * (seeds.high[1] - seeds.low[1]), i, j};
      double at[3];
      surface_.EvalJet(i, j, start.u, start.v, 0, at);
      start.squareDistance = point_.SquareDistanceTo(VekMathPoint(at));
      int place = count;
      while (place > 0 && starts[place - 1].squareDistance > start.squareDistance) --place;
      if (place >= kStarts) continue;
      std::copy_backward(starts + place, starts + count, starts + count + 1);
      starts[place] = start;
      count = std::min(count + 1, kStarts);
    }
  for (int k = 0; k < count; ++k) {
    Descend(surface_, point_, range, starts[k]);
    if (starts[k].squareDistance > resolution_ * resolution_) continue;
    if (!isFound || starts[k].squareDistance < best.squareDistance) best = starts[k];
    isFound = true;
    return;
  }
}

}  // namespace

int VekSurface::InvertGeneral(const VekMathPoint& point, const VekSurLimits& limits, VekSurParam& param) const {
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const VekSurLimits own(u0, v0, u1, v1, GetParamReference());
  PatchSearch search(*this, GetCache(), point, own);
  search.Run(4);
  if (!search.isFound) search.Run(12);
  if (!search.isFound) return 0;
  CreateParam(search.best.u, search.best.v, param);
  return VekFinishInversion(*this, own, param);
}
