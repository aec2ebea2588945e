/*
 * Lengthens a curve in place at one end until a given length, measured from a start parameter,
 * fits on it. RunOperator first calls FindEnd, which stores the end in atHighEnd_ and the lacking
 * length in missing_, and then picks a routine by curve type. GetParamLength turns missing_ into a
 * parameter difference for these routines. Curves on a surface also make that surface grow through
 * ExtendSupport, and where it stays too small, FindRoom gives the limits to which a PNurbs or
 * PSpline is cut back.
 */
#include "pelmora/extension/VekExtrapolCurve.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VekBSpline.h"
#include "VekBisect.h"
#include "VekDebugTrace.h"
#include "VekEdgeCurve.h"
#include "VekExtendSpline.h"
#include "VekGeoFactory.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekNurbsCurve.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekProcCurve.h"
#include "VekReportIf.h"
#include "VekSplineCurve.h"
#include "VekSplineTail.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolSurface.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRequireFinite.h"
#include "pelmora/mass/VekCrvLength.h"

namespace {

// The rows lie one after another in a flat array, so its size must be a multiple of the dimension:
// 6 values with dimension 3 make 2 points.
VekMathSetOfPointsND MakeSet(int dimension, const std::vector<double>& rows) {
  VekMathSetOfPointsND set(dimension, static_cast<int>(rows.size()) / dimension);
  for (size_t i = 0; i < rows.size(); i += dimension) set.AddPoint(&rows[i]);
  return set;
}

// Lengthens an interpolating spline by as few nodes as it takes.
template <class Spline, class... Columns>
void ExtendNodes(Spline& spline, bool atHighEnd, double length, double closest, std::optional<double> leeway,
                 Columns... columns) {
  const VekSplineData& data = spline.GetData();
  const VekSplineTail tail(data, atHighEnd, length, closest, leeway);
  std::vector<double> params, rows[3];
  const size_t n = static_cast<size_t>(data.coordinates);
  // One or two nodes are made: one at the fade distance and one at the full length. A fade of 0
  // gives no node, and a fade equal to the length gives one node instead of two at the same
  // parameter.
  for (const double away : {tail.GetFade(), length}) {
    if (away <= 0 || (!params.empty() && away == tail.GetFade())) continue;
    // Offset of the new row in the flat arrays: with 3 coordinates the second node starts at 3.
    // The arrays are resized before their addresses are taken, as resizing may move them.
    const size_t at = n * params.size();
    params.push_back(tail.GetParam(away));
    for (std::vector<double>& row : rows) row.resize(at + n);
    tail.Eval(away, rows[0].data() + at, rows[1].data() + at, rows[2].data() + at);
  }
  // The trailing column numbers tell AddPoints which columns of the sets hold the coordinates, so
  // there must be one for each coordinate of the spline.
  spline.AddPoints(MakeSet(1, params), MakeSet(data.coordinates, rows[0]), MakeSet(data.coordinates, rows[1]),
                   MakeSet(data.coordinates, rows[2]), columns...);
}

template <class Nurbs>
bool ExtendNurbs(Nurbs& curve, int coordinates, bool atHighEnd, double length, double closest) {
  // A copy, because the new knot vector must still be matched with the old one after the spline
  // has been lengthened. A periodic curve has no end to extend and is left as it is.
  const VekKnotVector former = curve.GetData().GetKnots();
  if (former.IsPeriodic()) return false;
  VekBSpline spline = curve.GetData().ToSpline();
  const bool isRational = curve.IsRational();
  // The work is done on a separate spline, and the curve is redefined only after arcs were really
  // added. On false it is unchanged.
  if (VekExtendSpline(spline, spline.width, isRational, atHighEnd, length, closest).arcs == 0) return false;
  VekNurbsData data = VekNurbsData::FromSpline(spline, coordinates, isRational);
  data.GetKnots().FollowExtension(former);
  curve.Redefine(data);
  return true;
}

}  // namespace

VekExtrapolCurve::VekExtrapolCurve(VekGeoFactory* factory, VekCurve* curve, const VekCrvParam& from, double length,
                                   short direction, VekSoftwareConfiguration* configuration)
    : VekGeoOperator(factory),
      configuration_(configuration),
      curve_(curve),
      from_(from),
      length_(length),
      direction_(direction) {
  if (!curve) VekOzmnull();
}

VekExtrapolCurve::~VekExtrapolCurve() = default;

// Returns 1 if a limit of the curve moved outwards by more than the parameter tolerance, else 0. A
// routine that declines to extend therefore needs no status of its own: it just leaves the limits
// alone.
int VekExtrapolCurve::RunOperator() {
  if (VekReportIf(!GetFactory() || !VekIsGiven(curve_))) return 0;
  VekRequireFinite(*this, "VekCurve", from_, length_);
  if (!FindEnd()) return 0;
  // Must be read before the switch, because the routines change the curve itself and the result
  // comes from comparing its limits before and after.
  const VekCrvLimits former = curve_->GetMaxLimits();
  switch (curve_->GetType()) {
    case VekNurbsCurve::kType:
      RunOnNurbsCurve();
      break;
    case VekPNurbs::kType:
      RunOnPNurbs();
      break;
    case VekSplineCurve::kType:
      RunOnSplineCurve();
      break;
    case VekPSpline::kType:
      RunOnPSpline();
      break;
    case VekProcCurve::kType:
      RunOnProcCurve();
      break;
    default:
      // The cases above match exact types; edge curves and the remaining curves on surfaces are
      // recognised by their base type. Any other curve is left untouched, and the result is 0.
      if (curve_->IsATypeOf(VekEdgeCurve::kType))
        RunOnEdgeCurve(static_cast<VekEdgeCurve&>(*curve_));
      else if (curve_->IsATypeOf(VekPCurve::kType))
        RunOnPCurve();
  }
  const VekCrvLimits now = curve_->GetMaxLimits();
  const double rounding = GetModelTolerance().Epsg();
  return former.GetLowParam() - now.GetLowParam() > rounding || now.GetHighParam() - former.GetHighParam() > rounding;
}

// Finds which end moves, and how much of the length lies beyond it. False when the curve is long enough.
bool VekExtrapolCurve::FindEnd() {
  const double resolution = GetFactory()->GetResolution();
  if (length_ <= resolution) return false;
  const VekCrvLimits limits = curve_->GetMaxLimits();
  const double t = from_.GetParam(), low = t - limits.GetLowParam(), high = limits.GetHighParam() - t;
  // Direction 0 takes the end nearer to the start in parameters; with equal distances the low end
  // wins.
  atHighEnd_ = direction_ > 0 || (direction_ == 0 && high < low);
  const VekCrvParam& last = atHighEnd_ ? limits.GetHigh() : limits.GetLow();
  // A start beyond the chosen end gives a way of 0, so nothing counts as already covered and the
  // whole length is missing.
  const double way = std::max(0.0, atHighEnd_ ? high : low), pace = curve_->EvalFirstDeriv(from_).Norm();
  double inside = way * pace;
  if (way > GetModelTolerance().Epsg()) {  // a curve that slows down on its way is shorter than that
    const std::unique_ptr<VekCrvLength> length(
        VekCreateCrvLength(configuration_.Get(), curve_, from_, last, resolution));
    length->Run();
    const double reached = std::fabs(length->GetLength());
    // The smaller of the two estimates counts, unless the curve stands still at the start, where
    // speed times way says nothing. With way 5, speed 2 and a measured 8, inside is 8, and a
    // length of 10 leaves 2 missing.
    inside = VekStandsStill(pace, reached / way) ? reached : std::min(inside, reached);
  }
  missing_ = length_ - inside;
  if (missing_ <= resolution) return false;
  // Nothing reaches beyond the model.
  const VekMathPoint end = curve_->EvalPoint(last);
  // An end that already lies outside the model sphere by more than 100 resolutions does not grow
  // at all. For others twice the model size, the diameter of the sphere, is the upper bound.
  const double model = GetFactory()->GetModelSize();
  const double distance = end.DistanceTo(VekMathPoint());
  if (distance > model + 100 * resolution) return false;
  missing_ = std::min(missing_, 2 * model);
  const VekMathVector out =
      curve_->EvalFirstDeriv(atHighEnd_ ? limits.GetHigh() : limits.GetLow()) * (atHighEnd_ ? 1.0 : -1.0);
  const double speed = out.Norm();
  // Solves for the distance along the end tangent at which the sphere is reached. With model size
  // 100 and an end at 90 heading straight out, along is 90 and the root is 100, which leaves 10.
  // Taking the smaller square keeps the root real for an end slightly outside. Without speed there
  // is no direction, so only the diameter limits the length.
  if (speed > 0)  // where the way outwards meets the sphere around the model
    if (const double along = (end - VekMathPoint()) * out / speed; distance + missing_ > model)
      missing_ = std::min(
          missing_, std::sqrt(along * along + model * model - std::min(distance * distance, model * model)) - along);
  return missing_ > resolution;
}

// Gives the speed with which the curve goes on beyond its end. The two spline types return their
// end derivative even if it is zero; other curves fall back on the mean speed of their last arc
// when the end stands still.
double VekExtrapolCurve::GetSpeedBeyond(const VekCurve& curve, bool atHighEnd) {
  const VekCrvLimits limits = curve.GetMaxLimits();
  const VekCrvParam& end = atHighEnd ? limits.GetHigh() : limits.GetLow();
  const double speed = curve.EvalFirstDeriv(end).Norm();
  if (curve.IsATypeOf(VekSplineCurve::kType) || curve.IsATypeOf(VekPSpline::kType)) return speed;
  const VekCrvLimits arc = curve.GetArcLimits(end.GetArc());
  const double low = arc.GetLowParam(), high = arc.GetHighParam();
  // The share runs from 0 to 1 over the end arc and is mapped to a parameter by linear
  // interpolation.
  const double mean = VekGetMeanSpeed(
      high - low, [&](double share) { return curve.EvalPoint(curve.CreateParam(std::lerp(low, high, share))); });
  return VekStandsStill(speed, mean) ? mean : speed;
}

// Returns the difference of parameters that gives the length, also where the extension slows down.
double VekExtrapolCurve::GetParamLength() const {
  const VekCrvLimits limits = curve_->GetMaxLimits();
  VekMathVector d1, d2;
  curve_->Eval(atHighEnd_ ? limits.GetHigh() : limits.GetLow(), VekCrvEvalCommand::EvalUpToSecondDerivative, nullptr,
               &d1, &d2);
  const double speed = GetSpeedBeyond(*curve_, atHighEnd_);
  // Dividing by a speed near zero would give a huge parameter step, so the length itself serves as
  // the parameter difference.
  if (speed < GetModelTolerance().RelativeEpsilon()) return missing_;
  // The end derivative is smaller than the speed only when GetSpeedBeyond replaced it by the mean.
  // The second derivative is then left out. For example, 6 missing at a mean speed of 2 gives 3.
  const bool goesStraight = d1.Norm() < speed;  // as it stands still
  return missing_ / (goesStraight ? speed : VekGetExtensionSpeed(speed, d2.Norm(), missing_ / speed));
}

// How far the nodes of a spline may leave its end tangent, as a difference of parameters. By the older rules it bends
// on.
std::optional<double> VekExtrapolCurve::FindLeeway() const {
  // Without a value the tail gets no bound on leaving the tangent. That is the case for members of
  // an edge that bends on and for levels below the linear rule.
  const int level = GetOzmLevel(configuration_.Get(), "VekExtrapolCurve::TryLinearExtrapol");
  if (bendsOn_ || level < VekOzmVersionLevel_Extrapol_LinearSplineCurve) return std::nullopt;
  const VekCrvLimits limits = curve_->GetMaxLimits();
  const double speed = curve_->EvalFirstDeriv(atHighEnd_ ? limits.GetHigh() : limits.GetLow()).Norm();
  // Dividing by the speed turns a length into a parameter difference: a resolution of 0.001 and a
  // speed of 2 give 0.00005. The lower bound on the speed prevents a division by zero.
  return 0.1 * GetFactory()->GetResolution() / std::max(speed, GetModelTolerance().RelativeEpsilon());
}

void VekExtrapolCurve::RunOnNurbsCurve() {
  ExtendNurbs(static_cast<VekNurbsCurve&>(*curve_), 3, atHighEnd_, GetParamLength(), 10 * GetModelTolerance().Epsg());
}

void VekExtrapolCurve::RunOnSplineCurve() {
  auto& spline = static_cast<VekSplineCurve&>(*curve_);
  // A spline that refuses linear extension or has no tangent at this end stays unchanged, which
  // RunOperator reports as 0.
  if (spline.IsLinearExtensionRefused() || !spline.HasTangentAt(atHighEnd_ ? VekCrvSideHigh : VekCrvSideLow)) return;
  ExtendNodes(spline, atHighEnd_, GetParamLength(), 10 * GetModelTolerance().Epsg(), FindLeeway(), 0, 1, 2);
}

void VekExtrapolCurve::RunOnPNurbs() {
  auto& curve = static_cast<VekPNurbs&>(*curve_);
  // The complete former definition is kept so that a failure of the surface can be undone.
  const VekNurbsData former = curve.GetData();
  const VekCrvLimits limits = curve.GetMaxLimits();
  // The curve grows first, because the box of its new part tells how far the surface must reach.
  if (!ExtendNurbs(curve, 2, atHighEnd_, GetParamLength(), 10 * GetModelTolerance().Epsg())) return;
  try {
    // If the surface throws, the curve gets its former definition back before the exception goes
    // on, so that it does not run beyond a surface that did not follow.
    ExtrapolSurface(curve, limits);
  } catch (...) {
    curve.Redefine(former);
    throw;
  }
  // The surface may have grown less than asked. The curve then gives up the part that left it, but
  // not the part it had before.
  if (VekCrvLimits room; FindRoom(curve, limits, room)) curve.Relimit(room, 1);
}

// Whether a place lies on a surface, or beyond its border by less than the resolution.
static bool IsBeside(const VekSurface& surface, const VekSurParam& place) {
  double low[2], high[2], uv[2];
  surface.GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  place.GetParams(uv[0], uv[1]);
  // Clamping moves the place to the border in parameters and leaves a place inside as it is, which
  // gives distance 0. The comparison is made in space because the resolution is a length, not a
  // parameter.
  const VekSurParam inside =
      surface.CreateParam(std::clamp(uv[0], low[0], high[0]), std::clamp(uv[1], low[1], high[1]));
  return surface.EvalPoint(place).DistanceTo(surface.EvalPoint(inside)) <= surface.GetFactory()->GetResolution();
}

void VekExtrapolCurve::RunOnPSpline() {
  auto& curve = static_cast<VekPSpline&>(*curve_);
  if (curve.IsLinearExtensionRefused() || !curve.HasTangentAt(atHighEnd_ ? VekCrvSideHigh : VekCrvSideLow)) return;
  const VekCrvLimits limits = curve.GetMaxLimits();
  // Both ends must lie on the support, also the one that does not move; otherwise nothing is
  // changed.
  for (const VekCrvParam& end : {limits.GetLow(), limits.GetHigh()}) {
    VekSurParam place = curve.GetSurParam(end);
    if (IsBeside(*curve.GetSurface(), place)) continue;
    VekGetDebugTrace() << "Invalid PCurve, beyond maxlimits of support. No extrapolation done\n";
    return;
  }
  ExtendNodes(curve, atHighEnd_, GetParamLength(), 10 * GetModelTolerance().Epsg(), FindLeeway(), 0, 1);
  try {
    // Same order as for a PNurbs: curve, surface, then cutting back. Here a failure is undone by
    // relimiting to the former limits instead of restoring a saved definition.
    ExtrapolSurface(curve, limits);
  } catch (...) {
    curve.Relimit(limits, 1);
    throw;
  }
  if (VekCrvLimits room; FindRoom(curve, limits, room)) curve.Relimit(room, 1);
}

// Lines and the like continue exactly; only the support may have to grow.
void VekExtrapolCurve::RunOnPCurve() {
  const auto& curve = static_cast<const VekPCurve&>(*curve_);
  const VekCrvLimits limits = curve.GetMaxLimits();
  VekSurParam place;
  VekMathVector2D tangent;
  curve.EvalUV(atHighEnd_ ? limits.GetHigh() : limits.GetLow(), VekCrvEvalCommand::EvalUpToFirstDerivative, &place,
               &tangent);
  // Signed step in the curve parameter. Multiplied by the tangent it gives the step in u and v:
  // with a step of 3 and a tangent of (2, 0), u grows by 6.
  const double way = GetParamLength() * (atHighEnd_ ? 1 : -1);
  VekSurLimits wanted = curve.GetSurface()->GetMaxLimits();
  // Starting from the present limits of the surface means that the new point can only widen them.
  // The curve itself is not edited here.
  wanted.AddInside(
      curve.GetSurface()->CreateParam(place.GetParamU() + way * tangent[0], place.GetParamV() + way * tangent[1]));
  ExtendSupport(*curve.GetSurface(), wanted, place);
}

void VekExtrapolCurve::RunOnProcCurve() {
  auto& curve = static_cast<VekProcCurve&>(*curve_);
  VekCurve* underlying = curve.GetUnderlyingCurve();
  if (!underlying) return VekOzmnull();
  // Growth at the low end may change the number of the first arc of the underlying curve, so it is
  // noted before the run.
  const int firstArc = underlying->GetMaxLimits().GetLow().GetArc();
  // The end is already chosen, so it is passed as a plain sign and the nested operator cannot
  // choose another one. The full length goes along, since that operator finds the missing part
  // itself.
  VekExtrapolCurve op(GetFactory(), underlying, underlying->CreateParam(from_.GetParam()), length_, atHighEnd_ ? 1 : -1,
                      configuration_.Get());
  op.Run();
  // The difference of the first arc numbers lets this curve keep pointing at the same arcs: if the
  // first arc went from 1 to 0, it is 1.
  curve.Update(curve.GetArcShift(), firstArc - underlying->GetMaxLimits().GetLow().GetArc());
}

// The support shall hold the curve as far as it has grown.
void VekExtrapolCurve::ExtrapolSurface(const VekPCurve& curve, const VekCrvLimits& former) {
  const VekCrvLimits now = curve.GetMaxLimits();
  // Only the part between the former and the present end counts, as the rest of the curve asks
  // nothing new of the surface.
  const VekCrvLimits added =
      atHighEnd_ ? VekCrvLimits(former.GetHigh(), now.GetHigh()) : VekCrvLimits(now.GetLow(), former.GetLow());
  const VekSurLimits wanted = curve.GetBoxUV(added);
  VekSurParam end = curve.GetSurParam(atHighEnd_ ? former.GetHigh() : former.GetLow());
  ExtendSupport(*curve.GetSurface(), wanted, end);
}

// `end`: where the curve ended.
void VekExtrapolCurve::ExtendSupport(VekSurface& support, const VekSurLimits& wanted, const VekSurParam& end) {
  using Side = VekExtrapolSurface::VekSurfaceSide;
  double now[4], then[4];
  support.GetMaxLimits().GetExtremities(now[0], now[1], now[2], now[3]);
  wanted.GetExtremities(then[0], then[1], then[2], then[3]);
  const double epsg = GetModelTolerance().Epsg();
  // The extremities are ordered low u, low v, high u, high v. A positive amount means that the
  // wanted box reaches beyond that side: with high u at 10 and 12 wanted, HighU gets 2. Corner is
  // the index at which the u and v of the starting corner begin.
  const struct {
    Side side;
    int corner, direction;
    double amount;
  } steps[] = {{Side::LowU, 0, 0, now[0] - then[0]},
               {Side::LowV, 0, 1, now[1] - then[1]},
               {Side::HighU, 2, 0, then[2] - now[2]},
               {Side::HighV, 2, 1, then[3] - now[3]}};
  // The sides are extended one after another, with amounts measured before the first step. Sides
  // that already reach far enough, within the tolerance, are skipped, so the surface never shrinks
  // here.
  for (const auto& step : steps) {
    if (!(step.amount > epsg)) continue;
    const VekSurParam from = support.CreateParam(now[step.corner], now[step.corner + 1]);
    VekExtrapolSurface op(GetFactory(), &support, &from, step.side,
                          VekMathVector2D(step.direction == 0 ? step.amount : 0, step.direction == 1 ? step.amount : 0),
                          0, configuration_.Get(), VekExtrapolSurface::ParameterForm);
    // Must be set before the run. It names the place where the curve ended, so that the operator
    // can respect the line through it.
    op.KeepLineThrough(end);
    op.Run();
  }
}

// When the new part leaves the support: the limits at which it does. The part that existed always stays.
bool VekExtrapolCurve::FindRoom(const VekPCurve& curve, const VekCrvLimits& former, VekCrvLimits& room) const {
  const VekCrvLimits now = curve.GetMaxLimits();
  const double start = atHighEnd_ ? former.GetHighParam() : former.GetLowParam();
  const double end = atHighEnd_ ? now.GetHighParam() : now.GetLowParam();
  double low[2], high[2], uv[2];
  curve.GetSurface()->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  // What runs beside a border by less than the resolution is on the support.
  const double beside = 1000 * GetModelTolerance().Epsg();
  // The box is widened on all sides first, so that a curve running along a border is not cut by
  // rounding.
  for (const int k : {0, 1}) low[k] -= beside, high[k] += beside;
  // Besides its answer this leaves the tested place in uv, which the code after the first search
  // relies on.
  const auto isInside = [&](double t) {
    const VekSurParam place = curve.GetSurParam(curve.CreateParam(t));
    place.GetParams(uv[0], uv[1]);
    return low[0] <= uv[0] && uv[0] <= high[0] && low[1] <= uv[1] && uv[1] <= high[1];
  };
  // Walks outwards from the former end in 64 equal steps and bisects between the last sample
  // inside and the first one outside. No value means that no sample left the box.
  const auto findExit = [&]() -> std::optional<VekBisection> {
    constexpr int kSteps = 64;
    double inside = start;
    for (int step = 1; step <= kSteps; ++step) {
      const double t = start + (end - start) * step / kSteps;
      if (!isInside(t)) return VekBisect(inside, t, isInside);
      inside = t;
    }
    return std::nullopt;
  };
  std::optional<VekBisection> exit = findExit();
  if (!exit) return false;
  // But where the curve crosses a border, it ends there.
  isInside(exit->outside);
  // Here uv holds the place just outside. Only the border that was crossed loses its margin; the
  // others keep theirs, so running beside them is still allowed.
  for (const int k : {0, 1}) {
    if (uv[k] < low[k]) low[k] += beside;
    if (uv[k] > high[k]) high[k] -= beside;
  }
  // The box has only become smaller, so the sample that was outside before still is, and the
  // second search surely finds an exit. If even the former end lies outside the tightened box, the
  // whole new part goes and the old one stays.
  const double last = isInside(start) ? findExit()->inside : start;
  room = atHighEnd_ ? VekCrvLimits(now.GetLow(), curve.CreateParam(last))
                    : VekCrvLimits(curve.CreateParam(last), now.GetHigh());
  return true;
}
