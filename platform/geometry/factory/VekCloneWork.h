#pragma once

#include <cstdint>
#include <map>
#include <unordered_map>
#include <vector>

#include "VekByteSink.h"
#include "VekCrvLimits.h"
#include "VekMathTransformation1D.h"
#include "VekMathTransformation2D.h"

class VekCurve;
class VekGeoFactory;
class VekGeometry;
class VekPCurve;
class VekSurface;

// The one algorithm behind copies, moved copies and scaled containers. Objects are copied through their defining data,
// so every kind that can be saved can be copied; functions without a form in files are copied as they are.
struct VekCloneWork {
  explicit VekCloneWork(VekGeoFactory* targetFactory) : target(targetFactory) {}

  VekGeoFactory* target;
  VekSimilarity image;       // how copies lie to their originals
  bool isSimilarity = true;  // false: `image.map` stretches directions differently
  bool keepTags = false;     // into an empty container; modes are kept, too
  std::vector<const VekGeometry*> added;
  std::unordered_map<const VekGeometry*, VekGeometry*> images;         // registered ones, and after the run all
  std::map<const VekSurface*, VekMathTransformation2D> parameterMaps;  // to the parameters of the surface's image
  std::map<const VekPCurve*, VekCrvLimits> neededLimits;
  std::unordered_map<const VekCurve*, VekMathTransformation1D>
      curveMaps;  // after the run, where they are not the ratio
  bool done = false;

  void SetTransformation(const VekMathTransformation& transformation);
  void Add(const VekGeometry* object, VekGeometry* registered);
  void Run();  // once; an error removes what was made
  VekGeometry* Find(const VekGeometry* object) const;

 private:
  std::vector<const VekGeometry*> CollectCopies(std::vector<const VekGeometry*>& reshaped);
  bool IsReshaped(const VekGeometry* object) const;
  VekGeometry* Reshape(const VekGeometry* object, int mode);
  VekGeometry* Copy(const VekGeometry* object, int mode);
  VekGeometry* CopyMoved(const VekGeometry* object, int mode);   // null: the ordinary copy will do
  std::unordered_map<const VekGeometry*, VekGeometry*> unmoved;  // what reshaped surfaces are built on
  void CopyAttributes(const VekGeometry* object, VekGeometry* copy) const;
};
