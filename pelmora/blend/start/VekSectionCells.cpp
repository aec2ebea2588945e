#include "VekSectionCells.h"

#include <algorithm>
#include <cfloat>

#include "VekBallCell.h"
#include "VekBlendSide.h"
#include "VekMathConstants.h"

VekSectionCells::VekSectionCells(const VekBlendSide* sides, const VekBallCell* const* cells) {
  for (int i = 0; i < 2; ++i) {
    middles[i] = cells[i]->middle, normals[i] = cells[i]->axes[0] * sides[i].GetSide();
    reaches[i] = cells[i]->reach, turns[i] = cells[i]->turn;
  }
  const auto angle = [](double chord) { return 2 * std::asin(std::clamp(chord / 2, 0., 1.)); };
  const double chord = (normals[0] - normals[1]).Norm(), stray = turns[0] + turns[1];
  leastAngle = angle(chord - stray), mostAngle = angle(chord + stray);
}

bool VekSectionCells::CanMeetAbove(const double* low, const double* high) const {
  VekMathVector centres[2];
  double room = 0;
  for (int i = 0; i < 2; ++i) {
    const double height = 0.5 * (low[i] + high[i]), more = 0.5 * (high[i] - low[i]);
    centres[i] = middles[i] + normals[i] * height;
    room += reaches[i] + std::fabs(height) * turns[i] + more * (1 + turns[i]);
  }
  return (centres[0] - centres[1]).SquareNorm() <= room * room;
}

// Heights are nearly linear in the angles of small cells. Between normals that are nearly parallel they grow beyond all
// bounds: there it counts how far one contact lies above the tangent plane of the other one.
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
    const double angle = first + (last - first) * k / (kSamples - 1), cosine = std::cos(angle);
    double least[2], most[2];
    if (!tell(angle, least, most)) continue;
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
                 room = (reaches[i] + width) * turns[i] + reaches[1 - i] * std::min(1., mostAngle + turns[1 - i]);
    if (depth < depths[0][i] - room || depth > depths[1][i] + room) return false;
  }
  return CanMeetAbove(low, high);
}
