#include "VekMayHoldExtremum.h"

#include <algorithm>
#include <cmath>

namespace {

// The tangents of both pieces along all parameters, those of the second one turned round: the gap between two places
// changes by their sum. Each is first + sum of second[k] x[k] + no more than the rest, for x in [-1, 1]^n.
struct Tangents {
  Tangents(const VekPieceForm& a, const VekPieceForm& b) : n(a.count + b.count) {
    for (const VekPieceForm* form : {&a, &b}) {
      const int from = form == &a ? 0 : a.count;
      const double sign = form == &a ? 1 : -1;
      for (int i = 0; i < form->count; ++i) {
        piece[from + i] = form == &a ? 0 : 1;
        first[from + i] = sign * form->first[i];
        second[from + i][from + i] = 2 * sign * form->second[i == 0 ? 0 : 2];
        if (form->count == 2) second[from + i][from + 1 - i] = sign * form->second[1];
        rest[from + i] = form->restOfSlope[i];
        for (int k = 0; k < (form->count == 1 ? 1 : 4); ++k)
          rest[from + i] += (i == 0 ? 3 - k : k) * form->third[k].Norm();
        const VekMathVector* const third = form->third;
        changes[from + i][from + i] =
            form->restOfBend[i == 0 ? 0 : 2] + 6 * third[i == 0 ? 0 : 3].Norm() + 2 * third[i == 0 ? 1 : 2].Norm();
        if (form->count == 2)
          changes[from + i][from + 1 - i] = form->restOfBend[1] + 2 * third[1].Norm() + 2 * third[2].Norm();
      }
    }
    for (int i = 0; i < n; ++i) {
      sizes[i] = first[i].Norm(), bends[i] = 0;
      for (const VekMathVector& term : second[i]) bends[i] += term.Norm();
    }
  }

  int n, piece[kMostUnknowns];
  VekMathVector first[kMostUnknowns], second[kMostUnknowns][kMostUnknowns];
  double sizes[kMostUnknowns], bends[kMostUnknowns], rest[kMostUnknowns];
  double changes[kMostUnknowns][kMostUnknowns] = {};  // how far the second derivatives differ from `second`
};

// By how much the slopes and bends of the distance can change with the gap in the middle times the third order of the
// pieces and what is beyond it. Along an arc around the other piece the third order runs across the gap.
struct Beyond {
  Beyond(const VekPieceForm& a, const VekPieceForm& b, const VekMathVector& gap) {
    const double distance = gap.Norm();
    int from = 0;
    for (const VekPieceForm* form : {&a, &b}) {
      double third[4];
      for (int k = 0; k < (form->count == 1 ? 1 : 4); ++k) third[k] = std::fabs(gap * form->third[k]);
      for (int i = 0; i < form->count; ++i) {
        slopes[from + i] = distance * form->restOfSlope[i];
        for (int k = 0; k < (form->count == 1 ? 1 : 4); ++k) slopes[from + i] += (i == 0 ? 3 - k : k) * third[k];
        bends[from + i][from + i] = distance * form->restOfBend[i == 0 ? 0 : 2] + 6 * third[i == 0 ? 0 : 3];
        if (form->count == 1) continue;
        bends[from + i][from + i] += 2 * third[i == 0 ? 1 : 2];
        bends[from + i][from + 1 - i] = distance * form->restOfBend[1] + 2 * third[1] + 2 * third[2];
      }
      from += form->count;
    }
  }

  double slopes[kMostUnknowns], bends[kMostUnknowns][kMostUnknowns] = {};
};

// Returns whether a normal of the surface with the parameters p and p + 1 may be perpendicular to the tangent i.
bool MayBePerpendicular(const Tangents& t, int p, int i) {
  const int q = p + 1;
  const VekMathVector normal = t.first[p] ^ t.first[q];
  double reach = 0, turn = 0;
  for (const int k : {p, q}) {
    const VekMathVector change = (t.second[p][k] ^ t.first[q]) + (t.first[p] ^ t.second[q][k]);
    reach += std::fabs(change * t.first[i]), turn += change.Norm();
  }
  for (const VekMathVector& change : t.second[i]) reach += std::fabs(normal * change);
  const double rest = t.bends[p] * t.bends[q] + t.rest[p] * (t.sizes[q] + t.bends[q] + t.rest[q]) +
                      t.rest[q] * (t.sizes[p] + t.bends[p]);
  reach += rest * t.sizes[i] + (turn + rest) * (t.bends[i] + t.rest[i]) + normal.Norm() * t.rest[i];
  return std::fabs(normal * t.first[i]) <= reach;
}

// The slopes of half the squared distance: value + matrix x + no more than the rest. Any sum of them must vanish, too.
struct Slopes {
  int rows = 0, columns;
  double value[kMostUnknowns], matrix[kMostUnknowns][kMostUnknowns], rest[kMostUnknowns];
  double sums[kMostUnknowns][kMostUnknowns];  // what each row is made of

  bool MayVanish() const {
    for (int r = 0; r < rows; ++r) {
      double reach = 0;
      for (int c = 0; c < columns; ++c) reach += std::fabs(matrix[r][c]);
      for (int k = 0; k < rows; ++k) reach += std::fabs(sums[r][k]) * rest[k];
      if (std::fabs(value[r]) > reach) return false;
    }
    return true;
  }
  bool MayVanishTogether() {
    bool isDone[kMostUnknowns] = {false, false, false, false};
    for (int step = 0; step < rows; ++step) {
      if (!MayVanish()) return false;
      int row = -1, column = 0;
      for (int r = 0; r < rows; ++r)
        for (int c = 0; c < columns && !isDone[r]; ++c)
          if (row < 0 || std::fabs(matrix[r][c]) > std::fabs(matrix[row][column])) row = r, column = c;
      constexpr double kLeast = 1e-6;  // the rows are about 1 at first
      if (!(std::fabs(matrix[row][column]) > kLeast)) return true;
      isDone[row] = true;
      for (int r = 0; r < rows; ++r) {
        if (r == row) continue;
        const double factor = matrix[r][column] / matrix[row][column];
        for (int c = 0; c < columns; ++c) matrix[r][c] -= factor * matrix[row][c];
        for (int k = 0; k < rows; ++k) sums[r][k] -= factor * sums[row][k];
        value[r] -= factor * value[row];
      }
    }
    return MayVanish();
  }
};

// The second derivatives of half the squared distance in the middle, and how much they can differ from that.
struct Bends {
  int n;
  double value[kMostUnknowns][kMostUnknowns], reach[kMostUnknowns][kMostUnknowns];

  // Whether they may be such that the function rises in all directions.
  bool MayRise() const {
    double direction[kMostUnknowns];
    FindSteepestFall(direction);
    double bend = 0, change = 0;
    for (int i = 0; i < n; ++i)
      for (int k = 0; k < n; ++k) {
        bend += direction[i] * value[i][k] * direction[k];
        change += std::fabs(direction[i] * direction[k]) * reach[i][k];
      }
    return bend + change >= 0;
  }

 private:
  // The direction in which the function bends down most: the last eigenvector, by Jacobi's rotations.
  void FindSteepestFall(double* direction) const {
    double a[kMostUnknowns][kMostUnknowns], vectors[kMostUnknowns][kMostUnknowns] = {};
    for (int i = 0; i < n; ++i) std::copy_n(value[i], n, a[i]), vectors[i][i] = 1;
    constexpr int kSweeps = 4;
    for (int sweep = 0; sweep < kSweeps; ++sweep)
      for (int p = 0; p < n; ++p)
        for (int q = p + 1; q < n; ++q) {
          if (a[p][q] == 0) continue;
          const double ratio = 0.5 * (a[q][q] - a[p][p]) / a[p][q];
          const double t = (ratio < 0 ? -1 : 1) / (std::fabs(ratio) + std::sqrt(1 + ratio * ratio));
          const double c = 1 / std::sqrt(1 + t * t), s = t * c;
          const auto rotate = [&](double& x, double& y) {
            const double before = x;
            x = c * x - s * y, y = s * before + c * y;
          };
          for (int k = 0; k < n; ++k) rotate(a[k][p], a[k][q]);
          for (int k = 0; k < n; ++k) rotate(a[p][k], a[q][k]);
          for (int k = 0; k < n; ++k) rotate(vectors[k][p], vectors[k][q]);
        }
    int least = 0;
    for (int i = 1; i < n; ++i)
      if (a[i][i] < a[least][least]) least = i;
    for (int i = 0; i < n; ++i) direction[i] = vectors[i][least];
  }
};

}  // namespace

bool VekMayHoldExtremum(const VekPieceForm& a, const VekPieceForm& b, const bool counts[4], VekBest best,
                        bool mayTouch) {
  const Tangents t(a, b);
  for (int p = 0; p + 1 < t.n && !mayTouch; ++p) {
    if (t.piece[p] != t.piece[p + 1] || !counts[p] || !counts[p + 1]) continue;
    for (int i = 0; i < t.n; ++i)
      if (t.piece[i] != t.piece[p] && counts[i] && !MayBePerpendicular(t, p, i)) return false;
  }
  const VekMathVector gap = a.c - b.c;
  // What the gap changes by: to the first order, to the second, and beyond.
  double moves[3] = {0, 0, a.rest + b.rest};
  for (int i = 0; i < t.n; ++i) moves[0] += t.sizes[i];
  for (const VekPieceForm* form : {&a, &b}) {
    for (const VekMathVector& term : form->second) moves[1] += term.Norm();
    for (const VekMathVector& term : form->third) moves[2] += term.Norm();
  }
  const Beyond beyond(a, b, gap);
  const double moved = moves[0] + moves[1] + moves[2];
  Slopes slopes;
  slopes.columns = t.n;
  for (int i = 0; i < t.n; ++i) {
    if (!counts[i]) continue;
    const int r = slopes.rows++;
    double rest = moves[2] * (t.sizes[i] + t.bends[i]) + moves[1] * t.bends[i] + beyond.slopes[i] + moved * t.rest[i];
    for (const VekPieceForm* form : {&a, &b})
      for (const VekMathVector& term : form->second) rest += std::fabs(term * t.first[i]);
    double size = rest;
    for (int k = 0; k < t.n; ++k) {
      slopes.matrix[r][k] = t.first[i] * t.first[k] + gap * t.second[i][k];
      size += std::fabs(slopes.matrix[r][k]);
      for (const VekMathVector& change : t.second[i]) rest += std::fabs(t.first[k] * change);
    }
    if (size == 0) {  // a single place has no slopes
      --slopes.rows;
      continue;
    }
    if (!(size > 0)) return true;
    slopes.value[r] = gap * t.first[i] / size, slopes.rest[r] = rest / size;
    for (double& term : slopes.matrix[r]) term /= size;
    std::fill_n(slopes.sums[r], kMostUnknowns, 0.0), slopes.sums[r][r] = 1;
  }
  if (!slopes.MayVanishTogether()) return false;
  const double sign = best == VekBest::kLeast ? 1 : -1;
  Bends bends{0, {}, {}};
  int free[kMostUnknowns];
  for (int i = 0; i < t.n; ++i)
    if (counts[i]) free[bends.n++] = i;
  for (int r = 0; r < bends.n; ++r)
    for (int c = 0; c < bends.n; ++c) {
      const int i = free[r], k = free[c];
      const VekMathVector& second = t.second[i][k];
      bends.value[r][c] = sign * (t.first[i] * t.first[k] + gap * second);
      double& reach = bends.reach[r][c];
      reach = (t.bends[i] + t.rest[i]) * (t.bends[k] + t.rest[k]) + t.rest[i] * t.sizes[k] + t.rest[k] * t.sizes[i] +
              (moves[1] + moves[2]) * second.Norm() + beyond.bends[i][k] + moved * t.changes[i][k];
      for (int j = 0; j < t.n; ++j)
        reach += std::fabs(t.second[i][j] * t.first[k]) + std::fabs(t.first[i] * t.second[k][j]) +
                 std::fabs(t.first[j] * second);
    }
  return bends.n == 0 || bends.MayRise();
}
