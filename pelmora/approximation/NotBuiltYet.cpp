// What the factories of operators answer that do not exist yet: an error with the name of the class that is missing.
// The definitions are weak. As soon as a class comes with its own factory, that one is used; delete the line here then.

#include "VekFactoryTools.h"
#include "pelmora/factories/ApproximationFactories.h"

[[gnu::weak]] VekQuinticInterpolation* VekPrivCreateCrvQuinticInterpolation(VekGeoFactory*, VekSoftwareConfiguration*,
                                                                            const VekMathSetOfPointsND*, const double*,
                                                                            VekMathSetOfPointsND*,
                                                                            VekMathSetOfPointsND*, const int*, int) {
  VekNotBuiltYet("VekQuinticInterpolation");
}
