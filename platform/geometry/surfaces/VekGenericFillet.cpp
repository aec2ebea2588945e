/*
 * Evaluates a surface made of circular arcs, one across each u, from a table of sections with two
 * contacts, a centre, an opening angle and their derivatives. Input goes through MakeTable, which
 * builds the interpolation and then marks the intervals whose arcs come near a half turn; edits
 * change a copy of the table and swap it in. EvalJet expands the columns at u, maps v to a share
 * of the section and leaves the point to ExpandSection, which serves numbers and intervals alike.
 * A separate function computes the angle column from contacts and centre.
 */
#include "VekGenericFillet.h"

#include <algorithm>
#include <cmath>

#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekSectionTable.h"
#include "VekSurfaceJet.h"
#include "VekTolerance.h"

namespace {

// Columns of the table: contacts, centre, opening angle, and for half turns the direction across the first radius.
constexpr int kP1 = 0, kP2 = 3, kC = 6, kAngle = 9, kE = 10, kColumns = 10;

// Below this sine of the opening angle, on the obtuse side, the two radii no longer fix the plane of the section.
constexpr double kHalfTurnSine = 0.1;

// The place in the list is the table's own column, the entry the caller's: with iP2 = 7 the own
// columns 3 to 5 come from 7 to 9. The order must match kP1 to kAngle.
std::vector<int> Columns(int iP1, int iP2, int iC, int iAngle) {
  return {iP1, iP1 + 1, iP1 + 2, iP2, iP2 + 1, iP2 + 2, iC, iC + 1, iC + 2, iAngle};
}

// --- sin x / x and its Taylor coefficients

// The series of sin x / x and of its Taylor coefficients: term k of coefficient n is (-1)^k C(2k, n) x^(2k-n) /
// (2k+1)!.
struct SincSeries {
  static constexpr int kTerms = 10;
  double terms[6][kTerms];
  constexpr SincSeries() : terms{} {
    for (int n = 0; n < 6; ++n)
      for (int k = 0; k < kTerms; ++k) {
        double term = k & 1 ? -1 : 1;
        // For n = 2 and k = 1 this gives -1, and the next loop divides by 3!: -1/6, which is half
        // the second derivative of sin x / x at 0.
        for (int i = 0; i < n; ++i) term = term * (2 * k - i) / (i + 1);  // 0 for the powers that are gone
        for (int i = 2; i <= 2 * k + 1; ++i) term /= i;
        terms[n][k] = term;
      }
  }
};
constexpr SincSeries kSinc;

// Up to 1 by the series, which has no 0/0 and keeps all digits of the derivatives.
template <int N>
void ExpandSinc(double x, double* f) {
  if (std::fabs(x) < 1) {
    const double square = x * x;
    for (int n = 0; n <= N; ++n) {
      double sum = 0;
      // Horner's scheme in x squared. Terms with 2k < n are zero, and for odd n one factor x is
      // left over, which the next line adds.
      for (int k = SincSeries::kTerms - 1; 2 * k >= n; --k) sum = sum * square + kSinc.terms[n][k];
      f[n] = n & 1 ? sum * x : sum;
    }
    return;
  }
  // x f = sin x, derived n times.
  const double sine = std::sin(x), cosine = std::cos(x);
  double factorial = 1;
  f[0] = sine / x;
  // Coefficient n of x f is x f[n] + f[n - 1] and must equal that of sin x. Each step divides by
  // x, which does not enlarge errors because |x| is at least 1 here.
  for (int n = 1; n <= N; ++n) {
    factorial *= n;
    const double derived = n & 1 ? (n & 2 ? -cosine : cosine) : (n & 2 ? -sine : sine);
    f[n] = (derived / factorial - f[n - 1]) / x;
  }
}

template <int N>
void ExpandSinc(const VekMathInterval& x, VekMathInterval* f) {
  // The n-th derivative never exceeds 1 / (n + 1).
  double middle[6];
  const double radius = 0.5 * x.Length();
  ExpandSinc<N>(x.Middle(), middle);
  double factorial = 1;
  for (int n = 0; n <= N; ++n) {
    factorial *= std::max(n, 1);
    // By the mean value theorem coefficient n moves by at most radius / ((n + 2) n!), for n = 2 by
    // radius / 8. The 1e-15 leaves room for rounding in the middle value.
    const double spread = radius / ((n + 2) * factorial) + 1e-15;
    f[n] = VekMathInterval(middle[n] - spread, middle[n] + spread);
  }
}

// Gives Taylor coefficients, not derivatives. The derivatives repeat with period 4, so the two low
// bits of n choose function and sign.
void ExpandTurn(double x, int order, double* cosine, double* sine) {
  const double c = std::cos(x), s = std::sin(x);
  double factorial = 1;
  for (int n = 0; n <= order; ++n) {
    factorial *= std::max(n, 1);
    cosine[n] = (n & 1 ? (n & 2 ? s : -s) : (n & 2 ? -c : c)) / factorial;
    sine[n] = (n & 1 ? (n & 2 ? -c : c) : (n & 2 ? -s : s)) / factorial;
  }
}

void ExpandTurn(const VekMathInterval& x, int order, VekMathInterval* cosine, VekMathInterval* sine) {
  double c[6], s[6];
  ExpandTurn(x.Middle(), order, c, s);
  double factorial = 1;
  for (int n = 0; n <= order; ++n) {
    factorial *= std::max(n, 1);
    const double spread = 0.5 * x.Length() / factorial + 1e-15;
    cosine[n] = VekMathInterval(c[n] - spread, c[n] + spread);
    sine[n] = VekMathInterval(s[n] - spread, s[n] + spread);
  }
}

// --- One section
// ------------------------------------------------------------------------------------------------------

template <int N, class T>
VekJet<T, N> OfU(const T (*columns)[VekSectionTable::kMaxColumns], int column) {
  // Row k of the columns holds the Taylor coefficient of order k in u. The coefficients with v
  // stay zero, because the data of a section do not depend on v.
  VekJet<T, N> jet{T()};
  for (int k = 0; k <= N; ++k) jet.c[VekJetIndex(k, 0)] = columns[k][column];
  return jet;
}

template <int N, class T>
VekJet3<T, N> PointOfU(const T (*columns)[VekSectionTable::kMaxColumns], int column) {
  return {OfU<N>(columns, column), OfU<N>(columns, column + 1), OfU<N>(columns, column + 2)};
}

// The surface about a place of a section. `s` runs from 0 to 1 between the contacts; perV is its derivative.
template <int N, class T>
void ExpandSection(const T (*columns)[VekSectionTable::kMaxColumns], const T& s, double perV, bool isHalfTurn, T* jet) {
  // Away from half turns the point is center + a * first + b * second, with a = sin((1 - s) angle)
  // / sin(angle) and b = sin(s angle) / sin(angle), both written with sin x / x. An angle of 0
  // thus gives a straight line instead of 0/0. For a right angle and s = 0.5 both weights are
  // 0.7071, which puts the point on the circle.
  const VekJet3<T, N> center = PointOfU<N>(columns, kC);
  const VekJet3<T, N> first = PointOfU<N>(columns, kP1) - center, second = PointOfU<N>(columns, kP2) - center;
  const VekJet<T, N> angle = OfU<N>(columns, kAngle);
  VekJet<T, N> share(s);
  if constexpr (N > 0) share.c[VekJetIndex(0, 1)] = T() + perV;
  T f[6], g[6];
  if (!isHalfTurn) {
    const VekJet<T, N> rest = VekJet<T, N>(T() + 1.0) - share;
    const VekJet<T, N> toSecond = share * angle, toFirst = rest * angle;
    // `f` is filled anew for each argument, so each Apply must use it before the next ExpandSinc.
    ExpandSinc<N>(angle.c[0], f);
    const VekJet<T, N> inverse = angle.Apply(f).Inverse();
    ExpandSinc<N>(toFirst.c[0], f);
    const VekJet<T, N> a = rest * toFirst.Apply(f) * inverse;
    ExpandSinc<N>(toSecond.c[0], f);
    const VekJet<T, N> b = share * toSecond.Apply(f) * inverse;
    (center + first * a + second * b).Store(jet);
    return;
  }
  // The plane of the section comes from its own column. The distance of the second contact from the circle is spread
  // along the section.
  const VekJet3<T, N> across = PointOfU<N>(columns, kE);
  ExpandTurn(angle.c[0], N, f, g);
  // What the first radius, turned by the full angle, misses of the second one. Adding it times the
  // share makes the section end exactly on the second contact. It must be computed before `f` and
  // `g` are overwritten for `turn`.
  const VekJet3<T, N> gap = second - first * angle.Apply(f) - across * angle.Apply(g);
  const VekJet<T, N> turn = share * angle;
  ExpandTurn(turn.c[0], N, f, g);
  (center + first * turn.Apply(f) + across * turn.Apply(g) + gap * share).Store(jet);
}

// --- The normals of half turns

using Line = VekJet3<double, 3>;  // an expansion in u alone

// The unit normal of the section plane at an end of an interval, expanded towards its inside; so that the second radius
// is the first one turned about it by the opening angle.
Line PlaneNormal(const double (*columns)[VekSectionTable::kMaxColumns], double span, int inside) {
  // Three cases, by how the cross product of the radii vanishes at this end: not at all, to first
  // order, or faster. The thresholds are relative to the squared radius, so they do not depend on
  // the size of the model.
  const Line center = PointOfU<3>(columns, kC);
  const Line cross = (PointOfU<3>(columns, kP1) - center).Cross(PointOfU<3>(columns, kP2) - center);
  const auto norm = [](const Line& line, int k) {
    const int at = VekJetIndex(k, 0);
    return std::hypot(line.x[0].c[at], line.x[1].c[at], line.x[2].c[at]);
  };
  const double square = (PointOfU<3>(columns, kP1) - center).SquareNorm().c[0];
  const auto unit = [](const Line& line, double sign) { return line * (line.SquareNorm().InverseRoot() * sign); };
  if (norm(cross, 0) > 1e-5 * square) return unit(cross, 1);
  // The radii line up here but not beside it: what the cross product is divided by its zero.
  if (norm(cross, 1) * span > 1e-6 * square) {
    // At a distance h from the end the cross product is h * (c1 + h * c2 + ...), so moving the
    // coefficients down one place divides it by h. At the upper end h is negative inside the
    // interval, which `inside` = -1 makes up for. The coefficient of order 3 is lost, but
    // SetHalfTurns needs orders up to 2.
    Line rest;
    for (VekJet<double, 3>& x : rest.x) x = VekJet<double, 3>(0);
    for (int c = 0; c < 3; ++c)
      for (int k = 0; k < 3; ++k) rest.x[c].c[VekJetIndex(k, 0)] = cross.x[c].c[VekJetIndex(k + 1, 0)];
    return unit(rest, inside);
  }
  // The section is a half circle for longer than here: its plane stands across the track of the centre, on the side
  // that the sections beside it show, if they are no half circles.
  Line tangent;
  for (VekJet<double, 3>& x : tangent.x) x = VekJet<double, 3>(0);
  for (int c = 0; c < 3; ++c)
    for (int k = 0; k < 3; ++k) tangent.x[c].c[VekJetIndex(k, 0)] = (k + 1) * center.x[c].c[VekJetIndex(k + 1, 0)];
  if (norm(tangent, 0) == 0) VekGeometricObjectsInputError::Raise("A half circular section has no plane");
  double product = 0;
  for (int c = 0; c < 3; ++c) product += cross.x[c].c[VekJetIndex(2, 0)] * tangent.x[c].c[0];
  // A cross product that starts with order 2 has the same sign on both sides of the end, so
  // `inside` plays no part. Its direction against the tangent picks the sign; if it is too small,
  // the tangent is taken as it is.
  const bool isShown = norm(cross, 2) * span * span > 1e-6 * square;
  return unit(tangent, isShown && product < 0 ? -1 : 1);
}

void SetHalfTurns(VekSectionTable& table) {
  for (int interval = 0; interval + 1 < table.GetNumberOfRows(); ++interval) {
    const double u0 = table.params[size_t(interval)], u1 = table.params[size_t(interval) + 1];
    const int patch = table.axis.first + interval;
    double columns[6][VekSectionTable::kMaxColumns];
    bool isHalfTurn = false;
    // Samples both ends and three places between. 175 degrees has a sine of 0.087 and counts, 170
    // degrees with 0.174 does not. One hit switches the whole interval, so that the two formulas
    // do not meet inside it.
    for (int k = 0; k <= 4; ++k) {
      const double angle = table.EvalColumn(interval, kAngle, 0.25 * k);
      isHalfTurn = isHalfTurn || (std::cos(angle) < 0 && std::fabs(std::sin(angle)) < kHalfTurnSine);
    }
    if (!isHalfTurn) continue;
    table.isHalfTurn[size_t(interval)] = 1;
    double ends[2][3][3];  // end, coordinate, value and derivatives
    for (int end = 0; end < 2; ++end) {
      table.Expand(patch, end ? u1 : u0, 3, columns);
      const Line radius = PointOfU<3>(columns, kP1) - PointOfU<3>(columns, kC);
      // The normal crossed with the first radius is that radius turned by a quarter, at the same
      // length; so first * cos + across * sin runs along the circle.
      const Line across = PlaneNormal(columns, u1 - u0, end ? -1 : 1).Cross(radius);
      for (int c = 0; c < 3; ++c)
        for (int k = 0; k < 3; ++k) ends[end][c][k] = (k == 2 ? 2 : 1) * across.x[c].c[VekJetIndex(k, 0)];
    }
    // These columns lie behind those taken from the input and are derived anew whenever MakeTable
    // runs.
    for (int c = 0; c < 3; ++c) table.SetColumn(interval, kE + c, ends[0][c], ends[1][c]);
  }
}

double LongestArc(const VekSectionTable& table) {
  double longest = 0;
  for (int row = 0; row < table.GetNumberOfRows(); ++row) {
    const double* const x = table.GetRow(table.values, row);
    longest = std::max(
        longest, std::hypot(x[kP1] - x[kC], x[kP1 + 1] - x[kC + 1], x[kP1 + 2] - x[kC + 2]) * std::fabs(x[kAngle]));
  }
  // An arc of 0 would leave the range of v empty, and EvalJet divides by its length.
  if (!(longest > 0)) VekGeometricObjectsInputError::Raise("All sections of a fillet are points");
  return longest;
}

// Moves both contacts along their radii. Centre and angle stay, since the directions do not
// change. `table` is a copy, so the model keeps its own.
VekSectionTable Offset(VekSectionTable table, double offset) {
  for (int row = 0; row < table.GetNumberOfRows(); ++row)
    for (const int p : {kP1, kP2}) {
      const size_t at = size_t(row * table.columns);
      double d[3], dd[3], ddd[3], square = 0, slope = 0, bend = 0;
      for (int c = 0; c < 3; ++c) {
        d[c] = table.values[at + size_t(p + c)] - table.values[at + size_t(kC + c)];
        dd[c] = table.d1[at + size_t(p + c)] - table.d1[at + size_t(kC + c)];
        ddd[c] = table.d2[at + size_t(p + c)] - table.d2[at + size_t(kC + c)];
        square += d[c] * d[c], slope += d[c] * dd[c], bend += d[c] * ddd[c] + dd[c] * dd[c];
      }
      // The same direction at the distance n + offset, with the derivatives of that factor.
      const double n = std::sqrt(square), cube = n * square, f = (n + offset) / n, g = -offset * slope / cube;
      // `slope` is half the derivative of the squared distance and `bend` the derivative of
      // `slope`, so f, g and h are the factor and its first two derivatives. With n = 5 and offset
      // = 2, f is 1.4.
      const double h = offset * (3 * slope * slope / (cube * square) - bend / cube);
      for (int c = 0; c < 3; ++c) {
        table.values[at + size_t(p + c)] = table.values[at + size_t(kC + c)] + f * d[c];
        table.d1[at + size_t(p + c)] = table.d1[at + size_t(kC + c)] + f * dd[c] + g * d[c];
        table.d2[at + size_t(p + c)] = table.d2[at + size_t(kC + c)] + f * ddd[c] + 2 * g * dd[c] + h * d[c];
      }
    }
  return table;
}

}  // namespace

// The half turns are found by evaluating columns, so Build must come first. The result is shared
// as const: a change needs a new table.
std::shared_ptr<const VekSectionTable> VekGenericFillet::MakeTable(VekSectionTable table) {
  table.Build(3);
  SetHalfTurns(table);
  return std::make_shared<const VekSectionTable>(std::move(table));
}

VekGenericFillet::VekGenericFillet(VekGeoFactory* holder, const VekBlendRows& rows, double characteristic)
    : VekSectionSurface(
          holder, MakeTable(VekSectionTable::Read(*rows.params, *rows.values, *rows.d1, *rows.d2,
                                                  Columns(rows.iP1, rows.iP2, rows.iC, rows.iAngle), rows.iSpine))),
      characteristic_(characteristic) {
  // v is as long as the longest arc at a row. Shorter sections use the same range: with arcs of 10
  // and 4, v = 10 reaches the second contact on both.
  const double arc = LongestArc(GetTable());
  SetSectionRange(0, arc);
  SetMaxRangeV(0, arc);
  SetCurrentLimits(GetMaxLimits());
}

// A positive characteristic is a length and grows with the offset; other values are ratios and
// stay.
VekGenericFillet::VekGenericFillet(VekGeoFactory* holder, const VekGenericFillet& model, double offset)
    : VekSectionSurface(holder, MakeTable(Offset(model.GetTable(), offset))),
      characteristic_(model.characteristic_ > 0 ? model.characteristic_ + offset : model.characteristic_) {
  double u0, v0, u1, v1, low, high;
  // The ranges come from the model and are not measured again, so that equal parameters belong to
  // the same radius on both surfaces.
  model.GetSectionRange(low, high);
  SetSectionRange(low, high);
  model.GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  SetMaxRangeV(v0, v1);
  SetCurrentLimits(GetMaxLimits());
}

VekGenericFillet::VekGenericFillet(VekGeoFactory* holder, std::shared_ptr<const VekSectionTable> table,
                                   double characteristic, const double rangeV[4])
    : VekSectionSurface(holder, std::move(table)), characteristic_(characteristic) {
  SetSectionRange(rangeV[0], rangeV[1]);
  SetMaxRangeV(rangeV[2], rangeV[3]);
  SetCurrentLimits(GetMaxLimits());
}

void VekGenericFillet::GetConstructionData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& values,
                                           VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2) const {
  GetTable().GetSets(params, values, d1, d2);
}

void VekGenericFillet::AppendData(const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values,
                                  const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, int iP1, int iP2,
                                  int iC, int iAngle, int iSpine) {
  VekSectionTable table = GetTable();
  table.Merge(VekSectionTable::Read(params, values, d1, d2, Columns(iP1, iP2, iC, iAngle), iSpine),
              GetToleranceObject().RelativeEpsilon());
  // The interpolation and the half turns are redone for the whole table. The section range is not
  // set anew here, even if an added section has a longer arc.
  ReplaceTable(MakeTable(std::move(table)));
}

int VekGenericFillet::ReplaceSection(int number, double param, const double* values, const double* d1, const double* d2,
                                     int iP1, int iP2, int iC, int iAngle) {
  VekSectionTable table = GetTable();
  const int row = number - 1, count = table.GetNumberOfRows();
  if (row < 0 || row >= count || !std::isfinite(param)) return 0;
  // Parameters must stay strictly increasing: between rows at 0 and 20 a section may move to 19.9,
  // but not to 20. The first and last row are bound on one side alone. A refusal leaves the
  // surface as it was.
  if ((row > 0 && param <= table.params[size_t(row) - 1]) ||
      (row + 1 < count && param >= table.params[size_t(row) + 1]))
    return 0;
  table.params[size_t(row)] = param;
  const std::vector<int> from = Columns(iP1, iP2, iC, iAngle);
  for (size_t k = 0; k < from.size(); ++k) {
    const size_t at = size_t(row * table.columns) + k;
    table.values[at] = values[from[k]], table.d1[at] = d1[from[k]], table.d2[at] = d2[from[k]];
  }
  ReplaceTable(MakeTable(std::move(table)));
  return 1;
}

// Widens the range of v to take in `v` and does not shrink it. The section range stays, so the
// arcs run on past the contacts.
int VekGenericFillet::ExtendV(double v, int) {
  double u0, low, u1, high, v0, v1;
  GetMaxLimits().GetExtremities(u0, low, u1, high);
  GetSectionRange(v0, v1);
  if (!std::isfinite(v)) return 0;
  if (v >= low && v <= high) return 1;
  const double newLow = std::min(low, v), newHigh = std::max(high, v);
  const VekSectionTable& table = GetTable();
  // A right angle over a section range of 10 may grow to a total of just under 40. The negated
  // comparison also refuses a NaN.
  for (int row = 0; row < table.GetNumberOfRows(); ++row)  // no section may come round
    if (!(std::fabs(table.GetRow(table.values, row)[kAngle]) * (newHigh - newLow) / (v1 - v0) < Vek2PI)) return 0;
  SetMaxRangeV(newLow, newHigh);
  return 1;
}

void VekGenericFillet::GetSection(const VekSurParam& param, VekMathVector& first, VekMathVector& second,
                                  double& angle) const {
  double columns[1][VekSectionTable::kMaxColumns];
  GetTable().Expand(param.GetPatchU(), param.GetParamU(), 0, columns);
  const double* const x = columns[0];
  first.SetCoord(x[kP1] - x[kC], x[kP1 + 1] - x[kC + 1], x[kP1 + 2] - x[kC + 2]);
  second.SetCoord(x[kP2] - x[kC], x[kP2 + 1] - x[kC + 1], x[kP2 + 2] - x[kC + 2]);
  angle = x[kAngle];
}

double VekGenericFillet::GetRadius(const VekSurParam& param) const {
  VekMathVector first, second;
  double angle;
  GetSection(param, first, second, angle);
  // Between the rows the interpolated contacts can lie at different distances from the centre, as
  // GetGap measures; hence the mean.
  return 0.5 * (first.Norm() + second.Norm());
}

double VekGenericFillet::GetLeastRadius() const {
  const VekSectionTable& table = GetTable();
  double least = HUGE_VAL;
  for (int row = 0; row < table.GetNumberOfRows(); ++row) {
    const double* const x = table.GetRow(table.values, row);
    least = std::min(least, std::hypot(x[kP1] - x[kC], x[kP1 + 1] - x[kC + 1], x[kP1 + 2] - x[kC + 2]));
  }
  return least;
}

double VekGenericFillet::GetNormalDeviation() const {
  const VekSectionTable& table = GetTable();
  double v0, v1, worst = 0;
  GetSectionRange(v0, v1);
  constexpr int kPerInterval = 3, kAcross = 4;
  for (int row = 0; row + 1 < table.GetNumberOfRows(); ++row)
    for (int k = 0; k < kPerInterval; ++k) {
      const double low = table.params[size_t(row)], u = low + (table.params[size_t(row) + 1] - low) * k / kPerInterval;
      double columns[2][VekSectionTable::kMaxColumns];
      table.Expand(table.axis.Locate(u), u, 1, columns);
      const double speed = VekMathVector(columns[1] + kC).Norm();
      for (int j = 0; j <= kAcross; ++j) {
        const VekSurParam at = CreateParam(u, v0 + (v1 - v0) * j / kAcross);
        VekMathVector Su, Sv, radius = VekMathPoint(columns[0] + kC) - EvalPoint(at);
        if (radius.Norm() == 0) continue;
        EvalFirstDeriv(at, Su, Sv);
        // Where the surface folds, it stands still while its centre moves on: there Su is hardly more than rounding.
        const double along = std::max(Su.Norm(), speed), across = Sv.Norm();
        // Su * radius over both lengths is the cosine between tangent and radius: 0 where the
        // surface stands square to the radius, 0.017 for a tangent at 89 degrees. Both directions
        // are combined, and the worst sample counts.
        worst = std::max(worst, std::hypot(along > 0 ? Su * radius / along : 0, across > 0 ? Sv * radius / across : 0) /
                                    radius.Norm());
      }
    }
  return worst;
}

int VekGenericFillet::GetSide() const {
  // Where the ball is too large for a bend, the surface folds and turns its other side up: the larger part counts.
  const VekSectionTable& table = GetTable();
  double v0, v1, sum = 0;
  GetSectionRange(v0, v1);
  for (int row = 0; row + 1 < table.GetNumberOfRows(); ++row) {
    const double low = table.params[size_t(row)], high = table.params[size_t(row) + 1], u = 0.5 * (low + high);
    double columns[1][VekSectionTable::kMaxColumns];
    table.Expand(table.axis.Locate(u), u, 0, columns);
    for (const double share : {0.25, 0.5, 0.75}) {
      const VekSurParam at = CreateParam(u, std::lerp(v0, v1, share));
      VekMathVector Su, Sv;
      EvalFirstDeriv(at, Su, Sv);
      // Positive where Su ^ Sv points to the centre. The cross product is not normalised, so parts
      // with more area weigh more, as do longer intervals.
      sum += (high - low) * ((VekMathPoint(columns[0] + kC) - EvalPoint(at)) * (Su ^ Sv));
    }
  }
  return sum >= 0 ? 1 : -1;
}

double VekGenericFillet::GetSpine(const VekSurLimits& limits, VekMathSetOfPointsND& points) const {
  points.Reset();
  double u0, v0, u1, v1, deviation = 0;
  limits.GetExtremities(u0, v0, u1, v1);
  const VekSectionTable& table = GetTable();
  const auto center = [&](double u) {
    double columns[1][VekSectionTable::kMaxColumns];
    table.Expand(table.axis.Locate(u), u, 0, columns);
    return VekMathPoint(columns[0] + kC);
  };
  // A few chords on every row interval, measured in their middles.
  constexpr int kChords = 4;
  // The strict comparisons below keep the limits from appearing twice. With one interval from 0 to
  // 8 and limits 1 and 5 the list is 1, 2, 4, 5.
  std::vector<double> at = {u0};
  for (int row = 0; row + 1 < table.GetNumberOfRows(); ++row)
    for (int k = 0; k < kChords; ++k) {
      const double low = table.params[size_t(row)], u = low + (table.params[size_t(row) + 1] - low) * k / kChords;
      if (u > u0 && u < u1) at.push_back(u);
    }
  at.push_back(u1);
  VekMathPoint last;
  for (size_t k = 0; k < at.size(); ++k) {
    const VekMathPoint point = center(at[k]);
    const double xyz[3] = {point[0], point[1], point[2]};
    points.AddPoint(xyz);
    // The centre at the middle parameter is compared with the middle of the chord, so uneven speed
    // along u counts as deviation too.
    if (k > 0)
      deviation = std::max(deviation, center(0.5 * (at[k - 1] + at[k])).DistanceTo(last + (point - last) * 0.5));
    last = point;
  }
  return deviation;
}

// The spine is stored in triples of value, first and second derivative. The caller owns the three
// arrays and frees them with delete[]; without a spine they are null and n is 0.
void VekGenericFillet::GetSpineData(double*& values, double*& d1, double*& d2, int& n) const {
  const VekSectionTable& table = GetTable();
  n = static_cast<int>(table.spine.size() / 3);
  values = d1 = d2 = nullptr;
  if (n == 0) return;
  values = new double[size_t(n)], d1 = new double[size_t(n)], d2 = new double[size_t(n)];
  for (int k = 0; k < n; ++k)
    values[k] = table.spine[size_t(3 * k)], d1[k] = table.spine[size_t(3 * k) + 1],
    d2[k] = table.spine[size_t(3 * k) + 2];
}

int VekGenericFillet::IsExhausted(VekCrvSide side) const { return exhausted_[side]; }
void VekGenericFillet::SetExhausted(VekCrvSide side, int exhausted) { exhausted_[side] = exhausted; }

int VekGenericFillet::IsLinear(VekCrvSide side) const {
  const VekSectionTable& table = GetTable();
  // The end row and its neighbour are compared, so the table needs at least two rows.
  const int end = side == VekCrvSideLow ? 0 : table.GetNumberOfRows() - 1, next = side == VekCrvSideLow ? 1 : end - 1;
  // Equal slopes and vanishing second derivatives at both rows mean that the columns, the angle
  // included, run straight there. The limit for second derivatives is divided by the scale because
  // they are taken per length once more.
  const double epsilon = GetToleranceObject().AngleEpsilon(), bend = epsilon / GetToleranceObject().Scale();
  for (int c = 0; c < kColumns; ++c) {
    if (std::fabs(table.GetRow(table.d1, end)[c] - table.GetRow(table.d1, next)[c]) > epsilon) return 0;
    if (std::fabs(table.GetRow(table.d2, end)[c]) > bend || std::fabs(table.GetRow(table.d2, next)[c]) > bend) return 0;
  }
  return 1;
}

double VekGenericFillet::GetGap() const {
  const VekSectionTable& table = GetTable();
  double gap = 0;
  for (int row = 0; row + 1 < table.GetNumberOfRows(); ++row) {
    VekMathVector first, second;
    double angle;
    // Midway between the rows contacts and centre are interpolated, so their distances can differ.
    // GetSection does not use v, so 0 will do.
    GetSection(CreateParam(0.5 * (table.params[size_t(row)] + table.params[size_t(row) + 1]), 0), first, second, angle);
    gap = std::max(gap, std::fabs(first.Norm() - second.Norm()));
  }
  return gap;
}

void VekGenericFillet::EvalJet(int i, int, double u, double v, int order, double* jet) const {
  const VekSectionTable& table = GetTable();
  double columns[6][VekSectionTable::kMaxColumns], v0, v1;
  table.Expand(i, u, order, columns);
  GetSectionRange(v0, v1);
  // Where ExtendV has widened the range, s leaves 0 to 1 and the same formulas go on.
  // ExpandSection needs perV to give derivatives by v and not by s.
  const double s = (v - v0) / (v1 - v0), perV = 1 / (v1 - v0);
  const bool isHalfTurn = table.isHalfTurn[size_t(table.Interval(i))];
  VekJetDispatch<5>(order, [&](auto constant) { ExpandSection<constant>(columns, s, perV, isHalfTurn, jet); });
}

void VekGenericFillet::EvalJet(int i, int, const VekMathInterval& u, const VekMathInterval& v, int order,
                               VekMathInterval* jet) const {
  const VekSectionTable& table = GetTable();
  VekMathInterval columns[6][VekSectionTable::kMaxColumns];
  double v0, v1;
  table.Expand(i, u, order, columns);
  GetSectionRange(v0, v1);
  const double perV = 1 / (v1 - v0);
  const VekMathInterval s = perV * (v - v0);
  const bool isHalfTurn = table.isHalfTurn[size_t(table.Interval(i))];
  // The choice of formula depends on the interval of the table, not on the parameters, so the
  // bounds belong to the same surface as the numbers above.
  VekJetDispatch<5>(order, [&](auto constant) { ExpandSection<constant>(columns, s, perV, isHalfTurn, jet); });
}

void VekGenericFillet::Write(VekGeometryWriter& out) const {
  double u0, u1, range[4];
  GetSectionRange(range[0], range[1]);
  GetMaxLimits().GetExtremities(u0, range[2], u1, range[3]);
  // A positive value is a length, any other a ratio, and is marked as such. Read takes the fields
  // in exactly this order.
  out.Number(characteristic_, characteristic_ > 0 ? VekGeometryWriter::kLength : VekGeometryWriter::kRatio);
  out.Numbers(range, 4, VekGeometryWriter::kLength);
  out.Int(exhausted_[0]);
  out.Int(exhausted_[1]);
  GetTable().Write(out);
}

VekGeometry* VekGenericFillet::Read(VekGeometryReader& in) {
  const double characteristic = in.Number();
  double range[4];
  in.Numbers(range, 4);
  // EvalJet divides by the first width, so an empty or reversed range is refused before a surface
  // is made.
  in.Require(range[1] > range[0] && range[3] > range[2], "section range");
  const int exhausted[2] = {in.Int(0, 1), in.Int(0, 1)};
  // The table argument reads the rest of the input. Half turns are not stored; MakeTable finds
  // them again.
  VekGenericFillet* const fillet =
      in.Make<VekGenericFillet>(MakeTable(VekSectionTable::Read(in, kColumns)), characteristic, range);
  fillet->SetExhausted(VekCrvSideLow, exhausted[0]);
  fillet->SetExhausted(VekCrvSideHigh, exhausted[1]);
  return fillet;
}

static const VekGeometryKind kind(VekGenericFillet::kType, "VekGenericFillet", &VekGenericFillet::Read);

// Fills the column iAngle with an angle from 0 to pi and its two derivatives; contacts and centre
// must already stand in the arrays. Returns 1 and writes nothing if a radius is too short to have
// a direction, otherwise 0.
int ComputeGenericFilletAngleDataAtPoint(double, double, int, const VekTolerance& tolerance, int iP1, int iP2, int iC,
                                         int iAngle, double* values, double* d1, double* d2) {
  // The angle between the two radii and its derivatives, from those of the contacts and of the centre.
  VekJet3<double, 2> radius[2];
  for (int k = 0; k < 2; ++k)
    for (int c = 0; c < 3; ++c) {
      const int p = (k == 0 ? iP1 : iP2) + c, o = iC + c;
      radius[k].x[c] = VekJet<double, 2>(values[p] - values[o]);
      radius[k].x[c].c[VekJetIndex(1, 0)] = d1[p] - d1[o];
      radius[k].x[c].c[VekJetIndex(2, 0)] = 0.5 * (d2[p] - d2[o]);
    }
  const VekJet<double, 2> one = radius[0].SquareNorm(), two = radius[1].SquareNorm();
  if (!(one.c[0] > tolerance.SquareMinLength()) || !(two.c[0] > tolerance.SquareMinLength())) return 1;
  const VekJet3<double, 2> a = radius[0] * one.InverseRoot(), b = radius[1] * two.InverseRoot();
  // With unit vectors |a - b| = 2 sin(angle / 2) and |a + b| = 2 cos(angle / 2): the smaller one keeps its digits.
  const VekJet<double, 2> apart = (a - b).SquareNorm(), together = (a + b).SquareNorm();
  // At a right angle both squares are 2, and the result is 2 * atan(1) = 90 degrees. An arc cosine
  // of a * b would lose digits near 0 and 180 degrees.
  const double angle = 2 * std::atan2(std::sqrt(apart.c[0]), std::sqrt(together.c[0]));
  values[iAngle] = angle, d1[iAngle] = 0, d2[iAngle] = 0;
  const bool isSmall = apart.c[0] < together.c[0];
  const VekJet<double, 2>& square = isSmall ? apart : together;
  const double chord = std::sqrt(square.c[0]);
  if (chord <= 1e-9) {
    // The radii fall together or stand opposite: the chord vector itself turns the angle, whose sign is lost.
    const VekJet3<double, 2> vector = isSmall ? a - b : a + b;
    const int at = VekJetIndex(1, 0);
    // For nearly equal radii the angle is about |a - b|, for opposite ones pi - |a + b|. Its slope
    // is thus the length of that vector's derivative, with a minus in the second case; the second
    // derivative stays 0.
    d1[iAngle] = (isSmall ? 1 : -1) * std::hypot(vector.x[0].c[at], vector.x[1].c[at], vector.x[2].c[at]);
    return 0;
  }
  // d = 2 sin(angle / 2), or 2 cos(angle / 2): d' and d'' from those of its square, then the inverse function.
  const double dd = square.c[VekJetIndex(1, 0)] / (2 * chord);
  // The second derivative of chord * chord is 2 * dd * dd + 2 * chord * ddd, solved here for ddd.
  // The jet holds half of it, hence the first factor 2.
  const double ddd = (2 * square.c[VekJetIndex(2, 0)] - 2 * dd * dd) / (2 * chord);
  const double other = std::sqrt(std::max(0.0, 4 - square.c[0]));  // 2 cos, or 2 sin, of half the angle
  const double sign = isSmall ? 1 : -1;
  // From d = 2 sin(angle / 2) follows d' = other / 2 * angle'; the cosine adds the minus. As the
  // smaller square is at most 2, up to rounding, `other` stays near or above 1.414 and cannot be
  // 0. With dd = 0.1 at a right angle the slope is 0.2 / 1.414 = 0.141 in size.
  d1[iAngle] = sign * 2 * dd / other;
  d2[iAngle] = sign * (2 * ddd / other + 2 * dd * dd * chord / (other * other * other));
  return 0;
}
