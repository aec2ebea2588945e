#include <gtest/gtest.h>

#include <vector>

#include "VekBasicTypes.h"
#include "VekMProcTaskContainerOzm.h"
#include "VekMProcTaskManagerOzm.h"
#include "VekMathInputError.h"
#include "VekSoftwareConfiguration.h"

namespace {
struct Task : VekMProcTaskContainerOzm {
  explicit Task(int taskNumber) : number(taskNumber) {}
  int Run() override {
    if (number == 3) (new VekMathInputError(0x20005u))->Throw(__FILE__, __LINE__);
    result = 10 * number + (GetSoftwareConfiguration() ? 1 : 0);
    return S_OK;
  }
  int WriteInput(VekOzmStream&) override { return S_OK; }
  int ReadInput(VekOzmStream&) override { return S_OK; }
  int WriteOutput(VekOzmStream&) override { return S_OK; }
  int ReadOutput(VekOzmStream&) override { return S_OK; }
  int number, result = -1;
};

struct Manager : VekMProcTaskManagerOzm {
  Manager() : VekMProcTaskManagerOzm("Tasks", "VekPelmora", nullptr) {}
  VekMProcTaskContainerOzm* GetNextTask() override { return next < 8 ? new Task(next++) : nullptr; }
  int EndTask(VekMProcTaskContainerOzm* task) override {
    if (const int result = static_cast<Task*>(task)->result; result >= 0) results.push_back(result);
    task->Release();
    return S_OK;
  }
  int next = 0;
  std::vector<int> results;
};
}  // namespace

TEST(OperatorTasks, OneThatFailsFindsNothingAndTheOthersKeepTheirOrder) {
  Manager manager;
  VekSoftwareConfiguration* configuration = VekCreateSoftwareConfiguration();
  manager.SetSoftwareConfiguration(configuration);
  VekSoftwareConfigurationRelease(configuration, nullptr);
  EXPECT_EQ(manager.Run(), S_OK);
  EXPECT_EQ(manager.results, (std::vector<int>{1, 11, 21, 41, 51, 61, 71}));
}
