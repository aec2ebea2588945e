// What the factories of this family answer for operators that do not exist yet: an error with the name of the class
// that is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line
// then.

#include "VekFactoryTools.h"
#include "pelmora/factories/BlendFactories.h"

[[gnu::weak]] VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface*, const VekSurface*,
                                        const VekSurface*, VekIPGMConnectTool*, int, int, VekSkillValue) {
  VekNotBuiltYet("VekConnectDraftBothSides");
}
[[gnu::weak]] VekConnect* CreateConnect(VekGeoFactory*, VekSoftwareConfiguration*, const VekEdgeCurve*,
                                        const VekPCurve*, short, short, const VekPCurve*, short, short, unsigned char,
                                        const VekEdgeCurve*, const VekPCurve*, short, short, const VekPCurve*, short,
                                        short, unsigned char, const VekSurface*, VekIPGMConnectTool*, VekSkillValue) {
  VekNotBuiltYet("VekConnectDraftBothSidesNtrlNtrl");
}
