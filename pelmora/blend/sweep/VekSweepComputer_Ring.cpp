// Sweeps along a spine that is a whole circle.

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VekConnectEquation.h"
#include "VekCurve.h"
#include "VekSpinePlaces.h"
#include "VekSweepComputer.h"
#include "VekTolerance.h"
#include "VekTrackCutter.h"
#include "VekTrackTable.h"

// Of a spine that is a whole circle, in any description; null for others. One that leaves the circle between samples
// does no harm: tracks are only left out where others tell the same.
std::optional<VekMathVector> VekSweepComputer::FindCentreOfRing() const {
  const VekMathInterval& range = domain_.GetInterval(sides_.GetParam(2));
  VekMathVector c[3], end;
  sides_[2].EvalCurve(range.GetMin(), c, 2), sides_[2].EvalCurve(range.GetMax(), &end, 0);
  if (!((end - c[0]).Norm() <= tolerance_.Resolution())) return {};
  const double square = c[1].SquareNorm();
  const VekMathVector bend = (c[2] - c[1] * (c[1] * c[2] / square)) / square, centre = c[0] + bend / bend.SquareNorm();
  const double radius = (c[0] - centre).Norm();
  for (const double place : VekSpreadEvenly(range, kLeastSamples)) {
    sides_[2].EvalCurve(place, &end, 0);
    if (!(std::fabs((end - centre).Norm() - radius) <= tolerance_.Resolution())) return {};
  }
  return centre;
}

// Of a place on a ring, the one across it, which has the same plane. `guess`: near there.
double VekSweepComputer::FindOpposite(const VekMathVector& centre, double place, double guess) const {
  const VekMathInterval& range = domain_.GetInterval(sides_.GetParam(2));
  const auto clamp = [&](double t) { return std::clamp(t, range.GetMin(), range.GetMax()); };
  VekMathVector own[2];
  sides_[2].EvalCurve(place, own, 1);
  return clamp(VekFindInPlane(sides_[2], clamp(guess), centre, own[1]));
}

// Marches along a ring run on to where the opposite place is the nearer one, and may tell there what others tell, too.
// On each half of the ring a track is as a whole the same as one on the other half, or there is none.
void VekSweepComputer::LeaveToOpposite(const VekMathVector& centre) {
  constexpr double kLonger = 1.01;  // more than marches of one way differ
  const int s = sides_.GetParam(2);
  const VekMathInterval& range = domain_.GetInterval(s);
  const double middle = FindOpposite(centre, range.GetMin(), range.Middle());
  std::vector<VekBlendTrack> halves;
  std::vector<size_t> owners;
  std::vector<double> lengths;
  for (size_t i = 0; i < tracks_.size(); ++i) {
    lengths.push_back(MeasureLength(*tracks_[i].points));
    VekBlendTrack copy;
    copy.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(*tracks_[i].points);
    for (VekBlendTrack& half : GetCutter().CutWhere([&](const double* x) { return x[s] - middle; }, std::move(copy)))
      halves.push_back(std::move(half)), owners.push_back(i);
  }
  const auto getMiddle = [&](size_t h) { return (*halves[h].points)[halves[h].points->GetNumberOfPoints() / 2]; };
  VekTrackTable table(*this, *system_, tolerance_);
  table.Complete(halves);
  std::vector<std::vector<size_t>> wholes(halves.size());  // on which the half lies, seen from the opposite places
  for (size_t h = 0; h < halves.size(); ++h) {
    const VekMathSetOfPointsND& points = *halves[h].points;
    const bool isFirst = std::midpoint(points[0][s], getMiddle(h)[s]) < middle;
    VekMathSetOfPointsND opposite(dimension_);
    for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
      Unknowns x(points[k], points[k] + dimension_);
      x[size_t(s)] = FindOpposite(centre, x[size_t(s)], x[size_t(s)] + (isFirst ? 0.5 : -0.5) * range.Length());
      opposite.AddPoint(x.data());
    }
    table.VisitHolding(opposite[table[h].inner[0]], [&](size_t j) {
      if (j != h && table.GetComparison().IsPart(domain_, opposite, *halves[j].points)) wholes[h].push_back(j);
    });
  }
  const auto isOutdone = [&](size_t h, size_t by) {
    if (std::ranges::find(wholes[by], h) == wholes[by].end()) return true;
    const double own = lengths[owners[h]], other = lengths[owners[by]];
    if (std::max(own, other) > kLonger * std::min(own, other)) return own < other;  // that stays in one piece
    const bool isElsewhere = BelongsElsewhere(getMiddle(h));
    return isElsewhere == BelongsElsewhere(getMiddle(by)) ? h > by : isElsewhere;
  };
  std::vector<bool> areOutdone, areCut(tracks_.size());
  for (size_t h = 0; h < halves.size(); ++h) {
    areOutdone.push_back(std::ranges::any_of(wholes[h], [&](size_t by) { return isOutdone(h, by); }));
    if (areOutdone[h]) areCut[owners[h]] = true;
  }
  std::vector<VekBlendTrack> tracks;
  for (size_t i = 0; i < tracks_.size(); ++i)
    if (!areCut[i]) tracks.push_back(std::move(tracks_[i]));
  for (size_t h = 0; h < halves.size(); ++h) {
    if (!areCut[owners[h]] || areOutdone[h] || !CheckLength(*halves[h].points)) continue;
    halves[h].rest = tracks_[owners[h]].rest;
    tracks.push_back(std::move(halves[h]));
  }
  tracks_ = std::move(tracks);
}
