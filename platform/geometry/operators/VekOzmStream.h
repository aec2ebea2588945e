#pragma once

#include "VekMathStream.h"

class VekCrvLimits;
class VekCrvParam;
class VekCurve;
class VekExtOzmReplay;
class VekGeoFactory;
class VekGeometry;
class VekKnotVector;
class VekSurface;
class VekSurLimits;
class VekSurParam;
class VekSoftwareConfiguration;

// A stream that also carries geometry, with parameters and limits on it. Values are read in the order in which they
// were written; labels are only annotations.
//
// Geometry is written as a closed set: every object named with all that it is built on, each once a stream, with its
// tag and its current limits. The first reading opens a container with the recorded tolerance and every later one lands
// in it, so an object that was written twice comes back as the same pointer. The caller may close the container;
// otherwise the replay closes it at its end.
class PELMORA_EXPORT VekOzmStream : public VekMathStream {
 public:
  using VekMathStream::VekMathStream;
  VekOzmStream() = default;
  ~VekOzmStream();  // releases the configurations that were read; leaves the container open
  VekOzmStream(const VekOzmStream&) = delete;
  VekOzmStream& operator=(const VekOzmStream&) = delete;

  // Null entries are allowed and come back null. Reading fewer or more than were written is an input error.
  void WriteGeometryZ9(VekGeometry* const* objects, int count, const char* label = "");
  void ReadGeometryZ9(VekGeometry** objects, int count, const char* label = "");
  void WriteGeometryV5(VekGeometry* const* objects, int count, const char* label = "");  // the same
  void ReadGeometryV5(VekGeometry** objects, int count, const char* label = "");

  // Parameters and limits are stored as arcs or patches with local values. They are read for the given geometry, which
  // may be another one with the same arcs or patches. Undefined limits stay undefined. Without a geometry, a null fault
  // is reported, and the parameter belongs to none.
  void WriteCrvParam(const VekCrvParam& param, const VekCurve* curve, const char* label = "");
  void ReadCrvParam(VekCrvParam& param, const VekCurve* curve, const char* label = "");
  void WriteCrvLimits(const VekCrvLimits& limits, const VekCurve* curve, const char* label = "");
  void ReadCrvLimits(VekCrvLimits& limits, const VekCurve* curve, const char* label = "");
  void WriteSurParam(const VekSurParam& param, const VekSurface* surface, const char* label = "");
  void ReadSurParam(VekSurParam& param, const VekSurface* surface, const char* label = "");
  void WriteSurLimits(const VekSurLimits& limits, const VekSurface* surface, const char* label = "");
  void ReadSurLimits(VekSurLimits& limits, const VekSurface* surface, const char* label = "");
  void WriteKnotVector(const VekKnotVector* knots, const char* label = "");  // null is kept
  void ReadKnotVector(VekKnotVector*& knots, const char* label = "");        // the caller deletes it

  // Frames, as in the base. Geometry written inside one is written again outside, because a reader may skip the frame.
  void OpenWriteStreamHeader(int version, const char* name);
  void CloseWriteStreamHeader();

  VekExtOzmReplay* GetReplayContext() const;  // the replay that reads this stream; null outside a replay
  void SetReplayContext(VekExtOzmReplay* replay);
  VekGeoFactory* GetFactory();  // the container of the geometry read so far; null before the first
  // The stream keeps this reference until its end.
  void KeepConfiguration(VekSoftwareConfiguration* configuration);

 private:
  struct State;
  State& Require();
  State* state_ = nullptr;  // made by the first use of anything below the base
};
