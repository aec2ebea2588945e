// Record, replay, checks and dumps of the curve-curve intersection.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekGeometryChecker.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "VekWriteBanner.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/intersection/VekIntersectionCrvCrvCx2.h"

namespace {

using Output = VekOzmOutput;

// Both DumpOutput overloads print through here, so computed and recorded parameters come out in
// one layout and can be compared as text. Point and side are numbers from 1, not array indices.
void DumpParam(Output& out, int point, int side, const VekCrvParam& param) {
  out << "**Point " << point << ": param sur la curve" << side << " = " << param.GetLocalParam() << " sur l'arc "
      << param.GetArc() << " , globalparam = " << param.GetParam() << "\n";
}

// The loops over the results leave the cursors before the first one.
template <class Operator, class Action>
void ForEachPoint(Operator& op, Action action) {
  // The action gets ranks from 1 and reads the current point through the operator's cursor, so it
  // must not move that cursor itself. With no points the action is not run.
  int i = 0;
  for (op.BeginningPoint(); op.NextPoint();) action(++i);
  op.BeginningPoint();
}

// Works like ForEachPoint, but hands over the edge as well. The edge can be null, which is why
// CheckOutput and the first DumpOutput test it before use.
template <class Operator, class Action>
void ForEachEdgeCurve(Operator& op, Action action) {
  int i = 0;
  for (op.BeginningCurve(); op.NextCurve();) {
    // GetEdgeCurve needs these two for its results; the actions get only the edge.
    VekPointOnEdgeCurve *start, *end;
    action(++i, op.GetEdgeCurve(start, end));
  }
  op.BeginningCurve();
}

}  // namespace

// --- Inputs

void VekIntersectionCrvCrvCx2::WriteInput(VekOzmStream& stream) {
  // The curves go first, in the order 1, 2, because ReadStreamHeaderInfo must have them before an
  // operator can be built. ReadInput then takes up the stream right after this pack.
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (int i = 0; i < 2; ++i) given_[i] ? pack.AddCurve(curve_[i], *given_[i]) : pack.AddCurve(curve_[i]);
  pack.Stream(stream);
  stream.WriteDouble(tolerance_);
  // Each option takes one byte, so values must fit in 0 to 255. ReadInput fills options_ by
  // position from the same six bytes: a new or moved option has to change in both places, and it
  // changes the stream layout.
  for (const int option : {options_.confusionSearch, options_.extremitiesSearch, options_.reconvergence,
                           options_.fastIntersection, int{options_.force3D}, int{options_.planeMethod}})
    stream.WriteUChar(static_cast<uchar>(option));
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
}

// Expects the stream just behind the curve pack, so ReadStreamHeaderInfo must have run on it
// first. The reads below mirror the writes of WriteInput one for one.
void VekIntersectionCrvCrvCx2::ReadInput(VekOzmStream& stream, int /*version*/, VekGeoQBRScaleManager* scale) {
  // Attaching the manager to this operator lets ValidateOutput and the stream version of
  // DumpOutput find it later with GetScaleManager(this).
  VekGeoQBRScaleManager::SetScaleManager(this, scale);
  VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, tolerance_);
  uchar options[6];
  for (uchar& option : options) stream.ReadUChar(option);
  options_ = {options[0], options[1], options[2], options[3], options[4], options[5]};
  // Replaces the configuration given at construction, which is null when the operator comes from
  // the replay loader.
  configuration_ = VekConfigurationRef(VekExtOzmReplay::UnStreamConfig(stream));
}

// Reads the part of the input that the constructor needs. A null result is no sign of failure, as
// there may be no scale manager; callers must test curve1 instead, which stays null when the pack
// does not hold exactly two curves.
VekGeoQBRScaleManager* VekIntersectionCrvCrvCx2::ReadStreamHeaderInfo(VekOzmStream& stream, short /*version*/,
                                                                      VekGeoFactory*& factory, VekCurve*& curve1,
                                                                      VekCurve*& curve2, VekCrvLimits& limits1,
                                                                      VekCrvLimits& limits2) {
  VekPackedInput input(stream, nullptr);
  curve1 = curve2 = nullptr;
  if (VekReportIf(input.pack.GetNumberOfCurves() != 2)) return nullptr;
  factory = input.factory;
  // Successive GetCurve calls walk through the pack, and the comma fixes their order, so curve1 is
  // the one written first.
  curve1 = input.pack.GetCurve(limits1), curve2 = input.pack.GetCurve(limits2);
  // Release hands the manager to the caller; otherwise it would be destroyed together with input
  // on return.
  return input.scale.release();
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionCrvCrv(VekOzmStream& stream, short /*level*/,
                                                                       short version) {
  // Must start as null, because ReadStreamHeaderInfo leaves the factory untouched when it gives up
  // early. It sets both curves to null itself.
  VekGeoFactory* factory = nullptr;
  VekCurve *curve1, *curve2;
  VekCrvLimits limits1, limits2;
  VekGeoQBRScaleManager* scale =
      VekIntersectionCrvCrvCx2::ReadStreamHeaderInfo(stream, version, factory, curve1, curve2, limits1, limits2);
  if (!curve1 || !factory) return nullptr;
  // The unique_ptr owns the operator while the rest of the input is read, so an exception there
  // does not leak it. The caller owns it after release.
  auto op = std::make_unique<VekIntersectionCrvCrvCx2>(factory, nullptr, curve1, curve2);
  op->ReadInput(stream, version, scale);
  op->UseLimits(&limits1, &limits2);
  return op.release();
}
// This object is constructed during static initialisation and passes on the operator name with its
// load function, so nothing here calls the loader directly.
static const VekReplayLoader loader("VekIntersectionCrvCrv", &VekLoadVekIntersectionCrvCrv);

// --- Results

void VekIntersectionCrvCrvCx2::WriteOutput(VekOzmStream& stream) {
  // Both counts lead the stream, since readers need them to know how many parameters follow and
  // whether a pack comes after them. Three points give six parameters, curve 1 before curve 2 for
  // each point.
  stream.WriteLong(GetNumberOfPoints());
  stream.WriteLong(GetNumberOfCurves());
  ForEachPoint(*this, [&](int) {
    for (int i = 0; i < 2; ++i) stream.WriteCrvParam(GetCurveParam(curve_[i], i + 1), curve_[i]);
  });
  // Without curves no pack is written at all, and both readers skip UnStream on the same
  // condition.
  if (GetNumberOfCurves() == 0) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  ForEachEdgeCurve(*this, [&](int, VekEdgeCurve* edge) { pack.AddCurve(edge); });
  pack.Stream(stream);
}

uchar VekIntersectionCrvCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // With a scale manager and a closed configuration the output is accepted before anything is read
  // or compared.
  if (scale && VekGeoQBRScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  if (VekReportIf(!GetFactory())) return 0;
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  // Results are paired by rank, so with different counts the comparison below would make no sense.
  if (!VekIsSameNumber(out, "points", points, GetNumberOfPoints()) ||
      !VekIsSameNumber(out, "curves", curves, GetNumberOfCurves()))
    return 0;
  out << " @@ Same numbers of point or/and curve solution.\n";
  // With a resolution of 0.001, parameters 0.0005 apart pass, 0.003 apart print a warning and
  // 0.006 apart an error. Warning and error alike make the result 0.
  const double warning = GetFactory()->GetResolution(), error = 5 * warning;
  uchar isValid = 1;
  if (points > 0)
    out << "**** Compare all the CrvParams and SurParams with the reference"
        << " Error tolerance = " << error << " and warning tolerance = " << warning << "\n";
  ForEachPoint(*this, [&](int) {
    for (int i = 0; i < 2; ++i) {
      // Every recorded parameter must be read, even for a match, or the next read would start at
      // the wrong place and the curve pack could not be found.
      const VekCrvParam recorded = VekGeoQBRScaleManager::ReadCrvParam(scale, stream, curve_[i]);
      const double apart = std::fabs(recorded.GetParam() - GetCurveParam(curve_[i], i + 1).GetParam());
      if (apart <= warning) continue;
      out << (apart > error ? " !! Error !! : CurveParam is different from the reference."
                            : " ! Warning ! : CurveParams are not exactly the same.");
      isValid = 0;
    }
  });
  if (curves > 0) {
    VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
    recorded.UnStream(stream, scale != nullptr);
    ForEachEdgeCurve(*this, [&](int, VekEdgeCurve* edge) { current.AddCurve(edge); });
    if (current.Compare(&recorded, &out, error, warning) != VekCheckOK) isValid = 0;
  }
  return isValid;
}

// --- Checks

VekOzmOperator::VekCheckDiagnostic VekIntersectionCrvCrvCx2::CheckInput(VekOzmOutput& out) {
  VekCheckDiagnostic worst = VekCheckOK;
  for (int i = 0; i < 2; ++i) {
    const char* const name = i ? " _Curve2" : " _Curve1";
    // A null curve never reaches the checker; fixed findings stand in for its result.
    const VekGeometryChecker::Findings found =
        curve_[i] ? VekGeometryChecker::Check(GetFactory(), configuration_.Get(), curve_[i], out, false)
                  : VekGeometryChecker::Findings{1, 0};
    if (found.warnings > 0) {
      out << found.warnings << " warning(s) found on" << name << "\n";
      // The maximum keeps an error already found on curve 1 when curve 2 has only warnings.
      worst = std::max(worst, VekCheckWarning);
    }
    if (found.errors > 0) {
      out << name << " not valid : " << found.errors << " error(s) found\n";
      worst = VekCheckError;
    }
    if (given_[i] && given_[i]->IsEmpty()) {
      out << (i ? " _LimitsOnCurve[1] is empty." : "_LimitsOnCurve[0] is empty.") << "\n";
      worst = VekCheckError;
    }
  }
  return worst;
}

// Needs no recorded reference: it tests whether the results agree with each other and whether the
// edges pass the geometry checker.
VekOzmOperator::VekCheckDiagnostic VekIntersectionCrvCrvCx2::CheckOutput(VekOzmOutput& out) {
  VekWriteBanner(out, "******************", "** CheckOutput  **");
  if (!GetFactory()) {
    out << "ERROR! _Factory is NULL\n";
    return VekCheckError;
  }
  const double resolution = GetFactory()->GetResolution();
  int errors = 0, warnings = 0;
  ForEachPoint(*this, [&](int) {
    out << "@@@@Compare the points created with the CrvParam on each curve\n";
    // The two parameters of a point are evaluated on their own curves, and the gap is measured in
    // space. With a resolution of 0.001, a gap of 0.003 counts as a warning and 0.006 as an error.
    const double gap =
        curve_[0]->EvalPoint(GetCurveParam(curve_[0], 1)).DistanceTo(curve_[1]->EvalPoint(GetCurveParam(curve_[1], 2)));
    if (gap > 5 * resolution) {
      out << " !! Error !!: points are not confused.\n";
      ++errors;
    } else if (gap > resolution) {
      out << " ! Warning !: " << resolution << " between the points.\n";
      ++warnings;
    }
  });
  ForEachEdgeCurve(*this, [&](int, VekEdgeCurve* edge) {
    if (!edge) {
      out << " Error : GetEdgeCurve() returns NULL.\n";
      return;
    }
    out << " ** Test validite de " << VekGeoOpDebug::StringForID(edge) << "\n";
    const VekGeometryChecker::Findings found =
        VekGeometryChecker::Check(GetFactory(), configuration_.Get(), edge, out, true);
    errors += found.errors, warnings += found.warnings;
    out << " ** \n";
  });
  out << "***** End of checkoutput : " << warnings << " warnings and " << errors << " errors. \n";
  // One error outweighs any number of warnings.
  return errors ? VekCheckError : warnings ? VekCheckWarning : VekCheckOK;
}

// --- Dumps

void VekIntersectionCrvCrvCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  for (int i = 0; i < 2; ++i) {
    if (VekReportIf(!curve_[i])) continue;
    out << (i ? " _Curve2  = " : " _Curve1  = ") << VekGeoOpDebug::StringForID(curve_[i]) << "\n";
    if (given_[i]) out << " Limits = [" << given_[i]->GetLowParam() << " ; " << given_[i]->GetHighParam() << "]\n";
  }
  // The type test must come before the cast, since static_cast verifies nothing and only edge
  // curves have a maximal gap.
  for (int i = 0; i < 2; ++i)
    if (curve_[i] && curve_[i]->IsATypeOf(VekEdgeCurve::kType))
      out << (i ? " MaxGap_Curve2 = " : " MaxGap_Curve1 = ") << static_cast<VekEdgeCurve*>(curve_[i])->GetMaxGap()
          << "\n";
}

void VekIntersectionCrvCrvCx2::DumpOutput(VekOzmOutput& out) {
  out << "NbPoints   = " << GetNumberOfPoints() << "\n"
      << "NbCurves   = " << GetNumberOfCurves() << "\n";
  ForEachPoint(*this, [&](int rank) {
    for (int i = 0; i < 2; ++i) DumpParam(out, rank, i + 1, GetCurveParam(curve_[i], i + 1));
    out << "\n";
  });
  // The stability text appears only from this level on, so configurations of a lower level keep
  // their dump without it.
  const bool tellsStability = GetOzmLevel(configuration_.Get(), "VekIntersectionCrvCrvCx2::DumpOutput") >=
                              VekOzmVersionLevel_VekIntersectionCrvCrvCx2_StabConf;
  ForEachEdgeCurve(*this, [&](int rank, VekEdgeCurve* edge) {
    if (!edge) return VekOzmnull();
    out << " ** Curve " << rank << " : " << VekGeoOpDebug::StringForID(edge) << "\n";
    if (tellsStability)
      out << (GetTangentialWarningDiagnostic() ? "\n Cette confusion est stable !"
                                               : "\n Cette confusion est instable !")
          << "\n";
  });
}

// Prints what the stream holds, not the operator's own results, and so must follow the layout of
// WriteOutput: counts, parameters by point and curve, then the pack if there are curves.
void VekIntersectionCrvCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  int points, curves;
  stream.ReadLong(points), stream.ReadLong(curves);
  out << "Version de la stream : " << version << "\n"
      << "NbPoints   = " << points << "\n"
      << "NbCurves   = " << curves << "\n";
  VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  for (int rank = 1; rank <= points; ++rank)
    for (int i = 0; i < 2; ++i) {
      const VekCrvParam recorded = VekGeoQBRScaleManager::ReadCrvParam(scale, stream, curve_[i]);
      DumpParam(out, rank, i + 1, recorded);
    }
  if (curves == 0) return;
  VekGeometryPack recorded(configuration_.Get(), nullptr);
  recorded.UnStream(stream, scale != nullptr);
  // GetCurve moves on to the next curve at each call, so it is called just once per pass.
  for (int rank = 1; rank <= recorded.GetNumberOfCurves(); ++rank)
    out << " ** Curve " << rank << " : " << VekGeoOpDebug::StringForID(recorded.GetCurve()) << "\n";
}
