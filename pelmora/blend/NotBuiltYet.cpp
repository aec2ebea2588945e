// What the factories of this family answer for operators that do not exist yet: an error with the name of the class
// that is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line
// then.

#include "VekFactoryTools.h"
#include "pelmora/factories/BlendFactories.h"

[[gnu::weak]] VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                        const VekSurface*, int, const VekSurface*, int, VekIPGMConnectTool*,
                                        VekSkillValue) {
  VekNotBuiltYet("VekConnectTriTangentCx2");
}
[[gnu::weak]] VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                        const VekSurface*, int, const VekSurface*, int, VekSkillValue) {
  VekNotBuiltYet("VekConnectTriTangentCx2");
}
[[gnu::weak]] VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                        const VekSurface*, int, const VekCurve*, VekIPGMConnectTool*, VekSkillValue) {
  VekNotBuiltYet("VekConnectCrvSurSurCx2");
}
[[gnu::weak]] VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, int,
                                        const VekCurve*, const VekCurve*, VekIPGMConnectTool*, VekSkillValue) {
  VekNotBuiltYet("VekConnectCrvCrvSurCx2");
}
[[gnu::weak]] VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, const VekCurve*,
                                        const VekCurve*, VekIPGMConnectTool*, VekSkillValue) {
  VekNotBuiltYet("VekConnectCrvCrvSurCx2");
}
