#pragma once

#include "VekOzmOutput.h"

// Compares what a replay has found with its record. A difference of more than the resolution is reported, as an error
// when it is five times as large.
class VekReferenceCheck {
 public:
  VekReferenceCheck(VekOzmOutput& out, double resolution) : out_(out), resolution_(resolution) {}
  double GetWarningTolerance() const { return resolution_; }
  double GetErrorTolerance() const { return 5 * resolution_; }

  // `apart`: the difference of both values. `what`: their name, in the singular.
  void Compare(double apart, const char* what) {
    if (!(apart > GetWarningTolerance())) return;
    if (apart > GetErrorTolerance())
      out_ << " !! Error !! : " << what << " is different from the reference.\n";
    else
      out_ << " ! Warning ! : " << what << "s are not exactly the same.\n";
    isSame_ = false;
  }
  void Fail(const char* text) { out_ << " !! Error !! : " << text << "\n", isSame_ = false; }
  bool IsSame() const { return isSame_; }

 private:
  VekOzmOutput& out_;
  const double resolution_;
  bool isSame_ = true;
};
