/*
 * Approximates several curves or functions together, so that the resulting splines share one knot
 * vector and the parameter range of a reference element. The constructor gathers the elements and
 * the setters adjust them; RunOperator then packs them into one function, collects the places to
 * cut and lets an engine approximate all at once. For degrees 2 to 4 a second fit may follow to
 * reach the continuity asked for. The common poles are finally split into one curve per element,
 * which GetResult hands out.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "VekBSpline.h"
#include "VekCrvLimits.h"
#include "VekCurve.h"
#include "VekFactoryTools.h"
#include "VekFrFApproxCutting.h"
#include "VekFrFApproxMultiCurveFunc.h"
#include "VekFrFApproxUtility.h"
#include "VekFrFApproxXCx2.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekKnotVector.h"
#include "VekMathSetOfPoints.h"
#include "VekReportIf.h"
#include "VekTolerance.h"
#include "pelmora/approximation/VekFrFMultiCurveApprox.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekIsGiven.h"

VekFrFMultiCurveApprox::VekFrFMultiCurveApprox(VekGeoFactory* factory) : VekOzmOperator(factory) {}
VEK_CLASS_RECORD(VekFrFMultiCurveApprox, VekOzmOperator)

namespace {

// Elements are numbered from 1, curves first and then functions: with two curves, the first
// function is element 3. Curves and functions are held as plain pointers and must live until
// RunOperator has finished.
class VekFrFMultiCurveApproxCx6 : public VekFrFMultiCurveApprox {
 public:
  VekFrFMultiCurveApproxCx6(VekGeoFactory* factory, double tolerance, const VekListPtrVekCurve& curves,
                            const VekListPtrVekCrvLimits& limits, const VekListPtrVekMathCurveFunction& functions,
                            const VekRawColldouble& ranges)
      : VekFrFMultiCurveApprox(factory) {
    for (int i = 1; i <= curves.Size(); ++i) {
      Element element{{curves[i], nullptr, 0, 0}, tolerance};
      // A curve without limits keeps the range 0 to 0, which RunOperator rejects.
      if (i <= limits.Size() && limits[i]) limits[i]->GetExtremities(element.data.low, element.data.high);
      elements_.push_back(std::move(element));
    }
    // Ranges are pairs counted from 1, so function 2 uses ranges[3] and ranges[4]. A function
    // without a full pair gets 0 to 0 and makes the run fail.
    for (int i = 1; i <= functions.Size(); ++i)
      elements_.push_back({{nullptr, functions[i], 2 * i <= ranges.Size() ? ranges[2 * i - 1] : 0,
                            2 * i <= ranges.Size() ? ranges[2 * i] : 0},
                           tolerance});
  }

  // Ownership passes to the caller, so each result can be fetched once per run; later calls give
  // null.
  VekFrFNurbsMultiForm* GetResult(int i) override { return Exists(i) ? elements_[i - 1].result.release() : nullptr; }
  // An unknown number falls back to the first element rather than being ignored.
  void SetReferenceElement(int i) override { reference_ = Exists(i) ? i - 1 : 0; }
  double GetDeviation() override { return deviation_; }
  double GetElementDeviation(int i) override { return Exists(i) ? elements_[i - 1].deviation : -1; }
  void SetElementTolerance(double tolerance, int i) override {
    if (Exists(i)) elements_[i - 1].tolerance = tolerance;
  }
  // The second tolerance is no limit of deviation: it serves as the length that cuts keep from the
  // ends of an arc.
  void SetElementSecondTolerance(double tolerance, int i) override {
    if (Exists(i)) elements_[i - 1].data.margin = tolerance;
  }
  void SetCombineByMinimum(int byMinimum) override { marginMode_ = byMinimum; }
  void SetElementOrientation(int orientation, int i) override {
    if (Exists(i)) elements_[i - 1].data.orientation = orientation;
  }
  void SetMaxDegree(int degree) override { maxDegree_ = degree; }
  void SetMaxNbSegments(int arcs) override { maxSegments_ = arcs; }
  void SetElementPreferenceCuts(const VekRawColldouble& cuts, int i) override {
    if (Exists(i)) elements_[i - 1].preferred = cuts;
  }
  void SetElementMandatoryCuts(const VekRawColldouble& cuts, int i) override {
    if (Exists(i)) elements_[i - 1].mandatory = cuts;
  }
  void SetContinuity(int order) override { continuity_ = order; }
  void SetSideContinuities(int start, int end) override { start_ = start, end_ = end; }
  void SetSideContinuity(int both) override { start_ = end_ = both; }

 protected:
  int RunOperator() override;  // 0 when there are results

 private:
  struct Element {
    VekFrFApproxMultiCurveFunc::Element data;
    double tolerance;
    VekRawColldouble preferred{}, mandatory{};
    std::unique_ptr<VekFrFNurbsMultiForm> result{};
    // -1 until a run has produced a result.
    double deviation = -1;
  };
  bool Exists(int i) const { return i >= 1 && i <= static_cast<int>(elements_.size()); }
  VekFrFApproxCutting CreateCutting(const VekFrFApproxMultiCurveFunc& function) const;

  std::vector<Element> elements_;
  size_t reference_ = 0;
  int maxDegree_ = 5, maxSegments_ = 128, continuity_ = 2, start_ = 1, end_ = 1, marginMode_ = 0;
  double deviation_ = -1;
};

// An element's own cuts, or the knots of its curve.
VekFrFApproxCutting VekFrFMultiCurveApproxCx6::CreateCutting(const VekFrFApproxMultiCurveFunc& function) const {
  VekFrFApproxCutting cutting(GetModelTolerance());
  std::vector<double> watched;
  for (size_t i = 0; i < elements_.size(); ++i) {
    const Element& element = elements_[i];
    // Cuts are given in the element's own parameters, so they are moved to the common range first.
    // The number in front ranks them: 0 for mandatory, 2 for preferred.
    for (const double cut : element.mandatory) cutting.Add(0, function.ToCommon(static_cast<int>(i), cut));
    for (const double cut : element.preferred) cutting.Add(2, function.ToCommon(static_cast<int>(i), cut));
    const VekKnotVector* knots = element.data.curve ? element.data.curve->GetKnotVector() : nullptr;
    const bool hasOwn = element.mandatory.Size() + element.preferred.Size() > 0;
    // Starts at the second knot and stops before the last, as the ends of the curve are no cuts.
    for (int rank = 2; knots && rank < knots->GetNumberOfKnots(); ++rank) {
      const double place = function.ToCommon(static_cast<int>(i), knots->GetKnots()[rank - 1]);
      // Where an element has cuts of its own, its knots are only watched. Otherwise they are
      // ranked by smoothness: degree 5 with multiplicity 3 gives 2 + 1 = 3, multiplicity 5 gives
      // 1. The added 1 keeps them off rank 0, which mandatory cuts use.
      if (hasOwn)
        watched.push_back(place);
      else
        cutting.Add(std::max(knots->GetDegree() - knots->GetKnotMultiplicity(rank), 0) + 1, place);
    }
  }
  cutting.Watch(std::move(watched));
  return cutting;
}

int VekFrFMultiCurveApproxCx6::RunOperator() {
  deviation_ = -1;
  std::vector<VekFrFApproxMultiCurveFunc::Element> data;
  double finest = 1e300;
  for (Element& element : elements_) {
    // Old results go first, so a failed run does not leave those of an earlier one behind for the
    // elements reached.
    element.result.reset(), element.deviation = -1;
    if (VekReportIf((!VekIsGiven(element.data.curve) && !element.data.function) ||
                    !(element.data.low < element.data.high)))
      return 1;
    finest = std::min(finest, element.tolerance);
  }
  if (elements_.empty()) return 1;
  for (const Element& element : elements_) {
    data.push_back(element.data);
    // Scales distances so that one tolerance serves all. With tolerances 0.01 and 0.04 the weights
    // are 1 and 0.25, and a distance of 0.04 on the second counts as 0.01.
    data.back().weight = finest / element.tolerance;
  }
  const auto& reference = elements_[reference_].data;
  const VekTolerance& lengths = GetModelTolerance();
  VekFrFApproxMultiCurveFunc function(data, reference.low, reference.high);
  function.SetMarginMode(marginMode_);
  const VekFrFApproxCutting cutting = CreateCutting(function);
  VekFrFApproxXCx2 engine(lengths, function, cutting, reference.low, reference.high);
  // For these degrees the engine works to a quarter of the tolerance, which leaves room for the
  // error added by the second fit below.
  const bool needsFit = maxDegree_ >= 2 && maxDegree_ <= 4;
  engine.SetTolerance(needsFit ? finest / 4 : finest);
  engine.SetDegreeAndSegments(maxDegree_, maxDegree_ < 2 ? 1 : maxSegments_);
  engine.SetContinuities(continuity_, start_, end_);
  if (!engine.Run()) return 1;
  std::vector<double> poles, errors;
  VekKnotVector knots = engine.GetKnotVectorAndPoles(poles);
  // The second fit is needed only when there are inner knots and they are less smooth than asked
  // for. It replaces `knots` and `poles`, so the sizes below must be read after it.
  if (needsFit && knots.GetNumberOfArcs() > 1 && knots.GetContinuity() < continuity_)
    errors = VekFrFApproxUtility::ChangeKnotVector(
        VekFrFApproxUtility::BuildTargetKnotVector(function, knots, poles, maxDegree_, continuity_, false, 0.7 * finest,
                                                   maxSegments_),
        std::clamp(start_, 0, 2), std::clamp(end_, 0, 2), function, knots, poles);
  else
    for (size_t i = 0; i < elements_.size(); ++i) errors.push_back(engine.GetMaxError(static_cast<int>(i)));
  const int width = function.GetDimension(), n = knots.GetNumberOfControlPoints();
  for (size_t i = 0; i < elements_.size(); ++i) {
    Element& element = elements_[i];
    // Takes the weight out again: an error of 0.01 at weight 0.25 is a real deviation of 0.04.
    element.deviation = errors[i] / data[i].weight;
    deviation_ = std::max(deviation_, element.deviation);
    VekMathSetOfPoints points(n);
    for (int k = 0; k < n; ++k) {
      // A row holds one control point of every element. With two elements the width is 6, so for k
      // = 2 and i = 1 the point starts at 2 * 6 + 3 = 15.
      const double* pole = &poles[k * width + 3 * i];
      points[k] = VekMathPoint(pole[0], pole[1], pole[2]);
    }
    element.result = std::make_unique<VekFrFNurbsMultiForm>(points, 0, knots, 3, 1, nullptr, lengths);
  }
  return 0;
}

}  // namespace

VekFrFMultiCurveApprox* VekCreateMultiCurveApprox(VekGeoFactory* factory, VekSoftwareConfiguration*, double tolerance,
                                                  const VekListPtrVekCurve& curves,
                                                  const VekListPtrVekCrvLimits& limits,
                                                  const VekListPtrVekMathCurveFunction& functions,
                                                  const VekRawColldouble& ranges, VekSkillValue skill) {
  // Without a factory nothing is created and the caller gets null.
  if (VekReportMissing(factory)) return nullptr;
  return VekFinishOperator(new VekFrFMultiCurveApproxCx6(factory, tolerance, curves, limits, functions, ranges), skill);
}
