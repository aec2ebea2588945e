#pragma once

#include <memory>

#include "VekMathNurbsMultiForm.h"

class VekCrvLimits;
class VekCurve;
class VekFrFNurbsBipar;
class VekGeoFactory;
class VekMathSetOfPointsND;
class VekNurbsCurve;
class VekPNurbs;
class VekSoftwareConfiguration;
class VekSurface;

// Curves taken out of the container to be edited as NURBS, and put back.
//
// Knot edits and degree raising do not move the curve; removal and degree lowering say how far they may. Lists of new
// objects are arrays of the caller's, deleted with delete[]. Wrong data raise VekGeometricObjectsInputError.
class PELMORA_EXPORT VekFrFNurbsMultiForm : public VekMathNurbsMultiForm {
 public:
  // A configuration may stand first in each constructor; it is only kept and passed on.
  VekFrFNurbsMultiForm(const VekMathSetOfPoints& poles, int isRational, const VekKnotVector& knots, int dim,
                       int nbForms, const double* weights, const VekTolerance& tolerance);
  // Converts a NURBS curve, p-NURBS, spline, p-spline, line, p-line or conic, over the limits; null: the whole curve.
  // P-curves give (u, v, 0).
  VekFrFNurbsMultiForm(const VekCurve* curve, const VekCrvLimits* limits, const VekTolerance& tolerance);
  // Hermite data, one row for each distinct knot, three coordinates a row. Degree 5, or the knot vector's when higher;
  // inner multiplicity degree - 2, whatever the knot vector held.
  VekFrFNurbsMultiForm(const VekKnotVector& knots, const VekMathSetOfPointsND& points, const VekMathSetOfPointsND& d1,
                       const VekMathSetOfPointsND& d2, const VekTolerance& tolerance);
  // The rows (direction 1: curves along u) or columns (2) of control points of a surface as forms.
  VekFrFNurbsMultiForm(const VekFrFNurbsBipar& surface, int direction, const VekTolerance& tolerance);
  // Joins pieces end to end. The first keeps its parameters, the others follow with their spans; lower degrees are
  // raised; the points at a junction may lie apart by the gap and are averaged.
  VekFrFNurbsMultiForm(const VekFrFNurbsMultiForm* const* pieces, int n, double gap, const VekTolerance& tolerance);
  VekFrFNurbsMultiForm(const VekMathNurbsMultiForm& first, const VekMathNurbsMultiForm& second, double gap,
                       int option = 0);
  VekFrFNurbsMultiForm(const VekFrFNurbsMultiForm&) = default;
  VekFrFNurbsMultiForm& operator=(const VekFrFNurbsMultiForm&) = default;

  VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekMathSetOfPoints& poles, int isRational,
                       const VekKnotVector& knots, int dim, int nbForms, const double* weights,
                       const VekTolerance& tolerance);
  VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekCurve* curve, const VekCrvLimits* limits,
                       const VekTolerance& tolerance);
  VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekKnotVector& knots,
                       const VekMathSetOfPointsND& points, const VekMathSetOfPointsND& d1,
                       const VekMathSetOfPointsND& d2, const VekTolerance& tolerance);
  VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekFrFNurbsBipar& surface, int direction,
                       const VekTolerance& tolerance);
  VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekFrFNurbsMultiForm* const* pieces, int n,
                       double gap, const VekTolerance& tolerance);
  VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekMathNurbsMultiForm& first,
                       const VekMathNurbsMultiForm& second, double gap, int option = 0);
  VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekFrFNurbsMultiForm& other);

  int IsLimited() const { return limited_; }  // limits narrower than the knots were set
  void GetLimits(double& low, double& high) const;
  void SetLimits(double low, double high);
  int GetIndexOffset() const { return knots_.GetIndexOffset(); }
  void SetIndexOffset(int offset) { knots_.SetIndexOffset(offset); }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return configuration_; }
  void SetSoftwareConfiguration(VekSoftwareConfiguration* configuration) { configuration_ = configuration; }

  // Raises an existing knot to that multiplicity, or inserts a new knot with it. A value within `tol` of a knot is that
  // knot.
  void KnotInsertion(double value, int multiplicity, double tol);
  void MultipleKnotInsertion(const double* values, const int* multiplicities, int n, double tol);
  // Removes a knot up to `times` times while the curve stays within the tolerance. Returns how often it did.
  int NaturalKnotRemoval(double knot, int times);
  void IncreaseDegree(int by);
  // The nearest curve of lower degree, or on other knots, whose range it takes over, by least squares. The ends stay,
  // and so do the derivatives there up to the orders `left` and `right` (0 to 2).
  void DecreaseDegree(int by, int left, int right);
  void ChangeKnotVector(const VekKnotVector& knots, int left, int right);
  void ActiveSplit(const double ends[2], double tol);  // keeps the part between the two values
  void Invert();                                       // reverses the sense: low and high parameters stay
  void AddForms(const VekFrFNurbsMultiForm& other);    // on the same knots
  void InvertForms();                                  // last form first
  VekFrFNurbsMultiForm* GetOneForm(int form) const;    // new, from 1

  VekNurbsCurve* ConvertToNurbsCurve(VekGeoFactory* factory) const;  // the first form
  VekPNurbs* ConvertToPNurbs(VekGeoFactory* factory, VekSurface* surface) const;
  // Pieces that are C2 inside, cut where the curve is not. With tol >= 0, a break is smoothed instead of cut if that
  // moves the curve by no more than `tol`; -1 allows no deformation.
  VekNurbsCurve** ConvertToC2NurbsCurves(VekGeoFactory* factory, int& n, double tol) const;
  VekPNurbs** ConvertToC2PNurbs(VekGeoFactory* factory, VekSurface* surface, int& n, double tol) const;
  VekFrFNurbsMultiForm** ConvertToContinuousNurbsMultiFormes(int order, int& n) const;
  // Write the first form back into a curve in place. Option 1 keeps the curve's current limits where they still fit.
  void SetGlobalNurbsCurve(VekNurbsCurve* curve, int option) const;
  void SetGlobalPNurbs(VekPNurbs* curve, int option) const;
  // Write back an extended curve: parameters on the old part stay valid, the offsets give the length that was added.
  void ExtrapolANurbsCurve(VekNurbsCurve* curve) const;
  void ExtrapolAPNurbs(VekPNurbs* curve) const;

 private:
  VekFrFNurbsMultiForm(const VekMathNurbsMultiForm& other, int) : VekMathNurbsMultiForm(other) {}
  // All forms as columns of one spline, weighted when rational.
  VekBSpline ToSpline() const;
  void FromSpline(const VekBSpline& spline);  // arc numbers stay
  void FromCurve(const VekCurve& curve, const VekCrvLimits* limits);
  void FromData(const VekNurbsData& data);
  void Append(const VekMathNurbsMultiForm& next, double gap);
  double GetRemovalTolerance(double distance) const;  // in the weighted coordinates of ToSpline
  double GetReach() const;  // the largest distance of a control point from the origin
  std::vector<std::unique_ptr<VekFrFNurbsMultiForm>> SplitAtBreaks(int order, double deformation) const;
  VekSoftwareConfiguration* configuration_ = nullptr;
  int limited_ = 0;
  double low_ = 0, high_ = 0;
};

// Arc polynomials to control points: coefficients[arc][power][coordinate] in the arcs' local values,
// poles[point][coordinate] on the knots.
PELMORA_EXPORT void FromPolynomialBasisToNurbsBasis(const VekKnotVector& knots, const double* coefficients, int dim,
                                                    double* poles);
