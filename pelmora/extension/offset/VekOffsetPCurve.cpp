/*
 * Carries a curve drawn in the parameters of one surface over to a target surface that is tied to
 * it by offsets or that coincides with it up to a map. RunOperator first has FindMap relate the
 * two parameter planes, then asks the input curve for a transformed copy on the target, and last
 * trims the copy to the carried limits. The run leaves its answer in result_, mapUV_, isSameUV_
 * and mapW_, which the queries and dumps read, so they have meaning after a run. The remaining
 * functions record the input, rebuild the operator from a record and compare results.
 */
#include "pelmora/extension/VekOffsetPCurve.h"

#include <memory>
#include <utility>

#include "VekFactoryTools.h"
#include "VekIdOf.h"
#include "VekMathTransformation.h"
#include "VekOffsetSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPackedInput.h"
#include "pelmora/curve_tools/VekOffsetReport.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"
#include "pelmora/framework/VekRequireFinite.h"

VekOffsetPCurve::VekOffsetPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                 const VekPCurve* curve, const VekCrvLimits& limits, const VekSurface* target)
    : VekGeoOperator(factory),
      configuration_(configuration),
      curve_(curve),
      limits_(limits),
      target_(const_cast<VekSurface*>(target)) {
  // The base class was built with a null factory here, so the container of the target takes its
  // place; RunOperator ends without a curve when there is no factory.
  if (!factory && VekIsGiven(target)) DefineFactory(target->GetContainer(0, 0));
}

// An offset has the parameters of its reference unless its shape was approximated.
bool VekOffsetPCurve::FindMap() {
  // Two walks down the chains of offsets look for a common surface. If the support is S and the
  // target an offset of an offset of S, the first walk stops at S. If the support is itself an
  // offset of S, the first walk passes it by and ends at S, and the second walk then comes down
  // from the support to S.
  const VekSurface* support = curve_->GetSurface();
  const VekSurface* reference = target_;
  while (reference != support && reference->IsATypeOf(VekOffsetSurface::kType))
    reference = static_cast<const VekOffsetSurface*>(reference)->GetReferenceSurface();
  const VekSurface* under = support;
  while (under != reference && under->IsATypeOf(VekOffsetSurface::kType))
    under = static_cast<const VekOffsetSurface*>(under)->GetReferenceSurface();
  // The identity map and isSameUV_ set by RunOperator stand as they are.
  if (target_ == support) return true;
  if (under == reference) {
    // Both surfaces rest on the same reference, so the report compares their parameters. It fills
    // mapUV_ when a linear map is needed, and its failure ends the run without a curve.
    VekOffsetReport report(GetFactory(), configuration_.Get(), const_cast<VekSurface*>(support), target_);
    if (!report.Run()) return false;
    isSameUV_ = !report.GetLinearTransfoUV(mapUV_, true);
    return true;
  }
  // The bases are distinct objects, so they are compared by geometry, which also yields mapUV_.
  // The parameters count as different here even if that map turns out to be the identity.
  isSameUV_ = false;
  return under->IsConfused(VekMathTransformation(), reference, mapUV_) != 0;
}

int VekOffsetPCurve::RunOperator() {
  // State from an earlier run is cleared first, because FindMap leaves some of it untouched on its
  // shorter paths.
  result_ = nullptr;
  isSameUV_ = true;
  mapUV_ = VekMathTransformation2D();
  mapW_ = VekMathTransformation1D();
  VekRequireFinite(*this, "VekCrvLimits", limits_);
  // The test for missing items must come first, since FindMap dereferences the curve and the
  // target.
  if (VekIsMissing(GetFactory(), curve_, target_) || !FindMap()) return 0;
  result_ = curve_->CreateTransformed(GetFactory(), target_, mapUV_, mapW_);
  if (!result_) return 0;
  double low, high;
  limits_.GetExtremities(low, high);
  // A map with a negative scale swaps the ends: with scale -1 and shift 0, limits 2 and 5 become
  // -2 and -5, and min and max below put them back in order as -5 and -2.
  low = mapW_.Apply(low), high = mapW_.Apply(high);
  try {
    result_->SetLimits(VekCrvLimits(std::min(low, high), std::max(low, high), result_->GetParamReference()));
  } catch (...) {
    // The exchange clears result_ before the removal, so the operator keeps no pointer to a
    // removed curve while the exception travels on.
    GetFactory()->Remove(std::exchange(result_, nullptr));
    throw;
  }
  return 0;
}

// Returns true and fills the map when the parameters differ; otherwise the caller's map is left as
// it was.
bool VekOffsetPCurve::GetLinearTransfoUV(VekMathTransformation2D& map) const {
  if (!isSameUV_) map = mapUV_;
  return !isSameUV_;
}
bool VekOffsetPCurve::IsIsoParametricW() const {
  double a, b;
  mapW_.GetCoef(a, b);
  // The comparison is exact, so a scale that differs from 1 by rounding alone counts as a change
  // of parameter.
  return a == 1 && b == 0;
}
bool VekOffsetPCurve::GetLinearTransfoW(VekMathTransformation1D& map) const {
  if (!IsIsoParametricW()) map = mapW_;
  return !IsIsoParametricW();
}
void VekOffsetPCurve::Report(const VekCrvParam& onInput, VekCrvParam& onResult) const {
  // Without a result onResult keeps its old value.
  if (!VekReportMissing(result_)) onResult = result_->CreateParam(mapW_.Apply(onInput.GetParam()));
}
short VekOffsetPCurve::GetRelativeOrientation() const {
  double a, b;
  mapW_.GetCoef(a, b);
  // A negative scale means that the result runs against the input curve.
  return a < 0 ? -1 : 1;
}

// --- Record, replay and dumps

const VekString* VekOffsetPCurve::GetOperatorId() { return VekIdOf<"VekOffsetPCurve">(); }
void VekOffsetPCurve::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "OzmLevel\t\t: " << GetOzmLevel(configuration_.Get(), "")
      << "\nInput PCurve: " << VekGeoOpDebug::StringForID(curve_)
      << "\nTarget offset surface: " << VekGeoOpDebug::StringForID(target_) << "\nUseLimits: ( "
      << limits_.GetLowParam() << " , " << limits_.GetHighParam() << " )\n";
}
void VekOffsetPCurve::DumpOutput(VekOzmOutput& out) {
  if (result_)
    out << "Output offset PCurve: " << VekGeoOpDebug::StringForID(result_) << "\n";
  else
    out << " *** ERROR : NONE OFFSET PCURVE HAS BEEN COMPUTED ***\n";
  if (!IsIsoParametricUV()) {
    double c[6];  // the matrix by columns, then the vector
    mapUV_.GetCoef(c);
    out << " *** INPUT AND TARGET SURFACES ARE NON-ISOPARAMETRIC IN UV ***\n Matrix:\n         ( a11 = " << c[0]
        << " a12 = " << c[2] << " ) \n         ( a21 = " << c[1] << " a22 = " << c[3]
        << " ) \n\n Vector:\n         ( b1 = " << c[4] << " b2 = " << c[5] << " ) \n\n";
  }
  if (!IsIsoParametricW()) {
    double scale, shift;
    mapW_.GetCoef(scale, shift);
    out << " *** INPUT AND TARGET PCURVES ARE NON-ISOPARAMETRIC IN W ***\n Scale = " << scale << "\n Shift = " << shift
        << "\n\n";
  }
}
void VekOffsetPCurve::WriteInput(VekOzmStream& stream) {
  // The order is configuration, curve with its limits, target; the loader below reads them back in
  // the same order.
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddCurve(curve_, limits_);
  pack.AddSurface(target_);
  pack.Stream(stream);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekOffsetPCurve(VekOzmStream& stream, short, short) {
  VekPackedInput input(stream, VekExtOzmReplay::UnStreamConfig(stream));
  VekCrvLimits limits;
  VekCurve* curve = input.pack.GetCurve(limits);
  VekSurface* target = input.pack.GetSurface();
  // The type is tested before the static_cast below, as the pack hands back a plain VekCurve.
  if (VekReportMissing(input.factory, curve, target) || !curve->IsATypeOf(VekPCurve::kType)) return nullptr;
  return input.HandOver(std::make_unique<VekOffsetPCurve>(input.factory, input.configuration,
                                                          static_cast<VekPCurve*>(curve), limits, target));
}
static const VekReplayLoader loader("VekOffsetPCurve", &VekLoadVekOffsetPCurve, 1);

void VekOffsetPCurve::WriteOutput(VekOzmStream& stream) {
  VekGeometryPack pack(configuration_.Get(), nullptr);
  pack.AddCurve(result_);
  pack.Stream(stream);
}
uchar VekOffsetPCurve::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  // The recorded curve is read with a scale reference before it is compared with the present
  // result.
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  present.AddCurve(result_);
  return present.Compare(&recorded, &out) == VekCheckOK;
}

VekOffsetPCurve* VekCreateOffsetPCurve(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekPCurve* curve, const VekCrvLimits& limits, const VekSurface* target,
                                       VekSkillValue skill) {
  return VekFinishOperator(new VekOffsetPCurve(factory, configuration, curve, limits, target), skill);
}
