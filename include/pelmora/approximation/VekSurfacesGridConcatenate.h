#pragma once

#include <memory>
#include <vector>

#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekFrFNurbsBipar;
class VekKnotVector;
class VekMathTransformation2D;
class VekNurbsSurface;

// Joins a grid of NURBS surfaces into as few as a continuity allows, and moves them by no more than a tolerance.
//
// Cell (i, j) of nU by nV stands at j * nU + i in every array. A cell is a rectangle in the parameters of its surface.
// The flags reverse it along u and along v, and then exchange u and v.
class PELMORA_EXPORT VekSurfacesGridConcatenate : public VekGeoOperator {
 public:
  VekSurfacesGridConcatenate(VekGeoFactory* factory, VekSoftwareConfiguration* configuration,
                             VekNurbsSurface* const* surfaces, int nU, int nV, const int* exchange, const int* invertU,
                             const int* invertV, const double* startU, const double* endU, const double* startV,
                             const double* endV);
  ~VekSurfacesGridConcatenate() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  void SetObjectiveContinuity(int order) { order_ = order; }        // 0 to 2, 2 by default
  void SetKindOfContinuity(int kind) { isGeometric_ = kind == 1; }  // 0: continuous derivatives, 1: a smooth shape
  void SetGlobalDeformationTolerance(double tolerance) { tolerance_ = tolerance; }  // the resolution by default
  void SetGTolerance(double angle) { angleTolerance_ = angle; }                     // radians; half a degree by default
  void SetNoReparametrization() { keepsLengths_ = true; }  // keeps the length of the parameter range of each cell
  void MakeNoShapeOptimization() { optimizes_ = false; }   // possible only with a smooth shape (kind 1)

  // Measures how well the surfaces meet; 0 when they can be joined. Part of every run. Borders that are a point can lie
  // only along a whole side of the grid.
  int RunConcatenationCheck();
  double GetMinimumDeviationForC0Mode() const { return gap_; }              // the widest gap between neighbours
  double GetMinimumDeviationForCnMode() const { return smoothDeviation_; }  // what the continuity requires
  double GetAngleThresholdForG1Concatenation() const { return angle_; }  // radians, the sharpest crease; -1: one cell

  void GetResultingSurfaces(VekNurbsSurface**& surfaces, int& nU,
                            int& nV);  // u running fastest; the array belongs to the operator
  double GetGlobalDeformation() const { return deformation_; }
  // The piece in which a cell lies, and the map from the cell's parameters to those of the piece. Returns 0.
  int GetSurfaceMapping(int i, int j, int& pieceU, int& pieceV, VekMathTransformation2D& map) const;

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;

 protected:
  int RunOperator() override;  // 0 when there are results; 1 when the surfaces cannot be joined within the tolerance

 private:
  struct Cell {
    VekNurbsSurface* surface;
    int exchange, invertU, invertV;
    double low[2], high[2];
  };
  // The index of the cell that is number i along parameter k, and number j along the other one.
  size_t Rank(int k, int i, int j) const { return static_cast<size_t>(k == 0 ? j : i) * count_[0] + (k == 0 ? i : j); }

  // Steps of a join, on a copy of the surfaces.
  using Forms = std::vector<std::unique_ptr<VekFrFNurbsBipar>>;
  int Join();
  bool CutCells(Forms& cells) const;
  bool IsPinched(const Forms& cells) const;
  bool ShareKnots(const Forms& cells) const;
  double MeasureGaps(const Forms& cells) const;
  double MeasureSpeed(const Forms& cells, int k, int i, bool atEnd) const;
  void FindBorders(const Forms& cells);
  std::vector<int> JoinKnots(const Forms& cells, int k, VekKnotVector& knots) const;
  std::vector<double> FindWeightFactors(const Forms& cells) const;
  void Assemble(const Forms& cells);

  VekConfigurationRef configuration_;
  std::vector<Cell> cells_;
  int count_[2];
  int order_ = 2;
  bool isGeometric_ = false, keepsLengths_ = false, optimizes_ = true, isChecked_ = false;
  double tolerance_, angleTolerance_;
  double gap_ = -1, smoothDeviation_ = -1, angle_ = -1, deformation_ = -1;
  std::unique_ptr<VekFrFNurbsBipar> joined_;
  std::vector<double> borders_[2];  // of the columns and rows, in the joined parameters
  std::vector<VekNurbsSurface*> results_;
  int resultCount_[2] = {0, 0};
  std::vector<double> cuts_[2];
};
