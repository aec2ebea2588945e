#include "VekConnectCanonicalSurSurCx2.h"

#include "VekConnectCanonicalPlnCylCx2.h"
#include "VekConnectCanonicalPlnPlnCx2.h"
#include "VekConnectComputer.h"
#include "VekCylinder.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmVersionLevels.h"
#include "VekPlane.h"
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
        VekConnectCanonicalPlnPlnCx2::IsPossible(*surface1, *surface2))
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

VekConnectCanonicalSurSurCx2::PlaneSupport::PlaneSupport(const VekConnectSupport& support) {
  support.GetSurLimits().GetMiddle(originUV[0], originUV[1]);
  const VekBlendSide side(support);
  VekBlendContact contact;
  side.Eval(originUV, false, contact);
  origin = contact.P, du = contact.Pu, dv = contact.Pv, normal = contact.N * side.GetSide();
}

void VekConnectCanonicalSurSurCx2::PlaneSupport::Project(const VekMathVector& direction, double* duv) const {
  duv[0] = direction * du / du.SquareNorm(), duv[1] = direction * dv / dv.SquareNorm();
}

void VekConnectCanonicalSurSurCx2::PlaneSupport::Locate(const VekMathVector& point, double* uv) const {
  Project(point - origin, uv);
  uv[0] += originUV[0], uv[1] += originUV[1];
}
