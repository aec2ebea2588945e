#pragma once

#include "VekNearestOnSurfaces.h"

class VekCurve;
class VekGeoFactory;
class VekPCurve;

// The image of a piece of a curve. It is removed from the factory again unless a caller takes it.
class VekLaidImage {
 public:
  VekLaidImage(VekGeoFactory* factory, VekPCurve* image) : factory_(factory), image_(image) {}
  ~VekLaidImage();
  VekLaidImage(const VekLaidImage&) = delete;
  VekLaidImage& operator=(const VekLaidImage&) = delete;

  const VekPCurve* Get() const { return image_; }
  VekPCurve* HandOver() {
    isGiven_ = true;
    return image_;
  }
  // How far the image and that piece of the curve are from each other at most, when that is more than the known
  // distance, and where on the curve.
  VekKnownValue MeasureFrom(const VekCurve* curve, double low, double high, VekKnownValue known) const;

 private:
  VekGeoFactory* const factory_;
  VekPCurve* const image_;
  bool isGiven_ = false;
};
