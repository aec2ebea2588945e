// Record, replay and dumps of the reducer of intersection curves.

#include <memory>

#include "VekCrvLimits.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIntCurve.h"
#include "VekIntCurveReducerImp.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The loader reads back in this order: the configuration, a pack with the one curve, the number of
// intervals, then the low and high end of each.
void VekIntCurveReducerImp::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddCurve(curve_);
  pack.Stream(stream);
  stream.WriteLong(static_cast<int>(intervals_.size()));
  for (const VekMathInterval& one : intervals_) stream.WriteDouble(one.GetMin()), stream.WriteDouble(one.GetMax());
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekIntCurveReducer(VekOzmStream& stream, short, short) {
  // The argument is evaluated before the constructor runs, so the configuration leaves the stream
  // ahead of the pack, as WriteInput put them.
  VekPackedInput input(stream, VekExtOzmReplay::UnStreamConfig(stream));
  VekCurve* const curve = input.pack.GetNumberOfCurves() == 1 ? input.pack.GetCurve() : nullptr;
  // Also guards the static_cast in the last statement, which has no test of its own.
  if (VekReportIf(!curve || !curve->IsATypeOf(VekIntCurve::kType))) return nullptr;
  const int n = stream.Read<int>();
  std::vector<VekMathInterval> intervals;
  for (int i = 0; i < n; ++i) {
    double low, high;
    if (!ScaleManager::ReadDouble(input.scale.get(), stream, 1, low) ||
        !ScaleManager::ReadDouble(input.scale.get(), stream, 1, high))
      return nullptr;
    intervals.emplace_back(low, high);
  }
  // The vector dies with this function, which does no harm because SetIntervals copies what it is
  // given.
  return input.HandOver(std::make_unique<VekIntCurveReducerImp>(input.factory, input.configuration,
                                                                static_cast<VekIntCurve*>(curve), n, intervals.data()));
}
static const VekReplayLoader loader("VekIntCurveReducer", &VekLoadVekIntCurveReducer, 1);

// The count and the flag are written even for an empty result; the pack follows only when there
// are curves. The two readers below depend on that.
void VekIntCurveReducerImp::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfIntCurves());
  stream.WriteBoolean(keepsAllArcs_);
  if (curves_.empty()) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (const VekIntCurve* curve : curves_) pack.AddCurve(curve, curve->GetLimits());
  pack.Stream(stream);
}

// Compares the cheap values first and the geometry only if the counts and the flags agree. The
// recorded pack may be read only for a count above 0, since none was written otherwise.
uchar VekIntCurveReducerImp::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << " ********************** \n ** Validate output  ** \n ********************** \n";
  int n;
  uchar keepsAll;
  stream.ReadLong(n), stream.ReadBoolean(keepsAll);
  if (n != GetNumberOfIntCurves() || (keepsAll != 0) != keepsAllArcs_) return 0;
  if (n == 0) return keepsAllArcs_;  // nothing kept is an error, as in CheckOutput
  VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
  recorded.UnStream(stream, ScaleManager::GetScaleManager(this) != nullptr);
  for (const VekIntCurve* curve : curves_) current.AddCurve(curve, curve->GetLimits());
  // Any diagnostic other than VekCheckError passes as a match.
  return current.Compare(&recorded, &out) != VekCheckError;
}

// An empty result is an error unless the run found that it had no arc to drop. This separates a
// failed run from one with nothing to do, though RunOperator returns 0 for both.
VekOzmOperator::VekCheckDiagnostic VekIntCurveReducerImp::CheckOutput(VekOzmOutput& out) {
  if (curves_.empty()) {
    out << "There are no new int curves"
        << (keepsAllArcs_ ? " (as all of the arcs of the input int curve are retained).\n" : ".\n");
    return keepsAllArcs_ ? VekCheckOK : VekCheckError;
  }
  // The arcs that one interval needs are adjacent and so fall into one row. Two intervals can
  // therefore give one or two curves, but not three.
  if (curves_.size() > intervals_.size()) {
    out << "There are more int curves than intervals.\n";
    return VekCheckError;
  }
  for (size_t i = 0; i < curves_.size(); ++i)
    if (curves_[i]->GetLimits().IsEmpty()) {
      out << "The limits of Int Curve Number " << static_cast<int>(i) + 1 << " are empty.\n";
      return VekCheckError;
    }
  return VekCheckOK;
}

namespace {

// Shows GetMaxLimits, the range that SelectArcs works in, and not GetLimits, which IsSound holds
// the intervals against.
void TellLimits(VekOzmOutput& out, const VekIntCurve& curve) {
  const VekCrvLimits limits = curve.GetMaxLimits();
  out << "  Maximum limits: [ " << limits.GetLowParam() << ", " << limits.GetHighParam() << "]\n";
}

}  // namespace

void VekIntCurveReducerImp::Dump(VekOzmOutput& out) {
  // Both branches need the same type, hence the wrapped text for a missing curve.
  out << " Int curve: " << (curve_ ? VekGeoOpDebug::StringForID(curve_) : VekUnicodeString("null")) << "\n";
  if (curve_) TellLimits(out, *curve_);
  out << " Number of intervals: " << static_cast<int>(intervals_.size()) << "\n";
  // The numbers start at 0 and are the indices that GetIntCurve takes.
  for (size_t i = 0; i < intervals_.size(); ++i)
    out << "  Interval " << static_cast<int>(i) << ": [" << intervals_[i].GetMin() << ", " << intervals_[i].GetMax()
        << "]\n";
}

void VekIntCurveReducerImp::DumpOutput(VekOzmOutput& out) {
  out << " Number of int curves created: " << GetNumberOfIntCurves() << "\n";
  for (size_t i = 0; i < curves_.size(); ++i) {
    out << "  Int curve Number " << static_cast<int>(i) << ": " << VekGeoOpDebug::StringForID(curves_[i]) << "\n ";
    TellLimits(out, *curves_[i]);
  }
}

// Reads just the count and the flag of the recorded result; a pack that follows them is left in
// the stream.
void VekIntCurveReducerImp::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  int n;
  uchar keepsAll;
  stream.ReadLong(n), stream.ReadBoolean(keepsAll);
  out << " Stream version : " << version << "\n Number of int curves created: " << n
      << (keepsAll ? "\n All arcs of the original int curve are retained.\n"
                   : "\n Not all arcs of the original int curve are retained.\n");
}
