// Feet on both sides of a valley end at places of their own: what joins them.

#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>
#include <utility>

#include "VekFindPeak.h"
#include "VekLayDownPath.h"
#include "VekMultiSurface.h"
#include "VekSpreadOverArcs.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"

// In a valley, feet on both sides end at places of their own. A straight line of the parameters joins them where they
// lie on one surface, a piece of the border between two surfaces.
void VekLayDownPath::Bridge(bool mayBend) {
  // With a direction set nothing is joined here. Otherwise pairs of neighbouring stretches are
  // tried in turn with a straight line on one cell, a line along a border, and longer ways over
  // borders or cells. Accepted pieces go to the end of stretches_.
  if (direction_) return;  // there a curve leaps indeed
  MeasureLengths();
  // The count is fixed before the loop, so bridges appended below do not become the first side of
  // a gap themselves.
  const size_t count = stretches_.size();
  using End = std::tuple<int, int, double, double, double>;
  // The key holds the cell, the place on the curve and both parameters of an end. It is compared
  // exactly, so it catches branches that share an end, not ends that merely lie close together.
  const auto getEnd = [](const VekLaidStretch& one, int end) {
    return End(one.iu, one.iv, one.w[end], one.uv[end][0], one.uv[end][1]);
  };
  std::set<std::pair<End, End>> bridged;  // many branches may begin or end at one place
  for (size_t i = 0; i < count; ++i) {
    std::optional<Place> end;  // of this stretch: it has many neighbours
    for (const size_t j : FindNeighbours(i)) {
      // Ends that already meet need no bridge. Two feet of one place of the curve, both within
      // reach of it, cannot be farther apart than twice that reach, so wider gaps are dropped
      // before the costly search.
      const double gap = stretches_[i].ends[1].DistanceTo(stretches_[j].ends[0]);
      // The entry into the set must stay the last test: it has an effect, and a pair that fails an
      // earlier test must not be marked as bridged.
      if (i == j || gap <= kMeet * resolution_ || gap > 2 * reach_.onSurfaces ||
          !IsNextInOrder(stretches_[i], stretches_[j]) ||
          !bridged.emplace(getEnd(stretches_[i], 1), getEnd(stretches_[j], 0)).second)
        continue;
      const VekLaidStretch a = stretches_[i], b = stretches_[j];  // the list grows
      bool isBridged = false;
      // The straight line comes first and needs both stretches on one cell. The way along the
      // border is tried only if that one failed or lay too far from the curve.
      for (const bool isAlongBorder : {false, true}) {
        if (isBridged || (!isAlongBorder && (a.iu != b.iu || a.iv != b.iv))) continue;
        if (isAlongBorder && !end) end = LocateEnd(a);
        const std::optional<VekLaidStretch> bridge = MakeBridge(a, b, isAlongBorder ? &*end : nullptr);
        isBridged = bridge && bridge->distance <= reach_.onSurfaces;
        if (isBridged) stretches_.push_back(*bridge);
        // The bent way is offered beside the straight one, whether or not that was near enough, so
        // a straight line out of reach can still be replaced.
        if (mayBend && bridge && !isAlongBorder) BridgeAside(*bridge);
      }
      // The straight way over the cells does not turn back, as the one to the nearest place of the border may.
      if (!isBridged && mayBend && (a.iu != b.iu || a.iv != b.iv)) BridgeOverCells(a, b);
      if (!isBridged) BridgeOverBorder(a, b);
    }
  }
}

std::vector<VekLaidStretch> VekLayDownPath::FindParts(const VekLaidStretch* before, bool goesOn, bool isFollowed) {
  // This place is set for the search of the curves alone and cleared right after it, so that it
  // cannot leak into a later call.
  if (!direction_ && isFollowed) nearestEnd_ = Locate(limits_.GetHighParam(), nullptr).point;
  std::vector<VekLaidStretch> way = FindCurves(HUGE_VAL, true, before ? &before->ends[1] : nullptr);
  nearestEnd_.reset();
  if (before && goesOn && !way.empty() && !direction_) LeadFrom(*before, way);
  return way;
}

// Puts a piece in front of the way that leads from the end of the previous curve's last stretch to
// the first foot of this one. It tries the same order as Bridge: straight, along the border, then
// over it.
void VekLayDownPath::LeadFrom(const VekLaidStretch& before, std::vector<VekLaidStretch>& way) {
  const double gap = before.ends[1].DistanceTo(way.front().ends[0]);
  if (gap <= kMeet * resolution_ || gap > 2 * reach_.onSurfaces || GetMissing(limits_.GetLowParam(), way.front().w[0]))
    return;
  VekLaidStretch from = before;
  // The parameters of `before` belong to the previous curve. Both become the start of this one,
  // since the helpers measure from w[1]; the lead thus uses up nothing of the curve.
  from.w[0] = from.w[1] = limits_.GetLowParam();
  // BridgeOverBorder returns nothing and appends to stretches_. Remembering the old size tells
  // which pieces it added; there may be none, and then the way stays as it is.
  const size_t known = stretches_.size();
  for (const bool isAlongBorder : {false, true}) {
    if (!isAlongBorder && (from.iu != way.front().iu || from.iv != way.front().iv)) continue;
    const Place end = isAlongBorder ? LocateEnd(from) : Place();
    const std::optional<VekLaidStretch> bridge = MakeBridge(from, way.front(), isAlongBorder ? &end : nullptr);
    if (bridge && bridge->distance <= reach_.onSurfaces) {
      way.insert(way.begin(), *bridge);
      return;
    }
  }
  BridgeOverBorder(from, way.front());
  way.insert(way.begin(), stretches_.begin() + static_cast<std::ptrdiff_t>(known), stretches_.end());
}

// Down one side of a valley to the border or seam at its bottom, and up the other side.
void VekLayDownPath::BridgeOverBorder(const VekLaidStretch& a, const VekLaidStretch& b) {
  const double gap = a.ends[1].DistanceTo(b.ends[0]);
  // Feet on the borders are sought near the middle of the gap, since the bottom of the valley is
  // expected between both ends.
  const VekMathPoint middle = a.ends[1] + 0.5 * (b.ends[0] - a.ends[1]);
  struct Foot {
    double uv[2];
    VekMathPoint point;
  };
  const auto getFeet = [&](const VekLaidStretch& stretch, const double* from) {  // on the borders near by
    std::vector<Foot> feet;
    VekSurLimits part;
    const VekSurface* const surface = surfaces_->GetSurface(stretch.iu, stretch.iv, part);
    double bounds[4];
    part.GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
    VekMathVector along[2];
    surface->EvalFirstDeriv(surface->CreateParam(from[0], from[1]), along[0], along[1]);
    // Sides 0 to 3 are low u, low v, high u and high v, in the order of `bounds`. For side 3, k is
    // 1 and running is 0: v stays at bounds[3] while u runs between bounds[0] and bounds[2].
    for (int side = 0; side < 4; ++side) {
      const int k = side % 2, running = 1 - k;
      // Turns a length into a step of the running parameter. With a speed of 2 and a gap of 3 it
      // is about 6 to either side. Where the speed is 0 the range shrinks to the parameter of the
      // end itself, which avoids a division by zero.
      const double speed = along[running].Norm(), reach = speed > 0 ? 4 * (gap + resolution_) / speed : 0;
      const auto eval = [&](double x) {
        return surface->EvalPoint(surface->CreateParam(k ? x : bounds[side], k ? bounds[side] : x));
      };
      // The distance is negated because the search looks for a maximum, and the nearest place is
      // wanted.
      const double x = VekFindPeak([&](double at) { return -eval(at).DistanceTo(middle); },
                                   std::max(bounds[running], from[running] - reach),
                                   std::min(bounds[2 + running], from[running] + reach));
      if (const VekMathPoint point = eval(x); point.DistanceTo(middle) <= 2 * reach_.onSurfaces)
        feet.push_back({{k ? x : bounds[side], k ? bounds[side] : x}, point});
    }
    return feet;
  };
  const std::vector<Foot> after = getFeet(b, b.uv[0]);
  for (const Foot& foot : getFeet(a, a.uv[1]))
    for (const Foot& other : after) {
      // Both feet must be one place in space, though their parameters differ. That holds for a
      // border between two cells as well as for a seam, where a and b may lie on the same cell.
      if (foot.point.DistanceTo(other.point) > kAbut * resolution_) continue;
      VekLaidStretch down{.iu = a.iu, .iv = a.iv}, up{.iu = b.iu, .iv = b.iv};
      std::copy_n(a.uv[1], 2, down.uv[0]), std::copy_n(foot.uv, 2, down.uv[1]);
      std::copy_n(other.uv, 2, up.uv[0]), std::copy_n(b.uv[0], 2, up.uv[1]);
      down.ends[0] = a.ends[1], down.ends[1] = foot.point, up.ends[0] = other.point, up.ends[1] = b.ends[0];
      // The curve stands still at a.w[1] while the way goes down and up, so both pieces are
      // measured from that one point.
      for (VekLaidStretch* piece : {&down, &up}) {
        piece->w[0] = piece->w[1] = a.w[1];
        MeasureLine(*piece, a.w[1], a.w[1]);
      }
      if (std::max(down.distance, up.distance) > reach_.onSurfaces) continue;
      down.isBridge = up.isBridge = true;
      stretches_.push_back(down), stretches_.push_back(up);
      // The first pair that fits ends the search, so the order of the sides decides between
      // several.
      return;
    }
  if (a.iu != b.iu || a.iv != b.iv) BridgeOverCells(a, b);
}

// Where the nearest place leaps over cells: a straight line of the parameters of the grid, one piece for each cell.
void VekLayDownPath::BridgeOverCells(const VekLaidStretch& a, const VekLaidStretch& b) {
  // In the parameters of the whole grid both ends can be joined by one line, though they lie on
  // different cells.
  double from[2], to[2];
  surfaces_->ConvertLocalToGlobal(a.iu, a.iv, a.uv[1][0], a.uv[1][1], from[0], from[1]);
  surfaces_->ConvertLocalToGlobal(b.iu, b.iv, b.uv[0][0], b.uv[0][1], to[0], to[1]);
  std::vector<double> cuts = {0, 1};
  // Finds the share of the line at which it crosses the low limit of a cell in direction k. From
  // 0.5 to 2.5 with limits at 1 and 2 the shares are 0.25 and 0.75, which gives three pieces.
  // Shares outside 0 to 1, or from a line that does not move in k, fail the test and are dropped.
  const auto cut = [&](int k, int cell) {
    double limits[4];
    surfaces_->GetInternalGlobalLimits(k ? 0 : cell, k ? cell : 0, limits[0], limits[1], limits[2], limits[3]);
    const double share = (limits[k] - from[k]) / (to[k] - from[k]);
    if (share > 0 && share < 1) cuts.push_back(share);
  };
  for (int i = std::min(a.iu, b.iu) + 1; i <= std::max(a.iu, b.iu); ++i) cut(0, i);
  for (int i = std::min(a.iv, b.iv) + 1; i <= std::max(a.iv, b.iv); ++i) cut(1, i);
  std::sort(cuts.begin(), cuts.end());
  std::vector<VekLaidStretch> pieces;
  for (size_t i = 1; i < cuts.size(); ++i) {
    VekLaidStretch piece{.w = {a.w[1], a.w[1]}, .isBridge = true};
    // The middle of a piece decides its cell, because its ends lie on borders that two cells
    // share.
    const double middle = 0.5 * (cuts[i - 1] + cuts[i]);
    double at[2], local[2];
    for (const int k : {0, 1}) at[k] = std::lerp(from[k], to[k], middle);
    surfaces_->ConvertGlobalToLocal(at[0], at[1], local[0], local[1], piece.iu, piece.iv);
    VekSurLimits part;
    const VekSurface* const surface = surfaces_->GetSurface(piece.iu, piece.iv, part);
    double bounds[4];
    part.GetExtremities(bounds[0], bounds[1], bounds[2], bounds[3]);
    // The ends are found by stepping from the local middle by differences of the grid's
    // parameters. Clamping keeps rounding from pushing them out of the cell.
    for (const size_t end : {0, 1}) {
      for (const int k : {0, 1})
        piece.uv[end][k] =
            std::clamp(local[k] + (cuts[i - 1 + end] - middle) * (to[k] - from[k]), bounds[k], bounds[2 + k]);
      piece.ends[end] = surface->EvalPoint(surface->CreateParam(piece.uv[end][0], piece.uv[end][1]));
    }
    // A line through a corner of the grid gives two equal cuts and so a piece without length.
    if (piece.ends[0].DistanceTo(piece.ends[1]) <= kAbut * resolution_) continue;
    // For the measuring, the curve between both stretches is shared out like the line, although
    // the piece itself keeps a.w[1] at both ends.
    MeasureLine(piece, std::lerp(a.w[1], b.w[0], cuts[i - 1]), std::lerp(a.w[1], b.w[0], cuts[i]));
    // One piece too far away spoils the whole way. Hence they are collected first and added
    // together at the end.
    if (piece.distance > reach_.onSurfaces) return;
    pieces.push_back(piece);
  }
  stretches_.insert(stretches_.end(), pieces.begin(), pieces.end());
}

// Where a straight bridge leads through a pit, two lines that meet beside it may stay nearer to the curve.
void VekLayDownPath::BridgeAside(const VekLaidStretch& straight) {
  constexpr int kPlaces = 8, kSamples = 8;  // on either side; on each line
  VekSurLimits part;
  const VekSurface* const surface = surfaces_->GetSurface(straight.iu, straight.iv, part);
  double limits[4], middle[2], along[2];
  part.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  for (const int k : {0, 1}) {
    middle[k] = 0.5 * (straight.uv[0][k] + straight.uv[1][k]);
    along[k] = straight.uv[1][k] - straight.uv[0][k];
  }
  VekMathVector tangents[2];
  surface->EvalFirstDeriv(surface->CreateParam(middle[0], middle[1]), tangents[0], tangents[1]);
  const double speeds[2] = {tangents[0].Norm(), tangents[1].Norm()};
  if (!(speeds[0] > 0 && speeds[1] > 0)) return;
  // Turns the straight line by a right angle and keeps its length in space, as far as the u and v
  // tangents are perpendicular. With speeds 2 and 1 and a line of (3, 0), this is (0, 6): both are
  // 6 long.
  const double across[2] = {-along[1] * speeds[1] / speeds[0], along[0] * speeds[0] / speeds[1]};
  const VekMathPoint from = EvalCurve(straight.w[1]);
  // A bend must beat the straight line by this margin, or it is not worth having. A share of 0
  // stands for no bend found, which is why the middle itself is skipped below.
  double least = straight.distance / kHardlyFarther - resolution_, best = 0;
  for (int i = -kPlaces; i <= kPlaces; ++i) {
    const double share = i / double{kPlaces};
    const double aside[2] = {middle[0] + share * across[0], middle[1] + share * across[1]};
    const auto isWithin = [&](int k) { return aside[k] >= limits[k] && aside[k] <= limits[2 + k]; };
    if (i == 0 || !isWithin(0) || !isWithin(1)) continue;
    double most = 0;
    // Runs from near the first end (j = 1, 7/8 of the way out) through the bend (j = 8) to near
    // the second end (j = 15). The ends are left out, being common to all bends. It stops as soon
    // as this bend cannot win.
    for (int j = 1; j < 2 * kSamples && most < least; ++j) {
      const double* const end = straight.uv[j > kSamples];
      const double at = std::abs(j - kSamples) / double{kSamples};
      const VekSurParam place = surface->CreateParam(std::lerp(aside[0], end[0], at), std::lerp(aside[1], end[1], at));
      most = std::max(most, surface->EvalPoint(place).DistanceTo(from));
    }
    if (most < least) least = most, best = share;
  }
  if (best == 0) return;
  VekLaidStretch lines[2] = {straight, straight};
  for (const int k : {0, 1}) lines[0].uv[1][k] = lines[1].uv[0][k] = middle[k] + best * across[k];
  lines[0].ends[1] = lines[1].ends[0] = surface->EvalPoint(surface->CreateParam(lines[0].uv[1][0], lines[0].uv[1][1]));
  for (VekLaidStretch& line : lines) {
    // The copies carry the distance of the straight line, and MeasureLine can only raise a
    // distance, so it has to start from 0.
    line.distance = 0;
    MeasureLine(line, straight.w[1], straight.w[1]);
    // The samples above were coarse. If the finer measure puts either line out of reach, neither
    // is added.
    if (line.distance > reach_.onSurfaces) return;
  }
  stretches_.insert(stretches_.end(), lines, lines + 2);
}

VekLayDownPath::Place VekLayDownPath::LocateEnd(const VekLaidStretch& stretch) {
  Place end;
  end.iu = stretch.iu, end.iv = stretch.iv;
  std::copy_n(stretch.uv[1], 2, end.uv);
  return nearest_.Find(stretch.ends[1], &end);
}

// `along`: the end of the first stretch, to go along a border between two surfaces, or along a seam. Null: straight.
std::optional<VekLaidStretch> VekLayDownPath::MakeBridge(const VekLaidStretch& a, const VekLaidStretch& b,
                                                         const Place* along) {
  VekLaidStretch bridge{.iu = a.iu, .iv = a.iv};
  std::copy_n(a.uv[1], 2, bridge.uv[0]), std::copy_n(b.uv[0], 2, bridge.uv[1]);
  if (along) {
    // An end inside its cell has no border to follow, and a negative result below means that both
    // places share no line to run along.
    if (along->IsInside()) return std::nullopt;
    const Place to = nearest_.Find(b.ends[0], along);
    if (along->GetRunningOnLineTo(to) < 0) return std::nullopt;
    // The bridge moves to the cell and parameters of the border place, which need not be those of
    // `a`.
    bridge.iu = along->iu, bridge.iv = along->iv;
    std::copy_n(along->uv, 2, bridge.uv[0]), std::copy_n(to.uv, 2, bridge.uv[1]);
  }
  // Keeps w[0] from exceeding w[1]. If a ends at 5 and b begins at 4.8, the bridge covers 4.8 to 5
  // but is measured backwards from 5. If b begins later, the bridge rests at the end of a.
  bridge.w[0] = std::min(b.w[0], a.w[1]), bridge.w[1] = a.w[1];
  bridge.ends[0] = a.ends[1], bridge.ends[1] = b.ends[0];
  bridge.isBridge = true;
  MeasureLine(bridge, a.w[1], b.w[0]);
  return bridge;
}

// The largest distance of a straight line of the parameters from the curve, which may run against it.
void VekLayDownPath::MeasureLine(VekLaidStretch& stretch, double from, double to) const {
  VekSurLimits unused;
  const VekSurface* const surface = surfaces_->GetSurface(stretch.iu, stretch.iv, unused);
  const auto measure = [&](double share) {
    const VekMathPoint point = surface->EvalPoint(surface->CreateParam(
        std::lerp(stretch.uv[0][0], stretch.uv[1][0], share), std::lerp(stretch.uv[0][1], stretch.uv[1][1], share)));
    return point.DistanceTo(EvalCurve(std::lerp(from, to, share)));
  };
  constexpr int kSamples = 16;
  // Shares follow the arcs of the curve where it moves, also backwards: from 5 to 3, w = 4 gives
  // 0.5. For nearly equal ends that division would be useless, so the shares are evenly spaced.
  std::vector<double> shares;
  // Between values that differ by rounding there are no others.
  if (std::fabs(to - from) > VekToleranceOf(factory_).Epsg())
    for (const double w : VekSpreadOverArcs(curve_, from, to, kSamples)) shares.push_back((w - from) / (to - from));
  else
    for (int k = 0; k <= kSamples; ++k) shares.push_back(k / double{kSamples});
  size_t best = 0;
  for (size_t k = 0; k < shares.size(); ++k) {
    const double distance = measure(shares[k]);
    if (distance > stretch.distance) stretch.distance = distance, best = k;
  }
  // The largest sample only brackets the maximum, so it is refined between its two neighbours, cut
  // off at the ends of the line.
  const double peak =
      VekFindPeak(measure, shares[best == 0 ? 0 : best - 1], shares[std::min(best + 1, shares.size() - 1)], 20);
  stretch.distance = std::max(stretch.distance, measure(peak));
}
