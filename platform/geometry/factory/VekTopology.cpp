// Bodies and their cells.
#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "VekBody.h"
#include "VekCreationChecks.h"
#include "VekDomain.h"
#include "VekEdge.h"
#include "VekEdgeCurve.h"
#include "VekFace.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathBox.h"
#include "VekReferenceVisitor.h"
#include "VekSurface.h"

VekMathBox VekCell::GetBox() const {
  VekMathBox box;
  GetBoundingBox(box);
  return box;
}

// --- edges

VekEdge::VekEdge(VekGeoFactory* holder, VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end)
    : VekCell(holder), curve_(curve), start_(start), end_(end) {}

// The sign comes from the order of the stored parameters: an edge from 5 to 2 gives -1, one from 2
// to 5 gives 1.
VekCurve* VekEdge::GetCurve(short* orientation) const {
  if (orientation) *orientation = end_ < start_ ? -1 : 1;
  return curve_;
}
VekPCurve* VekEdge::GetPCurve(const VekSurface* surface) const { return curve_->GetPCurve(surface); }
// An edge does not know its faces, so the body has to be asked. Without a body nothing is
// appended.
void VekEdge::GetFaces(const VekBody* body, VekListPtrVekFace& faces) const {
  if (body) body->GetFacesAround(this, faces);
}
// The ends may be stored in falling order, while limits need the lower one first.
void VekEdge::GetBoundingBox(VekMathBox& box) const {
  curve_->GetBoundingBox(VekCrvLimits(std::min(start_, end_), std::max(start_, end_)), box);
}
// The curve goes first because ReadEdge needs it to read the two parameters.
void VekEdge::Write(VekGeometryWriter& out) const {
  out.Reference(curve_);
  out.Param(start_);
  out.Param(end_);
}
void VekEdge::VisitReferences(VekReferenceVisitor& visitor) const { visitor.Basis(curve_); }

static VekGeometry* ReadEdge(VekGeometryReader& in) {
  VekCurve* const curve = in.Reference<VekCurve>();
  const VekCrvParam start = in.Param(curve);
  return in.Make<VekEdge>(curve, start, in.Param(curve));
}
// Nothing calls this object by name: its construction at program start ties the type number to the
// name and the reading function.
static const VekGeometryKind edgeKind(VekEdge::kType, "VekEdge", &ReadEdge);

// --- domains

VekDomain::VekDomain(VekGeoFactory* holder, int dimension, int outer, std::vector<Member> members)
    : VekCell(holder), dimension_(dimension), outer_(outer), members_(std::move(members)) {}

// Ranks count from 1. A rank out of range gives null and leaves the orientation untouched.
VekCell* VekDomain::GetCell(int rank, short* orientation) const {
  if (rank < 1 || rank > GetNumberOfCells()) return nullptr;
  const Member& member = members_[static_cast<size_t>(rank - 1)];
  if (orientation) *orientation = member.orientation;
  return member.cell;
}

namespace {

// Calls `visit` with every cell of the domain and, for faces, with those of their loops.
template <class Visit>
void WalkCells(const VekDomain* domain, Visit&& visit) {
  // A face is visited before the edges of its loops. An edge that two faces share is visited once
  // for each, so visitors that want distinct cells must filter them.
  for (int i = 1; i <= domain->GetNumberOfCells(); ++i) {
    VekCell* const cell = domain->GetCell(i);
    visit(cell);
    if (!cell->IsATypeOf(VekFace::kType)) continue;
    const VekFace* const face = static_cast<const VekFace*>(cell);
    for (int loop = 1; loop <= face->GetNumberOfLoops(); ++loop) WalkCells(face->GetLoop(loop), visit);
  }
}

}  // namespace

// Cells already in the list count as known. A caller can therefore collect from several domains
// into one list without getting a cell twice.
void VekDomain::GetAllCells(int dimension, VekListPtrVekCell& cells) const {
  std::unordered_set<const VekCell*> known;
  for (int i = 1; i <= cells.Size(); ++i) known.insert(cells[i]);
  WalkCells(this, [&](VekCell* cell) {
    if (cell->GetDimension() == dimension && known.insert(cell).second) cells.Append(cell);
  });
}
// Counts distinct cells, not uses: a box whose 6 faces share their edges has 24 uses of edges, but
// counts[1] becomes 12.
void VekDomain::GetNumberOfCells(int counts[4]) const {
  for (int dimension = 0; dimension < 4; ++dimension) {
    VekListPtrVekCell cells;
    GetAllCells(dimension, cells);
    counts[dimension] = cells.Size();
  }
}

namespace {

// Puts what `make` makes at the end of a list. The room for it comes first, so that nothing made is ever lost.
template <class Entry, class Make>
void AppendMade(std::vector<Entry>& list, Make&& make) {
  // Until `make` returns, the list ends with an empty entry, so `make` must not walk this list.
  list.emplace_back();
  try {
    list.back() = make();
  } catch (...) {
    // Takes the empty entry out again, which leaves the list as it was before the call.
    list.pop_back();
    throw;
  }
}

}  // namespace

VekFace* VekDomain::AddFace(VekSurface* surface, const VekSurLimits& limits, short orientation) {
  if (dimension_ != 2) VekGeometricObjectsInputError::Raise("A domain of edges takes no face");
  VekGeoFactory* const factory = GetContainer(1, VekOzmImplicit);
  // A face may go without a surface, so just a given one is checked.
  if (surface) VekCreation::Belongs(factory, surface);
  VekFace* face = nullptr;
  AppendMade(members_, [&] {
    // The orientation is reduced to its sign, with 0 taken as 1. It describes the face against its
    // surface and is kept in the face, while the domain's member always gets 1.
    face = VekMakeGeometry<VekFace>(factory, surface, limits, static_cast<short>(orientation < 0 ? -1 : 1),
                                    std::vector<VekGeometryUse<VekDomain>>());
    return Member{face, 1};
  });
  // Handed down so that loops added to this face know the body, through which AddEdge finds edges
  // to share.
  face->body_ = body_;
  MarkChanged();
  return face;
}

// Within a body, an edge on the same curve with the same ends is used again instead of made twice,
// and this is how neighbouring faces come to share it. A domain outside a body always gets a new
// edge.
VekEdge* VekDomain::AddEdge(VekCurve* curve, const VekCrvParam& start, const VekCrvParam& end, short orientation) {
  if (dimension_ != 1) VekGeometricObjectsInputError::Raise("A domain of faces takes no edge");
  VekGeoFactory* const factory = GetContainer(1, VekOzmImplicit);
  if (!VekCreation::Belongs(factory, curve)) return nullptr;
  VekCreation::RequireFinite({start.GetParam(), end.GetParam()});
  orientation = orientation < 0 ? -1 : 1;
  const double epsilon = GetToleranceObject().Epsg();
  const auto same = [epsilon](const VekCrvParam& a, const VekCrvParam& b) { return std::fabs(a - b) <= epsilon; };
  // The lower parameter is the same from whichever end the edge is given, so it can serve as the
  // key of the search.
  const double low = std::min(start.GetParam(), end.GetParam());
  VekEdge* edge = nullptr;
  if (body_) {
    const VekBody::Edges& edges = body_->GetEdges();
    // Looks through the entries of this curve whose lower end is within epsilon: for low = 2 and
    // epsilon = 0.01, from 1.99 to 2.01. Edges from 2 to 5 and from 2 to 7 both lie there, so the
    // two ends are compared as well.
    for (auto at = edges.lower_bound({curve, low - epsilon});
         !edge && at != edges.end() && at->first.first == curve && at->first.second <= low + epsilon; ++at) {
      // A null entry remains when an earlier call had entered its place but then failed to make
      // the edge.
      if (!at->second) continue;
      VekCrvParam from, to;
      at->second->GetParams(from, to);
      if (same(from, start) && same(to, end)) {
        edge = at->second;
      } else if (same(from, end) && same(to, start)) {  // given from its other end
        edge = at->second;
        // If the body has an edge from 2 to 5 and 5 to 2 is asked for with orientation 1, the same
        // edge is entered with -1.
        orientation = static_cast<short>(-orientation);
      }
    }
  }
  // The place in the table is taken before the edge is made, so that no allocation for it can fail
  // afterwards. The pointer stays valid, since a multimap does not move its entries.
  VekEdge** const place = body_ && !edge ? &body_->GetEdges().emplace(std::pair(curve, low), nullptr)->second : nullptr;
  AppendMade(members_, [&] {
    if (!edge) edge = VekMakeGeometry<VekEdge>(factory, curve, start, end);
    return Member{edge, orientation};
  });
  if (place) *place = edge;
  // The table of faces around edges is out of date now, and the next question starts with a plain
  // walk again. AddFace and AddLoop can do without this, as what they add has no edges yet.
  if (body_) body_->facesOfEdges_.Take(), body_->wasAsked_ = false;
  MarkChanged();
  return edge;
}

void VekDomain::GetBoundingBox(VekMathBox& box) const {
  // The caller's box may hold something, and AddInside only enlarges. A domain without cells
  // leaves the box empty.
  box.SetEmpty();
  for (const Member& member : members_) box.AddInside(member.cell->GetBox());
}
void VekDomain::Write(VekGeometryWriter& out) const {
  out.Int(dimension_);
  out.Int(outer_);
  out.Int(GetNumberOfCells());
  for (const Member& member : members_) {
    out.Reference(member.cell);
    out.Int(member.orientation);
  }
}
// Cells are parts, so a copy of the domain gets cells of its own.
void VekDomain::VisitReferences(VekReferenceVisitor& visitor) const {
  for (const Member& member : members_) visitor.Part(member.cell);
}

static VekGeometry* ReadDomain(VekGeometryReader& in) {
  const int dimension = in.Int(1, 2), outer = in.Int(0, 1), count = in.Count(0, 8);
  std::vector<VekDomain::Member> members;
  for (int i = 0; i < count; ++i) {
    VekCell* const cell = in.Reference<VekCell>();
    // GetNeighbour and GetEnd cast the cells of a loop to edges without a test, so a cell of
    // another kind has to be stopped here.
    in.Require(cell->IsATypeOf(dimension == 1 ? VekEdge::kType : VekFace::kType), "a cell of a wrong dimension");
    const int orientation = in.Int(-1, 1);
    // 0 lies within the bounds just read, but GetEdgeOrientation returns it for an edge that is
    // not on the face.
    in.Require(orientation != 0, "a cell without orientation");
    members.push_back({cell, static_cast<short>(orientation)});
  }
  return in.Make<VekDomain>(dimension, outer, std::move(members));
}
static const VekGeometryKind domainKind(VekDomain::kType, "VekDomain", &ReadDomain);

// --- faces

VekFace::VekFace(VekGeoFactory* holder, VekSurface* surface, const VekSurLimits& limits, short orientation,
                 std::vector<VekGeometryUse<VekDomain>> loops)
    : VekCell(holder), surface_(surface), limits_(limits), orientation_(orientation), loops_(std::move(loops)) {}

VekSurface* VekFace::GetSurface(short* orientation) const {
  if (orientation) *orientation = orientation_;
  return surface_;
}
VekDomain* VekFace::GetLoop(int rank) const {
  return rank >= 1 && rank <= GetNumberOfLoops() ? loops_[static_cast<size_t>(rank - 1)].Get() : nullptr;
}
// The flag is stored as 0 or 1 because Close adds the flags up to count the outer loops.
VekDomain* VekFace::AddLoop(int outer) {
  VekDomain* loop = nullptr;
  AppendMade(loops_, [&] {
    return loop = VekMakeGeometry<VekDomain>(GetContainer(1, VekOzmImplicit), 1, outer != 0 ? 1 : 0,
                                             std::vector<VekDomain::Member>());
  });
  loop->body_ = body_;
  MarkChanged();
  return loop;
}
// Returns the orientation of the first use found. An edge that a face uses twice, as along a seam,
// may have the opposite one at its second use. 0 means that no loop has the edge.
short VekFace::GetEdgeOrientation(const VekEdge* edge) const {
  for (const VekDomain* const loop : loops_)
    for (const VekDomain::Member& member : loop->members_)
      if (member.cell.Get() == edge) return member.orientation;
  return 0;
}
// Occurrences count from 1. An edge curve can be asked for a further curve on the same surface,
// while other curves offer just one and give null for a higher occurrence.
VekPCurve* VekFace::GetPCurve(const VekEdge* edge, int occurrence) const {
  VekCurve* const curve = edge ? edge->GetCurve() : nullptr;
  if (!curve || occurrence < 1) return nullptr;
  if (curve->IsATypeOf(VekEdgeCurve::kType)) return static_cast<VekEdgeCurve*>(curve)->GetCurveOn(surface_, occurrence);
  return occurrence == 1 ? curve->GetPCurve(surface_) : nullptr;
}
// Adding the count keeps the index from going below 0: with 4 edges, the step -1 from index 0
// gives (0 - 1 + 4) % 4 = 3, the last edge. In a loop of one edge, that edge is its own neighbour.
// An edge used twice is taken at its first place.
VekEdge* VekFace::GetNeighbour(const VekEdge* edge, int step) const {
  for (const VekDomain* const loop : loops_) {
    const int count = loop->GetNumberOfCells();
    for (int i = 0; i < count; ++i)
      if (loop->GetCell(i + 1) == edge) return static_cast<VekEdge*>(loop->GetCell((i + step + count) % count + 1));
  }
  return nullptr;
}
VekEdge* VekFace::GetNextEdge(const VekEdge* edge) const { return GetNeighbour(edge, 1); }
VekEdge* VekFace::GetPreviousEdge(const VekEdge* edge) const { return GetNeighbour(edge, -1); }
// GetBoundingBox relies on this test before it uses the surface, which may be null.
int VekFace::IsExcludedFromSampling() const { return !surface_ || limits_.IsEmpty(); }

void VekFace::GetBoundingBox(VekMathBox& box) const {
  if (IsExcludedFromSampling())
    box.SetEmpty();
  else
    surface_->GetBoundingBox(limits_, box);
}
void VekFace::Write(VekGeometryWriter& out) const {
  out.Reference(surface_);
  // Limits are left out without a surface, and ReadFace makes the same distinction. If one side
  // changed alone, all later fields would be misread.
  if (surface_) out.Limits(limits_);
  out.Int(orientation_);
  out.Int(GetNumberOfLoops());
  for (const VekDomain* const loop : loops_) out.Reference(loop);
}
// Copies in the same container share the surface but get loops of their own. A null surface is
// passed on, too, as visitors ignore it.
void VekFace::VisitReferences(VekReferenceVisitor& visitor) const {
  visitor.Basis(surface_);
  for (const VekDomain* const loop : loops_) visitor.Part(loop);
}

// Serves faces and bodies. It does not look at the dimension: a body takes both kinds, and
// ReadFace tests its loops itself.
static std::vector<VekGeometryUse<VekDomain>> ReadDomains(VekGeometryReader& in) {
  const int count = in.Count(0, 4);
  std::vector<VekGeometryUse<VekDomain>> domains;
  for (int i = 0; i < count; ++i) domains.emplace_back(in.Reference<VekDomain>());
  return domains;
}
static VekGeometry* ReadFace(VekGeometryReader& in) {
  // Here the reference may be null, which stands for a face without a surface.
  VekSurface* const surface = in.Reference<VekSurface>(true);
  const VekSurLimits limits = surface ? in.Limits(surface) : VekSurLimits();
  const int orientation = in.Int(-1, 1);
  in.Require(orientation != 0, "a face without orientation");
  std::vector<VekGeometryUse<VekDomain>> loops = ReadDomains(in);
  for (const VekDomain* const loop : loops) in.Require(loop->GetDimension() == 1, "a loop that holds no edges");
  return in.Make<VekFace>(surface, limits, static_cast<short>(orientation), std::move(loops));
}
static const VekGeometryKind faceKind(VekFace::kType, "VekFace", &ReadFace);

// --- bodies

VekBody::VekBody(VekGeoFactory* holder, std::vector<VekGeometryUse<VekDomain>> domains)
    : VekGeometry(holder), domains_(std::move(domains)) {
  TellCells(this);
}
// Domains can outlive the body if others hold them, so their bare pointers to it are cleared. The
// list still exists at this point, since members are destroyed after the destructor's own code.
VekBody::~VekBody() { TellCells(nullptr); }

// Sets the pointer to the body in domains, their faces and the loops of these. Edges get none,
// which is why GetFaces of an edge takes the body as an argument.
void VekBody::TellCells(VekBody* body) {
  for (VekDomain* const domain : domains_) {
    domain->body_ = body;
    for (const VekDomain::Member& member : domain->members_) {
      if (!member.cell->IsATypeOf(VekFace::kType)) continue;
      VekFace* const face = static_cast<VekFace*>(member.cell.Get());
      face->body_ = body;
      for (VekDomain* const loop : face->loops_) loop->body_ = body;
    }
  }
}

// The table is made at the first request. Later edges are entered by AddEdge, so it is not built
// again.
VekBody::Edges& VekBody::GetEdges() {
  if (edges_) return *edges_;
  auto edges = std::make_unique<Edges>();
  for (const VekDomain* const domain : domains_) {
    VekListPtrVekCell cells;
    domain->GetAllCells(1, cells);
    for (int i = 1; i <= cells.Size(); ++i) {
      VekEdge* const edge = static_cast<VekEdge*>(cells[i]);
      VekCrvParam start, end;
      edge->GetParams(start, end);
      edges->emplace(std::pair(edge->GetCurve(), std::min(start.GetParam(), end.GetParam())), edge);
    }
  }
  // Stored only when complete, so an exception on the way leaves no partial table behind.
  edges_ = std::move(edges);
  return *edges_;
}

VekDomain* VekBody::GetDomain(int rank) const {
  return rank >= 1 && rank <= GetNumberOfDomains() ? domains_[static_cast<size_t>(rank - 1)].Get() : nullptr;
}
void VekBody::GetDomains(int dimension, VekListPtrVekDomain& domains) const {
  for (VekDomain* const domain : domains_)
    if (domain->GetDimension() == dimension) domains.Append(domain);
}
void VekBody::GetFaces(VekListPtrVekFace& faces) const {
  for (const VekDomain* const domain : domains_)
    for (const VekDomain::Member& member : domain->members_)
      if (member.cell->IsATypeOf(VekFace::kType)) faces.Append(static_cast<VekFace*>(member.cell.Get()));
}
// The first question walks through all faces, because a table would not pay for a single one. From
// the second on, a table for all edges is made once and looked up. Both ways append the faces in
// the order of GetFaces.
void VekBody::GetFacesAround(const VekEdge* edge, VekListPtrVekFace& faces) const {
  VekListPtrVekFace all;
  // The exchange sets the flag and tests its old value in one step, so one caller alone takes the
  // plain walk.
  if (!wasAsked_.exchange(true)) {
    GetFaces(all);
    for (int i = 1; i <= all.Size(); ++i)
      if (all[i]->GetEdgeOrientation(edge) != 0) faces.Append(all[i]);
    return;
  }
  const FacesOfEdges& known = facesOfEdges_.Get([&] {
    auto made = std::make_unique<FacesOfEdges>();
    GetFaces(all);
    for (int i = 1; i <= all.Size(); ++i)
      for (const VekDomain* const loop : all[i]->loops_)
        for (const VekDomain::Member& member : loop->members_) {
          std::vector<VekFace*>& around = (*made)[static_cast<const VekEdge*>(member.cell.Get())];
          // Faces are handled one after the other, so comparing with the last entry is enough to
          // list a face once even if it uses the edge twice.
          if (around.empty() || around.back() != all[i]) around.push_back(all[i]);
        }
    return made;
  });
  if (const auto found = known.find(edge); found != known.end())
    for (VekFace* const face : found->second) faces.Append(face);
}
// Every dimension other than 1 makes a domain of faces.
VekDomain* VekBody::AddDomain(int dimension) {
  VekDomain* domain = nullptr;
  AppendMade(domains_, [&] {
    return domain = VekMakeGeometry<VekDomain>(GetContainer(1, VekOzmImplicit), dimension == 1 ? 1 : 2, 0,
                                               std::vector<VekDomain::Member>());
  });
  domain->body_ = this;
  MarkChanged();
  return domain;
}

namespace {

// The place where a loop enters (false) or leaves (true) one of its edges, and how far the edge's curves lie apart.
VekMathPoint GetEnd(const VekDomain* loop, int rank, bool leaves, double& gap) {
  short orientation = 1;
  const VekEdge* const edge = static_cast<const VekEdge*>(loop->GetCell(rank, &orientation));
  VekCrvParam start, end;
  edge->GetParams(start, end);
  const VekCurve* const curve = edge->GetCurve();
  // The gap only grows, so over two calls it ends as the largest of the caller's start value and
  // the gaps of both edges.
  if (curve->IsATypeOf(VekEdgeCurve::kType)) gap = std::max(gap, static_cast<const VekEdgeCurve*>(curve)->GetMaxGap());
  // An edge used backwards is left at its start: with orientation -1 and leaves = true the
  // comparison is false, which selects start.
  return curve->EvalPoint((orientation > 0) == leaves ? end : start);
}

// Counts the joints of a loop at which two successive edges do not meet. A loop without edges
// counts as one fault.
int CountOpenings(const VekDomain* loop, double resolution) {
  const int count = loop->GetNumberOfCells();
  int faults = count == 0;
  for (int rank = 1; rank <= count; ++rank) {
    double gap = resolution;
    // After the last edge comes the first: with 4 edges, rank 4 is compared with 4 % 4 + 1 = 1. A
    // single edge is compared with itself and thus has to be closed. Both calls may raise the gap,
    // so the comparison has to come after them.
    const VekMathPoint left = GetEnd(loop, rank, true, gap), entered = GetEnd(loop, rank % count + 1, false, gap);
    faults += left.DistanceTo(entered) > gap;
  }
  return faults;
}

}  // namespace

// Returns the number of faults, 0 if none was found, and changes nothing in the body. The joints
// are tested within each loop; whether faces meet along common edges is not looked at.
int VekBody::Close() {
  const double resolution = GetToleranceObject().Resolution();
  int faults = 0;
  for (const VekDomain* const domain : domains_)
    if (domain->GetDimension() == 1) faults += CountOpenings(domain, resolution);
  VekListPtrVekFace faces;
  GetFaces(faces);
  for (int i = 1; i <= faces.Size(); ++i) {
    int outer = 0;
    for (int loop = 1; loop <= faces[i]->GetNumberOfLoops(); ++loop) {
      outer += faces[i]->GetLoop(loop)->IsOuter();
      faults += CountOpenings(faces[i]->GetLoop(loop), resolution);
    }
    // Exactly one loop must be the outer one, so a face without loops counts as a fault, too.
    faults += outer != 1;
  }
  return faults;
}

void VekBody::GetBoundingBox(VekMathBox& box) const {
  box.SetEmpty();
  for (const VekDomain* const domain : domains_) box.AddInside(domain->GetBox());
}
void VekBody::Write(VekGeometryWriter& out) const {
  out.Int(GetNumberOfDomains());
  for (const VekDomain* const domain : domains_) out.Reference(domain);
}
void VekBody::VisitReferences(VekReferenceVisitor& visitor) const {
  for (const VekDomain* const domain : domains_) visitor.Part(domain);
}

static VekGeometry* ReadBody(VekGeometryReader& in) { return in.Make<VekBody>(ReadDomains(in)); }
static const VekGeometryKind bodyKind(VekBody::kType, "VekBody", &ReadBody);
