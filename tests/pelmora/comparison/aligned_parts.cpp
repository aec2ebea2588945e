// Which shapes of an ordinary part are the same geometry: few of them, among many that touch or are parallel.
#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "AlignedModels.h"
#include "VekCurve.h"
#include "VekMathConstants.h"
#include "VekSurface.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/factories/ComparisonFactories.h"

namespace {

// Asks two questions about pairs of shapes from one part: over what length two curves run
// together, and whether two surfaces are one and the same. Each test hands Compare a lambda that
// runs one operator on a pair and returns plain numbers, and expects an empty list of faults. On
// the way the lambda notes the pairs with a positive answer in a map, under the names that
// FindName gives their pointers. That map is then held against a short list of expected pairs, so
// a match too many fails as well as one too few.
const std::vector<std::string> kNoFaults;

template <class T>
std::string FindName(const std::vector<AlignedPart::Named<T>>& list, T shape) {
  // Compares addresses, not geometry, so shapes that coincide keep their own names. A pointer that
  // isn't in the list gives an empty name.
  for (const auto& [name, is] : list)
    if (is == shape) return name;
  return "";
}

}  // namespace

TEST(ComparisonsInAlignedParts, CurvesShareWhatLiesOnEachOther) {
  const AlignedModels models;
  std::map<std::string, double> shared;
  const auto ask = [&](const AlignedPart& part, VekCurve* a, VekCurve* b) {
    constexpr int kParts = 256;
    const std::unique_ptr<VekTryConfusionCrvCrv> op(VekCreateTryConfusionCrvCrv(
        models.factory, models.newest, a, a->GetLimits(), b, b->GetLimits(), models.factory->GetResolution()));
    op->Run();
    double length = 0;
    while (op->NextConfusion()) {
      VekCrvLimits limits;
      op->GetConfusionLimits(a, limits);
      VekMathPoint before = a->EvalPoint(limits.GetLow());
      for (int i = 1; i <= kParts; ++i) {
        VekCrvParam at;
        // Dividing by a double keeps the fraction from being cut to 0 for i below 256. Chords fall
        // short of an arc: on a full circle of length 20 pi, 256 of them lose about 0.0016, well
        // within the 0.01 allowed below.
        at.SetParam(i / double{kParts}, limits);
        const VekMathPoint next = a->EvalPoint(at);
        length += next.DistanceTo(before), before = next;
      }
    }
    if (length > 0) shared[FindName(part.curves, a) + ", " + FindName(part.curves, b)] = length;
    return std::vector{length};
  };
  EXPECT_EQ(models.Compare(&AlignedPart::curves, &AlignedPart::curves, 0.01, ask), kNoFaults);
  const std::map<std::string, double> expected = {{"axis, endless axis", 30},
                                                  {"seam of the boss, line along that seam", 15},
                                                  {"edge of the boss, the same backwards", 20 * VekPI},
                                                  {"edge of the boss, quarter of it", 5 * VekPI},
                                                  {"the same backwards, quarter of it", 5 * VekPI},
                                                  {"meridian of the dome, border of the ball", 10 * VekPI},
                                                  {"meridian of the dome, middle line of the ball", 10 * VekPI}};
  EXPECT_EQ(shared.size(), 2 * expected.size());  // either way
  // operator[] adds a missing pair with length 0, so the size has to be checked before this loop.
  for (const auto& [pair, length] : expected) EXPECT_NEAR(shared[pair], length, 0.01) << pair;
}

TEST(ComparisonsInAlignedParts, SurfacesAreOneOnlyIfTheyAreTheSame) {
  const AlignedModels models;
  std::map<std::string, double> same;
  const auto ask = [&](const AlignedPart& part, VekSurface* a, VekSurface* b) {
    const std::unique_ptr<VekIdenticalSurSur> op(
        VekCreateIdentical(models.factory, models.newest, a, b, VekSkillRunNow));
    if (op->IsIdentical()) same[FindName(part.surfaces, a) + ", " + FindName(part.surfaces, b)] = op->GetOrientation();
    return std::vector<double>{double(op->IsIdentical()), double(op->GetOrientation())};
  };
  EXPECT_EQ(models.Compare(&AlignedPart::surfaces, &AlignedPart::surfaces, 0, ask), kNoFaults);
  const std::map<std::string, double> expected = {
      {"back of the rib, cross bore", 1}, {"boss, boss, upside down", 1}, {"dome, ball", 1}};
  EXPECT_EQ(same.size(), 2 * expected.size());
  for (const auto& [pair, orientation] : expected) EXPECT_EQ(same[pair], orientation) << pair;
}
