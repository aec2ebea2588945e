/*
 * Stores the groups and bounds that callers attach to a solve, and turns the attribute lists of a
 * solve into the settings of its marches. Read starts from defaults that follow from the tolerance
 * and the domain, then goes through the lists in order: a later list replaces numbers of an
 * earlier one, while switches stay on once any list sets them. The step limits are settled last,
 * because they are measured with Length, which needs the final groups, distortions and wide
 * bounds.
 */
#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrMultipleDomain.h"
#include "VekMathAttrRepartition.h"
#include "VekMathIntervalND.h"
#include "VekMathMarch.h"
#include "VekTolerance.h"

VekMathAttrDecomposition::VekMathAttrDecomposition(int nbGroups, const int* sizes)
    : VekMathAttribute("VekMathDecomposition") {
  if (sizes && nbGroups > 0) sizes_.assign(sizes, sizes + nbGroups);
}

VekMathAttrMultipleDomain::VekMathAttrMultipleDomain(int nbGroups, const int* sizes, int nbSupports,
                                                     const VekMathIntervalND* wide, const int* flags)
    : VekMathAttribute("VekMathMultipleDomain") {
  if (sizes && nbGroups > 0) sizes_.assign(sizes, sizes + nbGroups);
  // Clamped before the flags are copied, since it says how many are read from the caller's array.
  // Without an array each support gets 1.
  nbSupports_ = std::clamp(nbSupports, 0, GetNumberOfGroups());
  flags_.assign(static_cast<size_t>(nbSupports_), 1);
  if (flags) flags_.assign(flags, flags + nbSupports_);
  for (int k = 0; wide && k < wide->GetDimension(); ++k) {
    bounds_.push_back(wide->GetMin(k));
    bounds_.push_back(wide->GetMax(k));
  }
}

VekMathAttrMultipleDomain::VekMathAttrMultipleDomain(int nbGroups, const int* sizes, int nbSupports,
                                                     const VekMathIntervalND& wide, const int* flags)
    : VekMathAttrMultipleDomain(nbGroups, sizes, nbSupports, &wide, flags) {}

void VekMathMarchSettings::Read(int n, const VekMathIntervalND& domain, const VekTolerance& tolerance,
                                const VekMathAttrList* const* lists, int nbLists) {
  *this = VekMathMarchSettings();
  const double r = tolerance.Resolution();
  sag = 30 * r;
  minStep = 1e-3 * r;
  maxStep = 0.1 * domain.Width();
  groupEnd[0] = n;
  for (int i = 0; i < nbLists; ++i) {
    const VekMathAttrList* list = lists[i];
    if (!list) continue;
    if (const auto* steps = list->GetAttribute<VekMathAttrRepartition>()) {
      if (steps->GetSag() > 0) sag = steps->GetSag();
      if (steps->GetMinStep() > 0) minStep = steps->GetMinStep();
      if (steps->GetMaxStep() > 0) maxStep = steps->GetMaxStep();
    }
    if (const auto* groups = list->GetAttribute<VekMathAttrDecomposition>()) {
      int end = 0, count = 0;
      // Sizes become running ends, and empty groups are dropped. For n = 5 and sizes 2, 0, 2 the
      // ends are 2 and 4; the unknown left over forms a third group that ends at 5.
      for (int g = 0; g < groups->GetNumberOfGroups() && count < kVekRoom && end < n; ++g)
        if (groups->GetSize(g) > 0) groupEnd[count++] = end = std::min(n, end + groups->GetSize(g));
      if (end < n && count < kVekRoom) groupEnd[count++] = n;
      nbGroups = count;
      groupEnd[count - 1] = n;
    }
    if (const auto* lengths = list->GetAttribute<VekMathAttrDoubleArray>("VekMathParamDistortion")) {
      hasDistortion = true;
      // Zero, negative, infinite and NaN values are passed over, so the distortion keeps its
      // earlier value, 1 by default. FindUnit takes its logarithm and relies on that.
      for (int k = 0; k < n && k < lengths->GetSize(); ++k)
        if (lengths->GetValues()[k] > 0 && lengths->GetValues()[k] <= DBL_MAX) distortion[k] = lengths->GetValues()[k];
    }
    if (const auto* domains = list->GetAttribute<VekMathAttrMultipleDomain>();
        domains && domains->GetDimension() == n) {
      multipleDomain = true;
      // Supports that are the only group run to the wide border.
      nbSupports = domains->GetNumberOfGroups() > 1 ? std::min(domains->GetNumberOfSupports(), kVekRoom) : 0;
      int end = 0;
      for (int g = 0; g < nbSupports; ++g) {
        // Unlike the groups above, an empty support keeps its place, so that g still fits its
        // MustLeave flag.
        supportEnd[g] = end = std::min(n, end + std::max(domains->GetSize(g), 0));
        mustLeave[g] = domains->MustLeave(g);
      }
      for (int k = 0; k < n; ++k) {
        // The wide domain holds the base domain.
        wide[0][k] = std::min(domains->GetMin(k), domain.GetMin(k));
        wide[1][k] = std::max(domains->GetMax(k), domain.GetMax(k));
      }
    }
    singularity = singularity || list->IsOn("VekMathSingularity");
    oneWay = oneWay || list->IsOn("VekMathNotInverse");
    withVectors = withVectors || list->IsOn("WithVectors");
    keepGoodHalf = keepGoodHalf || list->IsOn("VekMathAcceptNonCompleteSetStrong");
    // Comes after keepGoodHalf, which implies it.
    keepIncomplete = keepIncomplete || keepGoodHalf || list->IsOn("VekMathAcceptNonCompleteSet");
    allDirections = allDirections || list->IsOn("VekMathTryAllDirections");
    singularTangent = singularTangent || list->IsOn("VekMathTrySingularTangent");
  }
  if (!multipleDomain)
    for (int k = 0; k < n; ++k) {
      wide[0][k] = domain.GetMin(k);
      wide[1][k] = domain.GetMax(k);
    }
  // Written as a negation so that NaN is replaced as well.
  if (!(maxStep > 0)) maxStep = tolerance.Scale();
  double all[kVekRoom] = {};
  for (int k = 0; k < n; ++k) all[k] = wide[1][k] - wide[0][k];
  // Along endless limits, steps no longer than the model would never arrive.
  constexpr double kLeastSteps = 1000;
  // With a model size of 1000 and limits 1e7 apart, a maxStep of 1e6 is cut to 1e4; with limits
  // 500 apart the cap is the model size. minStep follows, as it must stay at a tenth of the final
  // maxStep or below.
  maxStep = std::min(maxStep, std::max(tolerance.ModelSize(), Length(all) / kLeastSteps));
  minStep = std::min(minStep, 0.1 * maxStep);
}

double VekMathMarchSettings::Length(const double* d) const {
  double largest = 0;
  for (int g = 0, k = 0; g < nbGroups; ++g) {
    double square = 0;
    // k runs on from group to group, so the ends must ascend. With distortions of 1, groups (3, 4)
    // and (1, 0) give squares 25 and 1, and the answer is 5.
    for (; k < groupEnd[g]; ++k) square += d[k] * distortion[k] * d[k] * distortion[k];
    largest = std::max(largest, square);
  }
  return std::sqrt(largest);
}
