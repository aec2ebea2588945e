#include "VekConnectCrvCrvCx2.h"
#include "VekConnectPtSurCx2.h"
#include "VekConnectSurSurCx2.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekIPGMConnectTool.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/framework/VekSwitchInteger.h"

// For developers: contacts run on at smooth boundaries whether the caller wants it or not.
static const bool deformsAlways = VekSwitchInteger("VekFilletG1Tracks_QFN") != 0;

static VekConnect* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, VekIPGMConnectTool* tool,
                          VekSkillValue skill, bool genericOnly, bool deformTracks) {
  if (VekReportMissing(factory, surface1, surface2)) return nullptr;
  if (!VekOzmItfProtectedServices::GetHandledObject(tool)) {  // nor may its owner have deleted it
    VekOzmnull();
    return nullptr;
  }
  VekConnectSurSurCx2* const driver =
      VekConnectSurSurCx2::Create(factory, configuration, const_cast<VekSurface*>(surface1), side1,
                                  const_cast<VekSurface*>(surface2), side2, tool, genericOnly || deformsAlways);
  driver->SetG1TrackDeformation(deformTracks || deformsAlways);
  return VekFinishOperator(driver, skill);
}

// Who wants the generic driver wants it for the contacts that run on at smooth boundaries.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, VekIPGMConnectTool* tool,
                          VekSkillValue skill, unsigned char genericOnly) {
  return Create(factory, configuration, surface1, side1, surface2, side2, tool, skill, genericOnly != 0,
                genericOnly != 0);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          const VekSurface* surface2, VekIPGMConnectTool* tool, VekSkillValue skill) {
  return Create(factory, configuration, surface1, 1, surface2, 1, tool, skill, true, false);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPoint* point,
                          const VekSurface* surface, int side, VekIPGMConnectTool* tool, VekSkillValue skill) {
  if (VekReportMissing(factory, point, surface)) return nullptr;
  if (!VekOzmItfProtectedServices::GetHandledObject(tool)) {  // nor may its owner have deleted it
    VekOzmnull();
    return nullptr;
  }
  return VekFinishOperator(new VekConnectPtSurCx2(factory, configuration, const_cast<VekPoint*>(point),
                                                  const_cast<VekSurface*>(surface), side, tool),
                           skill);
}

// The surfaces around the point, with its place on each, are for other kinds than fillets.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPoint* point,
                          const VekSurface* surface, int side, VekIPGMConnectTool* tool, VekListPtrVekSurface&,
                          VekListPtrVekSurParam&, VekSkillValue skill) {
  return CreateConnect(factory, configuration, point, surface, side, tool, skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1a, int orientation1a, int side1a, const VekPCurve* curve1b,
                          int orientation1b, int side1b, unsigned char isCovered1, const VekEdgeCurve* edge2,
                          const VekPCurve* curve2a, int orientation2a, int side2a, const VekPCurve* curve2b,
                          int orientation2b, int side2b, unsigned char isCovered2, VekIPGMConnectTool* tool,
                          VekSkillValue skill) {
  if (VekReportMissing(factory, edge1, edge2)) return nullptr;
  if (!VekOzmItfProtectedServices::GetHandledObject(tool)) {  // nor may its owner have deleted it
    VekOzmnull();
    return nullptr;
  }
  const auto onFace = [](const VekPCurve* curve, int orientation, int side, unsigned char isCovered) {
    return VekConnectEdge::OnFace{const_cast<VekPCurve*>(VekGivenOrNull(curve)), orientation, isCovered ? side : 0};
  };
  const VekConnectEdge first{
      const_cast<VekEdgeCurve*>(edge1),
      {onFace(curve1a, orientation1a, side1a, isCovered1), onFace(curve1b, orientation1b, side1b, isCovered1)}};
  const VekConnectEdge second{
      const_cast<VekEdgeCurve*>(edge2),
      {onFace(curve2a, orientation2a, side2a, isCovered2), onFace(curve2b, orientation2b, side2b, isCovered2)}};
  return VekFinishOperator(new VekConnectCrvCrvCx2(factory, configuration, first, second, tool), skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1a, int orientation1a, int side1a, const VekPCurve* curve1b,
                          int orientation1b, int side1b, const VekEdgeCurve* edge2, const VekPCurve* curve2a,
                          int orientation2a, int side2a, const VekPCurve* curve2b, int orientation2b, int side2b,
                          VekIPGMConnectTool* tool, VekSkillValue skill) {
  return CreateConnect(factory, configuration, edge1, curve1a, orientation1a, side1a, curve1b, orientation1b, side1b, 0,
                       edge2, curve2a, orientation2a, side2a, curve2b, orientation2b, side2b, 0, tool, skill);
}

// The first edge lies on one face; where the ball lies is told by the second one.
VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge1,
                          const VekPCurve* curve1, int, const VekEdgeCurve* edge2, const VekPCurve* curve2a,
                          short orientation2a, short side2a, const VekPCurve* curve2b, short orientation2b,
                          short side2b, unsigned char isCovered2, VekIPGMConnectTool* tool, VekSkillValue skill) {
  return CreateConnect(factory, configuration, edge1, curve1, 0, 0, nullptr, 0, 0, 0, edge2, curve2a, orientation2a,
                       side2a, curve2b, orientation2b, side2b, isCovered2, tool, skill);
}
