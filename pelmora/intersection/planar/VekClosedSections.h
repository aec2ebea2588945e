#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "VekAngularSection.h"
#include "VekMathSetOfPointsNDWithVectors.h"
#include "VekSurLimits.h"
#include "VekSurface.h"

class VekPlane;
class VekTolerance;

// The intersection of a plane and a surface of straight lines, in closed form: sections of cones, cylinders and of
// extruded circles and ellipses, and the rulings that lie in the plane.
class VekClosedSections {
 public:
  using Place = std::array<double, 4>;  // in the order of the caller's surfaces
  struct Curve {
    std::optional<VekAngularSection> conic;  // other than a circle
    VekPlaneSection::Stretch stretch;
    std::unique_ptr<VekMathSetOfPointsNDWithVectors> track;  // dense enough to be followed
  };
  struct Line {
    Place start, end;
  };

  // `planeSide` is the rank of the plane among the caller's surfaces.
  VekClosedSections(const VekSurface& surface, const VekPlane& plane, int planeSide, const VekTolerance& tolerance);

  // Curves within the limits that pass through `starts`, which lie inside these. False where there is no closed form,
  // where the angle about the axis is no good parameter, and where something lies beyond a border by less than the
  // resolution; then the results are meaningless.
  //
  // With `goesOnInEither` a curve ends where it leaves the starts of both surfaces, not the limits.
  bool Find(const VekSurLimits limits[2], const VekSurLimits starts[2], bool goesOnInEither);

  const VekSurNaturalMap& GetMap() const { return map_; }  // of u to the angle
  std::vector<Curve> curves;
  std::vector<Line> lines;
  std::vector<Place> points;

 private:
  struct Sheet;
  struct Rulings;
  bool FindByKind();
  bool FindOnRuledSurface(const Rulings& line, const Sheet& sheet);
  // The angles within a part of a turn at which a wave vanishes, or comes that near to zero where it turns back.
  std::vector<double> FindInnerRulings(const VekAngularSection::Wave& wave, double near, double same,
                                       const VekPlaneSection::Stretch& turn);
  bool FindThroughApex(const Rulings& line, const Sheet& sheet, const VekAngularSection::Wave& gain,
                       const VekPlaneSection::Stretch& turn);
  // Return false for a ruling that does not pass through the starts, where it must.
  bool AddRuling(double angle, const Rulings& line, const Sheet& sheet, bool mustPass = true);
  enum Kind { kConic, kCircle };
  // `same`: how far apart in its parameter places beside the ends of the surface still are the same.
  bool AddSection(const VekPlaneSection& section, const Sheet& sheet, Kind kind, double same);
  std::unique_ptr<VekMathSetOfPointsNDWithVectors> MakeTrack(const VekPlaneSection& section,
                                                             const VekPlaneSection::Stretch& stretch,
                                                             const Sheet& sheet) const;
  Place MakePlace(double u, double v, double x, double y) const;

  const VekSurface& surface_;
  const VekPlane& plane_;
  const size_t planeSide_;
  const VekTolerance& tolerance_;
  VekSurNaturalMap map_, vMap_;
  bool goesOnInEither_ = false, isBesideBorder_ = false;
  struct Rectangle {
    bool operator==(const Rectangle& other) const = default;
    double low[2], high[2];
  } own_[2], onPlane_[2];  // the limits, and where curves must pass
};
