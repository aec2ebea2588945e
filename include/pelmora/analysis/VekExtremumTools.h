#pragma once

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekRawColl.h"

class VekCurve;
class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekMathPoint;
class VekSoftwareConfiguration;

// Finds extreme distances in one call. Nothing is raised: calls return S_OK, E_INVALIDARG for missing input, or E_FAIL
// when nothing could be computed. The lists are emptied first and then hold one value for each place.
struct PELMORA_EXPORT VekExtremumTools {
  using Reals = VekRawColldouble;

  // --- From a point to a curve, or to the first form of a multi-form. `params` are global values, `kinds` those of
  // VekDistanceMinMaxPtCrv::Nature.
  static int GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekCurve* curve, const VekCrvLimits& limits, Reals& distances, Reals& params);
  static int GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekFrFNurbsMultiForm* multiForm, Reals& distances, Reals& params);
  static int GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekCurve* curve, const VekCrvLimits& limits, Reals& distances, Reals& params);
  static int GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekFrFNurbsMultiForm* multiForm, Reals& distances, Reals& params);
  static int GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                  Reals& distances, Reals& params, VekRawCollint& kinds);
  static int GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                  Reals& params, VekRawCollint& kinds);
  static int GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                  Reals& distances, Reals& params, VekRawCollint& kinds);
  static int GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                  Reals& params, VekRawCollint& kinds);
  static int GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                       Reals& distances, Reals& params, VekRawCollint& kinds);
  static int GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                       Reals& params, VekRawCollint& kinds);

  // --- Between two curves. `kinds` is left alone.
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
