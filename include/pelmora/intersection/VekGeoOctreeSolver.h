#pragma once

#include <memory>
#include <vector>

#include "VekLists.h"
#include "VekMathSetOfPointsND.h"
#include "VekMathVector.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekGeoFace;
class VekPGMGeoFace;

// Intersects the faces of bodies with straight lines through the cells of a grid.
//
// A cube around the bodies is divided into 2^depth cells along each side. 13 lines run through the middle of each cell:
// along the axes, along the diagonals of the cell, and along those of its sides. A line that meets a face inside its
// cell gives a result: x, y, z; the place on the line, from -1 to 1; the normal of the face. Created by
// VekCreateGeoOctreeSolver (pelmora/factories/IntersectionFactories.h).
class PELMORA_EXPORT VekGeoOctreeSolver : public VekGeoOperator {
 public:
  VekGeoOctreeSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, const VekListPtrVekBody& bodies,
                     int depth);
  VekGeoOctreeSolver(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, VekBody* body, int depth);
  ~VekGeoOctreeSolver() override;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  // The results, sorted by cell (growing x, then y, then z), and in a cell by line. Borrowed; null before a run.
  VekMathSetOfPointsND* GetIntPoints() { return points_.get(); }
  // Creates the faces, and returns their number. Faces that are reversed in their shell come last; faces without a
  // surface are null. The solver owns the array and the faces until the next call.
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
