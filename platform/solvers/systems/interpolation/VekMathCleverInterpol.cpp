/*
 * Interpolates a solution curve of an implicit system, starting from a track of points with
 * directions. Run gives each track point an estimated arc length, chooses the step for finite
 * differences, splits the track at tangent breaks if asked, and leaves the arcs to BuildArcs. New
 * nodes are guessed on a Hermite arc, corrected onto the curve, then given a tangent and finally a
 * curvature, each stage relying on the one before. Errors are measured as the correction that
 * would lead back to the curve. After Run, track_ is null and the editing methods work from the
 * stored points alone.
 */
#include "VekMathCleverInterpol.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "VekMathHermite.h"
#include "VekMathIntervalND.h"
#include "VekMathMarch.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekTolerance.h"

namespace {

// Passing zeros to InitTolerances yields the default tolerances. This is a free function because
// its results are arguments of the base class constructor, before any member exists.
double Defaulted(double given, const VekTolerance& tolerance, bool second) {
  double tol = 0, maxDev = 0;
  VekMathInterpol::InitTolerances(0, 0, tolerance, tol, maxDev);
  return given > 0 ? given : second ? maxDev : tol;
}

}  // namespace

VekMathCleverInterpol::VekMathCleverInterpol(VekSoftwareConfiguration* configuration, int dimension,
                                             VekMathImplicitSystem* system, const VekMathIntervalND& domain,
                                             double squareTol, double squareMaxDev, const VekTolerance& tolerance)
    : VekMathInterpol(configuration, dimension, Defaulted(squareTol, tolerance, false),
                      Defaulted(squareMaxDev, tolerance, true), tolerance),
      system_(system),
      domain_(std::make_unique<VekMathIntervalND>(domain)) {
  if (!system) VekOzmnull();
  lengthComponents_ = system ? std::min(system->GetNumberOfUnknowns(), dimension_) : dimension_;
  differenceStep_ = 1e-4 * tolerance.Scale();
  looksAhead_ = true;
  for (int k = 0; k < std::min(domain.GetDimension(), kVekRoom); ++k) {
    bounds_[2 * k] = domain.GetMin(k);
    bounds_[2 * k + 1] = domain.GetMax(k);
  }
}

VekMathCleverInterpol::~VekMathCleverInterpol() = default;

void VekMathCleverInterpol::SetLengths(const double* lengths) {
  for (int k = 0; k < Unknowns(); ++k) squares_[static_cast<size_t>(k)] = lengths[k] * lengths[k];
}

// A vector that is already unit to rounding is left untouched, so repeated calls do not alter its
// last bits. A zero vector is left as it is too.
void VekMathCleverInterpol::MakeUnit(double* way) const {
  const double square = Dot(way, way), length = std::sqrt(square);
  if (std::fabs(square - 1) <= 16 * DBL_EPSILON || !(length > 0)) return;
  for (int k = 0; k < Unknowns(); ++k) way[k] /= length;
}

// Puts the weights into the vector, so that a plain product with the result is the weighted
// product with way. Lengths (2, 1) and way (1, 1) give (4, 1). This lets an ordinary matrix row
// express orthogonality in the weighted sense.
void VekMathCleverInterpol::GetNormal(const double* way, double* normal) const {
  for (int k = 0; k < Unknowns(); ++k) normal[k] = squares_[static_cast<size_t>(k)] * way[k];
}

void VekMathCleverInterpol::SetQualityNeedsDerivatives(int first, int last) {
  // The last index is held at or above the first: with dimension 5, the pair (3, 9) becomes 3 and
  // 5, and (4, 2) becomes 4 and 4.
  qualityFirst_ = std::clamp(first, 0, dimension_);
  qualityLast_ = std::clamp(last, qualityFirst_, dimension_);
}

void VekMathCleverInterpol::UseSurSurWithInitsSettings() {
  SetSkipAll(1);
  SetPointsRemoval(1);
}

int VekMathCleverInterpol::Run(const VekMathSetOfPointsNDWithVectors& track, VekMathSetOfPointsND& params,
                               VekMathSetOfPointsND& values, VekMathSetOfPointsND& firstDerivs,
                               VekMathSetOfPointsND& secondDerivs) {
  for (VekMathSetOfPointsND* set : {&params, &values, &firstDerivs, &secondDerivs}) set->Reset();
  const int n = Unknowns(), count = track.GetNumberOfPoints();
  if (VekReportIf(!system_)) return diagnostic_ = 1;
  if (track.GetDimension() != n || domain_->GetDimension() != n || count < 2 || params.GetDimension() != 1 ||
      values.GetDimension() != dimension_ || firstDerivs.GetDimension() != dimension_ ||
      secondDerivs.GetDimension() != dimension_)
    return diagnostic_ = 1;
  track_ = &track;
  std::vector<Node> nodes;
  nodes.reserve(static_cast<size_t>(count));
  positions_.assign(1, 0);
  for (int i = 0; i < count; ++i) {
    Node node = MakeNode(0);
    track.GetPoint(i, node.X());
    track.GetVector(i, First(node));
    for (int k = 0; k < n; ++k) {
      if (!std::isfinite(node.X()[k]) || !std::isfinite(First(node)[k])) return diagnostic_ = 1;
      // The limits widen to take in the track, so a track point slightly outside the domain does
      // not count as outside later on.
      bounds_[2 * k] = std::min(bounds_[2 * k], node.X()[k]);
      bounds_[2 * k + 1] = std::max(bounds_[2 * k + 1], node.X()[k]);
    }
    MakeUnit(First(node));
    if (i > 0) {
      const double cosine = std::clamp(Dot(First(node), First(nodes.back())), -1.0, 1.0);
      // The chord is lengthened for the turn between the unit directions. A chord of 2 with a turn
      // of 60 degrees gives 2 * (1 + 0.5 / 12) = 2.083, where a circular arc has 2.094.
      positions_.push_back(positions_.back() + GetWay(track[i - 1], track[i]) * (1 + (1 - cosine) / 12));
    }
    node.start = positions_.back();
    node.track = i;
    node.exact = std::find(exactPoints_.begin(), exactPoints_.end(), i) != exactPoints_.end();
    nodes.push_back(std::move(node));
  }
  trackLength_ = positions_.back();
  // A thousandth of the tightest bend, so that neither its change nor rounding spoils the differences.
  double bend = trackLength_ / 3;
  // Distance over angle estimates the radius of the bend: neighbours 2 apart that turn by 0.5 give
  // 4, hence a step of 0.004 if that is the tightest. Parallel directions are skipped, as their
  // angle of 0 cannot divide.
  for (size_t i = 1; i < nodes.size(); ++i) {
    const double cosine = std::clamp(Dot(First(nodes[i]), First(nodes[i - 1])), -1.0, 1.0);
    if (cosine < 1) bend = std::min(bend, (positions_[i] - positions_[i - 1]) / std::acos(cosine));
  }
  differenceStep_ = std::max(1e-3 * bend, 1e-4 * std::min(tolerance_->Scale(), trackLength_));
  CheckVectorFieldOrientation(nodes.front().X(), First(nodes.front()));
  // The search for breaks needs positions_, trackLength_ and differenceStep_, so it must follow
  // them. It has to precede BuildArcs, which works on the nodes it leaves.
  if (detectBreaks_) FindBreaks(nodes);
  const int answer = BuildArcs(nodes, params, values, firstDerivs, secondDerivs);
  track_ = nullptr;
  return answer;
}

// --- Nodes

// Onto the curve, in the plane orthogonal to `along`. Unknowns on a bound of the domain keep it bit by bit.
bool VekMathCleverInterpol::Correct(double* X, const double* along) {
  const int n = Unknowns();
  double exact[kVekRoom], normal[kVekRoom];
  std::copy_n(X, n, exact);
  GetNormal(along, normal);
  VekMathCorrector corrector(*system_);
  // The first attempt holds the point in the plane, which keeps its place along the curve. If that
  // fails, the second starts again from the original X, without the plane. X itself changes only
  // after a success.
  if (!corrector.Run(exact, normal)) {
    std::copy_n(X, n, exact);
    if (!corrector.RunLeastNorm(exact)) return false;
  }
  // An unknown that sits exactly on a bound stays there if the correction would move it by no more
  // than Epsg. With a bound of 1 and Epsg of 1e-6, a result of 1.0000002 is dropped, while 1.001
  // is taken.
  for (int k = 0; k < n; ++k) {
    const bool onBound = X[k] == domain_->GetMin(k) || X[k] == domain_->GetMax(k);
    if (!onBound || std::fabs(exact[k] - X[k]) > tolerance_->Epsg()) X[k] = exact[k];
  }
  return true;
}

// The system's tangent where it has one, turned along the track; else the given direction. At a singular point the
// system may return noise. Tracks often end in one, and then that may come close to the given direction.
void VekMathCleverInterpol::SetTangent(Node& node, const double* along) {
  constexpr double kExpected = 1 - 1e-4;
  const bool isEnd = node.track == 0 || (track_ && node.track + 1 == track_->GetNumberOfPoints());
  const int n = Unknowns();
  double t[kVekRoom];
  if (system_->EvalTangent(node.X(), t) == VekMathOK) {
    MakeUnit(t);
    const double cosine = Dot(t, along);
    // Away from the track's ends, a close match (above 0.9999, less than about a degree) is
    // accepted without the singularity test. Otherwise the cosine must exceed 0.9 and the point
    // must be regular. A cosine of -0.95 at a regular point is accepted and turned round; 0.5
    // leaves the given direction in force.
    if ((!isEnd && std::fabs(cosine) > kExpected) || (std::fabs(cosine) > 0.9 && !system_->IsSingularPoint(node.X()))) {
      for (int k = 0; k < n; ++k) First(node)[k] = cosine < 0 ? -t[k] : t[k];
      return;
    }
  }
  std::copy_n(along, n, First(node));
}

void VekMathCleverInterpol::Complete(Node& node) {
  if (node.complete) return;
  // A copy is needed because SetTangent overwrites the node's direction while still using the old
  // one for comparison.
  double along[kVekRoom];
  std::copy_n(First(node), Unknowns(), along);
  // Ends and exact points stay as the track has them; the others are solutions to rounding.
  const bool isEnd = node.track == 0 || (track_ && node.track + 1 == track_->GetNumberOfPoints());
  if (node.track >= 0 && !isEnd && !node.exact) Correct(node.X(), along);
  SetTangent(node, along);
  VekMathInterpol::Complete(node);
  // The verdict is not used here, so a point of the track stays even when the check rejects it.
  // ComputeDataAt, in contrast, refuses such a node.
  IsValid(node);
}

bool VekMathCleverInterpol::IsValid(Node& node) {
  if (!track_) return true;
  unsigned char valid = 1;
  // The last point is checked against its predecessors. On a track of two points both arguments
  // are point 0, since the index is held at 0.
  const int last = track_->GetNumberOfPoints() - 1;
  if (node.track == last)
    CheckValidityOfLastPoint((*track_)[std::max(last - 2, 0)], (*track_)[last - 1], node.X(), First(node), Second(node),
                             differenceStep_, valid);
  else
    CheckValidityOfPoint(*track_, node.X(), First(node), Second(node), differenceStep_, valid);
  return valid;
}

int VekMathCleverInterpol::ComputeDataAt(double start, const Node& a, const Node& b, Node& node) {
  const int n = Unknowns();
  VekMathArc arc;
  double at = 0, along[kVekRoom];
  node = MakeNode(start);
  if (track_ && positions_.size() > 1) {
    // Finds the stretch of track that holds start, whatever nodes a and b are. For positions 0, 1,
    // 3 a start of 1 belongs to the second stretch, and so does 3, because the index is clamped to
    // the last one. Once Run is over, the arc between a and b serves instead.
    const size_t i = static_cast<size_t>(
        std::clamp<ptrdiff_t>(std::upper_bound(positions_.begin(), positions_.end(), start) - positions_.begin(), 1,
                              static_cast<ptrdiff_t>(positions_.size()) - 1) -
        1);
    const int first = static_cast<int>(i);
    double t0[kVekRoom], t1[kVekRoom];
    track_->GetVector(first, t0);
    track_->GetVector(first + 1, t1);
    MakeUnit(t0), MakeUnit(t1);
    const double length = positions_[i + 1] - positions_[i];
    if (!(length > 0)) return -2;
    arc.SetHermite(n, (*track_)[first], t0, (*track_)[first + 1], t1, length);
    at = start - positions_[i];
  } else {
    const double length = b.start - a.start;
    if (!(length > 0)) return -2;
    arc.SetHermite(n, a.X(), First(a), b.X(), First(b), length);
    at = start - a.start;
  }
  arc.Point(at, node.X());
  arc.Tangent(at, along);
  MakeUnit(along);
  // If both ends of the arc lie on the same bound, so should the point between them. The exact
  // value matters, as Correct recognises unknowns on a bound by equality.
  for (int k = 0; k < n; ++k)  // along a border: exactly on it
    for (const double bound : {domain_->GetMin(k), domain_->GetMax(k)})
      if (arc.c[0][k] == bound && arc.Coordinate(k, arc.length) == bound &&
          std::fabs(node.X()[k] - bound) <= tolerance_->Epsg())
        node.X()[k] = bound;
  // Where the equations hardly say anything, a correction may lead anywhere. What lies so far off is not between.
  double guess[kVekRoom];
  std::copy_n(node.X(), n, guess);
  // A correction longer than the whole stretch has probably reached another part of the solution,
  // so the node is refused with -2.
  if (!Correct(node.X(), along) || GetWay(guess, node.X()) > arc.length) return -2;
  SetTangent(node, along);
  VekMathInterpol::Complete(node);
  return IsValid(node) ? 0 : -2;
}

// The curvature vector solves the derivative of J t = 0 along the curve; the change of J comes from differences.
void VekMathCleverInterpol::ComputeDataAtPoint(double* X, double* dX, double* d2X) {
  const int n = Unknowns();
  if (!system_) return VekOzmnull();
  std::fill_n(d2X, n, 0.0);
  const double h = differenceStep_;
  double f[kVekRoom], at[2][kVekRoom], places[2] = {h, -h};
  // Differences stay inside the domain.
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < n; ++k) {
      // A sample that would leave the limits moves to the other side at twice the step, which
      // keeps it apart from its partner. At an upper bound, with dX pointing outwards, the places
      // become -2h and -h.
      const double x = X[k] + places[i] * dX[k];
      if (x < bounds_[2 * k] || x > bounds_[2 * k + 1])
        places[i] = places[i] == h ? -2 * h : places[i] == -h ? 2 * h : places[i];
    }
  if (places[0] == places[1]) places[0] = h, places[1] = -h;  // a domain too small for either side
  VekMathNxNFullMatrix J(n), moved[2] = {VekMathNxNFullMatrix(n), VekMathNxNFullMatrix(n)};
  system_->Eval(X, f, &J);
  for (int i = 0; i < 2; ++i) {
    for (int k = 0; k < n; ++k) at[i][k] = X[k] + places[i] * dX[k];
    system_->Eval(at[i], f, &moved[i]);
  }
  // Derivative at 0 of the parabola through the three values.
  const double a = places[0], b = places[1];
  // With places h and -h the weights are 1/(2h), -1/(2h) and 0 for the middle, the central
  // difference. With -2h and -h they are 1/(2h), -2/h and 3/(2h), the one-sided formula.
  const double wa = -b / (a * (a - b)), wb = -a / (b * (b - a)), w0 = -(wa + wb);
  double closed[kVekRoom * kVekRoom], rhs[kVekRoom];
  // The n - 1 equations leave one direction open. The last row closes the system by asking that
  // the curvature be orthogonal to dX in the weighted product.
  std::copy_n(J.GetData(), (n - 1) * n, closed);
  GetNormal(dX, closed + (n - 1) * n);
  rhs[n - 1] = 0;
  // Each right side is minus the change of the row along the curve, times dX. For the circle x*x +
  // y*y = 1 at (1, 0) with dX = (0, 1), the row is (2, 0) and changes by (0, 2), so the right side
  // is -2 and the curvature (-1, 0).
  for (int i = 0; i + 1 < n; ++i) {
    rhs[i] = 0;
    for (int k = 0; k < n; ++k)
      rhs[i] -= (w0 * J.GetCoef(i, k) + wa * moved[0].GetCoef(i, k) + wb * moved[1].GetCoef(i, k)) * dX[k];
  }
  // A closer check is needed only where a row changes much over a short way, or the rows are nearly dependent.
  bool looksSingular = false;
  // The change is compared before the row is scaled, since moved holds unscaled rows. A row of
  // length 1 that changes by 0.15 and 0.2 is suspect, as 100 * 0.0225 exceeds 1; with 0.05 on one
  // side it is not. Scaling a row together with its right side keeps the solution and makes the
  // pivot ratio independent of the units of the equations.
  for (int i = 0; i + 1 < n; ++i) {
    double* const row = closed + i * n;
    double square = 0, change[2] = {0, 0};
    for (int k = 0; k < n; ++k) {
      const double ahead = moved[0].GetCoef(i, k) - row[k], behind = moved[1].GetCoef(i, k) - row[k];
      square += row[k] * row[k], change[0] += ahead * ahead, change[1] += behind * behind;
    }
    looksSingular = looksSingular || !(square > 100 * std::min(change[0], change[1]));
    const double factor = square > 0 ? 1 / std::sqrt(square) : 1;
    for (int k = 0; k < n; ++k) row[k] *= factor;
    rhs[i] *= factor;
  }
  VekMathSmallLu lu;
  const bool isFactored = lu.Factor(n, closed);
  looksSingular = looksSingular || !isFactored || lu.PivotRatio() < 1e-4;
  // The system is asked about singularity only when the numbers look suspicious. If it says no and
  // the matrix still cannot be factored, the curvature stays zero.
  if (looksSingular && system_->IsSingularPoint(X)) {
    FindCurvatureBeside(X, dX, d2X);
  } else {
    if (!isFactored) return;
    lu.Solve(rhs, d2X);
    // An equation whose gradient vanishes there looks independent, and says nothing. No track turns so much within a
    // step.
    constexpr double kMostTurn = 0.1;
    // Curvature times step is the turn within one step: with h = 0.004, a curvature of 30 gives
    // 0.12 and is replaced by the estimate from beside the point.
    if (looksSingular && Dot(d2X, d2X) * h * h > kMostTurn * kMostTurn) {
      std::fill_n(d2X, n, 0.0);
      FindCurvatureBeside(X, dX, d2X);
    }
  }
  for (int k = 0; k < n; ++k)
    if (!std::isfinite(d2X[k])) {
      std::fill_n(d2X, n, 0.0);
      break;
    }
  if (Dot(d2X, d2X) > maxSquareSecondDeriv_) SetSecondDerivToNullIfTooBig(d2X);
}

// Where branches cross the Jacobian leaves the curvature open. The tangents of this branch beside the point do not.
void VekMathCleverInterpol::FindCurvatureBeside(const double* X, const double* dX, double* d2X) {
  const int n = Unknowns();
  // Ten steps away, the tangents are less affected by the singular point than they would be at the
  // normal step.
  const double reach = 10 * differenceStep_;
  double t[2][kVekRoom];
  const auto evaluate = [&](double way, double* tangent) {
    double at[kVekRoom];
    for (int k = 0; k < n; ++k) at[k] = X[k] + way * dX[k];
    if (!WithinDomain(at, bounds_, 0) || !Correct(at, dX) || system_->EvalTangent(at, tangent) != VekMathOK)
      return false;
    MakeUnit(tangent);
    // The tangent is turned to agree with dX, as its sign is arbitrary. One that deviates by more
    // than about 26 degrees is taken for another branch and refused.
    const double cosine = Dot(tangent, dX);
    for (int k = 0; k < n; ++k) tangent[k] *= cosine < 0 ? -1 : 1;
    return std::fabs(cosine) > 0.9;
  };
  if (evaluate(reach, t[0]) && evaluate(-reach, t[1])) {
    for (int k = 0; k < n; ++k) d2X[k] = (t[0][k] - t[1][k]) / (2 * reach);
    return;
  }
  // Where one side is not available, two places on the other side and dX itself give a difference
  // of second order. Tangent components 0, 0.1, 0.2 at ways 0, 0.5, 1 yield (0.4 - 0.2 - 0) / 1 =
  // 0.2. If neither side works, d2X keeps the zeros that ComputeDataAtPoint put there.
  for (const double way : {reach, -reach})
    if (evaluate(way, t[0]) && evaluate(2 * way, t[1])) {
      for (int k = 0; k < n; ++k) d2X[k] = (4 * t[0][k] - t[1][k] - 3 * dX[k]) / (2 * way);
      return;
    }
}

// --- Errors

// The correction that leads from X to the curve, and its squared length.
double VekMathCleverInterpol::Offset(const double* X, double* step) {
  const int n = Unknowns();
  VekMathNxNFullMatrix J(n);
  double f[kVekRoom], closed[kVekRoom * kVekRoom];
  // One Newton step from X serves as the distance, so the curve itself is not searched for. For
  // the circle x*x + y*y = 1 at (1.1, 0), f is 0.21 and the gradient 2.2, which gives a step of
  // -0.095 where the true distance is 0.1.
  system_->Eval(X, f, &J);
  for (int i = 0; i + 1 < n; ++i) f[i] = -f[i];
  f[n - 1] = 0;
  std::copy_n(J.GetData(), (n - 1) * n, closed);
  VekMathSmallLu lu;
  // While an arc is being measured, the step is held orthogonal to derivs_. If that system is
  // nearly dependent, or nothing is being measured, the shortest step is taken.
  if (measuring_) {
    GetNormal(derivs_.data(), closed + (n - 1) * n);
    if (lu.Factor(n, closed) && lu.PivotRatio() > 1e-6) {
      lu.Solve(f, step);
      return Dot(step, step);
    }
  }
  VekMathLeastNorm(n - 1, n, J.GetData(), f, step, 1e-6);
  return Dot(step, step);
}

double VekMathCleverInterpol::Quality(const double* X) {
  if (VekReportIf(!system_)) return 0;
  double step[kVekRoom];
  return Offset(X, step);
}

double VekMathCleverInterpol::Quality(double ratio, double start, double end, double length, unsigned char& inDomain) {
  // The flag is read as well as written: the caller passes nonzero to have the domain tested. A
  // point outside returns twice the permitted square deviation, without the system being evaluated
  // there.
  if (inDomain) {
    for (size_t k = 0; k < static_cast<size_t>(Unknowns()); ++k)
      point_[k] = VekMathEvalQuintic(&quintic_[6 * k], ratio * length);
    if (!WithinDomain(point_.data(), bounds_, std::sqrt(squareMaxDev_))) {
      inDomain = 0;
      return 2 * squareMaxDev_;
    }
  }
  // The flag must be up only around this call, because Offset uses derivs_ as a direction while it
  // is set.
  measuring_ = true;
  const double error = VekMathInterpol::Quality(ratio, start, end, length, inDomain);
  measuring_ = false;
  return error;
}

double VekMathCleverInterpol::GetSquareSpaceError(const double* X) {
  if (!system_) return 0;
  double step[kVekRoom];
  Offset(X, step);
  // Only the unknowns are shifted by the correction; further components stay equal. The difference
  // is then measured in space rather than in the unknowns.
  std::vector<double> exact(X, X + dimension_);
  for (int k = 0; k < Unknowns(); ++k) exact[static_cast<size_t>(k)] += step[k];
  double *none1 = nullptr, *none2 = nullptr;
  return GetSquare3DDistance(X, exact.data(), none1, none2, 0, 0);
}

bool VekMathCleverInterpol::WithinDomain(const double* X, const double* bounds, double) {
  const double margin = tolerance_->Epsg();
  for (int k = 0; k < Unknowns(); ++k)
    if (X[k] < bounds[2 * k] - margin || X[k] > bounds[2 * k + 1] + margin) return false;
  return true;
}

int VekMathCleverInterpol::IsSingularExtremity(const double* X, const double* dX, const double* d2X) {
  return VekMathInterpol::IsSingularExtremity(X, dX, d2X) || (system_ && system_->IsSingularPoint(X));
}

double VekMathCleverInterpol::GetSquare3DDistance(const double* x1, const double* x2, double*& cache1, double*& cache2,
                                                  unsigned char keep1, unsigned char keep2) {
  return GetSquare3DDistance1(x1, x2, cache1, cache2, keep1, keep2);
}

// --- Breaks of the tangent

// Between neighbours of the track the turn is narrowed down. A smooth curve turns ever less; a break keeps its angle.
void VekMathCleverInterpol::FindBreaks(std::vector<Node>& nodes) {
  std::vector<Node> all;
  for (size_t i = 0; i < nodes.size(); ++i) {
    if (i > 0) {
      Node left, right;
      if (FindBreak(nodes[i - 1], nodes[i], left, right)) {
        // Neighbours within reach of the break would only be doubles of it.
        const double reach = differenceStep_;
        // The first node is kept in any case, and exact points are too, however close they lie to
        // the break.
        if (!all.empty() && all.size() > 1 && !all.back().exact && left.start - all.back().start < reach)
          all.pop_back();
        all.push_back(std::move(left));
        // This must be worked out before right is moved from. A node left out here still serves as
        // the neighbour for the next pair, because the search reads nodes and not all.
        const bool near = nodes[i].start - right.start < reach && i + 1 < nodes.size() && !nodes[i].exact;
        all.push_back(std::move(right));
        if (near) continue;
      }
    }
    all.push_back(nodes[i]);
  }
  nodes = std::move(all);
}

bool VekMathCleverInterpol::FindBreak(const Node& a, const Node& b, Node& left, Node& right) {
  const auto turns = [&](const Node& p, const Node& q) {
    const double cosine = Compute3DCosAngle(p.X(), q.X(), First(p), First(q));
    // Beyond 90 degrees the sine falls again, so the sign of the cosine has to decide: a turn of
    // 170 degrees has a sine of only 0.17.
    return cosine < 0 || std::sqrt(std::max(0.0, 1 - cosine * cosine)) > breakSine_;
  };
  if (!turns(a, b)) return false;
  Node low = a, high = b;
  // Jacobians made of differences blur the break over their own step.
  const double narrow = 0.3 * differenceStep_;
  while (high.start - low.start > narrow) {
    Node middle;
    // Without the second derivatives, which would look across.
    const double start = 0.5 * (low.start + high.start);
    if (!(start > low.start && start < high.start)) break;  // far along the track, numbers are no closer
    middle = MakeNode(start);
    VekMathArc arc;
    arc.SetHermite(Unknowns(), low.X(), First(low), high.X(), First(high), high.start - low.start);
    double along[kVekRoom];
    for (int k = 0; k < Unknowns(); ++k) {
      // The middle starts on the chord and is corrected in the plane across it, so neither side's
      // tangent is favoured.
      middle.X()[k] = 0.5 * (low.X()[k] + high.X()[k]);
      along[k] = (high.X()[k] - low.X()[k]) / (high.start - low.start);
    }
    MakeUnit(along);
    if (!Correct(middle.X(), along)) return false;
    SetTangent(middle, along);
    // A turn of 24 degrees that splits into 12 and 12 drops from a sine of 0.41 to 0.21 on each
    // half; with a limit of 0.3 it is smooth and the search ends. At a break one half keeps the
    // whole angle and is searched further.
    const bool first = turns(low, middle), second = turns(middle, high);
    if (!first && !second) return false;
    (first ? high : low) = std::move(middle);
  }
  // Data a little to each side, carried on to where the two sides meet.
  const double aside = differenceStep_ * 1.5;
  const double from = low.start - aside, to = high.start + aside;
  if (from <= a.start || to >= b.start) {
    // Too close to a point of the track to look beside the break: that point's side is used as it is.
    if (from <= a.start && track_ && a.start - aside < 0) return false;
    if (to >= b.start && b.start + aside > trackLength_) return false;
  }
  const int n = Unknowns();
  if (ComputeDataAt(std::max(from, 0.0), a, b, left) != 0 ||
      ComputeDataAt(std::min(to, trackLength_), a, b, right) != 0)
    return false;
  // Both sides are carried on to the nearest points of their tangents, once more for the bend on the way.
  Node* const sides[2] = {&left, &right};
  for (int round = 0; round < 3; ++round) {
    double gap[kVekRoom];
    for (int k = 0; k < n; ++k) gap[k] = right.X()[k] - left.X()[k];
    const double *t = First(left), *u = First(right);
    const double tu = Dot(t, u), gt = Dot(gap, t), gu = Dot(gap, u), det = 1 - tu * tu;
    // Nearly parallel tangents have no definite meeting place, so no break is reported for them.
    if (!(det > 1e-12)) return false;
    // How far to go along each tangent to the point nearest to the other line. With equal weights,
    // left at (0, 0) heading (1, 0) and right at (1, 1) heading (0, 1) give 1 and -1, and both
    // arrive at (1, 0).
    const double way[2] = {(gt - tu * gu) / det, (tu * gt - gu) / det};
    for (int i = 0; i < 2; ++i) {
      Node& node = *sides[i];
      for (int k = 0; k < dimension_; ++k) {
        // The point has to move before the direction is updated, as its second-order step uses the
        // old one.
        node.X()[k] += way[i] * (First(node)[k] + 0.5 * way[i] * Second(node)[k]);
        First(node)[k] += way[i] * Second(node)[k];
      }
      const double size = std::sqrt(Dot(First(node), First(node)));
      for (int k = 0; k < dimension_; ++k) First(node)[k] /= size;
      node.complete = true;
    }
  }
  // Both sides share one place and one point, and differ in their derivatives. The correction uses
  // no plane, since two tangents meet here. breakBefore on the right node marks the corner.
  left.start = right.start = 0.5 * (low.start + high.start);
  VekMathCorrector corrector(*system_);
  corrector.RunLeastNorm(left.X());
  std::copy_n(left.X(), dimension_, right.X());
  right.breakBefore = true;
  return true;
}

// --- Editing

void VekMathCleverInterpol::ComputeData(double, double* X, double* dX, double* d2X, int) {
  if (!system_) return VekOzmnull();
  ComputeDataAtPoint(X, dX, d2X);
}

int VekMathCleverInterpol::AddPointAtParam(int& interval, double offset, VekMathSetOfPointsND& p,
                                           VekMathSetOfPointsND& x, VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2,
                                           int reconverge) {
  // The base class inserts the point and interval then serves as its index. A return of 0 means
  // that nothing was inserted; a failed correction still returns 1 and leaves the inserted values
  // in place.
  if (!VekMathInterpol::AddPointAtParam(interval, offset, p, x, d1, d2, reconverge)) return 0;
  if (!reconverge || !system_) return 1;
  Node node = MakeNode(0);
  x.GetPoint(interval, node.X());
  d1.GetPoint(interval, First(node));
  d2.GetPoint(interval, Second(node));
  double along[kVekRoom];
  const double size = std::sqrt(Dot(First(node), First(node)));
  if (!(size > 0)) return 1;
  for (int k = 0; k < Unknowns(); ++k) along[k] = First(node)[k] / size;
  const Node before = node;
  if (Correct(node.X(), along)) {
    SetTangent(node, along);
    ComputeDataAtPoint(node.X(), First(node), Second(node));
  } else {
    node = before;
  }
  x.ReplacePoint(interval, node.X());
  d1.ReplacePoint(interval, First(node));
  d2.ReplacePoint(interval, Second(node));
  return 1;
}

int VekMathCleverInterpol::AddPointOnArc(int& i, const double* point, VekMathSetOfPointsND& p, VekMathSetOfPointsND& x,
                                         VekMathSetOfPointsND& d1, VekMathSetOfPointsND& d2, int& status,
                                         const double* fixedParam) {
  if (!VekMathInterpol::AddPointOnArc(i, point, p, x, d1, d2, status, fixedParam)) return 0;
  if (!system_) return 1;
  // The point is taken as it is; only its derivatives are those of the curve.
  Node node = MakeNode(0);
  std::copy_n(point, Unknowns(), node.X());
  double along[kVekRoom];
  const double size = std::sqrt(Dot(d1[i], d1[i]));
  for (int k = 0; k < Unknowns(); ++k) along[k] = size > 0 ? d1[i][k] / size : 0;
  // The tangent has to be set first, because ComputeDataAtPoint takes its differences along it.
  SetTangent(node, along);
  ComputeDataAtPoint(node.X(), First(node), Second(node));
  x.ReplacePoint(i, node.X());
  d1.ReplacePoint(i, First(node));
  d2.ReplacePoint(i, Second(node));
  return 1;
}
