#pragma once

class VekEdgeCurve;
class VekGeometryPack;
class VekOzmStream;
class VekPCurve;

// An edge along which a blend runs, with its curves on up to two faces. All borrowed.
struct VekConnectEdge {
  struct OnFace {
    VekPCurve* curve = nullptr;  // null: no face there
    int orientation = 0;         // of the face's surface
    int side = 0;                // of the curve on which the face lies; 0: not known
  };
  VekEdgeCurve* curve = nullptr;
  OnFace faces[2];

  // Records of the faces. Their geometry travels in the pack.
  void AddFaces(VekGeometryPack& pack) const;
  void WriteFaces(VekOzmStream& stream) const;
  bool ReadFaces(VekOzmStream& stream, VekGeometryPack& pack);  // false when the geometry is of another kind
};
