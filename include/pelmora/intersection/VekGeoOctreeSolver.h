#pragma once

#include <memory>
#include <vector>

#include "VekLists.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekGeoFace;
class VekLineLattice;
class VekMathBox;
class VekPGMGeoFace;

// Intersects the faces of bodies with straight lines through the cells of a grid.
//
// A cube around the bodies is cut into 2^depth cells a side. Through the middle of each cell run 13 lines: along the
// axes, the diagonals of the cell and those of its sides. A result is where such a line meets a face in its cell, with
// seven numbers: x, y, z; the place on the line, from -1 to 1 between the borders of the cell; the normal of the face.
class PELMORA_EXPORT VekGeoOctreeSolver : public VekGeoOperator {
 public:
  VekGeoOctreeSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekListPtrVekBody& bodies,
                     int depth);
  VekGeoOctreeSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekBody* body, int depth);
  ~VekGeoOctreeSolver() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // Cell by cell with growing x, then y, then z; in a cell by line. Null before a run; the operator's.
  VekMathSetOfPointsND* GetIntPoints() { return points_.get(); }
  // The faces, those turned against their shell last; null for faces without surface. The solver owns them, with the
  // array, until the next call or its end.
  int CreateGeoFaces(VekPGMGeoFace**& faces);

  static constexpr int kDirections = 13;
  static VekMathVector GetLightLine(int k);  // of length 1

  const VekString* GetOperatorId() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override;
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void DumpOutput(VekOzmOutput& out) override;
  void WriteOutput(VekOzmStream& stream) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  void ReadOption(VekOzmStream& stream, short version);

 protected:
  VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream) override;
  int RunOperator() override;  // 0

 private:
  struct Find {
    int cell[3], line;
    double row[7];
  };
  void IntersectFace(VekGeoFace& face, const VekMathPoint& low, double width, int cells,
                     std::vector<Find>& finds) const;

  const VekConfigurationRef configuration_;
  VekListPtrVekBody bodies_;
  const int depth_;
  int formerMethod_ = 0;  // a choice between two former methods, kept for records
  std::vector<std::unique_ptr<VekGeoFace>> faces_;
  std::vector<VekPGMGeoFace*> handles_;
  std::unique_ptr<VekMathSetOfPointsND> points_;
};
