#pragma once

// How the bending of an arc towards a given point ended. The numbers stand in records.
enum VekPointingDiagnostic {
  VekPointingNotTried = -1,
  VekPointingNotPertinent = 1,  // the blend reaches the point by itself
  VekPointingSucceeded = 2,
  VekPointingFailedPreprocess = 3,
  VekPointingFailedMinLength = 4,  // the start is too near
  VekPointingFailedMaxLength = 5,  // nowhere do both contacts head for the point
  VekPointingFailedQuality = 6,
  VekPointingFailedTwist = 7
};

// The method that was used.
enum VekPointingStatus {
  VekPointingByInsertion = 0,
  VekPointingByRows = 1,
  VekPointingStable = 2,
  VekPointingUndeformed = 10
};

// How an arc was changed to end in a given point.
struct VekPointingRecord {
  bool isRequested = false;
  bool isBent[2] = {false, false};  // at the start, at the end
  double reach[2] = {0, 0};         // how much of the arc's parameter is bent there
  int status = -1;
  int diagnostic = VekPointingNotTried;
  double length = 0;  // from the last section that stayed to the point
};
