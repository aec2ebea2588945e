#pragma once

#include <cstddef>
#include <utility>

#include "VekEvalOnce.h"
#include "VekMathPoint.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsData.h"

// The control points that count where a parameter of a surface has a value, the share of each, and how that grows.
struct VekNurbsStation {
  size_t first, count;
  double shares[VekNurbsData::kMaxDegree + 1], slopes[VekNurbsData::kMaxDegree + 1];

  VekNurbsStation() = default;
  VekNurbsStation(const VekKnotVector& knots, double at);
};

// The control points of a surface, by lines of them along one parameter.
class VekNurbsNet {
 public:
  VekNurbsNet(const VekNurbsBiparData& data, int along)
      : data_(data),
        counts_{static_cast<size_t>(data.GetCountU()), static_cast<size_t>(data.GetCountV())},
        steps_{counts_[1], 1} {
    if (along == 1) std::swap(counts_[0], counts_[1]), std::swap(steps_[0], steps_[1]);
  }
  size_t GetLength() const { return counts_[0]; }  // of each line
  size_t GetLines() const { return counts_[1]; }
  VekMathPoint GetPoint(size_t i, size_t line) const { return VekMathPoint(&data_.points[3 * GetRank(i, line)]); }
  double GetWeight(size_t i, size_t line) const { return data_.weights.empty() ? 1 : data_.weights[GetRank(i, line)]; }
  // A place of the surface.
  VekMathPoint Eval(const VekNurbsStation& along, const VekNurbsStation& across) const;
  VekSpot EvalSpot(const VekNurbsStation& along, const VekNurbsStation& across) const;

 private:
  size_t GetRank(size_t i, size_t line) const { return i * steps_[0] + line * steps_[1]; }

  const VekNurbsBiparData& data_;
  size_t counts_[2], steps_[2];
};
