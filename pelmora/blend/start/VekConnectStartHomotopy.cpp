/*
 * Finds where a blend between two surfaces starts, beginning from a place on an edge of each. Run
 * seeds the surface parameters from the edges, then solves for the contacts, either beside the
 * edges or on a hold curve, depending on the tool. If that fails it falls back to an estimate from
 * a flat section and reports kOnlyNear. The steps share start_, known_ and the contacts of the
 * supports, which the getters read, so these are meaningful after Run. Spine limits and hold curve
 * must be set before it.
 */
#include "pelmora/blend/VekConnectStartHomotopy.h"

#include <algorithm>

#include "VekBlendKind.h"
#include "VekBlendSection.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekFactoryTools.h"
#include "VekFlatSection.h"
#include "VekGeoFactory.h"
#include "VekIPGMConnectTool.h"
#include "VekMathFunctionX.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekIsGiven.h"

using Start = VekConnectStartHomotopy;

namespace {

// For these two tool types Run solves on the hold curve instead of beside the edges.
bool IsHeldChamfer(const VekConnectTool& tool) {
  return tool.GetType() == VekHoldCurveChamferA1ToolType || tool.GetType() == VekHoldCurveChamferD2ToolType;
}

const VekConnectTool* FindTool(VekIPGMConnectTool* tool) {
  return static_cast<const VekConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool));
}

// Without a usable edge the limits are default ones; Run refuses such an edge later.
VekSurLimits FindLimits(const VekPCurve* edge) {
  return VekIsGiven(edge) ? edge->GetSurface()->GetLimits() : VekSurLimits();
}

}  // namespace

Start::VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               std::array<Support, 2> supports, const VekConnectTool* tool, const double* directions,
                               int vectorMode)
    : factory_(factory),
      configuration_(configuration),
      supports_(std::move(supports)),
      tool_(tool),
      vectorMode_(vectorMode) {
  // Four values, two per support. They stay an empty optional when the caller gives none, which
  // the solvers test for.
  if (directions) std::copy_n(directions, 4, directions_.emplace().begin());
  // The surfaces are taken from the edges, so whatever the caller put there is replaced, and a
  // missing edge leaves null.
  for (Support& support : supports_) support.surface = VekIsGiven(support.edge) ? support.edge->GetSurface() : nullptr;
}

Start::VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                               const VekCrvParam& place1, int side1, const VekSurLimits& limits1, VekPCurve* edge2,
                               const VekCrvParam& place2, int side2, const VekSurLimits& limits2,
                               const VekConnectTool* tool, const double* directions, int vectorMode)
    : VekConnectStartHomotopy(
          factory, configuration,
          {Support{edge1, place1, side1, limits1, {}, {}, {}}, Support{edge2, place2, side2, limits2, {}, {}, {}}},
          tool, directions, vectorMode) {}

// Without explicit limits the contacts may lie within the limits of each edge's surface.
Start::VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                               const VekCrvParam& place1, int side1, VekPCurve* edge2, const VekCrvParam& place2,
                               int side2, const VekConnectTool* tool, const double* directions, int vectorMode)
    : VekConnectStartHomotopy(factory, configuration, edge1, place1, side1, FindLimits(edge1), edge2, place2, side2,
                              FindLimits(edge2), tool, directions, vectorMode) {}

Start::VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                               const VekCrvParam& place1, int side1, VekPCurve* edge2, const VekCrvParam& place2,
                               int side2, VekIPGMConnectTool* tool, const double* directions, int vectorMode)
    : VekConnectStartHomotopy(factory, configuration, edge1, place1, side1, edge2, place2, side2, FindTool(tool),
                              directions, vectorMode) {
  if (!tool) return;
  // The extra reference keeps the tool alive as long as this object; the deleter of interface_
  // gives it back.
  tool->AddRef();
  interface_ = {tool, [](VekIPGMConnectTool* kept) { kept->Release(); }};
}

void Start::SetSpineLimits(const VekCrvParam* low, const VekCrvParam* high) {
  SetSpineLimits(low, high, nullptr, nullptr);
}

// The pointers are stored, not the parameters, so the caller's objects must live until Run has
// finished.
void Start::SetSpineLimits(const VekCrvParam* circleLow, const VekCrvParam* circleHigh, const VekCrvParam* radiusLow,
                           const VekCrvParam* radiusHigh) {
  spineLimits_[0] = circleLow, spineLimits_[1] = circleHigh, spineLimits_[2] = radiusLow, spineLimits_[3] = radiusHigh;
}

// Makes the support that carries the hold curve the first one, as FindOnHoldCurve expects. Returns
// false if an input is missing or the curve lies on neither surface.
bool Start::SetHoldCurve(VekPCurve* curve, const VekCrvLimits& limits) {
  if (VekReportIf(!VekIsGiven(curve) || !VekIsGiven(supports_[0].edge) || !VekIsGiven(supports_[1].edge))) return false;
  hold_ = curve, holdLimits_ = limits;
  if (curve->GetSurface() == supports_[0].surface) return true;
  if (curve->GetSurface() != supports_[1].surface) return false;
  // From here on the order of the supports differs from the constructor's, and GetStartPoint gives
  // the parameters of the curve's face first. GetSurfaceParam looks up by surface and is not
  // affected.
  std::swap(supports_[0], supports_[1]);
  // The directions move with their supports: a, b, c, d becomes c, d, a, b.
  if (directions_) std::rotate(directions_->begin(), directions_->begin() + 2, directions_->end());
  return true;
}

void Start::Run() {
  // Four unknowns, two per surface, are the least that is known; KeepStart may raise the number.
  diagnostic_ = kNothing, known_ = 4;
  if (!factory_ || !tool_ || !VekIsGiven(supports_[0].edge) || !VekIsGiven(supports_[1].edge) ||
      (hold_ && !VekIsGiven(hold_)))
    return VekOzmnull();
  for (int i = 0; i < 2; ++i) {
    const VekSurParam place = supports_[i].edge->GetSurParam(supports_[i].place);
    place.GetParams(start_[2 * i], start_[2 * i + 1]);
  }
  // Both ways of searching, and the fallback, start from these contacts or normals, so they must
  // be set first.
  SetContacts();
  if (IsHeldChamfer(*tool_) ? FindOnHoldCurve() : FindBesideEdge())
    diagnostic_ = kFound;
  else
    FindNear();
  // A blend without width is none.
  if (supports_[0].contact.DistanceTo(supports_[1].contact) <= factory_->GetResolution()) diagnostic_ = kNothing;
}

// One limit alone is not enough; the default limits are then used.
VekCrvLimits Start::GetSpineLimits() const {
  return spineLimits_[0] && spineLimits_[1] ? VekCrvLimits(*spineLimits_[0], *spineLimits_[1]) : VekCrvLimits();
}

bool Start::FindBesideEdge() {
  const VekBlendKind* const kind = VekBlendKind::FindOrNull(VekBlendSupports::SurfaceSurface, *tool_);
  // A tool without a known kind for two surfaces is left to FindNear.
  if (!kind) return false;
  VekConnectSupport records[2];
  const VekPCurve* edges[2];
  VekCrvParam places[2];
  for (int i = 0; i < 2; ++i) {
    const Support& support = supports_[i];
    records[i].SetSurface(support.surface, support.side);
    records[i].surLimits = support.limits, records[i].hasLimits = 1;
    edges[i] = support.edge, places[i] = support.place;
  }
  VekBlendInput input = {factory_, configuration_.Get(), records, tool_};
  input.spineLimits = GetSpineLimits();
  const std::unique_ptr<VekConnectComputer> computer = kind->createComputer(input);
  double x[kVekUnknowns];
  if (!computer->FindStartBesideEdge(edges, places, directions_ ? directions_->data() : nullptr, x)) return false;
  // A sixth unknown is the place on the radius spine, checked here against its own limits. With
  // limits 2 and 8, a value of 9 is refused.
  if (spineLimits_[2] && spineLimits_[3] && computer->GetSides().GetNumberOfParams() > 5 &&
      (x[5] < spineLimits_[2]->GetParam() || x[5] > spineLimits_[3]->GetParam()))
    return false;
  // start_ is changed only on success, so after a failure FindNear still begins at the edges.
  KeepStart(*computer, x);
  return true;
}

// The curve and its face are what the blend leaves; the unknowns are the place on the curve and that on the other
// support.
bool Start::FindOnHoldCurve() {
  if (VekReportIf(!hold_)) return false;
  // Created unrun because the limits have to be set first. It looks for the place on the hold
  // curve nearest to the first contact, as a start for the solver.
  const std::unique_ptr<VekDistanceMinPtCrv> search(
      VekCreateDistanceMin(factory_, configuration_.Get(), supports_[0].contact, hold_, VekSkillUnrun));
  search->SetLimits(holdLimits_);
  search->Run();

  VekConnectSupport records[2];
  records[0].kind = VekConnectSupport::kCurve, records[0].curve = records[0].onFace = hold_;
  records[0].orientation = supports_[0].side, records[0].crvLimits = holdLimits_, records[0].hasLimits = 1;
  records[1].SetSurface(supports_[1].surface, supports_[1].side);
  records[1].surLimits = supports_[1].limits, records[1].hasLimits = 1;
  const std::unique_ptr<VekConnectComputer> computer =
      CreateConnectComputer(VekBlendSupports::CurveSurface, {factory_, configuration_.Get(), records, tool_});
  // Three unknowns: the parameter on the curve, then u and v on the second support.
  double x[kVekUnknowns] = {search->GetParam().GetParam(), start_[2], start_[3]};
  // The directions shift the start: a curve parameter of 3 with a first direction of 0.5 begins at
  // 3.5. The fourth value is not used here.
  for (int k = 0; k < 3 && directions_; ++k) x[k] += (*directions_)[k];
  if (!computer->FindStartNear(x)) return false;
  // Turns the curve parameter back into u and v on its face, so that start_ has the same form as
  // for two surfaces. A solution 3.5, 0.2, 0.7 puts 0.2 and 0.7 into entries 2 and 3, and the
  // curve at 3.5 gives entries 0 and 1.
  const VekSurParam held = hold_->GetSurParam(hold_->CreateParam(x[0]));
  held.GetParams(start_[0], start_[1]);
  start_[2] = x[1], start_[3] = x[2];
  SetContacts();
  return true;
}

void Start::KeepStart(const VekConnectComputer& computer, const double* x) {
  // At most six values are taken from the solver, which leaves the places after them for the
  // centre.
  known_ = std::min(computer.GetSides().GetNumberOfParams(), 6);
  std::copy_n(x, known_, start_);
  SetContacts();
  // With four unknowns there is no spine parameter, and start_[4] must not be read.
  if (known_ == 4) return;
  const VekCurve* const spine = computer.GetSides()[2].GetCurve();
  if (spine) onSpine_ = spine->CreateParam(start_[4]);
  if (tool_->GetType() != VekVariableFilletToolType) return;
  const auto& fillet = static_cast<const VekVariableFilletTool&>(*tool_);
  if (fillet.GetContinuityMode() != VekVariableFilletTool::G1) return;
  // The centre follows from the law, because the contacts do not determine it where the supports are nearly parallel.
  const VekMathPoint centre = supports_[0].contact + supports_[0].normal * fillet.GetRadiusFunction()->Eval(start_[4]);
  // Appends three coordinates: six known values become nine, five become eight.
  for (int k = 0; k < 3; ++k) start_[known_++] = centre[k];
}

// Brings contacts and normals in line with start_, so it has to follow a change of start_ that the
// solver made. A negative side flips the normal.
void Start::SetContacts() {
  for (int i = 0; i < 2; ++i) {
    Support& support = supports_[i];
    const VekSurParam at = support.surface->CreateParam(start_[2 * i], start_[2 * i + 1]);
    support.contact = support.surface->EvalPoint(at);
    support.surface->EvalNormal(at, support.normal);
    if (support.side < 0) support.normal = -support.normal;
  }
}

// The fallback when no exact start was found. If there is no flat section either, the diagnostic
// stays kNothing.
void Start::FindNear() {
  VekMathPoint flat[2];
  const VekMathVector normals[2] = {supports_[0].normal, supports_[1].normal};
  if (!VekFindFlatSection(factory_, configuration_.Get(), *tool_, supports_[0].contact, normals, GetSpineLimits(),
                          flat))
    return;
  for (int i = 0; i < 2; ++i) {
    const std::unique_ptr<VekDistanceMinPtSur> search(
        VekCreateDistanceMin(factory_, configuration_.Get(), flat[i], supports_[i].surface, 1, VekSkillUnrun));
    search->SetLimits(supports_[i].limits);
    search->Run();
    search->BeginningPoint();
    // If the search finds no point, the parameters taken from the edge remain.
    if (search->NextPoint()) search->GetSurParam().GetParams(start_[2 * i], start_[2 * i + 1]);
    // The contact is the flat point itself, not its foot on the surface, so it may lie off the
    // support. The width test in Run and the curve from GetCurve use it as it is, with the normals
    // from the edge places.
    supports_[i].contact = flat[i];
  }
  diagnostic_ = kOnlyNear;
}

void Start::GetStartPoint(double* unknowns) const {
  if (!unknowns) return VekOzmnull();
  // Between four and nine values are written, depending on the tool, and the caller's array must
  // have room for them.
  std::copy_n(start_, known_, unknowns);
}

// The argument plays no part; the place is the one KeepStart took from the solved spine unknown.
VekCrvParam Start::GetCrvParam(const VekCurve*) const { return onSpine_; }

VekSurParam VekConnectStartHomotopy::GetSurfaceParam(const VekSurface* support) const {
  // A surface other than the first counts as the second, without a check.
  const int i = support == supports_[0].surface ? 0 : 1;
  return supports_[i].surface->CreateParam(start_[2 * i], start_[2 * i + 1]);
}

VekPointOnSurface* VekConnectStartHomotopy::GetPointOnSurface(const VekSurface* support) const {
  // An estimate, kOnlyNear, gives no point; GetSurfaceParam does hand out its parameters.
  if (diagnostic_ != kFound) return nullptr;
  return factory_->CreatePointOnSurface(GetSurfaceParam(support),
                                        supports_[support == supports_[0].surface ? 0 : 1].surface);
}

void VekConnectStartHomotopy::GetParamCircleSurface(VekMathPoint& edge, VekMathPoint& contact1, VekMathPoint& contact2,
                                                    double& distance) const {
  if (!supports_[0].edge) return VekOzmnull();
  edge = supports_[0].edge->EvalPoint(supports_[0].place);
  contact1 = supports_[0].contact, contact2 = supports_[1].contact;
  // The larger of the two distances from the place on the first edge, so that a sphere of that
  // radius reaches both contacts: 3 and 4 give 4.
  distance = std::max(edge.DistanceTo(contact1), edge.DistanceTo(contact2));
}

// Builds the section from the present contacts and normals, so after an estimate it runs between
// the flat points.
VekCurve* VekConnectStartHomotopy::GetCurve() const {
  if (VekReportIf(!factory_ || !tool_ || !supports_[0].edge)) return nullptr;
  const VekMathPoint contacts[2] = {supports_[0].contact, supports_[1].contact};
  const VekMathVector normals[2] = {supports_[0].normal, supports_[1].normal};
  return VekCreateBlendSection(factory_, *tool_, contacts, normals);
}

VekConnectStartHomotopy* CreateConnectStart(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                            const VekPCurve* edge1, const VekCrvParam& place1, int side1,
                                            const VekSurLimits& limits1, const VekPCurve* edge2,
                                            const VekCrvParam& place2, int side2, const VekSurLimits& limits2,
                                            const VekConnectTool* tool, VekSkillValue skill, const double* directions) {
  // Held by a smart pointer until the end, so the object is freed if Run throws. Afterwards it
  // belongs to the caller.
  auto start = std::make_unique<VekConnectStartHomotopy>(
      factory, configuration, const_cast<VekPCurve*>(VekGivenOrNull(edge1)), place1, side1, limits1,
      const_cast<VekPCurve*>(VekGivenOrNull(edge2)), place2, side2, limits2, tool, directions);
  if (skill == VekSkillRunNow) start->Run();
  return start.release();
}
