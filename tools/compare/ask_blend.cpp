// Questions about blends between two surfaces that meet.

#include <pelmora/blend/VekChamferTool.h>
#include <pelmora/blend/VekChordalFilletTool.h>
#include <pelmora/blend/VekConnect.h>
#include <pelmora/blend/VekConstantFilletTool.h>
#include <pelmora/blend/VekFilletR1R2Tool.h>
#include <pelmora/blend/VekVariableChordalFilletTool.h>
#include <pelmora/blend/VekVariableCircleFilletTool.h>
#include <pelmora/blend/VekVariableFilletD1D2Tool.h>
#include <pelmora/blend/VekVariableFilletTool.h>
#include <pelmora/factories/BlendFactories.h>

#include <functional>
#include <iterator>
#include <utility>

#include "BlendAnswers.h"
#include "Joints.h"
#include "Questions.h"
#include "VekCompositeLaw.h"
#include "VekEdgeCurve.h"
#include "VekMathPolynomX.h"
#include "VekSplineLaw.h"
#include "VekSurface.h"

namespace {
// How a blend is asked for.
struct Way {
  int sides[2] = {1, 1};
  bool isSwapped = false;  // the supports
  double place = kNone;    // where it begins on the common edge, from 0 to 1: it is that of this edge
  bool isPart = false;     // of the supports
  bool endsWithSupports = false;
  static constexpr double kNone = -1;
};
}  // namespace

static constexpr Way kWays[] = {{},
                                {.place = 0.5},
                                {.isSwapped = true},
                                {.sides = {1, -1}},
                                {.isPart = true},
                                {.place = 0},
                                // Random shapes, which take longest, are asked only so far.
                                {.sides = {-1, 1}},
                                {.sides = {-1, -1}},
                                {.place = 1},
                                {.isSwapped = true, .place = 0.5},
                                {.endsWithSupports = true},
                                {.place = 0.5, .isPart = true}};
static constexpr int kWaysOfRandom = 6;

// Returns null when no tool means the same in the scene.
using MakeTool = std::function<std::unique_ptr<VekConnectTool>(const Question& question)>;

// What the answer may depend on, besides the shapes.
enum class DependsOn {
  Nothing,
  EdgeParameters,  // those of the common edge
  EdgeBends,       // and how it bends: where that leaps, a smooth blend has a corner, and may be cut there
  KnownForms,  // between a plane and a cylinder the newest rules make exact blends, which ignore where the supports end
};

// These blends run once. So what was used before is the tool, by a blend on parts of the supports.
static void AskBetween(const Round& round, const Joint& joint, const std::string& tool, const MakeTool& make,
                       DependsOn dependsOn = DependsOn::Nothing) {
  const auto ask = [&](const Question& question, Answer& answer) {
    const Way& way = kWays[question.option];
    if (joint.hasCrossing && answer.IsLeftOut()) return;
    const bool needsEdge = dependsOn == DependsOn::EdgeParameters || dependsOn == DependsOn::EdgeBends;
    if (needsEdge && joint.hasOtherParameters && answer.IsLeftOut()) return;
    if (dependsOn == DependsOn::EdgeBends && joint.bendsSuddenly && answer.IsLeftOut()) return;
    if (dependsOn == DependsOn::KnownForms && joint.isPlaneAndCylinder && question.rules &&
        (IsOtherKind(*joint.surfaces[0]) || IsOtherKind(*joint.surfaces[1])) && answer.IsLeftOut())
      return;
    // Any chord fits into a ball that fills both pipes and cannot roll. Where one of them begins in the middle of that
    // ball, its contact runs along the end of the pipe, and rounding decides whether it is on it.
    const bool isInside = way.sides[0] < 0 && way.sides[1] < 0;
    if (tool.ends_with("ChordalFillet") && isInside && joint.endsAtTouch && answer.IsLeftOut()) return;
    const bool isExchanged = Description::Get().Has("swapped");
    const int first = way.isSwapped != isExchanged, second = 1 - first;
    VekSurface* const surfaces[] = {joint.surfaces[first], joint.surfaces[second]};
    VekSurLimits parts[] = {GetPart(*surfaces[isExchanged], 0.1, 1, 0, 0.9),
                            GetPart(*surfaces[!isExchanged], 0, 0.8, 0.1, 1)};
    if (isExchanged) std::swap(parts[0], parts[1]);
    const std::unique_ptr<VekConnectTool> told = make(question);
    if (!told && answer.IsLeftOut()) return;
    const ToolInterface itf(*told);
    const auto create = [&](bool isPart) {
      std::unique_ptr<VekConnect> blend(CreateConnect(
          question.factory, question.rules, surfaces[0], way.sides[first] * GetSide(*surfaces[0]), surfaces[1],
          way.sides[second] * GetSide(*surfaces[1]), itf.Get(), VekSkillUnrun, way.endsWithSupports));
      if (isPart) blend->SetSurfaceLimits(&parts[0], &parts[1]);
      return blend;
    };
    if (question.isUsed) create(true)->Run();
    const std::unique_ptr<VekConnect> blend = create(way.isPart);
    if (way.place != Way::kNone) {
      if (!joint.edge) return void(answer << "no edge");
      // The seam of a support may end the edge. And between random shapes an edge has several blends: which one is
      // found depends on its parameters.
      if ((way.isPart || joint.isRandom || Description::Get().Has("seam")) && joint.hasOtherParameters &&
          answer.IsLeftOut())
        return;
      const VekCrvParam place = GetParamAt(*joint.edge, joint.runsBack ? 1 - way.place : way.place);
      blend->SetCommonCurve(joint.edge, way.place == 0.5 ? nullptr : &place, nullptr);
    }
    AnswerPieces(*blend, answer);
  };
  const int ways = joint.isRandom ? kWaysOfRandom : static_cast<int>(std::size(kWays));
  round.Put(tool + " of " + joint.kind + ",", ways, ask);
}

static void AskConstantSizes(const Round& round, const Joint& joint) {
  for (const double radius : {2., 5., 10.})
    AskBetween(
        round, joint, "ConstantFillet" + std::to_string(static_cast<int>(radius)),
        [&](const Question& question) {
          return std::make_unique<VekConstantFilletTool>(question.rules, radius * 1_mm);
        },
        DependsOn::KnownForms);
  AskBetween(round, joint, "ConicalFillet", [](const Question& question) {
    auto tool = std::make_unique<VekConstantFilletTool>(question.rules, 5_mm);
    tool->SetConicalSection(0.6);
    return tool;
  });
  AskBetween(round, joint, "FilletR1R2", [](const Question& question) {
    const auto [first, second] = InOrder(4_mm, 6_mm);
    return std::make_unique<VekFilletR1R2Tool>(question.rules, first, second);
  });
  AskBetween(round, joint, "ChordalFillet",
             [](const Question& question) { return std::make_unique<VekChordalFilletTool>(question.rules, 5_mm); });
}

static void AskChamfers(const Round& round, const Joint& joint) {
  constexpr double kAngle = 0.7;
  const struct {
    const char* name;
    int type;
    double first, second;
  } chamfers[] = {{"ChamferD1D2", VekChamferD1D2ToolType, 5_mm, 3_mm},
                  {"ChamferD1A1", VekChamferD1A1ToolType, 5_mm, kAngle},
                  {"ChamferDA1", VekChamferDA1ToolType, 5_mm, kAngle},
                  {"ChamferApproxD1D2", VekChamferApproxD1D2ToolType, 4_mm, 4_mm}};
  for (const auto& chamfer : chamfers)
    AskBetween(
        round, joint, chamfer.name,
        [&](const Question& question) -> std::unique_ptr<VekConnectTool> {
          if (chamfer.second == kAngle && Description::Get().Has("swapped")) return nullptr;  // it is one at the first
          const auto [first, second] = InOrder(chamfer.first, chamfer.second);
          return std::make_unique<VekChamferTool>(question.rules, first, second, chamfer.type);
        },
        DependsOn::KnownForms);
}

// Sizes that grow from `start` to the middle of the edge, and shrink to the same one at its end: so a closed edge has
// no leap. The mapping makes a ratio of the edge's parameter.
static VekLaw* MakeLaw(VekGeoFactory* factory, double start, double middle) {
  const double ratios[] = {0, 0.5, 1}, sizes[] = {start, middle, start};
  return factory->CreateSplineLaw(3, ratios, sizes);
}

static VekLaw* MakeMapping(VekGeoFactory* factory, const VekCurve& edge) {
  return factory->CreateLinearLaw(edge.GetLimits().GetLowParam(), 0, edge.GetLimits().GetHighParam(), 1);
}

static VekCompositeLaw* MakeLinear(VekGeoFactory* factory, double from, double to, double start, double end) {
  const double params[] = {from, to}, line[] = {start, (end - start) / (to - from)};
  VekMathPolynomX law(1, line);
  VekMathFunctionX* const part = &law;
  return factory->CreateCompositeLaw(1, params, &part);
}

static void AskVariableSizes(const Round& round, const Joint& joint) {
  VekCurve* const edge = joint.edge;
  if (!edge) return;
  const auto ask = [&](const char* tool, const MakeTool& make, DependsOn dependsOn = DependsOn::EdgeParameters) {
    AskBetween(round, joint, tool, make, dependsOn);
  };
  VekLaw* const mapping = MakeMapping(round.factory, *edge);
  VekLaw* const size = MakeLaw(round.factory, 4_mm, 7_mm);
  ask("VariableFillet", [&](const Question& question) {
    return std::make_unique<VekVariableFilletTool>(question.rules, edge, size, mapping);
  });
  ask(
      "SmoothVariableFillet",
      [&](const Question& question) {
        auto tool = std::make_unique<VekVariableFilletTool>(question.rules, edge, size, mapping);
        tool->SetContinuityMode(VekVariableFilletTool::G1);
        return tool;
      },
      DependsOn::EdgeBends);
  ask("VariableChordalFillet", [&](const Question& question) {
    return std::make_unique<VekVariableChordalFilletTool>(question.rules, edge, size, mapping);
  });
  constexpr int kSeldom = 30;  // between random shapes these take longest
  if (!joint.isRandom || round.number % kSeldom == 2)
    ask("VariableCircleFillet", [&](const Question& question) {
      return std::make_unique<VekVariableCircleFilletTool>(question.rules, edge, edge, size, mapping);
    });

  const VekCrvLimits limits = edge->GetLimits();
  VekCompositeLaw* const ratio =
      MakeLinear(round.factory, limits.GetLowParam(), limits.GetHighParam(), joint.runsBack, !joint.runsBack);
  VekCompositeLaw *const first = MakeLinear(round.factory, 0, 1, 4_mm, 6_mm), *const second = MakeLinear(
                                                                                  round.factory, 0, 1, 5_mm, 3_mm);
  ask("VariableFilletD1D2", [&](const Question& question) {
    const auto [one, other] = InOrder(first, second);
    return std::make_unique<VekVariableFilletD1D2Tool>(question.rules, edge, one, other, ratio, ratio, nullptr);
  });
}

static void AskBetweenSurfaces(const Round& round) {
  const Joint joint = MakeJoint(round);
  const auto ask = [&](const Question&, Answer& answer) {
    if ((joint.hasCrossing || (Description::Get().Has("seam") && joint.hasOtherParameters)) && answer.IsLeftOut())
      return;
    answer << (joint.edge ? MeasureLength(*joint.edge) : 0.);
  };
  round.Put("CommonEdge of " + joint.kind + ",", 1, ask);  // on which many of the others depend
  AskConstantSizes(round, joint);
  AskChamfers(round, joint);
  AskVariableSizes(round, joint);
}

int main(int count, char** arguments) { return AskAll(count, arguments, {AskBetweenSurfaces}); }
