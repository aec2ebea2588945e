#pragma once

#include "pelmora/blend/VekConnectTool.h"

// The base class of tools that offer several kinds of sections: circles by default, conics, or curves that continue the
// curvature of the supports. The choice is not recorded, so a replayed blend has circular sections.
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
