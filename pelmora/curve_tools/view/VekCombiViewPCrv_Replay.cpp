// Record, replay and dumps of combined views.

#include "VekExtOzmReplay.h"
#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "pelmora/curve_tools/VekCombiViewPCrv.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekString* VekCombiViewPCrv::GetOperatorId() { return VekIdOf<"VekCombiViewPCrv">(); }
// The loader finds these five by position: 0 and 1 are what the views show, 2 and 3 are their
// planes, and 4 is the support. Limits follow for just those views that have a curve, in the order
// of the views, so a change here needs the same change in VekLoadVekCombiViewPCrv.
void VekCombiViewPCrv::WriteInput(VekOzmStream& stream) {
  VekGeometry* const inputs[] = {views_[0].geometry, views_[1].geometry, views_[0].plane, views_[1].plane, support_};
  stream.WriteGeometryZ9(inputs, 5, "InputGeometry");
  for (const View& view : views_)
    if (const VekPCurve* const curve = view.GetCurve()) stream.WriteCrvLimits(view.limits, curve);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCombiViewPCrv(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "InputGeometry", "VekCombiViewPCrv", 5);
  if (!input.geometry) return nullptr;
  VekPlane* planes[3];
  for (size_t i = 0; i < 3; ++i) {
    // The type is checked before the entry is read as a plane. The third plane, entry 4, is the
    // support of the result.
    if (VekReportIf(!input.all[2 + i]->IsATypeOf(VekPlane::kType))) return nullptr;
    planes[i] = VekReadAs<VekPlane>(input.all[2 + i]);
  }
  auto op = std::make_unique<VekCombiViewPCrv>(input.factory, nullptr, input.all[0], input.all[1], planes[0], planes[1],
                                               planes[2]);
  for (size_t i = 0; i < 2; ++i) {
    // An input that is no PCurve has no limits in the stream. Trying to read some for it would
    // consume those of the other view.
    if (!input.all[i]->IsATypeOf(VekPCurve::kType)) continue;
    const auto* const curve = VekReadAs<VekPCurve>(input.all[i]);
    // The limits are read through the scale manager of the input, as the record may have been made
    // at another scale.
    const VekCrvLimits limits = VekGeoQBRScaleManager::ReadCrvLimits(input.scale.get(), stream, curve);
    op->SetLimits(curve, limits);
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekCombiViewPCrv", &VekLoadVekCombiViewPCrv, 1);

// Both counts come first, then one block with the curves before the points. Recorded reads the
// same layout back.
void VekCombiViewPCrv::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfCurves());
  stream.WriteLong(GetNumberOfPoints());
  std::vector<VekGeometry*> results(curves_.begin(), curves_.end());
  results.insert(results.end(), points_.begin(), points_.end());
  // Without results no block is written, and Recorded likewise reads none when both counts are 0.
  if (!results.empty()) stream.WriteGeometryZ9(results.data(), static_cast<int>(results.size()), "OutputGeometry");
}

namespace {
struct Recorded {
  int curves = 0, points = 0;
  std::vector<VekGeometry*> all;  // curves, then points
  explicit Recorded(VekOzmStream& stream) {
    stream.ReadLong(curves);
    stream.ReadLong(points);
    constexpr int kMost = 1 << 24;  // more can only be a damaged record
    // The bound also keeps the sum of both counts within an int: twice 2^24 is 33554432. A count
    // out of range makes the record empty, so no geometry is read.
    if (curves < 0 || points < 0 || curves > kMost || points > kMost) curves = points = 0, VekOzmnull();
    all.resize(static_cast<size_t>(curves + points));
    if (!all.empty()) stream.ReadGeometryZ9(all.data(), curves + points, "OutputGeometry");
  }
};
}  // namespace

uchar VekCombiViewPCrv::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  if (VekReportMissing(GetFactory())) return 0;
  const Recorded recorded(stream);
  BeginningCurve(), BeginningPoint();
  // The loops below index the record by this run's curves and points, so both counts must agree
  // before they start.
  if (recorded.curves != GetNumberOfCurves() || recorded.points != GetNumberOfPoints()) {
    out << "Number of Curves and Points not Matching --> KO \n";
    return 0;
  }
  out << "Number of Curves and Points Matching --> OK \n";
  bool isValid = true;
  // One mismatch makes the answer false for good, but the comparison goes on, so that the output
  // tells about each result.
  const auto tell = [&](bool isRight, const char* right, const char* wrong) {
    out << (isRight ? right : wrong) << "\n";
    isValid = isValid && isRight;
  };
  for (size_t i = 0; i < curves_.size(); ++i) {
    // Curves are compared by type alone; their shape and limits have no part in the answer.
    if (!recorded.all[i])
      tell(false, "", "Stream Error for curve --> KO !!! ");
    else
      tell(VekString(recorded.all[i]->IsA()) == VekString(curves_[i]->IsA()), "Curve Types are matching --> OK !!!",
           "Curve Types are not matching --> KO !!!");
  }
  const VekGeoQBRScaleManager* const scale = VekGeoQBRScaleManager::GetScaleManager(this);
  // Recorded points are brought to the present scale before they are compared. With a ratio of
  // 0.001, a recorded (2000, 0, 0) is compared as (2, 0, 0).
  const double ratio = scale ? scale->GetScaleRatio() : 1;
  for (size_t i = 0; i < points_.size(); ++i) {
    // Points follow the curves in the record: with 2 curves, the first point is entry 2.
    const VekGeometry* const former = recorded.all[curves_.size() + i];
    const bool isPoint = former && former->IsATypeOf(VekPoint::kType);
    const VekMathPoint at = isPoint ? static_cast<const VekPoint*>(former)->GetMathPoint() : VekMathPoint();
    tell(isPoint && VekMathPoint(at[0] * ratio, at[1] * ratio, at[2] * ratio).DistanceTo(points_[i]->GetMathPoint()) <
                        GetFactory()->GetResolution(),
         "Points Matching --> OK !!!", "Points not matching --> KO !!!");
  }
  return isValid;
}

void VekCombiViewPCrv::Dump(VekOzmOutput& out) {
  VekOzmOperator::Dump(out);
  if (!support_) VekOzmnull();
  for (int k = 0; k < 2; ++k) {
    const View& view = views_[k];
    out << " Geometry[" << k << "] = " << VekGeoOpDebug::StringForID(view.geometry) << "\n";
    if (view.GetCurve())
      out << "Limits[" << k << "] = [ " << view.limits.GetLowParam() << ", " << view.limits.GetHighParam() << " ]\n";
  }
  for (int k = 0; k < 2; ++k) out << " Plane[" << k << "] = " << VekGeoOpDebug::StringForID(views_[k].plane) << "\n";
  out << " ResultSupport = " << VekGeoOpDebug::StringForID(support_);
}

void VekCombiViewPCrv::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // What is printed comes from the record, not from the results of this operator.
  const Recorded recorded(stream);
  out << "Number of curves : " << recorded.curves << "\nNumber of points : " << recorded.points << "\n";
  for (int i = 0; i < recorded.curves + recorded.points; ++i) {
    const auto name = VekGeoOpDebug::StringForID(recorded.all[static_cast<size_t>(i)]);
    // Both kinds are numbered from 1. With 2 curves, entry 2 is printed as point 1.
    if (i < recorded.curves)
      out << "PCurve Solution :\t" << i + 1 << "\t" << name << "\n";
    else
      out << "Point Solution : " << i - recorded.curves + 1 << " \t" << name << "\n";
  }
}
