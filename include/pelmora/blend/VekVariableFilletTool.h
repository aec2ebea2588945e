#pragma once

#include <memory>

#include "VekLists.h"
#include "pelmora/blend/VekSectionTool.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekSpineLaw;

// A fillet whose radius varies along a spine by a law. The mapping law converts the spine's parameter to that of the
// radius law. Both laws are needed. The tool keeps them and borrows the spine.
//
// The constraints of the radius law, where its formula changes, have places on the spine. They are found when they are
// first asked for, and counted from 1 along the spine.
class PELMORA_EXPORT VekVariableFilletTool : public VekSectionTool {
 public:
  enum ContinuityMode { Plain = 0, G1 = 1 };  // G1: on what the balls sweep; wants a smooth law

  VekVariableFilletTool(VekSoftwareConfiguration* configuration, VekCurve* spine, VekLaw* radius, VekLaw* mapping);
  ~VekVariableFilletTool() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekVariableFilletTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekVariableFilletToolType; }
  VekCurve* GetSpine() const { return spine_; }
  VekLaw* GetRadius() const;
  VekLaw* GetMapping() const;
  const VekMathFunctionX* GetRadiusFunction() const;  // by the spine's parameter; the tool's. Null without both laws
  ContinuityMode GetContinuityMode() const { return continuityMode_; }
  void SetContinuityMode(ContinuityMode mode) { continuityMode_ = mode; }
  void SetG2Section() { sectionType_ = 2; }

  // --- Where the radius does not vary. At a constraint one constant neighbour is enough.
  bool IsRadiusConstantOnArc(int arc) const;  // of the radius law
  bool IsToolConstantAtPoint(double t) const;
  bool IsToolConstantOnDomain(double& t0, double& t1) const;  // both ends; they then move out to the ends of their arcs
  // False when the radius varies between the constraints behind the first and before the second place.
  bool CheckIfNoRadiusVariationAreaHasBeenSkipped(double t0, double t1);

  // --- Where the constraints lie on the spine, and their ranks in the law (from 0). False, and empty lists, when there
  // are not two.
  bool ComputeSpineParametersAtRadiusConstraints(VekRawColldouble& params, VekRawCollint& constraints) const;
  bool GetSpineParametersAtRadiusConstraints(VekRawColldouble& params);  // always true
  bool GetRadiusConstraintIndex(int k, int& constraint);
  // The constraints around a place: (k, k) on one, (0, 1) before the first, (n, 0) behind the last.
  bool GetRadiusConstraintSpineParametersArc(double t, int& before, int& after);
  // Adds samples so that each stretch between two of the given places has one. Along a track the spine's parameter is
  // the quintic of length `length` from value a0 and derivatives a1, a2 to b0, b1, b2; samples are parts of it from 0
  // to 1.
  void UpdateSamplingForQualityCheck(const VekRawColldouble& params, double a0, double a1, double a2, double b0,
                                     double b1, double b2, double length, VekMathSetOfPointsND& samples) const;

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  bool FindConstraints();

  ContinuityMode continuityMode_ = Plain;
  VekCurve* const spine_;
  const std::unique_ptr<VekSpineLaw> radius_;
  VekRawColldouble constraintParams_;  // on the spine; with
  VekRawCollint constraintIndices_;    // ranks in the radius law
};
