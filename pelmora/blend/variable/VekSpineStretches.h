#pragma once

#include <functional>
#include <vector>

#include "VekBoundTree.h"
#include "VekMathInterval.h"
#include "VekMathVector.h"

class VekBlendSide;
class VekSpineLaw;
struct VekSectionCells;

// A part of a spine, and the sizes that belong to it: for searches that decide which sections may belong there.
struct VekSpineStretch {
  VekMathInterval range;      // of the spine's unknown
  VekMathVector middle, way;  // a unit vector
  VekMathVector bend;         // towards the centre of curvature, as long as the curvature
  double reach, turn, stray;  // how far places lie from the middle, and tangents and bends stray
  double low[2], high[2];     // of each law
  bool isTurn = false;        // a law turns back where it begins
  double turnWidth = 0;       // how far that dip or peak reaches, up to half its height
  bool isJoint = false;       // it stands for several ones, as a bound

  // Whether a place may lie in one of its normal planes, when it is known up to `room`.
  bool IsAcross(const VekMathVector& place, double room) const;
  void Join(const VekSpineStretch& next);
};
using VekSpineStretches = VekBoundTree<VekSpineStretch>;

// Where a size changes its formula or turns back between two values of the spine's unknown, in order.
std::vector<double> VekFindBreaks(const VekBlendSide& spine, const VekMathInterval& range, const VekSpineLaw& law);
// All of them between two values of the spine's unknown, for one law or two, or none. Inside each one the laws neither
// turn back nor change their formula.
std::vector<VekSpineStretch> VekCutSpine(const VekBlendSide& spine, const VekMathInterval& range,
                                         const VekSpineLaw* first, const VekSpineLaw* second = nullptr);

// Tells the search which of them may hold the cells' sections. False: none. Dips and peaks that are narrower than the
// cells part them: there one start would miss some of the blends. A wider one looks like a constant size.
bool VekFindStretches(const VekSpineStretches& spine, const VekSectionCells& cells,
                      const std::function<bool(const VekSpineStretch&)>& mayHold);
