// Questions about curves of roads and railways, and about geodesics.

#include <pelmora/civil/VekApproxCivilCurve.h>
#include <pelmora/civil/VekApproxClothoide.h>
#include <pelmora/civil/VekBasis2DCurveEvaluator.h>
#include <pelmora/civil/VekCivilCurveRecognizer.h>
#include <pelmora/civil/VekCivilTransitionInfo.h>
#include <pelmora/civil/VekComputeCivilTransitionCurves.h>
#include <pelmora/civil/VekGeodesic.h>
#include <pelmora/civil/VekGeodesicOperator.h>
#include <pelmora/civil/VekUnfoldCreaseCurveToExtrudeProfile.h>
#include <pelmora/factories/CivilFactories.h>

#include <cmath>

#include "MakeKnots.h"
#include "Questions.h"
#include "VekCivilCurveEvaluator.h"
#include "VekCivilCurveParam.h"
#include "VekCurve.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekMathVector2D.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPlane.h"
#include "VekSurface.h"

// Derives small alignments and creases from the factory and number of a round, hands them to the
// operators for civil curves and geodesics, and writes their statuses, sampled places and lengths
// into an answer. main passes five functions to AskAll; these build their input once and register
// questions with Put, together with the number of options the question tells apart. The lambdas
// capture that input by reference, so they have to run before the function that put them returns.
// Where options stand for element types they are cast from plain numbers, and kTypes covers 0 up
// to Helmert.
static constexpr int kTypes = VekCivilCurve_Helmert + 1;

// The sizes that one alignment is built of. The road starts in a place along a direction and turns to a side.
struct Alignment {
  // Draws whole multiples from the number of the round: a draw of 3 gives a radius of 300 mm, or a
  // length of 60 mm. The tangent is (0, 1) or (1, 1), and the side is the tangent turned by a
  // right angle, (1, 0) or (1, -1). Neither is normalized, so both have the length 1 or about
  // 1.414.
  explicit Alignment(const Round& round)
      : shapes(round.factory, static_cast<unsigned>(round.number)),
        radius(100_mm * shapes.Integer(1, 5)),
        length(20_mm * shapes.Integer(1, 5)),
        start(10_mm * shapes.Integer(-5, 5), 10_mm * shapes.Integer(-5, 5)),
        tangent(shapes.Integer(0, 1), 1),
        side(tangent.GetY(), -tangent.GetX()) {}
  // Both distances count in lengths of the tangent, not in true millimetres. From start (0, 0)
  // with tangent (1, 1), 60 mm ahead and 5 mm aside lead to (65, 55).
  VekMathPoint2D GetPlace(double ahead, double aside) const { return start + tangent * ahead + side * aside; }

  // Has to stay the first member: members are initialized in the order of their declaration, and
  // the numbers below are drawn from it. Another order would also change which draw each of them
  // gets.
  OrdinaryShapes shapes;
  double radius, length;
  VekMathPoint2D start;
  // The side is computed from the tangent and therefore has to be declared behind it.
  VekMathVector2D tangent, side;
};

// Samples the curve at the start, middle and end of its domain. It only reads the curve; the
// overload below is the one that deletes.
static void Tell(Answer& answer, const Vek2DCurveEvaluator* curve) {
  double low = 0, high = 0;
  // The operands of << are evaluated from left to right, so low and high are read after GetDomain
  // has filled them. Other answers here rely on the same order.
  answer << curve->GetDomain(low, high) << low << high;
  // For finite bounds std::lerp gives exactly low at 0 and high at 1, so rounding cannot push the
  // outer samples out of the domain.
  for (const double ratio : {0., 0.5, 1.}) {
    double place[2] = {};
    curve->Eval(std::lerp(low, high, ratio), place);
    answer << place[0] << place[1];
  }
}

// Takes over the element.
static void Tell(Answer& answer, long status, VekCivilCurveEvaluator* element) {
  // Owns the element until the end of the function, and thus while its evaluator is read below. A
  // null element is fine, and then the status is the whole answer.
  const std::unique_ptr<VekCivilCurveEvaluator> owned(element);
  answer << status;
  if (element) Tell(answer, element->GetEvaluator());
}

// Elements that start straight. One option for each type.
static void AskElementsFromLines(const Round& round) {
  const Alignment road(round);
  const VekTolerance& tolerance = round.factory->GetToleranceObject();
  // Each type is built twice from the same values, by two different functions, and the answer
  // holds both results one after the other.
  round.Put("CivilCurveEvaluator by length and radius", kTypes, [&](const Question& question, Answer& answer) {
    const auto type = VekCivilCurveType(question.option);
    VekCivilCurveEvaluator* element = nullptr;
    const long status = VekCreateCivilCurveEvaluator(tolerance, question.rules, road.start, road.tangent, road.side,
                                                     road.length, road.radius, type, element);
    Tell(answer, status, element);
    // Tell has deleted the first element. Without the reset, a second creation that leaves the
    // pointer alone would hand the deleted element to Tell again.
    element = nullptr;
    const long statusFromEnd = VekCreateCivilCurveEvaluatorFromEnd(tolerance, question.rules, road.start, road.tangent,
                                                                   road.side, road.length, road.radius, type, element);
    Tell(answer, statusFromEnd, element);
  });

  round.Put("CivilCurveEvaluator to a point", kTypes, [&](const Question& question, Answer& answer) {
    VekMathPoint2D origin;
    double length = 0, a = 0;
    VekCivilCurveEvaluator* element = nullptr;
    // The target lies 60 mm ahead and 5 mm aside, counted in lengths of the tangent. The origin,
    // length and a that the call takes as well do not get into the answer; the samples of the
    // element stand for the result.
    const long status =
        VekCreateCivilCurveEvaluator(tolerance, question.rules, road.start, road.tangent, road.GetPlace(60_mm, 5_mm),
                                     VekCivilCurveType(question.option), origin, length, a, element);
    Tell(answer, status, element);
  });

  round.Put("CivilCurveEvaluator to a circle", kTypes, [&](const Question& question, Answer& answer) {
    VekMathPoint2D start;
    double length = 0, a = 0;
    VekCivilCurveEvaluator* element = nullptr;
    // Dividing by the norm undoes the length of the side, so the circle's centre is truly radius +
    // 1 mm away from the straight line and the circle misses it by 1 mm. For a radius of 200 mm
    // and tangent (1, 1), 201 / 1.414 is about 142.1 mm aside, which the side stretches back to
    // 201 mm.
    const double norm = std::hypot(road.tangent.GetX(), road.tangent.GetY());
    const long status = VekCreateCivilCurveEvaluator(tolerance, question.rules, road.start, road.tangent,
                                                     road.GetPlace(60_mm, (road.radius + 1_mm) / norm), road.radius,
                                                     VekCivilCurveType(question.option), start, length, a, element);
    Tell(answer, status, element);
  });

  // Asks for an element by each pair out of five values. As j stays below i, no pair comes twice:
  // (1, 0), (2, 0), (2, 1) and so on up to (4, 3), ten elements for one type.
  round.Put("CivilCurveEvaluator by two values", kTypes, [&](const Question& question, Answer& answer) {
    // The order has to match the last five parameters of the call below, since an index here picks
    // the parameter there.
    const double values[] = {road.radius * road.length, road.length, road.radius, 0.1, 1_mm};
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < i; ++j) {
        // Starts with five null pointers for each pair, so that three stay null and nothing is
        // left over from the pair before.
        const double* given[5] = {};
        given[i] = &values[i], given[j] = &values[j];
        VekCivilCurveEvaluator* element = nullptr;
        const long status = VekCreateCivilCurveEvaluator(tolerance, question.rules, road.start, road.tangent, road.side,
                                                         VekCivilCurveType(question.option), element, given[0],
                                                         given[1], given[2], given[3], given[4]);
        Tell(answer, status, element);
      }
  });
}

// Elements that lead from a circle or another element to a circle or a line.
static void AskElementsFromCircles(const Round& round) {
  const Alignment road(round);
  const VekTolerance& tolerance = round.factory->GetToleranceObject();
  // The second circle is half as large as the first, which leaves room for it inside.
  const double first = road.radius, second = road.radius / 2;
  round.Put("CivilCurveEvaluator between circles", kTypes, [&](const Question& question, Answer& answer) {
    const auto type = VekCivilCurveType(question.option);
    VekMathPoint2D origin;
    VekMathInterval domain(0, 1);
    double a = 0;
    VekCivilCurveEvaluator* element = nullptr;
    const long status = VekCreateCivilCurveEvaluator(
        tolerance, question.rules, VekMathPoint2D(0, 0), first, CLOCKWISE, VekMathPoint2D(first, 0), second,
        VekCivilCurve_CircleCircleTransition(0), road.length, type, origin, domain, a, element);
    Tell(answer, status, element);
    element = nullptr;
    // The second circle is centred at first / 2 - 2 mm. With radii of 200 and 100 mm the centre is
    // at 98 and the circle reaches to 198, so it lies inside the first one with a smallest gap of
    // 2 mm.
    const long statusInPlace =
        VekCreateCivilCurveEvaluator(tolerance, question.rules, VekMathPoint2D(0, 0), first, ANTI_CLOCKWISE,
                                     VekMathPoint2D(first / 2 - 2_mm, 0), second, type, origin, domain, a, element);
    Tell(answer, statusInPlace, element);
  });

  round.Put("CivilCurveEvaluator behind another", kTypes, [&](const Question& question, Answer& answer) {
    const auto type = VekCivilCurveType(question.option);
    const VekCivilCurveParam length(VekCivilCurveDef::LENGTH, road.length), radius(VekCivilCurveDef::RADIUS, second);
    VekCivilCurveEvaluator *previous = nullptr, *element = nullptr;
    // The element in front is a clothoid whatever the option; the type of the question applies to
    // the elements that follow it.
    answer << VekCreateCivilCurveEvaluator(tolerance, question.rules, road.start, road.tangent, road.side, road.length,
                                           road.radius, VekCivilCurve_Clothoide, previous);
    // Keeps the previous element alive to the end of the question, because two of the elements
    // below are built from it.
    const std::unique_ptr<VekCivilCurveEvaluator> owned(previous);
    const long toLine = VekCreateCivilCurveEvaluator(tolerance, question.rules, previous, type, length, element);
    // Tell deletes the element, so the pointer is cleared before the next creation gets it.
    Tell(answer, toLine, element), element = nullptr;
    const long toCircle = VekCreateCivilCurveEvaluator(tolerance, question.rules, previous, type, length, radius,
                                                       VekCivilCurve_CircleCircleTransition(0), element);
    Tell(answer, toCircle, element), element = nullptr;
    // This one does not use the previous element. It starts at (first, 0), a point on the circle
    // of radius first around (0, 0).
    const long fromCircle = VekCreateCivilCurveEvaluator(tolerance, question.rules, VekMathPoint2D(0, 0), first,
                                                         CLOCKWISE, VekMathPoint2D(first, 0), type, length, element);
    Tell(answer, fromCircle, element);
  });

  round.Put("CivilCurveEvaluator of a cable", 1, [&](const Question& question, Answer& answer) {
    // Dividing by 1_mm makes a plain number of the length, 40 for 40 mm, to match the two other
    // coordinates of the offset.
    const VekMathPoint from = Describe(VekMathPoint()), to = from + Describe(VekMathVector(road.length / 1_mm, 10, 10));
    VekMathPlane plane;
    Vek2DCurveEvaluator* cable = nullptr;
    // The cable is a fifth longer than the distance it spans, so it has slack to hang. An offset
    // of (40, 10, 10) is about 42.4 long and gets a cable of about 50.9. The direction goes
    // through Describe just as the two points do, so that they keep fitting together.
    answer << VekCreateCivilCurveEvaluator(tolerance, question.rules, from, to, 1.2 * from.DistanceTo(to),
                                           Describe(VekMathDirection(0, 0, -1)), plane, cable);
    // The cable comes as a bare evaluator without an element around it, so it is owned here and
    // told by the overload that only reads.
    const std::unique_ptr<Vek2DCurveEvaluator> owned(cable);
    if (cable) Tell(answer, cable);
  });
}

// Builds factory curves from elements and from the data of clothoids. The curve of an element is
// then given to the recognizer, so the answer also shows which type is found in it.
static void AskElementsAsCurves(const Round& round) {
  const Alignment road(round);
  const VekTolerance& tolerance = round.factory->GetToleranceObject();
  round.Put("ApproxCivilCurve", kTypes, [&](const Question& question, Answer& answer) {
    VekCivilCurveEvaluator* element = nullptr;
    answer << VekCreateCivilCurveEvaluator(tolerance, question.rules, road.start, road.tangent, road.side, road.length,
                                           road.radius, VekCivilCurveType(question.option), element);
    if (!element) return;
    // Declared before the operator that is built from the element, and therefore destroyed after
    // it.
    const std::unique_ptr<VekCivilCurveEvaluator> owned(element);
    const std::unique_ptr<VekApproxCivilCurve> nurbs(
        VekCreateApproxCivilCurve(question.factory, question.rules, element, round.plane));
    // With isUsed the operator already has one run behind it when the run that gets answered
    // begins.
    if (question.isUsed) nurbs->Run();
    nurbs->Run();
    VekCurve* curve = nullptr;
    nurbs->GetCurve(curve);
    answer << nurbs->GetRunStatus() << curve;
    // The recognizer takes a VekPCurve, and the static_cast below is valid only after this test.
    // Without such a curve the answer ends here.
    if (!curve || !curve->IsATypeOf(VekPCurve::kType)) return;

    const std::unique_ptr<VekCivilCurveRecognizer> known(
        VekCreateCivilCurveRecognizer(question.factory, question.rules, static_cast<const VekPCurve*>(curve)));
    // Here isUsed changes a setting instead of adding a run: the recognizer works with 0.01 mm in
    // place of its own tolerance.
    if (question.isUsed) known->SetTolerance(0.01_mm);
    known->Run();
    VekCivilCurveType type = VekCivilCurve_Unknown;
    known->GetRecognizedType(type);
    answer << known->GetRunResult() << type;
  });

  round.Put("ApproxClothoide", 5, [&](const Question& question, Answer& answer) {
    // The circle around inside has half the radius in the calls below. For a radius of 300 mm it
    // is centred at 148 and reaches to 298, 2 mm within the large one.
    const VekMathPoint2D centre(0, 0), inside(road.radius / 2 - 2_mm, 0), onCircle(road.radius, 0);
    const auto make = [&] {
      VekGeoFactory* const factory = question.factory;
      VekSoftwareConfiguration* const rules = question.rules;
      const double radius = road.radius;
      switch (question.option) {
        case 0:
          return VekCreateApproxClothoide(factory, rules, road.start, road.tangent, road.GetPlace(60_mm, 5_mm),
                                          round.plane);
        case 1:
          // The distance aside is not divided by the length of the side. With tangent (0, 1) the
          // circle clears the line by 5 mm; with (1, 1) and a radius of 200 mm its centre is about
          // 290 mm away, so the line still stays outside.
          return VekCreateApproxClothoide(factory, rules, road.start, road.tangent, road.GetPlace(60_mm, radius + 5_mm),
                                          radius, round.plane);
        case 2:
          // Passes a null pointer for the first optional value, then length and radius, in the
          // same order as in the question about two values.
          return VekCreateApproxClothoide(factory, rules, road.start, road.tangent, road.side, round.plane, nullptr,
                                          &road.length, &radius);
        case 3:
          return VekCreateApproxClothoide(factory, rules, centre, radius, CLOCKWISE, inside, radius / 2, round.plane);
        default:
          return VekCreateApproxClothoide(factory, rules, centre, radius, CLOCKWISE, onCircle, radius / 2,
                                          VekCivilCurve_CircleCircleTransition(0), road.length, round.plane);
      }
    };
    const std::unique_ptr<VekApproxClothoide> clothoid(make());
    if (question.isUsed) clothoid->Run();
    clothoid->Run();
    VekCurve* curve = nullptr;
    clothoid->GetCurve(curve);
    double values[5] = {};
    answer << clothoid->GetRunStatus() << curve;
    answer << clothoid->GetClothoideProperties(&values[0], &values[1], &values[2], &values[3], &values[4]);
    for (const double value : values) answer << value;
  });
}

static void AskTransitions(const Round& round) {
  const Alignment road(round);
  // The option behind the last type is not a type itself. It stands for a clothoid in reverse mode
  // and must be sorted out before the cast.
  round.Put("ComputeCivilTransitionCurves", kTypes + 1, [&](const Question& question, Answer& answer) {
    const bool isReversed = question.option == kTypes;
    const auto type = isReversed ? VekCivilCurve_Clothoide : VekCivilCurveType(question.option);
    // Parabola_2 gets information of the line to line kind with a single length, while the other
    // types get two equal lengths and a radius for the circle between the lines. It is declared
    // before the operator that receives its pointer, and so outlives it.
    const std::unique_ptr<VekCivilTransitionInfo> wanted(
        type == VekCivilCurve_Parabola_2
            ? VekCreateVekCivilTransitionInfo(VekCivilTransitionLineLine, VekCivilL, road.length)
            : VekCreateVekCivilTransitionInfo(VekCivilTransitionLineCircleLine, road.length, road.length, road.radius));
    // The second line has a slope of 1, 2 or 3, which is about 45, 63 or 72 degrees to the first.
    const VekMathVector2D direction(1, 1 + round.number % 3);
    const std::unique_ptr<VekComputeCivilTransitionCurves> transition(CreateComputeCivilTransitionCurves(
        question.factory, question.rules, VekMathPoint2D(0, 0), VekMathVector2D(1, 0), VekMathVector2D(0, 1),
        VekMathPoint2D(500_mm, 0), direction, VekMathVector2D(-1, 0), wanted.get(), type));
    if (isReversed) transition->SetReverseMode();
    if (question.isUsed) transition->Run();
    transition->Run();
    answer << transition->GetRunStatus() << transition->IsSelfIntersecting();
    for (transition->BeginCivilCurve(); transition->NextCivilCurve();) {
      VekMathPoint2D start, end;
      transition->GetCivilCurveExtremities(start, end);
      answer << start.GetX() << start.GetY() << end.GetX() << end.GetY();
    }
  });

  // The crease is a flat arc, perhaps too steep at its ends to be folded.
  round.Put("UnfoldCreaseCurveToExtrudeProfile", 4, [&](const Question& question, Answer& answer) {
    // The moduli 7 and 5 share no factor, so the shapes repeat after 35 rounds. The centre lies
    // one radius below the origin of the plane, so the top of the arc is at (0, 0). Number 8 gives
    // a radius of 20 mm and half = 0.8, with ends about 14.3 mm to each side and 6.1 mm below the
    // top.
    const double radius = 10_mm * (1 + round.number % 7), half = 0.2 * (1 + round.number % 5);
    const VekPCurve* const crease = question.factory->CreatePCircle(radius, round.plane->CreateParam(0, -radius),
                                                                    VekPI / 2 - half, VekPI / 2 + half, round.plane);
    // This is the angle between the two directions passed below: a right angle, or 1.1, about 63
    // degrees, for option 1.
    const double angle = question.option == 1 ? 1.1 : VekPI / 2;
    const std::unique_ptr<VekUnfoldCreaseCurveToExtrudeProfile> profile(VekCreateVekUnfoldCreaseCurveToExtrudeProfile(
        question.factory, question.rules, Describe(VekMathDirection(0, 1, 0)),
        Describe(VekMathDirection(0, std::cos(angle), std::sin(angle))), GetParamAt(*crease, 0.5), crease));
    if (question.option == 2) profile->SetR(0.3 * Description::Get().GetSense());
    if (question.option == 3) profile->SetLimits(GetPart(*crease, 0.2, 0.9));
    if (question.isUsed) profile->Run();
    profile->Run();
    VekCurve* result = nullptr;
    profile->GetResult(result);
    answer << profile->GetRunDiagnostic() << result;
  });
}

static void AskGeodesics(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const VekSurParam start = GetParamAt(*surface, 0.5, 0.5);
  round.Put("Geodesic", 6, [&](const Question& question, Answer& answer) {
    // The remainder picks the direction and the half of the range picks the length. Option 4 gives
    // pi / 4 and 60 mm.
    const double angle = question.option % 3 * VekPI / 4, length = question.option < 3 ? 10_mm : 60_mm;
    VekMathVector alongU, alongV;
    EvalFirstDeriv(*surface, start, alongU, alongV);
    VekMathVector direction = alongU * std::cos(angle) + alongV * std::sin(angle);
    // The derivatives carry the scale of the parameters. The length is passed separately, so only
    // the direction is kept.
    direction.Normalize();
    const std::unique_ptr<VekGeodesic> way(
        CreateGeodesicPointDir(question.factory, question.rules, surface, &start, &direction, length, VekSkillUnrun));
    const VekSurLimits limits = GetPart(*surface, 0, 1, 0, 1);
    if (question.isUsed) way->SetLimits(&round.surfaceParts[0]), way->Run();
    // Set in both cases, so that the limits of an earlier run cannot stay behind and a fresh
    // operator works within the same limits as a used one.
    way->SetLimits(question.option == 5 ? &round.surfaceParts[0] : &limits);
    way->Run();
    VekSurParam end = start;
    VekMathVector tangent;
    double reached = 0;
    way->GetEndPoint(end, tangent, reached);
    if (StartsElsewhere(*surface) && answer.IsLeftOut()) return;  // it ends there
    answer << surface->EvalPoint(end) << tangent << reached << way->GetGeodesic().Size();
  });

  // These take long, and know neither configurations nor another run: they are asked once.
  const auto isAskedAgain = [](const Question& question) { return question.rules || question.isUsed; };
  // Reduces a result to one number, the total length of its curves. Each curve is measured in 20
  // pieces, and a piece ends at the very parameter where the next begins: for limits 0 and 100
  // these are 0 to 5, 5 to 10 and so on.
  const auto tell = [](Answer& answer, const VekListPtrVekPCurve& curves) {
    double length = 0;  // in all: the parameters decide where the first one starts
    for (int i = 1; i <= curves.Size(); ++i) {
      if (!curves[i]) continue;   // it would get too long
      constexpr int kParts = 20;  // some have thousands of arcs
      const double low = curves[i]->GetStartLimit().GetParam(), high = curves[i]->GetEndLimit().GetParam();
      for (int part = 0; part < kParts; ++part)
        length += MeasureLength(*curves[i], std::lerp(low, high, double(part) / kParts),
                                std::lerp(low, high, (part + 1.) / kParts));
    }
    // Scales differences down along with the length: 400 mm count as 20, and 2 mm more change that
    // by 0.1.
    constexpr double kCoarse = 0.05;  // within its tolerance a curve may be longer
    answer << kCoarse * length;
  };
  round.Put("GeodesicCircle", 2, [&](const Question& question, Answer& answer) {
    if (isAskedAgain(question)) return;
    const std::unique_ptr<VekGeodesicOperator> circle(CreateGeodesicCircle(
        question.factory, surface, &start, question.option ? 20_mm : 5_mm, nullptr, 0, Vek2PI, VekSkillUnrun));
    circle->Run();
    tell(answer, circle->GetResult());
  });

  round.Put("GeodesicParallel", 4, [&](const Question& question, Answer& answer) {
    if (isAskedAgain(question)) return;
    const VekSurParam places[] = {GetParamAt(*surface, 0.1, 0.3), GetParamAt(*surface, 0.8, 0.5),
                                  GetParamAt(*surface, 0.6, 0.9)};
    std::vector<double> poles;
    // The poles are flat pairs of u and v, in the order of the places.
    for (const VekSurParam& place : places) poles.push_back(place.GetParamU()), poles.push_back(place.GetParamV());
    const VekPCurve* const line = question.factory->CreatePLine(places[0], places[1], round.surfaces[0]);
    const VekPCurve* const bent =
        question.factory->CreatePNurbs(MakeKnots(1, {0, 50_mm, 100_mm}), 0, poles.data(), nullptr, round.surfaces[0]);
    // The sign makes up for the side of the surface and the sense of the description. Odd options
    // negate it: with left = -1, option 3 offsets the bent curve by +5 mm.
    const int left = GetSide(*surface) * Description::Get().GetSense();  // of a curve, in the parameters of the surface
    const std::unique_ptr<VekGeodesicOperator> parallel(
        CreateGeodesicParallel(question.factory, question.option < 2 ? line : bent,
                               (question.option % 2 ? -left : left) * 5_mm, VekSkillUnrun));
    parallel->Run();
    tell(answer, parallel->GetResult());
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskElementsFromLines, AskElementsFromCircles, AskElementsAsCurves, AskTransitions, AskGeodesics});
}
