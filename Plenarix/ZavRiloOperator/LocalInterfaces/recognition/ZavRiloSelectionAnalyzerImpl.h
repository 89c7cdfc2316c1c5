/*
 * Answers for a list of selections, each a body with some of its cells, whether each of four
 * services suits them. The caller fills the public inputs before the run and reads `answers` after
 * it. Faces and edges have separate analyses.
 */
#pragma once
#include <array>

#include "ZavExtTopOperator.h"

class ZavLiveBody;
class ZavOperatorRecord;

// Looks at the dimension of what is selected and at the features around it.
class ZavRiloSelectionAnalyzerImpl : public ZavExtTopOperator {
 public:
  using ZavExtTopOperator::ZavExtTopOperator;

  enum Service { Move, Draft, Fillet, Chamfer };
  enum Answer : short { Undecided = -1, No = 0, Yes = 1 };
  struct Selection {
    ZavBody* body = nullptr;
    ZavListPtrZavCell cells, neutralCells = {};
    void Exchange(ZavOperatorRecord& record);
  };
  // Has the same two inputs as the operator's own fields, so one that is added there belongs here
  // too.
  struct Inputs {
    static constexpr short Newest = 2;
    std::vector<Selection> selections;
    bool allowExtendingForDraft = false;
    void Exchange(ZavOperatorRecord& record);
  };
  std::vector<Selection> selections;
  bool allowExtendingForDraft = false;
  // Indexed by Service: `answers[Fillet]` is the third entry. Another service needs another entry
  // here, with its own Undecided.
  std::array<Answer, 4> answers{Undecided, Undecided, Undecided, Undecided};

  int RunOperator() override;
  const ZavString* GetOperatorId() const override;
  void RequireDefinitionOfInputAndOutputObjects() override;
  void WriteInput(ZavMathStream& stream) override;
  void Dump(ZavHoxOutput& output) override;

 private:
  void Forbid(std::initializer_list<Service> services);
  bool CheckSelection(const Selection& selection);
  void AnalyzeFaceSelection(const Selection& selection);
  void AnalyzeEdgeSelection(const Selection& selection);
  void AnalyzeCellNeighbourhood(const ZavLiveBody& live, const ZavCell* cell, const ZavListPtrZavFace& around);
};
