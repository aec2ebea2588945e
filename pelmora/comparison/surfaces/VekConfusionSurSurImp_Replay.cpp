// The dumps of a confusion of surfaces, and its record.

#include <memory>

#include "VekEdgeCurve.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "pelmora/comparison/VekConfusionSurSurImp.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasSampling = 2, kHasCheckOfShapes = 3, kHasLimits = 4, kNewest = 4 };

using Debug = VekGeoOpDebug;
using ScaleManager = VekGeoQBRScaleManager;

// Takes a plain int because DumpOutput also passes states read from a record, where a value
// outside the enum can occur and ends in the default text.
const char* Describe(int state) {
  switch (state) {
    case VekConfusionSurSur::kUnknown:
      return "The state of surface confusion is unknown.";
    case VekConfusionSurSur::kError:
      return "An error has occurred, so surface confusion cannot be determined.";
    case VekConfusionSurSur::kNotConfused:
      return "The two surfaces are NOT confused.";
    case VekConfusionSurSur::kConfused:
      return "The two surfaces are confused.";
    case VekConfusionSurSur::kConfusedCanonicals:
      return "The two surfaces are canonical, and are confused.";
    case VekConfusionSurSur::kGapsTooLarge:
      return "The gaps in both loops are too large, so surface confusion cannot be determined.";
    case VekConfusionSurSur::kNoSamples:
      return "It has not been possible to obtain any sampling points, so surface confusion cannot be determined.";
    case VekConfusionSurSur::kLoopTooSmall:
      return "Neither of the edge-curve loops is large enough to include sampling points, so surface confusion cannot "
             "be determined.";
    default:
      return "Unexpected state of surface confusion.";
  }
}

}  // namespace

// The same text identifies the operator, its timer and the replay loader below, so a change must
// be made in all of these places.
const VekString* VekConfusionSurSurImp::GetOperatorId() { return VekIdOf<"VekConfusionSurSur">(); }
VekGeoOpTimer* VekConfusionSurSurImp::GetTimer() { return VekTimerOf<"VekConfusionSurSur">(); }

// Prints the input and the options, not the result. It may be called before a run, and also for
// loop counts that Decide would refuse.
void VekConfusionSurSurImp::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  for (const int i : {0, 1})
    if (surfaces_[i]) out << " Surface" << i + 1 << " = " << Debug::StringForID(surfaces_[i]) << "\n";
  out << " NbEdgeCurveLoops = " << static_cast<int>(loopSizes_.size()) << "\n";
  // edges_ is one flat list and next runs through it across the loops: sizes 4 and 3 give edges 0
  // to 3 to the outer loop and 4 to 6 to the first inner one.
  size_t next = 0;
  for (size_t loop = 0; loop < loopSizes_.size(); ++loop) {
    if (loop == 0)
      out << " Outer Loop: ";
    else
      out << " Inner Loop " << static_cast<int>(loop) << ": ";
    out << " with " << loopSizes_[loop] << " edge curves\n";
    // The second condition stops at the end of edges_ when the sizes add up to more edges than
    // were given.
    for (int k = 1; k <= loopSizes_[loop] && next < edges_.size(); ++k, ++next) {
      const Edge& edge = edges_[next];
      out << "  EC (" << k << "): " << Debug::StringForID(edge.edge) << ": "
          << Debug::StringFromCurveLimits(edge.limits) << "\n";
      for (const int i : {0, 1}) {
        out << "    - pCurve-" << i + 1 << ": " << Debug::StringForID(edge.pcurves[i]);
        if (edge.pcurves[i]) out << "         on " << Debug::StringForID(edge.pcurves[i]->GetSurface()) << "\n";
      }
    }
  }
  out << "\n Confusion Tolerance         = " << tolerance_
      << "\n CheckForIdenticalCanonicals = " << (checkCanonicals_ ? "TRUE" : "FALSE")
      << "\n\n Additional data:\n     NumLinesU                    = " << numLines_[0]
      << "\n     NumLinesV                    = " << numLines_[1]
      << "\n     NumPointsPerLineU            = " << numPoints_[0]
      << "\n     NumPointsPerLineV            = " << numPoints_[1]
      << "\n     MaxAllowableGap              = " << maxGap_ << "\n     MinDistBetweenSamplingPoints = " << minSpacing_
      << "\n     IntersectionTolerance        = " << intersectionTolerance_
      << "\n     IntervalTolerance            = " << intersectionTolerance_
      << "\n     MaxSurParamDeviation         = " << intersectionTolerance_
      << "\n     DebugPointInLoopTolerance    = " << debugTolerance_ << "\n\n";
}

// Describes the last run from the members. Distance and places appear only for surfaces found
// apart, where they belong to the sample that settled the answer.
void VekConfusionSurSurImp::DumpOutput(VekOzmOutput& out) {
  out << Describe(state_) << "\n";
  if (IsConfused()) out << "  Confidence level of confusion result : " << confidence_ << "%\n";
  if (IsNotConfused()) {
    out << "  The distance between the surfaces is " << GetMaxDistance()
        << " (which exceeds the confusion tolerance, of " << tolerance_ << ") when : \n";
    for (const int i : {0, 1})
      out << "    Global surface parameters for Surface " << i + 1 << ": (" << places_[i].GetParamU() << ", "
          << places_[i].GetParamV() << ")\n";
  }
  out << "Number of sampling points used : " << numSamples_ << "\n";
}

// Prints a recorded result instead of this operator's own. A record holds state and count only, so
// confidence and distance cannot be shown here.
void VekConfusionSurSurImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  int state, count;
  stream.ReadLong(state), stream.ReadLong(count);
  out << " Stream version : " << version << "\n\n"
      << Describe(state) << "\nNumber of sampling points used : " << count << "\n";
}

// The order, state before count, is the format: both the dump of a stream and ValidateOutput read
// it back this way.
void VekConfusionSurSurImp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(state_);
  stream.WriteLong(numSamples_);
}

// Compares a fresh run with the recorded one and returns 1 if they agree. Both values are read
// before any test, so the stream ends up at the same position either way.
uchar VekConfusionSurSurImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int state, count;
  stream.ReadLong(state), stream.ReadLong(count);
  const bool isSameState = state == state_;
  // The count may drift by a tenth: a recorded 100 accepts 90 to 110, a recorded 0 only 0. Working
  // in doubles keeps the products from overflowing.
  const bool isSameCount = 10. * numSamples_ >= 9. * count && 10. * numSamples_ <= 11. * count;
  if (!isSameState) out << "The state of confusion has changed.\n";
  if (!isSameCount) out << "The number of sampling points has significantly changed.\n";
  return isSameState && isSameCount;
}

// The order of writing is the format that VekLoadVekConfusionSurSur reads. A new item belongs at
// the end, with a new version number and a matching test in the loader, or older records become
// unreadable.
void VekConfusionSurSurImp::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(static_cast<int>(loopSizes_.size()), "NbEdgeCurveLoops");
  for (const int size : loopSizes_) stream.WriteLong(size);
  std::vector<VekGeometry*> geometry;
  // The stream takes pointers to non-const geometry, hence the cast.
  const auto add = [&](const VekGeometry* object) { geometry.push_back(const_cast<VekGeometry*>(object)); };
  add(surfaces_[0]), add(surfaces_[1]);
  // Two surfaces come first, then a triple for each edge: first pcurve, second pcurve, edge. Four
  // edges make 2 + 3 * 4 = 14 objects, and the loader relies on this pattern.
  for (const Edge& edge : edges_) add(edge.pcurves[0]), add(edge.pcurves[1]), add(edge.edge);
  stream.WriteLong(static_cast<int>(geometry.size()), "NbGeometry");
  stream.WriteGeometryZ9(geometry.data(), static_cast<int>(geometry.size()), "InputGeometry");
  // Limits are written along with their edge, and the loader needs that edge at hand to read them,
  // so they follow the geometry.
  for (const Edge& edge : edges_) stream.WriteCrvLimits(edge.limits, edge.edge);
  stream.WriteDouble(tolerance_);
  for (const int count : {numLines_[0], numLines_[1], numPoints_[0], numPoints_[1]}) stream.WriteLong(count);
  // The last but one are the bands around corners and the deviation of crossings, which follow from the first.
  for (const double length :
       {maxGap_, minSpacing_, intersectionTolerance_, intersectionTolerance_, intersectionTolerance_, debugTolerance_})
    stream.WriteDouble(length);
  stream.WriteBoolean(checkCanonicals_);
  for (const int i : {0, 1}) stream.WriteSurLimits(limits_[i], surfaces_[i]);
}

// Rebuilds an operator from what WriteInput stored. Each read moves the stream on, so the order
// must stay as it is even for values that are not used. A record of the wrong shape yields
// nullptr.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConfusionSurSur(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const int numLoops = stream.Read<int>();
  VekRawCollint sizes;
  for (int i = 0; i < numLoops; ++i) sizes.Append(stream.Read<int>());
  int numGeometry = stream.Read<int>();
  constexpr int kLargest = 1 << 20;  // more is no record of a loop
  // The count must be 2 plus a multiple of 3: 14 passes, as 12 divides evenly, and 15 is refused.
  if (VekReportIf(numGeometry < 2 || numGeometry > kLargest || (numGeometry - 2) % 3)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekConfusionSurSur", numGeometry);
  if (!input.geometry) return nullptr;
  const std::vector<VekGeometry*>& geometry = input.all;
  for (size_t i = 0; i < geometry.size(); ++i) {
    // From index 2 on, the remainder tells the kind: 2 and 3 leave 2 and 0 and are pcurves, 4
    // leaves 1 and is an edge, and so on. Checking this first lets the code below read each object
    // as its kind.
    const unsigned kind = i < 2 ? VekSurface::kType : i % 3 == 1 ? VekEdgeCurve::kType : VekPCurve::kType;
    if (VekReportIf(!geometry[i]->IsATypeOf(kind))) return nullptr;
  }
  ScaleManager* const scale = input.scale.get();

  VekListPtrVekPCurve pcurves[2];
  VekListPtrVekEdgeCurve edges;
  std::vector<VekCrvLimits> limits;
  for (size_t i = 2; i < geometry.size(); i += 3) {
    for (const size_t k : {0, 1}) pcurves[k].Append(VekReadAs<VekPCurve>(geometry[i + k]));
    edges.Append(VekReadAs<VekEdgeCurve>(geometry[i + 2]));
    limits.emplace_back();
    // The list counts from 1, so its size is the index of the edge just appended.
    ScaleManager::ReadCrvLimits(scale, stream, edges[edges.Size()], limits.back());
  }
  VekListPtrVekCrvLimits limitsList;
  // Pointers are taken only once the vector is full, since its growth moves the elements. The
  // operator copies the limits, so these may go when the function ends.
  for (VekCrvLimits& one : limits) limitsList.Append(&one);
  const double tolerance = ScaleManager::ReadDouble(scale, stream, 1);
  auto op = std::make_unique<VekConfusionSurSurImp>(input.factory, configuration, VekReadAs<VekSurface>(geometry[0]),
                                                    VekReadAs<VekSurface>(geometry[1]), sizes, pcurves[0], pcurves[1],
                                                    edges, limitsList, tolerance);
  // Records older than a given version lack the items of its block; the operator then keeps the
  // settings it was constructed with.
  if (version >= kHasSampling) {
    int counts[4];
    double lengths[6];
    for (int& count : counts) stream.ReadLong(count);
    // All six lengths are read to reach the next item. Those at 3 and 4 are not passed on, because
    // WriteInput fills them with the intersection tolerance that is already at 2.
    for (double& length : lengths) ScaleManager::ReadDouble(scale, stream, 1, length);
    op->SetNumLines(counts[0], counts[1]);
    op->SetNumPointsPerLine(counts[2], counts[3]);
    op->SetMaxAllowableGap(lengths[0]);
    op->SetMinDistBetweenSamplingPoints(lengths[1]);
    op->SetIntersectionTolerance(lengths[2]);
    op->SetDebugPointInLoopTolerance(lengths[5]);
  }
  if (version >= kHasCheckOfShapes) op->SetCheckForIdenticalCanonicals(stream.Read<bool>());
  if (version >= kHasLimits) {
    VekSurLimits onSurfaces[2];
    for (const size_t i : {0, 1})
      ScaleManager::ReadSurLimits(scale, stream, VekReadAs<VekSurface>(geometry[i]), onSurfaces[i]);
    // Recorded limits that are empty or flat are ignored by the setter, which leaves those taken
    // from the surface.
    op->SetSurfaceLimits(&onSurfaces[0], &onSurfaces[1]);
  }
  return input.HandOver(std::move(op));
}
// Built during static initialisation, it ties the operator's name to the load function and to the
// newest version. kNewest must rise together with any addition to the record.
static const VekReplayLoader loader("VekConfusionSurSur", &VekLoadVekConfusionSurSur, kNewest);
