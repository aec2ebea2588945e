/*
 * Builds the surface that stands on a p-curve along the normals of the curve's support, from the
 * curve to a signed offset, and relates places on the curve to places on that border. The
 * constructor checks its input and picks a plane, a cylinder or a general directional surface.
 * SetGeneralCase can overrule the choice before Run, which reuses a candidate or creates border_.
 * Queries about the border need Run first. Planes and cylinders are answered by inverting points,
 * while the general surface comes with mapping_, a table from curve parameter to border U.
 */
#include "VekBorderForPocketOffsetCx2.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>

#include "VekBisect.h"
#include "VekCylinder.h"
#include "VekDebugTrace.h"
#include "VekDirectionalSurface.h"
#include "VekFactoryTools.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathCircle.h"
#include "VekMathPlane.h"
#include "VekOffsetSurface.h"
#include "VekOzmOutput.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekToleranceOf.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekRaiseIntern.h"

VEK_CLASS_RECORD(VekBorderForPocketOffset, VekOzmVirtual)
VEK_CLASS_RECORD(VekBorderForPocketOffsetCx2, VekBorderForPocketOffset)

VekBorderForPocketOffsetCx2::VekBorderForPocketOffsetCx2(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration, VekPCurve* curve,
                                                         const VekCrvLimits* limits, double angle, double offset)
    : factory_(factory),
      configuration_(configuration),
      curve_(curve),
      limits_(limits ? *limits : curve->GetLimits()),
      tolerance_(VekToleranceOf(factory)),
      offsets_{std::min(offset, 0.), std::max(offset, 0.)} {
  // By now offsets_ holds the range in rising order with 0 as one end: an offset of -3 gives -3
  // and 0, one of 3 gives 0 and 3. A zero offset would leave a border without height, so it is
  // refused.
  if (offset == 0 || !std::isfinite(offset)) VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation);
  // The negated comparison refuses a NaN angle too.
  if (!(std::fabs(angle) <= tolerance_.AngleEpsilon()))
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation,
                   "VekBorderForPocketOffset temporary restriction. Angle different from 0");
  kind_ = Classify();
}

// The normal is that of the curve's own surface, not of the border; the border is spanned along
// it.
VekBorderForPocketOffsetCx2::Frame VekBorderForPocketOffsetCx2::EvalFrame(const VekCrvParam& onCurve) const {
  Frame frame;
  const VekSurParam at = curve_->GetSurParam(onCurve);
  curve_->Eval(onCurve, VekCrvEvalCommand::EvalUpToFirstDerivative, &frame.point, &frame.tangent);
  frame.tangent.Normalize();
  curve_->GetSurface()->EvalNormal(at, frame.normal);
  return frame;
}

VekBorderForPocketOffsetCx2::Kind VekBorderForPocketOffsetCx2::Classify() const {
  const VekSurface* support = curve_->GetSurface();
  // Peels nested offset surfaces, since the kind underneath decides the case. The normals are
  // still read from the curve's own surface.
  while (support->IsATypeOf(VekOffsetSurface::kType))
    support = static_cast<const VekOffsetSurface*>(support)->GetReferenceSurface();
  const auto* const line = curve_->IsATypeOf(VekPLine::kType) ? static_cast<const VekPLine*>(curve_) : nullptr;
  if (support->IsATypeOf(VekPlane::kType)) {
    // All normals along a line in a plane are parallel, so this case needs no sampling.
    if (line) return kPlane;
    // Where one parameter of the plane is stretched the circle is an ellipse.
    const std::unique_ptr<VekMathCurve> form(curve_->IsATypeOf(VekPCircle::kType) ? curve_->CreateMathCurve()
                                                                                  : nullptr);
    return dynamic_cast<const VekMathCircle*>(form.get()) ? kCylinder : kGeneral;
  }
  if (!line || line->GetIsoParameter() == 0) return kGeneral;
  const bool isCylinder = support->IsATypeOf(VekCylinderType);
  const bool isRuled = line->GetIsoParameter() == VekIsoU &&
                       (support->IsATypeOf(VekTabulatedCylinderType) || support->IsATypeOf(VekConeType) ||
                        support->IsATypeOf(VekFilletSurfaceType) || support->IsATypeOf(VekChamferSurfaceType) ||
                        support->IsATypeOf(VekDraftSurfaceType));
  // On a cylinder the iso-lines of both directions qualify, on the ruled kinds only those of
  // VekIsoU. Either way IsPlanar has to confirm it.
  return (isCylinder || isRuled) && IsPlanar() ? kPlane : kGeneral;
}

// Along the section of a blend the normals may turn about the curve: then no plane holds them.
bool VekBorderForPocketOffsetCx2::IsPlanar() const {
  constexpr int kSteps = 8;
  const Frame first = EvalFrame(limits_.GetLow());
  // Normal and tangent at the start span the plane, and this is its normal. Eight further places
  // must lie in it within Epsg, and their normals may not lean out of it, so that the plane holds
  // the offset points as well as the curve.
  VekMathVector across = first.normal ^ first.tangent;
  across.Normalize();
  for (int i = 1; i <= kSteps; ++i) {
    VekCrvParam at;
    at.SetParam(i / double{kSteps}, limits_);
    const Frame frame = EvalFrame(at);
    if (std::fabs((frame.point - first.point) * across) > tolerance_.Epsg() ||
        std::fabs(frame.normal * across) > tolerance_.AngleEpsilon())
      return false;
  }
  return true;
}

void VekBorderForPocketOffsetCx2::SetGeneralCase(int mode) {
  // Mode 1 gives up the plane only, mode 2 the cylinder as well; other values change nothing. Run
  // reads the kind, so a later call has no effect on a border already made.
  if (mode == 2 || (mode == 1 && kind_ == kPlane)) kind_ = kGeneral;
}

int VekBorderForPocketOffsetCx2::Run() {
  // Cleared first, so that a repeated Run that fails leaves no earlier border or table to the
  // queries.
  border_ = nullptr;
  mapping_.reset();
  if (kind_ == kPlane) MakePlane();
  if (kind_ == kCylinder) MakeCylinder();
  if (kind_ != kGeneral) return border_ != nullptr;
  mapping_.emplace(2);
  border_ = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateDirectionalSurface(
      curve_, limits_, 0, tolerance_.Scale(), *mapping_);
  if (VekReportIf(!border_)) return 0;
  double u0, v0, u1, v1;
  border_->GetLimits().GetExtremities(u0, v0, u1, v1);
  // V measures the way from the curve, which lies at 0. The offsets therefore become the V range,
  // while U stays as built.
  border_->SetLimits(VekSurLimits(u0, offsets_[0], u1, offsets_[1], border_->GetParamReference()));
  return 1;
}

void VekBorderForPocketOffsetCx2::MakePlane() {
  const Frame frame = EvalFrame(limits_.GetLow());
  VekMathVector across = frame.normal ^ frame.tangent;
  across.Normalize();
  for (VekSurface* const candidate : candidates_) {
    if (!VekIsGiven(candidate) || !candidate->IsATypeOf(VekPlane::kType)) continue;
    VekMathPoint origin;
    VekMathVector first, second;
    static_cast<const VekPlane*>(candidate)->GetAxis(origin, first, second);
    VekMathVector normal = first ^ second;
    normal.Normalize();
    // A given plane fits if it holds the start point and its normal is parallel to `across`, in
    // either sense. For unit vectors the squared cross product is the squared sine of the angle
    // between them, hence the squared tolerance.
    if (std::fabs((frame.point - origin) * normal) >= tolerance_.Epsg() ||
        (normal ^ across).SquareNorm() >= tolerance_.SquareAngleEpsilon())
      continue;
    border_ = candidate;
    return;
  }
  // A new plane takes the support's normal as its first direction and the curve's tangent as its
  // second.
  border_ = factory_->CreatePlane(VekMathPlane(frame.point, frame.normal, frame.tangent));
}

// Widens the cylinder's angles until it holds an arc that starts at a point of it and turns by an angle about its axis.
// False, and nothing changes, when its definition has no room for that.
static bool HoldArc(VekCylinder& cylinder, const VekMathPoint& start, double turn, double epsg) {
  const VekMathAxis axis = cylinder.GetAxis();
  const VekMathVector from = start - axis.GetOrigin();
  const VekSurNaturalMap& map = cylinder.GetMap(1);
  double angle = std::atan2(from * axis.GetSecondDirection(), from * axis.GetFirstDirection());
  double u[2] = {map.ToParameter(angle), map.ToParameter(angle + turn)}, low[2], high[2], widest[2], unused;
  // A negative turn gives falling parameters, and the limits below need them rising.
  if (u[0] > u[1]) std::swap(u[0], u[1]);
  cylinder.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  cylinder.GetMaxLimits().GetExtremities(widest[0], unused, widest[1], unused);
  const double period = cylinder.GetPeriodU();
  // Moves the arc by whole periods to the first place not below the widest lower limit. Leaving
  // epsg aside, with limits 0 to 2π and an arc from -π/2 to 0 the quotient 0.25 rounds up to 1,
  // and the arc becomes 3π/2 to 2π, which fits.
  const double shift = period * std::ceil((widest[0] - epsg - u[0]) / period);
  if (u[1] + shift > widest[1] + epsg) return false;
  cylinder.SetLimits(VekSurLimits(std::min(low[0], u[0] + shift), low[1], std::max(high[0], u[1] + shift), high[1],
                                  cylinder.GetParamReference()));
  return true;
}

void VekBorderForPocketOffsetCx2::MakeCylinder() {
  const std::unique_ptr<VekMathCurve> form(curve_->CreateMathCurve());
  // The cast needs no test: Classify picks kCylinder only after this same form proved to be a
  // circle, and nothing else sets that kind.
  const auto& circle = static_cast<const VekMathCircle&>(*form);
  VekMathVector first, second;
  circle.GetDirections(first, second);
  const VekMathVector normal = EvalFrame(limits_.GetLow()).normal;
  double angles[2] = {circle.ConvertParamToAngle(limits_.GetLowParam()),
                      circle.ConvertParamToAngle(limits_.GetHighParam())};
  if ((first ^ second) * normal < 0) {  // the circle runs clockwise
    // Negating the second direction and the angles together keeps every point in place, while the
    // axes now turn about the support's normal. Angles 0.5 and 2 become -0.5 and -2, so `turn` is
    // -1.5 and a new cylinder spans -2 to -0.5.
    second = -1 * second;
    for (double& angle : angles) angle = -angle;
  }
  const double turn = angles[1] - angles[0], radius = circle.GetRadius();
  for (VekSurface* const candidate : candidates_) {
    if (!VekIsGiven(candidate) || !candidate->IsATypeOf(VekCylinderType)) continue;
    auto* const cylinder = static_cast<VekCylinder*>(candidate);
    const VekMathAxis axis = cylinder->GetAxis();
    const VekMathVector along = axis.GetThirdDirection();
    // The axis of a candidate may run against the support's normal; the same arc then turns the
    // other way about it.
    const double sense = (axis.GetFirstDirection() ^ axis.GetSecondDirection()) * normal < 0 ? -1 : 1;
    // HoldArc has to stay the last test, because it changes the candidate's limits and may do so
    // only for a cylinder that is going to be used.
    if (std::fabs(cylinder->GetRadius() - radius) >= tolerance_.Epsg() ||
        axis.GetOrigin().SquareDistanceTo(circle.GetCenter()) >= tolerance_.SquareEpsg() ||
        (along ^ normal).SquareNorm() >= tolerance_.SquareAngleEpsilon() ||
        !HoldArc(*cylinder, curve_->EvalPoint(limits_.GetLow()), sense * turn, tolerance_.Epsg()))
      continue;
    border_ = cylinder;
    return;
  }
  border_ = factory_->CreateCylinder(VekMathAxis(circle.GetCenter(), first, second, normal), radius, offsets_[0],
                                     offsets_[1], std::min(angles[0], angles[1]), std::max(angles[0], angles[1]));
}

// --- Between curve and border

VekMathSetOfPointsND* VekBorderForPocketOffsetCx2::GetParamMapping() {
  // The caller owns the copy. Null means that the border has no table and its places are found by
  // inversion.
  return mapping_ ? new VekMathSetOfPointsND(*mapping_) : nullptr;
}

VekPCurve* VekBorderForPocketOffsetCx2::GetPCurve(VekCrvLimits* orNull) {
  if (orNull) *orNull = limits_;
  return curve_;
}

// The place of a point that lies beside a place of the curve. A closed border has two on its seam: takes the one on the
// curve's side.
int VekBorderForPocketOffsetCx2::Invert(const VekMathPoint& point, const VekCrvParam& onCurve,
                                        VekSurParam& onBorder) const {
  const VekSurLimits whole = border_->GetMaxLimits();
  const int count = border_->InvertPoint(point, whole, onBorder);
  if (count < 2) return count;
  // From here on the point lies on the seam. The places of the curve's middle and quarter tell on
  // which side of the seam the curve arrives.
  VekCrvParam half;
  half.SetParam(0.5, limits_);
  VekSurParam middle, corners[2];
  if (!border_->InvertPoint(curve_->EvalPoint(half), whole, middle)) return 0;
  whole.GetExtremities(corners[0], corners[1]);
  const auto invertIn = [&](const VekSurParam& corner) {
    const double u = corner.GetParamU();
    // This part reaches from one side of the seam to the middle of the curve, which leaves the
    // other side out and the inversion with one answer.
    const VekSurLimits part(std::min(u, middle.GetParamU()), corners[0].GetParamV(), std::max(u, middle.GetParamU()),
                            corners[1].GetParamV(), border_->GetParamReference());
    return border_->InvertPoint(point, part, onBorder) != 0;
  };
  // The curve may run against the border's angle.
  VekCrvParam quarter;
  quarter.SetParam(0.25, limits_);
  VekSurParam before;
  if (!border_->InvertPoint(curve_->EvalPoint(quarter), whole, before)) return 0;
  const bool isSameSense = before.GetParamU() < middle.GetParamU();
  const bool isLate = std::fabs(limits_.GetHigh() - onCurve) <= std::fabs(onCurve - limits_.GetLow());
  // For a full circle whose U rises from 0 to 2π the quarter comes before the middle. The late
  // half of the curve then takes the high corner, so its end is sought between π and 2π and gets
  // 2π, while its start gets 0. A falling U swaps the corners.
  return invertIn(corners[isLate == isSameSense]);
}

int VekBorderForPocketOffsetCx2::GetSurParamFromCrvParam(const VekCrvParam& onCurve, VekSurParam& onBorder) {
  if (VekReportMissing(factory_, border_)) return 0;
  return mapping_ ? InvertByMapping(onCurve, onBorder) : Invert(curve_->EvalPoint(onCurve), onCurve, onBorder);
}

int VekBorderForPocketOffsetCx2::InvertByMapping(const VekCrvParam& onCurve, VekSurParam& onBorder) const {
  const VekMathPoint point = curve_->EvalPoint(onCurve);
  const double resolution = tolerance_.Resolution(), epsg = tolerance_.Epsg();
  const int last = mapping_->GetNumberOfPoints() - 1;
  const double low = (*mapping_)[0][0], high = (*mapping_)[last][0];
  // Beyond the table there is nothing to interpolate, so the point is looked up on the border
  // itself, within the border's limits.
  if (onCurve.GetParam() < low - epsg || onCurve.GetParam() > high + epsg) {
    const std::unique_ptr<VekInclusionPtSur> inclusion(
        VekCreateInclusion(factory_, configuration_.Get(), point, border_, resolution, 1, VekSkillUnrun));
    inclusion->SetLimits(border_->GetLimits());
    inclusion->Run();
    inclusion->BeginningPoint();
    if (!inclusion->NextPoint()) return 0;
    onBorder = inclusion->GetSurParam();
    return 1;
  }
  // A parameter up to Epsg outside is pulled onto the end of the table, which keeps the ratio
  // below between 0 and 1.
  const double t = std::clamp(onCurve.GetParam(), low, high);
  int i = 1;
  while (i < last && t > (*mapping_)[i][0]) ++i;
  const double *a = (*mapping_)[i - 1], *b = (*mapping_)[i];
  // Between the rows (0, 0) and (2, 10) the parameter 0.5 has the ratio 0.25 and gets U 2.5. V is
  // 0 because the curve itself is meant.
  onBorder = border_->CreateParam(std::lerp(a[1], b[1], (t - a[0]) / (b[0] - a[0])), 0);
  // Interpolation counts only if it meets the point within the resolution. Otherwise the nearest
  // place on the border supplies U.
  if (border_->EvalPoint(onBorder).DistanceTo(point) <= resolution) return 1;

  // One counter serves all objects, hence atomic. It feeds the trace and has no influence on the
  // result.
  static std::atomic<int> failures{0};
  VekGetDebugTrace() << "Compteur = " << ++failures << " (CPU VekBorderForPocketOffsetCx2::GetSurParamFromCrvParam)\n";
  const std::unique_ptr<VekDistanceMinPtSur> nearest(
      VekCreateDistanceMin(factory_, configuration_.Get(), point, border_, 0, VekSkillUnrun));
  nearest->SetLimits(border_->GetLimits());
  nearest->Run();
  nearest->BeginningPoint();
  if (!nearest->NextPoint()) return 0;
  // V of the nearest place is dropped so that the answer stays on the curve's line at V 0.
  onBorder = border_->CreateParam(nearest->GetSurParam().GetParamU(), 0);
  return 1;
}

VekPLine* VekBorderForPocketOffsetCx2::CreateTransversePLine(const VekCrvParam& onCurve) {
  if (VekReportMissing(factory_, border_)) return nullptr;
  VekSurParam ends[2];
  if (mapping_) {
    VekSurParam at;
    if (!InvertByMapping(onCurve, at)) return nullptr;
    // On the general border a line of constant U runs along the normal, so one lookup serves both
    // ends.
    for (int i = 0; i < 2; ++i) ends[i] = border_->CreateParam(at.GetParamU(), offsets_[i]);
  } else {
    const Frame frame = EvalFrame(onCurve);
    // The offset points are built in space and then inverted. One of the offsets is 0, so that end
    // is the curve's own point.
    for (int i = 0; i < 2; ++i)
      if (!Invert(frame.point + frame.normal * offsets_[i], onCurve, ends[i])) return nullptr;
  }
  return factory_->CreatePLine(ends[0], ends[1], border_);
}

void VekBorderForPocketOffsetCx2::GetCurveLimitsOnBorder(VekSurLimits& limits) {
  limits.SetEmpty();
  if (VekReportMissing(border_)) return;
  if (mapping_) {
    double u0, v0, u1, v1;
    const double epsg = tolerance_.Epsg();
    border_->GetLimits().GetExtremities(u0, v0, u1, v1);
    // The curve is the line V 0, whose box would have no height; Epsg to either side gives it one.
    limits = VekSurLimits(u0, -epsg, u1, epsg, border_->GetParamReference());
    return;
  }
  VekSurParam ends[2];
  if (!GetSurParamFromCrvParam(limits_.GetLow(), ends[0]) || !GetSurParamFromCrvParam(limits_.GetHigh(), ends[1]))
    return;
  limits = VekSurLimits(ends[0], ends[1], 1);
  if (kind_ == kPlane) HoldTurns(limits);
}

// On a plane, the section of a round support reaches beyond its ends where it turns back.
void VekBorderForPocketOffsetCx2::HoldTurns(VekSurLimits& limits) {
  constexpr int kSteps = 8;  // no section turns back twice within an eighth of it
  VekMathPoint origin;
  VekMathVector directions[2];
  static_cast<const VekPlane*>(border_)->GetAxis(origin, directions[0], directions[1]);
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  const auto place = [&](double ratio) {
    VekCrvParam at;
    at.SetParam(ratio, limits_);
    return at;
  };
  for (const VekMathVector& direction : directions) {
    const auto climbs = [&](double ratio) { return curve_->EvalFirstDeriv(place(ratio)) * direction > 0; };
    // Extremes between the ends lie where the derivative along a plane direction changes sign. For
    // a half circle of radius 1 from (1, 0) to (-1, 0) the ends give V only 0; the change halfway
    // adds the point (0, 1) and raises the upper V to 1.
    for (int i = 0; i < kSteps; ++i) {
      const double from = i / double{kSteps}, to = (i + 1) / double{kSteps};
      const bool climbsFirst = climbs(from);
      if (climbs(to) == climbsFirst) continue;
      const double top = VekBisect(from, to, [&](double ratio) { return climbs(ratio) == climbsFirst; }).inside;
      VekSurParam turn;
      if (!GetSurParamFromCrvParam(place(top), turn)) continue;
      const double uv[2] = {turn.GetParamU(), turn.GetParamV()};
      for (int d = 0; d < 2; ++d) low[d] = std::min(low[d], uv[d]), high[d] = std::max(high[d], uv[d]);
    }
  }
  limits = VekSurLimits(low[0], low[1], high[0], high[1], border_->GetParamReference());
}

int VekBorderForPocketOffsetCx2::GetOrientation() {
  VekSurParam at;
  VekMathVector normal;
  if (VekReportMissing(border_) || !GetSurParamFromCrvParam(limits_.GetLow(), at)) return 0;
  border_->EvalNormal(at, normal);
  const Frame frame = EvalFrame(limits_.GetLow());
  // Positive when the border's normal points to the side of tangent ^ support normal at the
  // curve's start, negative when it points against it. The 0 returned for a near-zero value is
  // also what a missing border or a failed lookup gives.
  const double determinant = (frame.tangent ^ frame.normal) * normal;
  return std::fabs(determinant) <= tolerance_.AngleEpsilon() ? 0 : determinant > 0 ? 1 : -1;
}

// --- Makers

VekBorderForPocketOffset* VekCreateBorderForPocketOffset(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekPCurve* curve, const VekCrvLimits* limits,
                                                         double angle, double offset, VekSkillValue skill) {
  // Tested before construction, because the constructor reads the curve at once.
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator(
      new VekBorderForPocketOffsetCx2(factory, configuration, const_cast<VekPCurve*>(curve), limits, angle, offset),
      skill);
}

VekBorderForPocketOffset* CreateBorderForPocketOffset(VekGeoFactory* factory, const VekPCurve* curve,
                                                      const VekCrvLimits* limits, double angle, double offset,
                                                      VekSkillValue skill) {
  return VekCreateBorderForPocketOffset(factory, nullptr, curve, limits, angle, offset, skill);
}
