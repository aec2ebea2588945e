/*
 * Approximates a curve by a spline and cuts it where it is not smooth enough, keeping just the
 * wanted range. RunOperator runs the curve approximation operator, looks for cuts in the knots it
 * gets, and either keeps the whole curve or splits it into pieces by halves. The getters read the
 * pieces, cuts and deviation that the run left behind, so they belong after it. The arrays they
 * hand out are the operator's own and do not outlast the next run.
 */
#include <memory>
#include <numeric>
#include <vector>

#include "VekCrvLimits.h"
#include "VekFactoryTools.h"
#include "VekFrFNurbsMultiForm.h"
#include "VekNurbsCurve.h"
#include "VekRegularCuts.h"
#include "pelmora/approximation/VekFrFApproxCurve.h"
#include "pelmora/approximation/VekRegularApproxAndCuttingCurve.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"

VekRegularApproxAndCuttingCurve::VekRegularApproxAndCuttingCurve(VekGeoFactory* factory) : VekOzmOperator(factory) {}
VEK_CLASS_RECORD(VekRegularApproxAndCuttingCurve, VekOzmOperator)

namespace {

class VekRegularApproxAndCuttingCurveImpl : public VekRegularApproxAndCuttingCurve {
 public:
  VekRegularApproxAndCuttingCurveImpl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                      const VekCurve* curve, const VekCrvLimits& limits, int patchContinuity,
                                      int cutContinuity, double tolerance)
      : VekRegularApproxAndCuttingCurve(factory),
        configuration_(configuration),
        curve_(curve),
        limits_(limits),
        wanted_(limits),
        patchContinuity_(patchContinuity),
        cutContinuity_(cutContinuity),
        tolerance_(tolerance) {}

  // Changes the range that the result is to cover; the approximation itself still runs over
  // limits_.
  void SetLimits(const VekCrvLimits& limits) override { wanted_ = limits; }
  void ForbidCutting() override { mayCut_ = false; }
  void AllowCutting() override { mayCut_ = true; }
  void GetCuts(int& count, double*& params) override {
    count = static_cast<int>(cuts_.size()), params = cuts_.empty() ? nullptr : cuts_.data();
  }
  // Null before a run and when the curve was cut; GetCurves then has the pieces.
  VekCurve* GetCurve() override { return pieces_.size() == 1 ? pieces_[0] : nullptr; }
  // Counts the cuts, not the pieces: 3 pieces give 2 and an array of 3 curves. A single piece
  // gives 0 and null, and is read by GetCurve.
  void GetCurves(int& cuts, VekCurve**& pieces) override {
    const bool isCut = pieces_.size() > 1;
    cuts = isCut ? static_cast<int>(pieces_.size()) - 1 : 0, pieces = isCut ? pieces_.data() : nullptr;
  }
  double GetDeviation() override { return deviation_; }

 protected:
  // Returns the number of pieces, so 0 is failure here, while the approximation operator used
  // below gives 0 for success.
  int RunOperator() override {
    pieces_.clear(), cuts_.clear();
    if (VekReportMissing(GetFactory(), curve_)) return 0;
    const double epsg = GetModelTolerance().Epsg();
    if (mayCut_ && !limits_.IsContaining(wanted_, epsg)) return 0;
    // Created without being run, as the options below have to be set first. The operator is freed
    // on leaving; the curve it made lives on in the factory.
    const std::unique_ptr<VekFrFApproxCurve> op(
        VekCreateFrFApproxCurve(GetFactory(), configuration_.Get(), curve_, limits_, tolerance_, 1, VekSkillUnrun));
    if (!op) return 0;
    op->SetInternalContinuity(patchContinuity_);
    op->SetDoubleInsertion();
    // Breaks may stay in the spline only when it can be cut there; otherwise the whole curve has
    // to reach patchContinuity_.
    if (mayCut_) op->SetC0Knots();
    if (op->Run() != 0) return 0;
    deviation_ = op->GetDeviation();
    VekCurve* whole = op->GetCurve();
    const VekKnotVector& knots = *whole->GetKnotVector();
    const std::vector<double> cuts =
        VekFindRegularCuts(knots, mayCut_ ? cutContinuity_ : 0, wanted_.GetLowParam(), wanted_.GetHighParam(), epsg);
    // The list includes both ends of the range. If it holds nothing else and they are the spline's
    // own ends, there is nothing to cut off and the curve is kept as it is.
    if (cuts.size() == 2 && cuts.front() == knots.GetKnots()[0] &&
        cuts.back() == knots.GetKnots()[knots.GetNumberOfArcs()]) {
      pieces_ = {whole};
      return 1;
    }
    // Three pieces need four values, hence the last index is the size less 1. The pieces are
    // curves of their own, so the whole one can be removed once they exist.
    CutOut(VekFrFNurbsMultiForm(whole, nullptr, GetModelTolerance()), cuts, 0, cuts.size() - 1);
    GetFactory()->Remove(whole);
    // Drops the two ends, which are no cuts: 0, 1, 3, 4 leaves 1 and 3.
    cuts_.assign(cuts.begin() + 1, cuts.end() - 1);
    return static_cast<int>(pieces_.size());
  }

 private:
  // By halves, so that each piece is taken out of a short curve.
  void CutOut(VekFrFNurbsMultiForm part, const std::vector<double>& cuts, size_t first, size_t last) {
    // part is a copy, so narrowing it here leaves the caller's form as it was for the other half.
    const double ends[] = {cuts[first], cuts[last]};
    part.ActiveSplit(ends, GetModelTolerance().Epsg());
    if (last - first == 1) {
      pieces_.push_back(part.ConvertToNurbsCurve(GetFactory()));
      return;
    }
    // With indices 0 to 4 the middle is 2. The lower half goes first, which puts pieces_ in the
    // order of the parameter.
    const size_t middle = std::midpoint(first, last);
    CutOut(part, cuts, first, middle), CutOut(part, cuts, middle, last);
  }

  VekConfigurationRef configuration_;
  const VekCurve* curve_;
  VekCrvLimits limits_, wanted_;
  int patchContinuity_, cutContinuity_;
  double tolerance_;
  bool mayCut_ = true;
  std::vector<VekCurve*> pieces_;
  std::vector<double> cuts_;
  double deviation_ = -1;
};

}  // namespace

VekRegularApproxAndCuttingCurve* VekCreateApproxAndCuttingCurve(VekGeoFactory* factory,
                                                                VekSoftwareConfiguration* configuration,
                                                                const VekCurve* curve, const VekCrvLimits& limits,
                                                                int patchContinuity, int cutContinuity,
                                                                double tolerance) {
  // Nothing is checked or run here; a missing factory or curve shows up as 0 from the run.
  return new VekRegularApproxAndCuttingCurveImpl(factory, configuration, curve, limits, patchContinuity, cutContinuity,
                                                 tolerance);
}
