// Linear systems, eigenvalues, singular values.
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "VekMath2x2Matrix.h"
#include "VekMath3x3Matrix.h"
#include "VekMathMxNFullMatrix.h"
#include "VekMathNxNFullMatrix.h"
#include "VekMathNxNFullSymMatrix.h"
#include "VekTolerance.h"

namespace {

// Fills the n * n entries straight through GetData with values from -1 to 1. The generator comes
// in by reference, so successive calls continue one seeded sequence and a failing run can be
// repeated.
VekMathNxNFullMatrix RandomMatrix(int n, std::mt19937& random) {
  std::uniform_real_distribution<double> d(-1, 1);
  VekMathNxNFullMatrix m(n);
  for (int k = 0; k < n * n; ++k) m.GetData()[k] = d(random);
  return m;
}

TEST(MathMatrix, SolvesWhateverTheUnitsOfTheRows) {
  std::mt19937 random(1);
  for (int n = 1; n <= 12; ++n)
    for (int run = 0; run < 30; ++run) {
      VekMathNxNFullMatrix m = RandomMatrix(n, random);
      std::vector<double> x(n), rhs(n, 0.0), found(n);
      for (int j = 0; j < n; ++j) x[j] = j - 1.5;
      for (int i = 0; i < n; ++i) {
        // Gives the rows units from 1e-12 to 1e12. In run 0, rows 0, 1, 3 and 4 get the exponents
        // -12, -5, 9 and -9, so a pivot chosen by plain size would favour a row for its unit
        // alone.
        const double unit = std::pow(10, (i * 7 + run) % 25 - 12);
        for (int j = 0; j < n; ++j) {
          // The coefficient is scaled before the right side reads it back, so both sides of the
          // equation carry the same unit and x stays the solution.
          m.SetCoef(i, j, m.GetCoef(i, j) * unit);
          rhs[i] += m.GetCoef(i, j) * x[j];
        }
      }
      ASSERT_EQ(m.Solve(rhs.data(), found.data()), VekMathOK);
      for (int j = 0; j < n; ++j) EXPECT_NEAR(found[j], x[j], 1e-10);
      ASSERT_EQ(m.Solve(rhs.data()), VekMathOK);  // in place
      // Exact equality: solving in place has to take the same steps as solving into a separate
      // array, and the first call must have left the matrix as it was.
      EXPECT_EQ(rhs, found);
    }
}

TEST(MathMatrix, HilbertAndSingularSystems) {
  VekMathNxNFullMatrix hilbert(6);
  for (int i = 0; i < 6; ++i)
    for (int j = 0; j < 6; ++j) hilbert.SetCoef(i, j, 1.0 / (i + j + 1));
  double rhs[6] = {1, 2, 3, 4, 5, 6}, x[6];
  ASSERT_EQ(hilbert.Solve(rhs, x), VekMathOK);
  for (int i = 0; i < 6; ++i) {
    double sum = 0, size = 0;
    for (int j = 0; j < 6; ++j) {
      sum += hilbert.GetCoef(i, j) * x[j];
      size = std::max(size, std::fabs(x[j]));
    }
    // The matrix is so ill-conditioned that x itself may be far off. What a good elimination does
    // guarantee is a small residual, measured against the largest component of x.
    EXPECT_NEAR(sum, rhs[i], 1e-15 * size);
  }
  // Dividing first makes this a relative check. Compared directly, a determinant near 5e-18 would
  // pass with any tiny value, 0 included.
  EXPECT_NEAR(hilbert.Determinant() / 5.367299887358688e-18, 1, 1e-9);

  std::mt19937 random(2);
  for (const int n : {1, 2, 3, 5, 9}) {
    VekMathNxNFullMatrix m = RandomMatrix(n, random);
    // The last row becomes a multiple of the first, which makes the matrix singular at a very
    // different row size. With n = 1 both are the same row and a multiple would still be regular,
    // so that entry is set to 0.
    for (int j = 0; j < n; ++j) m.SetCoef(n - 1, j, n > 1 ? -3e5 * m.GetCoef(0, j) : 0);
    std::vector<double> kept(n, 7.0);
    EXPECT_EQ(m.Solve(kept.data()), VekMathSingularSystem);
    // A failed solve in place must leave the caller's right side untouched.
    EXPECT_EQ(kept, std::vector<double>(n, 7.0));
    VekMathNxNMatrix inverse(1);
    EXPECT_EQ(m.Inverse(inverse), VekMathSingularSystem);
  }
  // Starts as 1 by 1, so Inverse has to bring it to size 7 itself.
  VekMathNxNMatrix inverse(1);
  const VekMathNxNFullMatrix m = RandomMatrix(7, random);
  ASSERT_EQ(m.Inverse(inverse), VekMathOK);
  EXPECT_NEAR(inverse.Determinant() * m.DeterminantFast(), 1, 1e-10);
}

TEST(MathMatrix, EigenvectorsAreColumnsAndOrthonormalForEqualValues) {
  // Two equal values, and one far smaller: V diag V' with V a rotation.
  const double third = 1.0 / 3, values[3] = {1e-9, 2, 2};
  // The columns (1, 2, 2) / 3, (2, 1, -2) / 3 and (2, -2, 1) / 3 are orthonormal, for example 2 +
  // 2 - 4 = 0 for the first two.
  const double v[3][3] = {
      {third, 2 * third, 2 * third}, {2 * third, third, -2 * third}, {2 * third, -2 * third, third}};
  double coefficients[9] = {};
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      for (int k = 0; k < 3; ++k) coefficients[3 * i + j] += v[i][k] * values[k] * v[j][k];
  int n;
  double found[3];
  unsigned char has[3], ok;
  VekMathVector vectors[3];
  VekMath3x3Matrix(coefficients).EigenVectors(n, found, has, vectors, ok);
  ASSERT_TRUE(ok && n == 3);
  for (int k = 0; k < 3; ++k) {
    EXPECT_NEAR(found[k], values[k], 1e-15);
    EXPECT_NEAR(vectors[k].Norm(), 1, 1e-15);
    // The pairs are 0-1, 1-2 and 2-0. For the double value 2 the vectors may be any orthonormal
    // pair in their plane, so only lengths and right angles are checked there.
    EXPECT_NEAR(vectors[k] * vectors[(k + 1) % 3], 0, 1e-15);
  }
  // Only the vector of the single value 1e-9 is determined, and that up to its sign. Its product
  // with (1, 2, 2), of length 3, is therefore 3 or -3.
  EXPECT_NEAR(std::fabs(vectors[0] * VekMathVector(1, 2, 2)), 3, 1e-14);

  std::mt19937 random(3);
  const VekMathNxNFullMatrix any = RandomMatrix(9, random);
  VekMathNxNFullSymMatrix symmetric(9);
  // Only the lower triangle is set; the product below reads both halves, so the class has to
  // mirror it.
  for (int i = 0; i < 9; ++i)
    for (int j = 0; j <= i; ++j) symmetric.SetCoef(i, j, any.GetCoef(i, j));
  VekMathNxNMatrix columns(1);
  double spectrum[9];
  ASSERT_EQ(symmetric.EvalEigenVal(columns, spectrum, 1e-12, 1), VekMathOK);
  EXPECT_TRUE(std::is_sorted(spectrum, spectrum + 9));
  for (int k = 0; k < 9; ++k)
    for (int i = 0; i < 9; ++i) {
      // Component i of the matrix times column k, which must equal spectrum[k] times that column.
      // This ties the order of the columns to the ascending order of the values.
      double image = 0;
      for (int j = 0; j < 9; ++j) image += symmetric.GetCoef(i, j) * columns.GetCoef(j, k);
      EXPECT_NEAR(image, spectrum[k] * columns.GetCoef(i, k), 1e-14);
    }
}

TEST(MathMatrix, EigenvaluesOfAGeneralPairOfEquations) {
  struct Case {
    VekMath2x2Matrix matrix;
    int count;
    double low, high;
    bool hasVector;
  };
  // Trace and determinant give the values: 3 and -4 for the first matrix, hence -1 and 4. In the
  // last one 0.8 * 0.8 - 4 * 0.16 is 0, so rounding must not split the double value 0.4 or lose
  // it. A double value counts once and has a vector only where the matrix is a multiple of the
  // identity.
  const Case cases[] = {
      {{1, 2, 3, 2}, 2, -1, 4, true},
      {{0, -1, 1, 0}, 0, 0, 0, false},
      {{3, 0, 0, 3}, 1, 3, 3, true},
      {{1, 1, 0, 1}, 1, 1, 1, false},
      {{1, -1, -1, 1}, 2, 0, 2, true},
      {{1e8, 0, 0, 1e-3}, 2, 1e-3, 1e8, true},
      {{0.1, 0.3, -0.3, 0.7}, 1, 0.4, 0.4, false},
  };
  for (const Case& test : cases) {
    double values[2];
    unsigned char has[2];
    VekMathVector2D vectors[2];
    ASSERT_EQ(test.matrix.EigenVectors(VekGetDefaultTolerance(), -1, values, has, vectors), test.count) << test.high;
    for (int k = 0; k < test.count; ++k) {
      const double value = k ? test.high : test.low;
      // The absolute part serves the expected value 0, where a relative bound would allow no
      // error.
      EXPECT_NEAR(values[k], value, 1e-15 + 1e-14 * std::fabs(value));
      EXPECT_EQ(has[k], test.hasVector);
      if (!has[k]) continue;
      EXPECT_NEAR((test.matrix * vectors[k] - vectors[k] * value).Norm(), 0, 1e-14 * std::max(1.0, test.high));
    }
  }
}

TEST(MathMatrix, SingularValuesOfAnyShape) {
  std::mt19937 random(4);
  std::uniform_real_distribution<double> d(-1, 1);
  // Rows, columns and rank: tall, wide and square shapes, with full rank, with less, and with rank
  // 0, the zero matrix.
  const int shapes[][3] = {{4, 4, 4}, {40, 3, 3}, {40, 3, 2}, {5, 6, 5}, {3, 8, 2}, {10, 10, 6}, {1, 1, 1}, {6, 5, 0}};
  for (const auto& [rows, columns, rank] : shapes) {
    VekMathMxNFullMatrix a(rows, columns), u(1, 1), v(1, 1);
    std::vector<double> left(rows * std::max(rank, 1)), right(columns * std::max(rank, 1)), w(std::min(rows, columns));
    for (double& x : left) x = d(random);
    for (double& x : right) x = d(random);
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < columns; ++j) {
        double sum = 0;
        // The matrix is the product of a rows by rank and a columns by rank factor, so its rank
        // cannot exceed the chosen one.
        for (int k = 0; k < rank; ++k) sum += left[i * rank + k] * right[j * rank + k];
        a.SetCoef(i, j, 1e5 * sum);
      }
    ASSERT_EQ(a.SVD(u, w.data(), v), VekMathOK);
    EXPECT_TRUE(std::is_sorted(w.rbegin(), w.rend()));
    // Exactly the first rank values may stand out from rounding. With rank 0 the strict comparison
    // also holds for w[0] = 0, as 0 > 0 is false.
    for (size_t k = 0; k < w.size(); ++k) EXPECT_EQ(w[k] > 1e-9 * w[0], static_cast<int>(k) < rank);
    const auto expectOrthonormal = [](const VekMathMxNMatrix& m) {
      for (int p = 0; p < m.GetColumns(); ++p)
        for (int q = 0; q <= p; ++q) {
          double dot = 0;
          for (int i = 0; i < m.GetRows(); ++i) dot += m.GetCoef(i, p) * m.GetCoef(i, q);
          // For p == q this checks the length of a column, otherwise the right angle between two.
          EXPECT_NEAR(dot, p == q, 1e-14);
        }
    };
    expectOrthonormal(v);
    expectOrthonormal(u);
    ASSERT_EQ(v.GetColumns(), columns);
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < columns; ++j) {
        double sum = 0;
        // Rebuilds the matrix as U diag(w) V'. The vectors are the columns of v, so v is read as
        // (j, k), not as an already transposed factor.
        for (size_t k = 0; k < w.size(); ++k) sum += u.GetCoef(i, k) * w[k] * v.GetCoef(j, k);
        EXPECT_NEAR(sum, a.GetCoef(i, j), 1e-9);
      }
  }
}

}  // namespace
