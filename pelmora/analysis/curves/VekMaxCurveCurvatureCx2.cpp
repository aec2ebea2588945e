// The search for the largest curvature, its dumps, and its record.

#include "VekMaxCurveCurvatureCx2.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "MinimizeFunctionX.h"
#include "VekArcParts.h"
#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekMathAttrString.h"
#include "VekMathAttributeNames.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSearchAttributes.h"
#include "pelmora/analysis/VekEquationSquareNormDerivCrv.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeoUtility.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/mass/VekMathCurvatureFunctionX.h"

VEK_CLASS_RECORD(VekMaxCurveCurvature, VekGeoOperator)

using ScaleManager = VekGeoQBRScaleManager;

VekMaxCurveCurvature::~VekMaxCurveCurvature() = default;

// Leaves pcurve_ null and orientation_ at 0, and those two defaults select the curvature without
// sign in RunOperator.
VekMaxCurveCurvatureCx2::VekMaxCurveCurvatureCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekCurve* curve, const VekCrvLimits& limits)
    : VekTimedOperator(configuration, factory), curve_(curve), limits_(limits) {
  // The curve is held by pointer for the life of the operator. The destructor gives back this lock
  // with the same pair of arguments.
  VekGeoUtility::Lock(curve_, this);
}

// Delegates to the constructor above, so curve_ and pcurve_ point to the same object, and it is
// locked and unlocked once.
VekMaxCurveCurvatureCx2::VekMaxCurveCurvatureCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPCurve* pcurve, const VekCrvLimits& limits, short orientation)
    : VekMaxCurveCurvatureCx2(factory, configuration, pcurve, limits) {
  pcurve_ = pcurve;
  orientation_ = orientation;
}

VekMaxCurveCurvatureCx2::~VekMaxCurveCurvatureCx2() { VekGeoUtility::UnLock(curve_, this); }

// Cuts the limits into arcs, and the arcs at their kinks, and searches each piece by itself. The
// places found, and the ends of the pieces, go through take, which keeps the best one in
// maxCurvature_ and place_.
int VekMaxCurveCurvatureCx2::RunOperator() {
  // Forgets an earlier run first, so that the early return below leaves no old place behind. An
  // empty place_ is the sign that nothing was found, since a maximum of 0 is also a proper result.
  place_.reset();
  maxCurvature_ = 0;
  if (VekReportIf(!VekIsGiven(curve_) || limits_.IsEmpty())) return 0;
  VekRequireFinite(*this, "VekCrvLimits", limits_);
  const VekTolerance& tolerance = curve_->GetToleranceObject();
  // With a p-curve the orientation decides about the sign, so the largest value can be negative.
  const VekMathCurvatureFunctionX curvature =
      pcurve_ ? VekMathCurvatureFunctionX(configuration_.Get(), pcurve_, tolerance, orientation_)
              : VekMathCurvatureFunctionX(configuration_.Get(), curve_, tolerance);
  // Built from curve_ even for a p-curve, so that no orientation enters and a bend to either side
  // counts as positive.
  const VekMathCurvatureFunctionX unsignedCurvature(configuration_.Get(), curve_, tolerance);
  // Carries no attributes, unlike the search object below, which asks for the absolute extremum
  // only.
  const VekSearchAttributes every(tolerance, -1);
  const VekEquationSquareNormDerivCrv speed(configuration_.Get(), curve_, tolerance);
  VekMathAttrString brent("BrentMethod"), best(AttrFunctionXAbsoluteExtremum);
  VekSearchAttributes search(tolerance, -1);
  search.list.AddAttribute(brent);
  search.list.AddAttribute(best);
  // The first place counts whatever its value is, since a signed curvature may be negative all
  // along. Later ones must be larger, and an equal value keeps the earlier place. Values -3, -1,
  // -1 end with -1 at the second place.
  const auto take = [&](const VekCrvParam& param) {
    const double value = curvature.EvalAt(param);
    if (place_ && value <= maxCurvature_) return;
    maxCurvature_ = value;
    place_ = param;
  };
  // The curvature may be largest where the curve turns to the other side of its surface. It has no sign there, and
  // counts as 0: the places beside have the value that it comes from. Those farther off count where it turns slowly.
  const auto takeAround = [&](int arc, double local, double from, double to) {
    // Expects a parameter local to the arc, not one of the whole curve.
    take(curve_->CreateParam(local, arc));
    // Without a sign there is no change of side to look around, so the place itself is enough.
    if (!pcurve_ || orientation_ == 0) return;
    for (const double part : {1e-6, 1e-3}) {
      // A share of the piece, so that it suits any parametrization. In a piece from 0 to 2, a
      // place at 1 is also tried at 0.999998, 1.000002, 0.998 and 1.002. The clamps below keep
      // these inside the piece, so that no value comes from beyond a kink or the end of an arc.
      const double step = part * (to - from);
      take(curve_->CreateParam(std::max(local - step, from), arc));
      take(curve_->CreateParam(std::min(local + step, to), arc));
    }
  };
  // Collects candidates in one stretch without kinks: both ends, the maxima of the curvature, with
  // a sign also those without it, and the places of least speed.
  const auto searchSmooth = [&](int arc, double from, double to) {
    // The searched functions take parameters of the whole curve, takeAround takes those of the
    // arc. If local 0 of this arc is 5 on the curve, the shift is 5, and a maximum found at 5.3 is
    // looked at as local 0.3. One shift must hold for the whole arc.
    const double shift = curve_->CreateParam(from, arc).GetParam() - from;
    const VekMathInterval piece(from + shift, to + shift);
    // The ends are taken directly, since a curvature that rises or falls all along is largest at
    // one of them, where its derivative need not vanish.
    takeAround(arc, from, from, to);
    // Shared by all the searches of this piece, so each result is read before the next search
    // starts.
    VekMathSetOfPointsND maxima(1);
    MaximizeFunctionX(curvature, piece, maxima, &search.list, configuration_.Get());
    for (int i = 0; i < maxima.GetNumberOfPoints(); ++i) takeAround(arc, maxima[i][0] - shift, from, to);
    // With a sign, it leaps from side to side, and a search may miss the largest one of a short stretch. All maxima
    // without sign are on the way.
    if (pcurve_ && orientation_ != 0) {
      // Places found here are still valued by take with the signed curvature, so a strong bend to
      // the wrong side cannot win.
      MaximizeFunctionX(unsignedCurvature, piece, maxima, &every.list, configuration_.Get());
      for (int i = 0; i < maxima.GetNumberOfPoints(); ++i) takeAround(arc, maxima[i][0] - shift, from, to);
    }
    // In a cusp the curvature jumps to infinity, and a search for its maxima may miss that.
    MinimizeFunctionX(speed, piece, maxima, &search.list, configuration_.Get());
    for (int i = 0; i < maxima.GetNumberOfPoints(); ++i) takeAround(arc, maxima[i][0] - shift, from, to);
    takeAround(arc, to, from, to);
  };
  const std::vector<VekArcPart> parts = VekGetArcParts(*curve_, limits_);
  for (auto [arc, from, to] : parts) {
    // Counts from 0 whatever the first arc is: arcs 3, 4 and 5 report 0, 1 and 2 of 3.
    CheckInterrupt(arc - parts.front().arc, static_cast<int>(parts.size()));
    // On a surface it may jump where the curve enters another patch.
    std::vector<double> kinks;
    curve_->FindKinks(arc, 2, from, to, kinks);
    constexpr double kBeside = 1e-11;  // of the arc: there the curve answers for that side
    // Worked out before the loop, because from moves on with each kink and the distance would
    // shrink with it.
    const double aside = kBeside * (to - from);
    for (const double kink : kinks) {
      // Relies on kinks in ascending order. A kink at 0.4 in an arc from 0 to 1 gives one piece up
      // to just before 0.4 and one from just after it. A kink right at the start has no piece
      // before it and only moves from.
      if (kink - aside > from) searchSmooth(arc, from, kink - aside);
      // Without the limit, a kink at the end of the arc would put the last piece beyond it. Here
      // from is a copy, so parts stays as it was.
      from = std::min(kink + aside, to);
    }
    // The rest after the last kink, or the whole arc when there is none.
    searchSmooth(arc, from, to);
  }
  return 0;
}

// Leaves param untouched when the last run found no place, so a caller should set it beforehand.
void VekMaxCurveCurvatureCx2::GetMaxCurvatureParam(VekCrvParam& param) const {
  if (place_) param = *place_;
}

void VekMaxCurveCurvatureCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (!curve_) {
    out << "No input curve specified (STREAM_ERROR)\n";
    return;
  }
  if (configuration_.Get())
    out << "\nSoftwareConfiguration has OzmLevel " << GetOzmLevel(configuration_.Get(), "");
  else
    out << "\nSoftwareConfiguration is NULL";
  out << "\nInput curve : " << curve_->IsA() << "_" << curve_->GetPersistentTag()
      << "\n   CrvLimits of input curve:\n       Low : " << limits_.GetLowParam()
      << "\n       High : " << limits_.GetHighParam() << "\n   _iOrientation :"
      << (orientation_ == 0  ? " iOrient_NO."
          : orientation_ < 0 ? " iOrient_NEG."
                             : " iOrient_POS.")
      << "\n   _iModeEval :" << (pcurve_ ? " SurfacicMode." : " SpaceMode.") << "\n";
}

void VekMaxCurveCurvatureCx2::DumpOutput(VekOzmOutput& out) {
  out << "MaxCurvature = " << maxCurvature_ << "\n";
  if (place_) out << "oParam : " << place_->GetParam() << "\n";
}

// Shows the value from the record, not the one of this operator, which the other DumpOutput
// prints.
void VekMaxCurveCurvatureCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  double recorded = 0;
  ScaleManager::ReadDouble(ScaleManager::GetScaleManager(this), stream, -1, recorded, "_MaxCurvature");
  out << "   MaxCurvatureRef:" << recorded << "\n";
}

VekOzmOperator::VekCheckDiagnostic VekMaxCurveCurvatureCx2::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out, "To Implement.");
}

// The loader below reads in this same order: flag, curve, orientation, limits, configuration. A
// change here needs the same change there.
void VekMaxCurveCurvatureCx2::WriteInput(VekOzmStream& stream) {
  VekGeometry* curve = const_cast<VekCurve*>(curve_);
  stream.WriteBoolean(pcurve_ != nullptr, "OnSurface");
  stream.WriteGeometryZ9(&curve, 1);
  stream.WriteShort(orientation_, "_iOrientation");
  stream.WriteCrvLimits(limits_, curve_, "_iCrvLimits");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Records the value but not its place, so ValidateOutput has only the value to compare.
void VekMaxCurveCurvatureCx2::WriteOutput(VekOzmStream& stream) { stream.WriteDouble(maxCurvature_, "_MaxCurvature"); }

uchar VekMaxCurveCurvatureCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Counts as passed before anything is read from the stream.
  if (ScaleManager::GetScaleManager(this) && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  double recorded = 0;
  ScaleManager::ReadDouble(ScaleManager::GetScaleManager(this), stream, -1, recorded, "_MaxCurvature");
  const VekTolerance& tolerance = curve_ ? curve_->GetToleranceObject() : VekGetDefaultTolerance();
  const double difference = std::fabs(maxCurvature_ - recorded);
  // Curvature is one over the radius, so a small change d of a radius r changes it by about d / (r
  // * r), and the allowance grows with the square of the value. With scale 1 and resolution 1e-6,
  // a recorded 10 may differ by (100 + 1) * 1e-6 = 1.01e-4. The term with the scale leaves some
  // room when the recorded value is 0.
  if (difference > (recorded * recorded + 1 / tolerance.Scale()) * (tolerance.Resolution() / tolerance.Scale())) {
    out << "Quick tests NOT completed successfully." << difference << "\n";
    return 0;
  }
  out << "Quick tests completed successfully.\n";
  return 1;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekMaxCurveCurvatureCx2(VekOzmStream& stream, short, short) {
  // Comes first because it decides which type the geometry behind it must have.
  const bool isOnSurface = stream.Read<bool>();
  VekScaledInput input(stream, "", "VekMaxCurveCurvatureCx2");
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(isOnSurface ? VekPCurve::kType : VekCurve::kType)))
    return nullptr;
  auto* curve = VekReadAs<VekCurve>(input.geometry);
  VekCrvLimits limits;
  // Read for a space curve too, though unused there: WriteInput always writes it, and skipping it
  // would shift all later reads.
  const short orientation = stream.Read<short>();
  ScaleManager::ReadCrvLimits(input.scale.get(), stream, curve, limits, nullptr, "_iCrvLimits");
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  // The cast down to a p-curve rests on the type check above, which used the same flag.
  return input.HandOver(std::unique_ptr<VekMaxCurveCurvature>(
      isOnSurface ? VekCreateMaxCurveCurvature(input.factory, configuration, static_cast<VekPCurve*>(curve), limits,
                                               orientation)
                  : VekCreateMaxCurveCurvature(input.factory, configuration, curve, limits)));
}
// Records under either name are read by the same function.
static const VekReplayLoader loaders[] = {{"VekMaxCurveCurvatureCx2", &VekLoadVekMaxCurveCurvatureCx2, 1},
                                          {"VekMaxCurveCurvature", &VekLoadVekMaxCurveCurvatureCx2}};

VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekCurve* curve, const VekCrvLimits& limits) {
  return new VekMaxCurveCurvatureCx2(factory, configuration, VekGivenOrNull(curve), limits);
}

VekMaxCurveCurvature* VekCreateMaxCurveCurvature(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPCurve* pcurve, const VekCrvLimits& limits,
                                                 short orientation) {
  return new VekMaxCurveCurvatureCx2(factory, configuration, VekGivenOrNull(pcurve), limits, orientation);
}
