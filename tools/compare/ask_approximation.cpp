// Questions about NURBS that approximate geometry and functions, and about the tools that edit NURBS.

#include <pelmora/approximation/VekBreakPCurveImport.h>
#include <pelmora/approximation/VekCheapApproxFunctionXByPiecewisePol.h>
#include <pelmora/approximation/VekCheapApproximation.h>
#include <pelmora/approximation/VekFrFApproxCurve.h>
#include <pelmora/approximation/VekFrFApproxSurface.h>
#include <pelmora/approximation/VekFrFMultiCurveApprox.h>
#include <pelmora/approximation/VekMathNurbsCurveTools.h>
#include <pelmora/approximation/VekMathNurbsSurfaceTools.h>
#include <pelmora/approximation/VekNurbsCurveTools.h>
#include <pelmora/approximation/VekNurbsSurfaceTools.h>
#include <pelmora/approximation/VekRegularApproxAndCuttingCurve.h>
#include <pelmora/approximation/VekRegularApproxAndCuttingSurface.h>
#include <pelmora/factories/ApproximationFactories.h>
#include <pelmora/intersection/VekQuinticInterpolation.h>
#include <pelmora/recognition/VekConicsAsNurbsComputation.h>

#include "MakeKnots.h"
#include "Questions.h"
#include "VekApproxFunctionXByPiecewisePol.h"
#include "VekCurve.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekKnotVector.h"
#include "VekMathFunctionX.h"
#include "VekMathGridOfPoints.h"
#include "VekMathInterval.h"
#include "VekMathPlane.h"
#include "VekMathPoint2D.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekRawColl.h"
#include "VekSurface.h"

static const double kTolerance = 0.01_mm, kAllowed = 1.01 * kTolerance;

// Arcs are made from the start.
static bool HasOtherStart(const VekCurve& curve) { return RunsBack(curve) || StartsElsewhere(curve); }

static void AskCurves(const Round& round) {
  round.Put("FrFApproxCurve", 10, [&](const Question& question, Answer& answer) {
    // Options 8 and 9 take the curve on the plane, the others the curve of the round. Option 8
    // differs from 9 in the flag given at creation, and 9 calls SetToleranceIn3D instead.
    const bool isOnPlane = question.option >= 8;
    const VekCurve* const curve = isOnPlane ? round.onPlane[0] : round.curves[0];
    const VekCrvLimits limits = question.option == 1 ? GetPart(*curve, 0.1, 0.6) : GetPart(*curve, 0, 1);
    // A used operator is made with VekSkillRunNow here, in place of a first call of Run. The
    // setters below then meet an operator created that way, and the Run after them has to take
    // them into account.
    const std::unique_ptr<VekFrFApproxCurve> nurbs(
        VekCreateFrFApproxCurve(question.factory, question.rules, curve, limits, kTolerance, question.option == 8,
                                question.isUsed ? VekSkillRunNow : VekSkillUnrun));
    VekRawColldouble cuts;
    // SetPreferenceCuts is handed parameters of the curve, so the ratio 0.35 is converted first.
    // Option 5 alone uses the list.
    cuts.Append(GetParamAt(*curve, 0.35).GetParam());
    if (question.option == 2) nurbs->SetMaximumDegree(3, false);
    if (question.option == 3) nurbs->SetMaximumDegree(7, true), nurbs->SetSideContinuity(2);
    if (question.option == 4) nurbs->SetInternalContinuity(1), nurbs->SetMaximumNumberOfSegments(4);
    if (question.option == 5) nurbs->SetPreferenceCuts(cuts), nurbs->SetSideContinuities(1, 0);
    if (question.option == 6) nurbs->SetC0Knots(), nurbs->SetMinDegree(4);
    if (question.option == 7) nurbs->SetDoubleInsertion();
    if (question.option == 9) nurbs->SetToleranceIn3D();
    answer << nurbs->Run() << nurbs->GetCurve() << (nurbs->GetDeviation() < kAllowed);
    if (HasOtherStart(*curve) && answer.IsLeftOut()) return;
    // Without a curve nothing is written, so an approximation that failed gives a shorter answer.
    if (nurbs->GetCurve()) answer << nurbs->GetCurve()->GetNumberOfArcs();
  });

  round.Put("RegularApproxAndCuttingCurve", 5, [&](const Question& question, Answer& answer) {
    const VekCurve* const curve = round.curves[0];
    // Options 0 to 4 give the continuities 0, 1, 2, 0 and 1. Option 3 thus forbids cutting at
    // continuity 0, and option 4 takes a part of the curve at continuity 1.
    const int continuity = question.option % 3;
    const std::unique_ptr<VekRegularApproxAndCuttingCurve> pieces(VekCreateApproxAndCuttingCurve(
        question.factory, question.rules, curve, GetPart(*curve, 0, 1), continuity, continuity ? 1 : 0, kTolerance));
    if (question.isUsed) pieces->Run();
    if (question.option == 3) pieces->ForbidCutting();
    if (question.option == 4) pieces->SetLimits(round.curveParts[0]);
    answer << pieces->Run() << pieces->GetCurve() << (pieces->GetDeviation() < kAllowed);
    int cuts = 0;
    VekCurve** all = nullptr;
    pieces->GetCurves(cuts, all);
    // There is one piece more than there are cuts, which is why the loop includes cuts itself: two
    // cuts give all[0] to all[2]. A null array writes nothing.
    for (int i = 0; all && i <= cuts; ++i) answer << all[i];
  });

  round.Put("MultiCurveApprox", 5, [&](const Question& question, Answer& answer) {
    VekListPtrVekCurve curves;
    VekListPtrVekCrvLimits limits;
    VekListPtrVekMathCurveFunction functions;
    VekRawColldouble pairs;
    // The list of limits holds addresses, so the limits need a home that outlasts the operator's
    // work. A temporary from GetPart would be gone after its statement.
    VekCrvLimits whole[2];
    for (int i = 0; i < 2; ++i) {
      whole[i] = GetPart(*round.curves[i], 0, 1);
      curves.Append(round.curves[i]), limits.Append(&whole[i]);
    }
    const std::unique_ptr<VekFrFMultiCurveApprox> nurbs(
        VekCreateMultiCurveApprox(question.factory, question.rules, kTolerance, curves, limits, functions, pairs,
                                  question.isUsed ? VekSkillRunNow : VekSkillUnrun));
    // Elements of this operator are counted from 1: 2 is the second curve, as in the loop over the
    // results below.
    if (question.option == 1) nurbs->SetReferenceElement(2);
    if (question.option == 2) nurbs->SetMaxDegree(7), nurbs->SetSideContinuity(2);
    if (question.option == 3) nurbs->SetElementTolerance(0.1_mm, 2), nurbs->SetContinuity(1);
    if (question.option == 4) nurbs->SetElementOrientation(-1, 2);
    // Option 3 allows the second curve 0.1 mm, ten times kTolerance, so the bound for the whole is
    // that value with one percent of room. The other options are held to the same bound.
    answer << nurbs->Run() << (nurbs->GetDeviation() < 0.101_mm);
    if ((HasOtherStart(*round.curves[0]) || HasOtherStart(*round.curves[1])) && answer.IsLeftOut()) return;
    for (int i = 1; i <= 2; ++i) {
      // The pointer takes the returned form over and deletes it at the end of the turn. If there
      // is no result, 0 knots are told.
      const std::unique_ptr<VekFrFNurbsMultiForm> result(nurbs->GetResult(i));
      answer << (result ? result->GetKnotVector()->GetNumberOfKnots() : 0);
      answer << (nurbs->GetElementDeviation(i) < kAllowed);
    }
  });
}

static void AskSurfaces(const Round& round) {
  const VekSurface* const surface = round.surfaces[0];
  const VekSurLimits whole = GetPart(*surface, 0, 1, 0, 1), &part = round.surfaceParts[0];
  round.Put("FrFApproxSurface", 6, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekFrFApproxSurface> nurbs(
        VekCreateFrFApproxSurface(question.factory, question.rules, surface, question.option == 1 ? part : whole,
                                  kTolerance, question.isUsed ? VekSkillRunNow : VekSkillUnrun));
    if (question.option == 2) nurbs->SetMaxDegree(7, 7, true);
    if (question.option == 3) nurbs->SetMaxNbPatches(4, 4), nurbs->SetInternalContinuity(1, 1);
    if (question.option == 4) nurbs->SetC0Knots(), nurbs->SetMinDegree(4, 3);
    if (question.option == 5) nurbs->SetDoubleInsertion(), nurbs->SetOrderIfOneArc(1, 1);
    answer << nurbs->Run() << nurbs->GetResult() << (nurbs->GetDeviation() < kAllowed);
    // Both counts stay 0 without a resulting surface, so the answer has the same length whether or
    // not there is one.
    int patchesU = 0, patchesV = 0;
    if (nurbs->GetResult()) nurbs->GetResult()->GetNumberOfPatches(patchesU, patchesV);
    answer << patchesU << patchesV;
  });

  round.Put("RegularApproxAndCuttingSurface", 4, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekRegularApproxAndCuttingSurface> pieces(VekCreateApproxAndCuttingSurface(
        question.factory, question.rules, surface, whole, question.option == 1 ? 2 : 1, 1, kTolerance));
    if (question.isUsed) pieces->Run();
    if (question.option == 2) pieces->ForbidCutting();
    if (question.option == 3) pieces->SetLimits(part);
    answer << pieces->Run() << pieces->GetSurface() << (pieces->GetDeviation() < kAllowed);
    int cutsU = 0, cutsV = 0;
    VekSurface*** all = nullptr;
    pieces->GetSurfaces(cutsU, cutsV, all);
    answer << cutsU << cutsV;
    // Cuts split each direction into one part more than their number: one cut along U and two
    // along V give 2 times 3 pieces.
    for (int i = 0; all && i <= cutsU; ++i)
      for (int j = 0; j <= cutsV; ++j) answer << all[i][j];
  });
}

// A polynomial with whole coefficients that stays in reach from 0 to 20. Its values and its variable are lengths.
static std::unique_ptr<VekMathPolynomX> MakePolynomial(OrdinaryShapes& shapes, int degree) {
  std::vector<double> coefficients;
  // The scale begins at 10 mm and is divided by 10 mm for each power, so the sum is 10 mm times a
  // polynomial in x / 10 mm. At 20 mm that ratio is 2: with coefficients of at most 5 and degree
  // 8, the value stays within 10 mm * 5 * 511, which is 25.55 m.
  double scale = 10_mm;
  for (int i = 0; i <= degree; ++i) coefficients.push_back(scale * shapes.Integer(-5, 5)), scale /= 10_mm;
  return std::make_unique<VekMathPolynomX>(degree, coefficients.data());
}

static void AskFunctions(const Round& round) {
  const VekMathInterval interval(0, 20_mm);
  OrdinaryShapes shapes(round.factory, static_cast<unsigned>(round.number));
  // The three draw from one generator in turn, degree + 1 numbers apiece. Changing the degree of x
  // would therefore give y and z other coefficients too.
  const auto x = MakePolynomial(shapes, 8), y = MakePolynomial(shapes, 6), z = MakePolynomial(shapes, 3);
  // Plain pointers to what x and y own, so both must outlive every operator that is given this
  // array.
  VekMathFunctionX* functions[] = {x.get(), y.get()};
  const VekTolerance& tolerance = round.factory->GetToleranceObject();
  round.Put("FrFApproxCurve of functions", 2, [&](const Question& question, Answer& answer) {
    // The functions are coordinates.
    if (question.option == 0 && !Description::Get().KeepsPlaces() && answer.IsLeftOut()) return;
    const VekSkillValue skill = question.isUsed ? VekSkillRunNow : VekSkillUnrun;
    // Option 0 takes three functions as coordinates in space. Option 1 takes two as parameters on
    // the plane of the round, so it does not depend on where the description puts things.
    const std::unique_ptr<VekFrFApproxCurve> nurbs(
        question.option == 0 ? VekCreateFrFApproxCurve(question.factory, question.rules, x.get(), y.get(), z.get(),
                                                       interval, kTolerance, skill)
                             : VekCreateFrFApproxCurve(question.factory, question.rules, x.get(), y.get(), interval,
                                                       round.plane, kTolerance, skill));
    answer << nurbs->Run() << nurbs->GetCurve() << (nurbs->GetDeviation() < kAllowed);
    if (nurbs->GetCurve()) answer << nurbs->GetCurve()->GetNumberOfArcs();
  });

  round.Put("CheapApproximation", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCheapApproximation> cheap(
        VekCreateCheapApproximation(question.rules, 2, interval.GetMin(), interval.GetMax(), functions, kTolerance));
    if (question.isUsed) cheap->Run();
    if (question.option == 1) cheap->SetMaxDepth(1);
    if (question.option == 2) cheap->SetInternalContinuity(2);
    answer << cheap->Run();
    double values[2];
    cheap->Eval(7.3_mm, values, -1);
    // Compares with the functions themselves, not with an error the operator reports about its own
    // work. The place 7.3 mm lies inside the interval from 0 to 20 mm.
    answer << (std::abs(values[0] - x->Eval(7.3_mm)) < kAllowed) << (std::abs(values[1] - y->Eval(7.3_mm)) < kAllowed);
  });

  round.Put("CheapApproxFunctionXByPiecewisePol", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekCheapApproxFunctionXByPiecewisePol> cheap(
        VekCreateCheapApproxFunctionXByPiecewisePol(question.rules, 2, functions, interval, kTolerance, tolerance));
    if (question.isUsed) cheap->Run();
    if (question.option == 1) cheap->SetSideContinuity(1), cheap->SetInternalContinuity(1);
    answer << cheap->Run();
    // Functions are counted from 0 here, unlike the elements of the approximation of several
    // curves.
    for (int i = 0; i < 2; ++i) answer << cheap->IsOutOfTolerance(i) << (cheap->GetMaxError(i) < kAllowed);
  });

  round.Put("ApproxFunctionXByPiecewisePol", 3, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekApproxFunctionXByPiecewisePol> pieces(
        CreateApproxFunctionXByPiecewisePol(question.rules, x.get(), interval, kTolerance, tolerance));
    if (question.isUsed) pieces->Run();
    if (question.option == 1) pieces->SetMaxDegree(3), pieces->SetSideContinuity(1);
    if (question.option == 2) pieces->SetMaxNumberOfArcs(2), pieces->SetInternalContinuity(1);
    answer << pieces->Run() << pieces->GetDiagnostic() << (pieces->GetMaxDeviation() < kAllowed);
    // The pointer takes over the function that GetResult returns, and the test below allows for
    // none. Its value at 7.3 mm is then told as a number, not as a yes or no.
    const std::unique_ptr<VekMathFunctionX> result(pieces->GetResult());
    if (result) answer << result->Eval(7.3_mm);
  });
}

// The data of free-form curves and surfaces, three to five arcs along each direction.
struct NurbsData {
  // Degree and arcs follow from the number alone: 7 gives degree 3 and 4 arcs. With single inner
  // knots a curve has degree + arcs poles, 7 in this case, and that is the size of all the sets
  // and of both sides of the grid.
  NurbsData(VekGeoFactory* factory, int number)
      : degree(1 + number % 5),
        arcs(3 + number % 3),
        knots(MakeKnots(degree, MakeBreaks(arcs))),
        points(degree + arcs),
        flat(degree + arcs),
        grid(degree + arcs, degree + arcs) {
    OrdinaryShapes shapes(factory, static_cast<unsigned>(number));
    for (int i = 0; i < degree + arcs; ++i) {
      const VekMathVector place(10 * i, 10 * shapes.Integer(-2, 2), 10 * shapes.Integer(-1, 1));
      // One draw serves both sets, so they have the same outline. Those in space go through
      // Describe, while the flat ones are scaled to lengths and stay as they are, because it is
      // the plane that is described.
      points.Set(i, Describe(VekMathPoint() + place)), flat.Set(i, VekMathPoint() + place * 1_mm);
      for (int j = 0; j < degree + arcs; ++j)
        grid(i, j) = Describe(VekMathPoint(20 * i, 20 * j, 10 * shapes.Integer(-1, 1)));
    }
  }
  static std::vector<double> MakeBreaks(int arcs) {
    std::vector<double> breaks;
    // Includes arcs itself, as so many arcs need one break more: 3 arcs give 0, 10, 20 and 30 mm.
    for (int i = 0; i <= arcs; ++i) breaks.push_back(10_mm * i);
    return breaks;
  }

  // Members are initialised in the order of their declaration. The knots and all the sizes are
  // computed from degree and arcs, so these two must stay in front.
  const int degree, arcs;
  const VekKnotVector knots;
  VekMathSetOfPoints points, flat;  // the latter in parameters of a plane
  VekMathGridOfPoints grid;
};

// Curves of degree 1 and 2 have corners and sudden changes of curvature: the tools cut them there.
static void AskPiecesOfData(const Round& round) {
  const NurbsData data(round.factory, round.number);
  round.Put("MathNurbsCurveTools", 2, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekMathNurbsCurveTools> tools(
        VekCreateMathNurbsCurveTools(data.knots, 0, question.option ? data.flat : data.points,
                                     question.option ? MathNurbsDimension2D : MathNurbsDimension3D, nullptr));
    VekListPtrVekCurve curves;
    VekListPtrVekPCurve onPlane;
    // One of the two lists stays empty, depending on the option, and its loop below writes
    // nothing. The lists are counted from 1.
    if (question.option) tools->ConvertToC2PNurbs(question.factory, round.plane, onPlane);
    if (!question.option) tools->ConvertToC2NurbsCurves(question.factory, curves);
    for (int i = 1; i <= curves.Size(); ++i) answer << curves[i];
    for (int i = 1; i <= onPlane.Size(); ++i) answer << onPlane[i];
  });

  round.Put("MathNurbsSurfaceTools", 1, [&](const Question& question, Answer& answer) {
    const std::unique_ptr<VekMathNurbsSurfaceTools> tools(
        VekCreateMathNurbsSurfaceTools(data.knots, data.knots, 0, data.grid, nullptr));
    VekListPtrVekSurface surfaces;
    int alongU = 0, alongV = 0;
    answer << tools->ConvertToC2NurbsSurfaces(question.factory, surfaces, alongU, alongV) << alongU << alongV;
    for (int i = 1; i <= surfaces.Size(); ++i) answer << surfaces[i];
  });

  round.Put("BreakPCurveImport", 1, [&](const Question& question, Answer& answer) {
    const VekTolerance& tolerance = question.factory->GetToleranceObject();
    VekFrFNurbsMultiForm curve(round.onPlane[0], nullptr, tolerance);
    // The same three values serve both directions. They bound two by two fields of the plane's
    // parameters, each 25 mm wide, and a piece is told with its region and its limits.
    const double knots[] = {-20_mm, 5_mm, 30_mm};
    const std::unique_ptr<VekBreakPCurveImport> pieces(
        VekCreateBreakPCurveImport(question.rules, &curve, 3, knots, 3, knots, tolerance));
    if (question.isUsed) pieces->Run();
    answer << pieces->Run();
    int count = 0;
    VekFrFNurbsMultiForm** forms = nullptr;
    int* regions = nullptr;
    pieces->GetResultingMultiForms(count, forms, regions);
    for (int i = 0; i < count; ++i) {
      double low, high;
      forms[i]->GetLimits(low, high);
      answer << regions[i] << low << high;
    }
  });
}

static int Edit(VekNurbsCurveTools& tools, int option) {
  // The knots of the data lie at multiples of 10 mm, up to 30 mm at least. So 3, 7 and 13 mm fall
  // inside arcs, and the split from 5 to 15 mm fits even the shortest curve.
  const double values[] = {3_mm, 13_mm};
  constexpr int kMultiplicities[] = {1, 2};
  switch (option) {
    case 0:
      return tools.KnotInsertion(7_mm, 1);
    case 1:
      return tools.KnotRemoval(2);
    case 2:
      return tools.KnotReplace(2, 12_mm, 1, 1);
    case 3:
      // The data from AskEdits have degree 3 to 5. Imposing 5 raises or keeps the degree, and
      // imposing 3 in the next case lowers or keeps it, which cannot in general be done without
      // changing the shape.
      return tools.ImposeDegree(5, 1, 1);
    case 4:
      return tools.ImposeDegree(3, 0, 0);
    case 5:
      return tools.ActiveSplit(5_mm, 15_mm);
    case 6:
      return tools.Invert();
    case 7:
      return tools.ImposeMultiplicity(2, 2);
    default:
      return tools.MultipleKnotInsertion(2, values, kMultiplicities);
  }
}

static int Edit(VekNurbsSurfaceTools& tools, int option) {
  // The options are spread over the directions: 0 and 2 act on U, 1 and 6 on V, and the others on
  // the surface as a whole. The default takes option 6.
  switch (option) {
    case 0:
      return tools.KnotInsertionU(7_mm, 1);
    case 1:
      return tools.KnotRemovalV(2);
    case 2:
      return tools.KnotReplaceU(2, 12_mm, 1, 1);
    case 3:
      return tools.ImposeDegree(5, 4, 1, 1, 0, 0);
    case 4:
      return tools.ActiveSplit(5_mm, 25_mm, 0, 15_mm);
    case 5:
      return tools.ExchangeUV();
    default:
      return tools.ImposeMultiplicityV(2, 2);
  }
}

static void AskEdits(const Round& round) {
  // The number leaves 2, 3 or 4 when divided by 5, and the degree is one more than that. Round 7
  // gives 2 + 10 + 1 = 13, hence degree 4 and 4 arcs. Rounds do not share a number, so their poles
  // come from different seeds.
  const NurbsData data(round.factory, 2 + 5 * (round.number / 3) + round.number % 3);  // of degree 3 to 5
  round.Put("NurbsCurveTools", 9, [&](const Question& question, Answer& answer) {
    const VekCurve* const curve = question.factory->CreateNurbsCurve(data.knots, 0, data.points, nullptr);
    const std::unique_ptr<VekNurbsCurveTools> tools(VekCreateNurbsCurveTools(question.factory, question.rules, curve));
    // No Run stands between this insertion and the edit that follows, so the one Run below has to
    // carry both. The status is told as well, which makes the answer of used tools longer by a
    // number.
    if (question.isUsed) answer << tools->KnotInsertion(17_mm, 1);
    // The order matters: the edit, then Run, then the result. The status of the edit is told apart
    // from that of Run, so it shows which of them refused.
    answer << Edit(*tools, question.option) << tools->Run() << tools->GetResultCurve();
    double distance = 0, param;
    int count = 0;
    answer << tools->ComputeDeformation(distance, param) << distance;
    answer << tools->GetNumberOfControlPoints(count) << count;
  });

  round.Put("NurbsSurfaceTools", 7, [&](const Question& question, Answer& answer) {
    const VekSurface* const surface =
        question.factory->CreateNurbsSurface(data.knots, data.knots, 0, data.grid, nullptr);
    const std::unique_ptr<VekNurbsSurfaceTools> tools(
        VekCreateNurbsSurfaceTools(question.factory, question.rules, surface));
    // Inserts along V before the edit, so that edits along U meet a surface changed in the other
    // direction, and those along V one changed in their own.
    if (question.isUsed) answer << tools->KnotInsertionV(17_mm, 1);
    answer << Edit(*tools, question.option) << tools->Run() << tools->GetResultSurface();
    double distance = 0, u, v;
    int countU = 0, countV = 0;
    answer << tools->ComputeDeformation(distance, u, v) << distance;
    answer << tools->GetNumberOfControlPoints(countU, countV) << countU << countV;
  });
}

static void AskConicsAndInterpolation(const Round& round) {
  round.Put("ConicsAsNurbsComputation", 4, [&](const Question& question, Answer& answer) {
    OrdinaryShapes shapes(question.factory, static_cast<unsigned>(round.number));
    VekMathPoint2D triangle[3];
    for (VekMathPoint2D& corner : triangle) corner = {10_mm * shapes.Integer(-5, 5), 10_mm * shapes.Integer(-5, 5)};
    // Weights of 1, 2 and 1 put the place halfway between the middle corner and the midpoint of
    // the other two, inside the triangle unless that is flat. Corners at (0, 0), (20, 40) and (40,
    // 0) give (20, 20).
    const VekMathPoint2D inside((triangle[0].GetX() + 2 * triangle[1].GetX() + triangle[2].GetX()) / 4,
                                (triangle[0].GetY() + 2 * triangle[1].GetY() + triangle[2].GetY()) / 4);
    const std::unique_ptr<VekConicsAsNurbsComputation> conic(
        VekCreateConicsAsNurbsComputation(question.factory, question.rules, Describe(VekMathPlane())));
    // A used operator has first run with 0.6, a value that neither of the first two options takes.
    // The definition that follows must replace it altogether.
    if (question.isUsed) conic->SetPConicsDefinition(triangle, 0.6, nullptr, nullptr), conic->Run();
    if (question.option < 2) conic->SetPConicsDefinition(triangle, question.option ? 0.7 : 0.3, nullptr, nullptr);
    if (question.option >= 2) conic->SetPConicsDefinition(triangle, inside, nullptr, nullptr);
    if (question.option == 3) conic->SetDegree(4);
    answer << conic->Run();
    constexpr int kMostControls = 6;
    // Four numbers for each control: three coordinates and a weight. GetCoord is told no size, so
    // kMostControls has to cover the largest number of controls it may write. What it leaves
    // untouched stays 0.
    double controls[4 * kMostControls] = {};
    conic->GetCoord(controls);
    for (int i = 0; i < kMostControls; ++i) {
      const double *const control = controls + 4 * i, weight = control[3];
      const VekMathPoint place(control[0], control[1], control[2]);  // 0 in those that are not needed
      // A control with a weight already lies in the described plane. An unused one is a bare zero,
      // which Describe first takes to where the origin lies in this description, so that both
      // kinds are told alike.
      answer << (weight > 0 ? place : Describe(place)) << weight;
    }
  });

  round.Put("QuinticInterpolation", 2, [&](const Question& question, Answer& answer) {
    VekMathSetOfPointsND points(3);
    for (int i = 0; i < 7; ++i) {
      // The division by 7. is one of floating point; whole numbers would give 0 each time. The
      // ratios run from 0 to 6/7 and leave out the end, so that on a closed curve the last place
      // does not fall on the first.
      const VekMathPoint place = round.curves[0]->EvalPoint(GetParamAt(*round.curves[0], i / 7.));
      const double row[] = {place.GetX(), place.GetY(), place.GetZ()};
      points.AddPoint(row);
    }
    const std::unique_ptr<VekQuinticInterpolation> curve(VekPrivCreateCrvQuinticInterpolation(
        question.factory, question.rules, &points, nullptr, nullptr, nullptr, nullptr, question.option));
    if (question.isUsed) curve->Run();
    answer << curve->Run() << curve->GetCurve(question.factory);
  });
}

int main(int count, char** arguments) {
  return AskAll(count, arguments,
                {AskCurves, AskSurfaces, AskFunctions, AskPiecesOfData, AskEdits, AskConicsAndInterpolation});
}
