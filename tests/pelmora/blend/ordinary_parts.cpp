// Two parts as people make them, a turned shaft and a moulded shell: all edges get what they are asked for, once, also
// when the part is turned, large or small, or comes as NURBS from elsewhere.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "BlendModel.h"
#include "MakeKnots.h"
#include "PartFaces.h"
#include "SplineSurface.h"
#include "VekCurve.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekIPGMConnectTool.h"
#include "VekLaw.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmItfProtectedServices.h"
#include "VekPCurve.h"
#include "VekRevolutionSurface.h"
#include "VekSplineLaw.h"
#include "VekSurface.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/blend/VekParallelConnectTool.h"
#include "pelmora/blend/VekVariableFilletTool.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

const VekMathVector kX(1, 0, 0), kY(0, 1, 0), kUp(0, 0, 1);
constexpr double kSame = 3e-3;  // lengths of contacts that end within the resolution

struct Drawn {
  double scale;
  bool isTurned;
  PartFaces::Kind kind;
};
constexpr Drawn kDrawn[] = {{1, false, PartFaces::kOwn},
                            {100, true, PartFaces::kNurbsFrom0To1},
                            {0.01, true, PartFaces::kOwn},
                            {1, true, PartFaces::kNurbs}};

// A face and the side of it on which a blend lies: 1 where distances are positive.
struct Side {
  const PartFace* face;
  int side;
  BlendSupport Get() const { return {face->surface, side * face->out}; }
};

struct PartModel : BlendModel {
  explicit PartModel(const Drawn& drawn)
      : BlendModel(drawn.scale), faces(factory, drawn.scale, drawn.isTurned, drawn.kind) {}

  // Steps, a flange with holes, a bore with a countersink, a cross hole as wide as the bore, an oil hole, a key way.
  void DrawShaft() {
    const auto addDisc = [&](const char* name, double height, double half) {
      faces.AddPlane(name, kUp * height, kX, kY, half, half);
    };
    addDisc("foot", 0, 20), addDisc("below the flange", 30, 50), addDisc("flange", 40, 50), addDisc("end", 110, 20);
    faces.AddRound("shaft", {}, kUp, kX, 10, 10, 30);
    faces.AddRound("rim", kUp * 30, kUp, kX, 40, 40, 10);
    faces.AddRound("seat", kUp * 40, kUp, kX, 20, 20, 40);
    faces.AddRound("bore", {}, kUp, kX, 5, 5, 110);
    faces.AddRound("countersink", kUp * 106, kUp, kX, 5, 9, 4);
    faces.AddRound("cross hole", kUp * 60 - kX * 25, kX, kUp, 5, 5, 50);
    faces.AddRound("oil hole", kUp * 60 - kY * 25, kY, kUp, 3, 3, 50);
    faces.AddRound("hole", kUp * 30 + kX * 30, kUp, kX, 4, 4, 10);
    faces.AddPlane("side of the key way", kUp * 15 + kY * 4, kX, kUp, 20, 20);
    faces.AddPlane("floor of the key way", kUp * 15 + kX * 7, kY, kUp, 20, 20);
  }
  // Walls that lean, a rib, a post with a hole, a free-form lid.
  void DrawShell() {
    const double lean = std::tan(VekPI / 90);
    const auto addWall = [&](const char* name, const VekMathVector& foot, const VekMathVector& out, double half) {
      faces.AddPlane(name, foot + (kUp + out * lean) * 20, kUp ^ out, kUp + out * lean, half, 25);
    };
    addWall("+x", kX * 47, kX, 32), addWall("+y", kY * 27, kY, 52);
    addWall("-x", kX * -47, kX * -1, 32), addWall("-y", kY * -27, kY * -1, 52);
    addWall("rib", kX * 2, kX * -1, 27);
    faces.AddPlane("floor", {}, kX, kY, 55, 35);
    faces.AddRound("post", kX * -25 - kY * 5, kUp, kX, 8, 8 - 45 * lean, 45);
    faces.AddRound("hole", kX * -25 - kY * 5, kUp, kX, 3, 3, 45);
    faces.AddLid("lid", 60, 40, [](double x, double y) { return 30 + 6 * std::cos(x / 40) * std::cos(y / 30); });
  }

  // Also planes end it where they end.
  std::vector<BlendPiece> BlendWithin(const Side& a, const Side& b, VekConnectTool& tool, VekCurve* commonEdge) {
    std::unique_ptr<VekConnect> blend = Create(a.Get(), b.Get(), tool, true);
    if (commonEdge) blend->SetCommonCurve(commonEdge, nullptr, nullptr);
    return Blend(std::move(blend));
  }

  std::vector<VekEdgeCurve*> FindEdges(const Side& a, const Side& b) {
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(factory, newest, a.face->surface, b.face->surface, VekSkillRunNow));
    std::vector<VekEdgeCurve*> edges;
    while (meeting->NextCurve()) edges.push_back(meeting->GetEdgeCurve());
    return edges;
  }

  PartFaces faces;
};

VekMathPoint EvalAt(const VekGeometry* curve, double ratio) {
  const auto& on = dynamic_cast<const VekCurve&>(*curve);
  VekCrvParam at;
  at.SetParam(ratio, on.GetLimits());
  return on.EvalPoint(at);
}

double GetLength(const VekGeometry* curve) {
  constexpr int kSteps = 400;
  double length = 0;
  for (int i = 1; i <= kSteps; ++i)
    length += EvalAt(curve, i / double(kSteps)).DistanceTo(EvalAt(curve, (i - 1) / double(kSteps)));
  return length;
}

// By how much the balls below all places of a blend miss both faces, and its borders the faces on which they lie.
double MeasureMiss(const BlendPiece& blend, const Side& a, const Side& b, double radius) {
  constexpr int kAlong = 23, kAcross = 4;
  double worst = 0;
  for (int i = 0; i <= kAlong; ++i) {
    for (int j = 0; j <= kAcross && radius > 0; ++j) {
      VekSurParam at;
      at.SetParam(i / double(kAlong), j / double(kAcross), blend.surface->GetLimits());
      VekMathVector normal;
      if (!blend.surface->EvalNormal(at, normal)) continue;
      const VekMathPoint centre = blend.surface->EvalPoint(at) + normal * (blend.orientation * radius);
      for (const Side& side : {a, b})
        worst = std::max(worst, std::fabs(side.side * side.face->distance(centre) - radius));
    }
    worst = std::max({worst, std::fabs(a.face->distance(EvalAt(blend.borders[0], i / double(kAlong)))),
                      std::fabs(b.face->distance(EvalAt(blend.borders[1], i / double(kAlong))))});
  }
  return worst;
}

// The largest gap between an end of a piece and the nearest end of another one, or of its own.
double MeasureGap(const std::vector<BlendPiece>& blends) {
  std::vector<std::array<VekMathPoint, 2>> ends;
  for (const BlendPiece& blend : blends)
    for (const double end : {0., 1.}) ends.push_back({EvalAt(blend.borders[0], end), EvalAt(blend.borders[1], end)});
  double worst = 0;
  for (size_t i = 0; i < ends.size(); ++i) {
    double least = 1e300;
    for (size_t j = 0; j < ends.size(); ++j)
      if (i != j)
        least = std::min(least, std::max(ends[i][0].DistanceTo(ends[j][0]), ends[i][1].DistanceTo(ends[j][1])));
    worst = std::max(worst, least);
  }
  return worst;
}

struct EdgeCase {
  const char* first;
  int firstSide;
  const char* second;
  int secondSide;
  double size;
  size_t pieces;  // seams cut some
  bool isClosed, isChamfered;
};

void ExpectEdges(void (PartModel::*draw)(), const std::vector<EdgeCase>& edges) {
  std::vector<std::array<double, 2>> wanted(2 * edges.size());
  for (const Drawn& drawn : kDrawn) {
    PartModel model(drawn);
    (model.*draw)();
    for (size_t n = 0; n < edges.size(); ++n)
      for (const bool isSwapped : {false, true})
        for (const bool isChamfer : {false, true}) {
          const EdgeCase& edge = edges[n];
          if (isChamfer && !edge.isChamfered) continue;
          SCOPED_TRACE(testing::Message()
                       << edge.first << ", " << edge.second << " at " << drawn.scale << " as " << drawn.kind
                       << (isSwapped ? ", swapped" : "") << (isChamfer ? ", flat" : ""));
          Side a{&model.faces[edge.first], edge.firstSide}, b{&model.faces[edge.second], edge.secondSide};
          if (isSwapped) std::swap(a, b);
          const double size = edge.size * drawn.scale;
          VekConstantFilletTool ball(model.newest, size);
          VekChamferTool chamfer(model.newest, size, size, VekChamferD1D2ToolType);
          VekConnectTool& tool = isChamfer ? static_cast<VekConnectTool&>(chamfer) : ball;
          std::vector<BlendPiece> beside;
          for (VekEdgeCurve* const common : model.FindEdges(a, b))
            for (const BlendPiece& blend : model.BlendWithin(a, b, tool, common)) beside.push_back(blend);
          for (const std::vector<BlendPiece>& blends : {model.BlendWithin(a, b, tool, nullptr), beside}) {
            std::array<double, 2> lengths{};
            EXPECT_EQ(blends.size(), edge.pieces);
            for (const BlendPiece& blend : blends) {
              EXPECT_LE(MeasureMiss(blend, a, b, isChamfer ? 0 : size), model.factory->GetResolution());
              for (const size_t i : {0, 1}) lengths[isSwapped ? 1 - i : i] += GetLength(blend.borders[i]) / drawn.scale;
            }
            if (edge.isClosed) {
              EXPECT_LE(MeasureGap(blends), model.factory->GetResolution());
            }
            std::array<double, 2>& first = wanted[2 * n + isChamfer];
            if (first[0] == 0) first = lengths;
            for (const size_t i : {0, 1}) EXPECT_NEAR(lengths[i], first[i], kSame) << i;
          }
        }
  }
}

}  // namespace

TEST(OrdinaryParts, EdgesOfAShaft) {
  ExpectEdges(&PartModel::DrawShaft, {{"shaft", 1, "below the flange", -1, 3, 1, true, true},
                                      {"rim", -1, "flange", -1, 2, 1, true, true},
                                      {"seat", 1, "flange", 1, 5, 1, true, true},
                                      {"countersink", 1, "end", -1, 1, 1, true, true},
                                      {"bore", 1, "countersink", 1, 2, 1, true, true},
                                      {"hole", 1, "flange", -1, 1, 1, true, true},
                                      {"cross hole", 1, "seat", -1, 1, 3, true, true},
                                      {"cross hole", 1, "bore", 1, 1, 7, true, false},
                                      {"cross hole", -1, "bore", -1, 1, 7, true, false},
                                      {"oil hole", 1, "bore", 1, 1, 2, true, true},
                                      {"side of the key way", -1, "floor of the key way", 1, 2, 1, false, true},
                                      {"side of the key way", 1, "shaft", -1, 1, 2, false, true}});
}

TEST(OrdinaryParts, EdgesOfAShell) {
  ExpectEdges(&PartModel::DrawShell, {{"floor", 1, "+x", -1, 3, 1, false, true},
                                      {"+x", -1, "+y", -1, 5, 1, false, true},
                                      {"rib", -1, "floor", 1, 2, 1, false, true},
                                      {"rib", -1, "-y", -1, 2, 1, false, true},
                                      {"post", 1, "floor", 1, 5, 1, true, true},
                                      {"lid", -1, "+x", -1, 3, 1, false, true},
                                      {"lid", -1, "post", 1, 2, 1, true, true},
                                      {"lid", 1, "hole", 1, 1, 1, true, true}});
}

// The corners of the shell are rounded first. Then a fillet runs round the floor, or below the lid, over walls and
// corners: each piece ends where the next one begins. Its size may vary, or be that of the corners.
TEST(OrdinaryParts, FilletsRunOverRoundedCorners) {
  constexpr double kCorner = 5;
  const char* const walls[] = {"+x", "+y", "-x", "-y"};
  for (const Drawn& drawn : kDrawn) {
    PartModel model(drawn);
    model.DrawShell();
    const double resolution = model.factory->GetResolution();
    VekConstantFilletTool corner(model.newest, kCorner * drawn.scale);
    for (size_t i = 0; i < 4; ++i) {
      const PartFace* const beside[] = {&model.faces[walls[i]], &model.faces[walls[(i + 1) % 4]]};
      const std::vector<BlendPiece> round = model.Blend(Side{beside[0], -1}.Get(), Side{beside[1], -1}.Get(), corner);
      ASSERT_EQ(round.size(), 1u);
      const BlendSupport support{round[0].surface, round[0].orientation};
      for (const auto& [name, side] : {std::pair("floor", 1), std::pair("lid", -1)})
        for (const double part : {0.6, 1.}) {
          SCOPED_TRACE(testing::Message() << name << " at " << walls[i] << ", " << part << " at " << drawn.scale);
          const Side base{&model.faces[name], side};
          const double radius = part * kCorner * drawn.scale;
          VekConstantFilletTool tool(model.newest, radius);
          const std::vector<BlendPiece> blends = model.Blend(base.Get(), support, tool);
          ASSERT_EQ(blends.size(), 1u);
          double misses[2][2];  // of the balls at both ends, from the walls
          for (const int end : {0, 1}) {
            VekSurParam at;
            VekMathVector normal;
            at.SetParam(end, 0.5, blends[0].surface->GetLimits());
            ASSERT_TRUE(blends[0].surface->EvalNormal(at, normal));
            const VekMathPoint centre = blends[0].surface->EvalPoint(at) + normal * (blends[0].orientation * radius);
            EXPECT_NEAR(side * base.face->distance(centre), radius, resolution);
            for (const int wall : {0, 1}) misses[end][wall] = std::fabs(beside[wall]->distance(centre) + radius);
          }
          EXPECT_LE(std::min(std::max(misses[0][0], misses[1][1]), std::max(misses[0][1], misses[1][0])), resolution);

          const PartFace face{support.surface, nullptr, support.side};
          const std::vector<VekEdgeCurve*> edges = model.FindEdges(base, {&face, 1});
          ASSERT_EQ(edges.size(), 1u);
          const VekCrvLimits on = edges[0]->GetLimits();
          const double places[] = {0, 0.5, 1}, sizes[] = {radius, 0.9 * radius, radius};
          VekVariableFilletTool varying(model.newest, edges[0], model.factory->CreateSplineLaw(3, places, sizes),
                                        model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
          EXPECT_EQ(model.Blend(base.Get(), support, varying, edges[0]).size(), 1u);
        }
    }
  }
}

// Two edges of the floor and the one between the walls, all rounded alike: a ball fills the corner. It stands still, so
// nothing leads there from beside it.
TEST(OrdinaryParts, RoundedEdgesMeetInABall) {
  const char* const walls[] = {"+x", "+y", "-x", "-y"};
  for (const Drawn& drawn : {Drawn{1, false, PartFaces::kNurbs}, {100, false, PartFaces::kNurbsFrom0To1}, kDrawn[2]}) {
    PartModel model(drawn);
    model.DrawShell();
    const double radius = 2 * drawn.scale;
    VekConstantFilletTool tool(model.newest, radius);
    const Side floor{&model.faces["floor"], 1};
    std::vector<BlendPiece> edges;
    for (const char* const wall : walls)
      for (const BlendPiece& edge : model.BlendWithin(floor, {&model.faces[wall], -1}, tool, nullptr))
        edges.push_back(edge);
    ASSERT_EQ(edges.size(), 4u);
    for (size_t i = 0; i < 4; ++i) {
      SCOPED_TRACE(testing::Message() << walls[i] << " at " << drawn.scale << " as " << drawn.kind);
      const BlendPiece &first = edges[i], &second = edges[(i + 1) % 4];
      const std::vector<BlendPiece> corner =
          model.Blend({first.surface, first.orientation}, {second.surface, second.orientation}, tool);
      ASSERT_EQ(corner.size(), 1u);
      ExpectRollingBall(corner[0], {first.surface, first.orientation}, {second.surface, second.orientation}, radius);
    }
  }
}

// A fillet touches its faces along its borders, and these are what it shares with them.
TEST(OrdinaryParts, FilletsTouchTheirFacesAlongTheirBorders) {
  for (const Drawn& drawn : kDrawn) {
    PartModel model(drawn);
    model.DrawShaft();
    const Side first{&model.faces["cross hole"], 1};
    for (const Side& second : {Side{&model.faces["seat"], -1}, Side{&model.faces["oil hole"], 1}}) {
      VekConstantFilletTool tool(model.newest, drawn.scale);
      for (const BlendPiece& blend : model.Blend(first.Get(), second.Get(), tool))
        for (const bool isSecond : {false, true}) {
          const PartFace face{blend.surface, nullptr, 1};
          const std::vector<VekEdgeCurve*> shared = model.FindEdges({isSecond ? second : first}, {&face, 1});
          double length = 0;
          for (const VekEdgeCurve* const curve : shared) length += GetLength(curve);
          EXPECT_NEAR(length / drawn.scale, GetLength(blend.borders[isSecond]) / drawn.scale, kSame) << drawn.scale;
        }
    }
  }
}

// Where pipes of one width cross, a fillet has no width. A search ended anywhere within the resolution of that place,
// after twenty ever shorter steps, and in the last of them the fillet did not touch the pipes.
TEST(OrdinaryParts, FilletsEndExactlyWherePipesOfOneWidthCross) {
  constexpr double kUnit = 1e-3;  // the part is drawn in metres
  for (const double radius : {10., 15., 20.})
    for (const double size : {1., 2., 3., 5.}) {
      BlendModel model(kUnit);
      const auto makePipe = [&](const VekMathVector& axis) {
        return model.factory->CreateCylinder(VekMathAxis({}, kUp, axis ^ kUp, axis), radius * kUnit, -60 * kUnit,
                                             60 * kUnit, 0, Vek2PI);
      };
      VekConstantFilletTool fillet(model.newest, size * kUnit);
      const std::unique_ptr<VekConnect> blend = model.Create({makePipe(kX), 1}, {makePipe(kY), 1}, fillet);
      blend->Run();
      EXPECT_EQ(blend->GetNumberOfResults(), 4);
      for (blend->Beginning(); blend->Next();) {
        const VekCurve* const contact = blend->GetPiece()->GetGuide(0);
        for (const VekCrvParam& end : {contact->GetStartLimit(), contact->GetEndLimit()}) {
          const VekMathPoint place = contact->EvalPoint(end);
          EXPECT_NEAR(std::hypot(place[0], place[1]) / kUnit, 0, 1e-6) << radius << ", " << size;
        }
      }
    }
}

// Typed widths are hardly ever one. Then the contacts don't cross: they turn off just before, and go round each pipe.
// The march took the place between them for a crossing, and fillets ended up to a millimetre behind it, on their
// neighbours.
TEST(OrdinaryParts, FilletsTurnOffWherePipesHaveAlmostOneWidth) {
  constexpr double kRadius = 10;
  for (const double size : {1., 3.})
    for (const int side : {-1, 1}) {
      double whole = 0;  // of pipes of one width
      for (const double wider : {0., 1e-6, 3e-5, 1e-4, 5e-4}) {
        BlendModel model;
        const auto makePipe = [&](const VekMathVector& axis, double radius) {
          return model.factory->CreateCylinder(VekMathAxis({}, kUp, axis ^ kUp, axis), radius, -60, 60, 0, Vek2PI);
        };
        VekConstantFilletTool fillet(model.newest, size);
        const std::unique_ptr<VekConnect> blend =
            model.Create({makePipe(kX, kRadius), side}, {makePipe(kY, kRadius + wider), side}, fillet);
        blend->Run();
        double length = 0;
        for (blend->Beginning(); blend->Next();) length += GetLength(blend->GetPiece()->GetGuide(0));
        if (wider == 0) whole = length;
        EXPECT_LE(length, whole + 0.01) << size << " on side " << side << ", wider by " << wider;
        EXPECT_GE(length, whole - 1) << size << " on side " << side << ", wider by " << wider;
      }
    }
}

// There a march may stop on the crossing but for rounding. It ended as if it were lost, a resolution before.
TEST(OrdinaryParts, ChamfersMeetWherePipesOfOneWidthCross) {
  for (const auto& [radius, size] : {std::pair(10., 5.), std::pair(15., 3.), std::pair(20., 2.)}) {
    BlendModel model;
    const auto makePipe = [&, r = radius](const VekMathVector& axis) {
      return model.factory->CreateCylinder(VekMathAxis({}, kUp, axis ^ kUp, axis), r, -60, 60, 0, Vek2PI);
    };
    VekChamferTool chamfer(model.newest, size, size, VekChamferD1D2ToolType);
    const std::unique_ptr<VekConnect> blend = model.Create({makePipe(kX), -1}, {makePipe(kY), -1}, chamfer, true);
    blend->Run();
    std::vector<VekMathPoint> ends;
    for (blend->Beginning(); blend->Next();)
      for (const double end : {0., 1.}) ends.push_back(EvalAt(blend->GetPiece()->GetGuide(0), end));
    ASSERT_FALSE(ends.empty());
    for (const VekMathPoint& a : ends)
      for (const VekMathPoint& b : ends) {
        const double gap = a.DistanceTo(b);
        EXPECT_TRUE(gap <= 3e-4 || gap > 0.1) << gap << " at " << radius;
      }
  }
}

// Facets of a reflector bulge. The roundings of two joints meet in a corner, where both touch the facet between them. A
// march began beside them there, and their edge had no geometry.
TEST(OrdinaryParts, RoundedJointsOfFacetsMeetInAnEdge) {
  constexpr double kFocus = 25, kWidth = 15, kHeight = 12, kBulge = 25, kWider = 1.4;
  BlendModel model;
  const auto makeFacet = [&](double x, double y) {
    const auto getPlace = [=](double u, double v) {
      const double a = kWider * kWidth * (u - 0.5), b = kWider * kHeight * (v - 0.5);
      const double height = (x * x + y * y) / (4 * kFocus), rise = (x * a + y * b) / (2 * kFocus);
      return VekMathPoint(x + a, y + b, height + rise + (a * a + b * b) / (2 * kBulge));
    };
    return MakeSplineSurface(model.factory, getPlace, kWider * kWidth, kWider * kHeight, 4, 4);
  };
  VekConstantFilletTool tool(model.newest, 1);
  const BlendSupport facet = {makeFacet(0, kHeight), -1};
  std::vector<VekSurface*> roundings;
  for (VekSurface* const neighbour : {makeFacet(kWidth, kHeight), makeFacet(0, 0)})
    for (const BlendPiece& piece : model.Blend(facet, {neighbour, -1}, tool)) roundings.push_back(piece.surface);
  ASSERT_EQ(roundings.size(), 2);
  for (const size_t first : {0, 1}) {
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, roundings[first], roundings[1 - first], VekSkillRunNow));
    ASSERT_TRUE(meeting->NextCurve());
    ASSERT_TRUE(meeting->GetEdgeCurve());
    for (const double end : {0., 1.})
      EXPECT_LE(EvalAt(meeting->GetPCurve(0), end).DistanceTo(EvalAt(meeting->GetPCurve(1), end)), 1e-3);
  }
}

// A dish that was turned from a polyline has a crease round each ring. Marches leap over these, and each leaves one
// side and reaches the other elsewhere: what others found there, too, was told again, or left out.
TEST(OrdinaryParts, ABossOnADishOfRingsIsRoundedOnce) {
  const struct {
    double focus, ring, boss, x, y, size;
    int pieces;
  } parts[] = {{30, 4, 4, 15, 0, 1, 8},
               {34.73, 5.8, 6.38, -20.68, -4.98, 0.9, 5},
               {39.16, 2.135, 6.78, 0.34, 0.915, 2.027, 4},
               {18, 2, 2, 0.5, 0.9, 1, 4}};
  for (const auto& part : parts) {
    constexpr int kRings = 8;
    BlendModel model;
    VekMathSetOfPoints places(kRings + 1);
    std::vector<double> radii;
    for (int i = 0; i <= kRings; ++i) {
      radii.push_back(i * part.ring);
      places[i] = VekMathPoint(radii[i], 0, radii[i] * radii[i] / (4 * part.focus));
    }
    VekCurve* const profile = model.factory->CreateNurbsCurve(MakeKnots(1, radii), 0, places, nullptr);
    const BlendSupport dish = {
        model.factory->CreateRevolutionSurface(profile, profile->GetLimits(), VekMathAxis(), 0, Vek2PI), 1};
    const VekMathAxis axis(VekMathPoint(part.x, part.y, 0), kX, kY, kUp);
    const BlendSupport boss = {model.factory->CreateCylinder(axis, part.boss, -30, 60, 0, Vek2PI), 1};
    VekConstantFilletTool fillet(model.newest, part.size);
    const std::vector<double> lengths = RunAndMeasure(*model.Create(dish, boss, fillet), 2),
                              swapped = RunAndMeasure(*model.Create(boss, dish, fillet), 2);
    EXPECT_EQ(lengths[0], part.pieces);
    EXPECT_EQ(swapped[0], part.pieces);
    EXPECT_NEAR(lengths[1], swapped[2], 0.02);
  }
}

// The foot of a branch crosses lines between the patches of both pipes at an angle. What follows it is in as many
// pieces as beside exact pipes, which have no such lines.
TEST(OrdinaryParts, BlendsRunOverLinesBetweenPatches) {
  constexpr double kPipe = 40, kBranch = 15;
  BlendModel model;
  const auto count = [&](VekSurface* pipe, VekSurface* branch) {
    std::vector<int> pieces;
    const std::unique_ptr<VekIntersectionSurSur> meeting(
        VekCreateIntersection(model.factory, model.newest, pipe, branch, VekSkillRunNow));
    while (meeting->NextCurve()) {
      VekEdgeCurve* const foot = meeting->GetEdgeCurve();
      const VekCrvLimits on = foot->GetLimits();
      VekVariableFilletTool fillet(model.newest, foot, model.factory->CreateLinearLaw(0, 3, 1, 5),
                                   model.factory->CreateLinearLaw(on.GetLowParam(), 0, on.GetHighParam(), 1));
      pieces.push_back(static_cast<int>(model.Blend({pipe, 1}, {branch, 1}, fillet, foot).size()));
      for (VekSurface* const surface : {pipe, branch})
        for (const int side : {1, -1}) {
          VekParallelConnectTool parallel(model.newest, side, model.factory->CreateConstantLaw(0, 1, 4), nullptr, 1, 0);
          auto* const itf = static_cast<VekIPGMConnectTool*>(
              VekOzmItfProtectedServices::QueryInterface(&parallel, IID_VekIPGMConnectTool, VekOzmItfKeep));
          const std::unique_ptr<VekConnect> line(
              CreateConnect(model.factory, model.newest, foot, 1, surface, 1, itf, VekSkillRunNow));
          itf->Release();
          pieces.push_back(line->GetNumberOfResults());
        }
    }
    std::sort(pieces.begin(), pieces.end());
    return pieces;
  };
  for (const double turn : {1.3, 1.42, 1.5}) {
    const VekMathVector out = kY * std::cos(turn) + kUp * std::sin(turn),
                        ahead = kX * std::cos(0.4) + kY * std::sin(0.4);
    const VekMathAxis along(VekMathPoint(-100, 0, 0), out, kX ^ out, kX), up({}, ahead, kUp ^ ahead, kUp);
    const std::vector<int> exact = count(model.factory->CreateCylinder(along, kPipe, 0, 200, 0, Vek2PI),
                                         model.factory->CreateCylinder(up, kBranch, 0, 100, 0, Vek2PI));
    ASSERT_FALSE(exact.empty());
    EXPECT_EQ(count(MakePipe(model.factory, along, kPipe, 200), MakePipe(model.factory, up, kBranch, 100)), exact)
        << turn;
  }
}
