/*
 * Finds places on curves where the angle conditions of a touching circle hold, or where circles of
 * a given radius about to touch have a common centre. AddCurve cuts each curve into pieces that
 * turn little, and a cell combines one piece of each curve. A run takes cells from a queue, has
 * each one treated and puts back two halves of those that are still undecided. Bounds on slopes
 * and on diameters over a whole cell serve to judge it, while Take collects solutions without
 * repeats and FindContinuum sorts out singular ones. Pieces are kept in the curves and shared by
 * cells through their indices. Curves must be added before points, because points are numbered
 * after them.
 */
#include "VekContactSearch.h"

#include <algorithm>
#include <cmath>
#include <deque>

#include "VekArcStretches.h"
#include "VekCrvLimits.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekPCurve.h"
#include "VekTolerance.h"

namespace {

constexpr double kFirstSwing = 0.5;  // pieces turn by less than this at the start
constexpr int kMostHalvings = 12;    // to come there; a curve that stands still never does
constexpr double kNoise = 1e-11;     // of angles: differences below it are none
constexpr int kContinuum = 12;       // after as many singular solutions a continuum is looked for
constexpr size_t kFewCells = 75000;  // that may wait at a time
constexpr size_t kMostCells = 10;    // ... or as many for each of the first cells
constexpr size_t kBeside = 25000;    // ... and beside each touch that is left out: a third curve may pass there, too

// Of the angles that differ from one by no more than a width.
void BoundSine(double middle, double width, double& low, double& high) {
  low = -1, high = 1;
  // Below this width the interval is shorter than half a turn, so it holds at most one extremum of
  // the sine, and the slopes at both ends tell which.
  if (width >= VekPI / 2) return;
  const double a = middle - width, b = middle + width, first = std::sin(a), last = std::sin(b);
  const bool rises = std::cos(a) >= 0, risesAtEnd = std::cos(b) >= 0;
  // The bound -1 stays only if the sine falls at the start and rises at the end, as there is a
  // minimum between. For middle 1.57 and width 0.5 it rises, then falls: low becomes 0.88 and high
  // stays 1.
  if (rises || !risesAtEnd) low = std::min(first, last);
  if (!rises || risesAtEnd) high = std::max(first, last);
}

}  // namespace

VekContactSearch::State VekContactSearch::EvalAt(int curve, int arc, double local) const {
  const VekMathFunctionX *u = nullptr, *v = nullptr;
  curves_[curve].curve->GetArcEquationUV(arc, u, v);
  double x, x1, x2, y, y1, y2;
  u->Eval(local, VekEvalUpToSecond, &x, &x1, &x2);
  v->Eval(local, VekEvalUpToSecond, &y, &y1, &y2);
  const double square = x1 * x1 + y1 * y1;
  // The last value is the rate at which the tangent angle changes with the parameter, not with
  // length. Where the curve stands still it is set to zero to avoid a division by zero.
  return {x, y, std::atan2(y1, x1), std::sqrt(square), square > 0 ? (x1 * y2 - y1 * x2) / square : 0};
}

int VekContactSearch::AddPiece(int curve, int arc, double low, double high, const Piece* whole) {
  const VekMathFunctionX *u = nullptr, *v = nullptr;
  curves_[curve].curve->GetArcEquationUV(arc, u, v);
  VekMathInterval x, x1, x2, y, y1, y2;
  const VekMathInterval stretch(low, high);
  u->Eval(stretch, VekEvalRange | VekEvalFirstRange | VekEvalSecondRange, &x, &x1, &x2);
  v->Eval(stretch, VekEvalRange | VekEvalFirstRange | VekEvalSecondRange, &y, &y1, &y2);

  Piece piece{arc, 0.5 * (low + high), 0.5 * (high - low), {}, 0, 0, 0, 0, 0, 0};
  piece.at = EvalAt(curve, arc, piece.middle);
  const VekMathInterval speed = sqrt(square(x1) + square(y1)), bend = sqrt(square(x2) + square(y2));
  // The speed can't change faster than the length of the second derivative, which gives a second
  // bound from the middle. Speed 2 there, half width 0.1 and second derivatives up to 3 give 1.7
  // to 2.3. The tighter of both bounds is taken.
  piece.speedLow = std::max(speed.GetMin(), piece.at.speed - piece.half * bend.GetMax());
  piece.speedHigh = std::min(speed.GetMax(), piece.at.speed + piece.half * bend.GetMax());
  if (whole) {  // enclosures of derivatives grow again on stretches so short that rounding rules
    piece.cut = whole->cut;
    piece.speedLow = std::max(piece.speedLow, whole->speedLow);
    piece.speedHigh = std::min(piece.speedHigh, whole->speedHigh);
  }
  // No place of the piece is farther from its middle than this.
  piece.reach = piece.half * piece.speedHigh;
  if (piece.speedLow > 0) {
    const VekMathInterval inverse(1 / (piece.speedHigh * piece.speedHigh), 1 / (piece.speedLow * piece.speedLow));
    const VekMathInterval turn = (x1 * y2 - y1 * x2) * inverse;
    turn.GetExtremities(piece.turnLow, piece.turnHigh);
    if (whole) {
      piece.turnLow = std::max(piece.turnLow, whole->turnLow);
      piece.turnHigh = std::min(piece.turnHigh, whole->turnHigh);
    }
    // The most that the tangent can turn away from its direction at the middle. More than half a
    // turn says nothing further, hence the cap.
    piece.swing = std::min(VekPI, piece.half * std::max(std::fabs(piece.turnLow), std::fabs(piece.turnHigh)));
  } else {
    // The speed may vanish here, so the tangent may have any direction. A swing of half a turn
    // makes BoundSine answer with -1 to 1.
    piece.turnLow = -1e100, piece.turnHigh = 1e100, piece.swing = VekPI;
  }
  curves_[curve].pieces.push_back(piece);
  return static_cast<int>(curves_[curve].pieces.size()) - 1;
}

int VekContactSearch::Split(int curve, int index) {
  // This has to be a copy: AddPiece appends to the same vector, which may move its elements.
  const Piece piece = curves_[curve].pieces[index];
  // Many cells share a piece, so it is halved once and the halves are found again by this index.
  if (piece.part >= 0) return piece.part;
  const int first = AddPiece(curve, piece.arc, piece.middle - piece.half, piece.middle, &piece);
  // The second half must directly follow the first, since callers reach it as the returned index
  // plus one.
  AddPiece(curve, piece.arc, piece.middle, piece.middle + piece.half, &piece);
  return curves_[curve].pieces[index].part = first;
}

// Returns the index of the curve. The cuts must be in ascending order and must not overlap: pieces
// inside cut i get the rank i, those between or beside the cuts get -1.
int VekContactSearch::AddCurve(const VekPCurve* pcurve, const VekCrvLimits& limits, const double* slack,
                               const std::vector<VekCrvLimits>& cuts) {
  const int curve = static_cast<int>(curves_.size());
  double reach[2];
  // How far the search goes beyond each end, so that a contact right at a limit isn't lost by
  // rounding. Take brings such contacts back.
  for (const int end : {0, 1}) reach[end] = std::max(tolerance_.Epsg(), slack ? slack[end] : 0);
  curves_.push_back({pcurve, limits.GetLowParam(), limits.GetHighParam(), {reach[0], reach[1]}, {}, {}});
  std::vector<VekArcStretch> stretches;
  std::vector<int> ranks;  // of the parts that they belong to
  const auto add = [&](double low, double high, int rank) {
    // Drops empty parts, as they arise where a cut begins at a limit or two cuts adjoin.
    if (!(low < high)) return;
    for (const VekArcStretch& stretch : VekGetArcStretchesUV(pcurve, VekCrvLimits(low, high, limits.GetReference())))
      stretches.push_back(stretch), ranks.push_back(rank);
  };
  double from = limits.GetLowParam();
  for (size_t i = 0; i < cuts.size(); ++i) {
    add(from, cuts[i].GetLowParam(), -1);
    add(cuts[i].GetLowParam(), cuts[i].GetHighParam(), static_cast<int>(i));
    from = cuts[i].GetHighParam();
  }
  if (cuts.empty())
    stretches = VekGetArcStretchesUV(pcurve, limits), ranks.assign(stretches.size(), -1);
  else
    add(from, limits.GetHighParam(), -1);
  for (size_t i = 0; i < stretches.size(); ++i) {
    // Only the outermost stretches are lengthened; the inner ones adjoin each other.
    const double low = stretches[i].low - (i == 0 ? reach[0] : 0);
    const double high = stretches[i].high + (i + 1 == stretches.size() ? reach[1] : 0);
    std::vector<std::pair<int, int>> open{{AddPiece(curve, stretches[i].arc, low, high, nullptr), 0}};
    // The rank must be set before the piece is split, because the halves inherit it from the
    // whole.
    curves_[curve].pieces.back().cut = ranks[i];
    while (!open.empty()) {
      const auto [piece, halvings] = open.back();
      open.pop_back();
      // An evenly bent stretch that turns by 6.28 has a swing of 3.14, then 1.57, 0.79 and 0.39:
      // three halvings and eight pieces.
      if (curves_[curve].pieces[piece].swing < kFirstSwing || halvings == kMostHalvings) {
        curves_[curve].first.push_back(piece);
      } else {
        const int half = Split(curve, piece);
        // The upper half goes on the stack first, so the lower one is taken next and the first
        // pieces stay in order along the curve.
        open.push_back({half + 1, halvings + 1});
        open.push_back({half, halvings + 1});
      }
    }
  }
  GroupTurns(curves_[curve]);
  return curve;
}

// The index continues that of the curves. A curve added later would shift it.
int VekContactSearch::AddPoint(const VekMathPoint2D& point) {
  points_.push_back({point[0], point[1]});
  return static_cast<int>(curves_.size() + points_.size()) - 1;
}

// The array needs room for the curves and the points, in this order. A curve is represented by the
// middle of its piece.
void VekContactSearch::GetStates(const Cell& cell, State* states) const {
  const size_t n = curves_.size();
  for (size_t k = 0; k < n; ++k) states[k] = Get(cell, static_cast<int>(k)).at;
  std::copy(points_.begin(), points_.end(), states + n);
}

int VekContactSearch::GetNumberOfConditions() const {
  return static_cast<int>(radius_ ? curves_.size() : conditions_->size());
}

// The sum of weighted tangent and chord angles less the constant, and its derivative by the
// parameter of each curve.
double VekContactSearch::Eval(int index, const State* states, double* slopes) const {
  if (radius_) return EvalCentre(index, states, slopes);
  const Condition& condition = (*conditions_)[index];
  const int n = static_cast<int>(curves_.size());
  double sum = -condition.constant;
  for (int k = 0; k < n; ++k) {
    sum += condition.tangents[k] * states[k].angle;
    slopes[k] = condition.tangents[k] * states[k].turn;
  }
  for (const Chord& chord : condition.chords) {
    const State &a = states[chord.from], &b = states[chord.to];
    const double dx = b.x - a.x, dy = b.y - a.y, angle = std::atan2(dy, dx), length = std::hypot(dx, dy);
    sum += chord.factor * angle;
    // A chord without length has no direction that could turn, so it adds nothing to the slopes.
    if (!(length > 0)) continue;
    // Only motion across the chord turns it, and the less the longer it is. If the start moves
    // with speed 1 at right angles to the left of a chord of length 2, the angle changes by -0.5.
    if (chord.from < n) slopes[chord.from] += chord.factor * a.speed * std::sin(angle - a.angle) / length;
    if (chord.to < n) slopes[chord.to] += chord.factor * b.speed * std::sin(b.angle - angle) / length;
  }
  // Sums that differ by full turns mean the same, so the value lies between minus and plus half a
  // turn.
  return std::remainder(sum, Vek2PI);
}

// Prepares for each pair with at least one curve what EvalOver and MayBeOnCircle need, so that
// conditions sharing a chord don't compute it again. Pairs of two points are left out, since
// nothing moves there.
void VekContactSearch::Look(const Cell& cell, const State* states, Sights& sights) const {
  const int n = static_cast<int>(curves_.size()), places = n + static_cast<int>(points_.size());
  for (int to = 1; to < places; ++to)
    for (int from = 0; from < std::min(to, n); ++from) {
      const State &a = states[from], &b = states[to];
      const double dx = b.x - a.x, dy = b.y - a.y;
      Sight& sight = sights[GetPair(from, to)];
      sight.length = std::hypot(dx, dy), sight.angle = std::atan2(dy, dx);
      sight.reach = Get(cell, from).reach + (to < n ? Get(cell, to).reach : 0);
      // If the middles are farther apart than both pieces reach, the pieces can't meet and the
      // chord has a bounded direction. With length 2 and reach 1 it turns by at most asin(0.5),
      // about 0.52. Otherwise low and high below remain unset and must not be read.
      sight.isClear = sight.length > sight.reach * (1 + kSlack);
      const double swing = sight.isClear ? std::asin(sight.reach / sight.length) : VekPI;
      for (int end = 0; end < (to < n ? 2 : 1); ++end) {
        const State& own = end == 0 ? a : b;
        const Piece& piece = Get(cell, end == 0 ? from : to);
        const double between = end == 0 ? sight.angle - own.angle : own.angle - sight.angle;
        sight.slopes[end] = sight.length > 0 ? own.speed * std::sin(between) / sight.length : 0;
        if (!sight.isClear) continue;
        double low, high;
        BoundSine(between, swing + piece.swing, low, high);
        const double nearest = sight.length - sight.reach, farthest = sight.length + sight.reach;
        // A negative bound is most extreme for high speed at the smallest distance, a positive one
        // is least for low speed at the largest. For speeds 1 to 2 and distances 1 to 3, a sine of
        // -0.5 gives -1, but 0.5 gives 0.17.
        sight.low[end] = low < 0 ? low * piece.speedHigh / nearest : low * piece.speedLow / farthest;
        sight.high[end] = high > 0 ? high * piece.speedHigh / nearest : high * piece.speedLow / farthest;
      }
    }
}

// A circle that touches a tangent and passes a place at distance d and height h above it has the
// diameter d * d / h: distance 2 and height 1 give 4. The room widens the height both ways, and
// each call narrows the common range. False means that no diameter is left. Side 0 leaves the side
// open.
bool VekContactSearch::Diameters::Narrow(int side, double height, double room, double nearest, double farthest) {
  if (side != 0 && side * height < -room) return false;  // no circle of that side comes there
  const double lowest = side == 0 ? std::fabs(height) - room : side * height - room,
               highest = side == 0 ? std::fabs(height) + room : side * height + room;
  if (nearest > 0) least = std::max(least, nearest * nearest / highest * (1 - kSlack));
  if (lowest > 0) most = std::min(most, farthest * farthest / lowest * (1 + kSlack));
  return least <= most;
}

// Whether one circle may touch the curves here: all places lie on one side of each tangent, and as far from it as its
// size wants. That tells most where a curve is nearly straight.
bool VekContactSearch::MayBeOnCircle(const Cell& cell, const State* states, const Sights& sights) const {
  const int n = static_cast<int>(curves_.size()), places = n + static_cast<int>(points_.size());
  Diameters diameters{0, 2 * largestRadius_};
  for (int k = 0; k < n; ++k) {
    const Piece& piece = Get(cell, k);
    // A direction of unit length can't shift by more than 2, however far it turns.
    const double turn = std::min(piece.swing, 2.);
    for (int i = 0; i < places; ++i) {
      if (i == k) continue;
      const Sight& sight = sights[GetPair(i, k)];
      // The sight runs from the lower index to the higher. Seen from the higher one it is
      // reversed, which changes the sign. Positive heights lie left of the tangent.
      const double height = sight.length * std::sin(sight.angle - states[k].angle) * (k < i ? 1 : -1);
      // How much the height may change within the cell: the tangent turns, its own place moves off
      // it, and below the other place moves across it.
      double room = (sight.length + sight.reach) * turn + piece.reach * std::min(turn, 1.) + tolerance_.Epsg();
      if (i < n)
        room += Get(cell, i).reach *
                std::min(1., std::fabs(std::sin(states[i].angle - states[k].angle)) + Get(cell, i).swing);
      if (!diameters.Narrow(sides_[static_cast<size_t>(k)], height, room, sight.length - sight.reach,
                            sight.length + sight.reach))
        return false;
    }
  }
  return true;
}

// Gives the value and slopes at the middle of the cell, and bounds of the slopes over all of it.
// When it returns false there are no valid bounds, and the outputs may be incomplete.
bool VekContactSearch::EvalOver(int index, const Cell& cell, const State* states, const Sights& sights, double& value,
                                double* slopes, double* low, double* high) const {
  if (radius_) {
    value = EvalCentre(index, states, slopes);
    return EvalCentreRange(index, cell, states, low, high);
  }
  const Condition& condition = (*conditions_)[static_cast<size_t>(index)];
  const int n = static_cast<int>(curves_.size());
  double sum = -condition.constant;
  const auto add = [&](int k, double factor, double slope, double least, double most) {
    slopes[k] += factor * slope;
    // A negative factor swaps the bounds: slopes from 1 to 3 become -3 to -1 for the factor -1.
    low[k] += factor * (factor > 0 ? least : most), high[k] += factor * (factor > 0 ? most : least);
  };
  for (int k = 0; k < n; ++k) {
    const double factor = condition.tangents[static_cast<size_t>(k)];
    slopes[k] = low[k] = high[k] = 0;
    if (factor == 0) continue;
    sum += factor * states[k].angle;
    add(k, factor, states[k].turn, Get(cell, k).turnLow, Get(cell, k).turnHigh);
  }
  for (const Chord& chord : condition.chords) {
    const Sight& sight = sights[GetPair(chord.from, chord.to)];
    if (!sight.isClear) return false;
    // Sights are stored from the lower index to the higher, so a chord the other way points half a
    // turn further. Its slopes are the same, as both directions turn alike.
    sum += chord.factor * (chord.from < chord.to ? sight.angle : sight.angle + VekPI);
    for (int end = 0; end < 2; ++end)
      if (const int k = end == 0 ? std::min(chord.from, chord.to) : std::max(chord.from, chord.to); k < n)
        add(k, chord.factor, sight.slopes[end], sight.low[end], sight.high[end]);
  }
  value = std::remainder(sum, Vek2PI);
  return true;
}

// The centre lies beside the place at the distance of the radius, to the left for a positive side.
// It moves parallel to the tangent with a signed speed, which is zero at the centre of curvature:
// speed 1, turn 1 and radius 1 on the left give 0.
VekContactSearch::Centre VekContactSearch::GetCentre(int curve, const State& at) const {
  const double aside = radius_->radius * radius_->sides[curve];
  return {at.x - aside * std::sin(at.angle), at.y + aside * std::cos(at.angle), at.speed - aside * at.turn};
}

double VekContactSearch::GetLargestSpeedOfCentre(const Cell& cell, int curve) const {
  const Piece& piece = Get(cell, curve);
  const double aside = radius_->radius * radius_->sides[curve];
  double largest = 0;
  // The expression is linear in the speed and in the turn, so its extremes are at the corners of
  // their ranges.
  for (const double turn : {piece.turnLow, piece.turnHigh})
    for (const double speed : {piece.speedLow, piece.speedHigh})
      largest = std::max(largest, std::fabs(speed - aside * turn));
  return largest;
}

double VekContactSearch::MeasureMoveOfCentre(const Cell& cell, int curve) const {
  return radius_ ? Get(cell, curve).half * GetLargestSpeedOfCentre(cell, curve) / radius_->radius : 0;
}

// In units of the radius. With f holding both values of EvalCentre, a positive result means that
// the centres can't coincide in the cell: a distance of 0.5 and moves of 0.1 and 0.2 leave about
// 0.2.
double VekContactSearch::MeasureRoomBetweenCentres(const Cell& cell, const Linear& linear) const {
  if (!radius_ || curves_.size() != 2) return 0;
  return std::hypot(linear.f[0], linear.f[1]) -
         (MeasureMoveOfCentre(cell, 0) + MeasureMoveOfCentre(cell, 1)) * (1 + kSlack);
}

// Values are divided by the radius, so they have no unit. With one curve, the centre must be one
// radius away from the point; with two, condition 0 compares x and condition 1 compares y of both
// centres.
double VekContactSearch::EvalCentre(int condition, const State* states, double* slopes) const {
  const Centre a = GetCentre(0, states[0]);
  const double unit = 1 / radius_->radius;
  if (curves_.size() == 1) {
    const double dx = a.x - states[1].x, dy = a.y - states[1].y, length = std::hypot(dx, dy);
    slopes[0] =
        length > 0 ? unit * a.speed * (dx * std::cos(states[0].angle) + dy * std::sin(states[0].angle)) / length : 0;
    return unit * length - 1;
  }
  const Centre b = GetCentre(1, states[1]);
  const auto along = [&](double angle) { return unit * (condition == 0 ? std::cos(angle) : std::sin(angle)); };
  slopes[0] = a.speed * along(states[0].angle);
  slopes[1] = -b.speed * along(states[1].angle);
  return unit * (condition == 0 ? a.x - b.x : a.y - b.y);
}

bool VekContactSearch::EvalCentreRange(int condition, const Cell& cell, const State* states, double* low,
                                       double* high) const {
  const double unit = 1 / radius_->radius;
  for (int k = 0; k < static_cast<int>(curves_.size()); ++k) {
    const Piece& piece = Get(cell, k);
    const double aside = radius_->radius * radius_->sides[k];
    const VekMathInterval speed =
        VekMathInterval(piece.speedLow, piece.speedHigh) - aside * VekMathInterval(piece.turnLow, piece.turnHigh);
    double angle = states[k].angle, swing = piece.swing;
    if (curves_.size() == 1) {  // between the tangent and the way from the point to the centre
      const Centre centre = GetCentre(0, states[0]);
      const double dx = centre.x - states[1].x, dy = centre.y - states[1].y, length = std::hypot(dx, dy);
      const double reach = piece.half * GetLargestSpeedOfCentre(cell, 0);
      angle -= std::atan2(dy, dx);
      // As long as the centre can't reach the point, the direction between them turns by a bounded
      // angle, which adds to that of the tangent. Otherwise nothing is known of it.
      swing = length > reach ? swing + std::asin(reach / length) : VekPI;
    }
    double least, most;
    // The slope needs a cosine for condition 0, which is the sine a quarter turn further.
    BoundSine(condition == 0 ? angle + VekPI / 2 : angle, swing, least, most);
    const VekMathInterval along(least, most);
    const VekMathInterval slope = (k == 0 ? unit : -unit) * (speed * along);
    slope.GetExtremities(low[k], high[k]);
  }
  return true;
}

void VekContactSearch::Take(const Cell& cell, const double* x, bool isSingular) {
  Solution solution;
  const int n = static_cast<int>(curves_.size());
  for (int k = 0; k < n; ++k) {
    const Curve& curve = curves_[k];
    Contact& contact = solution[k];
    const int arc = Get(cell, k).arc;
    contact.param = curve.curve->CreateParam(x[k], arc);
    const double t = contact.param.GetParam();
    // Solutions well outside the limits are dropped. Those just outside are moved to the limit
    // below, by shifting the local parameter as much as the global one is off.
    if (t < curve.low - 2 * curve.reach[0] || t > curve.high + 2 * curve.reach[1]) return;
    if (t < curve.low || t > curve.high)
      contact.param = curve.curve->CreateParam(x[k] + (t < curve.low ? curve.low : curve.high) - t, arc);
    const State at = EvalAt(k, arc, contact.param.GetLocalParam());
    contact.point.SetCoord(at.x, at.y);
    contact.tangent.SetCoord(std::cos(at.angle), std::sin(at.angle));
  }
  if (isSingular &&
      std::any_of(counted_.begin(), counted_.end(), [&](const Solution& g) { return AreOneCircle(g, solution); }))
    return;
  const auto isNear = [&](const Solution& other, double apart) {
    for (int k = 0; k < n; ++k)
      if (other[k].point.DistanceTo(solution[k].point) > apart) return false;
    return true;
  };
  // Singular solutions closer together than the pieces of this cell reach count as one, so that a
  // single spot doesn't look like a continuum.
  double apart = 0;
  for (int k = 0; k < n; ++k) apart = std::max(apart, Get(cell, k).reach);
  const VekMathPoint middle = GetMiddle(solution);
  bool isKnown = false;
  // If each place differs by no more than the tolerance, so does their mean. The mean can
  // therefore preselect candidates, and the places decide.
  middles_.VisitNear(middle, tolerance_.Epsg(),
                     [&](size_t i) { isKnown = isKnown || isNear(solutions_[i], tolerance_.Epsg()); });
  isKnown = isKnown || (radius_ && IsCircleKnown(solution, isSingular));
  // The three containers must grow in step, because an index found in middles_ is used for
  // solutions_.
  if (!isKnown) solutions_.push_back(solution), areSingular_.push_back(isSingular), Remember(solution);
  if (!isSingular) return;
  if (radius_ ? !isKnown : std::none_of(singular_.begin(), singular_.end(), [&](const auto& other) {
        return isNear(other, apart);
      }))
    singular_.push_back(solution);
  if (static_cast<int>(singular_.size()) % kContinuum == 0) FindContinuum();
}

VekMathPoint VekContactSearch::GetMiddle(const Solution& solution) const {
  double u = 0, v = 0;
  for (size_t k = 0; k < curves_.size(); ++k) u += solution[k].point[0], v += solution[k].point[1];
  const auto n = static_cast<double>(curves_.size());
  return {u / n, v / n, 0};
}

void VekContactSearch::Remember(const Solution& solution) {
  middles_.Add(GetMiddle(solution));
  if (radius_) centres_.Add(GetCentre(solution));
}

// Needed after each removal, because the remaining solutions have new indices.
void VekContactSearch::RememberSolutions() {
  middles_ = centres_ = {};
  for (const Solution& solution : solutions_) Remember(solution);
}

// Two of three places of contact determine a circle.
bool VekContactSearch::AreOneCircle(const Solution& a, const Solution& b) const {
  if (radius_ || curves_.size() + points_.size() != kRoom) return false;
  int differ = 0;
  // Given points are the same in both solutions, so only the curves are compared.
  for (size_t k = 0; k < curves_.size(); ++k) differ += a[k].point.DistanceTo(b[k].point) > tolerance_.Resolution();
  return differ <= 1;
}

// A curve that touches the others and is a circle or a line itself, or comes near its circle of curvature, is touched
// by one circle in many places. Of these solutions it keeps one, now and later.
void VekContactSearch::CountOnce(const Solution& one) {
  std::erase_if(singular_, [&](const Solution& other) { return AreOneCircle(one, other); });
  size_t kept = 0;
  for (size_t i = 0; i < solutions_.size(); ++i)
    if (!areSingular_[i] || !AreOneCircle(one, solutions_[i]))
      areSingular_[kept] = areSingular_[i], solutions_[kept++] = solutions_[i];
  solutions_.resize(kept), areSingular_.resize(kept);
  solutions_.push_back(one), areSingular_.push_back(true);
  // Take compares later singular solutions with this list and drops those on the same circle.
  counted_.push_back(one);
  RememberSolutions();
}

// Whether singular solutions are joined by others. If so, it removes them.
void VekContactSearch::FindContinuum() {
  const int n = static_cast<int>(curves_.size());
  const auto getDistance = [n](const Solution& a, const Solution& b) {
    double largest = 0;
    for (int k = 0; k < n; ++k)
      largest =
          a[k].param.GetArc() == b[k].param.GetArc() ? std::max(largest, a[k].point.DistanceTo(b[k].point)) : 1e300;
    return largest;
  };
  for (size_t i = 0; i < singular_.size() && !hasContinuum_; ++i) {
    const Solution *nearest = nullptr, &own = singular_[i];
    for (const Solution& other : singular_)
      if (&other != &own && (!nearest || getDistance(own, other) < getDistance(own, *nearest))) nearest = &other;
    if (!nearest || getDistance(own, *nearest) >= 1e300) continue;
    double x[kRoom], middle[kRoom], half[kRoom], flatness = 1;
    Cell cell;
    for (int k = 0; k < n; ++k) {
      const double a = own[k].param.GetLocalParam(), b = (*nearest)[k].param.GetLocalParam();
      // Starts midway between two neighbours, in a cell that spans both. The added length keeps it
      // from being empty where the parameters agree.
      x[k] = middle[k] = 0.5 * (a + b), half[k] = std::fabs(0.5 * (a - b)) + tolerance_.MinLength();
      cell.piece[k] = AddPiece(k, own[k].param.GetArc(), x[k] - half[k], x[k] + half[k], nullptr);
    }
    bool isBetween = radius_ ? SolveApproach(cell, x) : Solve(cell, x, flatness) && flatness < kSingular;
    // The solution must stay near the middle, or it may just be one of the two neighbours again.
    // For parameters 1 and 3 it has to lie between about 1.5 and 2.5.
    for (int k = 0; k < n; ++k) isBetween = isBetween && std::fabs(x[k] - middle[k]) < 0.5 * half[k];
    if (isBetween && AreOneCircle(own, *nearest)) {
      // The copy is necessary, since CountOnce erases from the list that holds own. For the same
      // reason the search starts anew afterwards; it ends because each such step removes at least
      // this pair.
      CountOnce(Solution(own));
      return FindContinuum();
    }
    hasContinuum_ = isBetween;
  }
  if (!hasContinuum_) return;
  size_t kept = 0;
  for (size_t i = 0; i < solutions_.size(); ++i)
    if (!areSingular_[i]) solutions_[kept++] = solutions_[i];
  solutions_.resize(kept);
  areSingular_.assign(kept, 0);
  RememberSolutions();
}

// Only the address of the conditions is kept, so they must outlive the search.
void VekContactSearch::Run(const std::vector<Condition>& conditions, const std::array<int, kRoom>& sides) {
  conditions_ = &conditions, radius_ = nullptr, sides_ = sides;
  noise_ = kNoise;
  Search();
}

void VekContactSearch::Run(const Radius& radius) {
  conditions_ = nullptr, radius_ = &radius;
  // The conditions are measured in radii, so the resolution is, too: 0.001 at radius 10 gives
  // 0.0001.
  noise_ = tolerance_.Resolution() / radius.radius;
  Search();
  JoinWhereCentresTouch();
}

void VekContactSearch::Search() {
  // Results of an earlier run are cleared, but the pieces stay, so their halves are used again.
  solutions_.clear(), areSingular_.clear(), singular_.clear(), counted_.clear(), middles_ = centres_ = {};
  hasContinuum_ = gaveUp_ = false;
  const std::vector<Cell> first = FindFirstCells();
  std::deque<Cell> cells(first.begin(), first.end());
  // Large cells first: where curves meet there are endless small ones that hold nothing. But few of them wait at a
  // time, however long the curves are. Only along a continuum there are twice as many after each cut.
  const size_t most = expectsContinuum_ ? first.size() + kFewCells / 2
                                        : std::max(kMostCells * first.size(), kFewCells + kBeside * leftOut_.size());
  for (; !cells.empty() && !hasContinuum_; cells.pop_front()) {
    if (cells.size() > most) {
      // What was found so far is kept, but it may be incomplete.
      gaveUp_ = true;
      break;
    }
    VekMathInterruption::Check();
    const Cell cell = cells.front();
    int widest = 0;
    if (Treat(cell, widest) == Verdict::Done) continue;
    const int half = Split(widest, cell.piece[widest]);
    // Both halves go to the end of the queue, which keeps the order from large cells to small
    // ones.
    cells.push_back(cell), cells.back().piece[widest] = half;
    cells.push_back(cell), cells.back().piece[widest] = half + 1;
  }
  // Take looks only when the number of singular solutions is a multiple of kContinuum, so the rest
  // is examined here.
  FindContinuum();
}
