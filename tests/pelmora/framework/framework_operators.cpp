#include <gtest/gtest.h>

#include <string>

#include "VekExtGeoOperator.h"
#include "VekGeoOpTimer.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekFrFOpeInputError.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoOpDummyOp.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

struct Timed : VekGeoOperator {
  explicit Timed(bool fails = false) : VekGeoOperator(nullptr), fails_(fails) {}
  VekGeoOpTimer* GetTimer() override { return ++asked, &timer; }
  int RunOperator() override {
    if (fails_) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Run", "GetParam");
    return 7;
  }
  static inline int asked = 0;
  static inline VekGeoOpTimer timer{"Timed"};

 private:
  bool fails_;
};

template <class F>
std::string TextOf(F&& raise) {
  try {
    raise();
  } catch (VekError::ThrowSmartPtr& caught) {
    return std::string(caught->IsA()) + " " + caught->GetMsgId() + ": " + caught->GetMessageText().ConvertToChar();
  }
  return "nothing was raised";
}

}  // namespace

TEST(FrameworkRun, IsTimedOnlyWhileTheRegistryIsOn) {
  EXPECT_EQ(Timed().Run(), 7);
  EXPECT_EQ(Timed::asked, 0);
  VekGeoOpDebug::SetAllTimers(true);
  EXPECT_EQ(Timed().Run() + Timed().Run(), 14);
  EXPECT_THROW(Timed(true).Run(), VekGeoOpeInputError::ThrowSmartPtr);
  VekGeoOpDebug::SetAllTimers(false);
  EXPECT_EQ(Timed().Run(), 7);
  EXPECT_EQ(Timed::timer.GetRuns(), 2);
  EXPECT_TRUE(Timed::timer.IsUsed());
}

TEST(FrameworkRun, TakesAnyFunctionForAnOperator) {
  VekSoftwareConfiguration* const configuration = VekCreateSoftwareConfiguration();
  VekGeoOpDummyOp op(configuration);
  VekSoftwareConfigurationRelease(configuration, nullptr);  // the operator keeps its own reference
  EXPECT_EQ(GetOzmLevel(op.GetSoftwareConfiguration(), ""), VekOzmGetBuildLevel());
  EXPECT_TRUE(op.GetExtensible()->IsAGeoOperator());
  EXPECT_EQ(op.Run(), 139);
  static int result = 5;
  op.SetPtr([](void*& output) { return output = &result, 3; });
  EXPECT_EQ(op.Run(), 3);
  EXPECT_EQ(op.GetOutputData(), &result);
  op.SetPtr([] { return result; });
  EXPECT_EQ(op.GetOutputData(), nullptr);
  EXPECT_EQ(op.Run(), 5);
}

TEST(FrameworkErrors, ComposeTheirTextsFromTheirParameters) {
  const struct {
    std::string text, expected;
  } cases[] = {
      {TextOf([] { VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekIntersectionCrvSur", "VekSurface"); }),
       "VekGeoOpeInputError NULLPointer: Can not create a VekIntersectionCrvSur with a NULL VekSurface."},
      {TextOf([] { VekRaiseInput(VekGeoOpeInputError::InvalidObject, "VekPlane", "SetPlane", "cutting"); }),
       "VekGeoOpeInputError InvalidObject: Only VekPlane can be used in SetPlane method to replace a VekPlane in a "
       "cutting operator. A new operator should be created."},
      {TextOf([] { VekRaiseInput(VekGeoOpeInputError::UnavailableMethod, "GetCurve", "VekCombiCurve", "run"); }),
       "VekGeoOpeInputError UnavailableMethod: The method GetCurve can not be called for a VekCombiCurve not run"},
      {TextOf([] { VekRaiseFrF(VekFrFOpeInputError::NULLPointer, "VekGeodesic", "VekSurface"); }),
       "VekFrFOpeInputError NULLPointer: Can not create a VekGeodesic with a NULL VekSurface."},
      {TextOf([] { VekRaiseIntern(VekGeoOpeInternError::ShortLength); }),
       "VekGeoOpeInternError ShortLength: Lenght of a representant in the VekEdgeCurve is too small."},
      {TextOf([] { VekRaiseIntern(0x20009, "The fillet turns back."); }),  // beyond the table
       "VekGeoOpeInternError : VekGeoOpeInternError 0x20009: The fillet turns back."},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(text, expected);
}

TEST(FrameworkErrors, NameTheSourceThatRaisedThem) {
  const int line = __LINE__ + 2;
  try {
    VekRaiseIntern(VekGeoOpeInternError::MarchingStop, "128");
  } catch (VekInternalError::ThrowSmartPtr& caught) {
    EXPECT_TRUE(std::string(caught->GetSourceFile()).ends_with("framework_operators.cpp"));
    EXPECT_EQ(caught->GetSourceLine(), line);
  }
}
