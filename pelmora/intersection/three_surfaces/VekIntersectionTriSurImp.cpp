/*
 * Finds the points common to three surfaces by intersecting two of them and meeting the resulting
 * points and curves with the third. Candidates pass through StorePolished, which refines them, and
 * Store, which applies the limits and drops known points. An index into places_ is also one into
 * solutions_, so both must change together. Limits have to be set before the run, and the getters
 * need a successful NextPoint first.
 */
#include "VekIntersectionTriSurImp.h"

#include <algorithm>
#include <memory>

#include "VekCartesianPoint.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathIntervalND.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekResultCursor.h"
#include "VekSearchedPart.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekSystem6x6s.h"

VekIntersectionTriSur::VekIntersectionTriSur(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekIntersectionTriSur, VekGeoOperator)

VekIntersectionTriSurImp::VekIntersectionTriSurImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekSurface* first, VekSurface* second, VekSurface* third)
    : VekTimedOperator(configuration, factory),
      surfaces_{first, second, third},
      limits_{first->GetLimits(), second->GetLimits(), third->GetLimits()},
      resolution_(VekToleranceOf(factory).Resolution()) {}

VEK_CLASS_RECORD(VekIntersectionTriSurImp, VekIntersectionTriSur)

void VekIntersectionTriSurImp::SetLimits(const VekSurLimits* first, const VekSurLimits* second,
                                         const VekSurLimits* third) {
  // A null entry leaves the limits of that surface as they are.
  const VekSurLimits* const given[3] = {first, second, third};
  for (int i = 0; i < 3; ++i)
    if (given[i]) limits_[i] = VekGetSearchedPart(*surfaces_[i], *given[i]);
}

// Clears the solutions together with their index by place, and puts the cursor before the first
// point.
void VekIntersectionTriSurImp::ResetSolutions() {
  solutions_.clear();
  places_ = {};
  current_ = -1;
}

// --- Results

uchar VekIntersectionTriSurImp::NextPoint() { return VekGoOn(current_, GetNumberOfPoints()); }

const VekIntersectionTriSurImp::Solution& VekIntersectionTriSurImp::GetCurrent(const char* getter) const {
  return VekGetCurrent(solutions_, current_, "NextPoint", getter);
}

void VekIntersectionTriSurImp::GetParams(VekSurParam& onFirst, VekSurParam& onSecond, VekSurParam& onThird) {
  const Solution& solution = GetCurrent("GetParams");
  onFirst = solution[0], onSecond = solution[1], onThird = solution[2];
}

// A surface that is neither the second nor the third is answered with the place on the first.
VekPointOnSurface* VekIntersectionTriSurImp::GetPointOnSurface(VekSurface* surface) {
  const Solution& solution = GetCurrent("GetPointOnSurface");
  const size_t i = surface == surfaces_[1] ? 1 : surface == surfaces_[2] ? 2 : 0;
  return GetFactory() ? GetFactory()->CreatePointOnSurface(solution[i], surfaces_[i]) : nullptr;
}

// The first surface stands for all three here, as it does in the comparisons of Store.
VekCartesianPoint* VekIntersectionTriSurImp::GetCartesianPoint() {
  const VekMathPoint point = surfaces_[0]->EvalPoint(GetCurrent("GetCartesianPoint")[0]);
  return GetFactory() ? GetFactory()->CreateCartesianPoint(point) : nullptr;
}

// --- Search

// The simplest surfaces are intersected first: planes before canonical surfaces, these before all others.
VekIntersectionTriSurImp::Roles VekIntersectionTriSurImp::ChooseRoles() const {
  int ranks[3];
  for (int i = 0; i < 3; ++i) {
    const VekSurface* const basic = surfaces_[i]->GetBasicSurface();
    ranks[i] = basic->IsATypeOf(VekPlane::kType) ? 0 : basic->IsATypeOf(VekCanonicalSurfaceType) ? 1 : 2;
  }
  // The stable sort keeps the caller's order among equal ranks: ranks 2, 0, 1 give the roles {1,
  // 2, 0}. Three canonical surfaces skip the sort and begin with the first and the third.
  Roles roles = {0, 1, 2};
  if (std::count(ranks, ranks + 3, 1) == 3) return {0, 2, 1};
  std::ranges::stable_sort(roles, [&](size_t a, size_t b) { return ranks[a] < ranks[b]; });
  return roles;
}

int VekIntersectionTriSurImp::RunOperator() {
  ResetSolutions();
  if (VekReportMissing(GetFactory(), surfaces_[0], surfaces_[1], surfaces_[2])) return 0;
  VekRequireFinite(*this, "VekSurLimits", limits_[0], limits_[1], limits_[2]);
  Roles roles = ChooseRoles();
  try {
    for (int i = 0; i < 3; ++i) {
      // Made unrun, so that the limits are in place before Run.
      const std::unique_ptr<VekIntersectionSurSur> pair(VekCreateIntersection(
          GetFactory(), configuration_.Get(), surfaces_[roles[0]], surfaces_[roles[1]], VekSkillUnrun));
      pair->SetLimits(&limits_[roles[0]], &limits_[roles[1]]);
      pair->Run();
      // Where two surfaces lie on each other, the third one may still touch them in a point, which another pair finds.
      if (pair->GetNumberOfSurfaces() > 0 && i < 2) {
        // Roles {0, 1, 2} become {1, 2, 0} and then {2, 0, 1}, so each pair can have its turn. On
        // the last turn the points and curves of the pair are used even if it also has common
        // surfaces.
        std::rotate(roles.begin(), roles.begin() + 1, roles.end());
        continue;
      }
      SolvePoints(*pair, roles);
      SolveCurves(*pair, roles);
      break;
    }
  } catch (...) {
    // Solutions found before the exception are dropped, so a failed run leaves no partial result.
    ResetSolutions();
    throw;
  }
  return 1;
}

void VekIntersectionTriSurImp::SolvePoints(VekIntersectionSurSur& pair, const Roles& roles) {
  for (pair.BeginningPoint(); pair.NextPoint();) {
    // Solutions are indexed by surface, not by role. The entry of the third role stays open until
    // StoreIncluded fills it.
    Solution solution;
    pair.GetSurParam(solution[roles[0]], solution[roles[1]]);
    StoreIncluded(solution, roles);
  }
}

// Completes a common place of the first two surfaces where it lies on the third one.
void VekIntersectionTriSurImp::StoreIncluded(Solution solution, const Roles& roles) {
  const std::unique_ptr<VekInclusionPtSur> inclusion(
      VekCreateInclusion(GetFactory(), configuration_.Get(), surfaces_[roles[0]]->EvalPoint(solution[roles[0]]),
                         surfaces_[roles[2]], resolution_, 1, VekSkillUnrun));
  inclusion->SetBorderSolutionMode(true);
  inclusion->SetLimits(limits_[roles[2]]);
  inclusion->Run();
  // The point may have several places on the third surface, for example at a seam. Each one is
  // tried, and Store drops those that lead to a known point.
  for (inclusion->BeginningPoint(); inclusion->NextPoint();) {
    solution[roles[2]] = inclusion->GetSurParam();
    StorePolished(solution);
  }
}

// Isolated meetings of a curve with the third surface become candidates directly. A short common
// stretch is reduced to its middle, and a long one yields no point but leaves its ends in
// sharedEnds for the cleanup after the loop.
void VekIntersectionTriSurImp::SolveCurves(VekIntersectionSurSur& pair, const Roles& roles) {
  std::vector<VekMathPoint> sharedEnds;  // of curves that all three have in common
  for (pair.BeginningCurve(); pair.NextCurve();) {
    VekEdgeCurve* const edge = pair.GetEdgeCurve();
    if (!edge) return VekOzmnull();
    VekPCurve* const on[2] = {edge->GetCurveOn(surfaces_[roles[0]]), edge->GetCurveOn(surfaces_[roles[1]])};
    const auto remove = [&](VekEdgeCurve* curve) {
      GetFactory()->Remove(curve);
      for (VekPCurve* const pCurve : on) GetFactory()->Remove(pCurve);
    };
    // Takes the edge and its two curves out of the factory on every way out of this turn. The
    // meeting is declared later and therefore destroyed earlier, while its edge still exists.
    const std::unique_ptr<VekEdgeCurve, decltype(remove)> made(edge, remove);
    if (!on[0] || !on[1]) return VekOzmnull();
    const std::unique_ptr<VekIntersectionCrvSur> meeting(VekCreateIntersection(
        GetFactory(), configuration_.Get(), static_cast<const VekCurve*>(edge), surfaces_[roles[2]], VekSkillUnrun));
    meeting->SetSurfaceLimits(limits_[roles[2]]);
    meeting->SetNoPointAtConfusionExtremity(1);  // the end of a common curve is no isolated point
    meeting->Run();
    Solution solution;
    const auto locate = [&](const VekCrvParam& at) {  // on the first two surfaces
      // Carries a parameter of the edge over to its curve on each surface, and from there to the
      // surface itself. A nonzero answer of GetEquivalentParam counts as failure.
      for (size_t i = 0; i < 2; ++i) {
        VekCrvParam param;
        if (edge->GetEquivalentParam(at, edge, on[i], param) != 0) return false;
        on[i]->GetSurParam(param, solution[roles[i]]);
      }
      return true;
    };
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      if (!locate(meeting->GetCurveParam())) return VekOzmnull();
      solution[roles[2]] = meeting->GetSurfaceParam();
      StorePolished(solution);
    }
    // Where the curve only touches the surface, both may seem to run together for a short while.
    constexpr double kLongestContact = 100;  // in resolutions
    for (meeting->BeginningCurve(); meeting->NextCurve();) {
      VekCrvParam start, end;
      meeting->GetCurveBoundaries(start, end);
      // The middle is measured too, because the ends of a closed stretch coincide. With a
      // resolution of 0.001 the bound is 0.1: a full circle of diameter 10 has its ends 0 apart
      // but its middle 10 away, so it counts as a shared curve.
      const VekCrvParam middle = edge->CreateParam(0.5 * (start.GetParam() + end.GetParam()));
      const VekMathPoint from = edge->EvalPoint(start), to = edge->EvalPoint(end);
      if (std::max(to.DistanceTo(from), edge->EvalPoint(middle).DistanceTo(from)) > kLongestContact * resolution_) {
        sharedEnds.push_back(from), sharedEnds.push_back(to);
        continue;
      }
      // The middle gives places on the first two surfaces only; StoreIncluded looks for the third.
      if (!locate(middle)) return VekOzmnull();
      StoreIncluded(solution, roles);
    }
  }
  if (sharedEnds.empty()) return;
  // At a seam, the next curve of the pair, or the other end of the same one, only touches the third surface there.
  std::erase_if(solutions_, [&](const Solution& solution) {
    // This covers all solutions so far, including those from SolvePoints.
    const VekMathPoint point = surfaces_[0]->EvalPoint(solution[0]);
    return std::ranges::any_of(sharedEnds,
                               [&](const VekMathPoint& end) { return end.DistanceTo(point) <= 2 * resolution_; });
  });
  // Erasing has shifted the indices, so the index by place is built anew in the order of
  // solutions_.
  places_ = {};
  for (const Solution& solution : solutions_) places_.Add(surfaces_[0]->EvalPoint(solution[0]));
}

// Brings the three places together to the last digits where the surfaces allow it; a contact stays as it was found.
void VekIntersectionTriSurImp::StorePolished(Solution solution) {
  VekMathIntervalND box(6);
  // The six unknowns are the parameter pairs of the surfaces in turn: index 2 * i + k, so the
  // second parameter of the third surface is at 5.
  double found[6], x[6], middle[6], f[6], square;
  for (int i = 0; i < 3; ++i) {
    double low[2], high[2];
    limits_[i].GetExtremities(low[0], low[1], high[0], high[1]);
    solution[static_cast<size_t>(i)].GetParams(found[2 * i], found[2 * i + 1]);
    for (int k = 0; k < 2; ++k) box.SetMin(2 * i + k, low[k]), box.SetMax(2 * i + k, high[k]);
  }
  // Fills x, the start of the solver, from the found place and the box of the limits.
  box.MinSquareDistance(found, x);
  const int level = GetOzmLevel(configuration_.Get(), "VekIntersectionTriSurImp::RunOperator");
  VekSystem6x6s system(configuration_.Get(), surfaces_[0], surfaces_[1], surfaces_[2], 0, 0, 0,
                       level >= VekOzmVersionLevel_Homotopy_PointedSurface_CorrectNormal, GetModelTolerance());
  if (system.SolveSafeNewton(box, x)) {
    // The solver may arrive at another common point. On the way there the surfaces part.
    constexpr double kLargestGap = 4;  // in resolutions
    // Halfway between the found and the solved place the surfaces must still be close, or the
    // solved place is ignored. With a resolution of 0.001 the squared gap may reach 0.004 * 0.004
    // = 1.6e-5.
    for (int k = 0; k < 6; ++k) middle[k] = 0.5 * (found[k] + x[k]);
    system.Eval(middle, f, nullptr);
    system.IsNull(middle, f, square, nullptr);
    if (square <= kLargestGap * kLargestGap * resolution_ * resolution_)
      for (size_t i = 0; i < 3; ++i) solution[i] = surfaces_[i]->CreateParam(x[2 * i], x[2 * i + 1]);
  }
  // Reached in every case: without an accepted result of the solver, the place goes on as it was
  // found.
  Store(solution);
}

void VekIntersectionTriSurImp::Store(const Solution& solution) {
  for (size_t i = 0; i < 3; ++i) {
    // Empty limits on one surface rule out every solution.
    if (limits_[i].IsEmpty()) return;
    if (limits_[i].IsContaining(solution[i])) continue;
    // The way back to the limits is measured in space, because parameters need not be lengths.
    double u, v, u0, v0, u1, v1;
    solution[i].GetParams(u, v), limits_[i].GetExtremities(u0, v0, u1, v1);
    // With a resolution of 0.001, an overshoot of 0.0005 in u passes where the surface moves 0.5
    // per unit of u (0.00025) and fails where it moves 10 (0.005). The clamped place serves for
    // this measure only; the solution is stored unclamped.
    const VekSurParam inside = surfaces_[i]->CreateParam(std::clamp(u, u0, u1), std::clamp(v, v0, v1));
    if ((surfaces_[i]->EvalPoint(inside) - surfaces_[i]->EvalPoint(solution[i])).Norm() > resolution_) return;
  }
  // Compared in space, because a point on a seam has several parameters.
  const VekMathPoint point = surfaces_[0]->EvalPoint(solution[0]);
  bool isKnown = false;
  // The distance is measured again here, so the outcome does not rest on how closely VisitNear
  // selects. With a resolution of 0.001, points 0.0015 apart count as one, and the first found
  // stays.
  places_.VisitNear(point, 2 * resolution_, [&](size_t i) {
    isKnown = isKnown || (surfaces_[0]->EvalPoint(solutions_[i][0]) - point).Norm() <= 2 * resolution_;
  });
  // Both are extended in one step, which keeps their indices equal.
  if (!isKnown) solutions_.push_back(solution), places_.Add(point);
}
