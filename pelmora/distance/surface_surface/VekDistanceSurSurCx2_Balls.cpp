#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>
#include <vector>

#include "VekCylinder.h"
#include "VekDistanceSurSurCx2.h"
#include "VekEquallyNear.h"
#include "VekFacingStrips.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekPlane.h"
#include "VekRestore.h"
#include "VekSphere.h"
#include "VekSurLimits.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtSurImp.h"

namespace {

using Border = VekTemporary<VekCylinder>;

// The arcs in which a part of a ball ends, as cylinders at the level 0: not at a pole, and not where it closes.
std::vector<Border> CreateBorders(const VekSphere& ball, const VekSurLimits& limits) {
  const VekMathAxis axis = ball.GetAxis();
  const VekMathVector x = axis.GetFirstDirection(), y = axis.GetSecondDirection(), up = axis.GetThirdDirection();
  const double resolution = ball.GetToleranceObject().Resolution(), radius = ball.GetRadius();
  double ends[2][2];
  limits.GetExtremities(ends[0][0], ends[1][0], ends[0][1], ends[1][1]);
  for (const int k : {0, 1}) {
    for (double& end : ends[k]) end = ball.GetMap(k + 1).ToNatural(end);
    if (ends[k][0] > ends[k][1]) std::swap(ends[k][0], ends[k][1]);
  }
  std::vector<Border> borders;
  const auto add = [&](const VekMathAxis& around, double size, const double* angles) {
    if (size * (angles[1] - angles[0]) > resolution)
      borders.emplace_back(ball.GetFactory()->CreateCylinder(around, size, 0, 1, angles[0], angles[1]));
  };
  const bool isClosed = radius * (Vek2PI - (ends[0][1] - ends[0][0])) <= resolution;
  for (const double angle : ends[0]) {
    const VekMathVector out = std::cos(angle) * x + std::sin(angle) * y;
    if (!isClosed) add(VekMathAxis(axis.GetOrigin(), out, up, out ^ up), radius, ends[1]);
  }
  for (const double angle : ends[1])
    add(VekMathAxis(axis.GetOrigin() + radius * std::sin(angle) * up, x, y, up), radius * std::cos(angle), ends[0]);
  return borders;
}

}  // namespace

// Null for other surfaces, and for parts of balls.
const VekSphere* VekDistanceSurSurCx2::GetWholeBall(int side) const {
  const VekSurface* const basic = surfaces_[side]->GetBasicSurface();
  if (!basic->IsATypeOf(VekSphere::kType)) return nullptr;
  constexpr double kWhole = 1 - 1e-12;
  double low[2], high[2], first[2], last[2];
  searched_[side].GetExtremities(low[0], low[1], high[0], high[1]);
  basic->GetMaxLimits().GetExtremities(first[0], first[1], last[0], last[1]);
  for (const int k : {0, 1})
    if (high[k] - low[k] < kWhole * (last[k] - first[k])) return nullptr;
  return static_cast<const VekSphere*>(basic);
}

// What a ball has to do with another surface that it is searched with from its centre.
std::optional<VekDistanceSurSurCx2::BallView> VekDistanceSurSurCx2::GetBallView(int side) const {
  const VekSurface* const basic = surfaces_[side]->GetBasicSurface();
  if (!basic->IsATypeOf(VekSphere::kType)) return std::nullopt;
  BallView view;
  view.ball = static_cast<const VekSphere*>(basic);
  view.isWhole = GetWholeBall(side) != nullptr;
  const VekMathAxis axis = view.ball->GetAxis();
  view.centre = axis.GetOrigin();
  constexpr double kSmall = 0.2;
  VekMathBox box;
  surfaces_[1 - side]->GetBasicSurface()->GetRoughBox(searched_[1 - side], box);
  const double radius = view.ball->GetRadius(), resolution = GetModelTolerance().Resolution();
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  view.isFarLarger = !box.IsEmpty() && low.DistanceTo(high) < kSmall * radius;
  if (!WantsLeast()) return view;
  // What lies all inside is nearest where it is farthest from the centre.
  const bool isInside = std::sqrt(box.SquareDistanceToFarthest(view.centre)) < radius - resolution;
  view.isOpposite = false, view.isFarthest = isInside;
  if (!view.isFarLarger || (!isInside && std::sqrt(box.SquareDistanceTo(view.centre)) <= radius + resolution))
    return std::nullopt;
  return view;
}

// The places of the other surface that are best for all of the ball, each with its place of the part.
std::vector<VekSurSurPlaces> VekDistanceSurSurCx2::FindFromCentre(int side, const BallView& view, bool wantsAll) {
  const int other = 1 - side;
  constexpr double kSame = 0.01;  // of the resolution
  const VekMathAxis axis = view.ball->GetAxis();
  std::vector<VekSurSurPlaces> found;
  {
    const VekTemporary<VekPlane> point(
        GetFactory()->CreatePlane(VekMathPlane(view.centre, axis.GetFirstDirection(), axis.GetSecondDirection())));
    const VekRestore given1(surfaces_[0]), given2(surfaces_[1]);
    const VekRestore part1(searched_[0]), part2(searched_[1]);
    const VekRestore type(type_);
    type_ = wantsAll ? (view.isFarthest ? VekLocalMaxDist : VekLocalMinDist)
                     : (view.isFarthest ? VekAbsoluteMaxDist : VekAbsoluteMinDist);
    surfaces_[0] = surfaces_[other], searched_[0] = limits_[other];
    surfaces_[1] = point.get(), searched_[1] = VekSurLimits(0, 0, 0, 0, point->GetParamReference());
    // All round an axis through the centre, places are as far.
    const VekSurface& shape = *surfaces_[0]->GetBasicSurface();
    const std::optional<VekTurningShape> turn = VekFindTurn(shape, searched_[0]);
    if (turn && ((view.centre - turn->axis.GetOrigin()) ^ turn->axis.GetThirdDirection()).Norm() <=
                    kSame * GetModelTolerance().Resolution()) {
      VekFacingStrips strips;
      strips.shares[0][1] = kProfileStrip;
      searched_[0] = VekGetStrip(shape, limits_[other], strips, 0);
    }
    FindCreases();
    found = wantsAll ? FindPlaces() : FindEquallyGood(4 * GetModelTolerance().ModelSize(), VekMathVector(), true);
  }
  FindCreases();
  std::vector<VekSurSurPlaces> onPart;
  for (VekSurSurPlaces& places : found) {
    std::copy_n(places.x, 2, places.x + 2 * other);
    const VekMathPoint there = EvalPoint(other, places.x + 2 * other);
    const VekMathVector way = (view.isOpposite ? 1 : -1) * (view.centre - there);
    const double length = way.Norm();
    const VekMathPoint best =
        view.centre + view.ball->GetRadius() * (length > 0 ? way / length : VekMathVector(axis.GetFirstDirection()));
    if (!MoveOnto(side, best, places)) continue;
    if (view.isWhole || EvalPoint(side, places.x + 2 * side).DistanceTo(best) <= GetModelTolerance().Epsg())
      onPart.push_back(places);
  }
  return onPart;
}

// Sets the place of a surface that is nearest to a point. False when there is none.
bool VekDistanceSurSurCx2::MoveOnto(int side, const VekMathPoint& point, VekSurSurPlaces& places) const {
  VekDistanceMinPtSurImp foot(GetFactory(), configuration_.Get(), point, surfaces_[side]->GetBasicSurface());
  foot.SetLimits(searched_[side]);
  foot.SetBorderSolutionMode(true);
  foot.Run();
  if (!foot.NextPoint()) return false;
  foot.GetSurParam().GetParams(places.x[2 * side], places.x[2 * side + 1]);
  places.squareDistance = EvalPoint(0, places.x).SquareDistanceTo(EvalPoint(1, places.x + 2));
  return true;
}

// The best places between the other surface and the borders of a part of a ball, and those to which these lead on.
std::vector<VekSurSurPlaces> VekDistanceSurSurCx2::FindFromBorders(int side, const BallView& view) {
  std::vector<VekSurSurPlaces> found;
  for (const Border& border : CreateBorders(*view.ball, searched_[side])) {
    std::vector<VekSurSurPlaces> onBorder;
    {
      const VekRestore given(surfaces_[side]);
      const VekRestore whole(limits_[side]), part1(searched_[0]), part2(searched_[1]);
      const VekRestore best(bestSquare_);
      double low[2], high[2];
      border->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      surfaces_[side] = border.get();
      limits_[side] = searched_[side] = VekSurLimits(low[0], low[1], high[0], low[1], border->GetParamReference());
      SearchStrips();  // the border may turn about the axis of the other surface
      onBorder = std::exchange(places_, {}), solutions_.clear();
    }
    FindCreases();
    for (VekSurSurPlaces& places : onBorder) {
      const VekMathPoint end = border->EvalPoint(border->CreateParam(places.x[2 * side], places.x[2 * side + 1]));
      if (!MoveOnto(side, end, places)) continue;
      DescendBeside(places);
      if (WantsAll()) GoOnBeside(places);
      found.push_back(places);
    }
  }
  return found;
}

// A long step from a corner would lead past the best place there to a better one far away.
void VekDistanceSurSurCx2::DescendBeside(VekSurSurPlaces& places) const {
  constexpr double kBeside = 1e-3;  // of the range of a parameter
  VekSurSurNearest::Box box;
  for (size_t k = 0; k < variables_.size(); ++k) {
    const double low = variables_[k].stretches.front(), high = variables_[k].stretches.back();
    const double reach = kBeside * (high - low);
    box.low[k] = std::max(low, places.x[k] - reach), box.high[k] = std::min(high, places.x[k] + reach);
  }
  Descend(places, VekMathVector(), &box);
  Descend(places, VekMathVector(), nullptr);  // also from a saddle
}

// The places farthest from a whole ball are those farthest from its centre, each with the opposite place of the ball.
// Beside a small surface, a search on a huge ball would find countless places that seem as far. Of a part of a ball
// that holds the best place of all, the same is true. Others are best there or at the borders of the part. False for
// other surfaces, and for parts that are no larger than the other surface.
bool VekDistanceSurSurCx2::SearchFromCentre(int side) {
  const std::optional<BallView> view = GetBallView(side);
  if (!view) return false;
  // What turns about one axis with the ball is searched in strips.
  const auto mayHaveBorders = [&] { return view->isFarLarger && FindStripsAboutAxis().empty(); };
  if ((WantsLeast() || (WantsAll() && !view->isWhole)) && !mayHaveBorders()) return false;
  std::vector<VekSurSurPlaces> found = FindFromCentre(side, *view, WantsAll());
  if (!view->isWhole && (WantsAll() || found.empty())) {
    if (!WantsAll()) {
      if (!mayHaveBorders()) return false;
      found = FindFromCentre(side, *view, true);
    }
    const std::vector<VekSurSurPlaces> others = FindFromBorders(side, *view);
    found.insert(found.end(), others.begin(), others.end());
    if (WantsAll()) found = KeepOneOfEach(found, VekMathVector());
  }
  if (found.empty()) return false;
  if (!WantsAll()) {
    const auto getDistance = [&](const VekSurSurPlaces& places) {
      return (WantsLeast() ? 1 : -1) * std::sqrt(places.squareDistance);
    };
    double best = HUGE_VAL;
    for (const VekSurSurPlaces& places : found) best = std::min(best, getDistance(places));
    const double rounding = VekGetRoundingOfDistances(GetModelTolerance());
    std::erase_if(found, [&](const VekSurSurPlaces& places) { return getDistance(places) > best + rounding; });
    found = {GetFirst(found, VekMathVector())};
  }
  for (const VekSurSurPlaces& places : found) AddSolution(places, 2);
  return true;
}

// The nearest place to a whole ball is the one to its centre, as long as that lies outside. False for other surfaces.
bool VekDistanceSurSurCx2::FindNearestOfBall(VekSurSurPlaces& nearest) const {
  for (const int s : {0, 1}) {
    const VekSphere* const ball = GetWholeBall(s);
    if (!ball) continue;
    const VekMathAxis axis = ball->GetAxis();
    VekMathPoint place = axis.GetOrigin();
    const double radius = ball->GetRadius();
    for (const int on : {1 - s, s}) {  // first from the centre to the other surface, then back
      const VekSurface* const target = surfaces_[on]->GetBasicSurface();
      VekDistanceMinPtSurImp foot(GetFactory(), configuration_.Get(), place, target);
      foot.SetLimits(searched_[on]);
      foot.SetBorderSolutionMode(true);
      foot.Run();
      if (!foot.NextPoint()) return false;
      if (on != s && foot.GetDistance() <= radius + GetModelTolerance().Resolution()) return false;
      foot.GetSurParam().GetParams(nearest.x[2 * on], nearest.x[2 * on + 1]);
      const VekMathPoint there = target->EvalPoint(foot.GetSurParam());
      nearest.squareDistance = place.SquareDistanceTo(there);
      place = there;
    }
    return true;
  }
  return false;
}
