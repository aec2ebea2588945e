#include "VekFoldTest.h"

#include <algorithm>
#include <cmath>

#include "VekLeavesStart.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathVector.h"
#include "VekOffsetSurface.h"
#include "VekProcOffsetSurface.h"
#include "VekSurParamReference.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

// Returns the surface of which this one is an offset, and adds the distance.
const VekSurface* FindReference(const VekSurface* surface, double& distance) {
  for (;;) {
    if (surface->IsATypeOf(VekOffsetSurface::kType)) {
      const auto* const offset = static_cast<const VekOffsetSurface*>(surface);
      distance += offset->GetOffset(), surface = offset->GetReferenceSurface();
    } else if (surface->GetBasicSurface()->IsATypeOf(VekProcOffsetSurface::kType)) {
      const auto* const offset = static_cast<const VekProcOffsetSurface*>(surface->GetBasicSurface());
      distance += offset->GetOffset(), surface = offset->GetReferenceSurface();
    } else {
      return surface->GetBasicSurface();
    }
  }
}

}  // namespace

bool VekFoldTest::AreOffsets(const VekSurSurPair& pair) {
  double distances[2] = {};
  constexpr double kApart = 1.5;  // in resolutions: an offset may be an approximation
  return FindReference(pair.surface[0], distances[0]) == FindReference(pair.surface[1], distances[1]) &&
         std::fabs(distances[0] - distances[1]) > kApart * pair.resolution;
}

VekFoldTest::VekFoldTest(const VekSurSurPair& pair)
    : pair_(pair), surface_(pair.surface[0]), areOffsets_(AreOffsets(pair)) {
  for (int d = 0; d < 2; ++d) {
    low_[d] = std::min(pair.domain.GetMin(d), pair.domain.GetMin(2 + d));
    high_[d] = std::max(pair.domain.GetMax(d), pair.domain.GetMax(2 + d));
  }
  const VekSurfaceFeatures features(*surface_,
                                    VekSurLimits(low_[0], low_[1], high_[0], high_[1], surface_->GetParamReference()));
  for (int d = 0; d < 2; ++d) {
    for (const bool isHigh : {false, true}) isPole_[d][isHigh] = features.IsPole(d, isHigh);
    isClosed_[d] = features.IsClosed(d) && !isPole_[d][0];
  }
  double distance = 0;
  const VekSurface& reference = *FindReference(surface_, distance);
  const VekSurfaceFeatures under(reference,
                                 VekSurLimits(low_[0], low_[1], high_[0], high_[1], reference.GetParamReference()));
  for (int d = 0; d < 2; ++d) referenceSpeed_[d] = under.GetSpeed(d);
  for (const VekCrease& gap : features.FindGaps()) gaps_[gap.k].push_back(gap.value);
  for (std::vector<double>& gaps : gaps_) std::sort(gaps.begin(), gaps.end());
}

double VekFoldTest::GetWay(int d, double from, double to) const {
  const double way = to - from, width = high_[d] - low_[d];
  return isClosed_[d] && std::fabs(way) > 0.5 * width ? way - std::copysign(width, way) : way;
}

VekFoldTest::Verdict VekFoldTest::Compare(const Part& a, const Part& b) const {
  const bool isSmall = std::max(a.size, b.size) < kClosest * pair_.resolution;
  double low[2], high[2];
  bool isNear = true;
  for (int d = 0; d < 2; ++d) {
    const double widths = a.h[d] + b.h[d], way = GetWay(d, a.c[d], b.c[d]);
    low[d] = std::min(a.c[d] - a.h[d], a.c[d] + way - b.h[d]);
    high[d] = std::max(a.c[d] + a.h[d], a.c[d] + way + b.h[d]);
    for (const bool isHigh : {false, true}) {
      const double pole = isHigh ? high_[d] : low_[d];
      if (isSmall && isPole_[d][isHigh] && std::fabs(a.c[d] - pole) <= 2 * a.h[d] + b.h[d] &&
          std::fabs(b.c[d] - pole) <= 2 * b.h[d] + a.h[d])
        return kClose;
    }
    // Parts farther from each other than this are separated by their boxes.
    constexpr double kFar = 4;
    isNear &= std::fabs(way) <= kFar * widths;
  }
  if (!isNear) return kSeparate;
  if (isSmall) return kClose;
  return IsFlat(low, high) ? kFlat : kNear;
}

// The difference of two places is a mean of the derivatives between them times their way in the parameter plane. It is
// not null when all derivatives, seen in the tangent plane of the middle one, differ little from it.
bool VekFoldTest::IsFlat(const double low[2], const double high[2]) const {
  VekMathInterruption::Check();
  struct Piece {
    int patch;
    VekMathInterval range;
  };
  std::vector<Piece> pieces[2];
  for (int d = 0; d < 2; ++d) {
    const double width = high_[d] - low_[d];
    if (high[d] - low[d] > width) return false;
    for (const double shift : {0., width, -width}) {
      const double from = std::max(low[d] + shift, low_[d]), to = std::min(high[d] + shift, high_[d]);
      if (from > to || (shift != 0 && (!isClosed_[d] || from == to))) continue;
      const auto gap = std::upper_bound(gaps_[d].begin(), gaps_[d].end(), from);
      if (gap != gaps_[d].end() && *gap < to) return false;
      const VekSurPatchAxis* const axis =
          d == 0 ? surface_->GetParamReference()->GetAxisU() : surface_->GetParamReference()->GetAxisV();
      if (!axis || axis->GetCount() == 1) {
        pieces[d].push_back({axis ? axis->first : 1, {from, to}});
        continue;
      }
      // One more at the lower end: a place between two patches belongs to both.
      const int last = axis->Locate(to);
      for (int patch = std::max(axis->first, axis->Locate(from) - 1); patch <= last; ++patch) {
        const size_t i = static_cast<size_t>(patch - axis->first);
        // The outermost patches continue beyond their ends.
        const double start = patch == axis->first ? from : axis->ends[i];
        const double end = patch == axis->GetLast() ? to : axis->ends[i + 1];
        if (std::max(from, start) < std::min(to, end) || (from == to && start <= from && from <= end))
          pieces[d].push_back({patch, {std::max(from, start), std::min(to, end)}});
      }
    }
  }
  // Larger parts are halved at once.
  constexpr size_t kMostPieces = 36;
  if (pieces[0].size() * pieces[1].size() > kMostPieces) return false;
  struct Derivatives {
    VekMathInterval of[6];  // in u, then in v
  };
  std::vector<Derivatives> all;
  VekMathInterval bounds[6];
  for (const Piece& u : pieces[0])
    for (const Piece& v : pieces[1]) {
      VekMathInterval jet[9];
      surface_->EvalJet(u.patch, v.patch, u.range, v.range, 1, jet);
      all.emplace_back();
      // Positive factors change nothing: beside a sharp corner, arcs of different speed must count alike.
      double lengths[2];
      for (int d = 0; d < 2; ++d) {
        const VekMathInterval* const of = jet + 3 + 3 * d;
        lengths[d] = std::hypot(of[0].Middle(), of[1].Middle(), of[2].Middle());
        if (!(lengths[d] > 0)) return false;
      }
      for (int k = 0; k < 6; ++k) {
        VekMathInterval& bound = bounds[k];
        const VekMathInterval& raw = jet[3 + k];
        const double length = lengths[k / 3];
        const VekMathInterval& image = all.back().of[k] = VekMathInterval(raw.GetMin() / length, raw.GetMax() / length);
        bound = all.size() == 1 ? image
                                : VekMathInterval(std::min(bound.GetMin(), image.GetMin()),
                                                  std::max(bound.GetMax(), image.GetMax()));
      }
    }
  const VekMathVector a(bounds[0].Middle(), bounds[1].Middle(), bounds[2].Middle());
  const VekMathVector b(bounds[3].Middle(), bounds[4].Middle(), bounds[5].Middle());
  const double aa = a * a, ab = a * b, bb = b * b, determinant = aa * bb - ab * ab;
  if (!(determinant > 1e-12 * aa * bb)) return false;
  const double lengths[2] = {std::sqrt(aa), std::sqrt(bb)};
  // The rows of the inverse of (a, b), for steps as long as their images.
  const VekMathVector rows[2] = {(a * bb - b * ab) * (lengths[0] / determinant),
                                 (b * aa - a * ab) * (lengths[1] / determinant)};
  // A mean differs no more than the piece that differs most: at a sharp crease much less than the box of all of them.
  double largest = 0;
  for (const Derivatives& piece : all)
    for (int i = 0; i < 2; ++i) {
      double error = 0;
      for (int d = 0; d < 2; ++d) {
        double along = 0, reach = 0;
        for (int k = 0; k < 3; ++k) {
          const VekMathInterval& bound = piece.of[3 * d + k];
          along += rows[i][k] * bound.Middle(), reach += std::fabs(rows[i][k]) * 0.5 * bound.Length();
        }
        error += std::fabs(along / lengths[d] - (i == d)) + reach / lengths[d];
      }
      if (!(error < 0.99)) return false;
      largest = std::max(largest, error);
    }
  if (!areOffsets_) return true;
  // All ways between two places must rise less than 45 degrees over the tangent plane, and so do all tangents. Then
  // none of these ways is a normal.
  const VekMathVector normal = (a ^ b) / std::sqrt(determinant);
  double rise = 0;
  for (int k = 0; k < 3; ++k)
    rise += std::fabs(normal[k]) * 0.5 * (bounds[k].Length() / lengths[0] + bounds[3 + k].Length() / lengths[1]);
  constexpr double kSteepest = 0.9;
  return rise < kSteepest * (1 - largest) * std::sqrt(determinant / (aa * bb));
}

bool VekFoldTest::IsWayShort(const double* x, double length) const {
  const double way[2] = {GetWay(0, x[0], x[2]), GetWay(1, x[1], x[3])};
  return !VekLeavesStart(length * pair_.resolution, [&](double share) {
    double y[2];
    for (int d = 0; d < 2; ++d) {
      y[d] = x[d] + way[d] * share;
      if (isClosed_[d] && y[d] < low_[d]) y[d] += high_[d] - low_[d];
      if (isClosed_[d] && y[d] > high_[d]) y[d] -= high_[d] - low_[d];
    }
    return pair_.EvalPoint(0, y);
  });
}
