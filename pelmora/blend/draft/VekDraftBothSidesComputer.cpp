#include "VekDraftBothSidesComputer.h"

#include <algorithm>
#include <cmath>

#include "SolveFunctionX.h"
#include "VekBlendStartSystem.h"
#include "VekConnectEdge.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekDraftRulings.h"
#include "VekFormulaEquation.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathBasisFunctionX.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathSystem.h"
#include "VekSearchAttributes.h"
#include "VekSimpleDraftSurfaceCreationData.h"
#include "VekSurface.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"

template <>
const VekBlendLayout VekDraftBothSidesComputer<1>::kLayout = {15, 6,  {{0, 6}, {1, 9}, {2, 12}}, -1,
                                                              -1, -1, {{0, 2}, {1, 2}}};
template <>
const VekBlendLayout VekDraftBothSidesComputer<2>::kLayout = {
    17, 8, {{0, 8}, {2, 11}, {4, 14}}, -1, -1, -1, {{0, 2}, {1, 2}}};

namespace {

template <int Params>
struct Drafts {
  static constexpr int kPlace = 2 * Params, kAngles = kPlace + 2, kUnknowns = kAngles + 2;
  VekBlendSides sides;
  VekMathVector directions[2];
  double least[2];  // angles
  bool isMaster;    // the first angle is the least one; else both share what is needed
  double mean, softness;

  template <class Real>
  void operator()(const Real* x, Real* f) const {
    const VekTriple<Real> point = VekPlaceOnSurface(sides[2], x + kPlace).P;
    Real excess[2];  // over the least angles, as lengths at the common line
    for (int i = 0; i < 2; ++i) {
      VekPlace<Real> place;
      const VekTriple<Real> direction = VekMakeTriple<Real>(directions[i]);
      if constexpr (Params == 1) {
        place = VekPlaceOnCurve(sides[i], x[i]);
        const Real angle = x[kAngles + i] * Real(least[i] < 0 ? -1 : 1);
        const double side = VekLeansBy(place, point, direction, angle, f + 2 * i);
        // To which side an upright draft leans is noise, which must not turn the march round.
        if (isMaster && i == 0) f[0] = f[0] * Real(side);
      } else {
        place = VekPlaceOnSurface(sides[i], x + 2 * i);
        VekLeansFrom(place, point, direction, x[kAngles + i], f + 3 * i);
      }
      const VekTriple<Real> way = place.P - point;
      excess[i] = (x[kAngles + i] - Real(least[i])) * VekSqrt(way * way + Real(softness));
      if (least[i] < 0) excess[i] = Real(0) - excess[i];
    }
    f[kUnknowns - 2] = isMaster ? excess[0] : VekShares(excess[0], excess[1], mean);
  }
};

template <int Params>
class Equation : public VekFormulaEquation<Drafts<Params>> {
 public:
  Equation(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const Drafts<Params>& drafts,
           const VekConnectEdge* edges)
      : VekFormulaEquation<Drafts<Params>>(configuration, tolerance, drafts) {
    for (int i = 0; Params == 1 && edges && i < 2; ++i)
      if (edges[i].faces[0].curve)
        faces_[i] = drafts.sides[i].OnFace(edges[i].faces[0].curve, edges[i].faces[0].orientation);
  }

  // Seen along their directions the supports stand behind the surface; where one reaches it, drafts end. So they do
  // where one that leaves a curve has become upright.
  using VekConnectEquation::EvalConstraint;
  void EvalConstraint(const double* x, double& g) override {
    const Drafts<Params>& drafts = this->formula_;
    const VekMathVector point = drafts.sides.EvalPoint(2, x);
    g = std::numeric_limits<double>::infinity();
    for (int i = 0; i < 2; ++i) {
      g = std::min(g, (drafts.sides.EvalPoint(i, x) - point) * drafts.directions[i] - drafts.mean);
      if (keptSides_[i] != 0) g = std::min(g, keptSides_[i] * EvalLean(i, x) + this->nullLength_);
    }
  }
  void KeepSides(const double* x) override {
    for (int i = 0; Params == 1 && i < 2; ++i) {
      const double lean = EvalLean(i, x);
      keptSides_[i] = std::fabs(lean) <= this->nullLength_ ? 0 : lean < 0 ? -1 : 1;
    }
  }
  bool IsOnKeptSides(const double* x) const override {
    for (int i = 0; Params == 1 && i < 2; ++i)
      if (keptSides_[i] * EvalLean(i, x) < -this->nullLength_) return false;
    return true;
  }

  int GetEndCode(const double* x) const override {
    enum { kReachesSurface = 4, kIsUpright = 5 };
    for (int i = 0; i < 2; ++i)
      if (keptSides_[i] != 0 && keptSides_[i] * EvalLean(i, x) <= this->nullLength_) return kIsUpright;
    return kReachesSurface;
  }

  bool IsOnWantedSide(const double* x) const override {
    const Drafts<Params>& drafts = this->formula_;
    const VekMathVector point = drafts.sides.EvalPoint(2, x),
                        ways[] = {drafts.sides.EvalPoint(0, x) - point, drafts.sides.EvalPoint(1, x) - point};
    if constexpr (Params == 2) {
      // Both supports lie on one side of the section.
      const VekMathVector across = ways[0] ^ ways[1];
      VekMathVector normals[2];
      for (int i = 0; i < 2; ++i) normals[i] = drafts.sides[i].EvalNormal(x + 2 * i) * drafts.sides[i].GetSide();
      for (const VekMathVector& way : ways)
        if (((way ^ across) * normals[0]) * ((way ^ across) * normals[1]) < 0) return false;
      return true;
    }
    // Each draft leaves its face to the side of the normal, and to the other one where its least angle is negative.
    for (int i = 0; i < 2; ++i) {
      if (!faces_[i].HasNormal()) continue;
      const VekMathVector normal = faces_[i].EvalNormal(x + i) * faces_[i].GetSide(), &d = drafts.directions[i];
      if ((normal - d * (normal * d)) * ways[i] * (drafts.least[i] < 0 ? -1 : 1) > 0) return false;
    }
    return true;
  }

 private:
  // How far aside the draft from a curve leads, by the side to which it leans.
  double EvalLean(int side, const double* x) const {
    const Drafts<Params>& drafts = this->formula_;
    VekMathVector c[2];
    drafts.sides[side].EvalCurve(x[side], c, 1);
    const VekMathVector way = c[0] - drafts.sides.EvalPoint(2, x);
    return (c[1] ^ way) * drafts.directions[side] / c[1].Norm();
  }
  VekBlendSide faces_[2];  // of curves
  int keptSides_[2] = {0, 0};
};

// Null where a line from the point to the curve touches a cone about the direction.
class StationaryAngle : public VekMathBasisFunctionX {
 public:
  StationaryAngle(const VekTolerance& tolerance, const VekBlendSide& curve, const VekMathVector& point,
                  const VekMathVector& direction)
      : VekMathBasisFunctionX(tolerance, 2, 1), curve_(curve), point_(point), direction_(direction) {}
  const char* IsA() const override { return "StationaryAngle"; }
  bool IsOption(int options) const override { return (options & ~VekEvalValue) == 0; }
  using VekMathBasisFunctionX::Eval;
  double Eval(const double& t) const override {
    VekMathVector c[2];
    curve_.EvalCurve(t, c, 1);
    const VekMathVector way = point_ - c[0];
    return (way * direction_) * (way * c[1]) - way.SquareNorm() * (direction_ * c[1]);
  }
  VekMathFunctionX* Duplicate() const override { return new StationaryAngle(*_TolObject, curve_, point_, direction_); }

 private:
  const VekBlendSide curve_;
  const VekMathVector point_, direction_;
};

// Null where a line from the point touches the surface in the direction of steepest descent.
class SteepestTouch : public VekMathSystem {
 public:
  SteepestTouch(VekSoftwareConfiguration* configuration, const VekTolerance& tolerance, const VekBlendSide& surface,
                const VekMathVector& point, const VekMathVector& direction)
      : VekMathSystem(configuration, tolerance, 2), surface_(surface), point_(point), direction_(direction) {}
  using VekMathSystem::Eval;
  void Eval(const double* uv, double* f) override { Eval(uv, f, nullptr); }
  void EvalJacobian(const double* uv, VekMathNxNFullMatrix* J) override { Eval(uv, nullptr, J); }
  void Eval(const double* uv, double* f, VekMathNxNFullMatrix* J) override {
    using Real = VekGradient<2>;
    Real at[2] = {uv[0], uv[1]};
    at[0].d[0] = at[1].d[1] = 1;
    const VekPlace<Real> place = VekPlaceOnSurface(surface_, at);
    const VekTriple<Real> way = place.P - VekMakeTriple<Real>(point_);
    const Real values[] = {way * place.N, way * (place.N ^ VekMakeTriple<Real>(direction_))};
    for (int i = 0; i < 2; ++i) {
      if (f) f[i] = values[i].value;
      for (int k = 0; J && k < 2; ++k) J->SetCoef(i, k, values[i].d[k]);
    }
  }

 private:
  const VekBlendSide surface_;
  const VekMathVector point_, direction_;
};

}  // namespace

template <int Params>
VekDraftBothSidesComputer<Params>::VekDraftBothSidesComputer(const VekBlendInput& input)
    : VekConnectComputer(kLayout, input),
      drafts_(static_cast<const VekDraftBothSidesTool&>(*input.tool)),
      edges_(input.edges) {
  drafts_.GetDirections(directions_[0], directions_[1]);
  for (VekMathVector& direction : directions_) direction.Normalize();
  VekMathBox box, own;
  for (int i = 0; i < 2; ++i) {
    if (Params == 1)
      supports_[i].curve->GetBoundingBox(supports_[i].GetCrvLimits(), own);
    else
      supports_[i].surface->GetBoundingBox(supports_[i].GetSurLimits(), own);
    box.AddInside(own);
  }
  double bounds[6];
  box.GetLimits(bounds);
  reach_ = std::hypot(bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]);
}

template <int Params>
std::unique_ptr<VekConnectEquation> VekDraftBothSidesComputer<Params>::CreateEquation(double) const {
  Drafts<Params> drafts{sides_, {directions_[0], directions_[1]}, {}, false, 0, 0};
  drafts_.GetMinimumAngles(drafts.least[0], drafts.least[1]);
  drafts.isMaster = IsFirstGiven();
  // Without mixing it is a number that no caller chose.
  const double smooth = drafts_.GetSmoothParameter() * (drafts.isMaster ? tolerance_.Scale() : 1);
  drafts.mean = std::max(smooth, tolerance_.Resolution());
  drafts.softness =
      drafts.mean * drafts.mean / ((VekPIBY2 - std::fabs(drafts.least[0])) * (VekPIBY2 - std::fabs(drafts.least[1])));
  return std::make_unique<Equation<Params>>(configuration_, tolerance_, drafts, edges_);
}

template <int Params>
void VekDraftBothSidesComputer<Params>::SetupDomain() {
  VekConnectComputer::SetupDomain();
  // Upright drafts lie on the border.
  const double slack = tolerance_.AngleEpsilon();
  const VekMathInterval limits[] = {drafts_.GetAlphaLimits(), drafts_.GetBetaLimits()};
  for (VekMathIntervalND* const domain : {&domain_, &extendedDomain_})
    for (int i = 0; i < 2; ++i)
      domain->SetInterval(kAngles + i, {limits[i].GetMin() - slack, limits[i].GetMax() + slack});
}

template <int Params>
void VekDraftBothSidesComputer<Params>::CompleteUnknowns(double* x) const {
  const VekMathVector point = sides_.EvalPoint(2, x);
  const VekMathInterval limits[] = {drafts_.GetAlphaLimits(), drafts_.GetBetaLimits()};
  for (int i = 0; i < 2; ++i) {
    double& angle = x[kAngles + i];
    if constexpr (Params == 2) {
      const double sine = sides_[i].EvalNormal(x + 2 * i) * directions_[i] * sides_[i].GetSide();
      angle = std::asin(std::clamp(sine, -1., 1.));
    } else {
      const VekMathVector way = sides_.EvalPoint(i, x) - point;
      angle = std::acos(std::min(1., std::fabs(way * directions_[i]) / way.Norm()));
      if (limits[i].Middle() < 0) angle = -angle;
    }
  }
}

// --- Starts

// Both contacts run through the sections in one sense: drafts don't cross over to the far side of a ring.
template <int Params>
bool VekDraftBothSidesComputer<Params>::IsGoodStart(const double* x) const {
  double way[VekMathImplicitSystem::kMaxUnknowns], straight[2] = {};
  if (!VekConnectComputer::IsGoodStart(x) || system_->EvalTangent(x, way) != VekMathOK) return false;
  const VekMathVector point = sides_.EvalPoint(2, x),
                      ways[] = {sides_.EvalPoint(0, x) - point, sides_.EvalPoint(1, x) - point};
  const VekMathVector across = ways[0] ^ ways[1];
  if (across.Norm() <= tolerance_.AngleEpsilon() * ways[0].Norm() * ways[1].Norm()) return true;  // one straight line
  double speeds[2];
  for (int i = 0; i < 2; ++i) {
    VekBlendMotion contact, normal;
    sides_[i].EvalAlong(x + Params * i, way + Params * i, straight, contact, normal);
    speeds[i] = contact.first * across;
  }
  return speeds[0] * speeds[1] >= 0;
}

template <int Params>
std::vector<std::array<double, 2>> VekDraftBothSidesComputer<Params>::FindPartners(
    int side, const VekMathVector& point, const VekMathIntervalND& domain) const {
  VekMathSetOfPointsND roots(Params);
  if constexpr (Params == 1) {
    const VekSearchAttributes attributes(tolerance_, 2);
    SolveFunctionX(StationaryAngle(tolerance_, sides_[side], point, directions_[side]), domain.GetInterval(side), roots,
                   &attributes.list);
  } else {
    SteepestTouch system(configuration_, tolerance_, sides_[side], point, directions_[side]);
    system.SetEasySolver(1);
    VekMathIntervalND box(2);
    for (int k = 0; k < 2; ++k) box.SetInterval(k, domain.GetInterval(2 * side + k));
    system.Solve(box, roots);
  }
  std::vector<std::array<double, 2>> places;
  for (int k = 0; k < roots.GetNumberOfPoints(); ++k) places.push_back({roots[k][0], roots[k][Params - 1]});
  return places;
}

// Where the line down from a place meets the surface, and where lines from there reach the other support.
template <int Params>
void VekDraftBothSidesComputer<Params>::AddSections(int fixed, int sheet, const double* place, const VekMathVector& way,
                                                    const VekMathIntervalND& domain, Sections& found) const {
  const VekMathPoint from = VekMathPoint() + sides_[fixed].EvalPoint(place);
  VekMathBox box;
  supports_[2].surface->GetBoundingBox(supports_[2].GetSurLimits(), box);
  double bounds[6], square = 0;
  box.GetLimits(bounds);
  for (int k = 0; k < 3; ++k)
    square += std::pow(std::max(std::fabs(bounds[2 * k] - from[k]), std::fabs(bounds[2 * k + 1] - from[k])), 2);
  VekGeoFactory* const aside = factory_->GetImplicitFactory();
  const auto remove = [aside](VekLine* line) { aside->Remove(line); };
  const std::unique_ptr<VekLine, decltype(remove)> line(aside->CreateLine(from, from + way * std::sqrt(square)),
                                                        remove);  // as far as the surface can be
  if (!line) return;
  const std::unique_ptr<VekIntersectionCrvSur> meeting(
      VekCreateIntersection(factory_, configuration_, line.get(), supports_[2].surface, VekSkillRunNow));
  for (meeting->BeginningPoint(); meeting->NextPoint();) {
    Section section{sheet, {}, 0};
    double* const x = section.x;
    std::copy_n(place, Params, x + Params * fixed);
    x[kPlace] = meeting->GetSurfaceParam().GetParamU(), x[kPlace + 1] = meeting->GetSurfaceParam().GetParamV();
    for (const auto& partner : FindPartners(1 - fixed, sides_.EvalPoint(2, x), domain)) {
      std::copy_n(partner.begin(), Params, x + Params * (1 - fixed));
      CompleteUnknowns(x);
      found.push_back(section);
    }
  }
}

template <int Params>
typename VekDraftBothSidesComputer<Params>::Sections VekDraftBothSidesComputer<Params>::FindSections(
    int fixed, const double* place, double angle, const VekMathIntervalND& domain) const {
  Sections found;
  if constexpr (Params == 2) {
    const VekMathVector normal = sides_[fixed].EvalNormal(place), &d = directions_[fixed];
    const VekMathVector way = normal * (normal * d) - d;
    if (way.Norm() > tolerance_.AngleEpsilon()) AddSections(fixed, 0, place, way / way.Norm(), domain, found);
  } else {
    VekSimpleDraftSurfaceCreationData draft;
    draft.neutral = supports_[fixed].curve;
    directions_[fixed].GetCoord(draft.pulling);
    for (const int sheet : {1, -1}) {
      draft.angle = sheet * std::fabs(angle) * 180 / VekPI;
      const std::unique_ptr<const VekDraftRulings> rulings = VekDraftRulings::Create(draft);
      const double t = *place / sides_[fixed].GetParamScale();
      if (!(rulings->EvalRoom(t) > 0)) continue;
      const VekJet3<double, 2> way = rulings->Expand(t).direction;
      const size_t known = found.size();
      AddSections(fixed, sheet, place, {way.x[0].c[0], way.x[1].c[0], way.x[2].c[0]}, domain, found);
      for (size_t k = known; k < found.size(); ++k) found[k].x[kAngles + fixed] = angle;
    }
  }
  return found;
}

template <int Params>
void VekDraftBothSidesComputer<Params>::FindStartsAlong(int fixed, int held, double value,
                                                        const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  constexpr double kBeside = 1e-4;
  const bool isKnown = Params == 1 && fixed == 0 && IsFirstGiven();  // the angle, at which the sign will change
  const int steps = isKnown ? 1 : 24;
  double least[2];
  drafts_.GetMinimumAngles(least[0], least[1]);
  const int scanned = Params == 1 ? kAngles + fixed : 4 * fixed + 1 - held;
  const VekMathInterval range = domain.GetInterval(scanned);
  VekBlendStartSystem system(configuration_, *system_, held, value, tolerance_);
  Sections before;
  for (int k = 0; k <= steps; ++k) {
    const double ratio = double(k) / steps;
    double place[2] = {value, value}, angle = 0;
    if (Params == 2)
      place[scanned - 2 * fixed] = std::lerp(range.GetMin(), range.GetMax(), ratio);
    else if (isKnown)
      angle = least[0] + (k == 0 ? -kBeside : kBeside);
    else if (range.Middle() < 0)  // closer together where angles are near their least
      angle = std::lerp(range.GetMax(), range.GetMin(), ratio * ratio);
    else
      angle = std::lerp(range.GetMin(), range.GetMax(), ratio * ratio);
    Sections sections = FindSections(fixed, place, angle, domain);
    for (Section& section : sections) {
      double f[kUnknowns - 1];
      system_->Eval(section.x, f);
      section.rest = f[kUnknowns - 2];
    }
    for (const Section& now : sections) {
      const auto measure = [&](const Section& last) {
        return last.sheet == now.sheet ? MeasureMove(now.x, last.x) : std::numeric_limits<double>::infinity();
      };
      const auto last = std::min_element(before.begin(), before.end(),
                                         [&](const Section& a, const Section& b) { return measure(a) < measure(b); });
      if (last == before.end() || last->sheet != now.sheet || last->rest * now.rest > 0) continue;
      double x[kUnknowns];
      const double part = last->rest / (last->rest - now.rest);
      for (int c = 0; c < kUnknowns; ++c) x[c] = std::lerp(last->x[c], now.x[c], std::isfinite(part) ? part : 0);
      if (system.Reconverge(domain, x) && IsGoodStart(x)) starts.AddPoint(x), KeepStart(kBySystems, x);
    }
    before = std::move(sections);
  }
}

// Through the middle and the ends of both supports. Where one draft follows the other, it may be there on any stretch
// of that one alone.
template <int Params>
void VekDraftBothSidesComputer<Params>::FindStarts(const VekMathIntervalND& domain, VekMathSetOfPointsND& starts) {
  const int parts = IsFirstGiven() ? 16 : 2, supports = IsFirstGiven() ? 1 : 2;
  for (int held = 0; held < Params * supports; ++held)
    for (int k = 0; k <= parts; ++k)
      FindStartsAlong(held / Params, held, std::lerp(domain.GetMin(held), domain.GetMax(held), double(k) / parts),
                      domain, starts);
}

template <int Params>
bool VekDraftBothSidesComputer<Params>::IsFirstGiven() const {
  return drafts_.GetMixingFunctionType() != VekDraftBothSidesTool::Ideal;
}

template class VekDraftBothSidesComputer<1>;
template class VekDraftBothSidesComputer<2>;
