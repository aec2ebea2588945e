// Questions about blends that follow a curve, end on one, or lie between three supports; and about longer blends.

#include <pelmora/blend/VekChamferTool.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConnectPieceCx2.h>
#include <pelmora/blend/VekConstantFilletTool.h>
#include <pelmora/blend/VekDraftBothSidesTool.h>
#include <pelmora/blend/VekDraftCrv.h>
#include <pelmora/blend/VekDraftSurfaceComputer.h>
#include <pelmora/blend/VekHoldCurveCircleFilletTool.h>
#include <pelmora/blend/VekHoldCurveFilletTool.h>
#include <pelmora/blend/VekParallelConnectTool.h>
#include <pelmora/blend/VekSweepCircleTool.h>
#include <pelmora/blend/VekSweepSegmentTool.h>
#include <pelmora/blend/VekVariableFilletTool.h>
#include <pelmora/extension/VekExtrapolSurface.h>
#include <pelmora/factories/BlendFactories.h>

#include <functional>

#include "BlendAnswers.h"
#include "Drawings.h"
#include "Joints.h"
#include "Questions.h"
#include "VekCircle.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSurface.h"

// Wraps a curve in a merged curve, which only the factory's protected interface creates here.
// SetParametersOf gets both right after creation, before anyone reads the edge's limits, as the
// variable rolling edge does later.
static VekEdgeCurve* MakeEdge(const Round& round, VekCurve* curve) {
  VekEdgeCurve* const edge =
      VekGeoFactoryProtected::GetFactoryProtectedInterface(round.factory)->CreateMergedCurve(curve);
  SetParametersOf(edge, curve);
  return edge;
}

namespace {
// The supports of a round: a joint, and curves beside and above it.
struct Scene {
  explicit Scene(const Round& round);

  // Initialized ahead of the constructor's body, which needs the first surface to place the held
  // curve.
  const Joint joint;
  VekPCurve* held;         // on the first surface, along its first or second parameter
  VekEdgeCurve* heldEdge;  // the same
  VekEdgeCurve* edges[2];  // above both surfaces: lines, or rings
  VekCurve* spine;         // between them
};
}  // namespace

// The round number alone chooses the form, so all calls in one round give the same kind of curve.
// Even rounds give a line along y, from -40 to 40 at x = shift. Odd rounds give a ring about the z
// axis: round 5 has 5 % 4 = 1 and closes the circle, round 7 has 7 % 4 = 3 and stops at half of
// it.
static VekCurve* MakeLineOrRing(const Round& round, double shift, double height) {
  if (round.number % 2 == 0)
    return round.Describe(
        round.sketches->CreateLine(VekMathPoint(shift, -40, height), VekMathPoint(shift, 40, height)));
  // The shift widens the ring instead of moving it, so rings of one round share their axis: shifts
  // 0, 5 and 11 give radii 30, 35 and 41.
  return round.Describe(round.sketches->CreateCircle(
      30 + shift, VekMathPlane(VekMathPoint(0, 0, height), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0,
      round.number % 4 == 1 ? Vek2PI : VekPI));
}

Scene::Scene(const Round& round) : joint(MakeJoint(round)) {
  VekSurface* const face = joint.surfaces[0];
  // Evaluated from left to right as (number / 3) % 3: rounds 0 to 2 give 0 and run along the first
  // parameter, rounds 3 to 8 give 1 or 2 and run along the second, and round 9 starts over.
  const bool alongV = round.number / 3 % 3 > 0;  // as the edges of most ordinary supports
  const VekSurParam start = alongV ? GetParamAt(*face, 0.7, 0.1) : GetParamAt(*face, 0.1, 0.7),
                    end = alongV ? GetParamAt(*face, 0.7, 0.9) : GetParamAt(*face, 0.9, 0.7);
  // One parameter stays at 0.7 while the other goes from 0.1 to 0.9, so the line keeps away from
  // the middle of the face.
  held = round.factory->CreatePLine(start, end, face);
  // Made from the held curve itself, because AskHeldCurves passes both to one CreateConnect call
  // as two forms of the same support.
  heldEdge = MakeEdge(round, held);
  edges[0] = MakeEdge(round, MakeLineOrRing(round, 5, 8));
  edges[1] = MakeEdge(round, MakeLineOrRing(round, 11, 10));
  // At the height of the first edge but 5 further in. Unlike the edges it stays a plain curve,
  // without a merged one around it.
  spine = MakeLineOrRing(round, 0, 8);
}

// `make` gets the side on which the blend lies: of the option, 1 or -1.
using MakeBlend = std::function<VekConnect*(const Question& question, int side, VekIPGMConnectTool* tool)>;
// Null where the scene, as it is described, has no such tool.
using MakeTool = std::function<std::unique_ptr<VekConnectTool>(const Question& question)>;

// Puts one question with two options, where option 0 asks for side 1 and option 1 for side -1.
// Every answer builds its own tool and blend. The lambda holds its surroundings by reference,
// including the two makers, which are often temporaries of the caller, so it may not be kept
// beyond this call. `first` and `second` go on to AnswerPieces unchanged.
static void Ask(const Round& round, const Scene& scene, const std::string& name, const MakeTool& makeTool,
                const MakeBlend& makeBlend, int first = 0, int second = 1) {
  round.Put(name + " of " + scene.joint.kind + ",", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekConnectTool> tool = makeTool(question);
    if (!tool && answer.IsLeftOut()) return;
    // Tool, interface and blend are declared in this order so that they are destroyed in reverse:
    // the blend goes first, while the tool it was given still exists.
    const ToolInterface itf(*tool);
    const std::unique_ptr<VekConnect> blend(makeBlend(question, question.option ? -1 : 1, itf.Get()));
    // Here the blend itself has run before it is asked, not another blend with the same tool.
    if (question.isUsed) blend->Run();
    AnswerPieces(*blend, answer, first, second);
  });
}

static void AskHeldCurves(const Round& round, const Scene& scene) {
  // The first support is the held curve, given as an edge and as a curve on the first surface,
  // whose side stays fixed. Only the side of the second surface follows the option.
  const auto hold = [&](const Question& question, int side, VekIPGMConnectTool* tool) {
    VekSurface* const* const on = scene.joint.surfaces;
    return CreateConnect(question.factory, question.rules, scene.heldEdge, scene.held, GetSide(*on[0]), on[1],
                         side * GetSide(*on[1]), tool, VekSkillUnrun);
  };
  // The type decides what the value means: an angle for A1, a length for both D2 types. The tool's
  // second size stays 0 in each case.
  const auto askChamfer = [&](const char* name, int type, double value) {
    const auto make = [=](const Question& question) {
      return std::make_unique<VekChamferTool>(question.rules, value, 0., type);
    };
    Ask(round, scene, name, make, hold);
  };
  Ask(
      round, scene, "HoldCurveFillet",
      [](const Question& question) { return std::make_unique<VekHoldCurveFilletTool>(question.rules); }, hold);
  Ask(
      round, scene, "HoldCurveCircleFillet",
      [&](const Question& question) {
        // This tool wants the held edge as well. It has to be the same one that `hold` passes to
        // the blend.
        return std::make_unique<VekHoldCurveCircleFilletTool>(question.rules, scene.heldEdge);
      },
      hold);
  askChamfer("HoldCurveChamferA1", VekHoldCurveChamferA1ToolType, 0.7);
  askChamfer("HoldCurveChamferD2", VekHoldCurveChamferGenericD2ToolType, 6_mm);
  askChamfer("HoldCurveChamferApproxD2", VekHoldCurveChamferApproxD2ToolType, 6_mm);
}

static void AskRollingEdges(const Round& round, const Scene& scene) {
  const auto makeFillet = [](const Question& question) {
    return std::make_unique<VekConstantFilletTool>(question.rules, 7_mm);
  };
  // The first support is an edge without a surface, hence the null pointers and zero sides around
  // it. The second is the first surface of the joint, and the option turns only that one.
  const auto roll = [&](const Question& question, int side, VekIPGMConnectTool* tool) {
    return CreateConnect(question.factory, question.rules, scene.edges[0], nullptr, 1, 0, nullptr, 1, 0, 1,
                         scene.joint.surfaces[0], side * GetSide(*scene.joint.surfaces[0]), tool, VekSkillUnrun);
  };
  Ask(round, scene, "RollingEdge", makeFillet, roll);
  Ask(
      round, scene, "VariableRollingEdge",
      [&](const Question& question) {
        // Read from the edge and not assumed to be 0 to 1, because the mapping below must cover
        // the edge's whole range.
        const VekCrvLimits on = scene.edges[0]->GetLimits();
        const bool runsBack = RunsBack(*scene.edges[0]);
        // The radius follows the parameter: another kind of curve runs at another pace, and a ring may begin elsewhere.
        if (IsOtherKind(*scene.edges[0]) || StartsElsewhere(*scene.edges[0]))
          return std::unique_ptr<VekVariableFilletTool>();
        // The second law turns the edge's parameter into a ratio, and the first turns the ratio
        // into a radius from 6 to 9 mm, so 7.5 mm at the middle. On an edge that runs back, the
        // low end maps to 1 instead of 0, which keeps the 9 mm at the same end in space.
        return std::make_unique<VekVariableFilletTool>(
            question.rules, scene.edges[0], question.factory->CreateLinearLaw(0, 6_mm, 1, 9_mm),
            question.factory->CreateLinearLaw(on.GetLowParam(), runsBack, on.GetHighParam(), !runsBack));
      },
      roll);
  // Neither support is a surface. As drawn, the two curves are 6 apart sideways and 2 in height,
  // about 6.3 in all, which a ball of radius 7 mm can span.
  Ask(round, scene, "FilletBetweenCurves", makeFillet,
      [&](const Question& question, int side, VekIPGMConnectTool* tool) {
        // With no surface to turn, the option's side goes to the first curve alone.
        return CreateConnect(question.factory, question.rules, scene.edges[0], nullptr, 1, side, nullptr, 0, 0, 1,
                             scene.edges[1], nullptr, 0, 0, nullptr, 0, 0, 1, tool, VekSkillUnrun);
      });
}

static void AskSweeps(const Round& round, const Scene& scene) {
  // The edge and the spine are of one kind in each round, both lines or both rings. The two sweep
  // tools take no rules, so these reach the blend only through CreateConnect.
  const auto sweep = [&](const Question& question, int side, VekIPGMConnectTool* tool) {
    return CreateConnect(question.factory, question.rules, scene.joint.surfaces[0],
                         side * GetSide(*scene.joint.surfaces[0]), scene.edges[0], scene.spine, tool, VekSkillUnrun);
  };
  Ask(
      round, scene, "SweepCircle", [](const Question&) { return std::make_unique<VekSweepCircleTool>(9_mm); }, sweep);
  Ask(
      round, scene, "SweepSegment", [](const Question&) { return std::make_unique<VekSweepSegmentTool>(); }, sweep);
}

// The third support stands across from the second one: a plane.
static void AskThreeSupports(const Round& round, const Scene& scene) {
  VekPlane* const sketch =
      round.sketches->CreatePlane(VekMathPoint(30, 0, 0), VekMathPoint(30, 0, 1), VekMathPoint(30, 1, 0));
  // Set before Describe, so that the plane is described with its limits, 50 to each side of its
  // reference.
  sketch->SetLimits(VekSurLimits(-50, -50, 50, 50, sketch->GetParamReference()));
  VekPlane* const across = round.Describe(sketch);
  const auto fill = [&](const Question& question, Answer& answer) {
    VekSurface* const* const on = scene.joint.surfaces;
    const int side = question.option ? -GetSide(*on[1]) : GetSide(*on[1]);
    // The joint's second surface comes first in this call and its first surface in the middle.
    // That is why AnswerPieces gets 0 and 2: the places of the second surface and the plane across
    // from it.
    const std::unique_ptr<VekConnect> blend(CreateConnect(question.factory, question.rules, on[1], side, on[0],
                                                          GetSide(*on[0]), across, GetSide(*across), VekSkillUnrun));
    if (question.isUsed) blend->Run();
    AnswerPieces(*blend, answer, 0, 2);
  };
  round.Put("TritangentFillet of " + scene.joint.kind + ",", 2, fill);
}

// Asks first for a draft from two rims onto the joint's first surface, then for the draft surface
// of a single profile.
static void AskDrafts(const Round& round, const Scene& scene) {
  const auto makeDrafts = [](const Question& question) {
    return std::make_unique<VekDraftBothSidesTool>(question.rules, Describe(VekMathDirection(0, 0, 1)),
                                                   Describe(VekMathDirection(0, 0, -1)), 0.14, 0.1,
                                                   VekDraftBothSidesTool::MasterSlave1, 0);
  };
  // One rim lies above the height 0 and one below it, to suit the two opposite directions of the
  // tool. Both have the same form, since they come from the same round.
  VekEdgeCurve* const rims[] = {MakeEdge(round, MakeLineOrRing(round, 3, 13)),
                                MakeEdge(round, MakeLineOrRing(round, 2, -12))};
  // One question for each rim. The rims are supports 0 and 1 of the call and the surface is number
  // 2, so each question pairs one rim with the surface.
  for (const int face : {0, 1}) {
    const auto draft = [&](const Question& question, int side, VekIPGMConnectTool* tool) {
      // Both curves get the same side, so the option turns the two halves of the draft together.
      const auto leaves = static_cast<short>(side);
      return CreateConnect(question.factory, question.rules, rims[0], nullptr, leaves, 0, nullptr, 0, 0, 1, rims[1],
                           nullptr, leaves, 0, nullptr, 0, 0, 1, scene.joint.surfaces[0], tool, VekSkillUnrun);
    };
    Ask(round, scene, "DraftBothSides" + std::to_string(face), makeDrafts, draft, face, 2);
  }

  round.Put("DraftSurface of " + scene.joint.kind + ",", 3, [&](const Question& question, Answer& answer) {
    // The option is the index here, so the number of options given to Put must match the length of
    // this array.
    VekCurve* const profiles[] = {scene.edges[0], scene.held, scene.spine};
    VekCurve* const profile = profiles[question.option];
    const VekMathDirection up = Describe(VekMathDirection(0, 0, 1));
    // Left changes over when the profile runs back, and again when the scene is mirrored. With
    // both, the signs cancel: -10 times a sense of -1 is 10 again.
    const double angle = (RunsBack(*profile) ? -10 : 10) * Description::Get().GetSense();  // to the left of the profile
    const std::unique_ptr<VekDraftCrv> areas(VekCreateDraftCrv(question.factory, question.rules, profile, up, angle,
                                                               -5_mm, 20_mm, nullptr, nullptr, VekSkillUnrun));
    if (question.isUsed) areas->Run();
    double lengths[2];
    // The operators are evaluated from left to right, so Run comes before the calls that read its
    // results. GetMaxLength also fills both lengths, which is why they are answered in a statement
    // of their own.
    answer << areas->Run() << areas->GetNumberOfValidAreas() << areas->GetMaxLength(lengths[0], lengths[1]);
    answer << lengths[0] << lengths[1];
    // The held curve lies on the first surface, so another kind of surface matters to it even when
    // the curve's own kind is unchanged. The other two profiles are free of that surface.
    const bool isOnOtherKind = profile == scene.held && IsOtherKind(*scene.joint.surfaces[0]);
    if ((isOnOtherKind || IsOtherKind(*profile)) && answer.IsLeftOut()) return;  // drafts of some kinds are known, too
    answer << areas->GetCanonicity();
    // Created with VekSkillRunNow, unlike the areas above, so no Run is needed before its surface
    // is asked for.
    const std::unique_ptr<VekDraftSurfaceComputer> draft(CreateDraftSurfaceComputer(
        question.factory, profile, 1, up, angle, -5_mm, 20_mm, nullptr, nullptr, VekSkillRunNow, question.rules));
    VekMathSetOfPointsND* mapping = nullptr;
    answer << draft->CreateDraftSurface(mapping);
  });
}

static void AskParallels(const Round& round, const Scene& scene) {
  // To the left of the guide, as seen from where the normal points: a mirror exchanges both.
  const int left = GetSide(*scene.joint.surfaces[0]) * Description::Get().GetSense();
  const auto ask = [&](const Question& question, Answer& answer) {
    VekLaw* const distance = question.factory->CreateConstantLaw(0, 1, 5_mm);
    // Option 0 lies to the left and option 1 to the right.
    VekParallelConnectTool tool(question.rules, question.option ? -left : left, distance, nullptr, 1, 0);
    const ToolInterface itf(tool);
    VekCurve* const guide = scene.held;
    // The surface's side is a plain 1 here, because GetSide is already part of `left`. Using it
    // again would cancel it.
    const std::unique_ptr<VekConnect> parallel(CreateConnect(question.factory, question.rules, guide, 1,
                                                             scene.joint.surfaces[0], 1, itf.Get(), VekSkillUnrun));
    if (question.isUsed) parallel->Run();
    AnswerContacts(*parallel, 1, answer);
  };
  round.Put("Parallel of " + scene.joint.kind + ",", 2, ask);
}

// The middle of each piece grows beyond the ends of the whole one. So do the supports: each question has its own.
static void AskLongerBlends(const Round& round, const Scene& scene) {
  const auto ask = [&](const Question& question, Answer& answer) {
    // Built anew from the round, while the question's name still comes from the joint of the
    // shared scene.
    const Joint joint = MakeJoint(round);
    if (HasOtherMiddles(joint) && answer.IsLeftOut()) return;
    VekConstantFilletTool fillet(question.rules, 5_mm);
    VekChamferTool chamfer(question.rules, 5_mm, 3_mm, VekChamferD1D2ToolType);
    // The cast gives both branches the type VekConnectTool, so the choice is a reference to one of
    // the two tools and copies neither. Option 0 takes the fillet, option 1 the chamfer.
    const ToolInterface itf(question.option ? static_cast<VekConnectTool&>(chamfer) : fillet);
    const std::unique_ptr<VekConnect> blend(CreateConnect(question.factory, question.rules, joint.surfaces[0],
                                                          GetSide(*joint.surfaces[0]), joint.surfaces[1],
                                                          GetSide(*joint.surfaces[1]), itf.Get(), VekSkillRunNow));
    // Answered before the next two checks, so the number of results is still compared where the
    // lengths are left out.
    answer << "[" << blend->GetNumberOfResults() << "]";
    const bool haveOtherKinds = IsOtherKind(*joint.surfaces[0]) || IsOtherKind(*joint.surfaces[1]);
    if (haveOtherKinds && answer.IsLeftOut()) return;  // each kind of support grows in its own way
    // The oldest rules make a torus, which goes on until it is a resolution off its supports: its last digits decide
    // where.
    if (joint.isPlaneAndCylinder && !question.rules && answer.IsLeftOut()) return;
    std::vector<double> lengths;
    // Beginning rewinds, and Next must succeed before GetPiece is asked. A blend without pieces
    // leaves the list empty, and AnswerGrowth then gets no lengths.
    for (blend->Beginning(); blend->Next();) lengths.push_back(GrowMiddle(*blend->GetPiece(), question.rules));
    AnswerGrowth(lengths, answer);
  };
  round.Put("LongerBlend of " + scene.joint.kind + ",", 2, ask);
}

// All askers of the list share one scene, so none of them should change its supports. The list
// deduces a single type, so a new asker needs exactly the same signature.
static void AskAlongCurves(const Round& round) {
  const Scene scene(round);
  for (const auto ask :
       {AskHeldCurves, AskRollingEdges, AskSweeps, AskThreeSupports, AskDrafts, AskParallels, AskLongerBlends})
    ask(round, scene);
}

// Parallels of its sides, on the left and on the right.
static void AskDrawing(const Round& round) {
  // Only the pointer is kept: the Drawings object itself ends with this statement.
  VekCurve* const guide = Drawings(round).inSpace[0];
  round.Put("Parallel of drawing,", 2, [&](const Question& question, Answer& answer) {
    VekLaw* const distance = question.factory->CreateConstantLaw(0, 1, 3_mm);
    // The option gives the side directly, without the surface's side or the scene's sense that
    // AskParallels multiplies in.
    VekParallelConnectTool tool(question.rules, question.option ? -1 : 1, distance, nullptr, 1, 0);
    const ToolInterface itf(tool);
    const std::unique_ptr<VekConnect> parallel(
        CreateConnect(question.factory, question.rules, guide, 1, round.plane, 1, itf.Get(), VekSkillUnrun));
    if (question.isUsed) parallel->Run();
    AnswerContacts(*parallel, 1, answer);
  });
}

// Both entries take nothing but the round, so a question that needs a Scene belongs in the list of
// AskAlongCurves.
int main(int count, char** arguments) { return AskAll(count, arguments, {AskAlongCurves, AskDrawing}); }
