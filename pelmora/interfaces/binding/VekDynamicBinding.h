#pragma once

#include <atomic>

class VekGeoFactory;
class VekGeometry;

// Which modeler's operators work on the geometry of a container.
enum class VekBinding { Own, LateBound, Unknown, NoGeometry };
VekBinding VekFindBinding(const VekGeoFactory* factory);
// For distances, which also take geometry of the older modeler outside its containers: when the container does not
// decide it, the geometry itself does.
VekBinding VekFindBinding(const VekGeoFactory* factory, const VekGeometry* geometry);
// Whether the older modeler made the geometry; measures of curves are also made for what it took over from elsewhere.
bool VekIsLateBoundGeometry(const VekGeometry* geometry, bool acceptsForeignCurves = false);

// Writes to the error output that the geometry belongs to no known modeler.
void VekReportUnknownBinding();

// A function of the library of the older modeler, looked for when it is first needed. Once found it is kept; what is
// missing is reported at every call.
class VekLateBoundEntry {
 public:
  constexpr explicit VekLateBoundEntry(const char* name) : name_(name) {}

  // Null when the function is not there.
  template <class Result, class... Arguments>
  Result* Call(Arguments... arguments) {
    void* const address = Find();
    return address ? reinterpret_cast<Result* (*)(Arguments...)>(address)(arguments...) : nullptr;
  }

 private:
  void* Find();

  const char* name_;
  std::atomic<void*> address_{nullptr};
};
