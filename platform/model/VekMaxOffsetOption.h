#pragma once

// What is known about the offsets to one side.
enum VekThresholdType {
  VekThresholdUndefined = 0,  // not computed
  VekThresholdNull,           // none is possible
  VekThresholdFinite,         // up to a threshold
  VekThresholdInfinite        // all
};
enum VekMaxOffsetRunOption { VekMaxOffsetNegativeSide = 1, VekMaxOffsetPositiveSide = 2, VekMaxOffsetBothSides = 3 };
