#include "VekSelfCrossings.h"

#include <algorithm>
#include <cmath>

#include "VekHoldsBetween.h"
#include "VekLeavesStart.h"
#include "VekMathFunctionX.h"
#include "VekMathInterruption.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekPlacesInSpace.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/intersection/VekSystemPCrvPCrv.h"

namespace {

constexpr int kMostHalvings = 30;

// A piece whose directions all lie on one side of a line: it can not meet itself.
struct Piece {
  const VekPlaneArc* arc;
  double low, high;
  VekMathInterval directions[2], box[2];
};

class Search {
 public:
  Search(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekSurface* surface,
         const std::vector<VekPlaneArc>& arcs)
      : configuration_(configuration), tolerance_(tolerance), surface_(surface), arcs_(arcs) {
    for (const VekPlaneArc& arc : arcs) Cut(arc, arc.low, arc.high, 0);
  }

  std::vector<VekSelfCrossing> Run(int most) {
    std::vector<size_t> order(pieces_.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::sort(order,
                      [&](size_t a, size_t b) { return pieces_[a].box[0].GetMin() < pieces_[b].box[0].GetMin(); });
    for (size_t i = 0; i < order.size(); ++i)
      for (size_t k = i + 1; k < order.size(); ++k) {
        const size_t first = std::min(order[i], order[k]), second = std::max(order[i], order[k]);
        if (pieces_[order[k]].box[0].GetMin() > pieces_[order[i]].box[0].GetMax()) break;
        if (!Meet(pieces_[first].box[1], pieces_[second].box[1])) continue;
        if (second == first + 1 && AreOneWay(pieces_[first], pieces_[second])) continue;
        VekMathInterruption::Check();
        Solve(pieces_[first], pieces_[second]);
        if (most > 0 && static_cast<int>(found_.size()) >= most) return Finish(most);
      }
    return Finish(most);
  }

 private:
  static bool Meet(const VekMathInterval& a, const VekMathInterval& b) {
    return a.GetMin() <= b.GetMax() && b.GetMin() <= a.GetMax();
  }

  void Cut(const VekPlaneArc& arc, double low, double high, int depth) {
    Piece piece{&arc, low, high, {}, {}};
    for (int k = 0; k < 2; ++k) {
      const VekMathInterval over(low, high);
      piece.directions[k] = arc.xy[k]->EvalFirstDeriv(over);
      piece.box[k] = arc.xy[k]->Eval(over);
    }
    const double middle = 0.5 * (low + high);
    const VekMathPoint corner(piece.box[0].GetMin(), piece.box[1].GetMin(), 0);
    const bool isPoint = Measure(corner, {piece.box[0].GetMax(), corner[1], 0}) +
                             Measure(corner, {corner[0], piece.box[1].GetMax(), 0}) <
                         tolerance_.Resolution();
    if (isPoint || depth >= kMostHalvings || !(middle > low && middle < high) || AreOneWay(piece, piece)) {
      pieces_.push_back(piece);
      return;
    }
    Cut(arc, low, middle, depth + 1), Cut(arc, middle, high, depth + 1);
  }

  // Whether a direction exists in which both pieces go forward all the way.
  static bool AreOneWay(const Piece& a, const Piece& b) {
    double way[2] = {0, 0};
    for (const Piece* piece : {&a, &b}) {
      const double u = piece->directions[0].Middle(), v = piece->directions[1].Middle(), size = std::hypot(u, v);
      if (!(size > 0)) return false;
      way[0] += u / size, way[1] += v / size;
    }
    return GoesForward(a, way) && GoesForward(b, way);
  }
  static bool GoesForward(const Piece& piece, const double way[2]) {
    double least = 0;
    for (int k = 0; k < 2; ++k)
      least += std::min(way[k] * piece.directions[k].GetMin(), way[k] * piece.directions[k].GetMax());
    return least > 0;
  }

  // The parameter on the piece of a place that lies on it.
  bool FindOn(const Piece& piece, const VekMathPoint& place, double& t) const {
    const double way[2] = {piece.directions[0].Middle(), piece.directions[1].Middle()};
    if (!GoesForward(piece, way)) return false;
    const auto at = [&](double s) { return VekMathPoint(piece.arc->xy[0]->Eval(s), piece.arc->xy[1]->Eval(s), 0); };
    double low = piece.low, high = piece.high;
    for (t = 0.5 * (low + high); t > low && t < high; t = 0.5 * (low + high)) {
      const VekMathPoint p = at(t);
      (way[0] * (p[0] - place[0]) + way[1] * (p[1] - place[1]) < 0 ? low : high) = t;
    }
    return at(t).DistanceTo(place) <= tolerance_.Epsg();
  }

  // Smooth pieces that share more than a place share all there is between their ends.
  bool ShareStretch(const Piece& a, const Piece& b) {
    std::vector<VekSelfCrossing> ends;
    double t;
    for (const double s : {a.low, a.high})
      if (FindOn(b, At(s + a.arc->shift), t)) ends.push_back({s, t});
    for (const double s : {b.low, b.high})
      if (FindOn(a, At(s + b.arc->shift), t)) ends.push_back({t, s});
    if (ends.size() < 2) return false;
    const auto [first, last] = std::minmax_element(
        ends.begin(), ends.end(), [](const VekSelfCrossing& x, const VekSelfCrossing& y) { return x.a < y.a; });
    if (Measure(At(first->a + a.arc->shift), At(last->a + a.arc->shift)) <= tolerance_.Resolution()) return false;
    if (!VekHoldsBetween(
            [&](double share) { return FindOn(b, At(std::lerp(first->a, last->a, share) + a.arc->shift), t); }))
      return false;
    for (const auto* end : {&*first, &*last}) ends_.push_back({end->a + a.arc->shift, end->b + b.arc->shift});
    return true;
  }

  // Where one stretch ends and another begins, the curve runs on through both.
  void AddEndsOfStretches() {
    const auto isAt = [&](const VekSelfCrossing& a, const VekSelfCrossing& b) {
      return std::fabs(a.a - b.a) <= tolerance_.Epsg() && std::fabs(a.b - b.b) <= tolerance_.Epsg();
    };
    for (const VekSelfCrossing& end : ends_) {
      const auto isHere = [&](const VekSelfCrossing& other) { return isAt(end, other); };
      if (std::ranges::count_if(ends_, isHere) == 1) {
        Add(end);
      } else if (std::erase_if(found_, isHere) > 0) {
        places_ = {};
        for (const VekSelfCrossing& known : found_) places_.Add(GetPlace(known.a));
      }
    }
  }

  void Solve(const Piece& a, const Piece& b) {
    if (ShareStretch(a, b)) return;
    VekSystemPCrvPCrv system(configuration_, a.arc->xy[0], a.arc->xy[1], b.arc->xy[0], b.arc->xy[1], tolerance_.Epsg(),
                             tolerance_);
    VekMathSetOfPointsND places(2);
    system.Solve(VekMathInterval2D({a.low, a.high}, {b.low, b.high}), places);
    places.AddSet(system.GetUndecidedPoints(), 0);
    for (int i = 0; i < places.GetNumberOfPoints(); ++i)
      Add({places[i][0] + a.arc->shift, places[i][1] + b.arc->shift});
  }

  void Add(const VekSelfCrossing& pair) {
    const double low = arcs_.front().low + arcs_.front().shift, high = arcs_.back().high + arcs_.back().shift;
    if (!Leaves(low, pair.a) && !Leaves(pair.b, high)) return;  // the closing point
    if (!Leaves(pair.a, pair.b)) return;
    constexpr double kFar = 10;  // in resolutions: surely another place
    const VekMathPoint place = GetPlace(pair.a);
    bool isKnown = false;
    places_.VisitNear(place, kFar * tolerance_.Resolution(), [&](size_t i) {
      isKnown = isKnown || (!Leaves(found_[i].a, pair.a) && !Leaves(found_[i].b, pair.b));
    });
    if (!isKnown) found_.push_back(pair), places_.Add(place);
  }

  // Whether the curve goes away between two parameters. Where it does not, they are one place.
  bool Leaves(double from, double to) const {
    const VekMathPoint start = At(from);
    return VekLeavesStart(tolerance_.Resolution(), [&](double share) {
      return VekMathPoint() + GetStep(start, At(from + (to - from) * share));
    });
  }
  // A short step in the parameter plane, as one on the surface.
  VekMathVector GetStep(const VekMathPoint& from, const VekMathPoint& to) const {
    if (!surface_) return to - from;
    VekMathVector u, v;
    surface_->EvalFirstDeriv(surface_->CreateParam(from[0], from[1]), u, v);
    return u * (to[0] - from[0]) + v * (to[1] - from[1]);
  }
  double Measure(const VekMathPoint& from, const VekMathPoint& to) const { return GetStep(from, to).Norm(); }
  VekMathPoint At(double t) const {
    const auto next = std::partition_point(arcs_.begin() + 1, arcs_.end(),
                                           [t](const VekPlaneArc& arc) { return t >= arc.low + arc.shift; });
    const auto on = next - 1;
    return {on->xy[0]->Eval(t - on->shift), on->xy[1]->Eval(t - on->shift), 0};
  }

  VekMathPoint GetPlace(double t) const {
    const VekMathPoint at = At(t);
    return surface_ ? surface_->EvalPoint(surface_->CreateParam(at[0], at[1])) : at;
  }

  std::vector<VekSelfCrossing> Finish(int most) {
    AddEndsOfStretches();
    std::ranges::sort(
        found_, [](const VekSelfCrossing& a, const VekSelfCrossing& b) { return a.a != b.a ? a.a < b.a : a.b > b.b; });
    if (most > 0 && static_cast<int>(found_.size()) > most) found_.resize(static_cast<size_t>(most));
    return found_;
  }

  VekSoftwareConfiguration* configuration_;
  const VekTolerance& tolerance_;
  const VekSurface* surface_;
  const std::vector<VekPlaneArc>& arcs_;
  std::vector<Piece> pieces_;
  std::vector<VekSelfCrossing> found_, ends_;  // places; ends of stretches run through twice
  VekPlacesInSpace places_;                    // of the first ones
};

}  // namespace

std::vector<VekSelfCrossing> VekFindSelfCrossings(VekSoftwareConfiguration* configuration,
                                                  const VekTolerance& tolerance, const VekSurface* surface,
                                                  const std::vector<VekPlaneArc>& arcs, int most) {
  if (arcs.empty()) return {};
  return Search(configuration, tolerance, surface, arcs).Run(most);
}
