/*
 * Turns ordered samples of a curve into nodes carrying a point, a unit tangent and a curvature
 * vector, and hands those to BuildArcs of the base class. Run checks its input, publishes w and
 * the samples through w_ and samples_, and withdraws both at the end, so evaluation between
 * samples works only during a run. EvalPoint and DataAtSample are virtual: a subclass may supply
 * the real curve, while the versions here derive one from neighbouring samples. A hook stops the
 * work by setting twist_, which is looked at after each sample and when new nodes are computed.
 * Scratch vectors come from a small pool owned by the object.
 */
#include "VekMathCheapInterpol.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathHermite.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekTolerance.h"

VekMathCheapInterpol::VekMathCheapInterpol(VekSoftwareConfiguration* configuration, int dimension, double squareTol,
                                           const VekTolerance& tolerance)
    : VekMathInterpol(configuration, dimension, squareTol > 0 ? squareTol : 1e-4 * tolerance.SquareResolution(),
                      tolerance.SquareResolution(), tolerance),
      step_(0.01 * tolerance.Scale()) {}

VekMathCheapInterpol::~VekMathCheapInterpol() = default;

int VekMathCheapInterpol::Run(const VekMathSetOfPointsND& w, const VekMathSetOfPointsND& samples,
                              VekMathSetOfPointsND& params, VekMathSetOfPointsND& points, VekMathSetOfPointsND& d1,
                              VekMathSetOfPointsND& d2, VekMathSetOfPointsND& wOut) {
  for (VekMathSetOfPointsND* set : {&params, &points, &d1, &d2, &wOut}) set->Reset();
  twist_ = 0;
  const int count = w.GetNumberOfPoints();
  if (count < 2 || samples.GetNumberOfPoints() != count || w.GetDimension() != 1 ||
      samples.GetDimension() != dimension_ || params.GetDimension() != 1 || points.GetDimension() != dimension_ ||
      d1.GetDimension() != dimension_ || d2.GetDimension() != dimension_ || wOut.GetDimension() != 1)
    return diagnostic_ = 1;
  // Abscissas must increase strictly, because EvalPoint divides by the difference of two
  // neighbours. Written as a negated comparison, the test also refuses equal values.
  for (int i = 0; i < count; ++i)
    if (!std::isfinite(w[i][0]) || (i > 0 && !(w[i][0] > w[i - 1][0]))) return diagnostic_ = 1;
  w_ = &w;
  samples_ = &samples;
  std::vector<Node> nodes;
  for (int i = 0; i < count && !twist_; ++i) {
    Node node = MakeNode(w[i][0]);
    node.track = i;
    node.exact = std::find(exactPoints_.begin(), exactPoints_.end(), i) != exactPoints_.end();
    DataAtSample(i, node.X(), First(node), Second(node));
    node.complete = true;
    nodes.push_back(std::move(node));
  }
  // A twist skips BuildArcs, so the output sets stay empty as Reset left them and diagnostic_
  // becomes 6.
  const int answer = twist_ ? diagnostic_ = 6 : BuildArcs(nodes, params, points, d1, d2, &wOut);
  w_ = samples_ = nullptr;
  return answer != 0;
}

// The polynomial through up to five neighbouring samples, by their distances from each other.
void VekMathCheapInterpol::DataAtSample(int i, double* X, double* dX, double* d2X) {
  // The window has up to five samples, centred on i where possible and shifted inwards at the
  // ends. With 10 samples, i = 0 uses 0 to 4 and i = 9 uses 5 to 9.
  const int count = samples_->GetNumberOfPoints(), used = std::min(count, 5);
  const int first = std::clamp(i - used / 2, 0, count - used);
  samples_->GetPoint(i, X);
  double place[5];
  for (int a = 0; a < used; ++a) {
    double square = 0;
    if (a > 0)
      for (int k = 0; k < dimension_; ++k)
        square += std::pow((*samples_)[first + a][k] - (*samples_)[first + a - 1][k], 2);
    place[a] = a > 0 ? place[a - 1] + std::sqrt(square) : 0;
  }
  const double at = place[i - first];
  std::fill_n(dX, dimension_, 0.0);
  std::fill_n(d2X, dimension_, 0.0);
  // Lagrange's formula, differentiated at the sample's own place. With three samples at 0, 1 and 2
  // and i in the middle, the slope weights are -0.5, 0, 0.5 and the bend weights 1, -2, 1, the
  // usual central differences.
  for (int a = 0; a < used; ++a) {
    // First and second derivative of the a-th base polynomial.
    double denominator = 1, slope = 0, bend = 0;
    for (int b = 0; b < used; ++b) {
      if (b == a) continue;
      denominator *= place[a] - place[b];
      double product = 1;
      for (int c = 0; c < used; ++c)
        if (c != a && c != b) product *= at - place[c];
      slope += product;
      for (int c = 0; c < used; ++c) {
        if (c == a || c == b) continue;
        double rest = 1;
        for (int d = 0; d < used; ++d)
          if (d != a && d != b && d != c) rest *= at - place[d];
        bend += rest;
      }
    }
    if (denominator == 0) continue;  // the same sample twice
    for (int k = 0; k < dimension_; ++k) {
      dX[k] += slope / denominator * (*samples_)[first + a][k];
      d2X[k] += bend / denominator * (*samples_)[first + a][k];
    }
  }
  // Changes derivatives by summed chord length into derivatives by arc length: the part of d2X
  // along dX is removed and the rest divided by the squared speed. For dX = (2, 0) and d2X = (3,
  // 4), along is 1.5, which gives the curvature (0, 1) and the tangent (1, 0). The curvature has
  // to come first, as it needs dX before scaling.
  const double square = VekMathDot(dimension_, dX, dX);
  if (!(square > 0)) return;
  const double along = VekMathDot(dimension_, d2X, dX) / square;
  for (int k = 0; k < dimension_; ++k) {
    d2X[k] = (d2X[k] - along * dX[k]) / square;
    dX[k] /= std::sqrt(square);
  }
}

int VekMathCheapInterpol::EvalPoint(double w, double* X) {
  if (!w_) return 1;
  const int count = w_->GetNumberOfPoints();
  // Finds the arc that holds w. A value outside the samples falls to the first or last arc, which
  // is then extrapolated.
  int i = 0;
  while (i + 2 < count && (*w_)[i + 1][0] < w) ++i;
  const double w0 = (*w_)[i][0], w1 = (*w_)[i + 1][0];
  double *a = BufferAlloc(), *da = BufferAlloc(), *d2a = BufferAlloc();
  double *b = BufferAlloc(), *db = BufferAlloc(), *d2b = BufferAlloc();
  // The qualified call bypasses overrides, so this default curve rests on the samples alone
  // whatever a subclass does in DataAtSample.
  VekMathCheapInterpol::DataAtSample(i, a, da, d2a);
  VekMathCheapInterpol::DataAtSample(i + 1, b, db, d2b);
  double chord = 0;
  for (int k = 0; k < dimension_; ++k) chord += (b[k] - a[k]) * (b[k] - a[k]);
  // Estimates arc length from the chord and the turn of the tangents. For a turn of 0.5 the factor
  // is 1.0102, against 1.0105 for a true circular arc.
  chord = std::sqrt(chord) * (1 + (1 - std::clamp(VekMathDot(dimension_, da, db), -1.0, 1.0)) / 12);
  const double s = (w - w0) / (w1 - w0) * chord;
  for (int k = 0; k < dimension_; ++k) {
    double c[6];
    VekMathHermiteQuintic(a[k], da[k], d2a[k], b[k], db[k], d2b[k], chord, c);
    X[k] = c[0] + s * (c[1] + s * (c[2] + s * (c[3] + s * (c[4] + s * c[5]))));
  }
  for (double* buffer : {a, da, d2a, b, db, d2b}) BufferRelease(buffer);
  return 0;
}

// Differences of the evaluated points, which may come from a subclass that offers nothing else.
int VekMathCheapInterpol::ComputeDataAt(double start, const Node&, const Node&, Node& node) {
  node = MakeNode(start);
  if (twist_) return -6;
  const int count = w_->GetNumberOfPoints();
  const double low = (*w_)[0][0], high = (*w_)[count - 1][0];
  // Both evaluations must stay within the samples, so the step shrinks near the ends: 0.004 above
  // the first abscissa it is at most 0.002. At an end itself it is 0 and the node is refused.
  const double h = std::min({step_, 0.5 * (start - low), 0.5 * (high - start)});
  if (!(h > 0) || EvalPoint(start, node.X()) != 0) return -2;
  double *plus = BufferAlloc(), *minus = BufferAlloc();
  // A failure is acted upon only after both buffers are back in the pool.
  const bool known = EvalPoint(start + h, plus) == 0 && EvalPoint(start - h, minus) == 0;
  double *dX = First(node), *d2X = Second(node);
  for (int k = 0; k < dimension_; ++k) {
    dX[k] = (plus[k] - minus[k]) / (2 * h);
    d2X[k] = (plus[k] - 2 * node.X()[k] + minus[k]) / (h * h);
  }
  BufferRelease(plus);
  BufferRelease(minus);
  const double square = VekMathDot(dimension_, dX, dX);
  if (!known || !(square > 0)) return twist_ ? -6 : -2;
  const double along = VekMathDot(dimension_, d2X, dX) / square;
  for (int k = 0; k < dimension_; ++k) {
    d2X[k] = (d2X[k] - along * dX[k]) / square;
    dX[k] /= std::sqrt(square);
  }
  node.complete = true;
  return twist_ ? -6 : 0;
}

double VekMathCheapInterpol::QualityExplicitAtPoint(const double* X, double ratio, double length) {
  double s = ratio * length;
  ClosestPointOnQuintic(X, s);
  EvalQuintic(s, derivs_.data());
  double square = 0;
  for (int k = 0; k < dimension_; ++k) square += (X[k] - derivs_[k]) * (X[k] - derivs_[k]);
  return square;
}

double VekMathCheapInterpol::Quality(double ratio, double start, double end, double length, unsigned char& inDomain) {
  inDomain = 1;
  double* X = BufferAlloc();
  // A place that cannot be evaluated counts as the worst possible error, so it cannot pass for a
  // good fit.
  const double error =
      EvalPoint(start + ratio * (end - start), X) == 0 ? QualityExplicitAtPoint(X, ratio, length) : DBL_MAX;
  BufferRelease(X);
  return error;
}

double VekMathCheapInterpol::BestCheapInterpol(int i0, int i1, const double* X0, const double* dX0, const double* d2X0,
                                               const double* X1, const double* dX1, const double* d2X1, double& length,
                                               int forced) {
  int diagnostic = 0;
  // The call must name the base class. Through the virtual function it would reach BestInterpol
  // below, which calls this hook again without end.
  return VekMathInterpol::BestInterpol((*w_)[i0][0], (*w_)[i1][0], X0, dX0, d2X0, X1, dX1, d2X1, length,
                                       GetNbSampleInAddPoint() + 1, forced, diagnostic);
}

// Between two samples the hook decides.
double VekMathCheapInterpol::BestInterpol(double start, double end, const double* X0, const double* dX0,
                                          const double* d2X0, const double* X1, const double* dX1, const double* d2X1,
                                          double& length, int n, int scanAll, int& diagnostic) {
  // Abscissas are compared exactly, which works because the nodes of samples are made from these
  // same values. Only direct neighbours, such as samples 2 and 3, go to the hook; an arc that ends
  // at an inserted node goes to the base class.
  int ends[2] = {-1, -1};
  const double places[2] = {start, end};
  for (int e = 0; e < 2 && w_; ++e)
    for (int i = 0; i < w_->GetNumberOfPoints() && ends[e] < 0; ++i)
      if ((*w_)[i][0] == places[e]) ends[e] = i;
  if (ends[0] < 0 || ends[1] != ends[0] + 1)
    return VekMathInterpol::BestInterpol(start, end, X0, dX0, d2X0, X1, dX1, d2X1, length, n, scanAll, diagnostic);
  const double error = BestCheapInterpol(ends[0], ends[1], X0, dX0, d2X0, X1, dX1, d2X1, length, scanAll);
  diagnostic = !(length > 0);
  return error;
}

int VekMathCheapInterpol::GetNbSampleInAddPoint() const { return nbSamples_; }

// Reused buffers keep their old contents, so callers must fill them before reading. Pointers stay
// valid while buffers_ grows, since moving the inner vectors leaves their storage in place.
// Releasing a buffer twice would give the same memory to two users.
double* VekMathCheapInterpol::BufferAlloc() {
  if (free_.empty()) {
    buffers_.emplace_back(static_cast<size_t>(dimension_));
    return buffers_.back().data();
  }
  double* buffer = free_.back();
  free_.pop_back();
  return buffer;
}

void VekMathCheapInterpol::BufferRelease(double* buffer) {
  if (buffer) free_.push_back(buffer);
}
