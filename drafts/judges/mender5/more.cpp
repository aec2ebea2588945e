// Machine parts that touch, each with a closed form of what they share. README.md tells what is asked and how to run it.
#include <sys/mman.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "MakeKnots.h"
#include "TestModel.h"
#include "VekCartesianPoint.h"
#include "VekCone.h"
#include "VekCylinder.h"
#include "VekEdgeCurve.h"
#include "VekError.h"
#include "VekGeoFactory.h"
#include "VekMathAxis.h"
#include "VekMathConstants.h"
#include "VekMathDirection.h"
#include "VekMathGridOfPoints.h"
#include "VekMathLine.h"
#include "VekMathPlane.h"
#include "VekMathSetOfPoints.h"
#include "VekMathTransformation.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekRevolutionSurface.h"
#include "VekSphere.h"
#include "VekTabulatedCylinder.h"
#include "VekTorus.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

using P = VekMathPoint;
using V = VekMathVector;
using Map = VekMathTransformation;
// Unit directions shared by the scenes. Throughout, `^` is the cross product, `*` between two
// vectors the scalar product, and a part's second direction is z ^ x.
static const V X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
static constexpr double pi = VekPI, r0 = 1e-3;  // the latter: the resolution

// ---------------------------------------------------------------------------------------------------------- the parts
// Lengths are in units of the scene.
struct Outline {
  // Either 1 or 2. Arc needs 2, because each of its spans is a rational quadratic.
  int degree;
  // Control points as {first, second, weight}. The coordinates are not multiplied by the weight.
  // Make reads the first as radius and the second as height for a turned part, and both as
  // coordinates of the profile for an extruded one.
  std::vector<std::array<double, 3>> at;  // with weights
  Outline(double a, double b, int degree = 2) : degree(degree), at{{a, b, 1}} {}
  // Goes straight from the last point to (a, b). With degree 2 a span needs a middle control
  // point, so the halfway point is added first: from (2, 2) to (2, 1) this gives (2, 1.5), then
  // (2, 1).
  Outline& Line(double a, double b) {
    if (degree == 2) at.push_back({(at.back()[0] + a) / 2, (at.back()[1] + b) / 2, 1});
    return at.push_back({a, b, 1}), *this;
  }
  // From where the outline has come to, around (a, b), in n arcs.
  Outline& Arc(double a, double b, double r, double from, double to, int n) {
    // Half the angle of one arc, whose cosine is the weight of the middle control point. For a
    // quarter circle half is pi / 4 and w is 0.7071, which puts that point at 1.414 r. Each arc
    // must stay below a half turn, or w reaches zero. If to is less than from, half is negative
    // and the arcs run clockwise.
    const double half = (to - from) / n / 2, w = std::cos(half);
    for (int i = 0; i < n; ++i) {
      // The angles of the middle and the end of this arc. Its start isn't stored: the last point
      // of the outline has to lie there already, and nothing checks that.
      const double m = from + (2 * i + 1) * half, e = m + half;
      at.push_back({a + r / w * std::cos(m), b + r / w * std::sin(m), w});
      at.push_back({a + r * std::cos(e), b + r * std::sin(e), 1});
    }
    return *this;
  }
};
// One surface to be made, before scaling and placing. What the numbers mean depends on the kind:
// for a plane, a to b and low to high are the limits along x and y; for a ring, a and b are the
// two radii and low to high the angles around the tube; for a cone, a and b are the radii at low
// and high.
struct Part {
  char kind = 0;  // p plane, c cylinder, k cone, b ball, r ring, e extruded, t turned, f free
  P o;
  V x, z;
  double a = 0, b = 0, low = 0, high = 0;  // radii, heights
  // How far round the axis the surface goes, in steps of 90 degrees. Four close it.
  int quarters = 4;
  Outline outline{0, 0};
  int nu = 0, nv = 0;
  // Row by row with the first index running fastest, so entry (i, j) is at j * nu + i. Patch fills
  // it in this order and Make reads it so.
  std::vector<P> grid;  // nv rows of nu
};
// Turns x around z by the angle, for unit vectors at right angles. Used as the x of a turned part,
// it moves the seam and leaves the shape as it is.
static V Seam(V x, V z, double angle) { return std::cos(angle) * x + std::sin(angle) * (z ^ x); }
static P At(double x, double y, double z) { return P(x, y, z); }

static Part Plate(P o, V x, V y, double x0, double x1, double y0, double y1) {
  // Stores the normal x ^ y. Make gets y back as z ^ x, which holds if x and y are unit vectors at
  // right angles.
  Part p{'p', o, x, x ^ y};
  p.a = x0, p.b = x1, p.low = y0, p.high = y1;
  return p;
}
static Part Pipe(P o, V z, V x, double r, double low, double high, int quarters = 4) {
  Part p{'c', o, x, z, r, r, low, high, quarters};
  // The radii and heights above serve the exact form. This straight profile of degree 1 serves the
  // NURBS form, and the two must describe the same surface. Cone, Ball and Ring keep the same
  // pair.
  p.outline = Outline(r, low, 1).Line(r, high);
  return p;
}
static Part Cone(P o, V z, V x, double from, double to, double low, double high) {
  Part p{'k', o, x, z, from, to, low, high};
  p.outline = Outline(from, low, 1).Line(to, high);
  return p;
}
static Part Ball(P o, V z, V x, double r) {
  Part p{'b', o, x, z, r};
  // A half circle from pole to pole in two quarter arcs. It starts at (0, -r), just where the arc
  // of -pi / 2 starts.
  p.outline = Outline(0, -r).Arc(0, 0, r, -pi / 2, pi / 2, 2);
  return p;
}
static Part Ring(P o, V z, V x, double R, double r, int quarters = 4, double from = 0, double to = 2 * pi) {
  Part p{'r', o, x, z, R, r, from, to, quarters};
  // One arc for each quarter turn of the tube, rounded to the nearest number: 0 to 2 pi gives 4
  // arcs and 9 control points. The first point is computed from the same angle as the arc, so that
  // they join.
  p.outline = Outline(R + r * std::cos(from), r * std::sin(from)).Arc(R, 0, r, from, to, std::lround((to - from) / (pi / 2)));
  return p;
}
static Part Extruded(P o, V z, V x, Outline outline, double low, double high) {
  Part p{'e', o, x, z, 0, 0, low, high};
  p.outline = outline;
  return p;
}
static Part Turned(P o, V z, V x, Outline outline) {
  Part p{'t', o, x, z};
  p.outline = outline;
  return p;
}
static Part Free(int nu, int nv, std::vector<P> grid) {
  // The points of the grid are relative to the origin, with X and Z as directions, so that their
  // coordinates are those of the scene.
  Part p{'f', P(), X, Z};
  p.nu = nu, p.nv = nv, p.grid = std::move(grid);
  return p;
}

// Knots 0, 1, 2 and so on, one span for each `degree` control points, with inner knots of full
// multiplicity so that each span is a Bézier piece. count - 1 must be a multiple of the degree: 5
// points of degree 2 give the knots 0, 1, 2, and the one inner knot is double.
static VekKnotVector Knots(int degree, int count) {
  std::vector<double> knots;
  for (int i = 0; i <= (count - 1) / degree; ++i) knots.push_back(i);
  return MakeKnots(degree, knots, std::vector<int>(knots.size() - 2, degree));
}
// Rounds each coordinate to a multiple of the unit, as if typed with few digits: with 1e-3,
// 1.23456 becomes 1.235. A unit of 0 leaves the point alone.
static P Type(P p, double unit) {
  for (int k = 0; k < 3 && unit > 0; ++k) p[k] = std::round(p[k] / unit) * unit;
  return p;
}

// `form`: E exact, N as a NURBS surface whose control points are multiples of `unit`, O exact with a typed origin.
static VekSurface* Make(VekGeoFactory* f, const Part& p, const Map& place, double L, char form, double unit) {
  // Scales by L first and then places, so that the move of a far way does not grow with the size.
  // Directions are not scaled.
  P o = place * P(L * p.o[0], L * p.o[1], L * p.o[2]);
  const V x = place * p.x, z = place * p.z, y = z ^ x;
  // For O the origin alone is rounded and the directions stay exact, so a part is shifted slightly
  // but keeps its shape.
  if (form == 'O') o = Type(o, unit);
  const VekMathAxis axis(o, x, y, z);
  const double turn = p.quarters * pi / 2;
  const std::vector<std::array<double, 3>>& at = p.outline.at;
  const int n = static_cast<int>(at.size()), degree = p.outline.degree;
  if (form != 'N') switch (p.kind) {
      case 'p': {
        VekPlane* const plane = f->CreatePlane(VekMathPlane(o, x, y));
        // The limits are given as low u, low v, high u, high v, hence a, low, b, high.
        plane->SetLimits(VekSurLimits(L * p.a, L * p.low, L * p.b, L * p.high, plane->GetParamReference()));
        return plane;
      }
      case 'c': return f->CreateCylinder(axis, L * p.a, L * p.low, L * p.high, 0, turn);
      case 'k':
        // The axis starts at the height `low`, where the radius is a, and the length is measured
        // along the slant. From radius 1 to 2 over a height of 1, the angle is 45 degrees and the
        // length 1.414. A cone that narrows has b - a below zero and an angle above 90 degrees.
        return f->CreateCone(VekMathAxis(o + L * p.low * z, x, y, z), L * p.a, std::atan2(p.high - p.low, p.b - p.a), 0,
                             turn, 0, L * std::hypot(p.high - p.low, p.b - p.a));
      case 'b': return f->CreateSphere(axis, L * p.a);
      case 'r': return f->CreateTorus(axis, L * p.a, 0, turn, L * p.b, p.low, p.high);
      case 'e':
      case 't': {
        // The profile lies in the plane of x and y when it is extruded along z, and in the plane
        // of x and z when it is turned around z.
        VekMathSetOfPoints poles(n);
        std::vector<double> weights;
        for (int i = 0; i < n; ++i)
          poles[i] = o + L * at[i][0] * x + L * at[i][1] * (p.kind == 'e' ? y : z), weights.push_back(at[i][2]);
        // Degree 1 means a plain polyline, so the curve is made without weights. Degree 2 may hold
        // arcs and needs them.
        VekCurve* const line = f->CreateNurbsCurve(Knots(degree, n), degree == 2, poles, degree == 2 ? weights.data() : nullptr);
        if (p.kind == 't') return f->CreateRevolutionSurface(line, line->GetLimits(), axis, 0, turn);
        return f->CreateTabulatedCylinder(line, line->GetLimits(), VekMathDirection(z), L * p.low, L * p.high);
      }
    }
  // Free parts come here in every form, since they have no closed one. Without this, the forms E
  // and O would have their control points rounded too.
  if (form != 'N') unit = 0;
  if (p.kind == 'p' || p.kind == 'f') {
    // A plate becomes a patch of 2 by 2 corners. With nu points of degree nu - 1, each direction
    // is a single span.
    const int nu = p.kind == 'p' ? 2 : p.nu, nv = p.kind == 'p' ? 2 : p.nv;
    VekMathGridOfPoints poles(nu, nv);
    for (int i = 0; i < nu; ++i)
      for (int j = 0; j < nv; ++j) {
        const P at = p.kind == 'f' ? p.grid[j * nu + i] : P(i ? p.b : p.a, j ? p.high : p.low, 0);
        poles(i, j) = Type(o + L * (at[0] * x + at[1] * y + at[2] * z), unit);
      }
    return f->CreateNurbsSurface(Knots(nu - 1, nu), Knots(nv - 1, nv), 0, poles, nullptr);
  }
  // An extruded part has its outline in the first direction and two ends in the second. The others
  // have the turn first, with two control points for each quarter and one to begin, so 9 for a
  // full turn, and the outline second.
  const int around = p.kind == 'e' ? n : 2 * p.quarters + 1, along = p.kind == 'e' ? 2 : n;
  VekMathGridOfPoints poles(around, along);
  std::vector<double> weights;
  for (int j = 0; j < along; ++j)
    for (int i = 0; i < around; ++i) {
      if (p.kind == 'e') {
        poles(i, j) = o + L * (at[i][0] * x + at[i][1] * y + (j ? p.high : p.low) * z), weights.push_back(at[i][2]);
      } else {
        // Steps of 45 degrees, where the even ones lie on the circle and the odd ones are the
        // corners between. For a radius of 2, the corner at 45 degrees has weight 0.7071 and
        // distance 2.828, which is the point (2, 2).
        const double angle = i * pi / 4, w = i % 2 ? std::sqrt(0.5) : 1;
        poles(i, j) = o + L * (at[j][0] / w * (std::cos(angle) * x + std::sin(angle) * y) + at[j][1] * z);
        // The surface is a product of circle and profile, so the weights multiply. The radius was
        // divided by the weight of the circle alone, as Arc has already done so for its own.
        weights.push_back(w * at[j][2]);
      }
      // Rounds the position but not the weight. The rounded surface therefore departs a little
      // from the true shape, and two parts that touched may now overlap or come apart, which Ask
      // allows for.
      poles(i, j) = Type(poles(i, j), unit);
    }
  const int du = p.kind == 'e' ? degree : 2, dv = p.kind == 'e' ? 1 : degree;
  return f->CreateNurbsSurface(Knots(du, around), Knots(dv, along), 1, poles, weights.data());
}

// --------------------------------------------------------------------------------------------------------- the scenes
struct Line {
  // Decides how Ask judges the line: X must be told as a crossing, C and B as a contact. For B,
  // the nearest places are held at the borders even on closed surfaces.
  char kind;  // C contact, B contact along a border of both, X crossing
  std::function<P(double)> at;  // of 0 to 1
  // At a small distance x beside the line the gap is about x² / (2 bend). Sheets x² and -0.5 x²
  // are 1.5 x² apart, which gives 0.33. Ask turns this into the width of the strip in which an
  // answer counts.
  std::function<double(double)> bend;  // radius at which the parts leave each other beside it
  bool isClosed = false;
};
// A place where the parts touch in a single point. Its bend is the one in the direction in which
// they part most slowly.
struct Spot {
  P at;
  double bend;
};
// Two parts with all that they share, in units before scaling. Whatever an answer tells beyond
// these lines and spots counts against it, so a list must be complete.
struct Scene {
  std::string name;
  Part parts[2];
  std::vector<Line> lines;
  std::vector<Spot> spots;
  bool isSoft = false;  // has ends where the parts leave each other slowly, or lines that cross
};

static Line Straight(char kind, P a, P b, double bend = 1) {
  return {kind, [=](double s) { return a + s * (b - a); }, [=](double) { return bend; }};
}
static Line Round(char kind, P o, V x, V y, double r, double bend = 1, double from = 0, double to = 2 * pi) {
  // A sweep of more than 6.28 is taken as a full circle, which has no ends to check. The default
  // of 2 pi is 6.2832.
  return {kind,
          [=](double s) {
            const double t = std::lerp(from, to, s);
            return o + r * (std::cos(t) * x + std::sin(t) * y);
          },
          [=](double) { return bend; }, to - from > 6.28};
}
static Line Path(char kind, std::function<P(double)> at, double bend = 1, bool isClosed = false) {
  return {kind, std::move(at), [=](double) { return bend; }, isClosed};
}


static P OfPolynomial(const std::function<P(double, double)>& f, double u, double v) { return f(u, v); }
// A patch of this degree, of a polynomial over [0, 1]².
static Part Patch(int n, const std::function<P(double, double)>& f) {
  std::vector<std::vector<double>> inverse(n + 1, std::vector<double>(n + 1));
  std::vector<std::vector<double>> m(n + 1, std::vector<double>(2 * n + 2));
  for (int i = 0; i <= n; ++i) {
    const double t = 1. * i / n;
    double c = 1;
    // Row i holds the Bernstein polynomials at t = i / n, and c runs through the binomial
    // coefficients: 1, 2, 1 for n = 2. At the ends std::pow(0, 0) is 1, which gives the exact rows
    // 1, 0, 0 and 0, 0, 1.
    for (int k = 0; k <= n; ++k) m[i][k] = c * std::pow(t, k) * std::pow(1 - t, n - k), c = c * (n - k) / (k + 1);
    // The identity beside the matrix. The elimination below turns it into the inverse.
    m[i][n + 1 + i] = 1;
  }
  // Gauss-Jordan elimination. Each column takes the largest entry left as its pivot, is scaled to
  // 1 and cleared from all other rows.
  for (int i = 0; i <= n; ++i) {
    int p = i;
    for (int k = i; k <= n; ++k) if (std::abs(m[k][i]) > std::abs(m[p][i])) p = k;
    std::swap(m[i], m[p]);
    const double d = m[i][i];
    for (double& x : m[i]) x /= d;
    for (int k = 0; k <= n; ++k) if (k != i) { const double g = m[k][i]; for (int j = 0; j < 2 * n + 2; ++j) m[k][j] -= g * m[i][j]; }
  }
  std::vector<P> grid;
  for (int j = 0; j <= n; ++j)
    for (int i = 0; i <= n; ++i) {
      // Applies the inverse in both directions to the values of f. For n = 2 the middle control
      // point is 2 f(0.5) - (f(0) + f(1)) / 2, so t² gives 0, 0, 1.
      P sum;
      for (int k = 0; k <= n; ++k)
        for (int l = 0; l <= n; ++l) { const P at = f(1. * k / n, 1. * l / n); for (int c = 0; c < 3; ++c) sum[c] += m[i][n + 1 + k] * m[j][n + 1 + l] * at[c]; }
      grid.push_back(sum);
    }
  return Free(n + 1, n + 1, grid);
}
// Builds the scenes in one of two variants. Both variants must list them in the same order,
// because main uses one index and one name for the two.
static std::vector<Scene> Draw(bool odd) {
  // With `odd`, the second part of many scenes is turned by 0.7, so that the seams or borders of
  // the two no longer line up.
  const double q = std::sqrt(0.5), a = odd ? 0.7 : 0;
  const P o;
  std::vector<Scene> s;
  // Arcs in each half circle. With 2 the lowest place of a groove is a joint between arcs, with 3
  // it is inside the middle arc, so contacts are asked for both on a knot and off it.
  const int n = odd ? 3 : 2;
  const Part race = Turned(o, Z, X, Outline(2, 2).Line(2, 1).Arc(3, 1, 1, pi, 2 * pi, n).Line(4, 2));
  // The grooves have radii 1 and 0.8, one inside the other, and meet at radius 3 and height 0.
  // Curvatures of 1 / 0.8 - 1 / 1 = 0.25 leave a bend of 4.
  s.push_back({"ring-rail-in-race", {race, Turned(o, Z, Seam(X, Z, a), Outline(2.2, 1.8).Line(2.2, 0.8).Arc(3, 0.8, 0.8, pi, 2 * pi, n).Line(3.8, 1.8))}, {Round('C', o, X, Y, 3, 4)}});
  // Two bulges of radius 0.5 at the heights -1 and 1 on a shaft of radius 1, so the widest places
  // have radius 1.5. The sleeve and the vee below are measured for that.
  const Outline beads = Outline(1, -1.5).Arc(1, -1, 0.5, -pi / 2, pi / 2, n).Line(1, 0.5).Arc(1, 1, 0.5, -pi / 2, pi / 2, n);
  s.push_back({"shaft-in-stepped-sleeve", {Turned(o, Z, X, Outline(2, -3, 1).Line(1.5, -2).Line(1.5, 2).Line(2, 3)), Turned(o, Z, Seam(X, Z, a), beads)},
               {Round('C', At(0, 0, 1), X, Y, 1.5, 0.5), Round('C', At(0, 0, -1), X, Y, 1.5, 0.5)}});
  const Outline vee = Outline(-3, 3, 1).Line(0, 0).Line(3, 3);
  // The flanks rise at 45 degrees. An axis at height 1.5 / q = 2.121 is 1.5 away from both, so
  // each bulge touches each flank once, at 1.5 q = 1.061 to the side and up. The bend is the
  // larger radius there, 1.5 around the shaft against 0.5 along it.
  s.push_back({"shaft-in-vee", {Extruded(o, -Y, X, vee, -3, 3), Turned(At(0, 0, 1.5 / q), Y, Seam(-Z, Y, a), beads)}, {},
               {{At(1.5 * q, 1, 1.5 * q), 1.5}, {At(1.5 * q, -1, 1.5 * q), 1.5}, {At(-1.5 * q, 1, 1.5 * q), 1.5}, {At(-1.5 * q, -1, 1.5 * q), 1.5}}});
  const Outline down = Outline(-1, 2).Line(-1, 1).Arc(0, 1, 1, pi, 2 * pi, n).Line(1, 2), up = Outline(-0.5, -1.5).Line(-0.5, -0.5).Arc(0, -0.5, 0.5, pi, 0, n).Line(0.5, -1.5);
  // With -Y as the direction of the height, the outline's second coordinate points along Z, and
  // heights count towards -Y. So -2 to 2 and -1 to 3 are y from -2 to 2 and from -3 to 1, and the
  // contact runs over what they have in common, -2 to 1.
  s.push_back({"rail-on-rail", {Extruded(o, -Y, X, down, -2, 2), Extruded(o, -Y, X, up, -1, 3)}, {Straight('C', At(0, -2, 0), At(0, 1, 0), 0.33)}});
  // The upper and the lower rail run at right angles, so the contact shrinks to the origin.
  s.push_back({"rail-across-rail", {Extruded(o, -Y, X, down, -2, 2), Extruded(o, X, Y, up, -1, 3)}, {}, {{o, 1}}});
  // One wavy surface against another with two ridges: the hollows at x = -2 and x = 2 touch the
  // ridges, and nothing touches between. The heights leave y from -1 to 2 in common.
  s.push_back({"rails-on-beads", {Extruded(o, -Y, X, Outline(-3, 1).Arc(-2, 1, 1, pi, 2 * pi, n).Arc(0, 1, 1, pi, 0, n).Arc(2, 1, 1, pi, 2 * pi, n), -2, 2),
                                  Extruded(o, -Y, X, Outline(-2.5, -0.5).Arc(-2, -0.5, 0.5, pi, 0, n).Line(1.5, -0.5).Arc(2, -0.5, 0.5, pi, 0, n), -3, 1)},
               {Straight('C', At(-2, -1, 0), At(-2, 2, 0), 0.33), Straight('C', At(2, -1, 0), At(2, 2, 0), 0.33)}});
  // Free forms
  const double c = std::cos(a), d = std::sin(a);
  // A patch of the height f(x, y) over a square. Turning moves the borders and parameter lines but
  // not the heights, as f still gets the coordinates of the scene. Since a turned x mixes u and v,
  // the degree must be at least the total degree of f: 3 for x² y.
  const auto field = [&](int degree, double size, std::function<double(double, double)> f, bool isTurned) {
    return Patch(degree, [=](double u, double v) {
      double x = size * (2 * u - 1), y = size * (2 * v - 1);
      if (isTurned) { const double p = x; x = c * p - d * y, y = d * p + c * y; }
      return At(x, y, f(x, y));
    });
  };
  const double end = odd ? 1 / std::cos(a) : 1;  // where the turned one ends on x = 0 is farther
  (void)end;
  // The contact along x = 0 over the smaller sheet. The larger one, of half size 1.5, covers it
  // however it is turned, since the corners of the smaller are 1.414 from the middle.
  const auto line = [&](double bend) { return Straight('C', At(0, -1, 0), At(0, 1, 0), bend); };
  s.push_back({"sheets-back-to-back", {field(2, 1, [](double x, double) { return x * x; }, false), field(2, 1.5, [](double x, double) { return -0.5 * x * x; }, true)}, {line(0.33)}});
  s.push_back({"sheet-in-sheet", {field(2, 1, [](double x, double) { return 0.3 * x * x; }, false), field(2, 1.5, [](double x, double) { return 0.2 * x * x; }, true)}, {line(5)}});
  // The sheets share the twist and differ by 0.4 x², so the contact is the straight line x = 0,
  // while their common normal turns along it.
  s.push_back({"sheet-on-twisted-sheet", {field(2, 1, [](double x, double y) { return 0.3 * x * y; }, false), field(2, 1.5, [](double x, double y) { return 0.3 * x * y - 0.4 * x * x; }, true)},
               {Path('C', [](double t) { return At(0, 2 * t - 1, 0); }, 1.25)}});
  // The second sheet lies higher by 0.25 (x² + y² - 1)², which is zero on the unit circle and
  // about d² at a distance d from it, hence a bend of 0.5. On the circle 0.2 x y is 0.1 sin(4 pi
  // t).
  s.push_back({"sheet-on-sheet-in-a-loop", {field(4, 1.5, [](double x, double y) { return 0.2 * x * y; }, false), field(4, 2.5, [](double x, double y) { const double e = x * x + y * y - 1; return 0.2 * x * y + 0.25 * e * e; }, true)},
               {Path('C', [](double t) { return At(std::cos(2 * pi * t), std::sin(2 * pi * t), 0.1 * std::sin(4 * pi * t)); }, 0.5, true)}});
  s.push_back({"sheet-on-sheet-in-a-place", {field(2, 1, [](double x, double y) { return 0.3 * x * y; }, false), field(2, 1.5, [](double x, double y) { return 0.3 * x * y + x * x + 0.7 * y * y; }, true)}, {}, {{o, 0.7}}});
  // The heights are equal where 1.5 x² = 0.0625, so at x = 0.204 to either side and at height
  // 0.0417.
  s.push_back({"sheets-cross-in-two-lines", {field(2, 1, [](double x, double) { return x * x; }, false), field(2, 1.5, [](double x, double) { return 0.0625 - 0.5 * x * x; }, true)},
               {Path('X', [](double t) { return At(std::sqrt(0.0625 / 1.5), 2 * t - 1, 0.0625 / 1.5); }, 0.33), Path('X', [](double t) { return At(-std::sqrt(0.0625 / 1.5), 2 * t - 1, 0.0625 / 1.5); }, 0.33)}});
  // The sheets differ by x² y. That is zero on x = 0, where they touch, and on y = 0, where they
  // cross. The loop below adds the four arms from the middle, so that each line ends where the
  // others begin.
  s.push_back({"sheet-crosses-its-contact", {field(3, 1, [](double x, double y) { return 0.2 * x * y; }, false), field(3, 1.5, [](double x, double y) { return 0.2 * x * y + x * x * y; }, true)}, {}, {}, true});
  for (const V& way : {X, -X, Y, -Y}) {
    Line one = Straight('C', o, o + way);
    // At y = t the gap is t x², so the bend is 0.5 / t. It grows without end towards the middle,
    // and the limit of 0.05 holds it at 10.
    one.bend = [](double t) { return 0.5 / std::max(t, 0.05); };
    if (way[0] != 0) one.kind = 'X', one.bend = [](double) { return 0.5; };
    s.back().lines.push_back(one);
  }
  return s;
}

// ----------------------------------------------------------------------------------------------------------- the ways
struct Way {
  const char *name, *group;
  // One letter for each part, as Make takes them: NE makes the first part a NURBS surface and
  // keeps the second exact.
  const char* forms;  // of both parts
  double unit;
  int place;  // 0 as drawn, 1 turned, 2 turned and 1,000 away
};
static const Way kWays[] = {{"exact", "exact", "EE", 0, 0},        {"exact-turned", "exact", "EE", 0, 1},
                            {"exact-far", "far", "EE", 0, 2},      {"nurbs", "nurbs", "NN", 0, 0},
                            {"nurbs-turned", "nurbs", "NN", 0, 1}, {"nurbs-first", "nurbs", "NE", 0, 1},
                            {"nurbs-second", "nurbs", "EN", 0, 1}, {"typed5", "typed5", "NN", 1e-5, 1},
                            {"typed5-first", "typed5", "NE", 1e-5, 1}, {"typed5-second", "typed5", "EN", 1e-5, 1},
                            {"typed4", "typed4", "NN", 1e-4, 1},   {"typed4-first", "typed4", "NE", 1e-4, 1},
                            {"typed4-second", "typed4", "EN", 1e-4, 1}, {"typed3", "typed3", "NN", 1e-3, 1},
                            {"typed3-first", "typed3", "NE", 1e-3, 1}, {"typed3-second", "typed3", "EN", 1e-3, 1},
                            {"typed4-far", "far", "NN", 1e-4, 2},  {"typed3-far", "far", "NN", 1e-3, 2},
                            {"origins4", "origins", "OO", 1e-4, 1}, {"origins3", "origins", "OO", 1e-3, 1}};
// The columns of the final table. Each group used in kWays must be here, as main looks up its
// index.
static const char* kGroups[] = {"exact", "far", "nurbs", "typed5", "typed4", "typed3", "origins"};
// Factors on the scene. The resolution stays the same, so a larger scene is a finer question.
static const int kSizes[] = {1, 10, 100};

// ---------------------------------------------------------------------------------------------------------- the judge
// The nearest place of a surface, by Newton's steps from the best places of a grid. Held by borders, except where it is
// closed.
static P Foot(const VekSurface& s, const P& at, bool isClosed) {
  double u0, v0, u1, v1, least = HUGE_VAL;
  s.GetLimits().GetExtremities(u0, v0, u1, v1);
  P best;
  const auto look = [&](double u, double v) {
    const P p = s.EvalPoint(s.CreateParam(u, v));
    const double d = p.SquareDistanceTo(at);
    // Keeps the best of all samples and steps, so a start that runs off or ends in a worse place
    // does no harm to the result.
    if (d < least) least = d, best = p;
    return d;
  };
  constexpr int n = 4, m = 5;  // blocks, and places in each
  // Each of the 16 blocks takes 25 samples and starts from its own best. Starting in each block
  // keeps a surface with several near places from being judged by the wrong one.
  for (int block = 0; block < n * n; ++block) {
    double u = 0, v = 0, nearest = HUGE_VAL;
    for (int i = 0; i < m * m; ++i) {
      const double a = std::lerp(u0, u1, (block % n + (i % m + 0.5) / m) / n), b = std::lerp(v0, v1, (block / n + (i / m + 0.5) / m) / n);
      if (const double d = look(a, b); d < nearest) nearest = d, u = a, v = b;
    }
    for (int i = 0; i < 8; ++i) {
      const VekSurParam param = s.CreateParam(u, v);
      V du, dv;
      s.EvalFirstDeriv(param, du, dv);
      const V way = at - s.EvalPoint(param);
      // The step solves the 2 by 2 normal equations for the offset along du and dv. It uses first
      // derivatives alone, which is enough near a surface, where the remaining offset is small.
      const double a = du * du, b = du * dv, c = dv * dv, e = way * du, f = way * dv, det = a * c - b * b;
      // The derivatives are parallel or one of them vanishes, as at the pole of a ball, and the
      // equations have no usable solution. The samples so far still count.
      if (det <= 1e-14 * a * c) break;
      u += (c * e - b * f) / det, v += (a * f - b * e) / det;
      // On a closed surface a step may pass the end by 5 % of the range, since 0.55 is counted
      // from the middle, and so cross the seam. Further out, and on open surfaces, it is held at
      // the border.
      if (!isClosed || std::abs(u - (u0 + u1) / 2) > 0.55 * (u1 - u0)) u = std::clamp(u, u0, u1);
      if (!isClosed || std::abs(v - (v0 + v1) / 2) > 0.55 * (v1 - v0)) v = std::clamp(v, v0, v1);
      look(u, v);
    }
  }
  return best;
}

// One curve of the answer, sampled in space. The two numbers in `ends` name its end points: curves
// that join there carry the same number.
struct Told {
  std::vector<P> places;
  double length = 0, gap = 0;
  int ends[2] = {};
  VekIntersectionSign sign{};
  bool isLoop = false;  // around a single place
};
// One expected line, scaled and placed, as a polyline with a width at each place.
struct Wanted {  // a line in space
  std::vector<P> places;
  std::vector<double> widths;  // of the strip in which it may be told
  double length = 0;
};
static double GetDistance(const P& p, const P& a, const P& b) {
  const V way = b - a;
  // A segment without length has a square of 0, and the distance is then taken to its start.
  const double square = way * way;
  return p.DistanceTo(a + std::clamp(square > 0 ? (p - a) * way / square : 0., 0., 1.) * way);
}
static double GetDistance(const P& p, const Wanted& line, double* width = nullptr) {
  double least = HUGE_VAL;
  for (size_t i = 0; i + 1 < line.places.size(); ++i)
    if (const double d = GetDistance(p, line.places[i], line.places[i + 1]); d < least) {
      least = d;
      // The width belongs to the nearest segment, and the larger of its two ends is taken. It
      // stays unset if the line has fewer than two places.
      if (width) *width = std::max(line.widths[i], line.widths[i + 1]);
    }
  return least;
}

// Lies in memory shared between processes, so it holds plain arrays and no pointers. That memory
// starts as zeros, which makes state 0 mean not yet asked and the strings empty; blame and remark
// append and count on this.
struct Answer {
  std::atomic<int> state;  // 1: being asked, 2: done
  int worker;
  // Letters of faults, letters of remarks that don't make an answer wrong, and the words for the
  // faults.
  char hard[16], soft[8], text[200];
  float seconds;
};

// Taken from the environment variable SEED. It changes the angles at which the parts are placed.
static int gSeed = 0;
static bool gShow = false;

struct Question {
  int scene, way, size, odd, swapped;
};

// Makes the two surfaces, intersects them, and compares the curves and points with the closed
// form. The steps depend on their order: spots take their points and loops first, then stations
// along the lines are counted, then the rest is measured, and lengths and ends are judged just
// when nothing worse was found.
static void Ask(const Scene& scene, const Question& q, Answer& answer) {
  const Way& way = kWays[q.way];
  const double L = kSizes[q.size];
  // Notes each letter once but adds words for every call, as long as 60 characters are left for
  // them.
  const auto blame = [&](char kind, const char* format, auto... values) {
    if (!std::strchr(answer.hard, kind) && std::strlen(answer.hard) + 1 < sizeof answer.hard) answer.hard[std::strlen(answer.hard)] = kind;
    const size_t used = std::strlen(answer.text);
    if (used + 60 < sizeof answer.text) std::snprintf(answer.text + used, sizeof answer.text - used, format, values...), std::strcat(answer.text, "; ");
  };
  const auto remark = [&](char kind) {
    if (!std::strchr(answer.soft, kind)) answer.soft[std::strlen(answer.soft)] = kind;
  };
  const TestModel model;
  // An angle that depends on the question alone, so that a fault can be asked again. Swapped is
  // left out, which gives both orders the same surfaces.
  const double angle = 0.37 + 1.1 * ((q.way * 7 + q.size * 5 + q.odd * 3 + q.scene + 11 * gSeed) % 97);
  Map place;
  if (way.place > 0) place = Map(angle, VekMathLine(P(50, -30, 20), V(1, 2, 3)));
  // Turns first and moves afterwards. The move is about 1,005 long, where coordinates have fewer
  // digits left for small differences.
  if (way.place == 2) place = Map(VekMath3x3Matrix(), V(600, -700, 400)) * place;
  VekSurface* surfaces[2];
  for (const int i : {0, 1}) surfaces[i] = Make(model.factory, scene.parts[i], place, L, way.forms[i], way.unit);
  // Swaps the finished surfaces, not the parts, so the forms stay with their parts. What looks up
  // a part by the index of its surface has to undo this, as isClosed does.
  if (q.swapped) std::swap(surfaces[0], surfaces[1]);

  std::vector<Told> told;
  std::vector<P> points;
  timespec begin, end;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &begin);
  std::unique_ptr<VekIntersectionSurSur> op;
  try {
    op.reset(VekCreateIntersection(model.factory, model.newest, surfaces[0], surfaces[1], VekSkillRunNow));
    for (op->BeginningPoint(); op->NextPoint();) {
      VekSurParam at[2];
      op->GetSurParam(at[0], at[1]);
      const P a = surfaces[0]->EvalPoint(at[0]), b = surfaces[1]->EvalPoint(at[1]);
      points.push_back(a);
      // A point is given by a parameter on each surface. The two places may differ by 3 times the
      // resolution, 0.003.
      if (a.DistanceTo(b) > 3 * r0) blame('g', "point with a gap of %.4f", a.DistanceTo(b));
    }
    for (op->BeginningCurve(); op->NextCurve();) {
      const VekEdgeCurve* const edge = op->GetEdgeCurve();
      if (!edge) {
        blame('n', "curve without geometry");
        continue;
      }
      Told t;
      t.sign = op->GetSignatureOn(surfaces[0]);
      op->GetStartingPointsIndex(t.ends[0], t.ends[1]);
      const VekPCurve* const sides[] = {edge->GetCurveOn(surfaces[0]), edge->GetCurveOn(surfaces[1])};
      constexpr int n = 256;
      for (int i = 0; i <= n; ++i) {
        VekCrvParam at, on[2];
        at.SetParam(1. * i / n, edge->GetLimits());
        t.places.push_back(edge->EvalPoint(at));
        if (i > 0) t.length += t.places[i].DistanceTo(t.places[i - 1]);
        // The gap is looked at in 17 of the 257 places, and needs a curve on both surfaces.
        if (i % 16 != 0 || !sides[0] || !sides[1]) continue;
        // The curves on the two surfaces may run at other speeds than the edge, so its parameter
        // is converted for each before the places are compared.
        for (const int k : {0, 1}) edge->GetEquivalentParam(at, edge, sides[k], on[k]);
        t.gap = std::max(t.gap, sides[0]->EvalPoint(on[0]).DistanceTo(sides[1]->EvalPoint(on[1])));
      }
      if (t.gap > 3 * r0) blame('g', "gap of %.4f", t.gap);
      told.push_back(std::move(t));
    }
  } catch (VekError::ThrowSmartPtr&) {
    blame('e', "error");
  }
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &end);
  answer.seconds = static_cast<float>(end.tv_sec - begin.tv_sec + 1e-9 * (end.tv_nsec - begin.tv_nsec));
  if (answer.seconds > 2) blame('t', "%.1f s", answer.seconds);
  // After an error there may be no operation to ask, and what was collected is incomplete.
  if (std::strchr(answer.hard, 'e')) return;
  if (op->GetNumberOfSurfaces() > 0) blame('a', "%d areas", op->GetNumberOfSurfaces());

  // How far from the true line an answer may lie. Surfaces that touch are within the resolution
  // over a strip of about sqrt(2 r0 bend L) to each side, and any line in it is hard to tell from
  // the right one. For a bend of 0.5 at size 1 the width is 3 * 0.0224 + 0.005 = 0.072.
  const auto getWidth = [&](double bend) { return 3 * std::sqrt(r0 * bend * L) + 5 * r0; };
  const auto map = [&](const P& p) { return place * P(L * p[0], L * p[1], L * p[2]); };
  // Goes by the kind of part, so turned surfaces of all sorts may step over their seam in Foot.
  const auto isClosed = [&](int i) { const Part& p = scene.parts[q.swapped ? 1 - i : i]; return p.kind != 'p' && p.kind != 'e' && p.kind != 'f'; };
  // How far the surfaces really are apart there, as they were typed.
  const auto getGap = [&](const P& at, bool atBorder) {
    // Measured on the surfaces as made, with rounded control points, from the place where the
    // exact parts would meet.
    return Foot(*surfaces[0], at, !atBorder && isClosed(0)).DistanceTo(Foot(*surfaces[1], at, !atBorder && isClosed(1)));
  };
  std::vector<Wanted> wanted;
  for (const Line& line : scene.lines) {
    Wanted w;
    constexpr int n = 128;
    for (int i = 0; i <= n; ++i) {
      w.places.push_back(map(line.at(1. * i / n))), w.widths.push_back(getWidth(line.bend(1. * i / n)));
      if (i > 0) w.length += w.places[i].DistanceTo(w.places[i - 1]);
    }
    wanted.push_back(std::move(w));
  }

  // Single places
  bool isOpen = false;  // typed too far apart somewhere
  for (const Spot& spot : scene.spots) {
    const P at = map(spot.at);
    const double width = getWidth(spot.bend);
    int single = 0, loops = 0;
    for (P& p : points)
      if (p.DistanceTo(at) <= width) ++single, p[0] = HUGE_VAL;
    for (Told& t : told)
      if (std::ranges::all_of(t.places, [&](const P& p) { return p.DistanceTo(at) <= width; })) ++loops, t.isLoop = true;
    if (single == 1 && loops == 0) continue;
    if (single + loops == 0) {
      // Rounding to 1e-3 can pull the parts apart by about the resolution. If they are more than
      // 0.0009 apart there, telling nothing is right.
      if (way.unit >= 1e-3 && getGap(at, false) > 0.9 * r0) continue;
      blame('m', "place missing");
    } else if (single == 0 && way.unit >= 1e-4)
      remark('2');
    else
      blame(single == 0 ? 's' : 'd', "%d points, %d curves for a place", single, loops);
  }
  points.erase(std::remove_if(points.begin(), points.end(), [](const P& p) { return p[0] == HUGE_VAL; }), points.end());
  // Whatever is left belongs to no spot.
  if (!points.empty()) blame('p', "%zu points too many", points.size());

  // How many lines pass each station
  const auto count = [&](const Line& line, double s, double width) {
    const P at = map(line.at(s));
    // The direction of the line by a small difference. Its length doesn't matter, as below just
    // signs and ratios are used.
    V along = map(line.at(s + 1e-5)) - map(line.at(s - 1e-5));
    int n = 0;
    for (const Told& t : told)
      for (size_t i = 0; i + 1 < t.places.size(); ++i) {
        // Positions of the ends of a piece before or behind the plane across the line. With a = -1
        // and b = 3 the piece passes it at a / (a - b) = 0.25 of its length. A place exactly on
        // the plane counts as behind, so two pieces that join there pass once.
        const double a = (t.places[i] - at) * along, b = (t.places[i + 1] - at) * along;
        if ((a < 0) != (b < 0) && (t.places[i] + a / (a - b) * (t.places[i + 1] - t.places[i])).DistanceTo(at) <= width) ++n;
      }
    return n;
  };
  // Lengths at which stations were passed by no line, by too many, or by none where a pair stands
  // for the contact elsewhere.
  double missing = 0, twice = 0, half = 0;
  std::vector<std::array<double, 2>> passed(scene.lines.size());  // how much of each is told not at all, and by two lines
  for (size_t k = 0; k < scene.lines.size(); ++k) {
    const Line& line = scene.lines[k];
    // Distance kept from the ends, as a part of the length, because an answer may stop a little
    // early or late there.
    const double length = wanted[k].length, rim = (0.005 * L + 0.02) / length;
    constexpr int n = 32;
    for (int i = -1; i <= n; ++i) {
      // The stations -1 and n are the ones near the two ends, which a closed line doesn't have.
      if (line.isClosed && (i < 0 || i == n)) continue;
      // The 0.37 keeps stations away from even fractions such as 1/2, where seams and symmetric
      // places lie. The step is at most half the rim, so that the neighbours stay on the line too.
      const double s = i < 0 ? rim : i == n ? 1 - rim : (i + 0.37) / n, width = getWidth(line.bend(s)), step = std::min(20 * r0 / length, rim / 2);
      const P at = map(line.at(s));
      bool isBusy = false;
      // Near another expected line the two can't be told apart, and the count would include both.
      for (size_t j = 0; j < wanted.size(); ++j) isBusy |= j != k && GetDistance(at, wanted[j]) < 2.5 * width;
      if (isBusy) continue;
      // A single pass at any of the three is accepted, which forgives a joint or a small wiggle at
      // one of them. If none has it, the number from s + step is judged.
      int passes = 1;  // unless all three places agree that it is another number
      for (const double t : {s, s - step, s + step})
        if ((passes = count(line, t, width)) == 1) break;
      if (passes == 1) continue;
      const double share = length / n;
      if (passes == 0) {
        // At this place the typed surfaces no longer touch, so nothing is missing. Lengths and
        // ends can't be judged then.
        if (way.unit >= 1e-3 && line.kind != 'X' && getGap(at, line.kind == 'B') > 0.9 * r0)
          isOpen = true;
        else
          (line.kind == 'X' ? missing : passed[k][0]) += share;
      } else if (way.unit >= 1e-4 && line.kind != 'X' && passes == 2)
        remark('2'), passed[k][1] += share;
      else
        twice += share;
    }
  }
  // Where a typed contact dips, two lines around that stand for it, and nothing for the rest.
  for (size_t k = 0; k < passed.size(); ++k)
    (passed[k][1] > 0 || (scene.isSoft && std::ranges::any_of(passed, [](const auto& p) { return p[1] > 0; })) ? half : missing) += passed[k][0];
  // A remark and no fault, as the parts that are told do follow from the rounded surfaces.
  if (half > 0) remark('h');
  if (missing > 0) blame('m', "missing %.3g", missing);
  if (twice > 0) blame('d', "told twice %.3g", twice);

  // What else is told
  double stray = 0, lengths[2] = {}, wants[2] = {}, widest = 0;
  int scraps = 0, wrongKind = 0;
  for (const Told& t : told) {
    if (t.isLoop) continue;
    double own[2] = {};
    const size_t last = t.places.size() - 1;
    for (size_t i = 0; i <= last; ++i) {
      const P& middle = t.places[i];
      // Each sample stands for its share of the length, and the two ends for half of one, so that
      // the shares add up to the whole.
      const double step = t.length / static_cast<double>(i % last == 0 ? 2 * last : last);
      double least = HUGE_VAL;
      int nearest = -1;
      for (size_t k = 0; k < wanted.size(); ++k) {
        double w;
        // Compares distances relative to the widths, so a wide strip does not lose to a narrow one
        // that is nearer but missed. Above 1 the sample is outside all of them.
        if (const double d = GetDistance(middle, wanted[k], &w); d / w < least) least = d / w, nearest = static_cast<int>(k);
      }
      if (least > 1)
        stray += step;
      else
        own[scene.lines[nearest].kind == 'X'] += step;
    }
    for (const int i : {0, 1}) lengths[i] += own[i];
    scraps += t.length < 10 * r0;
    const bool touches = t.sign == VekIntersectionSignSameDirection || t.sign == VekIntersectionSignOppositeDirection;
    // The sign tells whether the operation takes the curve for a contact, and must agree with the
    // kind of line it mostly follows. Typed forms are left out, since a contact there may truly be
    // a pair of crossings.
    if (way.unit == 0 && std::ranges::none_of(scene.lines, [](const Line& line) { return line.kind == 'B'; }) && touches != (own[0] > own[1])) ++wrongKind;
  }
  if (stray > 20 * r0) blame('x', "stray %.3g", stray);
  if (scraps) blame('s', "%d scraps", scraps);
  if (wrongKind) blame('k', "%d curves of another kind", wrongKind);
  for (size_t k = 0; k < wanted.size(); ++k) wants[scene.lines[k].kind == 'X'] += wanted[k].length, widest = std::max(widest, *std::ranges::max_element(wanted[k].widths));
  const bool isPlain = !answer.hard[0] && !answer.soft[0] && !isOpen;
  for (const int i : {0, 1})
    if (const double off = std::abs(lengths[i] - wants[i]); isPlain && off > 0.005 * wants[i] + 0.02 + (scene.isSoft || way.unit > 0 ? 7 * widest : 0))
      blame('l', "%s %.4g of %.4g", i ? "crossing" : "contact", lengths[i], wants[i]);

  // Ends that meet no other one
  if (!std::strpbrk(answer.hard, "mdx") && !isOpen && half == 0) {
    // Gathers the end places by their number. A number seen once is an end that joins nothing,
    // while a closed curve brings its own number twice.
    std::map<int, std::vector<P>> ends;
    for (const Told& t : told) ends[t.ends[0]].push_back(t.places.front()), ends[t.ends[1]].push_back(t.places.back());
    int loose = 0, apart = 0;
    for (const auto& [number, at] : ends) {
      if (at.size() != 1) continue;
      // Such an end is right where an expected line ends. It is loose when it is far from all of
      // those, and apart when it lies where another expected line passes and the curves should
      // have joined.
      double least = HUGE_VAL;
      bool meets = false;
      for (size_t k = 0; k < wanted.size(); ++k)
        for (const P& p : {wanted[k].places.front(), wanted[k].places.back()}) {
          if (scene.lines[k].isClosed) continue;
          least = std::min(least, at[0].DistanceTo(p));
          for (size_t j = 0; j < wanted.size(); ++j) meets |= j != k && at[0].DistanceTo(p) < widest && GetDistance(p, wanted[j]) < r0;
        }
      if (least > widest + 0.02)
        ++loose;
      else if (meets)
        ++apart;
    }
    // Coarse rounding can end a contact early, so from 1e-3 on a loose end is a remark, as is a
    // failure to join in any form.
    if (loose && way.unit < 1e-3) blame('o', "%d loose ends", loose);
    else if (loose || apart) remark('o');
  }
  if (!gShow) return;
  for (const Told& t : told) {
    std::printf("  told %.4f from (%.3f, %.3f, %.3f) to (%.3f, %.3f, %.3f), ends %d %d, sign %d, gap %.5f\n", t.length, t.places.front()[0], t.places.front()[1],
                t.places.front()[2], t.places.back()[0], t.places.back()[1], t.places.back()[2], t.ends[0], t.ends[1], t.sign, t.gap);
  }
  for (const P& p : points) std::printf("  point too many (%.3f, %.3f, %.3f)\n", p[0], p[1], p[2]);
  std::printf("  points %d, contact %.4f of %.4f, crossing %.4f of %.4f, stray %.4f\n", op->GetNumberOfPoints(), lengths[0], wants[0], lengths[1], wants[1], stray);
  for (size_t k = 0; k < wanted.size(); ++k) {
    std::printf("  wanted %c %.4f:", scene.lines[k].kind, wanted[k].length);
    for (const double s : {0., 0.25, 0.5, 0.75, 1.}) {
      const P p = map(scene.lines[k].at(s));
      std::printf(" (%.3f, %.3f, %.3f) gap %.5f", p[0], p[1], p[2], getGap(p, scene.lines[k].kind == 'B'));
    }
    std::printf("\n");
  }
  for (const Spot& spot : scene.spots) {
    const P p = map(spot.at);
    std::printf("  wanted place (%.3f, %.3f, %.3f) gap %.5f\n", p[0], p[1], p[2], getGap(p, false));
  }
}

// All that a scene claims to be shared lies on both parts.
static int Check(const std::vector<Scene> scenes[2]) {
  int wrong = 0;
  const TestModel m;
  for (const int odd : {0, 1})
    for (const Scene& scene : scenes[odd])
      for (const char form : {'E', 'N'}) {
        VekSurface* const s[] = {Make(m.factory, scene.parts[0], Map(), 10, form, 0), Make(m.factory, scene.parts[1], Map(), 10, form, 0)};
        double gap = 0;
        const auto look = [&](const P& p) {
          const P at(10 * p[0], 10 * p[1], 10 * p[2]);
          for (const VekSurface* const one : s) gap = std::max(gap, Foot(*one, at, false).DistanceTo(at));
        };
        for (const Line& line : scene.lines)
          for (int i = 0; i <= 16; ++i) look(line.at(i / 16.));
        for (const Spot& spot : scene.spots) look(spot.at);
        if (!(gap < 1e-4)) std::printf("%s %d %c: %g off\n", scene.name.c_str(), odd, form, gap), ++wrong;
      }
  std::printf("%zu scenes, %d wrong\n", scenes[0].size(), wrong);
  return wrong;
}

// Takes an optional number of jobs and then words that choose questions. The word `check` alone
// tests the scenes, and `wrong` alone asks everything and lists what isn't plainly right.
int main(int argc, char** argv) {
  const std::vector<Scene> scenes[2] = {Draw(false), Draw(true)};
  int jobs = 4, from = 1;
  if (const char* const seed = std::getenv("SEED")) gSeed = std::atoi(seed);
  // A first argument that is a positive number is the count of jobs. To choose a size, the jobs
  // must be given before it.
  if (argc > 1 && std::atoi(argv[1]) > 0) jobs = std::atoi(argv[1]), from = 2;
  const std::vector<std::string> words(argv + from, argv + argc);
  if (words.size() == 1 && words[0] == "check") return Check(scenes);
  const bool isAll = words.size() == 1 && words[0] == "wrong";
  const auto getName = [&](const Question& q) {
    return scenes[0][q.scene].name + "/" + kWays[q.way].name + "/" + std::to_string(kSizes[q.size]) + (q.odd ? "/odd" : "/on") + (q.swapped ? "/swapped" : "/straight");
  };
  std::vector<Question> questions;
  for (int scene = 0; scene < static_cast<int>(scenes[0].size()); ++scene)
    for (int way = 0; way < static_cast<int>(std::size(kWays)); ++way)
      for (const int size : {0, 1, 2})
        for (const int odd : {0, 1})
          for (const int swapped : {0, 1}) {
            const Question q{scene, way, size, odd, swapped};
            // The slashes around name and word make a word match whole parts: `exact` finds the
            // way of that name but not exact-turned. A full name as printed finds a single
            // question. Without words all are asked.
            const std::string name = "/" + getName(q) + "/";
            if (isAll || std::ranges::all_of(words, [&](const std::string& word) { return name.find("/" + word + "/") != std::string::npos; })) questions.push_back(q);
          }
  if (questions.empty()) return std::fprintf(stderr, "no such question\n"), 1;
  const size_t count = questions.size();
  // A single question prints all its lines and gaps, and no table.
  gShow = count == 1;
  struct Shared {
    std::atomic<size_t> next;
  };
  // One block for the counter and, behind it, the answers, in the order of the questions. It is
  // shared, so what a child writes is seen by the parent, even if the child dies afterwards.
  void* const memory = mmap(nullptr, sizeof(Shared) + count * sizeof(Answer), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  Shared* const shared = static_cast<Shared*>(memory);
  Answer* const answers = reinterpret_cast<Answer*>(shared + 1);
  const auto start = [&](int worker) {
    // Text still in the buffer would be copied by fork and printed by the child as well.
    std::fflush(stdout);
    const pid_t id = fork();
    if (id != 0) return id;
    // The counter is raised atomically, so each question goes to one worker. It isn't put back if
    // that worker dies, and so no question is asked twice.
    for (size_t i; (i = shared->next++) < count;) {
      // Set before asking. If the process dies, this pair tells the parent which answer it was
      // working on.
      answers[i].worker = worker, answers[i].state = 1;
      // Set anew for each question. The signal SIGVTALRM isn't caught, so it ends the process.
      const itimerval limit{{0, 0}, {5, 0}};  // of computing time: then the process ends, and another one goes on
      setitimer(ITIMER_VIRTUAL, &limit, nullptr);
      Ask(scenes[questions[i].odd][questions[i].scene], questions[i], answers[i]);
      answers[i].state = 2;
    }
    std::fflush(stdout);
    // Leaves without the parent's exit handlers. As this doesn't write out the buffer either, it
    // is flushed first.
    _exit(0);
  };
  std::map<pid_t, int> workers;
  for (int i = 0; i < jobs; ++i) workers[start(i)] = i;
  int status;
  // wait fails when no child is left, which ends the loop.
  for (pid_t id; (id = wait(&status)) > 0;) {
    const int worker = workers[id];
    workers.erase(id);
    // This worker found no more questions and needs no successor.
    if (WIFEXITED(status) && WEXITSTATUS(status) == 0) continue;
    for (size_t i = 0; i < count; ++i)
      if (answers[i].state == 1 && answers[i].worker == worker) {
        const bool isLate = WIFSIGNALED(status) && WTERMSIG(status) == SIGVTALRM;
        // Replaces whatever the worker had noted so far, since a judgement broken off is of no
        // use.
        answers[i].hard[0] = isLate ? 't' : 'c', answers[i].state = 2;
        std::strcpy(answers[i].text, isLate ? "more than 5 s; " : "crash; ");
      }
    // The successor takes over the number, which is free again as its answer was closed above, and
    // goes on with the next question.
    workers[start(worker)] = worker;
  }

  constexpr int kColumns = std::size(kGroups);
  struct Row {
    // `of` counts wrong answers by group and `outOf` all that were asked.
    int asked = 0, wrong = 0, half = 0, two = 0, of[kColumns] = {}, outOf[kColumns] = {};
  };
  std::map<int, Row> rows;
  Row all;
  std::map<char, int> kinds;
  double seconds = 0;
  for (size_t i = 0; i < count; ++i) {
    const Answer& a = answers[i];
    seconds += a.seconds;
    const auto group = std::ranges::find_if(kGroups, [&](const char* g) { return !std::strcmp(g, kWays[questions[i].way].group); }) - kGroups;
    for (Row* const row : {&rows[questions[i].scene], &all}) {
      ++row->asked, ++row->outOf[group];
      // Each answer is counted once: as wrong, else as half, else as two. Remarks on a wrong
      // answer are passed over.
      if (!a.hard[0] && std::strchr(a.soft, 'h'))
        ++row->half;
      else if (!a.hard[0] && std::strchr(a.soft, '2'))
        ++row->two;
      if (a.hard[0]) ++row->wrong, ++row->of[group];
    }
    for (const char* k = a.hard; *k; ++k) ++kinds[*k];
    // Remarks appear as capitals, so that O for a remark on ends stays apart from o for the fault.
    for (const char* k = a.soft; *k && !a.hard[0]; ++k) ++kinds[*k == '2' ? '2' : static_cast<char>(std::toupper(*k))];
    // Plain right answers are listed just for a single question. Without words there is no list,
    // and the table stands alone.
    if (!words.empty() && (a.hard[0] || std::strpbrk(a.soft, "h2") || count == 1)) std::printf("%s %s%s%s: %s\n", a.hard[0] ? "WRONG" : std::strchr(a.soft, 'h') ? "HALF" : std::strchr(a.soft, '2') ? "TWO" : "RIGHT", getName(questions[i]).c_str(), a.soft[0] ? " remarks " : "", a.soft, a.text);
  }
  if (count == 1) return 0;
  std::printf("%-28s %6s %6s %6s %6s |", "wrong by scene and way", "asked", "wrong", "half", "two");
  for (const char* g : kGroups) std::printf("%8s", g);
  const auto print = [&](const char* name, const Row& row) {
    std::printf("\n%-28s %6d %6d %6d %6d |", name, row.asked, row.wrong, row.half, row.two);
    for (const int n : row.of) n ? std::printf("%8d", n) : std::printf("%8s", "-");
  };
  for (const auto& [scene, row] : rows) print(scenes[0][scene].name.c_str(), row);
  print("all", all);
  std::printf("\n%-28s %6s %6s %6s %6s |", "asked", "", "", "", "");
  for (const int n : all.outOf) std::printf("%8d", n);
  std::printf("\nkinds of faults:");
  for (const auto& [kind, n] : kinds) std::printf(" %c %d", kind, n);
  // The time is the sum over all answers, not the time that passed. Answers whose process died add
  // nothing unless they had got as far as noting it.
  std::printf("\n%.0f s of computing in answers\n", seconds);
}
