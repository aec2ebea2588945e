// The dumps of corners between a point and a curve, and their record.

#include <vector>

#include "VekCornerPtPCrvCx2.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// Beyond a positive radius, a record needs a range that is not empty after the set limits were
// applied to the curve.
VekExtOzmReplay* VekCornerPtPCrvCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return radius_ > 0 && !GetLimits().IsEmpty() ? VekMakeRecordable(levelOfRuntime, versionOfStream, 1) : nullptr;
}

// Geometry for a record, which is removed at the end.
class VekCornerPtPCrvCx2::PassingGeometry {
 public:
  explicit PassingGeometry(const VekCornerPtPCrvCx2& op) : pack(op.configuration_.Get(), op.GetFactory()) {}
  // Each geometry is removed through the factory that made it. The pack must be streamed or
  // compared before this object goes out of scope.
  ~PassingGeometry() {
    for (VekGeometry* geometry : made_) geometry->GetFactory()->Remove(geometry);
  }
  // Ownership passes to this object, so only geometry made for the record may be added this way.
  // The operator's own curve goes straight into the pack instead, or it would be removed from the
  // model.
  void AddCurve(VekCurve* curve) { Keep(curve), pack.AddCurve(curve); }
  void AddPoint(VekPoint* point) { Keep(point), pack.AddPoint(point); }
  // For each corner the pack receives the flat circle, its space curve and the contact, or the
  // contact alone if there is no circle. GetCircleCurve makes and uses up a second circle, so the
  // first one stays valid. The walk moves the operator's current corner and leaves none current.
  void AddCorners(VekCornerPtPCrvCx2& op) {
    for (op.BeginningCorner(); op.NextCorner();) {
      if (VekPCurve* const circle = op.GetCircle()) AddCurve(circle), AddCurve(op.GetCircleCurve());
      AddPoint(op.GetPointOnPCurve(op.curve_));
    }
    op.BeginningCorner();
  }
  VekGeometryPack pack;

 private:
  // Nulls are left out because the destructor dereferences every entry.
  void Keep(VekGeometry* geometry) {
    if (geometry) made_.push_back(geometry);
  }
  std::vector<VekGeometry*> made_;
};

// The loader depends on this order: the pack with curve, point and optional indication, then
// configuration, radius and side.
void VekCornerPtPCrvCx2::WriteInput(VekOzmStream& stream) {
  VekSurface* const surface = curve_->GetSurface();
  PassingGeometry input(*this);
  input.pack.AddCurve(curve_, GetLimits());
  // The operator holds only coordinates, so passing points are made on the surface of the curve
  // for the pack.
  const auto addPlace = [&](const VekMathPoint2D& uv) {
    input.AddPoint(GetFactory()->CreatePointOnSurface(surface->CreateParam(uv[0], uv[1]), surface));
  };
  addPlace(point_.uv);
  if (indication_) addPlace(indication_->uv);
  input.pack.Stream(stream);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteDouble(radius_);
  // The side is written even when an indication exists, which keeps the layout the same in both
  // cases.
  stream.WriteShort(static_cast<short>(givenSide_));
}

// Returns null unless the pack holds exactly one curve, a VekPCurve, and its first point lies on a
// surface. The operator is handed over unrun, with its limits set.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCornerPtPCrvCx2(VekOzmStream& stream, short, short) {
  VekPackedInput input(stream, nullptr);
  VekCrvLimits limits;
  const VekCurve* const curve = input.pack.GetNumberOfCurves() == 1 ? input.pack.GetCurve(limits) : nullptr;
  const VekPointOnSurface* points[2] = {nullptr, nullptr};
  const int count = input.pack.GetNumberOfPoints();
  // The order of the points carries their meaning: the first is the one to pass through, the
  // second the indication. With more than two points the loop does not start, points[0] stays null
  // and the record is refused below.
  for (int i = 0; i < count && count <= 2; ++i) {
    const VekPoint* const point = input.pack.GetPoint();
    // A point of another kind leaves its slot null. In the first slot that refuses the record; in
    // the second the recorded side is used instead.
    if (point && point->IsATypeOf(VekPointOnSurface::kType)) points[i] = static_cast<const VekPointOnSurface*>(point);
  }
  if (VekReportIf(!curve || !curve->IsATypeOf(VekPCurve::kType) || !points[0])) return nullptr;
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const double radius = ScaleManager::ReadDouble(input.scale.get(), stream, 1);
  const short side = stream.Read<short>();
  const auto* const on = static_cast<const VekPCurve*>(curve);
  // The second point decides between the overloads. If it exists, the side just read is dropped,
  // as the operator will find it from the indication.
  std::unique_ptr<VekCornerPtPCrv> op(
      points[1] ? VekCreateCornerPtPCrv(input.factory, configuration, points[0], on, points[1], radius, VekSkillUnrun)
                : VekCreateCornerPtPCrv(input.factory, configuration, points[0], on, side, radius, VekSkillUnrun));
  op->SetLimits(on, limits);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekCornerPtPCrvCx2", &VekLoadVekCornerPtPCrvCx2);

void VekCornerPtPCrvCx2::WriteOutput(VekOzmStream& stream) {
  PassingGeometry results(*this);
  // This has to come before the flags are written: it calls GetCircle for each corner, and that
  // call sets the too short and half circle flags.
  results.AddCorners(*this);
  stream.WriteLong(GetNumberOfCorners());
  // Each corner gets three flags, with the confusion of the whole run repeated in each group, so
  // two corners give six booleans.
  for (const VekCornerResult* corner = corners_.GetFirst(); corner; corner = corner->GetNext())
    for (const bool flag : {hasConfusion_, corner->IsCircleTooShort(), corner->IsHalfCircle()})
      stream.WriteBoolean(flag);
  results.pack.Stream(stream);
}

// Returns 1 if the count, the flags and the geometry agree with the record, otherwise 0. A
// different count ends the comparison at once, since the flags that follow could no longer be
// paired with corners.
uchar VekCornerPtPCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  out << " ********************** \n ** Validate output  ** \n ********************** \n";
  if (stream.ReadCount() != GetNumberOfCorners()) {
    out << " !! Number of corners different !! \n";
    return 0;
  }
  out << " @@ Same numbers of corners\n";
  PassingGeometry results(*this);
  // As in WriteOutput, building the circles first brings the corner flags up to date.
  results.AddCorners(*this);
  uchar isSame = 1;
  for (const VekCornerResult* corner = corners_.GetFirst(); corner; corner = corner->GetNext()) {
    // The rows must keep the order in which WriteOutput writes the flags.
    const struct {
      bool now;
      const char* change;
    } flags[] = {{hasConfusion_, " !! la confusion a chang\xe9!! \n"},
                 {corner->IsCircleTooShort(), " !! le diagnostic circle short a chang\xe9!! \n"},
                 {corner->IsHalfCircle(), " !! le diagnostic de halfcircle a chang\xe9!! \n"}};
    for (const auto& flag : flags) {
      // The flag is read whether or not an earlier one differed, so that the stream stands at the
      // start of the pack after the loops.
      if (stream.Read<bool>() == flag.now) continue;
      out << flag.change;
      isSame = 0;
    }
  }
  VekGeometryPack recorded(configuration_.Get(), nullptr);
  recorded.UnStream(stream, static_cast<VekBoolean>(ScaleManager::GetScaleManager(this) != nullptr));
  const double resolution = GetModelTolerance().Resolution();
  // Without corners there is no geometry on either side to compare. A difference in the geometry
  // does not undo or hide the messages about the flags.
  if (GetNumberOfCorners() > 0 && results.pack.Compare(&recorded, &out, 5 * resolution, resolution) != VekCheckOK)
    isSame = 0;
  return isSame;
}

// The limits are shown as the caller set them, not as GetLimits cuts them to the curve.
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

// The walk uses the operator's own current corner, and none is current when it ends.
void VekCornerPtPCrvCx2::DumpOutput(VekOzmOutput& out) {
  out << "NCorners= " << GetNumberOfCorners() << "\n";
  int rank = 0;
  for (BeginningCorner(); NextCorner();) {
    // GetCircle is called before the flags are printed because it sets them. The rank counts
    // circles, not corners: if the first corner has none, the circle of the second is number 1.
    if (const VekPCurve* const circle = GetCircle())
      out << " ** PCircle " << ++rank << " : " << circle->IsA() << ", " << circle->GetPersistentTag() << "\n";
    out << " ** confusion      diag : " << hasConfusion_
        << "\n ** IsHalfCircle   diag : " << corners_.GetCurrent()->IsHalfCircle()
        << "\n ** CircleTooShort diag : " << IsCircleTooShort() << "\n " << std::string(54, '-') << "\n";
  }
}

// Reads only the count, which WriteOutput puts first.
void VekCornerPtPCrvCx2::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) {
  const int count = stream.Read<int>();
  out << "Version de la stream : " << version << "\nNbCorners   = " << count << "\n";
}
