#pragma once

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekRawColl.h"

class VekCurve;
class VekGeoFactory;
class VekSoftwareConfiguration;

// Extreme distances in one call, without errors: S_OK, E_INVALIDARG for missing input, E_FAIL when nothing could be
// computed. The lists are emptied first and then hold one value for each place. `kinds` is left alone.
struct PELMORA_EXPORT VekExtremumTools {
  using Reals = VekRawColldouble;

  static int GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                            const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                            Reals& distances, Reals& params1, Reals& params2);
  static int GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                            const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                            Reals& distances, Reals& params1, Reals& params2);
  static int GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                  const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                  Reals& distances, Reals& params1, Reals& params2, VekRawCollint& kinds);
  static int GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                  const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                  Reals& distances, Reals& params1, Reals& params2, VekRawCollint& kinds);
  static int GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                       const VekCrvLimits& limits2, Reals& distances, Reals& params1, Reals& params2,
                                       VekRawCollint& kinds);
};
