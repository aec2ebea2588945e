// Fillets that end in a given point.
#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "ReplayChecks.h"
#include "VekCircle.h"
#include "VekConnectComputer.h"
#include "VekCylinder.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekKnotVector.h"
#include "VekLaw.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekMergedCurve.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPLine.h"
#include "VekSoftwareConfiguration.h"
#include "VekTorus.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekVariableChordalFilletTool.h"
#include "pelmora/blend/VekVariableCircleFilletTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// A valley along x between the floor and a slope that turns about the edge between them. The ball gets down to the edge
// where the valley is flat.
struct Valley : BlendModel {
  using BlendModel::BlendModel;
  static constexpr double kHalf = 20, kRadius = 5;

  VekSurface* const floor =
      Plane(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0), VekMathPoint(0, 1, 0), -50 * s, -kHalf* s, 150 * s, kHalf* s);
  VekSurface* slope = nullptr;
  VekMergedCurve* edge = nullptr;
  double unit = 1;            // to which the slope's parameters run
  bool isLedBySlope = false;  // the edge has these parameters, too
  VekConstantFilletTool tool{newest, kRadius* s};

  // 100 long; the steepness is given at places that are as far from each other. Parameters are no lengths.
  // `gap`: how far the slope stands above the edge; `lean`: how far its borders at both ends lean over, by width.
  void MakeSlope(const std::vector<double>& steepness, double gap = 0, double lean = 0) {
    const int last = static_cast<int>(steepness.size()) - 1;
    VekMathGridOfPoints poles(last + 1, 2);
    std::vector<double> along;
    for (int i = 0; i <= last; ++i) {
      along.push_back(unit * i / last);
      for (int j = 0; j < 2; ++j) {
        const double y = (2 * j - 1) * kHalf;
        poles(i, j) = VekMathPoint((100. * i / last + lean * y) * s, y * s, (y * steepness[size_t(i)] + gap) * s);
      }
    }
    slope = factory->CreateNurbsSurface(MakeKnots(1, along), MakeKnots(1, {0, unit}), 0, poles, nullptr);
    VekPCurve* curves[2] = {
        factory->CreatePLine(floor->CreateParam(0, 0), floor->CreateParam(100 * s, 0), floor),
        factory->CreatePLine(slope->CreateParam(0, unit / 2), slope->CreateParam(unit, unit / 2), slope)};
    if (isLedBySlope) std::swap(curves[0], curves[1]);
    VekMathSetOfPointsND ends(2);
    for (int k = 0; k < 2; ++k) {
      const double end[2] = {(k ? curves[0]->GetEndLimit() : curves[0]->GetStartLimit()).GetParam(),
                             (k ? curves[1]->GetEndLimit() : curves[1]->GetStartLimit()).GetParam()};
      ends.AddPoint(end);
    }
    edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(
        curves[0], curves[0]->GetLimits(), curves[1], curves[1]->GetLimits(), ends, 0.01 * s);
  }
  std::unique_ptr<VekConnect> MakeBlend(double x, double u, const short* sides = nullptr) {
    std::unique_ptr<VekConnect> blend = Create({floor, 1}, {slope, 1}, tool);
    blend->SetCommonCurve(edge, nullptr, sides);
    const double point[4] = {x * s, 0, unit * u, unit / 2};
    if (std::isfinite(x)) blend->SetPointingPoint(point);
    return blend;
  }
};

// The contacts of a piece lie on both supports all along, and how far they get from the edge at its ends.
void ExpectOnSupports(const BlendPiece& blend, const Valley& valley) {
  const double resolution = valley.factory->GetResolution();
  constexpr int kStations = 997;
  double worst = 0;
  for (int i = 0; i < 2; ++i) {
    const VekSurface* const support = i == 0 ? valley.floor : valley.slope;
    const auto* const border = dynamic_cast<const VekPCurve*>(blend.borders[size_t(i)]);
    ASSERT_NE(border, nullptr);
    for (int k = 0; k <= kStations; ++k) {
      VekCrvParam at;
      at.SetParam(double(k) / kStations, border->GetLimits());
      const VekMathPoint contact = border->EvalPoint(at);
      VekSurParam foot;
      ASSERT_NE(support->InvertPoint(contact, foot), 0) << k;
      worst = std::max(worst, contact.DistanceTo(support->EvalPoint(foot)));
    }
  }
  EXPECT_LE(worst, resolution);
}

}  // namespace

// The march to a point close to its start takes steps that do not lead past it.
TEST(PointedEnds, AreMarchedToInSmallSteps) {
  Valley valley;
  valley.MakeSlope({0.5, 0.5});
  const std::unique_ptr<VekConnect> far = valley.MakeBlend(NAN, 0), near = valley.MakeBlend(4, 0.04);
  const auto getLongestStep = [](VekConnect& blend) {
    VekConnectComputer& computer = *blend.CreateComputer();
    computer.Run();
    computer.Beginning();
    EXPECT_TRUE(computer.Next());
    const VekMathSetOfPointsND& track = *computer.GetResult().points;
    double longest = 0;
    for (int k = 1; k < track.GetNumberOfPoints(); ++k)
      longest = std::max(longest, std::fabs(track[k][0] - track[k - 1][0]));
    return longest;
  };
  far->Run();
  far->Beginning();
  ASSERT_TRUE(far->Next());
  std::vector<double> row(size_t(far->GetPiece()->GetDimension())), last(row.size());
  far->GetPiece()->GetEndPoints(row.data(), last.data());
  VekMathSetOfPointsND start(4);
  start.AddPoint(row.data());
  near->SetStartingPoints(&start, VekIntersectionSignUnknown, false);
  EXPECT_GT(getLongestStep(*far), 4);
  EXPECT_LT(getLongestStep(*near), 1);
}

// The flat place lies beyond the supports: the last stretch is bent into the corner, the rest is as without that wish.
TEST(PointedEnds, ArriveInThePoint) {
  const struct {
    const char* name;
    double scale, steepness0, steepness1;
    int end;  // where the valley is nearly flat: 0 at x = 0
    int diagnostic;
  } cases[] = {
      {"far end", 1, 0.5, 0.005, 1, 2},      {"near end", 1, 0.005, 0.5, 0, 2}, {"small model", 1e-3, 0.5, 0.005, 1, 2},
      {"large model", 1e3, 0.5, 0.02, 1, 2}, {"flat end", 1, 0.5, 0, 1, 1},     {"steep end", 1, 0.42, 0.4, 1, 6},
      {"wide end", 1, 0.9, 0.7, 1, 5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    Valley valley(c.scale), untouched(c.scale);  // the slope grows for the point on its border
    for (Valley* const each : {&valley, &untouched}) each->MakeSlope({c.steepness0, c.steepness1});
    const double corner = 100 * c.end * c.scale;
    std::unique_ptr<VekConnect> bent = valley.MakeBlend(100 * c.end, c.end);
    VekConnect& driver = *bent;
    const std::vector<BlendPiece> blend = valley.Blend(std::move(bent)),
                                  plain = untouched.Blend(untouched.MakeBlend(NAN, 0));
    ASSERT_EQ(blend.size(), 1u);
    ASSERT_EQ(plain.size(), 1u);
    const VekPointingDeformationInfo info = blend[0].piece->GetPointingDeformationInfo();
    EXPECT_TRUE(info.isRequested);
    EXPECT_EQ(info.diagnostic, c.diagnostic);
    EXPECT_EQ(driver.HasPointingDeformation(), c.diagnostic == 2);
    EXPECT_FALSE(plain[0].piece->GetPointingDeformationInfo().isRequested);
    ExpectOnSupports(blend[0], valley);
    if (c.diagnostic != 2) {
      ExpectRollingBall(blend[0], {valley.floor, 1}, {valley.slope, 1}, Valley::kRadius * c.scale);
      continue;
    }
    // Both contacts in the corner, in one end section that is a point.
    double ends[2][14];
    blend[0].piece->GetEndPoints(ends[0], ends[1]);
    const double* const end = std::fabs(ends[0][0] - corner) < std::fabs(ends[1][0] - corner) ? ends[0] : ends[1];
    for (const int contact : {4, 7})
      EXPECT_LT(VekMathPoint(end[contact], end[contact + 1], end[contact + 2]).DistanceTo(VekMathPoint(corner, 0, 0)),
                1e-9 * c.scale);
    EXPECT_EQ(blend[0].piece->IsPointingDeformed(end == ends[1]), true);
    EXPECT_GT(info.length, 0.02 * c.scale);
    EXPECT_LT(info.length, 30 * c.scale);
    EXPECT_LE(info.maxGap, 1e-3 * c.scale);
    // Nothing else has changed.
    for (int i = 0; i <= 50; ++i)
      for (int j = 0; j <= 4; ++j) {
        VekSurParam at, there;
        at.SetParam(i / 50., j / 4., plain[0].surface->GetLimits());
        const VekMathPoint point = plain[0].surface->EvalPoint(at);
        if (point.DistanceTo(VekMathPoint(corner, 0, 0)) < 1.1 * info.length) continue;
        EXPECT_NE(blend[0].surface->InvertPoint(point, there), 0) << i << ", " << j;
      }
  }
}

// Where the slope has a kink two arcs of the blend meet: it ends there all the same, on the side where it began.
TEST(PointedEnds, ArriveAtAKink) {
  for (const int flat : {1, 2, 3, 8, 9, 10}) {
    SCOPED_TRACE(flat);
    Valley valley;
    std::vector<double> steepness;
    for (int i = 0; i <= 11; ++i) steepness.push_back(i == flat ? 0.003 : 0.05 + 0.04 * std::abs(i - flat));
    valley.MakeSlope(steepness);
    const std::unique_ptr<VekConnect> blend = valley.MakeBlend(100. * flat / 11, flat / 11.);
    blend->Run();
    EXPECT_TRUE(blend->HasPointingDeformation());
  }
}

// The slope ends far before the point beside it: both contacts head for the point only where it has grown.
TEST(PointedEnds, ArriveBesideASlantingBorder) {
  Valley valley;
  valley.MakeSlope({0.5, 0.2}, 0, -30);
  const std::vector<BlendPiece> blend = valley.Blend(valley.MakeBlend(100, 1));
  ASSERT_EQ(blend.size(), 1u);
  EXPECT_EQ(blend[0].piece->GetPointingDeformationInfo().diagnostic, 2);
  double ends[2][14];
  blend[0].piece->GetEndPoints(ends[0], ends[1]);
  EXPECT_NEAR(std::max(ends[0][0], ends[1][0]), 100, 1e-9);
  ExpectOnSupports(blend[0], valley);
  EXPECT_GT(valley.slope->GetMaxLimits().GetHigh().GetParamU(), 1);
}

// A point half way: what lies behind it, seen from the start, is gone.
TEST(PointedEnds, LeaveNothingBehindThePoint) {
  for (const double x : {20., 80.}) {
    SCOPED_TRACE(x);
    Valley valley;
    valley.MakeSlope({0.06, 0.04});
    const std::vector<BlendPiece> blend = valley.Blend(valley.MakeBlend(x, 0.01 * x));
    ASSERT_EQ(blend.size(), 1u);
    double ends[2][14];
    blend[0].piece->GetEndPoints(ends[0], ends[1]);
    const double low = std::min(ends[0][0], ends[1][0]), high = std::max(ends[0][0], ends[1][0]);
    EXPECT_NEAR(low, x < 50 ? x : 0, 0.01);
    EXPECT_NEAR(high, x < 50 ? 100 : x, 0.01);
  }
}

// The supports are one on the last quarter: the blend ends there, whatever place behind was named.
TEST(PointedEnds, EndWhereTheSupportsBecomeOne) {
  Valley valley;
  valley.MakeSlope({0.6, 0.4, 0.2, 0, 0});
  const std::vector<BlendPiece> blend = valley.Blend(valley.MakeBlend(100, 1));
  ASSERT_EQ(blend.size(), 1u);
  double ends[2][14];
  blend[0].piece->GetEndPoints(ends[0], ends[1]);
  EXPECT_NEAR(std::max(ends[0][0], ends[1][0]), 75, 1e-3);
  ExpectRollingBall(blend[0], {valley.floor, 1}, {valley.slope, 1}, Valley::kRadius);
}

// Also right behind the place, along an edge whose parameter runs from 0 to 1.
TEST(PointedEnds, EndWhereTheSupportsBecomeOneWhateverTheParameters) {
  Valley valley;
  valley.isLedBySlope = true;
  valley.MakeSlope({0.6, 0.4, 0.2, 0, 0});
  EXPECT_NEAR(RunAndMeasure(*valley.MakeBlend(80, 0.8), 2)[1], 75, 0.1);
}

// A caller's start may lie a little beside the blend, whatever that is in parameters.
TEST(PointedEnds, BelongToTheBlendBesideTheStart) {
  for (const double unit : {1., 1000.}) {
    Valley valley;
    valley.unit = unit;
    valley.MakeSlope({0.5, 0.05});
    const std::unique_ptr<VekConnect> whole = valley.MakeBlend(NAN, 0);
    whole->Run();
    whole->Beginning();
    ASSERT_TRUE(whole->Next());
    double row[14], last[14];
    whole->GetPiece()->GetEndPoints(row, last);
    row[3] += 0.01 / (2 * Valley::kHalf) * unit;
    VekMathSetOfPointsND start(4);
    start.AddPoint(row);
    const std::unique_ptr<VekConnect> blend = valley.MakeBlend(80, 0.8);
    blend->SetStartingPoints(&start, VekIntersectionSignUnknown, false);
    blend->Run();
    EXPECT_TRUE(blend->HasPointingDeformation()) << unit;
  }
}

// Faces meet only up to a gap. Where the valley turns into a ridge the ball would find a way off the edge then, and the
// blend follow it; instead it ends in the turn.
TEST(PointedEnds, AreFoundWhereTheValleyTurnsIntoARidge) {
  for (const double gap : {0., 1e-5, -1e-4, 3e-4, 1e-3, -1e-3}) {
    SCOPED_TRACE(gap);
    Valley valley;
    valley.MakeSlope({0.6, 0.2, -0.2}, gap);
    const std::vector<BlendPiece> blend = valley.Blend(valley.MakeBlend(NAN, 0));
    ASSERT_EQ(blend.size(), 1u);
    double ends[2][14];
    blend[0].piece->GetEndPoints(ends[0], ends[1]);
    const double* const end = ends[0][0] > ends[1][0] ? ends[0] : ends[1];
    for (const int contact : {4, 7})
      EXPECT_LT(VekMathPoint(end[contact], end[contact + 1], end[contact + 2]).DistanceTo(VekMathPoint(75, 0, 0)),
                2e-3);
    EXPECT_LE(blend[0].piece->GetNumberOfPoints(), 25);
    ExpectOnSupports(blend[0], valley);
  }
}

// The faces go on in each other where the valley ends, and the edge between them is one of their smooth boundaries: any
// place of it stands for the one where they touch.
TEST(PointedEnds, MoveAlongSmoothBoundaries) {
  for (const bool isShared : {false, true}) {
    SCOPED_TRACE(isShared);
    Valley valley;
    valley.MakeSlope({0.6, 0.2, -0.2});
    const std::unique_ptr<VekConnect> first = valley.MakeBlend(NAN, 0);
    VekConnectComputer* const computer = first->CreateComputer();
    computer->Run();
    const VekMathSetOfPointsND start = computer->GetComputedInit(VekConnectComputer::kByContinuation);
    std::unique_ptr<VekConnect> blend = valley.Create({valley.floor, 1}, {valley.slope, 1}, valley.tool);
    blend->SetStartingPoints(&start, VekIntersectionSignUnset, false);
    VekPCurve* const curves[2] = {valley.edge->GetCurveOn(valley.floor), valley.edge->GetCurveOn(valley.slope)};
    for (int i = 0; i < 2 && isShared; ++i) blend->AddSmoothBoundary(i, curves[i], nullptr, 1, curves[1 - i], nullptr);
    const double point[4] = {72, 0, 0.72, 0.5};
    blend->SetPointingPoint(point);
    double ends[2][14], reach = 0;
    for (const BlendPiece& piece : valley.Blend(std::move(blend))) {
      piece.piece->GetEndPoints(ends[0], ends[1]);
      if (piece.piece->GetPointingDeformationInfo().isRequested) reach = std::max(ends[0][0], ends[1][0]);
    }
    EXPECT_NEAR(reach, isShared ? 75 : 72, 1e-3);
  }
}

// The edge is the seam of a log of which just the top shows above the floor, and given on the far side of it.
TEST(PointedEnds, MayLieOnASeam) {
  constexpr double kRadius = 20, kSunk = 0.05, kRound = 6.28318530717958648;
  Valley valley;
  const VekMathVector toEdge(0, std::sin(kSunk), std::cos(kSunk)), up(0, -std::cos(kSunk), std::sin(kSunk));
  VekSurface* const log = valley.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 0, -kRadius * std::cos(kSunk)), toEdge, up, VekMathVector(1, 0, 0)), kRadius, 0, 100,
      0, kRound);
  const double y = kRadius * std::sin(kSunk);
  VekSurParam ends[2][2];
  for (int k = 0; k < 2; ++k) {
    ASSERT_TRUE(valley.floor->InvertPoint(VekMathPoint(100 * k, y, 0), ends[0][k]));
    const double along = 100 * k, around = kRound * kRadius;
    ends[1][k] = log->CreateParam(along, around);
    if (log->EvalPoint(ends[1][k]).DistanceTo(VekMathPoint(100 * k, y, 0)) > 1e-6)
      ends[1][k] = log->CreateParam(around, along);
    ASSERT_LT(log->EvalPoint(ends[1][k]).DistanceTo(VekMathPoint(100 * k, y, 0)), 1e-6);
  }
  VekIntCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(valley.factory)
                                ->CreateIntCurve(valley.factory->CreatePLine(ends[0][0], ends[0][1], valley.floor),
                                                 valley.factory->CreatePLine(ends[1][0], ends[1][1], log));
  // The start is known: between the floor and the log the ball stands beside the edge.
  std::unique_ptr<VekConnect> blend = valley.Create({valley.floor, 1}, {log, 1}, valley.tool, true);
  VekConnectComputer* const computer = blend->CreateComputer();
  computer->Run();
  VekMathSetOfPointsND start(4);
  for (computer->Beginning(); computer->Next();) {
    const VekMathSetOfPointsND& track = *computer->GetResult().points;
    if (track[0][1] > 0)
      start.Reset(),
          start.AddPoint(track[0][0] < track[track.GetNumberOfPoints() - 1][0] ? track[0]
                                                                               : track[track.GetNumberOfPoints() - 1]);
  }
  ASSERT_EQ(start.GetNumberOfPoints(), 1);
  blend = valley.Create({valley.floor, 1}, {log, 1}, valley.tool, true);
  blend->SetStartingPoints(&start, VekIntersectionSignUnset, false);
  blend->SetCommonCurve(edge, nullptr, nullptr);
  double point[4];
  for (int i = 0; i < 2; ++i) ends[i][1].GetParams(point[2 * i], point[2 * i + 1]);
  blend->SetPointingPoint(point);
  const std::vector<BlendPiece> pieces = valley.Blend(std::move(blend));
  ASSERT_EQ(pieces.size(), 1u);
  EXPECT_EQ(pieces[0].piece->GetPointingDeformationInfo().diagnostic, 2);
  EXPECT_LT(pieces[0].piece->GetPointingDeformationInfo().length, 20);
  // Not once round the log.
  const VekCurve* const contact = pieces[0].piece->GetGuide(1);
  for (int k = 0; k <= 100; ++k) {
    VekCrvParam at;
    at.SetParam(0.01 * k, contact->GetLimits());
    EXPECT_GT(contact->EvalPoint(at)[2], -1e-3) << k;
  }
}

// On the wrong side of the edge there is no way to the point.
TEST(PointedEnds, KeepToTheirSideOfTheEdge) {
  for (const short side : {-1, 1}) {
    Valley valley;
    valley.MakeSlope({0.5, 0.05});
    const short sides[2] = {side, static_cast<short>(-side)};
    const std::vector<BlendPiece> blend = valley.Blend(valley.MakeBlend(100, 1, sides));
    ASSERT_EQ(blend.size(), 1u);
    EXPECT_EQ(blend[0].piece->GetPointingDeformationInfo().diagnostic, side < 0 ? 2 : 5);
  }
}

// The inside of a ring handle just touches its jug. From there lead four edges that are alike, and so are the fillets
// beside them, whichever sides a caller takes for those of the blend.
TEST(PointedEnds, AreNotMadeBecauseOfWrongSides) {
  BlendModel model;
  VekSurface* const jug = model.factory->CreateCylinder(VekMathAxis(), 48, 0, 110, 0, Vek2PI);
  const VekMathAxis across({56, 0, 50}, {1, 0, 0}, {0, 0, 1}, {0, -1, 0});
  VekSurface* const handle = model.factory->CreateTorus(across, 13, 0, Vek2PI, 5, 0, Vek2PI);
  VekConstantFilletTool tool(model.newest, 2);
  const double whole = RunAndMeasure(*model.Create({jug, 1}, {handle, 1}, tool, true), 2)[1];
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, jug, handle, VekSkillRunNow));
  ASSERT_EQ(meeting->GetNumberOfCurves(), 4);
  while (meeting->NextCurve())
    for (const auto& sides : {std::array<short, 2>{0, 0}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}}) {
      const std::unique_ptr<VekConnect> blend = model.Create({jug, 1}, {handle, 1}, tool, true);
      blend->SetCommonCurve(meeting->GetEdgeCurve(), nullptr, sides.data());
      EXPECT_NEAR(RunAndMeasure(*blend, 2)[1], whole / 4, 0.01) << sides[0] << sides[1];
    }
}

// In a bend of two pipes as wide as itself the ball stands still, whatever point it shall reach.
TEST(PointedEnds, TellWhereTheBallIsBlocked) {
  BlendModel model;
  constexpr double kRound = 6.28318530717958648;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const BlendSupport pipes[2] = {
      {model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 20, -50, 50, 0, kRound), -1},
      {model.factory->CreateCylinder(VekMathAxis({}, y, z, x), 20, -50, 50, 0.3, 0.3 + kRound), -1}};
  VekConstantFilletTool tool(model.newest, 20);
  std::unique_ptr<VekConnect> blend = model.Create(pipes[0], pipes[1], tool);
  VekConnectComputer* const computer = blend->CreateComputer();
  computer->Run();
  ASSERT_GT(computer->GetNumberOfResults(), 0);
  computer->Beginning(), computer->Next();
  const VekMathSetOfPointsND& track = *computer->GetResult().points;
  VekMathSetOfPointsND start(4);
  start.AddPoint(track[track.GetNumberOfPoints() / 2]);
  const std::vector<double> point(track[1], track[1] + 4);
  blend->SetStartingPoints(&start, VekIntersectionSignUnset, false);
  blend->SetPointingPoint(point.data());
  VekConnect& driver = *blend;
  for (const BlendPiece& piece : model.Blend(std::move(blend))) ExpectRollingBall(piece, pipes[0], pipes[1], 20);
  EXPECT_GT(driver.GetNumberOfResults(), 0);
  EXPECT_TRUE(driver.HasPointingDeformation());
}

// Callers learn where a bent end is not good enough for them.
TEST(PointedEnds, TellHowGoodTheyAre) {
  Valley valley;
  valley.MakeSlope({0.5, 0.05});
  const BlendPiece blend = valley.Blend(valley.MakeBlend(100, 1)).at(0);
  double gap, angle;
  EXPECT_TRUE(blend.piece->GetPointingParameters(gap, angle));
  EXPECT_LT(gap, 1e-9);
  EXPECT_NEAR(angle, std::atan(0.05), 1e-9);
  const VekPointingDeformationInfo info = blend.piece->GetPointingDeformationInfo();
  EXPECT_NEAR(info.maxSharpness, 0.5 * angle, 0.1 * angle);  // the flat tip halves the angle between the supports

  VekCrvParam start, end;
  int side;
  blend.piece->GetSupportCurveLimits(start, end, side, 0);
  VekMathSetOfPointsND ranges(2);
  EXPECT_FALSE(blend.piece->GetPointingQualityRanges(start, end, 0, 1e-3, 0.1, ranges));
  EXPECT_TRUE(blend.piece->GetPointingQualityRanges(start, end, 0, 1e-3, 0.01, ranges));
  ASSERT_EQ(ranges.GetNumberOfPoints(), 1);
  const VekCurve& contact = *blend.piece->GetGuide(0);
  const auto place = [&](int k) { return contact.EvalPoint(contact.CreateParam(ranges[0][k])); };
  EXPECT_NEAR(place(0).DistanceTo(place(1)), 3 * info.length, 0.1 * info.length);
}

// Configurations of old know other methods: one where the edge is known, and one where it is not.
TEST(PointedEnds, DependOnTheLevel) {
  const struct {
    int level;
    bool hasEdge;
    int status;
  } cases[] = {{0, false, 0}, {0, true, 1}, {VekOzmVersionLevel_Fillet_PointingDeformationPowerFill, true, 2}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.level << " " << c.hasEdge);
    Valley valley;
    valley.MakeSlope({0.5, 0.005});
    VekSetOzmLevel(valley.newest, static_cast<short>(c.level));
    std::unique_ptr<VekConnect> made = valley.MakeBlend(100, 1);
    if (!c.hasEdge) {
      VekConnectComputer* const computer = made->CreateComputer();
      computer->Run();
      const VekMathSetOfPointsND start = computer->GetComputedInit(VekConnectComputer::kByContinuation);
      made->SetStartingPoints(&start, VekIntersectionSignUnset, false);
      made->SetCommonCurve(nullptr, nullptr, nullptr);
    }
    VekConnect& driver = *made;
    const BlendPiece blend = valley.Blend(std::move(made)).at(0);
    EXPECT_EQ(blend.piece->GetPointingDeformationInfo().status, c.status);
    EXPECT_TRUE(driver.HasPointingDeformation());
    double ends[2][14];
    blend.piece->GetEndPoints(ends[0], ends[1]);
    EXPECT_NEAR(std::max(ends[0][0], ends[1][0]), 100, 1e-9);
    ExpectOnSupports(blend, valley);
  }
}

// Where a fillet shrinks towards the point. One of constant chord never does. Sections across a spine stay there, and
// of old so did those of a chord that varies: only the last ones, as good as closed, give way.
TEST(PointedEnds, AreThoseOfFilletsThatShrink) {
  enum Kind { kFixedChord, kChord, kCircle };
  const struct {
    Kind kind;
    int level;
    double steepness;
    bool isRequested, isBent;
    int status;
  } cases[] = {{kFixedChord, 12000, 0.5, false, false, -1}, {kChord, 12000, 0.005, true, true, 2},
               {kChord, 0, 0.005, true, false, 10},         {kChord, 0, 0.5, true, false, 10},
               {kChord, 3000, 0.5, true, true, 10},         {kCircle, 12000, 0.005, true, true, 10}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.kind << " " << c.level << " " << c.steepness);
    Valley valley;
    valley.MakeSlope({0.5, c.steepness});
    VekSetOzmLevel(valley.newest, static_cast<short>(c.level));
    VekCurve* const spine = valley.factory->CreateLine(VekMathPoint(-10, 0, 0), VekMathPoint(100, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    VekLaw *const size = valley.factory->CreateLinearLaw(0, 5, 1, 0.02), *const mapping =
                                                                             valley.factory->CreateLinearLaw(
                                                                                 on.GetLowParam(), 0, on.GetHighParam(),
                                                                                 1);
    VekChordalFilletTool fixed(valley.newest, 1);
    VekVariableChordalFilletTool chord(valley.newest, spine, size, mapping);
    VekVariableCircleFilletTool circle(valley.newest, spine, spine, size, mapping);
    VekConnectTool* const tools[] = {&fixed, &chord, &circle};
    std::unique_ptr<VekConnect> made = valley.Create({valley.floor, 1}, {valley.slope, 1}, *tools[c.kind]);
    made->SetCommonCurve(valley.edge, nullptr, nullptr);
    const double point[4] = {100, 0, 1, 0.5};
    made->SetPointingPoint(point);
    const BlendPiece blend = valley.Blend(std::move(made)).at(0);
    const VekPointingDeformationInfo info = blend.piece->GetPointingDeformationInfo();
    EXPECT_EQ(info.isRequested, c.isRequested);
    EXPECT_EQ(info.status, c.status);
    EXPECT_EQ(blend.piece->IsPointingDeformed(0) || blend.piece->IsPointingDeformed(1), c.isBent);
  }
}

// Of old a section gave way only where it was as good as closed. The smooth form needs a radius at the point, by now.
// Units of the spine's parameter are no lengths.
TEST(PointedEnds, AreThoseOfFilletsWhoseRadiusVaries) {
  const struct {
    bool isSmooth;
    int level;
    double end;  // radius at the point
    bool isRequested;
    int status;
  } cases[] = {{false, 12000, 1, true, 2}, {false, 0, 0.02, true, 0},   {true, 12000, 1, true, 2},
               {true, 0, 1, true, 2},      {true, 12000, 0, false, -1}, {true, 9000, 0, true, 10}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << (c.isSmooth ? "smooth, level " : "level ") << c.level << ", to " << c.end);
    Valley valley;
    valley.MakeSlope({0.5, 0.005});
    VekSetOzmLevel(valley.newest, static_cast<short>(c.level));
    const VekMathPoint ends[] = {{-10, 0, 0}, {100, 0, 0}};
    VekCurve* const spine =
        valley.factory->CreateNurbsCurve(MakeKnots(1, {0, 1000}), 0, VekMathSetOfPoints(ends, 2), nullptr);
    const VekCrvLimits on = spine->GetLimits();
    VekVariableFilletTool tool(valley.newest, spine, valley.factory->CreateLinearLaw(0, 5, 1, c.end),
                               valley.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    if (c.isSmooth) tool.SetContinuityMode(VekVariableFilletTool::G1);
    std::unique_ptr<VekConnect> made = valley.Create({valley.floor, 1}, {valley.slope, 1}, tool);
    made->SetCommonCurve(valley.edge, nullptr, nullptr);
    const double point[4] = {100, 0, 1, 0.5};
    made->SetPointingPoint(point);
    const VekPointingDeformationInfo info = valley.Blend(std::move(made)).at(0).piece->GetPointingDeformationInfo();
    EXPECT_EQ(info.isRequested, c.isRequested);
    EXPECT_EQ(info.status, c.status);
  }
}

// A spine counts as far as the point, even where the blend is too steep to be bent there. Of old it did not.
TEST(PointedEnds, EndTheSpineOfFilletsWhoseRadiusVaries) {
  for (const bool isOld : {false, true}) {
    Valley valley;
    valley.MakeSlope({0.5, 0.5});
    if (isOld) VekSetOzmLevel(valley.newest, VekOzmVersionLevel_VariableFillet_RelimitSpineWithObjective - 1);
    VekCurve* const spine = valley.factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(100, 0, 0));
    const VekCrvLimits on = spine->GetLimits();
    VekVariableFilletTool tool(valley.newest, spine, valley.factory->CreateLinearLaw(0, 5, 1, 4),
                               valley.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    std::unique_ptr<VekConnect> made = valley.Create({valley.floor, 1}, {valley.slope, 1}, tool);
    double x[5] = {40, 1, 0.4, 0.52, on.GetLowParam() + 40}, unused = 0;
    uchar unmoved;
    ASSERT_TRUE(made->ReportInit(nullptr, 2, x, unused, unmoved, nullptr));
    VekMathSetOfPointsND start(4);  // the contacts are enough
    start.AddPoint(x);
    made->SetStartingPoints(&start, VekIntersectionSignUnset, false);
    const double point[4] = {60, 0, 0.6, 0.5};
    made->SetPointingPoint(point);
    const BlendPiece blend = valley.Blend(std::move(made)).at(0);
    EXPECT_TRUE(blend.piece->GetPointingDeformationInfo().isRequested);
    VekCrvParam ends[2];
    int sense;
    blend.piece->GetSupportCurveLimits(ends[0], ends[1], sense, 2);
    EXPECT_NEAR(std::max(ends[0].GetParam(), ends[1].GetParam()) - on.GetLowParam(), isOld ? 100 : 60, 1e-3);
  }
}

// A ring has no end that could be bent.
TEST(PointedEnds, AreNoneOnRings) {
  for (const bool isOld : {false, true}) {
    BlendModel model;
    if (isOld) VekSetOzmLevel(model.newest, 0);
    const VekMathAxis upright(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0),
                              VekMathVector(0, 0, 1));
    VekCurve* const spine = model.factory->CreateCircle(
        20, VekMathPlane(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0)), 0, Vek2PI);
    const VekCrvLimits on = spine->GetLimits();
    VekVariableChordalFilletTool tool(model.newest, spine, model.factory->CreateLinearLaw(0, 4, 1, 4),
                                      model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
    std::unique_ptr<VekConnect> made =
        model.Create({model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), 1},
                     {model.factory->CreateCylinder(upright, 20, -30, 30, 0, Vek2PI), 1}, tool);
    VekConnectComputer* const computer = made->CreateComputer();
    computer->Run();
    VekMathSetOfPointsND start(5);
    computer->Beginning();
    ASSERT_TRUE(computer->Next());
    start.AddPoint((*computer->GetResult().points)[0]);
    made->SetStartingPoints(&start, VekIntersectionSignUnset, false);
    const double point[4] = {20, 0, 0, 0};
    made->SetPointingPoint(point);
    const BlendPiece blend = model.Blend(std::move(made)).at(0);
    EXPECT_EQ(blend.piece->GetPointingDeformationInfo().isRequested, isOld);
  }
}

TEST(PointedEnds, AreReplayed) {
  Valley valley;
  valley.MakeSlope({0.5, 0.005});
  CheckReplay("VekConnectSurSur", [&](bool isFirst) {
    const short sides[2] = {-1, 1};
    valley.MakeBlend(isFirst ? 100 : NAN, 1, sides)->Run();
  });
}
