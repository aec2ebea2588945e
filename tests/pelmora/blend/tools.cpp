// Tools that say which blend is wanted.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "RunElsewhere.h"
#include "TestModel.h"
#include "VekCompositeLaw.h"
#include "VekCylinder.h"
#include "VekError.h"
#include "VekExtOzmReplay.h"
#include "VekIPGMConnectTool.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathFunctionRN.h"
#include "VekMathPlane.h"
#include "VekMathPolynomX.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekSplineLaw.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekDraftBothSidesTool.h"
#include "pelmora/blend/VekFilletR1R2Tool.h"
#include "pelmora/blend/VekHoldCurveCircleFilletTool.h"
#include "pelmora/blend/VekHoldCurveFilletTool.h"
#include "pelmora/blend/VekSweepCircleTool.h"
#include "pelmora/blend/VekSweepSegmentTool.h"
#include "pelmora/blend/VekTritangentFilletTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletD1D2Tool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/blend/VekVariableSweepCircleTool.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// What a driver records of its tool, read back.
struct ReplayedTool {
  // The tool is saved through the recorder that IsRecordable hands out, then loaded again from a
  // copy of the written bytes. The recorder is released once the save is done. The load may give
  // null, which the destructor and Get both check for.
  explicit ReplayedTool(VekConnectTool& tool) {
    VekOzmStream out;
    short level, version;
    VekExtOzmReplay* const recorder = tool.IsRecordable(level, version);
    recorder->VekSaveOzmReplay(&tool, out, 999, 1, 0, nullptr);
    recorder->Release();
    bytes.resize(out.GetLength());
    out.GetMemoryCopy(bytes.data(), bytes.size());
    in = std::make_unique<VekOzmStream>(bytes.data(), bytes.size());
    replay = VekExtOzmReplay::VekLoadOzmReplay(*in);
  }
  // The factory is read from the stream while the stream still exists, and the replay is released
  // before the container is closed. Either may be null and is then passed over.
  ~ReplayedTool() {
    VekGeoFactory* const container = in->GetFactory();
    if (replay) replay->Release();
    if (container) VekCloseOzmContainer(container);
  }
  // Gives null both when the load failed and when the loaded operator is not of the asked type.
  // Asking for VekConnectTool therefore tests just that some connect tool came back. The pointer
  // is borrowed from the replay, so callers must not delete it or keep it longer than this object.
  template <class Tool>
  const Tool* Get() const {
    return replay ? dynamic_cast<const Tool*>(replay->GetOperator()) : nullptr;
  }
  // Pairs the original with its replayed twin so that one loop can put the same expectations to
  // both. The second entry is whatever Get returns, null included.
  template <class Tool>
  std::vector<const Tool*> With(const Tool& original) const {
    return {&original, Get<Tool>()};
  }

  // Members are destroyed in reverse order, so this buffer outlives the stream that was opened on
  // it.
  std::vector<char> bytes;
  std::unique_ptr<VekOzmStream> in;
  VekExtOzmReplay* replay;
};

// Flattens a tool into numbers that can be compared with ==: its type first, then the sizes its
// class offers. The casts are independent tests, not an else chain, so a class deriving from two
// of those named would add both sets. A constant fillet of radius 7 gives {1, 7}; a segment sweep
// matches none of them and gives its type alone, {13}.
std::vector<double> Describe(const VekConnectTool& tool) {
  std::vector<double> values = {double(tool.GetType())};
  // The fold over the comma appends its arguments from left to right, so the order of each call is
  // the order in the vector. Flags and enumerators are turned into doubles on the way.
  const auto add = [&](auto... more) { (values.push_back(double(more)), ...); };
  if (auto* t = dynamic_cast<const VekConstantFilletTool*>(&tool)) add(t->GetRadius());
  if (auto* t = dynamic_cast<const VekChordalFilletTool*>(&tool)) add(t->GetChord());
  if (auto* t = dynamic_cast<const VekFilletR1R2Tool*>(&tool)) add(t->GetRadius1(), t->GetRadius2());
  if (auto* t = dynamic_cast<const VekSweepCircleTool*>(&tool)) add(t->GetRadius());
  if (auto* t = dynamic_cast<const VekTritangentFilletTool*>(&tool)) add(t->IsDoubleCircleProfileSet());
  if (auto* t = dynamic_cast<const VekChamferTool*>(&tool))
    add(t->GetFirstValue(), t->GetSecondValue(), t->GetBadShapeStatus(), t->GetStatusOfApproxChamferMode());
  // Just enough coordinates are taken to tell the two directions apart: with (1, 2, 0) and (0, 0,
  // 1) they add 1, 2, 1. Then come the mixing type, the smoothing, and the lower and upper ends of
  // the alpha and beta limits.
  if (auto* t = dynamic_cast<const VekDraftBothSidesTool*>(&tool)) {
    VekMathVector first, second;
    t->GetDirections(first, second);
    add(first.GetX(), first.GetY(), second.GetZ(), t->GetMixingFunctionType(), t->GetSmoothParameter());
    for (const VekMathInterval& limits : {t->GetAlphaLimits(), t->GetBetaLimits()})
      add(limits.GetMin(), limits.GetMax());
  }
  return values;
}

}  // namespace

TEST(BlendTools, TheCreationConfigurationServesOneToolOfItsThread) {
  TestModel model;
  VekConnectToolSetCreationConfig(model.newest);
  // The other thread is joined before a tool is made on this one. Its chamfer must see no
  // configuration, and must not use up the one waiting here.
  std::thread([] { EXPECT_EQ(VekChamferTool().GetSoftwareConfiguration(), nullptr); }).join();
  // The order of declaration matters: first is constructed first and takes the configuration,
  // which leaves null for second.
  const VekChamferTool first, second;
  EXPECT_EQ(first.GetSoftwareConfiguration(), model.newest);
  EXPECT_EQ(second.GetSoftwareConfiguration(), nullptr);
}

TEST(BlendTools, FixedSizesComeBackFromRecords) {
  VekChamferTool chamfer(nullptr, 2, 0.5, VekChamferD1A1ToolType);
  chamfer.SetBadShapeStaus(true);
  chamfer.SetApproxChamferMode();
  VekChordalFilletTool chordal(3);
  // The two section setters are called in turn to show that the later one decides the type, 2,
  // while the conic parameter 0.3 from the earlier one stays readable.
  chordal.SetConicalSection(0.3);
  chordal.SetG2Section();
  EXPECT_EQ(chordal.GetSectionType(), 2);
  EXPECT_EQ(chordal.GetConicParameter(), 0.3);
  VekTritangentFilletTool tritangent(nullptr);
  tritangent.SetDoubleCircleProfile();
  VekConstantFilletTool constant(7);
  VekFilletR1R2Tool twoRadii(nullptr, 4, 5);
  VekSweepCircleTool circle(6);
  VekSweepSegmentTool segment;
  VekHoldCurveFilletTool hold(nullptr);
  const VekMathVector x(1, 2, 0), z(0, 0, 1);
  using Draft = VekDraftBothSidesTool;
  // The same angles and smoothing go into the modes on purpose. Ideal keeps the smoothing 5 and
  // starts its limits at the angles, -0.2 and 0.3. The master and slave modes report a smoothing
  // of 0.1 whatever was passed, and start their limits at 0. The sign of an angle says to which
  // side its limits reach.
  Draft ideal(nullptr, x, z, -0.2, 0.3, Draft::Ideal, 5), slave0(nullptr, x, z, -0.2, 0.3, Draft::MasterSlave0, 5),
      slave1(nullptr, x, z, 0.1, 0.3, Draft::MasterSlave1, 5);
  // The far end of the drafts' angle limits, short of VekPIBY2 itself.
  const double steepest = 0.9 * VekPIBY2;
  // The values stand in the order Describe writes them, and are compared exactly, with no
  // tolerance. The tools are held by reference, so they have to be declared before this table and
  // be non-const.
  const struct {
    VekConnectTool& tool;
    std::vector<double> values;
    int dimensions[3];  // between curve and surface, surfaces, curves
    bool hasSection;
  } cases[] = {
      {constant, {1, 7}, {13, 14, 12}, true},
      {chordal, {23, 3}, {14, 14, 14}, true},
      {twoRadii, {22, 4, 5}, {16, 16, 16}, false},
      {circle, {14, 6}, {14, 14, 14}, false},
      {segment, {13}, {13, 14, 0}, false},
      {hold, {30}, {0, 0, 0}, true},
      {tritangent, {27, 1}, {18, 18, 18}, false},
      {chamfer, {4, 2, 0.5, 1, 1}, {0, 10, 9}, false},
      {ideal, {20, 1, 2, 1, 2, 5, -steepest, -0.2, 0.3, steepest}, {17, 17, 15}, false},
      {slave0, {20, 1, 2, 1, 0, 0.1, -steepest, 0, 0, steepest}, {17, 17, 15}, false},
      {slave1, {20, 1, 2, 1, 1, 0.1, 0, steepest, 0, steepest}, {17, 17, 15}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.tool.GetOperatorId()->ConvertToChar());
    EXPECT_EQ(Describe(c.tool), c.values);
    // The original was described first, so a mismatch there points to the constructor or getters,
    // and one after this line to the record. The assertion that follows ends the whole test on a
    // failed load, leaving the later cases unrun.
    const ReplayedTool replayed(c.tool);
    ASSERT_NE(replayed.Get<VekConnectTool>(), nullptr);
    EXPECT_EQ(Describe(*replayed.Get<VekConnectTool>()), c.values);
    int i = 0;
    // The order of these cutter types must match the order of the dimensions in the table, since i
    // simply counts along.
    for (const auto type : {VekConnectTool::CutterCrvSur, VekConnectTool::CutterSurSur, VekConnectTool::CutterCrvCrv})
      EXPECT_EQ(c.tool.GetCutterDimension(type), c.dimensions[i++]);
    // The section is asked of the replayed tool: the chordal fillet, set to type 2 above, comes
    // back as 0, so the section does not travel with the record. Tools without a section must
    // throw instead of giving a default.
    if (c.hasSection)
      EXPECT_EQ(replayed.Get<VekConnectTool>()->GetSectionType(), 0);
    else
      EXPECT_THROW(c.tool.GetSectionType(), VekError::ThrowSmartPtr);
  }
}

// Tools without sizes are what they are at every scale, and nothing is said of it.
TEST(BlendTools, WithoutSizesAreReplayedAtEveryScale) {
  // The scaled replay is started through RunElsewhere with its own settings, and 0 is the result
  // that counts as success. The name given here must stay the same as that of the test below.
  EXPECT_EQ(RunElsewhere("VekOzmDebug=1 OzmScaleValue=100", "BlendToolsElsewhere.DISABLED_Scaled"), 0);
}

// The DISABLED_ prefix keeps googletest from running this in an ordinary run, where the settings
// it relies on would not be given.
TEST(BlendToolsElsewhere, DISABLED_Scaled) {
  VekTritangentFilletTool tritangent(nullptr);
  VekHoldCurveFilletTool hold(nullptr);
  VekSweepSegmentTool segment;
  testing::internal::CaptureStdout();
  // The temporary ReplayedTool lives until the end of the full expression, so the pointer from Get
  // is still good when it is compared.
  for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&tritangent, &hold, &segment})
    EXPECT_NE(ReplayedTool(*tool).Get<VekConnectTool>(), nullptr);
  // Text still held in the library's own buffer would escape the search below, so it is flushed
  // before the capture ends.
  VekOzmOutput::GetOut().Flush();
  EXPECT_EQ(testing::internal::GetCapturedStdout().find("XScaleKO"), std::string::npos);
}

// The ideal mixing is zero where the product of what both angles have more than they need, softened by distances, is
// the square of the smoothing. Its gradient is that of its values.
TEST(BlendTools, DraftsMixTheirAngles) {
  TestModel model;
  VekSurface *const sphere = model.factory->CreateSphere(VekMathAxis(), 5),
                    *const cylinder = model.factory->CreateCylinder(VekMathAxis(), 2, 0, 9, 0, 6),
                    *const plane = model.factory->CreatePlane(VekMathPlane());
  VekCurve *const line = model.factory->CreateLine(VekMathPoint(1, 2, 3), VekMathPoint(4, 6, 8)),
                  *const across = model.factory->CreateLine(VekMathPoint(0, 2, 0), VekMathPoint(4, 0, 8));
  VekGeometry* const surfaces[3] = {sphere, cylinder, plane};
  using Draft = VekDraftBothSidesTool;
  const VekMathVector z(0, 0, 1);
  const Draft ideal(model.newest, z, z, 0.1, 0.2, Draft::Ideal, 0.5),
      slave(model.newest, z, z, 0.1, 0.2, Draft::MasterSlave1, 0);
  // CreateMixingFunction hands over ownership, hence the unique_ptr. The slave function has to
  // stay last, because the final check recognises it by its index.
  const std::unique_ptr<VekMathFunctionRN> functions[3] = {
      std::unique_ptr<VekMathFunctionRN>(ideal.CreateMixingFunction(surfaces)),
      std::unique_ptr<VekMathFunctionRN>(ideal.CreateMixingFunction(line, across, plane)),
      std::unique_ptr<VekMathFunctionRN>(slave.CreateMixingFunction(surfaces))};
  // Between two curves a master and slave draft has no mixing function, whereas the ideal one
  // above does.
  EXPECT_EQ(slave.CreateMixingFunction(line, across, plane), nullptr);
  const double start[8] = {0.4, 0.5, 1.5, 1, 2, 3, -1, 2};
  for (const auto& function : functions) {
    SCOPED_TRACE(function->IsA());
    const int n = function->GetNumberOfVariables();
    // Room for eight variables, as many as start holds; a function with more would overrun these
    // arrays.
    double x[8], gradient[8];
    std::copy_n(start, 8, x);
    function->Eval(x, 3, nullptr, gradient, nullptr);
    for (int k = 0; k < n; ++k) {
      constexpr double kStep = 1e-5;
      x[k] = start[k] + kStep;
      const double above = function->Eval(x);
      x[k] = start[k] - kStep;
      // A central difference: one variable is moved by 1e-5 to either side while the others stay
      // at start. Its truncation error goes with the square of the step, about 1e-10, which leaves
      // the tolerance of 1e-7 ample room.
      EXPECT_NEAR((above - function->Eval(x)) / (2 * kStep), gradient[k], 1e-7) << k;
      // Put back exactly, so that steps do not pile up and the check after the loop starts from
      // the same point.
      x[k] = start[k];
    }
    // With the first angle at its least, 0.1, it has nothing to spare and the product vanishes.
    // What is left of the ideal mixing is minus the square of the smoothing, -0.5 * 0.5 = -0.25.
    // The slave mixing is zero there.
    x[0] = 0.1;  // the least
    EXPECT_NEAR(function->Eval(x), function == functions[2] ? 0 : -0.25, 1e-12);
  }
}

// --- Laws along a spine

namespace {

// Adds law builders and a straight spine along x to the model. The base is constructed before the
// spine's initialiser runs, so the factory is ready for it.
struct LawModel : TestModel {
  using TestModel::TestModel;
  // The count is taken from params alone, so values must hold at least as many entries.
  VekLaw* Spline(const std::vector<double>& params, const std::vector<double>& values) {
    return factory->CreateSplineLaw(static_cast<int>(params.size()), params.data(), values.data());
  }
  // Takes one more parameter than polynomials, since the parameters bound the pieces. Coefficients
  // run from the constant term upwards and count from the start of their own piece: {1, 2} over 0
  // to 0.5 ends at 1 + 2 * 0.5 = 2, where {2, 0, 1} begins.
  VekCompositeLaw* Composite(const std::vector<double>& params, const std::vector<std::vector<double>>& polynomials) {
    // Owns the polynomials until return, while the factory is handed plain pointers to them. Both
    // vectors must therefore stay alive across the call.
    std::vector<std::unique_ptr<VekMathFunctionX>> pieces;
    std::vector<VekMathFunctionX*> borrowed;
    for (const std::vector<double>& c : polynomials) {
      pieces.push_back(std::make_unique<VekMathPolynomX>(static_cast<int>(c.size()) - 1, c.data()));
      borrowed.push_back(pieces.back().get());
    }
    return factory->CreateCompositeLaw(static_cast<int>(borrowed.size()), params.data(), borrowed.data());
  }
  VekCurve* const spine = factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(10 * s, 0, 0));
};

// The chain rule, from the laws' own values.
void ExpectComposed(const VekMathFunctionX* function, const VekLaw& value, const VekLaw& mapping) {
  // A failed assertion returns from this helper alone; the calling test goes on.
  ASSERT_NE(function, nullptr);
  // Samples run 0.1, 0.8 and so on to about 9.9, inside the spine's 0 to 10.
  for (double t = 0.1; t < 10; t += 0.7) {
    // With w = m(t), the first derivative is v'(w) m'(t) and the second is v''(w) m'(t)^2 + v'(w)
    // m''(t). A curved mapping is needed for the last term to count, which is why the spline
    // mapping is used too.
    const double w = mapping.Eval(t), slope = mapping.EvalFirstDeriv(t);
    EXPECT_DOUBLE_EQ(function->Eval(t), value.Eval(w));
    EXPECT_NEAR(function->EvalFirstDeriv(t), value.EvalFirstDeriv(w) * slope, 1e-12);
    EXPECT_NEAR(function->EvalSecondDeriv(t),
                value.EvalSecondDeriv(w) * slope * slope + value.EvalFirstDeriv(w) * mapping.EvalSecondDeriv(t), 1e-12);
  }
}

}  // namespace

TEST(BlendTools, SizesVaryAsTheirLawsSay) {
  LawModel model;
  // Sizes are laws over 0 to 1, and a mapping carries the spine parameter, 0 to 10, into that
  // range.
  VekLaw *const size = model.Spline({0, 0.3, 1}, {1, 4, 2}), *const mapping = model.Spline({0, 4, 10}, {0, 0.6, 1});
  // The two distances get different laws and opposite mappings, so swapping them would show. The
  // second mapping, 1 - 0.1 t, runs backwards: at t = 0 the second size is 3 + 1 = 4, and at t =
  // 10 it is 3.
  VekCompositeLaw *const size1 = model.Composite({0, 0.5, 1}, {{1, 2}, {2, 0, 1}}),
                         *const size2 = model.Composite({0, 1}, {{3, 0, 0, 1}}),
                         *const mapping1 = model.Composite({0, 10}, {{0, 0.1}}),
                         *const mapping2 = model.Composite({0, 10}, {{1, -0.1}});
  // Runs along y while the model's spine runs along x, so that the two can be told apart after a
  // replay.
  VekCurve* const other = model.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(0, 10, 0));
  VekVariableFilletTool fillet(nullptr, model.spine, size, mapping);
  fillet.SetContinuityMode(VekVariableFilletTool::G1);
  VekVariableChordalFilletTool chordal(nullptr, model.spine, size, mapping);
  VekVariableCircleFilletTool circle(nullptr, other, model.spine, size, mapping);
  VekVariableSweepCircleTool sweep(nullptr, model.spine, size, mapping);
  VekVariableFilletD1D2Tool distances(nullptr, model.spine, size1, size2, mapping1, mapping2, nullptr);
  VekHoldCurveCircleFilletTool hold(nullptr, other);

  // These must live to the end of the test, because the loops below use pointers into them.
  const ReplayedTool fillet2(fillet), chordal2(chordal), circle2(circle), sweep2(sweep), distances2(distances),
      hold2(hold);
  for (const auto* tool : fillet2.With(fillet)) {
    ExpectComposed(tool->GetRadiusFunction(), *size, *mapping);
    EXPECT_EQ(tool->GetContinuityMode(), VekVariableFilletTool::G1);
    EXPECT_EQ(tool->GetCutterDimension(VekConnectTool::CutterCrvSur), 17);
  }
  for (const auto* tool : chordal2.With(chordal)) ExpectComposed(tool->GetChordFunction(), *size, *mapping);
  for (const auto* tool : circle2.With(circle)) {
    ExpectComposed(tool->GetRadiusFunction(), *size, *mapping);
    // The circle's spine advances in y and the radius's in x, and the other coordinate is zero on
    // both. Exchanged spines would fail here.
    EXPECT_GT(tool->GetCircleSpine()->EvalPoint(tool->GetCircleSpine()->CreateParam(1)).GetY(), 0.5);
    EXPECT_GT(tool->GetRadiusSpine()->EvalPoint(tool->GetRadiusSpine()->CreateParam(1)).GetX(), 0.5);
  }
  for (const auto* tool : sweep2.With(sweep)) ExpectComposed(tool->GetRadiusFunction(), *size, *mapping);
  for (const auto* tool : distances2.With(distances)) {
    ExpectComposed(tool->GetDistanceFunction1(), *size1, *mapping1);
    ExpectComposed(tool->GetDistanceFunction2(), *size2, *mapping2);
  }
  ASSERT_NE(hold2.Get<VekHoldCurveCircleFilletTool>(), nullptr);
  EXPECT_EQ(hold2.Get<VekHoldCurveCircleFilletTool>()->GetCircleSpine()->GetType(), VekLine::kType);

  // With the second mapping missing, even the first distance, whose law and mapping are both
  // given, has no function.
  const VekVariableFilletD1D2Tool incomplete(nullptr, model.spine, size1, size2, mapping1, nullptr, nullptr);
  EXPECT_EQ(incomplete.GetDistanceFunction1(), nullptr);
  // Leaving out the mapping empties the tool as a whole: the spine that was passed is not kept
  // either.
  const VekVariableChordalFilletTool empty(nullptr, model.spine, size, nullptr);
  EXPECT_EQ(empty.GetSpine(), nullptr);
  EXPECT_EQ(empty.GetChordFunction(), nullptr);
}

// A radius that stands, grows, and stands again, along a spine in either sense, in models of every size.
TEST(BlendTools, ConstantStretchesOfAVariableRadiusAreFound) {
  for (const double s : {1e-2, 1., 100.})
    for (const bool isReversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << "scale " << s << (isReversed ? ", reversed" : ""));
      LawModel model(s);
      // Along the spine: constant to 2 s (or from 8 s), then growing, constant from 5 s to 7 s, falling.
      VekLaw* const radius = model.Composite({0, 0.2, 0.5, 0.7, 1}, {{s}, {s, 0, 10 * s}, {1.9 * s}, {1.9 * s, -s}});
      VekLaw* const mapping = isReversed ? model.factory->CreateLinearLaw(0, 1, 10 * s, 0)
                                         : model.factory->CreateLinearLaw(0, 0, 10 * s, 1);
      // Turns a place counted along the law, 0 to 10, into a spine parameter. Reversed, place 2
      // lies at 8 s.
      const auto at = [&](double t) { return isReversed ? (10 - t) * s : t * s; };
      VekVariableFilletTool tool(model.newest, model.spine, radius, mapping);
      VekVariableChordalFilletTool chordal(model.newest, model.spine, radius, mapping);

      VekRawColldouble places;
      VekRawCollint ranks;
      ASSERT_TRUE(tool.ComputeSpineParametersAtRadiusConstraints(places, ranks));
      ASSERT_EQ(places.Size(), 5);
      const double expected[] = {0, 2, 5, 7, 10};
      // These collections count from 1. Places ascend along the spine in both senses, while ranks
      // follow the law: reversed, the first place is 0 with rank 4, which is the law's end at 10.
      for (int k = 1; k <= 5; ++k) {
        const int rank = isReversed ? 5 - k : k - 1;
        EXPECT_EQ(ranks[k], rank);
        EXPECT_NEAR(places[k], at(expected[rank]), 1e-9 * s);
      }
      // The ends of a constant stretch, 2 and 5, count as constant themselves.
      for (const auto& [t, isConstant] :
           {std::pair(1., true), {2, true}, {3, false}, {5, true}, {6, true}, {8, false}}) {
        EXPECT_EQ(tool.IsToolConstantAtPoint(at(t)), isConstant) << t;
        EXPECT_EQ(chordal.IsToolConstantAtPoint(at(t)), isConstant) << t;
      }
      // Reversing swaps the ends, so they are sorted first. The call then widens both in place to
      // the whole stretch: from 5.5 and 6 to 5 and 7, or in spine parameters 3 s to 5 s when
      // reversed.
      double t0 = std::min(at(5.5), at(6)), t1 = std::max(at(5.5), at(6));
      EXPECT_TRUE(tool.IsToolConstantOnDomain(t0, t1));
      EXPECT_NEAR(t0, std::min(at(5), at(7)), 1e-9 * s);
      EXPECT_NEAR(t1, std::max(at(5), at(7)), 1e-9 * s);

      // Going from 1 to 6 ends inside the stretch from 5 to 7, so it is not missed; going from 4
      // to 8 jumps right over it. Reversed, the larger parameter comes first.
      EXPECT_FALSE(tool.CheckIfNoRadiusVariationAreaHasBeenSkipped(at(1), at(6)));
      EXPECT_TRUE(tool.CheckIfNoRadiusVariationAreaHasBeenSkipped(at(4), at(8)));
      int before, after;
      // Numbers of the places on either side, counted from 1, with 0 where there is none. A
      // parameter on a place gets that place twice. These are spine parameters, not passed through
      // at, and hold in both senses because the places are 0, 2, 5, 7, 10 or 0, 3, 5, 8, 10.
      const struct {
        double t;
        int before, after;
      } arcs[] = {{-1, 0, 1}, {0, 1, 1}, {1, 1, 2}, {9, 4, 5}, {11, 5, 0}};
      for (const auto& arc : arcs) {
        EXPECT_TRUE(tool.GetRadiusConstraintSpineParametersArc(arc.t * s, before, after));
        EXPECT_EQ(std::pair(before, after), std::pair(arc.before, arc.after)) << arc.t;
      }

      // A track over the whole spine, sampled at its middle alone.
      VekMathSetOfPointsND samples(1);
      // Halfway along the track is 5 s, a place in both senses. The four stretches between the
      // five places thus each lack a sample inside: 1 + 4 = 5.
      const double middle = 0.5;
      samples.AddPoint(&middle);
      tool.UpdateSamplingForQualityCheck(places, 0, s, 0, 10 * s, s, 0, 10, samples);
      EXPECT_EQ(samples.GetNumberOfPoints(), 5);  // 5 s is an end of two stretches, and inside none
    }
}

// Round a closed edge the radius is constant from 8 to 2.5, and its law begins and ends at its end.
TEST(BlendTools, ConstantStretchesRunOnRoundClosedLaws) {
  LawModel model;
  // The law spans one period, from 0.25 to 1.25. Equal values at 0.8 and 1.25 make the constant
  // part, which is 8 to 12.5 on the spine, or 8 to 10 and on from 0 to 2.5.
  const double params[] = {0.25, 0.5, 0.8, 1.25}, values[] = {1, 3, 1, 1};
  VekSplineLaw* const radius = model.factory->CreateSplineLaw(4, params, values);
  // Zero derivatives at the nodes keep the spline flat between the two equal values; otherwise the
  // hump of 3 could bend it there.
  for (int i = 0; i < 4; ++i) radius->SetFirstDeriv(i, 0), radius->SetSecondDeriv(i, 0);
  radius->SetClosed(1);
  // The mapping starts at 0, below the law's first parameter, so the stretch up to 2.5 is reached
  // just because the law is closed.
  VekVariableFilletTool tool(model.newest, model.spine, radius, model.factory->CreateLinearLaw(0, 0, 10, 1));
  for (const auto& [t, isConstant] : {std::pair(0., true), {1, true}, {2.5, true}, {4, false}, {8, true}, {9, true}}) {
    EXPECT_EQ(tool.IsToolConstantAtPoint(t), isConstant) << t;
    // Ties the expected answers to the radius itself, which is 1 on the constant part and more
    // than that at t = 4.
    EXPECT_EQ(std::fabs(tool.GetRadiusFunction()->Eval(t) - 1) < 1e-12, isConstant) << t;
  }
  double t0 = 1, t1 = 2;
  EXPECT_TRUE(tool.IsToolConstantOnDomain(t0, t1));
  EXPECT_NEAR(t1, 2.5, 1e-9);
}

// An interface outlives its tool, but makes no blend without it.
TEST(BlendTools, DeletedOnesAreMissing) {
  TestModel model;
  VekSurface* const floor = model.factory->CreatePlane(VekMathPlane());
  VekSurface* const wall = model.factory->CreatePlane(VekMathPlane(VekMathPoint(), VekMathVector(1, 0, 0)));
  auto tool = std::make_unique<VekConstantFilletTool>(model.newest, 5);
  // The query keeps a reference for the caller, which is what lets the interface be used after the
  // reset and obliges the test to release it at the end.
  auto* const itf = static_cast<VekIPGMConnectTool*>(
      VekOzmItfProtectedServices::QueryInterface(tool.get(), IID_VekIPGMConnectTool, VekOzmItfKeep));
  tool.reset();
  EXPECT_EQ(CreateConnect(model.factory, model.newest, floor, 1, wall, 1, itf, VekSkillUnrun), nullptr);
  itf->Release();
}
