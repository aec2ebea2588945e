// Long approximations and offsets stop when they are told to, and leave nothing behind.

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "RandomSurfaces.h"
#include "TestModel.h"
#include "VekCurve.h"
#include "VekOzmInputError.h"
#include "VekSurface.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/extension/VekMaxOffset.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/ExtensionFactories.h"

// Four operators are run with an interrupt callback that answers 1, which must make Run throw and
// leave the factory's object count as it was. The same objects then run to their end without the
// callback. A second loop runs offset operators whose results are never fetched, and the count
// must fall back once they are destroyed.
TEST(ExtensionInterrupts, EndLongSearches) {
  const TestModel m;
  RandomSurfaces random(m.factory, 3);
  const VekSurface* surface = random.Make("long NURBS");
  const VekSurLimits limits = surface->GetLimits();
  const VekCurve* curve = RandomCurves(m.factory, 3).Make("long NURBS");
  VekOffsetOperator* offset = VekCreateOffsetOperator(m.factory, m.newest, surface, 0.1, &limits);
  offset->SetApproximation(1e-3, 0);
  const std::unique_ptr<VekOzmOperator> ops[] = {
      std::unique_ptr<VekOzmOperator>(
          VekCreateFrFApproxCurve(m.factory, m.newest, curve, curve->GetLimits(), 1e-6, 1, VekSkillUnrun)),
      std::unique_ptr<VekOzmOperator>(
          VekCreateFrFApproxSurface(m.factory, m.newest, surface, limits, 1e-3, VekSkillUnrun)),
      std::unique_ptr<VekOzmOperator>(offset),
      std::make_unique<VekMaxOffset>(m.factory, m.newest, surface, limits),
  };
  for (const auto& op : ops) {
    SCOPED_TRACE(op->GetOperatorId()->ConvertToChar());
    // Counted afresh for each operator, since the completed run that ends the previous pass may
    // leave results alive while ops still owns their operator.
    const int before = m.factory->GetNumberOfObjects();
    op->EnableInterrupt([](int, int) -> unsigned char { return 1; });
    EXPECT_THROW(op->Run(), VekOzmInputError::ThrowSmartPtr);
    EXPECT_EQ(m.factory->GetNumberOfObjects(), before);
    // The same object is used again, so a stopped run must not leave state that blocks the next.
    op->EnableInterrupt(nullptr);
    op->Run();
  }
  // Results that nobody took go with their operator.
  const int before = m.factory->GetNumberOfObjects();
  for (const bool approximates : {false, true}) {
    // The operator dies at the end of its pass, before the count after the loop is read.
    const std::unique_ptr<VekOffsetOperator> op(VekCreateOffsetOperator(m.factory, m.newest, surface, 0.1, &limits));
    if (approximates) op->SetApproximation(1e-1, 0);
    EXPECT_EQ(op->Run(), 1);
  }
  EXPECT_EQ(m.factory->GetNumberOfObjects(), before);
}
