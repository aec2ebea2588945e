// Treats marched parallels beside places where they stand still or cross.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numeric>

#include "VekBoundTree.h"
#include "VekEuclidianParallelComputer.h"
#include "VekFormulaEquation.h"
#include "VekMathBox.h"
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

constexpr double kAside = 0.01;  // parts of a step: so far from its arc a place may be found on it

// The step of a track to its point k, of this length.
VekMathArc FindArc(const VekMathSetOfPointsNDWithVectors& points, int k, double length) {
  double tangents[2][3];
  for (const int i : {0, 1}) points.GetVector(k - 1 + i, tangents[i]);
  VekMathArc arc;
  arc.SetHermite(3, points[k - 1], tangents[0], points[k], tangents[1], length);
  return arc;
}

}  // namespace

// Whether a step leads around an end of the guide, which rests meanwhile. Where a guide turns, its parallel does, too.
bool VekEuclidianParallelComputer::TurnsAroundEnd(const double* from, const double* to) const {
  constexpr double kRests = 0.01;  // of the way of the other contact; likewise the sine by which the guide turns
  const double resolution = tolerance_.Resolution();
  VekMathVector a[2], b[2];
  sides_[0].EvalCurve(from[0], a, 1), sides_[0].EvalCurve(to[0], b, 1);
  const double way = (sides_[1].EvalPoint(to + 1) - sides_[1].EvalPoint(from + 1)).Norm();
  if ((b[0] - a[0]).Norm() > kRests * way || (a[1] ^ b[1]).Norm() > kRests * a[1].Norm() * b[1].Norm()) return false;
  return std::ranges::any_of(std::array{domain_.GetMin(0), domain_.GetMax(0)}, [&](double end) {
    const VekMathVector tip = sides_[0].EvalPoint(&end);
    return std::max((a[0] - tip).Norm(), (b[0] - tip).Norm()) <= resolution;
  });
}

// In a corner of a folded surface, the next wall may lie across the guide's end. All its places at the distance from
// that end solve the equation, and marches go on there, perhaps to the other side of the guide.
void VekEuclidianParallelComputer::LeaveEnds() {
  std::vector<VekBlendTrack> all;
  for (VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsNDWithVectors& points = *track.points;
    const int last = points.GetNumberOfPoints() - 1;
    std::vector<std::array<int, 2>> parts = {{0, 0}};
    for (int k = 1; k <= last; ++k)
      if (!TurnsAroundEnd(points[k - 1], points[k]))
        parts.back()[1] = k;
      else if (parts.back()[0] < parts.back()[1])
        parts.push_back({k, k});
      else
        parts.back() = {k, k};
    if (parts.front() == std::array{0, last}) {
      all.push_back(std::move(track));
      continue;
    }
    std::vector<VekBlendTrack> pieces;
    for (const auto& [from, to] : parts) {
      VekBlendTrack& piece = pieces.emplace_back();
      piece.points = std::make_unique<VekMathSetOfPointsNDWithVectors>(dimension_);
      for (int k = from; k <= to; ++k) {
        double x[3], tangent[3];
        points.GetPointWithVector(k, x, tangent);
        piece.points->AddPointWithVector(x, tangent);
      }
    }
    pieces.front().startDiagnostic = track.startDiagnostic, pieces.front().startCode = track.startCode;
    pieces.back().endDiagnostic = track.endDiagnostic, pieces.back().endCode = track.endCode;
    // One that went round both ends began somewhere between them.
    if (pieces.size() > 1 && MeasureMove(points[0], points[last]) <= tolerance_.Epsg()) {
      pieces.back().points->AddSet(*pieces.front().points, 1);
      pieces.back().endDiagnostic = pieces.back().endCode = 0;
      pieces.erase(pieces.begin());
    }
    for (VekBlendTrack& piece : pieces) {
      if (piece.points->GetNumberOfPoints() < 2 || !CheckLength(*piece.points)) continue;
      piece.rest = FindRest(*piece.points);
      all.push_back(std::move(piece));
    }
  }
  tracks_ = std::move(all);
}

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
  constexpr double kBeside = 3;  // resolutions
  const VekMathSetOfPointsND& points = *track.points;
  for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
    if (MeasureMove(x, points[k]) <= tolerance_.Resolution()) return true;
    if (k == 0) continue;
    double along = 0, chord = 0, square = 0, there[3], tangent[3];
    for (int c = 0; c < 3; ++c) {
      const double step = points[k][c] - points[k - 1][c];
      along += (x[c] - points[k - 1][c]) * step, chord += step * step;
    }
    if (along <= 0 || along >= chord) continue;
    // Other parallels may run close by.
    const VekMathArc arc = FindArc(*track.points, k, std::sqrt(chord));
    arc.Point(arc.Nearest(x), there);
    for (int c = 0; c < 3; ++c) square += std::pow(x[c] - there[c], 2);
    if (square > kAside * kAside * chord) continue;
    if (!EvalBetween(points[k - 1], points[k], along / chord, there, tangent)) continue;
    // That place may lie a little before or behind x.
    double behind = 0, speed = 0;
    for (int c = 0; c < 3; ++c) behind += (x[c] - there[c]) * tangent[c], speed += tangent[c] * tangent[c];
    for (int c = 0; c < 3 && speed > 0; ++c) there[c] += behind / speed * tangent[c];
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

// What is found on a track lies in one of these boxes: in the unknowns beside its steps, or on the surface at a point.
struct VekEuclidianParallelComputer::Surroundings {
  VekMathBox unknowns, places;
  void Join(const Surroundings& other) { unknowns.AddInside(other.unknowns), places.AddInside(other.places); }
};

VekEuclidianParallelComputer::Surroundings VekEuclidianParallelComputer::FindSurroundings(
    const VekBlendTrack& track) const {
  const VekMathSetOfPointsNDWithVectors& points = *track.points;
  Surroundings around;
  for (int k = 0; k < points.GetNumberOfPoints(); ++k) {
    around.places.AddInside(VekMathPoint() + sides_[1].EvalPoint(points[k] + 1));
    if (k == 0) continue;
    const double length =
        std::hypot(points[k][0] - points[k - 1][0], points[k][1] - points[k - 1][1], points[k][2] - points[k - 1][2]);
    if (length == 0) continue;
    const VekMathArc arc = FindArc(points, k, length);
    double low[3], high[3];
    for (int c = 0; c < 3; ++c) arc.Surround(c, low[c], high[c]);
    VekMathBox step(VekMathPoint(low[0], low[1], low[2]), VekMathPoint(high[0], high[1], high[2]));
    step.Inflate(2 * kAside * length);
    around.unknowns.AddInside(step);
  }
  around.places.Inflate(2 * tolerance_.Resolution());
  return around;
}

// A march may repeat a part of another one up to a crossing, or to a border that it just touches. A parallel along a
// seam is found on both sides of it.
void VekEuclidianParallelComputer::RemoveTwins() {
  std::vector<Surroundings> surroundings;
  for (const VekBlendTrack& track : tracks_) surroundings.push_back(FindSurroundings(track));
  const VekBoundTree<Surroundings> tree(surroundings);
  std::vector<bool> areTwins(tracks_.size());
  for (size_t i = tracks_.size(); i-- > 0;) {
    const VekMathSetOfPointsND& points = *tracks_[i].points;
    const int last = points.GetNumberOfPoints() - 1;
    if (last <= 1) continue;
    // All points of a short track may lie at its ends, which others share.
    int longest = 1;
    const auto measureStep = [&](int k) {
      return std::hypot(points[k][0] - points[k - 1][0], points[k][1] - points[k - 1][1],
                        points[k][2] - points[k - 1][2]);
    };
    for (int k = 2; k <= last; ++k)
      if (measureStep(k) > measureStep(longest)) longest = k;
    double between[3], tangent[3];
    if (!EvalBetween(points[longest - 1], points[longest], 0.5, between, tangent)) points.GetPoint(last / 2, between);
    for (const std::array<double, 2>& image : FindImages(points)) {
      const auto move = [&](const double* x) { return std::array{x[0], x[1] + image[0], x[2] + image[1]}; };
      const auto getPlace = [&](int k) { return move(points[k]); };
      const std::array<double, 3> middle = getPlace(last / 2);
      const VekMathPoint x(middle[0], middle[1], middle[2]),
          place = VekMathPoint() + sides_[1].EvalPoint(middle.data() + 1);
      tree.VisitWhere(
          [&](const Surroundings& other) {
            return !areTwins[i] &&
                   (other.unknowns.SquareDistanceTo(x) == 0 || other.places.SquareDistanceTo(place) == 0);
          },
          [&](size_t j) {
            if (j == i || areTwins[j]) return;
            const int some[] = {last / 2, 0, last, last / 3, 2 * last / 3};
            areTwins[i] = std::all_of(std::begin(some), std::end(some),
                                      [&](int k) { return IsOn(tracks_[j], getPlace(k).data()); }) &&
                          IsOn(tracks_[j], move(between).data());
          });
    }
  }
  RemoveTracks(areTwins);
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
