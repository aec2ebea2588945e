#pragma once

#include <array>
#include <optional>
#include <vector>

class VekMathIntervalND;
class VekSurSurPair;

// The common areas of two surfaces, or of parts of them, that lie in one plane as a whole, whatever their kinds and
// parameters are. Their borders and seams divide the plane into faces; those inside both are shared.
struct VekSharedFlat {
  struct Line {  // a stretch of a border of one surface, for VekFollowLine
    int k;       // the unknown that is constant there
    std::array<double, 4> place;
    double low, high;  // of the unknown that runs along it
    bool isForward;    // the loop follows it with that unknown
  };
  std::vector<std::vector<Line>> faces;       // the loop around each
  std::array<bool, 2> isLeftInside;           // of the loops in either parameter plane
  std::vector<Line> lines;                    // along which the surfaces only adjoin
  std::vector<std::array<double, 4>> points;  // where they do in a single place
};

// Nothing for other surfaces, and where a border is neither of lines nor of circles.
std::optional<VekSharedFlat> VekFindSharedFlat(const VekSurSurPair& pair, const VekMathIntervalND& part);

// The pairs of parts, between two lines on either surface, that lie in one plane and near each other: as the feet of
// turned parts that stand on it.
std::vector<VekMathIntervalND> VekFindFlatParts(const VekSurSurPair& pair);
