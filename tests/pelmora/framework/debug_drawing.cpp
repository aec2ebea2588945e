// What developers see of a drawing. The display is on only in a process that was started for debugging.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "RunElsewhere.h"
#include "TemporaryFolder.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekLine.h"
#include "VekMathAxis.h"
#include "VekMathBox.h"
#include "VekMathOBB.h"
#include "VekMathSetOfPoints.h"
#include "VekMathVector.h"
#include "VekNurbsCurve.h"
#include "VekOzmDebugDisplay.h"
#include "VekOzmDocument.h"
#include "VekTorus.h"
#include "pelmora/framework/VekGeoOpDebug.h"

namespace {

std::string ReadFile(const std::string& path) {
  std::stringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

// Runs the other half of a test in a process with debugging, which writes its pictures into the folder.
void DrawElsewhere(const TemporaryFolder& folder, const std::string& half) {
  const std::string environment = "VekOzmDebug=1 VekOzmDebugDir='" + folder.path.string() + "'";
  EXPECT_EQ(RunElsewhere(environment, "DebugDrawing.DISABLED_" + half), 0);
}

}  // namespace

TEST(DebugDrawing, SurfaceWithLimitsTangentAndBox) {
  const TemporaryFolder folder;
  DrawElsewhere(folder, "BentPipe");
  const std::string picture = ReadFile(folder.path / "pipe.svg");
  for (const char* const name : {">Umin<", ">Vmax<", ">Umax<", ">Vmin<"})
    EXPECT_NE(picture.find(name), std::string::npos) << name;
  EXPECT_NE(picture.find("stroke-dasharray"), std::string::npos) << "the tangent is too short to be seen";
}

TEST(DebugDrawing, DISABLED_BentPipe) {
  VekOzmDocument document("bent pipe");
  VekGeoFactory* const factory = OzmCreateRootContainer(&document, VekGeoFactory::ClassName(), 0.001);
  VekTorus* const torus = factory->CreateTorus(VekMathAxis(), 40, -2, 0, 12, -1.2, 1.8);
  VekGeoOpDebug::ShowAndExplicit(torus, VekGeoOpDebug::_Colour_TurqoiseMuted);
  VekGeoOpDebug::DrawSurfaceLimits(torus, torus->GetLimits());
  double u, v;
  torus->GetLimits().GetMiddle(u, v);
  VekGeoOpDebug::DrawPointOnSurface(torus, u, v);
  VekGeoOpDebug::DrawTangent(torus, u, v, 1, 0.5);
  VekMathBox box;
  torus->GetBoundingBox(box);
  VekGeoOpDebug::DrawBox(factory, box);
  const std::string path = std::string(std::getenv("VekOzmDebugDir")) + "/pipe";
  EXPECT_EQ(VekOzmWriteDisplay(factory, path.c_str()), 1 + 4 + 1 + 1 + 12);
  VekCloseOzmContainer(factory);
}

TEST(DebugDrawing, CheckPointShowsALineThatGoesAgain) {
  const TemporaryFolder folder;
  DrawElsewhere(folder, "CheckPoint");
  std::string names;
  for (const std::filesystem::path& file : folder.Files()) names += file.filename().string() + " ";
  EXPECT_NE(names.find("halfway"), std::string::npos) << names;
}

TEST(DebugDrawing, DISABLED_CheckPoint) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekGeoOpDebug* const debug = VekGeoOpDebug::GetGeoOpDebug();
  debug->Visual_DrawLine(factory, VekMathPoint(0, 0, 0), VekMathPoint(1, 2, 3), "halfway");
  EXPECT_EQ(factory->GetNumberOfObjects(), 0);
  VekCloseOzmContainer(factory);
}

// Drawn objects tell their own truth: lengths, places and numbers of pieces. No display is needed for them.
TEST(DebugDrawing, PiecesOfADrawing) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const double r = factory->GetResolution();
  EXPECT_FALSE(VekGeoOpDebug::DrawLine(factory, VekMathPoint(0, 0, 0), VekMathPoint(0.9 * r, 0, 0)));
  const VekLine* const ray = VekGeoOpDebug::DrawLine(factory, VekMathPoint(1, 1, 1), VekMathVector(0, 0, 7), 0);
  EXPECT_NEAR(ray->EvalPoint(ray->GetEndLimit()).DistanceTo(VekMathPoint(1, 1, 1 + 100 * r)), 0, 1e-12);
  const VekLine* const both = VekGeoOpDebug::DrawLine(factory, VekMathPoint(1, 1, 1), VekMathVector(0, 0, 7), 2);
  EXPECT_NEAR(both->EvalPoint(both->GetStartLimit()).DistanceTo(VekMathPoint(1, 1, -6)), 0, 1e-12);

  VekListPtrVekIOzmObject lines;
  const VekMathBox flat(VekMathPoint(0, 0, 0), VekMathPoint(1, 2, 0));
  VekGeoOpDebug::DrawBox(factory, flat, lines);
  EXPECT_EQ(lines.Size(), 12);
  EXPECT_EQ(std::count(lines.begin(), lines.end(), nullptr), 4) << "those along z";
  lines.RemoveAll();
  VekGeoOpDebug::DrawBox(factory, VekMathOBB(flat), lines);
  EXPECT_EQ(lines.Size(), 8);

  // A curve of n control points: n points, n - 1 sides, and its knots.
  VekMathSetOfPoints poles(5);
  for (int i = 0; i < 5; ++i) poles[i] = VekMathPoint(i, i % 2, 0);
  VekKnotVector knots(2);
  const double values[] = {0, 1, 2, 3};
  const int multiplicities[] = {3, 1, 1, 3};
  knots.SetNonUniformKnotVector(2, 4, values, multiplicities);
  const VekCurve* const curve = factory->CreateNurbsCurve(knots, 0, poles, nullptr);
  const int before = factory->GetNumberOfObjects();
  EXPECT_TRUE(VekGeoOpDebug::DrawCurveConstructionData(curve));
  EXPECT_EQ(factory->GetNumberOfObjects() - before, 4 + 5 + 4);
  EXPECT_FALSE(VekGeoOpDebug::DrawCurveConstructionData(ray));
  VekCloseOzmContainer(factory);
}
