// Which line or conic curves are in truth: the routes to the answer, and what is handed out.

#include "pelmora/recognition/VekCurveToCanonic.h"

#include <algorithm>
#include <cmath>

#include "VekCircle.h"
#include "VekCurveToCanonic_Samples.h"
#include "VekEdgeCurve.h"
#include "VekEdgeCurveIterator.h"
#include "VekEllipse.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekHoldsBetween.h"
#include "VekLine.h"
#include "VekMathSetOfPoints.h"
#include "VekOzmVersionLevels.h"
#include "VekPCircle.h"
#include "VekPEllipse.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekReportIf.h"
#include "VekSpreadOverArcs.h"
#include "VekTolerance.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/framework/VekRequireFinite.h"

VEK_CLASS_RECORD(VekCurveToCanonic, VekCanonicalProjectionCrvSur)

VekCurveToCanonic::VekCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count,
                                     VekCurve** curves, const VekCrvParam* starts, const VekCrvParam* ends,
                                     VekSurface* support)
    : VekCanonicalProjectionCrvSur(factory, configuration, count > 0 ? VekGivenOrNull(curves[0]) : nullptr),
      support_(support) {
  // support_ keeps what the caller gave, while _TargetSurface may later be filled from a p-curve
  // of the edge.
  _TargetSurface = support;
  _NbInputCurves = count;
  tolerance_ = factory ? factory->GetResolution() : 0;
  // The pieces keep the order of the input. The first piece's start and the last piece's end are
  // later taken as the ends of the whole, so the curves must be given in running order.
  for (int i = 0; i < count; ++i) pieces_.push_back({VekGivenOrNull(curves[i]), starts[i], ends[i]});
  if (count == 1) _BaseLimits = VekCrvLimits(starts[0], ends[0], 1);
}

VekCurveToCanonic::VekCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekCurve* curve,
                                     const VekCrvLimits& limits, VekSurface* support)
    : VekCurveToCanonic(factory, configuration, 1, &curve, &limits.GetLow(), &limits.GetHigh(), support) {
  // From this level on, an edge curve handed in as a plain curve is also searched through its
  // members; before, it was treated like other curves.
  if (curve && curve->IsATypeOf(VekEdgeCurve::kType) &&
      GetOzmLevel(configuration, "VekCurveToCanonic") >= VekOzmVersionLevel_CurveToCanonic_EdgeCrv)
    edgeCurve_ = static_cast<VekEdgeCurve*>(curve);
}

VekCurveToCanonic::VekCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                     VekEdgeCurve* edgeCurve, VekPointOnEdgeCurve* start, VekPointOnEdgeCurve* end,
                                     VekSurface* support)
    : VekCanonicalProjectionCrvSur(factory, configuration, edgeCurve),
      support_(support),
      edgeCurve_(edgeCurve),
      edgeEnds_{start, end} {
  _TargetSurface = support;
  tolerance_ = factory ? factory->GetResolution() : 0;
  // With something missing, pieces_ stays empty, and RunOperator later reports that instead of
  // working on half an input.
  if (VekReportIf(!edgeCurve || !start || !end)) return;
  VekCrvParam ends[2];
  start->GetParam(edgeCurve, ends[0]);
  end->GetParam(edgeCurve, ends[1]);
  pieces_.push_back({edgeCurve, ends[0], ends[1]});
  _BaseLimits = VekCrvLimits(ends[0], ends[1], 1);
}

VekCurveToCanonic::~VekCurveToCanonic() { ForgetResults(); }

// Results that were handed out belong to the caller and stay in the factory; the others are
// removed here. It serves both the destructor and the start of a run, so a repeated run begins
// from nothing.
void VekCurveToCanonic::ForgetResults() {
  if (result_ && !isHandedOut_) GetFactory()->Remove(result_);
  if (presult_ && !isPHandedOut_) GetFactory()->Remove(presult_);
  result_ = nullptr, presult_ = nullptr;
  isHandedOut_ = isPHandedOut_ = false;
  found_ = Found::Nothing;
}

// The tolerance for circles follows from a certain level on; below it, _CircleTolerance keeps its
// own value.
void VekCurveToCanonic::SetTolerance(double tolerance) {
  tolerance_ = tolerance;
  if (GetOzmLevel(_Configuration, "VekCurveToCanonic::SetTolerance") >=
      VekOzmVersionLevel_VekCanonicalProjection_CircleTol)
    _CircleTolerance = tolerance;
}

// A requested type of 1 passes whatever the list holds; another must be named in it.
bool VekCurveToCanonic::Wants(std::initializer_list<unsigned> types) const {
  return requestedType_ == 1 || std::find(types.begin(), types.end(), requestedType_) != types.end();
}

// End 0 is the start of the first piece, any other value the end of the last one.
VekMathPoint VekCurveToCanonic::EvalEnd(int end) const {
  const Piece& piece = end == 0 ? pieces_.front() : pieces_.back();
  return piece.curve->EvalPoint(end == 0 ? piece.start : piece.end);
}

// The return value is 1 on all paths, also for bad input, so it says nothing about success;
// whether a line or conic was found shows in what GetResult and GetPResult return.
int VekCurveToCanonic::RunOperator() {
  ForgetResults();
  if (!GetFactory() || pieces_.empty() || (support_ && !VekIsGiven(support_)) ||
      std::any_of(pieces_.begin(), pieces_.end(), [](const Piece& piece) { return !VekIsGiven(piece.curve); })) {
    VekOzmnull();
    return 1;
  }
  for (const Piece& piece : pieces_) VekRequireFinite(*this, "VekCrvParam", piece.start, piece.end);
  // The order of the tests matters: the members are searched when there is an edge curve and no
  // look into the parameters is asked for, and the pieces are sampled when that search gave no
  // answer.
  if (!edgeCurve_ || looksInParameters_ || !FindAmongMembers()) RunOnPieces();
  return 1;
}

// When a member of an edge curve is a line or a circle, so is the edge. Returns whether the answer was found.
bool VekCurveToCanonic::FindAmongMembers() {
  VekCurve* candidate = nullptr;
  bool isLine = false;
  VekEdgeCurveIterator iterator(edgeCurve_);
  while (VekCurve* const member = iterator.Next()) {
    if (!member->IsATypeOf(VekPCurve::kType)) {
      if (!member->IsATypeOf(requestedType_)) continue;
      // A line takes precedence over a circle in either order: it replaces a circle found earlier,
      // and isLine keeps a later circle from replacing it.
      if (member->IsATypeOf(VekLine::kType))
        candidate = member, isLine = true;
      else if (member->IsATypeOf(VekCircle::kType) && !isLine)
        candidate = member;
      continue;
    }
    VekSurface* const surface = static_cast<VekPCurve*>(member)->GetSurface();
    // Without a support, the first p-curve on a plane supplies one. It remains set after this
    // search, so RunOnPieces and the p-result use it as well.
    if (!_TargetSurface && surface->GetBasicSurface()->IsATypeOf(VekPlaneType)) _TargetSurface = surface;
    if (surface != _TargetSurface) continue;
    // The edge already has a simple curve there, of another kind than the requested one.
    const bool wantsLine = requestedType_ == VekLine::kType || requestedType_ == VekPLine::kType;
    const bool wantsCircle = requestedType_ == VekCircle::kType || requestedType_ == VekPCircle::kType;
    // True with found_ still at Nothing: the question is settled, the answer is that there is no
    // such curve, and RunOnPieces is not tried.
    if ((wantsLine && member->IsATypeOf(VekPCircle::kType)) || (wantsCircle && member->IsATypeOf(VekPLine::kType)))
      return true;
  }
  if (candidate) {
    MakeMember(candidate, isLine);
    return true;
  }
  // A planar target is needed from here on, because the base class projects onto the plane
  // computed from it. Otherwise the pieces are examined.
  if (!HasPlanarTarget()) return false;
  ComputeMathPlaneFromSurface();
  VekCanonicalProjectionCrvSur::RunOperator();
  if (!NextCurve()) return false;
  found_ = Found::Conic;
  return true;
}

// Cuts the member to the part the input covers. The parameters are given on the edge, so they are
// converted to the member before it is evaluated.
void VekCurveToCanonic::MakeMember(VekCurve* member, bool isLine) {
  VekMathPoint ends[2];
  VekMathVector tangents[2];
  const VekCrvParam* const given[2] = {&pieces_[0].start, &pieces_[0].end};
  for (const int i : {0, 1}) {
    VekCrvParam on;
    edgeCurve_->GetEquivalentParam(*given[i], edgeCurve_, member, on);
    member->Eval(on, VekCrvEvalCommand::EvalUpToFirstDerivative, &ends[i], &tangents[i]);
    // Two reversals cancel: a member that opposes the edge, on a piece that runs backwards, gives
    // -1 * -1 = 1 and keeps its tangent.
    if (edgeCurve_->GetOrientation(member) * (pieces_[0].IsReversed() ? -1 : 1) < 0) tangents[i] = -tangents[i];
  }
  if (isLine) {
    lineEnds_[0] = ends[0], lineEnds_[1] = ends[1];
    found_ = Found::Line;
    return;
  }
  double first, second;
  VekMathPlane plane;
  if (!IsLogicalConic(member, second, first, plane, 0)) return;
  // Without a planar target the plane is chosen so that the arc runs counterclockwise in it. For
  // centre (0, 0, 0), normal (0, 0, 1) and start (1, 0, 0), the tangent (0, 1, 0) keeps the plane,
  // while (0, -1, 0) swaps its two directions and thereby turns the normal.
  if (HasPlanarTarget())
    ComputeMathPlaneFromSurface();
  else  // the arc then runs as the edge does
    _WorkPlane = (VekMathVector(plane.GetOrigin(), ends[0]) ^ tangents[0]) * plane.GetNormal() > 0
                     ? plane
                     : VekMathPlane(plane.GetOrigin(), plane.GetSecondDirection(), plane.GetFirstDirection());
  ProjectCanonical(first, second, plane, ends, tangents);
  found_ = Found::Conic;
}

void VekCurveToCanonic::RunOnPieces() {
  if (looksInParameters_ && _TargetSurface) {
    LookInParameters();
    return;
  }
  Samples samples(*this);
  const double small = _BaseCurve->GetToleranceObject().Epsg();
  const VekMathSetOfPoints points(samples.points.data(), static_cast<int>(samples.points.size()));
  // A planar target fixes the work plane; otherwise it is fitted to the samples, and the fit may
  // already show that they lie on a line.
  if (HasPlanarTarget()) {
    ComputeMathPlaneFromSurface();
  } else {
    const bool isWide = GetOzmLevel(_Configuration, "VekCurveToCanonic::RunMultiCurve") >=
                        VekOzmVersionLevel_CurveToCanonic_RunMultiCurve_CrvAffineSupportTol;
    VekMathPoint origin;
    VekMathVector d1, d2, d3;
    int kind = 0;
    double distance = 0;
    // Each call overwrites the origin, the directions and `kind`, so the last fit counts. The code
    // below reads kind 1 as a line along d1 and kind 2 as a plane through d1 and d2.
    const auto fit = [&](double tolerance) {
      points.ComputeAffineSpace(_BaseCurve->GetToleranceObject(), tolerance, nullptr, origin, d1, d2, d3, kind,
                                distance);
    };
    // At the wide level a tenth of the tolerance is allowed at first: a tolerance_ of 0.01 gives
    // 0.001, unless `small` is larger.
    fit(isWide ? std::max(small, 0.1 * tolerance_) : small);
    if (isWide && kind == 3) fit(tolerance_);  // control points with few decimals leave the plane by more than that
    const bool wantsLine = Wants({VekLine::kType});
    if (kind == 1 && !wantsLine) fit(small);  // a flat arc looks straight from afar
    if (kind == 1 && wantsLine) {
      FindLineAlong(samples, origin, d1);
      return;
    }
    // Samples that still look straight although no line is wanted, or that fill space, have no
    // plane to search in.
    if (kind != 2) return;
    _WorkPlane = VekMathPlane(origin, d1, d2);
  }
  // Fitted or given, the plane must hold the samples within the tolerance; otherwise projecting
  // them would hide how far they are from it.
  if (std::any_of(samples.points.begin(), samples.points.end(),
                  [this](const VekMathPoint& point) { return _WorkPlane.DistanceTo(point) > tolerance_; }))
    return;

  // A single plain curve is first left to the base class. If that finds something, the search ends
  // here even when the type is not wanted; if not, the samples are fitted below.
  if (pieces_.size() == 1 && !edgeCurve_) {
    VekCanonicalProjectionCrvSur::RunOperator();
    if (NextCurve()) {
      if (Wants({VekCircle::kType, VekEllipse::kType, VekConic::kType, VekPCircle::kType, VekPEllipse::kType}))
        found_ = Found::Conic;
      return;
    }
  }
  samples.Project(_WorkPlane, tolerance_);
  if (Wants({VekLine::kType, VekPLine::kType}) && FindLine(samples)) return;
  VekMathPoint ends[2];
  VekMathVector tangents[2];
  // The tangents at both ends are turned to the running direction of the input, so a piece with
  // reversed limits has its tangent negated.
  for (const int i : {0, 1}) {
    const Piece& piece = i == 0 ? pieces_.front() : pieces_.back();
    piece.curve->Eval(i == 0 ? piece.start : piece.end, VekCrvEvalCommand::EvalUpToFirstDerivative, &ends[i],
                      &tangents[i]);
    if (piece.IsReversed()) tangents[i] = -tangents[i];
  }
  // An ellipse is tried when a circle was not wanted or did not fit. It is tried for a wanted
  // circle too, and MakeResults later drops a curve whose type AcceptsType refuses.
  if ((Wants({VekCircle::kType, VekPCircle::kType}) && FindCircle(samples, ends, tangents)) ||
      (Wants({VekCircle::kType, VekEllipse::kType, VekConic::kType, VekPCircle::kType, VekPEllipse::kType}) &&
       FindEllipse(samples, ends, tangents)))
    found_ = Found::Conic;
}

// A p-curve of the support whose parameters run straight, and evenly enough for its points, becomes a p-line.
void VekCurveToCanonic::LookInParameters() {
  if (!Wants({VekPLine::kType})) return;
  const VekSurface* const basic = _TargetSurface->GetBasicSurface();
  // The basic surfaces are compared, so a p-curve on another surface object with the same basic
  // surface also qualifies.
  const auto isOnSupport = [&](const VekCurve* curve) {
    return curve->IsATypeOf(VekPCurve::kType) &&
           static_cast<const VekPCurve*>(curve)->GetSurface()->GetBasicSurface() == basic;
  };
  const VekPCurve* pcurve = nullptr;
  VekCrvParam start, end;
  if (edgeCurve_) {
    VekEdgeCurveIterator iterator(edgeCurve_);
    while (VekCurve* const member = iterator.Next())
      if (isOnSupport(member)) {
        pcurve = static_cast<VekPCurve*>(member);
        // The limits are known on the edge and have to be converted to the parameters of the
        // member that was chosen.
        edgeCurve_->GetEquivalentParam(pieces_[0].start, edgeCurve_, member, start);
        edgeCurve_->GetEquivalentParam(pieces_[0].end, edgeCurve_, member, end);
        break;
      }
  } else {
    for (const Piece& piece : pieces_)
      if (isOnSupport(piece.curve)) {
        pcurve = static_cast<VekPCurve*>(piece.curve), start = piece.start, end = piece.end;
        break;
      }
  }
  if (!pcurve) return;
  constexpr int kSteps = 15;
  const double from = start.GetParam(), to = end.GetParam();
  VekSurParam ends[2];
  pcurve->GetSurParam(start, ends[0]), pcurve->GetSurParam(end, ends[1]);
  std::vector<double> places = VekSpreadOverArcs(pcurve, from, to, kSteps);
  places.push_back(std::lerp(from, to, kVekShares[0]));  // the track of a cam with 8 lobes is straight at even steps
  for (const double t : places) {
    // The share of the way along the parameters: from 2 to 6, t = 3 gives 0.25, which is compared
    // with the point a quarter along the straight track. With reversed limits, 6 to 2, t = 5 gives
    // 0.25 as well.
    const double share = (t - from) / (to - from);
    VekSurParam place, straight;
    pcurve->GetSurParam(pcurve->CreateParam(t), place);
    straight.SetParam(share, share, ends[0], ends[1]);
    // The comparison takes place in space, where tolerance_ is a length, and one place that is too
    // far off ends the attempt without a result.
    if (basic->EvalPoint(straight).DistanceTo(basic->EvalPoint(place)) > tolerance_) return;
  }
  // The p-line is made at once and found_ stays at Nothing, so MakeResults adds no curve in space
  // and GetResult returns null for this route.
  presult_ = GetFactory()->CreatePLine(ends[0], ends[1], _TargetSurface);
}

bool VekCurveToCanonic::AcceptsType(const VekGeometry* result) const {
  if (!result) return false;
  // A requested kind of p-curve stands for the same kind of curve in space, and the other way round.
  static constexpr unsigned kPairs[][2] = {{VekLine::kType, VekPLine::kType},
                                           {VekCircle::kType, VekPCircle::kType},
                                           {VekEllipse::kType, VekPEllipse::kType}};
  if (result->IsATypeOf(requestedType_)) return true;
  // Looks at the pairs in both directions: a requested p-circle accepts a circle in space, and a
  // requested circle accepts a p-circle.
  return std::any_of(std::begin(kPairs), std::end(kPairs), [&](const unsigned* pair) {
    return (requestedType_ == pair[0] && result->IsATypeOf(pair[1])) ||
           (requestedType_ == pair[1] && result->IsATypeOf(pair[0]));
  });
}

// Makes the results at the first request and keeps them, so asking again returns the same objects
// until the next run.
void VekCurveToCanonic::MakeResults() {
  if (!GetFactory()) return VekOzmnull();
  if (!result_ && found_ != Found::Nothing) {
    _CurrentIndex = 0;
    result_ = found_ == Found::Line ? GetFactory()->CreateLine(lineEnds_[0], lineEnds_[1]) : GetCurve();
    // A curve of an unwanted kind is removed and found_ is reset, which also stops the block below
    // from making its p-curve.
    if (result_ && !AcceptsType(result_)) {
      GetFactory()->Remove(result_);
      result_ = nullptr;
      found_ = Found::Nothing;
    }
  }
  // The counterpart on the support needs a planar target. For a line, its two ends are located on
  // that surface; for a conic, the base class supplies the p-curve.
  if (!presult_ && found_ != Found::Nothing && HasPlanarTarget()) {
    _CurrentIndex = 0;
    presult_ = found_ == Found::Line ? GetFactory()->CreatePLine(LocateOnTarget(lineEnds_[0]),
                                                                 LocateOnTarget(lineEnds_[1]), _TargetSurface)
                                     : GetPCurve();
  }
}

VekCurve* VekCurveToCanonic::GetResult(VekCrvLimits& limits) {
  MakeResults();
  if (!result_ || !result_->IsATypeOf(requestedType_)) return nullptr;  // the caller wants the one on the support
  // From here on the curve is the caller's, and ForgetResults will leave it in the factory.
  isHandedOut_ = true;
  result_->GetLimits(limits);
  return result_;
}

// `orientation` is 1 when the p-curve runs as the input does and -1 when it runs against it. Like
// `limits`, it is not written when null is returned.
VekPCurve* VekCurveToCanonic::GetPResult(int& orientation, VekCrvLimits& limits) {
  MakeResults();
  if (!presult_) return nullptr;
  isPHandedOut_ = true;
  presult_->GetLimits(limits);
  orientation = GetOrientationOfPResult();
  return presult_;
}

// Needs presult_ to exist, which GetPResult has tested before the call.
int VekCurveToCanonic::GetOrientationOfPResult() const {
  const VekCrvLimits limits = presult_->GetLimits();
  // Both are compared where the input starts, which is at one end of the result.
  const Piece& first = pieces_.front();
  VekMathPoint place, ends[2];
  VekMathVector tangent, tangents[2];
  first.curve->Eval(first.start, VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &tangent);
  if (first.IsReversed()) tangent = -tangent;
  presult_->Eval(limits.GetLow(), VekCrvEvalCommand::EvalUpToFirstDerivative, &ends[0], &tangents[0]);
  presult_->Eval(limits.GetHigh(), VekCrvEvalCommand::EvalUpToFirstDerivative, &ends[1], &tangents[1]);
  // Picks the end of the result closer to the start of the input; at equal distance, as on a
  // closed curve, the low end is taken.
  const int nearest = place.SquareDistanceTo(ends[1]) < place.SquareDistanceTo(ends[0]) ? 1 : 0;
  // If the result runs from (0, 0) to (1, 0) and the input starts at (1, 0) heading for (0, 0),
  // the high end is nearest, the tangents oppose each other and the answer is -1.
  return tangent * tangents[nearest] >= 0 ? 1 : -1;
}

// Takes no skill and therefore returns the operator unrun; the caller has to run it before asking
// for results.
VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int count,
                                           const VekCurve* const* curves, const VekCrvParam* starts,
                                           const VekCrvParam* ends, const VekSurface* support) {
  if (VekReportIf(!factory || count < 1 || !curves || !starts || !ends)) return nullptr;
  return new VekCurveToCanonic(factory, configuration, count, const_cast<VekCurve**>(curves), starts, ends,
                               const_cast<VekSurface*>(VekGivenOrNull(support)));
}

VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekCurve* curve, const VekCrvLimits& limits, const VekSurface* support,
                                           VekSkillValue skill) {
  // Missing input gives null before anything is allocated, so the constructor meets a factory and
  // a curve.
  if (VekReportMissing(factory, curve)) return nullptr;
  return VekFinishOperator(new VekCurveToCanonic(factory, configuration, const_cast<VekCurve*>(curve), limits,
                                                 const_cast<VekSurface*>(VekGivenOrNull(support))),
                           skill);
}

VekCurveToCanonic* CreateCurveToCanonic(VekGeoFactory* factory, const VekCurve* curve, const VekCrvLimits& limits,
                                        const VekSurface* support, VekSkillValue skill) {
  // The short form works with a null configuration, which is then what the level queries receive.
  return VekCreateCurveToCanonic(factory, nullptr, curve, limits, support, skill);
}

VekCurveToCanonic* VekCreateCurveToCanonic(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                           const VekEdgeCurve* edgeCurve, const VekPointOnEdgeCurve* start,
                                           const VekPointOnEdgeCurve* end, const VekSurface* support,
                                           VekSkillValue skill) {
  // The edge needs both its points, since the limits of its one piece are read from them.
  if (VekReportMissing(factory, edgeCurve, start, end)) return nullptr;
  return VekFinishOperator(
      new VekCurveToCanonic(factory, configuration, const_cast<VekEdgeCurve*>(edgeCurve),
                            const_cast<VekPointOnEdgeCurve*>(start), const_cast<VekPointOnEdgeCurve*>(end),
                            const_cast<VekSurface*>(VekGivenOrNull(support))),
      skill);
}

VekCurveToCanonic* CreateCurveToCanonic(VekGeoFactory* factory, const VekEdgeCurve* edgeCurve,
                                        const VekPointOnEdgeCurve* start, const VekPointOnEdgeCurve* end,
                                        const VekSurface* support, VekSkillValue skill) {
  return VekCreateCurveToCanonic(factory, nullptr, edgeCurve, start, end, support, skill);
}
