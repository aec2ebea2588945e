// A curve that is followed point by point may need more of them than there is room for. Its part is no result.

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "FreeForms.h"
#include "RunElsewhere.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekGeoOpeInternError.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/projection/VekProjectionCrvCrv.h"
#include "pelmora/projection/VekProjectionCrvSur.h"

namespace {

// The surfaces and curves that the marches below follow. The base is constructed first, so its
// factory is ready when these members are initialized from it.
struct Model : FreeForms {
  VekSurface *const hill = Hill(0, 0), *const slope = Hill(0, 0.9);
  VekCurve *const wave = Wave(9), *const line = factory->CreateLine(VekMathPoint(0, 50, 0), VekMathPoint(100, 50, 0));
};

// The prefix keeps an ordinary run from taking this test. It holds only under the settings that
// AreRequired hands over.
TEST(WholeMarchesElsewhere, DISABLED_Small) {
  Model m;
  VekGeoFactory* const f = m.factory;
  VekSoftwareConfiguration* const c = m.newest;
  VekConstantFilletTool ball(c, 4);
  // Operators are made one by one in the loop and not run yet, so that an exception can be pinned
  // on Run.
  const std::function<VekOzmOperator*()> makers[] = {
      [&] {
        // The ball lives on the stack, so the interface may not delete it: hence Keep. It is
        // declared outside the loop and outlives the operator that uses it.
        auto* const tool = static_cast<VekIPGMConnectTool*>(
            VekOzmItfProtectedServices::QueryInterface(&ball, IID_VekIPGMConnectTool, VekOzmItfKeep));
        VekConnect* const blend = CreateConnect(f, c, m.hill, 1, m.slope, 1, tool, VekSkillUnrun);
        tool->Release();
        return blend;
      },
      [&] { return VekCreateIntersection(f, c, m.hill, m.slope, VekSkillUnrun); },
      [&] { return VekCreateReflectCurve(f, c, m.hill, VekMathDirection(1, 0.2, 0.1), 1.5, VekSkillUnrun); },
      [&] { return VekCreateProjection(f, c, m.wave, nullptr, m.hill, nullptr, nullptr, VekSkillUnrun); },
      [&] {
        // This operator is constructed directly and takes no run mode. Its starting parameters,
        // one on each curve, have to be set before Run.
        const VekCrvLimits from = m.wave->GetLimits(), onto = m.line->GetLimits();
        auto* const projection = new VekProjectionCrvCrv(f, c, m.wave, from, m.line, onto, nullptr);
        projection->SetInitParams(from.GetLow(), onto.GetLow());
        return projection;
      }};
  for (const auto& make : makers) {
    const std::unique_ptr<VekOzmOperator> op(make());
    SCOPED_TRACE(op->GetOperatorId()->ConvertToChar());
    // Giving back the part that fitted without a word would fail here, as would an exception of
    // another type.
    EXPECT_THROW(op->Run(), VekGeoOpeInternError::ThrowSmartPtr);
  }
}

TEST(WholeMarches, AreRequired) {
  // The settings go to the other run alone, so the tests around this one keep their usual room.
  // Zero means that the disabled test passed there.
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1 VekMathMostPoints=5", "WholeMarchesElsewhere.DISABLED_Small"), 0);
}

}  // namespace
