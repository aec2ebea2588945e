// Offsets, rulings, procedural geometry and blends.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "VekBlendRows.h"
#include "VekChamferSurface.h"
#include "VekCreationChecks.h"
#include "VekDirectionalSurface.h"
#include "VekDraftSurface.h"
#include "VekDraftSurfaceCreationData.h"
#include "VekFilletSurface.h"
#include "VekGenericFillet.h"
#include "VekGenericRuledSurface.h"
#include "VekGeoFactoryProtected.h"
#include "VekGeometricObjectsInputError.h"
#include "VekLaw.h"
#include "VekMathConstants.h"
#include "VekMathSetOfPointsND.h"
#include "VekOffsetSurface.h"
#include "VekPCurve.h"
#include "VekPoint.h"
#include "VekProcCurve.h"
#include "VekProcCurveDef.h"
#include "VekProcSurface.h"
#include "VekProcSurfaceLinear2D.h"
#include "VekReferenceVisitor.h"
#include "VekReportIf.h"
#include "VekSpecBissectorSurfaceDef.h"
#include "VekSpecSurface.h"
#include "VekSweepSegmentSurface.h"
#include "VekSweepSegmentSurfaceCreationData.h"

using namespace VekCreation;

namespace {

// A surface of a creation that may still fail: it goes again unless it was kept. The basic surface of a wrapper is
// working geometry of the same container, so a removal of the wrapper takes it along.
class Carrier {
 public:
  explicit Carrier(VekSurface* surface) : surface_(surface) {}
  ~Carrier() {
    // Runs on each way out before Keep, early returns and exceptions alike. The removal goes
    // through the surface's own factory, because the carrier may live in the implicit factory
    // while the wrapper is made in another.
    if (surface_) surface_->GetFactory()->Remove(surface_, 1);
  }
  Carrier(const Carrier&) = delete;
  Carrier& operator=(const Carrier&) = delete;
  VekSurface* Get() const { return surface_; }
  // The wrapper is an argument, so it is made before this body runs: if making it throws, surface_
  // is still set and the destructor removes the carrier. Once the wrapper exists, the guard lets
  // go.
  template <class T>
  T* Keep(T* wrapper) {
    surface_ = nullptr;
    return wrapper;
  }

 private:
  VekSurface* surface_;
};

// Checks a track before geometry is made from it. The four sets must exist, since they are used
// without a null test. A track with no rows or one row passes; the callers turn it into a null
// result themselves.
void CheckRows(const VekBlendRows& rows) {
  const int count = rows.params->GetNumberOfPoints();
  const VekMathSetOfPointsND* const sets[] = {rows.values, rows.d1, rows.d2};
  for (const VekMathSetOfPointsND* const set : sets) {
    if (set->GetNumberOfPoints() != count) VekGeometricObjectsInputError::Raise("The sets of a track differ in number");
    // A point takes three columns from its index on, an angle or spine value takes one. With iP1 =
    // 0, iP2 = 3, iC = 6, iAngle = 9 and a smaller iSpine, the sums are 3, 6, 9 and 10, so rows
    // need ten columns. A negative iC or iAngle does no harm here, as its sum stays below the 3
    // that iP1 alone needs.
    const int widest = std::max({rows.iP1 + 3, rows.iP2 + 3, rows.iC + 3, rows.iAngle + 1, rows.iSpine + 1});
    if (std::min(rows.iP1, rows.iP2) < 0 || widest > set->GetDimension())
      VekGeometricObjectsInputError::Raise("A column lies outside the rows of the track");
    for (int i = 0; i < count; ++i)
      for (int k = 0; k < set->GetDimension(); ++k) RequireFinite({(*set)[i][k]});
  }
  for (int i = 0; i < count; ++i) {
    // This comes before the comparison, because a comparison with NaN is false and would let the
    // value through.
    RequireFinite({(*rows.params)[i][0]});
    // Equal parameters are refused as well: 0, 1, 1 raises at the third row.
    if (i > 0 && (*rows.params)[i][0] <= (*rows.params)[i - 1][0])
      VekGeometricObjectsInputError::Raise("The parameters of a track must increase");
  }
}

// Geometry that a blend may do without: it may be missing, but not foreign.
template <class T>
T* Checked(const VekGeoFactory* factory, T* object) {
  if (object) Belongs(factory, object);
  return object;
}

// Without history, a blend has no supports and contacts.
VekBlendSupport CheckSupport(const VekGeoFactory* factory, VekGeometry* support, int orientation,
                             VekGeometry* contact) {
  // The orientation is reduced to a sign, so -5 becomes -1 and 0 counts as +1. FindOrientation
  // multiplies by it and relies on it not being 0.
  return {Checked(factory, support), orientation < 0 ? -1 : 1, Checked(factory, contact)};
}

// The unit normal of a support at a point of it; false when the support is no surface or the point is not on it.
bool GetSupportNormal(const VekBlendSupport& side, const VekMathPoint& point, VekMathVector& normal) {
  const VekGeometry* const support = side.support;
  if (!support || !support->IsATypeOf(VekSurface::kType)) return false;
  const VekSurface* const surface = static_cast<const VekSurface*>(support);
  VekSurParam param;
  // Beyond the top, the arc of a dome passes every point again, with the other side up: the part in use comes first.
  if (surface->InvertPoint(point, surface->GetLimits(), param) || surface->InvertPoint(point, param))
    return surface->EvalNormal(param, normal) != 0;
  // A contact only lies near its support, so its own parameter there is used.
  const VekGeometry* const contact = side.contact;
  if (!contact) return false;
  if (contact->IsATypeOf(VekPoint::kType))
    return static_cast<const VekPoint*>(contact)->GetSurParam(surface, param) && surface->EvalNormal(param, normal);
  if (!contact->IsATypeOf(VekCurve::kType)) return false;
  const VekPCurve* const onSurface = static_cast<const VekCurve*>(contact)->GetPCurve(surface);
  if (!onSurface) return false;
  // At least 32 steps, or four for each arc if that is more: 5 arcs give 32 steps, 10 arcs give
  // 40. The loop includes both ends, so 40 steps test 41 points.
  const int samples = std::max(32, 4 * onSurface->GetNumberOfArcs());
  double nearest = VekdoubleMax;
  for (int i = 0; i <= samples; ++i) {
    VekCrvParam t;
    t.SetParam(static_cast<double>(i) / samples, onSurface->GetLimits());
    if (const double distance = onSurface->EvalPoint(t).SquareDistanceTo(point); distance < nearest) {
      nearest = distance;
      // param follows the best sample so far and is not refined later, so the normal is that of a
      // nearby place on the contact. FindOrientation uses it for a sign only.
      onSurface->GetSurParam(t, param);
    }
  }
  return surface->EvalNormal(param, normal) != 0;
}

// Where a blend has a contact point of one of its sections: at an end of the section, or wherever the point lies.
bool FindContact(const VekSurface* blend, double section, const VekMathPoint& point, VekSurParam& param) {
  double u0, v0, u1, v1;
  // The first parameter of the blend is the track's parameter and the second runs across the
  // section, so a contact is looked for at v0 and v1 first.
  blend->GetMaxLimits().GetExtremities(u0, v0, u1, v1);
  if (section >= u0 && section <= u1)
    for (const double end : {v0, v1}) {
      blend->CreateParam(section, end, param);
      if (blend->EvalPoint(param).SquareDistanceTo(point) <= blend->GetToleranceObject().SquareResolution())
        return true;
    }
  // Reached when neither end fits, as can happen with the middle point that
  // CreateTriTangentFilletSurface passes in place of a second contact.
  return blend->InvertPoint(point, param) != 0;
}

// The row nearest to the middle of the blend. Where one ends in a point, or its sections become undefined, rows crowd.
int FindMiddleRow(const VekMathSetOfPointsND& params) {
  const int last = params.GetNumberOfPoints() - 1;
  // The middle is one of parameters, not of row numbers: for 0, 8, 9, 10 it is 5, and row 1 wins
  // with distance 3 against 5, 4 and 5.
  const double middle = std::midpoint(params[0][0], params[last][0]);
  int nearest = 0;
  // Ties go to the later row: with the two parameters 0 and 1 both distances are 0.5, and row 1 is
  // taken.
  for (int row = 1; row <= last; ++row)
    if (std::fabs(params[row][0] - middle) <= std::fabs(params[nearest][0] - middle)) nearest = row;
  return nearest;
}

// +1 when the surface's normal at the middle of contact 1 has the sense of the support's oriented normal, else -1.
// Where contact 1 lies on a curve, contact 2 decides.
int FindOrientation(const VekSurface* blend, const VekBlendRows& rows, const std::vector<VekBlendSupport>& sides) {
  const int middle = FindMiddleRow(*rows.params);
  const double* const row = (*rows.values)[middle];
  const int columns[] = {rows.iP1, rows.iP2};
  // The first side that yields both normals decides. A third support, as in a tri-tangent blend,
  // has no column here and is not asked.
  for (size_t side = 0; side < 2 && side < sides.size(); ++side) {
    const double* const p = row + columns[side];
    const VekMathPoint point(p[0], p[1], p[2]);
    VekMathVector expected, found;
    VekSurParam param;
    if (!GetSupportNormal(sides[side], point, expected)) continue;
    // The contact is searched on the basic surface, but the normal below is taken from the blend
    // itself at the same parameter, so wrapper and carrier must share their parameters.
    if (!FindContact(blend->GetBasicSurface(), (*rows.params)[middle][0], point, param)) continue;
    if (!blend->EvalNormal(param, found)) continue;
    // A product of -0.8 with a support orientation of -1 gives 0.8 and so +1; with an orientation
    // of +1 it gives -1. Exactly 0 counts as +1.
    return (found * expected) * sides[side].orientation < 0 ? -1 : 1;
  }
  // No side could be judged, as for a blend without supports; +1 is then the default, not a
  // failure.
  return 1;
}

// `mayBeCanonical`: the sections may be those of a cylinder, a torus or a sphere.
VekFilletSurface* CreateFillet(VekGeoFactory* factory, const VekBlendRows& rows, std::vector<VekBlendSupport> sides,
                               const VekFilletDescription& description, bool mayBeCanonical, int& orientation) {
  // Shared by the fillets, chordal fillets and circle sweeps. The checks come before the first
  // surface is made, so a raise here leaves nothing to remove. When the result is null,
  // orientation keeps the value the caller gave it.
  RequireFinite({description.radius, description.chord});
  CheckRows(rows);
  if (rows.params->GetNumberOfPoints() < 2) return nullptr;
  Carrier carrier(
      VekFilletSurface::CreateCarrier(factory->GetImplicitFactory(), rows, description.radius, mayBeCanonical));
  if (!carrier.Get()) return nullptr;
  // sides is copied and not moved, because FindOrientation still reads it after the fillet is
  // made.
  VekFilletSurface* const surface =
      carrier.Keep(VekMakeGeometry<VekFilletSurface>(factory, carrier.Get(), sides, &description));
  // A second guard, now for the finished fillet: if an evaluation in FindOrientation throws, the
  // caller gets no pointer, and the fillet must not stay in the container.
  Carrier whole(surface);
  orientation = FindOrientation(surface, rows, sides);
  return whole.Keep(surface);
}

}  // namespace

// --- offsets, rulings, procedures

VekOffsetSurface* VekGeoFactoryProtected::CreateOffsetSurface(double offset, VekSurface* base,
                                                              const VekSurLimits& limits) {
  if (!Belongs(factory_, base)) return nullptr;
  RequireFinite({offset});
  if (limits.IsEmpty()) return nullptr;
  Carrier carrier(VekOffsetSurface::CreateCarrier(factory_->GetImplicitFactory(), base, offset, limits));
  if (!carrier.Get()) return nullptr;
  VekOffsetSurface* const surface =
      carrier.Keep(VekMakeGeometry<VekOffsetSurface>(factory_, base, offset, carrier.Get()));
  // The guard has let go by now, so SetLimitsOrRemove has to deal with the surface if the limits
  // cannot be set.
  return SetLimitsOrRemove(factory_, surface, limits);
}
// Here the caller brings the carrier, so no guard is used: a failure must not remove a surface
// that existed before the call.
VekOffsetSurface* VekGeoFactoryProtected::CreateOffsetSurface(double offset, VekSurface* base, VekSurface* carrier) {
  if (!Belongs(factory_, base) || !Belongs(factory_, carrier)) return nullptr;
  RequireFinite({offset});
  return VekMakeGeometry<VekOffsetSurface>(factory_, base, offset, carrier->GetBasicSurface());
}

VekDirectionalSurface* VekGeoFactoryProtected::CreateDirectionalSurface(VekPCurve* guide, const VekCrvLimits& limits,
                                                                        double angle, double scaleFactor,
                                                                        VekMathSetOfPointsND& mapping) {
  if (!Belongs(factory_, guide)) return nullptr;
  RequireFinite({angle, scaleFactor});
  if (!AreUsable(guide, limits) || !(scaleFactor > 0)) return nullptr;
  return VekMakeGeometry<VekDirectionalSurface>(factory_, guide, limits, angle, scaleFactor, &mapping);
}

VekSpecSurface* VekGeoFactoryProtected::CreateSpecSurface(VekSpecBissectorSurfaceDef* definition) {
  if (VekReportIf(!definition)) return nullptr;
  // Lets the definition name its references one by one so that each is checked against this
  // factory. Null references are passed over.
  struct Owned final : VekReferenceVisitor {
    void Part(const VekGeometry* object) override {
      if (object) Belongs(factory, object);
    }
    void Basis(const VekGeometry* object) override { Part(object); }
    const VekGeoFactory* factory;
  } owned;
  owned.factory = factory_;
  // The visit comes before the carrier is made, so foreign geometry is met while there is nothing
  // to remove.
  definition->VisitReferences(owned);
  Carrier carrier(definition->CreateCarrier(factory_->GetImplicitFactory()));
  if (!carrier.Get()) return nullptr;
  return carrier.Keep(VekMakeGeometry<VekSpecSurface>(factory_, carrier.Get(), definition));
}

VekProcSurface* VekGeoFactoryProtected::CreateProcSurface(VekProcSurfaceDef* definition) {
  if (VekReportIf(!definition)) return nullptr;
  // The kind has to be tested before the cast below, which has no check of its own.
  if (definition->GetKind() != 2)
    VekGeometricObjectsInputError::Raise("Only surfaces with transformed parameters are made from a definition");
  const VekProcSurfaceLinear2D* const linear = static_cast<const VekProcSurfaceLinear2D*>(definition);
  // A determinant of 0 squeezes the parameter plane to a line or a point, so different parameters
  // would fall on one place of the support. Mapping (u, v) to (u + v, 2u + 2v) is such a case: 1 *
  // 2 - 1 * 2 = 0.
  if (!Belongs(factory_, linear->GetSupport()) || linear->GetTransformation2D().Determinant() == 0) return nullptr;
  VekProcSurface* const surface = VekMakeGeometry<VekProcSurface>(factory_, linear->GetSupport(),
                                                                  linear->GetTransformation2D(), linear->GetLimits());
  // The definition is used up only on success: after a null result or an exception the caller
  // still owns it, after a returned surface the pointer must not be used again. The delete comes
  // last because linear is the same object.
  delete definition;
  return surface;
}

VekGenericRuledSurface* VekGeoFactoryProtected::CreateGenericRuledSurface(const VekMathSetOfPointsND& params,
                                                                          const VekMathSetOfPointsND& values,
                                                                          const VekMathSetOfPointsND& d1,
                                                                          const VekMathSetOfPointsND& d2, int i1,
                                                                          int i2) {
  // i1 and i2 take the places of the two contact columns and the other columns keep their
  // defaults, so CheckRows can serve here too.
  const VekBlendRows rows{&params, &values, &d1, &d2, i1, i2};
  CheckRows(rows);
  return params.GetNumberOfPoints() < 2 ? nullptr : VekMakeGeometry<VekGenericRuledSurface>(factory_, rows);
}

VekDraftSurface* VekGeoFactoryProtected::CreateDraftSurface(const VekDraftSurfaceCreationData& data) {
  if (!Belongs(factory_, data.ruled)) return nullptr;
  VekDraftSurface* const surface = VekMakeGeometry<VekDraftSurface>(factory_, data);
  try {
    // Writing needs a finished surface, so this check can only follow the creation. If it throws,
    // the surface is taken out of the container and the same exception goes on to the caller.
    RequireSound(factory_, [&](VekGeometryWriter& out) { surface->Write(out); });
  } catch (...) {
    factory_->Remove(surface);
    throw;
  }
  return surface;
}

// --- blends

VekGenericFillet* VekGeoFactoryProtected::CreateGenericFillet(const VekMathSetOfPointsND& params,
                                                              const VekMathSetOfPointsND& values,
                                                              const VekMathSetOfPointsND& d1,
                                                              const VekMathSetOfPointsND& d2, int iP2, int iC,
                                                              int iAngle, double characteristicValue, int iP1) {
  // iP1 comes last in the parameter list but first in the rows, so the order of names matters
  // here.
  const VekBlendRows rows{&params, &values, &d1, &d2, iP1, iP2, iC, iAngle};
  CheckRows(rows);
  RequireFinite({characteristicValue});
  if (params.GetNumberOfPoints() < 2) return nullptr;
  return VekMakeGeometry<VekGenericFillet>(factory_, rows, characteristicValue);
}

// A radius of exactly -1 selects kind 9, other values kind 1. The carrier may be canonical only
// when deformed0 and deformed1 are both 0.
VekFilletSurface* VekGeoFactoryProtected::CreateFilletSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iP2, int iC, int iAngle, short config, double radius, VekGeometry* s1,
    VekGeometry* s2, int o1, int o2, VekGeometry* contact1, VekGeometry* contact2, int& orientation, int deformed0,
    int deformed1) {
  // Deformed ends are no circles of the radius.
  return CreateFillet(factory_, {&params, &values, &d1, &d2, iP1, iP2, iC, iAngle},
                      {CheckSupport(factory_, s1, o1, contact1), CheckSupport(factory_, s2, o2, contact2)},
                      {.kind = radius == -1 ? 9 : 1, .config = config, .radius = radius}, !deformed0 && !deformed1,
                      orientation);
}

// The radius follows a law, so canonical shapes are ruled out and the numeric radius stays at its
// default. A nonzero g1 selects kind 6, otherwise kind 0. The spine and both laws may be null.
VekFilletSurface* VekGeoFactoryProtected::CreateFilletSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iP2, int iC, int iAngle, short config, VekCurve* spine, VekLaw* radius,
    VekLaw* mapping, VekGeometry* s1, VekGeometry* s2, int o1, int o2, VekGeometry* contact1, VekGeometry* contact2,
    int& orientation, int g1, int iSpine) {
  return CreateFillet(factory_, {&params, &values, &d1, &d2, iP1, iP2, iC, iAngle, iSpine},
                      {CheckSupport(factory_, s1, o1, contact1), CheckSupport(factory_, s2, o2, contact2)},
                      {.kind = g1 ? 6 : 0,
                       .config = config,
                       .spine = Checked(factory_, spine),
                       .firstLaw = Checked(factory_, radius),
                       .secondLaw = Checked(factory_, mapping)},
                      false, orientation);
}

// The constant chord goes into the description only. CreateCarrier is not given it and gets the
// default radius, so the size of the sections has to come from the rows.
VekFilletSurface* VekGeoFactoryProtected::CreateChordalFilletSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iP2, int iC, int iAngle, short config, double chord, VekGeometry* s1,
    VekGeometry* s2, int o1, int o2, VekGeometry* contact1, VekGeometry* contact2, int& orientation) {
  return CreateFillet(factory_, {&params, &values, &d1, &d2, iP1, iP2, iC, iAngle},
                      {CheckSupport(factory_, s1, o1, contact1), CheckSupport(factory_, s2, o2, contact2)},
                      {.kind = 7, .config = config, .chord = chord}, true, orientation);
}

// Unlike the constant chord, the laws along a spine rule out canonical shapes; the numeric chord
// stays at its default.
VekFilletSurface* VekGeoFactoryProtected::CreateChordalFilletSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iP2, int iC, int iAngle, short config, VekCurve* spine, VekLaw* chord,
    VekLaw* mapping, VekGeometry* s1, VekGeometry* s2, int o1, int o2, VekGeometry* contact1, VekGeometry* contact2,
    int& orientation, int iSpine) {
  return CreateFillet(factory_, {&params, &values, &d1, &d2, iP1, iP2, iC, iAngle, iSpine},
                      {CheckSupport(factory_, s1, o1, contact1), CheckSupport(factory_, s2, o2, contact2)},
                      {.kind = 8,
                       .config = config,
                       .spine = Checked(factory_, spine),
                       .firstLaw = Checked(factory_, chord),
                       .secondLaw = Checked(factory_, mapping)},
                      false, orientation);
}

// iMiddle fills the place of the second contact column and iHalfAngle that of the angle.
// FindOrientation therefore compares s2 at the middle point when s1 gives no answer; s3 is
// recorded but has no say in the orientation.
VekFilletSurface* VekGeoFactoryProtected::CreateTriTangentFilletSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iMiddle, int iC, int iHalfAngle, short config, VekSurface* s1,
    VekSurface* s2, VekSurface* s3, int o1, int o2, int o3, VekPCurve* c1, VekPCurve* c2, VekPCurve* c3,
    int& orientation) {
  return CreateFillet(
      factory_, {&params, &values, &d1, &d2, iP1, iMiddle, iC, iHalfAngle},
      {CheckSupport(factory_, s1, o1, c1), CheckSupport(factory_, s2, o2, c2), CheckSupport(factory_, s3, o3, c3)},
      {.kind = 2, .config = config}, false, orientation);
}

// status receives what CreateFillet calls orientation, +1 or -1, and is left alone when the result
// is null. The guides are passed as the contacts of the supports.
VekFilletSurface* VekGeoFactoryProtected::CreateSweepCircleSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iP2, int iC, int iAngle, short config, double radius, VekCurve* spine,
    VekGeometry* s1, VekGeometry* s2, int o1, int o2, VekGeometry* guide1, VekGeometry* guide2, int& status,
    int iSpine) {
  return CreateFillet(factory_, {&params, &values, &d1, &d2, iP1, iP2, iC, iAngle, iSpine},
                      {CheckSupport(factory_, s1, o1, guide1), CheckSupport(factory_, s2, o2, guide2)},
                      {.kind = 4, .config = config, .radius = radius, .spine = Checked(factory_, spine)}, true, status);
}

// radiusSpine is passed as the second curve beside spine. As the radius follows a law, canonical
// shapes are ruled out.
VekFilletSurface* VekGeoFactoryProtected::CreateSweepCircleSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iP2, int iC, int iAngle, short config, VekCurve* spine,
    VekCurve* radiusSpine, VekLaw* radius, VekLaw* mapping, VekGeometry* s1, VekGeometry* s2, int o1, int o2,
    VekGeometry* guide1, VekGeometry* guide2, int& status, int iSpine) {
  return CreateFillet(factory_, {&params, &values, &d1, &d2, iP1, iP2, iC, iAngle, iSpine},
                      {CheckSupport(factory_, s1, o1, guide1), CheckSupport(factory_, s2, o2, guide2)},
                      {.kind = 3,
                       .config = config,
                       .spine = Checked(factory_, spine),
                       .secondCurve = Checked(factory_, radiusSpine),
                       .firstLaw = Checked(factory_, radius),
                       .secondLaw = Checked(factory_, mapping)},
                      false, status);
}

VekChamferSurface* VekGeoFactoryProtected::CreateChamferSurface(
    const VekMathSetOfPointsND& params, const VekMathSetOfPointsND& values, const VekMathSetOfPointsND& d1,
    const VekMathSetOfPointsND& d2, int iP1, int iP2, short centrePlane, int kind, double value1, double value2,
    VekGeometry* s1, VekGeometry* s2, int o1, int o2, VekGeometry* contact1, VekGeometry* contact2) {
  const VekBlendRows rows{&params, &values, &d1, &d2, iP1, iP2};
  CheckRows(rows);
  RequireFinite({value1, value2});
  // The supports are checked before the row count, so foreign geometry is noticed even when the
  // track is too short to give a surface.
  std::vector<VekBlendSupport> sides = {CheckSupport(factory_, s1, o1, contact1),
                                        CheckSupport(factory_, s2, o2, contact2)};
  if (params.GetNumberOfPoints() < 2) return nullptr;
  Carrier carrier(VekChamferSurface::CreateCarrier(factory_->GetImplicitFactory(), rows, centrePlane));
  if (!carrier.Get()) return nullptr;
  // sides may be moved here, unlike in CreateFillet, because no orientation is worked out
  // afterwards.
  return carrier.Keep(
      VekMakeGeometry<VekChamferSurface>(factory_, carrier.Get(), std::move(sides), kind, value1, value2));
}

VekSweepSegmentSurface* VekGeoFactoryProtected::CreateSweepSegmentSurface(
    const VekSweepSegmentSurfaceCreationData& data) {
  // The sets come as pointers and CheckRows dereferences them, so a missing one has to end the
  // call here.
  if (VekReportIf(!data.params || !data.values || !data.d1 || !data.d2)) return nullptr;
  const VekBlendRows rows{data.params, data.values, data.d1, data.d2, data.i1, data.i2};
  CheckRows(rows);
  VekCurve* const spine = Checked(factory_, data.spine);
  std::vector<VekBlendSupport> sides = {CheckSupport(factory_, data.support1, data.orientation1, data.joining1),
                                        CheckSupport(factory_, data.support2, data.orientation2, data.joining2)};
  if (data.params->GetNumberOfPoints() < 2) return nullptr;
  // The carrier is a ruled surface between the point columns i1 and i2, made in the implicit
  // factory as working geometry behind the wrapper.
  Carrier carrier(VekMakeGeometry<VekGenericRuledSurface>(factory_->GetImplicitFactory(), rows));
  return carrier.Keep(VekMakeGeometry<VekSweepSegmentSurface>(factory_, carrier.Get(), std::move(sides), spine));
}
