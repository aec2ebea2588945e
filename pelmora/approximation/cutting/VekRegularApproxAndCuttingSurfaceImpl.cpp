/*
 * Approximates a surface by NURBS patches and splits them into a regular grid of pieces where the
 * result is less smooth than asked. The limits are first divided at the gaps of the input, and
 * every part is approximated by itself. The knots of all parts are then pooled into one list of
 * cuts for each direction, so that a cut runs through the whole grid. Pieces outside the wanted
 * range are dropped, while those on its border stay whole. The getters read what the last run left
 * and hand out pointers into the operator's own vectors, which a new run makes stale.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "VekFactoryTools.h"
#include "VekFrFNurbsBipar.h"
#include "VekKnotVector.h"
#include "VekNurbsSurface.h"
#include "VekRegularCuts.h"
#include "VekSurLimits.h"
#include "VekSurfaceFeatures.h"
#include "pelmora/approximation/VekFrFApproxSurface.h"
#include "pelmora/approximation/VekRegularApproxAndCuttingSurface.h"
#include "pelmora/factories/ApproximationFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"

VekRegularApproxAndCuttingSurface::VekRegularApproxAndCuttingSurface(VekGeoFactory* factory)
    : VekOzmOperator(factory) {}
VEK_CLASS_RECORD(VekRegularApproxAndCuttingSurface, VekOzmOperator)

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

  // Only selects the pieces to return: the approximation still covers limits_, and a piece that
  // reaches over the border of the wanted range is not trimmed to it.
  void SetLimits(const VekSurLimits& limits) override { wanted_ = limits; }
  void ForbidCutting() override { mayCut_ = false; }
  void GetCutsU(int& count, double*& params) override { GetCuts(0, count, params); }
  void GetCutsV(int& count, double*& params) override { GetCuts(1, count, params); }
  // Null after a failed run, but also when there are several pieces; those come from GetSurfaces,
  // which in turn reports nothing for a single one.
  VekSurface* GetSurface() override { return pieces_.size() == 1 ? pieces_[0] : nullptr; }
  void GetSurfaces(int& cutsU, int& cutsV, VekSurface***& pieces) override {
    const bool isCut = pieces_.size() > 1;
    cutsU = isCut ? static_cast<int>(cuts_[0].size()) : 0, cutsV = isCut ? static_cast<int>(cuts_[1].size()) : 0;
    pieces = isCut ? rows_.data() : nullptr;
  }
  double GetDeviation() override { return deviation_; }
  void GetNumberOfDoubleInsertions(int& u, int& v) override { u = bridges_[0], v = bridges_[1]; }

 protected:
  // Returns the number of pieces, or 0 when the input is refused or the approximation of any part
  // fails.
  int RunOperator() override {
    pieces_.clear(), rows_.clear(), cuts_[0].clear(), cuts_[1].clear();
    deviation_ = 0, bridges_[0] = bridges_[1] = 0;
    if (VekReportMissing(GetFactory(), surface_)) return 0;
    const double epsg = GetModelTolerance().Epsg();
    if (mayCut_ && !limits_.IsContaining(wanted_, epsg)) return 0;
    double low[2], high[2];
    limits_.GetExtremities(low[0], low[1], high[0], high[1]);
    std::vector<double> bounds[2] = {{low[0]}, {low[1]}}, cuts[2];  // a surface with gaps is several ones
    // With u limits 0 to 10 and a gap at u = 4, bounds[0] becomes {0, 4, 10}: two parts,
    // approximated separately.
    for (const VekCrease& gap : VekSurfaceFeatures(*surface_, limits_).FindGaps()) bounds[gap.k].push_back(gap.value);
    for (int k = 0; k < 2; ++k) {
      bounds[k].push_back(high[k]);
      // Each gap adds a form, and several forms can't be one surface, so this gives up before any
      // costly approximation.
      if (!mayCut_ && bounds[k].size() > 2) return 0;
    }
    std::vector<std::unique_ptr<VekFrFNurbsBipar>> forms;
    VekNurbsSurface* made = nullptr;
    for (size_t i = 0; i + 1 < bounds[0].size(); ++i)
      for (size_t j = 0; j + 1 < bounds[1].size(); ++j) {
        // Only the latest surface stays in the factory, in case it is the whole result; the
        // earlier ones live on as forms. Removing it before the next attempt leaves nothing behind
        // if that one fails.
        if (made) GetFactory()->Remove(made);
        made = Approximate(VekSurLimits(bounds[0][i], bounds[1][j], bounds[0][i + 1], bounds[1][j + 1],
                                        surface_->GetParamReference()));
        if (!made) return 0;
        forms.push_back(std::make_unique<VekFrFNurbsBipar>(made, nullptr, GetModelTolerance()));
        // Here low and high are still those of limits_. Continuity 0 is asked for when cutting is
        // forbidden: an inner knot of multiplicity 5 at degree 5 then makes no cut.
        for (int k = 0; k < 2; ++k)
          for (const double cut : VekFindRegularCuts(k == 0 ? *made->GetKnotVectorU() : *made->GetKnotVectorV(),
                                                     mayCut_ ? cutContinuity_ : 0, low[k], high[k], epsg))
            cuts[k].push_back(cut);
      }
    // From here on low and high are the wanted range, which decides what is trimmed.
    wanted_.GetExtremities(low[0], low[1], high[0], high[1]);
    bool isWhole = forms.size() == 1;
    for (int k = 0; k < 2; ++k) {
      std::sort(cuts[k].begin(), cuts[k].end());
      // Adjacent forms both report their common border, and cuts closer than epsg would give
      // slivers; the lowest of such a group stays.
      cuts[k].erase(std::unique(cuts[k].begin(), cuts[k].end(), [&](double a, double b) { return b - a < epsg; }),
                    cuts[k].end());
      const double first = cuts[k].front(), last = cuts[k].back();
      VekTrimRegularCuts(cuts[k], low[k], high[k], epsg);
      // Two cuts alone do not prove that nothing was dropped: cuts 0, 5, 10 with a wanted range of
      // 6 to 10 shrink to 5, 10, and the surface must still be split.
      isWhole &= cuts[k].size() == 2 && cuts[k].front() == first && cuts[k].back() == last;
    }
    if (isWhole) {
      pieces_ = {made};
      return 1;
    }
    GetFactory()->Remove(made);
    // Row i of the pieces begins at cut i. The first row of each form, and the end of the last one.
    std::vector<size_t> starts[2];
    for (int k = 0; k < 2; ++k) {
      starts[k].push_back(0);
      // Finds the first piece whose middle lies beyond the gap: for cuts 0, 1, 2, 3 and a gap at 2
      // the middles are 0.5, 1.5, 2.5, which gives 2. Middles still work when merging has moved
      // the cut slightly off the gap. The search stops before the last cut, which has no successor
      // to read.
      for (size_t i = 1; i + 1 < bounds[k].size(); ++i)
        starts[k].push_back(
            std::partition_point(cuts[k].begin(), cuts[k].end() - 1,
                                 [&](const double& cut) { return (cut + (&cut)[1]) / 2 < bounds[k][i]; }) -
            cuts[k].begin());
      starts[k].push_back(cuts[k].size() - 1);
    }
    const size_t rowSize = cuts[1].size() - 1;
    pieces_.resize((cuts[0].size() - 1) * rowSize);
    for (size_t i = 0; i + 1 < starts[0].size(); ++i)
      for (size_t j = 0; j + 1 < starts[1].size(); ++j) {
        const size_t from[] = {starts[0][i], starts[1][j]}, to[] = {starts[0][i + 1], starts[1][j + 1]};
        // All pieces of this form were trimmed away.
        if (from[0] == to[0] || from[1] == to[1]) continue;
        VekFrFNurbsBipar& form = *forms[i * (bounds[1].size() - 1) + j];
        const double ends[2][2] = {{cuts[0][from[0]], cuts[0][to[0]]}, {cuts[1][from[1]], cuts[1][to[1]]}};
        form.ActiveSplit(ends[0], ends[1]);
        // Passes only the cuts strictly between the ends, one fewer than there are pieces. The
        // array and the pieces in it are freed separately: the array here, the pieces by the
        // returned vector.
        const auto explode = [&](const VekMathNurbsBipar& whole, int k) {
          const int count = static_cast<int>(to[k] - from[k]);
          const std::unique_ptr<VekMathNurbsBipar*[]> parts(whole.Explode(&cuts[k][from[k]] + 1, count - 1, k + 1));
          return std::vector<std::unique_ptr<VekMathNurbsBipar>>(parts.get(), parts.get() + count);
        };
        // With rows of 3 pieces, a form that starts at row 2, column 1 writes from index 7 on.
        VekSurface** row = pieces_.data() + from[0] * rowSize + from[1];
        for (const auto& strip : explode(form, 0)) {
          VekSurface** piece = row;
          for (const auto& part : explode(*strip, 1)) *piece++ = part->ConvertToNurbsSurface(GetFactory());
          row += rowSize;
        }
      }
    for (int k = 0; k < 2; ++k) cuts_[k].assign(cuts[k].begin() + 1, cuts[k].end() - 1);
    // The rows point into pieces_, which must not be resized after this.
    for (size_t i = 0; i + 1 < cuts[0].size(); ++i) rows_.push_back(pieces_.data() + i * (cuts[1].size() - 1));
    return static_cast<int>(pieces_.size());
  }

 private:
  // Approximates one part and adds to the totals of the run: the largest deviation, and the sum of
  // the double insertions. The surface is used after the operator is gone, so it must belong to
  // the factory.
  VekNurbsSurface* Approximate(const VekSurLimits& limits) {
    const std::unique_ptr<VekFrFApproxSurface> op(
        VekCreateFrFApproxSurface(GetFactory(), configuration_.Get(), surface_, limits, tolerance_, VekSkillUnrun));
    if (!op) return nullptr;
    op->SetInternalContinuity(patchContinuity_, patchContinuity_);
    op->SetDoubleInsertion();
    // Without cutting, such knots would stay as creases inside the single result.
    if (mayCut_) op->SetC0Knots();
    if (op->Run() != 0) return nullptr;
    deviation_ = std::max(deviation_, op->GetDeviation());
    int u, v;
    op->GetNumberOfDoubleInsertions(u, v);
    bridges_[0] += u, bridges_[1] += v;
    return op->GetResult();
  }
  void GetCuts(int k, int& count, double*& params) {
    count = static_cast<int>(cuts_[k].size()), params = cuts_[k].empty() ? nullptr : cuts_[k].data();
  }

  VekConfigurationRef configuration_;
  // Not owned; it is read in every run and must live until the last one.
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
