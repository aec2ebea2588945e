#pragma once

#include <vector>

class VekSurface;
class VekSurSurPair;

// Reports whether a surface can meet itself between two parts of its parameter plane.
//
// Over a part where the derivatives turn little, no two places are one point of space. Parts on both sides of a seam
// are one piece of the surface, too, and at a pole all longitudes are.
//
// The same holds for two offsets of one surface, whose distance is a length along the normals: where these turn little,
// the offsets do not meet.
class VekFoldTest {
 public:
  // For one surface given twice, or two offsets of one surface.
  explicit VekFoldTest(const VekSurSurPair& pair);
  // Whether both surfaces are offsets of one, or it is one of them, and clearly apart.
  static bool AreOffsets(const VekSurSurPair& pair);

  struct Part {
    const double *c, *h;  // centre and half widths
    double size;          // of its longer side, in space
  };
  enum Verdict {
    kFlat,     // both lie in one piece that has no fold
    kClose,    // so near each other that only the tip of a cusp or a pole can be between them
    kNear,     // neighbours that may meet
    kSeparate  // far from each other on the surface
  };
  Verdict Compare(const Part& a, const Part& b) const;
  // Whether two places are one because the way between them is short, also across a seam or around a pole.
  bool IsTrivial(const double* x) const { return IsWayShort(x, kTrivial); }
  // The same beside the ridge of a fold, whose both sides keep within the resolution of each other for a while.
  bool IsBesideRidge(const double* x) const { return IsWayShort(x, kRidge); }
  // Of the parameter u (0) or v (1) on the surface that is offset.
  double GetSpeedOfReference(int k) const { return referenceSpeed_[k]; }

 private:
  // Places closer than this count as one, beside a ridge and elsewhere. In resolutions.
  static constexpr double kClosest = 50, kTrivial = 10, kRidge = 100;
  bool IsWayShort(const double* x, double length) const;
  double GetWay(int d, double from, double to) const;  // signed; the shorter one where the surface is closed
  bool IsFlat(const double low[2], const double high[2]) const;

  const VekSurSurPair& pair_;
  const VekSurface* const surface_;
  const bool areOffsets_;
  double low_[2], high_[2], referenceSpeed_[2];
  bool isClosed_[2], isPole_[2][2];  // along u and v; the lower and the upper border
  std::vector<double> gaps_[2];      // lines at which the surface is torn, as offsets are at creases
};
