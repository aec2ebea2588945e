#pragma once

#include "VekCurve.h"
#include "VekSplineNodes.h"

// An interpolating quintic spline: exact in point, first and second derivative at each node. Knot i is node i.
//
// Nodes count from 1 at the first node of the initial definition; those that an extension adds before it are 0, -1 ...
//
// A closed outline, whose last point is its first one, has a kink there unless its points come in a
// VekMathSetOfPointsNDTwoTangents with the same tangent at both ends. Measured points should lie much farther apart than
// they are inexact, as the curve follows each error: take every tenth, say. examples/lens_in_a_frame.cpp does both.
class PELMORA_EXPORT VekSplineCurve : public VekCurve {
 public:
  static constexpr unsigned kType = 0x3800003;
  int IsATypeOf(unsigned type) const override { return type == kType || VekCurve::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSplineCurve"; }
  // The offsets count the nodes that extensions had added at the start and at the end.
  VekSplineCurve(VekGeoFactory* holder, const VekSplineData& data, int leftOffset = 0, int rightOffset = 0,
                 int isPeriodic = 0);

  int GetNumberOfPoints() const { return nodes_.GetNumberOfNodes(); }
  void GetOnePoint(int i, VekMathPoint& point) const;
  void GetOneTangent(int i, VekMathVector& tangent) const;
  void GetOneSecondDeriv(int i, VekMathVector& secondDeriv) const;
  double GetOneParam(int i) const;
  int HasTangentAt(VekCrvSide side) const;                           // its derivative there is not null
  int IsLinearExtensionRefused() const { return isPeriodic_; }       // 0 except for periodic definitions
  int IsExtrapolated(VekCrvSide side) const;                         // nodes were added there
  int GetKind() const { return 5; }                                  // quintic Hermite arcs
  const VekSplineData& GetData() const { return nodes_.GetData(); }  // nodes from 0
  // Adds nodes by parameter, before the first or after the last. ix, iy and iz are the columns of the coordinates in
  // the three sets, from 0; -1: no such column, the coordinate is 0. A row on an end node replaces its data, but the
  // second derivative only when point or first derivative change. Old parameters stay valid.
  void AddPoints(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points, const VekMathSetOfPointsND& d1,
                 const VekMathSetOfPointsND& d2, int ix, int iy, int iz);

  const VekKnotVector* GetKnotVector() const override { return &nodes_.GetKnots(); }
  void GetArcBox(int arc, VekMathBox& box) const override;
  void EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const override;
  void Write(VekGeometryWriter& out) const override;

 protected:
  void EvalLocal(int arc, double local, int orders, double* rows) const override;
  void EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const override;
  void ComputeBox(int arc, double low, double high, VekMathBox& box) const override;
  std::unique_ptr<VekCurveEquations> CreateEquations() const override;

 private:
  int Node(int i) const;  // rank from 0; one that does not exist raises the input error
  VekSplineNodes nodes_;
  int isPeriodic_;
};
