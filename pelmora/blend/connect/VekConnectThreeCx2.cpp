/*
 * Runs blends on three supports, and records and replays them. Five operator names share the one
 * class: GetOperatorId derives the name from the tool and from which supports are surfaces, and
 * the five loading functions lead to Load. For a tritangent fillet, SetCommonCurves can give edges
 * between the surfaces; RunOperator has FindStartsBesideEdges turn them into starting points,
 * which the base class uses for that run. Load has to read in the order of WriteInputData, and to
 * draw geometry in that of AddInputGeometry.
 */
#include "VekConnectThreeCx2.h"

#include "VekBlendInput.h"
#include "VekBlendKind.h"
#include "VekConnectInput.h"
#include "VekEdgeCurve.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekString.h"
#include "VekSurface.h"
#include "pelmora/blend/VekTriTangentFilletInit.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

namespace {

// The first version of the record that has each item, or has it in its present form.
enum Version : short { kHasSpineLimits = 12, kHasMaxLimitsFlag = 13 };

}  // namespace

VekConnectThreeCx2::VekConnectThreeCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                       const VekConnectSupport* supports, const VekConnectEdge* edges,
                                       VekIPGMConnectTool* tool)
    : VekConnectCx2(factory, configuration, tool, FindBlendSupports(supports, 3)),
      edges_{edges ? edges[0] : VekConnectEdge(), edges ? edges[1] : VekConnectEdge()} {
  for (int i = 0; i < 3; ++i) supports_[i] = supports[i];
  LockSupports();
  for (int i = 0; i < 2; ++i) supports_[i].SetFaces(edges_[i]);
}

// Results go while the members of this class still exist: widest_, which a computer may be using,
// is gone by the time the base destructor runs.
VekConnectThreeCx2::~VekConnectThreeCx2() { ForgetResults(); }

const VekString* VekConnectThreeCx2::GetOperatorId() {
  static const VekString surfaces("VekConnectTriTangent"), curve("VekConnectCrvSurSur"), curves("VekConnectCrvCrvSur"),
      drafts("VekConnectDraftBothSides"), draftsFromEdges("VekConnectDraftBothSidesNtrlNtrl");
  // Curves stand behind the surfaces, so the third support is asked first: if it is a surface,
  // there is no curve; else the second one tells whether there is one curve or two. Drafts are
  // told apart by their first support.
  if (tool_->GetType() == VekDraftBothSidesToolType) return supports_[0].surface ? &drafts : &draftsFromEdges;
  return supports_[2].surface ? &surfaces : supports_[1].surface ? &curve : &curves;
}

bool VekConnectThreeCx2::CompleteInput(VekBlendInput& input) const {
  if (edges_[0].curve) input.edges = edges_;
  // The fourth entry of supports_ is no support of the blend; its curve limits are those of the
  // spine.
  if (supports_[3].hasLimits) input.spineLimits = supports_[3].crvLimits;
  // The widened copies go into widest_, so that supports_ keeps the limits it was given. They are
  // a member because the input still refers to them after this call. A support without maximal
  // limits is copied as it is; one with curve limits from 0 to 10 and maximal ones from -5 to 15
  // is used from -5 to 15.
  if (!useMaxLimits_ || !supports_[2].curve) return true;
  for (int i = 0; i < 3; ++i) {
    VekConnectSupport& support = widest_[i] = supports_[i];
    if (!support.hasMaxLimits) continue;
    support.surLimits = support.maxSurLimits, support.crvLimits = support.maxCrvLimits, support.hasLimits = 1;
  }
  input.supports = widest_;
  return true;
}

// --- Edges between three surfaces

void VekConnectThreeCx2::SetCommonCurves(int n12, int n23, VekEdgeCurve* const* curves12, VekEdgeCurve* const* curves23,
                                         const VekCrvLimits* limits12, const VekCrvLimits* limits23) {
  // Other tools leave commonEdges_ untouched. The cast to VekTritangentFilletTool in
  // FindStartsBesideEdges relies on this.
  if (tool_->GetType() != VekTritangentFilletToolType)
    return VekConnectCx2::SetCommonCurves(n12, n23, curves12, curves23, limits12, limits23);
  const auto take = [](int count, VekEdgeCurve* const* curves, const VekCrvLimits* limits, std::vector<Edge>& edges) {
    // A new call replaces the former edges, and a count of 0 removes them. The place is the middle
    // of the range: limits from 2 to 6 give 4.
    edges.clear();
    for (int i = 0; i < count; ++i) {
      edges.push_back({curves[i], {}});
      edges.back().place.SetParam(0.5, limits ? limits[i] : curves[i]->GetLimits());
    }
  };
  take(n12, curves12, limits12, commonEdges_[0]), take(n23, curves23, limits23, commonEdges_[1]);
}

// The place on the second edge is the one nearest to that on the first. Returns null when there is no start.
std::unique_ptr<VekMathSetOfPointsND> VekConnectThreeCx2::FindStartsBesideEdges() const {
  auto starts = std::make_unique<VekMathSetOfPointsND>(7);
  VekSurLimits limits[3];
  int sides[3];
  for (int i = 0; i < 3; ++i) limits[i] = supports_[i].GetSurLimits(), sides[i] = supports_[i].orientation;
  // Each edge of the first list is paired with each of the second, so 2 and 3 edges make 6
  // attempts and at most 6 starts.
  for (const Edge& first : commonEdges_[0])
    for (const Edge& second : commonEdges_[1]) {
      const std::unique_ptr<VekDistanceMinPtCrv> nearest(VekCreateDistanceMin(
          GetFactory(), configuration_.Get(), first.curve->EvalPoint(first.place), second.curve, VekSkillRunNow));
      const Edge beside[2] = {first, {second.curve, nearest->GetParam()}};
      const VekPCurve* onSupports[4];
      VekCrvParam places[4];
      bool isThere = true;
      // Both edges lie on the second surface, so four curves are needed. i / 2 gives the edges 0,
      // 0, 1, 1 and (i + 1) / 2 the supports 0, 1, 1, 2. The place on the edge is converted to the
      // matching one on each curve. A missing curve or a failed conversion ends the loop, and the
      // pair is left out.
      for (int i = 0; i < 4 && isThere; ++i) {
        const Edge& edge = beside[i / 2];
        onSupports[i] = edge.curve->GetCurveOn(supports_[(i + 1) / 2].surface);
        isThere =
            onSupports[i] && edge.curve->GetEquivalentParam(edge.place, edge.curve, onSupports[i], places[i]) == 0;
      }
      if (!isThere) continue;
      VekTriTangentFilletInit start(GetFactory(), configuration_.Get(), onSupports, places, limits, sides,
                                    static_cast<const VekTritangentFilletTool*>(tool_));
      start.Run();
      double x[7];
      start.GetStartPoint(x);
      if (start.GetDiagnostic() == 1) starts->AddPoint(x);
    }
  // Null rather than an empty set, so that the base class runs as if no starts had been given.
  return starts->GetNumberOfPoints() > 0 ? std::move(starts) : nullptr;
}

// Two parts of one surface that overlap cannot be told apart: each ball would count once for either of them. Nor can
// copies. Separate sheets that share a strip still have their own parts, between which balls fit.
bool VekConnectThreeCx2::IsSurfaceRepeated() const {
  // k stays below i, which gives the pairs 1-0, 2-0 and 2-1, and holds no support against itself.
  for (int i = 0; i < 3; ++i)
    for (int k = 0; k < i; ++k)
      if (supports_[k].Overlaps(supports_[i], true)) return true;
  return false;
}

int VekConnectThreeCx2::RunOperator() {
  // Edges in one list alone are as good as none, since a start needs one from both.
  const bool hasEdges = !commonEdges_[0].empty() && !commonEdges_[1].empty();
  // Starts or edges that were given overrule this check. Otherwise the run ends here with 0 and no
  // results.
  if (!inits_ && !hasEdges && tool_->GetType() == VekTritangentFilletToolType && IsSurfaceRepeated()) {
    ForgetResults();
    return 0;
  }
  if (inits_ || !hasEdges) return VekConnectCx2::RunOperator();
  // If the starts stayed, the next run would take them for given ones and not search again, even
  // with other edges. The destructor also clears them when the base run throws.
  struct Forget {  // they belong to this run alone
    std::unique_ptr<VekMathSetOfPointsND>& inits;
    ~Forget() { inits.reset(); }
  } forget{inits_};
  inits_ = FindStartsBesideEdges();
  return VekConnectCx2::RunOperator();
}

// --- Replay

void VekConnectThreeCx2::AddInputGeometry(VekGeometryPack& pack) const {
  for (const VekConnectEdge& edge : edges_) edge.AddFaces(pack);
  for (const std::vector<Edge>& edges : commonEdges_)
    for (const Edge& edge : edges) pack.AddCurve(edge.curve);
}

void VekConnectThreeCx2::WriteInputData(VekOzmStream& stream) const {
  // Both edges and both counts are written even when there is nothing in them, so the reader needs
  // no flags.
  for (const VekConnectEdge& edge : edges_) edge.WriteFaces(stream);
  for (const std::vector<Edge>& edges : commonEdges_) {
    stream.WriteLong(static_cast<int>(edges.size()));
    for (const Edge& edge : edges) stream.WriteCrvParam(edge.place, edge.curve);
  }
  WriteSpineLimits(stream);
  stream.WriteBoolean(useMaxLimits_);
}

bool VekConnectThreeCx2::ReadCommonEdges(VekOzmStream& stream, VekConnectInput& input) {
  for (std::vector<Edge>& edges : commonEdges_) {
    const int count = stream.Read<int>();
    for (int i = 0; i < count; ++i) {
      Edge edge{dynamic_cast<VekEdgeCurve*>(input.pack.GetCurve()), {}};
      if (!edge.curve) return false;
      VekGeoQBRScaleManager::ReadCrvParam(input.scale, stream, edge.curve, edge.place);
      edges.push_back(edge);
    }
  }
  return true;
}

VekOzmOperator* VekConnectThreeCx2::Load(VekOzmStream& stream, short version) {
  VekConnectInput input;
  if (!input.Read(stream) || input.count != 3) return nullptr;
  VekConnectEdge edges[2];
  for (int i = 0; i < 2; ++i) {
    // The edge is recovered from its support, and is null when that has no edge curve. The faces
    // are read all the same, as they are written for both.
    edges[i].curve = dynamic_cast<VekEdgeCurve*>(input.supports[i].curve);
    if (!edges[i].ReadFaces(stream, input.pack)) return nullptr;
  }
  // The constructor takes two edges or none, so one alone is passed as none.
  const bool hasEdges = edges[0].curve && edges[1].curve;
  auto driver = std::make_unique<VekConnectThreeCx2>(input.factory, input.configuration, input.supports,
                                                     hasEdges ? edges : nullptr, input.tool);
  driver->TakeInput(input);
  if (!driver->ReadCommonEdges(stream, input)) return nullptr;
  if (version >= kHasSpineLimits) driver->ReadSpineLimits(stream, input.scale);
  uchar useMaxLimits = 0;
  if (version >= kHasMaxLimitsFlag) stream.ReadBoolean(useMaxLimits);
  driver->SetUseMaxLimits(useMaxLimits != 0);
  driver->ReadSupportIndices(stream, version);
  return driver.release();
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectTriTangent(VekOzmStream& stream, short, short version) {
  return VekConnectThreeCx2::Load(stream, version);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCrvSurSur(VekOzmStream& stream, short, short version) {
  return VekConnectThreeCx2::Load(stream, version);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectCrvCrvSur(VekOzmStream& stream, short, short version) {
  return VekConnectThreeCx2::Load(stream, version);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectDraftBothSides(VekOzmStream& stream, short, short version) {
  return VekConnectThreeCx2::Load(stream, version);
}
extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekConnectDraftBothSidesNtrlNtrl(VekOzmStream& stream, short,
                                                                                  short version) {
  return VekConnectThreeCx2::Load(stream, version);
}
// These names repeat those in GetOperatorId; a new one has to be added in both places.
static const VekReplayLoader loaders[] = {
    {"VekConnectTriTangent", &VekLoadVekConnectTriTangent},
    {"VekConnectCrvSurSur", &VekLoadVekConnectCrvSurSur},
    {"VekConnectCrvCrvSur", &VekLoadVekConnectCrvCrvSur},
    {"VekConnectDraftBothSides", &VekLoadVekConnectDraftBothSides},
    {"VekConnectDraftBothSidesNtrlNtrl", &VekLoadVekConnectDraftBothSidesNtrlNtrl}};
