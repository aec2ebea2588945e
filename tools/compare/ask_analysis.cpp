// Questions about how curves and surfaces bend, whether they are sound, and how faces meet along their edges.

#include <pelmora/analysis/VekCheckCurve.h>
#include <pelmora/analysis/VekCheckSurface.h>
#include <pelmora/analysis/VekCleanedLocalAnalysis2D.h>
#include <pelmora/analysis/VekConcatenateEdgeCurves.h>
#include <pelmora/analysis/VekEdgeCurveQuality.h>
#include <pelmora/analysis/VekEdgeCurveSharpnessCut.h>
#include <pelmora/analysis/VekLocalAnalysis1D.h>
#include <pelmora/analysis/VekLocalAnalysis2D.h>
#include <pelmora/analysis/VekLocalComparison2D.h>
#include <pelmora/analysis/VekMaxCurveCurvature.h>
#include <pelmora/analysis/VekOzmSharpnessEvaluator.h>
#include <pelmora/analysis/VekPCrvPatchAnalysis.h>
#include <pelmora/analysis/VekPositionPtVol.h>
#include <pelmora/analysis/VekPositionVsSurfaceBorder.h>
#include <pelmora/analysis/VekSurNormal.h>
#include <pelmora/analysis/VekSurfaceValidMaxBox.h>
#include <pelmora/extension/VekSurfaceCurvatureFunction.h>
#include <pelmora/factories/AnalysisFactories.h>

#include <algorithm>
#include <cmath>
#include <utility>

#include "MakeKnots.h"
#include "OrdinaryEdge.h"
#include "Questions.h"
#include "VekCurve.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathDirection.h"
#include "VekMathFunctionX.h"
#include "VekMathFunctionXY.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOffsetSurface.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPSpline.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSurface.h"

// Puts questions to the pelmora operators that analyse curves, surfaces, p-curves, edges and a
// shell of faces, and writes what they find into an Answer. The functions take a Round of ready
// geometry and hand lambdas to round.Put with a name and a number of options; main passes these
// functions to AskAll. A lambda makes an operator, often runs it once beforehand when
// question.isUsed, sets it up by question.option and tells the results. Signs and scales that
// depend on the description are first evened out by factors. The lambdas hold locals by reference,
// so Put must be done with them before its caller returns.
static constexpr double kRatios[] = {0, 0.4, 1};  // along the limits
static constexpr double kFine = 1000;             // curvatures are small numbers: they are told in thousandths
// Set before main is entered, so Description::Get has to work without anything that main does
// first. The factor goes to what a mirror image flips, such as torsion and the binormal; the
// curvature of a curve in space is told without it.
static const int kSense = Description::Get().GetSense();

// A closed curve may bend otherwise at its end than at its start. Where it begins elsewhere, both are one place:
// numbers that are told there are left open.
static bool LeavesOpen(const VekCurve& curve, double ratio, int numbers, Answer& answer) {
  // The exact comparison holds because the ratios come as the literals 0 and 1 of kRatios. True
  // tells the caller to skip this place, whose numbers are then entered as open ones. The count
  // passed in must therefore equal what the caller would have written there itself.
  const bool isJoint = (ratio == 0 || ratio == 1) && StartsElsewhere(curve);
  for (int i = 0; isJoint && i < numbers; ++i) answer.AddOpen(0.);
  return isJoint;
}

// The curvature of free forms that were closed may leap where they did so, which is inside when they begin elsewhere.
static bool MayLeap(const VekSurface& surface) {
  return StartsElsewhere(surface) && surface.GetType() == VekNurbsSurface::kType;
}

// Curves across a surface: from corner to corner, a circle in its middle, and along its border.
static VekPCurve* MakeCurveOn(VekGeoFactory* factory, VekSurface* surface, int kind) {
  // Places are ratios of the limits. Kind 0 runs from (0, 0) to (1, 1), kind 1 is the circle, and
  // any other kind runs from (0, 0) to (0, 1), along the border where the first parameter is
  // lowest. If that border is a pole, the line has no length in space, which callers must expect.
  constexpr double kLow[] = {0, 0}, kHigh[] = {1, 1}, kAside[] = {0, 1};
  if (kind != 1) return DrawLine(surface, kLow, kind == 0 ? kHigh : kAside);
  return factory->CreatePCircle(0.4 * GetWidth(*surface), GetParamAt(*surface, 0.5, 0.5), surface);
}

static void AskBendingOfCurve(const Round& round) {
  const VekCurve* const curve = round.curves[0];
  round.Put("LocalAnalysis1D", 2, [&](const Question& question, Answer& answer) {
    // The place given here, 0.7, is none of kRatios, so the answers depend on SetParam really
    // moving the analysis.
    std::unique_ptr<VekLocalAnalysis1D> bend(VekCreateLocalAnalysis(question.rules, curve, GetParamAt(*curve, 0.7)));
    // Has values worked out at 0.7 before the moves below. One that was kept and not renewed by
    // SetParam would show in the answers.
    if (question.isUsed) bend->GetTorsion(), bend->GetMainNormal();
    // The argument is evaluated before reset destroys the old object, so the copy is taken from a
    // living one. All that follows runs on the copy, with the original gone.
    if (question.option == 1) bend.reset(VekCreateLocalAnalysis(bend.get()));
    for (const double ratio : kRatios) {
      // Nine numbers belong to one place: curvature, torsion and regularity, then three
      // coordinates each for the main normal and the binormal.
      if (LeavesOpen(*curve, ratio, 9, answer)) continue;
      bend->SetParam(GetParamAt(*curve, ratio));
      answer << kFine * bend->GetCurvature() << kFine * bend->GetTorsion() * kSense << bend->IsARegularParam();
      answer << bend->GetMainNormal() << bend->GetBiNormal() * kSense;
    }
  });

  round.Put("MaxCurveCurvature", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekMaxCurveCurvature> sharpest(VekCreateMaxCurveCurvature(
        question.factory, question.rules, curve, question.option ? round.curveParts[0] : GetPart(*curve, 0, 1)));
    if (question.isUsed) sharpest->Run();
    // Since C++17 the left operand of << is evaluated before the right one, so Run is finished
    // when the maximum is read. Many answers here rely on this order; as arguments of one call the
    // two would have no fixed order.
    answer << sharpest->Run() << kFine * sharpest->GetMaxCurvature();
  });

  // Half of these questions are about a part of the curve.
  round.Put("MaxCurveCurvature of a p-curve", 16, [&](const Question& question, Answer& answer) {
    // The option packs three choices: option / 4 is the kind of curve, option / 2 % 2 says whether
    // a part is taken, and option % 2 picks the side. Option 11, for example, gives kind 2, a
    // part, and the odd side.
    const int kind = question.option / 4;
    const bool isPart = question.option / 2 % 2;
    const VekPCurve* const flat = kind == 3 ? round.onPlane[0] : MakeCurveOn(question.factory, round.surfaces[0], kind);
    if (kind < 3 && MayLeap(*round.surfaces[0]) && answer.IsLeftOut()) return;
    if (MeasureLength(*flat) < 0.001_mm) return;       // along a border that is a point
    int left = GetSide(*flat->GetSurface()) * kSense;  // of the curve, in the parameters of the surface
    if (left < 0 && kind == 1) {
      if (isPart && answer.IsLeftOut()) return;  // the circle starts elsewhere
      left = 1;                                  // and runs round the same side
    }
    // Odd options pass left and even ones its opposite: with left at 1, option 0 hands over -1 and
    // option 1 hands over 1. For a part, the limits end at 0.6 of the curve.
    const std::unique_ptr<VekMaxCurveCurvature> sharpest(
        VekCreateMaxCurveCurvature(question.factory, question.rules, flat, GetPart(*flat, 0, isPart ? 0.6 : 1),
                                   question.option % 2 ? left : -left));
    if (question.isUsed) sharpest->Run();
    answer << sharpest->Run() << kFine * sharpest->GetMaxCurvature();
  });
}

static void AskBendingOfSurface(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  // Steps of the parameters are divided by pace and derivatives multiplied by its powers, so that
  // surfaces of one shape whose parameters run at different speeds can give the same numbers.
  const double pace = GetPace(*surface), side = GetSide(*surface),
               fine = kFine * side;  // curvatures change their sign with the normal
  round.Put("LocalAnalysis2D", 2, [&](const Question& question, Answer& answer) {
    if (MayLeap(*surface) && answer.IsLeftOut()) return;
    std::unique_ptr<VekLocalAnalysis2D> bend(
        VekCreateLocalAnalysis(question.rules, surface, GetParamAt(*surface, 0.7, 0.6)));
    if (question.isUsed) bend->GetGaussianCurvature(), bend->GetMeanCurvature();
    if (question.option == 1) bend.reset(VekCreateLocalAnalysis(bend.get()));
    // Nine places: the four corners, four more on the borders, and one inside at (0.4, 0.4).
    for (const double u : kRatios)
      for (const double v : kRatios) {
        bend->SetParam(GetParamAt(*surface, u, v));
        double least, largest, a, b;
        bend->GetMinMaxCurvature(least, largest);
        const auto tell = [&](double curvature) {  // in a pole it is endless
          bend->IsARegularParam() ? answer << curvature : answer.AddOpen(curvature);
        };
        tell(fine * least), tell(fine * largest);
        // The Gaussian curvature is the product of the two principal ones, so turning the normal
        // round changes both signs and leaves it as it was: it takes kFine alone. The mean
        // curvature does change its sign and takes fine.
        tell(kFine * bend->GetGaussianCurvature()), tell(fine * bend->GetMeanCurvature());
        // ProjectVector fills a and b, which have no value before. They may be read in the same
        // statement because it is evaluated from left to right.
        answer << bend->ProjectVector(Describe(VekMathVector(1, 2, 3)), a, b) << a / pace << b / pace;
        // Where the parameters are not regular, the first derivatives do not span the tangent
        // plane, so no direction can be built from them. The answer is one number shorter for such
        // a place.
        if (!bend->IsARegularParam()) continue;
        VekMathVector alongU, alongV;
        EvalFirstDeriv(*surface, GetParamAt(*surface, u, v), alongU, alongV);
        // The direction is built in space from both derivatives and then projected, since
        // GetCurvatureAlongDirection takes it as the two components a and b on the surface.
        bend->ProjectVector(alongU + alongV * 2, a, b);
        answer << fine * bend->GetCurvatureAlongDirection(a, b);
      }
  });

  round.Put("CleanedLocalAnalysis2D", 2, [&](const Question& question, Answer& answer) {
    // Beside a pole, a step of the parameters decides.
    if ((MayLeap(*surface) || pace != 1) && answer.IsLeftOut()) return;
    const std::unique_ptr<VekCleanedLocalAnalysis2D> bend(
        CreateCleanedLocalAnalysis2D(question.factory, question.rules, surface, question.option ? 0.01_mm : 0));
    if (question.isUsed) bend->Run();
    for (const double u : kRatios) {
      double least, largest;
      VekMathVector2D onSurface[2];
      VekMathVector inSpace[2];
      // The directions are received but not told. A principal direction has no sign of its own,
      // and where both curvatures are equal there is no distinct direction at all.
      bend->GetMinMaxCurvaturesAndDirections(GetParamAt(*surface, u, 0.3), least, largest, onSurface[0], onSurface[1],
                                             inSpace[0], inSpace[1]);
      answer << fine * least << fine * largest;
    }
  });

  round.Put("SurNormal", 1, [&](const Question& question, Answer& answer) {
    if (MayLeap(*surface) && answer.IsLeftOut()) return;
    const std::unique_ptr<VekSurNormal> normal(
        VekCreateVekSurNormal(question.factory, question.rules, question.isUsed ? round.surfaces[1] : surface));
    double values[6][3];
    // A used evaluator was made for the other surface and evaluates there first; SetSurface then
    // moves it to the one in question. Anything it kept from the first surface would show in the
    // values.
    if (question.isUsed) normal->EvalNormal(values[0], 1, 1), normal->SetSurface(surface);
    for (const double u : kRatios)
      for (const double v : kRatios) {
        const VekSurParam place = GetParamAt(*surface, u, v);
        answer << normal->EvalUpToSecondDeriv(values[0], values[1], values[2], values[3], values[4], values[5],
                                              place.GetParamU(), place.GetParamV());
        // The orders of the six vectors: the normal itself, its two first derivatives and its
        // three second ones. By the chain rule an order n takes the n-th power of the pace, so
        // that a pace of 2 gives the factors 1, 2, 2, 4, 4 and 4.
        constexpr int kOrders[] = {0, 1, 1, 2, 2, 2};
        for (int i = 0; i < 6; ++i)
          answer << VekMathVector(values[i][0], values[i][1], values[i][2]) * (fine * std::pow(pace, kOrders[i]));
      }
  });
}

static void AskFunctionsOfCurvature(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  round.Put("SurfaceCurvatureFunction", 4, [&](const Question& question, Answer& answer) {
    const int side = GetSide(*surface);  // the largest curvature is the least one for the opposite normal
    // With curvatures 2 and 5, the opposite normal gives -2 and -5, whose minimum is -5. For side
    // -1, option 2 therefore asks for the minimum and multiplies it by side, which gives 5 again.
    // Option 0, the Gaussian curvature, needs neither the exchange nor the sign.
    const VekCurvatureType types[] = {VekCurvatureGaussian, VekCurvatureMean,
                                      side > 0 ? VekCurvatureMax : VekCurvatureMin,
                                      side > 0 ? VekCurvatureMin : VekCurvatureMax};
    const VekMathFunctionXY *x, *y, *z;
    surface->GetEquation(x, y, z);
    const VekTolerance& tolerance = question.factory->GetToleranceObject();
    // Here isUsed does not mean an earlier run: it picks the fast variant, which has to give the
    // same values as the other. The cast brings both branches of the conditional to one type.
    const std::unique_ptr<VekMathFunctionXY> function(
        question.isUsed ? static_cast<VekMathFunctionXY*>(
                              CreateSurfaceCurvatureFunctionFast(x, y, z, tolerance, types[question.option]))
                        : CreateSurfaceCurvatureFunction(x, y, z, tolerance, types[question.option]));
    for (const double u : {0.2, 0.6}) {
      const VekSurParam place = GetParamAt(*surface, u, 0.3);
      answer << (question.option ? side : 1) * kFine * function->Eval(place.GetParamU(), place.GetParamV());
    }
  });

  round.Put("TabulatedCylCurvatureFunction", 1, [&](const Question&, Answer& answer) {
    const VekCurve* const directrix = round.curves[0];
    // The direction already has length 1, as 0.36 + 0.64 = 1.
    const std::unique_ptr<VekMathFunctionX> function(
        CreateTabulatedCylCurvatureFunction(directrix, Describe(VekMathDirection(0, 0.6, 0.8))));
    for (const double ratio : kRatios) {
      if (LeavesOpen(*directrix, ratio, 1, answer)) continue;
      answer << kSense * kFine * function->Eval(GetParamAt(*directrix, ratio).GetParam());
    }
  });

  round.Put("LocalComparison2D", 2, [&](const Question& question, Answer& answer) {
    const bool isOther = HasOtherParameters(*surface) || HasOtherParameters(*round.surfaces[1]);
    if (question.option && isOther && answer.IsLeftOut()) return;  // it compares places of the same ones
    // The factor of the side puts the offset on the same side of the face when the normal is
    // turned round. It is made for both options, though option 1 compares with the second surface
    // instead.
    const VekSurface* const offset =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(question.factory)
            ->CreateOffsetSurface(2_mm * GetSide(*surface), round.surfaces[0], surface->GetLimits());
    const std::unique_ptr<VekLocalComparison2D> stretch(VekCreateLocalComparison2D(
        question.rules, surface, question.option ? round.surfaces[1] : offset, GetParamAt(*surface, 0.3, 0.6)));
    if (question.isUsed) stretch->GetDeformation();
    answer << stretch->GetDeformation();
    // The second place is reached by SetParam on the same object, so the second number must not be
    // a leftover of the first.
    stretch->SetParam(GetParamAt(*surface, 0.6, 0.1));
    answer << stretch->GetDeformation();
  });
}

// The kinds of all findings.
// At most so many of them.
static void Tell(Answer& answer, VekError** findings, int count, int most) {
  // Takes the findings over: all of them are flushed, also those not told, and the array itself is
  // deleted, so callers must not touch it afterwards. With a count of 5 and a most of 1, it writes
  // 1, tells one finding and flushes five.
  answer << std::min(count, most);
  for (int i = 0; i < count; ++i) {
    if (i < most) answer << findings[i]->IsA() << findings[i]->GetId();
    Flush(findings[i]);
  }
  delete[] findings;
}

// A curve that is not sound: it crosses itself, begins with no speed, or is too short.
static VekCurve* MakeUnsoundCurve(const Round& round, int kind) {
  const double size = 10 * (1 + round.number % 5);
  if (kind == 0) {
    // Joined by straight lines, the fourth leg, from (1, -1) to (0, 0.2), crosses the first at
    // (1/11, 1/11), times size. The places must keep their order, since the crossing comes from
    // it.
    VekMathSetOfPointsND places(2);
    constexpr double kEight[][2] = {{0, 0}, {1, 1}, {2, 0}, {1, -1}, {0, 0.2}, {-1, 1}};
    for (const auto& [u, v] : kEight) {
      const double row[] = {size * u, size * v};
      places.AddPoint(row);
    }
    return round.Describe(round.sketches->CreatePSpline(places, 0, 1, round.sketchedPlane));
  }
  if (kind == 1) {
    VekMathSetOfPoints poles(4);
    // The first two poles coincide, and the derivative at the start of such a curve is a multiple
    // of their difference, hence zero. For a size of 10 the poles are (0, 0, 0) twice, (20, 0, 0)
    // and (30, 10, 0).
    for (int i = 0; i < 4; ++i) poles.Set(i, VekMathPoint(i < 2 ? 0 : size * i, i == 3 ? size : 0, 0));
    return round.Describe(round.sketches->CreateNurbsCurve(MakeKnots(3, {0, size}), 0, poles, nullptr));
  }
  return round.Describe(round.sketches->CreateLine(VekMathPoint(), VekMathPoint(1.5e-3, 0, 0)));
}

static void AskWhetherSound(const Round& round) {
  round.Put("CheckCurve", 8, [&](const Question& question, Answer& answer) {
    // Options 0 to 3 check the curve of the round, 4 the one on the plane, and 5 to 7 the unsound
    // kinds 0 to 2.
    const VekCurve* const curve = question.option >= 5   ? MakeUnsoundCurve(round, question.option - 5)
                                  : question.option == 4 ? round.onPlane[0]
                                                         : round.curves[0];
    const std::unique_ptr<VekCheckCurve> check(VekCreateCheckCurve(question.factory, question.rules, curve));
    // A used check has run on the first tenth of the curve and is then given the full limits
    // again. Without that last call, the answers would be about the tenth.
    if (question.isUsed) check->SetLimits(GetPart(*curve, 0, 0.1)), check->Run(), check->SetLimits(curve->GetLimits());
    if (question.option == 1) check->SetLimits(round.curveParts[0]);
    // These settings add up: from option 3 on, both the advanced mode and the restriction to
    // errors are in force, so the unsound curves are checked with both.
    if (question.option >= 2) check->SetAdvancedMode();
    if (question.option >= 3) check->SetOnlyErrors();
    answer << check->Run() << check->GetNumberOfErrors() << check->GetNumberOfWarnings();
    int count = 0;
    // Fetched in a statement of its own, because GetCheckResult sets count. Within the call of
    // Tell, count could be read before it was set, as the order of arguments is not fixed.
    VekError** const findings = check->GetCheckResult(count);
    Tell(answer, findings, count, count);
  });

  round.Put("CheckSurface", 3, [&](const Question& question, Answer& answer) {
    const VekSurface* const surface = round.surfaces[0];
    if (MayLeap(*surface) && answer.IsLeftOut()) return;
    const std::unique_ptr<VekCheckSurface> check(VekCreateCheckSurface(question.factory, question.rules, surface));
    if (question.isUsed) check->SetLimits(round.surfaceParts[0]), check->Run(), check->SetLimits(surface->GetLimits());
    if (question.option == 1) check->SetLimits(round.surfaceParts[0]);
    if (question.option == 2) check->SetAdvancedMode();
    answer << check->Run();
    int count = 0;
    VekError** const findings = check->GetCheckResult(count);
    Tell(answer, findings, count, 1);  // a corner where patches part counts once for each that ends there
  });
}

static void AskWherePCurvesRun(const Round& round) {
  VekSurface* const surface = round.surfaces[0];
  round.Put("PCrvPatchAnalysis", 4, [&](const Question& question, Answer& answer) {
    // Option 3 wraps round to kind 0: it is the line from corner to corner once more, this time
    // with SkipCurveLimits.
    const VekPCurve* const curve = MakeCurveOn(question.factory, surface, question.option % 3);
    const std::unique_ptr<VekPCrvPatchAnalysis> patches(
        VekCreatePCrvPatchAnalysis(question.rules, *curve, curve->GetLimits()));
    if (question.isUsed) patches->Run();
    if (question.option == 3) patches->SkipCurveLimits();
    answer << patches->Run();
    if (Description::Get().Has("refined") && answer.IsLeftOut()) return;  // there are more
    answer << patches->GetNumberOfPatches();
    // They have other numbers, and circles or borders start elsewhere.
    if ((GetSide(*surface) != kSense || StartsElsewhere(*surface)) && answer.IsLeftOut()) return;
    for (int i = 0; i < patches->GetNumberOfPatches(); ++i) {
      int u = 0, v = 0;
      // One curve may pass through the same patch several times. GetPatch fills the indices of the
      // patch and returns the number of passages, each of which has its own limits on the curve.
      const int passages = patches->GetPatch(i, u, v);
      answer << u << v << passages;
      VekCrvLimits limits;
      // Stops at the first passage whose limits cannot be had, so that the limits of an earlier
      // passage are not told twice.
      for (int j = 0; j < passages && patches->GetCurveLimits(i, j, limits) == 0; ++j)
        answer << limits.GetLowParam() / GetPace(*surface) << limits.GetHighParam() / GetPace(*surface);
    }
  });

  round.Put("PositionVsSurfaceBorder", 3, [&](const Question& question, Answer& answer) {
    const VekPCurve* const curve = MakeCurveOn(question.factory, surface, question.option);
    const VekSurLimits limits = GetPart(*surface, 0, 1, 0, 1);
    short borders[4] = {}, sense = 0;
    answer << VekPositionVsSurfaceBorder::IsBorder(curve, surface, borders, &sense, &limits, question.rules) << sense;
    for (const short border : borders) answer << border;
    // The second form of IsBorder takes a place instead of a curve. It is asked about the low
    // corner, where two borders meet.
    answer << VekPositionVsSurfaceBorder::IsBorder(limits.GetLow(), borders, surface, &limits);
    for (const short border : borders) answer << border;
  });

  round.Put("SurfaceValidMaxBox", 1, [&](const Question& question, Answer& answer) {
    VekSurLimits box;
    int reduced[4] = {};
    ProtectedGetSurfaceValidMaxBox(question.factory, surface, GetParamAt(*surface, 0.4, 0.5), box, reduced, 0,
                                   question.rules, nullptr);
    answer.AddLimits(*surface, box) << reduced[0] << reduced[1];
  });
}

static void AskEdges(const Round& round) {
  const OrdinaryEdge edge(round);
  const auto& [first, second] = edge.curves;
  round.Put("EdgeCurveSharpnessCut", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekEdgeCurveSharpnessCut> zones(
        VekCreateEdgeSharpnessCut(question.factory, question.rules, edge.edge, edge.start, edge.end, kSense, first,
                                  edge.surfaces[0], 1, second, edge.surfaces[1], question.option == 3 ? -1 : 1));
    if (question.option == 1) zones->SetAngularTol(0.8);
    // Options 2 and 3 both make this call, with true and false. Option 3 also passes -1 as the
    // last orientation above.
    if (question.option >= 2) zones->SetMinMaxAngleComputation(question.option == 2);
    answer << zones->Run();
    // NextZone is called before the first sharpness is read, so BeginningZone has to stand ahead
    // of the first zone.
    for (zones->BeginningZone(); zones->NextZone();) answer << zones->GetSharpness();
    double least = 0, largest = 0;
    // Options 0 and 1 do not ask for the angles and tell the two zeros, so that the answer keeps
    // its length.
    if (question.option >= 2) zones->GetMinMaxAngle(least, largest, nullptr, nullptr);
    answer << least << largest;
  });

  round.Put("EdgeCurveQuality", 3, [&](const Question& question, Answer& answer) {
    // Makes a fresh operator for each measurement, with the option applied anew. Nothing that one
    // calculation leaves behind can reach the next, and the operator lives until the end of the
    // full expression that uses it.
    const auto measure = [&] {
      auto quality = std::make_unique<VekEdgeCurveQuality>(question.factory, question.rules, edge.edge, edge.start,
                                                           edge.end, first, second);
      if (question.option == 1) quality->SetReconvergeMaxGap();
      if (question.option == 2) quality->SetSymmetrizedMapping();
      return quality;
    };
    answer << measure()->ComputeMaxGap(nullptr, nullptr, 0) << measure()->ComputeGlobalMaxGap(nullptr, nullptr, 0);
    for (const VekMathInterval& angles :
         {measure()->ComputeMinMaxAngle(), measure()->ComputeOrientedMinMaxAngle(1, -1, 1)})
      answer << angles.GetMin() * kSense << angles.GetMax() * kSense;
  });

  round.Put("OzmSharpnessEvaluator", 3, [&](const Question& question, Answer& answer) {
    VekPointOnEdgeCurve* const points[] = {edge.start, edge.end};
    const VekCrvParam params[] = {edge.edge->GetStartLimit(), edge.edge->GetEndLimit()};
    const short normals[] = {short(kSense), short(kSense)};  // of the faces, against those of their surfaces
    constexpr short kOrientations[] = {1, 1};
    // Options 0, 1 and 2 become the values 1, 2 and 3 of the enumeration. Here isUsed goes into
    // the creation as an argument and causes no earlier call of Evaluate.
    const std::unique_ptr<VekOzmSharpnessEvaluator> joint(VekOzmSharpnessEvaluator::CreateSharpnessEvaluator(
        VekOzmSharpnessEvaluation(question.option + 1), question.rules, 0.01, points, params, kSense, edge.edge,
        edge.curves, 1, normals, kOrientations, edge.surfaces, 1, question.isUsed));
    joint->Evaluate();
    VekTopSharpness result;
    answer << joint->GetSharpness(result) << result.sharpness << result.convexity;
  });
}

// Lines that follow each other on two surfaces, each pair an edge of its own.
static void AskEdgesInARow(const Round& round) {
  round.Put("ConcatenateEdgeCurves", 3, [&](const Question& question, Answer& answer) {
    const OrdinaryEdge first(round);
    const auto continueLine = [&](int i) {
      const VekPCurve* const line = first.curves[i];
      VekSurParam start, end;
      line->GetSurParam(line->GetStartLimit(), start), line->GetSurParam(line->GetEndLimit(), end);
      const double du = end.GetParamU() - start.GetParamU(), dv = end.GetParamV() - start.GetParamV();
      // The next line begins where this one ends and goes on in the same direction of the
      // parameters. From (0, 0) to (10, 5), it runs on to (20, 10), or with option 1 to (30, 15),
      // twice as long.
      const double ratio = question.option == 1 ? 2 : 1;
      return question.factory->CreatePLine(
          end, first.surfaces[i]->CreateParam(end.GetParamU() + ratio * du, end.GetParamV() + ratio * dv),
          first.surfaces[i]);
    };
    VekPCurve* const next[] = {continueLine(0), continueLine(1)};
    VekEdgeCurve* const second =
        VekGeoFactoryProtected::GetFactoryProtectedInterface(question.factory)->CreateMergedCurve(next[0], next[1]);
    // An end of the second edge lies on both lines at once, so the parameters for the two must be
    // taken from the same end.
    const auto makePoint = [&](bool isEnd) {
      return question.factory->CreatePointOnEdgeCurve(
          next[0], isEnd ? next[0]->GetEndLimit() : next[0]->GetStartLimit(), next[1],
          isEnd ? next[1]->GetEndLimit() : next[1]->GetStartLimit(), second);
    };
    const std::unique_ptr<VekConcatenateEdgeCurves> joint(
        VekCreateConcatenateEdgeCurves(question.factory, question.rules));
    joint->AddInput(first.edge, first.start, first.end);
    // Option 2 leaves the second edge out, so that a single edge is all there is to join.
    if (question.option < 2) joint->AddInput(second, makePoint(false), makePoint(true));
    if (question.isUsed) joint->Run();
    answer << joint->Run() << joint->GetResult();
  });
}

// A cube with its centre in the origin, as a shell of six faces.
static void AskPointInCube(const Round& round) {
  round.Put("PositionPtVol", 3, [&](const Question& question, Answer& answer) {
    const VekMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const double half = 5 * (1 + round.number % 3), reach = half * 1_mm;
    // The corners of a square, one after the other. The first is repeated at the end, so that the
    // side from i to i + 1 closes the loop when i is 3.
    const double u[] = {-half, half, half, -half, -half}, v[] = {-half, -half, half, half, -half};
    std::vector<VekPCurve*> curves;
    std::vector<VekCrvParam> starts, ends;
    std::vector<VekMathBox> boxes;
    for (int side = 0; side < 6; ++side) {
      const VekMathVector &x = axes[(side + 1) % 3], &y = axes[(side + 2) % 3];
      const bool isUpper = side < 3;
      // Faces 0 to 2 lie on the upper side of their axis and 3 to 5 on the lower. Exchanging x and
      // y there turns the normal outwards: face 3 has the directions z and y, and their cross
      // product is -x. The four sides thus run counterclockwise seen from outside.
      VekPlane* const sketch = round.sketches->CreatePlane(
          VekMathPlane(VekMathPoint() + axes[side % 3] * (isUpper ? half : -half), isUpper ? x : y, isUpper ? y : x));
      VekPlane* const face = round.Describe(sketch);
      for (int i = 0; i < 4; ++i) {
        curves.push_back(round.Describe(round.sketches->CreatePLine(sketch->CreateParam(u[i], v[i]),
                                                                    sketch->CreateParam(u[i + 1], v[i + 1]), sketch)));
        starts.push_back(curves.back()->GetStartLimit()), ends.push_back(curves.back()->GetEndLimit());
      }
      // Curves, limits and boxes are appended face by face, since the operator tells the faces
      // apart by position alone: the first four curves belong to the first box, the next four to
      // the second.
      face->GetBoundingBox(VekSurLimits(-reach, -reach, reach, reach, face->GetParamReference()), boxes.emplace_back());
    }
    const int counts[] = {4, 4, 4, 4, 4, 4};
    // The factor 3 keeps the seeds apart: options 0 to 2 of round 2 give 6, 7 and 8, and round 3
    // begins at 9.
    OrdinaryShapes shapes(question.factory, static_cast<unsigned>(3 * round.number + question.option));
    for (int i = 0; i < 5; ++i) {
      // Halves the distance of the place from the centre of the cube. The pointers into the
      // vectors stay valid because nothing is appended any more.
      VekPositionPtVol position(question.factory, question.rules, 6, counts, curves.data(), starts.data(), ends.data(),
                                boxes.data(), Describe(VekMathPoint() + (shapes.Place(2) - VekMathPoint()) * 0.5),
                                0.001_mm);
      if (question.isUsed) position.Run();
      position.Run();
      answer << position.GetPosition();
    }
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskBendingOfCurve, AskBendingOfSurface, AskFunctionsOfCurvature, AskWhetherSound, AskWherePCurvesRun,
                 AskEdges, AskEdgesInARow, AskPointInCube});
}
