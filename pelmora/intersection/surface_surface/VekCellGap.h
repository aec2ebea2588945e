#pragma once

#include "VekSurfaceCells.h"

// How far apart two parts of surfaces are that lie side by side: both are heights over one plane, and what they bend
// alike cancels. So a surface a little above another one shows in parts as large as the bends differ, however close it
// is. All ranges hold wherever both parts lie over the same place, by the coordinates t of the plane.
class VekCellGap {
 public:
  // False where one of the parts is no height over the plane between them. Parts that lie over places farther from each
  // other than the margin are apart, and nothing else is known of them; nearer ones count as over one place.
  bool Set(const VekSurfaceCell& a, const VekSurfaceBend& bendA, const VekSurfaceCell& b, const VekSurfaceBend& bendB,
           double margin);
  // Whether two parts are nearly parallel, so that this test can decide. For other parts the tangents do.
  static bool MayTell(const VekSurfaceCell& a, const VekSurfaceCell& b);
  bool IsApart(double margin) const;
  // Whether both keep within a distance of each other, wherever they lie over the same place.
  bool KeepsWithin(double distance) const;

  // The derivative of the gap along a tangent of either part, given by its weights on the part's parameters.
  struct Slope {
    VekRange value;
    VekRange change[2];  // by t
    double atCentre;     // up to centreError
    double centreError;
  };
  Slope GetSlopeAlong(int side, const double weights[2]) const;
  // The range of the derivatives of the gap by t.
  VekRange GetSlope(int p) const { return {slope_[p], slopeRadius_[p]}; }

  // How that derivative changes with t.
  VekRange GetBend(int p, int q) const { return bend_[p][q]; }
  // The direction in which the gap bends most at the centre, and how it bends along it.
  VekRange GetGreatestBend(double direction[2]) const;
  // The slope at the centre of the rectangle.
  VekRange GetSlopeAtCentre(int p) const { return {slope_[p], slopeError_[p]}; }

  // Where both lie: a rectangle of the plane, empty when one half width is negative.
  const double* GetHalfWidths() const { return half_; }
  VekRange GetGapAtCentre() const { return {gap_, gapError_}; }
  // Parameters of a part over a place of the plane, relative to the centre of the rectangle, to first order.
  void Locate(int side, const double* t, double* uv) const;

 private:
  struct Side {
    const VekSurfaceCell* cell;
    double foot[2];          // of its centre
    VekRange along[2][2];    // of t by the parameters
    VekRange turns[2][3];    // second derivatives of t
    VekRange inverse[2][2];  // of the parameters by t
    double linear[2][2];     // the inverse at its centre
  };
  // A part's height over the plane: its slopes by t, and the second and third derivatives that its bending adds, by the
  // parameters and by how many are taken along v.
  struct Height {
    VekRange slopes[2], bends[3], steepers[4];
  };
  static bool Invert(Side& side);
  bool Fill(Side& side, const VekSurfaceBend& exact, double sign);
  bool FillFlat(Side& side, double sign);
  bool GetHeight(Side& side, const VekSurfaceBend& exact, Height& height) const;
  double GetChange(double margin) const;
  void AddHeight(const Side& side, const Height& height, double sign);
  void AddErrors(const Side& side, const Height& height);

  Side sides_[2];
  double frame_[3][3];  // two directions of the plane, and its normal
  double centre_[2], half_[2];
  // The gap as a polynomial about the centre of the rectangle, and how far it and its derivatives are from that.
  double gap_, slope_[2], curve_[2][2], third_[2][2][2];
  double gapError_, slopeError_[2], curveError_[2][2];
  double slopeRadius_[2];
  VekRange bend_[2][2];
};
