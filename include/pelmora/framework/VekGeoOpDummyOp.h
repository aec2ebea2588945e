#pragma once

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

// Runs a function of the caller as an operator, so that any computation can be run, timed and interrupted like one.
class PELMORA_EXPORT VekGeoOpDummyOp : public VekGeoOperator {
 public:
  VekGeoOpDummyOp() : VekGeoOpDummyOp(nullptr) {}
  explicit VekGeoOpDummyOp(VekSoftwareConfiguration* configuration);
  ~VekGeoOpDummyOp() override;

  // Set the function; each call replaces the former function, and clears the output. Run returns the result of the
  // function, or 139 without one.
  void SetPtr(int (*function)());
  void SetPtr(int (*function)(void*& output));  // may leave a pointer there for GetOutputData
  void* GetOutputData() const { return output_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  int RunOperator() override;
  VekGeoOpTimer* GetTimer() override;  // null

 private:
  int (*function_)() = nullptr;
  int (*functionWithOutput_)(void*&) = nullptr;
  void* output_ = nullptr;
  VekConfigurationRef configuration_;
};
