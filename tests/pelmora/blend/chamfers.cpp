// Chamfers between two surfaces.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "AlignedModels.h"
#include "BlendModel.h"
#include "GrowsWithin.h"
#include "RandomSurfaces.h"
#include "ReplayChecks.h"
#include "SplineSurface.h"
#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendTrack.h"
#include "VekBlendTwists.h"
#include "VekCone.h"
#include "VekConnectSupport.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactoryProtected.h"
#include "VekIntCurve.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathTransformation.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPlane.h"
#include "VekPoint.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "VekTorus.h"
#include "pelmora/blend/VekChamferTool.h"
#include "pelmora/blend/VekChordalFilletTool.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConstantFilletTool.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/factories/RecognitionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"
#include "pelmora/recognition/VekSurfaceRecognizer.h"

namespace {

// Checks chamfers between two surfaces for each way in which a tool can state their size, by plain
// geometry that is independent of the blend code. MeasureOff turns one section into three errors,
// and ExpectChamfer applies it all along a piece and also checks surface, borders and
// orientations. Many tests create a blend from supports and a tool and give it to these; others
// compare the number and the lengths that RunAndMeasure returns. The supports range from planes to
// random sheets, with seams, places of contact, twists and older configuration levels as the hard
// cases.
constexpr int kTypes[] = {VekChamferD1D2ToolType, VekChamferD1A1ToolType, VekChamferDA1ToolType,
                          VekChamferApproxD1D2ToolType};

// What a section is off by, in the three ways that the tool asks for: by plain geometry, across the line where the
// tangent planes meet. The normals lead to the blend's side.
void MeasureOff(const VekMathPoint* contacts, const VekMathVector* normals, const VekChamferTool& tool, double* off) {
  // The cross product has the direction in which the tangent planes meet, and for unit normals its
  // length is the sine of the angle between them. Parallel normals make it zero, and the divisions
  // below then have no meaning, so callers must leave such places out.
  const VekMathVector line = normals[0] ^ normals[1], gap = contacts[1] - contacts[0];
  const double sine = line.Norm(), cosine = normals[0] * normals[1], first = tool.GetFirstValue(),
               second = tool.GetSecondValue();
  // Here the two values are distances of one common place from both supports. Going from each
  // contact along its normal by its distance must lead to the same place, and what is left between
  // the two ends is the error in x, y and z.
  if (tool.GetType() == VekChamferApproxD1D2ToolType)
    return (gap + normals[1] * second - normals[0] * first).GetCoord(off);
  // Setbacks are measured in each tangent plane from the line where the planes meet. With normals
  // (0, 0, 1) and (0, 1, 0) and contacts (0, 4, 0) and (0, 0, 3), the gap is (0, -4, 3), which
  // gives setbacks 4 and 3 and a width of 5.
  const double setbacks[2] = {-(gap * normals[1]) / sine, gap * normals[0] / sine}, width = gap.Norm();
  // This is the angle at the first contact, between its tangent plane and the chamfer. The second
  // argument is the part of the gap that leads in that plane towards the line. In the example
  // above it is atan2(3, 4), about 0.64.
  const double angle = std::atan2(gap * normals[0], gap * (normals[0] * cosine - normals[1]) / sine);
  // A section has to stand upright to the line, so the gap may have no part along it.
  off[0] = gap * line / sine;
  off[1] = (tool.GetType() == VekChamferDA1ToolType ? width : setbacks[0]) - first;
  // An error of the angle is multiplied by the width. All three errors are lengths then and can be
  // compared with one resolution.
  off[2] = tool.GetType() == VekChamferD1D2ToolType ? setbacks[1] - second : width * (angle - second);
}

// All sections are as the tool asks, the surface and its borders hold the contacts, and its normal and the contacts lie
// as they are told to.
void ExpectChamfer(const BlendPiece& blend, const BlendSupport& first, const BlendSupport& second,
                   const VekChamferTool& tool) {
  constexpr int kSections = 43;
  const double resolution = blend.surface->GetToleranceObject().Resolution();
  const BlendSupport supports[2] = {first, second};
  VekCrvParam ends[2];
  int orientation;
  // The limits belong to the first contact. Places on the second are derived from them by Report
  // below.
  blend.piece->GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
  double worst = 0;
  for (int k = 0; k <= kSections; ++k) {
    VekMathPoint contacts[2];
    VekMathVector normals[2], along[2];
    VekSurParam onBlend[2];
    VekCrvParam at;
    // Steps of equal size in the parameter, both ends included, make 44 sections.
    at.SetParam(std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kSections), nullptr);
    for (int i = 0; i < 2; ++i) {
      const auto& guide = *static_cast<const VekPCurve*>(blend.piece->GetGuide(i));
      VekCrvParam there = at;
      // Report takes the place on the first contact to the one on contact i that belongs to the
      // same section. The parameter is then made anew by the guide itself, since the one set above
      // has no arc.
      blend.piece->Report(0, at, i, there);
      there = guide.CreateParam(there.GetParam());
      VekSurParam uv;
      guide.GetSurParam(there, uv);
      ASSERT_TRUE(supports[i].surface->EvalNormal(uv, normals[i]));
      // With the side as a factor the normal leads to where the chamfer is, as MeasureOff needs
      // it.
      normals[i] = normals[i] * supports[i].side;
      contacts[i] = supports[i].surface->EvalPoint(uv), along[i] = guide.EvalFirstDeriv(there);
      // A contact must have a foot on the chamfer's surface, and its distance from that foot
      // counts as an error like those of the section.
      ASSERT_TRUE(blend.surface->InvertPoint(contacts[i], onBlend[i])) << i << " at " << k;
      worst = std::max(worst, contacts[i].DistanceTo(blend.surface->EvalPoint(onBlend[i])));
    }
    double off[3];
    MeasureOff(contacts, normals, tool, off);
    worst = std::max(worst, std::hypot(off[0], off[1], off[2]));
    // Both ends have to be exact as well, but there a section may touch a support or shrink, so
    // directions are compared only in between.
    if (k == 0 || k == kSections) continue;
    VekMathVector own;
    VekSurParam middle;
    // The normal is taken halfway between the feet of the two contacts, away from the borders.
    middle.SetParam(0.5, 0.5, onBlend[0], onBlend[1]);
    ASSERT_TRUE(blend.surface->EvalNormal(middle, own));
    // Times the orientation, the surface's normal must lead to the same side as the supports'
    // normals together.
    EXPECT_GT(own * (normals[0] + normals[1]) * blend.orientation, 0) << k;
    const VekMathVector line = normals[0] ^ normals[1];
    // The contact orientations are told against the line n0 ^ n1: the first contact runs with it
    // where its orientation is positive, the second against it.
    EXPECT_GT(line * along[0] * blend.piece->GetContactOrientation(0), 0) << k;
    EXPECT_LT(line * along[1] * blend.piece->GetContactOrientation(1), 0) << k;
  }
  // One bound holds for distances from the surface and for errors of the sections, as all of them
  // are lengths.
  EXPECT_LE(worst, resolution);
  for (const VekGeometry* const border : blend.borders) EXPECT_NE(border, nullptr);
}

}  // namespace

TEST(Chamfers, CutEdgesBetweenPlanesAtAnyAngle) {
  for (const double degrees : {30., 45., 90., 120., 150.}) {  // between the supports' normals
    BlendModel model;
    const double angle = degrees * VekPI / 180;
    VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50);
    // The normal of this plane is (0, -sin, -cos) of the angle. Used with side -1 it encloses just
    // this angle with the floor's normal (0, 0, 1).
    VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, -std::cos(angle), std::sin(angle)}, 20, -50, 60, 50);
    const BlendSupport supports[2] = {{floor, 1}, {wall, -1}};
    for (const int type : kTypes)
      for (const double part : {1., 0.5, 0.2})
        for (const bool isSwapped : {false, true}) {
          const bool hasAngle = type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType;
          // The angle at the first contact must stay below the one between the normals, as the
          // rest remains for the second contact. Half of it gives equal setbacks; at 90 degrees
          // and part 0.2 the tool asks for 9 degrees.
          VekChamferTool tool(model.newest, 4, hasAngle ? part * angle / 2 : part * 4, type);
          const BlendSupport &a = supports[isSwapped], &b = supports[!isSwapped];
          for (const bool isSearched : {false, true}) {
            const std::vector<BlendPiece> blends = model.Blend(model.Create(a, b, tool, isSearched));
            // Much nearer to one plane than to the other, a place has a foot beyond the edge.
            const bool isBeyond = type == VekChamferApproxD1D2ToolType && part < std::cos(angle);
            // The common place of an approximate chamfer has its foot on the first plane at 4 *
            // (part - cos) / sin from the edge. For 30 degrees and part 0.5 this is about -2.9,
            // behind the edge, and no chamfer is expected on either road.
            ASSERT_EQ(blends.size(), isBeyond ? 0u : 1u) << degrees << ", " << type << ", " << part;
            if (!isBeyond) ExpectChamfer(blends[0], a, b, tool);
          }
        }
  }
}

// Just before two supports touch, they are as slightly inclined to each other.
TEST(Chamfers, CutTheSlightestEdges) {
  constexpr double kAngle = 0.003;
  BlendModel model;
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
      slope{model.Plane({0, 0, 0}, {1, 0, 0}, {0, -std::cos(kAngle), std::sin(kAngle)}, 0, -50, 100, 50), -1};
  // With distances 4 and 4 at an angle of 0.003 the contacts lie only about 4 * 0.0015 = 0.006
  // from the edge, yet the chamfer must not be dropped as if the supports were tangent.
  VekChamferTool tool(model.newest, 4, 4, VekChamferApproxD1D2ToolType);
  for (const bool isSearched : {false, true})
    EXPECT_EQ(RunAndMeasure(*model.Create(floor, slope, tool, isSearched), 2)[0], 1) << isSearched;
}

TEST(Chamfers, CutEdgesBetweenPlanesWithoutLimits) {
  BlendModel model;
  // Neither plane has limits that could tell where the chamfer ends, and the wall's two directions
  // are neither upright to each other nor along those of the floor.
  const BlendSupport floor{model.factory->CreatePlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), 1},
      wall{model.factory->CreatePlane({3, 4, 5}, {4, 4.1, 5}, {3.02, 4.03, 6}), 1};
  VekChamferTool tool(model.newest, 3, 2, VekChamferD1D2ToolType);
  const std::vector<BlendPiece> blends = model.Blend(floor, wall, tool);
  ASSERT_EQ(blends.size(), 1u);
  // Between planes the sections are the same all along, so the surface has to be a plane.
  EXPECT_TRUE(blends[0].surface->GetBasicSurface()->IsATypeOf(VekPlane::kType));
  ExpectChamfer(blends[0], floor, wall, tool);
}

// A chamfer of equal setbacks has the contacts of the fillet, also where the floor is just as wide.
TEST(Chamfers, StandWhereFilletsDo) {
  constexpr double kRadius = 5;
  for (const double degrees : {30., 90., 150.}) {
    SCOPED_TRACE(degrees);
    BlendModel model;
    // A ball of this radius touches both planes at radius * tan(angle / 2) from the edge: 5 at 90
    // degrees, about 1.34 at 30 and 18.66 at 150.
    const double angle = degrees * VekPI / 180, setback = kRadius * std::tan(angle / 2);
    // The floor ends exactly at the contact. A contact on the very border of its support must
    // still count as inside.
    const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 100, setback), 1},
        wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, -std::cos(angle), std::sin(angle)}, 0, 0, 100, 50), -1};
    VekConstantFilletTool fillet(model.newest, kRadius);
    VekChamferTool chamfer(model.newest, setback, setback, VekChamferD1D2ToolType);
    // The chord between the contacts of the same ball is 2 * radius * sin(angle / 2), about 7.07
    // at 90 degrees, so that all three tools lead to the same contacts.
    VekChordalFilletTool chordal(model.newest, 2 * kRadius * std::sin(angle / 2));
    for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&fillet, &chamfer, &chordal})
      for (const bool isSearched : {false, true}) {
        const std::vector<BlendPiece> blends = model.Blend(model.Create(floor, wall, *tool, isSearched));
        ASSERT_EQ(blends.size(), 1u) << tool->GetType();
        VekCrvParam middle;
        for (int i = 0; i < 2; ++i) {
          const auto& border = *static_cast<const VekCurve*>(blends[0].borders[size_t(i)]);
          // The contacts run along x from 0 to 100, so the middle of either border is nearest to
          // (50, 0, 0) and as far from it as the setback.
          middle.SetParam(0.5, border.GetLimits());
          EXPECT_NEAR(border.EvalPoint(middle).DistanceTo({50, 0, 0}), setback, 1e-9) << tool->GetType() << ", " << i;
        }
      }
  }
}

// Surfaces that touch, coincide or stand upright on each other have the same blends wherever the part stands, and with
// the supports exchanged, as far as the tool does not tell them apart.
TEST(Chamfers, AreTheSameInAnAlignedPart) {
  const AlignedModels models;
  BlendModel model;
  std::vector<size_t> chosen;
  for (const char* const name : {"plate", "wall", "side of the rib", "back of the rib", "boss", "countersink", "dome"})
    for (size_t i = 0; i < models.drawn.surfaces.size(); ++i)
      if (models.drawn.surfaces[i].name == name) chosen.push_back(i);
  int found = 0;
  // Runs one tool on one pair of surfaces and returns the number of results and the lengths of the
  // contacts, in the order of a and b even if the run had them swapped.
  const auto run = [&](int type, const AlignedPart& part, size_t a, size_t b, int sides, bool isSwapped) {
    const bool hasAngle = type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType;
    double values[2] = {2, hasAngle ? 0.6 : 1.5};
    // The first bit of sides chooses the side of a, the second that of b: sides 2 means -1 for a
    // and 1 for b.
    BlendSupport supports[2] = {{part.surfaces[a].is, sides & 1 ? 1 : -1}, {part.surfaces[b].is, sides & 2 ? 1 : -1}};
    // The values have to go along with their supports, or the swapped run would ask for another
    // chamfer.
    if (isSwapped) std::swap(values[0], values[1]), std::swap(supports[0], supports[1]);
    VekChamferTool chamfer(model.newest, values[0], values[1], type);
    VekChordalFilletTool chordal(model.newest, 2);
    // The cast gives both branches one type, which the conditional operator needs in order to
    // yield a reference.
    VekConnectTool& tool = type == VekChordalFilletToolType ? static_cast<VekConnectTool&>(chordal) : chamfer;
    std::vector<double> answer = RunAndMeasure(*model.Create(supports[0], supports[1], tool), 2);
    if (isSwapped) std::swap(answer[1], answer[2]);
    found += answer[0] > 0;
    return answer;
  };
  for (const int type : {int(VekChamferD1D2ToolType), int(VekChamferD1A1ToolType), int(VekChamferDA1ToolType),
                         int(VekChamferApproxD1D2ToolType), int(VekChordalFilletToolType)})
    for (const size_t a : chosen)
      for (const size_t b : chosen)
        for (int sides = 0; sides < 4 && a < b; ++sides) {
          const std::vector<double> expected = run(type, models.drawn, a, b, sides, false);
          for (const bool isSwapped : {false, true}) {
            // With an angle the tool tells its supports apart: it is measured at the first one.
            // Exchanging them would make another chamfer, so these types are only compared in the
            // given order.
            if (isSwapped && (type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType)) continue;
            const std::vector<double> answer = run(type, models.turned, a, b, sides, isSwapped);
            for (size_t k = 0; k < answer.size(); ++k)
              EXPECT_NEAR(answer[k], expected[k], 0.01)
                  << type << ": " << models.drawn.surfaces[a].name << ", " << models.drawn.surfaces[b].name
                  << ", sides " << sides << ", swapped " << isSwapped;
          }
        }
  // Many pairs have no blend at all, and equal empty answers would pass. This makes sure that
  // enough runs found something.
  EXPECT_GT(found, 200);
}

// A flat roof over a whole turn, with a boss beside its axis.
TEST(Chamfers, SurroundABossOnARoof) {
  BlendModel model;
  for (const double slope : {0.02, 0.2, 0.7})
    for (const double angle : {0.8, VekPIBY2, 4.}) {
      // The boss stands upright at a distance of 30 from the roof's axis, and the angle moves it
      // round the roof.
      const BlendSupport roof{model.factory->CreateCone(VekMathAxis(), 30, slope, 0, Vek2PI, -25, 30), 1},
          boss{model.factory->CreateCylinder(
                   VekMathAxis(VekMathPoint(30 * std::cos(angle), 30 * std::sin(angle), 0), VekMathVector(1, 0, 0),
                               VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
                   6, -30, 30, 0, Vek2PI),
               1};
      VekChamferTool chamfer(model.newest, 2, 2, VekChamferD1D2ToolType);
      VekChordalFilletTool chordal(model.newest, 2);
      for (VekConnectTool* const tool : std::initializer_list<VekConnectTool*>{&chamfer, &chordal})
        EXPECT_GT(RunAndMeasure(*model.Create(roof, boss, *tool), 2)[2], 12 * VekPI - 0.1)
            << slope << " at " << angle << ", " << tool->GetType();
    }
}

static VekSurface* Find(const AlignedPart& part, const char* name) {
  // Takes the first surface of this name. The name must occur in the part, as the result of the
  // search is used directly.
  return std::find_if(part.surfaces.begin(), part.surfaces.end(), [&](const auto& s) { return s.name == name; })->is;
}

// From a ring across to the far side of a bore, ten times as wide as its setback: there is no nearer one.
TEST(Chamfers, MayBeWide) {
  const AlignedModels models;
  BlendModel model;
  for (const AlignedPart* const part : {&models.drawn, &models.turned}) {
    // A setback of 2 and an angle of 0.6 at the bore: the line from there meets the ring only far
    // away, which must not be taken for a failure of the search.
    VekChamferTool tool(model.newest, 2, 0.6, VekChamferD1A1ToolType);
    const std::vector<double> answer =
        RunAndMeasure(*model.Create({Find(*part, "cross bore"), -1}, {Find(*part, "ring"), -1}, tool), 2);
    EXPECT_EQ(answer[0], 4);  // two, and their mirror images
    EXPECT_NEAR(answer[1], 94.040, 0.01);
  }
}

// A log lies in a floor, and its seam above one of the edges: both edges have the same chamfers.
TEST(Chamfers, AreFoundAcrossASeam) {
  // The cylinder's axis runs along x at the given height and its angles start towards +y. For
  // radius 10 and height 2.5 the seam lies at y = 10, z = 2.5, just above the edge at y = 9.68,
  // while the edge at y = -9.68 has no seam near it.
  const struct {
    double radius, height, setback, angle;
  } logs[] = {{10, 2.5, 3, VekPI / 4}, {10, 5, 8, 0.6}, {15, 7.5, 10, 0.7}};
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  for (const auto& log : logs) {
    BlendModel model;
    VekChamferTool tool(model.newest, log.setback, log.angle, VekChamferD1A1ToolType);
    double aside = 0;
    const std::vector<BlendPiece> chamfers =
        model.Blend({model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), 1},
                    {model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, log.height), y, z, x), log.radius,
                                                   -50, 50, 0, Vek2PI),
                     1},
                    tool);
    for (const BlendPiece& chamfer : chamfers)
      aside += static_cast<const VekCurve*>(chamfer.borders[0])
                   ->EvalPoint(static_cast<const VekCurve*>(chamfer.borders[0])->GetStartLimit())
                   .GetY();
    // The sum would also be zero without any chamfers.
    EXPECT_FALSE(chamfers.empty()) << log.setback;
    EXPECT_NEAR(aside, 0, 1e-3) << log.setback;
  }
}

// Between the knots of the dimple, where it is as level as the plate, stands a bump.
TEST(Chamfers, SurroundADimple) {
  const AlignedModels models;
  BlendModel model;
  for (const AlignedPart* const part : {&models.drawn, &models.turned}) {
    VekChamferTool tool(model.newest, 2, 1.5, VekChamferD1D2ToolType);
    const std::vector<double> answer =
        RunAndMeasure(*model.Create({Find(*part, "plate"), 1}, {Find(*part, "dimple"), 1}, tool), 2);
    // One closed chamfer has to come out, as long in the turned part as in the drawn one. Taking
    // the dimple for a piece of the plate would lose it.
    EXPECT_EQ(answer[0], 1);
    EXPECT_NEAR(answer[1], 151.47, 0.01);
  }
}

TEST(Chamfers, NeedLengthsAndAnAngle) {
  BlendModel model;
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
      wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 0, -50, 100, 50), -1};
  // Lengths must be positive, and an angle must lie between 0 and pi, both excluded. The last case
  // is not a number: every comparison with it is false, so a test like value <= 0 alone would let
  // it pass.
  const struct {
    int type;
    double first, second;
  } cases[] = {{VekChamferD1D2ToolType, 0, 4},       {VekChamferD1D2ToolType, 4, -3},
               {VekChamferApproxD1D2ToolType, 4, 0}, {VekChamferD1A1ToolType, -4, 1},
               {VekChamferD1A1ToolType, 4, 0},       {VekChamferD1A1ToolType, 4, VekPI},
               {VekChamferDA1ToolType, 4, -1},       {VekChamferDA1ToolType, 4, std::nan("")}};
  for (const auto& c : cases)
    for (const bool isSearched : {false, true}) {
      VekChamferTool tool(model.newest, c.first, c.second, c.type);
      try {
        model.Create(floor, wall, tool, isSearched)->Run();
        // Reached only if Run accepted the values. Both roads have to refuse them, the closed form
        // as well as the search.
        ADD_FAILURE() << c.type << ": " << c.first << ", " << c.second;
      } catch (VekError::ThrowSmartPtr& error) {
        Flush(error);
      }
    }
}

TEST(Chamfers, GoRoundAndFindAllOnFreeFormSurfaces) {
  BlendModel model;
  // Makes a free-form sheet 100 by 120 with the given inclination across y. Two of them with
  // opposite slopes meet along an edge that winds from one side to the other.
  const auto makeHills = [&](double slope, double height) {
    return MakeSplineSurface(
        model.factory,
        [=](double u, double v) {
          const double x = 100 * u, y = 120 * v - 60;
          return VekMathPoint(x, y, slope * y + height * std::sin(0.05 * x + 0.02 * y) + 0.002 * y * y);
        },
        100, 120);
  };
  VekSurface* const plate = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
  VekSurface* const pillar = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(3, 4, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 20,
      -30, 30, 0, Vek2PI);
  // The hill rises above the plate at height 0 where x * x + 1.5 * y * y is below 500 * ln(30 /
  // 8), about 661. The edge is therefore a closed oval, about 25.7 wide in x and 21 in y from the
  // middle.
  VekSurface* const boss = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u - 50, y = 100 * v - 50;
        return VekMathPoint(x, y, 30 * std::exp(-(x * x + 1.5 * y * y) / 500) - 8);
      },
      100, 100);
  const BlendSupport pairs[][2] = {
      {{makeHills(0.6, 8), 1}, {makeHills(-0.5, 5), 1}}, {{plate, 1}, {pillar, 1}}, {{boss, 1}, {plate, 1}}};
  for (const auto& [first, second] : pairs)
    for (const int type : kTypes) {
      const bool hasAngle = type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType;
      VekChamferTool tool(model.newest, 4, hasAngle ? 0.4 : 3.5, type);
      const std::vector<BlendPiece> blends = model.Blend(first, second, tool);
      ASSERT_EQ(blends.size(), 1u) << type;
      ExpectChamfer(blends[0], first, second, tool);
      // Chamfers round the pillar and round the boss close on themselves, and the one between the
      // hills is open. The address tells the first pair from the others, which works because the
      // names are bound to the elements themselves.
      EXPECT_EQ(blends[0].piece->HasCoincidentPoints(), &first != &pairs[0][0]);

      // Looks for sections by the geometry of MeasureOff alone, to see that the pieces leave none
      // out. Where the normals are parallel no section can be measured, and the function says so
      // with false.
      ExpectComplete(blends, first, second, 200,
                     [&](const VekMathPoint* contacts, const VekMathVector* normals, double* f) {
                       if (normals[0].IsParallel(normals[1])) return false;
                       MeasureOff(contacts, normals, tool, f);
                       return true;
                     });
    }
}

// As wide as the cup, the chamfer is a cone whose contact on the floor rests; wider, it runs back beyond the axis.
TEST(Chamfers, AreTwistedInNarrowCups) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60);
  VekSurface* const cup = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)), 10,
      -30, 30, 0, Vek2PI);
  // In the cup of radius 10 the contact on the floor is a circle of radius 10 - width: 2 for the
  // first width, a point for the second, and -2 for the third, which means beyond the axis.
  for (const double width : {8., 10., 12.})
    for (const bool isSwapped : {false, true}) {
      const BlendSupport supports[2] = {{floor, 1}, {cup, -1}};
      // The width always belongs to the floor and the 5 to the cup, so the values change places
      // with the supports.
      VekChamferTool tool(model.newest, isSwapped ? 5 : width, isSwapped ? width : 5, VekChamferD1D2ToolType);
      const std::vector<BlendPiece> blends = model.Blend(supports[isSwapped], supports[!isSwapped], tool);
      ASSERT_EQ(blends.size(), 1u) << width;
      // The floor has the index isSwapped. Its border shrinks to a point at exactly the cup's
      // radius; smaller and wider ones both have a curve there.
      EXPECT_EQ(dynamic_cast<VekPoint*>(blends[0].borders[isSwapped]) != nullptr, width == 10);
      const int onCup = !isSwapped;
      VekCrvParam ends[2];
      int orientation, kind;
      blends[0].piece->GetSupportCurveLimits(ends[0], ends[1], orientation, onCup);
      // Only the contact that went beyond the axis twists the surface. The kind then counts from 1
      // the support that was asked for: 2 if the cup is the second one, 1 if it is the first.
      EXPECT_EQ(blends[0].piece->TwistedSurface(ends[0], ends[1], onCup, kind), width > 10);
      EXPECT_EQ(kind, width <= 10 ? 0 : 1 + onCup) << width;
      // A twisted surface has no one side on which its normal could be checked.
      if (kind != 0) continue;
      VekSurParam middle;
      middle.SetParam(0.5, 0.5, blends[0].surface->GetLimits());
      VekMathVector normal;
      ASSERT_TRUE(blends[0].surface->EvalNormal(middle, normal));
      EXPECT_GT(normal[2] * blends[0].orientation, 0) << width;
    }
}

// Whoever tells that a chamfer has a bad shape learns where a contact runs more than 14 degrees askew of the line
// across which the sections stand.
TEST(Chamfers, OfABadShapeAreToldWhereTheyRunAskew) {
  BlendModel model;
  VekSurface* const waves = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        const double x = 100 * u, y = 120 * v - 60;
        return VekMathPoint(x, y, 0.6 * y + 8 * std::sin(0.1 * x) * (1 + y / 60));
      },
      100, 120);
  const BlendSupport supports[2] = {{waves, 1}, {model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, -0.4}, 0, -60, 100, 60), 1}};
  // The first run doesn't tell the tool of a bad shape and so must get no zones; the other two do,
  // at a current level and at an old one.
  for (const auto& [isTold, level] :
       {std::pair(false, 12000), {true, 12000}, {true, int(VekOzmVersionLevel_Chamfer_Untwist)}}) {
    // The level has to be set before the tool and the blend are made, as both take the same
    // configuration.
    VekSetOzmLevel(model.newest, static_cast<short>(level));
    VekChamferTool tool(model.newest, 4, 4, VekChamferD1D2ToolType);
    tool.SetBadShapeStaus(isTold);
    const std::vector<BlendPiece> blends = model.Blend(supports[0], supports[1], tool);
    ASSERT_EQ(blends.size(), 1u);
    const VekConnectPieceCx2& piece = *blends[0].piece;
    VekCrvParam ends[2];
    int orientation;
    VekMathSetOfLongs kinds;
    VekMathSetOfPointsND zones(2);
    piece.GetSupportCurveLimits(ends[0], ends[1], orientation, 0);
    EXPECT_EQ(piece.TwistedSurface(ends[0], ends[1], 0, kinds, zones), isTold);
    if (!isTold) continue;
    if (level < 12000) {  // of old, all of it
      ASSERT_EQ(zones.GetNumberOfPoints(), 1);
      // A zone may be given from its higher to its lower end, hence the absolute value.
      EXPECT_EQ(std::fabs(zones[0][1] - zones[0][0]), ends[1].GetParam() - ends[0].GetParam());
      continue;
    }
    constexpr int kPlaces = 60;
    int askew = 0;
    for (int k = 0; k <= kPlaces; ++k) {
      const double at = std::lerp(ends[0].GetParam(), ends[1].GetParam(), double(k) / kPlaces);
      VekMathVector normals[2], ways[2];
      for (int i = 0; i < 2; ++i) {
        const auto& contact = *static_cast<const VekPCurve*>(piece.GetGuide(i));
        VekCrvParam there;
        VekSurParam uv;
        there.SetParam(at, nullptr);
        // The same variable is the place on the first contact and the answer for contact i.
        piece.Report(0, there, i, there);
        contact.GetSurParam(contact.CreateParam(there.GetParam()), uv);
        supports[i].surface->EvalNormal(uv, normals[i]);
        ways[i] = contact.EvalFirstDeriv(contact.CreateParam(there.GetParam()));
      }
      const VekMathVector line = normals[0] ^ normals[1];
      double angle = 0;
      for (const VekMathVector& way : ways)
        angle = std::max(angle, std::atan2((way ^ line).Norm(), std::fabs(way * line)));
      bool isInside = false;
      for (int i = 0; i < zones.GetNumberOfPoints(); ++i)
        isInside = isInside || (at >= std::min(zones[i][0], zones[i][1]) && at <= std::max(zones[i][0], zones[i][1]));
      // Within a tenth of a degree of the limit, a sampled place may fall on either side of a
      // zone's end.
      if (std::fabs(angle * 180 / VekPI - 14) < 0.1) continue;
      EXPECT_EQ(isInside, angle * 180 / VekPI > 14) << k << ", " << angle * 180 / VekPI;
      askew += isInside;
    }
    // Some places have to lie in zones and some outside. Otherwise the comparison above would have
    // tested one answer only.
    EXPECT_GT(askew, 0);
    EXPECT_LT(askew, kPlaces);
  }
}

// There the chamfer may have to end. The second support dips back through the floor.
TEST(Chamfers, HaveASectionWhereAContactPassesThroughTheOtherSupport) {
  constexpr double kWidth = 4;
  for (const auto& [isSwapped, level] : {std::pair(false, 12000), {true, 12000}, {false, 0}}) {
    BlendModel model;
    VekSetOzmLevel(model.newest, static_cast<short>(level));
    const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
        slope{MakeSplineSurface(
                  model.factory,
                  [](double u, double v) {
                    const double x = 100 * u, y = 30 * v - 10;
                    // The floor's contact lies near y = -4, and there the slope comes back to the
                    // floor's height at x = 48: 0.6 * -4 + 0.05 * 48 * 16 / 16 = 0. From there on
                    // it lies above this contact.
                    return VekMathPoint(x, y, 0.6 * y + 0.05 * x * y * y / 16);
                  },
                  100, 30),
              1};
    VekChamferTool tool(model.newest, kWidth, kWidth, VekChamferD1D2ToolType);
    // Starts from a value far above the bound, so that a contact without inner sections fails at
    // the current level.
    double nearest = kWidth;
    for (const BlendPiece& blend : model.Blend(isSwapped ? slope : floor, isSwapped ? floor : slope, tool)) {
      const auto& contact = *static_cast<const VekCurve*>(blend.piece->GetGuide(isSwapped));
      // Begins with the second arc, whose start is the first section inside the contact; the start
      // of the first arc is just the end of the whole.
      for (int arc = 2; arc <= contact.GetNumberOfArcs(); ++arc) {
        VekCrvLimits limits;
        contact.GetArcLimits(arc, limits);
        const VekMathPoint place = contact.EvalPoint(limits.GetLow());
        VekSurParam onSlope;
        if (slope.surface->InvertPoint(place, onSlope))
          nearest = std::min(nearest, place.DistanceTo(slope.surface->EvalPoint(onSlope)));
      }
    }
    // At the current level one of these sections must stand where the floor's contact passes
    // through the slope. At level 0 none is expected there.
    EXPECT_EQ(nearest <= 1e-5, level > 0) << nearest;
  }
}

// What pieces told of themselves of old.
TEST(Chamfers, TellLessOfThemselvesUnderOlderConfigurations) {
  // Each row holds what a level answers: newer levels know more, and the last has the full
  // behaviour. Changing an answer without its level would change parts that were made under the
  // older one.
  const struct {
    int level;
    bool isTwistPertinent, hasRadius, isPlane, isClosed;
    int twist;
  } cases[] = {{0, true, false, false, false, VekBlendTwistsSomehow},
               {VekOzmVersionLevel_Chamfer_TwistDetection, false, false, false, true, 0},
               {VekOzmVersionLevel_Chamfer_Untwist, true, false, false, true, VekBlendSecondTwists},
               {VekOzmVersionLevel_Fillet_R19SP5, true, true, false, true, VekBlendSecondTwists},
               {VekOzmVersionLevel_CenterCanonicalPlaneChamfer, true, true, true, true, VekBlendSecondTwists}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.level);
    BlendModel model;
    VekSetOzmLevel(model.newest, static_cast<short>(c.level));
    const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, -60, -60, 60, 60), 1},
        wall{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, -60, -60, 60, 60), -1},
        cup{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0),
                                                      VekMathVector(0, 1, 0), VekMathVector(0, 0, 1)),
                                          10, -30, 30, 0, Vek2PI),
            -1};
    // On the floor 12 goes beyond the axis of the cup of radius 10, so that the round chamfer is
    // twisted and its answers about twists can differ.
    VekChamferTool tool(model.newest, 12, 5, VekChamferD1D2ToolType);
    const std::vector<BlendPiece> straight = model.Blend(floor, wall, tool), round = model.Blend(floor, cup, tool);
    ASSERT_EQ(straight.size(), 1u);
    ASSERT_EQ(round.size(), 1u);
    const VekConnectPieceCx2& piece = *round[0].piece;
    EXPECT_EQ(piece.IsTwistDetectionPertinent(), c.isTwistPertinent);
    EXPECT_EQ(piece.HasCoincidentPoints(), c.isClosed);
    // At all but the last level even the chamfer between two planes is no canonical plane.
    EXPECT_EQ(straight[0].surface->GetBasicSurface()->IsATypeOf(VekPlane::kType) != 0, c.isPlane);
    VekCrvParam ends[2];
    int orientation, kind;
    piece.GetSupportCurveLimits(ends[0], ends[1], orientation, 1);
    // Only the kind matters here: the oldest level says just that it twists somehow, the next one
    // nothing, and the newer ones which contact does.
    piece.TwistedSurface(ends[0], ends[1], 1, kind);
    EXPECT_EQ(kind, c.twist);
    double radius = 0, gap = 0;
    const double error[3] = {0, 0, 0.01}, none[3] = {}, way[3] = {1, 0, 0};
    if (c.hasRadius) {
      piece.GetFilletRadius(1, ends[0], radius);
      // The radius told for a chamfer is the mean of its setbacks, (12 + 5) / 2 = 8.5.
      EXPECT_EQ(radius, 8.5);
    } else {
      EXPECT_THROW(piece.GetFilletRadius(1, ends[0], radius), VekError::ThrowSmartPtr);
    }
    // Without a radius there is no gap either: the call returns false, and gap keeps its 0. With
    // one, the error of 0.01 upright to the way is the gap itself.
    EXPECT_EQ(piece.ComputeMaxGap(1, ends[0], error, none, way, gap), c.hasRadius);
    EXPECT_NEAR(gap, c.hasRadius ? 0.01 : 0, 1e-9);
  }
}

// Where the supports close up to the wanted angle, a chamfer of given width ends with a contact on their edge. One at a
// given distance gets so wide that it leaves the slope.
TEST(Chamfers, RunOnAsTheirSupportsCloseUp) {
  constexpr double kAngle = 0.7, kDepth = 50;
  BlendModel model;
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -50, 100, 50), 1},
      slope{MakeSplineSurface(
                model.factory,
                [](double u, double v) {
                  // The slope's angle falls from 1.0 at x = 0 to 0.5 at x = 100 and equals the
                  // tool's 0.7 at x = 60, where the angle left for the second contact becomes
                  // zero.
                  return VekMathPoint(100 * u, kDepth * v, kDepth * v * std::tan(kAngle + 0.3 - 0.5 * u));
                },
                100, kDepth),
            1};
  for (const int type : {VekChamferDA1ToolType, VekChamferD1A1ToolType}) {
    VekChamferTool tool(model.newest, type == VekChamferDA1ToolType ? 4 : 1, kAngle, type);
    const std::vector<BlendPiece> blends = model.Blend(floor, slope, tool);
    ASSERT_EQ(blends.size(), 1u);
    ExpectChamfer(blends[0], floor, slope, tool);
    double ends[2][10];
    // Each end holds four parameters, then the point of the first contact from index 4 and that of
    // the second from index 7. The end with the larger x is the one where the supports close up.
    blends[0].piece->GetEndPoints(ends[0], ends[1]);
    const double* const last = ends[0][4] > ends[1][4] ? ends[0] : ends[1];
    // With a fixed width the setback on the floor is 4 * sin(rest) / sin(slope), which goes to 0
    // with the rest of the angle: the contact arrives at the edge y = 0. With a fixed setback the
    // other contact runs away without bound and leaves the slope at its far border, y = 50.
    if (type == VekChamferDA1ToolType)
      EXPECT_NEAR(last[5], 0, 0.01);
    else
      EXPECT_NEAR(last[8], kDepth, 1e-6);
  }
}

// A boss stands on a slope that is just as steep as the chamfer: at its lowest place the chamfer's contact touches the
// edge, and goes on.
TEST(Chamfers, GoOnWhereTheyTouchTheEdge) {
  BlendModel model;
  // The slope rises at 45 degrees and the tool's angle is also pi / 4. Inside the boss the angle
  // between both supports changes on the way round, and in one place it comes down to the tool's.
  const BlendSupport slope{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 1}, -60, -60, 60, 60), -1},
      boss{model.factory->CreateCylinder(VekMathAxis(), 5, -40, 40, 0, Vek2PI), -1};
  VekChamferTool tool(model.newest, 3, VekPI / 4, VekChamferDA1ToolType);
  const std::vector<double> answer = RunAndMeasure(*model.Create(slope, boss, tool), 2);
  // One whole chamfer is wanted, not one that is cut in two or left open where the setback becomes
  // zero.
  EXPECT_EQ(answer[0], 1);
  EXPECT_NEAR(answer[1], 24.87, 0.01);
  // Where it touches the edge everywhere there is none.
  const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 60, 40), 1},
      ramp{model.Plane({0, 0, 0}, {1, 0, 0}, {0, -1, 1}, 0, 0, 60, 40), -1};
  // Here the normals enclose 45 degrees everywhere, as much as the tool's angle, and the setback
  // on the floor is 3 * sin(0) = 0 all along.
  for (const bool isSearched : {false, true})
    EXPECT_EQ(RunAndMeasure(*model.Create(floor, ramp, tool, isSearched), 2)[0], 0);
}

// On a thin rod a contact seems to run straight long before the sections do.
TEST(Chamfers, KeepTheirAngleToSharpSupports) {
  BlendModel model;
  // With a radius of 0.01 the rod's normal turns by a whole radian while the contact moves by
  // 0.01. Steps that are judged by how straight the contact runs would therefore miss large
  // changes of the angle.
  const BlendSupport rod{model.factory->CreateCylinder(VekMathAxis(VekMathPoint(0, 0, 3), VekMathVector(0, 1, 0),
                                                                   VekMathVector(0, 0, 1), VekMathVector(1, 0, 0)),
                                                       0.01, 0, 100, 0, Vek2PI),
                         1},
      ground{MakeSplineSurface(
                 model.factory,
                 [](double u, double v) { return VekMathPoint(100 * u, 40 * v - 20, 0.02 * std::sin(VekPI * u)); }, 100,
                 40),
             1};
  VekChamferTool tool(model.newest, 5, 0.5, VekChamferDA1ToolType);
  const std::vector<BlendPiece> blends = model.Blend(rod, ground, tool);
  // Without this the loop would pass on no chamfers at all.
  ASSERT_FALSE(blends.empty());
  for (const BlendPiece& blend : blends) ExpectChamfer(blend, rod, ground, tool);
}

// A post touches the outside of a ring in one place. The chamfers of the edges that cross there pass it, too, where
// both supports have one tangent plane.
TEST(Chamfers, PassThePlaceWhereTheirSupportsTouch) {
  for (const double turn : {0., 0.6, 0.8, 1.}) {
    BlendModel model;
    // The whole scene is turned about a slanting line, so that the touching place gets no round
    // coordinates.
    const VekMathTransformation way(turn, VekMathLine(VekMathPoint(), VekMathVector(1, 2, 3)));
    const VekMathVector x = way * VekMathVector(1, 0, 0), y = way * VekMathVector(0, 1, 0), z = x ^ y;
    const VekMathPoint centre;
    // Along x the post reaches 10 + 30 = 40, just as far as the ring with 30 + 10. The frames are
    // turned against each other, so the two surfaces don't count their angles from the same place.
    const BlendSupport post{
        model.factory->CreateCylinder(VekMathAxis(centre + x * 10, -y, x, z), 30, -30, 40, 0, Vek2PI), 1},
        ring{model.factory->CreateTorus(VekMathAxis(centre, y, -x, z), 30, 0, Vek2PI, 10, 0, Vek2PI), 1};
    VekChamferTool tool(model.newest, 5, 3, VekChamferD1D2ToolType);
    const std::vector<double> answer = RunAndMeasure(*model.Create(post, ring, tool), 2);
    // Four chamfers and the same lengths are expected however the scene is turned. One that stops
    // at the touching place would change the number or the lengths.
    EXPECT_EQ(answer[0], 4) << turn;
    EXPECT_NEAR(answer[1], 382.749, 2e-3) << turn;
    EXPECT_NEAR(answer[2], 407.267, 2e-3) << turn;
  }
}

// Both contacts arrive at the place where the supports touch. Far from the origin one seems to pass there before.
TEST(Chamfers, HaveSurfacesUpToWhereTheirSupportsTouch) {
  BlendModel model;
  const auto getAxis = [](double shift, double seam) {
    const double c = std::cos(seam), s = std::sin(seam);
    // Moves the centre far from the origin and starts the angles at the given seam. At 120000
    // neighbouring doubles are about 1.5e-11 apart, which is coarse for contacts that nearly
    // coincide.
    return VekMathAxis(VekMathPoint(120'000 + shift, -50'000, 0), {c, s, 0}, {-s, c, 0}, {0, 0, 1});
  };
  const BlendSupport post{model.factory->CreateCylinder(getAxis(10, 3 * VekPIBY2), 30, -30, 40, 0, Vek2PI), 1},
      ring{model.factory->CreateTorus(getAxis(0, VekPIBY2), 30, 0, Vek2PI, 10, 0, Vek2PI), 1};
  VekChamferTool tool(model.newest, 4, 4, VekChamferApproxD1D2ToolType);
  // The number of pieces is left open, but each of them must have got its surface, also the last
  // bit before the touching place.
  for (const BlendPiece& blend : model.Blend(post, ring, tool)) EXPECT_TRUE(blend.surface);
}

// Where two pipes of one radius cross, their chamfers end in sections that touch both: these lie in one plane.
TEST(Chamfers, EndWhereTheyTouchBothSupports) {
  BlendModel model;
  const double radius = 30, setbacks[] = {5, 3}, width = setbacks[0] + setbacks[1];
  // All three directions are upright to each other, and x is upright to both pipes. At 30 from the
  // centre along x both pipes have the same tangent plane.
  const VekMathVector x(0.6, 0.8, 0), y(0, 0, 1), z = x ^ y;
  const VekMathPoint centre(10, 20, 30);
  VekChamferTool tool(model.newest, setbacks[0], setbacks[1], VekChamferD1D2ToolType);
  const auto makePipe = [&](const VekMathVector& along) {
    const VekMathAxis axis(centre, x, along ^ x, along);
    return BlendSupport{model.factory->CreateCylinder(axis, radius, -50, 50, 0, Vek2PI), 1};
  };
  // The first pipe runs along z and the second along y, which the checks below rely on for the
  // index i.
  const std::vector<BlendPiece> blends = model.Blend(makePipe(z), makePipe(y), tool);
  EXPECT_EQ(blends.size(), 4);
  for (const BlendPiece& blend : blends)
    for (const int i : {0, 1}) {
      const auto* const border = dynamic_cast<const VekCurve*>(blend.borders[size_t(i)]);
      ASSERT_TRUE(border);
      for (const VekCrvParam& end : {border->GetStartLimit(), border->GetEndLimit()}) {
        const VekMathVector place = border->EvalPoint(end) - centre;
        EXPECT_NEAR(std::fabs(place * x), radius, 1e-5);
        // In the common tangent plane each contact lies on a straight line of its pipe, at sqrt(5
        // * 8), about 6.32, and sqrt(3 * 8), about 4.90, from the crossing. The section between
        // them is as long as both setbacks together: 40 + 24 = 64 = 8 * 8.
        EXPECT_NEAR(std::fabs(place * (i == 0 ? z : y)), std::sqrt(setbacks[i] * width), 1e-4);
      }
    }
}

// A contact may run along a circle and back, as beside a place where the other support folds.
TEST(Chamfers, HaveContactsThatTurnBackOnCircles) {
  constexpr double kRadius = 20, kFarthest = 0.5;
  constexpr int kRows = 32;
  BlendModel model;
  const VekChamferTool tool(model.newest, 5, 3, VekChamferD1D2ToolType);
  // The piece is made directly from rows that are written here, without a search or a march, so
  // the contact has exactly the shape that is to be tested.
  const VekBlendKind& kind = VekBlendKind::Find(VekBlendSupports::SurfaceSurface, tool);
  VekConnectSupport supports[2];
  for (const int i : {0, 1}) {
    const double height = 10 * i;
    // The two planes lie at heights 0 and 10, and the second contact's points below have the same
    // height.
    supports[i].SetSurface(model.Plane({0, 0, height}, {1, 0, height}, {0, 1, height}, -50, -50, 50, 50), 1);
  }
  VekBlendArc arc(kind.layout->size);
  for (int k = 0; k <= kRows; ++k) {
    // The angle on the circle goes from 0 out to 0.5 at the middle and back to 0. Its derivative
    // is turn, and its second derivative is -angle, which the rows below use.
    const double t = VekPI * k / kRows, angle = kFarthest * std::sin(t), turn = kFarthest * std::cos(t),
                 c = kRadius * std::cos(angle), s = kRadius * std::sin(angle);
    // A row holds the parameters on both supports, two each, and then the two points. The
    // derivatives must have the same order and belong to t, as the arc is interpolated from all
    // three.
    const double row[] = {0, t, c, s, 0, t, 0, c, s, 10},
                 d1[] = {0, 1, -s * turn, c * turn, 0, 1, 0, -s * turn, c * turn, 0},
                 bend[] = {s * angle - c * turn * turn, -c * angle - s * turn * turn},
                 d2[] = {0, 0, bend[0], bend[1], 0, 0, 0, bend[0], bend[1], 0};
    arc.AddRow(t, row, d1, d2);
  }
  const auto piece = kind.createPiece({model.factory, model.newest, kind, supports, tool, VekBlendRegular, arc});
  const VekCurve* const contact = piece->GetGuide(1);
  double length = 0;
  // The contact ends where it began, so its length is summed over 32 chords. A circle laid simply
  // from end to end would lose the way out and back.
  for (int k = 0; k < kRows; ++k) {
    VekCrvParam ends[2];
    for (const int i : {0, 1}) ends[i].SetParam(double(k + i) / kRows, contact->GetLimits());
    length += contact->EvalPoint(ends[0]).DistanceTo(contact->EvalPoint(ends[1]));
  }
  // Out and back over 0.5 radians on a radius of 20 makes 2 * 0.5 * 20 = 20.
  EXPECT_NEAR(length, 2 * kFarthest * kRadius, 0.01);
}

// Where the supports become parallel to each other a section may stand in any direction: the march leaves crumbs there.
TEST(Chamfers, LeaveNoCrumbsWhereTheirSupportsAreParallel) {
  BlendModel model;
  RandomSurfaces random(model.factory, 857);
  // These two draws are thrown away on purpose to reach the wanted state of the generator. Any
  // draw added, removed or moved here gives other surfaces and other numbers.
  random.Integer(0, 9), random.Integer(0, 9);
  // Braces evaluate their parts from left to right, so the surface is drawn before its side, and
  // the outcome doesn't depend on the compiler.
  const BlendSupport pipe{random.Make("cylinder"), random.Integer(0, 1) * 2 - 1},
      vase{random.Make("turned NURBS"), random.Integer(0, 1) * 2 - 1};
  const double first = random.Number(1, 10);
  VekChamferTool tool(model.newest, first, random.Number(1, 10), VekChamferD1D2ToolType);
  const std::vector<BlendPiece> blends = model.Blend(pipe, vase, tool);
  EXPECT_EQ(blends.size(), 10u);
  // Each piece must have a length worth mentioning, and the number alone would not show crumbs
  // that replaced real chamfers.
  for (const BlendPiece& blend : blends) EXPECT_GT(blend.piece->GetLength(), 0.1);
}

// Where rough sheets nearly lie in each other, most places lead to no chamfer, or to a known one. A short one comes
// late.
TEST(Chamfers, AreAllFoundBetweenRoughSheets) {
  BlendModel model;
  RandomSurfaces random(model.factory, 55, 50);
  // The sheets are drawn in this order from one generator, so exchanging the two would exchange
  // the supports.
  const BlendSupport one{random.Make("NURBS"), 1}, other{random.Make("NURBS"), -1};
  VekChamferTool tool(model.newest, 5, 3, VekChamferD1D2ToolType);
  // All six are wanted. A search that gives up after many places in a row without anything new
  // would miss the short one.
  EXPECT_EQ(model.Blend(one, other, tool).size(), 6u);
}

// Towards the places where the pipes touch each other, there is no chamfer of this angle any more: whoever names such a
// place of the edge gets all others.
TEST(Chamfers, AreFoundFromAnyPlaceOfTheirEdge) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const BlendSupport upright{model.factory->CreateCylinder(VekMathAxis({}, x, y, z), 10, -40, 40, 0, Vek2PI), 1},
      lying{model.factory->CreateCylinder(VekMathAxis({}, y, z, x), 10, -40, 40, 0, Vek2PI), 1};
  VekChamferTool tool(model.newest, 2, 0.4, VekChamferDA1ToolType);
  // The edge is computed by an intersection of the same two surfaces, and NextCurve has to succeed
  // before an edge can be fetched.
  const std::unique_ptr<VekIntersectionSurSur> meeting(
      VekCreateIntersection(model.factory, model.newest, upright.surface, lying.surface, VekSkillRunNow));
  ASSERT_TRUE(meeting->NextCurve());
  VekEdgeCurve* const edge = meeting->GetEdgeCurve();
  for (const double part : {0.15, 0.2, 0.25, 0.3, 0.5}) {
    // Each place gets a new blend, so that no result of an earlier one can help. The place is a
    // fraction of the edge's range and must be named before Run.
    const std::unique_ptr<VekConnect> blend = model.Create(upright, lying, tool);
    VekCrvParam place;
    place.SetParam(part, edge->GetLimits());
    blend->SetCommonCurve(edge, &place, nullptr);
    EXPECT_EQ(blend->Run(), 0);
    // The parts differ in whether a chamfer exists at the place itself, yet each of them must lead
    // to some.
    EXPECT_GT(blend->GetNumberOfResults(), 0) << part;
  }
}

// Inside pipes that touch each other where they cross there are many short ones.
TEST(Chamfers, AreAllFoundWherePipesTouch) {
  BlendModel model;
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  VekChamferTool tool(model.newest, 2, 2, VekChamferD1D2ToolType);
  for (const double angle : {VekPI / 2, VekPI / 3}) {
    // At 90 degrees the second pipe runs along x, at 60 it is slanted. Both start 40 before the
    // origin and are 80 long, so they cross in their middles.
    const VekMathVector along = x * std::sin(angle) + z * std::cos(angle);
    const BlendSupport upright{
        model.factory->CreateCylinder(VekMathAxis(VekMathPoint() - z * 40, x, y, z), 10, 0, 80, 0, Vek2PI), -1},
        other{model.factory->CreateCylinder(VekMathAxis(VekMathPoint() - along * 40, y, along ^ y, along), 10, 0, 80, 0,
                                            Vek2PI),
              -1};
    for (const bool isSwapped : {false, true}) {
      const auto blend = isSwapped ? model.Create(other, upright, tool) : model.Create(upright, other, tool);
      // The order of the supports must not lose a chamfer, so the same number is expected both
      // ways.
      EXPECT_EQ(RunAndMeasure(*blend, 2)[0], 24) << angle << ", " << isSwapped;
    }
  }
}

// When each chamfer is compared with all others, four times as many take ten times as long.
TEST(Chamfers, LieOnBothFlanksOfEachOfManyWaves) {
  const auto measure = [](int waves) {
    BlendModel model;
    VekChamferTool tool(model.newest, 0.3, 0.3, VekChamferD1D2ToolType);
    // The floor grows with the number of waves, so that each wave looks the same and only their
    // number changes the work.
    const BlendSupport floor{model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, -10, 10. * waves, 10), 1};
    const auto blend = model.Create(floor, {model.Corrugation(waves), 1}, tool);
    // Only the run is timed, without making the surfaces.
    const double time = TimeOf([&] { blend->Run(); });
    // For 200 waves there are 399 chamfers and for 800 there are 1599. This shows that the times
    // compared belong to complete results.
    EXPECT_EQ(blend->GetNumberOfResults(), 2 * waves - 1);
    return time;
  };
  // Nine times the time for four times the waves leaves room above proportional growth, and still
  // lies below what comparing all with all takes.
  EXPECT_TRUE(GrowsWithin(9, measure, 200, 800));
}

// Low bumps stand nearly parallel to the floor from which they rise, so that the search has to look closely at each.
TEST(Chamfers, GoRoundEachOfManyBumps) {
  constexpr int kRow = 40;  // every other one is a hollow below the floor
  constexpr double kLong = 10. * kRow;
  BlendModel model;
  VekSurface* const bumps = MakeSplineSurface(
      model.factory,
      [](double u, double v) {
        // Each bump is a square of 10 by 10 and changes its sign with its neighbours. At the
        // floor's height of 0.6 it is cut where the product of the sines exceeds 0.3.
        return VekMathPoint(kLong * u, kLong * v, 2 * std::sin(VekPI * kRow * u) * std::sin(VekPI * kRow * v));
      },
      kLong, kLong, 8 * kRow + 1, 8 * kRow + 1);
  VekSurface* const floor = model.Plane({0, 0, 0.6}, {1, 0, 0.6}, {0, 1, 0.6}, 0, 0, kLong, kLong);
  VekChamferTool tool(model.newest, 0.5, 0.5, VekChamferD1D2ToolType);
  const auto blend = model.Create({floor, 1}, {bumps, 1}, tool);
  blend->Run();
  // Of 40 * 40 squares half rise above the floor, so 800 closed chamfers are expected.
  EXPECT_EQ(blend->GetNumberOfResults(), kRow * kRow / 2);
}

// Where pipes of one radius cross, a chamfer becomes wide. It is whole wherever their seams lie.
TEST(Chamfers, ContinueBehindSeamsWhereTheyAreWide) {
  BlendModel model;
  VekChamferTool tool(model.newest, 2, 0.4, VekChamferD1A1ToolType);
  const double slant = VekPI / 3;
  const VekMathVector y(0, 1, 0), z(0, 0, 1), way(std::sin(slant), 0, std::cos(slant));
  std::vector<double> lengths;
  for (const double turn : {0., 0.7}) {
    const auto pipe = [&](const VekMathVector& along, const VekMathVector& across) {
      // The angles of a pipe start at x. Turning it about the axis moves the seam and leaves the
      // shape of the pipe as it is.
      const VekMathVector other = along ^ across, x = across * std::cos(turn) + other * std::sin(turn);
      return BlendSupport{model.factory->CreateCylinder(VekMathAxis(VekMathPoint() - 40 * along, x, along ^ x, along),
                                                        10, 0, 80, 0, Vek2PI),
                          1};
    };
    lengths.push_back(RunAndMeasure(*model.Create(pipe(way, y), pipe(z, VekMathVector(1, 0, 0)), tool), 2)[1]);
  }
  // The second pair is the same as the first but for its seams, so a chamfer that broke off at a
  // seam would show as a difference in length.
  EXPECT_NEAR(lengths[0], lengths[1], 0.1);
}

TEST(Chamfers, CanBeReplayed) {
  BlendModel model;
  VekSurface* const floor = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0, 0, 100, 50);
  VekSurface* const wall = model.Plane({0, 0, 0}, {1, 0, 0}, {0, 0.3, 1}, 0, 0, 100, 50);
  for (const int type : kTypes)
    CheckReplay("VekConnectSurSur", [&](bool isFirst) {
      const bool hasAngle = type == VekChamferD1A1ToolType || type == VekChamferDA1ToolType;
      // The recorded run has a first value of 6 and the replay has 7, for each type, and the angle
      // or second length stays.
      VekChamferTool tool(model.newest, isFirst ? 6 : 7, hasAngle ? 0.5 : 5, type);
      model.Create({floor, 1}, {wall, -1}, tool)->Run();
    });
}

// What a plane cuts off a bar has an edge on either side. Wide chamfers come close to the other one.
TEST(Chamfers, LieBesideTheNamedEdge) {
  BlendModel model;
  VekSurface* const bar = model.factory->CreateCylinder(
      VekMathAxis(VekMathPoint(0, 0, 0), VekMathVector(1, 0, 0), VekMathVector(0, 0, -1), VekMathVector(0, 1, 0)), 15,
      0, 40, 0, Vek2PI);
  // At height 9 the plane cuts the bar of radius 15 at x = 12 and x = -12, since 12 * 12 + 9 * 9 =
  // 15 * 15. Both edges have a chamfer that suits the tool.
  VekSurface* const cut = model.Plane({0, 0, 9}, {1, 0, 9}, {0, 1, 9}, -20, 0, 20, 40);
  for (const double side : {1, -1})
    for (const double size : {3, 10}) {
      SCOPED_TRACE(side * size);
      VekPCurve* const onCut =
          model.factory->CreatePLine(cut->CreateParam(12 * side, 0), cut->CreateParam(12 * side, 40), cut);
      VekSurParam ends[2];
      // The same edge is also needed on the bar, where it is a straight line between the
      // parameters of its two ends.
      for (const int i : {0, 1}) bar->InvertPoint(VekMathPoint(12 * side, 40 * i, 9), ends[i]);
      VekCurve* const edge = VekGeoFactoryProtected::GetFactoryProtectedInterface(model.factory)
                                 ->CreateIntCurve(onCut, model.factory->CreatePLine(ends[0], ends[1], bar));
      VekChamferTool tool(model.newest, size, 0.7 * size, VekChamferD1D2ToolType);
      // Naming the edge has to choose between the two chamfers, so one blend comes back, and its
      // contacts must lie on the side of that edge, also for setbacks of 10 and 7.
      const std::vector<BlendPiece> blends = model.Blend({bar, -1}, {cut, 1}, tool, edge);
      ASSERT_EQ(blends.size(), 1u);
      for (const int i : {0, 1}) {
        const VekCurve* const contact = blends[0].piece->GetGuide(i);
        EXPECT_GT(contact->EvalPoint(contact->GetLimits().GetLow()).GetX() * side, 0);
      }
    }
}

// Also where the supports are tangent, and where a round one has a second place across from the first.
TEST(Chamfers, AreRecognizedAsSuch) {
  const AlignedModels models;
  BlendModel model;
  const auto get = [&](const std::string& name) {
    return std::ranges::find(models.turned.surfaces, name, &AlignedPart::Named<VekSurface*>::name)->is;
  };
  VekChamferTool tools[] = {{model.newest, 2, 1.5, VekChamferD1D2ToolType},
                            {model.newest, 2, 0.6, VekChamferD1A1ToolType}};
  int count = 0;
  for (const auto& [first, second] : {std::pair("bore", "cross bore"), std::pair("boss", "countersink")})
    for (VekChamferTool& tool : tools)
      for (int sides = 0; sides < 4; ++sides)
        for (const BlendPiece& piece :
             model.Blend({get(first), sides & 1 ? 1 : -1}, {get(second), sides & 2 ? 1 : -1}, tool)) {
          VekGeoFactory* const factory = piece.surface->GetFactory();
          VekListPtrVekPCurve borders, traces;
          VekListPtrVekEdgeCurve edges;
          VekListPtrVekCrvLimits limits;
          // The borders 0 and 1 lie on the supports, and 3 and 2 are the ends between them. In
          // this order they follow each other round the surface.
          for (const int i : {0, 3, 1, 2}) {
            auto* const border = dynamic_cast<VekPCurve*>(piece.borders[size_t(i)]);
            if (!border) continue;  // a point
            borders.Append(border);
            // The ends of the chamfer have no trace on a support and no edge with one.
            if (i > 1) continue;
            auto* const trace = static_cast<VekPCurve*>(piece.piece->GetGuide(i));
            VekCrvParam start, end;
            int orientation;
            piece.piece->GetSupportCurveLimits(start, end, orientation, i);
            // The trace can be longer than the piece, so the merged edge uses just the stretch
            // that belongs to it.
            const VekCrvLimits onTrace(trace->CreateParam(start.GetParam()), trace->CreateParam(end.GetParam()));
            traces.Append(trace);
            // Joins the border on the chamfer with the trace on the support into one edge, so that
            // the recognizer knows both surfaces beside it.
            edges.Append(VekGeoFactoryProtected::GetFactoryProtectedInterface(factory)->CreateMergedCurve(
                border, border->GetLimits(), trace, onTrace));
          }
          const std::unique_ptr<VekSurfaceRecognizer> recognizer(CreateSurfaceRecognizer(
              factory, model.newest, piece.surface, borders, traces, edges, limits, nullptr, 1e-3, 1e-2));
          // The tool must be given before Run, as the recognizer tells in it what it has found.
          recognizer->SetChamferTool(tool);
          recognizer->Run();
          EXPECT_EQ(recognizer->GetSurfaceType(), VekSurfaceRecognizer::Chamfer) << first << ", " << sides;
          ++count;
        }
  // Pairs without a chamfer are skipped by the loop, so this makes sure that enough pieces have
  // been tried.
  EXPECT_GT(count, 10);
}

// A wall touches a ring from inside. Where the contact on the wall passes that place, the ball above the chamfer fits
// the hole of the ring, and no section is well defined.
TEST(Chamfers, PassAPlaceInWhichTheirSupportsTouch) {
  constexpr double kSize = 10;
  BlendModel model;
  // The ring's hole has a radius of 20 - 10 = 10, so the wall at x = 10 touches it. The common
  // place of a section is 10 away from both and thus lies in the plane x = 0, where it passes
  // through the ring's centre.
  const BlendSupport wall{model.Plane({kSize, 0, 0}, {kSize, 1, 0}, {kSize, 0, 1}, -50, -40, 50, 40), -1},
      ring{model.factory->CreateTorus(VekMathAxis(), 2 * kSize, 0, Vek2PI, kSize, 0, Vek2PI), 1};
  VekChamferTool cut(model.newest, kSize, kSize, VekChamferApproxD1D2ToolType);
  const std::vector<double> answer = RunAndMeasure(*model.Create(wall, ring, cut), 2);  // two circles on each support
  // In the plane x = 0 these places form two circles of radius 20 about (0, 20, 0) and (0, -20,
  // 0). The wall's contacts are the same circles moved to x = 10, together 2 * 2 pi * 20, about
  // 251.3.
  EXPECT_NEAR(answer[1], 4 * Vek2PI * kSize, 0.2);
  // On the ring each contact lies halfway from such a place to the middle of the tube, which makes
  // circles of radius 10, together about 125.7.
  EXPECT_NEAR(answer[2], 2 * Vek2PI * kSize, 0.2);
}
