// Checks of an edge curve, and its record.
#include <algorithm>

#include "VekEdgeCurve.h"
#include "VekEdgeCurveGapUtil.h"
#include "VekEdgeCurveReading.h"
#include "VekGeometryWriter.h"
#include "VekOzmOutput.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

// Returns the number of faults, which are counted even when there is no output to describe them.
int VekEdgeCurve::Check(VekOzmOutput* output) const {
  int faults = 0;
  const auto report = [&](const VekCurve* curve, const char* text, double value) {
    ++faults;
    if (output)
      *output << IsA() << " " << GetPersistentTag() << ": " << curve->IsA() << " " << curve->GetPersistentTag() << " "
              << text << " " << value << "\n";
  };
  const VekCrvLimits limits = GetMaxLimits();
  // One percent of slack keeps rounding from being reported: a recorded gap of 0.02 allows 0.0202.
  // A gap below the resolution counts as the resolution.
  const double allowed = 1.01 * std::max(maxGap_, GetToleranceObject().Resolution());
  for (const Member& member : members_) {
    if (member.curve.Get() == GetRefCurve()) continue;
    if (const double gap = VekMeasureGap(*member.map, limits); gap > allowed)
      report(member.curve, "lies farther away than the gap:", gap);
    for (int i = 0; i <= 8; ++i) {  // forth and back
      VekCrvParam param, image, again;
      param.SetParam(i / 8., limits);
      member.map->GetEquivalentParam(GetRefCurve(), param, image);
      member.map->GetEquivalentParam(member.curve, image, again);
      const double error = again - param;
      // A mapping with orientation 0 is not held to the way back. For the others, the first
      // parameter that fails ends the loop, so a member adds one such fault at most.
      if (std::fabs(error) <= GetToleranceObject().Epsg() || member.map->GetOrientation() == 0) continue;
      report(member.curve, "does not return a parameter:", error);
      break;
    }
  }
  return faults;
}

// Returns 1 when both points agree with each member curve, and 0 at the first disagreement or when
// a point is missing.
int VekEdgeCurve::CheckReportAndMapping(const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                        double tolerance) const {
  if (VekReportIf(!start || !end)) return 0;
  for (const VekPointOnEdgeCurve* point : {start, end}) {
    const VekMathPoint place = point->GetMathPoint();
    for (const Member& member : members_) {
      VekCrvParam given, carried, onEdge;
      point->GetParam(onEdge);
      // A member has two parameters for the point: the one that the point holds itself and the one
      // carried over from the edge curve. Both have to lead to its place.
      if (!point->GetParam(member.curve, given) || GetEquivalentParam(onEdge, this, member.curve, carried) != 0)
        return 0;
      for (const VekCrvParam& param : {given, carried})
        if (!(member.curve->EvalPoint(param).DistanceTo(place) <= tolerance)) return 0;
    }
  }
  return 1;
}

void VekEdgeCurve::Write(VekGeometryWriter& out) const {
  const bool isAlone = members_.size() == 1;
  // Of several members the first has no mapping in the record, so three members give a count of 2.
  // A single member does write its own, and the count is 1.
  out.Int(static_cast<int>(members_.size()) - !isAlone);
  for (const Member& member : members_)
    if (isAlone || &member != &members_.front()) member.map->Write(out);
  out.Number(maxGap_, VekGeometryWriter::kLength);
  out.Number(gapTolerance_, VekGeometryWriter::kLength);
  // Marks between curves of this edge curve; others are not in the record.
  std::vector<const Sharpness*> marks;
  for (const Sharpness& mark : sharpness_)
    if (IsOwning(mark.a) && IsOwning(mark.b)) marks.push_back(&mark);
  out.Int(static_cast<int>(marks.size()));
  for (const Sharpness* mark : marks) {
    out.Reference(mark->a);
    out.Reference(mark->b);
    out.Int(mark->sharpness);
    out.Int(mark->convexity);
  }
}

void VekEdgeCurve::ReadMarks(VekGeometryReader& in) {
  // Replaces the infinite VekRecordedGap that the constructor was given. The order of reading here
  // has to follow Write: both gaps, the count, then four values for each mark.
  maxGap_ = in.Number();
  gapTolerance_ = in.Number();
  in.Require(maxGap_ >= 0 && gapTolerance_ >= 0, "gap of an edge curve");
  for (int n = in.Count(0, 16); n > 0; --n) {
    const auto* a = in.Reference<VekCurve>();
    const auto* b = in.Reference<VekCurve>();
    // Read in a statement of its own, because the order in which arguments of a call are evaluated
    // is not fixed and the two numbers could change places.
    const short sharpness = static_cast<short>(in.Int());
    SetSharpness(a, b, sharpness, static_cast<short>(in.Int()));
  }
}
