#pragma once

#include "PelmoraExport.h"
#include "VekPooled.h"

// A place on a grid of surfaces: global (u, v) over the whole grid, the cell (from 0), and the cell surface's own (u,
// v).
class PELMORA_EXPORT VekMultiSurParam : public VekPooled {
 public:
  double GetParamU() const { return u_; }
  double GetParamV() const { return v_; }
  double GetLocalU() const { return localU_; }
  double GetLocalV() const { return localV_; }
  int GetCellU() const { return cellU_; }
  int GetCellV() const { return cellV_; }
  void SetParam(double u, double v) { u_ = u, v_ = v; }
  void SetLocal(double localU, double localV) { localU_ = localU, localV_ = localV; }
  void SetCell(int i, int j) { cellU_ = i, cellV_ = j; }

 private:
  double u_ = 0, v_ = 0, localU_ = 0, localV_ = 0;
  int cellU_ = 0, cellV_ = 0;
};
