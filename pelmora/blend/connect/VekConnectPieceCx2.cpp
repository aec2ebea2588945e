/*
 * Holds one stretch of a blend as section rows along a track and answers for it: where it touches
 * its supports, in which sense, and where it twists. The constructor copies the supports and the
 * arc; Prepare then adds the spine, the guide curves and the contacts' orientations, in that
 * order. In supports_ and contacts_, places below count_ belong to the blend's supports and a
 * spine stands behind them. Twist detection takes parameters on a support's contact, turns them
 * into track parameters with ReportCI and goes back with ReportOnTrack. Duplicate and CreatePart
 * build new pieces through the kind's createPiece.
 */
#include "pelmora/blend/VekConnectPieceCx2.h"

#include <algorithm>

#include "VekBlendArc.h"
#include "VekBlendKind.h"
#include "VekBlendLayout.h"
#include "VekBlendSides.h"
#include "VekBlendTrack.h"
#include "VekBlendTwists.h"
#include "VekCloneManager.h"
#include "VekConicalFilletConnect.h"
#include "VekConnectGuideContact.h"
#include "VekConnectSupport.h"
#include "VekGeoFactory.h"
#include "VekMathSetOfLongs.h"
#include "VekMergedCurve.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekPointOnCurve.h"
#include "VekPointOnSurface.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnectG2Piece.h"
#include "pelmora/blend/VekConnectTwistedSurface.h"
#include "pelmora/blend/VekSectionTool.h"
#include "pelmora/framework/VekRaiseIntern.h"

// layout_ is read from kind_ and count_ from layout_, so these members have to be declared in that
// order.
VekConnectPieceCx2::VekConnectPieceCx2(const VekBlendPieceInput& input)
    : factory_(input.factory),
      softwareConfiguration_(input.configuration),
      kind_(input.kind),
      layout_(*kind_.layout),
      tool_(&input.tool),
      rest_(input.rest),
      count_(layout_.GetNumberOfSupports()),
      arc_(std::make_unique<VekBlendArc>(input.arc)) {
  // The piece keeps copies, which is why Duplicate and CreatePart can pass a local array of
  // supports.
  for (int i = 0; i < count_; ++i) {
    supports_[i] = std::make_unique<VekConnectSupport>(input.supports[i]);
    contacts_[i] = std::make_unique<VekConnectGuideContact>(factory_->GetImplicitFactory());
  }
  // Faces without a first contact are left out, so an index into faces_ need not be the index of
  // the same face in the layout.
  for (const VekBlendLayout::Face& face : layout_.faces)
    if (face.first >= 0) faces_.emplace_back(face.first, face.second, face.inner);
  // Between two curves, or from a point, there is no curvature to continue: sections are arcs.
  const bool isOnSurfaces = supports_[1]->surface && !supports_[0]->point;
  if (const auto* const sections = dynamic_cast<const VekSectionTool*>(tool_);
      isOnSurfaces && sections && sections->GetSectionType() == 2)
    g2_ = std::make_unique<VekConnectG2Piece>(factory_, softwareConfiguration_);
}

// The spine takes the place right behind the supports, and only while that is free, so a second
// call doesn't add it again.
void VekConnectPieceCx2::Prepare() {
  if (VekCurve* const spine = GetSpine(); spine && !supports_[count_]) AddSpine(spine);
  CreateGuideCurves();
  OrientContacts();
}

// The first spine goes to place count_, a second one to count_ + 1. With two supports these are
// places 2 and 3.
void VekConnectPieceCx2::AddSpine(VekCurve* spine) {
  const int place = supports_[count_] ? count_ + 1 : count_;
  supports_[place] = std::make_unique<VekConnectSupport>();
  supports_[place]->kind = VekConnectSupport::kCurve, supports_[place]->curve = spine;
  contacts_[place] = std::make_unique<VekConnectGuideContact>(factory_->GetImplicitFactory());
}

// Defined here because unique_ptr can only destroy complete types, and the includes above supply
// them.
VekConnectPieceCx2::~VekConnectPieceCx2() = default;

// The bound is kMostPlaces and not count_, so a spine passes too once it has been added.
void VekConnectPieceCx2::CheckSupport(int support, const char* operation) const {
  if (support < 0 || support >= kMostPlaces || !supports_[support])
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, operation);
}

void VekConnectPieceCx2::CheckContact(int support, const char* operation) const {
  CheckSupport(support, operation);
  if (!contacts_[support]->GetGuide()) VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, operation);
}

// The order of the two supports doesn't matter. A support paired with itself skips the search and
// raises, as does a pair that no face joins.
size_t VekConnectPieceCx2::FindFace(int first, int second, const char* operation) const {
  for (size_t i = 0; i < faces_.size() && first != second; ++i)
    if (faces_[i].IsTouching(first) && faces_[i].IsTouching(second)) return i;
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, operation);
}

// Only the first count_ supports become sides; a spine stays out, so side indices agree with
// support indices.
VekBlendSides VekConnectPieceCx2::GetSides() const {
  VekBlendSides sides;
  for (int i = 0; i < count_; ++i) sides.Add(VekBlendSide(*supports_[i]));
  return sides;
}

// --- Copies

VekConnectPieceCx2* VekConnectPieceCx2::Duplicate(int mode) {
  VekConnectSupport supports[3];
  // The local array has three places, so a kind may have three supports at most.
  for (int i = 0; i < count_; ++i) supports[i] = *supports_[i];
  std::unique_ptr<VekConnectPieceCx2> copy =
      kind_.createPiece({factory_, softwareConfiguration_, kind_, supports, *tool_, rest_, *arc_});
  for (int i = 0; i < count_; ++i) {
    // Guides are passed on only in the mode that shares them, but the orientation in every mode.
    if (mode == kSharedGuides) copy->contacts_[i]->Share(*contacts_[i]);
    copy->contacts_[i]->orientation = contacts_[i]->orientation;
  }
  copy->supportIndices_ = supportIndices_;
  std::copy_n(extremities_, 2, copy->extremities_);
  std::copy_n(diagnostics_, 2, copy->diagnostics_);
  copy->crvParams_ = crvParams_, copy->crvParamsValue_ = crvParamsValue_;
  if (g2_) copy->g2_ = std::make_unique<VekConnectG2Piece>(*g2_);
  // Both pieces have the same kind and so the same layout: faces_ has equal length and order in
  // both, and one index serves for the two.
  for (size_t i = 0; i < faces_.size(); ++i) {
    copy->faces_[i].leastRange = faces_[i].leastRange;
    if (faces_[i].surface) copy->CopySurface(*this, i);
  }
  // The copy is recorded while the unique_ptr still owns it, so it is freed if the list fails to
  // grow.
  AddDuplicate(copy.get());
  return copy.release();
}

std::unique_ptr<VekConnectPieceCx2> VekConnectPieceCx2::CreatePart(double t0, double t1) const {
  VekConnectSupport supports[3];
  for (int i = 0; i < count_; ++i) supports[i] = *supports_[i];
  // Other methods take the track to run from 0 to GetLength(), as GetSupportCurveLimits does, so
  // the range is shifted: a part cut from 2 to 5 runs from 0 to 3.
  VekBlendArc arc = arc_->GetRange(t0, t1, factory_->GetToleranceObject().Epsg());
  arc.ShiftToZero();
  std::unique_ptr<VekConnectPieceCx2> part =
      kind_.createPiece({factory_, softwareConfiguration_, kind_, supports, *tool_, rest_, arc});
  // Unlike in Duplicate, orientations, diagnostics, guides and surfaces are not taken over, and
  // the part isn't recorded among the duplicates.
  part->supportIndices_ = supportIndices_;
  std::copy_n(extremities_, 2, part->extremities_);
  return part;
}

double VekConnectPieceCx2::GetLength() const { return arc_->GetLength(); }

void VekConnectPieceCx2::AddDuplicate(VekConnectPieceCx2* piece) {
  if (!piece) return VekOzmnull();
  duplicates_.emplace_back(piece);
}

// --- Twists

bool VekConnectPieceCx2::TwistedSurface(const VekCrvParam& start, const VekCrvParam& end, int support,
                                        VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  const auto* const sections = dynamic_cast<const VekSectionTool*>(tool_);
  const int section = sections && AreSurfaces() ? sections->GetSectionType() : 0;
  // Where a support rests under a section type other than 0, nothing is searched: the whole range
  // from start to end is reported as one twisted zone. With type 2 and the first support resting,
  // its kind is VekBlendSecondTwists.
  if (section != 0 && rest_ != VekBlendRegular) {
    const double whole[2] = {start.GetParam(), end.GetParam()};
    kinds.AddElement(section == 1                   ? VekBlendTwistsSomehow
                     : rest_ == VekBlendFirstRests  ? VekBlendSecondTwists
                     : rest_ == VekBlendSecondRests ? VekBlendFirstTwists
                                                    : VekBlendTwistsInside);
    zones.AddPoint(whole);
    return true;
  }
  VekConnectTwistedSurface search(factory_, softwareConfiguration_, this, start, end, support);
  search.Run();
  // Results are gathered apart and appended only on success, so the caller's sets keep what they
  // hold and stay unchanged when the answer is false.
  VekMathSetOfLongs foundKinds;
  VekMathSetOfPointsND found(2);
  if (!search.GetTwists(foundKinds, found)) return false;
  for (int i = 0; i < foundKinds.GetNumberOfElements(); ++i)
    kinds.AddElement(foundKinds.GetElement(i)), zones.AddPoint(found[i]);
  return true;
}

// Only section type 1 has a weight; for other sections, or a tool that isn't a section tool,
// FindTwists passes on an empty value.
std::optional<double> VekConnectPieceCx2::GetConicWeight() const {
  const auto* const sections = dynamic_cast<const VekSectionTool*>(tool_);
  if (!sections || sections->GetSectionType() != 1) return std::nullopt;
  return VekConicalFilletConnect::GetWeight(sections->GetConicParameter(), factory_->GetToleranceObject());
}

std::vector<VekBlendTwistZone> VekConnectPieceCx2::FindTwists(const VekBlendLayout& layout) const {
  return VekFindTwists(*arc_, layout, GetSides(), factory_->GetToleranceObject(), softwareConfiguration_,
                       GetConicWeight());
}

bool VekConnectPieceCx2::RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                           VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const {
  // Without a ball centre the normals of the first two sides are needed, so a side that has none
  // raises.
  if (const VekBlendSides sides = GetSides(); layout_.centre < 0 && !(sides[0].HasNormal() && sides[1].HasNormal()))
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectPieceCx2::TwistedSurface");
  double t0, t1;
  ReportCI(support, start, t0), ReportCI(support, end, t1);
  // A contact may run against the track, so the reported ends can come in falling order, while the
  // clipping below needs t0 <= t1.
  if (t1 < t0) std::swap(t0, t1);
  bool isTwisted = false;
  const int arcs = layout_.GetNumberOfContacts() - 1;  // from contact to contact
  for (int arc = 0; arc < arcs; ++arc) {
    // The search looks at contacts 0 and 1 of a layout, so each pair of neighbours is put there in
    // turn, in a copy. Three contacts give two arcs.
    VekBlendLayout layout = layout_;
    layout.contacts[0] = layout_.contacts[arc], layout.contacts[1] = layout_.contacts[arc + 1];
    for (const VekBlendTwistZone& zone : FindTwists(layout)) {
      // Zones are cut to the range asked for: with t0 = 3 and t1 = 5, a zone from 2 to 6 becomes 3
      // to 5, and one from 5 to 7 is dropped as empty.
      const double low = std::max(zone.start, t0), high = std::min(zone.end, t1);
      if (!(low < high)) continue;
      VekCrvParam ends[2];
      ReportOnTrack(low, support, ends[0]), ReportOnTrack(high, support, ends[1]);
      const double both[2] = {ends[0].GetParam(), ends[1].GetParam()};
      // With several arcs a zone's kind refers to the pair of contacts just searched and not to
      // the supports of the blend, so only the general kind is reported.
      kinds.AddElement(arcs == 1 ? zone.kind : VekBlendTwistsSomehow), zones.AddPoint(both);
      isTwisted = true;
    }
  }
  return isTwisted;
}

bool VekConnectPieceCx2::TwistedSurface(const VekCrvParam& start, const VekCrvParam& end, int support,
                                        int& kind) const {
  VekMathSetOfLongs kinds;
  VekMathSetOfPointsND zones(2);
  // Only the kind of the first zone is reported, and 0 where there is none.
  kind = TwistedSurface(start, end, support, kinds, zones) ? kinds.GetFirst() : 0;
  const bool isAboutCurve = supports_[0]->curve && !AreCurves() && IsTwistDetectionPertinent(),
             isSweep = count_ == 3 && supports_[2]->curve,
             isChamfer = AreSurfaces() && count_ == 2 && kind_.fit == VekBlendFit::Touches;
  if (isSweep && kind != 0) kind = VekBlendTwistsSomehow;
  // The answer depends on what was found only in the four cases named here. Otherwise it is true
  // between curves and false elsewhere, whatever `kind` holds.
  return supports_[0]->point || isAboutCurve || isSweep || isChamfer ? kind != 0 : AreCurves();
}

// --- Contacts and rows

int VekConnectPieceCx2::GetSupportIndex(int support) const {
  // Also -1 as long as no indices have been set.
  return support >= 0 && support < static_cast<int>(supportIndices_.size())
             ? supportIndices_[static_cast<size_t>(support)]
             : -1;
}

void VekConnectPieceCx2::GetSupportCurveLimits(VekCrvParam& start, VekCrvParam& end, int& orientation,
                                               int support) const {
  CheckSupport(support, "VekConnectPieceCx2::GetSupportCurveLimits");
  orientation = 1;
  if (contacts_[support]->GetGuide()) {
    ReportOnTrack(0, support, start), ReportOnTrack(arc_->GetLength(), support, end);
    orientation = contacts_[support]->GetSense();
    // A guide of negative sense gets its ends exchanged, but a spine keeps the order of the track
    // unless the supports are curves.
    if (orientation < 0 && (support < count_ || AreCurves())) std::swap(start, end);
  } else if (const VekCurve* const curve = supports_[support]->curve) {
    // A curve without a guide is touched at one place, so both limits are its parameter in the
    // first row. A surface without a guide leaves start and end as they came in.
    start = end = curve->CreateParam(arc_->points[0][GetParamColumn(support)]);
    orientation = -1;
  }
}

void VekConnectPieceCx2::GetSupportContact(int support, VekGeometry*& contact, int& orientation) {
  contact = nullptr, orientation = 0;
  if (IsSpine(support)) contact = supports_[support]->curve, orientation = GetContactOrientation(support);
  // For a spine the answer is complete here; an index that belongs to nothing gives null and 0.
  if (support < 0 || support >= count_) return;
  contacts_[support]->HandOut();
  contact = contacts_[support]->GetContact(), orientation = contacts_[support]->orientation;
  if (!contact) contact = supports_[support]->point;
  if (contact || !IsResting(support)) return;
  // Made on first demand and then reused. One member is enough, because rest_ names at most one
  // resting support.
  if (!restingPoint_) restingPoint_ = CreateRestingPoint(support);
  contact = restingPoint_;
}

VekPoint* VekConnectPieceCx2::CreateRestingPoint(int support) const {
  if (!IsResting(support)) return nullptr;
  // A resting contact stands still along the whole track, so the first row serves as well as any.
  const double* const uv = arc_->points[0] + layout_.contacts[support].param;
  if (VekCurve* const curve = supports_[support]->curve)
    return factory_->CreatePointOnCurve(curve->CreateParam(uv[0]), curve);
  VekSurface* const surface = supports_[support]->surface;
  return surface ? factory_->CreatePointOnSurface(surface->CreateParam(uv[0], uv[1]), surface) : nullptr;
}

bool VekConnectPieceCx2::IsResting(int support) const {
  return support < 2 && rest_ == (support == 0 ? VekBlendFirstRests : VekBlendSecondRests);
}

VekGeometry* VekConnectPieceCx2::GetSupportGeometry(int support) const {
  // The place must be filled, for nothing is checked here. A support given on a face answers with
  // the face's surface.
  const VekConnectSupport& given = *supports_[support];
  return given.onFace ? given.onFace->GetSurface() : given.GetGeometry();
}

VekCurve* VekConnectPieceCx2::GetGuide(int support) const {
  CheckSupport(support, "VekConnectPieceCx2::GetGuide");
  return contacts_[support]->GetGuide();
}

int VekConnectPieceCx2::GetContactOrientation(int support) const {
  // A sweep of varying radius has two spines: it stands across the first one, which is its last support.
  const bool isAcross = support == 2 && count_ == 3 && supports_[2]->curve && GetSpine();
  if (IsSpine(support) || isAcross) {
    constexpr int kSenses[] = {0, 2, -2};  // neither, rising, falling
    // The answer of IsMonotonousAlong is an index into kSenses, so 1 gives 2 and 2 gives -2.
    return kSenses[arc_->points.IsMonotonousAlong(GetParamColumn(support) + 1)];
  }
  return support < 0 || support >= count_ ? 0 : contacts_[support]->orientation;
}

void VekConnectPieceCx2::GetCaracteristicInformation(int key, void* information) const {
  const bool isKnown = kind_.supports == VekBlendSupports::CurveSurface;
  // For a curve and a surface, a null `information` or a missing tool returns quietly, before the
  // key is looked at. Other kinds raise for any key.
  if (isKnown && !(tool_ && information)) return;
  if (!isKnown || (key != 101 && key != 102))
    VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectPieceCx2::GetCaracteristicInformation");
  *static_cast<int*>(information) = key == 101 ? 0 : tool_->GetType();
}

bool VekConnectPieceCx2::IsExtrapolable() const {
  // There is no answer for this piece: every call raises, so no value is returned.
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectPieceCx2::IsExtrapolable");
}

void VekConnectPieceCx2::SetStartAndEndDiagnostic(int start, int end) {
  // Stored in the direction of the track: on a reversed arc, start 3 and end 5 are kept as 5 and
  // 3.
  diagnostics_[0] = arc_->isReversed ? end : start, diagnostics_[1] = arc_->isReversed ? start : end;
}

int VekConnectPieceCx2::GetNumberOfPoints() const { return arc_->GetNumberOfRows(); }
int VekConnectPieceCx2::GetDimension() const { return layout_.size; }

// Both buffers need room for GetDimension() numbers. An arc of one row gives the same row twice.
void VekConnectPieceCx2::GetEndPoints(double* first, double* last) const {
  arc_->points.GetPoint(0, first);
  arc_->points.GetPoint(arc_->GetNumberOfRows() - 1, last);
}
