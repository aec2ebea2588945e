#pragma once

#include <memory>

#include "VekLists.h"
#include "VekMultiSurParam.h"
#include "VekOzmVirtual.h"

class VekMathFunctionXY;
class VekMathVector;
class VekOzmOutput;
class VekOzmStream;

// A grid of limited surfaces used like one, a value object. Cells count from 0 and are not owned; a copy keeps cells
// and limits. Cells are joined by translation only: all cells of a column span the same width in u, those of a row in
// v. Global u starts at the low u of cell (0, 0), so that a grid of one cell has global = local, where "local" means
// the cell surface's own (u, v). A value on an inner border belongs to the higher cell, one outside to the border cell.
class PELMORA_EXPORT VekMultiSurface : public VekOzmVirtual {
 public:
  VekMultiSurface(int nU, int nV);
  VekMultiSurface(VekSurface* surface, const VekSurLimits& limits);
  VekMultiSurface(const VekMultiSurface& other);
  VekMultiSurface& operator=(const VekMultiSurface&) = delete;
  ~VekMultiSurface() override;

  int GetNumberOfSurfacesU() const;
  int GetNumberOfSurfacesV() const;
  VekSurface* GetSurface(int i, int j, VekSurLimits& limits) const;
  void SetSurface(int i, int j, VekSurface* surface, const VekSurLimits& limits);
  // Return whether opposite borders coincide within the resolution, unless a value was set. `index`: -1 when it was
  // measured, else the value that was set.
  int IsC0ClosedU(int* index = nullptr) const;
  int IsC0ClosedV(int* index = nullptr) const;
  void SetClosedU(int closed);
  void SetClosedV(int closed);

  void GetGlobalLimits(double& uMin, double& vMin, double& uMax, double& vMax) const;
  void GetInternalGlobalLimits(int i, int j, double& uMin, double& vMin, double& uMax, double& vMax) const;
  void ConvertGlobalToLocal(double u, double v, double& localU, double& localV, int& i, int& j) const;
  void ConvertLocalToGlobal(int i, int j, double localU, double localV, double& u, double& v) const;
  void CreateParam(double u, double v, VekMultiSurParam& param) const;

  void EvalPoint(const VekMultiSurParam& param, VekMathPoint& point) const;
  void EvalFirstDeriv(const VekMultiSurParam& param, VekMathVector& Su, VekMathVector& Sv) const;
  int EvalNormal(const VekMultiSurParam& param, VekMathPoint& point, VekMathVector& unitNormal) const;
  // Functions of global (u, v) over all cells. They belong to this object.
  void GetGlobalEquation(const VekMathFunctionXY*& x, const VekMathFunctionXY*& y, const VekMathFunctionXY*& z) const;

  // Returns whether the maximal limits of the border cells allow these parameter lengths on each side; a closed
  // direction needs none. ExtendLimits extends as far as they allow, whatever the result is.
  int CanExtendLimits(double lowU, double lowV, double highU, double highV) const;
  void ExtendLimits(double lowU, double lowV, double highU, double highV);
  // The same length on all sides; measured in space unless `parametric`.
  int CanExtendLimits(double length, int parametric) const;
  void ExtendLimits(double length, int parametric);

  // Creates the segment from a to b in the global plane as p-lines, one for each crossed cell. With flag 1, the end
  // parameters are computed from the given points.
  void CreatePLine(const VekMathPoint2D& a, const VekMathPoint2D& b, VekListPtrVekPCurve& out, int flag,
                   const VekMathPoint* pa, const VekMathPoint* pb) const;

  void Stream(VekOzmStream& stream) const;
  static VekMultiSurface* UnStream(VekOzmStream& stream);
  const char* GetName() const { return "VekMultiSurface"; }
  void Dump(VekOzmOutput& out) const;
  // Shows the cells to developers, in two alternating colours. A colour is three numbers from 0 to 15.
  void SetColoursAndPlot(const int first[3], const int second[3]) const;

 private:
  struct Grid;
  std::unique_ptr<Grid> grid_;
};
