#pragma once

#include <memory>

#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSquareDistXYs.h"
#include "VekMathSystemXY.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekMathTransformation2D;
class VekMathVector2D;
class VekPCurve;

// Where a stretch of a curve lies and in which directions it runs: an enclosure of its places and first derivatives.
struct VekStretchBound {
  VekMathInterval at[3], along[3];
  void Join(const VekStretchBound& other);
  // Whether a segment between the stretches may be square to both.
  static bool MayFace(const VekStretchBound& a, const VekStretchBound& b);
  static bool MayBeParallel(const VekStretchBound& a, const VekStretchBound& b);
};

// (C1(s) - C2(t)) C1'(s) = 0 and (C2(t) - C1(s)) C2'(t) = 0: half the derivatives of the squared distance of two
// curves, which vanish where the segment between them is square to both. The curves are borrowed.
class VekDistanceExtremaEquation : public VekMathSystemXY {
 public:
  bool IsOption(int mask) const override;
  using VekMathSystemXY::EvalF;
  using VekMathSystemXY::EvalG;
  double EvalF(double s, double t) const override;
  double EvalG(double s, double t) const override;
  double EvalFirstDerivFX(double s, double t) const override;
  double EvalFirstDerivFY(double s, double t) const override;
  double EvalFirstDerivGX(double s, double t) const override { return EvalFirstDerivFY(s, t); }
  double EvalFirstDerivGY(double s, double t) const override;

  double EvalSquareDistance(double s, double t) const;
  void EvalTangentNorms(double s, double t, double norms[2]) const;
  // Whether the segments between two pairs of places are parallel, within a length.
  bool TestParallelism(double s, double t, double otherS, double otherT, double length) const;
  // The squared distance as a function, of which enclosures are known; it borrows those of the curves.
  VekMathSquareDistXYs GetSquareDistance() const;
  VekStretchBound Enclose(int curve, double low, double high) const;
  // The second derivatives of half the squared distance by their eigenvalues, the larger one in size first, and their
  // directions. True when there are none.
  bool AnalyseHessian(double s, double t, double values[2], VekMathVector2D directions[2]) const;

 protected:
  VekDistanceExtremaEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, int dimension);
  const VekMathFunctionX* c_[2][3] = {};  // coordinates; null: a curve is missing

 private:
  struct Rows {
    double between[3] = {}, first[2][3] = {}, second[2][3] = {};
  };
  Rows Look(double s, double t, int orders) const;
  bool IsComplete() const;
  VekConfigurationRef held_;
  const int dimension_;
};

class Vek3DDistanceExtremaCrvCrvEquation : public VekDistanceExtremaEquation {
 public:
  Vek3DDistanceExtremaCrvCrvEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     const VekCurve* curve1, const VekCurve* curve2);
  const char* IsA() const override { return "Vek3DDistanceExtremaCrvCrvEquation"; }
};

// In the parameter plane of the first curve; the transformation takes the second one's plane there.
class VekDistanceExtremaPCrvPCrvEquation : public VekDistanceExtremaEquation {
 public:
  VekDistanceExtremaPCrvPCrvEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                                     const VekPCurve* curve1, const VekPCurve* curve2,
                                     const VekMathTransformation2D& secondToFirst);
  const char* IsA() const override { return "VekDistanceExtremaPCrvPCrvEquation"; }

 private:
  std::unique_ptr<VekMathFunctionX> moved_[2];
};
