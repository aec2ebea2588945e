// Checks whether the curves that were found are the wanted ones.

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekIntersectionMultiSurfaceCx1.h"
#include "VekMathConstants.h"
#include "VekMultiSurface.h"
#include "VekMultiSurfaceIntersectionFlags.h"
#include "VekOzmOutput.h"
#include "VekPCurve.h"
#include "VekSurface.h"

using Flags = VekMultiSurfaceIntersectionFlags;
using Base = VekIntersectionMultiSurfaceCx1;

// Does nothing without an output.
template <class... Parts>
static void Tell(VekOzmOutput* out, const Parts&... parts) {
  // The parts are streamed in the order given and one line break closes them.
  if (out) ((*out << parts), ...) << "\n";
}

// Runs CheckResult silently and with the test for repeated parameters switched on. A warning
// passes only while K2V_Interpol_AsBackup is active, so the same curves can be valid under one
// setting and not under another.
uchar Base::IsResultValid(int& badPoint, uchar& reversed) {
  const VekCheckDiagnostic result = CheckResult(nullptr, badPoint, false);
  reversed = 0;  // whichever end the walk began at
  return result == VekCheckOK || (result == VekCheckWarning && Flags::IsActive(Flags::K2V_Interpol_AsBackup));
}

VekOzmOperator::VekCheckDiagnostic Base::CheckOutput(VekOzmOutput& out) {
  int badPoint;
  return CheckResult(&out, badPoint, true);
}

// Goes from the tests that need no evaluation to the start, the points between and the end, and
// stops at the first error. The later steps rely on a factory, on points and on at least one
// curve.
VekOzmOperator::VekCheckDiagnostic Base::CheckResult(VekOzmOutput* out, int& badPoint, bool allowsDoubles) {
  // The codes are -1 for Init, -2 for Exit and -3 where no single point is to blame. A value from
  // 0 up is an index into points_, set by CheckPassingPoints.
  badPoint = -3;
  if (!GetFactory() || points_.empty()) return VekCheckError;
  if (result_.empty()) {
    Tell(out, IsEmptyResultAccepted() ? "No solution (and none is expected)" : "No solution");
    return IsEmptyResultAccepted() ? VekCheckOK : VekCheckError;
  }
  // This must come before CheckExtremity, which evaluates the first and last curves at their
  // limits. The message counts curves from 1.
  for (size_t i = 0; i < result_.size(); ++i)
    if (result_[i]->GetLimits().IsEmpty()) {
      Tell(out, "Empty limits on edge curve ", static_cast<int>(i + 1));
      return VekCheckError;
    }
  if (CheckExtremity(false, out) == VekCheckError) {
    badPoint = -1;
    return VekCheckError;
  }
  if (CheckPassingPoints(out, badPoint, allowsDoubles) == VekCheckError) return VekCheckError;
  const VekCheckDiagnostic last = CheckExtremity(true, out);
  if (last == VekCheckError) badPoint = -2;
  return last;
}

// The first point of the curve, or its last one.
VekOzmOperator::VekCheckDiagnostic Base::CheckExtremity(bool isLast, VekOzmOutput* out) const {
  const double resolution = GetFactory()->GetResolution();
  // Only the low end of the first curve and the high end of the last one are looked at, so result_
  // has to be in order and run from Init to Exit.
  const VekCurve* const curve = isLast ? result_.back() : result_.front();
  const VekCrvLimits limits = curve->GetLimits();
  const VekMathPoint end = curve->EvalPoint(isLast ? limits.GetHigh() : limits.GetLow());
  const double distance = end.DistanceTo(points_[static_cast<size_t>(isLast ? GetExit() : GetInit())]);
  // There are three bands: up to the resolution is fine, up to kFar resolutions is a warning, and
  // beyond that is an error. On a bound a far end is still reported but accepted.
  if (distance > kFar * resolution) {
    Tell(out, isLast ? "Solution does not end on Exit: " : "Solution does not start on Init: ", distance);
    return IsBoundMode() ? VekCheckOK : VekCheckError;
  }
  if (distance <= resolution) return VekCheckOK;
  Tell(out, isLast ? "Solution ends a bit far from Exit: " : "Solution starts a bit far from Init: ", distance);
  return VekCheckWarning;
}

// The angle between the surfaces of an edge curve.
static double ComputeAngle(const VekCurve* curve, const VekCrvParam& at) {
  // A right angle stands for "not known" here and at the returns below. The caller looks for very
  // small angles, so a failed evaluation can never pass as touching surfaces.
  if (!curve->IsATypeOf(VekEdgeCurve::kType)) return VekPIBY2;
  const auto* const edge = static_cast<const VekEdgeCurve*>(curve);
  VekMathVector normals[2];
  int n = 0;
  // Takes the first two member curves, one for each surface. The parameter on the edge must be
  // converted for each member, as each has its own.
  for (VekCurve* member = edge->GetNextCurve(nullptr); member && n < 2; member = edge->GetNextCurve(member), ++n) {
    VekCrvParam own;
    if (!member->IsATypeOf(VekPCurve::kType) || edge->GetEquivalentParam(at, edge, member, own) != 0) return VekPIBY2;
    const auto* const pCurve = static_cast<const VekPCurve*>(member);
    const VekSurParam place = pCurve->GetSurParam(own);
    if (!pCurve->GetSurface()->EvalNormal(place, normals[n])) return VekPIBY2;
  }
  // Needs no unit normals and counts opposite ones as parallel: (0,0,1) and (0,0,-1) give atan2(0,
  // 1) = 0. It also stays exact for tiny angles, where an arc cosine would lose digits.
  return n < 2 ? VekPIBY2 : std::atan2((normals[0] ^ normals[1]).Norm(), std::fabs(normals[0] * normals[1]));
}

VekOzmOperator::VekCheckDiagnostic Base::CheckPassingPoints(VekOzmOutput* out, int& badPoint, bool allowsDoubles) {
  badPoint = -3;
  if (GetInit() < 2) return VekCheckOK;
  std::vector<int> between;
  CollectPoints(true, between);
  const double resolution = GetFactory()->GetResolution();
  std::vector<std::vector<double>> met(result_.size());
  VekCheckDiagnostic status = VekCheckOK;
  // Moves on to the curve that took the last accepted point and is handed to the next search. A
  // point that is only a bit far leaves it unchanged.
  size_t from = 0;
  for (const int i : between) {
    const auto [nearest, on, at] = FindNearest(points_[static_cast<size_t>(i)], result_, from);
    // Where the surfaces touch, a point between them may be far from the curve.
    constexpr double kTouching = 1e-4, kBeside = 100;
    // With a resolution of 0.001, a point 0.05 away still counts as met if the angle there is
    // below 1e-4, while one 0.2 away does not. The angle comes last because it is the costly part.
    const bool isBeside = nearest < kBeside * resolution && Flags::IsActive(Flags::K2V_CheckOutput_SingularPoints) &&
                          ComputeAngle(result_[on], at) < kTouching;
    if (nearest < resolution || isBeside) {
      from = on;
      met[on].push_back(at.GetParam());
    } else if (nearest >= kFar * resolution) {
      Tell(out, "Point ", i, " is not on a solution: ", nearest);
      badPoint = i;
      return VekCheckError;
    } else {
      Tell(out, "Point ", i, " is a bit far from solution: ", nearest);
      status = VekCheckWarning;
    }
  }
  if (allowsDoubles || !Flags::IsActive(Flags::WKE2_CheckResultCurves)) return status;
  // Two points may share a parameter on one curve, a third may not: {0.5, 0.5} passes and {0.5,
  // 0.5, 0.5} fails. Parameters are compared exactly, and badPoint stays -3.
  for (const std::vector<double>& params : met)
    for (const double param : params)
      if (std::count(params.begin(), params.end(), param) > 2) {
        Tell(out, "VekDistanceMinPtCrv found a same solution for different points");
        return VekCheckError;
      }
  return status;
}

VekOzmOperator::VekCheckDiagnostic Base::CheckInput(VekOzmOutput& out) {
  if (!GetFactory() || !grids_[0] || !grids_[1] || points_.empty()) return VekCheckError;
  VekCheckDiagnostic answer = VekCheckOK;
  for (const int grid : {0, 1}) {
    // On a bound only the grid that carries it has to hold the ends.
    if (IsBoundMode() && GetBoundMultiSurface() != grid) continue;
    for (const bool isExit : {false, true}) {
      const int point = isExit ? GetExit() : GetInit();
      std::vector<VekMultiSurfacePoint> places;
      if (Locate(point, grid, GetFactory()->GetResolution(), places)) continue;
      // The first search used the plain resolution. This one uses the default tolerance and tells
      // a near miss from a real one.
      const bool isFar = Locate(point, grid).empty();
      out << (isFar ? "Error: " : "Warning: ") << (isExit ? "Exit" : "Init") << " is not included on multisurface "
          << grid + 1 << "\n";
      answer = isFar && !isExit ? VekCheckError : VekCheckWarning;
    }
  }
  for (const int grid : {0, 1})
    for (const bool isV : {false, true}) {
      int given = 0;
      const bool isClosed = (isV ? grids_[grid]->IsC0ClosedV(&given) : grids_[grid]->IsC0ClosedU(&given)) != 0;
      // A negative value means that no closure was set, so there is nothing to compare.
      if (given < 0) continue;
      VekMultiSurface measured(*grids_[grid]);
      // Clears both settings on the copy, so that the closure is computed from the surfaces and
      // the grid itself keeps what it was given. A difference is only reported and does not change
      // the answer.
      measured.SetClosedU(-1), measured.SetClosedV(-1);
      if (((isV ? measured.IsC0ClosedV() : measured.IsC0ClosedU()) != 0) == isClosed) continue;
      out << "Warning: On MultiSurface " << grid + 1 << (isV ? ", V" : ", U") << " closure set to "
          << (isClosed ? "TRUE but computed as FALSE" : "FALSE but computed as TRUE") << "\n";
    }
  return answer;
}
