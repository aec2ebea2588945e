// Questions about flat bodies that overlap.

#include <pelmora/clash/VekClash2D.h>
#include <pelmora/clash/VekClash2DClashRegion.h>
#include <pelmora/clash/VekClashRegionPenetrationOption.h>
#include <pelmora/clash/VekClashRegionSegmentationOption.h>
#include <pelmora/factories/ClashFactories.h>

#include <algorithm>

#include "Questions.h"
#include "VekBody.h"
#include "VekDomain.h"
#include "VekMath2x2Matrix.h"
#include "VekMathConstants.h"
#include "VekMathDirection2D.h"
#include "VekMathPoint2D.h"
#include "VekMathTransformation2D.h"
#include "VekPCircle.h"
#include "VekPLine.h"
#include "VekPlane.h"

// --- Bodies, with a corner or centre on whole numbers

struct Outline {
  VekPlane* plane;
  double x, y;  // what the corners are counted from
  // In order around the border, each edge starting where the one before it ends.
  std::vector<VekPCurve*> edges;

  // Turns local corners into places on the plane: with x = 10 and y = -20, At(40, 0) is the place
  // (50, -20).
  VekSurParam At(double u, double v) const { return plane->CreateParam(x + u, y + v); }
};

static void AddCorners(const Round& round, const std::vector<VekMathPoint2D>& corners, Outline& outline) {
  for (size_t i = 0; i < corners.size(); ++i) {
    // The remainder closes the outline: of four corners, the last one is joined to the first.
    const VekMathPoint2D &from = corners[i], &to = corners[(i + 1) % corners.size()];
    outline.edges.push_back(
        round.sketches->CreatePLine(outline.At(from[0], from[1]), outline.At(to[0], to[1]), outline.plane));
  }
}

// A slot: two straight sides with round ends.
static void AddSlot(const Round& round, Outline& outline) {
  VekGeoFactory* const factory = round.sketches;
  VekPlane* const plane = outline.plane;
  // Runs counter-clockwise. The first arc leads from (20, 0) over (30, 10) to (20, 20), the second
  // from (0, 20) over (-10, 10) back to (0, 0), where the first side starts.
  outline.edges = {factory->CreatePLine(outline.At(0, 0), outline.At(20, 0), plane),
                   factory->CreatePCircle(10, outline.At(20, 10), -VekPI / 2, VekPI / 2, plane),
                   factory->CreatePLine(outline.At(20, 20), outline.At(0, 20), plane),
                   factory->CreatePCircle(10, outline.At(0, 10), VekPI / 2, 3 * VekPI / 2, plane)};
}

static VekBody* MakeBody(const Round& round, OrdinaryShapes& random) {
  const bool isOdd = round.number % 3 == 2;  // places that nothing shares
  const double shift = isOdd ? 0.37 * random.Integer(-9, 9) : 0;
  // The shift is added to x and taken from y. A draw of 3 gives 1.11, which moves (10, -20) to
  // (11.11, -21.11). The braces also fix that x is drawn before y.
  Outline outline{round.sketchedPlane, 10. * random.Integer(-2, 2) + shift, 10. * random.Integer(-2, 2) - shift, {}};
  // Both sizes are drawn even for shapes that do not use them. The bodies of a round share one
  // source of numbers, so the next body gets the same draws whichever shape comes out here.
  const double width = 10 * random.Integer(1, 4), height = 10 * random.Integer(1, 4);
  switch (random.Integer(0, 4)) {
    case 0:
      AddCorners(round, {{0, 0}, {width, 0}, {width, height}, {0, height}}, outline);
      break;
    case 1:
      AddCorners(round, {{0, 0}, {40, 0}, {40, 10}, {10, 10}, {10, 30}, {0, 30}}, outline);
      break;
    case 2:
      AddCorners(round, {{0, 0}, {width, 0}, {0, height}}, outline);
      break;
    case 3:
      outline.edges = {round.sketches->CreatePCircle(width / 2, outline.At(0, 0), outline.plane)};
      break;
    case 4:
      AddSlot(round, outline);
      break;
  }
  VekBody* const body = round.factory->CreateBody();
  VekDomain* const wire = body->AddDomain(1);
  for (VekPCurve* const sketch : outline.edges) {
    // The body gets the described curve, not the sketch, and so the limits must be those of the
    // described curve too.
    VekPCurve* const edge = round.Describe(sketch);
    wire->AddEdge(edge, edge->GetStartLimit(), edge->GetEndLimit(), 1);
  }
  return body;
}

// --- Answers

static std::vector<double> TellRegion(const VekClash2DClashRegion& constRegion) {
  // Walking through the penetrations uses the region as non-const. That is valid because the
  // caller passes an object that is not const itself.
  VekClash2DClashRegion& region = const_cast<VekClash2DClashRegion&>(constRegion);
  VekEdge* edge = nullptr;
  VekCrvParam param;
  VekMathPoint2D place;
  VekMathDirection2D direction;
  // Stays 0 if the region yields no penetration.
  double depth = 0, deepest = 0;
  for (region.BeginningPenetration(); region.NextPenetration();)
    if (region.GetCurrentPenetration(edge, param, place, direction, depth)) deepest = std::max(deepest, depth);
  double segments = 0, border = 0;
  const double length = region.GetMasterLengths(segments, border);

  return {double(region.GetKind()), deepest, double(region.GetNumberOfCrossings()), length};
}

static void TellClash(VekClash2D& clash, int bodies, Answer& answer) {
  // Run stands first because << evaluates its operands from left to right, and the values behind
  // it belong to that run.
  answer << clash.Run() << clash.GetClassification() << clash.GetNumberOfClashPoints()
         << clash.GetMaxPenetrationDepth();
  for (int i = 0; i < bodies; ++i)
    for (int j = 0; j < i; ++j) answer << clash.GetPairClassification(j, i);
  std::vector<std::vector<double>> regions;
  for (clash.BeginningRegion(); clash.NextRegion();) {
    VekClash2DClashRegion* found = nullptr;
    clash.GetRegion(found);
    // Takes over the region, which is deleted once its values are copied.
    const std::unique_ptr<VekClash2DClashRegion> region(found);
    if (region) regions.push_back(TellRegion(*region));
  }
  // Sorting makes the answer independent of the order in which regions are found. Vectors compare
  // value by value, so the kind decides first and the depth next.
  std::sort(regions.begin(), regions.end());
  answer << regions.size();
  for (const std::vector<double>& region : regions)
    for (const double value : region) answer << value;
  VekRawCollint around;
  if (!clash.GetContainmentData(around)) return;
  for (int i = 1; i <= around.Size(); ++i) answer << around[i];
}

// --- Questions

static void Move(VekClash2D& clash, double by) {
  // Moves body 0 along x: the matrix comes from a default transformation and only the vector
  // differs. Passing 0 as distance puts the body back.
  VekMath2x2Matrix unchanged;
  VekMathTransformation2D().GetMatrix(unchanged);
  const VekMathTransformation2D placement(unchanged, VekMathVector2D(by, 0));
  clash.SetBodyTransformation(0, &placement, 0);
}

// Option 0 changes nothing. Numbers 0 and 1 for bodies are valid in each round, since there are at
// least two.
static void SetOption(int option, VekClash2D& clash) {
  if (option == 1) clash.RequestContainmentData(true);
  if (option == 2) {
    const VekClashRegionSegmentationOption segments(0.1_mm, 0.3);
    clash.SetOption(&segments);
  }
  if (option == 3) clash.SetMaxPenetrationDepth(5_mm);
  if (option == 4) Move(clash, 10_mm);
  if (option == 5) clash.DesactivateBody(1);
  if (option == 6) {
    VekRawCollint first, second;
    first.Append(0), second.Append(1);
    clash.SetBodyPairFilter(first, second);
  }
}

static void AskClash(const Round& round) {
  const double kTolerance = 0.001_mm;
  OrdinaryShapes random(round.factory, static_cast<unsigned>(round.number));
  std::vector<VekBody*> bodies;
  for (int i = 0; i < 2 + round.number % 3; ++i) bodies.push_back(MakeBody(round, random));
  const int count = static_cast<int>(bodies.size());
  round.Put("Clash2D", 7, [&](const Question& question, Answer& answer) {
    if (!Description::Get().KeepsGround() && answer.IsLeftOut()) return;  // bodies must lie there
    // It measures the borders of the first body, and stops at the first pair that is too deep.
    const bool needsOrder = question.option == 2 || question.option == 3;
    if (needsOrder && Description::Get().Has("swapped") && answer.IsLeftOut()) return;
    const std::unique_ptr<VekClash2D> clash(CreateVekClash2D(question.factory, question.rules, kTolerance));
    const auto [first, last] = InOrder(0, count - 1);
    // The body keeps its number i whichever way the loop runs. With three bodies and swapped ends
    // it adds 2, 1, 0, and the two bounds stop it in both directions.
    for (int i = first; i >= 0 && i < count; i += first <= last ? 1 : -1)
      answer << clash->AddBody(bodies[static_cast<size_t>(i)], i, nullptr, 0, true);
    // The first body has to be back in place before the options are set, or the other options
    // would measure it 5 mm off.
    if (question.isUsed) Move(*clash, 5_mm), clash->Run(), Move(*clash, 0);
    SetOption(question.option, *clash);
    TellClash(*clash, count, answer);
  });
}

int main(int count, char** arguments) { return AskAll(count, arguments, {AskClash}); }
