/*
 * Keeps the control points of several curves on one knot vector in a single array and works on one
 * form at a time. Both filling constructors delegate to the one that takes the shape, add points
 * and weights, then call Check. Evaluation and equations go through GetArcs, which turns each form
 * into a table by way of GetData on first use. Edits of points or knots must end in Changed, or
 * later calls would go on using tables of the old definition.
 */
#include "VekMathNurbsMultiForm.h"

#include "VekGeometricObjectsInputError.h"
#include "VekMathFractionX.h"
#include "VekMathFractionXDel.h"
#include "VekMathPiecewiseXDel.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathVector.h"

VekMathNurbsMultiForm::VekMathNurbsMultiForm(const VekKnotVector& knots, int dim, int nbForms,
                                             const VekTolerance& tolerance)
    : knots_(knots), dim_(dim), forms_(nbForms), tolerance_(tolerance) {}

// A set may hold more points than the knots need; the rest is ignored. The outer loop runs over
// points, so sets A and B are stored as A1, B1, A2, B2. Weights must number control points times
// forms, and are ignored unless isRational is set.
VekMathNurbsMultiForm::VekMathNurbsMultiForm(const VekMathSetOfPoints* const* sets, int isRational,
                                             const VekKnotVector& knots, int dim, int nbForms, const double* weights,
                                             const VekTolerance& tolerance)
    : VekMathNurbsMultiForm(knots, dim, nbForms, tolerance) {
  const int n = knots.GetNumberOfControlPoints();
  for (int form = 0; form < nbForms; ++form)
    if (!sets[form] || sets[form]->GetSize() < n)
      VekGeometricObjectsInputError::Raise("The control points do not suit the knots");
  for (int i = 0; i < n; ++i)
    for (int form = 0; form < nbForms; ++form) points_.push_back((*sets[form])[i]);
  if (isRational && weights) weights_.assign(weights, weights + points_.size());
  Check();
}

VekMathNurbsMultiForm::VekMathNurbsMultiForm(const VekMathSetOfPoints& poles, int isRational,
                                             const VekKnotVector& knots, int dim, int nbForms, const double* weights,
                                             const VekTolerance& tolerance)
    : VekMathNurbsMultiForm(knots, dim, nbForms, tolerance) {
  const int n = knots.GetNumberOfControlPoints() * nbForms;
  if (poles.GetSize() < n) VekGeometricObjectsInputError::Raise("The control points do not suit the knots");
  for (int i = 0; i < n; ++i) points_.push_back(poles[i]);
  if (isRational && weights) weights_.assign(weights, weights + points_.size());
  Check();
}

VekMathNurbsMultiForm::~VekMathNurbsMultiForm() = default;

void VekMathNurbsMultiForm::Check() const {
  // Without this test a count of forms below 1 would pass, as the loop below would not run.
  if (dim_ < 1 || dim_ > 3 || forms_ < 1)
    VekGeometricObjectsInputError::Raise("The dimension of a NURBS is not 1 to 3");
  for (int form = 1; form <= forms_; ++form) GetData(form, dim_).Check();
}

void VekMathNurbsMultiForm::GetOneControlPoint(int i, int form, VekMathPoint& point) const {
  if (i < 1 || i > GetNumberOfCPs() || form < 1 || form > forms_)
    VekGeometricObjectsInputError::Raise("There is no control point of that rank");
  point = points_[static_cast<size_t>(i - 1) * forms_ + form - 1];
}

void VekMathNurbsMultiForm::SetOneControlPoint(int i, int form, const VekMathPoint& point) {
  VekMathPoint old;
  GetOneControlPoint(i, form, old);
  points_[static_cast<size_t>(i - 1) * forms_ + form - 1] = point;
  Changed();
}

double VekMathNurbsMultiForm::GetOneWeight(int i, int form) const {
  VekMathPoint point;
  GetOneControlPoint(i, form, point);
  return weights_.empty() ? 1 : weights_[static_cast<size_t>(i - 1) * forms_ + form - 1];
}

// Steps through the points by forms_ from form - 1 on: with 2 forms, form 2 takes indices 1, 3, 5.
// Coordinates from dim_ upwards are filled with 0, so a flat family can be given out with 3
// coordinates.
VekNurbsData VekMathNurbsMultiForm::GetData(int form, int coordinates) const {
  std::vector<double> poles, weights;
  for (size_t i = form - 1; i < points_.size(); i += forms_) {
    for (int c = 0; c < coordinates; ++c) poles.push_back(c < dim_ ? points_[i][c] : 0);
    if (!weights_.empty()) weights.push_back(weights_[i]);
  }
  return VekNurbsData(knots_, coordinates, poles.data(), weights_.empty() ? nullptr : weights.data());
}

const VekPolynomialArcs& VekMathNurbsMultiForm::GetArcs(int form) const {
  if (form < 1 || form > forms_) VekGeometricObjectsInputError::Raise("There is no form of that rank");
  // All forms are built together on the first call for one of them. The reference holds only until
  // Changed drops the tables.
  return *arcs_.tables.Get([this] {
    auto tables = std::make_unique<std::vector<std::unique_ptr<VekPolynomialArcs>>>();
    for (int k = 1; k <= forms_; ++k) tables->push_back(VekPolynomialArcs::FromNurbs(GetData(k, dim_)));
    return tables;
  })[form - 1];
}

int VekMathNurbsMultiForm::GetEquations(int form, VekMathPolynomX** x, VekMathPolynomX** y, VekMathPolynomX** z,
                                        VekMathPolynomX** w) const {
  const VekPolynomialArcs& table = GetArcs(form + 1);
  const int arcs = table.GetNumberOfArcs(), degree = table.GetDegree();
  VekMathPolynomX** const columns[4] = {x, y, z, w};
  std::vector<double> c(4 * static_cast<size_t>(degree + 1));
  for (int i = 0; i < arcs; ++i) {
    table.GetPowerCoefficients(i + table.GetFirstArc(), c.data());
    for (int k = 0; k < 4; ++k) {
      if (!columns[k]) continue;
      // Each coordinate has degree + 1 coefficients in a row, and the weight follows the last real
      // coordinate: with dim_ 2 and degree 3 it starts at 2 * 4 = 8.
      const double* column = c.data() + static_cast<size_t>(k == 3 ? dim_ : k) * (degree + 1);
      if (k == 3)
        columns[k][i] = IsRational() ? new VekMathPolynomX(degree, column) : nullptr;
      else
        columns[k][i] = k < dim_ ? new VekMathPolynomX(degree, column) : new VekMathPolynomX();
    }
  }
  return arcs;
}

int VekMathNurbsMultiForm::GetEquations(int form, VekMathFunctionX** x, VekMathFunctionX** y, VekMathFunctionX** z,
                                        VekMathFunctionX** w) const {
  const int arcs = knots_.GetNumberOfArcs();
  VekMathFunctionX** const columns[4] = {x, y, z, w};
  // An array of polynomial pointers cannot pass for an array of function pointers, so the
  // polynomials land here and are converted one by one.
  std::vector<VekMathPolynomX*> made[4];
  VekMathPolynomX** at[4];
  for (int k = 0; k < 4; ++k) made[k].resize(arcs), at[k] = columns[k] ? made[k].data() : nullptr;
  GetEquations(form, at[0], at[1], at[2], at[3]);
  for (int k = 0; k < 4; ++k)
    for (int i = 0; columns[k] && i < arcs; ++i) columns[k][i] = made[k][i];
  return arcs;
}

void VekMathNurbsMultiForm::GetGlobalEquation(int form, VekMathFunctionX*& x, VekMathFunctionX*& y,
                                              VekMathFunctionX*& z) const {
  const int arcs = knots_.GetNumberOfArcs();
  std::vector<VekMathPolynomX*> f[3], w(arcs);
  for (auto& column : f) column.resize(arcs);
  GetEquations(form, f[0].data(), f[1].data(), f[2].data(), w.data());
  VekMathFunctionX** const results[3] = {&x, &y, &z};
  for (int k = 0; k < 3; ++k) {
    // An arc without a weight keeps its polynomial as it is. Otherwise each coordinate gets a
    // fraction with a weight of its own: x and y copy it, z takes the original. The order matters,
    // since the copies must be made before the original is handed on.
    std::vector<const VekMathFunctionX*> pieces;
    for (int i = 0; i < arcs; ++i)
      pieces.push_back(!w[i]
                           ? static_cast<VekMathFunctionX*>(f[k][i])
                           : new VekMathFractionXDel(f[k][i], k == 2 ? w[i] : new VekMathPolynomX(*w[i]), tolerance_));
    *results[k] = new VekMathPiecewiseXDel(arcs, knots_.GetKnots(), pieces.data());
  }
}

void VekMathNurbsMultiForm::Eval(const double& local, int arc, VekCrvEvalCommand command, VekMathPoint* point,
                                 VekMathVector* d1, VekMathVector* d2, int form) const {
  double rows[12];
  // Rows follow one another by order, dim_ values each: in 2 coordinates the first derivative in y
  // is rows[3]. Mask bits 1, 2 and 4 ask for point, first and second derivative, and a result is
  // written only if its pointer is there too.
  GetArcs(form).Eval(arc, local, command.Mask() & 7, rows);
  const auto at = [&](int order, int c) { return c < dim_ ? rows[order * dim_ + c] : 0; };
  if (point && command.Mask() & 1) point->SetCoord(at(0, 0), at(0, 1), at(0, 2));
  if (d1 && command.Mask() & 2) d1->SetCoord(at(1, 0), at(1, 1), at(1, 2));
  if (d2 && command.Mask() & 4) d2->SetCoord(at(2, 0), at(2, 1), at(2, 2));
}

// Keeps the share of each knot in the whole length, and its multiplicity, so the shape stays.
// Knots 0, 1, 4 moved onto [10, 18] become 10, 12, 18.
void VekMathNurbsMultiForm::ChangeParametricSpace(double low, double high) {
  const double start = knots_.GetKnots()[0], length = knots_.GetKnots()[knots_.GetNumberOfArcs()] - start;
  if (!(high > low)) VekGeometricObjectsInputError::Raise("The new parameters of a NURBS do not increase");
  std::vector<double> knots;
  std::vector<int> multiplicities;
  for (int i = 0; i < knots_.GetNumberOfKnots(); ++i) {
    const double share = (knots_.GetKnots()[i] - start) / length;
    // The last knot is set to high itself, as rounding in the sum could miss it.
    knots.push_back(i == knots_.GetNumberOfArcs() ? high : low + share * (high - low));
    multiplicities.push_back(knots_.GetKnotMultiplicity(i + 1));
  }
  knots_.SetNonUniformKnotVector(knots_.GetDegree(), knots_.GetNumberOfKnots(), knots.data(), multiplicities.data());
  Changed();
}

// Adds the distances between neighbouring control points without regard to weights; a single point
// gives 0 and repeated points add nothing.
double VekMathNurbsMultiForm::GetPolygonLength(int form) const {
  double length = 0;
  VekMathPoint before, point;
  GetOneControlPoint(1, form, before);
  for (int i = 2; i <= GetNumberOfCPs(); ++i, before = point) {
    GetOneControlPoint(i, form, point);
    length += before.DistanceTo(point);
  }
  return length;
}
