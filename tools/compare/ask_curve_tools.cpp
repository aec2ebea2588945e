// Questions about tools that work along curves, on edges, and on curves of surfaces.

#include <pelmora/approximation/VekFrFApproxCurve.h>
#include <pelmora/approximation/VekFrFApproxSurface.h>
#include <pelmora/comparison/VekCurveAffineSupport.h>
#include <pelmora/comparison/VekDeviationLnCrv.h>
#include <pelmora/comparison/VekEdgeCurveComputation.h>
#include <pelmora/curve_tools/VekActiveCloneOnLimits.h>
#include <pelmora/curve_tools/VekBendOperator.h>
#include <pelmora/curve_tools/VekBoxUVFrom3DLoop.h>
#include <pelmora/curve_tools/VekCloneAndMovePCurve.h>
#include <pelmora/curve_tools/VekCombiViewPCrv.h>
#include <pelmora/curve_tools/VekContinuousBySamePCrv.h>
#include <pelmora/curve_tools/VekExtractIsoParametricCurve.h>
#include <pelmora/curve_tools/VekGeoPreTransformation.h>
#include <pelmora/curve_tools/VekPLineOnMultiSurface.h>
#include <pelmora/curve_tools/VekRollLinesComputation.h>
#include <pelmora/curve_tools/VekWireOnSurfaceSimplif.h>
#include <pelmora/factories/ApproximationFactories.h>
#include <pelmora/factories/CurveToolsFactories.h>
#include <pelmora/intersection/VekOrientationLoop.h>
#include <pelmora/mass/VekCrvLength.h>

#include <cmath>

#include "OrdinaryEdge.h"
#include "Questions.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekMath2x2Matrix.h"
#include "VekMathBox2D.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekMathTransformation2D.h"
#include "VekMathVector2D.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnCurve.h"
#include "VekPointOnEdgeCurve.h"
#include "VekPointOnSurface.h"
#include "VekSimCurve.h"
#include "VekSurface.h"

// Puts questions to tools that work along curves and writes what each tool gives back into an
// answer. The Ask functions take a Round and hand Put a name, a number and a lambda; the lambda
// picks its case by question.option, and the number is one more than the highest option it tells
// apart. With question.isUsed, a tool usually gets an extra run or other settings before the run
// whose results count. Where a result depends on how a shape is described, a condition followed by
// answer.IsLeftOut() ends the lambda early, and IsLeftOut is called only if that condition holds.
// main hands the functions to AskAll.
static void AskMeasures(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  // Only part is a reference, into round.curveParts; whole is an object of its own that spans the
  // ratios 0 to 1.
  const VekCrvLimits whole = GetPart(*curve, 0, 1), &part = round.curveParts[0];
  round.Put("CrvLength", 3, [&](const Question& question, Answer& answer) {
    // On a curve that runs back, low and high change places: with limits from 2 to 5, the start is
    // then 5 and the end is 2.
    const auto getStart = [&](const VekCrvLimits& of) { return RunsBack(*curve) ? of.GetHigh() : of.GetLow(); };
    const auto getEnd = [&](const VekCrvLimits& of) { return RunsBack(*curve) ? of.GetLow() : of.GetHigh(); };
    // Option 1 measures from the start of the part to the start of the whole curve, which is the
    // stretch outside the part on that side. The other options measure the part itself.
    const VekCrvParam start = getStart(part), end = question.option == 1 ? getStart(whole) : getEnd(part);
    if (question.option == 1 && StartsElsewhere(*curve) && answer.IsLeftOut()) return;
    VekCurve* const owner = round.curves[0];
    // Options 0 and 1 give the tool bare parameters. Option 2 gives it the same two places as
    // points on the curve, so it should agree with option 0.
    const std::unique_ptr<VekCrvLength> length(
        question.option < 2 ? VekCreateCrvLength(question.rules, curve, start, end, 1e-4_mm)
                            : VekCreateCrvLength(question.rules, question.factory->CreatePointOnCurve(start, owner),
                                                 question.factory->CreatePointOnCurve(end, owner), 1e-4_mm));
    // The tool then runs twice in a row, so one that added its second length to the first would
    // show up here.
    if (question.isUsed) length->Run();
    // Operands of << are evaluated from left to right since C++17, so Run is over before GetLength
    // reads its result. The other answers that run a tool in the middle of a chain count on this
    // order too.
    answer << length->Run() << length->GetLength();
  });

  round.Put("DeviationLnCrv", 3, [&](const Question& question, Answer& answer) {
    // Option 2 lets the line begin on the curve, at ratio 0. That point comes from the curve as it
    // is, whereas the default point has to go through Describe first, as the direction does below.
    const VekMathPoint start =
        question.option == 2 ? curve->EvalPoint(GetParamAt(*curve, 0)) : Describe(VekMathPoint());
    const VekMathVector directions[] = {{0, 0, 1}, {1, 0, 0}, {1, 1, 0}};
    const std::unique_ptr<VekDeviationLnCrv> deviation(VekCreateDeviationLnCrv(
        question.factory, question.rules, VekMathLine(start, Describe(VekMathDirection(directions[question.option]))),
        curve, question.isUsed ? VekSkillRunNow : VekSkillUnrun));
    // A used tool has already run when it was made, before these limits were set. The distance put
    // into the answer must therefore come from the second run.
    deviation->SetLimits(question.option == 1 ? part : whole);
    answer << deviation->Run() << deviation->GetDistance();
  });

  round.Put("CurveAffineSupport", 4, [&](const Question& question, Answer& answer) {
    // Needed for option 3 alone, which asks for one support of two curves: the first curve counts
    // as a whole, the second only with its part.
    const VekCurve* const both[] = {curve, round.curves[1]};
    const VekCrvLimits limits[] = {whole, round.curveParts[1]};
    const std::unique_ptr<VekCurveAffineSupport> support(
        question.option == 3
            ? VekCreateCurveAffineSupport(question.factory, question.rules, both, limits, 2, VekSkillUnrun)
            : VekCreateCurveAffineSupport(question.factory, question.rules, curve, question.option == 1 ? part : whole,
                                          VekSkillUnrun));
    // This run comes before the tolerance of option 2 is set, so the next run has to take up the
    // new tolerance.
    if (question.isUsed) support->Run();
    if (question.option == 2) support->SetTolerance(4.9_mm);  // no whole number: radii are
    answer << support->Run() << support->GetDimension() << support->GetDistance();
    // A plane is asked for only when the support has dimension 2. Option 2 stops here in any case,
    // so its answer holds no normal.
    if (question.option == 2 || support->GetDimension() != 2) return;
    VekMathPlane plane;
    support->GetPlane(plane);
    VekMathVector x, y;
    plane.GetDirections(x, y);
    // The normal is turned back by GetWayBack before it is compared. Its sign hangs on the order
    // of x and y, so the loop below drops the signs: (0, 0, 1) and (0, 0, -1) give the same three
    // numbers.
    const VekMathVector normal = Description::Get().GetWayBack() * (x ^ y) * 1_mm;
    for (const double value : {normal.GetX(), normal.GetY(), normal.GetZ()}) answer << std::abs(value);
  });
}

static void AskEdges(const Round& round) {
  round.Put("EdgeCurveComputation", 6, [&](const Question& question, Answer& answer) {
    // With its own NURBS copy, with another curve, or the two curves of an edge.
    const OrdinaryEdge edge(round);
    // These two stay in use for option 2. Options 0, 3, 4 and 5 take the curves of the edge
    // instead, and option 1 replaces the second by a copy of the first.
    const VekCurve *first = round.curves[0], *second = round.curves[1];
    // It stays 0 except for option 1, so only a copy that lies farther away than 1e-4_mm can reach
    // the looser comparison below. There a deviation of 0.002 lets a gap of up to 0.003 pass. Both
    // branches end with a truth value.
    double deviation = 0;  // of the copy
    if (question.option == 0 || question.option >= 3) first = edge.curves[0], second = edge.curves[1];
    if (question.option == 1) {
      const std::unique_ptr<VekFrFApproxCurve> copy(VekCreateFrFApproxCurve(
          question.factory, question.rules, first, GetPart(*first, 0, 1), 1e-4_mm, 1, VekSkillRunNow));
      // The approximation tool is destroyed at the end of this block, while second is used until
      // the end of the lambda. The curve must therefore outlive the tool that made it.
      second = copy->GetCurve(), deviation = copy->GetDeviation();
    }
    const std::unique_ptr<VekEdgeCurveComputation> joint(
        VekCreateEdgeCurveComputation(question.factory, question.rules, first, second));
    // Both calls belong to the if, joined by the comma. The first run has no limits set by this
    // code and is told not to create the merged curve.
    if (question.isUsed) joint->SetNoCreateMergedCurve(), joint->Run();
    joint->SetLimits(GetPart(*first, 0, 1), GetPart(*second, 0, 1));
    if (question.option == 3) joint->SetMaxGap(0.001_mm);
    if (question.option == 4) joint->SetDetectInvalidMergedCurve(), joint->SetReducedStep();
    // Replaces the limits set a few lines above, so that both curves count from ratio 0.2 to 0.7
    // only.
    if (question.option == 5) joint->SetLimits(GetPart(*first, 0.2, 0.7), GetPart(*second, 0.2, 0.7));
    double gap = 0;
    // gap is handed to IsMergedCurveComputed to be filled, so it must not be read before this
    // statement has ended.
    answer << joint->Run() << joint->IsMergedCurveComputed(gap);
    // Short parameters leave no room for the short arcs that round off a crease: the copy then lies farther away.
    if (deviation > 1e-4_mm)
      answer.AddOpen(gap) << (gap <= 1.5 * deviation);
    else
      answer << gap << true;
    answer << joint->GetDiagnostic() << joint->GetEdgeCurve();
  });
}

static void AskContinuation(const Round& round) {
  round.Put("ContinuousBySamePCrv", 3, [&](const Question& question, Answer& answer) {
    const OrdinaryEdge edge(round);
    // The comparison serves as an index: option 2 takes curves[1], the others take curves[0].
    VekPCurve* const shared = edge.curves[question.option == 2];
    // The new edge is made from a curve that the first edge already has, so the two edges share
    // one curve on the surface. That shared curve is what the question is about.
    VekEdgeCurve* const next =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(question.factory)->CreateSimCurve(shared);
    // Option 1 puts the point of the new edge at the start of the shared curve and the others put
    // it at the end, while the point of the first edge is edge.end in each case.
    const VekCrvParam place = question.option == 1 ? shared->GetStartLimit() : shared->GetEndLimit();
    const std::unique_ptr<VekContinuousBySamePCrv> joint(
        VekCreateContinuousBySamePCrv(question.factory, question.rules, edge.edge, next, edge.end,
                                      question.factory->CreatePointOnEdgeCurve(shared, place, next)));
    if (question.isUsed) joint->Run();
    // The run stands by itself here and its return value is not part of the answer; only the
    // continuity is.
    joint->Run();
    answer << joint->GetPCurveContinuity();
  });
}

// A wire around a rectangle on a surface. Its first side consists of two edges.
struct Wire {
  // Must stay one less than the number of corners in the constructor, as side i runs from corner i
  // to corner i + 1.
  static constexpr int kEdges = 5;

  Wire(VekGeoFactory* factory, VekSurface* surface) {
    // Ratios of the surface's two parameters. The last corner repeats the first, which closes the
    // wire, and (0.5, 0.2) lies on the straight way from (0.2, 0.2) to (0.8, 0.2), which splits
    // that side in two.
    constexpr double kCorners[][2] = {{0.2, 0.2}, {0.5, 0.2}, {0.8, 0.2}, {0.8, 0.7}, {0.2, 0.7}, {0.2, 0.2}};
    for (int i = 0; i < kEdges; ++i) {
      VekPCurve* const line = DrawLine(surface, kCorners[i], kCorners[i + 1]);
      VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateSimCurve(line);
      lines[i] = line, edges[i] = edge;
      // Each edge gets two points of its own. Where edge 0 ends and edge 1 starts, two point
      // objects stand for the same place.
      starts[i] = factory->CreatePointOnEdgeCurve(line, line->GetStartLimit(), edge);
      ends[i] = factory->CreatePointOnEdgeCurve(line, line->GetEndLimit(), edge);
    }
  }

  // The four arrays run in parallel: index i means the same side in each. The struct has no
  // destructor and deletes nothing, so its pointers hold only as long as the objects made by the
  // factory and DrawLine.
  VekPCurve* lines[kEdges];
  VekEdgeCurve* edges[kEdges];
  VekPointOnEdgeCurve *starts[kEdges], *ends[kEdges];
};

static void AskWires(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  // Made once, with the factory of the round, and shared by the three questions below. They must
  // leave its lines and edges unchanged, or the later answers would depend on the earlier ones.
  const Wire wire(round.factory, surface);
  round.Put("WireOnSurfaceSimplif", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekWireOnSurfaceSimplif> simple(
        VekCreateWireOnSurfaceSimplif(question.factory, question.rules, Wire::kEdges, wire.edges, wire.lines,
                                      wire.starts, wire.ends, surface, surface->GetLimits()));
    if (question.option) simple->SetTolerance(0.1_mm);
    if (question.isUsed) simple->Run();
    answer << simple->Run() << simple->GetNumberOfCurves();
    // BeginningCurve stands before the first curve and NextCurve steps to the next one, false at
    // the end, so the loop body may run zero times.
    for (simple->BeginningCurve(); simple->NextCurve();) {
      VekPCurve* line = nullptr;
      VekPointOnEdgeCurve *start, *end;
      simple->GetEdgeCurve(line, start, end);
      answer << line << simple->GetOrientationVsWire();
    }
  });

  round.Put("OrientationLoop", 2, [&](const Question& question, Answer& answer) {
    // The tool gets these as bare pointers through data(). They are declared before it, so they
    // are destroyed after it, and nothing may be added to them once it is made.
    std::vector<VekCrvParam> starts, ends;
    for (const VekPCurve* const line : wire.lines)
      starts.push_back(line->GetStartLimit()), ends.push_back(line->GetEndLimit());
    // Option 1 leaves edges 0 to 2, an open chain from (0.2, 0.2) by (0.8, 0.2) to (0.8, 0.7).
    const int count = question.option ? Wire::kEdges - 2 : Wire::kEdges;  // the last one closes the loop by itself
    const std::unique_ptr<VekOrientationLoop> loop(
        VekCreateOrientationLoop(question.factory, question.rules, count, wire.lines, starts.data(), ends.data()));
    if (question.isUsed) loop->Run();
    const double pace = GetPace(*surface);
    // An area of parameters grows with the square of their pace, so dividing by it makes surfaces
    // with different paces comparable: with pace 2, an area of 4 counts as 1.
    answer << loop->Run() << loop->GetOrientation() << loop->GetArea() / (pace * pace);
  });

  round.Put("GeoPreTransformation", 2, [&](const Question& question, Answer& answer) {
    if (HasOtherParameters(*surface) && answer.IsLeftOut()) return;  // it is about them
    // Both parameters change along this line, from (0.3, 0.3) to (0.5, 0.6). The side
    // wire.lines[0] used by option 1 keeps the second parameter at 0.2.
    const VekPCurve* const slanting =
        question.factory->CreatePLine(GetParamAt(*surface, 0.3, 0.3), GetParamAt(*surface, 0.5, 0.6), surface);
    const VekPCurve* const curves[] = {question.option ? wire.lines[0] : slanting};
    const VekCrvLimits limits[] = {curves[0]->GetLimits()};
    const std::unique_ptr<VekGeoPreTransformation> turn(
        CreateGeoPreTransformation(question.factory, surface, 1, curves, limits, nullptr, VekSkillRunNow));
    // The tool has already run when it was made, so this is its second run. Without it, the
    // surface comes from the first.
    if (question.isUsed) turn->Run();
    answer << turn->GetSurface();
  });
}

static void AskCopies(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  round.Put("ActiveCloneOnLimits", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekActiveCloneOnLimits> copy(VekCreateActiveCloneOnLimits(
        question.factory, question.rules, surface, question.option ? round.surfaceParts[0] : surface->GetLimits()));
    if (question.isUsed) copy->Run();
    answer << copy->Run() << copy->GetResult();
  });

  round.Put("CloneAndMovePCurve", 5, [&](const Question& question, Answer& answer) {
    if (HasOtherParameters(*surface) && answer.IsLeftOut()) return;  // the copy keeps its own
    // Options 0 to 2 take the three curves in turn. Option 3 comes back to curve 0 and option 4 to
    // curve 1, each with settings of its own.
    const VekPCurve* const curve = round.onPlane[question.option % 3];
    // Filled from a default transformation, so that the one built for option 4 adds nothing but
    // the shift by 5_mm and 10_mm.
    VekMath2x2Matrix unchanged;
    VekMathTransformation2D().GetMatrix(unchanged);
    const std::unique_ptr<VekCloneAndMovePCurve> copy(
        CreateCloneAndMovePCurve(question.factory, question.rules, curve, curve->GetLimits(), surface, 0.001_mm));
    if (question.option == 3) copy->SetTolerance3D(), copy->AllowReparameterisation();
    if (question.option == 4)
      copy->SetTransformation2D(VekMathTransformation2D(unchanged, VekMathVector2D(5_mm, 10_mm)));
    // Here a used tool gets no earlier run but one more setting, made before its only run.
    if (question.isUsed) copy->SetExactBoxCheck();
    answer << copy->Run() << copy->IsExactImage() << copy->GetResult();
  });

  round.Put("ExtractIsoParametricCurve", 2, [&](const Question& question, Answer& answer) {
    // Endless lines are told by their starts.
    if (HasOtherParameters(*surface) && surface->GetType() == VekPlane::kType && answer.IsLeftOut()) return;
    // Both options go through the same place, at ratios 0.3 and 0.6, and differ in the direction
    // alone: GetDirection is asked for 1 or 2.
    answer << VekExtractIsoParametricCurve(GetDirection(*surface, question.option + 1), GetParamAt(*surface, 0.3, 0.6),
                                           surface, question.factory, question.rules);
  });
}

static void AskSurfacesOfPatches(const Round& round) {
  VekSurface* const original = round.surfaces[0];
  round.Put("BoxUVFrom3DLoop", 3, [&](const Question& question, Answer& answer) {
    // Other curves count by their boxes.
    if (question.option == 2 && !Description::Get().KeepsBoxes() && answer.IsLeftOut()) return;
    // The tool is asked about a NURBS copy rather than the original. The copy then gets the
    // parameters of the original, which has to happen before the wire is drawn on it by ratios.
    const std::unique_ptr<VekFrFApproxSurface> copy(VekCreateFrFApproxSurface(
        question.factory, question.rules, original, GetPart(*original, 0, 1, 0, 1), 0.001_mm, VekSkillRunNow));
    VekNurbsSurface* const surface = copy->GetResult();
    SetParametersOf(surface, original);
    const Wire wire(question.factory, surface);
    const std::unique_ptr<VekBoxUVFrom3DLoop> patches(
        VekCreateBoxUVFrom3DLoop(question.factory, question.rules, surface));
    if (question.option == 1) patches->SetTolerance(5_mm);
    for (VekPCurve* const line : wire.lines) patches->AddCurve(line, line->GetLimits());
    // This curve is not drawn on the copy, unlike the five sides of the wire, and it comes on top
    // of them.
    if (question.option == 2) patches->AddCurve(round.curves[0], GetPart(*round.curves[0], 0, 1));
    if (question.isUsed) patches->Run();
    answer << patches->Run() << patches->GetDiagnostic() << patches->GetTypeOfCurves();
    const bool hasOtherPatches = StartsElsewhere(*surface) || GetPace(*surface) != 1;
    // The run, the diagnostic and the type of curves are already in the answer at this point; only
    // the box is dropped.
    if (hasOtherPatches && answer.IsLeftOut()) return;
    VekMathBox2D box;
    patches->GetBoxUV(box);
    // An empty box has no corners to read, so the answer then ends without limits.
    if (box.IsEmpty()) return;
    VekMathPoint2D low, high;
    box.GetLow(low), box.GetHigh(high);
    answer.AddLimits(*surface,
                     VekSurLimits(low.GetX(), low.GetY(), high.GetX(), high.GetY(), surface->GetParamReference()));
  });

  round.Put("PLineOnMultiSurface", 2, [&](const Question& question, Answer& answer) {
    if (HasOtherParameters(*original) && answer.IsLeftOut()) return;  // the grid is made of them
    VekMultiSurface grid(2, 1);
    // Splits the original across its first parameter: patch 0 covers the ratios 0 to 0.5 and patch
    // 1 covers 0.5 to 1. The tool keeps to this grid by pointer, so the grid is declared first and
    // outlives it.
    for (const int i : {0, 1}) grid.SetSurface(i, 0, original, GetPart(*original, 0.5 * i, 0.5 * (i + 1), 0, 1));
    double lowU, lowV, highU, highV;
    grid.GetGlobalLimits(lowU, lowV, highU, highV);
    // Start and end are given in the limits of the grid, not of the surface. If both patches are
    // equally wide there, option 0 goes from 0.1 to 0.9 and crosses the joint, while option 1 ends
    // at 0.4 inside the first patch.
    const VekMathPoint2D start(std::lerp(lowU, highU, 0.1), std::lerp(lowV, highV, 0.2)),
        end(std::lerp(lowU, highU, question.option ? 0.4 : 0.9), std::lerp(lowV, highV, 0.8));
    const std::unique_ptr<VekPLineOnMultiSurface> line(
        VekCreatePLineOnMultiSurface(question.factory, question.rules, &grid, start, end));
    if (question.isUsed) line->Run();
    answer << line->Run();
    VekListPtrVekPCurve pieces;
    line->GetPCurves(&pieces);
    // This list counts from 1, so Size() itself is a valid index.
    for (int i = 1; i <= pieces.Size(); ++i) answer << pieces[i];
  });
}

static void AskBends(const Round& round) {
  round.Put("BendOperator", 3, [&](const Question& question, Answer& answer) {
    // The first two directions lie in the plane of x and y. A flat way draws its index from 0 to 1
    // and so never leaves that plane.
    const VekMathVector directions[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -1}, {-1, 0, 0}};
    const bool isFlat = question.option == 0;
    // The seed is the number of the round alone, so a round draws the same way for a fresh tool
    // and for a used one.
    OrdinaryShapes shapes(question.factory, static_cast<unsigned>(round.number));
    VekMathSetOfPointsNDWithVectors way(3);
    for (int i = 0; i < 4; ++i) {
      // The points are 40 apart in x, and the draws 2 and 3 at i = 1 give (40, 40, 60). Braces
      // evaluate their items from left to right, which fixes the order of the draws. A flat way
      // draws no third number, so its later draws differ from those of the other options.
      const double drawn[] = {40. * i, 20. * shapes.Integer(0, 3), isFlat ? 0. : 20. * shapes.Integer(0, 3)};
      const VekMathPoint place = Describe(VekMathPoint(drawn[0], drawn[1], drawn[2]));
      const VekMathDirection along = Describe(VekMathDirection(directions[shapes.Integer(0, isFlat ? 1 : 4)]));
      const double row[] = {place[0], place[1], place[2]}, direction[] = {along[0], along[1], along[2]};
      way.AddPointWithVector(row, direction);
    }
    const std::unique_ptr<VekBendOperator> pipe(
        VekCreateBendOperator(question.factory, question.rules, &way, question.option == 2 ? 10_mm : 5_mm));
    if (question.isUsed) pipe->Run();
    pipe->Run();
    int reason = 0;
    // reason comes after GetFailureIndex in the chain because that call writes to it. Swapped, the
    // answer would show the 0 from above.
    answer << pipe->GetStatus() << pipe->GetFailureIndex(&reason) << reason << pipe->GetNumberOfCurves();
    // Lengths go into the answer before the check below, so they are compared even where the pipes
    // themselves are left out.
    for (pipe->BeginningCurve(); pipe->NextCurve();) answer << MeasureLength(*pipe->GetCurve());
    // Of two ways as short as each other, either is right.
    if (!Description::Get().KeepsDirections() && answer.IsLeftOut()) return;
    for (pipe->BeginningCurve(); pipe->NextCurve();) answer << pipe->GetCurve();
  });

  round.Put("RollLinesComputation", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekRollLinesComputation> sheet(
        VekCreateRollLinesComputation(question.factory, question.rules));
    constexpr int kLines = 4;
    sheet->SetNumberOfRollLines(kLines);
    if (question.option == 1) sheet->SetEnergyType(1);
    for (int i = 0; i < 4; ++i)
      for (int j = 0; j < 4; ++j) {
        // A cone whose rulings meet in one point, or a cylinder.
        const VekMathPoint2D place(10_mm * i, 10_mm * j);
        // For a cone, the ruling at a place points away from (-50_mm, -20_mm), so the rulings meet
        // there. For a cylinder it is the same everywhere, (1, 1), (2, 1) or (3, 1) by the number
        // of the round.
        const bool isCone = question.option < 2;
        const double x = isCone ? place.GetX() + 50_mm : 1 + round.number % 3, y = isCone ? place.GetY() + 20_mm : 1;
        // across is the unit vector at right angles to the ruling, so the length of (x, y) does
        // not matter. The ruling (1, 1) gives about (-0.707, 0.707).
        const double across[] = {-y / std::hypot(x, y), x / std::hypot(x, y)}, bend = 0.01 / 1_mm;
        // The three numbers are the entries of a symmetric matrix that bends by 0.01 per mm across
        // the ruling and not at all along it. For the ruling (1, 1) they are 0.005, -0.005 and
        // 0.005 per mm.
        sheet->AddPointData(bend * across[0] * across[0], bend * across[0] * across[1], bend * across[1] * across[1],
                            place, VekMathVector2D(1, 0), VekMathVector2D(0, 1));
      }
    if (question.isUsed) sheet->Run();
    answer << sheet->Run() << sheet->GetDiagnostic();
    for (int i = 0; i < kLines; ++i) {
      VekMathPoint2D start, end;
      double curvature, energy;
      sheet->GetRollLine(i, start, end, curvature, energy);
      answer << start.GetX() << start.GetY() << end.GetX() << end.GetY() << curvature << energy;
    }
  });
}

static void AskThirdView(const Round& round) {
  round.Put("CombiViewPCrv", 4, [&](const Question& question, Answer& answer) {
    const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
    // The three planes stand at right angles to each other: this one at y = -80, the next at z =
    // 120 and the last at x = 200. They are drawn in round.sketches and go through round.Describe
    // before the tool sees them.
    VekPlane* const front = round.sketches->CreatePlane(VekMathPlane(VekMathPoint(0, -80, 0), x, z));
    VekPlane* const top = round.sketches->CreatePlane(VekMathPlane(VekMathPoint(0, 0, 120), x, y));
    VekPlane* const side = round.sketches->CreatePlane(VekMathPlane(VekMathPoint(200, 0, 0), y, z));
    // Four seeds per round, one for each option: round 2 uses 8 to 11, so no two questions draw
    // the same shapes.
    OrdinaryShapes shapes(round.sketches, static_cast<unsigned>(4 * round.number + question.option));
    const VekPCurve *const onFront = shapes.MakePCurve(front), *const onTop = shapes.MakePCurve(top);
    // Option 3 gives a point in place of the second curve. The cast is needed because the two
    // branches have unrelated pointer types otherwise.
    const VekGeometry* const second =
        question.option == 3
            ? static_cast<const VekGeometry*>(round.sketches->CreatePointOnSurface(top->CreateParam(10, 20), top))
            : onTop;
    const std::unique_ptr<VekCombiViewPCrv> view(
        VekCreateCombiViewPCrv(question.factory, question.rules, round.Describe(onFront), round.Describe(second),
                               round.Describe(front), round.Describe(top), round.Describe(side), VekSkillUnrun));
    if (question.isUsed) view->Run();
    answer << view->Run() << view->GetNumberOfCurves() << view->GetNumberOfPoints();
    std::vector<double> lengths;
    for (view->BeginningCurve(); view->NextCurve();) {
      VekCrvLimits limits;
      // Fills limits as well, and the length is measured between them, as the view may use only a
      // stretch of the curve.
      VekPCurve* const curve = view->GetPCurve(limits);
      const std::unique_ptr<VekCrvLength> length(
          VekCreateCrvLength(nullptr, curve, limits.GetLow(), limits.GetHigh(), 1e-4_mm));
      length->Run();
      lengths.push_back(length->GetLength());
    }
    // Sorted, so the order in which the tool lists its curves makes no difference.
    answer.AddSorted(lengths);
  });
}

int main(int count, char** arguments) {
  return AskAll(
      count, arguments,
      {AskMeasures, AskEdges, AskContinuation, AskWires, AskCopies, AskSurfacesOfPatches, AskBends, AskThirdView});
}
