/*
 * Decides whether a section may be deformed towards a point, and traces how that ended. The radius
 * is taken at the objective's place on the spine, so an empty objective must be turned away first.
 */
#include "VekSmoothFilletCutter.h"

#include "VekBlendLayout.h"
#include "VekBlendTrace.h"
#include "VekGeoFactory.h"
#include "VekMathFunctionX.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "pelmora/blend/VekVariableFilletTool.h"

bool VekSmoothFilletCutter::CanPoint() const {
  if (pointing_.objective.empty()) return false;
  const int level = GetOzmLevel(configuration_, "VekVariableFilletG1CutterSurSur::Run");
  const double radius = GetTool<VekVariableFilletTool>().GetRadiusFunction()->Eval(
      pointing_.objective[size_t(computer_.GetLayout().spine)]);
  // Below the first level the radius doesn't matter; from the second one on it must exceed the
  // resolution.
  return level < VekOzmVersionLevel_VariableG1Fillet_ExplicitPointingPointOnly ||
         (level >= VekOzmVersionLevel_VariableG1Fillet_PointingPointNonZeroRad && radius > factory_->GetResolution());
}

void VekSmoothFilletCutter::FinishPointing(VekPointingRecord& record) const {
  VekGetBlendTrace() << "WBQ> VariableFilletG1 pointing deformation : "
                     << (record.status == VekPointingStable ? "version 2" : "no deformation") << "\n";
}
