/*
 * Finds what two surfaces on a common plane or ball share there: faces, lines along which they
 * only adjoin, and single points. Their borders become lines and circles on that ground and are
 * cut where they meet, and stretches that coincide are gathered into one edge. Each edge records
 * on which sides the surfaces lie, so loops of half edges with both surfaces on the left bound the
 * faces. Places on the lines are finally turned back into surface parameters. Borders, edges and
 * shared parts must be found in this order, as each refers to the one before by index.
 */
#include "VekSharedFaces.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekCommonGround.h"
#include "VekFaceLoops.h"
#include "VekFindSignChange.h"
#include "VekFlatCell.h"
#include "VekGroups.h"
#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

constexpr double kExact = VekCommonGround::kExact;

// A part of a border of one surface that is one line or circle.
struct Border {
  // Unknowns 0 and 1 belong to the first surface, 2 and 3 to the second. So k / 2 is the surface
  // and k ^ 1 the unknown that varies along the border: for k = 2 that is 3.
  int k;         // the unknown that is constant there
  double value;  // of it
  bool isLeft;   // the surface lies on the left
  VekGroundLine line;
  std::vector<std::array<double, 2>> nodes;  // the unknown along it, and where that is on the line; both increase

  int GetSide() const { return k / 2; }
};

// The plane or ball, divided by the borders of both surfaces. Each edge is part of two loops, one on either side.
class DividedGround {
 public:
  DividedGround(const VekSurSurPair& pair, const VekMathIntervalND& part, const VekCommonGround& ground)
      : pair_(pair),
        part_(part),
        limits_{pair.GetLimits(0, part), pair.GetLimits(1, part)},
        near_(kOneCorner * pair.resolution),
        ground_(ground) {}

  bool FindBorders();
  void FindEdges();
  bool FindShared(VekSharedFaces& shared);

 private:
  struct Stretch {  // of a border
    size_t border;
    double start, end;
    bool isReversed;  // against the edge that it is
  };
  struct Edge {
    size_t corners[2];
    std::vector<Stretch> stretches;  // the first one gives the edge its sense
    bool isLeft[2], isRight[2];      // whether the surfaces lie there
  };
  struct Touch {  // of borders of both surfaces
    VekMathPoint place;
    std::array<std::pair<size_t, double>, 2> on;  // the borders, and where it is on them
  };
  // Around a shared area on its left.
  struct Loop {
    std::vector<size_t> halves;  // edge i is left from its start as 2 i, from its end as 2 i + 1
    size_t component;            // of edges that hang together
    bool isSlit;                 // nothing but seams

    // The halves of one edge differ in the last bit only, such as 6 and 7 for edge 3.
    bool HasSeam(size_t half) const { return std::ranges::find(halves, half ^ 1) != halves.end(); }
  };

  VekMathPoint EvalOnBorder(int k, double value, double along) const;
  bool AddBorder(int k, bool isHigh);
  bool GoesOn(const std::vector<VekMathPoint>& places, const VekGroundLine& line, std::vector<double>& ws) const;
  double FindUnknown(const Border& border, double w) const;
  void JoinCorners(const std::vector<Stretch>& stretches);
  size_t FindCorner(const VekMathPoint& place);
  void AddStretch(const Stretch& stretch);
  VekMathPoint EvalMiddle(const Stretch& stretch) const {
    return borders_[stretch.border].line.Eval(0.5 * (stretch.start + stretch.end));
  }
  VekMathPoint EvalMiddle(const Edge& edge) const { return EvalMiddle(edge.stretches[0]); }
  VekMathVector EvalTangent(const Stretch& stretch) const {
    return borders_[stretch.border].line.EvalTangent(0.5 * (stretch.start + stretch.end));
  }
  bool Holds(int side, const VekMathPoint& place) const;
  double ComputeWidth(const Edge& edge) const;  // between the borders that are nearly one there
  std::vector<VekWay> FindWays() const;         // of all halves
  VekGroups FindComponents() const;
  double ComputeArea(const Loop& loop) const;
  bool IsLeftOf(size_t half, int side) const {
    const Edge& edge = edges_[half / 2];
    return half % 2 ? edge.isRight[side] : edge.isLeft[side];
  }
  size_t GetStart(size_t half) const { return edges_[half / 2].corners[half % 2]; }
  bool FindLoops();  // false where borders cross themselves
  VekMathPoint FindLeftOf(size_t half) const;
  bool IsOnLeft(const Loop& loop, const VekMathPoint& place) const;
  bool IsAroundHole(const Loop& loop) const;
  bool MakeLine(const std::vector<Stretch>& stretches, bool isForward, VekSharedFaces::Line& line) const;
  bool MakeLoop(const Loop& loop, std::vector<VekSharedFaces::Line>& lines) const;
  void FindPoints(const std::vector<size_t>& lines, VekSharedFaces& shared);

  const VekSurSurPair& pair_;
  const VekMathIntervalND& part_;
  const VekSurLimits limits_[2];  // the same
  const double near_;
  const VekCommonGround ground_;
  std::vector<Border> borders_;
  std::vector<VekMathPoint> corners_, poles_;
  std::vector<Touch> touches_;
  std::vector<size_t> numbers_;  // of each corner: the first one that is the same
  std::vector<Edge> edges_;
  std::vector<Loop> loops_;
};

VekMathPoint DividedGround::EvalOnBorder(int k, double value, double along) const {
  // Only the unknowns of the surface that is evaluated are set; the other two stay zero.
  double x[4] = {};
  x[k] = value, x[k ^ 1] = along;
  // The surface may be slightly off the ground, so its point is moved there before it is compared
  // with lines on it.
  return ground_.Project(pair_.EvalPoint(k / 2, x));
}

// Where the places are on the line, from the last known one on; false where they leave it or turn back.
bool DividedGround::GoesOn(const std::vector<VekMathPoint>& places, const VekGroundLine& line,
                           std::vector<double>& ws) const {
  for (const VekMathPoint& place : places) {
    VekGroundLine here = line;
    here.low = here.high = ws.empty() ? 0 : ws.back();
    const double w = here.Locate(place);
    // The places must strictly increase, since FindUnknown searches them as a sorted list. After a
    // failure ws may already hold some of the new ones.
    if (here.DistanceTo(place) > ground_.GetMostAside() || (!ws.empty() && w <= ws.back())) return false;
    ws.push_back(w);
  }
  return true;
}

bool DividedGround::AddBorder(int k, bool isHigh) {
  constexpr int kSteps = 6;
  const double value = isHigh ? part_.GetMax(k) : part_.GetMin(k);
  const std::vector<double> breaks = pair_.FindBreaks(k ^ 1, part_);
  if (pair_.IsPole(k, value)) {
    // A border that is a single place gives no line. The place is kept, because MakeLoop has to
    // start a new line there.
    poles_.push_back(EvalOnBorder(k, value, breaks[0]));
    return true;
  }
  // On an upright surface the low border of the second unknown (k = 1) runs along the growing
  // first one with the surface on its left, and the high one has it on its right. For k = 0 it is
  // the other way round, and each case flips when the surface isn't upright.
  const bool isLeft = ((k % 2 == 1) == ground_.isUpright[k / 2]) != isHigh;
  bool isNew = true;
  for (size_t i = 0; i + 1 < breaks.size(); ++i) {
    std::vector<VekMathPoint> places;
    std::vector<double> unknowns, ws;
    for (int j = 0; j <= kSteps; ++j) {
      unknowns.push_back(std::lerp(breaks[i], breaks[i + 1], static_cast<double>(j) / kSteps));
      places.push_back(EvalOnBorder(k, value, unknowns.back()));
    }
    if (!isNew) {
      // Tries to go on with the line of the previous interval. Its last node is the first place
      // here, so only the others are tested, and ws stays in step with unknowns.
      ws = {borders_.back().nodes.back()[1]};
      isNew = !GoesOn({places.begin() + 1, places.end()}, borders_.back().line, ws);
    }
    if (isNew) {
      Border border{k, value, isLeft, {}, {}};
      ws.clear();
      // An interval that fits no line or circle, or runs back on itself, makes the whole search
      // fail.
      if (!ground_.FitLine(places, border.line) || !GoesOn(places, border.line, ws)) return false;
      border.line.low = ws[0];
      borders_.push_back(border);
    }
    Border& border = borders_.back();
    // Where the line goes on, entry 0 is the node that is stored already.
    for (size_t j = isNew ? 0 : 1; j < ws.size(); ++j) border.nodes.push_back({unknowns[j], ws[j]});
    border.line.high = ws.back();
    isNew = false;
  }
  return true;
}

bool DividedGround::FindBorders() {
  // The first surface's borders come first. Its corners thus get the lowest numbers, by which
  // IsAroundHole picks the loop that stands for a face.
  for (int k = 0; k < 4; ++k)
    for (const bool isHigh : {false, true})
      if (!AddBorder(k, isHigh)) return false;
  return true;
}

double DividedGround::FindUnknown(const Border& border, double w) const {
  const auto& nodes = border.nodes;
  // Places before the first node or beyond the last one get the unknown of that node.
  if (w <= nodes.front()[1]) return nodes.front()[0];
  const auto after = std::find_if(nodes.begin(), nodes.end(), [&](const auto& node) { return node[1] >= w; });
  if (after == nodes.end()) return nodes.back()[0];
  // As w is beyond the first node, the one found has a node before it, and the two have w between
  // them.
  const auto &low = *(after - 1), &high = *after;
  if (high[1] == w) return high[0];
  VekGroundLine here = border.line;
  here.low = here.high = w;
  // A length divided by the speed, so that it can be compared with differences of places on the
  // line.
  const double near = kExact * pair_.exact / here.GetSpeed();
  return VekFindSignChange({low[0], low[1] - w}, {high[0], high[1] - w}, [&](double at, double& away) {
    away = here.Locate(EvalOnBorder(border.k, border.value, at)) - w;
    if (std::fabs(away) <= near) away = 0;
    return true;
  });
}

double DividedGround::ComputeWidth(const Edge& edge) const {
  // Measured at the middle of the edge only, against the line of each border that shares it.
  double width = 0;
  for (const Stretch& stretch : edge.stretches)
    width = std::max(width, borders_[stretch.border].line.DistanceTo(EvalMiddle(edge)));
  return width;
}

// Ends that are near to a third one are one corner, also where they are farther from each other.
void DividedGround::JoinCorners(const std::vector<Stretch>& stretches) {
  for (const Stretch& stretch : stretches)
    for (const double w : {stretch.start, stretch.end}) {
      const VekMathPoint place = borders_[stretch.border].line.Eval(w);
      // Starts as a group of its own and joins that of each corner within reach. With corners 0
      // and 1 too far apart and a third end near both, the end first takes number 0, then the 1 is
      // replaced by 0, and all three are one.
      size_t own = corners_.size();
      for (size_t i = 0; i < corners_.size(); ++i) {
        if (numbers_[i] == own || corners_[i].DistanceTo(place) > near_) continue;
        const auto [first, other] = std::minmax({own, numbers_[i]});
        std::ranges::replace(numbers_, other, first);
        own = first;
      }
      corners_.push_back(place), numbers_.push_back(own);
    }
}

size_t DividedGround::FindCorner(const VekMathPoint& place) {
  const size_t known = VekFindCorner(place, near_, corners_);
  // A corner that was just added is the first of its own group. Callers get the number of the
  // group, so that joined corners compare as equal.
  if (known == numbers_.size()) numbers_.push_back(known);
  return numbers_[known];
}

// Several borders may have it: those of both surfaces, and both sides of a seam.
void DividedGround::AddStretch(const Stretch& stretch) {
  const VekGroundLine& line = borders_[stretch.border].line;
  const size_t start = FindCorner(line.Eval(stretch.start)), end = FindCorner(line.Eval(stretch.end));
  // A full circle also begins and ends in one corner, but unlike a tiny arc it covers more than
  // half a turn.
  const bool isCircle = line.radius > 0 && stretch.end - stretch.start > VekPI;
  if (start == end && !isCircle) return;  // all of it is in the corner
  for (Edge& edge : edges_) {
    const bool isSame = edge.corners[0] == start && edge.corners[1] == end,
               isOpposite = edge.corners[0] == end && edge.corners[1] == start;
    // The corners alone don't tell, since two arcs of one circle can link the same two; their
    // middles must agree too.
    if ((!isSame && !isOpposite) || EvalMiddle(edge).DistanceTo(EvalMiddle(stretch)) > near_) continue;
    edge.stretches.push_back(stretch);
    // Taken from the tangents, because on a closed edge both ends are one corner and their order
    // says nothing.
    edge.stretches.back().isReversed = EvalTangent(edge.stretches[0]) * EvalTangent(stretch) < 0;
    return;
  }
  edges_.push_back({{start, end}, {stretch}, {}, {}});
}

// Whether a place lies inside the borders of a surface.
bool DividedGround::Holds(int side, const VekMathPoint& place) const {
  VekSurParam there;
  double x[4];
  if (!pair_.surface[side]->InvertPoint(place, limits_[side], there)) return false;
  there.GetParams(x[2 * side], x[2 * side + 1]);
  const auto isOnBorder = [&](int k) { return pair_.IsOnBorder(part_, k, x[k], pair_.exact); };
  // A place within the exact tolerance of a border counts as outside.
  return !isOnBorder(2 * side) && !isOnBorder(2 * side + 1);
}

void DividedGround::FindEdges() {
  std::vector<std::vector<double>> cuts;
  // With its own limits among the cuts, and all others clamped to them, a border has these as
  // first and last cut after sorting.
  for (const Border& border : borders_) cuts.push_back({border.line.low, border.line.high});
  for (size_t i = 0; i < borders_.size(); ++i)
    for (size_t j = 0; j < i; ++j) {
      const VekGroundLine &a = borders_[i].line, &b = borders_[j].line;
      std::vector<VekMathPoint> met;
      ground_.FindMeetings(a, b, met);
      // Borders that stay within a resolution of each other between two crossings only touch.
      if (met.size() == 2 && met[0].DistanceTo(met[1]) < std::max(a.radius, b.radius)) {
        // The middle between both crossings is moved onto one line. If the other line is within a
        // resolution there, this single place replaces both, and no sliver is cut out between
        // them.
        const VekMathPoint middle = a.Project(met[0] + (met[1] - met[0]) * 0.5);
        if (b.DistanceTo(middle) <= pair_.resolution) met = {middle};
      }
      std::erase_if(met, [&](const VekMathPoint& place) {
        return !a.Holds(place, pair_.resolution) || !b.Holds(place, pair_.resolution);
      });
      VekGroundLine::AddEnds(a, b, near_, {}, met);
      for (const VekMathPoint& place : met) {
        // A meeting can be up to a resolution beyond an end, which must not lengthen the border.
        const double first = std::clamp(a.Locate(place), a.low, a.high),
                     other = std::clamp(b.Locate(place), b.low, b.high);
        cuts[i].push_back(first), cuts[j].push_back(other);
        const double gap = a.Eval(first).DistanceTo(b.Eval(other));
        // The borders must belong to different surfaces, so that FindPoints can take two unknowns
        // from each.
        if (borders_[i].GetSide() != borders_[j].GetSide() && gap <= pair_.resolution)
          touches_.push_back({place, {{{i, first}, {j, other}}}});
      }
    }
  std::vector<Stretch> stretches;
  for (size_t i = 0; i < borders_.size(); ++i) {
    std::sort(cuts[i].begin(), cuts[i].end());
    const double near = near_ / borders_[i].line.GetSpeed(), low = cuts[i].front(), high = cuts[i].back();
    std::vector<double> ends = {low};
    // Leaves out cuts too near to the last one kept or to the end. With near = 0.1 and cuts at 0,
    // 0.05, 0.5, 0.55, 0.95 and 1, the ends are 0, 0.5 and 1.
    for (const double cut : cuts[i])
      if (cut > ends.back() + near && cut < high - near) ends.push_back(cut);
    ends.push_back(high);
    for (size_t j = 0; j + 1 < ends.size(); ++j) stretches.push_back({i, ends[j], ends[j + 1], false});
  }
  // All ends are joined before the first edge is made, because edges keep corner numbers, which a
  // later join would change.
  JoinCorners(stretches);
  for (const Stretch& stretch : stretches) AddStretch(stretch);
  for (Edge& edge : edges_)
    for (const int side : {0, 1}) {
      bool isBorder = false;
      for (const Stretch& stretch : edge.stretches) {
        const Border& border = borders_[stretch.border];
        if (border.GetSide() != side) continue;
        // On a seam the two stretches of one surface set one side each, so that it lies on both.
        isBorder = true;
        (border.isLeft != stretch.isReversed ? edge.isLeft : edge.isRight)[side] = true;
      }
      // A surface without a border along the edge covers both sides or neither, so one place
      // decides for both.
      if (!isBorder) edge.isLeft[side] = edge.isRight[side] = Holds(side, EvalMiddle(edge));
    }
  // An edge that one surface doesn't reach on either side can't bound anything shared.
  std::erase_if(edges_, [](const Edge& edge) {
    return !(edge.isLeft[0] || edge.isRight[0]) || !(edge.isLeft[1] || edge.isRight[1]);
  });
}

// Compares the edges at one distance from the corner, where edges that touch have parted.
std::vector<VekWay> DividedGround::FindWays() const {
  // For each corner the reach is half the distance to the nearest middle of its edges, so the
  // place that is compared lies well before the other end.
  std::vector<double> reaches(corners_.size(), std::numeric_limits<double>::infinity());
  for (const Edge& edge : edges_)
    for (const size_t corner : edge.corners)
      reaches[corner] = std::min(reaches[corner], 0.5 * EvalMiddle(edge).DistanceTo(corners_[corner]));
  std::vector<VekWay> ways;
  for (const Edge& edge : edges_) {
    const Stretch& stretch = edge.stretches[0];
    const VekGroundLine& line = borders_[stretch.border].line;
    double directions[2];
    for (const bool isEnd : {false, true}) {
      // On a circle the reach is a chord and is turned into an angle: with radius 1 and reach 1 it
      // is 2 * asin(0.5), about 1.05. The limit of 1 keeps asin defined.
      const double reach = reaches[edge.corners[isEnd]], w = isEnd ? stretch.end : stretch.start,
                   step = line.radius > 0 ? 2 * std::asin(std::min(1., reach / (2 * line.radius))) : reach;
      directions[isEnd] =
          ground_.GetDirection(corners_[edge.corners[isEnd]], line.Eval(isEnd ? w - step : w + step) - line.Eval(w));
    }
    // The two ways are added in the order of the halves 2 i and 2 i + 1, so the numbers in the
    // loops found are those of halves.
    ways.push_back({edge.corners[0], edge.corners[1], directions[0], directions[1]});
    ways.push_back({edge.corners[1], edge.corners[0], directions[1], directions[0]});
  }
  return ways;
}

// Of corners, by the first one that edges lead to from there.
VekGroups DividedGround::FindComponents() const {
  VekGroups components(corners_.size());
  for (const Edge& edge : edges_) {
    const auto [first, other] = std::minmax({components.Find(edge.corners[0]), components.Find(edge.corners[1])});
    components.Join(other, first);
  }
  return components;
}

// In a plane.
double DividedGround::ComputeArea(const Loop& loop) const {
  double area = 0;
  for (const size_t half : loop.halves) {
    const Stretch& stretch = edges_[half / 2].stretches[0];
    const VekGroundLine& line = borders_[stretch.border].line;
    const VekMathPoint start = line.Eval(stretch.start), end = line.Eval(stretch.end);
    // Twice the area swept from the ground's origin: a triangle for a line, and for an arc the
    // same integral with the turn around its own centre. A full circle of radius 2 around the
    // origin gives 4 * 2 pi, and half of that is its area, 4 pi.
    const VekMathVector swept =
        line.radius > 0 ? ((line.origin - ground_.origin) ^ (end - start)) +
                              (line.x ^ line.y) * (line.radius * line.radius * (stretch.end - stretch.start))
                        : (start - ground_.origin) ^ (end - ground_.origin);
    // The second half runs backwards and counts negatively, so the two halves of a seam cancel
    // out.
    area += (half % 2 ? -0.5 : 0.5) * (swept * ground_.normal);
  }
  return area;
}

bool DividedGround::FindLoops() {
  const VekGroups components = FindComponents();
  for (const std::vector<size_t>& halves : VekFindFaceLoops(FindWays())) {
    // Counts the halves that have both surfaces on their left. With none the loop isn't around a
    // shared area and is passed over.
    const auto inside =
        std::ranges::count_if(halves, [&](size_t half) { return IsLeftOf(half, 0) && IsLeftOf(half, 1); });
    if (inside == 0) continue;
    Loop loop{halves, components.Find(GetStart(halves[0])), false};
    loop.isSlit = std::ranges::all_of(halves, [&](size_t half) { return loop.HasSeam(half); });
    // The halves of one loop must agree, as they lie along the same area. In a plane the loop must
    // also enclose a positive area; the negated comparison rejects NaN as well.
    if (inside < std::ssize(halves) || (ground_.radius == 0 && !(ComputeArea(loop) > 0))) return false;
    loops_.push_back(loop);
  }
  return true;
}

// A place beside the middle of the edge.
VekMathPoint DividedGround::FindLeftOf(size_t half) const {
  constexpr double kBeside = 20;  // in resolutions
  const Edge& edge = edges_[half / 2];
  const VekMathPoint middle = EvalMiddle(edge);
  // The normal crossed with the tangent points to the left of the edge, and so to the right of its
  // second half, which runs backwards.
  return middle + (ground_.GetNormal(middle) ^ EvalTangent(edge.stretches[0])) *
                      ((half % 2 ? -kBeside : kBeside) * pair_.resolution);
}

// On a ball: whether the way to a place from another one on the left of a loop crosses that an even number of times.
bool DividedGround::IsOnLeft(const Loop& loop, const VekMathPoint& place) const {
  const VekMathVector from = ground_.GetNormal(FindLeftOf(loop.halves[0])), to = ground_.GetNormal(place);
  // An arc of a great circle that begins at from, with y at right angles to it on the side of to.
  // It ends at the angle between the two.
  VekGroundLine way{ground_.origin, from, (from ^ to) ^ from, ground_.radius, 0, from.GetAngleTo(to)};
  way.y.Normalize();
  int crossings = 0;
  for (const size_t half : loop.halves) {
    const Stretch& stretch = edges_[half / 2].stretches[0];
    const VekGroundLine& line = borders_[stretch.border].line;
    std::vector<VekMathPoint> met;
    ground_.FindMeetings(way, line, met);
    for (const VekMathPoint& at : met) {
      const double w = line.Locate(at);
      // The end of a stretch is left out, so a crossing there isn't counted for that stretch.
      // Seams are in the loop with both halves and add an even number.
      crossings += way.Holds(at, 0) && w >= stretch.start && w < stretch.end;
    }
  }
  return crossings % 2 == 0;
}

// A face on a ball may have several loops. The borders of the first surface come first and stand for it. Seams in it
// divide nothing. All other loops go around holes.
bool DividedGround::IsAroundHole(const Loop& loop) const {
  // The comparison is strict, so the earliest loop of a face is not around a hole and remains to
  // describe it. In a plane this is false for all loops.
  return ground_.radius > 0 && std::ranges::any_of(loops_, [&](const Loop& other) {
           return std::pair(other.isSlit, other.component) < std::pair(loop.isSlit, loop.component) &&
                  IsOnLeft(other, FindLeftOf(loop.halves[0]));
         });
}

// Of the stretches along one edge those count on whose side the face lies.
bool DividedGround::MakeLine(const std::vector<Stretch>& stretches, bool isForward, VekSharedFaces::Line& line) const {
  if (stretches.empty()) return false;
  // Tells how far a stretch lies to the left of the edge's first one, seen in the direction in
  // which the face is followed. The sign flips for a stretch that runs against that direction.
  const auto getInward = [&](const Stretch& stretch) {
    const VekMathPoint place = EvalMiddle(stretch);
    return (EvalTangent(stretch) ^ (place - EvalMiddle(stretches[0]))) * ground_.GetNormal(place) *
           (isForward != stretch.isReversed ? 1 : -1);
  };
  // Borders that are nearly one: the inner one lies on both surfaces.
  const Stretch& own = *std::max_element(stretches.begin(), stretches.end(), [&](const Stretch& a, const Stretch& b) {
    // Differences below this tolerance count as equal, and then the earlier stretch is taken.
    return getInward(a) < getInward(b) - kExact * pair_.resolution;
  });
  const Border& border = borders_[own.border];
  line.k = border.k, line.isForward = isForward != own.isReversed;
  // These are the border's own unknowns at both ends. They increase along its line, so low stays
  // below high even if the face is followed backwards.
  line.low = FindUnknown(border, own.start), line.high = FindUnknown(border, own.end);
  line.place[static_cast<size_t>(border.k)] = border.value;
  line.place[static_cast<size_t>(border.k ^ 1)] = 0.5 * (line.low + line.high);
  const VekMathPoint middle = pair_.EvalPoint(border.GetSide(), line.place.data());
  const int other = 1 - border.GetSide();
  // If the other surface has a border here too, its constant unknown is used as it is, which puts
  // the place exactly on that border. Otherwise the point is inverted.
  for (const Stretch& stretch : stretches) {
    const Border& twin = borders_[stretch.border];
    if (twin.GetSide() != other) continue;
    line.place[static_cast<size_t>(twin.k)] = twin.value;
    line.place[static_cast<size_t>(twin.k ^ 1)] = FindUnknown(twin, twin.line.Locate(middle));
    return true;
  }
  VekSurParam there;
  if (!pair_.surface[other]->InvertPoint(middle, limits_[other], there)) return false;
  there.GetParams(line.place[static_cast<size_t>(2 * other)], line.place[static_cast<size_t>(2 * other + 1)]);
  return true;
}

bool DividedGround::MakeLoop(const Loop& loop, std::vector<VekSharedFaces::Line>& lines) const {
  struct Run {
    std::vector<Stretch> stretches;
    bool isForward;
  };
  std::vector<Run> runs;
  // Where another border only touches, the line goes on.
  const auto join = [&](Run& run, const Run& next) {
    if (run.isForward != next.isForward || run.stretches.size() != next.stretches.size()) return false;
    for (size_t i = 0; i < run.stretches.size(); ++i) {
      const Stretch &a = run.stretches[i], &b = next.stretches[i];
      // Comparing for equality works because neighbouring stretches got their common end from the
      // same entry in FindEdges.
      if (a.border != b.border || a.isReversed != b.isReversed || (a.end != b.start && a.start != b.end)) return false;
    }
    // Nothing is changed until all stretches have passed, so a failed join leaves the run as it
    // was. Stretches from 0 to 0.4 and from 0.4 to 1 become one from 0 to 1.
    for (size_t i = 0; i < run.stretches.size(); ++i) {
      Stretch& a = run.stretches[i];
      const Stretch& b = next.stretches[i];
      a.start = std::min(a.start, b.start), a.end = std::max(a.end, b.end);
    }
    return true;
  };
  for (const size_t half : loop.halves) {
    Run run{{}, half % 2 == 0};
    // Keeps the borders whose surface lies on the same side as the face. Another border along this
    // edge, with its surface on the far side, doesn't limit the face.
    for (const Stretch& stretch : edges_[half / 2].stretches)
      if ((borders_[stretch.border].isLeft != stretch.isReversed) == run.isForward) run.stretches.push_back(stretch);
    const VekMathPoint& corner = corners_[GetStart(half)];
    const bool isPole =
        std::ranges::any_of(poles_, [&](const VekMathPoint& pole) { return pole.DistanceTo(corner) <= near_; });
    // A pole starts a new run even where the same border goes on. The last run isn't joined with
    // the first, so the loop's first corner also remains an end.
    if (runs.empty() || isPole || !join(runs.back(), run)) runs.push_back(run);
  }
  for (const Run& run : runs) {
    lines.emplace_back();
    if (!MakeLine(run.stretches, run.isForward, lines.back())) return false;
  }
  return true;
}

bool DividedGround::FindShared(VekSharedFaces& shared) {
  std::copy_n(ground_.isUpright, 2, shared.isLeftInside.begin());
  if (!FindLoops()) return false;
  std::vector<size_t> lines;
  for (const Loop& loop : loops_) {
    if (IsAroundHole(loop)) {
      // The face is described by another loop, so the hole's edges are reported as lines. Seams
      // are left out, as the shared area lies on both sides of them.
      for (const size_t half : loop.halves)
        if (!loop.HasSeam(half)) lines.push_back(half / 2);
      continue;
    }
    shared.faces.emplace_back();
    if (!MakeLoop(loop, shared.faces.back())) return false;
  }
  for (size_t i = 0; i < edges_.size(); ++i) {
    const Edge& edge = edges_[i];
    // These edges have a side where both surfaces lie and were dealt with by the loops. Along the
    // others the surfaces lie on opposite sides.
    if ((edge.isLeft[0] && edge.isLeft[1]) || (edge.isRight[0] && edge.isRight[1])) continue;
    // Borders joined into one edge may still be farther apart than the resolution, and then they
    // don't count as touching.
    if (ComputeWidth(edge) <= pair_.resolution) lines.push_back(i);
  }
  for (const size_t i : lines) {
    shared.lines.emplace_back();
    if (!MakeLine(edges_[i].stretches, true, shared.lines.back())) return false;
  }
  FindPoints(lines, shared);
  return true;
}

// Where neither a face nor a line ends.
void DividedGround::FindPoints(const std::vector<size_t>& lines, VekSharedFaces& shared) {
  // Indexed by the number that FindCorner returns, which is the first corner of a joined group.
  // The starts of all halves are enough for loops, as each half ends where the next one starts.
  std::vector<bool> hasEdge(corners_.size(), false);
  for (const Loop& loop : loops_)
    for (const size_t half : loop.halves) hasEdge[GetStart(half)] = true;
  for (const size_t line : lines)
    for (const size_t corner : edges_[line].corners) hasEdge[corner] = true;
  for (const Touch& touch : touches_) {
    const size_t corner = FindCorner(touch.place);
    // FindCorner may have added a corner beyond the end of the list, which can't have an edge yet.
    // Marking it afterwards keeps a second touch at the same corner from giving another point.
    if (corner < hasEdge.size() && hasEdge[corner]) continue;
    hasEdge.resize(corners_.size(), false), hasEdge[corner] = true;
    std::array<double, 4>& x = shared.points.emplace_back();
    // One border of each surface, with two unknowns each, fills all four entries.
    for (const auto& [rank, w] : touch.on) {
      const Border& border = borders_[rank];
      x[static_cast<size_t>(border.k)] = border.value, x[static_cast<size_t>(border.k ^ 1)] = FindUnknown(border, w);
    }
  }
}

}  // namespace

std::optional<VekSharedFaces> VekSharedFaces::Find(const VekSurSurPair& pair, const VekMathIntervalND& part) {
  const std::optional<VekCommonGround> ground = VekCommonGround::Find(pair, part);
  if (!ground) return std::nullopt;
  DividedGround divided(pair, part, *ground);
  if (!divided.FindBorders()) return std::nullopt;
  divided.FindEdges();
  VekSharedFaces shared;
  // An empty result is still returned as found; nullopt is left for ground, borders or loops that
  // couldn't be handled.
  return divided.FindShared(shared) ? std::optional(shared) : std::nullopt;
}
