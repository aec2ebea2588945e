#pragma once

#include "VekNurbsData.h"
#include "VekPCurve.h"
#include "VekPolynomialArcs.h"

// A NURBS curve in the parameter plane of a surface. Control points count from 1.
class PELMORA_EXPORT VekPNurbs : public VekPCurve {
 public:
  static constexpr unsigned kType = 0x3750004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPNurbs"; }
  // Two numbers a control point; weights null when not rational. Wrong data raise VekGeometricObjectsInputError.
  VekPNurbs(VekGeoFactory* holder, VekSurface* surface, const VekKnotVector& knots, int isRational, const double* poles,
            const double* weights);

  int GetNumberOfControlPoints() const { return data_.GetNumberOfControlPoints(); }
  void GetOneControlPoint(int i, VekSurParam& p) const;
  double GetOneWeight(int i) const { return data_.GetWeight(i); }
  int IsRational() const { return data_.IsRational(); }
  void GetKeptLimits(VekCrvLimits& limits) const;  // the definition before it was extended
  const VekNurbsData& GetData() const { return data_; }
  void Redefine(const VekNurbsData& data);
  // Cuts the definition to the limits; arc numbers stay. Returns 1, or 0 when the limits lie outside of it.
  int Relimit(const VekCrvLimits& limits, int flag);

  const VekKnotVector* GetKnotVector() const override { return &data_.GetKnots(); }
  VekPCurve* CreateTransformed(VekGeoFactory* factory, VekSurface* target,
                               const VekMathTransformation2D& transformation,
                               VekMathTransformation1D& paramMap) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  void EvalLocalUV(int arc, double local, int orders, double* rows) const override;
  void EvalIntervalUV(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeRangeUV(int arc, double low, double high, double* lows, double* highs) const override;
  std::unique_ptr<VekCurveEquations> CreateEquationsUV() const override;
  std::unique_ptr<VekCurveEquations> CreateLinearImage(const VekMathPoint& origin, const VekMathVector& a,
                                                       const VekMathVector& b) const override;

 private:
  const VekPolynomialArcs& GetArcs() const;
  VekNurbsData data_;
  VekPublished<VekPolynomialArcs> arcs_;
};
