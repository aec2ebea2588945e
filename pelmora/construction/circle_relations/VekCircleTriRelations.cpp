/*
 * Gathers up to three relations that a circle in a surface's parameters has to meet, keeps the
 * distinct solutions, and turns the current one into a curve. Relations made here are owned by
 * their slot, together with any side constraint, while solver_ refers to the same objects.
 * Solutions sit in solutions_ with their positions in places_, and both grow and empty in step.
 * After ResetSol no solution is current, so the getters have nothing to report until Next has
 * moved on.
 */
#include "pelmora/construction/VekCircleTriRelations.h"

#include <algorithm>
#include <cmath>

#include "VekMathConstants.h"
#include "VekOzmComputeAngleScaleSafe.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekReportIf.h"
#include "VekResultCursor.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/construction/VekBooleanConstraintCircleByTangent.h"
#include "pelmora/construction/VekBooleanConstraintCircleTanCrv.h"
#include "pelmora/construction/VekRelationCircleByPoint.h"
#include "pelmora/construction/VekRelationCircleByTangent.h"
#include "pelmora/construction/VekRelationCircleRadius.h"
#include "pelmora/construction/VekRelationCircleTangentCurve.h"
#include "pelmora/framework/VekIsGiven.h"

VekCircleTriRelations::VekCircleTriRelations(VekSoftwareConfiguration* configuration, VekGeoFactory* factory,
                                             const VekSurface* surface, const VekSurLimits& limits,
                                             const VekMathInterval& radiusRange)
    : VekGeoOperator(factory),
      surface_(surface),
      limits_(limits),
      radiusRange_(std::max(0., radiusRange.GetMin()), radiusRange.GetMax()),
      configuration_(configuration),
      solver_(configuration, 3) {
  if (VekReportIf(!surface_)) return;
  double u0, v0, u1, v1;
  limits.GetExtremities(u0, v0, u1, v1);
  const double r = radiusRange_.GetMax();
  // A centre can lie outside the limits by as much as the radius, so limits 0 to 10 with a
  // greatest radius of 3 widen to -3 to 13 before being cut to the surface's greatest limits.
  wideLimits_ = VekSurLimits(u0 - r, v0 - r, u1 + r, v1 + r, surface_->GetParamReference());
  wideLimits_.SetToIntersection(surface_->GetMaxLimits());
}

VekCircleTriRelations::~VekCircleTriRelations() = default;

// --- Relations

int VekCircleTriRelations::Add(std::unique_ptr<VekRelationCircle> relation, int side, int* indexes) {
  int own[2] = {-1, -1};
  // The solver gets a plain pointer, which stays good because moving the owner into the slot does
  // not move the object. A refused relation takes no slot. Callers have to make sure there is
  // room, as Add does not.
  if (solver_.AddRelation(relation.get(), own) < 0) return -1;
  Slot& slot = slots_[numberOfRelations_++];
  slot.relation = std::move(relation);
  slot.side = side;
  if (indexes) std::copy(own, own + 2, indexes);
  return own[0];
}

// Returns the solver's index of the relation, or -1 when three relations are already there or the
// solver refuses.
int VekCircleTriRelations::AddRelationByPoint(const VekMathPoint2D& point) {
  return numberOfRelations_ < 3 ? Add(std::make_unique<VekRelationCircleByPoint>(point), 0) : -1;
}

int VekCircleTriRelations::AddRelationRadius(const double& radius) {
  return numberOfRelations_ < 3 ? Add(std::make_unique<VekRelationCircleRadius>(radius), 0) : -1;
}

int VekCircleTriRelations::AddRelationByTangent(const VekMathPoint2D& point, const VekMathVector2D& tangent, int side) {
  // Point and tangent take a slot each, so at most one relation may be present. The negated
  // comparison also turns away a tangent whose norm is NaN.
  if (numberOfRelations_ > 1 || !(tangent.SquareNorm() > GetModelTolerance().SquareMinLength())) return -1;
  auto made = std::make_unique<VekRelationCircleByPoint>(point);
  const VekRelationCircleByPoint* const byPoint = made.get();
  const int index = Add(std::move(made), 0);
  // The tangent relation is built on byPoint, now owned by the previous slot, so the point has to
  // go in first; the index returned is the point's.
  Add(std::make_unique<VekRelationCircleByTangent>(byPoint, tangent), side);
  if (side != 0) {
    auto& constraint = slots_[numberOfRelations_ - 1].constraint;
    constraint = std::make_unique<VekBooleanConstraintCircleByTangent>(configuration_.Get(), byPoint, tangent, side);
    solver_.AddBooleanConstraint(constraint.get(), nullptr);
  }
  return index;
}

int VekCircleTriRelations::AddRelationByTangent(const VekPCurve* curve, const VekCrvParam* param, int side) {
  if (VekReportIf(!VekIsGiven(curve) || !param)) return 0;
  VekSurParam at;
  VekMathVector2D tangent;
  curve->EvalUV(*param, VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &tangent);
  if (!(tangent.SquareNorm() > 0)) return -1;
  tangent.Normalize();  // however slowly the curve runs
  return AddRelationByTangent({at.GetParamU(), at.GetParamV()}, tangent, side);
}

int VekCircleTriRelations::AddRelationTangentCurve(const VekPCurve* curve, const VekCrvLimits& limits, int side) {
  if (numberOfRelations_ > 2) return -1;
  if (VekReportIf(!curve)) return 0;
  int indexes[2];
  const int index = Add(std::make_unique<VekRelationCircleTangentCurve>(curve, limits), side, indexes);
  if (index >= 0 && side != 0) {
    auto& constraint = slots_[numberOfRelations_ - 1].constraint;
    constraint = std::make_unique<VekBooleanConstraintCircleTanCrv>(configuration_.Get(), curve, limits, side);
    // The relation's second index goes with the constraint; the constraint by a fixed tangent
    // passes null instead.
    solver_.AddBooleanConstraint(constraint.get(), indexes + 1);
  }
  return index;
}

// The caller keeps ownership: the relation is counted, but its slot stays empty, so lookups of a
// tangent curve do not find it. Both indexes are -1 after a failure.
void VekCircleTriRelations::AddRelation(VekRelationCircle* relation, int* indexes) {
  if (indexes) indexes[0] = indexes[1] = -1;
  if (!relation) return VekOzmnull();
  int own[2];
  if (numberOfRelations_ > 2 || solver_.AddRelation(relation, own) < 0) return;
  ++numberOfRelations_;
  if (indexes) std::copy(own, own + 2, indexes);
}

VekRelationCircleTangentCurve* VekCircleTriRelations::GetTangentCurve(int slot) const {
  if (slot < 0 || slot > 2) return nullptr;
  VekRelationCircle* const relation = slots_[slot].relation.get();
  if (!relation) VekOzmnull();
  return dynamic_cast<VekRelationCircleTangentCurve*>(relation);
}

int VekCircleTriRelations::FindSlot(const VekPCurve* curve) const {
  if (!curve) VekOzmnull();
  // Curves are matched by address, and the first matching slot wins.
  for (int i = 0; curve && i < numberOfRelations_; ++i) {
    const VekRelationCircleTangentCurve* const relation = GetTangentCurve(i);
    if (relation && relation->GetPCurve() == curve) return i;
  }
  return -1;
}

bool VekCircleTriRelations::SetPCrv(int slot, const VekPCurve* curve, const VekCrvLimits& limits, int side) {
  VekRelationCircleTangentCurve* const relation = GetTangentCurve(slot);
  if (!relation) return false;
  if (VekReportIf(!curve)) return false;
  relation->SetPCurve(curve, limits);
  // A slot with a tangent curve gets its constraint from AddRelationTangentCurve, which is why the
  // cast fits. A relation added with side 0 has no constraint, and then the new side is not
  // stored.
  if (auto* constraint = static_cast<VekBooleanConstraintCircleTanCrv*>(slots_[slot].constraint.get())) {
    constraint->SetPCurve(curve, limits, side);
    slots_[slot].side = side;
  }
  return true;
}

bool VekCircleTriRelations::SetSide(int slot, int side) {
  if (!GetTangentCurve(slot)) return false;
  if (auto* constraint = static_cast<VekBooleanConstraintCircleTanCrv*>(slots_[slot].constraint.get())) {
    constraint->SetSide(side);
    slots_[slot].side = side;
  }
  return true;
}

bool VekCircleTriRelations::SetSide(const VekPCurve* curve, int side) {
  const int slot = FindSlot(curve);
  // Unlike the version by slot, this one returns false when the relation has no constraint.
  return slot >= 0 && slots_[slot].constraint && SetSide(slot, side);
}

bool VekCircleTriRelations::ReplacePCrv(const VekPCurve* oldCurve, const VekPCurve* newCurve,
                                        const VekCrvLimits& limits, int side) {
  return SetPCrv(FindSlot(oldCurve), newCurve, limits, side);
}

// --- Solutions

void VekCircleTriRelations::ResetSol() {
  // places_ hands back indexes into solutions_, so one cannot be cleared without the other.
  solutions_.clear(), places_ = {};
  current_ = -1;
}

bool VekCircleTriRelations::Next() { return VekGoOn(current_, GetNumberOfSolutions()); }

const VekCircleTriRelations::Solution* VekCircleTriRelations::GetCurrent() const {
  return current_ >= 0 && current_ < GetNumberOfSolutions() ? &solutions_[static_cast<size_t>(current_)] : nullptr;
}

void VekCircleTriRelations::AddCenterRadius(const VekMathPoint2D& centre, double radius, const double* crvParams,
                                            const int* sides, const double* circleParams) {
  const VekSurParam at = surface_->CreateParam(centre[0], centre[1]);
  const double resolution = GetFactory()->GetResolution();
  const VekMathPoint place = surface_->EvalPoint(at);
  bool isKnown = false;
  // Distances are measured on the surface, not in its parameters. places_ also holds three-point
  // solutions, so kind, radius and centre are checked for each candidate.
  places_.VisitNear(place, resolution, [&](size_t i) {
    const Solution& other = solutions_[i];
    isKnown = isKnown || (other.IsCenterRadius() && std::fabs(other.GetRadius() - radius) < resolution &&
                          surface_->EvalPoint(*other.GetCenter()).DistanceTo(place) < resolution);
  });
  if (isKnown) return;
  solutions_.emplace_back(at, radius, crvParams, sides, circleParams);
  places_.Add(place);
}

void VekCircleTriRelations::AddSurParam(const VekMathPoint2D* points, const double* crvParams, const int* sides) {
  VekSurParam at[3], its[3];
  for (int i = 0; i < 3; ++i) at[i] = surface_->CreateParam(points[i][0], points[i][1]);
  const double resolution = GetFactory()->GetResolution();
  const VekMathPoint place = surface_->EvalPoint(at[0]);
  bool isKnown = false;
  places_.VisitNear(place, resolution, [&](size_t k) {
    // Points are compared in order, first with first, so the same circle with its points listed in
    // another order is kept as a further solution. Only the first point is stored in places_.
    bool isSame = !isKnown && !solutions_[k].IsCenterRadius();
    solutions_[k].GetThreePoints(its[0], its[1], its[2]);
    for (int i = 0; isSame && i < 3; ++i)
      isSame = surface_->EvalPoint(its[i]).DistanceTo(surface_->EvalPoint(at[i])) < resolution;
    isKnown = isKnown || isSame;
  });
  if (isKnown) return;
  solutions_.emplace_back(at[0], at[1], at[2], crvParams, sides);
  places_.Add(place);
}

// oParams receives the three contacts as parameters on the new circle, but stays untouched if a
// solution by centre and radius carries no contact angles.
VekPCircle* VekCircleTriRelations::CreatePCircleSolution(VekCrvParam* oParams) const {
  VekGeoFactory* const factory = GetFactory();
  if (VekReportIf(!factory || !surface_)) return nullptr;
  const Solution* const solution = GetCurrent();
  if (!solution) return nullptr;
  auto* const surface = const_cast<VekSurface*>(surface_.Get());
  double angles[3];
  VekPCircle* circle;
  if (solution->IsCenterRadius()) {
    const VekSurParam& centre = *solution->GetCenter();
    if (!solution->GetCircleParams(angles)) return factory->CreatePCircle(solution->GetRadius(), centre, surface);
    circle = factory->CreatePCircle(solution->GetRadius(), centre, angles[0], angles[0] + Vek2PI, surface);
    if (!circle || !oParams) return circle;
  } else {
    VekSurParam points[3], centre;
    solution->GetThreePoints(points[0], points[1], points[2]);
    circle = factory->CreatePCircle(points[0], points[1], points[2], surface);
    if (!circle || !oParams) return circle;
    circle->GetCenter(centre);
    for (int i = 0; i < 3; ++i)
      angles[i] = std::atan2(points[i].GetParamV() - centre.GetParamV(), points[i].GetParamU() - centre.GetParamU());
  }
  const VekTolerance& tolerance = VekToleranceOf(factory);
  const double radius = circle->GetRadius(), low = circle->GetLimits().GetLowParam(),
               high = circle->GetLimits().GetHighParam();
  double least = high, greatest = low;
  for (int i = 0; i < 3; ++i) {
    // Parameters are arc lengths: an angle of 1.5 at radius 2 becomes 3, and is then taken
    // relative to the turn that starts at low.
    double value = VekOzmComputeAngleScaleSafe(tolerance, angles[i] * radius, low, Vek2PI * radius);
    // An arc through three contacts is no whole turn, so a value a turn after its start is the start.
    if (value > high + tolerance.Epsg()) value = value - high < low + Vek2PI * radius - value ? high : low;
    oParams[i] = circle->CreateParam(value);
    least = std::min(least, value), greatest = std::max(greatest, value);
  }
  // Contacts that span half the circumference mark the solution: at radius 2, contacts at 0, 3 and
  // 6.283 span pi times 2. The mark is set here, so a circle has to be created with oParams before
  // IsHalfCircle is asked.
  if (std::fabs(greatest - least - VekPI * radius) < factory->GetResolution())
    solutions_[static_cast<size_t>(current_)].SetHalfCircle();
  return circle;
}

bool VekCircleTriRelations::GetCrvParam(int slot, VekCrvParam* oParam) const {
  double params[3];
  if (!GetCurrent() || !GetCurrent()->GetCrvParams(params)) return false;
  // GetTangentCurve also turns away slots outside 0 to 2, which keeps the index into params within
  // bounds.
  const VekRelationCircleTangentCurve* const relation = GetTangentCurve(slot);
  if (!relation || !oParam) return false;
  *oParam = relation->GetPCurve()->CreateParam(params[slot]);
  return true;
}

bool VekCircleTriRelations::GetCrvParam(const VekPCurve* curve, VekCrvParam* oParam) const {
  const int slot = FindSlot(curve);
  return slot >= 0 && GetCrvParam(slot, oParam);
}

int VekCircleTriRelations::GetSide(int slot) const {
  int sides[3];
  if (slot < 0 || slot > 2 || !GetCurrent() || !GetCurrent()->GetSides(sides)) return 0;
  const VekRelationCircle* const relation = slots_[slot].relation.get();
  if (!relation) VekOzmnull();
  // Point and radius relations have no side to report, so they answer 0, as a missing solution or
  // an unknown curve does.
  const bool hasTangent = relation && (relation->IsAKindOf("VekRelationCircleTangentCurve") ||
                                       relation->IsAKindOf("VekRelationCircleByTangent"));
  return hasTangent ? sides[slot] : 0;
}

int VekCircleTriRelations::GetSide(const VekPCurve* curve) const { return GetSide(FindSlot(curve)); }

bool VekCircleTriRelations::IsHalfCircle() const { return GetCurrent() && GetCurrent()->IsHalfCircle(); }
