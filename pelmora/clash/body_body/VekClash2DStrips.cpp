/*
 * Cuts a square of moves into parallel strips and drops those after which a corner of one body
 * lies inside the other. The public Refute gathers corners of both bodies and hands them one by
 * one to the private one, which turns the outline near a corner into moves, cuts these to the
 * square with Clip and thins out left_. The first corner with outline near it fixes the direction
 * of the strips; later ones only work on what is left.
 */
#include "VekClash2DStrips.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "VekClash2DContext.h"
#include "VekClash2DStretches.h"
#include "VekClashBody.h"

bool VekClash2DStrips::Refute(const VekClashBody& first, const VekClashBody& second) {
  // So many places that refute nothing more say that others hardly will, either. To cut the square costs less.
  constexpr size_t kMostInVain = 24;
  // Either body may reach into the other. A move of the first is the opposite move of the second,
  // hence the sense of -1.
  for (const int k : {0, 1}) {
    const VekClashBody &own = k == 0 ? first : second, &other = k == 0 ? second : first;
    const int sense = k == 0 ? 1 : -1;
    std::vector<VekMathPoint2D> corners;
    own.GetOutline().FindWhere(sense * middle_, other, other.GetContext().tolerance->Epsg(),
                               [&](const VekClash2DStretches::Stretch& one) {
                                 // False keeps the walk going until all stretches that may lie
                                 // deep enough have given a corner.
                                 corners.push_back(one.edge->EvalPoint2D(one.edge->GetFrom()));
                                 return false;
                               });
    // Needles on both sides of where the bodies meet lean to both sides: those in the middle come first.
    const size_t n = corners.size(), middle = n / 2;
    size_t inVain = 0;
    for (size_t i = 0; i < n && inVain < kMostInVain && !isLarge_; ++i) {
      // Five corners come in the order 2, 1, 3, 0, 4. One that refutes something sets the count of
      // vain ones back to 0.
      inVain = Refute(other, corners[i % 2 ? middle - (i + 1) / 2 : middle + i / 2], sense) ? 0 : inVain + 1;
      if (IsNothingLeft()) return true;
    }
  }
  return false;
}

bool VekClash2DStrips::Clip(const VekMathVector2D& from, const VekMathVector2D& to, double beside,
                            Range& across) const {
  const double along[2] = {from * along_, to * along_}, aside[2] = {along_ ^ from, along_ ^ to},
               most = length_ + beside;
  if (std::min(along[0], along[1]) > most || std::max(along[0], along[1]) < -most) return false;
  double ends[2];
  for (const int end : {0, 1}) {
    // A side that runs out of the square is cut where it leaves. With most = 1, along = {0, 2} and
    // aside = {0, 4}, the second end becomes 2. When both values of along are equal they lie
    // within most here, so nothing is divided by zero.
    const double at = std::clamp(along[end], -most, most);
    ends[end] = at == along[end] ? aside[end] : std::lerp(aside[0], aside[1], (at - along[0]) / (along[1] - along[0]));
  }
  across = {std::min(ends[0], ends[1]) - beside, std::max(ends[0], ends[1]) + beside};
  return true;
}

bool VekClash2DStrips::Refute(const VekClashBody& other, const VekMathPoint2D& place, int sense) {
  constexpr size_t kMostSides = 64;
  // No move of the square takes the place farther from where the middle one does than half the
  // diagonal.
  const double near = other.GetContext().GetReach(), reach = std::numbers::sqrt2 * half_ + near,
               square = 2 * reach * reach;
  const VekMathPoint2D moved = place + sense * middle_;
  // Of the outline that the place may meet. Moves count from the middle.
  struct Side {
    VekMathVector2D from, to;
    double beside;
  };
  std::vector<Side> sides;
  const std::vector<VekClashBody::Part>& parts = other.GetParts();
  other.GetPartBoxes().VisitNear(
      VekMathPoint(moved[0], moved[1], 0), 0, static_cast<int>(parts.size()) - 1, square, [&](int i) {
        const VekClashBody::Part& part = parts[static_cast<size_t>(i)];
        const VekClashEdge::Mark* const ends = &part.edge->GetMarks()[part.mark];
        // The moves, from the middle, that bring the place onto both ends of this part of the
        // outline.
        sides.push_back({sense * (ends[0].place - moved), sense * (ends[1].place - moved), near + ends[0].beside});
        return sides.size() <= kMostSides;
      });
  isLarge_ = isLarge_ || sides.size() > kMostSides;
  if (isLarge_) return false;
  if (length_ == 0) {
    if (sides.empty()) return false;
    // Strips run as the sides do on average, whichever way each one is drawn: angles twice as large tell that.
    VekMathVector2D twice(0, 0);
    for (const Side& side : sides) {
      const VekMathVector2D way = side.to - side.from;
      // A side drawn as (1, 0) or as (-1, 0) adds the same (1, 0), and longer sides weigh more.
      if (const double length = way.Norm(); length > 0)
        twice += 1 / length * VekMathVector2D(way[0] * way[0] - way[1] * way[1], 2 * way[0] * way[1]);
    }
    const double angle = std::atan2(twice[1], twice[0]) / 2;
    along_ = {std::cos(angle), std::sin(angle)};
    // Half the extent of the square along the strips, and also across them: at 45 degrees 1.41
    // times half_.
    length_ = half_ * (std::fabs(along_[0]) + std::fabs(along_[1]));
    left_ = {{-length_, length_}};
  }
  std::vector<Range> met;
  for (const Side& side : sides)
    if (Range across; Clip(side.from, side.to, side.beside, across)) met.push_back(across);
  std::ranges::sort(met, {}, &Range::low);
  // Where a strip meets no side, one move tells about all.
  const VekMathVector2D aside(-along_[1], along_[0]);
  std::vector<Range> left;
  bool isAny = false;
  const auto keep = [&](double low, double high) {
    if (!left.empty() && low <= left.back().high)
      left.back().high = std::max(left.back().high, high);
    else
      left.push_back({low, high});
  };
  // No side lies between low and high, so the place does not cross the outline there and the
  // midpoint speaks for the whole strip.
  const auto test = [&](double low, double high) {
    if (low >= high) return;
    if (other.IsInMatter(moved + sense * std::midpoint(low, high) * aside))
      isAny = true;
    else
      keep(low, high);
  };
  for (const Range& range : left_) {
    double from = range.low;
    for (const Range& one : met) {
      // For a range from -1 to 1 and sides at -0.2 to 0.1 and 0 to 0.3, this tests -1 to -0.2,
      // keeps -0.2 to 0.3 as one range and tests 0.3 to 1. It needs met sorted by low.
      if (one.high <= from) continue;
      if (one.low >= range.high) break;
      test(from, one.low);
      keep(std::max(from, one.low), std::min(range.high, one.high));
      from = std::min(range.high, one.high);
    }
    test(from, range.high);
  }
  left_ = std::move(left);
  return isAny;
}
