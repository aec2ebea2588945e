#include "VekSteadyTangents.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "VekBSpline.h"
#include "VekMathInterval.h"
#include "VekMathVector.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekRevolutionSurface.h"
#include "VekSurfaceJet.h"
#include "VekTabulatedCylinder.h"

namespace {

double Choose(int n, int k) {
  double result = 1;
  for (int i = 1; i <= k; ++i) result = result * (n - k + i) / i;
  return result;
}

// The rows of control points of one span. Two are the same but for rounding of what made them.
class Span {
 public:
  Span(int degree, int width, const double* points) : degree_(degree), width_(width), points_(points) {}
  bool IsSame(int a, int b) const {
    constexpr double kRounding = 1e-14;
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
    int count = 0;
    while (count < degree_ && (isHigh ? IsSame(degree_ - count, degree_ - count - 1) : IsSame(count, count + 1)))
      ++count;
    return count;
  }
  // Control points whose differences are those of the derivative divided by its powers at both ends, from a given one.
  std::vector<double> MakeSteady(int still[2], const double* start) const {
    const int left = degree_ - still[0] - still[1];  // control points after the first one
    std::vector<double> steady(start, start + width_);
    for (int i = 0; i < left; ++i) {
      const int from = i + still[0];
      const double factor = degree_ * Choose(degree_ - 1, from) / (left * Choose(left - 1, i));
      for (int c = 0; c < width_; ++c)
        steady.push_back(steady[size_t(i * width_ + c)] +
                         factor * (points_[(from + 1) * width_ + c] - points_[from * width_ + c]));
    }
    for (int n = left; n < degree_; ++n) {  // to the common degree
      steady.insert(steady.end(), steady.end() - width_, steady.end());
      for (int i = n; i > 0; --i)
        for (int c = 0; c < width_; ++c) {
          double& x = steady[size_t(i * width_ + c)];
          x += double(i) / (n + 1) * (steady[size_t((i - 1) * width_ + c)] - x);
        }
    }
    return steady;
  }

 private:
  const int degree_, width_;
  const double* const points_;
};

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
  std::vector<double> poles(bezier.begin(), bezier.begin() + width);
  for (size_t at = 0; at < bezier.size(); at += size) {
    const Span span(p, width, &bezier[at]);
    int still[2] = {span.CountStill(false), span.CountStill(true)};
    if (still[0] == p) still[0] = still[1] = 0;  // no tangent at all
    isSteady.push_back(still[0] + still[1] > 0);
    const std::vector<double> start(poles.end() - width, poles.end()), steady = span.MakeSteady(still, start.data());
    poles.insert(poles.end(), steady.begin() + width, steady.end());
  }
  if (std::find(isSteady.begin(), isSteady.end(), true) == isSteady.end()) return {};
  std::vector<double> knots;
  for (const double knot : spline.knots)
    if (knots.empty() || knot > knots.back()) knots.insert(knots.end(), size_t(p), knot);
  knots.insert(knots.begin(), knots.front()), knots.push_back(knots.back());
  spline.knots = std::move(knots), spline.poles = std::move(poles);
  return isSteady;
}

}  // namespace

bool VekSteadyTangents::Along::IsSteady(int patch) const {
  if (isSteady.empty()) return false;
  return isSteady[size_t(std::clamp(patch - first, 0, static_cast<int>(isSteady.size()) - 1))];
}

std::shared_ptr<const VekSteadyTangents> VekSteadyTangents::Create(const VekSurface& basic) {
  auto result = std::make_shared<VekSteadyTangents>();
  if (const auto* const nurbs = dynamic_cast<const VekNurbsSurface*>(&basic)) {
    const VekNurbsBiparData& data = nurbs->GetDefinition();
    if (data.IsRational()) return nullptr;
    for (const int k : {0, 1}) {
      Along& along = result->along_[k];
      VekBSpline rows = data.GetRows(k + 1);
      along.isSteady = MakeSteady(rows);
      if (along.isSteady.empty()) continue;
      VekNurbsBiparData steady = data;
      steady.SetRows(rows, k + 1);
      along.first = data.GetKnots(k + 1).GetFirstArc();
      steady.GetKnots(k + 1).SetIndexOffset(1 - along.first);
      along.patches = std::make_unique<const VekNurbsPatches>(std::move(steady));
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
  result->turned_ = turned;
  return result;
}

template <class T>
void VekSteadyTangents::EvalProfile(int arc, const T& u, const T& v, int order, T* jet) const {
  T profile[6][3];
  const double start = starts_[size_t(std::clamp(arc - along_[0].first, 0, static_cast<int>(starts_.size()) - 1))];
  if constexpr (std::is_same_v<T, double>)
    arcs_->Eval(arc, u - start, (2 << order) - 1, *profile);
  else
    arcs_->EvalInterval(arc, u.GetMin() - start, u.GetMax() - start, (2 << order) - 1, *profile);
  double factor = 1;
  for (int k = 2; k <= order; ++k) {
    factor /= k;
    for (T& x : profile[k]) x = factor * x;
  }
  if (turned_) return turned_->TurnJet(profile, v, order, jet);
  std::fill(jet, jet + 3 * VekJetSize(order), T());
  for (int a = 0; a <= order; ++a) std::copy(profile[a], profile[a] + 3, jet + 3 * VekJetIndex(a, 0));
}

void VekSteadyTangents::EvalJet(int k, int i, int j, double u, double v, int order, double* jet) const {
  arcs_ ? EvalProfile(i, u, v, order, jet) : along_[k].patches->EvalJet(i, j, u, v, order, jet);
}
void VekSteadyTangents::EvalJet(int k, int i, int j, const VekMathInterval& u, const VekMathInterval& v, int order,
                                VekMathInterval* jet) const {
  arcs_ ? EvalProfile(i, u, v, order, jet) : along_[k].patches->EvalJet(i, j, u, v, order, jet);
}
