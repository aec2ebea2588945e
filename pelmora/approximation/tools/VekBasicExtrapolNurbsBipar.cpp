#include "pelmora/approximation/VekBasicExtrapolNurbsBipar.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <vector>

#include "VekBSpline.h"
#include "VekBisect.h"
#include "VekFrFNurbsBipar.h"
#include "VekFrFStreamUtil.h"
#include "VekIdOf.h"
#include "VekMathSetOfPoints.h"
#include "VekNurbsBiparData.h"
#include "VekOzmOperator.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmVersionLevels.h"
#include "VekOzmnull.h"
#include "VekUnicodeString.h"
#include "pelmora/framework/VekFrFOpeInputError.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekReplayLoader.h"

static constexpr char kName[] = "analytic extrapolation";

VekBasicExtrapolNurbsBipar::VekBasicExtrapolNurbsBipar(VekSoftwareConfiguration* configuration,
                                                       VekFrFNurbsBipar* surface, int side, double cut, double low,
                                                       double high, double length, int order, int orientation)
    : configuration_(configuration),
      surface_(surface),
      side_(side),
      cut_(cut),
      low_(low),
      high_(high),
      length_(length),
      order_(order),
      orientation_(orientation) {
  if (!surface) VekOzmnull();
  const char* const wrong = order != 1 && order != 2                ? " unexpected order (1 or 2)"
                            : side != 0 && side != 1                ? " unexpected side of extrapol (0-u, 1-v)"
                            : orientation != 1 && orientation != -1 ? " unexpected transition orientation (-1,1)"
                                                                    : nullptr;
  if (wrong) VekRaiseFrF(VekFrFOpeInputError::NULLPointer, kName, wrong);
  if (!(low < high)) VekRaiseFrF(VekFrFOpeInputError::InvalidGetUse);
}
VekBasicExtrapolNurbsBipar::~VekBasicExtrapolNurbsBipar() = default;

VekFrFNurbsBipar* VekBasicExtrapolNurbsBipar::GetExtrapolatedNurbsBipar() { return result_.release(); }

// A run of the extrapolation that can be recorded.
class VekBasicExtrapolNurbsBiparOperator : public VekOzmOperator {
 public:
  explicit VekBasicExtrapolNurbsBiparOperator(VekBasicExtrapolNurbsBipar* patch)
      : VekOzmOperator(nullptr), patch_(patch) {}
  // Of a replay: the operator keeps what was read.
  VekBasicExtrapolNurbsBiparOperator(std::unique_ptr<VekFrFNurbsBipar> surface,
                                     std::unique_ptr<VekBasicExtrapolNurbsBipar> patch)
      : VekOzmOperator(nullptr), patch_(patch.get()), ownSurface_(std::move(surface)), ownPatch_(std::move(patch)) {}
  ~VekBasicExtrapolNurbsBiparOperator() override { VekGeoQBRScaleManager::DeleteScaleManager(this); }

  const VekString* GetOperatorId() override { return VekIdOf<"VekBasicExtrapolNurbsBiparOperator">(); }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return patch_->configuration_.Get(); }
  void WriteInput(VekOzmStream& stream) override {
    VekExtOzmReplay::StreamConfig(patch_->configuration_.Get(), stream);
    stream.WriteDouble(patch_->surface_->GetTolerance().Scale());
    VekFrFStreamUtil().WriteFrFNurbsBipar(stream, 0, patch_->surface_);
    for (const int option : {patch_->side_, patch_->order_, patch_->orientation_, patch_->row_})
      stream.WriteLong(option, "");
    for (const double size : {patch_->cut_, patch_->low_, patch_->high_, patch_->length_, patch_->longest_})
      stream.WriteDouble(size, "");
  }
  void DumpOutput(VekOzmOutput& out) override {
    out << (patch_->result_ ? "VekBasicExtrapolNurbsBipar: one patch\n" : "VekBasicExtrapolNurbsBipar: no patch\n");
  }
  void WriteOutput(VekOzmStream& stream) override {
    VekFrFStreamUtil().WriteFrFNurbsBipar(stream, 0, patch_->result_.get());
  }
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) override {
    VekFrFStreamUtil reader;
    if (const VekGeoQBRScaleManager* scale = VekGeoQBRScaleManager::GetScaleManager(this))
      reader.ForceScaleRatio(scale->GetScaleRatio());
    VekFrFNurbsBipar* read = nullptr;
    reader.ReadFrFNurbsBipar(stream, read);
    const std::unique_ptr<VekFrFNurbsBipar> recorded(read);
    bool isSame = !recorded == !patch_->result_;
    if (isSame && recorded) {
      const std::vector<double>&a = recorded->GetData().points, &b = patch_->result_->GetData().points;
      const double tolerance = patch_->surface_->GetTolerance().Resolution();
      isSame = std::equal(a.begin(), a.end(), b.begin(), b.end(),
                          [&](double x, double y) { return std::fabs(x - y) <= tolerance; });
    }
    if (!isSame) out << "VekBasicExtrapolNurbsBipar: the patches differ\n";
    return isSame;
  }

 protected:
  int RunOperator() override {
    patch_->MakePatch();
    return 0;
  }

 private:
  VekBasicExtrapolNurbsBipar* const patch_;
  const std::unique_ptr<VekFrFNurbsBipar> ownSurface_;
  const std::unique_ptr<VekBasicExtrapolNurbsBipar> ownPatch_;
};

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekBasicExtrapolNurbsBiparOperator(VekOzmStream& stream, short,
                                                                                    short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const double recorded = stream.Read<double>();
  VekGeoQBRScaleManager* manager = nullptr;
  VekGeoQBRScaleManager::GetScaleManager(recorded, VekUnicodeString("VekBasicExtrapolNurbsBiparOperator"), manager);
  std::unique_ptr<VekGeoQBRScaleManager> scale(manager);
  const double ratio = scale ? scale->GetScaleRatio() : 1;
  VekFrFStreamUtil reader;
  reader.ForceScaleRatio(ratio);
  VekFrFNurbsBipar* read = nullptr;
  reader.ReadFrFNurbsBipar(stream, read);
  std::unique_ptr<VekFrFNurbsBipar> surface(read);
  int options[4];
  double sizes[5];
  for (int& option : options) stream.ReadLong(option);
  for (double& size : sizes) stream.ReadDouble(size), size *= ratio;
  auto patch = std::make_unique<VekBasicExtrapolNurbsBipar>(configuration, read, options[0], sizes[0], sizes[1],
                                                            sizes[2], sizes[3], options[1], options[2]);
  patch->SetStartingIndexOnBorder(options[3]);
  patch->SetMaxExtrapolationLength(sizes[4]);
  auto* const op = new VekBasicExtrapolNurbsBiparOperator(std::move(surface), std::move(patch));
  VekGeoQBRScaleManager::SetScaleManager(op, scale.release());
  return op;
}
static const VekReplayLoader loader("VekBasicExtrapolNurbsBiparOperator", &VekLoadVekBasicExtrapolNurbsBiparOperator,
                                    1);

void VekBasicExtrapolNurbsBipar::Run() { VekBasicExtrapolNurbsBiparOperator(this).Run(); }

namespace {

// The arc of a surface at a border, as Bezier rows along the border, each with all coordinates of its control points.
struct BorderArc {
  std::vector<double> rows;  // from the border inwards
  int width, degree;         // numbers in a row, degree across the border
  int size;                  // of a control point; 4: weighted, the weight last
  double span;               // across the border, by parameter
  const double* Row(int k) const { return &rows[static_cast<size_t>(k) * width]; }
};

BorderArc GetBorderArc(VekBSpline spline, int size, int leastDegree, bool atEnd) {
  if (spline.degree < leastDegree) spline.RaiseDegree(leastDegree - spline.degree);
  const std::vector<double> bezier = spline.GetBezierPoints();
  const int width = spline.width, degree = spline.degree;
  const size_t arcs = bezier.size() / (static_cast<size_t>(degree + 1) * width);
  BorderArc arc{{}, width, degree, size, 0};
  for (int k = 0; k <= degree; ++k) {
    const size_t row = atEnd ? (arcs - 1) * (degree + 1) + (degree - k) : k;
    arc.rows.insert(arc.rows.end(), &bezier[row * width], &bezier[row * width] + width);
  }
  std::vector<double> breaks(spline.knots);
  breaks.erase(std::unique(breaks.begin(), breaks.end()), breaks.end());
  arc.span = atEnd ? breaks.back() - breaks[breaks.size() - 2] : breaks[1] - breaks[0];
  return arc;
}

// How fast the surface leaves over its border, by parameter, at each control point of the border.
std::vector<double> GetSpeeds(const BorderArc& arc) {
  std::vector<double> speeds;
  for (int i = 0; i < arc.width; i += arc.size) {
    const double *p = arc.Row(0) + i, *q = arc.Row(1) + i;
    const double wp = arc.size == 4 ? p[3] : 1, wq = arc.size == 4 ? q[3] : 1;
    double square = 0;
    for (int c = 0; c < 3; ++c) square += std::pow(p[c] / wp - q[c] / wq, 2);
    speeds.push_back(std::sqrt(square) * arc.degree / arc.span * wq / wp);
  }
  return speeds;
}

// The length of the border's control polygon.
double GetBorderLength(const BorderArc& arc) {
  double length = 0;
  for (int i = arc.size; i < arc.width; i += arc.size) {
    const double *p = arc.Row(0) + i, *before = p - arc.size;
    double square = 0;
    for (int c = 0; c < 3; ++c)
      square += std::pow(p[c] / (arc.size == 4 ? p[3] : 1) - before[c] / (arc.size == 4 ? before[3] : 1), 2);
    length += std::sqrt(square);
  }
  return length;
}

// The row at which the length is measured: the given one, or the nearest one that leaves the border. None: at all rows.
std::optional<int> FindRegularRow(const std::vector<double>& speeds, int row, double least) {
  const int count = static_cast<int>(speeds.size());
  if (row < 0 || row >= count) return std::nullopt;
  for (int away = 0; away < count; ++away)
    for (const int i : {row - away, row + away})
      if (i >= 0 && i < count && speeds[i] >= least) return i;
  return row;
}

// Rows of a Bezier arc of an order that continues a border outwards over a step of the parameter, with the same value,
// first and (for order 2) second derivatives at the border. A negative step leads inwards.
std::vector<double> Continue(const BorderArc& arc, int order, double step) {
  const int width = arc.width, degree = arc.degree;
  std::vector<double> next(static_cast<size_t>(order + 1) * width);
  for (int i = 0; i < width; ++i) {
    const double p0 = arc.Row(0)[i], d1 = (p0 - arc.Row(1)[i]) * degree / arc.span;
    const double d2 =
        degree < 2 ? 0 : (p0 - 2 * arc.Row(1)[i] + arc.Row(2)[i]) * degree * (degree - 1) / (arc.span * arc.span);
    next[i] = p0;
    next[width + i] = p0 + step * d1 / order;
    if (order == 2) next[2 * width + i] = p0 + step * d1 + step * step * d2 / 2;
  }
  return next;
}

VekMathPoint GetPoint(const double* p, int size) {
  const double weight = size == 4 ? p[3] : 1;
  return VekMathPoint(p[0] / weight, p[1] / weight, p[2] / weight);
}

// How far a continuation leads across the border, along the tangents there: at one row, or on average. Nothing when it
// turns back, or when a weight becomes much smaller or larger than at the border.
std::optional<double> MeasureReach(const BorderArc& arc, int order, double step, std::optional<int> row) {
  constexpr double kLeastWeight = 0.1, kMostWeight = 5, kLeastSpeed = 0.1;
  const std::vector<double> rows = Continue(arc, order, step);
  double sum = 0;
  for (int i = 0; i < arc.width; i += arc.size) {
    const auto at = [&](int k) { return &rows[static_cast<size_t>(k) * arc.width] + i; };
    for (int k = 1; k <= order && arc.size == 4; ++k)
      if (!(at(k)[3] > kLeastWeight * at(0)[3] && at(k)[3] < kMostWeight * at(0)[3])) return std::nullopt;
    const VekMathPoint border = GetPoint(at(0), arc.size), end = GetPoint(at(order), arc.size);
    VekMathVector across = border - GetPoint(arc.Row(1) + i, arc.size);
    if (!(across.Norm() > 0)) continue;
    across = across * ((step < 0 ? -1 : 1) / across.Norm());
    if (order == 2) {
      const VekMathPoint middle = GetPoint(at(1), arc.size);
      if (!((end - middle) * across > kLeastSpeed * ((middle - border) * across))) return std::nullopt;
    }
    if (!row || *row == i / arc.size) sum += (end - border) * across;
  }
  return row ? sum : sum * arc.size / arc.width;
}

// The step with which a continuation has a length, or the longest sound one.
double FindStep(const BorderArc& arc, int order, double length, std::optional<int> row, double guess) {
  const auto isShort = [&](double step) {
    const std::optional<double> reach = MeasureReach(arc, order, step, row);
    return reach && *reach < length;
  };
  constexpr int kDoublings = 16;
  double low = 0, high = guess;
  for (int i = 0; i < kDoublings && isShort(high); ++i) low = high, high *= 2;
  return VekBisect<60>(low, high, isShort).inside;
}

// The mean length of the control segments that lead to the border, when these lie in a plane; else 0.
double MeasureFlatStrip(const BorderArc& arc, const VekTolerance& tolerance) {
  constexpr double kFlat = 0.01;
  const int count = arc.width / arc.size;
  VekMathSetOfPoints points(2 * count);
  double segment = 0;
  for (int i = 0; i < count; ++i) {
    for (const int k : {0, 1}) points[2 * i + k] = GetPoint(arc.Row(k) + i * arc.size, arc.size);
    segment += points[2 * i].DistanceTo(points[2 * i + 1]) / count;
  }
  VekMathPoint origin;
  VekMathVector directions[3];
  int dimension = 3;
  double distance = 0;
  points.ComputeAffineSpace(tolerance, kFlat * segment, nullptr, origin, directions[0], directions[1], directions[2],
                            dimension, distance);
  return dimension < 3 ? segment : 0;
}

// One Bezier arc over 0 to `range`; the rows run inwards from its end, or on from its start.
VekBSpline MakeSpline(const std::vector<double>& rows, int order, int width, bool atEnd, double range) {
  VekBSpline patch;
  patch.degree = order;
  patch.width = width;
  patch.knots.assign(order + 1, 0);
  patch.knots.insert(patch.knots.end(), order + 1, range);
  for (int k = 0; k <= order; ++k) {
    const double* from = &rows[static_cast<size_t>(atEnd ? k : order - k) * width];
    patch.poles.insert(patch.poles.end(), from, from + width);
  }
  return patch;
}

}  // namespace

void VekBasicExtrapolNurbsBipar::MakePatch() {
  result_.reset();
  const double length = longest_ > 0 ? std::min(length_, longest_) : length_;
  if (!(length > 0)) VekRaiseFrF(VekFrFOpeInputError::InvalidGetUse);
  const int direction = side_ + 1;
  const VekKnotVector former = surface_->GetData().GetKnots(direction);
  const double* knots = former.GetKnots();
  const int last = former.GetNumberOfArcs();
  // A cut that leaves only a sliver of the surface keeps the other side instead: the patch then lies over the part that
  // is kept.
  bool atEnd = orientation_ == 1;
  const bool isFlipped = atEnd ? std::fabs(cut_ - knots[0]) < std::fabs(cut_ - knots[1])
                               : std::fabs(cut_ - knots[last]) < std::fabs(cut_ - knots[last - 1]);
  atEnd ^= isFlipped;
  const double across[] = {atEnd ? knots[0] : cut_, atEnd ? cut_ : knots[last]};
  const double along[] = {low_, high_};
  surface_->ActiveSplit(side_ == 0 ? across : along, side_ == 0 ? along : across);

  const BorderArc arc =
      GetBorderArc(surface_->GetData().GetRows(direction), surface_->IsRational() ? 4 : 3, order_, atEnd);
  const std::vector<double> speeds = GetSpeeds(arc);
  const VekTolerance& tolerance = surface_->GetTolerance();
  if (order_ == 2 && std::any_of(speeds.begin(), speeds.end(), [&](double own) { return own < tolerance.Epsg(); }))
    VekRaiseFrF(VekFrFOpeInputError::FailingCreation, kName, "null tangency");
  const double least = tolerance.MinLength();
  const std::optional<int> row = FindRegularRow(speeds, row_, least);
  const double speed = row ? speeds[*row] : std::accumulate(speeds.begin(), speeds.end(), 0.) / speeds.size();
  if (speed < least || GetBorderLength(arc) < least) return;
  const double step = FindStep(arc, order_, length, row, (isFlipped ? -1 : 1) * length / speed);
  std::vector<double> rows = Continue(arc, order_, step);
  double range = std::fabs(step);
  int degree = order_;
  // A ruled patch whose weights grow comes only so far. In a plane, one more row of the same weights leads on.
  constexpr double kNearly = 0.999;
  if (order_ == 1 && arc.size == 4 && !isFlipped &&
      MeasureReach(arc, order_, step, row).value_or(0) < kNearly * length) {
    if (const double segment = MeasureFlatStrip(arc, tolerance); segment > 0) {
      for (int i = 0; i < arc.width; i += 4) {
        const VekMathPoint border = GetPoint(arc.Row(0) + i, 4);
        const VekMathPoint end = border + (border - GetPoint(arc.Row(1) + i, 4)) * (length / segment);
        const double weight = rows[arc.width + i + 3];
        rows.insert(rows.end(), {weight * end[0], weight * end[1], weight * end[2], weight});
      }
      degree = 2, range *= 2;
    }
  }
  // Older versions gave patches of order 1 without a starting row the length as range: their speed then differs from
  // the surface's.
  if (order_ == 1 && !row &&
      GetOzmLevel(configuration_.Get(), kName) < VekOzmVersionLevel_ExtrapolNurbsBipar_C1Corrected)
    range = length;
  VekNurbsBiparData data = surface_->GetData();
  data.SetRows(MakeSpline(rows, degree, arc.width, atEnd, range), direction);
  result_ = std::make_unique<VekFrFNurbsBipar>(std::move(data), surface_->GetTolerance());
}
