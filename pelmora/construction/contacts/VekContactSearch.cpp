#include "VekContactSearch.h"

#include <algorithm>
#include <cmath>

#include "VekArcStretches.h"
#include "VekCrvLimits.h"
#include "VekMathConstants.h"
#include "VekMathFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathInterval.h"
#include "VekMathSmallLinear.h"
#include "VekPCurve.h"
#include "VekTolerance.h"

namespace {

constexpr double kSlack = 1e-9;         // relative: bounds are wider by it than they need be, for rounding
constexpr double kSolved = 1e-9;        // angles by which solved conditions may miss
constexpr double kNoInfluence = 1e-9;   // of the largest singular value: smaller ones are rounding
constexpr double kFirstSwing = 0.5;     // pieces turn by less than this at the start
constexpr int kMostHalvings = 12;       // to come there; a curve that stands still never does
constexpr double kNoise = 1e-11;        // of angles: differences below it are none
constexpr double kUnique = 0.9;         // the derivatives vary by less than this part of themselves
constexpr double kStraight = 0.3;       // ... by so little that Newton's method can't miss a solution
constexpr double kNearSingular = 0.02;  // cells that turn by less than this and are not simple are near a singular one
constexpr double kSingular = 1e-5;      // flatness of the conditions where solutions are multiple
constexpr double kDependent = 1e-12;    // ... where only rounding makes them different conditions
constexpr double kLeast = 1e-7;         // angle below which a cell is not cut
constexpr double kNoLength = 1e-2;      // of the small length of the tolerance object
constexpr int kContinuum = 12;          // after as many singular solutions a continuum is looked for
constexpr int kMostCells = 150000;

// To the nearest number of full turns.
double Wrap(double angle) { return std::remainder(angle, 2 * VekPI); }

VekMathInterval Sine(double middle, double width) {
  if (width >= VekPI) return {-1, 1};
  const double a = std::sin(middle - width), b = std::sin(middle + width);
  VekMathInterval range(std::min(a, b), std::max(a, b));
  if (std::fabs(Wrap(middle - VekPI / 2)) <= width) range.Set(range.GetMin(), 1);
  if (std::fabs(Wrap(middle + VekPI / 2)) <= width) range.Set(-1, range.GetMax());
  return range;
}

}  // namespace

VekContactSearch::State VekContactSearch::EvalAt(int curve, int arc, double local) const {
  const VekMathFunctionX *u = nullptr, *v = nullptr;
  curves_[curve].curve->GetArcEquationUV(arc, u, v);
  double x, x1, x2, y, y1, y2;
  u->Eval(local, VekEvalUpToSecond, &x, &x1, &x2);
  v->Eval(local, VekEvalUpToSecond, &y, &y1, &y2);
  const double square = x1 * x1 + y1 * y1;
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
  piece.speedLow = std::max(speed.GetMin(), piece.at.speed - piece.half * bend.GetMax());
  piece.speedHigh = std::min(speed.GetMax(), piece.at.speed + piece.half * bend.GetMax());
  if (whole) {  // enclosures of derivatives grow again on stretches so short that rounding rules
    piece.speedLow = std::max(piece.speedLow, whole->speedLow);
    piece.speedHigh = std::min(piece.speedHigh, whole->speedHigh);
  }
  piece.reach = piece.half * piece.speedHigh;
  if (piece.speedLow > 0) {
    const VekMathInterval inverse(1 / (piece.speedHigh * piece.speedHigh), 1 / (piece.speedLow * piece.speedLow));
    const VekMathInterval turn = (x1 * y2 - y1 * x2) * inverse;
    turn.GetExtremities(piece.turnLow, piece.turnHigh);
    if (whole) {
      piece.turnLow = std::max(piece.turnLow, whole->turnLow);
      piece.turnHigh = std::min(piece.turnHigh, whole->turnHigh);
    }
    piece.swing = std::min(VekPI, piece.half * std::max(std::fabs(piece.turnLow), std::fabs(piece.turnHigh)));
  } else {
    piece.turnLow = -1e100, piece.turnHigh = 1e100, piece.swing = VekPI;
  }
  curves_[curve].pieces.push_back(piece);
  return static_cast<int>(curves_[curve].pieces.size()) - 1;
}

int VekContactSearch::Split(int curve, int index) {
  const Piece piece = curves_[curve].pieces[index];
  if (piece.part >= 0) return piece.part;
  const int first = AddPiece(curve, piece.arc, piece.middle - piece.half, piece.middle, &piece);
  AddPiece(curve, piece.arc, piece.middle, piece.middle + piece.half, &piece);
  return curves_[curve].pieces[index].part = first;
}

int VekContactSearch::AddCurve(const VekPCurve* pcurve, const VekCrvLimits& limits) {
  const int curve = static_cast<int>(curves_.size());
  curves_.push_back({pcurve, limits.GetLowParam(), limits.GetHighParam(), {}, {}});
  const std::vector<VekArcStretch> stretches = VekGetArcStretchesUV(pcurve, limits);
  for (size_t i = 0; i < stretches.size(); ++i) {
    const double low = stretches[i].low - (i == 0 ? tolerance_.Epsg() : 0);
    const double high = stretches[i].high + (i + 1 == stretches.size() ? tolerance_.Epsg() : 0);
    std::vector<std::pair<int, int>> open{{AddPiece(curve, stretches[i].arc, low, high, nullptr), 0}};
    while (!open.empty()) {
      const auto [piece, halvings] = open.back();
      open.pop_back();
      if (curves_[curve].pieces[piece].swing < kFirstSwing || halvings == kMostHalvings) {
        curves_[curve].first.push_back(piece);
      } else {
        const int half = Split(curve, piece);
        open.push_back({half + 1, halvings + 1});
        open.push_back({half, halvings + 1});
      }
    }
  }
  return curve;
}

int VekContactSearch::AddPoint(const VekMathPoint2D& point) {
  points_.push_back({point[0], point[1]});
  return static_cast<int>(curves_.size() + points_.size()) - 1;
}

void VekContactSearch::GetStates(const Cell& cell, State* states) const {
  const size_t n = curves_.size();
  for (size_t k = 0; k < n; ++k) states[k] = Get(cell, static_cast<int>(k)).at;
  std::copy(points_.begin(), points_.end(), states + n);
}

int VekContactSearch::GetNumberOfConditions() const {
  return static_cast<int>(radius_ ? curves_.size() : conditions_->size());
}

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
    if (!(length > 0)) continue;
    if (chord.from < n) slopes[chord.from] += chord.factor * a.speed * std::sin(angle - a.angle) / length;
    if (chord.to < n) slopes[chord.to] += chord.factor * b.speed * std::sin(b.angle - angle) / length;
  }
  return Wrap(sum);
}

bool VekContactSearch::EvalRange(int index, const Cell& cell, const State* states, double* low, double* high) const {
  if (radius_) return EvalCentreRange(index, cell, states, low, high);
  const Condition& condition = (*conditions_)[index];
  const int n = static_cast<int>(curves_.size());
  VekMathInterval slopes[kRoom];
  for (int k = 0; k < n; ++k)
    slopes[k] = condition.tangents[k] * VekMathInterval(Get(cell, k).turnLow, Get(cell, k).turnHigh);
  for (const Chord& chord : condition.chords) {
    const State &a = states[chord.from], &b = states[chord.to];
    const double dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy), angle = std::atan2(dy, dx);
    const double reach =
        (chord.from < n ? Get(cell, chord.from).reach : 0) + (chord.to < n ? Get(cell, chord.to).reach : 0);
    if (!(length > reach * (1 + kSlack))) return false;
    const double swing = std::asin(reach / length);
    const VekMathInterval inverse(1 / (length + reach), 1 / (length - reach));
    for (const int k : {chord.from, chord.to}) {
      if (k >= n) continue;
      const Piece& piece = Get(cell, k);
      const double between = k == chord.from ? angle - a.angle : b.angle - angle;
      slopes[k] = slopes[k] + chord.factor * (Sine(between, swing + piece.swing) *
                                              (VekMathInterval(piece.speedLow, piece.speedHigh) * inverse));
    }
  }
  for (int k = 0; k < n; ++k) slopes[k].GetExtremities(low[k], high[k]);
  return true;
}

VekContactSearch::Centre VekContactSearch::GetCentre(int curve, const State& at) const {
  const double aside = radius_->radius * radius_->sides[curve];
  return {at.x - aside * std::sin(at.angle), at.y + aside * std::cos(at.angle), at.speed - aside * at.turn};
}

double VekContactSearch::GetLargestSpeedOfCentre(const Cell& cell, int curve) const {
  const Piece& piece = Get(cell, curve);
  const double aside = radius_->radius * radius_->sides[curve];
  double largest = 0;
  for (const double turn : {piece.turnLow, piece.turnHigh})
    for (const double speed : {piece.speedLow, piece.speedHigh})
      largest = std::max(largest, std::fabs(speed - aside * turn));
  return largest;
}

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
      swing = length > reach ? swing + std::asin(reach / length) : VekPI;
    }
    const VekMathInterval along = condition == 0 ? Sine(angle + VekPI / 2, swing) : Sine(angle, swing);
    const VekMathInterval slope = (k == 0 ? unit : -unit) * (speed * along);
    slope.GetExtremities(low[k], high[k]);
  }
  return true;
}

// Newton's method from x, with the shortest step where the conditions depend on each other. `flatness` reports how
// much, there and from where it started.
bool VekContactSearch::Solve(const Cell& cell, double* x, double& flatness, double* atStart) {
  const int n = static_cast<int>(curves_.size());
  double former = 1e300, units[kRoom];
  for (int k = 0; k < n; ++k) units[k] = Get(cell, k).half;
  std::vector<State> states(curves_.size() + points_.size());
  GetStates(cell, states.data());
  for (int step = 0, stuck = 0; step < 60; ++step) {
    double f[kRoom], J[kRoom * kRoom], move[kRoom], size = 0;
    for (int k = 0; k < n; ++k) states[k] = EvalAt(k, Get(cell, k).arc, x[k]);
    for (int i = 0; i < n; ++i) {
      f[i] = Eval(i, states.data(), J + i * n);
      size = std::max(size, std::fabs(f[i]));
      for (int k = 0; k < n; ++k) J[i * n + k] *= units[k];
    }
    if (!(size < 0.9 * former) && ++stuck > 3) return former < kSolved;
    former = std::min(former, size);
    double w[kRoom], v[kRoom * kRoom], columns[kRoom * kRoom];
    // Each unknown by what it changes at most.
    double strength[kRoom];
    for (int k = 0; k < n; ++k) {
      strength[k] = 0;
      for (int i = 0; i < n; ++i) strength[k] = std::max(strength[k], std::fabs(J[i * n + k]));
      const State& at = states[k];
      strength[k] = std::max(strength[k], units[k] * std::fabs(at.turn));
      for (int i = 0; i < (radius_ ? 0 : GetNumberOfConditions()); ++i)
        for (const Chord& chord : (*conditions_)[i].chords)
          if (chord.from == k || chord.to == k) {
            const State &a = states[chord.from], &b = states[chord.to];
            strength[k] =
                std::max(strength[k], units[k] * at.speed / std::max(std::hypot(b.x - a.x, b.y - a.y), 1e-300));
          }
      if (!(strength[k] > 0)) strength[k] = 1;
      for (int i = 0; i < n; ++i) columns[i * n + k] = J[i * n + k] / strength[k];
    }
    double strongest = 0, rows[kRoom] = {};
    for (int i = 0; i < n * n; ++i) rows[i / n] = std::max(rows[i / n], std::fabs(columns[i]));
    for (int i = 0; i < n; ++i) strongest = std::max(strongest, rows[i]);
    for (int i = 0; i < n * n; ++i)
      if (rows[i / n] < kDependent * strongest) columns[i] = 0;  // rounding
    VekMathSmallSvd(n, n, columns, w, v);
    flatness = w[n - 1];
    if (step == 0 && atStart) *atStart = flatness;
    VekMathLeastNorm(n, n, columns, f, move, kNoInfluence);
    double largest = 0;
    for (int k = 0; k < n; ++k) largest = std::max(largest, std::fabs(move[k] / strength[k]));
    const double part = largest > 2 ? 2 / largest : 1;  // in halves of the cell
    for (int k = 0; k < n; ++k) x[k] -= part * move[k] / strength[k] * units[k];
    if (size < 1e-15) return true;
  }
  return former < kSolved;
}

bool VekContactSearch::IsNear(const Cell& cell, const double* x) const {
  for (size_t k = 0; k < curves_.size(); ++k)
    if (!(std::fabs(x[k] - Get(cell, static_cast<int>(k)).middle) < 4 * Get(cell, static_cast<int>(k)).half))
      return false;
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
    const double t = contact.param.GetParam(), margin = 2 * tolerance_.Epsg();
    if (t < curve.low - margin || t > curve.high + margin) return;
    if (t < curve.low || t > curve.high)
      contact.param = curve.curve->CreateParam(x[k] + (t < curve.low ? curve.low : curve.high) - t, arc);
    const State at = EvalAt(k, arc, contact.param.GetLocalParam());
    contact.point.SetCoord(at.x, at.y);
    contact.tangent.SetCoord(std::cos(at.angle), std::sin(at.angle));
  }
  const auto isNear = [&](const std::vector<Solution>& known, double apart) {
    return std::any_of(known.begin(), known.end(), [&](const Solution& other) {
      for (int k = 0; k < n; ++k)
        if (other[k].point.DistanceTo(solution[k].point) > apart) return false;
      return true;
    });
  };
  double apart = 0;
  for (int k = 0; k < n; ++k) apart = std::max(apart, Get(cell, k).reach);
  const bool isKnown = isNear(solutions_, tolerance_.Epsg()) || (radius_ && IsCircleKnown(solution, isSingular));
  if (!isKnown) solutions_.push_back(solution), areSingular_.push_back(isSingular);
  if (!isSingular) return;
  if (radius_ ? !isKnown : !isNear(singular_, apart)) singular_.push_back(solution);
  if (static_cast<int>(singular_.size()) % kContinuum == 0) FindContinuum();
}

// Two chords to one place that count against each other differ by the angle under which their other ends are seen from
// there: next to nothing when these come together, whatever the direction between them.
bool VekContactSearch::AreTangentsApart(const Condition& condition, const Cell& cell, const State* states) const {
  if (condition.chords.size() != 2) return false;
  const Chord &a = condition.chords[0], &b = condition.chords[1];
  if (a.to != b.to || a.factor != -b.factor) return false;
  const int n = static_cast<int>(curves_.size());
  const auto reach = [&](int k) { return k < n ? Get(cell, k).reach : 0; };
  const auto length = [&](int i, int k) { return std::hypot(states[i].x - states[k].x, states[i].y - states[k].y); };
  const double between = length(a.from, b.from) + reach(a.from) + reach(b.from);
  const double away =
      std::max(length(a.from, a.to) - reach(a.from), length(b.from, b.to) - reach(b.from)) - reach(a.to);
  if (!(between < away)) return false;
  double sum = -condition.constant, swing = std::fabs(a.factor) * std::asin(between / away);
  for (int k = 0; k < n; ++k) {
    sum += condition.tangents[k] * states[k].angle;
    swing += std::fabs(condition.tangents[k]) * Get(cell, k).swing;
  }
  return std::fabs(Wrap(sum)) > swing + noise_;
}

// Whether singular solutions are joined by others. They are taken out then.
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
      x[k] = middle[k] = 0.5 * (a + b), half[k] = std::fabs(0.5 * (a - b)) + tolerance_.MinLength();
      cell.piece[k] = AddPiece(k, own[k].param.GetArc(), x[k] - half[k], x[k] + half[k], nullptr);
    }
    bool isBetween = radius_ ? SolveApproach(cell, x) : Solve(cell, x, flatness) && flatness < kSingular;
    for (int k = 0; k < n; ++k) isBetween = isBetween && std::fabs(x[k] - middle[k]) < 0.5 * half[k];
    hasContinuum_ = isBetween;
  }
  if (!hasContinuum_) return;
  size_t kept = 0;
  for (size_t i = 0; i < solutions_.size(); ++i)
    if (!areSingular_[i]) solutions_[kept++] = solutions_[i];
  solutions_.resize(kept);
  areSingular_.assign(kept, 0);
}

VekContactSearch::Verdict VekContactSearch::Treat(const Cell& cell, int& widest) {
  const int n = static_cast<int>(curves_.size());
  State states[2 * kRoom];
  GetStates(cell, states);
  double f[kRoom], J[kRoom * kRoom], low[kRoom * kRoom], high[kRoom * kRoom];
  bool isBounded = true;
  for (int i = 0; i < GetNumberOfConditions(); ++i) {
    double slopes[kRoom], least[kRoom], most[kRoom], reach = 0;
    if (!radius_ && AreTangentsApart((*conditions_)[i], cell, states)) return Verdict::Done;
    if (!EvalRange(i, cell, states, least, most)) {
      isBounded = isBounded && i >= n;
      continue;
    }
    const double value = Eval(i, states, slopes);
    for (int k = 0; k < n; ++k) reach += Get(cell, k).half * std::max(std::fabs(least[k]), std::fabs(most[k]));
    if (std::fabs(value) > reach + noise_) return Verdict::Done;
    if (i >= n) continue;
    f[i] = value;
    for (int k = 0; k < n; ++k) J[i * n + k] = slopes[k], low[i * n + k] = least[k], high[i * n + k] = most[k];
  }

  // What each piece adds to the angles, and whether two places have come together.
  double effects[kRoom], largest = 0, moves = 0;
  for (int k = 0; k < n; ++k) {
    const double move = radius_ ? Get(cell, k).half * GetLargestSpeedOfCentre(cell, k) / radius_->radius : 0;
    effects[k] = Get(cell, k).swing + move;
    moves += move;
  }
  const double apart = radius_ && n == 2 ? std::hypot(f[0], f[1]) - moves * (1 + kSlack) : 0;
  if (apart > noise_) return Verdict::Done;
  for (int i = 0; i < (radius_ ? 0 : GetNumberOfConditions()); ++i)
    for (const Chord& chord : (*conditions_)[i].chords) {
      const double length =
          std::hypot(states[chord.to].x - states[chord.from].x, states[chord.to].y - states[chord.from].y);
      double reach = 0;
      for (const int k : {chord.from, chord.to}) reach += k < n ? Get(cell, k).reach : 0;
      if (length + reach < tolerance_.Epsg()) return Verdict::Done;
      for (const int k : {chord.from, chord.to})
        if (k < n)
          effects[k] = std::max(effects[k], Get(cell, k).swing + 2 * Get(cell, k).reach / std::max(length, reach));
    }
  widest = 0;
  for (int k = 0; k < n; ++k)
    if (effects[k] > largest) largest = effects[k], widest = k;

  if (isBounded) {
    VekMathSmallLu lu;
    double step[kRoom], x[kRoom], flatness = 1;
    if (lu.Factor(n, J)) {
      double inverse[kRoom * kRoom], column[kRoom], spread = 0;
      for (int k = 0; k < n; ++k) {
        std::fill_n(column, n, 0.0);
        column[k] = 1;
        lu.Solve(column, column);
        for (int i = 0; i < n; ++i) inverse[i * n + k] = column[i];
      }
      lu.Solve(f, step);
      for (int i = 0; i < n; ++i) {
        double row = 0, noise = 0;
        for (int j = 0; j < n; ++j) {
          noise += std::fabs(inverse[i * n + j]) * noise_;
          for (int k = 0; k < n; ++k) {
            const int at = j * n + k;
            row += std::fabs(inverse[i * n + j]) * std::max(high[at] - J[at], J[at] - low[at]) * Get(cell, k).half;
          }
        }
        // The solution lies where the middle's derivatives lead, but for what they change on the way.
        if (std::fabs(step[i]) > Get(cell, i).half * (1 + kSlack) + row + noise) return Verdict::Done;
        spread = std::max(spread, row / Get(cell, i).half);
      }
      if (spread < kUnique) {
        for (int k = 0; k < n; ++k) x[k] = Get(cell, k).middle - step[k];
        double atMiddle = 1;
        const bool isSolved = Solve(cell, x, flatness, &atMiddle);
        bool isInside = isSolved;
        for (int k = 0; k < n; ++k)
          isInside = isInside && std::fabs(x[k] - Get(cell, k).middle) < Get(cell, k).half * (1 + 1e-6) + 1e-12;
        if (isInside && atMiddle > kDependent) {
          Take(cell, x, false);
          return Verdict::Done;
        }
        // Newton's method may miss the solution of a cell on which the derivatives vary much.
        if (spread < kStraight && (!isSolved || atMiddle > kDependent)) return Verdict::Done;
      }
    }
    if (largest < kNearSingular) {
      if (radius_) {
        if (TakeNearTouch(cell) || apart > 0) return Verdict::Done;
      } else {
        for (int k = 0; k < n; ++k) x[k] = Get(cell, k).middle;
        if (Solve(cell, x, flatness) && flatness < kSingular && IsNear(cell, x)) {
          Take(cell, x, true);
          return Verdict::Done;
        }
      }
    }
  }
  // What still turns on no length at all is a corner, or a place where the curve stands still: it has no tangent.
  return largest < kLeast || Get(cell, widest).reach < kNoLength * tolerance_.Epsg() ? Verdict::Done : Verdict::Cut;
}

void VekContactSearch::Run(const std::vector<Condition>& conditions) {
  conditions_ = &conditions, radius_ = nullptr;
  noise_ = kNoise;
  Search();
}

void VekContactSearch::Run(const Radius& radius) {
  conditions_ = nullptr, radius_ = &radius;
  noise_ = tolerance_.Resolution() / radius.radius;
  Search();
}

void VekContactSearch::Search() {
  solutions_.clear(), areSingular_.clear(), singular_.clear();
  hasContinuum_ = gaveUp_ = false;
  std::vector<Cell> cells{Cell{}};
  for (size_t k = 0; k < curves_.size(); ++k) {
    std::vector<Cell> more;
    for (const Cell& cell : cells)
      for (const int piece : curves_[k].first) more.push_back(cell), more.back().piece[k] = piece;
    cells.swap(more);
  }
  // Large cells first: where curves meet there are endless small ones that hold nothing.
  const size_t most = kMostCells + cells.size();
  for (size_t next = 0; next < cells.size() && !hasContinuum_; ++next) {
    if (next > most) {
      gaveUp_ = true;
      break;
    }
    VekMathInterruption::Check();
    const Cell cell = cells[next];
    int widest = 0;
    if (Treat(cell, widest) == Verdict::Done) continue;
    const int half = Split(widest, cell.piece[widest]);
    cells.push_back(cell), cells.back().piece[widest] = half;
    cells.push_back(cell), cells.back().piece[widest] = half + 1;
  }
  FindContinuum();
}
