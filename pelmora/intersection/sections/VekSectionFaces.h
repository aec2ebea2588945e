#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VekCutterMap.h"
#include "VekGroundInLimits.h"
#include "VekSectionBySigns.h"

class VekSectionCurves;
class VekSurSurPair;
class VekSurSurResultCurve;

// Makes faces on both surfaces of the ground that lies in the plane of a section.
class VekSectionFaces {
 public:
  using Place = VekHeightPatches::Place;
  using Curves = std::vector<std::unique_ptr<VekSurSurResultCurve>>;
  struct Face {
    Curves edges;
    std::vector<short> senses;
    bool isHole = false;
    std::array<bool, 2> isLeftInside{true, true};  // whether it lies on the left of its edges, on each surface
  };

  // `plane`: which one of the surfaces.
  VekSectionFaces(const std::shared_ptr<VekSurSurPair>& pair, int plane, const VekSectionBySigns& section,
                  const VekSectionCurves& curves);
  // Where ground only adjoins the limits of the plane, borders and single places are added. False where a border can't
  // be followed on both surfaces.
  bool Make(std::vector<Face>& faces, std::vector<VekSectionBySigns::Line>& lines, std::vector<Place>& touches) const;

 private:
  std::vector<VekGroundInLimits::Run> FindRuns(const VekSectionBySigns::Line& border) const;
  std::optional<Place> FindPole(const Place& from, const Place& to) const;
  std::vector<VekGroundInLimits::Run> LeaveSeamOut(const VekGroundInLimits::Run& run) const;
  VekGroundInLimits::Ground DescribeGround(const Place& speed, bool isAlike) const;
  bool MakeFace(const VekGroundInLimits::Loop& loop, bool isAlike, Face& face) const;
  bool AddBorder(const VekGroundInLimits::Run& run, Face& face) const;
  bool FindOnSurface(double* x) const;
  bool AddLimit(const VekGroundInLimits::Way& way, Face& face) const;
  bool LeapsOverSeam(VekSurSurResultCurve& edge) const;
  // `wanted`: by how much the unknown along the edge shall change. False where the edge ends before.
  bool Add(std::unique_ptr<VekSurSurResultCurve> edge, int along, double wanted, Face& face) const;

  const std::shared_ptr<VekSurSurPair> pair_;
  const int plane_;                // which one of the surfaces
  const int onPlane_, onSurface_;  // the first unknown on the plane, and on the other one
  const VekSectionBySigns& section_;
  const VekHeightPatches& heights_;
  const VekSectionCurves& curves_;
  const VekCutterMap map_;  // of the plane
};
