#pragma once

#include <atomic>
#include <memory>

#include "VekSurface.h"

class VekMathNurbsBipar;
class VekMathSetOfLongs;
class VekSoftwareConfiguration;

// A grid of given NURBS patches, bicubic as a rule, seen as one surface. Each patch covers 4 units of length in u and
// in v. Grids of patches have u running fastest; patches that are passed in or returned have u and v exchanged compared
// with the surface, which orientation code 0 means.
class PELMORA_EXPORT VekSubdivSurface : public VekSurface {
 public:
  // nU * nV patches, copied; their u runs along the surface's.
  VekSubdivSurface(VekGeoFactory* holder, int nU, int nV, const VekMathNurbsBipar* const* patches);
  struct Grid;
  VekSubdivSurface(VekGeoFactory* holder, std::shared_ptr<const Grid> grid);
  static constexpr unsigned kType = VekSubdivSurfaceType;
  int IsATypeOf(unsigned type) const override { return type == kType || VekSurface::IsATypeOf(type); }
  unsigned GetType() const override { return kType; }
  const char* IsA() const override { return "VekSubdivSurface"; }
  void Write(VekGeometryWriter& out) const override;
  static VekGeometry* Read(VekGeometryReader& in);

  // Creates copies of the patches, each with an orientation code; the caller deletes them and both arrays. Returns 0.
  int CreatePatchGrid(VekSoftwareConfiguration* configuration, int& nU, int& nV, VekMathNurbsBipar**& patches,
                      int*& orientation) const;
  VekMathSetOfLongs* GetGridSize() const;                                                       // new: nU, nV
  void GetLengthTransformations(VekMathTransformation1D& u, VekMathTransformation1D& v) const;  // length to patches
  void GetSideCounts(int four[4]) const;  // patches added by extension: u low, u high, v low, v high
  // The same copies with a flag each, 0 for sound patches, when the surface was extended on the sides of the mask.
  int CreateProvidedGrid(VekSoftwareConfiguration* configuration, int mask, int& nU, int& nV,
                         VekMathNurbsBipar**& patches, unsigned char*& flags) const;
  // Extends by `widths` patches (u low, u high, v low, v high). `ring` is the whole new grid, in which the entries of
  // the present one are null; the surface takes ownership of its patches. Returns 0 on success.
  int UpdateGrid(VekSoftwareConfiguration* configuration, const int widths[4], VekMathNurbsBipar** ring,
                 const unsigned char* flags);

  using VekSurface::GetMaxLimits;
  void GetMaxLimits(VekSurLimits& limits) const override;
  int GetContinuityInPatch(int i, int j) const override;
  void EvalJet(int patchU, int patchV, double u, double v, int order, double* jet) const override;
  void EvalJet(int patchU, int patchV, const VekMathInterval& u, const VekMathInterval& v, int order,
               VekMathInterval* jet) const override;

 protected:
  static std::shared_ptr<const Grid> ReadGrid(VekGeometryReader& in);

 private:
  const Grid& GetGrid() const { return *grid_.load(std::memory_order_acquire); }
  void Adopt(std::shared_ptr<const Grid> grid);

  std::shared_ptr<const Grid> owned_;
  std::atomic<const Grid*> grid_{nullptr};
};
