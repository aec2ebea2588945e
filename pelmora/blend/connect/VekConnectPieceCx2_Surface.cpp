// How the surface of a piece is created, with its limits, its orientation and its borders.

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekBlendLayout.h"
#include "VekBlendSurface.h"
#include "VekCloneManager.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectGuideContact.h"
#include "VekConnectSupport.h"
#include "VekCylinder.h"
#include "VekGeoFactory.h"
#include "VekMergedCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekTolerance.h"
#include "pelmora/blend/VekConnectG2Piece.h"
#include "pelmora/blend/VekConnectPieceCx2.h"
#include "pelmora/comparison/VekConfusionCrvCrvCx2.h"
#include "pelmora/framework/VekRaiseIntern.h"

namespace {

// Geometry of a call that has not come to its end: removed unless it does.
class Unfinished {
 public:
  // Reserved before anything is made, so that adding up to 16 objects needs no memory and cannot
  // throw, not even from the destructor of the borders below.
  explicit Unfinished(VekGeoFactory* factory) : factory_(factory) { made_.reserve(kRoom); }
  ~Unfinished() {
    // Goes backwards, so that borders are removed before the surface on which they lie.
    for (auto made = made_.rbegin(); made != made_.rend(); ++made) factory_->Remove(*made, 1);
  }
  void Add(VekGeometry* object) {
    if (object) made_.push_back(object);
  }
  void Keep() { made_.clear(); }

 private:
  static constexpr size_t kRoom = 16;  // for all that a call makes: also where memory has run out
  VekGeoFactory* const factory_;
  std::vector<VekGeometry*> made_;
};

// The borders that one step makes. They are unfinished too, even when the step throws.
struct MadeBorders {
  explicit MadeBorders(Unfinished& unfinished) : unfinished(unfinished) {}
  // Runs at the end of the step, whether it succeeded or threw, and always before the outer object
  // decides what to remove. Slots that the step left null are passed over by Add.
  ~MadeBorders() {
    for (VekGeometry* const border : borders) unfinished.Add(border);
  }
  Unfinished& unfinished;
  VekGeometry* borders[4] = {};
};

// The border on a support that is already the image of a contact, or null when there is none over this range.
template <class Face>
VekPCurve* FindKnownBorder(const Face& face, int support, double t0, double t1, double tolerance) {
  // The range is one of the track, not of the curve. A border over another range cannot be reused,
  // even if it covers the one asked for.
  const auto& [curve, range] = face.borders[support];
  const bool isSame = std::fabs(range.start - t0) <= tolerance && std::fabs(range.end - t1) <= tolerance;
  return isSame ? curve : nullptr;
}

bool IsMadeOfSections(const VekSurface* surface) {
  const VekSurface* const basic = surface->GetBasicSurface();
  return basic->IsATypeOf(VekGenericFilletType) || basic->IsATypeOf(VekGenericRuledSurfaceType);
}

// Tells whether u of the surface is the track's parameter, so that places on it can be found
// without a search. NURBS surfaces count only for pieces without a G2 piece.
bool HasTrackAsU(const VekSurface& surface, const VekConnectPieceCx2& piece) {
  return IsMadeOfSections(&surface) || (!piece.GetG2Piece() && dynamic_cast<const VekNurbsSurface*>(&surface));
}

// Beyond its sections a surface leaves the supports. `ends`: two places on the contact of `support`.
void KeepOnSurface(const VekSurface& surface, const VekConnectPieceCx2& piece, double& t0, double& t1, int support,
                   VekCrvParam* ends) {
  if (!HasTrackAsU(surface, piece)) return;
  const double low = surface.GetMaxLimits().GetLow().GetParamU(), high = surface.GetMaxLimits().GetHigh().GetParamU();
  t0 = std::clamp(t0, low, high), t1 = std::clamp(t1, low, high);
  // The two places are moved along with the range: with u from 0 to 10, a place at 10.4 on the
  // track is set to 10 and reported back to its contact.
  for (int i = 0; i < 2; ++i) {
    double t;
    piece.ReportCI(support, ends[i], t);
    if (t < low || t > high) piece.ReportOnTrack(std::clamp(t, low, high), support, ends[i]);
  }
}

}  // namespace

// Makes the surface between two supports at the first call and keeps it in the face; later calls
// add borders to that surface. The status goes in as a mode and comes out as the orientation.
// Flags 1 and 2 ask for the borders on the lower and the higher numbered support, the other two
// for the sections at the ends. New geometry stays under guard until the call has succeeded, so a
// throw removes it.
void VekConnectPieceCx2::CreateSurface(VekSurface*& surface, int& status, const VekCrvParam& start,
                                       const VekCrvParam& end, int support, int flags, VekGeometry** borders, int first,
                                       int second) {
  const size_t rank = FindFace(first, second, "VekConnectPieceCx2::CreateSurface");
  // For a support that is a point nothing is created, and the surface and the status keep the
  // caller's values.
  if (support >= 0 && support < count_ && supports_[support]->point) return;
  CheckContact(support, "VekConnectPieceCx2::CreateSurface");
  Face& face = faces_[rank];
  // Has to be read now, because the status is overwritten with the orientation later.
  const int mode = status;
  VekGeometry* unwanted[4];
  if (!borders && flags) return VekOzmnull();
  // From here on the borders can be written without a test.
  if (!borders) borders = unwanted;
  std::fill_n(borders, 4, nullptr);
  double t0, t1;
  ReportCI(support, start, t0), ReportCI(support, end, t1);
  if (t1 < t0) std::swap(t0, t1);
  // Covers what ExtendTrackRange has asked for, too, since a surface that is kept is not extended
  // later.
  t0 = std::min(t0, face.leastRange.start), t1 = std::max(t1, face.leastRange.end);
  VekCrvParam ends[2] = {start, end};
  if (face.surface && !(mode == kBordersOnGiven && surface)) KeepOnSurface(*face.surface, *this, t0, t1, support, ends);

  Unfinished unfinished(factory_);
  // Sorted, so that the meaning of flags 1 and 2 does not depend on the order in which the caller
  // names the supports.
  const int pair[2] = {std::min(first, second), std::max(first, second)};
  // Indexed by support, unlike the caller's borders, which are indexed by flag.
  VekGeometry* onSupports[kMostPlaces] = {};
  const auto createBorders = [&](VekSurface* on) {
    const double same = factory_->GetToleranceObject().Epsg();
    // When the surface also touches a support inside, the first call makes all borders, because contacts get their
    // images only then.
    const bool isWhole = !face.surface && mode != kMakeOnly && face.inner >= 0 && (flags & 3);
    // These flags are for the surface's own two supports, which need not be the pair that was
    // asked for. The loop therefore sets the support flags anew and takes over only the sections.
    int outer = flags & (kStartSection | kEndSection);
    for (int i = 0; i < count_; ++i) {
      if (!face.IsTouching(i)) continue;
      if (!isWhole && !((flags & 1) && i == pair[0]) && !((flags & 2) && i == pair[1])) continue;
      // A border made before is reused instead of being created again. On a new surface this does
      // not apply, as the face has none yet.
      if (VekPCurve* const known = on == face.surface ? FindKnownBorder(face, i, t0, t1, same) : nullptr)
        onSupports[i] = known;
      else if (i == face.supports[0] || i == face.supports[1])
        outer |= i == face.supports[0] ? kOnSupport0 : kOnSupport1;
      else
        unfinished.Add(onSupports[i] = CreateInnerBorder(on, arc_->GetRange(t0, t1, same)));
    }
    MadeBorders made(unfinished);
    CreateBorders(face, on, t0, t1, ends[0], ends[1], support, outer, made.borders);
    for (int i = 0; i < 2; ++i)
      if (outer & 1 << i) onSupports[face.supports[i]] = made.borders[i];
    // Translates back to the caller's order. Say the surface runs between supports 0 and 1,
    // touches 2 inside, and the pair is 0 and 2: slot 0 gets the border on 0, slot 1 the inner one
    // on 2, and the border on 1 is made but not returned.
    for (int i = 0; i < 4; ++i) borders[i] = i >= 2 ? made.borders[i] : flags & 1 << i ? onSupports[pair[i]] : nullptr;
  };
  if (face.surface) {
    createBorders(mode == kBordersOnGiven && surface ? surface : face.surface);
  } else {
    int orientation = 1;
    VekSurface* made = g2_ ? g2_->GetG2BlendSurface(nullptr) : nullptr;
    // A surface given by the G2 piece was not made by this call, so it must not be put under guard
    // and removed on failure.
    const bool isGiven = made != nullptr;
    if (isGiven)
      orientation = OrientG2Blend();
    else
      made = CreateBlendSurface(static_cast<int>(rank), arc_->GetRange(t0, t1, factory_->GetToleranceObject().Epsg()),
                                orientation);
    if (!made) return VekOzmnull();
    if (!isGiven) unfinished.Add(made);
    createBorders(made);
    // Leaves a newly made surface with the G2 piece as its initial one. The contacts are handed
    // over the first time only, which is why the test must come before the surface is set.
    const auto keepInitial = [&] {
      if (!g2_ || isGiven) return;
      if (!g2_->GetInitialSurface(nullptr))
        g2_->SetDuplicatedContacts(GetGuide(face.supports[0]), GetGuide(face.supports[1]));
      g2_->SetInitialSurface(made, static_cast<short>(orientation));
    };
    // The surface goes to the caller without being kept in the face or merged with the contacts,
    // so the next call makes another one.
    if (mode == kMakeOnly) {
      keepInitial();
      surface = made, status = orientation;
      return unfinished.Keep();
    }
    // Merging may raise, so it comes before the face takes the surface. Supports whose contact has
    // no guide are left out, and so are borders that are not curves on a surface.
    for (int i = 0; i < count_; ++i)
      if (auto* const border = dynamic_cast<VekPCurve*>(onSupports[i]); border && GetGuide(i))
        MergeBorder(face, i, border, t0, t1);
    // The borders that the caller gets lie on them.
    const bool hasBorders = std::any_of(onSupports, onSupports + count_, [](const VekGeometry* on) { return on; });
    for (int i = 0; i < count_ && hasBorders; ++i) contacts_[i]->HandOut();
    keepInitial();
    // Set together, after the steps that may raise: a face with a surface also has its orientation
    // and its range.
    face.surface = made, face.orientation = orientation, face.range = {t0, t1};
  }
  unfinished.Keep();
  surface = face.surface, status = face.orientation;
}

// Makes sure that a surface created later covers at least this range, by widening the range that
// CreateSurface starts from.
void VekConnectPieceCx2::ExtendTrackRange(const VekCrvParam& start, const VekCrvParam& end, int support, int first,
                                          int second) {
  Face& face = faces_[FindFace(first, second, "VekConnectPieceCx2::ExtendTrackRange")];
  double t0, t1;
  ReportCI(support, start, t0), ReportCI(support, end, t1);
  if (t1 < t0) std::swap(t0, t1);
  // An existing surface does not grow, so only the part within it counts. With a surface from 2 to
  // 8, a request for 5 to 10 leaves 5 to 8, and one for 9 to 10 changes nothing.
  if (face.surface) {
    t0 = std::max(t0, face.range.start), t1 = std::min(t1, face.range.end);
    if (t1 < t0) return;
  }
  face.leastRange = {std::min(t0, face.leastRange.start), std::max(t1, face.leastRange.end)};
}

// Compares the surface's normal with that of the support at one contact, in the middle of the
// rows; this one place decides for the whole surface. The result is -1 when the two are opposed.
int VekConnectPieceCx2::FindOrientation(const VekSurface& surface, int support, const VekBlendArc& rows) const {
  std::vector<double> x(static_cast<size_t>(layout_.size));
  rows.Eval(0.5 * (rows.GetParam(0) + rows.GetLength()), x.data());
  const VekConnectSupport::Face& face = supports_[support]->faces[0];
  const VekBlendSide own(*supports_[support]);
  // An edge has no normal of its own, so the normal of the face beside it is taken if there is
  // one.
  const VekBlendSide side = own.HasNormal() || !face.curve ? own : own.OnFace(face.curve, face.sense);
  const VekBlendLayout::Contact& contact = layout_.contacts[support];
  VekSurParam place;
  VekMathVector normal;
  // Without a place or a normal on the surface nothing can be compared, and the orientation is 1.
  if (!surface.InvertPoint(VekMathPoint(&x[size_t(contact.point)]), place) || !surface.EvalNormal(place, normal))
    return 1;
  return normal * side.EvalNormal(&x[size_t(contact.param)]) * side.GetSide() < 0 ? -1 : 1;
}

// The blend lies almost where the initial surface does, and gets the same orientation.
int VekConnectPieceCx2::OrientG2Blend() const {
  short initial;
  const VekSurface* const surfaces[2] = {g2_->GetInitialSurface(&initial), g2_->GetG2BlendSurface(nullptr)};
  if (!surfaces[0]) return VekOzmnull(), 0;
  VekMathVector normals[2];
  for (int i = 0; i < 2; ++i) {
    VekSurParam middle;
    // The two surfaces need not share their parameters, so each is taken at the middle of its own
    // limits.
    middle.SetParam(0.5, 0.5, surfaces[i]->GetLimits());
    surfaces[i]->EvalNormal(middle, normals[i]);
  }
  const double along = normals[0] * normals[1];
  // Opposed normals flip the orientation: an initial -1 becomes 1. Perpendicular normals tell
  // nothing and give 0.
  return along > 0 ? initial : along < 0 ? -initial : 0;
}

// The part of a section between the support that it touches inside and the one on which `outer` lies.
static VekCrvLimits FindPart(const VekCurve& section, const VekCurve& inner, const VekCurve& outer) {
  const VekCrvLimits whole = section.GetLimits(), onInner = inner.GetLimits(), onOuter = outer.GetLimits();
  // A section may meet the outer border at either end of it, so the nearer end counts.
  const auto measure = [&](const VekCrvParam& at) {
    const VekMathPoint end = section.EvalPoint(at);
    return std::min(end.DistanceTo(outer.EvalPoint(onOuter.GetLow())),
                    end.DistanceTo(outer.EvalPoint(onOuter.GetHigh())));
  };
  VekCrvParam middle;
  // The inner border ends on the section, but which of its ends does is not known. The second is
  // tried only if the first is not on the section; if neither is, the section stays whole.
  if (!section.InvertPoint(inner.EvalPoint(onInner.GetLow()), middle) &&
      !section.InvertPoint(inner.EvalPoint(onInner.GetHigh()), middle))
    return whole;
  // For a section from 0 to 1 that meets the inner support at 0.4, the part is 0 to 0.4 when its
  // low end lies on the outer support, and 0.4 to 1 otherwise.
  const bool isLow = measure(whole.GetLow()) < measure(whole.GetHigh());
  return isLow ? VekCrvLimits(whole.GetLowParam(), middle.GetParam(), section.GetParamReference())
               : VekCrvLimits(middle.GetParam(), whole.GetHighParam(), section.GetParamReference());
}

// Creates the surface as CreateSurface does and adds the limits of each border. Slots without a
// curve keep the limits that the caller had in them.
void VekConnectPieceCx2::CreateSurfaceWithLimits(VekSurface*& surface, int& status, const VekCrvParam& start,
                                                 const VekCrvParam& end, int support, int flags, VekGeometry** borders,
                                                 VekCrvLimits* limits, int first, int second) {
  CreateSurface(surface, status, start, end, support, flags, borders, first, second);
  for (int i = 0; borders && i < 4; ++i)
    if (const auto* const curve = dynamic_cast<const VekCurve*>(borders[i])) limits[i] = curve->GetLimits();
  const int inside = faces_[FindFace(first, second, "VekConnectPieceCx2::CreateSurface")].inner;
  // The end sections run across the whole surface. They need cutting only where one of the two
  // supports is touched inside, between the ends of the sections.
  if (!borders || inside < 0 || (first != inside && second != inside)) return;
  // Slot 0 belongs to the lower numbered support, so this finds the inner border whatever the
  // order of the two.
  const int own = inside == std::min(first, second) ? 0 : 1;
  const auto *const inner = dynamic_cast<const VekCurve*>(borders[own]), *const outer = dynamic_cast<const VekCurve*>(
                                                                             borders[1 - own]);
  for (int i = 2; i < 4 && inner && outer; ++i)
    if (const auto* const section = dynamic_cast<const VekCurve*>(borders[i]))
      limits[i] = FindPart(*section, *inner, *outer);
}

// On a cylinder the sections run along u and v tells them apart, which is direction 1; on other
// surfaces it is the reverse. There must be a surface already, otherwise this raises.
void VekConnectPieceCx2::GetConnectSurfaceDirection(int& direction, int& orientation, int first, int second) const {
  constexpr const char* kOperation = "VekConnectPieceCx2::GetConnectSurfaceDirection";
  const VekSurface* const surface = faces_[FindFace(first, second, kOperation)].surface;
  if (!surface) VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, kOperation);
  direction = surface->GetBasicSurface()->IsATypeOf(VekCylinder::kType) ? 1 : 2;
  orientation = 1;
}

// Finds the section through a place on the surface and gives its parameter on the contact of a
// support. Where u is not the track's parameter, it searches the border for the point in the same
// section, carries that over to the contact by the merged curve, and from there to the support
// asked for.
void VekConnectPieceCx2::ReportFromConnectSurface(const VekSurParam& place, int support, VekCrvParam& result, int first,
                                                  int second) const {
  CheckContact(support, "VekConnectPieceCx2::ReportFromConnectSurface");
  int direction, orientation;
  GetConnectSurfaceDirection(direction, orientation, first, second);
  const Face& face = faces_[FindFace(first, second, "VekConnectPieceCx2::ReportFromConnectSurface")];
  if (IsMadeOfSections(face.surface)) return ReportOnTrack(place.GetParamU(), support, result);
  // The border on the support, or the border of another contact when this one has none.
  int on = support;
  // Any contact with a border will do, because the sections link them; the last step reports from
  // that one to the support asked for.
  for (int i = 0; i < count_ && !face.borders[on].curve; ++i)
    if (face.borders[i].curve) on = i;
  const VekPCurve* const border = face.borders[on].curve;
  const auto fail = [] {
    VekRaiseIntern(VekGeoOpeInternError::ImpossibleParameter, "VekConnectPieceCx2::ReportFromConnectSurface");
  };
  if (!border) fail();
  // The border runs through the sections in one sense.
  const auto getSection = [&](const VekSurParam& at) { return direction == 1 ? at.GetParamV() : at.GetParamU(); };
  // Signed, so that a change of sign between two places of the border encloses the section.
  const auto evalOffset = [&](double w) {
    const VekSurParam at = border->GetSurParam(border->CreateParam(w));
    return getSection(at) - getSection(place);
  };
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  double low = border->GetLimits().GetLowParam(), high = border->GetLimits().GetHighParam();
  const double atLow = evalOffset(low), atHigh = evalOffset(high);
  // An end that fits is taken as it is. Making both bounds equal skips the search below, and the
  // check of the signs could fail on rounding here.
  if (std::fabs(atLow) <= tolerance.Epsg()) {
    high = low;
  } else if (std::fabs(atHigh) <= tolerance.Epsg()) {
    low = high;
  } else if (atLow * atHigh > 0) {  // beyond an end, but for the accuracy of places on the surface
    // Both ends on one side mean that the place lies outside the border. Within the resolution the
    // nearer end is taken, farther out this fails.
    if (std::min(std::fabs(atLow), std::fabs(atHigh)) > tolerance.Resolution()) fail();
    low = high = std::fabs(atLow) < std::fabs(atHigh) ? low : high;
  }
  // Halves the interval until it is down to the noise of its numbers. With offsets -3 at the low
  // end and 5 at the high one, a middle with 1 becomes the new high end.
  while (high - low > tolerance.NoiseEpsilon() * (tolerance.Scale() + std::fabs(low) + std::fabs(high))) {
    const double middle = 0.5 * (low + high);
    // Between two neighbouring numbers the middle falls on one of them, and without this the loop
    // would not end.
    if (middle <= low || middle >= high) break;
    (evalOffset(middle) * atLow > 0 ? low : high) = middle;
  }
  const VekMergedCurve* const contact = contacts_[on]->GetContact();
  VekCrvParam onContact;
  // The border is an image of the contact since MergeBorder, which is what makes this conversion
  // possible.
  if (contact->GetEquivalentParam(border->CreateParam(0.5 * (low + high)), border, contact, onContact) != 0) fail();
  Report(on, onContact, support, result);
}

// Makes the borders named by the flags, in the way that the kind of surface needs. Slots 0 and 1
// are on the face's two supports and run from t0 to t1; slots 2 and 3 are the sections at the two
// places, which may lie within that range.
void VekConnectPieceCx2::CreateBorders(const Face& face, VekSurface* surface, double t0, double t1,
                                       const VekCrvParam& start, const VekCrvParam& end, int support, int flags,
                                       VekGeometry** borders) const {
  if (flags == 0) return;
  // Tested first, so that the G2 piece makes the borders of its own surface whatever class that
  // has.
  if (g2_ && surface == g2_->GetG2BlendSurface(nullptr)) {
    VekCrvParam from, to;
    ReportOnTrack(t0, support, from), ReportOnTrack(t1, support, to);
    return g2_->CreateG2BlendBorders(flags, borders[0], borders[1], borders[2], borders[3], &from, &to, &start, &end,
                                     support, surface);
  }
  if (dynamic_cast<const VekNurbsSurface*>(surface)) {
    // These borders are placed by the track, so the two places are carried over from the contact.
    double ends[2];
    ReportCI(support, start, ends[0]), ReportCI(support, end, ends[1]);
    return VekConicalFilletConnect::CreateConicalFilletBorders(factory_, flags, borders, t0, t1, ends[0], ends[1],
                                                               surface);
  }
  const auto* const blend = dynamic_cast<const VekBlendSurface*>(surface);
  if (!blend && !IsMadeOfSections(surface))
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectPieceCx2::CreateBorders");
  if (!blend) {  // u is the track's parameter, the first support stands at low v
    double v[2], ends[2], u[2];
    surface->GetLimits().GetExtremities(u[0], v[0], u[1], v[1]);
    ReportCI(support, start, ends[0]), ReportCI(support, end, ends[1]);
    const auto create = [&](double u0, double v0, double u1, double v1) {
      return factory_->CreatePLine(surface->CreateParam(u0, v0), surface->CreateParam(u1, v1), surface);
    };
    for (int i = 0; i < 2; ++i) {
      // Along a support v is constant and u runs over the range; a section has constant u and
      // crosses from low to high v. The shift binds before the test of the bit, so i picks the
      // neighbouring flag.
      if (flags & kOnSupport0 << i) borders[i] = create(t0, v[i], t1, v[i]);
      if (flags & kStartSection << i) borders[2 + i] = create(ends[i], v[0], ends[i], v[1]);
    }
    return;
  }
  // Surfaces made of sections have the track's parameter; others find the places by the contact.
  const bool byTrack = IsMadeOfSections(surface);
  // Uses a contact that runs with the blend: of two curves at least one does.
  int side = face.supports[1] == support ? 1 : 0;
  // Switches to the other support when this contact runs against the blend; the places then have
  // to be given on that contact.
  if (contacts_[face.supports[side]]->GetSense() < 0) side = 1 - side;
  const int on = face.supports[side];
  VekCrvParam range[2], ends[2] = {start, end};
  for (int i = 0; i < 2; ++i) {
    const double t = i == 0 ? t0 : t1;
    // On such surfaces the parameter is a bare number of the track and belongs to no curve, hence
    // the null.
    if (byTrack)
      range[i].SetParam(t, nullptr);
    else
      ReportOnTrack(t, on, range[i]);
    double at;
    // Places already given on the chosen contact stay as they are; others go through the track's
    // parameter.
    ReportCI(support, ends[i], at);
    if (byTrack)
      ends[i].SetParam(at, nullptr);
    else if (on != support)
      ReportOnTrack(at, on, ends[i]);
  }
  blend->CreateBorders(factory_, flags, borders[0], borders[1], borders[2], borders[3], &range[0], &range[1], ends[0],
                       ends[1], side);
}

// Pairs the places of the contact and of the border that belong to one section, on surfaces made of sections. Contacts
// may start with speed 0, where comparing the two curves would fail. Returns false when the surface or the border does
// not give the pairs.
bool VekConnectPieceCx2::PairByTrack(int support, const VekPCurve& border, double t0, double t1,
                                     VekMathSetOfPointsND& pairs) const {
  // Two rows at 0 and 1 give places at 0, 0.25, 0.5 and 0.75; the next row begins the next
  // interval, and t1 closes the list.
  constexpr int kPerInterval = 4;
  const VekSurface* const surface = border.GetSurface();
  // The formula for the border's parameter below holds for straight lines in the surface's
  // parameters only.
  if (!HasTrackAsU(*surface, *this) || !border.IsATypeOf(VekPLine::kType)) return false;
  const VekCurve* const guide = contacts_[support]->GetGuide();
  const VekCrvLimits limits = border.GetLimits();
  VekSurParam ends[2];
  border.GetSurParam(limits.GetLow(), ends[0]), border.GetSurParam(limits.GetHigh(), ends[1]);
  const double u0 = ends[0].GetParamU(), u1 = ends[1].GetParamU(), least = factory_->GetToleranceObject().Epsg();
  // The division below needs a range in u; the negated test refuses one that is not a number as
  // well.
  if (!(std::fabs(u1 - u0) > least)) return false;
  // Both ends are always in, and places closer to them than the tolerance are left out, so the
  // pairs ascend without near duplicates.
  std::vector<double> places = {t0};
  for (int i = 0; i + 1 < arc_->GetNumberOfRows(); ++i)
    for (int k = 0; k < kPerInterval; ++k)
      if (const double t = arc_->GetParam(i) + (arc_->GetParam(i + 1) - arc_->GetParam(i)) * k / kPerInterval;
          t > t0 + least && t < t1 - least)
        places.push_back(t);
  places.push_back(t1);
  for (const double t : places) {
    VekCrvParam onGuide;
    ReportOnTrack(t, support, onGuide);
    // Linear in u: with u from 2 to 6 and a border from 0 to 1, t = 3 gives 0.25.
    const double on = limits.GetLowParam() + (limits.GetHighParam() - limits.GetLowParam()) * (t - u0) / (u1 - u0);
    // Each pair is checked in space. On a miss the pairs found so far stay in the set, so the
    // caller has to empty it before using it again.
    if (guide->EvalPoint(guide->CreateParam(onGuide.GetParam())).DistanceTo(border.EvalPoint(border.CreateParam(on))) >
        2 * factory_->GetResolution())
      return false;
    const double both[2] = {onGuide.GetParam(), on};
    pairs.AddPoint(both);
  }
  return true;
}

// Makes the border a second image of the contact, on the blend.
void VekConnectPieceCx2::MergeBorder(Face& face, int support, VekPCurve* border, double t0, double t1) {
  // First tests whether both curves correspond directly, then tries pairs by section, then a
  // comparison with growing tolerance. The border is recorded in the face after a merge has
  // succeeded, since reuse and reporting rely on it.
  VekConnectGuideContact& pair = *contacts_[support];
  const VekTolerance& tolerance = factory_->GetToleranceObject();
  VekCrvParam a, b;
  ReportOnTrack(t0, support, a), ReportOnTrack(t1, support, b);
  VekCurve* const guide = pair.GetGuide();
  // A contact that runs against the track has its parameters in falling order, say 7 at t0 and 3
  // at t1. Limits need them rising, so they are swapped.
  if (pair.GetSense() < 0) std::swap(a, b);
  const VekCrvLimits onGuide(a.GetParam(), b.GetParam(), guide->GetParamReference()), onBorder = border->GetLimits();
  a = onGuide.GetLow(), b = onGuide.GetHigh();
  VekCrvParam from = onBorder.GetLow(), to = onBorder.GetHigh();
  // Swapped to match the contact, so that a still belongs to the same section as from, and b to
  // the same as to.
  if (pair.GetSense() < 0) std::swap(from, to);
  double gap = 0;
  if (VekConfusionCrvCrvCx2::SampleConfusion(guide, border, a, b, from, to, tolerance.Resolution(), gap, true)) {
    // For closed curves the ends do not determine the sense in which they correspond.
    VekMathSetOfPointsND ends(2);
    for (const auto& [onFirst, onSecond] : {std::pair(a, from), std::pair(b, to)}) {
      const double both[2] = {onFirst.GetParam(), onSecond.GetParam()};
      ends.AddPoint(both);
    }
    pair.GetContact()->MergeCurve(guide, onGuide, border, onBorder, pair.GetSense() < 0 ? &ends : nullptr,
                                  tolerance.Resolution());
  } else {
    // The two run at different speeds: pairs of places give the correspondence.
    VekMathSetOfPointsND pairs(2);
    double allowed = 2 * tolerance.Resolution();
    bool isConfused = PairByTrack(support, *border, t0, t1, pairs);
    // Doubles the tolerance with each try, starting at twice the resolution: 0.002, 0.004, 0.008
    // for a resolution of 0.001. It gives up on reaching the scale.
    for (; !isConfused && allowed < tolerance.Scale(); allowed *= 2) {
      // Drops what a failed attempt has left, by section or by comparison; mixed pairs would give
      // a wrong correspondence.
      pairs.Reset();
      VekConfusionCrvCrvCx2 confusion(factory_, softwareConfiguration_, guide, border, allowed, a, b, from, to, nullptr,
                                      nullptr);
      // The set must be known before the run, which fills it.
      confusion.FillParamMapping(&pairs);
      confusion.Run();
      isConfused = confusion.GetConfusion();
    }
    if (!isConfused) VekRaiseIntern(VekGeoOpeInternError::MaxDeviation, "VekConnectPieceCx2::CreateSurface");
    pair.GetContact()->MergeCurve(guide, onGuide, border, onBorder, &pairs, tolerance.Resolution());
  }
  face.borders[support] = {border, {t0, t1}};
}

// Copies the other piece's surface, and the borders that are images of its contacts.
void VekConnectPieceCx2::CopySurface(const VekConnectPieceCx2& other, size_t rank) {
  // The other face must have a surface, as it is cloned without a test. Both pieces need the same
  // supports in the same order, because borders are matched by their index.
  const Face& from = other.faces_[rank];
  Face& face = faces_[rank];
  // Surface and borders are cloned in one run, and each copy is then looked up by its original.
  VekCloneManager clones(factory_, VekCloneManagerDuplicate, softwareConfiguration_);
  clones.Add(from.surface);
  for (const Face::Border& border : from.borders)
    if (border.curve) clones.Add(border.curve);
  clones.Run();
  Unfinished unfinished(factory_);
  auto* const surface = static_cast<VekSurface*>(clones.ReadImage(from.surface));
  unfinished.Add(surface);
  VekPCurve* borders[kMostPlaces] = {};
  // Puts all copies under guard before the first merge, which may raise.
  for (int i = 0; i < count_; ++i)
    if (VekPCurve* const border = from.borders[i].curve)
      unfinished.Add(borders[i] = static_cast<VekPCurve*>(clones.ReadImage(border)));
  // The copies are merged with this piece's own contacts, over the range of the track that the
  // originals had.
  for (int i = 0; i < count_; ++i)
    if (borders[i]) MergeBorder(face, i, borders[i], from.borders[i].range.start, from.borders[i].range.end);
  if (g2_) {
    short orientation;
    // If the G2 piece still refers to the surface of the other piece, it is turned to the copy.
    // The orientation just read goes back unchanged.
    if (g2_->GetInitialSurface(&orientation) == from.surface) g2_->SetInitialSurface(surface, orientation);
    if (g2_->GetG2BlendSurface(&orientation) == from.surface) g2_->SetG2BlendSurface(surface, orientation);
  }
  // Comes last, so that a merge that raises leaves the face without a surface that is about to be
  // removed.
  face.surface = surface, face.orientation = from.orientation, face.range = from.range;
  unfinished.Keep();
}
