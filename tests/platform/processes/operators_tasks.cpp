/*
 * Runs numbered tasks through a manager, then lets an operator read geometry from bytes and count
 * its lines. Manager creates a Task on demand, Run stores a result in it, and EndTask collects
 * that result and releases the task. The slave test writes two lines to a stream, copies the
 * bytes, and runs them twice whole and once damaged.
 */
#include <gtest/gtest.h>

#include <vector>

#include "VekBasicTypes.h"
#include "VekGeoFactory.h"
#include "VekIOzmObject.h"
#include "VekLine.h"
#include "VekMProcSlaveOperatorOzm.h"
#include "VekMProcTaskContainerOzm.h"
#include "VekMProcTaskManagerOzm.h"
#include "VekMathInputError.h"
#include "VekMathInterruption.h"
#include "VekMathPoint.h"
#include "VekOzmStream.h"
#include "VekSoftwareConfiguration.h"

namespace {
struct Task : VekMProcTaskContainerOzm {
  explicit Task(int taskNumber) : number(taskNumber) {}
  int Run() override {
    // Leaves before result is set, so it stays -1 and EndTask collects nothing for this task. The
    // manager goes on with the next one.
    if (number == 3) (new VekMathInputError(0x20005u))->Throw(__FILE__, __LINE__);
    const VekMathInterruption interruptible([](int, int) -> unsigned char { return isInterrupted; });
    // Asks while the object above is alive. When the flag is set, the error leaves Manager::Run
    // too, unlike that of task 3.
    VekMathInterruption::Ask(0, 1);
    // The last digit shows whether the configuration arrived: task 2 gives 21 with it and 20
    // without.
    result = 10 * number + (GetSoftwareConfiguration() ? 1 : 0);
    return S_OK;
  }
  // The streams carry nothing, as the result reaches EndTask inside the Task object itself.
  int WriteInput(VekOzmStream&) override { return S_OK; }
  int ReadInput(VekOzmStream&) override { return S_OK; }
  int WriteOutput(VekOzmStream&) override { return S_OK; }
  int ReadOutput(VekOzmStream&) override { return S_OK; }
  int number, result = -1;
  static inline bool isInterrupted = false;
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
  // The manager has to keep the configuration alive from here on, or the results would not end in
  // 1.
  VekSoftwareConfigurationRelease(configuration, nullptr);
  EXPECT_EQ(manager.Run(), S_OK);
  EXPECT_EQ(manager.results, (std::vector<int>{1, 11, 21, 41, 51, 61, 71}));

  Manager interrupted;
  Task::isInterrupted = true;
  EXPECT_THROW(interrupted.Run(), VekError::ThrowSmartPtr);
  EXPECT_EQ(interrupted.next, 1);
  // The flag is static and would interrupt the tasks of later tests as well.
  Task::isInterrupted = false;
}

namespace {
// Answers a job with the number of its lines.
struct LineCounter : VekMProcSlaveOperatorOzm {
  int Run(char*& data, size_t&, size_t& length) override {
    VekOzmStream in(data, length);
    VekListPtrVekIOzmObject objects;
    if (ReadGeometry(in, objects) != S_OK) return E_FAIL;
    // Set after a successful read, so a refused job leaves the former count in place.
    lines = 0;
    for (VekIOzmObject* object : objects) lines += VekGetGeometry(object)->IsATypeOf(VekLine::kType);
    return S_OK;
  }
  int lines = -1;
};
}  // namespace

TEST(OperatorTasks, SlaveReadsOneJobAfterTheOtherAndRefusesADamagedOne) {
  VekGeoFactory* factory = VekCreateOzmContainer();
  VekListPtrVekIOzmObject objects;
  for (int i = 1; i <= 2; ++i)
    objects.Append(VekGetObjectHandle(factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(i, 1, 0))));
  VekOzmStream job;
  VekMProcSlaveOperatorOzm::WriteGeometry(job, objects);
  size_t length = job.GetLength(), capacity = length;
  std::vector<char> bytes(length);
  job.GetMemoryCopy(bytes.data(), length);
  // The bytes are a copy, so the jobs below do not need the container that the lines came from.
  VekCloseOzmContainer(factory);

  {
    LineCounter slave;
    EXPECT_EQ(VekMProcSlaveOperator::GetOperator(), &slave);
    char* data = bytes.data();
    for (int i = 0; i < 2; ++i) {
      const VekGeoFactory* former = slave.GetFactory();
      EXPECT_EQ(slave.Run(data, capacity, length), S_OK);
      // Two again after the second job, not four: nothing of the first is counted along.
      EXPECT_EQ(slave.lines, 2);
      EXPECT_NE(slave.GetFactory(), former);
    }
    // One flipped bit leaves the length as it was, so the damage shows in the content alone.
    bytes[length / 2] ^= 1;
    EXPECT_EQ(slave.Run(data, capacity, length), E_FAIL);
  }
  EXPECT_EQ(VekMProcSlaveOperator::GetOperator(), nullptr);
}
