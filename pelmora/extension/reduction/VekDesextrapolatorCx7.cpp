/*
 * Takes back the extension of a NURBS curve or surface, wholly or down to wanted limits. The
 * constructors store the wanted range, AdjustLimits may move it to knots before the run, and
 * RunOperator calls CutCurve or CutSurface. Both ask FindCut which knots remain, split a working
 * form there and write the new definition either into a new geometry or into the input. The knot
 * vectors carry the state between runs: their index offsets tell how many arcs at each end belong
 * to an extension.
 */
#include "VekDesextrapolatorCx7.h"

#include <algorithm>
#include <cmath>

#include "VekDebugTrace.h"
#include "VekFactoryTools.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGeoObInError.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPNurbs.h"
#include "VekReadAs.h"
#include "VekScaledInput.h"
#include "VekTolerance.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

constexpr short kRecordVersion = 2;

// The knots that a definition had before it was extended.
int GetInitialFirst(const VekKnotVector& knots) { return std::max(knots.GetIndexOffset(), 0); }
// With 10 arcs and a right offset of 2 the initial part ends at knot 8. A negative offset counts
// as none.
int GetInitialLast(const VekKnotVector& knots) {
  return knots.GetNumberOfArcs() - std::max(knots.GetRightIndexOffset(), 0);
}

}  // namespace

VekDesextrapolator::VekDesextrapolator(VekGeoFactory* factory) : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekDesextrapolator, VekGeoOperator)

VekDesextrapolatorCx7::VekDesextrapolatorCx7(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekCurve* curve, const VekCrvLimits* limits, bool duplicates)
    : VekTimedOperator(configuration, factory), curve_(curve), duplicates_(duplicates) {
  // This test must come first: GetKnots reads the knot vector of the curve, and CreateError does
  // not return.
  if (!VekIsGiven(curve) || !(curve->IsATypeOf(VekNurbsCurve::kType) || curve->IsATypeOf(VekPNurbs::kType)))
    CreateError();
  const VekKnotVector& knots = GetKnots(0);
  // Without limits the range is that of the initial knots, for which FindCut keeps no arc of the
  // extension.
  wanted_[0] = limits ? Range{limits->GetLowParam(), limits->GetHighParam()}
                      : Range{knots.GetKnots()[GetInitialFirst(knots)], knots.GetKnots()[GetInitialLast(knots)]};
}

VekDesextrapolatorCx7::VekDesextrapolatorCx7(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekSurface* surface, const VekSurLimits* limits, bool duplicates)
    : VekTimedOperator(configuration, factory), surface_(surface), duplicates_(duplicates) {
  // In replace mode the underlying surface is the one whose definition is rewritten. In duplicate
  // mode the surface is taken as given and must itself be a NURBS surface.
  if (VekIsGiven(surface) && !duplicates) surface_ = surface->GetBasicSurface();
  if (!VekIsGiven(surface_) || !surface_->IsATypeOf(VekNurbsSurface::kType)) CreateError();
  for (int k = 0; k < 2; ++k) {
    const VekKnotVector& knots = GetKnots(k);
    wanted_[k] = {knots.GetKnots()[GetInitialFirst(knots)], knots.GetKnots()[GetInitialLast(knots)]};
  }
  // Replaces all four values set above; the order is low u, low v, high u, high v.
  if (limits) limits->GetExtremities(wanted_[0].low, wanted_[1].low, wanted_[0].high, wanted_[1].high);
}

// Always leaves by throwing. Callers count on it and go on without a test of their own, as FindCut
// does with its ends.
void VekDesextrapolatorCx7::CreateError() const {
  VekGetDebugTrace() << "VekDesextrapolatorCx7::CreateError The geometry cannont be desextrapolated\n";
  auto* error = new VekGeoObInError(6, "GeoObInInvalidInputType", "VekGeometricObjects");
  error->Throw(__FILE__, __LINE__);
}

// The direction is 0 for u and 1 for v, and has no effect for a curve. The reference leads into
// the input geometry, so a call after a cut in replace mode reads the new knots.
const VekKnotVector& VekDesextrapolatorCx7::GetKnots(int direction) const {
  if (curve_) return *curve_->GetKnotVector();
  return direction == 0 ? *surface_->GetKnotVectorU() : *surface_->GetKnotVectorV();
}

// Turns the wanted range into knots to cut at and counts the arcs of the extension that stay on
// each side. It throws before anything is changed when the range does not suit.
VekDesextrapolatorCx7::Cut VekDesextrapolatorCx7::FindCut(int direction) const {
  const VekKnotVector& knots = GetKnots(direction);
  const double epsg = GetModelTolerance().Epsg();
  int ends[2];
  for (int end = 0; end < 2; ++end) {
    const double value = end == 0 ? wanted_[direction].low : wanted_[direction].high;
    int found = 0;
    for (int i = 0; i < knots.GetNumberOfKnots(); ++i)
      if (std::fabs(knots.GetKnots()[i] - value) < epsg) ends[end] = i, ++found;
    // Each limit must lie within epsg of exactly one knot. A value between knots, or one that fits
    // two of them, is refused; AdjustLimits moves limits onto knots beforehand.
    if (found != 1) CreateError();
  }
  // Take 10 arcs with offsets 3 and 2: first is 3 and last is 8. A range from knot 1 to knot 8
  // keeps 2 arcs on the left and none on the right. Starting at knot 2 would leave a single arc of
  // three and is refused, but with first at 1, starting at knot 0 is allowed.
  const int first = GetInitialFirst(knots), last = GetInitialLast(knots);
  // A single arc of an extension stays only where there were never more, as at a straight end.
  if (ends[0] >= ends[1] || (ends[0] == first - 1 && ends[0] > 0) || ends[0] >= last ||
      (ends[1] == last + 1 && ends[1] < knots.GetNumberOfArcs()) || ends[1] <= first)
    CreateError();
  // A range that starts or ends inside the initial part is taken out to its border, so the initial
  // arcs are never cut.
  const int low = std::min(ends[0], first), high = std::max(ends[1], last);
  return {{knots.GetKnots()[low], knots.GetKnots()[high]}, first - low, high - last};
}

int VekDesextrapolatorCx7::RunOperator() {
  // Cleared first, so that a run that throws does not leave the result of an earlier one.
  result_ = nullptr;
  if (!(curve_ ? VekIsGiven(curve_) : VekIsGiven(surface_))) CreateError();
  curve_ ? CutCurve() : CutSurface();
  return 0;
}

void VekDesextrapolatorCx7::CutCurve() {
  // Comes first because it may throw, while the curve is still unchanged.
  const Cut cut = FindCut(0);
  const VekKnotVector former = GetKnots(0);
  const VekTolerance& lengths = GetModelTolerance();
  VekFrFNurbsMultiForm form(configuration_.Get(), curve_, nullptr, lengths);
  const double ends[] = {cut.range.low, cut.range.high};
  form.ActiveSplit(ends, 0);
  // An extension may have raised the degree. It is lowered again only when no arc of the extension
  // stays: from degree 7 with an initial degree of 5, by 2.
  if (cut.IsWhole() && former.GetDegree() > former.GetInitialDegree())
    form.DecreaseDegree(former.GetDegree() - former.GetInitialDegree(), 0, 0);
  const bool isInPlane = curve_->IsATypeOf(VekPNurbs::kType);
  // A curve on a surface has two coordinates, a curve in space three.
  VekNurbsData data = form.GetData(1, isInPlane ? 2 : 3);
  // The offsets now count the arcs that stay, so a later run finds the same initial part. If 2 of
  // 3 arcs on the left stay, the initial part starts at knot 2 of the new vector, which is the
  // former knot 3.
  data.GetKnots().SetIndexOffset(cut.keptLow);
  data.GetKnots().SetRightIndexOffset(cut.keptHigh);
  data.GetKnots().SetInitialDegree(former.GetInitialDegree());
  VekCurve* result = curve_;
  // In duplicate mode the form makes a new curve, on the same surface if the input lies on one.
  // Otherwise the input itself is redefined.
  if (duplicates_)
    result =
        isInPlane
            ? static_cast<VekCurve*>(form.ConvertToPNurbs(GetFactory(), static_cast<VekPNurbs*>(curve_)->GetSurface()))
            : form.ConvertToNurbsCurve(GetFactory());
  // Needed for a new curve too, because the offsets and the initial degree were set on data and
  // not on the form.
  if (isInPlane)
    static_cast<VekPNurbs*>(result)->Redefine(data);
  else
    static_cast<VekNurbsCurve*>(result)->Redefine(data);
  result_ = result;
}

void VekDesextrapolatorCx7::CutSurface() {
  const Cut cuts[] = {FindCut(0), FindCut(1)};
  // One direction may lose its whole extension while the other keeps arcs only if the first had no
  // extension at all. With offsets of 3 along u and 2 along v, dropping all of u and keeping v is
  // refused. AdjustLimits avoids this case by widening.
  if (cuts[0].IsWhole() != cuts[1].IsWhole() &&
      !(cuts[0].IsWhole() && GetKnots(0).GetIndexOffset() <= 0 && GetKnots(0).GetRightIndexOffset() <= 0) &&
      !(cuts[1].IsWhole() && GetKnots(1).GetIndexOffset() <= 0 && GetKnots(1).GetRightIndexOffset() <= 0))
    CreateError();
  const VekTolerance& lengths = GetModelTolerance();
  const VekKnotVector former[] = {GetKnots(0), GetKnots(1)};
  VekFrFNurbsBipar form(surface_, nullptr, lengths);
  const double u[] = {cuts[0].range.low, cuts[0].range.high}, v[] = {cuts[1].range.low, cuts[1].range.high};
  form.ActiveSplit(u, v);
  // Each direction is judged alone: u can return to its initial degree while v, which keeps arcs,
  // stays at the raised one.
  if (cuts[0].IsWhole() && former[0].GetDegree() > former[0].GetInitialDegree())
    form.DecreaseDegreeU(former[0].GetDegree() - former[0].GetInitialDegree(), 0, 0);
  if (cuts[1].IsWhole() && former[1].GetDegree() > former[1].GetInitialDegree())
    form.DecreaseDegreeV(former[1].GetDegree() - former[1].GetInitialDegree(), 0, 0);
  // Made in both modes, since the new definition is taken from it. In replace mode it serves only
  // as a carrier and is removed below.
  VekNurbsSurface* made = form.ConvertToNurbsSurface(GetFactory());
  VekNurbsBiparData data = made->GetDefinition();
  for (int k = 0; k < 2; ++k) {
    // The surface data counts directions from 1, the arrays here from 0.
    VekKnotVector& knots = data.GetKnots(k + 1);
    knots.SetIndexOffset(cuts[k].keptLow);
    knots.SetRightIndexOffset(cuts[k].keptHigh);
    knots.SetInitialDegree(former[k].GetInitialDegree());
  }
  auto* result = duplicates_ ? made : static_cast<VekNurbsSurface*>(surface_);
  result->SetDefinition(std::move(data));
  constexpr double kNone[] = {0, 0, 0, 0};
  // The record of the extension is cleared only when nothing of it is left along either direction.
  if (cuts[0].IsWhole() && cuts[1].IsWhole()) result->SetExtrapolationRecord(kNone, kNone, 0, 0);
  // Only after its definition has been moved into the input; result is then the input, so nothing
  // refers to the removed surface.
  if (!duplicates_) GetFactory()->Remove(made);
  result_ = result;
}

// Outwards to the next knots; at least two arcs of an extension stay, or none.
void VekDesextrapolatorCx7::AdjustLimits() {
  // Wider than the epsg of FindCut, so that a limit just beyond a knot is taken as that knot and
  // does not pull in another arc.
  const double margin = 1000 * GetModelTolerance().Epsg();
  // Filled for both directions first, because the last loop compares each one with the other.
  bool keeps[2] = {false, false};
  for (int k = 0; k < (curve_ ? 1 : 2); ++k) {
    const VekKnotVector& knots = GetKnots(k);
    const double* values = knots.GetKnots();
    const int first = GetInitialFirst(knots), last = GetInitialLast(knots), end = knots.GetNumberOfArcs();
    Range& wanted = wanted_[k];
    // Limits may lie outside the present knots by no more than the margin, as there is nothing
    // there to keep.
    if (wanted.low < values[0] - margin || wanted.high > values[end] + margin) CreateError();
    // The search starts at the initial part and moves outwards, so the range never becomes smaller
    // than that part. With knots 0, 10, 20, 30, first at 3 and a margin of 1, a low limit of 15
    // goes to 10, while one of 29.5 stays at 30.
    int low = first, high = last;
    while (low > 0 && values[low] > wanted.low + margin) --low;
    while (high < end && values[high] < wanted.high - margin) ++high;
    // FindCut refuses a single arc of a longer extension, so one more is kept. In the same example
    // a low limit of 25 stops at 20 and is moved on to 10. The max covers an extension of only one
    // arc.
    if (low == first - 1) low = std::max(low - 1, 0);
    if (high == last + 1) high = std::min(high + 1, end);
    // Copied from the knots themselves, so FindCut meets them without any difference.
    wanted = {values[low], values[high]};
    keeps[k] = low < first || high > last;
  }
  // A surface keeps extensions along both directions or along none.
  for (int k = 0; k < 2 && !curve_; ++k)
    if (keeps[1 - k] && !keeps[k])
      wanted_[k] = {GetKnots(k).GetKnots()[0], GetKnots(k).GetKnots()[GetKnots(k).GetNumberOfArcs()]};
}

// --- Record, replay and dumps

void VekDesextrapolatorCx7::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << (curve_ ? " Curve = " : " Surface = ")
      << (curve_ ? VekGeoOpDebug::StringForID(curve_) : VekGeoOpDebug::StringForID(surface_)) << "\n";
  for (int k = 0; k < (curve_ ? 1 : 2); ++k) {
    const VekKnotVector& knots = GetKnots(k);
    // Shows the range as it stands, thus after AdjustLimits if that was called, while the offsets
    // and degrees are read from the input geometry.
    out << " Desextrapolation From " << wanted_[k].low << " to " << wanted_[k].high
        << "\n LeftIndexOffset  = " << knots.GetIndexOffset() << "\n RightIndexOffset = " << knots.GetRightIndexOffset()
        << "\n Degree           = " << knots.GetDegree() << "\n Original Degree  = " << knots.GetInitialDegree()
        << "\n";
  }
  out << (duplicates_ ? " Mode Duplicate\n" : " Mode Replace\n");
}

// VekLoadVekDesextrapolator reads the same items in the same order, so both must change together.
// The wanted range is written as it stands, already adjusted where that was asked for, and the
// loader does not adjust it again.
void VekDesextrapolatorCx7::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteBoolean(curve_ != nullptr, "IsCurve");
  VekGeometry* input = curve_ ? static_cast<VekGeometry*>(curve_) : surface_;
  stream.WriteGeometryZ9(&input, 1, "Input");
  const double limits[] = {wanted_[0].low, wanted_[0].high, wanted_[1].low, wanted_[1].high};
  stream.WriteDouble(limits, 4, "Limits");
  stream.WriteBoolean(duplicates_, "DuplicateMode");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekDesextrapolator(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // Must be known before the geometry can be tested for its type.
  const bool isCurve = stream.Read<bool>();
  VekScaledInput input(stream, "Input", "VekDesextrapolator");
  double limits[4];
  stream.ReadDouble(limits, 4, "Limits");
  // The limits have to follow the scale of the geometry, because FindCut looks for them among its
  // knots.
  for (double& limit : limits) limit *= input.GetRatio();
  const bool duplicates = stream.Read<bool>();
  // Tested only after the last item has been read, and before VekReadAs relies on the type.
  if (!input.geometry || !input.geometry->IsATypeOf(isCurve ? VekCurve::kType : VekSurface::kType)) return nullptr;
  if (isCurve) {
    auto* curve = VekReadAs<VekCurve>(input.geometry);
    const VekCrvLimits range(limits[0], limits[1], curve->GetParamReference());
    return input.HandOver(
        std::make_unique<VekDesextrapolatorCx7>(input.factory, configuration, curve, &range, duplicates));
  }
  auto* surface = VekReadAs<VekSurface>(input.geometry);
  // The stream holds low and high u, then low and high v, while the constructor wants both low
  // values first; hence the order 0, 2, 1, 3.
  const VekSurLimits range(limits[0], limits[2], limits[1], limits[3], surface->GetParamReference());
  return input.HandOver(
      std::make_unique<VekDesextrapolatorCx7>(input.factory, configuration, surface, &range, duplicates));
}
static const VekReplayLoader loader("VekDesextrapolator", &VekLoadVekDesextrapolator, kRecordVersion);

// Shared by WriteOutput and ValidateOutput, so the result is packed for comparison just as it was
// for the record. The casts follow curve_, as the result is of the same kind as the input.
void VekDesextrapolatorCx7::FillPack(VekGeometryPack& pack) const {
  if (curve_)
    pack.AddCurve(static_cast<VekCurve*>(result_));
  else
    pack.AddSurface(static_cast<VekSurface*>(result_));
}

void VekDesextrapolatorCx7::WriteOutput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  FillPack(pack);
  pack.Stream(stream);
}

// Prints what the record holds, unscaled, and does not look at the present result.
void VekDesextrapolatorCx7::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  if (pack.GetNumberOfCurves()) out << " Result = " << VekGeoOpDebug::StringForID(pack.GetCurve()) << "\n";
  if (pack.GetNumberOfSurfaces()) out << " Result = " << VekGeoOpDebug::StringForID(pack.GetSurface()) << "\n";
}

// Here the recorded pack is read with the reference scale before it is compared with the present
// one. Returns 1 only when Compare finds them equal.
uchar VekDesextrapolatorCx7::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  FillPack(present);
  return present.Compare(&recorded, &out) == VekCheckOK;
}

// Checks first that the result ends at the wanted limits, then, in duplicate mode, that it still
// follows the input.
VekOzmOperator::VekCheckDiagnostic VekDesextrapolatorCx7::CheckOutput(VekOzmOutput& out) {
  if (!result_) return VekCheckError;
  const double epsg = GetModelTolerance().Epsg();
  double low[2] = {wanted_[0].low, wanted_[1].low}, high[2] = {wanted_[0].high, wanted_[1].high};
  if (curve_)
    static_cast<VekCurve*>(result_)->GetMaxLimits().GetExtremities(low[0], high[0]);
  else
    static_cast<VekSurface*>(result_)->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  bool isRight = true;
  for (int k = 0; k < 2; ++k)
    isRight &= std::fabs(low[k] - wanted_[k].low) < epsg && std::fabs(high[k] - wanted_[k].high) < epsg;
  out << (isRight ? "MaxLimits : OK\n" : "MaxLimits : KO\n");
  if (!isRight) return VekCheckError;
  // In replace mode the input has become the result, so there is no former shape to measure
  // against.
  if (!duplicates_) return VekCheckOK;

  constexpr int kSteps = 20;
  double farthest = 0;
  for (int i = 0; i <= kSteps; ++i)
    for (int j = 0; j <= (curve_ ? 0 : kSteps); ++j) {
      // Both ends are included, which makes 21 points for a curve and 441 for a surface. Between 0
      // and 10, step 5 lies at 2.5.
      const double at[] = {low[0] + (high[0] - low[0]) * i / kSteps, low[1] + (high[1] - low[1]) * j / kSteps};
      const auto* const curve = curve_ ? static_cast<const VekCurve*>(result_) : nullptr;
      const auto* const surface = curve_ ? nullptr : static_cast<const VekSurface*>(result_);
      // Both geometries are evaluated at the same parameters, so a result of the right shape but
      // with shifted parameters fails as well.
      farthest = std::max(
          farthest,
          curve ? curve_->EvalPoint(curve_->CreateParam(at[0])).DistanceTo(curve->EvalPoint(curve->CreateParam(at[0])))
                : surface_->EvalPoint(surface_->CreateParam(at[0], at[1]))
                      .DistanceTo(surface->EvalPoint(surface->CreateParam(at[0], at[1]))));
    }
  out << "Distance Max = " << farthest << "\n";
  if (farthest <= epsg) return VekCheckOK;
  out << "Distance too high \n";
  return VekCheckError;
}

// --- Factories

VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekCurve* curve, const VekCrvLimits* limits,
                                             unsigned char duplicateMode, VekSkillValue skill) {
  // Only the factory is tested here; a missing or unsuitable curve makes the constructor throw.
  if (VekReportMissing(factory)) return nullptr;
  return VekFinishOperator(
      new VekDesextrapolatorCx7(factory, configuration, const_cast<VekCurve*>(curve), limits, duplicateMode != 0),
      skill);
}
// Same as above with a null configuration.
VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory, const VekCurve* curve, const VekCrvLimits* limits,
                                             unsigned char duplicateMode, VekSkillValue skill) {
  return VekCreateDesextrapolator(factory, nullptr, curve, limits, duplicateMode, skill);
}
VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             const VekSurface* surface, const VekSurLimits* limits,
                                             unsigned char duplicateMode, VekSkillValue skill) {
  // As for curves, the surface itself is judged by the constructor.
  if (VekReportMissing(factory)) return nullptr;
  return VekFinishOperator(
      new VekDesextrapolatorCx7(factory, configuration, const_cast<VekSurface*>(surface), limits, duplicateMode != 0),
      skill);
}
VekDesextrapolator* VekCreateDesextrapolator(VekGeoFactory* factory, const VekSurface* surface,
                                             const VekSurLimits* limits, unsigned char duplicateMode,
                                             VekSkillValue skill) {
  return VekCreateDesextrapolator(factory, nullptr, surface, limits, duplicateMode, skill);
}
