// Blends that go on beyond their supports.
#include <gtest/gtest.h>

#include <cmath>

#include "BlendModel.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "TemporaryFolder.h"
#include "VekCircle.h"
#include "VekExtOzmReplay.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekOzmStream.h"
#include "VekPLine.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekDraftSurfaceComputer.h"
#include "pelmora/factories/BlendFactories.h"

namespace {

// A floor and a slope that rises along x, 100 long.
struct HillSide : BlendModel {
  using BlendModel::BlendModel;
  // Height at v = 0 (y = -60) is -36 + 14.4 = -21.6, at v = 1 it is 36 + 14.4 = 50.4, each give or
  // take 8 for the wave. The floor stays within 3 of zero, so the two surfaces cross along the
  // whole length.
  VekSurface* Slope(double from, double to) {
    return MakeSplineSurface(
        factory,
        [=, this](double u, double v) {
          const double x = from + (to - from) * u, y = 120 * v - 60;
          return VekMathPoint(x * s, y * s, (0.6 * y + 8 * std::sin(0.05 * x + 0.02 * y) + 0.004 * y * y) * s);
        },
        (to - from) * s, 120 * s);
  }
  // Both surfaces span x between the same kind of bounds, so different values of `to` make one end
  // before the other. Sizes are multiplied by `s` like the points, which lets the tests read
  // parameters as lengths from the surface's corner.
  VekSurface* Floor(double from, double to) {
    return MakeSplineSurface(
        factory,
        [=, this](double u, double v) {
          const double x = from + (to - from) * u, y = 200 * v - 100;
          return VekMathPoint(x * s, y * s, 3 * std::sin(0.03 * x) * std::cos(0.02 * y) * s);
        },
        (to - from) * s, 200 * s);
  }
};

}  // namespace

// The slope is too short at one end, the floor at the other.
TEST(ExtendedSupports, GrowWhereTheOtherOneGoesOn) {
  const struct {
    const char* name;
    // `isMarked[i]` belongs to support i: 0 is the floor, 1 the slope.
    bool isMarked[2], hasBoundary, inWorker;
    double scale;
    // The ball touches both supports at slightly different x, so even where both begin at x = 0
    // one contact gets to its border first. Marking that support hands the end over to the other
    // one.
    int from, to;  // the support whose border is the end
  } cases[] = {
      {"none", {false, false}, false, false, 1, 0, 1},   {"floor", {true, false}, false, false, 1, 1, 1},
      {"slope", {false, true}, false, false, 1, 0, 0},   {"both", {true, true}, false, false, 1, 1, 0},
      {"small", {true, true}, false, false, 1e-2, 1, 0}, {"no matter", {true, true}, true, false, 1, 1, 1},
      {"elsewhere", {true, true}, false, true, 1, 1, 0},
  };
  // The reference is made without any marks. Growing may add to this blend but must not lose a
  // part of it.
  HillSide plain;
  VekConstantFilletTool plainTool(plain.newest, 6);
  const BlendPiece wanted = plain.Blend({plain.Floor(0, 130), 1}, {plain.Slope(0, 100), 1}, plainTool).at(0);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    HillSide model(c.scale);
    // The supports belong to the factory of this round's model, so they are made anew for each
    // case.
    const BlendSupport supports[2] = {{model.Floor(0, 130), 1}, {model.Slope(0, 100), 1}};
    VekConstantFilletTool tool(model.newest, 6 * c.scale);
    std::unique_ptr<VekConnect> blend = model.Create(supports[0], supports[1], tool);
    // Marks have to be set before the blend runs, as the run decides how far the contacts may go.
    for (int i = 0; i < 2; ++i)
      if (c.isMarked[i]) blend->MarkSupport(i);
    VekSurface* const slope = supports[1].surface;
    // The boundary stands at u = 95, just before the slope's end at 100. The expected end is then
    // the slope's own border, although the slope is marked.
    if (c.hasBoundary)
      blend->AddSmoothBoundary(
          1, model.factory->CreatePLine(slope->CreateParam(95, 0), slope->CreateParam(95, 120), slope), nullptr, -1);
    if (c.inWorker) RunWithWorker(*blend);
    const std::vector<BlendPiece> made = model.Blend(std::move(blend));
    ASSERT_EQ(made.size(), 1u);
    ExpectRollingBall(made[0], supports[0], supports[1], 6 * c.scale);
    double ends[2][14];
    // The first four values of a row are the parameters on the supports, two for each. Index 2 * i
    // is therefore u on support i.
    made[0].piece->GetEndPoints(ends[0], ends[1]);
    EXPECT_NEAR(ends[0][2 * c.from], 0, 1e-9);
    // For "slope", `to` is 0: the blend runs to the floor's end at 130. For "small" the same end
    // lies at 1.3.
    EXPECT_NEAR(ends[1][2 * c.to], (c.to == 0 ? 130 : 100) * c.scale, 1e-9);
    // The reference has scale 1, so a model of another size cannot be compared with it.
    if (c.scale == 1) ExpectCovered(wanted, made);
  }
}

// Half way the ball leaves the floor, and comes back to it. Once the floor has grown, both blends are one.
TEST(ExtendedSupports, JoinWhatWasApart) {
  for (const bool isMarked : {false, true}) {
    SCOPED_TRACE(isMarked);
    HillSide model;
    VekSurface* const floor = MakeSplineSurface(
        model.factory, [](double u, double v) { return VekMathPoint(100 * u, 50 * v, u * v); }, 100, 50);
    // The ball lies on the +y side of the wall, hence the side -1. At both ends the wall stands at
    // y = -1 and the centre near y = 4, above the floor. In the middle the wall is at -9 and the
    // centre near -4, off the floor, which begins at y = 0.
    VekSurface* const wall = MakeSplineSurface(
        model.factory,
        [](double u, double v) { return VekMathPoint(100 * u, -1 - 8 * std::sin(3.14159 * u), 40 * v - 5); }, 100, 40);
    VekConstantFilletTool tool(model.newest, 5);
    std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {wall, -1}, tool);
    if (isMarked) blend->MarkSupport(0);
    const std::vector<BlendPiece> made = model.Blend(std::move(blend));
    // Unmarked, the floor's border cuts the blend in two; marked, the stretch in the middle closes
    // the gap.
    EXPECT_EQ(made.size(), isMarked ? 1u : 2u);
    for (const BlendPiece& piece : made) ExpectRollingBall(piece, {floor, 1}, {wall, -1}, 5);
  }
}

// The draft of a line is a part of a plane, that of an arc a part of a cone.
TEST(ExtendedSupports, GrowWhereTheyAreDrafts) {
  HillSide model;
  VekSurface* const floor =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -100, -100, 100, 100);
  const VekMathPlane ground(VekMathPoint(0, 0, 0), VekMathVector(0, 0, 1));
  VekCurve* const profiles[] = {model.factory->CreateLine(VekMathPoint(-20, 0, 0), VekMathPoint(20, 0, 0)),
                                model.factory->CreateCircle(30, ground, 0, 1)};
  for (VekCurve* const profile : profiles) {
    SCOPED_TRACE(profile->IsA());
    VekMathSetOfPointsND* mapping;
    const std::unique_ptr<VekDraftSurfaceComputer> draft(
        CreateDraftSurfaceComputer(model.factory, profile, 1, VekMathDirection(0, 0, 1), 3, -40, 0, nullptr, nullptr,
                                   VekSkillUnrun, model.newest));
    VekSurface* const wall = draft->CreateDraftSurface(mapping);
    VekConstantFilletTool tool(model.newest, 5);
    std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {wall, 1}, tool, true);
    // Only the draft is marked. The floor reaches 100 to each side and is wide enough as it is.
    blend->MarkSupport(1);
    const std::vector<BlendPiece> made = model.Blend(std::move(blend));
    ASSERT_EQ(made.size(), 1u);
    ExpectRollingBall(made[0], {floor, 1}, {wall, 1}, 5);
    VekCrvParam ends[2];
    int orientation;
    // The limits are taken on support 0, the floor, where the contact's length shows how far the
    // draft has grown.
    made[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    EXPECT_GT(ends[1].GetParam() - ends[0].GetParam(), 100);  // 40 and 35 above the profiles
  }
}

// A plane goes on where its limits end: nothing has to grow.
TEST(ExtendedSupports, GoOnOverAPlane) {
  HillSide model;
  VekSurface* const floor =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 20, -50, 60, 50);
  // The wall runs from x = 0 to 100, but the floor's limits only from 20 to 60.
  VekSurface* const wall = MakeSplineSurface(
      model.factory, [](double u, double v) { return VekMathPoint(100 * u, 2 * std::sin(3 * u), 100 * v - 50); }, 100,
      100);
  VekConstantFilletTool tool(model.newest, 3);
  std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {wall, 1}, tool);
  blend->MarkSupport(0);
  const std::vector<BlendPiece> made = model.Blend(std::move(blend));
  ASSERT_EQ(made.size(), 1u);
  ExpectRollingBall(made[0], {floor, 1}, {wall, 1}, 3);
  double ends[2][14];
  made[0].piece->GetEndPoints(ends[0], ends[1]);
  // Index 2 is u on the wall. The blend covers all of the wall, and min and max leave open from
  // which end it runs.
  EXPECT_NEAR(std::min(ends[0][2], ends[1][2]), 0, 1e-9);
  EXPECT_NEAR(std::max(ends[0][2], ends[1][2]), 100, 1e-9);
}

// Beyond the limits the contacts turn to and fro, which is no harder to follow than within.
TEST(ExtendedSupports, TakeAsFewSectionsAsOthers) {
  for (const double phase : {0.1, 0.5}) {
    SCOPED_TRACE(phase);
    HillSide model;
    // The ball lies on the -y side. Near the crest of the wave the wall reaches about y = 6.3 at
    // the height of the contact, so the ball touches the floor near y = 1.3.
    VekSurface* const wall = MakeSplineSurface(
        model.factory,
        [=](double u, double v) { return VekMathPoint(100 * u, 6 * std::sin(4 * u + phase) + 5 * v * v, 40 * v - 5); },
        100, 40);
    VekSurface* const floor =
        model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), 0, -50, 100, 50);
    VekConstantFilletTool tool(model.newest, 5);
    int sections[2] = {0, 0};
    for (const bool isLimited : {false, true}) {
      std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {wall, 1}, tool);
      // The limit at y = 0 cuts off just the stretch near the crest, so the contact crosses it and
      // comes back.
      if (isLimited) blend->SetSupportLimits(0, VekSurLimits(0, -50, 100, 0, floor->GetParamReference()));
      blend->MarkSupport(0);
      for (const BlendPiece& piece : model.Blend(std::move(blend))) {
        ExpectRollingBall(piece, {floor, 1}, {wall, 1}, 5);
        // Sections are summed over the pieces, so that a blend in several parts is counted whole.
        sections[isLimited] += piece.piece->GetNumberOfPoints();
      }
    }
    // If the free blend takes 50 sections, the limited one may take 60.
    EXPECT_LE(sections[1], 1.2 * sections[0]);
  }
}

// Round a hill of which only one half is needed: the blend begins and ends on the other one.
TEST(ExtendedSupports, ClosedBlendsBeginOutside) {
  HillSide model;
  // The top is at 25 and the rim near -5, so the hill meets the floor in a closed curve, about 27
  // from the middle along x.
  VekSurface* const hill = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u - 50, y = 100 * v - 50;
        return VekMathPoint(x, y, 30 * std::exp(-(x * x + 1.2 * y * y) / 400) - 5);
      },
      100, 100);
  VekSurface* const floor =
      model.Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -60, -60, 60, 60);
  VekConstantFilletTool tool(model.newest, 4);
  // u from 50 to 100 is the half with x above 0.
  const VekSurLimits half(50, 0, 100, 100, hill->GetParamReference());
  std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {hill, 1}, tool);
  blend->SetSupportLimits(1, half);
  blend->MarkSupport(1);
  blend->DoResearchInitLoop(true);
  const std::vector<BlendPiece> made = model.Blend(std::move(blend));
  ASSERT_EQ(made.size(), 1u);
  ExpectRollingBall(made[0], {floor, 1}, {hill, 1}, 4);
  double ends[2][14];
  made[0].piece->GetEndPoints(ends[0], ends[1]);
  // The start has to lie outside the needed half by at least 0.1, not on its border at u = 50.
  EXPECT_LT(ends[0][2], 49.9);
  // A closed blend ends in the very section with which it begins, so all values of both rows
  // agree.
  for (int k = 0; k < 14; ++k) EXPECT_NEAR(ends[0][k], ends[1][k], 1e-9) << k;
}

// A replay tells which supports grew, and whether the blend got a section where it crosses a boundary.
TEST(ExtendedSupports, AreReplayed) {
  CheckReplay("VekConnectSurSur", [](bool isFirst) {
    HillSide model(0.01);
    VekConstantFilletTool tool(model.newest, 0.06);
    VekSurface *const floor = model.Floor(0, 130), *const slope = model.Slope(0, 100);
    const std::unique_ptr<VekConnect> blend = model.Create({floor, 1}, {slope, 1}, tool);
    // The marks are set only on the first call. On the other one they have to come from the
    // record.
    if (isFirst) blend->MarkSupport(0), blend->MarkSupport(1);
    // At scale 0.01 the floor measures 1.3 by 2, so this line crosses it from border to border at
    // u = 0.5.
    blend->AddSmoothBoundary(
        0, model.factory->CreatePLine(floor->CreateParam(0.5, 0), floor->CreateParam(0.5, 2), floor), nullptr, 1);
    blend->Run();
    EXPECT_EQ(blend->GetNumberOfResults(), 1);
  });
}

// The output is written to one stream, copied out and read back through another, then dumped as
// text. Only the slope is marked, so that exchanged supports would show.
TEST(ExtendedSupports, AreToldFromRecords) {
  HillSide model;
  VekConstantFilletTool tool(model.newest, 6);
  const std::unique_ptr<VekConnect> blend = model.Create({model.Floor(0, 130), 1}, {model.Slope(0, 100), 1}, tool);
  blend->MarkSupport(1);
  blend->Run();
  VekOzmStream out;
  blend->WriteOutput(out);
  std::vector<char> bytes(out.GetLength());
  out.GetMemoryCopy(bytes.data(), bytes.size());
  // It is declared before the stream that uses it and so outlives it.
  VekExtOzmReplay context;  // closes what the record brings
  VekOzmStream in(bytes.data(), bytes.size());
  in.SetReplayContext(&context);
  VekOzmOutput told(VekOzmOutput::Memory);
  blend->DumpOutput(in, told, 9);
  std::string text;
  told.Get(text);
  // Both lines must follow each other directly, in the order of the supports.
  EXPECT_NE(text.find("\nSupport 0 not to be extrapolated during run\nSupport 1 to be extrapolated during run\n"),
            std::string::npos)
      << text;
}

// What a worker has computed is not computed again: a record of that run would start from supports that have grown.
TEST(ExtendedSupports, AreRecordedOnlyWhereTheyGrow) {
  for (const bool inWorker : {false, true}) {
    HillSide model;
    VekConstantFilletTool tool(model.newest, 6);
    const std::unique_ptr<VekConnect> blend = model.Create({model.Floor(0, 130), 1}, {model.Slope(0, 100), 1}, tool);
    blend->MarkSupport(0), blend->MarkSupport(1);
    if (inWorker) RunWithWorker(*blend);
    const TemporaryFolder folder;
    // Recording is armed after the worker has finished, so only the runs below can leave a file.
    VekOzmReplayRecord::Arm(folder.path.c_str(), "VekConnectSurSur");
    // The second run finds supports that have already grown, and must not add a record to that of
    // the first.
    blend->Run(), blend->Run();
    // Recording is global, so it is switched off before the next round and other tests.
    VekOzmReplayRecord::Arm(nullptr, nullptr);
    EXPECT_EQ(folder.Files().size(), inWorker ? 0u : 1u);
  }
}
