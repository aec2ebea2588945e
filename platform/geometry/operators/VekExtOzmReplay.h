#pragma once

#include <type_traits>
#include <vector>

#include "VekBaseUnknown.h"
#include "VekLists.h"

class VekGeoFactory;
class VekGeoQBRScaleManager;
class VekOzmOperator;
class VekOzmStream;
class VekSoftwareConfiguration;

// The replay object of one record. An operator that can be recorded creates one. During a replay it is the context of
// the streams that it reads, and keeps the operator from the record, and everything that the operator's inputs need,
// until the replay is over.
class PELMORA_EXPORT VekExtOzmReplay : public VekBaseUnknown {
 public:
  VekExtOzmReplay() = default;
  ~VekExtOzmReplay() override;  // closes

  // Write and read a configuration: whether there is one, and its level. Reading returns null when there is none. The
  // stream keeps a reference of the result until its end; callers who need it longer add their own.
  static void StreamConfig(VekSoftwareConfiguration* configuration, VekOzmStream& stream);
  static void UnStreamConfig(VekOzmStream& stream, VekSoftwareConfiguration*& configuration);
  static VekSoftwareConfiguration* UnStreamConfig(VekOzmStream& stream);

  // Writes the operator with its inputs (and its outputs, when asked) into the open stream, whose table of geometry it
  // shares. The integers and the pointer are accepted for callers that pass them; they change nothing.
  void VekSaveOzmReplay(VekOzmOperator* op, VekOzmStream& stream, int options, int mode, uchar withOutput, void* data);
  // Reads what VekSaveOzmReplay wrote and returns a new replay object that holds the operator, unrun; null when the
  // record or its loader is missing. Register it with AddToolsToDelete of the stream's context: its end deletes the
  // operator. The factory, when given, becomes that of an operator without one.
  static VekExtOzmReplay* VekLoadOzmReplay(VekOzmStream& stream, VekGeoFactory* factory = nullptr);

  VekOzmOperator* GetOperator() const { return operator_; }
  // Takes the operator over and marks it as replayed: its runs are not recorded.
  void SetOperator(VekOzmOperator* op);
  // Runs the operator held and counts it as a replay; returns what Run returns.
  int RunOperator();

  // Deleted when the replay is over, the last registered first, after the operator itself.
  template <class T>
  void AddArrayToDelete(T* array) {
    if (array) Keep(array, [](void* p) { delete[] static_cast<T*>(p); });
  }
  template <class T>
  void AddToolsToDelete(T* object) {
    if (!object) return;
    if constexpr (requires { object->Release(); })
      Keep(object, [](void* p) { static_cast<T*>(p)->Release(); });
    else
      Keep(object, [](void* p) { delete static_cast<T*>(p); });
  }

  // Closes the container at the end of the replay, even if a caller closes it before.
  void AddFactoryToClose(VekGeoFactory* factory);

  // The manager of a scaled replay, for records read inside this one; not owned.
  void SetScaleManager(VekGeoQBRScaleManager* manager) { scaleManager_ = manager; }
  VekGeoQBRScaleManager* GetScaleManager() const { return scaleManager_; }

  virtual int GetAvailableOperators(VekListValVekString& ids);  // appends; 0
  virtual char* GetSharedlibOfOperator(const char* id);         // new[]; the caller frees it
  virtual bool IsTopological();

  // The steps of the two static forms above, for replay objects with a record of their own kind.
  virtual int WriteOperator(VekOzmOperator* op, VekOzmStream& stream, uchar withOutput);  // S_OK or E_FAIL
  virtual VekOzmOperator* ReadOperator(VekOzmStream& stream);                             // null when not loaded
  virtual VekOzmOperator* MakeOperator(const char* library, const char* id, VekOzmStream& stream, short levelOfRuntime,
                                       short versionOfStream);  // calls the loader; null without one
  virtual const char* GetOzmExtension();                        // of the files that hold such records: "vkr"
  virtual int Write(VekOzmStream& stream);                      // the operator held
  virtual int Read(VekOzmStream& stream);                       // the operator becomes the one held
  // Deletes the operator and the registered objects, and closes the containers that the replay has left open.
  virtual void Close();

  const char* IsA() const override;
  int IsAKindOf(const char* name) const override;
  static const char* ClassName() { return "VekExtOzmReplay"; }

 private:
  struct Kept {
    void* object;
    void (*end)(void*);
  };
  void Keep(void* object, void (*end)(void*)) { kept_.push_back({object, end}); }
  void End() noexcept;

  VekOzmOperator* operator_ = nullptr;
  VekGeoQBRScaleManager* scaleManager_ = nullptr;
  std::vector<Kept> kept_;
  std::vector<VekGeoFactory*> factories_;  // to be closed last
};

// Fixes the version that later readings of this thread assume. There is one format, so it has no effect yet.
PELMORA_EXPORT void VekExtOzmReplayForceUnstreamVersion(int on, int buildVersion);

// The functions that make an operator from its record, by library and operator id. Only registered ones are ever found:
// a record cannot make the process load foreign code.
using VekReplayLoadFunction = VekOzmOperator* (*)(VekOzmStream&, short levelOfRuntime, short versionOfStream);
PELMORA_EXPORT VekReplayLoadFunction VekFindReplayLoader(const char* library, const char* operatorId);

// Called when a container is to be closed. Returns true when a replay still needs it, and will close it later.
PELMORA_EXPORT bool VekReplayDefersClosing(VekGeoFactory* factory);

// Makes the operators with an identifier recordable: IsRecordable of their base then returns what `make` returns, and
// this version of their records.
PELMORA_EXPORT void VekRegisterRecord(const char* operatorId, short version, VekExtOzmReplay* (*make)());
