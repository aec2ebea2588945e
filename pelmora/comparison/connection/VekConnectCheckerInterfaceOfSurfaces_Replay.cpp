// Record, replay and dumps of the check of a joint of two faces.

#include <algorithm>
#include <cmath>
#include <memory>

#include "VekConnectCheckerBounds.h"
#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short {
  // Version 1 records lack the smallest and largest gap: ReadResults then leaves both at their
  // initial values and ValidateOutput does not compare them.
  kHasExtremeGaps = 2,
  // Governs the comparison of angles and overlap flags. Older records hold both as well, so
  // ReadResults still reads them to reach the items behind them.
  kComparesAngles = 4,
  kComparesCurvatures = 5,
  // Also covers the new-specs number, the sample count and the convexity flags. From here on
  // ValidateOutput uses its narrower tolerances.
  kHasSamplingModes = 6,
  // Also covers the comb values of bit 32.
  kHasExactMode = 7,
  // Also covers the angle tolerance and the two curvature tolerances, read behind the same test.
  kHasEdgeType = 8,
  // The writers test no version, so this must name the layout they write. A new item needs its own
  // constant, a test in the loader or in ReadResults, and a higher value here; without the test,
  // older records would be read out of step.
  kNewest = 8,
};

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;
using Checker = VekConnectCheckerInterfaceOfSurfaces;

// The loader registration and VekScaledInput below use the same name, so keep them in step.
const VekString* Checker::GetOperatorId() { return VekIdOf<"VekConnectCheckerInterfaceOfSurfaces">(); }
VekGeoOpTimer* Checker::GetTimer() { return VekTimerOf<"VekConnectCheckerInterfaceOfSurfaces">(); }

// --- Inputs

void Checker::WriteInput(VekOzmStream& stream) {
  // The loader relies on this order in kKinds and in its uses of geometry[0] to geometry[6].
  // Exchanging two entries of one kind here alone would pass its type check and still swap the two
  // sides or the two ends.
  const VekGeometry* const inputs[7] = {sides_[0].surface, sides_[1].surface, edge_,           ends_[0],
                                        ends_[1],          sides_[0].pcurve,  sides_[1].pcurve};
  VekGeometry* geometry[7];
  for (int i = 0; i < 7; ++i) geometry[i] = const_cast<VekGeometry*>(inputs[i]);
  stream.WriteLong(7);
  stream.WriteGeometryZ9(geometry, 7, "InputGeometry");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // The loader needs the surface to read its limits back, so the geometry has to come earlier in
  // the stream.
  for (const Side& side : sides_) stream.WriteSurLimits(side.limits, side.surface);
  // These two shorts and the two extras become numbers[0] to numbers[3] in the loader, which
  // passes them on as o1, o2, extra1 and extra2.
  for (const Side& side : sides_) stream.WriteShort(static_cast<short>(side.orientation));
  for (const int extra : extra_) stream.WriteShort(static_cast<short>(extra));
  // A code for the sample count: 5 gives 0, 15 gives 1, 30 gives 2 and any other count gives 3.
  // The count itself follows further down, where the loader uses it for the open mode.
  stream.WriteShort(count_ == 5 ? 0 : count_ == 15 ? 1 : count_ == 30 ? 2 : 3);
  stream.WriteLong(evaluation_);
  stream.WriteShort(newSpecs_);
  stream.WriteBoolean(isOptimal_);
  stream.WriteBoolean(isOpen_);
  stream.WriteLong(count_);
  stream.WriteBoolean(isExact_);
  stream.WriteLong(exactSide_);
  stream.WriteLong(edgeType_);
  stream.WriteDouble(angleTolerance_);
  for (const double curvature : curvatureTolerances_) stream.WriteDouble(curvature);
}

// Rebuilds the operator by reading in the order of WriteInput, with the later items behind version
// tests. The result is null if the geometry has the wrong count or kind, the limits cannot be read
// or the factory function refuses. C linkage keeps the exported name unmangled.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCheckerInterfaceOfSurfaces(VekOzmStream& stream, short,
                                                                                      short version) {
  static constexpr unsigned kKinds[7] = {
      VekSurface::kType,          VekSurface::kType, VekEdgeCurve::kType, VekPointOnEdgeCurve::kType,
      VekPointOnEdgeCurve::kType, VekPCurve::kType,  VekPCurve::kType};
  if (VekReportIf(stream.Read<int>() != 7)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekConnectCheckerInterfaceOfSurfaces", 7);
  if (!input.geometry) return nullptr;
  const std::vector<VekGeometry*>& geometry = input.all;
  // The kinds are checked before VekReadAs converts the pointers below.
  for (size_t i = 0; i < 7; ++i)
    if (VekReportIf(!geometry[i]->IsATypeOf(kKinds[i]))) return nullptr;
  // Borrowed: input remains the owner, so this pointer must not be used after input is gone.
  ScaleManager* const scale = input.scale.get();
  const VekSurface* const surfaces[2] = {VekReadAs<VekSurface>(geometry[0]), VekReadAs<VekSurface>(geometry[1])};

  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  VekSurLimits limits[2];
  for (int i = 0; i < 2; ++i)
    if (!ScaleManager::ReadSurLimits(scale, stream, surfaces[i], limits[i])) return nullptr;
  short numbers[4], discretization = 0;
  for (short& number : numbers) stream.ReadShort(number);
  stream.ReadShort(discretization);
  const int evaluation = stream.Read<int>();
  // The two nulls are the boxes, which WriteInput does not record and VekCreateConnectChecker does
  // not check. The unique_ptr deletes the operator if a later read throws.
  std::unique_ptr<Checker> op(VekCreateConnectChecker(
      input.factory, configuration, VekReadAs<VekEdgeCurve>(geometry[2]), surfaces[0], surfaces[1], limits[0],
      limits[1], nullptr, nullptr, VekReadAs<VekPointOnEdgeCurve>(geometry[3]),
      VekReadAs<VekPointOnEdgeCurve>(geometry[4]), VekReadAs<VekPCurve>(geometry[5]), VekReadAs<VekPCurve>(geometry[6]),
      numbers[0], numbers[1], numbers[2], numbers[3]));
  if (!op) return nullptr;
  op->SetTypeOfEvaluation(evaluation);
  uchar isOptimal = 0, isOpen = 0;
  // All four values are read even if no setter needs them, because the next item starts right
  // behind them. For older records both flags stay 0.
  if (version >= kHasSamplingModes) {
    const short newSpecs = stream.Read<short>();
    stream.ReadBoolean(isOptimal);
    stream.ReadBoolean(isOpen);
    const int samples = stream.Read<int>();
    if (newSpecs) op->SetNewSpecs(newSpecs);
    if (isOptimal) op->SetOptimalSamplingMode();
    if (isOpen) op->SetOpenSamplingMode(samples);
  }
  // The code from WriteInput counts only without the other two modes, which is the case for every
  // record before version 6.
  if (!isOptimal && !isOpen) op->SetTypeOfDiscretization(discretization);
  if (version >= kHasExactMode) {
    const bool isExact = stream.Read<bool>();
    const int side = stream.Read<int>();
    if (isExact) op->SetExactG1MinMaxMode(isExact, side);
  }
  if (version >= kHasEdgeType) {
    double angle = 0, curvatures[2];
    const int edgeType = stream.Read<int>();
    stream.ReadDouble(angle);
    // A curvature is the inverse of a length, hence -1 where ReadResults passes 1 for lengths. The
    // angle has no length in it and is read unscaled.
    for (double& curvature : curvatures) ScaleManager::ReadDouble(scale, stream, -1, curvature);
    op->SetEdgeType(edgeType);
    op->SetStopOnAngleTolerance(angle);
    op->SetCurvatureTolerances(curvatures[0], curvatures[1]);
  }
  return input.HandOver(std::move(op));
}
// A static object, so the loader is registered during static initialization, together with the
// newest version it can read.
static const VekReplayLoader loader("VekConnectCheckerInterfaceOfSurfaces",
                                    &VekLoadVekConnectCheckerInterfaceOfSurfaces, kNewest);

// --- Results

// A run that failed early has no samples; its record has as many as it should have had.
void Checker::WriteOutput(VekOzmStream& stream) {
  // The padding is done on a copy, so recording leaves samples_ as the run left it.
  std::vector<Sample> samples = samples_;
  samples.resize(count_);
  const Extremes& e = extremes_;
  // 17 is 16 + 1, so either bit brings the gaps: an evaluation of 16 alone gives 16 & 17 = 16,
  // which counts as true. ReadResults, ValidateOutput and Tell use the same mask.
  if (evaluation_ & 17) {
    for (const Sample& sample : samples) stream.WriteDouble(sample.gap);
    stream.WriteDouble(e.minGap);
    stream.WriteDouble(e.maxGap);
  }
  if (evaluation_ & 2)
    for (const Sample& sample : samples) stream.WriteDouble(sample.angle);
  if (evaluation_ & 4)
    for (const Sample& sample : samples)
      stream.WriteDouble(sample.curvature), stream.WriteBoolean(sample.sameConvexity);
  if (evaluation_ & 8)
    for (const Sample& sample : samples) stream.WriteBoolean(sample.overlaps);
  // Four numbers for each sample come first, then eight extremes, with the end snapping [1] ahead
  // of the start snapping [0]. ReadResults repeats this order, so change both together.
  if (evaluation_ & 16) {
    for (const Sample& sample : samples)
      for (const double part : {sample.along[0], sample.along[1], sample.across[0], sample.across[1]})
        stream.WriteDouble(part);
    for (const double one : {e.maxAlong[0], e.maxAlong[1], e.minAlong[0], e.minAlong[1], e.maxAcross[0], e.maxAcross[1],
                             e.snapping[1], e.snapping[0]})
      stream.WriteDouble(one);
  }
  if (evaluation_ & 32)
    for (const Sample& sample : samples) stream.WriteDouble(sample.comb);
  if (isExact_) stream.WriteDouble(e.maxAngle), stream.WriteDouble(e.minAngle);
}

// Mirrors WriteOutput item by item. The stream does not say which blocks it holds: that follows
// from evaluation_, count_ and isExact_ of this operator, which must therefore already be set as
// they were for the recorded run. Items that an older version lacks keep their initial values.
Checker::Results Checker::ReadResults(VekOzmStream& stream, int version) const {
  ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  const auto readLength = [&](double& value) { ScaleManager::ReadDouble(scale, stream, 1, value); };
  Results results;
  results.samples.resize(count_);
  Extremes& e = results.extremes;
  if (evaluation_ & 17) {
    for (Sample& sample : results.samples) readLength(sample.gap);
    if (version >= kHasExtremeGaps) readLength(e.minGap), readLength(e.maxGap);
  }
  if (evaluation_ & 2)
    for (Sample& sample : results.samples) stream.ReadDouble(sample.angle);
  if (evaluation_ & 4)
    for (Sample& sample : results.samples) {
      // Read without scaling, since it is a ratio: Tell prints it in percent.
      stream.ReadDouble(sample.curvature);
      if (version >= kHasSamplingModes) stream.ReadBoolean(sample.sameConvexity);
    }
  if (evaluation_ & 8)
    for (Sample& sample : results.samples) stream.ReadBoolean(sample.overlaps);
  if (evaluation_ & 16) {
    for (Sample& sample : results.samples)
      for (double* const part : {&sample.along[0], &sample.along[1], &sample.across[0], &sample.across[1]})
        readLength(*part);
    for (double* const one : {&e.maxAlong[0], &e.maxAlong[1], &e.minAlong[0], &e.minAlong[1], &e.maxAcross[0],
                              &e.maxAcross[1], &e.snapping[1], &e.snapping[0]})
      readLength(*one);
  }
  if (version >= kHasExactMode && (evaluation_ & 32))
    for (Sample& sample : results.samples) stream.ReadDouble(sample.comb);
  if (version >= kHasExactMode && isExact_) stream.ReadDouble(e.maxAngle), stream.ReadDouble(e.minAngle);
  return results;
}

// Compares the results of this run with the recorded ones and returns true if all compared items
// agree. Items that the version lacks, or that were not compared at that version, are left out.
uchar Checker::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int version) {
  const Results old = ReadResults(stream, version);
  const double length = GetModelTolerance().Epsg() * (version < kHasSamplingModes ? 10 : 1);
  const double angle = version < kHasSamplingModes ? 0.01 : kSameAngle,
               curvature = version < kHasSamplingModes ? 0.01 : kSameCurvature;
  // The bound itself still agrees. A NaN on either side, or on both, does not, because comparisons
  // with NaN are false.
  const auto agree = [](double a, double b, double tolerance) { return std::fabs(a - b) <= tolerance; };
  // Padded as in WriteOutput, so a run that failed early can match its own record and the loop can
  // index up to count_.
  std::vector<Sample> samples = samples_;
  samples.resize(count_);
  const Extremes &e = extremes_, &f = old.extremes;
  bool isSame = true;
  for (int i = 0; i < count_; ++i) {
    const Sample &a = samples[i], &b = old.samples[i];
    if (evaluation_ & 17) isSame = isSame && agree(a.gap, b.gap, length);
    if (version >= kComparesAngles && (evaluation_ & 2)) isSame = isSame && agree(a.angle, b.angle, angle);
    if (version >= kComparesCurvatures && (evaluation_ & 4))
      isSame = isSame && agree(a.curvature, b.curvature, curvature);
    // The negations reduce each flag to true or false, so two different nonzero values still count
    // as equal.
    if (version >= kHasSamplingModes && (evaluation_ & 4)) isSame = isSame && !a.sameConvexity == !b.sameConvexity;
    // Half a degree in radians: 0.5 * pi / 180 = 0.00872664626. Tell prints these values as
    // radians too.
    if (version >= kHasExactMode && (evaluation_ & 32)) isSame = isSame && agree(a.comb, b.comb, 0.00872664626);
    if (version >= kComparesAngles && (evaluation_ & 8)) isSame = isSame && !a.overlaps == !b.overlaps;
    for (int k = 0; k < 2 && (evaluation_ & 16); ++k)
      isSame = isSame && agree(a.along[k], b.along[k], length) && agree(a.across[k], b.across[k], length);
  }
  if (version >= kHasExtremeGaps && (evaluation_ & 17))
    isSame = isSame && agree(e.minGap, f.minGap, length) && agree(e.maxGap, f.maxGap, length);
  for (int k = 0; k < 2 && (evaluation_ & 16); ++k)
    isSame = isSame && agree(e.maxAlong[k], f.maxAlong[k], length) && agree(e.minAlong[k], f.minAlong[k], length) &&
             agree(e.maxAcross[k], f.maxAcross[k], length) && agree(e.snapping[k], f.snapping[k], length);
  // No version test here: the loader switches the exact mode on only from version 7, where the
  // record has both angles.
  if (isExact_) isSame = isSame && agree(e.maxAngle, f.maxAngle, angle) && agree(e.minAngle, f.minAngle, angle);
  return isSame;
}

// Accepts any output; the comparison with the record is made in ValidateOutput.
VekOzmOperator::VekCheckDiagnostic Checker::CheckOutput(VekOzmOutput&) { return VekCheckOK; }

// --- Dumps

void Checker::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, configuration_.Get());
  if (newSpecs_) {
    out << " *** Z9R16 new specifications *** \n";
    if (isExact_) out << " G1 exact reconvergence mode is ON\n";
  }
  out << "Edge Curve: " << VekGeoOpDebug::StringForID(edge_);
  for (int i = 0; i < 2; ++i)
    out << "\nSurface " << i + 1 << ": " << VekGeoOpDebug::StringForID(sides_[i].surface)
        << "   Limits: " << VekGeoOpDebug::StringFromSurLimits(sides_[i].limits);
  for (int i = 0; i < 2; ++i) out << "\nPCurve " << i + 1 << ": " << VekGeoOpDebug::StringForID(sides_[i].pcurve);
  for (int i = 0; i < 2; ++i) {
    out << (i ? "\nPOEC (end  ): " : "\nPOEC (start): ") << VekGeoOpDebug::StringForID(ends_[i]);
    VekCrvParam at;
    // The parameter is printed only if both objects exist and the point has one on this edge, so
    // operators with null members can be dumped too.
    if (edge_ && ends_[i] && ends_[i]->GetParam(edge_, at)) out << " at " << at.GetParam();
  }
  out << "\nOrientations :\n";
  for (int i = 0; i < 2; ++i)
    out << "Orientation PCurve" << i + 1 << " vs Surf" << i + 1 << " : " << sides_[i].orientation << "\n";
  out << "\nNb sampling points: " << count_;
  if (isOptimal_) out << "\nOptimalSamplingMode ON";
  out << "\n";
}

// Writes an angle in both units: pi / 2 appears as 1.5708 radians and 90 degrees at six digits.
static void TellAngle(VekOzmOutput& out, double angle) {
  out << angle << " radians ( " << angle * VekRadianToDegree << " degrees )";
}

// Prints live and recorded results alike, which keeps both dumps comparable line by line. The bits
// of evaluation_ select the blocks, as in WriteOutput.
void Checker::Tell(VekOzmOutput& out, const Results& results) const {
  const std::vector<Sample>& samples = results.samples;
  const Extremes& e = results.extremes;
  // Writes the title once, then one line per sample, such as "gaps [0] = " followed by what the
  // given function writes. Without samples only the title appears.
  const auto tell = [&](const char* title, const char* line, const auto& write) {
    out << title;
    for (size_t i = 0; i < samples.size(); ++i) {
      out << line << static_cast<int>(i) << "] = ";
      write(samples[i]);
    }
  };
  if (evaluation_ & 17) {
    tell(" GAPS", "\n gaps [", [&](const Sample& s) { out << s.gap; });
    out << "\n GapMin = " << e.minGap << "\n GapMax = " << e.maxGap;
  }
  if (evaluation_ & 2) tell("\n ANGLES", "\n angles [", [&](const Sample& s) { out << s.angle; });
  if (evaluation_ & 4) {
    tell("\n CURVATURES", "\n curvature [", [&](const Sample& s) { out << s.curvature << " %"; });
    if (newSpecs_)
      tell("", "\n sameconvexities [", [&](const Sample& s) { out << (s.sameConvexity ? "TRUE" : "FALSE"); });
  }
  if (evaluation_ & 8)
    tell("\n OVERLAPS", "\n overlaps [", [&](const Sample& s) { out << (s.overlaps ? "TRUE" : "FALSE"); });
  if (evaluation_ & 16) {
    tell("\n GAPS TANGENTIELS CRV1", "\n GapsTg1 [", [&](const Sample& s) { out << s.along[0]; });
    tell("\n GAPS TANGENTIELS CRV2", "\n GapsTg2 [", [&](const Sample& s) { out << s.along[1]; });
    tell("\n GAPS NORMAUX CRV1", "\n GapsNo1 [", [&](const Sample& s) { out << s.across[0]; });
    tell("\n GAPS NORMAUX CRV2", "\n GapsNo2 [", [&](const Sample& s) { out << s.across[1]; });
    out << "\n GapMinTg1 = " << e.minAlong[0] << "\n GapMinTg2 = " << e.minAlong[1]
        << "\n GapMaxTg1 = " << e.maxAlong[0] << "\n GapMaxTg2 = " << e.maxAlong[1]
        << "\n GapMaxNo1 = " << e.maxAcross[0] << "\n GapMaxNo2 = " << e.maxAcross[1]
        << "\n Snapping Start = " << e.snapping[0] << "\n Snapping End = " << e.snapping[1];
  }
  // With no samples minmax_element returns end iterators, which must not be dereferenced. That can
  // happen here because DumpOutput passes samples_ without padding.
  if ((evaluation_ & 32) && newSpecs_ && !samples.empty()) {
    tell("\n G3 ANGLES", "\n G3Angle [", [&](const Sample& s) { TellAngle(out, s.comb); });
    const auto [least, most] = std::minmax_element(samples.begin(), samples.end(),
                                                   [](const Sample& a, const Sample& b) { return a.comb < b.comb; });
    out << "\n G3AngleMin = ";
    TellAngle(out, least->comb);
    out << "\n G3AngleMax = ";
    TellAngle(out, most->comb);
  }
  if (isExact_) {
    out << "\n MinGapG1 = ";
    TellAngle(out, e.minAngle);
    out << "\n MaxGapG1 = ";
    TellAngle(out, e.maxAngle);
  }
  out << "\n";
}

void Checker::DumpOutput(VekOzmOutput& out) { Tell(out, {samples_, extremes_}); }

// Reads the results from the stream, so it consumes them, and this operator needs the settings of
// the recorded run.
void Checker::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  out << "Version of stream : " << version << "\n";
  Tell(out, ReadResults(stream, version));
}
