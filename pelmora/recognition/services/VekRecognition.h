#pragma once

#include <vector>

#include "VekCanonicShape.h"
#include "VekCrvLimits.h"
#include "VekMathAxis.h"
#include "VekMathPlane.h"
#include "VekSurLimits.h"
#include "VekSurParam.h"
#include "pelmora/recognition/VekSurfaceRecognizer.h"

class VekEdgeCurve;

// The data that recognizers share: the face, the request, and the recognized shape.

struct VekRecognizedFace {
  struct Border {
    const VekPCurve* curve;
    VekCrvLimits limits;
  };

  VekGeoFactory* factory = nullptr;
  const VekSurface* surface = nullptr;
  VekSurLimits limits;
  std::vector<Border> borders, traces;  // traces: on the neighbouring faces
  std::vector<VekEdgeCurve*> edges;     // one for each trace, which joins it to its border
  double tolerance = 0, angularTolerance = 0;
  static constexpr double kSlack = 2;  // tolerances, where a shape is tested between the places that it was fitted to
  int marching = 20, transverse = 10;  // sections, and points of a section, less one

  // Directions count from 0 here: along u, along v. A section is a line on which that parameter is constant.
  double GetLow(int direction) const;
  double GetHigh(int direction) const;
  double GetPosition(int direction, int section) const;
  VekSurParam GetPlace(int direction, double position, double ratio) const;
  std::vector<VekShapePoint> GetSection(int direction, double position) const;  // transverse + 1 points
  // For what holds all over the face: as many sections and points at least, and some on every patch.
  std::vector<double> GetAllPositions(int direction) const;
  std::vector<VekShapePoint> GetWholeSection(int direction, double position) const;
  // Some amid each patch that is much shorter than others, where sections at even distances may all miss a groove.
  std::vector<double> GetPositionsInShortPatches(int direction) const;
  // Along which side of the box a border runs: 1 and 2 low and high u, 3 and 4 low and high v, 0 none.
  int GetSide(const Border& border) const;
  // Where a line on which one parameter is constant meets a border.
  void FindCrossings(const Border& border, int direction, double position, std::vector<double>& params) const;
};

struct VekRecognitionRequest {
  enum Mode { kCanonic = 0, kFillet = 1, kChamfer = 2, kDraft = 4, kCircularSweep = 5 };
  int level = 0;  // of the configuration: the oldest ones don't recognize every kind of face
  int mode = kChamfer, canonicType = 0;
  int usesPoints = 1;  // finds cylinders also when no lines of the surface are straight
  double filletRadius[2] = {0, 0}, filletQuality = 0, validRatio = 1, margin = 0;
  int acceptsG2 = 0, acceptsAsymmetry = 0;
  double maxAsymmetry = 0, sweepRadius[2] = {0, 0};
  double draft[2] = {0, 0};
  int hasPulling = 0;
  VekMathVector pulling;
  double chamfer[4] = {0, 0, 0, 0};  // least and largest distance, least and largest angle
  int chamferType = 0, hasChamferTool = 0, wantsAllChamfers = 0;
  double chamferValues[2] = {0, 0}, healed[2] = {0, 0};
};

// Whether the second value of such a chamfer is an angle, not a length.
bool VekIsChamferWithAngle(int chamferType);

struct VekRecognizedShape {
  int nature = 0;     // SurfaceType
  int direction = 0;  // 1, 2 or 3
  VekCanonicShape canonic;
  VekMathAxis axis;
  double angle = 0;  // of a cone or draft; the deviation of a plane's normals
  VekMathVector ruling;
  VekCurve* profile = nullptr;

  // Of a fillet or circular sweep, along u and along v.
  struct Way {
    int kind = 0, type = 0;  // SurfaceType, FilletType
    double first = 0, last = 0, least = 0, largest = 0, mean = 0, opening = 0;
    bool isChordal = false;
    double chord = 0, g2Radii[2] = {-1, -1};
    double validRatio = 1;
    std::vector<int> invalid;           // sections
    int known[2] = {0, 0};              // the first and the last section that has a radius
    std::vector<VekMathPoint> centres;  // of all sections
  } ways[2];
  int canonicity = 0;

  struct FoundChamfer {
    int type, direction, bevel, orientations[2];
    double values[2];
    std::vector<int> borders;
  };
  std::vector<FoundChamfer> chamfers;

  // Everything that a replay compares and a dump prints: whole numbers, lengths, and angles with unit vectors.
  struct Numbers {
    std::vector<int> ints;
    std::vector<double> lengths, angles;
  };
  Numbers GetNumbers() const;
};
// A question about the radius of a recognized fillet, and the answer.
struct VekRecognizerService {
  int tool = 0, direction = 0, type = 0;  // VekSurfReco_AdvToolId, from 1, FilletType
  int border = -1;                        // of the face
  double value = 0, precision = 0, start = 0;
  double radii[2] = {0, 0};  // least and largest; zeros: not known
  double range[2] = {0, 0};  // of the fillet, where it has a radius; empty: all of it

  int status = 0, canonicity = 0;  // S_OK, 1 without a solution, or a failure; LawCanonicity
  std::vector<double> params;
  std::vector<VekSurParam> places;
  // Anchors of the radius law, beside their parameters.
  std::vector<int> kinds;
  std::vector<double> anchorRadii, slopes;
  std::vector<VekMathPoint> centres;

  void Forget() {
    status = canonicity = 0;
    params.clear(), places.clear(), kinds.clear(), anchorRadii.clear(), slopes.clear(), centres.clear();
  }
  VekRecognizedShape::Numbers GetNumbers() const;
};
void VekTellRecognizerService(VekOzmOutput& out, const VekRecognizerService& question,
                              const VekRecognizedShape::Numbers& numbers);
void VekTellRecognizedShape(VekOzmOutput& out, const VekRecognizedShape::Numbers& numbers);

// The ball that touches a surface along a section: every point lies at the radius from the centre, along its normal.
// The radius is negative when the normals point away from the centre.
struct VekContactBall {
  VekMathPoint centre;
  double radius = 0;
  double gap = 0;                    // how far off the centre the worst normal ends
  VekMathPoint arcCentre;            // of the section itself
  double arcRadius = 0, arcGap = 0;  // the worst distance of a point from that arc
  double opening = 0;                // of the arc; more than a half turn is possible
  bool isBent = false;               // false: the normals hardly turn, and nothing else is known
  explicit VekContactBall(const std::vector<VekShapePoint>& section);
};

// Where the normals at both ends of a section come nearest to each other: the centre of a section that leaves its
// supports with their curvature.
struct VekNormalMeeting {
  bool isFound = false;  // false: they are parallel
  VekMathPoint centre;
  double radii[2] = {0, 0};  // from the ends, along their normals: perhaps negative
  double gap = 0;            // between the normals
  VekNormalMeeting(const std::vector<VekShapePoint>& section, double angularTolerance);
};

// Each returns whether the face is what it looks for, and fills the shape.
bool VekRecognizeCanonic(const VekRecognizedFace& face, int only, VekRecognizedShape& shape);
bool VekIsRuled(const VekRecognizedFace& face, int direction);  // whether all sections of a direction are straight
bool VekIsStraight(const std::vector<VekShapePoint>& section, double tolerance);  // false for a point
bool VekRecognizeFillet(const VekRecognizedFace& face, const VekRecognitionRequest& request, VekRecognizedShape& shape);
bool VekRecognizeCircularSweep(const VekRecognizedFace& face, const VekRecognitionRequest& request,
                               VekRecognizedShape& shape);
bool VekRecognizeDraft(const VekRecognizedFace& face, const VekRecognitionRequest& request, VekRecognizedShape& shape);
bool VekRecognizeChamfer(const VekRecognizedFace& face, const VekRecognitionRequest& request,
                         VekRecognizedShape& shape);
