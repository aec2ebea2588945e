#pragma once

#include "VekCurve.h"
#include "VekNurbsData.h"
#include "VekPolynomialArcs.h"

// A NURBS curve; its parameter is that of its knots. Control points are cartesian and count from 1.
class PELMORA_EXPORT VekNurbsCurve : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3600003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekNurbsCurve"; }
  // Three numbers a control point; weights null when the curve is not rational. Data that make no curve raise
  // VekGeometricObjectsInputError: counts that do not fit the knots, numbers that are not finite, weights not above 0.
  VekNurbsCurve(VekGeoFactory* holder, const VekKnotVector& knots, int isRational, const double* poles,
                const double* weights);

  int GetNumberOfControlPoints() const { return data_.GetNumberOfControlPoints(); }
  void GetOneControlPoint(int i, VekMathPoint& point) const;
  double GetOneWeight(int i) const { return data_.GetWeight(i); }  // 1 when not rational
  int IsRational() const { return data_.IsRational(); }
  void GetKeptLimits(VekCrvLimits& limits) const;  // the definition before it was extended
  const VekNurbsData& GetData() const { return data_; }
  // A new definition in place. Older parameters stay valid when the index offsets of the knots are right.
  void Redefine(const VekNurbsData& data);

  const VekKnotVector* GetKnotVector() const override { return &data_.GetKnots(); }
  int GetContinuityAcrossArcs() const override { return standsStill_ ? 0 : VekCurve::GetContinuityAcrossArcs(); }
  void GetArcBox(int arc, VekMathBox& box) const override;
  void EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeBox(int arc, double low, double high, VekMathBox& box) const override;
  std::unique_ptr<VekCurveEquations> CreateEquations() const override;

 private:
  const VekPolynomialArcs& GetArcs() const;
  bool StandsStill() const;

  VekNurbsData data_;
  bool standsStill_;  // in a corner
  VekPublished<VekPolynomialArcs> arcs_;
};
