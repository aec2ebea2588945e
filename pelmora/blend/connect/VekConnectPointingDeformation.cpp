/*
 * Bends the end of a blend arc so that both contacts run together into one given point. Run works
 * on its own copy of the arc, settles the point, finds where the arc comes nearest to it and turns
 * the arc so that this lies towards the high end. FindLimit then proposes where to begin, and
 * BendFrom cuts the arc there, appends new sections and checks them, until one limit passes. These
 * steps share arc_, point_, start_, nearest_ and edge_, so their order matters. The caller's arc
 * changes only on success.
 */
#include "VekConnectPointingDeformation.h"

#include <algorithm>
#include <cmath>

#include "VekBisect.h"
#include "VekBlendDrift.h"
#include "VekBlendLayout.h"
#include "VekBlendTwists.h"
#include "VekConnectInterpol.h"
#include "VekFindPeak.h"
#include "VekGeoFactory.h"
#include "VekGuard.h"
#include "VekMathConstants.h"
#include "VekMathSmallLinear.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPointingEdge.h"
#include "VekSetOfCrvParams.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/framework/VekGeoUtility.h"

namespace {

constexpr double kDegree = VekPI / 180;
// Samples between two rows when a distance along the arc is measured.
constexpr int kPerInterval = 16;
// The sections of bent contacts may be tilted so far.
constexpr double kMostTilt = 0.25 * kDegree;
// Each level halves a stretch, so the bent end gets at most 2^10 = 1024 sections.
constexpr int kSectionDepth = 10;
// In model units of scale 1: how far the point may lie beside a support.
constexpr double kMaxGap = 0.1;
// In resolutions: the shortest bent end, the farthest edge that counts as the point's, and a step along it.
constexpr double kLeastLength = 20, kOnEdge = 10, kEdgeStep = 100;
// Cosines of 5 and 10 degrees: how straight a contact must head for the point, and one that comes round in a bend.
constexpr double kStraight = 0.9961946980917455, kBent = 0.984807753012208;
// Supports that part by less are tangent.
constexpr double kParallel = 1e-4 * kDegree;
// How steeply a contact that would cross the edge leaves it instead.
constexpr double kTilt = 0.05;
// Squared curvature of a contact, in model units of scale 1, above which nothing may begin.
constexpr double kMaxSquareCurvature = 400;

}  // namespace

VekConnectPointingDeformation::VekConnectPointingDeformation(VekGeoFactory* factory,
                                                             VekSoftwareConfiguration* configuration,
                                                             VekConnectInterpol& sections)
    : configuration_(configuration),
      tolerance_(factory->GetToleranceObject()),
      sides_(sections.GetSides()),
      arc_(sections.GetLayout().size),
      factory_(factory),
      sections_(sections),
      layout_(sections.GetLayout()),
      path_(layout_.unknowns) {}

VekConnectPointingDeformation::~VekConnectPointingDeformation() = default;

// A null edge_ means that no edge restricts the contacts. PlaceObjective can drop the edge during
// a Run, so set it again before another Run that needs it.
void VekConnectPointingDeformation::SetSpineLimit(const VekEdgeCurve* edge, const short* forbidden) {
  edge_ = std::make_unique<VekPointingEdge>(factory_, configuration_, edge, forbidden, sides_.begin());
  if (!edge_->IsOnSupports()) edge_.reset();
}

// If the limits run out, the result is the code of the first bend that failed; the code of
// FindLimit is returned only when no bend was tried.
VekPointingDiagnostic VekConnectPointingDeformation::Run(VekBlendArc& arc, double start, const double* objective) {
  arc_ = arc, start_ = start, length_ = 0;
  objective_.assign(static_cast<size_t>(layout_.size), 0);
  std::copy_n(objective, layout_.unknowns, objective_.begin());
  // The caller's curves have their own parameters, the sides nearly lengths.
  const auto convert = [&](bool toSides) {
    for (int i = 0; i < sides_.GetNumber(); ++i)
      if (const double scale = sides_[i].GetParamScale(); scale != 1)
        arc_.MultiplyColumn(sides_.GetParam(i), toSides ? scale : 1 / scale);
  };
  convert(true);
  sides_.ToSides(objective_.data());
  PlaceObjective();

  double nearest[2];
  for (int i = 0; i < 2; ++i) nearest[i] = FindNearest(i);
  nearest_ = 0.5 * (nearest[0] + nearest[1]);
  FitParamsToArc();
  const bool isReversed = start_ > nearest_;
  // Cutting and appending happen at the high end. With length 10, start 7 and nearest 2 the arc is
  // reversed, and they become 3 and 8.
  if (isReversed) {
    arc_.Reverse();
    start_ = arc_.GetLength() - start_, nearest_ = arc_.GetLength() - nearest_;
  }
  // Both contacts end in the point already, so there is nothing to bend. Simplify goes on even
  // then, since it looks for fewer rows.
  if (!isSimplifying_ &&
      std::max(GetDistance(0, arc_.GetLength()), GetDistance(1, arc_.GetLength())) <= tolerance_.Resolution())
    return VekPointingNotPertinent;

  // Takes the first limit from which the end is good.
  const VekBlendArc whole = arc_;
  VekPointingDiagnostic failure = VekPointingSucceeded;
  for (int attempt = 0;; ++attempt) {
    double limit;
    if (const VekPointingDiagnostic code = FindLimit(limit, attempt); code != VekPointingSucceeded)
      return failure == VekPointingSucceeded ? code : failure;
    const VekPointingDiagnostic code = BendFrom(limit);
    if (code == VekPointingSucceeded) break;
    if (failure == VekPointingSucceeded) failure = code;
    // The failed bend has cut arc_ and appended to it, but FindLimit must measure the next limit
    // on the whole arc.
    arc_ = whole;
  }
  if (isReversed) arc_.Reverse();
  convert(false);
  arc = std::move(arc_);
  return VekPointingSucceeded;
}

VekPointingDiagnostic VekConnectPointingDeformation::BendFrom(double limit) {
  CutAt(limit);
  const int row = arc_.GetNumberOfRows() - 1;
  // CutAt may have kept a row near the limit instead, so the real end is read back.
  limit = arc_.GetLength();
  length_ = 0.5 * (GetDistance(0, limit) + GetDistance(1, limit));
  AppendPoint();
  if (!CheckQuality(row)) return VekPointingFailedQuality;
  // Twists are looked for in the new sections alone, so one that lies before the limit does not
  // count against the bend.
  VekBlendArc bent = arc_.GetRange(limit, arc_.GetLength(), tolerance_.Epsg());
  bent.ShiftToZero();
  if (!VekFindTwists(bent, layout_, sides_, tolerance_, configuration_).empty()) return VekPointingFailedTwist;
  // Index 1 stands for the high end, where the point was appended, so this has to be set before
  // Run turns the arc back.
  arc_.pointing.isBent[1] = true, arc_.pointing.reach[1] = arc_.GetLength() - limit;
  return VekPointingSucceeded;
}

// Bends a copy and keeps it only if that saves rows: 12 rows that become 9 are taken, 12 that stay
// 12 are not pertinent. While isSimplifying_ is set, CheckQuality limits the sharpness by
// UpperAngle.
VekPointingDiagnostic VekConnectPointingDeformation::Simplify(VekBlendArc& arc, double start, const double* objective) {
  VekBlendArc bent = arc;
  isSimplifying_ = true;
  const VekPointingDiagnostic diagnostic = Run(bent, start, objective);
  isSimplifying_ = false;
  if (diagnostic != VekPointingSucceeded) return diagnostic;
  if (bent.GetNumberOfRows() >= arc.GetNumberOfRows()) return VekPointingNotPertinent;
  arc = std::move(bent);
  return diagnostic;
}

// --- The point

void VekConnectPointingDeformation::PlaceObjective() {
  const auto place = [&] {
    VekMathVector sum;
    for (int i = 0; i < 2; ++i) sum += sides_.EvalPoint(i, objective_.data());
    point_ = VekMathPoint() + sum * 0.5;
  };
  place();
  if (MoveOntoSmoothBoundaries()) {
    edge_.reset();
    place();
  } else if (edge_) {
    if (MoveOntoEdge())
      place();
    else
      edge_.reset();
  }
}

// False when the point is not on the edge, or the blend runs across it.
bool VekConnectPointingDeformation::MoveOntoEdge() {
  double distance, starts[2];
  const double param = edge_->FindNearest(point_, distance), epsilon = tolerance_.Epsg();
  if (distance > kOnEdge * tolerance_.Resolution()) return false;
  std::vector<double> row(static_cast<size_t>(layout_.size));
  arc_.Eval(start_, row.data());
  for (int i = 0; i < 2; ++i)
    starts[i] = edge_->FindNearest(VekMathPoint() + VekMathVector(&row[size_t(layout_.contacts[i].point)]), distance);
  // At the start one contact lies beside the low end of the edge and the other beside the high
  // end, so the blend crosses the edge.
  for (int i = 0; i < 2; ++i)
    if (std::fabs(starts[i] - edge_->GetLow()) < epsilon && std::fabs(starts[1 - i] - edge_->GetHigh()) < epsilon)
      return false;
  edge_->GetContacts(FindSharpEnd(param, 0.5 * (starts[0] + starts[1])), objective_.data());
  return true;
}

// Where the supports go on in each other beside the edge there is nothing to blend. Moves the point towards the start
// until they part.
double VekConnectPointingDeformation::FindSharpEnd(double param, double start) const {
  if (GetOzmLevel(configuration_, "VekConnectStablePointingDeformation::RunOperator") <
      VekOzmVersionLevel_Fillet_StablePointingDeformationMoveObjective)
    return param;
  const auto isFlat = [&](double place) {
    double uv[4];
    edge_->GetContacts(place, uv);
    VekMathVector normals[2];
    for (int i = 0; i < 2; ++i) {
      const VekBlendContact contact = sides_[i].Eval(uv + 2 * i, false);
      normals[i] = contact.N * sides_[i].GetSide();
    }
    // atan2 stays accurate for tiny angles, where an arc cosine would lose them. Opposite normals
    // give 180 degrees and do not count as flat.
    return std::atan2((normals[0] ^ normals[1]).Norm(), normals[0] * normals[1]) <= kParallel;
  };
  // The step is turned into the edge's parameter and given the sign that leads to the start. With
  // flat places after one, two and three steps and a sharp one after four, the bisection runs
  // between three and four.
  const double step = std::copysign(kEdgeStep * tolerance_.Resolution() / edge_->GetParamScale(), start - param);
  double flat = param, sharp = param + step;
  for (; isFlat(sharp); sharp += step) {
    if ((start - sharp) * step <= 0) return param;  // flat as far as the start: no better place
    flat = sharp;
  }
  if (flat == param) return param;
  return VekBisect(flat, sharp, isFlat).inside;
}

// A boundary that is the edge between the supports itself, and smooth: the blend ends where they meet most smoothly.
bool VekConnectPointingDeformation::MoveOntoSmoothBoundaries() {
  if (!boundaries_ || !sides_[0].GetSurface() || !sides_[1].GetSurface() ||
      GetOzmLevel(configuration_, "VekConnectStablePointingDeformation::RunOperator") <
          VekOzmVersionLevel_ConstantConnect_MovePPAlongSmoothCrv2)
    return false;
  for (const auto& boundary : *boundaries_) {
    const int support = boundary->support;
    const bool isShared = std::any_of(boundaries_->begin(), boundaries_->end(), [&](const auto& other) {
      return other->neighbour && other->neighbour == boundary->boundary;
    });
    if (!isShared || !boundary->neighbour || support < 0 || support > 1 ||
        (edge_ && edge_->GetCurve(support) == boundary->boundary))
      continue;
    const VekPCurve* const curves[2] = {boundary->boundary, boundary->neighbour};
    const int on[2] = {layout_.contacts[support].param, layout_.contacts[1 - support].param};
    bool isOn = true;
    for (int i = 0; i < 2; ++i) {
      const VekSurface* const surface = sides_[i == 0 ? support : 1 - support].GetSurface();
      VekSetOfCrvParams places;
      isOn = isOn && curves[i]->GetSurface() == surface &&
             VekGeoUtility::PCurveContainsSurParam(
                 factory_, configuration_, curves[i],
                 surface->CreateParam(objective_[size_t(on[i])], objective_[size_t(on[i]) + 1]), places, tolerance_);
    }
    if (!isOn) continue;
    VekCrvParam params[2];
    const VekCrvLimits limits =
        boundary->neighbourLimits.IsEmpty() ? boundary->neighbour->GetLimits() : boundary->neighbourLimits;
    bool isFound = false;
    // Curves that part elsewhere have no such place.
    VekTry([&] {
      isFound = VekGeoUtility::FindMinimalAngle(factory_, configuration_, curves[0], boundary->GetLimits(), curves[1],
                                                limits, params[0], params[1]) != 0;
    });
    // A boundary that holds the point but yields no smoothest place ends the search; the rest of
    // the list is not tried.
    if (!isFound) return false;
    for (int i = 0; i < 2; ++i) {
      const VekSurParam place = curves[i]->GetSurParam(params[i]);
      place.GetParams(objective_[size_t(on[i])], objective_[size_t(on[i]) + 1]);
    }
    return true;
  }
  return false;
}

// The same place can have other parameters: at a pole one of them is arbitrary, and on a seam there are two. The point
// gets those with which the contact arrives.
void VekConnectPointingDeformation::FitParamsToArc() {
  for (int i = 0; i < 2; ++i) {
    const VekSurface* const surface = sides_[i].GetSurface();
    if (!surface) continue;
    const int on = layout_.contacts[i].param;
    double* const uv = &objective_[size_t(on)];
    const VekBlendContact contact = sides_[i].Eval(uv, false);
    // A derivative that vanishes marks a parameter that does not move the place. It takes the
    // arc's value at nearest_, unless both vanish: then neither is changed.
    const bool isFree[2] = {contact.Pu.SquareNorm() < tolerance_.SquareEpsg(),
                            contact.Pv.SquareNorm() < tolerance_.SquareEpsg()};
    double low[2], high[2];
    surface->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    for (int k = 0; k < 2; ++k) {
      const double there = arc_.Eval(nearest_, on + k), given = uv[k];
      if (isFree[k] && !isFree[1 - k]) uv[k] = there;
      if (isFree[k]) continue;
      // Tries one full width of the limits towards the arc. With limits 0 to 360, 360 given and 5
      // on the arc, 360 becomes 0, which is nearer to 5. The move is kept only if the surface has
      // the same point there, so an open surface keeps the given value.
      uv[k] += there < given ? low[k] - high[k] : high[k] - low[k];
      const bool isSame = (sides_[i].EvalPoint(uv) - contact.P).SquareNorm() <= tolerance_.SquareResolution();
      if (!isSame || std::fabs(uv[k] - there) >= std::fabs(given - there)) uv[k] = given;
    }
  }
}

// --- Along the arc

double VekConnectPointingDeformation::GetDistance(int support, double t) const {
  double square = 0;
  for (int c = 0; c < 3; ++c) {
    const double d = arc_.Eval(t, layout_.contacts[support].point + c) - point_[c];
    square += d * d;
  }
  return std::sqrt(square);
}

// The place whose contact is nearest to the point. Where both ends of a closed arc are equally near, the one that is
// farther from the start.
double VekConnectPointingDeformation::FindNearest(int support) const {
  // The distance can have several minima along the arc, so samples pick one first, and the peak
  // search then refines it within one sample to each side.
  double best = 0, distance = GetDistance(support, 0), step = 0;
  for (int i = 0; i + 1 < arc_.GetNumberOfRows(); ++i) {
    const double length = (arc_.GetParam(i + 1) - arc_.GetParam(i)) / kPerInterval;
    for (int k = 1; k <= kPerInterval; ++k) {
      const double t = k == kPerInterval ? arc_.GetParam(i + 1) : arc_.GetParam(i) + k * length;
      if (const double d = GetDistance(support, t); d < distance) best = t, distance = d, step = length;
    }
    // While the start is the best sample no step has been set, and the search below would have an
    // empty range.
    if (i == 0 && best == 0) step = length;
  }
  const double end = arc_.GetLength();
  const double found = VekFindPeak([&](double t) { return -GetDistance(support, t); }, std::max(0., best - step),
                                   std::min(end, best + step), 60);
  const double epsilon = tolerance_.Epsg();
  if (found > epsilon && found < end - epsilon) return found;
  // With length 10 and start 7, equally near ends are 7 and 3 away from the start, so 0 is chosen.
  if (std::fabs(GetDistance(support, 0) - GetDistance(support, end)) <= epsilon)
    return end - start_ <= start_ ? 0 : end;
  return found <= epsilon ? 0 : end;
}

// Walks from nearest_ back towards start_ until each contact is `distance` away from the point,
// and gives the mean of the two places: 8 and 8.4 make 8.2. False when a contact is that far away
// at nearest_ already, or still nearer at start_. Needs start_ <= nearest_, which Run ensures.
bool VekConnectPointingDeformation::FindPlaceAt(double distance, double& t) const {
  double sum = 0;
  for (int support = 0; support < 2; ++support) {
    if (GetDistance(support, nearest_) >= distance) return false;
    double near = nearest_, far = nearest_;
    for (int i = arc_.GetInterval(nearest_); GetDistance(support, far) < distance;) {
      if (far <= start_) return false;
      near = far;
      const double step = (arc_.GetParam(i + 1) - arc_.GetParam(i)) / kPerInterval;
      far = std::max(start_, near - step);
      if (far <= arc_.GetParam(i) && i > 0) --i;
    }
    sum += 0.5 * VekBisect(near, far, [&](double t) { return GetDistance(support, t) < distance; }).outside;
  }
  t = sum;
  return true;
}

bool VekConnectPointingDeformation::IsHeadingForPoint(double t, double cosine) const {
  std::vector<double> row(static_cast<size_t>(layout_.size)), d1(row.size()), d2(row.size());
  arc_.Eval(t, row.data(), d1.data(), d2.data());
  VekMathVector contacts[2];
  for (int i = 0; i < 2; ++i) {
    const size_t at = static_cast<size_t>(layout_.contacts[i].point);
    contacts[i] = VekMathVector(&row[at]);
    const VekMathVector along(&d1[at]), bend(&d2[at]), way = point_ - (VekMathPoint() + contacts[i]);
    const double speed = along.Norm(), product = along * way;
    if (!(product >= cosine * speed * way.Norm()) || !(speed > 0)) return false;
    // The curvature |r' x r''| / |r'|^3 does not depend on how fast the parameter runs. The limit
    // of 400 for its square allows radii down to 1/20 at scale 1.
    const double curvature = (along ^ bend).Norm() / (speed * speed * speed);
    if (curvature * curvature * tolerance_.SquareScale() > kMaxSquareCurvature) return false;
    if (!edge_) continue;
    double beside;
    const double distance = edge_->GetDistance(i, &row[size_t(layout_.contacts[i].param)], beside);
    if (edge_->IsForbidden(i, distance) || std::fabs(distance) < 0.5 * tolerance_.Resolution()) return false;
  }
  return (contacts[0] - contacts[1]).SquareNorm() >= tolerance_.SquareResolution();
}

// --- The bent end

// The last section that stays: corrected onto the blend, unless one is there already.
void VekConnectPointingDeformation::CutAt(double limit) {
  int row = arc_.GetInterval(limit);
  const int before = row;
  if (sections_.AddPointAtParam(row, limit - arc_.GetParam(row), arc_.params, arc_.points, arc_.d1, arc_.d2)) {
    // The new row moves the later ones up: inserted as row 3, it turns an initRow of 3 into 4 and
    // leaves 2 as it is.
    arc_.initRow += arc_.initRow >= row;
  } else {
    row = limit - arc_.GetParam(before) < arc_.GetParam(before + 1) - limit ? before : before + 1;
  }
  arc_.CutBehind(row);
}

// Completes a section whose arms need not have the blend's radius.
void VekConnectPointingDeformation::Complete(double* row, double* d1, double* d2) const {
  sections_.CompleteSection(row, d1, d2);
  if (layout_.angle < 0) return;
  VekBlendMotion arms[2];
  for (int i = 0; i < 2; ++i) {
    const int at = layout_.contacts[i].point;
    arms[i] = {VekMathVector(row + at) - VekMathVector(row + layout_.centre),
               VekMathVector(d1 + at) - VekMathVector(d1 + layout_.centre),
               VekMathVector(d2 + at) - VekMathVector(d2 + layout_.centre)};
  }
  double angle[3];
  if (VekSectionAngle(arms[0], arms[1], angle)) {
    row[layout_.angle] = angle[0], d1[layout_.angle] = angle[1], d2[layout_.angle] = angle[2];
  } else if (arms[0].value * arms[1].value > 0) {
    // The section is closed: its width was as much as its contacts have moved towards each other since.
    row[layout_.angle] = d2[layout_.angle] = 0;
    // Contacts that approach each other at 0.5 on arms of length 2 give -0.25, negative because
    // the angle shrinks to 0 here.
    d1[layout_.angle] = -(arms[0].first - arms[1].first).Norm() / arms[0].value.Norm();
  }
}

// Lays path_ from the last row to the objective and turns it into sections. The limit must be the
// last row by now. The path takes over that row's first and second derivatives, so the bend joins
// on smoothly, and its second derivatives at the point are 0.
void VekConnectPointingDeformation::AppendPoint() {
  const int last = arc_.GetNumberOfRows() - 1, size = layout_.size, unknowns = layout_.unknowns;
  const std::vector<double> row(arc_.points[last], arc_.points[last] + size), d1(arc_.d1[last], arc_.d1[last] + size),
      d2(arc_.d2[last], arc_.d2[last] + size), none(row.size());
  // Both contacts go straight in the parameters of their supports, and arrive together: their speeds are proportional
  // to their ways. Beside an edge that runs into the surface, the contact there goes on in its bend.
  const bool isBent = sides_[0].GetCurve() && !IsHeadingForPoint(arc_.GetLength(), kStraight) &&
                      GetOzmLevel(configuration_, "VekConnectStablePointingDeformation::RunOperator") >=
                          VekOzmVersionLevel_Fillet_StablePointingDeformationCrvSur2;
  std::vector<double> tangent(row.size());
  double way[2], speed[2], square[2], norm = 0;
  for (int i = 0; i < 2; ++i) {
    const VekBlendLayout::Contact& contact = layout_.contacts[i];
    const int n = sides_[i].GetNumberOfParams();
    std::vector<double> chord(static_cast<size_t>(n));
    for (int k = 0; k < n; ++k)
      chord[size_t(k)] = objective_[size_t(contact.param + k)] - row[size_t(contact.param + k)];
    const double length = VekMathNorm(n, chord.data()), pace = n > 0 ? VekMathNorm(n, &d1[size_t(contact.param)]) : 0;
    for (int k = 0; k < n; ++k) tangent[size_t(contact.param + k)] = length > 0 ? chord[size_t(k)] * pace / length : 0;
    if (isBent && sides_[i].GetSurface() && length > 0) {
      double along = 0;
      for (int k = 0; k < n; ++k) along += chord[size_t(k)] * d1[size_t(contact.param + k)] / length;
      // Mirrors the start direction at the chord, as in an arc of a circle. Chord (2, 0) and start
      // (1, 1) give an `along` of 1 and the tangent (1, -1), with the same pace.
      for (int k = 0; k < n; ++k)
        tangent[size_t(contact.param + k)] = 2 * along * chord[size_t(k)] / length - d1[size_t(contact.param + k)];
    }
    way[i] = GetDistance(i, arc_.GetLength());
    speed[i] = VekMathVector(&d1[size_t(contact.point)]).Norm();
    square[i] = pace * pace, norm += square[i];
  }
  norm = std::sqrt(norm);
  // way / speed is the time a contact needs at its present speed, and across holds these times
  // multiplied by both speeds. length is their root mean square, weighted by the squared paces.
  // The factors below scale each end pace by its time and keep the joint norm. With paces and
  // speeds of 1 and ways of 2 and 4, across is 2 and 4, sum 4.47, length 3.16, and the factors are
  // 0.63 and 1.26.
  const double across[2] = {way[0] * speed[1], way[1] * speed[0]};
  const double sum = std::sqrt(square[0] * across[0] * across[0] + square[1] * across[1] * across[1]);
  const double length = sum / (speed[0] * speed[1] * norm);
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < sides_[i].GetNumberOfParams(); ++k)
      tangent[size_t(layout_.contacts[i].param + k)] *= across[i] * norm / sum;
  for (int k = 0; k < unknowns; ++k) {
    bool isContact = false;
    for (int i = 0; i < 2; ++i)
      isContact = isContact ||
                  (k >= layout_.contacts[i].param && k < layout_.contacts[i].param + sides_[i].GetNumberOfParams());
    if (!isContact) tangent[size_t(k)] = (objective_[size_t(k)] - row[size_t(k)]) / length;
  }

  const auto follow = [&] {
    path_ = VekBlendArc(unknowns);
    path_.AddRow(0, row.data(), d1.data(), d2.data());
    path_.AddRow(length, objective_.data(), tangent.data(), none.data());
  };
  // TurnAlongEdge samples path_, so a first path has to exist; the second one takes up the turned
  // tangents.
  follow();
  if (edge_) {
    TurnAlongEdge(d1.data(), tangent.data());
    follow();
  }
  // Shifts the parameters of path_, which begin at 0, to those of arc_. It has to be read before
  // sections are added, as the length grows with them.
  begin_ = arc_.GetLength();
  AddSections(0, length, kSectionDepth);

  // The end itself: both contacts in the point.
  const int end = arc_.GetNumberOfRows() - 1;
  // The supports can give slightly different places for the end, so both contacts get point_
  // itself, and the angle is set to exactly 0.
  for (const VekBlendLayout::Contact& contact : {layout_.contacts[0], layout_.contacts[1]})
    for (int c = 0; c < 3; ++c) arc_.points.SetCoordAtPoint(end, contact.point + c, point_[c]);
  if (layout_.angle >= 0) arc_.points.SetCoordAtPoint(end, layout_.angle, 0);
}

// Where a contact would get to the forbidden side of the edge on its way, it arrives along the edge instead.
void VekConnectPointingDeformation::TurnAlongEdge(const double* before, double* tangent) const {
  double distance;
  double uv[4];
  VekMathVector2D directions[2];
  edge_->GetContacts(edge_->FindNearest(point_, distance), uv, directions);
  std::vector<double> row(static_cast<size_t>(layout_.unknowns));
  // The samples reach from 0 to 9 tenths of the path. The end is left out, since it is the point
  // on the edge.
  constexpr int kSamples = 10;
  for (int i = 0; i < 2; ++i) {
    const size_t on = static_cast<size_t>(layout_.contacts[i].param);
    bool crosses = false;
    double along, first = 0;
    for (int k = 0; k < kSamples; ++k) {
      path_.Eval(path_.GetLength() * k / kSamples, row.data());
      crosses = edge_->IsForbidden(i, edge_->GetDistance(i, &row[on], along)) || crosses;
      if (k == 0) first = along;
    }
    if (!crosses) continue;
    double end;
    edge_->GetDistance(i, uv + 2 * i, end);
    const VekMathVector2D& e = directions[i];
    const double size = std::hypot(e.GetX(), e.GetY()), sense = first < end ? 1 : -1;
    const double tilt = kTilt * edge_->GetForbidden(i);
    // Runs along the edge in the direction of travel, with a small part across it. For e = (2, 0),
    // sense 1 and GetForbidden 1 this is (1, -0.05). Dividing by its length below lets the contact
    // arrive at the pace with which it set out.
    const double turned[2] = {(sense * e.GetX() + tilt * e.GetY()) / size, (sense * e.GetY() - tilt * e.GetX()) / size};
    const double pace = VekMathNorm(2, before + on) / std::hypot(turned[0], turned[1]);
    for (size_t k = 0; k < 2; ++k) tangent[on + k] = turned[k] * pace;
  }
}

// Sections from one place of the path to another, as many as it takes to keep their contacts on the supports.
void VekConnectPointingDeformation::AddSections(double from, double to, int depth) {
  // The row for `from` must be the last one in arc_, as a call appends just the one for `to`. The
  // interpolation between them is compared with completed sections at 1/4, 1/2 and 3/4, and one
  // that is off halves the stretch.
  std::vector<double> row(static_cast<size_t>(layout_.size)), d1(row.size()), d2(row.size()), between(row.size());
  path_.Eval(to, row.data(), d1.data(), d2.data());
  Complete(row.data(), d1.data(), d2.data());
  arc_.AddRow(begin_ + to, row.data(), d1.data(), d2.data());
  if (depth == 0) return;
  const double length = kVekArcLengthError * tolerance_.Resolution();
  bool isGood = true;
  for (int k = 1; k < 4 && isGood; ++k) {
    const double t = from + 0.25 * k * (to - from);
    path_.Eval(t, row.data(), d1.data(), d2.data());
    sections_.CompleteSection(row.data(), d1.data(), d2.data());
    arc_.Eval(begin_ + t, between.data());
    const auto isOff = [&](size_t at, double most) {
      return (VekMathVector(&row[at]) - VekMathVector(&between[at])).Norm() > most;
    };
    const size_t contacts[2] = {size_t(layout_.contacts[0].point), size_t(layout_.contacts[1].point)};
    isGood = !isOff(contacts[0], length) && !isOff(contacts[1], length);
    if (layout_.centre < 0) continue;
    const size_t centre = static_cast<size_t>(layout_.centre);
    // With a radius of 10 the centre may be off by 10 * 0.25 degrees in radians = 0.044, or by the
    // contacts' tolerance if that is larger.
    const double radius = (VekMathVector(&row[centre]) - VekMathVector(&row[contacts[0]])).Norm();
    isGood = isGood && !isOff(centre, std::max(length, kMostTilt * radius));
  }
  if (isGood) return;
  // Takes back the row for `to`, which the second half adds again. The halves must run in this
  // order, because rows are appended by rising parameter.
  arc_.CutBehind(arc_.GetNumberOfRows() - 2);
  const double middle = 0.5 * (from + to);
  AddSections(from, middle, depth - 1), AddSections(middle, to, depth - 1);
}

// From the interval before the limit on.
bool VekConnectPointingDeformation::CheckQuality(int limit) const {
  double gap = 0, sharpness = 0;
  for (int i = std::max(0, limit - 1); i + 1 < arc_.GetNumberOfRows(); ++i)
    ComputeMaxGapAndSharpnessOnArc(arc_, i, layout_, sides_, tolerance_.Resolution(), gap, sharpness);
  if (gap > kMaxGap * tolerance_.Scale() || sharpness > (isSimplifying_ ? tolerance_.UpperAngle() : GetMaxSharpness()))
    return false;
  // The last row is left out, for it lies in the point on the edge. Between, a contact may stand
  // up to one resolution on the forbidden side.
  for (int row = limit + 1; edge_ && row + 1 < arc_.GetNumberOfRows(); ++row)
    for (int i = 0; i < 2; ++i) {
      double along;
      const double distance = edge_->GetDistance(i, arc_.points[row] + layout_.contacts[i].param, along);
      if (edge_->IsForbidden(i, distance) && std::fabs(distance) > tolerance_.Resolution()) return false;
    }
  return true;
}

// --- The two ways to choose the limit

double VekConnectStablePointingDeformation::GetMaxSharpness() const {
  return (GetOzmLevel(configuration_, "VekConnectStablePointingDeformation::RunOperator") <
                  VekOzmVersionLevel_Fillet_StablePointingDeformationOnly
              ? 5
              : 10) *
         kDegree;
}

// Candidates are distances from the point, tried from short to long within each range. A call
// repeats the whole search, and `attempt` counts down over the good ones: with 2, the third good
// distance is taken, be it in the first range or a later one.
VekPointingDiagnostic VekConnectStablePointingDeformation::FindLimit(double& limit, int attempt) {
  constexpr double kShare = 0.3;  // of the way from the start to the point, if that is long enough
  constexpr int kSteps = 30;
  const double least = kLeastLength * tolerance_.Resolution();
  const double whole = 0.5 * (GetDistance(0, start_) + GetDistance(1, start_));
  // Of a way of 100 resolutions 30 are used. Of 50 it would be 15, less than the 20 needed, so all
  // 50 are used, and 10 are too short altogether.
  double most = kShare * whole;
  if (most < least) most = whole;
  if (most < least) return VekPointingFailedMinLength;
  const auto isGood = [&](double length, double cosine) {
    return FindPlaceAt(length, limit) && IsHeadingForPoint(limit, cosine);
  };
  const auto isAnyGood = [&](double from, double to, double cosine) {
    for (int k = 0; k <= kSteps; ++k)
      if (isGood(std::lerp(from, to, double(k) / kSteps), cosine) && attempt-- == 0) return true;
    return false;
  };
  // Finer steps, while the first one is good already.
  double near = most;
  while (near > 2 * least && isGood(least + (near - least) / kSteps, kStraight)) near /= 2;
  // From 200 with a least length of 20, near can come down to 100, 50 and 25, so that the same
  // number of steps lies closer together near the point.
  if (isAnyGood(least, near, kStraight)) return VekPointingSucceeded;
  // Beside an edge that runs into the surface the contact comes round in a bend, and straightens only far away.
  if (!sides_[0].GetCurve()) return VekPointingFailedMaxLength;
  const int level = GetOzmLevel(configuration_, "VekConnectStablePointingDeformation::RunOperator");
  // A distance that was good in the first range can come up again here, and then counts once more.
  if (level >= VekOzmVersionLevel_Fillet_StablePointingDeformationCrvSur2 && isAnyGood(least, most, kBent))
    return VekPointingSucceeded;
  if (level >= VekOzmVersionLevel_StablePointingDeformationCrvSur_MaxLength && isAnyGood(most, whole, kBent))
    return VekPointingSucceeded;
  return VekPointingFailedMaxLength;
}

// Offers a single limit, at an existing row: the one closest before nearest_ from which both
// contacts head for the point, else the row at or before the start, without that test. With rows
// at 0, 2, 4, 6 and 8, nearest_ 7 and start_ 3 it tries 6 and 4, then takes 2.
VekPointingDiagnostic VekFilletSurSurPointingDeformation::FindLimit(double& limit, int attempt) {
  constexpr double kCosine = 0.9;
  if (attempt > 0) return VekPointingFailedMaxLength;
  int first = arc_.GetNumberOfRows() - 1;
  while (first > 0 && arc_.GetParam(first) > nearest_) --first;
  int last = first;
  while (last > 0 && arc_.GetParam(last) > start_) --last;
  for (int row = first; row > last; --row) {
    limit = arc_.GetParam(row);
    if (IsHeadingForPoint(limit, kCosine)) return VekPointingSucceeded;
  }
  limit = arc_.GetParam(last);
  return VekPointingSucceeded;
}
