/*
 * Turns places where a blend may start into tracks, and the tracks into results. Spines and laws
 * are added before Run, which takes an exact track if there is one, and else looks for starts,
 * marches from them, and then settles, joins and extends what was found. A march is split twice,
 * at the corners of spines and by the sides of boundaries on which its starts lie, before the
 * solver gets it. The steps share tracks_, system_ and the domains; the domains are narrowed to
 * one part while that is marched. Questions about a single result refer to the one that Beginning
 * and later steps select.
 */
#include "VekConnectComputer.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <optional>

#include "VekConnectEquation.h"
#include "VekConnectSupport.h"
#include "VekCurvatureLines.h"
#include "VekCurve.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekGeoOpInError.h"
#include "VekMathAttrDecomposition.h"
#include "VekMathAttrDoubleArray.h"
#include "VekMathAttrList.h"
#include "VekMathAttrMultipleDomain.h"
#include "VekMathAttrRepartition.h"
#include "VekMathAttrString.h"
#include "VekMathVector2D.h"
#include "VekNearestOnSpine.h"
#include "VekPLine.h"
#include "VekRequireWholeMarch.h"
#include "VekSpineLaw.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "VekTrackEnds.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRaiseIntern.h"
#include "pelmora/framework/VekSwitchInteger.h"

// A march ends at this distance from a corner of a spine, or of a law. In small lengths.
constexpr double kBesideCorner = 0.1;

VekConnectComputer::VekConnectComputer(const VekBlendLayout& layout, const VekBlendInput& input)
    : layout_(layout),
      factory_(input.factory),
      configuration_(input.configuration),
      tolerance_(input.factory->GetToleranceObject()),
      supports_(input.supports),
      sides_(supports_, layout.GetNumberOfSupports()),
      tool_(input.tool),
      dimension_(layout.unknowns),
      inputInits_(input.inits),
      sign_(input.sign),
      commonEdge_(input.commonEdge),
      onCommonEdge_(input.onCommonEdge),
      onlyCommonEdge_(input.onlyCommonEdge),
      relaxDomain_(input.relaxDomain),
      boundaries_(input.boundaries),
      spineLimits_(input.spineLimits),
      secondSpineLimits_(input.secondSpineLimits),
      starts_(dimension_),
      computedInits_{VekMathSetOfPointsND(dimension_), VekMathSetOfPointsND(dimension_),
                     VekMathSetOfPointsND(dimension_)},
      lostPlaces_(dimension_),
      atPoles_(dimension_),
      domain_(dimension_),
      extendedDomain_(dimension_),
      exactDomain_(dimension_) {
  sides_.UseLengths();
}

VekConnectComputer::~VekConnectComputer() = default;

void VekConnectComputer::AddSpine(const VekCurve* spine) {
  if (!VekIsGiven(spine)) VekRaiseInput(VekGeoOpeInputError::InvalidObject, "VekCurve", "GetSpine", "VekConnectTool");
  // Must come before the side is added: the number of sides tells whether this is the first spine
  // or a later one.
  VekCrvLimits& limits = sides_.GetNumber() == GetNumberOfSupports() ? spineLimits_ : secondSpineLimits_;
  // Limits that the input gave are kept; empty ones become those of the whole spine.
  if (limits.IsEmpty()) limits = spine->GetLimits();
  sides_.Add(VekBlendSide(spine));
  // Repeated from the constructor, because the sides have changed since.
  sides_.UseLengths();
}

void VekConnectComputer::AddLaw(VekLaw* size, VekLaw* mapping) {
  if (!size || !mapping) VekRaiseInput(VekGeoOpeInputError::NULLPointer, "VekConnect", "VekLaw");
  // A law belongs to the spine that was added last, so AddSpine has to be called before it.
  const int spine = sides_.GetNumber() - 1;
  laws_.push_back({spine, std::make_unique<VekSpineLaw>(sides_[spine].GetCurve(), size, mapping)});
}

int VekConnectComputer::Run() {
  SetupRun();
  // An exact track needs no search, settling or extension, just its direction and the crossings.
  if (UseExactTrack()) {
    OrientTracks();
    InsertBoundaryCrossings();
    return 0;
  }
  VekMathSetOfPointsND starts(dimension_);
  FindTracks(starts);
  FollowBorders(starts);
  if (tracks_.empty()) SearchBesideInput(starts);
  // Finding no blend is not an error: the result is 0 as well, and the caller has to look at the
  // number of results.
  if (tracks_.empty()) return 0;
  SettleTracks(starts[0]);
  if (RollsAlongEdges()) RemoveFromOtherSide();
  FinishTracks();
  JoinRings();
  InsertBoundaryCrossings();
  ExtendTracks();
  for (VekBlendTrack& track : tracks_) GetEnds().LeaveLost(track);
  return 0;
}

void VekConnectComputer::SettleTracks(const double* start) {
  CutAtTurns();
  OrientTracks();
  FindInit(start);
  for (VekBlendTrack& track : tracks_) {
    const VekTrackEnds ends = GetEnds();
    if (layout_.HasSurface()) ends.SettleOnBorder(track);
    ends.RemoveRepeats(track);
    // A blend that has to end in a given point is kept even if it has no width.
    if (!pointingPoint_ && layout_.HasSurface()) ends.RemoveWithoutWidth(track);
    ends.Straighten(track);
  }
  LetContactsRest();
}

void VekConnectComputer::FindTracks(VekMathSetOfPointsND& starts) {
  // A blocked march that succeeds replaces the usual one. The comma expression gives the other
  // branch a value, so that it can stand behind the `||`.
  const auto march = [&] {
    MarchBlocked(starts, false) ||
        (InParts([&] { March(starts), EndWithoutWidth(starts), MarchOverSeams(starts); }), true);
  };
  if (UseInputInits(starts)) return march();
  bool isBesideEdge = false;
  if (commonEdge_) {
    // No march begins where the contacts reach the seams of both supports at once. And close to a place where the
    // supports touch, the start may lie on the blend of another edge. Then the middle of the edge counts.
    const VekCrvParam named = onCommonEdge_;
    VekCrvParam middle;
    middle.SetParam(0.5, commonEdge_->GetLimits());
    // Tries the place that was named and then the middle of the edge, and stops at the first that
    // yields a track.
    for (const VekCrvParam& place : {named, middle}) {
      starts.Reset();
      // What the first place left must not mix with the starts of the second, nor be reported as
      // an init.
      for (VekMathSetOfPointsND& some : computedInits_) some.Reset();
      onCommonEdge_ = place;
      isBesideEdge = ComputeInitOnCommonEdge(domain_, place, starts);
      if (isBesideEdge) march();
      // Starts were found but led nowhere: they are moved over a seam and marched once more.
      if (isBesideEdge && tracks_.empty() && MoveOverSeams(starts)) march();
      if (!tracks_.empty()) return;
      if (!isBesideEdge && ComputeBlockedInitOnCommonEdge(starts)) return void(MarchBlocked(starts, false));
      // If the named place is the middle, the second round would repeat the first.
      if (named.GetParam() == middle.GetParam()) break;
    }
    // Reached after both places failed. On success the member keeps the place that worked.
    onCommonEdge_ = named;
  }
  // The search over the whole domain is for edges beside which no start was found at the last
  // place tried. A start that merely yields no track does not open it.
  if (!isBesideEdge && !onlyCommonEdge_ && IsSearchAllowed()) MarchAll(starts), LeaveToOtherEdges();
}

void VekConnectComputer::CheckBall(double radius) const {
  // The negated comparison also refuses a radius that is not a number, and isfinite one without
  // end.
  if (!(radius >= tolerance_.Resolution() && std::isfinite(radius)))
    (new VekGeoOpInError("GeoOpInSweepInvalidRadius_ERR_3007", "VekPelmora"))->Throw(__FILE__, __LINE__);
}

VekMathSetOfPointsND VekConnectComputer::GetComputedInit(short kind) const {
  VekMathSetOfPointsND all(dimension_);
  if (kind < kAllInits || kind > kByResearch) return all;  // there is no such source
  // The sources count from one and the sets from zero, hence the shift.
  if (kind != kAllInits) return computedInits_[kind - 1];
  for (const VekMathSetOfPointsND& some : computedInits_) all.AddSet(some, 0);
  return all;
}

void VekConnectComputer::Beginning() {
  current_ = -1;
  curvatureLines_.reset();  // the supports may have changed since
}

const VekCurvatureLines& VekConnectComputer::GetCurvatureLines() const {
  // Made at the first question and kept until Beginning drops it, so a reference from here must
  // not be held beyond that.
  if (!curvatureLines_) curvatureLines_ = std::make_unique<VekCurvatureLines>(sides_, dimension_);
  return *curvatureLines_;
}

const VekBlendTrack& VekConnectComputer::GetCurrent(const char* question) const {
  if (current_ < 0 || current_ >= GetNumberOfResults())
    VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "Beginning and Next", question);
  return tracks_[static_cast<size_t>(current_)];
}

VekConnectEquation* VekConnectComputer::GetImplicitSystem() const {
  // Unlike GetCurrent this does not raise when no track is selected, but falls back to the common
  // equation, as it does for a track without its own.
  const bool isOnTrack = current_ >= 0 && current_ < GetNumberOfResults();
  VekConnectEquation* const own = isOnTrack ? tracks_[static_cast<size_t>(current_)].equation.get() : nullptr;
  return own ? own : system_.get();
}

void VekConnectComputer::PrepareStreamInput(VekListPtrVekGeometry&, VekOzmStream&) const {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectComputer::PrepareStreamInput");
}
void VekConnectComputer::WriteOutput(VekOzmStream&) const {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectComputer::WriteOutput");
}
void VekConnectComputer::UpdateOutput(VekOzmStream&) {
  VekRaiseIntern(VekGeoOpeInternError::UnavalaibleImplementation, "VekConnectComputer::UpdateOutput");
}

VekConnectComputer::Contacts VekConnectComputer::GetContacts(const double* x) const {
  Contacts contacts;
  // Entries beyond the contacts of the layout keep their default, so two places show no way
  // between them there.
  for (int i = 0; i < layout_.GetNumberOfContacts(); ++i) contacts[size_t(i)] = VekMathPoint() + sides_.EvalPoint(i, x);
  return contacts;
}

bool VekConnectComputer::IsBesideTrack(const double* x) const {
  const VekMathSetOfPointsND& track = *GetResult().points;
  double lengths[kVekUnknowns], scaled[kVekUnknowns];
  FindLengths(lengths);
  // Multiplies each unknown by its length, so that one tolerance fits them all. The result lies in
  // a common buffer and must be used before the next call.
  const auto scale = [&](const double* place) {
    std::transform(lengths, lengths + dimension_, place, scaled, std::multiplies<>());
    return scaled;
  };
  VekMathSetOfPointsND measured(dimension_);
  for (int k = 0; k < track.GetNumberOfPoints(); ++k) measured.AddPoint(scale(track[k]));
  return measured.IsContaining(scale(x), kVekOffChord * tolerance_.Resolution());
}

double VekConnectComputer::MeasureMove(const double* x, const double* other) const {
  double most = 0;
  for (int i = 0; i < layout_.GetNumberOfContacts(); ++i)
    most = std::max(most, (sides_.EvalPoint(i, x) - sides_.EvalPoint(i, other)).Norm());
  return most;
}

double VekConnectComputer::MeasureLength(const VekMathSetOfPointsND& track, double enough) const {
  double lengths[3] = {0, 0, 0}, longest = 0;
  Contacts last = GetContacts(track[0]);
  // Stops as soon as one contact has gone farther than `enough`, so the result is then just a
  // lower bound: with 0.001 asked and a first step of 2, it returns 2.
  for (int k = 1; k < track.GetNumberOfPoints() && longest <= enough; ++k) {
    const Contacts contacts = GetContacts(track[k]);
    for (size_t i = 0; i < contacts.size(); ++i) lengths[i] += contacts[i].DistanceTo(last[i]);
    last = contacts, longest = *std::max_element(lengths, lengths + 3);
  }
  return longest;
}

bool VekConnectComputer::CheckLength(const VekMathSetOfPointsND& track) const {
  // A track needs one place where the contacts lie apart and one that is not singular; they may be
  // different places. Without a surface the width is not asked for.
  bool isApart = !layout_.HasSurface(), isRegular = false;
  for (int k = 0; k < track.GetNumberOfPoints() && !(isApart && isRegular); ++k) {
    const Contacts contacts = GetContacts(track[k]);
    for (int i = 1; i < layout_.GetNumberOfContacts(); ++i)
      isApart = isApart || contacts[0].DistanceTo(contacts[size_t(i)]) > factory_->GetResolution();
    isRegular = isRegular || !system_->IsSingularPoint(track[k]);
  }
  // A march may reach from one singular place to the next in a single step.
  if (!isRegular && track.GetNumberOfPoints() == 2) {
    double middle[kVekUnknowns];
    for (int c = 0; c < dimension_; ++c) middle[c] = std::midpoint(track[0][c], track[1][c]);
    isRegular = !system_->IsSingularPoint(middle);
  }
  if (!isApart || !isRegular) return false;
  // The same value is the limit and the point at which measuring may stop, so long tracks cost few
  // evaluations.
  const double least = GetLeastLength(track);
  return MeasureLength(track, least) > least;
}

// A blend that touches a border from outside seems to run along it while it stays within the tolerance, or gets over it
// by less than the resolution. Such a track is no blend.
double VekConnectComputer::GetLeastLength(const VekMathSetOfPointsND& track) const {
  // A chord over an arc of depth d and radius r is about sqrt(8 d r) long. For a depth of 0.001
  // and a reach of 10 that is 0.28, so a track there must be longer than 1.41.
  constexpr double kTouch = 5;  // of the way that a circle as wide as the blend stays there
  constexpr double kOff = 0.1;  // resolutions: copies of supports may be off by that
  const double resolution = factory_->GetResolution();
  const int last = track.GetNumberOfPoints() - 1;
  // Finds the side that owns unknown c, and tries the step over the seam on a copy of the end.
  const auto isSeam = [&](int c, int end) {
    double x[kVekUnknowns];
    track.GetPoint(end, x);
    int side = 0;
    while (side + 1 < sides_.GetNumber() && sides_.GetParam(side + 1) <= c) ++side;
    return MoveOverSeam(side, c, x);  // a blend that gets over it goes on there
  };
  // From one end of a support to the other, as a parallel along a seam.
  const auto isWhole = [&] {
    constexpr double kMostRest = 0.1;
    for (int c = 0; c < sides_.GetNumberOfParams(); ++c) {
      const auto [low, high] = std::minmax({track[0][c], track[last][c]});
      // What the track leaves free at both ends. In a domain from 0 to 10, ends at 0.2 and 9.7
      // leave 0.5, less than a tenth of 9.5, so the track counts as whole.
      const double rest = low - domain_.GetMin(c) + domain_.GetMax(c) - high;
      if (high > low && rest <= kMostRest * (high - low)) return true;
    }
    return false;
  };
  for (int c = 0; c < sides_.GetNumberOfParams(); ++c)
    for (const double border : {domain_.GetMin(c), domain_.GetMax(c)}) {
      const auto measure = [&](int k) { return std::fabs(track[k][c] - border); };
      // A border matters if at least one end of the track lies on it.
      if (std::min(measure(0), measure(last)) > tolerance_.Epsg()) continue;
      double speeds[kVekUnknowns], depth = 0, farthest = 0;
      sides_.FindSpeeds(track[last / 2], dimension_, speeds);
      for (int k = 0; k <= last; ++k) farthest = std::max(farthest, measure(k));
      double middle[kVekUnknowns], tangent[kVekUnknowns];
      // Both points of a single step may lie on the border while the blend between them bulges
      // inwards, so the middle is measured as well.
      if (last == 1 && EvalBetween(track[0], track[1], 0.5, middle, tangent))
        farthest = std::max(farthest, border == domain_.GetMin(c) ? middle[c] - border : border - middle[c]);
      // Within the tolerance the track runs along the border and its depth stays 0. Beyond it, the
      // speed turns the parameter into a length.
      if (farthest > tolerance_.Epsg()) depth = farthest * speeds[c];
      // A track along the border that does not span the support is a mere touch, even at a seam.
      // Others that stay shallow are one unless the blend can go on over a seam at the nearer end.
      if (depth <= resolution && ((depth == 0 && !isWhole()) || !isSeam(c, measure(0) <= measure(last) ? 0 : last)))
        return std::max(resolution, kTouch * std::sqrt(8 * std::max(depth, kOff * resolution) * GetReach()));
    }
  return resolution;
}

VekBlendRest VekConnectComputer::FindRest(const VekMathSetOfPointsND& track) const {
  const Contacts first = GetContacts(track[0]);
  double farthest[3] = {0, 0, 0};
  // Measured from the first place, so that a closed track does not seem to rest. The loop ends
  // once the first two contacts have both moved.
  for (int k = 1; k < track.GetNumberOfPoints() && std::min(farthest[0], farthest[1]) <= factory_->GetResolution();
       ++k) {
    const Contacts contacts = GetContacts(track[k]);
    for (size_t i = 0; i < contacts.size(); ++i) farthest[i] = std::max(farthest[i], contacts[i].DistanceTo(first[i]));
  }
  // A support that is a point has a contact that cannot move, so that is not reported as rest.
  if (!supports_[0].point && farthest[0] <= factory_->GetResolution()) return VekBlendFirstRests;
  if (farthest[1] <= factory_->GetResolution()) return VekBlendSecondRests;
  return VekBlendRegular;
}

bool VekConnectComputer::IsSolution(const double* x) const {
  double f[kVekUnknowns], norm;
  system_->Eval(x, f);
  return system_->IsNull(x, f, norm, nullptr);
}

void VekConnectComputer::Widen(VekMathIntervalND& box, const double* x) {
  for (int k = 0; k < box.GetDimension(); ++k)
    box.SetMin(k, std::min(box.GetMin(k), x[k])), box.SetMax(k, std::max(box.GetMax(k), x[k]));
}

bool VekConnectComputer::IsAnyMarked() const {
  return std::any_of(supports_, supports_ + GetNumberOfSupports(),
                     [](const VekConnectSupport& support) { return support.marked != 0; });
}

void VekConnectComputer::WithAttributes(const std::function<void(const VekMathAttrList&)>& march) const {
  // The attributes live on this stack, and the list points to them. `march` must be done with the
  // list when it returns.
  VekMathAttrString singularity("VekMathSingularity", 1), withVectors("WithVectors", 1);
  VekMathAttrString keepGoodHalf("VekMathAcceptNonCompleteSetStrong", 1);
  // One group of unknowns for each support, in their order, one for each spine, and one for the rest.
  int groups[VekBlendSides::kMost + 1], count = 0, supports = 0;
  for (int i = 0; i < sides_.GetNumber(); ++i) {
    // Sides without parameters form no group. A surface, a point, a spine and one more unknown
    // give the groups 2, 1, 1, of which `supports` counts one.
    if (sides_[i].GetNumberOfParams() > 0) groups[count++] = sides_[i].GetNumberOfParams();
    if (i < GetNumberOfSupports()) supports = count;
  }
  if (sides_.GetNumberOfParams() < dimension_) groups[count++] = dimension_ - sides_.GetNumberOfParams();
  VekMathAttrDecomposition decomposition(count, groups);
  VekMathAttrMultipleDomain multipleDomain(count, groups, supports, extendedDomain_);
  double distortions[kVekUnknowns];
  FindLengths(distortions);
  VekMathAttrDoubleArray distortion("VekMathParamDistortion", dimension_, distortions);
  double sag, leastStep, largestStep;
  DefaultAttrRepartition(sag, leastStep, largestStep);
  VekMathAttrRepartition repartition(sag, leastStep, largestStep);
  VekMathAttrList attributes;
  for (VekMathAttribute* attribute :
       {static_cast<VekMathAttribute*>(&singularity), static_cast<VekMathAttribute*>(&withVectors),
        static_cast<VekMathAttribute*>(&keepGoodHalf), static_cast<VekMathAttribute*>(&decomposition),
        static_cast<VekMathAttribute*>(&distortion), static_cast<VekMathAttribute*>(&repartition)})
    attributes.AddAttribute(attribute);
  if (IsAnyMarked()) attributes.AddAttribute(multipleDomain);
  march(attributes);
}

void VekConnectComputer::DefaultAttrRepartition(double& sag, double& leastStep, double& largestStep) const {
  // Read at the first call and then kept. Each digit makes the steps and the sag ten times finer.
  static const int digits = VekSwitchInteger("VekConnectPrecision");
  double lengths[kVekUnknowns], width = 0;
  FindLengths(lengths);
  // A radius that is an unknown may have any size: only places count.
  const int places = sides_.GetNumberOfParams();
  for (int k = 0; k < places; ++k) width += domain_.GetInterval(k).Length() * lengths[k];
  // A step must not lead from a start past the point that the blend shall end in.
  const int given = sides_.GetParam(GetNumberOfSupports());
  double point[kVekUnknowns] = {};
  if (pointingPoint_) std::copy_n(pointingPoint_, given, point), sides_.ToSides(point);
  for (int k = 0; pointingPoint_ && k < starts_.GetNumberOfPoints(); ++k) {
    // Adds up the ways in the single unknowns, scaled to lengths. The nearest start limits the
    // width, and by it the largest step.
    double way = 0;
    for (int c = 0; c < given; ++c) way += std::fabs(starts_[k][c] - point[c]) * lengths[c];
    width = std::min(width, way);
  }
  const double factor = std::pow(10., -digits), resolution = tolerance_.Resolution();
  // With a resolution of 0.001 and no extra digits, the sag is 0.03 and the least step 0.0001.
  sag = 30 * resolution * factor, leastStep = 0.1 * resolution * factor;
  largestStep = 0.1 * (width / places + tolerance_.Scale()) * factor;
}

// Where a spine, or the law of a size along it, has a corner, so has the blend: each stretch between them is marched
// apart, from where the last one ended.
void VekConnectComputer::March(const VekMathSetOfPointsND& starts) {
  const double aside = kBesideCorner * tolerance_.Epsg();
  const VekMathIntervalND whole = domain_, extended = extendedDomain_;
  std::vector<VekMathIntervalND> parts = {whole}, extendedParts = {extended};
  // Both lists are cut by the same corners and must match index for index, since a part is marched
  // with the extended part of the same number.
  for (int i = GetNumberOfSupports(); i < sides_.GetNumber(); ++i)
    CutAtKinks(i, aside, parts), CutAtKinks(i, aside, extendedParts);
  if (parts.size() == 1) return MarchInPart(starts);
  std::vector<std::vector<double>> stretches;
  for (int i = GetNumberOfSupports(); i < sides_.GetNumber(); ++i) stretches.push_back(CutAtKinks(i, aside));
  VekMathSetOfPointsND left(dimension_);
  for (int k = 0; k < starts.GetNumberOfPoints(); ++k) AddOffCorners(starts[k], stretches, left);
  // The places on both sides of a corner are closer together than a start may lie off its part.
  const auto findPart = [&](const double* x) {
    // Tries the narrow distance first. With an Epsg of 0.001 the places beside a corner are 0.0002
    // apart, so the wide one alone could choose the wrong part. A start that fits none gets a
    // number past the end and is not marched.
    for (const double beyond : {0.1 * aside, tolerance_.Epsg()})
      for (size_t part = 0; part < parts.size(); ++part)
        if (parts[part].ContainsPoint(x, beyond)) return part;
    return parts.size();
  };
  std::vector<size_t> owners;  // the parts in which the places that are left lie
  // A march may leave starts behind corners, for parts that had their turn already. So the parts
  // are gone through until a round finds nothing to march.
  for (bool isNew = true; isNew;) {
    isNew = false;
    for (size_t part = 0; part < parts.size(); ++part) {
      // Gives owners to the places that were appended since; both lists must keep the same order
      // and length.
      for (int k = static_cast<int>(owners.size()); k < left.GetNumberOfPoints(); ++k)
        owners.push_back(findPart(left[k]));
      if (std::find(owners.begin(), owners.end(), part) == owners.end()) continue;
      VekMathSetOfPointsND here(dimension_);
      // Runs backwards, because removing a place shifts those behind it.
      for (int k = left.GetNumberOfPoints() - 1; k >= 0; --k)
        if (owners[size_t(k)] == part) here.AddPoint(left[k]), left.RemovePoint(k), owners.erase(owners.begin() + k);
      const size_t known = tracks_.size();
      // The march reads its domain from these members, so they are narrowed for it and restored
      // before the corners are judged against the whole.
      domain_ = parts[part], extendedDomain_ = extendedParts[part];
      MarchInPart(here);
      domain_ = whole, extendedDomain_ = extended;
      LeaveCorners(known, whole, left);
      isNew = true;
    }
  }
}

// Appends the start. One at a corner, or too close to it for a step, is replaced by those on both sides of the corner.
void VekConnectComputer::AddOffCorners(const double* x, const std::vector<std::vector<double>>& stretches,
                                       VekMathSetOfPointsND& starts) const {
  const double aside = kBesideCorner * tolerance_.Epsg(), close = std::max(aside, GetCornerRoom());
  for (int side = GetNumberOfSupports(); side < sides_.GetNumber(); ++side) {
    const int param = sides_.GetParam(side);
    const std::vector<double>& ends = stretches[size_t(side - GetNumberOfSupports())];
    // Inner ends come in pairs, one before and one behind each corner: in 0, 4.9, 5.1, 10 they are
    // at 1 and 2. The step of two passes over the stretches between corners.
    for (size_t k = 1; k + 1 < ends.size(); k += 2) {
      if (x[param] < ends[k] - close || x[param] > ends[k + 1] + close) continue;
      // A side on which no section is found adds nothing. The start itself is given up in any
      // case.
      for (const double value : {ends[k], ends[k + 1]}) AddAlongSpine(x, param, value, starts);
      return;
    }
  }
  starts.AddPoint(x);
}

bool VekConnectComputer::AddAlongSpine(const double* x, int param, double value, VekMathSetOfPointsND& starts) const {
  double normal[kVekUnknowns] = {}, there[kVekUnknowns];
  // With this normal the plane is x[param] - value = 0, so the spine is held at the value and the
  // other unknowns are solved for, from x as the first guess.
  normal[param] = 1;
  std::copy_n(x, dimension_, there);
  if (system_->SolveSafeOnHyperPlane(domain_, normal, -value, there) != VekMathOK) return false;
  starts.AddPoint(there);
  return true;
}

// Appends the section behind the corner of a spine before which a track ends. Where a support has a crease there, too,
// there may be none right behind the corner, and only a place farther off leads to the next one.
bool VekConnectComputer::AddBehindCorner(const VekBlendTrack& track, bool atEnd, VekMathSetOfPointsND& starts) const {
  double x[kVekUnknowns], way[kVekUnknowns];
  track.points->GetPointWithVector(atEnd ? track.points->GetNumberOfPoints() - 1 : 0, x, way);
  for (int side = GetNumberOfSupports(); side < sides_.GetNumber(); ++side) {
    const int param = sides_.GetParam(side);
    // The sense leads out of the track: with a rising parameter it is 1 at the end and -1 at the
    // start. Twice the distance from the corner reaches the place just as far behind it.
    const double sense = (way[param] > 0) == atEnd ? 1 : -1, step = sense * 2 * kBesideCorner * tolerance_.Epsg();
    if (IsAtCorner(x, tolerance_.Epsg()) && AddAlongSpine(x, param, x[param] + step, starts)) return true;
    if (way[param] == 0) continue;
    double there[kVekUnknowns];
    // Follows the tangent, scaled so that the parameter of the spine changes by twice the room of
    // a crease. That is why a way of zero along the spine is passed over.
    for (int c = 0; c < dimension_; ++c) there[c] = x[c] + way[c] * (sense * 2 * GetCreaseRoom() / way[param]);
    if (AddAlongSpine(there, param, there[param], starts)) return true;
  }
  return false;
}

// Whether a spine, or the law of a size along it, has a corner so near.
bool VekConnectComputer::IsAtCorner(const double* x, double near) const {
  for (int side = GetNumberOfSupports(); side < sides_.GetNumber(); ++side)
    for (const double kink : FindKinks(side))
      if (std::fabs(x[sides_.GetParam(side)] - kink) <= near) return true;
  return false;
}

// Where a track ends before a corner, appends the place behind the corner as a start.
void VekConnectComputer::LeaveCorners(size_t firstTrack, const VekMathIntervalND& whole, VekMathSetOfPointsND& starts) {
  for (size_t i = firstTrack; i < tracks_.size(); ++i)
    for (const bool atEnd : {false, true}) {
      VekBlendTrack& track = tracks_[i];
      // A reference, so that the new reason below is stored in the track.
      int& diagnostic = atEnd ? track.endDiagnostic : track.startDiagnostic;
      const double* const x = track.GetEnd(atEnd);
      const bool isLost = diagnostic == VekMathStopInsideDomain && IsAtCorner(x, GetCreaseRoom());
      if (diagnostic != VekMathStopByDomain && !isLost) continue;
      const auto isOnBorder = [&](int k) {
        // Compared with the whole domain, not with the part: an end on its border is a real one
        // and stays as it is.
        return std::min(x[k] - whole.GetMin(k), whole.GetMax(k) - x[k]) <= tolerance_.Epsg();
      };
      bool isInside = true;
      for (int k = 0; k < dimension_; ++k) isInside = isInside && !isOnBorder(k);
      if (!isInside) continue;
      diagnostic = VekMathStopBySingularPoint;  // no support ends there
      AddBehindCorner(track, atEnd, starts);
    }
}

// The equation may exclude one side of a boundary. Starts that lie on the same sides of all boundaries are marched
// together.
void VekConnectComputer::MarchInPart(const VekMathSetOfPointsND& starts) {
  VekMathSetOfPointsND left(dimension_);
  // Starts of other parts, or outside the domain, are dropped here without a message.
  for (int k = 0; k < starts.GetNumberOfPoints(); ++k)
    if (domain_.ContainsPoint(starts[k], tolerance_.Epsg())) left.AddPoint(starts[k]);
  while (left.GetNumberOfPoints() > 0) {
    VekMathSetOfPointsND together(dimension_), others(dimension_);
    // Sets the state of the equation for the march that follows, so it has to be called anew for
    // each group.
    system_->KeepSides(left[0]);
    // The first start belongs to its own group whatever the equation says. So each round takes at
    // least one, and the loop ends.
    for (int k = 0; k < left.GetNumberOfPoints(); ++k)
      (k == 0 || system_->IsOnKeptSides(left[k]) ? together : others).AddPoint(left[k]);
    MarchTogether(together);
    left = others;
  }
}

void VekConnectComputer::MarchTogether(const VekMathSetOfPointsND& starts) {
  using Track = VekMathSetOfPointsNDWithVectors;
  const KeptTable table(*this);
  std::vector<size_t> places;
  for (int k = 0; k < starts.GetNumberOfPoints(); ++k) {
    // The solver is told of known tracks, so that it need not find them again. For a start that
    // solves the equation, those that hold it suffice; any other may move, and then all are
    // passed.
    if (IsSolution(starts[k])) {
      table->VisitHolding(starts[k], [&](size_t i) { places.push_back(i); });
      continue;
    }
    places.resize(tracks_.size());  // it moves, perhaps onto any of them
    std::iota(places.begin(), places.end(), 0);
    break;
  }
  // Several starts may lie on one track, which must be passed just once.
  std::sort(places.begin(), places.end());
  places.erase(std::unique(places.begin(), places.end()), places.end());
  std::vector<Track*> near;
  for (const size_t i : places) {
    Track* const track = tracks_[i].points.get();
    // A track that ends before a corner would seem to hold the start behind it.
    if (domain_.ContainsPoint((*track)[track->GetNumberOfPoints() / 2], tolerance_.Epsg())) near.push_back(track);
  }
  const int known = static_cast<int>(near.size());
  int tracks = known;
  // The call takes over this array and the number and hands both back with the new tracks behind
  // the known ones.
  Track** found = new Track*[near.size()]();
  std::copy(near.begin(), near.end(), found);
  std::vector<std::unique_ptr<Track>> marched;
  const auto takeOver = [&] {
    // The tracks before `known` still belong to tracks_; taking them over as well would free them
    // twice.
    for (int i = known; i < tracks; ++i) marched.emplace_back(found[i]);
    delete[] found;
  };
  try {
    WithAttributes([&](const VekMathAttrList& attributes) {
      system_->SolveMoreSolutions(domain_, tracks, starts.GetNumberOfPoints(), starts, found, &attributes);
    });
  } catch (...) {
    // Tracks that were made before the failure have to be freed, too.
    takeOver();
    throw;
  }
  takeOver();
  VekRequireWholeMarch(*system_);

  // With a start and an end given, one of several tracks is meant, and it has to hold the start.
  const bool mustHoldStart = HasInputInit() && pointingPoint_ && marched.size() > 1;
  for (size_t i = 0; i < marched.size(); ++i) {
    if (!marched[i] || marched[i]->GetNumberOfPoints() < 2 || !CheckLength(*marched[i])) continue;
    if (mustHoldStart && !marched[i]->IsContaining(starts[0], tolerance_.Epsg())) continue;
    CompleteAtCreases(*marched[i]);
    if (IsKnown(*marched[i])) continue;
    VekBlendTrack track;
    // Must come before the points are moved out of the list.
    track.rest = FindRest(*marched[i]);
    track.points = std::move(marched[i]);
    // The solver counts the known tracks first. Rejected ones keep their numbers, so the index in
    // `marched` can be used as it is.
    system_->GetStartEndDiagnosticsOfSol(known + static_cast<int>(i), track.startDiagnostic, track.endDiagnostic);
    const auto explain = [&](int diagnostic, int point) {
      return diagnostic == VekMathStopByUserConstraint ? system_->GetEndCode((*track.points)[point]) : 0;
    };
    track.startCode = explain(track.startDiagnostic, 0);
    track.endCode = explain(track.endDiagnostic, track.points->GetNumberOfPoints() - 1);
    tracks_.push_back(std::move(track));
  }
}

const double* VekConnectComputer::KeepInnerStart(const VekBlendTrack& track, const VekMathSetOfPointsND& places) {
  // The first place on the track is recorded as found by the search. The pointer leads into
  // `places` and is good while these do not change; null means that none lies on the track.
  for (int k = 0; k < places.GetNumberOfPoints(); ++k) {
    if (!track.points->IsContaining(places[k], tolerance_.Epsg())) continue;
    computedInits_[kByResearch - kByContinuation].AddPoint(places[k]);
    return places[k];
  }
  return nullptr;
}

bool VekConnectComputer::MarchOn(VekBlendTrack& track, bool atEnd) {
  VekMathSetOfPointsNDWithVectors& points = *track.points;
  const int last = points.GetNumberOfPoints() - 1;
  double x[kVekUnknowns], way[kVekUnknowns];
  points.GetPointWithVector(atEnd ? last : 0, x, way);
  // The march has to lead away from the track, while the tangent at its first point leads into it.
  if (!atEnd) std::transform(way, way + dimension_, way, std::negate<>());
  // The middle point decides on which sides of the boundaries the march stays.
  system_->KeepSides(points[last / 2]);
  // On a closed track the march ends at the other end.
  VekMathSetOfPointsND none(dimension_), otherEnd(dimension_);
  otherEnd.AddPoint(points[atEnd ? 0 : last]);
  VekMathSetOfPointsNDWithVectors found(dimension_);
  bool isFound = false;
  system_->SetEndPoints(otherEnd, 0);
  WithAttributes([&](const VekMathAttrList& attributes) {
    isFound = system_->Solve(domain_, x, way, found, &attributes) == VekMathOK;
  });
  // The system is shared with later marches, which must not stop at this end.
  system_->SetEndPoints(none, 0);
  VekRequireWholeMarch(*system_);
  // Nothing has been changed in the track up to here, so it stays as it was when this fails.
  if (!isFound || !CheckLength(found)) return false;
  if (atEnd) {
    // From the second point on, as the first repeats the end that the march began from.
    points.AddSet(found, 1);
  } else {
    // The new piece runs away from the old start. It is turned round to lead into it, and the old
    // points follow without their first.
    found.AutoInvert();
    found.AddSet(points, 1);
    points = found;
  }
  (atEnd ? track.endDiagnostic : track.startDiagnostic) = system_->GetDiagnostic();
  return true;
}

// Only the outermost two boundaries of constant u, or v, on a support end its matter.
bool VekConnectComputer::IsExtrapolationAllowed(int track, const double* point) const {
  static const int ignoresMatter = VekSwitchInteger("VekConnectForceMatterSide");
  if (!boundaries_ || !point || ignoresMatter) return true;
  struct Line {
    int support, iso;
    double value;
  };
  const auto locate = [](const VekConnectSmoothBoundaryData& data) -> std::optional<Line> {
    // Boundaries that are not lines of constant u or v give nothing here, and their crossings do
    // not forbid anything.
    const auto* const line = dynamic_cast<const VekPLine*>(data.boundary);
    if (!line || line->GetIsoParameter() == 0) return std::nullopt;
    VekSurParam start;
    line->GetStartPoint(start);
    const bool isU = line->GetIsoParameter() == VekIsoU;
    return Line{data.support, line->GetIsoParameter(), isU ? start.GetParamU() : start.GetParamV()};
  };
  for (const VekBlendCrossing& crossing : tracks_[static_cast<size_t>(track)].crossings) {
    const VekConnectSmoothBoundaryData& data = *(*boundaries_)[static_cast<size_t>(crossing.boundary)];
    const std::optional<Line> line = locate(data);
    if (!line) continue;
    bool isLowest = true, isHighest = true;
    // Compares lines on the same support and in the same direction. Of u = 0, 3 and 10, the lines
    // at 0 and 10 are outermost, and a crossing at 3 is passed over.
    for (const auto& other : *boundaries_) {
      const std::optional<Line> beside = locate(*other);
      if (!beside || beside->support != line->support || beside->iso != line->iso) continue;
      isLowest = isLowest && beside->value >= line->value, isHighest = isHighest && beside->value <= line->value;
    }
    if (!isLowest && !isHighest) continue;
    VekSurParam place;
    VekMathVector2D along;
    data.boundary->EvalUV(data.GetLimits().GetLow(), VekCrvEvalCommand::EvalUpToFirstDerivative, &place, &along);
    const int column = layout_.contacts[data.support].param;
    const double du = point[column] - crossing.point[size_t(column)],
                 dv = point[column + 1] - crossing.point[size_t(column) + 1];
    // Positive to the right of the boundary, or to its left if the orientation is negative. With a
    // direction of (0, 1), a place at du = 2 gives 2, and one at du = -2 gives -2 and is refused.
    const double inside = (data.orientation < 0 ? -1 : 1) * (along.GetY() * du - along.GetX() * dv);
    // A place closer to the crossing than the tolerance is refused as well, since it does not show
    // a side.
    if (inside < -tolerance_.Epsg() || du * du + dv * dv < tolerance_.SquareEpsg()) return false;
  }
  return true;
}
