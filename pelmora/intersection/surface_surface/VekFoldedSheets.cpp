/*
 * Finds the areas, lines and points that two different surfaces share when both fall into flat
 * cells, and gives up with nothing when one does not. Find makes the cheap tests first, then Meet
 * compares cells that lie near each other and hands their meetings to a Joint. The Joint just
 * collects until Join is called, because sides and lines can be cut at the corners of their
 * neighbours once these are known. Join settles the areas first, then lines outside them, then
 * points on neither. Pieces point into the cell lists that Find owns, so these must stay unchanged
 * until the result is made.
 */
#include "VekFoldedSheets.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <set>

#include "VekBoxTree.h"
#include "VekFaceLoops.h"
#include "VekFlatCell.h"
#include "VekGroups.h"
#include "VekMathInterruption.h"
#include "VekPlacesInSpace.h"
#include "VekSurSurPair.h"
#include "VekSurface.h"

namespace {

using Place = VekFoldedSheets::Place;
using Curve = VekFoldedSheets::Curve;

// One cell of the first surface and one of the second. Unknowns 0 and 1 are u and v of the first,
// 2 and 3 those of the second: k = 3 leads to cell 1 and direction 1.
struct Cells {
  const VekFlatCell* of[2];

  double GetSpeed(size_t k) const { return of[k / 2]->GetSpeed(static_cast<int>(k % 2)); }
  VekMathPoint EvalPoint(const Place& x) const {  // half way between both
    const VekMathPoint first = of[0]->EvalPoint(x.data());
    return first + 0.5 * (of[1]->EvalPoint(x.data() + 2) - first);
  }
  // The clamp keeps both halves of the place within their cells. A point beyond a cell thus yields
  // a place on its border, and a caller that must know whether the point really fits has to
  // compare afterwards, as Divide and IsInArea do.
  Place Invert(const VekMathPoint& place) const {
    Place x;
    for (const size_t side : {0, 1}) of[side]->Invert(place, x.data() + 2 * side), of[side]->Clamp(x.data() + 2 * side);
    return x;
  }
};

struct Piece {  // of a side of a common area, or of a line
  Cells cells;
  Place start, end;
  // At first the numbers that Add has returned; Divide replaces them by those of their groups.
  size_t from, to;  // numbers of corners
};
using Pieces = std::vector<Piece>;

// Those that are meant to be one have one number.
class Corners {
 public:
  // `arePlaces`: whether one point on other parts of the surfaces, as on both sides of a seam, is another corner.
  Corners(const VekSurSurPair& pair, bool arePlaces)
      : pair_(pair), near_(kOneCorner * pair.resolution), arePlaces_(arePlaces) {}

  // Returns the number of this entry, not of its group: a later point can still join two groups,
  // so GetNumber has to be asked after the last Add. Groups grow through neighbours: with near_ =
  // 1, points at 0, 0.8 and 1.6 can become one corner, though the outer two are farther apart than
  // near_.
  size_t Add(const VekMathPoint& point, const Place& x) {
    const size_t own = points_.size();
    points_.push_back(point), xs_.push_back(x), same_.Add();
    places_.VisitNear(point, near_, [&](size_t i) {
      if (GetNumber(i) != GetNumber(own) && points_[i].DistanceTo(point) <= near_ && IsSame(i, x))
        same_.Join(std::max(GetNumber(i), GetNumber(own)), std::min(GetNumber(i), GetNumber(own)));
    });
    places_.Add(point);
    return own;
  }
  size_t GetNumber(size_t i) const { return same_.Find(i); }

  // Cuts a piece where other corners lie on it.
  void Divide(Piece whole, Pieces& pieces) const {
    // Groups may have grown since the piece was made. If its ends have become one corner, the
    // piece is dropped, and its neighbours then meet in that corner.
    whole.from = GetNumber(whole.from), whole.to = GetNumber(whole.to);
    if (whole.from == whole.to) return;
    const VekMathPoint from = whole.cells.EvalPoint(whole.start);
    const VekMathVector way = whole.cells.EvalPoint(whole.end) - from;
    const double length = way.Norm();
    struct Cut {
      double along;
      size_t corner;
      Place x;
    };
    std::vector<Cut> cuts;
    // The ball around the middle reaches both ends. A corner cuts if it lies strictly between
    // them, within near_ of the straight way, and belongs to another group than either end. On a
    // way of length 10, corners at 4 and 7 give the pieces 0 to 4, 4 to 7 and 7 to 10.
    places_.VisitNear(from + 0.5 * way, 0.5 * length, [&](size_t i) {
      const VekMathVector step = points_[i] - from;
      const double along = step * way / length;
      const size_t corner = GetNumber(i);
      if (corner == whole.from || corner == whole.to || along <= 0 || along >= length ||
          (step - way * (along / length)).Norm() > near_)
        return;
      Place x = whole.cells.Invert(points_[i]);
      // A parameter that is constant along the piece stays exactly so at the cut. Inversion could
      // leave rounding in it, and AreOnOneBorder compares with ==.
      for (size_t k = 0; k < 4; ++k)
        if (whole.start[k] == whole.end[k]) x[k] = whole.start[k];
      if (IsSame(i, x)) cuts.push_back({along, corner, x});
    });
    std::sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) { return a.along < b.along; });
    Piece piece = whole;
    for (const Cut& cut : cuts) {
      // Several points of one group can follow each other on the way. The first of them cuts; the
      // next would give a piece that begins and ends at one corner.
      if (cut.corner == piece.from) continue;
      piece.to = cut.corner, piece.end = cut.x;
      pieces.push_back(piece);
      piece.from = cut.corner, piece.start = cut.x;
    }
    piece.to = whole.to, piece.end = whole.end;
    pieces.push_back(piece);
  }

 private:
  bool IsSame(size_t i, const Place& x) const {
    return !arePlaces_ || (pair_.features[0].IsSamePlace(xs_[i].data(), x.data(), near_) &&
                           pair_.features[1].IsSamePlace(xs_[i].data() + 2, x.data() + 2, near_));
  }

  const VekSurSurPair& pair_;
  const double near_;
  const bool arePlaces_;
  std::vector<VekMathPoint> points_;
  std::vector<Place> xs_;
  VekGroups same_;
  VekPlacesInSpace places_;
};

class Joint {
 public:
  explicit Joint(const VekSurSurPair& pair) : pair_(pair), corners_(pair, true), spots_(pair, false) {}

  void Add(const Cells& cells, const VekFlatMeeting& meeting);
  VekFoldedSheets Join();
  std::vector<VekFoldedSheets::Border> JoinAreas() const;

 private:
  struct Area {  // a common one of two cells, which is convex
    Cells cells;
    std::vector<VekMathPoint> corners;
  };
  void AddArea(const Cells& cells, const std::vector<VekFlatMeeting::Corner>& area);
  void AddLine(const Cells& cells, const VekFlatMeeting::Line& line);
  bool IsInArea(const Cells& cells, const Place& x) const;
  Pieces FindBorders() const;
  std::vector<Pieces> Chain(const Pieces& pieces) const;
  Pieces FindLines() const;
  std::vector<Pieces> JoinLines(const Pieces& pieces) const;
  bool IsAtCrease(const Place& x) const;
  bool AreOnOneBorder(const Piece& a, const Piece& b) const;
  static constexpr double kStraight = 0.5;
  bool IsStraight(const Piece* first, const Piece* last, double allowed = kStraight) const;
  std::vector<Curve> MakeCurves(const Pieces& row) const;
  Curve MakeCurve(const Piece& first, const Piece& last, bool isStraight) const;
  Curve JoinCurves(const std::vector<Curve>& curves) const;

  const VekSurSurPair& pair_;
  Corners corners_, spots_;  // of areas, and all of them as points in space
  // The ends of sides_ are numbers in corners_, those of lines_ are numbers in spots_. The two
  // must not be mixed.
  Pieces sides_, lines_;
  std::vector<Area> areas_;
  // Null until Join builds it, with the indexes of areas_. IsInArea needs it, so FindLines cannot
  // run earlier.
  std::unique_ptr<VekBoxTree> areaBoxes_;
  std::vector<std::pair<Cells, Place>> points_;
};

void Joint::Add(const Cells& cells, const VekFlatMeeting& meeting) {
  if (!meeting.area.empty()) AddArea(cells, meeting.area);
  for (const VekFlatMeeting::Line& line : meeting.lines) AddLine(cells, line);
  for (const Place& x : meeting.points) points_.emplace_back(cells, x);
}

// The last side leads back to the first corner. A corner enters corners_ twice, as the end of one
// side and the start of the next, and its equal place joins the two entries. It enters spots_ as
// well, so that lines are cut where they pass it.
void Joint::AddArea(const Cells& cells, const std::vector<VekFlatMeeting::Corner>& area) {
  Area flat{cells, {}};
  for (size_t i = 0; i < area.size(); ++i) {
    const Place &start = area[i].x, &end = area[(i + 1) % area.size()].x;
    const VekMathPoint from = cells.EvalPoint(start), to = cells.EvalPoint(end);
    flat.corners.push_back(from), spots_.Add(from, start);
    sides_.push_back({cells, start, end, corners_.Add(from, start), corners_.Add(to, end)});
  }
  areas_.push_back(flat);
}

// A line within the resolution of a side lies on it.
void Joint::AddLine(const Cells& cells, const VekFlatMeeting::Line& line) {
  Piece piece{cells, line.start, line.end, 0, 0};
  for (size_t k = 0; k < 4; ++k) {
    const VekFlatCell& cell = *cells.of[k / 2];
    // One resolution in space as a step of the parameter: a resolution of 0.001 at a speed of 2
    // gives 0.0005. When both ends are that near a side, they get its exact value, which later
    // comparisons with == depend on.
    const double near = pair_.resolution / cells.GetSpeed(k);
    for (const double side : {cell.GetLow(static_cast<int>(k % 2)), cell.GetHigh(static_cast<int>(k % 2))})
      if (std::fabs(piece.start[k] - side) <= near && std::fabs(piece.end[k] - side) <= near)
        piece.start[k] = piece.end[k] = side;
  }
  // Comes after the ends have been moved to sides, so that spots_ holds the places that the piece
  // keeps.
  piece.from = spots_.Add(cells.EvalPoint(piece.start), piece.start);
  piece.to = spots_.Add(cells.EvalPoint(piece.end), piece.end);
  lines_.push_back(piece);
}

// Also on its border. Where another part of a surface crosses an area, it does not belong to it.
bool Joint::IsInArea(const Cells& cells, const Place& x) const {
  const VekMathPoint place = cells.EvalPoint(x);
  const double near = kOneCorner * pair_.resolution;
  const auto holds = [&](const Area& area) {
    // The corners run counterclockwise about this normal, so `normal ^ side` points inward and a
    // negative product means outside. The product grows with the length of the side, and so does
    // the limit: near = 0.01 and length = 5 allow -0.05.
    const VekMathVector& normal = area.cells.of[0]->GetNormal();
    for (size_t i = 0; i < area.corners.size(); ++i) {
      const VekMathVector side = area.corners[(i + 1) % area.corners.size()] - area.corners[i];
      const double length = side.Norm();  // a shorter one has no direction
      if (length > near && (normal ^ side) * (place - area.corners[i]) < -near * length) return false;
    }
    const Place there = area.cells.Invert(place);
    return pair_.features[0].IsSamePoint(x.data(), there.data(), near) &&
           pair_.features[1].IsSamePoint(x.data() + 2, there.data() + 2, near);
  };
  // Overwritten at each visit, so the walk has to end at the first area that holds the place. The
  // callback returns false for that.
  bool isInside = false;
  const double reach = near * near;
  areaBoxes_->VisitNear(place, 0, areaBoxes_->GetSize() - 1, reach, [&](int i) {
    isInside = holds(areas_[static_cast<size_t>(i)]);
    return !isInside;
  });
  return isInside;
}

// Where both cells have the middle of the way.
Place EvalMiddle(const Piece& piece) {
  const VekMathPoint start = piece.cells.EvalPoint(piece.start), end = piece.cells.EvalPoint(piece.end);
  return piece.cells.Invert(start + 0.5 * (end - start));
}

// The sides of areas but for those that two areas have from both sides.
Pieces Joint::FindBorders() const {
  // Keyed by both ends in the direction of travel. Neighbouring areas run through a common side in
  // opposite directions, so a piece from 3 to 7 looks for one from 7 to 3, and both vanish. Equal
  // keys can occur, and a piece takes away just one twin.
  std::multimap<std::pair<size_t, size_t>, Piece> open;
  for (const Piece& side : sides_) {
    VekMathInterruption::Check();
    Pieces pieces;
    // Cutting must come before matching. A side from 0 to 10 that borders one area from 0 to 4 and
    // another from 4 to 10 finds its twins only as two pieces.
    corners_.Divide(side, pieces);
    for (const Piece& piece : pieces)
      if (const auto twin = open.find({piece.to, piece.from}); twin != open.end())
        open.erase(twin);
      else
        open.emplace(std::pair(piece.from, piece.to), piece);
  }
  Pieces rest;
  for (const auto& [ends, piece] : open) rest.push_back(piece);
  return rest;
}

// In the first parameter plane, away from an end of a piece.
double GetDirection(const Piece& piece, bool isStart) {
  // The speeds bring steps in u and v to one scale before the angle is taken. With speeds of 1, a
  // piece from (0, 0) to (1, 1) has 45 degrees at its start and -135 at its end, here in radians.
  const Place &from = isStart ? piece.start : piece.end, &to = isStart ? piece.end : piece.start;
  return std::atan2((to[1] - from[1]) * piece.cells.GetSpeed(1), (to[0] - from[0]) * piece.cells.GetSpeed(0));
}

// Closed ones, each around an area on its left or around a hole in one.
std::vector<Pieces> Joint::Chain(const Pieces& pieces) const {
  std::vector<VekWay> ways;
  for (const Piece& piece : pieces)
    ways.push_back({piece.from, piece.to, GetDirection(piece, true), GetDirection(piece, false)});
  std::vector<Pieces> chains;
  // The loops consist of indexes into `ways`, which has the order of `pieces`.
  for (const std::vector<size_t>& loop : VekFindFaceLoops(ways)) {
    chains.emplace_back();
    for (const size_t i : loop) chains.back().push_back(pieces[i]);
  }
  return chains;
}

// What lines have beside areas, each piece once.
Pieces Joint::FindLines() const {
  // Neighbouring cells can both yield the line along their common side, perhaps in opposite
  // directions. The sorted ends make one key of both.
  std::set<std::pair<size_t, size_t>> known;
  Pieces rest;
  for (const Piece& line : lines_) {
    VekMathInterruption::Check();
    Pieces pieces;
    // The corners of areas are among the spots, so a line is cut there, and the middle of a piece
    // then decides for the whole piece.
    spots_.Divide(line, pieces);
    for (const Piece& piece : pieces)
      if (known.insert(std::minmax(piece.from, piece.to)).second && !IsInArea(piece.cells, EvalMiddle(piece)))
        rest.push_back(piece);
  }
  return rest;
}

// Other curves pass over faint folds, too, and end at creases.
bool Joint::IsAtCrease(const Place& x) const {
  bool isAtCrease = false;
  for (size_t k = 0; k < 4; ++k) {
    const double near = pair_.resolution / pair_.speed[k];
    pair_.creaseValues[k].VisitNear(x[k], 2 * near,
                                    [&](size_t i) { isAtCrease |= std::fabs(x[k] - pair_.creases[i].value) <= near; });
  }
  return isAtCrease;
}

// Whether they run along one border of a surface.
bool Joint::AreOnOneBorder(const Piece& a, const Piece& b) const {
  // Equality can be exact because AddLine gives lines along a side its very value and Divide keeps
  // it.
  for (size_t k = 0; k < 4; ++k) {
    const VekMathInterval range = pair_.domain.GetInterval(static_cast<int>(k));
    if (a.start[k] == a.end[k] && a.start[k] == b.start[k] && a.start[k] == b.end[k] &&
        (a.start[k] == range.GetMin() || a.start[k] == range.GetMax()))
      return true;
  }
  return false;
}

// Rows of pieces that go on where no other line ends: over faint folds, straight, or along one border.
std::vector<Pieces> Joint::JoinLines(const Pieces& pieces) const {
  // A piece stands here under both of its ends. A corner with two entries therefore links two
  // pieces; one entry is a free end, three or more are a branching, and a row stops at either.
  std::multimap<size_t, size_t> ends;
  for (size_t i = 0; i < pieces.size(); ++i) ends.emplace(pieces[i].from, i), ends.emplace(pieces[i].to, i);
  std::vector<bool> isUsed(pieces.size(), false);
  std::vector<Pieces> rows;
  for (size_t start = 0; start < pieces.size(); ++start) {
    if (isUsed[start]) continue;
    isUsed[start] = true;
    Pieces row = {pieces[start]};
    Pieces before;  // the nearest first
    // `before` grows towards the start, so its last piece is the first of the row.
    const auto getFirst = [&]() -> const Piece& { return before.empty() ? row.front() : before.back(); };
    for (const bool isForward : {true, false})
      for (bool isEnd = false; !isEnd;) {
        const size_t at = isForward ? row.back().to : getFirst().from;
        const auto [first, last] = ends.equal_range(at);
        isEnd = true;
        if (std::distance(first, last) != 2) break;
        // The outermost piece of the row is one of the two and is used, so the other one is
        // wanted. If that is used as well, the row has closed into a ring, or the neighbour
        // belongs to an earlier row.
        const size_t next = isUsed[first->second] ? std::next(first)->second : first->second;
        if (isUsed[next]) break;
        Piece piece = pieces[next];
        // A piece recorded the other way round is turned, because IsStraight and MakeCurve expect
        // ends to meet starts along the row.
        if ((isForward ? piece.from : piece.to) != at)
          std::swap(piece.from, piece.to), std::swap(piece.start, piece.end);
        const Piece joined[2] = {isForward ? row.back() : piece, isForward ? piece : getFirst()};
        // The corner is one point in space, but the row also needs it to be one place in both
        // parameter planes. Where the parameters leap, as at a seam, the row ends.
        if (!pair_.IsSamePlace(joined[0].end.data(), joined[1].start.data()) ||
            (IsAtCrease(joined[0].end) && !IsStraight(joined, joined + 1) && !AreOnOneBorder(joined[0], joined[1])))
          break;
        isUsed[next] = true, isEnd = false;
        (isForward ? row : before).push_back(piece);
      }
    row.insert(row.begin(), before.rbegin(), before.rend());
    rows.push_back(row);
  }
  return rows;
}

// Whether one line in both parameter planes stands for a row of pieces. `allowed` is in resolutions.
bool Joint::IsStraight(const Piece* first, const Piece* last, double allowed) const {
  const Place &from = first->start, &to = last->end;
  const auto isOn = [&](const Piece& piece, const Place& x) {
    // Projects the place on the line through all four unknowns, weighted by speed. From (0, 0, 0,
    // 0) to (10, 0, 10, 0) at speeds of 1, the place (5, 0, 5.4, 0) gives 104 / 200 = 0.52. The
    // line has 5.2 there, so both surfaces are off by 0.2.
    double along = 0, square = 0;
    for (size_t k = 0; k < 4; ++k) {
      const double speed = piece.cells.GetSpeed(k) * piece.cells.GetSpeed(k);
      along += (x[k] - from[k]) * (to[k] - from[k]) * speed, square += (to[k] - from[k]) * (to[k] - from[k]) * speed;
    }
    for (size_t k = 0; k < 4; ++k)
      if (std::fabs(std::lerp(from[k], to[k], along / square) - x[k]) * piece.cells.GetSpeed(k) >
          allowed * pair_.resolution)
        return false;
    return true;
  };
  // The pieces must be neighbours in one array. Middles count too, since a way that is straight in
  // space may bend in the parameters, so that even a single piece can fail. The end of the last
  // one is the goal itself.
  for (const Piece* piece = first; piece <= last; ++piece) {
    if (piece < last && !isOn(*piece, piece->end)) return false;
    if (!isOn(*piece, EvalMiddle(*piece))) return false;
  }
  return true;
}

std::vector<Curve> Joint::MakeCurves(const Pieces& row) const {
  std::vector<Curve> curves;
  for (size_t i = 0; i < row.size();) {
    size_t last = i;
    const bool isStraight = IsStraight(&row[i], &row[i]);
    // Where a long row is much straighter than it need be, so are all of its beginnings.
    constexpr double kSurely = kStraight / 8;
    // The step doubles until it fails once, then halves down to 0. With ten pieces in one line,
    // `last` goes from 0 to 1, 3 and 7; steps of 8 and 4 lead past the end, 2 reaches 9. The loop
    // behind this one adds single pieces under the full limit.
    size_t step = 1;
    for (bool grows = true; isStraight && step > 0; step = grows ? 2 * step : step / 2)
      if (last + step < row.size() && IsStraight(&row[i], &row[last + step], kSurely))
        last += step;
      else
        grows = false;
    while (isStraight && last + 1 < row.size() && IsStraight(&row[i], &row[last + 1])) ++last;
    // A bent piece comes alone, with `last` equal to `i`. MakeCurve relies on it and takes the end
    // of a bent curve from its first argument.
    curves.push_back(MakeCurve(row[i], row[last], isStraight));
    i = last + 1;
  }
  return curves;
}

// The parameter is a length.
Curve Joint::MakeCurve(const Piece& first, const Piece& last, bool isStraight) const {
  const VekMathPoint from = first.cells.EvalPoint(first.start);
  VekMathVector way = last.cells.EvalPoint(last.end) - from;
  // Divides the way and the slopes, so the ends must be apart in space.
  const double length = way.Norm();
  way /= length;
  if (isStraight) {
    // The slopes are constant: a parameter that goes from 2 to 5 over a length of 6 has 0.5 at
    // both nodes.
    VekCurveNode start(0, first.start.data()), end(length, last.end.data());
    for (size_t k = 0; k < 4; ++k) start.first[k] = end.first[k] = (end.x[k] - start.x[k]) / length;
    return {start, end};
  }
  const auto make = [&](double param, const Place& x) {
    VekCurveNode node(param, x.data());
    for (const size_t side : {0, 1}) {
      const VekFlatCell& cell = *first.cells.of[side];
      VekMathVector u, v, mixed;
      cell.EvalDerivatives(x.data() + 2 * side, u, v, mixed);
      const double area = (u ^ v) * cell.GetNormal();
      // Splits a vector in the plane of the cell into steps along u and v. For u = (2, 0), v = (0,
      // 1) and the goal (1, 0), `area` is 2 and the steps are 0.5 and 0.
      const auto solve = [&](const VekMathVector& goal, double* steps) {
        steps[0] = (goal ^ v) * cell.GetNormal() / area, steps[1] = (u ^ goal) * cell.GetNormal() / area;
      };
      double* const slope = node.first + 2 * side;
      // The slopes must be solved first, as the second call reads them. The point moves along the
      // way without acceleration, so what the mixed derivative adds, 2 * slope[0] * slope[1] *
      // mixed, has to be cancelled by the second derivatives of the parameters.
      solve(way, slope), solve(mixed * (-2 * slope[0] * slope[1]), node.second + 2 * side);
    }
    return node;
  };
  // Goes by the parameter of the guess alone and inverts the point at that length of the way. The
  // place in the guess may therefore be a rough one, as it is for the middle node.
  const auto find = [&](const VekCurveNode& guess, VekCurveNode& node) {
    node = make(guess.param, first.cells.Invert(from + guess.param * way));
    return true;
  };
  Curve curve = {make(0, first.start), {}, make(length, first.end)};  // sides of trapezia are hyperbolas to each other
  find({0.5 * length, curve[0].x}, curve[1]);
  VekRefine(pair_, pair_.resolution, curve, find);
  return curve;
}

// One curve along a border that turns at once on the other surface. A tiny arc leads around each corner.
Curve Joint::JoinCurves(const std::vector<Curve>& curves) const {
  constexpr double kCorner = 0.1;  // in resolutions
  const double beside = kCorner * pair_.resolution;
  const auto move = [](VekCurveNode& node, double way) {
    node.param += way;
    for (size_t k = 0; k < 4; ++k) node.x[k] += way * node.first[k];
  };
  Curve all;
  for (const Curve& curve : curves) {
    // The last node has been moved back by `beside`, which is added again here. With a first curve
    // of length 10 and beside = 0.01, that node is at 9.99, the next curve is counted from 10 and
    // its first node moves to 10.01. The arc between them replaces the corner.
    const double passed = all.empty() ? 0 : all.back().param + beside;
    for (VekCurveNode node : curve) {
      node.param += passed;
      all.push_back(node);
    }
    // Moves the first node of the curve just added. The outer ends of the whole row stay where
    // they are. First and last curve are told by address, so the loop has to go by reference.
    if (&curve != &curves.front()) move(all[all.size() - curve.size()], beside);
    if (&curve != &curves.back()) move(all.back(), -beside);
  }
  return all;
}

std::vector<VekFoldedSheets::Border> Joint::JoinAreas() const {
  std::vector<VekFoldedSheets::Border> borders;
  for (Pieces& chain : Chain(FindBorders())) {
    VekFoldedSheets::Border border{{}, {}};
    // Sums the signed triangles between the origin and the pieces. Around the unit square,
    // counterclockwise from (0, 0), these are 0, 0.5, 0.5 and 0, so the area is 1; clockwise it is
    // -1.
    for (const Piece& piece : chain)
      for (const size_t side : {0, 1})
        border.areas[side] +=
            0.5 * (piece.start[2 * side] * piece.end[2 * side + 1] - piece.end[2 * side] * piece.start[2 * side + 1]);
    // Otherwise a straight side through the start of the chain would become two curves. For i = 0
    // the piece before is the last one. The two are copied side by side because IsStraight walks
    // through an array. Without a corner the chain stays as it is.
    for (size_t i = 0; i < chain.size(); ++i) {  // it begins at a corner
      const Piece around[2] = {chain[i ? i - 1 : chain.size() - 1], chain[i]};
      if (IsStraight(around, around + 1)) continue;
      std::rotate(chain.begin(), chain.begin() + static_cast<long>(i), chain.end());
      break;
    }
    border.curves = MakeCurves(chain);
    borders.push_back(border);
  }
  return borders;
}

VekFoldedSheets Joint::Join() {
  std::vector<VekMathBox> boxes;
  for (const Area& area : areas_) {
    boxes.emplace_back();
    for (const VekMathPoint& corner : area.corners) boxes.back().AddInside(corner);
  }
  areaBoxes_ = std::make_unique<VekBoxTree>(boxes);
  VekFoldedSheets sheets;
  sheets.borders = JoinAreas();
  const Pieces lines = FindLines();
  for (const Pieces& row : JoinLines(lines)) sheets.lines.push_back(JoinCurves(MakeCurves(row)));
  std::vector<VekMathPoint> known;
  // A point is dropped if it lies in a common area, within the resolution of a point already kept,
  // or that near a line. Of points close together, the first one stays. `lines` must hold the
  // single pieces here, not the joined curves.
  for (const auto& [cells, x] : points_) {
    const VekMathPoint point = cells.EvalPoint(x);
    const auto isNear = [&](const VekMathPoint& other) { return other.DistanceTo(point) <= pair_.resolution; };
    const auto isOn = [&](const Piece& line) {
      const VekMathPoint from = line.cells.EvalPoint(line.start);
      const VekMathVector way = line.cells.EvalPoint(line.end) - from;
      return isNear(from + std::clamp((point - from) * way / way.SquareNorm(), 0., 1.) * way);
    };
    if (IsInArea(cells, x) || std::ranges::any_of(known, isNear) || std::ranges::any_of(lines, isOn)) continue;
    known.push_back(point), sheets.points.push_back(x);
  }
  return sheets;
}

// Nearly all other surfaces show themselves in the middle.
bool IsFlatInMiddle(const VekSurface& surface, const VekSurLimits& limits) {
  double low[2], high[2], middle[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  for (int d = 0; d < 2; ++d) middle[d] = 0.5 * (low[d] + high[d]);
  int patch[2];
  surface.GetParamReference()->Locate(middle[0], middle[1], patch[0], patch[1]);
  VekSurLimits own;
  surface.GetPatchLimits(patch[0], patch[1], own);
  // The patch around the middle, cut to the limits; where the patch has no limits of its own, the
  // given ones stand for it. Success promises nothing for other patches, which FindCells tests one
  // by one.
  VekSmoothCell cell{patch[0], patch[1], {low[0], low[1]}, {high[0], high[1]}};
  if (!own.IsEmpty()) {
    double from[2], to[2];
    own.GetExtremities(from[0], from[1], to[0], to[1]);
    for (int d = 0; d < 2; ++d) cell.low[d] = std::max(low[d], from[d]), cell.high[d] = std::min(high[d], to[d]);
  }
  return VekFlatCell::Find(surface, cell, surface.GetToleranceObject().Resolution()).has_value();
}

// Nothing when some cell is not flat.
std::vector<VekFlatCell> FindCells(const VekSurSurPair& pair, int side) {
  std::vector<VekFlatCell> cells;
  for (const VekSmoothCell& cell : VekFindSmoothCells(*pair.surface[side], pair.limits[side])) {
    const auto flat = VekFlatCell::Find(*pair.surface[side], cell, pair.resolution);
    if (!flat) return {};
    cells.push_back(*flat);
  }
  return cells;
}

// Whether all cells end at clear folds that are a little bent. Those of a smooth surface only look flat when it is
// finely divided.
bool HasClearFolds(const std::vector<VekFlatCell>& cells) {
  // Relies on the order of the cells: v runs fastest, so the cell before in the list is the
  // neighbour along v, and this map remembers the one along u.
  std::map<double, const VekFlatCell*> last;  // by its low end of v: the cell before the next one along u
  for (size_t i = 0; i < cells.size(); ++i) {
    const VekFlatCell& cell = cells[i];
    const auto isSmooth = [&](const VekFlatCell* before, int d) {
      return before && before->GetHigh(d) == cell.GetLow(d) && (before->IsBent() || cell.IsBent()) &&
             before->IsParallelTo(cell);
    };
    // A reference into the map, null for a new strip, so that the assignment below stores this
    // cell for the next one along u.
    const VekFlatCell*& below = last[cell.GetLow(1)];
    if (isSmooth(below, 0) || (i > 0 && isSmooth(&cells[i - 1], 1))) return false;
    below = &cell;
  }
  return true;
}

// False when some cells part too slowly.
bool Meet(const VekSurSurPair& pair, const std::vector<VekFlatCell> sheets[2], Joint& joint) {
  // In the order of the sheets, so that the indexes of near boxes serve for the cells too.
  std::vector<VekMathBox> boxes[2];
  for (const int side : {0, 1})
    for (const VekFlatCell& cell : sheets[side]) boxes[side].push_back(cell.GetBox());
  bool isClear = true;
  for (const auto& [i, j] : VekBoxTree::FindNear(VekBoxTree(boxes[0]), VekBoxTree(boxes[1]), pair.resolution)) {
    VekMathInterruption::Check();
    const Cells near{{&sheets[0][static_cast<size_t>(i)], &sheets[1][static_cast<size_t>(j)]}};
    const std::optional<VekFlatMeeting> meeting = VekFlatMeeting::Find(*near.of[0], *near.of[1], pair.resolution);
    if (meeting) joint.Add(near, *meeting);
    // After a failure the joint holds just part of the meetings, and Find drops it.
    isClear = isClear && meeting;
  }
  return isClear;
}

}  // namespace

std::optional<VekFoldedSheets> VekFoldedSheets::Find(const VekSurSurPair& pair) {
  if (pair.surface[0] == pair.surface[1]) return std::nullopt;
  std::vector<VekFlatCell> sheets[2];
  // Both surfaces pass this quick test before either is divided into cells, which takes longer. A
  // surface that is one flat cell as a whole needs no division.
  for (const int side : {0, 1}) {
    if (const auto whole = VekFlatCell::FindWhole(*pair.surface[side], pair.limits[side], pair.resolution))
      sheets[side] = {*whole};
    else if (!IsFlatInMiddle(*pair.surface[side], pair.limits[side]))
      return std::nullopt;
  }
  for (const int side : {0, 1}) {
    if (sheets[side].empty()) sheets[side] = FindCells(pair, side);
    if (sheets[side].empty() || !HasClearFolds(sheets[side])) return std::nullopt;
  }
  // Keeps references to the pair and pointers to cells in `sheets`, which is complete by now and
  // outlives it.
  Joint joint(pair);
  if (!Meet(pair, sheets, joint)) return std::nullopt;
  return joint.Join();
}
