/*
 * Offers one-call searches for the smallest, largest and local extreme distances, from a point to
 * a curve or multi-form and between two curves. The functions are static and the struct has no
 * data, so a call passes everything in and gets its results in the caller's lists. The lists run
 * in parallel: entry i of the distances belongs to entry i of the parameters and, where they are
 * filled, of the kinds. The return code tells whether the lists may be used.
 */
#pragma once

#include "VekBasicTypes.h"
#include "VekCrvLimits.h"
#include "VekRawColl.h"

// Only pointers and references to these classes appear below, so declarations are enough here. A
// caller that builds a point must include the header of VekMathPoint itself.
class VekCurve;
class VekFrFNurbsMultiForm;
class VekGeoFactory;
class VekMathPoint;
class VekSoftwareConfiguration;

// Extreme distances by a single call. These functions raise no errors, but return S_OK, E_INVALIDARG for a null input,
// or E_FAIL when nothing could be computed. The lists are emptied first, and get one value for each place.
struct PELMORA_EXPORT VekExtremumTools {
  using Reals = VekRawColldouble;

  // --- From a point to a curve, or to the first form of a multi-form. `params` are global values, `kinds` those of
  // VekDistanceMinMaxPtCrv::Nature.
  static int GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekCurve* curve, const VekCrvLimits& limits, Reals& distances, Reals& params);
  // Takes no limits, unlike the form for a curve. The overloads differ in their number of
  // arguments (6 here, 7 for a curve, 9 for two curves), so even a literal nullptr picks one
  // without ambiguity.
  static int GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekFrFNurbsMultiForm* multiForm, Reals& distances, Reals& params);
  // The limits often decide this result: on a straight line the distance has no largest value
  // inside, so the farthest place is an end. From the point 0 to a line running from -1 to 3
  // through it, the largest distance is 3, at the end 3.
  static int GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekCurve* curve, const VekCrvLimits& limits, Reals& distances, Reals& params);
  static int GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathPoint& point,
                            VekFrFNurbsMultiForm* multiForm, Reals& distances, Reals& params);
  // Equal distances at different places are separate entries. From the origin to y = x^2 - 1, the
  // squared distance x^4 - x^2 + 1 has two minima, at x = -0.707 and x = 0.707, both at a distance
  // of 0.866.
  static int GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                  Reals& distances, Reals& params, VekRawCollint& kinds);
  static int GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                  Reals& params, VekRawCollint& kinds);
  // A local maximum can be smaller than distances elsewhere on the curve: for the same parabola it
  // is 1, at x = 0, though the distance grows without bound further out.
  static int GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                  Reals& distances, Reals& params, VekRawCollint& kinds);
  static int GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                  Reals& params, VekRawCollint& kinds);
  // Read `kinds` along with the distances here, since the values alone do not tell a minimum from
  // a maximum.
  static int GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekMathPoint& point, VekCurve* curve, const VekCrvLimits& limits,
                                       Reals& distances, Reals& params, VekRawCollint& kinds);
  static int GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekMathPoint& point, VekFrFNurbsMultiForm* multiForm, Reals& distances,
                                       Reals& params, VekRawCollint& kinds);

  // --- Between two curves. `kinds` is not used.
  static int GetMinDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                            const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                            Reals& distances, Reals& params1, Reals& params2);
  // Each solution is a pair of places: `params1` holds the one on `curve1`, `params2` the one on
  // `curve2`, and the same index must be used in both.
  static int GetMaxDistance(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                            const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                            Reals& distances, Reals& params1, Reals& params2);
  static int GetLocalMinDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                  const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                  Reals& distances, Reals& params1, Reals& params2, VekRawCollint& kinds);
  static int GetLocalMaxDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve1,
                                  const VekCrvLimits& limits1, VekCurve* curve2, const VekCrvLimits& limits2,
                                  Reals& distances, Reals& params1, Reals& params2, VekRawCollint& kinds);
  // With `kinds` unused, the lists do not say which entries are minima. A caller who needs to know
  // should use the two separate functions above.
  static int GetLocalExtremumDistances(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       VekCurve* curve1, const VekCrvLimits& limits1, VekCurve* curve2,
                                       const VekCrvLimits& limits2, Reals& distances, Reals& params1, Reals& params2,
                                       VekRawCollint& kinds);
};
