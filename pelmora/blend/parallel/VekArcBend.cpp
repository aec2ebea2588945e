/*
 * Adds a smooth correction to the u and v of an arc's contact so that it runs through two given
 * places of a surface. VekBendArc first projects both targets onto the arc, then fits one quintic
 * for each parameter between two rows around them. Each row is corrected in u and v and its point
 * evaluated anew on the surface, all in a copy that replaces the arc at the very end. Ends that
 * left the surface are found by bisection and cut off, after which the arc's parameter and the
 * targets start at 0 again.
 */
#include "VekArcBend.h"

#include <algorithm>
#include <cmath>

#include "VekBlendSide.h"
#include "VekMathNxNFullMatrix.h"
#include "VekSurface.h"

namespace {

// Three conditions at each of two places (value, slope, bend) need six coefficients, hence a
// quintic.
constexpr int kTerms = 6;

// A change of one parameter: a quintic between two rows, straight lines beyond them.
struct Correction {
  // The coefficients belong to powers of x = (t - start) / length, lowest first, so x runs from 0
  // to 1 between both rows; length must not be 0.
  double start = 0, length = 1, terms[kTerms] = {};

  void Eval(double t, double (&value)[3]) const {
    const double x = (t - start) / length, inside = std::clamp(x, 0.0, 1.0);
    std::fill_n(value, 3, 0.0);
    // Horner's scheme for the value and two derivatives at once. The highest derivative goes first
    // because each needs the one below it from before this step.
    for (int k = kTerms; k-- > 0;) {
      value[2] = value[2] * inside + 2 * value[1];
      value[1] = value[1] * inside + value[0];
      value[0] = value[0] * inside + terms[k];
    }
    // Beyond the rows the value at the nearer end goes on along the slope there. This must precede
    // the division below, as x - inside is measured in x, and so is the slope up to here.
    value[0] += (x - inside) * value[1];
    // From derivatives by x to those by t: with length 2, a slope of 3 becomes 1.5 and a second
    // derivative is divided by 4. A straight line has no second one.
    value[1] /= length, value[2] = x == inside ? value[2] / (length * length) : 0;
  }
};

// The row's values and derivatives of one power at x.
void SetRow(VekMathNxNFullMatrix& matrix, int row, int derivative, double x) {
  for (int k = 0; k < kTerms; ++k) {
    double factor = 1;
    // Gives k (k - 1) ... with one factor for each derivative: the second one of x^3 has 3 * 2 =
    // 6, that of x has 1 * 0 = 0.
    for (int i = 0; i < derivative; ++i) factor *= k - i;
    // Without the test for 0, a power below the derivative would ask at x = 0 for a negative
    // exponent, and 0 times infinity is not a number.
    matrix.SetCoef(row, k, factor == 0 ? 0 : factor * std::pow(x, k - derivative));
  }
}

// Moves `at` to where the arc passes nearest to the target.
void Project(const VekBlendArc& arc, const VekBlendLayout::Contact& contact, const VekMathVector& place, double& at) {
  constexpr int kSteps = 20;
  std::vector<double> row(static_cast<size_t>(arc.points.GetDimension())), way(row.size());
  for (int step = 0; step < kSteps; ++step) {
    arc.Eval(at, row.data(), way.data());
    const VekMathVector along(&way[size_t(contact.point)]);
    // A contact that stands still here gives no direction to step in, and the division below would
    // be by 0; the place reached so far is kept.
    if (along.SquareNorm() == 0) return;
    // Steps to the foot of the target on the tangent: if the target lies 3 along a tangent of
    // length 2, the parameter grows by 3 * 2 / 4 = 1.5. The clamp keeps it on the arc, which must
    // start at parameter 0.
    const double next = std::clamp(
        at + (place - VekMathVector(&row[size_t(contact.point)])) * along / along.SquareNorm(), 0.0, arc.GetLength());
    if (next == at) return;
    at = next;
  }
}

// Finds the change of each parameter between two rows with which the contact meets both targets. Returns false where
// there is none.
bool FindCorrections(const VekBlendArc& arc, const VekBlendLayout::Contact& contact, double from, double to,
                     const VekBendTarget& first, const VekBendTarget& second, Correction (&corrections)[2]) {
  std::vector<double> row(static_cast<size_t>(arc.points.GetDimension())), way(row.size());
  for (int c = 0; c < 2; ++c) {
    Correction& correction = corrections[c];
    correction.start = from, correction.length = to - from;
    VekMathNxNFullMatrix matrix(kTerms);
    double wanted[kTerms] = {};
    for (const VekBendTarget* target : {&first, &second}) {
      // Equations 0 to 2 belong to the first target, 3 to 5 to the second. Divided by 3 this is
      // also the x of the quintic's end on that side, 0 or 1.
      const int equation = target == &first ? 0 : 3;
      const double x = (target->at - correction.start) / correction.length;
      arc.Eval(target->at, row.data(), way.data());
      SetRow(matrix, equation, 0, x);
      wanted[equation] = target->uv[c] - row[size_t(contact.param + c)];
      // With a direction the slope is prescribed at the target itself, times the length because it
      // is taken by x. Without one the slope is 0 at the quintic's end instead, so the rows beyond
      // are shifted by a constant.
      SetRow(matrix, equation + 1, 1, target->direction ? x : equation / 3);
      if (target->direction)
        wanted[equation + 1] = (target->direction[c] - way[size_t(contact.param + c)]) * correction.length;
      // No second derivative at the end, so that the quintic passes into the straight line beyond
      // without a jump in bend.
      SetRow(matrix, equation + 2, 2, equation / 3);
    }
    if (matrix.Solve(wanted, correction.terms) != VekMathOK) return false;
  }
  return true;
}

struct Limits {
  double low[2], high[2], slack;

  Limits(const VekSurface& surface, double slack) : slack(slack) {
    surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  }
  bool Contain(const double* uv) const {
    return uv[0] >= low[0] - slack && uv[0] <= high[0] + slack && uv[1] >= low[1] - slack && uv[1] <= high[1] + slack;
  }
};

// The arc with corrected contacts. `isCut`: at which ends they have left the surface. False when they do so between
// these, or lie farther from the former ones than allowed.
bool Correct(const VekBlendArc& arc, const VekBlendLayout::Contact& contact, const Correction (&corrections)[2],
             const VekBlendSide& surface, const Limits& limits, double farthest, VekBlendArc& bent, bool (&isCut)[2]) {
  const size_t columns = static_cast<size_t>(arc.points.GetDimension());
  const size_t uv = size_t(contact.param), point = size_t(contact.point);
  std::vector<double> row(columns), way(columns), bend(columns);
  const int last = arc.GetNumberOfRows() - 1;
  for (int i = 0; i <= last; ++i) {
    std::copy_n(arc.points[i], columns, row.begin());
    std::copy_n(arc.d1[i], columns, way.begin());
    std::copy_n(arc.d2[i], columns, bend.begin());
    for (size_t c = 0; c < 2; ++c) {
      double change[3];
      corrections[c].Eval(arc.GetParam(i), change);
      row[uv + c] += change[0], way[uv + c] += change[1], bend[uv + c] += change[2];
    }
    // A row counts as having left only if it lay inside before; one that was outside already may
    // stay there. At the first row this marks end 0, at the last row end 1, and between them the
    // arc is refused.
    if (!limits.Contain(&row[uv]) && limits.Contain(arc.points[i] + uv)) {
      if (i > 0 && i < last) return false;
      isCut[i > 0] = true;
    }
    VekBlendMotion place, normal;
    surface.EvalAlong(&row[uv], &way[uv], &bend[uv], place, normal);
    // Measured in space from the row's former point. The negated comparison also refuses a
    // distance that is not a number.
    if (!((place.value - VekMathVector(arc.points[i] + point)).Norm() <= farthest)) return false;
    place.value.GetCoord(&row[point]), place.first.GetCoord(&way[point]), place.second.GetCoord(&bend[point]);
    bent.points.ReplacePoint(i, row.data()), bent.d1.ReplacePoint(i, way.data()), bent.d2.ReplacePoint(i, bend.data());
  }
  return true;
}

// Where the contact leaves the surface, between a row inside and the end of the arc outside.
double FindBorder(const VekBlendArc& arc, const VekBlendLayout::Contact& contact, const Limits& limits, double inside,
                  double outside) {
  std::vector<double> row(static_cast<size_t>(arc.points.GetDimension()));
  // Halves until both places are within the slack, which must therefore be above 0: from 1 to 0
  // with a slack of 0.1 takes four halvings. The inner place is returned, so the end that is kept
  // lies within the limits.
  while (std::fabs(inside - outside) > limits.slack) {
    const double middle = 0.5 * (inside + outside);
    arc.Eval(middle, row.data());
    (limits.Contain(&row[size_t(contact.param)]) ? inside : outside) = middle;
  }
  return inside;
}

}  // namespace

bool VekBendArc(VekBlendArc& arc, const VekBlendLayout::Contact& contact, const VekBlendSide& surface, double farthest,
                double slack, VekBendTarget (&targets)[2]) {
  // Must come before the ordering below and before the fit, since both rely on where the arc
  // really passes.
  for (VekBendTarget& target : targets) Project(arc, contact, surface.EvalPoint(target.uv), target.at);
  const bool isSwapped = targets[1].at < targets[0].at;
  // References put the targets in the arc's order while the caller's array keeps its own.
  VekBendTarget &first = targets[isSwapped], &second = targets[!isSwapped];
  if (second.at - first.at <= slack) return false;
  const int last = arc.GetNumberOfRows() - 1;
  // Seeks the nearest rows that enclose both targets, within the slack. With rows at 0, 1, 2, 3
  // and targets at 1.4 and 1.6, the quintic spans 1 to 2 and the other rows follow the straight
  // lines.
  int from = last - 1, to = 1;
  while (from > 0 && arc.GetParam(from) > first.at + slack) --from;
  while (to < last && arc.GetParam(to) < second.at - slack) ++to;

  Correction corrections[2];
  if (!FindCorrections(arc, contact, arc.GetParam(from), arc.GetParam(to), first, second, corrections)) return false;
  const Limits limits(*surface.GetSurface(), slack);
  VekBlendArc bent = arc;
  bool isCut[2] = {false, false};
  if (!Correct(arc, contact, corrections, surface, limits, farthest, bent, isCut)) return false;
  // Contacts that were bent are no lines or circles, however near they are to these.
  for (const VekBendTarget& target : targets) bent.bentAt.push_back(target.at);

  double ends[2] = {0, bent.GetLength()};
  // Since Correct refuses inner rows that leave, the border is sought between an end and the row
  // next to it.
  for (const int end : {0, 1})
    if (isCut[end]) ends[end] = FindBorder(bent, contact, limits, bent.GetParam(end == 0 ? 1 : last - 1), ends[end]);
  if (isCut[0] || isCut[1]) {
    VekBlendArc part = bent.GetRange(ends[0], ends[1], slack);
    part.ShiftToZero();
    part.isReversed = bent.isReversed;
    bent = std::move(part);
    // The targets follow the shift to 0: if the first 0.3 are cut off, one at 1.4 is then at 1.1.
    // One in a part that was cut off moves to the new end.
    for (VekBendTarget& target : targets) target.at = std::clamp(target.at, ends[0], ends[1]) - ends[0];
  }
  arc = std::move(bent);
  return true;
}
