// Questions about results of one operator that go into the next one.

#include <pelmora/blend/VekChamferTool.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekConstantFilletTool.h>
#include <pelmora/blend/VekDraftSurfaceComputer.h>
#include <pelmora/blend/VekVariableCircleFilletTool.h>
#include <pelmora/civil/VekGeodesic.h>
#include <pelmora/civil/VekGeodesicOperator.h>
#include <pelmora/distance/VekDistanceMinPtSur.h>
#include <pelmora/extension/VekOffsetOperator.h>
#include <pelmora/factories/BlendFactories.h>
#include <pelmora/factories/CivilFactories.h>
#include <pelmora/factories/DistanceFactories.h>
#include <pelmora/factories/ExtensionFactories.h>
#include <pelmora/factories/IntersectionFactories.h>
#include <pelmora/intersection/VekIntersectionSurSur.h>

#include <algorithm>
#include <cmath>

#include "BlendAnswers.h"
#include "Imports.h"
#include "Joints.h"
#include "MakeWave.h"
#include "MeetingShapes.h"
#include "Questions.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekEllipse.h"
#include "VekGeoFactoryProtected.h"
#include "VekLaw.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMergedCurve.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTransfoManager.h"

// Chains geometry operators, so that a blend, a draft or an intersection edge made by one becomes
// the input of the next. The functions handed to AskAll build their shapes from round.number and
// put named questions about them. A question brings its own factory, rules and option, and its
// lambda runs the operators and writes numbers or shapes into the answer. Those lambdas capture
// shapes and helpers by reference, so they have to run before the asking function returns. Results
// are measured after growing, merging or sorting, so that an answer depends little on how an
// operator cuts or orders its output.
static const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kZ(0, 0, 1);

// Most operators of a chain run once, so there is nothing to ask of used ones.
static void Put(const Round& round, const std::string& name, int options, const Round::Ask& ask) {
  // The wrapper holds ask by reference, and callers pass temporary lambdas, so round.Put has to
  // call it before it returns.
  round.Put(name, options, [&](const Question& question, Answer& answer) {
    // A question about a used operator passes through here without writing anything to its answer.
    if (!question.isUsed) ask(question, answer);
  });
}

// --- Images of blends and drafts, which grow like their originals. Supports grow, too: each question has its own.

// Mirrored, as the left-hand version of a part, or stretched, as the mould for a part that will shrink.
static VekSurface* MakeImage(const Question& question, const VekSurface* surface, bool isMirrored) {
  // Both maps are diagonal. The mirror takes (3, 1, 2) to (-3, 1, 2) and turns right-handed frames
  // into left-handed ones. The stretch takes (100, 100, 100) to (102, 101, 100.5). Its three
  // factors differ, so a circle in general becomes an ellipse.
  const VekMath3x3Matrix map =
      isMirrored ? VekMath3x3Matrix(kX * -1, kY, kZ) : VekMath3x3Matrix(kX * 1.02, kY * 1.01, kZ * 1.005);
  const Description& now = Description::Get();
  // The map stands between GetMap and GetWayBack, so it acts along the axes the shapes had before
  // they were described. These products do not commute: in another order the mirror plane and the
  // stretch would lie elsewhere in the scene.
  VekTransfoManager copies(now.GetMap() * VekMathTransformation(map, VekMathVector()) * now.GetWayBack(),
                           question.factory, VekTransfoManager::kCopy, question.rules);
  copies.Add(surface);
  copies.Run();
  // The image is looked up by its original, which is why the same pointer goes to Add and to
  // ReadImage, with Run in between.
  return static_cast<VekSurface*>(copies.ReadImage(surface));
}

// The option holds two choices: its lowest bit takes the chamfer instead of the fillet, and
// options below 2 mirror while the others stretch. Option 3, for example, is a stretched chamfer.
static void AskImagesOfBlends(const Round& round) {
  // Called once out here for the name alone, then again inside each question, where the supports
  // are altered.
  const auto makeJoint = [&] { return MakeJoint(round); };
  Put(round, "LongerImage of " + makeJoint().kind + ",", 4, [&](const Question& question, Answer& answer) {
    const Joint joint = makeJoint();
    if (HasOtherMiddles(joint) && answer.IsLeftOut()) return;
    VekConstantFilletTool fillet(question.rules, 5_mm);
    VekChamferTool chamfer(question.rules, 5_mm, 3_mm, VekChamferD1D2ToolType);
    // The cast gives both arms of the conditional one type, the common base of the tools. Both
    // tools and the interface are declared before the blend, so they outlive it.
    const ToolInterface itf(question.option % 2 ? static_cast<VekConnectTool&>(chamfer) : fillet);
    const std::unique_ptr<VekConnect> blend(CreateConnect(question.factory, question.rules, joint.surfaces[0],
                                                          GetSide(*joint.surfaces[0]), joint.surfaces[1],
                                                          GetSide(*joint.surfaces[1]), itf.Get(), VekSkillRunNow));
    // The count goes out before the checks below, which may end the answer early.
    answer << "[" << blend->GetNumberOfResults() << "]";
    // Each kind of support grows in its own way, and free forms by their control points.
    const bool haveOtherKinds = IsOtherKind(*joint.surfaces[0]) || IsOtherKind(*joint.surfaces[1]);
    if ((haveOtherKinds || Description::Get().HasOtherKnots()) && answer.IsLeftOut()) return;
    // The oldest rules make a torus, which goes on until it is a resolution off its supports: its last digits decide
    // where.
    if (joint.isPlaneAndCylinder && !question.rules && answer.IsLeftOut()) return;
    // Pieces for which MakeMiddle gives nothing are skipped, so there may be fewer lengths than
    // the count in brackets. The flag alongV starts anew for every piece and is handed to
    // MakeMiddle before Grow reads it.
    std::vector<double> lengths;
    for (blend->Beginning(); blend->Next();) {
      bool alongV = false;
      const VekSurface* const middle = MakeMiddle(*blend->GetPiece(), alongV);
      if (middle) lengths.push_back(Grow(MakeImage(question, middle, question.option < 2), alongV, question.rules));
    }
    AnswerGrowth(lengths, answer);
  });
}

using Draft = std::unique_ptr<VekDraftSurfaceComputer>;
// The lower reach is negative, so a draft passes through its line: 2 mm to one side and 5 mm to
// the other make a band of 7 mm.
static const double kDown = -2_mm, kUp = 5_mm;  // how far drafts reach

// Over the middle of a wavy line.
static Draft MakeDraftOfWave(const Round& round, const Question& question) {
  const VekPlane* const ground = round.sketchedPlane;
  // The end of the wave moves by the remainder of 3 and its last argument by the remainder of 4,
  // so twelve rounds in a row have different pairs. Round 5 ends at (50, 20) and passes 2 as the
  // last argument.
  VekCurve* const wave =
      round.Describe(MakeWave(round.sketches, ground, ground->CreateParam(-50, 0),
                              ground->CreateParam(50, 10 * (round.number % 3)), 2, 1 + round.number % 4));
  // The middle fifth leaves two fifths of the wave free at either end, into which the draft can
  // grow.
  const VekCrvLimits part = GetPart(*wave, 0.4, 0.6);
  // Two signs meet here. A wave that runs back turns 10 into -10, and a sense of -1 turns it once
  // more, so that with both of them the angle is 10 again.
  const double angle = (RunsBack(*wave) ? -10 : 10) * Description::Get().GetSense();  // to the left of the line
  return Draft(CreateDraftSurfaceComputer(question.factory, wave, 1, Describe(VekMathDirection(kZ)), angle, kDown, kUp,
                                          &part, nullptr, VekSkillUnrun, question.rules));
}

// Over the middle of a line on a face, from which the angle counts.
static Draft MakeDraftOnFace(const Round& round, const Question& question) {
  // MakeJoint runs anew with every call, so growth in one question leaves the face of the next as
  // it was.
  VekSurface* const face = MakeJoint(round).surfaces[1];
  VekPCurve* const line = MakeLineOn(round, face);
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(question.factory)->CreateMergedCurve(line);
  const VekCrvLimits part = GetPart(*line, 0.4, 0.6);
  const VekLaw* const angle = question.factory->CreateConstantLaw(0, 1, 10);
  // The angle law is defined from 0 to 1, while the line has parameters of its own, and this law
  // leads from one to the other. If the part ran from 40 to 60, parameter 50 would go to 0.5.
  const VekLaw* const mapping = question.factory->CreateLinearLaw(part.GetLowParam(), 0, part.GetHighParam(), 1);
  return Draft(VekCreateVarDraftSurfaceComputer(question.factory, line, 1, part, line, edge,
                                                Describe(VekMathDirection(kZ)), angle, mapping, kDown, kUp,
                                                GetSide(*face) > 0, nullptr, VekSkillUnrun, question.rules));
}

static void AskImagesOfDrafts(const Round& round) {
  Put(round, "LongerImage of a draft", 4, [&](const Question& question, Answer& answer) {
    // The wave is a spline, which grows in another way than a NURBS. So do faces beyond their borders.
    const bool isOnFace = question.option % 2;
    const bool isOtherKind = Description::Get().Has("nurbs") || Description::Get().HasOtherKnots() ||
                             (!isOnFace && Description::Get().Has("reversed"));
    if (isOtherKind && answer.IsLeftOut()) return;
    const Draft draft = isOnFace ? MakeDraftOnFace(round, question) : MakeDraftOfWave(round, question);
    VekMathSetOfPointsND* mapping = nullptr;
    const VekSurface* const surface = draft->CreateDraftSurface(mapping);
    // The cast to void lets one statement write the answer and leave a lambda that returns
    // nothing. It has to come before MakeImage, which needs a surface to copy.
    if (!surface) return void(answer << "none");
    VekSurface* const image = MakeImage(question, surface, question.option < 2);
    if (isOnFace && Description::Get().Has("seam") && answer.IsLeftOut()) return;  // the line ends there
    AnswerGrowth({Grow(image, false, question.rules)}, answer);
    // The face below grows first where u is low.
    if (isOnFace && Description::Get().ChangesSurfaces() && answer.IsLeftOut()) return;
    // Written after Grow has had the image, so the shape is told as it stands after growing.
    answer << image;
  });
}

// --- Edges that come from an intersection

// Two pipes of one width: their edges end where the pipes touch, and others begin there. Each edge is named at a place
// at its end or close to it, and gets the same fillet everywhere.
static void AskEdgesOfPipes(const Round& round) {
  // The width changes with each round and the angle after every third: rounds 0 to 2 cross at 60
  // degrees, rounds 3 to 5 at 90. Round 4 has a radius of 20 and a right angle.
  const double radius = 10 * (1 + round.number % 3), turn = (round.number / 3 % 2 ? 90 : 60) * VekPI / 180;
  const VekMathVector along = kX * std::cos(turn) + kY * std::sin(turn);
  const auto makePipe = [&](const VekMathVector& axis) {
    // The frame has kZ first and the axis of the pipe last. As the axis is level, kZ ^ (axis ^ kZ)
    // gives the axis back, which keeps the frame right-handed. Pipes of radius 20 touch at 20
    // above and 20 below the origin, before they are described.
    return round.Describe(
        round.sketches->CreateCylinder(VekMathAxis({}, kZ, axis ^ kZ, axis), radius, -60, 60, 0, Vek2PI));
  };
  VekSurface *const pipe = makePipe(kX), *const branch = makePipe(along);
  Put(round, "FilletOfNamedEdge", 4, [&](const Question& question, Answer& answer) {
    if (StartsElsewhere(*pipe) && answer.IsLeftOut()) return;  // there are other edges
    constexpr double kPlaces[] = {0, 0.001, 0.999, 1};
    VekConstantFilletTool fillet(question.rules, 1_mm);
    const ToolInterface itf(fillet);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, pipe, branch, VekSkillRunNow));
    std::vector<std::string> fillets;
    while (meeting->NextCurve()) {
      VekEdgeCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvParam place = GetParamAt(*edge, kPlaces[question.option]);
      // The sides have opposite signs here, while the other blends take both as GetSide gives
      // them: the fillet lies on one side of the pipe and on the other side of the branch.
      const std::unique_ptr<VekConnect> blend(CreateConnect(question.factory, question.rules, pipe, -GetSide(*pipe),
                                                            branch, GetSide(*branch), itf.Get(), VekSkillUnrun));
      // The blend was made unrun so that the edge and the place on it can be set first. The place
      // is only pointed to, and it is declared before the blend, so it lives longer.
      blend->SetCommonCurve(edge, &place, nullptr);
      Answer one;
      AnswerContacts(*blend, 0, one);
      fillets.push_back(one.GetText());
    }
    // Each edge has its text in an answer of its own. Sorting these texts hides the order in which
    // the intersection delivers its curves.
    std::sort(fillets.begin(), fillets.end());
    for (const std::string& one : fillets) answer << one.c_str();
  });
}

// A post touches three borders of its plate. Beside these the fillet has room in the corners only.
static void AskTightPlate(const Round& round) {
  const double radius = 10 + round.number % 20;
  VekPlane* const sketch = round.sketches->CreatePlane(VekMathPlane(VekMathPoint(), kX, kY));
  // With a radius of 10 the plate covers -10 to 10 in x and -10 to 30 in y, so the post touches it
  // at (-10, 0), (10, 0) and (0, -10). The fourth border stays 20 away.
  sketch->SetLimits(VekSurLimits(-radius, -radius, radius, 3 * radius, sketch->GetParamReference()));
  VekPlane* const plate = round.Describe(sketch);
  VekSurface* const post = round.Describe(round.sketches->CreateCylinder(VekMathAxis(), radius, 0, 40, 0, Vek2PI));
  Put(round, "FilletInCorners", 3, [&](const Question& question, Answer& answer) {
    // The two near corners are 1.414 radii from the axis, and a fillet outside the post reaches 1
    // plus its size. Even 0.38 ends at 1.38, just inside the corner; a size above 0.414 would have
    // no room there either.
    constexpr double kSizes[] = {0.3, 0.35, 0.38};  // of the post
    VekConstantFilletTool fillet(question.rules, kSizes[question.option] * radius * 1_mm);
    const ToolInterface itf(fillet);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, plate, post, VekSkillRunNow));
    // Just the first curve of the intersection is used.
    if (!meeting->NextCurve()) return void(answer << "no edge");
    constexpr bool kEndsWithSupports = true;
    const std::unique_ptr<VekConnect> blend(CreateConnect(question.factory, question.rules, plate, GetSide(*plate),
                                                          post, GetSide(*post), itf.Get(), VekSkillUnrun,
                                                          kEndsWithSupports));
    blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, nullptr);
    AnswerContacts(*blend, 0, answer);
  });
}

// Fillets that grow along the foot of a post, which was imported with few decimals: around an exact one they have one
// piece.
static void AskFeetOfImports(const Round& round) {
  const double radius = 10 * (1 + round.number % 5);
  // Both vectors have length 1 and their product is (2 + 2 - 4) / 9 = 0, so with z they form a
  // true frame. Thirds have no finite decimal form, so rounding them really does tilt or shift the
  // imported post.
  const VekMathVector x = VekMathVector(1, 2, 2) * (1. / 3), y = VekMathVector(2, 1, -2) * (1. / 3), z = x ^ y;
  VekPlane* const sketch = round.sketches->CreatePlane(VekMathPlane(VekMathPoint(), x, y));
  sketch->SetLimits(VekSurLimits(-200, -200, 200, 200, sketch->GetParamReference()));
  VekPlane* const floor = round.Describe(sketch);
  const VekMathAxis axis({}, x, y, z);
  VekSurface* const post = round.Describe<VekSurface>(
      round.number % 2 ? static_cast<VekSurface*>(round.sketches->CreateSphere(axis, radius, 0, Vek2PI, 0))
                       : round.sketches->CreateCylinder(axis, radius, 0, 40, 0, Vek2PI));
  Put(round, "GrowingFillet", 3, [&](const Question& question, Answer& answer) {
    // The options give steps of 0.001, 0.0001 and 0.00001 mm. Each question imports its own copy
    // into its own factory, while the floor stays exact.
    VekSurface* const copy = Import(question.factory, post, std::pow(10, -3 - question.option) * 1_mm, true);
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, floor, copy, VekSkillRunNow));
    while (meeting->NextCurve()) {
      VekEdgeCurve* const edge = meeting->GetEdgeCurve();
      const VekCrvLimits on = edge->GetLimits();
      // The radius grows from a tenth to a fifth of that of the post, so from 3 to 6 mm for a post
      // of 30. The second law takes the limits of this edge to 0 and 1, and so has to be made for
      // each edge.
      VekVariableCircleFilletTool fillet(question.rules, edge, edge,
                                         question.factory->CreateLinearLaw(0, 0.1_mm * radius, 1, 0.2_mm * radius),
                                         question.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      const ToolInterface itf(fillet);
      const std::unique_ptr<VekConnect> blend(CreateConnect(question.factory, question.rules, floor, GetSide(*floor),
                                                            copy, GetSide(*copy), itf.Get(), VekSkillUnrun));
      blend->SetCommonCurve(edge, nullptr, nullptr);
      // The count depends on Run having finished. Since C++17 the left side of << is evaluated
      // before the right, which keeps the two calls in order.
      answer << blend->Run() << blend->GetNumberOfResults();
    }
  });
}

// --- Domes: arcs that were turned round their axis

namespace {
// Keeps the surface together with the parameter of its top, from which the geodesics start. It
// points to the surface but does not delete it.
struct Dome {
  explicit Dome(const Round& round);

  const double radius, height;
  VekSurface* surface;
  VekSurParam top;  // where the arc starts or ends
};
}  // namespace

// Round 5 gives a radius of 20, a height of 30 and an arc that starts at the top. Where both sizes
// agree, as in round 0 with 10 and 10, the arc is a circle instead of an ellipse.
Dome::Dome(const Round& round) : radius(10 * (1 + round.number % 4)), height(10 * (1 + round.number / 2 % 3)) {
  const VekMathPlane upright(VekMathPoint(), kX, kZ);
  const bool startsAtTop = round.number % 2;
  // In the upright plane 90 degrees is the top. An arc from 0 to 90 climbs from (radius, 0, 0) and
  // ends there; one from 90 to 180 begins there and comes down at (-radius, 0, 0).
  const double start = startsAtTop ? VekPIBY2 : 0, end = start + VekPIBY2;
  VekCurve* const arc = height == radius
                            ? static_cast<VekCurve*>(round.sketches->CreateCircle(radius, upright, start, end))
                            : round.sketches->CreateEllipse(radius, height, upright, start, end);
  surface = round.Describe(round.sketches->CreateRevolutionSurface(arc, arc->GetLimits(), VekMathAxis(), 0, Vek2PI));
  // All turns of the arc meet at the top, so 0.3 names the same point as any other ratio would.
  top = GetParamAt(*surface, startsAtTop ? 0 : 1, 0.3);
}

static void AskDomes(const Round& round) {
  const Dome dome(round);
  // From top to rim the arc is at least 1.41 times the smaller size, so 0.7 of it stays on the
  // dome. A radius of 40 and a height of 20 give a way of 14 mm.
  const double way = 0.7_mm * std::min(dome.radius, dome.height);
  Put(round, "Geodesic from the top", 2, [&](const Question& question, Answer& answer) {
    const double turn = question.option ? 0.3 : 2.4;
    const VekMathVector direction = Describe(VekMathDirection(kX * std::cos(turn) + kY * std::sin(turn)));
    const std::unique_ptr<VekGeodesic> rib(CreateGeodesicPointDir(question.factory, question.rules, dome.surface,
                                                                  &dome.top, &direction, way, VekSkillRunNow));
    VekSurParam end = dome.top;
    VekMathVector tangent;
    double length = 0;
    rib->GetEndPoint(end, tangent, length);
    answer << dome.surface->EvalPoint(end) << tangent << length;
  });

  Put(round, "GeodesicCircle around the top", 1, [&](const Question& question, Answer& answer) {
    if (question.rules) return;  // it knows none
    const std::unique_ptr<VekGeodesicOperator> circle(
        CreateGeodesicCircle(question.factory, dome.surface, &dome.top, way, nullptr, 0, Vek2PI, VekSkillRunNow));
    const VekListPtrVekPCurve ring = circle->GetResult();
    double length = 0;
    // The list counts from 1. The ring may come in several pieces, and their sum is the same
    // however it is cut.
    for (int i = 1; i <= ring.Size(); ++i) length += MeasureLength(*ring[i]);
    answer << length;
  });

  // And its distance from a place above.
  Put(round, "OffsetOfDome", 1, [&](const Question& question, Answer& answer) {
    const VekSurLimits limits = dome.surface->GetLimits();
    const std::unique_ptr<VekOffsetOperator> offset(VekCreateOffsetOperator(
        question.factory, question.rules, dome.surface, 5_mm * GetSide(*dome.surface), &limits));
    offset->Run();
    VekSurface* result = nullptr;
    offset->GetResult(result);
    answer << result;
    // Domes are at most 30 high and the offset is 5, so a place at 90 lies above the result
    // whichever way it was offset.
    const std::unique_ptr<VekDistanceMinPtSur> nearest(VekCreateDistanceMin(
        question.factory, question.rules, Describe(VekMathPoint(0, 0, 90)), result, 1, VekSkillRunNow));
    answer << nearest->GetMinDistance();
  });

  // The ground on which it stands meets it in a circle.
  Put(round, "FootOfDome", 2, [&](const Question& question, Answer& answer) {
    VekSurface* const ground = question.factory->CreatePlane(Describe(VekMathPlane(VekMathPoint(), kX, kY)));
    // The option swaps the two operands. The curve below is asked for by its surface, not by its
    // position, so it is the one on the ground in both cases.
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(question.factory, question.rules, question.option ? ground : dome.surface,
                              question.option ? dome.surface : ground, VekSkillRunNow));
    while (meeting->NextCurve()) answer << meeting->GetPCurve(ground)->IsA() << MeasureLength(*meeting->GetCurve());
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskImagesOfBlends, AskImagesOfDrafts, AskEdgesOfPipes, AskTightPlate, AskFeetOfImports, AskDomes});
}
