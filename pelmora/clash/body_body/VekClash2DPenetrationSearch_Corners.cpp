// Ways out that lead into a notch, or past other edges than those of the common area.

#include <algorithm>
#include <cmath>
#include <numeric>
#include <queue>

#include "VekClash2DContext.h"
#include "VekClash2DNewOverlaps.h"
#include "VekClash2DPenetrationSearch.h"
#include "VekClashBody.h"
#include "VekMathInterruption.h"
#include "VekMathNxNFullMatrix.h"

// How far curves, and what touches them, may lie beside the chords of a touch: of its length, and of the move.
constexpr double kBeside = 0.05;

// So many touches are compared with each other faster than they are sorted out.
constexpr size_t kFewTouches = 400;

// A place of one body that comes to lie on the outline of the other one, or a curve that touches it. Between the ends
// of a chord of the outline it slides.
struct VekClash2DPenetrationSearch::Touch {
  const VekClashEdge *edge, *other;
  double low, high;           // of the place: on a curve it may slide between these, else both are the place
  int sense;                  // of the move against the place's own: the first body moves
  double t[2], u[2]{};        // the place, and where it comes to lie, at both ends
  VekMathVector2D move[2]{};  // that takes it there
  double distance = 0;        // the shortest move between these

  bool Slides() const { return low < high; }
  bool IsExact() const { return !Slides() && other->GetType() == VekClashEdge::Line; }
  void Measure() {
    for (int end = 0; end < 2; ++end) move[end] = sense * (other->EvalPoint2D(u[end]) - edge->EvalPoint2D(t[end]));
    const VekMathVector2D chord = move[1] - move[0];
    const double square = chord.SquareNorm(), part = square > 0 ? std::clamp(-(move[0] * chord) / square, 0.0, 1.0) : 0;
    distance = (move[0] + part * chord).Norm();
  }
};

// A move after which one or two places touch. Both are the same for one that is square to the outline.
struct VekClash2DPenetrationSearch::Seed {
  double length;
  VekMathVector2D move;
  size_t touch[2];
  double part[2];  // of the way along their chords
};

// A part of the chord of a touch.
struct VekClash2DPenetrationSearch::Part {
  size_t touch;
  double low, high;
  VekMathBox box;  // of its moves
};

// Between two parameters of a curve: about where it runs against a direction, or comes nearest to that.
static double FindAgainst(const VekClashEdge& edge, double low, double high, const VekMathVector2D& along) {
  constexpr int kSteps = 2;
  double atLow = edge.EvalAround2D(low) ^ along, atHigh = edge.EvalAround2D(high) ^ along;
  if (!(atLow * atHigh < 0)) return std::fabs(atLow) < std::fabs(atHigh) ? low : high;
  double between = low;
  for (int k = 0; k < kSteps; ++k) {
    between = std::lerp(low, high, atLow / (atLow - atHigh));
    const double there = edge.EvalAround2D(between) ^ along;
    (there * atLow > 0 ? low : high) = between, (there * atLow > 0 ? atLow : atHigh) = there;
  }
  return between;
}

// Of all edges of both bodies, if one of the two that touch belongs to the border of the region. Only the nearest
// `most` are kept: `longest` becomes the length of the shortest move that is left out.
std::vector<VekClash2DPenetrationSearch::Touch> VekClash2DPenetrationSearch::CollectTouches(size_t most,
                                                                                            double& longest) const {
  constexpr int kParts = 12;  // of a curve
  std::vector<const VekClashEdge*> onBorder;
  for (const std::vector<Piece>& pieces : pieces_)
    for (const Piece& piece : pieces) onBorder.push_back(piece.edge);
  std::sort(onBorder.begin(), onBorder.end());
  onBorder.erase(std::unique(onBorder.begin(), onBorder.end()), onBorder.end());
  const auto isOnBorder = [&](const VekClashEdge* edge) {
    return std::binary_search(onBorder.begin(), onBorder.end(), edge);
  };

  std::vector<Touch> touches;
  const auto keepNearest = [&] {  // those with the shortest moves
    const auto isShorter = [](const Touch& a, const Touch& b) { return a.distance < b.distance; };
    if (touches.size() <= most) return;
    std::nth_element(touches.begin(), touches.begin() + static_cast<std::ptrdiff_t>(most), touches.end(), isShorter);
    longest = touches[most].distance;
    touches.resize(most);
  };
  const auto addAlong = [&](Touch touch, const VekClashEdge& other, const auto& place) {
    if (&other == touch.edge) return;
    touch.other = &other;
    for (int j = 0, n = other.GetType() == VekClashEdge::Line ? 1 : kParts; j < n; ++j) {
      for (int end = 0; end < 2; ++end)
        touch.u[end] = std::lerp(other.GetLow(), other.GetHigh(), static_cast<double>(j + end) / n);
      if (!place(touch)) continue;
      touch.Measure();
      if (touch.distance < longest) touches.push_back(touch);
    }
    if (touches.size() > 4 * most) keepNearest();
  };
  // Of two edges one bends, and slides with its tangent along the other one.
  const auto addBent = [&](const VekClashEdge& bent, const VekClashEdge& other, int sense) {
    for (int i = 0; i < kParts; ++i) {
      const double low = std::lerp(bent.GetLow(), bent.GetHigh(), static_cast<double>(i) / kParts),
                   high = std::lerp(bent.GetLow(), bent.GetHigh(), static_cast<double>(i + 1) / kParts);
      const VekMathVector2D ways[2] = {bent.EvalAround2D(low), bent.EvalAround2D(high)};
      addAlong({&bent, nullptr, bent.GetLow(), bent.GetHigh(), sense, {low, high}}, other, [&](Touch& touch) {
        bool turnsLeft = false, turnsRight = false;
        for (int end = 0; end < 2; ++end) {
          const VekMathVector2D along = other.EvalAround2D(touch.u[end]);
          for (const VekMathVector2D& way : ways) {
            if (way * along > 0) return false;  // both bodies would lie on one side
            ((way ^ along) > 0 ? turnsLeft : turnsRight) = true;
          }
          touch.t[end] = FindAgainst(bent, low, high, along);
        }
        return turnsLeft && turnsRight;
      });
    }
  };
  const auto addCorner = [&](const VekClashEdge& edge, double t, const VekClashEdge& other, int sense) {
    addAlong({&edge, nullptr, t, t, sense, {t, t}}, other, [](Touch&) { return true; });
  };
  const auto addNear = [&](const Piece& piece) {
    const VekClashEdge& edge = *piece.edge;
    const bool isFirst = &edge.GetBody() == bodies_[0];
    const int sense = isFirst ? 1 : -1;
    const VekClashBody &own = *bodies_[!isFirst], &others = *bodies_[isFirst];
    const bool isLast = !isOnBorder(own.GetEdges()[size_t((edge.GetIndex() + 1) % own.GetNumberOfEdges())].get());
    const VekMathPoint2D middle = edge.EvalPoint2D(std::midpoint(piece.low, piece.high));
    const double reach = 0.5 * (piece.high - piece.low) * edge.GetSpeed() + longest, square = reach * reach;
    others.GetEdgeBoxes().VisitNear(
        VekMathPoint(middle[0], middle[1], 0), 0, others.GetNumberOfEdges() - 1, square, [&](int i) {
          const VekClashEdge& other = *others.GetEdges()[static_cast<size_t>(i)];
          if (!isFirst && isOnBorder(&other)) return true;  // both were compared already
          addCorner(edge, edge.GetFrom(), other, sense), addCorner(other, other.GetFrom(), edge, -sense);
          if (isLast) addCorner(edge, edge.GetTo(), other, sense);
          if (edge.GetType() != VekClashEdge::Line)
            addBent(edge, other, sense);
          else if (other.GetType() != VekClashEdge::Line)
            addBent(other, edge, -sense);
          return true;
        });
  };
  for (const std::vector<Piece>& pieces : pieces_)
    for (const Piece& piece : pieces) addNear(piece);
  keepNearest();
  return touches;
}

// Cuts chords until a place of the region stays inside after all moves of a part, or the part is short. What is left
// has the order of its places in the plane, so that neighbours in the row lie near each other.
std::vector<VekClash2DPenetrationSearch::Part> VekClash2DPenetrationSearch::FindOpenParts(
    const std::vector<Touch>& touches) {
  constexpr double kShortest = 1.0 / 32, kOpen = 0.5;  // of a chord, also where its middle leads out
  constexpr double kNear = 0.25;                       // of a move: many chords pass near the place itself
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  const double none = bodies_[0]->GetContext().tolerance->Resolution();  // what is no move
  const bool areExact = std::ranges::all_of(touches, &Touch::IsExact);
  std::vector<Part> parts;
  for (size_t i = 0; i < touches.size(); ++i) {
    VekMathInterruption::Check();
    const Touch& touch = touches[i];
    const VekMathVector2D way = touch.move[1] - touch.move[0];
    const double length = way.Norm();
    if (!(length > near)) continue;
    const double beside = touch.IsExact() ? near : kBeside * length;
    std::vector<std::pair<double, double>> open{{0, 1}};
    const size_t first = parts.size();
    while (!open.empty()) {
      const auto [low, high] = open.back();
      open.pop_back();
      const VekMathVector2D middle = touch.move[0] + std::midpoint(low, high) * way;
      const double radius = 0.5 * (high - low) * length + beside,
                   slack = areExact ? near : 2 * kBeside * (middle.Norm() + radius);
      if (middle.Norm() + radius < std::max(leastDepth_ - slack, none) || AreRefuted(middle, radius + slack)) continue;
      const bool isLong = high - low > kShortest || (radius > 2 * beside && radius > kNear * middle.Norm());
      if (touches.size() > kFewTouches && isLong &&
          (high - low > kOpen || middle.Norm() < radius || AreRefuted(middle, beside + slack))) {
        open.push_back({std::midpoint(low, high), high}), open.push_back({low, std::midpoint(low, high)});
        continue;
      }
      if (parts.size() > first && parts.back().high == low) {
        parts.back().high = high;
      } else {
        parts.push_back({i, low, high, {}});
      }
    }
    for (size_t k = first; k < parts.size(); ++k) {
      const VekMathVector2D ends[2] = {touch.move[0] + parts[k].low * way, touch.move[0] + parts[k].high * way};
      parts[k].box = VekMathBox(VekMathPoint(ends[0][0], ends[0][1], 0), VekMathPoint(ends[1][0], ends[1][1], 0));
      parts[k].box.Inflate(beside);
    }
  }
  const auto sort = [&](size_t from, size_t to, int c) {
    std::sort(parts.begin() + static_cast<std::ptrdiff_t>(from), parts.begin() + static_cast<std::ptrdiff_t>(to),
              [&](const Part& a, const Part& b) { return a.box.GetBoxCenter()[c] < b.box.GetBoxCenter()[c]; });
  };
  const size_t strip = static_cast<size_t>(std::sqrt(static_cast<double>(parts.size()))) + 1;
  sort(0, parts.size(), 0);
  for (size_t i = 0; i < parts.size(); i += strip) sort(i, std::min(i + strip, parts.size()), 1);
  return parts;
}

// Where the chords of two touches cross, or where one is square to its move: the shortest move comes first. `visit`
// returns false to end the search.
template <class Visit>
void VekClash2DPenetrationSearch::VisitSeeds(const std::vector<Touch>& touches, double longest, const Visit& visit) {
  constexpr double kParallel = 1e-6, kFlat = 0.05;  // sines; chords of one curve cross flatly again and again
  const double near = bodies_[0]->GetContext().tolerance->Epsg();
  const auto isLonger = [](const Seed& a, const Seed& b) { return a.length > b.length; };
  std::priority_queue<Seed, std::vector<Seed>, decltype(isLonger)> seeds(isLonger);
  const auto add = [&](const VekMathVector2D& move, size_t i, size_t j, double s, double r) {
    const double length = move.Norm(), slack = touches[i].IsExact() && touches[j].IsExact() ? near : kBeside * length;
    if (length >= leastDepth_ - slack && length <= longest + slack)
      seeds.push({length, move, {i, j}, {std::clamp(s, 0.0, 1.0), std::clamp(r, 0.0, 1.0)}});
  };
  const std::vector<Part> parts = FindOpenParts(touches);
  std::vector<VekMathBox> boxes;
  for (const Part& part : parts) {
    boxes.push_back(part.box);
    const Touch& a = touches[part.touch];
    const VekMathVector2D way = a.move[1] - a.move[0];
    const double slack = a.IsExact() ? near / way.Norm() : kBeside, foot = -(a.move[0] * way) / way.SquareNorm();
    if (foot > part.low - slack && foot < part.high + slack)
      add(a.move[0] + foot * way, part.touch, part.touch, foot, foot);
  }
  const auto cross = [&](const Part& first, const Part& second) {
    const Touch &a = touches[first.touch], &b = touches[second.touch];
    const VekMathVector2D way = a.move[1] - a.move[0], other = b.move[1] - b.move[0], apart = b.move[0] - a.move[0];
    const double length = way.Norm(), otherLength = other.Norm(), sine = way ^ other,
                 flat = a.IsExact() && b.IsExact() ? kParallel : kFlat;
    if (!(std::fabs(sine) > flat * length * otherLength)) return;
    const double s = (apart ^ other) / sine, r = (apart ^ way) / sine, slack = a.IsExact() ? near / length : kBeside,
                 otherSlack = b.IsExact() ? near / otherLength : kBeside;
    if (s >= first.low - slack && s <= first.high + slack && r >= second.low - otherSlack &&
        r <= second.high + otherSlack)
      add(a.move[0] + s * way, first.touch, second.touch, s, r);
  };
  const auto visitUpTo = [&](double length) {
    for (; !seeds.empty() && seeds.top().length <= length; seeds.pop())
      if (!visit(seeds.top())) return false;
    return true;
  };
  if (parts.size() <= kFewTouches) {
    for (const Part& first : parts)
      for (const Part& second : parts)
        if (first.touch > second.touch) cross(first, second);
    visitUpTo(HUGE_VAL);
    return;
  }
  const VekBoxTree tree(boxes);
  bool isOpen = true;
  VekBoxTree::VisitPairs(
      tree, tree,
      [&](const VekMathBox& a, const VekMathBox& b) {
        VekMathBox both = a;
        return both.SetToIntersection(b) ? std::sqrt(both.SquareDistanceTo(VekMathPoint())) : HUGE_VAL;
      },
      [&](double least, int i, int j) {
        VekMathInterruption::Check();
        const Part &first = parts[size_t(i)], &second = parts[size_t(j)];
        isOpen = visitUpTo(least);
        if (isOpen && first.touch > second.touch) cross(first, second);
        return isOpen;
      });
  if (isOpen) visitUpTo(HUGE_VAL);
}

// Moves places along their curves until they touch exactly. Returns false when they do not.
bool VekClash2DPenetrationSearch::Settle(Touch* touches, int count, VekMathVector2D& move) const {
  constexpr int kSteps = 12;
  const double near = 0.1 * bodies_[0]->GetContext().tolerance->Epsg();
  if (touches[0].IsExact() && touches[count - 1].IsExact()) return true;
  // Unknowns: the move, and for each touch u, and t where it slides.
  int size = 2;
  for (int i = 0; i < count; ++i) size += 1 + touches[i].Slides();
  for (int step = 0; step < kSteps; ++step) {
    VekMathNxNFullMatrix J(size);
    double f[6], gap = 0;
    for (int row = 0; row < size; ++row)
      for (int column = 0; column < size; ++column) J.SetCoef(row, column, 0);
    for (int i = 0, row = 0, column = 2; i < count; ++i) {
      const Touch& touch = touches[i];
      const VekClashEdge &edge = *touch.edge, &other = *touch.other;
      const double t = touch.t[0], u = touch.u[0];
      const VekMathVector2D miss = edge.EvalPoint2D(t) + touch.sense * move - other.EvalPoint2D(u),
                            own = edge.EvalTangent2D(t), along = other.EvalTangent2D(u),
                            bend = other.EvalSecondDerivative2D(u);
      gap = std::max(gap, miss.Norm());
      for (int c = 0; c < 2; ++c, ++row) {
        f[row] = -miss[c], J.SetCoef(row, c, touch.sense), J.SetCoef(row, column, -along[c]);
        if (touch.Slides()) J.SetCoef(row, column + 1, own[c]);
      }
      if (touch.Slides()) {  // tangent
        f[row] = -(own ^ along), J.SetCoef(row, column, own ^ bend);
        J.SetCoef(row++, column + 1, edge.EvalSecondDerivative2D(t) ^ along);
      }
      if (count == 1) {  // square to the outline
        f[row] = -(move * along), J.SetCoef(row, 0, along[0]), J.SetCoef(row, 1, along[1]);
        J.SetCoef(row++, column, move * bend);
      }
      column += 1 + touch.Slides();
    }
    if (J.Solve(f) != VekMathOK) return false;
    double change = std::hypot(f[0], f[1]);
    move += VekMathVector2D(f[0], f[1]);
    for (int i = 0, column = 2; i < count; ++i) {
      Touch& touch = touches[i];
      change = std::max(change, std::fabs(f[column]) * touch.other->GetSpeed());
      touch.u[0] = std::clamp(touch.u[0] + f[column++], touch.other->GetLow(), touch.other->GetHigh());
      if (touch.Slides()) touch.t[0] = std::clamp(touch.t[0] + f[column++], touch.low, touch.high);
    }
    if (gap <= near && change <= near) return true;
  }
  return false;
}

// Whether a move leaves nothing of the region in the other body, also between the places that are compared first, takes
// nothing else into it, and does not take both bodies to the same side of an outline.
bool VekClash2DPenetrationSearch::LeavesNothing(const VekMathVector2D& move) const {
  for (int k = 0; k < 2; ++k)
    for (const Piece& piece : pieces_[k])
      if (newOverlaps_.IsInside(k, *piece.edge, piece.low, piece.high, move, false)) return false;
  return !newOverlaps_.Has(move);  // other regions stay as they are
}

void VekClash2DPenetrationSearch::FindInNotches(double longest, std::vector<Candidate>& found) {
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  constexpr double kGain = 1e-3;  // of the depth: less is not worth a search
  const double least = leastDepth_ + std::max(tolerance.Resolution(), kGain * longest);
  if (pieces_[0].empty() || pieces_[1].empty() || least >= longest) return;
  // The nearest touches nearly always lead to the shortest move. Bodies of many edges may have more that are as near.
  constexpr size_t kOfEdge = 4;
  double known = longest;
  const double shortest = FindAmong(CollectTouches(kFewTouches, known), longest, found);
  if (shortest <= known || known == longest) return;
  const auto edges = static_cast<size_t>(bodies_[0]->GetNumberOfEdges() + bodies_[1]->GetNumberOfEdges());
  std::vector<Candidate> others;
  known = longest = std::min(longest, shortest + 2 * tolerance.Resolution());
  FindAmong(CollectTouches(kFewTouches + kOfEdge * edges, known), longest, others);
  if (!others.empty()) found = std::move(others);
}

// Returns the length of the moves found, or the greatest that would have counted.
double VekClash2DPenetrationSearch::FindAmong(const std::vector<Touch>& touches, double longest,
                                              std::vector<Candidate>& found) {
  const VekTolerance& tolerance = *bodies_[0]->GetContext().tolerance;
  double shortest = longest - tolerance.Resolution();
  bool isFound = false;
  constexpr size_t kRefused = 16;
  VekMathVector2D refused[kRefused];  // the last ones
  size_t next = 0;
  const auto isRefused = [&](const VekMathVector2D& move) {
    return std::ranges::any_of(
        refused, [&](const VekMathVector2D& other) { return (other - move).SquareNorm() <= tolerance.SquareEpsg(); });
  };
  VisitSeeds(touches, longest, [&](const Seed& seed) {
    if (isFound && seed.length > (1 + kBeside) * shortest) return false;
    VekMathInterruption::Check();
    const int count = seed.touch[0] == seed.touch[1] ? 1 : 2;
    if (touches[seed.touch[0]].IsExact() && touches[seed.touch[1]].IsExact()) {
      // Where edges are parallel, many pairs touch after one move.
      if (isRefused(seed.move)) return true;
    } else if (!PartsBodies(seed.move, 2 * kBeside * seed.length)) {
      return true;
    }
    Touch pair[2] = {touches[seed.touch[0]], touches[seed.touch[1]]};
    for (int i = 0; i < 2; ++i)
      pair[i].t[0] = std::lerp(pair[i].t[0], pair[i].t[1], seed.part[i]),
      pair[i].u[0] = std::lerp(pair[i].u[0], pair[i].u[1], seed.part[i]);
    VekMathVector2D move = seed.move;
    if (!Settle(pair, count, move) || isRefused(move)) return true;  // so they do when a body is moved onto its copy
    const double length = move.Norm();
    if (length > shortest + tolerance.Epsg() || length < leastDepth_ - tolerance.Epsg() || !LeadsOut(move)) {
      refused[next++ % kRefused] = move;
      return true;
    }
    if (length < shortest - tolerance.Epsg()) found.clear();
    isFound = true, shortest = std::min(shortest, length);
    for (int i = 0; i < count; ++i) {
      const Touch& touch = pair[i];
      const bool isFirst = touch.sense > 0;
      const VekClashEdge &first = isFirst ? *touch.edge : *touch.other, &second = isFirst ? *touch.other : *touch.edge;
      const double t1 = isFirst ? touch.t[0] : touch.u[0], t2 = isFirst ? touch.u[0] : touch.t[0];
      const VekMathPoint2D from = first.EvalPoint2D(t1), to = second.EvalPoint2D(t2);
      AddNew({{&first, &second}, {t1, t2}, {from, to}, from.DistanceTo(to), {false, false}}, found);
    }
    return true;
  });
  return shortest;
}
