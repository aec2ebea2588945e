/*
 * Finds circles that touch two supports within the normal planes of one spine, while their radius
 * is read at a place of a second spine. CircleAcrossSpine states the conditions, and both the
 * marching equation and the search for starts are built from it. When one curve serves as both
 * spines, places on the supports' borders are found through a smaller system with isolated
 * solutions. TellSections rules out cells that can't hold a section, and FindOnSpines completes
 * contacts with their two spine places. The constructor must add the second spine and the law
 * before the rest can use them.
 */
#include "VekVariableCircleFilletComputer.h"

#include <algorithm>

#include "VekCurve.h"
#include "VekMathFunctionX.h"
#include "VekMathIntervalND.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPlaceSearch.h"
#include "VekPlacesAcross.h"
#include "VekSpineEquation.h"
#include "VekSpinePlaces.h"
#include "VekSpineStretches.h"
#include "VekSurface.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"

namespace {

// (u1, v1, u2, v2, s, t): the normal plane at s holds the contacts, the centre, and the place t to which the radius
// belongs.
struct CircleAcrossSpine {
  static constexpr int kUnknowns = 6, kAcross = 4, kSpine = 5;
  VekBlendSide sides[2], across, spine;
  const VekMathFunctionX* radius;
  // Scales the radius that the law gives: with 0.5 and a law value of 4 the circle has radius 2.
  double part;
  template <class Real>
  Real GetRadius(const Real* x) const {
    return VekEvalLaw(*radius, spine, x[kSpine]) * Real(part);
  }
  // Five conditions on six unknowns leave curves of solutions, which can be marched along. The
  // last condition ties t to s: by equal parameters when one curve serves as both spines,
  // otherwise by asking the place at t to lie in the plane at s.
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> a = VekPlaceOnSurface(sides[0], x), b = VekPlaceOnSurface(sides[1], x + 2),
                         plane = VekPlaceOnCurve(across, x[kAcross]);
    const Real r = GetRadius(x);
    // Each contact yields a centre with the same radius, and one circle touches both supports only
    // where the two centres agree. This fills the first three values.
    VekCoincide(VekCentreAcross(plane, a, r), VekCentreAcross(plane, b, r), f);
    // The plane is tied to the middle of the contacts, which treats both supports alike.
    // FindOnSpines starts from the same middle.
    f[3] = VekLiesAcross(plane, (a.P + b.P) * Real(0.5));
    // When both spines are one, it may come back to its own planes.
    f[4] = spine.GetCurve() == across.GetCurve() ? VekGetParam(x[kSpine]) - VekGetParam(x[kAcross])
                                                 : VekLiesAcross(plane, VekPlaceOnCurve(spine, x[kSpine]).P);
  }
  // Where a support lies almost across the spine, each of many circles meets the conditions above, and none is a
  // section.
  template <class Real>
  void EvalOthers(const Real* x, Real* g) const {
    // The cross product of the normals is the direction common to both tangent planes. It is
    // compared with the tangent of the spine.
    const VekTriple<Real> along = VekPlaceOnSurface(sides[0], x).N ^ VekPlaceOnSurface(sides[1], x + 2).N,
                          way = VekPlaceOnCurve(across, x[kAcross]).D;
    const Real crossing = along * way;
    // Squares on both sides make the sign of the crossing and the lengths of the vectors
    // irrelevant. For directions 60 degrees apart the left side is a quarter of the product of the
    // squared lengths.
    g[0] =
        VekReachesUp(crossing * crossing, (along * along) * (way * way) * Real(kVekLeastCrossing * kVekLeastCrossing));
    g[1] = g[2] = Real(0);
  }
  // The first support is enough, since at a solution the second one gives the same centre.
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAcross(VekPlaceOnCurve(across, x[kAcross]), VekPlaceOnSurface(sides[0], x), GetRadius(x));
  }
  double GetSize(const double* x) const { return GetRadius(x); }
};

// (w, u, v, -): a circle above a line touches a surface. Nothing depends on the last unknown: such places are isolated.
struct CircleOnLine {
  static constexpr int kUnknowns = 4;
  const VekPlacesAcross* line;
  VekBlendSide surface;
  // The place on the line is the centre, and its derivative serves as the normal of the circle's
  // plane. The three values ask that the contact lies in that plane, that it is one radius away,
  // and that the arm has no part along the surface's trace in the plane, which makes the circle
  // touch.
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> circle = VekPlaceOnCurve(*line, x[0]), touched = VekPlaceOnSurface(surface, x + 1);
    const VekTriple<Real> arm = circle.P - touched.P;
    // The length of the derivative carries the radius. It must not be zero, because two of the
    // conditions are divided by it.
    const Real radius = circle.D.Norm();
    f[0] = arm * circle.D / radius, f[1] = VekReaches(circle.P, radius, touched.P);
    f[2] = arm * (touched.N ^ circle.D) / radius;
  }
};

// With one spine. Which places of a border lie in which planes across the spine does not depend on the other support:
// these pairs are found first.
class CirclesOnBorders : public VekPlaceSearch {
 public:
  CirclesOnBorders(VekPlaceSearch search, const CircleAcrossSpine& circle, std::vector<double> stops)
      : VekPlaceSearch(std::move(search)), radius_(*circle.radius), stops_(std::move(stops)) {}
  bool Find(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
            VekMathSetOfPointsND& places) override;

 private:
  const VekMathFunctionX& radius_;
  const std::vector<double> stops_;  // of the spine: its ends, and where the radius changes its formula
};

bool CirclesOnBorders::Find(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
                            VekMathSetOfPointsND& places) {
  // Both spine unknowns are equal here, so a search at a fixed value of either one is the same
  // search.
  if (unknown >= CircleAcrossSpine::kAcross)
    return VekPlaceSearch::Find(CircleAcrossSpine::kAcross, values, domain, places);
  // The unknowns come in pairs, one for each support. With unknown 1 held, the border runs along 0
  // on the first support and the other contact starts at 2. With unknown 2 held, it runs along 3
  // on the second one and the other contact starts at 0.
  const int on = unknown / 2, along = unknown ^ 1, other = 2 - 2 * on;
  auto* const surface = const_cast<VekSurface*>(sides_[on].GetSurface());
  // An even unknown is the first parameter of its surface and an odd one the second, which decides
  // the slot of the held value.
  const auto locate = [&](double at) {
    return unknown < along ? surface->CreateParam(values[0], at) : surface->CreateParam(at, values[0]);
  };
  const VekPLine border(surface->GetFactory(), locate(domain.GetMin(along)), locate(domain.GetMax(along)), surface);
  const VekBlendSide held = VekBlendSide(&border).OnFace(&border, sides_[on].GetSide());
  VekPlacesAcross line(held, sides_[2], tolerance_);
  line.LiftBy(radius_);
  const CircleOnLine circle = {&line, sides_[1 - on]};
  VekFormulaEquation<CircleOnLine> equation(configuration_, tolerance_, circle);
  const VekBlendSides sides(held, circle.surface);
  VekPlaceSearch search(configuration_, equation, sides, VekMakeBounds(sides, circle), tolerance_);
  // Each stretch is searched alone, so the radius keeps one formula within it. With stops 0, 4 and
  // 10 these are 0 to 4 and 4 to 10. Stops that coincide leave nothing to search and are passed
  // over.
  for (size_t stop = 1; stop < stops_.size(); ++stop) {
    const VekMathInterval onSpine(stops_[stop - 1], stops_[stop]);
    if (onSpine.Length() <= tolerance_.Epsg()) continue;
    if (!line.FindAlong(domain.GetInterval(along), onSpine)) return false;
    if (line.CountPieces() == 0) continue;
    // The pairs on the line change with each stretch, so the search must take the line again
    // before it runs.
    search.UseLine(0, line);
    VekMathIntervalND box(CircleOnLine::kUnknowns);
    box.SetInterval(0, {line.GetBorders().front(), line.GetBorders().back()});
    for (const int k : {0, 1}) box.SetInterval(1 + k, domain.GetInterval(other + k));
    VekMathSetOfPointsND found(CircleOnLine::kUnknowns);
    // The last unknown has no influence and is held at 0, which leaves three conditions for three
    // unknowns. On failure, places from earlier stretches remain in the result.
    if (!search.Find(CircleOnLine::kUnknowns - 1, {0}, box, found)) return false;
    for (int n = 0; n < found.GetNumberOfPoints(); ++n) {
      // Goes back from the line's own unknown to the border's parameter and the spine's. The
      // latter fills both spine unknowns.
      const VekPlacesAcross::Pair<double> pair = line.LocatePair(found[n][0]);
      double x[CircleAcrossSpine::kUnknowns], f[CircleAcrossSpine::kUnknowns], norm;
      x[unknown] = values[0], x[along] = pair.onCurve, x[other] = found[n][1], x[other + 1] = found[n][2];
      x[CircleAcrossSpine::kAcross] = x[CircleAcrossSpine::kSpine] = pair.onSpine;
      equation_.Eval(x, f);
      if (equation_.IsNull(x, f, norm, nullptr)) places.AddPoint(x);  // else the circle lies on the other side
    }
  }
  return true;
}

}  // namespace

VekVariableCircleFilletComputer::VekVariableCircleFilletComputer(const VekBlendInput& input)
    : VekSpineComputer(kLayout, input, static_cast<const VekVariableCircleFilletTool&>(*input.tool).GetCircleSpine()),
      fillet_(static_cast<const VekVariableCircleFilletTool&>(*input.tool)) {
  // Only empty limits are replaced, and only for a shared curve, as the parameters of different
  // curves can't be exchanged.
  if (secondSpineLimits_.IsEmpty() && fillet_.GetRadiusSpine() == fillet_.GetCircleSpine())
    secondSpineLimits_ = spineLimits_;
  AddSpine(fillet_.GetRadiusSpine());
  AddLaw(fillet_.GetRadius(), fillet_.GetMapping());
  // The largest radius is sought on the second spine, to which the law belongs, not on the one
  // that holds the planes.
  reach_ = VekFindLargest(GetLaw(0), secondSpineLimits_);
  CheckBall(reach_);
}

std::unique_ptr<VekConnectEquation> VekVariableCircleFilletComputer::CreateEquation(double part) const {
  return std::make_unique<VekSpineEquation<CircleAcrossSpine>>(
      configuration_, tolerance_,
      CircleAcrossSpine{{sides_[0], sides_[1]}, sides_[2], sides_[3], fillet_.GetRadiusFunction(), part});
}

std::unique_ptr<VekPlaceSearch> VekVariableCircleFilletComputer::CreatePlaceSearch() const {
  const CircleAcrossSpine circle{{sides_[0], sides_[1]}, sides_[2], sides_[3], fillet_.GetRadiusFunction(), 1};
  const VekMathInterval range = domain_.GetInterval(CircleAcrossSpine::kSpine);
  std::vector<double> stops = VekFindBreaks(sides_[3], range, GetLaw(0));
  // The bounds take the inner breaks alone. The ends of the range are added afterwards, for the
  // search on borders.
  VekPlaceSearch search(configuration_, *system_, sides_, VekMakeBounds(sides_, circle, stops), tolerance_);
  // Pairs of border and plane carry a radius only when the plane's own place gives it, so two
  // different spines need the general search.
  if (fillet_.GetRadiusSpine() != fillet_.GetCircleSpine()) return std::make_unique<VekPlaceSearch>(std::move(search));
  stops.insert(stops.begin(), range.GetMin()), stops.push_back(range.GetMax());
  return std::make_unique<CirclesOnBorders>(std::move(search), circle, std::move(stops));
}

// The radius there depends on the other spine.
VekSectionTest VekVariableCircleFilletComputer::TellSections() const {
  std::vector<VekSpineStretch> stretches =
      VekCutSpine(sides_[3], domain_.GetInterval(CircleAcrossSpine::kSpine), &GetLaw(0));
  // A plane of one spine doesn't tell which radius belongs to it. Each stretch therefore gets the
  // whole span: with lows of 2 and 3 and a largest radius of 5, all of them get 2 to 5.
  if (fillet_.GetRadiusSpine() != fillet_.GetCircleSpine()) {
    double least = reach_;
    for (const VekSpineStretch& stretch : stretches) least = std::min(least, stretch.low[0]);
    stretches = VekCutSpine(sides_[2], domain_.GetInterval(CircleAcrossSpine::kAcross), nullptr);
    for (VekSpineStretch& stretch : stretches)
      stretch.low[0] = least, stretch.high[0] = reach_, stretch.bend = {}, stretch.stray = 0;
  }
  return [spine = VekSpineStretches(stretches)](const VekSectionCells& cells) {
    return VekFindStretches(spine, cells, [&](const VekSpineStretch& stretch) {
      // The middle of the span, and half its width as allowance: 2 to 4 gives 3 and 1.
      const double radius = 0.5 * (stretch.low[0] + stretch.high[0]), more = stretch.high[0] - radius;
      VekMathVector offsets[2];
      double rooms[2];
      for (int i = 0; i < 2; ++i) {
        if (!stretch.IsAcross(cells.middles[i], cells.GetExtent(i, stretch.way))) return false;
        // The normal of the circle is that of the support, seen along the spine.
        const VekMathVector seen = cells.normals[i] - stretch.way * (cells.normals[i] * stretch.way);
        // Seen along the spine the normal shrinks to this length, and its uncertainty grows by the
        // inverse. Two unit vectors differ by 2 at most, hence the cap. With turns of 0.05 each
        // and a length of 0.5 the stray is 0.4, so radius 3 with allowance 1 gets a room of 2.2. A
        // normal along the spine gives no direction: the offset is zero and the stray takes its
        // full value.
        const double sine = seen.Norm(),
                     stray = sine > 0 ? std::min(2., 2 * (cells.turns[i] + stretch.turn) / sine) : 2;
        offsets[i] = sine > 0 ? seen * (radius / sine) : VekMathVector();
        rooms[i] = radius * stray + more;
      }
      return cells.CanMeet(offsets, rooms);
    });
  };
}

// The plane that holds the middle of the contacts is that of the nearest place.
void VekVariableCircleFilletComputer::FindOnSpines(double* x) const {
  double &s = x[CircleAcrossSpine::kAcross], &t = x[CircleAcrossSpine::kSpine];
  // This place must be known first, since the second spine is then searched from its point and
  // within its normal plane.
  s = FindNearestOnSpine(2, (sides_.EvalPoint(0, x) + sides_.EvalPoint(1, x)) * 0.5);
  VekMathVector plane[2];
  sides_[2].EvalCurve(s, plane, 1);
  t = FindNearestOnSpine(3, plane[0]);
  // The nearest place is only a start: it need not lie in the plane, which the equation demands
  // when the spines differ.
  t = VekFindInPlane(sides_[3], t, plane[0], plane[1]);
}
