#pragma once

#include <memory>

#include "VekSurface.h"

class VekMathNurbsBipar;
class VekMathSetOfLongs;
class VekSoftwareConfiguration;

// A grid of given bicubic patches seen as one surface.
class PELMORA_EXPORT VekSubdivSurface : public VekSurface {
 public:
  // nU * nV patches, u running fastest; copied. Each covers one unit of length in u and in v.
  VekSubdivSurface(VekGeoFactory* holder, int nU, int nV, const VekMathNurbsBipar* const* patches);
  ~VekSubdivSurface() override;
  static constexpr unsigned kType = VekSubdivSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSubdivSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  // New copies of the patches, u running fastest, with one orientation each; the caller deletes them and both arrays.
  int CreatePatchGrid(VekSoftwareConfiguration* configuration, int& nU, int& nV, VekMathNurbsBipar**& patches,
                      int*& orientation) const;
  VekMathSetOfLongs* GetGridSize() const;  // new: nU, nV
  void GetLengthTransformations(VekMathTransformation1D& u, VekMathTransformation1D& v) const;
  void GetSideCounts(int four[4]) const;  // patches added by extension: u low, u high, v low, v high
  // The patches inside (mask bit 1) and those added by extension (bit 2), with a flag for each that is provided.
  int CreateProvidedGrid(VekSoftwareConfiguration* configuration, int mask, int& nU, int& nV,
                         VekMathNurbsBipar**& patches, unsigned char*& flags) const;
  // Extends by a ring of `widths` patches (u low, u high, v low, v high); `ring` is the whole new grid, in which only
  // the flagged patches are taken.
  int UpdateGrid(VekSoftwareConfiguration* configuration, const int widths[4], VekMathNurbsBipar** ring,
                 const unsigned char* flags);

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 private:
  struct Grid;
  std::atomic<const Grid*> grid_{nullptr};
};
