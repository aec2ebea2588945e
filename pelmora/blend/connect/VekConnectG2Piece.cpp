/*
 * Holds the result of a blend piece: the initial surface, the G2 blend surface, and copies of the
 * two contacts. From these it makes borders on a given surface. CreateG2BlendBorders needs the
 * contact of the chosen side, so SetDuplicatedContacts has to come first; each curve parameter is
 * then turned into a u on the surface by FindU, and the four values go to the conical fillet code.
 */
#include "pelmora/blend/VekConnectG2Piece.h"

#include "VekCloneManager.h"
#include "VekConicalFilletConnect.h"
#include "VekCurve.h"
#include "VekGeoFactory.h"
#include "VekOzmnull.h"
#include "VekPoint.h"
#include "VekSurface.h"

VekConnectG2Piece::VekConnectG2Piece(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : factory_(factory), configuration_(configuration) {}

// The copy refers to the same surfaces and contacts; no geometry is duplicated here.
VekConnectG2Piece::VekConnectG2Piece(const VekConnectG2Piece& other)
    : factory_(other.factory_),
      configuration_(other.configuration_),
      initial_(other.initial_),
      blend_(other.blend_),
      contacts_{other.contacts_[0], other.contacts_[1]},
      twistDiagnostic_(other.twistDiagnostic_) {}

void VekConnectG2Piece::SetInitialSurface(VekSurface* surface, short orientation) { initial_ = {surface, orientation}; }
void VekConnectG2Piece::SetG2BlendSurface(VekSurface* surface, short orientation) { blend_ = {surface, orientation}; }

VekSurface* VekConnectG2Piece::GetInitialSurface(short* orientation) const {
  if (orientation) *orientation = initial_.orientation;
  return initial_.surface;
}

VekSurface* VekConnectG2Piece::GetG2BlendSurface(short* orientation) const {
  if (orientation) *orientation = blend_.orientation;
  return blend_.surface;
}

// The piece keeps the images, not the contacts passed in. Both go through one run, and a null
// contact leaves a null entry.
void VekConnectG2Piece::SetDuplicatedContacts(const VekGeometry* contact0, const VekGeometry* contact1) {
  VekCloneManager copies(factory_, VekCloneManagerDuplicate, configuration_);
  for (const VekGeometry* contact : {contact0, contact1})
    if (contact) copies.Add(contact);
  copies.Run();
  contacts_[0] = contact0 ? copies.ReadImage(contact0) : nullptr;
  contacts_[1] = contact1 ? copies.ReadImage(contact1) : nullptr;
}

void VekConnectG2Piece::GetContacts(VekGeometry*& contact0, VekGeometry*& contact1) const {
  contact0 = contacts_[0], contact1 = contacts_[1];
}

// The u of a place on the contact, which runs along the line v of the surface. At the ends it is exactly that of the
// border, also on a closed surface, where the place has two values.
double VekConnectG2Piece::FindU(const VekCrvParam* param, double end, double v, const VekGeometry* contact,
                                const VekSurface& on) const {
  const auto* const curve = dynamic_cast<const VekCurve*>(contact);
  // Without a parameter, or when the contact is not a curve, the border's own u is the answer. The
  // same holds below when the point cannot be inverted.
  if (!param || !curve) return end;
  const VekMathPoint place = curve->EvalPoint(curve->CreateParam(param->GetParam()));
  VekSurParam found;
  // The end is tested before the inversion. On a surface closed in u from 0 to 10, a place at the
  // end 10 could otherwise come back as 0 and collapse the border.
  if (place.DistanceTo(on.EvalPoint(on.CreateParam(end, v))) <= factory_->GetResolution() ||
      !on.InvertPoint(place, found))
    return end;
  return found.GetParamU();
}

void VekConnectG2Piece::CreateG2BlendBorders(int flags, VekGeometry*& border0, VekGeometry*& border1,
                                             VekGeometry*& border2, VekGeometry*& border3, const VekCrvParam* start01,
                                             const VekCrvParam* end01, const VekCrvParam* start23,
                                             const VekCrvParam* end23, int side, VekSurface* surface) const {
  // An unusable request returns before any border argument is written.
  if (!surface || !factory_ || side < 0 || side > 1 || !contacts_[side]) return VekOzmnull();
  double low[2], high[2];
  surface->GetLimits().GetExtremities(low[0], low[1], high[0], high[1]);
  const auto find = [&](const VekCrvParam* param, double end) {
    // Side 0 lies along the lowest v and side 1 along the highest. With u from 0 to 5 and v from 0
    // to 1, side 1 searches along v = 1 and falls back on 0 for starts and 5 for ends.
    return FindU(param, end, side == 0 ? low[1] : high[1], contacts_[side], *surface);
  };
  VekGeometry* made[4] = {nullptr, nullptr, nullptr, nullptr};
  VekConicalFilletConnect::CreateConicalFilletBorders(factory_, flags, made, find(start01, low[0]),
                                                      find(end01, high[0]), find(start23, low[0]), find(end23, high[0]),
                                                      surface);
  // Borders are handed back in pairs. With flags 4, border2 and border3 are both assigned, while
  // border0 and border1 keep the caller's values.
  if (flags & 3) border0 = made[0], border1 = made[1];
  if (flags & 12) border2 = made[2], border3 = made[3];
}
