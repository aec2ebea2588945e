/*
 * Builds the surface that rulings sweep from a profile curve between two signed heights, and
 * locates parameters, points and end curves on it. Changes of limits, heights or untwisting go
 * into the creation data and drop the cached analysis, which Analyse rebuilds on demand.
 * EvalSection supplies point, tangent and ruling at one parameter; the creation methods derive a
 * plane, cone or cylinder from it, or else a generic ruled surface, and Wrap makes the draft
 * surface on that support. On the way they fill mapping_, from which GetSurfaceParam later reads,
 * so a surface has to be created before places on it are asked for.
 */
#include "VekDraftSurfaceComputerCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCone.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekDraftSurface.h"
#include "VekFactoryTools.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathAxis.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRaiseIntern.h"

VekDraftSurfaceComputerCx2::VekDraftSurfaceComputerCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       int side, const VekSimpleDraftSurfaceCreationData& draft)
    : factory_(factory),
      configuration_(configuration),
      orientation_(side),
      tool_(new VekDraftSurfaceTool(draft)),
      analysis_(new VekDraftCrvCx2(factory, configuration, draft)) {
  const VekTolerance& tolerance = factory->GetToleranceObject();
  gap_ = tolerance.Resolution(), angle_ = tolerance.AngularTolerance();
  heightLimits_[0] = -tolerance.ModelSize(), heightLimits_[1] = tolerance.ModelSize();
  // ends_ follows the orientation, not the parameter: with a side that isn't positive, ends_[0]
  // sits at the high limit and ends_[1] at the low one.
  ends_[0].at = side > 0 ? draft.limits.GetLow() : draft.limits.GetHigh();
  ends_[1].at = side > 0 ? draft.limits.GetHigh() : draft.limits.GetLow();
}

// Neighbours point at each other, end 0 of one at end 1 of the other. The link back is cleared
// here, or the survivor would keep a pointer to a destroyed object.
VekDraftSurfaceComputerCx2::~VekDraftSurfaceComputerCx2() {
  for (const int side : {0, 1})
    if (ends_[side].neighbour) ends_[side].neighbour->ends_[1 - side].neighbour = nullptr;
}

// --- Limits and heights

VekDraftCrvCx2& VekDraftSurfaceComputerCx2::Analyse() {
  // The result is kept until a setter clears isAnalysed_. A new run replaces the analysis object,
  // so a reference from an earlier call doesn't survive it.
  if (isAnalysed_) return *analysis_;
  analysis_.reset(new VekDraftCrvCx2(factory_, configuration_.Get(), Data()));
  analysis_->SetOnlyDraftableTest(0);
  analysis_->SetCriticalPointOption(0, nullptr);
  if (untwists_) analysis_->SetSplitAroundTwistZone();
  analysis_->Run();
  isAnalysed_ = true;
  return *analysis_;
}

void VekDraftSurfaceComputerCx2::SetUntwistByNupletSplitting() { untwists_ = true, isAnalysed_ = false; }

void VekDraftSurfaceComputerCx2::SetHeights(double height1, double height2) {
  Data().height1 = height1, Data().height2 = height2, isAnalysed_ = false;
}

// Works on the analysis object at hand without running it. That object may have been built with
// other heights, so the current ones are handed over first. SetHeights then stores the result and
// makes the next Analyse start afresh.
void VekDraftSurfaceComputerCx2::UpdateHeightsWithAngle() {
  analysis_->SetLengths(Data().height1, Data().height2);
  analysis_->UpdateHeightsWithAngle();
  double heights[2];
  analysis_->GetLengths(heights[0], heights[1]);
  SetHeights(heights[0], heights[1]);
}

void VekDraftSurfaceComputerCx2::SetLimits(const VekCrvLimits& limits) {
  // Has to be tested before the limits are overwritten in the next line.
  const bool isWider = !Data().limits.IsContaining(limits);
  Data().limits = limits, isAnalysed_ = false;
  // An end that is joined to a neighbour keeps its place; only free ends move with the limits.
  for (const int side : {0, 1})
    if (!ends_[side].neighbour) ends_[side].at = IsHighEnd(side) ? limits.GetHigh() : limits.GetLow();
  // Within a narrower range the heights stay as they are. A wider one may allow less, so they are
  // cut to the maximum, never extended: heights -10 and 20 with maxima -6 and 35 become -6 and 20.
  if (!isWider) return;
  double most[2];
  GetMaxLength(most[0], most[1]);
  SetHeights(std::max(Data().height1, most[0]), std::min(Data().height2, most[1]));
}

// Replaces the earlier parameters. The list counts from 1, and a null list just leaves none.
void VekDraftSurfaceComputerCx2::SetCriticalParameters(const VekListPtrVekCrvParam* params) {
  Data().criticalParams.RemoveAll();
  for (int i = 1; params && i <= params->Size(); ++i) Data().criticalParams.Append((*params)[i]->GetParam());
}

std::optional<VekDraftSurfaceComputerCx2::Section> VekDraftSurfaceComputerCx2::EvalSection(double t) const {
  const std::unique_ptr<const VekDraftRulings> rulings = VekDraftRulings::Create(Data());
  // Written as a negation so that a NaN is turned down as well as zero and negative room. Callers
  // have to handle the empty result.
  if (!(rulings->EvalRoom(t) > 0)) return std::nullopt;
  const VekRuling ruling = rulings->Expand(t);
  const auto take = [](const VekJet3<double, 2>& jet) {
    return VekMathVector(jet.x[0].c[0], jet.x[1].c[0], jet.x[2].c[0]);
  };
  // Index 0 of each jet is the value itself; the derivatives aren't needed here. The normal
  // depends on the order tangent, ruling, and changes its sign if they are swapped.
  Section section{take(ruling.point), rulings->EvalTangent(t), take(ruling.direction), {}};
  section.normal = section.tangent ^ section.ruling;
  section.normal = section.normal / section.normal.Norm();
  return section;
}

void VekDraftSurfaceComputerCx2::EvalDraft(const VekCrvParam& param, VekMathPoint& point, VekMathVector& tangent,
                                           VekMathVector& ruling) {
  const std::optional<Section> section = EvalSection(param.GetParam());
  // The lines below read the section unchecked and so rely on the raise not returning.
  if (!section) VekRaiseIntern(VekGeoOpeInternError::ImpossibleParameter, "VekDraftSurfaceComputer::EvalDraft");
  point = VekMathPoint() + section->point, tangent = section->tangent, ruling = section->ruling;
}

// Along a ruling the border's speed across it changes linearly; the speed along it stays.
void VekDraftSurfaceComputerCx2::GetHeightAdjustment(double heights[2], VekSoftwareConfiguration* configuration) {
  const std::unique_ptr<const VekDraftRulings> rulings = VekDraftRulings::Create(Data());
  const double asked[] = {Data().height1, Data().height2}, resolution = factory_->GetResolution();
  const double whole = GetOzmLevel(configuration, "VekDraftSurfaceComputerCx2::GetHeightAdjustment()") >=
                               VekOzmVersionLevel_Draft_TwistInside_HeightAdjustement
                           ? 0.95
                           : 1;
  // Zero is also the answer when a section is missing at a limit. Both heights test the same two
  // parameters, so then neither gets a value. A height below the resolution stays zero, too.
  heights[0] = heights[1] = 0;
  for (const int k : {0, 1}) {
    if (std::fabs(asked[k]) < resolution) continue;
    double share = 1;
    for (const double t : {Data().limits.GetLowParam(), Data().limits.GetHighParam()}) {
      const std::optional<Section> section = EvalSection(t);
      if (!section) return;
      const VekDraftRulings::Fold fold = rulings->EvalFold(t);
      const double along = std::fabs(section->tangent * section->ruling), across = std::sqrt(fold.square);
      // `least` is the speed across the ruling at which the border makes only 7 degrees with it.
      // `atEnd` is the speed across at the full height asked for.
      const double least = along * std::tan(7 * VekPI / 180), atEnd = across + asked[k] * fold.turn / across;
      // The share of the height at which the speed has dropped to `least`. With across 1, least
      // 0.2 and atEnd -1 it is 0.8 / 2 = 0.4, so a height of 50 becomes 20. If the speed starts
      // below `least` and falls further, the share is 0. The smaller share of both limits counts.
      if (atEnd < least) share = std::min(share, std::max(0., (across - least) / (across - atEnd)));
    }
    // The reduction to 0.95 applies only to a height that the angle hasn't already cut.
    heights[k] = (share < 1 ? share : whole) * asked[k];
  }
}

// --- Surfaces

VekSurface* VekDraftSurfaceComputerCx2::CreateRuled() {
  VekMathSetOfPointsND params(1), points(6), first(6), second(6);
  tool_->GetResultData(params, points, first, second);
  VekGenericRuledSurface* const surface =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_->GetImplicitFactory())
          ->CreateGenericRuledSurface(params, points, first, second, 0, 3);
  if (surface) surface->SetHeights(Data().height1, Data().height2);
  return surface;
}

// The surface ends before the apex.
VekSurface* VekDraftSurfaceComputerCx2::CreateRound(const VekCrvLimits& over) {
  const std::unique_ptr<const VekMathCurve> shape(Data().neutral->CreateMathCurve());
  const auto* const circle = dynamic_cast<const VekMathCircle*>(shape.get());
  const std::optional<Section> section = EvalSection(over.GetLowParam());
  // Needs a circular profile and a shape of 2, the cone, or 3, the cylinder. Anything else gives
  // null, which Wrap passes on.
  if (!circle || !section || GetShape() < 2) return VekOzmnull(), nullptr;
  VekMathVector u, v;
  circle->GetDirections(u, v);
  const double radius = circle->GetRadius();
  // Unit vector from the centre of the circle to the profile, so that its product with the ruling
  // tells how fast the radius grows along the ruling.
  const VekMathVector arm = (section->point - (circle->GetCenter() - VekMathPoint())) / radius;
  // Generatrices rise along the axis and lead away from it.
  const double opens = section->ruling * arm;
  VekMathVector axis(Data().pulling);
  axis = axis / axis.Norm() * (section->ruling * axis > 0 ? 1. : -1.);
  double heights[] = {Data().height1, Data().height2};
  // Height at which the radius reaches zero. With radius 10 and opens -0.5 it is 20, and the upper
  // height is cut to just below that; with opens 0.5 it is -20, and the lower height is raised. A
  // cylinder has no apex, and 0 skips both cuts.
  const double apex = GetShape() == 2 ? -radius / opens : 0, aside = factory_->GetToleranceObject().Epsg();
  if (apex < 0) heights[0] = std::max(heights[0], apex + aside);
  if (apex > 0) heights[1] = std::min(heights[1], apex - aside);
  // With a radius that shrinks along the axis, the axis is turned round. Heights change sign and
  // places, so that the lower one stays first: -5 and 19 become -19 and 5.
  if (opens < 0) {
    std::swap(heights[0], heights[1]);
    axis = axis * -1., heights[0] = -heights[0], heights[1] = -heights[1];
  }
  double angles[] = {circle->ConvertParamToAngle(over.GetLowParam()), circle->ConvertParamToAngle(over.GetHighParam())};
  // The frame has to be right-handed about the final axis, so this comes after the axis may have
  // turned. Mirroring v negates the angles, and swapping them keeps the range ascending: 10 to 90
  // degrees becomes -90 to -10.
  const bool isTurned = (u ^ v) * axis < 0;
  if (isTurned) v = v * -1., angles[0] = -angles[0], angles[1] = -angles[1], std::swap(angles[0], angles[1]);
  const VekMathAxis frame(circle->GetCenter(), u, v, axis);
  VekGeoFactory* const maker = factory_->GetImplicitFactory();
  // The cone takes the angle between generatrix and radius, not the one at its axis: opens 0.5
  // gives 60 degrees. The square root relies on a ruling of unit length.
  VekSurface* const surface =
      GetShape() == 3
          ? static_cast<VekSurface*>(maker->CreateCylinder(frame, radius, heights[0], heights[1], angles[0], angles[1]))
          : maker->CreateCone(frame, radius, std::atan2(std::sqrt(1 - opens * opens), std::fabs(opens)), angles[0],
                              angles[1], heights[0], heights[1]);
  if (!surface) return VekOzmnull(), nullptr;
  // Each row pairs a profile parameter with u on the surface. The ends of u are read back from the
  // surface, since its parameter needn't be the angle. On a turned frame the low parameter belongs
  // to the high end of u.
  const double ends[] = {surface->GetLimits().GetLow().GetParamU(), surface->GetLimits().GetHigh().GetParamU()};
  const double rows[][2] = {{over.GetLowParam(), ends[isTurned]}, {over.GetHighParam(), ends[!isTurned]}};
  mapping_.Reset();
  for (const double* const row : rows) mapping_.AddPoint(row);
  return surface;
}

// Shape 0 gives the ruled surface, which shares the parameter of the profile and ignores `over`; 1
// gives a plane, and higher ones go to CreateRound. Each branch leaves exactly two rows in
// mapping_ when it succeeds.
VekSurface* VekDraftSurfaceComputerCx2::CreateSupport(const VekCrvLimits& over) {
  const double low = over.GetLowParam(), high = over.GetHighParam();
  if (GetShape() > 1) return CreateRound(over);
  if (GetShape() == 0) {
    const double rows[][2] = {{low, low}, {high, high}};
    mapping_.Reset();
    for (const double* const row : rows) mapping_.AddPoint(row);
    return CreateRuled();
  }
  const std::optional<Section> start = EvalSection(low);
  if (!start) return VekOzmnull(), nullptr;
  const double speed = start->tangent.Norm();
  // The origin is moved back to where parameter 0 would lie, so that u is the parameter times the
  // speed: parameter 2 at speed 3 lies at u = 6. One section is enough only because the profile is
  // taken as straight and evenly parametrized.
  const VekMathPlane plane(VekMathPoint() + (start->point - start->tangent * low), start->tangent, start->ruling);
  VekPlane* const surface = factory_->GetImplicitFactory()->CreatePlane(plane);
  const double along = start->ruling * plane.GetFirstDirection(), up = start->ruling * plane.GetSecondDirection();
  // Rulings that lean along the profile reach past its ends. With heights -4 and 10 and a lean of
  // 0.3, the limits widen by 1.2 at the low end and by 3 at the high end.
  const double leans[] = {Data().height1 * along, Data().height2 * along};
  surface->SetLimits(VekSurLimits(low * speed + std::min({leans[0], leans[1], 0.}), Data().height1 * up,
                                  high * speed + std::max({leans[0], leans[1], 0.}), Data().height2 * up,
                                  surface->GetParamReference()));
  const double rows[][2] = {{low, low * speed}, {high, high * speed}};
  mapping_.Reset();
  for (const double* const row : rows) mapping_.AddPoint(row);
  return surface;
}

// The mapping handed out is the member itself: the next creation overwrites it, and it ends with
// this object. The creation data is copied, so that support and tool don't get into the stored
// data.
VekSurface* VekDraftSurfaceComputerCx2::Wrap(VekSurface* support, VekMathSetOfPointsND*& mapping) {
  mapping = &mapping_;
  if (!support) return nullptr;
  VekSimpleDraftSurfaceCreationData draft = Data();
  draft.ruled = support, draft.tool = tool_.get();
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateDraftSurface(draft);
}

VekSurface* VekDraftSurfaceComputerCx2::CreateDraftSurface(VekMathSetOfPointsND*& mapping) {
  if (!coversProfile_ || GetShape() < 2) return Wrap(CreateSupport(Data().limits), mapping);
  // The support is built over the whole profile and then trimmed to the limits in u. mapping_ thus
  // keeps spanning the whole profile, though the surface covers only a part of it.
  VekSurface* const support = CreateRound(Data().neutral->GetMaxLimits());
  if (!support) return nullptr;
  VekSurParam ends[2];
  for (const int k : {0, 1}) GetSurfaceParam(k ? Data().limits.GetHigh() : Data().limits.GetLow(), ends[k], support);
  const VekSurLimits whole = support->GetLimits();
  // Min and max are needed because u may run against the parameter of the profile.
  support->SetLimits(VekSurLimits(std::min(ends[0].GetParamU(), ends[1].GetParamU()), whole.GetLow().GetParamV(),
                                  std::max(ends[0].GetParamU(), ends[1].GetParamU()), whole.GetHigh().GetParamV(),
                                  support->GetParamReference()));
  return Wrap(support, mapping);
}

// Takes its own range and leaves the stored limits alone.
VekSurface* VekDraftSurfaceComputerCx2::CreateCanonicDraftSurface(VekMathSetOfPointsND*& mapping, double from,
                                                                  double to) {
  return Wrap(CreateRound(VekCrvLimits(from, to, Data().neutral->GetParamReference())), mapping);
}

VekSurface* VekDraftSurfaceComputerCx2::CreateCanonicMappingDraftSurface(VekMathSetOfPointsND*& mapping) {
  return Wrap(CreateRound(Data().limits), mapping);
}

// --- Places on the surface

void VekDraftSurfaceComputerCx2::GetSurfaceParam(const VekCrvParam& param, VekSurParam& onSurface,
                                                 VekSurface* surface) {
  // In these cases `onSurface` keeps the value it came with.
  if (VekReportMissing(surface) || mapping_.GetNumberOfPoints() < 2) return;
  const double *const low = mapping_[0], *const high = mapping_[1];
  const double ratio = (param.GetParam() - low[0]) / (high[0] - low[0]);
  // Parameters outside the two rows are extrapolated: with rows (0, 0) and (2, 6), parameter 3
  // gives u = 9. v is set to 0, the height of the profile.
  onSurface = surface->CreateParam(std::lerp(low[1], high[1], ratio), 0);
}

void VekDraftSurfaceComputerCx2::ComputeLimitOverflow(const VekCrvParam& param, const VekMathPoint& point,
                                                      VekSurface* surface, VekMathSetOfPointsND*, double overflow[4],
                                                      double* box) {
  // Cleared first, so that a missing surface reports no overflow; `box` then stays untouched.
  std::fill(overflow, overflow + 4, 0.);
  if (VekReportMissing(surface)) return;
  VekSurParam at;
  GetSurfaceParam(param, at, surface);
  double uv[] = {at.GetParamU(), at.GetParamV()}, limits[4];
  surface->GetLimits().GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  for (int step = 0; step < 10; ++step) {  // to the foot of the point, also on what continues the surface
    VekMathVector du, dv;
    at = surface->CreateParam(uv[0], uv[1]);
    surface->EvalFirstDeriv(at, du, dv);
    const VekMathVector offset = point - surface->EvalPoint(at), normal = du ^ dv;
    // Where du nearly vanishes, as at the apex of a cone, the normal does too, and the division
    // below would fail. Only v can still move.
    if (du.Norm() * (limits[2] - limits[0]) <= factory_->GetResolution()) {  // the profile stands still
      uv[1] += offset * dv / dv.SquareNorm();
      continue;
    }
    // Splits the offset into its parts along du and dv; what is left along the normal doesn't
    // count. On a plane the first step already arrives, while curved surfaces need the repetition.
    uv[0] += (offset ^ dv) * normal / normal.SquareNorm(), uv[1] += (du ^ offset) * normal / normal.SquareNorm();
  }
  // `overflow` holds u and v below the low limits, then u and v above the high ones: with u limits
  // 0 and 10 and the foot at 12, overflow[2] is 2 and overflow[0] is 0. `box` is ordered
  // differently, low and high of u before those of v, and covers both the limits and the foot.
  for (const int k : {0, 1}) {
    overflow[k] = std::max(0., limits[k] - uv[k]), overflow[2 + k] = std::max(0., uv[k] - limits[2 + k]);
    if (box) box[2 * k] = std::min(limits[k], uv[k]), box[2 * k + 1] = std::max(limits[2 + k], uv[k]);
  }
}

VekCurve* VekDraftSurfaceComputerCx2::CreateSurfaceCurve(VekSurface* surface, VekCrvSide side) {
  // The type test is what makes the static cast below valid.
  if (VekReportMissing(surface) || !surface->IsATypeOf(VekDraftSurface::kType)) return nullptr;
  return static_cast<VekDraftSurface*>(surface)->CreateEndCurve(factory_, side);
}

VekCurve* VekDraftSurfaceComputerCx2::CreateEndLimitCurve(VekSurface* surface, int end) {
  if (VekReportMissing(surface)) return nullptr;
  const VekCrvParam last = end ? Data().limits.GetHigh() : Data().limits.GetLow();
  // Off the plane a ruling is a line of constant u, so the mapping and the limits in v are enough.
  if (!surface->GetBasicSurface()->IsATypeOf(VekPlane::kType)) {
    VekSurParam at;
    GetSurfaceParam(last, at, surface);
    const VekSurLimits limits = surface->GetLimits();
    return factory_->CreatePLine(surface->CreateParam(at.GetParamU(), limits.GetLow().GetParamV()),
                                 surface->CreateParam(at.GetParamU(), limits.GetHigh().GetParamV()), surface);
  }
  // `end` counts along the parameter, ends_ along the orientation. The comparison translates: on a
  // reversed side, end 1 finds ends_[0].
  const End& joint = ends_[IsHighEnd(1) == (end == 1)];
  const double t = (joint.neighbour ? joint.at : last).GetParam();
  const std::optional<Section> section = EvalSection(t);
  if (!section) return nullptr;
  const VekMathVector direction = joint.corner.value_or(section->ruling);
  // A corner direction leans differently from the ruling, so the heights are scaled to reach the
  // same level along the pulling direction. With products 0.9 for the ruling and 0.6 for the
  // corner, height 10 is measured as 15 along the corner. Without a corner the factor is 1.
  const double rise = section->ruling * VekMathVector(Data().pulling) / (direction * VekMathVector(Data().pulling));
  VekSurParam at[2];
  for (const int k : {0, 1})
    surface->InvertPoint(VekMathPoint() + section->point + direction * (rise * (k ? Data().height2 : Data().height1)),
                         at[k]);
  return factory_->CreatePLine(at[0], at[1], surface);
}
