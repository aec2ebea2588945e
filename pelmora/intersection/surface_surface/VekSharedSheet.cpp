/*
 * Finds the parameter ranges that two coinciding surfaces have in common, in one of two ways. For
 * canonical surfaces of one type, a single place and its tangents give a linear map from each
 * parameter of the first to that of the second, and the ranges are cut with each other through
 * that map. For copies the map is equality, so the overlap of the ranges is taken directly. Either
 * way the stretches are only a proposal until sampled places of both surfaces prove to lie within
 * the resolution.
 */
#include "VekSharedSheet.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekCanonicalSurface.h"
#include "VekMathVector.h"
#include "VekSpreadOverArcs.h"
#include "VekSurSurPair.h"

std::optional<VekSharedSheet> VekSharedSheet::Find(const VekSurSurPair& pair, double near) {
  const VekCanonicalSurface* sheets[2];
  for (int i = 0; i < 2; ++i) {
    const VekSurface* const basic = pair.surface[i]->GetBasicSurface();
    if (!basic->IsATypeOf(VekCanonicalSurface::kType)) return std::nullopt;
    sheets[i] = static_cast<const VekCanonicalSurface*>(basic);
  }
  if (pair.surface[0] == pair.surface[1] || sheets[0]->GetType() != sheets[1]->GetType()) return std::nullopt;
  // One place of both reports how the parameters correspond. A pole at this place is very unlikely.
  constexpr double kAside[2] = {0.3713, 0.4127};
  double x[4];
  for (int d = 0; d < 2; ++d) x[d] = std::lerp(pair.domain.GetMin(d), pair.domain.GetMax(d), kAside[d]);
  VekSurParam there;
  // Inverted within the widest limits and not within the second domain, since the place may lie
  // outside the part that the pair uses. It only has to fix the map.
  if (!sheets[1]->InvertPoint(pair.EvalPoint(0, x), sheets[1]->GetMaxLimits(), there)) return std::nullopt;
  there.GetParams(x[2], x[3]);
  VekMathVector along[2][2];
  for (int i = 0; i < 2; ++i) {
    pair.surface[i]->EvalFirstDeriv(pair.CreateParam(i, x), along[i][0], along[i][1]);
    for (VekMathVector& tangent : along[i]) tangent.Normalize();
  }
  VekSharedSheet sheet;
  for (int d = 0; d < 2; ++d) {
    constexpr double kParallel = 0.999;  // what differs less shows in the gap
    const double cosine = along[0][d] * along[1][d];
    // 0.999 allows about 2.6 degrees between the tangents. Opposite directions pass as well, and
    // their sign goes into the factor.
    if (std::fabs(cosine) < kParallel) return std::nullopt;
    const double factor = std::copysign(sheets[1]->GetParamUnit(d + 1) / sheets[0]->GetParamUnit(d + 1), cosine);
    // The shift makes the map meet the inverted place: with factor -1, x[d] = 2 and x[2 + d] = 8
    // it is 10, so that 2 goes to 8 again.
    if (!sheet.FindStretches(pair, d, factor, x[2 + d] - factor * x[d],
                             d == 0 ? sheets[1]->GetPeriodU() : sheets[1]->GetPeriodV(), near))
      return std::nullopt;
  }
  return sheet.IsOne(pair) ? std::optional(sheet) : std::nullopt;
}

std::optional<VekSharedSheet> VekSharedSheet::FindCopy(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return std::nullopt;
  constexpr double kLeastWidth = 100;  // in resolutions
  constexpr int kSteps = 16;
  VekSharedSheet sheet;
  std::vector<double> places[2];
  for (const int d : {0, 1}) {
    const double low = std::max(pair.domain.GetMin(d), pair.domain.GetMin(d + 2)),
                 high = std::min(pair.domain.GetMax(d), pair.domain.GetMax(d + 2));
    // The slower surface sets the bound, as it needs the wider range for the same length. Ranges
    // that do not overlap give a negative width and end here too.
    if (high - low < kLeastWidth * pair.resolution / std::min(pair.speed[d], pair.speed[d + 2])) return std::nullopt;
    sheet.stretches_[d] = {{{{low, high}, {low, high}}, true}};
    places[d] = VekSpreadOverArcs(pair.surface[0], d, low, high, kSteps);
    std::ranges::copy(VekSpreadOverArcs(pair.surface[1], d, low, high, kSteps), std::back_inserter(places[d]));
    // Sorted first, because std::unique drops only neighbours that are equal.
    std::ranges::sort(places[d]);
    places[d].erase(std::unique(places[d].begin(), places[d].end()), places[d].end());
  }
  const auto isOne = [&](size_t parts) {
    // With 34 places and 4 parts the step is 1 + 8 = 9, which visits 0, 9, 18 and 27. When parts
    // exceeds the number of places the quotient is 0, so the step is 1 and no place is left out.
    const size_t steps[2] = {1 + places[0].size() / parts, 1 + places[1].size() / parts};
    for (size_t i = 0; i < places[0].size(); i += steps[0])
      for (size_t j = 0; j < places[1].size(); j += steps[1]) {
        const double x[4] = {places[0][i], places[1][j], places[0][i], places[1][j]};
        if (pair.ComputeGap(x) > pair.resolution) return false;
      }
    return true;
  };
  constexpr size_t kFew = 4;  // they exclude nearly all other surfaces
  return isOne(kFew) && isOne(places[0].size() + places[1].size()) ? std::optional(sheet) : std::nullopt;
}

bool VekSharedSheet::FindStretches(const VekSurSurPair& pair, int parameter, double factor, double shift, double period,
                                   double most) {
  // The tolerance becomes a width in the parameter of the second surface, where the ranges are
  // compared.
  const double own[2] = {pair.domain.GetMin(parameter), pair.domain.GetMax(parameter)},
               other[2] = {pair.domain.GetMin(parameter + 2), pair.domain.GetMax(parameter + 2)},
               near = most * pair.resolution / pair.speed[parameter + 2];
  double image[2] = {factor * own[0] + shift, factor * own[1] + shift};
  if (factor < 0) std::swap(image[0], image[1]);
  // The turns that can bring the image onto the other range. An image from 0 to 4 with period 6.28
  // meets 5 to 9 only at turn 1, as 6.28 to 9, which is 0 to 2.72 on the first surface. Without a
  // period, turn 0 alone is tried.
  const int first = period > 0 ? static_cast<int>(std::ceil((other[0] - near - image[1]) / period)) : 0,
            last = period > 0 ? static_cast<int>(std::floor((other[1] + near - image[0]) / period)) : 0;
  std::vector<Stretch>& all = stretches_[parameter];
  for (int turn = first; turn <= last; ++turn) {
    const double turned = shift + turn * period;
    double ends[2] = {std::max(other[0], image[0] + turn * period), std::min(other[1], image[1] + turn * period)};
    if (ends[1] < ends[0] - near) continue;
    Stretch stretch{{}, ends[1] > ends[0] + near};
    // The ends may have crossed by up to `near`, so their middle is taken and put back into the
    // range.
    if (!stretch.hasWidth) ends[0] = ends[1] = std::clamp(0.5 * (ends[0] + ends[1]), other[0], other[1]);
    for (int i = 0; i < 2; ++i) {
      // A negative factor reverses one side, so that equal indices still mean one place. With
      // factor -1 and shift 10, ends of 7 and 10 are stored as 10 and 7, next to 0 and 3 on the
      // first surface.
      const double end = ends[factor < 0 ? 1 - i : i];
      stretch.ends[1][i] = end;
      stretch.ends[0][i] = std::clamp((end - turned) / factor, own[0], own[1]);
    }
    all.push_back(stretch);
  }
  constexpr int kTurns[3] = {0, -1, 1};
  // Where they share more, an end of one stretch is also an end of the other, seen across the seam.
  const auto isInOther = [&](const Stretch& place) {
    return !place.hasWidth && std::any_of(all.begin(), all.end(), [&](const Stretch& wide) {
      const double low = std::min(wide.ends[1][0], wide.ends[1][1]) - near,
                   high = std::max(wide.ends[1][0], wide.ends[1][1]) + near;
      return wide.hasWidth && std::any_of(&kTurns[0], &kTurns[3], [&](int turns) {
               const double value = place.ends[1][0] + turns * period;
               return value >= low && value <= high;
             });
    });
  };
  all.erase(std::remove_if(all.begin(), all.end(), isInOther), all.end());
  return !all.empty();
}

// Whether the surfaces keep within the resolution of each other.
bool VekSharedSheet::IsOne(const VekSurSurPair& pair) const {
  // Equal fractions between the ends give matching places on both sides, even where one runs
  // backwards. Empty lists would pass without a test, hence Find gives up before this when a
  // parameter has no stretch.
  constexpr int kSteps = 6;
  for (const Stretch& u : stretches_[0])
    for (const Stretch& v : stretches_[1])
      for (int i = 0; i <= kSteps; ++i)
        for (int j = 0; j <= kSteps; ++j) {
          double x[4];
          for (int side = 0; side < 2; ++side) {
            x[2 * side] = std::lerp(u.ends[side][0], u.ends[side][1], static_cast<double>(i) / kSteps);
            x[2 * side + 1] = std::lerp(v.ends[side][0], v.ends[side][1], static_cast<double>(j) / kSteps);
          }
          if (pair.ComputeGap(x) > pair.resolution) return false;
        }
  return true;
}
