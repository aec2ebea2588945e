// Laws that say how a blend varies along its spine.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "ReplayChecks.h"
#include "TestModel.h"
#include "VekError.h"
#include "VekSplineLaw.h"
#include "pelmora/blend/VekSplineLawOp.h"

namespace {

using Numbers = std::vector<double>;

// Between two points the law stays between their values.
void ExpectNoSwing(const VekLaw& law, const Numbers& params, const Numbers& values) {
  for (size_t i = 0; i + 1 < params.size(); ++i)
    for (double part = 0; part <= 1; part += 1. / 64) {
      const double t = params[i] + part * (params[i + 1] - params[i]), value = law.Eval(t);
      EXPECT_GE(value, std::min(values[i], values[i + 1]) - 1e-9) << t;
      EXPECT_LE(value, std::max(values[i], values[i + 1]) + 1e-9) << t;
    }
}

VekSplineLawOp MakeOp(const TestModel& model, const Numbers& params, const Numbers& values, int isClosed, int mode) {
  return VekSplineLawOp(model.factory, model.newest, static_cast<int>(params.size()), params.data(), values.data(),
                        isClosed, mode);
}

}  // namespace

TEST(SplineLaws, RadiusLawsFollowTheirPointsWithoutSwinging) {
  TestModel model;
  const struct {
    Numbers params, values;
    int isClosed, middles;  // points that the mode for smooth fillets adds
    std::vector<int> flat;  // points without slope
  } cases[] = {
      {{0, 0.1, 0.3, 0.5, 0.8, 1}, {1, 3, 2, 2, 2, 5}, 0, 2, {1, 2, 3, 4}},
      {{0, 0.5, 1}, {4, 4, 4}, 0, 0, {0, 1, 2}},
      {{0, 1}, {1, 2}, 0, 0, {}},
      {{0, 0.2, 0.6, 1}, {1, 2, 4, 4.5}, 0, 0, {}},
      {{0, 0.4, 0.7, 1}, {1, 3, 2, 1}, 1, 0, {0, 1, 3}},
  };
  for (const auto& c : cases)
    for (const int continuity : {0, 1}) {
      SCOPED_TRACE(testing::Message() << "from " << c.values[0] << " to " << c.values[1] << ", " << continuity);
      VekSplineLawOp op = MakeOp(model, c.params, c.values, c.isClosed, 1);
      op.SetContinuityMode(continuity);
      ASSERT_EQ(op.Run(), 1);
      const VekSplineLaw& law = *op.GetSplineLaw();
      EXPECT_EQ(law.GetNumberOfConstraints(), static_cast<int>(c.params.size()) + (continuity ? c.middles : 0));
      EXPECT_EQ(law.IsPeriodic(), c.isClosed);
      ExpectNoSwing(law, c.params, c.values);
      for (size_t i = 0; i < c.params.size(); ++i) {
        const bool isFlat = std::count(c.flat.begin(), c.flat.end(), static_cast<int>(i)) > 0;
        EXPECT_NEAR(law.Eval(c.params[i]), c.values[i], 1e-12);
        EXPECT_EQ(std::fabs(law.EvalFirstDeriv(c.params[i])) < 1e-12, isFlat) << i;
      }
    }
}

TEST(SplineLaws, ImposedDerivativesHold) {
  TestModel model;
  VekSplineLawOp op = MakeOp(model, {0, 1, 3}, {1, 5, 2}, 0, 0);
  op.SetTangent(0, 7, 1);
  op.SetSecondDerivative(1, -3, 1);
  op.SetPoint(4, 6, 8);
  op.SetPoint(3, 4, 0);
  op.InsertData(1, 0.5, 2, 1.5, 1, 0, 0);
  ASSERT_EQ(op.Run(), 1);
  const VekSplineLaw* law = op.GetSplineLaw();
  EXPECT_EQ(law->GetNumberOfConstraints(), 6);
  EXPECT_DOUBLE_EQ(law->EvalFirstDeriv(0), 7);
  EXPECT_DOUBLE_EQ(law->EvalFirstDeriv(0.5), 1.5);
  EXPECT_DOUBLE_EQ(law->EvalSecondDeriv(1), -3);
  EXPECT_DOUBLE_EQ(law->Eval(6), 8);

  op.SetPoint(2, 0.2, 4);  // no longer in order
  EXPECT_EQ(op.Run(), 0);
  EXPECT_EQ(op.GetSplineLaw(), nullptr);
  EXPECT_EQ(model.factory->GetNumberOfObjects(VekLaw::kType), 0);
  EXPECT_THROW(op.SetPoint(-1, 0, 0), VekError::ThrowSmartPtr);
}

TEST(SplineLaws, AreReplayed) {
  TestModel model;
  CheckReplay("VekSplineLawOp", [&](bool isFirst) {
    VekSplineLawOp op = MakeOp(model, {0, 0.1, 0.3, 0.5, 0.8, 1}, {1, 3, 2, 2, 2, isFirst ? 5. : 6.}, 0, 1);
    op.SetContinuityMode(1);
    op.Run();
  });
}
