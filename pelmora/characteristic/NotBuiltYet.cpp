// What the factories of this family answer for operators that do not exist yet: an error with the name of the class
// that is missing. The definitions are weak: when a class comes with its own factory, that one is used. Delete its line
// then.

#include "VekFactoryTools.h"
#include "pelmora/factories/CharacteristicFactories.h"

[[gnu::weak]] VekReflectCurve* CreateReflectCurve(VekGeoFactory*, const VekSurface*, const VekMathDirection&, double,
                                                  VekSkillValue) {
  VekNotBuiltYet("VekReflectCurveCx2");
}
[[gnu::weak]] VekReflectCurve* VekCreateSweepCharacteristicCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                 const VekSurface*, const VekMathVector&,
                                                                 const VekMathVector&, VekSkillValue) {
  VekNotBuiltYet("VekSweepCharacteristicCurve");
}
[[gnu::weak]] VekReflectCurve* VekCreateSweepCharacteristicCurve(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                 const VekSurface*, const VekMathVector&,
                                                                 const VekMathVector&, const VekMathSetOfPointsND&,
                                                                 VekSkillValue) {
  VekNotBuiltYet("VekSweepCharacteristicCurve");
}
[[gnu::weak]] VekExtractNormalAlongDir* VekCreateNormalAlongDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                const VekPCurve*, const VekMathDirection&,
                                                                const VekCrvParam&, const VekCrvParam&, VekSkillValue) {
  VekNotBuiltYet("VekExtractNormalAlongDirCx2");
}
[[gnu::weak]] VekExtractNormalAlongDir* CreateNormalAlongDir(VekGeoFactory*, const VekPCurve*, const VekMathDirection&,
                                                             const VekCrvParam&, const VekCrvParam&, VekSkillValue) {
  VekNotBuiltYet("VekExtractNormalAlongDirCx2");
}
[[gnu::weak]] VekExtractNormalAcrossRevolDir* VekCreateNormalAcrossRevolDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekPCurve*, const VekMathPoint&,
                                                                            const VekMathDirection&, const VekCrvParam&,
                                                                            const VekCrvParam&, VekSkillValue) {
  VekNotBuiltYet("VekExtractNormalAcrossRevolDirCx2");
}
[[gnu::weak]] VekExtractNormalAcrossRevolDir* CreateNormalAcrossRevolDir(VekGeoFactory*, const VekPCurve*,
                                                                         const VekMathPoint&, const VekMathDirection&,
                                                                         const VekCrvParam&, const VekCrvParam&,
                                                                         VekSkillValue) {
  VekNotBuiltYet("VekExtractNormalAcrossRevolDirCx2");
}
[[gnu::weak]] VekExtractTangentAlongDir* VekCreateTangentAlongDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                  const VekCurve*, const VekMathDirection&,
                                                                  const VekPointOnCurve*, const VekPointOnCurve*,
                                                                  VekSkillValue) {
  VekNotBuiltYet("VekExtractTangentAlongDirCx2");
}
[[gnu::weak]] VekExtractTangentAlongDir* CreateTangentAlongDir(VekGeoFactory*, const VekCurve*, const VekMathDirection&,
                                                               const VekPointOnCurve*, const VekPointOnCurve*,
                                                               VekSkillValue) {
  VekNotBuiltYet("VekExtractTangentAlongDirCx2");
}
[[gnu::weak]] VekExtractTangentAcrossRevolDir* VekCreateTangentAcrossRevolDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                              const VekCurve*, const VekMathPoint&,
                                                                              const VekMathDirection&,
                                                                              const VekPointOnCurve*,
                                                                              const VekPointOnCurve*, VekSkillValue) {
  VekNotBuiltYet("VekExtractTangentAcrossRevolDirCx2");
}
[[gnu::weak]] VekExtractTangentAcrossRevolDir* CreateTangentAcrossRevolDir(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                           const VekCurve*, const VekMathPoint&,
                                                                           const VekMathDirection&,
                                                                           const VekPointOnCurve*,
                                                                           const VekPointOnCurve*, VekSkillValue) {
  VekNotBuiltYet("VekExtractTangentAcrossRevolDirCx2");
}
