// Questions about what curves, surfaces and points really are. Most are NURBS copies of simple shapes.

#include <pelmora/approximation/VekFrFApproxCurve.h>
#include <pelmora/approximation/VekFrFApproxSurface.h>
#include <pelmora/factories/ApproximationFactories.h>
#include <pelmora/factories/RecognitionFactories.h>
#include <pelmora/recognition/VekConvertCurveToCanonic.h>
#include <pelmora/recognition/VekCurveToCanonic.h>
#include <pelmora/recognition/VekProfileRecognizer.h>
#include <pelmora/recognition/VekSetOfPointsToCanonic.h>
#include <pelmora/recognition/VekSurfaceRecognizer.h>
#include <pelmora/recognition/VekSurfaceToCanonic.h>

#include <cmath>
#include <stdexcept>
#include <utility>

#include "OrdinaryEdge.h"
#include "Questions.h"
#include "VekCircle.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekRawColl.h"
#include "VekSphere.h"
#include "VekSurface.h"

// Hands AskAll five functions that ask recognition operators which simple shape a curve, a
// surface, a set of points, a bordered face or a profile is. The option of a question picks the
// input, often a NURBS copy instead of the original, and the operator's settings. The Tell
// functions write what was found into the answer. With isUsed the operator has already run once,
// with other or equal settings, before the run that is told, so leftovers of the first run would
// show. A copy keeps to a tenth of kTolerance, so its own error stays well within it.
static const double kCopyTolerance = 1e-4_mm, kTolerance = 0.001_mm;

// Throws on null, so callers can use the copy without a test and a failed approximation ends the
// question at once.
template <class Shape>
static const Shape* Require(const Shape* copy) {
  return copy ? copy : throw std::runtime_error("no copy");
}

// The operator runs when it is created and is deleted on return, while the curve is used
// afterwards. So the curve must not be deleted along with the operator.
static const VekCurve* MakeNurbsCopy(const Question& question, const VekCurve* curve, const VekCrvLimits& part) {
  const std::unique_ptr<VekFrFApproxCurve> copy(
      VekCreateFrFApproxCurve(question.factory, question.rules, curve, part, kCopyTolerance, 1, VekSkillRunNow));
  return Require(copy->GetCurve());
}

static const VekSurface* MakeNurbsCopy(const Question& question, const VekSurface* surface, const VekSurLimits& part) {
  const std::unique_ptr<VekFrFApproxSurface> copy(
      VekCreateFrFApproxSurface(question.factory, question.rules, surface, part, kCopyTolerance, VekSkillRunNow));
  return Require<VekSurface>(copy->GetResult());
}

// Its kind and ends, and the middle between them. The result may run beyond these limits.
static void Tell(Answer& answer, const VekCurve* result, const VekCrvLimits& limits) {
  // Without a result the limits may hold nothing useful, so they are not read.
  if (!result) {
    answer << "null";
    return;
  }
  answer << result->IsA();
  // The middle is halfway in parameter, not in length: limits 2 and 6 give 4.
  const VekCrvParam middle = result->CreateParam((limits.GetLowParam() + limits.GetHighParam()) / 2);
  const VekMathPoint start = result->EvalPoint(limits.GetLow()), end = result->EvalPoint(limits.GetHigh());
  // "Open" means undecided here, not unclosed. If the ends lie within 0.001 mm of each other the
  // curve closes on itself, and where it begins is a matter of choice. All three places are then
  // added as open ones, so none of them is told as a point.
  const bool isOpen = Description::Get().Has("seam") && start.DistanceTo(end) < kTolerance;  // where it begins
  for (const VekMathPoint& place : {start, result->EvalPoint(middle), end})
    isOpen ? answer.AddOpenPlace() : answer << place;
}

static void AskCurves(const Round& round) {
  const VekCurve* const original = round.curves[0];
  const VekCrvLimits whole = GetPart(*original, 0, 1);
  // Option 0 takes the original and the others a copy: 1 with plain settings, 2 with a wider
  // tolerance, 3 with another side continuity, 4 for circles alone, 5 on a plane.
  round.Put("CurveToCanonic", 6, [&](const Question& question, Answer& answer) {
    const VekCurve* const curve = question.option ? MakeNurbsCopy(question, original, whole) : original;
    // A copy may be parametrized in its own way, so it comes with its own limits. Those of the
    // original are used only with the original.
    const std::unique_ptr<VekCurveToCanonic> shape(
        VekCreateCurveToCanonic(question.factory, question.rules, curve, question.option ? curve->GetLimits() : whole,
                                question.option == 5 ? round.plane : nullptr, VekSkillUnrun));
    // The earlier run looks for lines. The requested type is then set to 1, or the second run
    // would still look for lines alone. The settings of the options follow, so that the first run
    // does not see them and option 4 can replace the type again.
    if (question.isUsed) shape->SetRequestedType(VekLine::kType), shape->Run(), shape->SetRequestedType(1);
    if (question.option == 2) shape->SetTolerance(0.1_mm);
    if (question.option == 3) shape->SetSideContinuity(-1);
    if (question.option == 4) shape->SetRequestedType(VekCircle::kType);
    if (question.option == 5) shape->Set2DDetection(1);
    answer << shape->Run();
    VekCrvLimits limits;
    const VekCurve* const result = shape->GetResult(limits);
    // This must come before GetPResult, which writes its own limits into the same variable.
    Tell(answer, result, limits);
    if (question.option != 5) return;
    // GetPResult needs a place for the orientation, but the answer does not tell it.
    int orientation = 0;
    const VekCurve* const onPlane = shape->GetPResult(orientation, limits);
    Tell(answer, onPlane, limits);
  });

  round.Put("CurveToCanonic of a chain", 2, [&](const Question& question, Answer& answer) {
    // The halves are of unequal size, 0.4 and 0.5 of the curve, and the last tenth is left out.
    // They are approximated separately, so they meet only within the copy tolerance.
    const VekCurve* const halves[] = {MakeNurbsCopy(question, original, GetPart(*original, 0, 0.4)),
                                      MakeNurbsCopy(question, original, GetPart(*original, 0.4, 0.9))};
    VekCrvParam starts[] = {halves[0]->GetStartLimit(), halves[1]->GetStartLimit()},
                ends[] = {halves[0]->GetEndLimit(), halves[1]->GetEndLimit()};
    // Swapping the arrays exchanges the start and end of each half. The order of the halves stays
    // as it is.
    if (RunsBack(*original)) std::swap(starts, ends);  // the chain still runs as it was drawn
    VekCrvLimits limits;
    // Both options give the same chain to two different operators, so their answers can be held
    // against each other.
    if (question.option) {
      const std::unique_ptr<VekConvertCurveToCanonic> shape(VekCreateConvertCurveToCanonic(
          question.factory, question.rules, 2, halves, starts, ends, nullptr, VekSkillUnrun));
      if (question.isUsed) shape->Run();
      answer << shape->Run();
      const VekCurve* const result = shape->GetResult(limits);
      Tell(answer, result, limits);
    } else {
      const std::unique_ptr<VekCurveToCanonic> shape(
          VekCreateCurveToCanonic(question.factory, question.rules, 2, halves, starts, ends, nullptr));
      if (question.isUsed) shape->Run();
      answer << shape->Run();
      const VekCurve* const result = shape->GetResult(limits);
      Tell(answer, result, limits);
    }
  });

  round.Put("CurveToCanonic of an edge", 2, [&](const Question& question, Answer& answer) {
    // The edge is declared before the operator, so it is destroyed after it and its curves and
    // surfaces can be used throughout.
    const OrdinaryEdge edge(round);
    const std::unique_ptr<VekCurveToCanonic> shape(
        VekCreateCurveToCanonic(question.factory, question.rules, edge.edge, edge.start, edge.end,
                                question.option ? edge.surfaces[0] : nullptr, VekSkillUnrun));
    if (question.isUsed) shape->Run();
    answer << shape->Run();
    VekCrvLimits limits;
    const VekCurve* const result = shape->GetResult(limits);
    Tell(answer, result, limits);
  });
}

// Requests the kinds that belong to an option.
static void Request(VekSurfaceToCanonic& shape, int option) {
  // Options 0 and 1 request the same kinds, because they differ only in the surface: the original
  // or its copy. The cases must keep step with the options of SurfaceToCanonic.
  switch (option) {
    case 0:
    case 1:
      shape.SearchPlane(), shape.SearchCylinder(), shape.SearchTorus(), shape.SearchIsoCone(), shape.SearchIsoSphere();
      break;
    case 2:
      shape.SearchIsoCylinder(), shape.SearchIsoPlane(), shape.SetBilinearMapping();
      break;
    case 3:
      shape.SearchNoIsoCylinder(), shape.SearchNoIsoTore();
      break;
    case 4:
      shape.SetGeometricRecognition();
      break;
    case 5:
      shape.SetCylinderRecognition();
      break;
    case 6:
      shape.SearchTorus(), shape.SetTorusControl(1);
      break;
    case 7:
      shape.SearchPlane(), shape.SearchRuleDirection(1);
      break;
  }
}

// 1: lines of constant u, 2: of constant v, 3: both, as the surface was drawn.
static int GetRuleDirection(const VekSurfaceToCanonic& shape, const VekSurface& surface) {
  const int direction = shape.GetRuleDirection();
  // If the first parameter now runs along the second drawn direction, the two low bits change
  // places: 1 becomes 0 | 2 = 2, 2 becomes 1 | 0 = 1, while 0 and 3 stay.
  return GetDirection(surface, 1) == 2 ? direction >> 1 | (direction & 1) << 1 : direction;
}

// Where the result begins on its axis is free.
static void Tell(Answer& answer, VekSurfaceToCanonic& shape, const VekSurface& surface) {
  VekSurLimits limits;
  const VekSurface* const result = shape.GetSurface(limits);
  // The rule direction is told even without a surface, since it is asked of the operator and not
  // of the result.
  answer << (result ? result->IsA() : "null") << GetRuleDirection(shape, surface);
  if (!result) return;
  double lowU, lowV, highU, highV;
  limits.GetExtremities(lowU, lowV, highU, highV);
  // Only the extents are told: limits from 10 to 40 and from 25 to 55 both give 30.
  answer << highU - lowU << highV - lowV << shape.CheckResult();
}

static void AskSurfaces(const Round& round) {
  const VekSurface* const original = round.surfaces[0];
  const VekSurLimits whole = GetPart(*original, 0, 1, 0, 1);
  round.Put("SurfaceToCanonic", 8, [&](const Question& question, Answer& answer) {
    const VekSurface* const surface = question.option ? MakeNurbsCopy(question, original, whole) : original;
    const std::unique_ptr<VekSurfaceToCanonic> shape(
        VekCreateSurfaceToCanonic(question.factory, question.rules, surface, kTolerance, VekSkillUnrun));
    const VekSurLimits limits = question.option ? surface->GetLimits() : whole;
    // The earlier run sees a small patch and has no kind requested. The full limits must be set
    // after it, or the second run would stay on that patch.
    if (question.isUsed) shape->SetLimits(GetPart(*surface, 0.2, 0.4, 0.2, 0.5)), shape->Run();
    shape->SetLimits(limits);
    Request(*shape, question.option);
    answer << shape->Run();
    // The original is passed and not the copy, because rule directions are told as it was drawn.
    Tell(answer, *shape, *original);
  });

  round.Put("SurfaceToCanonic of several", 2, [&](const Question& question, Answer& answer) {
    VekListPtrVekSurface surfaces;
    // Two copies side by side, 0 to 0.5 and 0.5 to 1 in the first direction, each over the whole
    // second one.
    for (const double start : {0., 0.5}) {
      const VekSurLimits half = GetPart(*original, start, start + 0.5, 0, 1);
      surfaces.Append(const_cast<VekSurface*>(MakeNurbsCopy(question, original, half)));
    }
    const std::unique_ptr<VekSurfaceToCanonic> shape(
        VekCreateSurfaceToCanonic(question.factory, question.rules, &surfaces, kTolerance, VekSkillUnrun));
    if (question.isUsed) shape->Run();
    // The request follows the earlier run, so a used operator must take it up although it has
    // already run without it.
    if (question.option) shape->SearchPlane();
    answer << shape->Run();
    Tell(answer, *shape, *original);
  });
}

static void AskPoints(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  round.Put("SetOfPointsToCanonic", 4, [&](const Question& question, Answer& answer) {
    constexpr int kRows = 6, kColumns = 5;
    constexpr unsigned kForms[] = {1, VekCylinder::kType, VekSphere::kType, 1};
    std::vector<VekMathPoint> points;
    // The factor 0.9 keeps the grid off the far borders: the last row lies at 0.9 * 5 / 6 = 0.75
    // and the last column at 0.9 * 4 / 5 = 0.72. On a closed surface no place is then taken twice
    // at the seam.
    for (int i = 0; i < kRows; ++i)
      for (int j = 0; j < kColumns; ++j)
        points.push_back(surface->EvalPoint(GetParamAt(*surface, 0.9 * i / kRows, 0.9 * j / kColumns)));
    // The operator runs on creation. A used one is created with form 1, then gets the form of the
    // option and runs again. Options 0 and 3 share a form and differ in the tolerance, 0 or 0.5
    // mm.
    const std::unique_ptr<VekSetOfPointsToCanonic> shape(VekCreateSetOfPointsToCanonic(
        question.factory, question.rules, points.data(), static_cast<int>(points.size()),
        question.option == 3 ? 0.5_mm : 0, question.isUsed ? 1 : kForms[question.option], VekSkillRunNow));
    if (question.isUsed) shape->SetFormToRecognize(kForms[question.option]), shape->Run();
    answer << shape->IsCanonic();
    VekSurLimits limits;
    const VekSurface* const result = shape->GetSurface(limits);
    if (result) answer << result->IsA();
  });
}

using Recognizer = VekSurfaceRecognizer;

static void ChooseWhatToDetect(Recognizer& face, int option) {
  // Indexed by option - 5, so an option must not exceed 7. These options also switch on canonic
  // detection before they name the type.
  constexpr Recognizer::SurfaceType kTypes[] = {Recognizer::Cylinder, Recognizer::Torus, Recognizer::TabulatedCylinder};
  if (option == 0 || option >= 5) face.SetCanonicDetection();
  if (option == 1) face.SetFilletDetection();
  if (option == 2) face.SetChamferDetection();
  if (option == 3) face.SetCircularSweepDetection();
  if (option == 4) face.SetDraftDetection(Describe(VekMathDirection(0, 0, 1)));
  if (option >= 5) face.SetCanonicType(kTypes[option - 5]);
}

// The sizes of what was found. Those of other kinds stay 0.
static void Tell(Answer& answer, const Recognizer& face, bool hasRules) {
  // Each call writes its axis here, but axes are not told. The status of the calls is ignored, as
  // the zeros already show what was not found.
  VekMathAxis axis;
  double radius = 0, larger = 0, angle = 0, leastRadius = 0, largestRadius = 0, sweepRadius = 0, opening = 0, draft = 0;
  face.GetCylinderData(axis, radius), face.GetSphereData(axis, radius), face.GetTorusData(axis, radius, larger);
  face.GetConeData(axis, angle);
  // Set to 0 before each query, so that a direction found for one kind is not taken for another.
  // The sizes are read only if the query has set it.
  Recognizer::Dir direction = Recognizer::Dir(0);
  face.GetFilletIsoparDir(direction);
  if (direction) face.GetFilletMinMaxRadii(direction, leastRadius, largestRadius);
  direction = Recognizer::Dir(0);
  face.GetCircularSweepIsoparDir(direction);
  if (direction) face.GetCircularSweepData(direction, sweepRadius, opening);
  direction = Recognizer::Dir(0);
  face.GetDraftIsoparDir(direction);
  if (direction) face.GetDraftData(direction, axis, draft, nullptr);
  // With rules the draft keeps its sign, turned by the sense of the description. Without them only
  // its size counts.
  answer << face.GetSurfaceType() << radius << larger << angle << leastRadius << largestRadius << sweepRadius << opening
         << (hasRules ? draft * Description::Get().GetSense() : std::fabs(draft));  // the oldest ones know no sides
}

static void AskFaces(const Round& round) {
  const VekSurface* const original = round.surfaces[0];
  const VekSurLimits whole = GetPart(*original, 0, 1, 0, 1);
  const auto ask = [&](const Question& question, Answer& answer, const VekSurface* surface) {
    // The first corner is repeated at the end, so the fourth border can run from corner 3 to
    // corner 4 and close the loop.
    constexpr double kCorners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
    const VekPCurve* borders[4];
    VekCrvLimits borderLimits[4];
    for (int i = 0; i < 4; ++i) {
      borders[i] = DrawLine(const_cast<VekSurface*>(surface), kCorners[i], kCorners[i + 1]);
      borderLimits[i] = borders[i]->GetLimits();
    }
    const VekSurLimits limits = GetPart(*surface, 0, 1, 0, 1);
    const std::unique_ptr<Recognizer> face(CreateSurfaceRecognizer(
        question.factory, question.rules, surface, 4, borders, borderLimits, &limits, kTolerance, kTolerance));
    // The earlier run detects the next option's kind, and 7 wraps round to 0, so it always differs
    // from the one asked for.
    if (question.isUsed) ChooseWhatToDetect(*face, (question.option + 1) % 8), face->Run();
    ChooseWhatToDetect(*face, question.option);
    answer << face->Run();
    Tell(answer, *face, question.rules);
  };
  // The questions refer to locals of this function, so Put must be done with them before it
  // returns.
  round.Put("SurfaceRecognizer", 8, [&](const Question& question, Answer& answer) { ask(question, answer, original); });
  round.Put("SurfaceRecognizer of a copy", 8, [&](const Question& question, Answer& answer) {
    ask(question, answer, MakeNurbsCopy(question, original, whole));
  });
}

// The points run along a line, round an arc, and back.
static void AskProfile(const Round& round) {
  round.Put("ProfileRecognizer", 2, [&](const Question& question, Answer& answer) {
    // Radii run from 10 to 40 and lengths from 10 to 50. As 4 and 5 share no factor, the pairs
    // repeat only after 20 rounds: number 7 gives radius 40 and length 30.
    const double radius = 10 * (1 + round.number % 4), length = 10 * (1 + round.number % 5);
    const VekMathVector x(1, 0, 0), y(0, 1, 0);
    VekCurve* const references[] = {
        round.Describe(round.sketches->CreateLine(VekMathPoint(-length, 0, 0), VekMathPoint(radius, 0, 0))),
        round.Describe(round.sketches->CreateCircle(radius, VekMathPlane(VekMathPoint(), x, y)))};
    VekMathSetOfPointsND points(3);
    const auto add = [&](double u, double v) {
      // The points go through Describe like the reference curves, or they would not lie on them.
      const VekMathPoint place = Describe(VekMathPoint(u, v, 0));
      const double row[] = {place[0], place[1], place[2]};
      points.AddPoint(row);
    };
    add(-length, 0), add(0, 0), add(radius, 0);
    // Since 0.64 + 0.36 = 1, these points lie on the circle up to rounding: radius 10 gives (8, 6)
    // and (6, 8).
    add(0.8 * radius, 0.6 * radius), add(0.6 * radius, 0.8 * radius), add(0, radius);
    const std::unique_ptr<VekProfileRecognizer> profile(
        CreateProfileRecognizer(question.factory, question.rules, &points));
    VekListPtrVekCurve curves;
    VekListPtrVekCrvLimits limits;
    VekCrvLimits referenceLimits[] = {references[0]->GetLimits(), references[1]->GetLimits()};
    // The list holds addresses, so the array of limits has to outlive both runs.
    for (int i = 0; i < 2; ++i) curves.Append(references[i]), limits.Append(&referenceLimits[i]);
    profile->SetReferenceCurves(curves, limits);
    if (question.option == 1) profile->SetTolerance(0.1_mm);
    if (question.isUsed) profile->Run();
    answer << profile->Run();
    // IsLeftOut is reached only if the circle starts elsewhere. The status of the run is told by
    // then, the pieces are not.
    if (StartsElsewhere(*references[1]) && answer.IsLeftOut()) return;  // it cuts the profile there
    VekListPtrVekCurve pieces;
    VekListPtrVekCrvLimits pieceLimits;
    VekRawCollint senses;
    profile->GetProfile(pieces, pieceLimits, senses);
    answer << pieces.Size();
    // These lists count from 1. The limits of each piece are deleted here once they are told,
    // while the curves are left alone.
    for (int i = 1; i <= pieces.Size(); ++i) {
      Tell(answer, pieces[i], *pieceLimits[i]);
      answer << senses[i];
      delete pieceLimits[i];
    }
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments, {AskCurves, AskSurfaces, AskPoints, AskFaces, AskProfile});
}
