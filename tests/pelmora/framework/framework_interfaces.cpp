#include <gtest/gtest.h>

#include "VekGeoOpTimer.h"
#include "VekOzmItfMetaClass.h"
#include "VekOzmItfProtectedServices.h"
#include "pelmora/framework/VekGeoOpDummyOp.h"
#include "pelmora/interfaces/VekIPGMGeoOperatorImpl.h"

TEST(FrameworkInterfaces, OperatorsAreFoundByTheMostSpecialInterface) {
  struct Timed : VekGeoOpDummyOp {
    VekGeoOpTimer* GetTimer() override {
      static VekGeoOpTimer timer("Timed");
      return &timer;
    }
  } op;
  auto* itf = static_cast<VekIPGMGeoOperator*>(static_cast<VekOzmVirtualItf*>(
      VekOzmItfProtectedServices::QueryInterface(&op, IID_VekIPGMGeoOperator, VekOzmItfKeep)));
  ASSERT_TRUE(itf);
  EXPECT_EQ(&itf->GetItfMetaClass(), &VekIPGMGeoOperatorImpl::Record());
  EXPECT_EQ(itf->Run(), 139);
  EXPECT_EQ(itf->GetTimer(), op.GetTimer());
  void* same = nullptr;  // the interface of all operators is an ancestor of this one
  EXPECT_EQ(itf->QueryInterface(IID_VekIPGMOperator, &same), S_OK);
  EXPECT_EQ(same, itf);
  EXPECT_EQ(itf->Release() + itf->Release(), 1u);
}
