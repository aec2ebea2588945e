#include "VekBlendTwists.h"

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekMathVector.h"

namespace {

// Places looked at between two rows, and halvings of the step in which a twist begins or ends.
constexpr int kPerInterval = 8, kHalvings = 40;
// What counts as moving backwards, as a part of the section's fastest motion.
constexpr double kNoise = 1e-9;

int FindKind(const VekBlendArc& arc, const VekBlendLayout& layout, double t) {
  std::vector<double> row(static_cast<size_t>(layout.size)), moves(row.size());
  arc.Eval(t, row.data(), moves.data());
  const VekMathVector centre(&row[size_t(layout.centre)]), dCentre(&moves[size_t(layout.centre)]);
  VekMathVector arms[2], dArms[2];
  for (int i = 0; i < 2; ++i) {
    const size_t point = static_cast<size_t>(layout.contacts[i].point);
    arms[i] = VekMathVector(&row[point]) - centre, dArms[i] = VekMathVector(&moves[point]) - dCentre;
  }
  VekMathVector normal = arms[0] ^ arms[1];
  const double width = normal.Norm(), radius = arms[0].Norm();
  if (width <= kNoise * radius * radius) return VekBlendNoTwist;  // closed, or a half turn: no plane
  normal /= width;
  // A point of the section at the arm q moves by s - q * turn across the plane of the section.
  const VekMathVector turn = ((dArms[0] ^ arms[1]) + (arms[0] ^ dArms[1])) / width;
  const double s = normal * dCentre;
  const double sense = s < 0 ? -1 : 1, first = sense * (s - arms[0] * turn), second = sense * (s - arms[1] * turn);
  // Between the contacts the slowest point stands towards the turn, when the section reaches there.
  const VekMathVector across = normal ^ arms[0], down = turn * sense;
  const double x = down * arms[0] / radius, y = down * across / radius, at = std::atan2(y, x);
  const double inside = at > 0 && at < row[size_t(layout.angle)] ? sense * s - radius * std::hypot(x, y) : first;
  const double least = -kNoise * (std::fabs(s) + radius * turn.Norm());
  if (first < least && second < least) return VekBlendBothTwist;
  if (first < least) return VekBlendFirstTwists;
  if (second < least) return VekBlendSecondTwists;
  return inside < least ? VekBlendTwistsInside : VekBlendNoTwist;
}

}  // namespace

std::vector<VekBlendTwistZone> VekFindTwists(const VekBlendArc& arc, const VekBlendLayout& layout) {
  std::vector<VekBlendTwistZone> zones;
  const auto isTwisted = [&](double t) { return FindKind(arc, layout, t) != VekBlendNoTwist; };
  double last = 0;
  bool was = false;
  for (int i = 0; i + 1 < arc.GetNumberOfRows(); ++i)
    // Ends of rows are looked at from inside: a section may be closed there.
    for (int k = 0; k < kPerInterval; ++k) {
      const double t = arc.GetParam(i) + (arc.GetParam(i + 1) - arc.GetParam(i)) * (k + 0.5) / kPerInterval;
      const int kind = FindKind(arc, layout, t);
      const bool is = kind != VekBlendNoTwist;
      if (is != was) {
        double sound = was ? t : last, twisted = was ? last : t;
        for (int step = 0; step < kHalvings && (i > 0 || k > 0); ++step) {
          const double middle = 0.5 * (sound + twisted);
          (isTwisted(middle) ? twisted : sound) = middle;
        }
        if (is)
          zones.push_back({i == 0 && k == 0 ? 0 : twisted, arc.GetLength(), kind});
        else
          zones.back().end = twisted;
      } else if (is && zones.back().kind != kind) {
        zones.back().kind = zones.back().kind == VekBlendTwistsInside ? kind
                            : kind == VekBlendTwistsInside            ? zones.back().kind
                                                                      : VekBlendBothTwist;
      }
      last = t, was = is;
    }
  return zones;
}
