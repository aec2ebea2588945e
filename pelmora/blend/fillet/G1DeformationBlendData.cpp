/*
 * Rounds the corners where the contacts of a blend cross smooth boundaries, and splits arcs where
 * the track leaves its faces and returns. Run turns the usable crossings into ends with a corner
 * of a fitting size, writes the rounded sections into the arcs, and cuts last. Ends name their arc
 * by index and their place by parameter, so rows may come and go meanwhile, but arcs must not be
 * split before all ends are done. A rounding is tried on a copy of the arc and kept only if the
 * sections beside it pass the quality check.
 */
#include "G1DeformationBlendData.h"

#include <algorithm>
#include <cmath>

#include "G1DeformationBlendHooks.h"
#include "G1DeformationErrorFunc.h"
#include "MinimizeFunctionX.h"
#include "VekBlendLayout.h"
#include "VekG1DeformationFlags.h"
#include "VekGeoFactory.h"
#include "VekMathInterval.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/framework/VekSurfaceTangentFrame.h"

G1DeformationBlendData::G1DeformationBlendData(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                               const G1DeformationBlendHooks& hooks, const VekBlendLayout& layout,
                                               const VekBlendSide* sides, const VekMathIntervalND& needed,
                                               const VekSmoothBoundaries& boundaries, VekTopologyCallBacks& callBacks)
    : factory_(factory),
      configuration_(configuration),
      tolerance_(factory->GetToleranceObject()),
      hooks_(hooks),
      layout_(layout),
      sides_{sides[0], sides[1]},
      needed_(needed),
      boundaries_(boundaries),
      callBacks_(callBacks),
      angle_(tolerance_.AngularTolerance()) {}

void G1DeformationBlendData::Run(std::vector<VekBlendArc>& arcs, const std::vector<VekBlendCrossing>& crossings) {
  std::vector<G1DeformationArcData> ends;
  for (const VekBlendCrossing& crossing : crossings) {
    G1DeformationArcData end;
    // FindArc may add a row to the arc, so it has to run before the geometry is read there. A
    // crossing that fails either step leaves no end, and so has no say in the cutting.
    if (!FindArc(crossing, arcs, end) || !ComputeArcGeometry(arcs[end.arc], end)) continue;
    // If no size works, the end stays in the list with an empty corner: a reach of 0 keeps it out
    // of the rounding, but its side still counts in CutOutside.
    if (end.corner.reach > 0 && !SearchSetback(end)) end.corner = {};
    ends.push_back(std::move(end));
  }
  // Of two ends in one place only the wider one is rounded, which is enough for both.
  std::stable_sort(ends.begin(), ends.end(), [](const G1DeformationArcData& a, const G1DeformationArcData& b) {
    return a.corner.reach > b.corner.reach;
  });
  // The parameter is copied exactly because InsertArc looks it up in bentAt by equality. It also
  // keeps CutOutside from cutting between the two ends.
  for (size_t i = 0; i < ends.size(); ++i)
    for (size_t k = 0; k < i; ++k)
      if (AreArcsCoincident(ends[k], ends[i])) ends[i].param = ends[k].param;
  // Halves the corner until the arc accepts it. With a resolution of 0.001 and a reach of 0.004,
  // the sizes 0.004, 0.002 and 0.001 are tried; after that the arc stays unrounded at this end.
  for (G1DeformationArcData& end : ends)
    for (; end.corner.reach >= tolerance_.Resolution(); end.corner.Scale(0.5))
      if (InsertArc(end, arcs[end.arc])) break;
  CutOutside(arcs, ends);
}

// Two contacts may reach their boundaries in one section.
bool G1DeformationBlendData::AreArcsCoincident(const G1DeformationArcData& a, const G1DeformationArcData& b) const {
  // The larger of the two contacts' distances decides, so both contacts must agree. It stays
  // squared and is compared with the squared resolution.
  double square = 0;
  for (int i = 0; i < 2; ++i) {
    const size_t on = static_cast<size_t>(layout_.contacts[i].param);
    square = std::max(square, (sides_[i].EvalPoint(&a.section[on]) - sides_[i].EvalPoint(&b.section[on])).SquareNorm());
  }
  return a.arc == b.arc && square <= tolerance_.SquareResolution();
}

// For the neighbour, the support that the blend leaves is replaced by the next face, while the
// other support is shared. The places on both curves and neighbourSide must be set before, as
// ComputeArcGeometry does.
G1DeformationBlendData::Pair G1DeformationBlendData::GetPair(const G1DeformationArcData& end, bool isNeighbour) const {
  Pair pair{{sides_[0], sides_[1]}, end.boundary->boundary, end.onBoundary, 1};
  if (!isNeighbour) return pair;
  const VekPCurve* const next = end.boundary->neighbour;
  pair.sides[end.support] = VekBlendSide(next->GetSurface(), end.neighbourSide);
  pair.boundary = next, pair.onBoundary = end.onNeighbour;
  const VekPCurve* const own = end.boundary->boundary;
  // The two boundary curves may run against each other. The sign lets one shift along the boundary
  // lead to the same point in space on both faces.
  pair.sense =
      own->EvalFirstDeriv(own->CreateParam(end.onBoundary)) * next->EvalFirstDeriv(next->CreateParam(end.onNeighbour)) <
              0
          ? -1
          : 1;
  return pair;
}

// Brings a section to the end: its contact stands on the boundary, beside the corner, and runs as the rounded one.
void G1DeformationBlendData::SetEndPointState(const Pair& pair, const G1DeformationArcData& end, double* X, double* dX,
                                              double* d2X) const {
  const VekBlendLayout::Contact& at = layout_.contacts[end.support];
  const VekBlendSide& side = pair.sides[end.support];
  // The shift is a length, so it is divided by the speed of the boundary's curve: a shift of 0.02
  // at speed 4 moves the parameter by 0.005.
  const double way = pair.boundary->EvalFirstDeriv(pair.boundary->CreateParam(pair.onBoundary)).Norm();
  VekSurParam place =
      pair.boundary->GetSurParam(pair.boundary->CreateParam(pair.onBoundary + pair.sense * end.corner.shift / way));
  // Must be read before the contact's derivatives in dX are overwritten below.
  const double speed = VekMathVector(dX + at.point).Norm();
  const VekSurfaceTangentFrame frame(side.GetSurface(), place);
  double bend[2];
  place.GetParams(X[at.param], X[at.param + 1]);
  // The corner's derivatives are by length, those of a row by the arc's parameter. Hence the
  // tangent takes the speed once and the bend takes it squared.
  frame.GetParamDirection(end.corner.tangent * speed, dX + at.param);
  frame.GetParamDirection(end.corner.bend * (speed * speed), bend);
  if (VekG1DeformationFlags::IsActive(VekG1DeformationFlags::DeformSecondDeriv))
    for (int k = 0; k < 2; ++k) d2X[at.param + k] += bend[k];
  VekBlendMotion contact, normal, arms[2];
  // Point and derivatives are computed anew from the surface parameters, so that the row agrees
  // with itself on the support.
  side.EvalAlong(X + at.param, dX + at.param, d2X + at.param, contact, normal);
  contact.value.GetCoord(X + at.point), contact.first.GetCoord(dX + at.point), contact.second.GetCoord(d2X + at.point);
  // The centre stays where it was while one contact has moved, so the angle between the arms has
  // to follow. If it cannot be computed, the old one remains.
  for (int i = 0; i < 2; ++i) {
    const int p = layout_.contacts[i].point, c = layout_.centre;
    arms[i] = {VekMathVector(X + p) - VekMathVector(X + c), VekMathVector(dX + p) - VekMathVector(dX + c),
               VekMathVector(d2X + p) - VekMathVector(d2X + c)};
  }
  double angle[3];
  if (VekSectionAngle(arms[0], arms[1], angle))
    X[layout_.angle] = angle[0], dX[layout_.angle] = angle[1], d2X[layout_.angle] = angle[2];
}

// --- Quality

namespace {

// The largest value of a function of an arc, or the smallest.
double FindExtreme(const VekMathFunctionX& function, const VekMathInterval& interval, bool isMost,
                   VekSoftwareConfiguration* configuration) {
  VekMathSetOfPointsND places(1);
  isMost ? MaximizeFunctionX(function, interval, places, nullptr, configuration)
         : MinimizeFunctionX(function, interval, places, nullptr, configuration);
  // The value at the low end counts even when the search finds no place.
  double best = function.Eval(interval.GetMin());
  for (int k = 0; k < places.GetNumberOfPoints(); ++k) {
    const double value = function.Eval(places[k][0]);
    best = isMost ? std::max(best, value) : std::min(best, value);
  }
  return best;
}

}  // namespace

// Whether the sections beside a row are those of a fillet, within the resolution and the angular tolerance.
bool G1DeformationBlendData::CheckQualityAt(const VekBlendArc& arc, int row, const VekBlendSide* sides) const {
  const double resolution = tolerance_.Resolution(), radius = hooks_.GetRadius(arc.points[row]);
  const bool isTight = VekG1DeformationFlags::IsActive(VekG1DeformationFlags::TighterAngleTolForSetback);
  // With the flag on, large radii get a tighter angle: at scale 1 a radius of 5 leaves 0.02 of the
  // tolerance, while a radius up to 0.1 leaves all of it.
  const double angle = angle_ * (isTight ? std::min(1., 0.1 * tolerance_.Scale() / radius) : 1);
  // Covers the intervals before and behind the row: for row 1 of 3 these are 0 and 1. At the first
  // or last row just one exists.
  for (int i = std::max(0, row - 1); i <= row && i + 1 < arc.GetNumberOfRows(); ++i) {
    const VekMathInterval interval(arc.GetParam(i), arc.GetParam(i + 1));
    for (int k = 0; k < 2; ++k) {
      const G1DeformationErrorGapFunc gap(arc, i, layout_, sides, k, tolerance_);
      if (FindExtreme(gap, interval, true, configuration_) > tolerance_.SquareResolution()) return false;
      const G1DeformationErrorAngleFunc cosine(arc, i, layout_, sides, k, tolerance_);
      // The smallest cosine belongs to the largest angle. Rounding may lift it above 1, where acos
      // has no value.
      if (std::acos(std::min(1., FindExtreme(cosine, interval, false, configuration_))) > angle) return false;
      const G1DeformationErrorRadiusFunc reach(arc, i, layout_, sides, k, radius, tolerance_, hooks_.GetRadiusLaw());
      // The error has a sign, so both its largest and its smallest value must stay within the
      // resolution.
      if (FindExtreme(reach, interval, true, configuration_) > resolution ||
          FindExtreme(reach, interval, false, configuration_) < -resolution)
        return false;
    }
  }
  return true;
}

// --- Into the arc

static int FindRow(const VekBlendArc& arc, double param) {
  // Rows are found again by parameter because inserting and removing shifts their indices. Of two
  // equally near rows the first is taken.
  int best = 0;
  for (int i = 1; i < arc.GetNumberOfRows(); ++i)
    if (std::fabs(arc.GetParam(i) - param) < std::fabs(arc.GetParam(best) - param)) best = i;
  return best;
}

// Keeps the section of the end, and one on each side of it where the rounding begins, or an existing one. Returns
// false, and changes nothing, when the sections between would not be good enough.
bool G1DeformationBlendData::InsertArc(const G1DeformationArcData& end, VekBlendArc& arc) const {
  const Pair own = GetPair(end, false);
  const std::unique_ptr<VekConnectEquation> equation = hooks_.CreateEquation(own.sides);
  const std::unique_ptr<VekConnectInterpol> sections =
      hooks_.CreateInterpolator(own.sides, *equation, GetDomain(own.sides));
  // All changes go into this copy, so a return of false leaves the arc untouched.
  VekBlendArc bent = arc;
  const double speed = VekMathVector(bent.d1[FindRow(bent, end.param)] + layout_.contacts[end.support].point).Norm();
  // Turns the reach into a parameter distance: a reach of 0.5 at speed 2 gives 0.25, so an end at
  // 3 is rounded between 2.75 and 3.25.
  const double half = end.corner.reach / speed, epsilon = tolerance_.Epsg();
  // A coincident end has been rounded here already. Its rows on both sides stay, and only the
  // section itself is changed again.
  const bool hasRoom = std::find(bent.bentAt.begin(), bent.bentAt.end(), end.param) != bent.bentAt.end();
  for (int sense = -1; sense <= 1 && !hasRoom; sense += 2) {
    double limit = end.param + sense * half;
    bool isRow = limit <= epsilon || limit >= bent.GetLength() - epsilon;
    limit = std::clamp(limit, 0., bent.GetLength());
    // Stops at the nearest section bent earlier, which the removal below would otherwise delete:
    // for an end at 3 and a limit of 3.25, one at 3.1 becomes the limit.
    for (const double other : bent.bentAt)
      if ((other - end.param) * sense > 0 && (limit - other) * sense >= 0) limit = other, isRow = true;
    if (!isRow) {
      int row = bent.GetInterval(limit);
      // A row added at or before the initial row pushes that one up by one.
      if (sections->AddPointAtParam(row, limit - bent.GetParam(row), bent.params, bent.points, bent.d1, bent.d2))
        bent.initRow += bent.initRow >= row;
      limit = bent.GetParam(FindRow(bent, limit));
    }
    const double low = std::min(limit, end.param), high = std::max(limit, end.param);
    // Goes backwards so that a removal does not shift the rows still to be visited. The limit and
    // the end itself are kept.
    for (int row = bent.GetNumberOfRows() - 1; row >= 0; --row)
      if (bent.GetParam(row) > low && bent.GetParam(row) < high) bent.RemoveRow(row);
  }
  const int row = FindRow(bent, end.param);
  std::vector<double> X(bent.points[row], bent.points[row] + layout_.size),
      dX(bent.d1[row], bent.d1[row] + layout_.size), d2X(bent.d2[row], bent.d2[row] + layout_.size);
  SetEndPointState(own, end, X.data(), dX.data(), d2X.data());
  bent.points.ReplacePoint(row, X.data()), bent.d1.ReplacePoint(row, dX.data()), bent.d2.ReplacePoint(row, d2X.data());
  if (!CheckQualityAt(bent, row, own.sides)) return false;
  if (!hasRoom) bent.bentAt.push_back(end.param);
  arc = std::move(bent);
  return true;
}

// Between an end before which the blend lies and the next one, behind which it goes on, there is another blend.
void G1DeformationBlendData::CutOutside(std::vector<VekBlendArc>& arcs,
                                        const std::vector<G1DeformationArcData>& ends) const {
  // Goes from the last arc to the first, as an insertion shifts only the arcs behind it, and the
  // ends of earlier arcs still refer to the right index.
  for (size_t i = arcs.size(); i-- > 0;) {
    std::vector<std::pair<double, int>> sides;
    for (const G1DeformationArcData& end : ends)
      if (end.arc == i) sides.emplace_back(end.param, end.side);
    std::sort(sides.begin(), sides.end());
    // Cutting from the back keeps the parameters of the front part valid for the remaining ends.
    // With ends at 2 (side -1) and 6 (side +1) on an arc of length 10, the cut is at 4: one arc
    // keeps 0 to 4, the other is shifted to 0 to 6.
    for (size_t k = sides.size(); k-- > 1;) {
      if (sides[k - 1].second != -1 || sides[k].second != 1 || sides[k].first - sides[k - 1].first <= tolerance_.Epsg())
        continue;
      const double middle = 0.5 * (sides[k - 1].first + sides[k].first);
      VekBlendArc behind = arcs[i].GetRange(middle, arcs[i].GetLength(), tolerance_.Epsg());
      behind.ShiftToZero();
      arcs[i] = arcs[i].GetRange(0, middle, tolerance_.Epsg());
      arcs.insert(arcs.begin() + static_cast<std::ptrdiff_t>(i) + 1, std::move(behind));
    }
  }
}
