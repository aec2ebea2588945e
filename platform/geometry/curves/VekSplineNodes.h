#pragma once

#include <memory>

#include "VekKnotVector.h"
#include "VekPolynomialArcs.h"
#include "VekSplineData.h"

// The node table behind spline curves and p-splines: edits of nodes, extension at either end, and the quintic arcs,
// which are made anew at the first evaluation after an edit. Between edits parameters may lie out of order.
class VekSplineNodes {
 public:
  explicit VekSplineNodes(VekSplineData data, int leftOffset = 0, int rightOffset = 0);

  const VekSplineData& GetData() const { return data_; }
  const VekKnotVector& GetKnots() const { return knots_; }
  int GetNumberOfNodes() const { return data_.GetNumberOfNodes(); }
  // Nodes from 0.
  const double* GetPoint(int i) const { return data_.points.data() + i * data_.coordinates; }
  const double* GetFirstDeriv(int i) const { return data_.d1.data() + i * data_.coordinates; }
  const double* GetSecondDeriv(int i) const { return data_.d2.data() + i * data_.coordinates; }
  void SetParam(int i, double value);
  void SetRow(std::vector<double> VekSplineData::*column, int i, const double* values);

  // Rows by parameter, before the first node, after the last, or on an end node, whose second derivative stays unless
  // its point or first derivative changes. A row strictly inside replaces the node of its parameter or raises the input
  // error.
  void AddPoints(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points, const VekMathSetOfPointsND& d1,
                 const VekMathSetOfPointsND& d2, const int* columns);
  // Cuts the definition to a range of parameters; arc numbers stay. 0 when the range lies outside it by more than the
  // tolerance, or is empty.
  int Relimit(double low, double high, double tolerance);

  const VekPolynomialArcs& GetArcs() const {
    return arcs_.Get([this] { return CreateArcs(); });
  }
  std::unique_ptr<const VekPolynomialArcs> TakeArcs() { return arcs_.Take(); }

 private:
  std::unique_ptr<VekPolynomialArcs> CreateArcs() const;
  void UpdateKnots(int leftOffset, int rightOffset);
  void InsertNode(int i, double param, const double* point, const double* d1, const double* d2);
  VekSplineData data_;
  VekKnotVector knots_;
  VekPublished<VekPolynomialArcs> arcs_;
};
