#pragma once

#include <memory>

#include "VekOzmVirtual.h"

class VekGeoFactory;
class VekGeometry;
class VekSoftwareConfiguration;
struct VekCloneWork;

enum VekCloneManagerType { VekCloneManagerDuplicate = 1, VekCloneManagerCopy = 100 };  // one behaviour

// Copies objects into a container, with their parts; what they are based on is shared when the target holds it already
// and copied otherwise. Each shared sub-object is copied once. Images of added objects are explicit, copies that they
// need are implicit, so removing an image with mode 1 removes those too.
class PELMORA_EXPORT VekCloneManager : public VekOzmVirtual {
 public:
  VekCloneManager(VekGeoFactory* target, VekCloneManagerType type, VekSoftwareConfiguration* configuration);
  ~VekCloneManager() override;
  // With an image, nothing is copied: the image replaces the object wherever it is referenced.
  void Add(const VekGeometry* object, VekGeometry* image = nullptr);
  void Run();                                               // once; an error removes what was copied and goes on
  VekGeometry* ReadImage(const VekGeometry* object) const;  // runs when that was not done; null for what was not copied

 private:
  std::unique_ptr<VekCloneWork> work_;
};
