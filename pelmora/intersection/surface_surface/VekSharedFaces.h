#pragma once

#include <array>
#include <optional>
#include <vector>

#include "VekFollowLine.h"

class VekMathIntervalND;
class VekSurSurPair;

// The common areas of two surfaces, or of parts of them, that lie in one plane or on one ball as a whole, whatever
// their kinds, parameters and poles are. Their borders and seams divide that into faces; those inside both are shared.
struct VekSharedFaces {
  struct Line {  // a stretch of a border of one surface, for VekFollowLine
    int k;       // the unknown that is constant there
    std::array<double, 4> place;
    double low, high;  // of the unknown that runs along it
    bool isForward;    // the loop follows it with that unknown
    std::optional<VekMeantLine> meant = {};
  };
  std::vector<std::vector<Line>> faces;       // the loop around each
  std::array<bool, 2> isLeftInside;           // of the loops in either parameter plane
  std::vector<Line> lines;                    // along which the surfaces only adjoin, and those around a hole of a face
  std::vector<std::array<double, 4>> points;  // where they do in a single place

  // Nothing for other surfaces, and where a border is neither of lines nor of circles.
  static std::optional<VekSharedFaces> Find(const VekSurSurPair& pair, const VekMathIntervalND& part);
};
