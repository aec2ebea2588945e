/*
 * Computes the tables at run time from the recurrence of the polynomials and from Gauss's rules
 * instead of storing them. A request picks the set for its q, which is built in full the first
 * time and only read afterwards. The set draws on one family of polynomials for its maxima, its
 * weighted samples and its conversion to powers of t. The four accessors hand out pointers into
 * that shared set, so callers must not free them.
 */
#include "VekMathJacobiPolynomialXWeights.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <vector>

namespace {

// The order of the rules fixes the order of the blocks in the weight tables, and so the offsets
// callers use.
constexpr int kRules[] = {8, 10, 15, 20, 25, 30, 40, 50, 61};
constexpr int kMembers = 61, kRow = 31;

// The polynomials P_i by their three-term recurrence t P_i = b_(i+1) P_(i+1) + b_i P_(i-1).
class Family {
 public:
  explicit Family(int q) : power_(q + 1) {
    const int a = 2 * power_;  // the weight is (1 - t^2)^a
    // The integral of (1 - t^2)^a over [-1, 1]; for a = 1 it is 2 * 2/3 = 4/3. Its inverse root
    // makes P_0 of unit norm.
    long double integral = 2.0L;
    for (int k = 1; k <= a; ++k) integral *= 2.0L * k / (2.0L * k + 1.0L);
    first_ = 1.0L / std::sqrt(integral);
    // One coefficient beyond the last member is needed, because Eval divides by b_[i + 1] even in
    // its final turn.
    for (int i = 1; i <= kMembers; ++i)
      b_[i] = std::sqrt(i * (i + 2.0L * a) / ((2.0L * i + 2.0L * a + 1.0L) * (2.0L * i + 2.0L * a - 1.0L)));
  }
  // J_0 ... J_(count - 1) at t.
  void Eval(long double t, int count, long double* out) const {
    long double factor = 1.0L, before = 0.0L, current = first_;
    for (int k = 0; k < power_; ++k) factor *= 1.0L - t * t;
    for (int i = 0; i < count; ++i) {
      out[i] = factor * current;
      const long double next = (t * current - (i > 0 ? b_[i] * before : 0.0L)) / b_[i + 1];
      before = current, current = next;
    }
  }
  // The largest |J_i|, for all i. That of a J_i that vanishes at both ends is its outermost summit, which lies farther
  // out than that of J_(i - 1), and inside the place where J_i stops bending towards 0.
  std::vector<double> FindLargest() const {
    constexpr int kHalvings = 20;  // a summit is flat: the error is the square of this one
    const int m = 2 * power_;
    std::vector<double> largest(kMembers);
    // Without the factor (q = -1) the largest value is at the end t = 1; otherwise J_0 peaks at 0
    // and the search for each later summit starts from the one before.
    long double values[kMembers], summit = m > 0 ? 0.0L : 1.0L;
    for (int i = 0; i < kMembers; ++i) {
      const int l = i + m;
      if (m > 0 && i > 0) {
        long double high = std::sqrt(1.0L - static_cast<long double>(m) * m / (l * (l + 1.0L)));
        for (int step = 0; step < kHalvings; ++step) {
          const long double t = 0.5L * (summit + high);
          Eval(t, i + 1, values);
          // The sign of the slope of J_i, from J_(i - 1) and J_i alone: while it rises, the summit
          // is farther out.
          const bool rises = (2 * l + 1) * b_[i] * values[i - 1] > l * t * values[i];
          (rises ? summit : high) = t;
        }
      }
      Eval(summit, i + 1, values);
      largest[i] = static_cast<double>(values[i]);
    }
    return largest;
  }
  // The coefficients of J_i in powers of t, for all i < count and powers up to 60.
  std::vector<std::vector<long double>> Powers(int count) const {
    std::vector<std::vector<long double>> p(count, std::vector<long double>(kMembers + 2, 0.0L));
    for (int i = 0; i < count; ++i) {
      if (i == 0) {
        p[0][0] = first_;
        // Multiplies by 1 - t^2 once per turn. Going down in m keeps p[0][m - 2] at its old value;
        // for q = 0 the row becomes first_ times 1, 0, -1.
        for (int k = 0; k < power_; ++k)
          for (int m = kMembers; m >= 2; --m) p[0][m] -= p[0][m - 2];
        continue;
      }
      for (int m = 0; m <= kMembers; ++m)
        p[i][m] = ((m > 0 ? p[i - 1][m - 1] : 0.0L) - (i > 1 ? b_[i - 1] * p[i - 2][m] : 0.0L)) / b_[i];
    }
    return p;
  }

 private:
  int power_;
  long double first_, b_[kMembers + 2] = {};
};

// The abscissa (counted from the middle outwards) and weight of Gauss's rule.
void GaussPoint(int n, int k, long double& t, long double& weight) {
  // A close first guess for Newton's method on the Legendre polynomial of degree n. For odd n, k =
  // 0 is the middle point, which is set to exactly 0.
  t = std::sin(3.14159265358979323846264L * (n % 2 ? k : k + 0.5L) / (n + 0.5L));
  if (n % 2 && k == 0) t = 0.0L;
  long double slope = 1.0L, move = 1.0L;
  for (bool isLast = false; !isLast;) {
    isLast = std::fabs(move) < 1e-10L;  // the next step is about its square
    long double before = 1.0L, current = t;
    for (int i = 2; i <= n; ++i) {
      const long double next = ((2.0L * i - 1.0L) * t * current - (i - 1.0L) * before) / i;
      before = current, current = next;
    }
    // The derivative of the Legendre polynomial, from its last two values in the recurrence.
    slope = n * (t * current - before) / (t * t - 1.0L);
    move = current / slope;
    t -= move;
  }
  if (n % 2 && k == 0) t = 0.0L;
  weight = 2.0L / ((1.0L - t * t) * slope * slope);
}

struct Tables {
  std::once_flag made;
  std::vector<double> largest, weights, weights0, powers;

  void Make(int q) {
    const Family family(q);
    long double values[kMembers + 1];
    largest = family.FindLargest();
    for (const int n : kRules) {
      // High q leaves no rows for the small rules: q = 4 with 8 points would give -2, hence the 0.
      const int rows = std::max(n - 2 - 2 * q, 0), half = n / 2;
      std::vector<double> block(rows * half);
      for (int k = 0; k < half; ++k) {
        long double t, weight;
        // Odd rules skip their middle point here, as it goes to weights0.
        GaussPoint(n, n % 2 ? k + 1 : k, t, weight);
        family.Eval(t, rows, values);
        for (int i = 0; i < rows; ++i) block[i * half + k] = static_cast<double>(weight * values[i]);
      }
      weights.insert(weights.end(), block.begin(), block.end());
      if (n % 2) {
        long double t, weight;
        GaussPoint(n, 0, t, weight);
        family.Eval(0.0L, rows, values);
        // The odd members vanish at 0, so they are left out. For q = 0 the rules of 15, 25 and 61
        // points add 7, 12 and 30 values.
        for (int i = 0; i < rows; i += 2) weights0.push_back(static_cast<double>(weight * values[i]));
      }
    }
    const int ends = 2 * q + 2;
    const auto members = family.Powers(std::max(kMembers + 1 - ends, 0));
    powers.assign(2 * kRow * kRow, 0.0);
    for (int member = 0; member < 2 * kRow; ++member) {
      // Member 5 is odd, so it goes to row 2 of the second matrix, which starts at 961 + 2 * 31 =
      // 1023.
      double* row = powers.data() + (member % 2) * kRow * kRow + (member / 2) * kRow;
      for (int k = 0; k < kRow; ++k) {
        const int power = 2 * k + member % 2;
        if (member < ends)
          row[k] = power == member ? 1.0 : 0.0;
        else if (member - ends < static_cast<int>(members.size()) && power <= member)
          row[k] = static_cast<double>(members[member - ends][power]);
      }
    }
  }
};

const Tables* Get(int q) {
  static Tables tables[6];
  if (q < -1 || q > 4) return nullptr;
  Tables& table = tables[q + 1];
  // Threads that ask for the same q at once wait for a single construction; other values of q have
  // their own flag.
  std::call_once(table.made, [&] { table.Make(q); });
  return &table;
}

}  // namespace

const double* VekMathJacobiPolynomialXWeights::GetMaxValuesDB(int q) {
  const Tables* tables = Get(q);
  return tables ? tables->largest.data() : nullptr;
}

const double* VekMathJacobiPolynomialXWeights::GetWeightsDB(int q) {
  const Tables* tables = Get(q);
  return tables ? tables->weights.data() : nullptr;
}

const double* VekMathJacobiPolynomialXWeights::GetWeightsDB0(int q) {
  const Tables* tables = Get(q);
  return tables ? tables->weights0.data() : nullptr;
}

const double* VekMathJacobiPolynomialXWeights::GetTransMatrix(int q) {
  const Tables* tables = Get(q);
  return tables ? tables->powers.data() : nullptr;
}
