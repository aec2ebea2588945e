/*
 * Turns a conic given in a plane by points, tangents or a ratio into one rational arc of degree 4
 * or 5, together with the first derivatives of its control points. A SetPConicsDefinition call
 * stores the input through Start, Run examines it with CheckData and lets Compute fill controls_,
 * and GetControl, GetMultiForm and CheckFirstDeriv read from there. Inside Compute the numbers
 * travel as pairs of value and derivative, so one set of formulas yields both. A new definition or
 * a failed Run leaves controls_ empty, and the readers then have nothing to deliver. Degree and
 * plane derivative must be set before Run.
 */
#include "pelmora/recognition/VekConicsAsNurbsComputation.h"

#include <algorithm>
#include <array>
#include <optional>

#include "VekDebugTrace.h"
#include "VekDual.h"
#include "VekFactoryTools.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekGeoFactory.h"
#include "VekKnotVector.h"
#include "VekMathSetOfPoints.h"
#include "VekMathVector2D.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/factories/ApproximationFactories.h"

namespace {
// A plane vector whose coordinates carry value and derivative together. The operators pass both
// on, so a formula written once with them also differentiates itself.
struct Dual2 {
  VekDual x, y;
  friend Dual2 operator+(const Dual2& a, const Dual2& b) { return {a.x + b.x, a.y + b.y}; }
  friend Dual2 operator-(const Dual2& a, const Dual2& b) { return {a.x - b.x, a.y - b.y}; }
  friend Dual2 operator*(const VekDual& f, const Dual2& a) { return {f * a.x, f * a.y}; }
};
// Positive when b points to the left of a, which is the sign FindSide relies on; zero when the two
// are parallel.
VekDual Cross(const Dual2& a, const Dual2& b) { return a.x * b.y - a.y * b.x; }

// Writes the reason to the trace and hands the status back, so that a check can trace and leave in
// a single return statement.
template <class... Texts>
int Fail(int status, const Texts&... texts) {
  ((VekGetDebugTrace() << "VekConicsAsNurbsComputation::CheckData  ") << ... << texts)
      << " Return Code " << status << " \n";
  return status;
}
int Sign(double x) { return x > 0 ? 1 : x < 0 ? -1 : 0; }
}  // namespace

VekConicsAsNurbsComputation::VekConicsAsNurbsComputation(VekGeoFactory* factory,
                                                         VekSoftwareConfiguration* configuration,
                                                         const VekMathPlane& plane)
    : VekOzmOperator(factory), configuration_(configuration) {
  // The nine numbers are origin, first direction and second direction, three coordinates each.
  // planeDerivative_ must keep the same layout, because Compute pairs the two arrays index by
  // index.
  plane.GetOrigin().GetCoord(plane_);
  plane.GetFirstDirection().GetCoord(plane_ + 3);
  plane.GetSecondDirection().GetCoord(plane_ + 6);
}
VekConicsAsNurbsComputation::~VekConicsAsNurbsComputation() = default;

// Each setter goes through here first, so nothing of an earlier definition or its result survives
// in the lists. Definition::None makes the next Run answer NoConic.
void VekConicsAsNurbsComputation::Start(Definition definition) {
  definition_ = definition;
  points_.clear(), tangents_.clear(), tangentPoints_.clear(), controls_.clear();
  hasApex_ = false;
}

// Pairs each coordinate with its derivative; a missing derivative counts as 0, that is, as input
// that does not move.
template <class Result, class T>
static Result WithDerivative(const T& value, const T* derivative) {
  return {{value[0], derivative ? (*derivative)[0] : 0}, {value[1], derivative ? (*derivative)[1] : 0}};
}
// Keeps a null array null instead of offsetting it, so that WithDerivative can still recognise a
// missing derivative.
template <class T>
static const T* At(const T* array, int i) {
  return array ? array + i : nullptr;
}

// The passing point is stored between the two ends because Compute takes the first and last
// entries of points_ as the ends of the arc. The three derivative arguments are independent here,
// and one that is missing counts as zero.
void VekConicsAsNurbsComputation::SetPConicsDefinition(const VekMathPoint2D ends[2], const VekMathVector2D tangents[2],
                                                       const VekMathPoint2D& passing, const VekMathPoint2D* dEnds,
                                                       const VekMathVector2D* dTangents,
                                                       const VekMathPoint2D* dPassing) {
  if (VekReportMissingItems(2, ends, tangents)) return Start(Definition::None);
  Start(Definition::Conditions);
  points_ = {WithDerivative<Vector2D>(ends[0], At(dEnds, 0)), WithDerivative<Vector2D>(passing, dPassing),
             WithDerivative<Vector2D>(ends[1], At(dEnds, 1))};
  tangents_ = {WithDerivative<Vector2D>(tangents[0], At(dTangents, 0)),
               WithDerivative<Vector2D>(tangents[1], At(dTangents, 1))};
  // Indices into points_, not into `ends`: the second tangent belongs to entry 2, as the passing
  // point sits at 1.
  tangentPoints_ = {0, 2};
}

// Reduces the triangle to the definition by two tangents: corners 0 and 2 are the ends, and the
// sides that meet in corner 1 give the tangent directions. Derivatives are used when both arrays
// are given, otherwise both are dropped.
void VekConicsAsNurbsComputation::SetPConicsDefinition(const VekMathPoint2D triangle[3], const VekMathPoint2D& passing,
                                                       const VekMathPoint2D* dTriangle,
                                                       const VekMathPoint2D* dPassing) {
  if (VekReportMissingItems(3, triangle)) return Start(Definition::None);
  const bool hasDerivatives = dTriangle && dPassing;
  const VekMathPoint2D* const dCorners = hasDerivatives ? dTriangle : nullptr;
  const VekMathPoint2D ends[2] = {triangle[0], triangle[2]};
  const VekMathVector2D tangents[2] = {VekMathVector2D(triangle[0], triangle[1]),
                                       VekMathVector2D(triangle[2], triangle[1])};
  VekMathPoint2D dEnds[2];
  VekMathVector2D dTangents[2];
  if (dCorners) {
    dEnds[0] = dCorners[0], dEnds[1] = dCorners[2];
    dTangents[0] = VekMathVector2D(dCorners[0], dCorners[1]), dTangents[1] = VekMathVector2D(dCorners[2], dCorners[1]);
  }
  SetPConicsDefinition(ends, tangents, passing, dCorners ? dEnds : nullptr, dCorners ? dTangents : nullptr,
                       hasDerivatives ? dPassing : nullptr);
  // This has to follow the call above, whose Start resets hasApex_. The apex is kept so that
  // CheckData can compare it with the ends.
  hasApex_ = true;
  apex_ = WithDerivative<Vector2D>(triangle[1], At(dCorners, 1));
}

// Here points_ holds just the two ends, and the apex and rho settle the rest. The derivatives
// count when both those of the triangle and that of rho are given.
void VekConicsAsNurbsComputation::SetPConicsDefinition(const VekMathPoint2D triangle[3], double rho,
                                                       const VekMathPoint2D* dTriangle, const double* dRho) {
  if (VekReportMissingItems(3, triangle)) return Start(Definition::None);
  Start(Definition::Ratio);
  const VekMathPoint2D* const dCorners = dRho ? dTriangle : nullptr;
  points_ = {WithDerivative<Vector2D>(triangle[0], At(dCorners, 0)),
             WithDerivative<Vector2D>(triangle[2], At(dCorners, 2))};
  hasApex_ = true;
  apex_ = WithDerivative<Vector2D>(triangle[1], At(dCorners, 1));
  rho_[0] = rho, rho_[1] = dCorners ? *dRho : 0;
}

void VekConicsAsNurbsComputation::SetPConicsDefinition(const VekMathPoint2D points[4], const VekMathVector2D& tangent,
                                                       int index, const VekMathPoint2D* dPoints,
                                                       const VekMathVector2D* dTangent) {
  if (VekReportMissingItems(4, points)) return Start(Definition::None);
  Start(Definition::Conditions);
  const bool hasDerivatives = dPoints && dTangent;
  for (int i = 0; i < 4; ++i)
    points_.push_back(WithDerivative<Vector2D>(points[i], At(hasDerivatives ? dPoints : nullptr, i)));
  tangents_ = {WithDerivative<Vector2D>(tangent, hasDerivatives ? dTangent : nullptr)};
  // An index outside 0 to 3 is pulled to the nearest valid one, so 7 makes the tangent belong to
  // the last point. The tangent may also sit at an inner point.
  tangentPoints_ = {std::clamp(index, 0, 3)};
}

// No tangents are needed: the three inner points supply the three conditions that Compute expects.
void VekConicsAsNurbsComputation::SetPConicsDefinition(const VekMathPoint2D points[5], const VekMathPoint2D* dPoints) {
  if (VekReportMissingItems(5, points)) return Start(Definition::None);
  Start(Definition::Conditions);
  for (int i = 0; i < 5; ++i) points_.push_back(WithDerivative<Vector2D>(points[i], At(dPoints, i)));
}

// A degree other than 4 or 5 is traced and ignored, and the previous one stays in force.
void VekConicsAsNurbsComputation::SetDegree(short degree) {
  if (degree == 4 || degree == 5)
    degree_ = degree;
  else
    VekGetDebugTrace() << "VekConicsAsNurbsComputation::SetDegree  Le degre demande (" << degree
                       << ") n'est pas bon !=  4, 5\n";
}

void VekConicsAsNurbsComputation::SetDerivativePlane(const double nine[9]) {
  if (nine)
    std::copy(nine, nine + 9, planeDerivative_);
  else
    VekOzmnull();
}

// Compute runs on a definition that passed CheckData, and its divisions count on that. Whatever
// fails, controls_ ends up empty, so a stale arc cannot be read after a failed run.
int VekConicsAsNurbsComputation::Run() {
  controls_.clear();
  if (VekReportIf(definition_ == Definition::None || !GetFactory())) return status_ = NoConic;
  status_ = CheckData();
  if (status_ == Done) status_ = Compute();
  if (status_ != Done) controls_.clear();
  return status_;
}

int VekConicsAsNurbsComputation::CheckData() const {
  const VekTolerance& tolerance = GetModelTolerance();
  const double resolution = GetFactory()->GetResolution();
  // Compute divides by the square of rho, so a ratio that is negative or close to zero is refused.
  // This definition leaves here and skips the tests below.
  if (definition_ == Definition::Ratio)
    return rho_[0] < tolerance.RelativeEpsilon() ? Fail(SmallRatio, "_Rho= ", rho_[0], " <VekEpsg2") : 0;
  const auto at = [](const Vector2D& p) { return VekMathVector2D(p.x[0], p.y[0]); };
  const int count = static_cast<int>(points_.size());
  for (int i = 0; i < count; ++i)
    for (int j = i + 1; j < count; ++j) {
      const double distance = (at(points_[i]) - at(points_[j])).Norm();
      if (distance < resolution)
        return Fail(CommonPoints, "2 points confondus :", i, " et ", j, " distance = ", distance);
    }
  // Index 2 is valid because an apex without a ratio comes from the triangle with a passing point,
  // which stores three points; the ratio definition, with two, has already returned.
  if (hasApex_)
    for (const int end : {0, 2}) {
      const double distance = (at(points_[end]) - at(apex_)).Norm();
      if (distance < resolution)
        return Fail(CommonApex, "2 Specs Points confondus ", end, " et 1 distance = ", distance);
    }
  for (size_t k = 0; k < tangents_.size(); ++k)
    if (at(tangents_[k]).SquareNorm() < tolerance.RelativeEpsilon())
      return Fail(NullTangent, "Tangente nulle :", static_cast<int>(k), " norme = ", at(tangents_[k]).Norm());

  // From this level on, two tangents are judged by the shape of their triangle and a single
  // tangent by angle. Older levels compare a length with the resolution instead.
  const bool isStrict = GetOzmLevel(configuration_.Get(), "VekConicsAsNurbsComputation") >=
                        VekOzmVersionLevel_Sweep_Conic_CheckLinearProfile;
  if (isStrict && tangents_.size() == 2) {
    const VekMathVector2D start = at(points_[0]), passing = at(points_[1]), end = at(points_[2]);
    const VekMathVector2D t0 = at(tangents_[0]), t1 = at(tangents_[1]);
    // Parallel tangents have no intersection, and the next line would divide by zero. Below the
    // strict level they go on to Compute, where they lead to B = 0.
    if (t0.IsParallel(t1)) return NoConic;
    // Intersection of the two tangent lines. With start (0, 0), end (2, 0), t0 (1, 1) and t1 (-1,
    // 1), both cross products are 2, the factor is 1 and the apex is (1, 1).
    const VekMathVector2D apex = start + t0 * (((end - start) ^ t1) / (t0 ^ t1));
    // Refuses a flat triangle and a passing point that lies on the line of the chord or of one of
    // the two tangents, where no proper arc is left.
    if ((apex - start).IsParallel(end - start) || (passing - end).IsParallel(passing - start) ||
        (passing - start).IsParallel(passing - apex) || (passing - apex).IsParallel(passing - end))
      return NoConic;
  }
  // A convex arc stays on one side of each of its tangents, so the first nonzero sign sets the
  // side and the other points must share it.
  for (size_t k = 0; k < tangents_.size(); ++k) {
    const VekMathVector2D tangent = at(tangents_[k]), from = at(points_[tangentPoints_[k]]);
    int side = 0;
    for (int j = 0; j < count; ++j) {
      if (j == tangentPoints_[k]) continue;
      const VekMathVector2D way = at(points_[j]) - from;
      // This is the length of the tangent times the sine of the angle to the point, so it grows
      // with the tangent: (2, 0) against (3, 3) gives 6 / 4.24 = 1.41. The norm is not zero, since
      // coinciding points were refused above.
      const double cross = tangent ^ way, distance = std::fabs(cross) / way.Norm();
      if (isStrict ? tangents_.size() == 1 && way.IsParallel(tangent) : distance < resolution)
        return Fail(4, "1 pt 1tg et un pt alignes :", tangentPoints_[k], " et ", j, " distance = ", distance);
      if (side == 0) side = Sign(cross);
      if (Sign(cross) != side) return Fail(5, "tous les points ne sont pas du meme cote des tangentes");
    }
  }
  return 0;
}

namespace {

// The frame of an arc, (M; N, H): the middle of its chord, a vector across and half of the chord.
struct ChordFrame {
  Dual2 middle, across, half;
};

// A u^2 + 2 B u + v^2 = 1 in a frame whose vector across points to the apex.
struct ConicForm {
  VekDual A, B;
};

// On which side of the chord the inner points lie, as a sign; none when they lie on both.
std::optional<int> FindSide(const std::vector<Dual2>& points, const Dual2& middle, const Dual2& half) {
  int side = 0;
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    // Half of the chord points from the middle to the first point, so a positive sign means the
    // side to which Compute's initial vector across points.
    const int own = Sign(Cross(half, points[i] - middle).v);
    if (side != 0 && own != side) {
      VekGetDebugTrace() << "VekConicsAsNurbsComputation::ComputeLocalAxis  Probleme de cote dans les points\n";
      return std::nullopt;
    }
    side = own;
  }
  return side;
}

// A condition on a conic a u^2 + 2 c u v + v^2 + 2 b u = 1: the coefficients of a, b, c and the right side.
using Condition = std::array<VekDual, 4>;

// One condition for each inner point and each tangent; `tangentPoints` says to which point a tangent belongs.
std::vector<Condition> WriteConditions(const std::vector<Dual2>& points, const std::vector<Dual2>& tangents,
                                       const std::vector<int>& tangentPoints, const ChordFrame& frame) {
  const VekDual area = Cross(frame.across, frame.half);
  // Cramer's rule for x = u * across + v * half: crossing x with one vector removes its share and
  // leaves the other coordinate times the area.
  const auto locate = [&](const Dual2& x) { return Dual2{Cross(x, frame.half) / area, Cross(frame.across, x) / area}; };
  std::vector<Condition> rows;
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    const auto [u, v] = locate(points[i] - frame.middle);
    // The conic equation at (u, v) with the known v^2 moved to the right. The point (1, 0) gives
    // 1, 2, 0 and 1, that is a + 2 b = 1.
    rows.push_back({u * u, VekDual(2) * u, VekDual(2) * u * v, VekDual(1) - v * v});
  }
  for (size_t k = 0; k < tangents.size(); ++k) {
    const auto [u, v] = locate(points[tangentPoints[k]] - frame.middle);
    const auto [tu, tv] = locate(tangents[k]);
    // The derivative of the conic equation along the tangent must vanish at its point. At (0, 1)
    // with the direction (1, 0) the row is 0, 2, 2 and 0, so b + c = 0. The length of the tangent
    // scales the whole row and does not change the solution.
    rows.push_back({VekDual(2) * u * tu, VekDual(2) * tu, VekDual(2) * (u * tv + v * tu), VekDual(-2) * v * tv});
  }
  return rows;
}

// The numbers a, b, c that three conditions settle; none when the conditions depend on each other.
std::optional<std::array<VekDual, 3>> SolveConditions(std::vector<Condition> rows) {
  // Elimination above and below the pivot, which leaves a diagonal system. Pivots are chosen by
  // value alone, while the derivatives follow through the same row operations.
  for (int i = 0; i < 3; ++i) {
    int pivot = i;
    for (int k = i + 1; k < 3; ++k)
      if (std::fabs(rows[k][i].v) > std::fabs(rows[pivot][i].v)) pivot = k;
    if (std::fabs(rows[pivot][i].v) < 1e-12) {
      VekGetDebugTrace()
          << "VekConicsAsNurbsComputation::ComputeLocalAxis  Les tangentes aux extremites ne sont pas bonnes\n";
      return std::nullopt;
    }
    std::swap(rows[i], rows[pivot]);
    for (int k = 0; k < 3; ++k) {
      if (k == i) continue;
      const VekDual f = rows[k][i] / rows[i][i];
      for (int j = i; j < 4; ++j) rows[k][j] = rows[k][j] - f * rows[i][j];
    }
  }
  return std::array<VekDual, 3>{rows[0][3] / rows[0][0], rows[1][3] / rows[1][1], rows[2][3] / rows[2][2]};
}

// Control points in the frame, with their weights.
struct LocalArc {
  std::vector<VekDual> weights;
  std::vector<Dual2> points;
};

// The arc of a conic from (0, 1) to (0, -1), of degree 4 or 5; none when it passes through infinity.
std::optional<LocalArc> MakeArc(const ConicForm& conic, int degree) {
  const auto& [A, B] = conic;
  // At v = 0 the equation gives u = 1 / (D + B) with D^2 = B^2 + A. Without a positive root and a
  // positive sum the arc does not meet the axis on the side of across; the negated comparisons
  // also turn away NaN.
  const VekDual square = B * B + A;
  if (!(square.v > 0)) return std::nullopt;
  const VekDual D = sqrt(square), r = B / D;
  if (!((D + B).v > 0)) return std::nullopt;
  // Half a circle, A = 1 and B = 0, has D = 1, r = 0, u1 = 1 and u2 = 1.5, with weights 1, 0.707,
  // 0.667, 0.707, 1. A parabola, A = 0 and B = 1, has r = 1 and therefore weights of 1 throughout.
  const VekDual u1 = VekDual(1) / (D + B), u2 = (VekDual(3) - VekDual(2) * B * u1) / (VekDual(2) * D + B);
  std::vector<VekDual> w = {1, sqrt((VekDual(1) + r) / VekDual(2)), (r + VekDual(2)) / VekDual(3)};
  w.push_back(w[1]), w.push_back(1);
  std::vector<Dual2> local = {{0, 1}, {u1, u1 * D}, {u2, 0}, {u1, -(u1 * D)}, {0, -1}};
  if (degree == 5) {
    w.push_back(w[4]), local.push_back(local[4]);
    // Raises the degree from 4 to 5 in place. Going down from 4 keeps entry i - 1 at its old value
    // until it has been used; new point 1 takes 4/5 of old point 1 and 1/5 of old point 0, each
    // times its weight.
    for (int i = 4; i >= 1; --i) {
      const VekDual a = VekDual((5. - i) / 5) * w[i], b = VekDual(i / 5.) * w[i - 1];
      local[i] = VekDual(1) / (a + b) * (a * local[i] + b * local[i - 1]);
      w[i] = a + b;
    }
  }
  return LocalArc{std::move(w), std::move(local)};
}

}  // namespace

// In the frame (M; N, H), M the middle of the chord, H half of it and N across, a conic through both ends is
// a u^2 + 2 c u v + v^2 + 2 b u = 1: linear in a, b and c, which three more conditions settle. With K = N - c H in
// place of N, which points to the apex, it is A u^2 + 2 B u + v^2 = 1, and the arc runs from (0, 1) to (0, -1).
int VekConicsAsNurbsComputation::Compute() {
  const auto dual = [](const Vector2D& p) { return Dual2{{p.x[0], p.x[1]}, {p.y[0], p.y[1]}}; };
  const Dual2 first = dual(points_.front()), last = dual(points_.back());
  // Half points towards the first point, which places the first end at v = 1 and the last at v =
  // -1, as MakeArc expects.
  const Dual2 middle = VekDual(0.5) * (first + last), half = VekDual(0.5) * (first - last);
  ChordFrame frame{middle, {-half.y, half.x}, half};
  ConicForm conic;
  if (definition_ == Definition::Ratio) {
    frame.across = dual(apex_) - middle;
    const VekDual rho(rho_[0], rho_[1]);
    // With the apex at u = 1, B is 1, and A follows from letting the arc cross the axis at u =
    // rho. For rho = 0.5, A is 0, a parabola; for rho = 0.25, A is 8, D is 3 and the crossing 1 /
    // (3 + 1) is again 0.25.
    conic = {(VekDual(1) - VekDual(2) * rho) / (rho * rho), 1};
  } else {
    std::vector<Dual2> points, tangents;
    for (const Vector2D& point : points_) points.push_back(dual(point));
    for (const Vector2D& tangent : tangents_) tangents.push_back(dual(tangent));
    const std::optional<int> side = FindSide(points, middle, half);
    if (!side) return NotConvex;
    // The direction must be final before the conditions are written, because their coefficients
    // are coordinates in this frame.
    if (*side < 0) frame.across = VekDual(-1) * frame.across;
    const std::vector<Condition> conditions = WriteConditions(points, tangents, tangentPoints_, frame);
    if (conditions.size() != 3) return NoConic;
    const auto solution = SolveConditions(conditions);
    if (!solution) return NoConic;
    const auto& [a, b, c] = *solution;
    // Completing the square: v^2 + 2 c u v = (v + c u)^2 - c^2 u^2. The mixed term vanishes once v
    // + c u is the new coordinate, and the next line tilts the vector across to match.
    conic = {a - c * c, b};
    frame.across = frame.across - c * half;
  }

  const std::optional<LocalArc> arc = MakeArc(conic, degree_);
  if (!arc) return NotConvex;
  for (size_t i = 0; i < arc->weights.size(); ++i) {
    const Dual2 p = middle + arc->points[i].x * frame.across + arc->points[i].y * half;
    Control control;
    for (int k = 0; k < 3; ++k) {
      // Origin plus two scaled directions. As both factors carry derivatives, a moving plane and a
      // moving conic both contribute.
      const VekDual x = VekDual(plane_[k], planeDerivative_[k]) +
                        p.x * VekDual(plane_[3 + k], planeDerivative_[3 + k]) +
                        p.y * VekDual(plane_[6 + k], planeDerivative_[6 + k]);
      control.value[k] = x.v, control.derivative[k] = x.d;
    }
    control.value[3] = arc->weights[i].v, control.derivative[3] = arc->weights[i].d;
    controls_.push_back(control);
  }
  return 0;
}

// Visits each input number with its derivative in a fixed order. CheckFirstDeriv saves and
// restores by position, so the order must be the same on each pass.
template <class Visit>
void VekConicsAsNurbsComputation::VisitDefinition(const Visit& visit) {
  for (std::vector<Vector2D>* list : {&points_, &tangents_})
    for (Vector2D& each : *list) visit(each.x[0], each.x[1]), visit(each.y[0], each.y[1]);
  visit(apex_.x[0], apex_.x[1]), visit(apex_.y[0], apex_.y[1]);
  visit(rho_[0], rho_[1]);
  for (int i = 0; i < 9; ++i) visit(plane_[i], planeDerivative_[i]);
}

// Compares the derivatives of the last result with central differences and returns how many
// control points disagree; 0 also when there is no result. It moves the definition for a while and
// then puts it back, so nothing else may use the object meanwhile.
int VekConicsAsNurbsComputation::CheckFirstDeriv() {
  if (controls_.empty()) return 0;
  constexpr double kStep = 1e-3, kAgreement = 1e-3;  // of the largest derivative
  std::vector<double> values;
  VisitDefinition([&](double& value, double) { values.push_back(value); });
  const std::vector<Control> own = controls_;
  const auto computeAt = [&](double step) {
    size_t i = 0;
    VisitDefinition([&](double& value, double derivative) { value = values[i++] + step * derivative; });
    controls_.clear();
    const bool isDone = Compute() == 0;
    return isDone ? controls_ : std::vector<Control>();
  };
  const std::vector<Control> before = computeAt(-kStep), behind = computeAt(kStep);
  // A step of 0 writes the saved input back. It also overwrites controls_, which is why the
  // original result is restored afterwards.
  computeAt(0);
  controls_ = own;
  // If the conic cannot be computed on one of the two sides, or has another number of points
  // there, the whole result counts as disagreeing.
  if (before.size() != own.size() || behind.size() != own.size()) return static_cast<int>(own.size());
  // Starting at the resolution keeps the permitted error above zero when the derivatives are all
  // zero.
  double largest = GetFactory()->GetResolution();
  for (const Control& control : own)
    for (const double derivative : control.derivative) largest = std::max(largest, std::fabs(derivative));
  int count = 0;
  for (size_t i = 0; i < own.size(); ++i) {
    bool agrees = true;
    for (int k = 0; k < 4; ++k) {
      // Values of 2.002 behind and 1.998 before give 0.004 / 0.002 = 2.
      const double difference = (behind[i].value[k] - before[i].value[k]) / (2 * kStep);
      agrees = agrees && std::fabs(difference - own[i].derivative[k]) <= kAgreement * largest;
    }
    count += !agrees;
  }
  return count;
}

// Writes four numbers per control point, the weight last, so `out` needs room for 20 at degree 4
// and 24 at degree 5. Without a result nothing is written.
void VekConicsAsNurbsComputation::GetControl(double* out, bool isHomogeneous, bool isDerivative) const {
  for (const Control& control : controls_) {
    const VekDual w(control.value[3], control.derivative[3]);
    for (int k = 0; k < 3; ++k) {
      VekDual x(control.value[k], control.derivative[k]);
      // The product rule comes with the pair: a coordinate of 3 with derivative 2 and a weight of
      // 0.5 with derivative 1 give 1.5 and 2 * 0.5 + 3 * 1 = 4.
      if (isHomogeneous) x = x * w;
      *out++ = isDerivative ? x.d : x.v;
    }
    *out++ = isDerivative ? w.d : w.v;
  }
}

// Returns a new form that this object does not keep, or null without a result. degree_ must still
// be the one Run used, since the knots come from it and the poles from controls_.
VekFrFNurbsMultiForm* VekConicsAsNurbsComputation::GetMultiForm() const {
  if (controls_.empty()) return nullptr;
  const int count = static_cast<int>(controls_.size());
  VekMathSetOfPoints poles(count);
  std::vector<double> weights;
  for (int i = 0; i < count; ++i) {
    poles.Set(i, VekMathPoint(controls_[i].value[0], controls_[i].value[1], controls_[i].value[2]));
    weights.push_back(controls_[i].value[3]);
  }
  VekKnotVector knots(degree_);
  // Two knots, each repeated degree + 1 times, make a single span, so degree 4 has 10 knots for
  // its 5 poles.
  const double ends[] = {0, 10};
  const int multiplicities[] = {degree_ + 1, degree_ + 1};
  knots.SetNonUniformKnotVector(degree_, 2, ends, multiplicities);
  auto* const form =
      new VekFrFNurbsMultiForm(configuration_.Get(), poles, 1, knots, 3, 1, weights.data(), GetModelTolerance());
  const double length = form->GetPolygonLength();
  // The parameters are rescaled to run from 0 to the length of the control polygon. From this
  // level on, an almost vanishing length keeps the range 0 to 10 rather than shrinking it to
  // nothing.
  const bool allowsNone = GetOzmLevel(configuration_.Get(), "VekConicsAsNurbsComputation") >=
                          VekOzmVersionLevel_Sweep_Conic_AuthorizeNullLengthProfile;
  if (!allowsNone || length >= 0.1 * GetFactory()->GetResolution()) form->ChangeParametricSpace(0, length);
  return form;
}

VekConicsAsNurbsComputation* VekCreateConicsAsNurbsComputation(VekGeoFactory* factory,
                                                               VekSoftwareConfiguration* configuration,
                                                               const VekMathPlane& plane) {
  if (factory) return new VekConicsAsNurbsComputation(factory, configuration, plane);
  VekOzmnull();
  return nullptr;
}
