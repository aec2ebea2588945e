// Record, replay and dumps of the intersection of two p-curves.

#include <cmath>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCrvPCrvState.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekPointOnEdgeCurve.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

// --- Inputs

void VekIntersectionPCrvPCrv::WriteInput(VekOzmStream& stream) {
  // The order of writing is the format: VekLoadVekIntersectionPCrvPCrv reads the same items in the
  // same order, so a change here needs the same change there.
  const State& s = *state_;
  VekGeometryPack pack(s.configuration.Get(), nullptr);
  for (int i = 0; i < 2; ++i) pack.AddCurve(s.curve[i], s.limits[i]);
  pack.Stream(stream);
  for (const double tolerance : {s.extremity, s.confusion, s.tangential}) stream.WriteDouble(tolerance);
  stream.WriteBoolean(s.dropsTangentialEnds), stream.WriteBoolean(s.stabilizes);
  // Edge curves and their end points are recorded only if both sides have an edge; the flag tells
  // the loader whether they follow.
  const bool hasEdges = s.edge[0] && s.edge[1];
  stream.WriteBoolean(hasEdges);
  if (hasEdges) {
    // Slots 0 and 1 hold the edge curves, 2 and 3 the low and high end of the first, 4 and 5 those
    // of the second: for i = 1 and k = 0 the slot is 2 + 2 + 0 = 4. A slot stays null where no
    // point is set.
    VekGeometry* objects[6] = {};
    for (int i = 0; i < 2; ++i) {
      objects[i] = const_cast<VekEdgeCurve*>(s.edge[i]);
      for (int k = 0; k < 2; ++k) objects[2 + 2 * i + k] = const_cast<VekPointOnEdgeCurve*>(s.ends[i][k]);
    }
    stream.WriteGeometryZ9(objects, 6, "InputGeometry");
  }
  VekExtOzmReplay::StreamConfig(s.configuration.Get(), stream);
}

// Rebuilds the operator from what WriteInput wrote; returns null unless the pack holds exactly two
// curves and both are p-curves.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntersectionPCrvPCrv(VekOzmStream& stream, short /*level*/,
                                                                         short /*version*/) {
  VekPackedInput input(stream, nullptr);
  if (input.pack.GetNumberOfCurves() != 2) return nullptr;
  VekGeoFactory* const factory = input.factory;
  VekGeoQBRScaleManager* const scale = input.scale.get();
  const VekPCurve* curves[2];
  VekCrvLimits limits[2];
  for (int i = 0; i < 2; ++i) {
    const VekCurve* curve = input.pack.GetCurve(limits[i]);
    // The type is checked before the cast; another kind of curve becomes null here and is refused
    // after the rest has been read.
    curves[i] = curve && curve->IsATypeOf(VekPCurve::kType) ? static_cast<const VekPCurve*>(curve) : nullptr;
  }
  double tolerances[3];
  for (double& tolerance : tolerances) VekGeoQBRScaleManager::ReadDouble(scale, stream, 1, tolerance);
  uchar dropsTangentialEnds, stabilizes, hasEdges;
  stream.ReadBoolean(dropsTangentialEnds), stream.ReadBoolean(stabilizes), stream.ReadBoolean(hasEdges);
  VekGeometry* objects[6] = {};
  if (hasEdges) stream.ReadGeometryZ9(objects, 6, "InputGeometry");
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  if (!curves[0] || !curves[1]) return nullptr;
  const auto edge = [&](int i) {
    return static_cast<const VekEdgeCurve*>(VekGeoQBRScaleManager::GetScaledObject(scale, objects[i]));
  };
  // An end without a point is valid, so an empty slot stays null and is not sent through the
  // scaling.
  const auto point = [&](int i) {
    return objects[i]
               ? static_cast<const VekPointOnEdgeCurve*>(VekGeoQBRScaleManager::GetScaledObject(scale, objects[i]))
               : nullptr;
  };
  std::unique_ptr<VekIntersectionPCrvPCrv> op(
      hasEdges ? new VekIntersectionPCrvPCrv(factory, configuration, edge(0), curves[0], limits[0], edge(1), curves[1],
                                             limits[1], point(2), point(3), point(4), point(5))
               : new VekIntersectionPCrvPCrv(factory, configuration, curves[0], limits[0], curves[1], limits[1]));
  // The constructor sets all three lengths to the resolution, so the recorded ones have to be set
  // afterwards.
  op->SetExtremityTol(tolerances[0]), op->SetConfusionTol(tolerances[1]), op->SetTangentialTolerance(tolerances[2]);
  // The stabilize flag passes the level check again, now with the configuration read from the
  // stream.
  op->SetNoTangentialExtremitySolution(dropsTangentialEnds), op->SetStabilizeConfusions(stabilizes);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekIntersectionPCrvPCrv", &VekLoadVekIntersectionPCrvPCrv, 1);

void VekIntersectionPCrvPCrv::Dump(VekOzmOutput& out) {
  VekGeoOpDebug::Dump_OzmReplay_OperatorInfo(this, out, GetSoftwareConfiguration());
  for (int i = 0; i < 2; ++i)
    out << "Curve " << i + 1 << ": " << VekGeoOpDebug::StringForID(state_->curve[i], true) << " "
        << VekGeoOpDebug::StringFromCurveLimits(state_->limits[i]) << "\n";
}

VekOzmOperator::VekCheckDiagnostic VekIntersectionPCrvPCrv::CheckInput(VekOzmOutput& out) {
  const State& s = *state_;
  // These are the conditions that RunOperator needs, tested here without running; the null tests
  // come first because the surfaces are read through the pointers.
  if (s.curve[0] && s.curve[1] && s.curve[0]->GetSurface() == s.curve[1]->GetSurface()) return VekCheckOK;
  out << "ERROR: Two p-curves of one surface are needed.\n";
  return VekCheckError;
}

// --- Results: three counts, then all parameters as pairs on both curves

template <class Action>
void VekIntersectionPCrvPCrv::State::ForEachPair(Action action) const {
  // The one place that fixes the order of the parameters for writing, validating and dumping. A
  // point gives one pair, a mixed point or a confusion two, start before end.
  for (const Place& place : points) action(place.w);
  for (const Mixed& place : mixed) action(place.start), action(place.end);
  for (const Confusion& found : confusions) action(found.start.w), action(found.end.w);
}

void VekIntersectionPCrvPCrv::WriteOutput(VekOzmStream& stream) {
  const State& s = *state_;
  // The counts go first, as a reader needs them to know how many pairs follow.
  for (const size_t count : {s.points.size(), s.mixed.size(), s.confusions.size()})
    stream.WriteLong(static_cast<int>(count));
  s.ForEachPair([&](const double w[2]) {
    for (int i = 0; i < 2; ++i) stream.WriteCrvParam(s.GetParam(i, w[i]), s.curve[i]);
  });
}

// Compares the recorded results with those in the state; returns 1 if they agree and 0 if not.
uchar VekIntersectionPCrvPCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  const State& s = *state_;
  VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // In this case nothing is compared and the output counts as valid.
  if (scale && VekGeoQBRScaleManager::IsClosedConfig(GetSoftwareConfiguration(), out)) return 1;
  int counts[3];
  for (int& count : counts) stream.ReadLong(count);
  // With other counts the recorded pairs would not line up with the present ones, so the
  // parameters are not read at all.
  if (counts[0] != GetNumberOfPoints() || counts[1] != GetNumberOfMixedPoints() ||
      counts[2] != GetNumberOfConfusions()) {
    out << "The numbers of solutions are different.\n";
    return 0;
  }
  // Five times the resolution may lie between a recorded value and a new one: at 0.001 that is
  // 0.005.
  const double most = 5 * (GetFactory() ? GetFactory()->GetResolution() : s.GetTolerance().Resolution());
  uchar isValid = 1;
  s.ForEachPair([&](const double w[2]) {
    for (int i = 0; i < 2; ++i) {
      // Read before the comparison, so the stream stays in step whether or not the values agree.
      const VekCrvParam recorded = VekGeoQBRScaleManager::ReadCrvParam(scale, stream, s.curve[i]);
      // Written so that a value that is not a number fails the test and is reported.
      if (std::fabs(recorded.GetParam() - w[i]) <= most) continue;
      out << "A parameter on curve " << i + 1 << " is " << w[i] << ", recorded " << recorded.GetParam() << "\n";
      // The loop goes on, so that all differences are listed and not just the first.
      isValid = 0;
    }
  });
  return isValid;
}

void VekIntersectionPCrvPCrv::DumpOutput(VekOzmOutput& out) {
  const State& s = *state_;
  out << "Points: " << GetNumberOfPoints() << ", mixed points: " << GetNumberOfMixedPoints()
      << ", confusions: " << GetNumberOfConfusions() << "\n";
  s.ForEachPair([&](const double w[2]) { out << "  " << w[0] << ", " << w[1] << "\n"; });
}

// Prints the recorded results, which need not match those in the state. Both curves must be set,
// since the parameters are read with them.
void VekIntersectionPCrvPCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int /*version*/) {
  int counts[3];
  for (int& count : counts) stream.ReadLong(count);
  out << "Recorded points: " << counts[0] << ", mixed points: " << counts[1] << ", confusions: " << counts[2] << "\n";
  // With 3 points, 1 mixed point and 2 confusions this makes 3 + 2 * (1 + 2) = 9 pairs, as
  // ForEachPair would visit.
  for (int k = 0; k < counts[0] + 2 * (counts[1] + counts[2]); ++k) {
    VekCrvParam w[2];
    for (int i = 0; i < 2; ++i)
      VekGeoQBRScaleManager::ReadCrvParam(VekGeoQBRScaleManager::GetScaleManager(this), stream, state_->curve[i], w[i]);
    out << "  " << w[0].GetParam() << ", " << w[1].GetParam() << "\n";
  }
}
