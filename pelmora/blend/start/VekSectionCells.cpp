#include "VekSectionCells.h"

#include <algorithm>
#include <cfloat>

#include "VekBallCell.h"
#include "VekBlendSide.h"
#include "VekMathConstants.h"

VekSectionCells::VekSectionCells(const VekBlendSide* sides, const VekBallCell* const* pair) : cells(pair) {
  for (int i = 0; i < 2; ++i) {
    const VekBallCell& cell = *cells[i];
    middles[i] = cell.hasBox ? cell.box : cell.middle, normals[i] = cell.axes[0] * sides[i].GetSide();
    reaches[i] = cell.reach + (middles[i] - cell.middle).Norm(), turns[i] = cell.turn;
  }
  const auto angle = [](double chord) { return 2 * std::asin(std::clamp(chord / 2, 0., 1.)); };
  const double chord = (normals[0] - normals[1]).Norm(), stray = turns[0] + turns[1];
  leastAngle = angle(chord - stray), mostAngle = angle(chord + stray);

  constexpr double kLeastSine = 1e-3;
  const auto addPlane = [this](const VekMathVector& across) {
    extents_[planes_] = GetExtent(0, across) + GetExtent(1, across);
    across_[planes_++] = across;
  };
  const VekMathVector common = normals[0] ^ normals[1];
  const double sine = common.Norm();
  for (const VekMathVector& normal : normals) addPlane(normal);
  if (sine > kLeastSine) addPlane(common / sine);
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
    offsets[i] = normals[i] * height, rooms[i] = std::fabs(height) * turns[i] + more * (1 + turns[i]);
  }
  return CanMeet(offsets, rooms);
}

// Heights are nearly linear in the angles of small cells. Between normals that are nearly parallel they grow beyond all
// bounds: there the height of one contact above the tangent plane of the other one decides.
bool VekSectionCells::CanMeet(const Heights& tell) const {
  constexpr int kSamples = 5;
  constexpr double kUnseen = 0.15, kLeastAngle = 1e-3;  // from 0 and from half a turn
  if (mostAngle < kLeastAngle) return false;
  const double first = std::clamp(leastAngle, kLeastAngle, VekPI - kLeastAngle),
               last = std::min(mostAngle, VekPI - kLeastAngle);
  double low[2] = {DBL_MAX, DBL_MAX}, high[2] = {-DBL_MAX, -DBL_MAX}, depths[2][2], width = 0;
  for (int i = 0; i < 2; ++i) depths[0][i] = DBL_MAX, depths[1][i] = -DBL_MAX;
  bool isAny = false;
  for (int k = 0; k < kSamples; ++k) {
    double angle = first + (last - first) * k / (kSamples - 1), least[2], most[2];
    if (!tell(angle, least, most)) continue;
    const double cosine = std::cos(angle);
    isAny = true;
    for (int i = 0; i < 2; ++i) {
      low[i] = std::min(low[i], least[i]), high[i] = std::max(high[i], most[i]);
      for (const double* const h : {least, most}) {
        const double depth = h[i] - h[1 - i] * cosine;
        depths[0][i] = std::min(depths[0][i], depth), depths[1][i] = std::max(depths[1][i], depth);
        width = std::max(width, std::sqrt(std::max(0., h[0] * h[0] + h[1] * h[1] - 2 * h[0] * h[1] * cosine)));
      }
    }
  }
  if (!isAny) return false;
  for (int i = 0; i < 2; ++i) {
    const double more = kUnseen * (high[i] - low[i]), deeper = kUnseen * (depths[1][i] - depths[0][i]);
    low[i] -= more, high[i] += more, depths[0][i] -= deeper, depths[1][i] += deeper;
  }
  const VekMathVector gap = middles[1] - middles[0];
  if (gap.Norm() > reaches[0] + reaches[1] + (1 + kUnseen) * width) return false;
  for (int i = 0; i < 2; ++i) {
    const double depth = (i == 0 ? gap : -gap) * normals[i],
                 room = width * turns[i] + GetExtent(i, normals[i]) + GetExtent(1 - i, normals[i]);
    if (depth < depths[0][i] - room || depth > depths[1][i] + room) return false;
  }
  return CanMeetAbove(low, high);
}

bool VekSectionCells::CanHold(const VekMathVector& place, double room) const {
  const VekMathVector along = normals[0] ^ normals[1], arm = place - (middles[0] + middles[1]) * 0.5;
  const double sine = along.Norm(), stray = turns[0] + turns[1];
  if (sine <= 2 * stray) return true;
  return std::fabs(arm * along) / sine <=
         room + 0.5 * (GetExtent(0, along / sine) + GetExtent(1, along / sine)) + arm.Norm() * stray / (sine - stray);
}
