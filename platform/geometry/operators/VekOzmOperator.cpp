/*
 * Gives operators their common run sequence, and defaults for the slots that derived classes
 * override. Run refuses a closed container, sets up interruption and undo, and then goes through
 * the recorder or straight to RunOperator, which picks the poly or the exact form. The object owns
 * its extension, which is either given to the constructor or made on demand in storage inside the
 * object.
 */
#include "VekOzmOperator.h"

#include <atomic>

#include "VekGeoFactory.h"
#include "VekGeometricObjectsInputError.h"
#include "VekMathInterruption.h"
#include "VekOzmItfProtectedServices.h"
#include "VekOzmOutput.h"
#include "VekOzmReplayRecord.h"
#include "VekToleranceOf.h"
#include "VekUndoableRun.h"

// Relaxed order is enough, as only the uniqueness of the number counts. The first operator gets 0
// + 1 = 1.
static std::atomic<unsigned int> sessions{0};

VekOzmOperator::VekOzmOperator(VekGeoFactory* factory, VekExtGeoOperator* extension)
    : factory_(factory), extension_(extension), session_(sessions.fetch_add(1, std::memory_order_relaxed) + 1) {}

VekOzmOperator::~VekOzmOperator() {
  VekUndoableRun::TakeBack(*this);
  VekOzmItfProtectedServices::Forget(this);
  // An extension made by RequireExtensible lies inside this object, so only its destructor is run;
  // delete would try to free a part of the operator. One given to the constructor is deleted, and
  // null is harmless here.
  if (extension_ == &embedded_)
    embedded_.~VekExtGeoOperator();
  else
    delete extension_;
}

VEK_CLASS_RECORD(VekOzmOperator, VekOzmVirtual)

const VekTolerance& VekOzmOperator::GetModelTolerance() const { return VekToleranceOf(factory_); }

// Counts the base class only, with the room for the embedded extension whether it is used or not.
size_t VekOzmOperator::GetStaticMemoryBytes() const { return sizeof *this; }

VekExtGeoOperator* VekOzmOperator::RequireExtensible() {
  if (!extension_) extension_ = new (&embedded_) VekExtGeoOperator;
  return extension_;
}

int VekOzmOperator::Run() {
  if (factory_ && factory_->GetStatus() != 0) [[unlikely]]
    VekGeometricObjectsInputError::Raise("An operator cannot run after its container was closed");
  VekMathInterruption::Check();  // for those that run this one: its own run has to forget former results first
  const VekMathInterruption interruptible(interrupt_);
  // Declared before the try block, so that it is still alive in the handler that abandons it.
  VekUndoableRun run(*this, factory_);
  try {
    // The recorder calls RunOperator itself, so the work is done once on either path.
    if (VekOzmReplayRecord::IsArmed()) [[unlikely]]
      return VekOzmReplayRecord::Run(*this);
    return RunOperator();
  } catch (...) {
    run.Abandon();
    throw;
  }
}

int VekOzmOperator::RunOperator() { return IsNotAppli() ? RunPolyOperator() : RunExactOperator(); }
int VekOzmOperator::RunExactOperator() { return 0; }
int VekOzmOperator::RunPolyOperator() { return 0; }
uchar VekOzmOperator::IsBpo() { return 0; }
uchar VekOzmOperator::IsNotAppli() { return 0; }

const VekString* VekOzmOperator::GetOperatorId() { return &id_; }
void VekOzmOperator::SetOperatorId(VekString id) { id_ = std::move(id); }

void VekOzmOperator::EnableInterrupt(VekInterruptFunction function) { interrupt_ = function; }

void VekOzmOperator::CheckInterrupt(int done, int total) const {
  const VekMathInterruption interruptible(interrupt_);  // outside of a run, too
  VekMathInterruption::Ask(done, total);
}

VekSoftwareConfiguration* VekOzmOperator::GetSoftwareConfiguration() const {
  return extension_ ? extension_->GetConfig() : nullptr;
}

VekTopOperator* VekOzmOperator::IsTopological() { return nullptr; }
uchar VekOzmOperator::IsAVekTopOperator() { return 0; }
void VekOzmOperator::WriteTopOutput(VekOzmStream&) {}
VekTopCheckJournal* VekOzmOperator::ReadTopOutput(VekOzmStream&) { return nullptr; }
void VekOzmOperator::DumpTopOutput(VekTopCheckJournal*, VekOzmOutput&) {}
uchar VekOzmOperator::ValidateTopOutput(VekTopCheckJournal*, VekOzmOutput&) { return 0; }
void VekOzmOperator::CopyTopOperatorDataPreRunFrom(const VekOzmOperator*) {}
void VekOzmOperator::CopyTopOperatorDataPostRunFrom(const VekOzmOperator*) {}

void VekOzmOperator::Dump(VekOzmOutput& out) { out << *GetOperatorId() + "\n"; }
VekOzmOperator::VekCheckDiagnostic VekOzmOperator::CheckInput(VekOzmOutput&) { return VekCheckOK; }
void VekOzmOperator::WriteInput(VekOzmStream&) {}
void VekOzmOperator::DumpOutput(VekOzmStream&, VekOzmOutput&, int) {}
void VekOzmOperator::DumpOutput(VekOzmOutput&) {}
VekOzmOperator::VekCheckDiagnostic VekOzmOperator::CheckOutput(VekOzmOutput&) { return VekCheckOK; }
void VekOzmOperator::WriteOutput(VekOzmStream&) {}
// Reports agreement without reading the stream, so differences in a class that does not override
// this go unnoticed.
uchar VekOzmOperator::ValidateOutput(VekOzmStream&, VekOzmOutput&, int) { return 1; }
int VekOzmOperator::DumpObjects(unsigned int, VekechAttribute*, VekechSet*) { return E_NOTIMPL; }
