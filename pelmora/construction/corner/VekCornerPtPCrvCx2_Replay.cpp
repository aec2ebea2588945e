// What corners between a point and a curve say about themselves, and their record.

#include <cmath>

#include "VekCornerPtPCrvCx2.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

const VekString* VekCornerPtPCrvCx2::GetOperatorId() {
  static const VekString id("VekCornerPtPCrvCx2");
  return &id;
}

VekExtOzmReplay* VekCornerPtPCrvCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return radius_ > 0 ? VekMakeRecordable(levelOfRuntime, versionOfStream, 1) : nullptr;
}

void VekCornerPtPCrvCx2::WriteInput(VekOzmStream& stream) {
  VekGeometry* const geometry = const_cast<VekPCurve*>(curve_);
  const VekSurface* const surface = curve_->GetSurface();
  stream.WriteGeometryZ9(&geometry, 1, "InputGeometry");
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteDouble(radius_);
  stream.WriteLong(givenSide_);
  stream.WriteSurParam(surface->CreateParam(point_.uv[0], point_.uv[1]), surface);
  stream.WriteLong(indication_.has_value());
  if (indication_) stream.WriteSurParam(surface->CreateParam(indication_->uv[0], indication_->uv[1]), surface);
  stream.WriteLong(limits_.has_value());
  if (limits_) stream.WriteCrvLimits(*limits_, curve_);
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCornerPtPCrvCx2(VekOzmStream& stream, short, short) {
  VekScaledInput input(stream, "InputGeometry", "VekCornerPtPCrvCx2");
  if (!input.geometry || !input.geometry->IsATypeOf(VekPCurve::kType)) {
    VekOzmnull();
    return nullptr;
  }
  ScaleManager* const scale = input.scale.get();
  const auto* const curve = static_cast<VekPCurve*>(input.geometry);
  VekSurface* const surface = curve->GetSurface();
  VekSoftwareConfiguration* configuration = nullptr;
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  double radius = 0;
  int side = 0, hasIndication = 0, hasLimits = 0;
  ScaleManager::ReadDouble(scale, stream, 1, radius);
  stream.ReadLong(side);
  const auto readPoint = [&] {
    VekSurParam at;
    ScaleManager::ReadSurParam(scale, stream, surface, at);
    return input.factory->CreatePointOnSurface(at, surface);
  };
  VekPointOnSurface* const point = readPoint();
  stream.ReadLong(hasIndication);
  VekPointOnSurface* const indication = hasIndication ? readPoint() : nullptr;
  std::unique_ptr<VekCornerPtPCrv> op(
      indication ? VekCreateCornerPtPCrv(input.factory, configuration, point, curve, indication, radius, VekSkillUnrun)
                 : VekCreateCornerPtPCrv(input.factory, configuration, point, curve, side, radius, VekSkillUnrun));
  input.factory->Remove(point);
  input.factory->Remove(indication);
  stream.ReadLong(hasLimits);
  if (hasLimits) {
    VekCrvLimits limits;
    ScaleManager::ReadCrvLimits(scale, stream, curve, limits);
    op->SetLimits(curve, limits);
  }
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekCornerPtPCrvCx2", &VekLoadVekCornerPtPCrvCx2);

void VekCornerPtPCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfCorners());
  stream.WriteLong(hasConfusion_);
  for (const VekCornerResult* corner = corners_.GetFirst(); corner; corner = corner->GetNext()) {
    VekCrvParam param;
    corner->GetParam(param, 1);
    stream.WriteCrvParam(param, curve_);
    stream.WriteLong(GetArc(*corner).isHalfCircle);
  }
}

uchar VekCornerPtPCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << " ********************** \n ** Validate output  ** \n ********************** \n";
  int hadConfusion = 0;
  if (stream.ReadCount() != GetNumberOfCorners()) {
    out << " !! Number of corners different !! \n";
    return 0;
  }
  out << " @@ Same numbers of corners\n";
  uchar isSame = 1;
  stream.ReadLong(hadConfusion);
  if (hadConfusion != hasConfusion_) {
    out << " !! la confusion a chang\xe9!! \n";
    isSame = 0;
  }
  for (const VekCornerResult* corner = corners_.GetFirst(); corner; corner = corner->GetNext()) {
    VekCrvParam recorded, param;
    int wasHalf = 0;
    ScaleManager::ReadCrvParam(ScaleManager::GetScaleManager(this), stream, curve_, recorded);
    stream.ReadLong(wasHalf);
    corner->GetParam(param, 1);
    if (wasHalf != GetArc(*corner).isHalfCircle) {
      out << " !! le diagnostic de halfcircle a chang\xe9!! \n";
      isSame = 0;
    }
    if (VekCornerContact(curve_, param).point.DistanceTo(VekCornerContact(curve_, recorded).point) >
        VekToleranceOf(GetFactory()).Resolution())
      isSame = 0;
  }
  return isSame;
}

void VekCornerPtPCrvCx2::Dump(VekOzmOutput& out) {
  out << " PCurve = " << curve_->IsA() << "_" << curve_->GetPersistentTag() << "\n PPoint= VekPointOnSurface_"
      << point_.tag << "\n";
  if (indication_)
    out << " PPoint= VekPointOnSurface_" << indication_->tag << "\n";
  else
    out << " sign " << givenSide_ << "\n";
  out << " radius " << radius_ << "\n";
  if (!limits_ || limits_->IsEmpty()) return;
  out << " Limits = [ " << limits_->GetLowParam() << ", " << limits_->GetHighParam() << "]\n";
  VekGeoOpDebug::DrawPointOnCurve(curve_, limits_->GetLow(), VekGeoOpDebug::_Colour_Black);
  VekGeoOpDebug::DrawPointOnCurve(curve_, limits_->GetHigh(), VekGeoOpDebug::_Colour_Black);
  if (configuration_.Get()) out << " OzmLevel = " << GetOzmLevel(configuration_.Get(), "") << "\n";
}

void VekCornerPtPCrvCx2::DumpOutput(VekOzmOutput& out) {
  out << "NCorners= " << GetNumberOfCorners() << "\n";
  int rank = 0;
  for (BeginningCorner(); NextCorner();) {
    if (const VekPCurve* const circle = GetCircle())
      out << " ** PCircle " << ++rank << " : " << circle->IsA() << ", " << circle->GetPersistentTag() << "\n";
    out << " ** confusion      diag : " << hasConfusion_
        << "\n ** IsHalfCircle   diag : " << corners_.GetCurrent()->IsHalfCircle()
        << "\n ** CircleTooShort diag : " << IsCircleTooShort() << "\n " << std::string(54, '-') << "\n";
  }
}

void VekCornerPtPCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  int count = 0;
  stream.ReadLong(count);
  out << "Version de la stream : " << version << "\nNbCorners   = " << count << "\n";
}
