/*
 * Makes the basic surface for a blend with straight sections and keeps the kind of tool and the
 * values that defined it. CreateCarrier needs no chamfer object: it samples the sections between
 * the rows, tries to lay a plane through the samples and otherwise returns a generic ruled surface
 * over the same rows. Write and Read must handle the same fields in the same order, and the static
 * object at the end ties Read to the type number.
 */
#include "VekChamferSurface.h"

#include <algorithm>
#include <cmath>

#include "VekGenericRuledSurface.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometryWriter.h"
#include "VekMathQuinticX.h"
#include "VekMathSetOfPoints.h"
#include "VekMathSetOfPointsND.h"
#include "VekPlane.h"
#include "VekTolerance.h"

VekChamferSurface::VekChamferSurface(VekGeoFactory* holder, VekSurface* basic, std::vector<VekBlendSupport> supports,
                                     int kind, double value1, double value2)
    : VekBlendSurface(holder, basic, std::move(supports)), kind_(kind), value1_(value1), value2_(value2) {}

// The ends of all sections, and of some between two rows: these alone may lie in one plane by chance.
static VekMathSetOfPoints SampleSections(const VekBlendRows& rows) {
  constexpr int kPerInterval = 4;
  const int last = rows.params->GetNumberOfPoints() - 1;
  // Two points per section and four steps per interval: three rows give last = 2, so 9 sections
  // and 18 points. At least two rows are needed.
  VekMathSetOfPoints points(2 * (kPerInterval * last + 1));
  for (int i = 0; i <= kPerInterval * last; ++i) {
    // The clamp puts the final sample at the end of the last interval. With last = 2, i = 8 gives
    // row 1 and at = length, so row + 1 stays inside the table.
    const int row = std::min(i / kPerInterval, last - 1);
    const double length = (*rows.params)[row + 1][0] - (*rows.params)[row][0];
    const double at = length * (i - kPerInterval * row) / kPerInterval;
    for (const int side : {0, 1}) {
      double point[3];
      for (int k = 0; k < 3; ++k) {
        const int c = (side == 0 ? rows.iP1 : rows.iP2) + k;
        // One quintic per coordinate, set up from value, first and second derivative at both rows;
        // its variable runs from 0 at this row to length at the next.
        point[k] = VekMathQuinticX((*rows.values)[row][c], (*rows.d1)[row][c], (*rows.d2)[row][c],
                                   (*rows.values)[row + 1][c], (*rows.d1)[row + 1][c], (*rows.d2)[row + 1][c], length)
                       .Eval(at);
      }
      // Contact 1 lies at even and contact 2 at odd indices; CreateCarrier relies on this order.
      points[2 * i + side].SetCoord(point);
    }
  }
  return points;
}

VekSurface* VekChamferSurface::CreateCarrier(VekGeoFactory* holder, const VekBlendRows& rows, int centrePlane) {
  if (centrePlane) {
    const VekTolerance& tolerance = ToleranceOf(holder);
    const VekMathSetOfPoints points = SampleSections(rows);
    const int count = points.GetSize() / 2;
    VekMathPoint origin;
    VekMathVector d1, d2, d3;
    int kind;
    double distance;
    if (points.ComputeAffineSpace(tolerance, 0.1 * tolerance.Resolution(), nullptr, origin, d1, d2, d3, kind,
                                  distance) == 0 &&
        kind == 2) {
      // u along the track and v from contact 1 to contact 2, counted from the first section.
      const VekMathVector across = points[1] - points[0], along = points[2 * (count - 1)] - points[0];
      VekMathPlane plane;
      if (plane.Set(points[0], along, across) == 0) {
        // The plane starts at points[0], which projects to (0, 0), so bounds that start at 0 take
        // in nothing foreign.
        double u0 = 0, v0 = 0, u1 = 0, v1 = 0;
        // Only of a strip between parallel lines, with sections across, the borders are lines of its parameters.
        bool isStrip = true;
        const auto isSame = [&](double a, double b) { return std::fabs(a - b) <= 0.1 * tolerance.Resolution(); };
        for (int k = 0; k < 2 * count; k += 2) {
          double u[2], v[2];
          for (const int side : {0, 1}) {
            plane.Project(points[k + side], u[side], v[side]);
            u0 = std::min(u0, u[side]), u1 = std::max(u1, u[side]);
            v0 = std::min(v0, v[side]), v1 = std::max(v1, v[side]);
          }
          // Both contacts must share u, with contact 1 at v = 0 and contact 2 at the full width.
          // For a width of 5, a section that ends at v = 5.2 rules the plane out.
          isStrip = isStrip && isSame(u[0], u[1]) && isSame(v[0], 0) && isSame(v[1], across.Norm());
        }
        // A plane reaches no farther from its origin than the model. That of a longer strip, as between planes without
        // limits, lies in the middle.
        const double reach = tolerance.ModelSize();
        VekSurNaturalMap track;
        // The offset of the map makes up for the moved origin. With a reach of 1000 and u1 = 1600,
        // the plane starts 800 along the track and the limits set below still count from the first
        // section.
        if (u1 > reach) {
          track.b = -0.5 * u1;
          plane.Set(points[0] + plane.GetFirstDirection() * (0.5 * u1), along, across);
        }
        // Twice the reach is the most a centred plane can cover, one reach to each side.
        if (isStrip && u1 <= 2 * reach + tolerance.Epsg()) {
          VekPlane* const surface = VekMakeGeometry<VekPlane>(holder, plane, track, VekSurNaturalMap());
          surface->SetLimits(VekSurLimits(u0, v0, u1, v1, surface->GetParamReference()));
          return surface;
        }
      }
    }
  }
  // Taken for all that failed a test above: no plane asked for, samples not coplanar, a degenerate
  // frame, borders that are not parameter lines, or a strip too long.
  return VekMakeGeometry<VekGenericRuledSurface>(holder, rows);
}

void VekChamferSurface::SetOriginalDistances(double first, double second) {
  distances_[0] = first, distances_[1] = second, hasDistances_ = 1;
}

int VekChamferSurface::GetOriginalDistances(double& first, double& second) const {
  if (hasDistances_) first = distances_[0], second = distances_[1];
  return hasDistances_;
}

void VekChamferSurface::Write(VekGeometryWriter& out) const {
  WriteBlend(out);
  out.Int(kind_);
  // The tag written with each value follows the kind: for kind 4, value1 goes out as a length and
  // value2 as a ratio.
  const bool areAngles[2] = {kind_ == 28, kind_ == 4 || kind_ == 7};
  out.Number(value1_, areAngles[0] ? VekGeometryWriter::kRatio : VekGeometryWriter::kLength);
  out.Number(value2_, areAngles[1] ? VekGeometryWriter::kRatio : VekGeometryWriter::kLength);
  out.Int(hasDistances_);
  // Written even when never set, as two zeros, so that Read can take both without looking at the
  // flag.
  out.Numbers(distances_, 2, VekGeometryWriter::kLength);
}

VekGeometry* VekChamferSurface::Read(VekGeometryReader& in) {
  std::vector<VekBlendSupport> supports;
  VekSurface* const basic = ReadBlend(in, supports);
  const int kind = in.Int();
  const double value1 = in.Number(), value2 = in.Number();
  const int hasDistances = in.Int(0, 1);
  double distances[2];
  in.Numbers(distances, 2);
  VekChamferSurface* const surface = in.Make<VekChamferSurface>(basic, std::move(supports), kind, value1, value2);
  // The setter also raises the flag, so it is called only for stored distances; otherwise two
  // zeros would pass for real ones.
  if (hasDistances) surface->SetOriginalDistances(distances[0], distances[1]);
  return surface;
}

static const VekGeometryKind kind(VekChamferSurface::kType, "VekChamferSurface", &VekChamferSurface::Read);
