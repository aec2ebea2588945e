#include "VekSweepComputer.h"

#include <algorithm>
#include <cmath>

#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekTolerance.h"

namespace {

// A side as places that lie close together.
struct Samples {
  struct Place {
    double param[2];
    VekMathVector P, N;  // N: the normal of a surface, the derivative of a curve
  };
  std::vector<Place> places;
  int columns = 1;  // of a surface, one behind the other

  Samples(const VekBlendSides& sides, int side, const VekMathIntervalND& domain, const std::vector<int>& counts) {
    const int param = sides.GetParam(side);
    const int rows = counts[size_t(param)] + 1;
    if (sides[side].GetSurface()) columns = counts[size_t(param) + 1] + 1;
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < columns; ++j) {
        Place place{};
        const auto at = [&](int k, int step, int all) {
          return std::lerp(domain.GetMin(param + k), domain.GetMax(param + k), double(step) / (all - 1));
        };
        place.param[0] = at(0, i, rows);
        if (sides[side].GetSurface()) {
          place.param[1] = at(1, j, columns);
          place.P = sides[side].EvalPoint(place.param), place.N = sides[side].EvalNormal(place.param);
        } else {
          VekMathVector c[2];
          sides[side].EvalCurve(place.param[0], c, 1);
          place.P = c[0], place.N = c[1];
        }
        places.push_back(place);
      }
  }
};

// Where a plane meets the samples of a side: places, two for each cell that it crosses, one for each step of a curve.
using Crossings = std::vector<Samples::Place>;

void AddCrossing(const Samples::Place& a, const Samples::Place& b, double heightA, double heightB, Crossings& found) {
  if ((heightA < 0) == (heightB < 0)) return;
  const double part = heightA / (heightA - heightB);
  found.push_back({{std::lerp(a.param[0], b.param[0], part), std::lerp(a.param[1], b.param[1], part)},
                   a.P + (b.P - a.P) * part,
                   a.N + (b.N - a.N) * part});
}

Crossings Cross(const Samples& samples, const VekMathVector& at, const VekMathVector& normal) {
  Crossings found;
  const size_t columns = size_t(samples.columns);
  std::vector<double> heights;
  for (const Samples::Place& place : samples.places) heights.push_back((place.P - at) * normal);
  const auto add = [&](size_t a, size_t b) {
    AddCrossing(samples.places[a], samples.places[b], heights[a], heights[b], found);
  };
  if (columns == 1) {
    for (size_t k = 1; k < heights.size(); ++k) add(k - 1, k);
    return found;
  }
  // Each half of a cell is crossed along one line or not at all.
  for (size_t k = 0; k + columns < heights.size(); ++k) {
    if ((k + 1) % columns == 0) continue;
    for (const size_t corner : {k + 1, k + columns})
      add(k, corner), add(corner, k + columns + 1), add(k, k + columns + 1);
  }
  return found;
}

}  // namespace

void VekSweepComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr int kPlanes = 32, kLeastSamples = 32;  // for each side
  constexpr int kRoom = VekMathImplicitSystem::kMaxUnknowns;
  std::vector<int> counts = CountSamples(domain);
  for (int& count : counts) count = std::max(count, kLeastSamples);
  std::vector<Samples> samples;
  for (int i = 0; i < sides_.GetNumber(); ++i) samples.emplace_back(sides_, i, domain, counts);
  const Samples& spine = samples[2];
  const int onSpine = sides_.GetParam(2);

  // Those through the ends of the spine and through places of all sides: each may be the short one.
  std::vector<double> planes = {domain.GetMin(onSpine), domain.GetMax(onSpine)};
  for (int k = 1; k < kPlanes; ++k) planes.push_back(std::lerp(planes[0], planes[1], double(k) / kPlanes));
  for (const Samples& side : samples) {
    if (&side == &spine) continue;
    for (int k = 0; k <= kPlanes; ++k) {
      const VekMathVector& P = side.places[(side.places.size() - 1) * size_t(k) / kPlanes].P;
      for (size_t i = 1; i < spine.places.size(); ++i) {
        const Samples::Place &a = spine.places[i - 1], &b = spine.places[i];
        const double before = (P - a.P) * a.N, behind = (P - b.P) * b.N;
        if ((before < 0) != (behind < 0))
          planes.push_back(std::lerp(a.param[0], b.param[0], before / (before - behind)));
      }
    }
  }

  for (const double plane : planes) {
    VekMathVector c[2];
    sides_[2].EvalCurve(plane, c, 1);
    // One set of places for each way to take one on every curve.
    std::vector<std::vector<double>> places(1, std::vector<double>(size_t(dimension_)));
    places[0][size_t(onSpine)] = plane;
    for (int i = 1; i < sides_.GetNumber(); ++i) {
      if (i == 2 || !sides_[i].GetCurve()) continue;
      std::vector<std::vector<double>> more;
      const auto take = [&](double param) {
        for (std::vector<double> place : places) place[size_t(sides_.GetParam(i))] = param, more.push_back(place);
      };
      if (sides_[i].GetCurve() == sides_[2].GetCurve())
        take(plane);
      else
        for (const Samples::Place& crossing : Cross(samples[size_t(i)], c[0], c[1])) take(crossing.param[0]);
      places = std::move(more);
    }
    if (places.empty()) continue;

    VekBlendStartSystem system(configuration_, *system_, onSpine, plane, tolerance_);
    const auto tryFrom = [&](std::vector<double> x) {
      if (!system.Reconverge(domain, x.data()) || !IsGoodStart(x.data()) ||
          starts.IsContaining(x.data(), tolerance_.Epsg()))
        return;
      starts.AddPoint(x.data()), KeepStart(kBySystems, x.data());
    };
    const Crossings first = Cross(samples[0], c[0], c[1]);
    const Crossings second = sides_[1].GetSurface() ? Cross(samples[1], c[0], c[1]) : Crossings();
    for (std::vector<double>& x : places) {
      double last = 0, f[kRoom];
      for (size_t i = 0; i < first.size(); ++i) {
        std::copy_n(first[i].param, 2, x.begin());
        if (!sides_[1].GetSurface()) {
          // The section that starts here misses its end on the one side or on the other.
          system_->Eval(x.data(), f);
          if (i % 2 == 1 && (f[0] < 0) != (last < 0)) tryFrom(x);
          last = f[0];
        } else if (i % 2 == 1) {
          // A segment that touches both leaves each of them on neither side.
          for (size_t k = 1; k < second.size(); k += 2) {
            int sides[2] = {0, 0};
            for (const Samples::Place* const a : {&first[i - 1], &first[i]})
              for (const Samples::Place* const b : {&second[k - 1], &second[k]})
                sides[0] += (b->P - a->P) * a->N < 0, sides[1] += (b->P - a->P) * b->N < 0;
            if (sides[0] % 4 == 0 || sides[1] % 4 == 0) continue;
            std::copy_n(second[k].param, 2, x.begin() + 2);
            tryFrom(x);
          }
        }
      }
    }
  }
}
