// How drafts of neighbouring profiles join.

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekDraftSurfaceComputerCx2.h"
#include "VekGeoFactory.h"
#include "VekGeoOpInError.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolCurve.h"

// Links the end of the previous draft to the start of this one, in both objects at once. Both
// places are checked before a link is touched. A null previous only cuts the link at the start.
void VekDraftSurfaceComputerCx2::SetPreviousDraftSurfaceComputer(VekDraftSurfaceComputer* previous,
                                                                 const VekCrvParam& onPrevious,
                                                                 const VekCrvParam& onThis) {
  auto* const other = static_cast<VekDraftSurfaceComputerCx2*>(previous);
  // A place may lie beyond the profile by the resolution, whatever that is in parameters.
  const auto isOn = [&](const VekCurve& profile, const VekCrvLimits& limits, const VekCrvParam& place) {
    const double speed = profile.EvalFirstDeriv(place).Norm();
    // Slow profiles get a wider margin in parameters: with a resolution of 0.001 and a speed of
    // 0.1 it is 0.01. At speeds above 1 it stays 0.001, and a speed of zero counts as 1 to avoid
    // the division.
    return limits.IsContaining(place, factory_->GetResolution() / (speed > 0 ? std::min(speed, 1.) : 1));
  };
  if (other && !(isOn(*Data().neutral, Data().limits, onThis) &&
                 isOn(*other->Data().neutral, other->Data().limits, onPrevious))) {
    auto* const error = new VekGeoOpInError(0);
    error->SetParameters(1, "DraftSurfaceComputer::SetPreviousDraftSurfaceComputer");
    error->Throw(__FILE__, __LINE__);
  }
  // The former partners of both drafts must let go first, or they would go on pointing at a draft
  // that is now joined elsewhere.
  if (ends_[0].neighbour) ends_[0].neighbour->ends_[1].neighbour = nullptr;
  ends_[0].neighbour = other;
  if (!other) return;
  if (other->ends_[1].neighbour) other->ends_[1].neighbour->ends_[0].neighbour = nullptr;
  other->ends_[1].neighbour = this;
  ends_[0].at = onThis, other->ends_[1].at = onPrevious;
  ends_[0].isPending = other->ends_[1].isPending = true;
}

void VekDraftSurfaceComputerCx2::ComputeJunctions() {
  for (const int side : {0, 1})
    if (ends_[side].neighbour && ends_[side].isPending) {
      // Both flags fall before the work starts, so the neighbour's own ComputeJunctions passes
      // over this joint.
      ends_[side].isPending = ends_[side].neighbour->ends_[1 - side].isPending = false;
      ComputeJunction(side);
    }
}

void VekDraftSurfaceComputerCx2::GetCommonHeights(double heights[2]) const {
  heights[0] = std::max(heightLimits_[0], Data().height1), heights[1] = std::min(heightLimits_[1], Data().height2);
}

// Settles one joint for both drafts and writes both states. It compares the sections at the joint
// and, depending on angle and known shapes, leaves the drafts alone, lengthens them until they
// cross, or turns their ends towards each other.
void VekDraftSurfaceComputerCx2::ComputeJunction(int side) {
  VekDraftSurfaceComputerCx2& other = *ends_[side].neighbour;
  int &state = ends_[side].state, &otherState = other.ends_[1 - side].state;
  const std::optional<Section> here = EvalSection(ends_[side].at.GetParam());
  std::optional<Section> there = other.EvalSection(other.ends_[1 - side].at.GetParam());
  // A missing ruling on one side ends the work, but a side that has one still gets 0.
  state = here ? 0 : 6, otherState = there ? 0 : 6;
  if (!here || !there) return;
  // The angle between the normals counts below, so that of a draft with the opposite orientation
  // is flipped to face the same way.
  if (orientation_ != other.orientation_) there->normal = there->normal * -1.;
  double heights[2], theirs[2];
  GetCommonHeights(heights), other.GetCommonHeights(theirs);
  // Only heights that both drafts have matter: from -2 to 10 and from 0 to 8 leave 0 to 8.
  heights[0] = std::max(heights[0], theirs[0]), heights[1] = std::min(heights[1], theirs[1]);

  const double gap = std::min(gap_, other.gap_);
  const auto isApart = [&](double height) {
    return (here->point + here->ruling * height - there->point - there->ruling * height).Norm() >= gap;
  };
  // The drafts count as joined only if they agree on the profile and at both borders. Rulings that
  // cross at one height still part at the others.
  if (!isApart(0) && !isApart(heights[0]) && !isApart(heights[1])) return;

  const double angle = here->normal.GetAngleTo(there->normal), none = factory_->GetToleranceObject().AngleEpsilon();
  const int shapes[] = {GetShape(), other.GetShape()};
  const bool isCorner = angle > std::min(angle_, other.angle_), arePlanes = shapes[0] == 1 && shapes[1] == 1;
  // The sum of 3 means shapes 1 and 2. The test for nonzero shapes keeps out 0 beside 3.
  const bool isOnePlane = shapes[0] + shapes[1] == 3 && shapes[0] && shapes[1];  // beside a cone
  // Where the profile goes on smoothly, drafts of different angles only cross in it, however long they are.
  const bool isInProfile = std::fabs(here->tangent * there->normal) <= none * here->tangent.Norm() ||
                           std::fabs(there->tangent * here->normal) <= none * there->tangent.Norm();
  if (isInProfile && (isCorner || arePlanes)) {
    state = otherState = shapes[0] && shapes[1] ? 4 : 6;
  } else if (isCorner || (angle > none && (arePlanes || isOnePlane))) {
    // At a corner both drafts reach on. Without one only planes do, since a draft of another shape
    // is left as it is.
    if (isCorner || shapes[0] == 1) state = ReachTo(side, *here, *there, heights);
    if (isCorner || shapes[1] == 1) otherState = other.ReachTo(1 - side, *there, *here, heights);
    const auto setCorner = [](End& end, const VekMathVector& corner) { end.corner = corner / corner.Norm(); };
    if (arePlanes) {
      // The line in which two planes meet is at right angles to both normals, so both ends share
      // its direction.
      const VekMathVector corner = here->normal ^ there->normal;
      setCorner(ends_[side], corner), setCorner(other.ends_[1 - side], corner);
    } else if (!isCorner) {  // the plane ends as near to the cone's ruling as it can
      // Taking away the part of the cone's ruling along the plane's normal leaves its projection
      // into the plane.
      const Section &plane = shapes[0] == 1 ? *here : *there, &cone = shapes[0] == 1 ? *there : *here;
      setCorner(shapes[0] == 1 ? ends_[side] : other.ends_[1 - side],
                cone.ruling - plane.normal * (cone.ruling * plane.normal));
    }
    // Below a corner the planes are cut along the line just set, so the states from ReachTo are
    // replaced: 0 for two planes, 6 for a plane beside a cone.
    if (!isCorner) state = otherState = arePlanes ? 0 : 6;
  } else if (shapes[0] && shapes[1]) {
    state = otherState = 4;
  } else if (!mayExtend_ && !other.mayExtend_) {
    state = otherState = 3;
  } else {
    // A draft with a known shape does not change.
    const double share = shapes[0] ? 0 : shapes[1] ? 1 : 0.5;
    const VekMathVector shift = there->point - here->point, turn = there->ruling - here->ruling;
    if (!shapes[0]) state = TurnEnd(side, shift * share, turn * share) ? 3 : 6;
    if (!shapes[1]) otherState = other.TurnEnd(1 - side, shift * (share - 1), turn * (share - 1)) ? 3 : 6;
  }
}

// Makes the draft longer until it crosses the tangent plane of the other one at both heights, and by half as much
// again. Where a profile climbs, the line in which both meet may be shorter than the rulings. Then a draft with a known
// shape gets higher, too.
int VekDraftSurfaceComputerCx2::ReachTo(int side, const Section& own, const Section& other, const double heights[2]) {
  constexpr double kMore = 1.5;
  const double sense = IsHighEnd(side) ? 1 : -1;
  const VekMathVector outwards = own.tangent * (sense / own.tangent.Norm());
  double most[2];
  Data().neutral->GetMaxLimits().GetExtremities(most[0], most[1]);
  // What is left of the profile beyond the joint, in parameters. If nothing is left, the speed of
  // its extension counts instead of the tangent here.
  const double room = sense * (most[IsHighEnd(side)] - ends_[side].at.GetParam());
  const double speed = room > factory_->GetToleranceObject().Epsg()
                           ? own.tangent.Norm()
                           : VekExtrapolCurve::GetSpeedBeyond(*Data().neutral, IsHighEnd(side));
  // The draft grows by at least this much, even where the planes cross behind the joint and each
  // way is negative.
  double missing = 0.1 * factory_->GetToleranceObject().Scale();
  for (const int k : {0, 1}) {
    const VekMathVector border = own.ruling * heights[k],
                        apart = other.point + other.ruling * heights[k] - own.point - border;
    // Distance along the profile's tangent from this border to the other tangent plane. If that
    // plane lies 2 ahead and is square to the tangent, the way is 2. Where it is parallel, the
    // division gives no finite number and this height is skipped.
    double way = apart * other.normal / (outwards * other.normal);
    if (!std::isfinite(way)) continue;
    const double corner = (border + outwards * way).Norm();
    if (GetShape() != 0 && corner < std::fabs(heights[k]) && corner > factory_->GetResolution()) {
      // With a height of 10 and a crossing only 6 from the profile, the factor is 1.5 * 10 / 6 =
      // 2.5, so the way grows 2.5 times and the height becomes 25. The heights of the draft itself
      // change here, but std::min and std::max let them only grow.
      const double more = kMore * std::fabs(heights[k]) / corner;
      way *= more;
      if (k == 0) Data().height1 = std::min(Data().height1, heights[0] * more);
      if (k == 1) Data().height2 = std::max(Data().height2, heights[1] * more);
    }
    missing = std::max(missing, way);
  }
  double t = ends_[side].at.GetParam() + sense * kMore * missing / speed;
  if (GetOzmLevel(configuration_.Get(), "VekDraftSurfaceComputerCx2::ComputeIntersection") >=
      VekOzmVersionLevel_SolidDraft_DraftLimitsModelSize) {  // walls that are nearly one meet far beyond the model
    const VekTolerance& tolerance = factory_->GetToleranceObject();
    // The bound is never nearer than the end of the profile plus the resolution, so a place within
    // the profile is not cut off. Multiplying by sense lets one comparison serve both directions.
    t = sense * std::min(sense * t, std::max(tolerance.ModelSize() / speed,
                                             sense * most[IsHighEnd(side)] + tolerance.Resolution() / speed));
  }
  const VekCrvParam wanted = Data().neutral->CreateParam(t);
  const bool isWithin = Data().neutral->GetMaxLimits().IsContaining(wanted, factory_->GetResolution() / speed);
  const int state = isWithin ? 1 : 2;
  // Without leave to extend, the state still tells whether the place wanted lies within the
  // profile or beyond it, but nothing is changed.
  if (!mayExtend_ || !(isWithin ? extendsWithin_ : extendsBeyond_)) return state;
  isAnalysed_ = false;
  return tool_->ExtendTo(t, configuration_.Get()) ? state : 6;
}

// The turn is spread over a quarter of the profile, so that it is not visible.
bool VekDraftSurfaceComputerCx2::TurnEnd(int side, const VekMathVector& shift, const VekMathVector& turn) {
  // Shifts and turns one end of the draft and checks the result by computing all its rows. If a
  // border would run back, the change is taken off again and the caller gets false.
  const double over = 0.25 * (Data().limits.GetHighParam() - Data().limits.GetLowParam());
  tool_->SetEnd(IsHighEnd(side), shift, turn, over);
  VekMathSetOfPointsND params(1), points(6), first(6), second(6);
  tool_->GetResultData(params, points, first, second);
  for (int i = 0; i < params.GetNumberOfPoints(); ++i) {  // the borders still run the same way
    const VekMathVector along = VekMathVector(points[i] + 3) - VekMathVector(points[i]);
    // Each border's derivative is crossed with the line from the lower to the upper border. The
    // products point the same way as long as both borders advance on the same side. A border that
    // stands still gives 0 and fails, too.
    if (!((VekMathVector(first[i]) ^ along) * (VekMathVector(first[i] + 3) ^ along) > 0)) {
      // A stretch of length 0 switches the change off, since GetResultData skips such ends.
      tool_->SetEnd(IsHighEnd(side), shift, turn, 0);
      return false;
    }
  }
  return true;
}
