// Questions about circles, corners, tangent lines and conics in the parameters of a plane.

#include <pelmora/construction/VekCircleTriRelations.h>
#include <pelmora/construction/VekCornerPCrvPCrv.h>
#include <pelmora/construction/VekCornerPtPCrv.h>
#include <pelmora/construction/VekPConicsComputation.h>
#include <pelmora/construction/VekTangentLinePCrvPCrv.h>
#include <pelmora/construction/VekTangentLinePtPCrv.h>
#include <pelmora/construction/VekTriTangentPCrv.h>
#include <pelmora/curve_tools/VekCloneAndMovePCurve.h>
#include <pelmora/factories/ConstructionFactories.h>
#include <pelmora/factories/CurveToolsFactories.h>

#include <cmath>

#include "Questions.h"
#include "VekMathDirection2D.h"
#include "VekMathInterval.h"
#include "VekMathPoint2D.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnSurface.h"

// Also of circles that are larger than a model.
static double Measure(const VekCurve& curve) {
  // The ends come from the curve's own limits, so a trimmed arc or line counts with the length
  // that is left of it.
  return MeasureLength(curve, curve.GetStartLimit().GetParam(), curve.GetEndLimit().GetParam());
}

// Radii run from 5 mm to 30 mm in steps of 5 mm and repeat after six rounds; round 7 gives 5 * (1
// + 1) = 10 mm.
static double GetRadius(const Round& round) { return 5_mm * (1 + round.number % 6); }

// Constructions see the parameters of the plane only. In scenes that are turned or moved, or have other parameters, all
// is so in these, too.
static VekMathTransformation2D MakeMap() {
  const Description& now = Description::Get();
  const double angle = now.Has("turned") ? 1 : 0, c = std::cos(angle), s = std::sin(angle);
  // The turn by one radian and the move come first. The mirrorings below are multiplied from the
  // left, so they act on places that are already moved: with "moved" and "exchanged" the origin
  // goes to (12000, -5000) mm and ends at (-5000, 12000) mm. No step scales, so lengths and radii
  // stay comparable between scenes.
  VekMathTransformation2D map(VekMath2x2Matrix(c, -s, s, c),
                              now.Has("moved") ? VekMathVector2D(12000_mm, -5000_mm) : VekMathVector2D(0, 0));
  if (now.Has("flipped")) map = VekMathTransformation2D(VekMath2x2Matrix(-1, 0, 0, 1), VekMathVector2D(0, 0)) * map;
  if (now.Has("exchanged")) map = VekMathTransformation2D(VekMath2x2Matrix(0, 1, 1, 0), VekMathVector2D(0, 0)) * map;
  return map;
}
// Both constants are computed during static initialisation, so the description must be available
// before main handles its arguments.
static const VekMathTransformation2D kMap = MakeMap();
// Flipping and exchanging each reverse orientation, but both together make a quarter turn: (x, y)
// becomes (-x, y) and then (y, -x). Left and right therefore swap just when one of the two is set.
static const bool kIsMirrored = Description::Get().Has("flipped") != Description::Get().Has("exchanged");

// Holds the three curves of a round in the parameters of the current scene, with the signs needed
// to name the same side of a curve as in the plain scene. Points and directions given along with
// these curves must go through kMap as well.
struct Sketch {
  explicit Sketch(const Round& round) {
    const Description& now = Description::Get();
    for (int i = 0; i < 3; ++i) {
      curves[i] = round.onPlane[i];
      // Without any of these words the map is the identity, so the drawn curves are used directly
      // and their senses stay 1.
      if (!now.Has("turned") && !now.Has("moved") && !now.Has("flipped") && !now.Has("exchanged")) continue;
      const std::unique_ptr<VekCloneAndMovePCurve> copy(CreateCloneAndMovePCurve(
          round.factory, round.GetNewestRules(), curves[i], curves[i]->GetLimits(), round.plane, 1e-4_mm));
      // The copy may get other parameters than its source, which is why the change of parameters
      // is asked for after the run.
      copy->SetTransformation2D(kMap), copy->AllowReparameterisation();
      copy->Run();
      curves[i] = copy->GetResult();
      VekMathTransformation1D change;
      // A decreasing change, one that puts 1 below 0, means that the copy runs against its source.
      // Where no transformation is available the copy counts as running forward.
      const bool runsBack = copy->GetParameterTransformation(change) && change.Apply(1) < change.Apply(0);
      // A mirrored plane swaps the sides of a curve, and so does a reversed curve. Both at once
      // cancel out, so the sign turns only when exactly one of them holds.
      senses[i] = runsBack != kIsMirrored ? -1 : 1;
    }
  }
  // On which side of a curve a circle lies: bit `i` of `sides` says so, for the curve as it was drawn.
  int GetSide(int sides, int i) const { return (sides >> i & 1 ? 1 : -1) * senses[i]; }

  // Plain pointers, either to the curves of the round or to their copies; the sketch does not
  // delete them.
  VekPCurve* curves[3];
  int senses[3] = {1, 1, 1};
};

// Curves of mirrored sketches begin elsewhere, or run back: a part of them is another one.
static bool IsOtherPart(Answer& answer) { return kIsMirrored && answer.IsLeftOut(); }

static VekPointOnSurface* MakePoint(const Round& round, double x, double y) {
  // x and y are meant as in the plain scene. Mapping them here keeps the point at the same place
  // relative to the sketch's curves.
  const VekMathPoint2D place = kMap * VekMathPoint2D(x, y);
  return round.factory->CreatePointOnSurface(round.plane->CreateParam(place.GetX(), place.GetY()), round.plane);
}
// Goes from -50 to 50 mm, while y goes from -40 to 40 mm. Round 13 gives x = 10 * (2 - 5) = -30
// and y = 10 * (4 - 4) = 0. As 11 and 9 share no factor, a pair comes again only after 99 rounds.
static double GetX(const Round& round) { return 10_mm * (round.number % 11 - 5); }
static double GetY(const Round& round) { return 10_mm * (round.number % 9 - 4); }
static VekPointOnSurface* MakePoint(const Round& round) { return MakePoint(round, GetX(round), GetY(round)); }

// Says on which side of the curves a corner lies, so it must not lie in line with one of them.
static VekPointOnSurface* MakeHint(const Round& round, double x, double y) {
  // The offset is added before the mapping, so it turns and mirrors with the scene.
  return MakePoint(round, x + 1.7_mm, y + 2.3_mm);
}

// --- Straight lines. Their sense is free.

// `contact`: on the current line. Where both contacts are one, the line is as long as the parameters there are fast.
template <class Operator, class Contact>
static void TellLines(Operator& lines, Answer& answer, const Contact& contact) {
  answer << lines.IsSingular();
  std::vector<double> lengths;
  for (lines.BeginningTangentLine(); lines.NextTangentLine();) {
    short isStill, isOne;
    contact(isStill, isOne);
    const VekPLine* const line = lines.GetPLine();
    // A missing line still leaves an entry, -1, so the number of solutions shows in the answer.
    // The test for null must come first, as Measure dereferences the line.
    lengths.push_back(!line ? -1 : isOne ? 0 : Measure(*line));
  }
  answer.AddSorted(lengths);
}

static void AskTangentLines(const Round& round) {
  // The questions below capture the sketch and the parts by reference, so Put must have asked them
  // before this function returns.
  const Sketch sketch(round);
  const auto& [first, second, third] = sketch.curves;
  const VekCrvLimits firstPart = GetPart(*first, 0.2, 0.9), secondPart = GetPart(*second, 0, 0.5);
  round.Put("TangentLinePCrvPCrv", 3, [&](const Question& question, Answer& answer) {
    // The order may differ from that of the sketch. Limits and contacts are therefore addressed by
    // the curve itself, never by its position.
    const auto [one, other] = InOrder(first, second);
    const std::unique_ptr<VekTangentLinePCrvPCrv> lines(
        VekCreateTangentLinePCrvPCrv(question.factory, question.rules, one, other, VekSkillUnrun, 1));
    // A used operator has already run with other limits. They are put back before the real
    // question, whose answer should not depend on that earlier run.
    if (question.isUsed) lines->SetLimits(first, firstPart), lines->Run(), lines->SetLimits(first, first->GetLimits());
    // Leaves before the run, with nothing written to the answer here. Whole curves are asked in
    // mirrored scenes too.
    if (question.option > 0 && IsOtherPart(answer)) return;
    if (question.option > 0) lines->SetLimits(first, firstPart);
    if (question.option > 1) lines->SetLimits(second, secondPart);
    answer << lines->Run();
    TellLines(*lines, answer, [&](short& isStill, short& isOne) { lines->GetPointOnPCurve(first, isStill, isOne); });
  });

  round.Put("TangentLinePtPCrv", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekTangentLinePtPCrv> lines(
        VekCreateTangentLinePtPCrv(question.factory, question.rules, MakePoint(round), first, VekSkillUnrun, 1));
    if (question.isUsed) lines->SetLimits(firstPart), lines->Run(), lines->SetLimits(first->GetLimits());
    if (question.option == 1 && IsOtherPart(answer)) return;
    if (question.option == 1) lines->SetLimits(firstPart);
    // The limits are replaced together with the curve, since those of the first need not fit the
    // third.
    if (question.option == 2) lines->SetPCurve(third), lines->SetLimits(third->GetLimits());
    answer << lines->Run();
    TellLines(*lines, answer, [&](short& isStill, short& isOne) { lines->GetPointOnPCurve(isStill, isOne); });
  });
}

// --- Corners

template <class Operator>
static void TellCorners(Operator& corners, Answer& answer) {
  answer << corners.GetNumberOfCorners() << corners.HasConfusion();
  std::vector<double> lengths;
  for (corners.BeginningCorner(); corners.NextCorner();) {
    const VekPCurve* const arc = corners.GetCircle();
    lengths.push_back(arc ? Measure(*arc) : -1);
  }
  answer.AddSorted(lengths);
}

static void AskCorners(const Round& round) {
  const Sketch sketch(round);
  const auto& [first, second, third] = sketch.curves;
  const VekCrvLimits part = GetPart(*first, 0.2, 0.9);
  const double radius = GetRadius(round);
  // Options 0 to 3 are the four combinations of sides, 4 chooses the corner by a hint instead, and
  // 5 has the low bits of 1, so it repeats that choice of sides on a part of the first curve.
  round.Put("CornerPCrvPCrv", 6, [&](const Question& question, Answer& answer) {
    const bool isIndicated = question.option == 4;
    const auto [one, other] = InOrder(first, second);
    // Sides pass through InOrder in the same places as their curves, so that each stays with its
    // own curve.
    const auto [side, otherSide] = InOrder(sketch.GetSide(question.option, 0), sketch.GetSide(question.option, 1));
    const std::unique_ptr<VekCornerPCrvPCrv> corners(
        isIndicated ? VekCreateCorner(question.factory, question.rules, one, other,
                                      MakeHint(round, GetX(round), GetY(round)), radius, VekSkillUnrun)
                    : VekCreateCornerPCrvPCrv(question.factory, question.rules, one, side, other, otherSide, radius,
                                              VekSkillUnrun));
    if (question.isUsed) corners->SetLimits(first, part), corners->Run(), corners->SetLimits(first, first->GetLimits());
    if (question.option == 5 && IsOtherPart(answer)) return;
    if (question.option == 5) corners->SetLimits(first, part);
    answer << corners->Run();
    TellCorners(*corners, answer);
  });

  round.Put("CornerPtPCrv", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCornerPtPCrv> corners(
        question.option == 2 ? VekCreateCorner(question.factory, question.rules, MakePoint(round), first,
                                               MakeHint(round, 0, 0), radius, VekSkillUnrun)
                             : VekCreateCornerPtPCrv(question.factory, question.rules, MakePoint(round), first,
                                                     sketch.GetSide(question.option, 0), radius, VekSkillUnrun));
    if (question.isUsed) corners->Run();
    if (question.option == 3 && IsOtherPart(answer)) return;
    // Option 3 has its lowest bit set like option 1, so the two differ just in the limits.
    if (question.option == 3) corners->SetLimits(first, part);
    answer << corners->Run();
    TellCorners(*corners, answer);
  });
}

// --- Circles

static void AskTriTangent(const Round& round) {
  const Sketch sketch(round);
  const auto& [first, second, third] = sketch.curves;
  const VekCrvLimits part = GetPart(*first, 0.2, 0.9);
  // Three curves give eight combinations of sides, options 0 to 7; option 5, binary 101, means 1,
  // -1, 1 before the senses. Option 8 has the sides of 0 on a part of the first curve, option 9
  // those of 1 with a range of radii.
  round.Put("TriTangentPCrv", 10, [&](const Question& question, Answer& answer) {
    const auto [one, last] = InOrder(first, third);
    const auto [side, lastSide] = InOrder(sketch.GetSide(question.option, 0), sketch.GetSide(question.option, 2));
    const std::unique_ptr<VekTriTangentPCrv> circles(
        VekCreateTriTangentPCrv(question.factory, question.rules, one, side, second, sketch.GetSide(question.option, 1),
                                last, lastSide, VekSkillUnrun));
    if (question.isUsed) circles->SetLimits(first, part), circles->Run(), circles->SetLimits(first, first->GetLimits());
    if (question.option == 8 && IsOtherPart(answer)) return;
    if (question.option == 8) circles->SetLimits(first, part);
    if (question.option == 9) circles->SetRadiusLimits(5_mm, 40_mm);
    answer << circles->Run();
    std::vector<double> lengths;
    for (circles->BeginningPCircle(); circles->NextPCircle();) {
      const VekPCurve* const circle = circles->GetPCircle();
      lengths.push_back(circle ? Measure(*circle) : -1);
    }
    answer.AddSorted(lengths);
  });
}

// Each option fixes the three degrees of freedom of a circle: a tangent curve, a point or a radius
// takes one, a point with a tangent direction takes two. The casts drop the results of the calls,
// as the function returns nothing.
static void AddRelations(const Round& round, const Sketch& sketch, int option, VekCircleTriRelations& circles) {
  const VekMathPoint2D place = kMap * VekMathPoint2D(10_mm, 20_mm), other = kMap * VekMathPoint2D(-30_mm, 10_mm);
  const double radius = GetRadius(round);
  const auto touch = [&](int i) {
    circles.AddRelationTangentCurve(sketch.curves[i], sketch.curves[i]->GetLimits(), 0);
  };
  switch (option) {
    case 0:
      return touch(0), touch(1), touch(2);
    case 1:
      return touch(0), touch(1), static_cast<void>(circles.AddRelationByPoint(place));
    case 2:
      return touch(0), static_cast<void>(circles.AddRelationByPoint(other) + circles.AddRelationByPoint(place));
    case 3:
      return touch(0), static_cast<void>(circles.AddRelationByPoint(other) + circles.AddRelationRadius(radius));
    case 4:
      return touch(0), touch(1), static_cast<void>(circles.AddRelationRadius(radius));
    case 5:
      return touch(0), static_cast<void>(circles.AddRelationByTangent(place, kMap * VekMathVector2D(1, 0), 0));
    case 6:
      // The two points are about 41.2 mm apart, so circles through both need a radius of at least
      // 20.6 mm. Radii of 5 to 20 mm therefore have no solution, those of 25 and 30 mm have two.
      circles.AddRelationByPoint(place), circles.AddRelationByPoint(other), circles.AddRelationRadius(radius);
  }
}

static void AskRelations(const Round& round) {
  const Sketch sketch(round);
  const VekMathPoint2D middle = kMap * VekMathPoint2D(0, 0);
  // The area reaches 200 mm one way and 100 mm the other; when the axes are exchanged the two
  // swap. Flipping needs no such care, because the area is symmetric about its middle.
  const double reachU = Description::Get().Has("exchanged") ? 100_mm : 200_mm, reachV = 300_mm - reachU;
  const VekSurLimits reach(middle.GetX() - reachU, middle.GetY() - reachV, middle.GetX() + reachU,
                           middle.GetY() + reachV, round.plane->GetParamReference());
  round.Put("CircleTriRelations", 7, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCircleTriRelations> circles(VekCreateCircleTriRelations(
        question.factory, question.rules, round.plane, reach, VekMathInterval(0.1_mm, 1000_mm)));
    AddRelations(round, sketch, question.option, *circles);
    if (question.isUsed) circles->Run();
    // Operands of << are evaluated from left to right since C++17, so the diagnostic belongs to
    // this run.
    answer << circles->Run() << circles->GetDiagnostic();
    std::vector<double> lengths;
    for (circles->Beginning(); circles->Next();) {
      const VekPCircle* const circle = circles->CreatePCircleSolution(nullptr);
      lengths.push_back(circle ? Measure(*circle) : -1);
    }
    answer.AddSorted(lengths);
  });
}

// --- Conics

static void Define(const Round& round, int option, VekPConicsComputation& conic) {
  const double a = (10 + round.number % 17) * 1_mm, b = (5 + round.number % 13) * 1_mm;
  // All five points satisfy the equation of the ellipse with half axes a and b, as 0.8 squared
  // plus 0.6 squared is 1. They follow its upper half from one end to the other.
  VekMathPoint2D onEllipse[] = {{a, 0}, {0.8 * a, 0.6 * b}, {0, b}, {-0.8 * a, 0.6 * b}, {-a, 0}};
  VekMathPoint2D triangle[] = {{0, 0}, {a, 2 * b}, {2 * a, 0}};
  for (VekMathPoint2D& place : onEllipse) place = kMap * place;
  for (VekMathPoint2D& place : triangle) place = kMap * place;
  switch (option) {
    case 0:
      return conic.SetPConicsDefinition(onEllipse);
    case 1:
      // The direction (0, 1) is that of the ellipse's tangent at (a, 0), mapped like the points so
      // that it still fits them.
      return conic.SetPConicsDefinition(onEllipse, kMap * VekMathVector2D(0, 1), 0);
    case 2:
      return conic.SetPConicsDefinition(triangle, 0.3);
    case 3:
      return conic.SetPConicsDefinition(triangle, 0.5);
    case 4:
      return conic.SetPConicsDefinition(triangle, 0.7);
    case 5:
      // The point lies above the middle of the base, at 0.8 / 2 = 0.4 of the height of the
      // triangle.
      return conic.SetPConicsDefinition(triangle, kMap * VekMathPoint2D(a, 0.8 * b));
  }
}

static void AskConics(const Round& round) {
  round.Put("PConicsComputation", 12, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekPConicsComputation> conic(CreatePConicsComputation(question.factory, round.plane));
    constexpr int kDefinitions = 6;
    // A used operator has first solved definition 3, which the next call has to replace
    // completely.
    if (question.isUsed) Define(round, 3, *conic), conic->Run();
    // Twelve options are six definitions, first without and then with relimitation: option 8 is
    // definition 2 with it.
    Define(round, question.option % kDefinitions, *conic);
    conic->SetRelimitation(question.option >= kDefinitions);
    answer << conic->Run();
    const VekPCurve* const curve = conic->GetPConic();
    // Without a result, both the type and the length still get an entry, so answers keep the same
    // shape.
    answer << (curve ? curve->IsA() : "null") << (curve ? Measure(*curve) : -1);
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments, {AskTangentLines, AskCorners, AskTriTangent, AskRelations, AskConics});
}
