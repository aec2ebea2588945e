#pragma once

#include "PelmoraExport.h"

class VekCrvParam;
class VekFace;
class VekGeoFactory;
class VekGeometry;
class VekSoftwareConfiguration;
class VekSurface;

// Holds the surfaces of a blend that continues the curvature of its supports. The piece of the blend first creates an
// initial surface, which is only tangent to them. The caller derives the final surface from it and sets it here; the
// piece then returns this one and its borders.
//
// Owns nothing: all geometry belongs to the factory.
class PELMORA_EXPORT VekConnectG2Piece {
 public:
  VekConnectG2Piece(VekGeoFactory* factory, VekSoftwareConfiguration* configuration);
  VekConnectG2Piece(const VekConnectG2Piece& other);  // does not copy the initial face
  VekConnectG2Piece& operator=(const VekConnectG2Piece&) = delete;

  // Orientations are those of VekConnectPieceCx2::CreateSurface; the outputs may be null.
  void SetInitialSurface(VekSurface* surface, short orientation);
  VekSurface* GetInitialSurface(short* orientation) const;
  void SetG2BlendSurface(VekSurface* surface, short orientation);
  VekSurface* GetG2BlendSurface(short* orientation) const;
  void SetInitialG1Face(VekFace* face) { initialFace_ = face; }
  VekFace* GetInitialG1Face() const { return initialFace_; }
  void SetTwistDiagnostic(int diagnostic) { twistDiagnostic_ = diagnostic; }
  void GetTwistDiagnostic(int& diagnostic) const { diagnostic = twistDiagnostic_; }

  // Stores copies of both contacts, to which the parameters of borders refer.
  void SetDuplicatedContacts(const VekGeometry* contact0, const VekGeometry* contact1);
  void GetContacts(VekGeometry*& contact0, VekGeometry*& contact1) const;

  // Creates the borders that `flags` selects: 1 and 2 along the contacts, from `start01` to `end01`; 4 and 8 the
  // sections at `start23` and `end23`. Each is a curve on the surface, or a point if it has no length. In a pair with
  // one flag, the other one is null. Parameters refer to the contact `side`; null: the surface's end.
  void CreateG2BlendBorders(int flags, VekGeometry*& border0, VekGeometry*& border1, VekGeometry*& border2,
                            VekGeometry*& border3, const VekCrvParam* start01, const VekCrvParam* end01,
                            const VekCrvParam* start23, const VekCrvParam* end23, int side, VekSurface* surface) const;

 private:
  struct Oriented {
    VekSurface* surface = nullptr;
    short orientation = 0;
  };
  double FindU(const VekCrvParam* param, double end, double v, const VekGeometry* contact, const VekSurface& on) const;
  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const configuration_;
  VekFace* initialFace_ = nullptr;
  Oriented initial_, blend_;
  VekGeometry* contacts_[2] = {nullptr, nullptr};
  int twistDiagnostic_ = 0;
};
