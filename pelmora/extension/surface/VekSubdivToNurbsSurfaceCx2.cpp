/*
 * Converts a subdivision surface to a single NURBS surface by joining its grid of patches.
 * RunOperator fetches the patches, turns them to common directions, gives them common knots and
 * copies their control points into one net, in which neighbours share a border row. Unless the
 * caller keeps the joined parameters, the result is then mapped to the limits of the input
 * surface. Options must be set before the run, and results are fetched after it.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "VekFactoryTools.h"
#include "VekFrFHomogenization.h"
#include "VekFrFNurbsBipar.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekSubdivSurface.h"
#include "VekTolerance.h"
#include "pelmora/extension/VekSubdivToNurbsSurface.h"
#include "pelmora/factories/ExtensionFactories.h"
#include "pelmora/framework/VekConfigurationRef.h"

VekSubdivToNurbsSurface::VekSubdivToNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration*, const VekSurface*)
    : VekGeoOperator(factory) {}
VEK_CLASS_RECORD(VekSubdivToNurbsSurface, VekGeoOperator)

namespace {

// The same knots for `count` patches one after the other, met at their borders.
VekKnotVector Repeat(const VekKnotVector& one, int count) {
  // Knot values restart from 0 and run on from patch to patch. Inner borders get multiplicity
  // equal to the degree, the two ends one more. Two patches of degree 3 on 0 to 1 give knots 0, 1,
  // 2 with multiplicities 4, 3, 4, hence 7 control points. GetKnots counts from 0 but
  // GetKnotMultiplicity from 1.
  const int degree = one.GetDegree();
  const double start = one.GetKnots()[0], length = one.GetKnots()[one.GetNumberOfArcs()] - start;
  std::vector<double> values{0};
  std::vector<int> multiplicities{degree + 1};
  for (int patch = 0; patch < count; ++patch)
    for (int k = 1; k < one.GetNumberOfKnots(); ++k) {
      const bool isBorder = k == one.GetNumberOfKnots() - 1;
      values.push_back(isBorder ? (patch + 1) * length : patch * length + one.GetKnots()[k] - start);
      multiplicities.push_back(!isBorder ? one.GetKnotMultiplicity(k + 1) : patch == count - 1 ? degree + 1 : degree);
    }
  VekKnotVector knots(degree);
  knots.SetNonUniformKnotVector(degree, static_cast<int>(values.size()), values.data(), multiplicities.data());
  return knots;
}

class VekSubdivToNurbsSurfaceCx2 : public VekSubdivToNurbsSurface {
 public:
  VekSubdivToNurbsSurfaceCx2(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekSurface* surface)
      : VekSubdivToNurbsSurface(factory, configuration, surface), configuration_(configuration), surface_(surface) {}
  // Ownership passes to the caller and result_ becomes null, so a second call gives null, and so
  // does a later GetNurbsSurface. Call that one first when both are needed.
  VekMathNurbsBipar* GetNurbsBipar() override { return result_.release(); }
  VekNurbsSurface* GetNurbsSurface() override {
    return result_ ? result_->ConvertToNurbsSurface(GetFactory()) : nullptr;
  }
  void GetNumberOfPatches(int& alongU, int& alongV) override { alongU = counts_[0], alongV = counts_[1]; }
  // Read during the run only, so a later change has no effect on a result already made.
  void SetKeepParameterization(bool keep) override { keepsOwn_ = keep; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }

 protected:
  // Returns 0 on success, 1 when the patches cannot be given common knots, and 2 when the input is
  // absent or not a subdivision surface.
  int RunOperator() override {
    if (!VekIsGiven(surface_) || !surface_->IsATypeOf(VekSubdivSurface::kType)) return 2;
    const VekTolerance& lengths = GetModelTolerance();
    VekMathNurbsBipar** patches = nullptr;
    int* orientation = nullptr;
    // The two arrays and the patches in them become the operator's to free: each patch goes into a
    // unique_ptr in the loop, the arrays are deleted after it.
    static_cast<const VekSubdivSurface*>(surface_)->CreatePatchGrid(configuration_.Get(), counts_[0], counts_[1],
                                                                    patches, orientation);
    std::vector<std::unique_ptr<VekFrFNurbsBipar>> cells;  // u running fastest
    std::vector<VekFrFNurbsBipar*> all;
    for (int k = 0; k < counts_[0] * counts_[1]; ++k) {
      const std::unique_ptr<VekMathNurbsBipar> patch(patches[k]);
      // Code 0 swaps u and v, 1 reverses v, 2 reverses both and swaps them, 3 reverses u. The join
      // below relies on all patches running the same way as the grid.
      if (orientation[k] == 1) patch->InvertV();
      if (orientation[k] == 2 || orientation[k] == 3) patch->InvertU();
      if (orientation[k] == 2) patch->InvertV();
      if (orientation[k] == 0 || orientation[k] == 2) patch->ExchangeUV();
      cells.push_back(std::make_unique<VekFrFNurbsBipar>(patch->GetData(), lengths));
      all.push_back(cells.back().get());
    }
    delete[] patches;
    delete[] orientation;
    // Both directions must succeed, because the join takes the knots and the control point counts
    // from the first cell alone.
    for (const int direction : {1, 2})
      if (VekFrFHomogenization(all.data(), static_cast<int>(all.size()), direction, VekSkillRunNow).Compute() != 0)
        return 1;

    VekNurbsBiparData joined;
    const VekNurbsBiparData& first = cells[0]->GetData();
    joined.u = Repeat(first.u, counts_[0]), joined.v = Repeat(first.v, counts_[1]);
    const int nU = joined.u.GetNumberOfControlPoints(), nV = joined.v.GetNumberOfControlPoints();
    joined.points.resize(static_cast<size_t>(nU) * nV * 3);
    const bool isRational = std::any_of(all.begin(), all.end(), [](const auto* cell) { return cell->IsRational(); });
    // One rational patch makes the whole net rational; points from the other patches keep the
    // weight 1 set here.
    if (isRational) joined.weights.assign(static_cast<size_t>(nU) * nV, 1);
    // One less than the point count, so that neighbours overlap in their border row. With 4 points
    // per patch the step is 3, and row 0 of the second patch lands on row 3 of the first and
    // overwrites its points.
    const int stepU = first.GetCountU() - 1, stepV = first.GetCountV() - 1;
    for (int j = 0; j < counts_[1]; ++j)
      for (int i = 0; i < counts_[0]; ++i) {
        const VekNurbsBiparData& cell = cells[static_cast<size_t>(j) * counts_[0] + i]->GetData();
        for (int p = 0; p <= stepU; ++p)
          for (int q = 0; q <= stepV; ++q) {
            // Points run fastest in v, unlike the cells, which run fastest in u. With nV 7 and
            // steps of 3, point p 2, q 1 of cell i 1, j 1 goes from index 9 to (3 + 2) * 7 + 3 + 1
            // = 39.
            const size_t from = static_cast<size_t>(p) * (stepV + 1) + q,
                         to = static_cast<size_t>(i * stepU + p) * nV + j * stepV + q;
            std::copy_n(&cell.points[3 * from], 3, &joined.points[3 * to]);
            if (cell.IsRational()) joined.weights[to] = cell.weights[from];
          }
      }
    result_ = std::make_unique<VekMathNurbsBipar>(std::move(joined), lengths);
    if (!keepsOwn_) {
      double low[2], high[2];
      surface_->GetMaxLimits().GetExtremities(low[0], low[1], high[0], high[1]);
      const VekNurbsBiparData& data = result_->GetData();
      const auto stretch = [&](int k, const VekKnotVector& knots) {
        // Dividing by the last knot alone is enough because Repeat starts at 0. Joined knots from
        // 0 to 3 and limits 2 to 8 give a stretch of 2, followed by a shift of 2.
        return (high[k] - low[k]) / knots.GetKnots()[knots.GetNumberOfArcs()];
      };
      result_->ChangeParametricSpaceU(stretch(0, data.u), low[0]);
      result_->ChangeParametricSpaceV(stretch(1, data.v), low[1]);
    }
    return 0;
  }

 private:
  VekConfigurationRef configuration_;
  // Not owned, so the surface must stay alive until the run is over.
  const VekSurface* surface_;
  bool keepsOwn_ = false;
  int counts_[2] = {0, 0};
  std::unique_ptr<VekMathNurbsBipar> result_;
};

}  // namespace

// The caller owns the returned operator.
VekSubdivToNurbsSurface* VekCreateSubdivToNurbsSurface(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       const VekSurface* surface) {
  return new VekSubdivToNurbsSurfaceCx2(factory, configuration, surface);
}
