// The dumps of corners between two curves, and their record.

#include "VekCornerPCrvPCrvCx2.h"
#include "VekExtOzmReplay.h"
#include "VekGeoFactory.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekReadAs.h"
#include "VekReportIf.h"
#include "VekScaledInput.h"
#include "VekSurface.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

using ScaleManager = VekGeoQBRScaleManager;

// The comparison also fails for a NaN radius, so zero, negative and NaN radii all give null here
// and no replay object is made.
VekExtOzmReplay* VekCornerPCrvPCrvCx2::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return radius_ > 0 ? VekMakeRecordable(levelOfRuntime, versionOfStream, 1) : nullptr;
}

// The loader VekLoadVekCornerPCrvPCrvCx2 reads these items in exactly this order: two sides,
// radius, both curves, both limits, configuration, then the optional part. The stream holds no
// field names for the plain numbers, so a change here needs the same change there.
void VekCornerPCrvPCrvCx2::WriteInput(VekOzmStream& stream) {
  for (const int side : givenSides_) stream.WriteLong(side);
  stream.WriteDouble(radius_);
  VekGeometry* const geometry[] = {const_cast<VekPCurve*>(curves_[0].Get()), const_cast<VekPCurve*>(curves_[1].Get())};
  stream.WriteGeometryZ9(geometry, 2, "InputGeometry");
  for (int i = 0; i < 2; ++i) stream.WriteCrvLimits(GetLimits(i), curves_[i]);
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  // Only corners without given sides need more.
  if (givenSides_[0] != 0 && givenSides_[1] != 0) return;
  // The indication is kept as a bare (u, v) pair, so it needs a surface to become a parameter
  // again. The loader reads it back on the surface of the first curve too.
  const VekSurface* const surface = curves_[0]->GetSurface();
  // A side can be 0 without any indication, so the flag is written in both cases and tells the
  // loader whether a place follows.
  stream.WriteLong(indication_.has_value());
  if (indication_) stream.WriteSurParam(surface->CreateParam((*indication_)[0], (*indication_)[1]), surface);
}

// Rebuilds the operator from a record, or returns null when the geometry is missing or either item
// is no VekPCurve. The operator is created with VekSkillUnrun because its limits can only be set
// once it exists.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekCornerPCrvPCrvCx2(VekOzmStream& stream, short, short) {
  int sides[2] = {0, 0};
  for (int& side : sides) stream.ReadLong(side);
  double radius = stream.Read<double>();
  VekScaledInput input(stream, "InputGeometry", "VekCornerPCrvPCrvCx2", 2);
  // The test for missing geometry comes first, as the entries of input.all are dereferenced right
  // after it.
  if (VekReportIf(!input.geometry || !input.all[0]->IsATypeOf(VekPCurve::kType) ||
                  !input.all[1]->IsATypeOf(VekPCurve::kType)))
    return nullptr;
  // The radius is a length and must follow the scale of the curves: 25 with a ratio of 0.001
  // becomes 0.025. The ratio is known only after the geometry was read, although the radius stands
  // before it in the stream.
  radius *= input.GetRatio();
  const auto *first = VekReadAs<VekPCurve>(input.all[0]), *second = VekReadAs<VekPCurve>(input.all[1]);
  VekCrvLimits limits[2];
  ScaleManager::ReadCrvLimits(input.scale.get(), stream, first, limits[0]);
  ScaleManager::ReadCrvLimits(input.scale.get(), stream, second, limits[1]);
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  std::unique_ptr<VekCornerPCrvPCrv> op;
  int hasIndication = 0;
  // This repeats the condition of WriteInput. Sides 1 and -1 have no flag in the stream, while 1
  // and 0 do; reading it in the wrong case would shift whatever follows.
  if (sides[0] == 0 || sides[1] == 0) stream.ReadLong(hasIndication);
  if (hasIndication) {
    const VekSurParam at = ScaleManager::ReadSurParam(input.scale.get(), stream, first->GetSurface());
    VekPointOnSurface* const point = input.factory->CreatePointOnSurface(at, first->GetSurface());
    op.reset(VekCreateCornerPCrvPCrv(input.factory, configuration, first, second, point, radius, VekSkillUnrun));
    // The point served only to pass the place to the creating function. The operator holds the
    // place as coordinates, so the point can go.
    input.factory->Remove(point);
  } else {
    // A side of 0 without an indication also arrives here and is passed on unchanged, since this
    // overload checks the curves and the radius but not the sides.
    op.reset(VekCreateCornerPCrvPCrv(input.factory, configuration, first, sides[0], second, sides[1], radius,
                                     VekSkillUnrun));
  }
  op->SetLimits(limits[0], limits[1]);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekCornerPCrvPCrvCx2", &VekLoadVekCornerPCrvPCrvCx2);

// A run with two corners writes 2, and a run without corners writes 0 twice.
void VekCornerPCrvPCrvCx2::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(GetNumberOfCorners());
  if (GetNumberOfCorners() == 0) stream.WriteLong(0);
}

// The record holds no contacts or circles, so the count alone decides: 2 against 2 gives 1, 2
// against 1 gives 0.
uchar VekCornerPCrvPCrvCx2::ValidateOutput(VekOzmStream& stream, VekOzmOutput&, int) {
  return stream.Read<int>() == GetNumberOfCorners();
}

VekOzmOperator::VekCheckDiagnostic VekCornerPCrvPCrvCx2::CheckInput(VekOzmOutput& out) {
  out << "Test des geometries d'entree :\n";
  return VekCheckOK;
}

VekOzmOperator::VekCheckDiagnostic VekCornerPCrvPCrvCx2::CheckOutput(VekOzmOutput& out) {
  out << "Test des geometries de sortie :\n";
  return VekCheckOK;
}

void VekCornerPCrvPCrvCx2::Dump(VekOzmOutput& out) {
  for (int i = 0; i < 2; ++i) {
    const VekCrvLimits domain = curves_[i]->GetMaxLimits(), limits = GetLimits(i);
    out << " Curve1 = " << curves_[i]->IsA() << "_" << curves_[i]->GetPersistentTag() << "\n Sign1 = " << givenSides_[i]
        << "\n Domaine= [ " << domain.GetLowParam() << ", " << domain.GetHighParam() << "]\n";
    // Empty limits have no ends to print or draw, but the loop still goes on to the other curve.
    if (limits.IsEmpty()) continue;
    out << "CrvLimits = [" << limits.GetLowParam() << "," << limits.GetHighParam() << "]\n";
    VekGeoOpDebug::DrawPointOnCurve(curves_[i], limits.GetLow(), VekGeoOpDebug::_Colour_Black);
    VekGeoOpDebug::DrawPointOnCurve(curves_[i], limits.GetHigh(), VekGeoOpDebug::_Colour_Black);
  }
  out << " Radius= " << radius_ << "\n";
  if (configuration_.Get())
    out << "Type de l'operation AffineSupport \nLevel" << GetOzmLevel(configuration_.Get(), " ") << "\n";
}

void VekCornerPCrvPCrvCx2::DumpOutput(VekOzmOutput& out) {
  static constexpr int kIndication[3] = {10, 0, 0}, kContact[3] = {5, 5, 0}, kCircle[3] = {3, 2, 4};
  out << "le nombre des corners possibles " << GetNumberOfCorners() << "\n";
  while (NextCorner()) {
    if (indication_) VekGeoOpDebug::DrawPointOnSurface(curves_[0]->GetSurface(), *indication_, kIndication);
    for (int i = 0; i < 2; ++i) {
      VekCrvParam param;
      // GetParam numbers the two curves from 1, while curves_ starts at 0.
      corners_.GetCurrent()->GetParam(param, i + 1);
      VekGeoOpDebug::DrawPointOnCurve(curves_[i], param, kContact);
    }
    // A corner may have no circle, and then just its contacts are drawn.
    if (VekPCurve* const circle = GetCircle()) VekGeoOpDebug::ShowAndExplicit(circle, kCircle);
  }
}
