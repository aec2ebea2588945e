// What a face turned out to be.

#include <algorithm>

#include "VekGeoFactory.h"
#include "VekLine.h"
#include "VekMathDirection.h"
#include "VekMathSetOfPointsND.h"
#include "VekRevolutionSurface.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekSurfaceRecognizer_State.h"

using Way = VekRecognizedShape::Way;

// The nature is stored with the same values as SurfaceType, so a cast is enough. The getters from
// GetPlaneData to GetTabCylinderData test this value and leave their outputs untouched when it
// does not fit, so ask for the type first.
VekSurfaceRecognizer::SurfaceType VekSurfaceRecognizer::GetSurfaceType() const {
  return static_cast<SurfaceType>(state_->shape.nature);
}

void VekSurfaceRecognizer::GetPlaneData(VekMathPlane& plane) const {
  double deviation;
  GetPlaneData(plane, deviation);
}

void VekSurfaceRecognizer::GetPlaneData(VekMathPlane& plane, double& deviation) const {
  const VekRecognizedShape& shape = state_->shape;
  if (shape.nature != Plane) return;
  plane.Set(shape.axis.GetOrigin(), shape.axis.GetFirstDirection(), shape.axis.GetSecondDirection());
  // The angle of the shape serves several natures: for a plane it holds the deviation, for a cone
  // or a draft the angle itself.
  deviation = shape.angle;
}

void VekSurfaceRecognizer::GetSphereData(VekMathAxis& axis, double& radius) const {
  const VekRecognizedShape& shape = state_->shape;
  // A fillet whose canonicity is Sphere answers here too, so this can give data although
  // GetSurfaceType returns Fillet.
  if (shape.nature == Sphere || (shape.nature == Fillet && shape.canonicity == Sphere))
    axis = shape.axis, radius = shape.canonic.radius;
}

void VekSurfaceRecognizer::GetCylinderData(VekMathAxis& axis, double& radius) const {
  if (state_->shape.nature == Cylinder) axis = state_->shape.axis, radius = state_->shape.canonic.radius;
}

void VekSurfaceRecognizer::GetConeData(VekMathAxis& axis, double& angle) const {
  if (state_->shape.nature == Cone) axis = state_->shape.axis, angle = state_->shape.angle;
}

void VekSurfaceRecognizer::GetTorusData(VekMathAxis& axis, double& minor, double& major) const {
  const VekRecognizedShape& shape = state_->shape;
  // The tube radius goes to minor and the canonic radius to major; mind that minor comes first
  // among the parameters.
  if (shape.nature == Torus) axis = shape.axis, minor = shape.canonic.tube, major = shape.canonic.radius;
}

void VekSurfaceRecognizer::GetTabCylinderData(VekMathDirection& direction, VekCurve*& profile) const {
  if (state_->shape.nature == TabulatedCylinder)
    direction = VekMathDirection(state_->shape.ruling), profile = state_->shape.profile;
}

// --- Fillets

void VekSurfaceRecognizer::GetFilletIsoparDir(Dir& direction) const {
  // The direction is a set of bits, 1 for u and 2 for v, so a shape with both ways gives 3. The
  // nature is not checked here.
  direction = static_cast<Dir>(state_->shape.direction);
}

VekSurfaceRecognizer::SurfaceType VekSurfaceRecognizer::GetFilletCanonicity() const {
  return static_cast<SurfaceType>(state_->shape.canonicity);
}

void VekSurfaceRecognizer::GetFilletMinMaxRadii(Dir direction, double& min, double& max) const {
  // GetWay accepts only 1 or 2, and only when the shape is a fillet that has that way. With 3, or
  // a direction the shape lacks, min and max keep their values.
  if (const Way* way = state_->GetWay(Fillet, direction)) min = way->least, max = way->largest;
}

void VekSurfaceRecognizer::GetFilletData(Dir direction, FilletType& type, double& r1, double& r2,
                                         FilletBorderType* borders) const {
  SurfaceType kind;
  double opening;
  GetFilletData(direction, kind, type, r1, r2, opening, borders);
}

void VekSurfaceRecognizer::GetFilletData(Dir direction, SurfaceType& kind, FilletType& type, double& r1, double& r2,
                                         double& opening, FilletBorderType* borders) const {
  const Way* const way = state_->GetWay(Fillet, direction);
  if (!way) return;
  kind = static_cast<SurfaceType>(way->kind), type = static_cast<FilletType>(way->type);
  const bool isConstant = type == ConstantRadius;
  // A constant fillet gives its mean for both, so that r1 and r2 are exactly equal; otherwise they
  // are the radii at the first and the last end.
  r1 = isConstant ? way->mean : way->first, r2 = isConstant ? way->mean : way->last;
  opening = way->opening;
  if (!borders) return;
  // By side of the box: low and high u, low and high v.
  static constexpr FilletBorderType kAlongU[] = {UnknownBorder, StartCircle, EndCircle, LowContact, HighContact};
  static constexpr FilletBorderType kAlongV[] = {UnknownBorder, LowContact, HighContact, StartCircle, EndCircle};
  // GetSide numbers the sides 1 to 4 in the order of the tables, with 0 for a border on none of
  // them. The two tables swap the roles of the u and v sides: side 3, low v, is LowContact for a
  // fillet along u but StartCircle for one along v.
  const FilletBorderType* const types = direction == 1 ? kAlongU : kAlongV;
  // One type is written for each border, in the order of the face, so the array must have room for
  // all of them.
  for (const VekRecognizedFace::Border& border : state_->face.borders) *borders++ = types[state_->face.GetSide(border)];
}

bool VekSurfaceRecognizer::IsChordal(Dir direction, double& chord) const {
  const Way* const way = state_->GetWay(Fillet, direction);
  if (!way || !way->isChordal) return false;
  chord = way->chord;
  return true;
}

void VekSurfaceRecognizer::GetG2FilletRadii(double& r1, double& r2) const {
  // No direction is asked for: each radius is the larger one of both ways. Ways with 0, 0 and 5, 8
  // give r1 = 5 and r2 = 8.
  r1 = std::max(state_->shape.ways[0].g2Radii[0], state_->shape.ways[1].g2Radii[0]);
  r2 = std::max(state_->shape.ways[0].g2Radii[1], state_->shape.ways[1].g2Radii[1]);
}

void VekSurfaceRecognizer::GetInvalidData(Dir direction, double& ratio, VekListPtrVekSurParam& places) const {
  if (state_->shape.nature != Fillet || (direction & 3) == 0) return;
  // The list holds raw pointers, so the old places are deleted before they are dropped. They must
  // come from new, and the caller owns the new ones in turn.
  for (const VekSurParam* place : places) delete place;
  places.RemoveAll();
  // With both bits set, u wins: 1 and 3 give index 0, and 2 gives index 1.
  const int index = direction & 1 ? 0 : 1;
  const Way& way = state_->shape.ways[index];
  ratio = way.validRatio;
  for (const int section : way.invalid)
    places.Append(new VekSurParam(state_->face.GetPlace(index, state_->face.GetPosition(index, section), 0)));
}

// --- Chamfers

void VekSurfaceRecognizer::GetChamferIsoparDir(Dir& direction) const {
  direction = static_cast<Dir>(state_->shape.direction);
}

void VekSurfaceRecognizer::GetChamferData(Ints& directions, Ints& bevels, Tools& tools, Ints* orientations,
                                          Ints* borders) const {
  // The old tools are deleted here, so whatever the caller passes in the list must come from new.
  // The new tools below belong to the caller.
  for (const VekChamferTool* tool : tools) delete tool;
  tools.RemoveAll(), directions.RemoveAll(), bevels.RemoveAll();
  if (orientations) orientations->RemoveAll();
  if (borders) borders->RemoveAll();
  // Directions, bevels and tools get one entry per chamfer and stay in step. Orientations and
  // borders are strung together chamfer after chamfer, without separators.
  for (const VekRecognizedShape::FoundChamfer& chamfer : state_->shape.chamfers) {
    directions.Append(chamfer.direction);
    bevels.Append(chamfer.bevel);
    tools.Append(new VekChamferTool(state_->configuration.Get(), chamfer.values[0], chamfer.values[1], chamfer.type));
    if (orientations)
      for (const int orientation : chamfer.orientations) orientations->Append(orientation);
    if (borders)
      for (const int code : chamfer.borders) borders->Append(code);
  }
}

void VekSurfaceRecognizer::GetChamferData(Ints& directions, Tools& tools, Ints* orientations, Ints* borders) const {
  Ints bevels;
  GetChamferData(directions, bevels, tools, orientations, borders);
}

void VekSurfaceRecognizer::GetChamferData(Ints& directions, Ints& bevels, Tools& tools, Ints* borders) const {
  GetChamferData(directions, bevels, tools, nullptr, borders);
}

void VekSurfaceRecognizer::GetChamferData(Ints& directions, Tools& tools, Ints* borders) const {
  GetChamferData(directions, tools, nullptr, borders);
}

void VekSurfaceRecognizer::GetChamferData(Dir direction, int& bevel, VekChamferTool& tool, Ints* borders) const {
  // Only the first chamfer counts, and its direction must be equal to the one asked for, not just
  // share a bit with it. Otherwise bevel and tool stay as they are.
  if (state_->shape.chamfers.empty() || state_->shape.chamfers[0].direction != direction) return;
  const VekRecognizedShape::FoundChamfer& chamfer = state_->shape.chamfers[0];
  bevel = chamfer.bevel;
  // The caller's own tool is filled in, so nothing is allocated here, unlike in the overloads with
  // lists.
  tool.SetType(chamfer.type), tool.SetFirstValue(chamfer.values[0]), tool.SetSecondValue(chamfer.values[1]);
  if (borders)
    for (const int code : chamfer.borders) borders->Append(code);
}

void VekSurfaceRecognizer::GetChamferData(Dir direction, VekChamferTool& tool, Ints* borders) const {
  int bevel;
  GetChamferData(direction, bevel, tool, borders);
}

// --- Drafts and circular sweeps

void VekSurfaceRecognizer::GetDraftIsoparDir(Dir& direction) const {
  direction = static_cast<Dir>(state_->shape.direction);
}

void VekSurfaceRecognizer::GetDraftData(Dir direction, VekMathAxis& axis, double& angle, Ints* borders) const {
  const VekRecognizedShape& shape = state_->shape;
  if (shape.nature != Draft || shape.direction != direction) return;
  axis = shape.axis, angle = shape.angle;
  if (!borders) return;
  borders->RemoveAll();
  // These are the bare side numbers, 0 to 4, not the FilletBorderType values that GetFilletData
  // makes of them.
  for (const VekRecognizedFace::Border& border : state_->face.borders) borders->Append(state_->face.GetSide(border));
}

void VekSurfaceRecognizer::GetCircularSweepIsoparDir(Dir& direction) const {
  direction = static_cast<Dir>(state_->shape.direction);
}

void VekSurfaceRecognizer::GetCircularSweepData(Dir direction, double& radius, double& opening) const {
  if (const Way* way = state_->GetWay(CircularSweep, direction)) radius = way->mean, opening = way->opening;
}

VekCurve* VekSurfaceRecognizer::GetCircularSweepCentreCurve(Dir direction) {
  if (!state_->GetWay(CircularSweep, direction)) return nullptr;
  // A reference to the slot for this direction, so that the assignments in the return statements
  // below also store the curve. Later calls then return the same one; a null result is not
  // remembered and is worked out again.
  VekCurve*& curve = state_->centreCurves[direction - 1];
  if (curve) return curve;
  const int index = direction - 1;
  const VekRecognizedFace& face = state_->face;
  int patches[2];
  face.surface->GetNumberOfPatches(patches[0], patches[1]);
  // Four steps per patch plus the marching count: 3 patches and a marching of 10 give 22 steps,
  // hence 23 points with both ends.
  const int count = 4 * patches[index] + face.marching;
  VekMathSetOfPointsND points(3, count + 1);
  std::vector<double> params;
  double length = 0;
  VekMathPoint before;
  for (int k = 0; k <= count; ++k) {
    const double position = face.GetLow(index) + (face.GetHigh(index) - face.GetLow(index)) * k / count;
    const VekMathPoint centre = VekContactBall(face.GetSection(index, position)).arcCentre;
    double coordinates[3];
    centre.GetCoord(coordinates);
    points.AddPoint(coordinates);
    params.push_back(position);
    if (k > 0) length += centre.DistanceTo(before);
    before = centre;
  }
  // The length is summed from step to step, because the ends of a closed sweep may coincide
  // although its centres do travel.
  if (length <= face.tolerance) return nullptr;                                                   // all round one point
  // After the loop, the point named before holds the last centre, so the line runs from the first
  // centre to the last.
  if (direction == 1 && face.surface->GetBasicSurface()->IsATypeOf(VekRevolutionSurface::kType))  // all round its axis
    return curve = face.factory->CreateLine(VekMathPoint(points[0][0], points[0][1], points[0][2]), before);
  return curve = face.factory->CreateSpline(points, 0, 1, 2, params.data());
}
