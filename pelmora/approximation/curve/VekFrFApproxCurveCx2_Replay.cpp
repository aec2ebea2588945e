// Record, replay and dumps of the curve approximation.

#include <cmath>

#include "VekApproxInputGeoInfo.h"
#include "VekCurve.h"
#include "VekFrFStreamUtil.h"
#include "VekIdOf.h"
#include "VekKnotVector.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekWriteBanner.h"
#include "pelmora/approximation/VekFrFApproxCurveCx2.h"
#include "pelmora/framework/VekCheckNotImplemented.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The loader refuses any other version, so this number has to change whenever the items in
// WriteInput or their order do.
constexpr short kRecordVersion = 4;

void WriteResult(VekOzmOutput& out, const VekCurve* curve, double deviation) {
  if (curve)
    out << "Result Curve : " << VekGeoOpDebug::StringForID(curve) << "\n";
  else
    out << "Result Curve : none\n";
  out << "Deviation = " << deviation << "\n";
}

}  // namespace

const VekString* VekFrFApproxCurveCx2::GetOperatorId() { return VekIdOf<"VekFrFApproxCurveCx2">(); }

// Null means that this operator cannot be recorded. WriteInput uses input_ without a check and
// relies on this one.
VekExtOzmReplay* VekFrFApproxCurveCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  if (!GetFactory() || !input_ || !input_->IsStreamable(kRecordVersion)) return nullptr;
  return VekMakeRecordable(levelOfRuntime, versionOfStream, kRecordVersion);
}

void VekFrFApproxCurveCx2::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (input_) input_->Dump(out);
  out << "Tolerance : " << tolerance_ << "\nMaximum degree : " << maxDegree_ << "\nMinimum degree : " << minDegree_
      << "\nMinimize no. of arcs : " << int{minimizesArcs_} << "\nMaximum no. of segments " << maxSegments_
      << "\nInternal min Length : " << minLength_ << "\nSide Continuity : " << side_
      << "\nSide Continuity left : " << left_ << "\nSide Continuity right : " << right_
      << "\nInternal Continuity : " << innerContinuity_ << "\nTolerance in 3D : " << int{toleranceIn3D_}
      << "\nDouble Insertion : " << int{doubleInsertion_} << "\nC0 Knots : " << int{keepsBreaks_}
      << "\nKeep Multiplicities : " << keepMultiplicities_ << "\n";
  // These collections count from 1. Both lists print under the same label, the preferred cuts
  // first, and the numbers start again at 1 for the second list.
  for (const VekRawColldouble* cuts : {&preferredCuts_, &firstCuts_})
    for (int i = 1; i <= cuts->Size(); ++i) out << "PreferenceCut" << i << " : " << (*cuts)[i] << "\n";
}

void VekFrFApproxCurveCx2::DumpOutput(VekOzmOutput& out) { WriteResult(out, result_, deviation_); }

// Reads in the order in which WriteOutput writes: the deviation, then the pack. The deviation is
// printed as recorded, with no scale applied.
void VekFrFApproxCurveCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const double deviation = stream.Read<double>();
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  WriteResult(out, pack.GetNumberOfCurves() ? pack.GetCurve() : nullptr, deviation);
}

VekOzmOperator::VekCheckDiagnostic VekFrFApproxCurveCx2::CheckOutput(VekOzmOutput& out) {
  return VekCheckNotImplemented(out);
}

// The order of these calls is the format of the stream. VekLoadVekFrFApproxCurveCx2 reads the same
// items one after the other, so a change here needs the same change there.
void VekFrFApproxCurveCx2::WriteInput(VekOzmStream& stream) {
  VekFrFStreamUtil::WriteSoftwareConfiguration(stream, configuration_.Get());
  input_->Write(stream, GetFactory(), configuration_.Get());
  stream.WriteDouble(tolerance_);
  stream.WriteDouble(minLength_);
  VekFrFStreamUtil::WriteListOfDouble(stream, preferredCuts_);
  VekFrFStreamUtil::WriteListOfDouble(stream, firstCuts_);
  // The loader unpacks these eight numbers by position, as it does the four flags below; swapping
  // two of them would set the wrong options without an error.
  const int numbers[] = {maxDegree_, minDegree_, maxSegments_,     side_,
                         left_,      right_,     innerContinuity_, keepMultiplicities_};
  stream.WriteLong(numbers, std::size(numbers));
  const uchar flags[] = {minimizesArcs_, toleranceIn3D_, doubleInsertion_, keepsBreaks_};
  stream.WriteBoolean(flags, std::size(flags));
  stream.WriteKnotVector(knots_.get());
}

// Rebuilds the operator from what WriteInput wrote, using the same setters as other callers. Gives
// null when the version differs or the input cannot be read.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekFrFApproxCurveCx2(VekOzmStream& stream, short,
                                                                      short versionOfStream) {
  if (VekReportIf(versionOfStream != kRecordVersion)) return nullptr;
  VekSoftwareConfiguration* const configuration = VekFrFStreamUtil::ReadSoftwareConfiguration(stream);
  VekReplayedInput replay;
  std::unique_ptr<VekApproxInputGeoInfo> input = VekApproxInputGeoInfo::Read(stream, configuration, replay);
  if (VekReportIf(!input)) return nullptr;
  // Available once Read has filled replay. Tolerance, smallest length and cuts have to follow the
  // scale of the replayed input: at a ratio of 0.001, a tolerance of 0.1 becomes 0.0001 and a cut
  // at 250 moves to 0.25. Degrees, counts and continuities are not scaled.
  const double ratio = replay.GetRatio();
  const double tolerance = stream.Read<double>();
  const double minLength = stream.Read<double>();
  VekRawColldouble preferred, first;
  VekFrFStreamUtil::ReadListOfDouble(stream, preferred);
  VekFrFStreamUtil::ReadListOfDouble(stream, first);
  for (double& cut : preferred) cut *= ratio;
  for (double& cut : first) cut *= ratio;
  int numbers[8];
  uchar flags[4];
  stream.ReadLong(numbers, std::size(numbers));
  stream.ReadBoolean(flags, std::size(flags));
  const auto [maxDegree, minDegree, maxSegments, side, left, right, innerContinuity, keepMultiplicities] = numbers;
  const auto [minimizesArcs, toleranceIn3D, doubleInsertion, keepsBreaks] = flags;
  VekKnotVector* knots = nullptr;
  stream.ReadKnotVector(knots);
  // Takes over the raw pointer at once, so that it is freed on leaving. SetKnotVector makes its
  // own copy.
  const std::unique_ptr<VekKnotVector> ownedKnots(knots);

  auto op = std::make_unique<VekFrFApproxCurveCx2>(replay.factory, configuration, std::move(input), ratio * tolerance);
  op->SetInternalMinLength(ratio * minLength);
  op->SetPreferenceCuts(preferred);
  op->SetFirstRankPreferenceCuts(first);
  // Has to come before the setters for degrees and segments. With keepMultiplicities 1 it
  // overwrites those values, and the recorded ones, which were written after all setters had run,
  // must win.
  if (knots) op->SetKnotVector(knots, keepMultiplicities);
  op->SetMaximumDegree(maxDegree, minimizesArcs);
  op->SetMinDegree(minDegree);
  op->SetMaximumNumberOfSegments(maxSegments);
  // SetSideContinuities works out side_ again from the two ends, so the recorded side just decides
  // whether to call it.
  if (side != -1) op->SetSideContinuities(left, right);
  op->SetInternalContinuity(innerContinuity);
  if (toleranceIn3D) op->SetToleranceIn3D();
  if (doubleInsertion) op->SetDoubleInsertion();
  if (keepsBreaks) op->SetC0Knots();
  return replay.HandOver(std::move(op));
}
// Registers the loader during static initialization, under the same name that GetOperatorId gives.
static const VekReplayLoader loader("VekFrFApproxCurveCx2", &VekLoadVekFrFApproxCurveCx2);

// The deviation goes first because DumpOutput and ValidateOutput read it before they unpack the
// curve.
void VekFrFApproxCurveCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteDouble(deviation_);
  VekGeometryPack pack(configuration_.Get(), GetFactory());
  pack.AddCurve(result_);
  pack.Stream(stream);
}

// Compares this run with the recorded one, first by deviation and then by curve. Gives 0 as soon
// as the deviations differ by more than tolerance_, without looking at the curves.
uchar VekFrFApproxCurveCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekWriteBanner(out, " ********************** ", " ** Validate output  ** ");
  const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // The recorded deviation is a length, so it is brought to the scale of this run before the
  // comparison: 0.02 at a ratio of 0.1 becomes 0.002. Without a scale manager it is taken as it
  // stands.
  double deviation = stream.Read<double>();
  if (scale) deviation *= scale->GetScaleRatio();
  // Written as a negated comparison so that a deviation that is not a number fails as well.
  if (!(std::fabs(deviation - deviation_) <= tolerance_)) return 0;
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), GetFactory());
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  present.AddCurve(result_);
  return present.Compare(&recorded, &out) == VekCheckOK;
}
