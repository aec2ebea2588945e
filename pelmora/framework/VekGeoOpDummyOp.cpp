#include "pelmora/framework/VekGeoOpDummyOp.h"

namespace {
constexpr int kNothingToRun = 139;
}

VekGeoOpDummyOp::VekGeoOpDummyOp(VekSoftwareConfiguration* configuration)
    : VekGeoOperator(nullptr), configuration_(configuration) {}
VekGeoOpDummyOp::~VekGeoOpDummyOp() = default;

void VekGeoOpDummyOp::SetPtr(int (*function)()) {
  function_ = function;
  functionWithOutput_ = nullptr;
  output_ = nullptr;
}

void VekGeoOpDummyOp::SetPtr(int (*function)(void*&)) {
  function_ = nullptr;
  functionWithOutput_ = function;
  output_ = nullptr;
}

int VekGeoOpDummyOp::RunOperator() {
  if (function_) return function_();
  return functionWithOutput_ ? functionWithOutput_(output_) : kNothingToRun;
}

VekGeoOpTimer* VekGeoOpDummyOp::GetTimer() { return nullptr; }
