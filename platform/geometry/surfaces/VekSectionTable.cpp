/*
 * Stores sections as rows of values with first and second derivatives and evaluates the quintics
 * between them. Rows arrive from point sets, a reader or another table; Build then checks them and
 * derives knots, patch axis and polynomial coefficients. Expand and EvalColumn work on those
 * coefficients alone, so Build has to follow a change of rows before the next evaluation.
 * Coefficients are kept in a variable running from 0 to 1 over an interval, and Expand converts to
 * the track parameter.
 */
#include "VekSectionTable.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathHermite.h"
#include "VekMathSetOfPointsND.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

// Entry k of `from` names the source column of column k: {3, 4, 5} makes those the first three. A
// negative spineColumn means no spine; otherwise a row gets three spine numbers: value, first and
// second derivative. Order and finiteness are checked later, by Build.
VekSectionTable VekSectionTable::Read(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                      const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2,
                                      const std::vector<int>& from, int spineColumn) {
  const int count = params.GetNumberOfPoints();
  if (params.GetDimension() < 1 || values.GetNumberOfPoints() != count || d1.GetNumberOfPoints() != count ||
      d2.GetNumberOfPoints() != count)
    VekGeometricObjectsInputError::Raise("The sets that describe sections have different numbers of points");
  const VekMathSetOfPointsND* const sets[3] = {&values, &d1, &d2};
  for (const VekMathSetOfPointsND* const set : sets)
    for (const int column : from)
      if (column < 0 || column >= set->GetDimension() || spineColumn >= set->GetDimension())
        VekGeometricObjectsInputError::Raise("A column of the sections lies outside their sets");
  VekSectionTable table;
  table.columns = static_cast<int>(from.size());
  std::vector<double>* const targets[3] = {&table.values, &table.d1, &table.d2};
  for (int row = 0; row < count; ++row) {
    table.params.push_back(params[row][0]);
    for (int k = 0; k < 3; ++k) {
      for (const int column : from) targets[k]->push_back((*sets[k])[row][column]);
      if (spineColumn >= 0) table.spine.push_back((*sets[k])[row][spineColumn]);
    }
  }
  return table;
}

// Takes over the rows of a table with the same columns. A row at an existing parameter, within the
// tolerance, replaces the numbers there but not the parameter; others must lie outside the
// original range.
void VekSectionTable::Merge(const VekSectionTable& more, double epsilon) {
  const auto insert = [](std::vector<double>& into, const std::vector<double>& from, size_t row, size_t other,
                         size_t size, bool replaces) {
    const auto begin = from.begin() + static_cast<long>(other * size);
    if (replaces)
      std::copy(begin, begin + static_cast<long>(size), into.begin() + static_cast<long>(row * size));
    else
      into.insert(into.begin() + static_cast<long>(row * size), begin, begin + static_cast<long>(size));
  };
  // Taken before the loop, so that several new rows beyond an end are measured against the
  // original range.
  const double first = params.front(), last = params.back();
  if (more.spine.empty() != spine.empty()) spine.clear();  // incomplete data are none
  for (size_t other = 0; other < more.params.size(); ++other) {
    const double param = more.params[other], near = epsilon * (1 + std::fabs(param));
    // Searching from param - near also finds an existing row slightly below the new one.
    const size_t row = size_t(std::lower_bound(params.begin(), params.end(), param - near) - params.begin());
    const bool replaces = row < params.size() && std::fabs(params[row] - param) <= near;
    if (!replaces) {
      if (param > first && param < last)
        VekGeometricObjectsInputError::Raise("A section to append lies between existing ones");
      (param < first ? addedAtStart : addedAtEnd) += param < first || param > last;
      params.insert(params.begin() + static_cast<long>(row), param);
    }
    const size_t size = size_t(columns);
    insert(values, more.values, row, other, size, replaces);
    insert(d1, more.d1, row, other, size, replaces);
    insert(d2, more.d2, row, other, size, replaces);
    if (!spine.empty()) insert(spine, more.spine, row, other, 3, replaces);
  }
}

// Joins a table that shares a border row with this one. The own row keeps its derivatives, so the
// existing interval keeps its shape, and the mismatch falls on the first new interval. Where that
// is too long to absorb it, an extra row close to the border confines it. Without a shared row
// this is a plain Merge.
void VekSectionTable::Continue(VekSectionTable more, const VekTolerance& tolerance) {
  const double epsilon = tolerance.RelativeEpsilon();
  const int count = more.GetNumberOfRows();
  const bool isAbove = count > 0 && more.params.back() > params.back();
  // Above, the last own row meets the first new one; below, the first own row meets the last new
  // one.
  const size_t border = isAbove ? params.size() - 1 : 0, shared = isAbove || count == 0 ? 0 : size_t(count) - 1;
  if (count < 2 || std::fabs(more.params[shared] - params[border]) > epsilon * (1 + std::fabs(params[border])))
    return Merge(more, epsilon);
  // The error of an interval is at most this share of a wrong first derivative times its length, or of a wrong second
  // one times the square of that.
  constexpr double kSlopeShare = 0.2, kBendShare = 0.0173;
  double reach = HUGE_VAL;
  for (int column = 0; column < columns; ++column) {
    const size_t own = border * size_t(columns) + size_t(column), other = shared * size_t(columns) + size_t(column);
    const double allowed =
        endsInDirection && column + 3 >= columns ? tolerance.AngleEpsilon() : 0.1 * tolerance.Resolution();
    // Solves the error bounds for the length: an allowed error of 0.001 and slopes differing by
    // 0.01 give 0.001 / (0.2 * 0.01) = 0.5. Equal derivatives divide by zero and give infinity,
    // hence no restriction.
    reach = std::min({reach, allowed / (kSlopeShare * std::fabs(more.d1[other] - d1[own])),
                      std::sqrt(allowed / (kBendShare * std::fabs(more.d2[other] - d2[own])))});
  }
  // Keeps the extra row from falling onto the border when derivatives differ widely.
  reach = std::max(reach, tolerance.Epsg());
  const size_t size = size_t(columns), next = isAbove ? 1 : shared - 1;
  if (reach < std::fabs(more.params[next] - more.params[shared])) {
    // The extra row is read off the new table's own quintics, so these must exist first.
    more.Build();
    const double at = more.params[shared] + (isAbove ? reach : -reach);
    double row[3][kMaxColumns];
    more.Expand(isAbove ? 1 : count - 1, at, 2, row);
    // Expand gives Taylor coefficients, rows hold derivatives.
    for (int column = 0; column < columns; ++column) row[2][column] *= 2;
    const size_t place = isAbove ? 1 : shared;
    more.params.insert(more.params.begin() + long(place), at);
    int order = 0;
    for (std::vector<double>* const numbers : {&more.values, &more.d1, &more.d2}) {
      numbers->insert(numbers->begin() + long(place * size), row[order], row[order] + columns);
      ++order;
    }
  }
  const size_t kept = isAbove ? 0 : more.params.size() - 1;
  // With the own border numbers copied in, the replacement in Merge leaves the border row as it
  // was.
  for (const auto& [from, to] : {std::pair(&values, &more.values), {&d1, &more.d1}, {&d2, &more.d2}})
    std::copy_n(from->begin() + long(border * size), size, to->begin() + long(kept * size));
  Merge(more, epsilon);
}

// The comparison is negated so that parameters that are not numbers fail as well. Strict increase
// matters because spans are divisors.
void VekSectionTable::Check() const {
  if (params.size() < 2) VekGeometricObjectsInputError::Raise("A surface of sections has fewer than two of them");
  for (size_t k = 1; k < params.size(); ++k)
    if (!(params[k] > params[k - 1]))
      VekGeometricObjectsInputError::Raise("The parameters of sections do not increase");
  for (const std::vector<double>* const numbers : {&params, &values, &d1, &d2, &spine})
    if (!std::all_of(numbers->begin(), numbers->end(), [](double x) { return std::isfinite(x); }))
      VekGeometricObjectsInputError::Raise("The sections of a surface are not all finite numbers");
}

// `extra` columns are appended to the coefficients and start at zero; the rows have no data for
// them.
void VekSectionTable::Build(int extra) {
  Check();
  width = columns + extra;
  const int count = GetNumberOfRows();
  std::vector<int> multiplicities(size_t(count), 3);
  // Degree 5 with inner multiplicity 3 keeps second derivatives continuous. Three rows give 6 + 3
  // + 6 = 15 knots and so 9 control points, matching three data a row.
  multiplicities.front() = multiplicities.back() = 6;
  knots.SetNonUniformKnotVector(5, count, params.data(), multiplicities.data());
  knots.SetIndexOffset(addedAtStart);
  knots.SetRightIndexOffset(addedAtEnd);
  // Two rows added in front make -1 the first patch, and the patch that was 1 is still 1.
  axis = VekSurPatchAxis(params, 1 - addedAtStart);
  isHalfTurn.assign(size_t(count) - 1, 0);
  coefficients.assign(size_t(count - 1) * 6 * size_t(width), 0.0);
  for (int interval = 0; interval + 1 < count; ++interval)
    for (int column = 0; column < columns; ++column) {
      const size_t a = size_t(interval * columns + column), b = a + size_t(columns);
      const double low[3] = {values[a], d1[a], d2[a]}, high[3] = {values[b], d1[b], d2[b]};
      SetColumn(interval, column, low, high);
    }
}

// Coefficients lie by interval, then power, then column, with `width` and not `columns` as the
// stride.
void VekSectionTable::SetColumn(int interval, int column, const double low[3], const double high[3]) {
  const double span = params[size_t(interval) + 1] - params[size_t(interval)];
  double c[6];
  // In the unit variable, where no power of a short span costs digits.
  VekMathHermiteQuintic(low[0], low[1] * span, low[2] * span * span, high[0], high[1] * span, high[2] * span * span, 1,
                        c);
  for (int power = 0; power < 6; ++power)
    coefficients[(size_t(interval) * 6 + size_t(power)) * size_t(width) + size_t(column)] = c[power];
}

void VekSectionTable::GetSets(VekMathSetOfPointsND& outParams, VekMathSetOfPointsND& outValues,
                              VekMathSetOfPointsND& outD1, VekMathSetOfPointsND& outD2) const {
  const int count = GetNumberOfRows();
  const auto fill = [count](VekMathSetOfPointsND& set, const std::vector<double>& from, int dimension) {
    VekMathSetOfPointsND fresh(dimension, count);
    for (int row = 0; row < count; ++row) fresh.AddPoint(&from[size_t(row) * size_t(dimension)]);
    set = fresh;
  };
  fill(outParams, params, 1);
  fill(outValues, values, columns);
  fill(outD1, d1, columns);
  fill(outD2, d2, columns);
}

// Takes an interval index from 0, not a patch number, and the position within it as a part from 0
// to 1.
double VekSectionTable::EvalColumn(int interval, int column, double part) const {
  const double* const c = &coefficients[size_t(interval) * 6 * size_t(width) + size_t(column)];
  double value = 0;
  for (int power = 5; power >= 0; --power) value = value * part + c[power * width];
  return value;
}

// Yields Taylor coefficients, not derivatives, for orders up to 5, with the extra columns
// included.
void VekSectionTable::Expand(int patch, double u, int order, double (*out)[kMaxColumns]) const {
  const int interval = Interval(patch);
  const double start = params[size_t(interval)], span = params[size_t(interval) + 1] - start, x = (u - start) / span;
  const double* const c = &coefficients[size_t(interval) * 6 * size_t(width)];
  VekJetDispatch<5>(order, [&](auto constant) {
    for (int column = 0; column < width; ++column) {
      double sums[constant + 1] = {};
#pragma GCC unroll 6
      for (int power = 5; power >= 0; --power) {
#pragma GCC unroll 6
        // Horner's scheme carried on to the derivatives. k runs down because sums[k] needs the
        // previous sums[k - 1]; coefficients above 5 - power are still zero. For x * x at 3 the
        // sums end as 9, 6, 1.
        for (int k = std::min<int>(constant, 5 - power); k > 0; --k) sums[k] = sums[k] * x + sums[k - 1];
        sums[0] = sums[0] * x + c[power * width + column];
      }
      for (int k = 0; k <= constant; ++k) out[k][column] = sums[k];
    }
  });
  // Back from the unit variable: the k-th coefficient is divided by the k-th power of the span.
  double scale = 1 / span;
  for (int k = 1; k <= order; ++k, scale /= span)
    for (int column = 0; column < width; ++column) out[k][column] *= scale;
}

void VekSectionTable::Expand(int patch, const VekMathInterval& u, int order,
                             VekMathInterval (*out)[kMaxColumns]) const {
  // All powers about the middle; what they can add over the stretch widens each coefficient.
  double middle[6][kMaxColumns];
  Expand(patch, u.Middle(), 5, middle);
  // Widened slightly, so that rounding of the half length cannot leave out an end.
  const double radius = 0.5 * u.Length() * (1 + 1e-15);
  for (int k = 0; k <= order; ++k)
    for (int column = 0; column < width; ++column) {
      double spread = 0, power = radius, choose = k + 1;
      for (int m = k + 1; m <= 5; ++m) {
        // Adds the most that the m-th coefficient can contribute at this radius. For x * x about 3
        // with radius 1, the value 9 gets a spread of 6 + 1 = 7, so 2..16 encloses the true 4..16.
        spread += choose * std::fabs(middle[m][column]) * power;
        power *= radius;
        // Steps the binomial m over k on to m + 1 over k: for k = 1 it runs 2, 3, 4, 5.
        choose = choose * (m + 1) / (m + 1 - k);
      }
      // Above order 5 a quintic has no terms; the index is capped to stay within the array.
      const double value = k <= 5 ? middle[std::min(k, 5)][column] : 0;
      spread += 4e-15 * (std::fabs(value) + spread);
      out[k][column] = VekMathInterval(value - spread, value + spread);
    }
}

// Writes rows without the derived coefficients. Columns go in threes as point or vector, the rest
// singly, with a length dimension that drops by one for each derivative.
void VekSectionTable::Write(VekGeometryWriter& out) const {
  out.Int(GetNumberOfRows());
  out.Int(addedAtStart);
  out.Int(addedAtEnd);
  out.Int(!spine.empty());
  for (int row = 0; row < GetNumberOfRows(); ++row) {
    out.Number(params[size_t(row)], VekGeometryWriter::kLength);
    for (int column = 0; column < columns;) {
      const size_t at = size_t(row * columns + column);
      if (columns - column >= 3) {
        // Only the last three columns can be a direction, which has no length dimension: six
        // columns with the flag are a point and a direction.
        const int dimension = endsInDirection && column + 3 == columns ? 0 : 1;
        if (dimension == 1)
          out.Point(VekMathPoint(&values[at]));
        else
          out.Vector(VekMathVector(&values[at]), 0);
        out.Vector(VekMathVector(&d1[at]), dimension - 1);
        out.Vector(VekMathVector(&d2[at]), dimension - 2);
        column += 3;
      } else {
        out.Number(values[at], 0);
        out.Number(d1[at], -1);
        out.Number(d2[at], -2);
        ++column;
      }
    }
    for (int k = 0; k < 3 && !spine.empty(); ++k) out.Number(spine[size_t(3 * row + k)], 1 - k);
  }
}

// `columns` and `endsInDirection` are not in the data, and `columns` must be the number used in
// writing. The result is checked but not built.
VekSectionTable VekSectionTable::Read(VekGeometryReader& in, int columns, bool endsInDirection) {
  VekSectionTable table;
  table.endsInDirection = endsInDirection;
  table.columns = columns;
  const int count = in.Count(2, sizeof(double) * size_t(1 + 3 * columns));
  table.addedAtStart = in.Int(0, count - 1);
  table.addedAtEnd = in.Int(0, count - 1);
  const int hasSpine = in.Int(0, 1);
  for (int row = 0; row < count; ++row) {
    table.params.push_back(in.Number());
    for (int column = 0; column < columns;) {
      // Must group columns as Write does, because the values of a group precede its derivatives.
      const int size = columns - column >= 3 ? 3 : 1;
      for (std::vector<double>* const target : {&table.values, &table.d1, &table.d2})
        for (int k = 0; k < size; ++k) target->push_back(in.Number());
      column += size;
    }
    for (int k = 0; k < 3 && hasSpine; ++k) table.spine.push_back(in.Number());
  }
  table.Check();
  return table;
}
