// Recognises the sections of a cylinder, a torus or a sphere.

#include <algorithm>
#include <cmath>
#include <vector>

#include "VekCylinder.h"
#include "VekFilletSurface.h"
#include "VekGeoFactory.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekSectionTable.h"
#include "VekSphere.h"
#include "VekStraighten.h"
#include "VekTolerance.h"
#include "VekTorus.h"

namespace {

struct Section {
  VekMathPoint center;
  VekMathVector first, second;  // radii to the contacts
  double angle;
};

constexpr int kCenter = 6;  // the first of its three columns

// False where the centres surely lie on no line and no circle, as those of most fillets.
bool MayBeCanonical(const VekSectionTable& table, double tolerance) {
  constexpr double kFar = 100;  // tolerances: more than the circle through three places within it may stray
  const int count = table.GetNumberOfRows();
  if (count < 4) return true;
  const auto getCenter = [&](int row) { return VekMathVector(table.GetRow(table.values, row) + kCenter); };
  const VekMathVector start = getCenter(0), a = getCenter(count / 3) - start, b = getCenter(2 * count / 3) - start;
  const VekMathVector normal = a ^ b;
  const double area = normal.Norm();
  if (!(area > kFar * tolerance * std::max(a.Norm(), b.Norm()))) return true;
  const VekMathVector spoke = ((normal ^ a) * b.SquareNorm() + (b ^ normal) * a.SquareNorm()) * (0.5 / (area * area));
  for (int row = 0; row < count; ++row) {
    const VekMathVector other = getCenter(row) - start - spoke;
    if (std::fabs(other * normal) > kFar * tolerance * area ||
        std::fabs(other.Norm() - spoke.Norm()) > kFar * tolerance)
      return false;
  }
  return true;
}

// All given sections and one in the middle between any two: shapes are taken from the given ones, which stand at the
// even places, and all must agree with them. None where no shape can.
std::vector<Section> ReadSections(const VekBlendRows& rows, double tolerance) {
  const auto three = [](int i) { return std::vector<int>{i, i + 1, i + 2}; };
  std::vector<int> columns;
  for (const int i : {rows.iP1, rows.iP2, rows.iC})
    for (const int column : three(i)) columns.push_back(column);
  columns.push_back(rows.iAngle);
  VekSectionTable table = VekSectionTable::Read(*rows.params, *rows.values, *rows.d1, *rows.d2, columns, -1);
  std::vector<Section> sections;
  if (!MayBeCanonical(table, tolerance)) return sections;
  table.Build();
  const auto add = [&](int patch, double u) {
    double x[1][VekSectionTable::kMaxColumns];
    table.Expand(patch, u, 0, x);
    const VekMathPoint center(x[0] + kCenter);
    sections.push_back({center, VekMathPoint(x[0]) - center, VekMathPoint(x[0] + 3) - center, x[0][9]});
  };
  for (int row = 0; row + 1 < table.GetNumberOfRows(); ++row) {
    add(1 + row, table.params[size_t(row)]);
    add(1 + row, 0.5 * (table.params[size_t(row)] + table.params[size_t(row) + 1]));
  }
  add(table.GetNumberOfRows() - 1, table.params.back());
  return sections;
}

VekMathVector Unit(VekMathVector vector) {
  vector.Normalize();
  return vector;
}

// The direction that a radius turns to on its way from the first contact to the second.
VekMathVector Across(const Section& section) {
  return section.second - section.first * ((section.second * section.first) / section.first.SquareNorm());
}

VekSurface* AsCylinder(VekGeoFactory* holder, const std::vector<Section>& sections, double radius, double tolerance) {
  const Section& start = sections.front();
  const VekMathVector track = sections.back().center - start.center;
  const double length = track.Norm();
  if (length <= tolerance) return nullptr;
  const VekMathVector axis = track / length, across = Across(start);
  if (across.Norm() <= tolerance || std::fabs(axis * start.first) > tolerance ||
      std::fabs(axis * start.second) > tolerance)
    return nullptr;
  double last = -tolerance;
  for (const Section& section : sections) {
    const double height = (section.center - start.center) * axis;
    if ((section.center - (start.center + axis * height)).Norm() > tolerance || height < last ||
        (section.first - start.first).Norm() > tolerance || (section.second - start.second).Norm() > tolerance)
      return nullptr;
    last = height;
  }
  // u from contact 1 to contact 2, v along the track: a left-handed axis system when these two directions require it.
  const VekMathAxis frame(start.center, start.first, across, axis);
  return VekMakeGeometry<VekCylinder>(holder, VekStraighten(frame), radius, 0.0, length, 0.0, start.angle);
}

// The angles of the contacts above the plane of the track, seen from the centre; false when they change.
bool GetLatitudes(const std::vector<Section>& sections, const VekMathVector& axis, double radius, double tolerance,
                  double latitudes[2]) {
  const double sines[2] = {sections.front().first * axis / radius, sections.front().second * axis / radius};
  for (const Section& section : sections)
    if (std::fabs(section.first * axis - sines[0] * radius) > tolerance ||
        std::fabs(section.second * axis - sines[1] * radius) > tolerance)
      return false;
  latitudes[0] = std::asin(std::clamp(sines[0], -1.0, 1.0)), latitudes[1] = std::asin(std::clamp(sines[1], -1.0, 1.0));
  return true;
}

// The whole turn of directions about an axis, summed section by section; its sign is the sense. A whole turn may come
// out slightly too large, by no more than the noise.
double TotalTurn(const std::vector<VekMathVector>& directions, const VekMathVector& axis, double noise) {
  double total = 0;
  for (size_t k = 1; k < directions.size(); ++k)
    total += std::atan2((directions[k - 1] ^ directions[k]) * axis, directions[k - 1] * directions[k]);
  const double beyond = std::fabs(total) - Vek2PI;
  return beyond > 0 && beyond <= noise ? std::copysign(Vek2PI, total) : total;
}

VekSurface* AsSphere(VekGeoFactory* holder, const std::vector<Section>& sections, double radius, double tolerance) {
  const Section& start = sections.front();
  for (const Section& section : sections)
    if (section.center.DistanceTo(start.center) > tolerance) return nullptr;
  // The planes of the sections meet in the axis.
  VekMathVector axis;
  double widest = 0;
  const VekMathVector plane = start.first ^ start.second;
  for (size_t k = 0; k < sections.size(); k += 2) {
    const VekMathVector candidate = plane ^ (sections[k].first ^ sections[k].second);
    if (candidate.SquareNorm() > widest) widest = candidate.SquareNorm(), axis = candidate;
  }
  if (std::sqrt(widest) <= 1e-3 * std::pow(radius, 4)) return nullptr;
  axis.Normalize();
  if (axis * start.second < axis * start.first) axis = -axis;  // v grows from contact 1 to contact 2
  double latitudes[2];
  if (!GetLatitudes(sections, axis, radius, tolerance, latitudes)) return nullptr;
  std::vector<VekMathVector> meridians;
  for (const Section& section : sections) {
    if (std::fabs((section.first ^ section.second) * axis) > tolerance * radius ||
        std::fabs(latitudes[1] - latitudes[0] - section.angle) * radius > tolerance)
      return nullptr;
    const VekMathVector middle = section.first + section.second;
    meridians.push_back(middle - axis * (middle * axis));
    if (meridians.back().Norm() <= tolerance) return nullptr;
  }
  const double turn = TotalTurn(meridians, axis, tolerance / radius);
  if (std::fabs(turn) * radius <= tolerance || std::fabs(turn) > Vek2PI) return nullptr;
  const VekMathVector x = Unit(meridians.front()), y = (axis ^ x) * (turn < 0 ? -1 : 1);
  return VekMakeGeometry<VekSphere>(holder, VekMathAxis(start.center, x, y, axis), radius, 0.0, std::fabs(turn),
                                    latitudes[0], latitudes[1]);
}

VekSurface* AsTorus(VekGeoFactory* holder, const std::vector<Section>& sections, double radius, double tolerance) {
  VekMathSetOfPointsND centers(3, static_cast<int>(sections.size()));
  for (size_t k = 0; k<sections.size(); k += sections.size()> 3 ? 2 : 1) {  // a circle needs three
    double xyz[3];
    sections[k].center.GetCoord(xyz);
    centers.AddPoint(xyz);
  }
  const int coordinates[3] = {0, 1, 2};
  double major, origin[3];
  VekMathVector first, second;
  if (!centers.FindCircle(coordinates, major, origin, first, second, tolerance, tolerance,
                          holder->GetToleranceObject()))
    return nullptr;
  VekMathVector axis = Unit(first ^ second);
  const Section& start = sections.front();
  std::vector<VekMathVector> spokes;
  for (const Section& section : sections) spokes.push_back(section.center - VekMathPoint(origin));
  // The tube angle of a contact counts from the outside: v grows from contact 1 to contact 2.
  const auto tube = [&](const VekMathVector& contact) {
    return std::atan2(contact * axis, contact * Unit(spokes.front()));
  };
  double b0 = tube(start.first), b1 = tube(start.second);
  const auto turned = [](double from, double to) { return std::remainder(to - from, Vek2PI); };
  if (turned(b0, b1) < 0) axis = -axis, b0 = tube(start.first), b1 = tube(start.second);
  b1 = b0 + start.angle;
  if (major <= radius) {
    // The tube crosses its axis. There parameters are no lengths, so the blend must stay clear of it.
    constexpr double kClear = 0.04;  // of the tube
    const double innermost = VekPI + Vek2PI * std::ceil((b0 - VekPI) / Vek2PI),
                 least = innermost <= b1 ? -1 : std::min(std::cos(b0), std::cos(b1));
    if (major <= kClear * radius || major + least * radius <= kClear * radius) return nullptr;
  }
  for (size_t k = 0; k < sections.size(); ++k) {
    const VekMathVector spoke = Unit(spokes[k]);
    const auto contact = [&](double b) { return (spoke * std::cos(b) + axis * std::sin(b)) * radius; };
    if ((sections[k].first - contact(b0)).Norm() > tolerance || (sections[k].second - contact(b1)).Norm() > tolerance)
      return nullptr;
  }
  const double turn = TotalTurn(spokes, axis, tolerance / major);
  if (std::fabs(turn) * major <= tolerance || std::fabs(turn) > Vek2PI) return nullptr;
  const VekMathVector x = Unit(spokes.front()), y = (axis ^ x) * (turn < 0 ? -1 : 1);
  return VekMakeGeometry<VekTorus>(holder, VekStraighten({VekMathPoint(origin), x, y, axis}), major, 0.0,
                                   std::fabs(turn), radius, b0, b1);
}

}  // namespace

VekSurface* VekFilletSurface::CreateCanonicalCarrier(VekGeoFactory* holder, const VekBlendRows& rows) {
  // On a small section the same length is a large angle, and the blend would not be tangent any more.
  constexpr double kLengthPart = 0.1, kAngle = 1e-4;
  const std::vector<Section> sections = ReadSections(rows, kLengthPart * ToleranceOf(holder).Resolution());
  if (sections.empty()) return nullptr;
  const double radius = sections.front().first.Norm();
  const double tolerance = std::min(kLengthPart * ToleranceOf(holder).Resolution(), kAngle * radius);
  if (radius <= ToleranceOf(holder).Resolution()) return nullptr;
  for (const Section& section : sections)
    if (std::fabs(section.first.Norm() - radius) > tolerance || std::fabs(section.second.Norm() - radius) > tolerance ||
        std::fabs(section.first.GetAngleTo(section.second) - section.angle) * radius > tolerance ||
        section.angle * radius <= tolerance || section.angle > VekPI - 1e-3)
      return nullptr;  // a half turn leaves its plane open
  for (auto* const recognise : {&AsCylinder, &AsSphere, &AsTorus})
    if (VekSurface* const found = recognise(holder, sections, radius, tolerance)) return found;
  return nullptr;
}
