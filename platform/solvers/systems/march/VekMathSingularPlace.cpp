/*
 * Finds places where n - 1 equations in n unknowns lose a rank, and the directions in which
 * solutions leave them. The search is a Newton iteration on an enlarged system, and it overwrites
 * the given point only on success. The directions at a point come from the second derivatives in
 * the plane of its null vectors; the last method takes from them the one closest to a given
 * tangent. Search and directions both scale the rows first, so that the size of an equation does
 * not decide which combination vanishes.
 */
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <vector>

#include "VekMathMarch.h"
#include "VekTolerance.h"

namespace {

// The Jacobian with rows of unit length, their factors, and the combination of rows that is closest to vanishing.
void ScaleRows(int n, const double* J, const double* H, double reach, double* factors, double* scaled) {
  for (int i = 0; i + 1 < n; ++i) {
    const double first = VekMathNorm(n, J + i * n);
    const double second = H ? reach * VekMathNorm(n * n, H + i * n * n) : 0;
    // A gradient may itself vanish at the place, so the bend over the reach counts too. With a
    // gradient of 0.001, second derivatives of 2 and a reach of 0.1, the factor is 1 / 0.2 = 5 and
    // the row keeps a length of only 0.005: it still shows as lost.
    const double size = std::max(first, second);
    factors[i] = size > DBL_MIN ? 1 / size : 1;
    for (int k = 0; k < n; ++k) scaled[i * n + k] = J[i * n + k] * factors[i];
  }
}

void LeftVector(int n, const double* J, double* w, double* phi) {
  double transposed[kVekRoom * kVekRoom] = {}, v[kVekRoom * kVekRoom];
  for (int i = 0; i + 1 < n; ++i)
    for (int k = 0; k < n; ++k) transposed[k * (n - 1) + i] = J[i * n + k];
  // The null vector of the transposed matrix is the combination of rows; it belongs to the
  // smallest singular value, which comes last.
  VekMathSmallSvd(n, n - 1, transposed, w, v);
  for (int i = 0; i + 1 < n; ++i) phi[i] = v[i * (n - 1) + n - 2];
}

}  // namespace

// Solved for x, a combination phi of the equations whose gradient vanishes there, and the amount mu by which that
// combination misses 0: f + mu b = 0, J' phi = 0, b phi = 1. This is regular at an ordinary crossing and at a near
// miss.
bool VekMathFindSingularPlace(VekMathImplicitSystem& system, double reach, double* x) {
  const int n = system.GetNumberOfUnknowns();
  VekMathNxNFullMatrix J(n);
  std::vector<double> H(static_cast<size_t>((n - 1) * n * n));
  double at[kVekRoom], f[kVekRoom], b[kVekRoom], phi[kVekRoom], factors[kVekRoom], scaled[kVekRoom * kVekRoom],
      w[kVekRoom];
  std::copy_n(x, n, at);
  system.Eval(at, f, &J);
  system.EvalHessian(at, H.data());
  ScaleRows(n, J.GetData(), H.data(), reach, factors, scaled);
  LeftVector(n, scaled, w, b);
  // b has unit length and stays fixed, so b phi = 1 holds from the start.
  std::copy_n(b, n - 1, phi);
  double mu = -VekMathDot(n - 1, b, f);
  // Columns: n for x, n - 1 for phi, one for mu. For n = 3, rows 0 and 1 are the equations, 2 to 4
  // the gradient of the combination, and 5 the condition b phi = 1.
  VekMathNxNMatrix matrix(2 * n);
  std::vector<double> rhs(static_cast<size_t>(2 * n));
  double before = DBL_MAX;
  bool fast = false;
  for (int iteration = 0; iteration < 25; ++iteration) {
    if (iteration > 0) {
      system.Eval(at, f, &J);
      if (!fast) system.EvalHessian(at, H.data());  // else the last one leads on
    }
    for (int i = 0; i < 4 * n * n; ++i) matrix.GetData()[i] = 0;
    for (int i = 0; i + 1 < n; ++i) {
      rhs[i] = -(factors[i] * f[i] + mu * b[i]);
      for (int k = 0; k < n; ++k) {
        const double slope = factors[i] * J.GetCoef(i, k);
        matrix.SetCoef(i, k, slope);
        matrix.SetCoef(n - 1 + k, n + i, slope);
      }
      matrix.SetCoef(i, 2 * n - 1, b[i]);
      matrix.SetCoef(2 * n - 1, n + i, b[i]);
    }
    for (int k = 0; k < n; ++k) {
      double gradient = 0;
      for (int i = 0; i + 1 < n; ++i) {
        gradient += factors[i] * J.GetCoef(i, k) * phi[i];
        for (int j = 0; j < n; ++j) {
          // The gradient changes with x through the second derivatives, and with phi through the
          // slopes set above.
          const double bend = factors[i] * phi[i] * H[static_cast<size_t>((i * n + k) * n + j)];
          matrix.SetCoef(n - 1 + k, j, matrix.GetCoef(n - 1 + k, j) + bend);
        }
      }
      rhs[n - 1 + k] = -gradient;
    }
    rhs[2 * n - 1] = 1 - VekMathDot(n - 1, b, phi);
    if (matrix.Solve(rhs.data()) != VekMathOK) return false;
    double step = VekMathNorm(n, rhs.data());
    // Written this way, the test also catches NaN.
    if (!(step <= DBL_MAX)) return false;
    // A step of 0.5 with a reach of 0.1 is cut to a fifth; phi and mu are cut alike, to stay on
    // the same Newton direction.
    const double factor = step > reach ? reach / step : 1;
    double moved = 0, size = 0;
    for (int k = 0; k < n; ++k) {
      at[k] += factor * rhs[k];
      moved += (at[k] - x[k]) * (at[k] - x[k]);
      size = std::max(size, std::fabs(at[k]));
    }
    // x still holds the start here: what lies farther off is another place.
    if (std::sqrt(moved) > 3 * reach) return false;
    for (int i = 0; i + 1 < n; ++i) phi[i] += factor * rhs[n + i];
    mu += factor * rhs[2 * n - 1];
    // Done at the limit of rounding, or when a tiny step no longer shrinks to a quarter. mu is not
    // tested, so success can also mean a near miss where the equations are not null.
    if (step <= 32 * DBL_EPSILON * std::max(size, reach) || (step <= 1e-9 * reach && step > 0.25 * before)) {
      std::copy_n(at, n, x);
      return true;
    }
    // Quick progress shows that the second derivatives still serve: a step going from 0.01 to
    // 0.001 keeps them, one going to 0.004 has them evaluated again.
    fast = step < 0.2 * before;
    before = step;
  }
  return false;
}

VekMathDiagnostic VekMathImplicitSystem::EvalSingularTangents(const double* x, double* tangents, int& count) {
  // Second derivatives come from differences: smaller parts of them are noise.
  constexpr double kNoise = 1e-5;
  const int n = dimension_;
  count = 0;
  VekMathNxNFullMatrix J(n);
  double f[kVekRoom], factors[kVekRoom], scaled[kVekRoom * kVekRoom], w[kVekRoom], v[kVekRoom * kVekRoom],
      phi[kVekRoom];
  std::vector<double> H(static_cast<size_t>((n - 1) * n * n));
  Eval(x, f, &J);
  EvalHessian(x, H.data());
  ScaleRows(n, J.GetData(), H.data(), tolerance_->Scale(), factors, scaled);
  VekMathSmallSvd(n - 1, n, scaled, w, v);
  // With two unknowns there is a single singular value, which compared with itself would never
  // look small.
  const double largest = n > 2 ? w[0] : 1;
  if (w[n - 2] > 1e-4 * largest) {  // the Jacobian has its full rank: one ordinary tangent
    const VekMathDiagnostic diagnostic = EvalTangent(x, tangents);
    count = diagnostic == VekMathOK;
    return diagnostic;
  }
  if (n > 2 && w[n - 3] <= 1e-4 * largest) return VekMathNullVector;  // more than one direction lost
  double left[kVekRoom];
  LeftVector(n, scaled, left, phi);
  // The form that decides: second derivatives of the vanishing combination in the plane of the null vectors.
  double form[2][2] = {}, size = 0;
  for (int i = 0; i + 1 < n; ++i)
    for (int j = 0; j < n; ++j)
      for (int k = 0; k < n; ++k) {
        const double h = factors[i] * H[static_cast<size_t>((i * n + j) * n + k)];
        size = std::max(size, std::fabs(h));
        for (int a = 0; a < 2; ++a)
          for (int b = 0; b < 2; ++b) form[a][b] += phi[i] * h * v[j * n + n - 2 + a] * v[k * n + n - 2 + b];
      }
  // The mixed terms are averaged, since only the symmetric part of the form matters.
  const double A = form[0][0], B = 0.5 * (form[0][1] + form[1][0]), C = form[1][1];
  const double most = std::max({std::fabs(A), std::fabs(B), std::fabs(C)});
  if (!(most > kNoise * size) || !(most > DBL_MIN)) return VekMathNullVector;
  // Divided by the largest coefficient, so that the noise limit is relative and the squares cannot
  // overflow.
  const double discriminant = (B / most) * (B / most) - (A / most) * (C / most);
  double directions[2][2];
  int found = 0;
  // OK with a count of 0: the caller has to look at both.
  if (discriminant < -kNoise) return VekMathOK;  // an isolated point
  const double root = discriminant > kNoise ? std::sqrt(discriminant) * most : 0;
  // For x y = 0 at the origin, A = C = 0 and B = 1 up to a factor: q = -2 gives (-2, 0) and (0,
  // -2), the two axes.
  const double q = -(B + (B >= 0 ? root : -root));  // of A a^2 + 2 B a b + C b^2 = 0: both roots without cancellation
  if (root == 0) {
    // A double root: the row of the form with the larger diagonal element gives the direction, as
    // the other may be all zero.
    const bool first = std::fabs(A) >= std::fabs(C);
    directions[found][0] = first ? -B : C;
    directions[found++][1] = first ? A : -B;
  } else {
    directions[found][0] = q;
    directions[found++][1] = A;
    directions[found][0] = C;
    directions[found++][1] = q;
  }
  for (int i = 0; i < found && count < MaxNumTangents(); ++i) {
    double* t = tangents + count * n;
    const double length = std::hypot(directions[i][0], directions[i][1]);
    if (!(length > 0)) continue;
    // Back from the plane to all unknowns; the two columns of v are orthonormal, so the result has
    // unit length.
    for (int k = 0; k < n; ++k)
      t[k] = (directions[i][0] * v[k * n + n - 2] + directions[i][1] * v[k * n + n - 1]) / length;
    ++count;
  }
  const int all = count;
  RemoveDuplicateTangents(all, tangents, count);
  return VekMathOK;
}

void VekMathImplicitSystem::TakeBranchTangent(const double* x, double* t) {
  std::vector<double> tangents(static_cast<size_t>((std::max(MaxNumTangents(), 1) + 1) * dimension_));
  int count = 0;
  EvalSingularTangents(x, tangents.data(), count);
  // For unit vectors, 0.5 means within 60 degrees, in either sense. If no branch is that close, or
  // none was found, t stays as it is.
  double best = 0.5, sense = 0;
  const double* branch = nullptr;
  for (int i = 0; i < count; ++i) {
    const double* const candidate = &tangents[static_cast<size_t>(i * dimension_)];
    const double cosine = VekMathDot(dimension_, candidate, t);
    // The sense of a branch is arbitrary: one with cosine -0.9 is taken reversed, so that the
    // march does not turn back.
    if (std::fabs(cosine) > best) best = std::fabs(cosine), sense = cosine < 0 ? -1 : 1, branch = candidate;
  }
  for (int k = 0; branch && k < dimension_; ++k) t[k] = sense * branch[k];
}
