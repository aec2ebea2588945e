/*
 * Finds where the curve keeps to the outline of the surface, by projecting it on that outline with
 * a second pair whose two equations replace those of the projection along the direction. A place
 * is first solved onto the outline, then probed a little way on either side, and only then is the
 * outline marched. Tracks that are long, whole and close are cut at folds and kept in `tracks`,
 * and `pair` is set with them. The second pair and the list of marched outlines are made at the
 * first question and kept, so an outline that was turned down is not marched again either. Each
 * accepted track can only narrow `breadth_`, the band in which `Holds` counts a place as part of
 * an image.
 */
#include "VekProjectionOutline.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekFindPeak.h"
#include "VekHoldsBetween.h"
#include "VekMathNxNFullMatrix.h"
#include "VekSurface.h"
#include "VekTracksByFeet.h"
#include "pelmora/projection/VekProjCrvSurSystem.h"

namespace {

// The normal of the surface is orthogonal to the direction, and the curve is beside that place as the direction shows
// it.
class OutlineSystem : public VekProjCrvSurSystem {
 public:
  struct Functions {
    const VekMathFunctionXY* s[3];
    const VekMathFunctionX* c[3];
  };
  // `size`: of the surface, to make a length of the first equation.
  OutlineSystem(VekSoftwareConfiguration* configuration, const VekMathVector& direction, double size,
                const Functions& f, const VekTolerance& tolerance)
      : VekProjCrvSurSystem(configuration, f.s[0], f.s[1], f.s[2], f.c[0], f.c[1], f.c[2], tolerance),
        direction_(direction),
        size_(size) {}

  using VekProjCrvSurSystem::Eval;
  // The unknowns come in even units, so each derivative by one of them carries its unit once per
  // order. With hu = 0.25, x[0] = 8 means u = 2, a first derivative by u counts a quarter and a
  // second one a sixteenth.
  void Eval(const double* x, double* f, VekMathNxNFullMatrix* J) override {
    const auto [hu, hv, hw] = units_;
    Places at;
    // The equations already contain the first derivatives through the normal, so their own
    // derivatives need the second ones.
    EvalPlaces(x[0] * hu, x[1] * hv, x[2] * hw, J ? 2 : 1, J != nullptr, at);
    const VekMathVector u = hu * VekMathVector(at.s[1]), v = hv * VekMathVector(at.s[2]);
    // `along` lies in the tangent plane and is square to the direction: on the outline it is the
    // way the outline seems to run. Only that part of the gap must vanish. What remains across the
    // outline is the miss, which the callers judge.
    const VekMathVector gap = VekMathVector(at.c[0]) - VekMathVector(at.s[0]), normal = u ^ v,
                        along = direction_ ^ normal;
    f[0] = size_ * (normal * direction_), f[1] = gap * along;
    if (!J) return;
    const VekMathVector uu = hu * hu * VekMathVector(at.s[3]), uv = hu * hv * VekMathVector(at.s[4]),
                        vv = hv * hv * VekMathVector(at.s[5]);
    // The product rule on u ^ v, once by u and once by v.
    const VekMathVector turns[2] = {(uu ^ v) + (u ^ uv), (uv ^ v) + (u ^ vv)};
    for (int k = 0; k < 2; ++k) {
      J->SetCoef(0, k, size_ * (turns[k] * direction_));
      // The foot stands with a minus sign in the gap, hence the second term. The first one comes
      // from `along`, which turns with the normal.
      J->SetCoef(1, k, gap * (direction_ ^ turns[k]) - (k == 0 ? u : v) * along);
    }
    // The outline does not depend on the curve, so the first equation has no derivative by w. In
    // the second one only the point of the curve moves.
    J->SetCoef(0, 2, 0), J->SetCoef(1, 2, hw * VekMathVector(at.c[1]) * along);
  }

 private:
  const VekMathVector direction_;
  const double size_;
};

}  // namespace

std::shared_ptr<VekProjectionPair> VekProjectionOutline::MakePair() const {
  auto made = std::make_shared<VekProjectionPair>(seen_.factory, seen_.configuration.Get(), seen_.curve, seen_.onCurve,
                                                  seen_.surface, seen_.onSurface, &*seen_.direction);
  OutlineSystem::Functions f;
  seen_.surface->GetEquation(f.s[0], f.s[1], f.s[2]);
  seen_.curve->GetEquation(f.c[0], f.c[1], f.c[2]);
  const double size = std::max(made->domain.GetInterval(0).Length() * made->speed[0],
                               made->domain.GetInterval(1).Length() * made->speed[1]);
  // This replaces the system that the constructor made. The units were given to that one, so they
  // must be set again here, or the new system would read even values as if they had another scale.
  made->system = std::make_unique<OutlineSystem>(seen_.configuration.Get(), *seen_.direction, size, f, seen_.tolerance);
  made->system->SetUnits(made->units);
  return made;
}

// Solves at the parameter of x on the curve. The second limit, on the surface, keeps out a
// solution on some other part of the outline, which may look just as close along the direction.
// Callers may use `along_` and `marched_` afterwards, as both are made here on the first call.
bool VekProjectionOutline::FindBeside(const double* x, double close, VekProjectionPlace& place) {
  constexpr double kNear = 1000;  // resolutions
  if (!along_) along_ = MakePair(), marched_.emplace(*along_);
  std::copy_n(x, 3, place.x);
  return along_->SolveAt(x[2], place.x) && seen_.GetMiss(place.x) <= close * seen_.resolution &&
         seen_.GetLengthOnSurface(x, place.x) <= kNear * seen_.resolution;
}

// The direction is tested first, since making the second pair dereferences it.
bool VekProjectionOutline::IsOnlyTouched(const double* x) {
  VekProjectionPlace place;
  return seen_.direction && FindBeside(x, 1, place) && !StaysClose(place);
}

bool VekProjectionOutline::MoveToTouch(double way, double* x) {
  constexpr double kBeside = 5, kTouch = 1e-3, kAway = 100;  // resolutions
  VekProjectionPlace place;
  if (!FindBeside(x, kAway, place)) return false;
  // At least five resolutions of the curve are searched to either side, even if `way` is zero. At
  // a speed of 10 and a resolution of 0.001 that is 0.0005 of the parameter.
  const double step = std::max(way, kBeside * seen_.resolution / seen_.speed[2]);
  // Each solution in `place` is the start of the next one. Where there is none, the miss counts as
  // endless, so the search turns away from there.
  const auto getMiss = [&](double w) { return along_->SolveAt(w, place.x) ? seen_.GetMiss(place.x) : HUGE_VAL; };
  const double w = VekFindPeak([&](double at) { return -getMiss(at); }, std::max(x[2] - step, seen_.domain.GetMin(2)),
                               std::min(x[2] + step, seen_.domain.GetMax(2)));
  // The miss is taken once more at the peak itself: the search may have ended on another trial,
  // and `place` must hold the foot at w before it is copied.
  if (getMiss(w) > kTouch * seen_.resolution) return false;
  std::copy_n(place.x, 3, x);
  return true;
}

bool VekProjectionOutline::Find(const double* x) {
  VekProjectionPlace place;
  if (!FindBeside(x, kClose, place)) return false;
  // A followed outline settles the question at once. If all its tracks were turned down, `pair`
  // may still be null and the answer is false.
  if (marched_->Hold(place.x)) return pair && Holds(x, kPlace);
  if (!StaysClose(place)) return false;
  for (VekProjectionTrack& track : VekMarchProjection(*along_, place)) {
    if (IsLong(*track) && IsWhole(*track) && IsClose(*track)) {
      pair = along_;
      breadth_ = std::min(breadth_, MeasureBreadth(*track));
      for (VekProjectionTrack& piece : VekCutAtFolds(*along_, track)) tracks.push_back(std::move(piece));
    }
    // Tracks that failed a test are added too, to spare another march from the next place on them.
    // This comes last because it moves the track away, and the cut above still reads it.
    marched_->Add(std::move(track));
  }
  // The tracks may be good and yet not reach x, so the place is tested against them like any
  // other.
  return pair && Holds(x, kPlace);
}

// By a few places on either side: most curves only touch the outline, or cross it.
bool VekProjectionOutline::StaysClose(const VekProjectionPlace& place) const {
  // The way to probe is the curve, or as much of it as would cross the surface. For a size of 100
  // and a speed of 10 on a longer curve, `width` is 10 and the places lie 0.1, 0.3 and 1 away on
  // either side.
  const double size = std::max(seen_.domain.GetInterval(0).Length() * seen_.speed[0],
                               seen_.domain.GetInterval(1).Length() * seen_.speed[1]),
               width = std::min(seen_.domain.GetInterval(2).Length(), size / seen_.speed[2]);
  for (const double side : {-width, width}) {
    VekProjectionPlace at = place;
    for (const double share : {0.01, 0.03, 0.1}) {
      const double w = place.x[2] + share * side;
      // Running out of the curve or of the outline ends this side without counting against it.
      // Only a solved place that is too far off does.
      if (!seen_.domain.GetInterval(2).Contains(w) || !along_->SolveAt(w, at.x)) break;
      if (seen_.GetMiss(at.x) > kClose * seen_.resolution) return false;
    }
  }
  return true;
}

// Whether it ends where the curve or the surface does, or closes.
bool VekProjectionOutline::IsWhole(const VekMathSetOfPointsNDWithVectors& track) const {
  // A closed track repeats all its three parameters exactly, that of the curve included.
  const double *first = track[0], *last = track[track.GetNumberOfPoints() - 1];
  if (std::equal(first, first + 3, last)) return true;
  const auto isAtEnd = [&](const double* x) {
    for (int k = 0; k < 3; ++k)
      if (std::min(x[k] - seen_.domain.GetMin(k), seen_.domain.GetMax(k) - x[k]) * seen_.speed[k] <= seen_.resolution)
        return true;
    return std::any_of(along_->creases.begin(), along_->creases.end(), [&](const VekCrease& crease) {
      return std::fabs(x[crease.k] - crease.value) * seen_.speed[crease.k] <= seen_.resolution;
    });
  };
  return isAtEnd(first) && isAtEnd(last);
}

// A curve that runs along the direction stays at one place.
bool VekProjectionOutline::IsLong(const VekMathSetOfPointsNDWithVectors& track) const {
  // Every point is measured from the first one, so a track that returns to its start still counts
  // by its farthest point.
  constexpr double kShort = 10;  // resolutions
  for (int i = 1; i < track.GetNumberOfPoints(); ++i)
    if (seen_.GetLengthOnSurface(track[0], track[i]) > kShort * seen_.resolution) return true;
  return false;
}

bool VekProjectionOutline::IsClose(const VekMathSetOfPointsNDWithVectors& track) const {
  const auto isClose = [&](const double* x) { return !(seen_.GetMiss(x) > kClose * seen_.resolution); };
  for (int i = 0; i < track.GetNumberOfPoints(); ++i) {
    // Places between two points are solved onto the outline, since the chord itself leaves it
    // where it bends. One that can't be solved counts as not close.
    const auto isCloseBefore = [&](double share) {
      double x[3];
      return along_->SolveBetween(track[i - 1], track[i], share, x) && isClose(x);
    };
    if (!isClose(track[i]) || (i > 0 && !VekHoldsBetween(isCloseBefore))) return false;
  }
  return true;
}

// Along the direction the surface bends away from the outline. All feet of a curve that is close to the outline lie
// where it has bent by no more than the curve may be off.
double VekProjectionOutline::MeasureBreadth(const VekMathSetOfPointsNDWithVectors& track) const {
  constexpr int kSamples = 8;
  constexpr double kWidest = 1000;  // resolutions
  double breadth = kWidest * seen_.resolution;
  for (int i = 0; i <= kSamples; ++i) {
    // Nine places from the first point to the last: 21 points give the indices 0, 2, 5, 7, 10, 12,
    // 15, 17 and 20. The breadth is carried from one to the next, so the narrowest place decides.
    const double* const x = track[i * (track.GetNumberOfPoints() - 1) / kSamples];
    VekMathVector u, v;
    seen_.surface->EvalFirstDeriv(seen_.surface->CreateParam(x[0], x[1]), u, v);
    // The step in the parameter plane that goes along the direction.
    const VekMathVector& d = *seen_.direction;
    // These are the normal equations of the step whose image u * step[0] + v * step[1] comes
    // nearest to the direction. Where u and v are parallel there is no such step, and a breadth of
    // zero leaves no room for a box.
    const double uu = u * u, uv = u * v, vv = v * v, determinant = uu * vv - uv * uv;
    if (!(determinant > 0)) return 0;
    const double step[2] = {((u * d) * vv - (v * d) * uv) / determinant, ((v * d) * uu - (u * d) * uv) / determinant};
    // Both sides must be close, as the surface may bend more quickly on one. The breadth falls
    // from 1000 resolutions to 700, 490 and so on until they are, or until it is down to a
    // resolution.
    const auto isClose = [&](double way) {
      const double beside[3] = {x[0] + way * step[0], x[1] + way * step[1], x[2]};
      return seen_.GetMiss(beside) <= 3 * kClose * seen_.resolution;
    };
    while (breadth > seen_.resolution && !(isClose(breadth) && isClose(-breadth))) breadth *= 0.7;
  }
  return breadth;
}

bool VekProjectionOutline::Holds(const double* middle, const double* half) const {
  if (!pair) return false;
  const double size = std::hypot(half[0] * pair->speed[0], half[1] * pair->speed[1]);
  // The distance to the image, the half diagonal of the box and half its stretch of the curve are
  // added, as the farthest corner may have all three. With a breadth of 100, 40 + 30 + 20 holds,
  // while 60 + 30 + 20 does not.
  return size <= breadth_ && std::any_of(tracks.begin(), tracks.end(), [&](const VekProjectionTrack& track) {
           const int last = track->GetNumberOfPoints() - 1;
           // The clamp relies on tracks that increase in w. A box beside the end of a track is
           // compared with that end, if it reaches there within one resolution of the curve.
           const double slack = pair->resolution / pair->speed[2],
                        w = std::clamp(middle[2], (*track)[0][2], (*track)[last][2]);
           if (std::fabs(w - middle[2]) > half[2] + slack) return false;
           double x[3];
           return VekEvalTrack(*pair, *track, w, x) &&
                  pair->GetLengthOnSurface(middle, x) + size + half[2] * pair->speed[2] <= breadth_;
         });
}

// To be called only once an image is found, as `pair` is dereferenced. Five places along the track
// must each lie in the band or have a foot of the images nearby. The second test helps where the
// band is narrow.
bool VekProjectionOutline::Holds(const VekMathSetOfPointsNDWithVectors& track) const {
  constexpr int kSamples = 4;
  constexpr double kNear = 5;  // resolutions
  const int last = track.GetNumberOfPoints() - 1;
  const VekTracksByFeet byFeet(*pair, tracks);
  for (int i = 0; i <= kSamples; ++i) {
    const double* const x = track[i * last / kSamples];
    if (!Holds(x, kPlace) && !byFeet.HaveFoot(x, kNear * pair->resolution, kNear * pair->resolution)) return false;
  }
  return true;
}
