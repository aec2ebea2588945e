// Questions about edges that meet surfaces and each other, about corners, grids of surfaces, and bodies.

#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekCrossingInterEdgeCrvSur.h>
#include <pelmora/intersection/VekCubicMultiSurfaceIntersectionCurve.h>
#include <pelmora/intersection/VekGeoOctreeSolver.h>
#include <pelmora/intersection/VekHomotopy3Sur.h>
#include <pelmora/intersection/VekHomotopyCrvSur.h>
#include <pelmora/intersection/VekIntCurveReducer.h>
#include <pelmora/intersection/VekIntersectionEdgeCrvEdgeCrv.h>
#include <pelmora/intersection/VekIntersectionEdgeCrvSur.h>
#include <pelmora/intersection/VekIntersectionMultiSurface.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>
#include <pelmora/intersection/VekIntersectionSurSurTg.h>
#include <pelmora/intersection/VekIntersectionVertexSur.h>
#include <pelmora/intersection/VekReportEdgeCrvSur.h>

#include <cmath>

#include "MeetingShapes.h"
#include "VekBody.h"
#include "VekCartesianPoint.h"
#include "VekCylinder.h"
#include "VekDomain.h"
#include "VekEdgeCurve.h"
#include "VekFace.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathInterval.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMultiSurface.h"
#include "VekPGMGeoBox.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSimCurve.h"
#include "VekSurface.h"

// An edge of the first surface, with places on it, and a plane that it crosses.
struct EdgeScene {
  // Members are set in the order of their declarations, and MakePoint reads factory and edge, so
  // these two must stay declared before the three points.
  explicit EdgeScene(const Round& round)
      : factory(round.factory),
        surface(round.surfaces[0]),
        edge(MakeEdge(round, surface)),
        start(MakePoint(0)),
        middle(MakePoint(0.5)),
        end(MakePoint(1)) {
    // Without an edge the three points are null, and curves and plane get no value at all. Whoever
    // makes a scene therefore tests edge before reading them.
    if (!edge) return;
    curves[0] = edge->GetNextCurve(nullptr), curves[1] = edge->GetNextCurve(curves[0]);
    // The direction of the edge at ratio 0.4 is the normal of the plane, so the edge passes
    // straight through it there. Later questions rely on 0.4 as the crossing and on the plane's
    // parameters (0, 0) as the same place.
    const VekCrvParam crossing = GetParamAt(*edge, 0.4);
    plane = factory->CreatePlane(VekMathPlane(edge->EvalPoint(crossing), edge->EvalFirstDeriv(crossing)));
  }
  VekPointOnEdgeCurve* MakePoint(double ratio) const {
    return edge ? factory->CreatePointOnEdgeCurve(edge, GetParamAt(*edge, ratio), edge) : nullptr;
  }

  VekGeoFactory* factory;
  VekSurface* surface;
  VekEdgeCurve* edge;  // null: there is none
  VekPointOnEdgeCurve *start, *middle, *end;
  VekCurve* curves[2];
  VekPlane* plane;
};

// The lambdas hold the scene and the surfaces by reference, so Put has to be done with them before
// this function returns. The other functions below rely on that as well.
static void AskEdgeAndSurface(const Round& round) {
  const EdgeScene scene(round);
  if (!scene.edge) return;
  const VekSurface* const surfaces[] = {scene.plane, scene.surface};
  round.Put("IntersectionEdgeCrvSur", 3, [&](const Question& question, Answer& answer) {
    // Option 2 takes the surface on which the edge itself lies, so there the two overlap instead
    // of crossing. VekSkillUnrun leaves room to set limits before the first Run.
    const std::unique_ptr<VekIntersectionEdgeCrvSur> meeting(
        VekCreateIntersection(question.factory, question.rules, static_cast<const VekEdgeCurve*>(scene.edge),
                              scene.curves, 2, surfaces[question.option == 2], VekSkillUnrun));
    if (question.isUsed) {
      // A used operator first searches the half from 0 to 0.5, which holds the crossing at 0.4,
      // and is then set back to the whole edge. Option 1 goes on to the other half, without that
      // crossing.
      meeting->SetLimits(scene.start, scene.middle);
      meeting->Run();
      meeting->SetLimits(scene.start, scene.end);
    }
    if (question.option == 1) meeting->SetLimits(scene.middle, scene.end);
    answer << meeting->Run() << meeting->GetNumberOfPoints() << meeting->GetNumberOfCurves();
    while (meeting->NextPoint()) answer << meeting->GetPointOnEdgeCurve()->GetMathPoint() << meeting->GetSignature();
  });

  round.Put("CrossingInterEdgeCrvSur", 5, [&](const Question& question, Answer& answer) {
    const VekSurface* const surface = surfaces[question.option == 4];
    const std::unique_ptr<VekCrossingInterEdgeCrvSur> crossings(VekCreateCrossingInterEdgeCrvSur(
        question.factory, question.rules, scene.edge, scene.start, scene.end, surface, surface->GetLimits()));
    // The earlier run has the default settings. Options 1 to 3 each change one of them afterwards,
    // so the second Run has to take up what the first did not have.
    if (question.isUsed) crossings->Run();
    if (question.option == 1) crossings->SetBorderSolutions(true);
    if (question.option == 2) crossings->SetTolerance(0.05_mm);
    if (question.option == 3) crossings->SetExtremityAdjust(true);
    answer << crossings->Run() << crossings->GetNumberOfCurves() << crossings->GetTotalConfusion();
    while (crossings->NextPoint())
      answer << crossings->GetPointOnEdgeCurve()->GetMathPoint() << crossings->GetSignature();
  });

  round.Put("ReportEdgeCrvSur", 2, [&](const Question& question, Answer& answer) {
    // The search starts from a point on the edge and from parameters on the plane. With option 0
    // both are the crossing at 0.4; with option 1 the edge point moves to 0.41 while the plane
    // keeps (0, 0), so they disagree slightly.
    const std::unique_ptr<VekReportEdgeCrvSur> report(VekCreateReportCrvSur(
        question.factory, question.rules, scene.edge, scene.start, scene.end, static_cast<VekPCurve*>(scene.curves[0]),
        static_cast<VekPCurve*>(scene.curves[1]), scene.plane, scene.MakePoint(question.option ? 0.41 : 0.4),
        scene.plane->CreateParam(0, 0), 0.001_mm));
    if (question.isUsed) report->Run();
    report->SetNoMergedCurveCreation();
    answer << report->Run() << report->IsSolution() << report->IsIsolatedSolution();
    VekSurParam found;
    report->GetSurParam(found);
    if (report->IsSolution()) answer << scene.plane->EvalPoint(found);
  });
}

static void AskTwoEdges(const Round& round) {
  const EdgeScene scene(round);
  if (!scene.edge) return;
  VekGeoFactoryProtected* const factory = VekGeoFactoryProtected::GetFactoryProtectedInterface(round.factory);
  const VekMathPoint place = scene.edge->EvalPoint(GetParamAt(*scene.edge, 0.4));
  // The vector is about 39 long, so the first line is about 78 long before Describe fits it to the
  // scene. Its middle is the place on the edge, so the two meet there.
  const VekMathVector across = Describe(VekMathVector(20, -30, 15));
  const VekEdgeCurve* const others[] = {
      factory->CreateSimCurve(round.factory->CreateLine(place - across, place + across)),
      factory->CreateSimCurve(MakeLineOn(round, scene.surface))};
  round.Put("IntersectionEdgeCrvEdgeCrv", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekIntersectionEdgeCrvEdgeCrv> meeting(
        VekCreateIntersection(question.factory, question.rules, static_cast<const VekEdgeCurve*>(scene.edge),
                              others[question.option == 1], VekSkillUnrun));
    if (question.isUsed) meeting->Run();
    if (question.option == 2) meeting->SetReconvergence(1);
    answer << meeting->Run() << meeting->GetNumberOfCurves();
    // The order of the points does not count: each is reduced to its distance from a fixed place,
    // and the distances are sorted.
    std::vector<double> places;
    for (meeting->BeginningPoint(); meeting->NextPoint();)
      places.push_back(meeting->GetPointOnEdgeCurve(scene.edge)->GetMathPoint().DistanceTo(round.place));
    answer.AddSorted(places);
  });
}

// The part of an intersection curve that is needed.
static void AskPart(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(round.factory, nullptr, surface, MakePlaneThrough(round, *surface), VekSkillRunNow));
  const VekIntCurve* curve = nullptr;  // the longest one: they come in any order
  // Results of another type give null in the cast and are passed over. Only a greater length
  // replaces the last, so the first of equal curves stays and one of length 0 is never taken.
  for (double longest = 0; meeting->NextCurve();)
    if (const auto* const found = dynamic_cast<VekIntCurve*>(meeting->GetEdgeCurve()))
      if (const double length = MeasureLength(*found); length > longest) longest = length, curve = found;
  if (!curve) return;
  const VekMathInterval needed(GetParamAt(*curve, 0.3).GetParam(), GetParamAt(*curve, 0.4).GetParam());
  round.Put("IntCurveReducer", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekIntCurveReducer> reducer(
        VekCreateIntCurveReducer(question.factory, question.rules, curve, 1, &needed, VekSkillUnrun));
    if (question.isUsed) reducer->Run();
    const int isReduced = reducer->Run();  // not when each arc is needed: others have other arcs
    IsOtherKind(*surface) ? answer.AddOpen(isReduced) : answer << isReduced;
    const VekIntCurve* const part = reducer->GetIntCurve(0);
    // A null part counts as whole. Otherwise the part may reach further than needed but not less
    // far: if 15 to 20 is needed, 10 to 25 passes and 16 to 25 does not.
    const bool isWhole = !part || (part->GetLimits().GetLowParam() <= needed.GetMin() &&
                                   part->GetLimits().GetHighParam() >= needed.GetMax());
    answer << isWhole;
  });
}

// A pipe that lies on the floor. The guides lead along their contact.
static void AskGuidedContact(const Round& round) {
  const double radius = 10 + round.number % 30, length = 20 + round.number % 50;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // The axis lies one radius above the floor and angle 0 points down, so the pipe touches the
  // floor along angle 0. The angles from -90 to 90 degrees keep only the lower half, with the
  // contact in its middle.
  VekSurface* const drawn[] = {round.sketches->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, radius), -z, y, x), radius,
                                                              0, length, -VekPI / 2, VekPI / 2),
                               round.sketches->CreatePlane(VekMathPlane())};
  drawn[1]->SetLimits(VekSurLimits(-100, -100, 100, 100, drawn[1]->GetParamReference()));
  VekSurface *const pipe = round.Describe(drawn[0]), *const floor = round.Describe(drawn[1]);
  // Both turn a distance x along the contact into shares of the limits, which also hold for the
  // surfaces that Describe returns. The floor is 200 wide and begins at -100, so x = 50 gives
  // 0.75, which is 50 again.
  const auto onPipe = [&](double x) { return GetParamAt(*pipe, 0.5, x / length); };
  const auto onFloor = [&](double x) { return GetParamAt(*floor, 0.5 + x / 200, 0.5); };
  const VekPCurve* const guides[] = {round.factory->CreatePLine(onPipe(0), onPipe(length), pipe),
                                     round.factory->CreatePLine(onFloor(0), onFloor(length), floor)};
  round.Put("IntersectionSurSurTg", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekIntersectionSurSurTg> contact(VekCreateIntersectionSurSurTg(
        question.factory, question.rules, pipe, floor, guides[0], guides[1], pipe->GetLimits(), floor->GetLimits(),
        guides[0]->GetLimits(), guides[1]->GetLimits(), 1));
    const double from = question.option ? 5 : 0;
    // Index 0 is where the contact starts, index 1 where it ends. Option 1 starts 5 further in
    // than option 0, and option 2 does so too but names no end. The shortest pipe is 20 long, so 5
    // lies on it.
    contact->SetInit(0, onPipe(from), onFloor(from));
    if (question.option < 2) contact->SetInit(1, onPipe(length), onFloor(length));
    answer << contact->Run() << contact->HasPossibleSolution();
    VekPointOnEdgeCurve *start = nullptr, *end = nullptr;
    const VekEdgeCurve* const edge = contact->GetEdgeCurve(start, end);
    // No length is negative, so -1 tells a missing edge from a short one.
    answer << (edge ? MeasureLength(*edge) : -1);
  });
}

// A ring of four places on one surface, around a place through which a plane passes.
static void AskVertex(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const Foothold foot(round, *surface);
  const auto beside = [&](double u, double v) {
    const double pace = GetPace(*surface);
    return surface->CreateParam(foot.at.GetParamU() + u * pace, foot.at.GetParamV() + v * pace);
  };
  // The ring is 0.03 mm by 0.02 mm. The foothold is inside but not at the centre: in the first
  // parameter the ring reaches 0.01 mm one way and 0.02 mm the other.
  const VekSurParam ring[] = {beside(-0.01_mm, -0.01_mm), beside(0.02_mm, -0.01_mm), beside(0.02_mm, 0.01_mm),
                              beside(-0.01_mm, 0.01_mm)};
  const VekSurface* const faces[] = {surface, surface};
  const VekSurface* const targets[] = {MakePlaneThrough(round, *surface), MakeTouchingPlane(round, *surface)};
  round.Put("IntersectionVertexSur", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekIntersectionVertexSur> passage(
        VekCreateIntersectionVertexSur(question.factory, question.rules, 2, faces, ring, targets[question.option]));
    if (question.isUsed) passage->Run();
    passage->Run();
    VekSurParam onTarget;
    answer << passage->IsVertexSolution(onTarget) << passage->GetNumberOfVBFPoints() << passage->GetNumberOfVBEPoints()
           << passage->GetNumberOfMixedPoints();
  });
}

// Points that are followed while their surfaces are offset.
static void AskMovingCorners(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const Foothold foot(round, *surface);
  // Both planes stand square to the surface at the foothold and to each other, so the three meet
  // in one clear corner. The second normal is multiplied by the sense because its sign decides to
  // which side an offset moves the plane.
  const VekPlane *const across = round.factory->CreatePlane(VekMathPlane(foot.place, foot.along)),
                        *const along = round.factory->CreatePlane(
                            VekMathPlane(foot.place, (foot.normal ^ foot.along) * Description::Get().GetSense()));
  const VekPoint* const corner = round.factory->CreateCartesianPoint(foot.place);
  round.Put("Homotopy3Sur", 3, [&](const Question& question, Answer& answer) {
    const double offset = 3_mm * question.option;
    // The offset of the surface goes from 0 to 1 mm in length with each option. Those of the
    // planes go to opposite values, 3 mm for each step of the option: 6 mm and -6 mm with option
    // 2, and none with option 0.
    const std::unique_ptr<VekHomotopy3Sur> path(VekCreateHomotopy3Sur(question.factory, question.rules, surface, 0,
                                                                      1_mm * GetSide(*surface), across, 0, offset,
                                                                      along, 0, -offset, corner, VekSkillUnrun));
    if (question.isUsed) path->Run();
    answer << path->Run() << path->GetDiagnostic() << path->GetReachedRatio();
    VekSurParam reached;
    path->GetSurParam(1, reached);
    if (path->GetDiagnostic()) answer << surface->EvalPoint(reached);
  });

  const EdgeScene scene(round);
  if (!scene.edge) return;
  const VekPoint* const onEdge =
      round.factory->CreateCartesianPoint(scene.plane->EvalPoint(scene.plane->CreateParam(0, 0)));
  round.Put("HomotopyCrvSur", 3, [&](const Question& question, Answer& answer) {
    // Option 2 starts on the edge at ratio 0.6, away from the crossing at 0.4. The others start
    // from a point at the crossing, and their last offset goes to 1 mm with option 1 and stays 0
    // with option 0.
    const std::unique_ptr<VekHomotopyCrvSur> path(
        question.option == 2 ? VekCreateHomotopyCrvSur(question.factory, question.rules, scene.plane, scene.edge,
                                                       GetParamAt(*scene.edge, 0.6), 0, VekSkillUnrun)
                             : VekCreateHomotopyCrvSur(question.factory, question.rules, scene.plane, 0, 2_mm,
                                                       scene.edge, scene.surface, nullptr, GetSide(*scene.surface), 1,
                                                       0, question.option * 1_mm, onEdge, VekSkillUnrun));
    if (question.isUsed) path->Run();
    answer << path->Run() << path->GetDiagnostic() << path->GetReachedRatio();
    VekCrvParam reached;
    path->GetCurveParam(reached);
    if (path->GetDiagnostic()) answer << scene.edge->EvalPoint(reached);
  });
}

// The cells of a grid lie along the parameters that the surface has.
static std::unique_ptr<VekMultiSurface> Divide(VekSurface* surface, int cells) {
  double lowU, lowV, highU, highV;
  surface->GetLimits().GetExtremities(lowU, lowV, highU, highV);
  auto grid = std::make_unique<VekMultiSurface>(cells, cells);
  // As i is a double, i / cells is not cut down to a whole number: with three cells, corner 1 is
  // at a third. Neighbouring cells compute a common corner from the same numbers, so they leave no
  // gap.
  const auto getCorner = [&](double i, double j) {
    return surface->CreateParam(std::lerp(lowU, highU, i / cells), std::lerp(lowV, highV, j / cells));
  };
  for (int i = 0; i < cells; ++i)
    for (int j = 0; j < cells; ++j)
      grid->SetSurface(i, j, surface, VekSurLimits(getCorner(i, j), getCorner(i + 1, j + 1), 1));
  return grid;
}

// A pipe that stands on the floor, both of several cells: they meet in a circle.
static void AskGrids(const Round& round) {
  // For number 47 the radius is 27 and the turn 3 radians. The radius stays below 40, so the
  // circle fits on the floor, and a turn of at most 5 is less than a full circle.
  const double radius = 10 + round.number % 30, turn = 1 + round.number % 5;
  VekPlane* const sketch = round.sketches->CreatePlane(VekMathPlane());
  sketch->SetLimits(VekSurLimits(-50, -50, 50, 50, sketch->GetParamReference()));
  VekSurface *const pipe = round.Describe(round.sketches->CreateCylinder(VekMathAxis(), radius, -20, 20, 0, Vek2PI)),
                    *const floor = round.Describe(sketch);
  std::vector<VekMathPoint> places;
  for (int i = 0; i <= 8; ++i) {
    const double angle = 0.2 + i * turn / 8;
    places.push_back(Describe(VekMathPoint(radius * std::cos(angle), radius * std::sin(angle), 0)));
  }
  places.push_back(places.front()), places.push_back(places[8]);
  VekListPtrVekMathPoint all;
  // The list keeps addresses into the vector, so nothing may be added to places from here on. The
  // loop needs a reference, as the address of a copy would not last.
  for (VekMathPoint& place : places) all.Append(&place);

  round.Put("IntersectionMultiSurface", 3, [&](const Question& question, Answer& answer) {
    // The grids are declared before the operator, which gets bare pointers to them, so they are
    // destroyed after it.
    const auto pipes = Divide(pipe, 3), floors = Divide(floor, 2);
    const std::unique_ptr<VekIntersectionMultiSurface> meeting(VekCreateIntersectionMultiSurface(
        question.factory, question.rules, pipes.get(), floors.get(), question.option == 1, question.option == 2));
    meeting->SetPoints(&all);
    if (question.isUsed) meeting->Run();
    answer << meeting->Run();
    VekListPtrVekCurve curves;
    meeting->GetCurves(&curves);
    // The sum does not depend on whether the circle comes as one curve or in pieces; the number of
    // pieces stands beside it in brackets.
    double length = 0;
    for (const VekCurve* const curve : curves) length += MeasureLength(*curve);
    answer << length << "[" << curves.Size() << "]";
  });

  round.Put("CubicMultiSurfaceIntersectionCurve", 1, [&](const Question& question, Answer& answer) {
    const auto pipes = Divide(pipe, 3), floors = Divide(floor, 2);
    const std::unique_ptr<VekCubicMultiSurfaceIntersectionCurve> meeting(
        VekCreateCubicMultiSurfaceIntersectionCurve(question.factory, question.rules, pipes.get(), floors.get()));
    VekRawColldouble params;
    // There is one parameter for each entry of the list, 0 to 10, including the two places that
    // were added again at its end.
    for (size_t i = 0; i < places.size(); ++i) params.Append(static_cast<double>(i));
    meeting->SetPoints(&all), meeting->SetParameters(&params);
    if (question.isUsed) meeting->Run();
    answer << meeting->Run();
    VekListPtrVekCurve curves;
    meeting->GetCurves(&curves);
    answer << curves.Size();
    for (const VekCurve* const curve : curves) answer << MeasureLength(*curve);
  });
}

// Lines through a tube without lids.
static void AskBody(const Round& round) {
  VekBody* const body = round.factory->CreateBody();
  VekDomain* const shell = body->AddDomain(2);
  VekSurface* const tube = round.Describe(
      round.sketches->CreateCylinder(VekMathAxis(), 10 + round.number % 10, 0, 20 + round.number % 7, 0, Vek2PI));
  VekFace* const face = shell->AddFace(tube, tube->GetLimits(), 1);
  // The first corner comes again at the end, so that border i runs from corner i to i + 1 and the
  // fourth closes the loop. As the tube goes full circle, the second and fourth borders follow the
  // same seam in opposite directions.
  constexpr double kCorners[5][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}};
  VekDomain* const loop = face->AddLoop(true);
  for (int i = 0; i < 4; ++i) {
    VekPCurve* const border = DrawLine(tube, kCorners[i], kCorners[i + 1]);
    loop->AddEdge(border, border->GetStartLimit(), border->GetEndLimit(), 1);
  }
  round.Put("GeoOctreeSolver", 1, [&](const Question& question, Answer& answer) {
    if (!Description::Get().KeepsBoxes() && answer.IsLeftOut()) return;  // its grid lies along the axes
    const std::unique_ptr<VekGeoOctreeSolver> lines(VekCreateGeoOctreeSolver(question.factory, question.rules, body));
    if (question.isUsed) lines->Run();
    answer << lines->Run();
    const VekMathSetOfPointsND& places = *lines->GetIntPoints();
    // A sum of absolute values is the same in whatever order the points come, and whichever sign
    // their last coordinate has.
    double sum = 0;
    for (int i = 0; i < places.GetNumberOfPoints(); ++i)
      sum += std::fabs((Description::Get().GetWayBack() * VekMathPoint(places[i])).GetZ()) + std::fabs(places[i][3]);
    answer << places.GetNumberOfPoints() << sum;

    VekPGMGeoFace** faces = nullptr;
    const int count = lines->CreateGeoFaces(faces);
    const VekMathBox around = Describe(VekMathBox(VekMathPoint(-30, -30, -5), VekMathPoint(30, 30, 30)));
    const std::unique_ptr<VekPGMGeoBox> box(VekCreateGeoBox(question.factory, question.rules, around, faces, count));
    VekMathSetOfPointsND* found = nullptr;
    // The line passes inside the tube, 3.6 from the axis at height 10, so it meets the wall and
    // not the open ends: for radius 10 at x = 9.8 and -9.8.
    answer << box->IntersectLine(VekMathLine(Describe(VekMathPoint(3, 2, 10)), Describe(VekMathDirection(1, 0, 0))),
                                 found);
    // The set belongs to the caller; for a null pointer delete does nothing.
    delete found;
  });
}

int main(int count, char** arguments) {
  return AskAll(
      count, arguments,
      {AskEdgeAndSurface, AskTwoEdges, AskPart, AskGuidedContact, AskVertex, AskMovingCorners, AskGrids, AskBody});
}
