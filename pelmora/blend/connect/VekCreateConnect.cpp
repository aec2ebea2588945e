#include "VekConnectPtSurCx2.h"
#include "VekConnectSurSurCx2.h"
#include "VekFactoryTools.h"
#include "VekIPGMConnectTool.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "pelmora/factories/BlendFactories.h"

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          int side1, const VekSurface* surface2, int side2, VekIPGMConnectTool* tool,
                          VekSkillValue skill, unsigned char) {
  if (VekReportMissing(factory, surface1, surface2)) return nullptr;
  if (!tool) {
    VekOzmnull();
    return nullptr;
  }
  return VekFinishOperator(new VekConnectSurSurCx2(factory, configuration, const_cast<VekSurface*>(surface1), side1,
                                                   const_cast<VekSurface*>(surface2), side2, tool),
                           skill);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface1,
                          const VekSurface* surface2, VekIPGMConnectTool* tool, VekSkillValue skill) {
  return CreateConnect(factory, configuration, surface1, 1, surface2, 1, tool, skill, 1);
}

VekConnect* CreateConnect(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekPoint* point,
                          const VekSurface* surface, int side, VekIPGMConnectTool* tool, VekSkillValue skill) {
  if (VekReportMissing(factory, point, surface)) return nullptr;
  if (!tool) {
    VekOzmnull();
    return nullptr;
  }
  return VekFinishOperator(new VekConnectPtSurCx2(factory, configuration, const_cast<VekPoint*>(point),
                                                  const_cast<VekSurface*>(surface), side, tool),
                           skill);
}
