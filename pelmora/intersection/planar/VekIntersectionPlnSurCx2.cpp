// The options of the intersection of a plane with a surface, and its run.

#include "VekIntersectionPlnSurCx2.h"

#include <algorithm>
#include <cmath>

#include "VekCylinder.h"
#include "VekDebugTrace.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathPlane.h"
#include "VekOzmOutput.h"
#include "VekOzmnull.h"
#include "VekPConic.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekReportIf.h"
#include "VekSetOfSurParams.h"
#include "VekSubdCheckTrace.h"
#include "VekSurSurInits.h"
#include "VekSurSurSearch.h"
#include "VekSurSurState.h"
#include "VekTabulatedCylinder.h"
#include "pelmora/analysis/VekCheckGeometry.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/intersection/IsSurfaceIntersecting.h"
#include "pelmora/intersection/VekCheckIntCurve.h"
#include "pelmora/projection/VekCanonicalProjectionCrvSur.h"

// A nonzero `invert` puts the plane first. planeSide_ must agree with the order passed to the base
// class, because everything below finds the plane and the surface through it.
VekIntersectionPlnSurCx2::VekIntersectionPlnSurCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                   VekSurface* plane, VekSurface* surface, short invert)
    : VekIntersectionSurSurWithInits(factory, configuration, invert ? plane : surface, invert ? surface : plane),
      planeSide_(invert ? 0 : 1) {
  inits_->converges = true;
}

VEK_CLASS_RECORD(VekIntersectionPlnSurCx2, VekIntersectionSurSurWithInits)

VekSurface* VekIntersectionPlnSurCx2::GetPlane() const { return state_->surfaces[planeSide_]; }
VekSurface* VekIntersectionPlnSurCx2::GetSurface() const { return state_->surfaces[1 - planeSide_]; }

// Projects the point onto the plane's frame and converts the two coordinates with the plane's own
// maps, since its parameters need not be lengths. The point may lie off the plane; its foot is
// what counts. The parameter is created by the operand itself, not by its basic surface.
VekSurParam VekIntersectionPlnSurCx2::LocateOnPlane(const VekMathPoint& point) const {
  const auto& plane = *static_cast<const VekPlane*>(GetPlane()->GetBasicSurface());
  VekMathPlane frame;
  double x, y;
  plane.GetPlane(frame);
  frame.Project(point, x, y);
  return GetPlane()->CreateParam(plane.GetMap(1).ToParameter(x), plane.GetMap(2).ToParameter(y));
}

// --- Before a run

void VekIntersectionPlnSurCx2::SetSurface(VekSurface* plane) {
  // Without a plane the operator stays as it was, results included.
  if (!VekIsGiven(plane)) return VekOzmnull();
  if (!plane->GetBasicSurface()->IsATypeOf(VekPlane::kType))
    VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSurface", "SetSurface", "VekIntersectionPlnSur");
  // Results of the former plane would not fit the new one.
  Reset();
  state_->surfaces[planeSide_] = plane, state_->locked[planeSide_] = plane;
  VekSurLimits& limits = state_->limits[planeSide_];
  double low[2], high[2];
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  // Limits the caller has held keep their numbers but must refer to the new plane. Otherwise the
  // plane's own limits replace those of its predecessor.
  limits =
      holdsPlane_ ? VekSurLimits(low[0], low[1], high[0], high[1], plane->GetParamReference()) : plane->GetLimits();
}

void VekIntersectionPlnSurCx2::HoldDomain(VekSurLimits* first, VekSurLimits* second) {
  VekIntersectionSurSurWithInits::HoldDomain(first, second);
  // Once set, the flag stays: a later call that passes null for the plane does not clear it.
  holdsPlane_ |= (planeSide_ == 0 ? first : second) != nullptr;
}

void VekIntersectionPlnSurCx2::ReachBoundaryOf(int side) {
  if (side != 0 && side != 1) VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "VekSurface", "ReachBoundaryOf");
  VekIntersectionSurSurWithInits::ReachBoundaryOf(side);
}

void VekIntersectionPlnSurCx2::SetStartingPoints(const VekSetOfSurParams& onFirst, const VekSetOfSurParams& onSecond,
                                                 const VekIntersectionSign* signs, const double* tangents,
                                                 uchar searchLoops) {
  if (!GetPlane() || !GetSurface()) return VekOzmnull();
  // Copies, because the parameters on the plane are overwritten below.
  VekSetOfSurParams sets[2] = {onFirst, onSecond};
  const int n = sets[0].GetNumberOfParams();
  // The parameters given on the plane are replaced by the projection of the surface point, so both
  // refer to one place in space. Sets of different lengths go to the base class unchanged.
  if (n == sets[1].GetNumberOfParams())
    for (int i = 0; i < n; ++i)
      sets[planeSide_].Set(i, LocateOnPlane(GetSurface()->EvalPoint(sets[1 - planeSide_].Get(i))));
  // Without signs both pointers are null, the range is empty, and signs from an earlier call are
  // dropped.
  if (n > 0) givenSigns_.assign(signs, signs ? signs + n : signs);
  // The base class gets the deformation signs as Exit, while givenSigns_ keeps what the caller
  // said.
  std::vector<VekIntersectionSign> asked = givenSigns_;
  for (VekIntersectionSign& sign : asked)
    if (sign == VekIntersectionSignNegativeDeformation || sign == VekIntersectionSignPositiveDeformation)
      sign = VekIntersectionSignExit;
  VekIntersectionSurSurWithInits::SetStartingPoints(sets[0], sets[1], asked.empty() ? nullptr : asked.data(), tangents,
                                                    searchLoops);
  state_->searchesLoops = searchLoops;
}

// --- The run

void VekIntersectionPlnSurCx2::Reset() {
  VekIntersectionSurSurWithInits::Reset();
  // The cached conics are found by the index of their curve, so they must go together with the
  // curves.
  canonical_.clear();
}

// Has three answers: 0 rules an intersection out, -1 means that `implicit` has no implicit
// equation and nothing can be said. Callers must therefore compare with 0 and not treat the result
// as a truth value.
int VekIntersectionPlnSurCx2::MayIntersectInBox(const VekSurface* implicit, const VekSurface* other,
                                                const VekSurLimits* limits, const VekMathBox& box, double resolution) {
  if (VekReportIf(!implicit || !other)) return 0;
  if (!implicit->GetBasicSurface()->GetImplicitEquation()) return -1;
  const VekSurLimits own = other->GetLimits();
  return IsImplicitIntersecting(nullptr, implicit, other, limits ? limits : &own, {}, box, resolution);
}

bool VekIntersectionPlnSurCx2::IsBoxEmpty() const {
  // An empty search box stands for no restriction, not for a search without room.
  if (state_->searchBox.IsEmpty()) return false;
  const double resolution = GetFactory()->GetResolution();
  VekMathBox box = state_->searchBox;
  box.Inflate(resolution);
  // A quick test for runs without starting points: the box of the limited surface, cut with the
  // search box, must still meet the plane. Both boxes are inflated by the resolution, so that a
  // mere touch is not lost.
  if (!inits_->isGuided) {
    VekMathPlane plane;
    static_cast<const VekPlane*>(GetPlane()->GetBasicSurface())->GetPlane(plane);
    VekMathBox surface = GetSurface()->GetBoundingBox(state_->limits[1 - planeSide_]);
    surface.Inflate(resolution);
    surface.SetToIntersection(box);
    if (surface.IsEmpty() || !surface.IsIntersecting(plane)) return true;
  }
  // Each operand in turn serves as the implicit one. A -1 leaves the question open, so only a
  // clear 0 from either direction ends the run.
  for (const int side : {0, 1})
    if (MayIntersectInBox(state_->surfaces[1 - side], state_->surfaces[side], &state_->limits[side], box, resolution) ==
        0)
      return true;
  return false;
}

// Steep rulings come near the borders of the plane, and a surface that lies in the plane covers its border: both are
// given some room.
void VekIntersectionPlnSurCx2::WidenLimits() {
  constexpr double kWide = 1000, kNarrow = 100, kSteepSine = 0.84147098480789650665;  // of 1 radian
  const double resolution = GetFactory()->GetResolution();
  const VekSurface* const basic = GetSurface()->GetBasicSurface();
  VekMathPlane frame;
  static_cast<const VekPlane*>(GetPlane()->GetBasicSurface())->GetPlane(frame);
  VekSurLimits &onPlane = state_->limits[planeSide_], &onSurface = state_->limits[1 - planeSide_];
  const auto widen = [](VekSurLimits& limits, double u, double v) {
    double low[2], high[2];
    limits.GetExtremities(low[0], low[1], high[0], high[1]);
    limits = VekSurLimits(low[0] - u, low[1] - v, high[0] + u, high[1] + v, limits.GetReference());
  };
  VekMathVector ruling;
  if (basic->IsATypeOf(VekCylinder::kType)) {
    VekMathAxis axis;
    static_cast<const VekCylinder*>(basic)->GetAxis(axis);
    // The product with the normal is the sine of the angle between axis and plane. At 60 degrees
    // it is 0.866 and the limits are widened; at 45 degrees it is 0.707 and they stay.
    if (std::fabs(axis.GetThirdDirection() * frame.GetNormal()) <= kSteepSine) return;
    // With a resolution of 0.001 this adds 1 on every side. The cylinder itself gets room in its
    // second parameter only.
    widen(onPlane, kWide * resolution, kWide * resolution);
    widen(onSurface, 0, kWide * resolution);
  } else if (basic->IsATypeOf(VekTabulatedCylinder::kType)) {
    static_cast<const VekTabulatedCylinder*>(basic)->GetDirection(ruling);
    // Here the plane alone is widened, and by a tenth of what a cylinder gets.
    if (std::fabs(ruling * frame.GetNormal()) > kSteepSine) widen(onPlane, kNarrow * resolution, kNarrow * resolution);
  } else if (holdsPlane_) {
    double low[2], high[2];
    onSurface.GetExtremities(low[0], low[1], high[0], high[1]);
    constexpr double kInside = 0.65;
    // The four corners and one point inside stand for the whole surface. The inner point catches a
    // surface whose corners lie in the plane while it bulges between them. In limits from 0 to 10
    // it lies at 6.5, off the middle.
    const double corners[5][2] = {{low[0], low[1]},
                                  {low[0], high[1]},
                                  {high[0], low[1]},
                                  {high[0], high[1]},
                                  {std::lerp(low[0], high[0], kInside), std::lerp(low[1], high[1], kInside)}};
    // Grown on a copy, so that the return on the first point off the plane leaves the limits
    // untouched.
    VekSurLimits covered = onPlane;
    for (const double* corner : corners) {
      const VekMathPoint p = GetSurface()->EvalPoint(GetSurface()->CreateParam(corner[0], corner[1]));
      if (frame.DistanceTo(p) >= resolution) return;
      covered.AddInside(LocateOnPlane(p));
    }
    // Extra room is given only if some point lay outside the limits; a surface well inside the
    // plane changes nothing.
    if (covered != onPlane) widen(covered, kWide * resolution, kWide * resolution);
    onPlane = covered;
  }
}

void VekIntersectionPlnSurCx2::Run2() {
  // The destructor restores the limits on every way out, also on the early returns and on an
  // exception.
  struct KeptLimits {  // widened ones count for this run alone
    explicit KeptLimits(VekSurSurState& state) : state(state), limits{state.limits[0], state.limits[1]} {}
    ~KeptLimits() { std::copy_n(limits, 2, state.limits); }
    VekSurSurState& state;
    const VekSurLimits limits[2];
  } const kept(*state_);
  // Comes before the widening, so the box is tested against the limits as the caller set them.
  if (IsBoxEmpty()) return;
  if (extrapolates_) WidenLimits();
  // The fast way is tried only without starting points. If it returns false, the general search of
  // the base class takes over.
  if (!inits_->isGuided && FastPlnSur()) return;
  VekIntersectionSurSurWithInits::Run2();
  // Needs the curves of the run above, since loops that these already cover are to be skipped.
  if (inits_->isGuided && state_->searchesLoops && state_->regions.empty()) FindLoopSolutions();
}

// Sections across a cylinder are circles from starting points, too, and run with their angle.
int VekIntersectionPlnSurCx2::CleanSolutions() {
  // FindLoopSolutions calls this once more after adding its curves, so it must bear being repeated
  // on curves already treated.
  const int done = VekIntersectionSurSurWithInits::CleanSolutions();
  if (!inits_->isGuided || !GetSurface()->GetBasicSurface()->IsATypeOf(VekCylinder::kType)) return done;
  for (const VekSurSurCurveRef& curve : state_->curves) curve->TakeCircles();
  TurnCurvesToCircles();
  return done;
}

// Besides the curves from the starting points: closed curves that none of them lies on, and contacts.
void VekIntersectionPlnSurCx2::FindLoopSolutions() {
  const VekSurSurPair& pair = *RequireWidePair();
  // Curves from this index on are new; the marks set below never touch those from the starting
  // points.
  const size_t before = state_->curves.size();
  for (const VekSurSurSearch::Find& find : RequireSearch().FindTurns()) {
    VekSurSurResultPoint* const start = StorePointSolution(find.x, PtBothWays, InitLoop);
    // Covered are also places on open curves found earlier in this loop, which stay in the list
    // until the end for this purpose.
    if (!start || IsCovered(start, false)) continue;
    double tangents[4 * 3];
    int n = 0;
    ComputeMarchingTangent(find.x, n, tangents);
    // Without a tangent there is no direction to march in, and the stored point remains as a
    // contact.
    if (n == 0) continue;
    ReverseTangent(start, find.x, tangents);
    const size_t first = state_->curves.size();
    SingleComponentMarching(start, 0, 0);
    // A start that marching left without any status is rejected, so that it does not pass for a
    // contact.
    if (!start->HasAnyStatus()) start->SetStatus(VekSurSurResultPoint::Rejected);
    for (size_t i = first; i < state_->curves.size(); ++i) {
      double ends[2][4];
      state_->curves[i]->GetExtremities(ends[0], ends[1]);
      // Only closed curves are wanted. An open one gets the provisional mark 2 instead of going at
      // once; otherwise the next find on it would be marched again.
      if (!pair.IsSamePlace(ends[0], ends[1])) state_->curves[i]->_RemovalMark = 2;  // still covers later starts
    }
  }
  // With all finds treated, the provisional marks become real ones and the open curves can be
  // removed.
  for (size_t i = before; i < state_->curves.size(); ++i)
    if (state_->curves[i]->_RemovalMark == 2) state_->curves[i]->_RemovalMark = 1;
  RemoveRedundantCurves();
  state_->search.reset();
  // Cleaning and indexes follow the removal, because the list of curves has changed since the run
  // computed them.
  CleanSolutions();
  ComputeIndexes();
}

// --- Results

int VekIntersectionPlnSurCx2::GetNumberOfCurveSolutions() {
  VekGetDebugTrace() << " WARNING : use GetNumberOfCurves method instead of"
                     << " GetNumberOfCurvesSolutions \n";
  return GetNumberOfCurves();
}

int VekIntersectionPlnSurCx2::GetTangentDiagnostic(int* gap) {
  if (gap) *gap = 0;
  return 0;
}

// The conic that the current curve must be, given its surfaces. Null when the curve is a conic already, or is none.
std::unique_ptr<VekCanonicalProjectionCrvSur> VekIntersectionPlnSurCx2::RecogniseConic() {
  // Working geometry, unless the caller has read it.
  VekPCurve* const marched = state_->curves[static_cast<size_t>(state_->curve)]->GetPCurve(planeSide_, 0);
  // Straight lines and curves that already are conics need no recognition.
  if (!marched || marched->IsATypeOf(VekPLine::kType) || dynamic_cast<const VekPConic*>(marched)) return nullptr;
  std::unique_ptr<VekCanonicalProjectionCrvSur> conic(
      VekCreateCanonicalProjection(GetFactory(), state_->configuration.Get(), marched, GetPlane()));
  conic->SetSupports(GetPlane(), GetSurface());
  conic->Run();
  // NextCurve also makes the first result the current one, so callers can read it from the
  // returned object directly.
  return conic->NextCurve() ? std::move(conic) : nullptr;
}

// Finds the conic on the plane for the current curve at the first request and keeps it. Null means
// that canonical curves are not wanted or that the curve is no conic.
VekPCurve* VekIntersectionPlnSurCx2::GetCanonicalPCurve() {
  CheckIndexCurve("GetPCurve");
  if (!isCanonicalOnPlane_) return nullptr;
  // Brings the cache to one slot per curve; new slots are null, which stands for not yet found.
  canonical_.resize(state_->curves.size());
  VekPCurve*& known = canonical_[static_cast<size_t>(state_->curve)];
  // A failure leaves the slot null, so the recognition runs again at the next call.
  if (!known)
    if (const auto conic = RecogniseConic()) known = conic->GetPCurve();
  return known;
}

VekCurve* VekIntersectionPlnSurCx2::GetCurve() {
  CheckIndexCurve("GetCurve");
  const VekSurface* const basic = GetSurface()->GetBasicSurface();
  // Only sections of spheres and tori are tried as conics in space. This result is not cached:
  // each call repeats the recognition, and if it yields no curve, that of the base class is
  // returned.
  if (basic->IsATypeOf(VekSphereType) || basic->IsATypeOf(VekTorusType))
    if (const auto conic = RecogniseConic())
      if (VekCurve* curve = conic->GetCurve()) return curve;
  return VekIntersectionSurSurWithInits::GetCurve();
}

VekPCurve* VekIntersectionPlnSurCx2::GetPCurve(int side) {
  // Only the side of the plane can have a canonical curve; the other always comes from the base
  // class.
  VekPCurve* const canonical = side == planeSide_ ? GetCanonicalPCurve() : nullptr;
  return canonical ? canonical : VekIntersectionSurSurWithInits::GetPCurve(side);
}

VekPCurve* VekIntersectionPlnSurCx2::GetPCurve(VekSurface* surface) {
  // After this check the surface is one of the two operands, so whatever is not the plane must be
  // the other.
  CheckIndexCurve("GetPCurve"), CheckOperand(surface, "GetPCurve");
  return GetPCurve(surface == GetPlane() ? planeSide_ : 1 - planeSide_);
}

VekEdgeCurve* VekIntersectionPlnSurCx2::MakeEdgeCurve() {
  // Pairs the conic on the plane with the base class's curve on the surface, in the order of the
  // operands. Without a conic, or if the factory returns null, the edge curve of the base class
  // serves.
  VekPCurve* const canonical = GetCanonicalPCurve();
  if (canonical) {
    VekPCurve* const other = VekIntersectionSurSurWithInits::GetPCurve(1 - planeSide_);
    VekGeoFactoryProtected* const factory = VekGeoFactoryProtected::GetFactoryProtectedInterface(GetFactory());
    if (VekEdgeCurve* edge =
            planeSide_ == 0 ? factory->CreateIntCurve(canonical, other) : factory->CreateIntCurve(other, canonical))
      return edge;
  }
  return VekIntersectionSurSurWithInits::GetEdgeCurve();
}

VekEdgeCurve* VekIntersectionPlnSurCx2::GetEdgeCurve() {
  VekEdgeCurve* const edge = MakeEdgeCurve();
  if (GetCheckGeometry() == 0) VekSubdCheckTrace().Apply();
  // Checked whichever way the edge was made; a null edge is returned as it is.
  if (edge) VekCheckIntCurve(edge, state_->configuration.Get());
  return edge;
}
