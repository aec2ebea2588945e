/*
 * Draws two outlines for a round, each as a curve in space and as a curve on the sketched plane,
 * with the same knots and poles. PickCorners gives four corners, Draw walks along their sides, and
 * the constructor makes cubic NURBS of the result. All choices come from one source seeded with
 * the number of the round, so a pick added or moved changes those after it.
 */
#include "Drawings.h"

#include <array>
#include <cmath>
#include <vector>

#include "MakeKnots.h"
#include "Questions.h"
#include "VekKnotVector.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsCurve.h"
#include "VekPNurbs.h"
#include "VekPlane.h"

namespace {
using Corner = std::array<double, 2>;
struct Outline {
  std::vector<double> poles;  // x and y in turn
  std::vector<double> knots;
};
}  // namespace

// A rectangle, of which a corner may have been moved.
static std::array<Corner, 4> PickCorners(OrdinaryShapes& pick) {
  const double x = 10 * pick.Integer(0, 2), y = 10 * pick.Integer(0, 2), width = 10 * pick.Integer(1, 3),
               height = 10 * pick.Integer(1, 3);
  std::array<Corner, 4> corners = {{{x, y}, {x + width, y}, {x + width, y + height}, {x, y + height}}};
  // Sides are at least 10 long, so a shift by 5 cannot fold the outline.
  if (pick.Integer(0, 1)) corners[pick.Integer(0, 3)][pick.Integer(0, 1)] += 5;
  return corners;
}

// Three or all four of the sides, from any corner on.
static Outline Draw(const std::array<Corner, 4>& corners, OrdinaryShapes& pick) {
  // A sense of 3 is a step back modulo 4 without negative numbers: from corner 0 on it visits 3, 2
  // and 1.
  const int start = pick.Integer(0, 3), sense = pick.Integer(0, 1) ? 1 : 3, sides = pick.Integer(3, 4),
            unit = pick.Integer(0, 3);
  Outline outline = {{}, {0}};
  for (int side = 0; side < sides; ++side) {
    const Corner &from = corners[(start + sense * side) % 4], &to = corners[(start + sense * (side + 1)) % 4];
    // With doubled ends each cubic arc is straight; four sides have 3 * 4 + 1 = 13 poles.
    for (const Corner& pole : {from, from, to}) outline.poles.insert(outline.poles.end(), {pole[0], pole[1]});
    if (side == sides - 1) outline.poles.insert(outline.poles.end(), {to[0], to[1]});
    // Parameters are ratios, numbers of sides, lengths, or a multiple of them.
    const double length = std::hypot(to[0] - from[0], to[1] - from[1]), steps[] = {1. / sides, 1, length, 10 * length};
    outline.knots.push_back(outline.knots.back() + steps[unit]);
  }
  return outline;
}

Drawings::Drawings(const Round& round) {
  OrdinaryShapes pick(round.factory, static_cast<unsigned>(round.number));
  std::array<Corner, 4> corners = PickCorners(pick);
  for (int i = 0; i < 2; ++i) {
    if (i == 1 && pick.Integer(0, 2)) corners = PickCorners(pick);
    const Outline outline = Draw(corners, pick);
    // Threefold inner knots allow a cubic curve its sharp corners.
    const VekKnotVector knots = MakeKnots(3, outline.knots, std::vector<int>(outline.knots.size() - 2, 3));
    VekMathSetOfPoints poles(static_cast<int>(outline.poles.size() / 2));
    for (int k = 0; k < poles.GetSize(); ++k)
      poles.Set(k, VekMathPoint(outline.poles[2 * k], outline.poles[2 * k + 1], 0));
    inSpace[i] = round.Describe(round.sketches->CreateNurbsCurve(knots, 0, poles, nullptr));
    onPlane[i] =
        round.Describe(round.sketches->CreatePNurbs(knots, 0, outline.poles.data(), nullptr, round.sketchedPlane));
  }
}
