#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekPCurve;
class VekSurface;

// Lays curves down on a grid of surfaces: turns curves that run on the surfaces, or close to them, into p-curves.
//
// Either all curves are laid down completely, or there is no result. The operator tries growing distances between curve
// and surfaces, up to 1000 resolutions or up to the distance that the caller allows, whichever is more. A curve that
// runs beside the grid is laid on its border. Each p-curve lies on one surface. They come in the order of the input
// curves and along each of them, and each begins where the one before ended. So there is no result either where a curve
// crosses a joint or a seam whose sides are farther apart than the resolution. Created by VekCreateLayDownCrvSur
// (pelmora/factories/ProjectionFactories.h).
class PELMORA_EXPORT VekLayDownCrvSur : public VekGeoOperator {
 public:
  explicit VekLayDownCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLayDownDistance(double distance) = 0;
  // Uses NURBS surfaces up to their maximal limits in directions in which the grid is open and one cell wide.
  virtual void SetExpandDomain(bool on) = 0;
  // Returns curves that already are p-curves of the surfaces unchanged, provided that at least one curve is a conic.
  virtual void SetKeepInvariantInputCurveMode(bool on) = 0;
  virtual bool GetResultFlag() const = 0;  // always returns false

  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  // The p-curve of the current result, with its surface and limits; it stays in the factory.
  virtual VekPCurve* GetCurve(VekSurface*& support, VekCrvLimits& limits) = 0;
  virtual int GetInputCurveIndex() const = 0;  // from 0

  // Returns the largest distance between the curves and the surfaces, also when they could not be laid down. Gives the
  // curve where it occurs, from 1, and the nearest surface there, from 0. -1 when nothing was measured.
  virtual double GetMaxDistance(int& curve, int& iu, int& iv) const = 0;
  // Return the largest distance between the surfaces and the curves that were laid down. The function without arguments
  // returns -1 when a curve could not be laid down. The one with two arguments returns the largest distance tried when
  // the first curve starts too far away. The arguments are set to 0.
  virtual double GetLayDownDistance(int&, int&) const = 0;
  virtual double GetLayDownDistance(int&) const = 0;
  virtual double GetLayDownDistance() const = 0;
};
