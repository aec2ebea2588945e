// Places where a blend crosses smooth boundaries of its supports.

#include <algorithm>
#include <cmath>
#include <functional>

#include "VekConnectEquation.h"
#include "VekConnectInit.h"
#include "VekCurve.h"
#include "VekFilletComputer.h"
#include "VekGeoFactory.h"
#include "VekPLine.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

// Brings `x`, which is near, onto the blend's equation with the contact on the curve; so is `param` on the curve.
bool VekFilletComputer::MoveOntoCurve(const VekPCurve& curve, const VekCrvLimits& limits, int support, double& param,
                                      double* x) const {
  // Indices of the first coordinate of each contact in x: for support 1 the curve carries x[2] and
  // x[3], and x[0] and x[1] are free.
  const int on = 2 * support, free = 2 - on;
  const VekMathFunctionX *u, *v;
  curve.GetEquationUV(u, v);
  // The finder moves the contact on the other support freely, while this one is held on the curve.
  const std::unique_ptr<VekConnectInit> finder = CreateBorderInit(1 - support, limits_[1 - support]);
  finder->SetLine({u, v, limits.GetLow().GetParam(), limits.GetHigh().GetParam()});
  // The finder's order is the free u and v, then the parameter on the curve; what x holds beyond
  // the surface coordinates follows from index 3.
  double found[VekMathImplicitSystem::kMaxUnknowns] = {x[free], x[free + 1], param};
  std::copy(x + kSurfaceUnknowns, x + dimension_, found + 3);
  // Up to here x and param are untouched, so after a failure the caller still has its own values.
  if (!finder->Reconverge(found)) return false;
  VekSurParam place;
  curve.GetSurParam(curve.CreateParam(found[2]), place);
  place.GetParams(x[on], x[on + 1]);
  x[free] = found[0], x[free + 1] = found[1], param = found[2];
  CompleteInitPoint(found, x);
  return true;
}

bool VekFilletComputer::ReportInit(const VekCurve* on, const VekCrvLimits& limits, int support, double* x,
                                   double& param, bool& isUnmoved) {
  const auto* const curve = dynamic_cast<const VekPCurve*>(on);
  // Only a curve that lies on the surface of the named support can be handled, since its parameter
  // must give that contact directly.
  if (!curve || support < 0 || support > 1 || curve->GetSurface() != surfaces_[support]) return false;
  SetupRun();
  system_ = CreateEquation(1);
  VekMathSetOfPointsND starts(dimension_);
  // This comes before the move onto the curve, which a blocked ball could not follow.
  if (MayBlockBall() && CreateBlockedEquation(x, starts)) return isUnmoved = true;  // it cannot go there
  // The move is made in place, so the old coordinates are needed to measure it.
  const std::vector<double> before(x, x + dimension_);
  if (!MoveOntoCurve(*curve, limits, support, param, x)) return IsAlmostBlocked(x);
  isUnmoved = MeasureMove(before.data(), x) < factory_->GetResolution();
  return true;
}

// Points inserted for one boundary belong to the track when the next boundary is analysed.
void VekFilletComputer::InsertBoundaryCrossings() {
  if (!boundaries_) return;
  for (int i = 0; i < GetNumberOfResults(); ++i)
    for (size_t k = 0; k < boundaries_->size(); ++k) CrossingPCurveAnalysis(i, static_cast<int>(k));
}

static void KeepPoint(VekBlendTrack& track, int index) {
  std::vector<int>& kept = track.pointsToKeep;
  // Several crossings may fall beside the same point, which must be listed only once.
  if (std::find(kept.begin(), kept.end(), index) == kept.end()) kept.push_back(index);
}

// Each place where the track crosses the boundary becomes a point of it that stays, so that blends on both sides of the
// boundary can meet there.
void VekFilletComputer::CrossingPCurveAnalysis(int index, int boundaryIndex) {
  // Takes each step of the track as a straight chord in the parameters of the support, intersects
  // it with the boundary, and brings each meeting from there onto the blend itself.
  VekBlendTrack& track = tracks_[static_cast<size_t>(index)];
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const VekConnectSmoothBoundaryData& boundary = *(*boundaries_)[static_cast<size_t>(boundaryIndex)];
  if (!VekIsGiven(boundary.boundary) || boundary.support < 0 || boundary.support > 1) return;
  const VekSurface& surface = *surfaces_[boundary.support];
  // The boundary must lie on this very surface, as its parameters are compared with those of the
  // track.
  if (boundary.boundary->GetSurface() != &surface) return;
  const VekCrvLimits limits = boundary.GetLimits();
  VekSurLimits box;
  boundary.boundary->GetBoxUV(limits, box);
  const int on = 2 * boundary.support;
  const double epsilon = tolerance_.Epsg();
  const auto at = [&](int k) { return surface.CreateParam(points[k][on], points[k][on + 1]); };

  for (int k = 0; k + 1 < points.GetNumberOfPoints(); ++k) {
    const VekSurParam from = at(k), to = at(k + 1);
    VekSurLimits step(from, from);
    step.AddInside(to);
    // A step in which this contact stands still has no chord, and one whose box misses that of the
    // boundary cannot cross it. Both save an intersection.
    if (from.DistanceTo(to) <= epsilon || !step.IsIntersecting(box, epsilon)) continue;
    VekPLine* const chord = factory_->CreatePLine(from, to, surfaces_[boundary.support]);
    const std::unique_ptr<VekIntersectionPCrvPCrv> meeting(VekCreateIntersection(
        factory_, configuration_, chord, chord->GetLimits(), boundary.boundary, limits, VekSkillRunNow));
    std::vector<std::pair<double, double>> crossings;  // part of the step, and place on the boundary
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      VekCrvParam onChord, onBoundary;
      meeting->GetCurveParam(chord, onChord, 1);
      meeting->GetCurveParam(boundary.boundary, onBoundary, 2);
      // The parameter on the chord is measured from its start and divided by its length: 1 on a
      // chord of length 4 is a quarter of the step.
      crossings.emplace_back((onChord.GetParam() - chord->GetStartLimit().GetParam()) / from.DistanceTo(to),
                             onBoundary.GetParam());
    }
    factory_->Remove(chord);

    // Copies, because inserting points below changes the set while the crossings still refer to
    // the old step.
    const std::vector<double> start(points[k], points[k] + dimension_), end(points[k + 1], points[k + 1] + dimension_);
    for (auto& [part, onBoundary] : crossings) {
      double x[VekMathImplicitSystem::kMaxUnknowns], tangent[VekMathImplicitSystem::kMaxUnknowns];
      // The same part is applied to all coordinates, those of the other support too. It is only a
      // first guess, which MoveOntoCurve corrects.
      for (size_t c = 0; c < start.size(); ++c) x[c] = start[c] + part * (end[c] - start[c]);
      if (!MoveOntoCurve(*boundary.boundary, limits, boundary.support, onBoundary, x) ||
          system_->EvalTangent(x, tangent) != VekMathOK)
        continue;
      // A point of the track on the boundary is found from both sides.
      const bool isKnown = std::any_of(track.crossings.begin(), track.crossings.end(), [&](const VekBlendCrossing& c) {
        double square = 0;
        for (size_t k = 0; k < c.point.size(); ++k) square += (c.point[k] - x[k]) * (c.point[k] - x[k]);
        return c.boundary == boundaryIndex && square <= tolerance_.SquareEpsg();
      });
      // The crossing is recorded before it is decided whether the track needs a new point for it.
      if (!isKnown) track.crossings.push_back({boundaryIndex, std::vector<double>(x, x + dimension_)});
      if (pointingPoint_) continue;  // the sections are chosen for the way to that point
      // Products with the whole step: `way` is its squared length, `along` tells how far x has
      // come. With a step of length 2, x lies within epsilon of the start, measured along the
      // step, when `along` is at most 2 epsilon.
      double sense = 0, way = 0, along = 0;
      for (size_t c = 0; c < start.size(); ++c) {
        const double step = end[c] - start[c];
        sense += tangent[c] * step, way += step * step, along += (x[c] - start[c]) * step;
      }
      // The equation's tangent may run against the track, whose vectors must follow its points.
      if (sense < 0) std::transform(tangent, tangent + dimension_, tangent, std::negate<>());
      // Beside a point that is there, no other one is needed.
      const double nearby = epsilon * std::sqrt(way);
      if (along <= nearby || way - along <= nearby) {
        KeepPoint(track, along <= nearby ? k : k + 1);
        continue;
      }
      // k moves on to the new point, so the loop next takes the step after the old end and does
      // not search the rest of this one again.
      points.InsertPointWithVector(x, tangent, ++k);
      isCrossingInserted_ = true;
      // Points from k on have moved up by one: inserting at 3 turns 2, 3, 5 into 2, 4, 6. This
      // must come before the new point is added to the list, or it would be moved too.
      for (int& kept : track.pointsToKeep) kept += kept >= k;
      KeepPoint(track, k);
      // The index of the init must go on naming the same point.
      if (index == initTrack_ && initIndex_ >= k) ++initIndex_;
    }
  }
}
