// Questions about whether curves, surfaces and places are the same, and how smoothly they join.

#include <pelmora/comparison/VekCompareGeometryOpe.h>
#include <pelmora/comparison/VekConfusionCrvCrv.h>
#include <pelmora/comparison/VekConfusionPropagationCrvCrv.h>
#include <pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h>
#include <pelmora/comparison/VekConfusionPtOnPCrvPtOnPCrv.h>
#include <pelmora/comparison/VekConfusionPtOnSurPtOnSur.h>
#include <pelmora/comparison/VekConfusionSurSur.h>
#include <pelmora/comparison/VekConnectCheckerInterfaceOfCurveSurface.h>
#include <pelmora/comparison/VekConnectCheckerInterfaceOfCurves.h>
#include <pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h>
#include <pelmora/comparison/VekIdenticalSurSur.h>
#include <pelmora/comparison/VekSurfaceClosure.h>
#include <pelmora/comparison/VekThinLoopDetector.h>
#include <pelmora/comparison/VekTryConfusionCrvCrv.h>
#include <pelmora/factories/ComparisonFactories.h>
#include <pelmora/intersection/VekConfusionEdgeCurveSur.h>

#include "Drawings.h"
#include "MeetingShapes.h"
#include "VekCompareContext.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSurface.h"

// Pairs curves, places, surfaces and faces with displaced copies or with other shapes, and asks
// the comparison operators whether they coincide and how they join. The functions prepare the
// pairs; their questions create an operator, may run it beforehand when isUsed is set, apply one
// option, run it and write the outcome. InOrder may hand a pair back swapped, so whatever belongs
// to the first or second shape has to be swapped along with it, and results are read back by shape
// instead of by position. Many displacements lie on either side of the two tolerances here.
static const double kTolerance = 0.001_mm, kLooseTolerance = 0.1_mm;

// --- Stretches of curves. The copy lies beside the curve, by less than the tolerance or by more.

static VekCurve* MakeNeighbour(const Round& round) {
  // Odd rounds place the copy within the tight tolerance, even rounds beyond it but still within
  // the loose one.
  return MakeCopy(round, round.curves[0], Describe(VekMathVector(round.number % 2 ? 0.0004 : 0.02, 0, 0)));
}

static void AskStretches(const Round& round) {
  const VekCurve *const curve = round.curves[0], *const copy = MakeNeighbour(round);
  const auto at = [&](const VekCurve* of, double ratio) { return GetParamAt(*of, ratio); };
  round.Put("ConfusionCrvCrv", 7, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder(curve, copy);
    // The second pair goes through InOrder just as the curves do, so that 0.25 stays with the
    // copy. Swapped, the copy comes first with 0.25 and the curve second with 0.2. In option 1 the
    // starts thus do not face each other.
    const auto [from, fromOnSecond] = InOrder(0.2, question.option == 1 ? 0.25 : 0.2);
    const std::unique_ptr<VekConfusionCrvCrv> comparison(
        VekCreateConfusion(question.factory, question.rules, first, second, kTolerance, at(first, from), at(first, 0.9),
                           at(second, fromOnSecond), at(second, 0.9)));
    if (question.isUsed) {
      // The earlier run works on another stretch, 0.1 to 0.3. The real limits must then be set
      // again, or the answer would be about that stretch.
      comparison->SetParams(at(first, 0.1), at(first, 0.3), at(second, 0.1), at(second, 0.3));
      comparison->Run();
      comparison->SetParams(at(first, from), at(first, 0.9), at(second, fromOnSecond), at(second, 0.9));
    }
    // The loose tolerance also takes in the copies of even rounds, which the tight one tells
    // apart.
    if (question.option == 2) comparison->SetTolerance(kLooseTolerance);
    if (question.option == 3) comparison->UnsetOnlyPropagation();
    if (question.option == 4) comparison->SetNonExtremityTest();
    if (question.option == 5) comparison->UnsetConfusionTest();
    if (question.option == 6) comparison->SetDetectInvalidMergedCurve();
    answer << comparison->Run() << comparison->GetConfusion();
    // The gap is asked for only after the curves were found to coincide.
    if (comparison->GetConfusion()) answer << comparison->GetMaxGap();
  });

  round.Put("ConfusionPropagationCrvCrv", 2, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder(curve, copy);
    // The stretch ends at 0.9 on the curve but at 0.6 on the copy, so the copy runs out first and
    // the walk cannot cover the whole stretch of the curve.
    const auto [end, endOnSecond] = InOrder(0.9, 0.6);
    const std::unique_ptr<VekConfusionPropagationCrvCrv> walk(VekCreateConfusionPropagation(
        question.factory, question.rules, at(first, 0.2), at(first, end), first, at(second, 0.2),
        at(second, endOnSecond), second, question.option ? kLooseTolerance : kTolerance));
    if (question.isUsed) walk->Run();
    walk->Run();
    answer << walk->GetConfusion() << walk->GetTotalConfusion();
    if (!walk->GetConfusion()) return;
    // Asks for the curve and then the copy, whichever was passed first, so the two ends come in
    // the same order when the pair is swapped.
    for (const VekCurve* const of : {curve, copy}) {
      VekCrvParam last;
      walk->GetConfusionEndOnCurve(of, last);
      answer << GetDrawnParam(*of, last);
    }
  });
}

static void AskSharedStretches(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  // A copy close by, another curve, and the curve itself. The remainder of the option picks one: 3
  // is the copy again with the loose tolerance, and 4 the other curve with a reference curve set.
  const VekCurve* const others[] = {MakeNeighbour(round), round.curves[1], curve};
  round.Put("TryConfusionCrvCrv", 5, [&](const Question& question, Answer& answer) {
    const VekCurve* const other = others[question.option % 3];
    const auto [first, second] = InOrder(curve, other);
    // The stretches overlap in part: for the copy and the curve itself, 0.2 to 0.9 and 0.1 to 0.6
    // have 0.2 to 0.6 in common.
    const auto [part, partOfSecond] = InOrder(GetPart(*curve, 0.2, 0.9), GetPart(*other, 0.1, 0.6));
    const std::unique_ptr<VekTryConfusionCrvCrv> shared(
        VekCreateTryConfusionCrvCrv(question.factory, question.rules, first, part, second, partOfSecond,
                                    question.option == 3 ? kLooseTolerance : kTolerance));
    if (question.isUsed) shared->Run();
    if (question.option == 4) shared->SetStableRefCurve(1);
    answer << shared->Run() << shared->GetConfusion();
    std::vector<double> ends;
    VekCrvLimits limits;
    for (shared->BeginningConfusion(); shared->NextConfusion();) {
      // The limits are read on the same curve in either order of the pair, so that they can be
      // compared.
      shared->GetConfusionLimits(curve, limits);
      ends.push_back(GetDrawnParam(*curve, limits.GetLow()));
      ends.push_back(GetDrawnParam(*curve, limits.GetHigh()));
    }
    // Sorted, so that the order in which the stretches are found does not matter.
    answer.AddSorted(ends);
  });
}

// --- Places. The second one is a hair beside the first, farther away, or at the other end.

static void AskPlaces(const Round& round) {
  // Has entries for options 0 and 1 only. Option 2 takes the far end instead and must not read it.
  const double away[] = {0.0004_mm, 0.5_mm};
  const VekCurve* const curve = round.curves[0];
  const VekCrvParam onCurve = GetEnd(*curve, 0);
  // Length per unit of the parameter, which turns a distance into a step of the parameter: at 50
  // mm per unit, 0.5 mm is a step of 0.01. The derivative at the start must not be zero.
  const double speed = curve->EvalFirstDeriv(onCurve).Norm();
  round.Put("ConfusionPtOnCrvPtOnCrv", 3, [&](const Question& question, Answer& answer) {
    const VekCrvParam other = question.option == 2
                                  ? GetEnd(*curve, 1)
                                  : curve->CreateParam(onCurve.GetParam() + away[question.option] / speed);
    // Created with the same place twice, so an earlier run compares the place with itself.
    // SetParams then gives the pair that is answered.
    const std::unique_ptr<VekConfusionPtOnCrvPtOnCrv> comparison(
        VekCreateConfusion(question.factory, question.rules, onCurve, onCurve, curve, kTolerance, VekSkillUnrun));
    if (question.isUsed) comparison->Run();
    comparison->SetParams(onCurve, other);
    answer << comparison->Run() << comparison->GetConfusion();
  });

  const VekPCurve* const onPlane = round.onPlane[0];
  round.Put("ConfusionPtOnPCrvPtOnPCrv", 3, [&](const Question& question, Answer& answer) {
    const VekCrvParam start = GetParamAt(*onPlane, 0),
                      other = question.option == 2 ? GetParamAt(*onPlane, 1)
                                                   : onPlane->CreateParam(start.GetParam() + away[question.option]);
    const std::unique_ptr<VekConfusionPtOnPCrvPtOnPCrv> comparison(
        VekCreateConfusionOnSurface(question.factory, question.rules, start, start, onPlane, kTolerance));
    if (question.isUsed) comparison->Run();
    comparison->SetParams(start, other);
    answer << comparison->Run() << comparison->GetConfusion();
  });

  const VekSurface* const surface = round.surfaces[0];
  round.Put("ConfusionPtOnSurPtOnSur", 3, [&](const Question& question, Answer& answer) {
    const VekSurParam place = GetBorder(*surface, 0, 0.3);
    // The step leads away from the border, along U or along V, whichever GetDirection names for
    // this surface; the other parameter stays as it is.
    const bool isAlongU = GetDirection(*surface, 1) == 1;
    // GetPace turns the distance into a step of the parameters, as the speed does for curves.
    // Option 2 needs no step, because its second place lies on the opposite border at the same
    // 0.3.
    const double way = question.option == 2 ? 0 : away[question.option] * GetPace(*surface);
    const VekSurParam other = question.option == 2 ? GetBorder(*surface, 1, 0.3)
                                                   : surface->CreateParam(place.GetParamU() + (isAlongU ? way : 0),
                                                                          place.GetParamV() + (isAlongU ? 0 : way));
    const std::unique_ptr<VekConfusionPtOnSurPtOnSur> comparison(
        VekCreateConfusion(question.factory, question.rules, place, place, surface, kTolerance, VekSkillUnrun));
    if (question.isUsed) comparison->Run();
    comparison->SetParams(place, other);
    answer << comparison->Run() << comparison->GetConfusion();
  });
}

// --- Surfaces

static void AskSurfaces(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const VekMathVector along = Foothold(round, *surface).along;
  // A copy in the same place, one 3 mm away, one a hair away, and another surface. Option 4 takes
  // the first again, but with limits.
  const VekSurface* const others[] = {MakeCopy(round, surface, VekMathVector()), MakeCopy(round, surface, along * 3_mm),
                                      MakeCopy(round, surface, along * 0.0004_mm), round.surfaces[1]};
  round.Put("IdenticalSurSur", 5, [&](const Question& question, Answer& answer) {
    const VekSurface* const other = others[question.option % 4];
    const auto [first, second] = InOrder(surface, other);
    const std::unique_ptr<VekIdenticalSurSur> comparison(
        VekCreateIdentical(question.factory, question.rules, first, second, VekSkillUnrun));
    // The earlier run compares the surface with another one. The pair of the question is set again
    // afterwards.
    if (question.isUsed)
      comparison->SetSurfaces(surface, round.surfaces[1]), comparison->Run(), comparison->SetSurfaces(first, second);
    // Each kind has its own tolerance for places beside each other, and some begin at a place of the first one.
    const bool isOther = IsOtherKind(*surface) || Description::Get().Has("swapped");
    if (question.option == 2 && isOther && answer.IsLeftOut()) return;
    // The oldest rules compare limits without a tolerance.
    if (question.option == 4 && !question.rules && answer.IsLeftOut()) return;
    // The limits belong to the original surface, so they are swapped like the surfaces. The type
    // is spelled out because none can be deduced from a pointer and nullptr together.
    const auto [part, whole] = InOrder<const VekSurLimits*>(&round.surfaceParts[0], nullptr);
    if (question.option == 4) comparison->SetLimits(part, whole);
    answer << comparison->Run() << comparison->IsIdentical() << comparison->GetOrientation();
  });

  round.Put("SurfaceClosure", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekSurfaceClosure> closure(
        VekCreateSurfaceClosure(question.factory, question.rules, surface));
    // The earlier run sees a part of the surface. The full limits are then restored before the
    // options, of which 2 and 3 choose the part again.
    if (question.isUsed)
      closure->SetLimits(round.surfaceParts[0]), closure->Run(), closure->SetLimits(surface->GetLimits());
    // Options 0 and 2 ask about the first direction, 1 and 3 about the second. GetDirection
    // translates that into the surface's own U or V.
    if (GetDirection(*surface, 1 + question.option % 2) == 2) closure->SetIsoparType(VekIsoV);
    if (question.option > 1) closure->SetLimits(round.surfaceParts[0]);
    answer << closure->Run() << closure->IsClosedG0();
    StartsElsewhere(*surface) ? answer.AddOpen(closure->IsClosedG1()) : answer << closure->IsClosedG1();
  });
}

static void AskGeometry(const Round& round) {
  const VekGeometry* const first = round.surfaces[0];
  // Two pairs of surfaces and two pairs of curves. Option 4 falls back on the first pair and
  // compares the limits as well.
  const VekGeometry* const pairs[][2] = {{first, MakeCopy(round, round.surfaces[0], VekMathVector())},
                                         {first, round.surfaces[1]},
                                         {round.curves[0], MakeNeighbour(round)},
                                         {round.curves[0], MakeCopy(round, round.curves[0], VekMathVector())}};
  round.Put("CompareGeometry", 5, [&](const Question& question, Answer& answer) {
    // The operator gets the address of the context, so the context is declared first and destroyed
    // last.
    VekCompareContext context(question.rules, kTolerance);
    const std::unique_ptr<VekCompareGeometryOpe> comparison(CreateVekCompareGeometry(question.factory, &context));
    const auto& pair = pairs[question.option % 4];
    // The earlier run compares two surfaces even if the question is about curves, so the operator
    // also changes from one kind of geometry to another.
    if (question.isUsed) comparison->SetGeometries(pairs[1][0], pairs[1][1]), comparison->Run();
    if (question.option == 4) comparison->SetCheckCurrentLimits(true), comparison->SetCheckMaximumLimits(true);
    const auto [one, other] = InOrder(pair[0], pair[1]);
    comparison->SetGeometries(one, other);
    answer << comparison->Run() << static_cast<int>(comparison->GetOutcome());
  });
}

// --- Loops on a surface

constexpr double kCorners[5][2] = {{0.2, 0.2}, {0.7, 0.2}, {0.7, 0.8}, {0.2, 0.8}, {0.2, 0.2}};

// Draws the same four sides on a surface and on a copy lifted along the normal, joins them side by
// side into edges, and asks whether the two faces coincide. The gap is below the tight tolerance
// in odd rounds and above it in even ones.
static void AskFaces(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  const double gap = round.number % 2 ? 0.0004_mm : 0.02_mm;
  VekSurface* const copy = MakeCopy(round, surface, Foothold(round, *surface).normal * gap);
  VekListPtrVekPCurve onSurface, onCopy;
  VekListPtrVekEdgeCurve edges;
  std::vector<VekCrvLimits> limits;
  for (int i = 0; i < 4; ++i) {
    // The fifth corner repeats the first, so i + 1 is valid for the last side and the loop closes.
    const auto makeSide = [&](VekSurface* on) { return DrawLine(on, kCorners[i], kCorners[i + 1]); };
    onSurface.Append(makeSide(surface)), onCopy.Append(makeSide(copy));
    // The lists count from 1, so side i of the loop is element i + 1. Join gets the gap because
    // the two curves are that far apart.
    edges.Append(Join(round, onSurface[i + 1], onCopy[i + 1], gap));
    limits.push_back(onSurface[i + 1]->GetLimits());
    // Without one of the edges no loop can be asked about, and the round puts no question here.
    if (!edges[i + 1]) return;
  }
  VekListPtrVekCrvLimits all;
  // The addresses are taken only now that the vector is full: a push_back may move its elements
  // and would leave earlier pointers dangling.
  for (VekCrvLimits& one : limits) all.Append(&one);
  // One loop of four edges.
  VekRawCollint sizes;
  sizes.Append(4);
  round.Put("ConfusionSurSur", 3, [&](const Question& question, Answer& answer) {
    if (!question.rules) return;  // it has none
    const auto [first, second] = InOrder(surface, copy);
    // Swaps the lists together with the surfaces, by address, so that they are not copied.
    const auto [onFirst, onSecond] = InOrder(&onSurface, &onCopy);
    const std::unique_ptr<VekConfusionSurSur> comparison(VekCreateConfusion(question.factory, question.rules, first,
                                                                            second, sizes, *onFirst, *onSecond, edges,
                                                                            all, kTolerance, VekSkillUnrun));
    if (question.isUsed) comparison->Run();
    if (question.option == 1) comparison->SetConfusionTolerance(kLooseTolerance);
    if (question.option == 2) comparison->SetCheckForIdenticalCanonicals(true);
    answer << comparison->Run() << comparison->GetConfusionState() << comparison->IsConfused();
    // It stops at the first sample that is too far away.
    comparison->IsConfused() ? answer << comparison->GetMaxDistance() : answer.AddOpen(comparison->GetMaxDistance());
  });
}

// A loop that leads along a line and back, straight or round a corner.
static void AskThinLoops(const Round& round) {
  // The third corner lies on the line, 0.05 mm off it or 5 mm off it, against a tolerance of 0.1
  // mm. The length runs from 10 to 59 mm: number 20 gives 30 mm and puts the third corner at 10 mm
  // along the line.
  const double height[] = {0, 0.05_mm, 5_mm}, length = 10_mm + round.number % 50 * 1_mm;
  round.Put("ThinLoopDetector", 3, [&](const Question& question, Answer& answer) {
    const VekSurParam corners[] = {round.plane->CreateParam(0, 0), round.plane->CreateParam(length, 0),
                                   round.plane->CreateParam(length / 3, height[question.option])};
    VekListValPCurveDataElement loop;
    for (int i = 0; i < 3; ++i) {
      PCurveDataElement side;
      // The last side leads back to the first corner. The limits are read from the new curve, and
      // the index of the edge counts from 1.
      side.pCurve = question.factory->CreatePLine(corners[i], corners[(i + 1) % 3], round.plane);
      side.limits = side.pCurve->GetLimits(), side.edgeIndex = i + 1;
      loop.Append(side);
    }
    const std::unique_ptr<VekThinLoopDetector> detector(
        VekCreateThinLoopDetector(question.factory, question.rules, kLooseTolerance, loop));
    if (question.isUsed) detector->Run();
    int first, second, unused;
    answer << detector->Run() << detector->GetOutcome();
    detector->GetNumberOfPCurves(first, second, unused);
    answer << first << second << unused;
  });
}

// --- Joints

static void AskJointOfCurves(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  // The curve itself gives a joint without a gap, the copy one with a small offset, and the other
  // curve whatever its course gives.
  const VekCurve* const others[] = {curve, MakeNeighbour(round), round.curves[1]};
  round.Put("ConnectCheckerOfCurves", 3, [&](const Question& question, Answer& answer) {
    if (Description::Get().Has("reversed") && answer.IsLeftOut()) return;  // it joins an end to a start
    const VekCurve* const other = others[question.option];
    // The first piece ends at 0.4 and the second starts there. These two parameters are passed
    // again below as the places where the pieces meet.
    const VekCrvLimits before = GetPart(*curve, 0, 0.4), after = GetPart(*other, 0.4, 1);
    const std::unique_ptr<VekConnectCheckerInterfaceOfCurves> joint(VekCreateConnectChecker(
        question.factory, question.rules, curve, before, 1, other, after, 1, before.GetHigh(), after.GetLow()));
    // The sum of separate powers of two, 15, asks for four evaluations at once.
    joint->SetNewSpecs(1), joint->SetTypeOfEvaluation(1 + 2 + 4 + 8);
    if (question.isUsed) joint->Run();
    answer << joint->Run() << joint->IsRunOK();
    if (joint->IsRunOK()) answer << joint->GetDistance() << joint->GetAngle() << joint->GetOverlap();
  });
}

// Along the edge of two faces.
static void AskJointOfFaces(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  VekEdgeCurve* const edge = MakeEdge(round, surface);
  // Without an edge there is no joint, and none of the three questions is put.
  if (!edge) return;
  // An edge curve carries one curve for each face. Starting from the one on the surface, the next
  // one belongs to the other face.
  const VekPCurve *const first = edge->GetCurveOn(surface), *const second =
                                                                static_cast<VekPCurve*>(edge->GetNextCurve(first));
  const auto makePoint = [&](double ratio) {
    return round.factory->CreatePointOnEdgeCurve(edge, GetParamAt(*edge, ratio), edge);
  };
  // The middle point is used only for the joint of the edge with a surface.
  VekPointOnEdgeCurve *const start = makePoint(0), *const middle = makePoint(0.5), *const end = makePoint(1);
  round.Put("ConnectCheckerOfSurfaces", 3, [&](const Question& question, Answer& answer) {
    // Face, border and side are swapped by three separate calls and have to stay together. The
    // sides are opposite except in option 1, where both are 1.
    const auto [face, otherFace] = InOrder(surface, second->GetSurface());
    const auto [border, otherBorder] = InOrder(first, second);
    const auto [side, otherSide] = InOrder(1, question.option == 1 ? 1 : -1);
    const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> joint(VekCreateConnectChecker(
        question.factory, question.rules, edge, face, otherFace, start, end, border, otherBorder, side, otherSide));
    joint->SetTypeOfEvaluation(1 + 2 + 4);
    if (question.option == 2) joint->SetNewSpecs(1), joint->SetTypeOfDiscretization(1);
    if (question.isUsed) joint->Run();
    answer << joint->Run() << joint->IsRunOK();
    if (!joint->IsRunOK()) return;
    answer << joint->GetMinMaxGap().GetMax() << joint->GetMinMaxAngle().GetMax();
  });

  round.Put("ConnectCheckerOfCurveSurface", 1, [&](const Question& question, Answer& answer) {
    // The edge is checked against the surface that one of its own curves lies on.
    const std::unique_ptr<VekConnectCheckerInterfaceOfCurveSurface> joint(VekCreateConnectChecker(
        question.factory, question.rules, edge, start, end, middle, surface, surface->GetLimits()));
    joint->SetTypeOfEvaluation(1 + 2);
    if (question.isUsed) joint->Run();
    answer << joint->Run() << joint->IsRunOK();
    if (joint->IsRunOK()) answer << joint->GetDistance() << joint->GetAngle();
  });

  VekSurface* const copy = MakeCopy(round, surface, VekMathVector());
  round.Put("ConfusionEdgeCurveSur", 1, [&](const Question& question, Answer& answer) {
    // In rounds whose number is divisible by 4 the place stays at 0.5 in the second direction, so
    // number 8 leads from (0.1, 0.5) to (0.9, 0.5). The others lead from (0.1, 0.2) to (0.9, 0.8),
    // across both directions.
    const VekSurParam from = GetParamAt(*copy, 0.1, round.number % 4 ? 0.2 : 0.5);
    const VekSurParam to = GetParamAt(*copy, 0.9, round.number % 4 ? 0.8 : 0.5);
    // Each list holds one place and ends with a null pointer.
    const VekSurParam *const starts[] = {&from, nullptr}, *const ends[] = {&to, nullptr};
    const std::unique_ptr<VekConfusionEdgeCurveSur> stretch(VekCreateConfusionEdgeCurveSur(
        question.factory, question.rules, edge, start, end, first, second, copy, copy->GetLimits(), starts, ends));
    if (question.isUsed) stretch->Run();
    stretch->Run();
    VekPointOnEdgeCurve *foundStart = nullptr, *foundEnd = nullptr;
    const VekEdgeCurve* const found = stretch->GetEdgeCurve(foundStart, foundEnd);
    // A length cannot be negative, so -1 marks that no edge curve was found.
    answer << (found ? MeasureLength(*found) : -1);
  });
}

// --- Drawings

// A drawing and its copy a hair beside it are one stretch, also where they close.
static void AskDrawing(const Round& round) {
  VekCurve *const curve = Drawings(round).inSpace[0], *const copy =
                                                          MakeCopy(round, curve, Describe(VekMathVector(0.0005, 0, 0)));
  round.Put("TryConfusionCrvCrv-drawing", 1, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder(curve, copy);
    const std::unique_ptr<VekTryConfusionCrvCrv> shared(VekCreateTryConfusionCrvCrv(
        question.factory, question.rules, first, first->GetLimits(), second, second->GetLimits(), kTolerance));
    if (question.isUsed) shared->Run();
    answer << shared->Run();
    std::vector<double> lengths;
    VekCrvLimits limits;
    for (shared->BeginningConfusion(); shared->NextConfusion();) {
      shared->GetConfusionLimits(curve, limits);
      // Writes lengths instead of parameters, so the answer does not depend on where a closed
      // drawing begins.
      lengths.push_back(MeasureLength(*curve, limits.GetLowParam(), limits.GetHighParam()));
    }
    answer.AddSorted(lengths);
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskStretches, AskSharedStretches, AskPlaces, AskSurfaces, AskGeometry, AskFaces, AskThinLoops,
                 AskJointOfCurves, AskJointOfFaces, AskDrawing});
}
