/*
 * Finds the places of a swept surface that are nearest to a point or have a perpendicular through
 * it, by reducing the question to the profile curve. RunOperator has the profile read again when
 * the surface's change counter has moved, lets ChooseSearch pick the given profile or one without
 * kinks, has FindPlaces fill the list of places in parts_, and turns each place into a surface
 * solution. The search works in the profile's parameter t and the motion w. Two maps lead to them
 * from u and v, and their inverses lead back.
 */
#include "pelmora/distance/VekPtSurSwept.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekEquallyNear.h"
#include "VekMathTransformation1D.h"
#include "VekReportIf.h"
#include "VekSurEvalCommand.h"
#include "VekSurface.h"
#include "VekSweptSearch.h"
#include "VekTakeKinksOut.h"
#include "VekTolerance.h"

// Kept from run to run and replaced as a whole by SetProfile, so that a smoothed search cannot
// outlive the profile it was made from.
struct VekPtSurSwept::Parts {
  const VekCurve* profile;
  VekMathAxis frame;
  bool isTurned;
  VekMathTransformation1D toProfile, toMotion;  // from u and v
  VekSweptSearch search;
  unsigned changes;  // of the surface when the profile was read
  std::vector<VekSweptSearch::Place> places = {};

  // An imported profile may have slight kinks, where feet are lost or doubled, and just miss the axis, around which
  // every point has some. Theirs are searched on the profile that was meant.
  bool isSmoothed = false;  // whether it is known if there is one
  VekTemporary<VekNurbsCurve> smooth = nullptr;
  std::optional<VekSweptSearch> smoothSearch = std::nullopt;
};

VekPtSurSwept::VekPtSurSwept(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                             const VekSurface* surface)
    : VekPtSur(factory, configuration, point, surface, true) {}
VekPtSurSwept::~VekPtSurSwept() = default;

// A null profile leaves parts_ empty, which RunOperator reports before it returns without
// solutions.
void VekPtSurSwept::SetProfile(const VekCurve* profile, const VekMathAxis& frame, bool isTurned) {
  VekMathTransformation1D toProfile, toMotion;
  basicSurface_->GetTransformation1D(toProfile, toMotion);
  parts_.reset(profile ? new Parts{profile, frame, isTurned, toProfile, toMotion,
                                   VekSweptSearch(*profile, frame, isTurned, configuration_.Get(), *tolerance_),
                                   surface_->GetChangeCounter()}
                       : nullptr);
}

// The smoothed profile is cut to the surface's own range, so it serves only projections whose
// limits lie within that range. It is tried once for each Parts. Where it yields nothing, the
// given profile stays in use.
VekSweptSearch& VekPtSurSwept::ChooseSearch() {
  Parts& parts = *parts_;
  const VekSurLimits own = surface_->GetLimits();
  if (!ProjMode || !own.IsContaining(limits_.GetLow()) || !own.IsContaining(limits_.GetHigh())) return parts.search;
  if (!parts.isSmoothed) {
    parts.isSmoothed = true;
    const double ends[] = {parts.toProfile.Apply(own.GetLow().GetParamU()),
                           parts.toProfile.Apply(own.GetHigh().GetParamU())};
    // The map may reverse the direction, so the ends are put in order first: ends of 5 and 3 give
    // limits from 3 to 5.
    const VekCrvLimits limits(parts.profile->CreateParam(std::min(ends[0], ends[1])),
                              parts.profile->CreateParam(std::max(ends[0], ends[1])));
    parts.smooth = VekTakeKinksOut(GetFactory(), *parts.profile, limits, parts.isTurned ? &parts.frame : nullptr);
    if (parts.smooth)
      parts.smoothSearch.emplace(*parts.smooth, parts.frame, parts.isTurned, configuration_.Get(), *tolerance_);
  }
  return parts.smoothSearch ? *parts.smoothSearch : parts.search;
}

// Returns 1 only when a map cannot be inverted. An absent profile, empty limits or a point out of
// reach of the box give 0 and no solutions.
int VekPtSurSwept::RunOperator() {
  ResetSolutions();
  isAnInteriorSolution_ = false;
  if (surface_ && (!parts_ || parts_->changes != surface_->GetChangeCounter())) ReadProfile();
  if (VekReportIf(!parts_)) return 0;
  if (limits_.IsEmpty()) return 0;
  if (distanceBoundMode_ && boxMode_ && !box_.IsContaining(point_, GetReach())) return 0;
  VekMathTransformation1D toU, toV;
  if (!parts_->toProfile.Inverse(toU) || !parts_->toMotion.Inverse(toV)) return 1;
  VekSweptSearch& search = ChooseSearch();
  const bool isSmooth = &search != &parts_->search;
  FindPlaces(search);
  // On a seam the same place has several parameters. They are added where all solutions are
  // wanted, and would be of no use to the choice of one.
  if (!BestSolution) search.AddTwins(!InteriorSol, parts_->places);

  const double rounding = VekGetRoundingOfDistances(*tolerance_);
  struct Found {
    VekSurParam param;
    double squareDistance;
    int side;
  } best{{}, HUGE_VAL, 0};
  for (const VekSweptSearch::Place& place : parts_->places) {
    double uv[] = {toU.Apply(place.t), toV.Apply(place.w)};
    // These parameters were found on another curve than the surface's own profile, so they are
    // corrected before the surface is evaluated there.
    if (isSmooth) MoveOntoFoot(uv);
    Found found{surface_->CreateParam(uv[0], uv[1]), 0, 0};
    VekSurEvalLocal there;
    surface_->Eval(found.param, VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalNormal, there);
    VekMathPoint foot;
    VekMathVector normal(1, 0, 0);
    there.GetPoint(foot), there.GetNormal(normal);
    found.squareDistance = point_.SquareDistanceTo(foot);
    found.side = GetSide((point_ - foot) * normal, tolerance_->Epsg());
    // Of places that are equally near, the first one stays: rounding must not choose.
    if (std::sqrt(found.squareDistance) < std::sqrt(best.squareDistance) - rounding) {
      best = found;
      isAnInteriorSolution_ = place.isInterior;
    }
    if (!BestSolution) AddSolution(found.param, found.squareDistance, found.side);
  }
  if (BestSolution && !parts_->places.empty()) AddSolution(best.param, best.squareDistance, best.side);
  return 0;
}

void VekPtSurSwept::FindPlaces(VekSweptSearch& search) {
  std::vector<VekSweptSearch::Place>& places = parts_->places;
  places.clear();
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  const double t0 = parts_->toProfile.Apply(u0), t1 = parts_->toProfile.Apply(u1);
  const double w0 = parts_->toMotion.Apply(v0), w1 = parts_->toMotion.Apply(v1);
  search.SetLimits(std::min(t0, t1), std::max(t0, t1), std::min(w0, w1), std::max(w0, w1));
  search.SetPoint(point_);
  // The length is how far the point may miss the normal at a limit and still count: Epsg for
  // interior solutions, otherwise the resolution.
  if (ProjMode) return search.FindFeet(InteriorSol ? tolerance_->Epsg() : resolution_, places);

  const double reach = GetReach();
  if (BestSolution) {
    VekSweptSearch::Place nearest;
    if (!search.FindNearest(reach, nearest)) return;
    // A nearest place on a border does not serve when interior ones are asked for. Then the minima
    // are listed, the interior ones kept, and RunOperator picks the nearest of them.
    if (!InteriorSol || nearest.isInterior) {
      places.push_back(nearest);
      return;
    }
  }
  search.FindMinima(reach, places);
  if (InteriorSol) std::erase_if(places, [](const VekSweptSearch::Place& place) { return !place.isInterior; });
}
