#pragma once

#include "VekCivilHorizParamSet.h"
#include "VekMathDirection2D.h"
#include "VekMathTransformation2D.h"
#include "pelmora/civil/VekCivilCurveDataImp.h"

class VekBasis2DCurveEvaluator;
class VekGeoFactory;
class VekPCurve;
class VekSurface;
class VekUnicodeString;

// The definition of a transition of a horizontal alignment: some of its five values, from which the others are solved,
// and its position. A2 is the radius at the end times the length; the angle is that by which the tangent turns; the
// shifting is the distance between the start tangent and the parallel tangent of the end circle.
//
// ComputeMainParams solves it once; a failed element keeps its status until Reset. Nothing here raises an error.
class VekCivilHorizCurveDataImp : public VekCivilCurveDataImp {
 public:
  using ParamType = VekCivilCurveDef::ParamType;

  // Whether the curvature of a kind is a law of its length. Older configurations have clothoids of their own.
  static bool IsThetaSpiralType(VekSoftwareConfiguration* configuration, VekCivilCurveType type, bool forceClothoid);
  static bool IsCartesianType(VekCivilCurveType type);  // given as y(x)
  bool IsThetaSpiralType(bool forceClothoid) const {
    return IsThetaSpiralType(GetSoftwareConfiguration(), GetCivilCurveType(), forceClothoid);
  }
  static VekUnicodeString StringFromParamValue(CheckParamValue status);

  int IsAKindOf(const char* name) const override;
  const char* IsA() const override { return "VekCivilHorizCurveDataImp"; }
  virtual VekCivilHorizCurveDataImp* Clone() const = 0;
  void Reset() override;  // forgets the results

  CheckParamValue ComputeMainParams();
  CheckParamValue ComputeMainParams(double& a2, double& length);
  CheckParamValue GetStatus() const { return status_; }

  // --- Results
  bool GetParam(ParamType type, double& value) const;
  void GetParam(VekCivilHorizParam& param) const { param = computed_[param.GetType()]; }
  // Null for what is not wanted. E_FAIL when one is not there.
  long GetParams(double* a2, double* length, double* radius, double* angle, double* shifting) const;
  double GetMinDomain() const { return start_; }
  double GetMaxDomain() const { return end_; }
  // Moves the curve from its own frame, where it starts along x; false before it was solved.
  bool GetTransformation(VekMathTransformation2D& placement) const;
  bool GetPosition(VekMathPoint2D& start) const;
  bool GetPosition(VekMathPoint2D& start, VekMathDirection2D& direction, VekMathDirection2D& normal) const;
  // The new placed curve: S_OK; null for a point. E_NOTIMPL for a kind that the element does not support.
  virtual long CreateEvaluator(VekBasis2DCurveEvaluator*& evaluator) const = 0;

  // --- Inputs
  // The circle that the curve starts (else: ends) on, with the sense of the curve there; the line that it starts on.
  virtual bool GetInputData_Circle(bool first, VekMathPoint2D& centre, double& radius, int& orientation) const;
  virtual bool GetInputData_Line(VekMathPoint2D& point, VekMathDirection2D& direction) const;
  virtual bool StartsOnCircle() const { return false; }
  virtual bool IsBetweenCircles() const { return false; }
  virtual bool IsRadiusAtStart() const { return false; }       // the RADIUS is that of the start
  virtual bool CountsFromInflection() const { return false; }  // domain and LENGTH

  // --- Comparison, for developers
  // Whether the values given were kept.
  static bool ValidateCivilCurveData(const VekTolerance& tolerance, const VekCivilHorizCurveDataImp* data);
  bool CompareComputedParams(const VekCivilHorizCurveDataImp* reference, bool compareStart, bool compareEnd,
                             VekOzmOutput* out) const;
  virtual void Visualize(VekGeoFactory* factory, const VekSurface* plane) const = 0;  // draws what it was made from

  // Null for an unknown class.
  static VekCivilHorizCurveDataImp* UnStream(VekOzmStream& stream, int version, const char* name,
                                             const Context& context);

 protected:
  struct Frame {
    VekMathPoint2D point;
    VekMathVector2D direction, side;
  };
  // The data that the reader of a record passes to the concrete class.
  struct Record {
    VekOzmStream& stream;
    const Context& context;
    VekCivilCurveType type;
    const VekCivilHorizParamSet& inputs;
    int version;
    const char* name;  // of the class
    double ReadLength() const;
    VekMathPoint2D ReadPoint() const;
    VekMathVector2D ReadVector() const;  // a direction: not scaled
    int ReadInteger() const;
  };

  VekCivilHorizCurveDataImp(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance,
                            VekCivilCurveType type, const VekCivilHorizParamSet& inputs = {});
  VekCivilHorizCurveDataImp(const VekCivilHorizCurveDataImp&) = default;

  // Fills the computed values and the domain; the inputs were checked.
  virtual CheckParamValue Solve() = 0;
  virtual bool GetPositionInt(Frame& frame) const = 0;  // of a solved element
  virtual void StreamInputs(VekOzmStream& stream) const = 0;

  virtual CheckParamValue CheckParamsInput() const;
  virtual bool AllowNegativeParameter_SHIFT() const { return false; }
  virtual short GetNumberExpectedParams() const { return VekCivilHorizParamSet::kParams; }

  const VekCivilHorizParamSet& GetInputs() const { return inputs_; }
  void SetInputs(const VekCivilHorizParam& a, const VekCivilHorizParam& b);  // in place of all others
  void Store(ParamType type, double value);                                  // as computed; not a number leaves it out
  void StoreDomain(double start, double end) { start_ = start, end_ = end; }
  double Computed(ParamType type) const { return computed_[type].GetValue(); }

  bool CompareInt(const VekCivilCurveDataImp& other, VekOzmOutput* out) const override;
  void DumpData(VekOzmOutput& out) const override;
  void StreamProtected(VekOzmStream& stream) const override;
  static VekPCurve* DrawCircle(VekGeoFactory* factory, const VekSurface* plane, const VekMathPoint2D& centre,
                               double radius);
  static VekPCurve* DrawLine(VekGeoFactory* factory, const VekSurface* plane, const VekMathPoint2D& origin,
                             const VekMathVector2D& direction, const VekMathPoint2D& near, double size);

 private:
  CheckParamValue ComputeParamsInt();
  CheckParamValue ComputeParamsFromZero();
  CheckParamValue CheckParamsComputed() const;
  CheckParamValue CheckParamsDomain(const VekCivilHorizParamSet& set) const;
  bool ComputeTransformation();

  VekCivilHorizParamSet inputs_, computed_;
  double start_, end_;
  VekMathTransformation2D placement_;
  bool isPlaced_ = false;
  CheckParamValue status_ = VekCivilCurveDef::NotComputed;
};
