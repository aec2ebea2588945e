/*
 * Joins a grid of surfaces into one NURBS surface, smooths it where asked and cuts it again where
 * the wanted continuity is not reached. RunConcatenationCheck builds the joined surface and
 * measures it. RunOperator runs that check first if it has not been run, then fills results_,
 * resultCount_ and cuts_, which GetResultingSurfaces and GetSurfaceMapping read. The remaining
 * methods dump the operator, write its input and output to a stream and compare a recorded result
 * with the present one. The loader rebuilds the operator from such a stream, so writes and reads
 * must keep the same order.
 */
#include "pelmora/approximation/VekSurfacesGridConcatenate.h"

#include <algorithm>

#include "VekFactoryTools.h"
#include "VekFrFBiparOptimiseContinuity.h"
#include "VekFrFInternalContinuity.h"
#include "VekFrFNurbsBipar.h"
#include "VekIdOf.h"
#include "VekMathConstants.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekPackedInput.h"
#include "VekReportIf.h"
#include "VekSmoothEdge.h"
#include "VekTimerOf.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekReplayLoader.h"

VEK_CLASS_RECORD(VekSurfacesGridConcatenate, VekGeoOperator)

VekSurfacesGridConcatenate::VekSurfacesGridConcatenate(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekNurbsSurface* const* surfaces, int nU, int nV,
                                                       const int* exchange, const int* invertU, const int* invertV,
                                                       const double* startU, const double* endU, const double* startV,
                                                       const double* endV)
    : VekGeoOperator(factory),
      configuration_(configuration),
      count_{nU, nV},
      tolerance_(VekToleranceOf(factory).Resolution()),
      angleTolerance_(VekCornerAngle) {
  // With an array missing cells_ stays empty, and Join then fails with 1 instead of reading
  // through null.
  if (VekReportIf(!(surfaces && exchange && invertU && invertV && startU && endU && startV && endV))) return;
  for (int k = 0; k < nU * nV; ++k)
    cells_.push_back({surfaces[k], exchange[k], invertU[k], invertV[k], {startU[k], startV[k]}, {endU[k], endV[k]}});
}
VekSurfacesGridConcatenate::~VekSurfacesGridConcatenate() = default;

const VekString* VekSurfacesGridConcatenate::GetOperatorId() { return VekIdOf<"VekSurfacesGridConcatenate">(); }
VekGeoOpTimer* VekSurfacesGridConcatenate::GetTimer() { return VekTimerOf<"VekSurfacesGridConcatenate">(); }

int VekSurfacesGridConcatenate::RunConcatenationCheck() {
  // Set before Join, so that RunOperator does not repeat a check that failed: it finds joined_
  // empty and returns 1.
  isChecked_ = true;
  if (const int failure = Join()) return failure;
  smoothDeviation_ = gap_;
  const double anyAngle[] = {0, VekPI}, noGap[] = {0, 0};
  VekFrFInternalContinuity continuity(joined_.get(), 5, 5, 0, anyAngle, noGap);
  // Only inner borders are visited: a grid of 2 x 1 has the borders 0, 1 and 2 in u and tests the
  // middle one. With a single cell nothing is tested and angle_ keeps the -1 that Join gave it.
  for (int k = 0; k < 2; ++k)
    for (size_t i = 1; i + 1 < borders_[k].size(); ++i)
      if (continuity.Run(k + 1, borders_[k][i]) != 2) angle_ = std::max(angle_, continuity.GetMaxAngle());
  // A trial run that only measures. The limit is the model size, not tolerance_, so the caller
  // learns what deformation smoothing would take; the smoothed surface itself is not fetched.
  if (order_ > 0 && !isGeometric_) {
    const std::unique_ptr<VekFrFBiparOptimiseContinuity> optimizer(
        CreateBiparOptimiseContinuity(joined_.get(), GetModelTolerance().ModelSize()));
    optimizer->SetObjective(order_);
    if (optimizer->Run() == 0) smoothDeviation_ += optimizer->GetDeformation();
  }
  return 0;
}

int VekSurfacesGridConcatenate::RunOperator() {
  results_.clear();
  if (!isChecked_)
    if (const int failure = RunConcatenationCheck()) return failure;
  // The gap between the cells is already part of the deformation, so a gap wider than the
  // tolerance cannot be accepted. Geometric continuity of order 0 is refused as well.
  if (!joined_ || tolerance_ < gap_ || (isGeometric_ && order_ == 0)) return 1;
  const VekFrFNurbsBipar* whole = joined_.get();
  std::unique_ptr<VekFrFNurbsBipar> smoothed;
  deformation_ = gap_;
  // Parametric continuity above order 0 tries the optimizer whatever optimizes_ says; for
  // geometric continuity that option decides.
  if (order_ > 0 && (optimizes_ || !isGeometric_)) {
    // Closing the gaps has used up part of the tolerance: of 0.01 with a gap of 0.004, the
    // optimizer may spend 0.006.
    const std::unique_ptr<VekFrFBiparOptimiseContinuity> optimizer(
        CreateBiparOptimiseContinuity(joined_.get(), tolerance_ - gap_));
    optimizer->SetObjective(order_);
    if (optimizer->Run() == 0) {  // else what breaks is cut
      // smoothed owns the new surface and whole only points to it, so smoothed must live until the
      // knots have been read below.
      smoothed.reset(optimizer->GetResult());
      deformation_ += optimizer->GetDeformation();
      whole = smoothed.get();
    }
  }
  // Slightly wider than the tolerance, so that rounding does not cut a join whose angle is right
  // at the limit.
  const double angle = 1.001 * angleTolerance_ + GetModelTolerance().AngleEpsilon();
  const double none[] = {0, 0}, geometric[] = {0, angle};
  const int order = isGeometric_ ? 0 : order_;
  VekFrFNurbsBipar** pieces = nullptr;
  int* cuts[2] = {};
  // C2 passes the orders 2 and 2 and no angles. G1 passes the orders 0 and 0 with the angle in the
  // first array, G2 the same with the angle in the second. The arrays that come back in pieces and
  // cuts are deleted here.
  if (const int failure = whole->ConvertToContinuousNurbsBipares(
          order, order, isGeometric_ ? 2 : 0, 0, 0, isGeometric_ && order_ == 1 ? geometric : none,
          isGeometric_ && order_ == 2 ? geometric : none, 0, pieces, resultCount_[0], resultCount_[1], cuts[0],
          cuts[1]))
    return failure;
  for (int k = 0; k < 2; ++k) {
    cuts_[k].clear();
    // A cut is the rank of a knot counted from 1, hence the - 1. Three pieces have two cuts. They
    // are kept as parameters because GetSurfaceMapping compares them with places between borders_.
    for (int i = 0; i + 1 < resultCount_[k]; ++i)
      cuts_[k].push_back(whole->GetData().GetKnots(k + 1).GetKnots()[cuts[k][i] - 1]);
    delete[] cuts[k];
  }
  for (int k = 0; k < resultCount_[0] * resultCount_[1]; ++k) {
    const std::unique_ptr<VekFrFNurbsBipar> piece(pieces[k]);
    results_.push_back(piece->ConvertToNurbsSurface(GetFactory()));
  }
  delete[] pieces;
  return 0;
}

// The array belongs to results_ and holds until the next run changes it. The counts are tested
// through results_ because a failed run clears that list but may leave old values in resultCount_.
void VekSurfacesGridConcatenate::GetResultingSurfaces(VekNurbsSurface**& surfaces, int& nU, int& nV) {
  surfaces = results_.empty() ? nullptr : results_.data();
  nU = results_.empty() ? 0 : resultCount_[0], nV = results_.empty() ? 0 : resultCount_[1];
}

int VekSurfacesGridConcatenate::GetSurfaceMapping(int i, int j, int& pieceU, int& pieceV,
                                                  VekMathTransformation2D& map) const {
  // Returns 1 for a cell outside the grid and also as long as there is no result to map to.
  if (i < 0 || j < 0 || i >= count_[0] || j >= count_[1] || results_.empty()) return 1;
  const Cell& cell = cells_[Rank(0, i, j)];
  const int at[] = {i, j};
  int piece[2];
  // Joined coordinate k runs along the cell's own coordinate c.
  double c[6] = {0, 0, 0, 0, 0, 0};
  for (int k = 0; k < 2; ++k) {
    const double low = borders_[k][at[k]], high = borders_[k][at[k] + 1];
    // The middle of the cell is looked up because its ends may coincide with cuts. With cuts at 2
    // and 5, a cell from 2 to 5 has its middle at 3.5 and lies in piece 1, counted from 0.
    piece[k] =
        static_cast<int>(std::upper_bound(cuts_[k].begin(), cuts_[k].end(), (low + high) / 2) - cuts_[k].begin());
    const int own = cell.exchange ? 1 - k : k;
    const bool isReversed = own == 0 ? cell.invertU : cell.invertV;
    // Own parameters 0 to 2 on joined 4 to 5 give the slope 0.5 and the offset 4. Reversed, they
    // give -0.5 and 5, so that own 2 lands on 4.
    const double slope = (high - low) / (cell.high[own] - cell.low[own]) * (isReversed ? -1 : 1);
    c[2 * own + k] = slope;
    c[4 + k] = (isReversed ? high : low) - slope * cell.low[own];
  }
  pieceU = piece[0], pieceV = piece[1];
  map.SetCoef(c);
  return 0;
}

// --- Record, replay and dumps

void VekSurfacesGridConcatenate::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "Grid " << count_[0] << " x " << count_[1] << "\ncontinuite objectif : " << (isGeometric_ ? "G" : "C")
      << order_ << "\nDeformationTolerance = " << tolerance_ << "\nGTolerance = " << angleTolerance_ << "\n";
}
static void DumpCounts(VekOzmOutput& out, int nU, int nV) {
  out << " nombre de surfaces solutions en U : " << nU << "\n nombre de surfaces solutions en V : " << nV << "\n";
}
void VekSurfacesGridConcatenate::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  // Reads the two counts that WriteOutput puts first; the surfaces behind them are not needed
  // here.
  const int nU = stream.Read<int>();
  const int nV = stream.Read<int>();
  DumpCounts(out, nU, nV);
}
void VekSurfacesGridConcatenate::DumpOutput(VekOzmOutput& out) { DumpCounts(out, resultCount_[0], resultCount_[1]); }

void VekSurfacesGridConcatenate::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(count_[0], "");
  stream.WriteLong(count_[1], "");
  VekGeometryPack pack(configuration_.Get(), nullptr);
  // All surfaces go into one pack ahead of the flags and ends, and the loader fetches them back
  // one per cell in this order.
  for (const Cell& cell : cells_) pack.AddSurface(cell.surface);
  pack.Stream(stream);
  for (const Cell& cell : cells_) {
    for (const int flag : {cell.exchange, cell.invertU, cell.invertV}) stream.WriteLong(flag, "");
    // Low u, high u, low v, high v: the order in which the constructor takes its four arrays of
    // ends.
    const double ends[] = {cell.low[0], cell.high[0], cell.low[1], cell.high[1]};
    stream.WriteDouble(ends, 4, "");
  }
  for (const int option : {order_, int{isGeometric_}, int{keepsLengths_}, int{optimizes_}})
    stream.WriteLong(option, "");
  stream.WriteDouble(tolerance_, "");
  stream.WriteDouble(angleTolerance_, "");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSurfacesGridConcatenate(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* const configuration = VekExtOzmReplay::UnStreamConfig(stream);
  const int nU = stream.Read<int>();
  const int nV = stream.Read<int>();
  VekPackedInput input(stream, configuration);
  const int count = input.pack.GetNumberOfSurfaces();
  // The counts were written apart from the pack, so they must agree with it before they serve to
  // index the arrays.
  if (VekReportIf(!input.factory || count < 1 || count != nU * nV)) return nullptr;
  const double ratio = input.GetRatio();
  std::vector<VekNurbsSurface*> surfaces;
  std::vector<int> flags[3];
  std::vector<double> ends[4];
  for (int k = 0; k < count; ++k) {
    surfaces.push_back(static_cast<VekNurbsSurface*>(input.pack.GetSurface()));
    for (auto& list : flags) stream.ReadLong(list.emplace_back());
    double four[4];
    stream.ReadDouble(four, 4);
    // Ends and the deformation tolerance are multiplied by the ratio of the input; the angle is
    // passed on as it was read.
    for (int c = 0; c < 4; ++c) ends[c].push_back(four[c] * ratio);
  }
  // The constructor copies the entries into cells_, so these local arrays may go afterwards.
  auto op = std::make_unique<VekSurfacesGridConcatenate>(
      input.factory, configuration, surfaces.data(), nU, nV, flags[0].data(), flags[1].data(), flags[2].data(),
      ends[0].data(), ends[1].data(), ends[2].data(), ends[3].data());
  int options[4];
  for (int& option : options) stream.ReadLong(option);
  const double tolerance = stream.Read<double>();
  const double angle = stream.Read<double>();
  op->SetObjectiveContinuity(options[0]);
  op->SetKindOfContinuity(options[1]);
  // These two setters take no value, so each is called only where the recorded option calls for
  // it.
  if (options[2]) op->SetNoReparametrization();
  if (!options[3]) op->MakeNoShapeOptimization();
  op->SetGlobalDeformationTolerance(tolerance * ratio);
  op->SetGTolerance(angle);
  return input.HandOver(std::move(op));
}
static const VekReplayLoader loader("VekSurfacesGridConcatenate", &VekLoadVekSurfacesGridConcatenate, 1);

void VekSurfacesGridConcatenate::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(resultCount_[0], "");
  stream.WriteLong(resultCount_[1], "");
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (const VekNurbsSurface* surface : results_) pack.AddSurface(surface);
  pack.Stream(stream);
}
uchar VekSurfacesGridConcatenate::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  const int nU = stream.Read<int>();
  const int nV = stream.Read<int>();
  // Different counts settle the matter before any geometry is read. Otherwise the surfaces are
  // compared in the order of results_, as they were written.
  if (nU != resultCount_[0] || nV != resultCount_[1]) {
    out << " nombre de surfaces solutions different\n";
    return 0;
  }
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  for (const VekNurbsSurface* surface : results_) present.AddSurface(surface);
  return present.Compare(&recorded, &out) == VekCheckOK;
}
