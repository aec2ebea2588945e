#include "VekConfusionWalk.h"

#include <algorithm>
#include <cmath>

#include "VekMathInterruption.h"
#include "VekOzmOperator.h"
#include "VekTolerance.h"

namespace {
constexpr int kPlacesPerPiece = 3;
constexpr double kMostTurn = 0.5;      // radians between two places
constexpr double kNearlyApart = 0.5;   // of the squared tolerance: the worst place may lie between two stops
constexpr double kCarefulShare = 0.2;  // of the usual steps then
constexpr long kMostSteps = 1000000, kMostOfPiece = 100;  // that lead nowhere: long springs take many that do
constexpr double kShortStep = 100;                        // resolutions
constexpr int kMostIterations = 60;
}  // namespace

VekConfusionWalk::VekConfusionWalk(const VekCurveStretch& stretch1, const VekCurveStretch& stretch2, double tolerance,
                                   int places, const VekTolerance& model)
    : walkers_{Walker(stretch1), Walker(stretch2)}, square_(tolerance * tolerance), places_(places), model_(model) {}

// Puts the walker at a place and finds the next one where it has to stop.
void VekConfusionWalk::Stand(Walker& walker, double place) const {
  const VekCurveStretch& stretch = *walker.stretch;
  while (place >= stretch.GetPieceEnd(walker.piece) && walker.piece + 1 < stretch.GetNumberOfPieces()) ++walker.piece;
  walker.at = place;
  VekMathVector bend;
  stretch.Eval(walker.piece, place, walker.point, &walker.direction, &bend);
  const double end = stretch.GetPieceEnd(walker.piece), length = end - stretch.GetPieceStart(walker.piece);
  double step = std::min(length / kPlacesPerPiece, stretch.GetLength() / places_);
  if (isNearlyApart_) step *= kCarefulShare;
  const double squareSpeed = walker.direction.SquareNorm(), turning = (walker.direction ^ bend).Norm();
  // Where a curve all but stands still, as at corners of drawings, rounding makes its direction.
  const bool isMoving = squareSpeed * step * step > model_.SquareResolution();
  const double mostTurn = (isNearlyApart_ ? kCarefulShare : 1) * kMostTurn * squareSpeed;
  if (isMoving && turning * step > mostTurn) step = mostTurn / turning;
  const double rest = end - place;
  walker.next.place = step < rest ? place + rest / std::ceil(rest / step) : end;
  // A bend may begin after a straight run, and the curve may nearly stop and turn back.
  VekMathVector there;
  stretch.Eval(walker.piece, walker.next.place, walker.next.point, &there);
  for (int i = 0; i < kMostIterations; ++i) {
    if (there * walker.direction >= 0.5 * std::sqrt(there.SquareNorm() * squareSpeed)) break;
    Stop middle;
    middle.place = 0.5 * (place + walker.next.place);
    stretch.Eval(walker.piece, middle.place, middle.point, &there);
    const double way = middle.point.DistanceTo(walker.point) + middle.point.DistanceTo(walker.next.point);
    if (way <= model_.Resolution()) break;
    walker.next = middle;
  }
}

// The nearest place to a point between that of the walker and `to`: steps by the tangent, kept between places from
// which the foot is known to lie ahead and behind.
double VekConfusionWalk::FindFoot(const Walker& walker, const VekMathPoint& point, double to, double guess,
                                  VekMathPoint& foot) const {
  const double noise = model_.NoiseEpsilon() * (walker.stretch->GetLength() + to);
  double low = walker.at, high = to, place = guess, lastStep = to - walker.at;
  bool isLowSure = false, isHighSure = false;
  for (int i = 0; i < kMostIterations; ++i) {
    VekMathVector d;
    walker.stretch->Eval(walker.piece, place, foot, &d);
    const double slope = (point - foot) * d, speed = d.SquareNorm();
    if (speed == 0 && place < to) {  // has no direction there
      place = 0.5 * (place + to);
      continue;
    }
    if (slope == 0 || (slope > 0 && place >= to) || (slope < 0 && place <= walker.at)) break;
    if (slope > 0)
      low = place, isLowSure = true;
    else
      high = place, isHighSure = true;
    double next = place + slope / speed;
    if (!(next > low)) next = isLowSure ? 0.5 * (low + high) : low;
    if (!(next < high)) next = isHighSure ? 0.5 * (low + high) : high;
    if (isLowSure && isHighSure && std::fabs(next - place) > 0.5 * lastStep) next = 0.5 * (low + high);
    lastStep = std::fabs(next - place);
    if (lastStep <= noise) break;
    place = next;
  }
  return place;
}

bool VekConfusionWalk::FindStart() {
  for (Walker& walker : walkers_) Stand(walker, 0);
  if (walkers_[0].point.SquareDistanceTo(walkers_[1].point) <= square_) return true;
  if (!allowsShiftedStart_) return false;
  for (const int i : {1, 0}) {
    const VekMathPoint start = walkers_[1 - i].point;
    Walker& walker = walkers_[i];
    while (walker.at < walker.stretch->GetLength()) {
      VekMathPoint foot;
      const double place = FindFoot(walker, start, walker.next.place, walker.at, foot);
      if (foot.SquareDistanceTo(start) <= square_) {
        Stand(walker, place);
        return true;
      }
      Stand(walker, walker.next.place);
    }
    walker.piece = 0;
    Stand(walker, 0);
  }
  return false;
}

// Keeps the pair where the walkers stand.
bool VekConfusionWalk::Accept(double square) {
  maxSquareGap_ = std::max(maxSquareGap_, square);
  const double same = model_.Epsg();
  bool isInside = true, isAtJoint = true;  // of both pieces: at their ends the directions may jump, and the speeds
  for (const Walker& walker : walkers_) {
    const VekCurveStretch& stretch = *walker.stretch;
    const bool isAtEnd = walker.at - stretch.GetPieceStart(walker.piece) <= same ||
                         stretch.GetPieceEnd(walker.piece) - walker.at <= same;
    isInside = isInside && !isAtEnd, isAtJoint = isAtJoint && isAtEnd;
  }
  if (refusesTurningBack_ && isInside) {
    const VekMathVector &d0 = walkers_[0].direction, &d1 = walkers_[1].direction;
    if (d0 * d1 < -0.5 * d0.Norm() * d1.Norm()) return false;
  }
  const Pair pair{{walkers_[0].at, walkers_[1].at}};
  const auto follows = [&](const Pair& last) {
    return pair.place[0] - last.place[0] > same && pair.place[1] - last.place[1] > same;
  };
  // Where one walker has waited for the other at the end of its piece, the two ends belong together: a pair that mixes
  // pieces would be wrong at the speed of either.
  if (isAtJoint && pairs_.size() > 1 && !follows(pairs_.back()) && follows(pairs_[pairs_.size() - 2]))
    pairs_.pop_back();
  if (pairs_.empty() || follows(pairs_.back())) pairs_.push_back(pair);
  return true;
}

// Whether the rest of a stretch stays within the tolerance of a point.
bool VekConfusionWalk::StaysAt(const Walker& walker, const VekMathPoint& point) {
  Walker ahead = walker;
  double farthest = 0;
  while (ahead.at < ahead.stretch->GetLength()) {
    Stand(ahead, ahead.next.place);
    farthest = std::max(farthest, ahead.point.SquareDistanceTo(point));
    if (farthest > square_) return false;
  }
  maxSquareGap_ = std::max(maxSquareGap_, farthest);
  return true;
}

// One stretch has come to its end, or both.
VekConfusionWalk::Outcome VekConfusionWalk::Finish() {
  const double ends[2] = {walkers_[0].stretch->GetLength(), walkers_[1].stretch->GetLength()};
  for (const int i : {0, 1})
    if (walkers_[i].at < ends[i] && !StaysAt(walkers_[i], walkers_[1 - i].point)) return OneGoesOn;
  // The ends belong together; nothing else belongs to either of them.
  const double same = model_.Epsg();
  while (pairs_.size() > 1 && (ends[0] - pairs_.back().place[0] <= same || ends[1] - pairs_.back().place[1] <= same))
    pairs_.pop_back();
  pairs_.push_back({{ends[0], ends[1]}});
  for (const int i : {0, 1}) walkers_[i].at = ends[i];
  return Confused;
}

VekConfusionWalk::Outcome VekConfusionWalk::Run() {
  if (!FindStart() || !Accept(walkers_[0].point.SquareDistanceTo(walkers_[1].point))) return Apart;
  const double shortest = model_.SquareResolution();
  double share = 1;  // of the way to the next places
  // At a sharp corner either walker has its nearest place behind it, where it would wait until the other one is too far
  // away. There they go on in turn, as far as each other.
  double gone[2] = {0, 0};
  long mostSteps = kMostSteps;
  for (const Walker& walker : walkers_) mostSteps += kMostOfPiece * walker.stretch->GetNumberOfPieces();
  for (long count = 0; count < mostSteps;) {
    VekMathInterruption::Check();
    for (const Walker& walker : walkers_)
      if (walker.at >= walker.stretch->GetLength()) return Finish();
    Stop stops[2];
    double way[2];
    for (const int i : {0, 1}) {
      const Walker& walker = walkers_[i];
      stops[i] = walker.next;
      if (share < 1 && walker.next.place - walker.at > model_.MinLength()) {  // less may be rounding, without a middle
        stops[i].place = walker.at + share * (walker.next.place - walker.at);
        walker.stretch->Eval(walker.piece, stops[i].place, stops[i].point);
      }
      way[i] = stops[i].point.SquareDistanceTo(walker.point);
    }
    const int first = way[0] <= way[1] ? 0 : 1, second = 1 - first;
    Step step = Follow(first, stops, way);
    bool isAtCorner = false;
    // The nearest point may lie beyond the other stop, which then comes first after all. Or it lies behind: in a tight
    // bend the inner curve has nothing nearer ahead and would stay there.
    const bool isHeldBack = step.place[second] >= stops[second].place || step.place[second] <= walkers_[second].at;
    if (isHeldBack && step.square > model_.SquareEpsg()) {
      const Step other = Follow(second, stops, way);
      bool takesOther = other.square < step.square;
      isAtCorner = step.place[second] <= walkers_[second].at && other.place[first] <= walkers_[first].at;
      if (isAtCorner) {
        takesOther = gone[second] + std::sqrt(way[second]) < gone[first] + std::sqrt(way[first]);
        if ((takesOther ? other : step).square > square_) takesOther = !takesOther;
      }
      if (takesOther) step = other;
    }
    if (step.square > square_) {
      if (way[0] <= shortest && way[1] <= shortest) {
        hasParted_ = true;
        parting_ = {{step.place[0], step.place[1]}};
        return Apart;
      }
      share *= 0.5;
      ++count;
      continue;
    }
    if (way[first] <= kShortStep * kShortStep * shortest) ++count;
    isNearlyApart_ = step.square > kNearlyApart * square_;
    for (const int i : {0, 1}) {
      const VekMathPoint from = walkers_[i].point;
      Stand(walkers_[i], step.place[i]);
      gone[i] = isAtCorner ? gone[i] + walkers_[i].point.DistanceTo(from) : 0;
    }
    if (!Accept(step.square)) return Apart;
    share = std::min(1., 2 * share);
  }
  return Apart;
}

// One walker goes to its stop, the other one to the nearest place up to its own.
VekConfusionWalk::Step VekConfusionWalk::Follow(int first, const Stop stops[2], const double squareWays[2]) const {
  const int other = 1 - first;
  const Walker& follower = walkers_[other];
  const double to = stops[other].place;
  const double ratio = squareWays[other] > 0 ? std::sqrt(squareWays[first] / squareWays[other]) : 1;
  const double guess = ratio < 1 ? follower.at + ratio * (to - follower.at) : to;
  VekMathPoint foot;
  Step step;
  step.place[first] = stops[first].place;
  step.place[other] = FindFoot(follower, stops[first].point, to, guess, foot);
  if (to - step.place[other] <= model_.MinLength()) step.place[other] = to;  // no stop just before another
  step.square = foot.SquareDistanceTo(stops[first].point);
  return step;
}
