/*
 * Checks interface objects that stand for an operator, and error objects that look up their text.
 * Counted raises a counter of the test when it is destroyed, so deletion can be seen after the
 * object is gone. An interface made with VekOzmItfDelete takes the operator along with the last
 * reference, while one made with VekOzmItfKeep leaves it to its owner.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "VekGeoOpInError.h"
#include "VekGeoOpIntError.h"
#include "VekIOzmOperatorImpl.h"
#include "VekIPGMOperatorImpl.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmnull.h"
#include "VekUnicodeString.h"

namespace {
struct Counted : VekOzmOperator {
  explicit Counted(int& deleted) : VekOzmOperator(nullptr), deleted_(deleted) {}
  ~Counted() override { ++deleted_; }
  int RunOperator() override { return 7; }
  int& deleted_;
};

// The cast from void* is unchecked, so Interface has to be the type that iid stands for. The
// caller releases the pointer it gets.
template <class Interface>
Interface* Ask(VekOzmVirtualItf* itf, const GUID& iid) {
  void* out = nullptr;
  EXPECT_EQ(itf->QueryInterface(iid, &out), S_OK);
  return static_cast<Interface*>(out);
}
}  // namespace

TEST(OperatorInterfaces, FindEachOtherAndDeleteTheOperatorOnceWithTheLast) {
  std::vector<int> order{0, 1, 2, 3};
  // Starting from sorted order, next_permutation goes through all 24 orders of releasing. The four
  // pointers are two objects with two references apiece.
  do {
    int deleted = 0;
    auto* op = new Counted(deleted);
    auto* open = new VekIOzmOperatorImpl(*op, VekOzmItfDelete);
    auto* closed = Ask<VekIPGMOperator>(open, IID_VekIPGMOperator);
    auto* root = Ask<VekIOzmVirtual>(closed, IID_VekIOzmVirtual);  // answered by `open`, whose ancestor it is
    VekOzmVirtualItf* again = VekOzmItfProtectedServices::QueryInterface(op, IID_VekIPGMVirtual, VekOzmItfKeep);
    EXPECT_EQ(static_cast<VekOzmVirtualItf*>(root), open);
    EXPECT_EQ(again, closed);
    EXPECT_EQ(open->Run() + closed->Run(), 14);
    EXPECT_EQ(VekOzmItfProtectedServices::GetHandledObject(closed), op);
    // Starts out non-null, so the check below proves that a failed query clears it.
    void* none = op;
    EXPECT_EQ(closed->QueryInterface(VekMakeInterfaceId("VekINobody"), &none), E_NOINTERFACE);
    EXPECT_EQ(none, nullptr);

    VekOzmVirtualItf* const all[] = {open, closed, root, again};
    for (const int i : order) {
      EXPECT_EQ(deleted, 0);
      all[i]->Release();
    }
    EXPECT_EQ(deleted, 1);
  } while (std::next_permutation(order.begin(), order.end()));
}

TEST(OperatorInterfaces, LoseTheirOperatorWhenItsOwnerDeletesIt) {
  int deleted = 0;
  auto* op = new Counted(deleted);
  auto* itf = new VekIPGMOperatorImpl(*op, VekOzmItfKeep);
  EXPECT_EQ(itf->GetExtensible(0), nullptr);
  const VekExtGeoOperator* made = itf->GetExtensible(1);
  EXPECT_TRUE(made && made == op->GetExtensible());
  delete op;
  // Read after the deletion, so that the one fault counted below comes from Run, which answers 0
  // instead of 7.
  const int faults = VekOzmGetFaultCount();
  EXPECT_EQ(itf->Run(), 0);
  EXPECT_EQ(VekOzmGetFaultCount(), faults + 1);
  EXPECT_EQ(itf->Release(), 0u);
  EXPECT_EQ(deleted, 1);
}

TEST(OperatorErrors, FindTheirTextByNumberOrKey) {
  const struct {
    VekError* error;
    const char* text;
  } cases[] = {
      {new VekGeoOpInError(4), "VekParallelCutter needs a path: none was chosen."},
      {new VekGeoOpInError("GeoOpInSweepInvalidRadius_ERR_3007", "VekPelmora"), "The radius is too small."},
      {new VekGeoOpInError(4, "GeoOpInSweepInvalidRadius_ERR_3007"), "The radius is too small."},
      {new VekGeoOpIntError(5), "The offset surface could not be computed."},
  };
  // In the third case the key decides, not the number 4.
  for (const auto& c : cases) {
    c.error->SetParameters(1, "VekParallelCutter");
    EXPECT_STREQ(c.error->GetMessageText().ConvertToChar(), c.text);
    c.error->Release();
  }
}
