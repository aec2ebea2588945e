/*
 * Compares two geometric objects by laying their defining data side by side. Run starts Compare,
 * which answers from the cache or calls CompareData; that writes both objects into lists, calls
 * Compare again for each pair of referenced objects, and then looks at limits and numbers. Numbers
 * that agree within the tolerance without being identical are checked once more by points in
 * space. Where they differ, one object may still turn out to continue the other. The first pair
 * that differs stays in the result and ends the comparison. Options and the two objects are read
 * from the base class, so they must be set before Run.
 */
#include "VekCompareGeometry.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <numeric>
#include <vector>

#include "VekClosure.h"
#include "VekCompareContext.h"
#include "VekConic.h"
#include "VekCurve.h"
#include "VekGeometry.h"
#include "VekGeometryKind.h"
#include "VekGeometrySink.h"
#include "VekGeometryWriter.h"
#include "VekKnotVector.h"
#include "VekMathFunctionX.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekPCurve.h"
#include "VekPLine.h"
#include "VekPNurbs.h"
#include "VekPSpline.h"
#include "VekSplineCurve.h"
#include "VekSurface.h"
#include "VekTolerance.h"

namespace {

using Outcome = VekCompareGeometryOutcome;

// The defining data of one object as a list that can be laid beside another.
struct Data final : VekGeometrySink {
  // The dimension is the power of a length that the value stands for, from which GetAllowance
  // derives its tolerance. Measure may leave out values marked as a range.
  struct Number {
    double value;
    int dimension;
    bool isRange;
  };
  std::vector<int> ints;
  std::vector<Number> numbers;
  std::vector<const VekGeometry*> references;

  // Exact and including the ranges: it separates identical numbers from those that are merely
  // within tolerance.
  bool HasSameNumbers(const Data& other) const {
    return std::equal(numbers.begin(), numbers.end(), other.numbers.begin(), other.numbers.end(),
                      [](const Number& a, const Number& b) { return a.value == b.value; });
  }
  void Ints(const int* values, int count) override { ints.insert(ints.end(), values, values + count); }
  // Numbers of the sense kUnit are dropped, so objects that differ only in these count as equal.
  void Numbers(const double* values, int count, int dimension, Sense sense) override {
    for (int i = 0; i < count && sense != kUnit; ++i) numbers.push_back({values[i], dimension, sense == kRange});
  }
  void Points(const double* xyz, int count) override { Numbers(xyz, 3 * count, 1, kPlain); }
  void Vectors(const double* xyz, int count, int dimension) override { Numbers(xyz, 3 * count, dimension, kPlain); }
  void Reference(const VekGeometry* object) override { references.push_back(object); }
  void Function(const VekMathFunctionX* function, int dimension, int, double low, double high) override {
    constexpr int kSamples = 33;  // a function is what it answers
    // Makes a missing function differ from a present one. The samples divide the range into 32
    // equal steps: from 0 to 1 they lie at 0, 1/32, 2/32 and so on up to 1.
    ints.push_back(function != nullptr);
    for (int i = 0; function && i < kSamples; ++i)
      numbers.push_back({function->Eval(low + (high - low) * i / (kSamples - 1)), dimension, false});
  }
};

class Comparer final : public VekCompareGeometry {
 public:
  explicit Comparer(const VekCompareContext* context) : VekCompareGeometry(context) {}

  int Run() override {
    if (!(options_ == optionsOfCache_)) cache_.clear();  // its answers were given under other conditions
    optionsOfCache_ = options_;
    // Must be emptied before Compare, since Note keeps a pair only while none is there.
    result_ = {};
    result_.outcome = Compare(first_, second_);
    if (result_.outcome == Outcome::Same) result_.first = result_.second = nullptr;
    return static_cast<int>(result_.outcome);
  }

  int GetNumSameComparedGeometries() const override { return static_cast<int>(same_.size()); }
  // Counts from 1: i = 1 gives the first pair, and an i outside the list gives two null pointers.
  void GetSameComparedGeometries(int i, const VekGeometry*& first, const VekGeometry*& second) const override {
    const bool exists = i >= 1 && i <= GetNumSameComparedGeometries();
    first = exists ? same_[static_cast<size_t>(i - 1)].first : nullptr;
    second = exists ? same_[static_cast<size_t>(i - 1)].second : nullptr;
  }
  // The cache stays, so a pair that it already holds as Same is not listed again by a later Run.
  void ClearSameComparedGeometries() override { same_.clear(); }

  int GetNumberOfCacheEntries() const override { return static_cast<int>(cache_.size()); }
  // Counts from 1 in the order of the keys, walking the map up to the entry. Outside the range it
  // returns 0 and leaves the arguments as they were.
  int GetCacheEntry(int i, int& tag1, int& tag2, Outcome& outcome) const override {
    if (i < 1 || i > GetNumberOfCacheEntries()) return 0;
    const auto& [pair, found] = *std::next(cache_.begin(), i - 1);
    tag1 = static_cast<int>(pair.first.tag), tag2 = static_cast<int>(pair.second.tag), outcome = found.outcome;
    return 1;
  }
  // Appends to the list without clearing it: three numbers for each entry, then the number of
  // entries, so two entries add 7. The returned size includes what the list held before.
  int GetCheckSum(VekGeoFactory*, VekRawCollint& sums) const override {
    for (const auto& [pair, found] : cache_) {  // in the order of the tags
      sums.Append(static_cast<int>(pair.first.tag));
      sums.Append(static_cast<int>(pair.second.tag));
      sums.Append(static_cast<int>(found.outcome));
    }
    sums.Append(GetNumberOfCacheEntries());
    return sums.Size();
  }

 private:
  struct Key {
    unsigned tag;
    const VekGeometry* object;
    // The address decides between objects with equal tags, which would otherwise share one entry.
    bool operator<(const Key& other) const { return tag != other.tag ? tag < other.tag : object < other.object; }
  };

  struct Answer : VekCompareResult {
    uint64_t shape = 0;  // for which it was given
  };

  // Another number after each change of the two, or of what they are built on.
  static uint64_t GetShape(const VekGeometry* a, const VekGeometry* b) {
    uint64_t shape = 0;
    // Each step starts from the number so far, so the order of the values counts too.
    const auto add = [&shape](uint64_t value) { shape = (shape ^ value) * 0x9E3779B97F4A7C15ull + (shape >> 29); };
    const auto addEnd = [&add](double end) {
      uint64_t bits;
      // Takes the bits and not the value: even a change from 0.0 to -0.0 gives another number.
      std::memcpy(&bits, &end, sizeof bits);
      add(bits);
    };
    for (const VekGeometry* object : VekCollectClosure({a, b}, [](const VekGeometry*, bool) { return false; })) {
      add(object->GetChangeCounter());
      // Limits go in beside the change counter, so that other limits alone already make a stored
      // answer stale.
      if (object->IsATypeOf(VekCurve::kType)) {
        const VekCrvLimits limits = static_cast<const VekCurve*>(object)->GetLimits();
        addEnd(limits.GetLowParam()), addEnd(limits.GetHighParam());
      } else if (object->IsATypeOf(VekSurface::kType)) {
        double ends[4];
        static_cast<const VekSurface*>(object)->GetLimits().GetExtremities(ends[0], ends[1], ends[2], ends[3]);
        for (const double end : ends) addEnd(end);
      }
    }
    return shape;
  }

  Outcome Compare(const VekGeometry* a, const VekGeometry* b) {
    // Returns before the cache is touched, so these errors are not stored.
    if (!a || !b || a->GetState() != 0 || b->GetState() != 0) return Note(a, b, 0, Outcome::Error);
    const std::pair<Key, Key> pair{{a->GetPersistentTag(), a}, {b->GetPersistentTag(), b}};
    const uint64_t shape = GetShape(a, b);
    bool isStored = false;
    if (const auto known = cache_.find(pair); known != cache_.end()) {
      const Answer& found = known->second;
      if (found.shape == shape)
        return found.first ? Note(found.first, found.second, found.deviation, found.outcome) : found.outcome;
      // The answer is stale but was Same, which keeps the pair from being appended to same_ a
      // second time.
      isStored = found.outcome == Outcome::Same;
    }
    cache_[pair] = {{Outcome::Same}, shape};  // meanwhile: a cycle asks for what is being answered
    const Outcome outcome = a == b ? Outcome::Same : CompareData(a, b);
    // One that differs ends the comparison.
    cache_[pair] = {{outcome, result_.first, result_.second, result_.deviation}, shape};
    if (outcome == Outcome::Same && options_.storeSame && !isStored) same_.emplace_back(a, b);
    return outcome;
  }

  // Keeps the first pair that differs: deeper pairs are noted before those above them.
  Outcome Note(const VekGeometry* a, const VekGeometry* b, double deviation, Outcome outcome) {
    // Both are tested because an error can be noted with one null object.
    if (!result_.first && !result_.second) result_.first = a, result_.second = b, result_.deviation = deviation;
    return outcome;
  }

  // How far two numbers of a dimension may lie apart. Directions and ratios act over the length of a part.
  double GetAllowance(const VekGeometry* object, int dimension) const {
    const double tolerance = context_ ? context_->GetTolerance() : object->GetToleranceObject().Resolution();
    const double part = 1e3 * object->GetToleranceObject().Scale();
    return tolerance * std::pow(part, dimension - 1);
  }

  // Goes from form to numbers: type, kind, references, limits, values. What differs early spares
  // the later steps, and both objects have the same type from the first check on, which the casts
  // below rely on.
  Outcome CompareData(const VekGeometry* a, const VekGeometry* b) {
    if (a->GetType() != b->GetType()) return Note(a, b, 0, Outcome::Different);
    if (!VekGeometryKind::Find(a->GetType())) return Note(a, b, 0, Outcome::NotImplemented);
    Data x, y;
    VekGeometryWriter toX(x), toY(y);
    a->Write(toX);
    b->Write(toY);
    if (x.references.size() != y.references.size()) return Note(a, b, 0, Outcome::Different);
    for (size_t i = 0; i < x.references.size(); ++i) {
      // Two missing references agree. Compare would answer Error for them.
      if (!x.references[i] && !y.references[i]) continue;
      const Outcome below = Compare(x.references[i], y.references[i]);
      // These two pass upwards as they are, while every other difference below, an extrapolation
      // included, makes this object Different. Nothing is noted here, as Compare has already noted
      // the deeper pair.
      if (below == Outcome::Error || below == Outcome::NotImplemented) return below;
      if (below != Outcome::Same) return Outcome::Different;
    }
    if (options_.currentLimits && !HaveSameLimits(a, b)) return Note(a, b, 0, Outcome::Different);
    double deviation = a->GetType() == VekPLine::kType
                           ? MeasureLines(static_cast<const VekPLine*>(a), static_cast<const VekPLine*>(b))
                           : Measure(a, x, y);
    // A deviation of 0 only says that each number is within its own allowance. Many small
    // differences can add up, so points decide unless the numbers are identical.
    if (deviation == 0 && !x.HasSameNumbers(y)) deviation = MeasureInSpace(a, b);
    if (deviation == 0) return Outcome::Same;
    if (options_.extrapolated)
      if (const Outcome longer = FindExtrapolation(a, b); longer != Outcome::Different) return Note(a, b, 0, longer);
    return Note(a, b, deviation, Outcome::Different);
  }

  // 0 when all data agree, else the largest difference; infinite for data of another form.
  double Measure(const VekGeometry* object, const Data& x, const Data& y) const {
    if (x.ints != y.ints || x.numbers.size() != y.numbers.size()) return std::numeric_limits<double>::infinity();
    // Conics follow an option of their own. Ranges that are not asked for are skipped in the loop
    // below.
    const bool withRanges = object->IsATypeOf(VekConic::kType) ? options_.circleMaxLimits : options_.maximumLimits;
    double largest = 0;
    for (size_t i = 0; i < x.numbers.size(); ++i) {
      if (x.numbers[i].isRange && !withRanges) continue;
      const double difference = std::fabs(x.numbers[i].value - y.numbers[i].value);
      // A difference within its allowance leaves the result at 0 and is not reported.
      if (difference > GetAllowance(object, x.numbers[i].dimension)) largest = std::max(largest, difference);
    }
    return largest;
  }

  // The ends of a line in a parameter plane are its limits: what counts is whether the places of the one have the same
  // values on the other.
  double MeasureLines(const VekPLine* a, const VekPLine* b) const {
    double largest = 0;
    for (const VekCrvParam& end : {a->GetStartLimit(), a->GetEndLimit()}) {
      VekSurParam x, y;
      // Both lines are asked at the same parameter. Only the ends of the first are used, so the
      // second may end elsewhere without counting as different here.
      a->GetSurParam(end, x), b->GetSurParam(b->CreateParam(end.GetParam()), y);
      for (const double difference : {x.GetParamU() - y.GetParamU(), x.GetParamV() - y.GetParamV()})
        if (std::fabs(difference) > GetAllowance(a, 1)) largest = std::max(largest, std::fabs(difference));
    }
    return largest;
  }

  // Parameters need not be lengths: those of a surface with knots from 0 to 1 have no absolute meaning. 0 where the two
  // lie together, as far as all their data may differ at once.
  double MeasureInSpace(const VekGeometry* a, const VekGeometry* b) const {
    constexpr double kAtOnce = 4;
    double largest = 0;
    const auto add = [&](const VekMathPoint& x, const VekMathPoint& y) {
      const double distance = x.DistanceTo(y);
      // With an allowance of 0.001, points up to 0.004 apart still count as lying together.
      if (distance > kAtOnce * GetPointAllowance(a, x)) largest = std::max(largest, distance);
      // Goes on after a large distance, because the largest one is wanted.
      return true;
    };
    // Other surfaces, and curves that have no knots and are no VekPCurve, are not sampled: the
    // result stays 0 and the agreement of their data stands.
    if (a->GetType() == VekNurbsSurface::kType) {
      ForPlaces(static_cast<const VekSurface*>(a), static_cast<const VekSurface*>(b), add);
    } else if (a->IsATypeOf(VekCurve::kType)) {
      const VekCurve *const x = static_cast<const VekCurve*>(a), *const y = static_cast<const VekCurve*>(b);
      if (x->GetKnotVector()) {
        ForPlaces(x, y, add);
      } else if (a->IsATypeOf(VekPCurve::kType)) {
        const VekCrvLimits limits = x->GetLimits();
        // Eight places, both ends included, with the second curve evaluated at the parameters of
        // the first.
        for (int i = 0; i <= kSamplesPerArc; ++i) {
          const double t = std::lerp(limits.GetLowParam(), limits.GetHighParam(), double(i) / kSamplesPerArc);
          add(x->EvalPoint(x->CreateParam(t)), y->EvalPoint(y->CreateParam(t)));
        }
      }
    }
    return largest;
  }

  // In their parameters, and in space: those of a curve with knots from 0 to 1 are near each other all along.
  bool HaveSameLimits(const VekGeometry* a, const VekGeometry* b) const {
    const double allowance = GetAllowance(a, 1);
    const auto near = [allowance](double x, double y) { return std::fabs(x - y) <= allowance; };
    const auto areOnePlace = [&](const VekMathPoint& x, const VekMathPoint& y) {
      return x.DistanceTo(y) <= GetPointAllowance(a, x);
    };
    if (a->IsATypeOf(VekCurve::kType)) {
      const VekCurve* const curve = static_cast<const VekCurve*>(a);
      const VekCrvLimits x = curve->GetLimits(), y = static_cast<const VekCurve*>(b)->GetLimits();
      // Both parameters are evaluated on the first curve, so that only the places of the limits
      // count and not differences between the curves. Points are evaluated only for parameters
      // that differ but are near.
      const auto areSame = [&](double s, double t) {
        return s == t || (near(s, t) && areOnePlace(curve->EvalPoint(curve->CreateParam(s)),
                                                    curve->EvalPoint(curve->CreateParam(t))));
      };
      return areSame(x.GetLowParam(), y.GetLowParam()) && areSame(x.GetHighParam(), y.GetHighParam());
    }
    if (a->IsATypeOf(VekSurface::kType)) {
      const VekSurface* const surface = static_cast<const VekSurface*>(a);
      double x[4], y[4];
      surface->GetLimits().GetExtremities(x[0], x[1], x[2], x[3]);
      static_cast<const VekSurface*>(b)->GetLimits().GetExtremities(y[0], y[1], y[2], y[3]);
      // The ends come as low u, low v, high u, high v: an even i is an end in u, an odd one an end
      // in v.
      for (int i = 0; i < 4; ++i) {
        if (x[i] == y[i]) continue;
        if (!near(x[i], y[i])) return false;
        // Taken in the other direction: for i = 0, an end in u, from x[1] and x[3]; for i = 3, an
        // end in v, from x[0] and x[2].
        const double middle = std::midpoint(x[1 - i % 2], x[3 - i % 2]);  // of the side
        const auto at = [&](double t) {
          return surface->EvalPoint(i % 2 ? surface->CreateParam(middle, t) : surface->CreateParam(t, middle));
        };
        if (!areOnePlace(at(x[i]), at(y[i]))) return false;
      }
    }
    // What is neither curve nor surface has no limits that could differ.
    return true;
  }

  // Whether one polynomial curve or surface is the other over its own, shorter range.
  Outcome FindExtrapolation(const VekGeometry* a, const VekGeometry* b) const {
    const unsigned type = a->GetType();
    if (type == VekNurbsCurve::kType || type == VekSplineCurve::kType || type == VekPNurbs::kType ||
        type == VekPSpline::kType) {
      const VekCurve *const x = static_cast<const VekCurve*>(a), *const y = static_cast<const VekCurve*>(b);
      if (Continues(y, x)) return Outcome::SecondExtrapolatesFirst;
      if (Continues(x, y)) return Outcome::FirstExtrapolatesSecond;
    } else if (type == VekNurbsSurface::kType) {
      const VekSurface *const x = static_cast<const VekSurface*>(a), *const y = static_cast<const VekSurface*>(b);
      if (Continues(y, x)) return Outcome::SecondExtrapolatesFirst;
      if (Continues(x, y)) return Outcome::FirstExtrapolatesSecond;
    }
    return Outcome::Different;
  }

  static constexpr int kSamplesPerArc = 7;  // above the number of places where different arcs of usual degree meet

  double GetPointAllowance(const VekGeometry* object, const VekMathPoint& point) const {
    const double size = std::fabs(point[0]) + std::fabs(point[1]) + std::fabs(point[2]);
    // The second term grows with the distance from the origin. With a tolerance of 0.001 it takes
    // over once the coordinates sum to more than 1e10; with one of 1e-38 it decides nearly
    // everywhere, allowing 1e-10 at a sum of 1000.
    return std::max(GetAllowance(object, 1), 1e-13 * size);  // evaluations on other knots round differently
  }

  template <class CurveOrSurface>
  bool Continues(const CurveOrSurface* longer, const CurveOrSurface* shorter) const {
    const auto whole = longer->GetMaxLimits(), part = shorter->GetMaxLimits();
    const double epsilon = shorter->GetToleranceObject().Epsg();
    // The longer range must contain the shorter one but not the reverse: 0 to 2 can continue 0 to
    // 1, while equal ranges are no extrapolation. The points are then compared at equal
    // parameters, so the same shape with another parametrization does not pass.
    if (!whole.IsContaining(part, epsilon) || part.IsContaining(whole, epsilon)) return false;
    return ForPlaces(shorter, longer, [&](const VekMathPoint& expected, const VekMathPoint& point) {
      return point.DistanceTo(expected) <= GetPointAllowance(shorter, expected);
    });
  }

  // Calls with the points of both at places all over the first, as long as that returns true.
  template <class Look>
  static bool ForPlaces(const VekCurve* curve, const VekCurve* other, const Look& look) {
    // The first curve must have a knot vector. MeasureInSpace tests for it, and FindExtrapolation
    // lets only spline and NURBS types through. The other curve needs none.
    const VekKnotVector* const knots = curve->GetKnotVector();
    for (int arc = knots->GetFirstArc(); arc <= knots->GetLastArc(); ++arc)
      for (int i = 0; i < kSamplesPerArc; ++i) {
        double low, high;
        knots->GetInternalExtremities(arc, low, high);
        // Takes the middles of seven equal parts, so no sample falls on a knot: an arc from 0 to 1
        // is read at 1/14, 3/14 and so on up to 13/14. The parameter within the arc is turned into
        // one of the whole curve, which both curves understand.
        const double t = knots->GetGlobalParam(low + (high - low) * (i + 0.5) / kSamplesPerArc, arc);
        if (!look(curve->EvalPoint(curve->CreateParam(t)), other->EvalPoint(other->CreateParam(t)))) return false;
      }
    return true;
  }
  template <class Look>
  static bool ForPlaces(const VekSurface* surface, const VekSurface* other, const Look& look) {
    int nU, nV;
    surface->GetNumberOfPatches(nU, nV);
    double u0, v0, u1, v1;
    surface->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
    // An even grid over the whole range and not patch by patch: 2 by 3 patches give 14 by 21
    // places, so up to 294 evaluations of each surface.
    const int rows = nU * kSamplesPerArc, columns = nV * kSamplesPerArc;
    for (int i = 0; i < rows; ++i)
      for (int j = 0; j < columns; ++j) {
        const double u = u0 + (u1 - u0) * (i + 0.5) / rows, v = v0 + (v1 - v0) * (j + 0.5) / columns;
        if (!look(surface->EvalPoint(surface->CreateParam(u, v)), other->EvalPoint(other->CreateParam(u, v))))
          return false;
      }
    return true;
  }

  // Lasts from one Run to the next. An entry is used only while its shape still matches, and is
  // overwritten otherwise.
  std::map<std::pair<Key, Key>, Answer> cache_;
  Options optionsOfCache_;
  // Grows over several runs until ClearSameComparedGeometries empties it.
  std::vector<std::pair<const VekGeometry*, const VekGeometry*>> same_;
};

}  // namespace

VekCompareGeometry* VekCompareGeometry::CreateCompareGeometry(const VekCompareContext* context) {
  // Each comparer starts with an empty cache of its own, so answers are reused only by running the
  // same object again.
  return new Comparer(context);
}
