/*
 * Finds where the outlines of planar bodies meet and has the region builder turn that into regions
 * and clash points. Adding a body checks its outline and copies its curves; a run then pairs the
 * active bodies whose boxes are near, intersects their edges and builds the results pair by pair.
 * Bodies can be added only before the first run, while activity, placement and options may change
 * between runs. Crossings of a pair are kept from run to run until one of its bodies moves.
 * Results are read through the cursors `region_` and `point_`, which count from 1 and stand at 0
 * after a run.
 */
#include "VekClash2DImp.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "VekBody.h"
#include "VekBoxTree.h"
#include "VekClash2DIntersector.h"
#include "VekCloneManager.h"
#include "VekDomain.h"
#include "VekEdge.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekIdOf.h"
#include "VekOzmContainer.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmVersionLevels.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekSmoothEdge.h"
#include "VekTimerOf.h"
#include "VekToleranceOf.h"
#include "pelmora/factories/ClashFactories.h"
#include "pelmora/framework/VekIsGiven.h"

VEK_CLASS_RECORD(VekClash2D, VekGeoOperator)

VekClash2D* CreateVekClash2D(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, double tolerance) {
  return new VekClash2DImp(factory, configuration, tolerance);
}

VekClash2DImp::Copies::Copies(double resolution) : factory(VekCreateOzmContainer(resolution)) {}
VekClash2DImp::Copies::~Copies() { VekCloseOzmContainer(factory); }

// The context takes its tolerances and container from `copies_`, and the builder takes the
// context, so the members have to be declared in this order.
VekClash2DImp::VekClash2DImp(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, double tolerance)
    : VekClash2D(factory),
      copies_(VekToleranceOf(factory).Resolution()),
      context_{&copies_.factory->GetToleranceObject(), VekConfigurationRef(configuration), tolerance, copies_.factory},
      builder_(context_) {
  const VekMathPlane plane(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0));
  context_.commonPlane = copies_.factory->CreatePlane(plane);
  const int level = GetOzmLevel(configuration, "VekClash2DImp::VerifyBody");
  // The configuration's level decides once, for the life of the operator, in which coordinates
  // bodies are compared.
  context_.isInModel = level >= VekOzmVersionLevel_Clash2D_Intersections;
}

VekClash2DImp::~VekClash2DImp() = default;

const VekString* VekClash2DImp::GetOperatorId() { return VekIdOf<"VekClash2D">(); }
VekGeoOpTimer* VekClash2DImp::GetTimer() { return VekTimerOf<"VekClash2D">(); }

// --- Options

void VekClash2DImp::GetOption(VekClashRegionOption*& option) const {
  option = nullptr;
  // The first active option wins; without one the result stays null. The caller gets the builder's
  // own object, no copy.
  for (VekClashRegionOption* own : const_cast<VekClash2DRegionBuilder&>(builder_).GetOptions())
    if (!option && own->IsOptionActivate()) option = own;
}

bool VekClash2DImp::SetOption(const VekClashRegionOption* option) {
  if (!option) return false;
  const bool isActive = option->IsOptionActivate();  // it may be the builder's own
  builder_.ResetOptions();
  builder_.SetOption(option);
  // When the caller passed one of the builder's own options, it is recognised by its address and
  // made active again if it was so before the reset.
  for (VekClashRegionOption* own : builder_.GetOptions())
    if (isActive && option == own) own->Activate();
  return true;
}

void VekClash2DImp::SetOptions(const std::vector<std::unique_ptr<VekClashRegionOption>>& options) {
  // Replaces all former options; those not in the list are reset.
  builder_.ResetOptions();
  for (const auto& option : options) builder_.SetOption(option.get());
}

bool VekClash2DImp::SetMaxPenetrationDepth(double depth) {
  // A depth up to the resolution means no limit and is passed on as 0. Other options are reset in
  // either case, and the result tells whether there is a limit now.
  const bool hasMax = depth > GetModelTolerance().Resolution();
  const VekClashRegionPenetrationOption option(hasMax ? depth : 0);
  SetOption(&option);
  return hasMax;
}

// All or nothing: lists of different length or an unknown tag leave no filter at all, and without
// a filter all pairs are checked. The same holds for two empty lists. Bodies therefore have to be
// added first.
bool VekClash2DImp::SetBodyPairFilter(const VekRawCollint& tags1, const VekRawCollint& tags2) {
  RemoveBodyPairFilter();
  if (tags1.Size() != tags2.Size()) return false;
  for (int i = 1; i <= tags1.Size(); ++i) {
    if (!FindBody(tags1[i]) || !FindBody(tags2[i])) return RemoveBodyPairFilter(), false;
    // The value keeps the tags in the order given, from which FindRegions takes the master. If a
    // key comes twice, the first entry stays.
    filter_.emplace(MakePair(tags1[i], tags2[i]), std::pair(tags1[i], tags2[i]));
  }
  return true;
}

void VekClash2DImp::SetRecordName(const char* name) {
  recordName_ = name ? "_" + std::string(name) + "_" : std::string();
}

// --- Bodies

VekClashBody* VekClash2DImp::FindBody(int tag) const {
  const auto found = byTag_.find(tag);
  return found == byTag_.end() ? nullptr : found->second;
}
bool VekClash2DImp::IsBodyActive(int tag) const {
  const VekClashBody* const body = FindBody(tag);
  return body && body->IsActive();
}
bool VekClash2DImp::ActivateBody(int tag) {
  VekClashBody* const body = FindBody(tag);
  if (body) body->SetActive(true);
  return body != nullptr;
}
bool VekClash2DImp::DesactivateBody(int tag) {
  VekClashBody* const body = FindBody(tag);
  if (body) body->SetActive(false);
  return body != nullptr;
}
bool VekClash2DImp::SetBodyTransformation(int tag, const VekMathTransformation2D* placement, int mode) {
  VekClashBody* const body = FindBody(tag);
  if (!placement || !body) return false;
  return body->SetTransformation(*placement, mode);
}

// Refuses a body after the first run, under a tag already in use, or with an outline or placement
// that does not fit. `bodies_` owns the new body and `byTag_` points to it. A body refused for its
// placement still leaves its geometry and the reference plane behind.
bool VekClash2DImp::AddBody(VekBody* body, int tag, const VekMathTransformation2D* placement, short orientation,
                            bool active) {
  if (hasRun_ || FindBody(tag) || !VekIsGiven(body)) return false;
  const VekClashBodyGeometry* const geometry = VerifyBody(body);
  if (!geometry) return false;
  auto made = std::make_unique<VekClashBody>(context_, *geometry, tag, orientation, active);
  if (placement && !made->SetTransformation(*placement, 0)) return false;
  byTag_[tag] = made.get();
  bodies_.push_back(std::move(made));
  return true;
}

// Null bodies are skipped without counting as a failure. Absent arrays give tag 0, no placement,
// orientation 1 and active; as tags must differ, without `tags` no second body is accepted.
bool VekClash2DImp::AddBodies(int n, VekBody* const* bodies, const int* tags,
                              const VekMathTransformation2D* const* placements, const short* orientations,
                              const bool* active) {
  if (hasRun_) return false;
  bool isDone = true;
  for (int i = 0; bodies && i < n; ++i)
    if (bodies[i])
      isDone = AddBody(bodies[i], tags ? tags[i] : 0, placements ? placements[i] : nullptr,
                       orientations ? orientations[i] : short(1), active ? active[i] : true) &&
               isDone;
  return isDone;
}

namespace {

// The only p-curve of a curve, null when there are none or several.
VekPCurve* GetOnlyPCurve(VekCurve* curve) {
  if (!curve->IsATypeOf(VekEdgeCurve::kType))
    return curve->IsATypeOf(VekPCurve::kType) ? static_cast<VekPCurve*>(curve) : nullptr;
  const auto* const edgeCurve = static_cast<const VekEdgeCurve*>(curve);
  VekPCurve* found = nullptr;
  for (VekCurve* one = edgeCurve->GetNextCurve(nullptr); one; one = edgeCurve->GetNextCurve(one)) {
    if (!one->IsATypeOf(VekPCurve::kType)) continue;
    // A second p-curve leaves open which one to take.
    if (found) return nullptr;
    found = static_cast<VekPCurve*>(one);
  }
  return found;
}

// An edge's parameters belong to its own curve. If that is not the p-curve itself, they are
// translated to the equivalent ones on it.
double GetParamOn(const VekPCurve* curve, const VekCurve* of, const VekCrvParam& param) {
  VekCrvParam own = param;
  if (curve != of) static_cast<const VekEdgeCurve*>(of)->GetEquivalentParam(param, of, curve, own);
  return own.GetParam();
}

// Where a curve turns sharply between two parameters, in their order. Many programs write an outline as one curve. A
// polyline is cut at all its points, as lines are fastest.
std::vector<double> FindCorners(const VekPCurve& curve, double from, double to) {
  std::vector<double> corners;
  const bool isPolyline = curve.IsATypeOf(VekPNurbs::kType) && curve.GetKnotVector()->GetDegree() == 1;
  int first, last;
  double low, high;
  VekCrvLimits(std::min(from, to), std::max(from, to), curve.GetParamReference())
      .GetLocalExtremities(low, high, first, last);
  for (int arc = first; arc < last; ++arc) {
    const VekCrvLimits own = curve.GetInternalArcLimits(arc);
    // The end of one arc and the start of the next are the same place, but give the derivative
    // from either side.
    const VekCrvParam ends[2] = {curve.CreateParam(own.GetHigh().GetLocalParam(), arc), curve.CreateParam(0, arc + 1)};
    VekMathVector2D along[2];
    for (int k = 0; k < 2; ++k) curve.EvalUV(ends[k], VekCrvEvalCommand::EvalFirstDerivative, nullptr, &along[k]);
    // Where the curve stands still, it may turn, too.
    if (isPolyline || !(along[0] * along[1] > 0 && along[0].IsParallel(along[1], VekTangentSine)))
      corners.push_back(ends[1].GetParam());
  }
  // Arcs are visited with rising parameters, while the edge may pass them the other way.
  if (from > to) std::reverse(corners.begin(), corners.end());
  return corners;
}

// Takes parameters (a, b) of the plane to origin + a * u + b * v in the model, without the third
// coordinate.
VekMathTransformation2D GetPlaneTransformation(const VekSurface& plane) {
  const VekSurParam zero = plane.CreateParam(0, 0);
  const VekMathPoint origin = plane.EvalPoint(zero);
  VekMathVector u, v;
  plane.EvalFirstDeriv(zero, u, v);
  return {VekMath2x2Matrix(u[0], v[0], u[1], v[1]), VekMathVector2D(origin[0], origin[1])};
}

}  // namespace

// The geometry of a body that can take part, kept for its further instances; null for any other.
const VekClashBodyGeometry* VekClash2DImp::VerifyBody(VekBody* body) {
  // Refused bodies are not remembered and go through all checks again.
  if (const auto known = geometries_.find(body); known != geometries_.end()) return &known->second;
  if (body->GetNumberOfDomains() != 1) return nullptr;
  const VekDomain* const domain = body->GetDomain(1);
  int counts[4];
  domain->GetNumberOfCells(counts);
  if (counts[2] > 0 || counts[3] > 0) return nullptr;

  const VekTolerance& tolerance = *context_.tolerance;
  // Works on a copy of the reference plane that is stored only at the very end, so that a refused
  // body does not determine the plane for later ones.
  std::unique_ptr<VekMathPlane> reference = reference_ ? std::make_unique<VekMathPlane>(*reference_) : nullptr;
  VekClashBodyGeometry geometry{body, {}, {}};
  VekCloneManager clone(copies_.factory, VekCloneManagerCopy, nullptr);
  const VekSurface* bodyPlane = nullptr;
  VekMathTransformation2D fromModel;
  for (int i = 1; i <= domain->GetNumberOfCells(); ++i) {
    short orientation = 1;
    VekCell* const cell = domain->GetCell(i, &orientation);
    if (!cell->IsATypeOf(VekEdge::kType)) continue;
    auto* const edge = static_cast<VekEdge*>(cell);
    VekCurve* const curve = edge->GetCurve();
    VekPCurve* const own = curve ? GetOnlyPCurve(curve) : nullptr;
    // An edge needs exactly one p-curve, and that has to lie on a plane; otherwise the whole body
    // is refused.
    if (!own || !own->GetSurface()->IsATypeOf(VekPlane::kType)) return nullptr;

    VekMathPlane plane;
    static_cast<const VekPlane*>(own->GetSurface())->GetPlane(plane);
    VekMathVector first, second;
    plane.GetDirections(first, second);
    if (!reference) {
      // The first edge of the first accepted body sets the reference plane. Its origin must lie at
      // height zero and, when model coordinates are used, its directions must not be tilted.
      const double tilt = context_.isInModel ? std::max(std::fabs(first[2]), std::fabs(second[2])) : 0;
      if (std::fabs(plane.GetOrigin()[2]) > tolerance.MinLength() || tilt > tolerance.RelativeEpsilon()) return nullptr;
      reference = std::make_unique<VekMathPlane>(plane);
    }
    const VekMathVector normal = first ^ second;
    VekMathVector u, v;
    reference->GetDirections(u, v);
    const VekMathVector common = u ^ v, between = plane.GetOrigin() - reference->GetOrigin();
    // All planes have to coincide: normals parallel, in the same or the opposite direction, and no
    // distance along either normal.
    if ((normal ^ common).Norm() > tolerance.AngleEpsilon() || std::fabs(between * common) > tolerance.Epsg() ||
        std::fabs(between * normal) > tolerance.Epsg())
      return nullptr;

    VekCrvParam params[2];
    edge->GetParams(params[0], params[1]);
    // With orientation -1 the parameters are swapped, so the edge is stored in the order of the
    // loop and `from` may exceed `to`.
    const double from = GetParamOn(own, curve, params[orientation == -1]);
    const double to = GetParamOn(own, curve, params[orientation != -1]);
    if (!std::isfinite(from) || !std::isfinite(to)) return nullptr;
    // An edge without length would add nothing but a division by zero in later steps that divide
    // by its parameter range.
    if (from == to) continue;
    const VekMathTransformation2D toModel = GetPlaneTransformation(*own->GetSurface());
    // The plane of the first edge with a length becomes the body's own. Edges on other planes get
    // a transformation that leads through the model into its parameters.
    if (geometry.edges.empty()) {
      geometry.toModel = toModel;
      if (!toModel.Inverse(fromModel)) return nullptr;
      bodyPlane = own->GetSurface();
    }
    const bool isOnBodyPlane = own->GetSurface() == bodyPlane;
    std::vector<double> ends = FindCorners(*own, from, to);
    ends.push_back(to);
    double start = from;
    // An edge with corners is stored in several pieces that share edge and curve: from 0 to 3 with
    // corners at 1 and 2 gives 0 to 1, 1 to 2 and 2 to 3.
    for (const double end : ends) {
      geometry.edges.push_back(
          {edge, own, start, end, isOnBodyPlane ? VekMathTransformation2D() : fromModel * toModel});
      start = end;
    }
    clone.Add(own);
  }
  if (geometry.edges.empty()) return nullptr;
  // A loop: each edge begins where the last one ended.
  const auto evalEnd = [](const VekClashBodyGeometry::Edge& one, double at) {
    return one.curve->EvalPoint(one.curve->CreateParam(at));
  };
  for (size_t i = 0; i < geometry.edges.size(); ++i) {
    const auto &one = geometry.edges[i], &next = geometry.edges[(i + 1) % geometry.edges.size()];
    // The index wraps, so the last edge must lead back to the first, and a single edge must be
    // closed in itself. Written as a negation, the test also refuses distances that are not a
    // number.
    if (!(evalEnd(one, one.to).DistanceTo(evalEnd(next, next.from)) <= tolerance.Resolution())) return nullptr;
  }
  // All curves are copied in one go. The geometry then points to the copies in the operator's own
  // container, no longer to the input curves.
  clone.Run();
  for (VekClashBodyGeometry::Edge& one : geometry.edges) {
    one.curve = static_cast<VekPCurve*>(clone.ReadImage(one.curve));
    if (!one.curve) return nullptr;
  }
  reference_ = std::move(reference);
  return &geometries_.emplace(body, std::move(geometry)).first->second;
}

// --- The run

int VekClash2DImp::RunOperator() {
  struct SingleRecord {  // operators that run inside this one are no cases of their own
    // `former` is a member with an initialiser and so reads the setting before this body changes
    // it. The destructor restores it also when the run throws.
    SingleRecord() { VekOzmReplayRecord::SetDisableMultiple(true); }
    ~SingleRecord() { VekOzmReplayRecord::SetDisableMultiple(former); }
    const bool former = VekOzmReplayRecord::GetDisableMultiple();
  } const single;
  // Set before anything can fail: even an interrupted run closes the list of bodies.
  hasRun_ = true;
  ForgetResults();
  try {
    FindPairs();
    FindRegions();
  } catch (...) {  // an interrupted run has no results
    ForgetResults();
    throw;
  }
  if (wantsContainment_) ComputeContainment();
  return 1;
}

void VekClash2DImp::ForgetResults() {
  // Regions and points go together with the pairs they were made from. The crossings in `known_`
  // stay, for reuse by the next run; as FindPairs may erase some, the points that refer to them
  // have to be gone before.
  regions_.clear(), points_.clear(), containment_.clear(), pairs_.clear(), byTags_.clear();
  classification_ = Unknown;
  region_ = point_ = 0;
}

void VekClash2DImp::FindRegions() {
  bool hasFailed = false, isExceeded = false;
  // Once the depth limit is exceeded, the pairs left over are not looked at, but regions built so
  // far are kept.
  for (size_t i = 0; i < pairs_.size() && !isExceeded; ++i) {
    // The second half of the progress: with 10 pairs, the sixth one reports 75. FindPairs reports
    // the first half.
    CheckInterrupt(50 + static_cast<int>(50 * i / pairs_.size()), 100);
    VekClash2DPairResult& pair = *pairs_[i];
    const int tag1 = pair.bodies[0]->GetTag(), tag2 = pair.bodies[1]->GetTag();
    const auto chosen = filter_.find(MakePair(tag1, tag2));
    // The body named first in the filter is the master. For the filter entry (7, 3) and a pair
    // with tags 3 and 7, that is the second body.
    const bool isSecondMaster = chosen != filter_.end() && chosen->second == std::pair(tag2, tag1);
    VekClash2DRegionBuilder::Regions regions;
    const auto outcome = builder_.ComputeClashRegions(pair, isSecondMaster, regions);
    std::move(regions.begin(), regions.end(), std::back_inserter(regions_));
    for (const VekClash2DCrossing* point : pair.clashPoints) points_.push_back({&pair, point});
    hasFailed = hasFailed || outcome == VekClash2DClashRegionImp::Failed;
    isExceeded = outcome == VekClash2DClashRegionImp::MaxDepthExceeded;
  }
  // When several pairs meet, the result is a clash, whatever each of them is.
  classification_ = isExceeded           ? MaxDepthExceeded
                    : hasFailed          ? Error
                    : pairs_.empty()     ? NoClash
                    : pairs_.size() == 1 ? pairs_[0]->GetClassification()
                                         : Clash;
}

void VekClash2DImp::FindPairs() {
  std::vector<VekMathBox> boxes;
  // Inactive bodies keep a place with a default box, so that the tree's indices are those of
  // `bodies_`.
  for (const auto& body : bodies_) boxes.push_back(body->IsActive() ? body->GetBox() : VekMathBox());
  const VekBoxTree tree(boxes);
  const std::vector<VekBoxTree::Pair> near = VekBoxTree::FindNear(tree, tree, context_.GetReach());

  // Earlier results stay valid as long as both bodies stay where they are.
  std::erase_if(known_, [](const auto& one) {
    const VekClash2DPairResult& pair = *one.second;
    return pair.changes[0] != pair.bodies[0]->GetChangeCount() || pair.changes[1] != pair.bodies[1]->GetChangeCount();
  });
  VekClash2DIntersector intersector(context_);
  int done = 0;
  for (const VekBoxTree::Pair& one : near) {
    CheckInterrupt(static_cast<int>(50.0 * done++ / static_cast<double>(near.size())), 100);
    // The tree is compared with itself, so a body also meets itself, and a pair may come in both
    // orders.
    if (one.first >= one.second) continue;
    const VekClashBody &first = *bodies_[static_cast<size_t>(one.first)],
                       &second = *bodies_[static_cast<size_t>(one.second)];
    const TagPair tags = MakePair(first.GetTag(), second.GetTag());
    if (!filter_.empty() && !filter_.contains(tags)) continue;
    auto found = known_.find({one.first, one.second});
    if (found == known_.end()) {
      auto pair = std::make_unique<VekClash2DPairResult>(
          VekClash2DPairResult{{&first, &second}, {first.GetChangeCount(), second.GetChangeCount()}, {}, {}, {}});
      IntersectBodies(*pair, intersector);
      found = known_.emplace(std::pair(one.first, one.second), std::move(pair)).first;
    }
    VekClash2DPairResult& pair = *found->second;
    // A pair taken over from an earlier run still carries what the builder made of it. The
    // crossings alone are reused.
    pair.regionKinds.clear(), pair.clashPoints.clear(), pair.hasFailed = false;
    // Without a crossing the pair gets no regions, and GetPairClassification answers Unknown for
    // it.
    if (pair.crossings.empty()) continue;
    pairs_.push_back(&pair);
    byTags_[tags] = &pair;
  }
}

// Only edges whose boxes lie within reach are intersected; their crossings are appended to the
// pair.
void VekClash2DImp::IntersectBodies(VekClash2DPairResult& pair, VekClash2DIntersector& intersector) const {
  const VekClashBody &first = *pair.bodies[0], &second = *pair.bodies[1];
  for (const VekBoxTree::Pair& edges :
       VekBoxTree::FindNear(first.GetEdgeBoxes(), second.GetEdgeBoxes(), context_.GetReach()))
    intersector.IntersectEdges(*first.GetEdges()[static_cast<size_t>(edges.first)],
                               *second.GetEdges()[static_cast<size_t>(edges.second)], pair.crossings);
}

// --- Results

int VekClash2DImp::GetPairClassification(int tag1, int tag2) const {
  // A body has no classification with itself. Pairs that were not found by the last run are
  // Unknown.
  if (tag1 == tag2) return Error;
  const auto found = byTags_.find(MakePair(tag1, tag2));
  return found == byTags_.end() ? Unknown : found->second->GetClassification();
}

bool VekClash2DImp::GetRegion(VekClash2DClashRegion*& region) {
  if (region_ < 1 || region_ > regions_.size()) return false;
  // The caller receives a new object, a copy of the stored region, and a cursor out of range gives
  // none.
  region = new VekClash2DClashRegionImp(*regions_[region_ - 1]);
  return true;
}

bool VekClash2DImp::GetClashPoint(VekMathPoint2D& point) const {
  if (point_ < 1 || point_ > points_.size()) return false;
  point = points_[point_ - 1].crossing->point;
  return true;
}

bool VekClash2DImp::GetClashPointData(VekBody*& body1, int& tag1, VekEdge*& edge1, VekCrvParam& param1, VekBody*& body2,
                                      int& tag2, VekEdge*& edge2, VekCrvParam& param2, VekMathPoint2D& point,
                                      VekMathDirection2D& direction) const {
  // The cursor is 0 after a run, so without being moved on it yields nothing.
  if (point_ < 1 || point_ > points_.size()) return false;
  const Point& one = points_[point_ - 1];
  body1 = one.pair->bodies[0]->GetInputBody(), tag1 = one.pair->bodies[0]->GetTag();
  body2 = one.pair->bodies[1]->GetInputBody(), tag2 = one.pair->bodies[1]->GetTag();
  // Side 0 of a crossing belongs to the first body of the pair, so edges and parameters match the
  // bodies and tags above.
  edge1 = one.crossing->edge[0]->GetInputEdge(), param1 = one.crossing->edge[0]->GetCrvParam(one.crossing->t[0]);
  edge2 = one.crossing->edge[1]->GetInputEdge(), param2 = one.crossing->edge[1]->GetCrvParam(one.crossing->t[1]);
  point = one.crossing->point, direction = one.crossing->direction;
  return true;
}

bool VekClash2DImp::GetClashPoints(VekListValVekMathPoint2D& points) const {
  // Appends to what the list already holds, and succeeds also without any points.
  for (const Point& one : points_) points.Append(one.crossing->point);
  return true;
}
