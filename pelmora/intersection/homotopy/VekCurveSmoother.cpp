/*
 * Smooths a track of points on a surface in its two parameter columns, without leaving the domain
 * or moving farther than the tolerance from the given curve. Run searches for the weakest force
 * towards the given places whose least-jerk track still passes Fits, halving an interval of
 * exponents. The caller's sets are written at the very end, so they are unchanged when Run answers
 * 1; 0 means success.
 */
#include "pelmora/intersection/VekCurveSmoother.h"

#include <cmath>
#include <vector>

#include "VekLeastJerk.h"
#include "VekMathIntervalND.h"
#include "VekMathPoint.h"
#include "VekMathSetOfPointsND.h"
#include "VekReportIf.h"
#include "VekSurParam.h"
#include "VekSurface.h"

VekCurveSmoother::~VekCurveSmoother() = default;

namespace {

constexpr int kSamples = 4;    // on an arc, to compare both tracks
constexpr int kHalvings = 24;  // of the exponent of the force that holds the track

// The surface parameters of a track: two coordinates for each row.
struct PlaneTrack {
  // Row i has its values at 2i and 2i + 1. The rows returned below point into these vectors, so
  // they must not outlive or outlast a change of them.
  std::vector<double> points, first, second;
  VekTrackRows Rows(const double* params) {
    return {params, static_cast<int>(points.size()) / 2, 2, points.data(), first.data(), second.data()};
  }
};

class Smoother final : public VekCurveSmoother {
 public:
  Smoother(const VekSurface* surface, VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
           VekMathSetOfPointsND& first, VekMathSetOfPointsND& second, const VekMathIntervalND& domain, double tolerance,
           int uColumn, int vColumn, int endOrder)
      : surface_(surface),
        params_(params),
        sets_{&points, &first, &second},
        domain_(domain),
        tolerance_(tolerance),
        columns_{uColumn, vColumn},
        endOrder_(endOrder) {}

  int Run() override {
    const int n = params_.GetNumberOfPoints();
    if (VekReportIf(!surface_)) return 1;
    for (const VekMathSetOfPointsND* set : sets_)
      if (set->GetNumberOfPoints() != n) return 1;
    // With fewer than three rows there is no inner point to move.
    if (n < 3) return 1;
    given_ = {Read(*sets_[0]), Read(*sets_[1]), Read(*sets_[2])};
    std::vector<int> held(static_cast<size_t>(n), 0);
    // Order 0 holds no derivative at the ends, order 1 the first (1), order 2 both (3).
    held.front() = held.back() = (endOrder_ >= 1 ? 1 : 0) | (endOrder_ >= 2 ? 2 : 0);

    // A weaker force towards the given places makes the track smoother, but moves it farther away.
    const double* const t = params_.GetData();
    const double span = (t[n - 1] - t[0]) / (n - 1);
    double low = -12, high = 12;  // exponents, in units of span^-5
    PlaneTrack best;
    for (int i = 0; i < kHalvings; ++i) {
      // The strongest force is tried first. If even that track does not fit, there is no answer;
      // once it does, `best` is filled and the later trials, at 0, then 6 or -6 and so on, can
      // only replace it by a smoother one that fits.
      const double exponent = i == 0 ? high : 0.5 * (low + high);
      // Each trial starts from the given track, not from the last trial, so that deviations do not
      // add up.
      PlaneTrack trial = given_;
      VekMinimizeJerk(trial.Rows(t), held.data(), std::pow(10, exponent) / std::pow(span, 5));
      if (!Fits(trial)) {
        if (i == 0) return 1;
        low = exponent;
        continue;
      }
      high = exponent;
      best = std::move(trial);
    }
    Write(best.points, *sets_[0]), Write(best.first, *sets_[1]), Write(best.second, *sets_[2]);
    return 0;
  }

 private:
  std::vector<double> Read(const VekMathSetOfPointsND& set) const {
    std::vector<double> values;
    for (int i = 0; i < set.GetNumberOfPoints(); ++i)
      for (const int column : columns_) values.push_back(set[i][column]);
    return values;
  }
  void Write(const std::vector<double>& values, VekMathSetOfPointsND& set) const {
    // Other columns of the sets keep their values.
    for (int i = 0; i < set.GetNumberOfPoints(); ++i)
      for (int k = 0; k < 2; ++k) set.SetCoordAtPoint(i, columns_[k], values[static_cast<size_t>(2 * i + k)]);
  }

  // Compares both tracks at 0, 1/4, 1/2 and 3/4 of each arc, at equal parameters.
  bool Fits(PlaneTrack& trial) {
    const double* const t = params_.GetData();
    const VekTrackRows was = given_.Rows(t), is = trial.Rows(t);
    for (int arc = 0; arc + 1 < is.n; ++arc)
      for (int i = 0; i < kSamples; ++i) {
        const double at = t[arc] + (t[arc + 1] - t[arc]) * i / kSamples;
        double a[2], b[2];
        VekEvalTrack(was, arc, at, a), VekEvalTrack(is, arc, at, b);
        // Tested before the surface is evaluated there. The negated comparisons also turn down
        // values that are not numbers.
        for (int k = 0; k < 2; ++k)
          if (!(b[k] >= domain_.GetMin(columns_[k]) && b[k] <= domain_.GetMax(columns_[k]))) return false;
        if (!(Eval(a).DistanceTo(Eval(b)) <= tolerance_)) return false;
      }
    return true;
  }
  VekMathPoint Eval(const double* uv) const { return surface_->EvalPoint(surface_->CreateParam(uv[0], uv[1])); }

  const VekSurface* surface_;
  // The sets belong to the caller and must outlive the smoother; the domain is a copy.
  VekMathSetOfPointsND& params_;
  VekMathSetOfPointsND* const sets_[3];
  const VekMathIntervalND domain_;
  const double tolerance_;
  const int columns_[2];
  const int endOrder_;
  PlaneTrack given_;
};

}  // namespace

VekCurveSmoother* VekCreateCurveSmoother(VekGeoFactory*, VekSoftwareConfiguration*, const VekSurface* surface,
                                         VekMathSetOfPointsND& parameters, VekMathSetOfPointsND& points,
                                         VekMathSetOfPointsND& first, VekMathSetOfPointsND& second,
                                         const VekMathIntervalND& domain, double tolerance, int uColumn, int vColumn,
                                         int endOrder) {
  // The caller owns the answer, and nothing is computed before Run.
  return new Smoother(surface, parameters, points, first, second, domain, tolerance, uColumn, vColumn, endOrder);
}
