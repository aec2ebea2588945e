#pragma once

#include "VekRunOfThread.h"

class VekGeoFactory;
class VekOzmOperator;

// Exists as long as a run. When the outermost run of a thread ends with an error, what it has made in its model is
// removed with the operator: also what the operators made that it ran, and whatever the error was.
class VekUndoableRun {
 public:
  VekUndoableRun(const VekOzmOperator& op, const VekGeoFactory* factory);  // no factory: nothing is removed
  ~VekUndoableRun() {
    if (isOutermost_) vekRunOfThread = {};
  }
  VekUndoableRun(const VekUndoableRun&) = delete;
  VekUndoableRun& operator=(const VekUndoableRun&) = delete;
  void Abandon() noexcept;

  // For the destructor of the operator, which has removed its own geometry before.
  static void TakeBack(const VekOzmOperator& op) noexcept;

 private:
  const bool isOutermost_;
  const VekOzmOperator& op_;
  const VekGeoFactory* const factory_;
};
