// Edits of NURBS forms. Each runs on one spline that carries all forms as columns, weighted when rational, and is
// exact.
#include "VekFrFNurbsMultiForm.h"

#include <algorithm>
#include <cmath>

#include "VekBSpline.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathVector.h"
#include "VekReportIf.h"

// Each control point becomes one row holding its forms one after another, in the order of points_.
// Rational forms store w * P followed by w, so that knot and degree edits act on each column as on
// a plain polynomial spline. Two rational forms in space give a width of 2 * (3 + 1) = 8.
VekBSpline VekFrFNurbsMultiForm::ToSpline() const {
  VekBSpline spline;
  spline.degree = knots_.GetDegree();
  spline.knots = knots_.GetFlatKnots();
  spline.width = forms_ * (dim_ + IsRational());
  spline.poles.reserve(static_cast<size_t>(spline.width) * GetNumberOfCPs());
  for (size_t i = 0; i < points_.size(); ++i) {
    const double w = IsRational() ? weights_[i] : 1;
    for (int c = 0; c < dim_; ++c) spline.poles.push_back(IsRational() ? w * points_[i][c] : points_[i][c]);
    if (IsRational()) spline.poles.push_back(w);
  }
  return spline;
}

// Takes back the layout of ToSpline and replaces the knots, points and weights together. The
// number of forms and the dimension are not touched, so the spline must keep the width that
// ToSpline gave it.
void VekFrFNurbsMultiForm::FromSpline(const VekBSpline& spline) {
  std::vector<double> knots;
  std::vector<int> multiplicities;
  for (const double knot : spline.knots) {
    // Knots are grouped by exact equality. Two values that differ in the last bit become two knots
    // with a tiny arc between them.
    if (knots.empty() || knot != knots.back()) knots.push_back(knot), multiplicities.push_back(0);
    ++multiplicities.back();
  }
  // The offsets count the arcs outside the initial definition: its ends are still knots, or lie beyond the new ends.
  const double* old = knots_.GetKnots();
  // This must come before the new knot vector is set, as it reads the old knots and offsets. A
  // positive offset counts arcs added outside the initial definition, a negative one counts arcs
  // cut from it.
  const int arcs = knots_.GetNumberOfArcs(), left = knots_.GetIndexOffset(), right = knots_.GetRightIndexOffset();
  int newLeft = left, newRight = right;
  const int begin = std::max(left, 0), end = arcs - std::max(right, 0);  // what is still there of it
  if (begin <= end && arcs > 0) {
    const double first = old[begin], last = old[end];
    const auto isBefore = [&](double k) { return k <= first; };
    const auto isBehind = [&](double k) { return k >= last; };
    // With knots 0, 1, 2, 3 and a left offset of 1, the initial definition starts at 1. Inserting
    // 0.5 leaves two knots after the first that are not above 1, so the offset becomes 2.
    newLeft = std::min(left, 0) + static_cast<int>(std::count_if(knots.begin() + 1, knots.end(), isBefore));
    newRight = std::min(right, 0) + static_cast<int>(std::count_if(knots.begin(), knots.end() - 1, isBehind));
    // Arcs of the initial definition that fall wholly outside the new range lower the offset.
    // Cutting 0, 1, 2, 3 with a left offset of 1 down to [2, 3] loses the arc from 1 to 2 and
    // gives -1.
    for (int i = begin; i < end; ++i) newLeft -= old[i + 1] <= knots.front(), newRight -= old[i] >= knots.back();
  }
  knots_.SetNonUniformKnotVector(spline.degree, static_cast<int>(knots.size()), knots.data(), multiplicities.data());
  knots_.SetIndexOffset(newLeft);
  knots_.SetRightIndexOffset(newRight);

  // The flag is read before the weights are cleared and then holds for the whole loop.
  const bool isRational = IsRational();
  points_.clear(), weights_.clear();
  for (auto row = spline.poles.begin(); row != spline.poles.end(); row += dim_ + isRational) {
    const double w = isRational ? row[dim_] : 1;
    double p[3] = {0, 0, 0};
    // Turns weighted coordinates back into a point, so no weight may be zero. For forms in the
    // plane the third coordinate stays 0.
    for (int c = 0; c < dim_; ++c) p[c] = isRational ? row[c] / w : row[c];
    points_.emplace_back(p);
    if (isRational) weights_.push_back(w);
  }
  // Limits can only shrink here. An edit that extends the knots does not widen them.
  if (limited_) low_ = std::max(low_, knots.front()), high_ = std::min(high_, knots.back());
  Changed();
}

void VekFrFNurbsMultiForm::GetLimits(double& low, double& high) const {
  low = limited_ ? low_ : knots_.GetKnots()[0];
  high = limited_ ? high_ : knots_.GetKnots()[knots_.GetNumberOfArcs()];
}

void VekFrFNurbsMultiForm::SetLimits(double low, double high) {
  const double first = knots_.GetKnots()[0], last = knots_.GetKnots()[knots_.GetNumberOfArcs()];
  const double epsilon = tolerance_.Epsg();
  // Written as a negated condition so that a NaN limit is refused too.
  if (!(low < high && low >= first - epsilon && high <= last + epsilon))
    VekGeometricObjectsInputError::Raise("The limits of a NURBS lie outside its knots");
  // Values that overshoot by up to the tolerance are pulled onto the end knots. With knots from 0
  // to 10, limits 0 and 10 leave the form unlimited, while 2 and 10 make it limited.
  low_ = std::max(low, first), high_ = std::min(high, last);
  limited_ = low_ > first || high_ < last;
}

void VekFrFNurbsMultiForm::KnotInsertion(double value, int multiplicity, double tol) {
  MultipleKnotInsertion(&value, &multiplicity, 1, tol);
}

void VekFrFNurbsMultiForm::MultipleKnotInsertion(const double* values, const int* multiplicities, int n, double tol) {
  if (VekReportIf(n > 0 && !(values && multiplicities))) return;
  VekBSpline spline = ToSpline();
  // The insertion works on a copy, so a refused value leaves this form as it was.
  if (!spline.RaiseMultiplicities(values, multiplicities, n, tol))
    VekGeometricObjectsInputError::Raise("The new knot lies outside the curve");
  FromSpline(spline);
}

double VekFrFNurbsMultiForm::GetRemovalTolerance(double distance) const {
  // A control point that moves by d in weighted coordinates moves the curve by no more than d (1 + |P|) / w.
  // Coordinates count one by one, hence the root.
  if (!IsRational()) return distance / std::sqrt(3.);
  const double least = *std::min_element(weights_.begin(), weights_.end());
  // With a distance of 0.001, a least weight of 0.5 and a reach of 9, each weighted coordinate may
  // move by 0.001 * 0.5 / 10 / 1.732, about 0.000029.
  return distance * least / (1 + GetReach()) / std::sqrt(3.);
}

double VekFrFNurbsMultiForm::GetReach() const {
  double reach = 0;
  for (const VekMathPoint& p : points_) reach = std::max(reach, (p - VekMathPoint()).Norm());
  return reach;
}

int VekFrFNurbsMultiForm::NaturalKnotRemoval(double knot, int times) {
  VekBSpline spline = ToSpline();
  const double allowed = GetRemovalTolerance(tolerance_.Epsg());
  // The caller's value may be slightly off, so the stored knot replaces it. If several knots lie
  // within the tolerance, the last one is taken.
  double at = knot;  // the knot that is meant
  for (double k : spline.knots)
    if (std::fabs(k - knot) <= tolerance_.Epsg()) at = k;
  int removed = 0;
  while (removed < times && spline.RemoveKnot(at, allowed)) ++removed;
  // When no removal succeeds the form is not rewritten, which spares its points a needless round
  // trip through the weights.
  if (removed > 0) FromSpline(spline);
  return removed;
}

void VekFrFNurbsMultiForm::IncreaseDegree(int by) {
  if (by <= 0) return;
  if (knots_.GetDegree() + by > VekNurbsData::kMaxDegree)
    VekGeometricObjectsInputError::Raise("The degree of a NURBS curve is out of range");
  VekBSpline spline = ToSpline();
  spline.RaiseDegree(by);
  FromSpline(spline);
}

void VekFrFNurbsMultiForm::DecreaseDegree(int by, int left, int right) {
  if (by <= 0) return;
  const int degree = knots_.GetDegree() - by;
  if (degree < 1) VekGeometricObjectsInputError::Raise("The degree of a NURBS curve is out of range");
  VekKnotVector knots(degree);
  std::vector<int> multiplicities;
  for (int i = 1; i <= knots_.GetNumberOfKnots(); ++i) {
    const bool isEnd = i == 1 || i == knots_.GetNumberOfKnots();
    // Lowering the multiplicity along with the degree keeps the continuity at the knot: from
    // degree 5 to 3, a multiplicity of 3 becomes 1, and both are C2. The clamp keeps each inner
    // knot present and the curve connected.
    multiplicities.push_back(isEnd ? degree + 1 : std::clamp(knots_.GetKnotMultiplicity(i) - by, 1, degree));
  }
  knots.SetNonUniformKnotVector(degree, knots_.GetNumberOfKnots(), knots_.GetKnots(), multiplicities.data());
  ChangeKnotVector(knots, left, right);
}

void VekFrFNurbsMultiForm::ChangeKnotVector(const VekKnotVector& knots, int left, int right) {
  if (knots.GetNumberOfKnots() < 2) VekGeometricObjectsInputError::Raise("A curve is given a knot vector without arcs");
  const double low = knots_.GetKnots()[0], high = knots_.GetKnots()[knots_.GetNumberOfArcs()];
  const double first = knots.GetKnots()[0], last = knots.GetKnots()[knots.GetNumberOfArcs()];
  if (first != low || last != high) {  // the curve takes over the new range before it is approximated on it
    const auto move = [&](double t) {
      // The ends are mapped by comparison, not by the formula, so they match the new range bit for
      // bit. Moving [0, 2] to [10, 14] sends 1 to 10 + 1 * (4 / 2) = 12.
      return t == low ? first : t == high ? last : first + (t - low) * ((last - first) / (high - low));
    };
    std::vector<double> moved;
    std::vector<int> multiplicities;
    for (int i = 0; i < knots_.GetNumberOfKnots(); ++i) {
      moved.push_back(move(knots_.GetKnots()[i]));
      multiplicities.push_back(knots_.GetKnotMultiplicity(i + 1));
    }
    knots_.SetNonUniformKnotVector(knots_.GetDegree(), knots_.GetNumberOfKnots(), moved.data(), multiplicities.data());
    // The limits move with the knots, otherwise FromSpline would clamp values of the old range
    // against the new one.
    low_ = move(low_), high_ = move(high_);
  }
  FromSpline(ToSpline().Fit(knots.GetDegree(), knots.GetFlatKnots(), left, right));
}

// The two values may come in either order, but must differ.
void VekFrFNurbsMultiForm::ActiveSplit(const double ends[2], double tol) {
  double low = std::min(ends[0], ends[1]), high = std::max(ends[0], ends[1]);
  const double first = knots_.GetKnots()[0], last = knots_.GetKnots()[knots_.GetNumberOfArcs()];
  if (!(low >= first - tol && high <= last + tol && high > low))
    VekGeometricObjectsInputError::Raise("The part of the curve that is asked for lies outside it");
  for (int i = 0; i < knots_.GetNumberOfKnots(); ++i) {
    const double knot = knots_.GetKnots()[i];
    // Snapping to a near knot avoids a sliver arc: with a tolerance of 0.001, a cut at 1.0004
    // beside the knot 1 is made at 1.
    if (std::fabs(knot - low) <= tol) low = knot;
    if (std::fabs(knot - high) <= tol) high = knot;
  }
  FromSpline(ToSpline().Extract(std::max(low, first), std::min(high, last)));
}

void VekFrFNurbsMultiForm::Invert() {
  // Reversal sends a parameter t to sum - t, which maps the range onto itself.
  const double sum = knots_.GetKnots()[0] + knots_.GetKnots()[knots_.GetNumberOfArcs()];
  const int left = knots_.GetIndexOffset(), right = knots_.GetRightIndexOffset();
  VekBSpline spline = ToSpline();
  spline.Reverse();
  FromSpline(spline);
  // FromSpline has worked out the offsets as if the sense were unchanged, so the values saved
  // before are put in, exchanged.
  knots_.SetIndexOffset(right);
  knots_.SetRightIndexOffset(left);
  if (limited_) {
    // The old low_ is still needed for the new high_, hence the temporary. On knots from 0 to 10,
    // limits 2 and 5 become 5 and 8.
    const double low = sum - high_;
    high_ = sum - low_, low_ = low;
  }
}

void VekFrFNurbsMultiForm::AddForms(const VekFrFNurbsMultiForm& other) {
  // Knots are compared exactly, without tolerance, since all forms share one knot vector.
  if (other.GetNumberOfCPs() != GetNumberOfCPs() || other.knots_.GetFlatKnots() != knots_.GetFlatKnots() ||
      other.dim_ != dim_)
    VekGeometricObjectsInputError::Raise("Forms on different knots cannot be joined");
  const int n = GetNumberOfCPs(), forms = forms_ + other.forms_;
  const bool isRational = IsRational() || other.IsRational();
  std::vector<VekMathPoint> points;
  std::vector<double> weights;
  for (int i = 0; i < n; ++i)
    for (const VekFrFNurbsMultiForm* from : {static_cast<const VekFrFNurbsMultiForm*>(this), &other})
      for (int form = 1; form <= from->forms_; ++form) {
        // Forms are interleaved within each control point: two forms here and one in the other
        // give A1, A2, B1 for the first point, then the same for the next.
        points.push_back(from->points_[static_cast<size_t>(i) * from->forms_ + form - 1]);
        if (isRational) weights.push_back(from->GetOneWeight(i + 1, form));
      }
  // The swap waits until everything is read, so a form can also be added to itself.
  points_.swap(points), weights_.swap(weights), forms_ = forms;
  Changed();
}

void VekFrFNurbsMultiForm::InvertForms() {
  // Only the order within each control point's group changes; the control points keep their places
  // along the curve.
  for (size_t i = 0; i < points_.size(); i += forms_) {
    std::reverse(points_.begin() + i, points_.begin() + i + forms_);
    if (IsRational()) std::reverse(weights_.begin() + i, weights_.begin() + i + forms_);
  }
  Changed();
}

VekFrFNurbsMultiForm* VekFrFNurbsMultiForm::GetOneForm(int form) const {
  if (form < 1 || form > forms_) VekGeometricObjectsInputError::Raise("There is no form of that rank");
  // The copy brings along the knots, limits and configuration, and only its points and weights are
  // then replaced. The caller owns the result.
  auto* one = new VekFrFNurbsMultiForm(*this);
  one->points_.clear(), one->weights_.clear(), one->forms_ = 1;
  for (size_t i = form - 1; i < points_.size(); i += forms_) {
    one->points_.push_back(points_[i]);
    if (IsRational()) one->weights_.push_back(weights_[i]);
  }
  return one;
}

std::vector<std::unique_ptr<VekFrFNurbsMultiForm>> VekFrFNurbsMultiForm::SplitAtBreaks(int order,
                                                                                       double deformation) const {
  VekBSpline spline = ToSpline();
  // A knot of multiplicity m in degree p leaves p - m continuous derivatives, so degree 5 and
  // order 2 allow a multiplicity of 3.
  const int wanted = std::max(0, spline.degree - order);
  const double noise = 1e-13 * (GetPolygonLength() + GetReach()) + 1e-12 * tolerance_.Scale();
  // Even with no deformation allowed, a margin for rounding remains, scaled to the size of the
  // curve. Otherwise smooth knots would be taken for breaks.
  const double allowed = GetRemovalTolerance(deformation >= 0 ? std::max(deformation, noise) : noise);
  std::vector<double> cuts = {spline.knots.front()};
  for (int i = 1; i < knots_.GetNumberOfArcs(); ++i) {
    const double knot = knots_.GetKnots()[i];
    if (spline.IsReducible(knot, wanted, allowed))
      while (spline.GetMultiplicity(knot) > wanted && spline.RemoveKnot(knot, allowed)) {
      }
    else
      cuts.push_back(knot);
  }
  cuts.push_back(spline.knots.back());
  std::vector<std::unique_ptr<VekFrFNurbsMultiForm>> pieces;
  pieces.push_back(std::make_unique<VekFrFNurbsMultiForm>(*this));
  if (cuts.size() == 2) {
    pieces.back()->FromSpline(spline);
    return pieces;
  }
  const std::vector<int> asEnds(cuts.size(), spline.degree);
  // With as many copies as the degree, a control point lies on the curve at each cut, where the
  // neighbouring pieces meet.
  spline.RaiseMultiplicities(cuts.data(), asEnds.data(), static_cast<int>(cuts.size()), 0);
  for (size_t i = 0; i + 1 < cuts.size(); ++i) {
    if (i > 0) pieces.push_back(std::make_unique<VekFrFNurbsMultiForm>(*pieces.back()));  // that one is short
    VekFrFNurbsMultiForm& piece = *pieces.back();
    // The copied piece has limits already narrowed by its own range, so they start again from the
    // full ones. With limits 0 and 10 and a cut at 4, the second piece would otherwise inherit 4
    // as its upper limit.
    piece.low_ = low_, piece.high_ = high_;
    piece.FromSpline(spline.Extract(cuts[i], cuts[i + 1]));
    piece.knots_.SetIndexOffset(0), piece.knots_.SetRightIndexOffset(0);
  }
  return pieces;
}

VekFrFNurbsMultiForm** VekFrFNurbsMultiForm::ConvertToContinuousNurbsMultiFormes(int order, int& n) const {
  auto pieces = SplitAtBreaks(order, -1);
  n = static_cast<int>(pieces.size());
  auto** result = new VekFrFNurbsMultiForm*[n];
  // Ownership of each piece passes to the caller, who deletes the pieces as well as the array.
  for (int i = 0; i < n; ++i) result[i] = pieces[i].release();
  return result;
}
