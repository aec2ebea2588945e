// What developers see of a container, and its bodies.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>
#include <string>

#include "GrowsWithin.h"
#include "TemporaryFolder.h"
#include "VekBody.h"
#include "VekCircle.h"
#include "VekCloneManager.h"
#include "VekDisplayTable.h"
#include "VekDomain.h"
#include "VekEdge.h"
#include "VekFace.h"
#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryContainer.h"
#include "VekLine.h"
#include "VekMathBox.h"
#include "VekMathPlane.h"
#include "VekOzmDebug.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmDebugDisplay.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSurface.h"
#include "factory_Scene.h"

// Builds small containers, writes them as a picture and a model into a temporary folder, and reads
// those files back as plain text. The path goes to the writer without an extension, and the tests
// then open the .obj and .svg beside each other. The second half builds bodies from the top down,
// body, domain, face, loop and edge, and asks them about shared edges. The tests share no
// containers, and a container must be closed only after the last question about its objects.
TEST(FactoryDisplay, WritesModelsThatViewersOpen) {
  const FactoryScene scene(VekCreateOzmContainer());
  VekListPtrVekGeometry shown;
  for (const char* const name : {"cylinder", "sphere", "torus", "NURBS surface", "plane", "p-line", "helix", "spline",
                                 "intersection curve", "point", "circle"})
    shown.Append(scene.Find(name));
  const TemporaryFolder folder;
  const std::string path = folder.path / "scene";
  EXPECT_EQ(VekOzmWriteDisplay(scene.factory, path.c_str(), &shown), shown.Size());

  // The model: every line and facet names points that exist, in a group for each object, near what has an end.
  std::ifstream model(path + ".obj");
  // Corners are checked against the points read so far, so a point has to come before the first
  // line or facet that names it. Numbers start at 1.
  int points = 0, groups = 0, elements = 0;
  for (std::string line; std::getline(model, line);) {
    std::istringstream words(line);
    std::string kind;
    words >> kind;
    if (kind == "g") ++groups;
    if (kind == "v") {
      ++points;
      for (double x; words >> x;) EXPECT_LT(std::abs(x), 200) << "the plane is drawn near the rest";
    } else if (kind == "f" || kind == "l") {
      ++elements;
      for (int corner; words >> corner;) EXPECT_TRUE(1 <= corner && corner <= points);
    }
  }
  EXPECT_EQ(groups, shown.Size());
  // A missing or empty file would pass through the loop above without a single check. This count
  // and the one of the groups rule that out.
  EXPECT_GT(elements, 1000);
  std::stringstream picture;
  picture << std::ifstream(path + ".svg").rdbuf();
  // Searching backwards from position 0 can only match at the very start, so this asks what the
  // text begins with.
  EXPECT_EQ(picture.str().rfind("<svg", 0), 0u);
  EXPECT_EQ(picture.str().find("nan"), std::string::npos);

  // An extent taken over no points easily stays infinite, and would then be written into the
  // picture as "inf".
  const VekListPtrVekGeometry nothing;
  EXPECT_EQ(VekOzmWriteDisplay(scene.factory, path.c_str(), &nothing), 0);
  std::stringstream empty;
  empty << std::ifstream(path + ".svg").rdbuf();
  EXPECT_EQ(empty.str().find("inf"), std::string::npos);

  VekOzmOutput text(VekOzmOutput::Memory);
  VekOzmDebug::Dump(scene.Find("circle"), text);
  std::string dump;
  text.Get(dump);
  EXPECT_EQ(dump.rfind("VekCircle ", 0), 0u);
  VekCloseOzmContainer(scene.factory);
}

// Only vectors are continued: a short side of an outline ends at the next one, whether that is straight or not.
TEST(FactoryDisplay, ContinuesShortLinesWithAFreeEnd) {
  const TemporaryFolder folder;
  const std::string path = folder.path / "short_line";
  for (const bool isFree : {true, false}) {
    VekGeoFactory* const factory = VekCreateOzmContainer();
    VekListPtrVekGeometry shown;
    shown.Append(factory->CreateLine(VekMathPoint(-100, 0, 0), VekMathPoint(0, 0, 0)));
    shown.Append(factory->CreateLine(VekMathPoint(0, 0, 0), VekMathPoint(1, 0, 0)));
    // The arc starts 10 from its centre towards negative x: at 15 - 10 = 5, away from the short
    // line, or at 11 - 10 = 1, exactly where that line ends.
    const VekMathPlane next(VekMathPoint(isFree ? 15 : 11, 0, 0), VekMathVector(-1, 0, 0), VekMathVector(0, 1, 0));
    shown.Append(factory->CreateCircle(10, next, 0, 2));
    VekOzmWriteDisplay(factory, path.c_str(), &shown);
    std::stringstream picture;
    picture << std::ifstream(path + ".svg").rdbuf();
    // The continuation is recognised by its dashes, which must be there for the free end and
    // absent for the other.
    EXPECT_EQ(picture.str().find("stroke-dasharray") != std::string::npos, isFree);
    VekCloseOzmContainer(factory);
  }
}

// A model in metres reaches 1000, and a dam of 400 has an end.
TEST(FactoryDisplay, DrawsWhatIsLargeAsAWhole) {
  const TemporaryFolder folder;
  const std::string path = folder.path / "dam";
  VekGeoFactory* const factory = VekCreateOzmContainer(1e-6);
  VekListPtrVekGeometry shown;
  shown.Append(factory->CreateCircle(200, VekMathPlane(), 0, 3));
  VekOzmWriteDisplay(factory, path.c_str(), &shown);
  std::ifstream model(path + ".obj");
  double low = 0, high = 0;
  // Reads word by word: after a "v" the next number is x, while y and z pass by as words of no
  // interest. Starting both extremes at 0 does no harm, as the arc crosses x = 0.
  for (std::string kind; model >> kind;)
    if (double x; kind == "v" && model >> x) low = std::min(low, x), high = std::max(high, x);
  // The arc runs from angle 0 to 3, so x falls from 200 to 200 * cos(3), about -198. An arc cut
  // off at some distance would miss one of the two.
  EXPECT_NEAR(low, 200 * std::cos(3), 1e-3);
  EXPECT_NEAR(high, 200, 1e-3);
  VekCloseOzmContainer(factory);
}

// Colours come with a file, too: who closes a container did not ask for pictures.
TEST(FactoryDisplay, WritesNothingWithoutDebugging) {
  if (VekOzmDebugAvailable()) GTEST_SKIP() << "debugging is on";
  const TemporaryFolder folder;
  // The variable holds for the whole process. It is set before the container exists and taken back
  // after closing, so that later tests do not see it.
  setenv("VekOzmDebugDir", folder.path.c_str(), 1);
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const VekLine* const line = factory->CreateLine(VekMathPoint(), VekMathPoint(9, 0, 0));
  // With a colour stored under the tag of the line, the container has something it could show when
  // it is closed.
  VekGeometryContainer::Of(factory)->GetDisplay(true)->looks[line->GetPersistentTag()] = {1, 2, 3, true};
  VekCloseOzmContainer(factory);
  unsetenv("VekOzmDebugDir");
  EXPECT_TRUE(std::filesystem::is_empty(folder.path));
}

// Two faces of a folded strip share the edge between them.
TEST(FactoryBodies, ShareEdgesAndCloseTheirLoops) {
  VekGeoFactory* const factory = VekCreateOzmContainer();
  const VekMathPoint corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 2, 0}, {0, 2, 0}, {1, 0, 3}, {1, 2, 3}};
  std::map<std::pair<int, int>, VekCurve*> lines;
  const auto lineOf = [&](int a, int b) {
    // The sorted pair is the key, so 1 to 2 and 2 to 1 find the same line. It is bound by
    // reference: a missing entry is created as null and filled in place.
    VekCurve*& line = lines[std::minmax(a, b)];
    if (!line) line = factory->CreateLine(corners[std::min(a, b)], corners[std::max(a, b)]);
    return line;
  };
  VekBody* const body = factory->CreateBody();
  VekDomain* const shell = body->AddDomain(2);
  // Both turns pass the fold between corners 1 and 2, the first from 1 to 2 as its second side,
  // the other from 2 to 1 as its last.
  const int loops[2][4] = {{0, 1, 2, 3}, {1, 4, 5, 2}};
  VekFace* faces[2];
  for (int k = 0; k < 2; ++k) {
    const int* const turn = loops[k];
    VekSurface* const plane = factory->CreatePlane(corners[turn[0]], corners[turn[1]], corners[turn[3]]);
    faces[k] = shell->AddFace(plane, plane->GetLimits(), 1);
    VekDomain* const loop = faces[k]->AddLoop(1);
    for (int i = 0; i < 4; ++i) {
      const int a = turn[i], b = turn[(i + 1) % 4];
      VekCurve* const line = lineOf(a, b);
      const VekCrvParam low = line->GetStartLimit(), high = line->GetEndLimit();
      // Lines run from the smaller corner to the larger. A side that goes the other way, such as 2
      // to 1, gets its limits exchanged, so that the loop stays connected.
      loop->AddEdge(line, a < b ? low : high, a < b ? high : low, 1);
    }
  }
  EXPECT_EQ(body->Close(), 0);
  int counts[4];
  shell->GetNumberOfCells(counts);
  // Two loops of 4 sides share one: 4 + 4 - 1 = 7 edges. The index is the dimension of the cells.
  EXPECT_EQ(counts[1], 7);
  EXPECT_EQ(counts[2], 2);
  VekEdge* const fold = static_cast<VekEdge*>(faces[0]->GetLoop(1)->GetCell(2));
  VekListPtrVekFace around;
  fold->GetFaces(body, around);
  EXPECT_EQ(around.Size(), 2);
  EXPECT_EQ(faces[0]->GetEdgeOrientation(fold), 1);
  EXPECT_EQ(faces[1]->GetEdgeOrientation(fold), -1);
  EXPECT_EQ(faces[1]->GetNextEdge(faces[1]->GetPreviousEdge(fold)), fold);
  double box[6];
  shell->GetBox().GetLimits(box);
  faces[1]->AddLoop(1);  // a second outer loop, and an empty one
  EXPECT_EQ(body->Close(), 2);
  using Refusal = VekGeometricObjectsInputError::ThrowSmartPtr;
  EXPECT_THROW(body->AddDomain(1)->AddFace(nullptr, VekSurLimits(), 1), Refusal);  // a wire of faces
  // Starts with a new list for each question, so that answers do not add up. An answer remembered
  // from an earlier question must be right too, and must be renewed once a third face arrives.
  const auto countAround = [&] {
    VekListPtrVekFace now;
    fold->GetFaces(body, now);
    return now.Size();
  };
  for (int question = 0; question < 3; ++question) EXPECT_EQ(countAround(), 2);
  VekCrvParam start, end;
  fold->GetParams(start, end);
  // The same curve with the same limits leads to the edge that exists, so the new face becomes the
  // third around the fold.
  shell->AddFace(faces[0]->GetSurface(), VekSurLimits(), 1)->AddLoop(1)->AddEdge(fold->GetCurve(), start, end, 1);
  for (int question = 0; question < 3; ++question) EXPECT_EQ(countAround(), 3);
  VekCurve* const side = lineOf(0, 1);
  EXPECT_THROW(shell->AddEdge(side, side->GetStartLimit(), side->GetEndLimit(), 1), Refusal);
  factory->Remove(body, 1);
  EXPECT_EQ(factory->GetNumberOfObjects(VekCell::kType), 0);
  VekCloseOzmContainer(factory);
}

// A fence along one line. An edge of a wire is as cheap as one of a body of its own, and is found again from both ends.
TEST(FactoryBodies, TakeThousandsOfEdges) {
  constexpr int kEdges = 20000;
  VekGeoFactory* const factory = VekCreateOzmContainer();
  VekCurve* const line = factory->CreateLine(VekMathPoint(), VekMathPoint(kEdges, 0, 0));
  const auto add = [&](VekBody* body, int from, int to) {
    return body->GetDomain(1)->AddEdge(line, line->CreateParam(from), line->CreateParam(to), 1);
  };
  VekBody* fence = nullptr;
  // Builds the same edges either in one body or in a body for each. The last fence made in one
  // piece is kept for the questions below.
  const auto measure = [&](bool isOneBody) {
    VekBody* body = nullptr;
    const double time = TimeOf([&] {
      for (int i = 0; i < kEdges; ++i) {
        if (i == 0 || !isOneBody) (body = factory->CreateBody())->AddDomain(1);
        add(body, i, i + 1);
      }
    });
    if (isOneBody) fence = body;
    return time;
  };
  EXPECT_TRUE(GrowsWithin(2, measure, false, true));
  VekCloneManager copies(factory, VekCloneManagerCopy, nullptr);
  copies.Add(fence);
  for (VekBody* const body : {fence, static_cast<VekBody*>(copies.ReadImage(fence))}) {
    const VekDomain* const wire = body->GetDomain(1);
    // Cells count from 1, so the piece from 7 to 8 is cell 8. Adding it again, in either
    // direction, gives back the same edge.
    EXPECT_EQ(add(body, 7, 8), wire->GetCell(8));
    EXPECT_EQ(add(body, 8, 7), wire->GetCell(8));
    short orientation = 1;
    // The repeated edges were still appended as cells: 7 to 8 at kEdges + 1, and 8 to 7, against
    // the edge, at kEdges + 2.
    wire->GetCell(kEdges + 2, &orientation);
    EXPECT_EQ(orientation, -1);
    const VekEdge* const longer = add(body, 7, 9);
    EXPECT_EQ(longer, wire->GetCell(kEdges + 3));  // a new one
    // Both start at 7, so a search by the start alone would confuse them.
    EXPECT_NE(longer, wire->GetCell(8));
  }
  VekCloseOzmContainer(factory);
}
