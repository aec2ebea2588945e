/*
 * Stores texts and symbols as notes in the display table of the container that holds the object,
 * from where they are written with the picture. Both public calls go through Annotate, which
 * returns null before it touches the table when the display is off.
 */
#include "VekOzmDebugUI.h"

#include <algorithm>

#include "VekDisplayTable.h"
#include "VekGeometryContainer.h"
#include "VekOzmDebug.h"

namespace {

VekOzmAnnotation* Annotate(const VekUnicodeString& name, const VekGeometry* object, const VekUnicodeString& text,
                           int symbol, const float position[3], const int rgb[3], int layer, int style) {
  if (!VekOzmDebug::VekOzmDebugUI(object)) return nullptr;
  VekOzmAnnotation note{name, text, object->GetPersistentTag(), symbol, {}, {}, layer, style};
  if (position) std::copy_n(position, 3, note.position);
  // A null rgb ends the loop at once and leaves black, as a null position leaves the origin.
  for (int k = 0; rgb && k < 3; ++k) note.rgb[k] = std::clamp(rgb[k], 0, 15);  // as colours of geometry
  VekDisplayTable* const table = VekGeometryContainer::Holding(object)->GetDisplay(true);
  const std::lock_guard guard(table->mutex);
  // Notes are numbered 0, 1, 2 as they come; counting and inserting under one lock keeps two
  // threads from taking the same number.
  const unsigned place = static_cast<unsigned>(table->annotations.size());
  return &table->annotations.emplace(place, note).first->second;
}

}  // namespace

VekOzmAnnotation* VekOzmDebugUI::AddText(const VekUnicodeString& name, const VekGeometry* object,
                                         const VekUnicodeString& text, const float position[3], const int rgb[3],
                                         int layer, int style) {
  return Annotate(name, object, text, -1, position, rgb, layer, style);
}
VekOzmAnnotation* VekOzmDebugUI::AddSymbol(const VekUnicodeString& name, const VekGeometry* object, SymbolType symbol,
                                           const float position[3], const int rgb[3], int layer, int style) {
  return Annotate(name, object, "", symbol, position, rgb, layer, style);
}
