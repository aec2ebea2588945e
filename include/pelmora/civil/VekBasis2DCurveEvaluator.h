#pragma once

#include "Vek2DCurveEvaluator.h"
#include "VekBasicTypes.h"
#include "VekCivilCurveDef.h"
#include "VekEvalOptions.h"
#include "VekMathPoint2D.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCivilCurveEvaluatorImp;
class VekGeoFactory;
class VekGeometry;
class VekGeoQBRScaleManager;
class VekMathFunctionX;
class VekMathTransformation2D;
class VekOzmOutput;
class VekOzmStream;
class VekSurface;
class VekSurParam;
class VekTolerance;

// The curve of one element of an alignment, in its plane: points and derivatives over a domain of parameters, which are
// arc lengths for most kinds.
//
// Derived classes evaluate the curve; this base class holds the domain, and computes curvature and touching circles,
// compares, records and dumps. Evaluations raise no errors: they return S_OK, 1 when the question is refused, or
// E_FAIL. The caller deletes the evaluators that it gets. The tolerance is borrowed and must outlive them. Use an
// evaluator in one thread at a time, since some keep what they computed.
class PELMORA_EXPORT VekBasis2DCurveEvaluator : public Vek2DCurveEvaluator {
 public:
  // The reader of a record passes these data to the class that the record names.
  struct VekBasis2DCurveEvaluatorData {
    VekSoftwareConfiguration* configuration = nullptr;
    const VekTolerance* tolerance = nullptr;
    VekGeoQBRScaleManager* scaleManager = nullptr;  // of a scaled replay, or null
    bool hasDomain = false;
    double start = 0, end = 0;
  };
  using Data = VekBasis2DCurveEvaluatorData;

  const char* IsA() const override { return "VekBasis2DCurveEvaluator"; }
  int IsAKindOf(const char* name) const override;
  int IsOption(int options) const override { return (options & VekEvalUpToThird) == 15; }

  // --- Domain
  long GetDomain(double& start, double& end) const override;  // 1, without output, when none was set
  // Without `force`, the new domain must lie inside the current one; otherwise returns 1 and changes nothing.
  virtual long SetDomain(double start, double end, bool force);

  // --- Evaluation
  long EvalFirstDeriv(double t, double xy[2]) const override { return EvalFirstDerivInt(t, xy); }
  long EvalSecondDeriv(double t, double xy[2]) const override { return EvalSecondDerivInt(t, xy); }
  long EvalThirdDeriv(double t, double xy[2]) const override { return EvalThirdDerivInt(t, xy); }
  long EvalPoint(double t, VekMathPoint2D& point) const override;
  long EvalTangent(double t, VekMathVector2D& tangent) const override;  // the first derivative
  long EvalCurvature(double t, double& curvature) const override;       // never negative; 1 after a failure
  long EvalCurvature(double t, VekMathVector2D& curvature) const override { return EvalCurvatureInt(t, curvature); }
  virtual long EvalThirdDeriv(double t, VekMathVector2D& derivative) const;
  virtual long EvalFirstDerivInt(double t, double xy[2]) const;  // these three use finite differences unless overridden
  virtual long EvalSecondDerivInt(double t, double xy[2]) const;
  virtual long EvalThirdDerivInt(double t, double xy[2]) const;
  // Gives a vector towards the centre of curvature, as long as the curvature; unchanged on straight places.
  virtual long EvalCurvatureInt(double t, VekMathVector2D& curvature) const;

  // --- Turning, and circles that touch
  virtual long ComputeAngle(double from, double to, double& angle) const = 0;  // by which the tangent turns
  long ComputeAngleDefault(double from, double to, double& angle) const;       // from two tangents, in [0, 2 pi)
  // The distance from the start tangent to the parallel tangent of the end circle. Must start at the origin.
  virtual long ComputeShifting(double& shifting) const;
  virtual double ComputeShifting() const;
  // The circle of a radius that touches the curve at t, on its concave side or on the right of a straight one.
  virtual long ComputeCenterOfCircle(double t, double radius, VekMathPoint2D& centre) const;
  // Computes the circle of curvature at t; E_FAIL, without output, where the curve is straight. The orientation is that
  // of VekCivilInput_ClockOrientation, or -1.
  virtual long ComputeCircleData(double t, VekMathPoint2D& point, VekMathPoint2D& centre, double& radius,
                                 int& orientation) const;
  long ComputeEndCircleData(VekMathPoint2D& point, VekMathPoint2D& centre, double& radius, int& orientation) const;

  // --- Comparison, dump, record
  // Returns whether both are the same curve within rounding, after `place` was applied to this curve and `otherPlace`
  // to the other (null: no transformation). Writes differences to `out` unless that is null.
  bool Compare(const VekBasis2DCurveEvaluator* other, const VekMathTransformation2D* place,
               const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const;
  bool Compare(const VekBasis2DCurveEvaluator* other, VekOzmOutput* out) const {
    return Compare(other, nullptr, nullptr, out);
  }
  static void Dump(const VekBasis2DCurveEvaluator* evaluator, VekOzmOutput& out);  // reports a null pointer
  static void Stream(const VekBasis2DCurveEvaluator* evaluator, VekOzmStream& stream);
  // Returns a new evaluator, or null when the record names an unknown class.
  static VekBasis2DCurveEvaluator* UnStream(VekOzmStream& stream, VekSoftwareConfiguration* configuration,
                                            const VekTolerance& tolerance, VekGeoQBRScaleManager* scaleManager);

  // Returns the curve, or the point that it shrinks to, as new geometry on the plane; null when it can't be made. By
  // default an approximation.
  virtual VekGeometry* CreateGeometry(const VekCivilCurveEvaluatorImp* civil, VekSoftwareConfiguration* configuration,
                                      VekSurface* plane) const;
  // Creates the coordinates as functions where they are polynomials; null otherwise.
  virtual void CreateMathFunctionUV(VekMathFunctionX*& u, VekMathFunctionX*& v) const { u = v = nullptr; }
  // Draws how the third value of an element depends on the two others, for developers. Does nothing for most kinds.
  virtual void ParameterScan(VekGeoFactory*, VekCivilCurveDef::ParamType, VekCivilCurveDef::ParamType,
                             VekCivilCurveDef::ParamType) {}

  const VekTolerance& GetTolerance() const { return *tolerance_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.Get(); }

 protected:
  explicit VekBasis2DCurveEvaluator(const Data& data);
  VekBasis2DCurveEvaluator(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance);  // any domain
  // Takes over the domain of another evaluator.
  VekBasis2DCurveEvaluator(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                           const VekBasis2DCurveEvaluator* other);
  VekBasis2DCurveEvaluator(const VekBasis2DCurveEvaluator&) = default;

  virtual bool CompareDomains() const { return true; }
  virtual bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                           const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const = 0;
  virtual void DumpData(VekOzmOutput& out) const = 0;
  virtual void StreamData(VekOzmStream& stream) const = 0;
  // Computes where the start, the middle and the end of the domain lie on the plane; false without a plane or a domain.
  bool ComputeLimitParams(const VekSurface* plane, VekSurParam params[3], bool& isPoint) const;

 private:
  void Write(VekOzmStream& stream) const;

  VekConfigurationRef configuration_;
  const VekTolerance* tolerance_;
  bool hasDomain_ = false;
  double start_, end_;
};
