// The dumps of a confusion of two curves, and its record.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekLine.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmIsUnderQBR.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPointOnCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "VekUnicodeString.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/distance/VekInclusionPtCrvImp.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasMapping = 2, kHasDetection = 3, kHasOptions = 4, kNewest = 4 };

using Debug = VekGeoOpDebug;
using ScaleManager = VekGeoQBRScaleManager;

VekUnicodeString Say(bool value) { return Debug::StringFromVekBoolean(value, 2); }

// The gap is kept as a square, so the root is written only where there is something to take it of.
void WriteConfusion(VekOzmOutput& out, bool confusion, double squareGap) {
  out << "Confusion = " << Say(confusion) << "\n   with max-gap (square): " << squareGap << "\n";
  if (squareGap > 0) out << "     --> max gap: " << std::sqrt(squareGap) << "\n";
}

}  // namespace

// The loader at the end is registered under this same name, which is not the name of the class, so
// the two must change together.
const VekString* VekConfusionCrvCrvCx2::GetOperatorId() { return VekIdOf<"VekConfusionCrvCrv">(); }
VekGeoOpTimer* VekConfusionCrvCrvCx2::GetTimer() { return VekTimerOf<"VekConfusionCrvCrv">(); }

// --- Texts

void VekConfusionCrvCrvCx2::Dump(VekOzmOutput& out) {
  Debug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  if (!stretches_[0].curve || !stretches_[1].curve) return VekOzmnull();
  for (const int i : {0, 1})
    out << "Curve-" << i << ": " << Debug::StringForID(stretches_[i].curve)
        << "\n   limits: " << Debug::StringFromCurveLimits(VekCrvLimits(stretches_[i].start, stretches_[i].end))
        << "\n";
  out << "\n";
  for (const int i : {0, 1}) out << "ECrv-" << i << ": " << Debug::StringForID(stretches_[i].edgeCurve) << "\n";
  // This tolerance already contains the margin, unlike the one that WriteInput records.
  out << "\nTolerance = " << tolerance_ << "\n\nOptions:\n  Fill param-mapping is : " << Say(mapping_)
      << "\n  Confusion test        : " << Say(confusionTest_)
      << "\n  Verification test     : " << Say(verificationTest_)
      << "\n  Extremity test        : " << Say(extremityTest_)
      << "\n  Only propagation      : " << Say(onlyPropagation_) << "\n";
}

// Reads the items in the order in which WriteOutput puts them, so the two methods must change
// together. Records before kHasMapping end after the gap, and the count follows only if there was
// a mapping.
void VekConfusionCrvCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  uchar confusion = 0;
  stream.ReadUChar(confusion);
  const double squareGap = stream.Read<double>();
  out << " Stream version : " << version << "\n\n";
  WriteConfusion(out, confusion, squareGap);
  if (version < kHasMapping) return;
  const bool hasMapping = stream.Read<bool>();
  if (!hasMapping) return;
  const int count = stream.Read<int>();
  out << "\n Param mapping has " << count << " points\n";
}

void VekConfusionCrvCrvCx2::DumpOutput(VekOzmOutput& out) {
  out << "\n";
  WriteConfusion(out, confusion_, maxSquareGap_);
  if (!confusion_ && farPairs_) {
    out << "\nParameters with a large gap:\n";
    for (int i = 0; i < farPairs_->GetNumberOfPoints(); ++i)
      out << "  " << Debug::StringFromDoubleArray((*farPairs_)[i], 2) << "\n";
  }
  if (confusion_ && mapping_) out << "\n Param mapping has " << mapping_->GetNumberOfPoints() << " points\n";
  // The text above is written in each case, while drawing needs a factory and is left out under
  // QBR.
  if (!GetFactory() || VekOzmIsUnderQBR::IsUnderQBR()) return;

  const int* const colours[2] = {Debug::_Colour_Yellow, Debug::_Colour_Green};
  const char* const names[2] = {"C0", "C1"};
  for (const int i : {0, 1}) {
    const Stretch& s = stretches_[i];
    if (!s.curve) continue;
    Debug::DrawCurveLimits(s.curve, VekCrvLimits(s.start, s.end), colours[i]);
    Debug::CreateLabel(VekUnicodeString("CONF_CC"), VekUnicodeString(names[i]), s.curve);
    // The count becomes 0 when there are no far pairs or a confusion was found, so the set is not
    // touched then. Coordinate i of a pair belongs to curve i.
    for (int k = 0; k < (farPairs_ && !confusion_ ? farPairs_->GetNumberOfPoints() : 0); ++k)
      Debug::DrawPointOnCurve(s.curve, (*farPairs_)[k][i], colours[i]);
  }
  if (confusion_ && mapping_) DrawMapping();
}

// The points that belong together, each with its tangent.
void VekConfusionCrvCrvCx2::DrawMapping() const {
  // ComputeConfusion converts the pairs only if both edge curves are given, so the same condition
  // tells which curves the parameters belong to.
  const bool isOnEdge = stretches_[0].edgeCurve && stretches_[1].edgeCurve;
  const int* const colours[2] = {Debug::_Colour_Yellow, Debug::_Colour_Green};
  for (const Stretch& s : stretches_)
    if (!s.curve || std::fabs(s.end - s.start) < GetModelTolerance().Epsg()) return;
  for (int k = 0; k < mapping_->GetNumberOfPoints(); ++k)
    for (const int i : {0, 1}) {
      const VekCurve* curve = isOnEdge ? stretches_[i].edgeCurve : stretches_[i].curve;
      Debug::DrawPointAndTangentOnCurve(curve, (*mapping_)[k][i], colours[i]);
    }
}

// --- Checks

VekOzmOperator::VekCheckDiagnostic VekConfusionCrvCrvCx2::CheckOutput(VekOzmOutput& out) {
  VekOzmOutput& trace = VekOzmOutput::GetOut();
  const VekCurve* curves[2] = {stretches_[0].curve, stretches_[1].curve};
  // Without a confusion, the far pairs have to prove that the curves really part. Without such
  // pairs there is nothing to check, and the result is OK.
  if (!confusion_) {
    if (!farPairs_) {
      trace << "No confusion found and no information on the position of the max-gap --> no check\n";
      return VekCheckOK;
    }
    trace << "No confusion found --> check the max gap is larger than tolerance\n";
    // The limit lies Epsg below the tolerance, so a place found right at the border is not refused
    // for rounding.
    const double limit = tolerance_ - GetModelTolerance().Epsg(), reach = 10 * tolerance_;
    const auto tell = [&](double distance, const double* pair) {
      out << "Computed gap at is too small (" << distance << ")\n  at: " << Debug::StringFromDoubleArray(pair, 2)
          << "\n";
    };
    VekCheckDiagnostic result = VekCheckOK;
    for (int i = 0; i < farPairs_->GetNumberOfPoints(); ++i) {
      const double* pair = (*farPairs_)[i];
      const VekMathPoint point = curves[0]->EvalPoint(curves[0]->CreateParam(pair[0]));
      const double distance = point.DistanceTo(curves[1]->EvalPoint(curves[1]->CreateParam(pair[1])));
      // The two points of the pair are themselves too close, so the pair shows no separation and
      // the check ends at once.
      if (distance < limit) {
        tell(distance, pair);
        return VekCheckError;
      }
      // Then the second curve is searched for a place nearer to the point than its partner. If
      // nothing lies within reach, least stays at ten times the tolerance, above the limit, and
      // the pair holds. A failure here is noted, but the other pairs are still examined.
      double least = reach;
      VekInclusionPtCrvImp inclusion(GetFactory(), configuration_.Get(), point, curves[1], reach);
      inclusion.Run();
      while (inclusion.NextPoint()) least = std::min(least, inclusion.GetDistance());
      if (least < limit) {
        tell(distance, pair);
        result = VekCheckError;
      }
    }
    return result;
  }
  if (!mapping_) return VekCheckOK;
  trace << "Checking the Param Mapping...\n";
  // A mapping converted to edge curves has to be evaluated on them, or its parameters would give
  // other points.
  if (stretches_[0].edgeCurve && stretches_[1].edgeCurve)
    for (const int i : {0, 1}) curves[i] = stretches_[i].edgeCurve;
  bool isValid = true;
  for (int i = 0; i < mapping_->GetNumberOfPoints(); ++i) {
    const double* pair = (*mapping_)[i];
    // After the first pair beyond the tolerance the rest are no longer evaluated, as the result
    // can't change. An empty mapping is valid.
    isValid = isValid && curves[0]
                                 ->EvalPoint(curves[0]->CreateParam(pair[0]))
                                 .DistanceTo(curves[1]->EvalPoint(curves[1]->CreateParam(pair[1]))) <= tolerance_;
  }
  out << (isValid ? "Param Mapping OK!\n" : "Param Mapping not valid!\n");
  return isValid ? VekCheckOK : VekCheckError;
}

// Compares the run with the recorded output and returns 1 if they agree and 0 if not. The answers
// must be the same; the gaps are compared only if both found a confusion.
uchar VekConfusionCrvCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  ScaleManager* const manager = ScaleManager::GetScaleManager(this);
  // With a closed configuration nothing is read or compared, and the output is accepted.
  if (manager && ScaleManager::IsClosedConfig(configuration_.Get(), out)) return 1;
  uchar confusion = 0, hasMapping = 0;
  int count = 0;
  stream.ReadUChar(confusion);
  const double recorded = ScaleManager::ReadDouble(manager, stream, 2);
  if (version >= kHasMapping) {
    stream.ReadBoolean(hasMapping);
    if (hasMapping) stream.ReadLong(count);
  }
  if (static_cast<bool>(confusion) != confusion_) {
    out << "Computed confusion does not match the reference one\n  _Confusion (out): " << Say(confusion_)
        << "\n  _Confusion (ref): " << Say(confusion) << "\n";
    return 0;
  }
  // Both say that there is no confusion, so the gap, which may be just the starting value, has no
  // meaning to compare.
  if (!confusion_) return 1;
  const VekTolerance& model = GetModelTolerance();
  const double difference = std::fabs(std::sqrt(maxSquareGap_) - std::sqrt(recorded));
  // These messages only inform; the result depends on the comparison at the end.
  if (maxSquareGap_ > recorded)
    out << "Bigger gap found: better? Difference between Max Gaps: " << difference << "\n";
  else if (recorded > maxSquareGap_)
    out << "Smaller gap found: worse? Difference between Max Gaps: " << difference << "\n";
  // With a tolerance of 0.1 and a scale of 1, the second term is 0.001. If that exceeds
  // RelativeEpsilon, the squared gaps may differ by about a millionth of their size. SquareEpsg
  // keeps the bound above zero, so two gaps of exactly 0 agree.
  const double relative = std::max(model.RelativeEpsilon(), 0.01 * tolerance_ / model.Scale());
  return std::fabs(recorded - maxSquareGap_) < (maxSquareGap_ + model.SquareEpsg()) * relative * relative;
}

// --- Record

void VekConfusionCrvCrvCx2::WriteInput(VekOzmStream& stream) {
  // VekLoadVekConfusionCrvCrv reads these items back in the same order. A new item belongs at the
  // end, with its own Version value, so that older records can still be read.
  const Stretch &s1 = stretches_[0], &s2 = stretches_[1];
  // Bit 1 stands for the first edge curve and bit 2 for the second. The loader needs this to know
  // which stretch a single edge curve belongs to.
  stream.WriteShort(static_cast<short>((s1.edgeCurve ? 1 : 0) + (s2.edgeCurve ? 2 : 0)), "TypeEdgeCurve");
  VekGeometry* geometry[4] = {const_cast<VekCurve*>(s1.curve), const_cast<VekCurve*>(s2.curve)};
  int count = 2;
  // Edge curves follow the two curves without gaps, so the third geometry belongs to the second
  // stretch if only that one has an edge curve.
  for (const Stretch& s : stretches_)
    if (s.edgeCurve) geometry[count++] = const_cast<VekEdgeCurve*>(s.edgeCurve);
  stream.WriteLong(count, "NbGeometry");
  stream.WriteGeometryZ9(geometry, count, "InputGeometry");
  // Writes the tolerance as given, because the constructor adds the margin again on loading;
  // tolerance_ would count it twice.
  stream.WriteDouble(GetGivenTolerance());
  for (const Stretch& s : stretches_) {
    stream.WriteDouble(s.start.GetParam());
    stream.WriteDouble(s.end.GetParam());
  }
  stream.WriteBoolean(mapping_ != nullptr);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // detectsInvalid_ comes first because the loader reads it from version 3 on, and the other five
  // only from version 4.
  for (const bool option :
       {detectsInvalid_, confusionTest_, onlyPropagation_, verificationTest_, extremityTest_, reducedStep_})
    stream.WriteBoolean(option);
}

void VekConfusionCrvCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteUChar(confusion_ ? 1 : 0);
  // Stored as a square, as ValidateOutput expects. Of the mapping only the number of pairs is
  // recorded, not the pairs.
  stream.WriteDouble(maxSquareGap_);
  stream.WriteBoolean(mapping_ != nullptr);
  if (mapping_) stream.WriteLong(mapping_->GetNumberOfPoints());
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConfusionCrvCrv(VekOzmStream& stream, short,
                                                                    short versionOfStream) {
  const short edgeCurves = stream.Read<short>();
  int count = stream.Read<int>();
  // The count must fit the bits: for 2, only the second edge curve is there, which gives 2 + 0 + 1
  // = 3 geometries. This is tested before the geometry is read with that count.
  const int expected = 2 + (edgeCurves & 1) + (edgeCurves >> 1 & 1);
  if (VekReportIf(edgeCurves < 0 || edgeCurves > 3 || count != expected)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekConfusionCrvCrvCx2", count);
  if (!input.geometry) return nullptr;
  const std::vector<VekGeometry*>& geometry = input.all;
  // The first two must be curves and the rest edge curves. Testing this here allows the typed
  // reads that follow.
  for (size_t i = 0; i < geometry.size(); ++i)
    if (VekReportIf(!geometry[i]->IsATypeOf(i < 2 ? VekCurve::kType : VekEdgeCurve::kType))) return nullptr;

  const VekCurve* const curves[2] = {VekReadAs<VekCurve>(geometry[0]), VekReadAs<VekCurve>(geometry[1])};
  const VekEdgeCurve* edges[2] = {};
  // next moves on only when an edge curve is present. With bits 2, geometry 2 goes to the second
  // stretch and the first keeps null.
  for (size_t i = 0, next = 2; i < 2; ++i)
    if (edgeCurves & 1 << i) edges[i] = VekReadAs<VekEdgeCurve>(geometry[next++]);
  double tolerance = 0, params[4] = {};
  ScaleManager::ReadDouble(input.scale.get(), stream, 1, tolerance);
  for (double& param : params) ScaleManager::ReadDouble(input.scale.get(), stream, 1, param);
  uchar hasMapping = 0;
  VekSoftwareConfiguration* configuration = nullptr;
  // Records of version 1 have neither the mapping flag nor a configuration, so the operator then
  // gets a null configuration.
  if (versionOfStream >= kHasMapping) {
    stream.ReadBoolean(hasMapping);
    VekExtOzmReplay::UnStreamConfig(stream, configuration);
  }
  auto op = std::make_unique<VekConfusionCrvCrvCx2>(
      input.factory, configuration, curves[0], curves[1], tolerance, curves[0]->CreateParam(params[0]),
      curves[0]->CreateParam(params[1]), curves[1]->CreateParam(params[2]), curves[1]->CreateParam(params[3]), edges[0],
      edges[1]);
  // The operator does not own its mapping, so the set is handed to the replay context for
  // deletion. Without a context nothing would own it, and the run goes without a mapping.
  if (VekExtOzmReplay* replay = stream.GetReplayContext(); replay && hasMapping) {
    auto* pairs = new VekMathSetOfPointsND(2);
    replay->AddToolsToDelete(pairs);
    op->FillParamMapping(pairs);
  }
  // The version is tested before the read, since an older record has no such item and the stream
  // would get out of step.
  if (versionOfStream >= kHasDetection)
    if (stream.Read<bool>()) op->SetDetectInvalidMergedCurve();
  if (versionOfStream >= kHasOptions) {
    // The order is that of WriteInput after the detection flag. The first four options are
    // switched off when recorded as false, while the reduced step is switched on when recorded as
    // true; otherwise the operator keeps its own setting.
    uchar options[5] = {};
    for (uchar& option : options) stream.ReadBoolean(option);
    if (!options[0]) op->UnsetConfusionTest();
    if (!options[1]) op->UnsetOnlyPropagation();
    if (!options[2]) op->UnsetVerificationTest();
    if (!options[3]) op->SetNonExtremityTest();
    if (options[4]) op->SetReducedStep();
  }
  // Separation is not part of the record, so it is turned on for each replay. CheckOutput can then
  // test a far pair where no confusion is found.
  op->KeepSeparation();
  return input.HandOver(std::move(op));
}
// Registers the loading function when the program's static objects are built. kNewest must rise
// with each item added to the record, as the loader chooses what to read by version.
static const VekReplayLoader loader("VekConfusionCrvCrv", &VekLoadVekConfusionCrvCrv, kNewest);
