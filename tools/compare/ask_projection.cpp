// Questions about projections of points on curves, and of curves on curves and surfaces.

#include <pelmora/distance/VekDistanceMinPtCrv.h>
#include <pelmora/distance/VekDistanceMinPtSur.h>
#include <pelmora/distance/VekProjectionInDirectionPtSur.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/ProjectionFactories.h>
#include <pelmora/projection/VekCanonicalProjectionCrvSur.h>
#include <pelmora/projection/VekCouplingProjectionOnSurface.h>
#include <pelmora/projection/VekLayDownCrvSur.h>
#include <pelmora/projection/VekListOfProjectionCrvSur.h>
#include <pelmora/projection/VekProjCrvSurSystem.h>
#include <pelmora/projection/VekProjectionCrvCrv.h>
#include <pelmora/projection/VekProjectionCrvSur.h>
#include <pelmora/projection/VekProjectionCrvSurDisGen.h>
#include <pelmora/projection/VekProjectionPtCrv.h>

#include <algorithm>
#include <numeric>

#include "MeetingShapes.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekPointOnSurface.h"
#include "VekSimCurve.h"
#include "VekSurface.h"

// Asks projection operators about points and curves on curves, surfaces and planes, along a normal
// or a given direction, and streams their findings into answers. Each Ask function takes shapes
// from the round and puts named questions. A question builds its operator, may run it once
// beforehand (isUsed), applies its option and runs it for the answer. Many findings are told as
// sorted distances, lengths or drawn parameters, which do not hang on the order of results. Where
// another description of a shape can change the outcome, IsLeftOut may end the question early; it
// stands last in its conditions, so it is called only where they hold.
static const VekMathDirection kSlanting = Describe(VekMathDirection(0.3, 0.4, 0.86));

// --- Points

static void AskPointCurve(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  const VekCrvLimits whole = curve->GetLimits(), &part = round.curveParts[0];
  // This place is 12 mm from the curve along kSlanting, so a projection in that direction has a
  // foot at ratio 0.4. A line through a place drawn by chance would as a rule pass the curve by.
  const VekMathPoint onLine = curve->EvalPoint(GetParamAt(*curve, 0.4)) + kSlanting * 12_mm;
  round.Put("ProjectionPtCrv", 4, [&](const Question& question, Answer& answer) {
    const bool isSlanting = question.option == 3;
    const std::unique_ptr<VekProjectionPtCrv> feet(
        VekCreateProjection(question.factory, question.rules, isSlanting ? onLine : round.place, curve, whole,
                            isSlanting ? &kSlanting : nullptr, VekSkillUnrun));
    // The used operator works on a part first and is then set back to the whole, so limits kept
    // from the first run would change the answer. The options come after this, or the reset would
    // undo option 1.
    if (question.isUsed) feet->SetLimits(part), feet->Run(), feet->SetLimits(whole);
    if (question.option == 1) feet->SetLimits(part);
    if (question.option == 2) feet->SetPoint(onLine);
    answer << feet->Run() << feet->GetNumberOfCurves();
    std::vector<double> distances;
    // The order of the feet is open, so their distances are gathered and sorted.
    for (feet->BeginningPoint(); feet->NextPoint();) distances.push_back(feet->GetDistance());
    answer.AddSorted(distances);
  });
}

static void AskManyPoints(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const VekMathVector down = Describe(VekMathDirection(0.2, -0.1, 1));
  // The size 3, the three places set here and the loop over points below have to agree.
  VekMathSetOfPoints places(3);
  places.Set(0, round.place), places.Set(1, Describe(VekMathPoint(5, 5, 50))),
      places.Set(2, Foothold(round, *surface).place);
  round.Put("ProjectionInDirectionPtSur", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekProjectionInDirectionPtSur> feet(
        VekCreateProjectionInDirectionPtSur(question.factory, question.rules, &down, &places, surface));
    // As with the curve, a first run on a part is followed by a reset to the full limits, and only
    // then does option 1 set the part again.
    if (question.isUsed) feet->SetLimits(round.surfaceParts[0]), feet->Run(), feet->SetLimits(surface->GetLimits());
    if (question.option == 1) feet->SetLimits(round.surfaceParts[0]);
    answer << feet->Run();
    // Heights are sorted for each point by itself, so a foot that is credited to the wrong point
    // still shows.
    for (int point = 0; point < 3; ++point) {
      std::vector<double> heights;
      double u, v, height;
      // The call fills height before it is stored. The local u and v are dropped, as they depend
      // on the axes in which they are given.
      for (int i = 0; i < feet->GetNumberOfPoints(point); ++i)
        feet->GetPointOnLocalAxis(u, v, height, point, i), heights.push_back(height);
      answer.AddSorted(heights);
    }
  });
}

// --- A curve on a surface

struct Projected {
  // The ends are drawn parameters of the projected curve, which makes them comparable between
  // differently described curves. A length of -1 marks a piece without a curve on the surface.
  double from, to, distance, length;
  int covers;  // what the result says of itself
};

// Expects a projection that has already run. Totals come first and single pieces after them in
// brackets, so the totals are told even where the pieces are left out.
static void TellProjections(VekProjectionCrvSur& projection, const VekCurve& projected, Answer& answer) {
  const auto getCover = [&] {
    // Packs four flags of the current piece into one number: 5, for instance, is complete (1) and
    // completely on the surface (4). It reads the state of the iteration, so it has to be called
    // before the next NextCurve.
    return projection.IsComplete() + 2 * projection.IsPartial() + 4 * projection.IsCompletelyOnSurface() +
           8 * projection.IsPartiallyOnSurface();
  };
  std::vector<Projected> all;
  double covered = 0, length = 0;  // of the curve, and of all projections
  for (projection.BeginningCurve(); projection.NextCurve();) {
    VekCrvLimits limits;
    projection.GetLimitsOnCurve(limits);
    const VekPCurve* const curve = projection.GetPCurve();
    // That of an endless line counts as a whole.
    const double own =
        curve ? MeasureLength(*curve, curve->GetLimits().GetLowParam(), curve->GetLimits().GetHighParam()) : -1;
    all.push_back({GetDrawnParam(projected, limits.GetLow()), GetDrawnParam(projected, limits.GetHigh()),
                   projection.GetDistance(), own, getCover()});
    // The covered part is measured as a length and summed, so it stays the same when one piece is
    // cut in two.
    covered += MeasureLength(projected, limits.GetLowParam(), limits.GetHighParam()), length += all.back().length;
  }
  std::vector<double> distances;
  // Points have an iteration of their own, but GetDistance serves both, so this loop has to come
  // after the one over curves and not inside it.
  for (projection.BeginningPoint(); projection.NextPoint();) distances.push_back(projection.GetDistance());
  answer.AddSorted(distances) << covered << length;
  // On a plane, a conic seen from its edge is cut where it turns back. Its copy is not.
  if (IsOtherKind(projected) && answer.IsLeftOut()) return;
  answer << "[";
  const double kSame = 0.01_mm;  // a rounding error must not change the order
  // Starts are compared by their step of 0.01 mm: 5.001 and 5.003 both round to step 500, so the
  // distance decides between them. Comparing steps keeps the order consistent, as std::sort
  // demands. A test for a small difference would not, since a may be near b and b near c while a
  // is not near c.
  std::sort(all.begin(), all.end(), [=](const Projected& a, const Projected& b) {
    return std::round(a.from / kSame) != std::round(b.from / kSame) ? a.from < b.from : a.distance < b.distance;
  });
  answer << all.size();
  for (const Projected& one : all) answer << one.from << one.to << one.distance << one.length << one.covers;
  answer << "]";
}

// Option 0 matches no case and leaves the operator as it is. The numbers are shared with
// AskCurveSurface, which puts 13 options, picks the curve and surface of options 10 and 11, and
// lists those with a largest distance, so a change here has to be followed there.
static void SetOption(const Round& round, int option, VekProjectionCrvSur& projection) {
  const VekSurface& surface = *round.surfaces[0];
  const double near = 6_mm, far = 31_mm;  // no distance of ordinary shapes, where rounding would decide
  switch (option) {
    case 1:
      return projection.SetLimits(round.surfaceParts[0]);
    case 2:
      return projection.SetClosestProjection();
    case 3:
      return projection.SetMaxDistance(near);
    case 4:
      return projection.SetMaxDistance(far);
    case 5:
      return projection.SetLayDownDistance(near);
    case 6:
      return projection.SetCuspCut(true);
    case 7:
      return projection.SetNoClosedProjection();
    case 8:
      // Setting and unsetting shows whether anything of the closest projection stays behind.
      return projection.SetClosestProjection(), projection.UnsetClosestProjection();
    case 9:
      return projection.SetClosestProjection(), projection.SetMaxDistance(near);
    case 10:
      return projection.SetSurface(round.surfaces[1]);
    case 11:
      return projection.SetCurve(round.curves[1]);
    case 12:
      return projection.SetStartPoint(GetParamAt(surface, 0.2, 0.3), GetParamAt(*round.curves[0], 0));
  }
}

// Whether an end of the curve has feet all along u or v, as on an axis. The normals of a copy only pass near by, and
// where its images end there is up to its waves.
static bool EndsOnAxis(const VekCurve& curve, const VekSurface& surface) {
  static const double kNear = 0.01_mm;
  constexpr double kBeside = 0.05;  // of the surface
  double low[2], high[2], uv[2];
  // Filled as lower u, lower v, upper u, upper v, so that index 0 stands for u and 1 for v in all
  // three arrays.
  surface.GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  for (const int end : {0, 1}) {
    const VekMathPoint place = curve.EvalPoint(GetParamAt(curve, end));
    const std::unique_ptr<VekDistanceMinPtSur> nearest(
        VekCreateDistanceMin(surface.GetFactory(), nullptr, place, &surface, 1, VekSkillRunNow));
    // Without a nearest place this end says nothing, and the other one is still tried.
    if (!nearest->NextPoint()) continue;
    nearest->GetSurParam().GetParams(uv[0], uv[1]);
    for (const int k : {0, 1}) {
      double beside[2] = {uv[0], uv[1]};
      // Steps 5 percent of the range towards the farther border, which keeps the place within the
      // limits: in a range from 0 to 10, 9 becomes 8.5 and 0.2 becomes 0.7.
      beside[k] += (uv[k] < std::midpoint(low[k], high[k]) ? kBeside : -kBeside) * (high[k] - low[k]);
      const VekSurParam at = surface.CreateParam(beside[0], beside[1]);
      VekMathVector normal;
      // The cross product with the normal measures how far the end lies from the normal line
      // through the place beside its foot. Close to 0, that place is a foot too, as on a cylinder
      // when the end is on its axis. On a plane the normals are parallel, so the step leads away
      // from the end.
      if (surface.EvalNormal(at, normal) && ((place - surface.EvalPoint(at)) ^ normal).Norm() <= kNear) return true;
    }
  }
  return false;
}

// A null direction means projection along the normals. The name tells the four calls of
// AskCurvesAndSurface apart.
static void AskCurveSurface(const Round& round, const std::string& name, VekCurve* curve,
                            const VekMathDirection* direction) {
  VekSurface* const surface = round.surfaces[0];
  round.Put("ProjectionCrvSur-" + name, 13, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekProjectionCrvSur> projection(VekCreateProjection(
        question.factory, question.rules, curve, nullptr, surface, nullptr, direction, VekSkillUnrun));
    if (question.isUsed) {
      // The first run sees only parts of curve and surface. Both are then restored, so parts that
      // linger would show as missing pieces.
      projection->SetLimits(GetPart(*curve, 0.2, 0.6)), projection->SetLimits(round.surfaceParts[0]);
      projection->Run();
      projection->SetLimits(curve->GetLimits()), projection->SetLimits(surface->GetLimits());
    }
    // The start of option 12 is no place of a projection: where it leads is open.
    if (question.option == 12 && answer.IsLeftOut()) return;
    SetOption(round, question.option, *projection);
    // Options 10 and 11 exchange the surface or the curve in SetOption, so the checks and
    // measurements below have to use the exchanged ones.
    const VekCurve& projected = question.option == 11 ? *round.curves[1] : *curve;
    const VekSurface& target = question.option == 10 ? *round.surfaces[1] : *surface;
    // A largest distance drops whole pieces, and these end where closed shapes begin.
    const bool isCut = StartsElsewhere(projected) || StartsElsewhere(target);
    // These are the options for which SetOption gives a distance: 3, 4, 5 and 9.
    const bool hasMaxDistance = (question.option >= 3 && question.option <= 5) || question.option == 9;
    if (isCut && hasMaxDistance && answer.IsLeftOut()) return;
    // Only a projection along normals is concerned, so the search for an axis is spared when there
    // is a direction.
    if (!direction && IsOtherKind(target) && EndsOnAxis(projected, target) && answer.IsLeftOut()) return;
    answer << projection->Run();
    // What only touches an outline may just miss that of a copy.
    projection->BeginningCurve();
    // This NextCurve uses up the first piece, but TellProjections starts the iteration again, so
    // nothing is lost.
    if (direction && IsOtherKind(target) && !projection->NextCurve() && answer.IsLeftOut()) return;
    TellProjections(*projection, projected, answer);
  });
}

// From a place above the surface to another one.
static VekCurve* MakeLineAbove(const Round& round) {
  // Returns what CreateLine gives, and callers check it for null before use.
  const VekSurface& surface = *round.surfaces[0];
  const auto getPlace = [&](double u, double v, double height) {
    const VekSurParam at = GetParamAt(surface, u, v);
    VekMathVector normal;
    surface.EvalNormal(at, normal);
    // GetSide joins in so that the side does not hang on which way the normal of this description
    // points.
    return surface.EvalPoint(at) + normal * height * GetSide(surface);
  };
  // Made by round.factory and not sketched, as its places are read from a surface that is already
  // described. Heights of 7 and 4 mm make the distance vary along the line. AskCoupling relies on
  // the ratios (0.2, 0.3) and (0.8, 0.7).
  return round.factory->CreateLine(getPlace(0.2, 0.3, 7_mm), getPlace(0.8, 0.7, 4_mm));
}

static void AskCurvesAndSurface(const Round& round) {
  VekCurve *const chance = round.curves[0], *const above = MakeLineAbove(round);
  AskCurveSurface(round, "chance", chance, nullptr);
  AskCurveSurface(round, "slanting", chance, &kSlanting);
  // The questions on the chance curve do not need this line, so they are put before the check.
  if (!above) return;
  AskCurveSurface(round, "above", above, nullptr);
  AskCurveSurface(round, "above-slanting", above, &kSlanting);
}

// --- Conics on a plane, in closed form

static void AskConic(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  // A default plane, one square to x at 5 and an oblique one, so that the same conic is seen from
  // different sides.
  const VekMathPlane planes[] = {Describe(VekMathPlane()),
                                 Describe(VekMathPlane(VekMathPoint(5, 0, 0), VekMathVector(1, 0, 0))),
                                 Describe(VekMathPlane(VekMathPoint(), VekMathVector(1, 1, 1)))};
  round.Put("CanonicalProjectionCrvSur", 4, [&](const Question& question, Answer& answer) {
    if (IsOtherKind(*curve) && answer.IsLeftOut()) return;      // it takes conics
    if (StartsElsewhere(*curve) && answer.IsLeftOut()) return;  // seen from the side, they are cut where they begin
    const std::unique_ptr<VekCanonicalProjectionCrvSur> projection(
        VekCreateCanonicalProjection(question.factory, question.rules, curve, planes[question.option % 3]));
    if (question.isUsed) projection->Run();
    if (question.option == 3) projection->SetLimits(round.curveParts[0]);
    answer << projection->Run();
    while (projection->NextCurve()) answer << projection->GetCurve();
  });
}

// --- A curve on a curve

static void AskCurveCurve(const Round& round) {
  const auto& [curve, target] = round.curves;
  round.Put("ProjectionCrvCrv", 6, [&](const Question& question, Answer& answer) {
    VekProjectionCrvCrv projection(question.factory, question.rules, curve, curve->GetLimits(), target,
                                   target->GetLimits(), question.option == 5 ? &kSlanting : nullptr);
    const VekCrvParam from = GetParamAt(*curve, 0.37);
    // The operator needs a pair of places to start from: one at ratio 0.37 of the curve, and the
    // place of the target nearest to it.
    const std::unique_ptr<VekDistanceMinPtCrv> nearest(
        VekCreateDistanceMin(question.factory, question.rules, curve->EvalPoint(from), target, VekSkillUnrun));
    // Option 2 later limits the target to this part, so the start has to be sought within it.
    if (question.option == 2) nearest->SetLimits(round.curveParts[1]);
    nearest->Run();
    const VekMathVector gap = curve->EvalPoint(from) - target->EvalPoint(nearest->GetParam()),
                        along = target->EvalFirstDeriv(nearest->GetParam());
    constexpr double kFoot = 1e-6;  // a cosine
    // At a foot the gap is square to the target, so the product is 0 up to rounding. A nearest
    // place at an end of the target fails this unless the gap happens to be square there. A gap of
    // 0 passes, as both sides are then 0.
    const bool isFoot = std::fabs(gap * along) <= kFoot * gap.Norm() * along.Norm();
    // From any other pair of places, the one that it moves to depends on the parameters.
    if (!isFoot && answer.IsLeftOut()) return;
    // Given before either run, so a used operator starts both times from the same pair.
    projection.SetInitParams(from, nearest->GetParam());
    if (question.isUsed) {
      projection.SetLimitsToProjects(round.curveParts[0]);
      projection.Run();
      projection.SetLimitsToProjects(curve->GetLimits());
    }
    if (question.option == 1) projection.SetLimitsToProjects(round.curveParts[0]);
    if (question.option == 2) projection.SetLimitsOnTarget(round.curveParts[1]);
    if (question.option == 3) projection.SetAreWireLimits(false, false);
    if (question.option == 4) projection.DisableConstraint();
    if ((StartsElsewhere(*curve) || StartsElsewhere(*target)) && answer.IsLeftOut()) return;  // so do the images
    answer << projection.Run();
    VekProjectionCrvCrv::Diagnostic start, end;
    projection.GetDiagnostics(start, end);
    answer << start << end;
    VekMathSetOfPointsND* found = nullptr;
    projection.GetResult(found);
    // Takes ownership of the set at once, so that each return below frees it.
    const std::unique_ptr<VekMathSetOfPointsND> pairs(found);
    if (!pairs || pairs->GetNumberOfPoints() < 2) return;
    const double kEndless = 1e4_mm;  // there the foot of a line is as good as its neighbours
    const int last = pairs->GetNumberOfPoints() - 1;
    // Each row holds the parameter on the curve at 0 and the one on the target at 1. After the
    // check for two points, the first and last rows are distinct.
    if (std::max(std::fabs((*pairs)[0][0]), std::fabs((*pairs)[last][0])) > kEndless && answer.IsLeftOut()) return;
    constexpr double kTouch = 5e-3;  // of the parameter: where the foot comes slowly to an end of the target
    constexpr double kBreak = 1e-4;  // the same where it comes to a place that has many feet
    // Only the two ends are told, as how many points lie between them is up to the steps of the
    // operator.
    for (const int row : {0, last}) {
      const auto code = row == 0 ? start : end;
      const double onCurve = GetDrawnParam(*curve, curve->CreateParam((*pairs)[row][0])),
                   onTarget = GetDrawnParam(*target, target->CreateParam((*pairs)[row][1]));
      // How exact an answer has to be follows from why that end stopped. With NoPoint the place on
      // the curve is told loosely and the one on the target left open. With LimitOfTarget the
      // place on the curve gets the wider allowance kTouch, while the one on the target is told as
      // it is. Otherwise both are.
      if (code == VekProjectionCrvCrv::NoPoint)  // it breaks off where all places of the target may be feet
        answer.AddAbout(onCurve, kBreak).AddOpen(onTarget);
      else
        (code == VekProjectionCrvCrv::LimitOfTarget ? answer.AddAbout(onCurve, kTouch) : answer << onCurve) << onTarget;
    }
  });
}

// --- Curves laid down on surfaces

static void TellLaidDown(VekLayDownCrvSur& laidDown, Answer& answer) {
  // Runs the operator itself, so callers have to finish all settings first.
  answer << laidDown.Run();
  int count = 0, curve, u, v;
  double length = 0;
  for (laidDown.BeginningCurve(); laidDown.NextCurve(); ++count) {
    VekSurface* support = nullptr;
    VekCrvLimits limits;
    const VekPCurve* const onSurface = laidDown.GetCurve(support, limits);
    // Pieces without a curve on the surface add nothing to the length but still count.
    if (onSurface) length += MeasureLength(*onSurface);
  }
  answer << length << laidDown.GetMaxDistance(curve, u, v) << laidDown.GetLayDownDistance();
  answer << "[" << count << "]";
}

// Needs both a curve on the surface and a line above it, and puts no question if either is null.
static void AskLayDown(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  VekCurve* const iso = MakeIsoCurve(round, *surface);
  VekCurve* const above = MakeLineAbove(round);
  if (!iso || !above) return;
  // Option 1 leaves out a part of the curve that is not as long as one of the distances tried, like 1 of 10.
  const VekCurve* const beside = MakeCopy(round, iso, Foothold(round, *surface).normal * 0.01_mm);
  round.Put("LayDownCrvSur", 5, [&](const Question& question, Answer& answer) {
    const VekCurve* const curve = question.option == 3 ? above : question.option == 4 ? beside : iso;
    // Only option 1 limits the surface, to 87 percent of either direction, so that the curve may
    // run out of it.
    const std::unique_ptr<VekLayDownCrvSur> laidDown(VekCreateLayDownCrvSur(
        question.factory, question.rules, curve, curve->GetLimits(), surface,
        question.option == 1 ? GetPart(*surface, 0, 0.87, 0, 0.87) : surface->GetLimits(), VekSkillUnrun));
    if (question.isUsed) laidDown->Run();
    if (question.option == 2) laidDown->SetExpandDomain(true);
    // The line above starts 7 mm and ends 4 mm from the surface, so 20 leaves room for it.
    if (question.option == 3) laidDown->SetLayDownDistance(20_mm);
    TellLaidDown(*laidDown, answer);
  });

  round.Put("ListOfProjectionCrvSur", 3, [&](const Question& question, Answer& answer) {
    VekListPtrVekCurve curves;
    VekListPtrVekSurface surfaces;
    // Option 0 takes the curve on the surface, options 1 and 2 the line above it, the latter along
    // kSlanting.
    curves.Append(question.option ? above : iso), surfaces.Append(round.surfaces[0]);
    const std::unique_ptr<VekListOfProjectionCrvSur> projection(
        VekCreateProjection(question.factory, question.rules, &curves, &surfaces, 1, 1,
                            question.option == 2 ? &kSlanting : nullptr, VekSkillUnrun));
    projection->SetMaxDistance(20_mm);
    if (question.isUsed) projection->Run();
    answer << projection->Run();
    if (StartsElsewhere(*surface) && answer.IsLeftOut()) return;  // the largest distance drops whole pieces
    VekListPtrVekPCurve** lists = nullptr;
    // GetResult fills lists before anything below reads it. It stays null if the call does not set
    // it.
    answer << projection->GetResult(lists) << projection->GetMaxDistance();
    double length = 0;
    if (lists && lists[0])
      for (const VekPCurve* const curve : *lists[0]) length += MeasureLength(*curve);
    answer << length;
    // The list and the array that holds it are both released here, the list first, because it is
    // reached through the array. With more than one curve or surface in the input, reading and
    // releasing only lists[0] would have to be reconsidered.
    if (lists) delete lists[0];
    delete[] lists;
  });
}

// Whether both ends of an edge above the surface have their feet at the given places.
static void AskCoupling(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  VekCurve* const above = MakeLineAbove(round);
  if (!above) return;
  // The coupling takes edges, so the line is wrapped in one, with a point at either end.
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(round.factory)->CreateSimCurve(above);
  const VekPointOnEdgeCurve* const ends[] = {round.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
                                             round.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge)};
  round.Put("CouplingProjectionOnSurface", 3, [&](const Question& question, Answer& answer) {
    // These ratios are the ones from which MakeLineAbove raised its ends, so both places are feet
    // along the normal. Option 1 moves the second to u = 0.5, away from the foot.
    const VekSurParam start = GetParamAt(*surface, 0.2, 0.3),
                      end = GetParamAt(*surface, question.option == 1 ? 0.5 : 0.8, 0.7);
    const std::unique_ptr<VekCouplingProjectionOnSurface> coupling(
        VekCreateCouplingProjectionOnSurface(question.factory, question.rules, edge, ends[0], edge, ends[1], surface,
                                             &start, &end, question.option == 2 ? &kSlanting : nullptr));
    if (question.isUsed) coupling->Run();
    // Both places are feet along the normal: whether a search along a direction ends in one place from both depends on
    // its steps.
    if (question.option == 2 && answer.IsLeftOut()) return;
    answer << coupling->Run() << coupling->GetCoupling();
    VekPointOnEdgeCurve *first = nullptr, *second = nullptr;
    const VekEdgeCurve* const joining = coupling->GetEdgeCurve(first, second);
    // A length of -1 stands for no joining edge.
    answer << (joining ? MeasureLength(*joining) : -1);
  });
}

// --- Equations, whose roots are projections

static void AskEquations(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  const VekSurface* const surface = round.surfaces[0];
  // A plain vector, so its length is kept. Dividing by 1_mm takes the unit of length out of the
  // products with it.
  const VekMathVector slanting = Describe(VekMathVector(0.3, 0.4, 0.86)) * (1 / 1_mm);
  const double direction[] = {slanting[0], slanting[1], slanting[2]},
               place[] = {round.place.GetX(), round.place.GetY(), round.place.GetZ()};
  round.Put("EquationsOfProjections", 1, [&](const Question& question, Answer& answer) {
    // Their slopes depend on the parameters.
    const bool hasOtherSpeed = IsOtherKind(*curve) || GetPace(*curve) != 1 || GetPace(*surface) != 1;
    if (hasOtherSpeed && answer.IsLeftOut()) return;
    const std::unique_ptr<VekMathFunctionX> tangent(VekCreateCurveTangentDotFunction(curve, direction));
    // The first system projects along the normal, the second along the direction. Both take the
    // same unknowns.
    const std::unique_ptr<VekProjCrvSurSystem> systems[] = {
        std::unique_ptr<VekProjCrvSurSystem>(VekCreateProjCrvSurSystem(question.rules, surface, curve)),
        std::unique_ptr<VekProjCrvSurSystem>(VekCreateDirProjCrvSurSystem(question.rules, direction, surface, curve))};
    const VekSurParam onSurface = Foothold(round, *surface).at;
    for (const double ratio : {0.1, 0.53, 0.9}) {  // no corner of ordinary curves
      const VekCrvParam param = GetParamAt(*curve, ratio);
      const double at = param.GetParam();
      // This equation belongs to a single arc, so it is evaluated at the local parameter, while
      // the tangent function and the systems take the parameter of the whole curve.
      const std::unique_ptr<VekMathFunctionX> foot(VekCreateEquationProjectionPtCrv(
          question.rules, question.factory->GetToleranceObject(), place, curve, param.GetArc()));
      answer << tangent->Eval(at);
      answer << foot->Eval(param.GetLocalParam());
      // The order is u, v, then the parameter of the curve. The three need not be a root: the
      // equations are compared by their values at given places.
      const double unknowns[] = {onSurface.GetParamU(), onSurface.GetParamV(), at};
      double values[2];
      systems[0]->Eval(unknowns, values), answer << values[0] << values[1];
      systems[1]->Eval(unknowns, values);  // seen along axes of its own choice
      // Values along axes that the system chooses can be compared only if the description keeps
      // directions. Otherwise they are marked as open.
      Description::Get().KeepsDirections() ? answer << values[0] << values[1]
                                           : answer.AddOpen(values[0]).AddOpen(values[1]);
    }
  });
}

// --- Samples of a curve

static VekProjCrvSurDisAdm GetBorder(const VekSurface& surface, int drawn) {
  if (drawn == VekProjCrvSurDisAdmNone) return VekProjCrvSurDisAdmNone;
  // Drawn borders 1 and 2 are low and high u, 3 and 4 low and high v. A surface that runs back
  // swaps low and high, for u only.
  const bool isAcrossU = drawn <= 2, isHigh = (drawn % 2 == 0) != (isAcrossU && RunsBack(surface));
  // Direction 1 gives 1 or 2, direction 2 gives 3 or 4. Drawn border 2 on a surface whose u and v
  // are exchanged becomes 2 * 2 - 1 + 1 = 4, or 3 if it also runs back.
  return static_cast<VekProjCrvSurDisAdm>(2 * GetDirection(surface, isAcrossU ? 1 : 2) - 1 + isHigh);
}

// A used operator gets another curve and another surface, but no limits.
static void AskSamples(const Round& round) {
  round.Put("ProjectionCrvSurDisGen", 5, [&](const Question& question, Answer& answer) {
    // Samples are even in the parameter.
    if ((IsOtherKind(*round.curves[0]) || StartsElsewhere(*round.curves[0])) && answer.IsLeftOut()) return;
    if (question.option && StartsElsewhere(*round.surfaces[0]) && answer.IsLeftOut()) return;  // and so do its borders
    if (IsOtherKind(*round.surfaces[0]) && EndsOnAxis(*round.curves[0], *round.surfaces[0]) && answer.IsLeftOut())
      return;
    constexpr int kSteps = 10;
    // As an index, isUsed is 0 or 1, so a used operator begins with the second curve and surface.
    VekProjectionCrvSurDisGen samples(question.factory, question.rules, round.curves[question.isUsed], nullptr,
                                      round.surfaces[question.isUsed], nullptr, kSteps);
    // The border is worked out for the first surface even while a used operator still holds the
    // second, because it has to fit the run that counts.
    samples.SetDeepAdmissibleAnal(GetBorder(*round.surfaces[0], question.option));  // on a border, or none
    if (question.isUsed) samples.Run(), samples.SetCurve(round.curves[0]), samples.SetSurface(round.surfaces[0]);
    answer << samples.Run();
    std::vector<double> distances;
    while (samples.NextPoint()) {
      int rank, side;
      const VekPointOnSurface* const foot =
          question.option ? samples.GetPointOnSurfaceAdm(rank, side) : samples.GetPointOnSurface(rank);
      // Measured to the fixed place of the round and not to the curve, so that the number says
      // where the foot lies without using parameters.
      distances.push_back(foot->GetMathPoint().DistanceTo(round.place));
    }
    answer.AddFeet(distances);
  });
}

// The functions above are reached only through this list, so a new one has to be added here.
int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskPointCurve, AskManyPoints, AskCurvesAndSurface, AskConic, AskCurveCurve, AskLayDown, AskCoupling,
                 AskEquations, AskSamples});
}
