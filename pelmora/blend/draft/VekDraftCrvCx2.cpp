/*
 * Finds over which stretches of a neutral curve a draft can be made and how long it can be there.
 * RunOperator asks the zones for stretches that can be ruled, splits them as the options demand,
 * and records for each area its own lengths and for the whole draft the lengths common to its
 * areas. The getters read these results, so they tell about the last run and not about settings
 * changed since. The low length is the lower end of a range and the high one its upper end, so
 * shortening raises the one and lowers the other.
 */
#include "VekDraftCrvCx2.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "VekCurve.h"
#include "VekLaw.h"
#include "VekMathCircle.h"
#include "VekMathConstants.h"
#include "VekMathLine.h"
#include "VekOzmVersionLevels.h"
#include "VekSoftwareConfiguration.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekRequireFinite.h"

using Stretch = VekDraftZones::Stretch;

VekDraftCrvCx2::VekDraftCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                               const VekSimpleDraftSurfaceCreationData& draft)
    : VekDraftCrv(factory),
      configuration_(configuration),
      draft_(draft),
      rulings_(VekDraftRulings::Create(draft)),
      most_{draft.height1, draft.height2} {}

// Intersects both ranges: -10 to 20 with a reach of -4 to 30 leaves -4 to 20.
static void Shorten(Stretch& lengths, const Stretch& reach) {
  lengths.low = std::max(lengths.low, reach.low), lengths.high = std::min(lengths.high, reach.high);
}

void VekDraftCrvCx2::SetSplitAroundTwistZone() {
  splitsAroundTwists_ = GetOzmLevel(configuration_.Get(), "VekDraftCrvCx2::RunOperator") >=
                        VekOzmVersionLevel_DraftUntwistByNupletSplitting;
}

int VekDraftCrvCx2::RunOperator() {
  VekRequireFinite(*this, "VekCurve", draft_.limits, draft_.height1, draft_.height2);
  const VekTolerance& tolerance = draft_.neutral->GetToleranceObject();
  const Stretch asked{draft_.height1, draft_.height2};
  // The zones are searched as far as the longer side reaches: lengths of -10 and 20 give 20. The
  // resolution keeps the distance positive when both lengths are 0.
  const VekDraftZones zones(*rulings_, tolerance, std::max({-asked.low, asked.high, tolerance.Resolution()}));
  const std::vector<Stretch> ruled = zones.FindRuled({draft_.limits.GetLowParam(), draft_.limits.GetHighParam()});
  areas_.clear(), twists_.reset(), most_ = asked;
  const bool isWhole = !onlyDraftable_ && !splitsAroundTwists_;  // all areas shall have the same lengths
  if (isWhole)
    for (Stretch on : ruled) {
      if (necessary_) Shorten(on, {necessary_->GetLowParam(), necessary_->GetHighParam()});
      // This must come before the areas are split, as FindSound below is asked with the lengths
      // found here. Stretches outside the necessary limits do not shorten the draft.
      if (on.low < on.high) Shorten(most_, zones.FindReach(on));
    }
  std::vector<Stretch> parts;
  for (const Stretch& on : ruled)
    for (const Stretch& part : isWhole || splitsAroundTwists_ ? zones.FindSound(on, most_) : std::vector<Stretch>{on})
      parts.push_back(part);
  if (splitsAroundTwists_) LeaveOutShortAreas(parts);
  for (const Stretch& part : parts)
    for (const Stretch& on : cutsAtTurns_ ? zones.CutAtTurns(part) : std::vector<Stretch>{part}) {
      areas_.push_back({on, asked});
      Shorten(areas_.back().lengths, zones.FindReach(on));
      if (!isWhole) Shorten(most_, areas_.back().lengths);
    }
  // Rulings may just meet where they end.
  if (most_.low - asked.low <= tolerance.Resolution()) most_.low = asked.low;
  if (asked.high - most_.high <= tolerance.Resolution()) most_.high = asked.high;
  const bool isShorter[] = {most_.low > asked.low, most_.high < asked.high};
  // 1 stands for full lengths, 5 for a shortened low side, 6 for a high one and 11 for both. A
  // cone turns these into 3, 4 and 9. Without areas the status is 2, whatever was found before.
  status_ = isShorter[0] && isShorter[1] ? 11 : isShorter[0] ? 5 : isShorter[1] ? 6 : 1;
  if (GetCanonicity() == 2 && status_ != 1) status_ -= 2;
  if (areas_.empty()) most_ = {0, 0}, status_ = 2;
  return 0;
}

// Drops gaps below the tolerance, and adds areas too short for a face to the gaps around them.
void VekDraftCrvCx2::LeaveOutShortAreas(std::vector<Stretch>& areas) {
  const double scale = draft_.neutral->GetToleranceObject().Scale(), shortestGap = 0.01 * scale, shortest = 0.5 * scale;
  const double low = draft_.limits.GetLowParam(), high = draft_.limits.GetHighParam();
  std::vector<Stretch> joined;
  for (const Stretch& area : areas)
    if (!joined.empty() && area.low - joined.back().high < shortestGap)
      joined.back().high = area.high;
    else
      joined.push_back(area);
  // An area that touches a limit is kept, however short, when the twist mode is negative. The
  // comparison is exact, so the area must end at the very limit.
  std::erase_if(joined, [&](const Stretch& area) {
    const bool isAtEnd = area.low == low || area.high == high;
    return area.high - area.low < shortest && !(isAtEnd && twistMode_ < 0);
  });
  areas = joined;
  // The gaps are what the kept areas leave of the limits. At scale 1, with limits 0 to 10, areas 0
  // to 2, 2.005 to 5, 6 to 6.3 and 7 to 10 become 0 to 5 and 7 to 10, with one gap from 5 to 7. If
  // none is kept, the whole range is one gap.
  double from = low;
  twists_.emplace(2);
  for (const Stretch& next : joined) {
    const double gap[] = {from, next.low};
    if (gap[0] < gap[1]) twists_->AddPoint(gap);
    from = next.high;
  }
  const double gap[] = {from, high};
  if (gap[0] < gap[1]) twists_->AddPoint(gap);
}

// Returns 1 for a plane over a line, 2 for a cone, 3 for a cylinder and 0 for other shapes. It is
// worked out anew at each call.
int VekDraftCrvCx2::GetCanonicity() {
  const std::unique_ptr<const VekMathCurve> shape(draft_.neutral->CreateMathCurve());
  if (!shape || !rulings_->IsUniform()) return 0;
  if (dynamic_cast<const VekMathLine*>(shape.get())) return 1;
  const auto* const circle = dynamic_cast<const VekMathCircle*>(shape.get());
  if (!circle) return 0;
  VekMathVector first, second, direction(draft_.pulling);
  circle->GetDirections(first, second);
  direction.Normalize();
  const double none = draft_.neutral->GetToleranceObject().AngleEpsilon();
  // The axis of the circle may point either way along the pulling direction, since only the length
  // of the product counts.
  if (((first ^ second) ^ direction).Norm() > none) return 0;
  const VekDraftRulings::Fold fold = rulings_->EvalFold(draft_.limits.GetLowParam());
  const double opens = std::fabs(fold.turn) * circle->GetRadius() / fold.square;  // the sine of a cone's angle
  // A sine of 0.5 leaves 0.75 and gives a cone, while a sine of 1 leaves 0.
  if (opens > none) return 1 - opens * opens > none * none ? 2 : 0;               // a flat collar is no cone
  const bool hasCylinders = GetOzmLevel(configuration_.Get(), "VekDraftCrvCx2::RunCanonical") >=
                            VekOzmVersionLevel_DraftSurfaceStreamingModification;
  return hasCylinders ? 3 : 0;
}

int VekDraftCrvCx2::GetMaxLength(double& length1, double& length2) {
  length1 = most_.low, length2 = most_.high;
  return status_;
}

void VekDraftCrvCx2::GetValidArea(int index, VekCrvParam& start, VekCrvParam& end, unsigned char* joinsPrevious,
                                  unsigned char* joinsNext, double* length1, double* length2) {
  // Areas are counted from 1, and another index leaves the outputs untouched.
  if (index < 1 || index > GetNumberOfValidAreas()) return;
  const auto area = areas_.begin() + (index - 1);
  start = draft_.neutral->CreateParam(area->on.low), end = draft_.neutral->CreateParam(area->on.high);
  if (joinsPrevious) *joinsPrevious = area != areas_.begin() && area[-1].on.high == area->on.low;
  if (joinsNext) *joinsNext = area + 1 != areas_.end() && area[1].on.low == area->on.high;
  if (length1) *length1 = area->lengths.low;
  if (length2) *length2 = area->lengths.high;
}

// Turns heights along the pulling direction into lengths along the draft: 10 at 60 degrees becomes
// 20. With a law the steepest angle of its range counts. The lengths are overwritten, so a second
// call stretches them again. Near a right angle they stay as they are.
void VekDraftCrvCx2::UpdateHeightsWithAngle() {
  double degrees[] = {draft_.angle, draft_.angle};
  if (draft_.angleLaw) draft_.angleLaw->GetValueRange(degrees[0], degrees[1]);
  const double steepest = std::max(std::fabs(degrees[0]), std::fabs(degrees[1])) * VekPI / 180;
  const VekTolerance& tolerance = draft_.neutral->GetToleranceObject();
  const bool hasLimit = GetOzmLevel(configuration_.Get(), "VekDraftCrvCx2::UpdateHeightsWithAngle") >=
                        VekOzmVersionLevel_ModelSizeCheckForDraftSkin;
  const double cosine = std::fabs(std::cos(steepest)),
               longest = hasLimit ? tolerance.ModelSize() : std::numeric_limits<double>::infinity();
  if (cosine <= tolerance.AngleEpsilon()) return;
  for (double* const length : {&draft_.height1, &draft_.height2})
    *length = std::clamp(*length / cosine, -longest, longest);
}
