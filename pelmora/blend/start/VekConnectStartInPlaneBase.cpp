/*
 * Finds the start section of a blend between two or three supports: the points where it touches
 * them, its radius and its centre. The factories at the end turn edges or surfaces into supports
 * and build the operator, whose limits must be set before RunOperator. With edges on the first two
 * supports, the section is grown out of them and moved to the place; otherwise, or if that fails,
 * sections through the place are searched and the nearest is kept. The outcome stays in
 * diagnostic_, params_, contacts_, normals_, radius_ and centre_, which the getters read.
 */
#include "pelmora/blend/VekConnectStartInPlaneBase.h"

#include <algorithm>

#include "VekBlendKind.h"
#include "VekBlendSection.h"
#include "VekCheckLimits.h"
#include "VekCircle.h"
#include "VekConnectComputer.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekFlatSection.h"
#include "VekGeoFactory.h"
#include "VekIPGMConnectTool.h"
#include "VekMathPlane.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekTriTangentComputer.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnectStartHomotopy.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"

using Start = VekConnectStartInPlaneBase;

// The list must hold at least one support, as its first element is read here unchecked. If that
// one has an edge, the point on the edge becomes the place and the argument is ignored. The
// initialiser of place_ reads supports_, so supports_ has to be declared before place_ in the
// class.
Start::VekConnectStartInPlaneBase(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                  std::vector<Support> supports, const VekMathPoint& place, const VekConnectTool* tool,
                                  VekIPGMConnectTool* owned)
    : VekGeoOperator(factory),
      configuration_(configuration),
      supports_(std::move(supports)),
      place_(supports_[0].edge ? supports_[0].edge->EvalPoint(supports_[0].place) : place),
      tool_(tool),
      owned_(owned) {
  // Pairs with the Release in the destructor. tool_ itself is only borrowed, so a caller that
  // passes no `owned` must keep the tool alive as long as this operator.
  if (owned_) owned_->AddRef();
}

Start::~VekConnectStartInPlaneBase() {
  if (owned_) owned_->Release();
}

void Start::SetLimits(const VekSurLimits* limits1, const VekSurLimits* limits2, const VekSurLimits* limits3) {
  const VekSurLimits* const limits[3] = {limits1, limits2, limits3};
  // A null pointer keeps the limits the support already has. With two supports the third argument
  // is not looked at.
  for (size_t i = 0; i < supports_.size(); ++i)
    if (limits[i]) supports_[i].limits = *limits[i];
}

int Start::RunOperator() {
  // A second run must not show the result of the first, so both are reset before the inputs are
  // checked.
  diagnostic_ = kNothing, radius_ = -1;
  if (!GetFactory() || !tool_ || std::any_of(supports_.begin(), supports_.end(), [](const Support& support) {
        return !VekIsGiven(support.surface);
      }))
    VekOzmnull();
  else if (supports_[0].edge && supports_[1].edge)
    FindBesideEdge();
  else
    FindThroughPlace();
  // The return value says nothing about success; callers have to look at the diagnostic.
  return 0;
}

// The blend that grows out of the edge, in the plane that holds the place.
void Start::FindBesideEdge() {
  const Support &a = supports_[0], &b = supports_[1];
  VekConnectStartHomotopy start(GetFactory(), configuration_.Get(), a.edge, a.place, a.side, a.limits, b.edge, b.place,
                                b.side, b.limits, tool_);
  // SetSpineLimits takes addresses, so the ends sit in a local array that lives through Run. Empty
  // limits are not handed on, and the search then runs without a bound on the spine.
  const VekCrvParam ends[2] = {spineLimits_.GetLow(), spineLimits_.GetHigh()};
  if (!spineLimits_.IsEmpty()) start.SetSpineLimits(&ends[0], &ends[1]);
  start.Run();
  if (start.GetDiagnostic() == kFound) {
    double unknowns[8];
    start.GetStartPoint(unknowns);
    // Declared before the computer, which borrows the records and must be destroyed first.
    std::vector<VekConnectSupport> records;
    const std::unique_ptr<VekConnectComputer> computer = CreateComputer(records);
    // The place goes in as a vector from the origin, and `unknowns` is changed in place. Without a
    // computer for these supports, the section is taken just as the homotopy left it.
    if (!computer || computer->MoveIntoPlane(place_ - VekMathPoint(), unknowns)) {
      SetSection(unknowns);
      diagnostic_ = kFound;
      return;
    }
  }
  // Beside a crevice, and between supports that bend, a section of this size need not grow out of the edge.
  FindThroughPlace();
  // An estimate is the last resort: the search through the place came back empty, yet the homotopy
  // reported something other than nothing. It gets its own diagnostic, so that callers can tell it
  // from a real section.
  if (diagnostic_ == kNothing && start.GetDiagnostic() != kNothing && Estimate()) diagnostic_ = kOnlyNear;
}

// Older configurations don't estimate.
bool Start::Estimate() {
  if (GetOzmLevel(configuration_.Get(), "VekConnectStartInPlane::ComputeDefaultResult") <
      VekOzmVersionLevel_Fillet_R17SP5)
    return false;
  // Holds a pair of surface parameters for each support, in the layout SetContacts reads: elements
  // 0 and 1 for the first edge, 2 and 3 for the second.
  double edge[4];
  for (size_t i = 0; i < 2; ++i) {
    const VekSurParam place = supports_[i].edge->GetSurParam(supports_[i].place);
    place.GetParams(edge[2 * i], edge[2 * i + 1]);
  }
  // Has to come before the flat section, which takes the normals at the edge as input. params_ is
  // not passed on, so after an estimate it still holds the parameters of the edge points. If the
  // flat section fails, these members stay overwritten and only diagnostic_ shows that they don't
  // count.
  SetContacts(edge);
  if (!VekFindFlatSection(GetFactory(), configuration_.Get(), *tool_, place_, normals_, spineLimits_, contacts_))
    return false;
  SetCentre();
  return true;
}

// It borrows `records`. Null for tools that don't blend such supports.
std::unique_ptr<VekConnectComputer> Start::CreateComputer(std::vector<VekConnectSupport>& records) const {
  // The computer keeps using these records after the return, so the caller must neither resize nor
  // destroy the vector while the computer lives.
  records.resize(supports_.size());
  for (size_t i = 0; i < records.size(); ++i) {
    records[i].SetSurface(supports_[i].surface, supports_[i].side);
    records[i].surLimits = supports_[i].limits, records[i].hasLimits = 1;
  }
  const VekBlendSupports combination = FindBlendSupports(records.data(), static_cast<int>(records.size()));
  const VekBlendKind* const kind = VekBlendKind::FindOrNull(combination, *tool_);
  if (!kind) return nullptr;
  VekBlendInput input = {GetFactory(), configuration_.Get(), records.data(), tool_};
  input.spineLimits = spineLimits_;
  return kind->createComputer(input);
}

void Start::FindThroughPlace() {
  for (const Support& support : supports_) VekCheckLimits(support.limits, "SetLimits", "VekConnectStartInPlane");
  std::vector<VekConnectSupport> records;
  const std::unique_ptr<VekConnectComputer> computer = CreateComputer(records);
  // Here a missing computer means no result, whereas FindBesideEdge can go on without one.
  if (!computer) return;
  computer->Run();
  VekMathSetOfPointsND sections(computer->GetLayout().unknowns);
  computer->FindSectionsThrough(place_ - VekMathPoint(), sections);
  // Points into `sections`, which must therefore stay unchanged until the last SetSection below.
  const double* nearest = nullptr;
  double least = 0;
  for (int k = 0; k < sections.GetNumberOfPoints(); ++k) {
    SetSection(sections[k]);
    // SetSection serves as a trial here, since both measures read the members it fills. Beside an
    // edge the farthest contact counts: contacts at 3 and 5 from the place score 5 and lose to a
    // section with both at 4. Without an edge it is the distance of the centre. On a tie the
    // earlier section stays.
    const double distance = supports_[0].edge ? MeasureDistance() : centre_.DistanceTo(place_);
    if (!nearest || distance < least) nearest = sections[k], least = distance;
  }
  radius_ = -1;
  if (!nearest) return;
  // After the loop the members describe the section tried last, so the winner has to be set again.
  SetSection(nearest);
  diagnostic_ = kFound;
}

void Start::SetSection(const double* unknowns) {
  SetContacts(unknowns);
  SetCentre();
  // Two supports are done, as their normals gave the radius. With three the radius is an unknown
  // of its own and replaces that value, and the centre lies this far along the second contact's
  // normal.
  if (supports_.size() < 3) return;
  radius_ = unknowns[VekTriTangentComputer::kRadius];
  centre_ = contacts_[1] + normals_[1] * radius_;
}

// Reads two parameters for each support, so the third one takes elements 4 and 5. A negative side
// flips the normal, which makes normals_ point to the side where SetCentre looks for the centre.
void Start::SetContacts(const double* unknowns) {
  for (size_t i = 0; i < supports_.size(); ++i) {
    const Support& support = supports_[i];
    params_[i] = support.surface->CreateParam(unknowns[2 * i], unknowns[2 * i + 1]);
    contacts_[i] = support.surface->EvalPoint(params_[i]);
    support.surface->EvalNormal(params_[i], normals_[i]);
    if (support.side < 0) normals_[i] = -normals_[i];
  }
}

// It stands on the normals of both contacts.
void Start::SetCentre() {
  // The centre is to be contact + normal * radius for both contacts, so contacts_[0] -
  // contacts_[1] = turn * radius, solved here by projecting on turn. Contacts (0,2,0) and (2,0,0)
  // with normals (1,0,0) and (0,1,0) give turn (-1,1,0), radius 4 / 2 = 2 and centre (2,2,0).
  // Equal normals make turn zero; the radius is then 0 and the centre falls on the second contact.
  const VekMathVector turn = normals_[1] - normals_[0];
  radius_ = turn.SquareNorm() > 0 ? (contacts_[0] - contacts_[1]) * turn / turn.SquareNorm() : 0;
  centre_ = contacts_[1] + normals_[1] * radius_;
}

// --- Results

double Start::MeasureDistance() const {
  double most = 0;
  for (size_t i = 0; i < supports_.size(); ++i) most = std::max(most, contacts_[i].DistanceTo(place_));
  return most;
}

// An estimate counts as a result here and in the overloads below. Where one of them returns false,
// its arguments are left as they were.
bool Start::GetPoints(VekSurParam& on1, VekSurParam& on2) const {
  if (diagnostic_ == kNothing) return false;
  on1 = params_[0], on2 = params_[1];
  return true;
}

bool Start::GetPoints(VekSurParam& on1, VekSurParam& on2, VekSurParam& on3) const {
  // The size is tested first, so that with two supports not even on1 and on2 are written.
  if (supports_.size() < 3 || !GetPoints(on1, on2)) return false;
  on3 = params_[2];
  return true;
}

bool Start::GetPoints(VekSurParam& on1, VekSurface*& surface1, VekSurParam& on2, VekSurface*& surface2) const {
  if (!GetPoints(on1, on2)) return false;
  surface1 = supports_[0].surface, surface2 = supports_[1].surface;
  return true;
}

bool Start::GetPoints(VekMathPoint& contact1, VekMathPoint& contact2) const {
  if (diagnostic_ == kNothing) return false;
  contact1 = contacts_[0], contact2 = contacts_[1];
  return true;
}

bool Start::GetPoints(VekMathPoint& contact1, VekMathPoint& contact2, VekMathPoint& contact3) const {
  if (supports_.size() < 3 || !GetPoints(contact1, contact2)) return false;
  contact3 = contacts_[2];
  return true;
}

bool Start::GetPoints(VekMathPoint& place, VekMathPoint& contact1, VekMathPoint& contact2, VekMathPoint& centre,
                      double& distance) const {
  if (!GetPoints(contact1, contact2)) return false;
  centre = centre_;
  GetFixedPoint(place, distance);
  return true;
}

void Start::GetFixedPoint(VekMathPoint& place, double& distance) const {
  // The place is known even without a section; only the distance falls back to 0.
  place = place_, distance = diagnostic_ == kNothing ? 0 : MeasureDistance();
}

int Start::GetCurveCenter(VekMathPoint& centre) const {
  // The plane is built only to learn whether there is a result, and is freed on return.
  const std::unique_ptr<VekMathPlane> plane(GetMathPlane());
  if (!plane) return 0;
  // Written before the tool type is tested, so for the chamfer types below the caller gets 0 and
  // yet a changed centre.
  centre = centre_;
  return tool_->GetType() != VekChamferD1D2ToolType && tool_->GetType() != VekChamferD1A1ToolType &&
         tool_->GetType() != VekChamferDA1ToolType && tool_->GetType() != VekChamferApproxD1D2ToolType;
}

// From the centre to the first contact, and towards the second one. Where these are opposite, away from the place.
VekMathPlane* Start::GetMathPlane() const {
  if (diagnostic_ == kNothing) return nullptr;
  const VekMathVector first = contacts_[0] - centre_, second = contacts_[1] - centre_;
  // The cross product of two arms of length radius_ is radius_² times the sine of their angle.
  // Scaling the tolerance by radius_² thus makes this a test of the angle, whatever the size of
  // the blend.
  const bool isOpen = (first ^ second).Norm() > GetModelTolerance().RelativeEpsilon() * radius_ * radius_;
  // The caller owns the plane; GetCurve and GetCurveCenter hold it in a unique_ptr.
  return new VekMathPlane(centre_, first, isOpen ? second : place_ - centre_);
}

VekCurve* Start::GetCurve() const {
  if (diagnostic_ == kNothing) return nullptr;
  if (supports_.size() == 3) {
    const std::unique_ptr<VekMathPlane> plane(GetMathPlane());
    const VekMathVector arms[3] = {contacts_[0] - centre_, contacts_[1] - centre_, contacts_[2] - centre_};
    // The plane's first direction runs to the first contact, so the arc starts at angle 0. The sum
    // of both angles leads it past the middle contact: two steps of 100 degrees make 200, while
    // the angle between the outer arms would be 160 and miss it.
    return GetFactory()->CreateCircle(radius_, *plane, 0, arms[0].GetAngleTo(arms[1]) + arms[1].GetAngleTo(arms[2]));
  }
  return VekCreateBlendSection(GetFactory(), *tool_, contacts_, normals_);
}

// --- Factories

static Start::Support MakeSupport(VekPCurve* edge, const VekCrvParam& place, int side, const VekSurLimits& limits) {
  // Without an edge the surface is null too, which RunOperator catches before it searches.
  edge = VekGivenOrNull(edge);
  return {edge ? edge->GetSurface() : nullptr, side, limits, edge, place};
}

static Start::Support MakeSupport(VekSurface* surface, int side) {
  // The support has no edge, so RunOperator goes straight to FindThroughPlace and the nearest
  // centre wins.
  return {surface, side, VekIsGiven(surface) ? surface->GetLimits() : VekSurLimits()};
}

static Start* Create(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const Start::Support& first,
                     const Start::Support& second, const VekConnectTool* tool, VekIPGMConnectTool* owned = nullptr,
                     const VekMathPoint& place = VekMathPoint()) {
  return new Start(factory, configuration, {first, second}, place, tool, owned);
}

// A spine that is given beside the tool limits the part that counts.
static Start* Along(const VekCurve* spine, Start* start) {
  // Only the limits are taken over; the operator keeps no pointer to the spine.
  if (VekIsGiven(spine)) start->SetSpineLimits(spine->GetLimits());
  return start;
}

// The unnamed int after each side is ignored. No place is passed, since the constructor takes it
// from the first edge.
Start* CreateConnectStartInPlane(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                                 const VekCrvParam& place1, int side1, int, const VekSurLimits& limits1,
                                 VekPCurve* edge2, const VekCrvParam& place2, int side2, int,
                                 const VekSurLimits& limits2, const VekConnectTool* tool) {
  return Create(factory, configuration, MakeSupport(edge1, place1, side1, limits1),
                MakeSupport(edge2, place2, side2, limits2), tool);
}

Start* CreateConnectStartInPlane(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekPCurve* edge1,
                                 const VekCrvParam& place1, int side1, int, const VekSurLimits& limits1,
                                 VekPCurve* edge2, const VekCrvParam& place2, int side2, int,
                                 const VekSurLimits& limits2, VekIPGMConnectTool* tool) {
  // The tool goes in twice: as the object behind the interface, which does the work, and as the
  // interface, on which the operator holds a reference until it is destroyed.
  return Create(factory, configuration, MakeSupport(edge1, place1, side1, limits1),
                MakeSupport(edge2, place2, side2, limits2),
                static_cast<VekConnectTool*>(VekOzmItfProtectedServices::GetHandledObject(tool)), tool);
}

Start* CreateConstantConnectStartInPlane(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekPCurve* edge1, const VekCrvParam& place1, int side1, int,
                                         const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2,
                                         int side2, int, const VekSurLimits& limits2,
                                         const VekConstantFilletTool* tool) {
  return Create(factory, configuration, MakeSupport(edge1, place1, side1, limits1),
                MakeSupport(edge2, place2, side2, limits2), tool);
}

Start* CreateChordalConnectStartInPlane(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        VekPCurve* edge1, const VekCrvParam& place1, int side1, int,
                                        const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2,
                                        int side2, int, const VekSurLimits& limits2, const VekChordalFilletTool* tool) {
  return Create(factory, configuration, MakeSupport(edge1, place1, side1, limits1),
                MakeSupport(edge2, place2, side2, limits2), tool);
}

Start* CreateVariableConnectStartInPlane(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                         VekPCurve* edge1, const VekCrvParam& place1, int side1, int,
                                         const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2,
                                         int side2, int, const VekSurLimits& limits2, const VekVariableFilletTool* tool,
                                         VekCurve* spine) {
  return Along(spine, Create(factory, configuration, MakeSupport(edge1, place1, side1, limits1),
                             MakeSupport(edge2, place2, side2, limits2), tool));
}

Start* CreateConstantConnectStartInPlane3D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                           const VekMathPoint& place, const VekConstantFilletTool* tool) {
  return Create(factory, configuration, MakeSupport(surface1, side1), MakeSupport(surface2, side2), tool, nullptr,
                place);
}

Start* CreateChordalConnectStartInPlane3D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                          VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                          const VekMathPoint& place, const VekChordalFilletTool* tool) {
  return Create(factory, configuration, MakeSupport(surface1, side1), MakeSupport(surface2, side2), tool, nullptr,
                place);
}

Start* CreateVariableConnectStartInPlane3D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                           const VekMathPoint& place, const VekVariableFilletTool* tool,
                                           VekCurve* spine) {
  return Along(spine, Create(factory, configuration, MakeSupport(surface1, side1), MakeSupport(surface2, side2), tool,
                             nullptr, place));
}

Start* CreateTritangentConnectStartInPlane3D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekSurface* surface1, int side1, VekSurface* surface2, int side2,
                                             VekSurface* surface3, int side3, const VekMathPoint& place,
                                             const VekTritangentFilletTool* tool) {
  return new Start(factory, configuration,
                   {MakeSupport(surface1, side1), MakeSupport(surface2, side2), MakeSupport(surface3, side3)}, place,
                   tool);
}

Start* CreateTritangentConnectStartInPlane3D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                             VekSurface* surface1, int side1, const VekSurLimits& limits1,
                                             VekSurface* surface2, int side2, const VekSurLimits& limits2,
                                             VekSurface* surface3, int side3, const VekSurLimits& limits3,
                                             const VekMathPoint& place, const VekTritangentFilletTool* tool) {
  Start* const start = CreateTritangentConnectStartInPlane3D(factory, configuration, surface1, side1, surface2, side2,
                                                             surface3, side3, place, tool);
  // Replaces the limits that MakeSupport read from the surfaces. SetLimits copies them, so the
  // arguments need not outlive this call.
  start->SetLimits(&limits1, &limits2, &limits3);
  return start;
}
