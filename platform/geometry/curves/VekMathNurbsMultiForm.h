#pragma once

#include <memory>
#include <vector>

#include "VekCrvEvalCommand.h"
#include "VekKnotVector.h"
#include "VekMathPoint.h"
#include "VekNurbsData.h"
#include "VekPolynomialArcs.h"
#include "VekTolerance.h"

class VekMathFunctionX;
class VekMathPolynomX;
class VekMathSetOfPoints;
class VekMathVector;

// A family of curves ("forms") on one knot vector, of 1 to 3 coordinates, rational or not. A value object, outside any
// container. Control points are cartesian, stored point by point, all forms of a point together; ranks and forms count
// from 1 except where said.
class PELMORA_EXPORT VekMathNurbsMultiForm : public VekPooled {
 public:
  // sets[form][point]; weights in the order of the control points: all forms of the first point, then of the second ...
  // Data that do not fit the knots raise VekGeometricObjectsInputError.
  VekMathNurbsMultiForm(const VekMathSetOfPoints* const* sets, int isRational, const VekKnotVector& knots, int dim,
                        int nbForms, const double* weights, const VekTolerance& tolerance);
  virtual ~VekMathNurbsMultiForm();

  const VekKnotVector* GetKnotVector() const { return &knots_; }
  int GetDimension() const { return dim_; }
  int GetNumberOfForms() const { return forms_; }
  int IsRational() const { return !weights_.empty(); }
  int GetNumberOfCPs() const { return static_cast<int>(points_.size()) / forms_; }
  const VekMathPoint* GetControlPoints() const { return points_.data(); }
  const double* GetWeights() const { return weights_.empty() ? nullptr : weights_.data(); }
  void GetOneControlPoint(int i, int form, VekMathPoint& point) const;
  void SetOneControlPoint(int i, int form, const VekMathPoint& point);
  double GetOneWeight(int i, int form) const;  // 1 when not rational

  // Polynomials of the local value, one an arc, written into arrays of the caller, who deletes them. `form` counts from
  // 0. Rational: numerators and weight, otherwise w (which may be null) gets null. Returns the number of arcs.
  int GetEquations(int form, VekMathPolynomX** x, VekMathPolynomX** y, VekMathPolynomX** z, VekMathPolynomX** w) const;
  int GetEquations(int form, VekMathFunctionX** x, VekMathFunctionX** y, VekMathFunctionX** z,
                   VekMathFunctionX** w) const;
  // Functions of the global parameter; the caller deletes them. `form` counts from 0.
  void GetGlobalEquation(int form, VekMathFunctionX*& x, VekMathFunctionX*& y, VekMathFunctionX*& z) const;
  void Eval(const double& local, int arc, VekCrvEvalCommand command, VekMathPoint* point, VekMathVector* d1 = nullptr,
            VekMathVector* d2 = nullptr, int form = 1) const;
  void ChangeParametricSpace(double low, double high);  // stretches the knots onto [low, high]
  double GetPolygonLength(int form = 1) const;
  // One form as data of a curve, with the first coordinates only.
  VekNurbsData GetData(int form, int coordinates) const;

 protected:
  VekMathNurbsMultiForm(const VekKnotVector& knots, int dim, int nbForms, const VekTolerance& tolerance);
  // Poles point by point, all forms of a point together, and their weights in the same order.
  VekMathNurbsMultiForm(const VekMathSetOfPoints& poles, int isRational, const VekKnotVector& knots, int dim,
                        int nbForms, const double* weights, const VekTolerance& tolerance);
  void Check() const;
  void Changed() { arcs_.Drop(); }                   // after every edit
  const VekPolynomialArcs& GetArcs(int form) const;  // from 1
  VekMathNurbsMultiForm(const VekMathNurbsMultiForm&) = default;
  VekMathNurbsMultiForm& operator=(const VekMathNurbsMultiForm&) = default;

  VekKnotVector knots_;
  int dim_, forms_;
  std::vector<VekMathPoint> points_;
  std::vector<double> weights_;  // one a control point and form; empty when not rational
  VekTolerance tolerance_;

 private:
  // Evaluation tables, one a form, made on first use; a copy makes its own.
  struct Arcs {
    VekPublished<std::vector<std::unique_ptr<VekPolynomialArcs>>> tables;
    Arcs() = default;
    Arcs(const Arcs&) {}
    Arcs& operator=(const Arcs&) {
      Drop();
      return *this;
    }
    void Drop() { tables.Take(); }
  };
  Arcs arcs_;
};
