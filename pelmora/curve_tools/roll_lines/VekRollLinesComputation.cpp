/*
 * Fits a family of straight lines to quadratic forms given at points of the plane, so that the
 * forms bend little or do not twist along the lines, and cuts a number of these lines to the box
 * of the points. AddPointData turns the input into samples_; RunOperator then finds a mean
 * direction, improves two slopes by one of two minimizers depending on the level, and places the
 * lines. Frame holds box, centre and mean direction, Slopes the slopes of the two outermost lines
 * against that direction. Points have to be added before RunOperator, and results are read after
 * it.
 */
#include "pelmora/curve_tools/VekRollLinesComputation.h"

#include <algorithm>
#include <cmath>

#include "MinimizeFunctionXY.h"
#include "VekDebugTrace.h"
#include "VekFactoryTools.h"
#include "VekMath2x2Matrix.h"
#include "VekMathAttrDoubleValue.h"
#include "VekMathAttrIntegerValue.h"
#include "VekMathAttrList.h"
#include "VekMathAttrScaleOption.h"
#include "VekMathAttrString.h"
#include "VekMathAttrTolObject.h"
#include "VekMathConstants.h"
#include "VekMathInterval2D.h"
#include "VekMathSetOfPointsND.h"
#include "VekOzmOutput.h"
#include "VekOzmVersionLevels.h"
#include "VekRollLinesEnergieFunctionXY.h"
#include "VekRollLinesView.h"
#include "pelmora/factories/CurveToolsFactories.h"

VEK_CLASS_RECORD(VekRollLinesComputation, VekGeoOperator)

VekRollLinesComputation* VekCreateRollLinesComputation(VekGeoFactory* factory,
                                                       VekSoftwareConfiguration* configuration) {
  return new VekRollLinesComputation(factory, configuration);
}

VekRollLinesComputation::VekRollLinesComputation(VekGeoFactory* factory, VekSoftwareConfiguration* configuration)
    : VekGeoOperator(factory),
      configuration_(configuration),
      level_(GetOzmLevel(configuration, "VekRollLinesComputation")),
      isNewest_(level_ >= VekOzmVersionLevel_RollLines_MinimizeWithVekMathFunctionXY) {}

void VekRollLinesComputation::AddPointData(double a, double b, double c, const VekMathPoint2D& point,
                                           const VekMathVector2D& v1, const VekMathVector2D& v2, uchar* accepted) {
  // given_ keeps the raw input even of points that are turned down, so its size can exceed that of
  // samples_.
  given_.push_back({a, b, c, point[0], point[1], v1[0], v1[1], v2[0], v2[1]});
  const auto isFinite = [](double x) { return std::isfinite(x); };
  VekMath2x2Matrix inverse;
  // Parallel or zero vectors have no inverse and cannot carry the form over to x and y; non-finite
  // numbers would spoil the sums over the samples.
  const bool isUsed =
      std::all_of(given_.back().begin(), given_.back().end(), isFinite) && VekMath2x2Matrix(v1, v2, 0).Inverse(inverse);
  if (accepted) *accepted = isUsed;
  if (!isUsed) {
    VekGetDebugTrace() << "VekRollLinesComputation:AddPointData Point not taken into account\n";
    return;
  }
  double i11, i12, i21, i22;
  inverse.GetCoef(i11, i12, i21, i22);
  // The form is given on v1 and v2 and is rewritten for x and y as transposed inverse times form
  // times inverse. With v1 = (2, 0), v2 = (0, 1) and a, b, c = 4, 0, 1 the result is the unit
  // form. It is symmetric, so three coefficients suffice.
  const VekMath2x2Matrix form = VekMath2x2Matrix(i11, i21, i12, i22) * VekMath2x2Matrix(a, b, b, c) * inverse;
  samples_.push_back({point[0], point[1], form.GetCoef(0, 0), form.GetCoef(1, 0), form.GetCoef(1, 1)});
}

uchar VekRollLinesComputation::GetDiagnostic(VekMathDiagnostic* diagnostic) const {
  if (diagnostic) *diagnostic = diagnostic_;
  return isFound_;
}

void VekRollLinesComputation::GetRollLine(int k, VekMathPoint2D& start, VekMathPoint2D& end, double& curvature,
                                          double& relativeEnergy) const {
  curvature = relativeEnergy = 0;
  // An index out of range leaves start and end as they were, with curvature and energy 0.
  if (k < 0 || static_cast<size_t>(k) >= lines_.size()) return VekOzmnull();
  const Line& line = lines_[static_cast<size_t>(k)];
  start = line.start, end = line.end;
  curvature = line.curvature, relativeEnergy = GetRelativeEnergy(line);
}

// The share of a line in the sum of absolute curvatures: 3 and -1 give 0.75 and 0.25. If the lines
// are all flat it is 0 instead of a division by zero.
double VekRollLinesComputation::GetRelativeEnergy(const Line& line) const {
  double sum = 0;
  for (const Line& each : lines_) sum += std::fabs(each.curvature);
  return sum > 0 ? std::fabs(line.curvature) / sum : 0;
}

int VekRollLinesComputation::RunOperator() {
  // Earlier results are dropped first, so a run that fails leaves no old lines behind. isFound_
  // tells success; diagnostic_ adds the reason and stays at no convergence unless a later step
  // changes it.
  lines_.clear(), isFound_ = 0, diagnostic_ = VekMathNoConvergence;
  if (samples_.empty())
    VekGetDebugTrace()
        << "VekRollLinesComputation::RunOperator CAUTION no point has been received through AddPointData()\n";
  Frame frame;
  Slopes slopes;
  if (!samples_.empty() && InitializeMeanDirection(frame) &&
      (isNewest_ ? Minimize(frame, slopes) : MinimizeByNewton(frame, slopes))) {
    isFound_ = 1;
    // With no lines asked for, finding the slopes is success enough.
    if (numberOfLines_ > 0) {
      diagnostic_ = VekMathOK;
      isFound_ = ComputeRollLines(frame, slopes);
      if (!isFound_) lines_.clear();
    }
  }
  if (!isFound_) VekGetDebugTrace() << "KO : VekRollLinesComputation::RunOperator failed \n";
  return 0;
}

// The mean of the directions in which the forms bend least, each weighted by how much its form bends.
bool VekRollLinesComputation::InitializeMeanDirection(Frame& frame) const {
  frame.low[0] = frame.high[0] = samples_[0].x, frame.low[1] = frame.high[1] = samples_[0].y;
  struct Direction {
    double angle, weight;
  };
  std::vector<Direction> directions;
  double total = 0;
  VekMathVector2D sum(0, 0);
  for (const Sample& s : samples_) {
    frame.low[0] = std::min(frame.low[0], s.x), frame.high[0] = std::max(frame.high[0], s.x);
    frame.low[1] = std::min(frame.low[1], s.y), frame.high[1] = std::max(frame.high[1], s.y);
    const double mean = (s.t11 + s.t22) / 2, half = (s.t11 - s.t22) / 2, radius = std::hypot(half, s.t12);
    // Extreme values of the form over unit directions, its eigenvalues. Either may be the larger
    // in size, since least can be strongly negative.
    const double least = mean - radius, most = mean + radius;
    // atan2 gives twice the angle of the direction of most. If that one bends more, adding a half
    // turn to the doubled angle moves to the perpendicular one. For t11 = 0, t12 = 0, t22 = 4 the
    // extremes are 0 and 4, and twice = pi + pi, which is the x axis.
    const double twice = std::atan2(s.t12, half) + (most * most > least * least ? VekPI : 0);
    const double weight = std::max(least * least, most * most);
    directions.push_back({twice / 2, weight});
    total += weight;
    // Doubled angles make opposite directions of one line agree: 10 and 170 degrees become 20 and
    // 340 and average to 0, where a plain mean would give 90.
    sum += VekMathVector2D(std::cos(twice), std::sin(twice)) * weight;
    VekRollLinesView::DrawDirection(GetFactory(), {s.x, s.y}, twice / 2);
  }
  // The sum is shorter than a hundredth of the total weight, so no direction prevails. Where the
  // forms are all zero both sides are 0, the test is false, and the work goes on along x.
  const auto cancel = [&] { return sum.SquareNorm() < 1e-4 * total * total; };
  if (cancel()) return false;
  const double angle = std::atan2(sum[1], sum[0]) / 2;
  frame.cosine = std::cos(angle), frame.sine = std::sin(angle);
  // The weight is needed because the sum is divided by its length below.
  if (isNewest_ && total > 0) {
    // The mean of the directions themselves. A line has two: the one is taken that is nearer to the others.
    sum = VekMathVector2D(0, 0);
    const VekMathVector2D along(frame.cosine, frame.sine);
    for (const Direction& d : directions) {
      const VekMathVector2D one(std::cos(d.angle), std::sin(d.angle));
      sum += one * (one * along < 0 ? -d.weight : d.weight);
    }
    if (cancel()) return false;
    // The lines run towards x, and where they stand across it towards y, whatever is left of x by rounding.
    const bool isAcross = std::fabs(sum[0]) <= GetModelTolerance().AngleEpsilon() * sum.Norm();
    sum = sum * ((sum[isAcross ? 1 : 0] < 0 ? -1 : 1) / sum.Norm());
    frame.cosine = sum[0], frame.sine = sum[1];
  }
  frame.x = (frame.low[0] + frame.high[0]) / 2, frame.y = (frame.low[1] + frame.high[1]) / 2;
  frame.size = std::hypot(frame.high[0] - frame.low[0], frame.high[1] - frame.low[1]);
  return true;
}

// How far apart the lines through a sample lie, as 2 sizes where they are parallel; a and b are its coordinates.
double VekRollLinesComputation::GetDistance(const Frame& frame, const Slopes& slopes, const Sample& sample, double& a,
                                            double& b) {
  const double c = frame.cosine, s = frame.sine;
  a = (sample.x - frame.x) * c + (sample.y - frame.y) * s;
  b = (sample.y - frame.y) * c - (sample.x - frame.x) * s;
  return (slopes.high - slopes.low) * a + 2 * frame.size;
}

double VekRollLinesComputation::EvalTotalEnergy(const Frame& frame, const Slopes& slopes) const {
  double sum = 0, largest = 0;
  int forbidden = 0;
  for (const Sample& s : samples_) {
    double a, b;
    const double distance = GetDistance(frame, slopes, s, a, b);
    // Added before the test below, so that forbidden samples count in the penalty as well.
    largest += s.t11 * s.t11 + 2 * s.t12 * s.t12 + s.t22 * s.t22;
    if (GetLeastDistance() * frame.size > distance) {
      // The older rule gives up on the whole family with -1; the newer one adds a penalty, so that
      // the minimizer still gets comparable values.
      if (!isNewest_) return -1;
      ++forbidden;
      continue;
    }
    // Solves the line equation for the line through the sample. With size 5, slopes -0.1 and 0.1,
    // a = 5 and b = 0 the distance is 11 and t = 5.5 / 11 = 0.5, the middle line of slope 0.
    const double t = (b + frame.size - a * slopes.low) / distance;
    const double slope = slopes.At(t), square = 1 + slope * slope;  // the line runs along (x, y), of that length
    const double x = frame.cosine - slope * frame.sine, y = frame.sine + slope * frame.cosine;
    const double g1 = s.t11 * x + s.t12 * y, g2 = s.t12 * x + s.t22 * y, across = x * g2 - y * g1;
    // Type 1 takes the squared length of the form applied to the unit direction, the others only
    // its part across the line, which vanishes in both principal directions. For t22 = 4 alone and
    // a line at 45 degrees these are 8 and 4; along x both are 0. The divisions by square make up
    // for the length of (x, y).
    sum += energyType_ == 1 ? (g1 * g1 + g2 * g2) / square : across * across / (square * square);
  }
  sum += forbidden * largest;  // worse than any family that is allowed, whatever the unit of length
  return isNewest_ ? sum / static_cast<double>(samples_.size()) : sum;
}

bool VekRollLinesComputation::Minimize(const Frame& frame, Slopes& slopes) {
  const VekRollLinesEnergieFunctionXY energy(this, frame);
  const VekTolerance& tolerance = GetModelTolerance();
  const double reach = 4 - GetLeastDistance() / 2;  // no line meets another within the box
  const VekMathInterval2D domain(VekMathInterval(-reach, reach), VekMathInterval(-3.46, 3.46));

  VekMathAttrScaleOption scale(-2, 0);
  VekMathAttrTolObject model(tolerance);
  VekMathAttrIntegerValue samplesX("SamplingPointsX", 5), samplesY("SamplingPointsY", 5);
  VekMathAttrString direct("DirectMethod", 1);
  const bool isScaled = level_ >= VekOzmVersionLevel_Sweep_XScaleR27SP2;
  VekMathAttrDoubleValue constant("TolForCst", tolerance.RelativeEpsilon() / (isScaled ? tolerance.SquareScale() : 1));
  VekMathAttrList attributes;
  attributes.AddAttribute(samplesX), attributes.AddAttribute(samplesY);
  attributes.AddAttribute(direct), attributes.AddAttribute(constant);
  if (tolerance.IsScaleNeeded()) attributes.AddAttribute(scale), attributes.AddAttribute(model);

  VekMathSetOfPointsND found(2);
  const VekMathDiagnostic diagnostic = MinimizeFunctionXY(energy, domain, found, &attributes, configuration_.Get());
  // Other outcomes leave the diagnostic at no convergence. A constant function is reported but
  // still counts as failure, since no slopes stand out.
  if (diagnostic == VekMathOK || diagnostic == VekMathConstantFunction) diagnostic_ = diagnostic;
  if (diagnostic != VekMathOK || found.GetNumberOfPoints() == 0) return false;
  // The first point found is taken, in the coordinates of the energy function, which GetSlopes
  // turns back into slopes.
  slopes = VekRollLinesEnergieFunctionXY::GetSlopes(found[0][0], found[0][1]);
  return true;
}

// The older rule: Newton's method from parallel lines, with differences for derivatives.
bool VekRollLinesComputation::MinimizeByNewton(const Frame& frame, Slopes& slopes) const {
  constexpr int kSteps = 10;
  constexpr double kSteepest = 1.73;
  const VekTolerance& tolerance = GetModelTolerance();
  const double h = std::sqrt(tolerance.LengthFactor());
  // The determinant multiplies two second derivatives of the energy, hence the fourth power of the
  // scale.
  const double singular = tolerance.SquareAngleEpsilon() / (tolerance.SquareScale() * tolerance.SquareScale());
  const double first = EvalTotalEnergy(frame, {});
  double former = first;
  for (int i = 0; i < kSteps; ++i) {
    double e[3][3];
    for (int j = 0; j < 3; ++j)
      for (int k = 0; k < 3; ++k)
        e[j][k] = EvalTotalEnergy(frame, {slopes.high + (j - 1) * h, slopes.low + (k - 1) * h});
    const double gp = (e[2][1] - e[0][1]) / (2 * h), gq = (e[1][2] - e[1][0]) / (2 * h);
    const double pp = (e[0][1] + e[2][1] - 2 * e[1][1]) / (h * h), qq = (e[1][0] + e[1][2] - 2 * e[1][1]) / (h * h);
    const double pq = (e[0][0] + e[2][2] - e[2][0] - e[0][2]) / (4 * h * h), determinant = pp * qq - pq * pq;
    // Written as a negated comparison so that a NaN determinant ends the search too.
    if (!(std::fabs(determinant) > singular)) return false;  // nothing would change any more
    // One Newton step: the slopes minus the inverse of the second derivatives times the gradient.
    const Slopes next{slopes.high - (qq * gp - pq * gq) / determinant, slopes.low - (pp * gq - pq * gp) / determinant};
    if (std::fabs(next.high) > kSteepest || std::fabs(next.low) > kSteepest) return false;
    const double energy = EvalTotalEnergy(frame, next);
    if (energy >= 1.01 * first) return false;
    // Stops when the energy no longer falls. slopes is not yet updated, so the caller gets the
    // former, better step. The first pass is excluded because former is still first there and the
    // second condition would hold by itself.
    if (i > 0 && energy >= former && former <= (1 + tolerance.RelativeEpsilon()) * first) return true;
    const bool isBetter = energy < former && energy <= (1 - tolerance.LengthFactor()) * first;
    slopes = next, former = energy;
    // Out of steps without settling: accepted only if the last step improved and the energy is
    // clearly below that of parallel lines.
    if (i == kSteps - 1) return isBetter;
  }
  return false;
}

bool VekRollLinesComputation::ComputeRollLines(const Frame& frame, const Slopes& slopes) {
  double least = HUGE_VAL, most = -HUGE_VAL;
  for (const Sample& s : samples_) {
    double a, b;
    const double distance = GetDistance(frame, slopes, s, a, b);
    // A sample too near to where lines meet has no dependable line through it, so the whole
    // computation fails.
    if (GetLeastDistance() * frame.size > distance) return false;
    const double t = (b + frame.size - a * slopes.low) / distance;
    least = std::min(least, t), most = std::max(most, t);
  }
  // Angles against the mean direction of the outermost lines that still pass through samples; the
  // lines are spread between these two.
  const double from = std::atan(slopes.At(least)), to = std::atan(slopes.At(most));
  const bool isEvenInAngle =
      level_ >= VekOzmVersionLevel_RollLines_ConstantAngleDistribution && std::fabs(from - to) > VekDegreeToRadian;
  const VekTolerance& tolerance = GetModelTolerance();
  const double margin = 0.01 * frame.size, c = frame.cosine, s = frame.sine;
  lines_.assign(static_cast<size_t>(numberOfLines_), {});
  for (int k = 0; k < numberOfLines_; ++k) {
    // Lines sit in the middle of equal parts: four lines are at 0.125, 0.375, 0.625 and 0.875, so
    // none falls on an outermost sample.
    const double part = (k + 0.5) / numberOfLines_;
    // The division is possible because spreading by angle is chosen only when the end lines differ
    // by more than a degree, and then high and low differ too.
    const double t = isEvenInAngle ? (std::tan(from + part * (to - from)) - slopes.low) / (slopes.high - slopes.low)
                                   : least + part * (most - least);
    // Along the line: (along[0], along[1]). It is A (x - xc) + B (y - yc) + C = 0 with A = -along[1], B = along[0].
    const double slope = slopes.At(t), along[2] = {c - slope * s, s + slope * c}, offset = (1 - 2 * t) * frame.size;
    const double centre[2] = {frame.x, frame.y};
    VekMathPoint2D ends[2];
    double reach[2] = {HUGE_VAL, -HUGE_VAL};
    int crossings = 0;
    for (const int i : {0, 1}) {  // the sides of constant x, then those of constant y
      const int j = 1 - i;
      // A line nearly parallel to these sides would lead to a division by almost zero; the other
      // two sides supply its ends.
      if (!(along[i] * along[i] > tolerance.SquareAngleEpsilon())) continue;
      for (const double side : {frame.low[i], frame.high[i]}) {
        VekMathPoint2D at;
        at[i] = side;
        at[j] = centre[j] + ((side - centre[i]) * along[j] + (i == 0 ? -offset : offset)) / along[i];
        // The margin keeps a crossing at a corner from being lost to rounding on both sides. In
        // return an end may lie slightly outside the box.
        if (!(at[j] > frame.low[j] - margin && at[j] < frame.high[j] + margin)) continue;
        ++crossings;
        // The position along the line. Through a corner there can be more than two crossings, so
        // the outermost ones are kept, and the line runs from start to end in the mean direction.
        const double key = along[0] * at[0] + along[1] * at[1];
        if (key < reach[0]) reach[0] = key, ends[0] = at;
        if (key > reach[1]) reach[1] = key, ends[1] = at;
      }
    }
    if (crossings < 2) return false;
    // A line that merely touches a corner keeps its empty entry, so that index k still belongs to
    // the same place in the family.
    if (!(ends[0].SquareDistanceTo(ends[1]) > tolerance.SquareEpsg())) continue;
    lines_[static_cast<size_t>(k)] = {ends[0], ends[1], ComputeRollLineTransversalCurvature(ends[0], ends[1])};
    VekRollLinesView::DrawLine(GetFactory(), ends[0], ends[1], 0);
  }
  return true;
}

// The mean of what the forms bend across the line, those near it counting most.
double VekRollLinesComputation::ComputeRollLineTransversalCurvature(const VekMathPoint2D& from,
                                                                    const VekMathPoint2D& to) const {
  const VekMathVector2D chord = to - from;
  const double length = chord.Norm();
  // A chord without length has no direction to bend across.
  if (length < GetModelTolerance().Epsg()) return 0;
  const VekMathVector2D u = chord * (1 / length);
  double mean = 0;
  for (const Sample& s : samples_) mean += std::fabs(u ^ (VekMathPoint2D(s.x, s.y) - from));
  mean /= static_cast<double>(samples_.size());
  // A tenth of the mean distance keeps a sample lying on the line from outweighing the rest
  // without bound; the lower limit keeps the weight finite when the samples all lie on it.
  const double softening = std::max(0.1 * mean, GetModelTolerance().MinLength());
  const VekMathVector2D stretch = chord * (1 / GetModelTolerance().Scale());  // near samples count more for a long line
  double sum = 0, weights = 0;
  for (const Sample& s : samples_) {
    const double across = stretch ^ (VekMathPoint2D(s.x, s.y) - from);
    const double weight = 1 / (across * across + softening * softening);
    // The form applied to the unit normal (-u[1], u[0]). For t22 = 4 alone and a line along x this
    // is 4. The sign is kept, so opposite bends cancel in the mean.
    sum += weight * (s.t11 * u[1] * u[1] - 2 * s.t12 * u[0] * u[1] + s.t22 * u[0] * u[0]);
    weights += weight;
  }
  return sum / weights;
}
