/*
 * Offers the reflect curve operator under its older name by passing its calls on to an inner
 * cylindrical operator. The constructor creates that operator, which keeps the limits, the
 * options, the results and the cursors over them. Limits and options therefore have to be set
 * before RunOperator, and curves read after it. Only the intrinsic signature is not passed on.
 * Replay of older records goes to the loader of the newer operator.
 */
#include "pelmora/characteristic/VekReflectCurveCx2.h"

#include "VekDebugTrace.h"
#include "VekFactoryTools.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekSurface.h"
#include "pelmora/characteristic/VekCylindricalReflectCurveCx2.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/framework/VekReplayLoader.h"

// Its work is done within the run of the operator that owns it: no run, record or timer of its own.
class VekReflectCurveCx2::Lines : public VekCylindricalReflectCurveCx2 {
 public:
  using VekCylindricalReflectCurveCx2::RunOperator;
  using VekCylindricalReflectCurveCx2::VekCylindricalReflectCurveCx2;
};

VekReflectCurveCx2::VekReflectCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekSurface* surface, const VekMathDirection& direction, double angle)
    : VekReflectCurve(factory), lines_(std::make_unique<Lines>(factory, configuration, surface, direction, angle)) {
  // The inner operator got the configuration by its constructor. This sets it on the outer one,
  // which is an operator of its own.
  VekExtGeoOperator::SetConfig(this, configuration, VekOzmVersionLevel_GeometryOperator_GetSoftwareConfig);
}

// Defined here because the unique_ptr can delete a Lines only where that class is complete.
VekReflectCurveCx2::~VekReflectCurveCx2() = default;

// The using declaration in Lines makes this call possible from outside the class. The result code
// is handed back unchanged.
int VekReflectCurveCx2::RunOperator() { return lines_->RunOperator(); }

void VekReflectCurveCx2::BeginningCurve() { lines_->BeginningCurve(); }
uchar VekReflectCurveCx2::NextCurve() { return lines_->NextCurve(); }
VekPCurve* VekReflectCurveCx2::GetPCurve() { return lines_->GetPCurve(); }
VekReflectCurveSign VekReflectCurveCx2::GetSignatureOn() { return lines_->GetSignatureOn(); }
int VekReflectCurveCx2::GetNumberOfPCurves() { return lines_->GetNumberOfPCurves(); }
void VekReflectCurveCx2::SetLimits(const VekSurLimits* limits) { lines_->SetLimits(limits); }
void VekReflectCurveCx2::BeginningSurface() { lines_->BeginningSurface(); }
uchar VekReflectCurveCx2::NextSurface() { return lines_->NextSurface(); }
void VekReflectCurveCx2::GetEndPointIndexes(int& start, int& end) { lines_->GetEndPointIndexes(start, end); }
void VekReflectCurveCx2::SetExtractIsoCurves(uchar on) { lines_->SetExtractIsoCurves(on); }
void VekReflectCurveCx2::EnableExtractIsoCurves() { lines_->EnableExtractIsoCurves(); }

// The 0 says nothing about the current curve. Each call also leaves a line with the number of
// curves in the debug trace.
int VekReflectCurveCx2::GetIntrinsicSignatureOn() {
  VekGetDebugTrace() << " attention GetIntrinsicSignatureOn appelé sur un vieux niveau du code" << GetNumberOfPCurves()
                     << "\n";
  return 0;
}

VekReflectCurve* CreateReflectCurve(VekGeoFactory* factory, const VekSurface* surface, const VekMathDirection& light,
                                    double angle, VekSkillValue skill) {
  // The operator takes a surface that is not const, hence the cast. It gets no configuration here.
  return VekFinishOperator(
      new VekReflectCurveCx2(factory, nullptr, const_cast<VekSurface*>(VekGivenOrNull(surface)), light, angle), skill);
}

// Records under the older name have the same layout.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekReflectCurveBase(VekOzmStream&, short, short);
// A replayed record gives the operator that VekCreateReflectCurve makes, not one from
// CreateReflectCurve above.
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekReflectCurve(VekOzmStream& stream, short level, short version) {
  return VekLoadVekReflectCurveBase(stream, level, version);
}
static const VekReplayLoader loader("VekReflectCurve", &VekLoadVekReflectCurve);
