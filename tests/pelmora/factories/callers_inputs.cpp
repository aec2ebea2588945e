// What callers of any operator may hand over by mistake, through the factories only.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>

#include "TemporaryFolder.h"
#include "VekBody.h"
#include "VekCartesianPoint.h"
#include "VekCircle.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGuard.h"
#include "VekIPGMConnectTool.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekMultiSurface.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekPCircle.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPointOnEdgeCurve.h"
#include "VekSetOfSurParams.h"
#include "VekSimCurve.h"
#include "VekSoftwareConfiguration.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTolerance.h"
#include "pelmora/analysis/VekCheckCurve.h"
#include "pelmora/analysis/VekCheckSurface.h"
#include "pelmora/analysis/VekCleanedLocalAnalysis2D.h"
#include "pelmora/analysis/VekConcatenateEdgeCurves.h"
#include "pelmora/analysis/VekEdgeCurveQuality.h"
#include "pelmora/analysis/VekLocalAnalysis1D.h"
#include "pelmora/analysis/VekLocalAnalysis2D.h"
#include "pelmora/analysis/VekLocalComparison2D.h"
#include "pelmora/analysis/VekMaxCurveCurvature.h"
#include "pelmora/analysis/VekPCrvPatchAnalysis.h"
#include "pelmora/analysis/VekSurNormal.h"
#include "pelmora/approximation/VekCheapApproximation.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectStartInPlaneBase.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/blend/VekDraftSurfaceTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/blend/VekSurTo2DGlobalPlanarMapping.h"
#include "pelmora/blend/VekSurTo2DMapping.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekTriTangentFilletInit.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/characteristic/VekFunctionConicalReflectCurve.h"
#include "pelmora/characteristic/VekFunctionReflectCurve.h"
#include "pelmora/characteristic/VekReflectCurve.h"
#include "pelmora/civil/VekCivilCurveRecognizer.h"
#include "pelmora/comparison/VekConfusionCrvCrv.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/comparison/VekConfusionPtOnCrvPtOnCrv.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSur.h"
#include "pelmora/comparison/VekConfusionPtOnSurPtOnSurCx2.h"
#include "pelmora/comparison/VekConnectCheckerCrvUtilities.h"
#include "pelmora/comparison/VekCurveAffineSupport.h"
#include "pelmora/comparison/VekEdgeCurveComputation.h"
#include "pelmora/comparison/VekIdenticalSurSur.h"
#include "pelmora/comparison/VekTryConfusionCrvCrv.h"
#include "pelmora/construction/VekCornerPCrvPCrv.h"
#include "pelmora/curve_tools/VekContourPCurves.h"
#include "pelmora/curve_tools/VekExtractIsoParametricCurve.h"
#include "pelmora/curve_tools/VekGeoPreTransformation.h"
#include "pelmora/curve_tools/VekPLineOnMultiSurface.h"
#include "pelmora/distance/VekDistanceCrvSur.h"
#include "pelmora/distance/VekDistanceExtremaCrvCrv.h"
#include "pelmora/distance/VekDistanceMinCrvCrv.h"
#include "pelmora/distance/VekDistanceMinPtCrv.h"
#include "pelmora/distance/VekDistanceMinPtSur.h"
#include "pelmora/distance/VekDistanceSurSur.h"
#include "pelmora/distance/VekEquationDistanceCrvPln.h"
#include "pelmora/distance/VekEquationDistanceSurPln.h"
#include "pelmora/distance/VekExtremumCoordCrv.h"
#include "pelmora/distance/VekInclusionPtCrv.h"
#include "pelmora/distance/VekInclusionPtSur.h"
#include "pelmora/distance/VekProjectionInDirectionPtSur.h"
#include "pelmora/distance/VekProjectionPtSur.h"
#include "pelmora/distance/VekPtSur.h"
#include "pelmora/extension/VekDesextrapolator.h"
#include "pelmora/extension/VekExtrapolEdgeCrv.h"
#include "pelmora/extension/VekExtrapolMultiSurface.h"
#include "pelmora/extension/VekExtrapolSurfacesForOffset.h"
#include "pelmora/extension/VekLawUtilities.h"
#include "pelmora/extension/VekMaxOffset.h"
#include "pelmora/extension/VekOffsetOperator.h"
#include "pelmora/extension/VekOffsetPCurve.h"
#include "pelmora/extension/VekPCurvesOffset.h"
#include "pelmora/extension/VekSurfaceCurvatureFunction.h"
#include "pelmora/extension/VekTwistAnalysis.h"
#include "pelmora/factories/AnalysisFactories.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/CharacteristicFactories.h"
#include "pelmora/factories/CivilFactories.h"
#include "pelmora/factories/ComparisonFactories.h"
#include "pelmora/factories/ConstructionFactories.h"
#include "pelmora/factories/CurveToolsFactories.h"
#include "pelmora/factories/DistanceFactories.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/MassFactories.h"
#include "pelmora/factories/ProjectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/framework/VekGeoOpeInputError.h"
#include "pelmora/intersection/FastIntersectionCrvCrv.h"
#include "pelmora/intersection/IsSurfaceIntersecting.h"
#include "pelmora/intersection/VekAutoIntersectionPCrv.h"
#include "pelmora/intersection/VekCrvSurMarchingSystem.h"
#include "pelmora/intersection/VekFunctionIntersectionSurImpSur.h"
#include "pelmora/intersection/VekFunctionIntersectionSurSur.h"
#include "pelmora/intersection/VekGeoOctreeSolver.h"
#include "pelmora/intersection/VekHaveSameNormalCurvature.h"
#include "pelmora/intersection/VekHomotopy3Sur.h"
#include "pelmora/intersection/VekIntersectionCrvCrv.h"
#include "pelmora/intersection/VekIntersectionCrvSur.h"
#include "pelmora/intersection/VekIntersectionPCrvPCrv.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/intersection/VekIntersectionTriSur.h"
#include "pelmora/intersection/VekOrientationLoop.h"
#include "pelmora/intersection/VekUtilSurSurGen.h"
#include "pelmora/mass/VekCrvLength.h"
#include "pelmora/mass/VekCrvLengths.h"
#include "pelmora/mass/VekCurveCurvilinearParameterization.h"
#include "pelmora/mass/VekCurveUserParameterization.h"
#include "pelmora/mass/VekMassProperties1D.h"
#include "pelmora/mass/VekPCrvLengthUV.h"
#include "pelmora/projection/VekEquationProjectionPtCrv.h"
#include "pelmora/projection/VekEquationsProjectionPtSur.h"
#include "pelmora/projection/VekLayDownCrvSur.h"
#include "pelmora/projection/VekProjCrvSurSystem.h"
#include "pelmora/recognition/VekConicsAsNurbsComputation.h"
#include "pelmora/recognition/VekCurveToCanonic.h"
#include "pelmora/recognition/VekProfileRecognizer.h"
#include "pelmora/recognition/VekSetOfPointsToCanonic.h"
#include "pelmora/recognition/VekSurfaceRecognizer.h"
#include "pelmora/recognition/VekSurfaceToCanonic.h"

namespace {

// Takes ownership of the raw pointer that a factory returns, so the operator is deleted at the end
// of its scope, or at the semicolon when the result is not named, also when a later call throws. A
// null pointer gives an empty owner. Own(...)->Run() does not test for that, so it belongs only
// where the maker is expected to return an operator.
template <class Op>
std::unique_ptr<Op> Own(Op* op) {
  return std::unique_ptr<Op>(op);
}

// Members are initialised in the order of their declaration, so the container has to stay first:
// each curve, surface and point below is made through it. Pass a Model by reference, since its
// destructor closes the container and a copy would close the same one again.
struct Model {
  VekGeoFactory* f = VekCreateOzmContainer();
  VekSoftwareConfiguration* newest = VekCreateSoftwareConfiguration();
  VekCurve* line = f->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
  VekCurve* circle = f->CreateCircle(50, VekMathPlane(), 0, Vek2PI);
  VekCurve* wave = MakeWave();
  VekSurface* sphere = f->CreateSphere(VekMathAxis(), 30);
  VekSurface* tube = f->CreateCylinder(VekMathAxis(), 20, -50, 50, 0, Vek2PI);
  VekSurface* sheet = MakeSheet();
  VekPoint* point = f->CreateCartesianPoint(1, 2, 3);
  // Closing the container ends the geometry as well, which is why no object is deleted singly.
  // Declare operators after the Model they work on, so that they are destroyed before this runs;
  // only the last test of the file turns that order round on purpose.
  ~Model() {
    VekCloseOzmContainer(f);
    VekSoftwareConfigurationRelease(newest, nullptr);
  }

  // Builds knots at 0, 10, 20 and so on, with the two end knots repeated degree + 1 times, so that
  // a curve begins at its first pole and ends at its last. A curve on it needs arcs + degree
  // poles. With degree 3 and 2 arcs the knots are 0, 10, 20 with multiplicities 4, 1, 4, which sum
  // to 9 = 5 poles + 3 + 1.
  static VekKnotVector Knots(int degree, int arcs) {
    std::vector<double> knots;
    std::vector<int> multiplicities(size_t(arcs) + 1, 1);
    for (int k = 0; k <= arcs; ++k) knots.push_back(10 * k);
    // Only the end entries change; inner knots keep the multiplicity 1 from the constructor. With
    // a single arc there are just two knots and both are ends.
    multiplicities.front() = multiplicities.back() = degree + 1;
    VekKnotVector vector(degree);
    vector.SetNonUniformKnotVector(degree, arcs + 1, knots.data(), multiplicities.data());
    return vector;
  }
  // Runs while the Model is still being built, so it may use the container but none of the members
  // declared after wave. The 12 poles are what 9 arcs of degree 3 call for, and the parameters run
  // from 0 to 90. Change the number of poles and arcs together.
  VekCurve* MakeWave() const {
    VekMathSetOfPoints poles(12);
    for (int i = 0; i < 12; ++i) poles.Set(i, VekMathPoint(10 * i, 20 * std::sin(i), 5 * std::cos(2 * i)));
    return f->CreateNurbsCurve(Knots(3, 9), 0, poles, nullptr);
  }
  // Each direction has 2 arcs of degree 3 and thus 5 poles, with parameters from 0 to 20. The
  // heights are (i * j) % 3, so they stay within 0, 1 and 2 but vary: i = 2 and j = 4 give 8 % 3 =
  // 2. The sheet is therefore close to flat without being a plane.
  VekSurface* MakeSheet() const {
    VekMathGridOfPoints poles(5, 5);
    for (int i = 0; i < 5; ++i)
      for (int j = 0; j < 5; ++j) poles(i, j) = VekMathPoint(10 * i, 10 * j, i * j % 3);
    return f->CreateNurbsSurface(Knots(3, 2), Knots(3, 2), 0, poles, nullptr);
  }
};

}  // namespace

// Nothing is searched for then, and neither an operator with its locks nor geometry is left.
TEST(CallersInputs, NumbersThatAreNotFiniteAreRefused) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  // Both parameter curves are made before the objects are counted further down, so they belong to
  // the expected number.
  VekPCurve* const line = m.f->CreatePLine(m.tube->CreateParam(1, 1), m.tube->CreateParam(5, 9), m.tube);
  VekPCurve* const arc = m.f->CreatePCircle(4, m.tube->CreateParam(5, 9), 0, 3, m.tube);
  const auto on = [](const VekCurve* curve, double t) { return curve->CreateParam(t); };
  // The start is 0 and only the upper end takes the given number. The same helper therefore makes
  // good limits, as upTo(m.wave, 9), and bad ones when a case hands on its x.
  const auto upTo = [&](const VekCurve* curve, double t) { return VekCrvLimits(on(curve, 0), on(curve, t)); };
  // Each case puts the bad number into one input and keeps the rest usable, so that a refusal can
  // only come from that input. Cases that run at once expect the error from the maker; the others
  // make the operator unrun, hand the number over through a setter and then run. It does not
  // matter which of these calls throws. A new case must own what it makes, or the counts below
  // will differ.
  const struct {
    const char* name;
    std::function<void(double)> call;
  } cases[] = {
      {"distance to a curve: point",
       [&](double x) { Own(VekCreateDistanceMin(m.f, c, VekMathPoint(1, x, 2), m.wave, VekSkillRunNow)); }},
      {"limits",
       [&](double x) {
         const auto op = Own(VekCreateDistanceMin(m.f, c, VekMathPoint(), m.line, VekSkillUnrun));
         // The comma keeps the order: the limits are set before the run. If the setter already
         // throws, the run is skipped and op is still deleted.
         op->SetLimits(upTo(m.line, x)), op->Run();
       }},
      {"start",
       [&](double x) {
         const auto op = Own(VekCreateDistanceMin(m.f, c, VekMathPoint(), m.wave, VekSkillUnrun));
         op->SetPointWithInit(VekMathPoint(), on(m.wave, x)), op->Run();
       }},
      {"surfaces that meet: limits",
       [&](double x) {
         const auto op = Own(VekCreateIntersection(m.f, c, m.tube, m.sheet, VekSkillUnrun));
         VekSurLimits limits(0, 0, 5, x, m.tube->GetParamReference());
         op->SetLimits(&limits, nullptr), op->Run();
       }},
      {"starting points",
       [&](double x) {
         VekSetOfSurParams starts[2];
         // Both surfaces get a starting point with a bad second parameter. For the sheet it is x
         // itself. For the tube it is 0 * x, which is not a number for both values tried, because
         // 0 times infinity is not a number either.
         for (const int i : {0, 1}) starts[i].Add((i == 0 ? m.tube : m.sheet)->CreateParam(5, i * x));
         const auto op = Own(VekCreateIntersection(m.f, c, m.tube, m.sheet, VekSkillUnrun));
         op->SetStartingPoints(starts[0], starts[1], nullptr, nullptr, 0), op->Run();
       }},
      {"search box",
       [&](double x) {
         const auto op = Own(VekCreateIntersection(m.f, c, m.tube, m.sheet, VekSkillUnrun));
         // The difference x - x is not a number for an infinite x as well as for one that is not a
         // number, while any finite x would give 0. The box thus gets a NaN in both rounds and
         // never an infinite side. The next case puts it into the first corner instead of the
         // second.
         op->SearchInBox(VekMathBox(VekMathPoint(), VekMathPoint(9, x - x, 9))), op->Run();
       }},
      {"search box of a curve",
       [&](double x) {
         const auto op = Own(VekCreateIntersection(m.f, c, m.line, m.sheet, VekSkillUnrun));
         op->SetSearchBox(VekMathBox(VekMathPoint(9, x - x, 9), VekMathPoint())), op->Run();
       }},
      {"inclusion in a curve",
       [&](double x) { Own(VekCreateInclusion(m.f, c, VekMathPoint(1, x, 2), m.circle, 1e-3, VekSkillRunNow)); }},
      {"its tolerance",
       [&](double x) { Own(VekCreateInclusion(m.f, c, VekMathPoint(1, 1, 2), m.circle, x, VekSkillRunNow)); }},
      {"distance to a surface",
       [&](double x) { Own(VekCreateDistanceMin(m.f, c, VekMathPoint(1, x, 2), m.sheet, 1, VekSkillRunNow)); }},
      {"inclusion in a surface",
       [&](double x) { Own(VekCreateInclusion(m.f, c, VekMathPoint(1, x, 2), m.sphere, 1e-3, 1, VekSkillRunNow)); }},
      {"projection on a surface",
       [&](double x) {
         const auto op = Own(VekCreateProjection(m.f, c, m.point, m.sphere, nullptr, VekSkillUnrun));
         op->SetPoint(VekMathPoint(1, x, 2)), op->Run();
       }},
      {"intersection: limits",
       [&](double x) {
         const auto op = Own(VekCreateIntersection(m.f, c, m.line, m.circle, VekSkillUnrun));
         // UseLimits takes an address, so the limits are a named variable that lives until the run
         // is over.
         const VekCrvLimits limits = upTo(m.line, x);
         op->UseLimits(&limits, nullptr), op->Run();
       }},
      {"tolerance",
       [&](double x) {
         const auto op = Own(VekCreateIntersection(m.f, c, m.line, m.circle, VekSkillUnrun));
         op->SetTolerance(x), op->Run();
       }},
      {"confusion of curves: tolerance",
       [&](double x) {
         Own(VekCreateConfusion(m.f, c, m.line, m.wave, x, on(m.line, 0), on(m.line, 9), on(m.wave, 0), on(m.wave, 9)))
             ->Run();
       }},
      {"shared stretches",
       [&](double x) {
         Own(VekCreateTryConfusionCrvCrv(m.f, c, m.line, upTo(m.line, x), m.wave, upTo(m.wave, 9), 1e-3))->Run();
       }},
      {"places of a curve",
       [&](double x) { Own(VekCreateConfusion(m.f, c, on(m.wave, x), on(m.wave, 9), m.wave, 1e-3, VekSkillRunNow)); }},
      {"places of a surface",
       [&](double x) {
         Own(VekCreateConfusion(m.f, c, m.sheet->CreateParam(1, x), m.sheet->CreateParam(1, 1), m.sheet, 1e-3,
                                VekSkillRunNow));
       }},
      {"edge curve",
       [&](double x) {
         const auto op = Own(VekCreateEdgeCurveComputation(m.f, c, m.line, m.line));
         op->SetMaxGap(x), op->Run();
       }},
      {"orientation of a loop",
       [&](double x) {
         // One array serves as two lists of length 1: ends points to the start parameter of the
         // only curve and ends + 1 to its end parameter. The bad number is the end.
         const VekCrvParam ends[] = {on(line, 0), on(line, x)};
         Own(VekCreateOrientationLoop(m.f, c, 1, &line, ends, ends + 1))->Run();
       }},
      {"wall on a curve",
       [&](double x) {
         Own(CreatePCurvesOffset(m.f, c, nullptr, line, nullptr, upTo(line, x), line->GetLimits(), 0, 1))->Run();
       }},
      {"greatest curvature",
       [&](double x) { Own(VekCreateMaxCurveCurvature(m.f, c, m.wave, upTo(m.wave, x)))->Run(); }},
      {"check of a curve",
       [&](double x) {
         const auto op = Own(VekCreateCheckCurve(m.f, c, m.wave));
         op->SetLimits(upTo(m.wave, x)), op->Run();
       }},
      {"recognition of a curve",
       [&](double x) { Own(VekCreateCurveToCanonic(m.f, c, m.wave, upTo(m.wave, x), nullptr, VekSkillRunNow)); }},
      {"curve by its length",
       [&](double x) { Own(VekCreateCurveCurvilinearParameterization(m.f, c, m.wave, upTo(m.wave, x), 1e-3))->Run(); }},
      {"length of a stretch",
       [&](double x) { Own(VekCreateCrvLength(c, m.wave, on(m.wave, 0), on(m.wave, x), 1e-3))->Run(); }},
      {"twists",
       [&](double x) {
         Own(VekCreateTwistAnalysis(m.f, c, m.sheet, VekSurLimits(0, 0, 5, x, m.sheet->GetParamReference())))->Run();
       }},
      {"three surfaces",
       [&](double x) {
         const auto op = Own(CreateIntersectionTriSur(m.f, m.sheet, m.tube, m.sphere, VekSkillUnrun));
         // Only the surface in the middle gets limits. The null pointers leave the other two as
         // they were made, so the error must come from this one set.
         const VekSurLimits limits(0, 0, 5, x, m.tube->GetParamReference());
         op->SetLimits(nullptr, &limits, nullptr), op->Run();
       }},
      {"corner",
       [&](double x) {
         const auto op = Own(VekCreateCornerPCrvPCrv(m.f, c, line, 1, arc, 1, 1, VekSkillUnrun));
         op->SetLimits(upTo(line, x), arc->GetLimits()), op->Run();
       }},
      {"length",
       [&](double x) { Own(CreateMassProperties1DVORNE(m.wave))->GetLengthFromParams(on(m.wave, 0), on(m.wave, x)); }},
      {"parameter at a length",
       [&](double x) { Own(CreateMassProperties1DVORNE(m.line))->GetParamFromLength(on(m.line, 0), x); }},
  };
  // Counted after all the shared geometry exists. The cases above have only been defined so far
  // and have made nothing yet.
  const int objects = m.f->GetNumberOfObjects();
  for (const auto& each : cases)
    for (const double bad : {std::nan(""), HUGE_VAL}) {
      // Written out instead of EXPECT_THROW because the identifier of the error matters too: an
      // input error of another kind fails the test. An exception of another type is not caught
      // here and ends the test.
      try {
        each.call(bad);
        ADD_FAILURE() << each.name << " accepts " << bad;
      } catch (const VekGeoOpeInputError::ThrowSmartPtr& error) {
        EXPECT_EQ(error->GetId(), VekGeoOpeInputError::InvalidImplementation) << each.name;
      }
      // All cases share one model and are compared with the same number, so an object or a lock
      // left behind by one case also shows up as a failure in the cases after it. Look at the
      // first name reported.
      EXPECT_EQ(m.f->GetNumberOfObjects(), objects) << each.name;
      for (const VekGeometry* used : std::initializer_list<VekGeometry*>{m.line, m.circle, m.wave, m.sphere, m.sheet})
        EXPECT_EQ(used->GetLockCount(), 0) << each.name;
    }
}

// Empty limits hold nothing, reversed ones are the same stretch, and those far beyond a definition lose nothing of it.
TEST(CallersInputs, LimitsOfEveryKind) {
  Model m;
  // Everything is repeated without a configuration and with the newest one. The cast is needed
  // because the elements of a braced list must all have one type, and a bare nullptr has its own.
  for (VekSoftwareConfiguration* c : {static_cast<VekSoftwareConfiguration*>(nullptr), m.newest}) {
    // The second point is evaluated on the wave at parameter 31, so it lies on the curve and
    // inside the stretch from 20 to 40 used below. The inclusion must find it there exactly once.
    const VekMathPoint near(3, 4, 5), on = m.wave->EvalPoint(m.wave->CreateParam(31));
    const auto distance = Own(VekCreateDistanceMin(m.f, c, near, m.wave, VekSkillRunNow));
    const auto inclusion = Own(VekCreateInclusion(m.f, c, on, m.wave, 1e-3));
    const auto onSheet = Own(VekCreateDistanceMin(m.f, c, near, m.sheet, 1, VekSkillUnrun));
    const auto crossing = Own(VekCreateIntersection(m.f, c, m.line, m.circle, VekSkillUnrun));
    // The smallest distance over the whole wave, as the measure for the limited runs. The wave
    // begins at its first pole (0, 0, 5), which is 5 away from (3, 4, 5), so this value is at most
    // 5.
    const double whole = distance->GetDistance();
    // Sets new limits on the same three operators and runs them again. That way each step also
    // shows that nothing of the previous run stays behind, for example points found before the
    // limits became empty.
    const auto use = [&](const VekCrvLimits& limits, const VekCrvLimits& onLine) {
      distance->SetLimits(limits), distance->Run();
      inclusion->SetLimits(limits), inclusion->Run();
      crossing->UseLimits(&onLine, nullptr), crossing->Run();
    };
    const VekCrvParam ends[] = {m.wave->CreateParam(20), m.wave->CreateParam(40)},
                      onLine[] = {m.line->CreateParam(20), m.line->CreateParam(60)};
    // Default limits are empty. The distance then has no solution and reports a huge value rather
    // than 0, so a caller that skips IsSolution does not take it for contact.
    use(VekCrvLimits(), VekCrvLimits());
    EXPECT_FALSE(distance->IsSolution());
    EXPECT_GT(distance->GetDistance(), 1e6);
    EXPECT_EQ(inclusion->GetNumberOfPoints(), 0);
    EXPECT_EQ(crossing->GetNumberOfPoints(), 0);
    use(VekCrvLimits(ends[0], ends[1]), VekCrvLimits(onLine[0], onLine[1]));
    const double part = distance->GetDistance();
    const int crossings = crossing->GetNumberOfPoints();
    // Strictly greater: the closest place of the wave lies outside the stretch from 20 to 40. Were
    // it inside, the test could not tell limits that are respected from limits that are ignored.
    EXPECT_GT(part, whole);
    EXPECT_GT(crossings, 0);
    use(VekCrvLimits(ends[1], ends[0]), VekCrvLimits(onLine[1], onLine[0]));
    // Compared for exact equality, so reversed limits must lead to the very same computation, not
    // only to a nearby result.
    EXPECT_EQ(distance->GetDistance(), part);
    EXPECT_EQ(inclusion->GetNumberOfPoints(), 1);
    EXPECT_EQ(crossing->GetNumberOfPoints(), crossings);
    // The wave is defined from 0 to 90, so these limits cover all of it and much more. The
    // distance may not be larger than the one found at first, and the point on the curve must
    // still be found once and not twice.
    use(VekCrvLimits(-1e6, 1e6, m.wave->GetParamReference()), m.line->GetLimits());
    EXPECT_LE(distance->GetDistance(), whole);
    EXPECT_EQ(inclusion->GetNumberOfPoints(), 1);

    double found[2];
    for (const bool swaps : {false, true}) {
      const VekSurParam corners[] = {m.sheet->CreateParam(5, 5), m.sheet->CreateParam(15, 15)};
      // The flag is used as an index: false gives the corners as (5, 5) to (15, 15), true gives
      // them as (15, 15) to (5, 5). Both runs must agree exactly, and the distance above 0 shows
      // that a real result was compared.
      onSheet->SetLimits(VekSurLimits(corners[swaps], corners[!swaps]));
      onSheet->Run();
      found[swaps] = onSheet->GetDistance();
    }
    EXPECT_GT(found[0], 0);
    EXPECT_EQ(found[0], found[1]);

    // The first limits are empty, the second reversed. Run is expected to return 0 for the empty
    // ones and 1 for the reversed ones, which are thus treated as the patch from 5 to 15 in both
    // directions. The limits live as long as the loop, so handing over their address is fine.
    for (const VekSurLimits& limits : {VekSurLimits(), VekSurLimits(15, 15, 5, 5, m.sheet->GetParamReference())}) {
      const auto offset = Own(VekCreateOffsetOperator(m.f, c, m.sheet, 1, &limits));
      offset->SetApproximation(1e-3, 2);
      EXPECT_EQ(offset->Run(), limits.IsEmpty() ? 0 : 1);
    }

    // The whole wave against an empty stretch of the line. The maker must still return an
    // operator, and its run must end without a shared stretch.
    const auto shared =
        Own(VekCreateTryConfusionCrvCrv(m.f, c, m.line, VekCrvLimits(), m.wave, m.wave->GetLimits(), 1e-3));
    shared->Run();
    EXPECT_FALSE(shared->GetConfusion());
  }
}

// A removed object is as good as none.
TEST(CallersInputs, RemovedGeometryIsMissing) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  const VekMathPoint at(1, 2, 3);
  // Read while both curves still exist. The makers further down get these limits after the wave
  // has been removed.
  const VekCrvLimits range = m.wave->GetLimits(), other = m.line->GetLimits();
  // Made before: they hold what they need, or find nothing.
  const auto distance = Own(VekCreateDistanceMin(m.f, c, at, m.sphere, 1, VekSkillUnrun));
  const auto crossing = Own(VekCreateIntersection(m.f, c, m.line, m.circle, VekSkillUnrun));
  // This and the two operators made like it compare the wave with itself, over its full range or
  // at one and the same place. With a living wave they would have something to find, so a negative
  // answer later is due to the removal.
  const auto same = Own(VekCreateConfusion(m.f, c, m.wave, m.wave, 1e-3, range.GetLow(), range.GetHigh(),
                                           range.GetLow(), range.GetHigh()));
  const auto place = Own(VekCreateConfusion(m.f, c, range.GetLow(), range.GetLow(), m.wave, 1e-3, VekSkillUnrun));
  const auto stretch = Own(VekCreateTryConfusionCrvCrv(m.f, c, m.wave, range, m.wave, range, 1e-3));
  const auto edge = Own(VekCreateEdgeCurveComputation(m.f, c, m.wave, m.line));
  // Run before the removal, like the offset below. The check that follows makes sure that both
  // hold a real result, which the next run has to take away instead of repeating.
  const auto apart = Own(VekCreateDistanceMin(m.f, c, m.wave, m.line, VekSkillRunNow));
  VekMaxOffset offset(m.f, c, m.sheet, m.sheet->GetLimits());
  offset.Run();
  EXPECT_TRUE(apart->GetDistance() > 0 && offset.GetPositiveFlag() != VekThresholdUndefined);
  // The sphere stays for now, so that the distance operator can show that it goes on working with
  // its earlier point. The circle and the line stay for the whole test.
  for (VekGeometry* object : std::initializer_list<VekGeometry*>{m.wave, m.sheet, m.point}) m.f->Remove(object);
  distance->SetPoint(m.point);  // keeps the old one
  crossing->SetCurve(m.wave);
  distance->Run(), crossing->Run(), same->Run(), place->Run(), stretch->Run(), edge->Run(), apart->Run(), offset.Run();
  // Asks only that no positive distance is left. Which value stands for a missing one is not fixed
  // here, unlike the -1 expected below for the distance to a surface.
  EXPECT_FALSE(apart->GetDistance() > 0);
  EXPECT_EQ(offset.GetPositiveFlag(), VekThresholdUndefined);
  EXPECT_GT(distance->GetDistance(), 0);
  // Now the surface of an operator that has already run with success goes away. The next run must
  // replace the distance found before with -1.
  m.f->Remove(m.sphere);
  distance->Run();
  EXPECT_EQ(distance->GetDistance(), -1);
  EXPECT_EQ(crossing->GetNumberOfPoints(), 0);
  EXPECT_FALSE(same->GetConfusion() || place->GetConfusion() || stretch->GetConfusion() || edge->GetEdgeCurve());

  // In each of these calls exactly one input is removed and the others are alive, so the null
  // result can be traced to it. Callers have to test for null here, as no error is raised.
  EXPECT_EQ(VekCreateDistanceMin(m.f, c, at, m.wave, VekSkillRunNow), nullptr);
  EXPECT_EQ(VekCreateDistanceMin(m.f, c, m.point, m.line, VekSkillRunNow), nullptr);
  EXPECT_EQ(VekCreateDistanceMin(m.f, c, at, m.sheet, 1, VekSkillRunNow), nullptr);
  EXPECT_EQ(VekCreateInclusion(m.f, c, at, m.wave, 1e-3, VekSkillRunNow), nullptr);
  EXPECT_EQ(VekCreateInclusion(m.f, c, m.point, m.tube, 1e-3, 1, VekSkillRunNow), nullptr);
  EXPECT_EQ(VekCreateEdgeCurveComputation(m.f, c, m.line, m.wave), nullptr);
  EXPECT_EQ(VekCreateTryConfusionCrvCrv(m.f, c, m.line, other, m.wave, range, 1e-3), nullptr);
  // This maker does return an operator for a removed curve, which then reports a length of 0.
  EXPECT_EQ(Own(CreateMassProperties1DVORNE(m.wave))->GetLength(), 0);
  // The makers of intersections and projections raise an input error where those above return
  // null. Keep the two ways apart, since callers rely on one or the other.
  EXPECT_THROW(VekCreateIntersection(m.f, c, m.line, m.wave, VekSkillRunNow), VekGeoOpeInputError::ThrowSmartPtr);
  EXPECT_THROW(VekCreateProjection(m.f, c, m.point, m.tube, nullptr, VekSkillRunNow),
               VekGeoOpeInputError::ThrowSmartPtr);
}

// The operator was made with a living object, which is gone when it runs: it finds nothing, or raises an error, and
// leaves nothing.
TEST(CallersInputs, InputMayBeRemovedBeforeTheRun) {
  // Static, because a local struct cannot use the automatic variables of the function around it.
  static constexpr double kSlow[] = {0, 2};
  // Holds every input that a maker below may need, so that each still exists when the operator
  // runs, apart from the objects removed on purpose. As Model is the base, it is built before
  // these members, which use its container and tube, and destroyed after them.
  struct Part : Model {
    VekSoftwareConfiguration* const c = newest;
    VekPCurve* const lines[2] = {f->CreatePLine(tube->CreateParam(0, 0), tube->CreateParam(0, 9), tube),
                                 f->CreatePLine(tube->CreateParam(5, 0), tube->CreateParam(5, 9), tube)};
    const VekCrvParam start = lines[0]->GetStartLimit();
    const VekCrvLimits whole = lines[0]->GetLimits();
    const VekSurLimits area = tube->GetLimits();
    VekBody* const body = f->CreateBody();
    const VekMathVector up{0, 0, 1};
    const VekMathSetOfPoints points{1};
    const VekConstantFilletTool ball{c, 4};
    VekMathPolynomX slow{1, kSlow};
  };
  // Makes a blend between two edge curves. Each edge lies on a new line of its own at the same
  // place as the matching entry of lines, at first parameter 0 or 5. After the removal of lines[0]
  // the edges are therefore still there and only that support is gone.
  const auto blendEdges = [](Part& m) {
    auto* const tool = static_cast<VekIPGMConnectTool*>(VekOzmItfProtectedServices::QueryInterface(
        const_cast<VekConstantFilletTool*>(&m.ball), IID_VekIPGMConnectTool, VekOzmItfKeep));
    VekEdgeCurve* edges[2];
    for (const int i : {0, 1})
      edges[i] = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.f)->CreateMergedCurve(
          m.f->CreatePLine(m.tube->CreateParam(5 * i, 0), m.tube->CreateParam(5 * i, 9), m.tube));
    VekConnect* const made = CreateConnect(m.f, m.c, edges[0], m.lines[0], 1, 1, nullptr, 0, 0, 0, edges[1], m.lines[1],
                                           1, 1, nullptr, 0, 0, 0, tool, VekSkillUnrun);
    // Gives back the interface obtained above. The operator already exists by then, so what it
    // needs of the tool must not depend on this reference.
    tool->Release();
    return made;
  };
  // As a constant expression that is only passed by value, it can be used in the lambdas below
  // although they capture nothing.
  constexpr VekSkillValue kLater = VekSkillUnrun;
  // Each maker depends on at least one of the four objects that the loop removes: the wave, the
  // sheet, the first line or the body. A new entry has to do so too, or it will pass without
  // testing anything.
  const std::function<VekOzmOperator*(Part&)> makers[] = {
      [](Part& m) { return VekCreateDistance(m.f, m.c, m.wave, m.sheet, VekAbsoluteMinDist, kLater); },
      [](Part& m) { return VekCreateDistance(m.f, m.c, m.sheet, m.tube, VekAbsoluteMinDist, kLater); },
      [](Part& m) { return VekCreateDistanceMin(m.f, m.c, m.wave, m.circle, kLater); },
      [](Part& m) { return VekCreateSurfaceToCanonic(m.f, m.c, m.sheet, 1e-3, kLater); },
      [](Part& m) { return VekCreateCheckCurve(m.f, m.c, m.wave); },
      [](Part& m) { return VekCreateCheckSurface(m.f, m.c, m.sheet); },
      blendEdges,
      [](Part& m) { return VekCreatePCrvPatchAnalysis(m.c, *m.lines[0], m.whole); },
      [](Part& m) { return CreateCurveAffineSupport(m.f, m.wave, kLater); },
      [](Part& m) { return VekCreateCivilCurveRecognizer(m.f, m.c, m.lines[0]); },
      [](Part& m) { return CreatePCurvesOffset(m.f, m.c, nullptr, m.lines[1], m.lines[0], m.whole, m.whole, 1, 1); },
      [](Part& m) { return VekCreateDesextrapolator(m.f, m.c, m.wave, nullptr, 0, kLater); },
      [](Part& m) { return VekCreateDesextrapolator(m.f, m.c, m.sheet, nullptr, 0, kLater); },
      [](Part& m) { return CreateCleanedLocalAnalysis2D(m.f, m.c, m.sheet, 0); },
      [](Part& m) { return VekCreateCurveToCanonic(m.f, m.c, m.line, m.line->GetLimits(), m.sheet, kLater); },
      [](Part& m) {
        return VekCreateHomotopy3Sur(m.f, m.c, m.sheet, 0, 1, m.tube, 0, 1, m.sphere, 0, 1, m.point, kLater);
      },
      [](Part& m) { return CreateIntersectionTriSur(m.f, m.sheet, m.tube, m.sphere, kLater); },
      [](Part& m) { return VekCreateProjectionInDirectionPtSur(m.f, m.c, &m.up, &m.points, m.sheet); },
      [](Part& m) { return VekCreateGeoOctreeSolver(m.f, m.c, m.body); },
      [](Part& m) { return VekCreateCurveUserParameterization(m.f, m.c, m.wave, m.wave->GetLimits(), &m.slow, 1e-3); },
      [](Part& m) { return VekCreateCurveCurvilinearParameterization(m.f, m.c, m.wave, m.wave->GetLimits(), 1e-3); },
      [](Part& m) {
        return CreateConstantConnectStartInPlane(m.f, m.c, m.lines[0], m.start, 1, 1, m.area, m.lines[1], m.start, 1, 1,
                                                 m.area, &m.ball);
      },
  };
  for (const auto& make : makers) {
    // A new model for each maker, because the removal spoils it for the next. The operator is
    // declared after it and so is destroyed before the container closes.
    Part m;
    const auto op = Own(make(m));
    // All objects are still alive here, so the maker has no reason to refuse. A null operator
    // would be dereferenced below, hence the assertion that ends the test; the difference of
    // addresses prints the index of the maker.
    ASSERT_TRUE(op) << &make - makers;
    for (VekGeometry* object : std::initializer_list<VekGeometry*>{m.wave, m.sheet, m.lines[0], m.body})
      m.f->Remove(object);
    // Counted after the removal and before the run, so that the comparison covers the run alone.
    const int objects = m.f->GetNumberOfObjects();
    try {
      op->Run();
    } catch (const VekError::ThrowSmartPtr&) {
    }
    // The operator is still alive at this point, so geometry that it would remove only in its
    // destructor counts as left behind. Fewer objects than before are accepted.
    EXPECT_LE(m.f->GetNumberOfObjects(), objects) << op->GetOperatorId()->ConvertToChar();
  }
}

// Makers that test no input give operators that find nothing, or that raise an error.
TEST(CallersInputs, OperatorsEndWithoutRemovedGeometry) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  VekPCurve* const line = m.f->CreatePLine(m.tube->CreateParam(1, 1), m.tube->CreateParam(5, 9), m.tube);
  // These limits, the multi-surface and the edge curve are taken while their supports exist. After
  // the removal they still refer to them, and that is how removed geometry reaches many of the
  // calls below.
  const VekCrvLimits part = line->GetLimits();
  const VekSurLimits area = m.sheet->GetLimits();
  const VekMathDirection up(0, 0, 1);
  const double xyz[3] = {1, 2, 3};
  double normal[3], gap;
  const VekCrvParam ends[2] = {part.GetLow(), part.GetHigh()};
  VekMathPoint2D from(1, 1), to(9, 9);
  VekMultiSurface grid(m.sheet, area);
  VekListPtrVekSurface surfaces;
  surfaces.Append(m.sheet);
  const VekConstantFilletTool ball(c, 4);
  const VekMathSetOfPoints points(1);
  // Lies at the same place as line, but no edge curve or point is built on it, unlike line. Both
  // are removed later, so the calls meet a removed curve that had users as well as one that had
  // none.
  VekPCurve* const unused = m.f->CreatePLine(m.tube->CreateParam(1, 1), m.tube->CreateParam(5, 9), m.tube);
  const VekPCurve* const lines[4] = {line, unused, unused, line};
  const VekCrvParam places[4] = {ends[0], unused->GetStartLimit(), unused->GetStartLimit(), ends[0]};
  VekSurLimits areas[3] = {m.tube->GetLimits(), m.tube->GetLimits(), m.tube->GetLimits()};
  const int sides[3] = {1, 1, 1};
  const double corners[4] = {1, 1, 1, 1};
  VekEdgeCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(m.f)->CreateMergedCurve(line);
  VekPointOnEdgeCurve* const start = m.f->CreatePointOnEdgeCurve(line, part.GetLow(), edge);
  VekPointOnEdgeCurve* const end = m.f->CreatePointOnEdgeCurve(line, part.GetHigh(), edge);
  m.f->Remove(start);
  const auto joined = Own(VekCreateConcatenateEdgeCurves(m.f, c));
  // The same edge in both directions, so that the removed point is once the start and once the
  // end. No piece can be joined, and the run returns 0.
  joined->AddInput(edge, start, end), joined->AddInput(edge, end, start);
  EXPECT_EQ(joined->Run(), 0);
  EXPECT_EQ(VekEdgeCurveQuality(m.f, c, edge, start, end, line, line).ComputeMaxGap(nullptr, nullptr, 0), 0);
  // From here on only the line, the circle, the sphere, the tube and what was built on the removed
  // objects remain. Everything that needs a living input must be made above.
  for (VekGeometry* object : std::initializer_list<VekGeometry*>{m.wave, m.sheet, m.point, line, unused})
    m.f->Remove(object);
  // Runs what a maker returned and deletes it. The null test is needed because a maker may also
  // refuse a removed input by returning null, which is as good an end as an error.
  const auto run = [](auto* made) {
    if (const auto op = Own(made)) op->Run();
  };
  // Three ends are fine for a call: null, an operator that finds nothing, or a VekError. Where a
  // result is known it is checked inside the call. Calls that only create and delete an operator
  // test its constructor and destructor.
  const std::function<void()> calls[] = {
      [&] { Own(VekCreateLocalComparison2D(c, m.sheet, m.tube, area.GetLow())); },
      [&] { VekLocalAnalysis1D(c, m.wave, VekCrvParam()).GetMainNormal(); },
      [&] { VekLocalAnalysis2D(c, m.sheet, area.GetLow()).GetGaussianCurvature(); },
      [&] { run(VekCreateMaxCurveCurvature(m.f, c, line, part, 1)); },
      [&] { EXPECT_FALSE(Own(VekCreateVekSurNormal(m.f, c, m.sheet))->EvalNormal(normal, 1, 1)); },
      [&] { EXPECT_EQ(VekExtractIsoParametricCurve(1, area.GetLow(), m.sheet, m.f, c), nullptr); },
      [&] { run(VekCreateReflectCurve(m.f, c, m.sheet, up, 1, VekSkillUnrun)); },
      [&] { run(VekCreateReflectCurve(m.f, c, m.tube, m.point, 1, VekSkillUnrun)); },
      [&] { run(CreateReflectCurve(m.f, m.sheet, up, 1, VekSkillUnrun)); },
      [&] { run(VekCreateSweepCharacteristicCurve(m.f, c, m.sheet, up, VekMathVector(), VekSkillUnrun)); },
      [&] { run(VekCreatePLineOnMultiSurface(m.f, c, &grid, from, to)); },
      [&] { run(VekCreateOrientationLoop(m.f, c, 1, &line, ends, ends + 1)); },
      [&] { run(CreateVekDistanceExtremaCrvCrv(m.f, c, m.line, m.wave)); },
      [&] { run(CreateVekDistanceExtremaPCrvPCrv(m.f, c, line, line)); },
      [&] { run(CreatePCurvesOffset(m.f, c, nullptr, line, nullptr, part, part, 1, 1)); },
      [&] { run(VekCreateHomotopy3Sur(m.f, c, m.sheet, 0, 1, m.tube, 0, 1, m.sphere, 0, 1, m.point, VekSkillUnrun)); },
      [&] { VekPCrvLengthUV(c, ends[0], ends[1], nullptr, 1e-3).Run(); },
      [&] { VekConnectCheckerCrvUtilities(m.f, c, m.wave, &part, ends).Run(); },
      [&] { Own(VekCreateNormDerivFunction(c, m.wave)); },
      [&] { Own(VekCreateProjCrvSurSystem(c, m.sheet, m.wave)); },
      [&] { Own(VekCreateCurveTangentDotFunction(m.wave, xyz)); },
      [&] { Own(VekCreateEquationProjectionPtCrv(c, VekGetDefaultTolerance(), xyz, m.wave, 1)); },
      [&] { run(VekCreateCurveToCanonic(m.f, c, 1, &m.wave, ends, ends + 1, nullptr)); },
      [&] { run(VekCreateSurfaceToCanonic(m.f, c, &surfaces, 1e-3, VekSkillUnrun)); },
      [&] { run(CreateSurfaceRecognizer(m.f, c, m.tube, 1, &line, nullptr, nullptr, 1e-3, 1e-3)); },
      [&] { run(CreateConstantConnectStartInPlane3D(m.f, c, m.sheet, 1, m.tube, 1, VekMathPoint(), &ball)); },
      [&] { run(VekCreateProjectionInDirectionPtSur(m.f, c, &up, &points, m.sheet)); },
      [&] { run(CreateConnectTriTangent(m.f, lines, places, areas, sides, VekSkillUnrun)); },
      [&] { run(VekCreateAutoIntersectionPCrv(m.f, c, unused, part)); },
      [&] { VekIntersectionPCrvPCrvSignature(unused, ends[0], unused, ends[0]); },
      [&] { VekIdenticalSurSur::FilterSurfacesToTestTested(m.sheet, m.tube); },
      [&] { IsSurfaceIntersecting(c, m.sheet, &area, m.tube, areas, VekMathBox(), 1e-3); },
      [&] { EXPECT_FALSE(VekHaveSameNormalCurvature(c, m.tube, m.sheet, corners, corners)); },
      // Given later.
      [&] {
        // Here the maker sees living objects, and the removed one arrives through a setter. A test
        // of the input in the maker alone would not notice it.
        const auto op = Own(VekCreateVekCrvLengths(c, m.line, VekSkillUnrun));
        op->SetOtherCurve(m.wave), op->Run();
      },
      [&] {
        const auto op = Own(VekCreateDistance(m.f, c, m.line, m.tube, VekAbsoluteMinDist, VekSkillUnrun));
        op->SetCurve(m.wave), op->Run();
      },
      [&] {
        const auto op = Own(VekCreateDistance(m.f, c, m.sphere, m.tube, VekAbsoluteMinDist, VekSkillUnrun));
        op->SetSurfaces(m.sheet, nullptr), op->Run();
      },
      [&] {
        const auto op = Own(VekCreateLocalComparison2D(c, m.sphere, m.tube, areas->GetLow()));
        op->SetReferenceSurface(m.sheet), op->GetDeformation();
      },
      [&] { VekMassProperties1D(c, m.wave).GetLength(); },
      [&] { VekSurfaceToCanonic::IsRuledSurface(m.sheet, area, 1e-3); },
      [&] { VekMaxOffset(m.f, c, m.sheet, area).HoldDomain(areas); },
      [&] { Own(Own(VekCreatePlanarMapping(m.f, c, VekMathAxis()))->CreateLocalMapping(m.sheet, 1, area)); },
      [&] { VekConfusionCrvCrvCx2::SampleConfusion(m.wave, m.line, ends[0], ends[1], ends[0], ends[1], 1, gap, true); },
      [&] { VekConfusionPtOnSurPtOnSurCx2::RunStatic(m.f, c, area.GetLow(), area.GetHigh(), m.sheet, 1); },
  };
  for (const auto& call : calls) {
    // Adds the index of the call to each failure reported while it runs, as the checks inside the
    // calls do not say where they belong.
    SCOPED_TRACE(&call - calls);
    try {
      call();
    } catch (const VekError::ThrowSmartPtr&) {
    }
  }
}

// Nor do records, dumps and checks need what is missing.
TEST(CallersInputs, RecordsAndChecksOfNothing) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  VekOzmOutput& out = VekOzmOutput::GetOut();
  const double corners[4] = {0, 0, 1, 1};
  const TemporaryFolder folder;
  // Turns recording on for the whole process and not for one operator. The folder has to exist
  // until recording is turned off again below.
  VekOzmReplayRecord::Arm(folder.path.c_str(), "all");
  EXPECT_EQ(VekExtrapolEdgeCrv(m.f, nullptr, nullptr, nullptr, 1, nullptr, nullptr, VekSurLimits(), c).Run(), 0);
  const auto grid = Own(CreateExtrapolation(m.f, c, static_cast<VekMultiSurface*>(nullptr), corners, 0, 0));
  EXPECT_EQ(grid->Run(), 0);
  // Must come before the end of the test, or operators of later tests would be recorded too. It
  // also comes before the folder is inspected, so the check sees all that the two runs above
  // wrote, which must be no file.
  VekOzmReplayRecord::Arm(nullptr, nullptr);
  EXPECT_TRUE(folder.Files().empty());
  grid->Dump(out);
  // The curve is there, but the operator is never run. The check of its output must then report an
  // error instead of accepting an empty result.
  const auto unrun = Own(VekCreateDesextrapolator(m.f, c, m.wave, nullptr, 0, VekSkillUnrun));
  EXPECT_EQ(unrun->CheckOutput(out), VekOzmOperator::VekCheckError);
}

// Arrays that are not there, for all that their number says, and numbers below 0.
TEST(CallersInputs, ArraysMayBeMissing) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  const VekTolerance& tolerance = VekGetDefaultTolerance();
  VekFrFNurbsMultiForm curve(m.wave, nullptr, tolerance);
  // An array that does exist but holds one null function. It goes with the number -1, while a null
  // array goes with the number 1, so both halves of the rule are tried.
  VekMathFunctionX* functions[1] = {};
  VekMultiSurface grid(m.sheet, m.sheet->GetLimits());
  const VekMathBox box;
  const VekSurLimits area = m.tube->GetLimits();
  double places[2] = {};
  EXPECT_EQ(VekCreateCheapApproximation(c, 1, 0, 1, nullptr, 1e-3), nullptr);
  EXPECT_EQ(VekCreateCheapApproximation(c, -1, 0, 1, functions, 1e-3), nullptr);
  EXPECT_EQ(VekCreateBreakPCurveImport(c, &curve, 1, nullptr, 0, nullptr, tolerance), nullptr);
  EXPECT_EQ(VekCreateWireOnSurfaceSimplif(m.f, c, 1, nullptr, nullptr, nullptr, nullptr, m.tube, area), nullptr);
  EXPECT_EQ(VekCreateIntersectionVertexSur(m.f, c, 1, nullptr, nullptr, m.tube), nullptr);
  EXPECT_EQ(CreateIntersection(m.f, 1, nullptr, nullptr, m.tube, VekSkillUnrun), nullptr);
  EXPECT_EQ(VekCreateGeoBox(m.f, c, box, nullptr, 1), nullptr);
  EXPECT_EQ(CreateSurfaceRecognizer(m.f, c, m.tube, 1, nullptr, nullptr, nullptr, 1e-3, 1e-3), nullptr);
  EXPECT_EQ(CreateExtrapolation(m.f, c, &grid, nullptr, 0, 0), nullptr);
  EXPECT_EQ(VekCreateSetOfPointsToCanonic(m.f, c, nullptr, -1, 1e-3, 1, VekSkillUnrun), nullptr);
  EXPECT_EQ(VekCreateDirProjCrvSurSystem(c, nullptr, m.tube, m.line), nullptr);
  EXPECT_EQ(VekCreateCurveTangentDotFunction(m.line, nullptr), nullptr);
  EXPECT_EQ(VekCreateEquationProjectionPtCrv(c, tolerance, nullptr, m.line, 1), nullptr);
  EXPECT_EQ(VekCreateDesextrapolator(nullptr, c, m.sheet, nullptr, 0, VekSkillUnrun), nullptr);
  // Says that there are 2 starting places but leaves out the first of the three arrays. The other
  // two do have 2 entries, so only the missing one can be at fault, and the call has to return
  // without reading it.
  Own(VekCreateDistance(m.f, c, m.line, m.tube, VekAbsoluteMinDist, VekSkillUnrun))
      ->SetInits(nullptr, places, places, 2);
  VekMathSetOfPointsND pairs(2);
  EXPECT_EQ(FastIntersectionCrvCrv(c, nullptr, nullptr, nullptr, nullptr, 0, 0, 1, tolerance, pairs, 0), 0);
  curve.MultipleKnotInsertion(nullptr, nullptr, 2, 1e-6);
  VekFrFNurbsBipar(m.sheet, nullptr, tolerance).MultipleKnotInsertion(nullptr, nullptr, 2, 1);
  // Gives the null pointer its exact type, which selects the constructor that takes an array of
  // pieces. That constructor cannot return null, so it raises an error of the geometric objects
  // instead.
  const VekFrFNurbsMultiForm* const* const pieces = nullptr;
  EXPECT_THROW(VekFrFNurbsMultiForm(c, pieces, 2, 1e-3, tolerance), VekGeometricObjectsInputError::ThrowSmartPtr);
  VekLawUtilities laws(m.f, c);
  EXPECT_EQ(laws.CreatePiecewiseLinearLaw(3, nullptr, nullptr, 0), nullptr);
  EXPECT_EQ(laws.CreatePiecewiseConstantLaw(3, nullptr, nullptr), nullptr);
  VekExtremumCoordCrv(m.f, c, nullptr, 1, nullptr, VekExtremumCoordCrv::X, VekExtremumCoordCrv::Minimum).Run();
  VekSurfacesGridConcatenate(m.f, c, nullptr, 2, 2, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr)
      .Run();
  int found;
  EXPECT_EQ(VekUtilSurSurGen::Distance(c, 3, nullptr, 3, nullptr, tolerance, places[0], places[1], found, 0), 0);
  EXPECT_EQ(CreateConnectTriTangent(m.f, nullptr, nullptr, nullptr, nullptr, VekSkillRunNow), nullptr);

  // Equations report an array that is missing, and count its numbers and functions as 0.
  const VekMathFunctionX *x, *y, *z;
  const VekMathFunctionXY *sx, *sy, *sz;
  const VekMathFunctionXY* const* const none = nullptr;
  // The six pointers have no value until these two calls set them. All the equations below use
  // them, so that only their arrays are missing and not their functions.
  m.line->GetEquation(x, y, z), m.tube->GetEquation(sx, sy, sz);
  EXPECT_EQ(VekEquationProjectionPtCrv(c, nullptr, x, y, z, tolerance).Eval(0), 0);
  EXPECT_EQ(VekEquationDistanceCrvPln(c, nullptr, nullptr, x, y, z, tolerance).Eval(9), 0);
  EXPECT_EQ(VekEquationDistanceSurPln(c, nullptr, nullptr, sx, sy, sz, tolerance).Eval(9, 9), 0);
  // Like the lines after it, this builds an object and drops it at once. The constructor and the
  // destructor must get by without the array; no value is asked for.
  VekEquationsProjectionPtSur(c, nullptr, sx, sy, sz, tolerance);
  VekFunctionReflectCurve(c, none, nullptr, 1, nullptr, tolerance);
  VekFunctionConicalReflectCurve(c, none, nullptr, 1, nullptr, tolerance);
  VekFunctionIntersectionSurSur(c, none, none, 1e-3, 1e-3, tolerance);
  VekFunctionIntersectionSurImpSur(c, sx, none, 1e-3, nullptr, 0, nullptr, nullptr, tolerance);
  VekDirProjCrvSurSystem(c, nullptr, sx, sy, sz, x, y, z, tolerance);
  VekCrvSurMarchingSystem(c, x, y, z, sx, sy, sz, 1, nullptr, 1, tolerance, nullptr);

  // The same arguments for which the maker returned null above. Built directly, the object exists,
  // so its own methods have to bear the missing functions, and Run reports that with 1.
  VekCheapApproximation cheap(c, 1, 0, 1, nullptr, 1e-3);
  cheap.Eval(0, places, 0), cheap.EvalFirstDeriv(0, nullptr, -1);
  EXPECT_EQ(cheap.Run(), 1);
  EXPECT_FALSE(Own(VekCreateVekSurNormal(m.f, c, m.tube))->EvalUpToFirstDeriv(places, nullptr, places, 1, 1));
  EXPECT_EQ(CreateSurfaceCurvatureFunction(nullptr, nullptr, nullptr, tolerance, VekCurvatureMax), nullptr);
  VekSurfaceCurvatureFunction(nullptr, nullptr, nullptr, tolerance, VekCurvatureMax).Eval(0, 0);
  Own(VekCreateProjCrvSurSystem(c, m.tube, m.line))->SetUnits(nullptr);
  Own(VekCreatePtSur(m.f, c, VekMathPoint(), m.tube, 2, 0))->Sort(nullptr);
  VekTriTangentFilletInit rolling(m.f, nullptr, nullptr, nullptr, nullptr);
  rolling.SetPCurveAndParam(nullptr, nullptr), rolling.GetStartPoint(nullptr);
  VekConicsAsNurbsComputation conic(m.f, c, VekMathPlane());
  // The calls pick different overloads through the type of their second argument: a number, a
  // point or a vector in the plane, or a null pointer. The first argument is null in each of them.
  // None may leave a half-defined conic, so the run ends with NoConic.
  conic.SetPConicsDefinition(nullptr, nullptr, {}, nullptr, nullptr, nullptr);
  conic.SetPConicsDefinition(nullptr, 0.5, nullptr, nullptr);
  conic.SetPConicsDefinition(nullptr, VekMathPoint2D(), nullptr, nullptr);
  conic.SetPConicsDefinition(nullptr, VekMathVector2D(), 0, nullptr, nullptr);
  conic.SetPConicsDefinition(nullptr, nullptr);
  EXPECT_EQ(conic.Run(), VekConicsAsNurbsComputation::NoConic);
  VekCrvLengths(c, m.line).GetCurveParamFromLength(1, 2, nullptr);
  VekParallelConnectTool(c, 1, nullptr, nullptr, 1, 0).GetEndSurface(nullptr);
}

// Numbers and limits that name nothing there are refused where they would read or write other memory.
TEST(CallersInputs, NumbersOutOfRangeAreRefused) {
  Model m;
  VekPCurve* const line = m.f->CreatePLine(m.tube->CreateParam(1, 1), m.tube->CreateParam(5, 9), m.tube);
  const VekCrvLimits part = line->GetLimits();
  const auto offset = Own(CreatePCurvesOffset(m.f, m.newest, nullptr, line, nullptr, part, part, 0, 1));
  const auto meeting = Own(VekCreateIntersection(m.f, m.newest, m.line, m.tube, VekSkillUnrun));
  const auto near = Own(VekCreateDistance(m.f, m.newest, m.sheet, m.tube, VekAbsoluteMinDist, VekSkillUnrun));
  VekExtrapolSurfacesForOffset extension(m.f, m.newest, nullptr, part, m.tube, m.tube, 1, 1);
  VekDraftSurfaceTool draft{VekSimpleDraftSurfaceCreationData()};
  VekContourPCurves chains(VekGetDefaultTolerance());
  VekSurface* const fence = m.f->CreateTabulatedCylinder(m.wave, m.wave->GetLimits(), VekMathDirection(0, 0, 1), -5, 5);
  const VekTritangentFilletTool between(m.newest);
  int sides;
  // Each call gets -1 and 99. Two of them ignore the number, because their input is wrong as it
  // stands: a set with 2 numbers per point where a curve and a surface meet, which takes 3
  // parameters, and the limits of the tube given for the sheet.
  const std::function<void(int)> calls[] = {
      [&](int i) { offset->SetConstraintsAtExtremities({}, {}, static_cast<short>(i), nullptr, nullptr); },
      [&](int) { meeting->SetAdmissibleInit(VekMathSetOfPointsND(2)); },
      [&](int) { near->SetLimits(m.sheet, m.tube->GetLimits()); },
      [&](int i) { extension.SetLimits(i, m.tube->GetLimits(), 0); },
      [&](int i) { extension.GetDiagnosticForSurface(i, sides); },
      [&](int i) { draft.SetEnd(i, {}, {}, 1); },
      [&](int i) { VekGeoOctreeSolver::GetLightLine(i); },
      [&](int i) { chains.SetOpened(i); },
      [&](int i) { chains.GetList(i, sides); },
      [&](int i) {  // no number at either end
        const double none = std::nan("");
        // With -1 the first parameter runs from not a number to 90, with 99 it runs from 0 to not
        // a number. Thus each end is missing once, while the second parameter keeps its good range
        // from 0 to 5.
        const VekSurLimits limits(i < 0 ? none : 0, 0, i < 0 ? 90 : none, 5, fence->GetParamReference());
        Own(CreateTritangentConnectStartInPlane3D(m.f, m.newest, fence, 1, limits, m.tube, 1, m.tube->GetLimits(),
                                                  m.sphere, 1, m.sphere->GetLimits(), VekMathPoint(), &between))
            ->Run();
      },
  };
  // Every pair must throw, so a call that accepts one of the two numbers fails alone and is named
  // by its index. Any error derived from VekError will do.
  for (const auto& call : calls)
    for (const int i : {-1, 99}) EXPECT_THROW(call(i), VekError::ThrowSmartPtr) << &call - calls;
}

// All arguments are null at once, and still the error has to speak of the surface. This fixes the
// order of the tests in both makers: a check for the container or the curve placed before the one
// for the surface would change the message.
TEST(CallersInputs, ProjectionsNameAMissingSurfaceFirst) {
  // Typed null pointers, so that the compiler can choose among the overloads of the makers; a bare
  // nullptr would fit several kinds of geometry.
  const VekCurve* const curve = nullptr;
  const VekSurface* const surface = nullptr;
  const std::function<void()> calls[] = {
      [&] { VekCreateProjection(nullptr, nullptr, curve, nullptr, surface, nullptr, nullptr, VekSkillUnrun); },
      [&] { VekCreateProjectionInDirectionPtSur(nullptr, nullptr, nullptr, nullptr, surface); },
  };
  for (const auto& call : calls) {
    // The guard runs the call and hands back the error that it raised, or null if there was none.
    // The text of the parameter is read before the error is flushed.
    VekError* error = VekGuard(call);
    ASSERT_TRUE(error);
    EXPECT_STREQ(error->GetParameter(2), "VekSurface");
    Flush(error);
  }
}

TEST(CallersInputs, ContainersMayBeMissing) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  const VekSurParam on = m.tube->GetLimits().GetLow(), two[2] = {on, on};
  const VekSurface* const face = m.tube;
  EXPECT_EQ(VekCreateConcatenateEdgeCurves(nullptr, c), nullptr);
  EXPECT_EQ(VekCreateTangentSurSurSingular(nullptr, c, m.tube, on, m.sphere, on), nullptr);
  EXPECT_EQ(VekCreateIntersectionVertexSur(nullptr, c, 1, &face, two, m.sphere), nullptr);
  // The container is there this time and the last surface is missing, with the same result. The
  // other arguments are the same as in the call before.
  EXPECT_EQ(VekCreateIntersectionVertexSur(m.f, c, 1, &face, two, nullptr), nullptr);
  EXPECT_EQ(VekCreateBreakPCurveImport(c, nullptr, nullptr), nullptr);

  // Or be taken away from an operator, also from one that has run.
  VekCrvLimits range = m.line->GetLimits();
  // This operator has run and holds a result, while the next one has not run at all. Both then
  // lose their container, so the case with something to hand out and the case with nothing to
  // start from are covered.
  const auto shape = Own(VekCreateCurveToCanonic(m.f, c, m.line, range, nullptr, VekSkillRunNow));
  const auto laid = Own(VekCreateLayDownCrvSur(m.f, c, m.line, range, m.sheet, m.sheet->GetLimits(), VekSkillUnrun));
  shape->DefineFactory(nullptr), laid->DefineFactory(nullptr);
  // Asked twice: first for the result of the run that still had a container, then after a run
  // without one. Neither may hand out a curve, since there is no container to put it in.
  EXPECT_EQ(shape->GetResult(range), nullptr);
  shape->Run();
  EXPECT_EQ(shape->GetResult(range), nullptr);
  EXPECT_EQ(laid->Run(), 0);
}

// As if nothing was given.
TEST(CallersInputs, KnotsAndLimitsMayBeEmpty) {
  Model m;
  // Has a degree but no knots. The approximation must ignore it and choose its own knots, so a
  // curve is still expected afterwards.
  const VekKnotVector none(3);
  const auto spline = Own(VekCreateFrFApproxCurve(m.f, m.newest, m.wave, m.wave->GetLimits(), 1e-2, 1, VekSkillUnrun));
  spline->SetKnotVector(&none, 0), spline->Run();
  EXPECT_NE(spline->GetCurve(), nullptr);
  double threshold;
  // The domain is empty, but the place asked about lies on the tube. Nothing is checked except
  // that the call returns.
  VekMaxOffset(m.f, m.newest, m.tube, VekSurLimits()).LocalMaxOffset(m.tube->GetLimits().GetLow(), 1, threshold);
}

// Tools that are meant for the same supports in another order.
TEST(CallersInputs, ToolsWorkBetweenTheirOwnSupports) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  const VekMathVector up(0, 0, 1);
  VekDraftBothSidesTool drafts(c, up, -up, 0.1, 0.1, VekDraftBothSidesTool::Ideal, 0.1);
  VekSweepCircleTool circle(4);
  // Fetches the interface of a tool, expects the maker to throw and gives the interface back.
  // EXPECT_THROW goes on after a failure, so the release is reached in either case. The makers run
  // at once, so the error may come from the making or from the run.
  const auto use = [](VekConnectTool& tool, const std::function<void(VekIPGMConnectTool*)>& make) {
    auto* const interface = static_cast<VekIPGMConnectTool*>(
        VekOzmItfProtectedServices::QueryInterface(&tool, IID_VekIPGMConnectTool, VekOzmItfKeep));
    EXPECT_THROW(make(interface), VekError::ThrowSmartPtr);
    interface->Release();
  };
  use(drafts,
      [&](VekIPGMConnectTool* tool) { Own(CreateConnect(m.f, c, m.tube, m.line, m.wave, tool, VekSkillRunNow)); });
  // Edge curves that stand on curves in space and not on a surface. The blend gets them without
  // parameter curves, and the tube as the only support.
  VekEdgeCurve* const edges[] = {VekGeoFactoryProtected::GetFactoryProtectedInterface(m.f)->CreateSimCurve(m.line),
                                 VekGeoFactoryProtected::GetFactoryProtectedInterface(m.f)->CreateSimCurve(m.wave)};
  use(circle, [&](VekIPGMConnectTool* tool) {
    Own(CreateConnect(m.f, c, edges[0], nullptr, 0, 0, nullptr, 0, 0, 0, edges[1], nullptr, 0, 0, nullptr, 0, 0, 0,
                      m.tube, tool, VekSkillRunNow));
  });
}

// What an operator had made before an error is removed again.
TEST(CallersInputs, NothingStaysAfterAnError) {
  Model m;
  VekSoftwareConfiguration* const c = m.newest;
  VekPCurve* const line = m.f->CreatePLine(m.tube->CreateParam(1, 1), m.tube->CreateParam(5, 9), m.tube);
  // The second limits reach to 1e9, far past the end of the line, so an offset along them cannot
  // succeed.
  const VekCrvLimits part = line->GetLimits(), far(0, 1e9, line->GetParamReference());
  VekPlane* const plane = m.f->CreatePlane(VekMathPlane());
  const VekPCurve* const ring = m.f->CreatePCircle(5, plane->CreateParam(0, 0), 0, Vek2PI, plane);
  // The circle has a period of about 6.28, so the stretch up to 1e12 goes round some 160 billion
  // times. An attempt to follow it step by step would not end in reasonable time, hence an error
  // is expected.
  const VekCrvParam turns[] = {ring->CreateParam(0), ring->CreateParam(1e12)};
  VekMathSetOfPointsND points(3);
  // Adds (0, 0, 0), (10, 100, 0) and (20, 400, 0), and then a point that is not a number. The bad
  // point comes last, so it is not enough to look at the beginning of the set.
  for (const double x : {0., 10., 20., std::nan("")}) {
    const double place[] = {x, x * x, 0};
    points.AddPoint(place);
  }
  VekMathGridOfPoints poles(5, 5);
  // The index is split into row i / 5 and column i % 5, but the position uses only the row: i = 7
  // is row 1, column 2, at x = 10. All poles of a row coincide, so the surface shrinks to a
  // segment from x = 0 to x = 40.
  for (int i = 0; i < 25; ++i) poles(i / 5, i % 5) = VekMathPoint(i / 5 * 10, 0, 0);
  VekSurface* const thread = m.f->CreateNurbsSurface(Model::Knots(3, 2), Model::Knots(3, 2), 0, poles, nullptr);
  // One corner is moved far out after the first surface has been made from the grid. The second
  // surface keeps the other 24 poles and runs off towards 1e13.
  poles(4, 4) = VekMathPoint(0, 1e13, 1e13);
  VekSurface* const outside = m.f->CreateNurbsSurface(Model::Knots(3, 2), Model::Knots(3, 2), 0, poles, nullptr);
  const std::function<void()> calls[] = {
      [&] { Own(VekCreateIntersection(m.f, c, thread, m.sheet, VekSkillRunNow)); },
      [&] { Own(VekCreateIntersection(m.f, c, outside, plane, VekSkillRunNow)); },
      [&] { Own(VekCreateOffsetPCurve(m.f, c, line, far, m.tube, VekSkillUnrun))->Run(); },
      [&] { Own(CreatePCurvesOffset(m.f, c, nullptr, line, nullptr, part, part, 0, 1e9))->Run(); },
      [&] { Own(CreateProfileRecognizer(m.f, c, &points))->Run(); },
      [&] { Own(VekCreateOrientationLoop(m.f, c, 1, &ring, turns, turns + 1))->Run(); },  // round and round
  };
  // Counted once, after all inputs exist. Each call is compared with this number, so whatever a
  // failed operator had already put into the container must be gone when the error arrives.
  const int objects = m.f->GetNumberOfObjects(0, 1);
  for (const auto& call : calls) {
    EXPECT_THROW(call(), VekError::ThrowSmartPtr) << &call - calls;
    EXPECT_EQ(m.f->GetNumberOfObjects(0, 1), objects) << &call - calls;
  }
  // A second container that does not hold the tube or the line. The operator is asked to work in
  // it on geometry of the first one, which must fail and must also give back any use of the tube
  // that it had registered.
  VekGeoFactory* const other = VekCreateOzmContainer();
  const int uses = m.tube->GetUseCount();
  EXPECT_THROW(CreateGeoPreTransformation(other, m.tube, 1, &line, &part, nullptr, VekSkillRunNow),
               VekError::ThrowSmartPtr);
  EXPECT_EQ(m.tube->GetUseCount(), uses);
  // Closed by hand, since no Model owns it, and only after the use count has been compared.
  VekCloseOzmContainer(other);
}

// What an operator removes after its run stands on the surface, and takes an implicit basis with it that nothing uses.
TEST(CallersInputs, ImplicitSurfacesOutliveTheirOperators) {
  Model m;
  VekLine* const line = m.f->CreateLine(VekMathPoint(30, 0, 0), VekMathPoint(32, 0, 30));
  // The surface comes from the implicit factory, while the line under it is an ordinary object of
  // the container. The state must still be 0 after an operator on this surface has run and been
  // deleted, which happens at the semicolon of each of the two calls below.
  VekSurface* const surface = m.f->GetImplicitFactory()->CreateTabulatedCylinder(
      line, line->GetLimits(), VekMathDirection(VekMathVector(0, 1, 0)), -5, 5);
  Own(VekCreateCheckSurface(m.f, m.newest, surface))->Run();
  EXPECT_EQ(surface->GetState(), 0u);
  Own(VekCreateOffsetOperator(m.f, m.newest, surface, 3))->Run();
  EXPECT_EQ(surface->GetState(), 0u);
}

// Operators remove what they did not hand out. By then, another model may have taken the place of a closed one.
TEST(CallersInputs, OperatorsMayOutliveTheirModel) {
  using Operators = std::vector<std::shared_ptr<VekOzmOperator>>;
  // Leaves behind operators that still hold geometry nobody asked for. The shared pointers keep
  // the type with which each operator was created, so they delete it correctly although the list
  // only knows the base class.
  const auto work = [](const Model& m) {
    VekSurface* const plane = m.f->CreatePlane(VekMathPlane());
    const VekPCurve* const ring = m.f->CreatePCircle(20, plane->CreateParam(0, 0), plane);
    Operators done;
    // Kept as a separate pointer because the list gives back only the base type, which has no
    // GetPResult. The list owns the operator from the next line on.
    auto* const recognised = VekCreateCurveToCanonic(m.f, m.newest, ring, ring->GetLimits(), plane, VekSkillRunNow);
    done.emplace_back(recognised);
    int orientation;
    VekCrvLimits limits;
    recognised->GetPResult(orientation, limits);  // but not the circle in space
    // The cast selects the intersection of a curve with a surface. Its result is never fetched, so
    // the operator has to remove it itself.
    done.emplace_back(VekCreateIntersection(m.f, m.newest, static_cast<const VekCurve*>(ring), plane, VekSkillRunNow));
    const VekMathVector down(0, 0, -1);
    const VekMathSetOfPoints points(1);
    done.emplace_back(VekCreateProjectionInDirectionPtSur(m.f, m.newest, &down, &points, m.sheet));
    done.back()->Run();
    return done;
  };
  // Declared outside the block, so that these operators are still alive after their model has been
  // closed at the end of it.
  Operators late;
  {
    const Model closed;
    late = work(closed);
  }
  // Made only after the first container is gone, so it may get the same address. The same steps
  // then fill it with matching objects, which makes it easy to mistake for the closed one.
  const Model m;
  const Operators own = work(m);
  const int objects = m.f->GetNumberOfObjects(0, 1);
  // Destroys the operators of the closed model. They must notice that their container is gone and
  // leave the new one alone; if they went by address or by number alone, they could remove objects
  // of m, and the count would drop.
  late.clear();
  EXPECT_EQ(m.f->GetNumberOfObjects(0, 1), objects);
}
