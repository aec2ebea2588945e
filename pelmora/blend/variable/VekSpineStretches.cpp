/*
 * Cuts a spine into stretches and bounds for each where it lies, how it turns and bends, and what
 * sizes the laws give there, so that whole stretches can be ruled out without solving. VekCutSpine
 * gathers the ends from even steps, from the passes of a winding spine and from the stops of the
 * laws, sorts them and measures what lies between. VekFindStretches then visits stretches, single
 * or joined, and collects those that may serve a pair of cells as intervals of the spine.
 */
#include "VekSpineStretches.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekBlendConditions.h"
#include "VekCurve.h"
#include "VekSectionCells.h"
#include "VekSpineLaw.h"
#include "VekSpreadOverArcs.h"

// False when no normal plane of the stretch comes within `room` of the place. Another point of the
// stretch shifts the plane by `reach` at most, another direction by the arm's length times `turn`:
// with an arm of 10, arm * way = 3, room 0, reach 1 and turn 0.1, 3 > 0 + 1 + 1 rules it out.
bool VekSpineStretch::IsAcross(const VekMathVector& place, double room) const {
  const VekMathVector arm = place - middle;
  return std::fabs(arm * way) <= room + reach + arm.Norm() * turn;
}

void VekSpineStretch::Join(const VekSpineStretch& next) {
  // A copy, since the members are overwritten while the bounds still need the old ones.
  const VekSpineStretch own = *this;
  const VekMathVector ways = own.way + next.way;
  range = {own.range.GetMin(), next.range.GetMax()};
  middle = (own.middle + next.middle) * 0.5, bend = (own.bend + next.bend) * 0.5;
  // Nearly opposite ways have no useful mean. The own one stays then, and `turn` grows to cover
  // the other.
  if (ways.Norm() > 0.5) way = ways / ways.Norm();
  reach = turn = stray = 0;
  for (const VekSpineStretch* const part : {&own, &next}) {
    reach = std::max(reach, (part->middle - middle).Norm() + part->reach);
    // Distance to the new mean plus the part's own bound covers the whole part, here as for
    // `reach` and `stray`.
    turn = std::max(turn, (part->way - way).Norm() + part->turn);
    stray = std::max(stray, (part->bend - bend).Norm() + part->stray);
  }
  for (int i = 0; i < 2; ++i) low[i] = std::min(low[i], next.low[i]), high[i] = std::max(high[i], next.high[i]);
  isJoint = true;
}

// The part along the curve is kept: this is the form in which IsBehind needs it, where the second
// derivative of the squared distance to a point changes sign.
static VekMathVector GetBend(const VekMathVector* derivatives) { return derivatives[2] / derivatives[1].SquareNorm(); }

static VekSpineStretch MeasureStretch(const VekBlendSide& spine, const VekMathInterval& range,
                                      const VekSpineLaw* const* laws) {
  constexpr int kSamples = 4;  // steps
  // The spine may go further between the samples than at them, so each measure gets a fifth more.
  constexpr double kUnseen = 1.2;
  VekSpineStretch stretch{};
  VekMathVector place[3];
  stretch.range = range;
  spine.EvalCurve(range.Middle(), place, 2);
  stretch.middle = place[0], stretch.way = place[1] / place[1].Norm();
  stretch.bend = GetBend(place);
  for (int sample = 0; sample <= kSamples; ++sample) {
    const double t = std::lerp(range.GetMin(), range.GetMax(), double(sample) / kSamples);
    spine.EvalCurve(t, place, 2);
    stretch.reach = std::max(stretch.reach, kUnseen * (place[0] - stretch.middle).Norm());
    stretch.turn = std::max(stretch.turn, kUnseen * (place[1] / place[1].Norm() - stretch.way).Norm());
    stretch.stray = std::max(stretch.stray, kUnseen * (GetBend(place) - stretch.bend).Norm());
    for (int i = 0; i < 2; ++i) {
      const double size = laws[i] ? VekEvalLaw(*laws[i]->GetFunction(), spine, t) : 0;
      stretch.low[i] = sample == 0 ? size : std::min(stretch.low[i], size);
      stretch.high[i] = sample == 0 ? size : std::max(stretch.high[i], size);
    }
  }
  for (int i = 0; i < 2; ++i) {
    // Sizes from 1 to 2 become 0.8 to 2.2; a constant size gets no margin.
    const double more = (kUnseen - 1) * (stretch.high[i] - stretch.low[i]);
    stretch.low[i] -= more, stretch.high[i] += more;
  }
  return stretch;
}

// Blends may go round a closed spine and on beyond its end: there its sizes begin again.
static std::vector<VekSpineLaw::Stop> FindStops(const VekBlendSide& spine, const VekMathInterval& range,
                                                const VekSpineLaw& law) {
  std::vector<VekSpineLaw::Stop> stops;
  const double scale = spine.GetParamScale(), from = range.GetMin() / scale, to = range.GetMax() / scale;
  double low = from, high = to;
  if (spine.GetCurve()->IsClosed()) spine.GetCurve()->GetMaxLimits().GetExtremities(low, high);
  const double turn = high - low;
  // Each round asks the law for the piece of the range within it, moved back to the curve's own
  // limits. With limits 0 to 10 and a range from 8 to 23 the law sees 8 to 10, 0 to 10 and 0 to 3,
  // and the seams at 10 and 20 count as turns. An open spine takes one round.
  for (double shift = turn > 0 ? turn * std::floor((from - low) / turn) : 0; low + shift < to; shift += turn) {
    if (low + shift > from) stops.push_back({(low + shift) * scale, true});
    for (const VekSpineLaw::Stop& stop : law.FindStops({std::max(from - shift, low), std::min(to - shift, high)}))
      stops.push_back({(stop.place + shift) * scale, stop.isTurn});
  }
  return stops;
}

std::vector<double> VekFindBreaks(const VekBlendSide& spine, const VekMathInterval& range, const VekSpineLaw& law) {
  std::vector<double> breaks;
  for (const VekSpineLaw::Stop& stop : FindStops(spine, range, law)) breaks.push_back(stop.place);
  return breaks;
}

// How long the spine is from where a stretch begins to where a size has changed by half of what it does until it turns
// back again, forwards (1) or backwards (-1).
static double MeasureTurn(const std::vector<VekSpineStretch>& stretches, size_t turn, int way, int law) {
  double half = DBL_MAX;
  // The first pass runs to the next turn to learn the whole change, the second one stops at half
  // of it. Sizes 1 to 2, 2 to 4 and 4 to 5 change by 4, so the second pass ends after two
  // stretches.
  for (int pass = 0; pass < 2; ++pass) {
    double low = DBL_MAX, high = -DBL_MAX, length = 0;
    // Backwards it begins at turn - 1, so `turn` must not be 0.
    for (size_t k = way > 0 ? turn : turn - 1;; way > 0 ? ++k : --k) {
      const VekSpineStretch& next = stretches[k];
      low = std::min(low, next.low[law]), high = std::max(high, next.high[law]);
      length += 2 * next.reach;
      if (high - low >= half) return length;
      if (way > 0 ? k + 1 == stretches.size() || stretches[k + 1].isTurn : k == 0 || next.isTurn) break;
    }
    if (!(high > low)) break;
    half = 0.5 * (high - low);
  }
  // The size doesn't change on this side, so nothing limits the width.
  return DBL_MAX;
}

// A spine that runs to and fro has several places for a section. Between two turns it is cut, too, so that the search
// can tell one pass from the next one. Gentle waves need nothing, however many there are.
static void CutPasses(const VekBlendSide& spine, const VekMathInterval& range, int steps,
                      std::vector<VekSpineLaw::Stop>& ends) {
  constexpr int kInPass = 6;
  constexpr int kLong = 8;        // in steps, which cut so long a pass finely enough
  constexpr double kBack = -0.1;  // cosine between where a pass begins and where the spine has turned back
  const auto addPass = [&](double from, double to) {
    if (to - from > kLong * range.Length() / steps) return;
    for (int k = 1; k <= kInPass; ++k) ends.push_back({std::lerp(from, to, double(k) / kInPass), false});
  };
  const double scale = spine.GetParamScale();
  std::vector<double> places =
      VekSpreadOverArcs(spine.GetCurve(), range.GetMin() / scale, range.GetMax() / scale, steps);
  for (double& place : places) place *= scale;
  double from = places.front();
  VekMathVector first, last = spine.EvalPoint(&from);
  for (size_t i = 1; i < places.size(); ++i) {
    const VekMathVector next = spine.EvalPoint(&places[i]), way = next - last;
    // Compared with the first step of the pass, not with the last one, so a slow bend counts as
    // well: steps at 0, 60 and 100 degrees begin a new pass at the third, whose cosine is -0.17.
    if (first * way < kBack * first.Norm() * way.Norm()) addPass(from, places[i - 1]), from = places[i - 1], first = {};
    if (!(first.Norm() > 0)) first = way;
    last = next;
  }
  // A spine that never turned back is one pass and needs no more cuts.
  if (from > places.front()) addPass(from, places.back());
}

std::vector<VekSpineStretch> VekCutSpine(const VekBlendSide& spine, const VekMathInterval& range,
                                         const VekSpineLaw* first, const VekSpineLaw* second) {
  constexpr int kLeast = 40;
  constexpr double kShortest = 1e-9;  // of the spine
  // Without a second law the first one bounds both sizes.
  const VekSpineLaw* const laws[2] = {first, second ? second : first};
  std::vector<VekSpineLaw::Stop> ends;
  for (int k = 1; k <= kLeast; ++k)
    ends.push_back({std::lerp(range.GetMin(), range.GetMax(), double(k) / kLeast), false});
  CutPasses(spine, range, kLeast, ends);
  for (const VekSpineLaw* const law : {first, second})
    if (law)
      for (const VekSpineLaw::Stop& stop : FindStops(spine, range, *law)) ends.push_back(stop);
  std::sort(ends.begin(), ends.end(), [](const auto& a, const auto& b) { return a.place < b.place; });
  std::vector<VekSpineStretch> stretches;
  double from = range.GetMin();
  bool isTurn = false;
  for (const VekSpineLaw::Stop& end : ends) {
    // Ends that coincide make no stretch of their own, but their turn is handed on: with a plain
    // end and a turn at the same place, in either order, the next stretch still begins with a
    // turn.
    if (end.place - from > kShortest * range.Length()) {
      stretches.push_back(MeasureStretch(spine, {from, end.place}, laws));
      stretches.back().isTurn = isTurn;
      from = end.place, isTurn = false;
    }
    isTurn = isTurn || end.isTurn;
  }
  // The first stretch has none before it to measure backwards.
  for (size_t i = 1; i < stretches.size(); ++i) {
    if (!stretches[i].isTurn) continue;
    stretches[i].turnWidth = DBL_MAX;
    for (const int way : {-1, 1})
      for (const int law : {0, 1})
        stretches[i].turnWidth = std::min(stretches[i].turnWidth, MeasureTurn(stretches, i, way, law));
  }
  return stretches;
}

// Behind the centre of curvature the planes across a spine come back: another place of it is nearer.
static bool IsBehind(const VekSpineStretch& stretch, const VekSectionCells& cells) {
  const VekMathVector way = (cells.middles[0] + cells.middles[1]) * 0.5 - stretch.middle;
  const double room = 0.5 * (cells.reaches[0] + cells.reaches[1]) + stretch.reach;
  // True only if it holds for all points within `room` and all bends within `stray`, which the
  // terms beside the 1 make up for. On a circle of radius 5 a point 6 towards the centre gives 6 *
  // 0.2 = 1.2 > 1.
  return way * stretch.bend > 1 + room * stretch.bend.Norm() + (way.Norm() + room) * stretch.stray;
}

bool VekFindStretches(const VekSpineStretches& spine, const VekSectionCells& cells,
                      const std::function<bool(const VekSpineStretch&)>& mayHold) {
  std::vector<VekMathInterval>& places = cells.places->stretches;
  const VekMathInterval& wanted = cells.onSpine;
  const auto passes = [&](const VekSpineStretch& stretch) {
    // A joint passes when it merely overlaps, since one of its parts may be wanted though its own
    // middle isn't.
    const bool isWanted = stretch.isJoint
                              ? stretch.range.GetMin() <= wanted.GetMax() && stretch.range.GetMax() >= wanted.GetMin()
                              : wanted.Contains(stretch.range.Middle());
    return isWanted && !IsBehind(stretch, cells) && mayHold(stretch);
  };
  const double extent = cells.reaches[0] + cells.reaches[1];
  spine.VisitWhere(passes, [&](size_t i) {
    const VekSpineStretch& stretch = spine[i];
    // A turn narrower than the cells parts two places even where the stretches touch, so that each
    // side is searched by itself.
    const bool isParted = stretch.isTurn && stretch.turnWidth < extent;
    // Only the last interval is looked at, so the stretches have to come in order along the spine.
    // Neighbours share their end exactly and are merged.
    if (places.empty() || places.back().GetMax() < stretch.range.GetMin() || isParted)
      places.push_back(stretch.range);
    else
      places.back().Set(places.back().GetMin(), stretch.range.GetMax());
  });
  return !places.empty();
}
