// What the makers of this family answer for operators that do not exist yet: an error with the name of the class.
// The definitions are weak: delete the line of a class when its own maker comes.

#include "VekFactoryTools.h"
#include "pelmora/factories/RecognitionFactories.h"

// Each overload ends in the same call before it reads an argument, so null pointers and empty
// lists make no difference here. The linker prefers an ordinary definition with the same mangled
// signature to a weak one, and it does so overload by overload: replacing one leaves the others
// answering with the error.
[[gnu::weak]] VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*, VekListPtrVekPCurve&,
                                                            VekListPtrVekPCurve&, VekListPtrVekEdgeCurve&,
                                                            VekListPtrVekCrvLimits&, const VekSurLimits*, double,
                                                            double) {
  // There is no return value after this call, so it must not come back: running off the end of a
  // function that returns a pointer is undefined behaviour.
  VekNotBuiltYet("VekSurfaceRecognizer");
}
// Here each list of curves is followed by its own list of limits. A maker replaces this overload
// only if its parameter types match exactly, in this order; otherwise it is one more overload and
// calls still land here.
[[gnu::weak]] VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*, VekListPtrVekPCurve&,
                                                            VekListPtrVekCrvLimits&, VekListPtrVekPCurve&,
                                                            VekListPtrVekCrvLimits&, VekListPtrVekEdgeCurve&,
                                                            VekListPtrVekCrvLimits&, const VekSurLimits*, double,
                                                            double) {
  VekNotBuiltYet("VekSurfaceRecognizer");
}
// Differs from the first overload only by the VekRawCollint after the first list, which is enough
// for a symbol of its own.
[[gnu::weak]] VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*, VekListPtrVekPCurve&, VekRawCollint&,
                                                            VekListPtrVekPCurve&, VekListPtrVekEdgeCurve&,
                                                            VekListPtrVekCrvLimits&, const VekSurLimits*, double,
                                                            double) {
  VekNotBuiltYet("VekSurfaceRecognizer");
}
// Takes plain pointers where the other surface overloads take references to lists, so callers with
// arrays resolve to this one.
[[gnu::weak]] VekSurfaceRecognizer* CreateSurfaceRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekSurface*, int, const VekPCurve* const*,
                                                            const VekCrvLimits*, const VekSurLimits*, double, double) {
  VekNotBuiltYet("VekSurfaceRecognizer");
}
[[gnu::weak]] VekProfileRecognizer* CreateProfileRecognizer(VekGeoFactory*, VekSoftwareConfiguration*,
                                                            const VekMathSetOfPointsND*) {
  // The name is passed as text, so the compiler won't notice if it and the return type drift
  // apart.
  VekNotBuiltYet("VekProfileRecognizer");
}
