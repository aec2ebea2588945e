/*
 * Answers what part of a support a blend may use, whether two supports share a region, and saves
 * and restores supports. A support is restored in steps: ReadHeader sets the kind and the flags,
 * the geometry is then fetched according to these, and the limits are read last because they refer
 * to that geometry. Records take the geometry from a pack, while Write and Read pass it through a
 * list for other processes. The registration at the end gives the framework access to tools and
 * supports.
 */
#include "VekConnectSupport.h"

#include "VekBallCell.h"
#include "VekBlendSide.h"
#include "VekConnectEdge.h"
#include "VekConnectView.h"
#include "VekCurve.h"
#include "VekMathTransformation.h"
#include "VekMathTransformation2D.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectTool.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/intersection/VekMeantShape.h"

VekSurLimits VekConnectSupport::GetSurLimits() const { return hasLimits ? surLimits : surface->GetLimits(); }

VekCrvLimits VekConnectSupport::GetCrvLimits() const { return hasLimits ? crvLimits : curve->GetLimits(); }

// Returns false where boxes or normals exclude that parts of both coincide.
static bool MayCoincide(const VekSurface& first, const VekSurface& second) {
  // Each cell encloses one whole surface: its parameter box, the space it takes up, and an axis
  // with the angle by which the normals turn away from it.
  VekBallCell cells[2];
  for (const int i : {0, 1}) {
    const VekSurface& surface = i == 0 ? first : second;
    surface.GetLimits().GetExtremities(cells[i].low[0], cells[i].low[1], cells[i].high[0], cells[i].high[1]);
    cells[i].Measure(VekBlendSide(&surface, 1), 0, surface.GetContinuityAcrossPatches() > 0, 0);
  }
  // The cross product measures the angle between the axes but ignores their sense: opposite axes
  // give 0, so a copy with reversed normals is not excluded.
  return !cells[0].IsApartFrom(cells[1], first.GetToleranceObject().Resolution()) &&
         (cells[0].axes[0] ^ cells[1].axes[0]).Norm() <= cells[0].turn + cells[1].turn;
}

// Expects two supports in a row. Both old shapes are dropped first, so that an early return leaves
// none behind from an earlier call. One surface used twice, or empty limits, give no shapes.
void VekConnectSupport::FindMeantShapes(VekConnectSupport* pair) {
  const VekSurface* const surfaces[] = {pair[0].surface, pair[1].surface};
  for (const int i : {0, 1}) pair[i].meant.reset();
  if (!VekIsGiven(surfaces[0]) || !VekIsGiven(surfaces[1]) || surfaces[0] == surfaces[1]) return;
  const VekSurLimits limits[] = {pair[0].GetSurLimits(), pair[1].GetSurLimits()};
  if (limits[0].IsEmpty() || limits[1].IsEmpty()) return;
  const auto shapes = VekMeantShape::FindPair(surfaces, limits, surfaces[0]->GetToleranceObject().Resolution());
  for (const size_t i : {0, 1}) pair[i].meant = shapes[i];
}

bool VekConnectSupport::Overlaps(const VekConnectSupport& other, bool onlyWhole) const {
  if (!surface || !other.surface) return false;
  VekMathTransformation2D map;
  // Both are compared in the parameters of this support's surface.
  VekSurLimits first = GetSurLimits(), second = other.GetSurLimits();
  if (surface != other.surface) {
    // The coarse test comes first and spares the full comparison where it already rules out a
    // match. The map that IsConfused fills leads from the parameters of the other surface to those
    // of this one.
    if (!MayCoincide(*other.surface, *surface) || !other.surface->IsConfused(VekMathTransformation(), surface, map))
      return false;
    second.ApplyTransformation2D(map);
    // After the mapping the box is built anew from its corners with the reference of the first
    // one, since only limits with a common reference can be compared.
    second.SetExtremities(second.GetLow().GetParamU(), second.GetLow().GetParamV(), second.GetHigh().GetParamU(),
                          second.GetHigh().GetParamV(), first.GetReference());
    const double same = surface->GetToleranceObject().Epsg();
    // This applies to copies only. Parts 0 to 10 and 5 to 15 of one surface overlap even with
    // onlyWhole; on two copies they then do not, as neither contains the other.
    if (onlyWhole && !(first.IsContaining(second, same) && second.IsContaining(first, same))) return false;
  }
  return first.IsIntersecting(second) != 0;
}

VekGeometry* VekConnectSupport::GetGeometry() const {
  if (surface) return surface;
  return curve ? static_cast<VekGeometry*>(curve) : point;
}

// --- Records

void VekConnectSupport::SetFaces(const VekConnectEdge& edge) {
  // Any orientation that is not negative, 0 included, becomes 1.
  for (int i = 0; i < 2; ++i) faces[i] = {edge.faces[i].curve, edge.faces[i].orientation < 0 ? -1 : 1};
}

// Added to the kind of a support for each face beside it.
static constexpr int kFace[2] = {16, 64}, kTurnedFace[2] = {32, 128};

// Packs the kind and the faces into one number, since each face has bits of its own above those of
// the kind. A curve with a turned first face and an unturned second one gives 1 + 16 + 32 + 64 =
// 113.
void VekConnectSupport::WriteHeader(VekOzmStream& stream) const {
  int beside = 0;
  for (int i = 0; i < 2; ++i)
    if (faces[i].curve) beside += kFace[i] + (faces[i].sense < 0 ? kTurnedFace[i] : 0);
  for (const int value : {static_cast<int>(kind) + beside, orientation, marked, hasLimits, hasMaxLimits})
    stream.WriteLong(value);
}

bool VekConnectSupport::ReadHeader(VekOzmStream& stream) {
  int recorded;
  // The order must be that of WriteHeader.
  for (int* const value : {&recorded, &orientation, &marked, &hasLimits, &hasMaxLimits}) stream.ReadLong(*value);
  for (int i = 0; i < 2; ++i) {
    // Only the presence of a face is known here. ReadFromGeometryPack fetches its curve later and
    // relies on hasFace_ for that.
    hasFace_[i] = recorded & kFace[i], faces[i].sense = recorded & kTurnedFace[i] ? -1 : 1;
    recorded &= ~(kFace[i] | kTurnedFace[i]);
  }
  // With the bits of the faces removed, 113 becomes 1 again. A negative number turns into a huge
  // unsigned one, so the single comparison below rejects it as well as a kind that is too large.
  kind = static_cast<unsigned>(recorded);
  return kind <= kSurface;
}

// ReadFromGeometryPack asks for the parts in this same order, so a change here needs the same
// change there.
void VekConnectSupport::AddToGeometryPack(VekGeometryPack& pack) const {
  if (surface) pack.AddSurface(surface, GetSurLimits());
  if (curve) pack.AddCurve(curve, GetCrvLimits());
  if (onFace) pack.AddCurve(onFace);
  for (const Face& face : faces)
    if (face.curve) pack.AddCurve(face.curve);
  if (point) pack.AddPoint(point);
}

// ReadHeader must have run before, as kind and hasFace_ decide what is fetched. The header does
// not tell whether onFace was added, so the caller has to say so with isHeld; a wrong value would
// shift the curves that follow.
bool VekConnectSupport::ReadFromGeometryPack(VekGeometryPack& pack, bool isHeld) {
  if (kind == kSurface) surface = pack.GetSurface(surLimits);
  if (kind == kCurve) curve = pack.GetCurve(crvLimits);
  if (isHeld) onFace = dynamic_cast<VekPCurve*>(pack.GetCurve());
  for (int i = 0; i < 2; ++i)
    if (hasFace_[i] && !(faces[i].curve = dynamic_cast<VekPCurve*>(pack.GetCurve()))) return false;
  if (kind == kPoint) point = pack.GetPoint();
  return GetGeometry() && (onFace || !isHeld);
}

void VekConnectSupport::WriteLimits(VekOzmStream& stream) const {
  if (hasMaxLimits && surface) stream.WriteSurLimits(maxSurLimits, surface);
  if (hasMaxLimits && curve) stream.WriteCrvLimits(maxCrvLimits, curve);
}

// Needs the flag from the header and the geometry from the pack, or it would skip values that
// WriteLimits has written.
void VekConnectSupport::ReadLimits(VekOzmStream& stream, VekGeoQBRScaleManager* scale) {
  if (hasMaxLimits && surface) VekGeoQBRScaleManager::ReadSurLimits(scale, stream, surface, maxSurLimits);
  if (hasMaxLimits && curve) VekGeoQBRScaleManager::ReadCrvLimits(scale, stream, curve, maxCrvLimits);
}

// Unlike WriteLimits this writes both limits in any case, falling back to the wider defaults, so
// Read needs no flag to know how many follow.
void VekConnectSupport::Write(VekListPtrVekGeometry& objects, VekOzmStream& stream) const {
  WriteHeader(stream);
  objects.Append(GetGeometry());
  if (surface) stream.WriteSurLimits(GetSurLimits(), surface), stream.WriteSurLimits(GetMaxSurLimits(), surface);
  if (curve) stream.WriteCrvLimits(GetCrvLimits(), curve), stream.WriteCrvLimits(GetMaxCrvLimits(), curve);
}

bool VekConnectSupport::Read(VekGeometry* geometry, VekOzmStream& stream) {
  if (!ReadHeader(stream)) return false;
  // A geometry that does not fit the recorded kind leaves all three pointers null; no limits are
  // read then, and the result is false.
  surface = kind == kSurface ? dynamic_cast<VekSurface*>(geometry) : nullptr;
  curve = kind == kCurve ? dynamic_cast<VekCurve*>(geometry) : nullptr;
  point = kind == kPoint ? dynamic_cast<VekPoint*>(geometry) : nullptr;
  if (surface) stream.ReadSurLimits(surLimits, surface), stream.ReadSurLimits(maxSurLimits, surface);
  if (curve) stream.ReadCrvLimits(crvLimits, curve), stream.ReadCrvLimits(maxCrvLimits, curve);
  return GetGeometry() != nullptr;
}

void VekConnectSupport::Dump(VekOzmOutput& out) const {
  if (const VekGeometry* const geometry = GetGeometry())
    out << "Support : " << geometry->IsA() << "_" << geometry->GetPersistentTag();
  if (curve) {
    const VekCrvLimits limits = curve->GetLimits();
    out << "\tLimites de la courbe : " << limits.GetLowParam() << ", " << limits.GetHighParam() << "\n";
  } else if (surface) {
    double low[2], high[2];
    surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
    out << "\n\tLimites de la surface : (u,v) \n\t\t low(\t" << low[0] << ",\t" << low[1] << ")\n\t\thigh(\t" << high[0]
        << ",\t" << high[1] << ")\n";
  } else if (point) {
    const VekMathPoint at = point->GetMathPoint();
    out << "\nCoordinate X : " << at.GetX() << " ; \t Coordinate Y : " << at.GetY()
        << " ; \t Coordinate Z : " << at.GetZ() << "\n";
  }
  out << "\tOrientation : " << orientation << "\n";
}

// Lets the framework describe supports, though it does not depend on blends. Tools with a spine add theirs here.
static const VekConnectView::Registration registration({
    [](const VekConnectTool* tool) { return tool->GetType(); },
    [](const VekConnectTool*) -> VekCurve* { return nullptr; },
    [](const VekConnectTool*) -> VekCurve* { return nullptr; },
    [](const VekConnectSupport* support) { return support->surface; },
    [](const VekConnectSupport* support) { return support->curve; },
});
