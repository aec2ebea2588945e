#pragma once

#include "VekConnectCutter.h"

// The rows of a fillet of constant chord. It keeps its chord and so never shrinks to a given point.
class VekChordalFilletCutter : public VekConnectCutter {
 public:
  using VekConnectCutter::VekConnectCutter;

 protected:
  bool CanPoint() const override { return false; }
};
