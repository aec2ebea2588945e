/*
 * Finds where two surfaces lie in one plane and describes what they share there, as faces,
 * adjoining lines and single places, in the unknowns of both. VekFindFlatParts narrows the domain
 * to pairs of flat strips, while VekFindSharedFlat works on one part. For that a DividedPlane
 * holds all state: FindPlane sets a frame, FindBorders turns borders into lines and circles in it,
 * FindEdges cuts them into edges that know which surface lies on which side, and FindShared walks
 * the loops and maps them back. Each step needs what the one before left, so their order is fixed.
 */
#include "VekSharedFlat.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekBisect.h"
#include "VekBoxTree.h"
#include "VekFaceLoops.h"
#include "VekFlatCell.h"
#include "VekFlatCurve.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathIntervalND.h"
#include "VekMathVector.h"
#include "VekSurEvalCommand.h"
#include "VekSurEvalLocal.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

constexpr double kExact = 0.01;  // in resolutions: how well planes, lines and circles stand for surfaces and borders

// The argument first is the index of the surface's first unknown: 0 for one surface, 2 for the
// other.
VekSurLimits MakeLimits(const VekSurface& surface, const VekMathIntervalND& part, int first) {
  return VekSurLimits(part.GetMin(first), part.GetMin(first + 1), part.GetMax(first), part.GetMax(first + 1),
                      surface.GetParamReference());
}

// The part's own ends come first and last, with the breaks strictly between them, so a break at an
// end is not doubled. Breaks 0, 1, 2, 3 and a part from 1 to 2.5 give 1, 2, 2.5.
std::vector<double> FindBreaks(const VekSurSurPair& pair, const VekMathIntervalND& part, int k) {
  const std::vector<double>& all = pair.FindBreaks(k);
  std::vector<double> breaks(std::upper_bound(all.begin(), all.end(), part.GetMin(k)),
                             std::lower_bound(all.begin(), all.end(), part.GetMax(k)));
  breaks.insert(breaks.begin(), part.GetMin(k)), breaks.push_back(part.GetMax(k));
  return breaks;
}

// A part of a border of one surface that is one line or circle.
struct Border {
  int k;         // the unknown that is constant there
  double value;  // of it
  bool isLeft;   // the surface lies on the left
  VekFlatCurve shape;
  std::vector<std::array<double, 2>> nodes;  // the unknown along it, and where that is on the shape; both increase

  int GetSide() const { return k / 2; }
  // Length in the plane per unit of w, which is an angle on a circle and a distance on a line.
  // Dividing a tolerance by it gives the same tolerance in w.
  double GetSpeed() const { return shape.radius > 0 ? shape.radius : 1; }
  // On a circle way.y is only the sense, 1 for counter-clockwise and -1 for clockwise. The result
  // has length 1 in both cases, so a cross product with it is a distance.
  VekFlat EvalTangent(double w) const {
    return shape.radius > 0 ? VekFlat{-std::sin(w), shape.way.y * std::cos(w)} : shape.way;
  }
};

// The plane, divided by the borders of both surfaces. Each edge is part of two loops, one on either side.
class DividedPlane {
 public:
  DividedPlane(const VekSurSurPair& pair, const VekMathIntervalND& part)
      : pair_(pair),
        part_(part),
        limits_{MakeLimits(*pair.surface[0], part, 0), MakeLimits(*pair.surface[1], part, 2)},
        near_(kOneCorner * pair.resolution) {}

  bool FindPlane();  // false where the surfaces don't lie in one
  bool FindBorders();
  void FindEdges();
  bool FindShared(VekSharedFlat& shared);

 private:
  struct Stretch {  // of a border
    size_t border;
    double start, end;
    bool isReversed;  // against the edge that it is
  };
  struct Edge {
    // Numbers after joining, so equal ones mean the same corner. A whole circle has one number
    // twice.
    size_t corners[2];
    std::vector<Stretch> stretches;  // the first one gives the edge its sense
    bool isLeft[2], isRight[2];      // whether the surfaces lie there
  };
  using Loop = std::vector<size_t>;  // halves: edge i is left from its start as 2 i, from its end as 2 i + 1

  VekFlat Flatten(const VekMathPoint& place) const { return {(place - origin_) * x_, (place - origin_) * y_}; }
  VekFlat EvalOnBorder(int k, double value, double along) const;
  bool AddBorder(int k, bool isHigh);
  bool FitShape(const std::vector<VekFlat>& places, VekFlatCurve& shape) const;
  bool GoesOn(const std::vector<VekFlat>& places, const VekFlatCurve& shape, std::vector<double>& ws) const;
  double FindUnknown(const Border& border, double w) const;
  void JoinCorners(const std::vector<Stretch>& stretches);
  size_t FindCorner(VekFlat place);
  void AddStretch(const Stretch& stretch);
  bool Holds(int side, VekFlat place) const;
  VekFlat EvalMiddle(const Edge& edge) const;
  double ComputeWidth(const Edge& edge) const;  // between the borders that are nearly one there
  std::vector<VekWay> FindWays() const;         // of all halves
  double ComputeArea(const Loop& loop) const;
  // A half that runs from the edge's end has on its left what the edge has on its right.
  bool IsLeftOf(size_t half, int side) const {
    const Edge& edge = edges_[half / 2];
    return half % 2 ? edge.isRight[side] : edge.isLeft[side];
  }
  size_t GetStart(size_t half) const { return edges_[half / 2].corners[half % 2]; }
  bool MakeLine(const std::vector<Stretch>& stretches, bool isForward, VekSharedFlat::Line& line) const;
  bool MakeLoop(const Loop& loop, std::vector<VekSharedFlat::Line>& lines) const;

  // Both are references, so the pair and the part must outlive this object.
  const VekSurSurPair& pair_;
  const VekMathIntervalND& part_;
  const VekSurLimits limits_[2];  // the same
  const double near_;
  VekMathPoint origin_;
  VekMathVector x_, y_;
  // Where this is false, left and right in the surface's parameter plane are swapped in the common
  // plane.
  bool isUpright_[2];  // whether the surfaces' normals are that of the plane
  std::vector<Border> borders_;
  // In touches_ are places where borders of different surfaces meet, in poles_ those to which a
  // whole border shrinks.
  std::vector<VekFlat> corners_, touches_, poles_;
  std::vector<size_t> numbers_;  // of each corner: the first one that is the same
  std::vector<Edge> edges_;
};

// The second surface first: that rejects nearly all pairs at once.
bool DividedPlane::FindPlane() {
  if (pair_.surface[0] == pair_.surface[1]) return false;
  // Taken in both directions, these give 25 places in each cell between breaks.
  constexpr double kShares[5] = {0.0371, 0.2913, 0.5127, 0.7719, 0.9683};
  double x[4];
  for (int k = 0; k < 4; ++k) x[k] = std::lerp(part_.GetMin(k), part_.GetMax(k), kShares[1]);
  VekMathVector u, v;
  pair_.surface[0]->EvalFirstDeriv(pair_.CreateParam(0, x), u, v);
  VekMathVector normal = u ^ v;
  // Written as a negation so that a normal that is not a number is rejected too.
  if (!(normal.Norm() > 0)) return false;
  normal.Normalize(), u.Normalize();
  // The axes and the normal are right-handed, so counter-clockwise in the plane is also
  // counter-clockwise in the parameters of a surface whose normal agrees.
  origin_ = pair_.EvalPoint(0, x), x_ = u, y_ = normal ^ u;
  for (const int side : {1, 0}) {
    const std::vector<double> breaks[2] = {FindBreaks(pair_, part_, 2 * side), FindBreaks(pair_, part_, 2 * side + 1)};
    int sense = 0;
    for (size_t i = 0; i + 1 < breaks[0].size(); ++i)
      for (size_t j = 0; j + 1 < breaks[1].size(); ++j)
        for (const double s : kShares)
          for (const double t : kShares) {
            x[2 * side] = std::lerp(breaks[0][i], breaks[0][i + 1], s);
            x[2 * side + 1] = std::lerp(breaks[1][j], breaks[1][j + 1], t);
            const double height = (pair_.EvalPoint(side, x) - origin_) * normal;
            // The plane is made from the first surface, which must therefore fit it to 0.01 of a
            // resolution. The second one may be off by a whole resolution.
            if (std::fabs(height) > (side == 0 ? kExact : 1) * pair_.resolution) return false;
            pair_.surface[side]->EvalFirstDeriv(pair_.CreateParam(side, x), u, v);
            const double up = (u ^ v) * normal;
            // The sense is still 0 at the first place, where only a vanishing normal is refused.
            // From then on each normal must point to the same side of the plane as the one before.
            if (up == 0 || up * sense < 0) return false;  // folded
            sense = up > 0 ? 1 : -1;
          }
    isUpright_[side] = sense > 0;
  }
  return true;
}

VekFlat DividedPlane::EvalOnBorder(int k, double value, double along) const {
  double x[4] = {};
  // Flipping the lowest bit gives the other unknown of the same surface: 2 and 3 belong together,
  // as do 0 and 1.
  x[k] = value, x[k ^ 1] = along;
  return Flatten(pair_.EvalPoint(k / 2, x));
}

bool DividedPlane::FitShape(const std::vector<VekFlat>& places, VekFlatCurve& shape) const {
  const double exact = kExact * pair_.resolution;
  const VekFlat chord = places.back() - places.front();
  const size_t n = places.size() - 1;
  shape.origin = places.front(), shape.radius = 0;
  // A closed border has hardly any chord, hence no direction to try, and goes straight to the
  // circle.
  if (Norm(chord) > pair_.resolution) {
    shape.way = chord * (1 / Norm(chord));
    if (std::all_of(places.begin(), places.end(),
                    [&](VekFlat place) { return std::fabs(Cross(place - places.front(), shape.way)) <= exact; }))
      return true;
  }
  // Through three places; the ends of a whole circle are one.
  const VekFlat a = places[n / 3] - places[0], b = places[2 * n / 3] - places[0];
  // Zero means that the three places are in a row and have no circle. Its sign is the sense in
  // which they follow each other: a = (1, 1) and b = (2, 0) give -4, so the centre is (1, 0) from
  // the first place, the radius 1 and the sense clockwise.
  const double determinant = 2 * Cross(a, b);
  if (determinant == 0) return false;
  const VekFlat centre =
      VekFlat{b.y * Dot(a, a) - a.y * Dot(b, b), a.x * Dot(b, b) - b.x * Dot(a, a)} * (1 / determinant);
  // The centre was computed from the first place, which is on the circle, so its length is the
  // radius.
  shape.origin = places[0] + centre, shape.radius = Norm(centre), shape.way = {0, determinant > 0 ? 1. : -1.};
  return std::all_of(places.begin(), places.end(),
                     [&](VekFlat place) { return std::fabs(Norm(place - shape.origin) - shape.radius) <= exact; });
}

// Where the places are on the shape, from the last known one on; false where they leave it or turn back.
bool DividedPlane::GoesOn(const std::vector<VekFlat>& places, const VekFlatCurve& shape,
                          std::vector<double>& ws) const {
  for (const VekFlat place : places) {
    VekFlatCurve here = shape;
    // With the last w as the whole range, Locate can tell which turn of a circle is meant, and a
    // border that passes the angle 0 keeps increasing.
    here.low = here.high = ws.empty() ? 0 : ws.back();
    const double w = here.Locate(place);
    // The increase must be strict, because FindUnknown searches the nodes by w and bisects between
    // two of them.
    if (here.DistanceTo(place) > kExact * pair_.resolution || (!ws.empty() && w <= ws.back())) return false;
    ws.push_back(w);
  }
  return true;
}

bool DividedPlane::AddBorder(int k, bool isHigh) {
  // Ten places in each span; FitShape takes those at 0, 3 and 6 for a circle, so the ends of a
  // closed border are not both among them.
  constexpr int kSteps = 9;
  const double value = isHigh ? part_.GetMax(k) : part_.GetMin(k);
  const std::vector<double> breaks = FindBreaks(pair_, part_, k ^ 1);
  // Such a border has no length and no direction. It is kept as a place, so that MakeLoop can end
  // a line there.
  if (pair_.IsPole(k, value)) {
    poles_.push_back(EvalOnBorder(k, value, breaks[0]));
    return true;
  }
  // Along the low border of the second unknown, the first one increases with the surface on the
  // left if it is upright: true and not high gives true. The high border, a reversed normal or the
  // other unknown each turn that over.
  const bool isLeft = ((k % 2 == 1) == isUpright_[k / 2]) != isHigh;
  bool isNew = true;
  for (size_t i = 0; i + 1 < breaks.size(); ++i) {
    std::vector<VekFlat> places;
    std::vector<double> unknowns, ws;
    for (int j = 0; j <= kSteps; ++j) {
      unknowns.push_back(std::lerp(breaks[i], breaks[i + 1], static_cast<double>(j) / kSteps));
      places.push_back(EvalOnBorder(k, value, unknowns.back()));
    }
    // A span first tries to prolong the border before it. Its first place is the last one of that
    // border, so only the later places are tested.
    if (!isNew) {
      ws = {borders_.back().nodes.back()[1]};
      isNew = !GoesOn({places.begin() + 1, places.end()}, borders_.back().shape, ws);
    }
    if (isNew) {
      Border border{k, value, isLeft, {}, {}};
      // A failed attempt to go on may have left values of the old shape here.
      ws.clear();
      if (!FitShape(places, border.shape) || !GoesOn(places, border.shape, ws)) return false;
      border.shape.low = ws[0];
      borders_.push_back(border);
    }
    Border& border = borders_.back();
    // When the border goes on, the first entry is the node at the break, which is already stored.
    for (size_t j = isNew ? 0 : 1; j < ws.size(); ++j) border.nodes.push_back({unknowns[j], ws[j]});
    border.shape.high = ws.back();
    isNew = false;
  }
  return true;
}

// A single border that is neither a line nor a circle makes the whole part fail, since the loops
// could not be closed without it.
bool DividedPlane::FindBorders() {
  for (int k = 0; k < 4; ++k)
    for (const bool isHigh : {false, true})
      if (!AddBorder(k, isHigh)) return false;
  return true;
}

// Goes back from w on the shape to the unknown of the surface. Values outside the nodes give the
// nearest end, so the result stays within the border.
double DividedPlane::FindUnknown(const Border& border, double w) const {
  const auto& nodes = border.nodes;
  if (w <= nodes.front()[1]) return nodes.front()[0];
  // The node before this one exists, as w is greater than that of the first node.
  const auto after = std::find_if(nodes.begin(), nodes.end(), [&](const auto& node) { return node[1] >= w; });
  if (after == nodes.end()) return nodes.back()[0];
  const auto [high, atHigh] = *after;
  if (atHigh == w) return high;
  VekFlatCurve here = border.shape;
  here.low = here.high = w;
  // The unknown need not advance evenly along the shape, so it is bisected between two nodes until
  // the surface itself is at w.
  const auto isBefore = [&](double at) { return here.Locate(EvalOnBorder(border.k, border.value, at)) < w; };
  return VekBisect<40>((*(after - 1))[0], high, isBefore).inside;
}

VekFlat DividedPlane::EvalMiddle(const Edge& edge) const {
  const Stretch& first = edge.stretches[0];
  return borders_[first.border].shape.Eval(0.5 * (first.start + first.end));
}

// Measured only at the middle of the edge, from the border that gave the edge its sense to each of
// the others.
double DividedPlane::ComputeWidth(const Edge& edge) const {
  double width = 0;
  for (const Stretch& stretch : edge.stretches)
    width = std::max(width, borders_[stretch.border].shape.DistanceTo(EvalMiddle(edge)));
  return width;
}

// Ends that are near to a third one are one corner, also where they are farther from each other.
void DividedPlane::JoinCorners(const std::vector<Stretch>& stretches) {
  for (const Stretch& stretch : stretches)
    for (const double w : {stretch.start, stretch.end}) {
      const VekFlat place = borders_[stretch.border].shape.Eval(w);
      size_t own = corners_.size();
      // Each near corner brings its whole group with it, and the lowest number wins. If corners 0
      // and 1 are too far apart but a third is near to both, it first takes 0, then turns each 1
      // into 0.
      for (size_t i = 0; i < corners_.size(); ++i) {
        if (numbers_[i] == own || corners_[i].DistanceTo(place) > near_) continue;
        const auto [first, other] = std::minmax({own, numbers_[i]});
        std::ranges::replace(numbers_, other, first);
        own = first;
      }
      corners_.push_back(place), numbers_.push_back(own);
    }
}

size_t DividedPlane::FindCorner(VekFlat place) {
  const size_t known = VekFindCorner(place, near_, corners_);
  // The look-up can add a place to the corners, and the numbers must stay as long as they are. A
  // new corner gets its own number.
  if (known == numbers_.size()) numbers_.push_back(known);
  return numbers_[known];
}

// Several borders may have it: those of both surfaces, and both sides of a seam.
void DividedPlane::AddStretch(const Stretch& stretch) {
  const Border& border = borders_[stretch.border];
  const double w = 0.5 * (stretch.start + stretch.end);
  const VekFlat middle = border.shape.Eval(w);
  const size_t start = FindCorner(border.shape.Eval(stretch.start)), end = FindCorner(border.shape.Eval(stretch.end));
  // A whole circle also starts and ends in one corner, but is an edge. A short arc that does so is
  // not.
  const bool isCircle = border.shape.radius > 0 && stretch.end - stretch.start > VekPI;
  if (start == end && !isCircle) return;  // all of it is in the corner
  for (Edge& edge : edges_) {
    // Both are true where an edge returns to its own corner, so the tangents decide below whether
    // the stretch is reversed.
    const bool isSame = edge.corners[0] == start && edge.corners[1] == end,
               isOpposite = edge.corners[0] == end && edge.corners[1] == start;
    // Two edges can have the same corners, such as an arc and its chord; their middles tell them
    // apart.
    if ((!isSame && !isOpposite) || Norm(EvalMiddle(edge) - middle) > near_) continue;
    const Stretch& first = edge.stretches[0];
    const VekFlat way = borders_[first.border].EvalTangent(0.5 * (first.start + first.end));
    edge.stretches.push_back({stretch.border, stretch.start, stretch.end, Dot(way, border.EvalTangent(w)) < 0});
    return;
  }
  edges_.push_back({{start, end}, {stretch}, {}, {}});
}

// Whether a place beside all borders is inside: a ray from it crosses them an odd number of times. Seams count twice.
bool DividedPlane::Holds(int side, VekFlat place) const {
  constexpr double kAside = 0.7123;  // hardly any corner lies there
  const VekFlatCurve ray{place, {std::cos(kAside), std::sin(kAside)}, 0, 0, std::numeric_limits<double>::infinity()};
  int crossings = 0;
  for (const Border& border : borders_) {
    if (border.GetSide() != side) continue;
    std::vector<VekFlat> met;
    VekFindFlatMeetings(border.shape, ray, 0, met);
    for (const VekFlat at : met) {
      const double w = border.shape.Locate(at);
      // Counting the low end but not the high one lets a ray through the joint of two successive
      // borders cross once, not twice. What is met behind the place is left out.
      crossings += Dot(at - place, ray.way) > 0 && w >= border.shape.low && w < border.shape.high;
    }
  }
  return crossings % 2 == 1;
}

void DividedPlane::FindEdges() {
  std::vector<std::vector<double>> cuts;
  // The ends of each border are cuts from the start, so there is at least one stretch even if
  // nothing meets it.
  for (const Border& border : borders_) cuts.push_back({border.shape.low, border.shape.high});
  for (size_t i = 0; i < borders_.size(); ++i)
    for (size_t j = 0; j < i; ++j) {
      const VekFlatCurve &a = borders_[i].shape, &b = borders_[j].shape;
      std::vector<VekFlat> met;
      VekFindFlatMeetings(a, b, pair_.resolution, met);
      // Borders that stay within a resolution of each other between two crossings only touch.
      if (met.size() == 2 && Norm(met[0] - met[1]) < std::max(a.radius, b.radius)) {
        const VekFlat middle = a.Project((met[0] + met[1]) * 0.5);
        if (b.DistanceTo(middle) <= pair_.resolution) met = {middle};
      }
      // The meetings are those of whole lines and circles; only those on both borders count.
      std::erase_if(
          met, [&](VekFlat place) { return !a.Holds(place, pair_.resolution) || !b.Holds(place, pair_.resolution); });
      // Ends near the other border are added as well, because a direct meeting can miss them where
      // borders overlap or just fail to reach each other.
      VekAddFlatEnds(a, b, near_, {}, met), VekAddFlatEnds(b, a, near_, {}, met);
      for (const VekFlat place : met) {
        // A place within the tolerance can be slightly past an end. Clamping keeps the cuts within
        // the border, so its first and last cut remain its ends.
        const double first = std::clamp(a.Locate(place), a.low, a.high),
                     other = std::clamp(b.Locate(place), b.low, b.high);
        cuts[i].push_back(first), cuts[j].push_back(other);
        const double gap = Norm(a.Eval(first) - b.Eval(other));
        // Borders of the same surface say nothing about contact, and cuts made with the wider
        // corner tolerance may have a gap too large for one.
        if (borders_[i].GetSide() != borders_[j].GetSide() && gap <= pair_.resolution) touches_.push_back(place);
      }
    }
  std::vector<Stretch> stretches;
  for (size_t i = 0; i < borders_.size(); ++i) {
    std::sort(cuts[i].begin(), cuts[i].end());
    // The corner tolerance as a difference in w: on a circle of radius 4, a length of 0.002 is an
    // angle of 0.0005.
    const double near = near_ / borders_[i].GetSpeed(), low = cuts[i].front(), high = cuts[i].back();
    std::vector<double> ends = {low};
    // Cuts that are too close to the last one kept or to the high end are dropped, which prevents
    // tiny stretches. Both ends of the border stay.
    for (const double cut : cuts[i])
      if (cut > ends.back() + near && cut < high - near) ends.push_back(cut);
    ends.push_back(high);
    for (size_t j = 0; j + 1 < ends.size(); ++j) stretches.push_back({i, ends[j], ends[j + 1], false});
  }
  // Before any stretch is added, since AddStretch recognises equal edges by their final corner
  // numbers.
  JoinCorners(stretches);
  for (const Stretch& stretch : stretches) AddStretch(stretch);
  for (Edge& edge : edges_)
    for (const int side : {0, 1}) {
      bool isBorder = false;
      // A seam has two borders of one surface on the same edge, one for each side, so both flags
      // become true and the surface goes on across it.
      for (const Stretch& stretch : edge.stretches) {
        const Border& border = borders_[stretch.border];
        if (border.GetSide() != side) continue;
        isBorder = true;
        (border.isLeft != stretch.isReversed ? edge.isLeft : edge.isRight)[side] = true;
      }
      // Without a border of this surface along the edge, both sides of it are alike, and one test
      // at the middle settles both.
      if (!isBorder) edge.isLeft[side] = edge.isRight[side] = Holds(side, EvalMiddle(edge));
    }
  // An edge that one of the surfaces doesn't reach on either side can bound nothing they share.
  // Removing it also spares the loops from it.
  std::erase_if(edges_, [](const Edge& edge) {
    return !(edge.isLeft[0] || edge.isRight[0]) || !(edge.isLeft[1] || edge.isRight[1]);
  });
}

// Compares the edges at one distance from the corner, where edges that touch have parted.
std::vector<VekWay> DividedPlane::FindWays() const {
  // Half the distance to the nearest edge middle, for each corner. One common reach for all edges
  // there makes their directions comparable.
  std::vector<double> reaches(corners_.size(), std::numeric_limits<double>::infinity());
  for (const Edge& edge : edges_)
    for (const size_t corner : edge.corners)
      reaches[corner] = std::min(reaches[corner], 0.5 * Norm(EvalMiddle(edge) - corners_[corner]));
  std::vector<VekWay> ways;
  for (const Edge& edge : edges_) {
    const Stretch& stretch = edge.stretches[0];
    const VekFlatCurve& shape = borders_[stretch.border].shape;
    double directions[2];
    for (const bool isEnd : {false, true}) {
      // On a circle the step is the angle whose chord is as long as the reach. For a whole circle
      // of radius 4 the middle is 8 away, the reach is 4 and the step 2 asin(0.5), a sixth of a
      // turn.
      const double reach = reaches[edge.corners[isEnd]], w = isEnd ? stretch.end : stretch.start,
                   step = shape.radius > 0 ? 2 * std::asin(std::min(1., reach / (2 * shape.radius))) : reach;
      const VekFlat way = shape.Eval(isEnd ? w - step : w + step) - shape.Eval(w);
      directions[isEnd] = std::atan2(way.y, way.x);
    }
    // Two ways for each edge, in this order, so that their indices are the halves that GetStart
    // and IsLeftOf decode.
    ways.push_back({edge.corners[0], edge.corners[1], directions[0], directions[1]});
    ways.push_back({edge.corners[1], edge.corners[0], directions[1], directions[0]});
  }
  return ways;
}

// Half the integral of x dy - y dx around the loop, positive if it runs counter-clockwise. A whole
// circle of radius 2 has equal ends, so only 4 times 2 pi remains, and half of that is its area, 4
// pi.
double DividedPlane::ComputeArea(const Loop& loop) const {
  double area = 0;
  for (const size_t half : loop) {
    const Stretch& stretch = edges_[half / 2].stretches[0];
    const VekFlatCurve& shape = borders_[stretch.border].shape;
    const VekFlat start = shape.Eval(stretch.start), end = shape.Eval(stretch.end);
    const double swept = shape.radius > 0
                             ? Cross(shape.origin, end - start) +
                                   shape.radius * shape.radius * shape.way.y * (stretch.end - stretch.start)
                             : Cross(start, end);
    area += (half % 2 ? -0.5 : 0.5) * swept;
  }
  return area;
}

// Of the stretches along one edge those count on whose side the face lies.
bool DividedPlane::MakeLine(const std::vector<Stretch>& stretches, bool isForward, VekSharedFlat::Line& line) const {
  if (stretches.empty()) return false;
  const auto evaluate = [&](const Stretch& stretch) {
    return borders_[stretch.border].shape.Eval(0.5 * (stretch.start + stretch.end));
  };
  // How far the stretch lies towards the face, compared with the first one. The face is on the
  // left of the loop, so the sign changes where the stretch runs against it.
  const auto getInward = [&](const Stretch& stretch) {
    const VekFlat way = borders_[stretch.border].EvalTangent(0.5 * (stretch.start + stretch.end));
    return Cross(way, evaluate(stretch) - evaluate(stretches[0])) * (isForward != stretch.isReversed ? 1 : -1);
  };
  // Borders that are nearly one: the inner one lies on both surfaces.
  const Stretch& own = *std::max_element(stretches.begin(), stretches.end(), [&](const Stretch& a, const Stretch& b) {
    return getInward(a) < getInward(b) - kExact * pair_.resolution;
  });
  const Border& border = borders_[own.border];
  const double w = 0.5 * (own.start + own.end);
  // The sense is now that of the chosen border's own unknown, which may run against the edge.
  line.k = border.k, line.isForward = isForward != own.isReversed;
  line.low = FindUnknown(border, own.start), line.high = FindUnknown(border, own.end);
  line.place[static_cast<size_t>(border.k)] = border.value;
  line.place[static_cast<size_t>(border.k ^ 1)] = FindUnknown(border, w);
  const int other = 1 - border.GetSide();
  // A border of the other surface along the same edge gives its unknowns directly, with the
  // constant one exact. Only without such a border is the point inverted.
  for (const Stretch& stretch : stretches) {
    const Border& twin = borders_[stretch.border];
    if (twin.GetSide() != other) continue;
    line.place[static_cast<size_t>(twin.k)] = twin.value;
    line.place[static_cast<size_t>(twin.k ^ 1)] = FindUnknown(twin, twin.shape.Locate(border.shape.Eval(w)));
    return true;
  }
  // The edge is inside the other surface here. If no parameter is found within the part, the whole
  // result is given up.
  VekSurParam there;
  if (!pair_.surface[other]->InvertPoint(pair_.EvalPoint(border.GetSide(), line.place.data()), limits_[other], there))
    return false;
  there.GetParams(line.place[static_cast<size_t>(2 * other)], line.place[static_cast<size_t>(2 * other + 1)]);
  return true;
}

bool DividedPlane::MakeLoop(const Loop& loop, std::vector<VekSharedFlat::Line>& lines) const {
  struct Run {
    std::vector<Stretch> stretches;
    bool isForward;
  };
  std::vector<Run> runs;
  // Where another border only touches, the line goes on.
  const auto join = [&](Run& run, const Run& next) {
    // All stretches are compared before any is changed, so a refused run stays as it was. The ends
    // can be compared exactly, as neighbouring stretches share the same cut value.
    if (run.isForward != next.isForward || run.stretches.size() != next.stretches.size()) return false;
    for (size_t i = 0; i < run.stretches.size(); ++i) {
      const Stretch &a = run.stretches[i], &b = next.stretches[i];
      if (a.border != b.border || a.isReversed != b.isReversed || (a.end != b.start && a.start != b.end)) return false;
    }
    for (size_t i = 0; i < run.stretches.size(); ++i) {
      Stretch& a = run.stretches[i];
      const Stretch& b = next.stretches[i];
      // Stretches from 0 to 2 and from 2 to 5 on one border become one from 0 to 5, whichever way
      // the loop runs.
      a.start = std::min(a.start, b.start), a.end = std::max(a.end, b.end);
    }
    return true;
  };
  for (const size_t half : loop) {
    Run run{{}, half % 2 == 0};
    // Only borders of surfaces that lie on the face's side are kept. Where the other surface
    // merely ends on the far side, its border doesn't bound this face.
    for (const Stretch& stretch : edges_[half / 2].stretches)
      if ((borders_[stretch.border].isLeft != stretch.isReversed) == run.isForward) run.stretches.push_back(stretch);
    const VekFlat corner = corners_[GetStart(half)];
    const bool isPole =
        std::any_of(poles_.begin(), poles_.end(), [&](VekFlat pole) { return Norm(pole - corner) <= near_; });
    // At a pole a new line starts even if the same borders go on.
    if (runs.empty() || isPole || !join(runs.back(), run)) runs.push_back(run);
  }
  for (const Run& run : runs) {
    lines.emplace_back();
    if (!MakeLine(run.stretches, run.isForward, lines.back())) return false;
  }
  return true;
}

bool DividedPlane::FindShared(VekSharedFlat& shared) {
  // Faces lie on the left of their loops in the common plane, and a surface with a reversed normal
  // sees that mirrored.
  std::copy_n(isUpright_, 2, shared.isLeftInside.begin());
  for (const Loop& loop : VekFindFaceLoops(FindWays())) {
    // Both surfaces must be on the left all along a loop for its face to be shared. None at all
    // means another face, and only some means a contradiction.
    const auto inside =
        std::ranges::count_if(loop, [&](size_t half) { return IsLeftOf(half, 0) && IsLeftOf(half, 1); });
    if (inside == 0) continue;
    // The area must be positive, as the face is within its loop.
    if (inside < std::ssize(loop) || !(ComputeArea(loop) > 0)) return false;  // borders that cross themselves
    shared.faces.emplace_back();
    if (!MakeLoop(loop, shared.faces.back())) return false;
  }
  std::vector<bool> hasEdge(corners_.size(), false);
  for (const Edge& edge : edges_) {
    for (const size_t corner : edge.corners) hasEdge[corner] = true;
    // What is left are edges with the surfaces on opposite sides. Shared area on either side means
    // that the edge belongs to a face or lies within one.
    if ((edge.isLeft[0] && edge.isLeft[1]) || (edge.isRight[0] && edge.isRight[1])) continue;
    // Edges were matched with the wider corner tolerance, but contact needs the borders within a
    // resolution.
    if (ComputeWidth(edge) > pair_.resolution) continue;
    shared.lines.emplace_back();
    if (!MakeLine(edge.stretches, true, shared.lines.back())) return false;
  }
  for (const VekFlat touch : touches_) {
    const size_t corner = FindCorner(touch);
    // A touch at the corner of an edge is no single place. The number can be beyond the flags,
    // because FindCorner may just have added it.
    if (corner < hasEdge.size() && hasEdge[corner]) continue;
    // Marking the corner keeps a second touch there from giving the same point again.
    hasEdge.resize(corners_.size(), false), hasEdge[corner] = true;
    std::array<double, 4> x;
    for (int side = 0; side < 2; ++side) {
      VekSurParam at;
      if (!pair_.surface[side]->InvertPoint(origin_ + x_ * touch.x + y_ * touch.y, limits_[side], at)) return false;
      at.GetParams(x[static_cast<size_t>(2 * side)], x[static_cast<size_t>(2 * side + 1)]);
    }
    shared.points.push_back(x);
  }
  return true;
}

// What a surface has between two of its lines, in one plane.
struct Strip {
  int k;  // the unknown that is constant on both lines
  double low, high;
  VekMathPoint origin;
  VekMathVector normal;
};

constexpr double kInCell[] = {0.0371, 0.5127, 0.9683};

// Where one of them is not flat, it nearly always bends at the first place.
bool LiesInPlane(const VekSurSurPair& pair, Strip& strip, const std::vector<double>& across) {
  // Times the 0.01 used for planes, this allows a bend of 10 resolutions over a cell. It is only a
  // cheap early rejection, and the heights below decide.
  constexpr double kMostBend = 1000;  // of a polynomial of degree 5, in its largest deviation from a plane
  const int side = strip.k / 2;
  const double most = kExact * pair.resolution;
  bool isFirst = true;
  for (size_t i = 0; i + 1 < across.size(); ++i)
    for (const double s : kInCell)
      for (const double t : kInCell) {
        double x[4];
        x[strip.k] = std::lerp(strip.low, strip.high, s), x[strip.k ^ 1] = std::lerp(across[i], across[i + 1], t);
        VekSurEvalLocal there;
        pair.surface[side]->Eval(pair.CreateParam(side, x),
                                 VekSurEvalCommand::EvalPoint | VekSurEvalCommand::EvalFirstDeriv |
                                     (isFirst ? VekSurEvalCommand::EvalSecondDeriv : 0),
                                 there);
        VekMathPoint place;
        VekMathVector u, v;
        there.GetPoint(place), there.GetFirstDeriv(u, v);
        const VekMathVector normal = u ^ v;
        if (isFirst) {
          strip.origin = place, strip.normal = normal, isFirst = false;
          if (!(strip.normal.Norm() > 0)) return false;
          strip.normal.Normalize();
          VekMathVector bends[3];
          there.GetSecondDeriv(bends[0], bends[1], bends[2]);
          const double along = strip.high - strip.low, beside = across[i + 1] - across[i];
          // Sizes of the cell in the first and second unknown, whichever of them the strip holds
          // constant, to match the derivatives.
          const double sizes[2] = {strip.k % 2 ? beside : along, strip.k % 2 ? along : beside};
          if (std::fabs(bends[0] * strip.normal) * sizes[0] * sizes[0] > kMostBend * most ||
              std::fabs(bends[2] * strip.normal) * sizes[1] * sizes[1] > kMostBend * most)
            return false;
        }
        // The height is measured from the first place along its normal. The negated comparison
        // also rejects normals that vanish, turn over or are not numbers.
        if (std::fabs((place - strip.origin) * strip.normal) > most || !(normal * strip.normal > 0)) return false;
      }
  return true;
}

// Whether a cell beside one of its two lines lies in the same plane.
bool GoesOn(const VekSurSurPair& pair, const Strip& strip, const std::vector<double>& along,
            const std::vector<double>& across) {
  const int side = strip.k / 2;
  // Nine places of one cell, its middle first; a single one out of the plane settles it.
  const auto isLevel = [&](double low, double high, double from, double to) {
    for (const double s : {0.5, 0.1, 0.9})
      for (const double t : {0.5, 0.1, 0.9}) {
        double x[4];
        x[strip.k] = std::lerp(low, high, s), x[strip.k ^ 1] = std::lerp(from, to, t);
        if (std::fabs((pair.EvalPoint(side, x) - strip.origin) * strip.normal) > kExact * pair.resolution) return false;
      }
    return true;
  };
  // An exact search works because the strip's ends were copied from these breaks.
  const auto low = std::ranges::find(along, strip.low), high = std::ranges::find(along, strip.high);
  // A neighbour that is flat over its full length has already been merged into the strip. This
  // finds those that are flat in only some of their cells.
  for (size_t i = 0; i + 1 < across.size(); ++i)
    if ((low != along.begin() && isLevel(*(low - 1), *low, across[i], across[i + 1])) ||
        (high + 1 != along.end() && isLevel(*high, *(high + 1), across[i], across[i + 1])))
      return true;
  return false;
}

// Nothing where a flat part is more than a strip.
std::vector<Strip> FindStrips(const VekSurSurPair& pair, int side) {
  std::vector<Strip> strips;
  const std::vector<double> breaks[2] = {pair.FindBreaks(2 * side), pair.FindBreaks(2 * side + 1)};
  for (const int d : {0, 1}) {
    const size_t known = strips.size();
    for (size_t i = 0; i + 1 < breaks[d].size(); ++i) {
      Strip strip{2 * side + d, breaks[d][i], breaks[d][i + 1], {}, {}};
      if (!LiesInPlane(pair, strip, breaks[1 - d])) continue;
      // Adjoining strips become one only if each origin lies in the plane of the other and the
      // normals point the same way.
      const bool goesOn =
          strips.size() > known && strips.back().high == strip.low &&
          std::fabs((strip.origin - strips.back().origin) * strip.normal) <= kExact * pair.resolution &&
          std::fabs((strip.origin - strips.back().origin) * strips.back().normal) <= kExact * pair.resolution &&
          strip.normal * strips.back().normal > 0;
      if (goesOn)
        strips.back().high = strip.high;
      else
        strips.push_back(strip);
    }
    // Strips in both directions can't be described by a single interval.
    if (known > 0 && strips.size() > known) return {};
    for (const Strip& strip : strips)
      if (strip.k % 2 == d && GoesOn(pair, strip, breaks[d], breaks[1 - d])) return {};
    // One strip over the whole range means that the entire surface is flat. Trying the other
    // direction would find it again and be taken for a second kind of strip.
    if (strips.size() == 1 && strips[0].low == breaks[d].front() && strips[0].high == breaks[d].back()) break;
  }
  return strips;
}

}  // namespace

// Gives the parts of the domain in which VekFindSharedFlat is worth trying; they are candidates,
// not proven areas. It is empty if either surface has no usable strip.
std::vector<VekMathIntervalND> VekFindFlatParts(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return {};
  std::vector<Strip> strips[2];
  std::vector<VekMathBox> boxes[2];
  const auto cut = [&](const Strip& strip, VekMathIntervalND& part) {
    part.SetInterval(strip.k, VekMathInterval(strip.low, strip.high));
  };
  for (const int side : {0, 1}) {
    strips[side] = FindStrips(pair, side);
    if (strips[side].empty()) return {};
    for (const Strip& strip : strips[side]) {
      VekMathIntervalND part = pair.domain;
      cut(strip, part);
      // Boxes and strips are added together, so the indices from the box search hold for both.
      boxes[side].emplace_back();
      pair.surface[side]->GetBoundingBox(MakeLimits(*pair.surface[side], part, 2 * side), boxes[side].back());
    }
  }
  std::vector<VekMathIntervalND> parts;
  for (const auto& [i, j] : VekBoxTree::FindNear(VekBoxTree(boxes[0]), VekBoxTree(boxes[1]), pair.resolution)) {
    const Strip &a = strips[0][static_cast<size_t>(i)], &b = strips[1][static_cast<size_t>(j)];
    constexpr double kAlike = 0.99;  // what is tilted less is compared place by place
    // The absolute value lets opposite normals pass, as the surfaces may face each other. A limit
    // of 0.99 is a tilt of about 8 degrees.
    if (std::fabs(a.normal * b.normal) < kAlike) continue;
    parts.push_back(pair.domain);
    // The two strips restrict different unknowns, so neither cut undoes the other.
    cut(a, parts.back()), cut(b, parts.back());
  }
  return parts;
}

// No value means that the surfaces aren't in one plane, a border has no fitting shape or the loops
// can't be resolved. Surfaces in one plane that share nothing give a value with empty lists
// instead.
std::optional<VekSharedFlat> VekFindSharedFlat(const VekSurSurPair& pair, const VekMathIntervalND& part) {
  DividedPlane plane(pair, part);
  if (!plane.FindPlane() || !plane.FindBorders()) return std::nullopt;
  plane.FindEdges();
  VekSharedFlat shared;
  return plane.FindShared(shared) ? std::optional(shared) : std::nullopt;
}
