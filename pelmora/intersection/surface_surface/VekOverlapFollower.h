#pragma once

#include <memory>
#include <vector>

#include "VekCurveNode.h"

class VekSurSurPair;
class VekSurSurResultCurve;

// Follows a line of one surface along the other one, on which it lies: the borders of a region that both share.
//
// Places are (u1, v1, u2, v2).
class VekOverlapFollower {
 public:
  explicit VekOverlapFollower(const std::shared_ptr<VekSurSurPair>& pair) : pair_(pair) {}

  // The whole stretch through a place on which the line of unknown k stays on the other surface, within the domain.
  // What runs beside the border of the other surface, within the resolution, is reported on it. Null where the line
  // leaves it at once on both sides.
  std::unique_ptr<VekSurSurResultCurve> Follow(int k, const double* place) const;
  // The same within a range of the unknown that runs along the line. `isContact`: they part on both sides of it.
  std::unique_ptr<VekSurSurResultCurve> Follow(int k, const double* place, double low, double high,
                                               bool isContact = false) const;
  // Moves the place on one surface in a straight way to another one, and the place on the other surface with it. False
  // when the surfaces part on the way.
  bool Move(int side, const double* goal, double* x) const;
  // Moves the place on the other surface to where that one comes nearest; false when it is farther than the resolution.
  bool Project(int side, double* x) const;

 private:
  using Node = VekCurveNode;  // its parameter is the unknown along the line
  bool MakeNode(int k, double value, const double* near, Node& node) const;
  void Extend(int k, double end, std::vector<Node>& nodes) const;
  bool ExtendToPole(int k, double end, std::vector<Node>& nodes) const;

  const std::shared_ptr<VekSurSurPair> pair_;
};
