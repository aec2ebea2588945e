#include "pelmora/distance/VekPtSurSwept.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekEquallyNear.h"
#include "VekMathTransformation1D.h"
#include "VekReportIf.h"
#include "VekSurEvalCommand.h"
#include "VekSurface.h"
#include "VekSweptSearch.h"
#include "VekTolerance.h"

struct VekPtSurSwept::Parts {
  VekMathTransformation1D toProfile, toMotion;  // from u and v
  VekSweptSearch search;
  unsigned changes;  // of the surface when the profile was read
  std::vector<VekSweptSearch::Place> places;
};

VekPtSurSwept::VekPtSurSwept(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                             const VekSurface* surface)
    : VekPtSur(factory, configuration, point, surface, true) {}
VekPtSurSwept::~VekPtSurSwept() = default;

void VekPtSurSwept::SetProfile(const VekCurve* profile, const VekMathAxis& frame, bool isTurned) {
  VekMathTransformation1D toProfile, toMotion;
  basicSurface_->GetTransformation1D(toProfile, toMotion);
  parts_.reset(profile ? new Parts{toProfile,
                                   toMotion,
                                   VekSweptSearch(*profile, frame, isTurned, configuration_.Get(), *tolerance_),
                                   surface_->GetChangeCounter(),
                                   {}}
                       : nullptr);
}

int VekPtSurSwept::RunOperator() {
  ResetSolutions();
  isAnInteriorSolution_ = false;
  if (surface_ && (!parts_ || parts_->changes != surface_->GetChangeCounter())) ReadProfile();
  if (VekReportIf(!parts_)) return 0;
  if (limits_.IsEmpty()) return 0;
  if (distanceBoundMode_ && boxMode_ && !box_.IsContaining(point_, GetReach())) return 0;
  VekMathTransformation1D toU, toV;
  if (!parts_->toProfile.Inverse(toU) || !parts_->toMotion.Inverse(toV)) return 1;
  FindPlaces();
  if (!BestSolution) parts_->search.AddTwins(!InteriorSol, parts_->places);

  const double rounding = VekGetRoundingOfDistances(*tolerance_);
  struct Found {
    VekSurParam param;
    double squareDistance;
    int side;
  } best{{}, HUGE_VAL, 0};
  for (const VekSweptSearch::Place& place : parts_->places) {
    Found found{surface_->CreateParam(toU.Apply(place.t), toV.Apply(place.w)), 0, 0};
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

void VekPtSurSwept::FindPlaces() {
  std::vector<VekSweptSearch::Place>& places = parts_->places;
  places.clear();
  VekSweptSearch& search = parts_->search;
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  const double t0 = parts_->toProfile.Apply(u0), t1 = parts_->toProfile.Apply(u1);
  const double w0 = parts_->toMotion.Apply(v0), w1 = parts_->toMotion.Apply(v1);
  search.SetLimits(std::min(t0, t1), std::max(t0, t1), std::min(w0, w1), std::max(w0, w1));
  search.SetPoint(point_);
  if (ProjMode) return search.FindFeet(InteriorSol ? tolerance_->Epsg() : resolution_, places);

  const double reach = GetReach();
  if (BestSolution) {
    VekSweptSearch::Place nearest;
    if (!search.FindNearest(reach, nearest)) return;
    if (!InteriorSol || nearest.isInterior) {
      places.push_back(nearest);
      return;
    }
  }
  search.FindMinima(reach, places);
  if (InteriorSol) std::erase_if(places, [](const VekSweptSearch::Place& place) { return !place.isInterior; });
}
