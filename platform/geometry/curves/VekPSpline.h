#pragma once

#include "VekPCurve.h"
#include "VekSplineNodes.h"

// An interpolating quintic spline in the parameter plane of a surface, exact in (u, v) and two derivatives at each
// node.
//
// Nodes always count 1 ... n, renumbered after an extension at the start. Setters may leave parameters out of order for
// a while; the arcs are made anew at the next evaluation.
class PELMORA_EXPORT VekPSpline : public VekPCurve {
 public:
  static constexpr unsigned kType = 0x3770004;
  int IsATypeOf(unsigned type) const override { return type == kType || VekPCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekPSpline"; }
  VekPSpline(VekGeoFactory* holder, VekSurface* surface, const VekSplineData& data, int leftOffset = 0,
             int rightOffset = 0, int isPeriodic = 0);

  int GetNumberOfPoints() const { return nodes_.GetNumberOfNodes(); }
  void GetOnePoint(int i, VekSurParam& p) const;
  void GetOneTangent(int i, VekMathVector2D& tangent) const;
  void GetOneSecondDeriv(int i, VekMathVector2D& secondDeriv) const;
  double GetOneParam(int i) const;
  int HasTangentAt(VekCrvSide side) const;                           // its derivative there is not null
  int IsLinearExtensionRefused() const { return isPeriodic_; }       // 0 except for periodic definitions
  int IsExtrapolated(VekCrvSide side) const;                         // nodes were added there
  int GetKind() const { return 5; }                                  // quintic Hermite arcs
  const VekSplineData& GetData() const { return nodes_.GetData(); }  // nodes from 0
  void GetParams(const double*& values, short& count) const;         // borrowed, from 0

  void SetOneParam(int i, double value);
  void SetOnePoint(int i, const VekSurParam& p);
  void SetOneTangent(int i, const VekMathVector2D& tangent);
  void SetOneSecondDeriv(int i, const VekMathVector2D& secondDeriv);
  // As for spline curves; iu and iv are the columns of the two coordinates.
  void AddPoints(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points, const VekMathSetOfPointsND& d1,
                 const VekMathSetOfPointsND& d2, int iu, int iv);
  // Cuts the definition to the limits; arc numbers stay. Returns 1, or 0 when the limits lie outside of it.
  int Relimit(const VekCrvLimits& limits, int flag);

  const VekKnotVector* GetKnotVector() const override { return &nodes_.GetKnots(); }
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
  int Node(int i) const;
  void NodesChanged(const VekCrvLimits& before, const VekCrvLimits& current);  // limits from before the change
  void SetOneRow(std::vector<double> VekSplineData::*column, int i, double u, double v);
  VekSplineNodes nodes_;
  int isPeriodic_;
};
