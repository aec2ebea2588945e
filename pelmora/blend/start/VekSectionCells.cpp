/*
 * Decides whether two cells, one on each support, may hold the contacts of a common section. The
 * constructor derives the range of angles between the normals and a set of separating planes. Both
 * CanMeet for heights and CanMeetOnChord reduce their sections to a range of heights, depths and
 * widths, which CanMeetIn tests before CanMeetAbove moves the cells to the centre. False excludes
 * a section, while true only means that none of these tests did.
 */
#include "VekSectionCells.h"

#include <algorithm>
#include <cfloat>

#include "VekBallCell.h"
#include "VekBlendSide.h"
#include "VekMathConstants.h"

constexpr double kLeastAngle = 1e-3;  // between the normals at the contacts of a section, and from half a turn
constexpr double kLeastSine = 1e-3;   // of the angle between the mean normals, whose planes meet in a line

VekSectionCells::VekSectionCells(const VekBlendSide* sides, const VekBallCell* const* pair) : cells(pair) {
  for (int i = 0; i < 2; ++i) {
    const VekBallCell& cell = *cells[i];
    middles[i] = cell.hasBox ? cell.box : cell.middle, normals[i] = cell.axes[0] * sides[i].GetSide();
    // The ball is centred anew on the box, so it grows by the shift to hold the same points.
    reaches[i] = cell.reach + (middles[i] - cell.middle).Norm(), turns[i] = cell.turn;
  }
  // The chord between unit normals is twice the sine of half their angle. At right angles it is
  // 1.414; with a stray of 0.2 the halves are 0.607 and 0.807, or about 75 to 108 degrees.
  const double chord = (normals[0] - normals[1]).Norm(), stray = turns[0] + turns[1];
  leastHalf_ = std::clamp((chord - stray) / 2, 0., 1.), mostHalf_ = std::clamp((chord + stray) / 2, 0., 1.);
  leastAngle = 2 * std::asin(leastHalf_), mostAngle = 2 * std::asin(mostHalf_);

  const auto addPlane = [this](const VekMathVector& across) {
    extents_[planes_] = GetExtent(0, across) + GetExtent(1, across);
    across_[planes_++] = across;
  };
  common_ = normals[0] ^ normals[1], sine_ = common_.Norm();
  // The order matters: CanMeetIn takes the first two extents for the normals, and CanHold the
  // third for the common direction.
  for (const VekMathVector& normal : normals) addPlane(normal);
  if (sine_ > kLeastSine) addPlane(common_ / sine_);
  for (int i = 0; i < 2; ++i)
    for (int k = 1; k < 3 && cells[i]->hasBox; ++k) addPlane(cells[i]->axes[k]);
}

double VekSectionCells::GetExtent(int i, const VekMathVector& along) const {
  const VekBallCell& cell = *cells[i];
  if (!cell.hasBox) return reaches[i];
  double extent = 0;
  for (int c = 0; c < 3; ++c) extent += std::fabs(cell.axes[c] * along) * cell.half[c];
  return std::min(extent, reaches[i]);
}

// Returns false when a plane separates them.
bool VekSectionCells::CanMeet(const VekMathVector* offsets, const double* rooms) const {
  const VekMathVector gap = middles[0] + offsets[0] - middles[1] - offsets[1];
  const double room = rooms[0] + rooms[1], most = reaches[0] + reaches[1] + room;
  if (gap.SquareNorm() > most * most) return false;
  for (int k = 0; k < planes_; ++k)
    if (std::fabs(gap * across_[k]) > extents_[k] + room) return false;
  return true;
}

bool VekSectionCells::CanMeetAbove(const double* low, const double* high) const {
  VekMathVector offsets[2];
  double rooms[2];
  for (int i = 0; i < 2; ++i) {
    const double height = 0.5 * (low[i] + high[i]), more = 0.5 * (high[i] - low[i]);
    // With heights from 4 to 6 and a turn of 0.1, the offset is 5 along the mean normal and the
    // room 0.5 + 1.1 = 1.6.
    offsets[i] = normals[i] * height, rooms[i] = std::fabs(height) * turns[i] + more * (1 + turns[i]);
  }
  return CanMeet(offsets, rooms);
}

// The angles between the normals at which there may be sections.
bool VekSectionCells::FindAngles(double& first, double& last) const {
  first = std::clamp(leastAngle, kLeastAngle, VekPI - kLeastAngle), last = std::min(mostAngle, VekPI - kLeastAngle);
  return mostAngle >= kLeastAngle;
}

// Heights are nearly linear in the angles of small cells. Between normals that are nearly parallel they grow beyond all
// bounds: there the height of one contact above the tangent plane of the other one decides.
bool VekSectionCells::CanMeet(const Heights& tell) const {
  constexpr int kSamples = 5;
  double first, last;
  if (!FindAngles(first, last)) return false;
  Range range = {
      {DBL_MAX, DBL_MAX}, {-DBL_MAX, -DBL_MAX}, {DBL_MAX, DBL_MAX}, {-DBL_MAX, -DBL_MAX}, 0,
  };
  bool isAny = false;
  for (int k = 0; k < kSamples; ++k) {
    double angle = first + (last - first) * k / (kSamples - 1), least[2], most[2];
    // Angles without a section are passed over. If all five are, the cells cannot meet.
    if (!tell(angle, least, most)) continue;
    const double cosine = std::cos(angle);
    isAny = true;
    for (int i = 0; i < 2; ++i) {
      range.low[i] = std::min(range.low[i], least[i]), range.high[i] = std::max(range.high[i], most[i]);
      for (const double* const h : {least, most}) {
        // Both contacts reach the same centre, so this is the height of one above the tangent
        // plane of the other. Heights of 5 at a right angle give a depth of 5 and a width of 7.07.
        const double depth = h[i] - h[1 - i] * cosine;
        range.leastDepth[i] = std::min(range.leastDepth[i], depth);
        range.mostDepth[i] = std::max(range.mostDepth[i], depth);
        range.width =
            std::max(range.width, std::sqrt(std::max(0., h[0] * h[0] + h[1] * h[1] - 2 * h[0] * h[1] * cosine)));
      }
    }
  }
  return isAny && CanMeetIn(range);
}

// All of it follows from the ends of the range.
bool VekSectionCells::CanMeetOnChord(double low, double high) const {
  static const double kLeastHalf = std::sin(0.5 * kLeastAngle), kMostHalf = std::cos(0.5 * kLeastAngle);
  if (mostAngle < kLeastAngle) return false;
  // Here both heights are equal: half the chord over the sine of half the angle, and the depth is
  // the chord times that sine. Chords of 2 to 4 with sines of 0.5 to 0.8 give heights of 1.25 to 4
  // and depths of 1 to 3.2.
  const double least = std::clamp(leastHalf_, kLeastHalf, kMostHalf), most = std::min(mostHalf_, kMostHalf),
               lowest = 0.5 * low / most, highest = 0.5 * high / least, shallowest = low * least, deepest = high * most;
  return CanMeetIn({{lowest, lowest}, {highest, highest}, {shallowest, shallowest}, {deepest, deepest}, high});
}

bool VekSectionCells::CanMeetIn(Range range) const {
  constexpr double kUnseen = 0.15;
  for (int i = 0; i < 2; ++i) {
    // The range comes from a few samples or from its ends, so it is widened on both sides by a
    // share of its spread.
    const double more = kUnseen * (range.high[i] - range.low[i]),
                 deeper = kUnseen * (range.mostDepth[i] - range.leastDepth[i]);
    range.low[i] -= more, range.high[i] += more, range.leastDepth[i] -= deeper, range.mostDepth[i] += deeper;
  }
  const VekMathVector gap = middles[1] - middles[0];
  if (gap.Norm() > reaches[0] + reaches[1] + (1 + kUnseen) * range.width) return false;
  for (int i = 0; i < 2; ++i) {
    const double depth = (i == 0 ? gap : -gap) * normals[i],
                 room = range.width * turns[i] + extents_[i];  // the first planes stand across the normals
    if (depth < range.leastDepth[i] - room || depth > range.mostDepth[i] + room) return false;
  }
  return CanMeetAbove(range.low, range.high);
}

bool VekSectionCells::CanHold(const VekMathVector& place, double room) const {
  const double stray = turns[0] + turns[1];
  // The normals stray too much to tell the plane of the section. Past this line sine_ is above
  // stray, so the divisions below are sound.
  if (sine_ <= 2 * stray) return true;
  const VekMathVector arm = place - (middles[0] + middles[1]) * 0.5;
  const double extent =
      sine_ > kLeastSine ? extents_[2] : GetExtent(0, common_ / sine_) + GetExtent(1, common_ / sine_);
  // Half the extent, as the arm starts midway between the cells. The last term is for the tilt of
  // the plane: an arm of 8 with sine 1 and stray 0.2 adds 2.
  return std::fabs(arm * common_) / sine_ <= room + 0.5 * extent + arm.Norm() * stray / (sine_ - stray);
}
