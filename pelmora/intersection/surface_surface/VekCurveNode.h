#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

class VekSurSurPair;
class VekSurSurResultCurve;

// A place of a curve on two surfaces, (u1, v1, u2, v2), with its derivatives by the parameter of the curve. An arc of
// fifth degree leads from each node to the next one.
struct VekCurveNode {
  double param = 0, x[4] = {}, first[4] = {}, second[4] = {};

  VekCurveNode() = default;
  VekCurveNode(double at, const double* place) : param(at) { std::copy_n(place, 4, x); }
};

// Gives a node the derivatives on the other surface, along which its curve runs, too. False where there are none.
bool VekDeriveOnOther(const VekSurSurPair& pair, int side, VekCurveNode& node);

// Adds nodes until the arcs follow the curve, but none on a way that keeps within `least`: past a pole the longitude
// leaps. `find` gives the node that a guess stands for; false where there is none. `tolerance`: how far arcs may leave
// the curve, in resolutions.
void VekRefine(const VekSurSurPair& pair, double least, std::vector<VekCurveNode>& nodes,
               const std::function<bool(const VekCurveNode& guess, VekCurveNode& node)>& find, double tolerance = 1e-3);
// Measures how far the surfaces are apart along the arcs of a curve: at the nodes, and half way between them. That says
// all where no wave lies between, as along lines of simple shapes (`isSure`).
void VekMeasureGapOfArcs(VekSurSurResultCurve& curve, bool isSure = false);
// Leaves out nodes where one arc follows several, within a tolerance in resolutions.
void VekLeaveOut(const VekSurSurPair& pair, std::vector<VekCurveNode>& nodes, double tolerance);
// A curve through these nodes. It is recognised as a line or a circle, and else has their arcs.
std::unique_ptr<VekSurSurResultCurve> VekMakeCurve(const std::shared_ptr<VekSurSurPair>& pair,
                                                   const std::vector<VekCurveNode>& nodes, int creatorFlag);
// A curve that is straight in both parameter planes.
std::unique_ptr<VekSurSurResultCurve> VekMakeLine(const std::shared_ptr<VekSurSurPair>& pair, const double* from,
                                                  const double* to, int creatorFlag);
