/*
 * Compares the surface from both sides of each inner knot line and keeps the knots where a
 * derivative jumps by more than the tolerance. Run treats the two directions in turn, samples
 * along every knot line inside the limits and fills one list of breaks for each direction. The
 * getters only read these lists, so they have nothing to give before Run. The surface is held by
 * plain pointer and must still exist when Run is called.
 */
#include "VekSurContAnalysis.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekSurface.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

VekSurContAnalysis::VekSurContAnalysis(const VekSurface* surface, const VekSurLimits& limits)
    : surface_(surface), limits_(limits) {
  // Initialize and Run use the pointer without a further test, so null is refused here.
  if (!surface) VekGeometricObjectsInputError::Raise("A continuity analysis is given no surface");
}

void VekSurContAnalysis::Initialize() {
  breaks_[0].clear(), breaks_[1].clear();
  // The negated comparison replaces zero, negative and NaN tolerances alike; a positive one set by
  // the caller stays.
  if (!(tolerance_ > 0)) tolerance_ = surface_->GetToleranceObject().Resolution();
  initialized_ = 1;
}

int VekSurContAnalysis::Run() {
  if (!initialized_) Initialize();
  // A second Run skips Initialize, so the lists are cleared here as well, or breaks would pile up.
  breaks_[0].clear(), breaks_[1].clear();
  if (limits_.IsEmpty()) return 0;
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const VekSurParamReference* const reference = surface_->GetParamReference();
  const VekSurPatchAxis* const axes[2] = {reference->GetAxisU(), reference->GetAxisV()};
  const double epsilon = surface_->GetToleranceObject().Epsg();
  // At most five orders, 0 to 4, because the jet buffers and the array of jumps are sized for
  // that.
  const int orders = std::clamp(maxOrder_, 1, 5);
  for (int d = 0; d < 2; ++d) {
    if (!axes[d]) continue;
    const VekSurPatchAxis& own = *axes[d];
    for (int patch = own.first; patch < own.GetLast(); ++patch) {
      const size_t rank = size_t(patch - own.first);
      const double knot = own.ends[rank + 1];
      // Knots within epsilon of a border are left out: with knots at 0, 4 and 8 and limits from 0
      // to 8, only 4 is examined.
      if (knot <= low[d] + epsilon || knot >= high[d] - epsilon) continue;
      const double span = std::min(knot - own.ends[rank], own.ends[rank + 2] - knot);
      // The largest jump of each derivative along the knot line, as a length over the neighbouring patches.
      double jumps[5] = {};
      const VekSurPatchAxis* const across = axes[1 - d];
      // Without an axis across, the single patch 1 is both first and last, so the null pointer is
      // not used below.
      const int first = across ? across->Locate(low[1 - d]) : 1, last = across ? across->Locate(high[1 - d]) : 1;
      for (int other = first; other <= last; ++other) {
        const double from = other == first ? low[1 - d] : across->GetLow(other);
        const double to = other == last ? high[1 - d] : across->GetLow(other + 1);
        for (int k = 0; k <= 4; ++k) {
          const double t = from + 0.25 * k * (to - from);
          double jet[2][3 * VekJetSize(4)];
          // Both jets are taken at the same parameter values; only the patch number selects the
          // side of the knot.
          for (int side = 0; side < 2; ++side)
            surface_->EvalJet(d == 0 ? patch + side : other, d == 0 ? other : patch + side, d == 0 ? knot : t,
                              d == 0 ? t : knot, orders - 1, jet[side]);
          double scale = 1;
          for (int order = 0; order < orders; ++order) {
            // The factor is span to the power of the order times its factorial: a span of 4 gives
            // 1, 4, 32, 384.
            if (order > 0) scale *= span * order;
            const int c = 3 * (d == 0 ? VekJetIndex(order, 0) : VekJetIndex(0, order));
            const double jump =
                std::hypot(jet[1][c] - jet[0][c], jet[1][c + 1] - jet[0][c + 1], jet[1][c + 2] - jet[0][c + 2]);
            jumps[order] = std::max(jumps[order], jump * scale);
          }
        }
      }
      for (int order = 0; order < orders; ++order)
        if (jumps[order] > tolerance_) {
          // Only the lowest order that jumps is recorded, counted from 1, so a jump in the first
          // derivative is stored as 2. The division removes the span from the weighted jump but
          // keeps the factorial.
          breaks_[d].push_back({knot, jumps[order] / std::pow(span, order), order + 1});
          break;
        }
    }
  }
  return 0;
}

int VekSurContAnalysis::GetNumberOfDiscontinuities(VekIsoParameter alongIso) const {
  return static_cast<int>(breaks_[alongIso == VekIsoU ? 1 : 0].size());
}

void VekSurContAnalysis::GetDiscontinuity(VekIsoParameter alongIso, int i, double& value) const {
  int order;
  double jump;
  GetDiscontinuity(alongIso, i, order, value, jump);
}

void VekSurContAnalysis::GetDiscontinuity(VekIsoParameter alongIso, int i, int& order, double& value,
                                          double& jump) const {
  // Index 1 holds the v values, which are met when u is constant.
  const std::vector<Break>& breaks = breaks_[alongIso == VekIsoU ? 1 : 0];
  if (i < 0 || i >= static_cast<int>(breaks.size()))
    VekGeometricObjectsInputError::Raise("A discontinuity of this rank does not exist");
  order = breaks[size_t(i)].order, value = breaks[size_t(i)].value, jump = breaks[size_t(i)].jump;
}

VekSurContAnalysis* VekCreateSurContAnalysis(VekSoftwareConfiguration*, const VekSurface* surface,
                                             const VekSurLimits& limits) {
  return new VekSurContAnalysis(surface, limits);
}
