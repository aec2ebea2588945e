// Curves made of other curves: edge curves, which stand for several, and procedural ones.
#include <algorithm>
#include <memory>
#include <vector>

#include "VekCreationChecks.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekHoldsBetween.h"
#include "VekIdentityMapX.h"
#include "VekIntCurve.h"
#include "VekKnotVector.h"
#include "VekLinearMapX.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekPCurve.h"
#include "VekProcCurve.h"
#include "VekProcCurveDef.h"
#include "VekReportIf.h"
#include "VekSetOfPointsMapX.h"
#include "VekSimCurve.h"
#include "VekSpreadOverArcs.h"

using namespace VekCreation;

namespace {

using Maps = std::vector<std::unique_ptr<VekMapX>>;

// A curve with the part of it that is in use. At takes a ratio, 0 at the low limit and 1 at the
// high one, so that curves with different parameter ranges can be compared at corresponding
// places.
struct Limited {
  VekCurve* curve;
  VekCrvLimits limits;
  VekMathPoint At(double ratio) const {
    VekCrvParam param;
    param.SetParam(ratio, limits);
    return curve->EvalPoint(param);
  }
};

// The largest distance between points at equal ratios of the two limited curves.
double MeasureApart(const Limited& a, const Limited& b, bool reversed) {
  // Only the fixed ratios in kVekShares are sampled, so the result can miss a larger distance
  // between them; KeepNear adds further places for that reason.
  double apart = 0;
  for (const double share : kVekShares)
    apart = std::max(apart, a.At(share).DistanceTo(b.At(reversed ? 1 - share : share)));
  return apart;
}

// Two curves without knots count as equal, one with and one without do not. Values are compared
// exactly, with no tolerance, because CreateMap relies on this before it lets both curves share
// one parameter.
bool HaveEqualKnots(const VekCurve* a, const VekCurve* b) {
  const VekKnotVector *const x = a->GetKnotVector(), *const y = b->GetKnotVector();
  return (!x && !y) ||
         (x && y && x->GetNumberOfKnots() == y->GetNumberOfKnots() && x->GetIndexOffset() == y->GetIndexOffset() &&
          std::equal(x->GetKnots(), x->GetKnots() + x->GetNumberOfKnots(), y->GetKnots()));
}

// Whether points at equal ratios keep within a distance of each other. One curve may be slower in a single arc.
bool KeepNear(const Limited& a, const Limited& b, bool reversed, double distance) {
  // The few shared samples come first and spare the search through the arcs when the curves are
  // already too far apart.
  if (MeasureApart(a, b, reversed) > distance) return false;
  // Each curve in turn supplies the places to test, since an arc of one may have no counterpart in
  // the other.
  for (const bool isFirst : {true, false}) {
    const Limited &own = isFirst ? a : b, &other = isFirst ? b : a;
    const double low = own.limits.GetLowParam(), high = own.limits.GetHighParam();
    for (const double t : VekFindPlacesInArcs(*own.curve, own.limits)) {
      // With limits 2 to 6, a place at t = 3 has ratio 0.25; the other curve is evaluated at 0.25,
      // or at 0.75 when reversed.
      const double ratio = (t - low) / (high - low);
      // Places on the ends are left out: CreateMap has compared the ends before it calls this.
      if (ratio > 0 && ratio < 1 && own.At(ratio).DistanceTo(other.At(reversed ? 1 - ratio : ratio)) > distance)
        return false;
    }
    if (!reversed && HaveEqualKnots(a.curve, b.curve)) break;  // the same places
  }
  return true;
}

// The mapping that two limited curves suggest: end to end, reversed when only that brings their ends together; null
// when neither does. Where it would leave the gap in between, it follows the curves.
std::unique_ptr<VekMapX> CreateMap(const Limited& ref, const Limited& other, double gap, double resolution) {
  constexpr double kForRounding = 1.001;  // curves may lie just one resolution apart
  // With a gap of 0 and a resolution of 0.001, points up to 0.001001 apart still meet.
  const double near = kForRounding * std::max(gap, resolution);
  const auto meet = [&](bool reversed) {
    return ref.At(0).DistanceTo(other.At(reversed ? 1 : 0)) <= near &&
           ref.At(1).DistanceTo(other.At(reversed ? 0 : 1)) <= near;
  };
  bool reversed = false;
  if (!meet(false)) {
    if (!meet(true)) return nullptr;
    reversed = true;
  } else if (meet(true)) {  // closed curves are compared inside
    // When both pairings of the ends meet, the ends cannot tell the direction, so the sampled
    // inner distances decide. A tie keeps the same direction.
    reversed = MeasureApart(ref, other, true) < MeasureApart(ref, other, false);
  }
  if (!KeepNear(ref, other, reversed, near)) {
    const VekCrvParam &low = other.limits.GetLow(), &high = other.limits.GetHigh();
    // No rows are passed, unlike in the overload with a given mapping. The other curve's limits
    // are swapped when reversed, so that its high end is paired with the low end of the reference.
    return std::make_unique<VekSetOfPointsMapX>(ref.curve, ref.limits.GetLow(), ref.limits.GetHigh(), other.curve,
                                                reversed ? high : low, reversed ? low : high, gap, nullptr);
  }
  // An identity map uses one parameter value on both curves, so equal limits and equal knots are
  // required. Otherwise a linear map relates the two ranges and carries the reversal.
  if (!reversed && ref.limits == other.limits && HaveEqualKnots(ref.curve, other.curve))
    return std::make_unique<VekIdentityMapX>(ref.curve, ref.limits, other.curve, other.limits, gap);
  return std::make_unique<VekLinearMapX>(ref.curve, ref.limits, other.curve, other.limits, gap, reversed);
}

// A vector cannot be filled from a braced list of unique pointers, because that would copy them;
// hence the explicit move.
Maps One(std::unique_ptr<VekMapX> map) {
  Maps maps;
  maps.push_back(std::move(map));
  return maps;
}

// Copies of the caller's maps; empty after a null fault.
Maps CopyMaps(const VekGeoFactory* factory, int n, const VekMapX** maps) {
  Maps copies;
  // With n = 0 the loop does nothing and the result is empty, which both callers turn into null. A
  // curve that fails the membership check also ends in an empty result.
  for (int i = 0; i < n; ++i) {
    if (VekReportIf(!maps || !maps[i])) return {};
    if (!Belongs(factory, maps[i]->GetRefCurve()) || !Belongs(factory, maps[i]->GetCurve())) return {};
    // All the maps must share the reference curve of the first, since its parameter becomes that
    // of the edge curve.
    if (maps[i]->GetRefCurve() != maps[0]->GetRefCurve())
      VekGeometricObjectsInputError::Raise("The mappings of an edge curve must start from one curve");
    // The caller keeps its maps; the copies are owned here and are freed if a later map is
    // refused.
    copies.emplace_back(maps[i]->Duplicate());
  }
  return copies;
}

void RequireGap(double gap) {
  // This must precede the sign test, which a value that is not a number would pass. A gap of zero
  // is allowed.
  RequireFinite({gap});
  if (gap < 0) VekGeometricObjectsInputError::Raise("A gap cannot be negative");
}

}  // namespace

VekSimCurve* VekGeoFactoryProtected::CreateSimCurve(VekCurve* curve) {
  return Belongs(factory_, curve) ? VekMakeGeometry<VekSimCurve>(factory_, curve) : nullptr;
}

VekSimCurve* VekGeoFactoryProtected::CreateSimCurve(const VekListPtrVekCurve& curves, double tolerance) {
  VekListPtrVekCrvLimits limits;
  // The list below stores pointers into this vector, so it gets its full size at once: growing it
  // in the loop would move the elements and leave those pointers dangling.
  std::vector<VekCrvLimits> own(static_cast<size_t>(curves.Size()));
  VekMathSetOfLongs orientations;
  for (int i = 1; i <= curves.Size(); ++i) {
    if (!Belongs(factory_, curves[i])) return nullptr;
    VekCrvLimits& range = own[static_cast<size_t>(i - 1)];
    range = curves[i]->GetLimits();
    limits.Append(&range);
    // Equal orientations everywhere mean that no curve is mapped in reverse.
    orientations.AddElement(1);
  }
  return CreateSimCurve(curves, limits, orientations, tolerance);
}

VekSimCurve* VekGeoFactoryProtected::CreateSimCurve(const VekListPtrVekCurve& curves,
                                                    const VekListPtrVekCrvLimits& limits,
                                                    const VekMathSetOfLongs& orientations, double tolerance) {
  const int n = curves.Size();
  RequireGap(tolerance);
  // Counts are compared before any element is read, as the loops index all three collections by
  // the number of curves.
  if (limits.Size() != n || orientations.GetNumberOfElements() != n)
    VekGeometricObjectsInputError::Raise("Curves, limits and orientations differ in number");
  for (int i = 1; i <= n; ++i) {
    if (!Belongs(factory_, curves[i])) return nullptr;
    if (!limits[i] || !AreUsable(curves[i], *limits[i])) return nullptr;
  }
  if (n == 0) return nullptr;
  // A single curve needs no map. It is made through the overload without limits, so they are set
  // on the result afterwards.
  if (n == 1) return SetLimitsOrRemove(factory_, CreateSimCurve(curves[1]), *limits[1]);
  Maps maps;
  // Each further curve gets a map from the first, so n curves give n - 1 maps. Lists count from 1
  // and orientations from 0. Orientations 1 and -1 multiply to -1 and reverse the map; -1 and -1
  // give 1 and do not.
  for (int i = 2; i <= n; ++i)
    maps.push_back(std::make_unique<VekLinearMapX>(curves[1], *limits[1], curves[i], *limits[i], tolerance,
                                                   orientations.GetElement(i - 1) * orientations.GetElement(0) < 0));
  return VekMakeGeometry<VekSimCurve>(factory_, std::move(maps), tolerance);
}

VekMergedCurve* VekGeoFactoryProtected::CreateMergedCurve(VekCurve* first, VekCurve* second) {
  if (!Belongs(factory_, first)) return nullptr;
  // A missing second curve is a valid request for an edge curve on one curve, so it is tested
  // before the membership check.
  if (!second) return VekMakeGeometry<VekMergedCurve>(factory_, first);
  if (!Belongs(factory_, second)) return nullptr;
  return CreateMergedCurve(first, first->GetLimits(), second, second->GetLimits());
}
VekMergedCurve* VekGeoFactoryProtected::CreateMergedCurve(VekCurve* first, const VekCrvLimits& onFirst,
                                                          VekCurve* second, const VekCrvLimits& onSecond) {
  if (!Belongs(factory_, first) || !Belongs(factory_, second)) return nullptr;
  if (!AreUsable(first, onFirst) || !AreUsable(second, onSecond)) return nullptr;
  // With a gap of 0 the resolution alone decides whether the curves meet.
  auto map = CreateMap({first, onFirst}, {second, onSecond}, 0, factory_->GetResolution());
  return map ? VekMakeGeometry<VekMergedCurve>(factory_, One(std::move(map)), 0.0) : nullptr;
}
VekMergedCurve* VekGeoFactoryProtected::CreateMergedCurve(VekCurve* first, const VekCrvLimits& onFirst,
                                                          VekCurve* second, const VekCrvLimits& onSecond,
                                                          const VekMathSetOfPointsND& mapping, double gap) {
  if (!Belongs(factory_, first) || !Belongs(factory_, second)) return nullptr;
  RequireGap(gap);
  if (!AreUsable(first, onFirst) || onSecond.IsEmpty()) return nullptr;
  const int rows = mapping.GetNumberOfPoints();
  if (mapping.GetDimension() != 2 || rows < 2)
    VekGeometricObjectsInputError::Raise("A mapping needs two rows of two values");
  const double epsilon = factory_->GetToleranceObject().Epsg();
  // The second column may rise or fall as a whole; its last value less its first gives the
  // direction that each row is held to. A difference of 0 counts as rising.
  const double sense = mapping[rows - 1][1] - mapping[0][1];
  for (int i = 0; i < rows; ++i) {
    RequireFinite({mapping[i][0], mapping[i][1]});
    // For second values 10, 6, 2 the sense is -8, so a step of -4 counts as +4 and passes, while a
    // step from 6 to 7 counts as -1 and raises. Repeated values pass, as do steps back within
    // epsilon.
    if (i > 0 && (mapping[i][0] < mapping[i - 1][0] - epsilon ||
                  (mapping[i][1] - mapping[i - 1][1]) * (sense < 0 ? -1 : 1) < -epsilon))
      VekGeometricObjectsInputError::Raise("A mapping must not turn back");
  }
  return VekMakeGeometry<VekMergedCurve>(
      factory_, One(std::make_unique<VekSetOfPointsMapX>(first, onFirst, second, onSecond, gap, &mapping)), gap);
}
VekMergedCurve* VekGeoFactoryProtected::CreateMergedCurve(int n, const VekMapX** maps, double gap) {
  RequireGap(gap);
  Maps copies = CopyMaps(factory_, n, maps);
  return copies.empty() ? nullptr : VekMakeGeometry<VekMergedCurve>(factory_, std::move(copies), gap);
}

VekIntCurve* VekGeoFactoryProtected::CreateIntCurve(VekPCurve* reference, VekPCurve* other) {
  if (!Belongs(factory_, reference) || !Belongs(factory_, other)) return nullptr;
  // The reference goes first because the map starts from it. Ends that do not meet leave no map,
  // and the result is null.
  auto map = CreateMap({reference, reference->GetLimits()}, {other, other->GetLimits()}, 0, factory_->GetResolution());
  return map ? VekMakeGeometry<VekIntCurve>(factory_, One(std::move(map)), 0.0) : nullptr;
}
VekIntCurve* VekGeoFactoryProtected::CreateIntCurve(int n, const VekMapX** maps, double gap) {
  RequireGap(gap);
  Maps copies = CopyMaps(factory_, n, maps);
  return copies.empty() ? nullptr : VekMakeGeometry<VekIntCurve>(factory_, std::move(copies), gap);
}

VekIntCurve* VekGeoFactoryProtected::CreateIntCurve(const VekIntCurve& model, VekPCurve* p1, VekPCurve* p2,
                                                    const VekCrvLimits& limits) {
  if (!Belongs(factory_, p1) || !Belongs(factory_, p2)) return nullptr;
  RequireAlive(model);
  if (limits.IsEmpty()) return nullptr;
  // The curves of the model run through the same points: the parameters correspond as there.
  std::unique_ptr<VekMapX> map(model.GetMapX(model.GetRefCurve())->Duplicate());
  // The map is a duplicate, so moving it to the new p-curves leaves the model unchanged.
  map->SetCurves(p1, p2);
  // Only the two values of the given limits are used; they are rebuilt on p1, the reference of the
  // new edge curve.
  const VekCrvLimits onNew(limits.GetLowParam(), limits.GetHighParam(), p1->GetParamReference());
  // The same factor as the factory's largest operator tolerance: a resolution of 0.001 allows 0.1.
  const double tolerance = 100 * factory_->GetResolution();
  // The restriction is tried before anything is made, so a refusal leaves no object in the
  // container.
  if (map->Restrict(onNew, tolerance, 0) < 0) return nullptr;
  // The new curve declares the model's largest gap instead of having one measured.
  VekIntCurve* const curve = VekMakeGeometry<VekIntCurve>(factory_, One(std::move(map)), model.GetMaxGap());
  return SetLimitsOrRemove(factory_, curve, onNew);
}

VekProcCurve* VekGeoFactoryProtected::CreateProcCurve(VekProcCurveDef* definition) {
  // The null test must stand first, as the membership check reads the definition's curve.
  if (VekReportIf(!definition) || !Belongs(factory_, definition->GetCurve())) return nullptr;
  // The definition writes itself out for this check while the caller still owns it. Ownership
  // passes only at the unique pointer below, so a null or a raise before that leaves the
  // definition with the caller.
  RequireSound(factory_, [&](VekGeometryWriter& out) { definition->Write(out); });
  return VekMakeGeometry<VekProcCurve>(factory_, std::unique_ptr<VekProcCurveDef>(definition));
}
