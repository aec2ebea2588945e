/*
 * Builds, for a polynomial B-spline surface or profile whose control points coincide somewhere,
 * substitutes whose derivative in one direction points the same way but does not vanish there.
 * Create cuts the spline into Bezier spans; each span loses the powers of the distance from its
 * ends that make its derivative vanish, and is raised back to the common degree. EvalNormal takes
 * each vanishing tangent from a substitute, any other from the surface itself, and normalises
 * their cross product. A substitute differs from the surface in position and in its other tangent,
 * so nothing but the one tangent may be read from it.
 */
#include "VekSteadyTangents.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekBSpline.h"
#include "VekMathAxis.h"
#include "VekMathInterval.h"
#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekNurbsCurve.h"
#include "VekNurbsData.h"
#include "VekNurbsSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSurfaceJet.h"
#include "VekTabulatedCylinder.h"

namespace {

constexpr double kRounding = 1e-14;  // of coordinates

// Binomial coefficient. After step i the result is C(n - k + i, i), a whole number, so the
// division leaves no rounding: Choose(5, 2) goes 1, 4, 10.
double Choose(int n, int k) {
  double result = 1;
  for (int i = 1; i <= k; ++i) result = result * (n - k + i) / i;
  return result;
}

// The rows of control points of one span. Two are the same but for rounding of what made them.
class Span {
 public:
  Span(int degree, int width, const double* points) : degree_(degree), width_(width), points_(points) {}
  // Compares point by point, three coordinates at a time, so that each point is measured against
  // its own size. A NaN makes the rows differ.
  bool IsSame(int a, int b) const {
    for (int c = 0; c < width_; c += 3) {
      double size = 0, apart = 0;
      for (int k = c; k < c + 3; ++k) {
        const double x = points_[a * width_ + k], y = points_[b * width_ + k];
        size = std::max({size, std::fabs(x), std::fabs(y)}), apart = std::max(apart, std::fabs(x - y));
      }
      if (!(apart <= kRounding * size)) return false;
    }
    return true;
  }
  // How many of the first (or last) differences vanish: the power of the distance from that end.
  int CountStill(bool isHigh) const {
    // Three equal rows at an end give 2. When all rows are equal both ends count up to the degree,
    // which callers have to catch.
    int count = 0;
    while (count < degree_ && (isHigh ? IsSame(degree_ - count, degree_ - count - 1) : IsSame(count, count + 1)))
      ++count;
    return count;
  }
  // Control points whose differences are those of the derivative divided by its powers at both ends, from a given one.
  std::vector<double> MakeSteady(int still[2], const double* start) const {
    // At least 1 as long as some difference is left, because one that does not vanish is counted
    // from neither end.
    const int left = degree_ - still[0] - still[1];  // control points after the first one
    std::vector<double> steady(start, start + width_);
    for (int i = 0; i < left; ++i) {
      const int from = i + still[0];
      // The derivative is a Bernstein sum of the differences; without the vanishing outer terms
      // and the common powers it is one of degree left - 1, whose coefficients need this change of
      // binomials. Degree 3 with still = {1, 0} has left = 2 and the factors 3 * 2 / (2 * 1) = 3
      // and 3 * 1 / (2 * 1) = 1.5.
      const double factor = degree_ * Choose(degree_ - 1, from) / (left * Choose(left - 1, i));
      for (int c = 0; c < width_; ++c)
        steady.push_back(steady[size_t(i * width_ + c)] +
                         factor * (points_[(from + 1) * width_ + c] - points_[from * width_ + c]));
    }
    Elevate(left, steady);
    return steady;
  }
  // Control points of what is left of a span without powers of the distance from its ends, `gone` at each.
  template <class Stretch>
  std::vector<double> Divide(const int gone[2], const Stretch& stretch) const {
    // Works on the rows themselves, not on their differences: the outer rows are dropped and the
    // others rescaled to Bernstein coefficients of degree left. Degree 3 with gone = {1, 0} gives
    // the factors 3, 1.5 and 1. An end with nothing gone has factor 1, so the joint to the next
    // span stays in place.
    const int left = degree_ - gone[0] - gone[1];
    std::vector<double> rest;
    for (int i = 0; i <= left; ++i) {
      rest.insert(rest.end(), points_ + (i + gone[0]) * width_, points_ + (i + gone[0] + 1) * width_);
      stretch(rest.data() + i * width_, Choose(degree_, i + gone[0]) / Choose(left, i));
    }
    Elevate(left, rest);
    return rest;
  }

 private:
  void Elevate(int degree, std::vector<double>& points) const {  // to the common one
    for (int n = degree; n < degree_; ++n) {
      points.insert(points.end(), points.end() - width_, points.end());
      // Each new row mixes two old ones, so the loop runs downwards while row i - 1 is still the
      // old one: values 0, 2 of degree 1 become 0, 1, 2.
      for (int i = n; i > 0; --i)
        for (int c = 0; c < width_; ++c) {
          double& x = points[size_t(i * width_ + c)];
          x += double(i) / (n + 1) * (points[size_t((i - 1) * width_ + c)] - x);
        }
    }
  }

  const int degree_, width_;
  const double* const points_;
};

// Each distinct knot comes `degree` times, and once more at both ends, to suit poles whose spans
// share their end rows: cubic spans over 0, 1, 2 get 4 + 3 + 4 = 11 knots for 7 poles.
void SetBezierPoints(VekBSpline& spline, std::vector<double> poles) {
  std::vector<double> knots;
  for (const double knot : spline.knots)
    if (knots.empty() || knot > knots.back()) knots.insert(knots.end(), size_t(spline.degree), knot);
  knots.insert(knots.begin(), knots.front()), knots.push_back(knots.back());
  spline.knots = std::move(knots), spline.poles = std::move(poles);
}

// Gives a spline the steady tangents; which of its spans have others than before. None when it stands still nowhere.
std::vector<bool> MakeSteady(VekBSpline& spline) {
  const int p = spline.degree, width = spline.width, count = spline.GetNumberOfPoles();
  const Span all(count - 1, width, spline.poles.data());
  int i = 1;
  while (i < count && !all.IsSame(i - 1, i)) ++i;
  if (i >= count) return {};
  const std::vector<double> bezier = spline.GetBezierPoints();
  const size_t size = size_t(p + 1) * size_t(width);
  std::vector<bool> isSteady;
  // The Bezier points hold the joints twice, once per span; the poles hold them once, hence each
  // span adds all but its first row.
  std::vector<double> poles(bezier.begin(), bezier.begin() + width);
  for (size_t at = 0; at < bezier.size(); at += size) {
    const Span span(p, width, &bezier[at]);
    int still[2] = {span.CountStill(false), span.CountStill(true)};
    // Dividing such a span would leave a negative degree, so it is kept as a constant one.
    if (still[0] == p) still[0] = still[1] = 0;  // no tangent at all
    isSteady.push_back(still[0] + still[1] > 0);
    // Starts where the span before ended, since the changed differences move all that follows.
    const std::vector<double> start(poles.end() - width, poles.end()), steady = span.MakeSteady(still, start.data());
    poles.insert(poles.end(), steady.begin() + width, steady.end());
  }
  if (std::find(isSteady.begin(), isSteady.end(), true) == isSteady.end()) return {};
  SetBezierPoints(spline, std::move(poles));
  return isSteady;
}

// Where a spline ends in a pole, the tangents round it vanish with the distance: the faster the more control points are
// one there. Gives it rows without those powers in spans that also stand still at an end, and tells which ones have
// them. `isPole`: whether a row is one; `stretch` widens a row by a factor.
template <class IsPole, class Stretch>
std::vector<bool> OpenPoles(VekBSpline& spline, const IsPole& isPole, const Stretch& stretch) {
  const int p = spline.degree, width = spline.width;
  if (!isPole(spline.poles.data()) && !isPole(spline.poles.data() + spline.poles.size() - size_t(width))) return {};
  const std::vector<double> bezier = spline.GetBezierPoints();
  const size_t size = size_t(p + 1) * size_t(width);
  std::vector<bool> isOpen;
  std::vector<double> poles(bezier.begin(), bezier.begin() + width);
  for (size_t at = 0; at < bezier.size(); at += size) {
    const Span span(p, width, &bezier[at]);
    const int still[2] = {span.CountStill(false), span.CountStill(true)};
    int gone[2] = {0, 0};
    // Only the outer ends of the first and the last span can be opened. Where `still` differences
    // vanish, still + 1 rows are one with the pole, and that many powers go.
    for (const bool isHigh : {false, true})
      if (isHigh ? at + size == bezier.size() : at == 0)
        if (still[0] + still[1] > 0 && isPole(&bezier[at + (isHigh ? size - size_t(width) : 0)]))
          gone[isHigh] = still[isHigh] + 1;
    // At least one row has to remain; otherwise the span is copied with factors of 1.
    isOpen.push_back(gone[0] + gone[1] > 0 && gone[0] + gone[1] <= p);
    if (!isOpen.back()) gone[0] = gone[1] = 0;
    const std::vector<double> rest = span.Divide(gone, stretch);
    if (at == 0) poles.assign(rest.begin(), rest.begin() + width);
    poles.insert(poles.end(), rest.begin() + width, rest.end());
  }
  if (std::find(isOpen.begin(), isOpen.end(), true) == isOpen.end()) return {};
  SetBezierPoints(spline, std::move(poles));
  return isOpen;
}

}  // namespace

bool VekSteadyTangents::Along::IsSteady(int patch) const {
  if (isSteady.empty()) return false;
  // Patches beyond the ends take the answer of the nearest one.
  return isSteady[size_t(std::clamp(patch - first, 0, static_cast<int>(isSteady.size()) - 1))];
}

std::shared_ptr<const VekSteadyTangents> VekSteadyTangents::Create(const VekSurface& basic) {
  auto result = std::make_shared<VekSteadyTangents>();
  if (const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(&basic)) {
    const VekNurbsBiparData& data = nurbs->GetDefinition();
    if (data.IsRational()) return nullptr;
    for (const int k : {0, 1}) {
      const int first = data.GetKnots(k + 1).GetFirstArc();
      const auto store = [&](std::vector<bool> isSteady, const VekBSpline& rows, Along& along) {
        if (isSteady.empty()) return;
        VekNurbsBiparData steady = data;
        steady.SetRows(rows, k + 1);
        // Keeps the patch numbers of the basic surface, so that i and j mean the same in both.
        steady.GetKnots(k + 1).SetIndexOffset(1 - first);
        along = {std::move(isSteady), first, std::make_unique<const VekNurbsPatches>(std::move(steady))};
      };
      // `open` is copied before MakeSteady changes `rows`, as the poles are opened from the
      // original rows.
      VekBSpline rows = data.GetRows(k + 1), open = rows;
      store(MakeSteady(rows), rows, result->along_[k]);
      if (!result->along_[k].patches) continue;
      const auto isPole = [&](const double* row) {
        int c = 3;
        while (c < open.width && VekIsSameControlPoint(row, row + c)) c += 3;
        return c >= open.width;
      };
      // Scaling about the origin will do, because a tangent round the pole depends only on
      // differences within a row.
      const auto stretch = [&](double* row, double factor) {
        for (int c = 0; c < open.width; ++c) row[c] *= factor;
      };
      store(OpenPoles(open, isPole, stretch), open, result->round_[1 - k]);
    }
    return result->along_[0].patches || result->along_[1].patches ? result : nullptr;
  }
  const auto* const turned = dynamic_cast<const VekRevolutionSurface*>(&basic);
  const auto* const extruded = dynamic_cast<const VekTabulatedCylinder*>(&basic);
  const auto* const profile = dynamic_cast<const VekNurbsCurve*>(turned     ? turned->GetProfile()
                                                                 : extruded ? extruded->GetProfile()
                                                                            : nullptr);
  if (!profile || profile->IsRational()) return nullptr;
  const VekKnotVector& knots = profile->GetData().GetKnots();
  VekBSpline spline = profile->GetData().ToSpline();
  result->along_[0].isSteady = MakeSteady(spline);
  if (result->along_[0].isSteady.empty()) return nullptr;
  result->along_[0].first = knots.GetFirstArc();
  result->arcs_ = std::make_unique<const VekPolynomialArcs>(knots, spline.degree, 3, false, spline.GetBezierPoints());
  result->starts_.assign(knots.GetKnots(), knots.GetKnots() + knots.GetNumberOfArcs());
  // Not owned: the turned surface has to outlive this object, which calls it for each jet.
  result->turned_ = turned;
  if (!turned) return result;
  const VekMathAxis axis = turned->GetAxis();
  const VekMathPoint& centre = axis.GetOrigin();
  const VekMathVector up = axis.GetThirdDirection();
  const auto getFoot = [&](const double* point) { return centre + (VekMathPoint(point) - centre) * up * up; };
  const auto isPole = [&](const double* point) {
    const VekMathPoint foot = getFoot(point);
    return foot.DistanceTo(VekMathPoint(point)) <=
           kRounding * (foot.DistanceTo(centre) + foot.DistanceTo(VekMathPoint()));
  };
  const auto stretch = [&](double* point, double factor) {
    // Only the distance from the axis is scaled; the foot stays, so the point keeps its height
    // along the axis.
    const VekMathPoint foot = getFoot(point);
    for (int c = 0; c < 3; ++c) point[c] = foot[c] + factor * (point[c] - foot[c]);
  };
  spline = profile->GetData().ToSpline();
  result->round_[1].isSteady = OpenPoles(spline, isPole, stretch);
  if (result->round_[1].isSteady.empty()) return result;
  result->round_[1].first = knots.GetFirstArc();
  result->roundArcs_ =
      std::make_unique<const VekPolynomialArcs>(knots, spline.degree, 3, false, spline.GetBezierPoints());
  return result;
}

template <class T>
void VekSteadyTangents::EvalProfile(const VekPolynomialArcs& arcs, int arc, const T& u, const T& v, int order,
                                    T* jet) const {
  T profile[6][3];
  const double start = starts_[size_t(std::clamp(arc - along_[0].first, 0, static_cast<int>(starts_.size()) - 1))];
  if constexpr (std::is_same_v<T, double>)
    arcs.Eval(arc, u - start, (2 << order) - 1, *profile);
  else
    arcs.EvalInterval(arc, u.GetMin() - start, u.GetMax() - start, (2 << order) - 1, *profile);
  double factor = 1;
  for (int k = 2; k <= order; ++k) {
    factor /= k;
    for (T& x : profile[k]) x = factor * x;
  }
  if (turned_) return turned_->TurnJet(profile, v, order, jet);
  // An extruded profile leaves the v derivatives at zero, since only the tangent along u is asked
  // from it.
  std::fill(jet, jet + 3 * VekJetSize(order), T());
  for (int a = 0; a <= order; ++a) std::copy(profile[a], profile[a] + 3, jet + 3 * VekJetIndex(a, 0));
}

template <class T>
void VekSteadyTangents::EvalAny(int k, int i, int j, const T& u, const T& v, int order, T* jet) const {
  // StandsStill(k, i, j) has to hold, otherwise the substitute chosen below may be null.
  const bool isAlong = along_[k].IsSteady(k == 0 ? i : j);
  if (arcs_)
    EvalProfile(isAlong ? *arcs_ : *roundArcs_, i, u, v, order, jet);
  else
    (isAlong ? along_ : round_)[k].patches->EvalJet(i, j, u, v, order, jet);
}
void VekSteadyTangents::EvalJet(int k, int i, int j, double u, double v, int order, double* jet) const {
  EvalAny(k, i, j, u, v, order, jet);
}
void VekSteadyTangents::EvalJet(int k, int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                                VekMathInterval* jet) const {
  EvalAny(k, i, j, u, v, order, jet);
}

bool VekSteadyTangents::EvalNormal(const VekSurface& surface, int i, int j, double u, double v, int order,
                                   double* normal, const double* known) const {
  if (!StandsStill(0, i, j) && !StandsStill(1, i, j)) return false;
  bool isFound = false;
  VekJetDispatch<4>(order, [&](auto constant) {
    constexpr int N = constant;
    VekJet3<double, N> along[2];
    double longest = 0;
    for (const int k : {0, 1}) {
      double jet[3 * VekJetSize(N + 1)];
      if (StandsStill(k, i, j))
        EvalJet(k, i, j, u, v, N + 1, jet);
      else if (known)
        std::copy_n(known, 3 * VekJetSize(N + 1), jet);
      else
        surface.EvalJet(i, j, u, v, N + 1, jet);
      // One order more than that of the normal is evaluated, because taking the tangent uses one
      // up.
      const VekJet3<double, N + 1> whole(jet);
      along[k] = k == 0 ? whole.DerivU() : whole.DerivV();
      longest = std::max(longest, VekMathVector(jet + 3 + 3 * k).SquareNorm());
    }
    const VekJet3<double, N> cross = along[0].Cross(along[1]);
    const VekJet<double, N> square = cross.SquareNorm();
    // For tangents of equal length the sine of their angle has to exceed about 1e-8. If not,
    // `normal` is left untouched and false is returned.
    isFound = square.c[0] > 1e-16 * longest * longest && longest > kVekPerhapsVanished;
    if (isFound) (cross * square.InverseRoot()).Store(normal);
  });
  return isFound;
}
