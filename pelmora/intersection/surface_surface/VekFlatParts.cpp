#include "VekFlatParts.h"

#include <algorithm>
#include <cmath>

#include "VekBoxTree.h"
#include "VekMathBox.h"
#include "VekMathIntervalND.h"
#include "VekMathVector.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

constexpr double kExact = 0.01;  // in resolutions: how well a plane stands for a part

// What a surface has between two of its lines, in one plane.
struct Strip {
  int k;  // the unknown that is constant on both lines
  double low, high;
  VekMathPoint origin;
  VekMathVector normal;
};

constexpr double kInCell[] = {0.0371, 0.5127, 0.9683};

// Where one of them is not flat, it nearly always bends at the first place.
bool LiesInPlane(const VekSurSurPair& pair, Strip& strip, const std::vector<double>& across) {
  constexpr double kMostBend = 1000;  // of a polynomial of degree 5, in its largest deviation from a plane
  const int side = strip.k / 2;
  const double most = kExact * pair.resolution;
  bool isFirst = true;
  for (size_t i = 0; i + 1 < across.size(); ++i)
    for (const double s : kInCell)
      for (const double t : kInCell) {
        double x[4];
        x[strip.k] = std::lerp(strip.low, strip.high, s), x[strip.k ^ 1] = std::lerp(across[i], across[i + 1], t);
        VekSurEvalLocal there;
        pair.surface[side]->Eval(pair.CreateParam(side, x),
                                 VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv |
                                     (isFirst ? VekSurEvalCommand::EvalSecondDeriv : 0),
                                 there);
        VekMathPoint place;
        VekMathVector u, v;
        there.GetPoint(place), there.GetFirstDeriv(u, v);
        const VekMathVector normal = u ^ v;
        if (isFirst) {
          strip.origin = place, strip.normal = normal, isFirst = false;
          if (!(strip.normal.Norm() > 0)) return false;
          strip.normal.Normalize();
          VekMathVector bends[3];
          there.GetSecondDeriv(bends[0], bends[1], bends[2]);
          const double along = strip.high - strip.low, beside = across[i + 1] - across[i];
          const double sizes[2] = {strip.k % 2 ? beside : along, strip.k % 2 ? along : beside};
          if (std::fabs(bends[0] * strip.normal) * sizes[0] * sizes[0] > kMostBend * most ||
              std::fabs(bends[2] * strip.normal) * sizes[1] * sizes[1] > kMostBend * most)
            return false;
        }
        if (std::fabs((place - strip.origin) * strip.normal) > most || !(normal * strip.normal > 0)) return false;
      }
  return true;
}

// Whether a cell beside one of its two lines lies in the same plane.
bool GoesOn(const VekSurSurPair& pair, const Strip& strip, const std::vector<double>& along,
            const std::vector<double>& across) {
  const int side = strip.k / 2;
  const auto isLevel = [&](double low, double high, double from, double to) {
    for (const double s : {0.5, 0.1, 0.9})
      for (const double t : {0.5, 0.1, 0.9}) {
        double x[4];
        x[strip.k] = std::lerp(low, high, s), x[strip.k ^ 1] = std::lerp(from, to, t);
        if (std::fabs((pair.EvalPoint(side, x) - strip.origin) * strip.normal) > kExact * pair.resolution) return false;
      }
    return true;
  };
  const auto low = std::ranges::find(along, strip.low), high = std::ranges::find(along, strip.high);
  for (size_t i = 0; i + 1 < across.size(); ++i)
    if ((low != along.begin() && isLevel(*(low - 1), *low, across[i], across[i + 1])) ||
        (high + 1 != along.end() && isLevel(*high, *(high + 1), across[i], across[i + 1])))
      return true;
  return false;
}

// Nothing where a flat part is more than a strip.
std::vector<Strip> FindStrips(const VekSurSurPair& pair, int side) {
  std::vector<Strip> strips;
  const std::vector<double> breaks[2] = {pair.FindBreaks(2 * side), pair.FindBreaks(2 * side + 1)};
  for (const int d : {0, 1}) {
    const size_t known = strips.size();
    for (size_t i = 0; i + 1 < breaks[d].size(); ++i) {
      Strip strip{2 * side + d, breaks[d][i], breaks[d][i + 1], {}, {}};
      if (!LiesInPlane(pair, strip, breaks[1 - d])) continue;
      const bool goesOn =
          strips.size() > known && strips.back().high == strip.low &&
          std::fabs((strip.origin - strips.back().origin) * strip.normal) <= kExact * pair.resolution &&
          std::fabs((strip.origin - strips.back().origin) * strips.back().normal) <= kExact * pair.resolution &&
          strip.normal * strips.back().normal > 0;
      if (goesOn)
        strips.back().high = strip.high;
      else
        strips.push_back(strip);
    }
    if (known > 0 && strips.size() > known) return {};
    for (const Strip& strip : strips)
      if (strip.k % 2 == d && GoesOn(pair, strip, breaks[d], breaks[1 - d])) return {};
    if (strips.size() == 1 && strips[0].low == breaks[d].front() && strips[0].high == breaks[d].back()) break;
  }
  return strips;
}

}  // namespace

std::vector<VekMathIntervalND> VekFindFlatParts(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return {};
  std::vector<Strip> strips[2];
  std::vector<VekMathBox> boxes[2];
  const auto cut = [&](const Strip& strip, VekMathIntervalND& part) {
    part.SetInterval(strip.k, VekMathInterval(strip.low, strip.high));
  };
  for (const int side : {0, 1}) {
    strips[side] = FindStrips(pair, side);
    if (strips[side].empty()) return {};
    for (const Strip& strip : strips[side]) {
      VekMathIntervalND part = pair.domain;
      cut(strip, part);
      boxes[side].emplace_back();
      pair.surface[side]->GetBoundingBox(pair.GetLimits(side, part), boxes[side].back());
    }
  }
  std::vector<VekMathIntervalND> parts;
  for (const auto& [i, j] : VekBoxTree::FindNear(VekBoxTree(boxes[0]), VekBoxTree(boxes[1]), pair.resolution)) {
    const Strip &a = strips[0][static_cast<size_t>(i)], &b = strips[1][static_cast<size_t>(j)];
    constexpr double kAlike = 0.99;  // what is tilted less is compared place by place
    if (std::fabs(a.normal * b.normal) < kAlike) continue;
    parts.push_back(pair.domain);
    cut(a, parts.back()), cut(b, parts.back());
  }
  return parts;
}
