#pragma once

#include <memory>
#include <vector>

#include "VekCrvParam.h"
#include "VekMathBox.h"
#include "VekMathPoint.h"
#include "pelmora/framework/VekConfigurationRef.h"
#include "pelmora/framework/VekGeoOperator.h"

class VekLoopsAtSeam;
class VekPCurve;
class VekSurface;

// Finds out whether a point lies in a closed volume. It counts how often a ray from the point passes through the faces
// of the shell. A ray that meets the border of a face, or touches a face, is replaced by another one.
class PELMORA_EXPORT VekPositionPtVol : public VekGeoOperator {
 public:
  // `counts`: the number of p-curves of each face. `curves`, `starts`, `ends`: the p-curves of one face after the
  // other, and the parameters between which they bound the face.
  VekPositionPtVol(VekGeoFactory* factory, int faceCount, const int* counts, VekPCurve* const* curves,
                   const VekCrvParam* starts, const VekCrvParam* ends, const VekMathBox* boxes,
                   const VekMathPoint& point, double tolerance)
      : VekPositionPtVol(factory, nullptr, faceCount, counts, curves, starts, ends, boxes, point, tolerance) {}
  VekPositionPtVol(VekGeoFactory* factory, VekSoftwareConfiguration* configuration, int faceCount, const int* counts,
                   VekPCurve* const* curves, const VekCrvParam* starts, const VekCrvParam* ends,
                   const VekMathBox* boxes, const VekMathPoint& point, double tolerance);
  ~VekPositionPtVol() override;

  int GetPosition() const { return position_; }  // 1 inside, -1 outside, 0 on a face, and before a run

  const VekString* GetOperatorId() override;
  VekGeoOpTimer* GetTimer() override;
  VekSoftwareConfiguration* GetSoftwareConfiguration() const override { return configuration_.Get(); }
  void Dump(VekOzmOutput& out) override;
  void WriteInput(VekOzmStream& stream) override;
  void WriteOutput(VekOzmStream& stream) override;
  void DumpOutput(VekOzmOutput& out) override;
  void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version) override;
  static VekPositionPtVol* Read(VekOzmStream& stream);

 protected:
  int RunOperator() override;

 private:
  struct Edge {
    VekPCurve* curve;
    VekCrvParam start, end;
  };
  struct Face {
    std::vector<Edge> edges;
    VekMathBox box;
    std::unique_ptr<VekLoopsAtSeam> seam;
    VekSurface* GetSurface() const;
    void FindSeam();
  };
  bool IsOnFace(const Face& face) const;
  bool CountCrossings(const VekMathVector& direction, double length, int& count) const;  // false: not to be trusted

  VekConfigurationRef configuration_;
  std::vector<Face> faces_;
  VekMathPoint point_;
  double tolerance_;
  int position_ = 0;
};
