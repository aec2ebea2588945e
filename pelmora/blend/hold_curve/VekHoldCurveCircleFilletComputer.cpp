#include "VekHoldCurveCircleFilletComputer.h"

#include <algorithm>
#include <cmath>

#include "VekHeldEquation.h"
#include "VekPlaceMemory.h"
#include "VekPlacesAcross.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"

namespace {

// (t, u, v, s, radius): the centres above both contacts, in the plane across the spine at s, are one.
struct HeldCircle {
  static constexpr int kUnknowns = 5;
  VekBlendSide sides[2], spine;
  VekUnknownRadius radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), other = VekPlaceOnSurface(sides[1], x + 1),
                         across = VekPlaceOnCurve(spine, x[3]);
    const Real part = radius.EvalPart(x[4]);
    VekCoincide(held.P * part + VekNormalAcross(across, held) * x[4],
                other.P * part + VekNormalAcross(across, other) * x[4], f);
    f[3] = VekLiesAcross(across, held.P);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAcross(VekPlaceOnCurve(spine, x[3]), VekPlaceOnCurve(sides[0], x[0]), radius.Eval(x[4]));
  }
  double GetRoom(const double* x) const {
    return std::min({VekStaysNear(spine, x[3], sides[0].EvalPoint(x)), VekCuts(spine, x[3], sides[0].EvalNormal(x)),
                     VekCuts(spine, x[3], sides[1].EvalNormal(x + 1))});
  }
};

// (t, u, v, s): some circle across the spine touches both.
struct AnyHeldCircle {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2], spine;
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real>& held = memory.Get(sides[0], x[0]);
    const VekPlace<Real> other = VekPlaceOnSurface(sides[1], x + 1), across = VekPlaceOnCurve(spine, x[3]);
    f[0] = (other.P - held.P) * (VekNormalAcross(across, held) + VekNormalAcross(across, other)) * Real(0.5);
    f[1] = VekLiesAcross(across, other.P);
    f[2] = VekLiesAcross(across, held.P);
  }
};

// (w, u, v): the same, with all pairs of places on the curve and the spine as one line. The way lies in the section, so
// the surface's own normal does, and no division is needed, which bounds would suffer from.
struct AnyCircleOnLine {
  static constexpr int kUnknowns = 3;
  const VekPlacesAcross* line;
  VekBlendSide surface;
  VekPlaceMemory<kUnknowns, VekPlacesAcross> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real>& held = memory.Get(*line, x[0]);
    const VekPlace<Real> other = VekPlaceOnSurface(surface, x + 1);
    const VekTriple<Real> way = other.P - held.P;
    const Real along = held.D * other.N;
    f[0] = way * held.N * VekSqrt(Real(1) - along * along) + way * other.N;
    f[1] = way * held.D;
  }
};

// The same conditions where a search follows whole solutions, with the limits of their sections.
struct CircleOnLineSections {
  static constexpr int kUnknowns = 3;
  const VekPlacesAcross* line;
  VekBlendSide surface;
  // In the plane of the section: the way to the surface, and its normal there; along the curve's normal, and across it.
  template <class Real>
  struct Seen {
    VekTriple<Real> way;
    Real up, aside, normalUp, normalAside;
    Seen(const VekPlace<Real>& held, const VekPlace<Real>& other) : way(other.P - held.P) {
      const VekTriple<Real> across = held.D ^ held.N;
      up = way * held.N, aside = way * across, normalUp = other.N * held.N, normalAside = other.N * across;
    }
    double GetLength() const { return std::hypot(way.x[0].value, way.x[1].value, way.x[2].value); }
  };
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(*line, x[0]), other = VekPlaceOnSurface(surface, x + 1);
    const Seen<Real> seen(held, other);
    // The way between both contacts mirrors one normal to the other. A root of the angle between curve and surface
    // would bend too much.
    f[0] = (seen.normalAside * (seen.up * seen.up - seen.aside * seen.aside) -
            seen.normalUp * seen.up * seen.aside * Real(2)) *
           Real(1 / seen.GetLength());
    f[1] = seen.way * held.D;
  }
  // The circle lies above the face. Its plane cuts the surface, and the section is neither flat nor half a turn; nor
  // does the circle lie below the surface.
  template <class Real>
  void EvalRooms(const Real* x, Real* g) const {
    const Real least(kVekLeastOpening * kVekLeastOpening), scale(surface.GetModelScale());
    const Seen<Real> seen(VekPlaceOnCurve(*line, x[0]), VekPlaceOnSurface(surface, x + 1));
    const Real square = seen.normalUp * seen.normalUp + seen.normalAside * seen.normalAside;
    g[0] = seen.up;
    g[1] = (square - least) * scale;
    g[2] = (seen.normalAside * seen.normalAside - square * least) * scale;
    g[3] = (seen.normalUp * (seen.aside * seen.aside - seen.up * seen.up) -
            seen.normalAside * seen.up * seen.aside * Real(2)) *
           Real(1 / seen.GetLength());
  }
};

}  // namespace

// The pairs of places on curve and spine do not depend on the surface: they are found first.
class VekHoldCurveCircleFilletComputer::Search {
 public:
  Search(VekSoftwareConfiguration* configuration, const VekBlendSides& sides, const VekTolerance& tolerance)
      : tolerance_(tolerance),
        line_(sides[0], sides[2], tolerance),
        equation_(configuration, tolerance, {&line_, sides[1]}),
        cells_(configuration, equation_, {sides[0], sides[1]},
               VekMakeBounds({sides[0], sides[1]}, AnyCircleOnLine{&line_, sides[1]}), tolerance),
        sections_(VekMakeBounds({sides[0], sides[1]}, CircleOnLineSections{&line_, sides[1]})) {}
  bool Find(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
            VekMathSetOfPointsND& places);
  bool FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places);

 private:
  VekMathIntervalND GetDomainOnLine(const VekMathIntervalND& domain) const;
  void AddPairs(const VekMathSetOfPointsND& found, VekMathSetOfPointsND& places) const;
  bool FindAlong(const VekMathInterval& onCurve, const VekMathInterval& onSpine);

  const VekTolerance& tolerance_;
  VekPlacesAcross line_;
  VekFormulaEquation<AnyCircleOnLine> equation_;
  VekPlaceSearch cells_;
  const VekBoundConditions sections_;
  VekMathInterval along_[2];  // of curve and spine: the line belongs to these; empty when it belongs to single places
};

bool VekHoldCurveCircleFilletComputer::Search::FindAlong(const VekMathInterval& onCurve,
                                                         const VekMathInterval& onSpine) {
  const auto isKnown = [](const VekMathInterval& a, const VekMathInterval& b) {
    return a.GetMin() == b.GetMin() && a.GetMax() == b.GetMax();
  };
  if (isKnown(along_[0], onCurve) && isKnown(along_[1], onSpine)) return true;
  along_[0] = along_[1] = {};
  if (!line_.FindAlong(onCurve, onSpine)) return false;
  along_[0] = onCurve, along_[1] = onSpine, cells_.UseLine(0, line_);
  return true;
}

bool VekHoldCurveCircleFilletComputer::Search::Find(int unknown, const std::vector<double>& values,
                                                    const VekMathIntervalND& domain, VekMathSetOfPointsND& places) {
  const VekMathInterval onSpine = domain.GetInterval(kLayout.spine);
  std::vector<double> at = values;
  if (unknown > 0) {
    if (!FindAlong(domain.GetInterval(0), onSpine)) return false;
  } else {
    along_[0] = along_[1] = {};
    if (!line_.FindAt(values, onSpine)) return false;
    cells_.UseLine(0, line_);
    at.clear();
    for (size_t k = 0; k < line_.CountPieces(); ++k) at.push_back(line_.GetMiddle(k));
  }
  if (line_.CountPieces() == 0) return true;
  VekMathSetOfPointsND found(AnyCircleOnLine::kUnknowns);
  if (!cells_.Find(unknown, at, GetDomainOnLine(domain), found)) return false;
  AddPairs(found, places);
  return true;
}

bool VekHoldCurveCircleFilletComputer::Search::FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) {
  if (!FindAlong(domain.GetInterval(0), domain.GetInterval(kLayout.spine))) return false;
  if (line_.CountPieces() == 0) return true;
  VekMathSetOfPointsND found(AnyCircleOnLine::kUnknowns);
  if (!cells_.FindAll(sections_, GetDomainOnLine(domain), found)) return false;
  AddPairs(found, places);
  return true;
}

VekMathIntervalND VekHoldCurveCircleFilletComputer::Search::GetDomainOnLine(const VekMathIntervalND& domain) const {
  VekMathIntervalND box(AnyCircleOnLine::kUnknowns);
  box.SetInterval(0, {line_.GetBorders().front(), line_.GetBorders().back()});
  for (const int k : {1, 2}) box.SetInterval(k, domain.GetInterval(k));
  return box;
}

void VekHoldCurveCircleFilletComputer::Search::AddPairs(const VekMathSetOfPointsND& found,
                                                        VekMathSetOfPointsND& places) const {
  const int first = places.GetNumberOfPoints();
  for (int n = 0; n < found.GetNumberOfPoints(); ++n) {
    const VekPlacesAcross::Pair<double> pair = line_.LocatePair(found[n][0]);
    const double x[] = {pair.onCurve, found[n][1], found[n][2], pair.onSpine};
    // Pieces of the line share their ends.
    const auto isSame = [&](double a, double b) { return std::fabs(a - b) <= tolerance_.Epsg(); };
    int other = first;
    while (other < places.GetNumberOfPoints() && !std::equal(x, std::end(x), places[other], isSame)) ++other;
    if (other == places.GetNumberOfPoints()) places.AddPoint(x);
  }
}

const VekBlendLayout VekHoldCurveCircleFilletComputer::kLayout = {15, 5, {{0, 5}, {1, 8}, {}}, 11, 14, 3};

VekHoldCurveCircleFilletComputer::VekHoldCurveCircleFilletComputer(const VekBlendInput& input)
    : VekHoldCurveComputer(kLayout, input) {
  AddSpine(static_cast<const VekHoldCurveCircleFilletTool*>(input.tool)->GetCircleSpine());
  pairs_ = std::make_unique<Search>(configuration_, sides_, tolerance_);
}

VekHoldCurveCircleFilletComputer::~VekHoldCurveCircleFilletComputer() = default;

std::unique_ptr<VekConnectEquation> VekHoldCurveCircleFilletComputer::CreateEquation(double) const {
  return std::make_unique<VekHeldEquation<HeldCircle>>(configuration_, tolerance_,
                                                       HeldCircle{{sides_[0], sides_[1]}, sides_[2], radius_});
}

std::unique_ptr<VekConnectEquation> VekHoldCurveCircleFilletComputer::CreateSearchEquation() const {
  return std::make_unique<VekFormulaEquation<AnyHeldCircle>>(configuration_, tolerance_,
                                                             AnyHeldCircle{{sides_[0], sides_[1]}, sides_[2]});
}

bool VekHoldCurveCircleFilletComputer::FindAtOnce(int unknown, const std::vector<double>& values,
                                                  const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  return pairs_->Find(unknown, values, domain, places);
}

bool VekHoldCurveCircleFilletComputer::FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  return pairs_->FindAll(domain, places);
}
