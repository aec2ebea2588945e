/*
 * Writes the pieces of a loop to a record and reads them back for replay. Both sides keep one
 * order: the count, the curves, then start and end of each piece in turn. The curves come before
 * the parameters because each parameter is written and read together with its curve.
 */
#include "VekLoopRecord.h"

#include <algorithm>
#include <vector>

#include "VekExtOzmReplay.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekReadAs.h"
#include "VekReportIf.h"

void VekWriteLoop(VekOzmStream& stream, int n, const VekPCurve* const* curves, const VekCrvParam* starts,
                  const VekCrvParam* ends) {
  stream.WriteLong(n);
  std::vector<VekGeometry*> geometry;
  for (int i = 0; i < n; ++i) geometry.push_back(const_cast<VekPCurve*>(curves[i]));
  stream.WriteGeometryZ9(geometry.data(), n, "InputGeometry");
  for (int i = 0; i < n; ++i) stream.WriteCrvParam(starts[i], curves[i]), stream.WriteCrvParam(ends[i], curves[i]);
}

VekLoopRecord::VekLoopRecord(VekOzmStream& stream, const char* operatorName) {
  constexpr int kMost = 1000000;  // more is no record
  const int count = stream.Read<int>();
  // Checked before the count sizes arrays; the limit also keeps 2 * count within an int.
  if (VekReportIf(count < 1 || count > kMost)) return;
  input = std::make_unique<VekScaledInput>(stream, "InputGeometry", operatorName, count);
  const std::vector<VekGeometry*>& geometry = input->all;
  const auto isPCurve = [](const VekGeometry* g) { return g->IsATypeOf(VekPCurve::kType); };
  if (VekReportIf(!input->geometry || !std::ranges::all_of(geometry, isPCurve))) return;
  auto ownCurves = std::make_unique<const VekPCurve*[]>(static_cast<size_t>(count));
  auto params = std::make_unique<VekCrvParam[]>(static_cast<size_t>(2 * count));
  for (int i = 0; i < count; ++i) {
    ownCurves[static_cast<size_t>(i)] = VekReadAs<VekPCurve>(geometry[static_cast<size_t>(i)]);
    // One array holds all starts, then all ends: with three pieces, piece 1 fills places 1 and 4.
    for (const int at : {i, count + i})
      VekGeoQBRScaleManager::ReadCrvParam(input->scale.get(), stream, ownCurves[static_cast<size_t>(i)],
                                          params[static_cast<size_t>(at)]);
  }
  n = count;
  curves = ownCurves.get(), starts = params.get(), ends = params.get() + count;
  VekExtOzmReplay* const replay = stream.GetReplayContext();
  // Both arrays are freed on return here, so callers must test curves before using the record.
  if (VekReportIf(!replay)) {  // nobody would delete them
    n = 0, curves = nullptr;
    return;
  }
  // The replay now owns the arrays, which therefore outlive this record.
  replay->AddArrayToDelete(ownCurves.release());
  replay->AddArrayToDelete(params.release());
}
