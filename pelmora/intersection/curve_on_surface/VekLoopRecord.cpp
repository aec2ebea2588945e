#include "VekLoopRecord.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "VekExtOzmReplay.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"

void VekWriteLoop(VekOzmStream& stream, int n, const VekPCurve* const* curves, const VekCrvParam* starts,
                  const VekCrvParam* ends) {
  stream.WriteLong(n);
  std::vector<VekGeometry*> geometry;
  for (int i = 0; i < n; ++i) geometry.push_back(const_cast<VekPCurve*>(curves[i]));
  stream.WriteGeometryZ9(geometry.data(), n, "InputGeometry");
  for (int i = 0; i < n; ++i) stream.WriteCrvParam(starts[i], curves[i]), stream.WriteCrvParam(ends[i], curves[i]);
}

VekLoopRecord::VekLoopRecord(VekOzmStream& stream) {
  constexpr int kMost = 1000000;  // more is no record
  int count = 0;
  stream.ReadLong(count);
  if (count < 1 || count > kMost) {
    VekOzmnull();
    return;
  }
  std::vector<VekGeometry*> geometry(static_cast<size_t>(count), nullptr);
  stream.ReadGeometryZ9(geometry.data(), count, "InputGeometry");
  const bool isComplete = std::all_of(geometry.begin(), geometry.end(),
                                      [](const VekGeometry* g) { return g && g->IsATypeOf(VekPCurve::kType); });
  if (!isComplete || !geometry[0]->GetFactory()) {
    VekOzmnull();
    return;
  }
  auto ownCurves = std::make_unique<const VekPCurve*[]>(static_cast<size_t>(count));
  auto params = std::make_unique<VekCrvParam[]>(static_cast<size_t>(2 * count));
  for (int i = 0; i < count; ++i) {
    ownCurves[static_cast<size_t>(i)] = static_cast<const VekPCurve*>(geometry[static_cast<size_t>(i)]);
    for (const int at : {i, count + i})
      stream.ReadCrvParam(params[static_cast<size_t>(at)], ownCurves[static_cast<size_t>(i)]);
  }
  factory = geometry[0]->GetFactory();
  n = count;
  curves = ownCurves.get(), starts = params.get(), ends = params.get() + count;
  VekExtOzmReplay* const replay = stream.GetReplayContext();
  if (!replay) {  // nobody would delete them
    VekOzmnull();
    n = 0, curves = nullptr;
    return;
  }
  replay->AddArrayToDelete(ownCurves.release());
  replay->AddArrayToDelete(params.release());
}
