// NURBS forms out of curves, surfaces, interpolation data and pieces.
#include <algorithm>
#include <cmath>
#include <functional>

#include "VekBSpline.h"
#include "VekConic.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekNurbsCurve.h"
#include "VekPConic.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekSplineCurve.h"
#include "VekSurParam.h"

namespace {
// Control points of interpolating quintics on knots of inner multiplicity 3: three for each node, `width` numbers each.
// They are the same from either side of a node, so nothing is lost to uneven spans.
VekBSpline HermiteToSpline(int n, const double* t, int width, const double* p, const double* d1, const double* d2) {
  // Needs at least two nodes with rising t. A pole of a quintic depends on five consecutive knots;
  // here three of them are the node itself and two come from its neighbours, so value, slope and
  // second derivative at the node settle the pole.
  VekBSpline spline;
  spline.degree = 5;
  spline.width = width;
  for (int i = 0; i < n; ++i) {
    const bool isFirst = i == 0, isLast = i == n - 1;
    // Six-fold end knots make the curve start and stop at its outer nodes. With n = 3 there are 6
    // + 3 + 6 = 15 knots, which fits 9 poles of degree 5.
    spline.knots.insert(spline.knots.end(), isFirst || isLast ? 6 : 3, t[i]);
    const double before = isFirst ? 0 : t[i] - t[i - 1], after = isLast ? 0 : t[i + 1] - t[i];
    for (int k = 0; k < 3; ++k)
      for (int c = 0; c < width; ++c) {
        const double x = p[i * width + c], d = d1[i * width + c], s = d2[i * width + c];
        const double low = isFirst ? 0 : before, high = isLast ? 0 : after;
        // With low = 1, high = 3, x = 0, d = 1 and s = 0 the three poles are -0.4, 0.4 and 1.2. At
        // the first node low is 0, so its first pole is the point itself; at the last node the
        // same holds for the third.
        double value = k == 0   ? x - 0.4 * low * d + 0.05 * low * low * s
                       : k == 1 ? x + 0.2 * (high - low) * d - 0.05 * low * high * s
                                : x + 0.4 * high * d + 0.05 * high * high * s;
        spline.poles.push_back(value);
      }
  }
  return spline;
}

// Rational quadratics through arcs of a conic, knots at the arcs' ends. Rows of point and weight, weighted.
VekBSpline ConicToSpline(const VekConicShape& shape, double low, double high, int width,
                         const std::function<void(double first, double second, double* row)>& place) {
  // Arcs of a quarter turn at most keep the weights above 0.7.
  const double turn = (high - low) / shape.GetUnit();
  // The 1e-9 keeps an exact quarter turn, left slightly too large by rounding, from being cut in
  // two. A full turn gives 4 arcs and so 9 control points.
  const int arcs = shape.IsPeriodic() ? std::max(1, static_cast<int>(std::ceil(turn / VekPIBY2 - 1e-9))) : 1;
  VekBSpline spline;
  spline.degree = 2;
  spline.width = width + 1;
  spline.knots.assign(3, low);
  // The weight is applied after place has added the centre, so that the centre is weighted too.
  // The row holds 4 numbers, which bounds width.
  const auto add = [&](double first, double second, double w) {
    double row[4];
    place(first, second, row);
    for (int c = 0; c < width; ++c) spline.poles.push_back(w * row[c]);
    spline.poles.push_back(w);
  };
  double ends[2][6];
  shape.Eval(low, ends);
  add(ends[0][0], ends[1][0], 1);
  for (int i = 0; i < arcs; ++i) {
    // The last arc ends at high itself, not at a computed value that could differ in its last
    // digits, so the last knot equals the limit exactly.
    const double a = low + (high - low) * i / arcs, b = i + 1 == arcs ? high : low + (high - low) * (i + 1) / arcs;
    // The middle control point is where the end tangents meet.
    double middle[2][6], next[2][6];
    shape.Eval(0.5 * (a + b), middle);
    shape.Eval(b, next);
    const double half = 0.5 * (b - a) / shape.GetUnit();
    if (shape.GetKind() == VekConicShape::kParabola) {
      // On x = y * y / (2A) the tangents at y = m - h and y = m + h meet at y = m and x = (m * m -
      // h * h) / (2A), hence the term taken off the middle point.
      add(middle[0][0] - 0.5 * half * half / shape.GetA(), middle[1][0], 1);
    } else {
      // The tangents meet at the arc's middle point, seen from the centre, divided by the cosine
      // of the half angle, or by its cosh on a hyperbola. A quarter turn has half = pi / 4 and w =
      // 0.7071.
      const double w = shape.IsPeriodic() ? std::cos(half) : std::cosh(half);
      add(middle[0][0] / w, middle[1][0] / w, w);
    }
    add(next[0][0], next[1][0], 1);
    // Neighbouring arcs share a control point, so inner knots are double: a full turn has 3 + 2 +
    // 2 + 2 + 3 = 12 knots for 9 control points of degree 2.
    spline.knots.insert(spline.knots.end(), i + 1 == arcs ? 3 : 2, b);
  }
  return spline;
}
}  // namespace

VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(const VekMathSetOfPoints& poles, int isRational, const VekKnotVector& knots,
                                           int dim, int nbForms, const double* weights, const VekTolerance& tolerance)
    : VekMathNurbsMultiForm(poles, isRational, knots, dim, nbForms, weights, tolerance) {}

// The knot vector, dimension and form count given to the base are only a start; FromCurve replaces
// them through FromData, or raises an error for a curve without an exact form.
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(const VekCurve* curve, const VekCrvLimits* limits,
                                           const VekTolerance& tolerance)
    : VekMathNurbsMultiForm(VekKnotVector(1), 3, 1, tolerance) {
  if (!curve) VekGeometricObjectsInputError::Raise("A NURBS is asked of no curve");
  FromCurve(*curve, limits);
}

// The spline takes from knots only their values, as nodes, and the degree: it is built as a
// quintic and raised by the difference, by 2 for degree 7. Its multiplicities are set anew.
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(const VekKnotVector& knots, const VekMathSetOfPointsND& points,
                                           const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2,
                                           const VekTolerance& tolerance)
    : VekMathNurbsMultiForm(knots, std::min(points.GetDimension(), 3), 1, tolerance) {
  const int n = knots.GetNumberOfKnots();
  // The copying below reads n rows of dim_ numbers from each set without further checks, so a
  // short set must be refused here.
  if (n < 2 || points.GetNumberOfPoints() != n || d1.GetNumberOfPoints() != n || d2.GetNumberOfPoints() != n ||
      d1.GetDimension() < dim_ || d2.GetDimension() < dim_)
    VekGeometricObjectsInputError::Raise("Interpolation needs one row of data for each knot");
  std::vector<double> columns[3];
  const VekMathSetOfPointsND* const sets[3] = {&points, &d1, &d2};
  // Rows may hold more coordinates than dim_. Copying the first dim_ of each packs them the way
  // HermiteToSpline indexes them.
  for (int k = 0; k < 3; ++k)
    for (int i = 0; i < n; ++i) columns[k].insert(columns[k].end(), (*sets[k])[i], (*sets[k])[i] + dim_);
  VekBSpline spline =
      HermiteToSpline(n, knots.GetKnots(), dim_, columns[0].data(), columns[1].data(), columns[2].data());
  spline.RaiseDegree(knots.GetDegree() - 5);
  FromSpline(spline);
  Check();
}

// Turns the control net into curves that share one knot vector. Direction 1 runs along U with one
// form for each control point in V; any other value runs along V.
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(const VekFrFNurbsBipar& surface, int direction,
                                           const VekTolerance& tolerance)
    : VekMathNurbsMultiForm(direction == 1 ? *surface.GetKnotVectorU() : *surface.GetKnotVectorV(), 3,
                            direction == 1 ? surface.GetNumberOfCPsV() : surface.GetNumberOfCPsU(), tolerance) {
  const int n = knots_.GetNumberOfControlPoints();
  // The forms are the inner loop, so points_ holds control point 1 of each form, then control
  // point 2 of each. With 3 forms, control point 2 of form 3 lands at index 5. Append relies on
  // this layout.
  for (int i = 1; i <= n; ++i)
    for (int form = 1; form <= forms_; ++form) {
      VekMathPoint point;
      const int u = direction == 1 ? i : form, v = direction == 1 ? form : i;
      surface.GetOneControlPoint(u, v, point);
      points_.push_back(point);
      if (surface.IsRational()) weights_.push_back(surface.GetOneWeight(u, v));
    }
}

// Starts as a copy of the first piece and appends the others in the order given, without turning
// any round. Raise must not return: the *pieces[0] after the comma is there only to give both
// branches one type.
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(const VekFrFNurbsMultiForm* const* pieces, int n, double gap,
                                           const VekTolerance& tolerance)
    : VekFrFNurbsMultiForm(n > 0 && pieces && pieces[0]
                               ? *pieces[0]
                               : (VekGeometricObjectsInputError::Raise("There are no pieces to join"), *pieces[0])) {
  // Replaces the tolerance copied from the first piece before the loop, as Append measures its
  // gaps with it.
  tolerance_ = tolerance;
  for (int i = 1; i < n; ++i) {
    if (!pieces[i]) VekGeometricObjectsInputError::Raise("A piece to join is missing");
    Append(*pieces[i], gap);
  }
}

// Joins two forms under the tolerance of the first; the last argument is not used.
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(const VekMathNurbsMultiForm& first, const VekMathNurbsMultiForm& second,
                                           double gap, int)
    : VekMathNurbsMultiForm(first) {
  Append(second, gap);
}

// Replaces the whole form by a single curve. Plane data get z = 0, while dim_ stays 2. Weights are
// cleared first, so none are left over when the new data are not rational.
void VekFrFNurbsMultiForm::FromData(const VekNurbsData& data) {
  dim_ = data.GetCoordinates();
  forms_ = 1;
  knots_ = data.GetKnots();
  points_.clear(), weights_.clear();
  for (int i = 1; i <= data.GetNumberOfControlPoints(); ++i) {
    const double* pole = data.GetPole(i);
    points_.emplace_back(pole[0], pole[1], dim_ == 3 ? pole[2] : 0);
    if (data.IsRational()) weights_.push_back(data.GetWeight(i));
  }
  Changed();
}

// Picks the conversion by the type of the basic curve. NURBS and splines come over whole and are
// cut to the limits at the end; conics and lines are built on the asked range from the start.
void VekFrFNurbsMultiForm::FromCurve(const VekCurve& given, const VekCrvLimits* limits) {
  VekCrvLimits range = limits ? *limits : given.GetMaxLimits();
  // The ends are read after this call, so that whatever it does to range reaches the form.
  const VekCurve& curve = *given.GetBasicCurve(range);
  const double low = range.GetLowParam(), high = range.GetHighParam();
  const auto* nurbs = dynamic_cast<const VekNurbsCurve*>(&curve);
  const auto* plane = dynamic_cast<const VekPNurbs*>(&curve);
  const auto* spline = dynamic_cast<const VekSplineCurve*>(&curve);
  const auto* flatSpline = dynamic_cast<const VekPSpline*>(&curve);
  if (nurbs || plane) {
    FromData(nurbs ? nurbs->GetData() : plane->GetData());
  } else if (spline || flatSpline) {
    const VekSplineData& data = spline ? spline->GetData() : flatSpline->GetData();
    VekNurbsData image =
        VekNurbsData::FromSpline(HermiteToSpline(data.GetNumberOfNodes(), data.params.data(), data.coordinates,
                                                 data.points.data(), data.d1.data(), data.d2.data()),
                                 data.coordinates, false);
    // The index offsets are not part of the Hermite data, so they are carried over from the
    // curve's own knot vector before FromData takes the knots.
    image.GetKnots().SetIndexOffset(curve.GetKnotVector()->GetIndexOffset());
    image.GetKnots().SetRightIndexOffset(curve.GetKnotVector()->GetRightIndexOffset());
    FromData(image);
  } else if (const auto* conic = dynamic_cast<const VekConic*>(&curve)) {
    VekMathPoint center;
    VekMathVector a, b;
    conic->GetCenter(center);
    conic->GetDirections(a, b);
    FromData(VekNurbsData::FromSpline(ConicToSpline(conic->GetShape(), low, high, 3,
                                                    [&](double x, double y, double* row) {
                                                      const VekMathPoint p = center + (x * a + y * b);
                                                      p.GetCoord(row);
                                                    }),
                                      3, true));
  } else if (const auto* flat = dynamic_cast<const VekPConic*>(&curve)) {
    const VekPConicFrame& frame = flat->GetFrame();
    FromData(VekNurbsData::FromSpline(ConicToSpline(flat->GetShape(), low, high, 2,
                                                    [&](double x, double y, double* row) {
                                                      for (int c = 0; c < 2; ++c)
                                                        row[c] = frame.center[c] +
                                                                 (x * frame.first[c] + y * frame.second[c]);
                                                    }),
                                      2, true));
  } else if (const auto* line = dynamic_cast<const VekPLine*>(&curve)) {
    VekSurParam a, b;
    line->GetSurParam(range.GetLow(), a);
    line->GetSurParam(range.GetHigh(), b);
    // Degree 1 with both knots double: four knots for two control points, so the form runs
    // straight from one end of the range to the other and keeps the line's parameters.
    const double poles[4] = {a.GetParamU(), a.GetParamV(), b.GetParamU(), b.GetParamV()}, ends[2] = {low, high};
    const int multiplicities[2] = {2, 2};
    VekKnotVector knots(1);
    knots.SetNonUniformKnotVector(1, 2, ends, multiplicities);
    FromData(VekNurbsData(knots, 2, poles, nullptr));
  } else if (curve.HasMathCurve()) {  // a line
    double poles[6];
    const double ends[2] = {low, high};
    curve.EvalPoint(range.GetLow()).GetCoord(poles);
    curve.EvalPoint(range.GetHigh()).GetCoord(poles + 3);
    const int multiplicities[2] = {2, 2};
    VekKnotVector knots(1);
    knots.SetNonUniformKnotVector(1, 2, ends, multiplicities);
    FromData(VekNurbsData(knots, 3, poles, nullptr));
  } else {
    VekGeometricObjectsInputError::Raise("The curve has no exact NURBS form");
  }
  // Without limits the full curve stays. With them the split is made only where an end lies inside
  // the knots by more than the tolerance, which spares forms already built on the range.
  if (limits) {
    const double ends[2] = {low, high}, first = knots_.GetKnots()[0],
                 last = knots_.GetKnots()[knots_.GetNumberOfArcs()];
    if (low > first + tolerance_.Epsg() || high < last - tolerance_.Epsg()) ActiveSplit(ends, tolerance_.Epsg());
  }
}

// Adds next behind the end of this form. Degrees and weights are first made alike, then the
// touching end points merge and the knots are strung together. Both ends at the joint must be
// clamped, since the last and first control points are taken for the end points.
void VekFrFNurbsMultiForm::Append(const VekMathNurbsMultiForm& next, double gap) {
  if (next.GetNumberOfForms() != forms_ || next.GetDimension() != dim_)
    VekGeometricObjectsInputError::Raise("Pieces to join have different forms");
  // A copy to work on: its degree, weights and points change below, while next stays as it is.
  VekFrFNurbsMultiForm other(next, 0);
  const int degree = std::max(knots_.GetDegree(), other.knots_.GetDegree());
  IncreaseDegree(degree - knots_.GetDegree());
  other.IncreaseDegree(degree - other.knots_.GetDegree());
  // Weights of 1 leave a form's shape unchanged and let it be joined to a rational one.
  if (IsRational() != other.IsRational()) {
    if (!IsRational()) weights_.assign(points_.size(), 1);
    if (!other.IsRational()) other.weights_.assign(other.points_.size(), 1);
  }
  // The ends become one point; weights of a curve may all be multiplied by one factor.
  const size_t end = points_.size() - forms_;
  for (int form = 0; form < forms_; ++form) {
    VekMathPoint &a = points_[end + form], &b = other.points_[form];
    // Written with a negation so that a distance that is not a number is refused too. With a gap
    // of 0 the resolution still applies.
    if (!(a.DistanceTo(b) <= std::max(gap, tolerance_.Resolution())))
      VekGeometricObjectsInputError::Raise("The pieces to join lie apart");
    // The joint moves to the midpoint. Only this side is changed, because the other side's first
    // row is dropped when the points are inserted.
    if (a.DistanceTo(b) > 0) a = a + 0.5 * (b - a);
    if (!IsRational()) continue;
    // Each form has its own factor. With a last weight of 0.5 here and a first weight of 2 there
    // it is 0.25, and the added piece then starts at 0.5 as well.
    const double factor = weights_[end + form] / other.weights_[form];
    for (size_t i = form; i < other.weights_.size(); i += forms_) other.weights_[i] *= factor;
  }
  points_.insert(points_.end(), other.points_.begin() + forms_, other.points_.end());
  if (IsRational()) weights_.insert(weights_.end(), other.weights_.begin() + forms_, other.weights_.end());

  std::vector<double> knots(knots_.GetKnots(), knots_.GetKnots() + knots_.GetNumberOfKnots());
  std::vector<int> multiplicities;
  for (int i = 1; i <= knots_.GetNumberOfKnots(); ++i) multiplicities.push_back(knots_.GetKnotMultiplicity(i));
  // The joint turns from an end knot into an inner one, where multiplicity equal to the degree
  // fits a single shared point. Two cubics of one arc give 4 + 3 + 4 = 11 knots for 7 control
  // points.
  multiplicities.back() = degree;
  // The added knots move but keep their spacing: if this form ends at 2, knots 5, 6, 8 become 2,
  // 3, 5. The first one coincides with the joint and is skipped.
  const double shift = knots.back() - other.knots_.GetKnots()[0];
  for (int i = 1; i < other.knots_.GetNumberOfKnots(); ++i) {
    knots.push_back(other.knots_.GetKnots()[i] + shift);
    multiplicities.push_back(other.knots_.GetKnotMultiplicity(i + 1));
  }
  knots_.SetNonUniformKnotVector(degree, static_cast<int>(knots.size()), knots.data(), multiplicities.data());
  knots_.SetRightIndexOffset(other.knots_.GetRightIndexOffset());
  limited_ = 0;
  Changed();
}

// --- The same with a configuration

VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekMathSetOfPoints& poles,
                                           int isRational, const VekKnotVector& knots, int dim, int nbForms,
                                           const double* weights, const VekTolerance& tolerance)
    : VekFrFNurbsMultiForm(poles, isRational, knots, dim, nbForms, weights, tolerance) {
  // Set once the delegated constructor is done, so the conversion itself cannot see the
  // configuration passed in. The constructors below work the same way.
  configuration_ = configuration;
}
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekCurve* curve,
                                           const VekCrvLimits* limits, const VekTolerance& tolerance)
    : VekFrFNurbsMultiForm(curve, limits, tolerance) {
  configuration_ = configuration;
}
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekKnotVector& knots,
                                           const VekMathSetOfPointsND& points, const VekMathSetOfPointsND& d1,
                                           const VekMathSetOfPointsND& d2, const VekTolerance& tolerance)
    : VekFrFNurbsMultiForm(knots, points, d1, d2, tolerance) {
  configuration_ = configuration;
}
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekFrFNurbsBipar& surface,
                                           int direction, const VekTolerance& tolerance)
    : VekFrFNurbsMultiForm(surface, direction, tolerance) {
  configuration_ = configuration;
}
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration,
                                           const VekFrFNurbsMultiForm* const* pieces, int n, double gap,
                                           const VekTolerance& tolerance)
    : VekFrFNurbsMultiForm(pieces, n, gap, tolerance) {
  configuration_ = configuration;
}
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekMathNurbsMultiForm& first,
                                           const VekMathNurbsMultiForm& second, double gap, int option)
    : VekFrFNurbsMultiForm(first, second, gap, option) {
  configuration_ = configuration;
}
VekFrFNurbsMultiForm::VekFrFNurbsMultiForm(VekSoftwareConfiguration* configuration, const VekFrFNurbsMultiForm& other)
    : VekFrFNurbsMultiForm(other) {
  // Overwrites whatever configuration the copy brought along.
  configuration_ = configuration;
}
