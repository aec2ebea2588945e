/*
 * Describes fillets with a single arc between three surfaces, from the conditions on a section to
 * the finished surface and curves. Six conditions on seven unknowns leave a track to march along.
 * For a point of that track the interpolator adds the ball's centre, the arc's middle, its half
 * angle and the place of the second contact, and it measures how far a row strays from a true
 * section. The piece then builds surface, inner border and section circles from these columns,
 * without solving again. All of them rely on the same column numbers, so the constants, the layout
 * and their uses must change together.
 */
#include "VekTriTangentFillet.h"

#include <algorithm>
#include <cmath>

#include "VekBlendArc.h"
#include "VekCircle.h"
#include "VekConnectInterpol.h"
#include "VekConnectSupport.h"
#include "VekFilletSurface.h"
#include "VekGeoFactory.h"
#include "VekGeoFactoryProtected.h"
#include "VekMathPlane.h"
#include "VekPSpline.h"
#include "VekTriTangentEquation.h"

namespace {

constexpr int kRadius = VekTriTangentComputer::kRadius;
// Behind the contacts and the centre: the middle of the arc, the angle from there to its ends, and where the second
// contact stands on it, in these angles from the first one.
constexpr int kMiddle = 19, kHalfAngle = 22, kPlace = 23;

// (u0, v0, u1, v1, u2, v2, r): the section's plane holds the normal of the second support and leans as much towards the
// first as towards the third.
struct TouchingArc {
  // Three conditions for each outer support make six, one fewer than the unknowns, so the
  // solutions form a curve.
  static constexpr int kUnknowns = 7;
  VekBlendSides sides;
  template <class Real>
  void operator()(const Real* x, Real* f) const {
    VekPlace<Real> places[3];
    for (int i = 0; i < 3; ++i) places[i] = VekPlaceOnSurface(sides[i], x + 2 * i);
    // Normal to the section's plane. Being square to N1, it puts that normal in the plane; being
    // square to N0 - N2, it gives both outer normals the same component across it. It has no
    // direction where N1 is parallel to N0 - N2.
    const VekTriple<Real> along = (places[1].N ^ (places[0].N - places[2].N)).Unit(),
                          centre = VekCentreAbove(places[1], x[kRadius]);
    for (const int i : {0, 2}) {
      // The outer normals usually lean out of the section's plane, so only their part within it,
      // made a unit again, leads from the contact to the arc's centre.
      const VekTriple<Real> up = (places[i].N - along * (places[i].N * along)).Unit();
      // The offset is 0 for the first support and 3 for the third, so the two triples of
      // conditions don't overlap.
      VekCoincide(places[i].P + up * x[kRadius], centre, f + 3 * i / 2);
    }
  }
  template <class Real>
  VekTriple<Real> LocateCentre(const Real* x) const {
    return VekCentreAbove(VekPlaceOnSurface(sides[1], x + 2), x[kRadius]);
  }
};

// Computes the derived columns with their first two derivatives, and measures the error of a row.
class Interpol : public VekConnectInterpol {
 public:
  using VekConnectInterpol::VekConnectInterpol;

 protected:
  void ComputeSection(const VekBlendMotion* points, const VekBlendMotion*, double* X, double* dX,
                      double* d2X) override {
    using Triple = VekTriple<VekBlendSeries>;
    VekBlendMotion at;
    equation_->EvalCentre(X, dX, d2X, at);
    const auto read = [](const VekBlendMotion& m) {
      Triple triple;
      for (int k = 0; k < 3; ++k) triple.x[k] = {m.value[k], m.first[k], m.second[k]};
      return triple;
    };
    const auto write = [=](const VekBlendSeries& number, int column) {
      X[column] = number.value, dX[column] = number.first, d2X[column] = number.second;
    };
    const VekBlendSeries radius(X[kRadius], dX[kRadius], d2X[kRadius]);
    // The arm to the second contact, less its part along the chord, points to the arc's middle.
    // This puts the middle on the side of the chord where the second contact stands.
    const Triple centre = read(at), arm = read(points[1]) - centre, chord = (read(points[2]) - read(points[0])).Unit();
    const Triple up = (arm - chord * (arm * chord)).Unit(), middle = centre + up * radius;
    for (int k = 0; k < 3; ++k) write(centre.x[k], layout_.centre + k), write(middle.x[k], kMiddle + k);
    // Angles from the middle, by their tangents; half the section's own by that of its half.
    const auto turn = [](const VekBlendSeries& across, const VekBlendSeries& high) {
      const VekBlendSeries t = across / high;
      const double slope = 1 / (1 + t.value * t.value);
      // Value, first and second derivative of the arc tangent: for t = 1 these are pi/4, 0.5 and
      // -0.5.
      return t.Apply(std::atan(t.value), slope, -2 * t.value * slope * slope);
    };
    const Triple end = read(points[2]) - centre;
    // The tangent of half an angle is sine / (1 + cosine), here with both scaled by the radius. At
    // a right angle the quotient is 1, which gives twice 45 degrees, whereas sine / cosine would
    // divide by zero.
    const VekBlendSeries half = VekBlendSeries(2) * turn(end * chord, end * up + radius);
    // The place is 0 at the first contact, 1 at the middle and 2 at the third. With a half angle
    // of 0.8, a contact 0.4 beyond the middle gets 1.5.
    write(half, kHalfAngle), write(VekBlendSeries(1) + turn(arm * chord, arm * up) / half, kPlace);
  }

  void MeasureSection(const double* X, const VekBlendContact* contacts, double& squareLength,
                      VekMathVector* directions) const override {
    VekConnectInterpol::MeasureSection(X, contacts, squareLength, directions);
    const VekMathVector centre(X + layout_.centre), middle = VekMathVector(X + kMiddle) - centre;
    const double radius = X[kRadius], cosine = std::cos(X[kHalfAngle]);
    VekMathVector arms[3];
    for (int i = 0; i < 3; ++i) {
      arms[i] = VekMathVector(X + layout_.contacts[i].point) - centre;
      // Each term added from here on is a squared length that vanishes for an exact section: the
      // contacts must lie one radius from the centre.
      squareLength += std::pow(arms[i].Norm() - radius, 2);
    }
    // The second contact's arm must also run exactly against its normal on the chosen side.
    squareLength += (arms[1] + contacts[1].N * (sides_[1].GetSide() * radius)).SquareNorm();
    squareLength += std::pow(middle.Norm() - radius, 2);
    for (const int i : {0, 2}) {
      // The stored half angle must agree with the one between the end and the middle, compared as
      // lengths along the arm to the middle.
      squareLength += std::pow(arms[i] * middle / radius - cosine * radius, 2);
      // Tangent of the arc at this end, towards the middle; its length is the sine of the half
      // angle.
      directions[i] = (middle - arms[i] * cosine) / radius;
    }
    // Where the second contact stands beside the arc, its place there grows without end as the arc gets short.
    if (X[kPlace] < 0 || X[kPlace] > 2) {
      const double angle = X[kHalfAngle], turn = X[kPlace] * angle;
      // Continues the circle through the first contact and the middle by the angle `turn`. Place 0
      // yields the first contact and place 1 the middle, once divided by the sine below.
      const VekMathVector there = arms[0] * std::sin(angle - turn) + middle * std::sin(turn);
      squareLength += (there / std::sin(angle) - arms[1]).SquareNorm();
    }
    const VekMathVector chord = arms[2] - arms[0];
    // The chord without its part along the second arm is the arc's direction at that contact.
    directions[1] = chord - arms[1] * (chord * arms[1] / arms[1].SquareNorm());
  }
};

}  // namespace

// Columns 0 to 6 hold the unknowns, 7 to 15 the three contact points, 16 to 18 the centre, 19 to
// 21 the middle, then the half angle. The last column, `kPlace`, has no entry here.
const VekBlendLayout VekTriTangentFillet::kLayout = {
    .size = 24,
    .unknowns = 7,
    .contacts = {{0, 7}, {2, 10}, {4, 13}},
    .centre = 16,
    .angle = kHalfAngle,
    .faces = {{0, 2, 1}, {}},
    .middle = kMiddle,
};

std::unique_ptr<VekConnectEquation> VekTriTangentFillet::CreateEquation(double) const {
  return std::make_unique<VekTriTangentEquation<TouchingArc>>(configuration_, tolerance_, TouchingArc{sides_});
}

// The section is a circle on the ball that touches the outer supports, and its plane holds the middle normal. Both
// outer normals lean across it alike.
VekTriTangentSearch::Arm VekTriTangentFillet::TellArm() const {
  return [](const VekMathVector* normals, const VekMathVector& chord) {
    VekMathVector along = normals[1] ^ chord;
    if (const double length = along.Norm(); length > 0) along /= length;
    // Clamped so that rounding can't make the root below negative. As `along` is square to the
    // middle normal, the result has unit length: a lean of 0.6 gives 0.8 of the normal and 0.6 of
    // `along`. If the normal is parallel to the chord, `along` is zero and the normal itself comes
    // back.
    const double sine = std::clamp(0.5 * ((normals[0] + normals[2]) * along), -1., 1.);
    return normals[1] * std::sqrt(1 - sine * sine) + along * sine;
  };
}

std::unique_ptr<VekConnectInterpol> VekTriTangentFilletCutter::CreateInterpolator() const {
  return std::make_unique<Interpol>(configuration_, computer_.GetLayout(), computer_.GetSides(),
                                    computer_.GetImplicitSystem(), computer_.GetDomain(), GetAllowedLength(),
                                    kVekArcAngleError, factory_->GetToleranceObject());
}

VekSurface* VekTriTangentFilletPiece::CreateBlendSurface(int, const VekBlendArc& rows, int& orientation) {
  const auto guide = [this](int i) { return static_cast<VekPCurve*>(GetGuide(i)); };
  return VekGeoFactoryProtected::GetFactoryProtectedInterface(factory_)->CreateTriTangentFilletSurface(
      rows.params, rows.points, rows.d1, rows.d2, layout_.contacts[0].point, kMiddle, layout_.centre, kHalfAngle,
      static_cast<short>(rest_), supports_[0]->surface, supports_[1]->surface, supports_[2]->surface,
      supports_[0]->orientation, supports_[1]->orientation, supports_[2]->orientation, guide(0), guide(1), guide(2),
      orientation);
}

// The sections run through the surface's second parameter as fast as their angle grows.
VekPCurve* VekTriTangentFilletPiece::CreateInnerBorder(VekSurface* surface, const VekBlendArc& rows) const {
  double u0, low, u1, high;
  surface->GetMaxLimits().GetExtremities(u0, low, u1, high);
  const double half = (high - low) / 2;
  VekMathSetOfPointsND places(2), d1(2), d2(2);
  for (int row = 0; row < rows.GetNumberOfRows(); ++row) {
    // Place 0 falls on `low` and 2 on `high`: in a range from 0 to 3, place 1.5 lands at 2.25. A
    // contact beside the arc lands outside the range.
    const double at[2] = {rows.GetParam(row), low + half * rows.points[row][kPlace]},
                 first[2] = {1, half * rows.d1[row][kPlace]}, second[2] = {0, half * rows.d2[row][kPlace]};
    places.AddPoint(at), d1.AddPoint(first), d2.AddPoint(second);
  }
  return factory_->CreatePSpline(rows.params, places, d1, d2, 0, 1, surface);
}

void VekTriTangentFilletPiece::CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param,
                                           int support, int first, int second) {
  FindFace(first, second, "VekTriTangentFilletPiece::CreateCurve");
  const std::vector<double> row = EvalRow(support, param);
  const VekMathVector centre(&row[size_t(layout_.centre)]),
      middle = VekMathVector(&row[size_t(kMiddle)]) - centre,
      start = VekMathVector(&row[size_t(layout_.contacts[0].point)]) - centre;
  // Start and middle span the plane, since the two ends of a half circle lie opposite each other
  // and would determine none. Angles count from the first contact through the middle, so twice the
  // half angle ends at the third.
  section = factory_->CreateCircle(row[size_t(kRadius)], VekMathPlane(VekMathPoint() + centre, start, middle), 0,
                                   2 * row[size_t(kHalfAngle)]);
  // Without a circle the limits stay as the caller passed them.
  if (section) limits = section->GetLimits();  // it may have shrunk to a point
}
