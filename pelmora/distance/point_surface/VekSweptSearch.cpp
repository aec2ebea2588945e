/*
 * Searches a profile, turned about or moved along the third axis of a frame, for places nearest to
 * a point or with a perpendicular through it. The motion is taken out of the main search: pieces
 * of the profile are compared with the point in radius and height, or in the two coordinates
 * across the direction, and w follows from t afterwards. Limits on the motion are then handled as
 * border curves. SetLimits, which builds the pieces, and SetPoint must both be called before
 * FindNearest, FindMinima or FindFeet.
 */
#include "VekSweptSearch.h"

#include <algorithm>
#include <cmath>

#include "MinimizeFunctionX.h"
#include "SolveFunctionX.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekEquallyNear.h"
#include "VekEquationDistPtTabCyl.h"
#include "VekEquationProjPtRevol.h"
#include "VekEquationProjPtTabCyl.h"
#include "VekHoldsBetween.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathConstants.h"
#include "VekMathInterruption.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmVersionLevels.h"
#include "VekProfileCoordinateX.h"
#include "VekSearchAttributes.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekEquationDistancePtCrv.h"

namespace {

using Coordinate = VekProfilePieces::Coordinate;

// Zero within the range. For a range from 2 to 5, x = 1 gives 1 and x = 7 gives 4.
double SquareDistanceTo(const VekMathInterval& range, double x) {
  const double apart = std::max({range.GetMin() - x, x - range.GetMax(), 0.});
  return apart * apart;
}

}  // namespace

// For a turned profile the configuration's level decides how AddEndRoot measures a foot at a limit
// and whether FindFeet may add a tip. A moved profile does not depend on it.
VekSweptSearch::VekSweptSearch(const VekCurve& profile, const VekMathAxis& frame, bool isTurned,
                               VekSoftwareConfiguration* configuration, const VekTolerance& tolerance)
    : profile_(profile),
      frame_(frame),
      isTurned_(isTurned),
      configuration_(configuration),
      tolerance_(tolerance),
      fixesEnds_(!isTurned ||
                 GetOzmLevel(configuration, "VekSweptSearch::FindFeet") >= VekOzmVersionLevel_PtSurRevol_EdgeFixDist) {}

void VekSweptSearch::SetLimits(double t0, double t1, double w0, double w1) {
  t0_ = t0, t1_ = t1, w0_ = w0, w1_ = w1;
  // A turn that falls short by rounding still counts as whole. Such a motion has no borders to
  // search.
  isWhole_ = isTurned_ && w1 - w0 >= Vek2PI - 1e-9;
  // Pieces cut for a wider range stay in use, because GetInterval trims them to the present
  // limits. A range that sticks out on either side has them built anew.
  if (pieces_ && t0 >= piecesLow_ && t1 <= piecesHigh_) return;
  piecesLow_ = t0, piecesHigh_ = t1;
  const VekCrvLimits limits(profile_.CreateParam(t0), profile_.CreateParam(t1));
  pieces_ = std::make_unique<VekProfilePieces>(profile_, limits, frame_, isTurned_, tolerance_);
}

void VekSweptSearch::SetPoint(const VekMathPoint& point) {
  const VekMathVector apart = point - frame_.GetOrigin();
  p_[0] = apart * frame_.GetFirstDirection();
  p_[1] = apart * frame_.GetSecondDirection();
  p_[2] = apart * frame_.GetThirdDirection();
  // Measured from the origin of the model, not of the frame: the digits are lost in the
  // coordinates as they were given.
  noise_ = tolerance_.NoiseEpsilon() * (point - VekMathO).Norm();
  r_ = std::hypot(p_[0], p_[1]);
  angle_ = std::atan2(p_[1], p_[0]);
  // On the axis the angle of the point means nothing, and each place of the profile is equally far
  // for any turn.
  isOnAxis_ = isTurned_ && r_ <= 1e-3 * tolerance_.Epsg();
}

// --- Arcs of the profile as the point sees them

bool VekSweptSearch::GetInterval(const Arc& arc, const Piece& piece, double& low, double& high) const {
  // Parameters within a piece count from the start of its arc. With a start of 10, a piece from 0
  // to 4 and limits 12 to 20, the interval is 2 to 4. A piece that only touches a limit is
  // refused, unless the limits themselves are one point.
  low = std::max(piece.low, t0_ - arc.start), high = std::min(piece.high, t1_ - arc.start);
  return low < high || (low == high && t0_ == t1_);
}

// Values within rounding of a limit become exactly that limit, because the callers compare with
// t0_ and t1_ by ==.
double VekSweptSearch::GetGlobal(const Arc& arc, double t) const {
  t += arc.start;
  const double rounding = 1e-14 * std::max({std::fabs(t0_), std::fabs(t1_), tolerance_.Scale()});
  return t <= t0_ + rounding ? t0_ : t >= t1_ - rounding ? t1_ : t;
}

// The ranges enclose the profile, so this is a lower bound. It can rule a run or piece out but
// does not tell how near it really is.
double VekSweptSearch::GetSquareDistance(const VekMathInterval* ranges) const {
  if (isTurned_)
    return SquareDistanceTo(ranges[Coordinate::Radius], r_) + SquareDistanceTo(ranges[Coordinate::Height], p_[2]);
  return SquareDistanceTo(ranges[Coordinate::First], p_[0]) + SquareDistanceTo(ranges[Coordinate::Second], p_[1]);
}

VekSweptSearch::Position VekSweptSearch::GetPosition(const Piece& piece) const {
  // Inside spares a piece the search on the borders and Outside the search of the sweep. Across,
  // which calls for both, is the answer in doubt.
  if (isWhole_ || isOnAxis_) return Inside;
  // A place on a limit is not outside, whatever rounding says.
  const double middle = 0.5 * (w0_ + w1_), half = 0.5 * (w1_ - w0_), beyond = half + GetTolerance(tolerance_.Epsg());
  if (!isTurned_) {
    const VekMathInterval& height = piece.ranges[Coordinate::Height];
    // A place at height h needs the motion p_[2] - h. With the point at 10 and heights from 1 to 3
    // that is 7 to 9. For limits 0 to 8 this lies 3 to 5 from the middle, with a half of 4, so the
    // piece is Across.
    const double low = p_[2] - height.GetMax() - middle, high = p_[2] - height.GetMin() - middle;
    return low >= -half && high <= half ? Inside : low > beyond || high < -beyond ? Outside : Across;
  }
  const VekMathInterval &x = piece.ranges[Coordinate::First], &y = piece.ranges[Coordinate::Second];
  const double aside = std::max(-y.GetMin(), y.GetMax());
  // The angle by which the piece may leave its own direction. When its box reaches back to the
  // axis no bound can be given, and half a turn stands for any angle.
  const double spread = piece.isFlat ? 0 : x.GetMin() > 0 ? std::atan2(aside, x.GetMin()) : VekPI;
  const double apart = std::fabs(std::remainder(angle_ - piece.angle - middle, Vek2PI));
  if (apart + spread <= half) return Inside;
  // The second condition looks round the other way: a piece far from the middle may still come
  // near the opposite limit after a full turn.
  return apart - spread > beyond && apart + spread < Vek2PI - beyond ? Outside : Across;
}

// The motion that brings the place at t level with the point, in height or in angle. A place on
// the axis has no angle of its own, so that of the piece is used.
double VekSweptSearch::GetMotion(const Piece& piece, double t) const {
  if (!isTurned_) return p_[2] - pieces_->Eval(piece, t, 0)[Coordinate::Height][0];
  if (piece.isFlat || IsOnAxis(piece, t)) return angle_ - piece.angle;
  const auto jets = pieces_->Eval(piece, t, 0);
  return angle_ - piece.angle - std::atan2(jets[Coordinate::Second][0], jets[Coordinate::First][0]);
}

// Gives the motion for the place at t, or false when it misses the limits by more than the length.
// A negative side means a foot beyond the axis, half a turn away. At a pole each motion gives the
// same place, and w0_ is told.
bool VekSweptSearch::FitMotion(const Piece& piece, double t, int side, double length, double& w) const {
  w = w0_;
  if (isOnAxis_) return true;
  const double motion = GetMotion(piece, t) + (side < 0 ? VekPI : 0);
  if (std::fabs(GetExcess(motion)) > GetTolerance(length)) return false;
  if (!IsOnAxis(piece, t)) w = GetLimited(motion);
  return true;
}

// Signed distance to the nearer limit, 0 between them. For limits 0 and 2, a shift of 2.5 gives
// 0.5. As an angle, 6.2 is first brought to the turn nearest the middle and gives about -0.08.
double VekSweptSearch::GetExcess(double w) const {
  if (isWhole_) return 0;
  const double middle = 0.5 * (w0_ + w1_), half = 0.5 * (w1_ - w0_);
  const double apart = isTurned_ ? std::remainder(w - middle, Vek2PI) : w - middle;
  return apart > half ? apart - half : apart < -half ? apart + half : 0;
}

double VekSweptSearch::GetLimited(double w) const {
  if (isWhole_) {
    w -= Vek2PI * std::floor((w - w0_) / Vek2PI);
    // The high end of a whole turn is told as the low one, so that a place on the seam has one
    // parameter. AddTwins adds the other where it is wanted.
    return w >= w1_ - 1e-12 ? w0_ : w;
  }
  const double middle = 0.5 * (w0_ + w1_);
  return std::clamp(isTurned_ ? middle + std::remainder(w - middle, Vek2PI) : w, w0_, w1_);
}

// Turns a length into an angle at the point's radius: 0.01 at radius 10 gives 0.001. Near the axis
// the angle would grow without bound and is held at 1.
double VekSweptSearch::GetTolerance(double length) const {
  return isTurned_ ? std::min(length / std::max(r_, length), 1.) : length;
}

bool VekSweptSearch::IsOnAxis(const Piece& piece, double t) const {
  return isTurned_ && pieces_->Eval(piece, t, 0)[Coordinate::Radius][0] <= 1e-3 * tolerance_.Epsg();
}

// How far the point misses the normal, measured along the tangent. With the place 3 along and 4
// across the tangent from the point, the slip is 3 and the angle, strictly its sine, 3/5. Where
// the profile stands still there is no tangent and the slip is 0, which the speed tells from a
// true foot.
double VekSweptSearch::GetSlip(const Piece& piece, double t, int side, double* speed, double* angle) const {
  const auto jets = pieces_->Eval(piece, t, 1);
  const double* a = jets[isTurned_ ? Coordinate::Radius : Coordinate::First];
  const double* b = jets[isTurned_ ? Coordinate::Height : Coordinate::Second];
  const double fromA = a[0] - (isTurned_ ? side * r_ : p_[0]), fromB = b[0] - (isTurned_ ? p_[2] : p_[1]);
  const double length = std::hypot(a[1], b[1]);
  const double slip = length > 0 ? (fromA * a[1] + fromB * b[1]) / length : 0;
  if (speed) *speed = length;
  if (angle) *angle = slip == 0 ? 0 : slip / std::hypot(fromA, fromB);
  return std::fabs(slip);
}

// Where a closed profile meets itself, the low end is reported.
double VekSweptSearch::GetToldEnd(double t) const { return t == t1_ && IsClosed() ? t0_ : t; }

// A range shrunk to a point also has ends that meet, so the length of the range is checked too.
bool VekSweptSearch::IsClosed() const {
  const VekMathPoint start = profile_.EvalPoint(profile_.CreateParam(t0_));
  return start.DistanceTo(profile_.EvalPoint(profile_.CreateParam(t1_))) <= tolerance_.Epsg() &&
         t1_ - t0_ > tolerance_.Resolution();
}

// Measured from the profile itself, turned or shifted by w, and not from the pieces, so it also
// holds for places on different arcs.
double VekSweptSearch::GetDistance(double t, double w) const {
  const VekMathVector apart = profile_.EvalPoint(profile_.CreateParam(t)) - frame_.GetOrigin();
  const double x = apart * frame_.GetFirstDirection(), y = apart * frame_.GetSecondDirection();
  const double c = isTurned_ ? std::cos(w) : 1, s = isTurned_ ? std::sin(w) : 0;
  const double height = apart * frame_.GetThirdDirection() + (isTurned_ ? 0 : w);
  return std::hypot(c * x - s * y - p_[0], s * x + c * y - p_[1], height - p_[2]);
}

// Two places are one when the distance stays the same along the straight way between their
// parameters, as on an arc about the point. Equal minima with a rise between them remain two.
bool VekSweptSearch::IsOneValley(const Place& a, const Place& b) const {
  const double distance = GetDistance(a.t, a.w), same = 1e-2 * tolerance_.Epsg() + 1e-12 * distance;
  const auto isAsFar = [&](double share) {
    return std::fabs(GetDistance(std::lerp(a.t, b.t, share), std::lerp(a.w, b.w, share)) - distance) <= same;
  };
  return isAsFar(1) && VekHoldsBetween(isAsFar);
}

// --- Least distances

void VekSweptSearch::Minimize(const Piece& piece, Target target, double low, double high, double limit,
                              std::vector<Minimum>& minima) {
  // Here low, high and the parameters found count from the start of the arc. The limit and the
  // values found are squares of distances.
  VekSearchAttributes search(tolerance_, 2);
  VekMathAttrDoubleValue limitValue(AttrFunctionXLimitValue, limit);
  search.list.AddAttribute(limitValue);
  VekMathSetOfPointsND points(1);
  minima.clear();
  VekMathAttrDoubleValue noise(AttrFunctionXAbsoluteTolerance, 0);
  search.list.AddAttribute(noise);
  // An error e in the coordinates changes the square of a distance d by about 2 * d * e, so the
  // tolerance has to grow with the distance. It is therefore set anew for each function.
  const auto run = [&](const VekMathFunctionX& distance) {
    // Far from the origin, rounding may hide that an arc runs round the point.
    noise.SetValue(4 * noise_ * std::sqrt(distance.Eval(low)));
    MinimizeFunctionX(distance, VekMathInterval(low, high), points, &search.list, configuration_.Get());
    for (int i = 0; i < points.GetNumberOfPoints(); ++i) minima.push_back({points[i][0], distance.Eval(points[i][0])});
  };
  const VekProfileCoordinateX height(*pieces_, piece, Coordinate::Height);
  if (target == Sweep && isTurned_) {
    const VekProfileCoordinateX radius(*pieces_, piece, Coordinate::Radius);
    run(VekEquationDistPtRevol(configuration_.Get(), r_, p_[2], radius, height, tolerance_));
    return;
  }
  const VekProfileCoordinateX x(*pieces_, piece, Coordinate::First), y(*pieces_, piece, Coordinate::Second);
  if (target == Sweep) {
    run(VekEquationDistPtTabCyl(configuration_.Get(), VekMathPoint(p_), VekMathK, x, y, height, tolerance_));
    return;
  }
  // The point is moved back instead of the profile.
  const double w = target == LowBorder ? w0_ : w1_, angle = angle_ - w - piece.angle;
  // With the motion fixed at a border, the search is for the nearest point of a curve in space. A
  // point at angle 1.5, a border at 0.5 and a piece at angle 0.2 leave 0.8.
  const VekMathPoint back = isTurned_ ? VekMathPoint(r_ * std::cos(angle), r_ * std::sin(angle), p_[2])
                                      : VekMathPoint(p_[0], p_[1], p_[2] - w);
  run(VekEquationDistancePtCrv(configuration_.Get(), back, &x, &y, &height, tolerance_));
}

// Of places that are equally near, the first one by its parameters is told: rounding must not choose.
bool VekSweptSearch::ComesFirst(const Place& place, const Place& other) const {
  const double places[2][2] = {{place.t, place.w}, {other.t, other.w}}, widths[2] = {t1_ - t0_, w1_ - w0_};
  return VekComesFirst(places[0], places[1], widths) && !IsOneValley(place, other);
}

// Takes runs and pieces from a heap by their least possible distance. A run is opened into its
// halves or pieces, and only pieces are searched, so the loop can stop once the next bound is
// beyond the best distance found.
bool VekSweptSearch::FindNearest(double reach, Place& nearest) {
  const double rounding = VekGetRoundingOfDistances(tolerance_);
  // Both are squares. The second is wider by the rounding, so that places equally near are still
  // looked at and the order of parameters can decide between them.
  double best = reach * reach, asNear = best;  // but for rounding
  bool isFound = false;
  const auto push = [&](const VekMathInterval* ranges, int run, int piece) {
    const double squareDistance = GetSquareDistance(ranges);
    if (squareDistance > asNear) return;
    candidates_.push_back({squareDistance, run, piece});
    std::push_heap(candidates_.begin(), candidates_.end());
  };
  candidates_.clear(), beside_.clear();
  // The piece -1 marks a run that has not been opened yet.
  if (pieces_->GetNumberOfArcs() > 0) push(pieces_->GetRun(0).ranges, 0, -1);
  const auto search = [&](const Candidate& candidate, Target target) {
    const Arc& arc = pieces_->GetArc(pieces_->GetRun(candidate.run).first);
    const Piece& piece = arc.pieces[static_cast<size_t>(candidate.piece)];
    double low, high;
    if (!GetInterval(arc, piece, low, high)) return;
    Minimize(piece, target, low, high, asNear, minima_);
    for (const Minimum& minimum : minima_) {
      if (minimum.value > asNear) continue;
      double w = target == LowBorder ? w0_ : w1_;
      if (target == Sweep && !FitMotion(piece, minimum.t, 1, tolerance_.Epsg(), w)) continue;
      Place place{GetGlobal(arc, minimum.t), w, target == Sweep};
      const bool isEnd = place.t == t0_ || place.t == t1_;
      // At an end of the profile the least distance may be due to the cut alone. It is interior
      // only if the point lies on the normal there or the profile closes.
      if (isEnd && place.isInterior) place.isInterior = GetSlip(piece, minimum.t) <= tolerance_.Epsg() || IsClosed();
      place.t = GetToldEnd(place.t);
      const double distance = std::sqrt(minimum.value);
      // With a best distance of 5 and a rounding of 0.001, a place at 4.99 replaces it outright,
      // while one at 4.9995 does so only if it comes first by its parameters.
      if (isFound && distance >= std::sqrt(best) - rounding && !ComesFirst(place, nearest)) continue;
      nearest = place, isFound = true;
      // A place that wins by order may be slightly farther. Keeping the smaller value stops the
      // bound from creeping outwards step by step.
      best = std::min(best, minimum.value), asNear = std::pow(std::sqrt(best) + rounding, 2);
    }
  };
  while (!candidates_.empty()) {
    VekMathInterruption::Check();
    std::pop_heap(candidates_.begin(), candidates_.end());
    const Candidate next = candidates_.back();
    candidates_.pop_back();
    if (next.squareDistance > asNear) break;
    const VekProfilePieces::Run& run = pieces_->GetRun(next.run);
    if (next.piece < 0 && run.halves > 0) {
      for (const int half : {run.halves, run.halves + 1}) push(pieces_->GetRun(half).ranges, half, -1);
      continue;
    }
    const std::vector<Piece>& pieces = pieces_->GetPieces(run.first);
    if (next.piece < 0) {
      for (size_t i = 0; i < pieces.size(); ++i) push(pieces[i].ranges, next.run, static_cast<int>(i));
      continue;
    }
    const Position position = GetPosition(pieces[static_cast<size_t>(next.piece)]);
    if (position != Outside) search(next, Sweep);
    // The borders wait until the sweep is done. By then the bound is usually tighter, and many of
    // them need no search.
    if (position != Inside) beside_.push_back(next);
  }
  for (const Candidate& next : beside_)
    for (const Target border : {LowBorder, HighBorder})
      if (next.squareDistance <= asNear) search(next, border);
  return isFound;
}

void VekSweptSearch::FindMinima(double reach, std::vector<Place>& minima) {
  minima.clear();
  near_.clear();
  if (pieces_->GetNumberOfArcs() > 0) FindArcsWithin(reach, 0);
  AddMinima(Sweep, reach, minima);
  if (isWhole_ || isOnAxis_) return;
  AddMinima(LowBorder, reach, minima);
  AddMinima(HighBorder, reach, minima);
}

// Goes through the first half before the second, so that arc numbers in near_ rise. AddMinima
// relies on this to see which arcs are neighbours.
void VekSweptSearch::FindArcsWithin(double reach, int i) {
  const VekProfilePieces::Run& run = pieces_->GetRun(i);
  if (GetSquareDistance(run.ranges) > reach * reach) return;
  if (run.halves == 0) return near_.push_back(run.first);
  FindArcsWithin(reach, run.halves);
  FindArcsWithin(reach, run.halves + 1);
}

// A place on a border is no minimum when the distance still falls towards the inside. For a shift
// with limits 0 to 2 and a best motion of 2.5, the high border is kept, as 2 - 2.5 is negative,
// and the low one is dropped.
bool VekSweptSearch::IsNearerInside(const Piece& piece, double t, Target border) const {
  const double w = GetMotion(piece, t), same = GetTolerance(tolerance_.Epsg());
  // Both borders share a pole. It is reported for the border next to the point.
  if (IsOnAxis(piece, t)) return (GetExcess(w) > 0) != (border == HighBorder);
  const double inwards = border == LowBorder ? w - w0_ : w1_ - w;
  return (isTurned_ ? std::remainder(inwards, Vek2PI) : inwards) >= -same;
}

void VekSweptSearch::AddMinima(Target target, double reach, std::vector<Place>& places) {
  const double limit = reach * reach;
  const size_t first = places.size();
  // A minimum between two pieces is the end of both.
  bool wasFalling = false;
  int before = -1;
  for (const int i : near_) {
    const Arc& arc = pieces_->GetArc(i);
    // When an arc was left out as too far away, the last piece seen does not join this one, and
    // its end says nothing here.
    if (i != before + 1) wasFalling = false;
    before = i;
    for (const Piece& piece : pieces_->GetPieces(i)) {
      double low, high;
      if (!GetInterval(arc, piece, low, high)) continue;
      const bool isFarther = GetSquareDistance(piece.ranges) > limit;
      const Position position = isFarther ? Inside : GetPosition(piece);
      if (isFarther || (target == Sweep && position == Outside)) {
        wasFalling = false;
        continue;
      }
      Minimize(piece, target, low, high, limit, minima_);
      bool isFalling = false;
      for (const Minimum& minimum : minima_) {
        const double t = GetGlobal(arc, minimum.t);
        const bool isStart = t == t0_, isEnd = t == t1_;
        // A minimum at the low end of a piece may be due to the cut. It counts only if the
        // distance was still falling at the end of the piece before, or if the profile starts
        // here.
        if (minimum.t == low && !isStart && !wasFalling) continue;
        // Not told yet: the next piece decides, by having its own minimum at its start, whether
        // the distance really turns there.
        if (minimum.t == high && !isEnd) {
          isFalling = true;
          continue;
        }
        Place place{t, target == LowBorder ? w0_ : w1_, target == Sweep};
        if (target == Sweep) {
          if (!FitMotion(piece, minimum.t, 1, tolerance_.Epsg(), place.w)) continue;
          if (isStart || isEnd) place.isInterior = GetSlip(piece, minimum.t) <= tolerance_.Epsg();
        } else if (IsNearerInside(piece, minimum.t, target)) {
          continue;
        }
        places.push_back(place);
      }
      wasFalling = isFalling;
    }
  }
  // The ends of a closed profile are one place, and a minimum only when the distance falls towards neither side.
  if (places.size() > first && (places[first].t == t0_ || places.back().t == t1_) && IsClosed()) {
    const bool hasStart = places[first].t == t0_, hasEnd = places.back().t == t1_;
    const auto falls = [&](const Place& place, double end, double direction) {
      // The other side must be nearer by more than a thousandth of Epsg, so that rounding is not
      // taken for a fall. The steps are shares of the range: on a length of 10 the first is
      // 0.00001.
      const double least = GetDistance(place.t, place.w) - 1e-3 * tolerance_.Epsg();
      for (const double step : {1e-6, 1e-5, 1e-4})
        if (GetDistance(end + direction * step * (t1_ - t0_), place.w) < least) return true;
      return false;
    };
    if (hasStart) places[first].isInterior = target == Sweep;
    if (hasEnd && (hasStart || falls(places.back(), t0_, 1))) places.pop_back();
    if (hasStart && !hasEnd && falls(places[first], t1_, -1))
      places.erase(places.begin() + static_cast<std::ptrdiff_t>(first));
    else if (hasEnd && !hasStart && places.size() > first)
      places.back().t = GetToldEnd(places.back().t);
  }
  // Along an arc about the point one place stands for all.
  size_t kept = first;
  for (size_t i = first + 1; i < places.size(); ++i)
    if (!IsOneValley(places[kept], places[i])) places[++kept] = places[i];
  if (places.size() > first) places.resize(kept + 1);
}

// --- Perpendiculars

void VekSweptSearch::FindFeet(double length, std::vector<Place>& feet) {
  // A turned profile is searched twice, for feet on the point's side of the axis and for those
  // beyond it. For a point on the axis the two would be the same.
  feet.clear();
  AddFeet(1, length, feet);
  if (isTurned_ && !isOnAxis_) AddFeet(-1, length, feet);
  if (feet.empty() && isOnAxis_ && fixesEnds_) AddTip(feet);
}

// Adds the other parameters of places on a seam. On a closed profile with a whole turn, a place at
// t0_ and w0_ gets three twins: with w1_, with t1_, and with both. The count is taken beforehand,
// so that twins are not doubled again.
void VekSweptSearch::AddTwins(bool atEnds, std::vector<Place>& places) const {
  const size_t count = places.size();
  const double same = GetTolerance(tolerance_.Epsg());
  for (size_t i = 0; i < count; ++i) {
    Place twin = places[i];
    if (isTurned_ && (isWhole_ || (atEnds && isOnAxis_))) {
      if (twin.w - w0_ <= same)
        twin.w = w1_;
      else if (w1_ - twin.w <= same)
        twin.w = w0_;
      if (twin.w != places[i].w) places.push_back(twin);
    }
    if (twin.t != t0_ || !IsClosed()) continue;
    twin.t = t1_;
    places.push_back(twin);
    if (twin.w != places[i].w) places.push_back({t1_, places[i].w, twin.isInterior});
  }
}

void VekSweptSearch::AddFeet(int side, double length, std::vector<Place>& feet) {
  VekMathSetOfPointsND roots(1);
  bool wasOneArc = false;
  double before = 0;  // the angle at the end of the last piece
  for (int i = 0; i < pieces_->GetNumberOfArcs(); ++i)
    for (const Piece& piece : pieces_->GetPieces(i)) {
      const Arc& arc = pieces_->GetArc(i);
      double low, high, w, last = before;
      // If this piece is skipped, the 0 stays for the next one, which then sees no change of side
      // at their common end.
      before = 0;
      if (!GetInterval(arc, piece, low, high)) continue;
      // A flat piece has the same motion all along, so one check at its low end spares the search
      // for roots.
      if (piece.isFlat && !FitMotion(piece, low, side, length, w)) continue;
      GetSlip(piece, high, side, nullptr, &before);
      const bool isOneArc = !FindRoots(piece, side, low, high, roots);
      if (!isOneArc) {
        AddEndRoot(arc, piece, side, low, t0_, length, last, roots);
        AddEndRoot(arc, piece, side, high, t1_, length, 0, roots);
      } else if (!wasOneArc) {  // all along an arc about the point one place stands for all
        roots.AddPoint(&low);
      }
      wasOneArc = isOneArc;
      for (int k = 0; k < roots.GetNumberOfPoints(); ++k)
        if (const double t = roots[k][0]; FitMotion(piece, t, side, length, w))
          feet.push_back({GetToldEnd(GetGlobal(arc, t)), w, true});
    }
}

// False means that the slope is zero over the whole interval, so the piece is an arc about the
// point and has no single foot.
bool VekSweptSearch::FindRoots(const Piece& piece, int side, double low, double high,
                               VekMathSetOfPointsND& roots) const {
  VekSearchAttributes search(tolerance_, 1);
  // Parameters being lengths, the slope of the distance is about that by which the point misses the normal.
  VekMathAttrDoubleValue null(AttrFunctionXAbsoluteTolerance, 1e-3 * tolerance_.Epsg());
  search.list.AddAttribute(null);
  const auto solve = [&](const VekMathFunctionX& slope) {
    return SolveFunctionX(slope, VekMathInterval(low, high), roots, &search.list, 1, configuration_.Get()) !=
           VekMathNullFunction;
  };
  const VekProfileCoordinateX height(*pieces_, piece, Coordinate::Height);
  if (isTurned_) {
    const VekProfileCoordinateX radius(*pieces_, piece, Coordinate::Radius);
    return solve(VekEquationProjPtRevol(configuration_.Get(), r_, p_[2], side, radius, height, tolerance_));
  }
  const VekProfileCoordinateX x(*pieces_, piece, Coordinate::First), y(*pieces_, piece, Coordinate::Second);
  return solve(VekEquationProjPtTabCyl(configuration_.Get(), VekMathPoint(p_), VekMathK, x, y, height, tolerance_));
}

void VekSweptSearch::AddEndRoot(const Arc& arc, const Piece& piece, int side, double t, double limit, double length,
                                double before, VekMathSetOfPointsND& roots) const {
  int nearest;
  // The solver may have found this end already, and the foot would be told twice.
  if (roots.DistanceMin(&t, nearest) <= 2 * tolerance_.Resolution()) return;
  double speed, angle;
  const double slip = GetSlip(piece, t, side, &speed, &angle);
  // Rounding can put a foot where two pieces meet just beyond the end of either. Far from the origin, their tangents
  // differ a little, and the point passes from one side of the normal to the other there.
  constexpr double kSmooth = 1e-8;
  // The angles before and after the joint must differ in sign and hardly in size: 3e-9 and -4e-9
  // pass, being 7e-9 apart. At a real kink they differ more, and there is no foot.
  const bool passes = before * angle < 0 && std::fabs(before - angle) <= kSmooth;
  // At a limit of the profile the caller's length decides. At a joint within it the stricter
  // measure holds, and the profile must not stand still there.
  const bool isFoot = GetGlobal(arc, t) == limit ? slip * (fixesEnds_ ? 1 : std::max(speed, 1.)) <= length
                                                 : speed > 0 && (passes || slip <= 1e-3 * tolerance_.Epsg());
  if (isFoot) roots.AddPoint(&t);
}

// The point may lie on the axis beyond a pointed end, where no place of the surface has a perpendicular through it. The
// tip stands for that place.
void VekSweptSearch::AddTip(std::vector<Place>& feet) {
  for (int i = 0; i < pieces_->GetNumberOfArcs(); ++i)
    for (const Piece& piece : pieces_->GetPieces(i)) {
      double ends[2];
      if (!GetInterval(pieces_->GetArc(i), piece, ends[0], ends[1])) continue;
      for (const int k : {0, 1}) {
        if (GetGlobal(pieces_->GetArc(i), ends[k]) != (k == 0 ? t0_ : t1_) || !IsOnAxis(piece, ends[k])) continue;
        const double* height = pieces_->Eval(piece, ends[k], 1)[Coordinate::Height];
        // The tip counts only if the point lies beyond it. At the low end, with the tip at height
        // 5 and the profile rising by 1, a point at 3 gives -2 and is taken, while one at 7 gives
        // 2 and is not.
        if ((p_[2] - height[0]) * (k == 0 ? height[1] : -height[1]) <= 0)
          feet.push_back({k == 0 ? t0_ : t1_, w0_, true});
      }
    }
}
