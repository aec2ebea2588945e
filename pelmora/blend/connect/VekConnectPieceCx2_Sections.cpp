// The sections of a piece, where they are arcs or segments.

#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSide.h"
#include "VekCircle.h"
#include "VekConnectSupport.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathConstants.h"
#include "VekMathPlane.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/framework/VekRaiseIntern.h"

// Smaller sines of the section's angle count as none.
constexpr double kParallelSine = 1e-6;

// An absent column is negative in the layout and would become a huge index here, so it has to be
// ruled out before the call.
static VekMathVector ReadVector(const std::vector<double>& row, int column) {
  return VekMathVector(&row[static_cast<size_t>(column)]);
}

// Gives all columns of one section, interpolated by the arc at a parameter of the track. The
// layout tells which column holds what.
std::vector<double> VekConnectPieceCx2::EvalRow(double track) const {
  std::vector<double> row(static_cast<size_t>(layout_.size));
  arc_->Eval(track, row.data());
  return row;
}

// The place is given on the contact of a support, so it is first carried over to the track's
// parameter.
std::vector<double> VekConnectPieceCx2::EvalRow(int support, const VekCrvParam& param) const {
  double track;
  ReportCI(support, param, track);
  return EvalRow(track);
}

// The support serves to find the section; the radius is then measured from the centre to contact
// 0, whichever support was given.
void VekConnectPieceCx2::GetFilletRadius(int support, const VekCrvParam& param, double& radius) const {
  if (layout_.angle < 0)
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectPieceCx2::GetFilletRadius");
  const std::vector<double> row = EvalRow(support, param);
  radius = (ReadVector(row, layout_.contacts[0].point) - ReadVector(row, layout_.centre)).Norm();
}

// The result is a unit vector from the centre to the contact. On failure the direction is left as
// it was.
int VekConnectPieceCx2::GetContactDirection(int support, const VekCrvParam& param, VekMathVector& direction) const {
  if (layout_.centre < 0 || support < 0 || support > 1) return E_FAIL;
  const std::vector<double> row = EvalRow(support, param);
  const VekMathVector arm = ReadVector(row, layout_.contacts[support].point) - ReadVector(row, layout_.centre);
  const double radius = arm.Norm();
  // A section shrunk to a point has no direction, and the division below would blow up.
  if (radius < factory_->GetResolution()) return E_FAIL;
  direction = arm / radius;
  return S_OK;
}

// The edge is expected as support 0. Its face touches the section tangentially when the arm from
// the centre to the contact is parallel to the face's normal, so the angle between these two is
// tested.
int VekConnectPieceCx2::IsTangentToEdgeFace(int face, int support, const VekCrvParam& param, int mode,
                                            bool& answer) const {
  answer = false;
  const VekConnectSupport& edge = *supports_[0];
  const VekConnectSupport::Face& beside = edge.faces[face == 0 ? 0 : 1];
  if (mode != 0 || layout_.centre < 0 || !beside.curve || !dynamic_cast<const VekEdgeCurve*>(edge.curve)) return E_FAIL;
  const std::vector<double> row = EvalRow(support, param);
  VekMathVector centre = ReadVector(row, layout_.centre);
  if (layout_.contacts[0].isPassed) {  // arcs on what balls sweep have centres of their own
    const VekBlendLayout::Contact& other = layout_.contacts[1];
    double radius;
    GetFilletRadius(support, param, radius);
    // This centre is found from the other contact, by going one radius along the normal of its
    // support.
    centre = ReadVector(row, other.point) +
             VekBlendSide(*supports_[1]).EvalNormalToBlend(&row[size_t(other.param)]) * radius;
  }
  const VekMathVector arm = ReadVector(row, layout_.contacts[0].point) - centre;
  const double radius = arm.Norm();
  if (radius >= factory_->GetResolution()) {
    const VekMathVector normal =
        VekBlendSide(edge).OnFace(beside.curve, 1).EvalNormal(&row[size_t(layout_.contacts[0].param)]);
    // The length of the cross product has no sign, so arms along the normal and against it count
    // alike: 180 degrees pass as 0 degrees do. The limit of 1 below keeps rounding from leaving
    // the domain of asin.
    const double sine = (arm ^ normal).Norm() / radius;
    answer = std::asin(std::min(sine, 1.0)) <= factory_->GetToleranceObject().AngularTolerance();
  } else {
    // Without a radius there is no arm to compare, and the section counts as tangent.
    answer = true;
  }
  return S_OK;
}

// Takes the spine's parameters from the first and the last row, so the limits follow the order of
// the rows. Without a spine, or a column for it, this raises.
void VekConnectPieceCx2::GetSpineLimits(VekCrvParam& start, VekCrvParam& end) const {
  const VekCurve* const spine = GetSpine();
  if (!spine || layout_.spine < 0)
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectPieceCx2::GetSpineLimits");
  start = spine->CreateParam(arc_->points[0][layout_.spine]);
  end = spine->CreateParam(arc_->points[arc_->GetNumberOfRows() - 1][layout_.spine]);
}

// Creates a segment when the layout has no centre, and an arc around the centre otherwise. The
// section stays null, and the limits untouched, where the contacts coincide or the arc has no
// usable plane.
void VekConnectPieceCx2::CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support,
                                     int first, int second) {
  constexpr const char* kOperation = "VekConnectPieceCx2::CreateCurve";
  if (layout_.angle < 0 && layout_.centre >= 0)
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, kOperation);
  FindFace(first, second, kOperation);
  section = nullptr;
  double track, radius;
  ReportCI(support, param, track);
  const std::vector<double> row = EvalRow(track);
  if (layout_.centre < 0) {
    const VekMathPoint ends[2] = {VekMathPoint() + ReadVector(row, layout_.contacts[first].point),
                                  VekMathPoint() + ReadVector(row, layout_.contacts[second].point)};
    if (ends[0].DistanceTo(ends[1]) <= factory_->GetResolution()) return;
    section = factory_->CreateLine(ends[0], ends[1]);
    limits = section->GetLimits();
    return;
  }
  GetFilletRadius(support, param, radius);
  const VekMathVector centre = ReadVector(row, layout_.centre),
                      from = ReadVector(row, layout_.contacts[first].point) - centre;
  VekMathVector to = ReadVector(row, layout_.contacts[second].point) - centre;
  // The radius of a section need not be that of the ball.
  if (std::fabs(from.Norm() - radius) > factory_->GetResolution()) radius = from.Norm();
  // The cross product has the length of both arms times the sine of their angle. With radius 2 the
  // bound is 0.000004; the negative dot product separates a half turn from an angle of nearly
  // zero.
  const bool isHalfTurn = from * to < 0 && (from ^ to).Norm() <= kParallelSine * radius * radius;
  // The two arms of a half turn lie on one line and span no plane. The vector put in place of the
  // second arm fixes the plane only; the angle is set to pi below.
  if (isHalfTurn) to = FindHalfTurnSide(track, from, first, second);
  // Catches angles of nearly zero, and also the null vector that comes back when no side was
  // found.
  if ((from ^ to).Norm() <= kParallelSine * radius * radius) return;
  const VekMathPlane plane(VekMathPoint() + centre, from, to);
  section = factory_->CreateCircle(
      radius, plane, 0,
      isHalfTurn ? VekPI : std::atan2(to * plane.GetSecondDirection(), to * plane.GetFirstDirection()));
  if (section) limits = section->GetLimits();  // it may have shrunk to a point
}

// Where the contacts are opposite to each other, neighbouring sections show on which side of the centre the blend lies:
// two of them, as their planes turn along it. Returns a vector from the centre to that side, or null when they are half
// turns, too.
VekMathVector VekConnectPieceCx2::FindHalfTurnSide(double track, const VekMathVector& from, int first,
                                                   int second) const {
  constexpr double kLeastSine = 10 * kParallelSine;  // nearer to a half turn the plane is mostly rounding
  // Gives the unit normal of the section's plane at a place of the track, or a null vector when
  // that section is too close to a half turn, or to no angle, to tell.
  const auto evalNormal = [&](double at) -> VekMathVector {
    const std::vector<double> row = EvalRow(at);
    const VekMathVector centre = ReadVector(row, layout_.centre),
                        normal = (ReadVector(row, layout_.contacts[first].point) - centre) ^
                                 (ReadVector(row, layout_.contacts[second].point) - centre);
    const double length = normal.Norm();
    return length > kLeastSine * from.SquareNorm() ? normal * (1 / length) : VekMathVector();
  };
  // Steps double from the resolution on, both ways each time: with 0.001 they are 0.001, 0.002,
  // 0.004 and so on. The nearest usable section wins, and few sections are evaluated even on a
  // long track.
  for (double step = factory_->GetResolution(); step < arc_->GetLength(); step *= 2)
    for (const double way : {-step, step}) {
      if (track + way < 0 || track + way > arc_->GetLength()) continue;
      const VekMathVector near = evalNormal(track + way);
      if (near.SquareNorm() == 0) continue;
      const VekMathVector far = evalNormal(std::clamp(track + 2 * way, 0.0, arc_->GetLength()));
      // Extends the turning of the planes back to the place asked for: with normals turned by 1
      // degree at one step and 2 degrees at two, the result is turned by about 0. If the far
      // normal is null, the near one alone decides. The product with the first arm is
      // perpendicular to it, within the section's plane, on the side of the second contact.
      return (near + (near - far)) ^ from;
    }
  return {};
}

// Compares the first and the last section, to tell whether the piece closes. Layouts with a centre
// but no angle, and levels before the kind's own, give false.
bool VekConnectPieceCx2::HasCoincidentPoints() const {
  if (!AreSurfaces() || (layout_.angle < 0 && layout_.centre >= 0) ||
      GetOzmLevel(softwareConfiguration_, "VekConnectPieceCx2::HasCoincidentPoints") < kind_.closesFrom)
    return false;
  // Columns that the layout lacks are skipped. The negated comparison also takes a distance that
  // is not a number as a gap.
  const double *const first = arc_->points[0], *const last = arc_->points[arc_->GetNumberOfRows() - 1];
  for (const VekBlendColumn column :
       {layout_.contacts[0].point, layout_.contacts[1].point, layout_.contacts[2].point, layout_.centre})
    if (column >= 0 &&
        !((VekMathVector(last + column) - VekMathVector(first + column)).Norm() < factory_->GetResolution()))
      return false;
  return true;
}
