#pragma once

#include <cmath>
#include <functional>
#include <vector>

#include "VekMathInterval.h"
#include "VekMathVector.h"

class VekBlendSide;
struct VekBallCell;

// The results of a test besides whether there may be sections.
struct VekSectionPlaces {
  std::vector<VekMathInterval> stretches;  // of the spine that these belong to, one after the other
  bool areSeveral = false;                 // one place of the spine may have more than one
};

// A part of each of two surfaces, and bounds on all sections between them, which show whether a blend may have any.
struct VekSectionCells {
  // Spheres around the parts, and their mean normals on the blend's side.
  VekMathVector middles[2], normals[2];
  double reaches[2], turns[2];   // how far places lie from the middle, and normals stray
  double leastAngle, mostAngle;  // between the normals at the contacts
  const VekBallCell* const* cells;
  // For kinds whose sections belong to places of a spine: which part of it counts, and where the test writes its
  // results.
  VekMathInterval onSpine = {};
  VekSectionPlaces* places = nullptr;

  // Measured from above contacts that lie on their normals.
  VekSectionCells(const VekBlendSide* sides, const VekBallCell* const* cells);

  // How far places of a cell lie from its middle along a unit vector.
  double GetExtent(int i, const VekMathVector& along) const;
  // Whether two places may be one that stand by these vectors from a contact in each cell, up to the rooms.
  bool CanMeet(const VekMathVector* offsets, const double* rooms) const;
  // Whether a place may stand above both contacts, at heights between these.
  bool CanMeetAbove(const double* low, const double* high) const;
  // The same for heights that depend on the angle between the normals. `tell` computes the least and the greatest of
  // both. Where there is no section, it moves to the nearest angle that has one, or returns false.
  using Heights = std::function<bool(double& angle, double* low, double* high)>;
  bool CanMeet(const Heights& tell) const;
  // The same for the centre of a ball whose contacts are as far apart as this.
  bool CanMeetOnChord(double low, double high) const;
  // Whether the plane of a section, which the normals span, may hold a place that is known up to `room`.
  bool CanHold(const VekMathVector& place, double room) const;

 private:
  // Heights above each contact, and those of each contact below the tangent plane of the other one.
  struct Range {
    double low[2], high[2], leastDepth[2], mostDepth[2];
    double width;  // the greatest one between the contacts
  };
  bool FindAngles(double& first, double& last) const;
  bool CanMeetIn(Range range) const;

  double leastHalf_, mostHalf_;  // the sines of half the angles
  VekMathVector common_;         // across both mean normals, as long as the sine of their angle
  double sine_;
  // Where planes may stand between two cells: across a normal, the line that is common to both, or a way of a cell.
  VekMathVector across_[7];
  double extents_[7];  // of both cells
  int planes_ = 0;
};

// The test by which a kind excludes sections before any is found. False where the cells surely hold none.
using VekSectionTest = std::function<bool(const VekSectionCells&)>;
