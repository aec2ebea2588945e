/*
 * Adds a corner to a linked list sorted by first parameter, after any equal ones, and returns the
 * head, which is the new corner if that comes first.
 */
#include "pelmora/construction/VekCornerResult.h"

VekCornerResult* VekCornerResult::InsertSorted(VekCornerResult* head, const VekCrvParam& first,
                                               const VekCrvParam& second) {
  auto* const made = new VekCornerResult(first, second);
  if (!head || first < head->params_[0]) {
    made->SetNext(head);
    return made;
  }
  VekCornerResult* before = head;
  while (before->GetNext() && !(first < before->GetNext()->params_[0])) before = before->GetNext();
  made->SetNext(before->GetNext());
  before->SetNext(made);
  return head;
}
