#pragma once

#include "pelmora/blend/VekConnectTool.h"

// The base class of tools that offer several kinds of sections: circles by default, conics, or curves that continue the
// curvature of the supports. The choice is not recorded, so a replayed blend has circular sections.
//
// Surfaces that continue the curvature (SetG2Section) are only prepared: a piece creates one with circular sections,
// from which the caller derives the final one, and hands that to VekConnectG2Piece.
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
