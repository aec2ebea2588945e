#include "pelmora/blend/VekConnectStartHomotopy.h"

#include <algorithm>
#include <cmath>

#include "VekBlendKind.h"
#include "VekBlendSection.h"
#include "VekConnectComputer.h"
#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/DistanceFactories.h"

VekConnectStartHomotopy::VekConnectStartHomotopy(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 VekPCurve* edge1, const VekCrvParam& place1, int side1,
                                                 const VekSurLimits& limits1, VekPCurve* edge2,
                                                 const VekCrvParam& place2, int side2, const VekSurLimits& limits2,
                                                 const VekConnectTool* tool, const double* directions, int vectorMode)
    : factory_(factory),
      configuration_(configuration),
      supports_{{edge1, place1, side1, limits1, edge1 ? edge1->GetSurface() : nullptr, {}, {}},
                {edge2, place2, side2, limits2, edge2 ? edge2->GetSurface() : nullptr, {}, {}}},
      tool_(tool),
      vectorMode_(vectorMode) {
  if (directions) std::copy_n(directions, 4, directions_.emplace().begin());
}

void VekConnectStartHomotopy::Run() {
  diagnostic_ = kNothing;
  if (!factory_ || !tool_ || !supports_[0].surface || !supports_[1].surface) return VekOzmnull();
  VekConnectSupport records[2];
  const VekPCurve* edges[2];
  VekCrvParam places[2];
  for (int i = 0; i < 2; ++i) {
    const Support& support = supports_[i];
    records[i].SetSurface(support.surface, support.side);
    records[i].surLimits = support.limits, records[i].hasLimits = 1;
    edges[i] = support.edge, places[i] = support.place;
    VekSurParam place;
    support.edge->GetSurParam(support.place, place);
    place.GetParams(start_[2 * i], start_[2 * i + 1]);
  }
  SetContacts();
  const VekBlendKind& kind = VekBlendKind::Find(VekBlendSupports::SurfaceSurface, *tool_);
  const std::unique_ptr<VekConnectComputer> computer =
      kind.createComputer({factory_, configuration_.Get(), records, tool_});
  double x[VekMathImplicitSystem::kMaxUnknowns];
  if (computer->FindStartBesideEdge(edges, places, directions_ ? directions_->data() : nullptr, x)) {
    std::copy_n(x, 4, start_);
    SetContacts();
    diagnostic_ = kFound;
  } else {
    FindNear(computer->GetReach());
  }
  // A blend without width is none.
  if (supports_[0].contact.DistanceTo(supports_[1].contact) <= factory_->GetResolution()) diagnostic_ = kNothing;
}

void VekConnectStartHomotopy::SetContacts() {
  for (int i = 0; i < 2; ++i) {
    Support& support = supports_[i];
    const VekSurParam at = support.surface->CreateParam(start_[2 * i], start_[2 * i + 1]);
    support.contact = support.surface->EvalPoint(at);
    support.surface->EvalNormal(at, support.normal);
    if (support.side < 0) support.normal = -support.normal;
  }
}

// Where a ball would lie if the supports were planes, brought back onto them.
void VekConnectStartHomotopy::FindNear(double radius) {
  const VekMathVector sum = supports_[0].normal + supports_[1].normal;
  if (sum.SquareNorm() <= factory_->GetToleranceObject().SquareAngleEpsilon()) return;
  const VekMathPoint centre = supports_[0].contact + sum * (2 * radius / sum.SquareNorm());
  for (int i = 0; i < 2; ++i) {
    const std::unique_ptr<VekDistanceMinPtSur> search(VekCreateDistanceMin(
        factory_, configuration_.Get(), centre - supports_[i].normal * radius, supports_[i].surface, 0, VekSkillUnrun));
    search->SetLimits(supports_[i].limits);
    search->Run();
    search->BeginningPoint();
    if (search->NextPoint()) search->GetSurParam().GetParams(start_[2 * i], start_[2 * i + 1]);
  }
  SetContacts();
  diagnostic_ = kOnlyNear;
}

void VekConnectStartHomotopy::GetStartPoint(double* unknowns) const { std::copy_n(start_, 4, unknowns); }

VekSurParam VekConnectStartHomotopy::GetSurfaceParam(const VekSurface* support) const {
  const int i = support == supports_[0].surface ? 0 : 1;
  return supports_[i].surface->CreateParam(start_[2 * i], start_[2 * i + 1]);
}

VekPointOnSurface* VekConnectStartHomotopy::GetPointOnSurface(const VekSurface* support) const {
  if (diagnostic_ != kFound) return nullptr;
  return factory_->CreatePointOnSurface(GetSurfaceParam(support),
                                        supports_[support == supports_[0].surface ? 0 : 1].surface);
}

void VekConnectStartHomotopy::GetParamCircleSurface(VekMathPoint& edge, VekMathPoint& contact1, VekMathPoint& contact2,
                                                    double& distance) const {
  if (!supports_[0].edge) return VekOzmnull();
  edge = supports_[0].edge->EvalPoint(supports_[0].place);
  contact1 = supports_[0].contact, contact2 = supports_[1].contact;
  distance = std::max(edge.DistanceTo(contact1), edge.DistanceTo(contact2));
}

VekCurve* VekConnectStartHomotopy::GetCurve() const {
  if (!factory_ || !tool_ || !supports_[0].edge) {
    VekOzmnull();
    return nullptr;
  }
  const VekMathPoint contacts[2] = {supports_[0].contact, supports_[1].contact};
  const VekMathVector normals[2] = {supports_[0].normal, supports_[1].normal};
  return VekCreateBlendSection(factory_, *tool_, contacts, normals);
}

VekConnectStartHomotopy* CreateConnectStart(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                            VekPCurve* edge1, const VekCrvParam& place1, int side1,
                                            const VekSurLimits& limits1, VekPCurve* edge2, const VekCrvParam& place2,
                                            int side2, const VekSurLimits& limits2, const VekConnectTool* tool,
                                            VekSkillValue skill, const double* directions) {
  auto start =
      std::make_unique<VekConnectStartHomotopy>(factory, configuration, VekGivenOrNull(edge1), place1, side1, limits1,
                                                VekGivenOrNull(edge2), place2, side2, limits2, tool, directions);
  if (skill == VekSkillRunNow) start->Run();
  return start.release();
}
