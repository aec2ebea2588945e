/*
 * Turns a function that yields rulings into a table of rows with six columns, point before
 * direction, each with first and second derivatives. VekSampleRulings walks upward from the first
 * parameter and halves an interval while its quintics miss the function by more than the accuracy.
 * The expansion helpers give a curve's point and its support's normal to second order in the curve
 * parameter, the form a ruling is made of. VekGetKnotsInside yields an increasing list of
 * parameters of the kind the sampling starts from.
 */
#include "VekRulings.h"

#include <algorithm>
#include <cmath>

#include "VekCrvLimits.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathVector2D.h"
#include "VekPCurve.h"
#include "VekSurface.h"

namespace {

constexpr size_t kMaxRows = 4000, kMostOfStretch = 16;  // in all; between two given parameters

// Jets hold Taylor coefficients, the table holds derivatives, hence the factor 2: t * t has the
// coefficient 1 and the second derivative 2.
void AddRow(VekSectionTable& table, double t, const VekRuling& ruling) {
  table.params.push_back(t);
  for (const VekJet3<double, 2>* const part : {&ruling.point, &ruling.direction})
    for (int c = 0; c < 3; ++c) {
      table.values.push_back(part->x[c].c[VekJetIndex(0, 0)]);
      table.d1.push_back(part->x[c].c[VekJetIndex(1, 0)]);
      table.d2.push_back(2 * part->x[c].c[VekJetIndex(2, 0)]);
    }
}

// Whether the quintics between two rows agree with the definition at a place between them.
bool Agrees(const VekSectionTable& pair, double t, const VekRuling& truth, const VekRulingAccuracy& accuracy) {
  double x[1][VekSectionTable::kMaxColumns];
  pair.Expand(1, t, 0, x);
  double square = 0, turn = 0, far = 0;
  for (int c = 0; c < 3; ++c) {
    const double dp = x[0][c] - truth.point.x[c].c[0], dr = x[0][3 + c] - truth.direction.x[c].c[0];
    square += dp * dp, turn += dr * dr;
    // Bounds the error at both ends of the stretch by coordinate: 0.001 in the point and 0.0001 in
    // the direction over a height of 10 give 0.002.
    far = std::max(far, std::fabs(dp) + accuracy.height * std::fabs(dr));
  }
  return std::sqrt(square) <= accuracy.position && far <= accuracy.position && std::sqrt(turn) <= accuracy.angle;
}

}  // namespace

// The parameters must increase. Rows come out in order because `waiting` is a stack whose top is
// the next end to reach, and the last row of the table is the start of the interval.
VekSectionTable VekSampleRulings(const std::function<VekRuling(double t)>& definition, std::vector<double> params,
                                 const VekRulingAccuracy& accuracy) {
  VekSectionTable table;
  table.columns = 6;
  table.endsInDirection = true;
  if (params.size() < 2) VekGeometricObjectsInputError::Raise("Rulings are asked for along a track without length");
  AddRow(table, params.front(), definition(params.front()));
  // Shorter intervals are not divided, so a jump in the definition cannot keep the loop going.
  const double least = 1e-9 * (params.back() - params.front());
  struct End {
    double t;
    int depth;
  };
  std::vector<End> waiting;
  // With 100 parameters the limit is 4000 rows, with 300 it is 4800. Once it is reached, remaining
  // ends become rows without a test.
  const size_t mostRows = std::max(kMaxRows, kMostOfStretch * params.size());
  for (size_t k = params.size() - 1; k > 0; --k) waiting.push_back({params[k], 0});
  while (!waiting.empty()) {
    const End end = waiting.back();
    const double start = table.params.back(), middle = 0.5 * (start + end.t);
    const VekRuling ruling = definition(end.t);
    // Level 1 divides only intervals of depth 0: from 0 to 8 a miss adds a row at 4, and both
    // halves, now of depth 1, are accepted as they are. From level 2 on depth does not matter.
    const bool mayDivide = accuracy.level > end.depth || accuracy.level > 1;
    // Waiting ends count as rows, since each of them will become one.
    if (mayDivide && end.t - start > least && table.params.size() + waiting.size() < mostRows) {
      // A table of just these two rows, so that a trial builds one interval and leaves the result
      // untouched.
      VekSectionTable pair;
      pair.columns = 6;
      const size_t last = table.params.size() - 1;
      pair.params = {start};
      pair.values.assign(table.GetRow(table.values, int(last)), table.GetRow(table.values, int(last)) + 6);
      pair.d1.assign(table.GetRow(table.d1, int(last)), table.GetRow(table.d1, int(last)) + 6);
      pair.d2.assign(table.GetRow(table.d2, int(last)), table.GetRow(table.d2, int(last)) + 6);
      AddRow(pair, end.t, ruling);
      pair.Build();
      // The middle, where symmetric errors of a quintic are largest, and a place beside it.
      const double beside = start + 0.3 * (end.t - start);
      if (!Agrees(pair, middle, definition(middle), accuracy) || !Agrees(pair, beside, definition(beside), accuracy)) {
        // The end stays on the stack below the new middle and is tried again from there.
        waiting.back().depth = end.depth + 1;
        waiting.push_back({middle, end.depth + 1});
        continue;
      }
    }
    waiting.pop_back();
    AddRow(table, end.t, ruling);
  }
  return table;
}

// Expands the unit normal N(u(t), v(t)) by the chain rule from its jet in u and v and the curve's
// derivatives. Raises an input error where the support yields no normal.
VekJet3<double, 2> VekExpandNormalAlong(const VekPCurve& curve, const VekCrvParam& at) {
  VekSurParam place;
  VekMathVector2D d1, d2;
  curve.EvalUV(at, VekCrvEvalCommand::EvalUpToSecondDerivative, &place, &d1, &d2);
  double jet[3 * VekJetSize(2)];
  if (!curve.GetSurface()->EvalNormalJet(place.GetPatchU(), place.GetPatchV(), place.GetParamU(), place.GetParamV(), 2,
                                         jet))
    VekGeometricObjectsInputError::Raise("A support has no normal along the curve of a ruled surface");
  const VekJet3<double, 2> normal(jet);
  VekJet3<double, 2> along;
  for (int c = 0; c < 3; ++c) {
    const double* const n = normal.x[c].c;
    along.x[c] = VekJet<double, 2>(n[0]);
    along.x[c].c[VekJetIndex(1, 0)] = n[1] * d1[0] + n[2] * d1[1];
    // The curve's second derivatives are halved, while n[3] to n[5] are Taylor coefficients
    // already. For u = 1 + 2h + h * h and constant v, d1 is 2 and d2 is 2, which gives n[1] + 4
    // n[3].
    along.x[c].c[VekJetIndex(2, 0)] =
        0.5 * (n[1] * d2[0] + n[2] * d2[1]) + n[3] * d1[0] * d1[0] + n[4] * d1[0] * d1[1] + n[5] * d1[1] * d1[1];
  }
  return along;
}

VekJet3<double, 2> VekExpandPointOf(const VekPCurve& curve, const VekCrvParam& at) {
  VekCrvEvalLocal result;
  curve.Eval(at, VekCrvEvalCommand::EvalUpToSecondDerivative, result);
  VekJet3<double, 2> point;
  for (int c = 0; c < 3; ++c) {
    point.x[c] = VekJet<double, 2>(result.values[c]);
    point.x[c].c[VekJetIndex(1, 0)] = result.values[3 + c];
    // The second derivative becomes a coefficient here; AddRow doubles it again.
    point.x[c].c[VekJetIndex(2, 0)] = 0.5 * result.values[6 + c];
  }
  return point;
}

std::vector<double> VekGetKnotsInside(const VekPCurve& curve, double low, double high) {
  std::vector<double> params = {low}, breaks;
  double localLow, localHigh;
  int first, last;
  VekCrvLimits(low, high, curve.GetParamReference()).GetLocalExtremities(localLow, localHigh, first, last);
  // Starts at first + 1 because the first arc begins at or before the low end.
  for (int arc = first + 1; arc <= last; ++arc) breaks.push_back(curve.CreateParam(0.0, arc).GetParam());
  curve.FindPatchCrossings(low, high, breaks);
  std::sort(breaks.begin(), breaks.end());
  const double least = 1e-9 * (high - low);
  // Keeps the list strictly increasing: over 0..10, breaks at 0, 4, 4 and 10 leave 0, 4, 10.
  for (const double knot : breaks)
    if (knot > params.back() + least && knot < high - least) params.push_back(knot);
  params.push_back(high);
  return params;
}
