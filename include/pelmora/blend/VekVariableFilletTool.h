#pragma once

#include <memory>

#include "VekLists.h"
#include "pelmora/blend/VekSectionTool.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekMathSetOfPointsND;
class VekSpineLaw;

// Describes a fillet whose radius varies along a spine. The radius law gives the radius; the mapping law converts the
// parameter of the spine into that of the radius law. Both are needed: a radius from 2 to 6 along a line of 100 is
// CreateLinearLaw(0, 2, 1, 6) with the mapping CreateLinearLaw(0, 0, 100, 1). A section has the radius of the place of
// the spine that lies in its plane. The tool holds a reference of the laws, and borrows the spine.
//
// The spine runs along the edge, and the fillet ends where the spine does, or where the ball no longer fits. Edges that
// continue each other smoothly need one spine for all of them: with a spine for each, gaps remain between their
// fillets.
// Where a spine comes back, each pass has a fillet of its own, unless another pass is nearer to it by more than about
// the largest radius.
//
// Constraints are the places where the formula of the radius law changes, numbered from 1 along the spine.
class PELMORA_EXPORT VekVariableFilletTool : public VekSectionTool {
 public:
  enum ContinuityMode { Plain = 0, G1 = 1 };  // G1: the surface swept by the balls; needs a smooth law

  VekVariableFilletTool(VekSoftwareConfiguration* configuration, VekCurve* spine, VekLaw* radius, VekLaw* mapping);
  ~VekVariableFilletTool() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekVariableFilletTool_MetaClass() { return StaticMetaClass(); }

  int GetType() const override { return VekVariableFilletToolType; }
  VekCurve* GetSpine() const { return spine_; }
  VekLaw* GetRadius() const;
  VekLaw* GetMapping() const;
  const VekMathFunctionX* GetRadiusFunction() const;  // by the spine's parameter; borrowed. Null without both laws
  ContinuityMode GetContinuityMode() const { return continuityMode_; }
  void SetContinuityMode(ContinuityMode mode) { continuityMode_ = mode; }
  void SetG2Section() { sectionType_ = 2; }

  // --- Where the radius is constant. At a constraint, it is enough that one neighbouring arc is constant.
  bool IsRadiusConstantOnArc(int arc) const;  // of the radius law
  bool IsToolConstantAtPoint(double t) const;
  bool IsToolConstantOnDomain(double& t0, double& t1) const;  // tests both ends, and moves them to ends of arcs
  // Returns false when the radius varies between the first constraint after t0 and the last one before t1.
  bool CheckIfNoRadiusVariationAreaHasBeenSkipped(double t0, double t1);

  // --- The places of the constraints on the spine, and their indices in the law (from 0). False, and empty lists, when
  // there are fewer than two.
  bool ComputeSpineParametersAtRadiusConstraints(VekRawColldouble& params, VekRawCollint& constraints) const;
  bool GetSpineParametersAtRadiusConstraints(VekRawColldouble& params);  // always true
  bool GetRadiusConstraintIndex(int k, int& constraint);
  // Gives the constraints around a place: (k, k) on a constraint, (0, 1) before the first, (n, 0) after the last.
  bool GetRadiusConstraintSpineParametersArc(double t, int& before, int& after);
  // Adds samples, so that there is one between any two neighbouring constraints in `params`. Samples are places on a
  // track, from 0 to 1. On a track, the parameter of the spine is a polynomial of degree 5, given by its value a0 and
  // derivatives a1, a2 at the start, b0, b1, b2 at the end, and its length.
  void UpdateSamplingForQualityCheck(const VekRawColldouble& params, double a0, double a1, double a2, double b0,
                                     double b1, double b2, double length, VekMathSetOfPointsND& samples) const;

  int GetCutterDimension(CutterType type) const override;
  const VekString* GetOperatorId() override;
  void WriteInput(VekOzmStream& stream) override;

 private:
  bool FindConstraints();

  ContinuityMode continuityMode_ = Plain;
  VekCurve* const spine_;
  const std::unique_ptr<VekSpineLaw> radius_;
  VekRawColldouble constraintParams_;  // on the spine; with
  VekRawCollint constraintIndices_;    // ranks in the radius law
};
