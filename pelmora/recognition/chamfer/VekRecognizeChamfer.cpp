// Chamfers: straight sections between two supports, of which two sizes stay the same all along.

#include <algorithm>
#include <cmath>

#include "VekEdgeCurve.h"
#include "VekHoldsBetween.h"
#include "VekMathConstants.h"
#include "VekOzmVersionLevels.h"
#include "VekPCurve.h"
#include "VekRecognition.h"
#include "VekSmoothEdge.h"
#include "VekSurface.h"

namespace {

using Chamfer = VekRecognizedShape::FoundChamfer;

// A place on a border, as the neighbouring face sees it.
struct Contact {
  VekMathPoint place;
  VekMathVector normal;
  double u = 0, v = 0;  // on the face
};

// The sizes of one section that the kinds of chamfers keep.
struct Sizes {
  double distances[2], normals[2], width, angle;  // along the supports, along their normals; at the first support
  int orientations[2];
};

class ChamferSearch {
 public:
  ChamferSearch(const VekRecognizedFace& face, const VekRecognitionRequest& request) : face_(face), request_(request) {
    const size_t count = face.borders.size();
    traceOf_.assign(count, -1);
    for (size_t j = 0; j < face.edges.size() && j < face.traces.size(); ++j)
      for (size_t i = 0; i < count; ++i)
        if (traceOf_[i] < 0 && face.edges[j] && face.edges[j]->IsOwning(face.borders[i].curve)) {
          traceOf_[i] = static_cast<int>(j);
          break;
        }
  }

  bool Run(VekRecognizedShape& shape) {
    // Borders on neighbours, in runs that follow each other round the face.
    const int count = static_cast<int>(traceOf_.size());
    std::vector<std::vector<int>> runs;
    int start = 0;
    while (start < count && traceOf_[start] >= 0) ++start;
    for (int k = 1; k <= count && start < count; ++k) {
      const int i = (start + k) % count;
      if (traceOf_[i] < 0) continue;
      if (runs.empty() || traceOf_[(i + count - 1) % count] < 0) runs.emplace_back();
      runs.back().push_back(i);
    }
    return runs.size() == 2 ? Try(runs[0], runs[1], shape) : TryAllSides(shape);
  }

 private:
  // Ends are on neighbours, too: the supports are beyond two sides that don't touch.
  bool TryAllSides(VekRecognizedShape& shape) {
    const int count = static_cast<int>(traceOf_.size());
    std::vector<std::vector<int>> sides;
    int start = 0;
    while (start < count && !StartsSide(start)) ++start;
    for (int k = start; k < start + count && start < count; ++k) {
      if (StartsSide(k % count)) sides.emplace_back();
      sides.back().push_back(k % count);
    }
    for (size_t i = 0; i < sides.size(); ++i)
      for (size_t j = i + 2; j < sides.size() - (i == 0); ++j)
        if (traceOf_[sides[i][0]] >= 0 && traceOf_[sides[j][0]] >= 0 && Try(sides[i], sides[j], shape) &&
            !request_.wantsAllChamfers)
          return true;
    // Kind by kind. Those with an angle count once, however many directions they were found in.
    const auto rank = [](const Chamfer& each) {
      return 4 * each.type + (VekIsChamferWithAngle(each.type) ? each.direction : -each.direction);
    };
    std::vector<Chamfer>& found = shape.chamfers;
    std::stable_sort(found.begin(), found.end(), [&](const Chamfer& a, const Chamfer& b) { return rank(a) < rank(b); });
    found.erase(std::unique(found.begin(), found.end(),
                            [](const Chamfer& a, const Chamfer& b) {
                              return a.type == b.type && VekIsChamferWithAngle(a.type);
                            }),
                found.end());
    return !found.empty();
  }

  // Whether there is a corner between a border and the one before it. Either may run backwards.
  bool StartsSide(int border) const {
    const size_t count = face_.borders.size();
    const size_t last = (border + count - 1) % count;
    if (count <= 4 || (traceOf_[border] < 0) != (traceOf_[last] < 0)) return true;
    const VekRecognizedFace::Border &own = face_.borders[border], &before = face_.borders[last];
    double nearest = HUGE_VAL, sine = 0;
    for (const VekCrvParam& a : {before.limits.GetLow(), before.limits.GetHigh()})
      for (const VekCrvParam& b : {own.limits.GetLow(), own.limits.GetHigh()}) {
        const double gap = before.curve->EvalPoint(a).DistanceTo(own.curve->EvalPoint(b));
        if (gap >= nearest) continue;
        const VekMathVector along = before.curve->EvalFirstDeriv(a), on = own.curve->EvalFirstDeriv(b);
        nearest = gap, sine = (along ^ on).Norm() / (along.Norm() * on.Norm());
      }
    return sine > 0.1;
  }

  bool Try(std::vector<int> first, std::vector<int> second, VekRecognizedShape& shape) {
    if (traceOf_[first[0]] > traceOf_[second[0]]) std::swap(first, second);
    int bevel = 0;
    if (!Measure(first, second, bevel) || HasGroove()) return false;
    static constexpr int kTypes[] = {VekChamferD1D2ToolType, VekChamferD1A1ToolType, VekChamferDA1ToolType,
                                     VekChamferApproxD1D2ToolType};
    for (const int type : kTypes) {
      if (request_.chamferType != 0 && request_.chamferType != type) continue;
      if (type == VekChamferApproxD1D2ToolType &&
          request_.level < VekOzmVersionLevel_GeoChamferRecognizer_ApproxD1D2ChamferDetection)
        continue;
      Chamfer chamfer{};
      chamfer.type = type, chamfer.direction = direction_, chamfer.bevel = bevel;
      std::copy_n(sections_[0].orientations, 2, chamfer.orientations);
      if (!IsConstant(chamfer)) continue;
      chamfer.borders = GetBorders(first, second);
      shape.chamfers.push_back(chamfer);
      if (!request_.wantsAllChamfers) break;
    }
    if (shape.chamfers.empty()) return false;
    shape.direction = shape.chamfers.back().direction;
    shape.nature = VekSurfaceRecognizer::Chamfer;
    return true;
  }

  bool GetContact(int border, double t, Contact& contact) const {
    const VekRecognizedFace::Border& own = face_.borders[border];
    const VekPCurve* const trace = face_.traces[traceOf_[border]].curve;
    const VekCrvParam param = own.curve->CreateParam(t);
    VekCrvParam onTrace;
    if (face_.edges[traceOf_[border]]->GetEquivalentParam(param, own.curve, trace, onTrace) != 0) return false;
    VekSurParam place = own.curve->GetSurParam(param);
    place.GetParams(contact.u, contact.v);
    trace->GetSurParam(onTrace, place);
    trace->GetSurface()->EvalPoint(place, contact.place);
    return trace->GetSurface()->EvalNormal(place, contact.normal) != 0;
  }

  // How far the place on the other side is from being across the edge that the supports would have.
  static double GetSkew(const Contact& a, const Contact& b) {
    VekMathVector edge = a.normal ^ b.normal;
    edge.Normalize();
    return (b.place - a.place) * edge;
  }

  // Finds the nearest such place, because a round edge has a second one beyond its axis. At a seam, it takes the one on
  // the same side.
  bool FindOpposite(const Contact& from, const std::vector<int>& borders, Contact& to) const {
    constexpr int kSteps = 12;
    double nearest = HUGE_VAL, aside = HUGE_VAL;
    bool hasStraight = false;
    const auto take = [&](const Contact& found) {
      const double distance = found.place.DistanceTo(from.place),
                   apart = std::hypot(found.u - from.u, found.v - from.v);
      const bool isStraight = IsStraight(from, found);
      if (hasStraight && !isStraight) return;
      if (hasStraight == isStraight &&
          (distance > nearest + face_.tolerance || (distance > nearest - face_.tolerance && apart >= aside)))
        return;
      hasStraight = isStraight;
      nearest = distance, aside = apart, to = found;
    };
    for (const int border : borders) {
      const VekCrvLimits& limits = face_.borders[border].limits;
      const double low = limits.GetLowParam(), high = limits.GetHighParam();
      Contact here;
      double before = low, skewBefore = 0;
      // Two such places can be close together. The lines of the face lead to the right one.
      for (const int direction : {0, 1}) {
        std::vector<double> params;
        face_.FindCrossings(face_.borders[border], direction, direction == 0 ? from.u : from.v, params);
        for (const double t : params) {
          if (!GetContact(border, t, here)) return false;
          if (std::fabs(GetSkew(from, here)) <= face_.tolerance) take(here);
        }
      }
      for (int k = 0; k <= kSteps; ++k) {
        const double t = low + (high - low) * k / kSteps;
        if (!GetContact(border, t, here)) return false;
        const double skew = GetSkew(from, here);
        if (std::fabs(skew) <= 0.01 * face_.tolerance) {
          take(here);
        } else if (skew * skewBefore < 0) {
          double a = before, b = t;
          for (int i = 0; i < 50; ++i) {
            const double middle = 0.5 * (a + b);
            if (!GetContact(border, middle, here)) return false;
            const double m = GetSkew(from, here);
            if (std::fabs(m) <= 1e-3 * face_.tolerance) break;
            (m * skewBefore > 0 ? a : b) = middle;
          }
          take(here);
        }
        before = t, skewBefore = skew;
      }
    }
    return nearest < HUGE_VAL;
  }

  // The face itself must be straight from one contact to the other.
  bool IsStraight(const Contact& a, const Contact& b) const {
    const VekMathVector chord = b.place - a.place;
    const double length = chord.Norm();
    return VekHoldsBetween([&](double share) {
      const VekMathPoint point =
          face_.surface->EvalPoint(face_.surface->CreateParam(std::lerp(a.u, b.u, share), std::lerp(a.v, b.v, share)));
      return !(((point - a.place) ^ chord).Norm() > face_.tolerance * length);
    });
  }

  // What the range of distances limits: the width of the chamfer, or, at older levels, every length that defines it.
  bool LimitsWidth() const { return request_.level >= VekOzmVersionLevel_ChamferGeoRecognizer_ContextForChord; }
  bool IsInRange(double length) const { return length >= request_.chamfer[0] && length <= request_.chamfer[1]; }

  bool GetSizes(const Contact& a, const Contact& b, Sizes& sizes) const {
    const VekMathVector chord = b.place - a.place, cross = a.normal ^ b.normal;
    const double sine = cross.Norm(), cosine = a.normal * b.normal;
    sizes.width = chord.Norm();
    if (LimitsWidth() && !IsInRange(sizes.width)) return false;
    const VekMathVector edge = cross / sine, alongFirst = edge ^ a.normal, alongSecond = b.normal ^ edge;
    // Both supports, prolonged, meet at a + p alongFirst = b + q alongSecond.
    const double c = alongFirst * alongSecond, determinant = 1 - c * c;
    const double x = chord * alongFirst, y = chord * alongSecond;
    const double toEdge = (x - c * y) / determinant;
    sizes.distances[0] = std::fabs(toEdge);
    sizes.distances[1] = std::fabs(c * x - y) / determinant;
    const double s = chord * a.normal, t = chord * b.normal;
    sizes.normals[0] = std::fabs(s - cosine * t) / (sine * sine);
    sizes.normals[1] = std::fabs(t - cosine * s) / (sine * sine);
    // Between the face and the first support towards the edge: obtuse where the second contact lies behind the first.
    sizes.angle = std::acos(std::clamp(std::copysign(x, toEdge * x) / sizes.width, -1.0, 1.0));
    sizes.orientations[0] = s > 0 ? 1 : -1, sizes.orientations[1] = t < 0 ? 1 : -1;
    return true;
  }

  // Measures from the first support, or from the second when that one is much shorter.
  bool Measure(const std::vector<int>& first, const std::vector<int>& second, int& bevel) {
    constexpr double kEnough = 0.5;
    const double share = MeasureFrom(first, second, false, bevel);
    int none = 0;
    return share >= kEnough || (share >= 0 && MeasureFrom(second, first, true, none) >= kEnough);
  }

  // Returns the share of the sections that reach the other support, negative when one of them cannot belong to a
  // chamfer.
  double MeasureFrom(const std::vector<int>& first, const std::vector<int>& second, bool isSwapped, int& bevel) {
    sections_.clear();
    double across[2] = {0, 0};
    const int each = std::max(4, face_.marching / static_cast<int>(first.size()));
    int missing = 0, total = 0;
    for (const int border : first) {
      const VekCrvLimits& limits = face_.borders[border].limits;
      for (int k = 0; k <= each; ++k, ++total) {
        Contact a, b;
        if (!GetContact(border, limits.GetLowParam() + (limits.GetHighParam() - limits.GetLowParam()) * k / each, a))
          return -1;
        if (!FindOpposite(a, second, b)) {  // cut off at an end of the chamfer
          ++missing;
          bevel |= k < each / 2 ? 1 : 2;
          continue;
        }
        if ((a.normal ^ b.normal).Norm() < VekTangentSine) {  // no edge that the face could stand for
          ++missing;
          continue;
        }
        if (isSwapped) std::swap(a, b);
        Sizes sizes;
        if (!IsStraight(a, b) || !GetSizes(a, b, sizes)) return -1;
        across[0] += std::fabs(b.u - a.u), across[1] += std::fabs(b.v - a.v);
        sections_.push_back(sizes);
      }
    }
    direction_ = across[0] < across[1] ? 1 : 2;
    return 1 - static_cast<double>(missing) / total;
  }

  // Whether lines of the face are straight everywhere but in short patches, which the sections may all have missed.
  bool HasGroove() const {
    const int direction = direction_ - 1;
    const std::vector<double> positions = face_.GetPositionsInShortPatches(direction);
    const bool isCrowdedAcross = !face_.GetPositionsInShortPatches(1 - direction).empty();
    if (positions.empty() && !isCrowdedAcross) return false;
    const auto isWhole = [&](double position) {
      return VekIsStraight(face_.GetWholeSection(direction, position), face_.kSlack * face_.tolerance);
    };
    for (int k = 0; k <= face_.marching; ++k) {
      const double position = face_.GetPosition(direction, k);
      if (!VekIsStraight(face_.GetSection(direction, position), face_.tolerance)) return false;  // lines say nothing
      if (isCrowdedAcross && !isWhole(position)) return true;
    }
    return !std::all_of(positions.begin(), positions.end(), isWhole);
  }

  bool IsConstant(Chamfer& chamfer) const {
    const bool hasAngle = chamfer.type == VekChamferD1A1ToolType || chamfer.type == VekChamferDA1ToolType;
    const auto get = [&](const Sizes& sizes, int i) {
      if (hasAngle && i == 1) return sizes.angle;
      if (chamfer.type == VekChamferDA1ToolType) return sizes.width;
      return chamfer.type == VekChamferApproxD1D2ToolType ? sizes.normals[i] : sizes.distances[i];
    };
    for (const int i : {0, 1}) {
      double sum = 0;
      for (const Sizes& sizes : sections_) sum += get(sizes, i);
      double& value = chamfer.values[i] = sum / static_cast<double>(sections_.size());
      if (request_.hasChamferTool) value = request_.chamferValues[i];
      const bool isAngle = hasAngle && i == 1;
      const double tolerance = isAngle ? request_.healed[1] : request_.healed[0];
      for (const Sizes& sizes : sections_)
        if (std::fabs(get(sizes, i) - value) > tolerance) return false;
      if (isAngle && (value < request_.chamfer[2] || value > request_.chamfer[3])) return false;
      if (!isAngle && (value < face_.tolerance || (!LimitsWidth() && !IsInRange(value)))) return false;
    }
    return true;
  }

  // 1 and 2 at the ends, 3 and 4 on the supports. Older levels number the sides of the face: low and high u, low and
  // high v.
  std::vector<int> GetBorders(const std::vector<int>& first, const std::vector<int>& second) const {
    const int count = static_cast<int>(traceOf_.size());
    std::vector<int> codes(count, 0);
    if (request_.level < VekOzmVersionLevel_ChamferRecognizer_Matrix_Invertibility) {
      for (int i = 0; i < count; ++i) codes[i] = face_.GetSide(face_.borders[i]);
      return codes;
    }
    for (const int i : first) codes[i] = 3;
    for (const int i : second) codes[i] = 4;
    for (int i = (first.back() + 1) % count; codes[i] == 0; i = (i + 1) % count) codes[i] = 2;
    for (int i = (second.back() + 1) % count; codes[i] == 0; i = (i + 1) % count) codes[i] = 1;
    return codes;
  }

  const VekRecognizedFace& face_;
  const VekRecognitionRequest& request_;
  std::vector<int> traceOf_;  // of each border; -1 none
  std::vector<Sizes> sections_;
  int direction_ = 0;
};

}  // namespace

bool VekRecognizeChamfer(const VekRecognizedFace& face, const VekRecognitionRequest& request,
                         VekRecognizedShape& shape) {
  return ChamferSearch(face, request).Run(shape);
}
