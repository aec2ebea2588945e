/*
 * Splits the master's border into short chords and measures, from the middle of each, how far a
 * ray into the matter runs before it meets the slave's border. Compute needs its order: the
 * master's total length sets the longest segment, the master's pieces are cut into segments_, the
 * slave's become targets_ with a box tree over them, and then each segment gets its ray. Lines and
 * circles are cut and hit in closed form, free curves by halving and a root search. Both lists are
 * only appended to, so an object serves one call of Compute.
 */
#include "VekClash2DMasterSlaveSegmenter.h"

#include <algorithm>
#include <cmath>

#include "VekBoxTree.h"
#include "VekClash2DContext.h"
#include "VekClashBody.h"
#include "VekHoldsBetween.h"
#include "VekMathInterval.h"
#include "VekPCurve.h"
#include "VekSearchAttributes.h"
#include "VekSignedDistancePLinePCrv.h"
#include "VekSurLimits.h"

using Self = VekClash2DMasterSlaveSegmenter;

// The context and the edges behind the pieces are not owned and must outlive this object. A
// sagitta below Epsg is raised to it, so that a zero in the option does not ask for endlessly fine
// cuts.
Self::VekClash2DMasterSlaveSegmenter(const VekClash2DContext& context, std::vector<Piece> master,
                                     std::vector<Piece> slave, const VekClashRegionSegmentationOption& option)
    : context_(context),
      master_(std::move(master)),
      slave_(std::move(slave)),
      sagitta_(std::max(option.GetSagitta(), context.tolerance->Epsg())),
      maxRelativeLength_(option.GetMaxRelativeLength()) {}
// Defined here because the header only declares VekBoxTree, and the unique_ptr needs the complete
// type to delete it.
Self::~VekClash2DMasterSlaveSegmenter() = default;

void Self::Compute(VekClash2DSegmentationData& data) {
  data.slaveBorder = ComputeBorderLength(slave_);
  maxLength_ = maxRelativeLength_ * ComputeBorderLength(master_);
  // A relative length of 0.1 on a border of 50 allows segments of 5. The negated test also catches
  // a NaN, besides zero and limits shorter than the reach.
  if (!(maxLength_ >= context_.GetReach())) maxLength_ = HUGE_VAL;  // the sagitta alone counts then
  for (const Piece& piece : master_) SegmentBorder(piece);
  CollectTargets();
  for (VekClash2DSegment& segment : segments_) {
    segment.slaveDistance = FindSlaveDistance(segment.point, segment.direction);
    // A segment whose ray meets nothing is missing from both sums too, so masterBorder may be less
    // than the length of the master's pieces.
    if (segment.slaveDistance < 0) continue;
    data.masterBorder += segment.border, data.masterSegments += segment.chord;
    data.segments.push_back(segment);
  }
  data.status = data.segments.empty() ? 2 : 0;
}

// The length of a curve by Simpson's rule on its speed, from mark to mark; exact for lines and circles.
static double GetLength(const VekClashEdge& edge, double from, double to) {
  // Their speed is constant: from 1 to 3 at a speed of 2 gives 4.
  if (edge.GetType() != VekClashEdge::General) return (to - from) * edge.GetSpeed();
  constexpr int kSteps = 8;
  double length = 0;
  for (const VekClashEdge::Chord& chord : edge.GetChords(from, to)) {
    const double step = (chord.t[1] - chord.t[0]) / kSteps;
    for (int i = 0; i < kSteps; ++i) {
      const double t = chord.t[0] + i * step;
      length += step / 6 *
                (edge.EvalTangent2D(t).Norm() + 4 * edge.EvalTangent2D(t + step / 2).Norm() +
                 edge.EvalTangent2D(t + step).Norm());
    }
  }
  return length;
}

double Self::ComputeBorderLength(const std::vector<Piece>& pieces) {
  double length = 0;
  for (const Piece& piece : pieces) length += GetLength(*piece.edge, piece.low, piece.high);
  return length;
}

void Self::SegmentBorder(const Piece& piece) {
  const VekClashEdge& edge = *piece.edge;
  if (edge.GetType() == VekClashEdge::General) return SegmentGeneralBorder(piece);
  const double length = GetLength(edge, piece.low, piece.high);
  // Too short a piece gets no segment, though it has counted in the length that sets maxLength_.
  if (length < context_.GetReach()) return;
  double n = std::max(1.0, std::ceil(length / maxLength_));
  if (edge.GetType() == VekClashEdge::Circle) {
    // Radius 10 and sagitta 0.1 give acos(0.99) = 0.1415, so arcs no longer than 1.415. The cap at
    // 1 makes a quarter turn the longest arc when the sagitta exceeds the radius, so a full circle
    // never becomes one chord without length.
    const double radius = edge.GetRadius(), angle = std::acos(1 - std::min(sagitta_ / radius, 1.0));
    n = std::max(n, std::ceil(length / std::max(angle * radius, context_.GetReach())));
  }
  const double step = (piece.high - piece.low) / n;
  for (int i = 0; i < n; ++i) Add(edge, piece.low + i * step, piece.low + (i + 1) * step, length / n);
}

// Halves until a chord is short enough and the curve strays no more than the sagitta from it.
void Self::SegmentGeneralBorder(const Piece& piece) {
  const VekClashEdge& edge = *piece.edge;
  // Starts with two halves, since the ends of a closed curve coincide and their chord would have
  // no direction. The lower half is on top of the stack, so segments come out in the order of the
  // parameter.
  std::vector<Piece> open{{&edge, 0.5 * (piece.low + piece.high), piece.high},
                          {&edge, piece.low, 0.5 * (piece.low + piece.high)}};
  while (!open.empty()) {
    const Piece one = open.back();
    open.pop_back();
    const double length = GetLength(edge, one.low, one.high);
    const VekMathPoint2D from = edge.EvalPoint2D(one.low);
    const VekMathDirection2D along(edge.EvalPoint2D(one.high) - from);
    // The chord's direction has unit length, so the cross product is the distance from the line
    // through its ends.
    const auto isNear = [&](const VekMathPoint2D& place) { return std::fabs(along ^ (place - from)) <= sagitta_; };
    // A notch in a short arc may lie between these places, but not between the marks.
    const bool isStraight =
        VekHoldsBetween([&](double share) { return isNear(edge.EvalPoint2D(std::lerp(one.low, one.high, share))); }) &&
        std::ranges::all_of(edge.GetChords(one.low, one.high),
                            [&](const VekClashEdge::Chord& chord) { return isNear(chord.ends[1]); });
    // The reach ends the halving even where the curve never looks straight, as at a kink.
    if (length <= context_.GetReach() || (isStraight && length <= maxLength_)) {
      Add(edge, one.low, one.high, length);
      continue;
    }
    const double middle = 0.5 * (one.low + one.high);
    open.push_back({&edge, middle, one.high}), open.push_back({&edge, one.low, middle});
  }
}

void Self::Add(const VekClashEdge& edge, double from, double to, double border) {
  const VekMathPoint2D start = edge.EvalPoint2D(from), end = edge.EvalPoint2D(to);
  const VekMathVector2D chord = end - start;
  // With side 1 a chord (2, 0) gives the direction (0, 1), to its left; a negative sense or matter
  // on the right turns it round. The ray starts on the chord, which for a curve lies a little off
  // the border.
  const int side = edge.GetSense() * (edge.GetBody().IsMatterLeft() ? 1 : -1);
  segments_.push_back(
      {start + 0.5 * chord, VekMathDirection2D(-side * chord[1], side * chord[0]), chord.Norm(), border});
}

void Self::CollectTargets() {
  std::vector<VekMathBox> boxes;
  const auto add = [&](const Piece& piece, const VekClashEdge::Arc& arc, std::initializer_list<VekMathPoint2D> places) {
    // Targets and boxes grow together: the index of a box in the tree is that of its target. The
    // pointer into slave_ stays valid as that vector never changes.
    targets_.push_back({&piece, arc});
    VekMathBox& box = boxes.emplace_back();
    for (const VekMathPoint2D& place : places) box.AddInside(VekMathPoint(place[0], place[1], 0));
    box.Inflate(2 * context_.GetReach());  // hits may pass an end, and lie behind the point
  };
  for (const Piece& piece : slave_) {
    const VekClashEdge& edge = *piece.edge;
    if (edge.GetType() == VekClashEdge::Line) {
      add(piece, {}, {edge.EvalPoint2D(piece.low), edge.EvalPoint2D(piece.high)});
    } else if (edge.GetType() == VekClashEdge::Circle) {
      VekMathPoint low, high;
      // This is the box of the whole edge, even if the piece is only part of it. Too large a box
      // costs a needless test but loses no hit.
      edge.GetBox().GetLow(low), edge.GetBox().GetHigh(high);
      add(piece, {}, {{low[0], low[1]}, {high[0], high[1]}});
    } else {
      const VekPCurve* const curve = edge.GetTransformedPCurve();
      for (const VekClashEdge::Arc& arc : edge.GetPlacedArcs(piece.low, piece.high)) {
        VekSurLimits range;
        curve->GetBoxUV(VekCrvLimits(curve->CreateParam(arc.low, arc.arc), curve->CreateParam(arc.high, arc.arc)),
                        range);
        double u0, v0, u1, v1;
        range.GetExtremities(u0, v0, u1, v1);
        add(piece, arc, {{u0, v0}, {u1, v1}});
      }
    }
  }
  boxes_ = std::make_unique<VekBoxTree>(boxes);
}

// Where a ray enters a box; infinite when it passes it.
static double GetEntry(const VekMathBox& box, const VekMathPoint2D& point, const VekMathDirection2D& direction) {
  VekMathPoint low, high;
  box.GetLow(low), box.GetHigh(high);
  // Starting at 0 gives a point inside the box the entry 0, and a box behind the point an exit
  // before its entry. From (0, 0) along (1, 0), a box from (2, -1) to (4, 1) is entered at 2 and
  // left at 4.
  double entry = 0, exit = HUGE_VAL;
  for (int c = 0; c < 2; ++c) {
    const double to[2] = {low[c] - point[c], high[c] - point[c]};
    // Dividing by zero would give a NaN for a point level with a side of the box.
    if (direction[c] == 0) {
      if (to[0] > 0 || to[1] < 0) return HUGE_VAL;
      continue;
    }
    entry = std::max(entry, std::min(to[0] / direction[c], to[1] / direction[c]));
    exit = std::min(exit, std::max(to[0] / direction[c], to[1] / direction[c]));
  }
  return entry <= exit ? entry : HUGE_VAL;
}

double Self::FindSlaveDistance(const VekMathPoint2D& point, const VekMathDirection2D& direction) const {
  double distance = -1;
  const auto hit = [&](const Target& target) {
    const auto type = target.piece->edge->GetType();
    if (type == VekClashEdge::Line) HitLineBorder(*target.piece, point, direction, distance);
    if (type == VekClashEdge::Circle) HitCircleBorder(*target.piece, point, direction, distance);
    if (type == VekClashEdge::General) HitGeneralBorder(target.arc, point, direction, distance);
  };
  constexpr size_t kFew = 16;
  if (targets_.size() <= kFew) {
    std::ranges::for_each(targets_, hit);
    return distance;
  }
  // The border may have thousands of pieces on the ray: ever more of it is looked at until something is met.
  constexpr double kFarther = 4;
  const VekBoxTree ray({VekMathBox(VekMathPoint(point[0], point[1], 0), VekMathPoint(point[0], point[1], 0))});
  // The lower bound is -1, not 0, so that the first round takes boxes that hold the point. A hit
  // ends the search only if it lies within the reach just covered: one at 0.1 found while looking
  // up to 0.04 may still be beaten by a target entered at 0.05.
  double from = -1, to = context_.GetReach();
  for (bool isMore = true; isMore && (distance < 0 || distance > from); from = to, to *= kFarther) {
    isMore = false;
    VekBoxTree::VisitPairsWhere(
        *boxes_, ray,
        [&](const VekMathBox& box, const VekMathBox&) {
          const double entry = GetEntry(box, point, direction);
          // Only a box that the ray enters farther on calls for another round; without one the
          // loop ends, hit or not.
          isMore = isMore || (entry > to && entry < HUGE_VAL);
          return entry <= to;
        },
        [&](int i, int) {
          const Target& target = targets_[static_cast<size_t>(i)];
          // Boxes entered no later than this were dealt with in an earlier round.
          if (GetEntry((*boxes_)[i], point, direction) > from) hit(target);
          return true;
        });
  }
  return distance;
}

// Keeps the nearest hit in front. A hit slightly behind counts as one at the point itself.
static void Keep(double hit, double near, double& distance) {
  // Raising it to 0 matters, as a negative distance means that nothing was found.
  if (hit >= -near && (distance < 0 || hit < distance)) distance = std::max(hit, 0.0);
}

void Self::HitLineBorder(const Piece& piece, const VekMathPoint2D& point, const VekMathDirection2D& direction,
                         double& distance) const {
  const VekClashEdge& edge = *piece.edge;
  // Crossing both sides of origin + t * D = point + s * direction with the direction removes s.
  // For D = (2, 0) from the origin and a ray from (3, -1) along (0, 1), t = 3 / 2, which is the
  // place (3, 0) at distance 1.
  const double sine = edge.GetDirection() ^ direction;
  if (std::fabs(sine) <= context_.tolerance->RelativeEpsilon() * edge.GetDirection().Norm()) return;
  // The ray may pass an end by a resolution.
  const double t = std::clamp(((point - edge.GetOrigin()) ^ direction) / sine, piece.low, piece.high);
  // After clamping the place may lie off the ray, so its distance sideways has to be checked.
  const VekMathVector2D way = edge.EvalPoint2D(t) - point;
  if (std::fabs(way ^ direction) <= context_.GetReach()) Keep(way * direction, context_.tolerance->Epsg(), distance);
}

void Self::HitCircleBorder(const Piece& piece, const VekMathPoint2D& point, const VekMathDirection2D& direction,
                           double& distance) const {
  const VekClashEdge& edge = *piece.edge;
  const VekMathVector2D toCentre = edge.GetOrigin() - point;
  const double along = toCentre * direction, beside = std::fabs(toCentre ^ direction), radius = edge.GetRadius();
  if (beside > radius) return;
  // A centre 5 ahead and 3 aside with radius 5 gives half = sqrt(2 * 8) = 4, so hits at 1 and 9.
  // The product keeps more digits than a difference of squares when the ray barely grazes the
  // circle.
  const double half = std::sqrt((radius - beside) * (radius + beside));
  // Both are tried, since the nearer may lie behind the point or off the arc.
  for (const double hit : {along - half, along + half}) {
    const double t = edge.GetNearestOnCircle(point + hit * direction, piece.low, piece.high);
    const VekMathVector2D way = edge.EvalPoint2D(t) - point;
    // The nearest place on the piece may be its end, far from the hit on the full circle; it
    // counts only within the reach of that hit, both across and along the ray.
    if (std::fabs(way ^ direction) <= context_.GetReach() && std::fabs(way * direction - hit) <= context_.GetReach())
      Keep(way * direction, context_.tolerance->Epsg(), distance);
  }
}

void Self::HitGeneralBorder(const VekClashEdge::Arc& arc, const VekMathPoint2D& point,
                            const VekMathDirection2D& direction, double& distance) const {
  VekSignedDistancePLinePCrv line(context_.configuration.Get(), *context_.tolerance);
  const double place[2] = {point[0], point[1]}, way[2] = {direction[0], direction[1]};
  line.SetLine(place, way);
  const VekSearchAttributes attributes(*context_.tolerance, 1);
  // Begins slightly behind the point, by the same amount that Keep accepts, and ends at the model
  // size, beyond which no hit is looked for.
  const VekMathInterval ahead(-context_.tolerance->Epsg(), context_.tolerance->ModelSize());
  line.SetCurve(arc.x, arc.y);
  bool isFound;
  VekSignedDistancePLinePCrv::Root root;
  line.FindClosestRoot(VekMathInterval(arc.low, arc.high), ahead, isFound, root, &attributes.list);
  if (isFound) Keep(root.abscissa, context_.tolerance->Epsg(), distance);
}
