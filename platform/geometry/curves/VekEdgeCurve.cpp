/*
 * Keeps several curves that lie together as one edge, tied by parameter mappings that start from
 * the first curve, the reference. A parameter on its way from one curve to another is carried to
 * the reference and from there to its goal; for a curve inside a nested edge curve, that one does
 * its part of the way. Geometry is evaluated on the reference alone, while the other members count
 * for limits, gaps, orientation and the choice of a basic curve. After a mapping was set or
 * edited, Refresh has to bring the limits and the gap mark up to date; MergeCurve does so itself.
 */
#include "VekEdgeCurve.h"

#include <algorithm>
#include <functional>

#include "VekCircle.h"
#include "VekComposedMapX.h"
#include "VekEdgeCurveGapUtil.h"
#include "VekEdgeCurveIterator.h"
#include "VekEdgeCurveReading.h"
#include "VekGeometricObjectsInputError.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathFunctionX.h"
#include "VekMathInterval.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmnull.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReferenceVisitor.h"
#include "VekReportIf.h"
#include "VekSetOfPointsMapX.h"
#include "VekTolerance.h"

// The only member is mapped onto itself. maxLimits_ stays empty, which makes GetMaxLimits ask that
// mapping, and the gap stays 0.
VekEdgeCurve::VekEdgeCurve(VekGeoFactory* holder, VekCurve* only) : VekCurve(holder) {
  if (!only) VekGeometricObjectsInputError::Raise("An edge curve needs a curve");
  AddMember(std::make_unique<VekMapX>(only));
  ShareParamReference(only);
  StoreLimits(only->GetLimits());
}

VekEdgeCurve::VekEdgeCurve(VekGeoFactory* holder, std::vector<std::unique_ptr<VekMapX>> maps, double gap)
    : VekCurve(holder), maxGap_(gap), gapTolerance_(gap) {
  if (maps.empty() || !maps[0] || !maps[0]->GetRefCurve())
    VekGeometricObjectsInputError::Raise("An edge curve needs the mappings of its curves");
  VekCurve* const reference = maps[0]->GetRefCurve();
  ShareParamReference(reference);
  // Unless the first mapping already leads from the reference onto itself, such a mapping goes in
  // front, so that members_ starts with the reference. Mappings from A to B and from A to C give
  // the members A, B, C.
  if (maps[0]->GetCurve() != reference) AddMember(std::make_unique<VekMapX>(reference));
  for (std::unique_ptr<VekMapX>& map : maps) {
    if (!map || map->GetRefCurve() != reference || !map->GetCurve())
      VekGeometricObjectsInputError::Raise("The mappings of an edge curve start from different curves");
    AddMember(std::move(map));
  }
  VekCrvLimits common = ComputeMaxLimits();
  if (common.IsEmpty()) {
    if (gap != VekRecordedGap)
      VekGeometricObjectsInputError::Raise("The curves of an edge curve have no part in common");
    common = reference->GetMaxLimits();  // they had one once, and were put elsewhere since
  }
  if (members_.size() > 1) maxLimits_ = common;
  StoreLimits(common);
  // A gap that is not above zero is measured. This has to wait until maxLimits_ is set, because
  // the measurement runs over GetMaxLimits.
  if (!(gap > 0) && members_.size() > 1) ComputeMaxGap();
}

VekEdgeCurve::~VekEdgeCurve() = default;

// An edge curve lives on when curves go that are not its own.
static void Detach(std::unique_ptr<VekMapX>& map) {
  if (!map->IsBetween(map->GetRefCurve(), map->GetCurve())) map = map->CreateTable();
}

void VekEdgeCurve::AddMember(std::unique_ptr<VekMapX> map) {
  // A further mapping to a curve that is already a member is dropped silently, and the earlier one
  // stays in force.
  if (Find(map->GetCurve())) return;  // each curve once
  Detach(map);
  Member member;
  member.curve = VekGeometryUse<VekCurve>(map->GetCurve());
  // Comes after the curve was read from the mapping, since the move leaves map null.
  member.map = std::move(map);
  members_.push_back(std::move(member));
}

// --- Members

void VekEdgeCurve::FailOnRemoved() { VekGeometricObjectsInputError::Raise("The edge curve was removed"); }

// The pointer leads into members_, so adding a member can make it dangle. Curves of nested edge
// curves are not found here.
VekEdgeCurve::Member* VekEdgeCurve::Find(const VekCurve* curve) {
  for (Member& member : members_)
    if (member.curve.Get() == curve) return &member;
  return nullptr;
}

VekCurve* VekEdgeCurve::GetNextCurve(const VekCurve* previous) const {
  if (!previous) return GetRefCurve();
  const Member* found = Find(previous);
  // Members lie side by side in the vector, so found[1] is the one that follows. Null stands for
  // the end as well as for a curve that is no member.
  return !found || found == &members_.back() ? nullptr : found[1].curve.Get();
}

int VekEdgeCurve::IsOwning(const VekCurve* curve) const { return Find(curve) != nullptr; }

// A rank below 2 gives the first match, and rank 3 asks the iterator twice more. The loop ends
// early with null when the matches run out.
VekPCurve* VekEdgeCurve::GetCurveOn(const VekSurface* surface, int rank) const {
  VekEdgeCurveIterator curves(this);
  curves.SetLeafScan(1);
  curves.SetMandatorySurface(surface);
  VekCurve* found = curves.Next();
  while (found && --rank > 0) found = curves.Next();
  return static_cast<VekPCurve*>(found);
}

VekPCurve* VekEdgeCurve::GetPCurve(const VekSurface* support) const {
  if (support) return GetCurveOn(support);
  VekEdgeCurveIterator curves(this);
  curves.SetLeafScan(1);
  curves.SetType(VekPCurve::kType);
  return static_cast<VekPCurve*>(curves.Next());
}

// A mapping with orientation 0 counts as +1, and so does a curve that is no member, which is also
// reported.
short VekEdgeCurve::GetOrientation(const VekCurve* curve) const {
  const Member* member = Find(curve);
  if (VekReportIf(!member)) return 1;
  return member->map->GetOrientation() < 0 ? -1 : 1;
}

// Gives the direct member, not the innermost owner. For a curve in B, where B is a member of A and
// A one of this edge curve, the result is A, which resolves the rest by its own search.
VekEdgeCurve* VekEdgeCurve::FindNestedOwner(const VekCurve* curve) const {
  for (const Member& member : members_)
    if (auto* nested = dynamic_cast<VekEdgeCurve*>(member.curve.Get()))
      if (nested->IsOwning(curve) || nested->FindNestedOwner(curve)) return nested;
  return nullptr;
}

// --- Parameters

int VekEdgeCurve::ToReference(const VekCrvParam& in, const VekCurve* from, VekCrvParam& out, int exact) const {
  if (from == this || from == GetRefCurve()) {
    out = in;
    return 0;
  }
  if (const Member* member = Find(from)) return member->map->GetEquivalentParam(from, in, out, exact);
  // A nested curve takes two steps: its owner carries the parameter to itself, that is to its own
  // reference curve, and the owner's mapping brings it to the reference here. As owner is a direct
  // member, the second step ends the recursion.
  const VekEdgeCurve* owner = FindNestedOwner(from);
  VekCrvParam onOwner;
  return owner && owner->GetEquivalentParam(in, from, owner, onOwner, exact) == 0
             ? ToReference(onOwner, owner, out, exact)
             : 1;
}

int VekEdgeCurve::FromReference(const VekCrvParam& in, const VekCurve* to, VekCrvParam& out, int exact) const {
  if (to == this || to == GetRefCurve()) {
    out = in;
    return 0;
  }
  if (const Member* member = Find(to)) return member->map->GetEquivalentParam(GetRefCurve(), in, out, exact);
  // The steps of ToReference in the opposite order: first to the owner, then inside it.
  const VekEdgeCurve* owner = FindNestedOwner(to);
  VekCrvParam onOwner;
  return owner && FromReference(in, owner, onOwner, exact) == 0
             ? owner->GetEquivalentParam(onOwner, owner, to, out, exact)
             : 1;
}

int VekEdgeCurve::GetEquivalentParam(const VekCrvParam& in, const VekCurve* from, const VekCurve* to, VekCrvParam& out,
                                     int exact) const {
  // Equal curves need no mapping, so this succeeds even for a curve that does not belong to the
  // edge curve.
  if (from == to && from) {
    out = in;
    return 0;
  }
  VekCrvParam onReference;
  if (VekReportIf(!from || !to || ToReference(in, from, onReference, exact) != 0 ||
                  FromReference(onReference, to, out, exact) != 0))
    return 1;
  return 0;
}

// --- Mappings

const VekMapX* VekEdgeCurve::GetMapX(const VekCurve* curve) const {
  const Member* member = Find(curve == this ? GetRefCurve() : curve);
  if (VekReportIf(!member)) return nullptr;
  return (member == &members_.front() && members_.size() > 1 ? members_[1] : *member).map.get();
}

// For the reference curve this is the mapping of the second member, if there is one, so that an
// edit changes that member.
VekMapX* VekEdgeCurve::GetModifiableMapX(const VekCurve* member) { return const_cast<VekMapX*>(GetMapX(member)); }

std::unique_ptr<VekMapX> VekEdgeCurve::CreateMapFromReference(const VekCurve* to) const {
  if (const Member* member = Find(to)) return std::unique_ptr<VekMapX>(member->map->Duplicate());
  const VekEdgeCurve* owner = FindNestedOwner(to);
  if (!owner) return nullptr;
  // The nested edge curve has the parameters of its own reference curve.
  const std::unique_ptr<VekMapX> toOwner(Find(owner)->map->Duplicate()), inside(owner->CreateMapFromReference(to));
  // In a composition the first mapping has to end on the curve where the second begins. The copied
  // one ends on the nested edge curve and the inner one begins on its reference curve; as their
  // parameters agree, exchanging the curve is enough.
  toOwner->SetCurves(GetRefCurve(), owner->GetRefCurve());
  // Nothing is left to compose for the nested reference curve. A duplicate is returned because the
  // const pointer cannot be moved from.
  if (to == owner->GetRefCurve()) return std::unique_ptr<VekMapX>(toOwner->Duplicate());
  return std::unique_ptr<VekMapX>(VekMapX::CreateComposition(toOwner.get(), inside.get()));
}

VekMapX* VekEdgeCurve::CreateMapX(const VekCurve* from, const VekCurve* to) const {
  if (from == this) from = GetRefCurve();
  if (to == this) to = GetRefCurve();
  if (VekReportIf(!from || !to)) return nullptr;
  std::unique_ptr<VekMapX> start = CreateMapFromReference(from), end = CreateMapFromReference(to);
  if (!start || !end) return nullptr;
  if (from == GetRefCurve() || from == to) return end.release();
  // Both mappings start from the reference. Turned round, the first leads from its curve to the
  // reference, where the second goes on.
  start->Invert();
  return to == GetRefCurve() ? start.release() : VekMapX::CreateComposition(start.get(), end.get());
}

void VekEdgeCurve::SetMapX(const VekCurve* curve, const VekMapX& map) {
  Member* member = Find(curve);
  // Counterpart of GetMapX: a mapping passed for the reference curve that leads to another curve
  // belongs to the second member.
  if (member == &members_.front() && map.GetRefCurve() != map.GetCurve() && members_.size() > 1) member = &members_[1];
  if (!member) return VekOzmnull();
  std::unique_ptr<VekMapX> copy(map.Duplicate());
  // A mapping that ends on the reference is accepted, too, and turned round in the copy.
  if (copy->GetRefCurve() != GetRefCurve() && copy->GetCurve() == GetRefCurve()) copy->Invert();
  if (copy->GetRefCurve() != GetRefCurve() || copy->GetCurve() != member->curve.Get())
    VekGeometricObjectsInputError::Raise("The mapping does not lead from the reference curve to the curve");
  Detach(copy);
  // Reached only when the checks have passed, so a refused mapping leaves the old one in place.
  // Limits and gap still belong to the old mapping until Refresh is called.
  member->map = std::move(copy);
}

// Narrows the reference's maximal limits by one member after the other. The result can be empty,
// which callers have to test.
VekCrvLimits VekEdgeCurve::ComputeMaxLimits() const {
  const VekCurve* const reference = GetRefCurve();
  VekCrvLimits common = reference->GetMaxLimits();
  for (const Member& member : members_) {
    VekCrvLimits onRef;
    member.map->GetLimits(reference, onRef);
    if (common.SetToIntersection(onRef) != 0) return common;
    // The reference's own maximal limits are the starting value, so they are not applied twice.
    // With orientation 0 the range of the mapping alone counts.
    if (member.curve.Get() == reference || member.map->GetOrientation() == 0) continue;
    // What the member itself has of it.
    VekCrvLimits onMember;
    member.map->GetLimits(member.curve, onMember);
    const VekCrvLimits maximal = member.curve->GetMaxLimits();
    if (maximal.IsContaining(onMember, GetToleranceObject().Epsg())) continue;
    VekCrvParam a, b;
    // The mapping reaches beyond its curve, so the ends of the curve are carried back. If 0 to 10
    // on the reference maps linearly to 0 to 20, and the curve ends at 12, then a is 0, b is 6 and
    // only 0 to 6 remains.
    member.map->GetEquivalentParam(member.curve, maximal.GetLow(), a);
    member.map->GetEquivalentParam(member.curve, maximal.GetHigh(), b);
    if (common.SetToIntersection(VekCrvLimits(a, b, 1)) != 0) return common;
  }
  return common;
}

void VekEdgeCurve::Refresh() {
  // Read before anything changes, because GetMaxLimits depends on maxLimits_ and FollowDefinition
  // needs the old values.
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  if (members_.size() > 1) {
    const VekCrvLimits now = ComputeMaxLimits();
    // When the members have no part in common any more, the previous limits stay.
    if (!now.IsEmpty()) maxLimits_ = now;
  }
  // The mark can only rise here; ComputeMaxGap may also lower it.
  for (const Member& member : members_) maxGap_ = std::max(maxGap_, member.map->GetMaxGap());
  DefinitionChanged();
  StoreLimits(FollowDefinition(current, before));
}

int VekEdgeCurve::MergeCurve(VekCurve* known, const VekCrvLimits& onKnown, VekCurve* added, const VekCrvLimits& onAdded,
                             const VekMathSetOfPointsND* pairs, double gap) {
  if (VekReportIf(!known || !added || onKnown.IsEmpty() || onAdded.IsEmpty())) return 1;
  RequireBasis(added);
  VekCrvParam start, end;
  // start and end belong to the low and high end on the known curve. If that runs against the
  // reference, start lies above end.
  if (VekReportIf(ToReference(onKnown.GetLow(), known, start, 1) != 0 ||
                  ToReference(onKnown.GetHigh(), known, end, 1) != 0))
    return 1;
  VekCrvParam first = onAdded.GetLow(), last = onAdded.GetHigh();
  std::unique_ptr<VekMathSetOfPointsND> onReference;
  // A single pair gives no direction and is treated as if there were none. Otherwise the first
  // column is carried to the reference and the second stays as it is.
  if (pairs && pairs->GetNumberOfPoints() > 1) {
    onReference = std::make_unique<VekMathSetOfPointsND>(2, pairs->GetNumberOfPoints());
    for (int i = 0; i < pairs->GetNumberOfPoints(); ++i) {
      VekCrvParam param;
      ToReference(known->CreateParam((*pairs)[i][0]), known, param, 1);
      const double row[2] = {param.GetParam(), (*pairs)[i][1]};
      onReference->AddPoint(row);
    }
    const int n = pairs->GetNumberOfPoints() - 1;
    // Compares the first and last pair. With (0, 5) and (10, 1) one parameter rises while the
    // other falls, so the added curve is taken from its high end to its low end.
    if (((*pairs)[n][1] < (*pairs)[0][1]) != ((*pairs)[n][0] < (*pairs)[0][0])) std::swap(first, last);
  } else {
    // End to end, in the sense that brings the end points together; when both do, along the tangents.
    const VekMathPoint a = known->EvalPoint(onKnown.GetLow()), b = known->EvalPoint(onKnown.GetHigh());
    const VekMathPoint c = added->EvalPoint(first), d = added->EvalPoint(last);
    // If the known curve runs from x = 0 to x = 10 and the added one from 10 to 0, straight is 20
    // and crossed is 0, so the ends are swapped. On a tie the given order stays.
    const double straight = a.DistanceTo(c) + b.DistanceTo(d), crossed = a.DistanceTo(d) + b.DistanceTo(c);
    const double same = GetToleranceObject().Resolution();
    const bool isClosed = straight <= 4 * same && crossed <= 4 * same;
    if (isClosed ? known->EvalFirstDeriv(onKnown.GetLow()) * added->EvalFirstDeriv(first) < 0 : crossed < straight)
      std::swap(first, last);
  }
  auto map =
      std::make_unique<VekSetOfPointsMapX>(GetRefCurve(), start, end, added, first, last, gap, onReference.get());
  double ownGap = -1;  // not measured yet
  VekMapX* const simple = map->Simplify(&ownGap);
  // Simplify may hand back the same object or another one. In the first case ownership moves on
  // from map; in the second the new object gets an owner and map deletes the original.
  AddMember(simple == map.get() ? std::move(map) : std::unique_ptr<VekMapX>(simple));
  const VekCrvLimits now = ComputeMaxLimits();
  // ComputeMaxLimits looks at members_, so the curve had to be added before this test. Limits and
  // gaps are written only afterwards and keep their values when the merge fails.
  if (now.IsEmpty()) {
    members_.pop_back();
    return 1;
  }
  // Has to precede the assignment to maxLimits_, from which GetMaxLimits reads.
  const VekCrvLimits before = GetMaxLimits(), current = GetLimits();
  maxLimits_ = now;
  gapTolerance_ = std::max(gapTolerance_, gap);
  VekCrvLimits mapped;
  members_.back().map->GetLimits(GetRefCurve(), mapped);
  // The gap from Simplify is used only if it was measured and the mapping covers exactly the new
  // maximal limits; otherwise it is measured over these.
  if (ownGap < 0 || !(mapped == maxLimits_)) ownGap = VekMeasureGap(*members_.back().map, maxLimits_);
  maxGap_ = std::max({maxGap_, gap, ownGap});
  DefinitionChanged();
  StoreLimits(FollowDefinition(current, before));
  return 0;
}

// --- Gaps and sharpness

double VekEdgeCurve::ComputeMaxGap() {
  // Measures over the maximal limits, not the current ones, so the result still holds when the
  // edge curve is extended within them.
  const VekCrvLimits limits = GetMaxLimits();
  return maxGap_ = VekEdgeCurveGapUtil::ComputeMaxGap(this, &limits);
}

int VekEdgeCurve::GetSharpness(const VekCurve* a, const VekCurve* b, short& sharpness, short& convexity) const {
  // Puts the pair into one fixed order, so that (a, b) and (b, a) find the same mark. std::less
  // orders unrelated pointers as well, which the plain operator does not guarantee.
  if (std::less<>()(b, a)) std::swap(a, b);
  for (const Sharpness& mark : sharpness_)
    if (mark.a == a && mark.b == b) {
      sharpness = mark.sharpness, convexity = mark.convexity;
      return 1;
    }
  return 0;
}

void VekEdgeCurve::SetSharpness(const VekCurve* a, const VekCurve* b, short sharpness, short convexity) {
  // Removing the old mark first keeps at most one for each pair.
  ResetSharpness(a, b);
  if (std::less<>()(b, a)) std::swap(a, b);
  sharpness_.push_back({a, b, sharpness, convexity});
}

void VekEdgeCurve::ResetSharpness(const VekCurve* a, const VekCurve* b) {
  if (std::less<>()(b, a)) std::swap(a, b);
  std::erase_if(sharpness_, [&](const Sharpness& mark) { return mark.a == a && mark.b == b; });
}

// --- Functions of the reference curve

void VekEdgeCurve::GetMaxLimits(VekCrvLimits& limits) const {
  // Besides giving the curve, this call raises the error for a removed edge curve before front()
  // is applied to an empty vector.
  const VekCurve* const reference = GetRefCurve();
  if (maxLimits_.IsEmpty())
    members_.front().map->GetLimits(reference, limits);
  else
    limits = maxLimits_;
}
int VekEdgeCurve::GetNumberOfArcs() const { return GetRefCurve()->GetNumberOfArcs(); }
void VekEdgeCurve::GetInternalArcLimits(int arc, VekCrvLimits& limits) const {
  GetRefCurve()->GetInternalArcLimits(arc, limits);
}
const VekKnotVector* VekEdgeCurve::GetKnotVector() const { return GetRefCurve()->GetKnotVector(); }
// A change counted by a member shows up here as well. The unsigned sum may wrap, so compare two
// readings for equality and not for order.
unsigned VekEdgeCurve::GetChangeCounter() const {
  unsigned sum = VekCurve::GetChangeCounter();
  for (const Member& member : members_) sum += member.curve->GetChangeCounter();
  return sum;
}

// Parameters pass on unchanged, as they are those of the reference curve. The point can therefore
// lie off the other members by as much as the gap.
void VekEdgeCurve::Eval(const VekCrvParam& param, VekCrvEvalCommand command, VekCrvEvalLocal& result) const {
  GetRefCurve()->Eval(param, command, result);
}
void VekEdgeCurve::EvalArc(int arc, const double* local, int n, VekCrvEvalCommand command, double* out) const {
  GetRefCurve()->EvalArc(arc, local, n, command, out);
}
void VekEdgeCurve::EvalLocal(int arc, double local, int orders, double* rows) const {
  GetRefCurve()->EvalLocal(arc, local, orders, rows);
}
void VekEdgeCurve::EvalInterval(int arc, double low, double high, int orders, VekMathInterval* images) const {
  GetRefCurve()->EvalInterval(arc, low, high, orders, images);
}
void VekEdgeCurve::FindKinks(int arc, int order, double low, double high, std::vector<double>& kinks) const {
  GetRefCurve()->FindKinks(arc, order, low, high, kinks);
}
int VekEdgeCurve::GetContinuityInArcs() const { return GetRefCurve()->GetContinuityInArcs(); }
int VekEdgeCurve::GetContinuityAcrossArcs() const { return GetRefCurve()->GetContinuityAcrossArcs(); }
void VekEdgeCurve::ComputeBox(int arc, double low, double high, VekMathBox& box) const {
  GetRefCurve()->GetBoundingBox(VekCrvLimits(CreateParam(low, arc), CreateParam(high, arc)), box);
}
void VekEdgeCurve::GetBoundingBox(const VekCrvLimits& limits, VekMathBox& box) const {
  GetRefCurve()->GetBoundingBox(limits, box);
}

void VekEdgeCurve::GetEquation(const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                               const VekMathFunctionX*& z) const {
  GetRefCurve()->GetEquation(x, y, z);
}
void VekEdgeCurve::GetArcEquation(int arc, const VekMathFunctionX*& x, const VekMathFunctionX*& y,
                                  const VekMathFunctionX*& z) const {
  GetRefCurve()->GetArcEquation(arc, x, y, z);
}

int VekEdgeCurve::HasMathCurve() const { return GetRefCurve()->HasMathCurve(); }
VekMathCurve* VekEdgeCurve::CreateMathCurve() const { return GetRefCurve()->CreateMathCurve(); }
int VekEdgeCurve::InvertPoint(const VekMathPoint& point, const VekCrvLimits& limits, VekCrvParam& param) const {
  return GetRefCurve()->InvertPoint(point, limits, param);
}

VekCurve* VekEdgeCurve::GetBasicCurve(VekCrvLimits& ioLimits) const {
  int orientation = 1;
  return GetBasicCurve(ioLimits, orientation);
}

VekCurve* VekEdgeCurve::GetBasicCurve(VekCrvLimits& ioLimits, int& ioOrientation) const {
  // A line or circle in space comes before one in a parameter plane, and that before the reference curve.
  VekCurve* chosen = GetRefCurve();
  int best = 2;
  for (const Member& member : members_) {
    const VekCurve* curve = member.curve;
    const int rank = curve->IsATypeOf(VekLine::kType) || curve->IsATypeOf(VekCircle::kType)     ? 0
                     : curve->IsATypeOf(VekPLine::kType) || curve->IsATypeOf(VekPCircle::kType) ? 1
                                                                                                : 2;
    // The strict comparison keeps the first of several equals, and the reference when no member
    // ranks better. A reference of rank 2 followed by a VekPLine and a VekLine gives the VekLine.
    if (rank < best) best = rank, chosen = member.curve;
  }
  // The chosen curve expects limits in its own parameters, so they are carried over before the
  // call goes on. Empty limits stay empty.
  if (!ioLimits.IsEmpty() && chosen != GetRefCurve()) {
    VekCrvParam a, b;
    FromReference(ioLimits.GetLow(), chosen, a, 1);
    FromReference(ioLimits.GetHigh(), chosen, b, 1);
    ioLimits = VekCrvLimits(a, b, 1);
  }
  // Orientations multiply along the way: a reversed member whose own basic curve is reversed again
  // gives +1.
  ioOrientation *= GetOrientation(chosen);
  return chosen->GetBasicCurve(ioLimits, ioOrientation);
}

// The mappings add nothing to visit, since both curves of each are members.
void VekEdgeCurve::VisitReferences(VekReferenceVisitor& visitor) const {
  for (const Member& member : members_) visitor.Part(member.curve);
}
