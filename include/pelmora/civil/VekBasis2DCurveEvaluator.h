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
// Derived classes supply the curve, this base what all of them share: the domain, curvature, circles that touch,
// comparison, record and dump. Evaluation reports by status (S_OK, 1 refused, E_FAIL) and raises nothing. Evaluators
// belong to whoever gets them and keep a plain pointer to their tolerance, which must outlive them. An evaluator is
// used by one thread at a time: some keep what they computed.
class PELMORA_EXPORT VekBasis2DCurveEvaluator : public Vek2DCurveEvaluator {
 public:
  // What the reader of a record passes to the class that the record names.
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

  // ---- Domain
  long GetDomain(double& start, double& end) const override;  // 1, outputs untouched, when none was set
  // Returns 1, and changes nothing, for a domain that leaves the current one, unless `force` is set.
  virtual long SetDomain(double start, double end, bool force);

  // ---- Evaluation
  long EvalFirstDeriv(double t, double xy[2]) const override { return EvalFirstDerivInt(t, xy); }
  long EvalSecondDeriv(double t, double xy[2]) const override { return EvalSecondDerivInt(t, xy); }
  long EvalThirdDeriv(double t, double xy[2]) const override { return EvalThirdDerivInt(t, xy); }
  long EvalPoint(double t, VekMathPoint2D& point) const override;
  long EvalTangent(double t, VekMathVector2D& tangent) const override;  // the first derivative
  long EvalCurvature(double t, double& curvature) const override;       // never negative; 1 after a failure
  long EvalCurvature(double t, VekMathVector2D& curvature) const override { return EvalCurvatureInt(t, curvature); }
  virtual long EvalThirdDeriv(double t, VekMathVector2D& derivative) const;
  virtual long EvalFirstDerivInt(double t, double xy[2]) const;  // these three: differences by default
  virtual long EvalSecondDerivInt(double t, double xy[2]) const;
  virtual long EvalThirdDerivInt(double t, double xy[2]) const;
  // Points to the centre of curvature, its length is the curvature. Untouched where the curve is straight.
  virtual long EvalCurvatureInt(double t, VekMathVector2D& curvature) const;

  // ---- Turning, and circles that touch
  virtual long ComputeAngle(double from, double to, double& angle) const = 0;  // by which the tangent turns
  long ComputeAngleDefault(double from, double to, double& angle) const;       // from two tangents, in [0, 2 pi)
  // The distance between the start tangent of an element at the origin and the parallel tangent of its end circle.
  virtual long ComputeShifting(double& shifting) const;
  virtual double ComputeShifting() const;
  // The centre of the circle with that radius that touches at t, on the concave side; right of a straight stretch.
  virtual long ComputeCenterOfCircle(double t, double radius, VekMathPoint2D& centre) const;
  // The circle of curvature; E_FAIL, and no output, where the curve is straight. The orientation is that of
  // VekCivilInput_ClockOrientation, or -1.
  virtual long ComputeCircleData(double t, VekMathPoint2D& point, VekMathPoint2D& centre, double& radius,
                                 int& orientation) const;
  long ComputeEndCircleData(VekMathPoint2D& point, VekMathPoint2D& centre, double& radius, int& orientation) const;

  // ---- Comparison, dump, record
  // Returns whether both are the same curve within rounding; differences are reported on the output, when there is one.
  // The transformations (null: none) place this curve and the other one before they are compared.
  bool Compare(const VekBasis2DCurveEvaluator* other, const VekMathTransformation2D* place,
               const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const;
  bool Compare(const VekBasis2DCurveEvaluator* other, VekOzmOutput* out) const {
    return Compare(other, nullptr, nullptr, out);
  }
  static void Dump(const VekBasis2DCurveEvaluator* evaluator, VekOzmOutput& out);  // null is reported
  static void Stream(const VekBasis2DCurveEvaluator* evaluator, VekOzmStream& stream);
  // Returns a new evaluator, or null when the record names an unknown class.
  static VekBasis2DCurveEvaluator* UnStream(VekOzmStream& stream, VekSoftwareConfiguration* configuration,
                                            const VekTolerance& tolerance, VekGeoQBRScaleManager* scaleManager);

  // Returns the curve, or the point that it shrinks to, as new geometry on the plane; null when it can't be made. By
  // default an approximation.
  virtual VekGeometry* CreateGeometry(const VekCivilCurveEvaluatorImp* civil, VekSoftwareConfiguration* configuration,
                                      VekSurface* plane) const;
  // The coordinates as new functions where they are polynomials; null otherwise.
  virtual void CreateMathFunctionUV(VekMathFunctionX*& u, VekMathFunctionX*& v) const { u = v = nullptr; }
  // Draws how the third value of an element depends on two others; for developers. Most kinds do nothing.
  virtual void ParameterScan(VekGeoFactory*, VekCivilCurveDef::ParamType, VekCivilCurveDef::ParamType,
                             VekCivilCurveDef::ParamType) {}

  const VekTolerance& GetTolerance() const { return *tolerance_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_.Get(); }

 protected:
  explicit VekBasis2DCurveEvaluator(const Data& data);
  VekBasis2DCurveEvaluator(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance);  // any domain
  // With the domain of another evaluator.
  VekBasis2DCurveEvaluator(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                           const VekBasis2DCurveEvaluator* other);
  VekBasis2DCurveEvaluator(const VekBasis2DCurveEvaluator&) = default;

  virtual bool CompareDomains() const { return true; }
  virtual bool CompareData(const VekBasis2DCurveEvaluator& other, const VekMathTransformation2D* place,
                           const VekMathTransformation2D* otherPlace, VekOzmOutput* out) const = 0;
  virtual void DumpData(VekOzmOutput& out) const = 0;
  virtual void StreamData(VekOzmStream& stream) const = 0;
  // The places of the start, the middle and the end of the domain on the plane; false without plane or domain.
  bool ComputeLimitParams(const VekSurface* plane, VekSurParam params[3], bool& isPoint) const;

 private:
  void Write(VekOzmStream& stream) const;

  VekConfigurationRef configuration_;
  const VekTolerance* tolerance_;
  bool hasDomain_ = false;
  double start_, end_;
};
