/*
 * Enlarges a curve or surface when a place on it has reached the border of its maximal limits
 * while its partner is still inside the working ones. The public functions wrap their geometry in
 * Elements, which view the caller's point and direction without copying, and hand them in pairs to
 * ContextExtrapolation::Run. Run chooses the element to grow, takes the length from the partner's
 * remaining room, and calls GrowCurve or GrowSurface. A direction that pointed inwards at the
 * border is reversed in the caller's array after the runs.
 */
#include "pelmora/curve_tools/VekContextExtrapol.h"

#include <algorithm>
#include <cmath>

#include "VekCurve.h"
#include "VekError.h"
#include "VekExtrapolationFixed.h"
#include "VekFactoryTools.h"
#include "VekProcOffsetSurface.h"
#include "VekReportIf.h"
#include "VekSurface.h"
#include "VekToleranceOf.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/extension/VekExtrapolSurface.h"

using Diagnostic = VekContextExtrapolDiagnostic;

// Length of the way from (x, y) along (dx, dy) to the first border it meets. The gaps are measured
// towards the sides to which the direction goes; the smaller gap per component is the number of
// steps, and hypot makes it a length. From (0, 0) along (3, 4) in a box up to (6, 4) the steps are
// 2 and 1, so the result is 5.
double DistancePointDomain(double x, double y, double dx, double dy, double xMin, double yMin, double xMax, double yMax,
                           const VekTolerance& tolerance) {
  const double xGap = dx > 0 ? xMax - x : x - xMin, yGap = dy > 0 ? yMax - y : y - yMin;
  // A component near zero would blow up the quotient, so the gap of the other one is the answer.
  if (std::fabs(dx) <= tolerance.RelativeEpsilon()) return yGap;
  if (std::fabs(dy) <= tolerance.RelativeEpsilon()) return xGap;
  return std::min(xGap / std::fabs(dx), yGap / std::fabs(dy)) * std::hypot(dx, dy);
}

namespace {

// Where a place stands in limits. A border has the number that the extrapolation of surfaces gives it; a curve has only
// the first two.
enum Position { Outside = -1, Inside = 0, LowU = 1, HighU, LowV, HighV };

// A curve or surface with its part of the common point and direction. The first index of low and
// high is 0 for working and 1 for maximal limits, the second is the parameter; a curve fills only
// parameter 0, and dimension keeps the rest from being read. The limits are copies, so they still
// tell the former size after growth.
struct Element {
  VekCurve* curve = nullptr;  // one of both
  VekSurface* surface = nullptr;
  double low[2][2], high[2][2];  // of the working limits, and of the maximal ones
  int dimension;
  const double *place, *direction;

  Element(VekCurve* c, const VekCrvLimits& working, const VekCrvLimits& maximal, const double* at, const double* along)
      : curve(c), dimension(1), place(at), direction(along) {
    for (const int i : {0, 1}) (i ? maximal : working).GetExtremities(low[i][0], high[i][0]);
  }
  Element(VekSurface* s, const VekSurLimits& working, const VekSurLimits& maximal, const double* at,
          const double* along)
      : surface(s), dimension(2), place(at), direction(along) {
    for (const int i : {0, 1}) (i ? maximal : working).GetExtremities(low[i][0], low[i][1], high[i][0], high[i][1]);
  }

  // Borders are tested before the inside, so a place within epsilon of one counts as on it. At a
  // corner one border wins: low U over both V borders, low V over high U, high U over high V.
  Position Find(bool inMaximal, double epsilon) const {
    const auto isAtLow = [&](int k) { return std::fabs(place[k] - low[inMaximal][k]) < epsilon; };
    const auto isAtHigh = [&](int k) { return std::fabs(place[k] - high[inMaximal][k]) < epsilon; };
    if (isAtLow(0)) return LowU;
    if (isAtHigh(0)) return dimension == 2 && isAtLow(1) ? LowV : HighU;
    if (dimension == 2 && isAtLow(1)) return LowV;
    if (dimension == 2 && isAtHigh(1)) return HighV;
    // Written as a negated test so that a NaN parameter comes out as Outside.
    for (int k = 0; k < dimension; ++k)
      if (!(place[k] >= low[inMaximal][k] - epsilon && place[k] <= high[inMaximal][k] + epsilon)) return Outside;
    return Inside;
  }
  double GetSpeed() const { return dimension == 2 ? std::hypot(direction[0], direction[1]) : std::fabs(direction[0]); }
  // How far the march can go on within the working limits.
  double GetRoom(double sign, const VekTolerance& tolerance) const {
    const double d = sign * direction[0];
    if (dimension == 1) return d > 0 ? high[0][0] - place[0] : place[0] - low[0][0];
    return DistancePointDomain(place[0], place[1], d, sign * direction[1], low[0][0], low[0][1], high[0][0], high[0][1],
                               tolerance);
  }
};

enum class Corners { Working, Maximal };

double GetDegenerate(const VekSurface& surface) {
  const VekTolerance& own = VekToleranceOf(surface.GetFactory());
  return own.SquareResolution() / own.SquareScale();
}

// These two opposite corners touch all four borders, so a border shrunk to a point shows up at one
// of them as a derivative of length zero.
bool HasNullDerivative(const Element& e) {
  const double least = GetDegenerate(*e.surface);
  for (const auto* corner : {e.low[1], e.high[1]}) {
    VekMathVector along[2];
    e.surface->EvalFirstDeriv(e.surface->CreateParam(corner[0], corner[1]), along[0], along[1]);
    if (along[0].SquareNorm() < least || along[1].SquareNorm() < least) return true;
  }
  return false;
}

bool HasNullNormal(const Element& e, Corners corners) {
  const bool isMaximal = corners == Corners::Maximal;
  const double least = GetDegenerate(*e.surface);
  for (const double u : {e.low[isMaximal][0], e.high[isMaximal][0]})
    for (const double v : {e.low[isMaximal][1], e.high[isMaximal][1]}) {
      VekMathVector along[2];
      e.surface->EvalFirstDeriv(e.surface->CreateParam(u, v), along[0], along[1]);
      if ((along[0] ^ along[1]).SquareNorm() < least) return true;
    }
  return false;
}

bool IsCollapsedFillet(const Element& e, Corners corners) {
  return e.surface && e.surface->IsATypeOf(VekFilletSurfaceType) && HasNullNormal(e, corners);
}

bool IsNurbsBased(const VekSurface& surface) {
  const VekSurface* const basic = surface.GetBasicSurface();
  if (basic && basic->IsATypeOf(VekProcOffsetSurfaceType))
    return static_cast<const VekProcOffsetSurface*>(basic)->GetReferenceSurface()->IsATypeOf(VekNurbsSurfaceType);
  return surface.IsATypeOf(VekNurbsSurfaceType) || (basic && basic->IsATypeOf(VekNurbsSurfaceType));
}

// False when the operator fails: the element is then as it was.
bool RunSafely(VekGeoOperator& op) {
  try {
    op.Run();
  } catch (VekError::ThrowSmartPtr& error) {
    // Errors that must end the run go on to the caller; others are flushed and become a plain
    // failure.
    if (VekEndsTheRun(error.Get())) throw;
    Flush(error);
    return false;
  }
  return true;
}

class ContextExtrapolation {
 public:
  ContextExtrapolation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
      : factory_(factory), configuration_(configuration), tolerance_(VekToleranceOf(factory)) {}

  // The element that has grown, 1 or 2, or an answer without growth. Both elements' directions are parts of one, which
  // is reversed when it pointed inwards at the border.
  struct Result {
    Diagnostic answer = ContextExtrapol_NotDone;
    int grown = 0;
    bool isReversed = false;
  };
  // Grows one element when it stands at its maximal border while the partner is inside its working
  // limits. Both well inside gives NotNeeded; both at borders, or one at a working border that is
  // not a maximal one, gives NotDone.
  Result Run(const Element& first, const Element& second) const {
    const double epsilon = tolerance_.Epsg();
    const Position inFirst = first.Find(false, epsilon), inSecond = second.Find(false, epsilon);
    const Position ofFirst = first.Find(true, epsilon), ofSecond = second.Find(true, epsilon);
    const bool growsSecond = inFirst == Inside && ofSecond != Inside;
    if (!growsSecond) {
      if (inSecond != Inside) return {};
      if (ofFirst == Inside) return {inFirst == Inside ? ContextExtrapol_NotNeeded : ContextExtrapol_NotDone};
    }
    const Position border = growsSecond ? ofSecond : ofFirst;
    if (border == Outside) return {};
    const Element &grown = growsSecond ? second : first, &context = growsSecond ? first : second;
    if (first.dimension != second.dimension) {
      if (IsCollapsedFillet(first.surface ? first : second, Corners::Working)) return {};
    } else if (growsSecond && IsCollapsedFillet(second, Corners::Maximal)) {
      return {};
    }

    // U borders are crossed by component 0, V borders by component 1. At a low border a positive
    // component points inwards: at LowU a component of 0.3 is reversed, so the march goes on
    // towards smaller U.
    const double across = grown.direction[border == LowV || border == HighV];
    const bool isLow = border == LowU || border == LowV;
    const bool isReversed = (isLow ? across : -across) >= tolerance_.RelativeEpsilon();
    const double sign = isReversed ? -1 : 1;
    double distance = context.GetRoom(sign, tolerance_);
    // The room is a length in the partner's parameters; the ratio of speeds turns it into one in
    // the grown element's. Room 4 at speed 2 is two steps, which at speed 3 make 6, and the added
    // fifth makes 7.2. A partner that hardly moves leaves the room as it is.
    if (context.GetSpeed() > tolerance_.RelativeEpsilon()) distance *= grown.GetSpeed() / context.GetSpeed();
    distance *= 1.2;
    const bool hasGrown = grown.curve ? GrowCurve(grown, border, distance)
                                      : GrowSurface(grown, border, distance, sign, context.dimension == 2);
    if (!hasGrown) return {};
    return {ContextExtrapol_NotDone, growsSecond ? 2 : 1, isReversed};
  }

 private:
  // Keeps the parameter length between a tenth and the whole of the working length, then scales it
  // by the derivative at the place. Working length 10 and distance 7.2 with a derivative of norm 2
  // ask for 14.4.
  bool GrowCurve(const Element& e, Position border, double distance) const {
    const double length = e.high[0][0] - e.low[0][0];
    const VekCrvParam from = e.curve->CreateParam(e.place[0]);
    // The operator takes lengths in space.
    const double asked = std::min(length, std::max(0.1 * length, distance)) * e.curve->EvalFirstDeriv(from).Norm();
    VekExtrapolCurve op(factory_, e.curve, from, asked, border == LowU ? -1 : 1, configuration_);
    if (!RunSafely(op)) return false;
    VekCrvLimits now;
    e.curve->GetMaxLimits(now);
    // A run without error is not enough: growth counts once a maximal limit has moved out by more
    // than the tolerance.
    return now.GetLowParam() < e.low[1][0] - tolerance_.Epsg() || now.GetHighParam() > e.high[1][0] + tolerance_.Epsg();
  }

  bool GrowSurface(const Element& e, Position border, double distance, double sign, bool isAmongSurfaces) const {
    // A corner in which a parameter line has no length makes the surface slow there.
    const bool isSlow = isAmongSurfaces && e.surface->IsATypeOf(VekNurbsSurfaceType) && HasNullDerivative(e);
    const bool isCapped = !(VekExtrapolationFixed() && IsNurbsBased(*e.surface));
    const double speed = e.GetSpeed();
    VekMathVector2D extension;
    for (const int k : {0, 1}) {
      const double length = e.high[0][k] - e.low[0][k];
      double part = speed > tolerance_.RelativeEpsilon() ? std::fabs(e.direction[k]) * distance / speed : distance;
      part = std::max(0.1 * length, part);
      // The cap is one working length, or five on a slow surface, where a step in the parameters
      // covers less space.
      if (isCapped) part = std::min((isSlow ? 5 : 1) * length, part);
      // Out of the border; along it, to where the march goes.
      const bool isAcross = k == (border == LowV || border == HighV);
      const bool isDown = isAcross ? border == LowU || border == LowV : sign * e.direction[k] < 0;
      extension[k] = isDown ? -part : part;
    }
    const VekSurParam from = e.surface->CreateParam(e.place[0], e.place[1]);
    VekExtrapolSurface op(factory_, e.surface, &from, static_cast<VekExtrapolSurface::VekSurfaceSide>(border),
                          extension, 0, configuration_, VekExtrapolSurface::ParameterForm);
    if (!RunSafely(op)) return false;
    // Made from the limits that the Element copied before the run; if they still contain the
    // surface's present ones, nothing has grown.
    const VekSurLimits former(e.low[1][0], e.low[1][1], e.high[1][0], e.high[1][1], e.surface->GetParamReference());
    return !former.IsContaining(e.surface->GetMaxLimits(), tolerance_.Epsg());
  }

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  const VekTolerance& tolerance_;
};

// Reverses the direction in the caller's array and maps the grown element to the answer for its
// kind of pair. Without growth, Run's own answer passes through.
Diagnostic Conclude(const ContextExtrapolation::Result& result, Diagnostic ifFirst, Diagnostic ifSecond,
                    double* direction, int components) {
  if (result.isReversed) std::transform(direction, direction + components, direction, std::negate<>());
  return result.grown == 1 ? ifFirst : result.grown == 2 ? ifSecond : result.answer;
}

}  // namespace

Diagnostic VekContextExtrapol(VekGeoFactory* factory, VekCurve* c1, const VekCrvLimits& working1,
                              const VekCrvLimits& maximal1, VekCurve* c2, const VekCrvLimits& working2,
                              const VekCrvLimits& maximal2, const double* point, double* direction,
                              VekSoftwareConfiguration* configuration) {
  if (VekReportIf(!point || !direction) || VekReportMissing(c1, c2)) return ContextExtrapol_NotDone;
  const Element first(c1, working1, maximal1, point, direction);
  const Element second(c2, working2, maximal2, point + 1, direction + 1);
  return Conclude(ContextExtrapolation(factory, configuration).Run(first, second), ContextExtrapol_FirstCurve,
                  ContextExtrapol_SecondCurve, direction, 2);
}

Diagnostic VekContextExtrapol(VekGeoFactory* factory, VekSurface* s1, const VekSurLimits& working1,
                              const VekSurLimits& maximal1, VekSurface* s2, const VekSurLimits& working2,
                              const VekSurLimits& maximal2, const double* point, double* direction,
                              VekSoftwareConfiguration* configuration) {
  if (VekReportIf(!point || !direction) || VekReportMissing(s1, s2)) return ContextExtrapol_NotDone;
  const Element first(s1, working1, maximal1, point, direction);
  const Element second(s2, working2, maximal2, point + 2, direction + 2);
  return Conclude(ContextExtrapolation(factory, configuration).Run(first, second), ContextExtrapol_First,
                  ContextExtrapol_Second, direction, 4);
}

// The curve's parameter comes first in wuv and direction, the surface's U and V after it, although
// the surface is the first Element.
Diagnostic VekContextExtrapol(VekGeoFactory* factory, VekSurface* surface, const VekSurLimits& workingS,
                              const VekSurLimits& maximalS, VekCurve* curve, const VekCrvLimits& workingC,
                              const VekCrvLimits& maximalC, const double* wuv, double* direction,
                              VekSoftwareConfiguration* configuration) {
  if (VekReportIf(!wuv || !direction) || VekReportMissing(surface, curve)) return ContextExtrapol_NotDone;
  const Element first(surface, workingS, maximalS, wuv + 1, direction + 1);
  const Element second(curve, workingC, maximalC, wuv, direction);
  return Conclude(ContextExtrapolation(factory, configuration).Run(first, second), ContextExtrapol_Surface,
                  ContextExtrapol_Curve, direction, 3);
}

Diagnostic VekContextExtrapol(VekGeoFactory* factory, VekSurface* s1, const VekSurLimits& working1,
                              const VekSurLimits& maximal1, VekSurface* s2, const VekSurLimits& working2,
                              const VekSurLimits& maximal2, VekSurface* s3, const VekSurLimits& working3,
                              const VekSurLimits& maximal3, const double* point, double* direction,
                              VekSoftwareConfiguration* configuration) {
  if (VekReportIf(!point || !direction) || VekReportMissing(s1, s2, s3)) return ContextExtrapol_NotDone;
  // The limits are read here once, so a surface that one pair has extended enters the next pair
  // with its former limits.
  const Element all[] = {{s1, working1, maximal1, point, direction},
                         {s2, working2, maximal2, point + 2, direction + 2},
                         {s3, working3, maximal3, point + 4, direction + 4}};
  const ContextExtrapolation extrapolation(factory, configuration);
  bool hasGrown[3] = {false, false, false}, isReversed = false;
  const auto solve = [&](int i, int j) {
    const ContextExtrapolation::Result result = extrapolation.Run(all[i], all[j]);
    if (result.grown) hasGrown[result.grown == 1 ? i : j] = true;
    isReversed = isReversed || result.isReversed;
    return result;
  };
  // The third surface is paired with those that the first two have not extended.
  const ContextExtrapolation::Result result = solve(0, 1);
  if (result.grown != 1) solve(0, 2);
  // When the first two are both inside, the pair of first and third suffices. The second meets the
  // third if the first has grown or the first pair gave NotDone.
  if (result.grown == 1 || (result.grown == 0 && result.answer == ContextExtrapol_NotDone)) solve(1, 2);

  // The pairs see the direction as given, and however many ask for it, it is turned once. Seven
  // entries are turned, one more than the Elements use, so the array must hold seven.
  if (isReversed) std::transform(direction, direction + 7, direction, std::negate<>());
  // Indexed by a sum of 1, 2 and 4 for the three surfaces: first and third grown give 5,
  // FirstThird. Growth of all three gives NotDone.
  constexpr Diagnostic kAnswers[] = {ContextExtrapol_NotDone,     ContextExtrapol_First,  ContextExtrapol_Second,
                                     ContextExtrapol_FirstSecond, ContextExtrapol_Third,  ContextExtrapol_FirstThird,
                                     ContextExtrapol_SecondThird, ContextExtrapol_NotDone};
  return kAnswers[hasGrown[0] + 2 * hasGrown[1] + 4 * hasGrown[2]];
}
