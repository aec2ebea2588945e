#pragma once

// Why a march ended. Always a single value, never a combination.
enum VekMathMarchingDiagnostic {
  VekMathNotMarched = 0,                     // no march yet, or the start end of a one-way march from an interior point
  VekMathStopByDomain = 1,                   // on the border of the base domain
  VekMathStopByStartingPoint = 2,            // closed: back at the start
  VekMathStopInsideDomain = 4,               // could not go on, nothing reached
  VekMathStopByUserConstraint = 8,           // on a constraint's zero
  VekMathStopByEndPoints = 16,               // on one of the given end points
  VekMathStopBySingularPoint = 32,           // on a singular point of the system
  VekMathStopByMaximumParam = 64,            // reserved, never returned
  VekMathStopOnFirstPoint = 128,             // failure: nothing beyond the start
  VekMathStopByStartingPointOnDomain = 256,  // reserved, never returned
  VekMathStopByMaxDomain = 512,              // on the border of the wide domain, outside the base domain
  VekMathTooMuchPoints = 1024                // point limit reached; the partial track is delivered
};
