/*
 * Finds the places where a curve on a support is not smooth and tells them as parameters on the
 * edge. A run carries the limits from the edge to the curve, analyses the curve between them and
 * carries each discontinuity back. After the run, a caller steps through the cuts with Beginning,
 * Next and GetCut.
 */
#include <vector>

#include "VekCrvContAnalysis.h"
#include "VekEdgeCurve.h"
#include "VekFactoryTools.h"
#include "VekOzmContainer.h"
#include "VekPCurve.h"
#include "pelmora/blend/VekDraftCrvCutOnC1Discontinuities.h"
#include "pelmora/factories/BlendFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"

namespace {

class CutOnC1Discontinuities : public VekDraftCrvCutOnC1Discontinuities {
 public:
  // Edge and curve are borrowed by plain pointers and must outlive the operator.
  CutOnC1Discontinuities(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
                         const VekCrvLimits& limits, const VekPCurve* curve)
      : VekDraftCrvCutOnC1Discontinuities(factory),
        configuration_(configuration),
        edge_(edge),
        limits_(limits),
        curve_(curve) {}
  int GetNbOfCuts() override { return static_cast<int>(cuts_.size()); }
  void Beginning() override { next_ = 0; }
  // The count stops one behind the last cut. With two cuts the calls give true, true and false,
  // next_ rests at 3, and further calls stay false until Beginning.
  bool Next() override { return next_ <= cuts_.size() && ++next_ <= cuts_.size(); }
  // Leaves param as it was before the first Next and after the last cut.
  void GetCut(VekCrvParam& param) override {
    if (next_ >= 1 && next_ <= cuts_.size()) param = cuts_[next_ - 1];
  }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  int RunOperator() override {
    // A second run starts afresh rather than adding to the cuts of the first.
    cuts_.clear(), next_ = 0;
    if (!VekOzmC1ModelerIsActive(GetFactory())) return 0;  // curves have no kinks there
    // Finds the parameter on one curve that belongs to one on the other: from the edge to the
    // curve, or with isBack the other way.
    const auto carry = [this](const VekCrvParam& from, bool isBack) {
      VekCrvParam to;
      edge_->GetEquivalentParam(from, isBack ? static_cast<const VekCurve*>(curve_) : edge_,
                                isBack ? static_cast<const VekCurve*>(edge_) : curve_, to);
      return to;
    };
    // The limits belong to the edge, but the analysis works in parameters of the curve, so both
    // ends are carried over first.
    VekCrvContAnalysis analysis(curve_,
                                VekCrvLimits(carry(limits_.GetLow(), false), carry(limits_.GetHigh(), false), 1));
    analysis.SetOrder(2);
    analysis.Run();
    for (int i = 0; i < analysis.GetNumberOfDiscontinuities(); ++i) {
      VekCrvParam cut;
      analysis.GetDiscontinuity(i, cut);
      // The cuts stay in the order in which the analysis numbers them; nothing sorts them by their
      // place on the edge.
      cuts_.push_back(carry(cut, true));
    }
    return 0;
  }

 private:
  const VekConfigurationRef configuration_;
  const VekEdgeCurve* const edge_;
  const VekCrvLimits limits_;
  const VekPCurve* const curve_;
  std::vector<VekCrvParam> cuts_;
  size_t next_ = 0;  // cuts passed
};

}  // namespace

// Of the geometry passed, only the edge, the limits and the last curve decide the cuts. The
// operator is returned without having run.
VekDraftCrvCutOnC1Discontinuities* CreateDraftCrvCutOnC1Discontinuities(
    VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekEdgeCurve* edge,
    const VekCrvLimits& limits, const VekPCurve*, const VekLaw*, const VekLaw*, const VekMathDirection&,
    const VekPCurve* curve, double, double, short) {
  if (VekReportMissing(factory, edge, curve)) return nullptr;
  return new CutOnC1Discontinuities(factory, configuration, edge, limits, curve);
}
