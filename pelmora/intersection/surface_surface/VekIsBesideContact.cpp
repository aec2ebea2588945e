#include "VekIsBesideContact.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "VekCommonNormal.h"
#include "VekCurvesByPlace.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekIntersectionSurSurGen.h"

namespace {

// The part of the first parameter plane that straight ways of contact from a place can reach: a strip along the
// tangent, as wide as the surfaces touch there. It widens, for they may bend apart more slowly farther on.
class ContactStrip {
 public:
  ContactStrip(const VekSurSurPair& pair, const double* x, const double* tangent) : pair_(pair) {
    // What lies behind a seam is near, too.
    for (const int turnsU : {0, 1, -1})
      for (const int turnsV : {0, 1, -1}) {
        if ((turnsU != 0 && !pair.features[0].IsClosed(0)) || (turnsV != 0 && !pair.features[0].IsClosed(1))) continue;
        places_.push_back(
            {x[0] + turnsU * pair.domain.GetInterval(0).Length(), x[1] + turnsV * pair.domain.GetInterval(1).Length()});
      }
    if (!tangent) return;
    const double way[2] = {tangent[0] * pair.speed[0], tangent[1] * pair.speed[1]}, length = std::hypot(way[0], way[1]);
    for (int k = 0; k < 2; ++k)  // at a pole a short way leads to any longitude
      if (length == 0 || pair.IsPole(k, pair.domain.GetMin(k)) || pair.IsPole(k, pair.domain.GetMax(k))) return;
    along_[0] = way[0] / length, along_[1] = way[1] / length;
    constexpr double kFirst = 30, kGrowth = 2;  // in resolutions
    for (double distance = kFirst * pair.resolution; distance < pair.reach; distance *= kGrowth)
      if (HavePartedAcross(x, distance) && HavePartedAcross(x, -distance)) {
        width_ = distance;
        return;
      }
  }

  bool MayReach(const VekCurvesByPlace::Reach& reach) const {
    constexpr double kWider = 8, kWidens = 0.1;
    if (width_ == HUGE_VAL) return true;
    return std::ranges::any_of(places_, [&](const auto& place) {
      double middle[2], half[2];
      for (size_t k = 0; k < 2; ++k) {
        middle[k] = (0.5 * (reach.low[k] + reach.high[k]) - place[k]) * pair_.speed[k];
        half[k] = 0.5 * (reach.high[k] - reach.low[k]) * pair_.speed[k];
      }
      const double across = std::fabs(middle[1] * along_[0] - middle[0] * along_[1]) -
                            (half[1] * std::fabs(along_[0]) + half[0] * std::fabs(along_[1])),
                   along = std::fabs(middle[0] * along_[0] + middle[1] * along_[1]) + half[0] * std::fabs(along_[0]) +
                           half[1] * std::fabs(along_[1]);
      return across <= kWider * width_ + kWidens * along;
    });
  }

 private:
  bool HavePartedAcross(const double* x, double distance) const {
    double beside[4] = {x[0] - distance * along_[1] / pair_.speed[0], x[1] + distance * along_[0] / pair_.speed[1],
                        x[2], x[3]};
    return !pair_.Project(0, beside);
  }

  const VekSurSurPair& pair_;
  std::vector<std::array<double, 2>> places_;
  double along_[2] = {}, width_ = HUGE_VAL;
};

}  // namespace

bool VekIsBesideContact(const VekSurSurPair& pair, const std::vector<VekSurSurCurveRef>& curves,
                        VekCurvesByPlace& byPlace, const double* x, const double* tangent) {
  constexpr double kLeastStep = 100;                 // in resolutions
  constexpr double kAlong = 0.1, kAlongFlat = 0.75;  // sines of angles
  if (curves.empty()) return false;
  const bool isFlat = VekIsFlatContact(pair, x);
  const ContactStrip strip(pair, x, tangent);
  return std::ranges::any_of(byPlace.Find([&](const auto& reach) { return strip.MayReach(reach); }), [&](size_t rank) {
    const VekSurSurCurveRef& curve = curves[rank];
    double foot[4], ahead[4], there[4];
    const bool isBorder = curve->GetCreatorFlag() == VekIntersectionSurSurGen::CurveOnBorder;
    if (!curve->IsContact() && !(isFlat && (isBorder || curve->IsCrease()))) return false;
    const double away = pair.FindFoot(*curve->GetDefinitionPoints(), x, foot),
                 step = std::max(away, kLeastStep * pair.resolution);
    if (!pair.KeepsTouching(x, foot)) return false;
    if (isFlat && (!tangent || away <= kBesideContact * pair.resolution)) return true;
    for (const double sense : {1., -1.}) {
      for (int k = 0; k < 4; ++k) ahead[k] = x[k] + sense * step / pair.ComputeLength(tangent) * tangent[k];
      if (std::fabs(pair.FindFoot(*curve->GetDefinitionPoints(), ahead, there) - away) <=
          (isFlat ? kAlongFlat : kAlong) * step)
        return true;
    }
    return false;
  });
}
