/*
 * Chooses the driver for two surfaces and hands the closed form of its track to the computer.
 * Create tries two planes first, then a plane with a cylinder, and else returns the general
 * driver. Later CreateComputer has the base class make the computer and adds the track, which may
 * be null.
 */
#include "VekConnectCanonicalSurSurCx2.h"

#include "VekBlendKind.h"
#include "VekConnectCanonicalPlnCylCx2.h"
#include "VekConnectCanonicalPlnPlnCx2.h"
#include "VekConnectComputer.h"
#include "VekConstantFilletInitPlnPln.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmVersionLevels.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekSwitchInteger.h"

// Read once at start-up, so a later change of the switch has no effect.
static const bool areSuppressed = VekSwitchInteger("SuppressCanonics") != 0;

VekConnectSurSurCx2* VekConnectSurSurCx2::Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                                 VekIPGMConnectTool* tool, bool genericOnly) {
  const int level = GetOzmLevel(configuration, "Canonical_Plane_Plane_Fillet");
  const auto* const behind = static_cast<const VekConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool));
  // The tool is used below just where this holds, which includes that it is not null.
  const bool isKnown = !genericOnly && !areSuppressed && behind &&
                       VekBlendKind::Find(VekBlendSupports::SurfaceSurface, *behind).findHeights;
  const bool isFillet = isKnown && behind->GetType() == VekConstantFilletToolType;
  // Tools other than fillets need the level for chamfers in addition to that of the pair of
  // surfaces.
  if (isFillet || (isKnown && level >= VekOzmVersionLevel_Canonical_Chamfer)) {
    if (level >= VekOzmVersionLevel_Canonical_Plane_Plane_Fillet &&
        VekConstantFilletInitPlnPln::IsPossible(*surface1, *surface2))
      return new VekConnectCanonicalPlnPlnCx2(factory, configuration, surface1, side1, surface2, side2, tool);
    const bool anySlope = isFillet && level >= VekOzmVersionLevel_CanonicalConnect_PlnCylWithSphereResult;
    // A fillet whose section type is not 0 goes to the general driver here, though two planes
    // accept it.
    if (level >= VekOzmVersionLevel_Canonical_Plane_Cylinder_Fillet && !(isFillet && behind->GetSectionType() != 0) &&
        VekConnectCanonicalPlnCylCx2::IsPossible(*surface1, *surface2, anySlope))
      return new VekConnectCanonicalPlnCylCx2(factory, configuration, surface1, side1, surface2, side2, tool);
  }
  return new VekConnectSurSurCx2(factory, configuration, surface1, side1, surface2, side2, tool);
}

VekConnectComputer* VekConnectCanonicalSurSurCx2::CreateComputer() {
  // The base class fills computer_, so it has to run first; its failure is passed on.
  if (!VekConnectSurSurCx2::CreateComputer()) return nullptr;
  computer_->SetExactTrack(ComputeTrack());
  return computer_.get();
}

std::array<double, 2> VekConnectCanonicalSurSurCx2::FindHeights(double cosine) const {
  std::array<double, 2> heights;
  // Create picks these drivers for kinds of tools that have this function, so it is called without
  // a test.
  kind_.findHeights(*tool_, cosine, heights.data());
  return heights;
}
