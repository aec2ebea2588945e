#include "VekEdgeStart.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "SolveFunctionX.h"
#include "VekBlendLengths.h"
#include "VekBlendSides.h"
#include "VekConnectEquation.h"
#include "VekEdgeCurve.h"
#include "VekEdgeSection.h"
#include "VekMathInterval.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurParam.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekBiPCrvSmoothSharpFuncX.h"

VekEdgeStart::VekEdgeStart(VekEdgeStartKind kind, const VekBlendSides& sides, const VekMathIntervalND& domain,
                           const VekTolerance& tolerance)
    : kind_(std::move(kind)),
      sides_(sides),
      domain_(domain),
      tolerance_(tolerance),
      dimension_(domain.GetDimension()) {}

std::vector<VekCrvParam> VekEdgeStart::FindSharpPlaces(const VekEdgeCurve& common, const VekCrvParam& named,
                                                       const VekPCurve* const* edge,
                                                       VekSoftwareConfiguration* configuration,
                                                       const VekTolerance& tolerance) {
  std::vector<VekCrvParam> places(1, named);
  const VekCrvLimits limits = common.GetLimits();
  if (GetOzmLevel(configuration, "VekFilletComputer::SetupRun") < VekOzmVersionLevel_ConnectAlmostSmooth) return places;
  double bounds[4];
  VekCrvParam there;
  for (int i = 0; i < 2; ++i)
    for (int end = 0; end < 2; ++end) {
      const VekCrvParam from = end == 0 ? limits.GetLow() : limits.GetHigh();
      if (common.GetEquivalentParam(from, &common, edge[i], there) != 0) return places;
      bounds[2 * i + end] = there.GetParam();
    }
  if (common.GetEquivalentParam(named, &common, edge[0], there) != 0) return places;
  const double wanted = (there.GetParam() - bounds[0]) / (bounds[1] - bounds[0]);
  const VekBiPCrvSmoothSharpFuncX sharpness(configuration, edge, bounds, tolerance.AngularTolerance(), tolerance);
  if (!(sharpness.Eval(wanted) <= 0)) return places;

  VekMathSetOfPointsND frontiers(1);
  SolveFunctionX(sharpness, VekMathInterval(0, 1), frontiers, nullptr, 1, configuration);
  std::vector<double> ends(1, 0.0), middles;
  for (int k = 0; k < frontiers.GetNumberOfPoints(); ++k) ends.push_back(frontiers[k][0]);
  ends.push_back(1);
  for (size_t k = 1; k < ends.size(); ++k)
    if (const double middle = 0.5 * (ends[k - 1] + ends[k]); ends[k] > ends[k - 1] && sharpness.Eval(middle) > 0)
      middles.push_back(middle);
  std::sort(middles.begin(), middles.end(),
            [wanted](double a, double b) { return std::fabs(a - wanted) < std::fabs(b - wanted); });
  if (!middles.empty()) places.clear();
  for (const double middle : middles)
    if (common.GetEquivalentParam(edge[0]->CreateParam(std::lerp(bounds[0], bounds[1], middle)), edge[0], &common,
                                  there) == 0)
      places.push_back(there);
  return places;
}

// Where the edge lies on both supports, and the way along it.
bool VekEdgeStart::GrowFromEdge(const VekPCurve* const* edge, const VekCrvParam* place, const double* directions,
                                double* x) const {
  double on[4], along[4];
  VekMathVector tangents[2];
  for (int i = 0; i < 2; ++i) {
    VekSurParam at;
    VekMathVector2D tangent;
    edge[i]->EvalUV(place[i], VekCrvEvalCommand::EvalUpToFirstDerivative, &at, &tangent);
    at.GetParams(on[2 * i], on[2 * i + 1]);
    const VekBlendContact contact = sides_[i].Eval(on + 2 * i, false);
    tangents[i] = contact.Pu * tangent.GetX() + contact.Pv * tangent.GetY();
    const double sense = tangents[0] * tangents[i] < 0 ? -1 : 1;  // both run along the edge
    along[2 * i] = sense * tangent.GetX(), along[2 * i + 1] = sense * tangent.GetY();
  }
  return GrowFromPlace(on, along, directions, x);
}

// Whether a blend belongs to this edge and to no other one near by: at half the size it is about half as far from it,
// and at a quarter of the size about a quarter. So is its place on a spine from that of the edge, `begin`: it has
// another size, or none, where it leaps along.
bool VekEdgeStart::ShrinksToEdge(const VekEdgeSection& section, const double* begin, const double* x,
                                 double part) const {
  constexpr int kHalvings = 2;
  constexpr double kMostOff = 0.25;  // of the way from the edge
  double whole[kVekUnknowns], half[kVekUnknowns], middle[kVekUnknowns];
  std::copy_n(x, dimension_, whole);
  for (int halving = 0; halving < kHalvings; ++halving) {
    part *= 0.5;
    std::copy_n(whole, dimension_, half);
    for (int k = 0; k < dimension_; ++k) middle[k] = std::midpoint(begin[k], whole[k]);
    std::copy_n(middle, 4, half);
    if (!section.Solve(*kind_.createEquation(part), half)) return false;
    double off = 0, way = 0;
    for (int i = 0; i < 2; ++i) {
      off += (section.EvalPoint(i, half) - section.EvalPoint(i, middle)).Norm();
      way += (section.EvalPoint(i, whole) - section.EvalPoint(i, section.GetPlace())).Norm();
    }
    if (off > kMostOff * way) return false;
    for (int i = 2; i < sides_.GetNumber(); ++i) {
      const double along = (sides_.EvalPoint(i, whole) - sides_.EvalPoint(i, begin)).Norm();
      if ((sides_.EvalPoint(i, half) - sides_.EvalPoint(i, middle)).Norm() > kMostOff * std::max(way, along))
        return false;
    }
    std::copy_n(half, dimension_, whole);
  }
  return true;
}

// Whether a blend comes nearer to the edge when it gets smaller. Between two edges a step may lead to a blend of the
// other one, which leaves this edge then.
bool VekEdgeStart::ComesNearer(const VekEdgeSection& section, const double* x, double part) const {
  constexpr double kSmaller = 0.9;
  double smaller[kVekUnknowns];
  std::copy_n(x, dimension_, smaller);
  for (int k = 0; k < 4; ++k) smaller[k] = std::lerp(section.GetPlace()[k], x[k], kSmaller);
  if (!section.Solve(*kind_.createEquation(kSmaller * part), smaller)) return true;
  double before = 0, after = 0;
  for (int i = 0; i < 2; ++i) {
    const VekMathVector edge = section.EvalPoint(i, section.GetPlace());
    before += (section.EvalPoint(i, x) - edge).Norm(), after += (section.EvalPoint(i, smaller) - edge).Norm();
  }
  return after < before;
}

// A blend that grows out of a place where its supports meet: where it is small, its contacts follow from the normals;
// each size starts from the last one, in the section through that place.
bool VekEdgeStart::GrowFromPlace(const double* place, const double* way, const double* directions, double* x) const {
  constexpr double kLeastStep = 1. / 256;
  VekEdgeSection section(domain_, sides_, place, tolerance_.Resolution());
  const double* const edge = section.GetPlace();
  VekBlendContact contacts[2];
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i) {
    sides_[i].Eval(edge + 2 * i, false, contacts[i]);
    if (!contacts[i].isRegular) return false;
    normals[i] = contacts[i].N * sides_[i].GetSide();
  }
  // The parameters that lead along a tangent of the support.
  const auto project = [&](int i, const VekMathVector& w, double* duv) {
    const VekMathVector n = contacts[i].Pu ^ contacts[i].Pv;
    duv[0] = ((w ^ contacts[i].Pv) * n) / n.SquareNorm(), duv[1] = ((contacts[i].Pu ^ w) * n) / n.SquareNorm();
  };
  // The section lies across the edge by lengths, in whatever units the parameters of the supports count.
  const VekBlendLengths lengths(sides_, dimension_);
  for (int i = 0; i < 2; ++i) {
    double along[2];
    project(i, normals[0] ^ normals[1], along);
    if (way) std::copy_n(way + 2 * i, 2, along);
    const double speed = contacts[i].GetWay(along).Norm();
    for (int k = 0; k < 2 && speed > 0; ++k)
      section.GetMoves()[2 * i + k] = lengths.GetSquare(2 * i + k) * along[k] / speed;
  }
  const auto measureWay = [&](int i, const double* to, const double* direction) {  // from the edge
    double sum = 0;
    for (int k = 0; k < 2; ++k) sum += lengths.GetSquare(2 * i + k) * (to[2 * i + k] - edge[2 * i + k]) * direction[k];
    return sum;
  };
  // The centre of a ball of radius 1 stands on the bisector; the contacts lie below it.
  const VekMathVector sum = normals[0] + normals[1];
  if (sum.SquareNorm() <= tolerance_.SquareAngleEpsilon()) return false;
  const VekMathVector centre = sum * (2 / sum.SquareNorm());
  double away[4];
  for (int i = 0; i < 2; ++i) project(i, centre - normals[i], away + 2 * i);

  std::copy_n(edge, 4, x);
  kind_.complete(x);
  double begin[kVekUnknowns];
  std::copy_n(x, dimension_, begin);
  double done = 0;
  for (double step = 1; done < 1;) {
    const double part = std::min(1., done + step);
    double next[kVekUnknowns];
    std::copy_n(x, dimension_, next);
    for (int k = 0; k < 4; ++k)
      next[k] = edge[k] + (done > 0 ? (x[k] - edge[k]) * part / done : away[k] * kind_.reach * part);
    bool isGood = section.Solve(*kind_.createEquation(part), next);
    // Both contacts stay on their side of the edge.
    for (int i = 0; i < 2; ++i) isGood = isGood && measureWay(i, next, away + 2 * i) > 0;
    if (isGood && done == 0) isGood = ShrinksToEdge(section, begin, next, part);
    if (isGood) isGood = ComesNearer(section, next, part);
    if (isGood) {
      std::copy_n(next, dimension_, x);
      done = part, step *= 2;
    } else if ((step /= 2) < kLeastStep) {
      return false;
    }
  }
  for (int i = 0; i < 2 && directions; ++i)
    if (measureWay(i, x, directions + 2 * i) < -tolerance_.Epsg()) return false;
  section.Enter(x);
  return true;
}
