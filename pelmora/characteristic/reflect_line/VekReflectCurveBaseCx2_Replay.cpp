// Record, replay and dumps of reflect lines.

#include <memory>

#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekTimerOf.h"
#include "VekTolerance.h"
#include "pelmora/characteristic/VekReflectCurveBaseCx2.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasConfiguration = 2, kHasCurves = 3, kHasEye = 4, kNewest = 4 };

}  // namespace

using ScaleManager = VekGeoQBRScaleManager;

// The name is the one that the loader below is registered under, without the Cx2 of the class.
const VekString* VekReflectCurveBaseCx2::GetOperatorId() { return VekIdOf<"VekReflectCurveBase">(); }
VekGeoOpTimer* VekReflectCurveBaseCx2::GetTimer() { return VekTimerOf<"VekReflectCurveBase">(); }

// The order of the writes is the layout of the record, and VekLoadVekReflectCurveBase reads the
// items in just this order. A new or moved item needs the same change there, together with a test
// of the version, or older records are misread from that item on.
void VekReflectCurveBaseCx2::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // Comes back in the loader as record, where 2 and more means three option flags instead of two.
  stream.WriteShort(2);
  stream.WriteShort(isSeen_);
  VekGeometry* const geometry[2] = {surface_, const_cast<VekPoint*>(eye_)};
  // The count decides what is written: without an eye only the surface goes out, and the second
  // pointer is left alone.
  stream.WriteGeometryZ9(geometry, isSeen_ ? 2 : 1, "InputGeometry");
  stream.WriteSurLimits(limits_, surface_);
  stream.WriteDouble(angle_);
  // An eye replaces the direction. The loader skips these three numbers by the same flag, so both
  // conditions have to stay alike.
  for (int c = 0; c < 3 && !isSeen_; ++c) stream.WriteDouble(direction_[c]);
  stream.WriteBoolean(filterBorders_), stream.WriteBoolean(surfaceSolutions_), stream.WriteBoolean(extractIsoCurves_);
}

// Rebuilds the operator from a record of any version up to kNewest. What an older record lacks
// keeps the default set before the read. Returns null when the geometry is not a surface or, with
// an eye, the second item is not a point.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekReflectCurveBase(VekOzmStream& stream, short, short version) {
  VekSoftwareConfiguration* configuration = nullptr;
  if (version >= kHasConfiguration) VekExtOzmReplay::UnStreamConfig(stream, configuration);
  // Stays 0 for records before version 4, which are then read as having a direction.
  short isSeen = 0;
  const short record = stream.Read<short>();
  if (version >= kHasEye) stream.ReadShort(isSeen);
  VekScaledInput input(stream, "InputGeometry", "VekReflectCurveBase", isSeen ? 2 : 1);
  // The types are tested before the casts below. The second item is looked at only with isSeen,
  // since otherwise just one was asked for.
  if (VekReportIf(!input.geometry || !input.geometry->IsATypeOf(VekSurface::kType) ||
                  (isSeen && !input.all[1]->IsATypeOf(VekPoint::kType))))
    return nullptr;
  const auto* const surface = VekReadAs<VekSurface>(input.geometry);
  VekSurLimits limits = ScaleManager::ReadSurLimits(input.scale.get(), stream, surface);
  double angle, direction[3] = {1, 0, 0};
  // It still has to be read to get to the angle behind it, which then overwrites it.
  if (version < kHasEye) stream.ReadDouble(angle);  // a length that nothing uses any more
  stream.ReadDouble(angle);
  for (int c = 0; c < 3 && !isSeen; ++c) stream.ReadDouble(direction[c]);
  uchar options[3] = {0, 0, 0};
  // A record of kind 1 ends after two flags. The third then stays 0, and no iso curves are
  // extracted.
  for (int i = 0; i < (record >= 2 ? 3 : 2); ++i) stream.ReadBoolean(options[i]);

  VekMathVector light(direction[0], direction[1], direction[2]);
  // Written as a negation so that a NaN is replaced, too, and not only a null vector: (0, 0, 0)
  // becomes (1, 0, 0).
  if (!(light.SquareNorm() > 0)) light = VekMathVector(1, 0, 0);
  std::unique_ptr<VekReflectCurve> op(isSeen ? VekCreateReflectCurve(input.factory, configuration, surface,
                                                                     VekReadAs<VekPoint>(input.all[1]), angle,
                                                                     VekSkillUnrun)
                                             : VekCreateReflectCurve(input.factory, configuration, surface,
                                                                     VekMathDirection(light), angle, VekSkillUnrun));
  op->SetLimits(&limits);
  if (options[0]) op->EnableBorderSolutionFilter();
  // Called through the derived class, so both factory calls above have to return a
  // VekReflectCurveBaseCx2.
  if (options[1]) static_cast<VekReflectCurveBaseCx2&>(*op).EnableSurfaceSolutions();
  op->SetExtractIsoCurves(options[2]);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekReflectCurveBase", &VekLoadVekReflectCurveBase, kNewest);

namespace {

// Walks with the operator's own cursor and rewinds it before and after. A walk that a caller has
// under way loses its place.
void AddCurves(VekReflectCurve& op, VekGeometryPack& pack) {
  for (op.BeginningCurve(); op.NextCurve();) pack.AddCurve(op.GetPCurve());
  op.BeginningCurve();
}

}  // namespace

// Both counts come first, so that a reader can compare or print them without loading curves. The
// pack is written even when it is empty, while the readers stop at a count of 0.
void VekReflectCurveBaseCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfPCurves()), stream.WriteLong(surfaces_);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  AddCurves(*this, pack);
  pack.Stream(stream);
}

// Returns 1 when the results of this run agree with the record. The counts are compared first, and
// curves are loaded only when these agree.
uchar VekReflectCurveBaseCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  int curves, surfaces;
  stream.ReadLong(curves), stream.ReadLong(surfaces);
  if (surfaces != surfaces_ || curves != GetNumberOfPCurves()) return 0;
  // Records before version 3 hold nothing but the counts, so equal counts are all that can be
  // asked of them.
  if (version < kHasCurves || curves == 0) return 1;
  VekGeometryPack recorded(configuration_.Get(), nullptr), current(configuration_.Get(), nullptr);
  recorded.UnStream(
      stream, ScaleManager::GetScaleManager(this) ? VekGeometryPack::XScaleReference : VekGeometryPack::XScaleNone);
  AddCurves(*this, current);
  // Both tolerances follow the model: with a resolution of 0.001, Compare gets 0.005 and 0.001.
  const double resolution = GetModelTolerance().Resolution();
  return current.Compare(&recorded, &out, 5 * resolution, resolution) == VekCheckOK;
}

// Prints what the record holds, not the results of this operator, so it needs no run. The curves
// are read without any scaling.
void VekReflectCurveBaseCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  int curves, surfaces;
  stream.ReadLong(curves), stream.ReadLong(surfaces);
  out << "Number of Curves   = " << curves << "\nNumber of Surfaces = " << surfaces << "\n";
  if (version < kHasCurves || curves == 0) return;
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleNone);
  for (int i = 1; i <= pack.GetNumberOfCurves(); ++i)
    out << "CURVE : " << i << " " << VekGeoOpDebug::StringForID(pack.GetCurve()) << "\n";
}

// Prints the results of this operator. It moves the curve cursor and leaves it rewound, as
// AddCurves does. A null curve is listed with tag 0.
void VekReflectCurveBaseCx2::DumpOutput(VekOzmOutput& out) {
  out << "Red = VekReflectCurveSignNegative, Green = VekReflectCurveSignPositive, White = For others\n";
  for (BeginningCurve(); NextCurve();) {
    const VekPCurve* const curve = GetPCurve();
    out << " Signature de la courbe (Tag = " << (curve ? curve->GetPersistentTag() : 0)
        << ") = " << static_cast<int>(GetSignatureOn()) << "," << GetIntrinsicSignatureOn() << "\n";
  }
  BeginningCurve();
  out << " Number of curves = " << GetNumberOfPCurves() << "\n Number of surfaces = " << surfaces_ << "\n";
}

void VekReflectCurveBaseCx2::Dump(VekOzmOutput& out) {
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), " ") << "\n";
  VekGeoOperator::Dump(out);
  // Everything below needs the surface, so without one the dump ends after the part of the base
  // class.
  if (!surface_) return VekOzmnull();
  double low[2], high[2];
  limits_.GetExtremities(low[0], low[1], high[0], high[1]);
  out << " Surface = " << VekGeoOpDebug::StringForID(surface_) << "     |   Limits = [" << low[0] << ", " << low[1]
      << "] x [" << high[0] << ", " << high[1] << "]\n";
  // Either the eye or the direction describes the light: with an eye, direction_ has no say and is
  // not printed.
  if (eye_) {
    const VekMathPoint eye = eye_->GetMathPoint();
    out << " Origin VekPoint = " << VekGeoOpDebug::StringForID(eye_) << "     |   Origin Point = { " << eye[0] << " "
        << eye[1] << " " << eye[2] << " }\n";
  } else {
    out << " Direction = { " << direction_[0] << " " << direction_[1] << " " << direction_[2] << " }\n";
  }
  out << " Angle : " << angle_ << " rad, ( " << angle_ * 180 / VekPI
      << " deg )\n FilterBorderSolution : " << static_cast<int>(filterBorders_)
      << "\n EnableSurfaceSolutions : " << static_cast<int>(surfaceSolutions_)
      << "\n ExtractIsoCurves : " << static_cast<int>(extractIsoCurves_) << "\n";
  VekGeoOpDebug::DrawSurfaceLimits(surface_, limits_);
}
