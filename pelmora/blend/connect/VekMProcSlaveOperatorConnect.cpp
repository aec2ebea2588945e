/*
 * Carries a blend computation over to a working process: one side packs supports and computer
 * input into bytes, the other rebuilds them, computes, and puts the answer into the buffer that
 * brought the job. Reading has to follow the order of writing step by step. The rebuilt supports,
 * tool, start points and boundaries are members because the computer's input points to them.
 */
#include "VekMProcSlaveOperatorConnect.h"

#include <algorithm>

#include "VekBasicTypes.h"
#include "VekBlendKind.h"
#include "VekEdgeCurve.h"
#include "VekGuard.h"
#include "VekIOzmObject.h"
#include "VekOzmStream.h"
#include "VekOzmnull.h"
#include "VekPCurve.h"
#include "VekSurface.h"
#include "pelmora/blend/VekConnect.h"
#include "pelmora/blend/VekConnectSmoothBoundaryData.h"
#include "pelmora/blend/VekConstantFilletTool.h"

VekMProcSlaveOperatorConnect::VekMProcSlaveOperatorConnect() = default;
VekMProcSlaveOperatorConnect::~VekMProcSlaveOperatorConnect() { EraseLocal(); }

void VekMProcSlaveOperatorConnect::EraseLocal() {
  // The computer goes first, as its input was given pointers to the tool, the start points and the
  // boundaries.
  computer_.reset(), tool_.reset(), inits_.reset();
  boundaries_.clear();
}

static std::vector<char> GetBytes(VekOzmStream& stream) {
  size_t length = stream.GetLength();
  std::vector<char> bytes(length);
  stream.GetMemoryCopy(bytes.data(), length);
  return bytes;
}

std::vector<char> VekMProcSlaveOperatorConnect::MakeJob(VekConnect& driver, const VekConnectComputer& computer) {
  // The data refers to geometry, which must be written before it.
  VekListPtrVekGeometry geometry, again;
  VekOzmStream draft, job;
  // This first pass only serves to collect the geometry in the list; its draft is dropped. The
  // second pass writes the same data behind the geometry, with a fresh list that nobody reads
  // afterwards.
  driver.WriteSupports(geometry, draft);
  computer.PrepareStreamInput(geometry, draft);
  VekListPtrVekIOzmObject objects;
  for (VekGeometry* const object : geometry) objects.Append(VekGetObjectHandle(object));
  WriteGeometry(job, objects);
  driver.WriteSupports(again, job);
  computer.PrepareStreamInput(again, job);
  return GetBytes(job);
}

// Returns false when the data is no job.
bool VekMProcSlaveOperatorConnect::UnStreamOtherInput(VekOzmStream& stream, const std::vector<VekGeometry*>& objects) {
  // The objects come in a fixed order: both supports at 0 and 1, the common edge at 2, boundary
  // curves from 3 on. A false return may leave members half filled; the next Run clears the tool,
  // start points and boundaries before it reads.
  constexpr size_t kEdge = 2, kFirstBoundary = 3;
  const short count = stream.Read<short>();
  if (count != 2 || objects.size() < kFirstBoundary) return false;
  for (size_t i = 0; i < 2; ++i)
    if (!supports_[i].Read(objects[i], stream) || !supports_[i].surface) return false;
  double radius, conicParameter;
  int section, value;
  stream.ReadDouble(radius), stream.ReadDouble(conicParameter), stream.ReadLong(section);
  tool_ = std::make_unique<VekConstantFilletTool>(GetConfig(), radius);
  if (section == 1) tool_->SetConicalSection(conicParameter);
  VekSurLimits limits;  // the supports have them already
  // Four sets of limits, for supports 0, 1, 0, 1 in turn. They are read only to move the stream
  // on, as are the two numbers after them.
  for (int i = 0; i < 4; ++i) stream.ReadSurLimits(limits, supports_[i % 2].surface);
  for (int i = 0; i < 2; ++i) stream.ReadLong(value);
  VekConnectSupport::FindMeantShapes(supports_);

  VekBlendInput input{GetFactory(), GetConfig(), supports_, tool_.get()};
  stream.ReadLong(value);
  input.sign = static_cast<VekIntersectionSign>(value);
  const bool isSearched = stream.Read<bool>();
  // A null object, or one of another type, means that there is no common edge; then no place on it
  // is read either.
  input.commonEdge = dynamic_cast<const VekEdgeCurve*>(objects[kEdge]);
  if (input.commonEdge) stream.ReadCrvParam(input.onCommonEdge, input.commonEdge);
  input.relaxDomain = stream.Read<bool>();
  stream.ReadLong(value);
  // The flag tells whether start points follow; without them the input gets null.
  if (stream.Read<bool>()) inits_.reset(VekMathSetOfPointsND::UnStream(stream));
  input.inits = inits_.get();
  input.onlyCommonEdge = stream.Read<bool>();
  const int boundaries = stream.ReadCount();
  // The count must match exactly: with 2 boundaries there have to be 5 objects. This also keeps
  // the index below within the list.
  if (objects.size() != kFirstBoundary + static_cast<size_t>(boundaries)) return false;
  for (int k = 0; k < boundaries; ++k) {
    auto* const curve = dynamic_cast<VekPCurve*>(objects[kFirstBoundary + static_cast<size_t>(k)]);
    if (!curve) return false;
    VekCrvLimits onCurve;
    short orientation;
    stream.ReadCrvLimits(onCurve, curve), stream.ReadLong(value), stream.ReadShort(orientation);
    boundaries_.push_back(std::make_unique<VekConnectSmoothBoundaryData>(value, curve, onCurve, orientation, nullptr,
                                                                         VekCrvLimits(), VekSurLimits()));
  }
  if (!boundaries_.empty()) input.boundaries = &boundaries_;
  computer_ = CreateConnectComputer(VekBlendSupports::SurfaceSurface, input);
  computer_->DoResearchInitLoop(isSearched != 0);
  computer_->LeaveSupports();
  return true;
}

// The buffer must come from new[], since it may be deleted here and replaced by a larger one,
// which the caller then owns. On failure data, capacity and length stay unchanged.
int VekMProcSlaveOperatorConnect::Run(char*& data, size_t& capacity, size_t& length) {
  EraseLocal();
  std::vector<char> answer;
  // Set only as the last step, so that every early way out counts as failure.
  bool isDone = false;
  VekTry([&] {
    VekOzmStream job(data, length);
    VekListPtrVekIOzmObject handles;
    if (ReadGeometry(job, handles) != S_OK) return;
    std::vector<VekGeometry*> objects;
    for (VekIOzmObject* const handle : handles) objects.push_back(VekGetGeometry(handle));
    if (!UnStreamOtherInput(job, objects)) return VekOzmnull();
    if (computer_->Run() != 0) return;
    VekOzmStream found;
    computer_->WriteOutput(found);
    // The bytes are copied out because the stream ends with this block, while the buffer is filled
    // after it.
    answer = GetBytes(found);
    isDone = true;
  });
  if (!isDone) return E_FAIL;
  if (answer.size() > capacity) {
    // The new buffer is obtained before the old one is deleted, so data stays valid if that
    // throws. Capacity 100 and an answer of 250 bytes give 350, which leaves room for later
    // answers.
    char* const larger = new char[capacity + answer.size()];
    delete[] data;
    data = larger, capacity += answer.size();
  }
  std::copy(answer.begin(), answer.end(), data);
  length = answer.size();
  return S_OK;
}

// Called for each job by a process that works for others. The operator lives as long as the process.
extern "C" PELMORA_EXPORT int ExecuteConnectComputer(char*& data, size_t& capacity, size_t& length) {
  if (!VekMProcSlaveOperator::GetOperator()) new VekMProcSlaveOperatorConnect;  // becomes the current one
  VekMProcSlaveOperator* const op = VekMProcSlaveOperator::GetOperator();
  return op ? op->Run(data, capacity, length) : E_FAIL;
}
