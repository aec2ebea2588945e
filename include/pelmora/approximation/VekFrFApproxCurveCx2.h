/*
 * Holds the settings, input and outcome of one curve approximation, behind the abstract operator
 * that callers see. Most setters only store a value, so they count only for a run that starts
 * after them. RunOperator does the work through the private steps, which hand an Attempt from one
 * to the next. What it finds stays in `result_` and `deviation_`, which the getters return without
 * computing anything.
 */
#pragma once

#include <memory>

#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekApproxInputGeoInfo;
class VekCivilCurveEvaluatorImp;
class VekCrvLimits;
class VekMathFunctionX;
class VekMathInterval;
class VekSurface;

// The curve approximation. Functions and geometry are borrowed and must live as long as the operator.
class PELMORA_EXPORT VekFrFApproxCurveCx2 : public VekFrFApproxCurve {
 public:
  // For a p-curve the result is a p-NURBS on its support, or with `inSpace` a curve in space.
  VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekCurve* curve,
                       const VekCrvLimits& limits, double tolerance, int inSpace);
  // The functions share one parameter, which the result keeps: at t it approximates the point
  // x(t), y(t), z(t).
  VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathFunctionX* x,
                       const VekMathFunctionX* y, const VekMathFunctionX* z, const VekMathInterval& interval,
                       double tolerance);
  VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekMathFunctionX* u,
                       const VekMathFunctionX* v, const VekMathInterval& interval, VekSurface* support,
                       double tolerance);
  // An element of an alignment, which lies on the plane.
  VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                       const VekCivilCurveEvaluatorImp* evaluator, const VekMathInterval& interval, VekSurface* support,
                       double tolerance);
  // From a record; takes the input over.
  VekFrFApproxCurveCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                       std::unique_ptr<VekApproxInputGeoInfo> input, double tolerance);
  // Defined out of line because the input and the knots are incomplete types here, and their
  // unique_ptr members need the full types to delete them.
  ~VekFrFApproxCurveCx2() override;

  void SetMaximumDegree(int degree, bool minimizeArcs) override;
  void SetMaximumNumberOfSegments(int arcs) override { maxSegments_ = arcs; }
  void SetInternalMinLength(double length) override { minLength_ = length; }
  VekCurve* GetCurve() override { return result_; }
  // Test for -1 before comparing with the tolerance: without a run, -1 would pass as a very good
  // result.
  double GetDeviation() override { return deviation_; }
  void SetPreferenceCuts(const VekRawColldouble& parameters) override { preferredCuts_ = parameters; }
  void SetFirstRankPreferenceCuts(const VekRawColldouble& parameters) override { firstCuts_ = parameters; }
  void SetSideContinuities(int left, int right) override;
  void SetSideContinuity(int both) override;
  void SetInternalContinuity(int order) override { innerContinuity_ = order; }
  // The knots give proportions, not final values: 0, 1, 4 on an input from 10 to 18 become 10, 12,
  // 18.
  void SetKnotVector(const VekKnotVector* knots, int keepMultiplicities) override;
  void SetMinDegree(int degree) override { minDegree_ = degree; }
  // This switch and the next two can only be turned on; no method here turns them off again.
  void SetToleranceIn3D() override { toleranceIn3D_ = true; }
  void SetDoubleInsertion() override { doubleInsertion_ = true; }
  void SetC0Knots() override { keepsBreaks_ = true; }

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0 when there is a result

 private:
  // Only declared here: the steps take it by reference, so its members can change without touching
  // this header.
  struct Attempt;
  // Takes the degree as an argument, so that a run can try 5 first and go higher only when that
  // does not suffice.
  bool Approximate(int degree, bool isFinal);
  bool RunEngine(Attempt& attempt);
  VekKnotVector GetTargetKnots(const Attempt& attempt) const;
  // Changes the attempt in place, but not the target.
  void MoveOntoKnots(Attempt& attempt, const VekKnotVector& target);
  VekCurve* CreateResult(const Attempt& attempt);

  VekConfigurationRef configuration_;
  std::unique_ptr<VekApproxInputGeoInfo> input_;
  double tolerance_, minLength_;
  // The segment limit has no initial value here because its default depends on the level of the
  // rules; each constructor must set it, as well as the two lengths above.
  int maxDegree_ = 5, minDegree_ = -1, maxSegments_;
  bool minimizesArcs_ = true;
  VekRawColldouble preferredCuts_, firstCuts_;
  // 0 is a valid order, so it cannot stand for an order that was not set.
  int side_ = -1, left_ = -1, right_ = -1, innerContinuity_ = 2;  // -1: not set
  std::unique_ptr<VekKnotVector> knots_;                          // null: free
  int keepMultiplicities_ = -1;
  bool toleranceIn3D_ = false, doubleInsertion_ = false, keepsBreaks_ = false;

  // Not owned: the curve belongs to the factory and must not be deleted here.
  VekCurve* result_ = nullptr;
  double deviation_ = -1;
};
