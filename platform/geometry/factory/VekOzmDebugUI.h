#pragma once

#include "VekPooled.h"
#include "VekUnicodeString.h"

class VekGeometry;
class VekOzmAnnotation;

// Texts and symbols beside shown geometry, kept by its container. Null when the display is off.
class PELMORA_EXPORT VekOzmDebugUI {
 public:
  enum SymbolType { Cross = 0, Plus, Square, Circle, Diamond, Triangle, Arrow, Star, Dot };
  static VekOzmAnnotation* AddText(const VekUnicodeString& name, const VekGeometry* object,
                                   const VekUnicodeString& text, const float position[3], const int rgb[3], int layer,
                                   int style);
  static VekOzmAnnotation* AddSymbol(const VekUnicodeString& name, const VekGeometry* object, SymbolType symbol,
                                     const float position[3], const int rgb[3], int layer, int style);
};
