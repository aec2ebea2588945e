/*
 * Carries the settings and queries of a parallel connect tool from its interface to the
 * VekParallelConnectTool behind it. Each method names its counterpart in Op and lets To make the
 * call, so laws, attributes, side and twist mode live in the operator and not here. What the two
 * tools share with other connect tools comes from VekIPGMConnectToolImpl.
 */
#pragma once

#include "VekForwarding.h"
#include "VekIPGMParallelConnectTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/interfaces/VekIPGMConnectToolImpl.h"

class VekIPGMParallelConnectToolImpl
    : public VekForwarding<VekIPGMParallelConnectToolImpl, VekIPGMParallelConnectTool, IID_VekIPGMParallelConnectTool,
                           VekParallelConnectTool, VekIPGMConnectToolImpl> {
 public:
  using VekForwarding::VekForwarding;

  int GetSide() const override { return To(&Op::GetSide); }
  void SetSide(int side) override { To(&Op::SetSide, side); }
  void SetCheckTwist(int mode) override { To(&Op::SetCheckTwist, mode); }
  int GetCheckTwist() const override { return To(&Op::GetCheckTwist); }
  /* Returned as a pointer to const: callers can read the law but not alter it through this result. */
  const VekLaw* GetRadius() const override { return To(&Op::GetRadius); }
  const VekLaw* GetMapping() const override { return To(&Op::GetMapping); }
  void SetNonApproxLaw(VekLaw* law) override { To(&Op::SetNonApproxLaw, law); }
  const VekLaw* GetNonApproxLaw() const override { return To(&Op::GetNonApproxLaw); }
  void SetApproxDiagnostic(int bits) override { To(&Op::SetApproxDiagnostic, bits); }
  int GetApproxDiagnostic() const override { return To(&Op::GetApproxDiagnostic); }
  const VekMathFunctionX* GetRadiusFunction(unsigned char approximated) const override {
    return To(&Op::GetRadiusFunction, approximated);
  }
  int CheckSmallArcs(double ratio) const override { return To(&Op::CheckSmallArcs, ratio); }
  VekIOzmDistanceTool* GetIDistanceTool() override { return To(&Op::GetIDistanceTool); }
  /* onGuide and onSurface are non-const references, so a caller must be ready for its limits to
     change and should keep copies if it needs the originals. */
  VekParallelComputer* GetComputer(VekCurve* guide, VekCrvLimits& onGuide, int guideOrientation,
                                   unsigned char isGuideMarked, VekSurface* surface, VekSurLimits& onSurface,
                                   int surfaceOrientation, unsigned char isSurfaceMarked, VekMathSetOfPointsND* inits,
                                   unsigned char creationFlag) override {
    return To(&Op::GetComputer, guide, onGuide, guideOrientation, isGuideMarked, surface, onSurface, surfaceOrientation,
              isSurfaceMarked, inits, creationFlag);
  }
  void SetAttributes(const VekListPtrVekGeometry& attributes) override { To(&Op::SetAttributes, attributes); }
  void GetAttributes(VekListPtrVekGeometry& attributes) const override { To(&Op::GetAttributes, attributes); }
  void SetVariableAttribute(VekGeometry* attribute) override { To(&Op::SetVariableAttribute, attribute); }
  /* Takes a reference to the caller's pointer, whereas GetEndSurface takes the address of one:
     pass attribute here, but &surface there. */
  void GetVariableAttribute(VekGeometry*& attribute) const override { To(&Op::GetVariableAttribute, attribute); }
  void SetEndSurface(VekSurface* surface) override { To(&Op::SetEndSurface, surface); }
  void GetEndSurface(VekSurface** surface) const override { To(&Op::GetEndSurface, surface); }
};
