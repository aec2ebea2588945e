// Questions about intersections.

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekAutoIntersectionPCrv.h>
#include <pelmora/intersection/VekIntersectionCrvCrv.h>
#include <pelmora/intersection/VekIntersectionCrvSur.h>
#include <pelmora/intersection/VekIntersectionPCrvPCrv.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/intersection/VekIntersectionTriSur.h>
#include <pelmora/intersection/VekTangentSurSurSingular.h>

#include <algorithm>
#include <cmath>

#include "Drawings.h"
#include "MakeKnots.h"
#include "MeetingShapes.h"
#include "SplineSurface.h"
#include "TouchingFaces.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekSetOfSurParams.h"
#include "VekSurface.h"

// Puts questions to operators that intersect curves, curves on surfaces, and surfaces, and writes
// what they find into answers that can be compared. An asking function takes or builds shapes from
// a round and hands a named question with its number of options to Put. The question creates an
// operator from its own factory and rules, applies the chosen option, runs it and tells the
// result, often as sorted places and lengths so that order counts less. A used operator has
// already run, in many questions on other input that is then put back, so state left from that run
// would show in the answer. Cases whose answer depends on how a shape is described may end early
// through IsLeftOut. The main function passes the askers to AskAll.
static const VekMathBox kBox = Describe(VekMathBox(VekMathPoint(-35, -35, -35), VekMathPoint(25, 45, 35)));
// The loose tolerance is a hundred times the resolution. The hair is less than half of it, so
// shapes moved by a hair still count as coincident, and two places within a hair of each other are
// taken for one.
static const double kLooseTolerance = 0.1_mm, kHair = 0.0004_mm;  // the resolution is 0.001

// How long a stretch of a curve is, and where it ends. That of a closed one may be cut where it begins.
static void TellStretch(const VekCurve& curve, const VekCrvLimits& limits, Answer& answer) {
  // The length is measured from the low to the high parameter and the two ends are sorted, so it
  // makes no difference which end the operator's limits name first.
  answer << MeasureLength(curve, limits.GetLowParam(), limits.GetHighParam()) << "[";
  answer.AddSorted({GetDrawnParam(curve, limits.GetLow()), GetDrawnParam(curve, limits.GetHigh())}) << "]";
}

// --- Curve and curve

static void TellMeetings(VekIntersectionCrvCrv& meeting, const VekCurve* first, Answer& answer) {
  // When swapped, AskCurveCurve hands `first` to the operator as its second curve, so the side has
  // to follow. Where both curves are the same object, as with option 7, the pointer alone would
  // not tell them apart.
  const int side = Description::Get().Has("swapped") ? 2 : 1;
  std::vector<double> places;
  for (meeting.BeginningPoint(); meeting.NextPoint();)
    places.push_back(GetDrawnParam(*first, meeting.GetCurveParam(first, side)));
  // Points are collected first and sorted here, because the order in which an operator finds them
  // is not part of the answer.
  answer.AddSorted(places) << meeting.GetNumberOfCurves();
  for (meeting.BeginningCurve(); meeting.NextCurve();) TellStretch(*first, meeting.GetCurveLimits(first), answer);
}

// Option 0 sets nothing and options 1 to 7 are the cases of the switch, so the 8 given to Put must
// grow with them. The lambda refers to the locals of this function and must not be kept beyond its
// return.
static void AskCurveCurve(const Round& round, const std::string& name, VekCurve* first, VekCurve* second) {
  // The two parts differ, 0.2 to 0.9 and 0.1 to 0.6, so limits that end up on the wrong curve
  // change the result.
  const VekCrvLimits firstPart = GetPart(*first, 0.2, 0.9), secondPart = GetPart(*second, 0.1, 0.6);
  round.Put("IntersectionCrvCrv-" + name, 8, [&](const Question& question, Answer& answer) {
    // Settings belong to the first or the second one, so these are exchanged without any.
    const bool isSwapped = Description::Get().Has("swapped");
    // IsLeftOut stands last in the condition, so it is asked only when the case applies. The
    // question then ends before an operator is created.
    if (isSwapped && (question.option || question.isUsed) && answer.IsLeftOut()) return;
    // The operator is created without running. The options below must be set before the explicit
    // call of Run to have an effect on it.
    const std::unique_ptr<VekIntersectionCrvCrv> meeting(VekCreateIntersection(
        question.factory, question.rules, static_cast<const VekCurve*>(isSwapped ? second : first),
        isSwapped ? first : second, VekSkillUnrun));
    // The first run is made against another curve, then the real one is put back. For the name
    // "chance" both are round.curves[1], so there the same pair simply runs twice.
    if (question.isUsed) meeting->SetCurve(round.curves[1]), meeting->Run(), meeting->SetCurve(second);
    switch (question.option) {
      case 1:
        meeting->UseLimits(&firstPart, &secondPart);
        break;
      case 2:
        meeting->SetTolerance(kLooseTolerance);
        break;
      case 3:
        meeting->Force3DCompute(true);
        break;
      case 4:
        meeting->SetReconvergence(1);
        break;
      case 5:
        meeting->SetPlaneMethod(true);
        break;
      // Unlike option 1, this gives limits for the first curve alone and passes null for the
      // second.
      case 6:
        meeting->UseLimits(&firstPart, nullptr);
        break;
      // This replaces the second curve by round.curves[0], which each caller also passes as the
      // first, so the curve meets itself.
      case 7:
        meeting->SetCurve(round.curves[0]);
        break;
    }
    answer << meeting->Run();
    TellMeetings(*meeting, first, answer);
  });
}

// Meets one curve with four partners: an unrelated curve, a line through one of its places, a line
// along its tangent there, and a copy of itself moved by less than the resolution.
static void AskCurves(const Round& round) {
  VekCurve* const curve = round.curves[0];
  // Odd rounds take the middle of the curve, where symmetric shapes have special places, and even
  // rounds take a place off the middle.
  const double ratio = round.number % 2 ? 0.5 : 0.37;
  const VekCrvParam middle = GetParamAt(*curve, ratio);
  const VekMathPoint place = curve->EvalPoint(middle);
  VekMathVector along = curve->EvalFirstDeriv(middle);
  const VekMathVector next = curve->EvalFirstDeriv(GetParamAt(*curve, ratio + 1e-9));
  // The cross product is compared with the product of both lengths, so the test is on the sine of
  // the angle alone, whatever the speed of the curve. Above 0.001, about 0.06 degrees within a
  // step of 1e-9, the place is taken for a corner.
  if ((next ^ along).Norm() > 1e-3 * next.Norm() * along.Norm())
    along = next;  // at a corner: as the drawn curve goes on
  // The tangent line below is measured in millimetres along this vector, so it needs length one.
  along.Normalize();
  // Without this, a curve that runs the other way would get a tangent line with its ends
  // exchanged, and the parameters on that line would change.
  if (RunsBack(*curve)) along = -along;
  const VekMathVector across = Describe(VekMathVector(3, 40, 5));
  AskCurveCurve(round, "chance", curve, round.curves[1]);
  // The place is the middle of the line, which reaches about 40.4 to either side, the length of
  // (3, 40, 5).
  AskCurveCurve(round, "through", curve, round.factory->CreateLine(place - across, place + across));
  // The line is 100 mm long and touches the curve at its own middle.
  AskCurveCurve(round, "tangent", curve, round.factory->CreateLine(place - along * 50_mm, place + along * 50_mm));
  // The copy is moved by 0.0004 along x, below the resolution of 0.001, so the curves can coincide
  // over a stretch although no coordinates need to match exactly.
  AskCurveCurve(round, "copy", curve, MakeCopy(round, curve, Describe(VekMathVector(0.0004, 0, 0))));
}

// --- Curves on one surface

static void AskPCurves(const Round& round, const std::string& name, const VekPCurve* first, const VekPCurve* second) {
  // Each part is paired with its curve below, so that InOrder exchanges both together and a curve
  // never gets the limits of the other.
  const VekCrvLimits firstPart = GetPart(*first, 0.2, 0.9), secondPart = GetPart(*second, 0.1, 0.6);
  round.Put("IntersectionPCrvPCrv-" + name, 8, [&](const Question& question, Answer& answer) {
    const auto [one, other] = InOrder(std::pair(first, firstPart), std::pair(second, secondPart));
    const std::unique_ptr<VekIntersectionPCrvPCrv> meeting(
        VekCreateIntersection(question.factory, question.rules, one.first, other.first, VekSkillUnrun));
    // A used operator first runs on the parts and then gets the full limits back. Limits that
    // survive from the first run would shorten the result.
    if (question.isUsed) {
      meeting->SetPCurves(one.first, one.second, other.first, other.second);
      meeting->Run();
      meeting->SetPCurves(one.first, one.first->GetLimits(), other.first, other.first->GetLimits());
    }
    if (question.option == 1) meeting->SetPCurves(one.first, one.second, other.first, other.second);
    // It replaces the second curve.
    if (question.option == 7 && Description::Get().Has("swapped") && answer.IsLeftOut()) return;
    if (question.option == 2) meeting->SetExtremityTol(kLooseTolerance);
    if (question.option == 3) meeting->SetConfusionTol(kLooseTolerance);
    if (question.option == 4) meeting->SetTangentialTolerance(kLooseTolerance);
    if (question.option == 5) meeting->SetNoTangentialExtremitySolution();
    if (question.option == 6) meeting->SetStabilizeConfusions(1);
    // The new curve comes with its own limits, as those of the replaced curve mean nothing on it.
    if (question.option == 7) meeting->SetPCurve(round.onPlane[2], round.onPlane[2]->GetLimits());
    answer << meeting->Run() << meeting->GetNumberOfPoints() << meeting->GetNumberOfMixedPoints();
    // After option 7 the operator holds another curve, so the answer is told on that one.
    const VekPCurve* const asked = question.option == 7 ? round.onPlane[2] : first;
    VekCrvParam place;
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      // In the question "itself" both curves are the same object, and only this number says which
      // of them is meant. Unlike with curves in space, the parameters are written as they come,
      // unsorted, so the order of the points counts here.
      meeting->GetCurveParam(asked, place, Description::Get().Has("swapped") ? 2 : 1);
      answer << place.GetParam() << meeting->GetPointCrossing(asked);
    }
    for (meeting->BeginningConfusion(); meeting->NextConfusion();) {
      VekCrvLimits stretch;
      meeting->GetConfusionLimits(asked, stretch);
      TellStretch(*asked, stretch, answer);
    }
  });
}

// A spline that is likely to cross itself.
static VekPCurve* MakeTangle(const Round& round) {
  // The path turns back over itself several times, and the shifts below keep its points in the
  // same sequence while they change its shape.
  constexpr double kPlaces[][2] = {{0, 0}, {40, 10}, {30, 40}, {10, 30}, {20, -10}, {50, -20}, {50, 30}, {0, 20}};
  VekMathSetOfPointsND places(2);
  for (const auto& [u, v] : kPlaces) {
    // The whole path moves in u, but only points with u above 20 move in v, so the spline is bent
    // and not just shifted. In round 8 the shifts are 5 and 15: (40, 10) becomes (45, -5) and (10,
    // 30) becomes (15, 30). The shapes repeat after 35 rounds.
    const double place[] = {u + 5 * (round.number % 7), v - 5 * (round.number % 5) * (u > 20)};
    places.AddPoint(place);
  }
  return round.Describe(round.sketches->CreatePSpline(places, 0, 1, round.sketchedPlane));
}

// Asks where one curve crosses itself. The limits are given when the operator is created, so
// option 1 is decided there, while option 2 is set afterwards, even on an operator that has run.
static void AskSelfIntersection(const Round& round) {
  const VekPCurve* const tangle = MakeTangle(round);
  round.Put("AutoIntersectionPCrv", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekAutoIntersectionPCrv> crossings(
        VekCreateAutoIntersectionPCrv(question.factory, question.rules, tangle,
                                      question.option == 1 ? GetPart(*tangle, 0.2, 0.9) : tangle->GetLimits()));
    if (question.isUsed) crossings->Run();
    if (question.option == 2) crossings->SetMaximumNumSolutions(1);
    answer << crossings->Run() << crossings->GetNumberOfSelfIntersection() << crossings->GetNumberOfCuttingLimits();
    // With at most one solution allowed, which crossing is reported is open, so only the status
    // and the two counts are compared.
    if (question.option == 2) return;  // any of them
    for (crossings->BeginningSelfIntersection(); crossings->NextSelfIntersection();) {
      // A crossing has two parameters on the same curve, one for each time the curve passes the
      // place.
      double both[2];
      crossings->GetSelfIntersection(both);
      answer << both[0] << both[1];
    }
  });
}

static void AskOnSurface(const Round& round) {
  const auto& [first, second, third] = round.onPlane;
  AskPCurves(round, "chance", first, second);
  // The same pointer is passed twice, so the operator has to deal with a curve that coincides with
  // itself over its full length.
  AskPCurves(round, "itself", first, first);
  AskPCurves(round, "tangle", MakeTangle(round), third);
  AskSelfIntersection(round);
}

// --- Curve and surface

// `box`: where points count, null for all.
static void TellMeetings(VekIntersectionCrvSur& meeting, const VekCurve& curve, const VekSurface& surface,
                         Answer& answer, const VekMathBox* box) {
  constexpr int kTangential = 5;
  // This reads the point the operator currently stands on, so it may be called only inside a loop
  // over NextPoint. Without a box it is false and evaluates nothing.
  const auto isOutside = [&] { return box && !box->IsContaining(curve.EvalPoint(meeting.GetCurveParam())); };
  int outside = 0;
  // The points are walked twice, first to count those outside. With 5 points and 2 of them
  // outside, the number written is 3, and it comes before any point.
  for (meeting.BeginningPoint(); meeting.NextPoint();) outside += isOutside();
  answer << "[" << meeting.GetNumberOfPoints() - outside << "]" << meeting.GetNumberOfCurves()
         << meeting.IsMixedSolution();
  std::vector<VekMathPoint> known;
  const VekCrvParam start = curve.GetStartLimit(), end = curve.GetEndLimit();
  // The ends are compared as places, since a closed curve has different parameters at its two
  // ends.
  const bool isClosed = curve.EvalPoint(start).DistanceTo(curve.EvalPoint(end)) <= kHair;
  for (meeting.BeginningPoint(); meeting.NextPoint();) {
    if (isOutside()) continue;
    const VekCrvParam at = meeting.GetCurveParam();
    const VekMathPoint place = curve.EvalPoint(at);
    // The sign depends on which way the surface normal points, so it is multiplied by the side of
    // the surface below. The tangential value names a kind of contact and not a direction, so it
    // is written unchanged.
    const int sign = meeting.GetPointSign();
    // On a seam of the surface, and where the curve closes, a place counts twice.
    const bool isTwin = std::ranges::any_of(known, [&](const auto& other) { return place.DistanceTo(other) <= kHair; });
    // Only places already told are compared, so the first of two equal places is written plainly
    // and the later one in brackets. For A, B and A again, just the third gets them.
    if (isTwin) answer << "[";
    const bool isWhereItCloses = isClosed && place.DistanceTo(curve.EvalPoint(end)) <= kHair;
    // Where the curve closes, the operator may name either end. The smaller of the two drawn
    // parameters is written in both cases, so ends drawn at 0 and 1 always give 0.
    answer << (isWhereItCloses ? std::min(GetDrawnParam(curve, start), GetDrawnParam(curve, end))
                               : GetDrawnParam(curve, at))
           << (sign == kTangential ? sign : sign * GetSide(surface));
    if (isTwin) answer << "]";
    known.push_back(place);
  }
  for (meeting.BeginningCurve(); meeting.NextCurve();) {
    TellStretch(curve, meeting.GetCurveBoundaries(), answer);
    const VekPCurve* const onSurface = meeting.GetPCurve();
    // A stretch may come without a curve on the surface. It is written as -1, which no length can
    // be.
    answer << (onSurface ? MeasureLength(*onSurface) : -1);
  }
}

// Asks for the first shared stretch once more, now from end to end.
static void AskBetweenEnds(const VekCurve& curve, VekIntersectionCrvSur& meeting, bool triesOnly) {
  // This run only finds the stretch, and the caller runs the operator again afterwards. If there
  // is no stretch, or none with a curve on the surface, nothing is set and the second run just
  // repeats the first.
  meeting.Run();
  if (!meeting.NextCurve()) return;
  const VekPCurve* const onSurface = meeting.GetPCurve();
  if (!onSurface) return;
  VekCrvParam start, end;
  VekSurParam startOnSurface, endOnSurface;
  meeting.GetCurveBoundaries(start, end);
  onSurface->GetSurParam(onSurface->GetStartLimit(), startOnSurface);
  onSurface->GetSurParam(onSurface->GetEndLimit(), endOnSurface);
  // The start of the curve must go with the surface parameter of the same place. If the two starts
  // lie more than 0.01 mm apart, ten times the resolution, the curve on the surface runs the other
  // way and its ends are exchanged.
  if (curve.EvalPoint(start).DistanceTo(onSurface->EvalPoint(onSurface->GetStartLimit())) > 0.01_mm)
    std::swap(startOnSurface, endOnSurface);  // a circle on a plane may run back
  if (triesOnly)
    meeting.SetTryOnlyConfusion(start, startOnSurface, end, endOnSurface, true);
  else
    meeting.ComputeConfusionBetweenPoints(start, startOnSurface, end, endOnSurface);
}

// Option 0 matches no case and leaves the operator as it is. Options 12 and 13 already run it in
// here. The others only set something for the caller's run.
static void SetOption(const Round& round, int option, const VekCurve& curve, VekIntersectionCrvSur& meeting) {
  switch (option) {
    case 1:
      return meeting.SetCurveLimits(GetPart(curve, 0.2, 0.9));
    case 2:
      return meeting.SetSurfaceLimits(round.surfaceParts[0]);
    case 3:
      return meeting.SetTolerance(kLooseTolerance);
    case 4:
      return meeting.UnsetExtremitiesSearch();
    // The caller must filter the points with the same box when it tells them.
    case 5:
      return meeting.SetSearchBox(kBox);
    case 6:
      return meeting.UnsetConfusionBetweenZeros();
    case 7:
      return meeting.SetBorderSolutions(true);
    case 8:
      return meeting.SetNoPointAtConfusionExtremity(true);
    case 9:
      return meeting.SetMixedSolutionsTreatment();
    case 10:
      return meeting.SetExpensiveSurface();
    case 11:
      return meeting.SetCurveLimits(GetPart(curve, 0.5, 1));  // where a line through the surface meets it
    case 12:
      return AskBetweenEnds(curve, meeting, false);
    case 13:
      return AskBetweenEnds(curve, meeting, true);
    // From here on the operator works on another surface, so the caller has to tell the answer
    // with that surface too. Otherwise the signs would be taken from the wrong side.
    case 14:
      return meeting.SetSurface(round.surfaces[1]);
  }
}

static void AskCurveSurface(const Round& round, const std::string& name, VekCurve* curve) {
  // MakeIsoCurve may give null, and then the question isn't put at all.
  if (!curve) return;
  VekSurface* const surface = round.surfaces[0];
  // The 15 options are 0 and the cases 1 to 14 of SetOption, so the two must be changed together.
  round.Put("IntersectionCrvSur-" + name, 15, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekIntersectionCrvSur> meeting(
        VekCreateIntersection(question.factory, question.rules, curve, surface, VekSkillUnrun));
    // Both shapes are replaced for the first run and then put back, so anything remembered about
    // either of them would show.
    if (question.isUsed) {
      meeting->SetSurface(round.surfaces[1]), meeting->SetCurve(round.curves[1]);
      meeting->Run();
      meeting->SetSurface(surface), meeting->SetCurve(curve);
    }
    // The box spares pieces of the surface. What else these hold is found, too.
    const auto isOther = [](const VekGeometry& shape) { return IsOtherKind(shape) || StartsElsewhere(shape); };
    // The box can be compared only if the description keeps boxes and both shapes still have their
    // kind and their start. Otherwise the pieces the box spares are different ones.
    const bool hasSameBoxes = Description::Get().KeepsBoxes() && !isOther(*surface) && !isOther(*curve);
    if (question.option == 5 && !hasSameBoxes && answer.IsLeftOut()) return;
    const bool isPart = question.option == 1 || question.option == 11;  // of a line that may be endless
    if (isPart && name != "chance" && RunsBack(*curve) && answer.IsLeftOut()) return;
    // A closed curve touches the border of a part where it begins.
    if (question.option == 2 && StartsElsewhere(*curve) && answer.IsLeftOut()) return;
    SetOption(round, question.option, *curve, *meeting);
    answer << meeting->Run();
    const bool isOwn = name == "iso" || name == "beside";  // of the surface: as a NURBS it has another speed
    // This comes after the status has been written, so the result of Run is still compared when
    // the places and lengths are not.
    if (isOwn && IsOtherKind(*surface) && answer.IsLeftOut()) return;
    TellMeetings(*meeting, *curve, question.option == 14 ? *round.surfaces[1] : *surface, answer,
                 question.option == 5 ? &kBox : nullptr);
  });
}

static void AskCurvesAndSurface(const Round& round) {
  const VekSurface& surface = *round.surfaces[0];
  VekCurve* const iso = MakeIsoCurve(round, surface);
  AskCurveSurface(round, "chance", round.curves[0]);
  AskCurveSurface(round, "through", MakeLineThrough(round, surface));
  AskCurveSurface(round, "tangent", MakeTangent(round, surface));
  AskCurveSurface(round, "iso", iso);
  // The copy lies 0.0004 mm off the surface along its normal at the foothold, below the
  // resolution, so the curve can still count as resting on the surface.
  if (iso) AskCurveSurface(round, "beside", MakeCopy(round, iso, Foothold(round, surface).normal * kHair));
}

// --- Surfaces

static bool Passes(const VekCurve& curve, const VekMathBox& box) {
  // Looks at 17 places, from 0/16 to 16/16, so both ends are included, and stops at the first one
  // inside the box.
  constexpr int kPlaces = 16;
  for (int i = 0; i <= kPlaces; ++i)
    if (box.IsContaining(curve.EvalPoint(GetParamAt(curve, static_cast<double>(i) / kPlaces)))) return true;
  return false;
}

// `box`: where curves count, null for all. `areCut`: where they begin to rest on the other surface; else each of them
// may count as a crossing or as a contact.
static void TellMeetings(VekIntersectionSurSur& meeting, VekSurface* first, Answer& answer,
                         const VekMathBox* box = nullptr, bool areCut = true) {
  int points = 0;
  // Without a box the first half of the condition is already true, and the point is counted
  // without being evaluated.
  for (meeting.BeginningPoint(); meeting.NextPoint();)
    points += !box || box->IsContaining(first->EvalPoint(meeting.GetPointOnSurface(first)->GetSurParam()));
  answer << points;
  std::vector<double> crossings, touches, borders;
  for (meeting.BeginningCurve(); meeting.NextCurve();) {
    const VekPCurve* const curve = meeting.GetPCurve(0);
    // A curve without an image on a surface can't be tested against the box. It stays in and is
    // written as -1 below.
    if (curve && box && !Passes(*curve, *box)) continue;
    // Equal or opposite direction of the normals puts a curve among the touches, any other sign
    // among the crossings. If the curves aren't cut where contact begins, all go into one list,
    // since the same curve could be given either sign.
    const VekIntersectionSign sign = meeting.GetSignatureOn(first);
    const bool touching =
        areCut && (sign == VekIntersectionSignSameDirection || sign == VekIntersectionSignOppositeDirection);
    (touching ? touches : crossings).push_back(curve ? MeasureLength(*curve) : -1);
  }
  for (meeting.BeginningSurface(); meeting.NextSurface();) {
    short *sides = nullptr, onFirst, onSecond;
    const VekListPtrVekEdgeCurve chain = meeting.GetSurfaceBoundaries(&sides, &onFirst, &onSecond);
    double length = 0;
    // The list counts from 1. Only the total length of a border is kept, so it doesn't matter into
    // how many edges it is divided or where it starts.
    for (int i = 1; i <= chain.Size(); ++i) length += MeasureLength(*chain[i]);
    borders.push_back(length);
  }
  // Whether there is a shared area is written outside the brackets, and the lengths of its borders
  // inside them.
  answer.AddPieces(crossings).AddPieces(touches) << !borders.empty() << "[";
  answer.AddSorted(borders) << "]";
}

// There are ten options, 0 to 9, unless the caller asks for fewer. Passing 3 leaves out the box
// and everything after it.
static void AskTwoSurfaces(const Round& round, const std::string& name, VekSurface* first, VekSurface* second,
                           int options = 10) {
  round.Put("IntersectionSurSur-" + name, options, [&](const Question& question, Answer& answer) {
    const bool isSwapped = Description::Get().Has("swapped");
    if (isSwapped && (question.option || question.isUsed) && answer.IsLeftOut()) return;
    const std::unique_ptr<VekIntersectionSurSur> meeting(VekCreateIntersection(
        question.factory, question.rules, isSwapped ? second : first, isSwapped ? first : second, VekSkillUnrun));
    // SetLimits takes pointers, so each question gets its own copies of the limits, and these live
    // as long as its operator.
    VekSurLimits firstPart = round.surfaceParts[0], secondPart = GetPart(*second, 0.2, 0.8, 0.3, 1);
    if (question.isUsed) {
      VekSurLimits firstWhole = first->GetLimits(), secondWhole = second->GetLimits();
      meeting->SetLimits(&firstPart, &secondPart);
      meeting->Run();
      // The full limits are put back, so the second run must find again what the parts had cut
      // off.
      meeting->SetLimits(&firstWhole, &secondWhole);
    }
    if (question.option == 1) meeting->SetLimits(&firstPart, &secondPart);
    if (question.option == 2) meeting->HoldDomain(&firstPart, nullptr);
    if (question.option == 3 && !Description::Get().KeepsBoxes() && answer.IsLeftOut()) return;
    // A curve is cut where a closed surface begins, and only one of its pieces may pass the box.
    if (question.option == 3 && (StartsElsewhere(*first) || StartsElsewhere(*second)) && answer.IsLeftOut()) return;
    if (question.option == 3) meeting->SearchInBox(kBox);
    const bool reaches = question.option == 4 || question.option == 5;  // beyond the parts: NURBS end there
    if (reaches && (IsOtherKind(*first) || IsOtherKind(*second)) && answer.IsLeftOut()) return;
    // The parts have to be set as well, because this option is about reaching beyond them. Options
    // 4 and 5 differ only in the surface whose boundary is named.
    if (question.option == 4) meeting->SetLimits(&firstPart, &secondPart), meeting->ReachBoundaryOf(0);
    if (question.option == 5) meeting->SetLimits(&firstPart, &secondPart), meeting->ReachBoundaryOf(1);
    if (question.option == 6) meeting->SetExtrapol(1);
    if (question.option == 7) meeting->SetCanonicalPCurveOnPlane();
    // The operator runs once without limits and gets new ones only afterwards, so a result kept
    // from the first run would be too large.
    if (question.option == 8) meeting->Run(), meeting->SetLimits(nullptr, &secondPart);
    // Operators for a plane and a known surface take no others.
    if (question.option == 9 && (IsOtherKind(*first) || IsOtherKind(*second)) && answer.IsLeftOut()) return;
    // A surface is exchanged between two runs. In the question "chance" the new one is already the
    // second surface, so nothing really changes there.
    if (question.option == 9) meeting->Run(), meeting->SetSurface(round.surfaces[1]);
    answer << meeting->Run();
    TellMeetings(*meeting, first, answer, question.option == 3 ? &kBox : nullptr);  // what else is found is open
  });
}

// Curves from a known place where a plane cuts the surface.
static void AskWithStart(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  VekPlane* const plane = MakePlaneThrough(round, *surface);
  round.Put("IntersectionWithInits", 5, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersectionWithInits(question.factory, question.rules, surface, plane, VekSkillUnrun));
    // Each list holds one parameter, and the two belong together: the foothold on the surface and
    // the origin of the plane laid through it.
    VekSetOfSurParams onSurface, onPlane;
    onSurface.Add(Foothold(round, *surface).at), onPlane.Add(plane->CreateParam(0, 0));
    VekSurLimits part = round.surfaceParts[0];
    if (question.option == 1) meeting->SetLimits(&part, nullptr);
    meeting->SetStartingPoints(onSurface, onPlane, nullptr, nullptr, question.option == 2);
    if (question.option == 3) meeting->SetNonCutting(1);
    if (question.option == 4) meeting->SetConvergeInit(1);
    // Here the options are already set when the extra run is made, so both runs have the same
    // input and the second must repeat the first.
    if (question.isUsed) meeting->Run();
    answer << meeting->Run();
    TellMeetings(*meeting, surface, answer);
  });
}

static void AskThreeSurfaces(const Round& round) {
  VekSurface *const first = round.surfaces[0], *const second = round.surfaces[1];
  const VekPlane* const third = MakePlaneThrough(round, *first);
  round.Put("IntersectionTriSur", 3, [&](const Question& question, Answer& answer) {
    // Option 2 puts the plane of the round in place of the second surface, while the third stays a
    // plane through the first surface.
    const VekSurface* const other = question.option == 2 ? static_cast<VekSurface*>(round.plane) : second;
    const std::unique_ptr<VekIntersectionTriSur> meeting(
        VekCreateIntersectionTriSur(question.factory, question.rules, first, other, third, VekSkillUnrun));
    // The limits of the first surface alone are narrowed for the extra run and then widened again.
    // The other two get null both times.
    if (question.isUsed) {
      const VekSurLimits whole = first->GetLimits();
      meeting->SetLimits(&round.surfaceParts[0], nullptr, nullptr);
      meeting->Run();
      meeting->SetLimits(&whole, nullptr, nullptr);
    }
    if (question.option == 1) meeting->SetLimits(&round.surfaceParts[0], nullptr, nullptr);
    answer << meeting->Run() << meeting->GetNumberOfPoints();
    std::vector<double> places;
    VekSurParam on[3];
    for (meeting->BeginningPoint(); meeting->NextPoint();) {
      meeting->GetParams(on[0], on[1], on[2]);
      // A point is told by its distance from the place of the round. That is one number which
      // doesn't depend on the parameters of any of the three surfaces, and it can be sorted.
      places.push_back(first->EvalPoint(on[0]).DistanceTo(round.place));
    }
    answer.AddSorted(places);
  });
}

// Asks about a single known contact, the foothold of the surface and the origin of the plane that
// touches it there. There are no settings, so option 0 is the only one.
static void AskContact(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const VekPlane* const plane = MakeTouchingPlane(round, *surface);
  round.Put("TangentSurSurSingular", 1, [&](const Question& question, Answer& answer) {
    if (RunsBack(*surface) && answer.IsLeftOut()) return;  // where patches meet, the one that begins there counts
    const std::unique_ptr<VekTangentSurSurSingular> contact(VekCreateTangentSurSurSingular(
        question.factory, question.rules, surface, Foothold(round, *surface).at, plane, plane->CreateParam(0, 0)));
    if (question.isUsed) contact->Run();
    answer << contact->Run() << contact->IsSingular();
  });
}

static void AskSurfaces(const Round& round) {
  const auto& [first, second] = round.surfaces;
  // The copies below are moved along this normal, one by a quarter of a hair, 0.0001 mm, so that
  // it coincides, and one by 5 mm, so that it is clearly apart.
  const VekMathVector normal = Foothold(round, *first).normal;
  AskTwoSurfaces(round, "chance", first, second);
  AskTwoSurfaces(round, "cut", first, MakePlaneThrough(round, *first));
  AskTwoSurfaces(round, "touch", first, MakeTouchingPlane(round, *first));
  // Balls that are half a resolution apart take seconds.
  AskTwoSurfaces(round, "copy", first, MakeCopy(round, first, normal * (0.25 * kHair)), 3);
  AskTwoSurfaces(round, "moved", first, MakeCopy(round, first, normal * 5_mm));
  AskWithStart(round);
  AskThreeSurfaces(round);
  AskContact(round);
}

// --- Drawings

// Parameters tell little of curves that stand still: places and lengths do.
static void TellOnCurve(const Round& round, const VekCurve& curve, const std::vector<VekCrvParam>& points,
                        const std::vector<VekCrvLimits>& stretches, Answer& answer) {
  std::vector<double> places, lengths;
  // The distance from the place of the round stands for a point, so two descriptions of a curve
  // with different parameters give the same numbers.
  for (const VekCrvParam& point : points) places.push_back(curve.EvalPoint(point).DistanceTo(round.place));
  for (const VekCrvLimits& stretch : stretches)
    lengths.push_back(MeasureLength(curve, stretch.GetLowParam(), stretch.GetHighParam()));
  answer.AddSorted(places).AddPieces(lengths);
}

static void AskDrawings(const Round& round) {
  // The drawings and their curves are used by both questions below through references, so this
  // object must outlive both calls of Put.
  const Drawings drawn(round);
  round.Put("IntersectionCrvCrv-drawings", 2, [&](const Question& question, Answer& answer) {
    // Option 0 meets the curves in space and option 1 the curves on the plane, the latter handed
    // over as ordinary curves.
    VekCurve *const first = question.option ? drawn.onPlane[0] : drawn.inSpace[0], *const second =
                                                                                       question.option
                                                                                           ? drawn.onPlane[1]
                                                                                           : drawn.inSpace[1];
    const std::unique_ptr<VekIntersectionCrvCrv> meeting(VekCreateIntersection(
        question.factory, question.rules, static_cast<const VekCurve*>(first), second, VekSkillUnrun));
    if (question.isUsed) meeting->SetCurve(round.curves[1]), meeting->Run(), meeting->SetCurve(second);
    answer << meeting->Run();
    std::vector<VekCrvParam> points;
    std::vector<VekCrvLimits> stretches;
    for (meeting->BeginningPoint(); meeting->NextPoint();) points.push_back(meeting->GetCurveParam(first));
    for (meeting->BeginningCurve(); meeting->NextCurve();) stretches.push_back(meeting->GetCurveLimits(first));
    TellOnCurve(round, *first, points, stretches, answer);
  });

  const auto& [first, second] = drawn.onPlane;
  round.Put("IntersectionPCrvPCrv-drawings", 1, [&](const Question& question, Answer& answer) {
    // A used operator is created with another second curve and gets the right one only after its
    // first run.
    const VekPCurve* const before = question.isUsed ? round.onPlane[0] : second;
    const std::unique_ptr<VekIntersectionPCrvPCrv> meeting(
        VekCreateIntersection(question.factory, question.rules, first, before, VekSkillUnrun));
    if (question.isUsed) {
      meeting->Run();
      meeting->SetPCurves(first, first->GetLimits(), second, second->GetLimits());
    }
    answer << meeting->Run();
    std::vector<VekCrvParam> points;
    std::vector<VekCrvLimits> stretches;
    // The new element is filled in place, as emplace_back returns a reference to it.
    for (meeting->BeginningPoint(); meeting->NextPoint();) meeting->GetCurveParam(first, points.emplace_back(), 1);
    for (meeting->BeginningConfusion(); meeting->NextConfusion();)
      meeting->GetConfusionLimits(first, stretches.emplace_back());
    TellOnCurve(round, *first, points, stretches, answer);
  });
}

// --- Faces that touch

// The second option exchanges them.
static void AskFacePair(const Round& round, const std::string& name, const FacePair& drawn) {
  const FacePair faces = {round.Describe(drawn[0]), round.Describe(drawn[1])};
  round.Put("IntersectionSurSur-" + name, 2, [&](const Question& question, Answer& answer) {
    // Exchanging twice gives the drawn order again: option 1 under a swapped description yields 0,
    // just as option 0 does without it. Since `first` changes along with the order, the answer is
    // told on whichever face the operator got first.
    const int i = question.option ^ Description::Get().Has("swapped");
    VekSurface *const first = faces[i], *const second = faces[1 - i];
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    VekSurLimits whole = second->GetLimits(), part = GetPart(*second, 0, 1, 0.1, 0.7);
    // Only the second face is narrowed for the extra run, to 0.1 to 0.7 in its second direction,
    // and gets its whole limits back.
    if (question.isUsed) meeting->SetLimits(nullptr, &part), meeting->Run(), meeting->SetLimits(nullptr, &whole);
    answer << meeting->Run();
    TellMeetings(*meeting, first, answer, nullptr, question.rules != nullptr);  // older rules don't cut them
  });
}

// A line that drifts off the straight border of a bowl by less than the resolution. Its image has its direction.
static void AskBorderLine(const Round& round) {
  // The start lies between 4 and 4.99. With a length of 30 the line ends before 35, well within
  // the border, which is 49 long.
  const double turn = 0.01 * round.number, start = 4 + 0.01 * (round.number % 100), hair = 0.0004;
  const VekMathVector along(std::cos(turn), std::sin(turn), 0), up(0, 0, 1), across = up ^ along;
  const auto getPlace = [&](double u, double v) {
    // At v = 0 only the part along the border is left, so that border is straight, but its speed
    // grows from 40 at u = 0 to 58 at u = 1. Across it the bowl rises with the square of v, so it
    // is flat right at the border.
    return VekMathPoint() + (40 * u + 9 * u * u) * along + 30 * v * across + 4 * v * v * up;
  };
  VekSurface* const bowl = round.Describe(MakeSplineSurface(round.sketches, getPlace, 40, 30, 6, 6));
  const VekMathPoint from = VekMathPoint() + start * along + hair * up;
  // The line starts a hair above the border and ends a hair to its outer side as well. That is at
  // most about 0.00057 away, still below the resolution of 0.001.
  const VekCurve* const line = round.Describe(round.sketches->CreateLine(from, from + 30 * along - hair * across));
  round.Put("IntersectionCrvSur-border", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekIntersectionCrvSur> meeting(
        VekCreateIntersection(question.factory, question.rules, line, bowl, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    answer << meeting->Run() << meeting->GetNumberOfCurves();
    // The derivative of the image is projected on the direction of the line at both ends. A
    // positive value means that the image runs with the line, a negative one that it turns back.
    // Stretches without an image write nothing.
    for (meeting->BeginningCurve(); meeting->NextCurve();)
      if (const VekPCurve* const image = meeting->GetPCurve())
        for (const double end : {0., 1.})
          answer << image->EvalFirstDeriv(GetParamAt(*image, end)) * Describe(VekMathDirection(along));
  });
}

static void AskTouchingFaces(const Round& round) {
  AskFacePair(round, "neighbours", MakeSmoothNeighbours(round));
  AskFacePair(round, "plots", MakeLandWithPlots(round));
  AskFacePair(round, "folded", MakeFoldedSheets(round, false));
  AskFacePair(round, "turned", MakeFoldedSheets(round, true));
  AskFacePair(round, "profiles", MakeProfiles(round, false));
  AskFacePair(round, "turned-profiles", MakeProfiles(round, true));
  AskBorderLine(round);
}

// --- An imported ball

// As other systems write it: with long knots, so that a unit of its parameters is a short way.
static VekSurface* MakeImportedBall(const Round& round, double radius) {
  // The first table goes around a square and repeats its first corner to close the circle. The
  // second goes from the lower pole to the upper one along half a square.
  constexpr double kAround[][2] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {1, 0}},
                   kMeridian[][2] = {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}};
  VekMathGridOfPoints poles(9, 5);
  std::vector<double> weights;
  for (int j = 0; j < 5; ++j)
    for (int i = 0; i < 9; ++i) {
      // At both poles this is 0, so all nine points of that row fall together and the direction
      // around has no meaning there.
      const double out = radius * kMeridian[j][0];
      poles(i, j) = VekMathPoint(out * kAround[i][0], out * kAround[i][1], radius * kMeridian[j][1]);
      // Corners of the square in one direction weigh 0.707, corners in both 0.5 and the rest 1,
      // which makes the quadratic pieces exact arcs. The weights are listed with i running
      // fastest, in the order of these loops.
      weights.push_back(std::pow(0.5, 0.5 * (i % 2 + j % 2)));
    }
  // Double inner knots of degree 2 need exactly 9 and 5 poles, as in the grid. Around the equator
  // of a ball of radius 10, 1000 units cover a length of 62.8, about 0.063 for each.
  return round.Describe(round.sketches->CreateNurbsSurface(
      MakeKnots(2, {0, 250, 500, 750, 1000}, {2, 2, 2}), MakeKnots(2, {0, 500, 1000}, {2}), 1, poles, weights.data()));
}

// Planes through its poles, nine in each round, a degree apart.
static void AskImportedBall(const Round& round) {
  constexpr int kPlanes = 9;
  VekSurface* const ball = MakeImportedBall(round, 10);
  round.Put("IntersectionSurSur-poles", 1, [&](const Question& question, Answer& answer) {
    for (int i = 0; i < kPlanes; ++i) {
      // Round 2 takes 18 to 26 degrees. After 20 rounds the planes have gone through 180 degrees,
      // and the same ones come again.
      const double turn = (kPlanes * round.number + i) * VekPI / 180;
      // Each plane holds the z axis, so its cut runs through both poles, where the parameters of
      // the ball are degenerate.
      VekPlane* const sketch = round.sketches->CreatePlane(
          VekMathPlane(VekMathPoint(), VekMathVector(std::cos(turn), std::sin(turn), 0), VekMathVector(0, 0, 1)));
      // The limits reach 50 to every side, far beyond the radius of 10, so the full circle lies
      // within the plane. They are set before the plane is described.
      sketch->SetLimits(VekSurLimits(-50, -50, 50, 50, sketch->GetParamReference()));
      VekPlane* const plane = round.Describe(sketch);
      const std::unique_ptr<VekIntersectionSurSur> meeting(
          VekCreateIntersection(question.factory, question.rules, ball, plane, VekSkillUnrun));
      if (question.isUsed) meeting->Run();
      // The status isn't written here. The nine answers consist only of what TellMeetings finds,
      // one after the other.
      meeting->Run();
      TellMeetings(*meeting, ball, answer);
    }
  });
}

int main(int count, char** arguments) {
  return AskAll(
      count, arguments,
      {AskCurves, AskOnSurface, AskCurvesAndSurface, AskSurfaces, AskDrawings, AskTouchingFaces, AskImportedBall});
}
