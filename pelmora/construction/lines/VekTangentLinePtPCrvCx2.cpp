/*
 * Finds the lines through a point of a surface that touch a curve on it, in the surface's
 * parameter plane. Run lists the contacts through VekFindTangentsThrough, then corrects the list
 * for a point that lies on the curve but for rounding, and last converts the parameters to the
 * given curve. The contacts share the position current_ with NextTangentLine, which must be called
 * before the getters. Setting another point or curve discards the contacts, so Run is needed
 * again.
 */
#include "pelmora/construction/VekTangentLinePtPCrvCx2.h"

#include <algorithm>
#include <cmath>

#include "VekGeoFactory.h"
#include "VekLocked.h"
#include "VekMathVector2D.h"
#include "VekPLine.h"
#include "VekPointOnSurface.h"
#include "VekSmoothCurves.h"
#include "VekSurface.h"
#include "VekTangentLineTools.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"
#include "pelmora/framework/VekRaiseInput.h"

VekTangentLinePtPCrvCx2::VekTangentLinePtPCrvCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                 const VekPointOnSurface* point, const VekPCurve* curve,
                                                 short checksSupports)
    : VekTangentLinePtPCrv(factory),
      configuration_(configuration),
      point_(point),
      curve_(curve),
      limits_(curve->GetLimits()),
      checksSupports_(checksSupports) {}

VekTangentLinePtPCrvCx2::~VekTangentLinePtPCrvCx2() = default;

void VekTangentLinePtPCrvCx2::Check(const VekPointOnSurface* point, const VekPCurve* curve) const {
  if (!VekIsGiven(point) || !VekIsGiven(curve) || (checksSupports_ && point->GetSurface() != curve->GetSurface()))
    VekRaiseInput(VekGeoOpeInputError::IncompatibleArgument, "VekPointOnSurface and VekPCurve");
}

void VekTangentLinePtPCrvCx2::SetPCurve(const VekPCurve* curve) {
  // The check runs before the assignment, so a refused curve leaves the operator as it was.
  Check(point_, curve);
  curve_ = curve;
  contacts_.clear(), current_ = -1;  // they were places of the former one
}

void VekTangentLinePtPCrvCx2::SetPoint(const VekPointOnSurface* point) {
  Check(point, curve_);
  point_ = point;
  contacts_.clear(), current_ = -1;
}

int VekTangentLinePtPCrvCx2::Run() {
  contacts_.clear(), current_ = -1, isSingular_ = 0;
  const VekLocked<const VekCurve> lock(curve_);
  const VekSurParam place = point_->GetSurParam();
  if (curve_->IsATypeOf(VekPLine::kType)) {
    VekSurParam start, end;
    static_cast<const VekPLine*>(curve_.Get())->GetStartPoint(start);
    static_cast<const VekPLine*>(curve_.Get())->GetEndPoint(end);
    const VekMathVector2D along(end.GetParamU() - start.GetParamU(), end.GetParamV() - start.GetParamV());
    const VekMathVector2D to(place.GetParamU() - start.GetParamU(), place.GetParamV() - start.GetParamV());
    // A line is its own tangent. With the point on it, even beyond its ends, there is no single
    // contact and the result is singular; otherwise there is none. For a line from (0,0) to (4,0),
    // the point (6,0) is singular, while (6,1) gives an empty, regular result.
    isSingular_ = to.IsParallel(along) ? 1 : 0;
  } else {
    VekSmoothCurves smooth;
    const VekPCurve* const curve = smooth.Get(curve_);
    // The senses are opposite: true means that the contacts could be listed, which is the regular
    // case.
    isSingular_ = VekFindTangentsThrough(*this, place, curve, limits_, contacts_) ? 0 : 1;
    if (!isSingular_) AddOwnTangent(curve, place);
    // The conversion comes last, because AddOwnTangent still compares parameters on the smooth
    // curve.
    for (VekCrvParam& contact : contacts_) contact = VekSmoothCurves::GetPlaceOn(curve_, contact);
  }
  return 0;
}

// A point that lies on the curve but for its rounding has the tangent there, and no other beside it. Seen exactly, no
// tangent passes through a place a little inside a bend, and two pass through one a little outside.
void VekTangentLinePtPCrvCx2::AddOwnTangent(const VekPCurve* curve, const VekSurParam& place) {
  VekCrvParam foot;
  // Without a foot within the limits the point is not on the curve, and the contacts stay as
  // found.
  if (!curve->InvertPoint(curve->GetSurface()->EvalPoint(place), limits_, foot)) return;
  VekSurParam at;
  VekMathVector2D along, bend;
  curve->EvalUV(foot, VekCrvEvalCommand::EvalUpToSecondDerivative, &at, &along, &bend);
  const VekMathVector2D away(place.GetParamU() - at.GetParamU(), place.GetParamV() - at.GetParamV());
  const double speed = along.Norm(), turn = std::fabs(along ^ bend);
  // Without bend, or at a null tangent, the reach below has no value. The negated test also
  // catches a value that is not a number.
  if (!(turn > 0)) return;
  // A point at distance h outside a bend of radius R has its contacts about sqrt(2Rh) from the
  // foot, and R is speed cubed over turn. The factor 2 in front leaves room: with R = 1 and h =
  // 0.0002 the contacts lie 0.02 away and the reach is 0.04.
  const double reach = 2 * std::sqrt(2 * away.Norm() * speed * speed * speed / turn);
  // Removes the contacts that the foot will stand for. One at the same place goes only if its
  // tangent has nearly the same direction, so a second branch crossing there keeps its own.
  const size_t removed = std::erase_if(contacts_, [&](const VekCrvParam& contact) {
    constexpr double kOtherBranch = 0.1;  // sine; the curve may cross itself here
    return VekIsAtContact(GetFactory(), curve, contact, at)
               ? VekGetTangentUV(curve, contact).IsParallel(along, kOtherBranch)
               : VekIsNear(curve, contact, foot, reach);
  });
  // With nothing removed, the foot is added only for a point on the inner side of the bend. On a
  // unit circle run counterclockwise, at (1,0), along is (0,1) and bend is (-1,0); for the point
  // (0.999,0) both products are positive, so the tangent at the foot is added.
  if (removed == 0 && !((along ^ bend) * (along ^ away) > 0)) return;
  const auto isBefore = [](const VekCrvParam& a, const VekCrvParam& b) { return a.GetParam() < b.GetParam(); };
  // Inserting at this place keeps the contacts in ascending order, provided they were so before.
  contacts_.insert(std::upper_bound(contacts_.begin(), contacts_.end(), foot, isBefore), foot);
}

bool VekTangentLinePtPCrvCx2::NextTangentLine() {
  if (++current_ < GetNumberOfTangentLines()) return true;
  current_ = -1;
  return false;
}

const VekCrvParam& VekTangentLinePtPCrvCx2::GetContact(const char* getter) const {
  if (current_ < 0) VekRaiseInput(VekGeoOpeInputError::InvalidGetUse, "NextTangentLine", getter);
  return contacts_[static_cast<size_t>(current_)];
}

VekPointOnCurve* VekTangentLinePtPCrvCx2::GetPointOnPCurve(short& singular, short& confused) {
  singular = confused = 0;
  const VekCrvParam& contact = GetContact("GetPointOnPCurve");
  VekSurParam place = point_->GetSurParam();
  singular = curve_->EvalFirstDeriv(contact).Norm() < GetModelTolerance().Resolution() / GetModelTolerance().Scale();
  confused = VekIsAtContact(GetFactory(), curve_, contact, place);
  return GetFactory()->CreatePointOnCurve(contact, const_cast<VekPCurve*>(curve_.Get()));
}

VekPLine* VekTangentLinePtPCrvCx2::GetPLine() {
  const VekCrvParam& contact = GetContact("GetPLine");
  const VekSurParam place = point_->GetSurParam();
  // Unlike the line between two curves, this one starts at the given point and ends at the
  // contact.
  return VekCreateTangentPLine(GetFactory(), curve_, contact, place, false);
}

VekLine* VekTangentLinePtPCrvCx2::GetLine() { return VekCreateLineBetweenEnds(GetFactory(), GetPLine()); }
