/*
 * Keeps the nodes of a spline and its knot vector in step while nodes are moved, added or cut off,
 * and converts the nodes into Bezier arcs of degree 5. Edits change the arrays of data_ first and
 * then rebuild the knots through UpdateKnots, which also carries the index offsets that let old
 * arcs keep their numbers. SetParam does not test the order of the parameters, but AddPoints
 * searches them by bisection and needs them increasing.
 */
#include "VekSplineNodes.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekMathSetOfPointsND.h"

namespace {
constexpr int kDegree = 5;
constexpr double kSameParam = 1e-12;  // relative; two parameters closer than this are one node
}  // namespace

VekSplineNodes::VekSplineNodes(VekSplineData data, int leftOffset, int rightOffset)
    : data_(std::move(data)), knots_(kDegree) {
  // Tested before the knots are built, since UpdateKnots reads the first and last node.
  data_.Check();
  UpdateKnots(leftOffset, rightOffset);
}

void VekSplineNodes::UpdateKnots(int leftOffset, int rightOffset) {
  // Multiplicity 3 at degree 5 leaves two continuous derivatives at an inner node, and 6 at the
  // ends makes the curve start and stop there. Three nodes give 6 + 3 + 6 = 15 knots and so 15 - 6
  // = 9 coefficients, as many as there are points, first and second derivatives.
  std::vector<int> multiplicities(data_.params.size(), 3);
  multiplicities.front() = multiplicities.back() = kDegree + 1;
  knots_.SetNonUniformKnotVector(kDegree, GetNumberOfNodes(), data_.params.data(), multiplicities.data());
  knots_.SetIndexOffset(leftOffset);
  knots_.SetRightIndexOffset(rightOffset);
}

void VekSplineNodes::SetParam(int i, double value) {
  data_.params[i] = value;
  // The offsets are handed back in because rebuilding the knots sets them anew.
  UpdateKnots(knots_.GetIndexOffset(), knots_.GetRightIndexOffset());
}

// `column` selects points, d1 or d2. The knots depend on the parameters alone, so they need no
// update here.
void VekSplineNodes::SetRow(std::vector<double> VekSplineData::*column, int i, const double* values) {
  std::copy(values, values + data_.coordinates,
            (data_.*column).begin() + static_cast<ptrdiff_t>(i) * data_.coordinates);
}

// Leaves the knots behind the data, so the caller must finish with UpdateKnots. The three pointers
// must not point into data_, whose arrays may move while they grow.
void VekSplineNodes::InsertNode(int i, double param, const double* point, const double* d1, const double* d2) {
  const ptrdiff_t at = static_cast<ptrdiff_t>(i) * data_.coordinates;
  data_.params.insert(data_.params.begin() + i, param);
  data_.points.insert(data_.points.begin() + at, point, point + data_.coordinates);
  data_.d1.insert(data_.d1.begin() + at, d1, d1 + data_.coordinates);
  data_.d2.insert(data_.d2.begin() + at, d2, d2 + data_.coordinates);
}

// Sorts the rows into three groups, then replaces nodes, then inserts; an input error is raised
// while sorting, before the table has changed.
void VekSplineNodes::AddPoints(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& points,
                               const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, const int* columns) {
  const VekSplineData rows = VekSplineData::FromSets(params, points, d1, d2, columns, data_.coordinates);
  const int width = data_.coordinates;
  const double low = data_.params.front(), high = data_.params.back();
  // Checked before anything changes. Rows before the first node may come in either order.
  std::vector<int> before, after;
  std::vector<std::pair<int, int>> replaced;  // row, node
  for (int i = 0; i < rows.GetNumberOfNodes(); ++i) {
    const double t = rows.params[i];
    // One test on the sum is enough, since a NaN or an infinity in any term makes the sum not
    // finite.
    for (int c = 0; c < width; ++c)
      if (!std::isfinite(t + rows.points[i * width + c] + rows.d1[i * width + c] + rows.d2[i * width + c]))
        VekGeometricObjectsInputError::Raise("A node of a spline is not finite");
    const auto next = std::lower_bound(data_.params.begin(), data_.params.end(), t);
    // Relative to the largest parameter involved: for a spline from 0 to 1000, rows within 1e-9 of
    // a node count as that node.
    const double epsilon = kSameParam * std::max({std::fabs(t), std::fabs(low), std::fabs(high)});
    int same = -1;
    // `next` is the first node not below t, so the match can be this one or the one before it; if
    // both are close enough, the one before wins.
    if (next != data_.params.end() && *next - t <= epsilon) same = static_cast<int>(next - data_.params.begin());
    if (next != data_.params.begin() && t - next[-1] <= epsilon)
      same = static_cast<int>(next - data_.params.begin()) - 1;
    if (same >= 0)
      replaced.emplace_back(i, same);
    else if (t < low)
      before.push_back(i);
    else if (t > high)
      after.push_back(i);
    else
      VekGeometricObjectsInputError::Raise("A new node lies inside the spline");
  }
  const auto byParam = [&](int a, int b) { return rows.params[a] < rows.params[b]; };
  const auto equal = [&](int a, int b) { return rows.params[a] == rows.params[b]; };
  for (std::vector<int>* side : {&before, &after}) {
    // unique compares neighbours alone and therefore needs the sorted order. Rows with exactly
    // equal parameters become one node.
    std::sort(side->begin(), side->end(), byParam);
    side->erase(std::unique(side->begin(), side->end(), equal), side->end());
  }

  // Must come before the insertions, as the node numbers in `replaced` are those of the table
  // before it grows.
  for (const auto& [row, node] : replaced) {
    const double *p = rows.points.data() + row * width, *d = rows.d1.data() + row * width;
    // A row that repeats the point and the slope exactly leaves the second derivative of the node
    // alone.
    if (std::equal(p, p + width, GetPoint(node)) && std::equal(d, d + width, GetFirstDeriv(node))) continue;
    SetRow(&VekSplineData::points, node, p);
    SetRow(&VekSplineData::d1, node, d);
    SetRow(&VekSplineData::d2, node, rows.d2.data() + row * width);
  }
  const auto insert = [&](int place, int row) {
    InsertNode(place, rows.params[row], rows.points.data() + row * width, rows.d1.data() + row * width,
               rows.d2.data() + row * width);
  };
  // Rows in rising order go to places 0, 1, 2 and so on, each pushing the old nodes back; those
  // after the end are appended.
  for (size_t i = 0; i < before.size(); ++i) insert(static_cast<int>(i), before[i]);
  for (int row : after) insert(GetNumberOfNodes(), row);
  // Each node added in front raises the left offset by one, which makes up for the shift of the
  // old arcs.
  UpdateKnots(knots_.GetIndexOffset() + static_cast<int>(before.size()),
              knots_.GetRightIndexOffset() + static_cast<int>(after.size()));
}

int VekSplineNodes::Relimit(double low, double high, double tolerance) {
  if (!(low < high - tolerance) || low < data_.params.front() - tolerance || high > data_.params.back() + tolerance)
    return 0;
  // New end nodes stand on the quintics that they cut, so what is left does not change.
  int droppedLow = 0, droppedHigh = 0;
  const auto cut = [&](double t, bool atLow) {
    // A node within the tolerance serves as the new end as it stands, so the end may differ from
    // the limit by that much.
    const auto same =
        std::find_if(data_.params.begin(), data_.params.end(), [&](double p) { return std::fabs(p - t) <= tolerance; });
    int node = static_cast<int>(same - data_.params.begin());
    if (same == data_.params.end()) {
      int arc;
      double local, rows[9];
      // knots_ still describes the spline before both cuts, because UpdateKnots runs after them.
      knots_.SearchArcFromParameter(t, arc, local);
      GetArcs().Eval(arc, local, 7, rows);
      node = static_cast<int>(std::upper_bound(data_.params.begin(), data_.params.end(), t) - data_.params.begin());
      InsertNode(node, t, rows, rows + data_.coordinates, rows + 2 * data_.coordinates);
      (atLow ? droppedLow : droppedHigh) -= 1;  // the cut arc stays, in part
    }
    // The count is of arcs. With nodes at 0, 1, 2 and 3, a high cut at 2.5 inserts a node, counts
    // -1 and erases one node, so no arc is lost; a cut at 2 erases the node at 3 and loses one.
    const int count = GetNumberOfNodes(), from = atLow ? 0 : node + 1, to = atLow ? node : count;
    (atLow ? droppedLow : droppedHigh) += to - from;
    data_.params.erase(data_.params.begin() + from, data_.params.begin() + to);
    for (auto* column : {&data_.points, &data_.d1, &data_.d2})
      column->erase(column->begin() + static_cast<ptrdiff_t>(from) * data_.coordinates,
                    column->begin() + static_cast<ptrdiff_t>(to) * data_.coordinates);
  };
  // The high end goes first: erasing at the back leaves the numbers of the front arcs valid for
  // the low cut.
  cut(high, false);
  cut(low, true);
  UpdateKnots(knots_.GetIndexOffset() - droppedLow, knots_.GetRightIndexOffset() - droppedHigh);
  return 1;
}

std::unique_ptr<VekPolynomialArcs> VekSplineNodes::CreateArcs() const {
  const int width = data_.coordinates, n = GetNumberOfNodes();
  std::vector<double> bezier;
  bezier.reserve(static_cast<size_t>(n - 1) * (kDegree + 1) * width);
  for (int i = 0; i + 1 < n; ++i) {
    // The six Bezier points follow from the end conditions: the first two steps at either end fix
    // slope and second derivative. With h = 2, `first` is 0.4 and `second` 0.2; going from 0 to 2
    // with slopes 1 and second derivatives 0 gives 0, 0.4, 0.8, 1.2, 1.6, 2, a straight line
    // evenly run through.
    const double h = data_.params[i + 1] - data_.params[i], first = h / 5, second = h * h / 20;
    const double *p = GetPoint(i), *d = GetFirstDeriv(i), *s = GetSecondDeriv(i);
    const double *q = GetPoint(i + 1), *e = GetFirstDeriv(i + 1), *r = GetSecondDeriv(i + 1);
    for (int k = 0; k <= kDegree; ++k)
      for (int c = 0; c < width; ++c)
        bezier.push_back(k == 0   ? p[c]
                         : k == 1 ? p[c] + first * d[c]
                         : k == 2 ? p[c] + (2 * first * d[c] + second * s[c])
                         : k == 3 ? q[c] - (2 * first * e[c] - second * r[c])
                         : k == 4 ? q[c] - first * e[c]
                                  : q[c]);
  }
  return std::make_unique<VekPolynomialArcs>(knots_, kDegree, width, false, std::move(bezier));
}
