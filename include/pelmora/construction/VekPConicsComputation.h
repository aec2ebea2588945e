#pragma once

#include <array>
#include <vector>

#include "VekMathAxis2D.h"
#include "VekMathDirection2D.h"
#include "VekMathPoint2D.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekGeoQBRScaleManager;
class VekPCurve;
class VekSurface;

// Computes the conic in a parameter plane that fulfils five conditions. Conditions are points on the conic, given in
// its order, and tangents at these points. On request the conic is limited to the arc from the first point to the last.
//
// There is no result when several conics fulfil the conditions, when only a pair of lines does, or when the points lie
// on both branches of a hyperbola. With SetRelimitation, all points must also lie on one side of the chord. Created by
// CreatePConicsComputation (pelmora/factories/ConstructionFactories.h).
class PELMORA_EXPORT VekPConicsComputation : public VekGeoOperator {
 public:
  VekPConicsComputation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekSurface* surface);
  VekPConicsComputation(VekGeoFactory* factory, VekSurface* surface)
      : VekPConicsComputation(factory, nullptr, surface) {}
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Each call replaces the former definition. `triangle`: the start, the point where the tangents at both ends meet,
  // and the end; `point` must lie inside it. A point outside, or ends with the same tangent line, raise
  // VekGeoOpeInputError, and the former definition stays.
  virtual void SetPConicsDefinition(const VekMathPoint2D points[5]);
  virtual void SetPConicsDefinition(const VekMathPoint2D points[4], const VekMathVector2D& tangent, int index);
  // `ratio`: how far the conic reaches on the way from the middle of the chord (0) to the meeting point of the tangents
  // (1). 0.5: a parabola, less: an ellipse, more: a hyperbola.
  virtual void SetPConicsDefinition(const VekMathPoint2D triangle[3], const double& ratio);
  virtual void SetPConicsDefinition(const VekMathPoint2D triangle[3], const VekMathPoint2D& point);
  virtual void SetPConicsDefinition(const VekMathPoint2D ends[2], const VekMathDirection2D tangents[2],
                                    const VekMathPoint2D& point);
  virtual void SetSurface(VekSurface* surface) { surface_ = surface; }
  // With a triangle: how far `point` must lie from its sides, and may lie from a parabola. The model's resolution by
  // default.
  virtual void SetTolerance(double tolerance) { tolerance_ = tolerance; }
  virtual void SetRelimitation(uchar isOn) { isLimited_ = isOn; }
  virtual void SetCheckRelimitation(uchar isOn) { checksOrder_ = isOn; }  // refuses points out of arc order
  void SetParabolaFirst(uchar isOn) { isParabolaFirst_ = isOn; }  // prefers a parabola where one fits; on by default

  virtual VekPCurve* GetPConic();  // created in the factory by the first call; null when there is none
  // 1 when the conic runs from the first point to the last, or is unlimited; -1 when it runs the other way.
  virtual int GetOrientation() { return orientation_; }

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void ReadInput(VekOzmStream& stream, VekGeoQBRScaleManager* scale, short levelOfRuntime, short versionOfStream);
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  VekCheckDiagnostic CheckOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0

 private:
  enum Kind { None, Ellipse, Parabola, Hyperbola };
  // a x^2 + b x y + c y^2 + d x + e y + f = 0, about the middle of the points and in parts of their reach.
  using Coefficients = std::array<double, 6>;
  struct Unit {
    VekMathPoint2D middle;
    double size = 0;
  };
  struct Tangent {
    VekMathVector2D vector;
    int index;  // of its point
  };
  struct Definition {
    std::vector<VekMathPoint2D> triangle, points;
    std::vector<Tangent> tangents;
    VekMathPoint2D passing;  // with a triangle
    bool hasParallelTangents = false;
  };

  void CheckData(const VekMathPoint2D triangle[3], const VekMathPoint2D& point) const;
  static Definition MakeTriangle(const VekMathPoint2D triangle[3], const VekMathPoint2D& point);
  bool GetUnit(Unit& unit) const;
  void RunGeometric(const Unit& unit);
  void RunAnalytic(const Unit& unit);
  bool GetCoefficients(const Unit& unit, Coefficients& conic) const;
  double GetMisfit(const Unit& unit, const Coefficients& conic) const;  // of the worst point, as a length
  double GetTolerance(const Unit& unit) const;                          // for a parabola in place of another conic
  double GetAllowedMiss(const Unit& unit) const;                        // the same, from the point within a triangle
  bool ComputePParabola(const Unit& unit, const Coefficients& conic, double tolerance);
  bool ComputeOtherPConic(const Unit& unit, const Coefficients& conic);
  double GetParam(const VekMathPoint2D& point) const;  // as the factory takes it
  bool RelimitPConic();

  VekSurface* surface_;
  VekConfigurationRef configuration_;
  Definition definition_;
  double tolerance_;
  uchar isLimited_ = 0, checksOrder_ = 0, isParabolaFirst_ = 1;

  VekMathAxis2D axis_;
  Kind kind_ = None;
  double a_ = 0, b_ = 0;  // semi-axes; of a parabola, a is its parameter
  double range_[2] = {0, 0};
  int orientation_ = 1;
  VekPCurve* conic_ = nullptr;
};
