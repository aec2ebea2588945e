/*
 * Supplies the defaults that an equation can override and the rank tests that decide whether a
 * point has a usable tangent. EvalTangent lets EvalTangentField evaluate the rows into jacobian_
 * and form their vectorial product. It then compares its length with the product of the rows'
 * lengths, sets singular_ and nearSingular_, and returns a unit vector signed by orientation_.
 * HasTangent adds a probe of the gradients around the point, which the ratio cannot replace.
 * Derivatives that an equation does not supply come from central differences, so its two-argument
 * Eval is enough to start with. jacobian_ and both flags describe the latest evaluation, so a
 * later call at another point replaces them.
 */
#include "VekMathImplicitSystem.h"

#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>
#include <cstring>
#include <utility>

#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathDifferenceJacobian.h"
#include "VekMathIntervalND.h"
#include "VekMathMarch.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathSystem.h"
#include "VekTolerance.h"

namespace {

// Length of the rows' vectorial product over the product of their lengths: below the first the tangent is lost, below
// the two others the point is singular, or close to one.
constexpr double kNoTangent = 1e-10;
// With three unknowns the ratio is the sine of the angle between two gradients, so this is an
// angle of about 1e-5 radians. With two unknowns there is one row and the ratio is 1 unless that
// row vanishes, so only IsGradientLost can find a crossing there.
constexpr double kSingular = 1e-5;
constexpr double kNearSingular = 4e-5;
constexpr double kNoPart = 1e-10;  // smaller components of a unit tangent are rounding

}  // namespace

// The clamp keeps the arrays of kMaxUnknowns values large enough: 12 unknowns asked for become 10,
// and 1 becomes 2. Tolerance and attributes are kept as pointers, so they must outlive their use
// here. dimension_ is declared before jacobian_, which is sized by it.
VekMathImplicitSystem::VekMathImplicitSystem(VekSoftwareConfiguration* configuration, int nbUnknowns,
                                             const VekTolerance& tolerance, const VekMathAttrList* attributes)
    : configuration_(configuration),
      tolerance_(&tolerance),
      dimension_(std::clamp(nbUnknowns, 2, kMaxUnknowns)),
      epsSol_(tolerance.Epsg()),
      jacobian_(std::make_unique<VekMathNxNFullMatrix>(dimension_)),
      state_(std::make_unique<State>()) {
  std::fill_n(scales_, kMaxUnknowns, 1.0);
  differenceScale_ = tolerance.Scale();
  state_->attributes = attributes;
  // Comes after the initializers because SetScaleOption reads tolerance_ and dimension_ and
  // replaces the epsilon set from Epsg.
  if (attributes)
    if (const auto* option = attributes->GetAttribute<VekMathAttrScaleOption>()) SetScaleOption(*option);
}

VekMathImplicitSystem::~VekMathImplicitSystem() { delete singularSystem_; }

// --- Settings

void VekMathImplicitSystem::SetEpsSol(double eps) {
  // Zero, negative numbers and NaN leave the former epsilon in place.
  if (eps > 0) epsSol_ = eps;
}

void VekMathImplicitSystem::SetScaleOption(const VekMathAttrScaleOption& option) {
  // One epsilon serves the whole residual, so the equation with the largest scale sets it. With a
  // Scale of 1000 and powers 0 and 1, the factors are 1 and 1000, and epsSol_ becomes 1000 times
  // LengthFactor.
  double largest = 0;
  for (int i = 0; i + 1 < dimension_; ++i)
    largest = std::max(largest, std::pow(tolerance_->Scale(), option.GetCoordPowerScaleF(i)));
  epsSol_ = tolerance_->LengthFactor() * largest;
}

void VekMathImplicitSystem::SetLevel(int level) { level_ = static_cast<short>(level); }
void VekMathImplicitSystem::SetClient() {}

void VekMathImplicitSystem::SetSingularSystem(VekMathSystem* owned) {
  // Without this test, setting the same system again would delete it and then keep the dangling
  // pointer.
  if (owned == singularSystem_) return;
  delete singularSystem_;
  singularSystem_ = owned;
}

// Leaves null behind, so that the destructor does not delete what the caller now owns.
VekMathSystem* VekMathImplicitSystem::DetachSingularSystem() { return std::exchange(singularSystem_, nullptr); }

int VekMathImplicitSystem::GetDiagnostic() const { return state_->diagnostic; }
bool VekMathImplicitSystem::HasReachedMostPoints() const { return state_->hasReachedMostPoints; }
int VekMathImplicitSystem::GetIndexEndPoint() const { return state_->indexEndPoint; }
void VekMathImplicitSystem::SetIndexEndPoint(int index) { state_->indexEndPoint = index; }

void VekMathImplicitSystem::GetStartEndDiagnosticsOfSol(int i, int& start, int& end) const {
  // An index out of range leaves this value at both ends.
  start = end = VekMathNotMarched;
  if (i < 0 || i >= static_cast<int>(state_->tracks.size())) return;
  start = state_->tracks[static_cast<size_t>(i)].code[0];
  end = state_->tracks[static_cast<size_t>(i)].code[1];
}

void VekMathImplicitSystem::SetEndPoints(const VekMathSetOfPointsND& points, int mode) {
  SetEndPoints(points, mode, nullptr, 0);
}

void VekMathImplicitSystem::SetEndPoints(const VekMathSetOfPointsND& points, int mode,
                                         const std::function<double(const double*)>& getHeight, double near) {
  // Dropped before the check below, so an empty set, or one with fewer coordinates than unknowns,
  // leaves no end points at all.
  state_->endPoints.reset(), state_->endPointsInLengths.reset();
  state_->endMode = mode;
  if (points.GetDimension() < dimension_ || points.GetNumberOfPoints() == 0) return;
  std::vector<double> places;
  VekNumberedValues heights;
  for (int i = 0; i < points.GetNumberOfPoints(); ++i) {
    // Further coordinates of a larger point are cut off, because VekMathEndPoints finds point i at
    // i * n: with 4 unknowns, point 2 begins at value 8.
    places.insert(places.end(), points[i], points[i] + dimension_);
    // Numbered like the places, so that searches by sum and by height return the same ranks.
    if (getHeight) heights.Add(getHeight(points[i]), static_cast<size_t>(i));
  }
  auto ends = std::make_shared<VekMathEndPoints>(dimension_, std::move(places));
  if (getHeight) ends->SetHeights(std::move(heights), near), state_->getHeight = getHeight;
  state_->endPoints = std::move(ends);
}

void VekMathImplicitSystem::GetConstraintsOfLastMarch(VekMathSetOfLongs& indices) const {
  indices.Reset();
  for (const int i : state_->stopConstraints) indices.AddElement(i);
}

void VekMathImplicitSystem::GetConstraintsOfSol(int sol, bool atEnd, VekMathSetOfLongs& indices) const {
  indices.Reset();
  if (sol < 0 || sol >= static_cast<int>(state_->tracks.size())) return;
  // The flag is the index: false picks the start of the track, true its end.
  for (const int i : state_->tracks[static_cast<size_t>(sol)].constraints[atEnd]) indices.AddElement(i);
}

// --- Evaluation by default

void VekMathImplicitSystem::Eval(const double* x, double* f, VekMathNxNFullMatrix* J) {
  // Either output may be null, and then its part is not computed.
  if (f) Eval(x, f);
  if (J) EvalJacobian(x, J);
}

void VekMathImplicitSystem::EvalJacobian(const double* x, VekMathNxNFullMatrix* J) {
  if (!J) return;
  // The differences must use the two-argument Eval: the one with a matrix comes back here by
  // default and would recurse without end.
  VekMathDifferenceJacobian<kMaxUnknowns>(
      dimension_, dimension_ - 1, x, differenceScale_, [this](const double* at, double* f) { Eval(at, f); }, *J);
}

// H[(i * n + j) * n + k] is the derivative of J(i, j) by unknown k: with n = 3, equation 1, j = 2
// and k = 0 it is value 15. Each unknown costs two evaluations of the Jacobian.
void VekMathImplicitSystem::EvalHessian(const double* x, double* H) {
  const int n = dimension_;
  VekMathNxNFullMatrix plus(n), minus(n);
  double f[kMaxUnknowns], at[kMaxUnknowns];
  std::copy_n(x, n, at);
  for (int k = 0; k < n; ++k) {
    // Longer than the step of the Jacobian: that one may itself be made of differences.
    const double h = 16 * VekMathDifferenceStep(x[k], differenceScale_);
    // The sums are rounded, so the quotient below divides by the distance really taken, high -
    // low, instead of 2 * h.
    const double high = x[k] + h, low = x[k] - h;
    at[k] = high;
    Eval(at, f, &plus);
    at[k] = low;
    Eval(at, f, &minus);
    // Put back from x, not by subtracting h, so that no rounding is carried into the differences
    // of the next unknown.
    at[k] = x[k];
    for (int i = 0; i + 1 < n; ++i)
      for (int j = 0; j < n; ++j) H[(i * n + j) * n + k] = (plus.GetCoef(i, j) - minus.GetCoef(i, j)) / (high - low);
  }
  for (int i = 0; i + 1 < n; ++i)
    for (int j = 0; j < n; ++j)
      for (int k = 0; k < j; ++k) {
        // Mixed derivatives do not depend on the order, but their two difference quotients deviate
        // slightly. Both get the mean: 2.0 and 2.2 become 2.1. With k < j each pair is treated
        // once and the diagonal stays.
        double &a = H[(i * n + j) * n + k], &b = H[(i * n + k) * n + j];
        a = b = 0.5 * (a + b);
      }
}

void VekMathImplicitSystem::EvalConstraint(const double* x, double& g, double* gradient) {
  EvalConstraint(x, g);
  if (gradient) EvalConstraintJacobian(x, gradient);
}

// Being constant, it gives a gradient of exactly 0 by differences.
void VekMathImplicitSystem::EvalConstraint(const double*, double& g) { g = tolerance_->Scale(); }

void VekMathImplicitSystem::EvalConstraintJacobian(const double* x, double* gradient) {
  double at[kMaxUnknowns];
  std::copy_n(x, dimension_, at);
  for (int k = 0; k < dimension_; ++k) {
    // Steps follow the tolerance's Scale here, not differenceScale_, which belongs to the
    // equations.
    const double h = VekMathDifferenceStep(x[k], tolerance_->Scale());
    double plus = 0, minus = 0;
    at[k] = x[k] + h;
    EvalConstraint(at, plus);
    at[k] = x[k] - h;
    EvalConstraint(at, minus);
    at[k] = x[k];
    gradient[k] = (plus - minus) / (2 * h);
  }
}

int VekMathImplicitSystem::GetNumberOfWatchedConstraints() const { return 1; }
// The index is ignored, so an equation that raises the number of watched constraints must override
// this as well, or each index yields the same value.
void VekMathImplicitSystem::EvalWatchedConstraint(int, const double* x, double& g) { EvalConstraint(x, g); }

// --- Tests

void VekMathImplicitSystem::SetLengths(const double* lengths) {
  // From here on EvalTangent asks MeasureRank before it calls a rank lost. MeasureRank divides by
  // these lengths, so none may be zero.
  state_->settings.hasDistortion = true;
  std::copy_n(lengths, dimension_, state_->settings.distortion);
}

bool VekMathImplicitSystem::IsNull(const double* x, double& norm) {
  double f[kMaxUnknowns];
  Eval(x, f);
  // Without a Jacobian the limit is the bare epsilon, which is stricter than the test with one.
  return IsNull(x, f, norm, nullptr);
}

bool VekMathImplicitSystem::IsNull(const double*, const double* f, double& norm, const VekMathNxNFullMatrix* J) {
  const int n = dimension_;
  norm = VekMathDot(n - 1, f, f);
  if (norm <= tolerance_->SquareMinLength()) {
    norm = 0;
    return true;
  }
  // A steep equation turns a small error of x into a large residual, so the limit grows with the
  // derivatives. With epsSol_ = 1e-3 and |J|^2 = 99 the squared limit is 1e-6 * 100 = 1e-4, so |f|
  // may reach 0.01. The last row is left out, as it holds no equation.
  const double size = J ? 1 + VekMathDot((n - 1) * n, J->GetData(), J->GetData()) : 1;
  return norm <= epsSol_ * epsSol_ * size;
}

bool VekMathImplicitSystem::IsRoot(const double* x, const double* f, double& norm, const VekMathNxNFullMatrix* J) {
  return IsRootSpecific(x, f, norm, J);
}

bool VekMathImplicitSystem::IsRootSpecific(const double*, const double* f, double& norm,
                                           const VekMathNxNFullMatrix* J) {
  const int n = dimension_;
  norm = VekMathDot(n - 1, f, f);
  const double size = J ? 1 + VekMathDot((n - 1) * n, J->GetData(), J->GetData()) : 1;
  // Independent of epsSol_, so a looser solving epsilon does not loosen this test. Squares are
  // compared: 100 stands for a factor of 10 on |f|.
  return norm <= 100 * tolerance_->SquareRelativeEpsilon() * size;
}

bool VekMathImplicitSystem::EqualPoints(const double* p, const double* q) {
  double square = 0;
  for (int k = 0; k < dimension_; ++k) square += (p[k] - q[k]) * (p[k] - q[k]);
  return square <= tolerance_->SquareEpsg();
}

int VekMathImplicitSystem::IsSingularPoint(const double* x) {
  // HasTangent overwrites both flags. They are restored so that a mere question leaves the state
  // of the march alone; jacobian_ is not restored.
  const int flags[2] = {singular_, nearSingular_};
  double t[kMaxUnknowns];
  const bool singular = !HasTangent(x, t);
  singular_ = flags[0];
  nearSingular_ = flags[1];
  return singular;
}

// Where the gradient of one equation vanishes as a whole its direction is noise, and the rows look independent. That is
// so when a short way off changes the gradient by more than its own length, to either side: beside a crease, where
// derivatives jump, one side is as here.
bool VekMathImplicitSystem::IsGradientLost(const double* x, const double* t, const VekMathNxNFullMatrix& J) {
  const int n = dimension_;
  const double way = 10 * tolerance_->Epsg();
  double f[kMaxUnknowns], at[kMaxUnknowns], lengths[kMaxUnknowns], longest = 0;
  VekMathNxNFullMatrix moved(n);
  for (int i = 0; i + 1 < n; ++i) {
    const double* row = J.GetData() + i * n;
    lengths[i] = VekMathNorm(n, row);
    longest = std::max(longest, lengths[i]);
  }
  for (int i = 0; i + 1 < n; ++i) {
    const double* row = J.GetData() + i * n;
    // Also true for NaN, and keeps the division by this length below from meeting zero.
    if (!(lengths[i] > 0)) return true;
    // Of several gradients only those far shorter than the longest are suspect: beside a length of
    // 1, 0.01 is skipped and 0.0005 is probed. A single gradient is its own longest and would
    // always be skipped, hence n > 2.
    if (n > 2 && lengths[i] > 1e-3 * longest) continue;
    // Between the tangent and the gradient: no direction in which a crossing's gradient stays as it is.
    bool isLost = true;
    // The tangent is orthogonal to the row, so the weights 0.8 and 0.6 make a unit vector (0.64 +
    // 0.36 = 1) and the probe is `way` long.
    for (const double side : {way, -way}) {
      for (int k = 0; k < n; ++k) at[k] = x[k] + side * (0.8 * t[k] + 0.6 * row[k] / lengths[i]);
      Eval(at, f, &moved);
      double change = 0;
      for (int k = 0; k < n; ++k) change += std::pow(moved.GetCoef(i, k) - row[k], 2);
      // A gradient of length 1e-6 that changes by 1e-3 on both sides is lost; one of length 1 with
      // the same change is kept. One side that keeps it settles the matter and saves the second
      // evaluation.
      isLost = isLost && std::sqrt(change) > 0.5 * lengths[i];
      if (!isLost) break;
    }
    if (isLost) return true;
  }
  return false;
}

bool VekMathImplicitSystem::HasTangent(const double* x, double* t, const VekMathNxNFullMatrix* J) {
  // EvalTangent still returns VekMathOK for ratios between kNoTangent and kSingular, so the flag
  // must be checked too. In that case t holds a unit vector although the result is false.
  if (EvalTangent(x, t) != VekMathOK || singular_) return false;
  if (J) return !IsGradientLost(x, t, *J);
  // An overridden EvalTangentField need not fill jacobian_, so the rows are evaluated anew.
  VekMathNxNFullMatrix own(dimension_);
  double f[kMaxUnknowns];
  Eval(x, f, &own);
  return !IsGradientLost(x, t, own);
}

bool VekMathImplicitSystem::IsTangentNull(const VekMathNxNFullMatrix& J) {
  double product[kMaxUnknowns];
  VectorialProduct(J, dimension_, product);
  // Far more lenient than singular_. The comparison includes equality, so that a row of zeros,
  // where both sides are 0, counts as null.
  return VekMathNorm(dimension_, product) <= kNoTangent * ComputeMatrixNorm(J, dimension_);
}

bool VekMathImplicitSystem::IsTangentNull(const double* firstRow) {
  VekMathNxNFullMatrix J(dimension_);
  std::copy_n(firstRow, (dimension_ - 1) * dimension_, J.GetData());
  return IsTangentNull(J);
}

// --- Tangents

double VekMathImplicitSystem::ComputeMatrixNorm(const VekMathNxNFullMatrix& J, int n) {
  // By Hadamard's inequality the vectorial product is never longer than this, so their ratio lies
  // between 0 and 1, apart from rounding. Rows (3, 0, 0) and (0, 4, 0) give 12 here and the
  // product (0, 0, 12): orthogonal rows reach 1.
  double product = 1;
  for (int i = 0; i + 1 < n; ++i) {
    double square = 0;
    for (int k = 0; k < n; ++k) square += J.GetCoef(i, k) * J.GetCoef(i, k);
    product *= std::sqrt(square);
  }
  return product;
}

// The rows are made orthogonal one after the other: the lengths that are left multiply to the volume they span, and a
// unit vector freed of all of them is the direction. It completes the rows to a positive determinant.
void VekMathImplicitSystem::VectorialProduct(const VekMathNxNFullMatrix& J, int n, double* product) {
  const double* a = J.GetData();
  // The matrix may have more columns than n, so rows are found by its own width.
  const int stride = J.GetColumns();
  if (n == 2) {
    product[0] = -a[1];
    product[1] = a[0];
    return;
  }
  if (n == 3) {
    const double *p = a, *q = a + stride;
    product[0] = p[1] * q[2] - p[2] * q[1];
    product[1] = p[2] * q[0] - p[0] * q[2];
    product[2] = p[0] * q[1] - p[1] * q[0];
    return;
  }
  if (n == 4) {
    const double *p = a, *q = a + stride, *r = q + stride;
    // The 2 x 2 minors of the first two rows are shared by the four components, each of which
    // expands along the third row.
    const auto minor = [p, q](int i, int k) { return q[k] * p[i] - q[i] * p[k]; };
    const double m01 = minor(0, 1), m02 = minor(0, 2), m03 = minor(0, 3), m12 = minor(1, 2), m13 = minor(1, 3),
                 m23 = minor(2, 3);
    product[0] = -(r[1] * m23 - r[2] * m13 + r[3] * m12);
    product[1] = r[0] * m23 - r[2] * m03 + r[3] * m02;
    product[2] = -(r[0] * m13 - r[1] * m03 + r[3] * m01);
    product[3] = r[0] * m12 - r[1] * m02 + r[2] * m01;
    return;
  }
  // Of few unknowns the minors of the first rows are fewer steps, by the columns that they are made of.
  constexpr int kFew = 6;
  if (n <= kFew) {
    // Indexed by sets of columns, one bit each: an entry is the determinant of the first r rows on
    // the r columns of its set. The empty set has determinant 1.
    double minors[1 << kFew] = {1};
    int ranks[1 << kFew] = {0};
    const unsigned all = (1u << n) - 1;
    // A set without one of its columns is a smaller number, so its minor is ready when needed. The
    // full set is left out, as it would take n rows and there are n - 1.
    for (unsigned columns = 1; columns < all; ++columns) {
      ranks[columns] = ranks[columns & (columns - 1)] + 1;
      const double* const row = a + (ranks[columns] - 1) * stride;
      // Expansion along the last row of the minor, whose first sign depends on its size. For
      // columns 0 and 1 this gives -q0 * p1 + q1 * p0, with p and q the first two rows.
      double sign = ranks[columns] % 2 != 0 ? 1 : -1, sum = 0;
      for (unsigned left = columns; left != 0; left &= left - 1, sign = -sign)
        sum += sign * row[std::countr_zero(left)] * minors[columns ^ (left & -left)];
      minors[columns] = sum;
    }
    // Component k is the minor without column k, signed as the cofactor of a last row. This gives
    // the completed matrix a positive determinant.
    for (int k = 0; k < n; ++k) product[k] = ((n - 1 - k) % 2 != 0 ? -1 : 1) * minors[all ^ (1u << k)];
    return;
  }
  double rows[kMaxUnknowns][kMaxUnknowns], volume = 1;
  for (int i = 0; i + 1 < n; ++i) {
    std::copy_n(a + i * stride, n, rows[i]);
    // The second pass removes what rounding left of the earlier rows, which matters where rows are
    // nearly parallel.
    for (int pass = 0; pass < 2; ++pass)
      for (int j = 0; j < i; ++j) {
        const double along = VekMathDot(n, rows[i], rows[j]);
        for (int k = 0; k < n; ++k) rows[i][k] -= along * rows[j][k];
      }
    const double length = VekMathNorm(n, rows[i]);
    volume *= length;
    // A row without remainder becomes zero instead of NaN. The volume is then 0, and so is the
    // final product.
    for (int k = 0; k < n; ++k) rows[i][k] = length > 0 ? rows[i][k] / length : 0;
  }
  // The axis that lies least in the rows' span leaves the longest remainder.
  int best = 0;
  // The squared parts inside add up to n - 1 over n axes, so the least is at most (n - 1) / n.
  // With 10 unknowns at least 0.1 of the squared length remains, enough to normalize.
  double least = DBL_MAX;
  for (int k = 0; k < n; ++k) {
    double inside = 0;
    for (int i = 0; i + 1 < n; ++i) inside += rows[i][k] * rows[i][k];
    if (inside < least) least = inside, best = k;
  }
  std::fill_n(product, n, 0.0);
  product[best] = 1;
  for (int pass = 0; pass < 2; ++pass)
    for (int i = 0; i + 1 < n; ++i) {
      const double along = VekMathDot(n, product, rows[i]);
      for (int k = 0; k < n; ++k) product[k] -= along * rows[i][k];
    }
  // The determinant serves only for its sign. The factor below then gives the vector the length of
  // the volume, so that this way agrees with the minors used for fewer unknowns.
  double closed[kMaxUnknowns * kMaxUnknowns] = {};
  for (int i = 0; i + 1 < n; ++i) std::copy_n(rows[i], n, closed + i * n);
  std::copy_n(product, n, closed + (n - 1) * n);
  VekMathSmallLu lu;
  lu.Factor(n, closed);
  const double factor = (lu.DeterminantSign() < 0 ? -1 : 1) * volume / VekMathNorm(n, product);
  for (int k = 0; k < n; ++k) product[k] *= factor;
}

void VekMathImplicitSystem::EvalTangentField(const double* x, double* t, double& weight) {
  double f[kMaxUnknowns];
  Eval(x, f, jacobian_.get());
  VectorialProduct(*jacobian_, dimension_, t);
  weight = ComputeMatrixNorm(*jacobian_, dimension_);
}

void VekMathImplicitSystem::ComputePseudoNorm(double&, double&) {}

VekMathDiagnostic VekMathImplicitSystem::EvalTangent(const double* x, double* t) {
  // Reset first, so that flags of another point do not survive.
  singular_ = nearSingular_ = 0;
  double weight = 0;
  EvalTangentField(x, t, weight);
  const double length = VekMathNorm(dimension_, t);
  double product = length, norm = weight;
  // An equation may narrow the rank test to part of its rows; `length` stays that of the whole
  // vector, which is what t is divided by.
  ComputePseudoNorm(product, norm);
  double ratio = norm > 0 ? product / norm : 0;
  // Must come before t is normalized, since MeasureRank needs the raw product. The maximum lets
  // lengths rescue a point but not condemn one.
  if (weight >= 0 && ratio < kNearSingular && state_->settings.hasDistortion) ratio = std::max(ratio, MeasureRank(t));
  // The negated comparisons also catch NaN, and the last one an infinite length.
  if (weight < 0 || !(ratio > kNoTangent) || !(length > 0) || !(length <= DBL_MAX)) {
    std::fill_n(t, dimension_, 0.0);
    nearSingular_ = singular_ = 1;
    return VekMathNullVector;
  }
  // A ratio of 2e-5 is only near singular; 5e-6 sets both flags, yet still yields a tangent.
  singular_ = ratio < kSingular;
  nearSingular_ = ratio < kNearSingular;
  for (int k = 0; k < dimension_; ++k) {
    t[k] *= orientation_ / length;
    if (std::fabs(t[k]) < kNoPart) t[k] = 0;
  }
  return VekMathOK;
}

// The length of the rows' vectorial product over that of the rows, with unknowns as long as the ways they stand for.
// Parameters from 0 to 1 on a large surface let independent rows look alike.
double VekMathImplicitSystem::MeasureRank(const double* vectorialProduct) {
  const double* const lengths = state_->settings.distortion;
  VekMathNxNFullMatrix rows(dimension_);
  double square = 0, all = 1;
  for (int k = 0; k < dimension_; ++k) {
    // Rows (1e5, 1, 0) and (1e5, 0, 1) have a ratio of about 1.4e-5 and look parallel. With
    // lengths (1e5, 1, 1) they become (1, 1, 0) and (1, 0, 1), whose ratio is 0.87.
    for (int i = 0; i + 1 < dimension_; ++i) rows.SetCoef(i, k, jacobian_->GetCoef(i, k) / lengths[k]);
    // Dividing column k by its length divides each component of the product by the lengths of the
    // other columns. So the product is rescaled, t[k] * lengths[k] / all, and not computed again.
    square += std::pow(vectorialProduct[k] * lengths[k], 2), all *= lengths[k];
  }
  double product = std::sqrt(square) / all, norm = ComputeMatrixNorm(rows, dimension_);
  ComputePseudoNorm(product, norm);
  return norm > 0 ? product / norm : 0;
}

double VekMathImplicitSystem::EvalNormOfTangent(const double* x) {
  double t[kMaxUnknowns], weight = 0;
  // Replaces jacobian_ but leaves the singular flags as they were.
  EvalTangentField(x, t, weight);
  return VekMathNorm(dimension_, t);
}

int VekMathImplicitSystem::MaxNumTangents() const { return 2; }

void VekMathImplicitSystem::RemoveDuplicateTangents(int n, double* tangents, int& m) {
  m = 0;
  for (int i = 0; i < n; ++i) {
    const double* t = tangents + i * dimension_;
    bool known = false;
    for (int k = 0; k < m && !known; ++k) {
      const double cosine = VekMathDot(dimension_, t, tangents + k * dimension_);
      // For small angles 1 - |cosine| is half the squared angle, hence the squared tolerance. The
      // absolute value makes opposite vectors equal: t, u, -t leaves t and u, with m = 2. The
      // vectors must be unit vectors.
      known = 1 - std::fabs(cosine) < tolerance_->SquareAngleEpsilon();
    }
    if (!known) std::copy_n(t, dimension_, tangents + m++ * dimension_);
  }
}

void VekMathImplicitSystem::Orientation(const double* startTangent, const double* tangent) {
  // `tangent` must carry the present sign. A second call with the same vector would turn the sign
  // back, so evaluate the tangent again first.
  if (VekMathDot(dimension_, startTangent, tangent) < 0) orientation_ = -orientation_;
}

void VekMathImplicitSystem::Initialize(const double* x, const double*) {
  // Both points start at the same place, as no step has been made yet; the tangent is not used.
  std::copy_n(x, dimension_, previousPoint_);
  std::copy_n(x, dimension_, currentPoint_);
}

// --- Hooks of equations, by default

double VekMathImplicitSystem::EvalStep(double, double maxStep, const double*, const double*) { return maxStep; }
bool VekMathImplicitSystem::ValidateNextPoint(const double*, const double*, const double*, const double*) {
  return true;
}
void VekMathImplicitSystem::AdvancedPrediction(const double*, const double*, double, double*) {}
int VekMathImplicitSystem::ManageSingularity(const VekMathIntervalND&, double*, double*, int, double, int&, double,
                                             VekMathSetOfPointsND&) {
  // Neither 2 nor 3, and `stop` is untouched, so the attributes decide.
  return 0;
}
bool VekMathImplicitSystem::IsConstraintPointOK(const double*) { return true; }

void VekMathImplicitSystem::UnScaleX(const double* x, double* model) const {
  // memmove, since both arrays may be the same.
  std::memmove(model, x, sizeof(double) * dimension_);
}
void VekMathImplicitSystem::ScaleFx(const double* f, double* scaled) const {
  std::memmove(scaled, f, sizeof(double) * (dimension_ - 1));
}
void VekMathImplicitSystem::ScaleJacobianFX(const VekMathNxNFullMatrix& J, VekMathNxNFullMatrix& scaled) const {
  if (&J != &scaled) scaled = J;
}
void VekMathImplicitSystem::ScaleGx(double g, double& scaled) const { scaled = g; }
void VekMathImplicitSystem::ScaleJacobianGX(const double* gradient, double* scaled) const {
  std::memmove(scaled, gradient, sizeof(double) * dimension_);
}
void VekMathImplicitSystem::ComputeScaledDomain(const VekMathIntervalND& domain, VekMathIntervalND& scaled) const {
  if (&domain != &scaled) scaled = domain;
}
