// Questions about shapes whose numbers have few decimals, as people type them: 6.2832 for a whole turn, 0.707 for a
// direction, a radius that is half a distance but for its last digit.

#include <pelmora/characteristic/VekReflectCurve.h>
#include <pelmora/construction/VekCircleTriRelations.h>
#include <pelmora/construction/VekTangentLinePCrvPCrv.h>
#include <pelmora/construction/VekTangentLinePtPCrv.h>
#include <pelmora/construction/VekTriTangentPCrv.h>
#include <pelmora/factories/CharacteristicFactories.h>
#include <pelmora/factories/ConstructionFactories.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <cmath>

#include "Questions.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"
#include "VekSphere.h"
#include "VekTorus.h"

// Rounds angles, directions, coordinates and radii to a few decimals, builds shapes from them and
// asks operators how they cope with the small gaps and overlaps this leaves. Each function draws
// its shapes from the round number, passes them through Describe and puts its questions. The
// answers hold the status of a run with counts or lengths. With isUsed an operator runs twice and
// only the second run is told.
static const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// As a person types it.
static double Type(double value, int decimals) {
  // With 4 decimals 6.283185 becomes 62831.85, then 62832, then 6.2832.
  const double unit = std::pow(10, decimals);
  return std::round(value * unit) / unit;
}
static VekMathVector Type(const VekMathVector& v, int decimals) {
  return {Type(v[0], decimals), Type(v[1], decimals), Type(v[2], decimals)};
}

// From 5 to 200 in steps of 5, repeating after 40 rounds.
static double GetRadius(const Round& round) { return 5 * (1 + round.number % 40); }

// --- Angles

static void AskAngles(const Round& round) {
  const double radius = GetRadius(round);
  const int decimals = 4 + round.number % 2;
  // Both come out slightly too large with 4 and with 5 decimals: 6.2832 or 6.28319 for a turn of
  // 6.283185, and 1.5708 for a quarter of 1.570796.
  const double turn = Type(Vek2PI, decimals), top = Type(VekPIBY2, decimals);
  round.Put("TypedTurn", 3, [&](const Question& question, Answer& answer) {
    // Shapes are only created here and no operator runs, so there is nothing to use twice.
    if (question.isUsed) return;
    if (question.option && Description::Get().Has("nurbs") && answer.IsLeftOut()) return;  // the kind is told
    const VekMathPlane ground(VekMathPoint(), kX, kY);
    if (question.option == 0)
      answer << MeasureLength(*round.Describe(round.sketches->CreateCircle(radius, ground, 0, turn)));
    if (question.option == 1)
      answer << round.Describe(round.sketches->CreateCylinder(VekMathAxis(), radius, 0, 10, 0, turn));
    if (question.option == 2)
      answer << round.Describe(round.sketches->CreateSphere(VekMathAxis(), radius, 0, turn, 0, top));
  });

  // The silhouettes of a rounding and of half a ball are their borders.
  VekSurface *const rounding = round.Describe(
                        round.sketches->CreateTorus(VekMathAxis(), 2 * radius, 0, Vek2PI, 5, 0, VekPIBY2)),
                    *const half =
                        round.Describe(round.sketches->CreateSphere(VekMathAxis(), radius, 0, Vek2PI, 0, VekPIBY2));
  round.Put("TypedSilhouette", 2, [&](const Question& question, Answer& answer) {
    // The angle is the typed quarter turn or what it lacks to a half turn, 1.5708 or about
    // 1.570793. It falls just above or just below the true quarter, depending on the side of the
    // half ball, which decides for both options.
    const std::unique_ptr<VekReflectCurve> lines(
        VekCreateReflectCurve(question.factory, question.rules, question.option ? half : rounding,
                              Describe(VekMathDirection(kZ)), GetSide(*half) > 0 ? top : VekPI - top, VekSkillUnrun));
    if (question.isUsed) lines->Run();
    answer << lines->Run();
    std::vector<double> lengths;
    for (lines->BeginningCurve(); lines->NextCurve();) lengths.push_back(MeasureLength(*lines->GetPCurve()));
    // Sorted, so the order in which the operator finds the lines does not matter.
    answer.AddSorted(lengths);
  });
}

// --- Directions

// The length of a curve, where a piece counts the more the farther it is from an axis: wholly at the given distance.
static double MeasureAround(const VekMathLine& axis, double distance, const VekCurve& curve) {
  // Sums 2000 chords, each weighted by the squared distance of its middle from the axis over the
  // squared given distance. A chord at half that distance counts a quarter, one on the axis
  // nothing. The distance must not be 0.
  constexpr int kChords = 2000;
  const auto evaluate = [&](int i) { return curve.EvalPoint(GetParamAt(curve, static_cast<double>(i) / kChords)); };
  double sum = 0;
  VekMathPoint last = evaluate(0);
  for (int i = 1; i <= kChords; ++i) {
    const VekMathPoint next = evaluate(i), middle = last + 0.5 * (next - last);
    sum += next.DistanceTo(last) * (middle - axis.Project(middle)).SquareNorm() / (distance * distance);
    last = next;
  }
  return sum;
}

// A branch as wide as its pipe, or half as wide. As wide, two curves cross in two places. There a hair decides how they
// pass each other: so lengths count little beside the line through both.
static void AskBranch(const Round& round) {
  // The heading turns by 7 degrees a round and the slope runs from 40 to 69 degrees: number 30
  // gives 210 and 40.
  const double radius = GetRadius(round), heading = 7 * round.number * VekPI / 180,
               slope = (40 + round.number % 30) * VekPI / 180;
  // The two directions are rounded separately, so they are no longer exactly of length 1 or at
  // right angles to each other.
  const VekMathVector level = std::cos(heading) * kX + std::sin(heading) * kY, across = Type(kZ ^ level, 4),
                      along = Type(std::cos(slope) * level + std::sin(slope) * kZ, 4);
  VekSurface* const pipe =
      round.Describe(round.sketches->CreateCylinder(VekMathAxis(), radius, -4 * radius, 4 * radius, 0, Vek2PI));
  round.Put("TypedBranch", 2, [&](const Question& question, Answer& answer) {
    VekSurface* const branch = round.Describe(
        round.sketches->CreateCylinder(VekMathAxis(VekMathPoint(), across, along ^ across, along),
                                       question.option ? 0.5 * radius : radius, 0, 4 * radius, 0, Vek2PI));
    const auto [first, second] = InOrder(pipe, branch);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    answer << meeting->Run();
    // The line through both crossings runs along the typed direction across, through the origin.
    // It is described like the surfaces, or the weights would be measured from the wrong place.
    const VekMathLine crossings(Describe(VekMathPoint()), Describe(VekMathDirection(across)));
    double length = 0;
    while (meeting->NextCurve())
      if (const VekPCurve* const curve = meeting->GetPCurve(0))
        length += MeasureAround(crossings, radius * 1_mm, *curve);
    answer << length;
  });
}

// --- Points that lie on curves, and arcs that end where they are touched

static void AskContacts(const Round& round) {
  const double radius = GetRadius(round), angle = 0.1 * round.number;
  const auto at = [&](double u, double v) { return round.sketchedPlane->CreateParam(u, v); };
  const auto makeArc = [&](double u, double start, double end) {
    // The typed angles are 1.5708 and 4.7124 for the left arc. It starts about 0.000004 past the
    // upper touching point at 1.570796 and ends just beyond the lower one. The right arc, from
    // -1.5708 to 1.5708, overshoots at both ends.
    return round.Describe(
        round.sketches->CreatePCircle(radius, at(u, 0), Type(start, 4), Type(end, 4), round.sketchedPlane));
  };
  // A slot: its sides touch both arcs at their ends.
  VekPCurve *const left = makeArc(0, VekPIBY2, 3 * VekPIBY2), *const right = makeArc(3 * radius, -VekPIBY2, VekPIBY2);
  round.Put("TypedSlot", 1, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder(left, right);
    const std::unique_ptr<VekTangentLinePCrvPCrv> lines(
        VekCreateTangentLinePCrvPCrv(question.factory, question.rules, first, second, VekSkillUnrun, 1));
    if (question.isUsed) lines->Run();
    answer << lines->Run() << lines->GetNumberOfTangentLines();
  });

  VekPCurve* const circle = round.Describe(round.sketches->CreatePCircle(radius, at(0, 0), round.sketchedPlane));
  // Rounding to 3 decimals moves each coordinate by at most 0.0005, so the point lies up to about
  // 0.0007 off the circle, inside or outside.
  VekPointOnSurface* const place = round.Describe(round.sketches->CreatePointOnSurface(
      at(Type(radius * std::cos(angle), 3), Type(radius * std::sin(angle), 3)), round.sketchedPlane));
  round.Put("TypedPointOnCircle", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekTangentLinePtPCrv> lines(
        VekCreateTangentLinePtPCrv(question.factory, question.rules, place, circle, VekSkillUnrun, 1));
    if (question.isUsed) lines->Run();
    answer << lines->Run() << lines->GetNumberOfTangentLines();
  });

  const VekSurLimits reach(-1000_mm, -1000_mm, 1000_mm, 1000_mm, round.plane->GetParamReference());
  round.Put("TypedRadius", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCircleTriRelations> circles(VekCreateCircleTriRelations(
        question.factory, question.rules, round.plane, reach, VekMathInterval(0.1_mm, 1000_mm)));
    const VekMathPoint2D end(10 + round.number % 7, 20 + round.number % 11);
    const auto [first, second] = InOrder(VekMathPoint2D(0, 0), VekMathPoint2D(end.GetX() * 1_mm, end.GetY() * 1_mm));
    circles->AddRelationByPoint(first), circles->AddRelationByPoint(second);
    // Rounded before the change to millimetres, so the decimals are those a person types. Number 0
    // gives the point (10, 20) and half the distance 11.18034, typed 11.18: too short for a circle
    // through both points. Number 2 gives 12.52996, typed 12.53: just long enough for two circles
    // that nearly coincide.
    circles->AddRelationRadius(Type(0.5 * std::hypot(end.GetX(), end.GetY()), 3) * 1_mm);
    if (question.isUsed) circles->Run();
    answer << circles->Run() << circles->GetDiagnostic();
  });
}

int main(int count, char** arguments) { return AskAll(count, arguments, {AskAngles, AskBranch, AskContacts}); }
