// Record, replay, checks and dumps of the curve-surface intersection.

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeometryChecker.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPackedInput.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionCrvSurCx2.h"

using Debug = VekGeoOpDebug;
using ScaleManager = VekGeoQBRScaleManager;

namespace {

// The first version of the layout that has each item, or has it in its present form.
enum Version : short {
  // Recorded streams are read by these numbers, so a value in use must not change. A new item
  // takes the next number, and kNewest moves along with it.
  kOldest = 1,
  kHasPack = 2,
  kHasTryOnly = 3,
  kHasConfiguration = 4,
  kHasExitCheck = 5,
  kHasBooleans = 6,
  kHasLimitsOfResults = 7,
  kNewest = 7
};

bool ReadFlag(VekOzmStream& stream, int version) {
  uchar value = 0;
  // The call has to match the way the flag was written, or the items after it are read from the
  // wrong place.
  version >= kHasBooleans ? stream.ReadBoolean(value) : stream.ReadUChar(value);
  return value != 0;
}

// Loops over the results leave the cursors before the first one.
template <class Operator, class Action>
void ForEachPoint(Operator& op, Action action) {
  // The operator's own cursor moves here, so an action can use the getters directly but must not
  // move that cursor itself. The number passed starts at 1.
  int i = 0;
  for (op.BeginningPoint(); op.NextPoint();) action(++i);
  op.BeginningPoint();
}

// GetPCurve creates the p-curves that are not stored yet, so even a walk for a dump can add
// geometry to the factory. The action may get a null.
template <class Operator, class Action>
void ForEachPCurve(Operator& op, Action action) {
  int i = 0;
  for (op.BeginningCurve(); op.NextCurve();) action(++i, op.GetPCurve());
  op.BeginningCurve();
}

void AddPCurve(VekGeometryPack& pack, VekPCurve* pcurve, bool withLimits) {
  // Nulls are left out, so a pack may hold fewer curves than there are solutions.
  if (!pcurve) return;
  withLimits ? pack.AddCurve(pcurve, pcurve->GetLimits()) : pack.AddCurve(pcurve);
}

}  // namespace

// --- Inputs

void VekIntersectionCrvSurCx2::WriteInput(VekOzmStream& stream) {
  // The order of the writes is the newest layout. ReadStreamHeaderInfo takes the configuration and
  // the pack off the stream and ReadInput the rest, so a change here needs its match there, under
  // a new version.
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  // The surface limits travel inside the pack, which is why ReadInput reads them separately only
  // for layouts without one.
  pack.AddCurve(curve_), pack.AddSurface(surface_, surLimits_);
  pack.Stream(stream);
  stream.WriteDouble(crvLimits_.GetLowParam());
  stream.WriteDouble(crvLimits_.GetHighParam());
  stream.WriteDouble(tolerance_);
  stream.WriteBoolean(options_.admissibleInit);
  if (options_.admissibleInit) {
    // The option can be on without places. A count of 0 is then written, and ReadInput turns the
    // option on again from it.
    const int count = admissible_ ? admissible_->GetNumberOfPoints() : 0;
    stream.WriteLong(count);
    // Three coordinates are written for each row, whatever the dimension of the set, as ReadInput
    // rebuilds rows of three.
    for (int i = 0; i < count; ++i)
      for (int k = 0; k < 3; ++k) stream.WriteDouble((*admissible_)[i][k]);
  }
  // ReadInput takes these six in the same order.
  for (const bool option :
       {options_.confusionBetweenZeros, options_.noPointAtConfusionExtremity != 0, options_.extremities,
        options_.extremityAdjust, options_.borderSolutions, options_.tryOnlyConfusion})
    stream.WriteBoolean(option);
  // Written even if they were never set, so that the place of the items behind them does not
  // depend on an option.
  for (const Point& end : expected_) stream.WriteCrvParam(end.w, curve_), stream.WriteSurParam(end.uv, surface_);
  stream.WriteBoolean(options_.checkConfusionExit);
  // The flag tells the reader whether a box follows.
  stream.WriteBoolean(!searchBox_.IsEmpty());
  if (!searchBox_.IsEmpty()) stream.WriteBox(searchBox_);
  stream.WriteBoolean(options_.mixedSolutions);
  stream.WriteBoolean(options_.expensiveSurface);
}

void VekIntersectionCrvSurCx2::ReadInput(VekOzmStream& stream, int version, VekGeoQBRScaleManager* scale) {
  // Tied to the operator first, since the destructor deletes it from there and ValidateOutput and
  // DumpOutput fetch it again for their own reading.
  ScaleManager::SetScaleManager(this, scale);
  if (version < kHasPack) {
    const VekSurLimits limits = ScaleManager::ReadSurLimits(scale, stream, surface_);
    SetSurfaceLimits(limits);
  }
  const double low = ScaleManager::ReadDouble(scale, stream, 1);
  const double high = ScaleManager::ReadDouble(scale, stream, 1);
  // Going through SetCurveLimits cuts the recorded limits by the rule of the operator's level.
  SetCurveLimits(VekCrvLimits(curve_->CreateParam(low), curve_->CreateParam(high)));
  SetTolerance(ScaleManager::ReadDouble(scale, stream, 1));
  if (ReadFlag(stream, version)) {
    const int count = stream.Read<int>();
    VekMathSetOfPointsND places(3);
    for (int i = 0; i < count; ++i) {
      double wuv[3];
      for (double& value : wuv) ScaleManager::ReadDouble(scale, stream, 1, value);
      places.AddPoint(wuv);
    }
    // Called for a count of 0 as well, because the option itself has to be on.
    SetAdmissibleInit(places);
  }
  options_.confusionBetweenZeros = ReadFlag(stream, version);
  // Only whether this was zero is recorded, so a replay gets 0 or 1.
  options_.noPointAtConfusionExtremity = ReadFlag(stream, version);
  options_.extremities = ReadFlag(stream, version);
  options_.extremityAdjust = ReadFlag(stream, version);
  options_.borderSolutions = ReadFlag(stream, version);
  // Older layouts end here. Options that are not read keep the values they have.
  if (version < kHasTryOnly) return;
  options_.tryOnlyConfusion = ReadFlag(stream, version);
  ScaleManager* const ofEnds = options_.tryOnlyConfusion ? scale : nullptr;  // otherwise they were never set
  // The ends are read even when the option is off, to bring the stream to the next item.
  for (Point& end : expected_) {
    ScaleManager::ReadCrvParam(ofEnds, stream, curve_, end.w);
    ScaleManager::ReadSurParam(ofEnds, stream, surface_, end.uv);
  }
  if (version >= kHasExitCheck) options_.checkConfusionExit = ReadFlag(stream, version);
  // The search box and the last two options came with the same version as the booleans, so one
  // number covers them all.
  if (version < kHasBooleans) return;
  if (ReadFlag(stream, version)) ScaleManager::ReadBox(scale, stream, searchBox_);
  options_.mixedSolutions = ReadFlag(stream, version);
  options_.expensiveSurface = ReadFlag(stream, version);
}

// Reads what has to be known before an operator can be built, and returns the scale manager that
// ReadInput needs afterwards. Success shows in the factory, curve and surface, which the loader
// tests, and not in the returned pointer.
VekGeoQBRScaleManager* VekIntersectionCrvSurCx2::ReadStreamHeaderInfo(VekOzmStream& stream, short version,
                                                                      VekGeoFactory*& factory,
                                                                      VekSoftwareConfiguration*& configuration,
                                                                      VekCurve*& curve, VekSurface*& surface,
                                                                      VekSurLimits& limits) {
  // Cleared before the first return, so that a failure leaves nulls for the caller to test.
  factory = nullptr, configuration = nullptr, curve = nullptr, surface = nullptr;
  if (version < kOldest) return nullptr;
  if (version >= kHasConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  if (version >= kHasPack) {
    VekPackedInput input(stream, configuration);
    // WriteInput puts exactly one curve and one surface into the pack, so other counts mean that
    // the stream holds something else.
    if (input.pack.GetNumberOfCurves() != 1 || input.pack.GetNumberOfSurfaces() != 1) return nullptr;
    factory = input.factory;
    curve = input.pack.GetCurve(), surface = input.pack.GetSurface(limits);
    // Released to the caller, since it would otherwise go with the local input at the return.
    return input.scale.release();
  }
  VekGeometry* geometry[2] = {nullptr, nullptr};
  stream.ReadGeometryZ9(geometry, 2, "InputGeometry");
  // The curve comes first and the surface second. Their types are tested here because the stream
  // gives them as plain geometry.
  if (!geometry[0] || !geometry[1] || !geometry[0]->IsATypeOf(VekCurve::kType) ||
      !geometry[1]->IsATypeOf(VekSurface::kType))
    return nullptr;
  factory = geometry[0]->GetFactory();
  auto* scale = new ScaleManager(factory);
  ScaleManager::ApplyScaleAndCheck(scale, VekUnicodeString("VekIntersectionCrvSur"));
  // The manager returned here replaces the one passed in, and the scaled objects below are taken
  // from it.
  scale = ScaleManager::KeepForReplay(scale, factory);
  curve = VekReadAs<VekCurve>(ScaleManager::GetScaledObject(scale, geometry[0]));
  surface = VekReadAs<VekSurface>(ScaleManager::GetScaledObject(scale, geometry[1]));
  // These hold just until ReadInput, which finds the recorded limits in the stream for such old
  // layouts.
  limits = surface->GetLimits();
  return scale;
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionCrvSur(VekOzmStream& stream, short /*level*/,
                                                                       short version) {
  VekGeoFactory* factory;
  VekSoftwareConfiguration* configuration;
  VekCurve* curve;
  VekSurface* surface;
  VekSurLimits limits;
  VekGeoQBRScaleManager* const scale =
      VekIntersectionCrvSurCx2::ReadStreamHeaderInfo(stream, version, factory, configuration, curve, surface, limits);
  // Tested before the operator is built, since ReadInput uses the curve and the surface without
  // asking again.
  if (VekReportIf(!factory || !curve || !surface)) return nullptr;
  // Owned here while the input is read, so an exception does not leak the operator. The caller
  // owns it after the release.
  auto op = std::make_unique<VekIntersectionCrvSurCx2>(factory, configuration, curve, surface);
  // Replaces the limits that the constructor took from the surface. It has to come before
  // ReadInput, which may set older recorded ones.
  op->SetSurfaceLimits(limits);
  op->ReadInput(stream, version, scale);
  return op.release();
}
// Constructed when the library is loaded, which ties the operator's name to its load function and
// the newest layout.
static const VekReplayLoader loader("VekIntersectionCrvSur", &VekLoadVekIntersectionCrvSur, kNewest);

// --- Results

void VekIntersectionCrvSurCx2::WriteOutput(VekOzmStream& stream) {
  // The counts come first, then the points, then the pack of p-curves. ValidateOutput and the
  // DumpOutput that takes a stream read in this order.
  stream.WriteLong(GetNumberOfPoints());
  stream.WriteLong(GetNumberOfCurves());
  ForEachPoint(*this, [&](int) {
    stream.WriteCrvParam(GetCurveParam(), curve_);
    stream.WriteSurParam(GetSurfaceParam(), surface_);
  });
  // Without curves no pack is written, and the readers skip it by the same test.
  if (GetNumberOfCurves() == 0) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  ForEachPCurve(*this, [&](int, VekPCurve* pcurve) { AddPCurve(pack, pcurve, true); });
  pack.Stream(stream);
}

// Compares recorded results with the present ones and returns 1 if they agree. The operator must
// have run before, and the p-curves are created during the comparison.
uchar VekIntersectionCrvSurCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  if (scale && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  // Different counts end the comparison at once, with nothing further read from the stream.
  if (!VekIsSameNumber(out, "points", points, GetNumberOfPoints()) ||
      !VekIsSameNumber(out, "curves", curves, GetNumberOfCurves()))
    return 0;
  out << " @@ Same numbers of point or/and curve solution.\n";
  // For the oldest layout the counts are all that is compared.
  if (version < kHasPack) return 1;
  if (VekReportIf(!GetFactory())) return 0;
  // Points have to agree within the resolution itself. The pair of tolerances goes to the
  // comparison of the packs: with a resolution of 0.001 they are 0.001 and 0.005.
  const double warning = GetFactory()->GetResolution(), error = 5 * warning;
  uchar isValid = 1;
  if (points > 0) {
    out << "**** Compare all the CrvParams and SurParams with the reference"
        << " Error tolerance = " << error << " and warning tolerance = " << warning << "\n";
    // Each present point can serve one reference, so two equal references need two points and
    // cannot both settle on the same one.
    std::vector<bool> isMatched(points_.size(), false);
    for (int i = 0; i < points; ++i) {  // in any order
      const VekCrvParam w = ScaleManager::ReadCrvParam(scale, stream, curve_);
      const VekSurParam uv = ScaleManager::ReadSurParam(scale, stream, surface_);
      size_t k = 0;
      // Curve parameters are compared directly but surface places in 3D. If the loop runs to the
      // end, k equals the size and there is no match.
      for (; k < points_.size(); ++k) {
        const Point& point = points_[k];
        // A pole has many parameters.
        if (!isMatched[k] && std::fabs(point.w - w) <= warning &&
            surface_->EvalPoint(point.uv).DistanceTo(surface_->EvalPoint(uv)) <= warning)
          break;
      }
      if (k < points_.size()) {
        isMatched[k] = true;
        continue;
      }
      out << " !! Error !! : No match for reference point stored as: \n\t" << Debug::StringFromCurveParam(w) << ", "
          << Debug::StringFromSurParam(uv) << "\n";
      // The loop goes on, which lists further mismatches and also brings the stream to the pack
      // behind the points.
      isValid = 0;
    }
  }
  if (curves > 0) {
    VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
    recorded.UnStream(stream, scale != nullptr);
    std::vector<unsigned> kinds;
    for (int i = 0; i < std::min(curves, recorded.GetNumberOfCurves()); ++i)
      kinds.push_back(recorded.GetCurve()->GetType());
    // Each GetCurve above moved the pack on to its next curve, so it is wound back before Compare
    // reads it.
    recorded.Beginning();
    // From this level a circle in a plane gives a p-circle, so a type that does not occur among
    // the recorded ones counts as a difference. Below it the types are not compared.
    const bool comparesKinds = level_ >= VekOzmVersionLevel_IntCrvSur_PCircleCreation_Step1;
    ForEachPCurve(*this, [&](int, VekPCurve* pcurve) {
      if (!pcurve) return;
      // Limits are added if the recorded layout has them, so that both packs hold the same kind of
      // entry.
      AddPCurve(current, pcurve, version >= kHasLimitsOfResults);
      if (!comparesKinds || std::ranges::find(kinds, pcurve->GetType()) != kinds.end()) return;
      out << " !! Error !! : Curve Type is different.\n";
      isValid = 0;
    });
    if (current.Compare(&recorded, &out, error, warning) != VekCheckOK) isValid = 0;
  }
  return isValid;
}

// --- Checks

VekOzmOperator::VekCheckDiagnostic VekIntersectionCrvSurCx2::CheckOutput(VekOzmOutput& out) {
  // Without a factory there is no resolution to measure by.
  if (!GetFactory()) {
    out << "ERROR: _Factory is NULL\n";
    return VekCheckError;
  }
  const double resolution = GetFactory()->GetResolution();
  VekWriteBanner(out, "******************", "** CheckOutput  **");
  if (GetNumberOfPoints() > 0 && !surface_) {
    out << "ERROR: _Surface is NULL\n";
    return VekCheckError;
  }
  int errors = 0, warnings = 0;
  ForEachPoint(*this, [&](int) {
    out << "@@@@Compare the points created with the CrvParam and the SurParam\n";
    // Both parameters of a result should give the same place. With a resolution of 0.001, a gap of
    // 0.003 is a warning and one of 0.006 an error.
    const double gap = curve_->EvalPoint(GetCurveParam()).DistanceTo(surface_->EvalPoint(GetSurfaceParam()));
    if (gap > 5 * resolution) {
      out << " !! Error !!: points are not confused.\n";
      ++errors;
    } else if (gap > resolution) {
      out << " ! Warning !: " << gap << " between the points.\n";
      ++warnings;
    }
  });
  for (BeginningCurve(); NextCurve();) {
    VekPCurve* const pcurve = GetPCurve();
    if (!pcurve) {
      out << " Error : GetPCurve() returns NULL.\n";
      continue;
    }
    out << " ** Validity test of " << Debug::StringForID(pcurve) << "\n";
    const VekGeometryChecker::Findings found =
        VekGeometryChecker::Check(GetFactory(), configuration_.Get(), pcurve, out, true);
    errors += found.errors, warnings += found.warnings;
    out << " ** \n";
    // GetEdgeCurve uses the p-curve stored just before and pairs it with the curve, so the gap
    // shows how far the two are apart.
    VekEdgeCurve* const edge = GetEdgeCurve();
    if (!edge) continue;
    const double gap = edge->GetMaxGap();
    if (gap > resolution) {
      const bool isError = gap > 5 * resolution;
      out << " ** Validity test of " << Debug::StringForID(edge)
          << (isError ? "; Max gap bigger than 5 resolutions.\n" : "; Max gap bigger than resolution.\n");
      // The condition picks the counter itself, which is then raised.
      ++(isError ? errors : warnings);
    }
    // The edge was made for this check and is removed again. The counts run over all results so
    // far, so after a first finding the later edges stay in the factory too.
    if (errors == 0 && warnings == 0) GetFactory()->Remove(edge);
  }
  out << "***** End of checkoutput : " << warnings << " warnings and " << errors << " errors. \n";
  // GetEdgeCurve and the loop work on the shared cursor, so both cursors are put back before the
  // first result.
  BeginningPoint(), BeginningCurve();
  // One error outweighs any number of warnings.
  return errors ? VekCheckError : warnings ? VekCheckWarning : VekCheckOK;
}

// --- Dumps

void VekIntersectionCrvSurCx2::Dump(VekOzmOutput& out) {
  Debug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  // The general information above is written even if an input is missing, but the limits and
  // options are not.
  if (!curve_ || !surface_) return VekOzmnull();
  double low[2], high[2];
  // Both lower bounds come first, then both upper ones, with u before v in each pair.
  surLimits_.GetExtremities(low[0], low[1], high[0], high[1]);
  out << "\nCurve: " << Debug::StringForID(curve_) << " limits = [ " << crvLimits_.GetLowParam() << ", "
      << crvLimits_.GetHighParam() << "]\n"
      << "Surface: " << Debug::StringForID(surface_) << " limits = U in [" << low[0] << ", " << high[0] << "], V in ["
      << low[1] << ", " << high[1] << "]\n"
      << "\n========= Options =========\n\n"
      << "  Tolerance = " << tolerance_ << "\n";
  const struct {
    const char* label;
    bool isOn;
  } options[] = {{"  Admissible init             : ", options_.admissibleInit},
                 {"  ConfusionBetweenZeros       : ", options_.confusionBetweenZeros},
                 {"  NoPointAtConfusionExtremity : ", options_.noPointAtConfusionExtremity != 0},
                 {"  Extremities                 : ", options_.extremities},
                 {"  ExtremityAdjust             : ", options_.extremityAdjust},
                 {"  BorderSolutions             : ", options_.borderSolutions},
                 {"  TryOnlyConfusion            : ", options_.tryOnlyConfusion},
                 {"  ExpensiveSurface            : ", options_.expensiveSurface}};
  for (const auto& option : options) out << option.label << Debug::StringFromVekBoolean(option.isOn, 2) << "\n";
}

void VekIntersectionCrvSurCx2::DumpOutput(VekOzmOutput& out) {
  if (!surface_ || !GetFactory()) return VekOzmnull();
  out << "NbPoints   = " << GetNumberOfPoints() << "\n"
      << "NbCurves   = " << GetNumberOfCurves() << "\n";
  // SetPrecision returns the former value, which is put back at the end so that later output by
  // others looks as before.
  const int precision = out.SetPrecision(12);
  if (GetNumberOfPoints() > 0) out << "\n";
  ForEachPoint(*this, [&](int i) {
    out << " ** Point " << i << ": has signature " << Debug::StringFromIntersectionSign(GetPointSign()) << "\n"
        << "\t curve param     (w) = " << Debug::StringFromCurveParam(GetCurveParam()) << "\n"
        << "\t surface param (u,v) = " << Debug::StringFromSurParam(GetSurfaceParam()) << "\n"
        << "\t   --> 3D point      = " << Debug::StringFromVector(surface_->EvalPoint(GetSurfaceParam())) << "\n";
  });
  ForEachPCurve(*this, [&](int i, VekPCurve* pcurve) {
    out << " ** Curve " << i << ": " << Debug::StringForID(pcurve) << "\n";
    // A solution whose p-curve could not be made is still listed, without its surface.
    if (pcurve) out << "      lying on " << Debug::StringForID(pcurve->GetSurface()) << "\n";
  });
  // Places 1 and 2 of a row are u and v. The curve parameter at 0 is not needed to draw on the
  // surface.
  for (int i = 0; admissible_ && i < admissible_->GetNumberOfPoints(); ++i)
    Debug::DrawPointOnSurface(surface_, (*admissible_)[i][1], (*admissible_)[i][2]);
  out.SetPrecision(precision);
}

// Shows recorded results straight from the stream, in the order of WriteOutput, without touching
// those of the operator. The curve and surface still have to be set, as the parameters are read
// against them.
void VekIntersectionCrvSurCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const int precision = out.SetPrecision(12);
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  out << "Version of the stream : " << version << "\n"
      << "NbPoints   = " << points << "\n"
      << "NbCurves   = " << curves << "\n";
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  // For layouts without a pack the dump ends with the counts.
  for (int i = 1; i <= points && version >= kHasPack; ++i) {
    const VekCrvParam w = ScaleManager::ReadCrvParam(scale, stream, curve_);
    const VekSurParam uv = ScaleManager::ReadSurParam(scale, stream, surface_);
    // The local parameter belongs to the arc named beside it, while the global one runs over the
    // whole curve.
    out << " ** Point " << i << " : curve param = " << w.GetLocalParam() << " on arc " << w.GetArc()
        << " , globalparam = " << w.GetParam() << "\n"
        << "     surface param (u,v) = ( " << uv.GetParamU() << " , " << uv.GetParamV() << " )\n";
  }
  if (curves > 0 && version >= kHasPack) {
    VekGeometryPack recorded(configuration_.Get(), nullptr);
    recorded.UnStream(stream, scale != nullptr);
    // The pack's own count is used, since null p-curves were left out when it was written.
    for (int i = 1; i <= recorded.GetNumberOfCurves(); ++i) {
      const VekCurve* const curve = recorded.GetCurve();
      out << " ** Curve " << i << " : " << Debug::StringForID(curve) << "\n";
      // The pack gives plain curves, so the type is tested before the cast that reaches the
      // surface.
      if (curve->IsATypeOf(VekPCurve::kType))
        out << "    lying on " << Debug::StringForID(static_cast<const VekPCurve*>(curve)->GetSurface()) << "\n";
    }
  }
  out.SetPrecision(precision);
}
