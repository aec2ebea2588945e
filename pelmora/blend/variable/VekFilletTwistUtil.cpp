/*
 * Finds the sections of a blend that run backwards, and tells which of its two supports is the
 * likelier cause. The speeds of a section's contacts, and of the slowest place between them, are
 * turned into a code, with the sense of travel carried on from section to section. VekFilletTwist
 * walks the sections in order and interpolates where a run of twisted ones begins or ends. The
 * diagnostics are separate from this walk: they compare how strongly the two supports bend, for
 * surfaces, curves or one of each.
 */
#include "pelmora/blend/VekFilletTwistUtil.h"

#include <cmath>

#include "VekBlendSide.h"
#include "VekCurve.h"
#include "VekMathCurvature.h"
#include "VekMathSetOfLongs.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector2D.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekReportIf.h"
#include "VekSoftwareConfiguration.h"
#include "VekSurface.h"
#include "VekTolerance.h"
#include "pelmora/framework/VekIsGiven.h"

namespace {

// A section is folded when a place between its contacts runs against them, and turned when the
// contacts run against each other or against the sense of the sections before.
constexpr int kSound = 0, kFolded = 3, kTurned = 5;
// Answers of the diagnostics, which give 0 instead when a support is missing.
constexpr int kFirstSupport = 1, kSecondSupport = 2, kUnknown = 5;

// Speeds within `null` of zero count as rest, so that noise has no sign.
int SignOf(double speed, double null) { return speed > null ? 1 : speed < -null ? -1 : 0; }

// One section with its speeds.
struct Station {
  Station(const VekMathSetOfPointsND& X, const VekMathSetOfPointsND& dX, const VekMathSetOfPointsND& w, int i,
          const int* columns, double distance, VekSoftwareConfiguration* configuration, const VekTolerance& tolerance)
      : param(w[i][0]) {
    // speeds[2] is written for a folded section only and else stays 0, so a fold can be placed
    // only between two stations that are both folded.
    isGood = VekFilletTwistUtil::VekFilletTwistEvalAtPoint(X[i], dX[i], columns, distance, speeds[0], speeds[1],
                                                           isFolded, speeds[2], configuration, tolerance);
  }
  double param, speeds[3] = {};
  bool isFolded = false, isGood;
};

// Where a run of twisted sections of this code begins or ends between two stations: where a speed passes zero, on a
// straight line between them. `isFound` stays false when none does, and one of the two stands for the place.
double FindCrossing(const Station& before, const Station& after, int code, bool isStart, const VekTolerance& tolerance,
                    bool& isFound) {
  // A fold shows in the slowest speed, a turn in that of either contact.
  const int from = code == kFolded ? 2 : 0, to = code == kFolded ? 2 : 1;
  bool wasAtRest = false;
  for (int k = from; k <= to; ++k) {
    const double a = before.speeds[k], b = after.speeds[k];
    // Opposite signs are needed here, which also keeps b - a away from 0. With a = 2 at 0 and b =
    // -1 at 3 the place is (0 * -1 - 2 * 3) / (-1 - 2) = 2.
    if (a * b < -tolerance.SquareAngleEpsilon()) {
      isFound = true;
      return (before.param * b - a * after.param) / (b - a);
    }
    wasAtRest = wasAtRest || std::fabs(a) < tolerance.RelativeEpsilon();
  }
  // Without a crossing, a run starts at the station before if a speed was already at rest there.
  // Other starts, and all ends, fall on the station after.
  return isStart && wasAtRest ? before.param : after.param;
}

// The point, the curvature and the unit normal towards which a curve bends; the latter is null on a straight line.
struct Bend {
  Bend(const VekCurve& curve, double t, const VekTolerance& tolerance) {
    VekMathVector derivatives[4];
    VekBlendSide(&curve).EvalCurve(t, derivatives);
    const VekMathVector &d1 = derivatives[1], &d2 = derivatives[2];
    point = derivatives[0];
    const double square = d1.SquareNorm();
    // The part of d2 across d1, over the squared speed, doesn't depend on how fast the parameter
    // runs. On a circle of radius 2 with d1 = (0, 2) and d2 = (-2, 0) it is (-2, 0) / 4, a
    // curvature of 0.5.
    normal = (d2 - d1 * (d2 * d1 / square)) / square;
    curvature = normal.Norm();
    // The limit is an inverse length, hence the scale. Below it the direction would be noise, and
    // the null normal turns products with it into 0.
    normal = curvature > tolerance.RelativeEpsilon() / tolerance.Scale() ? normal / curvature : VekMathVector();
  }
  VekMathVector point, normal;
  double curvature;
};

// Measures along duv, the way the contact moves, so the answer depends on the motion and not on
// the place alone. k counts only when this returns true.
bool FindCurvature(const VekSurface& surface, const double* uv, const double* duv, int orientation, double& k) {
  const VekSurParam param = surface.CreateParam(uv[0], uv[1]);
  VekMathVector Su, Sv, Suu, Suv, Svv;
  surface.EvalFirstDeriv(param, Su, Sv);
  surface.EvalSecondDeriv(param, Suu, Suv, Svv);
  const bool isDefined = NormalCurvature(Su, Sv, Suu, Suv, Svv, VekMathVector2D(duv[0], duv[1]), k) == 0;
  k *= orientation;
  return isDefined;
}

}  // namespace

// Splits the motion into that of the centre and that of the arms from it to the contacts, and gets
// the speeds from these. On false the speeds keep what they held; `slowest` does so, too, when the
// section isn't folded.
bool VekFilletTwistUtil::VekFilletTwistEvalAtPoint(const double* X, const double* dX, const int* columns,
                                                   double distance, double& first, double& second, bool& isFolded,
                                                   double& slowest, VekSoftwareConfiguration*,
                                                   const VekTolerance& tolerance) {
  isFolded = false;
  const VekMathVector centre(X + columns[2]), dCentre(dX + columns[2]);
  VekMathVector arms[2], dArms[2];
  for (int i = 0; i < 2; ++i)
    arms[i] = VekMathVector(X + columns[i]) - centre, dArms[i] = VekMathVector(dX + columns[i]) - dCentre;
  VekSectionSpeeds speeds;
  // A chord shorter than `distance`, or arms on one line, leave no plane of the section to measure
  // in.
  if ((arms[0] - arms[1]).SquareNorm() < distance * distance ||
      (arms[0] ^ arms[1]).Norm() < tolerance.Resolution() * tolerance.Scale() ||
      !VekEvalSectionSpeeds(arms, dArms, dCentre, 0, speeds))
    return false;
  // The band around zero grows with the speed of the centre: at speed 3 it is 4 times the epsilon.
  // The 1 keeps it open where the centre rests.
  const double null = (std::fabs(speeds.centre) + 1) * tolerance.RelativeEpsilon();
  const auto clean = [=](double speed) { return std::fabs(speed) < null ? 0 : speed; };
  first = clean(speeds.contacts[0]), second = clean(speeds.contacts[1]);
  isFolded = speeds.isInside;
  // Counted along the centre's own way: when that is negative, -0.5 becomes 0.5.
  if (isFolded) slowest = clean(speeds.centre < 0 ? -speeds.slowest : speeds.slowest);
  return true;
}

// `sense` goes in and out: it is 0 until a contact moves, then 1 or -1 for good. So sections must
// be passed in order and share one variable. Where the speeds can't be had, the section counts as
// sound and `sense` stays.
int VekFilletTwistUtil::VekFilletTwistCheckAtPoint(const double* X, const double* dX, const int* columns, short& sense,
                                                   double distance, VekSoftwareConfiguration* configuration,
                                                   const VekTolerance& tolerance) {
  double speeds[3];
  bool isFolded;
  if (!VekFilletTwistEvalAtPoint(X, dX, columns, distance, speeds[0], speeds[1], isFolded, speeds[2], configuration,
                                 tolerance))
    return kSound;
  const double null = tolerance.AngleEpsilon();
  const int first = SignOf(speeds[0], null), second = SignOf(speeds[1], null), both = first != 0 ? first : second;
  // Leaves before `sense` is set: contacts that disagree can't tell the way of the blend.
  if (first * second < 0) return kTurned;
  int code = kSound;
  // A folded section isn't held against `sense`, only against its own contacts: with these at 1
  // and 1 and the slowest at -0.2 it gets kFolded.
  if (isFolded)
    code = SignOf(speeds[2], null) * both < 0 ? kFolded : kSound;
  else if (sense * both < 0)
    code = kTurned;
  if (sense == 0) sense = static_cast<short>(both);
  return code;
}

// When both ends of a run can be placed, sections with codes 0, 5, 5, 0 give the rows 1, 1, 2, 3
// by the newer rule, places included, and 1, 2 by the older one. The results are new objects that
// the caller must free; on false the three pointers are untouched and `crossings` is 0.
bool VekFilletTwistUtil::VekFilletTwist(const VekMathSetOfPointsND& X, const VekMathSetOfPointsND& dX,
                                        const VekMathSetOfPointsND& w, const int* columns,
                                        VekMathSetOfPointsND*& params, VekMathSetOfLongs*& rows,
                                        VekMathSetOfLongs*& codes, int& crossings, double distance,
                                        VekSoftwareConfiguration* configuration, const VekTolerance& tolerance) {
  // The older rule reports only the twisted sections, the first and the last one of a run at the place where it begins
  // or ends, and no number.
  const bool givesPlaces = GetOzmLevel(configuration, "Ozm_Versionning_Connect_TwistDetection2") >=
                           VekOzmVersionLevel_Connect_TwistDetection2;
  VekMathSetOfPointsND foundParams(1);
  VekMathSetOfLongs foundRows, foundCodes;
  crossings = 0;
  const auto add = [&](double param, int row, int code) {
    foundParams.AddPoint(&param), foundRows.AddElement(row), foundCodes.AddElement(code);
  };
  const auto getStation = [&](int i) { return Station(X, dX, w, i, columns, distance, configuration, tolerance); };
  short sense = 0;
  int last = kSound;  // code of the section before
  for (int i = 0; i < X.GetNumberOfPoints(); ++i) {
    const int code = VekFilletTwistCheckAtPoint(X[i], dX[i], columns, sense, distance, configuration, tolerance);
    const bool isStart = code != kSound && last == kSound, isEnd = code == kSound && last != kSound;
    double place = w[i][0];
    // A run that begins at section 0 has no station before it and gets no place for its start. One
    // that lasts to the last section gets none for its end, and a change between two codes is
    // neither.
    if (i > 0 && (isStart || isEnd)) {
      const int run = isStart ? code : last;
      const Station before = getStation(i - 1), after = getStation(i);
      if (before.isGood && after.isGood && (run == kTurned || (givesPlaces && before.isFolded && after.isFolded))) {
        bool isFound = false;
        place = FindCrossing(before, after, run, isStart, tolerance, isFound);
        if (givesPlaces) {
          add(place, i, run);
          // An end counts even without a crossing, a start only with one.
          crossings += isFound || isEnd;
        } else if (isEnd) {
          // The section before was twisted and has been added in its own pass, so there is a last
          // entry, and it is the one to move.
          foundParams.SetCoordAtPoint(foundParams.GetNumberOfPoints() - 1, 0, place);
        }
      }
    }
    if (code != kSound) add(givesPlaces ? w[i][0] : place, i, code);
    last = code;
  }
  if (foundParams.GetNumberOfPoints() == 0) return false;
  params = new VekMathSetOfPointsND(foundParams);
  rows = new VekMathSetOfLongs(foundRows), codes = new VekMathSetOfLongs(foundCodes);
  return true;
}

// --- Which support causes it

void VekFilletTwistUtil::VekFilletTwistFindCurvaturesAtPoint(const double* X, const double* dX, const int*,
                                                             const VekSurface* surface1, const VekSurface* surface2,
                                                             int orientation1, int orientation2,
                                                             VekSoftwareConfiguration*, bool& has1, double& k1,
                                                             bool& has2, double& k2) {
  // Set ahead of the null test, so that a caller gets defined values when a support is missing,
  // too.
  has1 = has2 = false, k1 = k2 = 0;
  if (!VekIsGiven(surface1) || !VekIsGiven(surface2)) return VekOzmnull();
  has1 = FindCurvature(*surface1, X, dX, orientation1, k1);
  has2 = FindCurvature(*surface2, X + 2, dX + 2, orientation2, k2);
}

int VekFilletTwistUtil::VekFilletTwistFindDiagnosticAtPoint(const double* X, const double* dX, const int* columns,
                                                            const VekSurface* surface1, const VekSurface* surface2,
                                                            int orientation1, int orientation2,
                                                            VekSoftwareConfiguration* configuration) {
  bool has1, has2;
  double k1, k2;
  VekFilletTwistFindCurvaturesAtPoint(X, dX, columns, surface1, surface2, orientation1, orientation2, configuration,
                                      has1, k1, has2, k2);
  // The call above has reported a missing support already, but surface1 is used below and must not
  // be null there.
  if (!VekIsGiven(surface1) || !VekIsGiven(surface2)) return 0;
  // Equal curvatures fall to the second support.
  if (has1 && has2) return k1 > k2 ? kFirstSupport : kSecondSupport;
  if (!configuration || GetOzmLevel(configuration, "Ozm_Versionning_Connect_TwistDetection_TangentNULL") <
                            VekOzmVersionLevel_Connect_TwistDetection_TangentNULL)
    return kUnknown;
  // A contact that stands still has no curvature, so the other support is the cause.
  const double null = surface1->GetToleranceObject().SquareEpsg();
  if (has2 && dX[0] * dX[0] + dX[1] * dX[1] < null) return kSecondSupport;
  if (has1 && dX[2] * dX[2] + dX[3] * dX[3] < null) return kFirstSupport;
  return kUnknown;
}

int VekFilletTwistUtil::VekFilletTwistFindDiagnosticAtPoint(const double* X, const double*, const int*,
                                                            const VekCurve* curve1, const VekCurve* curve2,
                                                            double radius) {
  if (VekReportIf(!VekIsGiven(curve1) || !VekIsGiven(curve2))) return 0;
  const VekTolerance& tolerance = curve1->GetToleranceObject();
  if (radius <= tolerance.Resolution()) return kUnknown;
  // X holds the two curve parameters, then the centre.
  const VekMathVector centre(X + 2);
  const Bend first(*curve1, X[0], tolerance), second(*curve2, X[1], tolerance);
  // The height of the centre along the normal, in radii of curvature: 2 above a curve of radius 4
  // gives 2 * 0.25 = 0.5, and a straight line gives 0.
  const auto bendsTo = [&](const Bend& bend) { return (centre - bend.point) * bend.normal * bend.curvature; };
  return bendsTo(first) > bendsTo(second) ? kFirstSupport : kSecondSupport;
}

int VekFilletTwistUtil::VekFilletTwistFindDiagnosticAtPoint(const double* X, const double* dX, const int*,
                                                            const VekCurve* curve, const VekSurface* surface,
                                                            int orientation, double radius) {
  if (VekReportIf(!VekIsGiven(curve) || !VekIsGiven(surface))) return 0;
  const VekTolerance& tolerance = curve->GetToleranceObject();
  const Bend bend(*curve, X[0], tolerance);
  VekBlendContact contact;
  VekBlendSide(surface, orientation).Eval(X + 1, false, contact);
  // From the place on the curve to the ball's centre, which is built above the contact on the
  // surface.
  const VekMathVector arm = contact.P + contact.N * (orientation * radius) - bend.point;
  double k;
  if (arm.Norm() <= tolerance.Resolution() || !FindCurvature(*surface, X + 1, dX + 1, orientation, k)) return kUnknown;
  // Divided by the arm's length, since k is a curvature and no ratio. A curve of radius 4 whose
  // normal is 60 degrees off the arm counts as 0.25 * 0.5 = 0.125.
  return arm * bend.normal * bend.curvature / arm.Norm() > k ? kFirstSupport : kSecondSupport;
}
