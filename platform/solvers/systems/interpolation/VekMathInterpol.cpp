/*
 * Builds quintic arcs from values and two derivatives at their ends, measures how far they miss
 * the target, and edits finished chains of them. BestInterpol finds an arc's length, then Interpol
 * sets the quintic and samples its error through the virtual Quality. ComputeQuintic leaves
 * coefficients and length in quintic_ and arcLength_, which the evaluation and nearest-point
 * methods read, so it has to run before them. A chain lies in four parallel sets, for parameter,
 * value, first and second derivative; the editing methods change all four together and shift the
 * indices in breaks_. Virtual hooks with neutral defaults let derived classes supply the target.
 */
#include "VekMathInterpol.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathFunctionXY.h"
#include "VekMathHermite.h"
#include "VekMathPoint.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekSmoothEdge.h"
#include "VekTolerance.h"

namespace {

// Nodes and weights of five-point integration over [0, 1].
constexpr double kGauss[5][2] = {{0.04691007703066800, 0.11846344252809454},
                                 {0.23076534494715845, 0.23931433524968324},
                                 {0.5, 0.28444444444444444},
                                 {0.76923465505284155, 0.23931433524968324},
                                 {0.95308992296933200, 0.11846344252809454}};

}  // namespace

// Takes plain lengths and gives squares. With a resolution of 1e-3 and both inputs 0, squareTol is
// 1e-10, a hundredth of the resolution as a length, and squareMaxDev is 1e-6.
void VekMathInterpol::InitTolerances(double tol, double maxDev, const VekTolerance& tolerance, double& squareTol,
                                     double& squareMaxDev) {
  const double r = tolerance.Resolution();
  squareTol = tol > 0 ? tol * tol : 1e-4 * r * r;
  squareMaxDev = maxDev > 0 ? maxDev * maxDev : r * r;
}

// Keeps the address of the tolerance, which therefore has to outlive this object. The two bounds
// apply to squared second derivatives: with a square scale of 1, one longer than 100 makes an
// extremity singular, and one longer than 1e6 is cut by SetSecondDerivToNullIfTooBig.
VekMathInterpol::VekMathInterpol(VekSoftwareConfiguration* configuration, int dimension, double squareTol,
                                 double squareMaxDev, const VekTolerance& tolerance)
    : configuration_(configuration),
      tolerance_(&tolerance),
      dimension_(std::max(dimension, 1)),
      squareTol_(squareTol),
      squareMaxDev_(squareMaxDev),
      extremityBound_(1e4 / tolerance.SquareScale()),
      maxSquareSecondDeriv_(1e12 / tolerance.SquareScale()),
      lengthComponents_(dimension_),
      squares_(static_cast<size_t>(dimension_), 1.0),
      breakSine_(VekCornerSine) {
  quintic_.resize(static_cast<size_t>(6 * dimension_));
  // Twice the dimension, since Quality may append first derivatives behind the values.
  point_.resize(static_cast<size_t>(2 * dimension_));
  derivs_.resize(static_cast<size_t>(dimension_));
}

VekMathInterpol::~VekMathInterpol() = default;

// --- Settings

void VekMathInterpol::SetExactPoints(const int* indices, int n, int* newPositions) {
  // The indices are copied, but of newPositions just the pointer is kept, so that array has to
  // stay alive as long as it may be used. A null or empty list clears the earlier one.
  exactPoints_.clear();
  if (indices && n > 0) exactPoints_.assign(indices, indices + n);
  newPositions_ = newPositions;
}
void VekMathInterpol::SetInternalMinLength(double length) { minLength_ = std::max(length, 0.0); }
void VekMathInterpol::SetSkipAll(int on) { skipAll_ = on; }
void VekMathInterpol::SetPointsRemoval(int on) { removal_ = on; }
void VekMathInterpol::DisableInsertion() { insertion_ = 0; }
void VekMathInterpol::SetCleanOutput(int on) { cleanOutput_ = on; }
void VekMathInterpol::SetMaxSquareSecondDeriv(double bound) { maxSquareSecondDeriv_ = bound; }
void VekMathInterpol::SetSecondDerivToNullIfTooBig(int on) { nullSecondDerivIfTooBig_ = on; }
void VekMathInterpol::SetC1DiscontinuitiesDetection(int on) { detectBreaks_ = on; }
// Turns detection on in any case; an angle of 0 or less leaves the threshold as it was.
void VekMathInterpol::SetCutOnC1Discontinuities(double sineOfAngle) {
  detectBreaks_ = 1;
  if (sineOfAngle > 0) breakSine_ = sineOfAngle;
}
// A deviation of 0 or less keeps the current one, whereas a minimum length of 0 is taken and just
// a negative one is ignored. The deviation is the same member that SetIncreaseQualityControl sets,
// so the later call wins.
void VekMathInterpol::SetMaxDepth(int insertion, int removal, double squareDeviation, int, double minLength) {
  maxInsertionDepth_ = std::clamp(insertion, 0, 20);
  maxRemovalDepth_ = std::max(removal, 0);
  if (squareDeviation > 0) squareMaxDev_ = squareDeviation;
  if (minLength >= 0) minLength_ = minLength;
}
void VekMathInterpol::SetIncreaseQualityControl(double squareTol, double squareLimit, double, int n) {
  if (squareTol > 0) squareTol_ = squareTol;
  if (squareLimit > 0) squareMaxDev_ = squareLimit;
  controlPoints_ = std::clamp(n, 0, 20);
}
void VekMathInterpol::SetSpecificScale(const double*) {}
void VekMathInterpol::SetOKScaleReviewed() {}

// --- Results

double VekMathInterpol::GetMaxError() const { return maxError_; }
int VekMathInterpol::GetNbOfC1Discontinuities() const { return static_cast<int>(breaks_.size()); }
const int* VekMathInterpol::GetC1Discontinuities() const { return breaks_.empty() ? nullptr : breaks_.data(); }
int VekMathInterpol::GetDiagnostic() const { return diagnostic_; }

// Each break is the index of the first node of the next piece, so n breaks make n + 1 pieces: with
// a break at 4 among 9 nodes, piece 0 has nodes 0 to 3 and piece 1 has 4 to 8. The nodes are
// appended to what the sets hold already, and a k out of range adds nothing.
void VekMathInterpol::GetPiece(int k, const VekMathSetOfPointsND& p, const VekMathSetOfPointsND& x,
                               const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2, VekMathSetOfPointsND& pk,
                               VekMathSetOfPointsND& xk, VekMathSetOfPointsND& d1k, VekMathSetOfPointsND& d2k) const {
  const int n = GetNbOfC1Discontinuities();
  if (k < 0 || k > n) return;
  const int first = k == 0 ? 0 : breaks_[static_cast<size_t>(k - 1)];
  const int end = k == n ? p.GetNumberOfPoints() : std::min(breaks_[static_cast<size_t>(k)], p.GetNumberOfPoints());
  for (int i = first; i < end; ++i) {
    pk.AddPoint(p[i]);
    xk.AddPoint(x[i]);
    d1k.AddPoint(d1[i]);
    d2k.AddPoint(d2[i]);
  }
}

// --- The quintic

void VekMathInterpol::ComputeQuintic(const double* X0, const double* dX0, const double* d2X0, const double* X1,
                                     const double* dX1, const double* d2X1, double length) {
  // The coefficients are for a parameter from 0 to this length, not for a ratio; the nearest-point
  // searches take their range and step limits from it.
  arcLength_ = length;
  for (int k = 0; k < dimension_; ++k)
    VekMathHermiteQuintic(X0[k], dX0[k], d2X0[k], X1[k], dX1[k], d2X1[k], length,
                          &quintic_[static_cast<size_t>(6 * k)]);
}

// Coefficients stand in rising powers, six to a component. Null outputs are skipped, and s isn't
// limited to the arc: beyond its ends the polynomial is simply continued.
void VekMathInterpol::EvalQuintic(double s, double* X, double* dX, double* d2X) const {
  for (int k = 0; k < dimension_; ++k) {
    const double* c = &quintic_[static_cast<size_t>(6 * k)];
    if (X) X[k] = VekMathEvalQuintic(c, s);
    if (dX) dX[k] = c[1] + s * (2 * c[2] + s * (3 * c[3] + s * (4 * c[4] + s * 5 * c[5])));
    if (d2X) d2X[k] = 2 * c[2] + s * (6 * c[3] + s * (12 * c[4] + s * 20 * c[5]));
  }
}

// Newton's method on half the squared distance, whose derivative is slope. Returns 1 and writes s
// when it settles on a place within the arc; otherwise it returns 0 and s keeps its value.
int VekMathInterpol::ClosestPointOnQuintic(const double* x, double& s) const {
  std::vector<double> values(static_cast<size_t>(3 * dimension_));
  double *q = values.data(), *dq = q + dimension_, *d2q = dq + dimension_;
  double at = s, rounding = 0;  // of the coordinates: far from the origin no step gets below it
  // At a coordinate of 1e6 this is about 9e-10. Without it the stopping test could ask for steps
  // smaller than the rounding of the differences, and the search would run out of rounds.
  for (int k = 0; k < dimension_; ++k) rounding = std::max(rounding, 4 * DBL_EPSILON * std::fabs(x[k]));
  for (int i = 0; i < 20; ++i) {
    EvalQuintic(at, q, dq, d2q);
    double slope = 0, bend = 0, speed = 0;
    for (int k = 0; k < dimension_; ++k) {
      slope += (q[k] - x[k]) * dq[k];
      bend += (q[k] - x[k]) * d2q[k];
      speed += dq[k] * dq[k];
    }
    // The true second derivative may be tiny or negative where the curve bends around the point.
    // With a speed of 1 and a bend of -0.95 the sum 0.05 is below 0.1, so the speed alone is used,
    // which keeps the step pointing downhill.
    bend = speed + bend > 0.1 * speed ? speed + bend : speed;
    if (!(bend > 0)) return 0;
    const double step = slope / bend;
    at -= step;
    // The search may pass the ends for a while, but not leave twice the length. Written so that
    // NaN gives up too.
    if (!(std::fabs(at) <= 2 * std::fabs(arcLength_))) return 0;
    if (std::fabs(step) <= 1e-12 * std::fabs(arcLength_) + rounding * std::sqrt(speed) / bend) {
      if (at < 0 || at > arcLength_) return 0;
      s = at;
      return 1;
    }
  }
  return 0;
}

// Returns the squared distance and moves s to the nearest place met. With xyz, two components from
// `first` on are the arguments of three coordinate functions; without it, three components are the
// coordinates themselves. Unlike the search above it stays on the arc by clamping, so an end can
// be the answer.
double VekMathInterpol::ClosestPointOnQuintic(const double* P, int first, const VekMathFunctionXY* const* xyz,
                                              double& s) const {
  // Point of the arc's curve in space, with two derivatives.
  const auto evaluate = [&](double at, double* Q, double* dQ, double* d2Q) {
    const int count = xyz ? 2 : 3;
    double c[3][3];
    for (int k = 0; k < count; ++k) {
      const double* a = &quintic_[static_cast<size_t>(6 * (first + k))];
      c[k][0] = a[0] + at * (a[1] + at * (a[2] + at * (a[3] + at * (a[4] + at * a[5]))));
      c[k][1] = a[1] + at * (2 * a[2] + at * (3 * a[3] + at * (4 * a[4] + at * 5 * a[5])));
      c[k][2] = 2 * a[2] + at * (6 * a[3] + at * (12 * a[4] + at * 20 * a[5]));
    }
    for (int i = 0; i < 3; ++i) {
      if (!xyz) {
        Q[i] = c[i][0], dQ[i] = c[i][1], d2Q[i] = c[i][2];
        continue;
      }
      double f = 0, fu = 0, fv = 0, fuu = 0, fuv = 0, fvv = 0;
      xyz[i]->Eval(c[0][0], c[1][0], VekEvalUpToSecond, &f, &fu, &fv, &fuu, &fuv, &fvv);
      Q[i] = f;
      dQ[i] = fu * c[0][1] + fv * c[1][1];
      // Second derivative by the chain rule. For f = u * v with u = v = s, the mixed term alone
      // remains and gives 2, as s * s should.
      d2Q[i] =
          fu * c[0][2] + fv * c[1][2] + fuu * c[0][1] * c[0][1] + 2 * fuv * c[0][1] * c[1][1] + fvv * c[1][1] * c[1][1];
    }
  };
  double best = DBL_MAX, at = std::clamp(s, 0.0, arcLength_);
  for (int round = 0; round < 10; ++round) {
    double Q[3], dQ[3], d2Q[3], square = 0, slope = 0, bend = 0, speed = 0;
    evaluate(at, Q, dQ, d2Q);
    for (int i = 0; i < 3; ++i) {
      square += (Q[i] - P[i]) * (Q[i] - P[i]);
      slope += (Q[i] - P[i]) * dQ[i];
      bend += (Q[i] - P[i]) * d2Q[i];
      speed += dQ[i] * dQ[i];
    }
    // A step may lead away from the point, so the best place is kept rather than the last. If no
    // distance is a number, s stays and DBL_MAX is returned.
    if (square < best) {
      best = square;
      s = at;
    }
    bend = speed + bend > 0.1 * speed ? speed + bend : speed;
    if (!(bend > 0)) break;
    // At an end from which the slope leads outwards, the clamp gives the same place again, and the
    // next test stops the search.
    const double next = std::clamp(at - slope / bend, 0.0, arcLength_);
    if (std::fabs(next - at) <= 1e-9 * arcLength_) break;
    at = next;
  }
  return best;
}

// Measures the arc that the last ComputeQuintic left. The Quality of this class ignores the start
// and end passed here.
double VekMathInterpol::GetSquareDistanceAtRatio(double ratio) {
  unsigned char inDomain = 0;
  return Quality(ratio, -1, -1, arcLength_, inDomain);
}

// All results are squares: eA is the largest error by Quality, eB by GetSquareSpaceError, and the
// larger one is returned. work receives one entry for each arc of positive length, so behind a
// break its indices lag behind those of the arcs. Overwrites the current quintic.
double VekMathInterpol::ComputeMaxError(const VekMathSetOfPointsND& p, const VekMathSetOfPointsND& x,
                                        const VekMathSetOfPointsND& d1, const VekMathSetOfPointsND& d2,
                                        VekMathSetOfPointsND& work, double& eA, double& eB) {
  eA = eB = 0;
  work.Reset();
  for (int i = 0; i + 1 < p.GetNumberOfPoints(); ++i) {
    const double length = p[i + 1][0] - p[i][0];
    if (!(length > 0)) continue;  // a break stands twice
    ComputeQuintic(x[i], d1[i], d2[i], x[i + 1], d1[i + 1], d2[i + 1], length);
    double own = 0;
    for (int k = 1; k < kChecks; ++k) {
      unsigned char inDomain = 0;
      own = std::max(own, Quality(static_cast<double>(k) / kChecks, -1, -1, length, inDomain));
      // Evaluated anew because Quality uses point_ for its own purposes.
      EvalQuintic(length * k / kChecks, point_.data());
      eB = std::max(eB, GetSquareSpaceError(point_.data()));
    }
    work.AddPoint(&own);
    eA = std::max(eA, own);
  }
  return std::max(eA, eB);
}

// --- Hooks, by default

void VekMathInterpol::ComputeDataAtPoint(double*, double*, double*) {}

// Clears `valid` on a value that isn't finite but doesn't set it otherwise, so the caller has to
// start it at 1.
void VekMathInterpol::CheckValidityOfPoint(const VekMathSetOfPointsND&, double* X, double* dX, double* d2X, double,
                                           unsigned char& valid) {
  for (const double* data : {X, dX, d2X})
    for (int k = 0; k < dimension_; ++k)
      if (!std::isfinite(data[k])) valid = 0;
}

void VekMathInterpol::CheckValidityOfLastPoint(const double*, const double*, double* X, double* dX, double* d2X,
                                               double step, unsigned char& valid) {
  // The qualified call goes to this class's check even where a derived class overrides it; the
  // empty set serves, as that check doesn't read it.
  VekMathInterpol::CheckValidityOfPoint(VekMathSetOfPointsND(dimension_), X, dX, d2X, step, valid);
}

// By default each point counts as lying on the target, with error 0.
double VekMathInterpol::Quality(const double*) { return 0; }
double VekMathInterpol::GetSquareSpaceError(const double* X) { return Quality(X); }

double VekMathInterpol::Quality(double ratio, double, double, double length, unsigned char& inDomain) {
  EvalQuintic(ratio * length, point_.data(), derivs_.data());
  // The chosen derivatives follow the values without gaps: with dimension 3 and the range 1 to 3,
  // derivatives 1 and 2 go to places 3 and 4.
  for (int k = qualityFirst_; k < qualityLast_; ++k)
    point_[static_cast<size_t>(dimension_ + k - qualityFirst_)] = derivs_[static_cast<size_t>(k)];
  inDomain = 1;
  return Quality(point_.data());
}

double VekMathInterpol::QualityOpt(double start, double end, double length, unsigned char& inDomain) {
  return Quality(0.5, start, end, length, inDomain);
}

void VekMathInterpol::PrepareQualityOpt(const double*, const double*, const double*, const double*, const double*,
                                        const double*, double, unsigned char) {}

double VekMathInterpol::Interpol(double start, double end, const double* X0, const double* dX0, const double* d2X0,
                                 const double* X1, const double* dX1, const double* d2X1, double length, int n,
                                 int scanAll, double& out) {
  // Has to come before any measuring, since Quality reads this quintic; PrepareQualityOpt likewise
  // precedes QualityOpt.
  ComputeQuintic(X0, dX0, d2X0, X1, dX1, d2X1, length);
  PrepareQualityOpt(X0, dX0, d2X0, X1, dX1, d2X1, length, 1);
  out = 0;
  measured_.clear();
  double largest = 0;
  // The middle first: it is the worst place of a smooth arc.
  for (int i = 0; i + 1 < n; ++i) {
    // Visits the n - 1 inner places. For n = 8 the order is 4, 1, 2, 3, 5, 6, 7; an odd n has no
    // middle, so 5 gives 1, 2, 3, 4 and `out` stays 0.
    const int at = n % 2 != 0 ? i + 1 : i == 0 ? n / 2 : i < n / 2 ? i : i + 1;
    unsigned char inDomain = 1;
    const double ratio = static_cast<double>(at) / n;
    const double error =
        2 * at == n ? QualityOpt(start, end, length, inDomain) : Quality(ratio, start, end, length, inDomain);
    measured_.push_back({ratio, error});
    if (2 * at == n) out = error;
    if (!(error <= largest)) largest = error;
    // The negated comparisons make NaN count as too large. Unless scanAll is set, the first excess
    // ends the scan, so measured_ may hold fewer than n - 1 places and the result is then just a
    // lower bound of the error.
    if (!(largest <= squareTol_) && !scanAll) break;
  }
  return largest;
}

double VekMathInterpol::InitializeDeltaParam(const double* X0, const double*, const double*, const double* X1,
                                             const double*, const double*) {
  return GetWay(X0, X1);
}

// Weighted by squares_ and limited to the leading lengthComponents_; components behind them have
// no share in lengths and angles.
double VekMathInterpol::Dot(const double* a, const double* b) const {
  double sum = 0;
  for (int k = 0; k < lengthComponents_; ++k) sum += squares_[static_cast<size_t>(k)] * a[k] * b[k];
  return sum;
}

double VekMathInterpol::GetWay(const double* from, const double* to) const {
  double square = 0;
  for (int k = 0; k < lengthComponents_; ++k)
    square += squares_[static_cast<size_t>(k)] * (to[k] - from[k]) * (to[k] - from[k]);
  return std::sqrt(square);
}

// The chord's length would make every derivative inconsistent by a twenty-fourth of the squared turn.
void VekMathInterpol::FitLength(const double* X0, const double* dX0, const double* d2X0, const double* X1,
                                const double* dX1, const double* d2X1, double& length) const {
  // The speed is chord / length + slope + length * bend, with vectors that don't depend on the length.
  double products[5][5];
  // Collects, at each integration place, the squared speed as a polynomial in the length, so that
  // the rounds below needn't go through the components again. The factors are derivatives of the
  // quintic's end weights over [0, 1]: at s = 0.5, peak is 1.875 and slopes[0] is -0.4375.
  for (int i = 0; i < 5; ++i) {
    const double s = kGauss[i][0], r = 1 - s, peak = 30 * s * s * r * r;
    const double slopes[2] = {r * r * (1 + 2 * s - 15 * s * s), s * s * (1 + 2 * r - 15 * r * r)};
    const double bends[2] = {0.5 * s * r * r * (2 - 5 * s), -0.5 * r * s * s * (2 - 5 * r)};
    double* const sums = products[i];
    std::fill_n(sums, 5, 0.0);
    for (int k = 0; k < lengthComponents_; ++k) {
      const double chord = peak * (X1[k] - X0[k]), slope = slopes[0] * dX0[k] + slopes[1] * dX1[k],
                   bend = bends[0] * d2X0[k] + bends[1] * d2X1[k];
      const double square = squares_[static_cast<size_t>(k)];
      sums[0] += square * chord * chord, sums[1] += square * 2 * chord * slope;
      sums[2] += square * (slope * slope + 2 * chord * bend);
      sums[3] += square * 2 * slope * bend, sums[4] += square * bend * bend;
    }
  }
  double before = 0;
  for (int round = 0; round < 6; ++round) {
    double arc = 0;
    for (int i = 0; i < 5; ++i) {
      const double* const sums = products[i];
      const double square = (sums[0] / length + sums[1]) / length + sums[2] + length * (sums[3] + length * sums[4]);
      arc += kGauss[i][1] * std::sqrt(std::max(square, 0.0));
    }
    // arc is the mean speed, so arc * length is the true length of the present quintic: 1.1 at
    // length 2 leads to 2.2. The fit settles when the mean speed is 1. A round changes the length
    // by no more than a factor of 2 here, which keeps it positive.
    const double next = std::clamp(arc * length, 0.5 * length, 2 * length), change = next - length;
    const bool settled = std::fabs(change) <= 1e-13 * length;
    length = next;
    if (settled) break;
    // Each change is about the same part of the one before: the rest of them at once.
    if (std::fabs(change) < 0.5 * std::fabs(before)) length += change * change / (before - change);
    // The plain change, without the part added above. For 0.1 after 0.4 that part is 0.01 / 0.3 =
    // 0.033, the sum of all later changes at a ratio of a quarter. In the first round `before` is
    // 0 and nothing is added.
    before = change;
  }
}

// Ends that bend tightly may swing any arc out by more than its length, and each round of the fit doubles it. Where
// such an arc stays above the tolerance, as it can't be parted, it takes the length of its chord.
double VekMathInterpol::LimitLength(const double* X0, const double* X1, double length, double squareError) const {
  // An arc within the tolerance keeps its length, however long. Otherwise, with a chord of 1, a
  // length of 5 becomes 1 and a length of 3 stays. A closed arc has no chord to fall back on and
  // keeps its length.
  if (squareError <= squareTol_) return length;
  constexpr double kLongest = 4;  // of the chord, for three quarters of a circle
  const double chord = GetWay(X0, X1);
  return length > kLongest * chord && chord > 0 ? chord : length;
}

double VekMathInterpol::BestInterpol(double start, double end, const double* X0, const double* dX0, const double* d2X0,
                                     const double* X1, const double* dX1, const double* d2X1, double& length, int n,
                                     int scanAll, int& diagnostic) {
  diagnostic = 0;
  length = InitializeDeltaParam(X0, dX0, d2X0, X1, dX1, d2X1);
  // Coinciding ends, NaN and infinity end here with diagnostic 1. The quintic isn't set then, so
  // quintic_ and arcLength_ still describe an earlier arc.
  if (!(length > 0) || !(length <= DBL_MAX)) {
    diagnostic = 1;
    length = 0;
    return DBL_MAX;
  }
  FitLength(X0, dX0, d2X0, X1, dX1, d2X1, length);
  double middle = 0;
  return Interpol(start, end, X0, dX0, d2X0, X1, dX1, d2X1, length, n, scanAll, middle);
}

int VekMathInterpol::CheckComponent(const double*, const double*, const double*, const double*, const double*,
                                    const double*, double) {
  return 0;
}
void VekMathInterpol::UpdateSamplingForQualityCheck(int, const double*, const double*, const double*, const double*,
                                                    const double*, const double*, double, VekMathSetOfPointsND&) {}

// Takes the leading components as coordinates, with 0 for those that the dimension lacks.
void VekMathInterpol::Get3DPosition(const double* X, VekMathPoint& P) {
  P.SetCoord(X[0], dimension_ > 1 ? X[1] : 0, dimension_ > 2 ? X[2] : 0);
}
// Both places are the same by default, so GetSquare3DDistance2 then agrees with
// GetSquare3DDistance1.
void VekMathInterpol::Get3DPosition(const double* X, VekMathPoint& P, VekMathPoint& Q) {
  Get3DPosition(X, P);
  Q = P;
}

double VekMathInterpol::GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2,
                                            unsigned char keep1, unsigned char keep2) {
  return GetSquare3DDistance1(x1, x2, cache1, cache2, keep1, keep2);
}

double VekMathInterpol::GetSquare3DDistance(const VekMathSetOfPointsND& points, int i, int j) {
  double *a = nullptr, *b = nullptr;
  // With null caches and nothing to keep, no memory is allocated that would have to be released.
  return GetSquare3DDistance(points[i], points[j], a, b, 0, 0);
}

// The largest squared distance of the points that `find` gives for two places. Those of a place may be known, or be
// kept.
template <int kCoordinates, class Find>
static double GetSquareOfCached(const double* const (&&x)[2], double** const (&&caches)[2],
                                const unsigned char (&&keep)[2], const Find& find) {
  double at[2][kCoordinates];
  for (int i = 0; i < 2; ++i) {
    // A cache that isn't null is trusted to hold this place's kCoordinates numbers; one filled for
    // three must not be passed where six are read.
    if (*caches[i]) {
      std::copy_n(*caches[i], kCoordinates, at[i]);
      continue;
    }
    find(x[i], at[i]);
    // Reached just for a null cache, so no earlier array is lost. The new one belongs to the
    // caller, who releases it with delete[].
    if (keep[i]) std::copy_n(at[i], kCoordinates, *caches[i] = new double[kCoordinates]);
  }
  double squares[2] = {0, 0};
  // k / 3 sends coordinates 0 to 2 to the first point and 3 to 5 to the second. With three
  // coordinates the second square stays 0 and doesn't affect the maximum.
  for (int k = 0; k < kCoordinates; ++k) squares[k / 3] += (at[0][k] - at[1][k]) * (at[0][k] - at[1][k]);
  return std::max(squares[0], squares[1]);
}

double VekMathInterpol::GetSquare3DDistance1(const double* x1, const double* x2, double*& cache1, double*& cache2,
                                             unsigned char keep1, unsigned char keep2) {
  return GetSquareOfCached<3>({x1, x2}, {&cache1, &cache2}, {keep1, keep2}, [this](const double* x, double* at) {
    VekMathPoint P;
    Get3DPosition(x, P);
    P.GetCoord(at[0], at[1], at[2]);
  });
}

double VekMathInterpol::GetSquare3DDistance2(const double* x1, const double* x2, double*& cache1, double*& cache2,
                                             unsigned char keep1, unsigned char keep2) {
  return GetSquareOfCached<6>({x1, x2}, {&cache1, &cache2}, {keep1, keep2}, [this](const double* x, double* at) {
    VekMathPoint P, Q;
    Get3DPosition(x, P, Q);
    P.GetCoord(at[0], at[1], at[2]);
    Q.GetCoord(at[3], at[4], at[5]);
  });
}

// Moves each point by h along its derivative to both sides. The differences aren't divided by 2 *
// h, since that factor cancels in the cosine.
double VekMathInterpol::Compute3DCosAngle(const double* x1, const double* x2, const double* d1, const double* d2) {
  // Tangents in space as differences of the position.
  double t[2][3];
  const double *const x[2] = {x1, x2}, *const d[2] = {d1, d2};
  std::vector<double> at(static_cast<size_t>(dimension_));
  const double h = 1e-6 * tolerance_->Scale();
  for (int i = 0; i < 2; ++i) {
    VekMathPoint plus, minus;
    for (const int side : {1, -1}) {
      for (int k = 0; k < dimension_; ++k) at[static_cast<size_t>(k)] = x[i][k] + side * h * d[i][k];
      Get3DPosition(at.data(), side > 0 ? plus : minus);
    }
    double p[3], m[3];
    plus.GetCoord(p[0], p[1], p[2]);
    minus.GetCoord(m[0], m[1], m[2]);
    for (int k = 0; k < 3; ++k) t[i][k] = p[k] - m[k];
  }
  const double size = std::sqrt(VekMathDot(3, t[0], t[0]) * VekMathDot(3, t[1], t[1]));
  // Where a position doesn't move at all there is no direction, and 1 reports no turn. The clamp
  // removes rounding beyond 1, which would make an arc cosine fail.
  return size > 0 ? std::clamp(VekMathDot(3, t[0], t[1]) / size, -1.0, 1.0) : 1;
}

double VekMathInterpol::GetSquareTransverseLength(const double*) { return 0; }
bool VekMathInterpol::IsAcceptable(const double*) { return true; }
bool VekMathInterpol::WithinDomain(const double*, const double*, double) { return true; }
void VekMathInterpol::HandleMinLength() {}
int VekMathInterpol::IsSingularExtremity(const double*, const double*, const double* d2X) {
  return Dot(d2X, d2X) > extremityBound_;
}
int VekMathInterpol::CheckVectorFieldOrientation(const double*, const double*) { return 0; }

void VekMathInterpol::SetSecondDerivToNullIfTooBig(double* d2X) {
  const double square = Dot(d2X, d2X);
  // NaN fails this comparison, so it goes on to be counted and set to zero below.
  if (square <= maxSquareSecondDeriv_) return;
  ++discardedSecondDerivs_;
  if (nullSecondDerivIfTooBig_ || !std::isfinite(square)) {
    std::fill_n(d2X, dimension_, 0.0);
  } else {
    // Shortens the vector to the bound and keeps its direction: a square of 4e12 against 1e12
    // gives 0.5. The length is judged by the leading components, but all components are scaled.
    const double factor = std::sqrt(maxSquareSecondDeriv_ / square);
    for (int k = 0; k < dimension_; ++k) d2X[k] *= factor;
  }
}

void VekMathInterpol::CleanOutputData(VekMathSetOfPointsND& p, VekMathSetOfPointsND& x, VekMathSetOfPointsND& d1,
                                      VekMathSetOfPointsND& d2, VekMathSetOfPointsND* also, VekMathSetOfLongs* exact) {
  const double least = std::max(tolerance_->Epsg(), 1e-2 * minLength_);
  // From the back, so that removals don't move nodes still to be visited, and without the two
  // ends. Gaps are measured to the neighbours that remain: with a least gap of 0.01, parameters 0,
  // 0.5, 0.505, 1 lose 0.505, after which 0.5 has room and stays.
  for (int i = p.GetNumberOfPoints() - 2; i > 0; --i) {
    const double before = p[i][0] - p[i - 1][0], after = p[i + 1][0] - p[i][0];
    // The two nodes of a break share one parameter. Removing either would join the pieces, so a
    // gap of exactly 0 protects them.
    const bool isBreak = before == 0 || after == 0;
    if (isBreak || std::min(before, after) > least || (exact && exact->Find(i) >= 0)) continue;
    for (VekMathSetOfPointsND* set : {&p, &x, &d1, &d2, also})
      if (set) set->RemovePoint(i);
    // Indices behind the removed node move down: without node 3, a break at 5 stands at 4. The
    // indices in `exact` follow likewise.
    for (int& index : breaks_) index -= index > i;
    for (int k = 0; exact && k < exact->GetNumberOfElements(); ++k)
      if (exact->GetElement(k) > i) exact->SetElement(k, exact->GetElement(k) - 1);
  }
}

// --- Editing

void VekMathInterpol::ComputeData(double, double* X, double* dX, double* d2X, int) { ComputeDataAtPoint(X, dX, d2X); }

// Puts the node behind `index`, at the same place in each of the four sets. Adjusting breaks_ is
// left to the callers.
void VekMathInterpol::InsertNode(int index, double offset, const Node& node, VekMathSetOfPointsND& p,
                                 VekMathSetOfPointsND& x, VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2) const {
  const double at = p[index][0] + offset;
  p.InsertPoint(&at, index + 1);
  x.InsertPoint(node.X(), index + 1);
  d1.InsertPoint(First(node), index + 1);
  d2.InsertPoint(Second(node), index + 1);
}

int VekMathInterpol::AddPointAtParam(int& interval, double offset, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                                     VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int) {
  const int i = interval;
  if (i < 0 || i + 1 >= p.GetNumberOfPoints()) return 0;
  const double length = p[i + 1][0] - p[i][0];
  // Offsets this close to an end are refused, as they would leave an arc of almost no length. The
  // second term covers the rounding of large parameters. The zero-length interval of a break is
  // refused by the same test.
  const double least = 1e-3 * tolerance_->Epsg() + 1e-12 * std::fabs(p[i + 1][0]);
  if (!(offset > least && offset < length - least)) return 0;
  // The new node takes value and derivatives from the quintic itself, and six end data determine a
  // quintic, so the two new arcs retrace the old one but for rounding.
  ComputeQuintic(x[i], d1[i], d2[i], x[i + 1], d1[i + 1], d2[i + 1], length);
  Node node = MakeNode(0);
  EvalQuintic(offset, node.X(), First(node), Second(node));
  InsertNode(i, offset, node, p, x, d1, d2);
  for (int& index : breaks_) index += index > i;
  interval = i + 1;
  return 1;
}

// Status 0 means a node was inserted and i is its index; 1 that the point already is an end of the
// arc, with i set to that end; 2 that nothing suitable was found. The return value is 1 just for
// an insertion.
int VekMathInterpol::AddPointOnArc(int& i, const double* point, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                                   VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int& status,
                                   const double* fixedParam) {
  status = 2;
  if (!point || i < 0 || i + 1 >= p.GetNumberOfPoints()) return 0;
  const double length = p[i + 1][0] - p[i][0];
  for (int end = 0; end < 2; ++end) {
    double square = 0;
    for (int k = 0; k < lengthComponents_; ++k) square += std::pow(x[i + end][k] - point[k], 2);
    if (square > tolerance_->SquareEpsg()) continue;
    i += end;
    status = 1;
    return 0;
  }
  ComputeQuintic(x[i], d1[i], d2[i], x[i + 1], d1[i + 1], d2[i + 1], length);
  // fixedParam counts along the whole chain, s from the start of this arc.
  double s = fixedParam ? *fixedParam - p[i][0] : 0;
  if (!fixedParam) {
    // By the leading components: the others may be unknown to the caller.
    double least = DBL_MAX;
    std::vector<double> q(static_cast<size_t>(dimension_)), dq(q), d2q(q);
    // Nine places give the start, since Newton's method from an arbitrary one could settle on a
    // farther branch of a curved arc.
    for (int k = 0; k <= 8; ++k) {
      EvalQuintic(length * k / 8, q.data());
      double square = 0;
      for (int j = 0; j < lengthComponents_; ++j) square += std::pow(q[static_cast<size_t>(j)] - point[j], 2);
      if (square < least) least = square, s = length * k / 8;
    }
    for (int round = 0; round < 10; ++round) {
      EvalQuintic(s, q.data(), dq.data(), d2q.data());
      double slope = 0, bend = 0;
      for (int j = 0; j < lengthComponents_; ++j) {
        const double off = q[static_cast<size_t>(j)] - point[j], speed = dq[static_cast<size_t>(j)];
        slope += off * speed;
        bend += speed * speed + off * d2q[static_cast<size_t>(j)];
      }
      if (!(bend > 0)) break;
      s = std::clamp(s - slope / bend, 0.0, length);
    }
  }
  // Also turns away a fixedParam outside the arc; status remains 2.
  if (!(s > 1e-9 * length && s < length * (1 - 1e-9))) return 0;
  Node node = MakeNode(0);
  EvalQuintic(s, node.X(), First(node), Second(node));
  // The caller's point replaces the quintic's leading components exactly, while the others and the
  // derivatives come from the quintic. This precedes Complete, which thus works on the final
  // place.
  std::copy_n(point, lengthComponents_, node.X());
  Complete(node);
  InsertNode(i, s, node, p, x, d1, d2);
  for (int& index : breaks_) index += index > i;
  ++i;
  status = 0;
  return 1;
}
