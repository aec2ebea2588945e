/*
 * Finds the way from one point and direction to another as an arc, a straight stretch and an arc.
 * Each setter drops the former results, and RunOperator then has FindPath choose the way and Store
 * turn it into pieces. Directions that are parallel are mostly solved in closed form here, while
 * the others go to the search in VekBendPath. Results exist only when the diagnostic is 0.
 */
#include "pelmora/curve_tools/VekBendSolver.h"

#include <cmath>

#include "VekBendPath.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekOzmnull.h"
#include "VekTolerance.h"

namespace {
// Used for angles, lengths and squared lengths alike, so what it allows differs from test to test.
constexpr double kRelative = 1e-8;  // of the radius
}  // namespace

VekBendSolver::VekBendSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const double* startPoint,
                             const double* startDirection, const double* endPoint, const double* endDirection,
                             double radius)
    : VekGeoOperator(factory), configuration_(configuration) {
  if (!factory) VekOzmnull();
  SetData(startPoint, startDirection, endPoint, endDirection, radius);
}
VekBendSolver::~VekBendSolver() = default;

void VekBendSolver::Reset() {
  results_.clear();
  diagnostic_ = -1, explicitCase_ = 0;
}
// A null argument keeps the former value, so a point can be changed without its direction. The
// constructor may be given nulls for the same reason.
void VekBendSolver::SetStartData(const double* point, const double* direction) {
  Reset();
  if (point) start_ = VekMathPoint(point);
  if (direction) startDirection_ = VekMathVector(direction);
}
void VekBendSolver::SetEndData(const double* point, const double* direction) {
  Reset();
  if (point) end_ = VekMathPoint(point);
  if (direction) endDirection_ = VekMathVector(direction);
}
void VekBendSolver::SetRadius(double radius) {
  Reset();
  radius_ = radius;
}
void VekBendSolver::SetData(const double* startPoint, const double* startDirection, const double* endPoint,
                            const double* endDirection, double radius) {
  SetStartData(startPoint, startDirection);
  SetEndData(endPoint, endDirection);
  SetRadius(radius);
}

// The caller owns the copy. An index out of range gives null.
VekBendResult* VekBendSolver::GetBendResult(int index) const {
  return index >= 0 && index < GetResultSize() ? new VekBendResult(*results_[size_t(index)]) : nullptr;
}

int VekBendSolver::RunOperator() {
  Reset();
  if (!GetFactory()) return 0;
  VekBendPath path;
  diagnostic_ = FindPath(path);
  if (diagnostic_ == 0) Store(path);
  return 0;
}

int VekBendSolver::FindPath(VekBendPath& path) {
  const double resolution = GetFactory()->GetResolution(), small = kRelative * radius_;
  const VekMathVector chord = end_ - start_;
  const double norm0 = startDirection_.Norm(), norm1 = endDirection_.Norm();
  const double null = GetModelTolerance().MinLength();
  // Written as a negated conjunction so that a NaN, for which each comparison is false, is refused
  // as well. The sum below catches infinite values.
  if (!(norm0 > null && norm1 > null && chord.Norm() > resolution && radius_ > resolution) ||
      !std::isfinite(norm0 + norm1 + chord.Norm() + radius_))
    return VekBendInvalidInput;
  const VekMathVector from = startDirection_ / norm0, to = endDirection_ / norm1;
  // The chord is split into a part along the start direction and the rest perpendicular to it; the
  // closed forms need only these two.
  const double ahead = chord * from, cosine = from * to;
  const VekMathVector across = chord - ahead * from;
  const double apart = across.Norm();
  // Squares are compared, so the distance itself may be larger than the factor suggests: with a
  // radius of 10, up to 0.001 counts as on the line.
  const bool isOnLine = apart * apart <= kRelative * radius_ * radius_;
  const VekMathVector beside = isOnLine ? VekMathVector() : across / apart;
  const auto isApart = [&](double radii) {  // typed points are as far apart as they were meant to be
    return std::fabs(apart * apart - radii * radii * radius_ * radius_) <= kRelative * radius_ * radius_ ||
           std::fabs(apart - radii * radius_) <= resolution;
  };
  // The cosine hardly changes near a half turn, and a small error in direction grows with the
  // distance. So the deviation times the chord has to stay small too.
  if (std::fabs(cosine + 1) <= kRelative && (from + to).Norm() * chord.Norm() <= small) {  // a turn back
    if (isOnLine) return explicitCase_ = -2, VekBendNoSolution2;
    path.side0 = beside, path.side1 = -beside;
    if (isApart(2)) {
      // At two radii apart one half turn is enough. With radius 1, an end 5 ahead and 2 aside is
      // reached by going straight for 5 and turning last (case 2); 5 behind, the turn comes first
      // (case 1).
      explicitCase_ = std::fabs(ahead) < small ? 3 : ahead >= 0 ? 2 : 1;
      (explicitCase_ == 2 ? path.angle1 : path.angle0) = VekPI;
      path.straight = ahead * from;
      return 0;
    }
    if (apart < 2 * radius_) return explicitCase_ = -3, VekBendNoSolution3;
    // Both arcs bend to the same side and share the half turn. With radius 1, an end 5 aside and 0
    // ahead gives a quarter turn, a straight stretch of 3 and another quarter turn.
    explicitCase_ = 6;
    path.straight = chord - 2 * radius_ * beside;
    path.angle0 = std::atan2(apart - 2 * radius_, ahead), path.angle1 = VekPI - path.angle0;
    return 0;
  }
  if (std::fabs(cosine - 1) <= kRelative && (from - to).Norm() * chord.Norm() <= small) {
    if (isOnLine && ahead > 0) {
      explicitCase_ = 5, path.straight = chord;
      return 0;
    }
    // The end lies behind on the same line, or four radii aside and not ahead. Between the half
    // turns the way runs backwards, so the straight stretch is ahead * from with ahead at most 0.
    if (isOnLine || (isApart(4) && ahead <= 0)) {  // two half turns
      explicitCase_ = isOnLine ? 4 : 7;
      path.side0 = beside, path.side1 = -beside;
      if (isOnLine) {
        // On the line no side is given by the points, so both arcs bend towards negative z. If the
        // direction itself runs along z, nothing of that would be left after the projection, and x
        // is taken.
        VekMathVector down(0, 0, -1);
        if (std::fabs(std::fabs(down * from) - 1) <= kRelative) down = VekMathVector(1, 0, 0);
        down = down - (down * from) * from;
        path.side0 = path.side1 = down / down.Norm();
      }
      path.angle0 = path.angle1 = VekPI;
      path.straight = ahead * from;
      return 0;
    }
    // The value only marks how close the lines are; both cases go on to the search.
    explicitCase_ = apart < 4 * radius_ ? -1 : 0;
  }
  return path.Find(chord, from, to, radius_, resolution) ? 0 : VekBendSolverFailure;
}

void VekBendSolver::Store(const VekBendPath& path) {
  const double resolution = GetFactory()->GetResolution();
  const VekMathVector from = startDirection_ / startDirection_.Norm(), to = endDirection_ / endDirection_.Norm();
  const auto add = [&] {
    results_.push_back(std::make_unique<VekBendResult>(GetFactory(), configuration_.Get()));
    return results_.back().get();
  };
  // The end of the first arc. For a quarter turn it lies one radius to the side and one ahead; for
  // an angle of 0 it is the start point.
  const VekMathPoint leave =
      start_ + radius_ * ((1 - std::cos(path.angle0)) * path.side0 + std::sin(path.angle0) * from);
  // Pieces no longer than the resolution are left out, so there may be fewer than three. The
  // plane's first axis points from the centre to the start point, which puts the start at angle 0.
  if (radius_ * path.angle0 > resolution)
    add()->SetCircleData(radius_, 0, path.angle0, VekMathPlane(start_ + radius_ * path.side0, -path.side0, from));
  if (path.straight.Norm() > resolution) add()->SetLineData(leave, leave + path.straight);
  // Here the first axis points from the end point to the centre, so the end point lies at angle
  // pi, where the arc runs in the direction `to`. The arc therefore starts at pi less its angle.
  if (radius_ * path.angle1 > resolution)
    add()->SetCircleData(radius_, VekPI - path.angle1, VekPI,
                         VekMathPlane(end_ + radius_ * path.side1, path.side1, -to));
}
