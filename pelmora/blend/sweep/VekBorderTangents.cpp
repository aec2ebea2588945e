/*
 * Walks along one border of a surface and finds where the height of the other surface over the
 * tangent passes through zero. FindTangents turns a place of the border into tangents, with at
 * most one for each pair of section places in a plane. Compare matches those of two places by
 * MeasureLeap, halves the step where the match is in doubt, and interpolates a segment at each
 * change of sign. The results gather in segments_ until FindSegments hands them out.
 */
#include "VekBorderTangents.h"

#include <algorithm>
#include <cmath>

// Keeps references to the sides, samples and domain, so these must outlive the object. The two
// parameters of a surface follow each other: if they are 2 and 3 and held is 3, free_ is 2 * 2 + 1
// - 3 = 2. As it uses own_, that member has to be declared first.
VekBorderTangents::VekBorderTangents(const VekBlendSides& sides, const std::vector<VekSideSamples>& samples,
                                     const VekMathIntervalND& domain, int held, double end)
    : sides_(sides),
      samples_(samples),
      domain_(domain),
      held_(held),
      end_(end),
      own_(held < sides.GetParam(1) ? 0 : 1),
      free_(2 * sides.GetParam(own_) + 1 - held) {}

std::vector<VekBorderTangents::Unknowns> VekBorderTangents::FindSegments() {
  constexpr int kSteps = 32, kHalvings = 9;  // the latter only where tangents begin, end or leap
  segments_.clear();
  // What ends one step begins the next, so each of the 33 places is evaluated once here.
  Tangents last = FindTangents(0);
  for (int k = 1; k <= kSteps; ++k) {
    Tangents next = FindTangents(double(k) / kSteps);
    Compare((k - 1.) / kSteps, last, double(k) / kSteps, next, kHalvings);
    last = std::move(next);
  }
  return std::move(segments_);
}

VekBorderTangents::Tangents VekBorderTangents::FindTangents(double part) const {
  const int other = 1 - own_, from = sides_.GetParam(own_);
  double uv[2];
  uv[held_ - from] = end_, uv[free_ - from] = std::lerp(domain_.GetMin(free_), domain_.GetMax(free_), part);
  const VekMathVector place = sides_[own_].EvalPoint(uv), normal = sides_[own_].EvalNormalToBlend(uv);
  Tangents tangents;
  for (const double plane : samples_[2].FindPlanesThrough(place)) {
    VekMathVector spine[2];
    sides_[2].EvalCurve(plane, spine, 1);
    // At right angles to both the spine and the normal: the direction of the tangent within the
    // plane.
    const VekMathVector along = spine[1] ^ normal;
    const std::vector<VekSideSamples::Place> section = samples_[size_t(other)].Cross(spine[0], spine[1]);
    for (size_t i = 1; i < section.size(); i += 2) {
      const VekSideSamples::Place &a = section[i - 1], &b = section[i];
      // Slopes of 3 and -1 put the parallel place at 3/4 of the way from a to b. Equal slopes give
      // no usable part, and the next line skips them.
      const double before = a.N * along, behind = b.N * along, to = before / (before - behind);
      if ((before < 0) == (behind < 0)) continue;
      Tangent tangent{Unknowns(size_t(domain_.GetDimension())), (a.P + (b.P - a.P) * to - place) * normal};
      for (int k = 0; k < 2; ++k) {
        tangent.x[size_t(from + k)] = uv[k];
        tangent.x[size_t(sides_.GetParam(other) + k)] = std::lerp(a.param[k], b.param[k], to);
      }
      tangent.x[size_t(sides_.GetParam(2))] = plane;
      tangents.push_back(std::move(tangent));
    }
  }
  return tangents;
}

// The largest difference of an unknown, as a part of its range.
double VekBorderTangents::MeasureLeap(const Tangent& a, const Tangent& b) const {
  double most = 0;
  for (int k = 0; k < domain_.GetDimension(); ++k)
    if (k != held_) most = std::max(most, std::fabs(a.x[size_t(k)] - b.x[size_t(k)]) / domain_.GetInterval(k).Length());
  return most;
}

// Adds the segments between two places of the border: there the height of a tangent's surface changes its sign.
void VekBorderTangents::Compare(double low, const Tangents& before, double high, const Tangents& behind, int halvings) {
  constexpr double kMostLeap = 0.1;
  std::vector<Unknowns> found;
  bool isClear = before.size() == behind.size();
  for (const Tangent& a : behind) {
    const auto b = std::min_element(before.begin(), before.end(), [&](const Tangent& one, const Tangent& other) {
      return MeasureLeap(a, one) < MeasureLeap(a, other);
    });
    if (b == before.end()) break;
    isClear = isClear && MeasureLeap(a, *b) <= kMostLeap;
    // A height of zero counts as positive, so the divisor below cannot be zero once the signs
    // differ.
    if ((a.height < 0) == (b->height < 0)) continue;
    // Starts as a copy of a and is then moved towards b: heights of 1 and -3 take it a quarter of
    // the way.
    found.push_back(a.x);
    for (size_t k = 0; k < a.x.size(); ++k)
      found.back()[k] = std::lerp(a.x[k], b->x[k], a.height / (a.height - b->height));
  }
  if (isClear || halvings == 0) {
    segments_.insert(segments_.end(), found.begin(), found.end());
    return;
  }
  const double middle = 0.5 * (low + high);
  // Evaluated once and passed to both halves, as there is no map of known places here.
  const Tangents between = FindTangents(middle);
  Compare(low, before, middle, between, halvings - 1), Compare(middle, between, high, behind, halvings - 1);
}
