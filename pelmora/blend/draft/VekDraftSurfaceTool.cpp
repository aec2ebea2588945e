/*
 * Holds the data of a draft, lengthens it on demand and samples it into rows for a surface.
 * ExtendTo moves the limits, tries growth of the profile on copies first and has the added piece
 * analysed before it is accepted. GetResultData then marks the places where the profile changes
 * its formula, divides the draft into stretches between them and turns each sampled ruling into a
 * point on the lower and one on the upper border, with two derivatives. SetEnd bends the rulings
 * near an end and takes effect at the next GetResultData.
 */
#include "pelmora/blend/VekDraftSurfaceTool.h"

#include <algorithm>
#include <cmath>

#include "VekCloneManager.h"
#include "VekConic.h"
#include "VekCrvContAnalysis.h"
#include "VekCurve.h"
#include "VekDraftCrvCx2.h"
#include "VekDraftSurface.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekGeoFactory.h"
#include "VekLaw.h"
#include "VekMathCircle.h"
#include "VekPConic.h"
#include "VekPCurve.h"
#include "VekReachOverKink.h"
#include "VekTemporary.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekExtrapolCurve.h"
#include "pelmora/framework/VekRaiseInput.h"
#include "pelmora/framework/VekRaiseIntern.h"

using Number = VekJet<double, 2>;
using Place = VekJet3<double, 2>;

// Describes a draft of constant angle. The stops may be null; otherwise they are counted from 1,
// and each that lies between the limits gets a row of its own.
VekDraftSurfaceTool::VekDraftSurfaceTool(VekSoftwareConfiguration*, VekCurve* profile, const double ends[2],
                                         const double direction[3], double angle, double length1, double length2,
                                         const VekListPtrVekCrvParam* stops) {
  draft_.neutral = profile, draft_.limits = VekCrvLimits(ends[0], ends[1], profile->GetParamReference());
  std::copy_n(direction, 3, draft_.pulling);
  draft_.angle = angle, draft_.height1 = length1, draft_.height2 = length2, draft_.orientation = 1;
  for (int i = 1; stops && i <= stops->Size(); ++i) draft_.criticalParams.Append((*stops)[i]->GetParam());
}

VekDraftSurfaceTool::VekDraftSurfaceTool(VekSoftwareConfiguration* configuration, VekCurve* profile,
                                         const double ends[2], VekEdgeCurve* edge, VekPCurve* onSupport,
                                         const double direction[3], VekLaw* angle, VekLaw* mapping, double length1,
                                         double length2, unsigned char orientation, double constantAngle,
                                         const VekListPtrVekCrvParam* stops)
    : VekDraftSurfaceTool(configuration, profile, ends, direction, constantAngle, length1, length2, stops) {
  // The constructor above has set the orientation to 1, so the caller's value must be put in after
  // it.
  draft_.edge = edge, draft_.pcurve = onSupport, draft_.orientation = orientation;
  double least, most;
  if (!angle) return;
  angle->GetValueRange(least, most);
  // A law that hardly varies is replaced by its least value, and the mapping is dropped with it.
  // Without a law the constant angle stays.
  if (most - least < profile->GetToleranceObject().AngleEpsilon())
    draft_.angle = least;
  else
    draft_.angleLaw = angle, draft_.secondLaw = mapping;
}

// Stores a change of the rulings that is full at one end and fades out over the given length in
// parameters. The end counts by parameter, 0 for the low one, and its place is taken from the
// limits of this moment. If the draft grows later, the change stays full beyond that place.
void VekDraftSurfaceTool::SetEnd(int end, const VekMathVector& shift, const VekMathVector& turn, double over) {
  if (end != 0 && end != 1) VekRaiseInput(VekGeoOpeInputError::InvalidArgument, "end", "VekDraftSurfaceTool::SetEnd");
  draft_.ends[end] = {shift, turn, end == 0 ? draft_.limits.GetLowParam() : draft_.limits.GetHighParam(), over};
}

// Circles and ellipses are complete, wherever they begin and end. Returns the parameter of a turn, 0 for other curves.
static double GetPeriod(const VekCurve& profile) {
  if (const auto* const conic = dynamic_cast<const VekConic*>(&profile)) return conic->GetPeriod();
  if (const auto* const conic = dynamic_cast<const VekPConic*>(&profile)) return conic->GetPeriod();
  // Curves of other classes may still have the shape of a circle, which shows only in their
  // mathematical form.
  const std::unique_ptr<const VekMathCurve> shape(profile.CreateMathCurve());
  const auto* const circle = dynamic_cast<const VekMathCircle*>(shape.get());
  return circle ? circle->GetPeriod() : 0;
}

// A closed conic never has to grow, even where the parameter leaves its limits.
static bool MustGrow(const VekCurve& profile, double t) {
  return !profile.GetMaxLimits().IsContaining(profile.CreateParam(t)) && GetPeriod(profile) == 0;
}

// Makes the draft longer, and its profile where that ends before. Returns false when there is no draft, or the profile
// cannot grow so far, unless the draft may end with it.
static bool Lengthen(VekSimpleDraftSurfaceCreationData& draft, double t, VekSoftwareConfiguration* configuration,
                     bool orToTheEnd) {
  VekCurve* const profile = draft.neutral;
  const VekCrvLimits former = draft.limits;
  // The parameter must lie outside the limits, which ExtendTo has checked. Otherwise each value up
  // to the high limit would count as growth at the low end.
  const int sense = t > former.GetHighParam() ? 1 : -1;
  // Asked anew at each call, because the extrapolation below moves the end of the profile.
  const auto getEnd = [&] { return sense > 0 ? profile->GetMaxLimits().GetHigh() : profile->GetMaxLimits().GetLow(); };
  const VekTolerance& tolerance = profile->GetToleranceObject();
  if (MustGrow(*profile, t)) {
    const double missing = sense * (t - getEnd().GetParam());
    // A profile that belongs to an edge is grown through the edge. So the starting place has to be
    // translated to the edge, and the direction turned where both run against each other.
    VekCurve* const guide = draft.edge ? static_cast<VekCurve*>(draft.edge) : profile;
    VekCrvParam from = getEnd();
    if (draft.edge) draft.edge->GetEquivalentParam(getEnd(), profile, draft.edge, from);
    const int along = draft.edge ? draft.edge->GetOrientation(profile) : 1;
    // The extrapolation wants a length, not a parameter: 2 missing at a speed of 3 make 6. The
    // resolution on top keeps rounding from leaving the profile just short of the goal.
    const double length = missing * VekExtrapolCurve::GetSpeedBeyond(*profile, sense > 0) + tolerance.Resolution();
    VekExtrapolCurve(profile->GetFactory(), guide, from, length, static_cast<short>(along * sense), configuration)
        .Run();
    // The speed beyond the end may change on the way, so the profile may still be too short. Then
    // either the attempt fails or the draft ends where the profile does.
    if (sense * (t - getEnd().GetParam()) > 0) {
      if (!orToTheEnd) return false;
      t = getEnd().GetParam();
      // The draft already reached the end that came out, so there is no piece left to analyse.
      if (former.IsContaining(getEnd())) return true;
    }
  }
  // For the analysis the limits cover only the new piece. A fault in it is then not mixed up with
  // the areas of the old draft.
  draft.limits = sense > 0 ? VekCrvLimits(former.GetHigh(), profile->CreateParam(t))
                           : VekCrvLimits(profile->CreateParam(t), former.GetLow());
  VekDraftCrvCx2 analysis(profile->GetFactory(), configuration, draft);
  analysis.SetOnlyDraftableTest(0);
  analysis.SetCriticalPointOption(0, nullptr);
  analysis.Run();
  double lengths[2];
  VekCrvParam ends[2];
  analysis.GetMaxLength(lengths[0], lengths[1]);
  analysis.GetValidArea(1, ends[0], ends[1], nullptr, nullptr, nullptr, nullptr);
  // The new piece is accepted only as one valid area from end to end, in which the rulings reach
  // both heights. With a height2 of 10, a greatest length of 8 is refused. The lower length counts
  // downwards, hence the opposite comparison.
  const bool isSound = analysis.GetNumberOfValidAreas() == 1 && ends[0] == draft.limits.GetLow() &&
                       ends[1] == draft.limits.GetHigh() && lengths[0] <= draft.height1 + tolerance.Resolution() &&
                       lengths[1] >= draft.height2 - tolerance.Resolution();
  // The old limits come back in either case, so a refusal leaves them as they were. A profile that
  // has grown stays grown, which is why ExtendTo makes a trial first.
  draft.limits = former;
  if (isSound) draft.limits.AddInside(profile->CreateParam(t));
  return isSound;
}

// Tries the same on copies of everything that would grow.
static bool CanLengthen(const VekSimpleDraftSurfaceCreationData& draft, double t,
                        VekSoftwareConfiguration* configuration, bool orToTheEnd) {
  std::vector<const VekGeometry*> originals;
  const auto add = [&](const VekGeometry* original) {
    // The profile may also be a member of the edge, and several curves may lie on one surface.
    // Each must have a single copy, or the copies would no longer hang together.
    if (original && std::find(originals.begin(), originals.end(), original) == originals.end())
      originals.push_back(original);
  };
  const auto addCurve = [&](const VekCurve* curve) {
    if (const auto* const onSurface = dynamic_cast<const VekPCurve*>(curve)) add(onSurface->GetSurface());
    add(curve);
  };
  for (const VekCurve* member = draft.edge ? draft.edge->GetNextCurve(nullptr) : nullptr; member;
       member = draft.edge->GetNextCurve(member))
    addCurve(member);
  addCurve(draft.pcurve), addCurve(draft.neutral), add(draft.edge);
  VekGeoFactory* const aside = draft.neutral->GetFactory()->GetImplicitFactory();
  VekCloneManager clones(aside, VekCloneManagerDuplicate, configuration);
  for (const VekGeometry* const original : originals) clones.Add(original);
  clones.Run();
  // Holds the copies until Lengthen has returned, since the copied data only points at them.
  std::vector<VekTemporary<VekGeometry>> images;
  for (const VekGeometry* const original : originals) images.emplace_back(clones.ReadImage(original));
  VekSimpleDraftSurfaceCreationData copy = draft;
  copy.neutral = static_cast<VekCurve*>(clones.ReadImage(draft.neutral));
  if (draft.pcurve) copy.pcurve = static_cast<VekPCurve*>(clones.ReadImage(draft.pcurve));
  if (draft.edge) copy.edge = static_cast<VekEdgeCurve*>(clones.ReadImage(draft.edge));
  // The limits are made anew from the plain numbers, so that their parameters belong to the copied
  // profile and not to the original.
  copy.limits = VekCrvLimits(copy.neutral->CreateParam(draft.limits.GetLowParam()),
                             copy.neutral->CreateParam(draft.limits.GetHighParam()));
  return Lengthen(copy, t, configuration, orToTheEnd);
}

// Returns true without a change where the draft already covers the place; it is never made
// shorter. On failure the limits stay as they were.
bool VekDraftSurfaceTool::ExtendTo(double t, VekSoftwareConfiguration* configuration, bool orToTheEnd) {
  if (VekReportMissing(draft_.neutral)) return false;
  // With a turn of 360 and limits of 30 and 100, the goal is held between -260 and 390, so the
  // draft never covers more than one turn.
  if (const double turn = GetPeriod(*draft_.neutral); turn > 0)  // once round it the draft is closed
    t = std::clamp(t, draft_.limits.GetHighParam() - turn, draft_.limits.GetLowParam() + turn);
  const VekCrvParam wanted = draft_.neutral->CreateParam(t);
  if (draft_.limits.IsContaining(wanted)) return true;
  // The trial is needed only where curves would grow, because that cannot be undone. Where the
  // profile is long enough, Lengthen puts the limits back by itself.
  if (MustGrow(*draft_.neutral, t) && !CanLengthen(draft_, t, configuration, orToTheEnd)) return false;
  return Lengthen(draft_, t, configuration, orToTheEnd);
}

// The share carries its derivatives along, so they reach those of the shifted place without
// further formulas.
static Place Add(const Place& to, const VekMathVector& change, const Number& share) {
  return to + Place(share * change[0], share * change[1], share * change[2]);
}

// A row of the draft, or a joint over which a patch leads that reaches so far before and behind it.
struct Mark {
  // A reach of 0 on both sides stands for a plain row at t.
  double t, reach[2] = {0, 0};
};

// Where a line goes over smoothly into an arc, a row has the bend of one of them. On the other side the draft would
// bend nearly twice as much as the arc. So one patch leads over the joint, but for corners. The longer it is, the less
// it bends, and most evenly where it reaches farther to the side that bends more, whatever the speeds of both.
static Mark MarkJoint(const VekDraftRulings& rulings, const VekSimpleDraftSurfaceCreationData& draft, double t) {
  constexpr double kLeastCorner = 0.01, kHair = 1e-8, kLess = 0.7;  // radians; of the draft; of the farther reach
  constexpr double kForwards = 3;                                   // times the way by which a border leaps
  constexpr double kMostOff = 0.05, kSlip = 0.5;  // in resolutions: off the draft; along it, which shows in parameters
  const double resolution = draft.neutral->GetToleranceObject().Resolution();
  const double length = draft.limits.GetHighParam() - draft.limits.GetLowParam(), hair = kHair * length;
  // The joint is looked at from a hair before and a hair behind it. Close to a limit one of these
  // places would lie outside the draft, so a plain row must do.
  if (t - hair <= draft.limits.GetLowParam() || t + hair >= draft.limits.GetHighParam()) return {t};
  if (!(rulings.EvalRoom(t - hair) > 0 && rulings.EvalRoom(t + hair) > 0)) return {t};
  const VekRuling sides[] = {rulings.Expand(t - hair), rulings.Expand(t + hair)};
  const auto take = [](const Place& place, int order) {
    // The jet holds Taylor coefficients, in which the second derivative is halved. For 3 * t * t
    // the coefficient is 3 and the derivative 6.
    const int k = VekJetIndex(order, 0);
    return VekMathVector(place.x[0].c[k], place.x[1].c[k], place.x[2].c[k]) * (order == 2 ? 2. : 1.);
  };
  const VekMathVector before = take(sides[0].point, 1), behind = take(sides[1].point, 1);
  const bool standsStill = std::min(before.Norm(), behind.Norm()) * length <= resolution;
  // The cross product divided by the dot product is the tangent of the angle between both
  // directions. Written as a negation, the test also takes a profile that turns back, with a
  // negative dot product, for a corner.
  if (standsStill || !((before ^ behind).Norm() <= kLeastCorner * (before * behind))) return {t};
  VekMathVector normal = (before + behind) ^ take(sides[0].direction, 0);
  normal.Normalize();
  double reach = length, least = 0;
  // Both borders and the profile itself are measured, and the most demanding of the three decides.
  for (const double height : {draft.height1, 0., draft.height2}) {
    const auto change = [&](int order) {
      return take(sides[1].point, order) - take(sides[0].point, order) +
             (take(sides[1].direction, order) - take(sides[0].direction, order)) * height;
    };
    const VekMathVector leap = change(0), kink = change(1), jump = change(2);
    // Rulings turn at a slight kink. The border there must not run back for it.
    const auto getSpeed = [&](const VekRuling& side) {
      return (take(side.point, 1) + take(side.direction, 1) * height).Norm();
    };
    const double speed = std::min(getSpeed(sides[0]), getSpeed(sides[1]));
    // Where a border leaps back by 0.002 at a speed of 1, the patch must reach at least 0.006 to
    // each side in parameters, so that the border still advances on balance.
    if (speed > 0) least = std::max(least, kForwards * leap.Norm() / speed);
    // Differences across the draft change its shape and get the narrow tolerance. Those along it
    // only shift parameters, so ten times as much is allowed.
    const double off[] = {std::fabs(kink * normal), std::fabs(jump * normal)};
    const double slip[] = {(kink ^ normal).Norm(), (jump ^ normal).Norm()};
    reach = std::min({reach, VekGetReachOverKink(off[0], off[1], kMostOff * resolution),
                      VekGetReachOverKink(slip[0], slip[1], kSlip * resolution)});
  }
  // The least reach wins over the tolerances, since a border that runs back is worse than a slight
  // deviation.
  reach = std::max(reach, least);
  // The second derivative across the draft divided by the squared speed is the bend, independent
  // of how fast the parameter runs.
  const double bends[] = {std::fabs(take(sides[0].point, 2) * normal) / before.SquareNorm(),
                          std::fabs(take(sides[1].point, 2) * normal) / behind.SquareNorm()};
  return {t, {bends[0] < bends[1] ? kLess * reach : reach, bends[0] < bends[1] ? reach : kLess * reach}};
}

// Returns the rows by stretches: between two of them, one patch leads over a joint.
static std::vector<std::vector<double>> DivideAtJoints(std::vector<Mark> marks, double least) {
  constexpr double kMost = 1. / 3;  // of the way to the next mark
  // The order among equal places is kept, so a joint of the profile, entered first, outlives a
  // critical parameter at the same place.
  std::stable_sort(marks.begin(), marks.end(), [](const Mark& a, const Mark& b) { return a.t < b.t; });
  const double high = marks.back().t;
  marks.erase(std::unique(marks.begin(), marks.end(), [&](const Mark& a, const Mark& b) { return b.t - a.t < least; }),
              marks.end());
  // The last mark may have been dropped for standing too close to the one before. That one then
  // moves to the end, so the draft keeps its full length.
  marks.back().t = high;
  std::vector<std::vector<double>> stretches = {{marks.front().t}};
  for (size_t i = 1; i + 1 < marks.size(); ++i) {
    const auto& [t, reach] = marks[i];
    // With marks at 0, 3 and 9, the joint at 3 has room for 1. Patches over neighbouring joints
    // thus leave at least a third of the way between them.
    const double room = kMost * std::min(t - marks[i - 1].t, marks[i + 1].t - t);
    // A reach of 0.7 * 2 = 1.4 before and 2 behind is halved to fit a room of 1. The stretches
    // become 0 to 2.3 and 4 to 9. If both reaches are 0, the division gives infinity and the share
    // stays 1, which puts the row on the mark itself.
    const double share = std::min(1., room / std::max(reach[0], reach[1]));
    stretches.back().push_back(t - share * reach[0]);
    // Without a reach the stretch simply goes on through the row, and no patch is left open.
    if (reach[1] > 0) stretches.push_back({t + share * reach[1]});
  }
  stretches.back().push_back(high);
  return stretches;
}

// Fills four sets with one entry for each row: the parameter, then both border points as six
// numbers, then their first and second derivatives. Former contents are replaced.
void VekDraftSurfaceTool::GetResultData(VekMathSetOfPointsND& params, VekMathSetOfPointsND& points,
                                        VekMathSetOfPointsND& first, VekMathSetOfPointsND& second) const {
  if (VekReportMissing(draft_.neutral)) return;
  const std::unique_ptr<const VekDraftRulings> rulings = VekDraftRulings::Create(draft_);
  const VekTolerance& tolerance = draft_.neutral->GetToleranceObject();
  const double low = draft_.limits.GetLowParam(), high = draft_.limits.GetHighParam();
  std::vector<Mark> marks = {{low}, {high}};
  constexpr double kSlight = 1e-3;                           // rounding of control points makes such changes, too
  VekCrvContAnalysis breaks(draft_.neutral, draft_.limits);  // rows stand where the profile's formula changes
  breaks.SetOrder(4);
  breaks.SetTolerance(kSlight * tolerance.Resolution());
  breaks.Run();
  for (int i = 0; i < breaks.GetNumberOfDiscontinuities(); ++i) {
    constexpr int kBend = 3;
    VekCrvParam at;
    int order;
    double jump;
    breaks.GetDiscontinuity(i, order, at, jump);
    const double t = at.GetParam();
    // The limits have their marks already. Breaks up to order 3 may be bridged by a patch, while
    // finer ones only need a row.
    if (t > low && t < high) marks.push_back(order <= kBend ? MarkJoint(*rulings, draft_, t) : Mark{t});
  }
  for (const double stop : draft_.criticalParams)
    if (stop > low && stop < high) marks.push_back({stop});
  // Gives the ruling at a parameter with its derivatives, including the changes stored by SetEnd.
  // The sampling calls it at places of its own choice.
  const auto define = [&](double t) {
    constexpr double kNone = -1e-9;  // where the room ends there may be a last ruling
    const double room = rulings->EvalRoom(t);
    // Where the draft has a last ruling, a room that rounding has pushed slightly below 0 is
    // accepted. Elsewhere the room must be positive, or the error is raised.
    if (!(room > (rulings->HasLastRuling() ? kNone : 0)))
      VekRaiseIntern(VekGeoOpeInternError::ImpossibleParameter, "VekDraftSurfaceTool::GetResultData");
    VekRuling ruling = rulings->Expand(t);
    for (int end = 0; end < 2; ++end) {
      const auto& [shift, turn, at, over] = draft_.ends[end];
      // The distance from the stored place, as a part of the stretch: 0 at the end, 1 where the
      // change has faded out. Places beyond the end are held at 0.
      const double inside = end == 0 ? t - at : at - t, x = std::max(inside / over, 0.);
      // A length of 0 makes the quotient useless, so the length is tested first.
      if (!(over > 0 && x < 1)) continue;
      // 1 at the end, 0 where the stretch begins, flat at both.
      const double slope = (end == 0 ? 1 : -1) / over;
      // Halfway, at x = 0.5, the share is 1 - 0.125 * (10 - 7.5 + 1.5) = 0.5. First and second
      // derivatives vanish at both ends of the stretch, so the draft goes on smoothly into its
      // unchanged part.
      Number share(1 - x * x * x * (10 - 15 * x + 6 * x * x));
      share.c[VekJetIndex(1, 0)] = -30 * x * x * (1 - x) * (1 - x) * slope;
      // The second derivative has the factor 60; the jet stores half of it.
      share.c[VekJetIndex(2, 0)] = -30 * x * (1 - x) * (1 - 2 * x) * slope * slope;
      ruling.point = Add(ruling.point, shift, share);
      ruling.direction = Add(ruling.direction, turn, share);
      // The sum is no longer of length 1. Heights are measured along the ruling, so it has to be
      // normalised, with its derivatives.
      ruling.direction = ruling.direction * ruling.direction.SquareNorm().InverseRoot();
    }
    return ruling;
  };
  const double longest = std::max(-draft_.height1, draft_.height2);
  VekMathSetOfPointsND* const sets[] = {&points, &first, &second};
  params = VekMathSetOfPointsND(1);
  for (VekMathSetOfPointsND* const set : sets) *set = VekMathSetOfPointsND(6);
  // Stretches are sampled one by one and no row falls between them. The last row of one and the
  // first of the next thus bound the patch over the joint.
  for (const std::vector<double>& stretch : DivideAtJoints(std::move(marks), tolerance.Epsg())) {
    const VekSectionTable table =
        VekSampleRulings(define, stretch, {0.1 * tolerance.Resolution(), longest, tolerance.AngularTolerance(), 2});
    for (int row = 0; row < table.GetNumberOfRows(); ++row) {
      params.AddPoint(&table.params[size_t(row)]);
      for (int order = 0; order < 3; ++order) {
        // Each row holds the point in its first three numbers and the direction in the other
        // three. Heights are constant, so the same sum holds for the derivatives. With 5 for the
        // point, 1 for the direction and heights of -2 and 10, the borders get 3 and 15.
        const double* const x = table.GetRow(order == 0 ? table.values : order == 1 ? table.d1 : table.d2, row);
        double both[6];
        for (int k = 0; k < 3; ++k)
          both[k] = x[k] + draft_.height1 * x[3 + k], both[3 + k] = x[k] + draft_.height2 * x[3 + k];
        sets[order]->AddPoint(both);
      }
    }
  }
}

// Sets that the caller passes are overwritten; for null pointers new ones are made, which the
// caller then holds. The mapping may be null.
void VekDraftSurfaceTool::GetResultData(VekMathSetOfPointsND*& params, VekMathSetOfPointsND*& points,
                                        VekMathSetOfPointsND*& first, VekMathSetOfPointsND*& second,
                                        VekMathSetOfPointsND* mapping) const {
  VekMathSetOfPointsND made[] = {VekMathSetOfPointsND(1), VekMathSetOfPointsND(6), VekMathSetOfPointsND(6),
                                 VekMathSetOfPointsND(6)};
  GetResultData(made[0], made[1], made[2], made[3]);
  VekMathSetOfPointsND** const wanted[] = {&params, &points, &first, &second};
  for (size_t i = 0; i < 4; ++i) {
    if (*wanted[i])
      **wanted[i] = made[i];
    else
      *wanted[i] = new VekMathSetOfPointsND(made[i]);
  }
  if (!mapping) return;
  mapping->Reset();
  for (int i = 0; i < params->GetNumberOfPoints(); ++i) {
    // The rows stand at the profile's own parameters, so each is mapped to itself.
    const double row[] = {(*params)[i][0], (*params)[i][0]};
    mapping->AddPoint(row);
  }
}

// The draft surfaces of the platform get this class at run time.
static const bool isKnown = [] {
  // Hands over how to copy a tool, make one from draft data, delete it and read its limits. The
  // initialiser of the constant does this, so no other code has to call it.
  VekDraftSurface::SetToolOperations({[](const VekDraftSurfaceTool& tool) { return new VekDraftSurfaceTool(tool); },
                                      [](const VekDraftSurfaceCreationData& draft) -> VekDraftSurfaceTool* {
                                        // Draft data of another kind gives no tool but a null
                                        // pointer.
                                        const auto* const simple =
                                            dynamic_cast<const VekSimpleDraftSurfaceCreationData*>(&draft);
                                        return simple ? new VekDraftSurfaceTool(*simple) : nullptr;
                                      },
                                      [](VekDraftSurfaceTool* tool) { delete tool; },
                                      [](const VekDraftSurfaceTool& tool) { return tool.Data().limits; }});
  return true;
}();
