#pragma once

#include "VekBasicTypes.h"
#include "VekExtGeoOperator.h"
#include "VekOzmVirtual.h"
#include "VekString.h"

class VekechAttribute;
class VekechSet;
class VekTolerance;
class VekTopCheckJournal;
class VekTopOperator;

enum VekOzmWarning { VekOzmWarningNone = 0 };

// The base class of all operators. An operator gets its inputs, is run once or more, and returns its results. The
// caller who created it deletes it. Geometry that it made for the caller stays in the factory.
//
// Run controls each run. Derived classes do their work in RunOperator, and override the functions that write, read and
// compare records. An operator that is not recorded pays one atomic load for all of it. Operators may live on the
// stack, be built without factory and be deleted unrun.
class PELMORA_EXPORT VekOzmOperator : public VekOzmVirtual {
 public:
  enum VekCheckDiagnostic { VekCheckOK = 0, VekCheckWarning = 1, VekCheckError = 2 };

  explicit VekOzmOperator(VekGeoFactory* factory, VekExtGeoOperator* extension = nullptr);  // takes the extension over
  ~VekOzmOperator() override;
  VekOzmOperator(const VekOzmOperator&) = delete;
  VekOzmOperator& operator=(const VekOzmOperator&) = delete;
  const VekOzmVirtualMetaClass& GetMetaClass() const override;
  size_t GetStaticMemoryBytes() const override;

  // Runs the operator and returns the integer of RunOperator unchanged: each class says what it means. Errors pass
  // through. While recording is on, the inputs are written before the run and the outputs, or the error, after it; a
  // failure of the recording does not affect the run.
  virtual int Run();
  virtual const VekString* GetOperatorId();                     // the id set with SetOperatorId, empty by default
  virtual void EnableInterrupt(VekInterruptFunction function);  // null to switch off; also holds for inner runs
  virtual VekSoftwareConfiguration* GetSoftwareConfiguration() const;  // the extension's, else null
  // The topological slots return null, 0 or do nothing.
  virtual VekTopOperator* IsTopological();
  virtual uchar IsAVekTopOperator();
  virtual void WriteTopOutput(VekOzmStream& stream);
  virtual VekTopCheckJournal* ReadTopOutput(VekOzmStream& stream);
  virtual void DumpTopOutput(VekTopCheckJournal* journal, VekOzmOutput& out);
  virtual uchar ValidateTopOutput(VekTopCheckJournal* journal, VekOzmOutput& out);

  virtual void Dump(VekOzmOutput& out);                      // the inputs; here one line with the operator's id
  virtual VekCheckDiagnostic CheckInput(VekOzmOutput& out);  // only a replay calls these two checks
  virtual void WriteInput(VekOzmStream& stream);             // before the run; must not change the operator
  virtual void DumpOutput(VekOzmStream& stream, VekOzmOutput& out, int version);  // the recorded results
  virtual void DumpOutput(VekOzmOutput& out);                                     // the results
  virtual VekCheckDiagnostic CheckOutput(VekOzmOutput& out);
  virtual void WriteOutput(VekOzmStream& stream);  // after a run that raised nothing
  // Reads the recorded results in the order of WriteOutput and reports whether the present ones agree; 1 by default.
  virtual uchar ValidateOutput(VekOzmStream& stream, VekOzmOutput& out, int version);
  virtual int DumpObjects(unsigned int level, VekechAttribute* attribute, VekechSet* set);  // E_NOTIMPL

 protected:
  virtual void CopyTopOperatorDataPreRunFrom(const VekOzmOperator* other);
  virtual void CopyTopOperatorDataPostRunFrom(const VekOzmOperator* other);
  // Returns a new replay object, with the level and the version that the loader will get; null when this run is not
  // recorded. By default, what was registered for the identifier decides.
  virtual VekExtOzmReplay* IsRecordable(short& levelOfRuntime, short& versionOfStream);
  virtual uchar IsBpo();
  virtual uchar IsNotAppli();
  // The work. The default is RunPolyOperator when IsNotAppli returns 1, else RunExactOperator; both return 0.
  virtual int RunOperator();
  virtual int RunExactOperator();
  virtual int RunPolyOperator();

 public:
  VekGeoFactory* GetFactory() const { return factory_; }
  const VekTolerance& GetModelTolerance() const;  // the factory's, or the default one without a factory
  void DefineFactory(VekGeoFactory* factory) { factory_ = factory; }
  VekExtGeoOperator* GetExtensible() const { return extension_; }  // null until it was required
  VekExtGeoOperator* RequireExtensible();                          // made on demand
  void SetOperatorId(VekString id);
  unsigned int GetSessionIdentifier() const { return session_; }  // unique in the process, increasing
  void SetWarningMode(VekOzmWarning mode) { warningMode_ = mode; }
  VekOzmWarning GetWarningMode() const { return warningMode_; }
  void GetResultStatus(short& first, short& second) const {
    first = status_[0];
    second = status_[1];
  }
  void SetResultStatus(short first, short second) {
    status_[0] = first;
    status_[1] = second;
  }
  short GetNumberOfReplay() const { return replays_; }  // how often this object was run by a replay
  // Calls the interrupt function, and those of the operators that run this one. When one returns a value other than 0,
  // throws a VekOzmInputError with the key "Interrupted". Loops with many short steps use VekMathInterruption::Check.
  void CheckInterrupt(int done = 0, int total = 100) const;
  static const VekOzmVirtualMetaClass& StaticMetaClass();
  static const VekOzmVirtualMetaClass& VekOzmOperator_MetaClass() { return StaticMetaClass(); }

 private:
  friend class VekExtOzmReplay;
  friend class VekOzmReplayRecord;

  VekGeoFactory* factory_;
  VekExtGeoOperator* extension_;
  union {
    VekExtGeoOperator embedded_;  // alive while extension_ points to it
  };
  VekInterruptFunction interrupt_ = nullptr;
  VekString id_;
  unsigned int session_;
  VekOzmWarning warningMode_ = VekOzmWarningNone;
  short status_[2] = {0, 0};
  short replays_ = 0;
};
