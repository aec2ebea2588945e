/*
 * Finds how far a surface can be offset to either side before it folds, from the radius of its
 * sharpest bend on that side. The constructor peels nested offsets down to a base surface and adds
 * them up, and bends are measured on that base. RunOperator stores one threshold for each side;
 * CheckOffset and IsoparametricPatches read them and therefore need a run first. LocalMaxOffset,
 * MaximizeMaxOffset and RunWithGuidePCurve measure the bends themselves and leave the stored
 * thresholds alone. The last part writes, reads and compares records.
 */
#include "pelmora/extension/VekMaxOffset.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <numeric>

#include "VekBisect.h"
#include "VekCrvLimits.h"
#include "VekFactoryTools.h"
#include "VekFilletSurface.h"
#include "VekFindPeak.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekOffsetSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSpreadOverArcs.h"
#include "VekSurfaceBends.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekTwistAnalysis.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/intersection/VekShapeTwin.h"

VekMaxOffset::VekMaxOffset(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface,
                           const VekSurLimits& limits)
    : VekOzmOperator(factory), configuration_(configuration), surface_(surface), base_(surface), limits_(limits) {
  // Offsets may be nested: one by 2 on top of one by 3 adds 5 to offset_, and base_ ends at the
  // first surface that is no offset.
  while (VekIsGiven(base_) && base_->IsATypeOf(VekOffsetSurface::kType)) {
    const auto* offset = static_cast<const VekOffsetSurface*>(base_);
    offset_ += offset->GetOffset();
    base_ = offset->GetReferenceSurface();
  }
}

VekMaxOffset::~VekMaxOffset() { VekGeoQBRScaleManager::DeleteScaleManager(this); }

VEK_CLASS_RECORD(VekMaxOffset, VekOzmOperator)
const VekString* VekMaxOffset::GetOperatorId() { return VekIdOf<"VekMaxOffset">(); }

// Thresholds hold only for the domain on which they were found, so a new domain resets both, and
// another run is needed. The domain has to lie within the largest limits of the surface, up to
// Epsg.
void VekMaxOffset::HoldDomain(VekSurLimits* limits) {
  const VekTolerance& lengths = GetModelTolerance();
  if (!limits || !VekIsGiven(surface_) || !surface_->GetMaxLimits().IsContaining(*limits, lengths.Epsg()))
    VekRaiseInput(VekGeoOpeInputError::InvalidDomain, " ");
  limits_ = *limits;
  positive_ = negative_ = Threshold();
}

// Turns the largest bend, one over the radius, into what is left for an offset from surface_
// rather than from the base. With a bend of 0.1 and an offset_ of 2, the radius is 10: 10 - 2 = 8
// is left on the positive side and 10 + 2 = 12 on the negative one, stored as -12.
VekMaxOffset::Threshold VekMaxOffset::MakeThreshold(double bend, bool isPositive) const {
  const VekTolerance& lengths = GetModelTolerance();
  Threshold result;
  // A radius of at least the model size counts as no limit. This also covers a bend of zero, which
  // therefore never reaches the division below.
  if (bend * lengths.ModelSize() <= 1) {
    result.type = VekThresholdInfinite;
    return result;
  }
  const double radius = bend < VekMathInfinite ? 1 / bend : 0;
  const double left = isPositive ? radius - offset_ : radius + offset_;
  // Less than the resolution, or a negative rest where the offset has already used up the radius,
  // leaves no room at all.
  result.type = left < lengths.Resolution() ? VekThresholdNull : VekThresholdFinite;
  if (result.type == VekThresholdFinite) result.value = isPositive ? left : -left;
  return result;
}

VekMaxOffset::Threshold VekMaxOffset::FindThreshold(bool isPositive, const VekShapeTwin* twin) const {
  const VekSurface& shape = twin ? *twin->Get() : *base_;
  // A turned twin has its normal on the other side, so the opposite side is searched there. The
  // place found is in the parameters of the twin and has to be translated back.
  const bool isTurned = twin && twin->IsTurned(*base_);
  const VekSurfaceBends::Place place =
      VekSurfaceBends(shape, twin ? shape.GetLimits() : limits_, isPositive != isTurned).FindLargest();
  Threshold result = MakeThreshold(place.value, isPositive);
  const double at[] = {place.u, place.v};
  if (twin)
    twin->Translate(at, result.uv);
  else
    std::copy_n(at, 2, result.uv);
  result.isEverywhere = place.isConstant;
  return result;
}

// The thresholds of these shapes cost next to nothing, so both are always computed.
static bool HasKnownShape(const VekSurface& surface) {
  const unsigned kind = surface.GetBasicSurface()->GetType();
  return kind == VekPlaneType || kind == VekSphereType || kind == VekCylinderType || kind == VekConeType ||
         kind == VekTorusType || kind == VekRevolutionSurfaceType;
}

int VekMaxOffset::RunOperator() {
  if (!GetFactory() || !VekIsGiven(surface_)) {
    positive_ = negative_ = Threshold();
    VekOzmnull();
    return 0;
  }
  VekRequireFinite(*this, "VekSurLimits", limits_);
  if (limits_.IsEmpty() || !HasWidth(0) || !HasWidth(1)) VekRaiseInput(VekGeoOpeInputError::InvalidDomain, " ");
  // Crossed rulings leave no room on either side, so the bends are not searched at all.
  if (HasCrossedRulings()) {
    positive_ = negative_ = Threshold();
    positive_.type = negative_.type = VekThresholdNull;
    return 0;
  }
  const bool needsBoth = HasKnownShape(*base_);
  // Rounded control points leave kinks at the poles of an imported ball, which end no offset of what it was meant to
  // be.
  const std::unique_ptr<const VekShapeTwin> twin = VekShapeTwin::Find(GetFactory(), *base_, limits_);
  // A side that is neither asked for nor computed anyway keeps what it had. CheckOffset raises an
  // error for it as long as it is undefined.
  if (needsBoth || sides_ & VekMaxOffsetPositiveSide) positive_ = FindThreshold(true, twin.get());
  if (needsBoth || sides_ & VekMaxOffsetNegativeSide) negative_ = FindThreshold(false, twin.get());
  return 0;
}

// In its parameter or in space: a short range of parameters may be a long way.
bool VekMaxOffset::HasWidth(int direction) const {
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const double resolution = GetModelTolerance().Resolution();
  if (high[direction] - low[direction] >= resolution) return true;
  const int other = 1 - direction;
  // The length is taken along the middle of the other direction, as two chords that share a middle
  // point.
  low[other] = high[other] = std::midpoint(low[other], high[other]);
  double middle[2] = {low[0], low[1]};  // the ends may meet, as those of a tube
  middle[direction] = std::midpoint(low[direction], high[direction]);
  const auto eval = [&](const double* uv) { return surface_->EvalPoint(surface_->CreateParam(uv[0], uv[1])); };
  return eval(low).DistanceTo(eval(middle)) + eval(middle).DistanceTo(eval(high)) >= resolution;
}

// A surface of straight lines whose first and last one cross between their ends turns over on the way.
bool VekMaxOffset::HasCrossedRulings() const {
  if (!surface_->GetBasicSurface()->IsATypeOf(VekGenericRuledSurfaceType)) return false;
  double u[2], v[2];
  limits_.GetExtremities(u[0], v[0], u[1], v[1]);
  const double resolution = GetModelTolerance().Resolution();
  VekMathLine rulings[2];
  double lengths[2];
  for (int k = 0; k < 2; ++k) {
    const VekMathPoint a = surface_->EvalPoint(surface_->CreateParam(u[k], v[0])),
                       b = surface_->EvalPoint(surface_->CreateParam(u[k], v[1]));
    lengths[k] = a.DistanceTo(b);
    // A ruling shorter than the resolution has no usable direction, so no line is made from it and
    // no crossing is claimed.
    if (lengths[k] < resolution) return false;
    rulings[k] = VekMathLine(a, b);
  }
  double places[2];
  int diagnostic;
  const double distance = rulings[0].DistanceTo(rulings[1], places[1], places[0], diagnostic);
  if (diagnostic != 1 || distance > resolution) return false;
  // The crossing has to lie inside both rulings by at least the resolution. Rulings that merely
  // meet at an end, like those of a cone at its apex, do not make the surface turn over.
  for (int k = 0; k < 2; ++k)
    if (places[k] < resolution || places[k] > lengths[k] - resolution) return false;
  return true;
}

// twist_ is emptied first and filled only if a twist is found, so having a value is itself the
// answer. GetTwistUV leaves u and v untouched when there is none.
void VekMaxOffset::RunTwistAnalysis() {
  twist_.reset();
  if (VekReportMissing(GetFactory(), surface_)) return;
  VekTwistAnalysis analysis(GetFactory(), configuration_.Get(), surface_, limits_);
  if (sharpest_) analysis.SetCurvatureThreshold(*sharpest_);
  analysis.Run();
  if (!analysis.IsTwisted()) return;
  twist_.emplace();
  analysis.GetTwistUV(twist_->first, twist_->second);
}
bool VekMaxOffset::GetTwistUV(double& u, double& v) const {
  if (twist_) u = twist_->first, v = twist_->second;
  return IsTwisted();
}

// Whether offsets to this side end in the spine of a fillet, and may not reach it. Older rules allow that.
bool VekMaxOffset::EndsBeforeSpine(bool isPositive) const {
  if (!base_->IsATypeOf(VekFilletSurface::kType) || !base_->GetBasicSurface()->IsATypeOf(VekGenericFilletType))
    return false;
  const auto& fillet = static_cast<const VekFilletSurface&>(*base_);
  return fillet.IsRadiusConstant() && fillet.GetSide() == (isPositive ? 1 : -1) &&
         GetOzmLevel(configuration_.Get(), "VekMaxOffset::CheckOffset") >= VekOzmVersionLevel_MaxOffset_TotalDegeneracy;
}

bool VekMaxOffset::CheckOffset(double& offset) const {
  const VekTolerance& lengths = GetModelTolerance();
  // An offset of practically nothing is accepted even before a run.
  if (std::fabs(offset) < lengths.Epsg()) return true;
  const Threshold& threshold = offset > 0 ? positive_ : negative_;
  if (threshold.type == VekThresholdUndefined) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Run", "CheckOffset");
  // An offset surface that has folded is sound again only near its base.
  if (double total = offset_ + offset; total * offset < 0) {
    VekMaxOffset onBase(GetFactory(), configuration_.Get(), base_, limits_);
    onBase.SetRunOption(total > 0 ? VekMaxOffsetPositiveSide : VekMaxOffsetNegativeSide);
    onBase.Run();
    return onBase.CheckOffset(total);
  }
  if (threshold.type != VekThresholdFinite) return threshold.type == VekThresholdInfinite;
  // Where only a single place folds, the offset may reach the threshold; a cylinder that shrinks to its axis may not.
  const double left = std::fabs(threshold.value) - std::fabs(offset);
  const bool foldsAtOnce = threshold.isEverywhere || EndsBeforeSpine(offset > 0);
  // With a threshold of 10, an offset of exactly 10 leaves 0. That fails where everything folds at
  // once, because more than the resolution must be left, and passes where a single place folds,
  // because there the rest may fall short by up to the resolution.
  return left > (foldsAtOnce ? lengths.Resolution() : -lengths.Resolution());
}

// Splits the domain into strips in which the offset does not fold and returns their number. An
// offset that CheckOffset accepts gives the whole domain as one region; shapes that are not
// handled give 0. Both thresholds must be known, whichever side the offset is on.
int VekMaxOffset::IsoparametricPatches(double offset) {
  regions_.clear();
  region_ = -1;
  if (positive_.type == VekThresholdUndefined || negative_.type == VekThresholdUndefined)
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Run", "IsoparametricPatches");
  if (CheckOffset(offset)) {
    regions_.push_back(limits_);
    return 1;
  }
  if ((offset > 0 ? positive_ : negative_).isEverywhere) return 0;  // one radius: what folds one place folds all
  const VekSurface* shape = base_->GetBasicSurface();
  const unsigned kind = shape->GetType();
  const bool alongU = kind == VekRevolutionSurfaceType || kind == VekTabulatedCylinderType;
  if (!alongU && kind != VekConeType && kind != VekTorusType) return 0;

  // There is room where the radius is larger than the offset from the base, by more than rounding.
  constexpr double kRounding = 1e-9;
  const double total = offset_ + offset;
  const VekSurfaceBends bends(*base_, limits_, total > 0);
  const int k = alongU ? 0 : 1;
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  const double middle = (low[1 - k] + high[1 - k]) / 2;
  // Positive where the offset fits. With a total of 10, a radius of 20 gives about 1 - 10 * 0.05 =
  // 0.5, and a radius of 5 gives about 1 - 10 * 0.2 = -1. The bend is taken along one parameter
  // only, at the middle of the other.
  const auto room = [&](double t) {
    const double bend = k == 0 ? bends.Eval(t, middle) : bends.Eval(middle, t);
    return 1 - kRounding - std::fabs(total) * bend;
  };
  const int n = 64 * static_cast<int>(bends.GetCells().size());
  std::vector<double> places = VekSpreadOverArcs(base_, k, low[k], high[k], n);
  const size_t last = places.size() - 1;
  for (size_t i = 1; i < last; ++i) {  // a narrow strip may hide beside the place that comes nearest to it
    const double sign = room(places[i]) > 0 ? 1 : -1, least = sign * room(places[i]);
    const double a = places[i - 1], b = places[i + 1];
    // Goes on only if the place is at least as near to zero as both neighbours. The peak between
    // them is then added as a sample, so that a change of sign which lasts less than one step is
    // seen below. last was taken before, so added places are not visited here.
    if (sign * room(a) < least || sign * room(b) < least) continue;
    places.push_back(VekFindPeak([&](double t) { return -sign * room(t); }, a, b));
  }
  std::sort(places.begin(), places.end());
  std::vector<double> ends;
  double before = low[k], roomBefore = room(before);
  // The ends come in pairs, the start and the end of each strip with room. If there is room from 0
  // to 2 and again from 5 up to the high end 9, they are 0, 2, 5, 9. Adding the borders of the
  // domain only where there is room keeps their number even.
  if (roomBefore > 0) ends.push_back(before);
  for (const double t : places) {
    const double here = room(t);
    if ((here > 0) != (roomBefore > 0)) {
      const VekBisection end = VekBisect(before, t, [&](double at) { return (room(at) > 0) == (roomBefore > 0); });
      ends.push_back((end.inside + end.outside) / 2);
    }
    before = t, roomBefore = here;
  }
  if (roomBefore > 0) ends.push_back(high[k]);
  const double epsg = GetModelTolerance().Epsg();
  for (size_t i = 0; i + 1 < ends.size(); i += 2) {
    // Strips narrower than Epsg are dropped. The other direction keeps its full range, as only the
    // entries at k are replaced.
    if (ends[i + 1] - ends[i] < epsg) continue;
    low[k] = ends[i], high[k] = ends[i + 1];
    regions_.emplace_back(low[0], low[1], high[0], high[1], surface_->GetParamReference());
  }
  return GetNumberIsoparamRegions();
}

// Hands out the regions one after another, starting anew after each call of IsoparametricPatches.
// The pointer leads into regions_, so the operator keeps the region, and the next such call ends
// it.
bool VekMaxOffset::GetNextRegion(VekSurLimits** region) {
  if (VekReportIf(!region || regions_.empty())) return false;
  if (region_ + 1 >= GetNumberIsoparamRegions()) return false;
  *region = &regions_[++region_];
  return true;
}

// Only the sign of side matters for the choice of side. If nothing limits the offset, threshold
// gives side back unchanged.
VekThresholdType VekMaxOffset::LocalMaxOffset(const VekSurParam& param, double side, double& threshold) {
  threshold = side;
  if (VekReportIf(!VekIsGiven(surface_))) return VekThresholdInfinite;
  const bool isPositive = side > 0;
  // The place may lie outside the domain.
  const bool isInside = !limits_.IsEmpty() && limits_.IsContaining(param, GetModelTolerance().Epsg());
  // Outside the domain of the operator the bends are taken over the largest limits of the surface
  // instead.
  const VekSurfaceBends bends(*base_, isInside ? limits_ : surface_->GetMaxLimits(), isPositive);
  const double bend = bends.Eval(param.GetParamU(), param.GetParamV());
  const Threshold found = MakeThreshold(bend, isPositive);
  if (found.type != VekThresholdInfinite) threshold = found.value;
  return found.type;
}

long VekMaxOffset::MaximizeMaxOffset(VekSurLimits& limits, double& value, VekSurParam& param, double) {
  if (!VekIsGiven(surface_)) return E_FAIL;
  constexpr double kHugeOffset = 1e4;
  // The place that bends least allows the largest offset, hence the smallest bend rather than the
  // largest. The search covers the limits passed in, not those of the operator.
  const VekSurfaceBends::Place places[] = {VekSurfaceBends(*base_, limits, true).FindSmallest(),
                                           VekSurfaceBends(*base_, limits, false).FindSmallest()};
  const Threshold found[] = {MakeThreshold(places[0].value, true), MakeThreshold(places[1].value, false)};
  const bool isLimited[] = {found[0].type == VekThresholdFinite, found[1].type == VekThresholdFinite};
  int side = isLimited[0] ? 0 : 1;
  // If both sides are limited, the negative one is reported, and only if the positive one exceeds
  // 10000 times the scale: at scale 1 a positive threshold of 500 returns 1. The outputs are
  // written only when 0 is returned.
  if (isLimited[0] && isLimited[1]) {
    if (found[0].value <= kHugeOffset * GetModelTolerance().Scale()) return 1;
    side = 1;
  }
  if (!isLimited[side]) return 1;
  value = found[side].value;
  param = surface_->CreateParam(places[side].u, places[side].v);
  return 0;
}

int VekMaxOffset::RunWithGuidePCurve(VekPCurve* guide, VekCrvLimits& limits, VekMaxOffsetRunOption sides,
                                     VekThresholdType& positiveType, VekThresholdType& negativeType,
                                     double& positiveValue, double& negativeValue, short* diagnostics) {
  if (diagnostics) diagnostics[0] = diagnostics[1] = 0;
  positiveType = negativeType = VekThresholdUndefined;
  positiveValue = negativeValue = 0;
  // The guide has to lie on this very surface. On a refusal the types stay undefined, the values
  // stay 0 and the result is 0; a side that is not asked for stays undefined too.
  if (!VekIsGiven(guide) || !VekIsGiven(surface_) || limits.IsEmpty() || guide->GetSurface() != surface_) return 0;
  for (const bool isPositive : {true, false}) {
    if (!(sides & (isPositive ? VekMaxOffsetPositiveSide : VekMaxOffsetNegativeSide))) continue;
    // The bends are measured on the largest limits, so the guide may run outside the domain of the
    // operator.
    const VekSurfaceBends bends(*base_, surface_->GetMaxLimits(), isPositive);
    const Threshold found = MakeThreshold(bends.FindLargestAlong(*guide, limits), isPositive);
    (isPositive ? positiveType : negativeType) = found.type;
    (isPositive ? positiveValue : negativeValue) = found.value;
  }
  return 1;
}

// --- Record, replay and dumps

void VekMaxOffset::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  double u0, v0, u1, v1;
  limits_.GetExtremities(u0, v0, u1, v1);
  out << "Surface = " << VekGeoOpDebug::StringForID(surface_) << "\nLimites: u = ( " << u0 << " , " << u1
      << " ), v = ( " << v0 << " , " << v1 << " ).\n_RunOption : " << static_cast<int>(sides_) << "\n";
}

void VekMaxOffset::DumpOutput(VekOzmOutput& out) {
  for (const auto& [name, side] : {std::pair("Positive", &positive_), std::pair("Negative", &negative_)}) {
    out << name << "TFlag = " << static_cast<int>(side->type);
    if (side->type == VekThresholdFinite)
      out << " " << name << "Threshold = " << side->value << "   at ( " << side->uv[0] << " , " << side->uv[1] << " ).";
    out << "\n";
  }
}

void VekMaxOffset::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  for (const char* const name : {"Positive", "Negative"}) {
    // Reads type and value for each side in the order in which WriteOutput writes them, and prints
    // the values as recorded, without scaling.
    const int type = stream.Read<int>();
    const double value = stream.Read<double>();
    out << name << "TFlag = " << type;
    if (type == VekThresholdFinite) out << " " << name << "Threshold = " << value;
    out << "\n";
  }
}

void VekMaxOffset::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  auto* input = static_cast<VekGeometry*>(const_cast<VekSurface*>(surface_));
  stream.WriteGeometryZ9(&input, 1, "InputGeometry");
  double limits[4];
  limits_.GetExtremities(limits[0], limits[1], limits[2], limits[3]);
  stream.WriteDouble(limits, 4, "Limits");
  stream.WriteLong(static_cast<int>(sides_), "RunOption");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekMaxOffset(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekScaledInput input(stream, "InputGeometry", "VekMaxOffset");
  double limits[4];
  stream.ReadDouble(limits, 4, "Limits");
  // The limits follow the scale of the geometry, as in ValidateOutput the recorded thresholds do.
  for (double& limit : limits) limit *= input.GetRatio();
  const int sides = stream.Read<int>();
  if (!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType)) return nullptr;
  const auto* surface = VekReadAs<VekSurface>(input.geometry);
  auto op = std::make_unique<VekMaxOffset>(
      input.factory, configuration, surface,
      VekSurLimits(limits[0], limits[1], limits[2], limits[3], surface->GetParamReference()));
  op->SetRunOption(static_cast<VekMaxOffsetRunOption>(sides));
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekMaxOffset", &VekLoadVekMaxOffset, 1);

void VekMaxOffset::WriteOutput(VekOzmStream& stream) {
  for (const Threshold* side : {&positive_, &negative_}) {
    stream.WriteLong(static_cast<int>(side->type), "Flag");
    stream.WriteDouble(side->value, "Threshold");
  }
}

uchar VekMaxOffset::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  const double ratio = scale ? scale->GetScaleRatio() : 1;
  bool isSame = true;
  for (const auto& [name, side] : {std::pair("positive", &positive_), std::pair("negative", &negative_)}) {
    // Both items are read before anything is compared, so a difference on one side does not shift
    // the reading of the other. With a ratio of 2, a recorded value of 10 is compared as 20.
    const int type = stream.Read<int>();
    const double value = stream.Read<double>();
    if (type != side->type) {
      out << "The " << name << " TFlag is not the same as the recorded one\n";
      isSame = false;
    } else if (std::fabs(value * ratio - side->value) > GetModelTolerance().Resolution()) {
      out << "The max " << name << " threshold (radius) computed is different\n";
      isSame = false;
    }
  }
  return isSame;
}
