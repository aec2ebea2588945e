#pragma once

#include <memory>

class Answer;
class VekConnect;
class VekConnectPieceCx2;
class VekConnectTool;
class VekIPGMConnectTool;
class VekSoftwareConfiguration;

// The interface by which functions take a tool, released at the end.
class ToolInterface {
 public:
  explicit ToolInterface(VekConnectTool& tool);
  ~ToolInterface();
  ToolInterface(const ToolInterface&) = delete;
  ToolInterface& operator=(const ToolInterface&) = delete;
  VekIPGMConnectTool* Get() const { return itf_; }

 private:
  VekIPGMConnectTool* const itf_;
};

// Runs a blend and tells of its pieces what no order and no sense changes: how many there are and how many of them
// close, the lengths of their contacts, how wide their surfaces are, and of which kinds surfaces and borders are.
// `first`, `second`: the supports between which the surfaces lie.
void AnswerPieces(VekConnect& blend, Answer& answer, int first = 0, int second = 1);

// The same for blends without a surface, which consist of their contacts with `support`.
void AnswerContacts(VekConnect& blend, int support, Answer& answer);

// Makes the surface of the middle fifth of a piece, and lengthens it at both ends by three of its lengths. Returns how
// long it is then, in the middle.
double GrowMiddle(VekConnectPieceCx2& piece, VekSoftwareConfiguration* rules);
