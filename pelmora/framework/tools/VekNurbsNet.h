#pragma once

#include <cmath>
#include <cstddef>
#include <utility>

#include "VekMathPoint.h"
#include "VekMathVector.h"
#include "VekNurbsBiparData.h"
#include "VekNurbsData.h"

// The control points that count where a parameter of a surface has a value, the share of each, and how that grows.
struct VekNurbsStation {
  size_t first, count;
  double shares[VekNurbsData::kMaxDegree + 1], slopes[VekNurbsData::kMaxDegree + 1];

  VekNurbsStation() = default;
  VekNurbsStation(const VekKnotVector& knots, double at);
};

struct VekSpot {
  VekMathPoint at;
  VekMathVector ways[2];  // the derivatives by both parameters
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

// Places of a surface, of which many share a parameter with the one before.
class VekNurbsReader {
 public:
  explicit VekNurbsReader(const VekNurbsBiparData& data) : data_(data), net_(data, 0) {}
  VekMathPoint Eval(double u, double v) { return net_.Eval(Find(0, u), Find(1, v)); }
  VekSpot EvalSpot(double u, double v) { return net_.EvalSpot(Find(0, u), Find(1, v)); }

 private:
  const VekNurbsStation& Find(size_t k, double at);

  const VekNurbsBiparData& data_;
  const VekNurbsNet net_;
  VekNurbsStation stations_[2];
  double at_[2] = {NAN, NAN};
};
