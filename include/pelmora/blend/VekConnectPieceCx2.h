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
struct VekBlendPieceInput;
struct VekBlendTwistZone;

// One connected piece of a blend. Most kinds of blends have one surface for each piece. Others have one for each pair
// of supports, which `first` and `second` choose, in any order; a pair without one is an error.
//
// The operator that made it owns it. Surfaces and borders belong to the factory and outlive it. Curve parameters refer
// to the contact of a support: the curve along which the blend touches that support. Supports count from 0. A spine
// counts as one more support after the last one, and a second spine follows it.
class PELMORA_EXPORT VekConnectPieceCx2 : public VekConnectPiece {
 public:
  explicit VekConnectPieceCx2(const VekBlendPieceInput& input);
  ~VekConnectPieceCx2() override;

  void Prepare();  // finds the contacts; must be called first by whoever creates a piece

  // --- The surface
  enum Border { kOnSupport0 = 1, kOnSupport1 = 2, kStartSection = 4, kEndSection = 8 };
  static constexpr int kMakeOnly = 1303, kBordersOnGiven = 4;
  // Creates the surface between two places on the contact of `support`, and the borders that `flags` selects, in the
  // order of Border. A border is a curve on the surface, or a point if it has no length; borders that are not selected
  // become null. Without flags, `borders` may be null. For other pairs than 0 and 1, kOnSupport0 and kOnSupport1 stand
  // for the two supports of the pair, in the order of the kind of blend. A surface that touches a third support between
  // its own two is the same for all pairs of them. `status` returns the orientation of the surface: 1 when its normal
  // at the first support points like the normal of that support, turned to the side of the blend.
  //
  // Later calls return the same surface and only create borders; for the same range, they also return the first borders
  // on the supports. With kMakeOnly in `status`, each call creates everything again, and the contacts do not refer to
  // the borders. With kBordersOnGiven, the borders lie on the surface passed in. After an error, no geometry remains.
  virtual void CreateSurface(VekSurface*& surface, int& status, const VekCrvParam& start, const VekCrvParam& end,
                             int support, int flags, VekGeometry** borders /*4*/, int first = 0, int second = 1);
  // Also gives the limits of each border that is a curve. When a section continues to a third support, they select the
  // part between the two given supports, if the borders on both are requested.
  void CreateSurfaceWithLimits(VekSurface*& surface, int& status, const VekCrvParam& start, const VekCrvParam& end,
                               int support, int flags, VekGeometry** borders /*4*/, VekCrvLimits* limits /*4*/,
                               int first = 0, int second = 1);

  // Extends the range of the surface made after this call, and of its borders on the supports, to at least these two
  // places. A surface that is already kept does not grow: its borders reach to its ends at most.
  void ExtendTrackRange(const VekCrvParam& start, const VekCrvParam& end, int support, int first = 0, int second = 1);

  // Null unless the blend continues the curvature of its supports.
  VekConnectG2Piece* GetG2Piece() const { return g2_.get(); }

  // `direction`: the parameter of the surface that runs from one support to the other, 1 = u, 2 = v. `orientation`: 1
  // when the other parameter increases along the contacts, else -1. Raises an internal error before CreateSurface.
  virtual void GetConnectSurfaceDirection(int& direction, int& orientation, int first = 0, int second = 1) const;

  // --- The contacts
  // Gives the ends of the contact, the lower parameter first. `orientation`: -1 when the blend runs against a support
  // that is a curve, or against its spine, else 1. Exception: on the spine of a blend that lies on a surface, `start`
  // belongs to the start of the piece, even if it is higher. Writes nothing when the contact is a point of a surface,
  // or the support itself.
  void GetSupportCurveLimits(VekCrvParam& start, VekCrvParam& end, int& orientation, int support) const;
  // Gives the contact: a curve, or a point if the support is a point or the blend touches it at a single point. It then
  // belongs to the factory. For the spine, gives the spine itself. Null for an unknown support.
  void GetSupportContact(int support, VekGeometry*& contact, int& orientation);
  // Returns the contact as a curve on the support, or the support if that is a curve; null for a point. Borrowed:
  // it goes with the operator, unless GetSupportContact has given it, too.
  VekCurve* GetGuide(int support) const;
  // Returns 1 when the blend lies on the left of the contact, -1 when on the right, 0 when on both sides; seen with the
  // normal of the support turned to the side of the blend. For the spine: 2 along it, -2 against it.
  int GetContactOrientation(int support) const;
  // Finds the place on the contact of support `to` that belongs to the same section as a place on the contact of
  // `from`. Writes nothing when one of the contacts is a point.
  void Report(int from, const VekCrvParam& param, int to, VekCrvParam& result) const;
  // Finds the place on the contact of `support` whose section passes through a place on the surface of the blend.
  // Raises an internal error before CreateSurface, and when there is no such section.
  void ReportFromConnectSurface(const VekSurParam& place, int support, VekCrvParam& result, int first = 0,
                                int second = 1) const;
  // The numbers that the caller has given to the supports (VekConnect::SetSupportIndexTable); -1: none.
  void SetSupportIndexTable(std::vector<int> indices) { supportIndices_ = std::move(indices); }
  int GetSupportIndex(int support) const;

  // --- Twists: places where the ball is too large for its supports, so that the surface folds back over itself
  // Appends the twisted zones between two places, as pairs of parameters on the contact of `support`, and the cause of
  // each: 1 the first support, 2 the second, 4 both, 3 neither (the middle of the sections folds), 5 unknown. Returns
  // false when there are none. When a contact is a point and the sections are no arcs, the whole piece is twisted.
  bool TwistedSurface(const VekCrvParam& start, const VekCrvParam& end, int support, VekMathSetOfLongs& kinds,
                      VekMathSetOfPointsND& zones) const;
  // Does the same without recording the run.
  virtual bool RunTwistDetection(const VekCrvParam& start, const VekCrvParam& end, int support,
                                 VekMathSetOfLongs& kinds, VekMathSetOfPointsND& zones) const;
  // `kind`: the cause of the first zone, 5 for a sweep, or 0. The result is always true between curves. It is always
  // false for circles that a curve holds, and between surfaces, except for chamfers and sweeps.
  bool TwistedSurface(const VekCrvParam& start, const VekCrvParam& end, int support, int& kind) const;
  // Returns false for blends whose twists do not depend on a radius that callers choose: chamfers, circles that a curve
  // holds, and balls that touch three surfaces.
  virtual bool IsTwistDetectionPertinent() const { return true; }

  // --- Ends that were deformed to reach a given point (VekConnect::SetPointingPoint)
  bool IsPointingDeformed(int end) const;  // 0 the start, 1 the end
  VekPointingDeformationInfo GetPointingDeformationInfo() const;
  // Gives, at that point, the distance of the contacts from their supports, and the angle between the supports. Returns
  // false, and zeros, when no end was deformed.
  bool GetPointingParameters(double& gap, double& angle) const;
  // Appends the stretches on the contact of `support`, between two places, where a deformed end exceeds the largest gap
  // or sharpness that is allowed. Returns false when there are none.
  bool GetPointingQualityRanges(const VekCrvParam& start, const VekCrvParam& end, int support, double maxGap,
                                double maxSharpness, VekMathSetOfPointsND& ranges) const;
  void DumpPointingDeformation(VekOzmOutput& out) const;
  void WritePointingDeformation(VekOzmStream& stream) const;
  static VekPointingDeformationInfo ReadPointingDeformation(VekOzmStream& stream, const VekGeoQBRScaleManager* scale);
  // Writes the differences to `out`.
  bool ComparePointingDeformation(const VekPointingDeformationInfo& recorded, VekOzmOutput& out) const;

  // Deforms a parallel by up to 1000 resolutions, so that it passes through two given places of its surface, in given
  // directions (the derivatives of u and v along the track) unless these are null. The contact is replaced by another
  // curve, to which `start` and `end` then refer. Returns 1; with a null `start` or `end`, nothing changes. Returns 0,
  // without a change, when that is too far or off the surface, and for other blends.
  virtual int DeformTracks(VekCrvParam* /*start*/, const VekSurParam* /*startTarget*/, VekCrvParam* /*end*/,
                           const VekSurParam* /*endTarget*/, int, int, const double* /*startDirection*/,
                           const double* /*endDirection*/) {
    return 0;
  }

  // --- The sections. These raise an internal error when the sections are no arcs, except for kinds that override them.
  virtual void GetFilletRadius(int support, const VekCrvParam& param, double& radius) const;
  // For balls: gives the unit vector from the centre to the contact. Returns 0, or E_FAIL when there is none.
  int GetContactDirection(int support, const VekCrvParam& param, VekMathVector& direction) const;
  // For a ball that rolls along an edge: finds out whether it touches the first (0) or the second face of that edge.
  // Returns 0, or E_FAIL and false when there is no such face, and for modes other than 0.
  int IsTangentToEdgeFace(int face, int support, const VekCrvParam& param, int mode, bool& answer) const;
  int IsCentreOnFaceNormal(int face, int support, const VekCrvParam& param, int mode, bool& answer) const {
    return IsTangentToEdgeFace(face, support, param, mode, answer);
  }
  // Gives the places on the spine at both ends of the piece. Raises an internal error without a spine.
  void GetSpineLimits(VekCrvParam& start, VekCrvParam& end) const;
  // Creates the section at a place on the contact of `support`, from support `first` to `second`, with its limits. Null
  // when it would be closed.
  virtual void CreateCurve(VekCurve*& section, VekCrvLimits& limits, const VekCrvParam& param, int support,
                           int first = 0, int second = 1);
  // Estimates the largest gap between an approximation of the blend and a support, at a place on its contact. The
  // approximation deviates by `deviation` there, which changes by `change` while the contact moves by `tangent`.
  // Returns false, and 0, for blends of a point, on a curve of a face, with two radii, and without a surface, and for
  // drafts that leave edges.
  virtual bool ComputeMaxGap(int support, const VekCrvParam& param, const double* deviation, const double* change,
                             const double* tangent, double& gap) const;
  // Gives an upper estimate for many places: it uses the place with the largest deviation, the largest change and the
  // shortest tangent. `gaps` receives the same value four times, once for each border. Returns false, and writes
  // nothing, when the lists are empty or have different lengths.
  bool ComputeMaxGapAtWorstPoint(const VekMathSetOfLongs& supports, const VekListPtrVekCrvParam& params,
                                 const VekMathSetOfVectors& deviations, const VekMathSetOfVectors& changes,
                                 const VekMathSetOfVectors& tangents, VekRawColldouble& gaps) const;
  int GetNumberOfPoints() const;
  int GetDimension() const;
  void GetEndPoints(double* first, double* last) const;  // GetDimension() numbers at each end, the unknowns first
  int GetConfiguration() const { return rest_; }         // VekBlendRest
  // For blends without a surface: returns whether the piece stays at one place of its curve.
  virtual bool IsDegenerate() const { return false; }
  // For drafts from two edges: gives by how much the largest angle of each exceeds its least; else false.
  virtual bool GetStartAndEndCompleteness(double* /*margins*/) const { return false; }
  // For blends without a surface: whether the piece runs against its curve, or stays at one point of it.
  virtual bool IsTurnedBack() const { return false; }
  // For blends between surfaces: returns whether the piece is closed, so that its last section is the first one again.
  bool HasCoincidentPoints() const;
  // Only some kinds of blends support these two; the others raise an internal error. Between a curve and a surface, the
  // first one gives an int: 0 for key 101, the type of the tool for key 102.
  virtual void GetCaracteristicInformation(int key, void* information) const;
  virtual bool IsExtrapolable() const;
  // Numbers of both ends. Ends of different pieces that coincide have the same number.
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
  // Creates an independent copy of this piece, which this piece owns. Parameters have the same meaning on both. The
  // copy has its own contacts, and copies of the surface and the borders if these exist; they belong to the factory.
  enum DuplicateMode { kOwnGuides = 0, kSharedGuides = 1 };  // kOwnGuides also copies the curves of GetGuide
  VekConnectPieceCx2* Duplicate(int mode);
  void AddDuplicate(VekConnectPieceCx2* piece);  // takes it over
  // Creates a new piece of the same blend, for the part of the track from t0 to t1.
  std::unique_ptr<VekConnectPieceCx2> CreatePart(double t0, double t1) const;

  // Lets a caller store places on curves, and a number, with the piece. At first there are none, and the number is -1.
  void SetCrvParams(const VekSetOfCrvParams& params, int value) { crvParams_ = params, crvParamsValue_ = value; }
  void GetCrvParams(VekSetOfCrvParams& params, int& value) const { params = crvParams_, value = crvParamsValue_; }

  // --- The track: a parameter that runs along the piece, starting with 0
  double GetLength() const;
  void ReportCI(int support, const VekCrvParam& param, double& track) const;
  void ReportOnTrack(double track, int support, VekCrvParam& param) const;

  // For records of operators that work on a piece: write and read its whole definition. Read also reads `input`, and
  // returns null when there is no such piece. `hasBends`, `hasSections`: false for old records, which do not contain
  // the bends of contacts at boundaries, or whether sections are conics.
  void Write(VekOzmStream& stream) const;
  static std::unique_ptr<VekConnectPieceCx2> Read(VekOzmStream& stream, VekConnectInput& input, bool hasBends = true,
                                                  bool hasSections = true);
  void DumpSupports(VekOzmOutput& out) const;
  // For records of the whole blend. The caller must remove the surface. It is null for sections other than arcs,
  // because the records of tools do not contain these.
  VekConnectPieceSummary Summarize() const;
  VekSurface* CreateSurfaceForRecord();
  // Creates the point at which the blend touches a support; null for a contact along a curve.
  VekPoint* CreateRestingPoint(int support) const;
  VekGeoFactory* GetFactory() const { return factory_; }
  VekSoftwareConfiguration* GetSoftwareConfiguration() const { return softwareConfiguration_; }

 protected:
  template <class Tool>
  const Tool& GetTool() const {
    return static_cast<const Tool&>(*tool_);
  }
  // The curve along which the sizes vary, or null. The layout has its column.
  virtual VekCurve* GetSpine() const { return nullptr; }
  void AddSpine(VekCurve* spine);  // behind the supports, or behind the first spine
  // The surface of these rows, that of the layout's face with this number; `orientation` as for CreateSurface. Null
  // only when there is no surface of these rows.
  virtual VekSurface* CreateBlendSurface(int face, const VekBlendArc& rows, int& orientation) = 0;
  // Creates the curve on the surface along which these rows touch the support between the two of their face.
  virtual VekPCurve* CreateInnerBorder(VekSurface*, const VekBlendArc& /*rows*/) const { return nullptr; }

  // Finds where the sections between the first two contacts of the layout fold.
  virtual std::vector<VekBlendTwistZone> FindTwists(const VekBlendLayout& layout) const;

  std::vector<double> EvalRow(double track) const;
  std::vector<double> EvalRow(int support, const VekCrvParam& param) const;  // at a place on a contact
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
  // Raise an internal error unless the support or the spine exists, or has a contact curve.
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
    TrackRange range, leastRange;  // the range that it has, and the range that ExtendTrackRange requests
    struct Border {
      VekPCurve* curve = nullptr;  // the surface's own, which is also a curve of the contact; borrowed
      TrackRange range;
    } borders[kMostPlaces];  // by support
  };
  void CreateBorders(const Face& face, VekSurface* surface, double t0, double t1, const VekCrvParam& start,
                     const VekCrvParam& end, int support, int flags, VekGeometry** borders) const;
  int OrientG2Blend() const;
  bool PairByTrack(int support, const VekPCurve& border, double t0, double t1, VekMathSetOfPointsND& pairs) const;
  void MergeBorder(Face& face, int support, VekPCurve* border, double t0, double t1);
  void CopySurface(const VekConnectPieceCx2& other, size_t face);

  VekPoint* restingPoint_ = nullptr;  // made at first use; it belongs to the factory
  std::vector<Face> faces_;           // as in the layout
  std::vector<int> supportIndices_;
  unsigned extremities_[2] = {0, 0};
  int diagnostics_[2] = {0, 0};
  VekSetOfCrvParams crvParams_;
  int crvParamsValue_ = -1;
  std::vector<std::unique_ptr<VekConnectPieceCx2>> duplicates_;  // the last member: they may share the guides above
};
