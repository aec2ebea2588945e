/*
 * Copies geometry into a target container, moved by a transformation if one is set. Run collects
 * what the added objects need, then makes the images: Reshape serves kinds that a stretching map
 * would leave, CopyMoved the special cases, and Copy the rest by writing an object to memory and
 * reading a new one from it. The table `images` links these steps, because references are resolved
 * in it; what an object refers to must therefore have its image first. Attributes follow once all
 * copies exist, and an error removes the copies made so far.
 */
#include "VekCloneWork.h"

#include <cmath>
#include <string>
#include <unordered_set>

#include "VekClosure.h"
#include "VekConic.h"
#include "VekCurve.h"
#include "VekGeometricObjectsInputError.h"
#include "VekGeometryAttributes.h"
#include "VekGeometryContainer.h"
#include "VekGeometryKind.h"
#include "VekGeometryReader.h"
#include "VekGeometrySource.h"
#include "VekGeometryWriter.h"
#include "VekHelix.h"
#include "VekLine.h"
#include "VekMath3x3Matrix.h"
#include "VekNurbsCurve.h"
#include "VekNurbsSurface.h"
#include "VekOzmAttribute.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekPlane.h"
#include "VekProcCurve.h"
#include "VekProcSurface.h"
#include "VekStretchedCurve.h"
#include "VekSurface.h"
#include "VekTransformedSurface.h"

namespace {

bool IsCurve(const VekGeometry* object) { return object->IsATypeOf(VekCurve::kType); }
bool IsSurface(const VekGeometry* object) { return object->IsATypeOf(VekSurface::kType); }

}  // namespace

void VekCloneWork::SetTransformation(const VekMathTransformation& transformation) {
  VekMath3x3Matrix m;
  VekMathVector shift;
  transformation.GetMatrix(m);
  transformation.GetVector(shift);
  // The images of the three axes describe the linear part completely; their triple product is its
  // determinant, negative for a mirror.
  const VekMathVector x = m * VekMathVector(1, 0, 0), y = m * VekMathVector(0, 1, 0), z = m * VekMathVector(0, 0, 1);
  const double volume = (x ^ y) * z, ratio = x.Norm();  // exact for a plain scaling
  if (volume == 0 || !std::isfinite(volume))
    VekGeometricObjectsInputError::Raise("A transformation without inverse has no images");
  image.map = transformation;
  image.sense = volume < 0 ? -1 : 1;
  constexpr double kRounding = 1e-12;  // of a product of a few rotations
  // Squared lengths and products of two axes are compared, so the tolerance grows with the square
  // of the ratio.
  const auto same = [&](double value, double expected) {
    return std::fabs(value - expected) <= kRounding * ratio * ratio;
  };
  const double square = ratio * ratio;
  // A similarity keeps the axes equally long and perpendicular. Doubling x alone gives x * x = 4
  // but y * y = 1, so it is none.
  isSimilarity = same(x * x, square) && same(y * y, square) && same(z * z, square) && same(x * y, 0) &&
                 same(y * z, 0) && same(z * x, 0);
  // A stretching map has no single factor, so the ratio stays 1 and only the map acts on points
  // and vectors. A ratio within rounding of 1 is set to 1 to keep noise out of the lengths.
  image.ratio = !isSimilarity || std::fabs(ratio - 1) <= kRounding ? 1 : ratio;
  const VekMathVector i(1, 0, 0), j(0, 1, 0), k(0, 0, 1);
  image.isIdentity =
      (x - i).SquareNorm() + (y - j).SquareNorm() + (z - k).SquareNorm() + shift.SquareNorm() == 0;  // not one bit off
}

void VekCloneWork::Add(const VekGeometry* object, VekGeometry* registered) {
  // Objects whose state is not 0 are turned away like null ones.
  if (!object || object->GetState() != 0) return VekOzmnull();
  // A given image is entered at once, so the collection finds it and makes no copy of the object.
  if (registered)
    images[object] = registered;
  else
    added.push_back(object);
}

VekGeometry* VekCloneWork::Find(const VekGeometry* object) const {
  const auto found = images.find(object);
  return found == images.end() ? nullptr : found->second;
}

// The objects to be copied, each after those that it is built on: added objects with their parts always, what they are
// based on unless it may be shared.
std::vector<const VekGeometry*> VekCloneWork::CollectCopies(std::vector<const VekGeometry*>& reshaped) {
  struct Parts final : VekReferenceVisitor {
    void Part(const VekGeometry* object) override {
      if (object) objects.push_back(object);
    }
    void Basis(const VekGeometry*) override {}
    std::vector<const VekGeometry*> objects;
  } parts;
  parts.objects = added;
  // The added objects and everything reached from them through Part references alone: these are
  // copied even when the target holds them already. The insertion test makes sure that a part
  // shared by several owners is visited once.
  std::unordered_set<const VekGeometry*> certain;
  while (!parts.objects.empty()) {
    const VekGeometry* const object = parts.objects.back();
    parts.objects.pop_back();
    if (!images.count(object) && certain.insert(object).second) object->VisitReferences(parts);
  }
  const VekGeometryContainer* const home = VekGeometryContainer::Of(target);
  // True keeps an object out of the returned list: it has an image, is its own image, or goes to
  // `reshaped` instead.
  return VekCollectClosure(added, [&](const VekGeometry* object, bool) {
    if (images.count(object)) return true;
    if (IsReshaped(object)) {
      reshaped.push_back(object);
      return true;
    }
    // Sharing needs all three: the object is no part of an added one, nothing is moved, and it
    // lives in the target container. Otherwise a copy is made.
    if (certain.count(object) || !image.isIdentity || VekGeometryContainer::Holding(object) != home) return false;
    images[object] = const_cast<VekGeometry*>(object);  // shared
    return true;
  });
}

// Kinds that a stretching map leaves. Their images need nothing below them moved.
bool VekCloneWork::IsReshaped(const VekGeometry* object) const {
  if (isSimilarity) return false;
  // NURBS surfaces are left out because an affine map of their poles gives the exact image. Lines
  // are not listed, as CopyMoved handles them.
  return (IsSurface(object) && object->GetType() != VekNurbsSurface::kType) || object->IsATypeOf(VekConic::kType) ||
         object->GetType() == VekHelix::kType || object->GetType() == VekProcCurve::kType;
}

namespace {

// References are written as places in a table of images.
class CopySink final : public VekByteSink {
 public:
  CopySink(const VekTolerance& tolerance, const VekCloneWork& work) : VekByteSink(tolerance), work_(work) {}
  std::vector<VekGeometry*> table;

 private:
  uint32_t GetRecordTag(const VekGeometry* object) override {
    VekGeometry* const copy = work_.Find(object);
    // Reached when an object is written before something it refers to has an image, so the order
    // in Run matters.
    if (!copy)
      VekGeometricObjectsInputError::Raise(
          (std::string("A copy needs an image of ") + object->IsA() + ", which has none").c_str());
    table.push_back(copy);
    // Places count from 1, as 0 in the bytes means null.
    return static_cast<uint32_t>(table.size());
  }
  const VekCloneWork& work_;
};

class CopySource final : public VekGeometrySource {
 public:
  explicit CopySource(CopySink& sink) : sink_(sink) {
    // Takes the address and length of the bytes as they are now, so the sink must be completely
    // written before a source is made; further bytes could move the buffer.
    data = sink.bytes.data();
    length = sink.bytes.size();
    functions = sink.functions;
  }
  VekGeometry* Find(uint32_t place) override { return place <= sink_.table.size() ? sink_.table[place - 1] : nullptr; }

 private:
  CopySink& sink_;
};

}  // namespace

VekGeometry* VekCloneWork::Copy(const VekGeometry* object, int mode) {
  const VekGeometryKind* const kind = VekGeometryKind::Find(object->GetType());
  if (!kind) VekGeometricObjectsInputError::Raise((std::string(object->IsA()) + " cannot be copied").c_str());
  CopySink sink(object->GetToleranceObject(), *this);
  std::vector<std::unique_ptr<VekMathFunctionX>> functions;
  sink.functions = &functions;
  sink.image = image;
  VekGeometryWriter out(sink);
  // The object writes its data as usual, and the sink moves them on the way. Functions are
  // duplicated into the local list, so even those without a form in files are copied exactly.
  object->Write(out);
  // The limits follow the defining data and are read back last, once the copy exists and belongs
  // to the container.
  if (IsCurve(object)) out.Limits(static_cast<const VekCurve*>(object)->GetStoredLimits());
  if (IsSurface(object)) out.Limits(static_cast<const VekSurface*>(object)->GetLimits());

  VekGeometryContainer* const container = VekGeometryContainer::Of(target);
  CopySource source(sink);
  source.tag = object->GetPersistentTag();
  source.version = kind->version;
  source.factory = container->GetFace(mode);
  VekGeometryReader in(source);
  VekGeometry* const copy = kind->read(in);
  source.unfinished.clear();
  // Tag 0 is passed unless the original tags are to be kept.
  container->Adopt(copy, mode, keepTags ? object->GetPersistentTag() : 0);
  try {
    // Scaled geometry may reach beyond the model space, where copies end.
    const double size = image.ratio * object->GetToleranceObject().ModelSize();
    // With ratio 2 and equal model sizes of 1000, the size 2000 exceeds 1000 and the limits are
    // cut to what the copy allows. The small margin keeps rounding from counting as growth.
    const bool grows = size > (1 + 1e-12) * copy->GetToleranceObject().ModelSize();
    const auto restoreLimits = [&](auto* shape) {
      auto limits = in.Limits(shape);
      if (grows) limits.SetToIntersection(shape->GetMaxLimits());
      // If nothing is left after the cut, the copy keeps the limits it was read with.
      if (!limits.IsEmpty()) shape->RestoreLimits(limits);
    };
    if (IsCurve(copy)) restoreLimits(static_cast<VekCurve*>(copy));
    if (IsSurface(copy)) restoreLimits(static_cast<VekSurface*>(copy));
  } catch (...) {
    // The caller has not received the copy yet and could not remove it, so it is taken out here.
    container->Remove(copy, 0);
    throw;
  }
  return copy;
}

namespace {

// The limits of a curve carried by w' = a w + b.
VekCrvLimits Carry(const VekCrvLimits& limits, const VekMathTransformation1D& map, const VekCurve* to) {
  double low = map.Apply(limits.GetLowParam()), high = map.Apply(limits.GetHighParam());
  // A negative factor reverses the order: 1 and 3 under w' = -2 w become -2 and -6, which are
  // swapped to -6 and -2.
  if (low > high) std::swap(low, high);
  return VekCrvLimits(low, high, to->GetParamReference());
}

}  // namespace

// The kinds whose image is more than their moved data: surfaces seen through other parameters with their p-curves, and
// what a stretching map turns into another kind.
VekGeometry* VekCloneWork::CopyMoved(const VekGeometry* object, int mode) {
  // A null result tells Run that the ordinary Copy will do.
  VekGeoFactory* const factory = VekGeometryContainer::Of(target)->GetFace(mode);
  if (IsSurface(object)) {
    const VekSurface* const surface = static_cast<const VekSurface*>(object);
    if (const auto map = parameterMaps.find(surface); map != parameterMaps.end()) {
      VekMathTransformation2D back;
      if (!map->second.Inverse(back)) VekGeometricObjectsInputError::Raise("A map of parameters must have an inverse");
      // If nothing moves and the surface is in the target already, the new surface can stand on
      // the original; otherwise on an implicit copy.
      const bool stays = image.isIdentity && VekGeometryContainer::Holding(object) == VekGeometryContainer::Of(target);
      VekSurface* const moved =
          static_cast<VekSurface*>(stays ? const_cast<VekGeometry*>(object) : Copy(object, VekOzmImplicit));
      VekSurLimits limits = surface->GetLimits();
      // The limits are widened to hold the boxes of the curves on this surface. This is done in
      // the old parameters, before the map is applied to them.
      for (const auto& [curve, needed] : neededLimits) {
        if (curve->GetSurface() != surface) continue;
        const VekSurLimits box = curve->GetBoxUV(needed);
        limits.AddInside(box);
      }
      limits.ApplyTransformation2D(map->second);
      // The new surface is given the inverse map, which leads from its own parameters back to
      // those of the surface below.
      return VekMakeGeometry<VekProcSurface>(factory, moved, back, limits);
    }
    return nullptr;
  }
  if (!IsCurve(object)) return nullptr;
  const VekCurve* const curve = static_cast<const VekCurve*>(object);
  if (object->IsATypeOf(VekPCurve::kType)) {
    const VekPCurve* const pcurve = static_cast<const VekPCurve*>(object);
    const auto map = parameterMaps.find(pcurve->GetSurface());
    if (map == parameterMaps.end()) return nullptr;
    VekMathTransformation1D curveMap;
    // The surface image is looked up, so the surface must have been handled before its p-curves.
    VekPCurve* const moved =
        pcurve->CreateTransformed(factory, static_cast<VekSurface*>(Find(pcurve->GetSurface())), map->second, curveMap);
    if (!moved) VekGeometricObjectsInputError::Raise("A p-curve has no image of its kind under a map of parameters");
    // The map may change the parameter of the curve as well; its limits are carried along, and
    // curveMaps keeps the change for this curve.
    moved->SetLimits(Carry(pcurve->GetLimits(), curveMap, moved));
    curveMaps[curve] = curveMap;
    return moved;
  }
  // A similarity is fully applied by the sink in Copy; only stretching needs more from here on.
  if (isSimilarity) return nullptr;
  if (object->GetType() == VekLine::kType) {
    const VekLine* const line = static_cast<const VekLine*>(object);
    VekMathPoint origin;
    VekMathVector direction;
    line->GetOrigin(origin), line->GetDirection(direction);
    const VekMathVector moved = image.map * direction;
    const VekCrvLimits limits = line->GetLimits();
    // The direction is made a unit vector again and its stretch goes into the scale. If the map
    // makes it 3 times as long, the scale is tripled, and the old limits still fit.
    return VekMakeGeometry<VekLine>(factory, image.map * origin, moved / moved.Norm(), limits.GetLowParam(),
                                    limits.GetHighParam(), line->GetScale() * moved.Norm());
  }
  return nullptr;
}

// Curves become NURBS, surfaces are seen through the map: both keep their parameters.
VekGeometry* VekCloneWork::Reshape(const VekGeometry* object, int mode) {
  VekGeoFactory* const factory = VekGeometryContainer::Of(target)->GetFace(mode);
  if (IsCurve(object)) return VekCreateStretchedCurve(factory, static_cast<const VekCurve*>(object), image.map);
  // The image stands on a copy of the surface, so that it is its own and in its own container.
  const bool isKnown = unmoved.count(object) > 0;
  // A nested work without a transformation makes the plain copy. Lending it `unmoved` lets several
  // reshaped surfaces share the copies of what they have in common.
  VekCloneWork plain(target);
  plain.images = std::move(unmoved);  // handed back below; an error ends this work, too
  plain.added.push_back(object);
  plain.Run();
  VekSurface* const reference = static_cast<VekSurface*>(plain.Find(object));
  // The nested run was given the surface as an added object, but here it only supports the image,
  // so it becomes implicit.
  if (!isKnown) reference->SetMode(VekOzmImplicit);
  unmoved = std::move(plain.images);
  VekSurface* carrier = nullptr;
  try {
    carrier = VekTransformedSurface::CreateCarrier(factory->GetImplicitFactory(), reference, image.map);
    VekTransformedSurface* const moved = VekMakeGeometry<VekTransformedSurface>(factory, reference, image.map, carrier);
    double u0, v0, u1, v1;
    // The image has the same parameters as the original, so the extremities are taken over
    // unchanged.
    static_cast<const VekSurface*>(object)->GetLimits().GetExtremities(u0, v0, u1, v1);
    moved->SetLimits(VekSurLimits(u0, v0, u1, v1, moved->GetParamReference()));
    return moved;
  } catch (...) {
    // The carrier and the reference are not in the list that Run cleans up after an error, so they
    // are removed here.
    target->Remove(carrier, 1);
    target->Remove(reference, 1);
    throw;
  }
}

void VekCloneWork::CopyAttributes(const VekGeometry* object, VekGeometry* copy) const {
  const VekGeometryAttributes* const attributes = VekGeometryContainer::AttributesOf(object);
  if (!attributes) return;
  for (const VekGeometryAttributes::Entry& entry : attributes->entries) {
    // An attribute is cloned and dropped if there is no clone. An entry without one is a link,
    // which is kept only if the linked object has an image.
    if (entry.attribute) {
      if (VekOzmAttribute* const cloned = entry.attribute->Clone()) copy->SetAttribute(cloned, entry.key, entry.kind);
    } else if (VekGeometry* const linked = Find(object->GetLinkedObject(entry.key, entry.kind))) {
      copy->SetAttribute(linked, entry.key, entry.kind);
    }
  }
}

void VekCloneWork::Run() {
  if (done) return;
  // Set before the work starts, so a run that failed is not repeated by a later ReadImage.
  done = true;
  if (!target) return VekOzmnull();
  const std::unordered_set<const VekGeometry*> explicitOnes(added.begin(), added.end());
  const bool moves = !isSimilarity || !parameterMaps.empty();
  std::vector<std::pair<const VekGeometry*, VekGeometry*>> made;
  const auto modeOf = [&](const VekGeometry* object) -> int {
    // With keepTags the copy takes the mode of its original; otherwise added objects become
    // explicit and whatever they need implicit.
    return keepTags ? object->GetMode() : explicitOnes.count(object) ? VekOzmExplicit : VekOzmImplicit;
  };
  const auto keep = [&](const VekGeometry* object, VekGeometry* copy) {
    // The list is filled before the table, so the cleanup below knows the copy even if the table
    // cannot grow.
    made.emplace_back(object, copy);
    images[object] = copy;
  };
  try {
    std::vector<const VekGeometry*> reshaped;
    const std::vector<const VekGeometry*> others = CollectCopies(reshaped);
    made.reserve(reshaped.size() + others.size());  // no copy is lost when memory runs out
    // These come first because the other copies may refer to them.
    for (const VekGeometry* const object : reshaped) keep(object, Reshape(object, modeOf(object)));
    for (const VekGeometry* const object : others) {
      VekGeometry* const copy = moves ? CopyMoved(object, modeOf(object)) : nullptr;
      keep(object, copy ? copy : Copy(object, modeOf(object)));
    }
    // Links may point to any object of the run, also to one copied later, so this waits until the
    // table is complete.
    for (const auto& [object, copy] : made) CopyAttributes(object, copy);
    if (keepTags)  // what was removed there, and only waits for others, is removed here too
      for (const auto& [object, copy] : made)
        if (VekGeometryContainer::IsPending(object)) target->Remove(copy, VekGeometryContainer::GetRemovalMode(object));
  } catch (...) {
    // Goes backwards, so that copies are removed before those they are built on. Their entries
    // leave the table, and Find does not return removed objects.
    for (size_t i = made.size(); i-- > 0;) {
      images.erase(made[i].first);
      if (made[i].second->GetState() == 0) target->Remove(made[i].second, 1);  // else it went with its image
    }
    throw;
  }
}
