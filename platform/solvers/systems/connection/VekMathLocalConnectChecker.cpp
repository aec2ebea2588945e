/*
 * Measures gap, tangent angle, curvature and change of curvature where two neighbours meet. Curves
 * are reduced to derivatives by arc length, surfaces to the same quantities for a normal section,
 * so that the parametrisation drops out and both can be compared. The G2 and G3 operations read
 * both sides to the order they need, and a side that can't be read gives 0. Settle applies the
 * curvature limits before curvatures are compared. Between calls the checker keeps nothing but
 * these limits and the scale.
 */
#include "VekMathLocalConnectChecker.h"

#include <algorithm>
#include <cmath>

#include "VekMathCurveGData.h"
#include "VekMathSurfaceGData.h"
#include "VekTolerance.h"

// A p above 0 sends Read to its singular branch, where these vectors replace derivs_.
void VekMathCurveGData::SetSingularOrders(int p, int q, const VekMathVector& dp, const VekMathVector& dq) {
  singularOrders_[0] = p;
  singularOrders_[1] = q;
  singularDerivs_[0] = dp;
  singularDerivs_[1] = dq;
}

void VekMathSurfaceGData::SetFirstDerivs(const VekMathVector& Su, const VekMathVector& Sv) {
  first_[0] = Su;
  first_[1] = Sv;
}
// The order matters: Section weights these by 1, 2, 1, and the third derivatives by 1, 3, 3, 1.
void VekMathSurfaceGData::SetSecondDerivs(const VekMathVector& Suu, const VekMathVector& Suv,
                                          const VekMathVector& Svv) {
  second_[0] = Suu;
  second_[1] = Suv;
  second_[2] = Svv;
}
void VekMathSurfaceGData::SetThirdDerivs(const VekMathVector& Suuu, const VekMathVector& Suuv,
                                         const VekMathVector& Suvv, const VekMathVector& Svvv) {
  third_[0] = Suuu;
  third_[1] = Suuv;
  third_[2] = Suvv;
  third_[3] = Svvv;
}

namespace {

enum Order { kPoint = 1, kFirst = 2, kSecond = 4, kThird = 8 };

// Leaves the vector as it is when the length is zero, infinite or NaN; the negated test catches
// NaN.
bool MakeUnit(VekMathVector& a) {
  const double length = a.Norm();
  if (!(length > 0) || !std::isfinite(length)) return false;
  a = a / length;
  return true;
}

// Needs no unit vectors and stays precise near 0 and pi, where an arc cosine does not.
double Angle(const VekMathVector& a, const VekMathVector& b) { return std::atan2((a ^ b).Norm(), a * b); }

// In percent of the mean; 0 when both vanish.
double Deviation(double k1, double k2) {
  // Curvatures 1 and 3 have the mean 2 and deviate by 100 percent. The maximum is 200, when one is
  // 0 or the signs differ.
  const double mean = 0.5 * (std::fabs(k1) + std::fabs(k2));
  return mean > 0 ? 100 * std::fabs(k1 - k2) / mean : 0;
}

}  // namespace

// The oriented arc beside the joint, by its length, as the checker reads it from its data.
struct VekMathConnectArc {
  VekMathVector tangent;    // unit
  VekMathVector curvature;  // towards the centre, of length kappa
  VekMathVector change;     // of the curvature vector along the arc
};

namespace {

using Arc = VekMathConnectArc;

double Factorial(int n) { return n < 2 ? 1 : n * Factorial(n - 1); }

// The normal section of a surface along a unit direction in its tangent plane. False at degenerate points.
bool Section(const VekMathVector* first, const VekMathVector* second, const VekMathVector* third,
             const VekMathVector& normal, const VekMathVector& direction, int order, double& curvature, Arc& arc) {
  const VekMathVector &Su = first[0], &Sv = first[1];
  // det / (E G) is the squared sine of the angle between Su and Sv. A sine below about 1e-6 or a
  // vanishing derivative is refused before det becomes a divisor.
  const double E = Su * Su, F = Su * Sv, G = Sv * Sv, det = E * G - F * F;
  if (!(det > 1e-12 * E * G)) return false;
  const auto solve = [&](const VekMathVector& a, double* uv) {  // parameters of a tangent vector
    const double p = a * Su, q = a * Sv;
    uv[0] = (G * p - F * q) / det;
    uv[1] = (E * q - F * p) / det;
  };
  double d[2], bend[2];
  solve(direction, d);
  // Second derivative of the surface along the straight parameter line d. Only its normal part is
  // curvature; the tangential part comes from the parametrisation.
  const VekMathVector along = second[0] * (d[0] * d[0]) + second[1] * (2 * d[0] * d[1]) + second[2] * (d[1] * d[1]);
  curvature = along * normal;
  arc.tangent = direction;
  arc.curvature = normal * curvature;
  if (!(order & kThird)) return true;
  solve(-along, bend);  // keeps the section in its plane
  const VekMathVector cubic = third[0] * (d[0] * d[0] * d[0]) + third[1] * (3 * d[0] * d[0] * d[1]) +
                              third[2] * (3 * d[0] * d[1] * d[1]) + third[3] * (d[1] * d[1] * d[1]);
  const VekMathVector mixed =
      second[0] * (d[0] * bend[0]) + second[1] * (d[0] * bend[1] + d[1] * bend[0]) + second[2] * (d[1] * bend[1]);
  // The cubic term is the third derivative on the straight parameter line, the mixed one the
  // effect of bending that line.
  const double growth = normal * cubic + 3 * (normal * mixed);
  // The normal turns as well, which adds -k^2 along the direction: on a circle of radius 2 growth
  // is 0 and the change is -0.25 times the tangent.
  arc.change = normal * growth - direction * (curvature * curvature);
  return true;
}

}  // namespace

// The int is not used. At scale 1000 the limits become 1e-10 and 1e4.
VekMathLocalConnectChecker::VekMathLocalConnectChecker(const VekTolerance& tolerance, int)
    : low_(1e-7 / tolerance.Scale()), high_(1e7 / tolerance.Scale()), scale_(tolerance.Scale()) {}

// Absolute values, not divided by the scale as the defaults are.
void VekMathLocalConnectChecker::SetCurvatureTolerances(double low, double high) {
  low_ = low;
  high_ = high;
}

// --- Reading the data

bool VekMathLocalConnectChecker::Read(Crv c, int order, VekMathConnectArc& arc) const {
  // The first derivative must be flagged even for a line or a singular point. Higher orders may be
  // missing only for a line.
  if (!(c.order_ & kFirst) || (order & ~c.order_ & (c.isLine_ ? 0 : ~0))) return false;
  const int p = c.singularOrders_[0], q = c.singularOrders_[1];
  arc = Arc();
  if (p > 0) {
    arc.tangent = c.singularDerivs_[0];
    if (!MakeUnit(arc.tangent)) return false;
    if (order & (kSecond | kThird)) {
      if (q < 2 * p || order & kThird) return false;  // infinitely bent, or nothing known of its change
      // Length grows as |dp| t^p / p!, the sideways shift as t^q / q!, and curvature is twice the
      // shift over the squared length. For (t^2, t^4), dp = (2, 0) and dq = (0, 24): ratio = 2 / 2
      // = 1 and kappa = 2 * 24 / 24 = 2, that of y = x^2. A larger q leaves the curvature at its
      // default vector.
      if (q == 2 * p) {
        const VekMathVector& dq = c.singularDerivs_[1];
        const VekMathVector across = dq - arc.tangent * (dq * arc.tangent);
        const double ratio = Factorial(p) / c.singularDerivs_[0].Norm();
        arc.curvature = across * (2 * ratio * ratio / Factorial(q));
      }
    }
    if (c.orientation_ < 0) arc.tangent = -arc.tangent;
    return true;
  }
  arc.tangent = c.derivs_[0];
  const double speed = arc.tangent.Norm();
  if (!MakeUnit(arc.tangent)) return false;
  if (!c.isLine_ && order & (kSecond | kThird)) {
    const VekMathVector &T = arc.tangent, &d2 = c.derivs_[1], &d3 = c.derivs_[2];
    // `along` is also the derivative of the speed. On a circle of radius 2 run at speed 2, d2 has
    // length 2 and the curvature is 2 / 4 = 0.5.
    const double along = d2 * T, square = speed * speed;
    arc.curvature = (d2 - T * along) / square;
    if (order & kThird) {
      // `turn` is the derivative of T by the parameter. The change is the quotient rule on (d2 - T
      // along) / speed^2, divided once more by the speed to pass to arc length.
      const VekMathVector turn = arc.curvature * speed;
      const double alongChange = d3 * T + d2 * turn;
      arc.change = ((d3 - T * alongChange - turn * along) / square - arc.curvature * (2 * along / speed)) / speed;
    }
  }
  // Reversal flips the derivatives of odd order, tangent and change; the curvature vector still
  // points to the same centre.
  if (c.orientation_ < 0) {
    arc.tangent = -arc.tangent;
    arc.change = -arc.change;
  }
  return true;
}

bool VekMathLocalConnectChecker::ReadAcross(Sur s, int order, double& curvature, VekMathConnectArc& arc) const {
  // An edge that is null or parallel to the normal gives no direction and fails in MakeUnit.
  VekMathVector normal = s.normal_, across = s.normal_ ^ s.edge_;
  if ((order | kFirst) & ~s.order_ || !MakeUnit(normal) || !MakeUnit(across)) return false;
  return Section(s.first_, s.second_, s.third_, normal, across, order, curvature, arc);
}

bool VekMathLocalConnectChecker::ReadAlong(Sur s, const VekMathVector& tangent, int order, double& curvature,
                                           VekMathConnectArc& arc) const {
  VekMathVector normal = s.normal_;
  if ((order | kFirst) & ~s.order_ || !MakeUnit(normal)) return false;
  // Section needs a direction inside the tangent plane; a tangent along the normal leaves none.
  VekMathVector inPlane = tangent - normal * (tangent * normal);
  if (!MakeUnit(inPlane)) return false;
  return Section(s.first_, s.second_, s.third_, normal, inPlane, order, curvature, arc);
}

// Small curvatures count as none; too large ones are undefined.
bool VekMathLocalConnectChecker::Settle(double& k) const {
  // Negated so that NaN is refused too. Setting small values to exactly 0 keeps two tiny
  // curvatures from deviating by a large percentage.
  if (!(std::fabs(k) <= high_)) return false;
  if (std::fabs(k) < low_) k = 0;
  return true;
}

double VekMathLocalConnectChecker::CombAngle(const VekMathConnectArc& a, const VekMathConnectArc& b) const {
  // The change is one over a squared length, so the squared scale makes it a plain number that can
  // be added to a unit tangent.
  const double unit = scale_ * scale_;
  return Angle(a.tangent + a.change * unit, b.tangent + b.change * unit);
}

// --- Measures

namespace {

template <class A, class B>
int Gap(const A& a, const B& b, int orders, double& gap) {
  gap = 0;
  // Here gap stays 0, so only the returned 0 tells missing points from a true contact.
  if (!(orders & kPoint)) return 0;
  gap = a.DistanceTo(b);
  return std::isfinite(gap);
}

}  // namespace

int VekMathLocalConnectChecker::G0Continuity(Crv a, Crv b, double& gap) {
  return Gap(a.point_, b.point_, a.order_ & b.order_, gap);
}
int VekMathLocalConnectChecker::G0Continuity(Crv a, Sur b, double& gap) {
  return Gap(a.point_, b.point_, a.order_ & b.order_, gap);
}
int VekMathLocalConnectChecker::G0Continuity(Sur a, Sur b, double& gap) {
  return Gap(a.point_, b.point_, a.order_ & b.order_, gap);
}

int VekMathLocalConnectChecker::G1Continuity(Crv a, Crv b, double& angle) {
  Arc p, q;
  angle = 0;
  if (!Read(a, 0, p) || !Read(b, 0, q)) return 0;
  angle = Angle(p.tangent, q.tangent);
  return 1;
}

int VekMathLocalConnectChecker::G1Continuity(Crv a, Sur b, double& angle) {
  Arc p;
  VekMathVector normal = b.normal_;
  angle = 0;
  if (!Read(a, 0, p) || !MakeUnit(normal)) return 0;
  // With sine and cosine swapped against Angle, this is the angle to the plane, whichever way the
  // normal points.
  angle = std::atan2(std::fabs(p.tangent * normal), (p.tangent ^ normal).Norm());
  return 1;
}

int VekMathLocalConnectChecker::G1Continuity(Sur a, Sur b, double& angle) {
  VekMathVector p = a.normal_, q = b.normal_;
  angle = 0;
  if (!MakeUnit(p) || !MakeUnit(q)) return 0;
  angle = Angle(p, q);
  return 1;
}

int VekMathLocalConnectChecker::G2Continuity(Crv a, Crv b, double& deviation, double& angle, double& delta,
                                             double& error) {
  Arc p, q;
  deviation = angle = delta = error = 0;
  if (!Read(a, kSecond, p) || !Read(b, kSecond, q)) return 0;
  double k1 = p.curvature.Norm(), k2 = q.curvature.Norm();
  if (!Settle(k1) || !Settle(k2)) return 0;
  // Nulled with their settled lengths, so that error and delta agree with deviation.
  if (k1 == 0) p.curvature = VekMathVector();
  if (k2 == 0) q.curvature = VekMathVector();
  // Compares lengths only: curvatures of 0.5 to opposite sides give deviation 0, but angle pi,
  // error 1 and delta 2.
  deviation = Deviation(k1, k2);
  if (k1 > 0 && k2 > 0) angle = Angle(p.curvature, q.curvature);
  error = (p.curvature - q.curvature).Norm();
  delta = error > 0 ? error / std::max(k1, k2) : 0;
  return 1;
}

int VekMathLocalConnectChecker::G2Continuity(Crv a, Sur b, double& deviation, int& sameConvexity) {
  Arc p, q;
  deviation = 0;
  sameConvexity = 1;
  double k1 = 0, k2 = 0;
  if (!Read(a, kSecond, p) || !ReadAlong(b, p.tangent, kSecond, k2, q)) return 0;
  // The normal supplies only the sign, to match the signed k2; the size is the curve's whole
  // curvature.
  k1 = p.curvature.Norm() * (p.curvature * b.normal_ < 0 ? -1 : 1);
  if (!Settle(k1) || !Settle(k2)) return 0;
  deviation = Deviation(k1, k2);
  // A flat side agrees with either convexity.
  sameConvexity = k1 * k2 >= 0;
  return 1;
}

int VekMathLocalConnectChecker::G2Continuity(Sur a, Sur b, double& deviation, int& sameConvexity) {
  Arc p, q;
  deviation = 0;
  sameConvexity = 1;
  double k1 = 0, k2 = 0;
  // Each side uses its own normal, so opposite normals give equal bends opposite signs and a
  // deviation of 200.
  if (!ReadAcross(a, kSecond, k1, p) || !ReadAcross(b, kSecond, k2, q) || !Settle(k1) || !Settle(k2)) return 0;
  deviation = Deviation(k1, k2);
  sameConvexity = k1 * k2 >= 0;
  return 1;
}

int VekMathLocalConnectChecker::G3Continuity(Crv a, Crv b, double& combAngle) {
  Arc p, q;
  combAngle = 0;
  if (!Read(a, kSecond | kThird, p) || !Read(b, kSecond | kThird, q)) return 0;
  combAngle = CombAngle(p, q);
  return std::isfinite(combAngle);
}

int VekMathLocalConnectChecker::G3Continuity(Crv a, Sur b, double& combAngle) {
  Arc p, q;
  double curvature = 0;
  combAngle = 0;
  // The oriented tangent makes the section run the same way as the curve; reversed, its change
  // would flip.
  if (!Read(a, kSecond | kThird, p) || !ReadAlong(b, p.tangent, kSecond | kThird, curvature, q)) return 0;
  combAngle = CombAngle(p, q);
  return std::isfinite(combAngle);
}

int VekMathLocalConnectChecker::G3Continuity(Sur a, Sur b, double& combAngle) {
  double deviation = 0;
  int sameConvexity = 0;
  return G3Continuity(a, b, combAngle, deviation, sameConvexity);
}

int VekMathLocalConnectChecker::G3Continuity(Sur a, Sur b, double& combAngle, double& deviation, int& sameConvexity) {
  Arc p, q;
  combAngle = deviation = 0;
  sameConvexity = 1;
  double k1 = 0, k2 = 0;
  if (!ReadAcross(a, kSecond | kThird, k1, p) || !ReadAcross(b, kSecond | kThird, k2, q)) return 0;
  // Computed before Settle, so combAngle may be filled although 0 is returned.
  combAngle = CombAngle(p, q);
  if (!Settle(k1) || !Settle(k2)) return 0;
  deviation = Deviation(k1, k2);
  sameConvexity = k1 * k2 >= 0;
  return std::isfinite(combAngle);
}
