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

}  // namespace

// The pairs of places on curve and spine do not depend on the surface: they are found first.
class VekHoldCurveCircleFilletComputer::Search {
 public:
  Search(VekSoftwareConfiguration* configuration, const VekBlendSides& sides, const VekTolerance& tolerance)
      : tolerance_(tolerance),
        line_(sides[0], sides[2], tolerance),
        equation_(configuration, tolerance, {&line_, sides[1]}),
        cells_(configuration, equation_, {sides[0], sides[1]},
               VekMakeBounds({sides[0], sides[1]}, AnyCircleOnLine{&line_, sides[1]}), tolerance) {}
  bool Find(int unknown, const std::vector<double>& values, const VekMathIntervalND& domain,
            VekMathSetOfPointsND& places);

 private:
  bool FindAlong(const VekMathInterval& onCurve, const VekMathInterval& onSpine);

  const VekTolerance& tolerance_;
  VekPlacesAcross line_;
  VekFormulaEquation<AnyCircleOnLine> equation_;
  VekPlaceSearch cells_;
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
  VekMathIntervalND box(AnyCircleOnLine::kUnknowns);
  box.SetInterval(0, {line_.GetBorders().front(), line_.GetBorders().back()});
  for (const int k : {1, 2}) box.SetInterval(k, domain.GetInterval(k));
  VekMathSetOfPointsND found(AnyCircleOnLine::kUnknowns);
  if (!cells_.Find(unknown, at, box, found)) return false;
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
  return true;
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
