// Where a blend meets the next one at a smooth boundary, and how the corner between their contacts is rounded.

#include <algorithm>
#include <cmath>
#include <memory>

#include "G1DeformationBlendData.h"
#include "G1DeformationBlendHooks.h"
#include "VekBlendLayout.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathVector2D.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekTopologyCallBacks.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"

// The corner is rounded at this size, in model units of scale 1, and scaled down afterwards.
constexpr double kCornerSize = 100;
// A surface that bends more than a ball of this part more is too narrow for the ball.
constexpr double kNarrow = 1.001;

// The range in which sections are solved: the caller's limits for the unknowns, except that the
// surface parameters of both contacts get the limits of their surfaces, widened by a fifth on each
// side. A surface from 0 to 10 allows -2 to 12.
VekMathIntervalND G1DeformationBlendData::GetDomain(const VekBlendSide* sides) const {
  // The sections beside a boundary may lie a little outside.
  constexpr double kMargin = 0.2;
  VekMathIntervalND domain = needed_;
  for (int i = 0; i < 2; ++i) {
    double low[2], high[2];
    sides[i].GetSurface()->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    for (int k = 0; k < 2; ++k) {
      const double margin = kMargin * (high[k] - low[k]);
      domain.SetInterval(layout_.contacts[i].param + k, VekMathInterval(low[k] - margin, high[k] + margin));
    }
  }
  return domain;
}

// Returns false when the crossing is not one of three faces, has its other contact outside the limits, or is not on the
// arcs.
bool G1DeformationBlendData::FindArc(const VekBlendCrossing& crossing, std::vector<VekBlendArc>& arcs,
                                     G1DeformationArcData& end) const {
  const VekConnectSmoothBoundaryData& boundary = *boundaries_[size_t(crossing.boundary)];
  if (!VekIsGiven(boundary.neighbour) || boundary.neighbour->GetSurface() == sides_[0].GetSurface() ||
      boundary.neighbour->GetSurface() == sides_[1].GetSurface() || sides_[0].GetSurface() == sides_[1].GetSurface())
    return false;
  end.boundary = &boundary, end.support = boundary.support, end.section = crossing.point;
  // Only the contact on the other support is tested; the one on the boundary may lie outside the
  // needed limits.
  const int other = layout_.contacts[1 - end.support].param;
  for (int c = other; c < other + 2; ++c)
    if (!needed_.GetInterval(c).Contains(crossing.point[size_t(c)], tolerance_.Epsg())) return false;
  // Most crossings have a section already; the others get one.
  const double epsilon = tolerance_.Epsg();
  // A negative value means that nothing has been measured yet, so the first sample is taken
  // whatever its distance.
  double nearest = -1;
  std::vector<double> row(static_cast<size_t>(layout_.size));
  constexpr int kPerInterval = 16;
  for (size_t i = 0; i < arcs.size(); ++i)
    for (int k = 0; k < kPerInterval * (arcs[i].GetNumberOfRows() - 1) + 1; ++k) {
      const int interval = std::min(k / kPerInterval, arcs[i].GetNumberOfRows() - 2);
      const double start = arcs[i].GetParam(interval), length = arcs[i].GetParam(interval + 1) - start;
      const double at = start + length * (k - interval * kPerInterval) / kPerInterval;
      arcs[i].Eval(at, row.data());
      double square = 0;
      // The distance is taken over the unknowns of the section and not just in space, so two
      // sections that share a contact point but differ otherwise stay apart.
      for (size_t c = 0; c < crossing.point.size(); ++c)
        square += (row[c] - crossing.point[c]) * (row[c] - crossing.point[c]);
      if (nearest < 0 || square < nearest) nearest = square, end.arc = i, end.param = at;
    }
  VekBlendArc& arc = arcs[end.arc];
  if (nearest > epsilon * epsilon) {
    const Pair own{{sides_[0], sides_[1]}, nullptr, 0, 1};
    const std::unique_ptr<VekConnectEquation> equation = hooks_.CreateEquation(own.sides);
    const std::unique_ptr<VekConnectInterpol> sections =
        hooks_.CreateInterpolator(own.sides, *equation, GetDomain(own.sides));
    // The sample serves only to choose the interval. The new row is made from the crossing's own
    // unknowns, and its parameter is read back afterwards.
    int inserted = arc.GetInterval(end.param), status = 0;
    if (!sections->AddPointOnArc(inserted, crossing.point.data(), arc.params, arc.points, arc.d1, arc.d2, status))
      return false;
    arc.initRow += arc.initRow >= inserted;
    end.param = arc.GetParam(inserted);
  }
  return true;
}

// Finds the place on both boundary curves, the directions of both contacts, the side on which the
// blend lies, and the corner. False drops the end altogether; true with an empty corner keeps it
// for cutting without rounding.
bool G1DeformationBlendData::ComputeArcGeometry(const VekBlendArc& arc, G1DeformationArcData& end) const {
  const int support = end.support, on = layout_.contacts[support].param;
  const VekPCurve *const boundary = end.boundary->boundary, *const next = end.boundary->neighbour;
  const double resolution = tolerance_.Resolution();
  VekBlendContact own, neighbour;
  sides_[support].Eval(&end.section[size_t(on)], false, own);
  const VekMathPoint point = VekMathPoint() + own.P;
  const VekCrvLimits limits = end.boundary->GetLimits(), nextLimits = end.boundary->neighbourLimits.IsEmpty()
                                                                          ? next->GetLimits()
                                                                          : end.boundary->neighbourLimits;
  // A contact within the resolution of an end of the boundary is not treated.
  for (const VekCrvParam& corner : {limits.GetLow(), limits.GetHigh()})
    if (boundary->EvalPoint(corner).DistanceTo(point) <= resolution) return false;

  VekCrvParam onBoundary, onNeighbour;
  // On the own face the surface parameters are known, but the next face has others, so there the
  // place is searched by the point in space and must meet it within the resolution.
  if (!boundary->InvertSurParam(
          boundary->GetSurface()->CreateParam(end.section[size_t(on)], end.section[size_t(on) + 1]), onBoundary) ||
      !next->InvertPoint(point, nextLimits, onNeighbour) || next->EvalPoint(onNeighbour).DistanceTo(point) > resolution)
    return false;
  end.onBoundary = onBoundary.GetParam(), end.onNeighbour = onNeighbour.GetParam();
  const VekSurParam place = next->GetSurParam(onNeighbour);
  // The neighbour's section has the same unknowns, except for the parameters of this contact,
  // which now belong to the next surface.
  std::vector<double> x = end.section;
  place.GetParams(x[size_t(on)], x[size_t(on) + 1]);
  VekBlendSide(next->GetSurface(), 1).Eval(&x[size_t(on)], false, neighbour);
  // Keeps the ball on the same side across the boundary: with equal normals the next face takes
  // over the support's side, with opposite normals it takes the reverse. This must be set before
  // GetPair builds the neighbour.
  end.neighbourSide = own.N * neighbour.N * sides_[support].GetSide() < 0 ? -1 : 1;

  // Both contacts run from here: this one, and that of the next blend.
  const Pair pairs[2] = {GetPair(end, false), GetPair(end, true)};
  const double* const sections[2] = {end.section.data(), x.data()};
  VekMathVector ways[2];
  bool isTooLarge = false;
  for (int i = 0; i < 2; ++i) {
    double tangent[kVekUnknowns];
    const std::unique_ptr<VekConnectEquation> equation = hooks_.CreateEquation(pairs[i].sides);
    if (equation->EvalTangent(sections[i], tangent) != VekMathOK || equation->IsSingularPoint(sections[i]))
      return false;
    // Only noted here, because the side of the end is still to be found for the cutting.
    isTooLarge = isTooLarge || IsRadiusTooLarge(pairs[i], sections[i], tangent);
    const VekBlendContact& contact = i == 0 ? own : neighbour;
    ways[i] = contact.GetWay(tangent + on);
    // Written this way, the test also rejects a norm that is not a number.
    if (!(ways[i].Norm() > 0)) return false;
    ways[i] /= ways[i].Norm();
  }
  double row[kVekUnknowns + 16], forward[kVekUnknowns + 16];
  arc.Eval(end.param, row, forward);
  // The sign of a computed tangent says nothing about the direction of the arc. The own way is
  // turned to run with the arc, then the neighbour's to run with the own one.
  if (ways[0] * VekMathVector(forward + layout_.contacts[support].point) < 0) ways[0] = -ways[0];
  if (ways[0] * ways[1] < 0) ways[1] = -ways[1];

  VekMathVector along = boundary->EvalFirstDeriv(onBoundary);
  along /= along.Norm();
  // The sign tells to which side of the boundary the blend runs. With normal (0, 0, 1), boundary
  // (1, 0, 0), way (0, -1, 0) and an orientation that is not negative, the product is 1 and the
  // side +1. Near 0 the contact runs along the boundary and the end is dropped.
  const double across = (end.boundary->orientation < 0 ? -1 : 1) * ((ways[0] ^ along) * own.N);
  end.side = across > tolerance_.AngleEpsilon() ? 1 : across < -tolerance_.AngleEpsilon() ? -1 : 0;
  if (end.side == 0) return false;
  // Where a blend folds, its contact has no direction. Directions closer than this already continue each other.
  if (isTooLarge || std::atan2((ways[0] ^ ways[1]).Norm(), ways[0] * ways[1]) < angle_) return true;
  const bool comesBefore = end.side < 0;
  // The way in comes first in the direction of the arc: the blend's own if it lies before the end,
  // otherwise the neighbour's.
  if (!ComputePlanarCornerModel(ways[comesBefore ? 0 : 1], ways[comesBefore ? 1 : 0], along, own.N, end.corner))
    end.corner = {};
  return true;
}

// Compares the curvature of each support along its contact's track, signed by the side of the
// ball, with that of the ball. For a radius of 2, a curvature of 0.5 gives 1.001 and is too much,
// while 0.499 gives about 0.999 and passes. Bending the other way never counts.
bool G1DeformationBlendData::IsRadiusTooLarge(const Pair& pair, const double* x, const double* tangent) const {
  for (int i = 0; i < 2; ++i) {
    const int on = layout_.contacts[i].param;
    const VekSurface* const surface = pair.sides[i].GetSurface();
    VekLocalAnalysis2D analysis(configuration_, surface, surface->CreateParam(x[on], x[on + 1]));
    // A contact that stands still has no direction in which to measure.
    if (tangent[on] == 0 && tangent[on + 1] == 0) continue;
    const double curvature =
        analysis.GetCurvatureAlongDirection(tangent[on], tangent[on + 1]) * pair.sides[i].GetSide();
    if (curvature * kNarrow * hooks_.GetRadius(x) > 1) return true;
  }
  return false;
}

// All but the boundary's direction are unit vectors of the tangent plane. The ways lead to the apex and away from it.
bool G1DeformationBlendData::ComputePlanarCornerModel(const VekMathVector& in, const VekMathVector& out,
                                                      const VekMathVector& boundary, const VekMathVector& normal,
                                                      G1DeformationCorner& corner) const {
  // Boundary and up are the axes of the helper plane, with the apex at its origin. A place on the
  // boundary therefore has its shift as first parameter.
  const VekMathVector up = normal ^ boundary;
  const double size = kCornerSize * tolerance_.Scale();
  VekGeoFactory* const factory = factory_->GetImplicitFactory();
  std::vector<VekGeometry*> made;
  // Removes the helper geometry on every way out, in reverse order, so that the curves go before
  // the plane they lie on.
  struct Remove {
    VekGeoFactory* factory;
    std::vector<VekGeometry*>& made;
    ~Remove() {
      for (auto geometry = made.rbegin(); geometry != made.rend(); ++geometry) factory->Remove(*geometry);
    }
  } remove{factory, made};
  const auto keep = [&](auto* geometry) {
    made.push_back(geometry);
    return geometry;
  };
  VekPlane* const plane =
      keep(factory->CreatePlane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0)));
  const auto at = [&](const VekMathVector& way, double length) {
    return plane->CreateParam(way * boundary * length, way * up * length);
  };
  const VekSurParam apex = plane->CreateParam(0, 0);
  // Both lines end at the apex, so the second runs against the track. The orientations 1 and -1
  // passed below make up for this.
  VekPCurve* const ways[2] = {keep(factory->CreatePLine(at(in, -size), apex, plane)),
                              keep(factory->CreatePLine(at(out, size), apex, plane))};
  const VekPLine* const across = keep(factory->CreatePLine(at(boundary, -size), at(boundary, size), plane));

  VekListPtrVekCurve curves, rounded;
  VekListPtrVekCrvLimits limits;
  VekCrvLimits ranges[2];
  for (int i = 0; i < 2; ++i) {
    ranges[i] = ways[i]->GetLimits();
    // The list holds pointers, so the ranges must live until the callback has returned.
    curves.Append(ways[i]), limits.Append(&ranges[i]);
  }
  const short orientations[2] = {1, -1};
  callBacks_.ComputePlanarFillet(factory, configuration_, curves, limits, orientations, 90, tolerance_.Resolution(),
                                 rounded);
  const VekPCurve* way = nullptr;
  for (int i = 1; i <= rounded.Size(); ++i) {
    // The result may contain the two lines themselves. They are registered already and must not be
    // removed twice.
    if (!rounded[i] || rounded[i] == ways[0] || rounded[i] == ways[1]) continue;
    keep(rounded[i]);
    if (!way) way = rounded[i]->GetPCurve(plane);
  }
  if (!way || !way->GetKnotVector()) return false;

  const std::unique_ptr<VekIntersectionPCrvPCrv> meeting(VekCreateIntersection(
      factory, configuration_, way, way->GetLimits(), across, across->GetLimits(), VekSkillRunNow));
  // The first meeting of the round way with the boundary is the one used; without any there is no
  // corner.
  meeting->BeginningPoint();
  if (!meeting->NextPoint()) return false;
  VekCrvParam place;
  meeting->GetCurveParam(way, place, 1);
  VekSurParam crossing;
  VekMathVector2D first, second;
  way->EvalUV(place, VekCrvEvalCommand::EvalUpToSecondDerivative, &crossing, &first, &second);
  const VekCrvLimits span = way->GetInternalArcLimits(way->CreateParam(place.GetParam()).GetArc());
  const double speed = std::hypot(first.GetX(), first.GetY());
  if (!(speed > 0)) return false;
  const auto toSpace = [&](const VekMathVector2D& v) { return boundary * v.GetX() + up * v.GetY(); };
  corner.angle = std::atan2((in ^ out).Norm(), in * out);
  corner.shift = crossing.GetParamU();
  // Estimates half the length of the curve's arc from its speed at the crossing: speed 50 over a
  // local range of 0 to 1 gives a reach of 25.
  corner.reach = 0.5 * speed * (span.GetHigh().GetLocalParam() - span.GetLow().GetLocalParam());
  corner.tangent = toSpace(first) / speed;
  // The round way may be parametrized backwards. Turning the tangent is enough, as a second
  // derivative does not change when the direction is reversed.
  if (corner.tangent * (in + out) < 0) corner.tangent = -corner.tangent;
  corner.bend = toSpace(second) / (speed * speed);
  return corner.reach > 0;
}

// Scales the corner down until both blends stay good enough beside it. Both sides try the same sizes and so find the
// same one.
bool G1DeformationBlendData::SearchSetback(G1DeformationArcData& end) const {
  constexpr double kLeastSize = 0.01;
  const double radius = hooks_.GetRadius(end.section.data());
  // Half of the sideways shift that turns the arm by the permitted angle: for a radius of 10 and
  // an angle of 0.01 this is 0.05.
  double most = 0.5 * radius * std::tan(angle_);  // what the arm may turn by, on a plane
  const Pair pairs[2] = {GetPair(end, false), GetPair(end, true)};
  for (const Pair& pair : pairs) {
    const VekSurface* const surface = pair.sides[end.support].GetSurface();
    const VekSurParam place = pair.boundary->GetSurParam(pair.boundary->CreateParam(pair.onBoundary));
    double least, greatest;
    VekLocalAnalysis2D(configuration_, surface, place).GetMinMaxCurvature(least, greatest);
    const double curvature = std::max(std::fabs(least), std::fabs(greatest));
    // A nearly flat surface keeps the limit of the plane, which also avoids dividing by a
    // curvature of 0.
    if (curvature * tolerance_.Scale() <= tolerance_.RelativeEpsilon()) continue;
    const double bend = 1 / curvature;
    // On a curved surface the normal turns too, which leaves less room. With a radius of curvature
    // of 10, a ball of 10 and an angle of 0.01, the limit drops from 0.05 to about 0.025.
    most = std::min(
        most, 0.5 * std::fabs(bend * (std::acos(bend * std::sin(angle_) / (bend + radius)) + angle_ - 0.5 * VekPI)));
  }
  // Scaling divides the bend by the factor, so this size gives the round way the curvature of the
  // ball: a bend of 0.02 and a radius of 10 give 0.2, and the bend becomes 0.1.
  const double size = std::max(kLeastSize, end.corner.bend.Norm() * radius);
  // The shift limit can push the factor below the least size: a shift of 4 with 0.05 allowed gives
  // 0.0125. A shift of 0 needs no limit and must not be divided by.
  end.corner.Scale(end.corner.shift == 0 ? size : std::min(size, most / std::fabs(end.corner.shift)));
  for (; end.corner.reach >= tolerance_.Resolution(); end.corner.Scale(0.5)) {
    bool isGood = true;
    for (const Pair& pair : pairs) {
      VekBlendArc track(layout_.size);
      // Row 1 of the track is the rounded section, with an exact one on each side. Both blends
      // have to pass at the same size, or the corner is halved for both.
      isGood = isGood && BuildHelpTrack(pair, end, track) && CheckQualityAt(track, 1, pair.sides);
    }
    if (isGood) return true;
  }
  return false;
}

// The section at the end between two exact ones of the same blend, where the rounding begins.
bool G1DeformationBlendData::BuildHelpTrack(const Pair& pair, const G1DeformationArcData& end,
                                            VekBlendArc& track) const {
  const int n = layout_.unknowns, on = layout_.contacts[end.support].param;
  const VekMathIntervalND domain = GetDomain(pair.sides);
  const std::unique_ptr<VekConnectEquation> equation = hooks_.CreateEquation(pair.sides);
  const std::unique_ptr<VekConnectInterpol> sections = hooks_.CreateInterpolator(pair.sides, *equation, domain);
  std::vector<double> middle = end.section, forward(static_cast<size_t>(n));
  // The contact's parameters are taken from the pair's own boundary curve, since for the neighbour
  // those in end.section belong to another surface.
  const VekSurParam place = pair.boundary->GetSurParam(pair.boundary->CreateParam(pair.onBoundary));
  place.GetParams(middle[size_t(on)], middle[size_t(on) + 1]);
  if (equation->EvalTangent(middle.data(), forward.data()) != VekMathOK) return false;
  const VekBlendContact contact = pair.sides[end.support].Eval(&middle[size_t(on)], false);
  const VekMathVector way = contact.GetWay(&forward[size_t(on)]);
  // The reach is a length of the contact's way, the step a multiple of the tangent: a reach of 0.3
  // with a way of 0.6 gives 0.5. The sign makes the track run like the rounded corner.
  const double sense = way * end.corner.tangent < 0 ? -1 : 1, step = sense * end.corner.reach / way.Norm();

  std::vector<double> X(static_cast<size_t>(layout_.size)), dX(X.size()), d2X(X.size()), last;
  double param = 0;
  for (int k = -1; k <= 1; ++k) {
    double offset = 0;
    for (int c = 0; c < n; ++c) {
      X[size_t(c)] = middle[size_t(c)] + k * step * forward[size_t(c)];
      // Describes the plane through the guessed section, across the tangent. Solving within it
      // corrects the section without letting it slide along the track.
      offset -= X[size_t(c)] * forward[size_t(c)];
    }
    if (equation->SolveOnHyperPlane(domain, forward.data(), offset, X.data()) != VekMathOK ||
        equation->EvalTangent(X.data(), dX.data()) != VekMathOK)
      return false;
    double product = 0, square = 0;
    for (int c = 0; c < n; ++c) product += dX[size_t(c)] * forward[size_t(c)];
    // Tangents are turned to point the way in which the rows follow each other.
    for (int c = 0; c < n; ++c) dX[size_t(c)] *= product * sense < 0 ? -1 : 1;
    // Has to come before SetEndPointState, which reads the speed of the contact point from the
    // completed row.
    sections->CompleteRow(X.data(), dX.data(), d2X.data());
    // The parameter grows by the distance between successive sections in the unknowns. The first
    // row has no predecessor and stays at 0.
    for (int c = 0; c < n && k >= 0; ++c) square += (X[size_t(c)] - last[size_t(c)]) * (X[size_t(c)] - last[size_t(c)]);
    param += std::sqrt(square);
    // Stored before the middle section is bent, so that the distances are those between the exact
    // sections.
    last = X;
    if (k == 0) SetEndPointState(pair, end, X.data(), dX.data(), d2X.data());
    track.AddRow(param, X.data(), dX.data(), d2X.data());
  }
  return true;
}
