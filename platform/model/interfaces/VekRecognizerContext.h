#pragma once

#include "VekRecognizerParams.h"

// The parameters that a run of recognition keeps.
class PELMORA_EXPORT VekRecognizerContext : public VekPooled {
 public:
  explicit VekRecognizerContext(const VekRecognizerParams& params) : params_(params) {}
  const VekRecognizerParams& GetParms() const { return params_; }

 private:
  VekRecognizerParams params_;
};
