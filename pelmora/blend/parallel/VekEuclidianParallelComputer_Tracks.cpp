// Treats marched parallels beside places where they stand still or cross.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekEuclidianParallelComputer.h"
#include "VekFormulaEquation.h"
#include "VekMathMarch.h"
#include "VekTolerance.h"

namespace {

// (t, u, v): the place rests.
struct Still {
  static constexpr int kUnknowns = 3;
  double u, v;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    f[0] = x[1] - Real(u), f[1] = x[2] - Real(v);
  }
};

}  // namespace

// Beside a parallel that stands still, marches turn off, and directions are noise.
void VekEuclidianParallelComputer::LeaveRests() {
  for (const VekParallelRest& rest : rests_) {
    if (rest.kind == VekParallelRest::InPole) continue;
    const auto evalRoom = [&, near = GetMoment()](const double* x) {
      const double way = MeasureWay(rest, x);
      return way * way / near - near;
    };
    CutWhere(evalRoom);
    std::erase_if(tracks_, [&](const VekBlendTrack& track) {
      const int k = track.points->GetNumberOfPoints() / 2;
      double middle[3];
      for (int c = 0; c < 3; ++c) middle[c] = 0.5 * ((*track.points)[k - 1][c] + (*track.points)[k][c]);
      return evalRoom(middle) < 0;
    });
  }
}

// The tracks that were cut there end where they cross it.
void VekEuclidianParallelComputer::ReachRests() {
  constexpr double kBesideCut = 1.1;
  for (const VekParallelRest& rest : rests_)
    for (const VekBlendTrack& track : tracks_)
      for (const bool isEnd : {false, true}) {
        VekMathSetOfPointsNDWithVectors& points = *track.points;
        const int last = isEnd ? points.GetNumberOfPoints() - 1 : 0;
        if (rest.kind == VekParallelRest::InPole || MeasureWay(rest, points[last]) > kBesideCut * GetMoment()) continue;
        double crossing[3], known[3], way[3], product = 0, least = std::numeric_limits<double>::infinity();
        for (int k = 0; k < branchings_.GetNumberOfPoints(); ++k) {
          double square = 0;
          for (int c = 0; c < 3; ++c) square += std::pow(branchings_[k][c] - points[last][c], 2);
          if (square < least && MeasureWay(rest, branchings_[k]) <= tolerance_.Resolution())
            least = square, branchings_.GetPoint(k, crossing);
        }
        if (least == 0 || std::isinf(least)) continue;
        // As on a circle: the tangents at both ends make the same angle with the chord.
        points.GetVector(last, known);
        for (int c = 0; c < 3; ++c) product += known[c] * (crossing[c] - points[last][c]);
        for (int c = 0; c < 3; ++c) way[c] = 2 * product / least * (crossing[c] - points[last][c]) - known[c];
        points.InsertPointWithVector(crossing, way, isEnd ? last + 1 : 0);
      }
}

bool VekEuclidianParallelComputer::IsOn(const VekBlendTrack& track, const double* x) const {
  constexpr double kBeside = 3, kAside = 0.01;  // resolutions; of a step
  const VekMathSetOfPointsND& points = *track.points;
  for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
    if (MeasureMove(x, points[k]) <= tolerance_.Resolution()) return true;
    if (k == 0) continue;
    double along = 0, chord = 0, square = 0, there[3], tangents[2][3];
    for (int c = 0; c < 3; ++c) {
      const double step = points[k][c] - points[k - 1][c];
      along += (x[c] - points[k - 1][c]) * step, chord += step * step;
    }
    if (along <= 0 || along >= chord) continue;
    // Other parallels may run close by.
    VekMathArc arc;
    for (const int i : {0, 1}) track.points->GetVector(k - 1 + i, tangents[i]);
    arc.SetHermite(3, points[k - 1], tangents[0], points[k], tangents[1], std::sqrt(chord));
    arc.Point(arc.Nearest(x), there);
    for (int c = 0; c < 3; ++c) square += std::pow(x[c] - there[c], 2);
    if (square > kAside * kAside * chord) continue;
    if (!EvalBetween(points[k - 1], points[k], along / chord, there, tangents[0])) continue;
    // That place may lie a little before or behind x.
    double behind = 0, speed = 0;
    for (int c = 0; c < 3; ++c) behind += (x[c] - there[c]) * tangents[0][c], speed += tangents[0][c] * tangents[0][c];
    for (int c = 0; c < 3 && speed > 0; ++c) there[c] += behind / speed * tangents[0][c];
    if (MeasureMove(x, there) <= kBeside * tolerance_.Resolution()) return true;
  }
  return false;
}

// How a track that runs along a seam of the surface is seen from there: as it is, and moved in u, in v or in both to
// the other side.
std::vector<std::array<double, 2>> VekEuclidianParallelComputer::FindImages(const VekMathSetOfPointsND& track) const {
  std::vector<std::array<double, 2>> images = {{0, 0}};
  for (const size_t k : {size_t(0), size_t(1)}) {
    const int unknown = int(k) + 1;
    const double low = domain_.GetMin(unknown), high = domain_.GetMax(unknown),
                 step = track[0][unknown] < std::midpoint(low, high) ? high - low : low - high,
                 border = step > 0 ? low : high;
    bool isOnSeam = true;
    for (int i = 0; i < track.GetNumberOfPoints() && isOnSeam; ++i) {
      double x[3];
      track.GetPoint(i, x), x[unknown] += step;
      isOnSeam = std::fabs(track[i][unknown] - border) <= tolerance_.Epsg() &&
                 MeasureMove(x, track[i]) <= tolerance_.Resolution();
    }
    for (size_t i = 0, count = images.size(); i < count && isOnSeam; ++i)
      images.push_back(images[i]), images.back()[k] = step;
  }
  return images;
}

// A march may repeat a part of another one up to a crossing, or to a border that it just touches. A parallel along a
// seam is found on both sides of it.
void VekEuclidianParallelComputer::RemoveTwins() {
  const auto isPart = [this](const VekBlendTrack& track, const VekBlendTrack& other) {
    const VekMathSetOfPointsND& points = *track.points;
    const int last = points.GetNumberOfPoints() - 1;
    const std::vector<std::array<double, 2>> images = FindImages(points);
    return last > 1 && std::any_of(images.begin(), images.end(), [&](const std::array<double, 2>& image) {
             for (const int k : {0, last, last / 2, last / 3, 2 * last / 3}) {
               const double x[3] = {points[k][0], points[k][1] + image[0], points[k][2] + image[1]};
               if (!IsOn(other, x)) return false;
             }
             return true;
           });
  };
  for (size_t i = tracks_.size(); i-- > 0;)
    for (size_t j = 0; j < tracks_.size(); ++j)
      if (j != i && isPart(tracks_[i], tracks_[j])) {
        tracks_.erase(tracks_.begin() + static_cast<std::ptrdiff_t>(i));
        break;
      }
}

void VekEuclidianParallelComputer::AddRests() {
  for (const VekParallelRest& rest : rests_) {
    if (rest.kind == VekParallelRest::OfCircle || rest.kind == VekParallelRest::AtCrossing) continue;
    constexpr double kWay[3] = {1, 0, 0};
    double x[3] = {domain_.GetInterval(0).Middle(), rest.uv[0], rest.uv[1]};
    if (!rest.isOnBothSides && !IsOnWantedSide(x)) continue;
    VekBlendTrack& track = tracks_.emplace_back();
    track.rest = VekBlendSecondRests;
    track.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
    for (const double t : {domain_.GetMin(0), domain_.GetMax(0)}) x[0] = t, track.points->AddPointWithVector(x, kWay);
    track.equation =
        std::make_shared<VekFormulaEquation<Still>>(configuration_, tolerance_, Still{rest.uv[0], rest.uv[1]});
  }
}
