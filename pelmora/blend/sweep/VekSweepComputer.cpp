#include "VekSweepComputer.h"

#include <algorithm>
#include <cmath>

#include "VekBlendStartSystem.h"
#include "VekConnectEquation.h"
#include "VekSideSamples.h"
#include "VekTolerance.h"

void VekSweepComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr int kPlanes = 32, kLeastSamples = 32;  // for each side
  using Place = VekSideSamples::Place;
  std::vector<int> counts = CountSamples(domain);
  for (int& count : counts) count = std::max(count, kLeastSamples);
  std::vector<VekSideSamples> samples;
  for (int i = 0; i < sides_.GetNumber(); ++i) samples.emplace_back(sides_, i, domain, counts);
  const VekSideSamples& spine = samples[2];
  const int onSpine = sides_.GetParam(2);

  // Those through the ends of the spine and through places of all sides: each may be the short one.
  std::vector<double> planes = {domain.GetMin(onSpine), domain.GetMax(onSpine)};
  for (int k = 1; k < kPlanes; ++k) planes.push_back(std::lerp(planes[0], planes[1], double(k) / kPlanes));
  for (const VekSideSamples& side : samples) {
    if (&side == &spine) continue;
    for (int k = 0; k <= kPlanes; ++k) {
      const VekMathVector& P = side.places[(side.places.size() - 1) * size_t(k) / kPlanes].P;
      for (size_t i = 1; i < spine.places.size(); ++i) {
        const Place &a = spine.places[i - 1], &b = spine.places[i];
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
        for (const Place& crossing : samples[size_t(i)].Cross(c[0], c[1])) take(crossing.param[0]);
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
    const std::vector<Place> first = samples[0].Cross(c[0], c[1]);
    const std::vector<Place> second = sides_[1].GetSurface() ? samples[1].Cross(c[0], c[1]) : std::vector<Place>();
    for (std::vector<double>& x : places) {
      double last = 0, f[VekMathImplicitSystem::kMaxUnknowns];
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
            for (const Place* const a : {&first[i - 1], &first[i]})
              for (const Place* const b : {&second[k - 1], &second[k]})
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
