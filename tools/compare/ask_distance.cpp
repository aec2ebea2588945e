// Questions about distances, and about points that lie on curves and surfaces.

#include <pelmora/distance/VekDistanceCrvSur.h>
#include <pelmora/distance/VekDistanceExtremaCrvCrv.h>
#include <pelmora/distance/VekDistanceMinCrvCrv.h>
#include <pelmora/distance/VekDistanceMinMaxPtCrv.h>
#include <pelmora/distance/VekDistanceMinPtCrv.h>
#include <pelmora/distance/VekDistanceMinPtSur.h>
#include <pelmora/distance/VekDistanceSurSur.h>
#include <pelmora/distance/VekInclusionPtCrv.h>
#include <pelmora/distance/VekInclusionPtSur.h>
#include <pelmora/distance/VekProjectionPtSur.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/ProjectionFactories.h>

#include <algorithm>
#include <cmath>

#include "Questions.h"
#include "VekCartesianPoint.h"
#include "VekCurve.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekRawColl.h"
#include "VekSurface.h"

// Endless shapes have their greatest distances at the end of the model, where rounding is coarse.
static bool AreEndless(const std::vector<double>& distances) {
  // One distance above the bound is enough, and an empty list counts as not endless.
  return std::any_of(distances.begin(), distances.end(), [](double distance) { return distance > 1e5_mm; });
}

// The distances of all solutions, in no order.
template <class Operator>
static std::vector<double> ListDistances(Operator& solved) {
  std::vector<double> distances;
  // BeginningPoint starts the walk anew, so this can be called again after each run, but it leaves
  // the operator standing at its end.
  for (solved.BeginningPoint(); solved.NextPoint();) distances.push_back(solved.GetDistance());
  return distances;
}

static void AskPointCurve(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  const VekCrvLimits &whole = curve->GetLimits(), &part = round.curveParts[0];
  round.Put("DistanceMinPtCrv", 5, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekDistanceMinPtCrv> nearest(
        VekCreateDistanceMin(question.factory, question.rules, round.place, curve, VekSkillRunNow));
    // Comes from the run made on creation, over the whole curve. Options 2 and 3 derive their
    // bounds from it, so it has to be read before the limits change.
    const double distance = nearest->GetDistance();
    // The run on the part gives the tool a past. The whole limits are then put back, or options 2
    // to 4 would be asked about the part.
    if (question.isUsed) nearest->SetLimits(part), nearest->Run(), nearest->SetLimits(whole);
    switch (question.option) {
      case 1:
        nearest->SetLimits(part);
        break;
      case 2:
        // Just too small for the nearest point, as 1.1 below is just large enough: a distance of
        // 10 gives the bounds 9 and 11.
        nearest->SetMaxDistance(0.9 * distance);
        break;
      case 3:
        nearest->SetMaxDistance(1.1 * distance);
        break;
      case 4:
        nearest->SetPointWithInit(round.place, GetParamAt(*curve, 0.4));
        break;
    }
    // Only some kinds say that nothing is near enough, and descend from a start.
    if (question.option > 0 && question.option % 2 == 0 && IsOtherKind(*curve) && answer.IsLeftOut()) return;
    if (question.option == 4 && StartsElsewhere(*curve) && answer.IsLeftOut()) return;  // a descent ends there
    answer << nearest->Run() << nearest->IsSolution();
    // The distance is read only if there is a solution, which the bound of option 2 is meant to
    // rule out.
    if (nearest->IsSolution()) answer << nearest->GetDistance();
  });

  const auto getDistance = [&](double ratio) {
    return curve->EvalPoint(GetParamAt(*curve, ratio)).DistanceTo(round.place);
  };
  // Compares the distances at the ratios 0.3 and 0.7 with that at 0. If the place is equally far
  // from all three, as from a circle around it, hardly any point of the curve stands out as an
  // extreme.
  const bool isOnAxis =
      std::fabs(getDistance(0.3) - getDistance(0)) + std::fabs(getDistance(0.7) - getDistance(0)) < 0.001_mm;
  round.Put("DistanceMinMaxPtCrv", 5, [&](const Question& question, Answer& answer) {
    if (isOnAxis && IsOtherKind(*curve) && answer.IsLeftOut()) return;  // rounding decides which places are extremes
    // This tool is a plain object, not made by a factory function. Here isUsed picks the part
    // instead of an earlier run, and the option goes straight into the constructor.
    VekDistanceMinMaxPtCrv extremes(question.factory, question.rules, round.place, curve,
                                    question.isUsed ? part : whole, question.option);
    VekRawColldouble distances;
    VekRawCollint types;
    answer << extremes.Run();
    extremes.GetDistances(distances), extremes.GetExtremumTypes(types);
    // Types and distances are parallel lists that count from 1. They stay in the order of the
    // tool, so that order is compared as well.
    for (int i = 1; i <= distances.Size(); ++i) answer << types[i] << distances[i];
  });

  round.Put("InclusionPtCrv", 3, [&](const Question& question, Answer& answer) {
    if (question.option == 2 && StartsElsewhere(*curve) && answer.IsLeftOut()) return;
    // The oldest rules count the start of a closed curve twice, unless they know its shape or the place lies behind it.
    if (question.option == 2 && !question.rules && (IsOtherKind(*curve) || RunsBack(*curve)) && answer.IsLeftOut())
      return;
    const double kTolerance = 0.5_mm;
    // Option 2 looks at the very end of the curve, where a passage may be counted at a limit; the
    // others look inside, at ratio 0.3.
    const VekCrvParam foot = question.option == 2 ? GetEnd(*curve, 0) : GetParamAt(*curve, 0.3);
    // The place is moved aside by 0.3, less than the tolerance of 0.5_mm, so the foot stays within
    // reach as long as Describe scales lengths like _mm.
    const VekMathPoint beside = curve->EvalPoint(foot) + Describe(VekMathVector(0.3, 0, 0));
    const std::unique_ptr<VekInclusionPtCrv> passages(
        VekCreateInclusion(question.factory, question.rules, beside, curve, kTolerance));
    if (question.isUsed) passages->SetLimits(part), passages->Run(), passages->SetLimits(whole);
    // Must follow the line above, which would otherwise put the whole limits back.
    if (question.option == 1) passages->SetLimits(part);
    answer << passages->Run();
    answer.AddSorted(ListDistances(*passages));
  });
}

static void AskCurveCurve(const Round& round) {
  // Has gives 0 or 1, used as an index: swapped makes i = 1 and k = 0. Curves and parts are picked
  // with the same index, so each part stays with its curve.
  const int i = Description::Get().Has("swapped"), k = 1 - i;
  const VekCurve *const first = round.curves[i], *const second = round.curves[k];
  const VekCrvLimits &firstPart = round.curveParts[i], &secondPart = round.curveParts[k];
  round.Put("DistanceMinCrvCrv", 5, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekDistanceMinCrvCrv> nearest(
        VekCreateDistanceMin(question.factory, question.rules, first, second, VekSkillRunNow));
    // The least distance between the two whole curves, read before the run on the parts. Options 3
    // and 4 scale it.
    const double distance = nearest->GetDistance();
    if (question.isUsed) {
      nearest->SetLimits(firstPart, secondPart);
      nearest->Run();
      nearest->SetLimits(first->GetLimits(), second->GetLimits());
    }
    switch (question.option) {
      case 1:
        nearest->SetLimits(firstPart, secondPart);
        break;
      case 2:
        // Option 2 limits round.curves[0] alone. That curve is the first argument if i is 0 and
        // the second if the pair is swapped, so the same shape is cut in both cases.
        i == 0 ? nearest->SetLimits(firstPart, second->GetLimits())
               : nearest->SetLimits(first->GetLimits(), secondPart);
        break;
      case 3:
        nearest->SetMaxDistance(0.9 * distance);
        break;
      case 4:
        nearest->SetMaxDistance(1.1 * distance);
        break;
    }
    // Only options 3 and 4 set a bound. If the curves touch, 0.9 and 1.1 times a distance near
    // zero are both near zero, and the two cases can no longer be told apart.
    const bool isTie = question.option > 2 && distance < question.factory->GetResolution();
    if (isTie && answer.IsLeftOut()) return;  // rounding decides whether they are nearer than nothing
    answer << nearest->Run() << nearest->MinDistanceFound();
    if (nearest->MinDistanceFound()) answer << nearest->GetDistance();
  });

  round.Put("DistanceExtremaCrvCrv", 4, [&](const Question& question, Answer& answer) {
    const double kMaxDistance = 57_mm;  // never that of ordinary shapes, where rounding would decide
    const std::unique_ptr<VekDistanceExtremaCrvCrv> extremes(
        CreateVekDistanceExtremaCrvCrv(question.factory, question.rules, first, second));
    // Unlike in the question above, the limits are not put back, so a used tool is asked about the
    // parts.
    if (question.isUsed) extremes->SetLimits(firstPart, secondPart);  // a second run would add to the first
    if (question.option == 1) extremes->SetMaxDistance(kMaxDistance, false);
    // Same bound as option 1, but with the flag set that lets the search stop early; the extremes
    // found then depend on the order of the search.
    if (question.option == 2) extremes->SetMaxDistance(kMaxDistance, true);
    if (question.option == 3) extremes->SetLinear(true);
    answer << extremes->Run();

    std::vector<double> distances;
    VekCrvParam onFirst, onSecond;
    double distance;
    for (extremes->BeginningExtremum(); extremes->NextExtremum();)
      extremes->GetExtremum(onFirst, onSecond, distance), distances.push_back(distance);
    // These two flags are the last thing option 2 answers, which is why they come before the
    // return.
    answer << extremes->IsMaxDistanceReached() << extremes->IsStoppedAboveMaxDistance();
    if (question.option == 2) return;  // it stops at any of those that exceed the distance
    // The copy of a curve that touches crosses a few times instead.
    const bool touches = !distances.empty() && std::ranges::min(distances) < question.factory->GetResolution();
    if (touches && (IsOtherKind(*first) || IsOtherKind(*second)) && answer.IsLeftOut()) return;
    answer << extremes->GetNumberOfExtremumAreas();
    answer.AddFeet(distances, IsOtherKind(*first) || IsOtherKind(*second));
  });
}

// Indexed by the options 0 to 3. In the two questions that use it, higher options fall back to
// entry 0, the absolute least distance.
static constexpr VekDistanceType kDistanceTypes[] = {VekAbsoluteMinDist, VekAbsoluteMaxDist, VekLocalMinDist,
                                                     VekLocalMaxDist};

static void AskCurveSurface(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  const VekSurface* const surface = round.surfaces[0];
  const auto ask = [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekDistanceCrvSur> distances(
        VekCreateDistance(question.factory, question.rules, curve, surface,
                          kDistanceTypes[question.option < 4 ? question.option : 0], VekSkillUnrun));
    if (question.isUsed) {
      // SetLimits is called once with limits of a curve and once with limits of a surface; the
      // type of the argument decides which shape is cut.
      distances->SetLimits(round.curveParts[0]), distances->SetLimits(round.surfaceParts[0]);
      distances->Run();
      // Without this, the options that set no limits of their own would be asked about the parts.
      distances->SetLimits(curve->GetLimits()), distances->SetLimits(surface->GetLimits());
    }
    if (question.option == 4) distances->SetLimits(round.curveParts[0]), distances->SetLimits(round.surfaceParts[0]);
    // The tool was made for curves[0] and gets another curve afterwards, so its next run must not
    // use anything kept from the first.
    if (question.option == 5) distances->SetCurve(round.curves[1]);
    if (question.option == 6) {
      // The bound depends on the least distance, so this option needs a run of its own first. With
      // a least distance of 10, the bound is 9 and nothing lies within it.
      distances->Run();
      const double least = distances->GetMinDistance();
      if (least < question.factory->GetResolution() && answer.IsLeftOut()) return;  // rounding decides
      distances->SetMaxDistance(0.9 * least);
    }
    answer << distances->Run();
    // Kept in a list, as it is read several times: for endless shapes, for a curve inside the
    // surface, and for the answer.
    const std::vector<double> all = ListDistances(*distances);
    if (AreEndless(all) && answer.IsLeftOut()) return;
    // The copy of a curve that lies in a plane sways over it.
    const bool isIn = !all.empty() && std::ranges::max(all) < question.factory->GetResolution();
    if (question.option == 3 && isIn && IsOtherKind(*curve) && answer.IsLeftOut()) return;
    answer.AddSorted(all);
  };
  round.Put("DistanceCrvSur", 7, ask);
}

static void AskPointSurface(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const VekSurLimits whole = surface->GetLimits(), &part = round.surfaceParts[0];
  round.Put("DistanceMinPtSur", 6, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekDistanceMinPtSur> nearest(
        VekCreateDistanceMin(question.factory, question.rules, round.place, surface, 1, VekSkillRunNow));
    const double distance = nearest->GetDistance();
    // As with the curve, the tool runs on the part and then gets the whole limits back before the
    // option is applied.
    if (question.isUsed) nearest->SetLimits(part), nearest->Run(), nearest->SetLimits(whole);
    switch (question.option) {
      case 1:
        nearest->SetLimits(part);
        break;
      case 2:  // other minima are those of free forms
        // This return leaves the whole lambda, not just the switch, so nothing goes into the
        // answer after it.
        if (IsOtherKind(*surface) && answer.IsLeftOut()) return;
        nearest->SetSolutionMode(2);
        break;
      case 3:
        nearest->SetBorderSolutionMode(false);
        break;
      case 4:
        // Slightly above the nearest distance found on creation, so that the nearest point stays
        // within the bound.
        nearest->SetMaxDistanceBound(1.1 * distance);
        break;
      case 5:  // it descends from there, unless it knows the shape
        if (Description::Get().Has("nurbs") && answer.IsLeftOut()) return;
        nearest->SetPoint(round.place, GetParamAt(*surface, 0.3, 0.6));
        break;
    }
    nearest->Run();
    // The return value of the run above is not compared here. The feet come first, then the least
    // distance that the tool reports itself.
    answer.AddFeet(ListDistances(*nearest)) << nearest->GetMinDistance();
  });

  round.Put("ProjectionPtSur", 4, [&](const Question& question, Answer& answer) {
    const VekMathDirection direction = Describe(VekMathDirection(0.3, 0.4, 0.86));
    // Without a direction the pointer is null; option 3 passes the address of direction, which is
    // declared before the tool and so outlives it.
    const std::unique_ptr<VekProjectionPtSur> feet(
        VekCreateProjection(question.factory, question.rules, question.factory->CreateCartesianPoint(round.place),
                            surface, question.option == 3 ? &direction : nullptr, VekSkillUnrun));
    // This tool takes its limits by pointer. part and whole belong to the surrounding function, so
    // both stay valid for as long as the tool lives.
    if (question.isUsed) feet->SetLimits(&part), feet->Run(), feet->SetLimits(&whole);
    if (question.option == 1) feet->SetLimits(&part);
    if (question.option == 2) feet->SetInteriorSolMode(true);
    answer << feet->Run() << feet->GetNumberOfCurves() << feet->GetNumberOfSurfaces();
    answer.AddFeet(ListDistances(*feet));
  });

  round.Put("InclusionPtSur", 3, [&](const Question& question, Answer& answer) {
    // So do the places on the seam of a closed surface.
    if (question.option == 2 && !question.rules && IsOtherKind(*surface) && answer.IsLeftOut()) return;
    const double kTolerance = 0.1_mm;
    // Option 2 takes a place on the border of the surface, the others one inside it.
    const VekSurParam foot = question.option == 2 ? GetBorder(*surface, 0, 0.6) : GetParamAt(*surface, 0.4, 0.6);
    VekMathVector normal;
    surface->EvalNormal(foot, normal);
    // The place is lifted off the surface along the normal by half the tolerance, 0.05_mm for a
    // unit normal, so it is near enough without lying on the surface. GetSide picks the side to
    // which it is lifted.
    const std::unique_ptr<VekInclusionPtSur> places(VekCreateInclusion(
        question.factory, question.rules, surface->EvalPoint(foot) + normal * (GetSide(*surface) * kTolerance / 2),
        surface, kTolerance, 1, VekSkillUnrun));
    if (question.isUsed) places->SetLimits(part), places->Run(), places->SetLimits(whole);
    // Leaves out solutions on the border. The place of option 1 lies inside the surface.
    if (question.option == 1) places->SetBorderSolutionMode(false);
    answer << places->Run();
    answer.AddSorted(ListDistances(*places));
  });
}

static void AskSurfaceSurface(const Round& round) {
  // The same exchange as for two curves: one pair of indices serves surfaces and parts, so they
  // cannot get mixed up.
  const int i = Description::Get().Has("swapped"), k = 1 - i;
  const VekSurface *const first = round.surfaces[i], *const second = round.surfaces[k];
  const VekSurLimits &firstPart = round.surfaceParts[i], &secondPart = round.surfaceParts[k];
  round.Put("DistanceSurSur", 6, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekDistanceSurSur> distances(
        VekCreateDistance(question.factory, question.rules, first, second,
                          kDistanceTypes[question.option < 4 ? question.option : 0], VekSkillUnrun));
    if (question.isUsed) {
      // Both shapes are surfaces, so the first argument tells which of them the limits are for.
      distances->SetLimits(first, firstPart), distances->SetLimits(second, secondPart);
      distances->Run();
      distances->SetLimits(first, first->GetLimits()), distances->SetLimits(second, second->GetLimits());
    }
    if (question.option == 4) distances->SetLimits(first, firstPart), distances->SetLimits(second, secondPart);
    // The comma runs the tool before its least distance is read. The bound then lies below that
    // distance, 9 for a distance of 10, and the run in the next line has to respect it.
    if (question.option == 5) distances->Run(), distances->SetMaxDistance(0.9 * distances->GetAbsoluteMinDistance());
    answer << distances->Run();
    const std::vector<double> all = ListDistances(*distances);
    // Checked before the distances go into the answer, as one coarse value would spoil the
    // comparison of the whole list.
    if (AreEndless(all) && answer.IsLeftOut()) return;
    answer.AddSorted(all);
  });
}

// Between two runs, a line moves along a long spring.
static void AskMovedLine(const Round& round) {
  // The remainders vary the end from round to round: number 107 gives x = 20 + 2 and z = 150 - 7,
  // thus (22, 0, 143). z stays between 51 and 150, well away from the start at 10.
  const VekMathPoint start = Describe(VekMathPoint(20, 0, 10)),
                     end = Describe(VekMathPoint(20 + round.number % 5, 0, 150 - round.number % 100));
  const VekMathVector way = Describe(VekMathVector(10, round.number % 3, 0));
  // Drawn in round.sketches and then described, with an angle that ends at 40 full turns. Many
  // turns give many near places, so a search that began at the old nearest point could end at a
  // wrong one.
  const VekCurve* const spring =
      round.Describe(round.sketches->CreateHelix(VekMathAxis(), VekMathPoint(10, 0, 0), 5, 0, 40 * Vek2PI));
  round.Put("DistanceMinCrvCrv of a moved line", 2, [&](const Question& question, Answer& answer) {
    // A used line begins at start and is moved to end later; a fresh one is made at end. Both
    // cases thus ask about the same line and should give the same distance.
    const VekMathPoint first = question.isUsed ? start : end;
    VekLine* const line = question.factory->CreateLine(first, first + way);
    // The option only exchanges the two arguments, so the moved line is once the first curve and
    // once the second.
    const std::unique_ptr<VekDistanceMinCrvCrv> nearest(
        question.option ? VekCreateDistanceMin(question.factory, question.rules, line, spring, VekSkillRunNow)
                        : VekCreateDistanceMin(question.factory, question.rules, spring, line, VekSkillRunNow));
    // The line is changed behind the tool's back, through the pointer the tool was given. The new
    // run must read the line again rather than rely on what the first run kept.
    if (question.isUsed) line->SetOrigin(end), nearest->Run();
    // A fresh tool gets no run here, since it already ran when it was made.
    answer << nearest->GetDistance();
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskPointCurve, AskCurveCurve, AskCurveSurface, AskPointSurface, AskSurfaceSurface, AskMovedLine});
}
