// The dumps of circles that touch three curves, and their record.
#include <algorithm>
#include <memory>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekMathVector2D.h"
#include "VekOzmDebug.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTriTangentPCrvCx2.h"
#include "pelmora/curve_tools/VekCreateBounding.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasConfiguration = 2, kHasRadii = 3, kNewest = 3 };

// The order of the items is the format: VekLoadVekTriTangentPCrv reads them back one by one. A new
// item needs a higher kNewest and a read that depends on the version.
void VekTriTangentPCrvCx2::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  for (const int side : sides_) stream.WriteLong(side);
  stream.WriteLong(3);
  VekGeometry* curves[3];
  for (int i = 0; i < 3; ++i) curves[i] = const_cast<VekPCurve*>(curves_[i].Get());
  stream.WriteGeometryZ9(curves, 3, "InputGeometry");
  // These are the limits in effect, so a replayed operator has limits set even where the recorded
  // one used the whole curve.
  for (int i = 0; i < 3; ++i) stream.WriteCrvLimits(GetLimits(i), curves_[i].Get());
  stream.WriteBoolean(radii_.has_value());
  if (radii_) stream.WriteDouble(radii_->least), stream.WriteDouble(radii_->largest);
}

// Rebuilds the operator from its record without running it. Null when the count is not 3, or when
// a geometry is missing or no VekPCurve.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekTriTangentPCrv(VekOzmStream& stream, short, short versionOfStream) {
  VekSoftwareConfiguration* configuration = nullptr;
  // Older records start with the sides; reading a configuration there would shift all that
  // follows.
  if (versionOfStream >= kHasConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  int sides[3] = {0, 0, 0}, count = 0;
  for (int& side : sides) stream.ReadLong(side);
  stream.ReadLong(count);
  if (VekReportIf(count != 3)) return nullptr;
  VekScaledInput input(stream, "InputGeometry", "VekTriTangentPCrv", 3);
  if (!input.geometry) return nullptr;
  const VekPCurve* curves[3];
  for (size_t i = 0; i < 3; ++i) {
    if (VekReportIf(!input.all[i] || !input.all[i]->IsATypeOf(VekPCurve::kType))) return nullptr;
    curves[i] = VekReadAs<VekPCurve>(input.all[i]);
  }
  std::unique_ptr<VekTriTangentPCrv> op(VekCreateTriTangentPCrv(
      input.factory, configuration, curves[0], sides[0], curves[1], sides[1], curves[2], sides[2], VekSkillUnrun));
  for (const VekPCurve* curve : curves) {
    const VekCrvLimits limits = ScaleManager::ReadCrvLimits(input.scale.get(), stream, curve);
    op->SetLimits(curve, limits);
  }
  uchar hasRadii = 0;
  // Records before version 3 end ahead of this flag. It then stays 0, and circles of every size
  // are admitted.
  if (versionOfStream >= kHasRadii) stream.ReadBoolean(hasRadii);
  if (hasRadii) {
    double radii[2];
    // Radii are lengths and go through the scale like the limits, unlike the sides, which are read
    // as they stand.
    for (double& radius : radii) ScaleManager::ReadDouble(input.scale.get(), stream, 1, radius);
    op->SetRadiusLimits(radii[0], radii[1]);
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekTriTangentPCrv", &VekLoadVekTriTangentPCrv, kNewest);

// Writing and comparing both use this number, so 130 circles found are recorded as 100 and still
// match their record.
int VekTriTangentPCrvCx2::CountRecorded() const { return static_cast<int>(std::min<size_t>(circles_.size(), 100)); }

void VekTriTangentPCrvCx2::WriteOutput(VekOzmStream& stream) {
  const int count = CountRecorded();
  // The reader takes the first as the number of solutions and the second as the number of
  // geometries. After a 0 nothing follows, and Recorded stops there too.
  stream.WriteLong(count), stream.WriteLong(count);
  if (count == 0) return;
  std::vector<VekGeometry*> made;
  BeginningPCircle();
  for (int i = 0; i < count && NextPCircle(); ++i) made.push_back(GetPCircle());
  // The loop ends with current_ at count - 1 and not at -1, so the iteration has to be put back
  // here. A caller's own position in it is lost.
  BeginningPCircle();
  stream.WriteGeometryZ9(made.data(), count, "OutputGeometry");
  for (VekGeometry* circle : made) {
    const auto* const curve = static_cast<const VekPCurve*>(circle);
    stream.WriteCrvLimits(curve ? curve->GetLimits() : VekCrvLimits(), curve);
  }
}

namespace {

// Reads back what WriteOutput wrote, as far as the circles; the limits behind them stay unread in
// the stream.
struct Recorded {
  int count = 0;
  std::vector<const VekPCircle*> circles;  // null for what is none
  explicit Recorded(VekOzmStream& stream) {
    stream.ReadLong(count);
    const int written = stream.ReadCount();
    if (written == 0) return;
    std::vector<VekGeometry*> read(size_t(written), nullptr);
    stream.ReadGeometryZ9(read.data(), written, "OutputGeometry");
    for (const VekGeometry* one : read) {
      // A null keeps the place of what is no circle, so that the indices still match those of
      // circles_.
      const bool isCircle = one && one->IsATypeOf(VekPCircle::kType);
      circles.push_back(isCircle ? static_cast<const VekPCircle*>(one) : nullptr);
    }
  }
};

void TellCircle(VekOzmOutput& out, int k, const VekPCircle& circle) {
  VekSurParam centre;
  circle.GetCenter(centre);
  out << "PCircle" << k << " : O (U=" << centre.GetParamU() << ", V=" << centre.GetParamV()
      << ")\tR=" << circle.GetShape().GetA() << "\n";
}

}  // namespace

// Compares the record with the results of the last run, pair by pair in the order found: the same
// circles in another order do not pass.
uchar VekTriTangentPCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  if (VekReportIf(!GetFactory())) return uchar(0);
  const Recorded recorded(stream);
  if (recorded.count != CountRecorded()) return 0;
  const ScaleManager* const scale = ScaleManager::GetScaleManager(this);
  const double ratio = scale ? scale->GetScaleRatio() : 1, resolution = GetFactory()->GetResolution();
  for (size_t i = 0; i < recorded.circles.size(); ++i) {
    if (!recorded.circles[i]) return 0;
    VekSurParam centre;
    recorded.circles[i]->GetCenter(centre);
    // Brings the record to the scale of the replay: with a ratio of 10, a recorded centre at (2,
    // 3) is compared as (20, 30), and the radius grows likewise.
    const VekMathPoint2D former(centre.GetParamU() * ratio, centre.GetParamV() * ratio);
    const double radius = recorded.circles[i]->GetShape().GetA() * ratio;
    // The shift of the centre plus the change of the radius bounds how far the two circles are
    // apart anywhere. With a resolution of 0.001, a shift of 0.0006 and a change of 0.0005 fail
    // together, though each alone would pass. The negation also fails values that are not numbers.
    if (!(former.DistanceTo(circles_[i].centre) + std::fabs(radius - circles_[i].radius) < resolution)) return 0;
  }
  return 1;
}

VekOzmOperator::VekCheckDiagnostic VekTriTangentPCrvCx2::CheckInput(VekOzmOutput& out) {
  out << "Test des geometries d'entree :\n";
  return VekCheckOK;
}
VekOzmOperator::VekCheckDiagnostic VekTriTangentPCrvCx2::CheckOutput(VekOzmOutput& out) {
  out << "Test des geometries de sortie :\n";
  return VekCheckOK;
}

// Writes the input as text and shows the ends of each searched part with a mark for its side.
// Without a factory only the level is written, since the marks are made by it.
void VekTriTangentPCrvCx2::Dump(VekOzmOutput& out) {
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), " ") << "\n";
  if (!GetFactory()) return;
  for (int i = 0; i < 3; ++i) {
    auto* const curve = const_cast<VekPCurve*>(curves_[i].Get());
    if (!VekIsGiven(curve)) continue;
    out << "PCurve" << i + 1 << " : " << curve->IsA() << "_" << static_cast<int>(curve->GetPersistentTag())
        << "\t( side " << sides_[i] << " )\n";
    const VekCrvLimits limits = GetLimits(i);
    if (limits.IsEmpty()) continue;
    VekGeometry* ends[2];
    CreateBoundingOnCurve(GetFactory(), curve, limits, ends[0], ends[1]);
    // A line from the curve to the side where the circles lie.
    VekCrvParam middle;
    middle.SetParam(0.5, limits);
    VekSurParam from;
    VekMathVector2D along;
    curve->EvalUV(middle, VekCrvEvalCommand::EvalUpToFirstDerivative, &from, &along);
    // Turns the tangent a quarter to the left and multiplies it by the side: a tangent of (1, 0)
    // leads to (0, 1) for side 1 and to (0, -1) for side -1. The line is as long as the derivative
    // times the side.
    const VekSurParam to = curve->GetSurface()->CreateParam(from.GetParamU() - sides_[i] * along[1],
                                                            from.GetParamV() + sides_[i] * along[0]);
    // With a side of 0 or a vanishing derivative both points coincide and there is no line to
    // draw; the loop skips the null.
    VekGeometry* const side = from == to ? nullptr : GetFactory()->CreatePLine(from, to, curve->GetSurface());
    for (VekGeometry* mark : {ends[0], ends[1], side}) {
      if (!mark) continue;
      const int colour = mark == side ? 15 : 0;
      VekOzmDebug::PutColor(mark, colour, colour, colour), VekOzmDebug::Show(mark);
    }
  }
}

// Steps through the results until NextPCircle returns 0, which leaves the iteration reset. A
// circle that could not be made still uses up its number.
void VekTriTangentPCrvCx2::DumpOutput(VekOzmOutput& out) {
  out << "Nombre de solutions : " << GetNumberOfPCircles() << "\n";
  BeginningPCircle();
  for (int k = 1; NextPCircle(); ++k)
    if (const auto* const circle = static_cast<const VekPCircle*>(GetPCircle())) TellCircle(out, k, *circle);
}

// Tells what the record holds, not the results of this operator, and in the recorded scale.
void VekTriTangentPCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const Recorded recorded(stream);
  out << "Nombre de solutions : " << recorded.count << "\n";
  int k = 0;
  for (const VekPCircle* circle : recorded.circles) {
    // The list ends at the first entry that is no circle, so it may be shorter than the number
    // written above it.
    if (!circle) break;
    TellCircle(out, ++k, *circle);
  }
}
