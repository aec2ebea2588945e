#include "VekTriTangentComputer.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekBlendStartSystem.h"
#include "VekBoxTree.h"
#include "VekConnectEquation.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekMathBox.h"
#include "VekSectionSolver.h"
#include "VekSideSamples.h"
#include "VekStartTest.h"
#include "VekTolerance.h"
#include "VekTrackComparison.h"
#include "VekTriTangentSearch.h"

double VekTriTangentComputer::GetReach() const {
  const VekMathSetOfPointsND* const known =
      tracks_.empty() || !tracks_.front().points ? &starts_ : tracks_.front().points.get();
  return known->GetNumberOfPoints() > 0 ? (*known)[0][kRadius] : tolerance_.Scale();
}

constexpr int kSamples = 6;  // of a support along each unknown: enough for its size

// The greatest distance between places of two supports. Some ways to the farthest place and back soon are nearly that
// long: then few pairs can be farther apart.
static double FindWidth(const std::vector<VekSideSamples::Place>& some,
                        const std::vector<VekSideSamples::Place>& others) {
  constexpr int kWays = 4;
  constexpr size_t kTogether = 8;  // places in a box: one for each would take more memory than the places
  const auto cover = [](const std::vector<VekSideSamples::Place>& places) {
    std::vector<VekMathBox> boxes((places.size() + kTogether - 1) / kTogether);
    for (size_t i = 0; i < places.size(); ++i) boxes[i / kTogether].AddInside(VekMathPoint() + places[i].P);
    return VekBoxTree(boxes);
  };
  double square = 0;
  VekMathVector from = some.front().P;
  for (int way = 0; way < kWays; ++way) {
    VekMathVector farthest = from;
    for (const VekSideSamples::Place& place : way % 2 == 0 ? others : some)
      if ((place.P - from).SquareNorm() > (farthest - from).SquareNorm()) farthest = place.P;
    square = std::max(square, (farthest - from).SquareNorm());
    from = farthest;
  }
  const auto mayBeFarther = [&](VekMathBox both, const VekMathBox& other) {
    VekMathPoint low, high;
    both.AddInside(other);
    both.GetLow(low), both.GetHigh(high);
    return low.SquareDistanceTo(high) > square;
  };
  VekBoxTree::VisitPairsWhere(cover(some), cover(others), mayBeFarther, [&](int a, int b) {
    const size_t first = kTogether * size_t(a), second = kTogether * size_t(b);
    for (size_t i = first; i < std::min(first + kTogether, some.size()); ++i)
      for (size_t k = second; k < std::min(second + kTogether, others.size()); ++k)
        square = std::max(square, (some[i].P - others[k].P).SquareNorm());
    return true;
  });
  return std::sqrt(square);
}

// Where the outer supports become parallel, the radius grows without end while the contacts hardly move. Fillets end
// when even a section as wide as both supports would hardly turn.
void VekTriTangentComputer::SetupDomain() {
  VekConnectComputer::SetupDomain();
  const std::vector<int> counts(size_t(dimension_), kSamples);
  const VekSideSamples first(sides_, 0, extendedDomain_, counts), last(sides_, 2, extendedDomain_, counts);
  const double most =
      std::min(FindWidth(first.places, last.places) / VekTriTangentSearch::kLeastTurn, factory_->GetMaxRadius());
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    domain->SetInterval(kRadius, {tolerance_.Resolution(), most});
}

// The plane of the section contains the second support's normal, and leans as much towards the first as towards the
// third.
double VekTriTangentComputer::MeasureFromSection(const double* x, const VekMathVector& place) const {
  const auto normal = [&](int i) { return sides_[i].EvalNormalToBlend(x + 2 * i); };
  const VekMathVector along = normal(1) ^ (normal(0) - normal(2));
  return (place - sides_.EvalPoint(1, x)) * along / along.Norm();
}

// The radius is that of the circle through the contacts.
void VekTriTangentComputer::CompleteUnknowns(double* x) const {
  const VekMathVector middle = sides_.EvalPoint(1, x);
  const VekMathVector a = sides_.EvalPoint(0, x) - middle, b = sides_.EvalPoint(2, x) - middle;
  x[kRadius] = a.Norm() * b.Norm() * (a - b).Norm() / (2 * (a ^ b).Norm());
}

// Seams of closed supports that hardly miss each other leave pieces between them on which nothing can be made.
bool VekTriTangentComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  constexpr double kLeast = 10;  // resolutions
  if (MeasureLength(track) <= kLeast * tolerance_.Resolution()) return false;
  const VekMathVector first = FindBall(track[0]).centre;
  int k = 1;
  while (k < track.GetNumberOfPoints() && (FindBall(track[k]).centre - first).Norm() <= tolerance_.Resolution()) ++k;
  return k < track.GetNumberOfPoints() && VekConnectComputer::CheckLength(track);
}

void VekTriTangentComputer::MarchAll(VekMathSetOfPointsND& starts) {
  VekConnectComputer::MarchAll(starts);
  for (size_t i = 0; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true}) MarchOverSeam(i, atEnd);
}

// Where the outer supports touch, a march may end in the very place, and no section is there. Nor is there a fillet
// where the ball cuts into a support all along.
void VekTriTangentComputer::FinishTracks() {
  const auto measure = [this](const double* x) {
    double allowed;
    system_->EvalConstraint(x, allowed);
    return allowed;
  };
  CutWhere(measure);
  if (TellArm()) {
    CutWhere([this](const double* x) { return MeasureBesideArc(x); });
    for (VekBlendTrack& track : tracks_) LeaveEndsBesideArc(track);
  }
  std::vector<bool> areWanted, areAllowed;
  for (const VekBlendTrack& track : tracks_) {
    double least = 0;
    for (int k = 0; k < track.points->GetNumberOfPoints(); ++k) least = std::min(least, measure((*track.points)[k]));
    areAllowed.push_back(least >= -tolerance_.Resolution());
    areWanted.push_back(areAllowed.back() && IsWantedSomewhere(*track.points));
  }
  SpreadOverSeams(areWanted);  // where a support begins makes no difference
  std::vector<bool> areUnwanted;
  for (size_t i = 0; i < tracks_.size(); ++i) areUnwanted.push_back(!areWanted[i] || !areAllowed[i]);
  RemoveTracks(areUnwanted);
  RemoveTwins();
}

// Where the outer supports become parallel no plane of a section is known, and a march may step over that place. Then
// the track could not be cut there, and its last step leads nowhere.
void VekTriTangentComputer::LeaveEndsBesideArc(VekBlendTrack& track) const {
  constexpr double kBeside = 1e-4;  // cuts are much nearer
  const VekMathSetOfPointsND& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1;
  const auto isStepOver = [&](int end, int next) {
    return MeasureBesideArc(points[end]) > kBeside && MeasureBesideArc(points[next]) < 0;
  };
  if (last > 2) track.Shorten(isStepOver(0, 1), last - isStepOver(last, last - 1));
}

// Contacts may run along a seam: then a march may give the same fillet again with other parameters. A short one between
// the seams of two supports has both of its ends on the rest of the ring, and only what lies between them tells.
void VekTriTangentComputer::RemoveTwins() {
  constexpr int kParts = 4;  // of a step: long ones leave their chords by much
  if (tracks_.size() < 2) return;
  std::vector<VekMathSetOfPointsND> fine;
  for (const VekBlendTrack& track : tracks_) {
    const VekMathSetOfPointsNDWithVectors& points = *track.points;
    double x[kVekUnknowns], tangent[kVekUnknowns];
    fine.emplace_back(dimension_).AddPoint(points[0]);
    for (int k = 1; k < points.GetNumberOfPoints(); ++k) {
      for (int part = 1; part < kParts; ++part)
        if (EvalBetween(points[k - 1], points[k], double(part) / kParts, x, tangent)) fine.back().AddPoint(x);
      fine.back().AddPoint(points[k]);
    }
  }
  const VekTrackComparison comparison(*this, *system_, tolerance_);
  std::vector<VekMathBox> starts, ways;  // of a track, and where it may lie on another one, by the first contact
  for (size_t i = 0; i < tracks_.size(); ++i) {
    const VekMathPoint start = GetContacts((*tracks_[i].points)[0])[0];
    starts.emplace_back(start, start);
    VekMathBox& way = ways.emplace_back();
    for (int k = 0; k < fine[i].GetNumberOfPoints(); ++k) way.AddInside(GetContacts(fine[i][k])[0]);
    way.Inflate(comparison.GetRoomBeside(fine[i]));
  }
  std::vector<bool> areRepeats(tracks_.size());
  for (const auto& [first, second] : VekBoxTree::FindNear(VekBoxTree(starts), VekBoxTree(ways), 0)) {
    const size_t i = size_t(first), k = size_t(second);
    if (i != k && !areRepeats[i] && !areRepeats[k]) areRepeats[i] = comparison.LiesOn(fine[i], fine[k]);
  }
  RemoveTracks(areRepeats);
}

// Positive where the middle contact lies beside the arc, or so near its end that the blend has no normal there. -1 in
// its middle.
double VekTriTangentComputer::MeasureBesideArc(const double* x) const {
  constexpr double kHair = 1e-6;
  VekMathVector normals[3];
  for (int i = 0; i < 3; ++i) normals[i] = sides_[i].EvalNormalToBlend(x + 2 * i);
  const double squareTurn = (normals[0] - normals[2]).SquareNorm();
  return squareTurn > 0 ? 4 * VekTriTangentSearch::MeasureBesideArc(normals) / squareTurn + kHair : 0;
}

VekTriTangentComputer::Ball VekTriTangentComputer::FindBall(const double* x) const {
  const double radius = x[kRadius];
  const VekMathVector place = sides_.EvalPoint(0, x), normal = sides_[0].EvalNormalToBlend(x),
                      centre = sides_.EvalPoint(1, x) + sides_[1].EvalNormalToBlend(x + 2) * radius;
  const double own = radius * radius / ((centre - place) * normal);
  return {place + normal * own, own};
}

// A ball that touches a surface, with this normal, reaches what lies this way from there when it has this radius.
static double MeasureReach(const VekMathVector& way, const VekMathVector& normal) {
  const double height = way * normal;
  return height > 0 ? way.SquareNorm() / (2 * height) : INFINITY;
}

// Whether the section touches three places that lie apart, and its balls are clear of the supports: that which touches
// the outer ones, and that which touches the middle one and has the section's radius.
bool VekTriTangentComputer::IsWanted(const double* x) const {
  constexpr double kSlack = 1.001, kAsRound = 1e-6;
  constexpr double kOnArc = 1e-3;  // fillets that were cut where it leaves the arc are not on it at their ends
  const double outer = FindBall(x).radius;
  if (!(outer > 0)) return false;
  VekMathVector places[3], normals[3];
  for (int i = 0; i < 3; ++i) {
    const VekBlendContact contact = sides_[i].Eval(x + 2 * i, true);
    const double height = sides_[i].GetSide() * x[kRadius];
    // A ball as round as a support touches it all around, and any of these places would do. A larger one cuts into it.
    if (!TellArm() && VekMeasureAreaAbove(contact, height) < kAsRound) return false;
    places[i] = contact.P, normals[i] = contact.N * sides_[i].GetSide();
  }
  if ((normals[2] - normals[0]).Norm() < VekTriTangentSearch::kLeastTurn) return false;
  for (const int i : {0, 2})
    if ((normals[1] - normals[i]).Norm() < VekTriTangentSearch::kLeastPart) return false;
  if (TellArm() && MeasureBesideArc(x) > -kOnArc) return false;
  for (size_t i = 0; i < 3; ++i)
    for (size_t other = 0; other < 3; ++other) {
      if (!IsObstacle(i, other)) continue;
      const double largest = (i == 1 ? x[kRadius] : outer) / kSlack;
      for (const VekSideSamples::Place& place : samples_[other].places) {
        const VekMathVector way = place.P - places[i];
        if (MeasureReach(way, normals[i]) < largest && way.Norm() > tolerance_.Resolution()) return false;
      }
    }
  return true;
}

// Fillets from starts of the caller are always wanted.
bool VekTriTangentComputer::IsWantedSomewhere(const VekMathSetOfPointsND& track) const {
  if (samples_.empty() || IsWanted(track[0])) return true;
  double x[kVekUnknowns], tangent[kVekUnknowns];
  for (int k = 1; k < track.GetNumberOfPoints(); ++k) {
    if (IsWanted(track[k])) return true;
    for (const double part : {kVekShares[0], kVekShares[1], kVekShares[2]})  // all would take a sixth longer
      if (EvalBetween(track[k - 1], track[k], part, x, tangent) && IsWanted(x)) return true;
  }
  return false;
}

// Samples of endless planes and similar surfaces are too far apart. The search is limited to the surroundings of the
// smallest support.
VekMathIntervalND VekTriTangentComputer::FindSurroundings(const VekMathIntervalND& domain) const {
  constexpr double kEndless = 30, kAround = 2;  // sizes of the smallest one
  VekMathVector middles[3];
  double sizes[3];
  for (int i = 0; i < 3; ++i) {
    const VekSideSamples samples(sides_, i, domain, std::vector<int>(size_t(dimension_), kSamples));
    for (const VekSideSamples::Place& place : samples.places) middles[i] += place.P / double(samples.places.size());
    sizes[i] = 0;
    for (const VekSideSamples::Place& place : samples.places)
      sizes[i] = std::max(sizes[i], (place.P - middles[i]).Norm());
  }
  const size_t least = size_t(std::min_element(sizes, sizes + 3) - sizes);
  VekMathIntervalND around = domain;
  for (int i = 0; i < 3; ++i)
    for (int k = 2 * i; k < 2 * i + 2 && sizes[i] > kEndless * sizes[least]; ++k) {
      double x[kVekUnknowns] = {};
      for (int c = 2 * i; c < 2 * i + 2; ++c) x[c] = domain.GetInterval(c).Middle();
      const VekMathVector from = sides_.EvalPoint(i, x);
      const double middle = x[k], step = domain.GetInterval(k).Length() / 4;
      x[k] = middle + step;
      const VekMathVector way = (sides_.EvalPoint(i, x) - from) / step;
      x[k] = middle - step;
      const bool isStraight = (from - sides_.EvalPoint(i, x) - way * step).Norm() <= sizes[least];
      if (!isStraight || !(way.SquareNorm() > 0)) continue;
      const double at = middle + (middles[least] - from) * way / way.SquareNorm(),
                   reach = kAround * sizes[least] / way.Norm();
      if (at + reach <= domain.GetMin(k) || at - reach >= domain.GetMax(k)) continue;
      around.SetInterval(k, {std::max(domain.GetMin(k), at - reach), std::min(domain.GetMax(k), at + reach)});
    }
  return around;
}

// A ball as round as the middle support touches it all around: all starts of a fillet may lie in that place, and no
// march gets away from there. Beside it the ball is smaller.
void VekTriTangentComputer::LeaveRoundPlace(const VekMathIntervalND& domain, double* x) const {
  constexpr double kAsRound = 1e-4;
  const VekBlendContact contact = sides_[1].Eval(x + 2, true);
  if (std::fabs(VekMeasureAreaAbove(contact, sides_[1].GetSide() * x[kRadius])) > kAsRound) return;
  for (const double smaller : {0.99, 0.999}) {  // a short fillet has no much smaller ball
    std::vector<double> beside(x, x + dimension_);
    beside[kRadius] *= smaller;
    VekBlendStartSystem system(configuration_, *system_, kRadius, beside[kRadius], tolerance_);
    if (!system.Reconverge(domain, beside.data())) continue;
    std::copy(beside.begin(), beside.end(), x);
    return;
  }
}

void VekTriTangentComputer::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr int kSamples = 23;  // lines inside then lie on no symmetry of a part, where supports often touch
  const VekMathIntervalND around = FindSurroundings(domain);
  samples_.clear();
  for (int i = 0; i < 3; ++i) samples_.emplace_back(sides_, i, around, std::vector<int>(size_t(dimension_), kSamples));
  const std::array<std::vector<VekMathVector>, 3> obstacles = FindObstacles();
  VekTriTangentSearch search(sides_, domain, TellArm(), obstacles.data());
  const VekSectionKind kind = {};
  const VekSectionSolver solver(configuration_, *system_, sides_, kind, tolerance_);
  for (double x[kVekUnknowns]; search.Next(x);) {
    CompleteUnknowns(x);
    if (!solver.Converge(domain, x, search.GetSurroundings()) || !solver.MoveInside(domain, x)) continue;
    LeaveRoundPlace(domain, x);
    if (!IsGoodStart(x) || !GetStartTest().HasDirection(x)) continue;
    search.Confirm(x);
    int nearest;
    if (starts.DistanceMin(x, nearest) > tolerance_.Epsg()) starts.AddPoint(x), KeepStart(kBySystems, x);
  }
}

// Returns a few places that the ball that touches a support must not cut into: those of the outer supports, and of the
// middle one where the ball touches that, too. They lie as symmetrically as the samples.
std::array<std::vector<VekMathVector>, 3> VekTriTangentComputer::FindObstacles() const {
  constexpr int kSteps = 7;
  std::array<std::vector<VekMathVector>, 3> obstacles;
  for (size_t i = 0; i < 3; ++i)
    for (size_t other = 0; other < 3; ++other) {
      const std::vector<VekSideSamples::Place>& places = samples_[other].places;
      const int columns = samples_[other].columns;
      const int rows = static_cast<int>(places.size()) / columns;
      // The middle one may belong to a smaller ball.
      if (!IsObstacle(i, other) || (i == 1 && TellArm())) continue;
      for (int k = 0; k <= kSteps; ++k)
        for (int n = 0; n <= kSteps; ++n) {
          const long row = std::lround(1. * k * (rows - 1) / kSteps),
                     column = std::lround(1. * n * (columns - 1) / kSteps);
          obstacles[i].push_back(places[size_t(row * columns + column)].P);
        }
    }
  return obstacles;
}
