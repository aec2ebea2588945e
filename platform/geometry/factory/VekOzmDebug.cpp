/*
 * Gives debugging access to geometry: its looks, its data as text, and whole containers in
 * streams. Looks are kept per container in a display table, under the persistent tag of the object
 * and behind the table's mutex. A dump sends the object's own Write through a VekGeometryWriter
 * into a sink that prints, so it shows the same values that other sinks get. Saving and loading
 * pass one block of bytes through the stream.
 */
#include "VekOzmDebug.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "VekContainerFormat.h"
#include "VekCurve.h"
#include "VekDisplayTable.h"
#include "VekEdgeCurve.h"
#include "VekGeoFactory.h"
#include "VekGeometryContainer.h"
#include "VekGeometryRecord.h"
#include "VekGeometrySink.h"
#include "VekGeometryWriter.h"
#include "VekMathFunctionX.h"
#include "VekOzmDebugAvailable.h"
#include "VekOzmOutput.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekSurface.h"

// All callers share this one object, made on the first call.
VekOzmDebug* VekOzmDebug::GetOzmImplement() {
  static VekOzmDebug object;
  return &object;
}
VekOzmDebug* VekOzmDebug::GetInitialised() { return GetOzmImplement(); }

namespace {

// Runs `change` on the looks of an object while debugging is available.
template <class Change>
void ChangeLook(const VekGeometry* object, Change&& change) {
  // Without debugging, or for an object that has no factory, the request is dropped silently.
  if (!VekOzmDebugAvailable() || !object || !object->GetFactory()) return;
  VekDisplayTable* const table = VekGeometryContainer::Holding(object)->GetDisplay(true);
  // Held while the change runs, since it works on an entry inside the table.
  const std::lock_guard guard(table->mutex);
  // Adds an entry when the tag has none, so even hiding an object leaves one behind.
  change(table->looks[object->GetPersistentTag()]);
}

}  // namespace

void VekOzmDebug::Show(const VekGeometry* object) {
  ChangeLook(object, [](VekDisplayTable::Look& look) { look.shown = true; });
}
void VekOzmDebug::NoShow(const VekGeometry* object) {
  ChangeLook(object, [](VekDisplayTable::Look& look) { look.shown = false; });
}
void VekOzmDebug::PutColor(const VekGeometry* object, int r, int g, int b) {
  ChangeLook(object, [=](VekDisplayTable::Look& look) {
    // Colours have 16 steps: 20 becomes 15 and -3 becomes 0. A stored colour is therefore never
    // negative, which GetColor relies on.
    const auto clamp = [](int value) { return static_cast<int8_t>(std::clamp(value, 0, 15)); };
    look.r = clamp(r), look.g = clamp(g), look.b = clamp(b);
    look.shown = true;
  });
}
void VekOzmDebug::PutColor(const VekGeometry* object, int r, int g) { PutColor(object, r, g, 0); }

int VekOzmDebug::GetColor(const VekGeometry* object, int& r, int& g, int& b) {
  // Set first, so the caller gets black and not stale values when the result is 0.
  r = g = b = 0;
  VekDisplayTable* const table =
      object && object->GetFactory() ? VekGeometryContainer::Holding(object)->GetDisplay(false) : nullptr;
  if (!table) return 0;
  const std::lock_guard guard(table->mutex);
  const auto found = table->looks.find(object->GetPersistentTag());
  // A negative red means that no colour was put, as for an object that was merely shown.
  if (found == table->looks.end() || found->second.r < 0) return 0;
  r = found->second.r, g = found->second.g, b = found->second.b;
  return 1;
}

int VekOzmDebug::VekOzmDebugUI(const VekGeometry* object) {
  // Unlike the looks, this also requires that the container belongs to a document.
  return VekOzmDebugAvailable() && object && object->GetFactory() && object->GetFactory()->GetDocument() ? 1 : 0;
}

namespace {

// Prints defining data as they come.
class TextSink final : public VekGeometrySink {
 public:
  explicit TextSink(VekOzmOutput& out) : out_(out) {}
  void Ints(const int* values, int count) override { Row("", values, count); }
  // The dimension is left out of the text; only maximal limits get a label.
  void Numbers(const double* values, int count, int, Sense sense) override {
    Row(sense == kRange ? "range" : "", values, count);
  }
  void Points(const double* xyz, int count) override {
    // Coordinates lie packed in threes, so the third point starts at index 6.
    for (int i = 0; i < count; ++i) Row("point", xyz + 3 * i, 3);
  }
  void Vectors(const double* xyz, int count, int) override {
    for (int i = 0; i < count; ++i) Row("vector", xyz + 3 * i, 3);
  }
  void Reference(const VekGeometry* object) override {
    if (object)
      out_ << "  on " << object->IsA() << " " << object->GetPersistentTag() << "\n";
    else
      out_ << "  on nothing\n";
  }
  void Function(const VekMathFunctionX* function, int, int, double low, double high) override {
    out_ << "  function " << (function ? function->IsA() : "none") << " over [" << low << ", " << high << "]\n";
  }

 private:
  // Prints one indented line per call, with the label first; an empty label leaves two more spaces
  // before the first value.
  template <class T>
  void Row(const char* name, const T* values, int count) {
    out_ << "  " << name;
    for (int i = 0; i < count; ++i) out_ << " " << values[i];
    out_ << "\n";
  }
  VekOzmOutput& out_;
};

}  // namespace

void VekOzmDebug::Dump(const VekGeometry* object, VekOzmOutput& out) {
  if (!object) {
    out << "null\n";
    return;
  }
  out << object->IsA() << " " << object->GetPersistentTag();
  // Of a removed object only the type and the tag are printed; its limits and data are not asked
  // for.
  if (object->GetState() != 0) {
    out << " removed\n";
    return;
  }
  out << (object->IsExplicit() ? " explicit" : " implicit");
  if (object->IsATypeOf(VekCurve::kType)) {
    const VekCrvLimits limits = static_cast<const VekCurve*>(object)->GetLimits();
    out << " limits [" << limits.GetLowParam() << ", " << limits.GetHighParam() << "]";
  } else if (object->IsATypeOf(VekSurface::kType)) {
    // The call returns the low corner and then the high one, but the text pairs them by direction:
    // corners (0, 1) and (2, 3) print as [0, 2] x [1, 3].
    double u0, v0, u1, v1;
    static_cast<const VekSurface*>(object)->GetLimits().GetExtremities(u0, v0, u1, v1);
    out << " limits [" << u0 << ", " << u1 << "] x [" << v0 << ", " << v1 << "]";
  }
  out << "\n";
  TextSink sink(out);
  // Holds a reference to the sink, which must outlive it.
  VekGeometryWriter writer(sink);
  object->Write(writer);
}

// The leading colons pick the global function; without them the method would call itself without
// end.
VekGeoFactory* VekOzmDebug::VekCreateOzmContainer(double resolution) { return ::VekCreateOzmContainer(resolution); }

void VekOzmDebug::VekSaveOzmContainer(VekGeoFactory* factory, VekOzmStream& stream) {
  if (!factory) return VekOzmnull();
  std::vector<const VekGeometry*> roots;
  // The type 0 accepts all objects and the last 0 leaves out implicit ones, so the roots are the
  // explicit objects in the order of their tags.
  for (const VekGeometry* object = nullptr; (object = factory->Next(object, 0, 0));) roots.push_back(object);
  VekWrittenObjects written;
  const std::vector<uint8_t> block = VekWriteBlock(roots, VekGeometryContainer::Of(factory), written, false);
  // The name has to match the one that OzmLoadRootContainer reads by.
  stream.WriteBytes(block.data(), block.size(), "OzmContainer");
}

VekGeoFactory* VekOzmDebug::OzmLoadRootContainer(VekOzmStream& stream, VekOzmDocument* document, int) {
  size_t length = 0;
  const unsigned char* const block = stream.ReadBytes(length, "OzmContainer");
  VekReadObjects read;
  VekReadBlock(block, length, read);
  // No container came out of the block, so there is nothing to attach the document to.
  if (!read.container) return nullptr;
  read.container->SetDocument(document);
  return read.container->GetFace(VekOzmExplicit);
}

int VekOzmDebug::GetOzmBuildVersion(const VekGeoFactory* factory) {
  // Null gives the build version of the running code instead of that of a model.
  return factory ? VekGeometryContainer::Of(factory)->GetShared().GetBuildVersion()
                 : VekGeometryContainer::kBuildVersion;
}

int VekOzmDebug::GetLockCount(const VekGeometry* object, int& count) const {
  // On null the count is left as the caller set it, so the result has to be tested first.
  if (!object) return 0;
  count = object->GetLockCount();
  return 1;
}

void VekOzmDebug::EdgeCurveChanged(VekEdgeCurve* curve) {
  if (curve) curve->Refresh();
}
void VekOzmDebug::SurfaceChanged(VekSurface* surface) {
  if (surface) VekGeometryContainer::Touch(surface);
}

// Visits each pair of curves of the target once, because the inner loop starts behind the outer
// one: curves a, b, c give ab, ac and bc. Null entries in the list are skipped, and its indices
// start at 1.
void VekOzmDebug::TransferSharpness(const VekListPtrVekEdgeCurve& from, VekEdgeCurve* to) {
  if (!to) return VekOzmnull();
  for (const VekCurve* a = nullptr; (a = to->GetNextCurve(a));)
    for (const VekCurve* b = a; (b = to->GetNextCurve(b));)
      for (int i = 1; i <= from.Size(); ++i) {  // a later one overrules an earlier one
        // A pair is set only if one source owns both curves and has a sharpness for them;
        // otherwise the target keeps its own. When sources 1 and 3 both have it, the values of 3
        // remain.
        short sharpness = 0, convexity = 0;
        if (from[i] && from[i]->IsOwning(a) && from[i]->IsOwning(b) &&
            from[i]->GetSharpness(a, b, sharpness, convexity))
          to->SetSharpness(a, b, sharpness, convexity);
      }
}
