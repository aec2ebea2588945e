#include "VekBSpline.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>

#include "VekGeometricObjectsInputError.h"
#include "VekNurbsData.h"

namespace {
// Rows of numbers: to = a * x + b * y.
void Mix(double* to, double a, const double* x, double b, const double* y, int width) {
  for (int c = 0; c < width; ++c) to[c] = a * x[c] + b * y[c];
}

constexpr int kMostSize = VekNurbsData::kMaxDegree + 1;

// The shares of the control points span - p ... span in the polar form of a B-spline at p increasing arguments that
// follow each other in a refinement of the knots, `span` holding the knot before them: discrete B-splines, which are
// never negative. An argument that is a knot gives exact zeros and ones.
void PolarWeights(const double* knots, int p, int span, const double* arguments, double* weights) {
  weights[0] = 1;
  for (int k = 1; k <= p; ++k) {
    const double t = arguments[k - 1];
    double saved = 0;
    for (int r = 0; r < k; ++r) {
      const double low = knots[span + 1 - k + r], high = knots[span + 1 + r], length = high - low, part = weights[r];
      weights[r] = saved + part * ((high - t) / length);
      saved = part * ((t - low) / length);
    }
    weights[k] = saved;
  }
}

void Combine(const VekBSpline& spline, int first, const double* weights, double* to) {
  std::fill_n(to, spline.width, 0.0);
  for (int j = 0; j <= spline.degree; ++j) {
    if (weights[j] == 0) continue;
    const double* const pole = spline.poles.data() + static_cast<size_t>(first + j) * spline.width;
    for (int c = 0; c < spline.width; ++c) to[c] += weights[j] * pole[c];
  }
}

// The rank of the control point among span - p ... span that stands on these knots; -1: none.
int FindPole(const std::vector<double>& knots, int p, int span, const double* wanted) {
  for (int i = span; i >= span - p; --i)
    if (std::equal(wanted, wanted + p, knots.data() + i + 1)) return i;
  return -1;
}
}  // namespace

void VekBSplineBasis(const double* knots, int degree, int span, double t, int order, double* values) {
  const int p = degree, size = p + 1;
  std::fill(values, values + static_cast<size_t>(order + 1) * size, 0.0);
  // Triangle of the basis functions (upper part) and knot differences (lower part).
  double triangle[kMostSize * kMostSize + 4 * kMostSize];
  double *left = triangle + size * size, *right = left + size, *a = right + size;
  auto ndu = [&](int i, int j) -> double& { return triangle[i * size + j]; };
  ndu(0, 0) = 1;
  for (int j = 1; j <= p; ++j) {
    left[j] = t - knots[span + 1 - j];
    right[j] = knots[span + j] - t;
    double saved = 0;
    for (int r = 0; r < j; ++r) {
      ndu(j, r) = right[r + 1] + left[j - r];
      const double part = ndu(r, j - 1) / ndu(j, r);
      ndu(r, j) = saved + right[r + 1] * part;
      saved = left[j - r] * part;
    }
    ndu(j, j) = saved;
  }
  for (int j = 0; j <= p; ++j) values[j] = ndu(j, p);
  for (int r = 0; r <= p; ++r) {
    int s1 = 0, s2 = 1;
    a[0] = 1;
    double factor = p;
    for (int k = 1; k <= std::min(order, p); ++k) {
      double d = 0;
      const int rk = r - k, pk = p - k;
      double *const from = a + s1 * size, *const to = a + s2 * size;
      if (r >= k) d = (to[0] = from[0] / ndu(pk + 1, rk)) * ndu(rk, pk);
      const int j1 = rk >= -1 ? 1 : -rk, j2 = r - 1 <= pk ? k - 1 : p - r;
      for (int j = j1; j <= j2; ++j) {
        to[j] = (from[j] - from[j - 1]) / ndu(pk + 1, rk + j);
        d += to[j] * ndu(rk + j, pk);
      }
      if (r <= pk) {
        to[k] = -from[k - 1] / ndu(pk + 1, r);
        d += to[k] * ndu(r, pk);
      }
      values[k * size + r] = d * factor;
      std::swap(s1, s2);
      factor *= p - k;
    }
  }
}

void VekRestrictBezier(int degree, int width, double* p, double a, double b) {
  const auto cut = [&](double x, bool keepLow) {
    const double y = 1 - x;
    for (int n = 1; n <= degree; ++n) {
      if (keepLow) {
        for (int i = degree; i >= n; --i)
          for (int c = 0; c < width; ++c) p[i * width + c] = y * p[(i - 1) * width + c] + x * p[i * width + c];
      } else {
        for (int i = 0; i <= degree - n; ++i)
          for (int c = 0; c < width; ++c) p[i * width + c] = y * p[i * width + c] + x * p[(i + 1) * width + c];
      }
    }
  };
  if (std::fabs(b) > 0.1) {
    if (b != 1) cut(b, true);
    if (a != 0) cut(a / b, false);
  } else {  // near 0 the first cut would leave nothing
    cut(a, false);
    cut((b - a) / (1 - a), true);
  }
}

int VekBSpline::GetMultiplicity(double knot) const {
  const auto range = std::equal_range(knots.begin(), knots.end(), knot);
  return static_cast<int>(range.second - range.first);
}

int VekBSpline::FindSpan(double t) const {
  const int last = GetNumberOfPoles();  // knots[last] is the first copy of the high end
  const auto next = std::upper_bound(knots.begin() + degree + 1, knots.begin() + last, t);
  return static_cast<int>(next - knots.begin()) - 1;
}

void VekBSpline::Eval(double t, double* row) const {
  const int span = FindSpan(t);
  std::vector<double> basis(static_cast<size_t>(degree) + 1);
  VekBSplineBasis(knots.data(), degree, span, t, 0, basis.data());
  std::fill(row, row + width, 0.0);
  for (int j = 0; j <= degree; ++j) {
    const double* pole = poles.data() + static_cast<size_t>(span - degree + j) * width;
    for (int c = 0; c < width; ++c) row[c] += basis[j] * pole[c];
  }
}

void VekBSpline::InsertKnot(double t, int times) {
  times = std::min(times, (t == knots.front() || t == knots.back() ? degree + 1 : degree) - GetMultiplicity(t));
  if (times <= 0) return;
  std::vector<double> finer;
  finer.reserve(knots.size() + static_cast<size_t>(times));
  const auto at = std::upper_bound(knots.begin(), knots.end(), t);
  finer.insert(finer.end(), knots.begin(), at);
  finer.insert(finer.end(), static_cast<size_t>(times), t);
  finer.insert(finer.end(), at, knots.end());
  Refine(std::move(finer));
}

bool VekBSpline::RaiseMultiplicities(const double* values, const int* multiplicities, int n, double near) {
  std::map<double, int> raised;
  for (int i = 0; i < n; ++i) {
    double value = values[i], distance = near;
    const auto take = [&](double knot) {
      if (std::fabs(knot - values[i]) <= distance) value = knot, distance = std::fabs(knot - values[i]);
    };
    double below = -HUGE_VAL, above = HUGE_VAL;
    const auto old = std::lower_bound(knots.begin(), knots.end(), value);
    if (old != knots.end()) above = *old;
    if (old != knots.begin()) below = *std::prev(old);
    const auto fresh = raised.lower_bound(value);
    if (fresh != raised.end()) above = std::min(above, fresh->first);
    if (fresh != raised.begin()) below = std::max(below, std::prev(fresh)->first);
    take(above), take(below);
    if (!(value >= knots.front() && value <= knots.back())) return false;
    const bool isEnd = value == knots.front() || value == knots.back();
    int& multiplicity = raised.try_emplace(value, GetMultiplicity(value)).first->second;
    multiplicity = std::max(multiplicity, std::min(multiplicities[i], isEnd ? degree + 1 : degree));
  }
  std::vector<double> finer;
  auto from = knots.cbegin();
  for (const auto& [knot, multiplicity] : raised) {
    const auto [first, last] = std::equal_range(from, knots.cend(), knot);
    finer.insert(finer.end(), from, first);
    finer.insert(finer.end(), static_cast<size_t>(multiplicity), knot);
    from = last;
  }
  finer.insert(finer.end(), from, knots.cend());
  if (finer.size() > knots.size()) Refine(std::move(finer));
  return true;
}

void VekBSpline::Refine(std::vector<double> finer) {
  const int p = degree, n = static_cast<int>(finer.size()) - p - 1;
  std::vector<double> fresh(static_cast<size_t>(n) * width);
  double weights[kMostSize];
  int span = p;
  for (int i = 0; i < n; ++i) {
    while (knots[span + 1] <= finer[i]) ++span;
    double* const to = fresh.data() + static_cast<size_t>(i) * width;
    // A control point whose knots are the old ones stays as it is.
    const int same = FindPole(knots, p, span, finer.data() + i + 1);
    if (same >= 0) {
      std::copy_n(poles.data() + static_cast<size_t>(same) * width, width, to);
    } else {
      PolarWeights(knots.data(), p, span, finer.data() + i + 1, weights);
      Combine(*this, span - p, weights, to);
    }
  }
  poles.swap(fresh);
  knots.swap(finer);
}

bool VekBSpline::RemoveKnot(double t, double allowed, double* error) {
  const int p = degree, s = GetMultiplicity(t);
  if (s == 0 || t <= knots.front() || t >= knots.back()) return false;
  const int r = static_cast<int>(std::upper_bound(knots.begin(), knots.end(), t) - knots.begin()) - 1;
  // Old points Q come from new points P by insertion: Q[i] = a[i] P[i] + (1 - a[i]) P[i - 1] for i = first ... last,
  // one equation more than unknown points. The recursion from the left divides by a, the one from the right by 1 - a;
  // they meet where a passes one half, and the remaining equation there gives the error.
  const int first = r - p, last = r - s;
  const auto old = [&](int i) { return poles.data() + static_cast<size_t>(i) * width; };
  if (last < first) {  // no equation: the curve is torn there, unless both ends are one
    double gap = 0;
    for (int c = 0; c < width; ++c) gap = std::max(gap, std::fabs(old(first)[c] - old(last)[c]));
    if (error) *error = gap;
    if (!(gap <= allowed)) return false;
    poles.erase(poles.begin() + static_cast<ptrdiff_t>(first) * width,
                poles.begin() + static_cast<ptrdiff_t>(first + 1) * width);
    knots.erase(knots.begin() + r);
    return true;
  }
  auto weight = [&](int i) { return (t - knots[i]) / (knots[i + p + 1] - knots[i]); };
  int meeting = first;
  while (meeting < last && weight(meeting) >= 0.5) ++meeting;
  std::vector<double> fresh(static_cast<size_t>(last - first + 2) * width);  // P[first - 1] ... P[last]
  const auto made = [&](int i) { return fresh.data() + static_cast<size_t>(i - first + 1) * width; };
  std::copy(old(first - 1), old(first), made(first - 1));
  std::copy(old(last + 1), old(last + 1) + width, made(last));
  for (int i = first; i < meeting; ++i) {
    const double a = weight(i);
    Mix(made(i), 1 / a, old(i), -(1 - a) / a, made(i - 1), width);
  }
  for (int i = last; i > meeting; --i) {
    const double a = weight(i);
    Mix(made(i - 1), 1 / (1 - a), old(i), -a / (1 - a), made(i), width);
  }
  double gap = 0;
  const double a = weight(meeting);
  for (int c = 0; c < width; ++c)
    gap = std::max(gap, std::fabs(old(meeting)[c] - a * made(meeting)[c] - (1 - a) * made(meeting - 1)[c]));
  if (error) *error = gap;
  if (!(gap <= allowed)) return false;
  // P[first] ... P[last - 1] replace Q[first] ... Q[last]; P[last] is Q[last + 1] and stays.
  std::copy(made(first), made(last), poles.begin() + static_cast<ptrdiff_t>(first) * width);
  const auto gone = poles.begin() + static_cast<ptrdiff_t>(last) * width;
  poles.erase(gone, gone + width);
  knots.erase(knots.begin() + r);
  return true;
}

bool VekBSpline::IsReducible(double t, int multiplicity, double allowed) const {
  const auto range = std::equal_range(knots.begin(), knots.end(), t);
  const ptrdiff_t copies = range.second - range.first, reach = 2 * degree + 3;
  if (copies <= multiplicity) return true;
  const ptrdiff_t first = std::max<ptrdiff_t>(range.first - knots.begin() - reach, 0);
  const ptrdiff_t last = std::min<ptrdiff_t>(range.second - knots.begin() + reach, std::ssize(knots));
  VekBSpline near;
  near.degree = degree, near.width = width;
  near.knots.assign(knots.begin() + first, knots.begin() + last);
  near.poles.assign(poles.begin() + first * width, poles.begin() + (last - degree - 1) * width);
  for (ptrdiff_t k = copies; k > multiplicity; --k)
    if (!near.RemoveKnot(t, allowed)) return false;
  return true;
}

std::vector<double> VekBSpline::GetBezierPoints() const {
  const int p = degree, last = GetNumberOfPoles();
  const size_t row = static_cast<size_t>(width), size = static_cast<size_t>(p + 1) * row;
  std::vector<double> bezier;
  bezier.reserve(static_cast<size_t>(last) * size);
  for (int span = p; span < last; ++span) {
    const double low = knots[span], high = knots[span + 1];
    if (!(high > low)) continue;
    const double* const from = poles.data() + static_cast<size_t>(span - p) * row;
    bezier.insert(bezier.end(), from, from + size);
    double* const points = bezier.data() + bezier.size() - size;
    const auto point = [&](int j) { return points + static_cast<size_t>(j) * row; };
    // The knots that a point stands on give way to the ends of the span, the farthest ones first.
    for (int pass = 1; pass < p; ++pass)
      for (int j = 0; j < p - pass; ++j) {
        const double l = knots[span - p + j + pass], r = knots[span + 1 + j];
        if (l != low) Mix(point(j), (r - low) / (r - l), point(j), (low - l) / (r - l), point(j + 1), width);
      }
    for (int pass = 1; pass < p; ++pass)
      for (int j = p; j > pass; --j) {
        const double r = knots[span + 1 + j - pass];
        if (r != high) Mix(point(j), (high - low) / (r - low), point(j), (r - high) / (r - low), point(j - 1), width);
      }
    // Neighbours meet in the very same point unless the curve is torn there.
    if (span > p && knots[span - p] < low) std::copy_n(points - row, row, points);
  }
  return bezier;
}

void VekBSpline::RaiseDegree(int by) {
  for (; by > 0; --by) {
    const int p = degree, q = p + 1;
    std::vector<double> raised;  // every knot once more
    raised.reserve(2 * knots.size());
    for (size_t i = 0; i < knots.size(); ++i) {
      if (i == 0 || knots[i] != knots[i - 1]) raised.push_back(knots[i]);
      raised.push_back(knots[i]);
    }
    // The polar form of the raised curve is the mean of the old one over all ways to leave one argument out. The other
    // arguments stand on a refinement of the old knots: no weight is negative, so that nothing cancels out.
    const int n = static_cast<int>(raised.size()) - q - 1;
    std::vector<double> fresh(static_cast<size_t>(n) * width);
    double arguments[kMostSize], part[kMostSize], weights[kMostSize];
    int span = p;
    for (int i = 0; i < n; ++i) {
      while (knots[span + 1] <= raised[i]) ++span;
      std::fill(weights, weights + q, 0.0);
      const double* const all = raised.data() + i + 1;  // q of them
      for (int first = 0, next; first < q; first = next) {
        for (next = first + 1; next < q && all[next] == all[first];) ++next;
        std::copy(all, all + first, arguments);
        std::copy(all + first + 1, all + q, arguments + first);
        PolarWeights(knots.data(), p, span, arguments, part);
        const double share = static_cast<double>(next - first) / q;
        for (int j = 0; j <= p; ++j) weights[j] += share * part[j];
      }
      Combine(*this, span - p, weights, fresh.data() + static_cast<size_t>(i) * width);
    }
    degree = q;
    poles.swap(fresh);
    knots.swap(raised);
  }
}

VekBSpline VekBSpline::Extract(double low, double high) const {
  if (std::min(GetMultiplicity(low), GetMultiplicity(high)) < degree) {
    VekBSpline finer(*this);
    finer.InsertKnot(low, degree), finer.InsertKnot(high, degree);
    return finer.Extract(low, high);
  }
  const int p = degree;
  const auto begin = knots.begin(), end = knots.end();
  const int first = static_cast<int>(std::upper_bound(begin, end, low) - begin) - 1;  // last copy of the low knot
  const int last = static_cast<int>(std::lower_bound(begin, end, high) - begin);      // first copy of the high knot
  if (last <= first) VekGeometricObjectsInputError::Raise("The part of the curve that is asked for is empty");
  VekBSpline result;
  result.degree = p;
  result.width = width;
  result.knots.assign(p + 1, low);
  result.knots.insert(result.knots.end(), begin + first + 1, begin + last);
  result.knots.insert(result.knots.end(), p + 1, high);
  const auto start = poles.begin() + static_cast<ptrdiff_t>(first - p) * width;
  result.poles.assign(start, start + static_cast<ptrdiff_t>(result.GetNumberOfPoles()) * width);
  return result;
}

void VekBSpline::Reverse() {
  const double sum = knots.front() + knots.back(), low = knots.front(), high = knots.back();
  std::reverse(knots.begin(), knots.end());
  for (double& knot : knots) knot = knot == low ? high : knot == high ? low : sum - knot;
  const int n = static_cast<int>(poles.size()) / width;
  for (int i = 0; i < n / 2; ++i)
    std::swap_ranges(poles.begin() + static_cast<ptrdiff_t>(i) * width,
                     poles.begin() + static_cast<ptrdiff_t>(i + 1) * width,
                     poles.begin() + static_cast<ptrdiff_t>(n - 1 - i) * width);
}

namespace {

// Gives a spline the value and the first derivatives, up to `order`, that another one has at an end. Each of them fixes
// one more control point.
void TakeEnd(const VekBSpline& from, bool atEnd, int order, VekBSpline& to) {
  if (order < 0) return;
  const int p = to.degree, degree = from.degree, width = to.width;
  std::vector<double> mine(static_cast<size_t>(order + 1) * (p + 1)),
      theirs(static_cast<size_t>(order + 1) * (degree + 1));
  const double t = atEnd ? to.knots.back() : to.knots.front();
  const int span = to.FindSpan(t), oldSpan = from.FindSpan(t);
  VekBSplineBasis(to.knots.data(), p, span, t, order, mine.data());
  VekBSplineBasis(from.knots.data(), degree, oldSpan, t, order, theirs.data());
  for (int k = 0; k <= order; ++k) {
    const int mineRank = atEnd ? p - k : k;  // the point that derivative k adds
    for (int c = 0; c < width; ++c) {
      double rest = 0;
      for (int j = 0; j <= degree; ++j)
        rest += theirs[k * (degree + 1) + j] * from.poles[static_cast<size_t>(oldSpan - degree + j) * width + c];
      for (int j = 0; j < k; ++j) {
        const int rank = atEnd ? p - j : j;
        rest -= mine[k * (p + 1) + rank] * to.poles[static_cast<size_t>(span - p + rank) * width + c];
      }
      to.poles[static_cast<size_t>(span - p + mineRank) * width + c] = rest / mine[k * (p + 1) + mineRank];
    }
  }
}

// A symmetric system with a band: row i of the matrix holds the entries (i, i) ... (i, i + band - 1).
struct BandedSystem {
  int size, band, width;  // width: numbers in a row of the right side
  std::vector<double> matrix, rhs;
  double* Row(int i) { return matrix.data() + static_cast<size_t>(i) * band; }
  double* Right(int i) { return rhs.data() + static_cast<size_t>(i) * width; }
};

// The normal equations for the control points `first` ... `first + count - 1` of `to`, the others being given, over
// Gauss-like even samples of each span of either spline.
BandedSystem WriteNormalEquations(const VekBSpline& from, const VekBSpline& to, int first, int count) {
  const int p = to.degree, width = to.width, band = p + 1;
  std::vector<double> cells;
  std::merge(from.knots.begin(), from.knots.end(), to.knots.begin(), to.knots.end(), std::back_inserter(cells));
  cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
  BandedSystem system{count, band, width, std::vector<double>(static_cast<size_t>(count) * band, 0.0),
                      std::vector<double>(static_cast<size_t>(count) * width, 0.0)};
  std::vector<double> basis(band), target(width);
  const int samples = std::max(p, from.degree) + 2;
  for (size_t cell = 0; cell + 1 < cells.size(); ++cell) {
    const double length = cells[cell + 1] - cells[cell];
    for (int s = 0; s < samples; ++s) {
      const double t = cells[cell] + length * (s + 0.5) / samples, weight = length / samples;
      const int span = to.FindSpan(t);
      VekBSplineBasis(to.knots.data(), p, span, t, 0, basis.data());
      from.Eval(t, target.data());
      for (int j = 0; j <= p; ++j) {
        const int i = span - p + j;
        if (i >= first && i < first + count) continue;
        for (int c = 0; c < width; ++c) target[c] -= basis[j] * to.poles[static_cast<size_t>(i) * width + c];
      }
      for (int j = 0; j <= p; ++j) {
        const int i = span - p + j - first;
        if (i < 0 || i >= count) continue;
        for (int k = j; k <= p && i + k - j < count; ++k) system.Row(i)[k - j] += weight * basis[j] * basis[k];
        for (int c = 0; c < width; ++c) system.Right(i)[c] += weight * basis[j] * target[c];
      }
    }
  }
  return system;
}

// Cholesky's method in the band; the solution has the rows of the right side.
void Solve(BandedSystem& system, double* solution) {
  const int size = system.size, band = system.band, width = system.width;
  for (int i = 0; i < size; ++i) {
    double *row = system.Row(i), *right = system.Right(i);
    for (int k = std::max(0, i - band + 1); k < i; ++k) {
      const double *above = system.Row(k), *rightAbove = system.Right(k);
      const double factor = above[i - k];
      for (int j = i; j <= std::min(k + band - 1, size - 1); ++j) row[j - i] -= factor * above[j - k];
      for (int c = 0; c < width; ++c) right[c] -= factor * rightAbove[c];
    }
    if (!(row[0] > 0)) VekGeometricObjectsInputError::Raise("The knots do not suit the curve");
    const double pivot = std::sqrt(row[0]);
    for (int j = 0; j < band; ++j) row[j] /= pivot;
    for (int c = 0; c < width; ++c) right[c] /= pivot;
  }
  for (int i = size - 1; i >= 0; --i) {
    const double* row = system.Row(i);
    double* to = solution + static_cast<size_t>(i) * width;
    for (int c = 0; c < width; ++c) {
      double value = system.Right(i)[c];
      for (int j = 1; j < band && i + j < size; ++j) value -= row[j] * to[static_cast<size_t>(j) * width + c];
      to[c] = value / row[0];
    }
  }
}

}  // namespace

VekBSpline VekBSpline::Fit(int newDegree, const std::vector<double>& newKnots, int left, int right) const {
  VekBSpline result;
  result.degree = newDegree;
  result.width = width;
  result.knots = newKnots;
  const int n = result.GetNumberOfPoles();
  left = std::min(left, newDegree), right = std::min(right, newDegree);
  while (left + right + 2 > n)
    (left >= right ? left : right) -= 1;  // ends come first, then derivatives as far as they go
  result.poles.assign(static_cast<size_t>(n) * width, 0.0);
  TakeEnd(*this, false, left, result);
  TakeEnd(*this, true, right, result);

  // The others by least squares.
  const int first = left + 1, unknown = n - first - right - 1;
  if (unknown <= 0) return result;
  BandedSystem system = WriteNormalEquations(*this, result, first, unknown);
  Solve(system, result.poles.data() + static_cast<size_t>(first) * width);
  return result;
}
