#include "VekFacingStrips.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekMathAxis.h"
#include "VekMathConstants.h"

namespace {

constexpr double kStrip = 1e-6 * Vek2PI;

// The angles that a shape covers, from a start on. A shape on the axis covers all, and is a strip itself.
struct Turn {
  double start = 0, angle = Vek2PI;
  bool isBackward = false, isFull = true, isOnAxis = false;

  void SetShares(double from, double to, double* shares) const {  // of angles from the start
    shares[0] = isOnAxis ? 0 : isBackward ? 1 - to / angle : from / angle;
    shares[1] = isOnAxis ? 1 : isBackward ? 1 - from / angle : to / angle;
  }
};

double Wrap(double angle) {
  const double turned = angle - Vek2PI * std::floor(angle / Vek2PI);
  return turned > Vek2PI - kStrip ? 0 : turned;
}

std::optional<Turn> FindTurn(const VekMathAxis& axis, const VekPlaceOfTurn& place, double resolution) {
  constexpr int kSamples = 32;
  const VekMathVector up = axis.GetThirdDirection();
  const auto getAside = [&](double turn, double profile) {
    const VekMathVector way = place(turn, profile) - axis.GetOrigin();
    return way - (way * up) * up;
  };
  double widest = 0, radius = 0;
  for (int i = 0; i <= kSamples; ++i)
    if (const double r = getAside(0, i / double{kSamples}).Norm(); r > radius)
      radius = r, widest = i / double{kSamples};
  Turn turn;
  const double same = 0.01 * resolution;
  if (radius <= same) return turn.isOnAxis = true, turn;
  const VekMathVector first = getAside(0, widest) / radius;
  for (int i = 0; i <= kSamples; ++i) {
    const VekMathVector aside = getAside(0, i / double{kSamples});
    if ((aside ^ first).Norm() > same || aside * first < -same) return std::nullopt;
  }
  const VekMathVector quarter = getAside(0.25, widest);
  const double angle = 4 * std::atan2((first ^ quarter) * up, first * quarter);
  turn.angle = std::min(std::fabs(angle), Vek2PI), turn.isBackward = angle < 0;
  turn.isFull = (Vek2PI - turn.angle) * radius <= resolution;
  turn.start = std::atan2(first * axis.GetSecondDirection(), first * axis.GetFirstDirection()) + std::min(angle, 0.);
  return turn.angle > kStrip ? std::optional(turn) : std::nullopt;
}

}  // namespace

std::vector<VekFacingStrips> VekFindFacingStrips(const VekMathAxis& axis, const VekPlaceOfTurn places[2],
                                                 bool wantsFarthest, double resolution) {
  const std::optional<Turn> turns[2] = {FindTurn(axis, places[0], resolution), FindTurn(axis, places[1], resolution)};
  if (!turns[0] || !turns[1]) return {};
  const Turn &a = *turns[0], &b = *turns[1];
  const double ahead = a.isOnAxis || b.isOnAxis ? 0 : Wrap(b.start - a.start + (wantsFarthest ? VekPI : 0));
  std::vector<VekFacingStrips> strips;
  const auto add = [&](double onFirst, double onSecond) {
    strips.push_back({{}, !strips.empty()});
    a.SetShares(onFirst, onFirst + kStrip, strips.back().shares[0]);
    b.SetShares(onSecond, onSecond + kStrip, strips.back().shares[1]);
  };
  for (const double offset : {ahead, ahead - Vek2PI}) {
    const double from = std::max(0., offset);
    if (strips.empty() && std::min(a.angle, offset + b.angle) - from > kStrip) add(from, from - offset);
  }
  if (a.isFull || b.isFull) return strips;
  const double gaps[2] = {Wrap(ahead - a.angle), Wrap(-ahead - b.angle)};
  const int nearer = gaps[0] <= gaps[1] ? 0 : 1;
  for (const int gap : {nearer, 1 - nearer})
    if (gaps[gap] < VekPI) gap == 0 ? add(a.angle - kStrip, 0) : add(0, b.angle - kStrip);
  return strips;
}
