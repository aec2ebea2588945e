#pragma once

#include <vector>

#include "VekCrvLimits.h"
#include "VekLists.h"
#include "VekOzmOperator.h"
#include "VekOzmVirtual.h"
#include "VekSurLimits.h"
#include "pelmora/framework/VekConfigurationRef.h"

class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekGeoQBRScaleManager;
class VekOzmOutput;
class VekOzmStream;
class VekPoint;
class VekSurface;

// Points, curves with their limits and surfaces with theirs, as one unit to record, to read back (at another scale when
// the replay asks for one) and to compare with a recorded one.
//
// The pack refers to the geometry and never deletes it. It takes constant pointers, as operators hold them, and returns
// those of the container.
class PELMORA_EXPORT VekGeometryPack : public VekOzmVirtual {
 public:
  // How UnStream brings geometry into a scaled replay.
  enum XScaleLevel {
    XScaleNone = 0,      // as stored
    XScaleInput = 1,     // a loader's inputs: it takes over the scale manager and gives it to the operator
    XScaleReference = 2  // recorded results: the pack closes their scaled container at its end
  };

  // Both may be null. Without a factory GetFactory returns that of the first curve, surface or point.
  VekGeometryPack(VekSoftwareConfiguration* configuration, VekGeoFactory* factory);
  ~VekGeometryPack() override;  // deletes the scale manager unless it was taken
  VekGeometryPack(const VekGeometryPack&) = delete;
  VekGeometryPack& operator=(const VekGeometryPack&) = delete;

  // Empty limits, or none, stand for those of the geometry. Null points and curves are ignored; a null surface is a
  // null fault. After Stream, these functions have no effect.
  void AddPoint(const VekPoint* point);
  void AddCurve(const VekCurve* curve);
  void AddCurve(const VekCurve* curve, const VekCrvLimits& limits);
  void AddSurface(const VekSurface* surface);
  void AddSurface(const VekSurface* surface, const VekSurLimits& limits);

  // Points, then curves, then surfaces, whatever the order in which they were added.
  void Stream(VekOzmStream& stream);
  // For a container whose inputs were scaled before: UnStream uses the copies of this manager, and creates none.
  void UseScaleManager(VekGeoQBRScaleManager* borrowed) { lent_ = borrowed; }
  // Replaces the contents. Data that can not be a pack raises the stream's error and leaves the pack empty.
  void UnStream(VekOzmStream& stream, XScaleLevel level);
  void UnStream(VekOzmStream& stream, VekBoolean scaled);  // true: XScaleReference
  bool IsUnStreamed() const { return unstreamed_; }

  // Each kind has its own cursor. After the last element the first one follows again, so loop over the count. Without
  // any element, they return null and report it.
  void Beginning();
  VekPoint* GetPoint();
  VekCurve* GetCurve();
  VekCurve* GetCurve(VekCrvLimits& limits);
  VekSurface* GetSurface();
  VekSurface* GetSurface(VekSurLimits& limits);
  int GetNumberOfPoints() const { return static_cast<int>(points_.size()); }
  int GetNumberOfCurves() const { return static_cast<int>(curves_.size()); }
  int GetNumberOfSurfaces() const { return static_cast<int>(surfaces_.size()); }
  int GetNumberOfGeometry() const { return GetNumberOfPoints() + GetNumberOfCurves() + GetNumberOfSurfaces(); }

  VekGeoFactory* GetFactory();  // null for an empty pack without one
  // The manager of the scale that UnStream applied, or null. With `take` the caller deletes it.
  VekGeoQBRScaleManager* GetScaleManager(VekBoolean take);

  // Returns a new pack with copies in that factory. The caller deletes the pack.
  VekGeometryPack* TransfertIntoOtherFactory(VekGeoFactory* factory);

  // Returns VekCheckError when a surface or curve is not sound within its current limits, and writes the reasons.
  VekOzmOperator::VekCheckDiagnostic CheckValidity(VekOzmOutput& out, VekBoolean advanced);

  // Compares this pack with the recorded one. Returns VekCheckError for distances of at least `error`, VekCheckWarning
  // for at least `warning`; 0 stands for five resolutions and for one. The order of points and curves may differ.
  // `factors`, when given, are three lists (points, curves, surfaces) that multiply both distances for the element of
  // the same rank. `canonical`: edge curves must also consist of as many lines and circles. Without an output the
  // diagnosis goes to the standard trace output.
  VekOzmOperator::VekCheckDiagnostic Compare(VekGeometryPack* recorded, VekOzmOutput* out, double error = 0,
                                             double warning = 0, VekRawColldouble* factors = nullptr,
                                             VekBoolean canonical = 0);

 private:
  friend class VekGeometryPackComparison;
  struct LimitedCurve {
    VekCurve* curve;
    VekCrvLimits limits;
  };
  struct LimitedSurface {
    VekSurface* surface;
    VekSurLimits limits;
  };
  void Read(VekOzmStream& stream, XScaleLevel level);
  void ApplyScale();
  void Clear();

  VekConfigurationRef configuration_;
  VekGeoFactory* factory_;
  std::vector<VekPoint*> points_;
  std::vector<LimitedCurve> curves_;
  std::vector<LimitedSurface> surfaces_;
  size_t nextPoint_ = 0, nextCurve_ = 0, nextSurface_ = 0;
  bool unstreamed_ = false, streamed_ = false;
  bool ownsScaleManager_ = true;
  VekGeoQBRScaleManager* scaleManager_ = nullptr;
  VekGeoQBRScaleManager* lent_ = nullptr;
};
