// The run of the curve-surface intersection, and how the finds of the search become results.

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>
#include <set>
#include <tuple>
#include <utility>

#include "VekCrvSurClosedForm.h"
#include "VekCrvSurSearch.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEllipse.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekLimitParts.h"
#include "VekLine.h"
#include "VekLocked.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekRevolutionSurface.h"
#include "VekSearchedPart.h"
#include "VekSphere.h"
#include "VekSurface.h"
#include "VekSurfaceFeatures.h"
#include "VekTolerance.h"
#include "VekWidenedBound.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/framework/VekGeoTools.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseIntern.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"
#include "pelmora/intersection/VekVirtualCurve.h"

// Splits the curve's limits into parts and gives each part to ever costlier means: a transfer of
// the curve, a closed form, a bounding box test and at last the numeric search, where the first
// that settles the part ends it. Stretches and points found by the search are turned into curves_
// and points_, which all parts share, so later steps compare with what is already there before
// adding. Places on a seam and pieces on the axis of revolution follow once the search results are
// in, and sorting waits until every part is done. With tryOnlyConfusion the curve is only followed
// between two given places.
int VekIntersectionCrvSurCx2::RunOperator() {
  Reset();
  if (VekReportIf(!GetFactory() || !VekIsGiven(curve_) || !VekIsGiven(surface_))) return 0;
  VekGeoOpDebug::CheckAndActivateOzmReplay(curve_);
  // The destructor clears both options on each way out below, exceptions included, so they hold
  // for this one run and the caller sets them again for the next.
  const struct ForOneRun {
    Options& options;
    ~ForOneRun() { options.mixedSolutions = options.expensiveSurface = false; }
  } forOneRun{options_};
  if (options_.tryOnlyConfusion) {
    // This path resets the results and locks the curve by itself, so it is taken before the lock
    // below.
    ComputeConfusionBetweenPoints(expected_[0].w, expected_[0].uv, expected_[1].w, expected_[1].uv);
    return 0;
  }
  const VekLocked<const VekCurve> lock(curve_);
  const VekWidenedBound reaching(tolerance_, GetModelTolerance());
  Intersect();
  BeginningPoint(), BeginningCurve();
  return 0;
}

void VekIntersectionCrvSurCx2::Intersect() {
  CheckInterrupt();
  VekRequireFinite(*this, "VekCrvLimits", crvLimits_, tolerance_);
  if (endless_) surLimits_ = *endless_;  // the surface may have grown since the last run
  VekRequireFinite(*this, "VekSurLimits", surLimits_);
  VekRequireFinite(*this, "VekMathBox", searchBox_);
  // Empty limits are a valid input and simply give no results, but they must have passed the
  // checks for finite values first.
  if (crvLimits_.IsEmpty() || surLimits_.IsEmpty()) return;
  double low[2], high[2];
  surLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const bool isEndless = std::max(high[0] - low[0], high[1] - low[1]) >= GetModelTolerance().ModelSize();
  // The full limits go into endless_ before surLimits_ is cut down to the part worth searching.
  // The next run starts again from endless_; without it, each run would work on the part left by
  // the one before.
  if (isEndless) endless_ = surLimits_, surLimits_ = VekGetSearchedPart(*surface_, surLimits_);
  // The helpers read the limits from the member crvLimits_, so the loop overwrites it for each
  // part. The destructor puts the given limits back, also when IntersectPart raises because the
  // search did not finish.
  const struct OneAfterTheOther {
    VekCrvLimits& limits;
    const VekCrvLimits given;
    ~OneAfterTheOther() { limits = given; }
  } restores{crvLimits_, crvLimits_};
  const std::vector<VekCrvLimits> parts = VekGetLimitParts(*curve_, crvLimits_);
  for (const VekCrvLimits& part : parts) {
    crvLimits_ = part;
    constexpr double kNoLength = 100;  // least lengths
    // A part shorter than 100 least lengths, measured in the parameter, is passed over, for
    // instance a sliver left where the limits end just behind the closing point.
    if (part.GetHighParam() - part.GetLowParam() >= kNoLength * GetModelTolerance().MinLength()) IntersectPart();
  }
  // With more than one part, the first ends and the second starts at the closing point, so a hit
  // there is found twice. This must wait for all parts, as it compares their points with each
  // other.
  if (parts.size() > 1) DropTwinsAtStart(parts[1].GetLow(), parts[0].GetHigh());
  SortSolutions();
}

// Handles the part now in crvLimits_ and appends to the shared results. A true from TransferCurve
// or SolveInClosedForm means the part is settled, even if nothing was found. Boxes that do not
// meet settle it too, with no result.
void VekIntersectionCrvSurCx2::IntersectPart() {
  if (level_ >= VekOzmVersionLevel_IntersectionCrvSur_TransferCurve && TransferCurve()) return;
  if (SolveInClosedForm() || !BoxesMeet()) return;
  GetSearch().Run(*curve_, GetPartBesideSurface(), surLimits_, tolerance_, searchBox_);
  // An unfinished search raises instead of handing on a partial result that would look complete.
  if (!GetSearch().IsComplete()) VekRaiseIntern(VekGeoOpeInternError::MarchingStop, "VekMathMaxIteration");
  TakeResults();
  // The order matters: twins are made from the points just taken over, and AddPartsOnAxis then
  // removes points at the ends of its pieces, twins among them. Its own points, placed at the
  // middle of the turn, are not twinned.
  TwinSeamSolutions();
  AddPartsOnAxis();
}

// The closing point of the curve lies inside the limits, and is one place: the end of the curve stands for it.
void VekIntersectionCrvSurCx2::DropTwinsAtStart(const VekCrvParam& start, const VekCrvParam& end) {
  std::vector<VekMathPoint> atEnd;
  const auto isAt = [this](const Point& point, const VekCrvParam& w) {
    return VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), point.w, w, curve_, tolerance_, 0) != 0;
  };
  for (const Point& point : points_)
    if (isAt(point, end)) atEnd.push_back(baseSurface_->EvalPoint(point.uv));
  // A point goes only if it is at the start and a point at the end has the same place in space
  // within the tolerance. With no point at the end, atEnd is empty and nothing is dropped.
  std::erase_if(points_, [&](const Point& point) {
    const VekMathPoint place = baseSurface_->EvalPoint(point.uv);
    return isAt(point, start) &&
           std::ranges::any_of(atEnd, [&](const VekMathPoint& known) { return known.DistanceTo(place) <= tolerance_; });
  });
}

// Returns false without having kept anything, so the search can take over from the same state. A
// search box or admissible points rule the closed form out, because only the search path takes
// them into account.
bool VekIntersectionCrvSurCx2::SolveInClosedForm() {
  VekCrvSurClosedForm form;
  if (!searchBox_.IsEmpty() || admissible_ || !form.Solve(*curve_, crvLimits_, *baseSurface_, surLimits_, tolerance_))
    return false;
  // Border points are derived from the stretches of the search, so a closed form with a stretch is
  // given up when they are wanted.
  if (options_.borderSolutions && !form.GetStretches().empty()) return false;
  for (const VekCrvSurClosedForm::Stretch& stretch : form.GetStretches()) {
    auto track = std::make_unique<VekMathSetOfPointsNDTwoTangents>(3, 2);
    // The track is straight in (w, u, v), so two rows are enough and both tangents are the chord
    // at unit length. From (0, 0, 0) to (3, 4, 0) the square is 25, and way becomes (0.6, 0.8, 0).
    double way[3], square = 0;
    for (int k = 0; k < 3; ++k) way[k] = stretch.ends[1][k] - stretch.ends[0][k], square += way[k] * way[k];
    for (double& x : way) x /= std::sqrt(square);
    for (const double* const end : stretch.ends) track->AddPoint(end);
    track->SetFirstTangent(way), track->SetLastTangent(way);
    KeepTrack(std::move(track), true);
  }
  points_.reserve(static_cast<size_t>(form.end() - form.begin()));
  // This overload does not look at search_, which may still be null here.
  for (const VekCrvSurClosedForm::Place& place : form)
    AddPoint({curve_->CreateParam(place.w), baseSurface_->CreateParam(place.uv[0], place.uv[1])}, place.distance,
             place.speed);
  return true;
}

// Creates the search on first use and keeps it for the following parts, setting the surface just
// once. Code that reads search_ directly must therefore run after a call of this method.
VekCrvSurSearch& VekIntersectionCrvSurCx2::GetSearch() {
  if (!search_) {
    search_ = std::make_unique<VekCrvSurSearch>();
    search_->SetSurface(*baseSurface_, surLimits_);
  }
  return *search_;
}

// A search box given by the caller takes the place of the surface's rough box. Both boxes may be
// apart by up to the tolerance and still count as meeting.
bool VekIntersectionCrvSurCx2::BoxesMeet() const {
  VekMathBox ofCurve, ofSurface = searchBox_;
  curve_->GetBoundingBox(crvLimits_, ofCurve);
  if (ofSurface.IsEmpty()) baseSurface_->GetRoughBox(surLimits_, ofSurface);
  return ofCurve.IsIntersecting(ofSurface, tolerance_) != 0;
}

// The coordinates of both ends tell the search how far a place may be wrong by rounding. Those of a line that only has
// to be long enough say nothing: what remains of it are places beside the surface, and its origin.
VekCrvLimits VekIntersectionCrvSurCx2::GetPartBesideSurface() const {
  if (curve_->GetType() != VekLine::kType) return crvLimits_;
  const auto& line = static_cast<const VekLine&>(*curve_);
  VekMathBox box;
  baseSurface_->GetRoughBox(surLimits_, box);
  VekMathPoint low, high, origin;
  VekMathVector direction;
  box.GetLow(low), box.GetHigh(high), line.GetOrigin(origin), line.GetDirection(direction);
  constexpr double kBeside = 10;  // tolerances at which the ends are surely apart from the surface
  // The box centre is projected onto the line and divided by the scale to get a parameter. With
  // scale 2, a centre 50 along the line, a box diagonal of 20 and a tolerance of 0.001, middle is
  // 25 and reach is 10.01 / 2 = 5.005. The part runs from 19.995 to 30.005 and is then stretched
  // to include 0.
  const double scale = line.GetScale(), middle = (box.GetBoxCenter() - origin) * direction / scale,
               reach = (0.5 * low.DistanceTo(high) + kBeside * tolerance_) / std::fabs(scale);
  // A scale of zero or an unbounded box gives no usable number, and then the whole limits are
  // searched.
  if (!std::isfinite(middle) || !std::isfinite(reach)) return crvLimits_;
  VekCrvLimits part(std::min(middle - reach, 0.), std::max(middle + reach, 0.), crvLimits_.GetReference());
  part.SetToIntersection(crvLimits_);
  return part.IsEmpty() ? crvLimits_ : part;
}

// Admissible points are compared with points_ and curves_, so both must be filled before them.
void VekIntersectionCrvSurCx2::TakeResults() {
  for (const VekCrvSurStretch& stretch : search_->stretches) AddStretch(stretch);
  for (const VekCrvSurNode& node : search_->points) AddPoint(node);
  if (admissible_) AddAdmissiblePoints();
  if (options_.borderSolutions && !options_.noPointAtConfusionExtremity) AddBorderPoints();
}

// Where the profile of a surface of revolution lies on the axis, the surface is only that line: what it has in common
// with the curve is told once, in the middle of the turn.
void VekIntersectionCrvSurCx2::AddPartsOnAxis() {
  const std::set<int>& patches = search_->patchesOnAxis;
  if (patches.empty()) return;
  // The cast is not checked: it relies on patchesOnAxis being filled for surfaces of revolution
  // only.
  VekCurve* const profile = static_cast<const VekRevolutionSurface*>(baseSurface_)->GetProfile();
  double low[2], high[2];
  surLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const double v = std::midpoint(low[1], high[1]);
  const std::unique_ptr<VekIntersectionCrvCrv> meetings(
      VekCreateIntersection(GetFactory()->GetImplicitFactory(), configuration_.Get(), curve_, profile, VekSkillUnrun));
  meetings->SetTolerance(tolerance_);
  const auto isNear = [&](const Point& point, const VekCrvParam& from, const VekCrvParam& to) {
    // Turns the tolerance into a parameter distance. At tolerance 0.001 and speed 10 the margin is
    // 0.0001. The lower bound on the speed avoids a division by zero and keeps the margin at 1 or
    // less.
    const double margin = tolerance_ / std::max(curve_->EvalFirstDeriv(point.w).Norm(), tolerance_);
    return point.w.GetParam() >= from.GetParam() - margin && point.w.GetParam() <= to.GetParam() + margin;
  };
  // Neighbouring patches are joined, so a common piece is not cut where they meet: the set {2, 3,
  // 4, 7} gives the runs 2 to 4 and 7. The inner loop moves the iterator on, which is why the
  // outer one has no step.
  for (auto next = patches.begin(); next != patches.end();) {
    const int first = *next;
    int last = first;
    while (++next != patches.end() && *next == last + 1) ++last;
    VekCrvLimits ends[2];
    profile->GetArcLimits(first, ends[0]), profile->GetArcLimits(last, ends[1]);
    // The profile's parameter is the surface's u, so the run of patches is clipped to the u
    // limits.
    const VekCrvLimits part(std::max(ends[0].GetLowParam(), low[0]), std::min(ends[1].GetHighParam(), high[0]),
                            profile->GetParamReference());
    meetings->UseLimits(&crvLimits_, &part);
    meetings->Run();
    // Curves are taken before points, because the points below are dropped where a kept curve
    // already covers them.
    while (meetings->NextCurve()) {
      VekCrvParam w[2], u[2];
      meetings->GetFirstConfusionParam(w[0], u[0]), meetings->GetSecondConfusionParam(w[1], u[1]);
      // A track must rise in w. Swapping u along with w keeps the pairs together, so u may fall.
      if (w[1].GetParam() < w[0].GetParam()) std::swap(w[0], w[1]), std::swap(u[0], u[1]);
      std::erase_if(points_,
                    [&](const Point& point) { return isNear(point, w[0], w[0]) || isNear(point, w[1], w[1]); });
      constexpr int kParts = 16;  // where the curve does not run evenly
      // Pairs the two parameters by the same share and tests whether both places agree. If not,
      // the curves run at different rates, and the foot on the profile is found by inverting the
      // point.
      const auto getRow = [&](double share, double row[3]) {
        const VekCrvParam at = curve_->CreateParam(std::lerp(w[0].GetParam(), w[1].GetParam(), share));
        VekCrvParam foot = profile->CreateParam(std::lerp(u[0].GetParam(), u[1].GetParam(), share));
        const VekMathPoint place = curve_->EvalPoint(at);
        const bool isEven = place.DistanceTo(profile->EvalPoint(foot)) <= tolerance_;
        if (!isEven) profile->InvertPoint(place, part, foot);
        row[0] = at.GetParam(), row[1] = foot.GetParam(), row[2] = v;
        return isEven;
      };
      double rows[kParts + 1][3], way[3];
      bool isLinear = true;
      // The &= does not stop at the first uneven place, so every row is filled, as the longer
      // track needs all 17.
      for (int i = 0; i <= kParts; ++i) isLinear &= getRow(static_cast<double>(i) / kParts, rows[i]);
      auto track = std::make_unique<VekMathSetOfPointsNDTwoTangents>(3, isLinear ? 2 : kParts + 1);
      for (int i = 0; i <= kParts; i += isLinear ? kParts : 1) track->AddPoint(rows[i]);
      // The first pass sets the start tangent and the last pass the end tangent. A linear track
      // uses the whole chord for both, otherwise each uses its outermost step. All rows share v,
      // so the norm needs only w and u.
      for (const int i : {1, kParts}) {
        const int from = isLinear ? 0 : i - 1, to = isLinear ? kParts : i;
        for (int k = 0; k < 3; ++k) way[k] = rows[to][k] - rows[from][k];
        const double norm = std::hypot(way[0], way[1]);
        for (double& x : way) x /= norm;
        i == 1 ? track->SetFirstTangent(way) : track->SetLastTangent(way);
      }
      KeepTrack(std::move(track), isLinear);
    }
    while (meetings->NextPoint()) {
      const VekCrvParam w = meetings->GetCurveParam(curve_, 1), u = meetings->GetCurveParam(profile, 2);
      const Point point{w, baseSurface_->CreateParam(u.GetParam(), v)};
      const auto holds = [&](const VekCrvSurResultCurve& curve) {
        return isNear(point, curve_->CreateParam(curve.GetFirstParam()), curve_->CreateParam(curve.GetLastParam()));
      };
      if (std::ranges::none_of(points_, [&](const Point& known) { return isNear(known, w, w); }) &&
          std::ranges::none_of(curves_, holds))
        points_.push_back(point);
    }
  }
}

// Adds the places where a curve that lies on the surface crosses its limits. Only for a curve that neither starts nor
// ends there, and for which this surface has no closed form.
void VekIntersectionCrvSurCx2::AddBorderPoints() {
  const VekTolerance& model = GetModelTolerance();
  const VekVirtualCurve seen(GetFactory(), configuration_.Get(), curve_);
  const bool isPlane = baseSurface_->IsATypeOf(VekPlane::kType),
             isCylinder = baseSurface_->IsATypeOf(VekCylinder::kType);
  if (seen.IsLine() && (isPlane || isCylinder)) return;
  if (seen.IsCircle() && (isPlane || isCylinder || baseSurface_->IsATypeOf(VekSphere::kType))) return;
  if (isPlane && curve_->IsATypeOf(VekEllipse::kType)) return;
  const auto isEndOfCurve = [&](const VekCrvSurNode& node) {
    // The parameter distance to the nearer end, times the speed, approximates a length that can be
    // compared with the tolerance.
    return std::min(node.w - crvLimits_.GetLowParam(), crvLimits_.GetHighParam() - node.w) * node.speed <= tolerance_;
  };
  // One stretch that touches an end of the curve rules out border points for all stretches.
  for (const VekCrvSurStretch& stretch : search_->stretches)
    if (isEndOfCurve(stretch.nodes.front()) || isEndOfCurve(stretch.nodes.back())) return;
  double low[2], high[2];
  surLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  for (const VekCrvSurStretch& stretch : search_->stretches)
    for (const bool end : {false, true}) {
      const VekCrvSurNode& node = end ? stretch.nodes.back() : stretch.nodes.front();
      bool isOnBorder = false;
      // Each size turns a step in u or v into a length on the surface, so the distance to the
      // limits is judged in space and not in parameters.
      for (int k = 0; k < 2; ++k)
        isOnBorder = isOnBorder || std::min(node.uv[k] - low[k], high[k] - node.uv[k]) * node.size[k] <= model.Epsg();
      // Ends with a crossing are left to AddStretch, which reports them itself; adding them here
      // would give the point twice.
      if (isOnBorder && !stretch.hasCrossing[end] && node.distance <= model.Epsg())
        points_.push_back(
            {curve_->CreateParam(node.local, node.arc), baseSurface_->CreateParam(node.uv[0], node.uv[1])});
    }
}

// Adds places of the caller that lie on both only within his tolerance. The others were found by the search, or lie in
// a confusion.
void VekIntersectionCrvSurCx2::AddAdmissiblePoints() {
  for (int i = 0; i < admissible_->GetNumberOfPoints(); ++i) {
    const double* const wuv = (*admissible_)[i];
    const Point known{curve_->CreateParam(wuv[0]), baseSurface_->CreateParam(wuv[1], wuv[2])};
    if (curve_->EvalPoint(known.w).DistanceTo(baseSurface_->EvalPoint(known.uv)) > tolerance_) continue;
    // At tolerance 0.001 and speed 4, places within 0.0005 in w count as found. Where the curve
    // stands still, reach is 0 and only an equal parameter matches.
    const double speed = curve_->EvalFirstDeriv(known.w).Norm(), reach = speed > 0 ? 2 * tolerance_ / speed : 0;
    const bool isFound =
        std::ranges::any_of(points_, [&](const Point& point) { return std::fabs(point.w - known.w) <= reach; }) ||
        std::ranges::any_of(curves_, [&](const VekCrvSurResultCurve& curve) {
          return wuv[0] >= curve.GetFirstParam() - reach && wuv[0] <= curve.GetLastParam() + reach;
        });
    if (!isFound) points_.push_back(known);
  }
}

void VekIntersectionCrvSurCx2::AddPoint(const VekCrvSurNode& node) {
  // A place in a confusion is not also a point, on whatever side of a seam. Nor is its end, however steeply the curve
  // leaves there, nor a corner that the surface has, too. Another sheet may be crossed in between.
  for (const VekCrvSurStretch& stretch : search_->stretches) {
    const VekCrvSurNode &first = stretch.nodes.front(), &last = stretch.nodes.back();
    const double margin = node.speed > 0 ? tolerance_ / node.speed : 0;
    // Matters only for a node outside the stretch, where it is the end on the node's side. Such a
    // node still belongs to the stretch if it is within the margin and the curve stays at that
    // end; otherwise this stretch has no say.
    const VekCrvSurNode& end = node.w < first.w ? first : last;
    const bool isInside = node.w >= first.w && node.w <= last.w;
    if (!isInside &&
        (std::fabs(node.w - end.w) > margin || !search_->GetFollower().StaysAt(end, node.w, 3 * tolerance_)))
      continue;
    // A small rise against the speed means the curve runs along the surface here, so the point is
    // part of the confusion. A steeper crossing is dropped only if a nearby node of the stretch
    // has the same place on the surface.
    if (std::fabs(node.rise) <= VekCrvSurSearch::kTangent * node.speed) return;
    for (const VekCrvSurNode& known : stretch.nodes)
      if (std::fabs(known.w - node.w) <= margin &&
          search_->GetFollower().GetFeatures().IsSamePoint(known.uv, node.uv, 4 * tolerance_))
        return;
  }
  AddPoint({curve_->CreateParam(node.local, node.arc), baseSurface_->CreateParam(node.uv[0], node.uv[1])},
           node.distance, node.speed);
}

void VekIntersectionCrvSurCx2::AddPoint(Point point, double distance, double speed) {
  for (const VekCrvParam& end : {crvLimits_.GetLow(), crvLimits_.GetHigh()}) {
    const double away = std::fabs(point.w - end) * speed;
    // An end that is only near the surface counts when the caller wants ends.
    const double exactly =
        GetModelTolerance().RelativeEpsilon() * (GetModelTolerance().Scale() + std::fabs(point.w.GetParam()));
    // The allowance for rounding grows with the parameter, so an end is still recognised far from
    // zero.
    if (!options_.extremities && away <= exactly && distance > GetModelTolerance().Epsg()) return;
    // Only the curve parameter moves to the end; the surface parameters stay as found.
    if (options_.extremityAdjust && away <= tolerance_) point.w = end;
  }
  points_.push_back(point);
}

void VekIntersectionCrvSurCx2::AddStretch(const VekCrvSurStretch& stretch) {
  auto track = std::make_unique<VekMathSetOfPointsNDTwoTangents>(3, static_cast<int>(stretch.nodes.size()));
  const auto getRow = [](const VekCrvSurNode& node, double wuv[3]) {
    wuv[0] = node.w, wuv[1] = node.uv[0], wuv[2] = node.uv[1];
  };
  double first[3], last[3], row[3];
  getRow(stretch.nodes.front(), first), getRow(stretch.nodes.back(), last);
  // Whether the track is straight in (w, u, v), up to the tolerance.
  const auto isOnChord = [&](const VekCrvSurNode& node) {
    // Needs a stretch whose last w differs from its first. For w from 0 to 10 and u from 0 to 20,
    // a node at w = 4 should have u = 8; at 8.001 with size 5 it is off by 0.005 in length, which
    // is compared with the model's Epsg.
    const double share = (node.w - first[0]) / (last[0] - first[0]);
    const auto isNear = [&](int k) {
      return std::fabs(std::lerp(first[k + 1], last[k + 1], share) - node.uv[k]) * node.size[k] <=
             GetModelTolerance().Epsg();
    };
    return isNear(0) && isNear(1);
  };
  const bool isLinear =
      std::ranges::all_of(stretch.nodes, isOnChord) && VekHoldsBetween([&](double share) {  // there may be few nodes
        VekCrvSurNode node = stretch.nodes.front();
        // Between nodes, the chord supplies the start values and the follower finds the real
        // place, which must lie on the chord again. A place that cannot be evaluated does not
        // count against straightness.
        search_->GetFollower().PlaceAt(node, std::lerp(first[0], last[0], share));
        for (int k = 0; k < 2; ++k) node.uv[k] = std::lerp(first[k + 1], last[k + 1], share);
        return !search_->GetFollower().Evaluate(node) || isOnChord(node);
      });
  for (const VekCrvSurNode& node : stretch.nodes) {
    if (isLinear && &node != &stretch.nodes.front() && &node != &stretch.nodes.back()) continue;
    getRow(node, row);
    track->AddPoint(row);
  }
  for (const bool end : {false, true}) {
    const VekCrvSurNode& node = end ? stretch.nodes.back() : stretch.nodes.front();
    // The direction per unit of w, brought to unit length below: slopes of 2 and 2 give a norm of
    // 3 and the tangent (1/3, 2/3, 2/3). A linear track takes its chord instead.
    double tangent[3] = {1, node.slope[0], node.slope[1]};
    if (isLinear)
      for (int k = 0; k < 3; ++k) tangent[k] = last[k] - first[k];
    const double norm = std::sqrt(tangent[0] * tangent[0] + tangent[1] * tangent[1] + tangent[2] * tangent[2]);
    for (double& t : tangent) t /= norm;
    end ? track->SetLastTangent(tangent) : track->SetFirstTangent(tangent);
  }
  // If KeepTrack has turned the track into a point, its ends must not be added as further points.
  if (!KeepTrack(std::move(track), isLinear) || options_.noPointAtConfusionExtremity) return;
  for (const bool end : {false, true}) {
    const VekCrvSurNode& node = end ? stretch.nodes.back() : stretch.nodes.front();
    if (stretch.hasCrossing[end])
      points_.push_back({curve_->CreateParam(node.local, node.arc), baseSurface_->CreateParam(node.uv[0], node.uv[1])});
  }
}

// The curve may have left a place of the surface and come back to it, or gone round a pole: then the track is a point,
// unless the caller wants to see it.
bool VekIntersectionCrvSurCx2::KeepTrack(std::unique_ptr<VekMathSetOfPointsNDTwoTangents> track, bool isLinear) {
  const int last = track->GetNumberOfPoints() - 1;
  const double *const start = (*track)[0], *const end = (*track)[last];
  const VekSurParam place = baseSurface_->CreateParam(start[1], start[2]);
  // Only a track of two rows can shrink to a point. One with more rows is kept even if it returns
  // to its start.
  if (last == 1 &&
      VekGeoTools::VekGetConfusion(GetFactory(), configuration_.Get(), place, baseSurface_->CreateParam(end[1], end[2]),
                                   baseSurface_, GetModelTolerance().Resolution())) {
    // Noted whether or not the caller wants to see such tracks, so that the case can be told apart
    // afterwards.
    isMixed_ = true;
    if (!options_.mixedSolutions) {
      points_.push_back({curve_->CreateParam(start[0]), place});
      return false;
    }
  }
  curves_.emplace_back(std::move(track), isLinear);
  return true;
}

// A place on the seam of a surface that is whole there is reported on both sides.
void VekIntersectionCrvSurCx2::TwinSeamSolutions() {
  if (points_.empty()) return;
  const VekTolerance& model = GetModelTolerance();
  const VekSurfaceFeatures& features = search_->GetFollower().GetFeatures();
  double low[2], high[2];
  surLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int k = 0; k < 2; ++k) {
    if (!features.IsClosed(k) || features.IsPole(k, false)) continue;
    // The count is fixed beforehand, so twins added in this direction are not twinned back. The
    // second direction does see them: on a torus with limits from 0 to 2π, a point at (0, 0) first
    // gains (2π, 0), then (0, 2π) and (2π, 2π).
    const size_t count = points_.size();
    for (size_t i = 0; i < count; ++i) {
      double own[2], uv[2];
      points_[i].uv.GetParams(own[0], own[1]);
      // Moves the point to the opposite limit. Away from the seam that is another place, so the
      // next test skips it: u = 1 would go to 0.
      uv[k] = own[k] - low[k] < high[k] - own[k] ? high[k] : low[k], uv[1 - k] = own[1 - k];
      if (!features.IsSamePoint(own, uv, model.Epsg())) continue;
      if (features.IsPoleAt(1 - k, uv[1 - k])) continue;  // it has no sides
      const Point twin{points_[i].w, baseSurface_->CreateParam(uv[0], uv[1])};
      const double speed = curve_->EvalFirstDeriv(twin.w).Norm();
      // The point itself is in the list, so this comparison has to keep the two sides of the seam
      // apart. It also stops points of earlier parts from being twinned again, as each part goes
      // through the whole list.
      const bool isKnown = std::ranges::any_of(points_, [&](const Point& known) {
        double at[2];
        known.uv.GetParams(at[0], at[1]);
        return std::fabs(known.w - twin.w) * speed <= tolerance_ && features.IsSamePlace(at, uv, tolerance_);
      });
      if (!isKnown) points_.push_back(twin);
    }
  }
}

void VekIntersectionCrvSurCx2::SortSolutions() {
  // Both sides of a seam have one place on the curve: the low one comes first.
  std::ranges::stable_sort(points_, [](const Point& a, const Point& b) {
    return std::make_tuple(a.w.GetParam(), a.uv.GetParamU(), a.uv.GetParamV()) <
           std::make_tuple(b.w.GetParam(), b.uv.GetParamU(), b.uv.GetParamV());
  });
  // Curves with the same first parameter keep the order in which they were found.
  std::ranges::stable_sort(curves_, [](const VekCrvSurResultCurve& a, const VekCrvSurResultCurve& b) {
    return a.GetFirstParam() < b.GetFirstParam();
  });
}

// Follows the curve from the first place towards the second and keeps the stretch as a result. If
// the curve leaves the surface on the way, the results stay empty, as Reset has already cleared
// the earlier ones.
void VekIntersectionCrvSurCx2::ComputeConfusionBetweenPoints(const VekCrvParam& w1, const VekSurParam& uv1,
                                                             const VekCrvParam& w2, const VekSurParam& uv2) {
  Reset();
  if (!GetFactory() || !VekIsGiven(curve_) || !VekIsGiven(surface_)) return VekOzmnull();
  VekRequireFinite(*this, "VekCrvParam", w1, w2);
  VekRequireFinite(*this, "VekSurParam", uv1, uv2);
  const VekLocked<const VekCurve> lock(curve_);
  // The second parameter may be the lower one; the curve is then followed downwards from the first
  // place.
  const bool falls = w2 < w1;
  double start[2], end[2];
  uv1.GetParams(start[0], start[1]), uv2.GetParams(end[0], end[1]);
  VekCrvSurStretch stretch;
  if (!GetSearch().FollowFromEnd(*curve_, VekCrvLimits(w1, w2, 1), surLimits_, tolerance_, falls, start, stretch))
    return;
  // The curve must arrive at the second place itself, not on another sheet above it.
  const VekCrvSurNode& reached = falls ? stretch.nodes.front() : stretch.nodes.back();
  const VekMathPoint place = baseSurface_->EvalPoint(baseSurface_->CreateParam(reached.uv[0], reached.uv[1]));
  if (options_.checkConfusionExit && place.DistanceTo(baseSurface_->EvalPoint(uv2)) > 2 * tolerance_) return;
  AddStretch(stretch);
}
