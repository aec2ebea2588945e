#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VekSectionBySigns.h"

class VekSectionCurves;
class VekSurSurPair;
class VekSurSurResultCurve;

// Makes faces on both surfaces of the ground that lies in the plane of a section.
class VekSectionFaces {
 public:
  struct Face {
    std::vector<std::unique_ptr<VekSurSurResultCurve>> edges;
    std::vector<short> senses;
    bool isHole = false;
    std::array<bool, 2> isLeftInside{true, true};
  };

  // `plane`: which one of the surfaces.
  VekSectionFaces(const VekSurSurPair& pair, int plane, const VekSectionBySigns& section,
                  const VekSectionCurves& curves)
      : pair_(pair), plane_(plane), section_(section), curves_(curves) {}
  // False where ground goes on beyond the limits of the plane.
  bool Make(std::vector<Face>& faces) const;

 private:
  bool MakeFace(const VekSectionBySigns::Line& border, Face& face) const;

  const VekSurSurPair& pair_;
  const int plane_;
  const VekSectionBySigns& section_;
  const VekSectionCurves& curves_;
};
