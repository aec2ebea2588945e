#include "pelmora/approximation/VekSurfacesGridConcatenate.h"

#include <algorithm>
#include <cmath>

#include "VekFactoryTools.h"
#include "VekFrFBiparOptimiseContinuity.h"
#include "VekFrFHomogenization.h"
#include "VekFrFInternalContinuity.h"
#include "VekFrFNurbsBipar.h"
#include "VekGeoOpTimer.h"
#include "VekMathBox.h"
#include "VekMathConstants.h"
#include "VekMathTransformation2D.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsSurface.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekToleranceOf.h"
#include "pelmora/framework/VekGeoOpDebug.h"
#include "pelmora/framework/VekGeoQBRScaleManager.h"
#include "pelmora/framework/VekGeometryPack.h"
#include "pelmora/framework/VekMakeRecordable.h"
#include "pelmora/framework/VekReplayLoader.h"

const VekOzmVirtualMetaClass& VekSurfacesGridConcatenate::StaticMetaClass() {
  static const VekOzmVirtualMetaClass record("VekSurfacesGridConcatenate", &VekGeoOperator::StaticMetaClass());
  return record;
}
const VekOzmVirtualMetaClass& VekSurfacesGridConcatenate::GetMetaClass() const { return StaticMetaClass(); }

using Cells = std::vector<std::unique_ptr<VekFrFNurbsBipar>>;

VekSurfacesGridConcatenate::VekSurfacesGridConcatenate(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                                                       VekNurbsSurface* const* surfaces, int nU, int nV,
                                                       const int* exchange, const int* invertU, const int* invertV,
                                                       const double* startU, const double* endU, const double* startV,
                                                       const double* endV)
    : VekGeoOperator(factory),
      configuration_(configuration),
      count_{nU, nV},
      tolerance_(VekToleranceOf(factory).Resolution()),
      angleTolerance_(VekPI / 360) {
  for (int k = 0; k < nU * nV; ++k)
    cells_.push_back({surfaces[k], exchange[k], invertU[k], invertV[k], {startU[k], startV[k]}, {endU[k], endV[k]}});
}
VekSurfacesGridConcatenate::~VekSurfacesGridConcatenate() = default;

const VekString* VekSurfacesGridConcatenate::GetOperatorId() {
  static const VekString id("VekSurfacesGridConcatenate");
  return &id;
}
VekGeoOpTimer* VekSurfacesGridConcatenate::GetTimer() {
  static VekGeoOpTimer timer("VekSurfacesGridConcatenate");
  return &timer;
}

int VekSurfacesGridConcatenate::RunConcatenationCheck() {
  isChecked_ = true;
  if (const int failure = Join()) return failure;
  smoothDeviation_ = gap_;
  const double anyAngle[] = {0, VekPI}, noGap[] = {0, 0};
  VekFrFInternalContinuity continuity(joined_.get(), 5, 5, 0, anyAngle, noGap);
  for (int k = 0; k < 2; ++k)
    for (size_t i = 1; i + 1 < borders_[k].size(); ++i)
      if (continuity.Run(k + 1, borders_[k][i]) != 2) angle_ = std::max(angle_, continuity.GetMaxAngle());
  if (order_ > 0 && !isGeometric_) {
    const std::unique_ptr<VekFrFBiparOptimiseContinuity> optimizer(
        CreateBiparOptimiseContinuity(joined_.get(), GetModelTolerance().ModelSize()));
    optimizer->SetObjective(order_);
    if (optimizer->Run() == 0) smoothDeviation_ += optimizer->GetDeformation();
  }
  return 0;
}

int VekSurfacesGridConcatenate::Join() {
  joined_.reset();
  gap_ = angle_ = smoothDeviation_ = -1;
  const VekTolerance& lengths = GetModelTolerance();
  if (cells_.empty() || count_[0] < 1 || count_[1] < 1) return 1;
  Cells cells;
  for (const Cell& cell : cells_) {
    if (!VekIsGiven(cell.surface)) return 1;
    auto form = std::make_unique<VekFrFNurbsBipar>(cell.surface, nullptr, lengths);
    double ends[2][2];
    for (int k = 0; k < 2; ++k) {
      const VekKnotVector& knots = form->GetData().GetKnots(k + 1);
      ends[k][0] = cell.low[k], ends[k][1] = cell.high[k];
      for (double& end : ends[k]) {
        end = std::clamp(end, knots.GetKnots()[0], knots.GetKnots()[knots.GetNumberOfArcs()]);
        for (int i = 0; i < knots.GetNumberOfKnots(); ++i)
          if (std::fabs(end - knots.GetKnots()[i]) < lengths.Epsg()) end = knots.GetKnots()[i];
      }
      if (ends[k][1] - ends[k][0] < lengths.Epsg()) return 1;
    }
    form->ActiveSplit(ends[0], ends[1]);
    if (cell.invertU) form->InvertU();
    if (cell.invertV) form->InvertV();
    if (cell.exchange) form->ExchangeUV();
    cells.push_back(std::move(form));
  }

  // The same knots along u down a column, along v through a row.
  std::vector<double> widths[2];
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i < count_[k]; ++i) {
      std::vector<VekFrFNurbsBipar*> line;
      for (int j = 0; j < count_[1 - k]; ++j) line.push_back(cells[k == 0 ? Rank(i, j) : Rank(j, i)].get());
      if (VekFrFHomogenization(line.data(), count_[1 - k], k + 1, VekSkillRunNow).Compute() != 0) return 1;
      const VekKnotVector& knots = line[0]->GetData().GetKnots(k + 1);
      widths[k].push_back(knots.GetKnots()[knots.GetNumberOfArcs()] - knots.GetKnots()[0]);
    }
  int degrees[2] = {1, 1};
  for (const auto& cell : cells)
    for (int k = 0; k < 2; ++k) degrees[k] = std::max(degrees[k], cell->GetData().GetKnots(k + 1).GetDegree());
  for (const auto& cell : cells)
    for (int k = 0; k < 2; ++k)
      if (const int missing = degrees[k] - cell->GetData().GetKnots(k + 1).GetDegree(); missing > 0)
        cell->IncreaseDegree(missing, k + 1);
  gap_ = MeasureGaps(cells);

  // How fast a cell runs through its borders decides its share: derivatives then agree at smooth joins.
  const auto measureSpeed = [&](int k, int i, bool atEnd) {
    double speed = 0;
    for (int j = 0; j < count_[1 - k]; ++j) {
      const VekNurbsBiparData& data = cells[k == 0 ? Rank(i, j) : Rank(j, i)]->GetData();
      const VekKnotVector& knots = data.GetKnots(k + 1);
      const int n = k == 0 ? data.GetCountU() : data.GetCountV(), m = k == 0 ? data.GetCountV() : data.GetCountU();
      const int last = knots.GetNumberOfArcs();
      const double span =
          atEnd ? knots.GetKnots()[last] - knots.GetKnots()[last - 1] : knots.GetKnots()[1] - knots.GetKnots()[0];
      const auto at = [&](int p, int q) {
        const double* x = &data.points[3 * (k == 0 ? static_cast<size_t>(p) * m + q : static_cast<size_t>(q) * n + p)];
        return VekMathPoint(x[0], x[1], x[2]);
      };
      for (int q = 0; q < m; ++q)
        speed += at(atEnd ? n - 1 : 0, q).DistanceTo(at(atEnd ? n - 2 : 1, q)) * knots.GetDegree() / span / m;
    }
    return speed;
  };
  for (int k = 0; k < 2; ++k) {
    borders_[k] = {0};
    double factor = 1;
    for (int i = 0; i < count_[k]; ++i) {
      if (i > 0 && !keepsLengths_) {
        const double before = measureSpeed(k, i - 1, true) / factor, after = measureSpeed(k, i, false);
        factor = before > 0 && after > 0 ? after / before : 1;
      }
      borders_[k].push_back(borders_[k].back() + widths[k][i] * factor);
    }
  }

  VekNurbsBiparData joined;
  std::vector<int> starts[2];
  for (int k = 0; k < 2; ++k) {
    std::vector<double> values{0};
    std::vector<int> multiplicities{degrees[k] + 1};
    int poles = 0;
    for (int i = 0; i < count_[k]; ++i) {
      const VekKnotVector& own = cells[k == 0 ? Rank(i, 0) : Rank(0, i)]->GetData().GetKnots(k + 1);
      starts[k].push_back(poles);
      poles += own.GetNumberOfControlPoints() - 1;
      const double from = own.GetKnots()[0], scale = (borders_[k][i + 1] - borders_[k][i]) / widths[k][i];
      for (int rank = 1; rank < own.GetNumberOfKnots(); ++rank) {
        const bool isBorder = rank == own.GetNumberOfKnots() - 1;
        values.push_back(isBorder ? borders_[k][i + 1] : borders_[k][i] + (own.GetKnots()[rank] - from) * scale);
        multiplicities.push_back(!isBorder            ? own.GetKnotMultiplicity(rank + 1)
                                 : i == count_[k] - 1 ? degrees[k] + 1
                                                      : degrees[k]);
      }
    }
    joined.GetKnots(k + 1).SetNonUniformKnotVector(degrees[k], static_cast<int>(values.size()), values.data(),
                                                   multiplicities.data());
  }
  const int nU = joined.u.GetNumberOfControlPoints(), nV = joined.v.GetNumberOfControlPoints();
  const size_t total = static_cast<size_t>(nU) * nV;
  std::vector<double> sums(4 * total);
  std::vector<int> shares(total);
  bool isRational = false;
  const auto getWeight = [&](int i, int j, bool lastU, bool lastV) {
    const VekNurbsBiparData& data = cells[Rank(i, j)]->GetData();
    const size_t p = lastU ? data.GetCountU() - 1 : 0, q = lastV ? data.GetCountV() - 1 : 0;
    return data.IsRational() ? data.weights[p * data.GetCountV() + q] : 1;
  };
  // All weights of a cell may be multiplied: so they agree at the corner it shares with the cell before.
  std::vector<double> factors(cells.size(), 1);
  double weightGap = 0;
  for (int j = 0; j < count_[1]; ++j)
    for (int i = 0; i < count_[0]; ++i) {
      const VekNurbsBiparData& data = cells[Rank(i, j)]->GetData();
      isRational |= data.IsRational();
      double& factor = factors[Rank(i, j)];
      if (i > 0)
        factor = factors[Rank(i - 1, j)] * getWeight(i - 1, j, true, false) / getWeight(i, j, false, false);
      else if (j > 0)
        factor = factors[Rank(i, j - 1)] * getWeight(i, j - 1, false, true) / getWeight(i, j, false, false);
      for (int p = 0; p < data.GetCountU(); ++p)
        for (int q = 0; q < data.GetCountV(); ++q) {
          const size_t from = static_cast<size_t>(p) * data.GetCountV() + q,
                       to = static_cast<size_t>(starts[0][i] + p) * nV + starts[1][j] + q;
          for (int c = 0; c < 3; ++c) sums[4 * to + c] += data.points[3 * from + c];
          const double weight = factor * (data.IsRational() ? data.weights[from] : 1);
          if (shares[to]) weightGap = std::max(weightGap, std::fabs(weight * shares[to] / sums[4 * to + 3] - 1));
          sums[4 * to + 3] += weight;
          ++shares[to];
        }
    }
  joined.points.resize(3 * total);
  if (isRational) joined.weights.resize(total);
  for (size_t k = 0; k < total; ++k) {
    for (int c = 0; c < 3; ++c) joined.points[3 * k + c] = sums[4 * k + c] / shares[k];
    if (isRational) joined.weights[k] = sums[4 * k + 3] / shares[k];
  }
  if (weightGap > 0) {  // as far as control points pull the surface when their weights change
    VekMathBox box;
    for (size_t k = 0; k < total; ++k)
      box.AddInside(VekMathPoint(joined.points[3 * k], joined.points[3 * k + 1], joined.points[3 * k + 2]));
    VekMathPoint low, high;
    box.GetLow(low), box.GetHigh(high);
    gap_ += weightGap * low.DistanceTo(high);
  }
  joined_ = std::make_unique<VekFrFNurbsBipar>(std::move(joined), lengths);
  return 0;
}

// Between borders at equal shares of their length: they have the same knots by now.
double VekSurfacesGridConcatenate::MeasureGaps(const Cells& cells) const {
  double widest = 0;
  const auto eval = [](const VekFrFNurbsBipar& cell, int k, bool atEnd, double share) {
    double at[2];
    for (int c = 0; c < 2; ++c) {
      const VekKnotVector& knots = cell.GetData().GetKnots(c + 1);
      const double low = knots.GetKnots()[0], high = knots.GetKnots()[knots.GetNumberOfArcs()];
      at[c] = low + (high - low) * (c == k ? atEnd : share);
    }
    VekSurEvalLocal result;
    cell.Eval(at[0], at[1], 1, result);
    VekMathPoint point;
    result.GetPoint(point);
    return point;
  };
  for (int k = 0; k < 2; ++k)
    for (int i = 0; i + 1 < count_[k]; ++i)
      for (int j = 0; j < count_[1 - k]; ++j) {
        const auto& before = *cells[k == 0 ? Rank(i, j) : Rank(j, i)];
        const auto& after = *cells[k == 0 ? Rank(i + 1, j) : Rank(j, i + 1)];
        const int places = 8 * before.GetData().GetKnots(2 - k).GetNumberOfArcs();
        for (int place = 0; place <= places; ++place) {
          const double share = static_cast<double>(place) / places;
          widest = std::max(widest, eval(before, k, true, share).DistanceTo(eval(after, k, false, share)));
        }
      }
  return widest;
}

int VekSurfacesGridConcatenate::RunOperator() {
  results_.clear();
  if (!isChecked_)
    if (const int failure = RunConcatenationCheck()) return failure;
  if (!joined_ || tolerance_ < gap_ || (isGeometric_ && order_ == 0)) return 1;
  const VekFrFNurbsBipar* whole = joined_.get();
  std::unique_ptr<VekFrFNurbsBipar> smoothed;
  deformation_ = gap_;
  if (order_ > 0 && (optimizes_ || !isGeometric_)) {
    const std::unique_ptr<VekFrFBiparOptimiseContinuity> optimizer(
        CreateBiparOptimiseContinuity(joined_.get(), tolerance_ - gap_));
    optimizer->SetObjective(order_);
    if (optimizer->Run() == 0) {  // else what breaks is cut
      smoothed.reset(optimizer->GetResult());
      deformation_ += optimizer->GetDeformation();
      whole = smoothed.get();
    }
  }
  const double angle = 1.001 * angleTolerance_ + GetModelTolerance().AngleEpsilon();
  const double none[] = {0, 0}, geometric[] = {0, angle};
  const int order = isGeometric_ ? 0 : order_;
  VekFrFNurbsBipar** pieces = nullptr;
  int* cuts[2] = {};
  if (const int failure = whole->ConvertToContinuousNurbsBipares(
          order, order, isGeometric_ ? 2 : 0, 0, 0, isGeometric_ && order_ == 1 ? geometric : none,
          isGeometric_ && order_ == 2 ? geometric : none, 0, pieces, resultCount_[0], resultCount_[1], cuts[0],
          cuts[1]))
    return failure;
  for (int k = 0; k < 2; ++k) {
    cuts_[k].clear();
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

void VekSurfacesGridConcatenate::GetResultingSurfaces(VekNurbsSurface**& surfaces, int& nU, int& nV) {
  surfaces = results_.empty() ? nullptr : results_.data();
  nU = results_.empty() ? 0 : resultCount_[0], nV = results_.empty() ? 0 : resultCount_[1];
}

int VekSurfacesGridConcatenate::GetSurfaceMapping(int i, int j, int& pieceU, int& pieceV,
                                                  VekMathTransformation2D& map) const {
  if (i < 0 || j < 0 || i >= count_[0] || j >= count_[1] || results_.empty()) return 1;
  const Cell& cell = cells_[Rank(i, j)];
  const int at[] = {i, j};
  int piece[2];
  // Joined coordinate k runs along the cell's own coordinate c.
  double c[6] = {0, 0, 0, 0, 0, 0};
  for (int k = 0; k < 2; ++k) {
    const double low = borders_[k][at[k]], high = borders_[k][at[k] + 1];
    piece[k] =
        static_cast<int>(std::upper_bound(cuts_[k].begin(), cuts_[k].end(), (low + high) / 2) - cuts_[k].begin());
    const int own = cell.exchange ? 1 - k : k;
    const bool isReversed = own == 0 ? cell.invertU : cell.invertV;
    const double slope = (high - low) / (cell.high[own] - cell.low[own]) * (isReversed ? -1 : 1);
    c[2 * own + k] = slope;
    c[4 + k] = (isReversed ? high : low) - slope * cell.low[own];
  }
  pieceU = piece[0], pieceV = piece[1];
  map.SetCoef(c);
  return 0;
}

// --- Record, replay and dumps

VekExtOzmReplay* VekSurfacesGridConcatenate::IsRecordable(short& levelOfRuntime, short& versionOfStream) {
  return VekMakeRecordable(levelOfRuntime, versionOfStream, 1);
}
void VekSurfacesGridConcatenate::Dump(VekOzmOutput& out) {
  VekGeoOperator::Dump(out);
  out << "Grid " << count_[0] << " x " << count_[1] << "\ncontinuite objectif : " << (isGeometric_ ? "G" : "C")
      << order_ << "\nDeformationTolerance = " << tolerance_ << "\nGTolerance = " << angleTolerance_ << "\n";
}
static void DumpCounts(VekOzmOutput& out, int nU, int nV) {
  out << " nombre de surfaces solutions en U : " << nU << "\n nombre de surfaces solutions en V : " << nV << "\n";
}
void VekSurfacesGridConcatenate::DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int nU = 0, nV = 0;
  stream.ReadLong(nU);
  stream.ReadLong(nV);
  DumpCounts(out, nU, nV);
}
void VekSurfacesGridConcatenate::DumpOutput(VekOzmOutput& out) { DumpCounts(out, resultCount_[0], resultCount_[1]); }

void VekSurfacesGridConcatenate::WriteInput(VekOzmStream& stream) {
  VekExtOzmReplay::StreamConfig(configuration_.Get(), stream);
  stream.WriteLong(count_[0], "");
  stream.WriteLong(count_[1], "");
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (const Cell& cell : cells_) pack.AddSurface(cell.surface);
  pack.Stream(stream);
  for (const Cell& cell : cells_) {
    for (const int flag : {cell.exchange, cell.invertU, cell.invertV}) stream.WriteLong(flag, "");
    const double ends[] = {cell.low[0], cell.high[0], cell.low[1], cell.high[1]};
    stream.WriteDouble(ends, 4, "");
  }
  for (const int option : {order_, int{isGeometric_}, int{keepsLengths_}, int{optimizes_}})
    stream.WriteLong(option, "");
  stream.WriteDouble(tolerance_, "");
  stream.WriteDouble(angleTolerance_, "");
}

extern "C" PELMORA_EXPORT VekOzmOperator* VekLoadVekSurfacesGridConcatenate(VekOzmStream& stream, short, short) {
  VekSoftwareConfiguration* configuration = nullptr;
  VekExtOzmReplay::UnStreamConfig(stream, configuration);
  int nU = 0, nV = 0;
  stream.ReadLong(nU);
  stream.ReadLong(nV);
  VekGeometryPack pack(configuration, nullptr);
  pack.UnStream(stream, VekGeometryPack::XScaleInput);
  VekGeoFactory* factory = pack.GetFactory();
  const int count = pack.GetNumberOfSurfaces();
  if (!factory || count < 1 || count != nU * nV) {
    VekOzmnull();
    return nullptr;
  }
  std::unique_ptr<VekGeoQBRScaleManager> scale(VekGeoQBRScaleManager::KeepForReplay(pack.GetScaleManager(1), factory));
  const double ratio = scale ? scale->GetScaleRatio() : 1;
  std::vector<VekNurbsSurface*> surfaces;
  std::vector<int> flags[3];
  std::vector<double> ends[4];
  for (int k = 0; k < count; ++k) {
    surfaces.push_back(static_cast<VekNurbsSurface*>(pack.GetSurface()));
    for (auto& list : flags) stream.ReadLong(list.emplace_back());
    double four[4];
    stream.ReadDouble(four, 4);
    for (int c = 0; c < 4; ++c) ends[c].push_back(four[c] * ratio);
  }
  auto op = std::make_unique<VekSurfacesGridConcatenate>(
      factory, configuration, surfaces.data(), nU, nV, flags[0].data(), flags[1].data(), flags[2].data(),
      ends[0].data(), ends[1].data(), ends[2].data(), ends[3].data());
  int options[4];
  for (int& option : options) stream.ReadLong(option);
  double tolerance, angle;
  stream.ReadDouble(tolerance);
  stream.ReadDouble(angle);
  op->SetObjectiveContinuity(options[0]);
  op->SetKindOfContinuity(options[1]);
  if (options[2]) op->SetNoReparametrization();
  if (!options[3]) op->MakeNoShapeOptimization();
  op->SetGlobalDeformationTolerance(tolerance * ratio);
  op->SetGTolerance(angle);
  VekGeoQBRScaleManager::SetScaleManager(op.get(), scale.release());
  return op.release();
}
static const VekReplayLoader loader("VekSurfacesGridConcatenate", &VekLoadVekSurfacesGridConcatenate);

void VekSurfacesGridConcatenate::WriteOutput(VekOzmStream& stream) {
  stream.WriteLong(resultCount_[0], "");
  stream.WriteLong(resultCount_[1], "");
  VekGeometryPack pack(configuration_.Get(), nullptr);
  for (const VekNurbsSurface* surface : results_) pack.AddSurface(surface);
  pack.Stream(stream);
}
uchar VekSurfacesGridConcatenate::ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int) {
  int nU = 0, nV = 0;
  stream.ReadLong(nU);
  stream.ReadLong(nV);
  if (nU != resultCount_[0] || nV != resultCount_[1]) {
    out << " nombre de surfaces solutions different\n";
    return 0;
  }
  VekGeometryPack recorded(configuration_.Get(), nullptr), present(configuration_.Get(), nullptr);
  recorded.UnStream(stream, VekGeometryPack::XScaleReference);
  for (const VekNurbsSurface* surface : results_) present.AddSurface(surface);
  return present.Compare(&recorded, &out) == VekCheckOK;
}
