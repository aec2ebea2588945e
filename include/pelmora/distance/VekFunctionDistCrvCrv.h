#pragma once

#include <memory>

#include "VekLocked.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrList.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathInterval.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekEquationDistancePtCrv;

// The function F(t) = |C1(t) - C2(u(t))| - gap, where u(t) is the foot of the perpendicular from C1(t) to C2. At its
// roots, the two curves are exactly `gap` apart.
//
// Each evaluation starts the search for the foot at the last one, so the function has a state: use it in one thread at
// a time, and call SetInit first. Where no foot is found, F is minus infinity. The function borrows the curves and
// keeps them locked.
class PELMORA_EXPORT VekFunctionDistCrvCrv : public VekMathBasisFunctionX {
 public:
  using VekMathFunctionX::Eval;
  using VekMathFunctionX::EvalFirstDeriv;
  VekFunctionDistCrvCrv(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekCurve* curve1,
                        const VekMathInterval& interval1, const VekCurve* curve2, const VekMathInterval& interval2,
                        double gap);
  VekFunctionDistCrvCrv(const VekFunctionDistCrvCrv&);  // copies the state, too
  VekFunctionDistCrvCrv& operator=(const VekFunctionDistCrvCrv&) = delete;
  ~VekFunctionDistCrvCrv() override;

  void SetInit(double t, double u);  // a pair near which the search for feet starts
  void GetLastData(double& t, double& u) const;
  double GetLastInclParam() const { return lastU_; }

  const char* IsA() const override;
  bool IsOption(int options) const override;
  double Eval(const double& t) const override;
  double EvalFirstDeriv(const double& t) const override;
  VekMathFunctionX* Duplicate() const override;  // does not copy the state

 protected:
  void EvalInt(double t) const;
  void UpdateCache(double t, double u, double value) const;

 private:
  VekConfigurationRef configuration_;
  double gap_;
  VekLocked<const VekCurve> curve1_, curve2_;
  VekMathInterval interval1_, interval2_;
  double ratio_;  // of the parameter lengths, curve 2 to curve 1
  std::unique_ptr<VekEquationDistancePtCrv> distance_;
  std::unique_ptr<VekMathFunctionX> derivative_;  // zero at the feet
  VekMathAttrDoubleValue rootEpsilon_;
  VekMathAttrList attributes_;
  mutable double lastT_, lastU_, lastValue_;
};
