#pragma once

#include "pelmora/framework/VekGeoOperator.h"

class VekCrvLimits;
class VekPCurve;
class VekSurface;

// Lays curves that run on a grid of surfaces, or close to it, down on it.
//
// All curves are laid down whole, or there is no result. The smallest distance that serves is taken: up to 1000
// resolutions, or up to the distance that the caller allows where that is more. A curve that runs beside the grid lies
// on its border. Results are p-curves, each on one surface: those of the first curve come first, in the sense and the
// order in which it runs, each beginning where the last one ended.
class PELMORA_EXPORT VekLayDownCrvSur : public VekGeoOperator {
 public:
  explicit VekLayDownCrvSur(VekGeoFactory* factory);
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  static const VekOzmVirtualMetaClass& StaticMetaClass();

  virtual void SetLayDownDistance(double distance) = 0;
  // NURBS surfaces may be used up to their maximal limits, in directions in which the grid is one cell wide and open.
  virtual void SetExpandDomain(bool on) = 0;
  // When at least one curve is a conic, curves that already are p-curves of the surfaces are returned unchanged.
  virtual void SetKeepInvariantInputCurveMode(bool on) = 0;
  virtual bool GetResultFlag() const = 0;  // always false

  virtual void BeginningCurve() = 0;
  virtual bool NextCurve() = 0;
  // Of the current result. The p-curve belongs to the factory from now on; later calls return the same one.
  virtual VekPCurve* GetCurve(VekSurface*& support, VekCrvLimits& limits) = 0;
  virtual int GetInputCurveIndex() const = 0;  // from 0

  // How far the curves are from the surfaces at most, also when they could not be laid down: on which curve, from 1,
  // and which surface is nearest there, from 0. -1 when nothing was measured.
  virtual double GetMaxDistance(int& curve, int& iu, int& iv) const = 0;
  // How far the curves that were laid down are from the surfaces at most. Without arguments: -1 when one of them could
  // not be laid down. With two: the largest distance tried when the first curve starts farther off. The arguments
  // become 0.
  virtual double GetLayDownDistance(int&, int&) const = 0;
  virtual double GetLayDownDistance(int&) const = 0;
  virtual double GetLayDownDistance() const = 0;
};
