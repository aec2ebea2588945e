// Questions about curves and surfaces that are simple but for a notch in a very short arc or patch, as a small groove
// in a long profile. Places that are spread evenly over the whole range miss it.

#include <pelmora/analysis/VekEdgeCurveQuality.h>
#include <pelmora/approximation/VekNurbsCurveTools.h>
#include <pelmora/approximation/VekNurbsSurfaceTools.h>
#include <pelmora/comparison/VekCheckConfusion.h>
#include <pelmora/comparison/VekConfusionCrvCrv.h>
#include <pelmora/comparison/VekConnectCheckerInterfaceOfSurfaces.h>
#include <pelmora/comparison/VekIdenticalSurSur.h>
#include <pelmora/comparison/VekSurfaceClosure.h>
#include <pelmora/comparison/VekTryConfusionCrvCrv.h>
#include <pelmora/factories/ApproximationFactories.h>
#include <pelmora/factories/ComparisonFactories.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/factories/ProjectionFactories.h>
#include <pelmora/factories/RecognitionFactories.h>
#include <pelmora/framework/VekGeoUtility.h>
#include <pelmora/intersection/VekIntersectionCrvCrv.h>
#include <pelmora/intersection/VekIntersectionPCrvPCrv.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/projection/VekLayDownCrvSur.h>
#include <pelmora/projection/VekListOfProjectionCrvSur.h>
#include <pelmora/projection/VekProjectionCrvSur.h>
#include <pelmora/recognition/VekCurveToCanonic.h>
#include <pelmora/recognition/VekSurfaceRecognizer.h>
#include <pelmora/recognition/VekSurfaceToCanonic.h>

#include "Notched.h"
#include "Questions.h"
#include "VekGeoFactoryProtected.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMergedCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"

// Asks curve and surface operators about shapes that are plain but for one narrow notch, and
// collects what they say. Each Ask function draws a notch with MakeNotch, builds shapes in the
// sketches, passes them through round.Describe and puts named questions about them. A question
// makes its operator, runs it and streams the outcome into the answer. Its option picks a variant,
// and isUsed, where it is heeded, runs the operator once beforehand, so that the answer comes from
// a second run. The questions capture locals by reference, so they have to be called before the
// function that puts them returns.
static constexpr double kLength = 100;
static const double kTolerance = 0.001_mm;

static Notched MakeNotch(const Round& round) {
  OrdinaryShapes pick(round.factory, static_cast<unsigned>(round.number));
  constexpr double kWidths[] = {0.1, 0.3, 0.9, 2}, kDepths[] = {0.01, 0.05, 0.3, 1.5};  // no tolerance is one
  // Places go from 1 to 97 in steps of 0.1, on a profile of length 100. The place is drawn first,
  // then the width, then the depth, as braced initialisers are evaluated from left to right.
  // Another order of draws could give other shapes for the same round number.
  const double place = 0.1 * pick.Integer(10, 970);
  return {.place = place, .width = kWidths[pick.Integer(0, 3)], .depth = kDepths[pick.Integer(0, 3)]};
}

// The profile without its notch: straight along x from 0 to 100, to be compared with a notched
// curve.
static VekCurve* MakeLine(const Round& round) {
  return round.Describe(round.sketches->CreateLine(VekMathPoint(), VekMathPoint(kLength, 0, 0)));
}

// Across the depth of the notch.
static VekPlane* MakePlane(const Round& round, double height) {
  // Three points with the same y span a plane that holds the directions x and z, so distances from
  // it are measured along y.
  VekPlane* const plane =
      round.sketches->CreatePlane(VekMathPoint(0, height, 0), VekMathPoint(1, height, 0), VekMathPoint(0, height, 1));
  // The limits reach 20 beyond both ends of the profile, which runs from 0 to 100, so that no
  // border of the plane cuts it. They are set on the sketch before Describe, so that the described
  // plane starts from them.
  plane->SetLimits(VekSurLimits(-20, -20, 120, 120, plane->GetParamReference()));
  return round.Describe(plane);
}

// Places of bent sheets, and of closed ones, as Notched takes them.
static VekMathPoint Bend(double x, double notch, int row) { return {x, 20. * row, row == 1 ? 10 + notch : 0}; }
// In y and z the rows go from (0, 0) to (40, 0), to (0, 40) and back to (0, -notch). Where the
// notch is 0 the last row meets the first and the tube is closed. Where it is 0.3 the last row
// lies at z = -0.3 and leaves a gap of that size.
static VekMathPoint Close(double x, double notch, int row) {
  return {x, row == 1 ? 40. : 0, row == 2 ? 40 : row == 3 ? -notch : 0};
}

// --- What it is

static void AskWhatItIs(const Round& round) {
  const Notched notched = MakeNotch(round);
  // Made once and shared by the questions below, which use the option as an index: 0 is the sheet,
  // 1 the bent surface of three rows.
  VekSurface* const faces[] = {round.Describe(notched.MakeSheet(round.sketches)),
                               round.Describe(notched.MakeSurface(round.sketches, 3, Bend))};
  round.Put("CurveToCanonic", 1, [&](const Question& question, Answer& answer) {
    const VekCurve* const curve = round.Describe(notched.MakeLine(round.sketches));
    // VekSkillUnrun leaves running to the calls below. If the operator ran on creation, the unused
    // case would be a second run as well.
    const std::unique_ptr<VekCurveToCanonic> shape(
        VekCreateCurveToCanonic(question.factory, question.rules, curve, curve->GetLimits(), nullptr, VekSkillUnrun));
    if (question.isUsed) shape->Run();
    answer << shape->Run();
    // GetResult also fills the limits, but only whether there is a result goes into the answer.
    VekCrvLimits limits;
    answer << (shape->GetResult(limits) != nullptr);
  });
  round.Put("SurfaceToCanonic", 2, [&](const Question& question, Answer& answer) {
    const VekSurface* const face = faces[question.option];
    const std::unique_ptr<VekSurfaceToCanonic> shape(
        VekCreateSurfaceToCanonic(question.factory, question.rules, face, kTolerance, VekSkillUnrun));
    if (question.isUsed) shape->Run();
    // The searches are asked for after the first run, so a used operator has run once without them
    // before the run that counts.
    shape->SearchPlane(), shape->SearchCylinder();
    answer << shape->Run();
    VekSurLimits limits;
    answer << (shape->GetSurface(limits) != nullptr);
    const int ruled = VekSurfaceToCanonic::IsRuledSurface(face, face->GetLimits(), kTolerance);
    // The values 1 and 2 pass through GetDirection, as the same direction of the drawn face may be
    // the other one on the described face. Other values are told as they come.
    answer << (ruled == 1 || ruled == 2 ? GetDirection(*face, ruled) : ruled);
  });
  round.Put("SurfaceRecognizer", 2, [&](const Question& question, Answer& answer) {
    const VekSurface* const face = faces[question.option];
    const VekSurLimits limits = face->GetLimits();
    const std::unique_ptr<VekSurfaceRecognizer> shape(CreateSurfaceRecognizer(
        question.factory, question.rules, face, 0, nullptr, nullptr, &limits, kTolerance, 0.01));
    if (question.isUsed) shape->Run();
    shape->SetCanonicDetection();
    // The option is both the index of the face and this switch: only the bent face comes with a
    // type to look for.
    if (question.option) shape->SetCanonicType(VekSurfaceRecognizer::TabulatedCylinder);
    answer << shape->Run() << static_cast<int>(shape->GetSurfaceType());
  });
  round.Put("IsDevelopableSurface", 2, [&](const Question& question, Answer& answer) {
    answer << VekGeoUtility::IsDevelopableSurface(question.factory, question.rules, faces[question.option]);
  });
  round.Put("SurfaceClosure", 1, [&](const Question& question, Answer& answer) {
    // The first and last rows coincide everywhere but at the notch, so an operator that samples
    // too coarsely could take the tube for closed.
    const VekSurface* const tube = round.Describe(notched.MakeSurface(round.sketches, 4, Close));
    const std::unique_ptr<VekSurfaceClosure> closure(VekCreateSurfaceClosure(question.factory, question.rules, tube));
    closure->SetIsoparType(VekIsoV);
    if (question.isUsed) closure->Run();
    answer << closure->Run() << closure->IsClosedG0() << tube->IsClosedV();
  });
}

// --- Whether it is the same as one without a notch

static void AskWhetherSame(const Round& round) {
  const Notched notched = MakeNotch(round);
  // With a depth of 0 the same maker gives a sheet without a notch, to be held against the notched
  // one.
  const Notched even{.place = 61, .depth = 0};
  const VekCurve *const curve = round.Describe(notched.MakeLine(round.sketches)), *const line = MakeLine(round);

  round.Put("ConfusionCrvCrv", 1, [&](const Question& question, Answer& answer) {
    // InOrder decides which curve goes first, so the limits below have to be read from first and
    // second. Taking them from curve and line could pair one curve with the limits of the other.
    const auto [first, second] = InOrder(curve, line);
    const std::unique_ptr<VekConfusionCrvCrv> comparison(
        VekCreateConfusion(question.factory, question.rules, first, second, kTolerance, first->GetStartLimit(),
                           first->GetEndLimit(), second->GetStartLimit(), second->GetEndLimit()));
    if (question.isUsed) comparison->Run();
    answer << comparison->Run() << comparison->GetConfusion();
  });
  round.Put("TryConfusionCrvCrv", 1, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder(curve, line);
    const std::unique_ptr<VekTryConfusionCrvCrv> shared(VekCreateTryConfusionCrvCrv(
        question.factory, question.rules, first, first->GetLimits(), second, second->GetLimits(), kTolerance));
    if (question.isUsed) shared->Run();
    answer << shared->Run() << shared->GetConfusion();
  });
  const VekSurface *const sheet = round.Describe(notched.MakeSheet(round.sketches)), *const flat =
                                                                                         round.Describe(even.MakeSheet(
                                                                                             round.sketches));
  round.Put("IdenticalSurSur", 1, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder(sheet, flat);
    // Unlike the comparisons of curves above, this one is given no tolerance, so kTolerance has no
    // part in the verdict.
    const std::unique_ptr<VekIdenticalSurSur> comparison(
        VekCreateIdentical(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) comparison->Run();
    answer << comparison->Run() << comparison->IsIdentical();
  });
}

// --- On surfaces

static void AskOnSurface(const Round& round) {
  const Notched notched = MakeNotch(round);
  // Kept as a sketch for now, because the line on it has to be created on the sketched plane. The
  // plane itself is described further down.
  VekPlane* const drawnWall = round.sketches->CreatePlane(VekMathPoint(), VekMathPoint(1, 0, 0), VekMathPoint(0, 0, 1));
  // Runs from parameter (0, 0) to (100, 0) of the given plane, so one helper serves both the floor
  // and the wall.
  const auto makeLine = [&](VekPlane* on) {
    return round.Describe(round.sketches->CreatePLine(on->CreateParam(0, 0), on->CreateParam(kLength, 0), on));
  };
  VekPCurve *const curve = round.Describe(notched.MakePCurve(round.sketches, round.sketchedPlane)),
                   *const line = makeLine(round.sketchedPlane), *const onWall = makeLine(drawnWall);
  VekPlane *const floor = round.plane, *const wall = round.Describe(drawnWall);  // it stays below its curve
  round.Put("CheckConfusion", 2, [&](const Question& question, Answer& answer) {
    // All depths of MakeNotch exceed the 0.001 of option 0. The 0.12 of option 1 lies above the
    // depths 0.01 and 0.05 but below 0.3 and 1.5, so there the depth of the round decides whether
    // the notch matters.
    const auto [first, second] = InOrder(line, curve);
    answer << VekCheckConfusion(question.factory, question.rules, question.option ? 0.12_mm : kTolerance, first,
                                first->GetStartLimit(), first->GetEndLimit(), second, second->GetStartLimit(),
                                second->GetEndLimit());
  });
  round.Put("IntersectionPCrvPCrv", 1, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder<const VekPCurve*>(line, curve);
    const std::unique_ptr<VekIntersectionPCrvPCrv> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    answer << meeting->Run() << meeting->GetNumberOfPoints();
    std::vector<double> ends;
    VekCrvLimits stretch;
    for (meeting->BeginningConfusion(); meeting->NextConfusion();) {
      // The limits are read on the straight line, whichever curve went in first, as its parameter
      // does not follow the notch. A notch away from the ends leaves a stretch on either side,
      // hence four numbers. They are sorted because the order of the stretches is open.
      meeting->GetConfusionLimits(line, stretch);
      ends.push_back(stretch.GetLowParam()), ends.push_back(stretch.GetHighParam());
    }
    answer.AddSorted(ends);
  });

  // The edge ties the notched curve on the floor to the straight one on the wall. What keeps the
  // two apart is the notch, so a largest gap that misses it comes out too small.
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(round.factory)->CreateMergedCurve(curve, onWall);
  const VekPointOnEdgeCurve *const start = round.factory->CreatePointOnEdgeCurve(edge, edge->GetStartLimit(), edge),
                                   *const end = round.factory->CreatePointOnEdgeCurve(edge, edge->GetEndLimit(), edge);
  round.Put("EdgeCurveQuality", 2, [&](const Question& question, Answer& answer) {
    // Option 0 gives null for both ends, option 1 the points at the very ends of the edge.
    const VekPointOnEdgeCurve *const from = question.option ? start : nullptr, *const to =
                                                                                   question.option ? end : nullptr;
    // Two objects, so that each gap is computed by one that has done no work before.
    VekEdgeCurveQuality one(question.factory, question.rules, edge, from, to, curve, onWall),
        all(question.factory, question.rules, edge, from, to, curve, onWall);
    answer << one.ComputeMaxGap(nullptr, nullptr, 0) << all.ComputeGlobalMaxGap(nullptr, nullptr, 0);
  });
  round.Put("ConnectCheckerOfSurfaces", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekConnectCheckerInterfaceOfSurfaces> joint(
        VekCreateConnectChecker(question.factory, question.rules, edge, floor, wall, start, end, curve, onWall, 1, 1));
    // Set ahead of both runs, so that a used checker repeats the same evaluation.
    joint->SetTypeOfEvaluation(1);
    if (question.isUsed) joint->Run();
    answer << joint->Run() << joint->GetMinMaxGap().GetMax();
  });
}

// --- Edits

static void AskEdits(const Round& round) {
  const Notched notched = MakeNotch(round);
  // Sketches take plain numbers, but these knots go straight to the tools. The factor 1_mm brings
  // the length to the scale of the described shapes.
  const VekKnotVector knots = MakeKnots(2, {0, kLength * 1_mm});  // of one arc, which cannot follow the notch
  const VekCurve* const curve = round.Describe(notched.MakeLine(round.sketches));
  const VekSurface* const sheet = round.Describe(notched.MakeSheet(round.sketches));
  double deformation, u, v;
  round.Put("NurbsCurveTools", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekNurbsCurveTools> tools(VekCreateNurbsCurveTools(question.factory, question.rules, curve));
    tools->ChangeKnotVector(&knots, 0, 0);
    // The operands of << are evaluated from left to right, so deformation is read after the call
    // has filled it. Where it was found, u, is left untold.
    answer << tools->ComputeDeformation(deformation, u) << deformation;
  });
  round.Put("NurbsSurfaceTools", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekNurbsSurfaceTools> tools(
        VekCreateNurbsSurfaceTools(question.factory, question.rules, sheet));
    // The profile may run along u or v of the described sheet. Knots from 0 to 100 belong to that
    // direction only, so GetDirection chooses the setter.
    GetDirection(*sheet, 1) == 1 ? tools->ChangeKnotVectorU(&knots, 0, 0) : tools->ChangeKnotVectorV(&knots, 0, 0);
    answer << tools->ComputeDeformation(deformation, u, v) << deformation;
  });
}

// --- How far it is from a plane

static void AskDistances(const Round& round) {
  const Notched notched = MakeNotch(round);
  VekCurve* const curve = round.Describe(notched.MakeLine(round.sketches));
  // The direction (0, 1, 0.75) has length 1.25, so a place at a distance of 1 from a plane square
  // to y is 1.25 away from it along this direction.
  const VekMathDirection slanting = Describe(VekMathDirection(0, 1, 0.75));
  round.Put("ProjectionCrvSur", 2, [&](const Question& question, Answer& answer) {
    // The plane lies at y = -1, so the straight parts of the curve are at a distance of 1 and only
    // the notch departs from that.
    const std::unique_ptr<VekProjectionCrvSur> projection(
        VekCreateProjection(question.factory, question.rules, curve, nullptr, MakePlane(round, -1), nullptr,
                            question.option ? &slanting : nullptr, VekSkillUnrun));
    if (question.isUsed) projection->Run();
    answer << projection->Run();
    std::vector<double> distances;
    while (projection->NextCurve()) distances.push_back(projection->GetDistance());
    answer.AddSorted(distances);
  });
  // At height 0 the plane holds the straight parts of the curve, so a distance other than 0 has to
  // come from the notch.
  VekPlane* const plane = MakePlane(round, 0);
  round.Put("LayDownCrvSur", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekLayDownCrvSur> laidDown(VekCreateLayDownCrvSur(
        question.factory, question.rules, curve, curve->GetLimits(), plane, plane->GetLimits(), VekSkillUnrun));
    // The deepest notch is 1.5, so with 2 all of the curve lies within the distance.
    if (question.option) laidDown->SetLayDownDistance(2_mm);
    if (question.isUsed) laidDown->Run();
    int index, u, v;
    // Only the size of the largest distance is told. The index and the parameters that come with
    // it are not used.
    answer << laidDown->Run() << laidDown->GetMaxDistance(index, u, v) << laidDown->GetLayDownDistance();
  });
  round.Put("ListOfProjectionCrvSur", 1, [&](const Question& question, Answer& answer) {
    VekListPtrVekCurve curves;
    VekListPtrVekSurface surfaces;
    curves.Append(curve), surfaces.Append(plane);
    const std::unique_ptr<VekListOfProjectionCrvSur> projection(
        VekCreateProjection(question.factory, question.rules, &curves, &surfaces, 1, 1, nullptr, VekSkillUnrun));
    // Again above the deepest notch of 1.5, so that no piece drops out for its distance.
    projection->SetMaxDistance(2_mm);
    if (question.isUsed) projection->Run();
    answer << projection->Run() << projection->GetMaxDistance();
  });
}

// --- Stretches and areas that end at the notch

static void AskMeetings(const Round& round) {
  const Notched notched = MakeNotch(round);
  const VekCurve *const curve = round.Describe(notched.MakeLine(round.sketches)), *const line = MakeLine(round);
  round.Put("IntersectionCrvCrv", 1, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder(curve, line);
    const std::unique_ptr<VekIntersectionCrvCrv> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    // Curve and line coincide on both sides of a notch away from the ends, which makes two common
    // stretches. An operator that misses the notch would see one, so the counts alone reveal it.
    answer << meeting->Run() << meeting->GetNumberOfPoints() << meeting->GetNumberOfCurves();
  });
  VekSurface *const sheet = round.Describe(notched.MakeSheet(round.sketches)), *const plane = MakePlane(round, 0);
  round.Put("IntersectionSurSur", 1, [&](const Question& question, Answer& answer) {
    const auto [first, second] = InOrder<VekSurface*>(sheet, plane);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, first, second, VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    // Sheet and plane may share whole areas, so surfaces are counted beside points and curves.
    answer << meeting->Run() << meeting->GetNumberOfPoints() << meeting->GetNumberOfCurves()
           << meeting->GetNumberOfSurfaces();
  });
}

// These functions are called from nowhere else, so a new group of questions is asked only once it
// stands in this list.
int main(int count, char** arguments) {
  return AskAll(count, arguments, {AskWhatItIs, AskWhetherSame, AskOnSurface, AskEdits, AskDistances, AskMeetings});
}
