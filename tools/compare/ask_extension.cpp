// Questions about longer curves and surfaces, and about offsets. Geometry grows in place, so each question that makes
// it longer is about shapes of its own.

#include <pelmora/approximation/VekFrFApproxCurve.h>
#include <pelmora/approximation/VekFrFApproxSurface.h>
#include <pelmora/extension/VekContextualSurfaceExtrapol.h>
#include <pelmora/extension/VekDesextrapolator.h>
#include <pelmora/extension/VekExtrapolAndReconvergeSharpCrvSur.h>
#include <pelmora/extension/VekExtrapolCurve.h>
#include <pelmora/extension/VekExtrapolEdgeCrv.h>
#include <pelmora/extension/VekExtrapolMultiSurface.h>
#include <pelmora/extension/VekExtrapolNurbsSurface.h>
#include <pelmora/extension/VekExtrapolSurface.h>
#include <pelmora/extension/VekExtrapolSurfaces.h>
#include <pelmora/extension/VekExtrapolSurfacesForOffset.h>
#include <pelmora/extension/VekMaxOffset.h>
#include <pelmora/extension/VekOffsetOperator.h>
#include <pelmora/extension/VekOffsetPCurve.h>
#include <pelmora/extension/VekPCurvesOffset.h>
#include <pelmora/extension/VekTwistAnalysis.h>
#include <pelmora/extension/VekValidOffset.h>
#include <pelmora/factories/ApproximationFactories.h>
#include <pelmora/factories/ExtensionFactories.h>
#include <pelmora/intersection/VekBorderForPocketOffset.h>
#include <pelmora/intersection/VekEdgeCurveOffset.h>

#include <algorithm>
#include <cmath>

#include "OrdinaryEdge.h"
#include "Questions.h"
#include "VekConic.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathBox.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathVector2D.h"
#include "VekMultiSurface.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekSurface.h"

// Puts questions to operators that lengthen, shorten and offset curves and surfaces, and streams
// what they return into an Answer. Each Ask function gets a Round of shapes and hands named
// questions to Put, where the option number picks the input and isUsed mostly makes an operator
// run once before the run that is asked about. Sides, lengths and signs are first turned from the
// way a shape was drawn into the parameters it has now, and helpers such as GetDrawnParam and
// AddLimits bring results into the answer. A condition joined to IsLeftOut can end a question
// early where the description of a shape would change the result.
static const int kSense = Description::Get().GetSense();  // of the normals of edges' surfaces: offsets follow them

using Growth = VekExtrapolSurface;

// The same side and lengths for a surface that may have other parameters than it was drawn with.
static Growth::VekSurfaceSide DescribeSide(const VekSurface& surface, Growth::VekSurfaceSide drawn) {
  // Bits: low u, high u, low v, high v.
  constexpr std::pair<Growth::VekSurfaceSide, int> kSides[] = {
      {Growth::LowU, 1},     {Growth::HighU, 2},     {Growth::LowV, 4},      {Growth::HighV, 8},
      {Growth::LowULowV, 5}, {Growth::HighULowV, 6}, {Growth::LowUHighV, 9}, {Growth::HighUHighV, 10},
      {Growth::BothU, 3},    {Growth::BothV, 12},    {Growth::AllSides, 15}};
  // The side has to be in the table, since the iterator is read without a test against the end.
  int ends = std::find_if(kSides, std::end(kSides), [&](const auto& side) { return side.first == drawn; })->second;
  // Swaps the two u bits and leaves the v bits alone, so LowULowV (5) becomes HighULowV (6), while
  // BothU (3) stays as it is.
  if (RunsBack(surface)) ends = (ends & 12) | (ends & 1) << 1 | (ends & 2) >> 1;
  // Swaps the pair of u bits with the pair of v bits. It comes after the reversal because that one
  // is about the drawn u. LowU (1) on a surface that is both reversed and exchanged goes to 2 and
  // then to 8, HighV.
  if (GetDirection(surface, 1) == 2) ends = (ends & 3) << 2 | ends >> 2;
  // Both steps turn entries of the table into other entries of it, so this search succeeds
  // whenever the first one did.
  return std::find_if(kSides, std::end(kSides), [&](const auto& side) { return side.second == ends; })->first;
}

// Turns lengths the way DescribeSide turns sides, and in the same order: the sign follows the
// drawn u, then the two change places. Lengths of 10 and 15 on a surface that is both reversed and
// exchanged give (15, -10).
static VekMathVector2D DescribeLengths(const VekSurface& surface, double alongU, double alongV) {
  if (RunsBack(surface)) alongU = -alongU;
  return GetDirection(surface, 1) == 1 ? VekMathVector2D(alongU, alongV) : VekMathVector2D(alongV, alongU);
}

// How far it can be used, and where it ends then.
static void TellReach(Answer& answer, const VekCurve* curve) {
  // These are the limits of the whole support, not the current ones of GetLimits, so growth shows
  // here even where the curve still has its old limits.
  const VekCrvLimits limits = curve->GetMaxLimits();
  if (StartsElsewhere(*curve) && answer.IsLeftOut()) return;
  answer << GetDrawnParam(*curve, limits.GetLow()) << GetDrawnParam(*curve, limits.GetHigh());
  // The difference is one of parameters, and from 10000 on the curve counts as endless: its ends
  // are then not evaluated and only the two parameters are told.
  if (limits.GetHighParam() - limits.GetLowParam() < 10000_mm)
    answer << curve->EvalPoint(limits.GetLow()) << curve->EvalPoint(limits.GetHigh());
}

// Tells the limits before the question can be left out, unlike the overload for curves, and then
// the corners. One long direction is enough to skip all four corners: 50 by 20000 gives limits
// only.
static void TellReach(Answer& answer, const VekSurface* surface) {
  const VekSurLimits limits = surface->GetMaxLimits();
  answer.AddLimits(*surface, limits);
  if (StartsElsewhere(*surface) && answer.IsLeftOut()) return;
  double low[2], high[2];
  // The order is low u, low v, high u, high v. The arrays of four further down are filled in the
  // same order and depend on it.
  limits.GetExtremities(low[0], low[1], high[0], high[1]);
  if (std::max(high[0] - low[0], high[1] - low[1]) >= 10000_mm) return;
  for (const double u : {low[0], high[0]})
    for (const double v : {low[1], high[1]}) answer << surface->EvalPoint(surface->CreateParam(u, v));
}

// The copy is made during creation, within 0.001 mm of the source. The operator is destroyed on
// return while callers go on using the curve, so the curve must not belong to the operator.
static const VekCurve* MakeNurbsCopy(const Question& question, const VekCurve* curve) {
  const std::unique_ptr<VekFrFApproxCurve> copy(VekCreateFrFApproxCurve(
      question.factory, question.rules, curve, GetPart(*curve, 0, 1), 0.001_mm, 1, VekSkillRunNow));
  // The copy is a new object, so it takes over the parameters of its source before helpers such as
  // RunsBack or GetDrawnParam are asked about it.
  SetParametersOf(copy->GetCurve(), curve);
  return copy->GetCurve();
}

static const VekNurbsSurface* MakeNurbsCopy(const Question& question, const VekSurface* surface) {
  const std::unique_ptr<VekFrFApproxSurface> copy(VekCreateFrFApproxSurface(
      question.factory, question.rules, surface, GetPart(*surface, 0, 1, 0, 1), 0.001_mm, VekSkillRunNow));
  SetParametersOf(copy->GetResult(), surface);
  return copy->GetResult();
}

static void AskLongerCurves(const Round& round) {
  // Options 0 to 3 take the first curve, at either end and by 10 or 25 mm. Options 4 and 5 take
  // the two curves on the plane, by 25 mm. The lambda holds its surroundings by reference, so Put
  // has to ask before this function returns.
  round.Put("ExtrapolCurve", 6, [&](const Question& question, Answer& answer) {
    const Round fresh(round.number);
    const VekCurve* const curve = question.option < 4 ? fresh.curves[0] : fresh.onPlane[question.option - 4];
    if (IsOtherKind(*curve) && answer.IsLeftOut()) return;  // each kind grows in its own way
    // The maximal limits of an arc are one turn from where it starts.
    if (RunsBack(*curve) && curve->IsATypeOf(VekConic::kType) && answer.IsLeftOut()) return;
    // Odd options mean the high end as drawn. On a curve that runs back this is its low end, so
    // option 1 gives false there and the same end in space grows.
    const bool isHigh = question.option % 2 != RunsBack(*curve);
    const double length = question.option < 2 ? 10_mm : 25_mm;
    // Reads the limit and creates an operator on each call. In the used case a second operator
    // therefore works on the curve as the first one left it, where other questions run one
    // operator twice.
    const auto extend = [&] {
      const VekCrvParam from = isHigh ? curve->GetEndLimit() : curve->GetStartLimit();
      const std::unique_ptr<VekExtrapolCurve> longer(
          CreateExtrapolation(fresh.factory, curve, from, length, VekSkillUnrun, isHigh ? 1 : -1, question.rules));
      return longer->Run();
    };
    if (question.isUsed) extend();
    answer << extend();
    TellReach(answer, curve);
  });

  round.Put("ExtrapolCurve of an edge", 4, [&](const Question& question, Answer& answer) {
    const OrdinaryEdge edge(round);
    // The limit and the side both come from the lowest bit of the option and have to name the same
    // end. Options 0 and 1 add 5 mm, 2 and 3 add 30 mm.
    const std::unique_ptr<VekExtrapolCurve> longer(VekCreateExtrapolation(
        question.factory, edge.edge, question.option % 2 ? edge.edge->GetEndLimit() : edge.edge->GetStartLimit(),
        question.option < 2 ? 5_mm : 30_mm, question.option % 2 ? VekCrvSideHigh : VekCrvSideLow, question.rules));
    if (question.isUsed) longer->Run();
    answer << longer->Run();
    TellReach(answer, edge.edge);
  });

  round.Put("ExtrapolEdgeCrv", 4, [&](const Question& question, Answer& answer) {
    const OrdinaryEdge edge(round);
    VekSurParam low, high;
    edge.curves[0]->GetSurParam(edge.curves[0]->GetStartLimit(), low);
    edge.curves[0]->GetSurParam(edge.curves[0]->GetEndLimit(), high);
    // Leaves 60 mm below the start and 20 mm above the end, which takes for granted that the first
    // curve ends at higher u and v than it starts. From (0, 0) to (100, 0) the box is (-60, -60)
    // to (120, 20).
    const VekSurLimits box(low.GetParamU() - 60_mm, low.GetParamV() - 60_mm, high.GetParamU() + 20_mm,
                           high.GetParamV() + 20_mm, edge.surfaces[0]->GetParamReference());
    const bool isHigh = question.option % 2;
    // Lies 10 mm past the end in u and so still 10 mm inside the box. Only options 2 and 3 use it,
    // and they pass it twice.
    const VekSurParam target = edge.surfaces[0]->CreateParam(high.GetParamU() + 10_mm, high.GetParamV());
    const std::unique_ptr<VekExtrapolEdgeCrv> longer(
        question.option < 2
            ? CreateExtrapolation(question.factory, edge.edge, edge.curves[0], edge.start, isHigh ? 1 : -1,
                                  edge.surfaces[0], edge.surfaces[1], box, question.rules)
            : CreateExtrapolation(question.factory, edge.edge, edge.curves[0], edge.start, 1, edge.surfaces[0],
                                  edge.surfaces[1], target, target, box, question.rules));
    // The comma keeps both calls under the condition, so options 0 and 2 neither force the circle
    // nor make this run.
    if (isHigh) longer->ForcePCircle(), longer->Run();
    if (question.isUsed) longer->Run();
    answer << longer->GetDiagnostic();
    TellReach(answer, edge.edge);
  });

  round.Put("Desextrapolator", 4, [&](const Question& question, Answer& answer) {
    const bool isCurve = question.option < 2, makesCopy = question.option % 2;
    const VekCurve* const curve = MakeNurbsCopy(question, round.curves[0]);
    const VekNurbsSurface* const surface = MakeNurbsCopy(question, round.surfaces[0]);
    // Both limits are copied before anything grows, because they are what the operator is later
    // told to go back to. Read after the growth, they might already include the 15 mm.
    const VekCrvLimits curveLimits = curve->GetLimits();
    const VekSurLimits surfaceLimits = surface->GetLimits();
    const VekSurParam corner = GetParamAt(*surface, 1, 1);
    // VekSkillRunNow does the work during creation, and only its effect on the geometry is wanted,
    // so the operator is deleted at once. The curve grows at its high end, the surface at what was
    // drawn as high u.
    if (isCurve)
      delete CreateExtrapolation(question.factory, curve, curveLimits.GetHigh(), 15_mm, VekSkillRunNow, 1,
                                 question.rules);
    else
      delete CreateExtrapolation(question.factory, surface, &corner, DescribeSide(*surface, Growth::HighU),
                                 DescribeLengths(*surface, 15_mm, 0), 1, VekSkillRunNow, question.rules);
    const std::unique_ptr<VekDesextrapolator> shorter(
        isCurve
            ? VekCreateDesextrapolator(question.factory, question.rules, curve, &curveLimits, makesCopy, VekSkillUnrun)
            : VekCreateDesextrapolator(question.factory, question.rules, surface, &surfaceLimits, makesCopy,
                                       VekSkillUnrun));
    if (question.isUsed) shorter->AdjustLimits();
    answer << shorter->Run();
    VekGeometry* const result = shorter->GetResult();
    // With a copy the result is another object than the one MakeNurbsCopy prepared, so it needs
    // the parameters as well before TellReach converts its limits. Without a copy this step is
    // skipped.
    if (makesCopy && result) SetParametersOf(result, isCurve ? static_cast<const VekGeometry*>(curve) : surface);
    if (isCurve && result) TellReach(answer, static_cast<const VekCurve*>(result));
    if (!isCurve && result) TellReach(answer, static_cast<const VekSurface*>(result));
  });
}

static void AskLongerSurfaces(const Round& round) {
  round.Put("ExtrapolSurface", 12, [&](const Question& question, Answer& answer) {
    // One entry for each of the 12 options. HighV stands there twice on purpose of the form:
    // option 3 grows it by a length, option 11 by an amount of parameters.
    constexpr Growth::VekSurfaceSide kSides[] = {
        Growth::LowU,      Growth::HighU,      Growth::LowV,  Growth::HighV, Growth::LowULowV, Growth::HighULowV,
        Growth::LowUHighV, Growth::HighUHighV, Growth::BothU, Growth::BothV, Growth::AllSides, Growth::HighV};
    const Growth::VekSurfaceSide side = kSides[question.option];
    const Round fresh(round.number);
    const VekSurface* const surface = fresh.surfaces[0];
    // Only the single low sides start from the low corner. Everything else, LowULowV and AllSides
    // included, starts from the high one.
    const double corner = side == Growth::LowU || side == Growth::LowV ? 0 : 1;
    const VekSurParam from = GetParamAt(*surface, corner, corner);
    const auto form = question.option == 11 ? Growth::ParameterForm : Growth::LengthForm;
    // Pace is the number of parameters to a unit of length. In the parameter form lengths are
    // multiplied by it, so at a pace of 2 the 15 mm are passed as 30 and the surface should grow
    // just as far as in the length form.
    const double pace = GetPace(*surface), unit = form == Growth::ParameterForm ? pace : 1;
    // The oldest rules take lengths for parameters, and so do all at a pole.
    VekMathVector alongU, alongV;
    surface->EvalFirstDeriv(from, alongU, alongV);
    const bool isAtPole = std::min(alongU.Norm(), alongV.Norm()) < 1e-9;
    if (pace != 1 && (!question.rules || isAtPole) && answer.IsLeftOut()) return;
    const std::unique_ptr<VekExtrapolSurface> longer(CreateExtrapolation(
        fresh.factory, surface, &from, DescribeSide(*surface, side),
        DescribeLengths(*surface, 10_mm * unit, 15_mm * unit), 1, VekSkillUnrun, question.rules, form));
    double before[4], after[4];
    // Has to be read before the first run, or in the used case the growth of that run would be
    // missed by the comparison below.
    surface->GetMaxLimits().GetExtremities(before[0], before[1], before[2], before[3]);
    if (question.isUsed) longer->Run();
    answer << longer->Run();
    surface->GetMaxLimits().GetExtremities(after[0], after[1], after[2], after[3]);
    // Compares the whole reach at its low and high ends, so it tells what really grew, whichever
    // sides were asked for.
    const bool growsU = after[0] < before[0] || after[2] > before[2],
               growsV = after[1] < before[1] || after[3] > before[3];
    if (growsU && growsV && GetDirection(*surface, 1) == 2) {  // u first: the shape depends on it
      answer.AddLimits(*surface, surface->GetMaxLimits());
      if (answer.IsLeftOut()) return;
    }
    // Where lines of a free form would cross, its control points decide how they turn aside.
    if (Description::Get().HasOtherKnots() && surface->GetType() == VekNurbsSurface::kType && answer.IsLeftOut())
      return;
    TellReach(answer, surface);
  });

  round.Put("ExtrapolNurbsSurface", 3, [&](const Question& question, Answer& answer) {
    // It grows at its low sides first, and at the high ones by a part of the length that it has then.
    if (Description::Get().ChangesSurfaces() && answer.IsLeftOut()) return;
    const VekNurbsSurface* const surface = MakeNurbsCopy(question, round.surfaces[0]);
    const VekSurParam corner = GetParamAt(*surface, 1, 1);
    // Option 1 grows in one direction only, the drawn v. Option 2 does not use these lengths.
    const VekMathVector2D lengths = DescribeLengths(*surface, question.option == 1 ? 0 : 10_mm, 15_mm);
    VekMathVector alongU, alongV;
    EvalFirstDeriv(*surface, corner, alongU, alongV);
    constexpr double kStill = 1e-3;  // a pole: there rounding decides how much of the parameters a length is
    if (std::min(alongU.Norm(), alongV.Norm()) < kStill && answer.IsLeftOut()) return;
    // Option 2 gives a vector in place of two lengths. It is the derivative along u times 5 mm, so
    // its size depends on the parameters as well as on the distance.
    const std::unique_ptr<VekExtrapolNurbsSurface> longer(
        question.option == 2 ? CreateExtrapolation(question.factory, surface, alongU * 5_mm, corner)
                             : VekCreateExtrapolSurfaces(question.factory, question.rules, surface, lengths, corner));
    if (question.isUsed) longer->Run();
    longer->Run();
    TellReach(answer, surface);
  });

  round.Put("ExtrapolMultiSurface", 2, [&](const Question& question, Answer& answer) {
    const Round fresh(round.number);
    VekSurface* const surface = fresh.surfaces[0];
    // Covers the middle 80 percent in drawn u and all of v, so in u there is still surface beyond
    // the grid to widen into.
    VekMultiSurface grid(surface, GetPart(*surface, 0.1, 0.9, 0, 1));
    double limits[4];
    grid.GetGlobalLimits(limits[0], limits[1], limits[2], limits[3]);
    double more[] = {3_mm, 2_mm, 6_mm, 4_mm};
    // The amounts are drawn as low u 3, low v 2, high u 6, high v 4. Running back makes them 6, 2,
    // 3, 4, and an exchange after that gives 2, 6, 4, 3. As in DescribeSide, the reversal must
    // come first.
    if (RunsBack(*surface)) std::swap(more[0], more[2]);
    if (GetDirection(*surface, 1) == 2) std::swap(more[0], more[1]), std::swap(more[2], more[3]);
    // The operator wants absolute limits, not amounts, so the low ones go down and the high ones
    // up. With a low limit of 10, an amount of 3 and a pace of 2 it becomes 4.
    const double pace = GetPace(*surface), wanted[] = {limits[0] - more[0] * pace, limits[1] - more[1] * pace,
                                                       limits[2] + more[2] * pace, limits[3] + more[3] * pace};
    const std::unique_ptr<VekExtrapolMultiSurface> wider(
        CreateExtrapolation(fresh.factory, question.rules, &grid, wanted, 1, 0));
    if (question.option) wider->SetExtensionModeOn();
    if (question.isUsed) wider->Run();
    answer << wider->Run() << wider->IsExtrapolated();
    grid.GetGlobalLimits(limits[0], limits[1], limits[2], limits[3]);
    answer << (limits[2] - limits[0]) / pace << (limits[3] - limits[1]) / pace;
  });

  round.Put("ExtrapolAndReconvergeSharpCrvSur", 3, [&](const Question& question, Answer& answer) {
    const Round fresh(round.number);
    const VekSurface* const surface = fresh.surfaces[0];
    // Fractions of the drawn v: two inside the part and one a fifth of its width beyond the end,
    // so the last one needs more surface than the part has.
    constexpr double kPlaces[] = {0.2, 0.95, 1.2};
    const VekSurParam place = GetParamAt(*surface, 0.3, kPlaces[question.option]);
    VekMathVector normal;
    surface->EvalNormal(place, normal);
    // The line starts 3 mm off the surface along its normal, so it should meet the surface again
    // at the chosen place. GetSide keeps the start on the same side in space if the normal is
    // turned round.
    const VekMathLine line(surface->EvalPoint(place) + normal * 3_mm * GetSide(*surface), normal);
    const std::unique_ptr<VekExtrapolAndReconvergeSharpCrvSur> meeting(
        VekCreateExtrapolAndReconvergeSharpCrvSur(fresh.factory, question.rules, surface, place, &line, 5_mm));
    if (question.isUsed) meeting->SetSingularAngle(0.1), meeting->Run();
    answer << meeting->Run();
    // Starts at the first guess, so it holds a usable parameter even if no meeting point is
    // written to it.
    VekSurParam met = place;
    answer << meeting->GetReconvergedSurParam(met) << meeting->IsReconverged(0);
    if (meeting->IsReconverged(0)) answer << surface->EvalPoint(met);
  });
}

static void AskHowFarTheyReach(const Round& round) {
  const auto& [first, second] = round.surfaces;
  round.Put("ExtrapolSurfaces", 2, [&](const Question& question, Answer& answer) {
    const VekSurface* const other = question.option ? static_cast<const VekSurface*>(round.plane) : second;
    // A plane covers the box of the other surface.
    const bool hasPlane = other->GetType() == VekPlane::kType || first->GetType() == VekPlane::kType;
    if (hasPlane && !Description::Get().KeepsBoxes() && answer.IsLeftOut()) return;
    const VekSurLimits from = GetPart(*other, 0.3, 0.7, 0.3, 0.7), to = round.surfaceParts[0];
    const std::unique_ptr<VekExtrapolSurfaces> reach(
        VekCreateExtrapolSurfaces(question.factory, question.rules, other, &from, first, &to));
    if (question.isUsed) reach->Run();
    answer << reach->Run();
    // They reach as far as a closed one; and it widens v first, by a margin of parameters.
    const auto isOther = [](const VekSurface* surface) { return StartsElsewhere(*surface) || GetPace(*surface) != 1; };
    // Picks the surface whose u and v order matters for the widening: the first one, unless that
    // is a plane, and then the other.
    const VekSurface& widened = first->GetType() == VekPlane::kType ? *other : *first;
    if ((isOther(first) || isOther(other) || GetDirection(widened, 1) == 2) && answer.IsLeftOut()) return;
    VekSurLimits limits[2];
    reach->GetLimits(limits[0], limits[1]);
    // The limits come back in the order in which the surfaces were given at creation, the other
    // one before the first.
    answer.AddLimits(*other, limits[0]).AddLimits(*first, limits[1]);
  });

  round.Put("ContextualSurfaceExtrapol", 2, [&](const Question& question, Answer& answer) {
    const Round fresh(round.number);
    const auto& [draft, neutral] = fresh.surfaces;
    const std::unique_ptr<VekContextualSurfaceExtrapol> meeting(
        VekCreateContextualSurfaceExtrapol(fresh.factory, question.rules));
    // The context has to be set before either run, as creation gets no surfaces. The draft is
    // given whole, the neutral surface only from 0.2 to 0.7 each way.
    meeting->SetDraftNeutralContext(
        draft, GetPart(*draft, 0, 1, 0, 1), neutral, GetPart(*neutral, 0.2, 0.7, 0.2, 0.7), VekMathBox(),
        Describe(question.option ? VekMathDirection(1, 0, 0) : VekMathDirection(0, 0, 1)), 0.1);
    if (question.isUsed) meeting->Run();
    answer << meeting->Run();
    if ((StartsElsewhere(*draft) || StartsElsewhere(*neutral)) && answer.IsLeftOut()) return;
    for (VekSurface* const surface : {draft, neutral}) {
      VekSurLimits limits;
      meeting->GetLimits(surface, limits);
      answer.AddLimits(*surface, limits);
    }
  });

  round.Put("ExtrapolSurfacesForOffset", 6, [&](const Question& question, Answer& answer) {
    const OrdinaryEdge edge(round);
    // The two low bits of the option set the signs: 0 gives -2 and -3, 1 gives 2 and -3, 2 gives
    // -2 and 3, 3 gives 2 and 3. Options 4 and 5 repeat the signs of 0 and 1 with one more setting
    // each. kSense turns both distances along with the normals.
    const std::unique_ptr<VekExtrapolSurfacesForOffset> reach(
        CreateExtrapolationForOffset(question.factory, question.rules, edge.edge, edge.edge->GetLimits(),
                                     edge.surfaces[0], edge.surfaces[1], kSense * (question.option % 2 ? 2_mm : -2_mm),
                                     kSense * (question.option / 2 % 2 ? 3_mm : -3_mm), VekSkillUnrun));
    if (question.option == 4) reach->AvoidExtremities(1);
    if (question.option == 5)
      reach->SetLimits(1, edge.surfaces[1]->GetLimits(), VekExtrapolSurfacesForOffset::SidesAll);
    if (question.isUsed) reach->Run();
    answer << reach->Run();
    for (const int i : {0, 1}) {
      int sides = 0;
      // The call fills sides before it is read, because since C++17 the left operand of << is
      // evaluated first. In older C++ the order would be open.
      answer << reach->GetDiagnosticForSurface(i, sides) << sides;
    }
    VekSurLimits boxes[2];
    reach->GetBoxOnSurfaces(boxes[0], boxes[1]);
    answer.AddLimits(*edge.surfaces[0], boxes[0]).AddLimits(*edge.surfaces[1], boxes[1]);
  });
}

static void AskOffsetsOfSurfaces(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  const int side = GetSide(*surface);  // of its normal: offsets follow it
  const VekSurLimits whole = GetPart(*surface, 0, 1, 0, 1), &part = round.surfaceParts[0];
  round.Put("OffsetOperator", 6, [&](const Question& question, Answer& answer) {
    // Option 5 changes the limits of the basis itself, which must not reach the surface that later
    // questions share. Option 4 passes the same part to the operator and leaves the basis whole.
    const Round fresh(round.number);
    VekSurface* const basis = fresh.surfaces[0];
    const VekSurLimits& corner = fresh.surfaceParts[0];
    if (question.option == 5) basis->SetLimits(corner);  // the rest is still there
    const std::unique_ptr<VekOffsetOperator> offset(VekCreateOffsetOperator(
        fresh.factory, question.rules, basis, GetSide(*basis) * (question.option == 1 ? -20_mm : 5_mm),
        question.option == 4 ? &corner : nullptr));
    if (question.option == 2) offset->SetApproximation(0.01_mm, 1, 2);
    if (question.option == 3) offset->SetApproximation(0.01_mm, 1), offset->SetCutting(1);
    if (question.isUsed) offset->Run();
    answer << offset->Run() << offset->GetDiagnostic() << offset->GetNumberOfResults();
    int cutsU = 0, cutsV = 0;
    offset->GetNumberOfCuts(cutsU, cutsV);
    VekSurface* result = nullptr;
    offset->GetResult(result);
    answer << cutsU << cutsV << result;
  });

  round.Put("MaxOffset", 3, [&](const Question& question, Answer& answer) {
    if (question.option == 2 && side < 0 && answer.IsLeftOut()) return;  // it asks for the other side then
    VekMaxOffset most(question.factory, question.rules, surface, question.option == 1 ? part : whole);
    if (question.option == 2) most.SetRunOption(VekMaxOffsetPositiveSide);
    if (question.isUsed) most.Run();
    answer << most.Run() << most.GetPositiveFlag() << side * most.GetPositiveThreshold();
    // With option 2 only the positive side was run, so there are no negative results or regions to
    // ask for.
    if (question.option == 2) return;
    answer << most.GetNegativeFlag() << side * most.GetNegativeThreshold();
    for (const double distance : {5_mm * side, 25_mm * side}) {
      answer << most.IsoparametricPatches(distance);
      VekSurLimits* region = nullptr;
      // The call in the condition is also the step to the next region, so the loop has no third
      // part. It ends on a false return or on a null region.
      for (most.Beginning(); most.GetNextRegion(&region) && region;) answer.AddLimits(*surface, *region);
    }
  });

  round.Put("TwistAnalysis", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekTwistAnalysis> twists(
        VekCreateTwistAnalysis(question.factory, question.rules, surface, question.option == 1 ? part : whole));
    // A threshold of 0.001 per mm means a radius of 1000 mm, and 0.05 a radius of 20 mm. The first
    // run leaves the lower one behind, so a used operator is set to 0.05 in every option before
    // the run that counts.
    if (question.isUsed) twists->SetCurvatureThreshold(0.001 / 1_mm), twists->Run();
    if (question.isUsed || question.option == 2) twists->SetCurvatureThreshold(0.05 / 1_mm);
    if (question.option == 3) twists->SetRecordMaxCurvature(), twists->SetSearchAllTwist(true);
    twists->Run();
    double curvature = 0;
    answer << twists->IsTwisted();
    if (question.option == 3) answer << twists->GetMaxCurvature(curvature) << curvature;
  });

  round.Put("ValidOffset", 4, [&](const Question& question, Answer& answer) {
    const double offsets[] = {5_mm, -5_mm, 30_mm, -30_mm};
    const std::unique_ptr<VekValidOffset> valid(
        VekCreateValidOffset(question.factory, question.rules, surface, side * offsets[question.option]));
    if (question.isUsed) valid->Run();
    valid->Run();
    answer << valid->GetNumberOfCurves();
    for (valid->BeginningCurve(); valid->NextCurve();) {
      int left = 0;  // 1 left, 2 right
      const VekCurve* const line = valid->GetCurve(left);
      // Left and right change places when the normal is turned round: 3 - left makes 2 of 1 and 1
      // of 2.
      answer << line << (side > 0 ? left : 3 - left) << valid->IsA3DPoint();
    }
  });
}

static void AskOffsetsOfCurves(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  const int side = GetSide(*surface);  // of its normal: offsets follow it
  // A circle in the parameters would begin elsewhere.
  const bool hasCircle = !Description::Get().Has("exchanged") && !Description::Get().Has("flipped");
  // Kind 0 is the diagonal, 2 the line along drawn u at half of v, and any other a circle round
  // the middle. A radius of a third of the width, 10 for a width of 30, keeps it clear of the
  // sides in that direction.
  const auto makeAcross = [&](int kind) -> const VekPCurve* {
    constexpr double kFrom[] = {0, 0}, kTo[] = {1, 1}, kLeft[] = {0, 0.5}, kRight[] = {1, 0.5};
    if (kind == 0) return DrawLine(surface, kFrom, kTo);
    if (kind == 2) return DrawLine(surface, kLeft, kRight);
    return round.factory->CreatePCircle(GetWidth(*surface) / 3, GetParamAt(*surface, 0.5, 0.5), surface);
  };
  round.Put("OffsetPCurve", 3, [&](const Question& question, Answer& answer) {
    if (question.option == 1 && !hasCircle && answer.IsLeftOut()) return;
    const VekPCurve* const curve = makeAcross(question.option);
    const VekSurface* const offset = VekGeoFactoryProtected::GetFactoryProtectedInterface(question.factory)
                                         ->CreateOffsetSurface(3_mm * side, surface, surface->GetLimits());
    const std::unique_ptr<VekOffsetPCurve> carried(
        VekCreateOffsetPCurve(question.factory, question.rules, curve, curve->GetLimits(), offset, VekSkillUnrun));
    if (question.isUsed) carried->Run();
    answer << carried->Run() << carried->GetResult() << carried->IsIsoParametricUV()
           << carried->GetRelativeOrientation();
  });

  round.Put("BorderForPocketOffset", 5, [&](const Question& question, Answer& answer) {
    if (question.option % 3 == 1 && !hasCircle && answer.IsLeftOut()) return;
    if (question.option % 3 == 2 && StartsElsewhere(*surface) && answer.IsLeftOut()) return;  // and so does the curve
    // Options 3 and 4 come back to the diagonal and the circle and differ from 0 and 1 by the
    // general case, set to 1 and 2.
    const VekPCurve* const curve = makeAcross(question.option % 3);
    const VekCrvLimits limits = curve->GetLimits();
    const std::unique_ptr<VekBorderForPocketOffset> wall(
        VekCreateBorderForPocketOffset(question.factory, question.rules, curve, &limits, 0, 5_mm, VekSkillUnrun));
    if (question.option >= 3) wall->SetGeneralCase(question.option - 2);
    if (question.isUsed) wall->Run();
    // For a turned normal the range is negated and its ends are exchanged, so the lower offset
    // still comes first: -2 to 8 becomes -8 to 2. It is set after the used run, so the run that is
    // asked about has these offsets and not the 0 to 5 mm from creation.
    side > 0 ? wall->SetOffsets(-2_mm, 8_mm) : wall->SetOffsets(-8_mm, 2_mm);
    answer << wall->Run() << wall->GetOrientation();
    const VekSurface* const border = wall->GetBorderSurface();
    if (border) answer << border->IsA() << wall->CreateTransversePLine(GetParamAt(*curve, 0.3));
  });
}

static void AskOffsetsOfEdges(const Round& round) {
  // One edge serves both questions here, where the questions that make an edge longer build one
  // inside each question.
  const OrdinaryEdge edge(round);
  const auto& [first, second] = edge.curves;
  round.Put("EdgeCurveOffset", 3, [&](const Question& question, Answer& answer) {
    const double distance = kSense * (question.option ? -3_mm : 2_mm);
    VekOffsetSurface* offsets[2];
    for (int i = 0; i < 2; ++i)
      offsets[i] = VekGeoFactoryProtected::GetFactoryProtectedInterface(question.factory)
                       ->CreateOffsetSurface(distance, edge.surfaces[i], edge.surfaces[i]->GetLimits());
    // Option 0 offsets by 2 mm and the others by -3 mm. Option 2 differs from 1 only in that the
    // surfaces of the edge are passed together with their offsets.
    const std::unique_ptr<VekEdgeCurveOffset> carried(
        question.option == 2
            ? VekCreateEdgeCurveOffset(question.factory, question.rules, edge.edge, edge.surfaces[0], edge.surfaces[1],
                                       static_cast<const VekSurface*>(offsets[0]), offsets[1], VekSkillUnrun)
            : VekCreateEdgeCurveOffset(question.factory, question.rules, edge.edge, offsets[0], offsets[1],
                                       VekSkillUnrun));
    if (question.isUsed) carried->Run();
    answer << carried->Run() << carried->GetEdgeCurveOffset() << carried->GetRelativeOrientation()
           << carried->CheckECOffset();
  });

  round.Put("PCurvesOffset", 6, [&](const Question& question, Answer& answer) {
    const bool isOneFace = question.option == 5;
    // Option 5 describes a single face, and for that the edge, the second curve and its limits
    // have to be left empty together.
    const std::unique_ptr<VekPCurvesOffset> rules(CreatePCurvesOffset(
        question.factory, question.rules, isOneFace ? nullptr : edge.edge, first, isOneFace ? nullptr : second,
        first->GetLimits(), isOneFace ? VekCrvLimits() : second->GetLimits(), -2_mm, 10_mm));
    if (question.option >= 1 && question.option <= 3) rules->SetChoiceOfSurface(question.option);
    if (question.option == 4) rules->SetTryToMakeCanonicalIfPossible(2);
    if (question.isUsed) rules->Run();
    answer << rules->Run();
    const VekSurface* const ruled = rules->GetSurface();
    // Without a ruled surface the answer ends with the result of the run, since everything below
    // needs one.
    if (!ruled) return;
    answer << ruled->IsA() << rules->IsLengthValid(-5_mm, 5_mm);
    answer.AddOpen(rules->GetOrientation(first));  // of a new surface, which may have either normal
    // The point in 0. matters: a braced list in a loop needs elements of one type, and 0 beside
    // 0.7 would not compile.
    for (const double ratio : {0., 0.7}) answer << rules->CreateRuleLine(GetParamAt(*first, ratio), first);
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskLongerCurves, AskLongerSurfaces, AskHowFarTheyReach, AskOffsetsOfSurfaces, AskOffsetsOfCurves,
                 AskOffsetsOfEdges});
}
