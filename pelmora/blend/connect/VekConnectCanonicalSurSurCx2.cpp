#include "VekConnectCanonicalSurSurCx2.h"

#include "VekConnectCanonicalPlnCylCx2.h"
#include "VekConnectCanonicalPlnPlnCx2.h"
#include "VekConnectComputer.h"
#include "VekConstantFilletInitPlnPln.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/framework/VekSwitchInteger.h"

static const bool areSuppressed = VekSwitchInteger("SuppressCanonics") != 0;

VekConnectSurSurCx2* VekConnectSurSurCx2::Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                                 VekIPGMConnectTool* tool, bool genericOnly) {
  const int level = GetOzmLevel(configuration, "Canonical_Plane_Plane_Fillet");
  const auto* const behind = static_cast<const VekConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool));
  if (!genericOnly && !areSuppressed && behind && behind->GetType() == VekConstantFilletToolType) {
    if (level >= VekOzmVersionLevel_Canonical_Plane_Plane_Fillet &&
        VekConstantFilletInitPlnPln::IsPossible(*surface1, *surface2))
      return new VekConnectCanonicalPlnPlnCx2(factory, configuration, surface1, side1, surface2, side2, tool);
    if (level >= VekOzmVersionLevel_Canonical_Plane_Cylinder_Fillet && behind->GetSectionType() == 0 &&
        VekConnectCanonicalPlnCylCx2::IsPossible(*surface1, *surface2,
                                                 level >= VekOzmVersionLevel_CanonicalConnect_PlnCylWithSphereResult))
      return new VekConnectCanonicalPlnCylCx2(factory, configuration, surface1, side1, surface2, side2, tool);
  }
  return new VekConnectSurSurCx2(factory, configuration, surface1, side1, surface2, side2, tool);
}

VekConnectComputer* VekConnectCanonicalSurSurCx2::CreateComputer() {
  if (!VekConnectSurSurCx2::CreateComputer()) return nullptr;
  computer_->SetExactTrack(ComputeTrack());
  return computer_.get();
}

double VekConnectCanonicalSurSurCx2::GetDistance() const {
  return static_cast<const VekConstantFilletTool*>(tool_)->GetRadius();
}
