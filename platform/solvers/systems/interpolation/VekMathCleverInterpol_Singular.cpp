#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>
#include <utility>
#include <vector>

#include "VekMathCleverInterpol.h"
#include "VekMathMarch.h"
#include "VekReportIf.h"

namespace {

constexpr int kSamples = 9;

// Weights of the two end positions, slopes and curvatures in a quintic over [0, 1].
void Weights(double s, double* w) {
  const double s2 = s * s, s3 = s2 * s, s4 = s3 * s, s5 = s4 * s;
  w[1] = 10 * s3 - 15 * s4 + 6 * s5;
  w[0] = 1 - w[1];
  w[2] = s - 6 * s3 + 8 * s4 - 3 * s5;
  w[3] = -4 * s3 + 7 * s4 - 3 * s5;
  w[4] = 0.5 * (s2 - 3 * s3 + 3 * s4 - s5);
  w[5] = 0.5 * (s3 - 2 * s4 + s5);
}

// An arc between two places, whose derivatives at the ends stand in the caller's arrays. Some of these are free.
class FreeArc {
 public:
  // Writes by which vector a place misses the curve, and returns the square of its length.
  using Miss = std::function<double(const double* x, double* step)>;

  // `mode`: the vectors that are free, as bits. They start as those of a straight line.
  FreeArc(int n, const double* from, const double* to, double* const vectors[4], int mode, Miss miss)
      : n_(n), ends_{from, to}, miss_(std::move(miss)) {
    std::copy_n(vectors, 4, A_);
    double square = 0;
    for (int k = 0; k < n; ++k) square += (to[k] - from[k]) * (to[k] - from[k]);
    length_ = std::sqrt(square);
    for (int v = 0; v < 4 && length_ > 0; ++v)
      for (int k = 0; (mode >> v & 1) && k < n; ++k) {
        A_[v][k] = v < 2 ? (to[k] - from[k]) / length_ : 0;
        free_.push_back(&A_[v][k]);
        columns_.push_back({v, k});
      }
  }
  double GetLength() const { return length_; }  // of the interval of its parameter

  // The largest distance at inner places.
  double MeasureMiss() const {
    double largest = 0, x[kVekRoom], step[kVekRoom];
    for (int i = 1; i <= kSamples; ++i) {
      Eval(static_cast<double>(i) / (kSamples + 1), x);
      largest = std::max(largest, miss_(x, step));
    }
    return std::isfinite(largest) ? std::sqrt(largest) : DBL_MAX;
  }

  // Changes what is free until the arc misses the curve by no more than `target`, or comes no nearer. False when that
  // can't be computed.
  bool Fit(double target, double& error) {
    double damping = 1e-6;
    for (int round = 0; !free_.empty() && round < 40 && error > target && error < DBL_MAX; ++round) {
      std::vector<double> kept, change(free_.size());
      for (const double* const value : free_) kept.push_back(*value);
      if (!FindChange(damping, change)) return false;
      for (size_t j = 0; j < free_.size(); ++j) *free_[j] += change[j];
      const double next = MeasureMiss();
      if (next < error) {
        const bool slow = next > 0.9 * error;
        error = next;
        damping = std::max(0.1 * damping, 1e-12);
        if (slow && round > 10) break;
      } else {
        for (size_t j = 0; j < free_.size(); ++j) *free_[j] = kept[j];
        damping *= 100;
        if (damping > 1e6) break;
      }
    }
    return error < DBL_MAX;
  }

  // Makes the interval as long as the arc, which keeps its shape.
  void UseLength() {
    constexpr int kChords = 64;
    double arc = 0, before[kVekRoom], x[kVekRoom];
    std::copy_n(ends_[0], n_, before);
    for (int i = 1; i <= kChords; ++i) {
      Eval(static_cast<double>(i) / kChords, x);
      double square = 0;
      for (int k = 0; k < n_; ++k) square += (x[k] - before[k]) * (x[k] - before[k]);
      arc += std::sqrt(square);
      std::copy_n(x, n_, before);
    }
    const double ratio = length_ / arc;
    for (int v = 0; v < 4; ++v)
      for (int k = 0; k < n_; ++k) A_[v][k] *= v < 2 ? ratio : ratio * ratio;
    length_ = arc;
  }

 private:
  void Eval(double s, double* x) const {
    double w[6];
    Weights(s, w);
    for (int k = 0; k < n_; ++k)
      x[k] = w[0] * ends_[0][k] + w[1] * ends_[1][k] + length_ * (w[2] * A_[0][k] + w[3] * A_[1][k]) +
             length_ * length_ * (w[4] * A_[2][k] + w[5] * A_[3][k]);
  }

  // By least squares: the arc changes at each sample as it misses the curve there.
  bool FindChange(double damping, std::vector<double>& change) const {
    const size_t m = free_.size();
    std::vector<double> normal(m * m, 0.0), rhs(m, 0.0), row(m);
    for (int i = 1; i <= kSamples; ++i) {
      const double s = static_cast<double>(i) / (kSamples + 1);
      double x[kVekRoom], step[kVekRoom], w[6];
      Eval(s, x);
      miss_(x, step);
      Weights(s, w);
      const double factors[4] = {length_ * w[2], length_ * w[3], length_ * length_ * w[4], length_ * length_ * w[5]};
      for (int k = 0; k < n_; ++k) {
        for (size_t j = 0; j < m; ++j) row[j] = columns_[j].component == k ? factors[columns_[j].vector] : 0;
        for (size_t j = 0; j < m; ++j) {
          if (row[j] == 0) continue;
          rhs[j] += row[j] * step[k];
          for (size_t l = 0; l < m; ++l) normal[j * m + l] += row[j] * row[l];
        }
      }
    }
    for (size_t j = 0; j < m; ++j) normal[j * m + j] *= 1 + damping;
    VekMathNxNMatrix system(static_cast<int>(m), normal.data());
    return system.Solve(rhs.data(), change.data()) == VekMathOK;
  }

  const int n_;  // number of unknowns
  const double* const ends_[2];
  double* A_[4];  // the slopes at both ends, then the curvatures
  const Miss miss_;
  double length_;
  std::vector<double*> free_;
  struct Column {
    int vector, component;
  };
  std::vector<Column> columns_;  // of what is free
};

}  // namespace

// The free derivatives are fitted by least squares of the distances to the curve at inner places of the arc.
int VekMathCleverInterpol::RunSingular(const double* X0, const double* X1, int mode, double* A0, double* A1, double* A2,
                                       double* A3, double& length, double workTol, double qualityTol, int) {
  constexpr int kGood = 1, kAboveTolerance = 4, kFailed = 8;
  if (VekReportIf(!system_ || !X0 || !X1 || !A0 || !A1 || !A2 || !A3)) return kFailed;
  double* const vectors[4] = {A0, A1, A2, A3};
  FreeArc arc(Unknowns(), X0, X1, vectors, mode, [this](const double* x, double* step) { return Offset(x, step); });
  if (!(arc.GetLength() > 0)) return kFailed;
  length = arc.GetLength();
  measuring_ = false;
  double error = arc.MeasureMiss();
  if (!arc.Fit(std::max(0.01 * qualityTol, 1e-3 * workTol), error)) return kFailed;
  // Where nothing given fixes its speed.
  if ((mode & 3) == 3) arc.UseLength(), length = arc.GetLength();
  return error <= qualityTol ? kGood : kAboveTolerance;
}
