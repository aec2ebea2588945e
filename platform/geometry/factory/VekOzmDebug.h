#pragma once

#include "VekLists.h"
#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekOzmDocument;
class VekOzmOutput;
class VekOzmStream;

// Shows geometry to developers. There is no screen: what is visible is written as files that common viewers open, at
// each check point and when a container that holds shown objects is closed (VekOzmDebugDisplay.h). Colours and
// visibility are kept only in a process that was started with VekOzmDebug=1 in its environment; otherwise each call
// costs one branch.
class PELMORA_EXPORT VekOzmDebug : public VekOzmVirtual {
 public:
  static VekOzmDebug* GetOzmImplement();  // one object a process, never null
  static VekOzmDebug* GetInitialised();

  static void Show(const VekGeometry* object);
  static void NoShow(const VekGeometry* object);
  static void PutColor(const VekGeometry* object, int r, int g, int b);  // 0 to 15; larger values clamp
  static void PutColor(const VekGeometry* object, int r, int g = 0);
  static int GetColor(const VekGeometry* object, int& r, int& g, int& b);  // 0 and black when none was put
  static int VekOzmDebugUI(const VekGeometry* object);  // 1 when the display is on and the container has a document
  static void Dump(const VekGeometry* object, VekOzmOutput& out);  // type, tag, limits, defining data

  static VekGeoFactory* VekCreateOzmContainer(double resolution);
  static void VekSaveOzmContainer(VekGeoFactory* factory, VekOzmStream& stream);
  static VekGeoFactory* OzmLoadRootContainer(VekOzmStream& stream, VekOzmDocument* document, int option);
  static int GetOzmBuildVersion(const VekGeoFactory* factory);

  int GetLockCount(const VekGeometry* object, int& count) const;  // 1 when known
  // Harmless to repeat: they renew gaps, caches and change counters.
  void EdgeCurveChanged(VekEdgeCurve* curve);
  void SurfaceChanged(VekSurface* surface);
  // Copies the sharpness between p-curves to an edge curve that replaces the given ones, also without debugging.
  void TransferSharpness(const VekListPtrVekEdgeCurve& from, VekEdgeCurve* to);

 private:
  VekOzmDebug() = default;
};
