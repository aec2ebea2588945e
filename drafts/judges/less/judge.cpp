// Asks for sections of free forms whose right answer is known.  Arguments: [JOBS] [all | FILTER]
#include <sys/mman.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>
#include <memory>
#include <numeric>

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
#include "VekMathGridOfPoints.h"
#include "VekMathPlane.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekSphere.h"
#include "VekTorus.h"
#include "JUDGES/sheets/forms.h"
#include "pelmora/factories/IntersectionFactories.h"
#include "pelmora/intersection/VekIntersectionSurSur.h"

namespace {

// Gaps are told as multiples of this length, and the tolerances of the judgement build on it.
constexpr double kResolution = 1e-3;
using Spot = std::array<Real, 4>;  // homogeneous

// Inside undoes At by means of dot products alone, which holds only while x, y and z are
// perpendicular and of unit length.
struct Frame {
  VekMathPoint o;
  VekMathVector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1};
  VekMathVector Along(const VekMathVector& v) const { return v[0] * x + v[1] * y + v[2] * z; }
  VekMathPoint At(const VekMathPoint& p) const { return o + Along({p[0], p[1], p[2]}); }
  VekMathPoint Inside(const VekMathPoint& p) const {
    const VekMathVector v = p - o;
    return {v * x, v * y, v * z};
  }
};

// The surface that cuts, in its frame: a plane, or a shape around z with its seams away from x.
struct Cutter {
  enum Shape { kPlane, kPipe, kCone, kBall, kRing } shape = kPlane;
  Frame frame;
  double radius = 0, tube = 0, low = 0, high = 0;  // of a cone: its opening, and where it begins and ends
  bool isInner = false;                            // the seam of a ring lies outside

  // Signed: positive outside a round shape, negative inside. The limits low and high are not
  // heeded, so a place beyond the end of a pipe is measured to the endless pipe.
  double GetDistance(const VekMathPoint& place) const {
    const VekMathPoint p = frame.Inside(place);
    const double away = std::hypot(p[0], p[1]);
    switch (shape) {
      case kPlane: return p[2];
      case kPipe: return away - radius;
      // The radius of a cone is the angle between its axis and its side. A place on the side at
      // length l from the tip has away = l * sin and height l * cos, which gives 0.
      case kCone: return away * std::cos(radius) - p[2] * std::sin(radius);
      case kBall: return std::hypot(away, p[2]) - radius;
      default: return std::hypot(away - radius, p[2]) - tube;
    }
  }
  // `seam`: the angle from the middle of the sheet to the seam.
  VekSurface* Create(VekGeoFactory* f, const Frame& way, double seam, const std::function<double(double)>& type) const {
    // The frame of the cutter is moved along with the sheet. Only the origin is typed; directions
    // and radii stay exact.
    const VekMathPoint at = way.At(frame.o);
    const VekMathPoint o(type(at[0]), type(at[1]), type(at[2]));
    const VekMathVector x = way.Along(frame.x), y = way.Along(frame.y), z = way.Along(frame.z);
    if (shape == kPlane) return f->CreatePlane(VekMathPlane(o, x, y));
    // Turns the first direction about z by the angle of the seam, since the round shapes begin
    // there. An angle of pi puts the seam on the side turned away from the sheet.
    const VekMathVector first = std::cos(seam) * x + std::sin(seam) * y;
    const VekMathAxis axis(o, first, z ^ first, z);
    if (shape == kPipe) return f->CreateCylinder(axis, radius, low, high, 0, Vek2PI);
    if (shape == kCone) return f->CreateCone(axis, 0, VekPIBY2 - radius, 0, Vek2PI, low, high);
    if (shape == kBall) return f->CreateSphere(axis, radius);
    // The tube needs a seam of its own. The sheet of a ring lies at tube angle 0, that of a neck
    // at pi, so with a seam of pi they start at pi and at a full turn, each opposite its sheet.
    const double start = (isInner ? VekPI : 0) + seam;
    return f->CreateTorus(axis, radius, 0, Vek2PI, tube, start, start + Vek2PI);
  }
};

// What a sheet lies on: the place at a height over (s, t), and by how much the degrees of the heights grow.
struct Base {
  const char* name;
  int more[2];
  Cutter cutter;
  std::function<Spot(Real s, Real t, Real h)> place;
};

// Each place is written in homogeneous coordinates so that it is a polynomial in s and t whenever
// the height is one, and splines can hold it exactly. On the curved bases the height is also the
// signed distance from the cutter, so zeros of the height are the right answer.
std::vector<Base> MakeBases(double size) {
  const Real half = size / 2;
  // Makes the arc from the middle to the border half a size long. With radius 0.8 * size that arc
  // spans 0.625 radians, and the tangent of half of it, 0.323, is the largest u.
  const auto getTangent = [&](double radius) { return std::tan(half / radius / 2); };  // of a quarter of the whole angle
  std::vector<Base> bases;
  bases.push_back({"plane", {0, 0}, {}, [=](Real s, Real t, Real h) { return Spot{half * s, half * t, h, 1}; }});
  bases.push_back({"slant", {0, 0}, {}, [=](Real s, Real t, Real h) {
                     return Spot{half * (s + 0.25L * t + 0.1L * s * t), half * (t - 0.15L * s), h, 1};
                   }});
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  {
    // With u the tangent of half the angle, 2u / w and (1 - u * u) / w are its sine and cosine.
    // Subtracting r * w puts the top of the pipe at height 0, where s is 0.
    const Real r = 0.8 * size, u0 = getTangent(0.8 * size);
    // The frame of the pipe has its origin below the sheet, its first direction up towards the
    // sheet and its axis along y.
    Cutter pipe{Cutter::kPipe, {VekMathPoint(0, 0, -0.8 * size), z, x, y}, 0.8 * size};
    pipe.low = -2 * size, pipe.high = 2 * size;
    bases.push_back({"pipe", {2, 0}, pipe, [=](Real s, Real t, Real h) {
                       const Real u = u0 * s, w = 1 + u * u;
                       return Spot{(r + h) * 2 * u, half * t * w, (r + h) * (1 - u * u) - r * w, w};
                     }});
    bases.push_back({"ball", {2, 2}, {Cutter::kBall, pipe.frame, 0.8 * size}, [=](Real s, Real t, Real h) {
                       // Two tangents at once cover the ball from its top. Here 2 - w is 1 - u * u
                       // - v * v, so the place keeps the distance r + h from the centre for all u
                       // and v.
                       const Real u = u0 * s, v = u0 * t, w = 1 + u * u + v * v;
                       return Spot{(r + h) * 2 * u, (r + h) * 2 * v, (r + h) * (2 - w) - r * w, w};
                     }});
  }
  {
    constexpr double kOpening = 0.4;
    // The middle of the sheet lies 1.5 sizes from the tip along the side, and the sheet runs from
    // 1 to 2 sizes, well within the length of 4 given to the cone.
    const Real middle = 1.5 * size, sine = std::sin(kOpening), cosine = std::cos(kOpening),
               u0 = getTangent(1.5 * size * std::sin(kOpening));
    Cutter cone{Cutter::kCone, {}, kOpening};
    cone.high = 4 * size;
    bases.push_back({"cone", {2, 0}, cone, [=](Real s, Real t, Real h) {
                       // Goes l along the side and then h at right angles to it, which makes h the
                       // distance from the cone.
                       const Real u = u0 * s, w = 1 + u * u, l = middle + half * t, away = l * sine + h * cosine;
                       return Spot{away * (1 - u * u), away * 2 * u, (l * cosine - h * sine) * w, w};
                     }});
  }
  // The outer sheet bends around the axis at 2.8 sizes, the inner one at 1.2, so the tangent for t
  // differs while that for the tube is the same.
  for (const int side : {1, -1}) {
    const Real a = 2 * size, b = 0.8 * size, u0 = getTangent(0.8 * size), v0 = getTangent((2 + 0.8 * side) * size);
    Cutter ring{Cutter::kRing, {}, 2 * size, 0.8 * size};
    ring.isInner = side < 0;
    bases.push_back({side > 0 ? "ring" : "neck", {2, 2}, ring, [=](Real s, Real t, Real h) {
                       const Real u = u0 * s, v = v0 * t, wu = 1 + u * u, wv = 1 + v * v,
                                  away = a * wu + side * (b + h) * (1 - u * u);
                       return Spot{away * (1 - v * v), away * 2 * v, (b + h) * 2 * u * wv, wu * wv};
                     }});
  }
  return bases;
}

// One question with its known answer: a function for the sheet, the cutter, and the lines and
// points of contact in the parameters of that function. The same scene is later asked in several
// ways.
struct Scene {
  std::string family, name, base;
  double size = 1;
  int degree[2];
  std::function<Spot(Real, Real)> place;
  Domain domain;
  std::vector<Knot> knots[2];
  Cutter cutter;
  std::vector<Line> lines;
  std::vector<Place> points;
  // Ways that type fewer decimals than this are skipped; regions is the largest number of areas
  // that may be told.
  int decimals = 3, regions = 0;
  // Both are shares of the size that widen the allowed error in length, the second only where
  // three decimals are typed.
  double loose = 0, vague = 0;
  bool isFromZero = false, isTurned = false;  // knots from 0 to 1; parameters exchanged
  VekMathPoint At(const Place& p) const {
    const Spot x = place(p[0], p[1]);
    return {static_cast<double>(x[0] / x[3]), static_cast<double>(x[1] / x[3]), static_cast<double>(x[2] / x[3])};
  }
};

// --- Control points

// How control points along one parameter follow from places of a function.
struct Row {
  std::vector<Real> at;
  std::vector<int> first;
  std::vector<std::vector<Real>> shares;
  VekKnotVector knots{1};
};

// Control point i of a spline is a symmetric form of the polynomial on any span under its basis
// function, taken at the inner knots i + 1 to i + degree. The row expresses that form by values at
// degree + 1 places of one span. The result is exact if the function is a polynomial of this
// degree on each span and as smooth at the knots as they state.
Row MakeRow(int degree, std::vector<Knot> inner, double low, double high, double end) {
  std::ranges::sort(inner, {}, &Knot::at);
  std::vector<Real> lines{low}, flat(degree + 1, low);
  std::vector<int> counts;
  for (const Knot& knot : inner) {
    // A knot counts as often as smoothness is missing: with degree 3, continuity 2 gives one and
    // continuity 0 gives three.
    counts.push_back(std::clamp(degree - knot.continuity, 1, degree));
    lines.push_back(knot.at), flat.insert(flat.end(), counts.back(), knot.at);
  }
  lines.push_back(high), flat.insert(flat.end(), degree + 1, high);
  Row row;
  const int n = degree + 1;
  std::vector<Real> nodes;
  // Chebyshev places lie strictly between -1 and 1, so the function is not sampled on a knot,
  // where it may have a crease. For degree 2 they are 0.866, 0 and -0.866.
  for (int k = 0; k < n; ++k) nodes.push_back(std::cos((2 * k + 1) * M_PIl / (2 * n)));
  for (size_t j = 0; j + 1 < lines.size(); ++j)
    for (const Real node : nodes) row.at.push_back((lines[j] + lines[j + 1]) / 2 + node * (lines[j + 1] - lines[j]) / 2);
  for (size_t i = 0; i + n < flat.size(); ++i) {
    // The size of the list stands for no span found yet. The longest span is preferred as the
    // knots, measured in halves of it, then stay small numbers and the equations lose fewer
    // digits.
    size_t longest = lines.size();
    for (size_t j = 0; j + 1 < lines.size(); ++j)
      if (lines[j] >= flat[i] && lines[j + 1] <= flat[i + n] &&
          (longest == lines.size() || lines[j + 1] - lines[j] > lines[longest + 1] - lines[longest]))
        longest = j;
    const Real middle = (lines[longest] + lines[longest + 1]) / 2, half = (lines[longest + 1] - lines[longest]) / 2;
    std::vector<Real> sums(n, 0);  // elementary symmetric polynomials of the knots
    sums[0] = 1;
    for (int k = 1; k <= degree; ++k)
      for (int m = k; m >= 1; --m) sums[m] += sums[m - 1] * (flat[i + k] - middle) / half;
    std::vector<std::vector<Real>> a(n, std::vector<Real>(n + 1));
    Real choose = 1;
    // Equation m demands that the power m of the parameter comes out right: its symmetric form is
    // the sum of the products of m knots, divided by their number. For degree 3 the divisors run
    // 1, 3, 3, 1.
    for (int m = 0; m < n; ++m) {
      for (int k = 0; k < n; ++k) a[m][k] = std::pow(nodes[k], m);
      a[m][n] = sums[m] / choose, choose = choose * (degree - m) / (m + 1);
    }
    for (int c = 0; c < n; ++c) {
      // The largest entry of the column becomes the pivot, to keep the elimination steady.
      std::swap(a[c], *std::max_element(a.begin() + c, a.end(), [&](auto& x, auto& y) { return std::abs(x[c]) < std::abs(y[c]); }));
      // Clearing the column above the pivot as well leaves a diagonal, so each share is a single
      // division.
      for (int r = 0; r < n; ++r) {
        if (r == c) continue;
        const Real f = a[r][c] / a[c][c];
        for (int k = c; k <= n; ++k) a[r][k] -= f * a[c][k];
      }
    }
    // Each span contributed degree + 1 places to the list, in order.
    row.first.push_back(static_cast<int>(longest) * n);
    row.shares.emplace_back();
    for (int k = 0; k < n; ++k) row.shares.back().push_back(a[k][n] / a[k][k]);
  }
  std::vector<double> values;
  // Knots are stretched from the domain to 0 up to end. The shares need no change, as they do not
  // depend on such a scaling.
  for (const Real line : lines) values.push_back(static_cast<double>((line - low) / (high - low)) * end);
  row.knots = MakeKnots(degree, values, counts);
  return row;
}

struct Sheet {
  int n[2];
  // Row by row: control point (i, j) is at i * n[1] + j, and so is its weight.
  std::vector<VekMathPoint> poles;
  std::vector<double> weights;
  VekKnotVector knots[2]{VekKnotVector(1), VekKnotVector(1)};
  bool isRational = false;
};

// Applies the row of the first parameter to a grid of samples and then that of the second to the
// result. This happens in homogeneous coordinates; the division by the weight comes last, as the
// divided places are no polynomials.
Sheet MakeSheet(const Scene& scene) {
  Row rows[2];
  for (const int d : {0, 1})
    rows[d] = MakeRow(scene.degree[d], scene.knots[d], scene.domain.low[d], scene.domain.high[d],
                      scene.isFromZero ? 1 : scene.size);
  const size_t n = rows[0].first.size(), m = rows[1].first.size();
  std::vector<std::vector<Spot>> half(n, std::vector<Spot>(rows[1].at.size(), Spot{}));
  std::vector<std::vector<Spot>> grid(rows[0].at.size());
  for (size_t i = 0; i < grid.size(); ++i)
    for (const Real t : rows[1].at) grid[i].push_back(scene.place(rows[0].at[i], t));
  for (size_t i = 0; i < n; ++i)
    for (size_t j = 0; j < rows[1].at.size(); ++j)
      for (size_t k = 0; k < rows[0].shares[i].size(); ++k)
        for (int x = 0; x < 4; ++x) half[i][j][x] += rows[0].shares[i][k] * grid[rows[0].first[i] + k][j][x];
  Sheet sheet{{static_cast<int>(n), static_cast<int>(m)}};
  for (size_t i = 0; i < n; ++i)
    for (size_t j = 0; j < m; ++j) {
      Spot pole{};
      for (size_t k = 0; k < rows[1].shares[j].size(); ++k)
        for (int x = 0; x < 4; ++x) pole[x] += rows[1].shares[j][k] * half[i][rows[1].first[j] + k][x];
      // Twelve decimals remove the dust of the elimination, so that a zero is a zero and equal
      // weights compare as equal.
      const auto round = [](Real x) { return static_cast<double>(std::round(x * 1e12L) / 1e12L); };
      sheet.poles.emplace_back(round(pole[0] / pole[3]), round(pole[1] / pole[3]), round(pole[2] / pole[3]));
      sheet.weights.push_back(round(pole[3]));
      // If all weights agree they cancel out, and the sheet can be created without them.
      sheet.isRational |= std::abs(sheet.weights.back() - sheet.weights[0]) > 1e-12;
    }
  for (const int d : {0, 1}) sheet.knots[d] = rows[d].knots;
  return sheet;
}

// --- Ways to ask

struct Way {
  const char* name;
  int decimals;  // 0: all
  bool isTurned = false, isAway = false, isExchanged = false, hasSeam = false;  // the latter: within the sheet
};
constexpr Way kWays[] = {{"exact", 0}, {"typed5", 5}, {"typed4", 4}, {"typed3", 3}, {"turned", 0, true},
                         {"turned4", 4, true}, {"turned3", 3, true}, {"away", 0, false, true},
                         {"exchanged", 0, false, false, true}, {"seam", 0, false, false, false, true}};
constexpr int kWayCount = std::size(kWays);

Frame GetFrame(const Way& way, int number) {
  Frame frame;
  if (way.isTurned) {
    // The number of the scene picks one of 17 angles, so neighbouring scenes are turned
    // differently while a scene gets the same turn in each run.
    const double angle = 0.37 + 0.71 * (number % 17), c = std::cos(angle), s = std::sin(angle), q = 1 / std::sqrt(14);
    const VekMathVector axis(q, 2 * q, 3 * q);
    // Turns a vector about the unit axis: the part along the axis stays, the rest rotates. The
    // third direction is a cross product so that the frame remains right-handed.
    const auto turn = [&](const VekMathVector& v) { return c * v + s * (axis ^ v) + (1 - c) * (axis * v) * axis; };
    frame.x = turn({1, 0, 0}), frame.y = turn({0, 1, 0}), frame.z = frame.x ^ frame.y;
    frame.o = VekMathPoint(13.1, -41.7, 8.3);
  }
  if (way.isAway) frame.o = VekMathPoint(1000, -1000, 1000);
  return frame;
}

// --- What is told

struct Path {
  std::vector<VekMathPoint> places;  // in the frame of the scene
  double length = 0, gap = 0;        // the latter in resolutions
  VekIntersectionSign sign = VekIntersectionSignUnset;
  bool isBorder = false;
};
struct Answer {
  std::vector<Path> paths;
  std::vector<VekMathPoint> points;
  double pointGap = 0, seconds = 0;
  int regions = 0, lost = 0;  // the latter: curves without geometry
};

// Time of the processor spent by this process, so waiting for a core while other workers run does
// not count against an answer.
double GetSeconds() { return static_cast<double>(std::clock()) / CLOCKS_PER_SEC; }

// Walks along the edge and looks up each place on both surfaces through its two parameter curves.
// Their distance apart is the gap. Both curves must exist, which the caller checks.
Path Follow(const VekEdgeCurve* edge, const VekSurface* sheet, const VekSurface* cutter, const Frame& frame) {
  Path path;
  const VekPCurve *const own = edge->GetCurveOn(sheet), *const other = edge->GetCurveOn(cutter);
  // Four steps an arc, within bounds: 5 arcs still get 48 steps, 30 arcs get 120, and 60 arcs stop
  // at 200.
  const int steps = std::clamp(4 * edge->GetNumberOfArcs(), 48, 200);
  const VekCrvLimits limits = edge->GetLimits();
  for (int i = 0; i <= steps; ++i) {
    VekCrvParam at, onOwn, onOther;
    at.SetParam(static_cast<double>(i) / steps, limits);
    edge->GetEquivalentParam(at, edge, own, onOwn), edge->GetEquivalentParam(at, edge, other, onOther);
    const VekMathPoint place = own->EvalPoint(onOwn);
    path.gap = std::max(path.gap, place.DistanceTo(other->EvalPoint(onOther)) / kResolution);
    path.places.push_back(frame.Inside(place));
    if (i > 0) path.length += path.places[i].DistanceTo(path.places[i - 1]);
  }
  return path;
}

// Collects everything the operator tells: curves, then the borders of areas, then points. Whatever
// the order of the surfaces in the question, paths and points are measured on the sheet and the
// cutter by name and brought back into the frame of the scene.
Answer Ask(const TestModel& m, VekSurface* sheet, VekSurface* cutter, const Way& way, const Frame& frame) {
  Answer answer;
  const double start = GetSeconds();
  const std::unique_ptr<VekIntersectionSurSur> op(VekCreateIntersection(
      m.factory, m.newest, way.isExchanged ? cutter : sheet, way.isExchanged ? sheet : cutter, VekSkillRunNow));
  const auto add = [&](const VekEdgeCurve* edge) {
    // An edge that lacks a curve on either surface cannot be followed. It is counted, and false
    // keeps the caller from marking the path added before it.
    if (!edge || !edge->GetCurveOn(sheet) || !edge->GetCurveOn(cutter)) return ++answer.lost, false;
    return answer.paths.push_back(Follow(edge, sheet, cutter, frame)), true;
  };
  while (op->NextCurve())
    if (add(op->GetEdgeCurve())) answer.paths.back().sign = op->GetSignatureOn(sheet);
  answer.regions = op->GetNumberOfSurfaces();
  while (op->NextSurface()) {
    short *senses, onFirst, onSecond;
    const VekListPtrVekEdgeCurve edges = op->GetSurfaceBoundaries(&senses, &onFirst, &onSecond);
    // This list counts from 1.
    for (int i = 1; i <= edges.Size(); ++i)
      if (add(edges[i])) answer.paths.back().isBorder = true;
  }
  while (op->NextPoint()) {
    VekSurParam at[2];
    op->GetSurParam(at[0], at[1]);
    // The parameters come in the order in which the surfaces were given, so an exchanged question
    // exchanges the evaluation too.
    const VekMathPoint a = (way.isExchanged ? cutter : sheet)->EvalPoint(at[0]),
                       b = (way.isExchanged ? sheet : cutter)->EvalPoint(at[1]);
    answer.pointGap = std::max(answer.pointGap, a.DistanceTo(b) / kResolution);
    answer.points.push_back(frame.Inside(a));
  }
  answer.seconds = GetSeconds() - start;
  return answer;
}

// --- What is right

double GetDistance(const VekMathPoint& p, const VekMathPoint& a, const VekMathPoint& b) {
  const VekMathVector side = b - a, way = p - a;
  // The clamp keeps the foot within the piece, and a piece without length is treated as its first
  // end.
  const double square = side * side, share = square > 0 ? std::clamp(way * side / square, 0., 1.) : 0;
  return (way - share * side).Norm();
}

struct Truth {
  struct Strand {
    Kind kind;
    std::vector<std::pair<VekMathPoint, VekMathPoint>> pieces;
    double length = 0;
    bool isOptional;
  };
  std::vector<Strand> strands;
  // Indexed by kind. Lines that may or may not be told raise the most but not the least.
  double least[3] = {}, most[3] = {}, slack[3] = {};
  double around = 0;  // the last part of the slack, for places where lines cross
  std::vector<VekMathPoint> points;
  std::vector<double> reach;  // how far from each of them a place may be told
  int mostCurves = 0;
  int scraps = 0;  // that may be told, as typing parts places in which three lines cross
};

// How far around a place the sheet keeps within so many resolutions of the cutter.
double GetReach(const Scene& scene, const Place& at, double height) {
  const VekMathPoint middle = scene.At(at);
  double reach = 0;
  // Circles in the parameters grow by a fifth until one place on them leaves the band. The answer
  // is then the reach of the last circle that stayed within it, or 0 if already the first one did
  // not.
  for (double radius = 0.002; radius < 1; radius *= 1.2) {
    double farthest = 0;
    for (int i = 0; i < 24; ++i) {
      // The first parameter is scaled by half the width of its domain, as the rims run from 0 to 4
      // in it while their second one has length 1.
      const Place p{at[0] + radius * std::cos(i * VekPI / 12) * (scene.domain.high[0] - scene.domain.low[0]) / 2,
                    at[1] + radius * std::sin(i * VekPI / 12)};
      if (!scene.domain.Holds(p)) continue;
      const VekMathPoint place = scene.At(p);
      if (std::abs(scene.cutter.GetDistance(place)) > height * kResolution) return reach;
      farthest = std::max(farthest, place.DistanceTo(middle));
    }
    reach = farthest;
  }
  return reach;
}

// Where two lines cross or meet.
void FindNodes(const Line& a, const Line& b, std::vector<Place>& nodes) {
  // Compares chords over three steps instead of single pieces, which spares eight of nine
  // comparisons. Nodes are therefore approximate, and later checks for nearness allow 0.02.
  constexpr size_t kStep = 3;
  for (size_t i = 0; i + 1 < a.way.size(); i += kStep)
    for (size_t j = 0; j + 1 < b.way.size(); j += kStep) {
      const Place &p = a.way[i], &q = a.way[std::min(i + kStep, a.way.size() - 1)], &r = b.way[j],
                  &s = b.way[std::min(j + kStep, b.way.size() - 1)];
      const double ux = q[0] - p[0], uy = q[1] - p[1], vx = s[0] - r[0], vy = s[1] - r[1], wx = r[0] - p[0],
                   wy = r[1] - p[1], d = ux * vy - uy * vx;
      // Parallel chords have no single place in common, and the division below would fail.
      if (std::abs(d) < 1e-14) continue;
      // Shares along the two chords, by Cramer's rule: the first from p to q, the second from r to
      // s.
      const double x = (wx * vy - wy * vx) / d, y = (wx * uy - wy * ux) / d;
      // A little beyond the ends is accepted, or a crossing in the joint of two chords could slip
      // between them. Finding it twice does no harm, as the next check drops near duplicates.
      constexpr double kBeyond = 1e-6;
      if (x < -kBeyond || y < -kBeyond || x > 1 + kBeyond || y > 1 + kBeyond) continue;
      const Place node{p[0] + x * ux, p[1] + x * uy};
      if (std::ranges::none_of(nodes, [&](const Place& n) { return std::hypot(n[0] - node[0], n[1] - node[1]) < 0.02; }))
        nodes.push_back(node);
    }
}

// Turns lines in parameters into pieces in space and works out how much an answer may deviate.
// Near a crossing the sheet hugs the cutter, so neither the end of a line nor its kind is sharp
// there, and the slack grows with the size of that zone.
Truth MakeTruth(const Scene& scene) {
  Truth truth;
  std::vector<Place> nodes;
  bool hasSoup = false;
  for (size_t i = 0; i < scene.lines.size(); ++i) {
    const Line& line = scene.lines[i];
    Truth::Strand strand{line.kind, {}, 0, line.isOptional};
    // A soup is a list of separate pieces, two places each; other lines connect each place with
    // the next.
    for (size_t k = 0; k + 1 < line.way.size(); k += line.isSoup ? 2 : 1) {
      strand.pieces.emplace_back(scene.At(line.way[k]), scene.At(line.way[k + 1]));
      strand.length += strand.pieces.back().first.DistanceTo(strand.pieces.back().second);
    }
    truth.most[line.kind] += strand.length, truth.least[line.kind] += line.isOptional ? 0 : strand.length;
    truth.strands.push_back(std::move(strand));
    hasSoup |= line.isSoup;
    for (size_t j = 0; j < i; ++j)
      if (!line.isSoup && !line.isOptional && !scene.lines[j].isOptional && !scene.lines[j].isSoup)
        FindNodes(line, scene.lines[j], nodes);
  }
  double& around = truth.around;
  // Twice the reach, for both sides of the node, within one resolution.
  for (const Place& node : nodes) around += 2 * GetReach(scene, node, 1);
  // For a line of length 10 in a scene of size 10 this allows 0.1 + 0.1 = 0.2, before what
  // crossings and loose forms add.
  for (int k = 0; k < 3; ++k)
    truth.slack[k] = 0.01 * truth.most[k] + 0.01 * scene.size + around + scene.loose * scene.size;
  for (const Place& point : scene.points) {
    truth.points.push_back(scene.At(point));
    // Where contact is flat a point can be told far from the true one and still be within three
    // resolutions, so the reach follows from the shape.
    truth.reach.push_back(2 * GetReach(scene, point, 3) + 0.01 * scene.size);
  }
  // Lines are cut where they cross, and may be at creases.
  truth.mostCurves = truth.scraps = hasSoup || scene.regions > 0 ? 1000 : 0;
  std::vector<int> passing(nodes.size());
  if (truth.mostCurves == 0)
    for (const Line& line : scene.lines) {
      if (line.isOptional) continue;
      const auto isEnd = [&](const Place& p, const Place& q) { return std::hypot(p[0] - q[0], p[1] - q[1]) < 0.02; };
      int cuts = 0;
      // A node cuts a line only if the line passes it: nodes at either end do not count, nor do
      // those the line stays away from.
      for (size_t n = 0; n < nodes.size(); ++n) {
        if (isEnd(nodes[n], line.way.front()) || isEnd(nodes[n], line.way.back()) ||
            std::ranges::none_of(line.way, [&](const Place& p) { return isEnd(p, nodes[n]); }))
          continue;
        ++cuts;
        // The third line through one node allows one more scrap, and one more curve to hold it.
        if (++passing[n] == 3) ++truth.scraps, ++truth.mostCurves;
      }
      for (const int d : {0, 1})
        for (const Knot& knot : scene.knots[d])
          for (size_t k = 0; k + 1 < line.way.size() && knot.continuity == 0; ++k)
            cuts += (line.way[k][d] < knot.at) != (line.way[k + 1][d] < knot.at);
      // A line with c cuts comes in c + 1 curves. Two lines that cross once thus allow 2 + 2 = 4.
      truth.mostCurves += 1 + cuts;
    }
  return truth;
}

// Whether most of a path runs beside another one.
bool IsTwice(const Path& a, const Path& b) {
  // Tests nine places spread over the first path, and calls it twice if at least seven of them run
  // within two resolutions of the second.
  int near = 0;
  if (a.length < 10 * kResolution) return false;  // a scrap
  for (int i = 1; i < 10; ++i) {
    const VekMathPoint& p = a.places[a.places.size() * i / 10];
    for (size_t k = 0; k + 1 < b.places.size(); ++k)
      if (GetDistance(p, b.places[k], b.places[k + 1]) < 2 * kResolution) {
        ++near;
        break;
      }
  }
  return near > 6;
}

// Returns the faults as one text, empty if the answer is right. The truth is taken by value
// because its allowances are widened for this way of asking alone.
std::string Judge(const Scene& scene, Truth truth, const Answer& answer, const Way& way, bool& isMisnamed, bool isShown) {
  if (way.decimals == 3)  // lines cross a little farther on
    for (double& slack : truth.slack) slack += truth.around + scene.vague * scene.size;
  if (way.decimals == 3 && scene.vague > 0) {
    truth.mostCurves += 2, truth.scraps += 2;
  }
  if (way.hasSeam) truth.mostCurves += 1000, truth.scraps += 1000;  // the seam cuts
  std::string faults;
  const auto blame = [&](const std::string& fault) { faults += (faults.empty() ? "" : ", ") + fault; };
  if (answer.lost > 0) blame(Text("%d without geometry", answer.lost));
  double told[3] = {}, asContact = 0, asCrossing = 0;
  int scraps = 0, twice = 0, curves = 0;
  double gap = answer.pointGap;
  for (size_t i = 0; i < answer.paths.size(); ++i) {
    const Path& path = answer.paths[i];
    double kinds[3] = {};
    for (size_t k = 0; k + 1 < path.places.size(); ++k) {
      const VekMathPoint middle = path.places[k] + 0.5 * (path.places[k + 1] - path.places[k]);
      // Each piece of a path goes to the kind of the nearest right line, judged from its middle,
      // so one path may share its length among kinds. Without any right line it counts as
      // crossing, and the check of lengths then complains.
      double nearest = HUGE_VAL;
      Kind kind = kCrossing;
      for (const Truth::Strand& strand : truth.strands)
        for (const auto& [a, b] : strand.pieces)
          if (const double away = GetDistance(middle, a, b); away < nearest) nearest = away, kind = strand.kind;
      kinds[kind] += path.places[k].DistanceTo(path.places[k + 1]);
    }
    for (int k = 0; k < 3; ++k) told[k] += kinds[k];
    const bool isContact = path.sign == VekIntersectionSignSameDirection || path.sign == VekIntersectionSignOppositeDirection;
    // Borders are left out, as are paths that run mostly along level lines, since their sign says
    // nothing about contact or crossing.
    if (!path.isBorder && kinds[kLevel] < 0.5 * path.length) (isContact ? asContact : asCrossing) += path.length;
    gap = std::max(gap, path.gap), curves += !path.isBorder;
    scraps += path.length < 0.01 * scene.size;
    for (size_t j = 0; j < i; ++j) {
      const Path& other = answer.paths[j];
      // The shorter path is tested against the longer one, as a short copy covers only a part of
      // the long one.
      twice += path.length < other.length ? IsTwice(path, other) : IsTwice(other, path);
    }
    if (isShown) {
      const VekMathPoint &a = path.places.front(), &b = path.places[path.places.size() / 2], &c = path.places.back();
      std::printf("  told: %s %.4f (contact %.3f, crossing %.3f, level %.3f), sign %d, gap %.2f r, from (%.4f, %.4f, %.4f) over (%.4f, %.4f, %.4f) to (%.4f, %.4f, %.4f)\n",
                  path.isBorder ? "border" : "curve", path.length, kinds[0], kinds[1], kinds[2], path.sign, path.gap,
                  a[0], a[1], a[2], b[0], b[1], b[2], c[0], c[1], c[2]);
    }
  }
  // Too little and too much are both faults: missing lines show in the first, lines that should
  // not be there in the second.
  for (int k = 0; k < 3; ++k)
    if (told[k] < truth.least[k] - truth.slack[k] || told[k] > truth.most[k] + truth.slack[k])
      blame(Text("%s %.4g of %.4g", kKinds[k], told[k], truth.least[k]));
  // A wrong name is only noted. It is counted apart and does not make the answer wrong.
  isMisnamed = std::abs(asContact - told[kContact]) > 0.02 * scene.size + truth.slack[kContact];
  int strange = 0;
  for (const VekMathPoint& p : answer.points) {
    if (isShown) std::printf("  told: place (%.4f, %.4f, %.4f)\n", p[0], p[1], p[2]);
    // If no points are expected, the count below already reports them, so none is called strange
    // as well.
    bool isKnown = truth.points.empty();
    for (size_t i = 0; i < truth.points.size(); ++i) isKnown |= p.DistanceTo(truth.points[i]) < truth.reach[i];
    strange += !isKnown;
  }
  if (answer.points.size() != truth.points.size()) blame(Text("%zu places of %zu", answer.points.size(), truth.points.size()));
  if (strange > 0) blame(Text("%d places elsewhere", strange));
  // With areas expected, one up to the stated number may be told, as neighbouring ones may come
  // joined; without, there must be none.
  if (scene.regions > 0 ? answer.regions < 1 || answer.regions > scene.regions : answer.regions > 0)
    blame(Text("%d areas of %d", answer.regions, scene.regions));
  if (gap > 3) blame(Text("gap %.2g r", gap));
  if (scraps > truth.scraps) blame(Text("%d scraps", scraps));
  if (twice > 0) blame(Text("%d twice", twice));
  if (curves > truth.mostCurves) blame(Text("%d curves of %d", curves, truth.mostCurves));
  if (answer.seconds > 2) blame(Text("%.1f s", answer.seconds));
  if (isShown) {
    for (const Truth::Strand& strand : truth.strands)
      std::printf("  right: %s%s %.4f\n", strand.isOptional ? "perhaps " : "", kKinds[strand.kind], strand.length);
    for (size_t i = 0; i < truth.points.size(); ++i)
      std::printf("  right: place (%.4f, %.4f, %.4f)\n", truth.points[i][0], truth.points[i][1], truth.points[i][2]);
    std::printf("  allowed: %.4f, %.4f, %.4f; called contacts %.4f, crossings %.4f; %.3f s\n", truth.slack[0], truth.slack[1],
                truth.slack[2], asContact, asCrossing, answer.seconds);
  }
  return faults;
}

// --- Scenes

const std::vector<double> kPatches[] = {{}, {0}, {-0.62, -0.2, 0.37}, {-0.8, -0.55, -0.3, 0.02, 0.3, 0.52, 0.77}};

// Adds knots that change nothing in the shape but split the sheet into patches. The number is read
// as two digits to base 4: 6 gives three knots in the first parameter and one in the second.
void Divide(Scene& scene, int number, int kinds = 4) {
  for (const int d : {0, 1}) {
    // Above degree 4 the densest division is left out.
    const int kind = (d == 0 ? number : number / 4) % std::min(kinds, scene.degree[d] > 4 ? 3 : 4);
    for (const double share : kPatches[kind]) {
      const double at = std::lerp(scene.domain.low[d], scene.domain.high[d], (share + 1) / 2);
      // A knot closer than 0.04 to an existing one is skipped, as it would make a sliver of a
      // patch.
      if (std::ranges::none_of(scene.knots[d], [&](const Knot& k) { return std::abs(k.at - at) < 0.04; }))
        scene.knots[d].push_back({at, scene.degree[d] - 1});
    }
  }
}

void AddFormsOnBases(std::vector<Scene>& scenes, double size) {
  constexpr double kReliefs[] = {0.1, 0.01};
  std::vector<Form> forms[2];
  // The forms get the resolution as a share of their height: for size 1 these are 0.01 and 0.1.
  for (const int i : {0, 1}) forms[i] = MakeForms(kResolution / (kReliefs[i] * size));
  const std::vector<Base> bases = MakeBases(size);
  // High enough to be clear, and not as high as a curved base is thick.
  const auto isSound = [&](const Form& form, int relief, bool isCurved) {
    Real most = 0;
    for (int i = 0; i < 21 * 21; ++i) most = std::max(most, std::abs(form.height(i % 21 / 10. - 1, i / 21 / 10. - 1)));
    // The relief must be at least 0.02 high. In size 1 the lower relief of 0.01 therefore suits
    // only forms whose own relief is 2 or more.
    return kReliefs[relief] * size * form.relief >= 20 * kResolution && (!isCurved || kReliefs[relief] * most < 0.3);
  };
  for (size_t b = 0; b < bases.size(); ++b)
    for (const int relief : {0, 1})
      for (size_t k = 0; k < std::min(forms[0].size(), forms[1].size()); ++k) {
        const Form& form = forms[relief][k];
        const Base& base = bases[b];
        const double height = kReliefs[relief] * size;
        // Mixes form, base and relief, so that sign, raised degree, knots and orientation vary
        // between scenes without multiplying their number.
        const int number = static_cast<int>(7 * k + 3 * b + 5 * relief);
        const bool isLand = form.family == "terrain" || form.family == "hills" || form.family == "terraces";
        if (!isSound(form, relief, b > 1)) continue;
        // Away from the plane a form takes only one of the two reliefs, alternating, unless the
        // other one is not sound.
        if (b > 0 && relief != static_cast<int>(k + b) % 2 && isSound(forms[1 - relief][k], 1 - relief, b > 1)) continue;
        // Landscapes come on the plane and on at most one of the curved bases.
        if (isLand && b > 0 && b != 2 + k % 6) continue;
        if (std::max(form.degree[0] + base.more[0], form.degree[1] + base.more[1]) > 6) continue;
        Scene scene{form.family, form.name, base.name, size};
        const double sign = (number / 2) % 2 ? -height : height;
        scene.name += Text(",high%g", sign / size);
        for (const int d : {0, 1}) {
          // Sometimes stores the sheet with one degree more than it needs, which leaves the shape
          // as it is.
          const int raise = (number / 3) % 3 == 0 && form.degree[d] + base.more[d] < 5;
          scene.degree[d] = std::max(1, form.degree[d] + base.more[d]) + raise, scene.knots[d] = form.knots[d];
        }
        scene.place = [&base = base.place, height = form.height, sign, place = base.place](Real s, Real t) { return place(s, t, sign * height(s, t)); };
        scene.cutter = base.cutter, scene.lines = form.lines, scene.points = form.points;
        scene.decimals = form.decimals, scene.regions = form.regions, scene.loose = form.loose, scene.vague = form.vague;
        scene.isFromZero = number % 2, scene.isTurned = (number / 5) % 2;
        if (!isLand) Divide(scene, number, form.isFlat ? 2 : 4);
        scenes.push_back(std::move(scene));
      }
}

// Shapes that rest on sheets which do not follow them.
void AddTools(std::vector<Scene>& scenes, double size) {
  const VekMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  const Real half = size / 2;
  const auto add = [&](const char* name, double along, double across, const Cutter& cutter) -> Scene& {
    Scene scene{"tools on sheets", name, "", size};
    const Real a = along * size, b = across * size;
    scene.degree[0] = a == 0 ? 1 : 2, scene.degree[1] = b == 0 ? 1 : 2;
    scene.place = [=](Real s, Real t) { return Spot{half * s, half * t, a * s * s + b * t * t, 1}; };
    scene.cutter = cutter, scene.isFromZero = scenes.size() % 2, scene.isTurned = scenes.size() / 2 % 2;
    Divide(scene, static_cast<int>(scenes.size()));
    scenes.push_back(std::move(scene));
    // The reference holds only until the next scene is added, which may move the list, so the
    // answers must be filled in before that.
    return scenes.back();
  };
  const auto pipe = [&](double radius, double angle, double aside, double height) {
    const VekMathVector way(std::cos(angle), std::sin(angle), 0);
    // The first direction points down at the sheet, because the seam is counted from there. The
    // shape touches the floor if its height equals its radius.
    Cutter cutter{Cutter::kPipe, {VekMathPoint(aside * size, 0, height * size), -z, way ^ -z, way}, radius * size};
    cutter.low = -3 * size, cutter.high = 3 * size;
    return cutter;
  };
  const auto ball = [&](double radius, double a, double b, double height) {
    return Cutter{Cutter::kBall, {VekMathPoint(a * size, b * size, height * size), -z, x ^ -z, x}, radius * size};
  };
  for (const double angle : {VekPIBY2, 1.2, 0.7}) {
    Scene& scene = add("pipe on a floor", 0, 0, pipe(0.3, angle, 0.07, 0.3));
    scene.name += Text(",angle%g", angle);
    // Parameters are twice the place in sizes, so an axis 0.07 aside lies at 0.14.
    Trace(scene.lines, kContact, [=](double l) { return Place{0.14 + l * std::cos(angle), l * std::sin(angle)}; }, -3, 3);
  }
  for (const double depth : {0.02, 0.2}) {
    Scene& scene = add("pipe in a floor", 0, 0, pipe(0.3, VekPIBY2, 0.07, 0.3 - depth));
    scene.name += Text(",depth%g", depth);
    // Half the chord of a circle of radius 0.3 at distance 0.3 - depth, doubled into parameters:
    // depth 0.2 gives 2 * sqrt(0.08) = 0.566.
    const double away = 2 * std::sqrt(0.09 - (0.3 - depth) * (0.3 - depth));
    for (const int side : {-1, 1}) Straight(scene.lines, kCrossing, 0.14 + side * away, 0);
  }
  Straight(add("pipe in a valley", 0.05, 0, pipe(0.5, VekPIBY2, 0, 0.5)).lines, kContact, 0, 0);
  Straight(add("pipe on a ridge", -0.05, 0, pipe(0.5, VekPIBY2, 0, 0.5)).lines, kContact, 0, 0);
  add("pipe across a ridge", -0.05, 0, pipe(0.5, 0, 0, 0.5)).points = {{0, 0}};
  // The saddle sinks along the pipe and rises beside it more gently than the pipe does, so a
  // single place remains.
  add("pipe on a saddle", 0.05, -0.05, pipe(0.5, VekPIBY2, 0, 0.5)).points = {{0, 0}};
  add("pipe on a dome", -0.05, -0.05, pipe(0.5, 0.7, 0, 0.5)).points = {{0, 0}};
  add("ball on a floor", 0, 0, ball(0.4, 0.1, -0.05, 0.4)).points = {{0.2, -0.1}};
  add("ball in a bowl", 0.08, 0.03, ball(0.4, 0, 0, 0.4)).points = {{0, 0}};
  add("ball on a saddle", 0.08, -0.08, ball(0.4, 0, 0, 0.4)).points = {{0, 0}};
  {
    Scene& scene = add("ball in a floor", 0, 0, ball(0.4, 0.1, -0.05, 0.3));
    // The ball of radius 0.4 has its centre 0.3 above the floor, hence a circle of radius
    // sqrt(0.16 - 0.09) around (0.2, -0.1).
    const double away = 2 * std::sqrt(0.07);
    Trace(scene.lines, kCrossing, [=](double a) { return Place{0.2 + away * std::cos(a), away * std::sin(a) - 0.1}; }, 0, Vek2PI);
  }
  for (const double radius : {0.3, 0.6}) {
    // The centre lies as high as the tube is thick, so the ring rests on a circle right below the
    // middle of its tube. With radius 0.6 this circle reaches 1.2 in parameters and partly leaves
    // the sheet.
    Cutter ring{Cutter::kRing, {VekMathPoint(0.05 * size, 0, 0.1 * size), x, y, z}, radius * size, 0.1 * size};
    ring.isInner = true;
    Scene& scene = add("ring on a floor", 0, 0, ring);
    scene.name += Text(",radius%g", radius);
    Trace(scene.lines, kContact, [=](double a) { return Place{0.1 + 2 * radius * std::cos(a), 2 * radius * std::sin(a)}; }, -VekPI, VekPI);
  }
  {
    constexpr double kOpening = 0.4;
    // Tilting the axis up by the opening lays one side of the cone flat on the floor. From the tip
    // at -0.6 it runs half a size, which is 1 in parameters, up to 0.4.
    const VekMathVector axis = std::cos(kOpening) * x + std::sin(kOpening) * z, down = std::sin(kOpening) * x - std::cos(kOpening) * z;
    Cutter cone{Cutter::kCone, {VekMathPoint(-0.3 * size, 0.05 * size, 0), down, axis ^ down, axis}, kOpening};
    cone.high = 0.5 * size;
    Trace(add("cone on a floor", 0, 0, cone).lines, kContact, [](double s) { return Place{s, 0.1}; }, -0.6, 0.4);
    cone.frame = {VekMathPoint(-0.3 * size, 0.05 * size, 0), x, y, z};
    add("cone on its tip", 0, 0, cone).points = {{-0.6, 0.1}};
  }
}

// Closed sheets around an upright line: rims, bowls and hats.
void AddRims(std::vector<Scene>& scenes, double size) {
  // A full circle of four rational quadratic quarters, the later ones being the first one rotated.
  // The clamp lets s = 4 end the last quarter instead of starting a fifth.
  const auto getAround = [](Real s) {  // over [0, 4]
    const int quarter = std::clamp(static_cast<int>(s), 0, 3);
    const Real u = s - quarter, v = 1 - u, middle = 2 * u * v * std::sqrt(0.5L), x = v * v + middle, y = u * u + middle,
               w = v * v + u * u + middle;
    return quarter == 0 ? Spot{x, y, 0, w} : quarter == 1 ? Spot{-y, x, 0, w} : quarter == 2 ? Spot{-x, -y, 0, w} : Spot{y, -x, 0, w};
  };
  struct Rim {
    const char* name;
    double inner, outer;                   // radii, in halves of the size
    // A rim with an inner radius of 0 closes in the middle: all of its border t = 0 is then one
    // place.
    std::function<Real(Real, Real)> rise;  // over t from 0 to 1, and the share of x in the way from the middle
    int degree;
    double contact, crossing;  // t, and a quarter
    bool isPlace;
  };
  const Rim rims[] = {
      {"rim", 0.3, 1, [](Real t, Real) { return Square(t - 0.4L); }, 2, 0.4, -1, false},
      {"wide rim", 0.6, 1, [](Real t, Real) { return -Square(t - 0.5L); }, 2, 0.5, -1, false},
      {"hat", 0, 1, [](Real t, Real) { return Square(t - 0.7L); }, 2, 0.7, -1, false},
      {"bowl", 0, 1, [](Real t, Real) { return t * t; }, 2, -1, -1, true},
      {"spire", 0, 1, [](Real t, Real) { return t; }, 1, -1, -1, true},
      {"slanting disc", 0, 1, [](Real t, Real x) { return t * x; }, 1, -1, 1, false},
      {"slanting bowl", 0, 1, [](Real t, Real x) { return t * t * x; }, 2, -1, 1, false},
      {"folded rim", 0.3, 1, [](Real t, Real) { return std::abs(t - 0.4L); }, 1, 0.4, -1, false},
  };
  for (const Rim& rim : rims)
    for (const double flat : {1., 0.7}) {
      Scene scene{"rims", Text("%s,wide%g", rim.name, flat), "plane", size};
      scene.domain = {{0, 0}, {4, 1}};
      scene.degree[0] = 2, scene.degree[1] = rim.degree;
      // The quarters join as separate pieces, so their knots are told as continuous only in place.
      for (int i = 1; i < 4; ++i) scene.knots[0].push_back({1. * i, 0});
      if (rim.degree == 1 && rim.contact > 0) scene.knots[1].push_back({rim.contact, 0});
      const Real half = size / 2, height = 0.2 * size;
      scene.place = [=](Real s, Real t) {
        const Spot round = getAround(s);
        const Real away = half * (rim.inner + (rim.outer - rim.inner) * t);
        const bool isSlanting = rim.crossing > 0;
        // The height must carry the weight as well. A slanting rise is linear in its second
        // argument and gets the weighted x, so it has the weight already; other rises are
        // multiplied by it.
        return Spot{away * round[0], away * flat * round[1], height * rim.rise(t, isSlanting ? round[0] : 1) * (isSlanting ? 1 : round[3]), round[3]};
      };
      if (rim.contact > 0) Trace(scene.lines, rim.degree == 1 ? kLevel : kContact, [=](double s) { return Place{s, rim.contact}; }, 0, 4, false, scene.domain);
      // Slanting sheets pass height 0 where x is 0, which is after one quarter and after three.
      if (rim.crossing > 0)
        for (const double s : {1, 3}) Trace(scene.lines, kCrossing, [=](double t) { return Place{s, t}; }, 0, 1, false, scene.domain);
      if (rim.isPlace) scene.points = {{0, 0}};
      scene.isFromZero = scenes.size() % 2, scene.isTurned = scenes.size() / 2 % 2;
      scenes.push_back(std::move(scene));
    }
}

// The place of a scene in this list is its number, which selects its turn, its seam and its slot
// among the results. Adding a scene in the middle shifts these for the ones behind it.
std::vector<Scene> MakeScenes() {
  std::vector<Scene> scenes;
  for (const double size : {1., 10., 100.}) AddFormsOnBases(scenes, size), AddTools(scenes, size), AddRims(scenes, size);
  return scenes;
}

std::string GetName(const Scene& scene, const Way& way) {
  std::string name = scene.family + ":" + scene.name + ":" + scene.base + Text(":%g:", scene.size) + way.name;
  // Without blanks a name can be given back as a single word of the command line.
  std::ranges::replace(name, ' ', '-');
  return name;
}

// --- Questions

struct Result {
  int state;  // 0: not asked, 1: begun, 2: right, 3: wrong
  bool isMisnamed;  // contacts are called crossings, or the other way round
  float seconds;
  char faults[152];
};

// Moves the control points into the frame of the question and only then rounds them, so the
// decimals fall on the coordinates the model sees.
VekSurface* CreateSheet(const TestModel& m, const Scene& scene, const Sheet& sheet, const Way& way, const Frame& frame) {
  const double unit = std::pow(10, way.decimals);
  const auto type = [&](double x) { return way.decimals > 0 ? std::round(x * unit) / unit : x; };
  // Exchanged parameters swap the rows with the columns, and the knots along with them.
  const bool turn = scene.isTurned;
  VekMathGridOfPoints poles(sheet.n[turn], sheet.n[!turn]);
  std::vector<double> weights(sheet.weights.size());
  for (int i = 0; i < sheet.n[0]; ++i)
    for (int j = 0; j < sheet.n[1]; ++j) {
      const size_t k = static_cast<size_t>(i) * sheet.n[1] + j;
      const VekMathPoint p = frame.At(sheet.poles[k]);
      (turn ? poles(j, i) : poles(i, j)) = VekMathPoint(type(p[0]), type(p[1]), type(p[2]));
      // Weights are stored with the first index running fastest. Of 3 x 4 control points, (2, 1)
      // goes to 1 * 3 + 2 = 5, or to 2 * 4 + 1 = 9 if the parameters are exchanged.
      weights[turn ? static_cast<size_t>(i) * sheet.n[1] + j : static_cast<size_t>(j) * sheet.n[0] + i] = sheet.weights[k];
    }
  return m.factory->CreateNurbsSurface(sheet.knots[turn], sheet.knots[!turn], sheet.isRational, poles,
                                       sheet.isRational ? weights.data() : nullptr);
}

// Whether three decimals have moved what touches by more than half a resolution: then two answers are right.
bool IsVague(const Scene& scene, const VekSurface* surface, const Frame& frame) {
  const auto isOff = [&](const Place& p) {
    double at[2];
    for (const int d : {0, 1})
      at[d] = (p[d] - scene.domain.low[d]) / (scene.domain.high[d] - scene.domain.low[d]) * (scene.isFromZero ? 1 : scene.size);
    const VekMathPoint place = surface->EvalPoint(surface->CreateParam(at[scene.isTurned], at[!scene.isTurned]));
    // Three decimals shift a coordinate by up to half a resolution, which an upright plane just
    // passes with the margin of 0.01.
    return std::abs(scene.cutter.GetDistance(frame.Inside(place))) > 0.51 * kResolution;
  };
  for (const Line& line : scene.lines)
    for (size_t i = 0; i < line.way.size() && line.kind != kCrossing && !line.isOptional; i += 3)
      if (isOff(line.way[i])) return true;
  return std::ranges::any_of(scene.points, isOff);
}

// Asks one scene in each way that suits it and writes the outcome into its own row of results.
void AskScene(const Scene& scene, int number, Result* results, const std::function<bool(const Way&)>& isWanted, bool isShown) {
  const Sheet sheet = MakeSheet(scene);
  const Truth truth = MakeTruth(scene);
  for (int w = 0; w < kWayCount; ++w) {
    const Way& way = kWays[w];
    // A state other than 0 means the way was dealt with before, perhaps by a worker that died in
    // it. A replacement can thus start the same scene again and goes on with the remaining ways.
    if (results[w].state != 0 || (way.decimals > 0 && way.decimals < scene.decimals) || !isWanted(way)) continue;
    if (way.hasSeam && (scene.cutter.shape == Cutter::kPlane || scene.regions > 0)) continue;  // it cuts areas
    // Set before the work starts, so that the parent can tell in which way a worker died.
    results[w].state = 1;
    // After 4 seconds of processor time SIGPROF ends the worker, which is the only way out of an
    // endless loop in the operator. Shown runs have no such limit.
    const itimerval most{{0, 0}, {4, 0}}, none{};
    if (!isShown) setitimer(ITIMER_PROF, &most, nullptr);
    std::string faults;
    if (isShown) std::printf("%s\n", GetName(scene, way).c_str());
    const double start = GetSeconds();
    try {
      const TestModel m;
      const Frame frame = GetFrame(way, number);
      const double unit = std::pow(10, way.decimals);
      // Here three decimals leave the cutter exact, unlike the sheet; only with four or five is
      // its origin typed too.
      const auto type = [&](double x) { return way.decimals > 3 ? std::round(x * unit) / unit : x; };
      // Usually the seam lies opposite the sheet. For the seam way it is 0, 0.07 or 0.14 radians
      // from the middle.
      const double seam = way.hasSeam ? 0.07 * (number % 3) : VekPI;
      VekSurface* const surface = CreateSheet(m, scene, sheet, way, frame);
      if (way.decimals == 3 && IsVague(scene, surface, frame)) {
        // Back to not asked, so that the tables leave this way out. The timer has to stop as well,
        // or it would run on into the next way.
        results[w].state = 0;
        setitimer(ITIMER_PROF, &none, nullptr);
        if (isShown) std::puts("  not asked");
        continue;
      }
      if (isShown) {
        // Compares the created surface with the function at 400 scattered places, which tells
        // whether control points, knots and frame fit together.
        double away = 0;
        for (int i = 0; i < 400; ++i) {
          const double a = std::fmod(0.618 * i, 1), b = std::fmod(0.4142 * i, 1), end = scene.isFromZero ? 1 : scene.size;
          const Place at{std::lerp(scene.domain.low[0], scene.domain.high[0], a), std::lerp(scene.domain.low[1], scene.domain.high[1], b)};
          const VekMathPoint p = surface->EvalPoint(surface->CreateParam(end * (scene.isTurned ? b : a), end * (scene.isTurned ? a : b)));
          away = std::max(away, frame.Inside(p).DistanceTo(scene.At(at)));
        }
        std::printf("  degrees %d and %d, %d x %d control points, off by %.2g\n", scene.degree[0], scene.degree[1], sheet.n[0], sheet.n[1], away);
        if (std::getenv("POLES"))
          for (int i = 0; i < sheet.n[0]; ++i, std::puts(""))
            for (int j = 0; j < sheet.n[1]; ++j) {
              const VekMathPoint& p = sheet.poles[static_cast<size_t>(i) * sheet.n[1] + j];
              std::printf("  (%.5g, %.5g, %.5g)", p[0], p[1], p[2]);
            }
      }
      faults = Judge(scene, truth, Ask(m, surface, scene.cutter.Create(m.factory, frame, seam, type), way, frame), way, results[w].isMisnamed, isShown);
    } catch (...) {
      faults = "error";
    }
    results[w].seconds = static_cast<float>(GetSeconds() - start);
    if (!isShown) setitimer(ITIMER_PROF, &none, nullptr);
    std::snprintf(results[w].faults, sizeof results[w].faults, "%s", faults.c_str());
    // Written last: until then a death leaves the state at begun.
    results[w].state = faults.empty() ? 2 : 3;
    if (isShown) std::printf("  %s\n", faults.empty() ? "right" : faults.c_str());
  }
}

}  // namespace

int main(int count, char** words) {
  const int jobs = count > 1 && std::atoi(words[1]) > 0 ? std::atoi(words[1]) : 4;
  const std::string filter = count > 2 ? words[2] : "";
  const std::vector<Scene> scenes = MakeScenes();
  const size_t all = scenes.size() * kWayCount;
  // Anonymous memory starts as zeros, so every result begins as not asked, and being shared it
  // shows the parent what the workers write.
  auto* const results = static_cast<Result*>(mmap(nullptr, all * sizeof(Result), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  // The first number is the next scene to hand out; the 500 behind it note, by process number,
  // which scene a worker is at. These 501 numbers of 8 bytes take 4008 of the 4096.
  auto* const next = static_cast<std::atomic<size_t>*>(mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
  // Runs in this very process and shows details, so a crash can be met in a debugger.
  if (!filter.empty() && filter != "all") {  // alone
    for (size_t i = 0; i < scenes.size(); ++i)
      AskScene(scenes[i], static_cast<int>(i), results + i * kWayCount,
               [&](const Way& way) { return GetName(scenes[i], way).find(filter) != std::string::npos; }, true);
    return 0;
  }
  const auto start = std::chrono::steady_clock::now();
  std::vector<size_t> order(scenes.size());
  std::iota(order.begin(), order.end(), 0);
  const auto work = [&](size_t first) {
    // The first scene comes from the caller, later ones from the shared counter, so no two workers
    // draw the same one.
    for (size_t i = first; i < scenes.size(); i = next->fetch_add(1)) {
      static const size_t stride = std::getenv("STRIDE") ? std::atoi(std::getenv("STRIDE")) : 1;
      if (i % stride != 0) continue;
      // Must be noted before the scene is asked, as the parent reads it after a death.
      next[1 + getpid() % 500] = i;
      AskScene(scenes[i], static_cast<int>(i), results + i * kWayCount, [](const Way&) { return true; }, false);
    }
    // Leaves without the usual clean-up, so the child neither returns into the code of the parent
    // nor writes out buffers copied from it.
    std::_Exit(0);
  };
  // What is still in the buffer would otherwise be copied into every child.
  std::fflush(stdout);
  const auto begin = [&](size_t first) {
    if (fork() == 0) work(first);
  };
  for (int i = 0; i < jobs; ++i) begin(next->fetch_add(1));
  int status = 0;
  // Ends when no child is left. A worker that died is replaced by one that takes up the same
  // scene.
  for (pid_t worker; (worker = wait(&status)) > 0;) {
    if (WIFEXITED(status) && WEXITSTATUS(status) == 0) continue;
    const size_t i = next[1 + worker % 500];  // where it died
    for (int w = 0; w < kWayCount; ++w)
      if (Result& r = results[i * kWayCount + w]; r.state == 1)
        r.state = 3, std::snprintf(r.faults, sizeof r.faults, "%s", WTERMSIG(status) == SIGPROF ? "more than 4 s" : "died");
    begin(i);
  }
  const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();

  // One table by family, one by base and size. Each row has a pair of asked and wrong for every
  // way, and a last pair for all ways together.
  std::map<std::string, std::array<std::array<int, 2>, kWayCount + 1>> tables[2];
  double time = 0;
  int misnamed = 0;
  for (size_t i = 0; i < scenes.size(); ++i)
    for (int w = 0; w < kWayCount; ++w) {
      const Result& r = results[i * kWayCount + w];
      if (r.state == 0) continue;
      time += r.seconds, misnamed += r.state == 2 && r.isMisnamed;
      const std::string at = scenes[i].base.empty() ? "tools" : scenes[i].base;
      // The tilde sorts behind letters, which puts the total at the end of the first table.
      for (auto* const row : {&tables[0][scenes[i].family], &tables[0]["~ all"], &tables[1]["on a " + at], &tables[1][Text("%g mm", scenes[i].size)]})
        for (const int column : {w, kWayCount}) ++(*row)[column][0], (*row)[column][1] += r.state != 2;
    }
  std::printf("%-26s", "asked, wrong");
  for (const Way& way : kWays) std::printf("%10s", way.name);
  std::printf("%14s\n", "all");
  for (const auto& table : tables) {
    for (const auto& [name, row] : table) {
      std::printf("%-26s", name.c_str());
      // Both formats are as wide as the headings, 10 and 14 characters.
      for (int w = 0; w <= kWayCount; ++w) std::printf(w == kWayCount ? "%8d %5d" : "%5d %4d", row[w][0], row[w][1]);
      std::puts("");
    }
    std::puts("");
  }
  std::printf("%d more are right, but call contacts crossings, or the other way round\n%.0f s, %.0f s of work\n", misnamed, seconds, time);
  if (filter != "all") return 0;
  std::printf("Alone: NOBUILD=1 JUDGES/prog.sh %s JUDGES/sheets/judge.cpp 1 NAME\n", std::filesystem::current_path().c_str());
  for (size_t i = 0; i < scenes.size(); ++i)
    for (int w = 0; w < kWayCount; ++w)
      if (const Result& r = results[i * kWayCount + w]; r.state == 3 || r.state == 1)
        std::printf("%s: %s\n", GetName(scenes[i], kWays[w]).c_str(), r.faults);
}
