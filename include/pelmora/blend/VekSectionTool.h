#pragma once

#include "pelmora/blend/VekConnectTool.h"

// Base of the tools whose sections can be more than arcs: circles unless told otherwise, conics, or curves that meet
// the supports with their curvature. The choice is not recorded: a blend that is replayed has circular sections.
class PELMORA_EXPORT VekSectionTool : public VekConnectTool {
 public:
  int GetSectionType() const override { return sectionType_; }
  double GetConicParameter() const { return conicParameter_; }
  void SetConicalSection(double parameter) { sectionType_ = 1, conicParameter_ = parameter; }

 protected:
  using VekConnectTool::VekConnectTool;
  int sectionType_ = 0;
  double conicParameter_ = 0.5;
};
