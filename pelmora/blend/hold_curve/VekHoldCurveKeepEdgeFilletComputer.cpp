/*
 * Computes arcs in planes across a spine that touch a face at a held curve and end on an edge. The
 * search for starts leaves the radius out: it needs only a place on the curve and one on the edge
 * in a common plane, and sections_ judges these by the limits of the full equation. The march then
 * solves for the radius too, and watches how the arc meets the faces beside the edge.
 */
#include "VekHoldCurveKeepEdgeFilletComputer.h"

#include "VekEdgeFaces.h"
#include "VekHeldEquation.h"
#include "VekPlaceMemory.h"
#include "VekSectionsToEdge.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"

namespace {

// (t, edge, s, radius): the circle above the curve, in the plane across the spine at s, reaches the edge.
struct CircleToEdge {
  static constexpr int kUnknowns = 4;
  VekBlendSide sides[2], spine;
  VekUnknownRadius radius;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> held = VekPlaceOnCurve(sides[0], x[0]), edge = VekPlaceOnCurve(sides[1], x[1]),
                         across = VekPlaceOnCurve(spine, x[2]);
    const VekTriple<Real> chord = edge.P - held.P;
    const Real width = chord.Norm();
    // A circle with its centre at distance r along the normal reaches the edge where width² = 2 *
    // r * (normal * chord). With a normal of (0, 1) and a chord of (3, 1), 10 = 2 * r gives r = 5.
    // Here r is x[3] / EvalPart(x[3]), multiplied out so that nothing is divided by the part.
    f[0] = width * radius.EvalPart(x[3]) * Real(0.5) - x[3] * (VekNormalAcross(across, held) * chord) / width;
    f[1] = VekLiesAcross(across, edge.P);
    f[2] = VekLiesAcross(across, held.P);
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAcross(VekPlaceOnCurve(spine, x[2]), VekPlaceOnCurve(sides[0], x[0]), radius.Eval(x[3]));
  }
  double GetRoom(const double* x) const {
    // The least of the three counts, so one that fails is enough to rule the place out.
    return std::min({VekStaysNear(spine, x[2], sides[0].EvalPoint(x)),
                     VekStaysNear(spine, x[2], sides[1].EvalPoint(x + 1)),
                     VekCuts(spine, x[2], sides[0].EvalNormal(x))});
  }
};

// (t, edge, s): both lie in one plane across the spine.
struct AnyCircleToEdge {
  static constexpr int kUnknowns = 3;
  VekBlendSide sides[2], spine;
  VekPlaceMemory<kUnknowns> memory = {};
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekPlace<Real> across = VekPlaceOnCurve(spine, x[2]);
    // The condition on the radius is gone, which leaves two for three unknowns: solutions are
    // still curves.
    f[0] = VekLiesAcross(across, VekPlaceOnCurve(sides[1], x[1]).P);
    f[1] = VekLiesAcross(across, memory.Get(sides[0], x[0]).P);
  }
};

// A march also ends where the section becomes tangent to a face at the edge.
class KeepEdgeEquation : public VekHeldEquation<CircleToEdge> {
 public:
  KeepEdgeEquation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const CircleToEdge& formula,
                   const VekConnectEdge& edge)
      : VekHeldEquation(configuration, tolerance, formula), faces_(edge, formula.sides[1]) {}
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    // This comes first, as GetRoom takes the value of g and gives back the one that counts.
    VekHeldEquation::EvalConstraint(x, g);
    g = faces_.GetRoom(x[1], LocateRollingCentre(x), g);
  }
  void KeepSides(const double* x) override {
    VekHeldEquation::KeepSides(x), faces_.KeepSides(x[1], LocateRollingCentre(x), nullLength_);
  }
  bool IsOnKeptSides(const double* x) const override {
    return VekHeldEquation::IsOnKeptSides(x) && faces_.IsOnKeptSides(x[1], LocateRollingCentre(x));
  }
  int GetEndCode(const double* x) const override {
    // The shift leaves the lowest four bits empty: 1 becomes 16, and 2 becomes 32.
    return faces_.GetReached(x[1], LocateRollingCentre(x), nullLength_) << 4;
  }
  // The same constraints without the radius, which is infinite where the section is straight.
  VekSectionsToEdge::Limits EvalLimits(const double* x) const {
    const VekPlace<double> held = VekPlaceOnCurve(formula_.sides[0], x[0]);
    constexpr double kRounding = 1e-9;  // on the axis of a ring all of its places are equally near
    const double room = formula_.GetRoom(x) / tolerance_->Scale() + kRounding;
    if (room < 0) return {{0, room}, {}, {}};  // the others may leap there, and tell nothing
    const VekPlace<double> across = VekPlaceOnCurve(formula_.spine, x[2]);
    const VekMathVector along(across.D.Unit().x), curve(held.D.Unit().x), normal(VekNormalAcross(across, held).x),
        edge = formula_.sides[1].EvalPoint(x + 1), way = edge - VekMathVector(held.P.x);
    const double length = way.Norm();
    // Where the curve meets the edge the chord has no direction. The first room of -1 makes
    // MayHold refuse the place.
    if (!(length > nullLength_)) return {{-1, room}, {}, {}};
    // The angle between chord and tangent is half that of the arc. Rise is its sine and aside, up
    // to sign, its cosine, so 2 * rise * aside is the sine of the whole: 1 in size for a quarter
    // turn, 0 for half a turn, where aside vanishes.
    const double rise = way * normal / length, aside = (way ^ normal) * along / length,
                 opening = 2 * rise * aside * (curve * along);
    VekSectionsToEdge::Limits limits = {{rise, room}, {0, 0, opening}, {0, 0, kVekLeastOpening}};
    for (const int k : {0, 1}) {
      if (!faces_.GetEdge().faces[k].curve) continue;
      // The way to the centre is multiplied by the bend, so it stays finite and becomes the normal
      // itself where the section is straight. LocateAcross is linear in it and keeps this scale.
      const double bend = 2 * rise / length,  // 1 / radius
          distance = faces_.EvalDistanceAcross(k, x[1], edge + LocateAcross(x, normal - way * bend));
      // The tolerance is scaled by the bend like the distance. What lies within it becomes 0 but
      // keeps its sign.
      limits.sides[k] = std::copysign(std::max(0., std::fabs(distance) - std::fabs(bend) * nullLength_), distance);
    }
    return limits;
  }

 protected:
  // The radius may have grown beyond all limits in between, and come back.
  bool MayHold(const double* x) override { return EvalLimits(x).rooms[0] >= 0 && VekHeldEquation::MayHold(x); }
  void AddFormulaBreaks(int side, double low, double high, std::vector<double>& places) const override {
    VekHeldEquation::AddFormulaBreaks(side, low, high, places);
    if (side != 1) return;
    // Faces have curves of their own along the edge, whose formulas may change at other places
    // than the edge's.
    for (const VekBlendSide& onFace : faces_.GetSides()) onFace.AddFormulaBreaks(low, high, places);
  }

 private:
  // The centre of a ball that has the section's tangent at the edge, but stands across the edge instead of the spine.
  VekMathVector LocateRollingCentre(const double* x) const {
    const VekMathVector edge = formula_.sides[1].EvalPoint(x + 1);
    return edge + LocateAcross(x, VekMathVector(formula_.LocateCentre(x).x) - edge);
  }
  // Both as the way from the edge.
  VekMathVector LocateAcross(const double* x, const VekMathVector& centre) const {
    VekMathVector edge[2], spine[2];
    formula_.sides[1].EvalCurve(x[1], edge, 1), formula_.spine.EvalCurve(x[2], spine, 1);
    // The first product is the section's tangent at the edge, the second is perpendicular to that
    // and to the edge. Where the edge runs parallel to the spine, a centre in the section's plane
    // stays where it is: (1, 0, 0) with both along z gives (1, 0, 0) again.
    return (spine[1] ^ centre ^ edge[1]) / (spine[1].Norm() * edge[1].Norm());
  }

  VekEdgeFaces faces_;
};

}  // namespace

// A row holds 4 unknowns, then three coordinates each from 4, 7 and 10 for both contacts and the
// centre, and the angle at 13.
const VekBlendLayout VekHoldCurveKeepEdgeFilletComputer::kLayout = {14, 4, {{0, 4}, {1, 7, true}, {}}, 10, 13, 2};

VekHoldCurveKeepEdgeFilletComputer::VekHoldCurveKeepEdgeFilletComputer(const VekBlendInput& input)
    : VekHoldCurveComputer(kLayout, input), edge_(input.edges[1]) {
  // The spine becomes sides_[2], which both equations read. The tool must be of this type, as the
  // cast doesn't check it.
  AddSpine(static_cast<const VekHoldCurveCircleFilletTool*>(input.tool)->GetCircleSpine());
  // The limits are read from system_ at each call, so it must hold the equation made by
  // CreateEquation before anything is searched.
  sections_ = std::make_unique<VekSectionsToEdge>(
      sides_, VekEdgeFaces(edge_, sides_[1]).GetSides(), tolerance_,
      [this](const double* x) { return static_cast<const KeepEdgeEquation&>(*system_).EvalLimits(x); });
}

// Defined here because the header only declares VekSectionsToEdge, which must be complete to be
// deleted.
VekHoldCurveKeepEdgeFilletComputer::~VekHoldCurveKeepEdgeFilletComputer() = default;

std::unique_ptr<VekConnectEquation> VekHoldCurveKeepEdgeFilletComputer::CreateEquation(double) const {
  return std::make_unique<KeepEdgeEquation>(configuration_, tolerance_,
                                            CircleToEdge{{sides_[0], sides_[1]}, sides_[2], radius_}, edge_);
}

std::unique_ptr<VekConnectEquation> VekHoldCurveKeepEdgeFilletComputer::CreateSearchEquation() const {
  return std::make_unique<VekFormulaEquation<AnyCircleToEdge>>(configuration_, tolerance_,
                                                               AnyCircleToEdge{{sides_[0], sides_[1]}, sides_[2]});
}

bool VekHoldCurveKeepEdgeFilletComputer::FindAtOnce(int unknown, const std::vector<double>& values,
                                                    const VekMathIntervalND& domain,
                                                    VekMathSetOfPointsND& places) const {
  // Several values are refused before the search, so that nothing is appended for them.
  return values.size() == 1 && sections_->FindAt(unknown, values[0], domain, places);
}

bool VekHoldCurveKeepEdgeFilletComputer::FindAll(const VekMathIntervalND& domain, VekMathSetOfPointsND& places) const {
  return sections_->FindAll(domain, places);
}
