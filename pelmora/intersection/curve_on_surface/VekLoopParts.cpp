/*
 * Turns the pieces of a loop on a surface into a chain of monotone parts in the parameter plane,
 * then tells from that chain on which side a place lies and how large the signed area is. Prepare
 * must run first: it shifts pieces across seams, AddCurve cuts the curves where u or v turns, Join
 * makes neighbouring ends equal and fills gaps, and SortIntoBands files the parts by slices of the
 * loop. FindNear and CountBeyond search those slices, and IsInside builds on CountBeyond. GetArea
 * walks the parts themselves.
 */
#include "VekLoopParts.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "SolveFunctionX.h"
#include "VekMathFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSeamLeap.h"
#include "VekSearchAttributes.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"

// Stops at the first missing curve, whose piece has been appended by then, so the vector is fit
// for use only when the answer is true.
bool VekCollectPieces(int n, const VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends,
                      std::vector<VekLoopPiece>& pieces) {
  bool isComplete = n > 0 && curves && starts && ends;
  for (int i = 0; i < n && isComplete; ++i) {
    isComplete = VekIsGiven(curves[i]);
    pieces.push_back({curves[i], starts[i], ends[i]});
  }
  if (!isComplete) VekOzmnull();
  return isComplete;
}

void VekLoopParts::Prepare(VekSoftwareConfiguration* configuration, const std::vector<VekLoopPiece>& pieces) {
  pieces_ = pieces;
  parts_.clear();
  along_ = 1, around_ = -1, turn_ = 0;
  surface_ = pieces_.empty() ? nullptr : pieces_[0].curve->GetSurface();
  if (!surface_) return;
  periods_[0] = surface_->IsClosedU() ? VekFindPeriod(*surface_, 0) : 0;
  periods_[1] = surface_->IsClosedV() ? VekFindPeriod(*surface_, 1) : 0;
  // With a first offset of 0 this stays 0 for a loop that closes in the plane. With a period of 6,
  // a loop that runs once towards growing u ends with turned[0] = 6.
  double turned[2] = {0, 0};  // from the first piece to itself
  for (size_t i = 0; i < pieces_.size(); ++i) {
    const VekLoopPiece& piece = pieces_[i];
    VekLoopPiece& next = pieces_[(i + 1) % pieces_.size()];
    VekSurParam end, start;
    piece.curve->GetSurParam(piece.end, end);
    next.curve->GetSurParam(next.start, start);
    double leap[2];
    if (!VekFindSeamLeap(*surface_, end, start, leap)) leap[0] = leap[1] = 0;
    double* const offset = i + 1 < pieces_.size() ? next.offset : turned;
    for (int k = 0; k < 2; ++k) {
      // The leap is start minus end: from an end at u = 6 to a start at u = 0 it is -6, so the
      // offset grows by 6 and the next piece runs on from 6. Offsets add up along the loop.
      offset[k] = piece.offset[k] - leap[k];
      // Where the surface gave no period, the size of the leap serves as one.
      if (leap[k] != 0 && periods_[k] == 0) periods_[k] = std::fabs(leap[k]);
    }
  }
  // Only a turn in exactly one coordinate counts as running round. With turns in both, around_
  // stays -1 and Join bridges the difference with a gap.
  for (int k = 0; k < 2; ++k)
    if (turned[k] != 0 && turned[1 - k] == 0) around_ = k, turn_ = turned[k];
  if (around_ >= 0) along_ = around_;
  // AddCurve adds the offsets to the ends, so they must all be known by now. Join needs the parts
  // in loop order and turn_, and SortIntoBands needs the boxes that Join computes.
  for (int i = 0; i < GetNumberOfPieces(); ++i) AddCurve(configuration, i);
  Join();
  SortIntoBands();
}

void VekLoopParts::AddCurve(VekSoftwareConfiguration* configuration, int piece) {
  const auto& [curve, start, end, offset] = GetPiece(piece);
  // An endless line would cut a circle once for each turn.
  const double most = curve->GetToleranceObject().ModelSize();
  // The test is negated so that a NaN, which fails both comparisons, is refused too.
  if (!(std::fabs(start.GetParam()) <= most && std::fabs(end.GetParam()) <= most))
    VekRaiseInput(VekGeoOpeInputError::InvalidImplementation, "VekCrvParam", "VekLoopParts");
  const bool isForward = start <= end;
  const VekCrvParam &low = isForward ? start : end, &high = isForward ? end : start;
  std::vector<Part> parts;
  for (int arc = low.GetArc(); arc <= high.GetArc(); ++arc) {
    const VekCrvLimits span = curve->GetArcLimits(arc);
    const double from = arc == low.GetArc() ? low.GetLocalParam() : span.GetLow().GetLocalParam(),
                 to = arc == high.GetArc() ? high.GetLocalParam() : span.GetHigh().GetLocalParam();
    // Skips an arc that is merely touched, as when the lower bound lies on the upper end of its
    // arc. A piece whose start equals its end gives no parts.
    if (!(from < to)) continue;
    const VekMathFunctionX* uv[2];
    curve->GetArcEquationUV(arc, uv[0], uv[1]);
    // Cuts where either coordinate turns, so that a part lies in the box of its ends.
    std::vector<double> cuts = {from, to};
    const VekSearchAttributes attributes(curve->GetToleranceObject(), 0);
    // Both coordinates put their turning points into one list: with u turning at 0.3 and v at 0.7,
    // the span from 0 to 1 becomes three parts.
    for (const VekMathFunctionX* f : uv) {
      const std::unique_ptr<VekMathFunctionX> slope(f->CreateDeriv());
      VekMathSetOfPointsND turns(1);
      SolveFunctionX(*slope, VekMathInterval(from, to), turns, &attributes.list, 1, configuration);
      for (int i = 0; i < turns.GetNumberOfPoints(); ++i)
        if (turns[i][0] > from && turns[i][0] < to) cuts.push_back(turns[i][0]);
    }
    std::ranges::sort(cuts);
    cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());
    for (size_t i = 0; i + 1 < cuts.size(); ++i) {
      // A part keeps from < to and ends[0] at from, even when the loop runs against the curve;
      // sense alone tells the direction.
      Part part{piece, arc, cuts[i], cuts[i + 1], {}, {}, {}, isForward ? 1 : -1};
      for (int side = 0; side < 2; ++side)
        for (int k = 0; k < 2; ++k) part.ends[side][k] = uv[k]->Eval(side ? part.to : part.from) + offset[k];
      parts.push_back(part);
    }
  }
  // The arcs were walked upwards, so a backward piece needs its parts turned round to stand in
  // loop order.
  if (!isForward) std::ranges::reverse(parts);
  parts_.insert(parts_.end(), parts.begin(), parts.end());
}

// Neighbours get the same end; a gap that is more than rounding gets a part of its own.
void VekLoopParts::Join() {
  if (parts_.empty()) return;
  const double same = surface_->GetToleranceObject().Epsg();
  std::vector<Part> joined;
  const size_t n = parts_.size();
  for (size_t i = 0; i < n; ++i) {
    Part& part = parts_[i];
    Part& next = parts_[(i + 1) % n];
    // The loop leaves a part at ends[1] when it runs with the curve, else at ends[0]; it enters
    // the next one at the opposite choice.
    const double* const end = part.ends[part.sense > 0 ? 1 : 0];
    double* const start = next.ends[next.sense > 0 ? 0 : 1];
    const bool isLast = i + 1 == n;
    double target[2] = {end[0], end[1]};
    // The last part ends one turn away from the first: with turn_ = 6, an end at 7 must meet a
    // start at 1.
    if (isLast && around_ >= 0) target[around_] -= turn_;
    const bool isGap = std::hypot(target[0] - start[0], target[1] - start[1]) > same;
    // This changes the next part in place, before the following round copies it into joined.
    if (!isGap) start[0] = target[0], start[1] = target[1];
    joined.push_back(part);
    if (isGap) joined.push_back({part.piece, 0, 0, 1, {{target[0], target[1]}, {start[0], start[1]}}, {}, {}, 1, true});
  }
  // The first part was joined with the last one after it had been copied.
  joined.front() = parts_.front();
  for (Part& part : joined)
    for (int k = 0; k < 2; ++k)
      part.low[k] = std::min(part.ends[0][k], part.ends[1][k]),
      part.high[k] = std::max(part.ends[0][k], part.ends[1][k]);
  parts_.swap(joined);
  for (int k = 0; k < 2; ++k) {
    low_[k] = HUGE_VAL, high_[k] = -HUGE_VAL;
    for (const Part& part : parts_)
      low_[k] = std::min(low_[k], part.low[k]), high_[k] = std::max(high_[k], part.high[k]);
  }
}

// A line across a loop of many parts then meets few of them.
void VekLoopParts::SortIntoBands() {
  constexpr size_t kMost = 1000;
  constexpr double kCopies = 8;  // of a part, on average: the teeth of a comb reach through all bands
  double shares = 0;             // of the height
  // The sum is the number of parts that a line across the loop meets on average. With b bands, the
  // lists hold about b times this sum, plus one entry for each part.
  for (const Part& part : parts_) shares += (part.high[along_] - part.low[along_]) / (high_[along_] - low_[along_]);
  // For 100 parts with shares of 2 this gives min(50, 400) = 50 bands; if each part spans the full
  // height, shares is 100 and only 8 bands remain.
  const double n = static_cast<double>(parts_.size()), bands = std::min(0.5 * n, kCopies * n / shares);
  bands_.assign(bands > 1 ? static_cast<size_t>(std::min<double>(bands, kMost)) : 1, {});
  for (size_t i = 0; i < parts_.size(); ++i)
    for (size_t k = GetBand(parts_[i].low[along_]); k <= GetBand(parts_[i].high[along_]); ++k)
      bands_[k].push_back(static_cast<int>(i));
}

// Clamps to the first and last band. A loop without height can give 0 / 0 here; the NaN fails the
// test and yields band 0. Filing and searching must both use this function, so that rounding puts
// equal values into the same band.
size_t VekLoopParts::GetBand(double value) const {
  const double share = (value - low_[along_]) / (high_[along_] - low_[along_]) * static_cast<double>(bands_.size());
  return share > 0 ? static_cast<size_t>(std::min(share, static_cast<double>(bands_.size() - 1))) : 0;
}

void VekLoopParts::GetBox(double low[2], double high[2]) const {
  std::copy_n(low_, 2, low), std::copy_n(high_, 2, high);
}

std::vector<int> VekLoopParts::FindNear(const double uv[2], const double reach[2]) const {
  std::vector<int> near;
  const size_t last = GetBand(uv[along_] + reach[along_]);
  for (size_t k = GetBand(uv[along_] - reach[along_]); k <= last; ++k)
    for (const int i : bands_[k]) {
      const Part& part = parts_[static_cast<size_t>(i)];
      if (uv[0] >= part.low[0] - reach[0] && uv[0] <= part.high[0] + reach[0] && uv[1] >= part.low[1] - reach[1] &&
          uv[1] <= part.high[1] + reach[1])
        near.push_back(i);
    }
  // A part that reaches through several bands is found once in each. Sorting the indices also
  // restores the order of the loop.
  std::ranges::sort(near);
  near.erase(std::unique(near.begin(), near.end()), near.end());
  return near;
}

void VekLoopParts::Eval(const Part& part, double t, double uv[2], double* slope) const {
  if (part.isGap) {
    for (int k = 0; k < 2; ++k) {
      const double way = part.ends[1][k] - part.ends[0][k];
      uv[k] = part.ends[0][k] + t * way;
      if (slope) slope[k] = way;
    }
    return;
  }
  const VekMathFunctionX* f[2];
  const VekLoopPiece& piece = GetPiece(part.piece);
  piece.curve->GetArcEquationUV(part.arc, f[0], f[1]);
  for (int k = 0; k < 2; ++k) {
    double unused;
    // The offset is constant, so it shifts the value and leaves the slope alone. At its ends a
    // part may differ slightly from part.ends, which Join may have moved.
    f[k]->Eval(t, slope ? VekEvalUpToFirst : VekEvalValue, &uv[k], slope ? &slope[k] : &unused, nullptr);
    uv[k] += piece.offset[k];
  }
}

VekCrvParam VekLoopParts::GetParam(const Part& part, double t) const {
  const VekLoopPiece& piece = GetPiece(part.piece);
  // A gap has no curve of its own, so each t on it stands for the end of the piece before it.
  return part.isGap ? piece.end : piece.curve->CreateParam(t, part.arc);
}

// How many parts the line from a place towards growing values of the other coordinate crosses. A low end belongs to its
// part, a high end does not.
int VekLoopParts::CountBeyond(const double uv[2]) const {
  const int k = along_, other = 1 - k;
  const double height = uv[k], side = uv[other];
  int count = 0;
  if (!(height >= low_[k] && height <= high_[k])) return 0;
  for (const int i : bands_[GetBand(height)]) {
    const Part& part = parts_[static_cast<size_t>(i)];
    // With parts from 0 to 5 and from 5 to 9, a line at height 5 counts only the second. At a peak
    // neither part counts, at a valley both do, so the parity holds. A level part never counts,
    // which also keeps the division below from meeting zero.
    if (height < part.low[k] || height >= part.high[k] || side >= part.high[other]) continue;
    // The whole box lies beyond the place, so the crossing is certain and needs no root.
    if (side < part.low[other]) {
      ++count;
      continue;
    }
    // The root is searched in the sense of the curve, so that loops that share the curve get the same answer.
    double from = part.from, to = part.to, at[2];
    const bool rises = part.ends[1][k] > part.ends[0][k];
    double t = from + (to - from) * (height - part.ends[0][k]) / (part.ends[1][k] - part.ends[0][k]);
    for (int step = 0; step < 100; ++step) {
      double slope[2];
      Eval(part, t, at, slope);
      const double miss = at[k] - height;
      if (miss == 0) break;
      ((miss > 0) == rises ? to : from) = t;
      // Newton's step, replaced by halving when it leaves the bracket from..to or the slope is
      // zero. The search ends when no new value lies strictly inside the bracket.
      double next = slope[k] != 0 ? t - miss / slope[k] : 0.5 * (from + to);
      if (!(next > from && next < to)) next = 0.5 * (from + to);
      if (next == t || next <= from || next >= to) break;
      t = next;
    }
    if (side < at[other]) ++count;
  }
  return count;
}

bool VekLoopParts::IsInside(const double uv[2]) const {
  // Parity decides, so a region that the loop surrounds twice counts as outside.
  if (around_ < 0) return CountBeyond(uv) % 2 != 0;
  // Over one turn, as often as the loop passes this place of the circle.
  int count = 0;
  double low[2], high[2];
  GetBox(low, high);
  const double period = std::fabs(turn_);
  double at[2] = {uv[0], uv[1]};
  // Moves the place to its first copy at or above the low end: with period 6, low end 1 and place
  // 15, ceil(-14 / 6) = -2 leads to 3. The loop below then visits 3, 9 and so on up to the high
  // end.
  at[around_] += period * std::ceil((low[around_] - at[around_]) / period);
  for (; at[around_] <= high[around_]; at[around_] += period) count += CountBeyond(at);
  // Left of a way towards growing u lie the greater values of v, of one towards growing v the lesser ones of u.
  const bool isBeyond = count % 2 != 0;
  // Round u with turn_ > 0, the left side has the greater v, so an even count means inside; round
  // v with turn_ > 0, an odd count does.
  return isBeyond == ((around_ == 1) == (turn_ > 0));
}

// Half the integral of u dv - v du about the first point.
double VekLoopParts::GetArea() const {
  if (parts_.empty()) return 0;
  // Abscissae and weights of Gauss's rule of eight points: exact up to the degree 15.
  constexpr double kAt[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
  constexpr double kWeight[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745, 0.1012285362903763};
  // Measuring from a point of the loop keeps the products small when the loop lies far from (0,
  // 0).
  const double origin[2] = {parts_.front().ends[0][0], parts_.front().ends[0][1]};
  double size = 0;
  const auto integrate = [&](const Part& part, double from, double to) {
    double sum = 0;
    for (int i = 0; i < 4; ++i)
      for (const double sign : {-1., 1.}) {
        double uv[2], slope[2];
        Eval(part, 0.5 * (from + to) + 0.5 * sign * kAt[i] * (to - from), uv, slope);
        sum += kWeight[i] * ((uv[0] - origin[0]) * slope[1] - (uv[1] - origin[1]) * slope[0]);
      }
    // One half comes from the area formula, the other from mapping -1..1 to the interval.
    return 0.25 * sum * (to - from);
  };
  double area = 0;
  for (const Part& part : parts_) {
    if (part.isGap) {
      // On a straight line the integral is exactly half this cross product.
      area += 0.5 * ((part.ends[0][0] - origin[0]) * (part.ends[1][1] - origin[1]) -
                     (part.ends[0][1] - origin[1]) * (part.ends[1][0] - origin[0]));
      continue;
    }
    struct Step {
      double from, to, whole;
      int depth;
    };
    std::vector<Step> waiting = {{part.from, part.to, integrate(part, part.from, part.to), 0}};
    double sum = 0;
    while (!waiting.empty()) {
      VekMathInterruption::Check();
      const Step step = waiting.back();
      waiting.pop_back();
      const double middle = 0.5 * (step.from + step.to), a = integrate(part, step.from, middle),
                   b = integrate(part, middle, step.to);
      const double extent = (part.high[0] - part.low[0] + part.high[1] - part.low[1]);
      // The square of the extent keeps the bound above zero where both halves nearly vanish, as on
      // a straight part through the origin. The depth limit ends the halving in any case.
      if (step.depth >= 20 ||
          std::fabs(a + b - step.whole) <= 1e-14 * (std::fabs(a) + std::fabs(b) + extent * extent)) {
        sum += a + b;
        continue;
      }
      waiting.push_back({step.from, middle, a, step.depth + 1}),
          waiting.push_back({middle, step.to, b, step.depth + 1});
    }
    // The integral was taken in the sense of the curve.
    area += part.sense * sum;
    size += std::fabs(sum);
  }
  // A sum within rounding of the amounts that cancelled becomes a true 0, as for a curve run forth
  // and back.
  return std::fabs(area) <= 1e-14 * size ? 0 : area;
}
