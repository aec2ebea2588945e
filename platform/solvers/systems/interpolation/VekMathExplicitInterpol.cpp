/*
 * Turns samples of a one-parameter function into a chain of quintic arcs. Run makes nodes of the
 * samples through DataAt, which takes value and derivatives from the function and converts them to
 * the resulting parameter, then hands them to BuildArcs. QualityExplicit judges an arc against the
 * function itself. starts_ holds the function's parameter at the nodes Run put out;
 * AddPointAtParam reads and extends it, so it gives function values just for sets that still match
 * the last run.
 */
#include "VekMathExplicitInterpol.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathSetOfPointsND.h"
#include "VekMathSmallLinear.h"
#include "VekMathVectorialFunctionX.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

// A squareTol of 0 or less falls back to 1e-4 of the squared resolution: with 1e-12 there it
// becomes 1e-16, an error of 1e-8.
VekMathExplicitInterpol::VekMathExplicitInterpol(VekSoftwareConfiguration* configuration, int dimension,
                                                 VekMathVectorialFunctionX* function, double squareTol,
                                                 const VekTolerance& tolerance)
    : VekMathInterpol(configuration, dimension, squareTol > 0 ? squareTol : 1e-4 * tolerance.SquareResolution(),
                      tolerance.SquareResolution(), tolerance),
      function_(function) {
  if (!function) VekOzmnull();
}

void VekMathExplicitInterpol::SetParametrizedByDistance(int on) { byDistance_ = on; }
void VekMathExplicitInterpol::SetBestParametrization(bool on) { bestParametrization_ = on; }

int VekMathExplicitInterpol::Run(const VekMathSetOfPointsND& startParams, VekMathSetOfPointsND& params,
                                 VekMathSetOfPointsND& values, VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2) {
  // Emptied before startParams is read, so startParams can't be one of these sets.
  for (VekMathSetOfPointsND* set : {&params, &values, &d1, &d2}) set->Reset();
  const int count = startParams.GetNumberOfPoints();
  if (VekReportIf(!function_)) return diagnostic_ = 1;
  if (count < 2 || startParams.GetDimension() != 1 || params.GetDimension() != 1 ||
      values.GetDimension() != dimension_ || d1.GetDimension() != dimension_ || d2.GetDimension() != dimension_)
    return diagnostic_ = 1;
  sense_ = startParams[count - 1][0] < startParams[0][0] ? -1 : 1;
  std::vector<bool> isExact(static_cast<size_t>(count));
  for (const int i : exactPoints_)
    if (i >= 0 && i < count) isExact[static_cast<size_t>(i)] = true;
  std::vector<Node> nodes;
  for (int i = 0; i < count; ++i) {
    const double t = startParams[i][0];
    if (!std::isfinite(t)) return diagnostic_ = 1;
    // Compared with the last node kept, so a sample that turns back is dropped as well: 0, 1, 0.5,
    // 2 gives nodes at 0, 1, 2.
    if (i > 0 && !(sense_ * (t - nodes.back().start) > 0)) continue;  // the same parameter twice
    Node node = MakeNode(t);
    // The index among the caller's samples, which runs ahead of the node's own once a sample is
    // dropped.
    node.track = i;
    node.exact = isExact[static_cast<size_t>(i)];
    if (!DataAt(t, node)) return diagnostic_ = 1;
    nodes.push_back(std::move(node));
  }
  VekMathSetOfPointsND starts(1);
  const int answer = BuildArcs(nodes, params, values, d1, d2, &starts);
  starts_.assign(starts.GetData(), starts.GetData() + starts.GetNumberOfPoints());
  return answer;
}

// Derivatives with respect to the resulting parameter: the distance, or the function's own, run in its sense.
bool VekMathExplicitInterpol::DataAt(double t, Node& node) {
  double *X = node.X(), *dX = First(node), *d2X = Second(node);
  function_->Eval(t, X, dX, d2X);
  node.start = t;
  node.complete = true;
  for (int k = 0; k < 3 * dimension_; ++k)
    if (!std::isfinite(node.data[static_cast<size_t>(k)])) return false;
  // The second derivative keeps its sign, as the sense enters it squared: t * t at 3, run
  // backwards, has slope -6 and second derivative 2.
  for (int k = 0; k < dimension_; ++k) dX[k] *= sense_;
  if (!byDistance_) return true;
  const double square = VekMathDot(dimension_, dX, dX), speed = std::sqrt(square);
  if (!(speed > tolerance_->MinLength())) {
    // At rest: the direction in which the function sets off.
    const double start = VekMathNorm(dimension_, d2X);
    for (int k = 0; k < dimension_; ++k) {
      dX[k] = start > 0 ? d2X[k] / start : 0;
      d2X[k] = 0;
    }
    return true;
  }
  // Takes the part along the curve out of the second derivative, which leaves the curvature
  // vector. For dX = (2, 0) and d2X = (3, 4), along is 1.5, the rest (0, 4), and divided by 4 it
  // is (0, 1). The loop needs dX unscaled for this, so dX is divided last.
  const double along = VekMathDot(dimension_, d2X, dX) / square;
  for (int k = 0; k < dimension_; ++k) {
    d2X[k] = (d2X[k] - along * dX[k]) / square;
    dX[k] /= speed;
  }
  return true;
}

int VekMathExplicitInterpol::ComputeDataAt(double start, const Node&, const Node&, Node& node) {
  node = MakeNode(start);
  return DataAt(start, node) ? 0 : -2;
}

int VekMathExplicitInterpol::NewtonOnQuintic(const double* P, double& s) const { return ClosestPointOnQuintic(P, s); }

// Needs the quintic of this arc in place, as ComputeQuintic leaves it. The function is taken at
// the same ratio between t0 and t1, which may run downwards.
double VekMathExplicitInterpol::QualityExplicit(double ratio, double t0, double t1, double length) {
  if (VekReportIf(!function_)) return DBL_MAX;
  std::vector<double>& P = point_;
  function_->Eval(t0 + ratio * (t1 - t0), P.data());
  double s = ratio * length;
  // Equal ratios needn't mean equal places: t * t from 0 to 1 is at 0.25 halfway, its arc by
  // length at 0.5. The nearest point leaves this sliding out of the error.
  if (bestParametrization_) {
    double nearest = s;
    if (NewtonOnQuintic(P.data(), nearest) && nearest >= 0 && nearest <= length) s = nearest;
  }
  EvalQuintic(s, derivs_.data());
  double square = 0;
  for (int k = 0; k < dimension_; ++k) square += (P[k] - derivs_[k]) * (P[k] - derivs_[k]);
  return square;
}

double VekMathExplicitInterpol::Quality(double ratio, double start, double end, double length,
                                        unsigned char& inDomain) {
  inDomain = 1;
  return QualityExplicit(ratio, start, end, length);
}

double VekMathExplicitInterpol::BestInterpol(double start, double end, const double* X0, const double* dX0,
                                             const double* d2X0, const double* X1, const double* dX1,
                                             const double* d2X1, double& length, int n, int scanAll, int& diagnostic) {
  // With the function's own parameter the length is given: the derivatives refer to it, and a
  // fitted length would contradict them.
  if (byDistance_)
    return VekMathInterpol::BestInterpol(start, end, X0, dX0, d2X0, X1, dX1, d2X1, length, n, scanAll, diagnostic);
  diagnostic = 0;
  length = std::fabs(end - start);
  double middle = 0;
  return Interpol(start, end, X0, dX0, d2X0, X1, dX1, d2X1, length, n, scanAll, middle);
}

int VekMathExplicitInterpol::AddPointAtParam(int& interval, double offset, VekMathSetOfPointsND& p,
                                             VekMathSetOfPointsND& x, VekMathSetOfPointsND& d1,
                                             VekMathSetOfPointsND& d2, int reconverge) {
  const int i = interval;
  const bool known = function_ && static_cast<int>(starts_.size()) == p.GetNumberOfPoints() && i >= 0 &&
                     i + 1 < static_cast<int>(starts_.size());
  // Read before the base class inserts its node, after which p[i + 1] is the new one.
  const double length = known ? p[i + 1][0] - p[i][0] : 0;
  if (!VekMathInterpol::AddPointAtParam(interval, offset, p, x, d1, d2, reconverge)) return 0;
  if (!known) return 1;
  // The function's parameter whose value lies beside the quintic's.
  const double t0 = starts_[static_cast<size_t>(i)], t1 = starts_[static_cast<size_t>(i + 1)];
  double t = t0 + offset / length * (t1 - t0);
  Node node = MakeNode(t);
  // By distance, the linear guess is improved by Gauss-Newton steps towards the quintic's point,
  // held between t0 and t1. Otherwise both parameters run evenly and the guess stands.
  for (int round = 0; byDistance_ && round < 10; ++round) {
    function_->Eval(t, node.X(), First(node));
    double slope = 0, speed = 0;
    for (int k = 0; k < dimension_; ++k) {
      slope += (node.X()[k] - x[interval][k]) * First(node)[k];
      speed += First(node)[k] * First(node)[k];
    }
    if (!(speed > 0)) break;
    t = std::clamp(t - slope / speed, std::min(t0, t1), std::max(t0, t1));
    if (std::fabs(slope / speed) <= 1e-14 * std::fabs(t1 - t0)) break;
  }
  // Done before any return below, so that starts_ keeps one entry per node even if the quintic's
  // values stay.
  starts_.insert(starts_.begin() + interval, t);
  if (!reconverge || !DataAt(t, node)) return 1;
  x.ReplacePoint(interval, node.X());
  d1.ReplacePoint(interval, First(node));
  d2.ReplacePoint(interval, Second(node));
  return 1;
}
