#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VekLocked.h"
#include "VekMathDiagnostic.h"
#include "VekMathInterval.h"

class VekCurve;
class VekLaw;
class VekMathFunctionX;
class VekMathPolynomX;
class VekTolerance;

// A size that varies along a spine: the value of one law at the parameter that a mapping law gives for a parameter of
// the spine. Its derivatives are those of the two laws. It keeps the laws locked and borrows the spine.
class VekSpineLaw {
 public:
  VekSpineLaw(const VekCurve* spine, VekLaw* value, VekLaw* mapping);  // any may be null
  ~VekSpineLaw();

  VekLaw* GetValue() const { return value_; }
  VekLaw* GetMapping() const { return mapping_; }
  // The size by the spine's parameter; null without both laws.
  const VekMathFunctionX* GetFunction() const { return function_.get(); }
  const VekTolerance& GetTolerance() const;  // of the spine's model

  // The place nearest to `t` that is mapped to parameter `w` of the value law. Another diagnostic than VekMathOK: there
  // is none, and t is only near.
  VekMathDiagnostic FindSpineParam(double w, double& t) const;

  // The places of the spine at which the value jumps, or its slope by more than this. Both laws go on beyond their
  // ends.
  std::vector<double> FindCorners(double leastJump) const;
  // The stretches of the spine on which the value varies, between places at which a formula changes.
  std::vector<VekMathInterval> FindVaryingStretches() const;

  // The places inside a range of the spine at which a formula changes, and those at which the value turns back.
  struct Stop {
    double place;
    bool isTurn;
  };
  std::vector<Stop> FindStops(const VekMathInterval& range) const;

  // Places of the spine to judge the size by, both ends included: `steps` equal steps, and some more within each
  // formula so short that these might pass over it.
  std::vector<double> SpreadOverFormulas(double from, double to, int steps) const;

  // Whether the value does not vary; `isConstant` judges polynomials. A missing law is a null fault and varies.
  using PolynomialTest = std::function<bool(const VekMathPolynomX*)>;
  bool IsConstantOnArc(int arc, const PolynomialTest& isConstant) const;  // of the value law
  bool IsConstantAt(double t, const PolynomialTest& isConstant) const;    // on its arc, or on one of two neighbours
  // The same at both ends. Then both move outwards, to the ends of their arcs.
  bool IsConstantOn(double& t0, double& t1, const PolynomialTest& isConstant) const;

  VekSpineLaw(const VekSpineLaw&) = delete;
  VekSpineLaw& operator=(const VekSpineLaw&) = delete;

 private:
  VekMathDiagnostic FindSpineParam(double w, const VekMathInterval& range, double& t) const;
  VekMathInterval GetRange() const;
  std::vector<double> FindBreaks(const VekMathInterval& range) const;
  int FindConstraint(double w) const;       // the one at w; -1 for none
  VekMathInterval FindArc(double w) const;  // of the value law, in the turn that holds w when the law is closed
  bool MoveToArcEnd(double& t, double w, bool upwards) const;

  const VekCurve* const spine_;
  const VekLocked<VekLaw> value_, mapping_;
  std::unique_ptr<VekMathFunctionX> function_;
};
