// Cuts a track where it crosses creases of the surfaces: arcs are smooth, the curve there is not.

#include <cmath>

#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurSurPair.h"
#include "pelmora/intersection/VekSurSurResultCurve.h"

namespace {

using Track = VekMathSetOfPointsNDWithVectors;
constexpr double kInfinite = 1e300;

// A row of patches owns its low border, so the last value below a crease stands for the crease seen from there.
double JustBelow(double value) { return std::nextafter(value, -kInfinite); }

// The place of a crease between two neighbours of a track. False where the curve cannot be met there.
bool Meet(const VekSurSurPair& pair, const VekSurSurPair::Crease& crease, const double* a, const double* b, double* x) {
  const double ratio = (crease.value - a[crease.k]) / (b[crease.k] - a[crease.k]);
  double normal[4] = {};
  normal[crease.k] = 1;
  for (int k = 0; k < 4; ++k) x[k] = a[k] + ratio * (b[k] - a[k]);
  if (pair.system->SolveOnHyperPlane(pair.domain, normal, -crease.value, x) != VekMathOK) return false;
  x[crease.k] = crease.value;
  return true;
}

// Adds a place with the tangent that leads the way from `before`, or to `after`.
void AddEnd(const VekSurSurPair& pair, Track& track, const double* x, const double* before, const double* after) {
  double t[4], dot = 0;
  pair.system->EvalTangent(x, t);
  for (int k = 0; k < 4; ++k) dot += t[k] * (after[k] - before[k]);
  for (double& c : t) c = dot < 0 ? -c : c;
  track.AddPointWithVector(x, t);
}

}  // namespace

std::vector<std::unique_ptr<VekSurSurResultCurve>> VekSurSurResultCurve::MakeCurves(
    std::shared_ptr<VekSurSurPair> pair, std::unique_ptr<VekMathSetOfPointsND> track, int creatorFlag) {
  std::vector<std::unique_ptr<VekSurSurResultCurve>> curves;
  const auto* whole = dynamic_cast<const Track*>(track.get());
  std::vector<std::unique_ptr<Track>> pieces;
  if (whole && !pair->creases.empty()) {
    pieces.push_back(std::make_unique<Track>(4));
    const int n = whole->GetNumberOfPoints();
    double x[4], t[4];
    whole->GetPointWithVector(0, x, t);
    pieces.back()->AddPointWithVector(x, t);
    for (int i = 1; i < n; ++i) {
      whole->GetPointWithVector(i, x, t);
      // The nearest crease first, as long as one lies on the way.
      for (bool goesOn = true; goesOn;) {
        goesOn = false;
        double from[4], meeting[4], least = 2;
        const VekSurSurPair::Crease* next = nullptr;
        pieces.back()->GetPoint(pieces.back()->GetNumberOfPoints() - 1, from);
        for (const VekSurSurPair::Crease& crease : pair->creases) {
          const double a = from[crease.k], b = x[crease.k];
          if (!((a < JustBelow(crease.value) && b >= crease.value) || (a > crease.value && b < crease.value))) continue;
          const double ratio = (crease.value - a) / (b - a);
          if (ratio < least) least = ratio, next = &crease;
        }
        if (!next || !Meet(*pair, *next, from, x, meeting)) break;
        const bool upwards = x[next->k] >= next->value;
        double sides[2][4];
        for (int k = 0; k < 4; ++k) sides[0][k] = sides[1][k] = meeting[k];
        sides[upwards ? 0 : 1][next->k] = JustBelow(next->value);
        AddEnd(*pair, *pieces.back(), sides[0], from, sides[0]);
        pieces.push_back(std::make_unique<Track>(4));
        if (least < 1) {
          AddEnd(*pair, *pieces.back(), sides[1], sides[1], x);
          goesOn = true;
        }
      }
      if (pieces.back()->GetNumberOfPoints() > 0 || i + 1 < n) pieces.back()->AddPointWithVector(x, t);
    }
    // The seam of a closed track is no corner.
    double first[4], last[4];
    whole->GetPoint(0, first), whole->GetPoint(n - 1, last);
    if (pieces.size() > 1 && std::equal(first, first + 4, last)) {
      pieces.back()->AddSet(*pieces.front(), 1);
      pieces.front() = std::move(pieces.back());
      pieces.pop_back();
    }
  }
  if (pieces.size() < 2) {
    curves.push_back(std::make_unique<VekSurSurResultCurve>(std::move(pair), std::move(track), creatorFlag));
    if (!pieces.empty()) curves.back()->FindSmoothPart();
    return curves;
  }
  for (auto& piece : pieces)
    if (piece->GetNumberOfPoints() > 1) {
      curves.push_back(std::make_unique<VekSurSurResultCurve>(pair, std::move(piece), creatorFlag));
      curves.back()->FindSmoothPart();
    }
  return curves;
}

void VekSurSurResultCurve::FindSmoothPart() {
  smoothPart_ = std::make_unique<VekMathIntervalND>(pair_->domain);
  const double* middle = (*track_)[track_->GetNumberOfPoints() / 2];
  const double* first = (*track_)[0];
  for (const VekSurSurPair::Crease& crease : pair_->creases) {
    // Of a track of two points either end tells the side unless it lies on the crease.
    const double inside =
        track_->GetNumberOfPoints() > 2 ? middle[crease.k] : 0.5 * (first[crease.k] + middle[crease.k]);
    if (inside >= crease.value)
      smoothPart_->SetMin(crease.k, std::max(smoothPart_->GetMin(crease.k), crease.value));
    else
      smoothPart_->SetMax(crease.k, std::min(smoothPart_->GetMax(crease.k), JustBelow(crease.value)));
  }
}
