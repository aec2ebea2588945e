#pragma once

#include "VekMathDiagnostic.h"
#include "VekOzmVirtual.h"

class VekMathAttrList;
class VekMathAttrScaleOption;
class VekMathInterval2D;
class VekMathSetOfPointsND;
class VekSoftwareConfiguration;
class VekTolerance;

// Two equations F(u, v) = G(u, v) = 0. A subclass supplies the values, and better the first derivatives too.
//
// Orders are asked by bits: 1 value, 2 first, 4 second derivatives; a mask for IsOption carries one group of four bits
// a variable. Outputs that were not asked for, or are null, are not written.
class PELMORA_EXPORT VekMathSystemXY : public VekOzmVirtual {
 public:
  VekMathSystemXY(VekSoftwareConfiguration*, const VekTolerance&, const VekMathAttrList* = nullptr);
  virtual bool IsAKindOf(const char* name) const;
  virtual bool IsOption(int mask) const;  // whether all these orders are native; by default the values alone
  virtual const char* IsA() const;

  // With a box: counts[0] x counts[1] even samples, u outer; the last sample of a direction is exactly its high end, a
  // count of 1 takes the low end.
  virtual void EvalF(const VekMathInterval2D& box, const int counts[2], int mode, double* f, double* fu = nullptr,
                     double* fv = nullptr, double* fuu = nullptr, double* fuv = nullptr, double* fvv = nullptr) const;
  virtual void EvalF(double u, double v, int mode, double* f, double* fu, double* fv, double* fuu, double* fuv,
                     double* fvv) const;
  virtual double EvalF(double u, double v) const = 0;
  virtual void EvalG(const VekMathInterval2D& box, const int counts[2], int mode, double* g, double* gu = nullptr,
                     double* gv = nullptr, double* guu = nullptr, double* guv = nullptr, double* gvv = nullptr) const;
  virtual void EvalG(double u, double v, int mode, double* g, double* gu, double* gv, double* guu, double* guv,
                     double* gvv) const;
  virtual double EvalG(double u, double v) const = 0;

  // By default computed as central differences of the next lower order that the class supplies.
  virtual double EvalFirstDerivFX(double u, double v) const;
  virtual double EvalFirstDerivFY(double u, double v) const;
  virtual double EvalFirstDerivGX(double u, double v) const;
  virtual double EvalFirstDerivGY(double u, double v) const;
  virtual double EvalSecondDerivFX2(double u, double v) const;
  virtual double EvalSecondDerivFXY(double u, double v) const;
  virtual double EvalSecondDerivFY2(double u, double v) const;
  virtual double EvalSecondDerivGX2(double u, double v) const;
  virtual double EvalSecondDerivGXY(double u, double v) const;
  virtual double EvalSecondDerivGY2(double u, double v) const;

  // As VekMathSystem::Solve. VekMathMaxIteration when the maximal number of roots was reached, or the search gave up
  // its proof: `roots` holds what was found.
  // Attributes: "SamplingPointsX", "SamplingPointsY", "DiscretizationMethod", and those of VekMathSystem.
  virtual VekMathDiagnostic Solve(const VekMathInterval2D& box, VekMathSetOfPointsND& roots,
                                  const VekMathAttrList* = nullptr);
  virtual bool SolveSafeNewton(double& u, double& v, const VekMathInterval2D& box);  // as in VekMathSystem
  virtual bool IsNull(const double* x, double f, double g, double fu, double fv, double gu, double gv) const;

  void SetEpsSol(double eps, int option = 0);  // residual below which a point is a root
  void SetLevel(int);                          // stored
  int GetVersioningLevel() const { return level_; }
  void SetMaxNumberOfRoots(int);  // a guard, 50 by default
  int GetMaxNumberOfRoots() const { return maxRoots_; }
  void SetScaleOption(const VekMathAttrScaleOption&);
  const VekTolerance& GetTolerance() const { return *tolerance_; }

  // Unknowns are never scaled: all of these leave their argument as it is.
  void UnScaleU(double&) const {}
  void UnScaleV(double&) const {}
  void ScaleF(double&) const {}
  void ScaleG(double&) const {}
  void ScaleDFX(double&) const {}
  void ScaleDFY(double&) const {}
  void ScaleDGX(double&) const {}
  void ScaleDGY(double&) const {}
  void ScaleDFX2(double&) const {}
  void ScaleDFXY(double&) const {}
  void ScaleDFY2(double&) const {}
  void ScaleDGX2(double&) const {}
  void ScaleDGXY(double&) const {}
  void ScaleDGY2(double&) const {}

 protected:
  VekSoftwareConfiguration* configuration_;
  const VekTolerance* tolerance_;
  int isScaled_ = 0;  // always 0
  double epsSol_;
  int level_ = 0;
  int maxRoots_ = 50;
  bool complete_ = true;  // false when a function is missing: every solve then says so

 private:
  const VekMathAttrList* attributes_;
};
