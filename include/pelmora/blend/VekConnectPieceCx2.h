#pragma once

#include <limits>
#include <memory>
#include <optional>
#include <vector>

#include "VekConnectPiece.h"
#include "VekCrvLimits.h"
#include "VekCrvParam.h"
#include "VekLists.h"
#include "VekSetOfCrvParams.h"
#include "pelmora/blend/VekPointingDeformationInfo.h"

class VekBlendSides;
class VekConnectG2Piece;
class VekConnectGuideContact;
class VekConnectSupport;
class VekConnectTool;
class VekCurve;
class VekGeoFactory;
class VekGeoQBRScaleManager;
class VekGeometry;
class VekMathSetOfLongs;
class VekMathSetOfPointsND;
class VekMathSetOfVectors;
class VekMathVector;
class VekOzmOutput;
class VekOzmStream;
class VekPCurve;
class VekPoint;
class VekSoftwareConfiguration;
class VekSurParam;
class VekSurface;
struct VekBlendArc;
struct VekConnectInput;
struct VekConnectPieceSummary;
struct VekBlendKind;
struct VekBlendLayout;
struct VekBlendTwistZone;

// One unbroken piece of a blend. It makes one surface, or one between each pair of supports that its kind names: then
// `first` and `second` choose the pair, in any order. A pair without a surface raises an internal error.
//
// Its driver owns it. Surfaces and borders that it makes belong to the factory and outlive it. A curve parameter refers
// to the contact of the given support: the curve along which the blend touches it. Supports count from 0; the spine, if
// there is one, counts as the last, and behind it a second one.
class PELMORA_EXPORT VekConnectPieceCx2 : public VekConnectPiece {
 public:
  ~VekConnectPieceCx2() override;

  void Prepare();  // finds the contacts; whoever makes a piece calls it first

  // --- The surface
  enum Border { kOnSupport0 = 1, kOnSupport1 = 2, kStartSection = 4, kEndSection = 8 };
  static constexpr int kMakeOnly = 1303, kBordersOnGiven = 4;
  // Makes the surface between two places, and the borders that `flags` selects, in the order of Border: each is a curve
  // on the surface, or a point where it has no length; the others become null. Without flags, `borders` may be null.
  // For other supports than 0 and 1, kOnSupport0 and kOnSupport1 mean the pair in the kind's order. A surface that
  // touches a third support between its own two serves all pairs of them. `status` returns the surface's orientation:
  // +1 when its normal at the first support has the sense of that support's, turned to the blend's side.
  //
  // The first surface is kept: later calls return it and only make borders; for the same range they also return the
  // first borders on the supports. With kMakeOnly in `status` nothing is kept, and the contacts don't know the borders;
  // with kBordersOnGiven the borders lie on the surface passed in. An error leaves no geometry behind. When `support`
  // is a point, nothing is made or written.
  virtual void CreateSurface(VekSurface*& surface, int& status, const VekCrvParam& start, const VekCrvParam& end,
                             int support, int flags, VekGeometry** borders /*4*/, int first = 0, int second = 1);
  // The same, with the limits of each border that is a curve. Where a section continues to a third support, they
  // enclose the part between the given two, if the borders on both are asked for.
  void CreateSurfaceWithLimits(VekSurface*& surface, int& status, const VekCrvParam& start, const VekCrvParam& end,
                               int support, int flags, VekGeometry** borders /*4*/, VekCrvLimits* limits /*4*/,
                               int first = 0, int second = 1);

  // Extends the range of the surface made after this call, and of its borders on the supports, to at least these two
  // places. A surface that is already kept does not grow: its borders reach to its ends at most.
  void ExtendTrackRange(const VekCrvParam& start, const VekCrvParam& end, int support, int first = 0, int second = 1);

  // For blends that continue the curvature of their supports; null for others.
  VekConnectG2Piece* GetG2Piece() const { return g2_.get(); }

  // `direction`: the parameter of the surface that runs from support to support, 1 = u, 2 = v. `orientation`: the sense
  // of the other one along the contacts. An internal error before a surface is made.
  virtual void GetConnectSurfaceDirection(int& direction, int& orientation, int first = 0, int second = 1) const;

  // --- The contacts
  // The ends of the contact, the lower parameter first; `orientation` is -1 where the blend runs against a support that
  // is a curve, or against its spine, else 1. On the spine of a blend that lies on a surface, `start` belongs to the
  // start of the piece, even if it is higher. Nothing is written where the contact is a point of a surface, or the
  // support itself.
  void GetSupportCurveLimits(VekCrvParam& start, VekCrvParam& end, int& orientation, int support) const;
  // A curve, or a point where the support is one or the blend rests on it. It belongs to the factory from then on. For
  // the spine, the spine itself; null for an unknown support.
  void GetSupportContact(int support, VekGeometry*& contact, int& orientation);
  // The contact on the surface itself, the piece's, or the support that is a curve; null where the contact is a point.
  VekCurve* GetGuide(int support) const;
  // +1 when the blend lies on the left of the contact, seen with the support's normal turned to the blend's side;
  // 0 when it lies on both sides. Of the spine, 2 when the piece runs along it, -2 when against it, 0 for neither.
  int GetContactOrientation(int support) const;
  // The place on the contact of support `to` that lies across the blend. Nothing is written where one of the contacts
  // is a point.
  void Report(int from, const VekCrvParam& param, int to, VekCrvParam& result) const;
  // Finds the place on the contact of `support` whose section passes through a place on the surface that was made. An
  // internal error without a surface or such a section.
  void ReportFromConnectSurface(const VekSurParam& place, int support, VekCrvParam& result, int first = 0,
                                int second = 1) const;
  // The caller's own numbers of the supports, as set in the driver; -1: none.
  void SetSupportIndexTable(std::vector<int> indices) { supportIndices_ = std::move(indices); }
  int GetSupportIndex(int support) const;

  // --- Twists: where the ball is too large for its supports, and the surface folds back over itself
  // Appends the zones between two places, as pairs of parameters on the contact of `support`, and the cause of each: 1
  // the first support, 2 the second, 4 both, 3 neither (the middle of the sections folds), 5 unknown. False when there
  // is none. Sections that are no arcs cannot turn about a contact that is a point: all of such a piece is twisted.
  bool TwistedSurface(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                      VekMathSetOfPointsND& zones) const;
  // The same without a record of it.
  virtual bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                 VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const;
  // `kind`: that of the first zone, or 0. Returns whether there is a zone for blends from a point, between a curve and
  // a surface, and for chamfers; but always true between curves, and always false between surfaces elsewhere.
  bool TwistedSurface(const VekCrvParam& start, const VekCrvParam& end, int support, int& kind) const;
  // False for kinds of sections that no ball belongs to: their twists are not due to a radius.
  virtual bool IsTwistDetectionPertinent() const { return true; }

  // --- Ends that were bent towards a given point
  bool IsPointingDeformed(int end) const;  // 0 the start, 1 the end
  VekPointingDeformationInfo GetPointingDeformationInfo() const;
  // At the point itself: how far the contacts lie off their supports, and the angle between the supports. False, and 0,
  // when no end was bent.
  bool GetPointingParameters(double& gap, double& angle) const;
  // Appends the stretches of the contact of `support`, between two places, on which a bent end is worse than the
  // caller allows. False when there is none.
  bool GetPointingQualityRanges(const VekCrvParam& start, const VekCrvParam& end, int support, double maxGap,
                                double maxSharpness, VekMathSetOfPointsND& ranges) const;
  void DumpPointingDeformation(VekOzmOutput& out) const;
  void WritePointingDeformation(VekOzmStream& stream) const;
  static VekPointingDeformationInfo ReadPointingDeformation(VekOzmStream& stream, const VekGeoQBRScaleManager* scale);
  // Reports what is different.
  bool ComparePointingDeformation(const VekPointingDeformationInfo& recorded, VekOzmOutput& out) const;

  // Bends a parallel by up to 1000 resolutions to pass through places of its surface, at two places of its contact, in
  // given directions (the derivatives of u and v by the track) where they are not null. The contact becomes another
  // curve, to which `start` and `end` then refer. Returns 1, also when one of these is null: then nothing changes. 0,
  // and nothing changes, when the parallel had to move too far or off its surface; and for other blends.
  virtual int DeformTracks(VekCrvParam* /*start*/, const VekSurParam* /*startTarget*/, VekCrvParam* /*end*/,
                           const VekSurParam* /*endTarget*/, int, int, const double* /*startDirection*/,
                           const double* /*endDirection*/) {
    return 0;
  }

  // --- The sections. An internal error where they are no arcs, except for kinds that override it.
  virtual void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const;
  // Of balls: the way from the centre to the contact on `support`, of length 1. 0, or E_FAIL where there is none.
  int GetContactDirection(int support, const VekCrvParam& param, VekMathVector& direction) const;
  // Whether a ball that rolls along an edge touches a face beside it there, the first one (0) or the second. 0, or
  // E_FAIL and false without such a face, and for modes other than 0.
  int IsTangentToEdgeFace(int face, int support, const VekCrvParam& param, int mode, bool& answer) const;
  int IsCentreOnFaceNormal(int face, int support, const VekCrvParam& param, int mode, bool& answer) const {
    return IsTangentToEdgeFace(face, support, param, mode, answer);
  }
  // The places on the spine along which sizes vary, at both ends of the piece. An internal error without a spine.
  void GetSpineLimits(VekCrvParam& start, VekCrvParam& end) const;
  // The section at a place on the contact of `support`, from support `first` to `second`, with its limits. Null where
  // it is closed.
  virtual void CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support,
                           int first = 0, int second = 1);
  // Estimates the largest gap between an approximation of the blend and a support, at a place on its contact. It is off
  // by `deviation` there, which changes by `change` while the contact runs along `tangent`. False, and 0, for blends of
  // a point, held by a curve on a face, with two radii, without a surface, or with two surfaces.
  bool ComputeMaxGap(int support, const VekCrvParam& param, const double* deviation, const double* change,
                     const double* tangent, double& gap) const;
  // A safe estimate for many places: at the one with the largest deviation, with the largest change and the shortest
  // tangent of all. `gaps` receives it four times, once for each border. False, and nothing written, when there are no
  // places, or not as many of each.
  bool ComputeMaxGapAtWorstPoint(const VekMathSetOfLongs& supports, const VekListPtrVekCrvParam& params,
                                 const VekMathSetOfVectors& deviations, const VekMathSetOfVectors& changes,
                                 const VekMathSetOfVectors& tangents, VekRawColldouble& gaps) const;
  int GetNumberOfPoints() const;
  int GetDimension() const;
  void GetEndPoints(double* first, double* last) const;  // the first and the last row
  int GetConfiguration() const { return rest_; }         // VekBlendRest
  // Whether a blend without a surface stays at one place of its curve.
  virtual bool IsDegenerate() const { return false; }
  // Of drafts from two edges: by how much the largest angle of each exceeds its least one. False for other blends.
  virtual bool GetStartAndEndCompleteness(double* /*margins*/) const { return false; }
  // Whether a blend without a surface runs against its curve, or rests while that runs on.
  virtual bool IsTurnedBack() const { return false; }
  // Whether a blend between surfaces closes: its last section is the first one again. False for other supports.
  bool HasCoincidentPoints() const;
  // Only some kinds of blend implement these two; for the others they raise an internal error. Between a curve and a
  // surface the first gives an int: 0 for key 101, the tool's type for key 102.
  virtual void GetCaracteristicInformation(int key, void* information) const;
  virtual bool IsExtrapolable() const;
  // Numbers of the ends among all pieces of the blend: ends with the same number coincide.
  void SetExtremityNumbers(unsigned start, unsigned end) { extremities_[0] = start, extremities_[1] = end; }
  void GetExtremityNumbers(unsigned& start, unsigned& end) const { start = extremities_[0], end = extremities_[1]; }
  // Why a blend between curves ends early: 8 where a contact turns back on its curve, and the blend goes on in another
  // piece; 16, 32 where the ball rolls over the first curve onto its first or second face, 64, 128 over the second one;
  // sums of these; else 0. Of balls that roll on an edge and a surface: 4 where the contact turns back on the edge, or
  // stays at one place of it or of the surface; 16, 32 as above; else 1. Drafts on both sides: 1 where a support ends,
  // 4 where one reaches the common surface, 5 where a draft has become upright, 7 where drafts get too long, 12 and 13
  // where the first or the second one turns back on its support (6 for the first one, when it touches a surface under a
  // given angle). Of balls whose radius varies: 10 where both surfaces bend like the ball. They are set in the sense of
  // the march, which the piece may run against.
  void SetStartAndEndDiagnostic(int start, int end);
  void GetStartAndEndDiagnostic(int& start, int& end) const { start = diagnostics_[0], end = diagnostics_[1]; }

  // --- Duplicates
  // An equal piece, owned by this one, whose changes do not affect this one. Parameters mean the same on both. It has
  // contacts of its own, and copies of the surface and the borders when these were made, which belong to the factory.
  enum DuplicateMode { kOwnGuides = 0, kSharedGuides = 1 };  // whether the curves of GetGuide are copied, too
  VekConnectPieceCx2* Duplicate(int mode);
  void AddDuplicate(VekConnectPieceCx2* piece);  // takes it over
  // A new piece of the same blend, of the track from t0 to t1.
  std::unique_ptr<VekConnectPieceCx2> CreatePart(double t0, double t1) const;

  // Places on curves, with a number, that a caller keeps with the piece: none and -1 at first.
  void SetCrvParams(const VekSetOfCrvParams& params, int value) { crvParams_ = params, crvParamsValue_ = value; }
  void GetCrvParams(VekSetOfCrvParams& params, int& value) const { params = crvParams_, value = crvParamsValue_; }

  // --- The track, a parameter from 0 along the piece
  double GetLength() const;
  void ReportCI(int support, const VekCrvParam& param, double& track) const;
  void ReportOnTrack(double track, int support, VekCrvParam& param) const;

  // For records of operators that work on a piece: all it was made of. Read also reads `input`, and returns null when
  // there is no such piece. `hasBends`: false for old records, without the bends of contacts at boundaries.
  // `hasSections`: false for those that don't say whether sections are conics.
  void Write(VekOzmStream& stream) const;
  static std::unique_ptr<VekConnectPieceCx2> Read(VekOzmStream& stream, VekConnectInput& input, bool hasBends = true,
                                                  bool hasSections = true);
  void DumpSupports(VekOzmOutput& out) const;
  // For records of the whole blend. The surface is the caller's: remove it again. Null for sections other than arcs:
  // records of tools don't contain them.
  VekConnectPieceSummary Summarize() const;
  VekSurface* CreateSurfaceForRecord();
  // A new point where the blend rests on a support, the caller's, too; null where it does not.
  VekPoint* CreateRestingPoint(int support) const;
  VekGeoFactory* GetFactory() const { return factory_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return softwareConfiguration_; }

 protected:
  // `supports`: as many as the kind has; copied, their geometry is borrowed.
  VekConnectPieceCx2(VekGeoFactory* factory, VekSoftwareConfiguration* softwareConfiguration, const VekBlendKind& kind,
                     const VekConnectSupport* supports, const VekConnectTool* tool, int rest, VekBlendArc arc);
  // Along which the sizes vary; null for none. The layout names its column.
  virtual VekCurve* GetSpine() const { return nullptr; }
  void AddSpine(VekCurve* spine);  // behind the supports, or behind the first spine
  // The surface of these rows, that of the layout's face with this number; `orientation` as for CreateSurface. Null
  // only when the rows make none.
  virtual VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) = 0;
  // Where these rows touch the support between those of their face, as a curve on the surface.
  virtual VekPCurve* CreateInnerBorder(VekSurface*, const VekBlendArc& /*rows*/) const { return nullptr; }

  // Where the sections between two contacts, which the layout has as its first ones, fold.
  virtual std::vector<VekBlendTwistZone> FindTwists(const VekBlendLayout& layout) const;

  std::vector<double> EvalRow(double track) const;
  void CreateGuideCurves();  // lines and circles where the contacts are such, else splines through the rows
  void OrientContacts();
  VekBlendSides GetSides() const;                      // of the supports
  VekGeometry* GetSupportGeometry(int support) const;  // what the blend leaves: of a curve that holds it, the face
  // -1 where the surface that these rows made turns its back to the side of a support on which the blend lies, else 1.
  int FindOrientation(const VekSurface& surface, int support, const VekBlendArc& rows) const;
  double MeasureResponse(int support, const std::vector<double>& row, const VekMathVector& shift,
                         const VekMathVector& turn) const;
  bool ComputeMaxGapByResponse(int support, const VekCrvParam& param, const VekMathVector& deviation,
                               const VekMathVector& change, double speed, double& gap) const;
  void MeasurePointedEnd(int end, double& gap, double& sharpness) const;
  bool AreSurfaces() const;           // both supports
  bool IsResting(int support) const;  // touches its surface or curve in one point only
  // An internal error unless a support or the spine, or a contact curve on it, is there.
  void CheckSupport(int support, const char* operation) const;
  void CheckContact(int support, const char* operation) const;
  // The layout's face between two supports; an internal error when there is none.
  size_t FindFace(int first, int second, const char* operation) const;

  VekGeoFactory* const factory_;
  VekSoftwareConfiguration* const softwareConfiguration_;
  const VekBlendKind& kind_;
  const VekBlendLayout& layout_;  // of the kind
  const VekConnectTool* const tool_;
  const int rest_;                       // VekBlendRest
  const int count_;                      // of supports
  static constexpr int kMostPlaces = 4;  // supports and spines
  std::unique_ptr<VekConnectSupport> supports_[kMostPlaces];
  std::unique_ptr<VekConnectGuideContact> contacts_[kMostPlaces];
  std::unique_ptr<VekBlendArc> arc_;
  std::unique_ptr<VekConnectG2Piece> g2_;

 private:
  struct GuideSamples;
  struct TrackRange {  // empty at first
    double start = std::numeric_limits<double>::infinity(), end = -start;
  };
  bool AreCurves() const;                        // both supports
  std::optional<double> GetConicWeight() const;  // of the poles of sections that are conics
  VekMathVector FindHalfTurnSide(double track, const VekMathVector& from, int first, int second) const;
  void RunWithCurves();
  bool IsSpine(int support) const;
  int GetParamColumn(int support) const;
  int GetSenseOnCurve(int support) const;  // -1 when its parameter falls along the piece
  void OrientContactsOnCurves();
  VekPCurve* CreateCircularGuide(int support, std::vector<double>& params);
  VekPCurve* CreateLinearGuide(int support, std::vector<double>& params);
  double ProjectOnGuide(int support, double track) const;
  struct Face {
    Face(int first, int second, int inner) : supports{first, second}, inner(inner) {}
    bool IsTouching(int support) const {
      return support == supports[0] || support == supports[1] || (support == inner && inner >= 0);
    }
    const int supports[2], inner;   // between which it lies, and what it touches inside, or -1
    VekSurface* surface = nullptr;  // what the first call made
    int orientation = 1;
    TrackRange range, leastRange;  // what it was made of, and what was asked for besides
    struct Border {
      VekPCurve* curve = nullptr;  // the surface's own, which the contact knows of; borrowed
      TrackRange range;
    } borders[kMostPlaces];  // by support
  };
  void CreateBorders(const Face& face, VekSurface* surface, double t0, double t1, const VekCrvParam& start,
                     const VekCrvParam& end, int support, int flags, VekGeometry** borders) const;
  int OrientG2Blend() const;
  bool PairByTrack(int support, const VekPCurve& border, double t0, double t1, VekMathSetOfPointsND& pairs) const;
  void MergeBorder(Face& face, int support, VekPCurve* border, double t0, double t1);
  void CopySurface(const VekConnectPieceCx2& other, size_t face);

  VekPoint* restingPoint_ = nullptr;  // made when it is asked for; the factory's
  std::vector<Face> faces_;           // as in the layout
  std::vector<int> supportIndices_;
  unsigned extremities_[2] = {0, 0};
  int diagnostics_[2] = {0, 0};
  VekSetOfCrvParams crvParams_;
  int crvParamsValue_ = -1;
  std::vector<std::unique_ptr<VekConnectPieceCx2>> duplicates_;  // the last member: they may share the guides above
};
