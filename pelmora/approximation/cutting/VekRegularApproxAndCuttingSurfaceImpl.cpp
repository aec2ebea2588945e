#include <memory>
#include <vector>

#include "VekFactoryTools.h"
#include "VekFrFNurbsBipar.h"
#include "VekKnotVector.h"
#include "VekNurbsSurface.h"
#include "VekRegularCuts.h"
#include "VekSurLimits.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/approximation/VekRegularApproxAndCuttingSurface.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"

VekRegularApproxAndCuttingSurface::VekRegularApproxAndCuttingSurface(VekGeoFactory* factory)
    : VekOzmOperator(factory) {}
const VekOzmVirtualMetaClass& VekRegularApproxAndCuttingSurface::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekRegularApproxAndCuttingSurface", &VekOzmOperator::StaticMetaClass());
  return record;
}
const VekOzmVirtualMetaClass& VekRegularApproxAndCuttingSurface::GetMetaClass() const { return StaticMetaClass(); }

namespace {

class VekRegularApproxAndCuttingSurfaceImpl : public VekRegularApproxAndCuttingSurface {
 public:
  VekRegularApproxAndCuttingSurfaceImpl(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                        const VekSurface* surface, const VekSurLimits& limits, int patchContinuity,
                                        int cutContinuity, double tolerance)
      : VekRegularApproxAndCuttingSurface(factory),
        configuration_(configuration),
        surface_(surface),
        limits_(limits),
        wanted_(limits),
        patchContinuity_(patchContinuity),
        cutContinuity_(cutContinuity),
        tolerance_(tolerance) {}

  void SetLimits(const VekSurLimits& limits) override { wanted_ = limits; }
  void ForbidCutting() override { mayCut_ = false; }
  void GetCutsU(int& count, double*& params) override { GetCuts(0, count, params); }
  void GetCutsV(int& count, double*& params) override { GetCuts(1, count, params); }
  VekSurface* GetSurface() override { return pieces_.size() == 1 ? pieces_[0] : nullptr; }
  void GetSurfaces(int& cutsU, int& cutsV, VekSurface***& pieces) override {
    const bool isCut = pieces_.size() > 1;
    cutsU = isCut ? static_cast<int>(cuts_[0].size()) : 0, cutsV = isCut ? static_cast<int>(cuts_[1].size()) : 0;
    pieces = isCut ? rows_.data() : nullptr;
  }
  double GetDeviation() override { return deviation_; }
  void GetNumberOfDoubleInsertions(int& u, int& v) override { u = bridges_[0], v = bridges_[1]; }

 protected:
  int RunOperator() override {
    pieces_.clear(), rows_.clear(), cuts_[0].clear(), cuts_[1].clear();
    const std::unique_ptr<VekFrFApproxSurface> op(
        VekCreateFrFApproxSurface(GetFactory(), configuration_.Get(), surface_, limits_, tolerance_, VekSkillUnrun));
    if (!op) return 0;
    op->SetInternalContinuity(patchContinuity_, patchContinuity_);
    op->SetDoubleInsertion();
    if (mayCut_) op->SetC0Knots();
    if (op->Run() != 0) return 0;
    deviation_ = op->GetDeviation();
    op->GetNumberOfDoubleInsertions(bridges_[0], bridges_[1]);
    VekNurbsSurface* whole = op->GetResult();
    const double epsg = GetFactory()->GetToleranceObject().Epsg();
    double low[2], high[2];
    wanted_.GetExtremities(low[0], low[1], high[0], high[1]);
    std::vector<double> cuts[2];
    bool isWhole = true;
    for (int k = 0; k < 2; ++k) {
      const VekKnotVector& knots = k == 0 ? *whole->GetKnotVectorU() : *whole->GetKnotVectorV();
      cuts[k] = VekFindRegularCuts(knots, mayCut_ ? cutContinuity_ : 0, low[k], high[k], epsg);
      isWhole &= cuts[k].size() == 2 && cuts[k][0] == knots.GetKnots()[0] &&
                 cuts[k][1] == knots.GetKnots()[knots.GetNumberOfArcs()];
    }
    if (isWhole) {
      pieces_ = {whole};
      return 1;
    }
    const VekFrFNurbsBipar form(whole, nullptr, GetFactory()->GetToleranceObject());
    for (size_t i = 0; i + 1 < cuts[0].size(); ++i)
      for (size_t j = 0; j + 1 < cuts[1].size(); ++j) {
        VekFrFNurbsBipar piece(form);
        piece.ActiveSplit(&cuts[0][i], &cuts[1][j]);
        pieces_.push_back(piece.ConvertToNurbsSurface(GetFactory()));
      }
    GetFactory()->Remove(whole);
    for (int k = 0; k < 2; ++k) cuts_[k].assign(cuts[k].begin() + 1, cuts[k].end() - 1);
    for (size_t i = 0; i + 1 < cuts[0].size(); ++i) rows_.push_back(pieces_.data() + i * (cuts[1].size() - 1));
    return static_cast<int>(pieces_.size());
  }

 private:
  void GetCuts(int k, int& count, double*& params) {
    count = static_cast<int>(cuts_[k].size()), params = cuts_[k].empty() ? nullptr : cuts_[k].data();
  }

  VekConfigurationRef configuration_;
  const VekSurface* surface_;
  VekSurLimits limits_, wanted_;
  int patchContinuity_, cutContinuity_;
  double tolerance_;
  bool mayCut_ = true;
  std::vector<VekSurface*> pieces_;  // v running fastest
  std::vector<VekSurface**> rows_;
  std::vector<double> cuts_[2];
  int bridges_[2] = {0, 0};
  double deviation_ = 0;
};

}  // namespace

VekRegularApproxAndCuttingSurface* VekCreateApproxAndCuttingSurface(VekGeoFactory* factory,
                                                                    VekSoftwareConfiguration* configuration,
                                                                    const VekSurface* surface,
                                                                    const VekSurLimits& limits, int patchContinuity,
                                                                    int cutContinuity, double tolerance) {
  return new VekRegularApproxAndCuttingSurfaceImpl(factory, configuration, surface, limits, patchContinuity,
                                                   cutContinuity, tolerance);
}
