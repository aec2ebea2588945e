#pragma once

#include <vector>

#include "VekMathVector.h"

class VekConnectSupport;
class VekCurve;
class VekMathNxNFullMatrix;
class VekMeantShape;
class VekPCurve;
class VekSurface;

// A point or vector that changes with the parameter of a track: its value and two derivatives.
struct VekBlendMotion {
  VekMathVector value, first, second;
};

// A surface where a blend touches it.
struct VekBlendContact {
  VekMathVector P, Pu, Pv;  // the point and its derivatives
  VekMathVector N, Nu, Nv;  // the surface's unit normal, whatever the side, and its derivatives
  bool isRegular = true;    // false at poles and apexes, where N is a limit
  // How the point moves when the parameters move by d, two values.
  VekMathVector GetWay(const double* d) const { return Pu * d[0] + Pv * d[1]; }
  // Returns by how much the parameters move when the point moves by the part of `way` that lies in the tangent plane.
  // Returns false where the surface has none.
  bool FindMove(const VekMathVector& way, double* d) const {
    const VekMathVector normal = Pu ^ Pv;
    const double square = normal.SquareNorm();
    if (!(square > 0)) return false;
    d[0] = ((way ^ Pv) * normal) / square, d[1] = ((Pu ^ way) * normal) / square;
    return true;
  }
};

// A border belongs to the next patch, which may have another normal there: samples of a cell stay inside by this part
// of it.
constexpr double kVekInside = 1e-6;
// An offset may fold between samples where its areas differ: by this part of that beside one of them.
constexpr double kVekFoldsBeside = 0.25;
// Directions with a smaller sine between them are parallel: a section there is closed, a half turn, or has no plane.
constexpr double kVekParallelSine = 1e-3;
// What a few samples show of a cell that is nearly linear, times this, is all of it.
constexpr double kVekUnseen = 1.1;

// One support of a blend: a surface with the side on which the blend lies (+1 where the normal points to, -1 behind), a
// curve, which may have the normal of a face that it runs on, or a point, which has no parameters. A copyable value
// that borrows the geometry, for one thread at a time.
class VekBlendSide {
 public:
  VekBlendSide() = default;
  VekBlendSide(const VekSurface* surface, int side) : surface_(surface), side_(side < 0 ? -1 : 1) {}
  explicit VekBlendSide(const VekCurve* curve) : curve_(curve) {}
  explicit VekBlendSide(const VekMathVector& point) : point_(point) {}
  explicit VekBlendSide(const VekConnectSupport& support);
  // The same curve, with parameters that are nearly lengths: marches and section rows depend on it.
  VekBlendSide WithLengths() const;
  // The same curve with the face of a p-curve that it corresponds to, or is, and the side of that face.
  VekBlendSide OnFace(const VekPCurve* onFace, int side) const;

  const VekSurface* GetSurface() const { return surface_; }  // null for a curve or a point
  const VekCurve* GetCurve() const { return curve_; }        // null for others
  int GetNumberOfParams() const { return surface_ ? 2 : curve_ ? 1 : 0; }
  bool HasNormal() const { return surface_ || onFace_; }
  int GetSide() const { return side_; }
  VekMathVector EvalPoint(const double* uv) const;
  VekMathVector EvalNormal(const double* uv) const;  // a unit vector whatever the side; null where there is none
  VekMathVector EvalNormalToBlend(const double* uv) const { return EvalNormal(uv) * side_; }
  double GetParamScale() const { return scale_; }  // a parameter is the curve's own times this
  // What units of the parameters of a surface are worth in length, on average: 1 where they are nearly lengths. Marches
  // and section rows measure by it.
  void FindLengths(double* lengths) const;
  // Of a curve: its own parameter there. Blends may go round a closed spine and on beyond its end: there the parameter
  // starts again.
  double GetOwnParam(double t) const;
  // What a march may not leave is told as a length, and compared with tolerances: sines and shares times this.
  double GetModelScale() const;
  // Appends the places of a curve between these where its formula changes, or that of its face's normal.
  void AddFormulaBreaks(double low, double high, std::vector<double>& places) const;
  // By default a closed curve ends where it begins while a blend is marched. With this call the march goes round.
  void GoRound() { goesRound_ = true, lastOnCurve_ = {}; }
  // Of a curve: its point and up to three derivatives.
  void EvalCurve(double t, VekMathVector* derivatives, int order = 3) const;
  // Of a curve on a face, which runs through `point`: how the normal there moves, with up to two derivatives.
  void EvalFaceNormal(double t, const VekBlendMotion& point, int order, VekBlendMotion& normal) const;
  // Offsets of surfaces that bend more sharply than that fold back, and their normal turns over there.
  bool MayFold() const;
  // The area of such a surface as a part of that which it is the offset of: negative where it runs back.
  double EvalFold(const double* uv) const;
  // Of a surface.
  void Eval(const double* uv, bool withNormalDerivs, VekBlendContact& contact) const;
  VekBlendContact Eval(const double* uv, bool withNormalDerivs) const {
    VekBlendContact contact;
    Eval(uv, withNormalDerivs, contact);
    return contact;
  }
  // The same of one patch, which goes on beyond its limits.
  void EvalPatch(const int* patch, const double* uv, bool withNormalDerivs, VekBlendContact& contact) const;
  // How the contact and the normal there, null where there is none, move when the parameters move by d1 and d2.
  void EvalAlong(const double* uv, const double* d1, const double* d2, VekBlendMotion& point,
                 VekBlendMotion& normal) const;
  // The same when the parameters move evenly.
  void EvalAlong(const double* uv, const double* way, VekBlendMotion& point, VekBlendMotion& normal) const {
    const double evenly[2] = {};
    EvalAlong(uv, way, evenly, point, normal);
  }

 private:
  // A surface with its derivatives at the last place that was evaluated, because most are evaluated several times.
  // Copies begin without it.
  struct Jet {
    Jet() = default;
    Jet(const Jet&) {}
    Jet& operator=(const Jet&) {
      order = -1;
      return *this;
    }
    double uv[2], rows[30];
    int order = -1, patch[2];
  };
  const Jet& FindJet(const double* uv, int order) const;
  // The same of a curve, and its normal there.
  struct CurveJet {
    CurveJet() = default;
    CurveJet(const CurveJet&) {}
    CurveJet& operator=(const CurveJet&) {
      order = -1, hasNormal = false;
      return *this;
    }
    double at = 0, normalAt = 0;
    VekMathVector derivatives[4], normal;
    int order = -1;
    bool hasNormal = false;
  };
  void EvalNewPlace(double t, VekMathVector* derivatives, int order) const;
  bool LocateOnFace(double t, double* uv) const;
  void EvalJet(const int* patch, const double* uv, int order, double* jet) const;
  const VekSurface* surface_ = nullptr;
  const VekMeantShape* meant_ = nullptr;  // in its place, where it was imported
  const VekCurve* curve_ = nullptr;
  const VekPCurve* onFace_ = nullptr;
  int side_ = 1;
  double scale_ = 1;
  mutable double lengths_[2] = {0, 0};  // 0: not asked for yet
  bool goesRound_ = true;
  VekMathVector point_;
  mutable Jet last_;
  mutable CurveJet lastOnCurve_;
};

// The area that what stands at this height above a contact passes over, as a part of that below: 0 where the surface is
// as round as a ball of that size, which touches it all around.
double VekMeasureAreaAbove(const VekBlendContact& contact, double height);

// Two surfaces at (u1, v1, u2, v2): whether their normals are parallel there, or one does not exist. A section between
// them is closed then, or a half turn.
bool VekAreParallel(const VekBlendSide* surfaces, const double* x);
// -1 when a track with the tangent t at x must be reversed to run in the wanted sense along the line where the tangent
// planes of two surfaces meet (+1, -1; 0: any).
int VekOrientAlong(const VekBlendSide* surfaces, int sense, const double* x, const double* t);

// The distance between two centres, each at the signed distance r from its contact along the normal:
// F = P1 + r1 N1 - P2 - r2 N2, and its derivatives by u1, v1, u2, v2 in rows 0 to 2 of J. Either may be null.
void VekEvalCentres(const VekBlendContact& c1, double r1, const VekBlendContact& c2, double r2, double* F,
                    VekMathNxNFullMatrix* J);

// The opening angle of a circular section from c = (P1 - O) * (P2 - O) and its radius R, value and two derivatives
// each: tan(angle / 2)^2 = (R^2 - c) / (R^2 + c). False, and nothing written, where the section is closed or a half
// turn.
bool VekSectionAngle(const double c[3], const double R[3], double angle[3]);
// The same from the arms themselves, which need not be equally long.
bool VekSectionAngle(const VekBlendMotion& a, const VekBlendMotion& b, double angle[3]);

// How places of a circular section move across its plane.
struct VekSectionSpeeds {
  double contacts[2], centre;
  double slowest;  // of the whole circle, in the sense of the centre: negative where the sections fold
  bool isInside;   // whether that place lies on the arc between the contacts
};
// From the arms, from the centre to the contacts, their derivatives and that of the centre. False, and nothing written,
// where the section is closed or a half turn, up to the given sine of its angle: it has no plane.
bool VekEvalSectionSpeeds(const VekMathVector* arms, const VekMathVector* dArms, const VekMathVector& dCentre,
                          double leastSine, VekSectionSpeeds& speeds);
